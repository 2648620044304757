using Simulation;

namespace Game;

/// <summary>One try at a scene of a lesson. Sets up the situation, plays the recorded input that leads to the task, and runs the
/// scene's events one after another until the user has done what they ask for, or can no longer do it.</summary>
sealed class RunningScene(LessonScene script, RecordedScene record, MatchSimulation match, IUserInput userInput,
    ILessonPanel panel, Action<Action<MatchSimulation>> queue)
{
    /// <summary>Match time in ms for which the match slows down after an instruction, before it stops and waits for the
    /// key.</summary>
    const ulong slowDownTime = 300;
    /// <summary>Distance from the goal at which it is time to shoot: 20 m.</summary>
    const long nearGoal = 200000;
    /// <summary>Distance from the goal line to the middle of the goal: 1 m.</summary>
    const long goalCentreOffset = 10000;
    /// <summary>Distance by which the player starts closer to the goal after each failure to score: 7 m.</summary>
    const long startShiftPerFailure = 70000;
    /// <summary>Seconds for which a player is introduced, unless a key is pressed.</summary>
    const float introductionTime = 2.5f;

    readonly int side = Math.Max(0, match.GetUserSide());
    readonly LessonDialogue dialogue = new(match.Tables, panel);
    /// <summary>Match time in ms at which the players were in position. `null`: not yet.</summary>
    ulong? startTime;
    bool isStopped;
    /// <summary>Whether the scene began with a restart that has not been taken yet.</summary>
    bool awaitsRestart;
    int lastButtons;
    /// <summary>Whether a user who has only clicked so far sees a button that leaves the lesson.</summary>
    bool offersExit;

    // The current event
    int eventIndex = -1;
    LessonTask task = null!;
    ulong eventStart;
    /// <summary>Whether the time of the event has come, whether its instruction is displayed, and whether the match then waits
    /// for the user.</summary>
    bool hasBegun, isAsked, isWaiting;
    bool saidNear, isChoosingTeam;
    bool isIntroducing, isIntroduced;
    /// <summary>Seconds since the player was introduced, the user began to answer, or the countdown began.</summary>
    float elapsedSeconds;
    /// <summary>During slow motion: number of tips shown, and slot of the player at whom they point.</summary>
    int tipsShown, pointedAt;

    /// <summary>Number of earlier tries at this scene in which the user pressed something, but failed.</summary>
    public int Failures { get; init; }
    /// <summary>Number of events that those tries have reached. Their dialogues and explanations are not repeated.</summary>
    public int SeenEvents { get; init; }
    /// <summary>Whether the user may skip the scene.</summary>
    public bool CanSkip { get; init; }
    /// <summary>Called after the last event.</summary>
    public required Action Ended { get; init; }
    /// <summary>Called when the user has failed.</summary>
    public required Action Failed { get; init; }
    /// <summary>Called when a user who has only a mouse leaves the lesson.</summary>
    public required Action Left { get; init; }
    /// <summary>Whether the user had not pressed anything when the last instruction appeared.</summary>
    public bool WasIdle { get; set; }

    public LessonScene Script => script;
    /// <summary>ID of the scene that follows.</summary>
    public string nextRecord { get; private set; } = script.NextID;
    /// <summary>Whether the user did the last task. `null`: there was none.</summary>
    public bool? Success { get; private set; }
    /// <summary>Whether anything was pressed since the scene began.</summary>
    public bool HasInput { get; private set; }
    /// <summary>Number of the current event, for messages.</summary>
    public int EventNumber => eventIndex + 1;
    /// <summary>Whether the players are in position and events run.</summary>
    public bool IsRunning => startTime != null && !isStopped;
    public MatchRecorderState State { get; private set; }
    /// <summary>Whether the match is stopped for a dialogue.</summary>
    public bool StopsMatch { get; private set; }

    LessonEvent? Current => (uint)eventIndex < (uint)script.Events.Length ? script.Events[eventIndex] : null;
    bool IsOurs => LessonRules.IsInControl(match, side);
    bool IsNearGoal =>
        match.GetBall().CurrentPos().x * match.GetTeam(side)!.GetAttackDirection() > match.Defines.pitchHalfWL - nearGoal;

    /// <summary>Positions the players between two steps, then runs the events.</summary>
    public void Begin()
    {
        panel.HideSkip();
        panel.ShowCtrlBtn(script.HidesControls ? 0 : -1);
        PlayOn();
        queue(SetUp);
    }

    void SetUp(MatchSimulation match)
    {
        match.Pace.StopSlowMotion();
        // `Playing` also prevents replays.
        match.Lesson = new(MatchRecorderState.Playing, script.NoPass, script.NoPerk, script.ShotsGoIn);
        record.Restore((uint)Failures, script.Task is { Type: GuideEventType.Goal } ? startShiftPerFailure * Failures : 0);
        if (script.Goals is var (own, other))
        {
            match.GetStatistics().SetGoalCount(0, own);
            match.GetStatistics().SetGoalCount(1, other);
            AppFacade.Instance.SendMessageCommand(NotiConst.Goal_Scored);
        }
        awaitsRestart = record.BeginsWithRestart;
        startTime = match.GetMatchTimeMs();
        NextEvent();
    }

    /// <summary>Plays the next 30 ms of the record, on the match thread.</summary>
    public void UpdateController()
    {
        if (State == MatchRecorderState.Playing) record.UpdateController();
    }

    /// <summary>Gives the team to the user instead of the record.</summary>
    public void ReturnControl()
    {
        SetState(MatchRecorderState.None);
        record.ReturnControl(side, queue);
    }

    void PlayOn()
    {
        StopsMatch = false;
        SetState(record.HasControl ? MatchRecorderState.Playing : MatchRecorderState.None);
    }

    void StopMatch(MatchRecorderState state)
    {
        StopsMatch = true;
        SetState(state);
    }

    void SetState(MatchRecorderState state)
    {
        State = state;
        // The ring and the arrow on the grass follow the active controller.
        PlayerHubMgr.Instance?.ChangeHID(
            state == MatchRecorderState.Playing ? RecordedScene.GetPlaybackController(match) : match.GetLocalInputController());
    }

    // Events

    /// <summary>Advances the scene by one tick: begins its events and checks whether they are complete. Call while no match steps
    /// run.</summary>
    public void Process(float delta)
    {
        HasInput |= userInput.Buttons != 0 || userInput.IsSteering;
        if (HasInput && offersExit)
        {
            panel.HideExit();
            offersExit = false;
        }
        awaitsRestart &= !match.IsHoldFlagSet();
        if (Current is not { } current) return;
        if (isAsked) task.WatchSwipe(userInput.Swipe);
        bool isDue = current.GetRemainingTime("Time", match, startTime!.Value, 0) == 0;
        if (isDue && !hasBegun) (hasBegun, eventStart) = (true, match.GetMatchTimeMs());
        if (State == MatchRecorderState.Playing && record.IsOver)
        {
            // The record has ended, so let the user play. If the event's time has not come yet, it never will: skip the event.
            if (!isDue)
            {
                NextEvent();
                return;
            }
            ReturnControl();
        }
        if (!isAsked && !isDue && !IsDone) return;
        bool isNew = EventNumber > SeenEvents;
        if (!isNew && current.Type is (GuideEventType.Dialog or GuideEventType.ShowPlayerInfo or GuideEventType.SlowMotion))
        {
            NextEvent();
            return;
        }
        if (current.IntroducedPlayer > 0 && !isIntroduced && isNew && Introduce(current.IntroducedPlayer, delta)) return;
        RunEvent(current, delta);
    }

    void RunEvent(LessonEvent current, float delta)
    {
        switch (current.Type)
        {
            case GuideEventType.ClickButton or GuideEventType.HoldButton
                when current.Button == ButtonFunction.e_ButtonFunction_Size:
                Log.Error($"Scene \"{script.ID}\" of the lesson asks for an unknown button, \"{current.ButtonName}\".");
                NextEvent();
                break;
            case var _ when current.IsTask: Ask(current, delta); break;
            case GuideEventType.FreeControl:
                if (State == MatchRecorderState.Playing) ReturnControl();
                if (current.Text != "" && !ShowInstruction(current, delta)) break;
                if (current.GetRemainingTime("TimeOut", match, eventStart, 0) == 0 || match.IsHoldFlagSet() && IsLost())
                    NextEvent();
                break;
            case GuideEventType.SlowMotion: SlowDown(current); break;
            case GuideEventType.Dialog:
                if (!isAsked) ShowLine(current.ID);
                WaitForLine(delta);
                break;
            case GuideEventType.TeamChoice: AskForTeam(delta); break;
            case GuideEventType.ShowSkip:
                if (CanSkip) panel.ShowSkip();
                NextEvent();
                break;
            case GuideEventType.CountDown: Count(current, delta); break;
            case GuideEventType.Stop: Ended(); break;
            case GuideEventType.ShowPlayerInfo: NextEvent(); break;
            default:
                Log.Error($"Scene \"{script.ID}\" of the lesson has an unknown event, \"{current.Name}\".");
                NextEvent();
                break;
        }
    }

    void NextEvent()
    {
        ClearInstruction();
        eventIndex++;
        eventStart = match.GetMatchTimeMs();
        hasBegun = false;
        if (Current is { } next) task = new(next, match, side);
        else Ended();
    }

    /// <summary>Stops the scene: ends the current event, and no more follow.</summary>
    public void Stop()
    {
        ClearInstruction();
        isStopped = true;
    }

    void ClearInstruction()
    {
        if (isAsked || saidNear)
        {
            panel.ClearSentence();
            panel.HideTips();
        }
        if (isWaiting) queue(match => match.Pace.StopSlowMotion());
        if (isIntroducing) panel.HidePlayerInfo();
        panel.HideTargetArrow();
        Zoom(0.8f, 0);
        isAsked = isWaiting = saidNear = isChoosingTeam = isIntroducing = isIntroduced = false;
        elapsedSeconds = 0;
    }

    /// <summary>Zooms the main camera; `offset` in degrees.</summary>
    static void Zoom(float speed, float offset)
    {
        if (CameraFollow.Instance.Alive() is { } camera) (camera.FOVChangeSpeed, camera.FOVOffset) = (speed, offset);
    }

    /// <summary>Stops the match to introduce the player whom an event is about. Returns false when that is over.</summary>
    bool Introduce(int player, float delta)
    {
        if (!isIntroducing)
        {
            isIntroducing = true;
            StopMatch(MatchRecorderState.Paused);
            elapsedSeconds = 0;
            panel.ShowPlayerInfo(GetPlayerId(player));
        }
        bool pressed = IsNewlyPressed();
        elapsedSeconds += delta;
        if (elapsedSeconds < introductionTime && !(pressed && elapsedSeconds > LessonRules.MinReadingTime)) return true;
        panel.HidePlayerInfo();
        (isIntroducing, isIntroduced, elapsedSeconds) = (false, true, 0);
        PlayOn();
        return false;
    }

    bool IsNewlyPressed()
    {
        bool pressed = userInput.Buttons != 0 && lastButtons == 0 || userInput.IsConfirming;
        lastButtons = userInput.Buttons;
        return pressed;
    }

    int GetPlayerId(int slot) => slot - 1 + side * GameDefines.kPlayerNum;

    // Tasks

    /// <summary>Passes a signal of the match to the current task. Call while no match steps run.</summary>
    public void Show(in MatchSignal signal)
    {
        // Recorded input that precedes the task does not complete it.
        if (IsRunning && (isAsked || State != MatchRecorderState.Playing)) task.Show(signal);
    }

    bool IsDone => task.IsDone(isAsked && !isWaiting);

    void Ask(LessonEvent current, float delta)
    {
        if (IsDone)
        {
            Success = true;
            NextEvent();
            return;
        }
        if (!ShowInstruction(current, delta)) return;
        if (!saidNear && current.TextNearGoal != "" && IsOurs && IsNearGoal)
        {
            saidNear = true;
            panel.Say(LTLocalization.Say(current.TextNearGoal), ButtonFunction.e_ButtonFunction_Shot);
        }
        if (!IsLost() && current.GetRemainingTime("TimeOut", match, eventStart, ulong.MaxValue) > 0) return;
        // A drill has one try, a lesson has three.
        if (current.Type == GuideEventType.Goal && match.Options.IsTraining)
        {
            Success = false;
            Ended();
        }
        else Failed();
    }

    /// <summary>Whether the opponents keep the ball, or it is out of play.</summary>
    bool IsLost()
    {
        if (!match.IsHoldFlagSet()) return !awaitsRestart;
        if (script.OpponentsHaveBall && Current == script.Task) return false;
        return !IsOurs && LessonRules.HasTakenBall(match, 1 - side);
    }

    /// <summary>Shows the instruction. Returns true when the match no longer waits for the user.</summary>
    bool ShowInstruction(LessonEvent current, float delta)
    {
        if (!isAsked) Say(current);
        // None of the tasks can be done with the mouse.
        else if (!HasInput && userInput.IsClicking)
        {
            panel.ShowExit(Left);
            offersExit = true;
        }
        PointAt(current.PointedPlayer);
        if (!isWaiting) return true;
        if (HasInput) elapsedSeconds += delta;
        if (!task.IsAnswered(userInput) && elapsedSeconds < LessonRules.Patience) return false;
        isWaiting = false;
        queue(match => match.Pace.StopSlowMotion());
        // Free play needs no more instructions.
        if (current.Type == GuideEventType.FreeControl) panel.ClearSentence();
        return true;
    }

    void Say(LessonEvent current)
    {
        isAsked = true;
        bool again = Failures > 0 && current == script.Task && script.GetResultText(false) != "";
        string text = LTLocalization.Say(again ? script.GetResultText(false) : current.Text);
        if (current.Type == GuideEventType.MoveTo) panel.ShowTargetArrow(current.Target.x / 10000f, 0, current.Target.y / 10000f);
        // The teams change ends at half-time.
        else if (current.Type == GuideEventType.Goal)
            panel.ShowTargetArrow((match.Defines.pitchHalfWL + goalCentreOffset) / 10000f
                * match.GetTeam(side)!.GetAttackDirection(), 0, 0);
        if (text == "") return;
        // No key is shown for a goal, for free play, or for a swipe that belongs to no button.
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
        isWaiting = !script.OpponentsHaveBall || IsOurs || !HasInput && Failures == 0 && current == script.Task && WasIdle;
        WasIdle = !HasInput;
        if (!isWaiting) return;
        queue(match => match.Pace.StartSlowMotion(match.GetMatchTimeMs() + slowDownTime, SFix.kDotTwo, false));
    }

    void PointAt(int slot)
    {
        if (slot > 0 && match.FindPlayerById(GetPlayerId(slot))?.GetPosition() is { } place)
            panel.ShowTargetArrow(place.x / 10000f, 0, place.y / 10000f);
    }

    // Events without a task

    void SlowDown(LessonEvent current)
    {
        ulong left = current.GetRemainingTime("EndTime", match, eventStart, 0);
        if (!isAsked)
        {
            isAsked = true;
            tipsShown = pointedAt = 0;
            Zoom(0.3f, -4);
            queue(match => match.Pace.StartSlowMotion(match.GetMatchTimeMs() + left, current.PlayRate, true));
        }
        LessonEvent[] tips = current.Tips;
        while (tipsShown < tips.Length && tips[tipsShown].GetRemainingTime("Time", match, startTime!.Value, 0) == 0)
        {
            LessonEvent nextTip = tips[tipsShown++];
            if (nextTip.TipTarget > 0) pointedAt = nextTip.TipTarget;
            panel.ShowTips(LTLocalization.Say(nextTip.GetTip(1)), LTLocalization.Say(nextTip.GetTip(2)),
                LTLocalization.Say(nextTip.GetTip(3)), nextTip.GetTip(3) == "" ? 0 : nextTip.Slot);
        }
        PointAt(pointedAt);
        if (left > 0) return;
        // End this slow motion first: the next event may start one of its own and wait for a key.
        queue(match => match.Pace.StopSlowMotion());
        NextEvent();
    }

    void ShowLine(int line)
    {
        isAsked = true;
        isChoosingTeam = false;
        StopMatch(MatchRecorderState.Guide);
        dialogue.Show(line);
    }

    /// <summary>Waits until the dialogue has been read. After its last line, the match continues.</summary>
    void WaitForLine(float delta)
    {
        if (dialogue.IsOver(delta, IsNewlyPressed())) GoOn();
    }

    void GoOn()
    {
        PlayOn();
        NextEvent();
    }

    void AskForTeam(float delta)
    {
        if (!isAsked)
        {
            isAsked = isChoosingTeam = true;
            StopMatch(MatchRecorderState.Guide);
            panel.ShowTeamChoice();
        }
        else if (!isChoosingTeam) WaitForLine(delta);
    }

    /// <summary>Continues with the line and the scene that belong to the chosen team.</summary>
    public void ChooseTeam(int team)
    {
        if (Current is not { Type: GuideEventType.TeamChoice } current || team >= current.Choice.Length) return;
        nextRecord = current.Choice[team];
        if (int.TryParse(current.Dialog.ElementAtOrDefault(team), out int line)) ShowLine(line);
        else GoOn();
    }

    void Count(LessonEvent current, float delta)
    {
        if (!isAsked)
        {
            isAsked = StopsMatch = true;
            panel.ShowGuideCD(current.Second, LTLocalization.Say(current.Text));
        }
        if ((elapsedSeconds += delta) < current.Second) return;
        StopsMatch = false;
        NextEvent();
    }
}
