using Simulation;

namespace Game;

// A match against somebody at another machine.
public sealed partial class Launch : IView
{
    /// <summary>Seconds without a word from the server until the player is told, and how long he then has to wait before he may
    /// leave.</summary>
    const float silence = 6;
    const int mayLeaveAfter = 15;

    /// <summary>How late a side's orders are.</summary>
    enum DelayLevel { None, Middle, High }

    readonly FrameInput orders = new();
    bool rivalIsAway, rivalIsWaitedFor, lineWasPoor, wasSetting, wasAlone, wasBooked;

    /// <summary>How long the other machine takes to answer, in ms.</summary>
    public int Ping { get; private set; }

    /// <summary>Null: the match is played on this machine alone.</summary>
    public OnlineMatch? Online { get; private set; }

    /// <summary>The scripts say whether somebody at another machine plays the other side.</summary>
    static MatchSetup WithLine(MatchSetup setup, bool helpsRival)
    {
        NetworkManager? network = AppFacade.Instance.GetManager<NetworkManager>("NetworkManager");
        if (network == null || Util.CallMethod("MatchModule", "IsOnline") is not [true, ..])
            return setup with { Line = null, ComesBack = false, HelpsIdle = [true, true] };
        return setup with
        {
            Line = network.Line,
            ComesBack = network.ComesBack,
            HelpsIdle = OnlineMatch.HelpsIdle(setup.UserSide, network.HelpsOwn, helpsRival),
        };
    }

    MatchRunner MakeRunner(MatchSimulation match, MatchSetup setup, IMatchInput input)
    {
        if (setup.Line == null) return new(match, input, Signals);
        Online = new OnlineMatch(setup.Line, match, setup.ComesBack) { View = Signals, Own = Controls };
        Controller.Instance.RegisterViewCommand(this, NotiConst.Pause_Panel_Close);
        return Online.Runner;
    }

    /// <summary>The own side has seen enough of its time-out.</summary>
    void IView.OnMessage(IMessage message) => Online?.EndTimeOut();

    /// <summary>Before the match moves: the own orders go out, and the player hears how the lines are.</summary>
    void ExchangeOrders(OnlineMatch online)
    {
        if (online.IsDue(App.Rate))
        {
            orders.Reset();
            Controls.Take(orders, orders);
            // Play goes on behind a menu, but its keys are not meant for the pitch.
            if (HasMenu)
            {
                orders.Reset();
                Controls.ForgetKeys();
            }
            online.Context = Controls.Context;
            online.SendLocalInput(orders);
        }
        WatchLines(online);
    }

    void WatchLines(OnlineMatch online)
    {
        Ping = MainManager.Instance.Alive()?.PingTime ?? 0;
        // Play goes on for both at once; whoever shows the time-out has to know.
        if (wasSetting && !Match!.IsSetting()) Tell(NotiConst.Match_Continue);
        wasSetting = Match!.IsSetting();
        bool poor = online.Silence > silence;
        if (poor != lineWasPoor)
        {
            lineWasPoor = poor;
            Tell(poor ? NotiConst.POOR_CONNECTION : NotiConst.NORMAL_CONNECTION, poor ? mayLeaveAfter : null);
        }
        // Somebody gave up, or it was booked while this machine was still catching up. One that was
        // called off has no end to show.
        if (online.Result is { Kind: > 0 } result && !wasBooked && Match.AnnouncedEnd == MatchEndType.None)
            EndOnline(online, (MatchEndType)result.Kind);
        wasBooked = online.Result != null;
        if (online.IsAlone && !wasAlone && !wasBooked) Tell(NotiConst.Light_Tips, LTLocalization.GetText("OnlineAlone"));
        wasAlone = online.IsAlone;
    }

    void EndOnline(OnlineMatch online, MatchEndType reason)
    {
        const ulong moment = 1500;
        if (reason == MatchEndType.MatchEnd)
        {
            Tell(NotiConst.Match_End_MainThread, (int)reason);
            return;
        }
        // Who gave up himself, or looks into a menu, has nothing to wait for.
        bool isSurprised = reason == MatchEndType.MatchOppoForceEnd && !HasMenu;
        if (isSurprised) Tell(NotiConst.Light_Tips, LTLocalization.GetText("RGiveUp"));
        online.EndSoon(reason, isSurprised ? moment : 0);
    }

    /// <summary>Whether the computer helps that side when its person does nothing. In a match on this machine alone the settings
    /// say so; two machines change it at the same step, and the server says when.</summary>
    public void SetRemoteAutoMode(int side, bool auto)
    {
        if (side == Match?.GetUserSide()) Online?.AskForHelp(auto);
    }

    /// <summary>How late that side's orders are. At the worst of the three levels nobody is there: before the kick-off he has to
    /// be waited for, `waitValue` seconds; later the computer plays for him.</summary>
    public void SetDelayMode(int side, int level, ulong time, int waitValue)
    {
        bool isAway = (DelayLevel)level == DelayLevel.High;
        if (Online is not { } online || isAway == rivalIsAway) return;
        rivalIsAway = isAway;
        // He may be back and kick off in the same moment.
        if (!online.HasBegun || rivalIsWaitedFor)
        {
            rivalIsWaitedFor = isAway;
            Tell(isAway ? NotiConst.OPP_POOR_CONNECTION : NotiConst.NORMAL_CONNECTION, isAway ? waitValue : null);
            return;
        }
        Tell(NotiConst.Light_Tips, LTLocalization.GetText(isAway ? "OnlineRivalAway" : "OnlineRivalBack"));
        Tell(NotiConst.Show_Wait_Rival, isAway ? waitValue : 0);
    }

    static void Tell(string news, object? body = null) => AppFacade.Instance.SendMessageCommand(news, body);

    void LeaveOnline()
    {
        if (Online != null) Controller.Instance.RemoveViewCommand(this, NotiConst.Pause_Panel_Close);
        // Nothing is left to wait for; and who is called back into it has a line again.
        if (lineWasPoor || rivalIsWaitedFor) Tell(NotiConst.NORMAL_CONNECTION);
        Online = null;
    }
}
