using System.Globalization;
using System.Numerics;
using Vector = System.Numerics.Vector3;

namespace Content;

/// The rig in the pose in which the footballer is modelled: arms off the body, elbows and knees half bent, so that
/// neither running nor standing bends the skin far. The game's pose without any turn has arms and legs straight down.
/// Scene axes: y up, the face looks along -z, left is +x.
sealed class Skeleton
{
    /// In the order of the joints that clips are made of.
    public static string[] Names => Figure.Nodes;

    public const int Body = 0, Middle = 1, Neck = 2, Shoulder = 3, Elbow = 4, Thigh = 5, Knee = 6, Ankle = 7, Right = 5;

    public readonly (string Name, string Parent, Vector Offset)[] Nodes;
    readonly Matrix4x4[] places = new Matrix4x4[Names.Length];
    public readonly Matrix4x4[] BindPoses = new Matrix4x4[Names.Length];

    public Skeleton(string rigFile)
    {
        Nodes =
        [
            .. File.ReadLines(rigFile).Select(line => line.Trim().Split(',')).Where(f => f[0] == "node")
                .Select(f => (f[1], f[2], new Vector(Metres(f[3]), Metres(f[5]), Metres(f[4])))),
        ];
        Dictionary<string, Vector> offsets = Nodes.ToDictionary(node => node.Name, node => node.Offset);
        for (int i = 0; i < Names.Length; i++)
        {
            Vector offset = offsets[Names[i]];
            // The spine never turns, so the neck hangs from the waist.
            if (i == Neck) offset += offsets["spine"];
            places[i] = Matrix4x4.CreateFromQuaternion(Turn(i)) * Matrix4x4.CreateTranslation(offset);
            if (Figure.Parents[i] >= 0) places[i] *= places[Figure.Parents[i]];
            Matrix4x4.Invert(places[i], out BindPoses[i]);
        }
    }

    static float Metres(string text) => int.Parse(text, CultureInfo.InvariantCulture) / 10000f;

    static Quaternion Turn(int joint)
    {
        int side = joint >= Shoulder + Right ? -1 : 1;
        return (joint >= Shoulder + Right ? joint - Right : joint) switch
        {
            Shoulder => About(Vector.UnitZ, 38 * side) * About(Vector.UnitX, 12),
            Elbow => About(Vector.UnitX, 45),
            Thigh => About(Vector.UnitZ, 8 * side) * About(Vector.UnitX, 14),
            Knee => About(Vector.UnitX, -28),
            Ankle => About(Vector.UnitX, 8),
            _ => Quaternion.Identity,
        };
    }

    public static Quaternion About(Vector axis, float degrees) => Quaternion.CreateFromAxisAngle(axis, degrees * MathF.PI / 180);

    /// From a place at the bone to the model.
    public Vector At(int joint, float x, float y, float z) => Vector.Transform(new(x, y, z), places[joint]);
    public Vector At(int joint) => places[joint].Translation;
    public Vector Way(int joint, float x, float y, float z) => Vector.TransformNormal(new(x, y, z), places[joint]);
    public Quaternion Facing(int joint) => Quaternion.CreateFromRotationMatrix(places[joint]);
    /// From the model to the bone.
    public Vector In(int joint, Vector at) => Vector.Transform(at, BindPoses[joint]);
}
