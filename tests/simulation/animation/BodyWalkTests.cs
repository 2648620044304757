using System.Reflection;
using System.Runtime.CompilerServices;

namespace Simulation.Tests;

public class BodyWalkTests
{
    sealed class Walker(MatchSimulation match) : MatchPlayerBase(1, match, new PlayerData(new Config.Table(), 1))
    {
        public void Start(AnimationLibrary library, PlayerControllerBase controller)
        {
            body = new HumanoidBase(this, match, library, 0, 1);
            defaultController = controller;
            active = true;
        }
        public override SFix GetStat(PlayerProperty stat, SFix fatigueOffset = default, bool raw = false) => new SFix(75, 100);
    }

    /// Runs to one point after the other.
    sealed class Route(MatchSimulation match, params FixVector3[] points) : PlayerControllerBase(match)
    {
        public int Next;
        public override void Step(PlayerCommandList commands)
        {
            var position = owner!.GetPosition();
            if (Next < points.Length && (points[Next] - position).Magnitude() < 10000) Next++;
            var goal = points[Math.Min(Next, points.Length - 1)];
            var way = goal - position;
            var command = commands.AcquireCommand();
            command.actionType = PlayerActionType.Movement;
            command.hasDesiredDirection = true;
            command.desiredDirection = way.NormalizedOr(FixVector3.NegUnitY);
            command.desiredVelocity = Next == points.Length ? 0 : GameDefines.kWalkVelocity;
            command.hasDesiredLookAt = true;
            command.desiredLookAt = goal + way;
            command.isFree = false;
        }
    }

    [Fact]
    public void Walk()
    {
        var library = TestClips.Load([.. TestClips.Templates()]);
        var match = (MatchSimulation)RuntimeHelpers.GetUninitializedObject(typeof(MatchSimulation));
        void Set(string name, object value) => typeof(MatchSimulation).GetField(name, BindingFlags.Instance | BindingFlags.Public)!.SetValue(match, value);
        Set("Options", new MatchOptions { Tables = new Config.Table(), Animations = library, Rig = TestClips.Rig });
        Set("Random", new SimRandom());
        var walker = new Walker(match);
        var route = new Route(match, new(0, 200000, 0), new(0, -50000, 0));
        route.SetOwner(walker);
        walker.Start(library, route);
        walker.PlaceAndFace(default, new(0, -10000, 0));
        for (int i = 0; i < 1800; i++)
        {
            walker.Step(0, 0);
            if (i % 20 == 0)
            {
                var m = walker.GetBody().GetMotionState();
                Console.WriteLine($"{i} {m.position} v {m.speed} {m.gait} h {m.heading} f {m.facingAngle} {walker.GetPlayback().anim.GetName()} {walker.GetPlayback().frame} next {route.Next}");
            }
        }
    }
}
