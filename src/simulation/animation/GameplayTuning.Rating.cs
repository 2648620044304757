namespace Simulation;

public static partial class GameplayTuning
{
    /// A player's mark for the match; it is set on him too. Weights come from the table `MatchStatistics`.
    public static float ComputePlayerRating(Config.Table tables, PlayerData player, int result, PlayerRoleDefine role) =>
        Missing.Value<float>();
}
