using Simulation;

namespace LuaFramework;

/// <summary>Reports what a team did in the match that has just ended, to the scripts of the menus.</summary>
public static class TeamReport
{
    public static Dictionary<string, object>? Get(int side) => Launch.Instance?.Match is { } match ? Create(match, side) : null;

    /// <summary>Creates a table with: goals, penalties scored in a shoot-out, shirts of the team and of its goalkeeper, scorers,
    /// the best player, and for each player his goals, cards and rating.</summary>
    internal static Dictionary<string, object> Create(MatchSimulation match, int side)
    {
        MatchStatistics statistics = match.GetStatistics();
        TeamData team = statistics.GetTeamData(side);
        PlayerData[] players = GetPlayersOnPitch(side);
        PlayDataWithTag best = new();
        best.SetPlayer(team.playerData[team.MvpIndex], [.. players, .. GetPlayersOnPitch(1 - side)]);
        return new()
        {
            ["goals"] = statistics.GetGoalCount(side), ["penalties"] = statistics.ShootOut.GetScored(side),
            ["shirt"] = team.ShirtID,
            ["keeper"] = GameContent.Instance.Tables.TeamShirt.Find(row => row.KeeperType == team.KeeperShirt)?.ID
                ?? team.ShirtID,
            ["scorers"] = string.Join(", ", TeamLook.GetScorers(team)),
            ["best"] = GetId(best.playerData!), ["rating"] = team.MvpScore, ["praise"] = best.tag.Keys.ToList(),
            ["men"] = players.ToDictionary(GetId, player => new Dictionary<string, object>
            {
                ["goals"] = player.GoalCount, ["yellow"] = player.YellowCards, ["red"] = player.RedCards,
                ["rating"] = player.Socre,
            }),
        };

        static int GetId(PlayerData player) => player.DatabaseID % ClubLineUp.IdsPerTeam;

        // In a small-sided match, not all eleven take part.
        PlayerData[] GetPlayersOnPitch(int side) =>
            [.. (side == 0 ? match.Options.MatchPlayer1 : match.Options.MatchPlayer2)
                .Select(place => statistics.GetTeamData(side).playerData[place - 1])];
    }
}
