using Simulation;

namespace Game;

/// <summary>An event of an effect on a player, recorded for replays.</summary>
public sealed class PlayerTagItem : ResettableItem
{
    /// <summary>The player's database ID followed by his team.</summary>
    public string playerKey = "";
    public string effectName = "";
    public EffectAction action;
    /// <summary>0: original size, 1: multiplied by the value, 2: a width of a tenth of the value.</summary>
    public int scaleMode, scaleValue;
    public EffectLook look = EffectLook.Default;
    /// <summary>Created when a replay displays the effect.</summary>
    public Node? sceneObject;

    public void Fill(TimedEffectRecord effect, EffectLook look, EffectAction action)
    {
        (playerKey, effectName, this.action) = (effect.tag, effect.effectName, action);
        (scaleMode, scaleValue, this.look) = (effect.scaleMode, effect.scaleValue, look);
    }

    public void CopyFrom(PlayerTagItem source)
    {
        (playerKey, effectName, action) = (source.playerKey, source.effectName, source.action);
        (scaleMode, scaleValue, look) = (source.scaleMode, source.scaleValue, source.look);
    }

    public override void Reset()
    {
        base.Reset();
        if (sceneObject != null) PlayerEffects.ReleaseEffectObject(effectName, sceneObject);
        sceneObject = null;
        playerKey = effectName = "";
        scaleMode = 0;
        look = EffectLook.Default;
    }
}

/// <summary>Position of a node in one frame, and the effect event of that frame, if any.</summary>
public sealed class TransformSample : ITransformSample<PlayerTagItem>
{
    public Vector3 position;
    public Quaternion rotation = Quaternion.Identity;
    public PlayerTagItem? tag;

    public void Set(ulong time, Vector3 position, Quaternion rotation, PlayerTagItem? tag)
    {
        Clear();
        (this.position, this.rotation, this.tag) = (position, rotation, tag);
    }

    public void Clear()
    {
        tag?.Reset();
        tag = null;
    }
}

/// <summary>Recorded movement of a node: the ball, a player, or one of his bones.</summary>
public sealed class ReplayTrack(Node transform, int capacity)
{
    public Node Transform { get; set; } = transform;
    public readonly CircularBufferList<TransformSample, PlayerTagItem> samples = new(capacity);
    /// <summary>Effects that the replay currently displays on him.</summary>
    public readonly List<PlayerTagItem> activeTags = [];

    /// <summary>The player's model. His bones have tracks of their own.</summary>
    public SHumanoidInfo? Player { get; set; }
    public bool IsBall { get; init; }
    public string Key => Player == null ? "" : $"{Player.DataBaseID}{Player.TeamID}";

    /// <summary>Whether he was visible in the last recorded frame, and when the replay began.</summary>
    public bool activeAtRecord, wasActive;

    public int Count => samples.IsFull() ? samples.Count() : samples.WriteIndex();

    /// <summary>Positions only matter for the ball and the players; bones just rotate.</summary>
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
