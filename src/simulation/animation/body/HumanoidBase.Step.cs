namespace Simulation;

public partial class HumanoidBase
{
    [Scratch] protected readonly PlayerCommandList commands = new();

    static readonly SFix exertionDecay = new(2, 1000);

    /// <summary>Advances the body by one step of 10 ms. Both parameters are ignored.</summary>
    public virtual void Process(int phase, int index)
    {
        const int interruptCooldownSteps = 32, idleCheckInterval = 25;
        FadeImpulse(49);
        FadeExertion();
        UpdateMotionFromClip(false);
        motion.pushVelocity = default;
        currentAnim.frame++;
        currentAnim.time = currentAnim.frame * GameDefines.kAnimIntervalMS;
        if (currentAnim.frame >= currentAnim.anim.EffectiveFrameCount && interruption == InterruptionReason.None)
            interruption = InterruptionReason.Switch;
        // Idle clips are long: check from time to time whether the player should move.
        else if (interruption == InterruptionReason.None && motion.gait == Gait.Idle
            && currentAnim.actionType == PlayerActionType.Movement && currentAnim.frame % idleCheckInterval == 0)
            interruption = InterruptionReason.Interruption;
        if (interruption != InterruptionReason.None) SelectNextClip(interruptCooldownSteps);
        interruptCooldown = SFixMath.ClampInt(interruptCooldown - 1, 0, 10000);
        interruption = InterruptionReason.None;
        if (clipStartPosition.z != 0) MatchDebugLog.LogTrace("body above the ground: {0}", clipStartPosition.z);
        BlendHeadingOffset();
        WriteAnimPlayback();
        AfterProcess();
    }

    /// <summary>Called at the end of each step.</summary>
    protected virtual void AfterProcess() { }

    protected void FadeImpulse(long restThreshold)
    {
        if (impulse == default) return;
        impulse = impulse * 9499 / 10000;
        if (impulse.Magnitude() <= restThreshold) impulse = default;
    }

    protected void FadeExertion() => exertion = SFix.Clamp(exertion - exertionDecay, SFix.kZero, SFix.kOne);

    void SelectNextClip(int interruptCooldownSteps)
    {
        FillCommands();
        foreach (var command in commands.commands)
        {
            if (command.isFree) continue;
            SelectionHeading = motion.heading;
            if (!SelectAnim(command, interruption, false)) continue;
            SetClipStart(interruptCooldownSteps);
            return;
        }
        if (interruption != InterruptionReason.Interruption) LogRefusedCommands();
    }

    /// <summary>Records where the new clip starts and where it leads.</summary>
    protected void SetClipStart(int interruptCooldownSteps)
    {
        clipStartPosition = motion.position;
        clipStartHeading = SelectionHeading;
        CalculatePredictedSituation(out predictedPosition, out predictedHeading);
        exertion = SFix.Max(exertion, currentAnim.anim.Info.difficulty);
        if (interruption == InterruptionReason.Interruption && previousActionType == currentAnim.actionType)
            interruptCooldown = interruptCooldownSteps;
    }

    /// <summary>Plays a pending trip, otherwise asks the player's controller what to do.</summary>
    protected void FillCommands()
    {
        commands.ReleaseAll();
        if (interruption == InterruptionReason.Trip && tripType != 0)
        {
            AddTripCommands(commands, tripType);
            tripType = 0;
            FillContinueMovementCommand(commands.AcquireCommand(), motion.speed);
        }
        else
        {
            player.PassCommandsToController(commands);
        }
    }

    protected void LogRefusedCommands()
    {
        MatchDebugLog.Log("body: no clip fits any request");
        MatchDebugLog.Log("body: current action: {0}", currentAnim.actionType);
        MatchDebugLog.Log("body: current clip: {0}", currentAnim.anim.GetName());
        foreach (var command in commands.commands)
        {
            if (command.isFree) continue;
            MatchDebugLog.Log("body: requested action: {0}", command.actionType);
            MatchDebugLog.Log("body: requested speed: {0}", command.desiredVelocity);
            MatchDebugLog.Log("body: requested direction: {0}", command.desiredDirection);
        }
    }

    /// <summary>Blends from the heading correction at the start of the clip to the one at its end, which is reached on the last
    /// frame.</summary>
    void BlendHeadingOffset()
    {
        SFix progress = SFix.FromInt(currentAnim.frame + 1) / SFix.FromInt(currentAnim.anim.GetFrameCount());
        currentAnim.headingOffset = currentAnim.headingOffsets.first * (SFix.kOne - progress)
            + currentAnim.headingOffsets.second * progress;
    }

    void WriteAnimPlayback()
    {
        WriteClipPlayback();
        int index = currentAnim.frame - currentAnim.startFrame;
        var position = clipStartPosition + currentAnim.contactCorrection + currentAnim.placementCorrection
            + currentAnim.driftCorrection;
        animPlayback.hasPosition = index < currentAnim.positions.Count;
        if (!animPlayback.hasPosition) MatchDebugLog.Log("current animation positions < current animation frame num");
        animPlayback.position = animPlayback.hasPosition ? position + currentAnim.positions[index] : position;
        animPlayback.heading = animPlayback.hasPosition ? clipStartHeading + currentAnim.headingOffset : clipStartHeading;
    }

    /// <summary>Rewritten in every step, so that the view never shows a clip from a step that has been undone.</summary>
    protected void WriteClipPlayback()
    {
        animPlayback.anim = currentAnim.anim;
        animPlayback.clipStart = currentAnim.startClock;
        animPlayback.startFrame = currentAnim.startFrame;
        animPlayback.time = (float)currentAnim.time;
        animPlayback.rate = (float)currentAnim.rate;
        animPlayback.isNewClip = currentAnim.startReason != InterruptionReason.None;
        animPlayback.blendWeight = GetBlendWeight();
    }

    /// <summary>How strongly the view blends from the old pose into a new clip, from 0 to 1.</summary>
    protected virtual SFix GetBlendWeight() => currentAnim.startReason switch
    {
        InterruptionReason.None => SFix.kZero,
        InterruptionReason.Switch => SFix.kDotSix,
        _ => SFix.kOne,
    };

    /// <summary>`direction` has length 10000. `tripType`: 1 is a stumble, 2 and 3 are falls.</summary>
    public void RequestTrip(FixVector3 direction, int tripType)
    {
        if (match.GetHolder() == player || currentAnim.HasSpecialState() || interruption != InterruptionReason.None
            || currentAnim.actionType == PlayerActionType.Sliding)
            return;
        // A stumble may turn into a fall; nothing else can follow a trip.
        if (currentAnim.actionType == PlayerActionType.Trip && (tripType < 2 || currentAnim.anim.Info.tripType != 1)) return;
        interruption = InterruptionReason.Trip;
        this.tripType = tripType;
        tripDirection = direction;
    }

    /// <summary>Adds the trip, then alternatives in case no clip fits.</summary>
    void AddTripCommands(PlayerCommandList list, int tripType)
    {
        FillTripCommand(list.AcquireCommand(), tripDirection, tripType);
        if (tripType == 1) return;
        FillTripCommand(list.AcquireCommand(), tripDirection, tripType == 3 ? 2 : 3);
        FillTripCommand(list.AcquireCommand(), tripDirection, 1);
    }

    void FillTripCommand(PlayerCommand command, FixVector3 direction, int tripType)
    {
        command.actionType = PlayerActionType.Trip;
        command.hasDesiredDirection = false;
        command.hasBumpDirection = true;
        command.bumpDirection = direction.ToSVector3();
        command.hasTripType = true;
        command.tripType = tripType;
        command.desiredVelocity = motion.speed;
        command.isFree = false;
    }

    void FillContinueMovementCommand(PlayerCommand command, SFix speed)
    {
        command.actionType = PlayerActionType.Movement;
        command.hasDesiredDirection = true;
        command.hasDesiredLookAt = true;
        command.desiredVelocity = speed;
        command.desiredDirection = motion.direction;
        command.desiredLookAt = motion.position + motion.direction * 10;
        command.isFree = false;
    }
}
