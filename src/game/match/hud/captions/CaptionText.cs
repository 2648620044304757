using Simulation;

namespace Game;

/// <summary>A caption: a small headline with a bar in the team's colour, a large text, and a small line below. Beside it a
/// speaker or a crest, below it players or a key.</summary>
sealed class CaptionText(Widget widget, KeyGuide keyGuide)
{
    /// <summary>Space in pixels that players and a key need below the text.</summary>
    const float playersHeight = 78, keyHeight = 32;

    readonly Text head = widget.Node.Require<Text>("head"), big = widget.Node.Require<Text>("big"),
        line = widget.Node.Require<Text>("line");
    readonly Image bar = widget.Node.Require<Image>("bar"), badge = widget.Node.Require<Image>("crest");
    readonly Widget speakers = widget.Node.Require<Widget>("SpriteRoot"), keySlot = widget.Node.Require<Widget>("key");
    /// <summary>The row of players who have taken part in a tactic routine.</summary>
    readonly Node strategyCom = widget.Node.Require<Node>("men");
    readonly List<Portrait> portraits = [];
    bool hasSpeaker;

    public Widget Widget => widget;

    /// <summary>Shows the speaker's image and, on top of it, the symbol with the number `perk`.</summary>
    public void ShowSpeaker(string name, int perk)
    {
        hasSpeaker = false;
        foreach (Node child in speakers.Node.Children)
        {
            Widget image = child.Require<Widget>();
            image.Visible = child.Name == name || child.Name == $"Perk_{perk}";
            if (child.Name == name) hasSpeaker = true;
            else if (image.Visible) child.Play("in");
        }
    }

    /// <summary>Sets the content of the caption. Empty texts take no space. `key`: the key that continues.</summary>
    public void Fill(string head, string big, string line, Color colour, float size, TeamLook? crest,
        IReadOnlyList<(PlayerData Player, int Energy, string Skill)> players, string key)
    {
        (this.head.Value, this.big.Value, this.line.Value) = (head, big, line);
        (this.big.FontSize, bar.Color) = (size, colour);
        if (crest != null) MatchPart.ShowCrest(badge, crest);
        else badge.Visible = false;
        Arrange(players.Count > 0 ? playersHeight : key != "" ? keyHeight : 0);
        ShowPlayers(players, colour);
        ShowKey(key);
    }

    /// <summary>Arranges the texts from the bottom up.</summary>
    void Arrange(float bottomSpace)
    {
        const float imageWidth = 102, bigWidth = 640;
        float left = badge.Visible || hasSpeaker ? imageWidth : 0, y = -bottomSpace;
        if (line.Value != "") line.At = new(hasSpeaker ? left : 0, y -= 24);
        if (big.Value != "")
        {
            // The height depends on the number of lines.
            big.Size = new(bigWidth, (big.FontSize + 6) * (1 + big.Value.Count(c => c is '\n' or '^')));
            big.At = new(left, y -= big.Size.Y);
        }
        badge.At = new(0, y - 22);
        speakers.At = new(0, -76);
        bar.At = new(left, (y -= 26) + 1);
        head.At = new(left + 16, y);
        bar.Visible = head.Visible = head.Value != "";
    }

    void ShowKey(string name)
    {
        foreach (Node child in keySlot.Node.Children.ToArray()) child.Destroy();
        keySlot.At = new(big.At.X, -28);
        if (name != "") keyGuide.AddKey(keySlot.Node, name, "HintGoOn");
    }

    /// <summary>Shows players side by side: portrait, name, the energy that each has contributed, and the skill that he
    /// used.</summary>
    void ShowPlayers(IReadOnlyList<(PlayerData Player, int Energy, string Skill)> players, Color colour)
    {
        const float size = 44, spacing = 104;
        foreach (Portrait portrait in portraits) portrait.Release();
        portraits.Clear();
        foreach (Node child in strategyCom.Children.ToArray()) child.Destroy();
        for (int i = 0; i < players.Count; i++)
        {
            var (player, energy, skill) = players[i];
            Node slot = new($"n{i + 1}", strategyCom);
            slot.Add<Widget>().At = new(i * spacing, -playersHeight);
            portraits.Add(new(slot, size));
            portraits[i].Show(player, colour);
            Write("Name", new(0, size + 2), new(spacing - 6, 20), 16, LuaFramework.Util.RemoveNumber(player.LastName));
            if (energy > 0) Write("title", new(size + 6, 12), new(40, 20), 15, $"+{energy}");
            if (skill != "")
                new Node("skill", slot).Add<Image>(image => (image.Source, image.At, image.Size) =
                    (MatchPanelView.GetSkillIcon(skill), new(size - 14, size - 18), new(20)));

            void Write(string name, Vector2 at, Vector2 room, float font, string text) =>
                new Node(name, slot).Add<Text>(label =>
                    (label.At, label.Size, label.FontSize, label.Align, label.Value, label.Outline) =
                        (at, room, font, Align.Left, text, HudStyle.Ink with { W = 0.5f }));
        }
    }
}
