namespace Simulation;

/// <summary>The referee or a linesman. He has no side, no stats and no say in who wins.</summary>
public sealed class MatchOfficial : MatchPlayerBase
{
    public readonly OfficialType officialType;

    /// <summary>Index 1: the referee, 2 and 3: the linesmen.</summary>
    public MatchOfficial(int playerIndex, OfficialType officialType, MatchSimulation match, PlayerData playerData)
        : base(playerIndex, match, playerData) => this.officialType = officialType;

    public void ActivateFigure(AnimationLibrary library, int bodyIndex)
    {
        active = true;
        body = new HumanoidBase(this, match, library, 0, bodyIndex);
        body.SetPositionAndDirection(default, default);
        defaultController = new MatchOfficialController(match);
        defaultController.SetOwner(this);
    }

    /// <summary>Who sends him where; none where no officials are wanted.</summary>
    public MatchOfficialController? GetArrangerController() => defaultController as MatchOfficialController;

    public override void Step(int phase, int index) => body.Process(0, 0);
}
