namespace LuaFramework;

// The messages that the overlay receives, and what it shows for them. It handles one per tick, in order; those about the
// connection don't wait until a question is answered.
partial class CmWaitView
{
    static readonly string[] handledMessages =
    [
        NotiConst.ReLoginMessage, NotiConst.POOR_CONNECTION, NotiConst.OPP_POOR_CONNECTION, NotiConst.NORMAL_CONNECTION,
        NotiConst.ReConnectMessage, NotiConst.Login_Show_Tips, NotiConst.Light_Tips, NotiConst.Show_Wait, NotiConst.Close_Wait,
        NotiConst.Show_Quit_Game, NotiConst.Close_Quit_Game, NotiConst.Show_Update_Window,
    ];

    readonly List<PendingWindowRequest> pendingRequests = [];

    public override void OnMessage(IMessage message) => pendingRequests.Add(new(message.Name, message.Body));

    /// <summary>Whether a message can be handled now. Questions wait until the open one has been answered, since they would
    /// replace it. Those about the application itself also wait until the user has left a match.</summary>
    bool CanHandle(PendingWindowRequest request) => request switch
    {
        { Body: Action } => !IsAsking,
        { Name: NotiConst.Show_Quit_Game or NotiConst.Show_Update_Window } =>
            !IsAsking && GameSettings.Instance.MatchTag is GameFlowState.None or GameFlowState.Normal,
        { Name: NotiConst.Light_Tips } => !IsAsking && Shown != Page.Reconnecting,
        _ => true,
    };

    /// <summary>Asks a question now or, if another one is open, after that. Asking the same again replaces the waiting question.
    /// Since many have the same title, their content is compared, too.</summary>
    void QueueQuestion(string title, string content, Action question)
    {
        PendingWindowRequest request = new($"{title}\n{content}", question);
        pendingRequests.RemoveAll(pending => pending.Name == request.Name);
        bool isShown = Shown == Page.Confirm && (confirmTitle.Value, confirmContent.Value) == (title, content);
        if (isShown || CanHandle(request)) question();
        else pendingRequests.Add(request);
    }

    /// <summary>Drops the waiting questions of scripts, which concern the menus: the user is being called to a match.</summary>
    public void DropQuestions() => pendingRequests.RemoveAll(pending => pending.Body is Action);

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
                connectionTimeout = seconds;
                AskAboutConnection();
                break;
            case NotiConst.OPP_POOR_CONNECTION when message.Body is int seconds:
                OpenWindowWithCountTime(GetText("Tips"), GetText("ConnectTips6"), seconds, null, null, null);
                confirmStyle.Index = 2;
                isAboutConnection = true;
                break;
            case NotiConst.NORMAL_CONNECTION:
                Cancel(AskAgainAboutConnection);
                if (isAboutConnection) ShowNothing();
                break;
            case NotiConst.Login_Show_Tips:
                string title = message.Body is ScriptTable texts ? texts.Get<string>(1) ?? "" : GetText("Tips");
                OpenTips(title, TextOf(message.Body, 2));
                break;
            case NotiConst.Light_Tips:
                ShowLightTips(TextOf(message.Body, 1));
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
                pendingRequests.RemoveAll(static pending => pending.Name == NotiConst.Show_Quit_Game);
                if (isAboutRestart) ShowNothing();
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
        OpenWindow(GetText("Tips"), GetText("ReStartTips"), GetText("ReStartM"),
            () => Util.CallMethod("Game", "OnRestartAndroidAPP"), GetText("Later"), null);
        isAboutRestart = true;
    }

    void ShowUpdateTips() =>
        OpenWindow(GetText("UpdateTips"), GetText("UpdateCt"), GetText("Relogin"), ReLogin, GetText("Later"), null);

    /// <summary>Scripts send a list of texts, the game a single text.</summary>
    static string TextOf(object? body, int index) =>
        (body is ScriptTable texts ? texts.Get<string>(index) : body?.ToString()) ?? "";
    static string GetText(string key) => LTLocalization.GetText(key);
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
        else if (IsInMatch || Util.CallMethod("Connection", "IsLocal") is [true, ..]) After(1, RetryReconnectInBackground);
        else
        {
            CloseWait();
            Util.CallMethod("Game", "PauseMatchLoading");
            OpenTips(GetText("NetworkE"), GetText("ConnectTips"), GetText("ReConnect"), Reconnect);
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
        if (IsInMatch) OpenTips(GetText("NetworkE"), GetText(key), GetText("ConnectTips5"), ReLogin);
        else ShowWindow(GetText("NetworkE"), GetText(key), "", ReLogin, "", null);
    }

    /// <summary>Seconds to wait for a poor connection to recover.</summary>
    int connectionTimeout;

    /// <summary>Asks whether to wait for a poor connection or to sign in again. The user may still be playing: keys and buttons
    /// choose to wait, after which the question is repeated. Signing in again takes the mouse.</summary>
    void AskAboutConnection()
    {
        OpenWindowWithCountTime(GetText("NetworkE"), GetText("ConnectTips4"), connectionTimeout, ShowConnectionLostWindow,
            ReLogin, WaitForConnection);
        confirmButton.Title = GetText("ConnectTips5");
        confirmStyle.Index = 1;
        confirmButton.Focusable = false;
        isAboutConnection = cancelButton.Focused = true;
    }

    void WaitForConnection() => After(connectionTimeout, AskAgainAboutConnection);

    void AskAgainAboutConnection()
    {
        if (IsInMatch) AskAboutConnection();
    }

    /// <summary>A user who has let the countdown expire is no longer playing, so keys can choose both answers.</summary>
    void ShowConnectionLostWindow()
    {
        ShowWindow(GetText("NetworkE"), GetText("ConnectTips2"), "", ReLogin, "", WaitForConnection);
        isAboutConnection = cancelButton.Focused = true;
    }

    static void StopPresentation()
    {
        if (Launch.Instance is { } match) match.IsPaused = true;
        UIManager.Instance?.Hide(PanelId.Match);
        CameraFollow.Instance?.SetStop(true);
    }
}
