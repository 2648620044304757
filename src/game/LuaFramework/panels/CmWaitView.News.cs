namespace LuaFramework;

// The messages that the overlay receives, and what it shows for them. It handles one per tick, in order; those about the
// connection don't wait until a question is answered.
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

    /// <summary>Whether a message can be handled now. Questions wait until the open one has been answered, since they would
    /// replace it. Those about the application itself also wait until the user has left a match.</summary>
    bool MayCome(PendingWindowRequest request) => request switch
    {
        { Body: Action } => !IsAsking,
        { Name: NotiConst.Show_Quit_Game or NotiConst.Show_Update_Window } =>
            !IsAsking && GameSettings.Instance.MatchTag is GameFlowState.None or GameFlowState.Normal,
        { Name: NotiConst.Light_Tips } => !IsAsking && Shown != Page.Reconnecting,
        _ => true,
    };

    /// <summary>Asks a question now or, if another one is open, after that. Asking the same again replaces the waiting question.
    /// Since many have the same title, their content is compared, too.</summary>
    void AskInTurn(string title, string content, Action question)
    {
        PendingWindowRequest request = new($"{title}\n{content}", question);
        pendingRequests.RemoveAll(one => one.Name == request.Name);
        bool isShown = Shown == Page.Confirm && (confirmTitle.Value, confirmContent.Value) == (title, content);
        if (isShown || MayCome(request)) question();
        else pendingRequests.Add(request);
    }

    /// <summary>Drops the waiting questions of scripts, which concern the menus: the user is being called to a match.</summary>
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

    /// <summary>Offers a restart, which can be postponed, like an update.</summary>
    void ShowQuitGameTips()
    {
        OpenWindow(Word("Tips"), Word("ReStartTips"), Word("ReStartM"), () => Util.CallMethod("Game", "OnRestartAndroidAPP"),
            Word("Later"), null);
        asksToRestart = true;
    }

    void ShowUpdateTips() =>
        OpenWindow(Word("UpdateTips"), Word("UpdateCt"), Word("Relogin"), ReLogin, Word("Later"), null);

    /// <summary>Scripts send a list of texts, the game a single text.</summary>
    static string Said(object? body, int place) =>
        (body is ScriptTable texts ? texts.Get<string>(place) : body?.ToString()) ?? "";
    static string Word(string key) => LTLocalization.GetText(key);
    static bool IsInMatch => GameSettings.Instance.MatchTag == GameFlowState.Gameing;
    static void ReLogin() => LevelManager.inst?.ReLogin();

    void OnConnectionLost()
    {
        // Also while the match is still loading.
        if (IsInMatch && GameSettings.Instance.IsOnline())
        {
            StopPresentation();
            // The match continues without the user until the connection is restored.
            ShowLost("ConnectTips2");
        }
        // A match against the computer continues while reconnecting in the background. The same applies if another window of the
        // game was the local server and has been closed: this one then takes over.
        else if (IsInMatch || Util.CallMethod("Network", "IsHere") is [true, ..]) After(1, RetryReconnectInBackground);
        else
        {
            CloseWait();
            Util.CallMethod("Game", "PauseMatchLoading");
            OpenTips(Word("NetworkE"), Word("ConnectTips"), Word("ReConnect"), Reconnect);
        }
    }

    /// <summary>Without a network this fails at once and leads to another question: with this button alone the user would be
    /// stuck.</summary>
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
        // In a match there is no alternative: any answer leads to signing in again.
        if (IsInMatch) OpenTips(Word("NetworkE"), Word(key), Word("ConnectTips5"), ReLogin);
        else ShowWindow(Word("NetworkE"), Word(key), "", ReLogin, "", null);
    }

    /// <summary>Seconds to wait for a poor connection to recover.</summary>
    int linePatience;

    /// <summary>Asks whether to wait for a poor connection or to sign in again. The user may still be playing: keys and buttons
    /// choose to wait, after which the question is repeated. Signing in again takes the mouse.</summary>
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

    /// <summary>A user who has let the countdown expire is no longer playing, so keys can choose both answers.</summary>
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
