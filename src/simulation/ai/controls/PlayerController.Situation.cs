using static Simulation.ButtonFunction;

namespace Simulation;

// State of the race for the ball.
public partial class PlayerController
{
    /// <summary>Below this control ratio the team is about to lose the ball, and players near the ball react immediately instead
    /// of to the smoothed ratio.</summary>
    static readonly SFix kBallAlmostLost = SFix.kDotFour;

    public virtual void RefreshReachInfo()
    {
        opponentFirstToBall = opponentTeam.GetFirstToBall();
        reachTime = Me.Reach.GetReachTime();
    }

    public void UpdateBallSituation()
    {
        MatchPlayer me = Me;
        canPlayBall = me.Reach.CanPlayBall;
        canPlayBallUncontested = me.Reach.IsFirstToBall;
        ownSideInControl = match.GetControlSide() == ownTeam.GetIndex();
        opponentCanPlayBall = opponentTeam.CanPlayBall();
        opponentMinReachTime = opponentTeam.GetMinReachTime();
        reachAdvantage = SFix.FromInt(opponentMinReachTime + 200) / (reachTime + SFix.FromInt(200));
        rawControlRatio = ownTeam.GetRawControlRatio();
        controlFactor = ownTeam.GetSmoothedControlRatio();
        if (rawControlRatio < kBallAlmostLost)
        {
            FixVector3 ball = match.GetBall().PredictL(300).FlattenZ();
            SFix smoothedWeight = SFixMath.InverseLerpLong(FixVector3.Distance(ball, me.GetPosition()), 30000, 200000);
            smoothedWeight *= smoothedWeight;
            controlFactor = controlFactor * smoothedWeight + rawControlRatio * (SFix.kOne - smoothedWeight);
        }
        winsBall = canPlayBall && reachAdvantage >= SFix.kOne;
    }

    /// <summary>The kind of command that a button gives. For skills that stand in for a button.</summary>
    protected static UserCommandMode GetModeOf(ButtonFunction button) => button switch
    {
        e_ButtonFunction_LongPass or e_ButtonFunction_HighPass or e_ButtonFunction_ShortPass or e_ButtonFunction_Shot =>
            UserCommandMode.Ball,
        e_ButtonFunction_KeeperRush or e_ButtonFunction_Sliding or e_ButtonFunction_Pressure or e_ButtonFunction_TeamPressure =>
            UserCommandMode.Defence,
        _ => UserCommandMode.None,
    };

    /// <summary>Whether a user's command has begun, was cancelled or has expired.</summary>
    protected bool IsCommandOver(UserCommandMode mode, ButtonFunction button, int releasedMs, InputController input,
        ulong commandTime = 0, bool isCancelled = false)
    {
        const int defenceTimeoutMs = 1000, ballTimeoutMs = 2000;
        const uint ballLostMs = 700;
        MatchPlayer me = Me;
        var action = me.GetCurrentActionType();
        // An action that he began before the command was given does not carry it out.
        bool startedAfterCommand = me.GetPlayback().startClock >= commandTime;
        bool hasBegun = startedAfterCommand && !me.IsPlannedTouchAhead();
        if (mode == UserCommandMode.Defence)
            return hasBegun && action is PlayerActionType.Sliding or PlayerActionType.Interfere || releasedMs > defenceTimeoutMs;
        if (mode != UserCommandMode.Ball) return false;
        if (hasBegun && action is PlayerActionType.ShortPass or PlayerActionType.ThroughPass or PlayerActionType.HighPass
                or PlayerActionType.CrossPass or PlayerActionType.Shot or PlayerActionType.Dash)
            return true;
        if (match.IsPlayStopped()) return false;
        if (button is e_ButtonFunction_Shot or e_ButtonFunction_HighPass && input.GetButton(e_ButtonFunction_ShortPass))
            return true;
        return me.Skills.GetTimedMoveCommand() != SpecialMoveCommand.PowerShot
            && (releasedMs > ballTimeoutMs || me.Reach.GetPreviousReachTime() + ballLostMs < me.Reach.GetReachTime()
                || startedAfterCommand && action == PlayerActionType.Interfere || isCancelled);
    }
}
