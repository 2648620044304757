using Simulation;

namespace Game;

/// <summary>Carries the input of a match from its source to the `MatchRunner`. In a local match, it comes from the user or a
/// recording, and passes the recorder of the match, the lesson, and the recorder of scenes for lessons. In an online match, it
/// comes from the server.</summary>
sealed class InputChain : IDisposable
{
    readonly MatchSetup setup;
    readonly PlayerInput controls;
    readonly MatchInputRecorder? matchRecorder;

    /// <summary>The start of the chain, which also works before the match exists.</summary>
    public IMatchInput Source { get; }
    /// <summary>`null`: the match is played on this machine only.</summary>
    public OnlineSession? OnlineSession { get; private set; }
    /// <summary>Runs the lesson, if this match is one.</summary>
    public MatchRecorder? Lesson { get; private set; }
    /// <summary>Records scenes for lessons. `null` in online matches and without a user.</summary>
    public SceneRecorder? SceneRecorder { get; private set; }

    public InputChain(MatchSetup setup, PlayerInput controls)
    {
        (this.setup, this.controls, Source) = (setup, controls, controls);
        if (setup.Recording != null) (setup.Recording.NextInput, Source) = (controls, setup.Recording);
        matchRecorder = MatchInputRecorder.Start(Source, setup);
        Source = matchRecorder ?? Source;
    }

    /// <summary>Connects the chain to the match, and returns the runner at its end.</summary>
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
    /// is open over the match. `isVisible`: the first frame of play has been drawn, so the lesson can begin.</summary>
    public void Update(bool hasMenu, bool isVisible)
    {
        controls.Read();
        OnlineSession?.Update(hasMenu);
        SceneRecorder?.Process();
        if (isVisible && SceneRecorder is not { IsWaiting: true }) Lesson?.Process(App.Delta);
    }

    /// <summary>Reduces the number of steps in this tick, because a lesson holds the match or slows it down.</summary>
    public int LimitSteps(int count) =>
        SceneRecorder is { IsWaiting: true } ? 0 : Math.Min(count, Lesson?.ProcessNum ?? count);

    /// <summary>Writes everything played so far to the recording of this match.</summary>
    public void FlushRecording() => matchRecorder?.Flush();

    public void Dispose()
    {
        controls.Detach();
        matchRecorder?.Dispose();
        OnlineSession?.Close();
    }
}
