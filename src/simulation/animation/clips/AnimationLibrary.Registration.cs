namespace Simulation;

public sealed partial class AnimationLibrary
{
    /// <summary>Offset from the elbow, knee or ankle to the point that touches the ball.</summary>
    internal static readonly SVector3 TouchPoint = new(0, 0, new SFix(-30, 85));

    /// <summary>Calculates all derived data of a clip, so that matches only have to read it.</summary>
    void Prepare(AnimClip clip, Rig referenceRig)
    {
        clip.Info.difficulty = ComputeClipDifficulty(clip);
        clip.Info.contactFrame = ComputeContact(clip, referenceRig);
        clip.SelectNearestEndDirection(directions);
        clip.Info.endVelocityClass = ClassifyEndVelocity(clip.GetEndVelocity());
        clip.BuildClipPoints(referenceRig);
    }

    void AddClip(AnimClip clip)
    {
        clips.Add(clip);
        traits.Add(new ClipTraits(clip));
        ends.Add(new ClipEnd(clip));
        lookupTree.Insert(clips.Count - 1, clip);
    }

    static void AddBallExtension(AnimClip clip) => clip.AddExtension(BallExtension, new AnimationExtensionTable(clip));

    /// <summary>From 0 to 1. Mostly depends on the change of velocity; speeding up counts twice as much as slowing
    /// down.</summary>
    static SFix ComputeClipDifficulty(AnimClip clip)
    {
        SFix start = clip.GetStartSpeed(), end = clip.GetEndSpeed(), top = GameDefines.kSprintVelocity;
        SFix turn = Part(clip.GetStartFacingVector().AngleTo(clip.GetEndFacingOffsetVector()) / SFix.kPi);
        SFix direction = Part(FixVector3.NegUnitY.AngleTo(clip.GetEndMoveDirectionVector()) / SFix.kPi);
        SFix speed = Part((start - end) / top) / 2 + SFix.Clamp((end - start) / top, 0, 1) / 2;
        SFix pace = SFix.Clamp((start + end) / (top * 2), 0, 1);
        SFix change = SFix.FromInt((clip.GetStartVelocity() - clip.GetEndVelocity()).Magnitude()) / 80000;
        change = SFix.Clamp(change, 0, 1) * pace * pace;
        return SFix.Clamp((turn * SFix.kHalf + direction + speed + change * 4) / new SFix(13, 2), 0, 1);

        static SFix Part(SFix value) => SFix.Clamp(SFix.Abs(value), 0, 1);
    }

    /// <summary>Returns the first frame that touches the ball (-1: none) and stores the bone that does so. For saves, adds
    /// positions for the frames before it, in which the ball moves along with the hands.</summary>
    static int ComputeContact(AnimClip clip, Rig referenceRig)
    {
        AnimationExtensionTable ballPoints = clip.BallPoints;
        if (!ballPoints.TryGetFirstEntry(out FixVector3 ball, out int contactFrame)) return -1;

        var nodeMatrix = new SFixMatrix[referenceRig.Nodes.Count];
        BallBodyContact.FillNodeMatrixCache(
            nodeMatrix, referenceRig, clip, contactFrame, default, default, FixVector3.One, false);
        long nearest = long.MaxValue;
        for (int i = 0; i < nodeMatrix.Length; i++)
        {
            long distance = FixVector3.Distance(ball, BallBodyContact.PositionOf(nodeMatrix[i]));
            if (distance >= nearest) continue;
            nearest = distance;
            clip.Info.contactNode = referenceRig.Nodes[i].name;
        }

        if (clip.GetActionType() != AnimActionType.deflect) return contactFrame;
        FixVector3 touch = TouchPointAt(contactFrame);
        for (int before = 6; before > 0; before -= 2)
        {
            int frame = contactFrame - before;
            ballPoints.SetKey(frame, FixQuaternion.identity, ball + (TouchPointAt(frame) - touch), default);
        }
        return contactFrame;

        FixVector3 TouchPointAt(int frame) => FixVector3.FromSVector3(
            TouchPoint * BallBodyContact.GetBoneMatrixAtFrame(referenceRig, clip.Info.contactNode, clip, frame));
    }

    int ClassifyEndVelocity(FixVector3 endVelocity)
    {
        FixVector3 velocity = endVelocity.NormalizedOr(default) * SnapSpeed(endVelocity.Magnitude()) / 10000;
        int best = 0;
        long nearest = long.MaxValue;
        foreach (AnimVelocityClass entry in velocityClasses)
        {
            long distance = FixVector3.Distance(entry.velocity, velocity);
            if (distance >= nearest) continue;
            nearest = distance;
            best = entry.id;
        }
        return best;
    }
}
