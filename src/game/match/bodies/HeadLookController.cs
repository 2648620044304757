namespace Game;

/// <summary>A chain of bones that turns towards the look target.</summary>
public sealed class BendingSegment
{
    public Node firstTransform { get; set; } = null!;
    public Node lastTransform { get; set; } = null!;
    /// <summary>Angle in degrees up to which the chain does not turn.</summary>
    public float thresholdAngleDifference { get; set; }
    /// <summary>Fraction of the angle beyond the threshold that this chain turns.</summary>
    public float bendingMultiplier { get; set; } = 0.6f;
    /// <summary>Maximum angle in degrees that may remain to the target. The chain turns further if necessary.</summary>
    public float maxAngleDifference { get; set; } = 30;
    /// <summary>Maximum angle in degrees by which the chain turns.</summary>
    public float maxBendingAngle { get; set; } = 80;
    /// <summary>Fraction of the remaining angle that is turned per second.</summary>
    public float responsiveness { get; set; } = 5;

    /// <summary>Current angles in degrees by which the chain turns sideways and up or down.</summary>
    internal float angleH, angleV;
    internal Vector3 dirUp, referenceLookDir, referenceUpDir;
    internal int chainLength;
    internal Quaternion[] origRotations = [];
}

/// <summary>Turns bones towards a point after a clip has posed them.</summary>
public sealed class HeadLookController : Component
{
    public Node? rootNode { get; set; }
    public BendingSegment[] segments { get; set; } = [];
    /// <summary>Joints that keep the clip's rotation.</summary>
    public Node[] nonAffectedJoints { get; set; } = [];
    public Vector3 headLookVector { get; set; } = -Vector3.UnitZ;
    public Vector3 headUpVector { get; set; } = Vector3.UnitY;
    public Vector3 target { get; set; }
    /// <summary>Weight of the look target, from 0 to 1. Set to 0 again after each update.</summary>
    public float effect { get; set; } = 1;
    /// <summary>Whether the bones turn from the model's original pose instead of the clip's.</summary>
    public bool overrideAnimation { get; set; }

    Quaternion[] jointRotations = [];

    public override int Order => 20;

    // Stores the original pose now: by the first update, a clip may already have changed it.
    protected override void OnCreate()
    {
        Node root = rootNode ?? Node;
        foreach (BendingSegment segment in segments)
        {
            Quaternion toParent = Quaternion.Inverse(ParentTurn(segment)) * root.WorldRotation;
            segment.referenceLookDir = Vector3.Transform(Vector3.Normalize(headLookVector), toParent);
            segment.referenceUpDir = segment.dirUp = Vector3.Transform(Vector3.Normalize(headUpVector), toParent);
            segment.chainLength = 1;
            Node joint = segment.lastTransform;
            for (; joint != segment.firstTransform && joint.Parent != null; joint = joint.Parent) segment.chainLength++;
            segment.origRotations = new Quaternion[segment.chainLength];
            Node bone = segment.lastTransform;
            for (int i = segment.chainLength - 1; i >= 0; i--, bone = bone.Parent ?? bone)
                segment.origRotations[i] = bone.Rotation;
        }
        jointRotations = new Quaternion[nonAffectedJoints.Length];
    }

    static Quaternion ParentTurn(BendingSegment segment) => segment.firstTransform.Parent?.WorldRotation ?? Quaternion.Identity;

    protected override void OnLateUpdate()
    {
        float delta = App.Delta;
        if (delta == 0 || effect == 0) return;
        for (int i = 0; i < jointRotations.Length; i++) jointRotations[i] = nonAffectedJoints[i].WorldRotation;
        foreach (BendingSegment segment in segments) Bend(segment, delta);
        for (int i = 0; i < jointRotations.Length; i++) nonAffectedJoints[i].WorldRotation = jointRotations[i];
        effect = 0;
    }

    void Bend(BendingSegment segment, float delta)
    {
        if (overrideAnimation)
        {
            Node bone = segment.lastTransform;
            for (int i = segment.chainLength - 1; i >= 0; i--, bone = bone.Parent ?? bone)
                bone.Rotation = segment.origRotations[i];
        }
        Quaternion parent = ParentTurn(segment);
        Vector3 look = Unit(Vector3.Transform(target - segment.lastTransform.WorldPosition, Quaternion.Inverse(parent)));
        Vector3 up = segment.referenceUpDir, ahead = segment.referenceLookDir;
        float h = AngleAroundAxis(ahead, look, up);
        float v = AngleAroundAxis(look - up * Vector3.Dot(look, up), look, Vector3.Cross(up, look));
        segment.angleH = Maths.Lerp(segment.angleH, Limit(h), delta * segment.responsiveness);
        segment.angleV = Maths.Lerp(segment.angleV, Limit(v), delta * segment.responsiveness);

        Vector3 right = Vector3.Cross(up, ahead);
        Vector3 turned = Unit(Vector3.Transform(ahead, Around(up, segment.angleH) * Around(right, segment.angleV)));
        segment.dirUp = SlerpUnit(segment.dirUp, Across(up, turned), delta * 5);
        segment.dirUp = Across(segment.dirUp, turned);
        Quaternion turn = parent * Maths.Look(turned, segment.dirUp) * Quaternion.Inverse(parent * Maths.Look(ahead, up));
        Quaternion share = Quaternion.Slerp(Quaternion.Identity, turn, effect / segment.chainLength);
        Node joint = segment.lastTransform;
        for (int i = 0; i < segment.chainLength; i++, joint = joint.Parent ?? joint)
            joint.WorldRotation = share * joint.WorldRotation;

        float Limit(float angle)
        {
            float beyond = Math.Max(0, Math.Abs(angle) - segment.thresholdAngleDifference);
            float bend = Math.Max(beyond * Math.Abs(segment.bendingMultiplier), Math.Abs(angle) - segment.maxAngleDifference)
                * Math.Sign(angle) * Math.Sign(segment.bendingMultiplier);
            return Math.Clamp(bend, -segment.maxBendingAngle, segment.maxBendingAngle);
        }
    }

    /// <summary>Returns the signed angle in degrees from a to b around an axis.</summary>
    public static float AngleAroundAxis(Vector3 a, Vector3 b, Vector3 axis)
    {
        float square = axis.LengthSquared();
        if (square < 1e-12f) return 0;
        a -= axis * (Vector3.Dot(a, axis) / square);
        b -= axis * (Vector3.Dot(b, axis) / square);
        float lengths = a.Length() * b.Length();
        if (lengths < 1e-9f) return 0;
        float angle = MathF.Acos(Math.Clamp(Vector3.Dot(a, b) / lengths, -1, 1)) * 180 / MathF.PI;
        return Vector3.Dot(axis, Vector3.Cross(a, b)) < 0 ? -angle : angle;
    }

    static Quaternion Around(Vector3 axis, float degrees) => Quaternion.CreateFromAxisAngle(Unit(axis), degrees * MathF.PI / 180);
    static Vector3 Unit(Vector3 v) => v.LengthSquared() < 1e-12f ? default : Vector3.Normalize(v);
    static Vector3 Across(Vector3 v, Vector3 direction) => Unit(v - direction * Vector3.Dot(v, direction));

    static Vector3 SlerpUnit(Vector3 from, Vector3 to, float t)
    {
        float angle = MathF.Acos(Math.Clamp(Vector3.Dot(from, to), -1, 1)), sin = MathF.Sin(angle);
        t = Math.Clamp(t, 0, 1);
        return sin < 1e-4f ? to : (from * MathF.Sin((1 - t) * angle) + to * MathF.Sin(t * angle)) / sin;
    }
}
