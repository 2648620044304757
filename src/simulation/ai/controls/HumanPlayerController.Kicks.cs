using static Simulation.ButtonFunction;

namespace Simulation;

// Kicks. The longer the user holds the button, the higher the charge and the harder the kick.
public sealed partial class HumanPlayerController
{
    FixVector3 KickAim => kickAim == default ? moveDirection : kickAim;

    void IssueBallCommand(PlayerCommandList commands)
    {
        if (IsCharging()) return;
        SFix charge = GetChargeFraction();
        commandIssued = true;
        var command = BuildKick(commands, charge);
        if (command == null) return;
        command.holdTime = firstIssuePending ? 0 : command.holdTime + GameDefines.kLogicFrameTime;
        firstIssuePending = false;
    }

    /// <summary>Returns whether the user is still charging the kick. Charging ends when the button is released, when a skill
    /// changes the kick, or at full power.</summary>
    bool IsCharging()
    {
        if (!IsDown(userCommandButton) || SpecialKick != SpecialMoveCommand.None) return false;
        // Once the button was released, the kick is final, even if the user presses it again. Only at restarts does another press
        // charge the kick again, because the referee presses the button for a taker who waits too long.
        bool isStillHeld = userCommandReleaseMs == 0;
        if (!isStillHeld && !match.IsPlayStopped()) return false;
        // At corners, the short-pass button may be held for any length of time, unless the user has swiped up for a cross.
        bool hasLimit = userCommandButton != e_ButtonFunction_ShortPass || !IsStoppedFor(SetPieceType.Corner)
            || crossIntent == 1 || !highPassAllowed;
        return !hasLimit || chargeMs <= kHoldLimitMs;
    }

    /// <summary>Returns the charge as a fraction from 0 to 1. Corners charge more slowly and stay below two thirds.</summary>
    SFix GetChargeFraction()
    {
        const int deadTime = 60, cornerFullMs = 1540, playFullMs = 740;
        long step = SFix.kOneRaw / (IsStoppedFor(SetPieceType.Corner) ? cornerFullMs : playFullMs);
        return SFix.FromRaw(SFixMath.ClampLong((chargeMs - deadTime) * step, 0, SFix.kOneRaw));
    }

    PlayerCommand? BuildKick(PlayerCommandList commands, SFix charge)
    {
        var special = SpecialKick;
        bool swipedUp = userSwipeDirection == SwipeDirection.Up;
        if (IsStoppedFor(SetPieceType.KickOff) && IsTaker) return BuildKickOffPass(commands, charge);
        // In a shoot-out there is nobody to pass to, so every kick button takes the penalty.
        if (match.GetPeriod() == MatchPeriod.Penalties)
            return BuildShot(commands, charge, special.IsShot() ? special : SpecialMoveCommand.None);
        if (userCommandButton == e_ButtonFunction_ChipPass || userCommandButton == e_ButtonFunction_LongPass && swipedUp)
            return BuildChipPass(commands, charge);
        if (userCommandButton == e_ButtonFunction_LongPass && special == SpecialMoveCommand.None
            || special == SpecialMoveCommand.ThroughPass)
            return BuildThroughPass(commands, charge, special);
        if (userCommandButton == e_ButtonFunction_ShortPass && swipedUp
            || IsStoppedFor(SetPieceType.Corner) && chargeMs >= kCornerHighPassMinChargeMs
            || userCommandButton == e_ButtonFunction_HighPass || special != SpecialMoveCommand.None && !special.IsShot())
            return BuildHighPass(commands, charge, special);
        if (userCommandButton == e_ButtonFunction_Shot) return BuildShot(commands, charge, special);
        return userCommandButton == e_ButtonFunction_ShortPass ? BuildShortPass(commands, charge) : null;
    }

    /// <summary>Returns the charge that determines the power of the kick: the user's, or the one granted by a skill that was
    /// activated for this kick.</summary>
    SFix GetKickCharge(SFix charge)
    {
        bool isOther = SpecialKick == SpecialMoveCommand.None && Me.Skills.GetTimedMoveCommand() != SpecialMoveCommand.None;
        return Me.Skills.GrantedKickCharge == 0 || isOther ? charge : (SFix)Me.Skills.GrantedKickCharge / kHoldLimitMs;
    }

    static SFix GetPower(SFix charge, int exponentPercent, SFix min, SFix max) =>
        SFix.Clamp(SFix.Pow(charge, new SFix(exponentPercent, 100)), min, max);

    // How much the game helps to aim passes, from 0 (not at all) to 1: how far it adjusts their direction and length to the
    // receiver.
    static (SFix direction, SFix power) ShortPassAssist =>
        (GameDefines.kDefaultShortPassAutoDirection, GameDefines.kDefaultShortPassAutoPower);
    static (SFix direction, SFix power) ThroughPassAssist =>
        (GameDefines.kDefaultThroughPassAutoDirection, GameDefines.kDefaultThroughPassAutoPower);
    static (SFix direction, SFix power) HighPassAssist =>
        (GameDefines.kDefaultHighPassAutoDirection, GameDefines.kDefaultHighPassAutoPower);

    PlayerCommand BuildShortPass(PlayerCommandList commands, SFix charge)
    {
        var command = AddPass(commands, PlayerActionType.ShortPass, GetPower(GetKickCharge(charge), 70, SFix.kDot01, SFix.kOne),
            ShortPassAssist);
        shownRoute.ShowPass(Me, command.kickMotion.receiver, PlayerActionType.ShortPass);
        return command;
    }

    PlayerCommand BuildKickOffPass(PlayerCommandList commands, SFix charge) => AddPass(commands, PlayerActionType.ShortPass,
        GetPower(charge, 70, SFix.kDot01, SFix.kHalf), ShortPassAssist, keepReceiver: false);

    PlayerCommand BuildChipPass(PlayerCommandList commands, SFix charge) => AddPass(commands, PlayerActionType.ChipPass,
        GetPower(charge, 65, SFix.kDotOne, SFix.kDotSix), ThroughPassAssist);

    PlayerCommand BuildThroughPass(PlayerCommandList commands, SFix charge, SpecialMoveCommand special)
    {
        if (special != SpecialMoveCommand.None) passReceiver ??= Me.GetAiController()?.FindReceiver(special);
        return AddPass(commands, PlayerActionType.ThroughPass, GetPower(GetKickCharge(charge), 65, SFix.kDotOne, SFix.kDotSix),
            ThroughPassAssist, special);
    }

    PlayerCommand BuildHighPass(PlayerCommandList commands, SFix charge, SpecialMoveCommand special)
    {
        bool isCross = special == SpecialMoveCommand.None ? crossIntent == 1 : special.IsCross();
        var command = AddPass(commands, isCross ? PlayerActionType.CrossPass : PlayerActionType.HighPass,
            isCross ? GetKickCharge(charge) : GetHighPassPower(charge), HighPassAssist, special);
        // All crosses except corners land at `CrossTarget`.
        if (isCross && !match.IsTaking(SetPieceType.Corner))
            shownRoute.ShowPass(Me, command.kickMotion.receiver, PlayerActionType.CrossPass, CrossTarget);
        else
            shownRoute.ShowPass(Me, command.kickMotion.receiver, PlayerActionType.HighPass);
        return command;
    }

    SFix GetHighPassPower(SFix charge) => GetPower(GetKickCharge(charge), 55, SFix.kDot01, SFix.kOne);

    /// <summary>Returns how far from the ball a corner would land if the user released the button now, in metres.</summary>
    public SFix GetCornerDistance() =>
        GetHighPassPower(GetChargeFraction()) * DribbleEvaluator.GetFullPowerRange(PlayerActionType.HighPass);

    PlayerCommand AddPass(PlayerCommandList commands, PlayerActionType action, SFix power, (SFix direction, SFix power) assist,
        SpecialMoveCommand special = SpecialMoveCommand.None, bool keepReceiver = true)
    {
        var command = commands.AcquireCommand();
        command.actionType = action;
        command.specialMoves |= special;
        if (action == PlayerActionType.ShortPass)
            command.buffState = Me.Skills.FindActiveBuffForCommand(TechniqueActionKind.Pass);
        var kick = command.kickMotion;
        kick.aimDirection = KickAim;
        kick.power = power;
        (kick.autoDirection, kick.autoPower) = assist;
        kick.requestedReceiver = keepReceiver ? passReceiver : null;
        DribbleEvaluator.EvaluatePassTarget(Me, command.specialMoves, action, kick, kick.requestedReceiver, false);
        if (keepReceiver) passReceiver ??= kick.receiver;
        command.isFree = false;
        return command;
    }

    /// <summary>Adds a shot and returns its command. In his own half, the player clears the ball instead, and the result is
    /// null.</summary>
    PlayerCommand? BuildShot(PlayerCommandList commands, SFix charge, SpecialMoveCommand special)
    {
        const long minDepth = 10000;
        if (match.GetBall().PredictL(0).x * ownTeam.GetDefendedSide() >= minDepth)
        {
            BuildClearance(commands, SFix.kHalf);
            return null;
        }
        var command = commands.AcquireCommand();
        command.actionType = PlayerActionType.Shot;
        command.specialMoves |= special;
        command.desiredVelocity = moveSpeed;
        var kick = command.kickMotion;
        kick.aimDirection = KickAim;
        kick.autoDirection = inputController.IsManualAim() ? GameDefines.kDefaultShotAutoDirection : SFix.kOne;
        kick.kickDirection = DribbleEvaluator.ComputeShotDirection(Me, command);
        // Same minimum as for shots of the AI. If it were higher, shots from close range would fly over the bar.
        SFix minPower = match.Options.IsSmallPitch ? SFix.kDot01 : SFix.kDotThree;
        // From the penalty spot, a shot with full power would fly over the bar.
        kick.kickPower = IsStoppedFor(SetPieceType.Penalty)
            ? SFix.kDotTwo + GetPower(GetKickCharge(charge), 60, default, SFix.kOne) * SFix.kDotFour
            : GetPower(GetKickCharge(charge), 60, minPower, SFix.kOne);
        command.isFree = false;
        return command;
    }
}
