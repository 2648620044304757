using Simulation;

namespace Game;

/// <summary>What lies on the grass: crests, lines of trained moves, the route of a pass, the ring under the man who is
/// steered.</summary>
public sealed class GrassMarks : MatchPart
{
    /// <summary>So long the crests lie on the grass at most.</summary>
    const float logoTime = 8;

    internal PitchBoard teamLogo = null!;
    internal readonly TacticLineView[] tacticLines = new TacticLineView[2];
    internal BallRoute? ballRoute;
    internal PlayerHubMgr? playerHubMgr;

    internal override void Listen()
    {
        On(MatchSignalKind.PassRoute, ShowRoute);
        On(MatchSignalKind.PassRouteHidden, _ => HideRoute());
        On(MatchSignalKind.SkillTip, ShowSkillTip);
        On(MatchSignalKind.ReplayBegins, _ => HideAll());
    }

    internal override void Begin() => InitGrass();

    internal override void Put(bool live)
    {
        if (playerHubMgr != null)
            (playerHubMgr.ShowsRing, playerHubMgr.Defends) = (GameSettings.Instance.CursorMode, hud.Keys.Defends);
        if (!live)
        {
            HideAll();
            return;
        }
        playerHubMgr?.PutUI();
        ballRoute?.Put2D();
        foreach (TacticLineView lines in tacticLines) lines.UpdateLines();
    }

    internal override void End()
    {
        base.End();
        HideAll();
    }

    void HideAll()
    {
        playerHubMgr?.HideUI();
        ballRoute?.Hide2D();
        foreach (TacticLineView lines in tacticLines) lines.Clear();
    }

    /// <summary>What lies on the grass is drawn in the order in which it is made; what flies above it comes last.</summary>
    internal void InitGrass()
    {
        MatchScene scene = launch.Scene!;
        int side = Math.Max(0, match.GetUserSide());
        teamLogo = PitchBoard.Make(match, looks);
        SkillAreaTips.Make(chalk);
        tacticLines[1 - side] = TacticLineView.Make(match, scene, 1 - side, new(looks[1 - side].Color));
        tacticLines[side] = TacticLineView.Make(match, scene, side, chalk);
        if (match.GetUserSide() < 0) return;
        ballRoute = BallRoute.Make(scene, chalk);
        playerHubMgr = PlayerHubMgr.Make(match, scene, chalk);
        ballRoute.MakeFlight();
    }

    void HideTeamLogo() => teamLogo.ShowTeamLogo(false);

    internal void ShowTeamLogo(bool show)
    {
        teamLogo.ShowTeamLogo(show);
        if (show) After(logoTime, HideTeamLogo);
        else Cancel(HideTeamLogo);
    }

    internal void ShowRoute(MatchSignal signal)
    {
        if (signal.Side != match.GetUserSide()) return;
        var kind = (PlayerActionType)signal.A;
        MatchPlayer? from = match.FindPlayerById(signal.Player), to = match.FindPlayerById(signal.OtherPlayer);
        if (from != null && GameSettings.Instance.CursorMode) ballRoute?.Show(from, to, kind);
    }

    internal void ShowSkillTip(MatchSignal signal)
    {
        if (playerHubMgr == null || signal.Side != match.GetUserSide()
            || PlayerHubMgr.Steered(match).GetPlayerIndex() != signal.Player) return;
        if (signal.A == 1) playerHubMgr.AddSkillUITips(signal.Text, (int)signal.C, (ulong)signal.B);
        else playerHubMgr.RemoveSkillUITips(signal.Text);
    }

    internal void HideRoute()
    {
        // The referee wipes everything away.
        if (!match.IsClockRunning()) ballRoute?.Reset();
        else ballRoute?.Hide();
    }

    internal void ShowWay()
    {
        // There is no room for both on the grass.
        teamLogo.ShowTeamLogo(false);
        teamLogo.ShowWay(match.GetUserSide(), chalk.Colour);
    }
}
