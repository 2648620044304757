namespace Simulation;

/// <summary>Moves the officials. The referee follows play without getting in the way; a linesman stays level with the offside
/// line.</summary>
public sealed class MatchOfficialController : PlayerControllerBase
{
    const int kLookAheadMs = 60;
    /// <summary>Within this distance of his target a linesman sidesteps and watches play; further away he runs. 10000 = 1
    /// m.</summary>
    const long kSideStep = 15000;
    /// <summary>Clips for showing a card and raising the flag.</summary>
    public const int kCardClip = 3;
    const int kFlagClip = 4;
    /// <summary>Distance of the linesmen from the touch line, 10000 = 1 m.</summary>
    const long kLinesmanOffset = 8000;
    const long kTakerClearance = 40000;

    [Scratch] readonly List<MatchPlayer> players = new(22);
    [Scratch] readonly List<InfluenceSource> sources = new(24);

    public MatchOfficialController(MatchSimulation match) : base(match) { }

    internal MatchOfficial? GetOfficial() => owner as MatchOfficial;

    public override void Step(PlayerCommandList commands)
    {
        if (GetOfficial() is not { } official) return;
        if (official.officialType == OfficialType.e_OfficialType_Linesman) StepLinesman(official, commands);
        else StepReferee(official, commands);
    }

    public override void Reset() { }
    public override void ProcessInput() { }
    public override SFix GetMoveSpeed() => owner!.GetMoveStateVelocity();
    public override int GetReactionDelay() => kLookAheadMs;

    /// <summary>Returns the team whose last defenders this linesman stays level with.</summary>
    internal int GetWatchedSide() => owner!.GetPosition().y >= 0 ? 0 : 1;

    /// <summary>Returns where this linesman should be: beside his touch line, level with the offside line as it will be in half a
    /// second.</summary>
    internal FixVector3 GetLinesmanPosition()
    {
        const int ahead = 500;
        int side = GetWatchedSide();
        long x = DribbleEvaluator.ComputeOffsideLineX(match, match.Perception.GetEvaluatorAtTime(0), side, ahead);
        long y = match.Defines.pitchHalfHL + kLinesmanOffset;
        // Leave room for a throw-in or corner on his side.
        RestartState restart = match.GetReferee().GetRestartState();
        if (restart is { active: true, kind: SetPieceType.ThrowIn or SetPieceType.Corner }
            && restart.position.y >= 0 == (side == 0) && Math.Abs(x - restart.position.x) < kTakerClearance)
            x = restart.position.x - SFixMath.SignLong(restart.position.x) * kTakerClearance;
        return new(x, side == 0 ? y : -y, 0);
    }

    void StepLinesman(MatchOfficial official, PlayerCommandList commands)
    {
        if (match.GetOfficialsCrew().FlaggingLinesman == official)
        {
            StandAndSignal(official, commands, kFlagClip, official.GetPosition().WithY(0));
            return;
        }
        FixVector3 target = GetLinesmanPosition();
        long distance = FixVector3.Distance(target, official.GetPosition());
        long speed = AnimationLibrary.SnapSpeed(GameplayTuning.GetRunSpeed(distance));
        Move(official, commands, target, speed, distance < kSideStep ? target.WithY(0) : target);
    }

    void StepReferee(MatchOfficial official, PlayerCommandList commands)
    {
        if (match.GetReferee().BookedPlayer is { } booked)
        {
            StandAndSignal(official, commands, kCardClip, booked.GetPosition());
            return;
        }
        Ball ball = match.GetBall();
        sources.Clear();
        sources.Add(new InfluenceSource(ball.GetAveragePosition(2000).FlattenZ() * 6 / 10, InfluenceKind.Attract,
            InfluenceFalloff.Constant, SFix.kZero, SFix.kHalf, SFix.kZero));
        Avoid(ball.PredictL(200).FlattenZ());
        match.CollectPlayers(players);
        foreach (MatchPlayer player in players) Avoid(player.GetPosition() + player.GetVelocity() * 4 / 10);

        FixVector3 toTarget = DribbleEvaluator.SumInfluenceVectors(sources, official.GetPosition(), 100000);
        FixVector3 target = official.GetPosition() + toTarget;
        long speed = GameplayTuning.GetRunSpeed(toTarget.Magnitude()) / 2;
        Move(official, commands, target, AnimationLibrary.ClampSpeed(speed),
            ball.PredictL(kLookAheadMs).FlattenZ());
    }

    /// <summary>Stops, turns to `subject` and plays the clip.</summary>
    static void StandAndSignal(MatchOfficial official, PlayerCommandList commands, int clip, FixVector3 subject)
    {
        FixVector3 direction = subject - official.GetPosition();
        if (official.GetMoveState() == Gait.Idle && SFix.Abs(direction.AngleTo(official.GetStateVectorC())) < SFix.kPi / 5)
        {
            PlayerCommand signal = commands.AcquireCommand();
            signal.actionType = PlayerActionType.Special;
            signal.hasSpecialVar1 = true;
            signal.specialVar1 = clip;
            signal.isFree = false;
        }
        Move(official, commands, subject, 0, subject);
    }

    void Avoid(FixVector3 point) => sources.Add(new InfluenceSource(point, InfluenceKind.Repel, InfluenceFalloff.Variable,
        SFix.kZero, SFix.kHalf, SFix.FromInt(10)));

    static void Move(MatchOfficial official, PlayerCommandList commands, FixVector3 target, long speed, FixVector3 lookAt)
    {
        PlayerCommand command = commands.AcquireCommand();
        command.actionType = PlayerActionType.Movement;
        command.hasDesiredDirection = true;
        command.desiredDirection = (target - official.GetPosition()).NormalizedOr(official.GetFacing());
        command.desiredVelocity = speed.ToMetres();
        command.hasDesiredLookAt = true;
        command.desiredLookAt = lookAt;
        command.isFree = false;
    }
}
