namespace Game;

/// <summary>The first screen: the logo and, at the first start, the progress of copying the game's files.</summary>
public sealed class LoadResource : Component
{
    Node logo = null!, dialog = null!;
    Text title = null!, tip = null!, percent = null!;
    Slider bar = null!;
    /// <summary>A ball that rolls along with the progress bar.</summary>
    Widget ball = null!;
    LoadProgressState progress = new();

    public static LoadResource? Instance { get; private set; }

    /// <summary>Whether the progress bar for copying the game's files is full, or was not needed.</summary>
    public bool ExtractResourceFinish { get; private set; } = true;

    protected override void OnCreate()
    {
        Instance = this;
        logo = Node.Require<Node>("LogoGroup");
        dialog = Node.Require<Node>("LoadResource");
        title = dialog.Require<Text>("DialogRoot/Text_1");
        tip = dialog.Require<Text>("DialogRoot/Text_2");
        percent = dialog.Require<Text>("DialogRoot/Text_3");
        bar = dialog.Require<Slider>("DialogRoot/Slider");
        ball = dialog.Require<Widget>("DialogRoot/BallTest");
        dialog.Active = false;
        Node.Active = false;
    }

    protected override void OnDestroy() => Instance = null;

    public void ShowLogo()
    {
        Show(true);
        logo.Play("logo");
    }

    public void Show(bool show)
    {
        if (show && App.FindByTag("LoadingBg") is { } background) background.Active = false;
        Node.Active = show;
        if (!show) Node.Require<Widget>().Touchable = false;
    }

    public void Hide() => Show(false);

    /// <summary>Begins to show the progress of copying the game's files, below the logo.</summary>
    public void StartExtractResource()
    {
        dialog.Active = true;
        ExtractResourceFinish = false;
        progress = new() { speed = 200, lerpDivisor = 10, startTime = App.Now - 1 };
        title.Value = LTLocalization.GetText("BootFirstTime");
        tip.Value = "";
        percent.Value = "0";
        bar.Value = 0;
    }

    /// <summary>Shows the progress of copying the game's files. `done`: percent.</summary>
    public void ExtractResource(int done)
    {
        // Don't make users watch the bar catch up when everything is ready.
        if (done >= 100) bar.Value = 1;
        else Util.SetProgressValue(bar, progress, done);
        Util.SetProgressText(tip, bar.Value);
        percent.Value = $"{(int)(bar.Value * 100)}";
        Roll();
        ExtractResourceFinish |= bar.Value > 0.99f;
    }

    /// <summary>Shows the download progress of a newer program, from 0 to 1. Covers the menus meanwhile.</summary>
    public void ShowLoadAKPPro(float fraction)
    {
        bool begins = !dialog.Active || fraction == 0;
        dialog.Active = Node.Require<Widget>().Touchable = true;
        if (begins) (progress, bar.Value) = (new() { speed = 200, lerpDivisor = 10, startTime = App.Now - 1 }, 0);
        title.Value = LTLocalization.GetText(fraction == 1 ? "BootPackageDone" : "BootPackage");
        if (fraction == 1) bar.Value = 1;
        else
        {
            percent.Value = $"{(int)(fraction * 100)}";
            Util.SetProgressValue(bar, progress, fraction * 100);
        }
        Util.SetProgressText(tip, bar.Value);
        Roll();
    }

    void Roll()
    {
        const float revolutions = 3;
        ball.At = ball.At with { X = bar.Value * bar.Size.X - ball.Size.X / 2 };
        ball.Node.Angles = new(0, 0, -bar.Value * revolutions * 360);
    }

    public void OnUpdateFailed(string message)
    {
        title.Value = LTLocalization.GetText("BootUpdates");
        tip.Value = message;
    }
}
