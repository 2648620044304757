namespace Simulation;

// Goalkeepers also dive for shots that they cannot reach, instead of just watching them go in.
sealed partial class ContactPlanner
{
    bool IsShotOnOwnGoal()
    {
        if (!footballer.GetActiveController().SaveAlert) return false;
        FixVector3 ball = match.GetBall().PredictL((int)footballer.Reach.GetReachTime());
        return match.Defines.pitchHalfWL < ball.x * team.GetDefendedSide();
    }

    /// <summary>Whether the ball is about to cross the line, so that the goalkeeper can no longer wait for a better
    /// chance.</summary>
    bool IsGoalImminent()
    {
        const int lastChanceMs = 340;
        Ball ball = match.GetBall();
        return ball.IsSlow && ball.PredictL(lastChanceMs).x * team.GetDefendedSide() > match.Defines.pitchHalfWL;
    }

    /// <summary>Considers a clip for a dive that misses the ball. If no clip reaches a shot, the goalkeeper plays the one that
    /// brings his hands closest to it.</summary>
    void ConsiderMiss(int position, AnimClip clip, int entry, in ContactCandidate contact, ContactOutcome outcome,
        FixVector3 ball, FixVector3 touch)
    {
        if (clip.Info.failedSave < 1 || request.action != PlayerActionType.Deflect) return;
        switch (outcome)
        {
            case ContactOutcome.MustDive:
                search.mustDive = true;
                break;
            case ContactOutcome.Wait when !search.mustDive:
                search.mayMiss = false;
                return;
            case ContactOutcome.TooEarly or ContactOutcome.MayDive when !search.mustDive:
                if (!IsClosestMiss(contact, ball, touch) || outcome == ContactOutcome.TooEarly) return;
                break;
            default:
                return;
        }
        GameplayTuning.CopyList(bestTouchPath, paths.Points);
        (search.clip, search.contact, search.entryFrame) = (position, contact, entry);
    }

    /// <summary>Whether the hands come closer to the ball's path than with any clip tried before. If so, stores the
    /// distance.</summary>
    bool IsClosestMiss(in ContactCandidate contact, FixVector3 ball, FixVector3 hands)
    {
        // Dives that miss by more than this look silly.
        const long maxDistance = 25000;
        scratchSegment.SetPoint(0, ball);
        scratchSegment.SetPoint(1, ball + contact.ballVelAtContact);
        long distance = scratchSegment.DistanceToPoint(hands.FlattenZ(), out _);
        if (distance > maxDistance || search.missDistance != 0 && distance >= search.missDistance || LeavesGoal(hands, ball))
            return false;
        // Dives away from the ball's path are not allowed, but dives across it are.
        if (distance > scratchSegment.DistanceToPoint(default, out _)
            && scratchSegment.IsLeftOf(hands) == scratchSegment.IsLeftOf(default)) return false;
        search.missDistance = distance;
        return true;
    }

    /// <summary>Whether the dive would take the goalkeeper past the post while the ball goes in behind him.</summary>
    bool LeavesGoal(FixVector3 hands, FixVector3 ball)
    {
        long aside = Aside(hands);
        return aside > match.Defines.goalHalfWidthL && aside > Aside(ball) && aside > Aside(default);

        long Aside(FixVector3 point) => Math.Abs((motion.position + body.ToPitchFrame(point)).y);
    }

    /// <summary>Chooses the dive that comes closest to the ball.</summary>
    void ChooseHopelessDive()
    {
        // No dive if the ball is on the other side of the goal.
        const long maxDistance = 45000;
        long nearest = maxDistance;
        for (int i = 0; i < candidates.Clips.Count; i++)
        {
            AnimClip clip = candidates.GetClip(i);
            if (clip.Info.failedSave != 1) continue;
            CollectContactCandidates(clip, 0, true);
            if (touchCandidates.Count == 0) continue;
            ContactCandidate contact = touchCandidates[0];
            long distance = FixVector3.Distance(contact.ballPosAtContact, contact.contactPoint);
            if (distance >= nearest) continue;
            nearest = distance;
            (search.clip, search.contact, search.entryFrame) = (i, contact, 0);
        }
        if (nearest == maxDistance) return;
        FitPath(candidates.GetClip(search.clip));
        GameplayTuning.CopyList(bestTouchPath, paths.Points);
    }
}
