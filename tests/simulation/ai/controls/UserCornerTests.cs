using static Simulation.ButtonFunction;

namespace Simulation.Tests;

/// <summary>Corners that a user takes or defends. To take one, the user aims at a spot and holds a button until the ring on the
/// grass has reached it.</summary>
public sealed class UserCornerTests
{
    readonly MatchSimulation match = Corner(0);

    static MatchSimulation Corner(int side, uint seed = 1) => TestMatch.New(options => options with
    {
        Seed = seed,
        UserSide = 0,
        IsRolePlay = true,
        MatchBG = new() { StartMinute = 60, StartSide = side, StartRestartType = 3 },
    });

    sealed class Taker(MatchSimulation match, ButtonFunction button, float metres) : IMatchInput
    {
        bool hasReleased;

        public FixVector3 Direction { get; private set; }
        public int AvailableInputs => 1;

        public void Take(FrameInput side0, FrameInput side1)
        {
            side0.modeSwitch = 1;
            MatchTeam team = match.GetTeam(0)!;
            if (!match.IsPlayStopped() || team.GetActiveSlotPlayer() is not { } taker
                || team.GetPositioning().GetSetPieceTaker() != taker) return;
            FixVector3 spot = new(team.GetAttackDirection() * 420000, 0, 0);
            Direction = (spot - match.GetBall().PredictL(0).FlattenZ()).Normalized();
            (side0.joystickX, side0.joystickY) = ((int)Direction.x, (int)Direction.y);
            HumanPlayerController controller = taker.GetHumanController()!;
            hasReleased |= controller.ChargeMs > 0 && (float)controller.GetCornerDistance() >= metres;
            if (!hasReleased) side0.Press(button);
        }
    }

    [Theory]
    [InlineData(e_ButtonFunction_HighPass, 20)]
    [InlineData(e_ButtonFunction_HighPass, 35)]
    [InlineData(e_ButtonFunction_ShortPass, 30)]
    public void CornersComeDownInTheAimingRing(ButtonFunction button, float metres)
    {
        const float tolerance = 3, landingHeight = 2500;
        var taker = new Taker(match, button, metres);
        var runner = new MatchRunner(match, taker);
        Ball ball = match.GetBall();
        ulong end = match.GetMatchTimeMs() + 30000;
        while (ball.GetMovementL().Magnitude() < 50000 && match.GetMatchTimeMs() < end)
            runner.RunUntil(match.GetMatchTimeMs() + 30);
        FixVector3 from = ball.PredictL(0);
        int flight = 500;
        while (ball.PredictL(flight).z > landingHeight && flight < 2900) flight += 10;
        FixVector3 flown = (ball.PredictL(flight) - from).FlattenZ();
        Assert.InRange(FixVector3.Distance(flown, taker.Direction * (SFix)(int)metres) / 10000f, 0, tolerance);
    }

    sealed class IdleUser : IMatchInput
    {
        public int AvailableInputs => 1;
        public void Take(FrameInput side0, FrameInput side1) => side0.modeSwitch = 1;
    }

    /// <summary>Regression: beginners conceded a goal from every fourth corner, and users who did nothing from every second one.
    /// Nobody can tell in time which player a cross will reach.</summary>
    [Fact]
    public void TheUsersPlayersHeadCornersAwayByThemselves()
    {
        const int corners = 60, maxGoals = 17;
        const uint seedStep = 104729;
        int goals = 0;
        Parallel.For(1, corners + 1, seed =>
        {
            MatchSimulation corner = Corner(1, (uint)seed * seedStep);
            var runner = new MatchRunner(corner, new IdleUser());
            while (!corner.IsClockRunning()) runner.Tick();
            runner.RunUntil(corner.GetMatchTimeMs() + 10000);
            Interlocked.Add(ref goals, corner.GetStatistics().GetGoalCount(1));
        });
        Assert.InRange(goals, 0, maxGoals);
    }
}
