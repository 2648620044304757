namespace Simulation;

public sealed partial class MatchHumanoid
{
    /// <summary>How far the head turns towards the ball, from 0 to 1. Only read by the view.</summary>
    [Scratch] public float LookAtWeight { get; private set; }

    /// <summary>Turns the head back to the front after the player has been placed somewhere.</summary>
    public void ResetLookAt() => LookAtWeight = 0;

    void PublishPlayback()
    {
        WriteClipPlayback();
        animPlayback.isNewClip &= SmoothClipTransitions;
        var running = currentAnim;
        var path = running.positions;
        int index = running.frame - running.startFrame;
        var position = clipStartPosition + running.contactCorrection + running.placementCorrection + running.driftCorrection;
        animPlayback.hasPosition = index < path.Count;
        animPlayback.heading = clipStartHeading;
        if (animPlayback.hasPosition)
        {
            position += InterpolatePath(path);
            animPlayback.heading += running.headingOffset;
            if (running.contactFrame > 0) position = position.WithZ(GetJumpHeight(path.Count));
        }
        animPlayback.position = position;
    }

    /// <summary>Rises until the header, then falls until the clip ends.</summary>
    long GetJumpHeight(int pathLength)
    {
        var running = currentAnim;
        if (running.frame <= running.contactFrame) return running.touchValue * running.frame / running.contactFrame;
        long end = pathLength + running.startFrame;
        return SFixMath.Div(running.touchValue * (end - running.frame), end - running.contactFrame + 1);
    }

    protected override void AfterProcess()
    {
        if (team.GetControlledPlayer() == footballer)
        {
            float change = IsContactPending() ? 0.01f : team.GetSameGroupPartner() == footballer ? 0 : -0.04f;
            LookAtWeight = Math.Clamp(LookAtWeight + change, 0.1f, 0.6f);
            return;
        }
        var toBall = match.GetBall().CurrentPos() - motion.position;
        bool ballBehind = FixVector3.Dot(toBall, motion.facing) < 0;
        LookAtWeight = Math.Clamp(LookAtWeight + (ballBehind ? -0.06f : 0.04f), 0, 1);
    }
}
