using Simulation;

namespace Game;

/// <summary>One key for what the steered man is good at. Skills are fired with a stroke over a button of their own; this key
/// presses that button and makes the stroke. Then it is that button for as long as it is held.</summary>
sealed class SkillKey
{
    const ButtonFunction none = ButtonFunction.e_ButtonFunction_Size;
    const int actions = ~0b1111;
    /// <summary>Input records until the stroke has been seen, even after a tap: one with the bare press, then those with the
    /// stroke.</summary>
    const int records = 3;

    ButtonFunction button = none;
    SwipeDirection stroke;
    int sent;
    bool wasHeld;

    /// <summary>What is held now was pressed for something else.</summary>
    public void Forget() => wasHeld = true;

    /// <summary>Turns the key, which `record` holds as the skill button, into what it fires.</summary>
    public void Apply(FrameInput record, MatchSimulation match)
    {
        bool held = record.IsDown(ButtonFunction.e_ButtonFunction_Skill);
        bool begins = held && !wasHeld;
        wasHeld = held;
        if (begins && button == none) Choose(match);
        if (button == none) return;
        if (!held && sent >= records)
        {
            button = none;
            return;
        }
        record.buttons &= ~(1 << (int)ButtonFunction.e_ButtonFunction_Skill);
        // Another button that is let go just now would wipe the stroke out, or be fired by it.
        if (sent < records) record.buttons &= ~actions;
        record.Press(button);
        record.swipe = sent is > 0 and < records ? stroke : SwipeDirection.None;
        sent++;
    }

    /// <summary>Of his own skill and his techniques the first that is of use just now, else the first that is ready and suits the
    /// moment.</summary>
    void Choose(MatchSimulation match)
    {
        if (!match.IsClockRunning() || match.GetLocalTeam().GetActiveSlotPlayer() is not { } player) return;
        SkillButtonTrigger[] ready =
            [.. player.Skills.KeyTriggers.OrderByDescending(technique => technique.quality)
                .Prepend<SkillButtonTrigger>(player.Skills.GetSkillComboTrigger()!).Where(Suits)];
        if ((Array.Find(ready, skill => skill.IsButtonEnabled()) ?? ready.FirstOrDefault()) is not { } chosen) return;
        Take(chosen, chosen is SkillComboTrigger ? SwipeDirection.Up : SwipeDirection.Down);

        // Of a tired man's skill only its button would be left, and that passes the ball.
        bool Suits(SkillButtonTrigger skill) => skill.GetButtonFunction() != none && !skill.IsActive() && skill.IsRageEnough()
            && skill.GetCooldownProgress() == 0 && SuitsMoment(skill, match.GetLocalTeam());

        void Take(SkillButtonTrigger skill, SwipeDirection way) => (button, stroke, sent) = (skill.GetButtonFunction(), way, 0);
    }

    /// <summary>Some are for who has the ball, the others for who wants it.</summary>
    public static bool SuitsMoment(SkillButtonTrigger skill, MatchTeam team) =>
        skill.ControlButton <= ControlButtonSlot.Through_Offense == team.HasBallToPlay;
}
