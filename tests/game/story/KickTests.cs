using Engine;
using LuaFramework;
using Simulation;

namespace Game.Tests;

/// <summary>The kicks that users practise at the beginning of the first practice match.</summary>
public sealed class KickTests : HeadlessGameTest
{
    static readonly string[] keys = ["S", "A", "W", "D"];

    /// <summary>One user starts each exercise with the wrong kick, one gets everything right, and one never does.</summary>
    [Theory]
    [InlineData(1)]
    [InlineData(0)]
    [InlineData(99)]
    public void EachKickIsRepeatedUntilItIsRight(int wrongTries)
    {
        OpenMatch(new() { UserSide = 0, Seed = 4, Define = 2 });
        Launch launch = Launch.Instance!;
        GuideManager guides = AppFacade.Instance.AddManager<GuideManager>("GuideManager");
        Assert.True(guides.StartTimeLineByName("Kicks"));
        Director lesson = guides.GetGuide("Kicks")!;
        Dictionary<string, int> attempts = [];
        string before = "";
        bool placed = false;
        launch.Signals.On(MatchSignalKind.SituationBegins, launch, _ => placed = true);
        const int maxTicks = 60 * 120;
        int ticks = 0;
        for (; ticks < maxTicks && lesson.IsAlive && lesson.Playing; ticks++)
        {
            string shown = MatchPanelView.Instance!.Tutorial.GetTip()?.Key ?? "";
            if (shown != "" && shown != before) attempts[shown] = attempts.GetValueOrDefault(shown) + 1;
            before = shown;
            bool isRunning = shown != "" && !keys.Contains(shown);
            Input.Set("key:Right", isRunning || attempts.Count > 1 && shown != "" ? 1 : 0);
            string pressed = shown == "" || isRunning
                ? "" : attempts[shown] <= wrongTries ? keys[(Array.IndexOf(keys, shown) + 1) % keys.Length] : shown;
            foreach (string key in keys) Input.Set("key:" + key, key == pressed && ticks % 60 > 40 ? 1 : 0);
            App.Tick();
            // At the start of another attempt, the camera shows the ball immediately.
            if (placed) Assert.Equal(launch.Scene!.Ball.WorldPosition, CameraFollow.Instance!.target.WorldPosition);
            placed = false;
        }
        Assert.True(ticks < maxTicks, $"The lesson did not end: {string.Join(", ", attempts)}");
        Assert.Equal(5, attempts.Count);
        foreach (string key in keys) Assert.InRange(attempts[key], 1 + Math.Min(wrongTries, 1), LessonRules.MaxFailures);
        // The match continues normally.
        Assert.Equal(3, launch.ProcessNum);
        ulong time = launch.Match!.GetMatchTimeMs();
        // After a goal, the match runs in slow motion.
        Ticks(180, () => launch.Match.GetMatchTimeMs() > time + 500);
        Assert.True(launch.Match.GetMatchTimeMs() > time + 500);
        Assert.Empty(warnings);
    }

    /// <summary>Regression: the ring stayed when the player had reached it, and the exercise went on.</summary>
    [Fact]
    public void ReachingTheRingLeadsToTheNextExercise()
    {
        OpenMatch(new() { UserSide = 0, Seed = 4, Define = 2 });
        Assert.True(AppFacade.Instance.AddManager<GuideManager>("GuideManager").StartTimeLineByName("Kicks"));
        LessonPages shown = MatchPanelView.Instance!.Lesson;
        Ticks(60, () => shown.GuideTarget != null);
        Assert.NotNull(shown.GuideTarget);
        Input.Set("key:Right", 1);
        WaitSeconds(LessonRules.Patience / 2, () => shown.GuideTarget == null);
        Assert.Null(shown.GuideTarget);
        WaitSeconds(2, () => shown.RequestedKey?.Key == "S");
        Assert.Equal("S", shown.RequestedKey?.Key);
    }

    /// <summary>Regression: users were told to keep the ball while the opponents had it.</summary>
    [Fact]
    public void TheBallIsReturnedWhenItIsLost()
    {
        OpenMatch(new() { UserSide = 0, Seed = 4, Define = 2 });
        Launch launch = Launch.Instance!;
        Assert.True(AppFacade.Instance.AddManager<GuideManager>("GuideManager").StartTimeLineByName("Kicks"));
        Ticks(60, () => MatchPanelView.Instance!.Tutorial.GetTip() != null);
        // Run into the opponents instead of to the ring.
        Input.Set("key:Right", 1);
        Input.Set("key:Down", 1);
        WaitSeconds(LessonRules.Patience - 1, () => LessonRules.HasTakenBall(launch.Match!, 1));
        Assert.True(LessonRules.HasTakenBall(launch.Match!, 1));
        bool placed = false;
        launch.Signals.On(MatchSignalKind.SituationBegins, launch, _ => placed = true);
        WaitSeconds(3, () => placed);
        Assert.Equal((true, 0), (placed, launch.Match!.GetPossessionTeamIndex()));
    }
}
