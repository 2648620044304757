using Simulation;

namespace Game;

/// The large cloth over the home end. It is held up until the match begins, then it goes down over people's heads.
public sealed class HomeBanner : Component
{
    /// Seconds: after the kick-off it stays so long, and then so long until it is down.
    const float stays = 2.5f, falls = 5;

    Model cloth = null!;
    float since = -1;
    bool dressed;

    protected override void OnStart()
    {
        cloth = Node.Need<Model>();
        Launch.Instance?.Signals.On(MatchSignalKind.PlayResumes, this, _ => since = Math.Max(since, 0));
    }

    protected override void OnUpdate()
    {
        if (!dressed) Dress();
        if (since < 0) return;
        since += App.Delta;
        float down = Math.Clamp((since - stays) / falls, 0, 1);
        cloth.Material.Set("raised", 1 - down * down * (3 - 2 * down));
        Node.Active = down < 1;
    }

    void Dress()
    {
        if (Launch.Instance.Alive()?.Match is not { } match) return;
        dressed = true;
        string crest = "PlayerModel/Logo_n/" + match.Tables.GetUserPicByID(match.GetTeam(0)!.GetTeamData().Icon)?.Pic;
        if (Assets.Has<Texture>(crest)) cloth.Material.Set("crest", Assets.Load<Texture>(crest));
    }
}
