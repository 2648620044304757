namespace Engine.Tests;

public class TimeTests
{
    sealed class TestComponent : Component;

    [Theory]
    [InlineData(30)]
    [InlineData(60)]
    public void TimersLastAsLongAtEveryTickRate(int rate)
    {
        using Stage stage = new(rate);
        TestComponent component = new Node("n").Add<TestComponent>();
        bool timer = false, tween = false;
        float last = 0;
        component.After(1, () => timer = true);
        Routine routine = component.Run(Wait(1));
        Tween.Run(component, 1, t => last = t).Ended = () => tween = true;
        stage.Tick(rate - 1);
        Assert.False(timer || tween || routine.IsDone);
        stage.Tick();
        Assert.True(timer && tween && routine.IsDone);
        Assert.Equal(1, last);

        static IEnumerator<Wait> Wait(float seconds) { yield return seconds; }
    }

    [Fact]
    public void SchedulingTheSameCallAgainRestartsItsTimer()
    {
        using Stage stage = new();
        TestComponent component = new Node("n").Add<TestComponent>();
        int calls = 0;
        Action call = () => calls++;
        component.After(0.5f, call);
        stage.Tick(10);
        component.After(0.5f, call);
        stage.Tick(14);
        Assert.Equal(0, calls);
        stage.Tick(30);
        Assert.Equal(1, calls);
        component.Every(0.1f, call, 3);
        stage.Tick(60);
        Assert.Equal(4, calls);
    }

    [Theory]
    [InlineData(0.1f, 600)]
    [InlineData(0.07f, 857)]
    public void RepeatingTimersDoNotDrift(float seconds, int times)
    {
        using Stage stage = new();
        int calls = 0;
        new Node("n").Add<TestComponent>().Every(seconds, () => calls++);
        stage.Tick(30 * 60);
        Assert.Equal(times, calls);
    }

    [Fact]
    public void RoutinesStartAtOnceAndContinueInTheNextTick()
    {
        using Stage stage = new();
        TestComponent component = new Node("n").Add<TestComponent>();
        List<long> ticks = [];
        component.After(0.1f, () => component.Run(Steps()));
        stage.TickUntil(() => ticks.Count > 0);
        Assert.Single(ticks);
        stage.Tick();
        Assert.Equal([ticks[0], ticks[0] + 1], ticks);

        IEnumerator<Wait> Steps()
        {
            ticks.Add(App.TickCount);
            yield return Engine.Wait.NextTick;
            ticks.Add(App.TickCount);
        }
    }

    [Fact]
    public void RoutinesCanWaitForRoutinesAndConditions()
    {
        using Stage stage = new();
        TestComponent component = new Node("n").Add<TestComponent>();
        bool isOpen = false;
        Routine outer = component.Run(Outer());
        stage.Tick(20);
        Assert.False(outer.IsDone);
        isOpen = true;
        stage.Tick(2);
        Assert.True(outer.IsDone);

        IEnumerator<Wait> Outer() { yield return component.Run(Inner()); }
        IEnumerator<Wait> Inner() { yield return Wait.Until(() => isOpen); }
    }

    [Fact]
    public void DeactivatingANodeEndsRoutinesAndPausesTimersAndTweens()
    {
        using Stage stage = new();
        TestComponent component = new Node("n").Add<TestComponent>();
        int calls = 0;
        float progress = 0;
        component.After(0.2f, () => calls++);
        Tween.Run(component.Node, 0.2f, t => progress = t, Ease.Linear);
        Routine routine = component.Run(Long());
        stage.Tick(3);
        component.Node.Active = false;
        stage.Tick(30);
        Assert.True(routine.IsDone);
        Assert.Equal(0, calls);
        Assert.Equal(0.5f, progress, 2);
        component.Node.Active = true;
        stage.Tick(3);
        Assert.Equal(1, calls);
        Assert.Equal(1, progress);

        static IEnumerator<Wait> Long() { yield return 100; }
    }

    /// <summary>A routine that ends early must release what it holds, too.</summary>
    [Fact]
    public void RoutinesRunTheirFinallyBlocksHoweverTheyEnd()
    {
        using Stage stage = new();
        TestComponent component = new Node("n").Add<TestComponent>();
        int held = 0;
        component.Run(Hold(Wait.Until(() => throw new InvalidOperationException("Nobody knows."))));
        component.Run(Hold(100)).Stop();
        stage.Tick(2);
        Assert.Equal(0, held);
        component.Run(Leave());
        stage.Tick(2);
        Assert.Equal(0, held);

        IEnumerator<Wait> Leave()
        {
            held++;
            try
            {
                yield return Wait.NextTick;
                component.StopAll();
                yield return 100;
            }
            finally { held--; }
        }

        IEnumerator<Wait> Hold(Wait wait)
        {
            held++;
            try { yield return wait; }
            finally { held--; }
        }
    }

    /// <summary>The system sends such a signal when it shuts down, for example.</summary>
    [Fact]
    public void TerminationSignalsQuitTheGameNormally()
    {
        if (OperatingSystem.IsWindows()) return;
        string file = Path.Combine(Path.GetTempPath(), $"settings-{Guid.NewGuid():N}.txt");
        using Stage stage = new();
        try
        {
            Settings.File = file;
            Settings.Set("volume", 3);
            // `kill` is built into every shell, but minimal systems do not have it as a program.
            App.Post(() => System.Diagnostics.Process.Start("sh", ["-c", $"kill -TERM {Environment.ProcessId}"]));
            App.Run();
            Assert.Contains("volume=3", File.ReadAllText(file));
        }
        finally
        {
            Settings.File = null;
            File.Delete(file);
        }
    }

    [Fact]
    public void TweensEndWithTheirOwnerAndCanRunBackAndForth()
    {
        using Stage stage = new();
        Node node = new("n"), other = new("m");
        float stopped = 0, swing = -1, peak = 0;
        Tween.Run(node, 1, t => stopped = t);
        Tween tween = Tween.Run(other, 0.5f, t => peak = MathF.Max(peak, swing = t), Ease.Linear).Loop(2, alternates: true);
        stage.Tick(5);
        float before = stopped;
        node.Destroy();
        stage.Tick(40);
        Assert.Equal(before, stopped);
        Assert.False(tween.Running);
        Assert.Equal(0, swing);
        Assert.True(peak > 0.9f);
    }

    sealed class TestClip(Action start) : ClipAsset
    {
        public override ClipBehaviour Create(Director director) => new Behaviour(start);

        sealed class Behaviour(Action start) : ClipBehaviour
        {
            public override void OnStart() => start();
        }
    }

    /// <summary>Regression: the remaining clips of the old timeline still started, and never stopped.</summary>
    [Fact]
    public void AClipCanReplaceTheTimelineThatPlaysIt()
    {
        using Stage stage = new();
        Director director = new Node("n").Add<Director>();
        string started = "";
        Track second = new() { Clips = { new TestClip(() => started += "second ") { Length = 1 } } };
        Track first = new()
        {
            Clips =
            {
                new TestClip(() =>
                {
                    started += "first ";
                    director.Timeline = second;
                    director.Play();
                }) { Length = 1 },
                new TestClip(() => started += "too late ") { Length = 1 },
            },
        };
        director.Timeline = first;
        director.Play();
        stage.Tick(5);
        Assert.Equal("first second ", started);
    }

    [Fact]
    public void TooManySoundsEndTheOldestButNotLoops()
    {
        using Stage stage = new();
        Sound sound = Sound.FromSamples(new float[44100]);
        Speaker first = new Node("first").Add<Speaker>(x => x.Sound = sound),
            crowd = new Node("crowd").Add<Speaker>(x => (x.Sound, x.Loop) = (sound, true));
        first.Play();
        crowd.Play();
        for (int i = 0; i < 100; i++) Mixer.PlayOnce(sound);
        stage.Tick(1);
        Assert.Equal((false, true), (first.Playing, crowd.Playing));
    }

    [Fact]
    public void SoundsLastAsLongWithoutASoundDevice()
    {
        using Stage stage = new();
        Speaker speaker = new Node("n").Add<Speaker>(x => x.Sound = Sound.FromSamples(new float[44100 / 2]));
        speaker.Play();
        Assert.True(speaker.Playing);
        Assert.Equal(15, stage.TickUntil(() => !speaker.Playing));
        speaker.Loop = true;
        speaker.Play();
        stage.Tick(100);
        Assert.True(speaker.Playing);
    }

    [Fact]
    public void PannedSoundsPlayOnTheirSide()
    {
        using Stage stage = new();
        float left = 0, right = 0;
        Mixer.Recorder = samples =>
        {
            for (int i = 0; i < samples.Length; i += 2) (left, right) = (left + samples[i], right + samples[i + 1]);
        };
        try
        {
            Sound sound = Sound.FromSamples([.. Enumerable.Repeat(0.5f, 4410)]);
            new Node("n").Add<Speaker>(x => (x.Sound, x.Pan) = (sound, -1)).Play();
            stage.Tick(2);
        }
        finally { Mixer.Recorder = null; }
        Assert.Equal((true, 0), (left > 0, right));
    }

    [Fact]
    public void SoundsEndEvenIfTheSoundDeviceIsLost()
    {
        using Stage stage = new();
        Speaker speaker = new Node("n").Add<Speaker>(x => x.Sound = Sound.FromSamples(new float[44100 / 2]));
        try
        {
            SoundDevice.IsOpen = true;
            speaker.Play();
            Assert.Equal(15, stage.TickUntil(() => !speaker.Playing));
        }
        finally { SoundDevice.IsOpen = false; }
    }
}
