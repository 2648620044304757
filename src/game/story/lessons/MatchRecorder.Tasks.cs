using Simulation;

namespace Game;

// Tasks of a scene. They are completed by what happens in the match, never by the key press alone.
partial class MatchRecorder
{
    /// <summary>With the instruction, the match slows down for this many ms of match time, then it waits for the key.</summary>
    const ulong slowDownTime = 300;
    /// <summary>Distance from the goal at which it is time to shoot: 20 m.</summary>
    const long nearGoal = 200000;
    /// <summary>Distance from the goal line to the middle of the goal.</summary>
    const long inNet = 10000;
    const float pagePatience = 1;
    /// <summary>Minimum time in ms for which a button has to be held.</summary>
    const int longPress = 500;
    /// <summary>Seconds for which a player is introduced, unless a key is pressed.</summary>
    const float introduction = 2.5f;

    /// <summary>Whether the instruction is displayed, whether the match waits for the user, and whether the required shot or pass
    /// was played.</summary>
    bool isAsked, isWaiting, isPlayed;
    /// <summary>Whether the time of the current event has come.</summary>
    bool hasBegun;
    int goalsBefore;
    /// <summary>Whether anything was pressed since this scene began.</summary>
    bool hasInput;
    bool saidNear;
    float heldFor;
    int dialogID;
    /// <summary>Minimum display time of the current line, in seconds.</summary>
    float minLineTime = pagePatience;
    int lastButtons;
    bool introducing, introduced;
    /// <summary>Whether the user had not pressed anything when the last instruction appeared.</summary>
    bool wasIdle;
    /// <summary>During slow motion: number of tips shown, and slot of the player at whom they point.</summary>
    int tip, pointedAt;

    void ClearInstruction()
    {
        if (isAsked || saidNear)
        {
            panel.ClearSentence();
            panel.HideTips();
        }
        if (isWaiting) queue(match => match.Pace.StopSlowMotion());
        if (introducing) panel.HidePlayerInfo();
        introducing = introduced = false;
        panel.HideTargetArrow();
        Zoom(0.8f, 0);
        (isAsked, isWaiting, saidNear, heldFor) = (false, false, false, 0);
    }

    /// <summary>Zooms the main camera; `offset` in degrees.</summary>
    static void Zoom(float speed, float offset)
    {
        if (CameraFollow.Instance.Alive() is { } camera) (camera.FOVChangeSpeed, camera.FOVOffset) = (speed, offset);
    }

    /// <summary>Receives signals of the match, while no steps run.</summary>
    public void Show(in MatchSignal signal)
    {
        if (!Enable || !isReady || Current is not { } current) return;
        // Recorded input that precedes the task does not complete it.
        if (state == MatchRecorderState.Playing && !isAsked) return;
        if (signal.Kind == MatchSignalKind.Goal && signal.Side == Side) OnGoalEvent(current);
        if (signal.Kind == MatchSignalKind.KickSound && signal.Side == Side
            && Completes((PlayerActionType)signal.B, current.Button))
            isPlayed = true;
    }

    void OnGoalEvent(LessonEvent current) => isPlayed |= current.Type == GuideEventType.Goal;

    static bool Completes(PlayerActionType action, ButtonFunction button) => button switch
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

    void ProcessScene(float delta)
    {
        hasInput |= userInput.Buttons != 0 || userInput.IsSteering;
        awaitsRestart &= !match.IsHoldFlagSet();
        if (Current is not { } current) return;
        // The match ignores a swipe that belongs to no button.
        isPlayed |= isAsked && current.Slot < 0 && current.Stroke != SwipeDirection.None && userInput.Swipe == current.Stroke;
        bool isDue = current.Left("Time", match, sceneStart, 0) == 0;
        if (isDue && !hasBegun) (hasBegun, eventStart) = (true, match.GetMatchTimeMs());
        if (state == MatchRecorderState.Playing && frame >= record!.Inputs.Count)
        {
            // The recording has ended: let the user play or, if the event's time has not come yet, skip it, because it never
            // will.
            if (!isDue)
            {
                NextEvent();
                return;
            }
            ReturnControl();
        }
        if (!isAsked && !isDue && !IsDone(current)) return;
        // Don't repeat dialogues and explanations after a failure.
        if (failures > 0 && current.Type is (GuideEventType.Dialog or GuideEventType.ShowPlayerInfo or GuideEventType.SlowMotion))
        {
            NextEvent();
            return;
        }
        if (current.Player > 0 && !introduced && failures == 0 && Introduce(current.Player, delta)) return;
        RunEvent(current, delta);
    }

    void RunEvent(LessonEvent current, float delta)
    {
        switch (current.Type)
        {
            case GuideEventType.Joystick or GuideEventType.ClickButton or GuideEventType.SwipeUp or GuideEventType.SwipeDown
                or GuideEventType.HoldButton or GuideEventType.MoveTo or GuideEventType.Goal:
                if (current.Type is GuideEventType.ClickButton or GuideEventType.HoldButton
                    && current.Button == ButtonFunction.e_ButtonFunction_Size)
                {
                    Log.Error($"Scene \"{Scene}\" of the lesson asks for an unknown button, \"{current.ButtonName}\".");
                    NextEvent();
                }
                else Ask(current, delta);
                break;
            case GuideEventType.FreeControl:
                if (state == MatchRecorderState.Playing) ReturnControl();
                if (current.Text != "" && !ShowInstruction(current, delta)) break;
                if (current.Left("TimeOut", match, eventStart, 0) == 0 || match.IsHoldFlagSet() && IsLost()) NextEvent();
                break;
            case GuideEventType.SlowMotion: SlowDown(current); break;
            case GuideEventType.Dialog: Talk(current, delta); break;
            case GuideEventType.TeamChoice: AskForTeam(delta); break;
            case GuideEventType.ShowSkip:
                // Drills can only be skipped by users who have played them before.
                if (!IsChosen || lastChoice < 0) panel.ShowSkip();
                NextEvent();
                break;
            case GuideEventType.CountDown: Count(current, delta); break;
            case GuideEventType.Stop: EndScene(); break;
            case GuideEventType.ShowPlayerInfo: NextEvent(); break;
            default:
                Log.Error($"Scene \"{Scene}\" of the lesson has an unknown event, \"{current.Name}\".");
                NextEvent();
                break;
        }
    }

    /// <summary>Shows the player concerned first. Returns false when this is over.</summary>
    bool Introduce(int player, float delta)
    {
        if (!introducing)
        {
            introducing = true;
            SetState(MatchRecorderState.Paused);
            ProcessNum = 0;
            heldFor = 0;
            panel.ShowPlayerInfo(GetPlayerId(player));
        }
        bool pressed = IsNewlyPressed();
        if ((heldFor += delta) < introduction && !(pressed && heldFor > pagePatience)) return true;
        panel.HidePlayerInfo();
        (introducing, introduced, heldFor) = (false, true, 0);
        PlayOn();
        return false;
    }

    bool IsNewlyPressed()
    {
        bool pressed = userInput.Buttons != 0 && lastButtons == 0 || userInput.IsConfirming;
        lastButtons = userInput.Buttons;
        return pressed;
    }

    int GetPlayerId(int slot) => slot - 1 + Side * GameDefines.kPlayerNum;

    void Ask(LessonEvent current, float delta)
    {
        if (IsDone(current))
        {
            success = true;
            NextEvent();
            return;
        }
        if (!ShowInstruction(current, delta)) return;
        if (!saidNear && current.Near != "" && IsOurs && IsNearGoal)
        {
            saidNear = true;
            panel.Say(LTLocalization.Say(current.Near), ButtonFunction.e_ButtonFunction_Shot);
        }
        if (!IsLost() && current.Left("TimeOut", match, eventStart, ulong.MaxValue) > 0) return;
        // A drill has one try, a lesson has three.
        if (current.Type == GuideEventType.Goal && match.Options.IsTraining)
        {
            success = false;
            EndScene();
        }
        else Fail();
    }

    /// <summary>Shows the instruction. Returns true when the match no longer waits for the user.</summary>
    bool ShowInstruction(LessonEvent current, float delta)
    {
        if (!isAsked) Say(current);
        // None of the tasks can be done with the mouse.
        else if (!hasInput && userInput.IsClicking) panel.ShowExit(SkipLesson);
        PointAt(current.Mate);
        if (!isWaiting) return true;
        if (hasInput) heldFor += delta;
        if (!IsAnswered(current) && heldFor < LessonRules.Patience) return false;
        isWaiting = false;
        queue(match => match.Pace.StopSlowMotion());
        // Free play needs no more instructions.
        if (current.Type == GuideEventType.FreeControl) panel.ClearSentence();
        return true;
    }

    void PointAt(int slot)
    {
        if (slot > 0 && match.FindPlayerById(GetPlayerId(slot))?.GetPosition() is { } place)
            panel.ShowTargetArrow(place.x / 10000f, 0, place.y / 10000f);
    }

    void Say(LessonEvent current)
    {
        isAsked = true;
        bool again = failures > 0 && current == scene!.Task && scene.Performance(false) != "";
        string text = LTLocalization.Say(again ? scene!.Performance(false) : current.Text);
        if (current.Type == GuideEventType.MoveTo) panel.ShowTargetArrow(current.Target.x / 10000f, 0, current.Target.y / 10000f);
        // The teams change ends at half-time.
        else if (current.Type == GuideEventType.Goal)
            panel.ShowTargetArrow((match.Defines.pitchHalfWL + inNet) / 10000f * match.GetTeam(Side)!.GetAttackDirection(), 0, 0);
        if (text == "") return;
        // A swipe without a button can be made anywhere.
        ButtonFunction? key = current.Type is GuideEventType.Goal or GuideEventType.FreeControl
            || current.Stroke != SwipeDirection.None && current.Slot < 0 ? null
            : current.Button != ButtonFunction.e_ButtonFunction_Size ? current.Button : ButtonFunction.e_ButtonFunction_Up;
        int gesture = current.Type switch
        {
            GuideEventType.SwipeUp => 1,
            GuideEventType.SwipeDown or GuideEventType.HoldButton => 2,
            _ => 0,
        };
        if (current.Direction >= 0) panel.ShowGuideInfo(gesture, current.Slot, current.Direction);
        panel.Say(text, key, gesture);
        // Don't wait while the user has to win the ball, unless the user seems to be away.
        isWaiting = !scene!.OpponentsHaveBall || IsOurs || !hasInput && failures == 0 && current == scene.Task && wasIdle;
        wasIdle = !hasInput;
        if (!isWaiting) return;
        queue(match => match.Pace.StartSlowMotion(match.GetMatchTimeMs() + slowDownTime, SFix.kDotTwo, false));
    }

    bool IsNearGoal =>
        match.GetBall().CurrentPos().x * match.GetTeam(Side)!.GetAttackDirection() > match.Defines.pitchHalfWL - nearGoal;

    bool IsOurs => match.GetPossessionPlayer()?.GetTeamIndex() == Side && match.GetControlSide() != 1 - Side;

    /// <summary>Whether the key is pressed or the stick moved, so that the match continues.</summary>
    bool IsAnswered(LessonEvent current)
    {
        if (current.Type is GuideEventType.Joystick or GuideEventType.MoveTo) return userInput.IsSteering;
        if (current.Type is GuideEventType.Goal or GuideEventType.FreeControl)
            return userInput.IsSteering || userInput.Buttons != 0;
        return (userInput.Buttons & 1 << (int)current.Button) != 0;
    }

    bool IsDone(LessonEvent current)
    {
        if (isPlayed) return true;
        switch (current.Type)
        {
            // The ball goes out of play before the signal of a goal arrives.
            case GuideEventType.Goal: return match.GetStatistics().GetGoalCount(Side) > goalsBefore;
            case GuideEventType.MoveTo:
                return match.GetPossessionPlayer() is { } man && man.GetTeamIndex() == Side
                    && FixVector3.Distance(man.GetPosition(), current.Target) < current.Reach;
            case GuideEventType.Joystick:
                return isAsked && !isWaiting && PointsWhereAsked(current.Direction);
            case GuideEventType.ClickButton or GuideEventType.HoldButton or GuideEventType.SwipeUp or GuideEventType.SwipeDown:
                return current.Button switch
                {
                    // Completed by winning the ball.
                    ButtonFunction.e_ButtonFunction_Pressure or ButtonFunction.e_ButtonFunction_TeamPressure
                        or ButtonFunction.e_ButtonFunction_Sliding =>
                        IsOurs && match.GetPossessionTeamIndex() == Side,
                    // Dribbling the ball over the line also counts.
                    ButtonFunction.e_ButtonFunction_Shot => match.GetStatistics().GetGoalCount(Side) > goalsBefore,
                    ButtonFunction.e_ButtonFunction_Sprint or ButtonFunction.e_ButtonFunction_Switch
                        or ButtonFunction.e_ButtonFunction_Skill =>
                        isAsked && !isWaiting && match.GetInputController(0).GetHoldTime(current.Button)
                            > (current.Type == GuideEventType.HoldButton ? longPress : 0),
                    _ => false,
                };
            default: return false;
        }
    }

    /// <summary>Accepts a difference of up to 30 degrees.</summary>
    bool PointsWhereAsked(float quarters)
    {
        FixVector3 stick = match.GetInputController(0).GetJoystick();
        if (stick == default) return false;
        if (quarters < 0) return true;
        double off = Math.Atan2(stick.y, stick.x) - quarters * Math.PI / 2;
        return Math.Abs(Math.IEEERemainder(off, 2 * Math.PI)) < Math.PI / 6;
    }

    /// <summary>Whether the opponents keep the ball, or it is out of play.</summary>
    bool IsLost()
    {
        if (!match.IsHoldFlagSet()) return !awaitsRestart;
        if (scene!.OpponentsHaveBall && Current == scene.Task) return false;
        return !IsOurs && LessonRules.HasTakenBall(match, 1 - Side);
    }

    // Events without a task

    void SlowDown(LessonEvent current)
    {
        ulong left = current.Left("EndTime", match, eventStart, 0);
        if (!isAsked)
        {
            isAsked = true;
            tip = pointedAt = 0;
            Zoom(0.3f, -4);
            queue(match => match.Pace.StartSlowMotion(match.GetMatchTimeMs() + left, current.PlayRate, true));
        }
        LessonEvent[] tips = current.Tips;
        while (tip < tips.Length && tips[tip].Left("Time", match, sceneStart, 0) == 0)
        {
            LessonEvent nextTip = tips[tip++];
            if (nextTip.TipTarget > 0) pointedAt = nextTip.TipTarget;
            panel.ShowTips(LTLocalization.Say(nextTip.Tip(1)), LTLocalization.Say(nextTip.Tip(2)),
                LTLocalization.Say(nextTip.Tip(3)), nextTip.Tip(3) == "" ? 0 : nextTip.Slot);
        }
        PointAt(pointedAt);
        if (left > 0) return;
        // End this slow motion first: the next event may start one of its own and wait for a key.
        queue(match => match.Pace.StopSlowMotion());
        NextEvent();
    }

    /// <summary>Shows a dialogue line by line while the match is stopped.</summary>
    void Talk(LessonEvent current, float delta)
    {
        if (!isAsked)
        {
            isAsked = true;
            ShowLine(current.ID);
        }
        WaitForLine(delta);
    }

    /// <summary>A key press continues with the next line, and after the last one with the match.</summary>
    void WaitForLine(float delta)
    {
        bool pressed = IsNewlyPressed();
        // A missing line takes no time.
        if (minLineTime > 0 && ((heldFor += delta) < minLineTime || !pressed)) return;
        if (match.Tables.GetFirstMatchGuideByID(dialogID) is { Continue: true })
        {
            ShowLine(dialogID + 1);
            return;
        }
        panel.HideGuideDialog();
        GoOn();
    }

    void GoOn()
    {
        PlayOn();
        NextEvent();
    }

    void PlayOn()
    {
        ProcessNum = 3;
        SetState(record is { Inputs.Count: > 0 } ? MatchRecorderState.Playing : MatchRecorderState.None);
    }

    void ShowLine(int line)
    {
        dialogID = line;
        SetState(MatchRecorderState.Guide);
        ProcessNum = 0;
        heldFor = 0;
        minLineTime = panel.ShowGuideDialog(dialogID, pagePatience);
    }

    /// <summary>The answer decides the next line as well as the next scene.</summary>
    void AskForTeam(float delta)
    {
        if (isAsked)
        {
            if (dialogID > 0) WaitForLine(delta);
            return;
        }
        (isAsked, dialogID) = (true, 0);
        SetState(MatchRecorderState.Guide);
        ProcessNum = 0;
        panel.ShowTeamChoice();
    }

    void Count(LessonEvent current, float delta)
    {
        if (!isAsked)
        {
            isAsked = true;
            ProcessNum = 0;
            panel.ShowGuideCD(current.Second, LTLocalization.Say(current.Text));
        }
        if ((heldFor += delta) < current.Second) return;
        ProcessNum = 3;
        NextEvent();
    }
}
