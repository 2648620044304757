using Simulation;

namespace Game;

/// <summary>Gives a model its player's head, skin, shirt, crest and number.</summary>
static class PlayerKit
{
    const string shirt = "PlayerModel/Shirt/", logo = "PlayerModel/Logo_n/";

    /// <summary>Dresses a model as a player. Returns the material of his face, or `null` if the model has none.</summary>
    public static Material? ApplyTeamKit(Node model, MatchPlayer player, bool keeper)
    {
        PlayerData data = player.GetPlayerData();
        TeamData team = player.GetTeamData();
        Material? face = AttachHead(model, data.Headnum, data);
        if (FindMaterial(model, "body") is { } skin) skin.Color = ToColor(data.Skincolor);
        string look = keeper ? team.KeeperShirt : team.Shirt, detail = Engine.Quality.Level == 2 ? "High_n/" : "Low_n/";
        if (FindMaterial(model, "shirt") is { } cloth)
        {
            cloth.Texture = LoadShirt(shirt + detail, look, GetCreases(data));
            cloth.Set("boots", GetBootColour(data));
        }
        if (FindMaterial(model, "label") is { } crest) crest.Texture = LoadCrest(GetCrestName(player.GetMatch(), team));
        if (FindMaterial(model, "number") is { } back)
        {
            SetNumber(back, int.TryParse(data.Number, out int number) ? number : 0);
            back.Color = ToColor(keeper ? team.KeeperShirtNoColor : team.ShirtNoColor);
        }
        if (FindMaterial(model, "name") is { } writing)
        {
            writing.Color = ToColor(keeper ? team.KeeperShirtNoColor : team.ShirtNoColor);
            writing.Set("letters", PackLetters(data.LastName, out int length));
            writing.Set("length", length);
        }
        if (model.Find<Node>("Position/leader") is { } band) band.Active = data.DatabaseID == team.LeaderDatabaseID;
        return face;
    }

    /// <summary>Selects a shirt number from the texture atlas. 0: no number.</summary>
    internal static void SetNumber(Material back, int number)
    {
        const float cell = 128, size = 116, whole = 1280, edge = (cell - size) / 2;
        back.Texture = Assets.Load<Texture>("PlayerModel/Number/Low");
        back.Tiling = new(size / whole);
        back.Offset = (new Vector2(number % 10, number / 10) * cell + new Vector2(edge)) / whole;
    }

    /// <summary>Chooses the kits, with the same result on both machines of an online match. `chosen`: the menus have already
    /// chosen the outfield players' shirts.</summary>
    internal static void ChooseKits(TeamData home, TeamData away, Config.Table tables, bool chosen)
    {
        if (!chosen)
        {
            var (first, second) = LuaFramework.MatchDataManager.CalculateTeamShirtType(home.ShirtIDPool, away.ShirtIDPool);
            home.SetTeamShirtData(first);
            away.SetTeamShirtData(second);
        }
        ChooseKeeperKits(home, away, tables);
    }

    /// <summary>Chooses goalkeeper kits whose colours differ from both teams, the referee and each other. Kits are named after
    /// their colours.</summary>
    static void ChooseKeeperKits(TeamData home, TeamData away, Config.Table tables)
    {
        string usedColour = "";
        foreach (TeamData team in (ReadOnlySpan<TeamData>)[home, away])
        {
            Config.TeamShirtDefine? best = null;
            int fewestFaults = int.MaxValue;
            foreach (Config.TeamShirtDefine row in tables.TeamShirt)
            {
                if (!row.KeeperType.StartsWith("keeper", StringComparison.Ordinal)) continue;
                string colour = GetColourName(row.KeeperType);
                bool clashes = colour == GetColourName(home.Shirt) || colour == GetColourName(away.Shirt)
                    || colour == GetColourName(GetOfficialShirt(home, away));
                int faults = (clashes ? 4 : 0) + (colour == usedColour ? 2 : 0) + (row.KeeperType == team.KeeperShirt ? 0 : 1);
                if (faults < fewestFaults) (best, fewestFaults) = (row, faults);
            }
            if (best == null) continue;
            (team.KeeperShirt, team.KeeperShirtNoColor) = (best.KeeperType, FloatColor.ColorFromList(best.KeeperNoColor));
            usedColour = GetColourName(best.KeeperType);
        }
    }

    /// <summary>Returns the officials' shirt: black, or yellow if a team plays in black.</summary>
    internal static string GetOfficialShirt(TeamData home, TeamData away) =>
        GetColourName(home.Shirt) == "black" || GetColourName(away.Shirt) == "black" ? "official_yellow" : "official_black";

    internal static string GetColourName(string kit) => kit[(kit.IndexOf('_') + 1)..];

    /// <summary>Loads the texture of a shirt or crest from packed files (there are none during development), or else from the
    /// game's own textures or an update.</summary>
    internal static Texture? LoadTexture(string folder, string name) =>
        LuaHelper.GetPlayerModelManager()?.GetTeamShirtorLogo(folder + name, name + ".tga")
            ?? Assets.Load<Texture>((Assets.Has<Texture>(folder + name) ? folder : UpdatePaths.ExtrasFolder + "/") + name);

    /// <summary>Loads a shirt texture, with the player's own creases if the kit has several variants.</summary>
    internal static Texture? LoadShirt(string folder, string kit, int creases) =>
        creases > 0 && Assets.Has<Texture>($"{folder}{kit}_{creases}")
            ? Assets.Load<Texture>($"{folder}{kit}_{creases}") : LoadTexture(folder, kit);

    /// <summary>Picks one of three variants of creases for the player's shirt.</summary>
    internal static int GetCreases(PlayerData data) => Pick(data, 1, 3);

    internal static Texture? LoadCrest(string name) => LoadTexture(logo, name);

    static Material? FindMaterial(Node model, string name) => model.Find<Model>("Position/" + name)?.Material;

    internal static Color ToColor(FloatColor colour) => new(colour.r, colour.g, colour.b, colour.a);
    internal static FloatColor ToFloatColor(Color colour) => new(colour.X, colour.Y, colour.Z, colour.W);

    static string GetCrestName(MatchSimulation match, TeamData team)
    {
        if (match.Tables.GetUserPicByID(team.Icon) is { } row) return row.Pic;
        MatchDebugLog.Log("UserPic 不包含队徽id = {0}", team.Icon); // no crest with this ID
        return "default";
    }

    static Material? AttachHead(Node model, int head, PlayerData data)
    {
        if (model.Find<Node>("Position") is not { } parent) return null;
        foreach (string path in (string[])["Position/head_skin", "body/middle/Spine1", "body/middle/spine/neck/Neck_Head"])
            if (model.Find<Node>(path) is { } part) part.Active = false;
        // The mesh combiner skips nodes with this name.
        parent = new("head_skin", parent);
        string headName = GetHeadName(data, $"{head}"), address = $"PlayerModel/Head/Low/{headName}/Prefab/{headName}";
        SHumanoidInfo? rig = model.Find<SHumanoidInfo>();
        Node? made = Assets.Has<Layout>(address) ? Assets.Make(address, parent) : null;
        if (made != null && rig?.TryBindHead(made, headName) == false) made = null;
        if (made == null && (made = Assets.Make("PlayerModel/Head/Low/default/Prefab/default", parent)) != null) rig?.Bind(made);
        if (made?.Find<Model>() is not { } face) return null;
        if (Engine.Quality.Level == 0) ReplaceHeadShaders(made);
        SetHeadColours(face, data, ToColor(data.Skincolor));
        return face.Material;
    }

    /// <summary>Gives a head a simpler shader, for slow machines. It leaves out lips and eyes, which are hardly visible from the
    /// stands.</summary>
    static void ReplaceHeadShaders(Node head)
    {
        foreach (Model part in head.All<Model>()) part.Material.Shader = "TexturedColored";
    }

    /// <summary>Tags by which layouts mark the heads of women and boys.</summary>
    internal const string WomanTag = "woman", BoyTag = "boy";

    /// <summary>Returns the name of the player's head. Squads refer to only six heads. For variety, half of the players get
    /// another version of theirs if there is one: the same number with a 1 in front.</summary>
    internal static string GetHeadName(PlayerData data, string head) =>
        Pick(data, 1, 2) == 1 && Assets.Has<Layout>($"PlayerModel/Head/High/1{head}/1{head}") ? "1" + head : head;

    /// <summary>Returns the address of the player's portrait, without hair. The hair has the same address with "_hair"
    /// appended.</summary>
    internal static string GetPortrait(PlayerData data) =>
        data.GetHeadIcon() is { } icon ? icon[..^data.HeadIcon.Length] + GetHeadName(data, data.HeadIcon) : "";

    /// <summary>Opens or closes the player's mouth.</summary>
    internal static void SetMouthOpen(Material face, bool shouts) =>
        face.Set("hair", face.Get("hair") with { W = shouts ? 1 : 0 });

    internal static void SetHeadColours(Model face, PlayerData data, Color skin)
    {
        face.Material.Color = skin;
        face.Material.Set("hair", face.Node.Tag == "grey" ? greyHair : GetHairColour(data));
    }

    /// <summary>Returns the player's hair colour. Fair hair only goes with fair skin.</summary>
    internal static Vector3 GetHairColour(PlayerData data) =>
        hairColours[Pick(data, 7, data.Skincolor.r > 0.7f ? hairColours.Length : 3)];
    internal static Vector3 GetBootColour(PlayerData data) => bootColours[Pick(data, 5, bootColours.Length)];

    /// <summary>Picks a variant by player ID, so that a player looks the same in menus and on both machines of a match. Different
    /// values of `step` give independent choices.</summary>
    static int Pick(PlayerData data, uint step, int choices) => (int)((uint)data.DatabaseID % 10000 * step % (uint)choices);

    static readonly Vector3 greyHair = new(0.55f, 0.55f, 0.54f);
    static readonly Vector3[] hairColours =
        [new(0.09f, 0.07f, 0.06f), new(0.14f, 0.1f, 0.07f), new(0.11f, 0.08f, 0.07f), new(0.3f, 0.2f, 0.12f),
            new(0.58f, 0.44f, 0.26f), new(0.42f, 0.22f, 0.11f)];
    static readonly Vector3[] bootColours =
        [new(0.95f, 0.95f, 0.97f), new(0.16f, 0.16f, 0.18f), new(0.95f, 0.35f, 0.2f), new(0.75f, 0.95f, 0.2f),
            new(0.25f, 0.6f, 0.95f), new(0.98f, 0.8f, 0.15f)];

    /// <summary>Packs up to 16 letters for the shader `Name`, as indices in the alphabet: four per component.</summary>
    internal static Vector4 PackLetters(string name, out int length)
    {
        Vector4 packed = default;
        length = Math.Min(name.Length, 16);
        for (int i = length - 1; i >= 0; i--)
            packed[i / 4] = packed[i / 4] * 64 + Math.Max(0, PlayerData.ShirtLetters.IndexOf(char.ToUpperInvariant(name[i])));
        return packed;
    }
}
