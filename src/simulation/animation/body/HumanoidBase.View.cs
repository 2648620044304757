namespace Simulation;

public partial class HumanoidBase
{
    [Scratch] readonly HumanoidAnimPlayback publishedPlayback = new();
    [Scratch] protected readonly HumanoidAnimPlayback animPlayback = new();

    /// <summary>The playback that the view currently shows. Set by `UpdateViewPlayback`.</summary>
    [Scratch] public HumanoidAnimPlayback ViewPlayback { get; } = new();
    [Scratch] int viewToggle;

    /// <summary>Whether the body is more than 14 m away from play, so that its pose can be updated less often.</summary>
    [Scratch] public bool FarFromBall { get; private set; }

    /// <summary>Publishes the playback of the last step for the view. Called once for each drawn frame.</summary>
    public void BeginStep(ulong stamp)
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

    /// <summary>Lets the view take over what `BeginStep` has published. `stamp` is ignored.</summary>
    public void UpdateViewPlayback(ulong stamp)
    {
        ViewPlayback.CopyFrom(publishedPlayback);
        viewToggle = 1 - viewToggle;
    }

    /// <summary>Whether to update the pose in this frame: distant bodies do so every second time, the two teams taking
    /// turns.</summary>
    public bool ShouldRefreshView() => !FarFromBall || viewToggle == 1 - ViewPhase;

    /// <summary>Calculates position and heading at the end of the current clip.</summary>
    public void CalculatePredictedSituation(out FixVector3 position, out SFix heading)
    {
        var clip = currentAnim.anim;
        var path = currentAnim.positions;
        FixVector3 offset;
        if (currentAnim.frame - currentAnim.startFrame < path.Count)
        {
            int last = clip.EffectiveFrameCount - currentAnim.startFrame;
            if (last >= path.Count)
                MatchDebugLog.Log("clip path too short: {0} points, last frame {1}", path.Count, clip.EffectiveFrameCount);
            offset = path[SFixMath.ClampInt(last, 0, path.Count - 1)];
        }
        else
        {
            offset = clip.GetRootDisplacement().FlattenZ().RotateXYRaw(ToRawAngle(motion.heading));
        }
        position = motion.position + offset + currentAnim.contactCorrectionTarget + currentAnim.extraCorrection +
            currentAnim.driftCorrectionTarget;
        heading = SFixMath.Wrap(-SFix.kPi, SFix.kPi,
            motion.heading + clip.GetEndMoveDirection() + currentAnim.headingOffsets.second);
    }

    /// <summary>Final velocity of a path with one point per 10 ms.</summary>
    public virtual FixVector3 GetEndVelocity(List<FixVector3> points) =>
        points.Count < 2 ? default : (points[^1] - points[^2]) * 100;

    /// <summary>In 1/10000 radians.</summary>
    internal static long ToRawAngle(SFix angle) => angle.rawValue * 10000 / SFix.kOneRaw;
}
