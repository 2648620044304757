using System.Numerics;
using Engine;

namespace Game.Tests;

public sealed class NetTests : HeadlessGameTest
{
    /// <summary>The net also returns to its shape when a replay restarts while it is swinging.</summary>
    [Fact]
    public void ANetBulgesWhereTheBallHitsItAndReturnsToItsShape()
    {
        OpenMatch(new() { UserSide = -1, Seed = 4 });
        GoalNets nets = Launch.Instance!.Scene!.Nets!;
        Mesh mesh = App.Find("GoalNetL")!.Require<Model>().Mesh!;
        Vector3[] rest = [.. mesh.Vertices];
        float Farthest() => mesh.Vertices.Max(point => point.X) - rest.Max(point => point.X);
        // Moves the ball to 0.4 m behind the net, within a tenth of a second.
        float time = 1000;
        void Shoot()
        {
            for (int i = 0; i < 7; i++) nets.DeformGoalNets(i > 3, new(54 + i * 0.27f, 1.2f, 1), time += 16);
        }

        Shoot();
        Assert.InRange(Farthest(), 0.4f, 0.9f);
        Vector3 far = mesh.Vertices.Where((point, i) => rest[i].Z < -2).Zip(rest.Where(point => point.Z < -2))
            .Select(pair => pair.First - pair.Second).MaxBy(way => way.Length());
        Assert.InRange(far.Length(), 0, 0.1f);
        for (int i = 0; i < 300; i++) nets.DeformGoalNets(false, default, time += 16);
        Assert.Equal(rest, mesh.Vertices);

        Shoot();
        nets.DeformGoalNets(false, default, time - 2000);
        Assert.Equal(rest, mesh.Vertices);

        // A ball that hits the crossbar makes the net shake.
        nets.DeformGoalNets(false, default, time);
        nets.HitFrame((ulong)time + 10, 1);
        nets.DeformGoalNets(false, new(53, 2.5f, 1), time += 16);
        Assert.NotEqual(rest, mesh.Vertices);
    }
}
