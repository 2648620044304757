namespace Simulation;

/// <summary>Who takes a corner, a penalty, a free kick.</summary>
public static class SetPieceTakers
{
    public static MatchPlayer ChooseSetPieceTaker(MatchTeam team, SetPieceType kind)
    {
        int id = GetDatabaseId(team, kind);
        if (id != 0)
        {
            if (team.GetPlayerByDatabaseId(id) is { } taker && taker.IsOnPitch()) return taker;
            MatchDebugLog.Log("没有找到{0} 的罚球球员{1}", kind, id); // the taker is not on the pitch
        }
        var ball = team.GetMatch().GetBall().PredictL(0).FlattenZ();
        return DribbleEvaluator.FindNearestTeamPlayer(team, ball, false, null) ?? team.GetControlledPlayer();
    }

    /// <summary>0: whoever is nearest.</summary>
    static int GetDatabaseId(MatchTeam team, SetPieceType kind)
    {
        const long ownPart = 100000;
        var story = team.GetMatch().Options.MatchBG;
        if (story is { StartTakerPosition: > 0 } && story.StartRestartType == GetStoryCode(kind))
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
            SetPieceType.FreeKick when ball.x * forward > ownPart => data.FreeKickPlayerDatabaseID,
            _ => 0,
        };
    }

    /// <summary>What `StoryMatchConfig.StartRestartType` calls it.</summary>
    public static int GetStoryCode(SetPieceType kind) => kind switch
    {
        SetPieceType.KickOff => 1,
        SetPieceType.ThrowIn => 2,
        SetPieceType.Corner => 3,
        SetPieceType.Penalty => 4,
        SetPieceType.FreeKick => 5,
        SetPieceType.GoalKick => 6,
        _ => -1,
    };

    /// <summary>The database id behind a slot: they count from 1; 99 is a guest who plays under no slot.</summary>
    public static int GetStoryTakerDatabaseId(MatchTeam team, int slot)
    {
        const int guestSlot = 99, guestId = 1000;
        if (slot == guestSlot) return guestId;
        return slot > team.GetPlayers().Count ? 0 : team.GetPlayerAt(slot - 1).GetPlayerData().DatabaseID;
    }
}
