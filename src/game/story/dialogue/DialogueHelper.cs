namespace LuaFramework;

/// <summary>Runs an episode of the story on its panel, and connects its script, its conversation and its timeline. What is
/// displayed beside the text is in the file "Stage".</summary>
public sealed partial class DialogueHelper : Component
{
    /// <summary>Tag of the stage's node.</summary>
    public const string Tag = "DialogueRoot";
    const string folder = "story/", dialogueTracks = "Dialogue", actorGroup = "Actor";

    /// <summary>Movement of the arrow at the end of a sentence: distance in pixels, and duration in seconds.</summary>
    const float arrowDistance = 3, arrowTime = 0.3f;

    readonly record struct TimeLineBindings(int ID, Node? Target);

    readonly List<TimeLineBindings> timelineBindings = [];
    readonly List<Track> dialogTracks = [], actorTracks = [];
    ScriptTable? L_table;
    Action? L_Update, L_LateUpdate, L_OnDestroy;
    string storyFolder = "", SequenceCode = "";
    Director playableDirector = null!;
    Dialogue dialogue = null!;
    bool normalContinue = true;
    float lineWidth;

    /// <summary>Number of key presses that resume the timeline without skipping to its next clip.</summary>
    public int notSkip { get; set; }
    /// <summary>Name of the conversation that starts together with the stage.</summary>
    public string startConversation { get; set; } = "";

    /// <summary>Turns a panel into the stage of an episode.</summary>
    public static DialogueHelper On(Widget panel)
    {
        panel.Node.Tag = Tag;
        return panel.Node.Add<DialogueHelper>();
    }

    public static DialogueHelper? Current =>
        App.Scene.All<DialogueHelper>().Concat(App.Root.All<DialogueHelper>()).FirstOrDefault(stage => stage.Node.ActiveInTree);

    protected override void OnCreate()
    {
        playableDirector = Node.Find<Director>() ?? Node.Add<Director>();
        if (Node.Find<PlayTimeline>() == null) Node.Add<PlayTimeline>();
        dialogue = Node.Find<Dialogue>() ?? Node.Add<Dialogue>();
        dialogue.Translate = LTLocalization.Say;
        dialogue.LineStarting = HighlightSpeaker;
        (dialogue.Speaker, dialogue.Subtitle, dialogue.Answers) = (Node.Find<Text>("talk/speaker"), Node.Find<Text>("talk/line"),
            Node.Find<ListView>("talk/answers"));
        lineWidth = dialogue.Subtitle?.Size.X ?? 0;
        dialogue.Chosen = answer => CallFunction("Chosen", answer);
        dialogue.Covered = () => card.Alive() != null || LuaHelper.GetPanelManager() is { IsCovered: true };
    }

    protected override void OnStart()
    {
        if (startConversation != "") StartConversation(startConversation);
        if (Node.Find<Widget>("talk/arrow") is not { } arrow) return;
        Vector2 rest = arrow.At;
        Tween.Run(arrow, arrowTime, part => arrow.At = rest + new Vector2(0, arrowDistance * part), Ease.InOutQuad)
            .Loop(-1, true);
    }

    /// <summary>Shows an arrow after the last word when a key press is needed to continue.</summary>
    void ShowArrow()
    {
        if (Node.Find<Widget>("talk/arrow") is { } arrow) arrow.Visible = dialogue.IsWaiting;
    }

    /// <summary>Shows how much time is left to choose an answer.</summary>
    void ShowTimeLeft()
    {
        if (Node.Find<Widget>("talk/hurry") is not { } hurry) return;
        hurry.Visible = dialogue.RemainingAnswerTime > 0;
        hurry.Size = hurry.Size with { X = lineWidth * dialogue.RemainingAnswerTime };
    }

    // The script

    public void Init(ScriptTable table, ScriptTable? args = null)
    {
        L_table = table;
        table["gameObject"] = Node;
        (L_Update, L_LateUpdate, L_OnDestroy) = (table.Get<Action>("Update"), table.Get<Action>("LateUpdate"),
            table.Get<Action>("OnDestroy"));
        if (args != null) CallFunction("Start", args);
        else CallFunction("Start");
    }

    /// <summary>Stops conversation and timeline, and returns the camera to the menus. Call at the end of the episode, or when the
    /// user leaves it early.</summary>
    public void Close()
    {
        StopConversation();
        ShowBlurPanel(false, 0, 0);
        playableDirector.Stop();
        MenuStage.LendCamera(false);
        CallFunction("Close");
    }

    /// <summary>Calls a function of the episode's script, with up to three arguments.</summary>
    public void CallFunction(string name, params object?[] arguments)
    {
        if (L_table?.Get<ScriptFunction>(name) is not { } function || arguments.Length > 3) return;
        try { function.Invoke([L_table, .. arguments]); }
        catch (ScriptException fault) { Log.Error(fault.Message); }
    }

    public void ConversationEnd() => CallFunction("CheckClose");
    public void InitVariable(string userName) => SetVariable("UserName", userName);
    public void SetVariable(string name, string value) => dialogue.Variables[name] = value;
    public void test() { }

    protected override void OnUpdate()
    {
        ShowArrow();
        ShowTimeLeft();
        L_Update?.Invoke();
    }

    protected override void OnLateUpdate() => L_LateUpdate?.Invoke();

    protected override void OnDestroy()
    {
        MenuStage.LendCamera(false);
        L_OnDestroy?.Invoke();
    }

    // The conversation

    /// <summary>Reads the conversations of a story. Returns false if they are missing or invalid; the log says why.</summary>
    public bool Load(string story)
    {
        storyFolder = story;
        string address = $"{folder}{story}/talk";
        try
        {
            if (!Assets.Has<string>(address)) throw new InvalidDataException("the file is missing");
            dialogue.Read(Assets.Load<string>(address)!, address);
            return true;
        }
        catch (InvalidDataException fault)
        {
            Log.Error($"Cannot load the conversations of the story \"{story}\": {fault.Message}");
            return false;
        }
    }

    /// <summary>Starts a conversation. At its end, however it comes about, calls `CheckClose` of the script.</summary>
    void StartConversation(string title)
    {
        dialogue.Ended = ConversationEnd;
        dialogue.Begin(title);
    }

    void StopConversation()
    {
        dialogue.Ended = null;
        dialogue.End();
        CloseCard();
    }

    /// <summary>Completes the sentence, or continues with the next one, after a key press or a click.</summary>
    public void Next()
    {
        // Ignore the key press that has just closed a card.
        if (cardClosed != App.TickCount) dialogue.Next();
    }

    /// <summary>Skips to the next choice or to the end, without the cards of characters.</summary>
    public void Skip()
    {
        if (card.Alive()?.Find<PlayerInfoHelper>() != null) CloseCard();
        isSkipping = true;
        dialogue.Skip();
        isSkipping = false;
    }

    /// <summary>Whether the sentence is complete and a key press continues.</summary>
    public bool IsWaiting => dialogue.IsWaiting;
    /// <summary>Whether there is something to choose from.</summary>
    public bool IsChoosing => dialogue.IsAsking || card.Alive()?.Find<ChoiceCardHelper>() != null;
    public bool IsAsking => dialogue.IsAsking || card.Alive() != null;

    /// <summary>Sets what key presses continue: the conversation or, if `normal` is false, the timeline.</summary>
    public void SetContinueMode(bool normal)
    {
        normalContinue = normal;
        dialogue.Continue = normal ? null : ContinueTimeline;
    }

    void ContinueTimeline()
    {
        if (playableDirector.Playing) SkipToNextClips();
        else
        {
            // The timeline has ended, or there was none, so key presses continue the conversation again.
            SetContinueMode(true);
            dialogue.Next();
        }
    }

    /// <summary>Continues the conversation at a line that the timeline has reached; 0 ends it. Ignored if the user has already
    /// read further.</summary>
    public void SayNext(int line)
    {
        if (line == 0 || line > dialogue.Line) dialogue.GoTo(line);
    }

    public void SayAgain(int line) => dialogue.GoTo(line);

    public void PlayClickSound() => LuaHelper.GetSoundManager()?.PlaySoundEffect("Audio/UI/click");

    public void SetSequenceCode(string? sequence) => SequenceCode = sequence ?? "";
    public void SetTimeOut(int seconds) => dialogue.TimeOut = seconds;

    public void SkipToNextNode()
    {
        CallFunction("SkipToNextNode");
        if (Node.Find<Widget>("skip") is { } skip) skip.Visible = false;
    }

    // The timeline

    /// <summary>Prepares a timeline without starting it. Without a name, the current one is kept.</summary>
    public Director InitTimeLine(string story, string name, double time = 0)
    {
        if (name == "") return playableDirector;
        storyFolder = story;
        playableDirector.Timeline = LoadTimeline($"{folder}{story}/{name}.playable");
        playableDirector.StartTime = time;
        InitTracks(playableDirector);
        return playableDirector;
    }

    static Track? LoadTimeline(string address)
    {
        try
        {
            return Assets.Has<string>(address)
                ? Track.Parse(Assets.Load<string>(address)!, address) : throw new InvalidDataException("the file is missing");
        }
        catch (InvalidDataException fault)
        {
            Log.Error($"Cannot load the timeline {address}: {fault.Message}");
            return null;
        }
    }

    /// <summary>Binds a track of the conversation, by index, to a part of the stage. Applies to all timelines.</summary>
    public void BindTrack(int id, Node target)
    {
        timelineBindings.RemoveAll(binding => binding.ID == id);
        timelineBindings.Add(new(id, target));
    }

    public void InitTracks(Director director)
    {
        dialogTracks.Clear();
        actorTracks.Clear();
        if (director.Timeline is not { } timeline) return;
        if (timeline.Tracks is [{ Name: dialogueTracks } talk, ..])
        {
            dialogTracks.AddRange(talk.Tracks);
            foreach (TimeLineBindings binding in timelineBindings)
                if ((uint)binding.ID < dialogTracks.Count && binding.Target.Alive() is { } target)
                    director.Bind(dialogTracks[binding.ID], target);
        }
        if (timeline.Tracks is [_, { Name: actorGroup } actors, ..]) actorTracks.AddRange(actors.Tracks);
        if (timeline.Find("camera") is { } camera && MenuStage.LendCamera(true) is { } eye) director.Bind(camera, eye.Node);
    }

    /// <summary>Binds the next actor track to `actor`, and names it after him. The last three parameters are the gloss of his
    /// skin and clothes, which is higher under floodlights than by day.</summary>
    public void BindingActor(Node actor, Node? head = null, Node? body = null, float headGloss = 0, float bodyGloss = 0,
        float shirtGloss = 0)
    {
        if (actorTracks is [var first, ..])
        {
            first.Name = actor.Name;
            playableDirector.Bind(first, actor);
            actorTracks.RemoveAt(0);
        }
        Shine(head.Alive()?.Find<Model>("head") ?? head.Alive()?.All<Model>().FirstOrDefault(), headGloss);
        Shine(body.Alive()?.Find<Model>("body"), bodyGloss);
        Shine(body.Alive()?.Find<Model>("shirt"), shirtGloss);

        static void Shine(Model? part, float gloss) => part?.Material.Set("_Glossiness", gloss);
    }

    // Timelines are started by `PlayTimeline` on the same node.
    public void PauseTimeline() => playableDirector.Pause();
    public void ResumeTimeline() => playableDirector.Resume();

    public void SwitchTimeline(string name, bool stopConversation)
    {
        if (stopConversation) StopConversation();
        playableDirector.Timeline = LoadTimeline($"{folder}{name}.playable");
        playableDirector.StartTime = 0;
        InitTracks(playableDirector);
        playableDirector.Play();
    }

    /// <summary>Resumes or pauses the timeline.</summary>
    public void SwitchTimeline(bool resume)
    {
        if (playableDirector.Playing) playableDirector.Speed = resume ? 1 : 0;
    }

    public void TimeTravel(float time, int entry)
    {
        playableDirector.Time = time;
        if (entry != 0) dialogue.GoTo(entry);
    }

    /// <summary>Jumps to the next clip on the first track of the conversation.</summary>
    public void SkipToNextClips()
    {
        if (SequenceCode != "")
        {
            dialogue.Play(SequenceCode);
            SequenceCode = "";
        }
        if (notSkip > 0) notSkip--;
        else if (dialogTracks is [var first, ..] && first.Clips.Find(clip => clip.Start > playableDirector.Time) is { } next)
            playableDirector.Time = next.Start;
        SwitchTimeline(true);
    }
}
