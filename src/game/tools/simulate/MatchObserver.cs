/*
 * Turns the state of a running match into the counters and suspicious durations of a MatchReport.
 * Update must follow each simulation step: it compares the match with what it stored the last
 * time, so it sees touches, slides and goals as changes between two calls. Within a call, touches
 * are handled before goals, because a goal is classified by its team's last strike. Finish then
 * copies the totals that the match itself keeps, and must run once, after the last Update. The
 * per-player arrays share the index of the player list.
 */
using Simulation;

namespace Game;

/// <summary>Watches a simulated match from outside after each tick. Counts restarts, saves and headers, for example, and looks
/// for players who freeze, or who skate: who move without moving their legs.</summary>
sealed class MatchObserver(MatchSimulation match, MatchReport report)
{
    /// <summary>
    /// Positions are whole numbers with 10000 units to a metre, so a distance of 25000 is 2.5 m.
    /// </summary>
    const long metre = 10000;
    /// <summary>Seconds without movement after which a player counts as frozen.</summary>
    const double frozenAfter = 3;
    /// <summary>
    /// Seconds that an active restart may last before it counts as stuck.
    /// </summary>
    const double stuckAfter = 25;
    /// <summary>Seconds after which a goalkeeper should have released the ball long ago.</summary>
    const double heldAfter = 10;

    /// <summary>
    /// Team 0 comes first, then team 1. The arrays below have 22 entries, so the two teams together
    /// must not have more players.
    /// </summary>
    readonly MatchPlayer[] players = [.. Enumerable.Range(0, 2).SelectMany(side => match.GetTeam(side)!.GetPlayers())];
    /// <summary>
    /// Position at the previous update, from which WatchBody derives movement.
    /// </summary>
    readonly FixVector3[] positions = new FixVector3[22];
    readonly double[] stillSince = new double[22];
    /// <summary>
    /// Last seen time of each player's touch. A different value means a new touch, and 0 means
    /// none.
    /// </summary>
    readonly ulong[] takenTimes = new ulong[22];
    readonly bool[] sliding = new bool[22];
    /// <summary>Last kick or header of each team, to classify goals.</summary>
    readonly Strike[] strikes = new Strike[2];
    readonly int[] goals = new int[2];
    ulong lastTime;
    ulong untouchedSince;
    ulong restartSince;
    bool restartCounted;
    bool wasInPlay;

    /// <summary>
    /// The default value, with By null, stands for a team that has not struck the ball yet.
    /// </summary>
    readonly record struct Strike(MatchPlayer? By, SetPieceType SetPiece, bool Headed, bool FromFar);

    public void Update()
    {
        ulong now = match.GetMatchTimeMs();
        // Besides skipping repeated times, this keeps the unsigned subtraction from wrapping and
        // the speed in WatchBody from being divided by zero.
        if (now <= lastTime) return;
        double seconds = (now - lastTime) / 1000.0;
        lastTime = now;
        bool inPlay = match.IsClockRunning();
        // The time without a touch starts anew when the clock does, so that a stoppage does not
        // add to it.
        if (inPlay && !wasInPlay) untouchedSince = now;
        wasInPlay = inPlay;
        WatchRestart(now);

        FixVector3 ball = match.GetBall().PredictL(0);
        for (int i = 0; i < players.Length; i++)
        {
            MatchPlayer player = players[i];
            if (!player.IsOnPitch()) continue;
            WatchTouches(player, i, now);
            WatchSlides(player, i);
            FixVector3 position = player.GetPosition();
            if (inPlay) WatchBody(player, i, position, ball, seconds);
            // Stored even while the clock stands still. Otherwise the first step after a stoppage
            // would be measured from an old position.
            positions[i] = position;
        }
        for (int side = 0; side < 2; side++) WatchGoals(side);
        // A held ball counts as touched in every step, so only a free ball can raise the maximum.
        if (match.GetHolder() != null) untouchedSince = now;
        if (inPlay) report.LongestUntouched = Math.Max(report.LongestUntouched, (now - untouchedSince) / 1000.0);
    }

    void WatchTouches(MatchPlayer player, int index, ulong now)
    {
        if (player.GetBallTakenTime() == takenTimes[index]) return;
        takenTimes[index] = player.GetBallTakenTime();
        untouchedSince = now;
        if (takenTimes[index] == 0) return;
        ClipPlayback playback = player.GetPlayback();
        bool header = playback.anim.GetName().Contains("header");
        int side = player.GetTeamIndex();
        if (header) report.Headers[side]++;
        // The touch belongs to a set piece only if its time equals the history base time. Later
        // touches get None, so a goal from a rebound is not credited to the penalty or free kick.
        SetPieceType kind = takenTimes[index] == match.GetHistoryBaseTime() ? match.GetSetPieceType() : SetPieceType.None;
        if (kind == SetPieceType.Penalty) report.Penalties[side]++;
        strikes[side] = new Strike(player, kind, header, IsOutsideBox(player));
    }

    /// <summary>
    /// Multiplying x by the attack direction lets one comparison serve both teams. With a pitch
    /// width of 100 and an area width of 16, the player is outside below 50 - 16 = 34, or when too
    /// far to either side.
    /// </summary>
    bool IsOutsideBox(MatchPlayer player)
    {
        MatchOptions pitch = match.Options;
        FixVector3 position = player.GetPosition();
        return position.x * player.GetTeam().GetAttackDirection() < pitch.PitchWidth / 2 - pitch.PenaltyAreaWidth
            || Math.Abs(position.y) > pitch.PenaltyAreaHeight / 2;
    }

    /// <summary>
    /// Counts only the change into sliding, so a slide that lasts many steps counts once.
    /// </summary>
    void WatchSlides(MatchPlayer player, int index)
    {
        bool now = player.GetCurrentActionType() == PlayerActionType.Sliding;
        if (now && !sliding[index]) report.Slides[player.GetTeamIndex()]++;
        sliding[index] = now;
    }

    /// <summary>
    /// The new count is stored before the scorer is compared, so an own goal is not examined again
    /// in the next step. The categories overlap: a header from outside the box counts as both
    /// headed and long.
    /// </summary>
    void WatchGoals(int side)
    {
        int count = match.GetStatistics().GetGoalCount(side);
        if (count == goals[side]) return;
        goals[side] = count;
        Strike strike = strikes[side];
        // Don't count own goals.
        if (strike.By == null || strike.By != match.Scorer) return;
        if (strike.SetPiece == SetPieceType.Penalty) report.PenaltyGoals[side]++;
        if (strike.SetPiece == SetPieceType.FreeKick) report.FreeKickGoals[side]++;
        if (strike.Headed) report.HeadedGoals[side]++;
        if (strike.FromFar) report.LongGoals[side]++;
    }

    void WatchBody(MatchPlayer player, int index, FixVector3 position, FixVector3 ball, double seconds)
    {
        long moved = FixVector3.Distance(position, positions[index]);
        bool ballNear = FixVector3.Distance(position, ball.FlattenZ()) < 10 * metre;
        // Any movement, or a ball 10 m or more away, resets the time. Only the part beyond the
        // limit is reported: a player who stands still for 5 s adds about 2 s.
        stillSince[index] = moved == 0 && ballNear ? stillSince[index] + seconds : 0;
        if (stillSince[index] > frozenAfter) report.Frozen += seconds;

        ClipPlayback playback = player.GetPlayback();
        AnimClip clip = playback.anim;
        // The frame before is read too, so the lowest usable frame is 1, and the clip needs at
        // least two frames, or Math.Clamp throws.
        int last = clip.GetFrameCount() - 1, frame = Math.Clamp(playback.frame, 1, last);
        List<FixVector3> root = clip.GetClipPoints();
        double legs = FixVector3.Distance(root[frame], root[frame - 1]) / (double)metre * 100;
        // In metres per second: 500 units in 0.01 s are 0.05 m, which gives 5. The upper limit
        // below leaves out jumps in position.
        double speed = moved / (double)metre / seconds;
        bool standingClip = clip.GetStartSpeedRaw() < 18000 && clip.GetEndSpeedRaw() < 18000 && !playback.HasContactFrame();
        if (standingClip && legs < 0.3 && speed > 1 && speed < 15) report.Skating += seconds;

        // Players near the ball may run around it outside the pitch, or have just taken a throw-in.
        if (player.GetTeam().GetControlledPlayer() == player || FixVector3.Distance(position, ball.FlattenZ()) < 5 * metre)
            return;
        GameDefines pitch = match.Defines;
        if (Math.Abs(position.x) > pitch.pitchHalfWL + 2 * metre || Math.Abs(position.y) > pitch.pitchHalfHL + 2 * metre)
            report.Outside += seconds;
    }

    /// <summary>
    /// One timer serves two cases, an active restart and a held ball, with different limits. It is
    /// cleared only when neither applies; 0 means that it is not running.
    /// </summary>
    void WatchRestart(ulong now)
    {
        RestartState restart = match.GetReferee().GetRestartState();
        if (!restart.active && match.GetHolder() == null)
        {
            restartSince = 0;
            restartCounted = false;
            return;
        }
        if (restartSince == 0) restartSince = now;
        if (now - restartSince > (restart.active ? stuckAfter : heldAfter) * 1000)
        {
            report.StuckRestarts++;
            // Starting over counts a long blockage repeatedly: a restart that lasts 60 s counts
            // twice, after 25 s and after 50 s.
            restartSince = now;
        }
        // Waits until the taker is known, since the taker's team gets the count, and then counts
        // this restart only once.
        if (restartCounted || !restart.active || restart.taker == null) return;
        restartCounted = true;
        int[]? count = restart.kind switch
        {
            SetPieceType.ThrowIn => report.ThrowIns,
            SetPieceType.GoalKick => report.GoalKicks,
            _ => null,
        };
        if (count != null) count[restart.taker.GetTeamIndex()]++;
    }

    /// <summary>
    /// Cards and saves are added to the report, so a second call would double them.
    /// </summary>
    public void Finish()
    {
        MatchStatistics statistics = match.GetStatistics();
        for (int side = 0; side < 2; side++)
        {
            report.Score[side] = statistics.GetGoalCount(side);
            report.Shots[side] = statistics.GetShots(side);
            report.ShotsOnTarget[side] = statistics.GetShotForGoal(side);
            report.Passes[side] = statistics.GetPass(side);
            report.PassesCompleted[side] = statistics.GetPassSuccess(side);
            report.Possession[side] = statistics.GetTeamPossessionPercent(side);
            report.Tackles[side] = statistics.GetSteals(side);
            report.Fouls[side] = statistics.GetFoul(side);
            report.Corners[side] = statistics.GetCorners(side);
            report.FreeKicks[side] = statistics.GetFreekicks(side);
            report.Offsides[side] = statistics.GetOffSide(side);
            foreach (MatchPlayer player in match.GetTeam(side)!.GetPlayers())
            {
                PlayerData data = player.GetPlayerData();
                report.YellowCards[side] += data.YellowCards;
                report.RedCards[side] += data.RedCards;
                report.Saves[side] += data.Saves;
            }
            // DefaultIfEmpty yields 0 for a team without outfield players on the pitch, where
            // Average would otherwise throw.
            report.StaminaAtEnd[side] =
                (int)Math.Round(match.GetTeam(side)!.GetPlayers().Where(p => p.IsOnPitch() && !p.IsGoalkeeper())
                .Select(p => 100.0 * (float)p.Stamina.Fraction).DefaultIfEmpty().Average());
        }
    }
}
