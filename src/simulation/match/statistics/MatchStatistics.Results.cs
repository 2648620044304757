namespace Simulation;

/// <summary>Result of a match, for the menus. AvatarScore and AvatarGoals are -1 if the user's own player did not take
/// part.</summary>
public sealed record MatchResultReport(int Goals0, int Goals1, float AvatarScore, int AvatarGoals,
    bool Task1, bool Task2, bool Task3);

public sealed partial class MatchStatistics
{
    const int kWin = 0;
    const int kLoss = 1;
    const int kDraw = 2;

    public void SetMatchEndTime(ulong timeMs, int endType)
    {
        matchEndTimems = timeMs;
        matchEndType = endType;
    }

    public void GameOver(int localSide, MatchEndType endType, ulong endTimeMs)
    {
        WinTeamID = endType switch
        {
            MatchEndType.MatchForceEnd or MatchEndType.MatchLoseEnd => Other(localSide),
            MatchEndType.MatchOppoForceEnd or MatchEndType.MatchOppoLoseEnd => localSide,
            _ => GetLead(0) switch { > 0 => 0, < 0 => 1, _ => 2 },
        };
        for (int side = 0; side < 2; side++)
            teams[side].GameOver(WinTeamID == 2 ? kDraw : WinTeamID == side ? kWin : kLoss, endTimeMs);

        bool first = teams[0].MvpScore > teams[1].MvpScore
            || teams[0].MvpScore == teams[1].MvpScore && teams[0].MvpPower >= teams[1].MvpPower;
        MVPSideID = first ? 0 : 1;
        teams[MVPSideID].GiveMvp();
    }

    public MatchResultReport GetResultReport(int localSide, bool task1, bool task2, bool task3)
    {
        PlayerData? avatar = teams[localSide].GetPlayerDataByDatabaseID(StoryMatchDirector.OwnPlayerId, false);
        return new MatchResultReport(goals[0], goals[1], avatar?.Socre ?? -1, avatar?.GoalCount ?? -1, task1, task2, task3);
    }

    /// <summary>Lets scripts simulate the rest of the match from the current minute on.</summary>
    public void SimGameData(MatchSimulation match, int skipType)
    {
        // Take the earlier clock: the displayed one may already have moved on to the next period.
        int minute = match.Defines.GetShowTimemin(Math.Min(match.GetMatchClock(), match.GetPeriodStartTime()));
        match.Options.SimGameDataEx?.Invoke(minute, skipType);
        if (match.GetPeriod() < MatchPeriod.FirstExtraTime) match.SetPeriod(MatchPeriod.FirstExtraTime);
    }

    /// <summary>Resets the statistics before kick-off, except `matchEndType`. `newSecondTeam`: replaces the second team by an
    /// empty one instead of resetting both.</summary>
    public void Reset(bool newSecondTeam)
    {
        if (newSecondTeam)
        {
            teams[1] = teams[1].CreateEmpty();
        }
        else
        {
            teams[0].Reset();
            teams[1].Reset();
        }
        foreach (int[] counter in counters) Array.Clear(counter);
        foreach (ulong[] time in times) Array.Clear(time);
        ShootOut.Reset();
        matchEndTimems = 0;
        possessionFactor = SFix.kZero;
        WinTeamID = -1;
        MVPSideID = -1;
    }

    public void ResetSituation()
    {
        possessionFactor = SFix.kZero;
        Array.Clear(roundPossessionTimeMs);
        Array.Clear(roundTouchPossessionTimeMs);
    }

    /// <summary>Counts the start of a recording as an attack by this team.</summary>
    public void ResetForRecording(int side)
    {
        possessionTimeMs[side] = kAttackRoundMs;
        attackRoundMarkMs[side] = 0;
    }
}
