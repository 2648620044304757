namespace Simulation;

public enum OfficialType
{
    e_OfficialType_Referee = 0,
    e_OfficialType_Linesman = 1,
}

/// <summary>The referee or a linesman: a figure without team and stats.</summary>
public sealed class MatchOfficial : MatchPlayerBase
{
    public readonly OfficialType officialType;

    /// <summary>`playerIndex`: 1 for the referee, 2 and 3 for the linesmen.</summary>
    public MatchOfficial(int playerIndex, OfficialType officialType, MatchSimulation match, PlayerData playerData)
        : base(playerIndex, match, playerData) => this.officialType = officialType;

    internal void ActivateFigure(AnimationLibrary library, int bodyIndex)
    {
        active = true;
        body = new HumanoidBase(this, match, library, 0, bodyIndex);
        body.SetPositionAndDirection(default, default);
        defaultController = new MatchOfficialController(match);
        defaultController.SetOwner(this);
    }

    /// <summary>The controller that moves the official; `null`: the match has no officials.</summary>
    internal MatchOfficialController? GetArrangerController() => defaultController as MatchOfficialController;

    public override void Step(int phase, int index) => body.Process(0, 0);
}
