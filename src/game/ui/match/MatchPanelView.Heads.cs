using Simulation;

namespace Game;

// Lines over heads.
public sealed partial class MatchPanelView
{
    readonly FloatingTipsManager tips = new();
    readonly List<PlayerHeadBar> headBars = [];
    Node otherHeads = null!, ownHead = null!;

    void InitHeadBars(MatchSimulation match)
    {
        otherHeads = main.Node.Need<Node>("SkillTextRoot/others");
        ownHead = main.Node.Need<Node>("SkillTextRoot/own");
        tips.InitPools(main.Node);
        foreach (MatchPlayerView view in launch.Scene!.Players)
            headBars.Add(new(view, match, tips, chalk.Colour));
    }

    PlayerHeadBar? FindHeadBar(in MatchSignal signal)
    {
        foreach (PlayerHeadBar one in headBars)
            if (one.Player.GetPlayerIndex() == signal.Player && one.Player.GetTeamIndex() == signal.Side) return one;
        return null;
    }

    void AddHeadBarText(MatchSignal signal)
    {
        string text = signal.Text == "" ? "" : LTLocalization.GetText(signal.Text);
        FindHeadBar(signal)?.AddText((HeadBarTextType)signal.A, text, (int)signal.B);
    }

    void ShowStaminaChange(MatchSignal signal)
    {
        if (FindHeadBar(signal) is not { } bar) return;
        bar.AddStrengthChange((int)signal.A, (HeadBarTextType)signal.B);
        if (signal.A < 0 && match!.GetUserSide() == signal.Side && bar.Player == PlayerHubMgr.Steered(match))
            After(1, TellOfTiredLegs);
    }

    static MatchDirector? Director => CameraFollow.Instance.Alive()?.Node.Find<MatchDirector>();

    /// <summary>At set pieces seen from behind the ball and in close-ups nobody has anything over his head.</summary>
    bool IsCloseUp =>
        CameraFollow.Instance is { } camera
            && (camera.GetStop() && activeLayers.HasFlag(TutorialLayers.Page) == false
                || Director?.IsAway == true
        || camera.CameraMoveType is ECameraMove.FreeKickview or ECameraMove.Cornerview or ECameraMove.Penaltyview);

    void PutHeadBars(bool live)
    {
        // A page says it all.
        if (!live || IsCloseUp || activeLayers.HasFlag(TutorialLayers.Page))
        {
            foreach (PlayerHeadBar one in headBars) one.Hide2D();
            return;
        }
        MatchPlayer? steered = match!.GetUserSide() >= 0 ? PlayerHubMgr.Steered(match) : null;
        MatchPlayer? next = steered == null || keyMode != ControlMode.Defence ? null : match.GetLocalTeam().GetSwitchCandidate();
        if (next == steered) next = null;
        string nextKey = NextManKey(next);
        bool lines = GameSettings.Instance.IsCursorMode;
        headPlaces.Clear();
        PlayerHeadBar? ownBar = null, nextBar = null;
        foreach (PlayerHeadBar one in headBars)
            if (one.Player == steered) ownBar = one;
            else if (one.Player == next) nextBar = one;
        if (ownBar != null)
        {
            ownBar.Tip = GetTip();
            ownBar.TipMotion = guideKey == null ? -1 : guideBtnType;
            ownBar.Put2D(ownHead, true, null, lines, headPlaces);
            if (ownBar.Place is { } own) headPlaces.Add(own);
        }
        nextBar?.Put2D(otherHeads, false, nextKey, lines, headPlaces);
        if (nextBar?.Place is { } second) headPlaces.Add(second);
        // What somebody does is more than who another one is.
        namePlaces.Clear();
        namePlaces.AddRange(headPlaces);
        foreach (PlayerHeadBar one in headBars)
            if (one.Tells && one != ownBar && one != nextBar && one.Place is { } told) namePlaces.Add(told);
        foreach (PlayerHeadBar one in headBars)
        {
            if (one == ownBar || one == nextBar) continue;
            bool tells = one.Tells;
            one.Put2D(otherHeads, false, null, lines, tells ? headPlaces : namePlaces);
            // Of two who do something side by side, one is told.
            if (one.Place is { } place) (tells ? headPlaces : namePlaces).Add(place);
        }
    }

    /// <summary>Where lines stand that matter more than those that come after them.</summary>
    readonly List<Vector2> headPlaces = [], namePlaces = [];

    /// <summary>The key that brings the next man; after some times his mark alone says it.</summary>
    string NextManKey(MatchPlayer? next)
    {
        ulong now = match!.GetMatchClock();
        if (next != null && now > nextSeen + 3000) nextLeft = GameSettings.Instance.GetHints(HintKind.NextMan);
        if (next != null && now > nextSeen + 3000 && nextLeft > 0) GameSettings.Instance.UseHint(HintKind.NextMan);
        if (next != null) nextSeen = now;
        return nextLeft > 0 ? keyGuide.TipFor(ButtonFunction.e_ButtonFunction_Switch) : "";
    }

    ulong nextSeen;
    int nextLeft;
}
