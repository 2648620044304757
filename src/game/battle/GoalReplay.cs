using Simulation;

namespace Game;

/// Keeps the last ten seconds of pictures and shows them again after a goal. It plays by itself; a panel may pause it,
/// move it and end it.
public sealed class GoalReplay
{
    const int seconds = 10;
    /// The last pictures show only celebration.
    static readonly SFix shownPart = new(95, 100);
    /// Here the bar counts as full.
    const float end = 0.99f;

    readonly MatchScene scene;
    readonly MatchRunner runner;
    readonly List<ReplayTrack> tracks = [];
    readonly CircularBuffer<BallNetSample> netSamples;
    /// What happened to players' effects since the last picture, by player.
    readonly Dictionary<string, PlayerTagItem> waitingTags = [];
    readonly PooledList<PlayerTagItem> pool = new();
    /// The last picture whose effects were begun or ended.
    int effectsUntil = -1;
    CameraMoveType view;
    bool viewShown;

    internal GoalReplay(MatchScene scene, MatchRunner runner)
    {
        this.scene = scene;
        this.runner = runner;
        int capacity = seconds * App.Rate;
        netSamples = new(capacity);
        List<Node> bones = [];
        foreach (MatchPlayerView player in scene.Players)
        {
            bones.Clear();
            player.Rig.GetTransforms(bones);
            tracks.Add(new(bones[0], capacity) { Player = player.Rig });
            foreach (Node bone in bones.Skip(1)) tracks.Add(new(bone, capacity));
        }
        tracks.Add(new(scene.Ball, capacity) { IsBall = true });
    }

    /// It is on the screen.
    public bool IsShowing { get; private set; }
    public bool IsPaused { get; set; }
    /// The picture shown; between First and Last.
    public float Position { get; set; }
    public int First => 0;
    public int Last { get; private set; }
    public int FrameCount => tracks[0].Count;

    /// The picture of this moment, in ms of the match.
    public int PictureAt(ulong time)
    {
        int picture = 0;
        while (picture < netSamples.Count() - 1 && netSamples.GetValue(picture).time < time) picture++;
        return picture;
    }

    internal PlayerTagItem NewTag() => pool.Acquire();

    /// One effect for each player and picture is enough: false when it is not kept.
    public bool RegisterReplayTag(PlayerTagItem tag) => waitingTags.TryAdd(tag.playerKey, tag);

    /// Somebody who went in goal meanwhile has another model.
    void FollowNewModels()
    {
        for (int i = 0; i < scene.Players.Count; i++)
        {
            SHumanoidInfo rig = scene.Players[i].Rig;
            int first = i * SHumanoidInfo.BoneCount;
            if (tracks[first].Player == rig) continue;
            tracks[first].Player = rig;
            for (int bone = 0; bone < SHumanoidInfo.BoneCount; bone++) tracks[first + bone].Target = rig.Bones[bone];
        }
    }

    internal void RecordReplayFrame(ulong time, bool ballInNet)
    {
        FollowNewModels();
        foreach (ReplayTrack track in tracks)
        {
            PlayerTagItem? tag = null;
            if (track.Player != null)
            {
                track.shouldBeActive = track.Target.Active;
                if (waitingTags.Count > 0) waitingTags.Remove(track.Key, out tag);
            }
            track.Record(time, tag);
        }
        netSamples.Add(new() { time = time, ballInNet = ballInNet });
    }

    internal void Begin()
    {
        Last = (int)(shownPart * (FrameCount - 1));
        if (FrameCount < 2)
        {
            Log.Error("回放错误 CaptureReplayCount = " + FrameCount); // the replay is at fault
            Close();
            return;
        }
        (Position, IsShowing, IsPaused, viewShown) = (First, true, false, false);
        effectsUntil = -1;
        view = CameraFollow.GetRandomViewType();
        scene.Ball.Scale = GameDefines.kBallCloseScale;
        FollowNewModels();
        foreach (ReplayTrack track in tracks)
        {
            track.wasActive = track.Target.Active;
            if (track.Player != null) track.Target.Active = track.shouldBeActive;
        }
    }

    /// The next picture.
    internal void Process()
    {
        if (!IsShowing) return;
        if (!IsPaused)
        {
            if (!viewShown && Position >= First + 1)
            {
                viewShown = true;
                CameraFollow.Instance?.ChangeViewType(view, false);
            }
            Position = Math.Min(Position + 1, Last);
            if (Position - First >= (Last - First) * end) Close();
        }
        ApplyReplayFrame(Position);
    }

    void ApplyReplayFrame(float cursor)
    {
        int frame = (int)cursor;
        foreach (ReplayTrack track in tracks) track.Show(frame, cursor - frame);
        ShowEffects(Math.Min(frame, FrameCount - 1));
        if (frame < netSamples.Count()) scene.Nets?.Deform(netSamples.GetValue(frame).ballInNet, scene.Ball.WorldPosition);
    }

    /// Somebody may have gone back: then everything begins anew.
    void ShowEffects(int frame)
    {
        if (frame < effectsUntil)
        {
            foreach (ReplayTrack track in tracks) track.EndEffects();
            effectsUntil = -1;
        }
        while (effectsUntil < frame)
        {
            effectsUntil++;
            foreach (ReplayTrack track in tracks)
                if (track.Player is { } player) track.ShowEffects(effectsUntil, pool.Acquire, scene.ColourOf(player.TeamID));
        }
    }

    /// Back to the match, which goes on with the next tick; online when the other side has seen it, too.
    public void Close() => runner.CloseReplay();

    /// The match has left the replay.
    internal void End()
    {
        foreach (ReplayTrack track in tracks)
        {
            track.samples.clearOnNextAdd = true;
            track.EndEffects();
            if (IsShowing && track.Player != null) track.Target.Active = track.wasActive;
        }
        netSamples.clearOnNextAdd = true;
        IsShowing = false;
        scene.Ball.Scale = GameDefines.kBallNormalScale;
        CameraFollow? camera = CameraFollow.Instance;
        camera?.ChangeViewType(camera.CameraDefaultType, false);
    }
}
