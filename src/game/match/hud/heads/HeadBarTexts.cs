using Simulation;

namespace Game;

/// <summary>The floating texts above a player's head. One is shown at a time, the others wait for their turn.</summary>
sealed class HeadBarTexts(MatchPlayer player, MatchSimulation match, FloatingTipsManager tips)
{
    /// <summary>In ms of match time: how long skills and other texts are shown, the maximum time that a text waits for its turn,
    /// and the minimum time that a number is shown before the next one replaces it.</summary>
    const ulong skillStays = 1500, textStays = 1000, maxTextWait = 3000, minNumberTime = 200;

    /// <summary>Waiting texts by priority: praise, the player's actions, and changes of his stamina.</summary>
    readonly List<HeadBarTextItem>[] queues = [[], [], []];
    HeadBarTextItem? shown;

    public bool IsShown => shown != null;
    public bool HasAny => shown != null || NextQueue != null;

    List<HeadBarTextItem>? NextQueue => Array.Find(queues, queue => queue.Count > 0);

    /// <summary>Adds a change of the player's stamina.</summary>
    public void AddFloatingText(int value, HeadBarTextType type) => Add(type, "", value);
    /// <summary>Adds the name of a skill. `skillName`: the name of its icon.</summary>
    public void AddSkillText(string text, string skillName) => Add(HeadBarTextType.SkillText, text, skillName: skillName);
    /// <summary>Adds the name of a technique.</summary>
    public void AddTechText(string text) => Add(HeadBarTextType.TechText, text);
    /// <summary>Adds a short remark, such as that the player is too tired.</summary>
    public void AddMiniText(string text) => Add(HeadBarTextType.MiniText, text);
    /// <summary>Adds praise, which is shown first.</summary>
    public void AddPerfectText(string text) => Add(HeadBarTextType.Perfect, text);
    /// <summary>Adds a tactic routine that the player has completed, and its power.</summary>
    public void AddStrategyText(string text, int power) => Add(HeadBarTextType.StrategyText, text, power);

    void Add(HeadBarTextType type, string text, int value = 0, string skillName = "")
    {
        bool isNumber = type is > HeadBarTextType.None and < HeadBarTextType.Perfect;
        if (!GameSettings.Instance.CursorMode || isNumber && (value == 0 || !GameSettings.Instance.DamageNumShowMode)) return;
        HeadBarTextItem item = tips.NewText();
        (item.textType, item.text, item.value, item.skillName) = (type, text, value, skillName);
        (item.ownSide, item.queuedAt) = (player.GetTeamIndex() == match.GetUserSide(), match.GetMatchTimeMs());
        // Numbers are shown in order. Of the other texts, the newest comes first.
        if (isNumber) queues[2].Add(item);
        else queues[type == HeadBarTextType.Perfect ? 0 : 1].Insert(0, item);
    }

    /// <summary>Drops texts that had to wait for too long: nobody would know what they refer to.</summary>
    public void DropOldTexts()
    {
        ulong now = match.GetMatchTimeMs();
        foreach (List<HeadBarTextItem> queue in queues)
            for (int i = queue.Count - 1; i >= 0; i--)
            {
                if (now <= queue[i].queuedAt + maxTextWait) continue;
                queue[i].Reset();
                queue.RemoveAt(i);
            }
    }

    /// <summary>Ends a text that has been shown for long enough, and starts the next one. `isCovered`: something more important
    /// is shown in the same place.</summary>
    public void FlushTexts(Node parent, bool isCovered)
    {
        ulong now = match.GetMatchTimeMs();
        SkillButtonTrigger? skill = player.GetKeySkill();
        if (shown != null)
        {
            bool isActive = shown.textType == HeadBarTextType.SkillText && skill?.IsActive() == true;
            if (shown.tip is SkillTip skillTip) skillTip.ShowTime(isActive ? skill!.GetActiveProgress() : 0);
            bool makesWay = NextQueue != null && shown.textType < HeadBarTextType.Perfect
                && now + textStays >= shown.showUntil + minNumberTime;
            if (isCovered || now >= shown.showUntil && !isActive || makesWay) EndText();
        }
        if (shown != null || isCovered || NextQueue is not { } next) return;
        shown = next[0];
        next.RemoveAt(0);
        shown.showUntil = now + (shown.textType == HeadBarTextType.SkillText ? skillStays : textStays);
        tips.ShowTextTip(shown, parent);
        if (shown.tip is not SkillTip newTip) return;
        newTip.ShowTime(skill?.GetActiveProgress() ?? 0);
        newTip.Colour = PlayerKit.ToColor(player.Skills.GetSkillColour());
    }

    /// <summary>Moves the shown text to this height, in design pixels.</summary>
    public void Place(float y)
    {
        if (shown?.tip is { } tip) tip.itemTransform.Position = new(0, -y, 0);
    }

    public void EndText()
    {
        if (shown != null) tips.ReturnTextTip(shown);
        shown = null;
    }

    public void Clear()
    {
        foreach (List<HeadBarTextItem> queue in queues)
        {
            foreach (HeadBarTextItem item in queue) item.Reset();
            queue.Clear();
        }
        EndText();
    }
}
