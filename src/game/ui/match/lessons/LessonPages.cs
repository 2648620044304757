using System.Xml;
using Simulation;

namespace Game;

/// <summary>The UI of lessons and stories: the speaker, the requested key, where to run, choices and the result. The code that
/// runs the lesson calls these methods and receives the user's answers through callbacks.</summary>
public sealed class LessonPages : MatchPart
{
    static readonly ButtonFunction[] slotButtons =
    [
        ButtonFunction.e_ButtonFunction_Sprint, ButtonFunction.e_ButtonFunction_ShortPass, ButtonFunction.e_ButtonFunction_Shot,
        ButtonFunction.e_ButtonFunction_LongPass, ButtonFunction.e_ButtonFunction_Pressure,
        ButtonFunction.e_ButtonFunction_Switch, ButtonFunction.e_ButtonFunction_Sliding,
        ButtonFunction.e_ButtonFunction_Sprint, ButtonFunction.e_ButtonFunction_Skill,
    ];
    static readonly string[] slotTexts = ["Speed", "Pass", "Shoot", "Through", "Defense", "Switch", "Slide", "Speed", "Skill"];
    /// <summary>Seconds until a speaker's symbol has appeared.</summary>
    const float perkDelay = 0.5f;
    const int GUIDE_CHOICE_NUM = 2;
    static readonly char[] sentenceEnds = ['.', '。', '!', '！', '?', '？'];

    internal Node? guideDesc;
    /// <summary>The button that the lesson asks for. `e_ButtonFunction_Up` stands for the joystick.</summary>
    internal ButtonFunction? highLightBtn { get; private set; }
    internal GuideTip? guideKey;
    Vector3? guideTarget;
    Ring? guideRing;
    float? guideJoystickAngle;
    /// <summary>The number shown by the countdown. 0: there is none.</summary>
    int guideCDNum;
    /// <summary>Seconds left of the countdown.</summary>
    float showCDTime;
    /// <summary>The action of the button at the bottom, which skips a scene or the whole lesson.</summary>
    Action? skipAction;
    internal int guideBtnType;

    internal override void Put(bool live)
    {
        UpdateGuide();
        CountDown();
    }

    /// <summary>The position that the ring on the grass marks.</summary>
    internal Vector3? GuideTarget => guideTarget;

    /// <summary>Receives the user's choice, 0 or 1. `OnChoiceTeam`: the choice between two clubs.</summary>
    public Action<int>? OnChoice { get; set; }

    public Action<int>? OnChoiceTeam { get; set; }

    public Action? CompleteTraining { get; set; }

    public Action? SkipRecord { get; set; }

    public Action? OnClickTrainingReward { get; set; }

    Node Guide => ActiveGuideUI();

    /// <summary>Created on first use.</summary>
    Node ActiveGuideUI() => guideDesc ??= MakePreloadedFullScreen(SceneBattleResManager.Canvas_GuideName, hud.Front).Node;

    /// <summary>Shows the requested key above the player's head. `btnType`: 0 tap, 1 and 2 hold. `buttonIndex`: a
    /// `ControlButtonSlot`, or -1 for none. `direction`: where to push the stick, in quarter turns from the right, or below 0 for
    /// nowhere.</summary>
    public void ShowGuideInfo(int btnType, int buttonIndex, float direction)
    {
        guideBtnType = btnType;
        if ((uint)buttonIndex < slotButtons.Length)
            RequestKey(slotButtons[buttonIndex], LTLocalization.GetText(slotTexts[buttonIndex]));
        else if (direction >= 0) ShowGuideJoystick();
        else ClearRequest();
        // Converted to degrees from north.
        guideJoystickAngle = direction >= 0 ? 90 - 90 * direction : null;
    }

    public void HideGuideInfo()
    {
        ClearRequest();
        guideJoystickAngle = null;
    }

    void RequestKey(ButtonFunction button, string label)
    {
        if (highLightBtn != button) ShowKickArea(button);
        string key = keyGuide.TipFor(button);
        // Sprinting needs a direction, too.
        if (button == ButtonFunction.e_ButtonFunction_Sprint && key != "")
            key = $"{keyGuide.TipFor(ButtonFunction.e_ButtonFunction_Up)} + {key}";
        (highLightBtn, guideKey) = (button, new(key, label, GuideTip.ColourOf(button)));
    }

    void ClearRequest()
    {
        if (highLightBtn != null) hud.Grass.SkillAreas?.Hide();
        (highLightBtn, guideKey) = (null, null);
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
            ButtonFunction.e_ButtonFunction_Shot => [30, -20, 52, 20],
            _ => null,
        };
        if (zone != null) areas.ShowStaticArea(zone, match.GetUserPlayer(), true);
    }

    public void ShowGuideJoystick() => RequestKey(ButtonFunction.e_ButtonFunction_Up, LTLocalization.GetText("Move"));

    public void HideGuideJoystick() => ClearRequest();

    public void SetHighLightBtn(int buttonIndex) => ShowGuideInfo(0, buttonIndex, -1);

    /// <summary>Shows a player from close up, with his name and position.</summary>
    public void ShowPlayerInfo(int id)
    {
        if (match.FindPlayerById(id) is not { } player) return;
        Director?.Introduce(player);
        hud.Captions.Caption(CaptionRank.Lesson, float.MaxValue,
            LTLocalization.GetText("Role" + GameDefines.GetRoleNameFromRole(player.GetFormationEntry().role)),
            Util.RemoveNumber(player.GetLastName()), "", looks[player.GetTeamIndex()].Color);
    }

    public void HidePlayerInfo()
    {
        ClearRequest();
        Director?.Introduce(null);
        HideGuideDialog();
    }

    /// <summary>The index of the gesture that belongs to a button.</summary>
    public static int GetGuideIndex(int buttonIndex) => buttonIndex switch { 0 => 3, 1 or 5 => 0, 3 or 4 => 1, _ => 2 };

    /// <summary>Marks a position with a ring on the grass, and with an arrow at the edge of the screen while it is out of
    /// view.</summary>
    public void ShowTargetArrow(float x, float y, float z)
    {
        guideTarget = new(x, 0, z);
        if (guideRing.Alive() == null)
            guideRing = new Node("target", App.Scene).Add<Ring>(ring =>
                (ring.Radius, ring.Width, ring.Texture) = (1.5f, 0.27f, style.ClubLine));
        guideRing!.Node.Position = new(x, 0.03f, z);
        guideRing.Visible = true;
    }

    public void HideTargetArrow()
    {
        guideTarget = null;
        if (guideRing.Alive() is { } ring) ring.Visible = false;
        if (guideDesc != null) Guide.Require<Widget>("GuideArrow2").Visible = false;
    }

    /// <summary>Points an arrow around the player to the target that he is asked to run to, or else in the direction to push the
    /// stick in.</summary>
    void UpdateDirectionArrow()
    {
        if (hud.Grass.playerHubMgr is not { } ring) return;
        float? angle = guideJoystickAngle;
        if (guideKey != null && guideTarget is { } to && launch.Scene!.Find(match.GetUserPlayer()) is { } view)
        {
            Vector3 direction = to - view.GroundPosition;
            if (direction.Length() > 3) angle = MathF.Atan2(direction.X, direction.Z) * 180 / MathF.PI;
        }
        ring.ShowTargetRing(angle, angle == null && highLightBtn == ButtonFunction.e_ButtonFunction_Up, style.Colour);
    }

    internal void UpdateGuide()
    {
        UpdateDirectionArrow();
        if (guideTarget is not { } target || Camera.Main is not { } camera) return;
        const float margin = 64;
        Vector3 screen = camera.ToScreen(target);
        Vector2 size = main.Size, at = new Vector2(screen.X, screen.Y) / Canvas.PixelScale;
        if (screen.Z < 0) at = new(size.X - at.X, size.Y * 2);
        Image arrow = Guide.Require<Image>("GuideArrow2");
        Vector2 inside = Vector2.Clamp(at, new(margin, 120), size - new Vector2(margin, margin));
        arrow.Visible = Vector2.Distance(at, inside) > 40;
        arrow.At = inside;
        arrow.Color = style.Colour;
        arrow.Node.Angles = new(0, 0, MathF.Atan2(at.X - inside.X, at.Y - inside.Y) * 180 / MathF.PI);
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
        hud.Captions.Caption(CaptionRank.Lesson, float.MaxValue, LTLocalization.GetText(row.Name),
            LTLocalization.GetText(row.Text), "", style.Colour, 25, speaker: row.Image, perk: row.Perk,
            key: GetKeyName("Enter", "A"));
        return row.Perk > 0 ? Math.Max(interval, perkDelay) : interval;
    }

    /// <summary>The key that continues, for the input device in use. Everything can also be clicked.</summary>
    static string GetKeyName(string key, string pad) =>
        Input.UsesPad ? pad : Input.UsesMouse ? LTLocalization.GetText("KeyClick") : key;

    public void HideGuideDialog() => hud.Captions.Hide(CaptionRank.Lesson);

    /// <summary>Shows a sentence on its own, above the centre of the screen.</summary>
    public void ShowGuideTips(string text)
    {
        Widget guideTips = Guide.Require<Widget>("GuideInfo");
        guideTips.Node.Require<Text>("Text").Value = text;
        guideTips.Visible = text != "";
    }

    public void HideGuideTips()
    {
        if (guideDesc != null) Guide.Require<Widget>("GuideInfo").Visible = false;
    }

    /// <summary>`tip1`: the topic; `tip2`: what the stick does; `tip3`: what the button does.</summary>
    public void ShowTips(string tip1, string tip2, string tip3, int buttonIndex)
    {
        bool both = tip2 != "" && tip3 != "" && (uint)buttonIndex < slotButtons.Length;
        // There is only room for one key above the player, so the hint about the stick goes below the sentence.
        ShowGuideTips(both ? $"{tip1}\n{keyGuide.TipFor(ButtonFunction.e_ButtonFunction_Up)}  {tip2}" : tip1);
        if (tip3 != "" && (uint)buttonIndex < slotButtons.Length) RequestKey(slotButtons[buttonIndex], tip3);
        else if (tip2 != "") RequestKey(ButtonFunction.e_ButtonFunction_Up, tip2);
    }

    public void HideTips()
    {
        HideGuideTips();
        ClearRequest();
    }

    /// <summary>Starts a countdown, after which the match runs.</summary>
    public void ShowGuideCD(int seconds, string text)
    {
        (guideCDNum, showCDTime) = (seconds, seconds);
        if (text != "") ShowTips(text, "", "", 0);
        UpdateCountdownText();
    }

    void UpdateCountdownText()
    {
        Widget count = Guide.Require<Widget>("GuideCD");
        count.Node.Require<Text>("Text").Value = guideCDNum.ToString();
        count.Visible = guideCDNum > 0;
        if (count.Visible) count.Node.Play("in");
    }

    /// <summary>Stands still during a pause, as the match does.</summary>
    void CountDown()
    {
        if (guideCDNum <= 0) return;
        showCDTime -= App.Delta;
        int left = (int)MathF.Ceiling(showCDTime);
        if (left == guideCDNum) return;
        guideCDNum = left;
        UpdateCountdownText();
        if (guideCDNum > 0) return;
        HideTips();
        launch.ProcessNum = 3;
    }

    public void ShowUIBg()
    {
        Guide.Require<Widget>("UIBg").Visible = true;
        IgnoreKeysBriefly();
    }

    public void HideUIBg()
    {
        if (guideDesc != null) Guide.Require<Widget>("UIBg").Visible = false;
    }

    /// <summary>Sets the titles of the two choices, with their details below.</summary>
    public void InitGuideChoice(XmlNodeList choices)
    {
        Node panel = Guide.Require<Node>("GuideChoice");
        panel.Require<Text>("title").Value = LTLocalization.GetText("TrainT");
        for (int i = 0; i < GUIDE_CHOICE_NUM; i++)
        {
            if (i >= choices.Count || choices[i] is not XmlElement choice) continue;
            panel.Require<Text>($"list/Btn_{i + 1}/title").Value = choice.GetAttribute("Title");
            ShowInfo(i, [.. choice.ChildNodes.OfType<XmlElement>()]);
        }
    }

    Node InfoGroup(int choice) => Guide.Require<Node>($"GuideChoice/list/InfoGroup{choice + 1}");

    /// <summary>The details of a choice: up to four names, each with a technique or skill.</summary>
    void ShowInfo(int choice, XmlElement[] parts)
    {
        const int maxEntries = 4;
        const float columnWidth = 150, iconSize = 28, left = iconSize + 8;
        Node group = InfoGroup(choice);
        foreach (Node old in group.Children.ToArray()) old.Destroy();
        for (int i = 0; i < parts.Length && i < maxEntries; i++)
        {
            bool isTechnique = parts[i].HasAttribute("TechID");
            int id = GetInt(parts[i], isTechnique ? "TechID" : "SkillID");
            string name = parts[i].GetAttribute("Name"), skill = id == 0 ? "" : LTLocalization.GetText((isTechnique
                ? match.Tables.GetPlayerTechListByID(id)?.Name : match.Tables.GetPlayerSkillListByID(id)?.Name) ?? "");
            Node row = new($"00{i + 1}", group);
            row.Add<Widget>().At = new(i * columnWidth, 0);
            if (id > 0)
                new Node("S_Scon", row).Add<Image>(image => (image.Source, image.At, image.Size) =
                    (MatchPanelView.GetSkillIcon(match.Tables, id, isTechnique), new(0, 16), new(iconSize)));
            Write("P_Name", name, skill == "" ? 20 : 9);
            Write("S_Name", skill, name == "" ? 20 : 30);

            void Write(string nodeName, string text, float y) =>
                new Node(nodeName, row).Add<Text>(label => (label.At, label.Size, label.FontSize, label.Align, label.Value) =
                    (new(id > 0 ? left : 0, y), new(columnWidth - left - 6, 20), 16, Align.Left, text));
        }
    }

    static int GetInt(XmlElement part, string attribute) => int.TryParse(part.GetAttribute(attribute), out int id) ? id : 0;

    /// <summary>Marks a choice as done, and fades its details.</summary>
    void SetTrainingComplete(int choice, bool done)
    {
        Guide.Require<Widget>($"GuideChoice/list/Btn_{choice + 1}/done").Visible = done;
        foreach (Widget widget in InfoGroup(choice).All<Widget>()) ModifyColor(widget, -1, -1, -1, done ? 0.55f : 1);
    }

    /// <summary>Components below 0 stay unchanged.</summary>
    static void ModifyColor(Widget widget, float r, float g, float b, float a)
    {
        Color now = widget.Color;
        widget.Color = new(r < 0 ? now.X : r, g < 0 ? now.Y : g, b < 0 ? now.Z : b, a < 0 ? now.W : a);
    }

    /// <summary>Bits 0 and 1 of `choiceMask` mark the choices already done. Once both are, the list can be closed.</summary>
    public void ShowGuideChoice(int choiceMask, int lastFinishIndex)
    {
        ShowUIBg();
        Widget panel = Guide.Require<Widget>("GuideChoice");
        panel.Visible = true;
        Node list = panel.Node.Require<Node>("list");
        for (int i = 0; i < GUIDE_CHOICE_NUM; i++) SetTrainingComplete(i, (choiceMask >> i & 1) != 0);
        list.Require<Widget>("Btn_Close").Visible = choiceMask == 3;
        list.Require<Widget>("Btn_1").Clicked = UnlessIgnoringKeys(() => OnChoice?.Invoke(0));
        list.Require<Widget>("Btn_2").Clicked = UnlessIgnoringKeys(() => OnChoice?.Invoke(1));
        list.Require<Widget>("Btn_Close").Clicked = UnlessIgnoringKeys(() => CompleteTraining?.Invoke());
        if (lastFinishIndex is 0 or 1) list.Require<Node>($"Btn_{lastFinishIndex + 1}/done").Play("in");
        // The focus is on what is left to do.
        list.Require<Widget>(choiceMask switch { 1 => "Btn_2", 3 => "Btn_Close", _ => "Btn_1" }).Focused = true;
    }

    public void HideGuideChoice()
    {
        if (guideDesc == null) return;
        Guide.Require<Widget>("GuideChoice").Visible = false;
        HideUIBg();
    }

    /// <summary>Lets the user choose one of the two clubs.</summary>
    public void ShowTeamChoice()
    {
        Node panel = Guide.Require<Node>("GuideChoice");
        panel.Require<Text>("title").Value = LTLocalization.GetText("WhichClub");
        for (int i = 0; i < GUIDE_CHOICE_NUM; i++)
        {
            panel.Require<Text>($"list/Btn_{i + 1}/title").Value = looks[i].Name;
            ShowInfo(i, []);
        }
        ShowGuideChoice(0, -1);
        for (int i = 0; i < GUIDE_CHOICE_NUM; i++)
        {
            int team = i;
            panel.Require<Widget>($"list/Btn_{i + 1}").Clicked = UnlessIgnoringKeys(() =>
            {
                HideGuideChoice();
                OnChoiceTeam?.Invoke(team);
            });
        }
    }

    public void ShowSkip() => ShowSkip(SkipRecord == null ? "GameSkip" : "SkipReplay", () =>
    {
        if (SkipRecord != null) SkipRecord();
        // Practice matches and drills can only be ended this way.
        else hud.Menu.OnClickMatchEndBtn();
    });

    /// <summary>For users who have only clicked so far: explains that there are keys, and offers a way out that can be
    /// clicked.</summary>
    public void ShowExit(Action onExit)
    {
        if (skipAction != onExit) HideSkip();
        ShowGuideTips(LTLocalization.GetText("MouseOnly"));
        ShowSkip("SkipLesson", onExit);
    }

    void ShowSkip(string text, Action action)
    {
        Widget skip = Guide.Require<Widget>("GuideSkip");
        if (skip.Visible) return;
        skipAction = action;
        foreach (Node child in skip.Node.Children.ToArray()) child.Destroy();
        float width = keyGuide.PutKey(skip.Node, GetKeyName("Backspace", "RS"), text);
        // Above the key hints. Touch controls need the whole corner, so there it is below the pause button.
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

    internal override void End()
    {
        base.End();
        HideSkip();
    }

    public void HideSkip()
    {
        if (guideDesc != null) Guide.Require<Widget>("GuideSkip").Visible = false;
    }

    public void UpdateGuideFinish(string title, string score, string reward)
    {
        Node panel = Guide.Require<Node>("GuideFinish");
        panel.Require<Text>("Name").Value = title;
        panel.Require<Text>("Num").Value = score;
        panel.Require<Text>("Text").Value = reward;
    }

    public void ShowGuideFinish(bool success, string performance)
    {
        ShowUIBg();
        Widget panel = Guide.Require<Widget>("GuideFinish");
        panel.Node.Require<Text>("Rank").Value = performance != ""
            ? performance : LTLocalization.GetText(success ? "Goal" : "NoGoal");
        panel.Node.Require<Image>("bar").Color = style.Colour;
        Node keys = panel.Node.Require<Node>("keys");
        foreach (Node child in keys.Children.ToArray()) child.Destroy();
        keyGuide.PutKey(keys, GetKeyName("Enter", "A"), "Continue");
        (panel.Visible, panel.Clicked) = (true, UnlessIgnoringKeys(FinishGuide));
    }

    void FinishGuide()
    {
        HideGuideFinish();
        OnClickTrainingReward?.Invoke();
    }

    public void HideGuideFinish()
    {
        if (guideDesc == null) return;
        Guide.Require<Widget>("GuideFinish").Visible = false;
        HideUIBg();
    }

    internal void ReadGuideKeys()
    {
        if (guideDesc == null) return;
        bool skipped = Input.Pressed("key:Backspace") | Input.Pressed("pad:RS");
        if (Guide.Require<Widget>("GuideSkip").Visible && skipped && !hud.Menu.HasKeys) Skip();
        if (Guide.Require<Widget>("GuideFinish").Visible && IsConfirmed) FinishGuide();
    }

    /// <summary>Removes everything that belongs to a lesson.</summary>
    public void DeactiveGuideUI()
    {
        guideCDNum = 0;
        HideTargetArrow();
        HideGuideInfo();
        hud.Grass.playerHubMgr?.ShowTargetRing(null, false, style.Colour);
        guideDesc?.Destroy();
        guideDesc = null;
        hud.Captions.Hide(CaptionRank.Lesson);
    }

    internal void Say(string text, ButtonFunction? key, int gesture)
    {
        int cut = key == null ? text.Length : text.TrimEnd(sentenceEnds).LastIndexOfAny(sentenceEnds) + 1;
        string reason = text[..cut].Trim();
        guideBtnType = gesture;
        if (key is { } button) RequestKey(button, text[cut..].Trim().TrimEnd(sentenceEnds));
        else ClearRequest();
        if (reason == "") hud.Captions.Hide(CaptionRank.Lesson);
        else
            hud.Captions.Caption(CaptionRank.Lesson, float.MaxValue, LTLocalization.GetText("Trainer1"), reason, "",
                style.Colour, 25);
        // From the first scene on, the score is shown in its usual place.
        hud.Board.ShowSmallBoard();
        hud.Grass.teamLogo.ShowTeamLogo(false);
    }

    internal void ClearSentence()
    {
        HideGuideInfo();
        hud.Captions.Hide(CaptionRank.Lesson);
    }
}
