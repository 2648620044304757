namespace Simulation;

/// <summary>How soon a player can play the ball. Computed anew in every step.
/// Times in ms. Distances: 10000 = 1 m, speeds per second.</summary>
public sealed class BallReach
{
    const uint kFarAway = 1000;
    /// <summary>Length of the ball's predicted path, in ms.</summary>
    const int kHorizon = 3000;

    [Scratch] readonly MatchPlayer player;
    [Scratch] readonly MatchSimulation match;
    ulong lastCanPlayTime;

    internal BallReach(MatchPlayer player)
    {
        this.player = player;
        match = player.GetMatch();
    }

    public bool CanPlayBall { get; private set; }
    /// <summary>Whether the player can play the ball and gets there before all opponents.</summary>
    internal bool ReachesBeforeOpponents { get; private set; }
    /// <summary>Whether the player can play the ball and no opponent can.</summary>
    internal bool IsFirstToBall { get; private set; }

    int timeAtBallMs;
    uint reachTimeMs = kFarAway, previousReachTimeMs = kFarAway, earliestReachMs = kFarAway, interceptTimeMs = kFarAway;

    /// <summary>Time for which the player has been able to play the ball, in ms.</summary>
    internal int GetFlagHeldTime() => timeAtBallMs;

    /// <summary>Time until the player meets the ball, in ms.</summary>
    public uint GetReachTime() => reachTimeMs;
    internal uint GetPreviousReachTime() => previousReachTimeMs;
    /// <summary>Time until the first point at which the player could touch the ball at full stretch, in ms.</summary>
    internal uint GetEarliestReachTime() => earliestReachMs;
    /// <summary>Time until the player has reached the place where he meets the ball, in ms.</summary>
    internal uint GetInterceptTime() => interceptTimeMs;

    /// <summary>Makes the player count as at least `ms` away from the ball. The minimum counts down to 0.</summary>
    internal void SetCountdownMs(int ms) => countdownMs = ms;
    int countdownMs;
    internal int GetClampedReachTime() => (int)SFixMath.ClampLong(countdownMs, reachTimeMs, 1000000);

    /// <summary>Whether the opponents get to the ball before the player (with `checkTeam`), or he would have to wait too long for
    /// it.</summary>
    internal bool IsReachTooSlow(bool checkTeam)
    {
        if (checkTeam && player.GetTeam().GetRawControlRatio() < SFix.kOne) return true;
        return (SFix)earliestReachMs * new SFix(17, 10) + 800 < (SFix)reachTimeMs;
    }

    /// <summary>Whether the player has to head the ball when he meets it. Only true for the controlled player.</summary>
    internal bool IsBallHighAtReach()
    {
        const int foreheadOffset = 20;
        return match.GetBall().PredictL((int)reachTimeMs).z > (long)((player.GetPlayerData().Height - foreheadOffset) * 100)
            && player.GetTeam().GetControlledPlayer() == player;
    }

    public void Reset()
    {
        CanPlayBall = ReachesBeforeOpponents = IsFirstToBall = false;
        timeAtBallMs = countdownMs = 0;
        lastCanPlayTime = 0;
        reachTimeMs = earliestReachMs = previousReachTimeMs = interceptTimeMs = kFarAway;
    }

    internal void StepCountdown() => countdownMs = Math.Max(countdownMs - GameDefines.kLogicFrameTime, 0);

    internal void CountTimeAtBall()
    {
        const uint forgetAfter = 500;
        ulong now = match.GetMatchTimeMs();
        if (CanPlayBall)
        {
            timeAtBallMs += GameDefines.kLogicFrameTime;
            lastCanPlayTime = now;
        }
        else if (lastCanPlayTime + forgetAfter < now)
        {
            timeAtBallMs = 0;
        }
    }

    /// <summary>Computes when the player reaches the ball, at the first point of its path where he is in time.</summary>
    public void Update()
    {
        previousReachTimeMs = reachTimeMs;
        var ball = match.GetBall();
        var position = player.GetPosition();
        var velocity = player.GetVelocity();
        long topSpeed = player.GetTopSpeedL();

        // A player who is too late for the whole path runs to its end, on average at three quarters of his top speed.
        long distance = FixVector3.Distance(ball.PredictL(kHorizon - 10).FlattenZ(), position + velocity / 5);
        SetTimes((uint)Math.Max(kHorizon, SFixMath.Div(distance * 1000, 3 * topSpeed / 4)));
        Runner runner = new(position, velocity, topSpeed);
        int outOfReachMs = ball.GetOutOfReachMs(runner);
        if (outOfReachMs < kHorizon) ProbeBallPath(ball, runner, outOfReachMs);

        if (player.IsPlannedTouchAhead())
            SetTimes((uint)Math.Min(reachTimeMs, player.GetPlayback().clockMark - match.GetMatchTimeMs()));
        const int atHisFoot = (int)GameDefines.kDefaultTouchOffsetMS;
        if (reachTimeMs < atHisFoot)
        {
            distance = FixVector3.Distance(ball.PredictL(atHisFoot).FlattenZ(), position + velocity * atHisFoot / 1000);
            SetTimes((uint)(long)(SFixMath.InverseLerpLong(distance, 0, 6000) * atHisFoot));
        }
        UpdateBallReachFlags();
    }

    void SetTimes(uint time) => reachTimeMs = earliestReachMs = interceptTimeMs = time;

    /// <summary>Searches the ball's path in large steps until the first point that the player can reach, then in steps of 10 ms
    /// from the last one that he cannot.</summary>
    void ProbeBallPath(Ball ball, in Runner runner, int outOfReachMs)
    {
        long headHeight = (player.GetPlayerData().Height / 100).FromMetres();
        bool isControlled = player.GetTeam().GetControlledPlayer() == player;
        int time = GetFirstProbe();
        int lastMissed = 0;
        bool found = false;
        while (time < kHorizon)
        {
            var point = ball.PredictL(time);
            bool misses = time < outOfReachMs || point.z >= headHeight
                || runner.IsCertainlyLate(point, isControlled, time, touchCounts: time < earliestReachMs);
            if (!misses)
            {
                var times = runner.GetReachTimes(point.FlattenZ(), isControlled, time);
                if (times.contact <= time && time < earliestReachMs) earliestReachMs = (uint)time;
                misses = times.arrival > time;
                if (!misses && found)
                {
                    reachTimeMs = (uint)time;
                    interceptTimeMs = (uint)times.arrival;
                    ApplySlowTeamPenalty();
                    return;
                }
            }
            if (misses) lastMissed = time;
            else found = true;
            time = found ? lastMissed + 10 : time + GetProbeStep(FixVector3.Distance(point.FlattenZ(), runner.start));
        }
    }

    /// <summary>Returns the step for the search: 10 ms for each half metre between player and ball.</summary>
    static int GetProbeStep(long distance) => (int)SFixMath.ClampLong((distance + 2250) / 5000, 1, 50) * 10;

    int GetFirstProbe()
    {
        if (player.GetPlaybackActionKind() is PlayerActionType.ShortPass or PlayerActionType.ThroughPass
            or PlayerActionType.HighPass or PlayerActionType.CrossPass or PlayerActionType.Shot && !player.IsPlannedTouchAhead())
            return 300;
        var carrier = match.GetPossessionTeamLeadPlayer();
        if (carrier != null && carrier.GetTeam() != player.GetTeam() && !player.GetTeam().IsUserTeam())
            return (int)(SFix.Clamp(SFix.kOne - match.Difficulty.GetAiLevel(), default, SFix.kOne) * 500 + 200);
        return 0;
    }

    /// <summary>Adds a delay for attacking players whose team is losing the contest for the ball.</summary>
    void ApplySlowTeamPenalty()
    {
        const uint penaltyMs = 600;
        var team = player.GetTeam();
        if (team.CanPlayBall() || team.GetSmoothedControlRatio() >= SFix.kDotSix) return;
        if (player.GetFormationEntry().role is < PlayerRole.GK or > PlayerRole.DM) reachTimeMs += penaltyMs;
    }

    void UpdateBallReachFlags()
    {
        var opponents = player.GetTeam().GetOpponent();
        bool kickedOff = player.GetPlaybackActionKind().IsKick() && !player.IsPlannedTouchAhead();
        CanPlayBall = !kickedOff && DribbleEvaluator.IsBallWithinTouch(match.GetBall(), player);
        ReachesBeforeOpponents = CanPlayBall && opponents.GetMinReachTime() > (int)reachTimeMs;
        IsFirstToBall = CanPlayBall && !opponents.CanPlayBall();

        var holder = match.GetHolder();
        if (holder == null) return;
        CanPlayBall = ReachesBeforeOpponents = IsFirstToBall = holder == player;
        if (holder != player) return;
        reachTimeMs = earliestReachMs = 1;
        countdownMs = 1;
    }
}
