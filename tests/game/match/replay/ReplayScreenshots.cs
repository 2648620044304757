using Engine;
using Simulation;

namespace Game.Tests;

/// <summary>Saves screenshots of a goal in each of the three styles of replay, and of a chance, a foul and a penalty as users can
/// replay them. REPLAY_SEED selects another match, REPLAY_HOME and REPLAY_AWAY other clubs, REPLAY_KINDS some of these six
/// replays.</summary>
[Trait("Speed", "slow")]
public sealed class ReplayScreenshots
{
    const float interval = 0.4f;

    static string GetOption(string name, string defaultValue) =>
        Environment.GetEnvironmentVariable(name) is { Length: > 0 } value ? value : defaultValue;

    [Fact]
    public void EveryKindOfReplayIsShown()
    {
        MatchSetup setup = new()
        {
            UserSide = -1, Seed = uint.Parse(GetOption("REPLAY_SEED", "4")), Home = GetOption("REPLAY_HOME", "ironquay"),
            Away = GetOption("REPLAY_AWAY", "saltmere"),
        };
        string[] kinds = GetOption("REPLAY_KINDS", "classic,followview,backview,shot,foul,penalty").Split(',');
        try
        {
            Assert.True(PlayCommand.OpenWindow((1280, 720)));
            foreach (string kind in kinds)
            {
                MatchSituation situation =
                    kind switch
                    {
                        "shot" => MatchSituation.Save,
                        "foul" => MatchSituation.FreeKick,
                        "penalty" => MatchSituation.Penalty,
                        _ => MatchSituation.Replay,
                    };
                MatchSetup match = setup;
                ulong time = SituationFinder.Find(ref match, situation);
                Quality.Level = 2;
                OpenMatch(match with { StartAt = time - 9000 });
                LowerQuality();
                GoalReplay replay = Launch.Instance!.Scene!.Replay!;
                if (situation != MatchSituation.Replay)
                {
                    // Foul: before the players are moved to their positions. Penalty: once it has been taken.
                    ulong requestTime = kind switch { "foul" => time - 1000, "penalty" => time + 8000, _ => time + 1500 };
                    WaitSeconds(20, () => replay.IsShowing || Launch.Instance.Match!.GetMatchTimeMs() > requestTime);
                    if (!replay.IsShowing) Launch.Instance.Queue(match => match.EnterPlayback());
                }
                WaitSeconds(20, () => replay.IsShowing);
                Assert.True(replay.IsShowing);
                if (Enum.TryParse(kind, out ECameraMove view)) replay.FirstView = view;
                SaveScreenshots(replay, kind);
            }
        }
        finally { App.Stop(); }
    }

    /// <summary>Saves time between the screenshots.</summary>
    static void LowerQuality() => (Quality.Scale, Quality.Multisampling, Quality.Shadows) = (0.3f, 0, Shadows.None);

    static void SaveScreenshots(GoalReplay replay, string kind)
    {
        string folder = GetOutputPath("replays");
        Directory.CreateDirectory(folder);
        foreach (string old in Directory.GetFiles(folder, kind + "-*")) File.Delete(old);
        for (int number = 1; replay.IsShowing; number++)
        {
            Quality.UseBest();
            App.SaveScreenshot(Path.Combine(folder, $"{kind}-{number:00}.png"));
            App.Tick();
            LowerQuality();
            WaitSeconds(interval, () => !replay.IsShowing);
        }
    }
}
