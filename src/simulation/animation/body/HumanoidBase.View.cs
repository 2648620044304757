namespace Simulation;

// The state that views read to draw the body.
public partial class HumanoidBase
{
    [Scratch] readonly HumanoidAnimPlayback publishedPlayback = new();
    [Scratch] protected readonly HumanoidAnimPlayback animPlayback = new();

    /// <summary>The playback that the view currently shows. Set by `UpdateViewPlayback`.</summary>
    [Scratch] public HumanoidAnimPlayback ViewPlayback { get; } = new();
    [Scratch] int viewToggle;

    /// <summary>Whether the body is more than 14 m away from play, so that its pose can be updated less often.</summary>
    [Scratch] internal bool FarFromBall { get; private set; }

    /// <summary>Publishes the playback of the last step for the view, and updates `FarFromBall`. Called once for each drawn
    /// frame.</summary>
    internal void BeginStep(ulong stamp)
    {
        const long far = 140000;
        publishedPlayback.CopyFrom(animPlayback);
        publishedPlayback.stamp = stamp;
        FarFromBall = false;
        if (player.GetOverrideController() != null || match.IsPlayback()) return;
        var play = match.GetBall().PredictL(100).FlattenZ();
        if (match.GetPossessionPlayer() is { } carrier) play = play / 2 + carrier.GetPosition() / 2;
        FarFromBall = (play - motion.position).Magnitude() > far;
    }

    /// <summary>Copies what `BeginStep` has published to `ViewPlayback`. `stamp` is ignored.</summary>
    internal void UpdateViewPlayback(ulong stamp)
    {
        ViewPlayback.CopyFrom(publishedPlayback);
        viewToggle = 1 - viewToggle;
    }

    /// <summary>Whether the view should update the pose in this frame. Distant bodies are only updated every second frame, the
    /// two teams taking turns.</summary>
    public bool ShouldRefreshView() => !FarFromBall || viewToggle == 1 - ViewPhase;

    protected void PublishPlayback()
    {
        WriteClipPlayback();
        animPlayback.hasPosition = currentAnim.frame - currentAnim.startFrame < currentAnim.positions.Count;
        animPlayback.position = clipStartPosition + currentAnim.Correction;
        animPlayback.heading = clipStartHeading;
        if (!animPlayback.hasPosition) return;
        animPlayback.position += currentAnim.InterpolatePath();
        animPlayback.heading += currentAnim.headingOffset;
        if (currentAnim.contactFrame > 0) animPlayback.position = animPlayback.position.WithZ(currentAnim.GetJumpHeight());
    }

    /// <summary>Copies the state of the current clip for the view. Called in every step, so that the view never shows a clip from
    /// a step that has been undone.</summary>
    void WriteClipPlayback()
    {
        animPlayback.anim = currentAnim.anim;
        animPlayback.clipStart = currentAnim.startClock;
        animPlayback.startFrame = currentAnim.startFrame;
        animPlayback.time = (float)currentAnim.time;
        animPlayback.rate = (float)currentAnim.rate;
        animPlayback.isNewClip = SmoothClipTransitions && currentAnim.startReason != InterruptionReason.None;
        animPlayback.blendWeight = GetBlendWeight();
    }

    /// <summary>Returns how gently the view turns the body into the pose of a new clip, from 0 (at once) to 1.</summary>
    protected virtual SFix GetBlendWeight() => currentAnim.startReason switch
    {
        InterruptionReason.None => SFix.kZero,
        InterruptionReason.Switch => SFix.kDotSix,
        _ => SFix.kOne,
    };
}
