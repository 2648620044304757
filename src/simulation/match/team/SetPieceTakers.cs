namespace Simulation;

/// <summary>Chooses the takers of corners, penalties and free kicks.</summary>
public static class SetPieceTakers
{
    internal static MatchPlayer ChooseSetPieceTaker(MatchTeam team, SetPieceType kind)
    {
        if (team.GetMatch().GetStatistics().ShootOut is { IsOn: true } shootOut)
            return ChooseForShootOut(team, shootOut.GetTaken(team.GetIndex()));
        int id = GetDatabaseId(team, kind);
        if (id != 0)
        {
            // A player who has replaced the goalkeeper stays in goal.
            bool isFarFromGoal = kind is SetPieceType.Corner or SetPieceType.FreeKick;
            if (team.GetPlayerByDatabaseId(id) is { } taker && taker.IsOnPitch()
                && !(isFarFromGoal && taker.IsGoalkeeper())) return taker;
            MatchDebugLog.Log("没有找到{0} 的罚球球员{1}", kind, id); // the taker is not on the pitch
        }
        var ball = team.GetMatch().GetBall().PredictL(0).FlattenZ();
        return DribbleEvaluator.FindNearestTeamPlayer(team, ball, false, null) ?? team.GetControlledPlayer();
    }

    /// <summary>Chooses the next taker in a shoot-out. Nobody takes a second penalty before all others have taken their first.
    /// The regular taker begins, the others follow by their skill, and the goalkeeper is last.</summary>
    static MatchPlayer ChooseForShootOut(MatchTeam team, int taken)
    {
        int playerCount = 0;
        foreach (var player in team.GetPlayers())
            if (player.IsOnPitch()) playerCount++;
        foreach (var player in team.GetPlayers())
        {
            if (!player.IsOnPitch()) continue;
            int before = 0;
            foreach (var other in team.GetPlayers())
                if (other.IsOnPitch() && other != player && ShootsBefore(other, player)) before++;
            if (before == taken % playerCount) return player;
        }
        return team.GetControlledPlayer();
    }

    static bool ShootsBefore(MatchPlayer player, MatchPlayer other)
    {
        if (player.IsGoalkeeper() != other.IsGoalkeeper()) return other.IsGoalkeeper();
        int regularTakerId = player.GetTeamData().PenaltyPlayerDatabaseID;
        if (player.GetPlayerData().DatabaseID == regularTakerId || other.GetPlayerData().DatabaseID == regularTakerId)
            return player.GetPlayerData().DatabaseID == regularTakerId;
        SFix skill = player.GetPlayerData().GetStat(PlayerProperty.Techpenaltykick),
            otherSkill = other.GetPlayerData().GetStat(PlayerProperty.Techpenaltykick);
        return skill > otherSkill || skill == otherSkill && player.GetPlayerIndex() < other.GetPlayerIndex();
    }

    /// <summary>Returns the database ID of the regular taker; 0: there is none, and the nearest player takes the
    /// restart.</summary>
    static int GetDatabaseId(MatchTeam team, SetPieceType kind)
    {
        const long specialistRange = 100000;
        var story = team.GetMatch().Options.MatchBG;
        if (story is { StartTakerPosition: > 0 } && story.StartRestartType == GetStoryRestartType(kind))
        {
            int storyId = GetStoryTakerDatabaseId(team, story.StartTakerPosition);
            if (storyId != 0) return storyId;
        }
        var data = team.GetTeamData();
        var ball = team.GetMatch().GetBall().PredictL(0);
        int forward = team.GetAttackDirection();
        return kind switch
        {
            SetPieceType.Penalty => data.PenaltyPlayerDatabaseID,
            SetPieceType.Corner => ball.y * forward < 0 ? data.RightCornerPlayerDatabaseID : data.LeftCornerPlayerDatabaseID,
            SetPieceType.FreeKick when ball.x * forward > specialistRange => data.FreeKickPlayerDatabaseID,
            _ => 0,
        };
    }

    /// <summary>Code of the restart in `StoryMatchConfig.StartRestartType`.</summary>
    public static int GetStoryRestartType(SetPieceType kind) => kind switch
    {
        SetPieceType.KickOff => 1,
        SetPieceType.ThrowIn => 2,
        SetPieceType.Corner => 3,
        SetPieceType.Penalty => 4,
        SetPieceType.FreeKick => 5,
        SetPieceType.GoalKick => 6,
        _ => -1,
    };

    /// <summary>Database ID of the player in a line-up slot (counted from 1), or of the user's own player.</summary>
    internal static int GetStoryTakerDatabaseId(MatchTeam team, int slot)
    {
        if (slot == StoryMatchDirector.OwnPlayerSlot) return StoryMatchDirector.OwnPlayerId;
        return slot > team.GetPlayers().Count ? 0 : team.GetPlayerAt(slot - 1).GetPlayerData().DatabaseID;
    }
}
