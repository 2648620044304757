using System.Numerics;
using Engine;
using Simulation;

namespace Game.Tests;

/// <summary>Plays a match in its scene without a window.</summary>
public sealed class MotionTests : HeadlessGameTest
{
    /// <summary>Players run faster or slower than their clips, and are steered to the ball. Their feet must not slide
    /// visibly.</summary>
    [Fact]
    public void FeetStandOnTheGrassAndDoNotSlide()
    {
        const int ticks = 900;
        const float maxGroundedHeight = 0.1f, msPerTick = 15;
        OpenMatch(new() { UserSide = -1, Seed = 1, StartAt = 20000 });
        MatchScene scene = Launch.Instance!.Scene!;
        var before = new (Vector3 Root, Vector3 Left, Vector3 Right)[scene.Players.Count];
        double totalSpeed = 0, minHeight = 1;
        int count = 0;
        for (int t = 0; t < ticks; t++)
        {
            App.Tick();
            // A replay shows earlier dives, while the goalkeepers in the match are standing.
            bool replay = Launch.Instance!.Match!.IsPlayback();
            for (int i = 0; i < before.Length; i++)
            {
                SHumanoidInfo rig = scene.Players[i].GetHumanoidInfo();
                var now = (rig.Node.WorldPosition, rig.Bones[SHumanoidInfo.LeftAnkle].WorldPosition,
                    rig.Bones[SHumanoidInfo.RightAnkle].WorldPosition);
                var old = before[i];
                before[i] = now;
                bool placed = Vector3.Distance(old.Root, now.Item1) > 0.3f;
                if (t == 0 || placed || replay || !rig.PlantsFeet) continue;
                (Vector3 foot, Vector3 from) = now.Item2.Y < now.Item3.Y ? (now.Item2, old.Left) : (now.Item3, old.Right);
                if (foot.Y > maxGroundedHeight) continue;
                totalSpeed += new Vector2(foot.X - from.X, foot.Z - from.Z).Length() / msPerTick * 1000;
                minHeight = Math.Min(minHeight, foot.Y);
                count++;
            }
        }
        Assert.True(count > 1000, "Hardly any foot touched the ground.");
        Assert.True(totalSpeed / count < 0.8, $"Feet on the ground slide at {totalSpeed / count:0.00} m/s.");
        Assert.True(minHeight > 0.065, $"An ankle was only {minHeight:0.000} m above the ground.");
    }

    /// <summary>Clips for the feet are also used for higher balls, which players meet with the chest or the head.</summary>
    [Fact]
    public void NobodyLiftsAFootToHisHead()
    {
        const int touches = 3, maxTicks = 4000;
        OpenMatch(new() { UserSide = -1, Seed = 1, StartAt = 5000 });
        HashSet<ulong> highBalls = [];
        for (int t = 0; t < maxTicks && highBalls.Count < touches; t++)
        {
            App.Tick();
            foreach (MatchPlayerView view in Launch.Instance!.Scene!.Players)
            {
                ClipPlayback playback = view.Player.GetPlayback();
                if (playback.fitOffset.z < 10000 || !playback.anim.Info.contactNode.Contains("ankle")) continue;
                highBalls.Add(playback.clockMark);
                float HeightOf(int bone) => view.GetHumanoidInfo().Bones[bone].WorldPosition.Y;
                float foot = Math.Max(HeightOf(SHumanoidInfo.LeftAnkle), HeightOf(SHumanoidInfo.RightAnkle));
                Assert.True(foot < HeightOf(SHumanoidInfo.Middle) - 0.2f, $"A foot is {foot:0.00} m high.");
            }
        }
        Assert.Equal(touches, highBalls.Count);
    }
}
