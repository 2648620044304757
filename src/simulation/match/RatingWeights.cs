namespace Simulation;

/// <summary>How much a player's actions count in his match rating, and how much each kind of action can add or subtract in
/// total.</summary>
struct RatingWeights
{
    public float ratingMin, ratingMax;
    public float goalWeight, goalCap, ownGoalWeight, ownGoalFloor, assistWeight, assistCap;
    public float shotOnTargetWeight, shotOnTargetCap, foulWeight, foulFloor, stealWeight, stealCap;
    public float passWeight, passCap, passFloor, dribbleWeight, dribbleCap, dribbleFloor, saveWeight, saveCap, saveFloor;
    /// <summary>Bonus for a goalkeeper without a failed save, and for a defender whose team has conceded no goal.</summary>
    public float keeperBonus, defenderBonus;
    /// <summary>Initial rating, by the result of the match.</summary>
    public float won, lost, drawn;

    /// <summary>Reads the table `MatchStatistics`. A missing row is reported and counts as 0.</summary>
    public static RatingWeights Load(Config.Table tables)
    {
        var weights = new RatingWeights();
        (weights.ratingMin, weights.ratingMax) = (Row(1).Min, Row(1).Max);
        (weights.won, weights.lost, weights.drawn) = (Row(2).Win, Row(2).Lose, Row(2).Draw);
        (weights.goalWeight, weights.goalCap) = (Row(3).Win, Row(3).Max);
        (weights.ownGoalWeight, weights.ownGoalFloor) = (Row(4).Win, Row(4).Min);
        (weights.assistWeight, weights.assistCap) = (Row(5).Win, Row(5).Max);
        (weights.shotOnTargetWeight, weights.shotOnTargetCap) = (Row(6).Win, Row(6).Max);
        (weights.foulWeight, weights.foulFloor) = (Row(7).Win, Row(7).Min);
        (weights.passWeight, weights.passCap, weights.passFloor) = (Row(8).Win, Row(8).Max, Row(8).Min);
        (weights.dribbleWeight, weights.dribbleCap, weights.dribbleFloor) = (Row(9).Win, Row(9).Max, Row(9).Min);
        (weights.stealWeight, weights.stealCap) = (Row(10).Win, Row(10).Max);
        (weights.saveWeight, weights.saveCap, weights.saveFloor) = (Row(11).Win, Row(11).Max, Row(11).Min);
        (weights.keeperBonus, weights.defenderBonus) = (Row(12).Win, Row(13).Win);
        return weights;

        Config.MatchStatisticsDefine Row(int line) => tables.GetMatchStatisticsByID(line) ?? missingRow;
    }

    static readonly Config.MatchStatisticsDefine missingRow = new();

    /// <summary>Computes a player's match rating and also stores it in his data. `result`: 0 won, 1 lost, otherwise drawn. In a
    /// longer match each action counts for less.</summary>
    public readonly float Rate(PlayerData player, int result, PlayerRoleDefine role, int matchSeconds)
    {
        float length = matchSeconds / 300f;
        float rating = result switch { 0 => won, 1 => lost, _ => drawn };
        if (role == PlayerRoleDefine.None) rating = 0;

        rating += Math.Min(goalWeight * player.GoalCount / length, goalCap);
        rating += Math.Max(ownGoalWeight * player.OwnGoalCount / length, ownGoalFloor);
        rating += Math.Min(assistWeight * player.Assists / length, assistCap);
        rating += Math.Min(shotOnTargetWeight * player.ShotsForGoal / length, shotOnTargetCap);
        rating += Math.Max(foulWeight * player.Fouls / length, foulFloor);
        rating += Between(passWeight * (2 * player.PassSuccess - player.Passs), passFloor, passCap);
        rating += Between(dribbleWeight * (2 * player.DribbleSuccess - player.Dribble), dribbleFloor,
            dribbleCap);
        rating += Math.Min(stealWeight * player.Steals / length, stealCap);
        rating += Between(saveWeight * (player.Saves - player.SaveFails), saveFloor, saveCap);
        if (role == PlayerRoleDefine.Back && player.LoseGoalCount == 0) rating += defenderBonus;
        if (role == PlayerRoleDefine.GK && player.SaveFails == 0) rating += keeperBonus;

        rating = Math.Max(Math.Min(rating, ratingMax), ratingMin);
        player.SetScore(rating);
        return rating;

        float Between(float points, float floor, float cap) => Math.Max(Math.Min(points / length, cap), floor);
    }
}
