namespace LuaFramework;

// What it hears, and says to the player about it. One thing in a tick, in the order in which they came; news of the line do not
// wait for an answer.
partial class CmWaitView
{
    static readonly string[] heard =
    [
        NotiConst.ReLoginMessage, NotiConst.POOR_CONNECTION, NotiConst.OPP_POOR_CONNECTION, NotiConst.NORMAL_CONNECTION,
        NotiConst.ReConnectMessage, NotiConst.Login_Show_Tips, NotiConst.Light_Tips, NotiConst.Show_Wait, NotiConst.Close_Wait,
        NotiConst.Show_Quit_Game, NotiConst.Close_Quit_Game, NotiConst.Show_Update_Window,
    ];

    readonly List<PendingWindowRequest> pendingRequests = [];

    public override void OnMessage(IMessage message) => pendingRequests.Add(new(message.Name, message.Body));

    /// <summary>Until he has answered what is there: it would be gone with neither yes nor no. What is about the game itself also
    /// waits until he is out of a match.</summary>
    bool MayCome(PendingWindowRequest request) => request switch
    {
        { Body: Action } => !IsAsking,
        { Name: NotiConst.Show_Quit_Game or NotiConst.Show_Update_Window } =>
            !IsAsking && GameSettings.Instance.MatchTag is GameFlowState.None or GameFlowState.Normal,
        { Name: NotiConst.Light_Tips } => !IsAsking && Shown != Page.Reconnecting,
        _ => true,
    };

    /// <summary>Who asks the same again takes his own place. Many questions have the same title.</summary>
    void AskInTurn(string title, string content, Action question)
    {
        PendingWindowRequest request = new($"{title}\n{content}", question);
        pendingRequests.RemoveAll(one => one.Name == request.Name);
        bool isShown = Shown == Page.Confirm && (confirmTitle.Value, confirmContent.Value) == (title, content);
        if (isShown || MayCome(request)) question();
        else pendingRequests.Add(request);
    }

    /// <summary>He is called away: what scripts still want to ask was about the menus.</summary>
    public void ForgetQuestions() => pendingRequests.RemoveAll(one => one.Body is Action);

    void Handle(PendingWindowRequest message)
    {
        switch (message.Name)
        {
            case NotiConst.ReConnectMessage:
                OnConnectionLost();
                break;
            case NotiConst.ReLoginMessage:
                if (IsInMatch) StopPresentation();
                ShowLost("ConnectTips2");
                break;
            case NotiConst.POOR_CONNECTION when message.Body is int seconds:
                linePatience = seconds;
                AskAboutLine();
                break;
            case NotiConst.OPP_POOR_CONNECTION when message.Body is int seconds:
                OpenWindowWithCountTime(Word("Tips"), Word("ConnectTips6"), seconds, null, null, null);
                confirmStyle.Index = 2;
                asksAboutLine = true;
                break;
            case NotiConst.NORMAL_CONNECTION:
                Cancel(AskAgainAboutLine);
                if (asksAboutLine) ShowNothing();
                break;
            case NotiConst.Login_Show_Tips:
                OpenTips(message.Body is ScriptTable texts ? texts.Get<string>(1) ?? "" : Word("Tips"), Said(message.Body, 2));
                break;
            case NotiConst.Light_Tips:
                ShowLightTips(Said(message.Body, 1));
                break;
            case NotiConst.Show_Wait when message.Body is string flag:
                AddShowWait(flag);
                break;
            case NotiConst.Close_Wait when message.Body is string flag:
                RemoveShowWait(flag);
                break;
            case NotiConst.Show_Quit_Game:
                ShowQuitGameTips();
                break;
            case NotiConst.Close_Quit_Game:
                pendingRequests.RemoveAll(static one => one.Name == NotiConst.Show_Quit_Game);
                if (asksToRestart) ShowNothing();
                break;
            case NotiConst.Show_Update_Window:
                ShowUpdateTips();
                break;
            default:
                (message.Body as Action)?.Invoke();
                break;
        }
    }

    /// <summary>Can wait until he has finished what he is at, as an update can.</summary>
    void ShowQuitGameTips()
    {
        OpenWindow(Word("Tips"), Word("ReStartTips"), Word("ReStartM"), () => Util.CallMethod("Game", "OnRestartAndroidAPP"),
            Word("Later"), null);
        asksToRestart = true;
    }

    void ShowUpdateTips() =>
        OpenWindow(Word("UpdateTips"), Word("UpdateCt"), Word("Relogin"), ReLogin, Word("Later"), null);

    /// <summary>Scripts send a list of texts, the game one text.</summary>
    static string Said(object? body, int place) =>
        (body is ScriptTable texts ? texts.Get<string>(place) : body?.ToString()) ?? "";
    static string Word(string key) => LTLocalization.GetText(key);
    static bool IsInMatch => GameSettings.Instance.MatchTag == GameFlowState.Gameing;
    static void ReLogin() => LevelManager.inst?.ReLogin();

    void OnConnectionLost()
    {
        // Also while it is still being loaded.
        if (IsInMatch && GameSettings.Instance.IsOnline())
        {
            StopPresentation();
            // The match goes on without him until he is back.
            ShowLost("ConnectTips2");
        }
        // A match against the computer goes on; the line is mended behind it. So it is when the server was in another window of this
        // computer that has been closed: this one serves now.
        else if (IsInMatch || Util.CallMethod("Network", "IsHere") is [true, ..]) After(1, RetryReconnectInBackground);
        else
        {
            CloseWait();
            Util.CallMethod("Game", "PauseMatchLoading");
            OpenTips(Word("NetworkE"), Word("ConnectTips"), Word("ReConnect"), Reconnect);
        }
    }

    /// <summary>Without a network it fails at once, and the player is asked something else: this button alone would hold him for
    /// ever.</summary>
    void Reconnect()
    {
        Util.CallMethod("Network", "OnReconnectBlock");
        ShowReconnect();
    }

    void RetryReconnectInBackground()
    {
        if (Util.NetAvailable) Util.CallMethod("Network", "OnReconnectBG");
        else After(10, PostReconnectMessage);
    }

    static void PostReconnectMessage() => facade.SendMessageCommand(NotiConst.ReConnectMessage);

    void ShowLost(string key)
    {
        GuideManager?.CloseGuide();
        Util.CallMethod("Game", "PauseMatchLoading");
        Util.CallMethod("Game", "DestroyConversation");
        // In a match nothing goes on behind it: whatever he answers, he signs in again.
        if (IsInMatch) OpenTips(Word("NetworkE"), Word(key), Word("ConnectTips5"), ReLogin);
        else ShowWindow(Word("NetworkE"), Word(key), "", ReLogin, "", null);
    }

    /// <summary>Seconds that a bad line is waited for.</summary>
    int linePatience;

    /// <summary>What he presses for his men closes it and does not sign him in anew, wherever he steers meanwhile: that takes the
    /// mouse. He waits, and is asked again.</summary>
    void AskAboutLine()
    {
        OpenWindowWithCountTime(Word("NetworkE"), Word("ConnectTips4"), linePatience, ShowConnectionLostWindow, ReLogin,
            WaitForLine);
        confirmButton.Title = Word("ConnectTips5");
        confirmStyle.Index = 1;
        confirmButton.Focusable = false;
        asksAboutLine = cancelButton.Focused = true;
    }

    void WaitForLine() => After(linePatience, AskAgainAboutLine);

    void AskAgainAboutLine()
    {
        if (IsInMatch) AskAboutLine();
    }

    /// <summary>Whoever has let a whole countdown pass no longer plays, and finds the other answer with his keys, too.</summary>
    void ShowConnectionLostWindow()
    {
        ShowWindow(Word("NetworkE"), Word("ConnectTips2"), "", ReLogin, "", WaitForLine);
        asksAboutLine = cancelButton.Focused = true;
    }

    static void StopPresentation()
    {
        if (Launch.Instance is { } match) match.IsPaused = true;
        UIManager.Instance?.Hide(PanelId.Match);
        CameraFollow.Instance?.SetStop(true);
    }
}
