using Simulation;

namespace Game;

// Tasks of a scene. They are completed by what happens in the match, never by the key press alone.
partial class MatchRecorder
{
    /// <summary>With the instruction, the match slows down for this many ms of match time, then it waits for the key.</summary>
    const ulong slowsFor = 300;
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
    bool asked, held, happened;
    /// <summary>Whether the time of the current event has come.</summary>
    bool begun;
    int goalsBefore;
    /// <summary>Whether anything was pressed since this scene began.</summary>
    bool touched;
    bool saidNear;
    float heldFor;
    int dialogID;
    /// <summary>Minimum display time of the current line, in seconds.</summary>
    float linePatience = pagePatience;
    int heldBefore;
    bool introducing, introduced;
    /// <summary>Whether the user had not pressed anything when the last instruction appeared.</summary>
    bool idleBefore;
    /// <summary>During slow motion: number of tips shown, and slot of the player at whom they point.</summary>
    int tip, pointedAt;

    void ForgetSentence()
    {
        if (asked || saidNear)
        {
            panel.SayNothing();
            panel.HideTips();
        }
        if (held) queue(match => match.Pace.StopSlowMotion());
        if (introducing) panel.HidePlayerInfo();
        introducing = introduced = false;
        panel.HideTargetArrow();
        Zoom(0.8f, 0);
        (asked, held, saidNear, heldFor) = (false, false, false, 0);
    }

    /// <summary>Zooms the main camera; `offset` in degrees.</summary>
    static void Zoom(float speed, float offset)
    {
        if (CameraFollow.Instance.Alive() is { } camera) (camera.FOVChangeSpeed, camera.FOVOffset) = (speed, offset);
    }

    /// <summary>Receives signals of the match, while no steps run.</summary>
    public void Show(in MatchSignal signal)
    {
        if (!Enable || !isUp || Current is not { } wanted) return;
        // Recorded input that precedes the task does not complete it.
        if (state == MatchRecorderState.Playing && !asked) return;
        if (signal.Kind == MatchSignalKind.Goal && signal.Side == Side) OnGoalEvent(wanted);
        if (signal.Kind == MatchSignalKind.KickSound && signal.Side == Side && Answers((PlayerActionType)signal.B, wanted.Button))
            happened = true;
    }

    void OnGoalEvent(LessonEvent wanted) => happened |= wanted.Type == GuideEventType.Goal;

    static bool Answers(PlayerActionType action, ButtonFunction button) => button switch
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
        touched |= hands.Buttons != 0 || hands.IsSteering;
        awaitsRestart &= !match.IsHoldFlagSet();
        if (Current is not { } wanted) return;
        // The match ignores a swipe that belongs to no button.
        happened |= asked && wanted.Slot < 0 && wanted.Stroke != SwipeDirection.None && hands.Swipe == wanted.Stroke;
        bool isDue = wanted.Left("Time", match, sceneStart, 0) == 0;
        if (isDue && !begun) (begun, eventStart) = (true, match.GetMatchTimeMs());
        if (state == MatchRecorderState.Playing && frame >= record!.Frames.Count)
        {
            // The recording has ended: let the user play or, if the event's time has not come yet, skip it, because it never
            // will.
            if (!isDue)
            {
                NextEvent();
                return;
            }
            GiveBack();
        }
        if (!asked && !isDue && !IsDone(wanted)) return;
        // Don't repeat dialogues and explanations after a failure.
        if (tried > 0 && wanted.Type is (GuideEventType.Dialog or GuideEventType.ShowPlayerInfo or GuideEventType.SlowMotion))
        {
            NextEvent();
            return;
        }
        if (wanted.Player > 0 && !introduced && tried == 0 && Introduce(wanted.Player, delta)) return;
        Do(wanted, delta);
    }

    void Do(LessonEvent wanted, float delta)
    {
        switch (wanted.Type)
        {
            case GuideEventType.Joystick or GuideEventType.ClickButton or GuideEventType.SwipeUp or GuideEventType.SwipeDown
                or GuideEventType.HoldButton or GuideEventType.MoveTo or GuideEventType.Goal:
                if (wanted.Type is GuideEventType.ClickButton or GuideEventType.HoldButton
                    && wanted.Button == ButtonFunction.e_ButtonFunction_Size)
                {
                    Log.Error($"Scene \"{Scene}\" of the lesson asks for an unknown button, \"{wanted.ButtonName}\".");
                    NextEvent();
                }
                else Ask(wanted, delta);
                break;
            case GuideEventType.FreeControl:
                if (state == MatchRecorderState.Playing) GiveBack();
                if (wanted.Text != "" && !IsHeard(wanted, delta)) break;
                if (wanted.Left("TimeOut", match, eventStart, 0) == 0 || match.IsHoldFlagSet() && IsLost()) NextEvent();
                break;
            case GuideEventType.SlowMotion: SlowDown(wanted); break;
            case GuideEventType.Dialog: Talk(wanted, delta); break;
            case GuideEventType.TeamChoice: AskForTeam(delta); break;
            case GuideEventType.ShowSkip:
                // Drills can only be skipped by users who have played them before.
                if (!IsChosen || lastChoice < 0) panel.ShowSkip();
                NextEvent();
                break;
            case GuideEventType.CountDown: Count(wanted, delta); break;
            case GuideEventType.Stop: EndScene(); break;
            case GuideEventType.ShowPlayerInfo: NextEvent(); break;
            default:
                Log.Error($"Scene \"{Scene}\" of the lesson has an unknown event, \"{wanted.Name}\".");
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
            panel.ShowPlayerInfo(IdOf(player));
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
        bool pressed = hands.Buttons != 0 && heldBefore == 0 || hands.IsConfirming;
        heldBefore = hands.Buttons;
        return pressed;
    }

    int IdOf(int slot) => slot - 1 + Side * GameDefines.kPlayerNum;

    void Ask(LessonEvent wanted, float delta)
    {
        if (IsDone(wanted))
        {
            success = true;
            NextEvent();
            return;
        }
        if (!IsHeard(wanted, delta)) return;
        if (!saidNear && wanted.Near != "" && IsOurs && IsNearGoal)
        {
            saidNear = true;
            panel.Say(LTLocalization.Say(wanted.Near), ButtonFunction.e_ButtonFunction_Shot);
        }
        if (!IsLost() && wanted.Left("TimeOut", match, eventStart, ulong.MaxValue) > 0) return;
        // A drill has one try, a lesson has three.
        if (wanted.Type == GuideEventType.Goal && match.Options.IsTraining)
        {
            success = false;
            EndScene();
        }
        else Fail();
    }

    /// <summary>Shows the instruction. Returns true when the match no longer waits for the user.</summary>
    bool IsHeard(LessonEvent wanted, float delta)
    {
        if (!asked) Say(wanted);
        // None of the tasks can be done with the mouse.
        else if (!touched && hands.IsClicking) panel.ShowWayOut(SkipLesson);
        PointAt(wanted.Mate);
        if (!held) return true;
        if (touched) heldFor += delta;
        if (!IsAnswered(wanted) && heldFor < LessonRules.Patience) return false;
        held = false;
        queue(match => match.Pace.StopSlowMotion());
        // Free play needs no more instructions.
        if (wanted.Type == GuideEventType.FreeControl) panel.SayNothing();
        return true;
    }

    void PointAt(int mate)
    {
        if (mate > 0 && match.FindPlayerById(IdOf(mate))?.GetPosition() is { } place)
            panel.ShowTargetArrow(place.x / 10000f, 0, place.y / 10000f);
    }

    void Say(LessonEvent wanted)
    {
        asked = true;
        bool again = tried > 0 && wanted == scene!.Task && scene.Performance(false) != "";
        string text = LTLocalization.Say(again ? scene!.Performance(false) : wanted.Text);
        if (wanted.Type == GuideEventType.MoveTo) panel.ShowTargetArrow(wanted.Target.x / 10000f, 0, wanted.Target.y / 10000f);
        // The teams change ends at half-time.
        else if (wanted.Type == GuideEventType.Goal)
            panel.ShowTargetArrow((match.Defines.pitchHalfWL + inNet) / 10000f * match.GetTeam(Side)!.GetAttackDirection(), 0, 0);
        if (text == "") return;
        // A swipe without a button can be made anywhere.
        ButtonFunction? key = wanted.Type is GuideEventType.Goal or GuideEventType.FreeControl
            || wanted.Stroke != SwipeDirection.None && wanted.Slot < 0 ? null
            : wanted.Button != ButtonFunction.e_ButtonFunction_Size ? wanted.Button : ButtonFunction.e_ButtonFunction_Up;
        int gesture = wanted.Type switch
        {
            GuideEventType.SwipeUp => 1,
            GuideEventType.SwipeDown or GuideEventType.HoldButton => 2,
            _ => 0,
        };
        if (wanted.Direction >= 0) panel.ShowGuideInfo(gesture, wanted.Slot, wanted.Direction);
        panel.Say(text, key, gesture);
        // Don't wait while the user has to win the ball, unless the user seems to be away.
        held = !scene!.IsTheirs || IsOurs || !touched && tried == 0 && wanted == scene.Task && idleBefore;
        idleBefore = !touched;
        if (!held) return;
        queue(match => match.Pace.StartSlowMotion(match.GetMatchTimeMs() + slowsFor, SFix.kDotTwo, false));
    }

    bool IsNearGoal =>
        match.GetBall().CurrentPos().x * match.GetTeam(Side)!.GetAttackDirection() > match.Defines.pitchHalfWL - nearGoal;

    bool IsOurs => match.GetPossessionPlayer()?.GetTeamIndex() == Side && match.GetControlSide() != 1 - Side;

    /// <summary>Whether the key is pressed or the stick moved, so that the match continues.</summary>
    bool IsAnswered(LessonEvent wanted)
    {
        if (wanted.Type is GuideEventType.Joystick or GuideEventType.MoveTo) return hands.IsSteering;
        if (wanted.Type is GuideEventType.Goal or GuideEventType.FreeControl) return hands.IsSteering || hands.Buttons != 0;
        return (hands.Buttons & 1 << (int)wanted.Button) != 0;
    }

    bool IsDone(LessonEvent wanted)
    {
        if (happened) return true;
        switch (wanted.Type)
        {
            // The ball goes out of play before the signal of a goal arrives.
            case GuideEventType.Goal: return match.GetStatistics().GetGoalCount(Side) > goalsBefore;
            case GuideEventType.MoveTo:
                return match.GetPossessionPlayer() is { } man && man.GetTeamIndex() == Side
                    && FixVector3.Distance(man.GetPosition(), wanted.Target) < wanted.Reach;
            case GuideEventType.Joystick:
                return asked && !held && PointsWhereAsked(wanted.Direction);
            case GuideEventType.ClickButton or GuideEventType.HoldButton or GuideEventType.SwipeUp or GuideEventType.SwipeDown:
                return wanted.Button switch
                {
                    // Completed by winning the ball.
                    ButtonFunction.e_ButtonFunction_Pressure or ButtonFunction.e_ButtonFunction_TeamPressure
                        or ButtonFunction.e_ButtonFunction_Sliding =>
                        IsOurs && match.GetPossessionTeamIndex() == Side,
                    // Dribbling the ball over the line also counts.
                    ButtonFunction.e_ButtonFunction_Shot => match.GetStatistics().GetGoalCount(Side) > goalsBefore,
                    ButtonFunction.e_ButtonFunction_Sprint or ButtonFunction.e_ButtonFunction_Switch
                        or ButtonFunction.e_ButtonFunction_Skill =>
                        asked && !held && match.GetInputController(0).GetHoldTime(wanted.Button)
                            > (wanted.Type == GuideEventType.HoldButton ? longPress : 0),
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
        if (scene!.IsTheirs && Current == scene.Task) return false;
        return !IsOurs && LessonRules.HasTakenBall(match, 1 - Side);
    }

    // Events without a task

    void SlowDown(LessonEvent wanted)
    {
        ulong left = wanted.Left("EndTime", match, eventStart, 0);
        if (!asked)
        {
            asked = true;
            tip = pointedAt = 0;
            Zoom(0.3f, -4);
            queue(match => match.Pace.StartSlowMotion(match.GetMatchTimeMs() + left, wanted.PlayRate, true));
        }
        LessonEvent[] tips = wanted.Tips;
        while (tip < tips.Length && tips[tip].Left("Time", match, sceneStart, 0) == 0)
        {
            LessonEvent one = tips[tip++];
            if (one.TipTarget > 0) pointedAt = one.TipTarget;
            panel.ShowTips(LTLocalization.Say(one.Tip(1)), LTLocalization.Say(one.Tip(2)), LTLocalization.Say(one.Tip(3)),
                one.Tip(3) == "" ? 0 : one.Slot);
        }
        PointAt(pointedAt);
        if (left > 0) return;
        // End this slow motion first: the next event may start one of its own and wait for a key.
        queue(match => match.Pace.StopSlowMotion());
        NextEvent();
    }

    /// <summary>Shows a dialogue line by line while the match is stopped.</summary>
    void Talk(LessonEvent wanted, float delta)
    {
        if (!asked)
        {
            asked = true;
            ShowLine(wanted.ID);
        }
        HearOut(delta);
    }

    /// <summary>A key press continues with the next line, and after the last one with the match.</summary>
    void HearOut(float delta)
    {
        bool pressed = IsNewlyPressed();
        // A missing line takes no time.
        if (linePatience > 0 && ((heldFor += delta) < linePatience || !pressed)) return;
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
        SetState(record is { Frames.Count: > 0 } ? MatchRecorderState.Playing : MatchRecorderState.None);
    }

    void ShowLine(int line)
    {
        dialogID = line;
        SetState(MatchRecorderState.Guide);
        ProcessNum = 0;
        heldFor = 0;
        linePatience = panel.ShowGuideDialog(dialogID, pagePatience);
    }

    /// <summary>The answer decides the next line as well as the next scene.</summary>
    void AskForTeam(float delta)
    {
        if (asked)
        {
            if (dialogID > 0) HearOut(delta);
            return;
        }
        (asked, dialogID) = (true, 0);
        SetState(MatchRecorderState.Guide);
        ProcessNum = 0;
        panel.ShowTeamChoice();
    }

    void Count(LessonEvent wanted, float delta)
    {
        if (!asked)
        {
            asked = true;
            ProcessNum = 0;
            panel.ShowGuideCD(wanted.Second, LTLocalization.Say(wanted.Text));
        }
        if ((heldFor += delta) < wanted.Second) return;
        ProcessNum = 3;
        NextEvent();
    }
}
