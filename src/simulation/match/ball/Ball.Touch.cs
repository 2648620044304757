namespace Simulation;

// Touches of the ball. `TouchRights` says who may touch it.
public sealed partial class Ball
{
    readonly TouchRights touchRights;

    /// <summary>Gives the ball a new velocity, from the start of the current step, because `player` has touched it. `null`: it
    /// has hit somebody by accident.</summary>
    public void Touch(FixVector3 velocity, PlayerActionType kind, MatchPlayer? player)
    {
        lastTouchKind = kind;
        match.OnBallTouched(player);

        SetMomentum(velocity);
        touchRights.OnTouch();
    }

    /// <summary>Changes the velocity without counting as a touch.</summary>
    public void SetMomentum(FixVector3 velocity)
    {
        position = predictedPoints[0];
        this.velocity = velocity;
        CalculatePrediction(true);
    }

    /// <summary>Turns the initial direction against the curve that the spin will cause, so that the ball crosses the goal line
    /// where it was aimed.</summary>
    internal void CompensateCurve()
    {
        foreach (FixVector3 point in predictedPoints)
        {
            if (Math.Abs(point.x) < defines.pitchHalfWL) continue;
            SetMomentum(velocity.RotateXY(velocity.AngleTo(point - position)));
            return;
        }
    }

    /// <summary>For debug tools: kicks the ball from its current position, advances it by two steps and immediately updates both
    /// teams' reach times.</summary>
    public void DebugTouch(FixVector3 velocity)
    {
        SetMomentum(velocity);
        CalculatePrediction(true);
        match.UpdateReachTime();
    }

    /// <summary>Whether the player may touch the ball now. Uses up the skills attached to the ball.</summary>
    internal bool CanTouchBall(int teamIndex, MatchPlayer player, bool withSkills) =>
        touchRights.CanTouchBall(teamIndex, player, withSkills);

    // What skills do to the ball

    public short TouchLevel => touchRights.TouchLevel;
    internal SFix ModelPower => touchRights.ModelPower;
    public void SetBallTouchState(short level, MatchPlayer? player, ulong durationMs) =>
        touchRights.SetBallTouchState(level, player, durationMs);
    internal void SetSpecialTouchLevel(MatchPlayer player, ulong durationMs) =>
        touchRights.SetSpecialTouchLevel(player, durationMs);
    internal void AddModelPower(MatchPlayer player, SFix power, int effectType, ulong durationMs) =>
        touchRights.AddModelPower(player, power, effectType, durationMs);
    internal void TryResetModelPower(MatchPlayer player) => touchRights.TryResetModelPower(player);
    internal void AddSkill(int skillId, MatchPlayer owner, SkillEffectDefine action) =>
        touchRights.AddSkill(skillId, owner, action);
}
