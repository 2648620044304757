namespace Game;

/// <summary>An advertising board with four images in one texture, one above the other. Shows each for a while, then scrolls to
/// the next.</summary>
public sealed class BannerControl : Component
{
    const int imageCount = 4;
    const float imageHeight = 1f / imageCount, speed = 0.1f, minStayTime = 0.1f, defaultStayTime = 10;

    float stayElapsed;

    /// <summary>`stayTime`: seconds between two changes of the image. `waitPeriod`: seconds before the first of these intervals
    /// begins.</summary>
    public float stayTime { get; set; }
    public float waitPeriod { get; set; }
    /// <summary>`currentPart`: index of the next image. `currentOffset`: current offset of the texture.</summary>
    public int currentPart { get; set; } = 1;
    public float currentOffset { get; set; }

    protected override void OnEnable()
    {
        if (stayTime < minStayTime) stayTime = defaultStayTime;
        Run(WaitThenCycle());
    }

    IEnumerator<Wait> WaitThenCycle()
    {
        yield return waitPeriod;
        Run(CycleParts());
    }

    IEnumerator<Wait> CycleParts()
    {
        while (true)
        {
            if (++stayElapsed >= stayTime)
            {
                yield return Run(ScrollToPart());
                (currentPart, stayElapsed) = (currentPart + 1, 0);
                if (currentPart > imageCount)
                {
                    // The texture repeats, so this jump is invisible.
                    Show(0);
                    currentPart = 1;
                }
            }
            yield return 1;
        }
    }

    IEnumerator<Wait> ScrollToPart()
    {
        float target = currentPart * imageHeight;
        while (currentOffset < target)
        {
            Show(MathF.Min(target, currentOffset + speed * App.Delta));
            yield return Wait.NextTick;
        }
    }

    void Show(float offset)
    {
        currentOffset = offset;
        if (Find<Model>() is { } board) board.Material.Offset = new(0, offset);
    }
}
