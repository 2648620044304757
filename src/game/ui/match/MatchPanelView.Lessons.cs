using Simulation;

namespace Game;

// The coach speaks: why below, what to do with its key over the man.
public sealed partial class MatchPanelView : ILessonPanel
{
    static readonly char[] ends = ['.', '。', '!', '！', '?', '？'];

    /// <summary>Then only what the lesson is about stands over the pitch.</summary>
    bool IsLesson => launch.Lesson?.Enable == true || TutorialTimeline.Instance.Alive() != null;

    /// <summary>Its match is being played.</summary>
    internal bool IsReady { get; private set; }

    void ILessonPanel.Say(string text, ButtonFunction? key, int gesture)
    {
        int cut = key == null ? text.Length : text.TrimEnd(ends).LastIndexOfAny(ends) + 1;
        string reason = text[..cut].Trim();
        guideBtnType = gesture;
        guideKey = key is { } asked ? (keyGuide.TipFor(asked), text[cut..].Trim().TrimEnd(ends)) : null;
        if (reason == "") captions.Hide(caption);
        else Caption(CaptionRank.Lesson, float.MaxValue, LTLocalization.GetText("Trainer1"), reason, "", chalk.Colour, 25);
        // From the first scene on the score stands where it always does.
        ShowSmallBoard();
        teamLogo.ShowTeamLogo(false);
    }

    void ILessonPanel.RememberLesson()
    {
        foreach (TutorialPage page in (TutorialPage[])[TutorialPage.FirstTouch, TutorialPage.Shooting, TutorialPage.CoachMode])
            pageCount[(int)page] = 0;
    }

    void ILessonPanel.SayNothing()
    {
        guideKey = null;
        captions.Hide(caption);
    }
}
