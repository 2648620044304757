namespace Simulation;

// How soon he can play the ball. Distances: 10000 = 1 m, speeds per second.
public sealed partial class MatchPlayer
{
    const uint kFarAway = 1000;
    /// The ball's path is known for so many ms.
    const int kHorizon = 3000;

    bool canPlayBall;
    bool reachesBeforeOpponents;
    bool isFirstToBall;
    int canPlayHeldMs;
    ulong lastCanPlayTime;
    uint reachTimeMs = kFarAway;
    uint earliestReachMs = kFarAway;
    uint previousReachTimeMs = kFarAway;
    uint interceptTimeMs = kFarAway;
    bool bodyTouchedBall;

    public bool CanPlayBall() => canPlayBall;
    public bool ReachesBeforeOpponents() => reachesBeforeOpponents;
    /// He can play the ball and no opponent can.
    public bool IsFirstToBall() => isFirstToBall;
    /// For how many ms he has been able to play the ball.
    public int GetFlagHeldTime() => canPlayHeldMs;
    public uint GetReachTime() => reachTimeMs;
    public uint GetEarliestReachTime() => earliestReachMs;
    public uint GetPreviousReachTime() => previousReachTimeMs;
    public uint GetInterceptTime() => interceptTimeMs;
    public int GetClampedReachTime() => (int)SFixMath.ClampLong(holdOffMs, reachTimeMs, 1000000);
    public bool IsBodyTouchingBall() => bodyTouchedBall;
    public void MarkBodyTouchedBall() => bodyTouchedBall = true;
    public void ClearBodyTouchedBall() => bodyTouchedBall = false;

    /// His clip touches the ball at some frame, past or to come.
    public bool HasPlannedTouch() => GetPlayback().contactFrame != -1;
    public bool IsPlannedTouchAhead() => HasPlannedTouch() && GetPlayback().clockMark > match.GetMatchTimeMs();

    /// Others get to the ball before him, or he would have to wait for it too long.
    public bool IsReachTooSlow(bool checkTeam)
    {
        if (checkTeam && team.GetRawControlRatio() < SFix.kOne) return true;
        return (SFix)earliestReachMs * new SFix(17, 10) + 800 < (SFix)reachTimeMs;
    }

    /// The ball that he will meet needs his head.
    public bool IsBallHighAtReach()
    {
        const int underTheCrown = 20;
        return match.GetBall().PredictL((int)reachTimeMs).z > (long)((playerData.Height - underTheCrown) * 100)
            && team.GetControlledPlayer() == this;
    }

    void ResetReach()
    {
        canPlayBall = reachesBeforeOpponents = isFirstToBall = bodyTouchedBall = false;
        canPlayHeldMs = 0;
        reachTimeMs = earliestReachMs = previousReachTimeMs = interceptTimeMs = kFarAway;
    }

    void SetReachTimes(uint time) => reachTimeMs = earliestReachMs = interceptTimeMs = time;

    /// Walks along the ball's path until he can be there in time.
    public void UpdateReachTime(bool doUpdate)
    {
        if (!doUpdate) return;
        previousReachTimeMs = reachTimeMs;
        var ball = match.GetBall();
        var position = body.GetPosition();
        var velocity = GetVelocity();
        long topSpeed = GetTopSpeedL();

        long distance = FixVector3.Distance(ball.PredictL(kHorizon - 10).FlattenZ(), position + velocity / 5);
        SetReachTimes((uint)Math.Max(kHorizon, SFixMath.Div(distance * 1000, 3 * topSpeed / 4)));
        Runner runner = new(position, velocity, topSpeed);
        if (!ball.IsPathOutOfReach(runner)) ProbeBallPath(ball, runner);

        if (IsPlannedTouchAhead())
            SetReachTimes((uint)Math.Min(reachTimeMs, GetPlayback().clockMark - match.GetMatchTimeMs()));
        if (reachTimeMs < 80)
        {
            distance = FixVector3.Distance(ball.PredictL(80).FlattenZ(), position + velocity * 80 / 1000);
            SetReachTimes((uint)(long)(SFixMath.InverseLerpLong(distance, 0, 6000) * 80));
        }
        UpdateBallReachFlags();
    }

    /// Big steps until the first point that he can play, then 10 ms at a time from the last one that he could not.
    void ProbeBallPath(Ball ball, in Runner runner)
    {
        long headHeight = (long)(playerData.Height / 100 * 10000);
        bool isControlled = team.GetControlledPlayer() == this;
        int time = GetFirstProbe();
        int lastMissed = 0;
        bool found = false;
        while (time < kHorizon)
        {
            var point = ball.PredictL(time);
            if (point.z >= headHeight || IsOutOfReach(point, time, runner))
            {
                lastMissed = time;
            }
            else
            {
                var times = DribbleEvaluator.EstimateInterceptTime(runner, point.FlattenZ(), isControlled, time);
                if (times.contact <= time && time < earliestReachMs) earliestReachMs = (uint)time;
                if (times.arrival > time)
                {
                    lastMissed = time;
                }
                else if (found)
                {
                    reachTimeMs = (uint)time;
                    interceptTimeMs = (uint)times.arrival;
                    ApplySlowTeamPenalty();
                    return;
                }
                else
                {
                    found = true;
                }
            }
            time = lastMissed + (found ? 10 : GetProbeStep(FixVector3.Distance(ball.PredictL(lastMissed).FlattenZ(), runner.start)));
        }
    }

    static bool IsOutOfReach(in FixVector3 point, int time, in Runner runner)
    {
        long x = point.x - runner.start.x, y = point.y - runner.start.y, farthest = runner.FarthestIn(time);
        return x * x + y * y > farthest * farthest;
    }

    /// 20 ms for each metre to the ball.
    static int GetProbeStep(long distance)
    {
        SFix step = SFix.Round(SFix.FromInt(distance + 2000) / 500);
        return (int)SFix.Clamp(step, 10, 500) / 10 * 10;
    }

    int GetFirstProbe()
    {
        if (GetPlaybackActionKind() is PlayerActionType.ShortPass or PlayerActionType.ThroughPass or PlayerActionType.HighPass
                or PlayerActionType.CrossPass or PlayerActionType.Shot && !IsPlannedTouchAhead())
            return 300;
        var carrier = match.GetPossessionTeamLeadPlayer();
        if (carrier != null && carrier.GetTeam() != team && !team.IsUserTeam())
            return (int)(SFix.Clamp(SFix.kOne - match.GetPracticeAILevel(), default, SFix.kOne) * 500 + 200);
        return 0;
    }

    /// Attackers of a side that is losing the fight for the ball hang back.
    void ApplySlowTeamPenalty()
    {
        if (team.CanPlayBall() || team.GetSmoothedControlRatio() >= SFix.kDotSix) return;
        if (GetFormationEntry().role is < PlayerRole.GK or > PlayerRole.DM) reachTimeMs += 600;
    }

    void UpdateBallReachFlags()
    {
        var opponent = team.GetOpponent();
        bool kickedOff = GetPlaybackActionKind() is PlayerActionType.ShortPass or PlayerActionType.ThroughPass
            or PlayerActionType.ChipPass or PlayerActionType.HighPass or PlayerActionType.CrossPass or PlayerActionType.Shot
            or PlayerActionType.ChipShot && !IsPlannedTouchAhead();
        canPlayBall = !kickedOff && DribbleEvaluator.IsBallWithinTouch(match.GetBall(), this);
        reachesBeforeOpponents = canPlayBall && opponent.GetMinReachTime() > (int)reachTimeMs;
        isFirstToBall = canPlayBall && !opponent.CanPlayBall();

        var holder = match.GetHolder();
        if (holder == null) return;
        canPlayBall = reachesBeforeOpponents = isFirstToBall = holder == this;
        if (holder != this) return;
        reachTimeMs = earliestReachMs = 1;
        holdOffMs = 1;
    }
}
