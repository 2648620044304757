namespace LuaFramework;

// The messages that the overlay receives, and what it shows for them. It handles one message per tick, in order. Messages about
// the connection are handled even while a question is open.
partial class CmWaitView
{
    static readonly string[] handledMessages =
    [
        NotiConst.ReLoginMessage, NotiConst.POOR_CONNECTION, NotiConst.OPP_POOR_CONNECTION, NotiConst.NORMAL_CONNECTION,
        NotiConst.ReConnectMessage, NotiConst.Login_Show_Tips, NotiConst.Light_Tips, NotiConst.Show_Wait, NotiConst.Close_Wait,
        NotiConst.Show_Quit_Game, NotiConst.Close_Quit_Game, NotiConst.Show_Update_Window,
    ];

    readonly List<PendingWindowRequest> pendingRequests = [];
    /// <summary>`handledRequest`: the message that is being handled. `openRequest`: the one that has opened the current question;
    /// `null` if a script has opened it directly.</summary>
    PendingWindowRequest? handledRequest, openRequest;
    readonly ConnectionDialogs connectionDialogs;

    public CmWaitView() => connectionDialogs = new(this);

    public override void OnMessage(IMessage message) => pendingRequests.Add(new(message.Name, message.Body));

    /// <summary>Whether a message can be handled now. Questions wait until the open one has been answered, since they would
    /// replace it. Questions about the application itself also wait until the user has left a match.</summary>
    bool CanHandle(PendingWindowRequest request) => request switch
    {
        { Body: Action } => !IsAsking,
        { Name: NotiConst.Show_Quit_Game or NotiConst.Show_Update_Window } =>
            !IsAsking && GameSettings.Instance.MatchTag is GameFlowState.None or GameFlowState.Normal,
        { Name: NotiConst.Light_Tips } => !IsAsking && Shown != Page.Reconnecting,
        _ => true,
    };

    /// <summary>Asks a question now, or after the one that is open. Replaces a waiting question with the same title and
    /// content.</summary>
    void QueueQuestion(string title, string content, Action question)
    {
        PendingWindowRequest request = new($"{title}\n{content}", question);
        pendingRequests.RemoveAll(pending => pending.Name == request.Name);
        bool isShown = Shown == Page.Confirm && (confirmTitle.Value, confirmContent.Value) == (title, content);
        if (isShown || CanHandle(request)) question();
        else pendingRequests.Add(request);
    }

    /// <summary>Drops the questions of scripts without an answer, including the open one. They are about the menus, but the user
    /// is being called to a match. If the game itself has asked the open question, it asks again afterwards.</summary>
    public void DropQuestions()
    {
        pendingRequests.RemoveAll(pending => pending.Body is Action);
        if (Shown != Page.Confirm || IsAboutConnection) return;
        if (openRequest is { Body: not Action } request) pendingRequests.Add(request);
        ShowNothing();
    }

    void Handle(PendingWindowRequest message)
    {
        switch (message.Name)
        {
            case NotiConst.ReConnectMessage:
                connectionDialogs.OnLost();
                break;
            case NotiConst.ReLoginMessage:
                connectionDialogs.OnGivenUp();
                break;
            case NotiConst.POOR_CONNECTION when message.Body is int seconds:
                connectionDialogs.OnPoor(seconds);
                break;
            case NotiConst.OPP_POOR_CONNECTION when message.Body is int seconds:
                connectionDialogs.OnOpponentPoor(seconds);
                break;
            case NotiConst.NORMAL_CONNECTION:
                connectionDialogs.OnRecovered();
                break;
            case NotiConst.Login_Show_Tips:
                string title = message.Body is ScriptTable texts ? texts.Get<string>(1) ?? "" : GetText("Tips");
                OpenTips(title, GetTextOf(message.Body, 2));
                break;
            case NotiConst.Light_Tips:
                ShowLightTips(GetTextOf(message.Body, 1));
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

    /// <summary>Offers a restart of the game, which the user can postpone.</summary>
    void ShowQuitGameTips()
    {
        OpenWindow(GetText("Tips"), GetText("ReStartTips"), GetText("ReStartM"),
            () => Util.CallMethod("Game", "OnRestartAndroidAPP"), GetText("Later"), null);
        isAboutRestart = true;
    }

    void ShowUpdateTips() =>
        OpenWindow(GetText("UpdateTips"), GetText("UpdateCt"), GetText("Relogin"), ReLogin, GetText("Later"), null);

    /// <summary>Returns one of a message's texts. Scripts send a list of texts, the game a single text.</summary>
    static string GetTextOf(object? body, int index) =>
        (body is ScriptTable texts ? texts.Get<string>(index) : body?.ToString()) ?? "";
    static string GetText(string key) => LTLocalization.GetText(key);
    static void ReLogin() => LevelManager.inst?.ReLogin();
}
