/*
 * Checks the effects and chains that skills show at players, and the signals that carry them to
 * the view. Tests start them through the hub, advance the time with Play or single steps and then
 * take the signals from the match. Chains also act within the simulation, where LineCollided of
 * the owner reports the opponent who was caught. xUnit creates a new object for each test, so each
 * has its own situation.
 */
using static Simulation.EffectAction;

namespace Simulation.Tests;

public class PlayerEffectTests
{
    readonly SkillSituation s = new("");

    /// <summary>Returns the effects that were sent to the view since the last call.</summary>
    List<(string, EffectAction)> TakeEffects() =>
        [.. s.Match.TakeSignals().Where(signal => signal.Kind == MatchSignalKind.PlayerEffect)
        .Select(signal => (signal.Text, (EffectAction)signal.A))];

    /// <summary>
    /// Counts new chains (A is 1) minus removed ones. Like TakeEffects, it takes the signals of all
    /// kinds, so either method discards what the other would have found.
    /// </summary>
    int CountNewChains() =>
        s.Match.TakeSignals().Where(signal => signal.Kind == MatchSignalKind.PlayerChain).Sum(signal => signal.A == 1 ? 1 : -1);

    void Play(int ms)
    {
        s.Step(ms / 10);
        s.Hub.Step();
    }

    [Fact]
    public void EffectsAppearPlayTheirEndingAndDisappear()
    {
        // The ending starts 500 ms before the duration is over: nothing is sent up to 1490 ms,
        // Stop follows at about 1500 ms and Delete about a second later.
        s.Hub.EffectManager.AddEffect("a", 2000);
        Play(10);
        Assert.Equal([("a", Add)], TakeEffects());
        Play(1480);
        Assert.Empty(TakeEffects());
        Play(10);
        Play(10);
        Assert.Equal([("a", Stop)], TakeEffects());
        Play(1010);
        Assert.Equal([("a", Delete)], TakeEffects());
    }

    /// <summary>Short effects also have to end in the first half second of a match.</summary>
    [Fact]
    public void ShortEffectsEnd()
    {
        // 500 ms before the end of this effect lies before the start of the match, which must not
        // keep the ending from starting.
        s.Hub.EffectManager.AddEffect("a", 100);
        Play(30);
        Play(30);
        Play(1030);
        Assert.Equal(("a", Delete), TakeEffects()[^1]);
    }

    [Fact]
    public void EffectsThatAreStoppedBeforeTheyAppearAreNeverShown()
    {
        s.Hub.EffectManager.AddEffect("a", 0);
        s.Hub.EffectManager.StopEffect("a");
        Play(30);
        Play(30);
        Assert.Empty(TakeEffects());
        s.Hub.EffectManager.AddEffect("a", 0);
        Play(30);
        Assert.Equal([("a", Add)], TakeEffects());
    }

    [Fact]
    public void SeveralChangesOfOneStepAllReachTheView()
    {
        s.Hub.EffectManager.AddEffect("a", 0);
        s.Hub.EffectManager.AddEffect("b", 0);
        Play(30);
        Assert.Equal([("a", Add), ("b", Add)], TakeEffects());
        // "a" is still shown, so adding it again sends ReActive instead of a second Add. Stopping
        // "b" leads straight to Delete, without a Stop before it.
        s.Hub.EffectManager.AddEffect("a", 0);
        s.Hub.EffectManager.StopEffect("b");
        Play(30);
        Assert.Equal([("a", ReActive), ("b", Delete)], TakeEffects());
        s.Hub.ClearEffects();
        Assert.Equal([("a", Delete)], TakeEffects());
    }

    [Fact]
    public void FormationEffectsReturnAfterBeingCleared()
    {
        s.Owner.FormationFxNames.Add("a");
        s.Hub.ClearEffects();
        Play(30);
        Play(30);
        Assert.Equal([("a", Add)], TakeEffects());
        s.Hub.ClearEffects();
        Play(30);
        Play(30);
        Assert.Equal([("a", Delete), ("a", Add)], TakeEffects());
    }

    /// <summary>The match itself checks the chain between two players, so that it also has an effect if nothing is
    /// drawn.</summary>
    [Theory]
    [InlineData(7, true)]
    [InlineData(9, false)]
    public void AChainToTheBallCarrierFiresIfHeStaysNear(int metres, bool fires)
    {
        var opponent = GiveBallToOpponent(metres, 0);
        MatchPlayer? caught = null;
        s.Owner.LineCollided += other => caught = other;
        s.Hub.ShowPitchEffect("chain", 5000, opponent);
        // The players are put back before each step, as they would otherwise move and change the
        // distance. The chain must not fire within the first 1800 ms; the remaining 60 ms are left
        // for it to do so.
        for (int ms = 0; ms < 1860; ms += 10)
        {
            if (ms == 1800) Assert.Null(caught);
            GiveBallToOpponent(metres, 0);
            s.Step();
        }
        Assert.Same(fires ? opponent : null, caught);
    }

    [Theory]
    [InlineData(0.7, true)]
    [InlineData(0.9, false)]
    public void AChainToATeammateFiresIfAnOpponentDribblesIntoIt(double aside, bool fires)
    {
        MatchPlayer? caught = null;
        s.Owner.LineCollided += other => caught = other;
        s.Hub.ShowPlayerEffect("chain", 5000, s.Situation.Place(0, 5, 10, 0));
        for (int ms = 0; ms < 810; ms += 10)
        {
            // The player's own team must not win the ball.
            s.Owner.GetTeam().SetControlRatio(SFix.kHalf);
            s.Step();
        }
        // The players have moved during the steps. This call and the next one put both ends of the
        // chain back on y = 0, so that `aside` is the opponent's distance from it.
        var opponent = GiveBallToOpponent(5, aside);
        s.Situation.Place(0, 5, 10, 0);
        // GiveBallToOpponent only sets the possession; the touch without a kick makes this a
        // dribble.
        opponent.GetTeam().TakeBall(opponent, null, BallTouchKind.IntentionalNonkicked);
        s.Hub.Step();
        Assert.Same(fires ? opponent : null, caught);
    }

    [Fact]
    public void AChainBreaksWhenTheOpponentLosesTheBall()
    {
        s.Hub.ShowPitchEffect("chain", 5000, GiveBallToOpponent(5, 0));
        s.Hub.Step();
        Assert.Equal(1, CountNewChains());
        s.Match.Possession.Owner = s.Owner;
        s.Hub.Step();
        s.Hub.Step();
        Assert.Equal(-1, CountNewChains());
    }

    [Fact]
    public void AChainFromARolledBackStepIsShownOnce()
    {
        // Chains and signals have separate snapshots, and both have to be rolled back. Otherwise
        // the signal of the first chain would remain and be counted as well.
        s.Hub.TakeSnapshot();
        s.Match.Signals.TakeSnapshot();
        s.Hub.ShowPlayerEffect("chain", 5000, s.Situation.Player(0, 5));
        s.Hub.RestoreSnapshot(true);
        s.Match.Signals.RestoreSnapshot(true);
        s.Hub.ShowPlayerEffect("chain", 5000, s.Situation.Player(0, 5));
        s.Match.Signals.ClearSnapshots();
        Assert.Equal(1, CountNewChains());
        s.Hub.ClearEffects();
        Assert.Equal(-1, CountNewChains());
    }

    MatchPlayer GiveBallToOpponent(double x, double y)
    {
        s.Situation.Place(0, 9, 0, 0);
        var opponent = s.Situation.Place(1, 9, x, y);
        s.Match.Possession.Owner = opponent;
        return opponent;
    }
}
