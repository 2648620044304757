using Simulation;

namespace Game;

/// <summary>Names, stamina bars and floating texts above the players' heads.</summary>
public sealed class HeadBars : MatchPart
{
    internal readonly FloatingTipsManager tips = new();
    internal readonly List<PlayerHeadBar> headBars = [];
    Widget canvas = null!;
    Node otherHeads = null!, ownHead = null!;
    /// <summary>Positions that are already taken: `headPlaces` by more important texts, `namePlaces` also by names.</summary>
    readonly List<Vector2> headPlaces = [], namePlaces = [];
    ulong nextSeen;
    int nextLeft;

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
        canvas = PrefabOver(SceneBattleResManager.MatchCanvasName, main.Node);
        canvas.Node.Index = 0;
        otherHeads = canvas.Node.Need<Node>("SkillTextRoot/others");
        ownHead = canvas.Node.Need<Node>("SkillTextRoot/own");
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

    internal PlayerHeadBar? GetHeadBar(MatchPlayer man) => headBars.Find(one => one.Player == man);

    internal void AddHeadBarText(MatchSignal signal)
    {
        string text = signal.Text == "" ? "" : LTLocalization.GetText(signal.Text);
        if (FindHeadBar(signal) is not { } bar) return;
        switch ((HeadBarTextType)signal.A)
        {
            case HeadBarTextType.SkillText: bar.AddSkillText(text, PictureOf(bar.Player, signal)); break;
            case HeadBarTextType.TechText: bar.AddTechText(text); break;
            case HeadBarTextType.MiniText: bar.AddMiniText(text); break;
            case HeadBarTextType.Perfect: bar.AddPerfectText(text); break;
            case HeadBarTextType.StrategyText: bar.AddStrategyText(text, (int)signal.B); break;
            case var number: bar.AddFloatingText((int)signal.B, number); break;
        }
    }

    /// <summary>The icon of his own skill, or else the one that came with the text.</summary>
    string PictureOf(MatchPlayer man, in MatchSignal signal) =>
        PlayerHubMgr.SkillOf(man) is { } skill && skill.displayName == signal.Text
        && match.Tables.GetPlayerSkillListByID(skill.skillId) is { } row ? row.ShowUI : signal.Text2;

    internal void ShowStaminaChange(MatchSignal signal)
    {
        if (FindHeadBar(signal) is not { } bar) return;
        bar.AddStrengthChange((int)signal.A, (HeadBarTextType)signal.B);
        if (signal.A < 0 && match.GetUserSide() == signal.Side && bar.Player == PlayerHubMgr.Steered(match))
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
        MatchPlayer? steered = match.GetUserSide() >= 0 ? PlayerHubMgr.Steered(match) : null;
        MatchPlayer? next = steered == null || hud.Keys.ContrlType != ControlMode.Defence
            ? null : match.GetLocalTeam().GetSwitchCandidate();
        if (next == steered) next = null;
        string nextKey = NextManKey(next);
        bool lines = GameSettings.Instance.IsCursorMode && match.Options.ShowPlayerInfo;
        headPlaces.Clear();
        PlayerHeadBar? ownBar = null, nextBar = null;
        foreach (PlayerHeadBar one in headBars)
            if (one.Player == steered) ownBar = one;
            else if (one.Player == next) nextBar = one;
        if (ownBar != null)
        {
            (ownBar.Tip, ownBar.AvoidsFingers) = (hud.Tutorial.GetTip(), hud.Fingers.AreShown);
            ownBar.TipMotion = hud.Lesson.guideKey == null ? -1 : hud.Lesson.guideBtnType;
            if (Input.Pressed("Skill") && PlayerHubMgr.SkillOf(steered!) is { } skill && !skill.IsActive()
                && !skill.IsRageEnough()) ownBar.ShowStaminaShortage();
            ownBar.Put2D(ownHead, true, null, lines, headPlaces);
            if (ownBar.Place is { } own) headPlaces.Add(own);
        }
        nextBar?.Put2D(otherHeads, false, nextKey, lines, headPlaces);
        if (nextBar?.Place is { } second) headPlaces.Add(second);
        // Texts about what somebody does take precedence over names.
        namePlaces.Clear();
        namePlaces.AddRange(headPlaces);
        foreach (PlayerHeadBar one in headBars)
            if (one.Tells && one != ownBar && one != nextBar && one.Place is { } told) namePlaces.Add(told);
        foreach (PlayerHeadBar one in headBars)
        {
            if (one == ownBar || one == nextBar) continue;
            bool tells = one.Tells;
            one.Put2D(otherHeads, false, null, lines, tells ? headPlaces : namePlaces);
            // When two neighbours do something at the same time, only one text is shown.
            if (one.Place is { } place) (tells ? headPlaces : namePlaces).Add(place);
        }
    }

    /// <summary>The key that switches to the next player. Once the user has seen it often enough, only his marker is
    /// left.</summary>
    string NextManKey(MatchPlayer? next)
    {
        ulong now = match.GetMatchClock();
        if (next != null && now > nextSeen + 3000) nextLeft = GameSettings.Instance.GetHints(HintKind.NextMan);
        if (next != null && now > nextSeen + 3000 && nextLeft > 0) GameSettings.Instance.UseHint(HintKind.NextMan);
        if (next != null) nextSeen = now;
        return nextLeft > 0 ? keyGuide.TipFor(ButtonFunction.e_ButtonFunction_Switch) : "";
    }
}
