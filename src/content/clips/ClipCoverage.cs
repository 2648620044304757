/*
 * Asks the clip library the kind of questions a match would ask and reports each one that no clip
 * answers. `Check` creates one instance and runs four independent checks over movements, a ball in
 * the hands, actions and falls. The checks mostly build a `PlayerDecisionFlags` query, pass it to
 * `Finds` and add a message to `faults` when nothing matches, so one run lists many gaps instead
 * of stopping at the first. The `Gaits` table drives the loops, and the list `found` carries the
 * result of a query from `Finds` to its caller.
 */
using Simulation;

namespace Content;

/// <summary>Checks with the match's own queries that players have a clip for everything that they may want to do.</summary>
sealed class ClipCoverage(AnimationLibrary library, Faults faults)
{
    /// <summary>
    /// Holds the clip indices of the latest query only, since each call of `Finds` empties it. Read
    /// it before the next call or copy it.
    /// </summary>
    readonly List<int> found = [];

    public static void Check(AnimationLibrary library, Faults faults)
    {
        ClipCoverage coverage = new(library, faults);
        coverage.CheckMovements();
        coverage.CheckBallInHands();
        coverage.CheckActions();
        coverage.CheckFalls();
    }

    /// <summary>
    /// Converts an angle to the fixed-point scale of the queries, in which 10000 stands for 1, so a
    /// component of 0.5 becomes 5000. Rounding comes before the cast because the cast alone
    /// truncates: 0.99999999 would become 9999.
    /// </summary>
    static FixVector3 Direction(double degrees)
    {
        Point direction = Point.Heading(degrees);
        return new((long)Math.Round(direction.X * 10000), (long)Math.Round(direction.Y * 10000), 0);
    }

    /// <summary>
    /// Clears the list first, so that matches of an earlier query cannot hide a gap in this one.
    /// </summary>
    bool Finds(PlayerDecisionFlags query)
    {
        found.Clear();
        library.QueryClips(found, query);
        return found.Count > 0;
    }

    /// <summary>
    /// Each row gives a gait, the words that complete a message, and the body facings in degrees
    /// that `CheckMovements` demands. The other checks that loop over the table ignore the facings.
    /// Adding a facing here makes clips for it mandatory.
    /// </summary>
    static readonly (Gait Gait, string Name, int[] Facings)[] Gaits =
    [
        (Gait.Idle, "standing", [0]),
        (Gait.Dribble, "at 3.5 m/s", [0, 45, -45, 90, -90, 135, -135]),
        (Gait.Walk, "at 5 m/s", [0, 45, -45, 90, -90]),
        (Gait.Sprint, "sprinting", [0]),
    ];

    /// <summary>Checks that there is a movement for every gait, facing and direction.</summary>
    void CheckMovements()
    {
        foreach (var (gait, name, facings) in Gaits)
            foreach (int facing in facings)
            {
                // If this broad query fails, `any` turns off the narrower checks below, so one
                // missing facing gives one message instead of a long series.
                bool any = Finds(new()
                {
                    useActionType = true, actionType = PlayerActionType.Movement,
                    useGait = true, exactGait = true, bracketStartSpeed = true, gait = gait,
                    useDirection = true, strictDirection = true, checkTurnDirection = true, direction = Direction(facing),
                });
                if (!any) faults.Add($"no movement {name}, facing {facing}");
                // Sixteen steps of 22.5 degrees make a full circle; step 3, for example, looks
                // 67.5 degrees to the left.
                for (int direction = 0; any && direction < 16; direction++)
                    if (!Finds(new()
                    {
                        useActionType = true, actionType = PlayerActionType.Movement, useGait = true, exactGait = true,
                        gait = gait, useDirection = true, strictDirection = true, direction = Direction(facing),
                        useTargetOffset = true, targetOffset = Direction(direction * 22.5),
                    }))
                        faults.Add($"no movement {name}, facing {facing}, looking {direction * 22.5} degrees to the left");
                // Subtracting two gaits gives the distance between their enum values, so just the
                // gait itself and its direct neighbours are demanded as end speeds, not a jump
                // over several bands.
                foreach (Gait wanted in Enum.GetValues<Gait>())
                    if (any && Math.Abs(wanted - gait) <= 1
                        && !found.Any(i => AnimationLibrary.GetSpeedBand(library.GetClip(i).GetEndSpeedRaw()) == wanted))
                        faults.Add($"no movement {name}, facing {facing}, to {wanted}");
            }
        // Idle levels are looked up in the clips' own properties, without a query, and one clip
        // for each level is enough.
        foreach (int level in new[] { IdleLevel.Relaxed, IdleLevel.BeforeKickOff })
            if (!library.GetClips().Any(c => c.Info.idleLevel == level)) faults.Add($"no clip of idle level {level}");
    }

    /// <summary>Checks that players with the ball in their hands can stand, walk, throw and punt.</summary>
    void CheckBallInHands()
    {
        PlayerActionType[] actions = [PlayerActionType.Movement, PlayerActionType.ShortPass, PlayerActionType.HighPass];
        foreach (PlayerActionType action in actions)
            foreach (string hand in new[] { "right_elbow", "left_elbow" })
            {
                // The state names the elbow that holds the ball, so each action needs a clip for
                // either arm. No gait is set here, so the query keeps its default one and, through
                // `exactGait`, insists on it.
                var query = new PlayerDecisionFlags { useActionType = true, actionType = action, incomingRetainState = hand };
                query.useGait = query.exactGait = true;
                if (!Finds(query)) faults.Add($"no {action} with the ball in the hands");
            }
        // A clip that leaves the player in a special state needs a movement that starts in the
        // same state, or nothing could follow it. An empty state makes no demand.
        foreach (AnimClip clip in library.GetClips())
        {
            string state = clip.Info.outgoingSpecialState;
            if (state != "" && !library.GetClips()
                .Any(c => c.Info.incomingSpecialState == state && c.GetActionType() == AnimActionType.movement))
                faults.Add($"{clip.GetName()}: no movement can follow \"{state}\"");
        }
    }

    /// <summary>Checks that there is a clip for every action at every gait and, for kicks, in every direction.</summary>
    void CheckActions()
    {
        // Kicks are tested for each ball direction, the actions in `others` just once for each
        // gait. Move an action between the arrays to change that.
        PlayerActionType[] kicks = [PlayerActionType.ShortPass, PlayerActionType.HighPass, PlayerActionType.CrossPass,
            PlayerActionType.Shot];
        PlayerActionType[] others = [PlayerActionType.BallControl, PlayerActionType.Trap, PlayerActionType.Interfere,
            PlayerActionType.Deflect, PlayerActionType.Sliding];
        foreach (var (gait, name, _) in Gaits)
        {
            // For players at dribbling speed, the match looks for clips that start in the gait `Walk`; for their saves, in
            // `Idle`.
            Gait Start(PlayerActionType action) =>
                gait != Gait.Dribble ? gait : action == PlayerActionType.Deflect ? Gait.Idle : Gait.Walk;
            foreach (PlayerActionType action in others)
                if (!Finds(new() { useActionType = true, actionType = action, useGait = true, gait = Start(action) }))
                    faults.Add($"no {action} {name}");
            // Four kicks in sixteen directions make 64 queries for each gait. Unlike the movement
            // queries, these do not set `exactGait`.
            foreach (PlayerActionType action in kicks)
                for (int direction = 0; direction < 16; direction++)
                    if (!Finds(new()
                    {
                        useActionType = true, actionType = action, useGait = true, gait = Start(action),
                        useBallDirection = true, ballDirection = Direction(direction * 22.5)
                    }))
                        faults.Add($"no {action} {name} for a ball {direction * 22.5} degrees to the left");
        }
    }

    /// <summary>Checks that there are falls of all types at every gait.</summary>
    void CheckFalls()
    {
        // Dribbling asks for falls that start in `Walk`, as in `CheckActions`. A missing walking
        // fall is therefore reported twice, once "at 3.5 m/s" and once "at 5 m/s".
        foreach (var (gait, name, _) in Gaits)
            for (int type = 1; type <= 3; type++)
                if (!Finds(new()
                {
                    useActionType = true, actionType = PlayerActionType.Trip, useGait = true,
                    gait = gait == Gait.Dribble ? Gait.Walk : gait, useTripType = true, tripType = type
                }))
                    faults.Add($"no fall of type {type} {name}");
    }
}
