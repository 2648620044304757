using Engine;
using LuaFramework;

namespace Game.Tests;

public sealed class FacadeTests : IDisposable
{
    static readonly List<string> received = [];

    public FacadeTests() => received.Clear();
    public void Dispose() => App.Stop();

    sealed class Listener : View
    {
        internal void Subscribe(params string[] names) => MessageList = [.. names];

        public override void OnMessage(IMessage message)
        {
            received.Add($"{Node.Name} {message.Name} {message.Body}");
            if (message.Name == "outer") AppFacade.Instance.SendMessageCommand("inner");
        }
    }

    sealed class TestCommand : ControllerCommand
    {
        public override void Execute(IMessage message) => received.Add($"command {message.Name}");
    }

    sealed class TestManager : Manager;

    static Listener Open(string name, params string[] names)
    {
        Listener view = new Node(name).Add<Listener>(x => x.Subscribe(names));
        view.Init(PanelGroup.Login);
        return view;
    }

    [Fact]
    public void MessagesReachTheirCommandOrAllSubscribedViews()
    {
        AppFacade facade = AppFacade.Instance;
        Listener first = Open("first", "outer", "inner"), second = Open("second", "outer");
        second.Init(PanelGroup.Login);
        facade.SendMessageCommand("outer", 5);
        Assert.Equal(["first outer 5", "first inner ", "second outer 5", "first inner "], received);
        received.Clear();

        facade.RegisterCommand<TestCommand>("outer");
        facade.SendMessageCommand("outer");
        Assert.Equal(["command outer"], received);
        facade.RemoveCommand("outer");
        received.Clear();

        // One view closes itself, the other one is destroyed with its node. Neither gets any more messages.
        first.Close();
        second.Node.Destroy();
        facade.SendMessageCommand("outer");
        Assert.Empty(received);
    }

    [Fact]
    public void ADestroyedManagerIsGoneAndCanBeRegisteredAgain()
    {
        AppFacade facade = AppFacade.Instance;
        TestManager first = facade.AddManager<TestManager>("Clock");
        Assert.Same(first, facade.AddManager<TestManager>("Clock"));
        first.Destroy();
        Assert.Null(facade.GetManager<TestManager>("Clock"));
        TestManager second = facade.AddManager<TestManager>("Clock");
        Assert.Same(second, facade.GetManager<TestManager>("Clock"));
        facade.RemoveManager("Clock");
        Assert.False(second.IsAlive);
    }
}
