using System.Globalization;
using System.Text;

namespace Game;

/// <summary>The progress bar of the login panel, with three stages: checking for updates, downloading, initialising. The bar
/// never overtakes the animated ball above it, and the game continues when it is full. Pressing a key skips the
/// animation.</summary>
sealed class LoginProgress
{
    const int stages = 3;

    /// <summary>The animated ball above the bar: earliest start and duration of each of its three animations, in
    /// seconds.</summary>
    static readonly float[] animDelays = [0, 0.3f, 0.6f], animDurations = [0.3f, 0.3f, 0.3f];

    readonly float[] stagePercent = new float[stages], animStartTimes = new float[stages], animPercent = new float[stages];
    readonly bool[] stageSkipped = new bool[stages];
    readonly StringBuilder sizeLine = new(20), speedLine = new(30);
    ResLoadStage loadStage = ResLoadStage.None;
    LoadProgressState progressState = NewState();
    float displayPercent, downloadTotal, animStartTime;
    double downloadSpeed;
    int nextAnimIndex;
    readonly Slider bar;
    readonly Text caption, sizeText, speedText;
    readonly Node ball;

    /// <summary>Whether everything is loaded and the bar is full.</summary>
    internal bool IsFinished { get; private set; }
    /// <summary>Whether the user has skipped the animation. From then on, the bar shows the actual progress.</summary>
    internal bool IsAnimationSkipped { get; set; }

    static LoadProgressState NewState() => new() { speed = 200, lerpDivisor = 10, startTime = App.Now - 1 };

    internal LoginProgress(Node panel)
    {
        ball = panel.Require<Node>("n11");
        bar = panel.Require<Slider>("n12/n21");
        caption = panel.Require<Text>("n12/n22");
        sizeText = panel.Require<Text>("n12/n24");
        speedText = panel.Require<Text>("n12/n25");
        bar.Value = 0;
        caption.Value = sizeText.Value = speedText.Value = "";
    }

    /// <summary>Sets the progress of a stage. It never decreases.</summary>
    internal void SetPercent(int stage, float percent) => stagePercent[stage] = Math.Max(stagePercent[stage], percent);

    /// <summary>Counts a stage as complete, even if it has already begun.</summary>
    internal void SkipStage(int stage) => (stageSkipped[stage], stagePercent[stage]) = (true, 100);

    /// <summary>Sets the progress of the download. `loaded` and `total` in kilobytes, `speed` in kilobytes per second.</summary>
    internal void SetDownload(float loaded, float total, double speed)
    {
        (downloadTotal, downloadSpeed) = (total, speed);
        SetPercent((int)ResLoadStage.Download, loaded >= total ? 100 : loaded * 100 / total);
    }

    /// <summary>Moves the animations and the progress bar. Call in each tick while the panel is visible.</summary>
    internal void Update()
    {
        IsAnimationSkipped |= Input.AnyHeld;
        UpdateStageAnims();
        if (loadStage != ResLoadStage.None) UpdateDisplayPercent();
        UpdateProgressBar();
    }

    void UpdateStageAnims()
    {
        float now = (float)App.Now;
        if (animStartTime == 0)
        {
            animStartTime = now;
            Begin(0);
            return;
        }
        bool mayBegin = loadStage != ResLoadStage.None && nextAnimIndex <= (int)loadStage;
        if (mayBegin && now - animStartTime >= animDelays[nextAnimIndex]) Begin(nextAnimIndex);
        for (int i = 0; i < stages; i++)
            if (animStartTimes[i] > 0) animPercent[i] = Math.Min(100, (now - animStartTimes[i]) * 100 / animDurations[i]);

        void Begin(int index)
        {
            animStartTimes[index] = now;
            ball.Play($"Man_{index + 1}");
            nextAnimIndex = index + 1;
        }
    }

    void UpdateDisplayPercent()
    {
        float[] a = animPercent;
        float cap = IsAnimationSkipped ? 100 : loadStage switch
        {
            ResLoadStage.CheckVersion => a[0],
            ResLoadStage.Download => stageSkipped[0] ? (a[0] + a[1]) / 2 : a[1],
            _ => stageSkipped[0] ? (a[0] + a[1] + a[2]) / 3 : stageSkipped[1] ? (a[1] + a[2]) / 2 : a[1],
        };
        displayPercent = Math.Min(cap, stagePercent[(int)loadStage]);
    }

    void UpdateProgressBar()
    {
        if (loadStage == ResLoadStage.None)
        {
            if (stageSkipped[0]) EnterStage(ResLoadStage.Init);
            else if (stagePercent[0] > 0) EnterStage(ResLoadStage.CheckVersion);
            return;
        }
        if (loadStage == ResLoadStage.Download) ShowDownload();
        if (IsAnimationSkipped) bar.Value = progressState.value = displayPercent;
        else Util.SetProgressValue(bar, progressState, displayPercent);
        if (loadStage == ResLoadStage.Init)
        {
            Util.SetProgressText(caption, ResLoadStage.Init, bar.Value);
            if (bar.Value < 99 || displayPercent < 99) return;
            if (!IsFinished) ball.Play("Man_4");
            IsFinished = true;
            bar.Value = 100;
            return;
        }
        if (displayPercent < 100) return;
        bar.Value = 100;
        if (loadStage == ResLoadStage.Download || stageSkipped[1]) EnterStage(ResLoadStage.Init);
        else if (stagePercent[1] > 0) EnterStage(ResLoadStage.Download);
    }

    void ShowDownload()
    {
        CultureInfo plain = CultureInfo.InvariantCulture;
        sizeText.Value = sizeLine.Clear().Append(plain,
            $"{displayPercent * downloadTotal / 102400:0.00}MB/{downloadTotal / 1024:0.00}MB").ToString();
        speedLine.Clear().Append(LTLocalization.GetText("BootSpeed"));
        if (downloadSpeed > 1024) speedLine.Append(plain, $"{downloadSpeed / 1024:0.00}MB/s");
        else speedLine.Append(plain, $"{downloadSpeed:0.00}KB/s");
        speedText.Value = speedLine.ToString();
    }

    void EnterStage(ResLoadStage stage)
    {
        loadStage = stage;
        progressState = NewState();
        displayPercent = bar.Value = 0;
        sizeText.Value = speedText.Value = "";
        Util.SetProgressText(caption, stage, 0);
    }
}
