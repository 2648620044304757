using Simulation;

namespace Game.Tests;

public sealed class ReplayTests : HeadlessGameTest
{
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

    /// <summary>Regression: when a chance in stoppage time is replayed, teams may already have changed ends. The replay then
    /// showed the other goal.</summary>
    [Theory]
    [InlineData(MatchSignalKind.Goal)]
    [InlineData(MatchSignalKind.ShotSound)]
    public void AChanceRightBeforeHalfTimeIsReplayedAtTheCorrectGoal(MatchSignalKind chance)
    {
        OpenMatch(new() { UserSide = -1, Seed = 1, StartAt = 20000 });
        Launch launch = Launch.Instance!;
        int goal = 0;
        launch.Signals.On(chance, null, signal => goal = launch.Match!.GetTeam(signal.Side)!.GetAttackDirection());
        Ticks(20000, () => goal != 0);
        Ticks(60);
        launch.Queue(match =>
        {
            match.SetPeriod(MatchPeriod.SecondHalf);
            match.EnterPlayback();
        });
        Ticks(5);
        CameraFollow.Instance!.ChangeViewType(ECameraMove.backview, false);
        Assert.Equal(goal, Math.Sign(CameraFollow.Instance.Node.Position.X));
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
}
