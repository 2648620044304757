namespace Simulation;

// Whether a player shoots, where he aims and how hard he kicks.
public sealed partial class AiPlayerController
{
    /// <summary>Decides at random whether the player tries a long shot. He only does so from 20 to 27 m, with space ahead of him
    /// and no opponent who can get to the ball.</summary>
    bool RollLongShot(FixVector3 position, FixVector3 goal, PlayerSituationFactors situation)
    {
        const long minDistance = 200000, maxDistance = 270000;
        SFix chance = ShotHabits.Of(match).LongShotChance;
        long distance = FixVector3.Distance(position, goal);
        return distance is > minDistance and < maxDistance && situation.pressureAhead > SFix.kHalf && ownTeam.CanPlayBallAlone()
            && match.Random.Random(SFix.kZero, SFix.kOne) < chance;
    }

    /// <summary>Decides at random whether a player in shooting range shoots without looking for a better placed teammate. He
    /// never does if a user has requested a pass or a sprint.</summary>
    bool RollImmediateShot(in CarrierOutlook outlook) => outlook.shotChance > SFix.kDotOne && !shortPassCommanded
        && !longPassCommanded && !highPassCommanded && !sprintHeld
        && match.Random.Random(SFix.kZero, SFix.kOne) < ShotHabits.Of(match).EarlyShotChance;

    /// <summary>Considers the middle of the goal and both corners, and shoots if the best of them is open enough.</summary>
    void ConsiderShot(PlayerCommandList commands, FixVector3 goal, long speed, SFix shotBias)
    {
        const long behindLine = 10000, insidePost = 1000, farOut = 200000;
        var position = Me.GetPosition();
        long ahead = ownTeam.GetAttackDirection(), halfGoal = match.Options.GoalWidth / 2, goalX = goal.x + ahead * behindLine;
        SFix right = ScoreKickToPoint(new(goalX, insidePost - halfGoal, 0), PlayerActionType.Shot, 3);
        SFix best = ScoreKickToPoint(new(goalX, 0, 0), PlayerActionType.Shot, 3);
        SFix left = ScoreKickToPoint(new(goalX, halfGoal - insidePost, 0), PlayerActionType.Shot, 3);
        long y = 0;
        if (right > best) (best, y) = (right, 2 * insidePost - halfGoal);
        if (left > best) (best, y) = (left, halfGoal - 2 * insidePost);

        SFix courage = match.Random.Random(SFix.kDotOne, SFix.kHalf) + shotBias * SFix.kHalf;
        if (sprintHeld) courage = SFix.kZero;
        else if (shotCommanded) courage = SFix.kDotSix;
        SFix needed = FixVector3.Distance(position, goal) > farOut ? SFix.kDotSix : SFix.kHalf;
        if (SFix.Sqrt(best) + courage <= needed) return;

        IssueShot(commands, goal, y, speed);
    }

    /// <summary>Adds a shot. `y`: where it is aimed between the posts, 0 in the middle.</summary>
    void IssueShot(PlayerCommandList commands, FixVector3 goal, long y, long speed)
    {
        const long behindLine = 10000;
        var position = Me.GetPosition();
        long ahead = ownTeam.GetAttackDirection(), goalX = goal.x + ahead * behindLine;
        SFix inaccuracy = SFix.kOne - Me.GetStat(PlayerProperty.TechShot);
        if (inaccuracy > SFix.kZero) y += match.Random.Random(-inaccuracy, inaccuracy).FromMetres();
        var toGoal = (new FixVector3(goalX, y, 0) - (position + Me.GetVelocity() / 5)).NormalizedOr(GetAttackVector());
        // Compensates for his own movement, which the ball keeps.
        var run = Me.GetFacing() * (Me.GetMoveStateVelocity() / Me.GetSprintSpeed());

        var command = AddShot(commands, (toGoal * 7 / 10 - run * 3 / 10).Normalized(),
            GetShotPower(FixVector3.Distance(goal, position)));
        command.desiredVelocity = ToSpeed(speed);
        command.kickMotion.autoDirection = SFix.kOne;
    }

    static PlayerCommand AddShot(PlayerCommandList commands, FixVector3 direction, SFix power)
    {
        var command = commands.AcquireCommand();
        command.actionType = PlayerActionType.Shot;
        var kick = command.kickMotion;
        kick.Reset();
        kick.kickDirection = kick.aimDirection = direction;
        kick.kickPower = power;
        command.isFree = false;
        return command;
    }

    /// <summary>Returns the power of a shot. Longer shots are hit harder. Some are overhit and go over the bar, mainly from
    /// outside the box.</summary>
    SFix GetShotPower(long distance)
    {
        // On a small pitch with its low bar, harder shots would go over.
        if (match.Options.IsSmallPitch) return match.Random.Random(SFix.kDotOne, SFix.kDotThree);
        var habits = ShotHabits.Of(match);
        SFix composure = ownTeam.IsUserTeam() ? SFix.kZero : match.Difficulty.ShotAccuracy;
        SFix overhit = (habits.ExcessPower * SFixMath.InverseLerpLong(distance, 40000, 120000)
            + habits.ExcessPowerOutside * SFixMath.InverseLerpLong(distance, 150000, 190000)) * (SFix.kOne - composure);
        SFix power = SFix.kDotOne + SFixMath.InverseLerpLong(distance, 0, 320000) * 6 / 10;
        return match.Random.Random(power * SFix.kDotEight, power * (SFix.kOne + overhit));
    }
}
