using Simulation;

namespace Game;

public enum TipKind { None, HeadBar, HeadBarTips, PerfectTips, UISkillText, UITechText, UIMiniText, UIStrategy }

/// <summary>One floating text: it waits, stands over his head, and is free again. Times are ms of the match.</summary>
public sealed class HeadBarTextItem : ResettableItem
{
    public int value;
    public string text = "";
    public ulong queuedAt;
    public ulong showUntil;
    public HeadBarTextType textType;
    public TipKind tipKind;
    /// <summary>The name of its skill's picture.</summary>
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
