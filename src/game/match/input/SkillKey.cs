using Simulation;

namespace Game;

/// <summary>A single key for the skills of the controlled player. In the match, each skill has a button and is triggered by a
/// swipe over it. This key simulates both, and then acts as that button for as long as it is held.</summary>
sealed class SkillKey
{
    const ButtonFunction none = ButtonFunction.e_ButtonFunction_Size;
    const int actions = ~0b1111;
    /// <summary>Number of input records that the simulated swipe takes, even after a tap: first the button alone, then the
    /// swipe.</summary>
    const int recordCount = 3;

    ButtonFunction button = none;
    SwipeDirection swipe;
    int sentRecords;
    bool wasHeld;

    /// <summary>Ignores the key until it is pressed again.</summary>
    public void IgnoreHeldKey() => wasHeld = true;

    /// <summary>Replaces the skill key in `record` by the button and the swipe that trigger the skill.</summary>
    public void Apply(FrameInput record, MatchSimulation match)
    {
        bool held = record.IsDown(ButtonFunction.e_ButtonFunction_Skill);
        bool begins = held && !wasHeld;
        wasHeld = held;
        if (begins && button == none) Choose(match);
        if (button == none) return;
        if (!held && sentRecords >= recordCount)
        {
            button = none;
            return;
        }
        record.buttons &= ~(1 << (int)ButtonFunction.e_ButtonFunction_Skill);
        // Another button released now would cancel the swipe or be triggered by it.
        if (sentRecords < recordCount) record.buttons &= ~actions;
        record.Press(button);
        record.swipe = sentRecords is > 0 and < recordCount ? swipe : SwipeDirection.None;
        sentRecords++;
    }

    /// <summary>Chooses the first skill or technique that is useful at the moment, or else the first that is ready and suits the
    /// situation.</summary>
    void Choose(MatchSimulation match)
    {
        if (!match.IsClockRunning() || match.GetLocalTeam().GetActiveSlotPlayer() is not { } player) return;
        SkillButtonTrigger[] ready =
            [.. player.Skills.KeyTriggers.OrderByDescending(technique => technique.quality)
                .Prepend<SkillButtonTrigger>(player.Skills.GetSkillComboTrigger()!).Where(Suits)];
        if ((Array.Find(ready, skill => skill.IsButtonEnabled()) ?? ready.FirstOrDefault()) is not { } chosen) return;
        Take(chosen, chosen is SkillComboTrigger ? SwipeDirection.Up : SwipeDirection.Down);

        // Without enough energy for a skill, its button would pass the ball instead.
        bool Suits(SkillButtonTrigger skill) => skill.GetButtonFunction() != none && !skill.IsActive() && skill.IsRageEnough()
            && skill.GetCooldownProgress() == 0 && SuitsSituation(skill, match.GetLocalTeam());

        void Take(SkillButtonTrigger skill, SwipeDirection direction) =>
            (button, swipe, sentRecords) = (skill.GetButtonFunction(), direction, 0);
    }

    /// <summary>Whether the skill suits the situation: some are for a team with the ball, the others for winning it.</summary>
    public static bool SuitsSituation(SkillButtonTrigger skill, MatchTeam team) =>
        skill.ControlButton <= ControlButtonSlot.Through_Offense == team.HasBallToPlay;
}
