namespace Simulation.Tests;

public class AnimationLibraryTests
{
    static readonly Lazy<AnimationLibrary> withTemplates = new(() => TestClips.Load([.. TestClips.Templates()]));

    static List<int> Find(AnimationLibrary library, PlayerDecisionFlags query)
    {
        var found = new List<int>();
        library.QueryClips(found, query);
        return found;
    }

    static string[] Names(AnimationLibrary library, PlayerDecisionFlags query) =>
        [.. Find(library, query).Select(index => library.GetClip(index).GetName())];

    static (string, string) Clip(string name, string properties = "", string type = "trap", double start = 0, double end = 0,
        double turn = 0) => (name, TestClips.Text(type, start, end, turn, properties: properties));

    [Fact]
    public void ClipsAreNumberedInAFixedOrder()
    {
        AnimationLibrary library = TestClips.Load(Clip("b"), Clip("my_templates_2"), Clip("a"), Clip("x_000_idlelevel1_x"));
        Assert.Equal(["000_idlelevel1", "b", "b_mirror", "a", "a_mirror", "x_000_idlelevel1_x"],
            library.GetClips().Select(clip => clip.GetName()));

        // Clips generated from templates come first, each after its mirror image.
        Assert.Equal(2 * 857 + 1, withTemplates.Value.GetClips().Count);
        Assert.Equal("autogen [v0 b0.0000] => [v0 b0.0000 a44.9972]", withTemplates.Value.GetClip(3).GetName());
        Assert.Equal(withTemplates.Value.GetClip(3).GetName() + "_mirror", withTemplates.Value.GetClip(2).GetName());
        Assert.Equal("000_idlelevel1", withTemplates.Value.GetClips()[^1].GetName());
    }

    /// <summary>The files are read on many threads. All machines must still get the same numbers, down to the last bit.</summary>
    [Fact]
    public void LoadingTwiceGivesTheSameClips()
    {
        AnimationLibrary again = TestClips.Load([.. TestClips.Templates()]);
        static IEnumerable<object> State(AnimClip clip) =>
            [clip.GetName(), clip.Info.difficulty, clip.Info.endVelocityClass, .. clip.GetClipPoints(),
            clip.GetTracks()[1].RotationAt(1)];
        Assert.Equal(withTemplates.Value.GetClips().SelectMany(State), again.GetClips().SelectMany(State));
    }

    /// <summary>One faulty file must not keep the others from loading.</summary>
    [Fact]
    public void FaultyFilesAreSkippedAndReported()
    {
        AnimationLibrary library = TestClips.Load(Clip("good"), Clip("bad", "<steps>x</steps>"),
            Clip("odd", "<colour>red</colour>"), Clip("good"), ("", "text"));
        Assert.Equal(["000_idlelevel1", "good", "good_mirror", "odd", "odd_mirror"],
            library.GetClips().Select(clip => clip.GetName()));
        Assert.Equal([("bad", true), ("odd", false), ("good", true), ("", true)],
            library.Problems.Select(problem => (problem.Clip, problem.Rejected)));
        Assert.Equal("unknown variable:colour", library.Problems[1].Text);
        Assert.Equal("Clip odd: unknown variable:colour", library.Problems[1].ToString());
        Assert.Equal("Clip good is ignored: Another clip has the same name.", library.Problems[2].ToString());
    }

    /// <summary>Regression: a match ended as soon as a player used one of these faulty clips.</summary>
    [Fact]
    public void ClipsThatWouldCrashAMatchAreSkipped()
    {
        AnimationLibrary library = TestClips.Load(
            Clip("hand", "<outgoing_retain_state>right_hand</outgoing_retain_state>"),
            ("late", TestClips.Text("trap", frames: 25, extension: "25,0,-0.5,0.1")),
            ("bone", TestClips.Text("trap").Replace("middle", "midle")),
            ("far", TestClips.Text("trap").Replace("player,0,0", "player,0,5000")));
        Assert.Equal(["hand", "late", "bone", "far"], library.Problems.Select(problem => problem.Clip));
        Assert.All(library.Problems, problem => Assert.True(problem.Rejected));
    }

    [Fact]
    public void LibrariesWithoutAnIdleClipAreRejected()
    {
        var error = Assert.Throws<InvalidOperationException>(() =>
            new AnimationLibrary().LoadClips([Clip("run", type: "movement", start: 5, end: 5), Clip("bad", "<steps>x</steps>")],
                TestClips.Rig));
        Assert.Contains("stand still", error.Message);
        Assert.Contains("bad", error.Message);
    }

    [Fact]
    public void ASingleTemplateGeneratesNoClips()
    {
        AnimationLibrary library = TestClips.Load(TestClips.Templates().First());
        Assert.Single(library.GetClips());
    }

    [Fact]
    public void GeneratedClipsStartLikeOneTemplateAndEndLikeTheOther()
    {
        foreach (AnimClip clip in withTemplates.Value.GetClips())
        {
            string name = clip.GetName();
            if (!name.StartsWith("autogen")) continue;
            Assert.Equal(name[10] - '0', (int)AnimationLibrary.GetSpeedBand(clip.GetStartSpeedRaw()));
            Assert.Equal(name[name.IndexOf("=> [v") + 5] - '0', (int)AnimationLibrary.GetSpeedBand(clip.GetEndSpeedRaw()));
            Assert.Equal(-1, clip.Info.contactFrame);
        }
        AnimClip turn = withTemplates.Value.GetClips()
            .First(clip => clip.GetName() == "autogen [v2 b0.0000] => [v2 b0.0000 a89.9972]");
        Assert.Equal(Math.PI / 2, (float)turn.GetEndMoveDirection(), 0.02);
        Assert.Equal(0, (float)turn.GetEndFacingOffset(), 0.03);
    }

    /// <summary>Players without a suitable clip would stop dead.</summary>
    [Fact]
    public void ThereAreMovementsForEveryGaitFacingAndDirection()
    {
        int[] standing = [0], dribbling = [0, 45, 90, 135, -45, -90, -135], walking = [0, 45, 90, -45, -90];
        foreach (var (gait, facings) in new[]
            { (Gait.Idle, standing), (Gait.Dribble, dribbling), (Gait.Walk, walking), (Gait.Sprint, standing) })
            foreach (int facing in facings)
                for (int look = 0; look < 16; look++)
                {
                    var query = new PlayerDecisionFlags
                    {
                        useActionType = true, actionType = PlayerActionType.Movement, useGait = true, gait = gait,
                        exactGait = true, checkTurnDirection = true,
                        useDirection = true, strictDirection = true, direction = Direction(facing),
                        useTargetOffset = true, targetOffset = Direction(look * 22.5) * 10,
                    };
                    Assert.True(Find(withTemplates.Value, query).Count > 0, $"{gait}, facing {facing}, looking to {look * 22.5}");
                }
    }

    static FixVector3 Direction(double degrees) => FixVector3.NegUnitY.RotateXY((float)(degrees * Math.PI / 180));

    [Fact]
    public void TheContactIsTheFirstBallPointAndTheNearestBone()
    {
        // Halfway through the clip, the left foot is behind the body and the right one in front of it.
        string ball = "14,0.2,0,0.2,12,0.1,0.3,0.16";
        AnimationLibrary library = TestClips.Load(
            ("kick", TestClips.Text("trap", extension: ball)),
            ("save", TestClips.Text("deflect", extension: "20,0.3,-0.1,1.2")),
            Clip("none"));
        AnimClip kick = library.GetClip(1), mirror = library.GetClip(2), save = library.GetClip(3);

        Assert.Equal((12, "left_ankle"), (kick.Info.contactFrame, kick.Info.contactNode));
        Assert.Equal((12, "right_ankle"), (mirror.Info.contactFrame, mirror.Info.contactNode));
        Assert.Equal((-1, ""), (library.GetClip(5).Info.contactFrame, library.GetClip(5).Info.contactNode));
        // Before a save, the ball points follow the hand that stops the ball, here while the body slowly leans.
        Assert.Equal("left_elbow", save.Info.contactNode);
        Assert.Equal(4, save.BallPoints.GetCount());
        save.BallPoints.TryGetPosition(14, out FixVector3 before);
        save.BallPoints.TryGetPosition(20, out FixVector3 touch);
        Assert.InRange(FixVector3.Distance(touch, before), 100, 500);

        Assert.Equal(950, kick.GetAnkles(5).LeftAnklePosition.x, 5.0);
        Assert.Equal(-950, mirror.GetAnkles(5).RightAnklePosition.x, 5.0);
    }

    [Theory]
    [InlineData(0, 0, 0, 0)]
    [InlineData(5, 5, 0, 12)]
    [InlineData(5, 5, 45, 14)]
    [InlineData(7, 7, -45, 30)]
    [InlineData(5, 3.5, -90, 9)]
    public void ClipsAreClassifiedByTheirEndVelocity(double start, double end, double turn, int id)
    {
        AnimationLibrary library = TestClips.Load(Clip("a", start: start, end: end, turn: turn));
        Assert.Equal(id, library.GetClip(1).Info.endVelocityClass);
        AnimVelocityClass found = library.GetVelocityClass(id);
        Assert.Equal(id, found.id);
        Assert.Equal(turn * Math.PI / 180, (float)found.angle, 0.01);
    }

    [Fact]
    public void AccelerationsAndTurnsAreMoreDifficult()
    {
        AnimationLibrary library = TestClips.Load(Clip("still"), Clip("stop", start: 7), Clip("go", end: 7),
            Clip("turn", start: 5, end: 5, turn: 135), Clip("straight", start: 5, end: 5));
        SFix[] difficulty =
            [.. library.GetClips().Where(clip => !clip.GetName().EndsWith("mirror")).Select(clip => clip.Info.difficulty)];
        Assert.Equal(default, difficulty[1]);
        Assert.True(difficulty[5] < SFix.kDot01);
        Assert.True(difficulty[2] < difficulty[3] && difficulty[3] < difficulty[4] && difficulty[4] < SFix.kOne,
            string.Join(" ", difficulty));
    }

    static PlayerDecisionFlags Query(Action<PlayerDecisionFlags>? change = null, PlayerActionType action = PlayerActionType.Trap)
    {
        var query = new PlayerDecisionFlags { useActionType = true, actionType = action };
        change?.Invoke(query);
        return query;
    }

    [Fact]
    public void QueriesFilterClipsByStatesAndNumbers()
    {
        AnimationLibrary library = TestClips.Load(
            Clip("000_idlelevel1_plain"),
            Clip("000_idlelevel1_holds",
                "<incoming_retain_state>right_elbow</incoming_retain_state>"
                + "<outgoing_retain_state>right_elbow</outgoing_retain_state>"),
            Clip("000_idlelevel1_lies", "<incoming_special_state>lay_front</incoming_special_state>"),
            Clip("000_idlelevel1_late", "<lastditch>true</lastditch>"),
            Clip("000_idlelevel1_first", "<specialvar1>2</specialvar1>"),
            Clip("000_idlelevel1_second", "<specialvar2>5</specialvar2>"),
            Clip("000_idlelevel1_trip", "<triptype>2</triptype>"),
            Clip("000_idlelevel1_skilled", "<skill>1003</skill>"));
        string[] FindNames(Action<PlayerDecisionFlags> change) => [.. Names(library, Query(change)).Select(name => name[15..])];

        Assert.Equal(["plain", "first", "second", "trip"], FindNames(query => { }));
        Assert.Equal(["plain", "late", "first", "second", "trip"], FindNames(query => query.allowLastDitch = true));
        Assert.Equal(["lies"], FindNames(query => query.incomingSpecialState = "lay_front"));
        // Which part of the body holds the ball only matters for saves.
        Assert.Equal(["holds"], FindNames(query => query.incomingRetainState = "left_elbow"));
        Assert.Equal(["holds"],
            FindNames(query => (query.incomingRetainState, query.touchOutcome) = ("right_elbow", BallTouchOutcome.HoldBall)));
        Assert.Empty(FindNames(query => query.touchOutcome = BallTouchOutcome.HoldBall));
        Assert.Equal(["plain", "first", "trip"], FindNames(query => query.specialVar1 = 2));
        Assert.Equal(["plain", "second", "trip"], FindNames(query => (query.specialVar1, query.specialVar2) = (3, 5)));
        // `specialVar2` is ignored without `specialVar1`.
        Assert.Equal(["plain", "first", "second", "trip"], FindNames(query => query.specialVar2 = 3));
        Assert.Equal(["plain", "first", "second"], FindNames(query => query.useTripType = true));
        Assert.Equal(["plain", "first", "second", "trip", "skilled"], FindNames(query => query.skill = 1003));
        Assert.Equal(["plain", "first", "second", "trip"], FindNames(query => query.skill = 1004));
    }

    [Theory]
    [InlineData(0, 0, true)]
    [InlineData(0, 44.9, true)]
    [InlineData(0, 45.2, false)]
    [InlineData(0.5, 89, true)]
    [InlineData(0.5, 91, false)]
    public void BallDirectionsMatchWithinTheToleranceOfTheClip(double tolerance, double degrees, bool fits)
    {
        string own = string.Create(System.Globalization.CultureInfo.InvariantCulture,
            $"<balldirection>0,-1,0</balldirection><incomingballdirection>0,-1,0</incomingballdirection>"
            + $"<outgoingballdirection_maxdeviation>{tolerance}</outgoingballdirection_maxdeviation>"
            + $"<incomingballdirection_maxdeviation>{tolerance}</incomingballdirection_maxdeviation>");
        AnimationLibrary library = TestClips.Load(Clip("000_idlelevel1_a", own), Clip("000_idlelevel1_any"));
        int count = fits ? 2 : 1;
        Assert.Equal(count,
            Find(library, Query(query => (query.useBallDirection, query.ballDirection) = (true, Direction(degrees)))).Count);
        Assert.Equal(count,
            Find(library,
                Query(query =>
                    (query.useIncomingBallDirection, query.incomingBallDirection) = (true, Direction(degrees)))).Count);
    }

    static readonly double[] gaitSpeeds = [0, 3.5, 5, 7];

    static readonly Lazy<AnimationLibrary> speeds = new(() => TestClips.Load(
        [.. from start in gaitSpeeds from end in gaitSpeeds
            select Clip($"000_idlelevel1_{start:0}{end:0}", start: start, end: end)]));

    [Theory]
    [InlineData(Gait.Idle, false, false, false, false, "00 04 05 07")]
    [InlineData(Gait.Dribble, false, false, false, false, "00 04 05 07 40 44 45 47 50 54 55 57 70 74 75 77")]
    [InlineData(Gait.Dribble, false, true, true, false, "40 44 45 47 50 54 55 57")]
    [InlineData(Gait.Dribble, true, false, false, true, "40 44 45 47")]
    // The clip must start between the requested speed and its own end speed. The two slower gaits count as one.
    [InlineData(Gait.Sprint, false, false, false, true, "40 44 45 50 54 55 70 74 75 77")]
    [InlineData(Gait.Walk, false, false, false, true, "40 44 45 47 50 54 55 57 77")]
    public void QueriesFilterClipsByStartAndEndSpeed(Gait gait, bool exact, bool strictIdle, bool noSprint, bool bracket,
        string expected)
    {
        string[] names = Names(speeds.Value, Query(query =>
        {
            (query.useGait, query.gait, query.exactGait) = (true, gait, exact);
            (query.strictIdleStart, query.noSprintFromDribble, query.bracketStartSpeed) = (strictIdle, noSprint, bracket);
        }));
        Assert.Equal(expected, string.Join(' ', names.Select(name => name[^2..])));
    }

    [Fact]
    public void QueriesAppendToTheListAndAllocateNothing()
    {
        var found = new List<int>(4000) { 7 };
        var query = Query(action: PlayerActionType.Movement);
        withTemplates.Value.QueryClips(found, query);
        Assert.Equal(7, found[0]);
        Assert.Equal(withTemplates.Value.GetClips().Count, found.Count - 1);

        // After a garbage collection, the rest of the thread's allocation buffer counts as used, so the best round decides.
        long minimum = long.MaxValue;
        for (int round = 0; round < 20; round++)
        {
            long before = GC.GetAllocatedBytesForCurrentThread();
            found.Clear();
            withTemplates.Value.QueryClips(found, query);
            minimum = Math.Min(minimum, GC.GetAllocatedBytesForCurrentThread() - before);
        }
        Assert.Equal(0, minimum);
    }

    [Theory]
    [InlineData(117963, 17998, Gait.Idle)]
    [InlineData(117964, 17999, Gait.Dribble)]
    [InlineData(275250, 41998, Gait.Dribble)]
    [InlineData(275251, 41999, Gait.Walk)]
    [InlineData(393215, 59999, Gait.Walk)]
    [InlineData(393216, 60000, Gait.Sprint)]
    [InlineData(-65536, -5, Gait.Idle)]
    public void BothNumberFormatsHaveTheSameGaitLimits(long fix, long raw, Gait gait)
    {
        Assert.Equal((gait, gait), (AnimationLibrary.GetSpeedClassA(SFix.FromRaw(fix)), AnimationLibrary.GetSpeedBand(raw)));
        Assert.Equal(AnimationLibrary.GetGaitVelocityKey(gait), AnimationLibrary.QuantizeToGaitVelocity(SFix.FromRaw(fix)));
        Assert.Equal(AnimationLibrary.GetGaitTableValue(gait), AnimationLibrary.SnapSpeed(raw));
    }
}
