namespace Simulation.Tests;

public class GameplayTuningTests
{
    [Theory]
    [InlineData(16)]
    [InlineData(8)]
    [InlineData(1)]
    [InlineData(0)]
    // Online, a sector is sent in four bits. With more than 16 of them, the opponent's machine would move the player in a
    // different direction.
    [InlineData(20)]
    public void SectorsSurviveTheConversionToADirectionAndBack(int sectors)
    {
        for (int index = 0; index < Math.Clamp(sectors, 1, 16); index++)
        {
            var direction = GameplayTuning.SectorIndexToDirection(index, sectors);
            Assert.InRange(direction.Magnitude(), 9990, 10010);
            Assert.Equal(index, GameplayTuning.DirectionToSectorIndex(direction, sectors));
        }
        for (long heading = 0; heading < 62832; heading += 100)
            Assert.InRange(GameplayTuning.DirectionToSectorIndex(FixVector3.UnitX.RotateXYRaw(heading), sectors), 0, 15);
    }

    [Fact]
    public void SectorsAreNumberedFromPlusXTowardsPlusY()
    {
        Assert.Equal(0, GameplayTuning.DirectionToSectorIndex(FixVector3.UnitX));
        Assert.Equal(4, GameplayTuning.DirectionToSectorIndex(FixVector3.UnitY));
        Assert.Equal(8, GameplayTuning.DirectionToSectorIndex(FixVector3.NegUnitX));
        Assert.Equal(12, GameplayTuning.DirectionToSectorIndex(FixVector3.NegUnitY));
        // Just below a full turn: the first sector, not a seventeenth.
        Assert.Equal(0, GameplayTuning.DirectionToSectorIndex(new(10000, -500, 0)));
    }

    [Fact]
    public void QuantizingTurnsADirectionButKeepsItsLength()
    {
        var tenDegrees = (FixVector3.UnitX * 3).RotateXYRaw(1745);
        var snapped = GameplayTuning.QuantizeDirection(tenDegrees, SFix.kOne);
        Assert.Equal(new FixVector3(tenDegrees.Magnitude(), 0, 0), snapped);
        Assert.True(FixVector3.Distance(tenDegrees, GameplayTuning.QuantizeDirection(tenDegrees, SFix.kZero)) < 10);
        Assert.Equal(default, GameplayTuning.QuantizeDirection(default, SFix.kOne));
    }

    static Config.Table Tables(params int[] missing)
    {
        // Rows by ID: the value of a single action, and the limits of their sum
        (float Win, float Draw, float Lose, float Min, float Max)[] rows =
        [
            (0, 0, 0, 3, 10), (6.5f, 6, 5.5f, 0, 0), (1, 0, 0, 0, 3), (-1, 0, 0, -1.5f, 0), (0.5f, 0, 0, 0, 1),
            (0.25f, 0, 0, 0, 1), (-0.25f, 0, 0, -1, 0), (0.125f, 0, 0, -1, 1), (0.5f, 0, 0, -1, 1), (0.25f, 0, 0, 0, 1),
            (0.25f, 0, 0, -1, 2), (0.75f, 0, 0, 0, 0), (0.5f, 0, 0, 0, 0),
        ];
        var tables = new Config.Table();
        for (int i = 0; i < rows.Length; i++)
        {
            if (missing.Contains(i + 1)) continue;
            var (win, draw, lose, min, max) = rows[i];
            var row = new Config.MatchStatisticsDefine { ID = i + 1, Win = win, Draw = draw, Lose = lose, Min = min, Max = max };
            tables.MatchStatistics.byID.Add(row.ID, row);
        }
        return tables;
    }

    [Fact]
    public void RatingsDependOnResultRoleAndActions()
    {
        float Rate(int result, PlayerRoleDefine role, Action<PlayerData>? play = null, int seconds = 300, params int[] missing)
        {
            var tables = Tables(missing);
            var player = new PlayerData(tables, 1);
            play?.Invoke(player);
            float rating = GameplayTuning.ComputePlayerRating(
                GameplayTuning.LoadRatingWeights(tables), player, result, role, seconds);
            Assert.Equal(rating, player.Socre);
            return rating;
        }

        Assert.Equal(6.5f, Rate(0, PlayerRoleDefine.Mid));
        Assert.Equal(5.5f, Rate(1, PlayerRoleDefine.Mid));
        Assert.Equal(6, Rate(2, PlayerRoleDefine.Mid));
        // Without a role the result does not count, and the minimum applies.
        Assert.Equal(3, Rate(0, PlayerRoleDefine.None));
        // Defenders get a bonus for a clean sheet. Goalkeepers get one if no save has failed, even if they have conceded.
        Assert.Equal(7, Rate(0, PlayerRoleDefine.Back));
        Assert.Equal(6.5f, Rate(0, PlayerRoleDefine.Back, player => player.LoseGoalCount = 1));
        Assert.Equal(7.25f, Rate(0, PlayerRoleDefine.GK, player => player.LoseGoalCount = 1));
        // Four of ten passes were completed: two more failed than succeeded.
        Assert.Equal(6.25f, Rate(0, PlayerRoleDefine.Mid, player => (player.Passs, player.PassSuccess) = (10, 4)));
        Assert.Equal(5, Rate(0, PlayerRoleDefine.Mid, player => player.OwnGoalCount = 2));
        Assert.Equal(9.5f, Rate(0, PlayerRoleDefine.Front, player => player.GoalCount = 5));
        Assert.Equal(7, Rate(0, PlayerRoleDefine.Front, player => player.GoalCount = 1, seconds: 600));
        // A row that is missing from the table counts as 0, and the match can still end.
        Assert.Equal(6.5f, Rate(0, PlayerRoleDefine.Front, player => player.GoalCount = 5, missing: 3));
    }
}
