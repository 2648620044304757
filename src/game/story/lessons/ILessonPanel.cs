using System.Xml;
using Simulation;

namespace Game;

/// <summary>What a lesson shows over the match, and what is clicked there.</summary>
interface ILessonPanel
{
    /// <summary>A sentence of the coach. With a key (Up is the stick) its last words are the order, and stand with the key over
    /// the man. `gesture`: 0 tap, 1 and 2 hold.</summary>
    void Say(string text, ButtonFunction? key, int gesture = 0);
    /// <summary>Where to push the stick, in quarters of a turn from the right; below 0 nowhere. `btnType`: as `gesture`;
    /// `buttonIndex`: its place on the screen, -1 none.</summary>
    void ShowGuideInfo(int btnType, int buttonIndex, float direction) { }
    /// <summary>Sentence, key and ring go.</summary>
    void SayNothing();
    void ShowTargetArrow(float x, float y, float z);
    void HideTargetArrow();
    float ShowGuideDialog(int id, float interval);
    void HideGuideDialog();
    /// <summary>The picture goes to one man and says who he is.</summary>
    void ShowPlayerInfo(int id);
    void HidePlayerInfo();
    void ShowTips(string tip1, string tip2, string tip3, int buttonIndex);
    void HideTips();
    void ShowGuideCD(int seconds, string text);
    /// <summary>Ends this scene.</summary>
    void ShowSkip();
    void HideSkip();
    /// <summary>He has only clicked: which keys are asked for, and a way out of the lesson that can be clicked.</summary>
    void ShowWayOut(Action leaves) { }
    void ShowTeamChoice();
    void InitGuideChoice(XmlNodeList choices);
    void ShowGuideChoice(int choiceMask, int lastFinishIndex);
    void HideGuideChoice();
    void UpdateGuideFinish(string title, string score, string reward);
    void ShowGuideFinish(bool success, string performance);
    void ShowCtrlBtn(int btnMask, bool showSkill = false);
    /// <summary>The picture is covered for a moment, while everybody is put somewhere else.</summary>
    void ActivateCanvasMask();
    void DeactiveGuideUI();
    /// <summary>He has done all that the lesson asked for: no page tells him the same again.</summary>
    void RememberLesson();
    Action<int>? OnChoice { get; set; }
    Action<int>? OnChoiceTeam { get; set; }
    Action? CompleteTraining { get; set; }
    Action? SkipRecord { get; set; }
    Action? OnClickTrainingReward { get; set; }
}

/// <summary>What the person holds at this moment, also while the match stands and asks for nothing.</summary>
public interface IHands : IMatchInput
{
    int Buttons { get; }
    bool IsSteering { get; }
    /// <summary>The last stroke, until the match has heard of it.</summary>
    SwipeDirection Swipe { get; }
    /// <summary>Enter, the button that means the same, or the mouse went down: it leads on where somebody speaks.</summary>
    bool IsConfirming { get; }
    /// <summary>The mouse went down on the pitch.</summary>
    bool IsClicking { get; }
}
