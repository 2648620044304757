using System.Runtime.CompilerServices;
using Engine;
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

    /// <summary>A script can stop the clock even while the ball is in play. In the next match, it runs again.</summary>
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
            // The worker thread is already computing the next match steps; `Destroy` has to wait for it.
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
}
