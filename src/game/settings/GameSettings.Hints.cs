namespace Game;

/// <summary>Hints that are shown only a few times, to beginners.</summary>
public enum HintKind { NextMan, Skill }

// Counters of hints and tutorials: how often each is still to be shown.
public sealed partial class GameSettings
{
    static int GetInitialCount(HintKind hint) => hint == HintKind.NextMan ? 5 : 3;

    public int GetHints(HintKind hint) => Settings.Get(prefix + "Hint" + hint, GetInitialCount(hint));
    public void UseHint(HintKind hint) => Set("Hint" + hint, Math.Max(0, GetHints(hint) - 1));

    /// <summary>Counters of the six tutorial pages and nine tips. Those never stored are 0: already seen.</summary>
    public void GetTutorialCounts(short[] pages, short[] tips)
    {
        for (int i = 0; i < tutorialKeys.Length; i++)
        {
            short count = (short)Math.Clamp(Get(tutorialKeys[i]), 0, 99);
            if (i < pages.Length) pages[i] = count;
            else tips[i - pages.Length] = count;
        }
    }
}
