namespace Game;

/// <summary>Hints for beginners: which key selects the next player, and how to use a skill.</summary>
public enum HintKind { NextMan, Skill }

// How often each hint, tutorial page and tip is still to be shown.
public sealed partial class GameSettings
{
    /// <summary>Keys of the counters in the settings file, for scripts that keep counters of their own.</summary>
    public const string Holdbox_BgMusic = prefix + "BackSound", Holdbox_TouchPage = prefix + "TouchPage",
        Holdbox_ShootPage = prefix + "ShootPage", Holdbox_Reserved = prefix + "Reserved",
        Holdbox_FatiguePage = prefix + "FatiguePage", Holdbox_CoachPage = prefix + "CoachPage",
        Holdbox_RoutinePage = prefix + "RoutinePage", Holdbox_DirTip = prefix + "DirTip", Holdbox_DefTip = prefix + "DefTip",
        Holdbox_ShootTip = prefix + "ShootTip", Holdbox_SprintTip = prefix + "SprintTip", Holdbox_Crossing = prefix + "Crossing",
        Holdbox_CoachModeEnableTip = prefix + "CoachModeEnableTip", Holdbox_CoachModePassTip = prefix + "CoachModePassTip",
        Holdbox_CoachModeShootTip = prefix + "CoachModeShootTip", Holdbox_CoachModeDisableTip = prefix + "CoachModeDisableTip";

    /// <summary>The same keys without prefix: six tutorial pages, then nine tips.</summary>
    static readonly string[] tutorialKeys =
    [
        "TouchPage", "ShootPage", "Reserved", "FatiguePage", "CoachPage", "RoutinePage", "DirTip", "DefTip", "ShootTip",
        "SprintTip", "CoachModeEnableTip", "CoachModePassTip", "CoachModeShootTip", "CoachModeDisableTip", "Crossing",
    ];

    /// <summary>Returns how often a hint is still to be shown.</summary>
    public int GetRemainingHints(HintKind hint) => Settings.Get(prefix + "Hint" + hint, hint == HintKind.NextMan ? 5 : 3);
    /// <summary>Counts a hint as shown once more.</summary>
    public void UseHint(HintKind hint) => Set("Hint" + hint, Math.Max(0, GetRemainingHints(hint) - 1));

    /// <summary>Reads how often each of the six tutorial pages and nine tips is still to be shown. 0 if never stored.</summary>
    public void GetTutorialCounts(short[] pages, short[] tips)
    {
        for (int i = 0; i < tutorialKeys.Length; i++)
        {
            short count = (short)Math.Clamp(Get(tutorialKeys[i]), 0, 99);
            if (i < pages.Length) pages[i] = count;
            else tips[i - pages.Length] = count;
        }
    }

    /// <summary>Stores how often each of the six tutorial pages and then nine tips is still to be shown.</summary>
    public void SetTutorialCounts(short[] counts)
    {
        for (int i = 0; i < tutorialKeys.Length; i++) Set(tutorialKeys[i], (int)counts[i]);
    }
}
