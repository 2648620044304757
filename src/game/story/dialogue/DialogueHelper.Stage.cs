using System.Globalization;
using Simulation;

namespace LuaFramework;

// What is displayed beside the text: cards of characters, small tips above their heads, and a blurred background. If something is
// missing it is skipped, and the conversation continues.
partial class DialogueHelper
{
    const string actorPlayer = "ActorPlayer", actorPrefix = "Actor_";
    /// <summary>Display time of a tip in seconds, and its distance from the top of the character's picture, as a fraction of its
    /// height. Good news is placed higher.</summary>
    const float tipDuration = 2.4f, goodNewsOffset = 0.14f, badNewsOffset = 0.18f;
    /// <summary>Quality of talents that are marked with a star.</summary>
    const int starQuality = 2;
    /// <summary>Stage positions of a character who is introduced: beside his card, and on it if the card has no picture of
    /// him.</summary>
    const string shownPlace = "pos5", cardPlace = "pos7";
    /// <summary>Seconds that it takes to move to another position.</summary>
    internal const float StepTime = 0.4f;
    static readonly Color dark = new(0.22f, 0.24f, 0.32f, 1), listening = new(0.6f, 0.62f, 0.7f, 1);

    readonly Dictionary<string, PlayerModelInfo> models = [];
    /// <summary>Names of characters who are dark even while they speak.</summary>
    readonly HashSet<string> darkened = [];
    /// <summary>A card displayed over the conversation, which waits until it is closed.</summary>
    Node? card;
    long cardClosed;
    bool isSkipping;

    /// <summary>Registers the model of a character on the stage.</summary>
    public void SetActor(string name, PlayerModelInfo model)
    {
        models[name] = model;
        darkened.Remove(name);
    }

    Node? FindActor(string? name) => name == null ? null
        : card.Alive()?.Find(actorPrefix + name) ?? Node.Find($"{actorPlayer}/{actorPrefix}{name}")
            ?? Node.Find($"{actorPlayer}/{name}");

    /// <summary>Moves a character to a named position of the stage: an empty widget that also defines his size there.</summary>
    public void MoveTo(string? place, string? actor, float seconds = StepTime)
    {
        if (place == null || FindActor(actor)?.Find<Widget>() is not { } person) return;
        if (Node.Find<Widget>($"{actorPlayer}/{place}") is not { } there || person.Node.Parent?.Find<Widget>() is not { } ground)
        {
            Log.Error($"Cannot move {actor} to \"{place}\": the stage has no such position.");
            return;
        }
        // Positions of characters who were moved onto a card are relative to it.
        Vector2 from = person.At, size = person.Size, to = ground.ToLocal(there.ToScreen(default)), larger = there.Size;
        // The movement belongs to his node, and a change of his lighting to his image, so that each can be stopped alone.
        Tween.StopAll(person.Node);
        Tween.Run(person.Node, seconds, part => (person.At, person.Size) =
            (Vector2.Lerp(from, to, part), Vector2.Lerp(size, larger, part)), Ease.InOutQuad);
    }

    public void PlayAction(string? name, string? state)
    {
        if (name != null && state != null && models.TryGetValue(name, out PlayerModelInfo? model))
            LuaHelper.GetPlayerModelManager()?.PlayAction(model, state);
    }

    internal void PlayAction(Node? actor, string state)
    {
        if (actor?.Name.StartsWith(actorPrefix, StringComparison.Ordinal) == true)
            PlayAction(actor.Name[actorPrefix.Length..], state);
    }

    /// <summary>Lights a character, or leaves him in the dark.</summary>
    public void SwitchLight(string? name, bool on)
    {
        if (name == null) return;
        if (on) darkened.Remove(name);
        else darkened.Add(name);
        Fade(name, on ? Color.One : dark);
    }

    /// <summary>Highlights the speaker by dimming the others slightly.</summary>
    void HighlightSpeaker(string speaker)
    {
        if (!models.ContainsKey(speaker)) return;
        foreach (string name in models.Keys.Where(name => !darkened.Contains(name)))
            Fade(name, name == speaker ? Color.One : listening);
    }

    void Fade(string name, Color to)
    {
        if (FindActor(name)?.Find<Image>() is not { } image) return;
        Color from = image.Color;
        Tween.Run(image, 0.6f, part => image.Color = Color.Lerp(from, to, part));
    }

    /// <summary>Shows a tip above a character, such as "Trust" with one to three arrows up or down.</summary>
    public void ShowTips(string? actor, string? title, string? description, int value)
    {
        if (FindActor(actor) is not { } person || Node.Find<Widget>("tips") is not { } tip) return;
        SetText(tip, "title", LTLocalization.Say(title ?? ""));
        SetText(tip, "description", LTLocalization.Say(description ?? ""));
        if (tip.Node.Find<UGUISelector>("card/arrows") is { } arrows)
        {
            arrows.index = value < 0 ? 1 : 0;
            for (int i = 1; i <= arrows.Node.Children.Count; i++)
                arrows.Node.Require<Widget>($"n{i}").Visible = i <= Math.Abs(value);
        }
        ShowTip(tip, person, value < 1 ? badNewsOffset : goodNewsOffset);
        if (Node.Motions?.Names is { } known && (value < 1 ? "TipsDown" : "TipsUp") is var motion && known.Contains(motion))
            Node.Play(motion);
    }

    public void ShowSkillTips(string? actor, int talent)
    {
        if (FindActor(actor) is not { } person || Node.Find<Widget>("skillTips") is not { } tip) return;
        if (GameContent.Instance.Tables.GetPlayerTalentListByID(talent) is not { } row)
        {
            Log.Error($"A story shows talent {talent}, which does not exist.");
            return;
        }
        if (tip.Node.Find<Image>("card/color") is { } mark) mark.Color = PlayerKit.ToColor(ColorConst.GetColor(row.Color));
        if (tip.Node.Find<Widget>("card/best") is { } star) star.Visible = row.Quality == starQuality;
        SetText(tip, "name", LTLocalization.Say(row.Name));
        ShowTip(tip, person, goodNewsOffset);
    }

    static void SetText(Widget tip, string name, string value)
    {
        if (tip.Node.Find<Text>("card/" + name) is { } text) text.Value = value;
    }

    static void ShowTip(Widget tip, Node person, float above)
    {
        if (person.Find<Widget>() is { } place && tip.Node.Parent?.Find<Widget>() is { } stage)
        {
            Vector2 head = stage.ToLocal(place.ToScreen(new(place.Size.X / 2, 0)));
            float maxX = Math.Max(0, stage.Size.X - tip.Size.X);
            tip.At = new(Math.Clamp(head.X - tip.Size.X / 2, 0, maxX), head.Y + above * place.Size.Y);
        }
        tip.Visible = true;
        Tween.StopAll(tip);
        Tween.Run(tip, tipDuration, part => tip.Alpha = Math.Min(1, Math.Min(part * 8, (1 - part) * 4))).Ended =
            () => tip.Visible = false;
    }

    /// <summary>Blurs the background, or sharpens it again.</summary>
    public void ShowBlurPanel(bool show, float time, float delay)
    {
        if (Node.Find<Image>("blur") is not { } panel) return;
        // A fade that is still running would hide the panel again.
        Tween.StopAll(panel);
        float from = show ? 0 : panel.Alpha;
        if (show) (panel.Alpha, panel.Visible, panel.Texture) = (0, true, MenuStage.EnableBlurredImage(true));
        Tween.Run(panel, time, part => panel.Alpha = from + ((show ? 1 : 0) - from) * part).Delay(delay).Ended = () =>
        {
            panel.Visible = show;
            if (show) return;
            panel.Texture = null;
            MenuStage.EnableBlurredImage(false);
        };
    }

    /// <summary>Centres the text and hides the speaker's name, or shows both as usual.</summary>
    public void SetTextCentered(bool centred)
    {
        if (dialogue.Subtitle is not { } line || Node.Find<Widget>() is not { } stage) return;
        line.Align = Align.Top | (centred ? Align.Center : Align.Left);
        line.Size = line.Size with { X = centred ? stage.Size.X - 2 * line.At.X : lineWidth };
        if (Node.Find<Widget>("talk") is { } talk) talk.Pages("words").Index = centred ? 1 : 0;
    }

    public void SetContinueBlock(bool allowed) => dialogue.CanContinue = allowed;

    /// <summary>Fades the stage out and destroys it.</summary>
    public void DestroyStage(Node stage)
    {
        if (stage.Alive()?.Find<Widget>() is not { } panel) return;
        float from = panel.Alpha;
        Tween.Run(panel, 1, part => panel.Alpha = from * (1 - part)).Ended = () => stage.Alive()?.Destroy();
    }

    /// <summary>Shows a card about a character; the conversation waits until it is closed. The character steps forward, and
    /// afterwards goes to `returnTo` or back to his position.</summary>
    public void ShowActorInfo(int npc, string? actor, string? returnTo)
    {
        if (isSkipping) return;
        string? prefab = Util.CallMethod("ConfigMgr", "GetValueForCS", npc, "ShowPrefab", "RPNPC") is [{ } found, ..]
            ? found.ToString() : null;
        if (MakeCard(prefab) is not { } made) return;
        PlayerInfoHelper info = made.Find<PlayerInfoHelper>() ?? made.Add<PlayerInfoHelper>();
        bool live = info.Init(npc, storyFolder);
        Node? person = FindActor(actor);
        if (person?.Find<Widget>() is { } before)
            introduced = new(person, actor!, before.At, before.Size, person.Index, returnTo);
        ShowBlurPanel(true, StepTime, 0);
        foreach (string other in models.Keys.Where(other => other != actor)) SwitchLight(other, false);
        dialogue.Play($"MoveTo({shownPlace}, {actor});");
        if (live && person != null && made.Find("Role") is { } place)
        {
            // The card has no picture of him, so he stands there himself.
            person.Move(made, true);
            person.Index = place.Index;
            dialogue.Play($"MoveTo({cardPlace}, {actor}, {StepTime.ToString(CultureInfo.InvariantCulture)});");
        }
        info.SetCallback(() =>
        {
            cardClosed = App.TickCount;
            CloseCard();
            SkipToNextClips();
            if (normalContinue) dialogue.Next();
        });
        LuaHelper.GetSoundManager()?.PlaySoundEffect("Audio/UI/key_player_show");
    }

    /// <summary>The character on the card, and his previous place on the stage.</summary>
    sealed record Introduced(Node Person, string Name, Vector2 At, Vector2 Size, int Index, string? ReturnTo);

    Introduced? introduced;

    /// <summary>Closes the card about a character, and returns him to his place on the stage.</summary>
    void CloseCard()
    {
        if (introduced is { } shown && shown.Person.Alive() is { } person && Node.Find(actorPlayer) is { } stage)
        {
            if (person.Parent != stage) person.Move(stage, true);
            person.Index = shown.Index;
            if (shown.ReturnTo != null) dialogue.Play($"MoveTo({shown.ReturnTo}, {shown.Name});");
            else if (person.Find<Widget>() is { } widget)
            {
                Tween.StopAll(person);
                (Vector2 from, Vector2 size) = (widget.At, widget.Size);
                Tween.Run(person, StepTime, part => (widget.At, widget.Size) =
                    (Vector2.Lerp(from, shown.At, part), Vector2.Lerp(size, shown.Size, part)), Ease.InOutQuad);
            }
            foreach (string other in models.Keys) SwitchLight(other, true);
            ShowBlurPanel(false, StepTime, 0);
        }
        introduced = null;
        card.Alive()?.Destroy();
        card = null;
    }

    public void ShowChoiceCard(string? path)
    {
        if (MakeCard(path) is { } made) (made.Find<ChoiceCardHelper>() ?? made.Add<ChoiceCardHelper>()).dialogueHelper = this;
    }

    /// <summary>Leaves the current choice to hear the conversation again. Returns false if that is not possible.</summary>
    public bool Return()
    {
        if (!CanReturn) return false;
        card!.Find<ChoiceCardHelper>()!.Return();
        return true;
    }

    public bool CanReturn => card.Alive()?.Find<ChoiceCardHelper>() is { again: > 0 };

    Node? MakeCard(string? path)
    {
        if (path == null || !Assets.Has<Layout>(path) || Assets.Make(path, Node) is not { } made)
        {
            Log.Error($"A story shows the card \"{path}\", which does not exist.");
            return null;
        }
        CloseCard();
        // The card may be darker than the stage, so keep the text in front of it.
        if (Node.Find<Node>("talk") is { } talk) made.Index = talk.Index;
        if (made.Motions?.Names.Contains("in") == true) made.Play("in");
        return card = made;
    }
}
