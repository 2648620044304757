namespace Simulation.Tests;

public class GameDefinesTests
{
    static GameDefines Defines(Func<MatchOptions, MatchOptions> change) => new(change(TestContent.Options()));

    [Theory]
    [InlineData(225, 300, 24, 112500, 225000, 262500, 300000)]
    [InlineData(250, 250, 21, 125000, 250000, 250000, 250000)]
    [InlineData(0, 0, 0, 0, 0, 0, 0)]
    public void PeriodsDependOnTheLengthOfTheMatch(int normal, int total, int speed, int half, int full, int extra, int end)
    {
        var defines = Defines(o => o with { MatchTimeNormal = normal, MatchTime = total });
        Assert.Equal(speed, defines.kMatchTimeSpeed);
        Assert.Equal(((ulong)half, (ulong)full, (ulong)extra, (ulong)end),
            (defines.kFirstHalfTime, defines.kSecondHalfTime, defines.kFirstExtraTime, defines.kSecondExtraTime));
    }

    [Fact]
    public void StoryMatchesEndAtTheirMinute()
    {
        Assert.Equal(150000UL, Defines(o => o with { MatchBG = new() { EndTime = 60 } }).kForceEndTime);
        Assert.Equal(0UL, Defines(o => o with { MatchBG = new() }).kForceEndTime);
        // Here one second of play is displayed as 21 s, so minute 10 begins between two steps. Without rounding, code that
        // compares the match time with it would never match.
        Assert.Equal(0UL, Defines(o => o with { MatchTimeNormal = 250 }).GetMatchTimeByShowTime(10) % 10);
    }

    [Fact]
    public void HalfDimensionsAreRoundedDown()
    {
        var defines = Defines(o => o with { PitchWidth = 1050001, GoalWidth = 73199 });
        Assert.Equal((525000, 36599), (defines.pitchHalfWL, defines.goalHalfWidthL));
        Assert.Equal(new FixVector3(415000, 0, 0), defines.penaltyMarkPos);
    }

    [Fact]
    public void TableRowsSetTheOptionsOfAMatch()
    {
        MatchOptions standard = TestContent.Options().WithMatchDefine(1), small = standard.WithMatchDefine(3);
        Assert.Equal((1060000, 74139, 22399), (standard.PitchWidth, standard.GoalWidth, standard.GoalDepth));
        Assert.True(standard.HasRule(MatchRuleFlags.FoulCard) && standard.HasRule(MatchRuleFlags.ThrowIn)
            && standard.HasRule(MatchRuleFlags.Hurt) && !standard.WithMatchDefine(2).HasRule(MatchRuleFlags.Hurt));
        Assert.Equal((600000, 50000, 80000), (small.PitchWidth, small.GoalWidth, small.PenaltyPoint));
        Assert.Equal([1, 6, 9], small.MatchPlayer1);
        // A row that does not exist changes nothing.
        Assert.Equal((3, 600000L), (small.WithMatchDefine(98).MatchDefineID, small.WithMatchDefine(98).PitchWidth));
    }

    [Fact]
    public void UnknownNamesReturnDefaults()
    {
        Assert.Equal((PlayerRole.ST, PlayerRole.CM),
            (GameDefines.GetRoleFromString("ST"), GameDefines.GetRoleFromString("Libero")));
        Assert.Equal(("CF", "undefined"), (GameDefines.GetRoleNameFromRole(0), GameDefines.GetRoleName(0)));
        Assert.Equal((PlayerProperty.TechKick, PlayerProperty.MentalVision),
            (GameDefines.GetStatFromString("Technical_Freekick"), GameDefines.GetStatFromString(null)));
        Assert.Equal((PlayerGreenStat.AllMulti, PlayerGreenStat.Pass),
            (GameDefines.GetGreenStatFromString("AllMulti"), GameDefines.GetGreenStatFromString("7")));
    }
}
