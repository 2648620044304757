using Simulation;

namespace Game;

/// Gives a model its player's head, skin, shirt, crest and number.
static class PlayerKit
{
    const string shirt = "PlayerModel/Shirt/", logo = "PlayerModel/Logo_n/", number = "PlayerModel/Number/Low/number_";

    public static void Dress(Node model, MatchPlayer player, bool keeper)
    {
        PlayerData data = player.GetPlayerData();
        TeamData team = player.GetTeamData();
        PutHeadOn(model, data.Headnum);
        if (Part(model, "body") is { } skin) skin.Color = Colour(data.Skincolor);
        string look = keeper ? team.KeeperShirt : team.Shirt, detail = Engine.Quality.Level == 2 ? "High_n/" : "Low_n/";
        if (Part(model, "shirt") is { } cloth) cloth.Texture = Assets.Load<Texture>(shirt + detail + look);
        if (Part(model, "label") is { } crest) crest.Texture = Assets.Load<Texture>(logo + CrestOf(player.GetMatch(), team));
        if (Part(model, "number") is { } back)
        {
            back.Texture = Assets.Load<Texture>(number + data.Number);
            back.Color = Colour(keeper ? team.KeeperShirtNoColor : team.ShirtNoColor);
        }
        if (model.Find<Node>("Position/leader") is { } band) band.Active = data.DatabaseID == team.LeaderDatabaseID;
    }

    static Material? Part(Node model, string name) => model.Find<Model>("Position/" + name)?.Material;

    static Color Colour(FloatColor colour) => new(colour.r, colour.g, colour.b, colour.a);

    static string CrestOf(MatchSimulation match, TeamData team)
    {
        if (match.Tables.GetUserPicByID(team.Icon) is { } row) return row.Pic;
        MatchDebugLog.Log("UserPic 不包含队徽id = {0}", team.Icon);
        return "default";
    }

    static void PutHeadOn(Node model, int head)
    {
        if (model.Find<Node>("Position") is not { } place) return;
        foreach (string own in (string[])["Position/head_skin", "body/middle/Spine1", "body/middle/spine/neck/Neck_Head"])
            if (model.Find<Node>(own) is { } part) part.Active = false;
    }
}
