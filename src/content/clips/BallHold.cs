namespace Content;

/// <summary>Moves a player's hands to a ball that they hold or reach for. `touchedBall`: position of the ball at the
/// touch.</summary>
sealed class BallHold(BodyRig rig, KeyPoses keyPoses, TrunkMotion trunk, Point touchedBall)
{
    /// <summary>Moves the hands to the ball.</summary>
    public void Apply(Pose pose, double frame)
    {
        if (keyPoses.Held.Count == 0) return;
        WorldPose at = rig.ToWorld(pose);
        Point ball = BallAt(frame, at);
        Point side = at.RotationOf(Joint.Middle) * new Point(0.13, 0, 0);
        foreach (bool left in new[] { true, false })
        {
            double weight = keyPoses.Grips.Count > 0 ? GripWeight(left, frame) : HeldWeight(frame);
            if (weight <= 0) continue;
            Point palm = ball + (left ? side : -side);
            if (keyPoses.Grips.Count == 1) palm = ball + (at[left ? Joint.LeftShoulder : Joint.RightShoulder] - ball).Unit * 0.13;
            rig.BendArm(pose, left, Point.Lerp(at.HandPosition(left), palm, weight));
        }
    }

    /// <summary>How far a hand has moved to the ball, from 0 to 1, according to the lines `grip` of the key poses. Each is for
    /// one hand.</summary>
    double GripWeight(bool left, double frame)
    {
        double weight = 0;
        foreach (var (hand, from, to, fadeIn, fadeOut) in keyPoses.Grips)
            if (hand == left) weight = Math.Max(weight, Math.Min(Fade(from - frame, fadeIn), Fade(frame - to, fadeOut)));
        return weight;

        static double Fade(double framesAway, double duration) =>
            framesAway <= 0 ? 1 : duration == 0 ? 0 : Ease.SmoothStep(1 - framesAway / duration);
    }

    /// <summary>How far both hands have moved to the ball, from 0 to 1, if there are no lines `grip`. They reach for the ball
    /// before its first key, and let go of it at the touch.</summary>
    double HeldWeight(double frame)
    {
        const double reachFrames = 12, releaseFrames = 6;
        var (first, last) = (keyPoses.Held[0], keyPoses.Held[^1]);
        if (last.From == 'P' && frame > last.Frame) return Ease.SmoothStep(1 - (frame - last.Frame) / releaseFrames);
        return first.Frame == 0 ? 1 : Ease.SmoothStep((frame - first.Frame + reachFrames) / reachFrames);
    }

    /// <summary>Position of a ball in the hands.</summary>
    Point BallAt(double frame, WorldPose at)
    {
        var held = keyPoses.Held;
        int next = held.FindIndex(h => h.Frame > frame);
        if (next == 0) return PositionOf(held[0]);
        if (next < 0) return PositionOf(held[^1]);
        return Point.Lerp(PositionOf(held[next - 1]), PositionOf(held[next]),
            Ease.SmoothStep((frame - held[next - 1].Frame) / (held[next].Frame - held[next - 1].Frame)));

        Point PositionOf((int Frame, char From, Point Position) key) => key.From switch
        {
            'C' => at[Joint.Middle] + at.RotationOf(Joint.Middle) * key.Position,
            'W' => key.Position,
            'R' => trunk.Root(frame) + key.Position,
            _ => touchedBall + key.Position,
        };
    }
}
