/*
 * Turns the size of the window, or of a reported screen with a notch, into canvas sizes and scales
 * for `AppConst`. `OnCreate` and `OnUpdate` read the window through `Measure`, while
 * `ReceiveScreenParam` reads a text. Both paths set the shared size fields first and then call
 * `Compute`.
 */
using System.Globalization;

namespace LuaFramework;

/// <summary>Calculates the size of the canvas whenever the window changes: 1280 x 720 design pixels, or more in one direction if
/// the window is wider or higher than 16:9.</summary>
public sealed class ScreenAdaptation : Manager
{
    const float designRatio = (float)AppConst.DesignResolutionX / AppConst.DesignResolutionY;

    public static ScreenAdaptation? Instance { get; private set; }

    bool hasNotch, reported;
    int notchMargin, screenShort, screenLong;

    protected override void OnCreate()
    {
        Instance = this;
        Measure();
    }

    protected override void OnDestroy()
    {
        if (Instance == this) Instance = null;
    }

    protected override void OnUpdate()
    {
        // Once a size has been reported, changes of the window no longer replace it.
        if (!reported && (App.Width, App.Height) != (screenLong, screenShort)) Measure();
    }

    void Measure()
    {
        (screenLong, screenShort) = (App.Width, App.Height);
        Compute();
    }

    /// <summary>Sets the size of a screen with a notch. `text`: "width|height|margin" in pixels. The margin is the unusable part
    /// on the left, and on the right.</summary>
    public void ReceiveScreenParam(string text)
    {
        // Only digits are accepted, so a sign or a space rejects the whole text. So does a width
        // of at most twice the margin, which would leave nothing usable.
        if (text.Split('|') is not [var width, var height, var margin]
            || !Number(width, out int x) || !Number(height, out int y) || !Number(margin, out int gap) || x <= 2 * gap || y <= 0)
            return;
        (screenLong, screenShort, notchMargin, reported) = (x, y, gap, true);
        // Stays true even if a later report has a margin of 0.
        hasNotch |= notchMargin > 0;
        if (screenLong < screenShort) (screenLong, screenShort) = (screenShort, screenLong);
        Compute();

        static bool Number(string text, out int value) =>
            int.TryParse(text, NumberStyles.None, CultureInfo.InvariantCulture, out value);
    }

    /// <summary>
    /// Uses the current margin, so call it again after a new report. A margin of 90 on a width of
    /// 1800 gives x = 0.05 and a width of 0.9.
    /// </summary>
    public void SetCameraRectToNotchMode(Camera camera) =>
        camera.View = new(notchMargin / (float)screenLong, 0, (screenLong - 2 * notchMargin) / (float)screenLong, 1);

    void Compute()
    {
        int usable = screenLong - 2 * notchMargin;
        float aspectScale = (float)usable / screenShort / designRatio, notchScaleX = hasNotch ? usable / (float)screenLong : 1;
        var (canvasWidth, canvasHeight) = GetCanvasSize(aspectScale, usable, screenShort);
        AppConst.SetScreenParam(hasNotch, canvasWidth, canvasHeight, aspectScale, notchScaleX,
            MathF.Max((float)AppConst.DesignResolutionY / screenShort, (float)AppConst.DesignResolutionX / screenLong));
        // The full-screen values come from the whole window and ignore the notch margin.
        float whole = (float)App.Width / App.Height / designRatio;
        var (fullWidth, fullHeight) = GetCanvasSize(whole, App.Width, App.Height);
        AppConst.SetFullScreenParam(fullWidth, fullHeight, whole);
    }

    /// <summary>
    /// Keeps one design dimension and enlarges the other, rounding up. 2560 x 1080 has a scale of
    /// about 1.333 and gives 1707 x 720; 1024 x 768 has 0.75 and gives 1280 x 960.
    /// </summary>
    static (int Width, int Height) GetCanvasSize(float scale, int width, int height) => scale >= 1
        ? ((int)MathF.Ceiling(scale * AppConst.DesignResolutionX), AppConst.DesignResolutionY)
        : (AppConst.DesignResolutionX, (int)MathF.Ceiling((float)height / width * AppConst.DesignResolutionX));
}
