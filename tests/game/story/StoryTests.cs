using Engine;
using LuaFramework;
using Simulation;

namespace Game.Tests;

/// <summary>Timelines, dialogs, and the matches of the story's episodes.</summary>
public sealed class StoryTests : HeadlessGameTest
{
    static Director Play(string timeline, Action<Node>? prepare = null)
    {
        Node node = new("stage");
        prepare?.Invoke(node);
        Director director = node.Add<Director>(component => component.Timeline = Track.Parse(timeline));
        director.Play();
        return director;
    }

    [Theory]
    [InlineData(60)]
    [InlineData(30)]
    public void AFadeReachesItsTargetAtAnyTickRateAndDuration(int rate)
    {
        int before = App.Rate;
        App.Rate = rate;
        Image? mask = null;
        Play("t\n  m\n    a FadeControlAsset start=0 length=0.5 mask=mask targetalpha=128\n"
            + "    b FadeControlAsset start=1 length=0 mask=mask targetalpha=64",
            node => mask = new Node("mask", node).Add<Image>());
        Ticks(rate * 3 / 4);
        Assert.Equal(128 / 255f, mask!.Color.W, 3);
        Ticks(rate);
        Assert.Equal(64 / 255f, mask.Color.W, 3);
        App.Rate = before;
        Assert.Empty(warnings);
    }

    [Fact]
    public void AClipIgnoresMissingNodesAndDoesTheRest()
    {
        Node? focus = null;
        Director director =
            Play("t\n  m\n    a FocusControlAsset start=0 length=0.2 mask=nobody focus=here tips=nobody transparentmask=nobody "
                + "clicktoskip=true\n    b ResetPosControlAsset start=0 length=0.2\n    c PauseControlAsset start=0.3 length=0.1",
            node => focus = new("here", node) { Active = false });
        Ticks(30);
        Assert.True(focus!.Active);
        Assert.Equal(0, director.Speed);
        Assert.Empty(warnings);
    }

    /// <summary>The next timeline of a story has to run even if it replaces a paused one.</summary>
    [Fact]
    public void APausedTimelineDoesNotPauseTheNextOne()
    {
        Director director = Play("t\n  m\n    a PauseControlAsset start=0 length=0.1");
        Ticks(10);
        Assert.Equal((0, 0), (director.Speed, director.Time));
        director.Timeline = Track.Parse("t\n  m\n    a StateControlAsset start=0 length=1");
        director.Play();
        Ticks(10);
        Assert.True(director.Time > 0.1);
    }

    [Theory]
    [InlineData(TutorialCheckType.ShortPass, PlayerActionType.ShortPass, true)]
    [InlineData(TutorialCheckType.ShortPass, PlayerActionType.Shot, false)]
    [InlineData(TutorialCheckType.LongPass, PlayerActionType.ThroughPass, true)]
    [InlineData(TutorialCheckType.LongPass, PlayerActionType.ChipPass, false)]
    [InlineData(TutorialCheckType.Shoot, PlayerActionType.Shot, true)]
    [InlineData(TutorialCheckType.Shoot, PlayerActionType.Movement, null)]
    [InlineData(TutorialCheckType.Shoot, PlayerActionType.Interfere, null)]
    [InlineData(TutorialCheckType.None, PlayerActionType.ShortPass, false)]
    public void ATutorialStepIsJudgedByTheActionOfTheBallCarrier(TutorialCheckType step, PlayerActionType action,
        bool? expected) =>
        Assert.Equal(expected, MatchCutsceneBehaviour.Judge(step, action));

    public static TheoryData<string, string> Dialogs
    {
        get
        {
            TheoryData<string, string> all = [];
            foreach (string talk in (string[])["TheKey TheKey", "SixtyMinutes SixtyMinutes", "SixtyMinutes Heard",
                "SixtyMinutes NotYet", "FullHouse FullHouse", "FullHouse Lights"])
                all.Add(talk.Split(' ')[0], talk.Split(' ')[1]);
            return all;
        }
    }

    /// <summary>Plays each dialog key by key, and skips it after every possible number of keys.</summary>
    [Theory]
    [MemberData(nameof(Dialogs))]
    public void EveryDialogEndsAndCanBeSkippedAtAnyTime(string story, string title)
    {
        int keyCount = 40;
        for (int skipAt = -1; skipAt < keyCount; skipAt++)
        {
            Dialogue talk = new Node("talk").Add<Dialogue>();
            talk.Read(Assets.Load<string>($"story/{story}/talk")!, story);
            bool ended = false;
            talk.Ended = () => ended = true;
            talk.Begin(title);
            int keys = 0;
            for (; !ended && keys < 100; keys++)
            {
                if (keys == skipAt || skipAt >= 0 && keys > skipAt) talk.Skip();
                else talk.Next();
                Ticks(3);
                if (talk.IsAsking) talk.Choose(keys % 2);
            }
            Assert.True(ended, $"{title} did not end when it was skipped after {skipAt} keys.");
            if (skipAt < 0) keyCount = keys;
            talk.Node.Destroy();
        }
        Assert.Empty(warnings);
    }

    sealed class SequencerCommandNote : SequenceCommand
    {
        internal static readonly List<string> Heard = [];
        protected override void Execute() => Heard.Add(string.Join('|', Args));
    }

    /// <summary>Regression: the outer command was split at the semicolon, which was an error, and the second inner command ran
    /// immediately.</summary>
    [Fact]
    public void ACommandCanContainOthers()
    {
        SequencerCommandNote.Heard.Clear();
        Dialogue talk = new Node("talk").Add<Dialogue>();
        talk.Play("Note(A(x, y); B(z)); Note(1,,2); Note()");
        Assert.Equal(["A(x, y); B(z)", "1||2", ""], SequencerCommandNote.Heard);
        Assert.Empty(warnings);
    }

    /// <summary>A character whose action does not exist would stand there motionless.</summary>
    [Fact]
    public void EveryActionInTheDialogsExists()
    {
        string[] actions = [.. Assets.List("story").Where(Assets.Has<string>).Select(address => Assets.Load<string>(address)!)
            .SelectMany(text => System.Text.RegularExpressions.Regex.Matches(text, @"PlayAction\([^,()]+, (\w+)\)|action=(\w+)"))
            .Select(found => found.Groups[1].Value + found.Groups[2].Value).Distinct()];
        Assert.True(actions.Length > 5);
        Assert.All(actions, action =>
            Assert.True(Assets.Has<string>($"UIAnimation/DialogAni/People/controller/People_body_{action}"), action));
    }

    [Fact]
    public void AMissingDialogEndsImmediately()
    {
        Dialogue talk = new Node("talk").Add<Dialogue>();
        bool ended = false;
        talk.Ended = () => ended = true;
        talk.Begin("nothing");
        Assert.True(ended);
        Assert.Throws<InvalidDataException>(() => talk.Read("a\n  1 Mika says=\"x\" next=soon", "story"));
        Assert.Throws<InvalidDataException>(() => Track.Parse("t\n  m\n    a NoSuchClip start=0"));
    }

    [Fact]
    public void EveryGuideCanBeRead()
    {
        string[] guides = [.. Assets.List("guideprefab")];
        Assert.NotEmpty(guides);
        foreach (string guide in guides) Assert.NotEmpty(Track.Parse(Assets.Load<string>(guide)!, guide).All);
    }

    [Fact]
    public void AClipInTheWrongTrackIsReportedWithItsLine()
    {
        const string track = "guide\n  says TalkControlTrack\n    one TalkTrackControlAsset talktext=Hello\n";
        Assert.Single(Track.Parse(track).All);
        InvalidDataException fault = Assert.Throws<InvalidDataException>(
            () => Track.Parse(track + "    two ClickTrackControlAsset btnindex=1"));
        Assert.Contains("line 4", fault.Message);
    }

    [Fact]
    public void ASecondGuideReplacesTheFirst()
    {
        GuideManager manager = AppFacade.Instance.AddManager<GuideManager>("GuideManager");
        Assert.True(manager.StartTimeLineByName("Welcome"));
        Assert.True(manager.StartTimeLineByName("LineUp"));
        Assert.Equal("LineUp", Assert.Single(manager.Node.All<Director>()).Node.Name);
        Ticks(20);
        Director guide = manager.GetGuide("LineUp")!;
        double held = guide.Time;
        Assert.Equal(0, guide.Speed);
        Assert.True(manager.GuideContinue());
        Assert.Equal(held + 0.5, guide.Time, 3);
        manager.DestroyGuide();
        Assert.False(manager.GuideContinue());
        Assert.Empty(warnings);
    }

    /// <summary>A story match that starts in the 60th minute: the team is a goal down, and the user has to score.</summary>
    [Fact]
    public void AStoryMatchEndsFailsAndCanBeSkippedAsConfigured()
    {
        GameContent content = GameContent.Instance;
        StoryMatchConfig story = new()
        {
            StartMinute = 60, StartSide = 0, InitScore = [0, 1], TaskDefines = [content.Tables.GetRPMatchTaskByID(2)!],
            FinishCondition = 1, FinishParameter = [1, -1],
            BackCondition = 1, BackParameter = [61, 3, 1, 0], SkipCondition = 2, SkipParameter = [61],
        };
        MatchOptions options = content.Options(3) with
        {
            UserSide = 0,
            IsRolePlay = true,
            IfHaveMatchTask = true,
            MatchBG = story,
        };
        MatchSimulation match = new(options, content.LineUp("redmoor"), content.LineUp("bluehaven"));
        List<string> notifications = [];
        long skip = -1;
        MatchRunner runner = new(match, null, new Listener(signal =>
        {
            if (signal.Kind == MatchSignalKind.Notification) notifications.Add(signal.Text);
            if (signal.Text == "ShowMatchEndBtn") skip = signal.A;
        }));
        void Run(ulong ms)
        {
            ulong until = match.GetMatchTimeMs() + ms;
            while (match.GetMatchTimeMs() < until) runner.Tick();
        }
        Run(1000);
        Assert.False(match.GetStoryDirector()!.GetTasks()[0].completed);
        while (match.GetPeriodStartTime() < 155000) runner.Tick();
        Assert.Single(notifications, "Role_Play_Fail");
        Assert.Contains("ShowMatchEndBtn", notifications);
        match.GetStatistics().SetGoalCount(0, 2);
        runner.Tick();
        runner.Tick();
        Assert.True(match.GetStoryDirector()!.GetTasks()[0].completed);
        Assert.DoesNotContain("MatchEndWithoutResult", notifications);
        Run(2000);
        Assert.Single(notifications, "MatchEndWithoutResult");

        // After a restart, the tasks have to be completed again.
        Assert.Equal(2, skip);
        match.RestartMatch();
        runner.Tick();
        Assert.Equal((0, 0), (skip, match.GetStatistics().GetGoalCount(0)));
    }

    /// <summary>The match starts with a last free kick, and ends after that attack, whatever its result.</summary>
    [Fact]
    public void AStoryMatchCanEndAfterOneAttack()
    {
        GameContent content = GameContent.Instance;
        MatchOptions options = content.Options(3) with
        {
            UserSide = 0,
            IsQualify = true,
            IfHaveMatchTask = true,
            MatchBG = new()
            {
                StartMinute = 80, StartSide = 0, StartRestartType = 5, FreeKickSpot = [30, 6], FinishCondition = 2,
            },
        };
        MatchSimulation match = new(options, content.LineUp("redmoor"), content.LineUp("bluehaven"));
        bool isOver = false;
        MatchRunner runner = new(match, null, new Listener(signal => isOver |= signal.Text == "MatchEnd"));
        while (!isOver && match.GetMatchTimeMs() < 300000) runner.Tick();
        Assert.True(isOver);
        Assert.InRange(match.Defines.GetShowTimemin(match.GetPeriodStartTime()), 80, 89);
    }

    sealed class Listener(Action<MatchSignal> onSignal) : IMatchView
    {
        public void Show(in MatchSignal signal) => onSignal(signal);
    }
}
