using Simulation;

namespace Game.Tests;

// Tests of everything that a lesson can ask for or show.
public sealed partial class LessonTests
{
    /// <summary>A user who follows the instructions, including those to swipe.</summary>
    sealed class ObedientSwiper() : Obedient(1)
    {
        protected override void Act()
        {
            base.Act();
            Swipe = SecondsShown < 0.5 ? SwipeDirection.None : Instruction switch
            {
                "Up." => SwipeDirection.Up,
                "Down." => SwipeDirection.Down,
                _ => SwipeDirection.None,
            };
        }
    }

    static Func<string, byte[]?> Lesson(string records) => name =>
        name == "First" ? System.Text.Encoding.UTF8.GetBytes($"<Lesson SkipKickOff='1'>{records}</Lesson>") : Read(name);

    [Fact]
    public void EveryLessonEventWorks()
    {
        const string lesson = "<Record ID='run' NextID='pass' HideCtrl='1' NoPerk='1' Goals='1|2'><Event Name='ShowSkip'/>"
            + "<Event Name='Dialog' ID='1'/><Event Name='ShowPlayerInfo' Player='9'/>"
            + "<Event Name='SlowMotion' EndTime='+0.2' PlayRate='0.5'><Tip Target='10' Text1='He waits.'/></Event>"
            + "<Event Name='CountDown' Second='2' Text='Now.'/><Event Name='Joystick' Dir='0' Text='Run.'/>"
            + "<Event Name='HoldButton' Button='Sprint' Text='Faster.'/>"
            + "<Event Name='MoveTo' PosX='2' PosY='2' Reach='4' Text='There.'/></Record>"
            + "<Record ID='pass' NextID='shoot'><Event Name='SwipeUp' Text='Up.'/><Event Name='SwipeDown' Text='Down.'/>"
            + "<Event Name='ClickButton' Button='Pass' Mate='11' Text='To him.'/><Event Name='FreeControl' TimeOut='+0.5'/>"
            + "<Event Name='TeamChoice' Choice='run|shoot' Dialog='21|22'/></Record>"
            + "<Record ID='shoot' ShotsGoIn='1'><Event Name='Goal' TimeOut='+9' Text='Score.'/><Event Name='Stop'/>"
            + "<Event Name='Dialog' ID='3'/></Record>";
        ObedientSwiper pupil = new();
        double time = Play("First", pupil, 90, Lesson(lesson));
        Assert.True(time < 90, $"The lesson stopped in {pupil.Lesson.Scene} after {string.Join(", ", pupil.Seen)}");
        Assert.Equal(["skip", "says 1", "says 2", "man 8", "tip He waits.", "2 Now.", "Run.", "Faster.", "There.", "Up.", "Down.",
            "To him.", "says 22", "Score."], pupil.Seen);
        Assert.Empty(pupil.Lesson.SkippedScenes);
        Assert.Equal((2, 2), (pupil.Match.GetStatistics().GetGoalCount(0), pupil.Match.GetStatistics().GetGoalCount(1)));
    }

    /// <summary>Regression: Enter did not close a lesson's dialog, and the match waited.</summary>
    [Fact]
    public void DialogsCanBeClosedWithoutTheKeysOfTheMatch()
    {
        const string lesson = "<Record ID='run'><Event Name='Dialog' ID='1'/></Record>";
        Assert.InRange(Play("First", new Runaway(), 20, Lesson(lesson)), 2, 5);
        Assert.Equal(20, Play("First", new Idle(), 20, Lesson(lesson)), 0);
    }

    /// <summary>Clicks for two seconds, then finds the keys.</summary>
    sealed class Clicker() : Pupil(1)
    {
        protected override void Act()
        {
            IsClicking = (int)(SecondsShown * 30) % 30 == 0;
            if (SecondsShown > 2) Stick = FixVector3.UnitY;
        }
    }

    [Fact]
    public void UsersAreOfferedAWayOutAsLongAsTheyOnlyClick()
    {
        Clicker pupil = new();
        Play("First", pupil, 4, Lesson("<Record ID='run'><Event Name='MoveTo' PosX='2' PosY='2' Text='Run.'/></Record>"));
        Assert.Equal(["Run.", "way out", "no way out"], pupil.Seen.Distinct());
        Assert.Equal("no way out", pupil.Seen[^1]);
    }

    [Fact]
    public void SkippingASceneLeadsToTheNextOne()
    {
        Idle pupil = new();
        Func<string, byte[]?> files = Lesson("<Record ID='run' NextID='pass'><Event Name='FreeControl' TimeOut='+9'/></Record>"
            + "<Record ID='pass'><Event Name='FreeControl' TimeOut='+9'/></Record>");
        Play("First", pupil, 1, files);
        pupil.SkipRecord!();
        for (int i = 0; i < 3; i++) pupil.Lesson.Process(0.5f);
        Assert.Equal((true, "pass"), (pupil.Lesson.Enable, pupil.Lesson.Scene));
    }

    /// <summary>Regression: when the user skipped the kick-off, play only started after four seconds.</summary>
    [Fact]
    public void SkippingTheKickOffStartsPlayImmediately()
    {
        using MemoryStream bytes = new();
        new InputRecord().Write(bytes);
        Idle pupil = new();
        Play("First", pupil, 2, name => name == "run" ? bytes.ToArray()
            : Lesson("<Record ID='run'><Event Name='FreeControl' TimeOut='+60'/></Record>")(name));
        Assert.True(pupil.Match.GetMatchClock() > 500, $"{pupil.Match.GetMatchClock()}");
    }

    /// <summary>The match waits until the user steers, since nobody can press the shortcut for recording and move the stick at
    /// the same time.</summary>
    [Fact]
    public void RecordingStartsWithTheFirstMovement()
    {
        GameContent content = GameContent.Instance;
        MatchOptions options = content.Options(5) with { UserSide = 0 };
        MatchSimulation match = new(options, content.LineUp("redmoor"), content.LineUp("bluehaven"));
        Runaway pupil = new();
        MatchRunner? runner = null;
        SceneRecorder recorder = new(match, pupil, pupil, operation => runner!.Queue(operation));
        runner = new(match, recorder);
        runner.RunUntil(9000);
        Assert.True(recorder.StartRecord());
        recorder.Process();
        Assert.True(recorder.IsWaiting);
        string file = Path.GetTempFileName();
        Assert.False(recorder.StopRecord(file));
        Assert.False(recorder.IsWaiting);

        Assert.True(recorder.StartRecord());
        for (int i = 0; i < 30; i++)
        {
            pupil.Tick(1 / 30.0);
            recorder.Process();
            runner.StepsPerTick = recorder.IsWaiting ? 0 : 3;
            runner.Tick();
        }
        Assert.Equal(MatchRecorderState.Recording, match.Lesson.RecorderState);
        Assert.True(recorder.StopRecord(file));
        InputRecord record = InputRecord.Read(File.ReadAllBytes(file), 22);
        File.Delete(file);
        Assert.InRange(record.Inputs.Count, 25, 31);
        Assert.NotEqual(0, record.Inputs[0].joystickY);
    }
}
