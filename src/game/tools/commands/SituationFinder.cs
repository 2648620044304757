/*
 * Searches for a wanted moment by simulating matches, so that a caller can go to that time in an
 * equal match. The public Find chooses the limits and advances the seed until the private Find,
 * which plays one match tick by tick, returns a time other than 0. A Watcher catches what the
 * match announces as signals, while saves, offside flags and slides are read from the match's
 * state after each tick. Throughout, 0 means not found, and times are match time in milliseconds.
 */
using Simulation;

namespace Game;

/// <summary>Situations that can be captured in a screenshot.</summary>
enum MatchSituation
{
    /// <summary>
    /// None fits no signal and no state check, so a search for it can only succeed with a skill.
    /// </summary>
    None, Kickoff, Play, Corner, Shot, Goal, Save, Replay, FreeKick, ThrowIn, GoalKick, Penalty, Slide, Card, RedCard,
    Offside, HalfTime, ExtraTime, ShootOut, End,
}

/// <summary>Finds a situation by playing matches without drawing them. Another match with the same setup reaches it at the same
/// time.</summary>
static class SituationFinder
{
    /// <summary>Returns the match time in ms at which the situation occurs or the skill is used, or 0 if that happens in no
    /// match. Tries one seed after another and leaves the one that worked in `setup`.</summary>
    public static ulong Find(ref MatchSetup setup, MatchSituation situation, string skill = "")
    {
        // Match time limits in ms: 30 minutes for a situation, but 5 for a skill, so a match
        // without the skill is given up sooner.
        const ulong openPlay = 30000, maxTime = 1800000, maxTimeForSkill = 300000;
        // Play needs no search. It gets a fixed time, and `setup` stays as it was.
        if (situation == MatchSituation.Play) return openPlay;
        // A recording is only one match. Red cards are rare.
        int matches = setup.Recording != null ? 1 : situation == MatchSituation.RedCard ? 500 : 40;
        string name = skill == "" ? $"{situation}" : skill;
        // As `setup` is passed by reference, the caller keeps this setting along with the seed. A
        // match needs both to repeat the one found here.
        if (skill != "") setup = setup with { KnowsMoves = true };
        // The seed grows only after a failed match, since the return below skips the increment.
        // Starting from seed 7, success in the third match leaves 9, while 40 failures leave 47.
        for (int i = 0; i < matches; i++, setup = setup with { Seed = setup.Seed + 1 })
        {
            ulong time = Find(setup, situation, skill == "" ? maxTime : maxTimeForSkill, skill);
            if (time == 0) continue;
            Console.WriteLine($"{name}: --seed {setup.Seed} at {time / 1000.0:0.0} s");
            return time;
        }
        Console.Error.WriteLine($"{name}: not found in {matches} matches.");
        return 0;
    }

    /// <summary>
    /// Plays a single match until the event occurs, the match is over or `maxTime` is reached.
    /// Returns 0 in the last two cases.
    /// </summary>
    static ulong Find(MatchSetup setup, MatchSituation situation, ulong maxTime, string skill)
    {
        MatchSimulation match = setup.CreateMatch();
        var watcher = new Watcher(situation, match) { Skill = skill };
        var runner = new MatchRunner(match, null, watcher) { HasPanels = false };
        while (!match.IsGameOver() && match.GetMatchTimeMs() < maxTime)
        {
            runner.Tick();
            if (watcher.FoundAt != 0) return watcher.FoundAt;
            // The watcher has no signal for these three situations, so they are polled. Polling
            // after each tick gives the time of the first tick that shows them.
            if (situation == MatchSituation.Save && CountSaves(match) > 0) return match.GetMatchTimeMs();
            if (situation == MatchSituation.Offside && match.GetReferee().IsOffsideFlagged) return match.GetMatchTimeMs();
            if (situation == MatchSituation.Slide && IsAnybodySliding(match)) return match.GetMatchTimeMs();
        }
        return 0;
    }

    /// <summary>
    /// Adds up both teams' saves. The caller only needs to know when the sum leaves 0.
    /// </summary>
    static int CountSaves(MatchSimulation match)
    {
        int saves = 0;
        for (int side = 0; side < 2; side++)
            foreach (MatchPlayer player in match.GetTeam(side)!.GetPlayers()) saves += player.GetPlayerData().Saves;
        return saves;
    }

    static bool IsAnybodySliding(MatchSimulation match)
    {
        for (int side = 0; side < 2; side++)
            foreach (MatchPlayer player in match.GetTeam(side)!.GetPlayers())
                if (player.GetCurrentActionType() == PlayerActionType.Sliding) return true;
        return false;
    }

    sealed class Watcher(MatchSituation situation, MatchSimulation match) : IMatchView
    {
        /// <summary>
        /// Time of the first wanted signal, or 0 while there was none.
        /// </summary>
        public ulong FoundAt;
        public string Skill = "";

        public void Show(in MatchSignal signal)
        {
            // Later signals must not overwrite the first. A signal at time 0 is stored as 1,
            // because 0 would read as not found.
            if (FoundAt == 0 && IsWanted(signal)) FoundAt = Math.Max(1, signal.Time);
        }

        /// <summary>
        /// A skill replaces the test for the situation: either the signal's text or the skill name
        /// in its record must equal it. Otherwise the kind of signal decides, and for restarts also
        /// `A`, read as the type of set piece. Some signals serve two situations: a kick-off counts
        /// as ExtraTime only in the first extra period, a penalty as ShootOut only in the penalties
        /// period, and a red card also satisfies Card.
        /// </summary>
        bool IsWanted(in MatchSignal signal) => Skill != ""
            ? signal.Text == Skill || signal.Record is StrategyEventMessage strategy && strategy.skillName == Skill
            : signal.Kind switch
            {
                MatchSignalKind.RestartBegins => (SetPieceType)signal.A switch
                {
                    SetPieceType.KickOff => situation == MatchSituation.Kickoff
                        || situation == MatchSituation.ExtraTime && match.GetPeriod() == MatchPeriod.FirstExtraTime,
                    SetPieceType.Corner => situation == MatchSituation.Corner,
                    SetPieceType.FreeKick => situation == MatchSituation.FreeKick,
                    SetPieceType.ThrowIn => situation == MatchSituation.ThrowIn,
                    SetPieceType.Penalty => situation == MatchSituation.Penalty
                        || situation == MatchSituation.ShootOut && match.GetPeriod() == MatchPeriod.Penalties,
                    SetPieceType.GoalKick => situation == MatchSituation.GoalKick,
                    _ => false,
                },
                MatchSignalKind.ShotSound => situation == MatchSituation.Shot,
                MatchSignalKind.YellowCard => situation == MatchSituation.Card,
                MatchSignalKind.RedCard => situation is MatchSituation.Card or MatchSituation.RedCard,
                MatchSignalKind.Goal => situation == MatchSituation.Goal,
                MatchSignalKind.ReplayBegins => situation == MatchSituation.Replay,
                MatchSignalKind.Whistle => situation == MatchSituation.HalfTime && signal.A == 3,
                MatchSignalKind.MatchEnds => situation == MatchSituation.End,
                _ => false,
            };
    }
}
