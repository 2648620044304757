using System.Numerics;
using Engine;
using Simulation;

namespace Game.Tests;

/// <summary>The model and poses of a footballer, without a match.</summary>
public sealed class FootballerPoseTests : HeadlessGameTest
{
    readonly SHumanoidInfo rig;

    public FootballerPoseTests() => rig = new Node("player").Add<SHumanoidInfo>();

    /// <summary>The direction in which the footballer looks. The head belongs to the neck bone, and faces -z while no bone is
    /// rotated.</summary>
    Vector3 Face => Vector3.Transform(-Vector3.UnitZ, rig.Bones[SHumanoidInfo.Neck].WorldRotation);

    [Theory]
    [InlineData(0)]
    [InlineData(130)]
    public void AFootballerLooksAtTheBallWhicheverWayHeRuns(float heading)
    {
        Quaternion body = Maths.FromAngles(new(0, heading, 0));
        Vector3 ball = Vector3.Transform(new(-8, 0.1f, -8), body);
        for (int i = 0; i < 120; i++)
        {
            rig.Bones[SHumanoidInfo.Body].Rotation = body;
            rig.Bones[SHumanoidInfo.Neck].Rotation = Quaternion.Identity;
            rig.SetLookTarget(ball, 1);
            App.Tick();
        }
        Vector3 toBall = Vector3.Normalize(ball - rig.Bones[SHumanoidInfo.Neck].WorldPosition);
        Assert.True(Vector3.Dot(Face, toBall) > 0.93f, $"He faces {Face}, but the ball is at {toBall}.");
    }

    /// <summary>While the match is paused, no new pose is applied. IK that moves the foot towards the ball must not add up from
    /// tick to tick.</summary>
    [Fact]
    public void LegIkIsAppliedOncePerPose()
    {
        Node ankle = rig.Bones[SHumanoidInfo.LeftAnkle];
        Vector3 posed = ankle.WorldPosition;
        rig.PlantsFeet = false;
        rig.SetTouchIK(AnimIkFoot.Left, new(0, 0.05f, -0.1f));
        rig.OnPosed();
        App.Tick();
        Vector3 moved = ankle.WorldPosition;
        Assert.InRange(Vector3.Distance(posed, moved), 0.08f, 0.13f);
        Ticks(30);
        Assert.Equal(moved, ankle.WorldPosition);
    }

    [Theory]
    [InlineData(-3)]
    [InlineData(3)]
    public void KneesBendForwardsEvenIfTheClipOverstretchesThem(float angle)
    {
        Vector3 At(int bone) => rig.Bones[bone].WorldPosition;
        rig.PlantsFeet = false;
        rig.Bones[SHumanoidInfo.LeftKnee].Angles = new(angle, 0, 0);
        rig.SetTouchIK(AnimIkFoot.Left, new(0, 0.2f, 0));
        rig.OnPosed();
        App.Tick();
        Vector3 middle = (At(SHumanoidInfo.LeftThigh) + At(SHumanoidInfo.LeftAnkle)) / 2;
        Assert.True(At(SHumanoidInfo.LeftKnee).Z < middle.Z - 0.1f, "The knee bends backwards.");
    }

    /// <summary>The body moves on over the planted foot until the clip lifts the foot.</summary>
    [Fact]
    public void APlantedFootStaysInPlace()
    {
        Node ankle = rig.Bones[SHumanoidInfo.LeftAnkle], thigh = rig.Bones[SHumanoidInfo.LeftThigh],
            knee = rig.Bones[SHumanoidInfo.LeftKnee];
        (Quaternion, Quaternion, Quaternion) posed = (thigh.Rotation, knee.Rotation, ankle.Rotation);
        rig.PlantsFeet = false;
        knee.Angles = new(-30, 0, 0);
        posed.Item2 = knee.Rotation;
        float heldBack = 0;
        for (int i = 0; i < 6; i++) heldBack = MoveOn(AnimIkFoot.Left);
        Assert.InRange(heldBack, 0.08f, 0.11f);
        for (int i = 0; i < 12; i++) heldBack = MoveOn(AnimIkFoot.None);
        Assert.InRange(heldBack, 0, 0.01f);

        // Returns how far the foot lags behind its position in the clip.
        float MoveOn(AnimIkFoot side)
        {
            (thigh.Rotation, knee.Rotation, ankle.Rotation) = posed;
            Vector3 animated = ankle.WorldPosition;
            rig.SetGroundIK(side, side == AnimIkFoot.None ? 0 : 0.9f, false, 0.2f);
            rig.OnPosed();
            App.Tick();
            float behind = Vector3.Distance(animated, ankle.WorldPosition);
            rig.Node.Position += new Vector3(0, 0, -0.02f);
            return behind;
        }
    }

    /// <summary>The next clip starts at the height that the last one has reached, without adding its own height.</summary>
    [Fact]
    public void AClipThatStartsInTheAirKeepsTheHeight()
    {
        const float height = 0.7f;
        AnimClip clip = GameContent.Instance.Animations.GetClip(0);
        BodyPose pose = new();
        pose.Attach(rig);
        pose.ApplyPoseToBones(new(clip, 50, new(0, height, 0), true));
        float before = pose.DisplayedPosition.Y;
        BodyPose.Request next = new(clip, 0, new(0, height, 0), true, Elapsed: 10);
        pose.Restart(next);
        pose.ApplyPoseToBones(next);
        Assert.Equal(before, pose.DisplayedPosition.Y, 0.03f);
        Assert.InRange(before, height - 0.2f, height + 0.2f);
    }

    /// <summary>A player who is steered to the ball can change his speed from one step to the next. The displayed speed has to
    /// change smoothly, without lagging far behind.</summary>
    [Fact]
    public void SuddenChangesOfSpeedAreSmoothed()
    {
        const float fast = 8, slow = 1, step = 0.01f;
        AnimClip clip = GameContent.Instance.Animations.GetClip(0);
        BodyPose pose = new();
        pose.Attach(rig);
        float position = 0, maxChange = 0, maxLag = 0, lastSpeed = fast;
        for (int i = 0; i < 200; i++)
        {
            position += (i < 100 ? fast : slow) * step;
            Vector3 before = pose.DisplayedPosition;
            pose.ApplyPoseToBones(new(clip, 50, new(position, 0, 0), true, Elapsed: step * 1000));
            if (i < 50) continue;
            float speed = (pose.DisplayedPosition.X - before.X) / step;
            maxChange = Math.Max(maxChange, Math.Abs(speed - lastSpeed));
            maxLag = Math.Max(maxLag, Math.Abs(pose.DisplayedPosition.X - position));
            lastSpeed = speed;
        }
        Assert.InRange(maxChange, 0.2f, 2);
        Assert.InRange(maxLag, 0, 0.2f);
        Assert.Equal(position, pose.DisplayedPosition.X, 0.01f);
    }

    /// <summary>If a clip that runs between opposite directions were interpolated the wrong way round, the player would
    /// pirouette.</summary>
    [Fact]
    public void NoMovementClipContainsAPirouette()
    {
        List<string> spins = [];
        foreach (AnimClip clip in GameContent.Instance.Animations.GetClips())
        {
            if (clip.GetActionType() != AnimActionType.movement) continue;
            Quaternion[] body = SceneClip.Of(clip).Tracks.First(track => track.Bone == SHumanoidInfo.Body).Rotations;
            float turned = 0;
            for (int k = 1; k < body.Length; k++)
                turned += MathF.IEEERemainder(SceneClip.GetYaw(body[k]) - SceneClip.GetYaw(body[k - 1]), 2 * MathF.PI);
            if (MathF.Abs(turned) > 3.3f) spins.Add($"{clip.GetName()}: {turned:0.0}");
        }
        Assert.Empty(spins);
    }

    /// <summary>If the thigh lifted the shirt, each step would show the belly. The cloth slides along the thigh
    /// instead.</summary>
    [Fact]
    public void ARaisedThighDoesNotLiftTheShirt()
    {
        Mesh cloth = Assets.Load<Mesh>("PlayerModel/Body/Outfield_cloth")!;
        Model model = rig.Node.Add<Model>(made => made.Mesh = cloth);
        rig.Bind(rig.Node);
        int[] hem = [.. Enumerable.Range(0, cloth.Vertices.Length).Where(i => cloth.Vertices[i] is
            { X: > 0.05f and < 0.13f, Y: > 0.866f and < 0.888f, Z: < -0.08f })];
        Assert.NotEmpty(hem);
        float standing = Height(0);
        Assert.InRange(standing, 0.83f, 0.91f);
        Assert.InRange(Height(50) - standing, -0.03f, 0.07f);

        float Height(float raised)
        {
            rig.Bones[SHumanoidInfo.LeftThigh].Angles = new(raised, 0, 0);
            App.Tick();
            return hem.Average(i => At(i).Y);
        }

        Vector3 At(int point)
        {
            var (a, b, c, d) = cloth.Bones[point];
            Vector3 sum = default;
            int k = 0;
            foreach (int bone in (int[])[a, b, c, d])
                sum += Vector3.Transform(cloth.Vertices[point], cloth.BindPoses[bone] * model.Bones[bone].World)
                    * cloth.Weights[point][k++];
            return sum;
        }
    }
}
