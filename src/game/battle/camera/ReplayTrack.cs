using Simulation;

namespace Game;

/// <summary>One thing that happened to an effect on a player, to be shown again in a replay.</summary>
public sealed class PlayerTagItem : ResettableItem
{
    /// <summary>The player's database id, then his side.</summary>
    public string playerKey = "";
    public string effectName = "";
    public EffectAction action;
    /// <summary>0 as it is, 1 times the value, 2 as wide as a tenth of it.</summary>
    public int scaleMode, scaleValue;
    public EffectLook look = EffectLook.Usual;
    /// <summary>Made when a replay shows it.</summary>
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
        look = EffectLook.Usual;
    }
}

/// <summary>Where a node was in one picture, and the effect that began or ended there then.</summary>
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

/// <summary>The recorded way of one node: the ball, a player, or a bone of his.</summary>
public sealed class ReplayTrack(Node transform, int capacity)
{
    public Node Transform { get; set; } = transform;
    public readonly CircularBufferList<TransformSample, PlayerTagItem> samples = new(capacity);
    /// <summary>Effects that the replay shows on him now.</summary>
    public readonly List<PlayerTagItem> activeTags = [];

    /// <summary>A player's model; his bones follow in tracks of their own.</summary>
    public SHumanoidInfo? Player { get; set; }
    public bool IsBall { get; init; }
    public string Key => Player == null ? "" : $"{Player.DataBaseID}{Player.TeamID}";

    /// <summary>Whether he was on the pitch, and what he was when the replay began.</summary>
    public bool activeAtRecord, wasActive;

    public int Count => samples.IsFull() ? samples.Count() : samples.WriteIndex();

    /// <summary>Bones turn within their model, so only ball and players have a place.</summary>
    public void Record(ulong time, PlayerTagItem? tag) => samples.Add(time, Transform.Position, Transform.Rotation, tag);

    /// <summary>What began or ended on him in this picture.</summary>
    public void ShowEffects(int frame, Func<PlayerTagItem> lend, Color colour)
    {
        if (Player != null && samples.GetValue(frame).tag is { } tag) ReplayEffectEvent(Player, tag, lend, colour);
    }

    void ReplayEffectEvent(SHumanoidInfo player, PlayerTagItem tag, Func<PlayerTagItem> lend, Color colour)
    {
        if (tag.action == EffectAction.Add)
        {
            if (activeTags.Exists(one => one.effectName == tag.effectName)) return;
            PlayerTagItem fresh = lend();
            fresh.CopyFrom(tag);
            Node? place = tag.look.bodyPart == HumanoidNode.root ? null : player.GetEffectRoot(tag.look.bodyPart);
            fresh.sceneObject =
                PlayerEffects.CreateEffectObject(tag.effectName, place ?? player.ReplayEffectRoot, player, colour, tag.look);
            if (fresh.sceneObject != null) MatchEffectSpawner.ApplyScale(fresh.sceneObject, tag.scaleMode, tag.scaleValue);
            activeTags.Add(fresh);
        }
        else if (activeTags.Find(one => one.effectName == tag.effectName) is { } shown)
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
