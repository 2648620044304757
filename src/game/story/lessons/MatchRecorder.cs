using System.Xml;
using Simulation;

namespace Game;

/// <summary>Runs a lesson: plays its recorded scenes in their order, repeats those in which the user fails, or lets the user
/// choose between drills. Sits between the user's input and the match. `Process` runs while no match steps do; its changes to the
/// match are queued until the next step.</summary>
sealed class MatchRecorder : IMatchInput
{
    public const string LessonPackage = "SceneFirstMatchPrefab", Folder = LessonPackage + "/";

    /// <summary>Seconds between two scenes, between a failure and the next try, and before the choice of drills.</summary>
    const float betweenScenes = 0.4f, beforeAgain = 0.8f, choiceDelay = 0.5f;

    readonly IMatchInput source;
    readonly IUserInput userInput;
    readonly ILessonPanel panel;
    readonly Action<Action<MatchSimulation>> queue;
    readonly Func<string, byte[]?> files;
    readonly List<RecorderEvent> events = [];
    MatchSimulation match = null!;
    LessonScript script = null!;
    SFix defaultDifficulty;

    RunningScene? scene;
    string currentRecord = "";
    int failures;
    float delay;
    Action? delayedCall;
    /// <summary>Whether the lesson has positioned players. Until then, the match arranges its restarts as usual.</summary>
    bool arrangesRestarts;
    /// <summary>Each team's goals when the scene began: their number, and the length of the list of scorers.</summary>
    readonly (int All, int Named)[] score = new (int, int)[2];

    // Drills
    string[] choiceTrainProcessID = [];
    /// <summary>Whether the user is choosing a drill, while the match is stopped.</summary>
    bool isChoosing;
    bool success, showTrainingReward;
    int choiceMask, lastChoice = -1;

    /// <summary>An action that runs in the next tick, while no match steps do.</summary>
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
    /// <summary>Steps per tick: 3, or 0 while the match is stopped.</summary>
    public int ProcessNum => Enable && (isChoosing || scene is { StopsMatch: true }) ? 0 : 3;
    public MatchRecorderState RecorderState => scene?.State ?? MatchRecorderState.None;
    /// <summary>ID of the current scene, for error messages.</summary>
    public string Scene => scene?.Script.ID ?? "";
    /// <summary>Scenes that the user has skipped or failed too often.</summary>
    public List<string> SkippedScenes { get; } = [];
    /// <summary>Whether the lesson was played to the end of the half.</summary>
    public bool IsComplete { get; private set; }

    /// <summary>Raised when the players are in position, at each try.</summary>
    public event Action? SceneBegins;

    int Side => Math.Max(0, match.GetUserSide());

    /// <summary>Whether the user chooses from several drills.</summary>
    bool IsChosen => match.Options.IsTraining && script.Choice != null;

    /// <summary>Loads the lesson of a match that is being set up. Returns false if that fails; the match is then played as a
    /// normal one.</summary>
    public bool Init(MatchSimulation match)
    {
        this.match = match;
        defaultDifficulty = match.Difficulty.GetAiLevel();
        string name = LessonScript.GetLessonName(match.Options.RecorderProcess, match.Options.IsQualify, match.Tables,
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

    /// <summary>Subscribes to clicks on the panel. They are handled in the next tick, because other components are reading the
    /// match now.</summary>
    void ListenToPanel()
    {
        panel.OnChoice = choice => AddRecorderEvent(() => OnChoice(choice));
        panel.OnChoiceTeam = team => AddRecorderEvent(() => scene?.ChooseTeam(team));
        panel.CompleteTraining = () => AddRecorderEvent(CompleteTraining);
        panel.SkipRecord = () => AddRecorderEvent(() =>
        {
            panel.HideSkip();
            if (IsChosen) SkipScenes();
            else SkipCurrentScene();
        });
        panel.OnClickTrainingReward = () => AddRecorderEvent(() => panel.ShowGuideChoice(choiceMask, lastChoice));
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

    /// <summary>Advances the lesson by one tick. Call before the match advances.</summary>
    public void Process(float delta)
    {
        if (!Enable) return;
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
            else if (scene is { IsRunning: true }) scene.Process(delta);
        }
        catch (Exception fault) when (fault is not OutOfMemoryException)
        {
            Log.Error($"The lesson \"{match.Options.RecorderProcess}\" has failed in scene \"{Scene}\": {fault}");
            DisableRecorder();
        }
    }

    void CallAfter(float seconds, Action call) => (delay, delayedCall) = (seconds, call);

    /// <summary>Receives signals of the match, while no steps run.</summary>
    public void Show(in MatchSignal signal)
    {
        if (Enable) scene?.Show(signal);
    }

    // Scenes

    void StartPlay()
    {
        bool again = !isChoosing && Scene == currentRecord;
        if (!again) failures = 0;
        isChoosing = false;
        LessonScene next = script.Find(currentRecord)
            ?? throw new InvalidDataException($"there is no scene \"{currentRecord}\"");
        int players = match.Options.MatchPlayer1.Count + match.Options.MatchPlayer2.Count;
        InputRecord record = InputRecord.Read(
            files(next.ID) ?? throw new InvalidDataException($"the scene \"{next.ID}\" has no recording"), players);
        if (failures == 0 && record.Clock != 0 && !next.HidesTime) AnnounceMinute(record.Clock);
        queue(match =>
        {
            for (int side = 0; side < 2; side++) ResetScore(match, side, again);
            match.Difficulty.ApplyAiLevel(record.Clock != 0 ? record.AiLevel : defaultDifficulty);
            arrangesRestarts |= record.Clock != 0;
        });
        scene = new(next, new(record, match), match, userInput, panel, queue)
        {
            Failures = failures,
            SeenEvents = failures > 0 ? Math.Max(scene!.SeenEvents, scene.EventNumber) : 0,
            // Drills can only be skipped by users who have played them before.
            CanSkip = !IsChosen || lastChoice < 0,
            WasIdle = scene is { WasIdle: true },
            Ended = EndScene,
            Failed = Fail,
            Left = SkipLesson,
        };
        scene.Begin();
        queue(_ => SceneBegins?.Invoke());
    }

    /// <summary>Remembers a team's score when a scene begins, and restores it when the scene is repeated (`again`).</summary>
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
        string minute = string.Format(half, clock * (ulong)match.Defines.kMatchTimeSpeed / 60000);
        AppFacade.Instance.SendMessageCommand(NotiConst.Match_Event_Notify, new object[] { minute, 3, 0 });
    }

    /// <summary>Ends the scene after its last event or after too many failures, and begins the next one or ends the
    /// lesson.</summary>
    void EndScene()
    {
        scene!.Stop();
        failures = 0;
        success = scene.Success ?? success;
        currentRecord = scene.nextRecord;
        if (currentRecord == "NextPhase")
        {
            IsComplete = true;
            if (SkippedScenes.Count == 0) panel.SkipRepeatedPages();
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
        scene!.Stop();
        if (scene.HasInput) failures++;
        if (failures >= LessonRules.MaxFailures) SkippedScenes.Add($"{Scene}, event {scene.EventNumber}");
        CallAfter(beforeAgain, failures >= LessonRules.MaxFailures ? EndScene : ShowNext);
    }

    /// <summary>Ends the lesson and returns control to the user.</summary>
    public void DisableRecorder()
    {
        if (!Enable) return;
        Enable = false;
        delayedCall = null;
        scene?.ReturnControl();
        panel.DeactiveGuideUI();
        queue(match =>
        {
            match.Pace.StopSlowMotion();
            match.Lesson = default;
            match.Difficulty.ApplyAiLevel(defaultDifficulty);
            match.GetReferee().EndLesson();
        });
    }

    /// <summary>Skips the current scene, from the pause menu.</summary>
    public void SkipScene() => AddRecorderEvent(SkipCurrentScene);

    void SkipCurrentScene()
    {
        // Between two scenes there is nothing to skip, except another try of a failed scene.
        if (scene is not { IsRunning: true } && (delayedCall == null || failures == 0)) return;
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

    // Drills of the academy: the user chooses one of two, plays it and sees the result. After both, the training is complete.

    void PrepareTraining()
    {
        GameSettings.Instance.DrillGoals = 0;
        XmlElement choice = script.Choice!;
        choiceTrainProcessID = choice.GetAttribute("record").Split('|');
        foreach (XmlElement drill in choice.ChildNodes.OfType<XmlElement>())
            foreach (string attribute in (string[])["Title", "Score", "Reward"])
                drill.SetAttribute(attribute, LTLocalization.Say(drill.GetAttribute(attribute)));
        AddRecorderEvent(() =>
        {
            panel.InitGuideChoice(choice.ChildNodes);
            UpdateTraining();
        });
    }

    /// <summary>Lets the user choose a drill, at the beginning and after each drill.</summary>
    void UpdateTraining()
    {
        isChoosing = true;
        scene?.Stop();
        scene?.ReturnControl();
        CallAfter(choiceDelay, ShowChoice);
    }

    void ShowChoice()
    {
        if (!showTrainingReward)
        {
            panel.ShowGuideChoice(choiceMask, lastChoice);
            return;
        }
        showTrainingReward = false;
        if (success) GameSettings.Instance.DrillGoals++;
        panel.ShowGuideFinish(success, LTLocalization.Say(scene?.Script.GetResultText(success) ?? ""));
    }

    void OnChoice(int choice)
    {
        if (choice < 0 || choice >= choiceTrainProcessID.Length) return;
        bool isNew = (choiceMask >> choice & 1) == 0;
        (showTrainingReward, lastChoice) = (isNew, isNew ? choice : -1);
        choiceMask |= 1 << choice;
        panel.HideGuideChoice();
        if (script.Choice!.ChildNodes.OfType<XmlElement>().ElementAtOrDefault(choice) is { } chosen)
            panel.UpdateGuideFinish(chosen.GetAttribute("Title"), chosen.GetAttribute("Score"), chosen.GetAttribute("Reward"));
        queue(match =>
        {
            match.GetStatistics().SetGoalCount(0, 0);
            match.GetStatistics().SetGoalCount(1, 0);
        });
        (currentRecord, success) = (choiceTrainProcessID[choice], false);
        StartPlay();
    }

    void CompleteTraining()
    {
        panel.HideGuideChoice();
        DisableRecorder();
        queue(match => match.Notifier.NotifyMatchEvent(MatchEventCode.MatchEnds));
        AppFacade.Instance.SendMessageCommand(NotiConst.Match_End, 1);
    }

    // Input for the match

    public int AvailableInputs => source.AvailableInputs;
    public InputContext Context => source.Context with { IsLessonRunning = Enable || source.Context.IsLessonRunning };
    public bool TryContinue() => source.TryContinue();

    /// <summary>Gets the input for the next 30 ms of match time, on the match thread. Recorded players get theirs from the
    /// scene.</summary>
    public void Take(FrameInput side0, FrameInput side1)
    {
        source.Take(side0, side1);
        if (Enable) scene?.UpdateController();
    }
}
