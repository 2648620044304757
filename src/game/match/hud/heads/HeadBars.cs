using Simulation;

namespace Game;

/// <summary>Names, stamina bars and floating texts above the players' heads.</summary>
public sealed class HeadBars : MatchPart
{
    readonly FloatingTipsManager tips = new();
    readonly List<PlayerHeadBar> headBars = [];
    Widget canvas = null!;
    Node otherHeads = null!, ownHead = null!;
    /// <summary>Screen positions that are already taken: `textPositions` by more important texts, `namePositions` also by
    /// names.</summary>
    readonly List<Vector2> textPositions = [], namePositions = [];
    ulong nextPlayerSeenAt;
    int hintsLeft, chargeBefore;
    /// <summary>Time (`App.Now`) until which a shot is praised.</summary>
    double perfectUntil;

    internal override void Listen()
    {
        On(MatchSignalKind.HeadBarText, AddHeadBarText);
        On(MatchSignalKind.StaminaChange, ShowStaminaChange);
        On(MatchSignalKind.ShotSound, PraiseShot);
        On(MatchSignalKind.RestartBegins, _ => { foreach (PlayerHeadBar bar in headBars) bar.ResetForRestart(); });
        On(MatchSignalKind.ReplayBegins, _ =>
        {
            HideAll();
            canvas.Visible = false;
        });
    }

    protected override void OnDestroy() => tips.ClearPools();

    void HideAll()
    {
        foreach (PlayerHeadBar bar in headBars) bar.Hide2D();
    }

    internal override void Begin()
    {
        canvas = MakePreloadedFullScreen(SceneBattleResManager.MatchCanvasName, main.Node);
        canvas.Node.Index = 0;
        otherHeads = canvas.Node.Require<Node>("SkillTextRoot/others");
        ownHead = canvas.Node.Require<Node>("SkillTextRoot/own");
        tips.InitPools(match.Pools);
        foreach (MatchPlayerView view in launch.Scene!.Players)
            headBars.Add(new(view, match, tips, style.Colour));
    }

    PlayerHeadBar? FindHeadBar(in MatchSignal signal)
    {
        foreach (PlayerHeadBar bar in headBars)
            if (bar.Player.GetPlayerIndex() == signal.Player && bar.Player.GetTeamIndex() == signal.Side) return bar;
        return null;
    }

    internal PlayerHeadBar? GetHeadBar(MatchPlayer? player)
    {
        foreach (PlayerHeadBar bar in headBars)
            if (bar.Player == player) return bar;
        return null;
    }

    void AddHeadBarText(MatchSignal signal)
    {
        if (FindHeadBar(signal) is not { } bar) return;
        string text = signal.Text == "" ? "" : LTLocalization.GetText(signal.Text);
        switch ((HeadBarTextType)signal.A)
        {
            case HeadBarTextType.SkillText: bar.Texts.AddSkillText(text, GetIcon(bar.Player, signal)); break;
            case HeadBarTextType.TechText: bar.Texts.AddTechText(text); break;
            case HeadBarTextType.MiniText: bar.Texts.AddMiniText(text); break;
            case HeadBarTextType.Perfect: bar.Texts.AddPerfectText(text); break;
            case var number: bar.Texts.AddFloatingText((int)signal.B, number); break;
        }
    }

    /// <summary>Returns the icon of the player's own skill, or else the one that came with the text.</summary>
    string GetIcon(MatchPlayer player, in MatchSignal signal) =>
        player.GetKeySkill() is { } skill && skill.displayName == signal.Text
        && match.Tables.GetPlayerSkillListByID(skill.skillId) is { } row ? row.ShowUI : signal.Text2;

    void ShowStaminaChange(MatchSignal signal)
    {
        if (FindHeadBar(signal) is not { } bar) return;
        bar.AddStrengthChange((int)signal.A, (HeadBarTextType)signal.B);
        if (signal.A < 0 && match.GetUserSide() == signal.Side && bar.Player == match.GetUserPlayer())
            After(1, hud.Tutorial.OnFatigueTipTimer);
    }

    /// <summary>Detects that the user has released a kick just before the power bar turns red. If the kick is a shot, it is then
    /// praised.</summary>
    void WatchCharge()
    {
        // Charging times in ms that are praised, and maximum seconds between releasing the key and the shot.
        const int weakest = 560, strongest = 680;
        const double maxDelay = 0.6;
        int charge = hud.Grass.playerHubMgr?.ChargeValue ?? 0;
        if (charge == 0 && chargeBefore is >= weakest and <= strongest) perfectUntil = App.Now + maxDelay;
        chargeBefore = charge;
    }

    void PraiseShot(MatchSignal signal)
    {
        if (signal.Side != match.GetUserSide() || App.Now > perfectUntil) return;
        perfectUntil = 0;
        if (match.GetTeam(signal.Side)?.GetPlayers().Find(player => player.GetPlayerIndex() == signal.Player) is { } shooter)
            GetHeadBar(shooter)?.Texts.AddPerfectText(LTLocalization.GetText("Perfect"));
    }

    internal override void UpdateWidgets(bool live)
    {
        canvas.Visible = true;
        if (live) WatchCharge();
        // The text of a tutorial page replaces those above the heads.
        if (!live || hud.IsCloseUp || hud.TutorialPages.IsOpen)
        {
            HideAll();
            return;
        }
        MatchPlayer? controlled = match.GetUserSide() >= 0 ? match.GetUserPlayer() : null;
        MatchPlayer? next = controlled == null || hud.Keys.ContrlType != ControlMode.Defence
            ? null : match.GetLocalTeam().GetSwitchCandidate();
        if (next == controlled) next = null;
        string nextKey = GetSwitchKey(next);
        bool showsTexts = GameSettings.Instance.IsCursorMode && match.Options.ShowPlayerInfo;
        textPositions.Clear();
        // The controlled player comes first, then the one to whom the user would switch. All others make way for them.
        if (GetHeadBar(controlled) is { } ownBar)
        {
            PrepareOwnBar(ownBar);
            ownBar.Put2D(ownHead, true, null, showsTexts, textPositions);
            if (ownBar.TextPosition is { } position) textPositions.Add(position);
        }
        if (GetHeadBar(next) is { } nextBar)
        {
            nextBar.Put2D(otherHeads, false, nextKey, showsTexts, textPositions);
            if (nextBar.TextPosition is { } position) textPositions.Add(position);
        }
        UpdateOthers(controlled, next, showsTexts);
    }

    void PrepareOwnBar(PlayerHeadBar bar)
    {
        (bar.Tip, bar.HasTouchControls) = (hud.Tutorial.GetTip(), hud.TouchControls.AreShown);
        bar.TipMotion = hud.Lesson.RequestedKey == null ? -1 : hud.Lesson.Gesture;
        if (Input.Pressed("Skill") && bar.Player.GetKeySkill() is { } skill && !skill.IsActive() && !skill.IsRageEnough())
            bar.ShowStaminaShortage();
    }

    void UpdateOthers(MatchPlayer? controlled, MatchPlayer? next, bool showsTexts)
    {
        // Texts about what a player does take precedence over names.
        namePositions.Clear();
        namePositions.AddRange(textPositions);
        foreach (PlayerHeadBar bar in headBars)
            if (bar.Texts.IsShown && bar.Player != controlled && bar.Player != next && bar.TextPosition is { } position)
                namePositions.Add(position);
        foreach (PlayerHeadBar bar in headBars)
        {
            if (bar.Player == controlled || bar.Player == next) continue;
            bool hasText = bar.Texts.IsShown;
            bar.Put2D(otherHeads, false, null, showsTexts, hasText ? textPositions : namePositions);
            // When two neighbours do something at the same time, only one text is shown.
            if (bar.TextPosition is { } position) (hasText ? textPositions : namePositions).Add(position);
        }
    }

    /// <summary>Returns the key that switches to the next player, or "" once the user has seen it often enough. The player's
    /// marker remains.</summary>
    string GetSwitchKey(MatchPlayer? next)
    {
        ulong now = match.GetMatchClock();
        if (next != null && now > nextPlayerSeenAt + 3000) hintsLeft = GameSettings.Instance.GetRemainingHints(HintKind.NextMan);
        if (next != null && now > nextPlayerSeenAt + 3000 && hintsLeft > 0) GameSettings.Instance.UseHint(HintKind.NextMan);
        if (next != null) nextPlayerSeenAt = now;
        return hintsLeft > 0 ? keyGuide.TipFor(ButtonFunction.e_ButtonFunction_Switch) : "";
    }
}
