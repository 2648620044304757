/*
 * Answers geometric questions for the controllers through static methods: where a kick goes, who
 * stands where, and who reaches the ball when. The match, team or player comes in with each call;
 * results go back as return values, through out and ref parameters, or in a list that the caller
 * passes in. CutTowardsGoal, for one, asks here whether its owner is the man to step in. Distances
 * of type long count ten-thousandths of a metre: SumInfluenceVectors divides one by 10000 before
 * it compares it with a radius in metres.
 */
namespace Simulation;

/// How long a runner needs to a point: until he touches the ball there, and until he has arrived.
public readonly record struct ReachTimes(int contact, int arrival);

/// The geometry that everybody asks about: who is near, who is free, where a pass should go, when a run meets the ball.
/// Answers depend on the arguments and the match alone. Working lists are the match's.
public static partial class DribbleEvaluator
{
    // Passes
    public static FixVector3 EvaluatePassTarget(MatchPlayer passer, SpecialMoveCommand command, PlayerActionType action,
        PlayerPairMotion motion, MatchPlayer? forcedReceiver, bool aimOnly) => Missing.Value<FixVector3>();
    public static SFix EvaluatePassLane(MatchPlayer passer, FixVector3 receiverPoint, FixVector3 target, PlayerActionType action,
        List<PlayerImageSummary> opponents, SFix margin) => Missing.Value<SFix>();
    /// <summary>
    /// The size of the pitch is an option of the match (IssueMovement reads PitchWidth from there),
    /// so a point can be judged only together with its match.
    /// </summary>
    public static bool IsOutsidePitch(MatchSimulation match, FixVector3 point) => Missing.Value<bool>();
    /// <summary>
    /// Both out values get their defaults first, because C# requires them to be assigned before a
    /// normal return.
    /// </summary>
    public static void ComputeKick(PlayerActionType action, SpecialMoveCommand command, FixVector3 pass,
        out FixVector3 kickDirection, out SFix kickPower) { kickDirection = default; kickPower = default; Missing.Body(); }
    public static FixVector3 ComputeShotDirection(MatchPlayer player, PlayerCommand command) => Missing.Value<FixVector3>();

    // Running with the ball
    public static void EvaluateDribble(MatchSimulation match, int playerId, MatchThreadedEvaluator evaluator,
        ref FixVector3 direction, ref long speed, TeamExtraData tactics) => Missing.Body();

    // Who stands where
    public static void CollectNearestTeamPlayers(MatchTeam team, FixVector3 point, bool skipControlled, List<MatchPlayer> list,
        int count, long range, PlayerRole skipRole) => Missing.Body();
    /// <summary>
    /// The result can be null. CutTowardsGoal compares it with its owner and gives up unless they
    /// are the same, so a null keeps him out and one man at most steps in.
    /// </summary>
    public static MatchPlayer? FindNearestTeamPlayer(MatchTeam team, FixVector3 point, bool skipControlled, MatchPlayer? excluded) =>
        Missing.Value<MatchPlayer?>();
    public static void CollectTeamPlayersInRange(List<MatchPlayer> list, MatchTeam team, FixVector3 point, long range) => Missing.Body();
    public static void CollectPlayersClosestToLineX(MatchTeam team, long lineX, bool skipControlled, List<MatchPlayer> list, int count) =>
        Missing.Body();
    public static MatchPlayer? FindLastGoalSideDefender(MatchTeam team, Ball ball) => Missing.Value<MatchPlayer?>();
    /// <summary>
    /// The side is given by its index here, not as a MatchTeam as in the methods above.
    /// </summary>
    public static long ComputeOffsideLineX(MatchSimulation match, MatchThreadedEvaluator evaluator, int team, int lookAheadMs) =>
        Missing.Value<long>();
    public static int UpdateCrossZone(MatchTeam team) => Missing.Value<int>();
    public static bool PathCrossesGoalMouth(MatchSimulation match, FixVector3 a, FixVector3 b, int side) => Missing.Value<bool>();
    /// <summary>
    /// Radius and time are SFix, while CollectTeamPlayersInRange takes its range as a long. Whole
    /// numbers turn into SFix without a cast, so the compiler does not notice a value in the wrong
    /// unit.
    /// </summary>
    public static SFix ComputeOpenness(MatchSimulation match, MatchThreadedEvaluator evaluator, int team, FixVector3 point, SFix radius,
        SFix time, bool includeKeeper) => Missing.Value<SFix>();
    public static bool IsBallWithinTouch(Ball ball, MatchPlayer player) => Missing.Value<bool>();
    public static MatchPlayer? ChooseSupportPlayer(MatchSimulation match, MatchTeam team, bool skipControlled) =>
        Missing.Value<MatchPlayer?>();
    /// <summary>
    /// The four limits and ballX are five longs in a row: swapped arguments still compile.
    /// </summary>
    public static FixVector3 ComputeZoneTargetPosition(MatchSimulation match, MatchPlayer player, long xMin, long xMax, long yMin, long yMax,
        long ballX, SFix xPull, long ballY, SFix yPull, FixVector3 reference, SFix referenceWeight, SFix endPush, SFix endWeight,
        bool useAssignedEntry) => Missing.Value<FixVector3>();

    // Races for the ball
    public static ReachTimes EstimateInterceptTime(FixVector3 start, FixVector3 velocity, FixVector3 target, long topSpeed, bool wide,
        int limit) => Missing.Value<ReachTimes>();
    public static FixVector3 FitPassSpeedToReceiver(FixVector3 ballVelocity, FixVector3 target, MatchPlayer passer, MatchPlayer receiver) =>
        Missing.Value<FixVector3>();
    public static uint PlanBallInterception(MatchSimulation match, MatchThreadedEvaluator evaluator, MatchPlayer player,
        FixVector3 requestedDirection, SFix aimScale, out FixVector3 runDirection, out SFix runSpeed, out FixVector3 runTarget,
        SFix aimWeight) { runDirection = runTarget = default; runSpeed = default; return Missing.Value<uint>(); }
    public static uint EstimateRunToPrediction(MatchThreadedEvaluator evaluator, MatchPlayer player, SFix speedHint,
        out FixVector3 runDirection, out SFix runSpeed, out FixVector3 runTarget)
        { runDirection = runTarget = default; runSpeed = default; return Missing.Value<uint>(); }
}
