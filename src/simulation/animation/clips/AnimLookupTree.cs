namespace Simulation;

/// <summary>Search tree for clips by action, start speed, end speed and initial facing. Equal clips keep the order in which the
/// library loaded them, which decides ties.</summary>
sealed class AnimLookupTree
{
    readonly ActionTypeNode root = new();

    public void Insert(int clipIndex, AnimClip clip) => root.Insert(clipIndex, clip);

    /// <summary>Appends to `results` the indexes of clips that may match the query.</summary>
    public void Query(List<int> results, PlayerDecisionFlags query) => root.Query(results, query);
}

abstract class AnimLookupNode(long key)
{
    /// <summary>The property value that all clips below this node share.</summary>
    public readonly long key = key;
    public readonly List<AnimLookupNode> children = new();

    public abstract void Insert(int clipIndex, AnimClip clip);
    public abstract void Query(List<int> results, PlayerDecisionFlags query);

    protected void QueryAll(List<int> results, PlayerDecisionFlags query)
    {
        foreach (AnimLookupNode child in children) child.Query(results, query);
    }

    protected AnimLookupNode? FindChild(long childKey, long tolerance = 0)
    {
        foreach (AnimLookupNode child in children)
            if (Math.Abs(child.key - childKey) <= tolerance) return child;
        return null;
    }

    protected AnimLookupNode AddChild(AnimLookupNode child)
    {
        children.Add(child);
        return child;
    }
}

sealed class ActionTypeNode : AnimLookupNode
{
    const int groups = 16;

    public ActionTypeNode() : base(0)
    {
        for (int i = 0; i < groups; i++) AddChild(new StartSpeedNode());
    }

    public override void Insert(int clipIndex, AnimClip clip) => children[GroupOf(clip.GetActionType())].Insert(clipIndex, clip);

    public override void Query(List<int> results, PlayerDecisionFlags query)
    {
        if (query.useActionType) children[GroupOf(query.actionType)].Query(results, query);
        else QueryAll(results, query);
    }

    static int GroupOf(AnimActionType type) => type switch
    {
        AnimActionType.ballcontrol => 1,
        AnimActionType.trap => 2,
        AnimActionType.shortpass => 3,
        AnimActionType.longpass => 4,
        AnimActionType.highpass => 5,
        AnimActionType.shot => 6,
        AnimActionType.deflect => 7,
        AnimActionType.catchs => 8,
        AnimActionType.interfere => 9,
        AnimActionType.trip => 10,
        AnimActionType.sliding => 11,
        AnimActionType.special => 12,
        AnimActionType.dash => 13,
        AnimActionType.charge => 14,
        AnimActionType.fakeshot => 15,
        _ => 0,
    };

    static int GroupOf(PlayerActionType type) => type switch
    {
        PlayerActionType.BallControl => 1,
        PlayerActionType.Trap => 2,
        PlayerActionType.ShortPass => 3,
        PlayerActionType.ThroughPass => 4,
        PlayerActionType.HighPass or PlayerActionType.CrossPass => 5,
        PlayerActionType.Shot => 6,
        PlayerActionType.Deflect => 7,
        PlayerActionType.Catch => 8,
        PlayerActionType.Interfere => 9,
        PlayerActionType.Trip => 10,
        PlayerActionType.Sliding => 11,
        PlayerActionType.Special => 12,
        PlayerActionType.Dash => 13,
        PlayerActionType.Charge => 14,
        PlayerActionType.FakeShot => 15,
        _ => 0,
    };
}

sealed class StartSpeedNode() : AnimLookupNode(0)
{
    public override void Insert(int clipIndex, AnimClip clip)
    {
        long speed = clip.GetStartSpeedRaw();
        (FindChild(speed) ?? AddChild(new EndSpeedNode(speed))).Insert(clipIndex, clip);
    }

    public override void Query(List<int> results, PlayerDecisionFlags query)
    {
        foreach (AnimLookupNode child in children)
            if (!query.useGait || StartGaitFits(AnimationLibrary.GetSpeedBand(child.key), query)) child.Query(results, query);
    }

    static bool StartGaitFits(Gait start, PlayerDecisionFlags query)
    {
        if (query.exactGait) return start == query.gait;
        return start switch
        {
            Gait.Idle => query.gait == Gait.Idle || query.gait == Gait.Dribble && !query.strictIdleStart,
            Gait.Sprint => query.gait != Gait.Idle && !(query.noSprintFromDribble && query.gait == Gait.Dribble),
            _ => query.gait != Gait.Idle,
        };
    }
}

sealed class EndSpeedNode(long startSpeed) : AnimLookupNode(startSpeed)
{
    public override void Insert(int clipIndex, AnimClip clip)
    {
        long speed = clip.GetEndSpeedRaw();
        (FindChild(speed) ?? AddChild(new FacingNode(speed, key))).Insert(clipIndex, clip);
    }

    public override void Query(List<int> results, PlayerDecisionFlags query)
    {
        bool anyEnd = !query.useGait || query.exactGait || !query.bracketStartSpeed;
        long start = MergeSlowGaits(key);
        long wanted = MergeSlowGaits(AnimationLibrary.GetGaitTableValue(query.gait));
        foreach (AnimLookupNode child in children)
        {
            long end = MergeSlowGaits(child.key);
            if (anyEnd || SFixMath.InRange(start, Math.Min(wanted, end), Math.Max(wanted, end))) child.Query(results, query);
        }
    }

    /// <summary>Returns the speed by which clips are compared: the two gaits between standing and sprinting count as
    /// one.</summary>
    static long MergeSlowGaits(long speed) =>
        AnimationLibrary.GetSpeedBand(speed) == Gait.Dribble ? AnimationLibrary.GetGaitTableValue(Gait.Walk) : speed;
}

sealed class FacingNode(long endSpeed, long startSpeed) : AnimLookupNode(endSpeed)
{
    // In 1/10000 radians.
    const long sameFacing = 9;
    const long facingTolerance = AnimationLibrary.TurnTolerance;

    public override void Insert(int clipIndex, AnimClip clip)
    {
        long facing = clip.GetStartFacingRaw();
        (FindChild(facing, sameFacing) ?? AddChild(new ClipLeafNode(facing))).Insert(clipIndex, clip);
    }

    public override void Query(List<int> results, PlayerDecisionFlags query)
    {
        if (!query.useDirection || query.useGait && query.gait == Gait.Idle)
        {
            QueryAll(results, query);
            return;
        }
        if (AnimationLibrary.GetSpeedBand(startSpeed) == Gait.Idle)
        {
            long turn = Math.Abs(FixVector3.NegUnitY.AngleToRaw(query.direction));
            if (turn <= facingTolerance + (query.strictDirection ? 0 : SFixMath.RawPi / 4)) QueryAll(results, query);
            return;
        }
        long wanted = Math.Abs(AnimationLibrary.HeadingToYawRaw(query.direction.HeadingRaw()));
        long limit = facingTolerance + (query.strictDirection ? 0 : SFixMath.RawPiOver2);
        foreach (AnimLookupNode child in children)
        {
            if (Math.Abs(child.key) > facingTolerance + wanted) continue;
            var leaf = (ClipLeafNode)child;
            if (Math.Abs(leaf.facing.AngleToRaw(query.direction)) <= limit) leaf.Query(results, query);
        }
    }
}

sealed class ClipLeafNode(long facing) : AnimLookupNode(facing)
{
    public readonly FixVector3 facing = FixVector3.NegUnitY.RotateXYRaw(facing);
    readonly List<int> clipIndices = new();

    public override void Insert(int clipIndex, AnimClip clip) => clipIndices.Add(clipIndex);

    public override void Query(List<int> results, PlayerDecisionFlags query) => results.AddRange(clipIndices);
}
