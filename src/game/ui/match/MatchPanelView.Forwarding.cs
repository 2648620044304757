using System.Xml;
using Simulation;

namespace Game;

// The panel as lessons, stories and tools know it. Each member forwards to the part that does the work.
public sealed partial class MatchPanelView : ILessonPanel
{
    public bool IsMenuOpen => Menu.IsMenuOpen;
    public void Pause() => Menu.Pause();
    /// <summary>The index of the player whom the user controls, or 0.</summary>
    public int GetMyContrlPlayerID() =>
        Match is { } match && match.GetUserSide() >= 0 ? match.GetUserPlayer().GetPlayerIndex() : 0;
    public void PutMatchTime() => Board.PutSocreBoardTime();
    internal static string FormatMatchTime(ulong time, int speed) => ScoreBoard.FormatMatchTime(time, speed);
    public void ShowRolePlayFail(bool show) => Tasks.ShowRolePlayFail(show);

    /// <summary>The tip above the controlled player's head: a lesson's request, a hint, or a skill that the user has not tried
    /// yet.</summary>
    internal GuideTip? GetTip() => Tutorial.GetTip();
    public bool FatiguePage() => Tutorial.FatiguePage();
    public bool CoachPage() => Tutorial.CoachPage();

    /// <summary>Shows joystick and buttons, as if the screen had been touched.</summary>
    public void ShowTouchLayer() => TouchControls.Layer?.Show();
    /// <summary>The buttons to show, one bit each. -1: all; 0: none.</summary>
    public void ShowCtrlBtn(int btnMask, bool showSkill = false) => TouchControls.Layer?.ShowCtrlBtn(btnMask);

    /// <summary>The address of a skill's icon, or of the default icon if it has none.</summary>
    public static string GetSkillIcon(string name) =>
        "ui://Skills/" + (Assets.Has<Texture>("ui/Skills/" + name) ? name : "skill_0001");

    /// <summary>The same for a row of the table of skills or techniques.</summary>
    internal static string GetSkillIcon(Config.Table tables, int id, bool isTechnique) => GetSkillIcon(
        (isTechnique ? tables.GetPlayerTechListByID(id)?.ShowUI : tables.GetPlayerSkillListByID(id)?.ShowUI) ?? "");

    // Lessons and stories

    internal Vector3? GuideTarget => Lesson.GuideTarget;

    /// <summary>Receives the user's choice, 0 or 1. `OnChoiceTeam`: the choice between two clubs.</summary>
    public Action<int>? OnChoice { get => Lesson.OnChoice; set => Lesson.OnChoice = value; }
    public Action<int>? OnChoiceTeam { get => Lesson.OnChoiceTeam; set => Lesson.OnChoiceTeam = value; }
    public Action? CompleteTraining { get => Lesson.CompleteTraining; set => Lesson.CompleteTraining = value; }
    public Action? SkipRecord { get => Lesson.SkipRecord; set => Lesson.SkipRecord = value; }
    public Action? OnClickTrainingReward { get => Lesson.OnClickTrainingReward; set => Lesson.OnClickTrainingReward = value; }

    void ILessonPanel.Say(string text, ButtonFunction? key, int gesture) => Lesson.Say(text, key, gesture);
    void ILessonPanel.ClearSentence() => Lesson.ClearSentence();
    void ILessonPanel.RememberLesson() => Tutorial.RememberLesson();

    public void ShowGuideInfo(int btnType, int buttonIndex, float direction) =>
        Lesson.ShowGuideInfo(btnType, buttonIndex, direction);
    public void HideGuideInfo() => Lesson.HideGuideInfo();
    public void ShowGuideJoystick() => Lesson.ShowGuideJoystick();
    public void HideGuideJoystick() => Lesson.HideGuideJoystick();
    public void SetHighLightBtn(int buttonIndex) => Lesson.SetHighLightBtn(buttonIndex);
    public void ShowPlayerInfo(int id) => Lesson.ShowPlayerInfo(id);
    public void HidePlayerInfo() => Lesson.HidePlayerInfo();
    public static int GetGuideIndex(int buttonIndex) => LessonPages.GetGuideIndex(buttonIndex);
    public void ShowTargetArrow(float x, float y, float z) => Lesson.ShowTargetArrow(x, y, z);
    public void HideTargetArrow() => Lesson.HideTargetArrow();
    public float ShowGuideDialog(int id, float interval) => Lesson.ShowGuideDialog(id, interval);
    public void HideGuideDialog() => Lesson.HideGuideDialog();
    public void ShowGuideTips(string text) => Lesson.ShowGuideTips(text);
    public void HideGuideTips() => Lesson.HideGuideTips();
    public void ShowTips(string tip1, string tip2, string tip3, int buttonIndex) =>
        Lesson.ShowTips(tip1, tip2, tip3, buttonIndex);
    public void HideTips() => Lesson.HideTips();
    public void ShowGuideCD(int seconds, string text) => Lesson.ShowGuideCD(seconds, text);
    public void ActivateCanvasMask() => Wipe.Sweep(false);
    public void ShowUIBg() => Lesson.ShowUIBg();
    public void HideUIBg() => Lesson.HideUIBg();
    public void InitGuideChoice(XmlNodeList choices) => Lesson.InitGuideChoice(choices);
    public void ShowGuideChoice(int choiceMask, int lastFinishIndex) => Lesson.ShowGuideChoice(choiceMask, lastFinishIndex);
    public void HideGuideChoice() => Lesson.HideGuideChoice();
    public void ShowTeamChoice() => Lesson.ShowTeamChoice();
    public void ShowSkip() => Lesson.ShowSkip();
    public void ShowExit(Action onExit) => Lesson.ShowExit(onExit);
    public void HideSkip() => Lesson.HideSkip();
    public void UpdateGuideFinish(string title, string score, string reward) => Lesson.UpdateGuideFinish(title, score, reward);
    public void ShowGuideFinish(bool success, string performance) => Lesson.ShowGuideFinish(success, performance);
    public void HideGuideFinish() => Lesson.HideGuideFinish();
    public void DeactiveGuideUI() => Lesson.DeactiveGuideUI();
}
