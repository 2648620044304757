/*
 * Checks how AppFacade delivers messages to views and commands, and how it keeps managers by name.
 * Listeners and the command write what reaches them into one shared list, whose order and content
 * the tests compare.
 */
using Engine;
using LuaFramework;

namespace Game.Tests;

public sealed class FacadeTests : IDisposable
{
    static readonly List<string> heard = [];

    /// <summary>
    /// xUnit creates a new instance for each test, but the static list outlives it and must be
    /// emptied.
    /// </summary>
    public FacadeTests() => heard.Clear();
    public void Dispose() => App.Stop();

    sealed class Listener : View
    {
        internal void Hear(params string[] names) => MessageList = [.. names];

        public override void OnMessage(IMessage message)
        {
            heard.Add($"{Node.Name} {message.Name} {message.Body}");
            // Sending from within a delivery shows whether the nested message arrives before the
            // outer one goes on to the next view.
            if (message.Name == "outer") AppFacade.Instance.SendMessageCommand("inner");
        }
    }

    sealed class Order : ControllerCommand
    {
        public override void Execute(IMessage message) => heard.Add($"order {message.Name}");
    }

    sealed class Clock : Manager;

    static Listener Open(string name, params string[] names)
    {
        Listener view = new Node(name).Add<Listener>(x => x.Hear(names));
        view.Init(PanelGroup.Login);
        return view;
    }

    [Fact]
    public void NewsReachACommandOrElseEveryViewThatListsThem()
    {
        AppFacade facade = AppFacade.Instance;
        Listener first = Open("first", "outer", "inner"), second = Open("second", "outer");
        // A second Init must not subscribe the view twice: "second outer 5" is expected once.
        second.Init(PanelGroup.Login);
        facade.SendMessageCommand("outer", 5);
        // Both views send "inner" on hearing "outer", but only the first lists it, so it hears it
        // twice. Without a body the text ends in a blank.
        Assert.Equal(["first outer 5", "first inner ", "second outer 5", "first inner "], heard);
        heard.Clear();

        facade.RegisterCommand<Order>("outer");
        facade.SendMessageCommand("outer");
        Assert.Equal(["order outer"], heard);
        // Were the command still registered, it would write "order outer" and the last check would
        // fail whatever the views did.
        facade.RemoveCommand("outer");
        heard.Clear();

        // One view is closed, the other destroyed from outside: neither receives messages any more.
        first.Close();
        second.Node.Destroy();
        facade.SendMessageCommand("outer");
        Assert.Empty(heard);
    }

    [Fact]
    public void AManagerThatWasDestroyedIsAbsentAndCanBeRegisteredAgain()
    {
        AppFacade facade = AppFacade.Instance;
        Clock first = facade.AddManager<Clock>("Clock");
        Assert.Same(first, facade.AddManager<Clock>("Clock"));
        // Destroyed behind the facade's back, without RemoveManager: the name must then yield a
        // real null and be free for a new instance.
        first.Destroy();
        Assert.Null(facade.GetManager<Clock>("Clock"));
        Clock second = facade.AddManager<Clock>("Clock");
        Assert.Same(second, facade.GetManager<Clock>("Clock"));
        facade.RemoveManager("Clock");
        Assert.False(second.IsAlive);
    }
}
