using Simulation;

namespace Game;

/// <summary>Large text at the lower left: goals, the end of a period, and who is being waited for.</summary>
public sealed class MatchCaptions : MatchPart
{
    internal const float BoardTime = 3;

    internal Widget scoreboardBig = null!, caption = null!;
    internal Captions captions = null!;
    /// <summary>The caption for the next replay. Without a name there is none.</summary>
    internal (string Head, string? Name, Color Colour) lastGoal;
    int waitRivalTime;

    protected override void OnCreate()
    {
        Node words = main.Node.Require<Node>("captions/place");
        scoreboardBig = words.Require<Widget>("ScoreBoard_Big");
        caption = words.Require<Widget>("caption");
        captions = new(words.Require<Widget>(), main.Node.Require<Image>("captions/shade"));
    }

    internal override void Listen()
    {
        On(MatchSignalKind.Goal, GoalScored);
        On(MatchSignalKind.ShootOutKick, KickTaken);
        On(MatchSignalKind.PeriodEnds, signal => PeriodEnds((MatchPeriod)signal.A));
        On(MatchSignalKind.SituationBegins, _ => Clear());
    }

    /// <summary>A tutorial page hides the captions. Those still to be read wait until it is closed.</summary>
    internal override void UpdateWidgets(bool live)
    {
        bool page = hud.TutorialPages.IsOpen;
        captions.Cover(page);
        if (!page) captions.Tick();
    }

    internal bool IsShown => captions.IsShown;
    internal CaptionRank? ShownRank => captions.ShownRank;
    internal void Hide(CaptionRank rank) => captions.Hide(rank);
    internal void Clear() => captions.Clear();
    internal void Tick() => captions.Tick();

    /// <summary>Moves the captions away from the thumbs.</summary>
    internal void MakeRoom(bool fingers)
    {
        if (fingers) captions.Lift();
        else captions.Lower();
    }

    internal void Raise(float pixels) => captions.Raise(pixels);

    internal void GoalScored(MatchSignal signal)
    {
        hud.Board.PutScore();
        TeamLook look = looks[signal.Side];
        MatchPlayer? scorer = signal.Player < 0 ? null : match.FindPlayerById(signal.Player);
        bool own = signal.C == 1;
        string minute = match.Defines.GetEventMinute(match.GetPeriodStartTime(), match.GetPeriod()) + "'";
        string name = scorer == null ? look.Name : scorer.GetLastName() + (own ? $" ({LTLocalization.GetText("OwnGoal")})" : "");
        lastGoal = (string.Format(LTLocalization.GetText("GoalFor"), look.Name, minute), name, look.Color);
        Caption(CaptionRank.Goal, 6, lastGoal.Head, name, "", look.Color);
    }

    void KickTaken(MatchSignal signal)
    {
        const float seconds = 2.4f;
        ShootOut shootOut = match.GetStatistics().ShootOut;
        string taker = match.FindPlayerById(signal.Player)?.GetLastName() ?? "";
        Caption(CaptionRank.Goal, seconds, $"{taker}, {looks[signal.Side].Name}",
            LTLocalization.GetText(signal.A == 1 ? "PenaltyIn" : "PenaltyMissed"),
            $"{shootOut.GetScored(0)}–{shootOut.GetScored(1)}", looks[signal.Side].Color);
    }

    internal static string GoalList(TeamData team, string separator) => string.Join(separator, TeamLook.Scorers(team, "'"));

    /// <summary>Shows a small headline with a bar in the team's colour, a large text, and a small line below. Empty ones take no
    /// space. `key` is the key that continues.</summary>
    public void Caption(CaptionRank rank, float seconds, string head, string big, string line, Color colour, float size = 40,
        TeamLook? crest = null, IReadOnlyList<(PlayerData Player, int Energy, string Skill)>? players = null, string speaker = "",
        int perk = 0, string key = "") =>
        captions.Show(rank, caption, seconds, () =>
        {
            ShowSpeaker(speaker, perk);
            FillCaption(head, big, line, colour, size, crest, players?.Count > 0 ? playersHeight : key != "" ? keyHeight : 0);
            ShowPlayers(players ?? [], colour);
            ShowKey(key);
        });

    const float playersHeight = 78, keyHeight = 32;
    Widget? dialogImage;

    /// <summary>Shows the speaker's picture, and on top of it one of four symbols for what he means.</summary>
    void ShowSpeaker(string name, int perk)
    {
        dialogImage = null;
        foreach (Node child in caption.Node.Require<Node>("SpriteRoot").Children)
        {
            Widget image = child.Require<Widget>();
            image.Visible = child.Name == name || child.Name == $"Perk_{perk}";
            if (child.Name == name) dialogImage = image;
            else if (image.Visible) child.Play("in");
        }
    }

    void ShowKey(string name)
    {
        Widget key = caption.Node.Require<Widget>("key");
        foreach (Node child in key.Node.Children.ToArray()) child.Destroy();
        key.At = new(caption.Node.Require<Text>("big").At.X, -28);
        if (name != "") keyGuide.PutKey(key.Node, name, "HintGoOn");
    }

    readonly List<Portrait> portraits = [];

    /// <summary>Shows players side by side: portrait, name, the energy that each has contributed, and the skill that he
    /// used.</summary>
    void ShowPlayers(IReadOnlyList<(PlayerData Player, int Energy, string Skill)> players, Color colour)
    {
        const float size = 44, spacing = 104;
        Node strategyCom = caption.Node.Require<Node>("men");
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
            Write("Name", new(0, size + 2), new(spacing - 6, 20), 16, Util.RemoveNumber(player.LastName));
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

    internal void FillCaption(string head, string big, string line, Color colour, float size, TeamLook? crest,
        float bottomSpace = 0)
    {
        Node at = caption.Node;
        Text top = at.Require<Text>("head"), middle = at.Require<Text>("big"), last = at.Require<Text>("line");
        Image bar = at.Require<Image>("bar"), badge = at.Require<Image>("crest");
        (top.Value, middle.Value, last.Value, middle.FontSize, bar.Color) = (head, big, line, size, colour);
        if (crest != null) ShowCrest(badge, crest);
        else badge.Visible = false;
        float left = badge.Visible || dialogImage != null ? 102 : 0, y = -bottomSpace;
        if (line != "") last.At = new(dialogImage != null ? left : 0, y -= 24);
        if (big != "")
        {
            // The height depends on the number of lines.
            middle.Size = new(640, (size + 6) * (1 + big.Count(c => c is '\n' or '^')));
            middle.At = new(left, y -= middle.Size.Y);
        }
        badge.At = new(0, y - 22);
        caption.Node.Require<Widget>("SpriteRoot").At = new(0, -76);
        bar.At = new(left, (y -= 26) + 1);
        top.At = new(left + 16, y);
        (bar.Visible, top.Visible) = (head != "", head != "");
        // The text must not cover the user's player.
        captions.Place(hud.Replay.replay == null && LowerLeftIsBusy());
    }

    /// <summary>Whether the user's player or the ball is where captions appear.</summary>
    bool LowerLeftIsBusy()
    {
        if (Camera.Main is not { } camera || launch.Scene is not { } scene || IsCloseUp) return false;
        MatchPlayer? own = match.GetUserSide() >= 0 ? match.GetUserPlayer() : null;
        return IsThere(scene.Ball.WorldPosition) || own != null && scene.Find(own) is { } view && IsThere(view.GroundPosition);

        bool IsThere(Vector3 position)
        {
            Vector3 screen = camera.ToScreen(position) / Canvas.PixelScale;
            return screen.Z > 0 && screen.X < 480 && screen.Y > main.Size.Y - 200;
        }
    }

    internal void PeriodEnds(MatchPeriod period)
    {
        string head = period switch
        {
            MatchPeriod.FirstHalf => LTLocalization.GetText("HalfTime"),
            // A final that is still level goes on.
            _ when match.GetReferee().IsMatchOver => GetResultTitle(match.GetStatistics()),
            MatchPeriod.SecondExtraTime => LTLocalization.GetText("ShootOut"),
            _ => LTLocalization.GetText("ExtraTime"),
        };
        ShowBigBoard(head, BoardTime + 1.5f);
    }

    /// <summary>The title of the final score: full time, or the result of the penalty shoot-out.</summary>
    internal static string GetResultTitle(MatchStatistics score) => score.ShootOut.HasBegun
        ? string.Format(LTLocalization.GetText("AfterPenalties"), score.ShootOut.GetScored(0), score.ShootOut.GetScored(1))
        : LTLocalization.GetText("FullTime");

    internal void ShowBigBoard(string head, float seconds)
    {
        if (captions.Shows(scoreboardBig) && head == "") return;
        hud.Board.ScoreBoardController.Name = "hidden";
        captions.Show(CaptionRank.Goal, scoreboardBig, seconds, () => FillBigBoard(head));
        After(seconds, hud.Board.ShowSmallBoard);
    }

    /// <summary>The big board opens the match. This renders its glyphs and draws it once in advance, so that nobody has to wait
    /// for it.</summary>
    internal void PreloadBigBoard()
    {
        captions.Show(CaptionRank.Goal, scoreboardBig, BoardTime, () => FillBigBoard(""));
        captions.Clear();
    }

    void FillBigBoard(string head)
    {
        const float figure = 44, gap = 18;
        bool scored = match.GetMatchClock() > 0;
        Node board = scoreboardBig.Node;
        board.Require<Text>("head").Value = head != ""
            ? head : scored ? LTLocalization.GetText("Score") : GetMenuText("GetMatchName", match.Options.MatchTypeName);
        board.Require<Image>("bar").Color = looks[Math.Max(0, match.GetUserSide())].Color;
        for (int side = 0; side < 2; side++)
        {
            Text name = board.Require<Text>($"Team{side + 1}"), goals = board.Require<Text>($"GoalList{side + 1}");
            board.Require<Text>($"Score{side + 1}").Visible = scored;
            name.At = name.At with { X = scored ? figure : 0 };
            goals.Value = GoalList(match.GetTeam(side)!.GetTeamData(), "   ");
            goals.At = goals.At with { X = name.At.X + name.Extent.X + gap };
        }
        captions.Place(false);
    }

    /// <summary>Asks the menus for a text about this match. Without the menus, or without an answer, uses the text
    /// `defaultKey`.</summary>
    internal static string GetMenuText(string function, string defaultKey, params object[] about) =>
        Launch.IsFromMenus && Util.CallMethod("MatchModule", function, about) is [string { Length: > 0 } text, ..]
            ? text : LTLocalization.GetText(defaultKey);

    internal void ShowWaitRival(int seconds)
    {
        Cancel(CountRival);
        if (waitRivalTime > 0) captions.Hide(CaptionRank.TimeOut);
        waitRivalTime = Math.Max(0, seconds);
        if (waitRivalTime == 0) return;
        Caption(CaptionRank.TimeOut, waitRivalTime + 1, WaitingFor, waitRivalTime.ToString(), "", style.Colour);
        Every(1, CountRival, waitRivalTime);
    }

    void CountRival()
    {
        if (--waitRivalTime == 0) captions.Hide(CaptionRank.TimeOut);
        else if (captions.ShownRank == CaptionRank.TimeOut)
            FillCaption(WaitingFor, waitRivalTime.ToString(), "", style.Colour, 40, null);
    }

    string WaitingFor =>
        string.Format(LTLocalization.GetText("WaitingFor"), looks[1 - Math.Max(0, match.GetUserSide())].Name);
}
