namespace LuaFramework;

/// <summary>A progress bar and a tip that fill the screen. Closes when it has been told to and the bar is full.</summary>
public sealed class LoadingPanelView : View
{
    const int sorting = 700;
    /// <summary>Seconds before the bar moves, and for which a tip is visible.</summary>
    const float startDelay = 0.75f, tipTime = 4;

    Slider progressBar = null!;
    Text tipText = null!;
    Pages inOut = null!;
    float targetProgress, elapsed;
    bool closeRequested;
    LoadProgressState progressState = null!;
    int lastTip, tipRound = 1;

    public static LoadingPanelView? Instance { get; private set; }

    /// <summary>In percent.</summary>
    public float progressValue { get; private set; }

    public override void Init(PanelGroup group)
    {
        GameSDKManager?.OnAfterSDKLoginPage();
        MessageList = [NotiConst.CLOSE_LOADING, NotiConst.LOAD_STORYASSET];
        base.Init(group);
        Instance = this;
        progressBar = Node.Require<Slider>("UI/Slider");
        tipText = Node.Require<Text>("UI/n11");
        inOut = UIPanel!.Pages("InOut");
        PanelManager.SetSorting(UIPanel, sorting);
        // The bar follows quickly, so that nobody has to wait for the bar alone.
        progressState = new() { speed = 200, lerpDivisor = 50 };
        UIManager!.Hide(PanelId.Loading);
    }

    protected override void OnDestroy()
    {
        base.OnDestroy();
        if (Instance == this) Instance = null;
    }

    public void Show()
    {
        UIManager!.Show(PanelId.Loading);
        targetProgress = 0;
        ShowTips();
        inOut.Index = 1;
    }

    /// <summary>Moves the bar towards this value in percent, but never backwards.</summary>
    public void ChangeProgressValue(float value) => targetProgress = MathF.Max(targetProgress, value);

    /// <summary>Shows a random tip, but never the same one twice in a row.</summary>
    public void ShowTips()
    {
        int count = GameContent.Instance.Tables.GetCByVariable("loading_tips_num") is { } row ? int.Parse(row.Value) : 0;
        if (count < 3) return;
        lastTip = (lastTip + Random.Shared.Next(1, count - 1) - 1) % (count - 1) + 1;
        tipText.Value = LTLocalization.GetText($"LoadTips{lastTip}");
    }

    protected override void OnUpdate()
    {
        elapsed += App.Delta;
        if (elapsed < startDelay) return;
        if (elapsed > tipTime * tipRound)
        {
            ShowTips();
            tipRound++;
        }
        Util.SetProgressValue(progressBar, progressState, targetProgress);
        progressValue = progressBar.Value;
        if (closeRequested && progressValue >= progressBar.Max) UIManager?.Close(PanelId.Loading);
    }

    public override void OnMessage(IMessage message)
    {
        if (message.Name == NotiConst.CLOSE_LOADING) closeRequested = true;
        else if (message.Name == NotiConst.LOAD_STORYASSET) GameManager?.LoadStoryAsset(30, 100, false);
    }
}
