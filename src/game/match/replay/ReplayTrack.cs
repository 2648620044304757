using Simulation;

namespace Game;

/// <summary>Recorded movement of a node: the ball, a player, or one of his bones.</summary>
public sealed class ReplayTrack(Node transform, int capacity)
{
    public Node Transform { get; set; } = transform;
    public readonly CircularBufferList<TransformSample, PlayerTagItem> samples = new(capacity);
    /// <summary>Effects that the replay currently displays on the player.</summary>
    public readonly List<PlayerTagItem> activeTags = [];

    /// <summary>The player's model. His bones have tracks of their own.</summary>
    public SHumanoidInfo? Player { get; set; }
    public bool IsBall { get; init; }
    public string Key => Player == null ? "" : $"{Player.DataBaseID}{Player.TeamID}";

    /// <summary>Whether the player was visible in the last recorded frame, and when the replay began.</summary>
    public bool activeAtRecord, wasActive;

    public int Count => samples.IsFull() ? samples.Count() : samples.WriteIndex();

    /// <summary>Records the current position and rotation of the node, and an effect event, if any.</summary>
    public void Record(ulong time, PlayerTagItem? tag) => samples.Add(time, Transform.Position, Transform.Rotation, tag);

    /// <summary>Applies the effect event of this frame, if any.</summary>
    public void ShowEffects(int frame, Func<PlayerTagItem> acquireTag, Color colour)
    {
        if (Player != null && samples.GetValue(frame).tag is { } tag) ReplayEffectEvent(Player, tag, acquireTag, colour);
    }

    void ReplayEffectEvent(SHumanoidInfo player, PlayerTagItem tag, Func<PlayerTagItem> acquireTag, Color colour)
    {
        if (tag.action == EffectAction.Add)
        {
            if (activeTags.Exists(active => active.effectName == tag.effectName)) return;
            PlayerTagItem fresh = acquireTag();
            fresh.CopyFrom(tag);
            Node? parent = tag.look.bodyPart == HumanoidNode.root ? null : player.GetEffectRoot(tag.look.bodyPart);
            fresh.sceneObject =
                PlayerEffects.CreateEffectObject(tag.effectName, parent ?? player.ReplayEffectRoot, player, colour, tag.look);
            if (fresh.sceneObject != null) MatchEffectSpawner.ApplyScale(fresh.sceneObject, tag.scaleMode, tag.scaleValue);
            activeTags.Add(fresh);
        }
        else if (activeTags.Find(active => active.effectName == tag.effectName) is { } shown)
        {
            if (tag.action == EffectAction.Stop) MatchEffectSpawner.FinishEffectObject(shown.sceneObject);
            else if (tag.action == EffectAction.ReActive) MatchEffectSpawner.RestartEffect(shown.sceneObject);
            else
            {
                activeTags.Remove(shown);
                shown.Reset();
            }
        }
    }

    public void EndEffects()
    {
        foreach (PlayerTagItem tag in activeTags) tag.Reset();
        activeTags.Clear();
    }

    public void Show(int frame, float part)
    {
        TransformSample from = samples.GetValue(frame), to = samples.GetValue(Math.Min(frame + 1, Count - 1));
        if (Player != null || IsBall) Transform.Position = Vector3.Lerp(from.position, to.position, part);
        if (Player == null) Transform.Rotation = Quaternion.Slerp(from.rotation, to.rotation, part);
    }
}
