using Simulation;

namespace Game;

// What a scene asks for. Done is what the match shows, never the key alone.
partial class MatchRecorder
{
    /// <summary>With the sentence the match slows down for so many ms of its time, then it waits for the key.</summary>
    const ulong slowsFor = 300;
    /// <summary>From here on it is time to shoot: 20 m from the goal.</summary>
    const long nearGoal = 200000;
    /// <summary>So far behind the line is the middle of the goal.</summary>
    const long inNet = 10000;
    const float pagePatience = 1;
    /// <summary>In ms, for a button that is to be held.</summary>
    const int longPress = 500;
    /// <summary>Seconds for which a man is shown; a key ends it sooner.</summary>
    const float introduction = 2.5f;

    /// <summary>The sentence stands there; the match stands, too; the shot or pass has been played.</summary>
    bool asked, held, happened;
    /// <summary>The time of what is asked for has come.</summary>
    bool begun;
    int goalsBefore;
    /// <summary>Something was pressed since this scene began.</summary>
    bool touched;
    bool saidNear;
    float heldFor;
    int dialogID;
    /// <summary>Seconds that the line which is said now stands at least.</summary>
    float linePatience = pagePatience;
    int heldBefore;
    bool introducing, introduced;
    /// <summary>Nobody had touched anything when the last sentence came.</summary>
    bool idleBefore;
    /// <summary>Of a slow moment: how many tips have been shown, and the slot of the man whom they are about.</summary>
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

    /// <summary>From the stand; `offset` in degrees.</summary>
    static void Zoom(float speed, float offset)
    {
        if (CameraFollow.Instance.Alive() is { } camera) (camera.FOVChangeSpeed, camera.FOVOffset) = (speed, offset);
    }

    /// <summary>News of the match; it rests meanwhile.</summary>
    public void Show(in MatchSignal signal)
    {
        if (!Enable || !isUp || Current is not { } wanted) return;
        // What recorded hands do before anything is asked is no answer.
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
        // He got to the ball: who has it then is another matter.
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
        // A stroke that belongs to no button leaves no trace in the match.
        happened |= asked && wanted.Slot < 0 && wanted.Stroke != SwipeDirection.None && hands.Swipe == wanted.Stroke;
        bool isDue = wanted.Left("Time", match, sceneStart, 0) == 0;
        if (isDue && !begun) (begun, eventStart) = (true, match.GetMatchTimeMs());
        if (state == MatchRecorderState.Playing && frame >= record!.Frames.Count)
        {
            // Nothing more was recorded: he plays himself, or its moment will not come.
            if (!isDue)
            {
                NextEvent();
                return;
            }
            GiveBack();
        }
        if (!asked && !isDue && !IsDone(wanted)) return;
        // Nobody hears the same words again because he has to try again.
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
                    Log.Error($"The lesson asks in \"{Scene}\" for the button \"{wanted.ButtonName}\", which there is not.");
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
                // A drill can be left out by whoever has played it already.
                if (!IsChosen || lastChoice < 0) panel.ShowSkip();
                NextEvent();
                break;
            case GuideEventType.CountDown: Count(wanted, delta); break;
            case GuideEventType.Stop: EndScene(); break;
            case GuideEventType.ShowPlayerInfo: NextEvent(); break;
            default:
                Log.Error($"The lesson has something in \"{Scene}\" that nobody knows: \"{wanted.Name}\".");
                NextEvent();
                break;
        }
    }

    /// <summary>First everybody sees whom it is about. False when it is over.</summary>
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
        // A drill has one chance; the lesson has three.
        if (wanted.Type == GuideEventType.Goal && match.Options.IsTraining)
        {
            success = false;
            EndScene();
        }
        else Fail();
    }

    /// <summary>It has been said, and the match no longer waits for his key.</summary>
    bool IsHeard(LessonEvent wanted, float delta)
    {
        if (!asked) Say(wanted);
        // A mouse can do nothing that is asked for.
        else if (!touched && hands.IsClicking) panel.ShowWayOut(SkipLesson);
        PointAt(wanted.Mate);
        if (!held) return true;
        if (touched) heldFor += delta;
        if (!IsAnswered(wanted) && heldFor < LessonRules.Patience) return false;
        held = false;
        queue(match => match.Pace.StopSlowMotion());
        // Whoever plays as he likes needs no words any more.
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
        // After half-time it is the other one.
        else if (wanted.Type == GuideEventType.Goal)
            panel.ShowTargetArrow((match.Defines.pitchHalfWL + inNet) / 10000f * match.GetTeam(Side)!.GetAttackDirection(), 0, 0);
        if (text == "") return;
        // A stroke without a button is drawn anywhere.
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
        // Who has to win the ball must not wait; but if nobody is there, everybody does.
        held = !scene!.IsTheirs || IsOurs || !touched && tried == 0 && wanted == scene.Task && idleBefore;
        idleBefore = !touched;
        if (!held) return;
        queue(match => match.Pace.StartSlowMotion(match.GetMatchTimeMs() + slowsFor, SFix.kDotTwo, false));
    }

    bool IsNearGoal =>
        match.GetBall().CurrentPos().x * match.GetTeam(Side)!.GetAttackDirection() > match.Defines.pitchHalfWL - nearGoal;

    bool IsOurs => match.GetPossessionPlayer()?.GetTeamIndex() == Side && match.GetControlSide() != 1 - Side;

    /// <summary>The key is down, or the stick moves: the match runs on.</summary>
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
            // The ball is out before the news of a goal arrives.
            case GuideEventType.Goal: return match.GetStatistics().GetGoalCount(Side) > goalsBefore;
            case GuideEventType.MoveTo:
                return match.GetPossessionPlayer() is { } man && man.GetTeamIndex() == Side
                    && FixVector3.Distance(man.GetPosition(), wanted.Target) < wanted.Reach;
            case GuideEventType.Joystick:
                return asked && !held && PointsWhereAsked(wanted.Direction);
            case GuideEventType.ClickButton or GuideEventType.HoldButton or GuideEventType.SwipeUp or GuideEventType.SwipeDown:
                return wanted.Button switch
                {
                    // The ball is won.
                    ButtonFunction.e_ButtonFunction_Pressure or ButtonFunction.e_ButtonFunction_TeamPressure
                        or ButtonFunction.e_ButtonFunction_Sliding =>
                        IsOurs && match.GetPossessionTeamIndex() == Side,
                    // Whoever runs it in has done more than he was asked for.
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

    /// <summary>Within 30 degrees.</summary>
    bool PointsWhereAsked(float quarters)
    {
        FixVector3 stick = match.GetInputController(0).GetJoystick();
        if (stick == default) return false;
        if (quarters < 0) return true;
        double off = Math.Atan2(stick.y, stick.x) - quarters * Math.PI / 2;
        return Math.Abs(Math.IEEERemainder(off, 2 * Math.PI)) < Math.PI / 6;
    }

    /// <summary>The others keep the ball, or it is out.</summary>
    bool IsLost()
    {
        if (!match.IsHoldFlagSet()) return !awaitsRestart;
        if (scene!.IsTheirs && Current == scene.Task) return false;
        return !IsOurs && LessonRules.HasTakenBall(match, 1 - Side);
    }

    // What happens without being asked for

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
        // What comes next may slow the match down again, until it waits for his key: not while this one lasts.
        queue(match => match.Pace.StopSlowMotion());
        NextEvent();
    }

    /// <summary>Somebody speaks, line after line, while the match stands.</summary>
    void Talk(LessonEvent wanted, float delta)
    {
        if (!asked)
        {
            asked = true;
            ShowLine(wanted.ID);
        }
        HearOut(delta);
    }

    /// <summary>A key brings the next line; after the last one the match goes on.</summary>
    void HearOut(float delta)
    {
        bool pressed = IsNewlyPressed();
        // A line that there is not takes no time.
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

    /// <summary>What is said then depends on the answer, as the next scene does.</summary>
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
