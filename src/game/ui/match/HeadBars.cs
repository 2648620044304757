using Simulation;

namespace Game;

/// <summary>Names, stamina bars and floating texts above the players' heads.</summary>
public sealed class HeadBars : MatchPart
{
    internal readonly FloatingTipsManager tips = new();
    internal readonly List<PlayerHeadBar> headBars = [];
    Widget canvas = null!;
    Node otherHeads = null!, ownHead = null!;
    /// <summary>Positions that are already taken: `textPositions` by more important texts, `namePositions` also by
    /// names.</summary>
    readonly List<Vector2> textPositions = [], namePositions = [];
    ulong nextPlayerSeenAt;
    int hintsLeft;

    internal override void Listen()
    {
        On(MatchSignalKind.HeadBarText, AddHeadBarText);
        On(MatchSignalKind.StaminaChange, ShowStaminaChange);
        On(MatchSignalKind.RestartBegins, _ => { foreach (PlayerHeadBar one in headBars) one.ResetForRestart(); });
        On(MatchSignalKind.ReplayBegins, _ =>
        {
            HideAll();
            canvas.Visible = false;
        });
    }

    internal override void Begin() => InitHeadBars();
    internal override void Put(bool live)
    {
        canvas.Visible = true;
        PutHeadBars(live);
    }

    protected override void OnDestroy() => tips.ClearPools();

    void HideAll()
    {
        foreach (PlayerHeadBar one in headBars) one.Hide2D();
    }

    internal void InitHeadBars()
    {
        canvas = MakePreloadedFullScreen(SceneBattleResManager.MatchCanvasName, main.Node);
        canvas.Node.Index = 0;
        otherHeads = canvas.Node.Require<Node>("SkillTextRoot/others");
        ownHead = canvas.Node.Require<Node>("SkillTextRoot/own");
        tips.InitPools(match.Pools);
        foreach (MatchPlayerView view in launch.Scene!.Players)
            headBars.Add(new(view, match, tips, chalk.Colour));
    }

    PlayerHeadBar? FindHeadBar(in MatchSignal signal)
    {
        foreach (PlayerHeadBar one in headBars)
            if (one.Player.GetPlayerIndex() == signal.Player && one.Player.GetTeamIndex() == signal.Side) return one;
        return null;
    }

    internal PlayerHeadBar? GetHeadBar(MatchPlayer player) => headBars.Find(one => one.Player == player);

    internal void AddHeadBarText(MatchSignal signal)
    {
        string text = signal.Text == "" ? "" : LTLocalization.GetText(signal.Text);
        if (FindHeadBar(signal) is not { } bar) return;
        switch ((HeadBarTextType)signal.A)
        {
            case HeadBarTextType.SkillText: bar.AddSkillText(text, GetIcon(bar.Player, signal)); break;
            case HeadBarTextType.TechText: bar.AddTechText(text); break;
            case HeadBarTextType.MiniText: bar.AddMiniText(text); break;
            case HeadBarTextType.Perfect: bar.AddPerfectText(text); break;
            case HeadBarTextType.StrategyText: bar.AddStrategyText(text, (int)signal.B); break;
            case var number: bar.AddFloatingText((int)signal.B, number); break;
        }
    }

    /// <summary>The icon of his own skill, or else the one that came with the text.</summary>
    string GetIcon(MatchPlayer player, in MatchSignal signal) =>
        PlayerHubMgr.GetKeySkill(player) is { } skill && skill.displayName == signal.Text
        && match.Tables.GetPlayerSkillListByID(skill.skillId) is { } row ? row.ShowUI : signal.Text2;

    internal void ShowStaminaChange(MatchSignal signal)
    {
        if (FindHeadBar(signal) is not { } bar) return;
        bar.AddStrengthChange((int)signal.A, (HeadBarTextType)signal.B);
        if (signal.A < 0 && match.GetUserSide() == signal.Side && bar.Player == PlayerHubMgr.GetUserPlayer(match))
            After(1, hud.Tutorial.OnFatigueTipTimer);
    }

    internal void PutHeadBars(bool live)
    {
        // A tutorial page already says everything.
        if (!live || IsCloseUp || hud.Tutorial.ActiveLayers.HasFlag(TutorialLayers.Page))
        {
            HideAll();
            return;
        }
        MatchPlayer? steered = match.GetUserSide() >= 0 ? PlayerHubMgr.GetUserPlayer(match) : null;
        MatchPlayer? next = steered == null || hud.Keys.ContrlType != ControlMode.Defence
            ? null : match.GetLocalTeam().GetSwitchCandidate();
        if (next == steered) next = null;
        string nextKey = GetSwitchKey(next);
        bool lines = GameSettings.Instance.IsCursorMode && match.Options.ShowPlayerInfo;
        textPositions.Clear();
        PlayerHeadBar? ownBar = null, nextBar = null;
        foreach (PlayerHeadBar one in headBars)
            if (one.Player == steered) ownBar = one;
            else if (one.Player == next) nextBar = one;
        if (ownBar != null)
        {
            (ownBar.Tip, ownBar.HasTouchControls) = (hud.Tutorial.GetTip(), hud.TouchControls.AreShown);
            ownBar.TipMotion = hud.Lesson.guideKey == null ? -1 : hud.Lesson.guideBtnType;
            if (Input.Pressed("Skill") && PlayerHubMgr.GetKeySkill(steered!) is { } skill && !skill.IsActive()
                && !skill.IsRageEnough()) ownBar.ShowStaminaShortage();
            ownBar.Put2D(ownHead, true, null, lines, textPositions);
            if (ownBar.Place is { } own) textPositions.Add(own);
        }
        nextBar?.Put2D(otherHeads, false, nextKey, lines, textPositions);
        if (nextBar?.Place is { } second) textPositions.Add(second);
        // Texts about what a player does take precedence over names.
        namePositions.Clear();
        namePositions.AddRange(textPositions);
        foreach (PlayerHeadBar one in headBars)
            if (one.HasText && one != ownBar && one != nextBar && one.Place is { } position) namePositions.Add(position);
        foreach (PlayerHeadBar one in headBars)
        {
            if (one == ownBar || one == nextBar) continue;
            bool hasText = one.HasText;
            one.Put2D(otherHeads, false, null, lines, hasText ? textPositions : namePositions);
            // When two neighbours do something at the same time, only one text is shown.
            if (one.Place is { } position) (hasText ? textPositions : namePositions).Add(position);
        }
    }

    /// <summary>The key that switches to the next player. It disappears once the user has seen it often enough; the player's
    /// marker remains.</summary>
    string GetSwitchKey(MatchPlayer? next)
    {
        ulong now = match.GetMatchClock();
        if (next != null && now > nextPlayerSeenAt + 3000) hintsLeft = GameSettings.Instance.GetHints(HintKind.NextMan);
        if (next != null && now > nextPlayerSeenAt + 3000 && hintsLeft > 0) GameSettings.Instance.UseHint(HintKind.NextMan);
        if (next != null) nextPlayerSeenAt = now;
        return hintsLeft > 0 ? keyGuide.TipFor(ButtonFunction.e_ButtonFunction_Switch) : "";
    }
}
