using System.Globalization;
using System.Xml;
using Simulation;

namespace Game.Tests;

/// <summary>Plays all lessons: with users who follow the instructions, with users who never do, and with damaged files.</summary>
public sealed partial class LessonTests
{
    /// <summary>Simulates a user: receives what a lesson shows, and responds with input.</summary>
    abstract class Pupil(int seed) : IUserInput, ILessonPanel, IMatchView
    {
        protected readonly Random random = new(seed);
        public MatchSimulation Match = null!;
        public MatchRecorder Lesson = null!;
        public MatchRunner Runner = null!;
        /// <summary>The current instruction, and for how many seconds it has been shown.</summary>
        protected ButtonFunction? Key;
        protected string Instruction = "";
        protected FixVector3? Target;
        /// <summary>Whether a ring or an arrow marks a position.</summary>
        public bool HasTarget => Target != null;
        protected double SecondsShown;
        public int Buttons { get; protected set; }
        protected FixVector3 Stick;
        public bool IsSteering => Stick != default;
        public SwipeDirection Swipe { get; protected set; }
        public bool IsClicking { get; protected set; }
        /// <summary>Presses Enter as long as a dialog is open.</summary>
        public virtual bool IsConfirming => HasDialog;
        protected bool HasDialog;
        public int Choices, Finished, Missed, Introductions, Introduced = -1;
        public bool Left, IsLessonRemembered, SeesTips;
        /// <summary>Everything that the panel has shown, in this order.</summary>
        public readonly List<string> Seen = [];

        public int AvailableInputs => 1;

        public void Take(FrameInput side0, FrameInput side1) =>
            (side0.buttons, side0.joystickX, side0.joystickY) = (Buttons, (int)Stick.x, (int)Stick.y);

        public void Tick(double delta)
        {
            SecondsShown += delta;
            (Buttons, Stick) = (0, default);
            Act();
        }

        protected abstract void Act();

        public void Show(in MatchSignal signal) => Lesson.Show(signal);

        void ILessonPanel.Say(string text, ButtonFunction? key, int gesture)
        {
            (Instruction, Key, SecondsShown) = (text, key, 0);
            Seen.Add(text);
        }
        void ILessonPanel.ClearSentence() => (Instruction, Key, Target) = ("", null, null);
        void ILessonPanel.ShowTargetArrow(float x, float y, float z) => Target = new((long)(x * 10000), (long)(z * 10000), 0);
        void ILessonPanel.HideTargetArrow() => Target = null;
        float ILessonPanel.ShowGuideDialog(int id, float interval)
        {
            HasDialog = true;
            Seen.Add($"says {id}");
            return interval;
        }
        void ILessonPanel.HideGuideDialog() => HasDialog = false;
        void ILessonPanel.ShowPlayerInfo(int id)
        {
            Introduced = id;
            Seen.Add($"man {id}");
        }
        void ILessonPanel.HidePlayerInfo() => Introductions++;
        void ILessonPanel.ShowTips(string tip1, string tip2, string tip3, int buttonIndex)
        {
            SeesTips = true;
            Seen.Add("tip " + tip1);
        }
        void ILessonPanel.HideTips() => SeesTips = false;
        void ILessonPanel.ShowGuideCD(int seconds, string text) => Seen.Add($"{seconds} {text}");
        void ILessonPanel.ShowSkip() => Seen.Add("skip");
        void ILessonPanel.ShowExit(Action leaves) => Seen.Add("way out");
        void ILessonPanel.HideExit() => Seen.Add("no way out");
        void ILessonPanel.HideSkip() { }
        void ILessonPanel.ShowTeamChoice() => OnChoiceTeam!(1);
        void ILessonPanel.InitGuideChoice(XmlNodeList choices) { }

        void ILessonPanel.ShowGuideChoice(int choiceMask, int lastFinishIndex)
        {
            Choices++;
            if (choiceMask == 3) Left = true;
            else OnChoice!(choiceMask == 1 ? 1 : 0);
        }

        void ILessonPanel.HideGuideChoice() { }
        void ILessonPanel.UpdateGuideFinish(string title, string score, string reward) { }

        void ILessonPanel.ShowGuideFinish(bool success, string performance)
        {
            Finished++;
            if (!success) Missed++;
            OnClickTrainingReward!();
        }

        void ILessonPanel.ShowCtrlBtn(int btnMask, bool showSkill) { }
        void ILessonPanel.ActivateCanvasMask() { }
        void ILessonPanel.DeactiveGuideUI() { }
        void ILessonPanel.SkipRepeatedPages() => IsLessonRemembered = true;
        public Action<int>? OnChoice { get; set; }
        public Action<int>? OnChoiceTeam { get; set; }
        public Action? CompleteTraining { get; set; }
        public Action? SkipRecord { get; set; }
        public Action? OnClickTrainingReward { get; set; }
    }

    /// <summary>A user who reads for about half a second, then follows the instruction.</summary>
    class Obedient(int seed) : Pupil(seed)
    {
        readonly double holdTime = seed % 2 == 0 ? 0.1 : 0.6;
        double readingTime = 0.5;
        string lastInstruction = "";

        protected override void Act()
        {
            if (Instruction != lastInstruction) (lastInstruction, readingTime) = (Instruction, 0.35 + random.NextDouble() * 0.3);
            if (Instruction == "" && Target == null || SecondsShown < readingTime) return;
            MatchPlayer me = Match.GetTeam(0)!.GetActiveSlotPlayer() ?? Match.GetTeam(0)!.GetControlledPlayer();
            FixVector3 at = me.GetPosition(), ball = Match.GetBall().CurrentPos().FlattenZ(),
                goal = new(Match.Defines.pitchHalfWL, 0, 0);
            bool hasBall = Match.GetPossessionPlayer() == me;
            switch (Key)
            {
                case ButtonFunction.e_ButtonFunction_Up or ButtonFunction.e_ButtonFunction_Sprint:
                    Go(Target is { } there ? there - at : FixVector3.UnitX);
                    if (Key == ButtonFunction.e_ButtonFunction_Sprint) Press(Key.Value);
                    break;
                case ButtonFunction.e_ButtonFunction_Pressure:
                    Go(ball - at);
                    Press(Key.Value);
                    break;
                case ButtonFunction.e_ButtonFunction_Sliding:
                    Go(ball - at);
                    if (FixVector3.Distance(ball, at) < 22000) Tap(Key.Value);
                    else Press(ButtonFunction.e_ButtonFunction_Pressure);
                    break;
                case ButtonFunction.e_ButtonFunction_Shot:
                    Go(goal - at);
                    Tap(Key.Value);
                    break;
                case { } pass:
                    MatchPlayer? teammate = Match.GetTeam(0)!.GetPlayers()
                        .Where(man => man != me && man.IsOnPitch() && !man.IsGoalkeeper() && man.GetPosition().x > at.x - 20000)
                        .MinBy(man => FixVector3.Distance(man.GetPosition(), at));
                    if ((Target ?? teammate?.GetPosition()) is { } position) Go(position - at);
                    Tap(pass);
                    break;
                case null:
                    // The instruction is to score: run towards the goal, then shoot.
                    Go((hasBall ? goal : ball) - at);
                    if (hasBall && FixVector3.Distance(goal, at) < 190000) Tap(ButtonFunction.e_ButtonFunction_Shot);
                    break;
            }
        }

        void Go(FixVector3 way) => Stick = way.NormalizedOr(default);
        void Press(ButtonFunction button) => Buttons |= 1 << (int)button;

        /// <summary>Presses the button again and again, each time for 0.1 s, or for 0.6 s like users who believe that more is
        /// better.</summary>
        void Tap(ButtonFunction button)
        {
            if ((SecondsShown - readingTime) % 0.8 < holdTime) Press(button);
        }
    }

    /// <summary>A user who runs the wrong way and presses random buttons.</summary>
    sealed class Stubborn(int seed) : Pupil(seed)
    {
        protected override void Act()
        {
            Stick = FixVector3.NegUnitX;
            if (random.Next(20) == 0) Buttons = 1 << random.Next(4, 16);
        }
    }

    /// <summary>A user who concedes a goal in the first attempt, and scores without a shot in the next one.</summary>
    sealed class SecondAttemptScorer() : Pupil(1)
    {
        int goals;

        protected override void Act()
        {
            Stick = FixVector3.NegUnitX;
            if (Instruction == "" || goals == 1 && Match.GetStatistics().GetGoalCount(1) > 0 || goals > 1) return;
            Match.GetStatistics().AddGoalCount(1 - goals++);
        }
    }

    sealed class Idle() : Pupil(1)
    {
        public override bool IsConfirming => false;
        protected override void Act() { }
    }

    /// <summary>A user who skips every scene.</summary>
    sealed class Skipper() : Pupil(1)
    {
        protected override void Act() => Lesson.SkipScene();
    }

    /// <summary>Plays a lesson. Returns the seconds until it was over.</summary>
    static double Play(string name, Pupil pupil, double maxSeconds, Func<string, byte[]?>? files = null, bool? isTraining = null)
    {
        GameContent content = GameContent.Instance;
        int define = content.Tables.MatchDefine.Find(row => row.RecorderProcess == name)!.ID;
        MatchOptions options = content.Options(5).WithMatchDefine(define);
        options = options with { UserSide = 0, AILevel = 40, IsTraining = isTraining ?? name != "First" };
        MatchSimulation match = new(options, content.LineUp("redmoor"), content.LineUp("bluehaven"));
        MatchRunner? runner = null;
        MatchRecorder lesson = new(pupil, pupil, pupil, operation => runner!.Queue(operation), files ?? Read);
        (pupil.Match, pupil.Lesson) = (match, lesson);
        pupil.Runner = runner = new(match, lesson, pupil);
        lesson.Init(match);
        const double tick = 1.0 / 30;
        double time = 0;
        for (; time < maxSeconds && lesson.Enable && !pupil.Left; time += tick)
        {
            pupil.Tick(tick);
            lesson.Process((float)tick);
            runner.StepsPerTick = lesson.ProcessNum;
            runner.Tick();
        }
        return time;
    }

    static byte[]? Read(string name)
    {
        string folder = Path.Combine(GameContent.FindFolder(), MatchRecorder.Folder);
        return new[] { ".xml", ".txt" }.Select(ending => Path.Combine(folder, name + ending))
            .FirstOrDefault(File.Exists) is { } file ? File.ReadAllBytes(file) : null;
    }

    static readonly string[] lessons = ["First", "Drill13", "Drill14", "Drill15", "Drill16"];

    /// <summary>Names the scenes that no longer work after a change to the match. To repair one, move a player in its
    /// `Place`.</summary>
    [Fact]
    public void FollowingTheInstructionsCompletesEveryScene()
    {
        List<string> faults = [];
        Parallel.ForEach(lessons.SelectMany(_ => new[] { 1, 2 }, (name, seed) => (name, seed)),
            new() { MaxDegreeOfParallelism = 2 }, attempt =>
        {
            Obedient pupil = new(attempt.seed);
            double time = Play(attempt.name, pupil, 150);
            string summary =
                $"{attempt.name} with seed {attempt.seed}, {time:0} s: {(time < 150 ? "" : "stuck in " + pupil.Lesson.Scene)} "
                + $"{string.Join("; ", pupil.Lesson.SkippedScenes)}, {pupil.Missed} missed goals";
            lock (faults)
                // A scene that only asks for a shot has to end with a goal. With opponents in the way, the chance may be missed.
                if (time >= 150 || pupil.Lesson.SkippedScenes.Count > 0 || attempt.name == "Drill14" && pupil.Missed > 0
                    || attempt.name == "First" && (pupil.Match.GetStatistics().GetGoalCount(0) < 2 || !pupil.IsLessonRemembered))
                    faults.Add(summary);
        });
        Assert.True(faults.Count == 0, string.Join('\n', faults));
    }

    [Fact]
    public void IgnoringTheInstructionsNeverBlocksALesson() =>
        Parallel.ForEach(new[] { "First", "Drill15" }, new() { MaxDegreeOfParallelism = 2 }, name =>
    {
        Stubborn pupil = new(3);
        Assert.True(Play(name, pupil, 400) < 400, $"{name} stopped in {pupil.Lesson.Scene}.");
    });

    /// <summary>Regression: users had to score again, up to three times, and all these goals counted.</summary>
    [Fact]
    public void AGoalCompletesAShotAndFailedAttemptsAreUndone()
    {
        byte[] script = Script("<Event Name='ClickButton' Button='Shot' TimeOut='+1' Text='Shoot.'/>");
        SecondAttemptScorer pupil = new();
        Assert.True(Play("First", pupil, 30, name => name == "First" ? script : Read(name)) < 30);
        MatchStatistics statistics = pupil.Match.GetStatistics();
        Assert.Equal((1, 0, 0), (statistics.GetGoalCount(0), statistics.GetGoalCount(1), pupil.Lesson.SkippedScenes.Count));
    }

    /// <summary>Regression: users who needed a second attempt never heard what the coach says after it.</summary>
    [Fact]
    public void ASecondAttemptRepeatsNoLinesAndLeavesNoneOut()
    {
        byte[] script = Script("<Event Name='Dialog' ID='13'/>"
            + "<Event Name='ClickButton' Button='Shot' TimeOut='+1' Text='Shoot.'/><Event Name='Dialog' ID='3'/>");
        SecondAttemptScorer pupil = new();
        Play("First", pupil, 30, name => name == "First" ? script : Read(name));
        Assert.Equal(["says 13", "says 3"], pupil.Seen.Where(text => text.StartsWith("says", StringComparison.Ordinal)));
    }

    /// <summary>Regression: half-time interrupted the last scene of the first lesson.</summary>
    [Fact]
    public void TheScenesOfTheFirstLessonEndBeforeHalfTime()
    {
        // Until the next attempt begins.
        const double pause = 2;
        XmlDocument lesson = new();
        lesson.LoadXml(System.Text.Encoding.UTF8.GetString(Read("First")!));
        double minutesPerSecond =
            90.0 / GameContent.Instance.Tables.MatchDefine.Find(row => row.RecorderProcess == "First")!.MatchTimeNormal;
        foreach (XmlElement scene in lesson.GetElementsByTagName("Record"))
        {
            string clock = "0:" + scene["Place"]!.GetAttribute("Clock");
            double start = TimeSpan.Parse(clock, CultureInfo.InvariantCulture).TotalMinutes,
                seconds = scene.GetElementsByTagName("Event").Cast<XmlElement>().Sum(step =>
                    double.TryParse(step.GetAttribute("TimeOut"), CultureInfo.InvariantCulture, out double limit) ? limit : 0);
            Assert.True(start + (seconds + pause) * minutesPerSecond < 45, scene.GetAttribute("ID"));
        }
    }

    const string oneScene = "<Lesson SkipKickOff='1'><Record ID='run' NextID=''>{0}</Record></Lesson>";
    static byte[] Script(string events) => System.Text.Encoding.UTF8.GetBytes(string.Format(oneScene, events));

    /// <summary>Whatever is wrong with a lesson, the match continues without it.</summary>
    [Theory]
    [InlineData("no script")]
    [InlineData("half a script")]
    [InlineData("no record")]
    [InlineData("half a record")]
    [InlineData("another number of players")]
    [InlineData("an unknown button")]
    [InlineData("an unknown event")]
    public void TheMatchContinuesWithoutADamagedLesson(string error)
    {
        byte[]? Files(string name) => (name, error) switch
        {
            ("First", "no script") or ("run", "no record") => null,
            ("First", "half a script") => Read("First")![..500],
            ("First", "an unknown button") => Script("<Event Name='ClickButton' Button='Pas' Text='Pass.'/>"),
            ("First", "an unknown event") => Script("<Event Name='Dialogue' ID='1'/>"),
            ("run", "half a record") => Read("run")![..300],
            ("run", "another number of players") => Read("13a"),
            _ => Read(name),
        };
        Stubborn pupil = new(2);
        Play("First", pupil, 20, Files);
        MatchSimulation match = pupil.Match;
        Assert.False(pupil.Lesson.Enable);
        MatchRunner runner = new(match, pupil, pupil);
        ulong before = match.GetMatchTimeMs();
        for (int i = 0; i < 600; i++) runner.Tick();
        Assert.True(match.GetMatchTimeMs() > before + 10000);
        Assert.True(match.GetMatchClock() > 2000);
        Assert.Equal(MatchRecorderState.None, match.Lesson.RecorderState);
    }

    [Fact]
    public void SkippedDrillsEndWithoutPraise()
    {
        Skipper pupil = new();
        Assert.True(Play("Drill13", pupil, 20) < 20);
        Assert.Equal((3, 0), (pupil.Choices, pupil.Finished));
    }

    [Fact]
    public void ChoosingAClubLeadsToItsScene()
    {
        const string script =
            "<Lesson><Record ID='run' NextID='pass'><Event Name='TeamChoice' Choice='pass|shoot' Dialog='1|1'/></Record>"
            + "<Record ID='pass'/><Record ID='shoot'><Event Name='FreeControl' TimeOut='+9'/></Record></Lesson>";
        Stubborn pupil = new(2);
        Play("First", pupil, 8, name => name == "First" ? System.Text.Encoding.UTF8.GetBytes(script) : Read(name));
        Assert.Equal("shoot", pupil.Lesson.Scene);
    }

    /// <summary>The introduction is shown once, while the match is stopped. The instruction follows.</summary>
    [Fact]
    public void APlayerIsIntroducedBeforeHeIsNeeded()
    {
        Idle pupil = new();
        byte[] script = Script("<Event Name='ShowPlayerInfo' Player='9'/><Event Name='ClickButton' Button='Pass' Player='10'/>");
        Play("First", pupil, 2, name => name == "First" ? script : Read(name));
        Assert.Equal((8, 0, 0), (pupil.Introduced, pupil.Introductions, pupil.Lesson.ProcessNum));
        ulong clock = pupil.Match.GetMatchTimeMs();
        Play("First", pupil, 7, name => name == "First" ? script : Read(name));
        Assert.Equal((9, 2, 3), (pupil.Introduced, pupil.Introductions, pupil.Lesson.ProcessNum));
        Assert.InRange(pupil.Match.GetMatchTimeMs(), clock + 1000, clock + 2500);
    }

    /// <summary>A scene whose recorded input runs forward for 1.35 s, and presses these buttons at the beginning.</summary>
    static Func<string, byte[]?> Recorded(string events, int buttons = 0) => name =>
    {
        if (name == "First") return Script(events);
        InputRecord original = InputRecord.Read(Read(name)!, 22);
        InputRecord record = new()
        {
            RandomState = original.RandomState, AiLevel = original.AiLevel, Ball = original.Ball, Holder = original.Holder,
            Clock = original.Clock, Positions = original.Positions,
        };
        for (int i = 0; i < 45; i++) record.Inputs.Add(new() { joystickX = 10000, buttons = i is > 4 and < 8 ? buttons : 0 });
        using MemoryStream stream = new();
        record.Write(stream);
        return stream.ToArray();
    };

    [Fact]
    public void TheUserTakesOverWhenTheRecordedInputEnds()
    {
        Func<string, byte[]?> files = Recorded("<Event Name='FreeControl' Time='+1.2' TimeOut='+1'/>");
        Idle pupil = new();
        Play("First", pupil, 1.3, files);
        MatchPlayer man = pupil.Match.FindPlayerById(6)!;
        Assert.True(man.GetPosition().x > -126000 + 20000, man.GetPosition().ToString());
        pupil = new();
        Assert.InRange(Play("First", pupil, 20, files), 2, 3);
        Assert.Same(pupil.Match.DeviceController,
            pupil.Match.GetTeam(0)!.GetActiveSlotPlayer()!.GetHumanController()!.GetInputController());
    }

    [Fact]
    public void TheUserCompletesWhatTheRecordedInputHasBegun()
    {
        Obedient pupil = new(1);
        Assert.True(Play("First", pupil, 20, Recorded("<Event Name='MoveTo' PosX='2' PosY='2' Reach='3' Text='Run.'/>")) < 20);
        Assert.Empty(pupil.Lesson.SkippedScenes);
    }

    [Fact]
    public void ARecordedPassDoesNotCountAsTheUsers()
    {
        Idle pupil = new();
        Play("First", pupil, 6, Recorded("<Event Name='ClickButton' Button='Pass' Time='+1.3' Text='And now you. Pass.'/>",
            1 << (int)ButtonFunction.e_ButtonFunction_ShortPass));
        Assert.True(pupil.Lesson.Enable);
    }

    /// <summary>Regression: after the match had been stopped, control went back from the user to the recorded input, and the
    /// scene ended with that.</summary>
    [Fact]
    public void TheUserKeepsControlAfterAStopOfTheMatch()
    {
        Idle pupil = new();
        Play("First", pupil, 6, Recorded("<Event Name='FreeControl' Time='+0.3' TimeOut='+0.3'/>"
            + "<Event Name='ClickButton' Button='Pass' Player='9'/>"));
        Assert.Equal((1, true, MatchRecorderState.None), (pupil.Introductions, pupil.Lesson.Enable, pupil.Lesson.RecorderState));
    }

    [Fact]
    public void SlowMotionMarksItsPlayerAndLeavesNothingBehind()
    {
        byte[] script = Script("<Event Name='SlowMotion' EndTime='+5'><Tip Target='10' Text1='He waits.'/></Event>");
        Idle pupil = new();
        Play("First", pupil, 1, name => name == "First" ? script : Read(name));
        Assert.True(pupil.SeesTips && pupil.HasTarget);
        pupil.Lesson.SkipScene();
        pupil.Lesson.Process(0.03f);
        Assert.False(pupil.SeesTips || pupil.HasTarget);
    }

    /// <summary>Regression: while the user read, the opponents ran away with the ball, and stood still at the other
    /// end.</summary>
    [Fact]
    public void AfterSlowMotionTheMatchWaitsForTheUser()
    {
        byte[] script = Script("<Event Name='SlowMotion' EndTime='+0.4'/><Event Name='ClickButton' Button='Pass' Text='Pass.'/>");
        Assert.Equal(TimeAfter(6), TimeAfter(9));

        ulong TimeAfter(double seconds)
        {
            Idle pupil = new();
            Play("First", pupil, seconds, name => name == "First" ? script : Read(name));
            Assert.Contains("Pass.", pupil.Seen);
            return pupil.Match.GetMatchTimeMs();
        }
    }

    sealed class Swiper(SwipeDirection direction) : Pupil(1)
    {
        protected override void Act() => Swipe = SecondsShown > 0.5 && Instruction != "" ? direction : SwipeDirection.None;
    }

    [Fact]
    public void ASwipeAloneIsEnoughWhenNoButtonIsRequested()
    {
        byte[] script = Script("<Event Name='SwipeUp' Text='Up.'/>");
        byte[]? Files(string name) => name == "First" ? script : Read(name);
        Swiper pupil = new(SwipeDirection.Up);
        Assert.InRange(Play("First", pupil, 5, Files), 0.5, 3);
        Assert.Empty(pupil.Lesson.SkippedScenes);
        Assert.Equal(5, Play("First", new Swiper(SwipeDirection.Down), 5, Files), 0);
    }

    /// <summary>A user who runs over the touchline with the ball.</summary>
    sealed class Runaway() : Pupil(1)
    {
        protected override void Act() => Stick = -FixVector3.UnitY;
    }

    /// <summary>A user who loses the ball, and has to repeat the scene.</summary>
    sealed class BallLoser() : Pupil(1)
    {
        FixVector3 before;
        /// <summary>Distance between the ball and the player's feet at the beginning of the second attempt.</summary>
        public long? BallDistance;

        protected override void Act()
        {
            FixVector3 ball = Match.GetBall().CurrentPos().FlattenZ();
            if (before != default && FixVector3.Distance(ball, before) > 50000 && Match.GetPossessionPlayer() is { } man)
                BallDistance ??= FixVector3.Distance(ball, man.GetPosition());
            before = ball;
            Stick = -FixVector3.UnitY;
        }
    }

    /// <summary>The next attempt begins nearer to the goal. Regression: with few players on the pitch, it began without the
    /// ball.</summary>
    [Fact]
    public void TheNextAttemptStartsWithTheBall()
    {
        const string script = "<Lesson SkipKickOff='1'><Record ID='14a'><Event Name='Goal' TimeOut='+9'/></Record></Lesson>";
        BallLoser pupil = new();
        Play("Drill14", pupil, 20, name => name == "Drill14" ? System.Text.Encoding.UTF8.GetBytes(script) : Read(name), false);
        Assert.InRange(pupil.BallDistance ?? long.MaxValue, 0, 15000);
    }

    [Fact]
    public void FreePlayBeginsOnceTheInstructionHasBeenRead()
    {
        byte[] script = Script("<Event Name='FreeControl' TimeOut='+2' Text='Play.'/>");
        byte[]? Files(string name) => name == "First" ? script : Read(name);
        Assert.Equal(10, Play("First", new Idle(), 10, Files), 0);
        Assert.InRange(Play("First", new Runaway(), 10, Files), 2, 5);
    }

    /// <summary>Regression: users who failed and then skipped the scene in the pause menu got it again.</summary>
    [Fact]
    public void AFailedSceneCanBeSkippedBeforeItIsRepeated()
    {
        const string script = "<Lesson><Record ID='run' NextID='pass'><Event Name='Goal' TimeOut='+0.1'/></Record>"
            + "<Record ID='pass'><Event Name='FreeControl' TimeOut='+9'/></Record></Lesson>";
        Runaway pupil = new();
        Play("First", pupil, 0.8, name => name == "First" ? System.Text.Encoding.UTF8.GetBytes(script) : Read(name));
        Assert.Equal("run", pupil.Lesson.Scene);
        pupil.Lesson.SkipScene();
        for (int i = 0; i < 2; i++) pupil.Lesson.Process(0.5f);
        Assert.Equal("pass", pupil.Lesson.Scene);
    }

    /// <summary>Leaves the lesson 11 s after its beginning, before the players are moved to their positions for the throw-in, or
    /// after 15 s, when the referee has whistled for it.</summary>
    [Theory]
    [InlineData(11)]
    [InlineData(15)]
    public void LeavingALessonWhileTheBallIsOutContinuesWithAThrowIn(int seconds)
    {
        Runaway pupil = new();
        byte[] script = Script("<Event Name='FreeControl' TimeOut='+60'/>");
        Play("First", pupil, seconds, name => name == "First" ? script : Read(name));
        MatchSimulation match = pupil.Match;
        Assert.False(match.IsClockRunning());
        ulong clock = match.GetMatchClock();
        pupil.Lesson.SkipLesson();
        pupil.Lesson.Process(0.03f);
        // Counts ticks, since the match time stops during goal replays.
        for (int tick = 0; tick < 1200 && match.GetMatchClock() <= clock + 2000; tick++) pupil.Runner.Tick();
        Assert.True(match.GetMatchClock() > clock + 2000);
    }

    /// <summary>Regression: the clock stops while the ball is out of play, and lessons that waited for a time on the clock did
    /// not continue.</summary>
    [Theory]
    [InlineData("<Event Name='FreeControl' TimeOut='1700'/>")]
    [InlineData("<Event Name='ClickButton' Button='Pass' Time='1700'/>")]
    public void TimesOnTheScoreboardAreReachedWhileTheBallIsOut(string events)
    {
        byte[] script = Script(events);
        Assert.True(Play("First", new Runaway(), 60, name => name == "First" ? script : Read(name)) < 60);
    }

    [Fact]
    public void ARecordHasOneFrameForEachThirtyMilliseconds()
    {
        string file = Path.Combine(Path.GetTempPath(), $"record-{Guid.NewGuid()}.txt");
        GameContent content = GameContent.Instance;
        MatchSimulation match =
            new(content.Options(5) with { UserSide = 0, TickRate = 60 }, content.LineUp("redmoor"), content.LineUp("bluehaven"));
        Stubborn pupil = new(1);
        SceneRecorder recorder = new(match, pupil, pupil, _ => { });
        MatchRunner runner = new(match, recorder);
        runner.RunUntil(9000);
        // The user steers from the first moment on.
        pupil.Tick(0.01);
        Assert.True(recorder.StartRecord());
        ulong from = match.GetMatchTimeMs();
        runner.RunUntil(12000);
        recorder.StopRecord(file);
        int frames = InputRecord.Read(File.ReadAllBytes(file), 22).Inputs.Count;
        Assert.InRange(frames, (int)(match.GetMatchTimeMs() - from) / 30 - 1, (int)(match.GetMatchTimeMs() - from) / 30 + 1);

        // The ball is out of play, so the scene begins with the restart.
        while (match.IsHoldFlagSet()) runner.Tick();
        Assert.True(recorder.StartRecord());
        runner.RunUntil(match.GetReferee().GetRestartState().beginTime + 300);
        recorder.StopRecord(file);
        InputRecord restart = InputRecord.Read(File.ReadAllBytes(file), 22);
        Assert.Equal(match.GetSetPieceType(), restart.SetPiece);
        frames = restart.Inputs.Count;
        Assert.InRange(frames, 8, 12);

        // A player is missing, so nothing is recorded, and the previous record stays.
        match.GetTeam(0)!.GetPlayerAt(4).SendOff();
        runner.RunUntil(match.GetMatchTimeMs() + 4000);
        if (match.GetTeam(0)!.GetPlayerAt(4).IsOnPitch()) match.GetTeam(0)!.GetPlayerAt(4).LeaveMatch();
        Assert.False(recorder.StartRecord());
        recorder.StopRecord(file);
        Assert.Equal(frames, InputRecord.Read(File.ReadAllBytes(file), 22).Inputs.Count);
        File.Delete(file);
    }

    /// <summary>A user who sprints, and taps the button for a pass twice within 0.2 s, once per second.</summary>
    sealed class Tapper() : Pupil(1)
    {
        protected override void Act()
        {
            Stick = FixVector3.UnitX;
            Buttons = 1 << (int)ButtonFunction.e_ButtonFunction_Sprint;
            if ((int)(SecondsShown * 30) % 30 is 0 or 1 or 5 or 6) Buttons |= 1 << (int)ButtonFunction.e_ButtonFunction_ShortPass;
        }
    }

    [Fact]
    public void TwoTapsDuringASprintAreRecordedAsASkill()
    {
        GameContent content = GameContent.Instance;
        MatchOptions options = content.Options(5) with { UserSide = 0 };
        MatchSimulation match = new(options, content.LineUp("redmoor"), content.LineUp("bluehaven"));
        Tapper pupil = new();
        SceneRecorder recorder = new(match, pupil, pupil, _ => { });
        MatchRunner runner = new(match, recorder);
        runner.RunUntil(9000);
        Assert.True(recorder.StartRecord());
        for (int i = 0; i < 90; i++)
        {
            pupil.Tick(1 / 30.0);
            runner.Tick();
        }
        string file = Path.GetTempFileName();
        recorder.StopRecord(file);
        List<FrameInput> frames = InputRecord.Read(File.ReadAllBytes(file), 22).Inputs;
        File.Delete(file);
        Assert.InRange(frames.Count(frame => frame.swipe == SwipeDirection.Up), 2, 9);
    }

    [Fact]
    public void ALessonWaitsForAnIdleUser()
    {
        Idle pupil = new();
        Assert.Equal(60, Play("First", pupil, 60), 0);
        Assert.Equal("run", pupil.Lesson.Scene);
    }
}
