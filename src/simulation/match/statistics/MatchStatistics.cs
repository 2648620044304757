namespace Simulation;

/// <summary>Score and statistics of a match, with both line-ups. Scripts use the names of its members.</summary>
public sealed partial class MatchStatistics : Undoable
{
    /// <summary>Time for which a team must have the ball until this counts as an attack, in ms.</summary>
    const ulong kAttackRoundMs = 2000;
    const int kMaxRoundMs = 100000;
    static readonly SFix kMaxPossessionFactor = SFix.FromInt(60);
    static readonly SFix kStepSeconds = new(1, 100);

    public ulong matchEndTimems;
    public int matchEndType;
    public readonly int[] shots = new int[2];
    public readonly int[] shotsForGoal = new int[2];
    public readonly int[] fouls = new int[2];
    public readonly int[] offsides = new int[2];
    public readonly int[] corners = new int[2];
    public readonly int[] freekicks = new int[2];
    /// <summary>Set and read only by scripts.</summary>
    public readonly int[] FakeTeamPossessionPercent = new int[2];
    public readonly int[] FakeTeamPassPercent = new int[2];
    /// <summary>Team that has won; 2: a draw, -1: the match is not over.</summary>
    public int WinTeamID { get; private set; } = -1;
    public int MVPSideID { get; private set; } = -1;

    public readonly ShootOut ShootOut = new();

    readonly TeamData[] teams = new TeamData[2];
    readonly int[] goals = new int[2];
    readonly int[] assists = new int[2];
    readonly int[] passes = new int[2];
    readonly int[] passSuccesses = new int[2];
    readonly int[] passFails = new int[2];
    readonly int[] steals = new int[2];
    /// <summary>Number of shots when `ShotForGoalJudge` judged the last one.</summary>
    readonly int[] judgedShots = new int[2];
    readonly ulong[] possessionTimeMs = new ulong[2];
    /// <summary>Value of `possessionTimeMs` when the opponents last had the ball.</summary>
    readonly ulong[] attackRoundMarkMs = new ulong[2];
    readonly int[] attackRounds = new int[2];
    readonly int[] roundPossessionTimeMs = new int[2];
    readonly int[] roundTouchPossessionTimeMs = new int[2];
    /// <summary>Seconds by which team 1 has had the ball longer than team 0 since the last restart.</summary>
    SFix possessionFactor;

    /// <summary>All counters that `Reset` clears.</summary>
    [Scratch] readonly int[][] counters;
    [Scratch] readonly ulong[][] times;

    public MatchStatistics(TeamData team0, TeamData team1)
    {
        teams[0] = team0;
        teams[1] = team1;
        counters =
        [
            goals, assists, passes, passSuccesses, passFails, steals, shots, shotsForGoal, judgedShots, fouls, offsides,
            corners, freekicks, attackRounds, roundPossessionTimeMs, roundTouchPossessionTimeMs,
        ];
        times = [possessionTimeMs, attackRoundMarkMs];
    }

    public TeamData GetTeamData(int side) => teams[side];
    public void SetTeamData(int side, TeamData teamData) => teams[side] = teamData;

    public int GetGoalCount(int side) => goals[side];

    /// <summary>Returns a team's lead in goals or, if the match is level, in penalties of the shoot-out.</summary>
    public int GetLead(int side) =>
        goals[side] == goals[Other(side)] ? ShootOut.GetLead(side) : goals[side] - goals[Other(side)];

    /// <summary>Sets a team's score. Logs an error in championship matches, where goals may only result from play.</summary>
    public void SetGoalCount(int side, int count)
    {
        if (teams[side].Match is MatchSimulation { Options.IsChampionShip: true })
            MatchDebugLog.LogError($"id = {side} amount = {count}");
        goals[side] = count;
    }

    public void AddGoalCount(int side)
    {
        goals[side]++;
        teams[Other(side)].AddLoseGoal();
    }

    public void AddAssists(int side, MatchPlayer? player)
    {
        assists[side]++;
        player?.CreditAssist();
    }

    public void AddPass(int side) => passes[side]++;
    public int GetPass(int side) => passes[side];
    public void AddPassSuccess(int side) => passSuccesses[side]++;
    public int GetPassSuccess(int side) => passSuccesses[side];

    public void AddPassFails(int side, PlayerData playerData)
    {
        passFails[side]++;
        playerData.AddPassFails();
    }

    public void AddSteals(int side, MatchPlayer player)
    {
        steals[side]++;
        player.CreditSteal();
    }

    public int GetSteals(int side) => steals[side];
    public void AddShot(int side) => shots[side]++;
    public int GetShots(int side) => shots[side];
    public void AddShotForGoal(int side, int count = 1) => shotsForGoal[side] += count;
    public int GetShotForGoal(int side) => shotsForGoal[side];
    public void AddFoul(int side) => fouls[side]++;
    public int GetFoul(int side) => fouls[side];

    /// <summary>Counts an offside, which also counts as a foul.</summary>
    public void AddOffSide(int side)
    {
        offsides[side]++;
        AddFoul(side);
    }

    public int GetOffSide(int side) => offsides[side];
    public void AddCorners(int side) => corners[side]++;
    public int GetCorners(int side) => corners[side];
    public void AddFreekicks(int side) => freekicks[side]++;
    public int GetFreekicks(int side) => freekicks[side];

    /// <summary>Credits a player with the last free kick or corner of his team.</summary>
    public void AddFreeKickOrCorner(int side, PlayerData playerData) =>
        teams[side].AddFreeKickOrCorner(playerData, freekicks[side], corners[side]);

    public int GetAttackRounds(int side) => attackRounds[side];
    public ulong GetPossessionTime_ms(int side) => possessionTimeMs[side];
    public void AddPossessionTime_ms(int side, ulong ms) => possessionTimeMs[side] += ms;
    public int GetRoundPossessionTime_ms(int side) => roundPossessionTimeMs[side];
    public int GetRoundTouchPossessionTime_ms(int side) => roundTouchPossessionTimeMs[side];

    /// <summary>Possession since the last restart, from 0 (team 0 has had the ball for a minute longer) to 1 (team 1 has); 0.5 is
    /// even.</summary>
    public SFix GetPossessionFactor_60seconds() => possessionFactor / 120 + SFix.kHalf;

    public int GetTeamPossessionPercent(int side)
    {
        ulong sum = possessionTimeMs[0] + possessionTimeMs[1];
        return sum == 0 ? 0 : (int)(possessionTimeMs[side] * 100 / sum);
    }

    /// <summary>Records whether the team's latest shot is on target. Only the first call for each shot has an effect. Returns
    /// whether it has counted the shot as on target.</summary>
    public bool ShotForGoalJudge(int side, bool onTarget)
    {
        if (judgedShots[side] >= shots[side]) return false;
        if (onTarget) AddShotForGoal(side);
        shots.CopyTo(judgedShots, 0);
        return onTarget;
    }

    /// <summary>Counts a shot that has gone in as one on target, whatever it touched on its way.</summary>
    public void CountScoredShot(int side)
    {
        if (!ShotForGoalJudge(side, true)) AddShotForGoal(side);
    }

    /// <summary>Counts one step of possession for a team. Call once per step while the clock is running.</summary>
    public void AddPossessionTime_10ms(int side, MatchSimulation match)
    {
        int other = Other(side);
        possessionTimeMs[side] += GameDefines.kLogicFrameTime;
        possessionFactor = SFix.Clamp(side == 1 ? possessionFactor + kStepSeconds : possessionFactor - kStepSeconds,
            -kMaxPossessionFactor, kMaxPossessionFactor);

        if (possessionTimeMs[other] - attackRoundMarkMs[other] >= kAttackRoundMs) attackRounds[other]++;
        attackRoundMarkMs[other] = possessionTimeMs[other];

        if (roundPossessionTimeMs[other] > 0)
        {
            Array.Clear(roundPossessionTimeMs);
            Array.Clear(roundTouchPossessionTimeMs);
        }
        CountRound(roundPossessionTimeMs, side);
        if (match.GetPossessionTeamIndex() == side) CountRound(roundTouchPossessionTimeMs, side);
    }

    static void CountRound(int[] times, int side)
    {
        if (times[side] >= kMaxRoundMs) return;
        times[side] += GameDefines.kLogicFrameTime;
        times[Other(side)] -= GameDefines.kLogicFrameTime;
    }

    /// <summary>Credits the passer when his pass has found a teammate. Call once per step.</summary>
    public void Process(MatchSimulation match)
    {
        MatchPlayer? holder = match.GetPossessionPlayer();
        MatchPlayer? passer = match.Possession.GetPreviousOwner();
        if (holder == null || passer == null || holder == passer) return;
        int side = passer.GetTeamIndex();
        if (holder.GetTeamIndex() != side || !passer.GetPlaybackActionKind().IsPass()) return;
        PlayerData data = passer.GetPlayerData();
        if (data.PassSuccess >= data.Passs) return;
        AddPassSuccess(side);
        passer.CreditPassSuccess();
    }

    static int Other(int side) => Math.Abs(side - 1);
}
