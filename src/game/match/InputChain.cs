using Simulation;

namespace Game;

/// <summary>Passes input to the `MatchRunner`, which plays the match. In a local match, the input of the user or of a recording
/// is recorded, and passes through the lesson if there is one. In an online match, input comes from the server.</summary>
sealed class InputChain : IDisposable
{
    readonly MatchSetup setup;
    readonly LocalUserInput controls;
    readonly MatchInputRecorder? matchRecorder;

    /// <summary>Input of the user or of a recording, before a lesson changes it. Also used to create a match that begins later
    /// than at kick-off.</summary>
    public IMatchInput Source { get; }
    /// <summary>Connection to the other user. `null` in a local match.</summary>
    public OnlineSession? OnlineSession { get; private set; }
    /// <summary>Runs the lesson. `null` in all other matches.</summary>
    public MatchRecorder? Lesson { get; private set; }
    /// <summary>Records scenes for new lessons. `null` in online matches and without a user.</summary>
    public SceneRecorder? SceneRecorder { get; private set; }

    public InputChain(MatchSetup setup, LocalUserInput controls)
    {
        (this.setup, this.controls, Source) = (setup, controls, controls);
        if (setup.Recording != null) (setup.Recording.NextInput, Source) = (controls, setup.Recording);
        matchRecorder = MatchInputRecorder.Start(Source, setup);
        Source = matchRecorder ?? Source;
    }

    /// <summary>Connects the user's input, the lesson and the recorders to a newly created match. Returns the runner that plays
    /// the match.</summary>
    public MatchRunner Connect(Launch launch, MatchSimulation match, CameraFollow camera)
    {
        controls.Attach(match, camera);
        if (setup.Connection != null)
        {
            OnlineSession = new(setup, match, launch.Signals, controls);
            return OnlineSession.Online.Runner;
        }
        if (setup.UserSide < 0) return new(match, Source, launch.Signals);
        IMatchInput input = Source;
        if (match.Options.RecorderEnable && launch.LessonPanel != null)
        {
            MatchRecorder lesson = new(input, controls, launch.LessonPanel, launch.Queue);
            if (lesson.Init(match))
            {
                launch.Signals.On(MatchSignalKind.Goal, launch, signal => lesson.Show(signal));
                launch.Signals.On(MatchSignalKind.KickSound, launch, signal => lesson.Show(signal));
                input = Lesson = lesson;
            }
        }
        SceneRecorder = new(match, input, controls, launch.Queue);
        if (Lesson != null) Lesson.SceneBegins += SceneRecorder.BeginScene;
        return new(match, SceneRecorder, launch.Signals);
    }

    /// <summary>Reads the user's input and advances the lesson. Call once per tick, before the match advances. `hasMenu`: a menu
    /// is open over the match. `isVisible`: the first frame has been drawn, so that the lesson can begin.</summary>
    public void Update(bool hasMenu, bool isVisible)
    {
        controls.Read();
        OnlineSession?.Update(hasMenu);
        SceneRecorder?.Process();
        if (!isVisible || SceneRecorder is { IsWaiting: true } || Lesson == null) return;
        bool wasStopped = Lesson.ProcessNum == 0;
        Lesson.Process(App.Delta);
        // Keys pressed while the lesson had stopped the match were not meant for play.
        if (wasStopped && Lesson.ProcessNum > 0) controls.DiscardPresses();
    }

    /// <summary>Returns how many steps to play in this tick: `count`, or fewer if a lesson stops the match or slows it
    /// down.</summary>
    public int LimitSteps(int count) =>
        SceneRecorder is { IsWaiting: true } ? 0 : Math.Min(count, Lesson?.ProcessNum ?? count);

    /// <summary>Writes all input so far to the recording of this match.</summary>
    public void FlushRecording() => matchRecorder?.Flush();

    public void Dispose()
    {
        controls.Detach();
        matchRecorder?.Dispose();
        OnlineSession?.Close();
    }
}
