namespace Simulation;

// Whether he shoots, where and how hard.
public sealed partial class AiPlayerController
{
    /// <summary>20 to 27 m out, with room ahead but a whole defence before the goal, somebody has a go now and then.</summary>
    bool TriesFromFar(FixVector3 position, FixVector3 goal, PlayerSituationFactors situation)
    {
        const long nearest = 200000, farthest = 270000;
        SFix chance = ShotHabits.Of(match).FromFar;
        long distance = FixVector3.Distance(position, goal);
        return distance is > nearest and < farthest && situation.pressureAhead > SFix.kHalf && ownTeam.CanPlayBallAlone()
            && match.Random.Random(SFix.kZero, SFix.kOne) < chance;
    }

    /// <summary>In range he does not always look whether somebody is better placed, unless a person has told him what to
    /// do.</summary>
    bool IsEager(in Outlook outlook) => outlook.shotChance > SFix.kDotOne && !shortPassCommanded && !longPassCommanded
        && !highPassCommanded && !sprintHeld && match.Random.Random(SFix.kZero, SFix.kOne) < ShotHabits.Of(match).Eager;

    /// <summary>Looks at the middle of the goal and at both corners, and shoots where the way is clear enough.</summary>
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

    /// <summary>y: where between the posts he aims.</summary>
    void IssueShot(PlayerCommandList commands, FixVector3 goal, long y, long speed)
    {
        const long behindLine = 10000;
        var position = Me.GetPosition();
        long ahead = ownTeam.GetAttackDirection(), goalX = goal.x + ahead * behindLine;
        SFix flaw = SFix.kOne - Me.GetStat(PlayerProperty.TechShot);
        if (flaw > SFix.kZero) y += (long)(match.Random.Random(-flaw, flaw) * 10000);
        var toGoal = (new FixVector3(goalX, y, 0) - (position + Me.GetVelocity() / 5)).NormalizedOr(new(ahead * 10000, 0, 0));
        // His own run carries the ball along; he aims against it.
        var run = Me.GetFacing() * (Me.GetMoveStateVelocity() / Me.GetSprintSpeed());

        var command = commands.AcquireCommand();
        command.actionType = PlayerActionType.Shot;
        command.desiredVelocity = ToSpeed(speed);
        var kick = command.kickMotion;
        kick.Reset();
        kick.kickDirection = kick.aimDirection = (toGoal * 7 / 10 - run * 3 / 10).Normalized();
        kick.autoDirection = SFix.kOne;
        kick.kickPower = GetShotPower(FixVector3.Distance(goal, position));
        command.isFree = false;
    }

    /// <summary>The further away, the harder. Some are hit too hard and fly over the bar, most of all from outside the
    /// box.</summary>
    SFix GetShotPower(long distance)
    {
        // On a small pitch all that is hit harder flies over the low bar.
        if (match.Options.IsSmallPitch) return match.Random.Random(SFix.kDotOne, SFix.kDotThree);
        var habits = ShotHabits.Of(match);
        SFix coolness = ownTeam.IsUserTeam() ? SFix.kZero : match.Difficulty.Coolness;
        SFix wild = (habits.WildInBox * SFixMath.InverseLerpLong(distance, 40000, 120000)
            + habits.WildOutside * SFixMath.InverseLerpLong(distance, 150000, 190000)) * (SFix.kOne - coolness);
        SFix power = SFix.kDotOne + SFixMath.InverseLerpLong(distance, 0, 320000) * 6 / 10;
        return match.Random.Random(power * SFix.kDotEight, power * (SFix.kOne + wild));
    }
}
