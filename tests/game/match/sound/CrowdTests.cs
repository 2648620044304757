using Engine;
using Simulation;

namespace Game.Tests;

/// <summary>The sounds of the crowd and of skills during a match.</summary>
public sealed class CrowdTests : HeadlessGameTest
{
    [Fact]
    public void TheCrowdCheersForTheHomeTeamAlsoInAwayMatches()
    {
        GameSettings.Instance.SetMusic(true);
        OpenMatch(new() { UserSide = 1, Seed = 4 });
        AudioMgr audio = App.Root.All<AudioMgr>().Single();
        Assert.Equal((false, true), (Cheers(1), Cheers(0)));
        // The fans of the fouled player protest.
        Launch.Instance!.Signals.Show(new(MatchSignalKind.Foul, 0));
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

    /// <summary>Skills find their own sounds by name. If a name were misspelt, the skill would get the default sound.</summary>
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
}
