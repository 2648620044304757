using static Simulation.ButtonFunction;

namespace Simulation.Tests;

/// <summary>The user takes a throw-in: the ball leaves the player's hands as soon as he has pressed a button.</summary>
public sealed class UserThrowInTests
{
    [Theory]
    [InlineData(e_ButtonFunction_ShortPass)]
    [InlineData(e_ButtonFunction_HighPass)]
    public void AThrowInIsTakenWithinASecondOfAButtonPress(ButtonFunction button)
    {
        for (uint seed = 1; seed <= 4; seed++)
        {
            MatchSimulation match = NewMatch(seed);
            var thrower = new Thrower(match, button);
            var runner = new MatchRunner(match, thrower);
            ulong end = match.GetMatchTimeMs() + 15000;
            while ((match.GetMatchTimeMs() < thrower.Pressed || match.GetHolder() != null) && match.GetMatchTimeMs() < end)
                runner.Tick();
            Assert.InRange(match.GetMatchTimeMs(), thrower.Pressed, thrower.Pressed + 1000);
        }
    }

    [Fact]
    public void AThrowerWhoAimsOffThePitchKeepsFacingIt()
    {
        MatchSimulation match = NewMatch(1);
        var runner = new MatchRunner(match, new OffPitchAim(match));
        runner.RunUntil(match.GetMatchTimeMs() + 6000);
        MatchPlayer thrower = match.GetHolder()!;
        Assert.True(thrower.GetStateVectorC().y * thrower.GetPosition().y < 0);
    }

    static MatchSimulation NewMatch(uint seed)
    {
        const int throwIn = 2;
        return TestMatch.New(options => options with
        {
            Seed = seed,
            UserSide = 0,
            IsRolePlay = true,
            MatchBG = new() { StartMinute = 60, StartSide = 0, StartRestartType = throwIn },
        });
    }

    sealed class OffPitchAim(MatchSimulation match) : IMatchInput
    {
        public int AvailableInputs => 1;

        public void Take(FrameInput side0, FrameInput side1) =>
            (side0.modeSwitch, side0.joystickY) = (1, 10000 * Math.Sign(match.GetBall().PredictL(0).y));
    }

    sealed class Thrower(MatchSimulation match, ButtonFunction button) : IMatchInput
    {
        const int wait = 900, tap = 90;

        public ulong Pressed { get; private set; } = ulong.MaxValue;
        public int AvailableInputs => 1;

        public void Take(FrameInput side0, FrameInput side1)
        {
            side0.modeSwitch = 1;
            MatchTeam team = match.GetTeam(0)!;
            ulong now = match.GetMatchTimeMs();
            if (Pressed == ulong.MaxValue && match.GetHolder() is { } holder && holder == team.GetActiveSlotPlayer())
                Pressed = now + wait;
            FixVector3 toGoal = (team.AttackedGoal - match.GetBall().PredictL(0)).FlattenZ().Normalized();
            (side0.joystickX, side0.joystickY) = ((int)toGoal.x, (int)toGoal.y);
            if (now >= Pressed && now < Pressed + tap) side0.Press(button);
        }
    }
}
