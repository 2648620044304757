namespace Simulation.Tests;

/// <summary>The user passes the ball forward to a teammate.</summary>
public sealed class UserPassTests
{
    const long metre = 10000;

    /// <summary>Taps the pass button at a given match time in ms. The stick always points towards +x.</summary>
    sealed class Passer(MatchSimulation match, ulong time) : IMatchInput
    {
        public int AvailableInputs => 1;

        public void Take(FrameInput side0, FrameInput side1)
        {
            side0.modeSwitch = 1;
            side0.joystickX = 10000;
            if (match.GetMatchTimeMs() >= time && match.GetMatchTimeMs() < time + 90)
                side0.Press(ButtonFunction.e_ButtonFunction_ShortPass);
        }
    }

    readonly MatchSimulation match = TestMatch.New(options => options with { UserSide = 0 });
    readonly MatchPlayer passer, opponent;
    readonly MatchRunner runner;

    public UserPassTests()
    {
        MatchTeam own = match.GetTeam(0)!, others = match.GetTeam(1)!;
        (passer, opponent) = (own.GetPlayerAt(6), others.GetPlayerAt(5));
        var positions = new FixVector3[22];
        for (int i = 0; i < 22; i++) positions[i] = new((i < 11 ? -40 : 40) * metre, (i % 11 * 5 - 25) * metre, 0);
        positions[6] = default;
        positions[7] = new(15 * metre, 0, 0);
        match.SetHoldFlag();
        match.GetReferee().ResumePlay();
        match.EnableInput();
        match.GetReferee().SetupRecordedSituation(new(6000, 0, 0), passer, 0, 0, positions);
        runner = new(match, new Passer(match, match.GetMatchTimeMs() + 300));
    }

    void Step() => runner.RunUntil(match.GetMatchTimeMs() + 10);

    [Fact]
    public void OpponentsCannotTakeTheBallDuringAKick()
    {
        List<bool> canTouch = [];
        for (int i = 0; i < 60; i++)
        {
            Step();
            canTouch.Add(match.GetBall().CanTouchBall(1, opponent, false));
            Assert.True(match.GetBall().CanTouchBall(1, match.GetTeam(1)!.FindGoalkeeper()!, false));
        }
        Assert.True(canTouch[0] && canTouch[^1]);
        // A tick is 30 ms.
        Assert.InRange(30 * canTouch.Count(may => !may), GameDefines.kKickGuard + 60, GameDefines.kKickGuard + 400);
    }
}
