namespace Simulation;

// Finds the positions of limb and ball at each possible touch of a clip.
sealed partial class ContactPlanner
{
    readonly List<ContactCandidate> touchCandidates = new(10);
    /// <summary>Indexes of a clip's contact points, in the order in which they are tried.</summary>
    readonly List<int> scratchClipIndices = new(10);

    /// <summary>Fills `touchCandidates` for a body that enters a clip at `entry`. Touches at the wrong height are left out unless
    /// `atAnyHeight` is set.</summary>
    void CollectContactCandidates(AnimClip clip, int entry, bool atAnyHeight)
    {
        AnimationExtensionTable table = clip.BallPoints;
        SFix pace = footballer.GetInverseAgilityFactor();
        SFix tallness = footballer.GetPlayerData().Height / GameDefines.kDefaultPlayerHeight;
        bool isSave = request.action == PlayerActionType.Deflect, holdsBall = match.GetHolder() == footballer;
        touchCandidates.Clear();

        FixVector3 startRoot = clip.GetClipPoints()[entry];
        BuildSearchOrder(scratchClipIndices, table.GetCount());
        foreach (int index in scratchClipIndices)
        {
            table.TryGetEntryAt(index, out FixVector3 point, out int frame);
            // Skips touches before the entry frame. Saves that touch the ball early even have contact points before frame 0.
            if (frame < entry) continue;
            if (!holdsBall && !isSave && match.Defines.IsOut(match.GetBall().PredictL((frame - entry) * 10))) continue;
            long contactMs = (long)((SFix)((frame - entry) * 10) * pace);
            long playMs = (long)SFix.Round((SFix)contactMs * GameDefines.kAnimPlaySpeedFactor / 10) * 10;

            FixVector3 root = clip.GetClipPoints()[frame];
            FixVector3 limb = point - root;
            FixVector3 contactPoint = root * pace + limb;
            contactPoint = contactPoint.WithZ((contactPoint.z.ToMetres() * tallness).FromMetres());

            var contact = new ContactCandidate
            {
                ballPosAtContact = BallFromBody(contactMs, out FixVector3 ballVelocity),
                ballVelAtContact = ballVelocity,
                ballPosAtPlayTime = BallFromBody(playMs, out FixVector3 earlyVelocity),
                ballVelAtPlayTime = earlyVelocity,
                contactPoint = contactPoint,
                rootAtContact = root.FlattenZ() * pace,
                rootTravelToContact = (root - startRoot).FlattenZ() * pace,
                contactFrame = frame,
                contactYaw = clip.GetRootYaw(frame),
            };
            if (isSave && clip.GetStartSpeedRaw() <= 17998 && IsFarFromBall(contact)) return;

            contact.heightOkAtContact = IsContactHeightOk(contact.ballPosAtContact, contactPoint, clip);
            contact.heightOkAtPlayTime = IsContactHeightOk(contact.ballPosAtPlayTime, contactPoint, clip);
            if (contact.heightOkAtContact || contact.heightOkAtPlayTime || clip.Info.failedSave > 1 || atAnyHeight)
                touchCandidates.Add(contact);
        }
    }

    /// <summary>Fills `order` with indexes: from the middle one back to the first, then from the middle to the last.</summary>
    static void BuildSearchOrder(List<int> order, int count)
    {
        order.Clear();
        int middle = count / 2;
        for (int i = 0; i < count; i++) order.Add(i <= middle ? middle - i : i);
    }

    static bool IsFarFromBall(in ContactCandidate contact)
    {
        const long far = 40000;
        return (contact.ballPosAtContact - contact.contactPoint).SqrMagnitude() > far * far
            && (contact.ballPosAtPlayTime - contact.contactPoint).SqrMagnitude() > far * far;
    }

    FixVector3 BallFromBody(long ms, out FixVector3 velocity)
    {
        FixVector3 ball = PredictBall((uint)ms);
        velocity = body.ToBodyFrame((PredictBall((uint)ms + 10) - ball) * 100);
        return body.ToBodyFrame(ball - motion.position);
    }

    /// <summary>Returns where the ball will be in `ms`, in pitch coordinates. For tackles this is predicted from the movement of
    /// the dribbler, for all other actions from that of the ball.</summary>
    FixVector3 PredictBall(uint ms) => request.action is PlayerActionType.Sliding or PlayerActionType.Interfere
        ? body.PredictDribbledBall(ms)
        : body.PredictBall(ms);

    bool IsContactHeightOk(FixVector3 ball, FixVector3 contact, AnimClip clip)
    {
        if (clip.HasTag(ClipTags.Header) && contact.z - ball.z > 2000) return false;
        if (match.GetHolder() == footballer) return true;
        SFix ballHeight = ball.z.ToMetres(), contactHeight = contact.z.ToMetres();
        SFix gap = SFix.Abs(ballHeight - contactHeight);
        gap *= 1 - SFix.Clamp((contactHeight - new SFix(11, 100)) * SFix.kDotThree, 0, SFix.kDotTwo);
        gap *= 1 - SFix.Clamp((ballHeight - new SFix(11, 100)) * SFix.kDotFour, 0, SFix.kDotThree);
        if (request.action == PlayerActionType.Deflect) gap *= SFix.kDotEight;
        if (ball.z <= 4999 && clip.Info.baseAnim) gap = SFix.Max(gap - new SFix(15, 100), 0);
        return gap < new SFix(22, 100);
    }

    /// <summary>Returns where the limb will be at the touch, relative to the body now, if the body enters the clip at its current
    /// speed.</summary>
    FixVector3 ContactReferencePoint(AnimClip clip, int entry, List<FixVector3> clipPoints)
    {
        ContactCandidate first = touchCandidates[0];
        FixVector3 travel = first.rootTravelToContact;
        if (travel != FixVector3.Zero)
        {
            long clipSpeed = HumanoidBase.GetPathVelocity(clipPoints, entry, 1).Magnitude();
            long bodySpeed = motion.speed.FromMetres();
            int frames = (int)(Math.Min(9, clip.Info.contactFrame - entry) * footballer.GetInverseAgilityFactor());
            travel = travel.Extend((bodySpeed - clipSpeed) * frames * 2 / 300);
        }
        return first.contactFromStart + (travel - first.rootTravelToContact);
    }
}
