using System.Globalization;

namespace Simulation;

/// <summary>A player of a squad file: his row, and what its numbers mean in a match.</summary>
public sealed class SquadPlayer(IReadOnlyDictionary<string, string> row)
{
    /// <summary>Hundredths of a point that each percent of ability adds to a green stat.</summary>
    const int GreenStatPoints = 40, KeeperGreenStatPoints = 45;

    /// <summary>Makes differences in ability more noticeable: each point above or below an ordinary player's 68 counts as
    /// 1.12.</summary>
    const int OrdinaryAbility = 68, AbilitySpread = 112;
    /// <summary>Factor for a goalkeeper's catching, which draws shots towards him. At 1, every shot would come straight at
    /// him.</summary>
    static readonly SFix CatchFactor = new(22, 100);
    /// <summary>Offset and factor for a goalkeeper's reach. Without the factor, hardly any shot would go in. The offset makes
    /// weak goalkeepers concede clearly more.</summary>
    static readonly SFix ReachOffset = new(40, 100), ReachFactor = new(42, 100);
    /// <summary>Taken off a goalkeeper's reaction, so that he reacts 90 ms later. Otherwise too few shots would go in.</summary>
    static readonly SFix KeeperReactionPenalty = new(45, 100);
    /// <summary>Factor for the stamina that a goalkeeper's actions cost. At 1, hardly any match would end goalless.</summary>
    static readonly SFix KeeperStaminaCost = new(35, 100);
    /// <summary>Scales how far from the centre of the goal shots are aimed. At 1, all are aimed between the posts; above it, the
    /// best placed ones can miss.</summary>
    static readonly SFix ShotAngle = new(105, 100);
    /// <summary>Minimum shot power: even poor shooters kick hard. Ability adds the rest.</summary>
    static readonly SFix MinShotPower = new(90, 100);
    /// <summary>Minimum shooting skill: even poor shooters hit the target at times. Ability adds the rest.</summary>
    static readonly SFix MinShooting = new(30, 100);
    /// <summary>Minimum heading skill: everybody can head a ball. Ability adds the rest.</summary>
    static readonly SFix MinHeading = new(70, 100);
    /// <summary>Minimum agility, so that nobody moves in slow motion. Ability adds the rest.</summary>
    static readonly SFix MinAgility = new(60, 100);
    /// <summary>Metres added to the height at which shots are aimed: `ShotHeight` for everybody, up to `ShotHeightError` more for
    /// poor shooters.</summary>
    static readonly SFix ShotHeight = new(112, 100), ShotHeightError = new(120, 100);

    /// <summary>Added to the value of passes to wingers and full-backs.</summary>
    static readonly SFix WingPassBias = SFix.kOne;
    /// <summary>Added to the value of crosses to forwards, in proportion to their heading.</summary>
    static readonly SFix CrossBias = new(90, 100);

    /// <summary>The columns of the squad file that hold abilities, and the stats that each of them sets.</summary>
    static readonly (string Column, PlayerProperty[] White, PlayerGreenStat[] Green, int Points)[] abilities =
    [
        ("Pass", [PlayerProperty.TechShortPass, PlayerProperty.TechHighPass, PlayerProperty.TechCrossing,
            PlayerProperty.TechKick, PlayerProperty.TechCurve], [PlayerGreenStat.Pass], GreenStatPoints),
        ("Shoot", [PlayerProperty.TechShot, PlayerProperty.TechLongShot, PlayerProperty.PhyShotPower,
            PlayerProperty.Techpenaltykick], [PlayerGreenStat.Shot], GreenStatPoints),
        ("Defend", [PlayerProperty.TechStandingTackle, PlayerProperty.TechSlidingTackle, PlayerProperty.TechMarking,
            PlayerProperty.TechIntercept, PlayerProperty.MentalDefensive], [PlayerGreenStat.Defence], GreenStatPoints),
        ("Body", [PlayerProperty.TechHeader, PlayerProperty.PhyJump, PlayerProperty.Phystrength],
            [PlayerGreenStat.Body], GreenStatPoints),
        ("Control", [PlayerProperty.TechBallControl, PlayerProperty.TechDribble], [PlayerGreenStat.Dribble], GreenStatPoints),
        ("Pace", [PlayerProperty.PhyVelocity, PlayerProperty.PhyAcceleration, PlayerProperty.PhyAgility], [], 0),
        ("Mind", [PlayerProperty.PhyStamina, PlayerProperty.PhyAggres, PlayerProperty.PhyReaction, PlayerProperty.PhyBalance,
            PlayerProperty.MentalCalmness, PlayerProperty.MentalPositioning, PlayerProperty.MentalVision,
            PlayerProperty.MentalOffensive, PlayerProperty.MentalWorkrate, PlayerProperty.MentalResilience,
            PlayerProperty.MentalDetermination, PlayerProperty.MentalAdaptability], [], 0),
        ("Keep", [PlayerProperty.KeeperKicking, PlayerProperty.KeeperSave, PlayerProperty.KeeperAssault,
            PlayerProperty.KeeperReflexes, PlayerProperty.KeeperCatch],
            [PlayerGreenStat.Save, PlayerGreenStat.Assault, PlayerGreenStat.Catch], KeeperGreenStatPoints),
    ];

    /// <summary>The abilities that make up a player's power, for each line of the team.</summary>
    static readonly string[][] strengths =
        [[], ["Keep", "Mind"], ["Defend", "Body", "Pace"], ["Pass", "Control", "Mind"], ["Shoot", "Control", "Pace"]];

    static readonly FloatColor[] skinTones =
    [
        FloatColor.ColorFromList([244, 208, 177]), FloatColor.ColorFromList([231, 184, 146]),
        FloatColor.ColorFromList([208, 154, 114]), FloatColor.ColorFromList([170, 117, 80]),
        FloatColor.ColorFromList([128, 84, 57]), FloatColor.ColorFromList([100, 66, 47]),
    ];

    public int No => this["No"];
    public string Name => row["Name"];
    public PlayerRole Role { get; } = Formation.Role(row["Role"]);
    public int Skill => this["Skill"];
    public int[] Techs => row["Techs"] == "-" ? [] : [.. row["Techs"].Split(',').Select(int.Parse)];

    public static IEnumerable<string> Abilities => abilities.Select(ability => ability.Column);

    internal SquadPlayer WithRaisedAbilities(int points) => new(row.ToDictionary(cell => cell.Key, cell =>
        Abilities.Contains(cell.Key)
            ? Math.Clamp(this[cell.Key] + points, 0, 100).ToString(CultureInfo.InvariantCulture)
            : cell.Value));

    /// <summary>Returns the number in a column of the squad file; "-" is 0.</summary>
    public int this[string column] =>
        row[column] == "-" ? 0 : int.TryParse(row[column], CultureInfo.InvariantCulture, out int number) ? number
            : throw new FormatException($"{Name}: {column} is \"{row[column]}\", not a whole number.");

    /// <summary>Creates the player as he enters a match in the given formation slot.</summary>
    public PlayerData CreatePlayer(Config.Table tables, int databaseID, int club, FormationEntry slot, int order)
    {
        Span<SFix> white = stackalloc SFix[PlayerDataSnapshot.PlayerStatNum];
        Span<SFix> green = stackalloc SFix[PlayerDataSnapshot.PlayerGreenStatNum];
        SetAbilities(white, green);
        SetHabits(white, slot.role);

        Config.PlayerRoleDefine role = tables.GetPlayerRoleByID((int)Role)!;
        string[] strong = strengths[role.RoleDefine];
        int power = strong.Sum(column => this[column]) / strong.Length;
        var player = new PlayerData(tables, white[1..], green[1..])
        {
            DatabaseID = databaseID,
            LastName = Name,
            ClubID = club,
            PlayerGroup = 1,
            Height = SFix.FromInt(this["Height"]),
            Headnum = this["Head"],
            HeadMesh = row["Head"],
            BodyType = new SFix(this["Build"], 100),
            Skincolor = skinTones[this["Skin"] - 1],
            FormationOrder = order,
            HeadIcon = row["Head"],
            HeadIconAtlas = "PlayerPortrait",
            RoleList = [.. role.RoleAdapt],
            SkillID = Skill,
            Level = power / 2,
            Number = row["No"],
            Power = power,
            Currole = (int)slot.role,
            AdaptValue = role.RoleAdapt.Contains((int)slot.role)
                ? 100 : int.Parse(tables.GetCByVariable("unadaptRole_devalue")!.Value, CultureInfo.InvariantCulture),
        };
        int[] techs = Techs;
        for (int i = 0; i < techs.Length; i++)
            player.TechSlotInfos[i] = new TechSlotInfo { TechInfo = new TechInfo { ID = techs[i] } };
        return player;
    }

    void SetAbilities(Span<SFix> white, Span<SFix> green)
    {
        foreach (var (column, whiteIDs, greenIDs, points) in abilities)
        {
            int scaled = Math.Max(OrdinaryAbility * 100 + (this[column] - OrdinaryAbility) * AbilitySpread, 100);
            foreach (PlayerProperty id in whiteIDs) white[(int)id] = new SFix(scaled, 10000);
            foreach (PlayerGreenStat id in greenIDs) green[(int)id] = SFix.FromInt(scaled * points / 100);
        }
        white[(int)PlayerProperty.PhyInvaliding] = SFix.kDotTwo;
        white[(int)PlayerProperty.PhyShotPower] *= SFix.kOne - MinShotPower;
        white[(int)PlayerProperty.PhyShotPower] += MinShotPower;
        white[(int)PlayerProperty.TechShot] *= SFix.kOne - MinShooting;
        white[(int)PlayerProperty.TechShot] += MinShooting;
        white[(int)PlayerProperty.TechHeader] *= SFix.kOne - MinHeading;
        white[(int)PlayerProperty.TechHeader] += MinHeading;
        white[(int)PlayerProperty.PhyAgility] *= SFix.kOne - MinAgility;
        white[(int)PlayerProperty.PhyAgility] += MinAgility;
        white[(int)PlayerProperty.KeeperCatch] *= CatchFactor;
        white[(int)PlayerProperty.KeeperAssault] =
            SFix.Max(white[(int)PlayerProperty.KeeperAssault] - ReachOffset, SFix.kZero) * ReachFactor;
        green[(int)PlayerGreenStat.Capacity] = SFix.FromInt(100);
    }

    /// <summary>Sets how the player shoots, and how much his role attracts passes.</summary>
    void SetHabits(Span<SFix> white, PlayerRole role)
    {
        // At 0, nobody would tire.
        white[(int)PlayerProperty.SpecialRageExpend] = SFix.kOne;
        white[(int)PlayerProperty.SpecialShotAngle] = ShotAngle;
        white[(int)PlayerProperty.SpecialShotHeight] =
            ShotHeight + ShotHeightError * (SFix.kOne - white[(int)PlayerProperty.TechShot]);
        if (role == PlayerRole.GK)
        {
            white[(int)PlayerProperty.SpecialRageExpend] = KeeperStaminaCost;
            white[(int)PlayerProperty.PhyReaction] =
                SFix.Max(white[(int)PlayerProperty.PhyReaction] - KeeperReactionPenalty, SFix.kZero);
        }
        if (role is PlayerRole.LB or PlayerRole.RB or PlayerRole.LM or PlayerRole.RM or PlayerRole.LWF or PlayerRole.RWF)
            white[(int)PlayerProperty.SpecialShortPassTargetBias] = white[(int)PlayerProperty.SpecialThroughPassTargetBias] =
                white[(int)PlayerProperty.SpecialHighPassTargetBias] = WingPassBias;
        if (role >= PlayerRole.LWF)
            white[(int)PlayerProperty.SpecialCrossingTargetBias] = white[(int)PlayerProperty.TechHeader] * CrossBias;
    }
}
