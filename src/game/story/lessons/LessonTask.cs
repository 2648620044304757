using Simulation;

namespace Game;

/// <summary>The task that an event of a scene sets the user. Completed by what happens in the match, never by the key press
/// alone.</summary>
sealed class LessonTask(LessonEvent script, MatchSimulation match, int side)
{
    /// <summary>Minimum time in ms for which a button has to be held.</summary>
    const int longPress = 500;

    readonly int goalsBefore = match.GetStatistics().GetGoalCount(side);
    /// <summary>Whether the required shot, pass or swipe was made.</summary>
    bool isPlayed;

    bool HasScored => match.GetStatistics().GetGoalCount(side) > goalsBefore;

    /// <summary>Receives signals of the match, while no steps run.</summary>
    public void Show(in MatchSignal signal)
    {
        if (signal.Side != side) return;
        if (signal.Kind == MatchSignalKind.Goal) OnGoalEvent();
        if (signal.Kind == MatchSignalKind.KickSound) isPlayed |= IsRequired((PlayerActionType)signal.B);
    }

    void OnGoalEvent() => isPlayed |= script.Type == GuideEventType.Goal;

    bool IsRequired(PlayerActionType action) => script.Button switch
    {
        ButtonFunction.e_ButtonFunction_ShortPass or ButtonFunction.e_ButtonFunction_HighPass
            or ButtonFunction.e_ButtonFunction_LongPass => action is
            PlayerActionType.ShortPass or PlayerActionType.ThroughPass or PlayerActionType.ChipPass or PlayerActionType.HighPass
                or PlayerActionType.CrossPass,
        // Reaching the ball is enough, whoever has it afterwards.
        ButtonFunction.e_ButtonFunction_Sliding or ButtonFunction.e_ButtonFunction_Pressure => action is
            PlayerActionType.Sliding or PlayerActionType.Interfere or PlayerActionType.BallControl or PlayerActionType.Trap,
        ButtonFunction.e_ButtonFunction_Shot => action is PlayerActionType.Shot or PlayerActionType.ChipShot,
        _ => false,
    };

    /// <summary>Completes a task that asks for this swipe. Only for swipes that belong to no button, which the match
    /// ignores.</summary>
    public void WatchSwipe(SwipeDirection swipe) =>
        isPlayed |= script.Slot < 0 && script.Stroke != SwipeDirection.None && swipe == script.Stroke;

    /// <summary>Whether the key is pressed or the stick moved, so that the match no longer has to wait.</summary>
    public bool IsAnswered(IUserInput user) => script.Type switch
    {
        GuideEventType.Joystick or GuideEventType.MoveTo => user.IsSteering,
        GuideEventType.Goal or GuideEventType.FreeControl => user.IsSteering || user.Buttons != 0,
        _ => (user.Buttons & 1 << (int)script.Button) != 0,
    };

    /// <summary>Whether the user has done what the event asks for. `isAnswered`: the instruction has been read and something
    /// was pressed, so the state of the controls counts.</summary>
    public bool IsDone(bool isAnswered) => isPlayed || script.Type switch
    {
        // The ball goes out of play before the signal of a goal arrives.
        GuideEventType.Goal => HasScored,
        GuideEventType.MoveTo => match.GetPossessionPlayer() is { } man && man.GetTeamIndex() == side
            && FixVector3.Distance(man.GetPosition(), script.Target) < script.TargetRadius,
        GuideEventType.Joystick => isAnswered && IsStickInRequiredDirection(),
        GuideEventType.ClickButton or GuideEventType.HoldButton or GuideEventType.SwipeUp or GuideEventType.SwipeDown =>
            IsButtonDone(isAnswered),
        _ => false,
    };

    bool IsButtonDone(bool isAnswered) => script.Button switch
    {
        // Completed by winning the ball.
        ButtonFunction.e_ButtonFunction_Pressure or ButtonFunction.e_ButtonFunction_TeamPressure
            or ButtonFunction.e_ButtonFunction_Sliding =>
            LessonRules.IsInControl(match, side) && match.GetPossessionTeamIndex() == side,
        // Dribbling the ball over the line also counts.
        ButtonFunction.e_ButtonFunction_Shot => HasScored,
        ButtonFunction.e_ButtonFunction_Sprint or ButtonFunction.e_ButtonFunction_Switch
            or ButtonFunction.e_ButtonFunction_Skill =>
            isAnswered && match.DeviceController.GetHoldTime(script.Button)
                > (script.Type == GuideEventType.HoldButton ? longPress : 0),
        _ => false,
    };

    /// <summary>Whether the stick points in the required direction, within 30 degrees.</summary>
    bool IsStickInRequiredDirection()
    {
        FixVector3 stick = match.DeviceController.GetJoystick();
        if (stick == default) return false;
        if (script.Direction < 0) return true;
        double off = Math.Atan2(stick.y, stick.x) - script.Direction * Math.PI / 2;
        return Math.Abs(Math.IEEERemainder(off, 2 * Math.PI)) < Math.PI / 6;
    }
}
