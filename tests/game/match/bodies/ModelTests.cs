using System.Numerics;
using Engine;
using Simulation;

namespace Game.Tests;

public sealed class ModelTests
{
    /// <summary>Each part of a merged mesh follows its own bones, whatever their indices in the combined list.</summary>
    [Fact]
    public void MergedMeshesShareTheirBones()
    {
        Mesh combined = SkinnedMeshCombiner.Merge([Part("body", "neck"), Part("neck", "knee", "body")]);

        Assert.Equal(["body", "neck", "knee"], combined.BoneNames);
        Assert.Equal(3, combined.BindPoses.Length);
        Assert.Equal([0, 3], combined.PartStarts);
        Assert.Equal([0, 1, 2, 3, 4, 5], combined.Triangles);
        Assert.Equal((1, 0, 0, 0), combined.Bones[2]);
        Assert.Equal((0, 1, 1, 1), combined.Bones[5]);

        // All vertices follow the last bone.
        static Mesh Part(params string[] bones) => new()
        {
            Vertices = new Vector3[3], Triangles = [0, 1, 2], Weights = new Vector4[3],
            Bones = [.. Enumerable.Repeat(((byte)(bones.Length - 1), (byte)0, (byte)0, (byte)0), 3)],
            BindPoses = new Matrix4x4[bones.Length], BoneNames = bones,
        };
    }

    /// <summary>Updates can contain new heads. A head that was made for other models must not end a match.</summary>
    [Theory]
    [InlineData("neck", true)]
    [InlineData("necx", false)]
    public void AHeadWithAnUnknownBoneIsRemoved(string bone, bool fits)
    {
        App.Start(false);
        SHumanoidInfo rig = new Node("player").Add<SHumanoidInfo>();
        Node head = new("head", rig.Node);
        head.Add<Model>().Mesh = new() { BindPoses = [Matrix4x4.Identity], BoneNames = [bone] };
        Assert.Equal(fits, rig.TryBindHead(head, "7"));
        App.Tick();
        Assert.Equal(fits, head.IsAlive);
        rig.Node.Destroy();
    }

    /// <summary>Two computers with different files would play different matches, so the checksum has to detect any
    /// change.</summary>
    [Fact]
    public void TheContentChecksumDetectsChangedFiles()
    {
        ulong GetChecksum(string clip, string text) => GameContent.GetChecksum([new("tables", "1"), new(clip, text)]);
        ulong sum = GetChecksum("run", "1\n2\n");
        Assert.Equal(sum, GetChecksum("run", "1\r\n2\r\n"));
        Assert.NotEqual(sum, GetChecksum("run", "1\n3\n"));
        Assert.NotEqual(sum, GetChecksum("walk", "1\n2\n"));
        Assert.NotEqual(0UL, GameContent.Instance.Options(1).ContentChecksum);
    }

    [Fact]
    public void LegIkReachesItsTargetAndKeepsTheFootRotation()
    {
        App.Start(false);
        SHumanoidInfo rig = new Node("player").Add<SHumanoidInfo>();
        Node ankle = rig.Bones[SHumanoidInfo.LeftAnkle];
        rig.Bones[SHumanoidInfo.LeftKnee].Angles = new(-40, 0, 0);
        Quaternion turn = ankle.WorldRotation;

        Vector3 near = ankle.WorldPosition + new Vector3(0.05f, 0.1f, -0.1f);
        rig.SolveLegIK(AnimIkFoot.Left, near);
        Assert.True(Vector3.Distance(near, ankle.WorldPosition) < 0.02f, $"{near} was missed by {near - ankle.WorldPosition}.");

        Vector3 hip = rig.Bones[SHumanoidInfo.LeftThigh].WorldPosition, far = hip + new Vector3(0, -1, -2);
        rig.SolveLegIK(AnimIkFoot.Left, far);
        Assert.InRange(Vector3.Distance(hip, ankle.WorldPosition), 0.8f, 0.83f);
        Assert.True(Math.Abs(Quaternion.Dot(turn, ankle.WorldRotation)) > 0.9999f, "The foot turned.");
        rig.Node.Destroy();
    }
}
