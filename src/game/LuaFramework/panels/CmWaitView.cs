namespace LuaFramework;

/// <summary>The overlay on top of all panels: it shows that the game is waiting, blocked or offline, and asks the user questions.
/// It shows one page at a time, and can block input with or without one. This file: pages and blocks. Waits: why the game is
/// waiting. News: the messages it handles.</summary>
public sealed partial class CmWaitView : View
{
    const int sorting = 5000;
    /// <summary>Seconds for which a new question ignores answers: nobody has read it yet, and a key pressed then was meant for
    /// something else.</summary>
    internal const double Unread = 0.5;

    /// <summary>The pages of "CmTips" and "Block" in the layout.</summary>
    enum Page { Nothing, Tips, Spinner, Confirm, Reconnecting, GameOver, LightTip }
    enum Block { Invisible, Tinted, Open }

    public static CmWaitView? Instance { get; private set; }

    Pages controller = null!, blockController = null!, blockTintController = null!, confirmStyle = null!;
    Text tipsTitle = null!, tipsContent = null!, confirmTitle = null!, confirmContent = null!, countdownText = null!,
        gameOverTitle = null!, gameOverReason = null!;
    Widget tipsButton = null!, confirmButton = null!, cancelButton = null!, gameOverButton = null!, lightTipsLabel = null!,
        clickEffectHolder = null!;
    Node spinner = null!;
    int countdownSeconds;
    double readFrom;
    Action? countdownExpired;
    bool touchHandled, clickEffectEnabled = true;
    /// <summary>The open question is obsolete as soon as the connection has recovered.</summary>
    bool asksAboutLine;
    bool asksToRestart;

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
        MessageList = [.. heard];
        base.Init(group);
        PanelManager.SetSorting(UIPanel!, sorting);
        controller = UIPanel!.Pages("CmTips");
        blockController = UIPanel.Pages("Block");
        blockTintController = Node.Need<Widget>("n1").Pages("color");
        Node tips = Node.Need<Node>("windows"), confirm = Node.Need<Node>("n7"), over = Node.Need<Node>("Pause");
        (tipsTitle, tipsContent, tipsButton) = (tips.Need<Text>("n9"), tips.Need<Text>("n6"), tips.Need<Widget>("n3"));
        (confirmTitle, confirmContent, countdownText) = (confirm.Need<Text>("n9"), confirm.Need<Text>("n6"),
            confirm.Need<Text>("n12"));
        (confirmButton, cancelButton) = (confirm.Need<Widget>("btn_2"), confirm.Need<Widget>("btn_1"));
        confirmStyle = confirm.Need<Widget>().Pages("c1");
        (gameOverButton, gameOverTitle, gameOverReason) = (over.Need<Widget>(), over.Need<Text>("title"),
            over.Need<Text>("quit1"));
        over.Need<Text>("quit2").Value = LTLocalization.GetText("ClickCT");
        lightTipsLabel = Node.Need<Widget>("tips");
        clickEffectHolder = Node.Need<Widget>("effect_loader");
        spinner = Node.Need<Node>("spinner");
        ShowNothing();
    }

    protected override void OnDestroy()
    {
        base.OnDestroy();
        if (Instance == this) Instance = null;
    }

    protected override void OnUpdate()
    {
        if (pendingRequests.FindIndex(MayCome) is >= 0 and var next)
        {
            PendingWindowRequest request = pendingRequests[next];
            pendingRequests.RemoveAt(next);
            Handle(request);
        }
        ProcessWaitsAndBlocks();
        ShowClick();
    }

    /// <summary>Shows an effect where the mouse or the first finger is pressed.</summary>
    void ShowClick()
    {
        Pointer? held = Input.Pointers.FirstOrDefault(static one => one.Held);
        if (held != null && !touchHandled && clickEffectEnabled)
        {
            clickEffectHolder.At = UIPanel!.ToLocal(held.Screen);
            clickEffectHolder.Node.Play("click");
            if (Input.Pointers.Any(static one => one is { Held: true, IsFinger: true })) GameSettings.Instance.RememberTouch();
        }
        touchHandled = held != null;
    }

    public void SetClickEffect(bool isShow) => clickEffectEnabled = isShow;

    /// <summary>An invisible block does not replace a tinted one.</summary>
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
        countdownText.Visible = asksAboutLine = asksToRestart = false;
        countdownSeconds = 0;
        countdownExpired = null;
        Cancel(OnCountdownTick);
    }

    Action Answer(Action? answer) => () =>
    {
        if (App.Now >= readFrom) CloseWith(answer);
    };

    /// <summary>Closes the page first, so that whatever `answer` opens stays open.</summary>
    void CloseWith(Action? answer)
    {
        ShowNothing();
        answer?.Invoke();
    }

    void Open(Page page, Widget choice)
    {
        // An open countdown belongs to the previous question.
        ShowNothing();
        readFrom = App.Now + Unread;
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
        const float stands = 2.4f, aLetter = 0.04f, widest = 600, low = 44, beside = 16, above = 10;
        const int glance = 40;
        SetBlockState(Block.Open);
        Shown = Page.LightTip;
        Text words = lightTipsLabel.Node.Need<Text>("title");
        (words.Value, words.Size) = (text, new(widest, low));
        words.FitHeight();
        Vector2 room = words.Extent;
        lightTipsLabel.Size = new(MathF.Ceiling(room.X) + 2 * beside, MathF.Max(low, room.Y + 2 * above));
        words.Size = lightTipsLabel.Size - new Vector2(2 * beside, 0);
        lightTipsLabel.Node.Stop("out");
        lightTipsLabel.Node.Play("in");
        After(stands + Math.Max(0, text.Length - glance) * aLetter, EndLightTips);
    }

    void EndLightTips() => lightTipsLabel.Node.Play("out").Ended = () =>
    {
        if (Shown == Page.LightTip) Shown = Page.Nothing;
    };

    public void OpenTips(string title, string content, string? buttonText = null, Action? clicked = null)
    {
        Open(Page.Tips, tipsButton);
        tipsButton.Clicked = Answer(clicked);
        (tipsTitle.Value, tipsContent.Value) = (title, content);
        tipsButton.Title = buttonText ?? LTLocalization.GetText("Confirm");
    }

    public void OpenWindow(string title, string content, Action? confirmed, Action? cancelled = null) =>
        OpenWindow(title, content, "", confirmed, "", cancelled);

    public void OpenWindow(string title, string content, string confirmText, Action? confirmed, string cancelText,
        Action? cancelled = null) =>
        AskInTurn(title, content, () => ShowWindow(title, content, confirmText, confirmed, cancelText, cancelled));

    /// <summary>Asks about something that cannot be undone, with "No" as the default answer.</summary>
    public void OpenDoubtful(string title, string content, Action confirmed, string yes = "Yes", string no = "No",
        Action? cancelled = null) => AskInTurn(title, content, () =>
    {
        ShowWindow(title, content, Word(yes), confirmed, Word(no), cancelled);
        cancelButton.Focused = true;
    });

    /// <summary>Replaces an open question.</summary>
    void ShowWindow(string title, string content, string confirmText, Action? confirmed, string cancelText, Action? cancelled)
    {
        Open(Page.Confirm, confirmButton);
        (confirmTitle.Value, confirmContent.Value) = (title, content);
        confirmButton.Title = confirmText != "" ? confirmText : Word("Confirm");
        cancelButton.Title = cancelText != "" ? cancelText : Word("Cancle");
        confirmButton.Clicked = Answer(confirmed);
        cancelButton.Clicked = Answer(cancelled);
        confirmStyle.Index = 0;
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

    void OnCountdownTick()
    {
        countdownText.Value = Math.Max(0, --countdownSeconds).ToString("D2");
        if (countdownSeconds >= 0) return;
        CloseWith(countdownExpired);
    }

    public void OpenSpecial(Simulation.MatchEndType reason, Action? confirmed)
    {
        Open(Page.GameOver, gameOverButton);
        gameOverButton.Clicked = Answer(confirmed);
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

    /// <summary>For the Back key: answers "No". Returns false if no question is open.</summary>
    public bool CloseTips()
    {
        if (Shown is not (Page.Tips or Page.Confirm)) return false;
        (Shown == Page.Tips ? tipsButton : cancelButton).Click();
        return true;
    }
}
