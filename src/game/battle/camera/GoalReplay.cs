using Simulation;

namespace Game;

/// <summary>Keeps the last ten seconds of pictures and shows a goal again: from the last pass on, slowly from the shot on, then
/// the shot once more from near by or out of the net. It plays by itself; a panel may pause it, move it and end
/// it.</summary>
public sealed class GoalReplay
{
    const int seconds = 10;
    /// <summary>ms of the match. The showing begins with the last pass, but so long before the shot at least and at
    /// most.</summary>
    const ulong shortestLead = 1500, longestLead = 3200, passLead = 300, celebration = 900;
    /// <summary>Without a goal: what a shot or a foul has led to, or simply the last seconds.</summary>
    const ulong outcome = 1500, aftermath = 800, lookBack = 5000;
    /// <summary>Slow motion begins so long before the shot, the second showing too.</summary>
    const int beforeShot = 150, beforeSecond = 500;
    /// <summary>Of the match's pace.</summary>
    const float slowly = 0.45f, slowlyAgain = 0.6f;
    /// <summary>Seconds that the last picture stands at most while the other side of an online match still looks at it.</summary>
    const float longestStill = 1.5f;

    readonly MatchScene scene;
    readonly MatchRunner runner;
    readonly List<ReplayTrack> replayTrackedObjects = [];
    readonly CircularBuffer<BallNetSample> replayFrames;
    /// <summary>What happened to each player's effects and is not recorded yet, oldest first.</summary>
    readonly Dictionary<string, Queue<PlayerTagItem>> replayObjectsByName = [];
    readonly PooledList<PlayerTagItem> pool;
    readonly Func<PlayerTagItem> lend;
    /// <summary>The last picture whose effects were begun or ended.</summary>
    int effectsUntil = -1;
    bool replayCameraInited, hasEnded;
    ulong passTime, firstPass, shotTime, goalTime, foulTime;
    float stoodFor;
    /// <summary>What is shown slowly: the shot, the foul, or simply the end.</summary>
    ulong moment;
    bool wasPenalty, wasShot, wasFoul;
    /// <summary>By their numbers in the match.</summary>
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

    /// <summary>Ten seconds of pictures, each counted as a step of the match.</summary>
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

    /// <summary>It is on the screen.</summary>
    public bool IsShowing { get; private set; }
    public bool IsPaused { get; set; }
    /// <summary>From where it is shown the first time; by chance, unless somebody chooses before the second picture.</summary>
    internal ECameraMove FirstView { get; set; }
    /// <summary>The shot alone, once more.</summary>
    public bool IsSecondTime { get; private set; }
    /// <summary>The picture shown; between MinCount and MaxCount.</summary>
    public float PlaybackPosition { get; set; }
    public int MinCount { get; private set; }
    public int MaxCount { get; private set; }
    /// <summary>It has been seen to the end; online the other side may still look at it.</summary>
    public bool IsOver => IsSecondTime && PlaybackPosition >= MaxCount;
    public int GetReplayFrameCount() => replayTrackedObjects[0].Count;

    /// <summary>The picture of this moment, in ms of the match.</summary>
    public int PictureAt(ulong time)
    {
        int picture = 0;
        while (picture < GetReplayFrameCount() - 1 && replayFrames.GetValue(picture).time < time) picture++;
        return picture;
    }

    internal void RememberPass(ulong time) => passTime = time;

    /// <summary>The pass before it belongs to it.</summary>
    internal void RememberShot(ulong time, int player)
    {
        // By the time of the goal the next kick-off is awarded.
        RestartState restart = runner.Match.GetReferee().GetRestartState();
        // Whoever shoots a free kick had no pass.
        (shotTime, firstPass, shooter) = (time, passTime < restart.beginTime ? time : passTime, player);
        wasPenalty = restart.kind == SetPieceType.Penalty && time <= restart.takeDeadline;
    }

    internal void RememberGoal(ulong time) => goalTime = time;
    internal void RememberFoul(ulong time, int player) => (foulTime, fouled) = (time, player);

    internal PlayerTagItem NewTag() => pool.Acquire();

    /// <summary>A picture holds one of them for each player; the next waits for the next picture.</summary>
    public void RegisterReplayTag(PlayerTagItem tag)
    {
        if (!replayObjectsByName.TryGetValue(tag.playerKey, out Queue<PlayerTagItem>? waiting))
            replayObjectsByName.Add(tag.playerKey, waiting = []);
        waiting.Enqueue(tag);
    }

    /// <summary>Somebody who went in goal meanwhile has another model.</summary>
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
        // What is recorded is what was last seen, and that was the replay.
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
            Log.Error("回放错误 CaptureReplayCount = " + GetReplayFrameCount()); // the replay is at fault
            Close();
            return;
        }
        ChooseMoments();
        if (CameraFollow.Instance is { } camera)
        {
            camera.TargetPlayerID = wasShot ? shooter
                : wasFoul ? fouled : runner.Match.GetPossessionPlayer()?.GetPlayerIndex() ?? 0;
            // Whoever is fouled before his own goal is not seen from the other one.
            float ball = replayTrackedObjects[^1].samples.GetValue(PictureAt(moment)).position.X;
            camera.TargetGoal = wasShot || runner.Match.GetRestartFlag() ? 0 : ball < 0 ? -1 : 1;
        }
        (PlaybackPosition, IsShowing, IsPaused, replayCameraInited, IsSecondTime) = (MinCount, true, false, false, false);
        stoodFor = 0;
        effectsUntil = -1;
        FirstView = CameraFollow.GetRandomViewType();
        // From the stand a penalty is nothing but men who wait; and what led to no shot is far from every goal.
        if (IsPenalty) FirstView = ECameraMove.closeview;
        else if (!wasShot && !runner.Match.GetRestartFlag()) FirstView = ECameraMove.classic;
        FollowNewModels();
        foreach (ReplayTrack track in replayTrackedObjects)
        {
            track.wasActive = track.Transform.Active;
            if (track.Player != null) track.Transform.Active = track.activeAtRecord;
        }
        // The camera begins where the ball is, not where it was left.
        ApplyReplayFrame(PlaybackPosition);
        BallAverage.Ins?.Reset();
    }

    /// <summary>Who has come back to his match only now has no pictures of what he missed: he waits until the other one has seen
    /// it.</summary>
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
        // A ball that somebody turned into his own goal was not shot.
        wasShot = !wasFoul && shotTime > 0 && shotTime + longestLead >= seen && shotTime <= seen;
        moment = wasShot ? shotTime : seen - Math.Min(seen, aftermath);
        ulong lead = !wasShot ? isGoal || wasFoul ? longestLead : lookBack
            : shotTime > firstPass ? Math.Clamp(shotTime - firstPass + passLead, shortestLead, longestLead) : shortestLead;
        MinCount = PictureAt(moment - Math.Min(moment, lead));
        // There is always one to go on to.
        MinCount = Math.Min(AfterLastJump(MinCount, PictureAt(moment)), GetReplayFrameCount() - 2);
        MaxCount = Math.Max(MinCount + 1, PictureAt(seen + celebration));
        if (placed > MinCount + 1) MaxCount = Math.Min(MaxCount, placed - 1);
    }

    /// <summary>While play stands everybody has been put in his place: what was before that is asked for. 0: nobody has been
    /// yet.</summary>
    int PlacedForRestart()
    {
        RestartState restart = runner.Match.GetReferee().GetRestartState();
        if (runner.Match.IsClockRunning() || !restart.active) return 0;
        // The restart before may be in the pictures, too.
        int awarded = PictureAt(restart.awardTime), placed = AfterLastJump(awarded, GetReplayFrameCount() - 1);
        return placed > awarded ? placed : 0;
    }

    /// <summary>Before a free kick or a penalty everybody is put in his place: what was before that does not belong to the
    /// goal.</summary>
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

    /// <summary>The shot and the net; the crowd is that of now.</summary>
    void Hear(BallNetSample before, BallNetSample now)
    {
        if (wasShot && before.time < shotTime && now.time >= shotTime) MatchAudioMgr.Instance?.Again("shot", Pace);
        if (!before.ballInNet && now.ballInNet) MatchAudioMgr.Instance?.Again("net", Pace);
    }

    /// <summary>On by a tick's time: how many pictures that is depends on how quickly they were taken.</summary>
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

    /// <summary>The next picture.</summary>
    internal void Process()
    {
        if (!IsShowing) return;
        if (!IsPaused)
        {
            if (!replayCameraInited && PlaybackPosition > MinCount)
            {
                replayCameraInited = true;
                if (!Film(FirstView) && !IsPenalty) Film(FirstView = ECameraMove.backview);
                // A picture that somebody holds must not come nearer all the same.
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
                // A foul has to be seen from near by, whoever stands at the edge of the picture.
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
        // Ms after the ball has flown past: then there is only the keeper who lies before the net.
        const ulong untilPast = 450;
        bool isGoal = runner.Match.GetRestartFlag();
        // In the net the keeper, who has a penalty's whole way to dive, would lie before the picture.
        if (IsPenalty) Film(ECameraMove.backview);
        else if (!wasShot && !isGoal) Film(ECameraMove.classic);
        else
        {
            if (isGoal) MaxCount = Math.Min(MaxCount, PictureAt(goalTime + untilPast));
            Film(ECameraMove.goalview);
        }
    }

    /// <summary>Whom the camera would pass so closely that he is cut in half is left out, from the first picture on: nobody
    /// vanishes while he is looked at. False: he is one of those who play the ball, and another view would be better.</summary>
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

    /// <summary>Somebody may have gone back: then everything begins anew.</summary>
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

    /// <summary>Back to the match, which goes on with the next tick; online when the other side has seen it, too.</summary>
    public void Close() => runner.CloseReplay();

    /// <summary>What comes next has nothing to do with what was seen up to now.</summary>
    internal void Forget()
    {
        foreach (ReplayTrack track in replayTrackedObjects) track.samples.clearOnNextAdd = true;
        replayFrames.clearOnNextAdd = true;
        passTime = shotTime = goalTime = foulTime = 0;
    }

    /// <summary>The match has left the replay.</summary>
    internal void End()
    {
        // Who has only looked back goes on where he was, and a goal that follows is shown from its first pass.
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
