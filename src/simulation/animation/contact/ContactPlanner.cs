namespace Simulation;

/// <summary>Finds the clip, and the frame at which to enter it, with which a player touches the ball on its predicted path. Clips
/// are tried in order of preference; the first one that reaches the ball wins. Unless stated otherwise, vectors are in body
/// coordinates (forward -y, left +x). Lengths: 10000 = 1 m.</summary>
[Scratch]
sealed partial class ContactPlanner(MatchHumanoid body, ClipCandidates candidates, PathFitter paths)
{
    const int entryFrameStep = 2;

    readonly MatchPlayer footballer = body.GetPlayer();
    readonly MatchTeam team = body.GetPlayer().GetTeam();
    readonly MatchSimulation match = body.GetPlayer().GetMatch();
    readonly HumanoidMotionState motion = body.GetMotionState();
    readonly ContactReach contactReach = new(body.GetPlayer());
    readonly FixSegment scratchSegment = new();

    /// <summary>State of a search.</summary>
    struct Search
    {
        /// <summary>The best clip so far: its position among the candidates; -1: none.</summary>
        public int clip;
        public ContactCandidate contact;
        public int entryFrame;
        public bool accepted;
        public bool playFaster;
        /// <summary>Whether the goalkeeper faces a shot and may dive even if he misses it.</summary>
        public bool mayMiss;
        public bool mustDive;
        public long missDistance;
        /// <summary>Whether any clip could have saved a shot that has to go in.</summary>
        public bool saveWasPossible;
    }

    ContactRequest request;
    Search search;
    /// <summary>Path of the best dive so far that misses the ball.</summary>
    readonly List<FixVector3> bestTouchPath = new(200);

    public int RejectedTouchCount => contactReach.RejectedTouchCount;

    /// <summary>Chooses the candidate that plays the ball, and calculates its path. Returns `ContactPlan.None` if no clip reaches
    /// the ball, or if the best one would change neither the movement of the body nor that of the ball.</summary>
    public ContactPlan ChooseBallActionClip(PlayerCommand command, bool kickRequested, FixVector3 lookDirection)
    {
        request = new(command, lookDirection, kickRequested);
        if (request.action is PlayerActionType.BallControl or PlayerActionType.FakeShot && !NeedsBallControlClip())
            return ContactPlan.None;
        ContactPlan plan = ChooseBallContactClip();
        if (plan.clip != -1 || request.action != PlayerActionType.Sliding || command.mustMeetBall) return plan;

        // Players also slide if they cannot reach the ball.
        plan.clip = candidates.Clips[0];
        plan.turnValue = FitPath(candidates.GetClip(0));
        return plan;
    }

    SFix FitPath(AnimClip clip, int endTime = -1, bool continues = false) => paths.EvaluateClipForCommand(clip, request.command,
        request.desiredVelocity, request.lookDirection, endTime, continues);

    /// <summary>Whether the first candidate changes the movement of the body or the ball.</summary>
    bool NeedsBallControlClip()
    {
        AnimClip clip = candidates.GetClip(0);
        if (AnimationLibrary.GetSpeedClassA(clip.GetEndSpeed()) != Gait.Idle
            || request.command.desiredVelocity > GameDefines.kIdleDribbleSwitch)
            return true;
        if (match.GetBall().GetMovement().GetLength() > 2) return true;

        FixVector3 run = body.ToPitchFrame(clip.GetEndVelocity()) * SFix.kDotThree + motion.velocity * SFix.kDotSeven;
        SFix runSpeed = run.Magnitude().ToMetres();
        SFix expectedSpeed = SFix.kDotEight * motion.velocity.Magnitude().ToMetres() + SFix.kDotTwo * runSpeed;
        run = run.NormalizedOr(motion.facing) * expectedSpeed;
        FixVector3 ball = (PredictBall(250).FlattenZ() - PredictBall(240).FlattenZ()) * 100;

        if (SFix.Abs(clip.GetEndMoveDirection()) > new SFix(125, 1000) * SFix.kPi) return true;
        if ((run - ball).Magnitude().ToMetres() >= 2) return true;
        SFix difference = (run.Magnitude() - ball.Magnitude()).ToMetres();
        return difference < new SFix(-14, 10) || difference >= SFix.kDotSeven;
    }

    ContactPlan ChooseBallContactClip()
    {
        MatchPlayer? holder = match.GetHolder();
        if (holder != null && holder != footballer) return ContactPlan.None;

        search = new Search { clip = -1, mayMiss = IsShotOnOwnGoal() };
        bool ballComesDown = match.GetBall().groundPoints.Count > 0 && !footballer.IsGoalkeeper();

        // Clips for kicks are normally entered late in the swing. For a user's kick, a second round also tries the full
        // back-swing, which reaches balls further ahead.
        int rounds = request.kickRequested && footballer.GetActiveController().IsKickDue ? 2 : 1;
        int count = candidates.Clips.Count;
        for (int next = 0; next < count * rounds && !search.accepted; next++)
        {
            int position = next % count;
            AnimClip clip = candidates.GetClip(position);
            bool swingsFully = next >= count;
            if (swingsFully && clip.Info.firstEntry == 0) continue;
            if (body.IsSameFootRetouch(clip)) continue;
            if (!ballComesDown && clip.HasTag(ClipTags.Header | ClipTags.Chest)) continue;
            SearchClip(position, clip, swingsFully);
        }

        bool missed = !search.accepted;
        if (missed && search.clip == -1 && request.action == PlayerActionType.Deflect && IsShotOnOwnGoal() && IsGoalImminent())
        {
            ChooseHopelessDive();
            search.mayMiss = search.clip != -1;
        }
        if (missed && !search.mustDive && !search.mayMiss || search.clip == -1) return ContactPlan.None;
        return MakePlan(missed);
    }

    /// <summary>Tries all frames at which the body could enter a clip.</summary>
    void SearchClip(int position, AnimClip clip, bool swingsFully)
    {
        // The body enters a clip at least ten frames before the touch and, for short passes, at most 20.
        bool usesHead = clip.HasTag(ClipTags.Head);
        int ballFrame = clip.Info.contactFrame;
        int endFrame = request.matchesPose && !usesHead ? Math.Max(ballFrame - 9, 1) : 1;
        int startFrame = request.action is PlayerActionType.ShortPass or PlayerActionType.ThroughPass && !usesHead
            ? Math.Max(0, ballFrame - 20)
            : 0;
        if (swingsFully) endFrame = Math.Min(endFrame, clip.Info.firstEntry);
        else if (request.matchesPose) startFrame = Math.Max(startFrame, clip.Info.firstEntry);

        long poseThreshold = request.matchesPose ? GetPoseThreshold() : 0;
        for (int entry = startFrame; entry < endFrame && !search.accepted; entry += entryFrameStep)
        {
            if (request.matchesPose)
            {
                entry = FindPoseMatchFrame(clip, entry, poseThreshold);
                if (entry >= endFrame) return;
            }
            CollectContactCandidates(clip, entry, false);
            if (touchCandidates.Count > 0) JudgeContacts(position, clip, entry);
        }
    }

    /// <summary>Returns the maximum squared difference between the ankles of the body and those of the clip at the entry
    /// frame.</summary>
    long GetPoseThreshold()
    {
        // The squares of 0.5 and 0.4 m.
        long threshold = request.command.desiredVelocity > GameDefines.kWalkVelocity ? 25000000 : 16000000;
        // A user's kick does not wait for a better match: blending hides the difference.
        return request.kickRequested && footballer.GetActiveController().IsKickDue ? threshold * 4 : threshold;
    }

    /// <summary>Returns the first frame from `frame` on at which the clip's ankles match those of the body, or a frame at or
    /// after the touch if there is none.</summary>
    int FindPoseMatchFrame(AnimClip clip, int frame, long threshold)
    {
        ClipPlayback currentAnim = body.GetPlayback();
        ref readonly var own = ref currentAnim.anim.GetAnkles(currentAnim.frame);
        for (; frame < clip.Info.contactFrame; frame += entryFrameStep)
            if (own.DistanceTo(clip.GetAnkles(frame)) < threshold) return frame;
        return frame;
    }

    void JudgeContacts(int position, AnimClip clip, int entry)
    {
        List<FixVector3> clipPoints = clip.GetClipPoints();
        FixVector3 reference = default, endVelocity = default;
        SFix endHeading = clip.GetEndMoveDirection();
        if (request.matchesPose)
        {
            reference = ContactReferencePoint(clip, entry, clipPoints);
        }
        else
        {
            int last = clip.Info.contactFrame + 2;
            foreach (ContactCandidate contact in touchCandidates) last = Math.Max(last, contact.contactFrame);
            endHeading += FitPath(clip, last * 10 + 10);
            endVelocity = body.ToBodyFrame(body.GetEndVelocity(paths.Points)).FlattenZ();
        }
        var moment = new ContactMoment
        {
            clip = clip,
            endHeading = SFixMath.Wrap(-SFix.kPi, SFix.kPi, endHeading),
            entryVelocity = body.ToBodyFrame(motion.velocity).FlattenZ(),
        };

        foreach (ContactCandidate contact in touchCandidates)
        {
            moment.limb = contact.contactPoint - contact.rootAtContact;
            moment.touch = request.matchesPose
                ? reference
                : body.ToBodyFrame(paths.Points[contact.contactFrame - entry]) + moment.limb;
            moment.contactVelocity = HumanoidBase.GetPathVelocity(clipPoints, contact.contactFrame, 0);
            moment.followVelocity = request.matchesPose ? moment.contactVelocity : endVelocity;
            FixVector3 ball = SnapToBallPath(contact.ballPosAtContact, contact.ballVelAtContact, moment.touch);
            ContactOutcome outcome = JudgeContact(moment, contact, ball, out bool playFaster);

            if (outcome != ContactOutcome.Reached && match.GetHolder() != footballer)
            {
                if (search.mayMiss) ConsiderMiss(position, clip, entry, contact, outcome, ball, moment.touch);
            }
            else if (request.mustMiss)
            {
                if (clip.Info.failedSave == 0) search.saveWasPossible = true;
            }
            else
            {
                search.clip = position;
                search.contact = contact;
                search.entryFrame = entry;
                search.playFaster = playFaster;
                search.accepted = true;
                return;
            }
        }
    }

    /// <summary>Judges whether the player reaches the ball with this clip. If the clip would be too late, also tries a higher
    /// playback speed.</summary>
    ContactOutcome JudgeContact(in ContactMoment moment, in ContactCandidate contact, FixVector3 ball, out bool playFaster)
    {
        ContactOutcome outcome = contact.heightOkAtContact
            ? contactReach.Judge(request, moment, contact, ball, contact.ballVelAtContact)
            : ContactOutcome.OutOfReach;
        playFaster = false;
        if (request.mustMiss || outcome == ContactOutcome.Reached || moment.clip.GetActionType() is not (AnimActionType.trap
            or AnimActionType.deflect or AnimActionType.shortpass or AnimActionType.shot or AnimActionType.highpass))
            return outcome;

        FixVector3 earlyBall = SnapToBallPath(contact.ballPosAtPlayTime, contact.ballVelAtPlayTime, moment.touch);
        playFaster = contact.heightOkAtPlayTime
            && contactReach.Judge(request, moment, contact, earlyBall, contact.ballVelAtPlayTime) == ContactOutcome.Reached;
        return playFaster ? ContactOutcome.Reached : outcome;
    }

    /// <summary>Returns the point on the ball's path that is closest to the limb. Considers the path from 6 ms before to 3 ms
    /// after the ball is at `ball`.</summary>
    FixVector3 SnapToBallPath(FixVector3 ball, FixVector3 velocity, FixVector3 limb)
    {
        FixVector3 before = ball - velocity * 6 / 1000;
        FixVector3 after = ball + velocity * 3 / 1000;
        scratchSegment.SetPoint(0, before);
        scratchSegment.SetPoint(1, after);
        SFix t = SFix.Clamp(scratchSegment.ProjectionParameter(limb), 0, 1);
        return before + (after - before) * t;
    }

    // The plan for the chosen touch

    ContactPlan MakePlan(bool missed)
    {
        AnimClip clip = candidates.GetClip(search.clip);
        ContactCandidate contact = search.contact;
        ulong now = match.GetMatchTimeMs();
        var plan = new ContactPlan
        {
            clip = candidates.Clips[search.clip],
            contactFrame = contact.contactFrame,
            entryFrame = search.entryFrame,
            fitValue = 1000,
            timeScaled = search.playFaster,
            isHopeless = missed,
            letsBallIn = missed && search.saveWasPossible,
        };
        if (missed)
        {
            GameplayTuning.CopyList(paths.Points, bestTouchPath);
            plan.contactTime = now + (ulong)contact.contactFrame * 10;
        }
        else
        {
            SFix steps = (SFix)(contact.contactFrame - search.entryFrame + 1) * footballer.GetInverseAgilityFactor();
            if (search.playFaster) steps *= GameDefines.kAnimPlaySpeedFactor;
            long delay = Math.Max(10, (long)steps * 10);
            plan.contactTime = now + (ulong)delay;
            plan.fitTarget = PredictBall((uint)delay);
        }

        if (request.matchesPose) paths.BuildBoostedPath(clip, search.entryFrame);
        else plan.turnValue = FitPath(clip, continues: true);

        FixVector3 limb = (contact.contactPoint - contact.rootAtContact).FlattenZ();
        FixVector3 limbOnPitch = motion.position + paths.Points[contact.contactFrame - search.entryFrame]
            + body.ToPitchFrame(limb);
        if (missed)
        {
            plan.fitTarget = limbOnPitch.WithZ(contact.contactPoint.z);
            return plan;
        }
        clip.BallPoints.TryGetFirstEntry(out FixVector3 firstBallPoint, out _);
        plan.fitOffset = (plan.fitTarget - limbOnPitch).WithZ(plan.fitTarget.z - body.ScaleHeight(firstBallPoint.z));
        plan.contactCorrection = GetContactCorrection(plan.fitOffset.FlattenZ(), plan.fitTarget.z);
        return plan;
    }

    static readonly SFix contactCorrectionDamping = SFix.kDotFour;
    // In metres.
    static readonly SFix contactCorrectionDeadZone = new(2, 100);
    static readonly SFix contactCorrectionMinCut = SFix.kDotTwo;

    /// <summary>Returns the offset by which the body is moved to reach the ball. For feet, inverse kinematics covers part of the
    /// distance, but not for hands and heads.</summary>
    FixVector3 GetContactCorrection(FixVector3 offset, long ballHeight)
    {
        if (MatchHumanoid.ContactCorrectionZeroOn) return default;
        if (!MatchHumanoid.ContactCorrectionOn || request.action == PlayerActionType.Deflect || ballHeight > 14999) return offset;
        if (match.GetHolder() == footballer) return default;

        SFix miss = offset.Magnitude().ToMetres();
        SFix damping = contactCorrectionDamping;
        if (request.action != PlayerActionType.BallControl) damping *= SFix.kDotEight;
        if (ballHeight > 5000) damping *= SFix.kDotSeven;
        if (ballHeight > 10000) damping *= SFix.kDotSeven;
        SFix extra = request.action == PlayerActionType.Interfere ? SFix.kDotOne : SFix.kZero;
        SFix length = SFix.Max(SFix.Clamp(miss - (contactCorrectionDeadZone + extra), 0, 100) * (1 - damping),
            miss - contactCorrectionMinCut);
        FixVector3 correction = offset.NormalizedOr(FixVector3.Zero) * length;
        SFix space = SFixMath.InverseLerpLong(footballer.GetDistanceToNearestOpponent(), 6000, 12000);
        return correction * (SFix.kDotSeven + SFix.kDotThree * space);
    }
}
