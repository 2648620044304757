namespace LuaFramework;

/// <summary>Dialogs for a poor or lost connection to the server.</summary>
sealed class ConnectionDialogs(CmWaitView overlay)
{
    /// <summary>Seconds to wait for a poor connection to recover.</summary>
    int timeout;

    static bool IsInMatch => GameSettings.Instance.MatchTag == GameFlowState.Gameing;
    static string GetText(string key) => LTLocalization.GetText(key);
    static void ReLogin() => LevelManager.inst?.ReLogin();

    internal void OnLost()
    {
        // An online match, even if it is still loading, continues without the user until the connection is restored.
        if (IsInMatch && GameSettings.Instance.IsOnline()) OnGivenUp();
        // A match against the computer continues while reconnecting in the background. The same applies if another window of the
        // game was the local server and has been closed: this one then takes over.
        else if (IsInMatch || Util.CallMethod("Connection", "IsLocal") is [true, ..])
            overlay.After(1, RetryReconnectInBackground);
        else
        {
            overlay.CloseWait();
            Util.CallMethod("Game", "PauseMatchLoading");
            overlay.OpenTips(GetText("NetworkE"), GetText("ConnectTips"), GetText("ReConnect"), Reconnect);
        }
    }

    /// <summary>Tries to connect again, even without a network: the attempt then fails at once and leads to another question.
    /// Otherwise, the user would be stuck at this one.</summary>
    void Reconnect()
    {
        Util.CallMethod("Network", "OnReconnectBlock");
        overlay.ShowReconnect();
    }

    void RetryReconnectInBackground()
    {
        if (Util.NetAvailable) Util.CallMethod("Network", "OnReconnectBG");
        else overlay.After(10, PostReconnectMessage);
    }

    /// <summary>Sends the message that leads back to `OnLost`.</summary>
    static void PostReconnectMessage() => AppFacade.Instance.SendMessageCommand(NotiConst.ReConnectMessage);

    /// <summary>Asks the user to sign in again, because the connection cannot be restored otherwise.</summary>
    internal void OnGivenUp()
    {
        if (IsInMatch) StopPresentation();
        overlay.GuideManager?.CloseGuide();
        Util.CallMethod("Game", "PauseMatchLoading");
        Util.CallMethod("Game", "DestroyConversation");
        string title = GetText("NetworkE"), text = GetText("ConnectTips2");
        // In a match there is no alternative: any answer leads to signing in again.
        if (IsInMatch) overlay.OpenTips(title, text, GetText("ConnectTips5"), ReLogin);
        else overlay.ShowWindow(title, text, GetText("ConnectTips5"), ReLogin, GetText("Later"), null);
    }

    internal void OnPoor(int seconds)
    {
        timeout = seconds;
        Ask();
    }

    /// <summary>Asks whether to wait for a poor connection or to sign in again. The user may still be playing, so any key or
    /// gamepad button chooses to wait, and the question is repeated later. Signing in again takes a click.</summary>
    void Ask()
    {
        overlay.OpenWindowWithCountTime(GetText("NetworkE"), GetText("ConnectTips4"), timeout, ShowConnectionLostWindow, ReLogin,
            WaitForConnection);
        overlay.SetAboutConnection(CmWaitView.QuestionStyle.PoorConnection);
        overlay.ConfirmByMouseOnly(GetText("ConnectTips5"));
    }

    void WaitForConnection() => overlay.After(timeout, AskAgain);

    void AskAgain()
    {
        if (IsInMatch) Ask();
    }

    /// <summary>Asks again when the countdown has expired. The user is no longer playing, so keys can choose both
    /// answers.</summary>
    void ShowConnectionLostWindow()
    {
        overlay.ShowWindow(GetText("NetworkE"), GetText("ConnectTips2"), GetText("ConnectTips5"), ReLogin, "", WaitForConnection);
        overlay.SetAboutConnection(CmWaitView.QuestionStyle.Usual);
    }

    internal void OnOpponentPoor(int seconds)
    {
        overlay.OpenWindowWithCountTime(GetText("Tips"), GetText("ConnectTips6"), seconds, null, null, null);
        overlay.SetAboutConnection(CmWaitView.QuestionStyle.OpponentHasPoorConnection);
    }

    internal void OnRecovered()
    {
        overlay.Cancel(AskAgain);
        if (overlay.IsAboutConnection) overlay.ShowNothing();
    }

    static void StopPresentation()
    {
        if (Launch.Instance is { } match) match.IsPaused = true;
        UIManager.Instance?.Hide(PanelId.Match);
        CameraFollow.Instance?.SetStop(true);
    }
}
