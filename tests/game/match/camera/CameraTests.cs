using System.Numerics;
using Engine;
using Simulation;

namespace Game.Tests;

/// <summary>The match camera, its views and its close-ups.</summary>
public sealed class CameraTests : HeadlessGameTest
{
    static void WaitForCloseUp()
    {
        MatchDirector director = CameraFollow.Instance!.Node.Require<MatchDirector>();
        Ticks(25000, () => director.IsCutaway);
        Assert.True(director.IsCutaway);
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

    /// <summary>Users often pause while the ball is out of play and the camera shows a close-up. The selected view replaces
    /// it.</summary>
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
        // Without zooming, as in replays, the field of view does not change, however long a frame is shown.
        camera.SetDynamicState(false);
        camera.FOVOffset = -4;
        Ticks(30);
        Assert.Equal(17, Camera.Main!.Fov);
        Assert.Empty(warnings);
    }

    /// <summary>Users have to see the ball, and more of the pitch in the direction of attack than behind the ball.</summary>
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
}
