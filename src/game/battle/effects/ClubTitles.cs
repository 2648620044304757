using Simulation;

namespace Game;

/// What a club has won is worn by the man of it who is shown: whom the person steers, and who plays for the other side at the moment.
public sealed class ClubTitles : Component
{
    MatchSimulation match = null!;
    MatchScene scene = null!;
    readonly string[] names = ["", ""];
    readonly MatchPlayer?[] players = [null, null];
    readonly Node?[] shown = [null, null];

    public override int Order => 40;

    internal static void Make(MatchSimulation match, MatchScene scene, Node parent)
    {
        string[] names = [match.GetTeam(0)!.GetTeamData().GetClubTitleEffect(), match.GetTeam(1)!.GetTeamData().GetClubTitleEffect()];
        if (Array.TrueForAll(names, PlayerEffectManager.IsNoEffect)) return;
        parent.Add<ClubTitles>(one =>
        {
            (one.match, one.scene) = (match, scene);
            names.CopyTo(one.names, 0);
        });
    }

    protected override void OnLateUpdate()
    {
        for (int side = 0; side < 2; side++)
        {
            MatchPlayer? player = names[side] == "" || match.IsPlayback() ? null : PlayerHubMgr.Steered(match.GetTeam(side)!);
            if (player != players[side]) ShowClubTitleEffect(side, player);
        }
    }

    void ShowClubTitleEffect(int side, MatchPlayer? player)
    {
        PlayerEffects.Release(names[side], shown[side]);
        players[side] = player;
        shown[side] = player == null || scene.Find(player)?.Rig is not { } rig ? null
            : PlayerEffects.Spawn(names[side], rig.GetEffectRoot(), rig, scene.ColourOf(side));
    }
}
