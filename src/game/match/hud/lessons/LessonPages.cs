using System.Xml;
using Simulation;

namespace Game;

/// <summary>Displays a lesson or story over the match: the speaker, the requested key, where to run, choices and the result.
/// The user's answers are returned through callbacks.</summary>
public sealed class LessonPages : MatchPart, ILessonPanel
{
    /// <summary>The button and its label for each `ControlButtonSlot`; the last one is the skill's.</summary>
    static readonly (ButtonFunction Button, string Text)[] slots =
    [
        (ButtonFunction.e_ButtonFunction_Sprint, "Speed"), (ButtonFunction.e_ButtonFunction_ShortPass, "Pass"),
        (ButtonFunction.e_ButtonFunction_Shot, "Shoot"), (ButtonFunction.e_ButtonFunction_LongPass, "Through"),
        (ButtonFunction.e_ButtonFunction_Pressure, "Defense"), (ButtonFunction.e_ButtonFunction_Switch, "Switch"),
        (ButtonFunction.e_ButtonFunction_Sliding, "Slide"), (ButtonFunction.e_ButtonFunction_Sprint, "Speed"),
        (ButtonFunction.e_ButtonFunction_Skill, "Skill"),
    ];
    static readonly char[] sentenceEnds = ['.', '。', '!', '！', '?', '？'];

    /// <summary>Widgets of the lesson. Created on first use.</summary>
    LessonCanvas? guide;
    readonly TargetMarker target = new();
    /// <summary>The direction to push the stick in, in degrees from north.</summary>
    float? stickAngle;
    /// <summary>The number shown by the countdown. 0: there is none.</summary>
    int countdown;
    /// <summary>Seconds left of the countdown.</summary>
    float countdownTime;
    /// <summary>The action of the button at the bottom, which skips a scene or the whole lesson.</summary>
    Action? skipAction;

    LessonCanvas Guide => guide ??= new(MakePreloadedFullScreen(SceneBattleResManager.Canvas_GuideName, Front));

    Node? front;

    /// <summary>A canvas in front of the panel for widgets that can be selected. Keys can't select the panel's own
    /// widgets.</summary>
    Node Front
    {
        get
        {
            if (hud.UIPanel == null) return hud.Node;
            if (front.Alive() is { } there) return there;
            front = new("front", Node.Parent);
            front.Add<Canvas>().Sorting = MatchPanelView.SortingOrder;
            return front;
        }
    }

    protected override void OnDestroy() => front?.Destroy();

    /// <summary>The button that the lesson asks for. `e_ButtonFunction_Up` stands for the joystick.</summary>
    internal ButtonFunction? highLightBtn { get; private set; }
    /// <summary>The requested key and what it does, to be shown above the player.</summary>
    internal GuideTip? RequestedKey { get; private set; }
    /// <summary>How to press the requested key. 0: tap; 1 and 2: hold.</summary>
    internal int Gesture { get; private set; }
    /// <summary>The position to run to.</summary>
    internal Vector3? GuideTarget => target.Position;

    /// <summary>Receives the index of the exercise that the user has chosen.</summary>
    public Action<int>? OnChoice { get; set; }
    /// <summary>Receives the index of the chosen club.</summary>
    public Action<int>? OnChoiceTeam { get; set; }
    public Action? CompleteTraining { get; set; }
    /// <summary>Skips the current scene. `null`: the match has no scenes.</summary>
    public Action? SkipRecord { get; set; }
    public Action? OnClickTrainingReward { get; set; }

    internal override void UpdateWidgets(bool live)
    {
        UpdateDirectionArrow();
        if (target.Position != null) target.UpdateArrow(Guide.TargetArrow, main.Size);
        CountDown();
    }

    internal override void End()
    {
        base.End();
        HideSkip();
    }

    /// <summary>Removes everything that belongs to a lesson.</summary>
    public void DeactiveGuideUI()
    {
        countdown = 0;
        target.Hide();
        HideGuideInfo();
        hud.Grass.playerHubMgr?.ShowTargetRing(null, false, style.Colour);
        guide?.Root.Node.Destroy();
        guide = null;
        HideGuideDialog();
    }

    /// <summary>Shows the lesson, or hides it while a menu is open.</summary>
    internal void ActiveGuideUI(bool visible) => guide?.Root.Visible = visible;

    public void ShowCtrlBtn(int btnMask, bool showSkill = false) => hud.TouchControls.Layer?.ShowCtrlBtn(btnMask);
    /// <summary>Sweeps a band across the screen, as at a cut.</summary>
    public void ActivateCanvasMask() => hud.Wipe.Sweep(false);
    public void SkipRepeatedPages() => hud.Tutorial.SkipRepeatedPages();

    // The requested key

    public void Say(string text, ButtonFunction? key, int gesture = 0)
    {
        int cut = key == null ? text.Length : text.TrimEnd(sentenceEnds).LastIndexOfAny(sentenceEnds) + 1;
        string reason = text[..cut].Trim();
        Gesture = gesture;
        if (key is { } button) RequestKey(button, text[cut..].Trim().TrimEnd(sentenceEnds));
        else ClearRequest();
        if (reason == "") HideGuideDialog();
        else
            hud.Captions.ShowText(CaptionRank.Lesson, float.MaxValue, LTLocalization.GetText("Trainer1"), reason, "",
                style.Colour, 25);
        // From the first scene on, the score is shown in its usual place.
        hud.Board.ShowSmallBoard();
        hud.Grass.ShowTeamLogo(false);
    }

    public void ClearSentence()
    {
        HideGuideInfo();
        HideGuideDialog();
    }

    /// <summary>Shows the requested key above the player's head. `buttonIndex`: a `ControlButtonSlot`, or -1 for none.
    /// `direction`: where to push the stick, in quarter turns from the right, or below 0 for nowhere.</summary>
    public void ShowGuideInfo(int btnType, int buttonIndex, float direction)
    {
        Gesture = btnType;
        if ((uint)buttonIndex < slots.Length) SetHighLightBtn(buttonIndex);
        else if (direction >= 0) RequestKey(ButtonFunction.e_ButtonFunction_Up, LTLocalization.GetText("Move"));
        else ClearRequest();
        if (direction >= 0) ShowGuideJoystick(direction);
        else HideGuideJoystick();
    }

    public void HideGuideInfo()
    {
        ClearRequest();
        HideGuideJoystick();
    }

    /// <summary>Asks for the button in this `ControlButtonSlot`, and highlights it on a touchscreen.</summary>
    void SetHighLightBtn(int buttonIndex) =>
        RequestKey(slots[buttonIndex].Button, LTLocalization.GetText(slots[buttonIndex].Text));

    /// <summary>Points an arrow around the player in the direction to push the stick in.</summary>
    void ShowGuideJoystick(float quarterTurns) => stickAngle = 90 - 90 * quarterTurns;

    void HideGuideJoystick() => stickAngle = null;

    void RequestKey(ButtonFunction button, string label)
    {
        if (highLightBtn != button) ShowKickArea(button);
        string key = keyGuide.TipFor(button);
        // Sprinting needs a direction, too.
        if (button == ButtonFunction.e_ButtonFunction_Sprint && key != "")
            key = $"{keyGuide.TipFor(ButtonFunction.e_ButtonFunction_Up)} + {key}";
        (highLightBtn, RequestedKey) = (button, new(key, label, GuideTip.ColourOf(button)));
    }

    void ClearRequest()
    {
        if (highLightBtn != null) hud.Grass.SkillAreas?.Hide();
        (highLightBtn, RequestedKey) = (null, null);
    }

    /// <summary>Lights up the area from which the requested kick makes sense: the wings for crosses, in front of the goal for
    /// shots.</summary>
    void ShowKickArea(ButtonFunction button)
    {
        if (hud.Grass.SkillAreas is not { } areas) return;
        areas.Hide();
        int[]? zone = button switch
        {
            ButtonFunction.e_ButtonFunction_HighPass => [34, 21, 52, 33],
            ButtonFunction.e_ButtonFunction_Shot => SkillAreaTips.ShootingRange,
            _ => null,
        };
        if (zone != null) areas.ShowStaticArea(zone, match.GetUserPlayer(), true);
    }

    /// <summary>Returns the index of the screen position at which hints for a button are shown.</summary>
    public static int GetGuideIndex(int buttonIndex) => buttonIndex switch { 0 => 3, 1 or 5 => 0, 3 or 4 => 1, _ => 2 };

    // Where to run

    public void ShowTargetArrow(float x, float y, float z)
    {
        target.Show(new(x, 0, z), style);
        Guide.TargetArrow.Color = style.Colour;
    }

    public void HideTargetArrow()
    {
        target.Hide();
        guide?.TargetArrow.Visible = false;
    }

    /// <summary>Points an arrow around the player to his target, or else in the direction to push the stick in.</summary>
    void UpdateDirectionArrow()
    {
        if (hud.Grass.playerHubMgr is not { } ring) return;
        const float minDistance = 3;
        float? angle = stickAngle;
        if (RequestedKey != null && target.Position is { } to && launch.Scene!.Find(match.GetUserPlayer()) is { } view)
        {
            Vector3 direction = to - view.GroundPosition;
            if (direction.Length() > minDistance) angle = MathF.Atan2(direction.X, direction.Z) * 180 / MathF.PI;
        }
        ring.ShowTargetRing(angle, angle == null && highLightBtn == ButtonFunction.e_ButtonFunction_Up, style.Colour);
    }

    // Dialogues and tips

    /// <summary>Shows a player from close up, with his name and position.</summary>
    public void ShowPlayerInfo(int id)
    {
        if (match.FindPlayerById(id) is not { } player) return;
        launch.Scene?.Director?.Introduce(player);
        hud.Captions.ShowText(CaptionRank.Lesson, float.MaxValue,
            LTLocalization.GetText("Role" + GameDefines.GetRoleNameFromRole(player.GetFormationEntry().role)),
            Util.RemoveNumber(player.GetLastName()), "", looks[player.GetTeamIndex()].Color);
    }

    public void HidePlayerInfo()
    {
        ClearRequest();
        launch.Scene?.Director?.Introduce(null);
        HideGuideDialog();
    }

    /// <summary>Shows a line of dialogue. Returns the seconds after which the lesson may continue. Missing lines are
    /// skipped.</summary>
    public float ShowGuideDialog(int id, float interval)
    {
        if (match.Tables.GetFirstMatchGuideByID(id) is not { } row)
        {
            Log.Error($"FirstMatchGuide 表不包含id = {id}"); // no row with this id
            return 0;
        }
        // The match waits until the user presses the key, or clicks.
        hud.Captions.ShowText(CaptionRank.Lesson, float.MaxValue, LTLocalization.GetText(row.Name),
            LTLocalization.GetText(row.Text), "", style.Colour, 25, speaker: row.Image, perk: row.Perk,
            key: GetKeyName("Enter", "A"));
        // Seconds until the speaker's symbol has appeared.
        const float perkDelay = 0.5f;
        return row.Perk > 0 ? Math.Max(interval, perkDelay) : interval;
    }

    public void HideGuideDialog() => hud.Captions.Hide(CaptionRank.Lesson);
    public bool IsDialogHidden => hud.Captions.ShownRank is not (null or CaptionRank.Lesson);

    /// <summary>Returns the label of the key that continues, for the input device in use. Everything can also be
    /// clicked.</summary>
    static string GetKeyName(string key, string pad) =>
        Input.UsesPad ? pad : Input.UsesMouse ? LTLocalization.GetText("KeyClick") : key;

    /// <summary>Shows a sentence on its own, above the centre of the screen.</summary>
    public void ShowGuideTips(string text)
    {
        Guide.Tips.Node.Require<Text>("Text").Value = text;
        Guide.Tips.Visible = text != "";
    }

    void HideGuideTips() => guide?.Tips.Visible = false;

    /// <summary>Shows a sentence and a key. `tip1`: the topic; `tip2`: what the stick does; `tip3`: what the button
    /// does.</summary>
    public void ShowTips(string tip1, string tip2, string tip3, int buttonIndex)
    {
        bool both = tip2 != "" && tip3 != "" && (uint)buttonIndex < slots.Length;
        // There is only room for one key above the player, so the hint about the stick goes below the sentence.
        ShowGuideTips(both ? $"{tip1}\n{keyGuide.TipFor(ButtonFunction.e_ButtonFunction_Up)}  {tip2}" : tip1);
        if (tip3 != "" && (uint)buttonIndex < slots.Length) RequestKey(slots[buttonIndex].Button, tip3);
        else if (tip2 != "") RequestKey(ButtonFunction.e_ButtonFunction_Up, tip2);
    }

    public void HideTips()
    {
        HideGuideTips();
        ClearRequest();
    }

    /// <summary>Starts a countdown, after which the match continues.</summary>
    public void ShowGuideCD(int seconds, string text)
    {
        (countdown, countdownTime) = (seconds, seconds);
        if (text != "") ShowTips(text, "", "", 0);
        UpdateCountdownText();
    }

    void UpdateCountdownText()
    {
        Widget widget = Guide.Countdown;
        widget.Node.Require<Text>("Text").Value = countdown.ToString();
        widget.Visible = countdown > 0;
        if (widget.Visible) widget.Node.Play("in");
    }

    /// <summary>Advances the countdown. It stops during a pause, because the panel is not updated then.</summary>
    void CountDown()
    {
        if (countdown <= 0) return;
        countdownTime -= App.Delta;
        int left = (int)MathF.Ceiling(countdownTime);
        if (left == countdown) return;
        countdown = left;
        UpdateCountdownText();
        if (countdown > 0) return;
        HideTips();
        launch.ProcessNum = 3;
    }

    // Choices and results, in front of the darkened match

    void ShowUIBg()
    {
        Guide.Background.Visible = true;
        hud.IgnoreKeysBriefly();
    }

    void HideUIBg() => guide?.Background.Visible = false;

    public void InitGuideChoice(XmlNodeList choices) => Guide.Choice.Fill(LTLocalization.GetText("TrainT"),
        choices.OfType<XmlElement>().Select(choice => (choice.GetAttribute("Title"), choice.ChildNodes.OfType<XmlElement>())),
        match.Tables);

    public void ShowGuideChoice(int choiceMask, int lastFinishIndex)
    {
        ShowUIBg();
        Guide.Choice.Show(choiceMask, lastFinishIndex,
            choice => { if (!hud.IgnoresKeys) OnChoice?.Invoke(choice); },
            () => { if (!hud.IgnoresKeys) CompleteTraining?.Invoke(); });
    }

    public void HideGuideChoice()
    {
        guide?.Choice.Hide();
        HideUIBg();
    }

    /// <summary>Lets the user choose one of the two clubs.</summary>
    public void ShowTeamChoice()
    {
        ShowUIBg();
        Guide.Choice.Fill(LTLocalization.GetText("WhichClub"),
            looks.Select(look => (look.Name, Enumerable.Empty<XmlElement>())), match.Tables);
        Guide.Choice.Show(0, -1, team =>
        {
            if (hud.IgnoresKeys) return;
            HideGuideChoice();
            OnChoiceTeam?.Invoke(team);
        });
    }

    public void UpdateGuideFinish(string title, string score, string reward)
    {
        Node panel = Guide.Finish.Node;
        panel.Require<Text>("Name").Value = title;
        panel.Require<Text>("Num").Value = score;
        panel.Require<Text>("Text").Value = reward;
    }

    public void ShowGuideFinish(bool success, string performance)
    {
        ShowUIBg();
        Widget panel = Guide.Finish;
        panel.Node.Require<Text>("Rank").Value = performance != ""
            ? performance : LTLocalization.GetText(success ? "Goal" : "NoGoal");
        panel.Node.Require<Image>("bar").Color = style.Colour;
        Node keys = panel.Node.Require<Node>("keys");
        foreach (Node child in keys.Children.ToArray()) child.Destroy();
        keyGuide.AddKey(keys, GetKeyName("Enter", "A"), "Continue");
        panel.Visible = true;
        panel.Clicked = () => { if (!hud.IgnoresKeys) FinishGuide(); };
    }

    void FinishGuide()
    {
        HideGuideFinish();
        OnClickTrainingReward?.Invoke();
    }

    public void HideGuideFinish()
    {
        guide?.Finish.Visible = false;
        HideUIBg();
    }

    // Skipping

    public void ShowSkip() => ShowSkip(SkipRecord == null ? "GameSkip" : "SkipReplay", () =>
    {
        if (SkipRecord != null) SkipRecord();
        // Practice matches and drills can only be ended this way.
        else hud.Menu.OnClickMatchEndBtn();
    });

    /// <summary>Explains that the match is played with keys, to users who have only clicked so far, and offers a button that
    /// leaves the lesson.</summary>
    public void ShowExit(Action onExit)
    {
        if (skipAction != onExit) HideSkip();
        ShowGuideTips(LTLocalization.GetText("MouseOnly"));
        ShowSkip("SkipLesson", onExit);
    }

    public void HideExit()
    {
        HideSkip();
        HideGuideTips();
    }

    void ShowSkip(string text, Action action)
    {
        Widget skip = Guide.Skip;
        if (skip.Visible) return;
        skipAction = action;
        foreach (Node child in skip.Node.Children.ToArray()) child.Destroy();
        float width = keyGuide.AddKey(skip.Node, GetKeyName("Backspace", "RS"), text);
        // The button is above the key hints. Touch controls need the whole corner, so with them it is below the pause button.
        const float underPause = 84, overKeys = 102;
        float y = hud.TouchControls.AreShown ? underPause : main.Size.Y - overKeys;
        (skip.Size, skip.At, skip.Visible, skip.Clicked) = (new(width, 28), new(main.Size.X - 64 - width, y), true, Skip);
    }

    void Skip()
    {
        HideSkip();
        HideGuideTips();
        skipAction?.Invoke();
    }

    public void HideSkip() => guide?.Skip.Visible = false;

    internal void ReadGuideKeys()
    {
        if (guide == null) return;
        bool skipped = Input.Pressed("key:Backspace") | Input.Pressed("pad:RS");
        if (guide.Skip.Visible && skipped && !hud.Menu.HasKeys) Skip();
        if (guide?.Finish.Visible == true && hud.IsConfirmed) FinishGuide();
    }
}
