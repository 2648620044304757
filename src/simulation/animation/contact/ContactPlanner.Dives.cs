namespace Simulation;

// Makes goalkeepers dive for balls that they cannot reach, instead of just watching them go in.
public sealed partial class MatchHumanoid
{
    /// <summary>Milliseconds before the ball crosses the line at which a goalkeeper stops waiting for a better chance.</summary>
    const int lastChanceMs = 340;
    /// <summary>Set during the search for a hopeless dive: the ball may then also pass above the hands.</summary>
    [Scratch] bool allowsHopelessDive;

    bool IsGoalImminent() => match.GetBall().IsSlow
        && match.GetBall().PredictL(lastChanceMs).x * team.GetDefendedSide() > match.Defines.pitchHalfWL;

    /// <summary>Chooses the dive that comes closest to the ball.</summary>
    void ChooseHopelessDive(ref ContactSearch search, in ContactRequest request)
    {
        // No dive if the ball is on the other side of the goal.
        const long maxDistance = 45000;
        long nearest = maxDistance;
        allowsHopelessDive = true;
        foreach (int index in candidateClips)
        {
            AnimClip clip = library.GetClip(index);
            if (clip.Info.failedSave != 1) continue;
            BuildSearchOrder(scratchClipIndices, clip.BallPoints.GetCount());
            CollectContactCandidates(clip, clip.BallPoints, request.action, 0);
            if (touchCandidates.Count == 0) continue;
            ContactCandidate contact = touchCandidates[0];
            long distance = FixVector3.Distance(contact.ballPosAtContact, contact.contactPoint);
            if (distance >= nearest) continue;
            nearest = distance;
            (search.clip, search.contact, search.entryFrame) = (index, contact, 0);
        }
        allowsHopelessDive = false;
        if (nearest == maxDistance) return;
        EvaluateClipForCommand(library.GetClip(search.clip), request.command, request.desiredVelocity, request.lookDirection,
            fittedPoints, out _, 0, true, -1);
        GameplayTuning.CopyList(bestTouchPath, fittedPoints);
    }
}
