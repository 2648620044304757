namespace Simulation;

// Finds the positions of limb and ball at each possible touch of a clip, in body coordinates.
public sealed partial class MatchHumanoid
{
    void CollectContactCandidates(AnimClip clip, AnimationExtensionTable table, PlayerActionType action, int entry)
    {
        SFix pace = footballer.GetInverseAgilityFactor();
        SFix tallness = footballer.GetPlayerData().Height / GameDefines.kDefaultPlayerHeight;
        bool holdsBall = match.GetHolder() == footballer;
        touchCandidates.Clear();

        FixVector3 startRoot = clip.GetClipPoints()[entry];
        foreach (int order in scratchClipIndices)
        {
            table.TryGetEntryAt(order, out FixVector3 point, out int frame);
            // Saves that touch the ball early have contact points before their first frame.
            if (frame < entry) continue;
            long contactMs = (long)((SFix)((frame - entry) * 10) * pace);
            if (!holdsBall && clipQuery.actionType != PlayerActionType.Deflect
                && match.Defines.IsOut(match.GetBall().PredictL((frame - entry) * 10))) continue;
            long playMs = (long)SFix.Round((SFix)contactMs * GameDefines.kAnimPlaySpeedFactor / 10) * 10;

            FixVector3 root = clip.GetClipPoints()[frame];
            FixVector3 limb = point - root;
            FixVector3 contactPoint = root * pace + limb;
            contactPoint = contactPoint.WithZ((long)((SFix)contactPoint.z / 10000 * tallness * 10000));
            FixVector3 travel = (root - startRoot).FlattenZ() * pace;

            var contact = new ContactCandidate
            {
                ballPosAtContact = BallFromBody(contactMs, out FixVector3 ballVelocity),
                ballVelAtContact = ballVelocity,
                ballPosAtPlayTime = BallFromBody(playMs, out FixVector3 earlyVelocity),
                ballVelAtPlayTime = earlyVelocity,
                contactPoint = contactPoint,
                rootAtContact = root.FlattenZ() * pace,
                rootTravelToContact = travel,
                contactFrame = frame,
                contactYaw = clip.GetRootYaw(frame),
            };
            if (action == PlayerActionType.Deflect && clip.GetStartSpeedRaw() <= 17998
                && (contact.ballPosAtContact - contactPoint).SqrMagnitude() > 1600000000
                && (contact.ballPosAtPlayTime - contactPoint).SqrMagnitude() > 1600000000) return;

            contact.heightOkAtContact = IsContactHeightOk(contact.ballPosAtContact, contactPoint, action, clip);
            contact.heightOkAtPlayTime = IsContactHeightOk(contact.ballPosAtPlayTime, contactPoint, action, clip);
            if (contact.heightOkAtContact || contact.heightOkAtPlayTime || clip.Info.failedSave > 1 || allowsHopelessDive)
                touchCandidates.Add(contact);
        }
    }

    FixVector3 BallFromBody(long ms, out FixVector3 velocity)
    {
        FixVector3 ball = PredictBall((uint)ms);
        velocity = ToBodyFrame((PredictBall((uint)ms + 10) - ball) * 100);
        return ToBodyFrame(ball - motion.position);
    }

    bool IsContactHeightOk(FixVector3 ball, FixVector3 contact, PlayerActionType action, AnimClip clip)
    {
        if (clip.HasTag(ClipTags.Header) && contact.z - ball.z > 2000) return false;
        SFix ballHeight = (SFix)ball.z / 10000, contactHeight = (SFix)contact.z / 10000;
        SFix gap = SFix.Abs(ballHeight - contactHeight);
        gap *= 1 - SFix.Clamp((contactHeight - new SFix(11, 100)) * SFix.kDotThree, 0, SFix.kDotTwo);
        gap *= 1 - SFix.Clamp((ballHeight - new SFix(11, 100)) * SFix.kDotFour, 0, SFix.kDotThree);
        if (action == PlayerActionType.Deflect) gap *= SFix.kDotEight;
        if (match.GetHolder() == footballer) gap = 0;
        if (ball.z <= 4999 && clip.Info.baseAnim) gap = SFix.Max(gap - new SFix(15, 100), 0);
        return gap < new SFix(22, 100);
    }

    /// <summary>Position of the limb at the touch if the body enters the clip at its current speed.</summary>
    FixVector3 ContactReferencePoint(AnimClip clip, int entry, List<FixVector3> clipPoints)
    {
        ContactCandidate first = touchCandidates[0];
        FixVector3 travel = first.rootTravelToContact;
        if (travel != FixVector3.Zero)
        {
            long clipSpeed = GetPathVelocity(clipPoints, entry, 1).Magnitude();
            long bodySpeed = (long)(motion.speed * 10000);
            int frames = (int)(Math.Min(9, clip.Info.contactFrame - entry) * footballer.GetInverseAgilityFactor());
            travel = travel.Extend((bodySpeed - clipSpeed) * frames * 2 / 300);
        }
        return first.contactFromStart + (travel - first.rootTravelToContact);
    }
}
