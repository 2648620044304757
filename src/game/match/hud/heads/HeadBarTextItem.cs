using Simulation;

namespace Game;

/// <summary>A floating text above a player's head: it is queued, shown, and then free for reuse. Times are in ms of match
/// time.</summary>
public sealed class HeadBarTextItem : ResettableItem
{
    public int value;
    public string text = "";
    public ulong queuedAt;
    public ulong showUntil;
    public HeadBarTextType textType;
    public TipKind tipKind;
    /// <summary>The name of the skill's icon.</summary>
    public string skillName = "";
    public AnimationTextItem? tip;
    public bool ownSide;

    public override void Reset()
    {
        value = 0;
        text = "";
        queuedAt = showUntil = 0;
        textType = HeadBarTextType.None;
        tipKind = TipKind.None;
        skillName = "";
        tip = null;
        base.Reset();
    }
}
