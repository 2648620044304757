namespace Game;

public enum TrailMode
{
    /// <summary>Copies that stay where they were made.</summary>
    Trail,
    /// <summary>One copy that moves with the player.</summary>
    Shell,
}

/// <summary>A trail that belongs to a scene. When it stops, visible copies finish fading.</summary>
public sealed class MotionTrail : MotionTrialEx
{
    public static MotionTrail? Instance { get; private set; }

    protected override void OnStart() => Instance = this;

    protected override void OnDestroy()
    {
        base.OnDestroy();
        Instance = null;
    }

    public override void StopTrail(TrailMode mode)
    {
        if (mode == TrailMode.Shell)
        {
            base.StopTrail(mode);
            return;
        }
        SetTarget(null);
        StopAll();
    }
}
