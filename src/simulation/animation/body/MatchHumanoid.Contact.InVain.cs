namespace Simulation;

// A keeper whom nothing brings to the ball does not stand and watch it go in.
public sealed partial class MatchHumanoid
{
    /// <summary>So shortly before the ball is in he waits for no better chance. ms</summary>
    const int lastChance = 340;
    /// <summary>While he looks for a leap that can only be in vain, a ball may also fly over his hands.</summary>
    [Scratch] bool leapsInVain;

    bool IsAsGoodAsIn() => match.GetBall().IsSlow
        && match.GetBall().PredictL(lastChance).x * team.GetDefendedSide() > match.Defines.pitchHalfWL;

    /// <summary>The leap that comes nearest to the ball.</summary>
    void LeapInVain(ref ContactSearch search, in ContactRequest request)
    {
        // Nobody throws himself at a ball on the other side of his goal.
        const long farthest = 45000;
        long nearest = farthest;
        leapsInVain = true;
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
        leapsInVain = false;
        if (nearest == farthest) return;
        EvaluateClipForCommand(library.GetClip(search.clip), request.command, request.desiredVelocity, request.lookDirection,
            fittedPoints, out _, 0, true, -1);
        GameplayTuning.CopyList(bestTouchPath, fittedPoints);
    }
}
