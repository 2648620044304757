using static Simulation.ButtonFunction;

namespace Simulation.Tests;

/// <summary>The user takes a throw-in: the ball leaves the player's hands as soon as a button is pressed.</summary>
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
            AssertIsThrown(match, new(match, button));
        }
    }

    /// <summary>Regression: the skill key asked for a shot if the player's skill was still active. A throw-in can't be shot, so
    /// the match never went on.</summary>
    [Fact]
    public void ASkillForShotsDoesNotBlockTheThrowIn()
    {
        MatchSimulation match = NewMatch(1, skill: 1003);
        foreach (MatchPlayer player in match.GetTeam(0)!.GetPlayers())
            player.Skills.GetSkillComboTrigger()!.SetPrivate("activeEnd", ulong.MaxValue);
        AssertIsThrown(match, new(match, e_ButtonFunction_Skill, e_ButtonFunction_ShortPass));
    }

    static void AssertIsThrown(MatchSimulation match, Thrower thrower)
    {
        var runner = new MatchRunner(match, thrower);
        ulong end = match.GetMatchTimeMs() + 15000;
        while ((match.GetMatchTimeMs() < thrower.Pressed || match.GetHolder() != null) && match.GetMatchTimeMs() < end)
            runner.Tick();
        Assert.InRange(match.GetMatchTimeMs(), thrower.Pressed, thrower.Pressed + 1000);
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

    /// <summary>Creates a match that begins with a throw-in for the user's team. `skill`: the skill of all its players.</summary>
    static MatchSimulation NewMatch(uint seed, int skill = 0)
    {
        const int throwIn = 2;
        TeamData home = TestContent.LineUp();
        for (int slot = 0; slot < TeamData.SlotCount; slot++) home.GetFormationEntry(slot).skillID = skill;
        return new(TestContent.Options() with
        {
            Seed = seed,
            UserSide = 0,
            IsRolePlay = true,
            MatchBG = new() { StartMinute = 60, StartSide = 0, StartRestartType = throwIn },
        }, home, TestContent.LineUp("bluehaven"));
    }

    sealed class OffPitchAim(MatchSimulation match) : IMatchInput
    {
        public int AvailableInputs => 1;

        public void Take(FrameInput side0, FrameInput side1) =>
            (side0.modeSwitch, side0.joystickY) = (1, 10000 * Math.Sign(match.GetBall().PredictL(0).y));
    }

    /// <summary>Taps one button after the other.</summary>
    sealed class Thrower(MatchSimulation match, params ButtonFunction[] buttons) : IMatchInput
    {
        const ulong wait = 900, gap = 600, tap = 90;

        /// <summary>When the last button is pressed.</summary>
        public ulong Pressed { get; private set; } = ulong.MaxValue;
        public int AvailableInputs => 1;

        public void Take(FrameInput side0, FrameInput side1)
        {
            side0.modeSwitch = 1;
            MatchTeam team = match.GetTeam(0)!;
            ulong now = match.GetMatchTimeMs();
            if (Pressed == ulong.MaxValue && match.GetHolder() is { } holder && holder == team.GetActiveSlotPlayer())
                Pressed = now + wait + gap * ((ulong)buttons.Length - 1);
            FixVector3 toGoal = (team.AttackedGoal - match.GetBall().PredictL(0)).FlattenZ().Normalized();
            (side0.joystickX, side0.joystickY) = ((int)toGoal.x, (int)toGoal.y);
            for (int i = 0; i < buttons.Length; i++)
                if (Pressed != ulong.MaxValue && now + gap * (ulong)(buttons.Length - 1 - i) is var time
                    && time >= Pressed && time < Pressed + tap) side0.Press(buttons[i]);
        }
    }
}
