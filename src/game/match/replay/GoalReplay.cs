using Simulation;

namespace Game;

/// <summary>Records the last ten seconds of play and replays goals: from the last pass on, in slow motion from the shot on, then
/// the shot a second time from close up or from inside the net. Runs by itself; a panel may pause, seek and end it.</summary>
public sealed class GoalReplay
{
    const int seconds = 10;
    /// <summary>In ms of match time: minimum and maximum time shown before a shot, time shown before the last pass, and time
    /// shown after a goal.</summary>
    const ulong minLead = 1500, maxLead = 3200, passLead = 300, celebration = 900;
    /// <summary>In ms, for replays without a goal: time shown after a shot and after a foul, and how far to go back if there was
    /// neither.</summary>
    const ulong outcome = 1500, aftermath = 800, lookBack = 5000;
    /// <summary>In ms before the shot: start of the slow motion, and start of the second showing.</summary>
    const int slowMotionLead = 150, secondLead = 500;
    /// <summary>Speeds of slow motion in the first and the second showing.</summary>
    const float firstPace = 0.45f, secondPace = 0.6f;
    /// <summary>Maximum time in seconds for which the last frame is held while an online opponent is still watching.</summary>
    const float maxHoldTime = 1.5f;

    readonly MatchScene scene;
    readonly CameraFollow camera;
    readonly MatchRunner runner;
    readonly List<ReplayTrack> replayTrackedObjects = [];
    readonly CircularBuffer<BallNetSample> replayFrames;
    /// <summary>Events of each player's effects that are not recorded yet, oldest first.</summary>
    readonly Dictionary<string, Queue<PlayerTagItem>> replayObjectsByName = [];
    readonly PooledList<PlayerTagItem> pool;
    readonly Func<PlayerTagItem> acquireTag;
    /// <summary>Last frame whose effect events were applied.</summary>
    int lastEffectFrame = -1;
    bool replayCameraInited, hasEnded;
    ulong passTime, shotPassTime, shotTime, goalTime, foulTime;
    float holdTime;
    /// <summary>Time of the event shown in slow motion: the shot, the foul or, without either, the end.</summary>
    ulong eventTime;
    bool wasPenalty, wasShot, wasFoul;
    /// <summary>Index of the player who shot, and of the player who was fouled.</summary>
    int shooter, fouled;

    internal GoalReplay(MatchScene scene, MatchRunner runner)
    {
        (this.scene, camera, this.runner) = (scene, scene.Camera, runner);
        pool = runner.Match.Pools.playerTags;
        acquireTag = pool.Acquire;
        int capacity = GetReplaySizeMs() / GameDefines.kLogicFrameTime;
        replayFrames = new(capacity);
        InitReplayObjects(capacity);
    }

    /// <summary>Returns the length of the recording in ms, counting each frame as one match step.</summary>
    static int GetReplaySizeMs() => seconds * App.Rate * GameDefines.kLogicFrameTime;

    void InitReplayObjects(int capacity)
    {
        List<Node> bones = [];
        foreach (MatchPlayerView player in scene.Players)
        {
            bones.Clear();
            player.GetHumanoidInfo().GetTransforms(bones);
            replayTrackedObjects.Add(new(bones[0], capacity) { Player = player.GetHumanoidInfo() });
            foreach (Node bone in bones.Skip(1)) replayTrackedObjects.Add(new(bone, capacity));
        }
        replayTrackedObjects.Add(new(scene.Ball, capacity) { IsBall = true });
    }

    /// <summary>Whether the replay is displayed.</summary>
    public bool IsShowing { get; private set; }
    public bool IsPaused { get; set; }
    /// <summary>View of the first showing. Random, unless it is set before the second frame.</summary>
    internal ECameraMove FirstView { get; set; }
    /// <summary>Whether the shot is being shown for the second time.</summary>
    public bool IsSecondTime { get; private set; }
    /// <summary>Current frame, including a fraction, between `MinCount` and `MaxCount`.</summary>
    public float PlaybackPosition { get; set; }
    public int MinCount { get; private set; }
    public int MaxCount { get; private set; }
    /// <summary>Whether the replay has reached its end. An online opponent may still be watching.</summary>
    public bool IsOver => IsSecondTime && PlaybackPosition >= MaxCount;
    public int GetReplayFrameCount() => replayTrackedObjects[0].Count;

    /// <summary>Returns the index of the frame at this match time, in ms.</summary>
    public int GetFrameAt(ulong time)
    {
        int frame = 0;
        while (frame < GetReplayFrameCount() - 1 && replayFrames.GetValue(frame).time < time) frame++;
        return frame;
    }

    internal void RememberPass(ulong time) => passTime = time;

    /// <summary>Stores the time of a shot, and of the pass that led to it.</summary>
    internal void RememberShot(ulong time, int player)
    {
        // Stored now: by the time of the goal, the current restart is the next kick-off.
        RestartState restart = runner.Match.GetReferee().GetRestartState();
        // Only the first shot is the penalty itself. Others are rebounds.
        wasPenalty = restart.kind == SetPieceType.Penalty && shotTime <= restart.beginTime;
        // A direct free kick was not preceded by a pass.
        (shotTime, shotPassTime, shooter) = (time, passTime < restart.beginTime ? time : passTime, player);
    }

    internal void RememberGoal(ulong time) => goalTime = time;
    internal void RememberFoul(ulong time, int player) => (foulTime, fouled) = (time, player);

    internal PlayerTagItem NewTag() => pool.Acquire();

    /// <summary>Records an effect event. Each frame stores one event per player; further events wait for the next
    /// frames.</summary>
    public void RegisterReplayTag(PlayerTagItem tag)
    {
        if (!replayObjectsByName.TryGetValue(tag.playerKey, out Queue<PlayerTagItem>? waiting))
            replayObjectsByName.Add(tag.playerKey, waiting = []);
        waiting.Enqueue(tag);
    }

    /// <summary>Switches to the new models of players who have gone in goal since the last replay.</summary>
    void UpdateModels()
    {
        for (int i = 0; i < scene.Players.Count; i++)
        {
            SHumanoidInfo rig = scene.Players[i].GetHumanoidInfo();
            int first = i * SHumanoidInfo.BoneCount;
            if (replayTrackedObjects[first].Player == rig) continue;
            replayTrackedObjects[first].Player = rig;
            for (int bone = 0; bone < SHumanoidInfo.BoneCount; bone++)
                replayTrackedObjects[first + bone].Transform = rig.Bones[bone];
        }
    }

    internal void RecordReplayFrame(ulong time, bool ballInNet)
    {
        // After a replay, the scene still shows its last frame, which must not be recorded.
        if (hasEnded)
        {
            hasEnded = false;
            return;
        }
        UpdateModels();
        foreach (ReplayTrack track in replayTrackedObjects)
        {
            PlayerTagItem? tag = null;
            if (track.Player != null)
            {
                track.activeAtRecord = track.Transform.Active;
                if (replayObjectsByName.TryGetValue(track.Key, out Queue<PlayerTagItem>? waiting)) waiting.TryDequeue(out tag);
            }
            track.Record(time, tag);
        }
        replayFrames.Add(new() { time = time, ballInNet = ballInNet });
    }

    internal void Begin()
    {
        if (runner.Match.Options.IsOnline && !HasSeenGoal())
        {
            Close();
            return;
        }
        if (GetReplayFrameCount() < 2)
        {
            Log.Error("回放错误 CaptureReplayCount = " + GetReplayFrameCount()); // too few frames for a replay
            Close();
            return;
        }
        ChooseMoments();
        camera.TargetPlayerID = wasShot ? shooter
            : wasFoul ? fouled : runner.Match.GetPossessionPlayer()?.GetPlayerIndex() ?? 0;
        // A foul is filmed from the goal that is nearer to it.
        float ball = replayTrackedObjects[^1].samples.GetValue(GetFrameAt(eventTime)).position.X;
        camera.TargetGoal = wasShot || runner.Match.GetRestartFlag() ? 0 : ball < 0 ? -1 : 1;
        (PlaybackPosition, IsShowing, IsPaused, replayCameraInited, IsSecondTime) = (MinCount, true, false, false, false);
        holdTime = 0;
        lastEffectFrame = -1;
        FirstView = CameraFollow.GetRandomViewType();
        // Show a penalty from close up: from the stand, mostly waiting players would be visible. Show events without a shot from
        // the stand: they can be far from the goals, at which the other views look.
        if (IsPenalty) FirstView = ECameraMove.closeview;
        else if (!wasShot && !runner.Match.GetRestartFlag()) FirstView = ECameraMove.classic;
        UpdateModels();
        foreach (ReplayTrack track in replayTrackedObjects)
        {
            track.wasActive = track.Transform.Active;
            if (track.Player != null) track.Transform.Active = track.activeAtRecord;
        }
        // Start the camera at the recorded ball, not where it was before.
        ApplyReplayFrame(PlaybackPosition);
        BallAverage.Ins?.Reset();
    }

    /// <summary>Whether the goal was recorded. A machine that has only just reconnected has no frames of it and waits until the
    /// opponent has watched the replay.</summary>
    bool HasSeenGoal()
    {
        const ulong before = 500, gap = 500;
        ulong late = goalTime - Math.Min(goalTime, before);
        int frame = GetReplayFrameCount() < 2 ? 0 : GetFrameAt(late);
        return frame > 0 && replayFrames.GetValue(frame).time is var time && time >= late && time < late + gap;
    }

    void ChooseMoments()
    {
        ulong end = replayFrames.GetValue(GetReplayFrameCount() - 1).time;
        bool isGoal = runner.Match.GetRestartFlag();
        int restartFrame = isGoal ? 0 : FindRestartFrame();
        if (restartFrame > 1) end = replayFrames.GetValue(restartFrame - 1).time;
        ulong first = replayFrames.GetValue(0).time;
        wasFoul = !isGoal && foulTime > Math.Max(first, shotTime);
        ulong outcomeTime = isGoal ? goalTime : wasFoul ? foulTime + aftermath : shotTime > first ? shotTime + outcome : end;
        if (outcomeTime == 0 || outcomeTime > end) outcomeTime = end;
        // An own goal need not follow a shot.
        wasShot = !wasFoul && shotTime > 0 && shotTime + maxLead >= outcomeTime && shotTime <= outcomeTime;
        eventTime = wasShot ? shotTime : outcomeTime - Math.Min(outcomeTime, aftermath);
        ulong lead = !wasShot ? isGoal || wasFoul ? maxLead : lookBack
            : shotTime > shotPassTime ? Math.Clamp(shotTime - shotPassTime + passLead, minLead, maxLead) : minLead;
        MinCount = GetFrameAt(eventTime - Math.Min(eventTime, lead));
        // Leave at least one more frame to advance to.
        MinCount = Math.Min(FindLastReposition(MinCount, GetFrameAt(eventTime)), GetReplayFrameCount() - 2);
        MaxCount = Math.Max(MinCount + 1, GetFrameAt(outcomeTime + celebration));
        if (restartFrame > MinCount + 1) MaxCount = Math.Min(MaxCount, restartFrame - 1);
    }

    /// <summary>Returns the first frame after players were repositioned for a restart. A replay must end before it. 0: not
    /// repositioned yet.</summary>
    int FindRestartFrame()
    {
        RestartState restart = runner.Match.GetReferee().GetRestartState();
        if (runner.Match.IsClockRunning() || !restart.active) return 0;
        // The recording may also contain the previous restart.
        int awarded = GetFrameAt(restart.awardTime), repositionFrame = FindLastReposition(awarded, GetReplayFrameCount() - 1);
        return repositionFrame > awarded ? repositionFrame : 0;
    }

    /// <summary>Returns the frame in which players were last repositioned, as before a free kick or a penalty, or `first` if
    /// there is none. Earlier frames don't belong to the goal.</summary>
    int FindLastReposition(int first, int shot)
    {
        const float maxStep = 2;
        for (int frame = shot; frame > first; frame--)
            foreach (ReplayTrack track in replayTrackedObjects)
                if (track.Player != null
                    && Vector3.Distance(track.samples.GetValue(frame).position,
                        track.samples.GetValue(frame - 1).position) > maxStep)
                    return frame;
        return first;
    }

    bool IsPenalty => wasShot && wasPenalty;
    BallNetSample CurrentSample => replayFrames.GetValue(Math.Min((int)PlaybackPosition, GetReplayFrameCount() - 1));
    float SlowMotionPace => IsSecondTime ? secondPace : firstPace;

    /// <summary>Repeats the sounds of the shot and the net. The crowd is heard live.</summary>
    void PlaySounds(BallNetSample before, BallNetSample now)
    {
        if (wasShot && before.time < shotTime && now.time >= shotTime) MatchAudioMgr.Instance?.PlaySlowed("shot", SlowMotionPace);
        if (!before.ballInNet && now.ballInNet) MatchAudioMgr.Instance?.PlaySlowed("net", SlowMotionPace);
    }

    /// <summary>Advances the replay by a tick's time. The number of frames depends on the frame rate at which they were
    /// recorded.</summary>
    void Advance(float seconds)
    {
        int frame = (int)PlaybackPosition;
        float part = PlaybackPosition - frame, left = 1000 * seconds;
        if (replayFrames.GetValue(frame).time + slowMotionLead >= eventTime) left *= SlowMotionPace;
        while (frame < MaxCount)
        {
            float length = Math.Max(1, replayFrames.GetValue(frame + 1).time - (float)replayFrames.GetValue(frame).time);
            if (left < length * (1 - part))
            {
                PlaybackPosition = frame + part + left / length;
                return;
            }
            left -= length * (1 - part);
            (frame, part) = (frame + 1, 0);
        }
        PlaybackPosition = MaxCount;
    }

    /// <summary>Shows the next frame.</summary>
    internal void Process()
    {
        if (!IsShowing) return;
        if (!IsPaused)
        {
            if (!replayCameraInited && PlaybackPosition > MinCount)
            {
                replayCameraInited = true;
                if (!ShowFrom(FirstView) && !IsPenalty) ShowFrom(FirstView = ECameraMove.backview);
                // The classic view must not zoom while the replay is paused.
                camera.SetDynamicState(false);
            }
            BallNetSample before = CurrentSample;
            Advance(App.Delta);
            PlaySounds(before, CurrentSample);
            if (IsOver)
            {
                Close();
                if ((holdTime += App.Delta) > maxHoldTime) ShowFromTheBeginning();
            }
            else if (PlaybackPosition >= MaxCount)
            {
                IsSecondTime = true;
                PlaybackPosition = GetFrameAt(eventTime - Math.Min(eventTime, secondLead));
                // A foul must be shown from close up, even if a player at the edge is cut off.
                if (FirstView is ECameraMove.followview or ECameraMove.closeview || !ShowFrom(ECameraMove.closeview) && !wasFoul)
                    ShowFromOtherView();
            }
        }
        ApplyReplayFrame(PlaybackPosition);
    }

    void ShowFromTheBeginning()
    {
        (PlaybackPosition, IsSecondTime, holdTime) = (MinCount, false, 0);
        ShowFrom(FirstView);
    }

    void ShowFromOtherView()
    {
        // In ms after the ball has passed the camera: later frames only show the goalkeeper on the ground.
        const ulong untilPast = 450;
        bool isGoal = runner.Match.GetRestartFlag();
        // From inside the net, a goalkeeper who dives for a penalty would block the view.
        if (IsPenalty) ShowFrom(ECameraMove.backview);
        else if (!wasShot && !isGoal) ShowFrom(ECameraMove.classic);
        else
        {
            if (isGoal) MaxCount = Math.Min(MaxCount, GetFrameAt(goalTime + untilPast));
            ShowFrom(ECameraMove.goalview);
        }
    }

    /// <summary>Switches to a view. Players whom the camera would pass so closely that they are cut off are hidden from the first
    /// frame on, so that nobody vanishes on screen. Returns false if one of them plays the ball, so another view would be
    /// better.</summary>
    internal bool ShowFrom(ECameraMove view)
    {
        const float step = 0.1f, nearBall = 2.5f;
        float first = PlaybackPosition;
        ShowPositions();
        camera.ChangeViewType(view, false);
        HashSet<ReplayTrack> cut = [], involved = [];
        while (PlaybackPosition < MaxCount)
        {
            Advance(step);
            ShowPositions();
            camera.FastForward(runner.Match, step);
            foreach (ReplayTrack track in replayTrackedObjects)
            {
                if (track.Player == null) continue;
                Vector3 position = track.Transform.WorldPosition;
                if (Vector3.Distance(position, scene.Ball.WorldPosition) < nearBall) involved.Add(track);
                if (camera.IsCutOff(position)) cut.Add(track);
            }
        }
        PlaybackPosition = first;
        ShowPositions();
        camera.ChangeViewType(view, false);
        foreach (ReplayTrack track in replayTrackedObjects)
            if (track.Player != null)
                track.Transform.Active = track.activeAtRecord && (involved.Contains(track) || !cut.Contains(track));
        return !cut.Overlaps(involved);

        void ShowPositions()
        {
            int frame = (int)PlaybackPosition;
            foreach (ReplayTrack track in replayTrackedObjects)
                if (track.Player != null || track.IsBall) track.Show(frame, PlaybackPosition - frame);
        }
    }

    void ApplyReplayFrame(float cursor)
    {
        int frame = (int)cursor;
        foreach (ReplayTrack track in replayTrackedObjects) track.Show(frame, cursor - frame);
        ShowEffects(Math.Min(frame, GetReplayFrameCount() - 1));
        int last = replayFrames.Count() - 1;
        if (frame > last) return;
        BallNetSample sample = replayFrames.GetValue(frame);
        float next = replayFrames.GetValue(Math.Min(frame + 1, last)).time;
        scene.Nets?.DeformGoalNets(sample.ballInNet, scene.Ball.WorldPosition, float.Lerp(sample.time, next, cursor - frame));
    }

    /// <summary>Applies effect events up to this frame. If the user went back, starts again from the first.</summary>
    void ShowEffects(int frame)
    {
        if (frame < lastEffectFrame)
        {
            foreach (ReplayTrack track in replayTrackedObjects) track.EndEffects();
            lastEffectFrame = -1;
        }
        while (lastEffectFrame < frame)
        {
            lastEffectFrame++;
            foreach (ReplayTrack track in replayTrackedObjects)
                if (track.Player is { } player) track.ShowEffects(lastEffectFrame, acquireTag, scene.GetColour(player.TeamID));
        }
    }

    /// <summary>Returns to the match, which continues with the next tick; online, as soon as the opponent has seen the replay,
    /// too.</summary>
    public void Close() => runner.CloseReplay();

    /// <summary>Discards the recording. Call when all players have been moved elsewhere, as at the start of a scene.</summary>
    internal void Reset()
    {
        foreach (ReplayTrack track in replayTrackedObjects) track.samples.clearOnNextAdd = true;
        replayFrames.clearOnNextAdd = true;
        passTime = shotTime = goalTime = foulTime = 0;
    }

    /// <summary>Removes the effects of the replay and restores players and camera, when the match has left the replay.</summary>
    internal void End()
    {
        // If the user only looked back, play continues where it was, and a goal that follows may need these frames.
        if (runner.Match.GetRestartFlag()) Reset();
        foreach (ReplayTrack track in replayTrackedObjects)
        {
            track.EndEffects();
            if (IsShowing && track.Player != null) track.Transform.Active = track.wasActive;
        }
        (IsShowing, hasEnded) = (false, true);
        camera.TargetGoal = 0;
        camera.SetDynamicState(true);
        camera.ChangeViewType(camera.CameraDefaultType, false);
    }
}
