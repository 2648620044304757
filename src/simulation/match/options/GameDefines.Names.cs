/*
 * Translates the role, stat and action identifiers of tables and animations into the enums of the
 * simulation, and roles back into text. Role names go both ways through one ordered array, while
 * stat names go one way through a dictionary or the enum parser. The lookups by name don't throw
 * on null or unknown text but return a fixed substitute, so a caller cannot tell a misspelt name
 * from a real use of that substitute. The methods are static and change no state, so they can be
 * called in any order.
 */
namespace Simulation;

// Names of roles and stats in tables and scripts.
public sealed partial class GameDefines
{
    /// <summary>
    /// The position in this array is the role's enum value minus one, so the order must match
    /// PlayerRole from GK on. Inserting or moving a name here without the same change in the enum
    /// shifts the roles behind it in both directions of the conversion.
    /// </summary>
    static readonly string[] roleNames = ["GK", "CB", "LB", "RB", "DM", "LM", "RM", "CM", "AM", "LWF", "RWF", "CF", "ST"];

    /// <summary>
    /// Keys are compared exactly, including case, and several differ from the enum member's name,
    /// such as "Technical_Freekick" for TechKick, so the enum parser could not replace this table.
    /// Because entries are set through the indexer, a repeated key would silently overwrite the
    /// earlier entry instead of throwing.
    /// </summary>
    static readonly Dictionary<string, PlayerProperty> statNames = new()
    {
        ["Physical_Balance"] = PlayerProperty.PhyBalance,
        ["Physical_Reaction"] = PlayerProperty.PhyReaction,
        ["Physical_Acceleration"] = PlayerProperty.PhyAcceleration,
        ["Physical_Velocity"] = PlayerProperty.PhyVelocity,
        ["Physical_Stamina"] = PlayerProperty.PhyStamina,
        ["Physical_Agility"] = PlayerProperty.PhyAgility,
        ["Physical_Shotpower"] = PlayerProperty.PhyShotPower,
        ["Physical_Invaliding"] = PlayerProperty.PhyInvaliding,
        ["Physical_Strength"] = PlayerProperty.Phystrength,
        ["Physical_Aggression"] = PlayerProperty.PhyAggres,
        ["Physical_Jump"] = PlayerProperty.PhyJump,
        ["Technical_Standingtackle"] = PlayerProperty.TechStandingTackle,
        ["Technical_Slidingtackle"] = PlayerProperty.TechSlidingTackle,
        ["Technical_Ballcontrol"] = PlayerProperty.TechBallControl,
        ["Technical_Dribble"] = PlayerProperty.TechDribble,
        ["Technical_Shortpass"] = PlayerProperty.TechShortPass,
        ["Technical_Highpass"] = PlayerProperty.TechHighPass,
        ["Technical_Header"] = PlayerProperty.TechHeader,
        ["Technical_Shot"] = PlayerProperty.TechShot,
        ["Technical_Crossing"] = PlayerProperty.TechCrossing,
        ["Technical_Marking"] = PlayerProperty.TechMarking,
        ["Technical_Freekick"] = PlayerProperty.TechKick,
        ["Technical_Curve"] = PlayerProperty.TechCurve,
        ["Technical_Longshot"] = PlayerProperty.TechLongShot,
        ["Technical_Penaltykick"] = PlayerProperty.Techpenaltykick,
        ["Technical_Interceptions"] = PlayerProperty.TechIntercept,
        ["Mental_Calmness"] = PlayerProperty.MentalCalmness,
        ["Mental_Workrate"] = PlayerProperty.MentalWorkrate,
        ["Mental_Resilience"] = PlayerProperty.MentalResilience,
        ["Mental_DefensivePositioning"] = PlayerProperty.MentalDefensive,
        ["Mental_OffensivePositioning"] = PlayerProperty.MentalOffensive,
        ["Mental_Positioning"] = PlayerProperty.MentalPositioning,
        ["Mental_Determination"] = PlayerProperty.MentalDetermination,
        ["Mental_Adaptability"] = PlayerProperty.MentalAdaptability,
        ["Mental_Stability"] = PlayerProperty.MentalStability,
        ["Mental_Excitement"] = PlayerProperty.MentalExcitement,
        ["Mental_Disposition"] = PlayerProperty.MentalDisposition,
        ["Goalkeeper_Save"] = PlayerProperty.KeeperSave,
        ["Goalkeeper_Catch"] = PlayerProperty.KeeperCatch,
        ["Goalkeeper_Assault"] = PlayerProperty.KeeperAssault,
        ["Goalkeeper_Kicking"] = PlayerProperty.KeeperKicking,
        ["Goalkeeper_Reflexes"] = PlayerProperty.KeeperReflexes,
        ["Player_Capacity"] = PlayerProperty.Capacity,
        ["Special_ShotAngle"] = PlayerProperty.SpecialShotAngle,
        ["Special_ShotHeight"] = PlayerProperty.SpecialShotHeight,
        ["Special_TouchBallPower"] = PlayerProperty.SpecialTouchballPower,
        ["Special_Curve"] = PlayerProperty.SpecialCurve,
        ["Special_RageExpend"] = PlayerProperty.SpecialRageExpend,
        ["Special_PassHeight"] = PlayerProperty.SpecialPassHeight,
        ["Special_RageChange"] = PlayerProperty.SpecialRageChange,
        ["Special_DribbleBias"] = PlayerProperty.SpecialDribbleBias,
        ["Special_ShotBias"] = PlayerProperty.SpecialShotBias,
        ["Special_AtkBias"] = PlayerProperty.SpecialAtkBias,
        ["Special_CrossingTargetBias"] = PlayerProperty.SpecialCrossingTargetBias,
        ["Special_ShortPassTargetBias"] = PlayerProperty.SpecialShortPassTargetBias,
        ["Special_ThroughPassTargetBias"] = PlayerProperty.SpecialThroughPassTargetBias,
        ["Special_HighPassTargetBias"] = PlayerProperty.SpecialHighPassTargetBias,
    };

    /// <summary>
    /// Null, unknown and differently cased codes all become CM, because the search then finds no
    /// index.
    /// </summary>
    public static PlayerRole GetRoleFromString(string? code)
    {
        int index = Array.IndexOf(roleNames, code);
        // The array starts at 0 but the roles at 1: "GK" at index 0 gives value 1, and "CM" at
        // index 7 gives value 8. RoleName subtracts the same 1 on the way back.
        return index < 0 ? PlayerRole.CM : (PlayerRole)(index + 1);
    }

    /// <summary>
    /// Values outside the named roles come back as "CF", so the result is a valid code that
    /// GetRoleFromString accepts.
    /// </summary>
    public static string GetRoleNameFromRole(PlayerRole role) => RoleName(role, "CF");

    /// <summary>
    /// Here an unnamed value stays visible as "undefined". That text is no role code, so
    /// GetRoleFromString would turn it into CM.
    /// </summary>
    public static string GetRoleName(PlayerRole role) => RoleName(role, "undefined");

    /// <summary>
    /// The range check keeps the array access in bounds: a value below GK would give a negative
    /// index, and Count itself is excluded. The 13 names cover values 1 to 13, so a role added
    /// before Count needs a name here too, or its lookup throws.
    /// </summary>
    static string RoleName(PlayerRole role, string other) =>
        role >= PlayerRole.GK && role < PlayerRole.Count ? roleNames[(int)role - 1] : other;

    /// <summary>Returns the default position of a role: x towards the opponents' goal, y to the left, both from -1 to
    /// 1.</summary>
    public static SVector3 GetDefaultRolePosition(PlayerRole role) => role switch
    {
        PlayerRole.GK => new(-SFix.kOne, 0, 0),
        PlayerRole.CB => new(-SFix.kDotNine, 0, 0),
        PlayerRole.LB => new(-SFix.kDotSeven, SFix.kDotEight, 0),
        PlayerRole.RB => new(-SFix.kDotSeven, -SFix.kDotEight, 0),
        PlayerRole.DM => new(-SFix.kDotFour, 0, 0),
        PlayerRole.LM => new(0, SFix.kDotEight, 0),
        PlayerRole.RM => new(0, -SFix.kDotEight, 0),
        PlayerRole.AM => new(SFix.kDotThree, 0, 0),
        PlayerRole.LWF => new(SFix.kDotSeven, SFix.kDotSeven, 0),
        PlayerRole.RWF => new(SFix.kDotSeven, -SFix.kDotSeven, 0),
        PlayerRole.CF or PlayerRole.ST => new(SFix.kDotEight, 0, 0),
        _ => default,
    };

    /// <summary>
    /// MentalVision is the substitute for null and unknown keys. No entry of the dictionary maps to
    /// it, so a result of MentalVision means that the key was not found there.
    /// </summary>
    public static PlayerProperty GetStatFromString(string? key) =>
        key != null && statNames.TryGetValue(key, out var stat) ? stat : PlayerProperty.MentalVision;

    /// <summary>
    /// Here the text must equal the enum member's name, including case, since no separate table of
    /// names is used. Pass is the substitute for whatever is rejected.
    /// </summary>
    public static PlayerGreenStat GetGreenStatFromString(string? key)
    {
        // The emptiness test must come first, because the next one reads the first character. The
        // letter test is needed because Enum.TryParse also accepts numbers: "12" would otherwise
        // succeed and could yield a value that no member has.
        if (string.IsNullOrEmpty(key) || !char.IsLetter(key[0]) || !Enum.TryParse(key, out PlayerGreenStat stat))
            return PlayerGreenStat.Pass;
        // These members parse successfully by name but are not accepted as a result, so the text
        // "None" or "Num" gives Pass just as an unknown word does.
        return stat is PlayerGreenStat.None or PlayerGreenStat.PropSize or PlayerGreenStat.Num
            or PlayerGreenStat.CapacityAtk_combat or PlayerGreenStat.CapacityDef_combat or PlayerGreenStat.HealMulti_combat
            ? PlayerGreenStat.Pass
            : stat;
    }

    /// <summary>Returns the stat with this number, not counting the separators between the groups.</summary>
    public static PlayerProperty GetPlayerStat(int index) =>
        (PlayerProperty)(index < 33 ? index : index < 48 ? index + 1 : index + 2);

    /// <summary>
    /// Takes an enum value, not text, despite its name. Most pairs share a name, but `longpass`
    /// becomes ThroughPass, while `highpass` has its own HighPass. A type without a case here
    /// becomes None, so a new animation type has no action until it is added.
    /// </summary>
    public static PlayerActionType StringToFunctionType(AnimActionType type) => type switch
    {
        AnimActionType.trap => PlayerActionType.Trap,
        AnimActionType.deflect => PlayerActionType.Deflect,
        AnimActionType.interfere => PlayerActionType.Interfere,
        AnimActionType.trip => PlayerActionType.Trip,
        AnimActionType.shortpass => PlayerActionType.ShortPass,
        AnimActionType.longpass => PlayerActionType.ThroughPass,
        AnimActionType.shot => PlayerActionType.Shot,
        AnimActionType.sliding => PlayerActionType.Sliding,
        AnimActionType.movement => PlayerActionType.Movement,
        AnimActionType.special => PlayerActionType.Special,
        AnimActionType.ballcontrol => PlayerActionType.BallControl,
        AnimActionType.highpass => PlayerActionType.HighPass,
        AnimActionType.catchs => PlayerActionType.Catch,
        AnimActionType.dash => PlayerActionType.Dash,
        AnimActionType.charge => PlayerActionType.Charge,
        AnimActionType.fakeshot => PlayerActionType.FakeShot,
        _ => PlayerActionType.None,
    };
}
