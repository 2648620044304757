namespace Simulation;

public sealed partial class MatchHumanoid
{
    /// <summary>How far the head turns towards the ball, from 0 to 1. Only read by the view.</summary>
    [Scratch] public float LookAtWeight { get; private set; }

    /// <summary>Turns the head back to the front after the player has been placed somewhere.</summary>
    internal void ResetLookAt() => LookAtWeight = 0;

    protected override SFix GetBlendWeight()
    {
        if (currentAnim.startReason == InterruptionReason.None) return SFix.kZero;
        return currentAnim.actionType switch
        {
            PlayerActionType.Shot or PlayerActionType.ShortPass or PlayerActionType.HighPass or PlayerActionType.CrossPass
                or PlayerActionType.Deflect or PlayerActionType.Sliding or PlayerActionType.BallControl
                or PlayerActionType.Trap => SFix.kDotEight,
            PlayerActionType.Movement when currentAnim.startReason == InterruptionReason.Switch
                && previousActionType == PlayerActionType.Movement => SFix.kZero,
            _ => SFix.kOne,
        };
    }

    protected override void AfterProcess()
    {
        if (team.GetControlledPlayer() == footballer)
        {
            float change = IsContactPending() ? 0.01f : team.GetSameGroupPartner() == footballer ? 0 : -0.04f;
            LookAtWeight = Math.Clamp(LookAtWeight + change, 0.1f, 0.6f);
            return;
        }
        var toBall = match.GetBall().CurrentPos() - motion.position;
        bool ballBehind = FixVector3.Dot(toBall, motion.facing) < 0;
        LookAtWeight = Math.Clamp(LookAtWeight + (ballBehind ? -0.06f : 0.04f), 0, 1);
    }
}
