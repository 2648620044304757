using Simulation;

namespace Game;

/// <summary>Records the last ten seconds of play and replays goals: from the last pass on, in slow motion from the shot on, then
/// the shot a second time from close up or from inside the net. Runs by itself; a panel may pause, seek and end it.</summary>
public sealed class GoalReplay
{
    const int seconds = 10;
    /// <summary>In ms of match time. A replay begins shortly before the last pass, but within these limits before the
    /// shot.</summary>
    const ulong shortestLead = 1500, longestLead = 3200, passLead = 300, celebration = 900;
    /// <summary>Without a goal: time to show after a shot and after a foul, or how far to go back if there was neither.</summary>
    const ulong outcome = 1500, aftermath = 800, lookBack = 5000;
    /// <summary>In ms. Slow motion begins, and the second showing starts, this long before the shot.</summary>
    const int beforeShot = 150, beforeSecond = 500;
    /// <summary>Speeds of slow motion in the first and the second showing.</summary>
    const float slowly = 0.45f, slowlyAgain = 0.6f;
    /// <summary>Maximum time in seconds for which the last frame is held while an online opponent is still watching.</summary>
    const float longestStill = 1.5f;

    readonly MatchScene scene;
    readonly MatchRunner runner;
    readonly List<ReplayTrack> replayTrackedObjects = [];
    readonly CircularBuffer<BallNetSample> replayFrames;
    /// <summary>Events of each player's effects that are not recorded yet, oldest first.</summary>
    readonly Dictionary<string, Queue<PlayerTagItem>> replayObjectsByName = [];
    readonly PooledList<PlayerTagItem> pool;
    readonly Func<PlayerTagItem> lend;
    /// <summary>Last frame whose effect events were applied.</summary>
    int effectsUntil = -1;
    bool replayCameraInited, hasEnded;
    ulong passTime, firstPass, shotTime, goalTime, foulTime;
    float stoodFor;
    /// <summary>Time of the event shown in slow motion: the shot, the foul or, without either, the end.</summary>
    ulong moment;
    bool wasPenalty, wasShot, wasFoul;
    /// <summary>Numbers of the players in the match.</summary>
    int shooter, fouled;

    internal GoalReplay(MatchScene scene, MatchRunner runner)
    {
        this.scene = scene;
        this.runner = runner;
        pool = runner.Match.Pools.playerTags;
        lend = pool.Acquire;
        int capacity = GetReplaySizeMs() / GameDefines.kLogicFrameTime;
        replayFrames = new(capacity);
        InitReplayObjects(capacity);
    }

    /// <summary>Ten seconds of frames, each counted as one match step.</summary>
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

    /// <summary>Index of the frame at this match time, in ms.</summary>
    public int PictureAt(ulong time)
    {
        int picture = 0;
        while (picture < GetReplayFrameCount() - 1 && replayFrames.GetValue(picture).time < time) picture++;
        return picture;
    }

    internal void RememberPass(ulong time) => passTime = time;

    /// <summary>Also stores the pass that led to the shot.</summary>
    internal void RememberShot(ulong time, int player)
    {
        // Stored now: by the time of the goal, the current restart is the next kick-off.
        RestartState restart = runner.Match.GetReferee().GetRestartState();
        // A direct free kick was not preceded by a pass.
        (shotTime, firstPass, shooter) = (time, passTime < restart.beginTime ? time : passTime, player);
        wasPenalty = restart.kind == SetPieceType.Penalty && time <= restart.takeDeadline;
    }

    internal void RememberGoal(ulong time) => goalTime = time;
    internal void RememberFoul(ulong time, int player) => (foulTime, fouled) = (time, player);

    internal PlayerTagItem NewTag() => pool.Acquire();

    /// <summary>A frame stores one event per player; further events wait for the next frames.</summary>
    public void RegisterReplayTag(PlayerTagItem tag)
    {
        if (!replayObjectsByName.TryGetValue(tag.playerKey, out Queue<PlayerTagItem>? waiting))
            replayObjectsByName.Add(tag.playerKey, waiting = []);
        waiting.Enqueue(tag);
    }

    /// <summary>Players who went in goal meanwhile have a new model.</summary>
    void FollowNewModels()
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
        FollowNewModels();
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
        if (CameraFollow.Instance is { } camera)
        {
            camera.TargetPlayerID = wasShot ? shooter
                : wasFoul ? fouled : runner.Match.GetPossessionPlayer()?.GetPlayerIndex() ?? 0;
            // A foul is filmed from the goal that is nearer to it.
            float ball = replayTrackedObjects[^1].samples.GetValue(PictureAt(moment)).position.X;
            camera.TargetGoal = wasShot || runner.Match.GetRestartFlag() ? 0 : ball < 0 ? -1 : 1;
        }
        (PlaybackPosition, IsShowing, IsPaused, replayCameraInited, IsSecondTime) = (MinCount, true, false, false, false);
        stoodFor = 0;
        effectsUntil = -1;
        FirstView = CameraFollow.GetRandomViewType();
        // From the stand, a penalty shows only waiting players, and events without a shot are far from any goal.
        if (IsPenalty) FirstView = ECameraMove.closeview;
        else if (!wasShot && !runner.Match.GetRestartFlag()) FirstView = ECameraMove.classic;
        FollowNewModels();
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
        int picture = GetReplayFrameCount() < 2 ? 0 : PictureAt(late);
        return picture > 0 && replayFrames.GetValue(picture).time is var time && time >= late && time < late + gap;
    }

    void ChooseMoments()
    {
        ulong end = replayFrames.GetValue(GetReplayFrameCount() - 1).time;
        bool isGoal = runner.Match.GetRestartFlag();
        int placed = isGoal ? 0 : PlacedForRestart();
        if (placed > 1) end = replayFrames.GetValue(placed - 1).time;
        ulong first = replayFrames.GetValue(0).time;
        wasFoul = !isGoal && foulTime > Math.Max(first, shotTime);
        ulong seen = isGoal ? goalTime : wasFoul ? foulTime + aftermath : shotTime > first ? shotTime + outcome : end;
        if (seen == 0 || seen > end) seen = end;
        // An own goal need not follow a shot.
        wasShot = !wasFoul && shotTime > 0 && shotTime + longestLead >= seen && shotTime <= seen;
        moment = wasShot ? shotTime : seen - Math.Min(seen, aftermath);
        ulong lead = !wasShot ? isGoal || wasFoul ? longestLead : lookBack
            : shotTime > firstPass ? Math.Clamp(shotTime - firstPass + passLead, shortestLead, longestLead) : shortestLead;
        MinCount = PictureAt(moment - Math.Min(moment, lead));
        // Leave at least one more frame to advance to.
        MinCount = Math.Min(AfterLastJump(MinCount, PictureAt(moment)), GetReplayFrameCount() - 2);
        MaxCount = Math.Max(MinCount + 1, PictureAt(seen + celebration));
        if (placed > MinCount + 1) MaxCount = Math.Min(MaxCount, placed - 1);
    }

    /// <summary>First frame after players were repositioned for a restart; a replay must end before it. 0: not repositioned
    /// yet.</summary>
    int PlacedForRestart()
    {
        RestartState restart = runner.Match.GetReferee().GetRestartState();
        if (runner.Match.IsClockRunning() || !restart.active) return 0;
        // The recording may also contain the previous restart.
        int awarded = PictureAt(restart.awardTime), placed = AfterLastJump(awarded, GetReplayFrameCount() - 1);
        return placed > awarded ? placed : 0;
    }

    /// <summary>Frame in which players were last repositioned, as before a free kick or a penalty: earlier frames don't belong to
    /// the goal. Returns `first` if there is none.</summary>
    int AfterLastJump(int first, int shot)
    {
        const float farthest = 2;
        for (int picture = shot; picture > first; picture--)
            foreach (ReplayTrack track in replayTrackedObjects)
                if (track.Player != null
                    && Vector3.Distance(track.samples.GetValue(picture).position,
                        track.samples.GetValue(picture - 1).position) > farthest)
                    return picture;
        return first;
    }

    bool IsPenalty => wasShot && wasPenalty;
    BallNetSample Sample => replayFrames.GetValue(Math.Min((int)PlaybackPosition, GetReplayFrameCount() - 1));
    float Pace => IsSecondTime ? slowlyAgain : slowly;

    /// <summary>Repeats the sounds of the shot and the net. The crowd is heard live.</summary>
    void Hear(BallNetSample before, BallNetSample now)
    {
        if (wasShot && before.time < shotTime && now.time >= shotTime) MatchAudioMgr.Instance?.Again("shot", Pace);
        if (!before.ballInNet && now.ballInNet) MatchAudioMgr.Instance?.Again("net", Pace);
    }

    /// <summary>Advances by a tick's time. The number of frames depends on the frame rate at which they were recorded.</summary>
    void Advance(float seconds)
    {
        int picture = (int)PlaybackPosition;
        float part = PlaybackPosition - picture, left = 1000 * seconds;
        if (replayFrames.GetValue(picture).time + beforeShot >= moment) left *= Pace;
        while (picture < MaxCount)
        {
            float length = Math.Max(1, replayFrames.GetValue(picture + 1).time - (float)replayFrames.GetValue(picture).time);
            if (left < length * (1 - part))
            {
                PlaybackPosition = picture + part + left / length;
                return;
            }
            left -= length * (1 - part);
            (picture, part) = (picture + 1, 0);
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
                if (!Film(FirstView) && !IsPenalty) Film(FirstView = ECameraMove.backview);
                // The classic view must not zoom while the replay is paused.
                CameraFollow.Instance?.SetDynamicState(false);
            }
            BallNetSample before = Sample;
            Advance(App.Delta);
            Hear(before, Sample);
            if (IsOver)
            {
                Close();
                if ((stoodFor += App.Delta) > longestStill) ShowFromTheBeginning();
            }
            else if (PlaybackPosition >= MaxCount)
            {
                IsSecondTime = true;
                PlaybackPosition = PictureAt(moment - Math.Min(moment, beforeSecond));
                // A foul must be shown from close up, even if a player at the edge is cut off.
                if (FirstView is ECameraMove.followview or ECameraMove.closeview || !Film(ECameraMove.closeview) && !wasFoul)
                    FilmFromElsewhere();
            }
        }
        ApplyReplayFrame(PlaybackPosition);
    }

    void ShowFromTheBeginning()
    {
        (PlaybackPosition, IsSecondTime, stoodFor) = (MinCount, false, 0);
        Film(FirstView);
    }

    void FilmFromElsewhere()
    {
        // In ms after the ball has passed the camera: later frames only show the goalkeeper on the ground.
        const ulong untilPast = 450;
        bool isGoal = runner.Match.GetRestartFlag();
        // From inside the net, a goalkeeper who dives for a penalty would block the view.
        if (IsPenalty) Film(ECameraMove.backview);
        else if (!wasShot && !isGoal) Film(ECameraMove.classic);
        else
        {
            if (isGoal) MaxCount = Math.Min(MaxCount, PictureAt(goalTime + untilPast));
            Film(ECameraMove.goalview);
        }
    }

    /// <summary>Switches to a view. Players whom the camera would pass so closely that they are cut off are hidden from the first
    /// frame on, so that nobody vanishes on screen. Returns false if one of them plays the ball, so another view would be
    /// better.</summary>
    internal bool Film(ECameraMove view)
    {
        const float step = 0.1f, nearBall = 2.5f;
        if (CameraFollow.Instance is not { } camera) return true;
        float first = PlaybackPosition;
        ShowPlaces();
        camera.ChangeViewType(view, false);
        HashSet<ReplayTrack> cut = [], plays = [];
        while (PlaybackPosition < MaxCount)
        {
            Advance(step);
            ShowPlaces();
            camera.TryOut(runner.Match, step);
            foreach (ReplayTrack track in replayTrackedObjects)
            {
                if (track.Player == null) continue;
                Vector3 place = track.Transform.WorldPosition;
                if (Vector3.Distance(place, scene.Ball.WorldPosition) < nearBall) plays.Add(track);
                if (camera.CutsInHalf(place)) cut.Add(track);
            }
        }
        PlaybackPosition = first;
        ShowPlaces();
        camera.ChangeViewType(view, false);
        foreach (ReplayTrack track in replayTrackedObjects)
            if (track.Player != null)
                track.Transform.Active = track.activeAtRecord && (plays.Contains(track) || !cut.Contains(track));
        return !cut.Overlaps(plays);

        void ShowPlaces()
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
        if (frame < effectsUntil)
        {
            foreach (ReplayTrack track in replayTrackedObjects) track.EndEffects();
            effectsUntil = -1;
        }
        while (effectsUntil < frame)
        {
            effectsUntil++;
            foreach (ReplayTrack track in replayTrackedObjects)
                if (track.Player is { } player) track.ShowEffects(effectsUntil, lend, scene.ColourOf(player.TeamID));
        }
    }

    /// <summary>Returns to the match, which continues with the next tick; online, as soon as the opponent has seen the replay,
    /// too.</summary>
    public void Close() => runner.CloseReplay();

    /// <summary>Discards the recording, because play continues elsewhere.</summary>
    internal void Forget()
    {
        foreach (ReplayTrack track in replayTrackedObjects) track.samples.clearOnNextAdd = true;
        replayFrames.clearOnNextAdd = true;
        passTime = shotTime = goalTime = foulTime = 0;
    }

    /// <summary>Called when the match has left the replay.</summary>
    internal void End()
    {
        // If the user only looked back, play continues where it was, and a goal that follows may need these frames.
        if (runner.Match.GetRestartFlag()) Forget();
        foreach (ReplayTrack track in replayTrackedObjects)
        {
            track.EndEffects();
            if (IsShowing && track.Player != null) track.Transform.Active = track.wasActive;
        }
        (IsShowing, hasEnded) = (false, true);
        if (CameraFollow.Instance is not { } camera) return;
        camera.TargetGoal = 0;
        camera.SetDynamicState(true);
        camera.ChangeViewType(camera.CameraDefaultType, false);
    }
}
