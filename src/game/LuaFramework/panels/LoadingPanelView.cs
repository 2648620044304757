namespace LuaFramework;

/// <summary>A bar and a tip over the whole screen. It goes when it has been told to and the bar has arrived.</summary>
public sealed class LoadingPanelView : View
{
    const int sorting = 700;
    /// <summary>In seconds: before anything moves, and how long a tip stands.</summary>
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
        progressBar = Node.Need<Slider>("UI/Slider");
        tipText = Node.Need<Text>("UI/n11");
        inOut = UIPanel!.Pages("InOut");
        PanelManager.SetSorting(UIPanel, sorting);
        // Waiting for the bar alone would be waiting for nothing.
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

    /// <summary>It never goes back.</summary>
    public void ChangeProgressValue(float value) => targetProgress = MathF.Max(targetProgress, value);

    /// <summary>Never the same one twice in a row.</summary>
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
