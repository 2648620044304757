using Simulation;

namespace Game;

// A match against an opponent on another machine.
public sealed partial class Launch : IView
{
    /// <summary>Seconds without a message from the server until the user is told, and seconds until the user may then
    /// leave.</summary>
    const float silenceLimit = 6;
    const int leaveDelay = 15;

    /// <summary>How late a team's inputs arrive.</summary>
    enum DelayLevel { None, Middle, High }

    readonly FrameInput localInput = new();
    bool isOpponentAway, isWaitingForOpponent, wasConnectionPoor, wasTimeOut, wasAlone, hadResult;

    /// <summary>Round-trip time to the server in ms.</summary>
    public int Ping { get; private set; }

    /// <summary>`null`: the match is played on this machine only.</summary>
    public OnlineMatch? Online { get; private set; }

    /// <summary>Adds the connection if the scripts say that the match is played online.</summary>
    static MatchSetup WithConnection(MatchSetup setup, bool helpsOpponent)
    {
        NetworkManager? network = AppFacade.Instance.GetManager<NetworkManager>("NetworkManager");
        if (network == null || Util.CallMethod("MatchModule", "IsOnline") is not [true, ..])
            return setup with { Connection = null, IsReconnect = false, HelpsIdle = [true, true] };
        return setup with
        {
            Connection = network.Connection,
            IsReconnect = network.IsRejoining,
            HelpsIdle = OnlineMatch.HelpsIdle(setup.UserSide, network.HelpsWhenIdle, helpsOpponent),
        };
    }

    MatchRunner MakeRunner(MatchSimulation match, MatchSetup setup, IMatchInput input)
    {
        if (setup.Connection == null) return new(match, input, Signals);
        Online = new OnlineMatch(setup.Connection, match, setup.IsReconnect) { View = Signals, LocalInput = Controls };
        Controller.Instance.RegisterViewCommand(this, NotiConst.Pause_Panel_Close);
        return Online.Runner;
    }

    /// <summary>The user has closed the time-out panel.</summary>
    void IView.OnMessage(IMessage message) => Online?.EndTimeOut();

    /// <summary>Called before the match advances: sends the user's input and reports connection problems.</summary>
    void ExchangeInput(OnlineMatch online)
    {
        if (online.IsDue(App.Rate))
        {
            localInput.Reset();
            Controls.Take(localInput, localInput);
            // Play continues behind a menu, but the keys pressed there are for the menu.
            if (HasMenu)
            {
                localInput.Reset();
                Controls.IgnoreHeldKeys();
            }
            online.Context = Controls.Context;
            online.SendLocalInput(localInput);
        }
        WatchConnection(online);
    }

    void WatchConnection(OnlineMatch online)
    {
        Ping = MainManager.Instance.Alive()?.PingTime ?? 0;
        // The time-out ends on both machines at once, so the panel that shows it must be told.
        if (wasTimeOut && !Match!.IsSetting()) SendMessage(NotiConst.Match_Continue);
        wasTimeOut = Match!.IsSetting();
        bool isPoor = online.TimeWithoutInput > silenceLimit;
        if (isPoor != wasConnectionPoor)
        {
            wasConnectionPoor = isPoor;
            SendMessage(isPoor ? NotiConst.POOR_CONNECTION : NotiConst.NORMAL_CONNECTION, isPoor ? leaveDelay : null);
        }
        // Either the opponent gave up, or the server recorded the end while this machine was still catching up. A match that was
        // called off has kind 0 and no end to show.
        if (online.Result is { Kind: > 0 } result && !hadResult && Match.AnnouncedEnd == MatchEndType.None)
            EndOnline(online, (MatchEndType)result.Kind);
        hadResult = online.Result != null;
        if (online.IsAlone && !wasAlone && !hadResult) SendMessage(NotiConst.Light_Tips, LTLocalization.GetText("OnlineAlone"));
        wasAlone = online.IsAlone;
    }

    void EndOnline(OnlineMatch online, MatchEndType reason)
    {
        const ulong noticeTime = 1500;
        if (reason == MatchEndType.MatchEnd)
        {
            SendMessage(NotiConst.Match_End_MainThread, (int)reason);
            return;
        }
        // Users who gave up themselves or are in a menu need no time to read the notice.
        bool needsNotice = reason == MatchEndType.MatchOppoForceEnd && !HasMenu;
        if (needsNotice) SendMessage(NotiConst.Light_Tips, LTLocalization.GetText("RGiveUp"));
        online.EndSoon(reason, needsNotice ? noticeTime : 0);
    }

    /// <summary>Whether the computer plays for a team while its user presses nothing. In a local match the settings decide;
    /// online, both machines must change it at the same step, which the server chooses.</summary>
    public void SetRemoteAutoMode(int side, bool auto)
    {
        if (side == Match?.GetUserSide()) Online?.RequestHelp(auto);
    }

    /// <summary>How late a team's inputs are. The highest of the three levels means that the user is disconnected: before
    /// kick-off the match waits `waitValue` seconds for a reconnect, later the computer takes over.</summary>
    public void SetDelayMode(int side, int level, ulong time, int waitValue)
    {
        bool isAway = (DelayLevel)level == DelayLevel.High;
        if (Online is not { } online || isAway == isOpponentAway) return;
        isOpponentAway = isAway;
        // The opponent may reconnect and kick off within the same tick.
        if (!online.HasBegun || isWaitingForOpponent)
        {
            isWaitingForOpponent = isAway;
            SendMessage(isAway ? NotiConst.OPP_POOR_CONNECTION : NotiConst.NORMAL_CONNECTION, isAway ? waitValue : null);
            return;
        }
        SendMessage(NotiConst.Light_Tips, LTLocalization.GetText(isAway ? "OnlineRivalAway" : "OnlineRivalBack"));
        SendMessage(NotiConst.Show_Wait_Rival, isAway ? waitValue : 0);
    }

    static void SendMessage(string message, object? body = null) => AppFacade.Instance.SendMessageCommand(message, body);

    void LeaveOnline()
    {
        if (Online != null) Controller.Instance.RemoveViewCommand(this, NotiConst.Pause_Panel_Close);
        // Waiting is over, and users who were called back into the match are connected again.
        if (wasConnectionPoor || isWaitingForOpponent) SendMessage(NotiConst.NORMAL_CONNECTION);
        Online = null;
    }
}
