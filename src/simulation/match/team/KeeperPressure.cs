namespace Simulation;

/// What the skills and moves of a side have saved up against the opposing keeper: at its next shot he counts as more tired.
public sealed class KeeperPressure
{
    /// In full staminas, below 0.
    SFix saved;
    bool savedExpires;
    SFix moveAmount;
    /// Until the keeper touches the ball.
    bool moveWaits;
    MatchPlayer? keeper;

    /// Strength of a move that the side has just played; 0: none.
    public SFix MoveStrength { get; private set; }

    public SFix Total => moveAmount > default(SFix) ? saved - moveAmount / 100 : saved;

    /// In hundredths of full stamina, below 0.
    public void Save(SFix points) => saved += (SFix)(long)points / 100;

    public void AddMove(SFix strength, MatchPlayer? finisher)
    {
        if (strength <= default(SFix))
        {
            ClearMove();
            return;
        }
        if (finisher == null) return;
        var opponents = finisher.GetTeam().GetOpponent();
        keeper = opponents.FindGoalkeeper() ?? opponents.GetPlayerAt(0);
        MoveStrength = strength;
        moveAmount = SkillUtil.ApplyGreenStats(strength, finisher, keeper);
        moveWaits = true;
    }

    /// What is saved outlives the first deliberate touch after it and ends with the second.
    public void OnDeliberateTouch()
    {
        if (saved == default) return;
        if (savedExpires) saved = default;
        savedExpires = !savedExpires;
    }

    /// The keeper's own touch uses the move up, anybody else's ends it, and so does a ball off somebody's body.
    public void OnBallTouched(MatchPlayer? player)
    {
        if (moveWaits)
        {
            if (player == keeper) moveWaits = false;
            else ClearMove();
        }
        else if (MoveStrength > default(SFix) && player?.IsGoalkeeper() != true)
        {
            ClearMove();
        }
    }

    public void ClearMove()
    {
        MoveStrength = moveAmount = default;
        moveWaits = false;
        keeper = null;
    }

    public void Clear()
    {
        saved = default;
        savedExpires = false;
        ClearMove();
    }
}
