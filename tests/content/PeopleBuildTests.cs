using System.Numerics;
using Engine;

namespace Content.Tests;

public sealed class PeopleBuildTests : IDisposable
{
    readonly string folder = Directory.CreateTempSubdirectory("people").FullName;
    readonly string content = Path.Combine(Program.Root(), "content");

    public void Dispose() => Directory.Delete(folder, true);

    Mesh Read(string name)
    {
        using FileStream stream = File.OpenRead(Path.Combine(folder, name + ".mesh"));
        return Mesh.Read(stream);
    }

    /// <summary>The mesh is modelled in another pose than the game's neutral one, in which arms and legs hang straight down. The
    /// bind poses have to convert between the two.</summary>
    [Fact]
    public void FootballersStandOnTheGrassWithUnrotatedBones()
    {
        Skeleton rig = new(ContentFiles.ReadRig(content));
        new Footballer(rig, Outfit.Shirt).Write(folder, "Outfield");
        Dictionary<string, Vector3> joints = new() { ["player"] = default };
        foreach (var (name, parent, offset) in ContentFiles.ReadRig(content).Nodes.Where(node => node.parentName != ""))
            joints[name] = joints[parent] + offset.ToSceneVector();

        foreach (string size in (string[])["", "_far"])
        {
            Mesh cloth = Read("Outfield_cloth" + size), skin = Read("Outfield_skin" + size);
            Vector3[] boots = [.. Posed(cloth)], body = [.. Posed(skin)];
            Assert.InRange(boots.Min(p => p.Y), -0.012f, 0.012f);
            // The toes point along -z, the hands hang beside the thighs.
            Assert.InRange(boots.Where(p => p.Y < 0.05f).Min(p => p.Z), -0.24f, -0.17f);
            Assert.InRange(body.Where(p => MathF.Abs(p.X) > 0.18f).Min(p => p.Y), 0.68f, 0.8f);
            Assert.InRange(boots.Max(p => p.X), 0.2f, 0.3f);
        }
        Assert.InRange((Read("Outfield_cloth_far").Triangles.Length + Read("Outfield_skin_far").Triangles.Length) / 3, 700, 1400);

        IEnumerable<Vector3> Posed(Mesh mesh)
        {
            foreach (int i in mesh.Triangles.Distinct())
            {
                Vector4 weights = mesh.Weights[i];
                Assert.Equal(1, weights.X + weights.Y + weights.Z + weights.W, 3);
                var (a, b, c, d) = mesh.Bones[i];
                Vector3 point = default;
                int k = 0;
                foreach (int bone in (int[])[a, b, c, d])
                    point += (Vector3.Transform(mesh.Vertices[i], mesh.BindPoses[bone]) + GetPosition(bone, mesh)) * weights[k++];
                yield return point;
            }
        }

        // Hems are attached to the thighs and fingers to the forearms. The bind poses of the mesh tell where.
        Vector3 GetPosition(int bone, Mesh mesh)
        {
            string name = mesh.BoneNames[bone];
            if (joints.TryGetValue(name, out Vector3 known)) return known;
            string carrier = name[..name.IndexOf('_')] + (name.Contains("hem") ? "_thigh" : "_elbow");
            Matrix4x4.Invert(mesh.BindPoses[bone], out Matrix4x4 toMesh);
            return joints[name] = joints[carrier] + (toMesh * mesh.BindPoses[Array.IndexOf(mesh.BoneNames, carrier)]).Translation;
        }
    }

    /// <summary>Much of the mesh is generated on several threads, which must not affect the result.</summary>
    [Fact]
    public void HeadsAreBuiltDeterministically()
    {
        Skeleton rig = new(ContentFiles.ReadRig(content));
        string[] line = "a 1.02 1.1 1 1.15 curls beard".Split(' ');
        new Head(rig, line).Write(folder);
        byte[] first = File.ReadAllBytes(Path.Combine(folder, "a.mesh"));
        new Head(rig, line).Write(folder);
        Assert.Equal(first, File.ReadAllBytes(Path.Combine(folder, "a.mesh")));
    }
}
