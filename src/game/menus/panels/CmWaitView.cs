namespace LuaFramework;

/// <summary>The overlay on top of all panels: it shows that the game is waiting, blocked or offline, and asks the user questions.
/// It shows one page at a time, and can also block input without a page. This file has the pages and blocks, the file "Waits" the
/// reasons for waiting, and "Messages" the messages that the overlay handles.</summary>
public sealed partial class CmWaitView : View
{
    const int sorting = 5000;
    /// <summary>Seconds for which a new question ignores answers: nobody has read it yet, and a key pressed then was meant for
    /// something else.</summary>
    internal const double AnswerDelay = 0.5;

    /// <summary>Indexes of the pages of "CmTips" and of "Block" in the layout.</summary>
    enum Page { Nothing, Tips, Spinner, Confirm, Reconnecting, GameOver, LightTip }
    enum Block { Invisible, Tinted, Open }
    /// <summary>The pages of "c1" in the layout of a question. The last one has no buttons.</summary>
    internal enum QuestionStyle { Usual, PoorConnection, OpponentHasPoorConnection }

    public static CmWaitView? Instance { get; private set; }

    Pages controller = null!, blockController = null!, blockTintController = null!, confirmStyle = null!;
    Text tipsTitle = null!, tipsContent = null!, confirmTitle = null!, confirmContent = null!, countdownText = null!,
        gameOverTitle = null!, gameOverReason = null!;
    Widget tipsButton = null!, confirmButton = null!, cancelButton = null!, gameOverButton = null!, lightTipsLabel = null!,
        clickEffectHolder = null!;
    Node spinner = null!;
    int countdownSeconds;
    double answersFrom;
    Action? countdownExpired;
    bool touchHandled, clickEffectEnabled = true;
    /// <summary>Whether the open question is about the connection. It closes as soon as the connection has recovered.</summary>
    internal bool IsAboutConnection { get; private set; }
    bool isAboutRestart;

    Page Shown
    {
        get => (Page)controller.Index;
        set
        {
            controller.Index = (int)value;
            if (value is Page.Spinner or Page.Reconnecting) spinner.Play("wait", -1);
            else spinner.Stop("wait");
        }
    }

    public override void Init(PanelGroup group)
    {
        Instance = this;
        MessageList = [.. handledMessages];
        base.Init(group);
        PanelManager.SetSorting(UIPanel!, sorting);
        controller = UIPanel!.Pages("CmTips");
        blockController = UIPanel.Pages("Block");
        blockTintController = Node.Require<Widget>("n1").Pages("color");
        Node tips = Node.Require<Node>("windows"), confirm = Node.Require<Node>("n7"), over = Node.Require<Node>("Pause");
        (tipsTitle, tipsContent, tipsButton) = (tips.Require<Text>("n9"), tips.Require<Text>("n6"), tips.Require<Widget>("n3"));
        (confirmTitle, confirmContent, countdownText) = (confirm.Require<Text>("n9"), confirm.Require<Text>("n6"),
            confirm.Require<Text>("n12"));
        (confirmButton, cancelButton) = (confirm.Require<Widget>("btn_2"), confirm.Require<Widget>("btn_1"));
        confirmStyle = confirm.Require<Widget>().Pages("c1");
        (gameOverButton, gameOverTitle, gameOverReason) = (over.Require<Widget>(), over.Require<Text>("title"),
            over.Require<Text>("quit1"));
        over.Require<Text>("quit2").Value = LTLocalization.GetText("ClickCT");
        lightTipsLabel = Node.Require<Widget>("tips");
        clickEffectHolder = Node.Require<Widget>("effect_loader");
        spinner = Node.Require<Node>("spinner");
        ShowNothing();
    }

    protected override void OnDestroy()
    {
        base.OnDestroy();
        if (Instance == this) Instance = null;
    }

    protected override void OnUpdate()
    {
        if (pendingRequests.FindIndex(CanHandle) is >= 0 and var next)
        {
            PendingWindowRequest request = pendingRequests[next];
            pendingRequests.RemoveAt(next);
            handledRequest = request;
            Handle(request);
            handledRequest = null;
        }
        ProcessWaitsAndBlocks();
        ShowClick();
    }

    /// <summary>Shows an effect where the mouse or the first finger is pressed.</summary>
    void ShowClick()
    {
        Pointer? held = Input.Pointers.FirstOrDefault(static pointer => pointer.Held);
        if (held != null && !touchHandled && clickEffectEnabled)
        {
            clickEffectHolder.At = UIPanel!.ToLocal(held.Screen);
            clickEffectHolder.Node.Play("click");
            if (Input.Pointers.Any(static pointer => pointer is { Held: true, IsFinger: true }))
                GameSettings.Instance.SetHasTouched();
        }
        touchHandled = held != null;
    }

    public void SetClickEffect(bool isShow) => clickEffectEnabled = isShow;

    /// <summary>Blocks input, with or without tinting the screen, or unblocks it. An invisible block does not replace a tinted
    /// one.</summary>
    void SetBlockState(Block state)
    {
        if (state == Block.Invisible && blockController.Index == (int)Block.Tinted) return;
        blockController.Index = (int)state;
        if (state == Block.Tinted)
            blockTintController.Index = Util.CallMethod("Game", "IsTipsShowDeepBlock") is [true, ..] ? 1 : 0;
    }

    public bool IsBlock() =>
        blockController.Index != (int)Block.Open && Shown is Page.Nothing or Page.Spinner or Page.Reconnecting;

    /// <summary>Whether a short tip is visible at the top of the screen.</summary>
    public bool IsTelling => Shown == Page.LightTip;
    /// <summary>Whether the user has to answer something.</summary>
    public bool IsAsking => Shown is Page.Tips or Page.Confirm or Page.GameOver;

    public void ShowNothing()
    {
        gameOverButton.Clicked = confirmButton.Clicked = cancelButton.Clicked = null;
        confirmButton.Focusable = true;
        tipsButton.Clicked = ShowNothing;
        Shown = Page.Nothing;
        SetBlockState(Block.Open);
        countdownText.Visible = IsAboutConnection = isAboutRestart = false;
        countdownSeconds = 0;
        countdownExpired = null;
        Cancel(OnCountdownTick);
    }

    Action CreateAnswerHandler(Action? answer) => () =>
    {
        if (App.Now >= answersFrom) CloseWith(answer);
    };

    /// <summary>Closes the page, then calls `answer`, which may open another one.</summary>
    void CloseWith(Action? answer)
    {
        ShowNothing();
        answer?.Invoke();
    }

    void Open(Page page, Widget choice)
    {
        // An open countdown belongs to the previous question.
        ShowNothing();
        openRequest = handledRequest;
        answersFrom = App.Now + AnswerDelay;
        Shown = page;
        SetBlockState(Block.Tinted);
        choice.Focused = true;
    }

    public void CloseWait()
    {
        if (Shown is Page.Spinner or Page.Reconnecting) ShowNothing();
    }

    public void ShowReconnect()
    {
        Shown = Page.Reconnecting;
        SetBlockState(Block.Invisible);
    }

    /// <summary>Shows a short text that disappears by itself and blocks nothing. Its background fits the text.</summary>
    public void ShowLightTips(string text)
    {
        const float duration = 2.4f, durationPerLetter = 0.04f;
        const float maxWidth = 600, minHeight = 44, horizontalPadding = 16, verticalPadding = 10;
        const int lettersAtOnce = 40;
        SetBlockState(Block.Open);
        Shown = Page.LightTip;
        Text words = lightTipsLabel.Node.Require<Text>("title");
        (words.Value, words.Size) = (text, new(maxWidth, minHeight));
        words.FitHeight();
        Vector2 textSize = words.Extent;
        lightTipsLabel.Size =
            new(MathF.Ceiling(textSize.X) + 2 * horizontalPadding, MathF.Max(minHeight, textSize.Y + 2 * verticalPadding));
        words.Size = lightTipsLabel.Size - new Vector2(2 * horizontalPadding, 0);
        lightTipsLabel.Node.Stop("out");
        lightTipsLabel.Node.Play("in");
        After(duration + Math.Max(0, text.Length - lettersAtOnce) * durationPerLetter, EndLightTips);
    }

    void EndLightTips() => lightTipsLabel.Node.Play("out").Ended = () =>
    {
        if (Shown == Page.LightTip) Shown = Page.Nothing;
    };

    public void OpenTips(string title, string content, string? buttonText = null, Action? clicked = null)
    {
        Open(Page.Tips, tipsButton);
        tipsButton.Clicked = CreateAnswerHandler(clicked);
        (tipsTitle.Value, tipsContent.Value) = (title, content);
        tipsButton.Title = buttonText ?? LTLocalization.GetText("Confirm");
    }

    public void OpenWindow(string title, string content, Action? confirmed, Action? cancelled = null) =>
        OpenWindow(title, content, "", confirmed, "", cancelled);

    public void OpenWindow(string title, string content, string confirmText, Action? confirmed, string cancelText,
        Action? cancelled = null) =>
        QueueQuestion(title, content, () => ShowWindow(title, content, confirmText, confirmed, cancelText, cancelled));

    /// <summary>Asks about something that cannot be undone, with "No" as the default answer.</summary>
    public void OpenDoubtful(string title, string content, Action confirmed, string yes = "Yes", string no = "No",
        Action? cancelled = null) => QueueQuestion(title, content, () =>
    {
        ShowWindow(title, content, GetText(yes), confirmed, GetText(no), cancelled);
        cancelButton.Focused = true;
    });

    /// <summary>Shows a question, in place of one that is still open.</summary>
    internal void ShowWindow(string title, string content, string confirmText, Action? confirmed, string cancelText,
        Action? cancelled)
    {
        Open(Page.Confirm, confirmButton);
        (confirmTitle.Value, confirmContent.Value) = (title, content);
        confirmButton.Title = confirmText != "" ? confirmText : GetText("Confirm");
        cancelButton.Title = cancelText != "" ? cancelText : GetText("Cancle");
        confirmButton.Clicked = CreateAnswerHandler(confirmed);
        cancelButton.Clicked = CreateAnswerHandler(cancelled);
        confirmStyle.Index = (int)QuestionStyle.Usual;
    }

    public void OpenWindowWithCountTime(string title, string content, int seconds, Action? expired, Action? confirmed,
        Action? cancelled)
    {
        ShowWindow(title, content, "", confirmed, "", cancelled);
        (countdownSeconds, countdownExpired) = (seconds, expired);
        countdownText.Value = seconds.ToString("D2");
        countdownText.Visible = true;
        Every(1, OnCountdownTick);
    }

    /// <summary>Marks the open question as one about the connection. To wait is the default answer.</summary>
    internal void SetAboutConnection(QuestionStyle style)
    {
        IsAboutConnection = cancelButton.Focused = true;
        cancelButton.Title = GetText("KeepWaiting");
        confirmStyle.Index = (int)style;
    }

    /// <summary>Gives the open question a button with this text that only the mouse can press.</summary>
    internal void ConfirmByMouseOnly(string text) => (confirmButton.Title, confirmButton.Focusable) = (text, false);

    void OnCountdownTick()
    {
        countdownText.Value = Math.Max(0, --countdownSeconds).ToString("D2");
        if (countdownSeconds >= 0) return;
        CloseWith(countdownExpired);
    }

    public void OpenSpecial(Simulation.MatchEndType reason, Action? confirmed)
    {
        Open(Page.GameOver, gameOverButton);
        gameOverButton.Clicked = CreateAnswerHandler(confirmed);
        gameOverTitle.Value = LTLocalization.GetText("GameOver");
        if (reason switch
        {
            Simulation.MatchEndType.MatchForceEnd => "UGiveUp",
            Simulation.MatchEndType.MatchOppoForceEnd => "RGiveUp",
            Simulation.MatchEndType.MatchLoseEnd => "UFLose",
            Simulation.MatchEndType.MatchOppoLoseEnd => "RFLose",
            _ => null,
        } is { } key) gameOverReason.Value = LTLocalization.GetText(key);
    }

    /// <summary>Answers "No" to the open question, for the Back key. Returns false if there is none.</summary>
    public bool CloseTips()
    {
        if (Shown is not (Page.Tips or Page.Confirm)) return false;
        (Shown == Page.Tips ? tipsButton : cancelButton).Click();
        return true;
    }
}
