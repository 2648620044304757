namespace Simulation;

// Finds the clip, and the frame at which to enter it, with which the body touches the ball on its predicted path. Clips are tried
// in order of preference; the first one that reaches the ball wins. Unless stated otherwise, vectors are in body coordinates
// (forward -y, left +x), rotated by `selectionHeading`. Lengths: 10000 = 1 m. The file Contact.Candidates finds the positions of
// limb and ball at each touch of a clip, Contact.Reach decides whether they meet.
public sealed partial class MatchHumanoid
{
    const int entryFrameStep = 2;
    const ulong sameFootTouchWindowMs = 400;

    /// <summary>Tolerance by contact frame: early contacts have to be more precise.</summary>
    static readonly SFix[] contactWeights = [.. Enumerable.Range(0, 400).Select(static frame =>
    {
        SFix weight = SFix.Pow((SFix)frame / 15, SFix.kDotSeven);
        return weight > 1 ? 1 + (weight - 1) / 2 : weight;
    })];

    [Scratch] readonly List<ContactCandidate> touchCandidates = new(10);
    [Scratch] readonly List<int> scratchClipIndices = new(10);
    [Scratch] readonly List<FixVector3> bestTouchPath = new(200);
    [Scratch] readonly FixSegment scratchSegment = new();

    /// <summary>The command for which a clip is needed.</summary>
    readonly struct ContactRequest(PlayerCommand command, FixVector3 lookDirection, bool kickRequested, bool mustMiss)
    {
        public readonly PlayerCommand command = command;
        public readonly PlayerActionType action = command.actionType;
        public readonly FixVector3 desiredVelocity = command.desiredDirection * command.desiredVelocity;
        public readonly FixVector3 lookDirection = lookDirection;
        public readonly bool kickRequested = kickRequested;
        public readonly bool mustMiss = mustMiss;
        public readonly bool matchesPose = MatchesPose(command.actionType);
    }

    /// <summary>State of the search for a clip.</summary>
    struct ContactSearch
    {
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

    int ChooseBallContactClip(PlayerCommand command, FixVector3 lookDirection, bool kickRequested, bool mustMiss,
        ref ContactPlan plan)
    {
        MatchPlayer? holder = match.GetHolder();
        plan.entryFrame = 0;
        plan.turnValue = SFix.kZero;
        if (holder != null && holder != footballer) return -1;

        var request = new ContactRequest(command, lookDirection, kickRequested, mustMiss);
        var search = new ContactSearch { clip = -1, mayMiss = IsShotOnOwnGoal() };
        bestTouchPath.Clear();
        bool isKeeper = footballer.IsGoalkeeper();
        bool ballComesDown = match.GetBall().groundPoints.Count > 0 && !isKeeper;

        // Clips for kicks are normally entered late in the swing. For a user's kick, a second round also tries the full
        // back-swing, which reaches balls further ahead.
        int rounds = kickRequested && footballer.GetActiveController().IsKickDue ? 2 : 1;
        for (int next = 0; next < candidateClips.Count * rounds && !search.accepted; next++)
        {
            int index = candidateClips[next % candidateClips.Count];
            bool swingsFully = next >= candidateClips.Count;
            AnimClip clip = library.GetClip(index);
            if (swingsFully && clip.Info.firstEntry == 0) continue;
            if (IsSameFootRetouch(clip) && match.GetMatchTimeMs() - lastSameFootTouchTime <= sameFootTouchWindowMs) continue;
            if (!ballComesDown && clip.HasTag(ClipTags.Header | ClipTags.Chest)) continue;
            SearchClip(ref search, request, index, clip, swingsFully, ref plan.turnValue);
        }

        bool missed = !search.accepted;
        if (missed && search.clip == -1 && command.actionType == PlayerActionType.Deflect && IsShotOnOwnGoal()
            && IsGoalImminent())
        {
            ChooseHopelessDive(ref search, request);
            search.mayMiss = search.clip != -1;
        }
        if (missed && !search.mustDive && !search.mayMiss) return -1;
        if (search.clip == -1) return -1;
        touchOnFixedPath = missed;
        FillPlan(ref plan, search, request, missed);
        footballer.SetHandsClipActive(missed && search.saveWasPossible);
        return search.clip;
    }

    /// <summary>Tries all frames at which the body could enter a clip.</summary>
    void SearchClip(ref ContactSearch search, in ContactRequest request, int index, AnimClip clip, bool swingsFully,
        ref SFix turnValue)
    {
        AnimationExtensionTable table = clip.BallPoints;
        BuildSearchOrder(scratchClipIndices, table.GetCount());
        bool usesHead = clip.HasTag(ClipTags.Head);
        int ballFrame = clip.Info.contactFrame;
        int endFrame = request.matchesPose && !usesHead ? Math.Max(ballFrame - 9, 1) : 1;
        int startFrame = request.action is PlayerActionType.ShortPass or PlayerActionType.ThroughPass && !usesHead
            ? Math.Max(0, ballFrame - 20)
            : 0;
        if (swingsFully) endFrame = Math.Min(endFrame, clip.Info.firstEntry);
        else if (request.matchesPose) startFrame = Math.Max(startFrame, clip.Info.firstEntry);

        long poseThreshold = request.matchesPose ? GetPoseThreshold(request) : 0;
        for (int entry = startFrame; entry < endFrame && !search.accepted; entry += entryFrameStep)
        {
            if (request.matchesPose)
            {
                entry = FindPoseMatchFrame(clip, entry, poseThreshold);
                if (entry >= endFrame) return;
            }
            CollectContactCandidates(clip, table, request.action, entry);
            if (touchCandidates.Count > 0) JudgeContacts(ref search, request, index, clip, entry, ref turnValue);
        }
    }

    /// <summary>Maximum difference between the ankles of body and clip at the entry frame, squared.</summary>
    long GetPoseThreshold(in ContactRequest request)
    {
        long threshold = request.command.desiredVelocity > GameDefines.kWalkVelocity ? 25000000 : 16000000;
        // A user's kick does not wait for a better match: blending hides the difference.
        return request.kickRequested && footballer.GetActiveController().IsKickDue ? threshold * 4 : threshold;
    }

    /// <summary>Whether clips for the action are entered at a frame that matches the body's pose. All others start at their first
    /// frame.</summary>
    static bool MatchesPose(PlayerActionType action) => action is PlayerActionType.BallControl or PlayerActionType.Trap
        or PlayerActionType.ShortPass or PlayerActionType.ThroughPass or PlayerActionType.HighPass or PlayerActionType.CrossPass
        or PlayerActionType.Shot;

    bool IsShotOnOwnGoal()
    {
        if (!footballer.GetActiveController().SaveAlert) return false;
        FixVector3 ball = match.GetBall().PredictL((int)footballer.Reach.GetReachTime());
        return match.Defines.pitchHalfWL < ball.x * team.GetDefendedSide();
    }

    /// <summary>A touch of the ball: the limb relative to the root (`limb`) and on the body's path (`touch`), and the root's
    /// velocities.</summary>
    struct ContactMoment
    {
        public AnimClip clip;
        public FixVector3 limb;
        public FixVector3 touch;
        public FixVector3 entryVelocity;
        public FixVector3 contactVelocity;
        public FixVector3 followVelocity;
        public SFix endHeading;
    }

    void JudgeContacts(ref ContactSearch search, in ContactRequest request, int index, AnimClip clip, int entry,
        ref SFix turnValue)
    {
        List<FixVector3> candidateClipPoints = clip.GetClipPoints();
        FixVector3 reference = default, endVelocity = default;
        if (request.matchesPose)
        {
            reference = ContactReferencePoint(clip, entry, candidateClipPoints);
        }
        else
        {
            int last = clip.Info.contactFrame + 2;
            foreach (ContactCandidate contact in touchCandidates) last = Math.Max(last, contact.contactFrame);
            EvaluateClipForCommand(clip, request.command, request.desiredVelocity, request.lookDirection, fittedPoints,
                out turnValue, entry, true, last * 10 + 10);
            endVelocity = ToBodyFrame(GetEndVelocity(fittedPoints)).FlattenZ();
        }
        var moment = new ContactMoment
        {
            clip = clip,
            endHeading = SFixMath.Wrap(-SFix.kPi, SFix.kPi, clip.GetEndMoveDirection() + turnValue),
            entryVelocity = ToBodyFrame(motion.velocity).FlattenZ(),
        };

        for (int i = 0; i < touchCandidates.Count; i++)
        {
            ContactCandidate contact = touchCandidates[i];
            moment.limb = contact.contactPoint - contact.rootAtContact;
            moment.touch = request.matchesPose
                ? reference
                : ToBodyFrame(fittedPoints[contact.contactFrame - entry]) + moment.limb;
            moment.contactVelocity = GetPathVelocity(candidateClipPoints, contact.contactFrame, 0);
            moment.followVelocity = request.matchesPose ? moment.contactVelocity : endVelocity;
            FixVector3 ball = SnapToBallPath(contact.ballPosAtContact, contact.ballVelAtContact, moment.touch);
            SFix outcome = JudgeContact(request, moment, contact, ball, out bool playFaster);

            if (outcome < 1 && match.GetHolder() != footballer)
            {
                if (search.mayMiss)
                    ConsiderMiss(ref search, index, clip, entry, contact, request.action, outcome, ball, moment.touch);
            }
            else if (request.mustMiss)
            {
                if (clip.Info.failedSave == 0) search.saveWasPossible = true;
            }
            else
            {
                search.clip = index;
                search.contact = contact;
                search.entryFrame = entry;
                search.playFaster = playFaster;
                search.accepted = true;
                return;
            }
        }
    }

    /// <summary>Also tries the clip at a higher playback speed, if it would reach the ball too late.</summary>
    SFix JudgeContact(in ContactRequest request, in ContactMoment moment, in ContactCandidate contact, FixVector3 ball,
        out bool playFaster)
    {
        SFix outcome = contact.heightOkAtContact
            ? JudgeReach(request, moment, contact, ball, contact.ballVelAtContact)
            : SFix.kZero;
        playFaster = false;
        if (request.mustMiss || outcome >= 1 || moment.clip.GetActionType() is not (AnimActionType.trap
            or AnimActionType.deflect or AnimActionType.shortpass or AnimActionType.shot or AnimActionType.highpass))
            return outcome;

        FixVector3 earlyBall = SnapToBallPath(contact.ballPosAtPlayTime, contact.ballVelAtPlayTime, moment.touch);
        playFaster = contact.heightOkAtPlayTime
            && JudgeReach(request, moment, contact, earlyBall, contact.ballVelAtPlayTime) == 1;
        return playFaster ? SFix.kOne : request.action == PlayerActionType.Deflect ? outcome : SFix.kZero;
    }

    SFix JudgeReach(in ContactRequest request, in ContactMoment moment, in ContactCandidate contact, FixVector3 ball,
        FixVector3 ballVelocity)
    {
        SFix reach = SFix.kDotThree, slack = SFix.kZero;
        AdjustContactTolerance(request.command, request.action, ref reach, ref slack, ball.z, request.kickRequested,
            contact.contactFrame);
        FixVector3 ideal = moment.touch - moment.limb + IdealBallOffset(moment.contactVelocity, contact.contactYaw, ball.z);
        SFix weight = contactWeights[Math.Min(contact.contactFrame, contactWeights.Length - 1)];
        return EvaluateBallControl(moment.clip, request.action, request.command.touchOutcome, moment.entryVelocity,
            moment.contactVelocity, moment.followVelocity, ballVelocity.FlattenZ(), ball.FlattenZ(), moment.touch.FlattenZ(),
            ideal.FlattenZ(), moment.endHeading, reach * weight, slack);
    }

    /// <summary>If no clip reaches the shot, the goalkeeper dives where he comes closest to it.</summary>
    void ConsiderMiss(ref ContactSearch search, int index, AnimClip clip, int entry, in ContactCandidate contact,
        PlayerActionType action, SFix outcome, FixVector3 ball, FixVector3 touch)
    {
        // Dives that miss by more than this look silly.
        const long maxDistance = 25000;
        if (clip.Info.failedSave < 1 || action != PlayerActionType.Deflect) return;
        if (outcome == SFix.kDotFive)
        {
            search.mustDive = true;
        }
        else if (search.mustDive)
        {
            return;
        }
        else if (outcome == SFix.kDotOne)
        {
            search.mayMiss = false;
            return;
        }
        else
        {
            if (outcome < SFix.kDotTwo) return;
            scratchSegment.SetPoint(0, ball);
            scratchSegment.SetPoint(1, ball + contact.ballVelAtContact);
            long distance = scratchSegment.DistanceToPoint(touch.FlattenZ(), out _);
            if (distance > maxDistance || search.missDistance != 0 && distance >= search.missDistance || LeavesGoal(touch, ball))
                return;
            // Dives away from the ball's path are not allowed, but dives across it are.
            if (distance > scratchSegment.DistanceToPoint(default, out _)
                && scratchSegment.IsLeftOf(touch) == scratchSegment.IsLeftOf(default)) return;
            search.missDistance = distance;
            if (outcome < SFix.kDotThree) return;
        }
        GameplayTuning.CopyList(bestTouchPath, fittedPoints);
        search.clip = index;
        search.contact = contact;
        search.entryFrame = entry;
    }

    /// <summary>Whether the dive would take the goalkeeper past the post while the ball goes in behind him.</summary>
    bool LeavesGoal(FixVector3 touch, FixVector3 ball)
    {
        long hands = Aside(touch);
        return hands > match.Defines.goalHalfWidthL && hands > Aside(ball) && hands > Aside(default);

        long Aside(FixVector3 point) => Math.Abs((motion.position + ToPitchFrame(point)).y);
    }

    void FillPlan(ref ContactPlan plan, in ContactSearch search, in ContactRequest request, bool missed)
    {
        AnimClip clip = library.GetClip(search.clip);
        ContactCandidate contact = search.contact;
        int entry = search.entryFrame;
        ulong now = match.GetMatchTimeMs();
        FixVector3 limb = (contact.contactPoint - contact.rootAtContact).FlattenZ();

        plan.contactFrame = contact.contactFrame;
        plan.entryFrame = entry;
        plan.fitValue = 1000;
        plan.timeScaled = search.playFaster;
        if (missed)
        {
            GameplayTuning.CopyList(fittedPoints, bestTouchPath);
            plan.contactTime = now + (ulong)contact.contactFrame * 10;
        }
        else
        {
            SFix steps = (SFix)(contact.contactFrame - entry + 1) * footballer.GetInverseAgilityFactor();
            if (search.playFaster) steps *= GameDefines.kAnimPlaySpeedFactor;
            long delay = Math.Max(10, (long)steps * 10);
            plan.contactTime = now + (ulong)delay;
            plan.fitTarget = PredictBall((uint)delay);
        }

        if (request.matchesPose) FitToPace(clip, entry);
        else
            EvaluateClipForCommand(clip, request.command, request.desiredVelocity, request.lookDirection, fittedPoints,
                out plan.turnValue, 0, false, -1);

        FixVector3 limbOnPitch = motion.position + fittedPoints[contact.contactFrame - entry] + ToPitchFrame(limb);
        if (missed)
        {
            plan.fitTarget = limbOnPitch.WithZ(contact.contactPoint.z);
            plan.fitOffset = plan.contactCorrection = default;
            return;
        }
        clip.BallPoints.TryGetFirstEntry(out FixVector3 firstBallPoint, out _);
        long limbHeight = (long)(footballer.GetPlayerData().Height * firstBallPoint.z / GameDefines.kDefaultPlayerHeight);
        plan.fitOffset = (plan.fitTarget - limbOnPitch).WithZ(plan.fitTarget.z - limbHeight);
        plan.contactCorrection = GetContactCorrection(request.action, plan.fitOffset.FlattenZ(), plan.fitTarget.z);
    }

    /// <summary>Fills `fittedPoints` with the clip's own path, adjusted to the body's current speed.</summary>
    void FitToPace(AnimClip clip, int entry)
    {
        List<FixVector3> points = clip.GetClipPoints();
        long clipSpeed = GetPathVelocity(points, entry, 1).Magnitude(), bodySpeed = (long)(motion.speed * 10000);
        fittedPoints.Clear();
        BuildBoostedPath(clip, fittedPoints, points, bodySpeed, bodySpeed - clipSpeed, entry, clip.Info.contactFrame,
            clip.GetFrameCount());
    }

    static readonly SFix contactCorrectionDamping = SFix.kDotFour;
    // In metres.
    static readonly SFix contactCorrectionDeadZone = new(2, 100);
    static readonly SFix contactCorrectionMinCut = SFix.kDotTwo;

    /// <summary>The offset by which the body is moved to reach the ball. Inverse kinematics covers part of the distance for feet,
    /// but not for hands and heads.</summary>
    FixVector3 GetContactCorrection(PlayerActionType action, FixVector3 offset, long ballHeight)
    {
        if (ContactCorrectionZeroOn) return default;
        if (!ContactCorrectionOn || action == PlayerActionType.Deflect || ballHeight > 14999) return offset;
        if (match.GetHolder() == footballer) return default;

        SFix miss = (SFix)offset.Magnitude() / 10000;
        SFix damping = contactCorrectionDamping;
        if (action != PlayerActionType.BallControl) damping *= SFix.kDotEight;
        if (ballHeight > 5000) damping *= SFix.kDotSeven;
        if (ballHeight > 10000) damping *= SFix.kDotSeven;
        SFix extra = action == PlayerActionType.Interfere ? SFix.kDotOne : SFix.kZero;
        SFix length = SFix.Max(SFix.Clamp(miss - (contactCorrectionDeadZone + extra), 0, 100) * (1 - damping),
            miss - contactCorrectionMinCut);
        FixVector3 correction = offset.NormalizedOr(FixVector3.Zero) * length;
        SFix space = SFixMath.InverseLerpLong(footballer.GetDistanceToNearestOpponent(), 6000, 12000);
        return correction * (SFix.kDotSeven + SFix.kDotThree * space);
    }

    // Pose matching

    /// <summary>Returns the first frame from `frame` on at which the clip's ankles match those of the body, or a frame at or
    /// after the touch if there is none.</summary>
    int FindPoseMatchFrame(AnimClip clip, int frame, long threshold)
    {
        ref readonly var own = ref currentAnim.anim.GetAnkles(currentAnim.frame);
        for (; frame < clip.Info.contactFrame; frame += entryFrameStep)
            if (own.DistanceTo(clip.GetAnkles(frame)) < threshold) return frame;
        return frame;
    }

    bool IsSameFootRetouch(AnimClip clip) => clip.Info.steps == 1 && clip.Foot == lastTouchFoot;

    /// <summary>Lists the contacts from the middle one back to the first, then on to the last.</summary>
    static void BuildSearchOrder(List<int> order, int count)
    {
        order.Clear();
        if (count == 0) return;
        for (int i = count / 2; i >= 0; i--) order.Add(i);
        for (int i = count / 2 + 1; i < count; i++) order.Add(i);
    }
}
