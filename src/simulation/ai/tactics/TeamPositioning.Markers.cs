namespace Simulation;

// Man-marking of the most dangerous opponents.
public sealed partial class TeamPositioning
{
    [Scratch] readonly FixSegment coveringLine = new();

    public void AssignMarkers()
    {
        const int marked = 3;
        scratchPlayers.Clear();
        team.AddActivePlayers(scratchPlayers);
        foreach (var player in scratchPlayers) player.SetAssignedPlayerId(-1);
        for (int i = 0; i < threats.Count && i < marked; i++)
        {
            MatchPlayer? chosen = null;
            SFix best = -1;
            foreach (var player in scratchPlayers)
            {
                if (player.IsGoalkeeper()) continue;
                SFix rating = RateMarker(player, threats[i].player);
                if (rating <= best) continue;
                chosen = player;
                best = rating;
            }
            if (chosen == null) return;
            chosen.SetAssignedPlayerId(threats[i].player.GetPlayerIndex());
            scratchPlayers.Remove(chosen);
        }
    }

    /// <summary>Rates how well a player can mark an opponent. Ideally the opponent is 2 m in front of the middle of the line that
    /// the marker covers, and the marker stands between him and the goal.</summary>
    SFix RateMarker(MatchPlayer marker, MatchPlayer opponent)
    {
        const long ahead = 20000, farAway = 600000;
        long side = DefendedSide;
        var goal = team.OwnGoal;
        FixVector3 from = GetFuturePosition(marker), to = GetFuturePosition(opponent);

        // The line runs across the marker's path to the goal. The further away the goal is, the longer the line.
        long half = SFixMath.ClampLong(FixVector3.Distance(goal, from), 40000, 140000);
        var home = (goal - from).NormalizedOr(new(side * 10000, 0, 0));
        var middle = from + -home / 2;
        coveringLine.SetPoint(0, middle + home.RotateXY(-SFix.kPiOver2).WithLength(half));
        coveringLine.SetPoint(1, middle + home.RotateXY(SFix.kPiOver2).WithLength(half));

        bool isInFront = coveringLine.IsLeftOf(to);
        long distance = coveringLine.DistanceToPoint(to, out SFix along);
        if (isInFront) distance = Math.Abs(distance - ahead);
        SFix depthError = SFix.Sqrt(SFixMath.InverseLerpLong(distance, 0, farAway));
        SFix sideError = SFix.Sqrt(SFix.Clamp(SFix.Abs(along * 2 - SFix.kOne), SFix.kZero, SFix.kOne));
        long turn = FixVector3.Dot((to - from).NormalizedOr(FixVector3.UnitZ), (goal - to).NormalizedOr(default));
        SFix wrongSide = SFix.Sqrt(SFix.FromInt(turn) / 10000 / 2 + SFix.kHalf);

        SFix cover = SFix.Clamp(SFix.kOne - depthError / 2 - sideError / 2 - wrongSide / 5, SFix.kZero, SFix.kOne);
        if (!isInFront) cover *= SFix.kDotSix;
        SFix near = SFix.kOne - SFixMath.InverseLerpLong(FixVector3.Distance(from, to), 0, 2 * HalfLength);
        return cover * 8 / 10 + near * 2 / 10;

        static FixVector3 GetFuturePosition(MatchPlayer player) => player.GetPosition() + player.GetVelocity() / 10;
    }
}
