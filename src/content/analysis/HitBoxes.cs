using System.Globalization;
using System.Numerics;
using Engine;
using Simulation;
using Vector = System.Numerics.Vector3;

namespace Content;

/// <summary>Measures the hitboxes of the generated footballer, to update content/rig.txt after his body has changed.</summary>
sealed class HitBoxes(Mesh[] body)
{
    readonly List<HumanoidHitBox> colliders = [];

    public IReadOnlyList<HumanoidHitBox> Colliders => colliders;

    /// <summary>Measures all hitboxes of the rig on the meshes of the last build.</summary>
    public static HitBoxes Measure(string content, string build)
    {
        HitBoxes measured = new([Part("Body/Outfield_skin"), Part("Body/Outfield_cloth"), Part("Head/Mesh/1")]);
        foreach (HumanoidHitBox box in ContentFiles.ReadRig(content).GetColliders())
            measured.AddHitBoxFromObject(box.name, box.boneName);
        return measured;

        Mesh Part(string name)
        {
            using Stream file = File.OpenRead(Path.Combine(build, "PlayerModel", name + ".mesh"));
            return Mesh.Read(file);
        }
    }

    public static void Print(string content, string build)
    {
        foreach (HumanoidHitBox box in Measure(content, build).Colliders)
            Console.WriteLine(string.Create(CultureInfo.InvariantCulture,
                $"collider,{box.name},{box.boneName},0,0,0,0,0,0,10000,{Format(box.center)},{Format(box.size)}"));

        static string Format(FixVector3 v) => $"{v.x},{v.y},{v.z}";
    }

    /// <summary>Adds a bounding box of all vertices that move with a bone.</summary>
    void AddHitBoxFromObject(string name, string boneName)
    {
        Vector min = new(float.MaxValue), max = new(float.MinValue);
        foreach (Mesh part in body)
        {
            int bone = Array.IndexOf(part.BoneNames, boneName);
            foreach (int point in part.Triangles)
            {
                if (bone < 0 || RigBoneOf(part.BoneNames[StrongestBone(part, point)]) != boneName) continue;
                Vector at = Vector.Transform(part.Vertices[point], part.BindPoses[bone]);
                (min, max) = (Vector.Min(min, at), Vector.Max(max, at));
            }
        }
        colliders.Add(new(name, boneName, default, FixQuaternion.identity, Rounded((min + max) / 2), Rounded(max - min)));
    }

    static int StrongestBone(Mesh part, int point)
    {
        Vector4 weights = part.Weights[point];
        var (a, b, c, d) = part.Bones[point];
        float most = MathF.Max(MathF.Max(weights.X, weights.Y), MathF.Max(weights.Z, weights.W));
        return most == weights.X ? a : most == weights.Y ? b : most == weights.Z ? c : d;
    }

    /// <summary>Returns the bone of the rig to which a bone of the mesh belongs. Some bones of the mesh are not in the rig,
    /// because only the game animates them. Cloth has no hitbox, so its bones belong to none ("").</summary>
    static string RigBoneOf(string bone) => bone[(bone.IndexOf('_') + 1)..] switch
    {
        "fingers" or "fingertips" or "thumb" => bone[..bone.IndexOf('_')] + "_elbow",
        "armpit" => "middle",
        "hem_front" or "hem_back" => "",
        _ => bone,
    };

    /// <summary>Rounds to half a centimetre.</summary>
    static FixVector3 Rounded(Vector metres)
    {
        const int step = 50;
        return new(Whole(metres.X), Whole(metres.Z), Whole(metres.Y));

        static long Whole(float value) => (long)MathF.Round(value * 10000 / step) * step;
    }
}
