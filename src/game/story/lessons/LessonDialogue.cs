namespace Game;

/// <summary>Lines of the coach, shown one after another while the match is stopped.</summary>
sealed class LessonDialogue(Config.Table tables, ILessonPanel panel)
{
    int dialogID;
    float shownFor, minTime;

    /// <summary>Shows a line. `line`: row of the table `FirstMatchGuide`.</summary>
    public void Show(int line)
    {
        dialogID = line;
        shownFor = 0;
        minTime = panel.ShowGuideDialog(line, LessonRules.MinReadingTime);
    }

    /// <summary>Continues with the next line when the user confirms. Returns true after the last one.</summary>
    public bool IsOver(float delta, bool isConfirmed)
    {
        if (!panel.IsDialogHidden) shownFor += delta;
        // A missing line takes no time.
        if (minTime > 0 && (shownFor < minTime || !isConfirmed)) return false;
        if (tables.GetFirstMatchGuideByID(dialogID) is { Continue: true })
        {
            Show(dialogID + 1);
            return false;
        }
        panel.HideGuideDialog();
        return true;
    }
}
