namespace Simulation;

public static partial class GameplayTuning
{
    /// <summary>The lines of the table `MatchStatistics`.</summary>
    enum RatingRow
    {
        Bounds = 1, Result, Goal, OwnGoal, Assist, ShotOnTarget, Foul, Pass, Dribble, Steal, Save, KeeperBonus, DefenderBonus,
    }

    /// <summary>A player's mark for the match; it is set on him too. `result`: 0 won, 1 lost, otherwise drawn. A longer match
    /// counts each deed for less.</summary>
    public static float ComputePlayerRating(Config.Table tables, PlayerData player, int result, PlayerRoleDefine role,
        int matchSeconds = 300)
    {
        float length = matchSeconds / 300f;
        var bounds = Row(tables, RatingRow.Bounds);
        var results = Row(tables, RatingRow.Result);
        float sum = role == PlayerRoleDefine.None ? 0 : result switch { 0 => results.Win, 1 => results.Lose, _ => results.Draw };

        sum += AtMost(RatingRow.Goal, player.GoalCount);
        sum += AtLeast(RatingRow.OwnGoal, player.OwnGoalCount);
        sum += AtMost(RatingRow.Assist, player.Assists);
        sum += AtMost(RatingRow.ShotOnTarget, player.ShotsForGoal);
        sum += AtLeast(RatingRow.Foul, player.Fouls);
        sum += Between(RatingRow.Pass, 2 * player.PassSuccess - player.Passs);
        sum += Between(RatingRow.Dribble, 2 * player.DribbleSuccess - player.Dribble);
        sum += AtMost(RatingRow.Steal, player.Steals);
        sum += Between(RatingRow.Save, player.Saves - player.SaveFails);
        if (role == PlayerRoleDefine.Back && player.LoseGoalCount == 0) sum += Row(tables, RatingRow.DefenderBonus).Win;
        if (role == PlayerRoleDefine.GK && player.SaveFails == 0) sum += Row(tables, RatingRow.KeeperBonus).Win;

        float rating = sum > bounds.Max ? bounds.Max : sum < bounds.Min ? bounds.Min : sum;
        player.SetScore(rating);
        return rating;

        float Weigh(RatingRow row, int count) => Row(tables, row).Win * count / length;
        float AtMost(RatingRow row, int count) => Math.Min(Weigh(row, count), Row(tables, row).Max);
        float AtLeast(RatingRow row, int count) => Math.Max(Weigh(row, count), Row(tables, row).Min);
        float Between(RatingRow row, int count) => Math.Max(AtMost(row, count), Row(tables, row).Min);
    }

    static readonly Config.MatchStatisticsDefine missingRow = new();

    /// <summary>A row that is missing is reported and weighs nothing.</summary>
    static Config.MatchStatisticsDefine Row(Config.Table tables, RatingRow row) =>
        tables.GetMatchStatisticsByID((int)row) ?? missingRow;
}
