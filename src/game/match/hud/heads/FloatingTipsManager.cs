using Simulation;

namespace Game;

public enum TipKind { None, HeadBar, HeadBarTips, PerfectTips, UISkillText, UITechText, UIMiniText, UIStrategy }

/// <summary>Pools of everything that can appear above players' heads, filled while the match loads.</summary>
public sealed class FloatingTipsManager
{
    static readonly (TipKind Kind, string Template, int Count)[] kinds =
    [
        (TipKind.HeadBar, "HeadBar_New", 15), (TipKind.HeadBarTips, "FatigueHub", 30), (TipKind.PerfectTips, "FatigueHub2", 3),
        (TipKind.UISkillText, "UI_SkillText", 3), (TipKind.UITechText, "UI_TalentText", 5),
        (TipKind.UIMiniText, "UI_TalentText2", 15), (TipKind.UIStrategy, "UI_TypeText", 2),
    ];
    internal static readonly Color gainColor = new(0.62f, 0.93f, 0.66f, 1);
    static readonly Color lossColor = new(1, 0.57f, 0.47f, 1);
    /// <summary>Texts of opponents are less prominent than those of the user's team.</summary>
    internal static readonly Color ownTextColor = Color.One, otherTextColor = new(0.87f, 0.9f, 0.93f, 0.92f);

    readonly Dictionary<TipKind, ObjectPool<AnimationTextItem>> pools = [];
    readonly List<AnimationTextItem> all = [];
    PooledList<HeadBarTextItem> texts = null!;
    Node? holder;

    /// <summary>Number of all items, including those in use.</summary>
    public int Count => all.Count;

    bool poolsReady => holder.Alive() != null;

    public void InitPools(MatchObjectPools match)
    {
        texts = match.headBarTexts;
        if (poolsReady) return;
        ObjectPoolManager pools = AppFacade.Instance.AddManager<ObjectPoolManager>("ObjectPoolManager");
        holder = new("Tips", pools.UIRootObject) { Active = false };
        foreach (var (kind, _, count) in kinds) FillPool(count, kind);
    }

    void FillPool(int count, TipKind kind)
    {
        if (!pools.TryGetValue(kind, out var pool)) pools[kind] = pool = new(null, Deactivate, () => Make(kind));
        // Taking more than are free makes the pool create new ones.
        AnimationTextItem[] tips = [.. Enumerable.Range(0, pool.countInactive + count).Select(_ => pool.Get())];
        foreach (AnimationTextItem tip in tips) pool.Release(tip);
    }

    void Deactivate(AnimationTextItem tip)
    {
        tip.Clear();
        tip.itemTransform.Move(holder);
    }

    /// <summary>Destroys all items, including those in use, so that nothing is left for the next match.</summary>
    public void ClearPools()
    {
        foreach (AnimationTextItem tip in all) tip.itemTransform.Destroy();
        holder?.Destroy();
        holder = null;
        all.Clear();
        pools.Clear();
    }

    AnimationTextItem Make(TipKind kind)
    {
        Node node = Assets.Make("ui://Match/" + Array.Find(kinds, entry => entry.Kind == kind).Template, holder)!;
        AnimationTextItem tip = kind switch
        {
            TipKind.HeadBar => new PlayerHeadBarWidgets(node) { itemText = node.Require<Text>("Name") },
            TipKind.HeadBarTips => new ValueTip(node),
            TipKind.UISkillText => new SkillTip(node) { itemText = node.Require<Text>("Name") },
            TipKind.UIStrategy => new TextTip(node) { itemText = node.Require<Text>("Bg/Name") },
            TipKind.PerfectTips => new AnimatedTip(node) { itemText = node.Require<Text>("Text") },
            _ => new AnimatedTip(node) { itemText = node.Require<Text>("Talent") },
        };
        all.Add(tip);
        return tip;
    }

    /// <summary>Takes a tip from its pool, the one that was released last. An empty pool grows by one.</summary>
    public AnimationTextItem GetTip(Node parent, TipKind kind)
    {
        if (pools[kind].countInactive == 0)
        {
            // Despite this text, the pool grows.
            MatchDebugLog.Log("No object available & cannot grow pool: {0}", kind);
            FillPool(1, kind);
        }
        AnimationTextItem tip = pools[kind].Get();
        tip.itemTransform.Move(parent);
        tip.itemTransform.Position = default;
        return tip;
    }

    public void ReturnTip(AnimationTextItem tip, TipKind kind)
    {
        // After the match the pools are gone.
        if (poolsReady) pools[kind].Release(tip);
    }

    public HeadBarTextItem NewText() => texts.Acquire();

    public void ShowTextTip(HeadBarTextItem item, Node parent)
    {
        item.tipKind = item.textType switch
        {
            HeadBarTextType.Perfect => TipKind.PerfectTips,
            HeadBarTextType.SkillText => TipKind.UISkillText,
            HeadBarTextType.TechText => TipKind.UITechText,
            HeadBarTextType.MiniText => TipKind.UIMiniText,
            HeadBarTextType.StrategyText => TipKind.UIStrategy,
            _ => TipKind.HeadBarTips,
        };
        var tip = (AnimatedTip)GetTip(parent, item.tipKind);
        item.tip = tip;
        if (tip is ValueTip value)
        {
            value.ShowValue(item.ownSide, item.value.ToString("+0;−0"), item.value < 0 ? lossColor : gainColor);
            return;
        }
        (tip.itemText!.Value, tip.itemText.Color) = (item.text, item.ownSide ? ownTextColor : otherTextColor);
        if (tip is TextTip strategy) strategy.powerText.Value = item.value.ToString();
        if (tip is SkillTip skill) skill.ShowIcon(MatchPanelView.GetSkillIcon(item.skillName));
        tip.Play();
    }

    /// <summary>Returns the text and its record to their pools.</summary>
    public void ReturnTextTip(HeadBarTextItem item)
    {
        if (item.tip != null) ReturnTip(item.tip, item.tipKind);
        item.Reset();
    }
}
