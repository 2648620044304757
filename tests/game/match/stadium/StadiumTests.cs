using System.Numerics;
using Engine;
using Simulation;

namespace Game.Tests;

public sealed class StadiumTests : HeadlessGameTest
{
    [Fact]
    public void PhotographersTurnTowardsTheBall()
    {
        OpenMatch(new() { UserSide = -1, Seed = 5, StartAt = 30000 });
        Ticks(120);
        Node ball = Launch.Instance!.Scene!.Ball;
        Node[] all = [.. App.Find("staff")!.Children.Where(person => person.Name.StartsWith("photographer"))];
        Assert.Equal(20, all.Length);
        Assert.All(all, person => Assert.True(Vector3.Dot(person.Forward,
            Vector3.Normalize(ball.WorldPosition - person.WorldPosition)) > 0.8f));
    }

    /// <summary>The goals also have to be in the right place on the smaller pitches of the first rounds of the cup.</summary>
    [Theory]
    [InlineData(1)]
    [InlineData(3)]
    [InlineData(4)]
    public void GoalsAreDrawnWhereTheMatchHasThem(int define)
    {
        OpenMatch(new() { UserSide = -1, Seed = 4, Define = define });
        GameDefines pitch = Launch.Instance!.Match!.Defines;
        foreach (string net in new[] { "GoalNetL", "GoalNetR" })
        {
            Vector3[] points = App.Find(net)!.Require<Model>().Mesh!.Vertices;
            Assert.Equal((float)pitch.pitchHalfW, points.Min(point => Math.Abs(point.X)), 0.1f);
            Assert.Equal((float)pitch.goalHalfWidth, points.Max(point => point.Z), 0.1f);
        }
    }
}
