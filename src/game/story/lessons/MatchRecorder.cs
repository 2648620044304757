using System.Xml;
using Simulation;

namespace Game;

/// <summary>Runs a lesson: starts one scene after another, gives the user a task, and watches the match until it is completed.
/// Sits between the user's input and the match. `Process` runs while no match steps do; its changes to the match are queued until
/// the next step. This file has the order of the scenes, "Tasks" what they ask for, "Training" the drills to choose from, and
/// "Recording" the recorded input.</summary>
sealed partial class MatchRecorder : IMatchInput
{
    public const string LessonPackage = "SceneFirstMatchPrefab", Folder = LessonPackage + "/";

    /// <summary>Seconds between two scenes, and between a failure and the next try.</summary>
    const float betweenScenes = 0.4f, beforeAgain = 0.8f;
    /// <summary>Raw units. With each failure to score, the player starts this much closer to the goal.</summary>
    const long advancePerFailure = 70000;

    readonly IMatchInput source;
    readonly IUserInput userInput;
    readonly ILessonPanel panel;
    readonly Action<Action<MatchSimulation>> queue;
    readonly Func<string, byte[]?> files;
    readonly List<RecorderEvent> events = [];
    MatchSimulation match = null!;
    LessonScript script = null!;

    LessonScene? scene;
    InputRecord? record;
    string currentRecord = "", nextRecord = "";
    int eventIndex = -1, failures;
    /// <summary>In ms of match time.</summary>
    ulong sceneStart, eventStart;
    float delay;
    Action? delayedCall;
    /// <summary>Whether the players of the scene are in position.</summary>
    bool isReady;
    /// <summary>Whether the lesson has positioned players. Until then, the match arranges its restarts as usual.</summary>
    bool arrangesRestarts;
    /// <summary>Whether the scene began with a restart that has not been taken yet.</summary>
    bool awaitsRestart;
    /// <summary>Each team's goals when the scene began, and how many of them had a scorer.</summary>
    readonly (int All, int Named)[] score = new (int, int)[2];
    SFix defaultDifficulty;

    /// <summary>Runs in the next tick, while no match steps do.</summary>
    delegate void RecorderEvent();

    void AddRecorderEvent(RecorderEvent command) => events.Add(command);

    /// <summary>`queue`: makes changes to the match between two steps. `files`: returns a lesson's file by name.</summary>
    public MatchRecorder(IMatchInput source, IUserInput userInput, ILessonPanel panel, Action<Action<MatchSimulation>> queue,
        Func<string, byte[]?>? files = null)
    {
        (this.source, this.userInput, this.panel, this.queue) = (source, userInput, panel, queue);
        this.files = files ?? ReadFile;
    }

    internal static byte[]? ReadFile(string name) => SceneBattleResManager.inst?.GetRecordText(name, LessonPackage) ??
        (Assets.Has<byte[]>(Folder + name) ? Assets.Load<byte[]>(Folder + name) : null);

    /// <summary>Whether the lesson is running.</summary>
    public bool Enable { get; private set; }
    public bool SkipKickOff => script.SkipKickOff;
    int steps = 3;

    /// <summary>Steps per tick: 3, or 0 while the match is stopped.</summary>
    public int ProcessNum { get => isPreparing ? 0 : steps; private set => steps = value; }
    MatchRecorderState state;
    public MatchRecorderState RecorderState
    {
        get => isPreparing ? MatchRecorderState.Prepare : recording != null ? MatchRecorderState.Recording : state;
        private set => state = value;
    }
    /// <summary>ID of the current scene, for error messages.</summary>
    public string Scene => scene?.ID ?? "";

    /// <summary>Scenes that the user has skipped or failed too often.</summary>
    public List<string> SkippedScenes { get; } = [];

    /// <summary>Whether the lesson was played to the end of the half.</summary>
    public bool IsComplete { get; private set; }

    LessonEvent? Current =>
        scene != null && eventIndex >= 0 && eventIndex < scene.Events.Length ? scene.Events[eventIndex] : null;
    int Side => Math.Max(0, match.GetUserSide());

    /// <summary>Called when the match is set up. Returns false if its lesson cannot be loaded; it is then played as a normal
    /// match.</summary>
    public bool Init(MatchSimulation match)
    {
        this.match = match;
        defaultDifficulty = match.Difficulty.GetAiLevel();
        string name = LessonScript.NameFor(match.Options.RecorderProcess, match.Options.IsQualify, match.Tables,
            match.GetTeam(Side)!.GetTeamData().playerData);
        try
        {
            script = LessonScript.Parse(files(name) ?? throw new InvalidDataException("the file is missing"));
        }
        catch (Exception fault) when (fault is XmlException or InvalidDataException or IOException)
        {
            Log.Error($"Cannot load the lesson \"{name}\": {fault.Message}");
            return false;
        }
        Enable = true;
        match.GetReferee().LessonArrangesRestart = CheckEnable;
        currentRecord = script.FirstScene;
        ListenToPanel();
        OnSetPiece();
        return true;
    }

    /// <summary>Starts the lesson in place of the kick-off.</summary>
    void OnSetPiece()
    {
        if (SkipKickOff) match.GetReferee().GetRestartState().beginTime = match.GetMatchTimeMs();
        if (IsChosen) PrepareTraining();
        else AddRecorderEvent(StartPlay);
    }

    /// <summary>Whether the lesson, not the match, arranges restarts.</summary>
    bool CheckEnable() => Enable && arrangesRestarts;

    /// <summary>Called once per tick, before the match advances.</summary>
    public void Process(float delta)
    {
        // Recording begins when the user moves the stick.
        if (isPreparing && userInput.IsSteering) isPreparing = false;
        if (!Enable || isPreparing) return;
        try
        {
            RecorderEvent[] now = [.. events];
            events.Clear();
            foreach (RecorderEvent command in now) command();
            if (!Enable) return;
            if (delayedCall is { } next)
            {
                if ((delay -= delta) > 0) return;
                delayedCall = null;
                next();
            }
            else if (isReady) ProcessScene(delta);
        }
        catch (Exception fault) when (fault is not OutOfMemoryException)
        {
            Log.Error($"The lesson \"{match.Options.RecorderProcess}\" has failed in scene \"{Scene}\": {fault}");
            DisableRecorder();
        }
    }

    void CallAfter(float seconds, Action call) => (delay, delayedCall) = (seconds, call);

    /// <summary>Positions the players and starts the scene.</summary>
    void StartPlay()
    {
        bool again = scene?.ID == currentRecord;
        if (!again) failures = 0;
        scene = script.Find(currentRecord) ?? throw new InvalidDataException($"there is no scene \"{currentRecord}\"");
        nextRecord = scene.NextID;
        int players = match.Options.MatchPlayer1.Count + match.Options.MatchPlayer2.Count;
        record = InputRecord.Read(
            files(scene.ID) ?? throw new InvalidDataException($"the scene \"{scene.ID}\" has no recording"), players);
        (isReady, eventIndex, frame, hasInput) = (false, -1, 0, false);
        ClearInstruction();
        panel.HideSkip();
        panel.ShowCtrlBtn(scene.HidesControls ? 0 : -1);
        SetState(record.Inputs.Count > 0 ? MatchRecorderState.Playing : MatchRecorderState.None);
        ProcessNum = 3;
        if (failures == 0 && record.Clock != 0 && !scene.HidesTime) AnnounceMinute(record.Clock);
        uint luck = (uint)failures;
        LessonScene current = scene;
        InputRecord from = record;
        queue(match =>
        {
            for (int side = 0; side < 2; side++) ResetScore(match, side, again);
            SetUpScene(match, current, from, luck);
        });
    }

    /// <summary>Repeating a scene also resets the score.</summary>
    void ResetScore(MatchSimulation match, int side, bool again)
    {
        MatchStatistics statistics = match.GetStatistics();
        TeamData team = match.GetTeam(side)!.GetTeamData();
        if (!again) score[side] = (statistics.GetGoalCount(side), team.GoalTime.Count);
        if (statistics.GetGoalCount(side) == score[side].All) return;
        statistics.SetGoalCount(side, score[side].All);
        team.KeepFirstGoals(score[side].Named);
        AppFacade.Instance.SendMessageCommand(NotiConst.Goal_Scored);
    }

    /// <summary>Announces the minute after the clock has jumped.</summary>
    void AnnounceMinute(ulong clock)
    {
        string half = LTLocalization.GetText(clock < match.Defines.kFirstHalfTime ? "Game3" : "Game4");
        string minute = string.Format(half, clock * (ulong)match.MatchTimeSpeed / 60000);
        AppFacade.Instance.SendMessageCommand(NotiConst.Match_Event_Notify, new object[] { minute, 3, 0 });
    }

    void SetUpScene(MatchSimulation match, LessonScene current, InputRecord from, uint luck)
    {
        MatchReferee referee = match.GetReferee();
        match.Pace.StopSlowMotion();
        (match.NoPass, match.NoPerk, match.ShotsAlwaysScore) = (current.NoPass, current.NoPerk, current.ShotsGoIn);
        // No replays during a lesson.
        match.RecorderState = MatchRecorderState.Playing;
        if (from.Clock != 0 || from.Inputs.Count > 0) match.Random.SetState(from.RandomState + luck);
        match.Difficulty.ApplyAiLevel(from.Clock != 0 ? from.AiLevel : defaultDifficulty);
        int controller = from.Inputs.Count > 0 ? 1 : 0;
        if (from.Clock != 0)
        {
            arrangesRestarts = true;
            match.SetHoldFlag();
            match.EnableInput();
            if (from.SetPiece != SetPieceType.None) match.BeginSetPiece(from.SetPiece);
            else referee.ResumePlay();
            MatchPlayer? holder = from.Holder == 0 ? null : match.FindPlayerById(from.Holder - 1);
            FixVector3 ahead = current.Task is { Type: GuideEventType.Goal }
                ? new(advancePerFailure * luck * match.GetTeam(from.Side)!.GetAttackDirection(), 0, 0) : default;
            FixVector3[] positions = [.. from.Positions];
            // With fewer than eleven players per team, a player's number is not his index.
            int index = match.GetTeam(0)!.GetPlayers().Concat(match.GetTeam(1)!.GetPlayers()).ToList().IndexOf(holder!);
            if ((uint)index < positions.Length) positions[index] += ahead;
            referee.SetupRecordedSituation(from.Ball + ahead, holder, from.Clock, from.Side, controller, positions);
        }
        else
        {
            match.SetLocalSide(from.Side);
            TakeOver(match, from.Side, controller);
        }
        if (current.Goals is var (own, other))
        {
            match.GetStatistics().SetGoalCount(0, own);
            match.GetStatistics().SetGoalCount(1, other);
            AppFacade.Instance.SendMessageCommand(NotiConst.Goal_Scored);
        }
        awaitsRestart = from.SetPiece != SetPieceType.None;
        sceneStart = eventStart = match.GetMatchTimeMs();
        isReady = true;
        // Each try is a recording of its own.
        if (recording != null) BeginRecord();
        NextEvent();
    }

    static void TakeOver(MatchSimulation match, int side, int controller)
    {
        match.GetTeam(0)!.ResetControlSlots(true);
        match.GetTeam(1)!.ResetControlSlots(true);
        match.BindInputController(side, controller);
    }

    void SetState(MatchRecorderState state)
    {
        RecorderState = state;
        // Ring and arrow show which controller is active.
        PlayerHubMgr.Instance?.ChangeHID(
            state == MatchRecorderState.Playing ? match.GetInputController(1) : match.GetLocalInputController());
    }

    /// <summary>Continues with the next event of the scene.</summary>
    void NextEvent()
    {
        ClearInstruction();
        eventIndex++;
        eventStart = match.GetMatchTimeMs();
        goalsBefore = match.GetStatistics().GetGoalCount(Side);
        isPlayed = hasBegun = false;
        if (Current == null) EndScene();
    }

    /// <summary>Called after the last event of a scene, or after too many failures.</summary>
    void EndScene()
    {
        isReady = false;
        failures = 0;
        ClearInstruction();
        currentRecord = nextRecord;
        if (currentRecord == "NextPhase")
        {
            IsComplete = true;
            if (SkippedScenes.Count == 0) panel.RememberLesson();
            DisableRecorder();
            queue(match => match.GetReferee().EndPeriod(false));
        }
        else if (currentRecord != "") ShowNext();
        else if (IsChosen) UpdateTraining();
        else if (match.Options.IsTraining) CompleteTraining();
        else DisableRecorder();
    }

    void ShowNext()
    {
        panel.ActivateCanvasMask();
        CallAfter(betweenScenes, StartPlay);
    }

    /// <summary>Repeats a failed scene with another random seed, or continues with the next scene after several tries. Tries
    /// without any input don't count.</summary>
    void Fail()
    {
        isReady = false;
        ClearInstruction();
        if (hasInput) failures++;
        if (failures >= LessonRules.MaxFailures) SkippedScenes.Add($"{Scene}, event {eventIndex + 1}");
        CallAfter(beforeAgain, failures >= LessonRules.MaxFailures ? EndScene : ShowNext);
    }

    /// <summary>Ends the lesson and returns control to the user.</summary>
    public void DisableRecorder()
    {
        if (!Enable) return;
        Enable = isReady = false;
        delayedCall = null;
        ProcessNum = 3;
        SetState(MatchRecorderState.None);
        panel.DeactiveGuideUI();
        queue(match =>
        {
            match.Pace.StopSlowMotion();
            match.RecorderState = MatchRecorderState.None;
            match.NoPass = match.NoPerk = match.ShotsAlwaysScore = false;
            match.Difficulty.ApplyAiLevel(defaultDifficulty);
            if (record is { Inputs.Count: > 0 }) TakeOver(match, Side, 0);
            match.GetReferee().EndLesson();
        });
    }

    /// <summary>Skips the current scene, from the pause menu.</summary>
    public void SkipScene() => AddRecorderEvent(SkipCurrentScene);

    void SkipCurrentScene()
    {
        // Between two scenes there is nothing to skip, except another try of a failed scene.
        if (!isReady && (delayedCall == null || failures == 0)) return;
        // No reward for a skipped drill.
        showTrainingReward = false;
        panel.HideGuideChoice();
        SkippedScenes.Add($"{Scene}, skipped");
        EndScene();
    }

    public void SkipLesson() => AddRecorderEvent(SkipScenes);

    void SkipScenes()
    {
        panel.HideSkip();
        if (IsChosen)
        {
            showTrainingReward = false;
            UpdateTraining();
            return;
        }
        // The user plays the rest of the half freely.
        DisableRecorder();
    }

    // Input for the match

    public int AvailableInputs => source.AvailableInputs;
    public InputContext Context => source.Context with { IsLessonRunning = Enable || source.Context.IsLessonRunning };
    public bool TryContinue() => source.TryContinue();
}
