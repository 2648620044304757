namespace Simulation;

public enum OfficialsVisibility
{
    Normal,
    /// <summary>A replay is running: no officials are visible.</summary>
    Paused,
    /// <summary>The linesmen would block the view of the corner.</summary>
    Corner,
}

/// <summary>The referee and his two linesmen.</summary>
public sealed class MatchOfficialsCrew : Undoable
{
    [Scratch] readonly MatchSimulation match;
    /// <summary>The referee first.</summary>
    readonly MatchOfficial[] officials;
    readonly bool officialsEnabled;

    public MatchOfficialsCrew(MatchSimulation match)
    {
        this.match = match;
        officialsEnabled = match.Options.IsShowReferee;
        // The officials must be fit enough to keep up with play.
        var officialData = new PlayerData(match.Tables, 1);
        foreach (var ability in (ReadOnlySpan<PlayerProperty>)
            [PlayerProperty.PhyVelocity, PlayerProperty.PhyAcceleration, PlayerProperty.PhyAgility])
            officialData.SetStat((int)ability, SFix.kDotEight, true);
        officials =
        [
            new MatchOfficial(1, OfficialType.e_OfficialType_Referee, match, officialData),
            new MatchOfficial(2, OfficialType.e_OfficialType_Linesman, match, officialData),
            new MatchOfficial(3, OfficialType.e_OfficialType_Linesman, match, officialData),
        ];
        if (!officialsEnabled) return;
        for (int i = 0; i < officials.Length; i++) officials[i].ActivateFigure(match.GetAnimationLibrary(), i + 1);
        PlaceOfficials(default);
    }

    /// <summary>Places the officials before play begins: the referee near the ball, the linesmen in their halves.</summary>
    internal void PlaceOfficials(FixVector3 ball)
    {
        if (!officialsEnabled) return;
        Referee.PlaceAndFace(GetRefereePosition(ball), ball);
        officials[1].PlaceAndFace(new FixVector3(250000, -365000, 0), ball);
        officials[2].PlaceAndFace(new FixVector3(-250000, 365000, 0), ball);
    }

    /// <summary>Returns where the referee stands at a restart: between the ball and the centre of the pitch, or near the centre
    /// beside the ball.</summary>
    static FixVector3 GetRefereePosition(FixVector3 ball)
    {
        const long centreRadius = 300000, offset = 100000;
        FixVector3 position = ball.FlattenZ();
        return position.Magnitude() < centreRadius ? position + new FixVector3(offset, -offset, 0) : position * 6 / 10;
    }

    public MatchOfficial Referee => officials[0];
    internal ReadOnlySpan<MatchOfficial> Linesmen => officials.AsSpan(1);
    public bool IsEnabled => officialsEnabled;

    /// <summary>The linesman who is flagging an offside; `null`: neither.</summary>
    public MatchOfficial? FlaggingLinesman
    {
        get
        {
            MatchReferee referee = match.GetReferee();
            if (!officialsEnabled || !referee.IsOffsideFlagged) return null;
            int watched = officials[1].GetArrangerController()!.GetWatchedSide();
            return officials[watched == referee.GetRestartState().takerSide ? 1 : 2];
        }
    }

    public void Step()
    {
        if (!officialsEnabled) return;
        // When the players are placed for a restart, so are the officials.
        RestartState restart = match.GetReferee().GetRestartState();
        if (restart.active && match.GetMatchTimeMs() == restart.startTime)
        {
            Referee.PlaceAndFace(GetRefereePosition(restart.position), restart.position);
            foreach (var linesman in Linesmen)
            {
                FixVector3 position = linesman.GetArrangerController()!.GetLinesmanPosition();
                linesman.PlaceAndFace(position, position.WithY(0));
            }
        }
        foreach (var official in officials) official.Step(0, 0);
    }

    internal void AppendOfficials(List<MatchPlayerBase> figures) => figures.AddRange(officials);

    // Rendering

    [Scratch] public OfficialsVisibility Visibility { get; private set; }

    public void BeginFrame(ulong stamp)
    {
        if (!officialsEnabled) return;
        foreach (var official in officials) official.BeginFrame(stamp);
    }

    public void EndFrame(ulong stamp)
    {
        if (!officialsEnabled) return;
        foreach (var official in officials) official.EndFrame(stamp);
    }

    /// <summary>Decides which officials are visible. Call once per frame.</summary>
    public void UpdateVisibility()
    {
        if (match.IsPlayback())
            Visibility = OfficialsVisibility.Paused;
        else if (!match.IsHoldFlagSet() && match.GetReferee().GetRestartState().kind == SetPieceType.Corner
            || match.IsPlayStopped() && match.GetSetPieceType() == SetPieceType.Corner)
            Visibility = OfficialsVisibility.Corner;
        else if (match.GetMatchTimeMs() - match.GetHistoryBaseTime() > GameDefines.kLinemenDelay)
            Visibility = OfficialsVisibility.Normal;
    }

    // Officials decide anew in every step, so only their bodies need snapshots.
    protected override void AddParts(List<ISnapshots> parts)
    {
        if (!officialsEnabled) return;
        foreach (var official in officials) parts.Add(official.GetBody());
    }
}
