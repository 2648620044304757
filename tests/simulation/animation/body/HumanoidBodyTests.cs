/*
 * Drives one HumanoidBase through small synthetic clips and checks its movement, determinism,
 * rollback, trips and pushes, along with the clip filter, path velocities and command list. Tests
 * that move a player build a bare match with EmptyPitch, create a controller for it and let
 * TestPlayer tie both to a new body. Each Step(0, 0) then advances that player by 10 ms, with
 * commands coming from RouteRunner or SilentController. The clip library is static and shared by
 * the tests, while matches, controllers and bodies are made anew.
 */
using System.Runtime.CompilerServices;

namespace Simulation.Tests;

/// <summary>A single body without a match, so that any fault found here is in the body itself.</summary>
public class HumanoidBodyTests
{
    /// <summary>
    /// Positions are in tenths of a millimetre and a step lasts 10 ms, so 500 per step is 5 m/s,
    /// and a difference between two steps times 100 is a speed per second.
    /// </summary>
    const long metre = 10000;

    /// <summary>
    /// Some tests rely on what is absent here: there is no fall of type 3, so a request for one has
    /// to fall back to type 2. Load adds the idle clip.
    /// </summary>
    static readonly AnimationLibrary library = TestClips.Load(
    [
        .. TestClips.Templates(),
        ("trip_idle_t1", TestClips.Text("trip", frames: 45,
        properties: "<triptype>1</triptype><bumpdirection>0,-1,0</bumpdirection>")),
        ("trip_walk_t1", TestClips.Text("trip", 5, 3.5, frames: 45,
        properties: "<triptype>1</triptype><bumpdirection>0,-1,0</bumpdirection>")),
        ("trip_walk_t2", TestClips.Text("trip", 5, frames: 110,
        properties: "<triptype>2</triptype><bumpdirection>0,-1,0</bumpdirection>")),
    ]);

    /// <summary>Controller that runs from point to point, and stops at the last one.</summary>
    internal sealed class RouteRunner(MatchSimulation match, SFix speed, params FixVector3[] route) : PlayerControllerBase(match)
    {
        /// <summary>
        /// Index of the point he is running to. It equals route.Length once the last point is
        /// reached, and a snapshot of the body does not include it.
        /// </summary>
        public int Next;

        public override int GetReactionDelay() => 0;

        public override void Step(PlayerCommandList commands)
        {
            while (Next < route.Length && (route[Next] - owner!.GetPosition()).Magnitude() < metre) Next++;
            // The index is clamped, so the last point stays the goal after he has reached it,
            // while the requested speed drops to 0. The route needs at least one point, or the
            // index would be -1.
            var goal = route[Math.Min(Next, route.Length - 1)];
            var toGoal = goal - owner!.GetPosition();
            var command = commands.AcquireCommand();
            command.actionType = PlayerActionType.Movement;
            command.hasDesiredDirection = command.hasDesiredLookAt = true;
            // Exactly on the goal there is no direction to normalise, so -y is used.
            command.desiredDirection = toGoal.NormalizedOr(FixVector3.NegUnitY);
            command.desiredVelocity = Next < route.Length ? speed : 0;
            // This point lies as far beyond the goal as he is in front of it, so he looks along
            // his path even when he is close.
            command.desiredLookAt = goal + toGoal;
            command.isFree = false;
        }
    }

    sealed class TestPlayer : MatchPlayerBase
    {
        /// <summary>
        /// The owner has to be set before the first step, because RouteRunner reads the position
        /// through it, and the body has to exist before it can be placed.
        /// </summary>
        public TestPlayer(PlayerControllerBase controller) : base(1, controller.GetMatch(), new PlayerData(new Config.Table(), 1))
        {
            body = new HumanoidBase(this, match, library, 0, 1);
            defaultController = controller;
            controller.SetOwner(this);
            active = true;
            // Players accelerate more slowly right after a touch, so the last one was a second ago.
            ballTakenTime = unchecked(0ul - 1000);
            body.SetPositionAndDirection(default, FixVector3.NegUnitY);
        }

        /// <summary>
        /// Every ability is 0.75 whatever the fatigue, so the distances and times expected below
        /// hold for one fixed set of stats.
        /// </summary>
        public override SFix GetStat(PlayerProperty stat, SFix fatigueOffset = default, bool raw = false) => new(75, 100);
    }

    /// <summary>Creates a match with nothing but what a single body needs.</summary>
    static MatchSimulation EmptyPitch()
    {
        // This skips the constructor and the field initialisers, so whatever is not set below
        // stays null or zero. If the body comes to use another member of the match, it has to be
        // set here too.
        var match = (MatchSimulation)RuntimeHelpers.GetUninitializedObject(typeof(MatchSimulation));
        match.SetPrivate(nameof(match.Options),
            new MatchOptions { Tables = new Config.Table(), Animations = library, Rig = TestClips.Rig });
        match.SetPrivate(nameof(match.Random), new SimRandom());
        match.SetPrivate("clock", new MatchClock());
        match.SetPrivate(nameof(match.Possession), new Possession(match));
        return match;
    }

    static readonly FixVector3 there = new(5 * metre, 20 * metre, 0), back = new(0, -5 * metre, 0);

    [Fact]
    public void ClipsAreFilteredByTheirEndVelocity()
    {
        var candidates = new ClipCandidates(library, new());
        List<int> all = [.. Enumerable.Range(0, library.GetClips().Count)];
        int ClassOf(int clip) => library.GetClip(clip).Info.endVelocityClass;
        // Clip 0 never has the requested class, so it can remain only through the exception for
        // the first clip.
        int requested = all.Select(ClassOf).First(end => end != ClassOf(all[0]));

        // This is the list of the candidates themselves, so what the filter removes disappears
        // here as well.
        List<int> kept = candidates.Clips;
        kept.AddRange(all);
        candidates.KeepBestDirectionAnimsEx(PlayerActionType.Movement, SFix.kZero, true, 0, requested);

        // The first clip always stays, and the others keep their order.
        Assert.Equal(all.Where(clip => clip == all[0] || ClassOf(clip) == requested), kept);
        // At least one other clip has to match and at least one has to go, or the comparison would
        // prove little.
        Assert.InRange(kept.Count, 2, all.Count - 1);
    }

    [Fact]
    public void RunningThereAndBackIsDeterministic()
    {
        static ulong Run()
        {
            var runner = new RouteRunner(EmptyPitch(), GameDefines.kWalkVelocity, there, back);
            var player = new TestPlayer(runner);
            var previous = player.GetPosition();
            int turnedAt = 0;
            // The run lasts 11 s. The limit of 520 per step below is 5.2 m/s, a margin of 4% over
            // the requested speed.
            for (int step = 1; step <= 1100; step++)
            {
                player.Step(0, 0);
                var position = player.GetPosition();
                // There are no jumps between clips, and he never runs faster than the requested 5 m/s.
                Assert.InRange((position - previous).Magnitude(), 0, 520);
                previous = position;
                // Next turns 1 when he comes within a metre of the first point, and the zero check
                // keeps only the first such step.
                if (runner.Next == 1 && turnedAt == 0) turnedAt = step;
            }
            // 20.6 m and 25.5 m at 5 m/s, a second to accelerate and another one to turn.
            Assert.InRange(turnedAt, 380, 480);
            Assert.Equal(2, runner.Next);
            Assert.InRange((player.GetPosition() - back).Magnitude(), 0, metre);
            Assert.Equal(Gait.Idle, player.GetMoveState());
            return StateImage.Of(player.GetBody()).Checksum();
        }
        Assert.Equal(Run(), Run());
    }

    [Fact]
    public void SprintersAccelerateStopAndTurnSmoothly()
    {
        var runner = new RouteRunner(EmptyPitch(), GameDefines.kSprintVelocity, there, back);
        var player = new TestPlayer(runner);
        // He starts at rest at the origin, so zeros are the right values to compare the first step
        // with. The limit of 6000 allows a change of 0.6 m/s within 10 ms.
        FixVector3 previous = default, previousSpeed = default;
        for (int step = 1; step <= 900; step++)
        {
            player.Step(0, 0);
            var speed = (player.GetPosition() - previous) * 100;
            Assert.InRange((speed - previousSpeed).Magnitude(), 0, 6000);
            (previous, previousSpeed) = (player.GetPosition(), speed);
        }
        Assert.Equal((2, Gait.Idle), (runner.Next, player.GetMoveState()));
    }

    [Fact]
    public void RolledBackStepsAreRepeatedIdentically()
    {
        var runner = new RouteRunner(EmptyPitch(), GameDefines.kSprintVelocity, there, back);
        var player = new TestPlayer(runner);
        var body = player.GetBody();
        // The player stands, starts, sprints, turns and stumbles. Each time, seven steps are rolled back.
        for (int step = 0; step < 700; step += 7)
        {
            // Step 280 begins round 40, so he is tripped once. The request comes before the
            // snapshot, so both plays start with it.
            if (step == 280) player.RequestTrip(body.GetStateVectorB(), 1);
            var before = StateImage.Of(body);
            int next = runner.Next;
            body.TakeSnapshot();
            ulong[] first = Play();
            body.RestoreSnapshot(true);
            Assert.Empty(before.DifferencesTo(StateImage.Of(body), "body"));
            // Without this, a point reached in the first play would count as passed in the second,
            // and he would get other commands.
            runner.Next = next;
            Assert.Equal(first, Play());
            body.DiscardSnapshot(true);
        }

        // One checksum per step shows at which step two plays part. The state after the second
        // play carries over into the next round.
        ulong[] Play()
        {
            var checksums = new ulong[7];
            for (int i = 0; i < checksums.Length; i++)
            {
                player.Step(0, 0);
                checksums[i] = StateImage.Of(body).Checksum();
            }
            return checksums;
        }
    }

    [Fact]
    public void TripsStartAtOnceOrFallBackToAMilderOne()
    {
        var player = new TestPlayer(new RouteRunner(EmptyPitch(), GameDefines.kWalkVelocity, there));
        var body = player.GetBody();
        // Two seconds get him running, as the type 2 clip starts at 5 m/s.
        for (int i = 0; i < 200; i++) player.Step(0, 0);

        // There is no clip for the hardest fall, so the next milder one is taken.
        body.RequestTrip(body.GetStateVectorB(), 3);
        player.Step(0, 0);
        Assert.Equal((PlayerActionType.Trip, 2), (body.GetPlaybackActionKind(), body.GetPlayback().anim.Info.tripType));

        // A player on the ground is not tripped again. In the end he gets up and runs on.
        body.RequestTrip(body.GetStateVectorB(), 2);
        player.Step(0, 0);
        // The fall began at frame 0 in the step before, so frame 1 shows that it went on. A new
        // trip would be at frame 0 again.
        Assert.Equal(1, body.GetCurrentFrame());
        // The fall lasts 110 frames, which leaves about 0.9 s to get going again, and the goal
        // 20.6 m away is not reached yet.
        for (int i = 0; i < 200; i++) player.Step(0, 0);
        Assert.Equal((PlayerActionType.Movement, Gait.Walk), (body.GetPlaybackActionKind(), body.GetCurrentGait()));
    }

    [Fact]
    public void AFinishedClipIsFollowedAsSoonAsThereIsACommand()
    {
        var player = new TestPlayer(new SilentController(EmptyPitch()));
        // The idle clip has 25 frames, so its frame counter runs far past the end while no command
        // arrives.
        for (int i = 0; i < 60; i++) player.Step(0, 0);
        Assert.True(player.GetPlaybackFrame() > player.GetClipFrameCount());
        ((SilentController)player.GetActiveController()).HasCommand = true;
        player.Step(0, 0);
        Assert.Equal(0, player.GetPlaybackFrame());
    }

    sealed class SilentController(MatchSimulation match) : PlayerControllerBase(match)
    {
        public bool HasCommand;

        public override void Step(PlayerCommandList commands)
        {
            if (HasCommand) commands.AcquireCommand().isFree = false;
        }
    }

    [Fact]
    public void APushMovesTheBodyAndFades()
    {
        // The goal is the origin, so after a push of 0.3 m he is still within a metre of it and is
        // asked for speed 0. The last check therefore shows that the displacement stays when the
        // remembered impulse has faded.
        var player = new TestPlayer(new RouteRunner(EmptyPitch(), SFix.kOne, default(FixVector3)));
        player.ApplyTargetPoint(new(3000, 0, 0));
        Assert.Equal(new(3000, 0, 0), player.GetPosition());
        // The body remembers at most 0.1 m, however strong the push was.
        Assert.InRange(player.GetBody().GetImpulseMagnitude(), 990, 1000);
        for (int i = 0; i < 70; i++) player.Step(0, 0);
        Assert.Equal(0, player.GetBody().GetImpulseMagnitude());
        Assert.InRange(player.GetPosition().x, 2900, 3100);
    }

    [Fact]
    public void PathVelocitiesAreInterpolatedAndHeldAtTheEnds()
    {
        // Points are 10 ms apart. Index 1 gives (100 - 0) * 100 = 10000 looking back only, and
        // (300 - 0) / 2 * 100 = 15000 across both neighbours. At 5 ms the sample is halfway
        // between 10000 and 15000, and at the last point it is 200 * 100 = 20000. Height is
        // ignored, and a single point gives zero.
        List<FixVector3> path = [default, new(100, 0, 50), new(300, 0, 0)];
        Assert.Equal(new(10000, 0, 0), HumanoidBase.GetPathVelocity(path, 1, 0));
        Assert.Equal(new(15000, 0, 0), HumanoidBase.GetPathVelocity(path, 1, 1));
        Assert.Equal(new(10000, 0, 0), HumanoidBase.SamplePathAtTime(path, 0));
        Assert.Equal(new(12500, 0, 0), HumanoidBase.SamplePathAtTime(path, 5));
        Assert.Equal(new(20000, 0, 0), HumanoidBase.SamplePathAtTime(path, 20));
        Assert.Equal(default, HumanoidBase.GetPathVelocity([default], 0, 1));
    }

    [Fact]
    public void CommandsKeepTheirOrder()
    {
        var list = new PlayerCommandList();
        // The second round fills the list after a release. If the old commands were still listed,
        // there would be six instead of three.
        for (int round = 0; round < 2; round++)
        {
            list.ReleaseAll();
            foreach (var action in (PlayerActionType[])[PlayerActionType.Shot, PlayerActionType.BallControl,
                PlayerActionType.Movement])
            {
                var command = list.AcquireCommand();
                command.actionType = action;
                command.isFree = false;
            }
            Assert.Equal([PlayerActionType.Shot, PlayerActionType.BallControl, PlayerActionType.Movement],
                list.commands.Select(command => command.actionType));
        }
        // A clip keeps a copy of its command, which has to survive when the list is filled again.
        var kept = new PlayerCommand();
        list.commands[0].kickMotion.power = SFix.kHalf;
        kept.CopyFrom(list.commands[0]);
        list.ReleaseAll();
        Assert.Equal((PlayerActionType.Shot, SFix.kHalf), (kept.actionType, kept.kickMotion.power));
    }
}
