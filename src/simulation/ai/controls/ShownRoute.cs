namespace Simulation;

/// <summary>The line on the pitch that shows a user where a pass goes, or which opponent is being pressed. Only the local user
/// sees it, but both machines of an online match keep track.</summary>
struct ShownRoute
{
    bool isPass, isPress;

    /// <summary>Shows the line from the passer to the receiver. `crossTarget`: where a cross will land.</summary>
    public void ShowPass(MatchPlayer passer, MatchPlayer? receiver, PlayerActionType action, FixVector3 crossTarget = default)
    {
        if (receiver == null) return;
        isPass = true;
        isPress = false;
        Show(passer, receiver, action, crossTarget);
    }

    public void ShowPress(MatchPlayer presser, MatchPlayer opponent)
    {
        if (isPress) return;
        isPress = true;
        isPass = false;
        Show(presser, opponent, PlayerActionType.None, default);
    }

    static void Show(MatchPlayer from, MatchPlayer to, PlayerActionType action, FixVector3 spot) =>
        SignalLocalUser(from.GetTeam(), new MatchSignal(MatchSignalKind.PassRoute, from.GetTeamIndex(), from.GetPlayerIndex(),
            to.GetPlayerIndex(), (int)action, spot.x, spot.y));

    public void HidePress(MatchTeam team)
    {
        if (isPress) Hide(team);
    }

    public void Hide(MatchTeam team)
    {
        if (!isPass && !isPress) return;
        isPass = isPress = false;
        SignalLocalUser(team, new MatchSignal(MatchSignalKind.PassRouteHidden));
    }

    static void SignalLocalUser(MatchTeam team, in MatchSignal signal)
    {
        var match = team.GetMatch();
        if (match.GetUserSide() == team.GetIndex()) match.Signals.Send(signal);
    }
}
