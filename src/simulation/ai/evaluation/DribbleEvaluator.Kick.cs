namespace Simulation;

// How passes and shots are kicked.
public static partial class DribbleEvaluator
{
    /// <summary>How hard and how high a type of pass is kicked. `loft`: rise per metre forward. `fullDistance`: length in metres
    /// that takes full power. Shorter passes take (length / full distance) to the power of `exponent`.</summary>
    readonly record struct KickProfile(SFix loft, SFix powerFactor, SFix exponent, int fullDistance);

    static readonly SFix thirteenTenths = new(13, 10);
    static readonly KickProfile defaultKick = new(SFix.FromRaw(5898), thirteenTenths, thirteenTenths, 60);
    static readonly KickProfile throughPass = new(SFix.kDotOne, new(14, 10), new(12, 10), 40);
    static readonly KickProfile diagonalHighPass = new(new(35, 100), SFix.kDotSix, SFix.kDotEight, 70);
    static readonly KickProfile groundCross = new(SFix.kDotOne, SFix.kDotNine, SFix.kDotSeven, 30);

    /// <summary>Calculates direction and power of a kick. `pass`: vector from the ball to where it should land. `kickDirection`:
    /// a unit vector. `kickPower`: from 0 to about 1.5.</summary>
    public static void ComputeKick(PlayerActionType action, SpecialMoveCommand command, FixVector3 pass,
        out FixVector3 kickDirection, out SFix kickPower)
    {
        long length = pass.Magnitude();
        var profile = GetKickProfile(action, command, length);
        long lift = (long)(profile.loft * 10000);
        kickDirection = (pass.NormalizedOr(default) + new FixVector3(0, 0, lift)).NormalizedOr(default);
        SFix fraction = SFixMath.InverseLerpLong(length, 0, profile.fullDistance * 10000L);
        kickPower = SFix.Pow(fraction, profile.exponent) * profile.powerFactor;
    }

    static KickProfile GetKickProfile(PlayerActionType action, SpecialMoveCommand command, long length)
    {
        SFix lengthFraction = SFixMath.InverseLerpLong(length, 0, 350000);
        SFix square = lengthFraction * lengthFraction;
        // Short lobs rise steeply.
        SFix steep = SFix.kOne - SFix.kHalf * SFixMath.InverseLerpLong(length, 0, 200000);
        SFix shortBonus = SFix.kDotTwo - SFix.kDotFour * square;
        return action switch
        {
            PlayerActionType.ThroughPass => throughPass,
            PlayerActionType.ChipPass or PlayerActionType.ChipShot => new(steep, SFix.kDotSix, thirteenTenths, 30),
            PlayerActionType.HighPass => command == SpecialMoveCommand.DiagonalHighPass ? diagonalHighPass
                : new(SFix.kHalf - SFix.kDotTwo * square, SFix.kOneAndHalf * (SFix.kDotEight + shortBonus), SFix.kOneAndHalf, 60),
            PlayerActionType.CrossPass => command == SpecialMoveCommand.CrossGroudPass ? groundCross
                : new(steep, new SFix(125, 100) * (SFix.kDotNine + shortBonus), thirteenTenths, 70),
            _ => defaultKick,
        };
    }

    /// <summary>Slows down a pass that would run past a receiver who cannot get there in time.</summary>
    public static FixVector3 FitPassSpeedToReceiver(FixVector3 ballVelocity, FixVector3 target, MatchPlayer passer,
        MatchPlayer receiver)
    {
        long distance = FixVector3.Distance(target, passer.GetPosition());
        var runner = new Runner(receiver.GetPosition(), receiver.GetVelocity(), receiver.GetTopSpeedL());
        int arrival = runner.GetReachTimes(target, true, -1).arrival;
        SFix time = SFix.FromInt(arrival + 100) + (SFix.kOne - SFixMath.InverseLerpLong(distance, 30000, 150000)) * 100;
        SFix speed = SFix.FromInt(ballVelocity.Magnitude())
            * (SFix.kOne - SFix.kDotThree * SFixMath.InverseLerpLong(distance, 0, 100000));
        long travel = (long)(speed * (time / 1000));
        if (travel <= distance) return ballVelocity;
        return ballVelocity * SFix.Clamp(SFix.FromInt(distance) / travel, SFix.kDotEight, SFix.kOne);
    }

    /// <summary>Returns the direction of a shot as a unit vector. Moves the aim towards a point in the goal that depends on the
    /// shooter's skill, as far as the command's `autoDirection` allows.</summary>
    public static FixVector3 ComputeShotDirection(MatchPlayer player, PlayerCommand command)
    {
        var match = player.GetMatch();
        var team = player.GetTeam();
        long side = team.GetDefendedSide();
        var goal = team.AttackedGoal;
        var aim = command.kickMotion.aimDirection;
        var position = player.GetPosition() + player.GetVelocity() * new SFix(12, 100);
        var toGoal = (goal - position).NormalizedOr(default);

        // How far the aim is off the middle of the goal, relative to the post on that side.
        SFix angle = toGoal.AngleTo(aim);
        var post = goal.WithY(SFixMath.Sign(angle) * side * match.Defines.goalHalfWidthL);
        SFix postAngle = SFix.Abs(toGoal.AngleTo((post - position).NormalizedOr(default)));
        SFix offset = angle / (6 * postAngle);
        if (team.IsUserTeam())
        {
            // The better the shooter, the greater the minimum offset from the middle of the goal.
            SFix inaccuracy = SFix.kOne - player.GetStat(PlayerProperty.TechShot);
            SFix accuracy = SFix.kOne - SFixMath.InverseLerp(inaccuracy, SFix.kZero, SFix.kHalf);
            SFix minOffset = SFix.kDotSix * SFix.Pow(accuracy, SFix.kHalf);
            offset = offset > SFix.kZero
                ? SFix.Clamp(offset, minOffset, SFix.kDotSeven) : SFix.Clamp(offset, -SFix.kDotSeven, -minOffset);
        }

        SFix aimOffset =
            SFix.Pow(SFix.Abs(offset), SFix.kDotSeven) * SFixMath.Sign(offset) * player.GetStat(PlayerProperty.SpecialShotAngle);
        long y = (long)(aimOffset * match.Options.GoalWidth / 2 * 9 / 10 * side);
        var toTarget = (goal.WithY(y) - position).NormalizedOr(default);
        SFix assist = command.kickMotion.autoDirection;
        return (aim * (SFix.kOne - assist) + toTarget * assist).NormalizedOr(aim);
    }
}
