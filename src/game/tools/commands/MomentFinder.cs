using Simulation;

namespace Game;

/// <summary>Moments that can be captured in a screenshot.</summary>
enum MatchMoment
{
    None, Kickoff, Play, Corner, Shot, Goal, Save, Replay, FreeKick, ThrowIn, GoalKick, Penalty, Slide, Card, RedCard,
    Offside, HalfTime, ExtraTime, ShootOut, End,
}

/// <summary>Plays a match without drawing until something happens. Another match with the same setup reaches the same
/// moment.</summary>
static class MomentFinder
{
    /// <summary>Match time in ms at which the moment occurs or the skill is used, or 0 if in no match. Tries one seed after
    /// another and leaves the one that worked in `setup`.</summary>
    public static ulong Find(ref MatchSetup setup, MatchMoment moment, string skill = "")
    {
        const ulong openPlay = 30000, maxTime = 1800000, maxTimeForSkill = 300000;
        if (moment == MatchMoment.Play) return openPlay;
        // A recording is only one match.
        int matches = setup.Recording == null ? 40 : 1;
        string name = skill == "" ? $"{moment}" : skill;
        if (skill != "") setup = setup with { KnowsMoves = true };
        for (int i = 0; i < matches; i++, setup = setup with { Seed = setup.Seed + 1 })
        {
            ulong time = Find(setup, moment, skill == "" ? maxTime : maxTimeForSkill, skill);
            if (time == 0) continue;
            Console.WriteLine($"{name}: --seed {setup.Seed} at {time / 1000.0:0.0} s");
            return time;
        }
        Console.Error.WriteLine($"{name}: not found in {matches} matches.");
        return 0;
    }

    static ulong Find(MatchSetup setup, MatchMoment moment, ulong maxTime, string skill)
    {
        MatchSimulation match = setup.CreateMatch();
        var watcher = new Watcher(moment, match) { Skill = skill };
        var runner = new MatchRunner(match, null, watcher) { HasPanels = false };
        while (!match.IsGameOver() && match.GetMatchTimeMs() < maxTime)
        {
            runner.Tick();
            if (watcher.FoundAt != 0) return watcher.FoundAt;
            if (moment == MatchMoment.Save && Saves(match) > 0) return match.GetMatchTimeMs();
            if (moment == MatchMoment.Offside && match.GetReferee().IsOffsideFlagged) return match.GetMatchTimeMs();
            if (moment == MatchMoment.Slide && Slides(match)) return match.GetMatchTimeMs();
        }
        return 0;
    }

    static int Saves(MatchSimulation match)
    {
        int saves = 0;
        for (int side = 0; side < 2; side++)
            foreach (MatchPlayer player in match.GetTeam(side)!.GetPlayers()) saves += player.GetPlayerData().Saves;
        return saves;
    }

    static bool Slides(MatchSimulation match)
    {
        for (int side = 0; side < 2; side++)
            foreach (MatchPlayer player in match.GetTeam(side)!.GetPlayers())
                if (player.GetCurrentActionType() == PlayerActionType.Sliding) return true;
        return false;
    }

    sealed class Watcher(MatchMoment moment, MatchSimulation match) : IMatchView
    {
        public ulong FoundAt;
        public string Skill = "";

        public void Show(in MatchSignal signal)
        {
            if (FoundAt == 0 && Is(signal)) FoundAt = Math.Max(1, signal.Time);
        }

        bool Is(in MatchSignal signal) => Skill != ""
            ? signal.Text == Skill || signal.Record is StrategyEventMessage strategy && strategy.skillName == Skill
            : signal.Kind switch
            {
                MatchSignalKind.RestartBegins => (SetPieceType)signal.A switch
                {
                    SetPieceType.KickOff => moment == MatchMoment.Kickoff
                        || moment == MatchMoment.ExtraTime && match.GetPeriod() == MatchPeriod.FirstExtraTime,
                    SetPieceType.Corner => moment == MatchMoment.Corner,
                    SetPieceType.FreeKick => moment == MatchMoment.FreeKick,
                    SetPieceType.ThrowIn => moment == MatchMoment.ThrowIn,
                    SetPieceType.Penalty => moment == MatchMoment.Penalty
                        || moment == MatchMoment.ShootOut && match.GetPeriod() == MatchPeriod.Penalties,
                    SetPieceType.GoalKick => moment == MatchMoment.GoalKick,
                    _ => false,
                },
                MatchSignalKind.ShotSound => moment == MatchMoment.Shot,
                MatchSignalKind.YellowCard => moment == MatchMoment.Card,
                MatchSignalKind.RedCard => moment is MatchMoment.Card or MatchMoment.RedCard,
                MatchSignalKind.Goal => moment == MatchMoment.Goal,
                MatchSignalKind.ReplayBegins => moment == MatchMoment.Replay,
                MatchSignalKind.Whistle => moment == MatchMoment.HalfTime && signal.A == 3,
                MatchSignalKind.MatchEnds => moment == MatchMoment.End,
                _ => false,
            };
    }
}
