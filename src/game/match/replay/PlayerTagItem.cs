using Simulation;

namespace Game;

/// <summary>An event of an effect on a player, recorded for replays.</summary>
public sealed class PlayerTagItem : ResettableItem
{
    /// <summary>The player's database ID, followed by the index of his team.</summary>
    public string playerKey = "";
    public string effectName = "";
    public EffectAction action;
    /// <summary>How the effect is scaled. Mode 0: not at all; 1: size multiplied by `scaleValue`; 2: horizontal scale set to
    /// `scaleValue` / 10.</summary>
    public int scaleMode, scaleValue;
    public EffectLook look = EffectLook.Default;
    /// <summary>The displayed effect. `null` until a replay creates it.</summary>
    public Node? sceneObject;

    public void Fill(TimedEffectRecord effect, EffectLook look, EffectAction action)
    {
        (playerKey, effectName, this.action) = (effect.playerKey, effect.effectName, action);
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
