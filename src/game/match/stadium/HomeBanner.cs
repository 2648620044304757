using Simulation;

namespace Game;

/// <summary>The large banner over the home end. It is held up until the match begins, then lowered over people's heads.</summary>
public sealed class HomeBanner : MatchComponent
{
    /// <summary>Seconds of play until the banner is lowered, and seconds that the lowering takes.</summary>
    const float lowerDelay = 2.5f, lowerDuration = 5;

    Model cloth = null!;
    bool hasCrest;

    protected override void OnStart() => cloth = Node.Require<Model>();

    protected override void OnUpdate()
    {
        if (Match is not { } match) return;
        if (!hasCrest) SetCrest(match);
        float down = Math.Clamp((match.GetMatchClock() / 1000f - lowerDelay) / lowerDuration, 0, 1);
        cloth.Material.Set("raised", 1 - down * down * (3 - 2 * down));
        // The banner is already down if the match starts later than at kick-off.
        Node.Active = down < 1;
    }

    void SetCrest(MatchSimulation match)
    {
        hasCrest = true;
        if (TeamLook.GetCrest(match, match.GetTeam(0)!.GetTeamData()) is { } crest)
            cloth.Material.Set("crest", crest);
    }
}
