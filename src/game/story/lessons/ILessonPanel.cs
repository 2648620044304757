using System.Xml;
using Simulation;

namespace Game;

/// <summary>Displays a lesson over the match, and reports clicks.</summary>
interface ILessonPanel
{
    /// <summary>Shows what the coach says. `key`: the button that the user has to press; the last sentence of the text is then
    /// shown above the player, together with this key. Up stands for the stick. `gesture`: 0 tap, 1 and 2 hold.</summary>
    void Say(string text, ButtonFunction? key, int gesture = 0);
    /// <summary>Asks the user to press a button or to push the stick. `btnType`: 0 tap, 1 and 2 hold. `buttonIndex`: slot of the
    /// button on the screen, -1 for none. `direction`: where to push the stick, in quarter turns from the right; negative:
    /// nowhere.</summary>
    void ShowGuideInfo(int btnType, int buttonIndex, float direction) { }
    /// <summary>Removes the coach's text, and the request to press a key or to push the stick.</summary>
    void ClearSentence();
    void ShowTargetArrow(float x, float y, float z);
    void HideTargetArrow();
    float ShowGuideDialog(int id, float interval);
    void HideGuideDialog();
    /// <summary>Whether the dialogue is still waiting for another caption to disappear, such as that of a goal.</summary>
    bool IsDialogHidden => false;
    /// <summary>Moves the camera to a player and introduces him.</summary>
    void ShowPlayerInfo(int id);
    void HidePlayerInfo();
    void ShowTips(string tip1, string tip2, string tip3, int buttonIndex);
    void HideTips();
    void ShowGuideCD(int seconds, string text);
    /// <summary>Shows the button that ends this scene.</summary>
    void ShowSkip();
    void HideSkip();
    /// <summary>Shows which keys are needed, and a button that leaves the lesson, to users who have only clicked so
    /// far.</summary>
    void ShowExit(Action exit) { }
    void HideExit() { }
    void ShowTeamChoice();
    void InitGuideChoice(XmlNodeList choices);
    void ShowGuideChoice(int choiceMask, int lastFinishIndex);
    void HideGuideChoice();
    void UpdateGuideFinish(string title, string score, string reward);
    void ShowGuideFinish(bool success, string performance);
    void ShowCtrlBtn(int btnMask, bool showSkill = false);
    /// <summary>Covers the screen for a moment, while the players are repositioned.</summary>
    void ActivateCanvasMask();
    void DeactiveGuideUI();
    /// <summary>Cancels the tutorial pages that would only repeat what the lesson has taught. Call when the user has completed
    /// it.</summary>
    void SkipRepeatedPages();
    Action<int>? OnChoice { get; set; }
    Action<int>? OnChoiceTeam { get; set; }
    Action? CompleteTraining { get; set; }
    Action? SkipRecord { get; set; }
    Action? OnClickTrainingReward { get; set; }
}

/// <summary>The user's current input, also available while the match is stopped and fetches none.</summary>
public interface IUserInput : IMatchInput
{
    int Buttons { get; }
    bool IsSteering { get; }
    /// <summary>The last swipe, until the match has fetched it.</summary>
    SwipeDirection Swipe { get; }
    /// <summary>Whether Enter, the equivalent button or the mouse button was pressed, which continues a dialogue.</summary>
    bool IsConfirming { get; }
    /// <summary>Whether the mouse button was pressed on the pitch.</summary>
    bool IsClicking { get; }
}
