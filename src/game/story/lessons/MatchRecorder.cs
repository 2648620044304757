using System.Xml;
using Simulation;

namespace Game;

/// <summary>Leads a person through a match: puts up one scene of a lesson after another, asks for something, and watches the
/// match until it has happened. It stands between his hands and the match. `Process` runs while the match rests; whatever it
/// changes in the match waits for the moment between two steps. This file: scenes, and how they follow each other. Asking: what
/// is asked for. Training: drills to choose from. Recording: hands that were recorded.</summary>
sealed partial class MatchRecorder : IMatchInput
{
    public const string LessonPackage = "SceneFirstMatchPrefab", Folder = LessonPackage + "/";

    /// <summary>Seconds: from one scene to the next, and from a failure to the next try.</summary>
    const float betweenScenes = 0.4f, beforeAgain = 0.8f;
    /// <summary>Raw units: who is to score begins so much nearer to the goal each time that he did not.</summary>
    const long nearer = 70000;

    readonly IMatchInput source;
    readonly IHands hands;
    readonly ILessonPanel panel;
    readonly Action<Action<MatchSimulation>> queue;
    readonly Func<string, byte[]?> files;
    readonly List<RecorderEvent> events = [];
    MatchSimulation match = null!;
    LessonScript script = null!;

    LessonScene? scene;
    InputRecord? record;
    string currentRecord = "", nextRecord = "";
    int eventIndex = -1, tried;
    /// <summary>In match time.</summary>
    ulong sceneStart, eventStart;
    float waits;
    Action? then;
    /// <summary>The scene's people stand where they should.</summary>
    bool isUp;
    /// <summary>It has put people somewhere. Until then the match's own restart is arranged as ever.</summary>
    bool arranges;
    /// <summary>The scene begins with a restart, and nobody has taken it yet.</summary>
    bool awaitsRestart;
    /// <summary>Goals of both sides when the scene began, and how many of them had a scorer.</summary>
    readonly (int All, int Named)[] score = new (int, int)[2];
    SFix defaultDifficulty;

    /// <summary>Something to be done in the next tick, while the match rests.</summary>
    delegate void RecorderEvent();

    void AddRecorderEvent(RecorderEvent command) => events.Add(command);

    /// <summary>`queue`: for what happens to the match between two steps. `files`: a lesson's file by its name.</summary>
    public MatchRecorder(IMatchInput source, IHands hands, ILessonPanel panel, Action<Action<MatchSimulation>> queue,
        Func<string, byte[]?>? files = null)
    {
        (this.source, this.hands, this.panel, this.queue) = (source, hands, panel, queue);
        this.files = files ?? ReadFile;
    }

    internal static byte[]? ReadFile(string name) => SceneBattleResManager.inst?.GetRecordText(name, LessonPackage) ??
        (Assets.Has<byte[]>(Folder + name) ? Assets.Load<byte[]>(Folder + name) : null);

    /// <summary>The lesson runs.</summary>
    public bool Enable { get; private set; }
    public bool SkipKickOff => script.SkipKickOff;
    int steps = 3;

    /// <summary>The match stands still until it is 3 again.</summary>
    public int ProcessNum { get => prepares ? 0 : steps; private set => steps = value; }
    MatchRecorderState state;
    public MatchRecorderState RecorderState
    {
        get => prepares ? MatchRecorderState.Prepare : recording != null ? MatchRecorderState.Recording : state;
        private set => state = value;
    }
    /// <summary>The scene that is played, for whoever wants to tell where it went wrong.</summary>
    public string Scene => scene?.ID ?? "";

    /// <summary>Scenes that were passed over: he wanted it, or they did not work, however often they were tried.</summary>
    public List<string> GivenUp { get; } = [];

    /// <summary>It went on to the end of the half, scene after scene.</summary>
    public bool IsWhole { get; private set; }

    LessonEvent? Current =>
        scene != null && eventIndex >= 0 && eventIndex < scene.Events.Length ? scene.Events[eventIndex] : null;
    int Side => Math.Max(0, match.GetUserSide());

    /// <summary>The match stands. False when its lesson can't be played: then it is a match like any other.</summary>
    public bool Init(MatchSimulation match)
    {
        this.match = match;
        defaultDifficulty = match.Difficulty.GetAiLevel();
        string name = LessonScript.NameFor(match.Options.RecorderProcess, match.Options.IsQualify, match.Tables,
            match.GetTeam(Side)!.GetTeamData().playerData);
        try
        {
            script = LessonScript.Parse(files(name) ?? throw new InvalidDataException("it is missing"));
        }
        catch (Exception fault) when (fault is XmlException or InvalidDataException or IOException)
        {
            Log.Error($"The lesson \"{name}\" can't be played: {fault.Message}");
            return false;
        }
        Enable = true;
        match.GetReferee().LessonArrangesRestart = CheckEnable;
        currentRecord = script.FirstScene;
        ListenToPanel();
        OnSetPiece();
        return true;
    }

    /// <summary>The match would kick off now: the lesson takes its place.</summary>
    void OnSetPiece()
    {
        if (SkipKickOff) match.GetReferee().GetRestartState().beginTime = match.GetMatchTimeMs();
        if (IsChosen) PrepareTraining();
        else AddRecorderEvent(StartPlay);
    }

    /// <summary>Nobody else arranges a restart.</summary>
    bool CheckEnable() => Enable && arranges;

    /// <summary>Once in each tick, before the match moves.</summary>
    public void Process(float delta)
    {
        // Whose hands are recorded begins when he wants to.
        if (prepares && hands.IsSteering) prepares = false;
        if (!Enable || prepares) return;
        try
        {
            RecorderEvent[] now = [.. events];
            events.Clear();
            foreach (RecorderEvent command in now) command();
            if (!Enable) return;
            if (then is { } next)
            {
                if ((waits -= delta) > 0) return;
                then = null;
                next();
            }
            else if (isUp) ProcessScene(delta);
        }
        catch (Exception fault) when (fault is not OutOfMemoryException)
        {
            Log.Error($"The lesson \"{match.Options.RecorderProcess}\" ends in \"{Scene}\": {fault}");
            DisableRecorder();
        }
    }

    void After(float seconds, Action call) => (waits, then) = (seconds, call);

    /// <summary>Everybody takes his place, and the scene runs.</summary>
    void StartPlay()
    {
        bool again = scene?.ID == currentRecord;
        if (!again) tried = 0;
        scene = script.Find(currentRecord) ?? throw new InvalidDataException($"there is no scene \"{currentRecord}\"");
        nextRecord = scene.NextID;
        int players = match.Options.MatchPlayer1.Count + match.Options.MatchPlayer2.Count;
        record = InputRecord.Read(
            files(scene.ID) ?? throw new InvalidDataException($"the scene \"{scene.ID}\" has no record"), players);
        (isUp, eventIndex, frame, touched) = (false, -1, 0, false);
        ForgetSentence();
        panel.HideSkip();
        panel.ShowCtrlBtn(scene.HidesControls ? 0 : -1);
        SetState(record.Frames.Count > 0 ? MatchRecorderState.Playing : MatchRecorderState.None);
        ProcessNum = 3;
        if (tried == 0 && record.Clock != 0 && !scene.HidesTime) TellMinute(record.Clock);
        uint luck = (uint)tried;
        LessonScene current = scene;
        InputRecord from = record;
        queue(match =>
        {
            for (int side = 0; side < 2; side++) PutScore(match, side, again);
            PutUp(match, current, from, luck);
        });
    }

    /// <summary>What is tried again has not happened: the score goes back with the clock.</summary>
    void PutScore(MatchSimulation match, int side, bool again)
    {
        MatchStatistics statistics = match.GetStatistics();
        TeamData team = match.GetTeam(side)!.GetTeamData();
        if (!again) score[side] = (statistics.GetGoalCount(side), team.GoalTime.Count);
        if (statistics.GetGoalCount(side) == score[side].All) return;
        statistics.SetGoalCount(side, score[side].All);
        team.ForgetGoals(score[side].Named);
        AppFacade.Instance.SendMessageCommand(NotiConst.Goal_Scored);
    }

    /// <summary>The clock has jumped.</summary>
    void TellMinute(ulong clock)
    {
        string half = LTLocalization.GetText(clock < match.Defines.kFirstHalfTime ? "Game3" : "Game4");
        string minute = string.Format(half, clock * (ulong)match.MatchTimeSpeed / 60000);
        AppFacade.Instance.SendMessageCommand(NotiConst.Match_Event_Notify, new object[] { minute, 3, 0 });
    }

    void PutUp(MatchSimulation match, LessonScene current, InputRecord from, uint luck)
    {
        MatchReferee referee = match.GetReferee();
        match.Pace.StopSlowMotion();
        (match.NoPass, match.NoPerk, match.ShotsGoIn) = (current.NoPass, current.NoPerk, current.ShotsGoIn);
        // As long as a lesson lasts no goal is shown again.
        match.RecorderState = MatchRecorderState.Playing;
        if (from.Clock != 0 || from.Frames.Count > 0) match.Random.SetState(from.RandomState + luck);
        match.Difficulty.ApplyAiLevel(from.Clock != 0 ? from.AiLevel : defaultDifficulty);
        int controller = from.Frames.Count > 0 ? 1 : 0;
        if (from.Clock != 0)
        {
            arranges = true;
            match.SetHoldFlag();
            match.EnableInput();
            if (from.SetPiece != SetPieceType.None) match.BeginSetPiece(from.SetPiece);
            else referee.ResumePlay();
            MatchPlayer? holder = from.Holder == 0 ? null : match.FindPlayerById(from.Holder - 1);
            FixVector3 ahead = current.Task is { Type: GuideEventType.Goal }
                ? new(nearer * luck * match.GetTeam(from.Side)!.GetAttackDirection(), 0, 0) : default;
            FixVector3[] places = [.. from.Places];
            // Where few men play his number is not his place among them.
            int place = match.GetTeam(0)!.GetPlayers().Concat(match.GetTeam(1)!.GetPlayers()).ToList().IndexOf(holder!);
            if ((uint)place < places.Length) places[place] += ahead;
            referee.SetupRecordedSituation(from.Ball + ahead, holder, from.Clock, from.Side, controller, places);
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
        isUp = true;
        // Another try is another record.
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
        // Ring and arrow show whose hands are at work.
        PlayerHubMgr.Instance?.ChangeHID(
            state == MatchRecorderState.Playing ? match.GetInputController(1) : match.GetLocalInputController());
    }

    /// <summary>What was asked has happened.</summary>
    void NextEvent()
    {
        ForgetSentence();
        eventIndex++;
        eventStart = match.GetMatchTimeMs();
        goalsBefore = match.GetStatistics().GetGoalCount(Side);
        happened = begun = false;
        if (Current == null) EndScene();
    }

    /// <summary>The last thing of a scene is done, or it was tried often enough.</summary>
    void EndScene()
    {
        isUp = false;
        tried = 0;
        ForgetSentence();
        currentRecord = nextRecord;
        if (currentRecord == "NextPhase")
        {
            IsWhole = true;
            if (GivenUp.Count == 0) panel.RememberLesson();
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
        After(betweenScenes, StartPlay);
    }

    /// <summary>It did not work. Once more, with other luck; after some tries the next scene comes all the same. Who
    /// touches nothing tries nothing.</summary>
    void Fail()
    {
        isUp = false;
        ForgetSentence();
        if (touched) tried++;
        if (tried >= LessonRules.Tries) GivenUp.Add($"{Scene}, event {eventIndex + 1}");
        After(beforeAgain, tried >= LessonRules.Tries ? EndScene : ShowNext);
    }

    /// <summary>The lesson is over: everything is the person's own again.</summary>
    public void DisableRecorder()
    {
        if (!Enable) return;
        Enable = isUp = false;
        then = null;
        ProcessNum = 3;
        SetState(MatchRecorderState.None);
        panel.DeactiveGuideUI();
        queue(match =>
        {
            match.Pace.StopSlowMotion();
            match.RecorderState = MatchRecorderState.None;
            match.NoPass = match.NoPerk = match.ShotsGoIn = false;
            match.Difficulty.ApplyAiLevel(defaultDifficulty);
            if (record is { Frames.Count: > 0 }) TakeOver(match, Side, 0);
            match.GetReferee().EndLesson();
        });
    }

    /// <summary>From the pause, for whoever knows it already.</summary>
    public void SkipScene() => AddRecorderEvent(LeaveOut);

    void LeaveOut()
    {
        // Between two scenes there is nothing to leave out, but one that has failed would come again.
        if (!isUp && (then == null || tried == 0)) return;
        // Nobody is praised for a drill that he left out.
        showTrainingReward = false;
        panel.HideGuideChoice();
        GivenUp.Add($"{Scene}, left out");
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
        // The rest of the half is his own, from here.
        DisableRecorder();
    }

    // Between the person and the match

    public int Ready => source.Ready;
    public InputContext Context => source.Context with { IsRecorderOn = Enable || source.Context.IsRecorderOn };
    public bool GoesOn() => source.GoesOn();
}
