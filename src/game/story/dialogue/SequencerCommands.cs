namespace Game;

// Commands in the lines of a conversation. They are written as the class name without its prefix, for example `MoveTo`.

abstract class StageCommand : SequenceCommand
{
    /// <summary>The stage of the conversation.</summary>
    protected DialogueHelper? Stage => Node.Find<DialogueHelper>() ?? DialogueHelper.Current;
}

sealed class SequencerCommandNotSkip : StageCommand
{
    protected override void Execute() { if (Stage is { } stage) stage.notSkip = Integer(0); }
}

sealed class SequencerCommandSetContinueBlock : StageCommand
{
    protected override void Execute() => Stage?.SetContinueBlock(Flag(0));
}

sealed class SequencerCommandSetTextCentered : StageCommand
{
    protected override void Execute() => Stage?.SetTextCentered(Flag(0));
}

sealed class SequencerCommandTimeTravel : StageCommand
{
    protected override void Execute() => Stage?.TimeTravel(Number(0), Integer(1));
}

sealed class SequencerCommandShowActorInfo : StageCommand
{
    protected override void Execute() => Stage?.ShowActorInfo(Integer(0), Word(1), Word(2));
}

sealed class SequencerCommandShowBlurPanel : StageCommand
{
    protected override void Execute() => Stage?.ShowBlurPanel(Flag(0), Number(1), Number(2));
}

/// <summary>Moves a character. Arguments: position on the stage, character, duration in seconds.</summary>
sealed class SequencerCommandMoveTo : StageCommand
{
    protected override void Execute() => Stage?.MoveTo(Word(0), Word(1), Number(2, DialogueHelper.StepTime));
}

sealed class SequencerCommandShowChoiceCard : StageCommand
{
    protected override void Execute() => Stage?.ShowChoiceCard(Word(0));
}

/// <summary>Shows a tip above a character. First argument: 1 for a talent, 2 for a change of mood.</summary>
sealed class SequencerCommandShowTips : StageCommand
{
    protected override void Execute()
    {
        if (Integer(0) == 1) Stage?.ShowSkillTips(Word(1), Integer(2));
        else if (Integer(0) == 2) Stage?.ShowTips(Word(1), Word(1), Word(2), Integer(3));
    }
}

/// <summary>Controls the timeline: `true` resumes it, `false` pauses it, and any other argument is the name of another timeline
/// to start.</summary>
sealed class SequencerCommandSwitchTimeline : StageCommand
{
    protected override void Execute()
    {
        if (bool.TryParse(Word(0), out bool resume)) Stage?.SwitchTimeline(resume);
        else if (Word(0) is { } name) Stage?.SwitchTimeline(name, Flag(1));
    }
}

sealed class SequencerCommandCallLuaFunction : StageCommand
{
    protected override void Execute()
    {
        if (Word(0) is { } name) Stage?.CallFunction(name, [.. Args.Skip(1).Take(3)]);
    }
}

sealed class SequencerCommandOnEnd : StageCommand
{
    // The command to run may contain commas.
    protected override void Execute() => Stage?.SetSequenceCode(string.Join(',', Args));
}

sealed class SequencerCommandPlayAction : StageCommand
{
    protected override void Execute() => Stage?.PlayAction(Word(0), Word(1));
}

sealed class SequencerCommandSwitchBacksound : StageCommand
{
    protected override void Execute() => LuaHelper.GetSoundManager()?.SwitchBacksound(Word(0) ?? "");
}

sealed class SequencerCommandSwitchLight : StageCommand
{
    protected override void Execute() => Stage?.SwitchLight(Word(0), Flag(1));
}

/// <summary>Shakes the text for a number of seconds.</summary>
sealed class SequencerCommandShake : StageCommand
{
    float left, amount;
    Vector2 origin;
    Widget? target;

    protected override bool IsLasting => true;

    protected override void Execute()
    {
        (left, amount, target) = (Number(0), Number(1) == 0 ? 2 : Number(1), Stage?.Node.Find<Widget>("talk"));
        if (target != null) origin = target.At;
    }

    protected override void OnUpdate()
    {
        if (left <= 0 || target.Alive() is not { } shaken)
        {
            Destroy();
            return;
        }
        shaken.At = origin + new Vector2(Random.Shared.NextSingle() - 0.5f, Random.Shared.NextSingle() - 0.5f) * 2 * amount;
        left -= App.Delta;
    }

    protected override void OnDestroy()
    {
        if (target.Alive() is { } shaken) shaken.At = origin;
    }
}
