using Simulation;

namespace Game;

/// <summary>An online match on this machine: sends the user's input, and tells the user about a poor connection, an absent
/// opponent and an early end.</summary>
sealed class OnlineSession : IView
{
    /// <summary>How late a team's inputs arrive.</summary>
    enum DelayLevel { None, Middle, High }

    readonly LocalUserInput controls;
    readonly FrameInput localInput = new();
    bool isOpponentAway, isWaitingForOpponent, wasConnectionPoor, wasTimeOut, wasAlone, hadResult;

    public OnlineMatch Online { get; }

    public OnlineSession(MatchSetup setup, MatchSimulation match, MatchSignalHub signals, LocalUserInput controls)
    {
        this.controls = controls;
        Online = new(setup.Connection, match, setup.IsReconnect) { View = signals, LocalInput = controls };
        Controller.Instance.RegisterViewCommand(this, NotiConst.Pause_Panel_Close);
    }

    /// <summary>Returns the setup with the connection to the server, if the scripts say that the match is played
    /// online.</summary>
    public static MatchSetup AddConnection(MatchSetup setup, bool helpsOpponent)
    {
        NetworkManager? network = AppFacade.Instance.GetManager<NetworkManager>("NetworkManager");
        if (network == null || Util.CallMethod("MatchModule", "IsOnline") is not [true, ..])
            return setup;
        return setup with
        {
            Connection = network.Connection,
            IsReconnect = network.IsRejoining,
            AutoMode = OnlineMatch.GetHelpsIdle(setup.UserSide, network.HelpsWhenIdle, helpsOpponent),
        };
    }

    /// <summary>Ends the time-out, when the user has closed its panel.</summary>
    void IView.OnMessage(IMessage message) => Online.EndTimeOut();

    /// <summary>Sends the user's input, and watches time-outs, the connection and the end of the match. Call once per tick,
    /// before the match advances. `hasMenu`: a menu is open over the match.</summary>
    public void Update(bool hasMenu)
    {
        if (Online.IsInputDue(App.Rate)) SendInput(hasMenu);
        // The time-out ends on both machines at once, even if the user has not closed the panel that shows it.
        bool isTimeOut = Online.Match.IsSetting();
        if (wasTimeOut && !isTimeOut) SendMessage(NotiConst.Match_Continue);
        wasTimeOut = isTimeOut;
        WatchConnection();
        WatchEnd(hasMenu);
    }

    void SendInput(bool hasMenu)
    {
        localInput.Reset();
        controls.Take(localInput, localInput);
        // Play continues behind a menu, but the keys pressed there are for the menu.
        if (hasMenu)
        {
            localInput.Reset();
            controls.IgnoreHeldKeys();
        }
        Online.Context = controls.Context;
        Online.SendLocalInput(localInput);
    }

    void WatchConnection()
    {
        // Seconds without a message from the server until the user is told, and seconds until the user may then leave.
        const float silenceLimit = 6;
        const int leaveDelay = 15;
        bool isPoor = Online.TimeWithoutInput > silenceLimit;
        if (isPoor == wasConnectionPoor) return;
        wasConnectionPoor = isPoor;
        SendMessage(isPoor ? NotiConst.POOR_CONNECTION : NotiConst.NORMAL_CONNECTION, isPoor ? leaveDelay : null);
    }

    void WatchEnd(bool hasMenu)
    {
        // Either the opponent gave up, or the server recorded the end while this machine was still catching up. A match that was
        // called off has kind 0 and no end to show.
        if (Online.Result is { Kind: > 0 } result && !hadResult && Online.Match.AnnouncedEnd == MatchEndType.None)
            ShowEnd((MatchEndType)result.Kind, hasMenu);
        hadResult = Online.Result != null;
        if (Online.IsAlone && !wasAlone && !hadResult) ShowTip("OnlineAlone");
        wasAlone = Online.IsAlone;
    }

    void ShowEnd(MatchEndType reason, bool hasMenu)
    {
        const ulong noticeTime = 1500;
        if (reason == MatchEndType.MatchEnd)
        {
            SendMessage(NotiConst.Match_End_MainThread, (int)reason);
            return;
        }
        // Users who gave up themselves or are in a menu need no time to read the notice.
        bool needsNotice = reason == MatchEndType.MatchOppoForceEnd && !hasMenu;
        if (needsNotice) ShowTip("RGiveUp");
        Online.EndSoon(reason, needsNotice ? noticeTime : 0);
    }

    /// <summary>Tells the user when the opponent has disconnected or returned. `level`: how late the opponent's input is, as a
    /// `DelayLevel`. `High` means disconnected: before kick-off, the match waits `waitValue` seconds for a reconnect; later the
    /// computer takes over.</summary>
    public void SetDelayMode(int level, int waitValue)
    {
        bool isAway = (DelayLevel)level == DelayLevel.High;
        if (isAway == isOpponentAway) return;
        isOpponentAway = isAway;
        // Also remove the notice if the opponent has reconnected and kicked off within the same tick.
        if (!Online.HasBegun || isWaitingForOpponent)
        {
            isWaitingForOpponent = isAway;
            SendMessage(isAway ? NotiConst.OPP_POOR_CONNECTION : NotiConst.NORMAL_CONNECTION, isAway ? waitValue : null);
            return;
        }
        ShowTip(isAway ? "OnlineRivalAway" : "OnlineRivalBack");
        SendMessage(NotiConst.Show_Wait_Rival, isAway ? waitValue : 0);
    }

    /// <summary>Removes the notices about a poor connection or an absent opponent, because the match is being closed.</summary>
    public void Close()
    {
        Controller.Instance.RemoveViewCommand(this, NotiConst.Pause_Panel_Close);
        if (wasConnectionPoor || isWaitingForOpponent) SendMessage(NotiConst.NORMAL_CONNECTION);
    }

    static void ShowTip(string text) => SendMessage(NotiConst.Light_Tips, LTLocalization.GetText(text));
    static void SendMessage(string message, object? body = null) => AppFacade.Instance.SendMessageCommand(message, body);
}
