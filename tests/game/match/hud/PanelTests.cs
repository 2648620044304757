using Engine;
using Simulation;

namespace Game.Tests;

/// <summary>The panels of a match, without a window: everything that they refer to has to exist in their layouts and
/// texts.</summary>
public sealed class PanelTests : HeadlessGameTest
{
    static void Send(MatchSignal signal)
    {
        Launch.Instance!.Signals.Show(signal);
        App.Tick();
    }

    [Fact]
    public void EveryMatchEventCanBeShown()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        MatchSimulation match = Launch.Instance!.Match!;
        TeamData team = match.GetTeam(0)!.GetTeamData();
        PlayerData player = team.GetPlayerData(9);
        foreach (string notice in new[] { "Game1", "Game2", "Game5", "Game6", "Game7" })
            Send(new(MatchSignalKind.Notice, A: 2, B: 1, Text: notice));
        foreach (MatchPlayerEventKind kind in Enum.GetValues<MatchPlayerEventKind>())
        {
            Send(new(MatchSignalKind.Notification, Text: "PlayerEvent",
                Record: new MatchPlayerEventRecord(player, team, kind, 60000)));
            Ticks(200);
        }
        foreach (string name in new[] { "MatchAdvantageEvent", "MatchPhaseEvent", "ShowMatchMask" })
            Send(new(MatchSignalKind.Notification, A: 1, Text: name));
        Send(new(MatchSignalKind.Goal, 0, match.GetTeam(0)!.GetPlayerAt(9).GetPlayerIndex()));
        Send(new(MatchSignalKind.PeriodEnds, A: (long)MatchPeriod.FirstHalf));
        Send(new(MatchSignalKind.MatchEnds, A: (long)MatchEndType.MatchEnd));
        Ticks(120);
        Assert.True(match.IsGameOver());
        Assert.Empty(warnings);
        Assert.DoesNotContain(App.Root.All<Text>(), text => text.Value.Contains("[NoDefine]"));
    }

    [Fact]
    public void EscapePausesTheMatchAndEnterResumesIt()
    {
        OpenMatch(new() { UserSide = 0, Seed = 2 });
        MatchSimulation match = Launch.Instance!.Match!;
        Press("key:Escape");
        ulong stopped = match.GetMatchTimeMs();
        Ticks(60);
        Assert.Equal(stopped, match.GetMatchTimeMs());
        Press("key:Enter");
        Ticks(60);
        Assert.InRange(match.GetMatchTimeMs(), stopped + 900, stopped + 1100);
    }
}
