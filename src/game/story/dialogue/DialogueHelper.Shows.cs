using Simulation;

namespace LuaFramework;

// What appears beside the words: cards of people, small tips over their heads, a blur.
// What is missing is left out, and the talk goes on.
partial class DialogueHelper
{
    const string actorPlayer = "ActorPlayer", actorPrefix = "Actor_";
    const float tipShown = 2.4f, aboveHead = 40;
    /// <summary>The quality of talents that have a star.</summary>
    const int best = 2;
    static readonly Color dark = new(0.22f, 0.24f, 0.32f, 1);

    readonly Dictionary<string, PlayerModelInfo> models = [];
    /// <summary>Lies over the talk, which waits for it.</summary>
    Node? card;
    long cardClosed;
    bool skips;

    /// <summary>Somebody stands on the stage under this name.</summary>
    public void SetActor(string name, PlayerModelInfo model) => models[name] = model;

    Node? Actor(string? name) =>
        name == null ? null : Node.Find($"{actorPlayer}/{actorPrefix}{name}") ?? Node.Find($"{actorPlayer}/{name}");

    public void PlayAction(string? name, string? state)
    {
        if (name != null && state != null && models.TryGetValue(name, out PlayerModelInfo? model))
            LuaHelper.GetPlayerModelManager()?.PlayAction(model, state);
    }

    /// <summary>He steps into the light, or out of it.</summary>
    public void SwitchLight(string? name, bool on)
    {
        if (Actor(name)?.Find<Image>() is not { } picture) return;
        Color from = picture.Color, to = on ? Color.One : dark;
        Tween.Run(picture, 0.6f, part => picture.Color = Color.Lerp(from, to, part));
    }

    /// <summary>"Trust" with one to three arrows, up or down, over his head.</summary>
    public void ShowTips(string? actor, string? title, string? description, int value)
    {
        if (Actor(actor) is not { } person || Node.Find<Text>("tips") is not { } tips) return;
        string arrows = new(value < 0 ? '↓' : '↑', Math.Min(3, Math.Abs(value)));
        ShowTip(tips, person, $"{LTLocalization.Say(title ?? "")}  {LTLocalization.Say(description ?? "")} {arrows}",
            Color.One);
    }

    public void ShowSkillTips(string? actor, int talent)
    {
        if (Actor(actor) is not { } person || Node.Find<Text>("tips") is not { } tips) return;
        if (GameContent.Instance.Tables.GetPlayerTalentListByID(talent) is not { } row)
        {
            Log.Error($"A story shows the talent {talent}, which there is not.");
            return;
        }
        string name = LTLocalization.Say(row.Name);
        ShowTip(tips, person, row.Quality == best ? $"★ {name}" : name, PlayerKit.Colour(ColorConst.GetColor(row.Color)));
    }

    void ShowTip(Text tips, Node person, string words, Color color)
    {
        (tips.Value, tips.Color) = (words, color);
        if (person.Find<Widget>() is { } place)
            tips.At = new(place.At.X + place.Size.X / 2 - tips.Size.X / 2, place.At.Y + aboveHead);
        tips.Visible = true;
        Tween.StopAll(tips);
        Tween.Run(tips, tipShown, part => tips.Alpha = Math.Min(1, Math.Min(part * 8, (1 - part) * 4))).Ended =
            () => tips.Visible = false;
    }

    /// <summary>Darkens what is behind.</summary>
    public void ShowBlurPanel(bool show, float time, float delay)
    {
        if (Node.Find<Widget>("blur") is not { } panel) return;
        // One that still goes would hide what comes now.
        Tween.StopAll(panel);
        float from = show ? 0 : panel.Alpha;
        if (show) (panel.Alpha, panel.Visible) = (0, true);
        Tween.Run(panel, time, part => panel.Alpha = from + ((show ? 1 : 0) - from) * part).Delay(delay).Ended =
            () => panel.Visible = show;
    }

    public void SetTextCentered(bool centred)
    {
        if (dialogue.Subtitle is { } line) line.Align = centred ? Align.Center : Align.Left;
    }

    public void SetContinueBlock(bool allowed) => dialogue.CanContinue = allowed;

    /// <summary>Fades the stage out.</summary>
    public void DestroyStage(Node stage)
    {
        if (stage.Alive()?.Find<Widget>() is not { } panel) return;
        float from = panel.Alpha;
        Tween.Run(panel, 1, part => panel.Alpha = from * (1 - part)).Ended = () => stage.Alive()?.Destroy();
    }

    /// <summary>A card about him; while it lies there the talk waits.</summary>
    public void ShowActorInfo(int npc, string? actor, string? returnTo)
    {
        if (skips) return;
        string? prefab = Util.CallMethod("ConfigMgr", "GetValueForCS", npc, "ShowPrefab", "RPNPC") is [{ } found, ..]
            ? found.ToString() : null;
        if (MakeCard(prefab) is not { } made) return;
        PlayerInfoHelper info = made.Find<PlayerInfoHelper>() ?? made.Add<PlayerInfoHelper>();
        bool live = info.Init(npc, storyFolder);
        if (live && actor != null && models.GetValueOrDefault(actor)?.image is { } picture
            && made.Find<Image>("Role") is { } role)
            (role.Texture, role.Visible) = (picture, true);
        if (made.Find<Widget>() is { } all) all.Clicked = info.Close;
        info.SetCallback(() =>
        {
            cardClosed = App.Ticked;
            made.Destroy();
            SkipToNextClips();
            if (normalContinue) dialogue.Next();
        });
        LuaHelper.GetSoundManager()?.PlaySoundEffect("Audio/UI/key_player_show");
    }

    public void ShowChoiceCard(string? path)
    {
        if (MakeCard(path) is { } made) (made.Find<ChoiceCardHelper>() ?? made.Add<ChoiceCardHelper>()).dialogueHelper = this;
    }

    Node? MakeCard(string? path)
    {
        if (path == null || !Assets.Has<Layout>(path) || Assets.Make(path, Node) is not { } made)
        {
            Log.Error($"A story wants the card \"{path}\", which there is not.");
            return null;
        }
        card.Alive()?.Destroy();
        // It may be darker than the stage: what is said stays in front.
        if (Node.Find<Node>("talk") is { } talk) made.Index = talk.Index;
        if (made.Motions?.Names.Contains("in") == true) made.Play("in");
        return card = made;
    }
}

/// <summary>A card with several ways on. The script hears which was chosen.</summary>
public sealed class ChoiceCardHelper : Component
{
    public Widget? title;
    public DialogueHelper? dialogueHelper;
    /// <summary>The place of the talk that each leads to, and who it is.</summary>
    public int[] storyID = [], playerID = [];

    /// <summary>Seconds: the key that led here chooses nothing.</summary>
    const double least = 0.3;

    Widget[] choices = [];
    Widget? lit;
    double since;

    protected override void OnCreate()
    {
        since = App.Now;
        choices = [.. (Node.Find("choices")?.Children ?? []).Select(child => child.Find<Widget>()).OfType<Widget>()];
        for (int i = 0; i < choices.Length && i < playerID.Length; i++)
        {
            int choice = i;
            choices[i].Clicked = () => Select(choice);
            if (PlayerInfoHelper.Line(playerID[i], "RPNPC") is not { } person) continue;
            choices[i].Title = LTLocalization.Say(Name(i));
            if (choices[i].Node.Find<Text>("about") is { } about)
                about.Value = LTLocalization.Say(person["NPCDesc1"]?.ToString() ?? "");
        }
        if (choices is [var first, ..]) first.Focused = true;
    }

    string Name(int choice) => PlayerInfoHelper.Line(playerID[choice], "RPNPC")?["ShowName"]?.ToString() ?? "";

    protected override void OnUpdate()
    {
        if (Focus.Now == lit || !choices.Contains(Focus.Now)) return;
        lit = Focus.Now;
        for (int i = 0; i < choices.Length; i++) dialogueHelper.Alive()?.SwitchLight(Name(i), choices[i] == lit);
    }

    public void Select(int choice)
    {
        if (choice < 0 || choice >= storyID.Length || choice >= playerID.Length || App.Now - since < least) return;
        for (int i = 0; i < choices.Length; i++) dialogueHelper.Alive()?.SwitchLight(Name(i), true);
        dialogueHelper.Alive()?.CallFunction("UpdateStoryByID", storyID[choice], playerID[choice]);
        Node.Destroy();
    }

    public void Return() => title.Alive()?.Click();
}

/// <summary>The card of somebody of the story. It can be closed after two seconds.</summary>
public sealed class PlayerInfoHelper : Component
{
    const float least = 2, counted = 5;
    const int firstOfClubs = 5000;

    Action? closeCallback;
    float shownTime;

    protected override void OnUpdate()
    {
        if (shownTime < counted) shownTime += App.Delta;
        if (shownTime > least && (Input.Pressed("key:Enter") || Input.Pressed("pad:A"))) Close();
    }

    /// <summary>True when the card has no picture of its own.</summary>
    public bool Init(int id, string storyFolder)
    {
        ScriptTable? row = Line(id, "RPNPC");
        string Word(ScriptTable? from, string key) => from?[key]?.ToString() ?? "";
        void Put(string name, string text)
        {
            if (Node.All<Text>().FirstOrDefault(one => one.Node.Name == name) is { } place)
                place.Value = LTLocalization.Say(text);
        }
        string picture = $"story/{storyFolder}/Img_{Word(row, "ShowName")}";
        bool has = Assets.Has<Texture>(picture);
        if (Node.Find<Image>("Role") is { } role) (role.Source, role.Visible) = (has ? picture : "", has);
        Put("Name", Word(row, "ShowName"));
        Put("Skill", Word(row, "SkillName"));
        Put("Des", Word(row, "NPCDesc1"));
        Put("Profession", Word(row, "Position"));
        int player = row?.Get<int?>("PlayerID") ?? 0;
        if (player != 0 && Line(player, player < firstOfClubs ? "PlayerDiy" : "PlayerBasic") is { } man)
        {
            Put("Power", Word(man, "BaseStat"));
            if (man.Get<int[]>("Role") is [var first, ..] && GameContent.Instance.Tables.GetPlayerRoleByID(first) is { } place)
                Put("Position", LTLocalization.GetText(place.Role) + "  ");
        }
        Put("Country",
            Util.CallMethod("ConfigMgr", "GetValueForCS", row?.Get<int?>("NationalID") ?? 0, "NationName", "Nation")
                is [{ } nation, ..] ? nation.ToString()! : "");
        if (Node.All<Widget>().FirstOrDefault(one => one.Node.Name == "CanGet") is { } mark)
            mark.Visible = row?.Get<int?>("Get") == 1;
        if (Node.Motions != null) Node.Play();
        return !has;
    }

    internal static ScriptTable? Line(int id, string table) =>
        Util.CallMethod("ConfigMgr", "GetLineForCS", id, table) is [ScriptTable row, ..] ? row : null;

    public void SetCallback(Action? call) => closeCallback = call;

    public void Close()
    {
        if (shownTime > least) closeCallback?.Invoke();
    }
}
