using System.Text.Json;

namespace Game.Tests;

/// <summary>Whole matches between the two default squads, as `./play simulate` plays them.</summary>
public sealed class WholeMatchTests
{
    static List<MatchReport> Play(params string[] arguments)
    {
        TextWriter before = Console.Out;
        var lines = new StringWriter();
        Console.SetOut(lines);
        try
        {
            Assert.Equal(0, SimulateCommand.Run([.. arguments, "--json"]));
        }
        finally
        {
            Console.SetOut(before);
        }
        return [.. lines.ToString().Split('\n', StringSplitOptions.RemoveEmptyEntries)
            .Select(line => JsonSerializer.Deserialize<MatchReport>(line, MatchReport.Json)!)];
    }

    /// <summary>Checks the limits that every match has to keep.</summary>
    static void CheckLimits(MatchReport match)
    {
        string name = $"Match {match.Seed}";
        // Time in play, summed over 22 players.
        double playerSeconds = 22 * match.Steps / 100.0 * match.BallInPlay;
        Assert.True(match is { Errors: 0, StuckRestarts: 0 }, name);
        Assert.True(match.LongestUntouched < 6, $"{name}: nobody touches the ball for {match.LongestUntouched} s");
        Assert.True(match.Frozen < playerSeconds / 100, $"{name}: players stand motionless for {match.Frozen} s");
        Assert.True(match.Skating < playerSeconds / 100, $"{name}: players slide over the grass for {match.Skating} s");
        Assert.True(match.BallInPlay > 0.5, $"{name}: in play for {match.BallInPlay:P0}");
        Assert.True(match.Passes.Min() > 10 && match.Shots.Sum() > 2, $"{name}: too few passes or shots");
    }

    /// <summary>Steps that are predicted and then undone leave no trace: the match stays the same, to the last bit.</summary>
    [Fact]
    public void UndoingStepsDoesNotChangeAMatch()
    {
        MatchReport plain = Play("--seed", "41")[0], undone = Play("--seed", "41", "--undo", "6")[0];
        CheckLimits(plain);
        CheckLimits(undone);
        Assert.Equal(plain.Checksum, undone.Checksum);
    }

    /// <summary>Skill files can come from elsewhere. No skill may keep everybody from the ball for good, or hold state that undo
    /// misses.</summary>
    [Fact, Trait("Speed", "slow")]
    public void NoSkillStallsAMatch()
    {
        foreach (MatchReport match in Play("--skills", "random", "--matches", "24", "--undo", "3"))
            Assert.True(match is { Errors: 0, StuckRestarts: 0, BallInPlay: > 0.4, LongestUntouched: < 15 },
                $"Match {match.Seed}");
    }

    /// <summary>Whole matches do not have enough penalties to measure how many are scored.</summary>
    [Fact, Trait("Speed", "slow")]
    public void ThreeOfFourPenaltiesAreScored()
    {
        List<MatchReport> kicks = Play("--start", "penalty", "--matches", "60");
        Assert.All(kicks, kick => Assert.Equal(1, kick.Penalties.Sum()));
        Assert.InRange(kicks.Average(kick => kick.PenaltyGoals.Sum()), 0.6, 0.95);
    }

    /// <summary>The wide limits catch a match that has stopped being football, not an unlucky day.</summary>
    [Fact, Trait("Speed", "slow")]
    public void SixteenMatchesLookLikeFootball()
    {
        List<MatchReport> matches = Play("--seed", "500", "--matches", "16");
        Assert.All(matches, CheckLimits);
        double Mean(Func<MatchReport, int[]> pair) => matches.Average(m => pair(m).Sum());
        Assert.InRange(Mean(m => m.Score), 1, 5);
        Assert.InRange(Mean(m => m.Shots), 7, 24);
        Assert.InRange(Mean(m => m.ShotsOnTarget) / Mean(m => m.Shots), 0.3, 0.7);
        Assert.InRange(Mean(m => m.Passes), 50, 180);
        Assert.InRange(Mean(m => m.PassesCompleted) / Mean(m => m.Passes), 0.65, 0.92);
        Assert.InRange(matches.Average(m => m.Possession.Min()), 35, 50);
        Assert.InRange(Mean(m => m.Fouls), 0.5, 8);
        Assert.InRange(Mean(m => m.Corners), 0.7, 10);
        Assert.InRange(Mean(m => m.ThrowIns), 1, 25);
        foreach (Func<MatchReport, int[]> happens in (Func<MatchReport, int[]>[])
            [m => m.Headers, m => m.Saves, m => m.Tackles, m => m.Offsides, m => m.FreeKicks, m => m.GoalKicks])
            Assert.True(Mean(happens) > 0.3);
    }
}
