using System.Numerics;
using System.Runtime.CompilerServices;
using Engine;
using LuaFramework;
using Server;
using Simulation;

namespace Game.Tests;

/// <summary>Matches in their scene, without a window.</summary>
public sealed class BattleTests : HeadlessGameTest
{
    /// <summary>Reads the match for a while, like panels, scripts and cameras do.</summary>
    sealed class MatchReader : Component
    {
        public int ChangeCount;

        public override int Order => 2000;
        protected override void OnUpdate() => Read();
        protected override void OnLateUpdate() => Read();

        void Read()
        {
            if (Launch.Instance?.Match is not { } match) return;
            ulong time = match.GetMatchTimeMs();
            Thread.Sleep(1);
            if (match.GetMatchTimeMs() != time) ChangeCount++;
        }
    }

    /// <summary>Records the checksum of the match, or compares it with the one that `First` has recorded.</summary>
    sealed class HashGuard : Component
    {
        public int UpdateOrder;
        public HashGuard? First;
        public ulong Hash;
        public string? Error;

        public override int Order => UpdateOrder;
        protected override void OnUpdate() => Check("an update");
        protected override void OnLateUpdate() => Check("a late update");

        void Check(string where)
        {
            Hash = Launch.Instance?.Match?.Checksum() ?? 0;
            if (First != null && First.Hash != Hash)
                Error ??= $"After tick {Launch.Instance!.Ticks} {where} changed the match.";
        }
    }

    /// <summary>Cameras, panels, sounds and effects may only read a match, and send it requests. If they changed it directly, the
    /// two computers of an online match would diverge.</summary>
    [Fact]
    public void TheSceneNeverChangesTheMatchDirectly()
    {
        OpenMatch(new() { UserSide = 0, Seed = 4, StartAt = 10000 });
        HashGuard first = new Node("first", App.Root).Add<HashGuard>(), last = new Node("last", App.Root).Add<HashGuard>();
        (first.UpdateOrder, last.UpdateOrder, last.First) = (int.MinValue, 999, first);
        Ticks(900, () => last.Error != null);
        Assert.Null(last.Error);
        Assert.True(Launch.Instance!.Ticks > 800);
    }

    /// <summary>Works even while the ball is in play, and ends with the match.</summary>
    [Fact]
    public void AScriptCanStopTheClock()
    {
        OpenMatch(new() { UserSide = -1, Seed = 4, StartAt = 10000 });
        MatchSimulation match = Launch.Instance!.Match!;
        ulong TimePassed()
        {
            Ticks(1000, match.IsClockRunning);
            ulong clock = match.GetPeriodStartTime();
            Ticks(10);
            return match.GetPeriodStartTime() - clock;
        }

        Assert.NotEqual(0ul, TimePassed());
        GameSettings.Instance.IsTimeEclipse = false;
        App.Tick();
        App.Tick();
        Assert.Equal(0ul, TimePassed());
        Assert.False(GameSettings.Instance.IsTimeEclipse);
        GameSettings.Instance.SetMatchSetting();
        Assert.NotEqual(0ul, TimePassed());
    }

    [Fact]
    public void TheMatchPausesDuringUpdatesAndEndsWithItsScene()
    {
        OpenMatch(new() { UserSide = -1, Seed = 4 });
        MatchSimulation match = Launch.Instance!.Match!;
        MatchReader reader = new Node("onlooker").Add<MatchReader>();
        ulong startTime = match.GetMatchTimeMs();
        Ticks(60);
        Assert.True(match.GetMatchTimeMs() > startTime + 500);
        Assert.Equal(0, reader.ChangeCount);

        for (int i = 0; i < 5; i++)
        {
            App.Tick();
            // The next steps are running by now.
            Launch.Instance!.Node.Destroy();
            Assert.Null(Launch.Instance);
            ulong left = match.GetMatchTimeMs();
            Thread.Sleep(20);
            Assert.Equal(left, match.GetMatchTimeMs());
            if (i == 4) break;
            OpenMatch(new() { UserSide = -1, Seed = 4 });
            match = Launch.Instance!.Match!;
        }
        Assert.Empty(warnings);
    }

    /// <summary>Playing one match after another must not fill the memory.</summary>
    [Fact]
    public void AMatchIsReleasedWhenTheNextOneBegins()
    {
        WeakReference first = Play();
        Play();
        GC.Collect();
        GC.WaitForPendingFinalizers();
        GC.Collect();
        Assert.False(first.IsAlive);

        [MethodImpl(MethodImplOptions.NoInlining)]
        static WeakReference Play()
        {
            OpenMatch(new() { UserSide = 0, Seed = 4 });
            Ticks(30);
            return new(Launch.Instance!.Match);
        }
    }

    [Fact]
    public void APlayerWhoGoesInGoalGetsAGoalkeepersModelAlsoInReplays()
    {
        OpenMatch(new() { UserSide = -1, Seed = 4, StartAt = 20000 });
        Launch launch = Launch.Instance!;
        MatchTeam team = launch.Match!.GetTeam(0)!;
        SHumanoidInfo[] before = [.. launch.Scene!.Players.Select(view => view.GetHumanoidInfo())];
        launch.Queue(_ => team.GetPlayers().First(player => player.IsGoalkeeper()).SendOff());
        Ticks(30);

        MatchPlayerView keeper = launch.Scene.Players.Single(
            view => view.Player.GetTeam() == team && view.Player.IsOnPitch() && view.Player.IsGoalkeeper());
        SHumanoidInfo old = before[launch.Scene.Players.ToList().IndexOf(keeper)];
        Assert.NotSame(old, keeper.GetHumanoidInfo());
        Assert.False(old.IsAlive);
        Assert.Same(keeper.GetHumanoidInfo(), Assert.Single(keeper.Node.All<SHumanoidInfo>()));

        launch.Scene.Replay!.Begin();
        launch.Scene.Replay.PlaybackPosition = 3;
        launch.Scene.Replay.Process();
        var shown = keeper.GetHumanoidInfo().Node.Position;
        keeper.GetHumanoidInfo().Node.Position = default;
        launch.Scene.Replay.IsPaused = true;
        launch.Scene.Replay.Process();
        Assert.Equal(shown, keeper.GetHumanoidInfo().Node.Position);
        Assert.Empty(warnings);
    }

    /// <summary>Close-ups hide other players. Regression: half of the defenders were missing in goal replays, and all players
    /// when the user changed the camera while paused.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void PlayersHiddenInACloseUpAreVisibleAfterwards(bool isPaused)
    {
        OpenMatch(new() { UserSide = 0, Seed = 4, StartAt = 10000 });
        Launch launch = Launch.Instance!;
        int Missing() =>
            launch.Scene!.Players.Count(player => player.Player.IsOnPitch() && !player.GetHumanoidInfo().Node.Active);
        Ticks(25000, () => Missing() > 0);
        Ticks(3);
        Assert.True(Missing() > 0);
        if (isPaused)
        {
            launch.IsPaused = true;
            CameraFollow.Instance!.ChangeViewType(ECameraMove.dynamic, true);
        }
        else launch.Queue(match => match.EnterPlayback());
        Ticks(2);
        Assert.Equal((!isPaused, 0), (launch.Scene!.Replay!.IsShowing, Missing()));
    }

    /// <summary>The user requests a replay when there was no goal: it has to contain the last shot, filmed at the correct goal.
    /// Regression: after a corner, followed by a shot that went out, it showed the time before the corner.</summary>
    [Theory]
    [InlineData(1)]
    [InlineData(2)]
    [InlineData(6)]
    [InlineData(11)]
    public void ARequestedReplayShowsTheLastChanceAtTheCorrectGoal(uint seed)
    {
        OpenMatch(new() { UserSide = -1, Seed = seed, StartAt = 27000 });
        Launch launch = Launch.Instance!;
        MatchSimulation match = launch.Match!;
        GoalReplay replay = launch.Scene!.Replay!;
        MatchSignal shot = default;
        launch.Signals.On(MatchSignalKind.ShotSound, null, signal => shot = signal);
        // A match that has just begun has little to replay.
        Ticks(600);
        for (int chances = 0; chances < 6; chances++)
        {
            shot = default;
            Ticks(20000, () => shot.Time > 0 && match.GetMatchTimeMs() > shot.Time + 1000 && !match.IsPlayback());
            launch.Queue(match => match.EnterPlayback());
            Ticks(5);
            Assert.InRange(replay.GetFrameAt(shot.Time), replay.MinCount + 60, replay.MaxCount - 30);
            CameraFollow.Instance!.ChangeViewType(ECameraMove.backview, false);
            Assert.Equal(match.GetTeam(shot.Side)!.GetAttackDirection(), Math.Sign(CameraFollow.Instance.Node.Position.X));
            replay.Close();
            Ticks(5);
        }
    }

    /// <summary>Returns to an online match of which this many pieces of 30 ms have been played. `line` is not connected to a
    /// server. `watched`: both users have watched the replay of each goal.</summary>
    static OnlineMatch Rejoin(ServerConnection line, int pieces, bool watched = false)
    {
        const int bytes = 12;
        byte[] marker = [.. Enumerable.Repeat((byte)255, bytes)];
        BattleScene.Open(new() { UserSide = 0, Seed = 1, Connection = line, IsReconnect = true });
        Ticks(20000, () =>
        {
            Thread.Sleep(1);
            return Launch.Instance?.Online != null;
        });
        OnlineMatch online = Launch.Instance!.Online!;
        online.Receive(MessageId.KickOff, new());
        IEnumerable<byte> record = Enumerable.Repeat<byte[]>(watched ? [.. marker, .. new byte[bytes]] : new byte[bytes], pieces)
            .SelectMany(piece => piece);
        online.Receive(MessageId.Record, new([.. BitConverter.GetBytes(watched ? 2 * pieces : pieces), .. record]));
        return online;
    }

    /// <summary>Regression: the user saw a player who did not move, and an error was logged.</summary>
    [Fact]
    public void AfterRejoiningDuringAReplayTheMatchWaitsForTheOpponent()
    {
        const int bytes = 12;
        using ServerConnection line = new();
        OnlineMatch online = Rejoin(line, 7000);
        Ticks(5000, () => online.Match.IsPlayback());
        Ticks(90);
        Assert.Equal((true, false), (online.Match.IsPlayback(), Launch.Instance!.Scene!.Replay!.IsShowing));
        Assert.True(CameraFollow.Instance!.Node.Require<MatchDirector>().IsCutaway);
        Assert.Contains(App.Root.All<Text>(), text => text.Value.StartsWith("Waiting for", StringComparison.Ordinal));
        online.Receive(MessageId.GoOn, new());
        online.Receive(MessageId.Inputs, new(new byte[bytes]));
        Ticks(5);
        Assert.False(online.Match.IsPlayback());
        // Only the missing connection is logged.
        Assert.All(warnings, warning => Assert.StartsWith("client.connected", warning));
    }

    /// <summary>Regression: while the match caught up, the user saw the half-time caption and the celebration of an old goal, and
    /// the opponent was told that the user had returned, left and returned.</summary>
    [Fact]
    public void AfterRejoiningOnlyCurrentPlayAndTheScoreAreShown()
    {
        using ServerConnection line = new();
        OnlineMatch online = Rejoin(line, 7000, true);
        Assert.True(online.Runner.IsCatchingUp);
        Ticks(5000, () => !online.Runner.IsCatchingUp);
        Ticks(5);
        Assert.Equal(MatchPeriod.SecondHalf, online.Match.GetPeriod());
        MatchPanelView panel = MatchPanelView.Instance!;
        Assert.Equal((false, true), (panel.Captions.IsShown, panel.Board.IsSmall));
        Assert.False(CameraFollow.Instance!.Node.Require<MatchDirector>().IsCutaway);
        string goals = string.Join("-", Enumerable.Range(0, 2).Select(online.Match.GetStatistics().GetGoalCount));
        Assert.NotEqual("0-0", goals);
        Assert.Equal(goals, string.Join("-", Enumerable.Range(1, 2).Select(side =>
            panel.Node.Require<Text>($"Main/MatchItem/ScoreBoard_Small/Score{side}").Value)));
    }

    /// <summary>Regression: the last frame of the replay stood still for up to 15 s.</summary>
    [Fact]
    public void AReplayRepeatsUntilTheOpponentHasSeenIt()
    {
        const int bytes = 12;
        using ServerConnection line = new();
        OnlineMatch online = Rejoin(line, 1);
        Ticks(15000, () =>
        {
            // One message per 30 ms.
            if (App.Now % 0.03 < App.Delta) online.Receive(MessageId.Inputs, new(new byte[bytes]));
            return online.Match.IsPlayback();
        });
        GoalReplay replay = Launch.Instance!.Scene!.Replay!;
        Ticks(1500, () => replay.IsOver);
        Assert.True(replay.IsOver);
        Ticks(120);
        Assert.Equal((true, false), (replay.IsShowing, replay.IsOver));
        Assert.Contains(App.Root.All<Text>(), text => text.Value.StartsWith("Waiting for", StringComparison.Ordinal));
    }

    /// <summary>Regression: the replay showed waiting players in slow motion, and the second time a shot that had never been
    /// taken.</summary>
    [Fact]
    public void AFoulCanBeReplayedRepeatedly()
    {
        // There is no shot in these seconds: the replay would show a later shot instead of the foul.
        OpenMatch(new() { UserSide = -1, Seed = 2, StartAt = 20000 });
        Launch launch = Launch.Instance!;
        GoalReplay replay = launch.Scene!.Replay!;
        Ticks(400);
        const int fouled = 16;
        ulong foul = launch.Match!.GetMatchTimeMs() - 2000;
        replay.RememberFoul(foul, fouled);
        for (int attempt = 0; attempt < 2; attempt++)
        {
            launch.Queue(match => match.EnterPlayback());
            Ticks(5);
            int frame = replay.GetFrameAt(foul);
            Assert.InRange(frame, replay.MinCount + 150, replay.MaxCount - 60);
            Assert.Equal(fouled, CameraFollow.Instance!.TargetPlayerID);
            Ticks(3000, () => replay.IsSecondTime);
            Assert.InRange(replay.PlaybackPosition, frame - 40, frame);
            replay.Close();
            Ticks(5);
        }
    }

    /// <summary>Regression: reading a page of the guide for a while pushed the pass and the shot out of the recorded ten
    /// seconds.</summary>
    [Fact]
    public void NoReplayFramesAreRecordedWhileTheMatchIsStopped()
    {
        OpenMatch(new() { UserSide = -1, Seed = 4, StartAt = 20000 });
        Launch launch = Launch.Instance!;
        Ticks(60);
        launch.ProcessNum = 0;
        Ticks(2);
        int frames = launch.Scene!.Replay!.GetReplayFrameCount();
        Ticks(60);
        Assert.Equal(frames, launch.Scene.Replay.GetReplayFrameCount());
        launch.ProcessNum = 3;
        Ticks(60);
        Assert.InRange(launch.Scene.Replay.GetReplayFrameCount(), frames + 50, frames + 61);
    }

    /// <summary>Players are moved to their positions from one step to the next, so the camera has to cut at that
    /// moment.</summary>
    [Fact]
    public void TheCameraCutsWhenPlayersAreMovedForARestart()
    {
        OpenMatch(new() { UserSide = -1, Seed = 4, StartAt = 10000 });
        Launch launch = Launch.Instance!;
        MatchDirector director = CameraFollow.Instance!.Node.Require<MatchDirector>();
        Vector3[] before = [], now = [];
        int jumps = 0;
        for (int i = 0; i < 25000 && jumps < 3; i++)
        {
            App.Tick();
            (before, now) = (now, [.. launch.Scene!.Players.Select(player => player.GroundPosition)]);
            bool jumped = before.Zip(now, Vector3.Distance).Any(distance => distance > 3);
            // Skip restarts that were awarded before the match became visible.
            if (i < 90 || !jumped || launch.Match!.IsPlayback()
                || launch.Match.GetReferee().GetRestartState().kind == SetPieceType.KickOff)
                continue;
            jumps++;
            Assert.True(director.IsCutaway, $"at {launch.Match.GetMatchTimeMs()} ms");
        }
        Assert.Equal(3, jumps);
        Assert.Empty(warnings);
    }

    static void WaitForCloseUp()
    {
        MatchDirector director = CameraFollow.Instance!.Node.Require<MatchDirector>();
        Ticks(25000, () => director.IsCutaway);
        Assert.True(director.IsCutaway);
    }

    /// <summary>Most users pause the match while the ball is out of play.</summary>
    [Fact]
    public void ACameraThatIsSelectedWhilePausedIsUsedImmediately()
    {
        OpenMatch(new() { UserSide = 0, Seed = 4, StartAt = 10000 });
        CameraFollow camera = CameraFollow.Instance!;
        WaitForCloseUp();
        Launch.Instance!.IsPaused = true;
        camera.ChangeViewType(ECameraMove.dynamic, true);
        Ticks(5);
        Assert.False(camera.Node.Require<MatchDirector>().IsCutaway);
        Assert.Equal(-71, camera.Node.Position.Z, 0.1f);
        Assert.Empty(warnings);
    }

    /// <summary>A time-out begins while the ball is out of play, often during a close-up of another player.</summary>
    [Fact]
    public void ATimeOutShowsTheCaptainEvenDuringACloseUp()
    {
        OpenMatch(new() { UserSide = 0, Seed = 4, StartAt = 10000 });
        Launch launch = Launch.Instance!;
        MatchTeam team = launch.Match!.GetTeam(0)!;
        Node camera = CameraFollow.Instance!.Node;
        WaitForCloseUp();
        launch.Queue(match =>
        {
            team.GetTeamData().SetPauseApplyCount(1);
            Assert.True(match.RequestPause());
        });
        Ticks(5);
        MatchPlayer captain = team.GetPlayerByDatabaseId(team.GetTeamData().LeaderDatabaseID)!;
        Assert.InRange(Vector3.Distance(camera.Position, launch.Scene!.Find(captain)!.GroundPosition), 0, 6);
        Assert.Empty(warnings);
    }

    [Fact]
    public void WithoutATargetPlayerTheCameraKeepsItsView()
    {
        OpenMatch(new() { UserSide = 0, Seed = 4 });
        CameraFollow camera = CameraFollow.Instance!;
        camera.ChangeViewType(ECameraMove.TV, true);
        camera.TargetPlayerID = 99;
        Assert.True(GameSettings.Instance.CursorModeEx);
        foreach (ECameraMove view in new[] { ECameraMove.followview, ECameraMove.closeview, ECameraMove.goalview })
        {
            camera.ChangeViewType(view, false);
            Assert.Equal(ECameraMove.TV, camera.CameraMoveType);
            App.Tick();
        }
        // In this view, names above the players would hide the goal.
        camera.ChangeViewType(ECameraMove.Penaltyview, false);
        Assert.False(GameSettings.Instance.CursorModeEx);
        Assert.Empty(warnings);
    }

    [Fact]
    public void TheClassicViewDoesNotDependOnTheFirstViewOfTheMatch()
    {
        GameSettings.Instance.SetCameraMoveType((int)ECameraMove.TV);
        OpenMatch(new() { UserSide = -1, Seed = 4 });
        CameraFollow camera = CameraFollow.Instance!;
        // A match begins with a view of the whole stadium.
        for (int i = 0; i < 45 || camera.Node.Require<MatchDirector>().IsCutaway; i++) App.Tick();
        Assert.Equal(ECameraMove.TV, camera.CameraMoveType);
        GameSettings.Instance.SetCameraMoveType((int)ECameraMove.classic);
        App.Tick();
        Assert.Equal((18, -60.5f), (camera.Node.Position.Y, camera.Node.Position.Z));
        // In replays nothing else changes the field of view, however long a frame is shown.
        camera.SetDynamicState(false);
        camera.FOVOffset = -4;
        Ticks(30);
        Assert.Equal(17, Camera.Main!.Fov);
        Assert.Empty(warnings);
    }

    /// <summary>Users have to see the ball, and even more the way to the goal that they attack.</summary>
    [Theory]
    [InlineData(ECameraMove.classic)]
    [InlineData(ECameraMove.TV)]
    [InlineData(ECameraMove.dynamic)]
    [InlineData(ECameraMove.follow)]
    public void TheCameraKeepsTheBallInView(ECameraMove view)
    {
        GameSettings.Instance.SetCameraMoveType((int)view);
        OpenMatch(new() { UserSide = 0, Seed = 4, StartAt = 20000 });
        Launch launch = Launch.Instance!;
        MatchDirector director = CameraFollow.Instance!.Node.Require<MatchDirector>();
        int seen = 0, lost = 0;
        float ahead = 0;
        while (seen < 1500)
        {
            App.Tick();
            // The match begins with a camera flight.
            if (CameraFollow.Instance.CameraMoveType != view || director.IsCutaway || !launch.Match!.IsHoldFlagSet()) continue;
            seen++;
            Vector3 at = Camera.Main!.ToScreen(launch.Scene!.Ball.WorldPosition);
            if (at.Z < 0 || at.X < 0 || at.Y < 0 || at.X > App.Width || at.Y > App.Height) lost++;
            ahead += (App.Width / 2 - at.X) * launch.Match.GetTeam(launch.Match.GetControlSide())?.GetAttackDirection() ?? 0;
        }
        Assert.InRange(lost, 0, seen / 20);
        // In the follow view, the goal is ahead and not at the side.
        if (view != ECameraMove.follow) Assert.InRange(ahead / seen, 15, 300);
    }

    [Fact]
    public void PhotographersTurnTowardsTheBall()
    {
        OpenMatch(new() { UserSide = -1, Seed = 5, StartAt = 30000 });
        Ticks(120);
        Node ball = Launch.Instance!.Scene!.Ball;
        Node[] all = [.. App.Find("staff")!.Children.Where(person => person.Name.StartsWith("photographer"))];
        Assert.Equal(20, all.Length);
        Assert.All(all, person => Assert.True(Vector3.Dot(person.Forward,
            Vector3.Normalize(ball.WorldPosition - person.WorldPosition)) > 0.8f));
    }

    [Fact]
    public void TheFollowViewShowsTheAttackedGoalInBothHalves()
    {
        OpenMatch(new() { UserSide = 0, Seed = 4, StartAt = 20000 });
        CameraFollow.Instance!.ChangeViewType(ECameraMove.follow, true);
        MatchTeam own = Launch.Instance!.Match!.GetTeam(0)!;
        int first = own.GetAttackDirection();
        Ticks(60);
        Assert.Equal(first, Math.Sign(CameraFollow.Instance.Node.Forward.X));
        Launch.Instance.Queue(match => match.SetPeriod(MatchPeriod.SecondHalf));
        Ticks(300);
        Assert.Equal((-first, -first), (own.GetAttackDirection(), Math.Sign(CameraFollow.Instance.Node.Forward.X)));
    }

    [Fact]
    public void TheCrowdCheersForTheHomeTeamAlsoInAwayMatches()
    {
        GameSettings.Instance.SetMusic(true);
        GameSettings.Instance.HostSide = 1;
        OpenMatch(new() { UserSide = -1, Seed = 4 });
        AudioMgr audio = App.Root.All<AudioMgr>().Single();
        Assert.Equal((false, true), (Cheers(0), Cheers(1)));
        // The fans of the fouled player protest.
        Launch.Instance!.Signals.Show(new(MatchSignalKind.Foul, 1));
        App.Tick();
        Assert.Equal((true, false),
            (audio.audioSourceArray[(int)AudioSlot.AwayFoul].Playing, audio.audioSourceArray[(int)AudioSlot.HomeFoul].Playing));

        bool Cheers(int winner)
        {
            for (int side = 0; side < 2; side++)
                Launch.Instance!.Match!.GetStatistics().SetGoalCount(side, side == winner ? 1 : 0);
            audio.EndPeriod(MatchPeriod.SecondHalf);
            App.Tick();
            return audio.audioSourceArray[(int)AudioSlot.HomeGoal].Playing;
        }
    }

    [Fact]
    public void TheCrowdReactsToShotsAndToBothTeamsChances()
    {
        GameSettings.Instance.SetMusic(true);
        OpenMatch(new() { UserSide = -1, Seed = 4 });
        AudioMgr audio = App.Root.All<AudioMgr>().Single();
        MatchAudioMgr.Instance!.SetIsShoot(true);
        MatchAudioMgr.Instance.SetPossessionID(1);
        Assert.Equal((true, 1), (audio.IsShoot, audio.PossessionID));
        MatchTeam side = Launch.Instance!.Match!.GetTeam(0)!;
        foreach (MatchPlayer man in (MatchPlayer[])[side.GetPlayerAt(5), side.FindGoalkeeper()!])
        {
            // Only a goalkeeper's touch ends a shot.
            audio.ReactToTouch(0, man.GetPlayerIndex());
            Assert.Equal(!man.IsGoalkeeper(), audio.IsShoot);
        }
        foreach (var (phase, mood) in new[] { (AudioPhase.HomeCrit, "chance"), (AudioPhase.AwayCrit, "fear") })
        {
            audio.ChangeAudioPhase(phase);
            App.Tick();
            Assert.Equal(mood, audio.Mood);
        }
    }

    /// <summary>A skill with a misspelt name would get the sound of all others.</summary>
    [Fact]
    public void EverySkillWithItsOwnSoundIsInTheTables()
    {
        Node ball = Assets.Make("Audio/Audios", App.Root)!.Find<BallSounds>("ball")!.Node;
        string[] names = [.. ball.Children.Select(child => child.Name)
            .Where(name => name.StartsWith("Skill") || name.StartsWith("Tech"))];
        string folder = Path.Combine(GameContent.FindFolder(), "..", "..", "content", "tables");
        string tables = string.Concat(
            new[] { "PlayerSkillList", "PlayerTechList" }.Select(name => File.ReadAllText(Path.Combine(folder, name + ".txt"))));
        Assert.True(names.Length > 10);
        Assert.All(names, name => Assert.Contains($" {name} ", tables));
    }

    /// <summary>The first rounds of the cup have smaller pitches.</summary>
    [Theory]
    [InlineData(1)]
    [InlineData(3)]
    [InlineData(4)]
    public void GoalsAreDrawnWhereTheMatchHasThem(int define)
    {
        OpenMatch(new() { UserSide = -1, Seed = 4, Define = define });
        GameDefines pitch = Launch.Instance!.Match!.Defines;
        foreach (string net in new[] { "GoalNetL", "GoalNetR" })
        {
            Vector3[] points = App.Find(net)!.Require<Model>().Mesh!.Vertices;
            Assert.Equal((float)pitch.pitchHalfW, points.Min(point => Math.Abs(point.X)), 0.1f);
            Assert.Equal((float)pitch.goalHalfWidth, points.Max(point => point.Z), 0.1f);
        }
    }

    /// <summary>Also when a replay restarts while the net is swinging.</summary>
    [Fact]
    public void ANetBulgesWhereTheBallHitsItAndReturnsToItsShape()
    {
        OpenMatch(new() { UserSide = -1, Seed = 4 });
        GoalNets nets = Launch.Instance!.Scene!.Nets!;
        Mesh mesh = App.Find("GoalNetL")!.Require<Model>().Mesh!;
        Vector3[] rest = [.. mesh.Vertices];
        float Farthest() => mesh.Vertices.Max(point => point.X) - rest.Max(point => point.X);
        // Moves the ball to 0.4 m behind the net, within a tenth of a second.
        float time = 1000;
        void Shoot()
        {
            for (int i = 0; i < 7; i++) nets.DeformGoalNets(i > 3, new(54 + i * 0.27f, 1.2f, 1), time += 16);
        }

        Shoot();
        Assert.InRange(Farthest(), 0.4f, 0.9f);
        Vector3 far = mesh.Vertices.Where((point, i) => rest[i].Z < -2).Zip(rest.Where(point => point.Z < -2))
            .Select(pair => pair.First - pair.Second).MaxBy(way => way.Length());
        Assert.InRange(far.Length(), 0, 0.1f);
        for (int i = 0; i < 300; i++) nets.DeformGoalNets(false, default, time += 16);
        Assert.Equal(rest, mesh.Vertices);

        Shoot();
        nets.DeformGoalNets(false, default, time - 2000);
        Assert.Equal(rest, mesh.Vertices);

        // A ball that hits the crossbar makes the net shake.
        nets.DeformGoalNets(false, default, time);
        nets.HitFrame((ulong)time + 10, 1);
        nets.DeformGoalNets(false, new(53, 2.5f, 1), time += 16);
        Assert.NotEqual(rest, mesh.Vertices);
    }
}
