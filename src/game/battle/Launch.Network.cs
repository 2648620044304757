using LuaFramework;
using Simulation;

namespace Game;

// A match against somebody at another machine.
public sealed partial class Launch : IView
{
    /// Seconds without a word from the server until the player is told, and how long he then has to wait before he may leave.
    const float silence = 6;
    const int mayLeaveAfter = 15;

    readonly FrameInput orders = new();
    bool rivalWasAway, lineWasPoor, wasSetting, wasAlone, wasBooked;

    /// Null: the match is played on this machine alone.
    public OnlineMatch? Online { get; private set; }

    /// The scripts say whether somebody at another machine plays the other side.
    static MatchSetup WithLine(MatchSetup setup)
    {
        NetworkManager? network = AppFacade.Instance.GetManager<NetworkManager>("NetworkManager");
        bool online = network != null && Util.CallMethod("MatchModule", "IsOnline") is [true, ..];
        return setup with { Line = online ? network!.Line : null, ComesBack = online && network!.ComesBack };
    }

    MatchRunner MakeRunner(MatchSimulation match, MatchSetup setup, IMatchInput input)
    {
        if (setup.Line == null) return new(match, input, Signals);
        Online = new OnlineMatch(setup.Line, match, setup.ComesBack) { View = Signals, Own = Controls };
        Controller.Instance.RegisterViewCommand(this, NotiConst.Pause_Panel_Close);
        return Online.Runner;
    }

    /// The own side has seen enough of its time-out.
    void IView.OnMessage(IMessage message) => Online?.EndTimeOut();

    /// Before the match moves: the own orders go out, and the player hears how the lines are.
    void ExchangeOrders(OnlineMatch online)
    {
        if (online.IsDue(App.Rate))
        {
            orders.Reset();
            Controls.Take(orders, orders);
            online.Context = Controls.Context;
            online.Upload(orders);
        }
        WatchLines(online);
    }

    void WatchLines(OnlineMatch online)
    {
        if (online.RivalIsAway != rivalWasAway)
        {
            rivalWasAway = online.RivalIsAway;
            Tell(NotiConst.Light_Tips, LTLocalization.GetText(rivalWasAway ? "OnlineRivalAway" : "OnlineRivalBack"));
        }
        // Play goes on for both at once; whoever shows the time-out has to know.
        if (wasSetting && !Match!.IsSetting()) Tell(NotiConst.Match_Continue);
        wasSetting = Match!.IsSetting();
        bool poor = online.Silence > silence;
        if (poor != lineWasPoor)
        {
            lineWasPoor = poor;
            Tell(poor ? NotiConst.POOR_CONNECTION : NotiConst.NORMAL_CONNECTION, poor ? mayLeaveAfter : null);
        }
        // Somebody gave up, or the server has called it off.
        if (online.Result != null && !wasBooked && Match.AnnouncedEnd == MatchEndType.None) Tell(NotiConst.Match_End, (int)MatchEndType.MatchForceEnd);
        wasBooked = online.Result != null;
        if (online.IsAlone && !wasAlone) Tell(NotiConst.Light_Tips, LTLocalization.GetText("OnlineAlone"));
        wasAlone = online.IsAlone;
    }

    static void Tell(string news, object? body = null) => AppFacade.Instance.SendMessageCommand(news, body);

    void LeaveOnline()
    {
        if (Online != null) Controller.Instance.RemoveViewCommand(this, NotiConst.Pause_Panel_Close);
        Online = null;
    }
}
