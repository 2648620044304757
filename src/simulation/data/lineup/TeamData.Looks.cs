using System.Globalization;

namespace Simulation;

// The team's name, crest, shirts and titles.
public partial class TeamData
{
    /// <summary>IDs of the available shirts. The first one is worn.</summary>
    public readonly List<int> ShirtIDPool = [];

    /// <summary>ID of a `TeamShirt` row.</summary>
    public int ShirtID;
    public string Shirt = "";
    public FloatColor ShirtColor;
    public FloatColor ShirtNoColor;
    public string KeeperShirt = "";
    public FloatColor KeeperShirtNoColor;

    public void SetTeamName(string name) => Name = name;
    public void SetTeamIconId(string id) => Icon = int.Parse(id, CultureInfo.InvariantCulture);

    /// <summary>Sets the IDs of the available shirts. Ignores lists of fewer than three.</summary>
    public void SetTeamShirtPool(IReadOnlyList<int>? pool)
    {
        if (pool == null || pool.Count < 3) return;
        ShirtIDPool.Clear();
        ShirtIDPool.AddRange(pool);
        ShirtID = pool[0];
        SetTeamShirtData(pool[0]);
    }

    public void SetTeamShirtData(int shirtID)
    {
        if (tables.GetTeamShirtByID(shirtID) is not { } row)
        {
            MatchDebugLog.LogError("TeamShirt 不包含 :" + shirtID.ToString(CultureInfo.InvariantCulture)); // no row with this id
            return;
        }
        ShirtID = shirtID;
        Shirt = row.ShirtType;
        ShirtColor = FloatColor.ColorFromList(row.BaseColor);
        ShirtNoColor = FloatColor.ColorFromList(row.ShirtNoColor);
        KeeperShirt = row.KeeperType;
        KeeperShirtNoColor = FloatColor.ColorFromList(row.KeeperNoColor);
    }

    /// <summary>Returns the URL of the crest.</summary>
    public string GetTeamLogo()
    {
        if (IconUrlID == Icon) return IconUrl;
        IconUrlID = Icon;
        string? image = tables.GetUserPicByID(Icon)?.Pic;
        if (image == null) MatchDebugLog.Log("队伍{0} 的球队ICon{1}不存在", Name, Icon); // the team's crest does not exist
        return IconUrl = $"ui://CrestAtlasAl/{image ?? "club_2113"}";
    }

    public bool CheckClubTitleActive(int id) => ActivateClubTitle.Contains(id);

    /// <summary>Returns the name of the effect of the highest active title that has one, otherwise an empty string.</summary>
    public string GetClubTitleEffect()
    {
        const int PageWithEffects = 4;
        if (showEffectID == -1)
        {
            showEffectID = 0;
            foreach (Config.ClubHonourDefine honour in tables.ClubHonour)
                if (honour.PageID == PageWithEffects && honour.ID > showEffectID && CheckClubTitleActive(honour.ID))
                    showEffectID = honour.ID;
        }
        return showEffectID == 0 ? "" : tables.GetClubHonourByID(showEffectID)!.FXName;
    }
}
