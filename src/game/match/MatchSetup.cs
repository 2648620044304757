using System.Text.Json.Serialization;
using Simulation;

namespace Game;

/// <summary>Everything that defines a match: its teams, its options and its seed. Comes from the menus or from the command
/// line, and never changes while the match is played.</summary>
sealed record MatchSetup
{
    public string Home { get; init; } = "redmoor";
    public string Away { get; init; } = "bluehaven";
    /// <summary>Both teams as set up in the menus. Replaces `Home` and `Away`.</summary>
    [JsonIgnore] public TeamData[]? Teams { get; init; }
    /// <summary>What the menus have chosen: rules, kind of match, tasks and buffs. Replaces the row `Define`. `null`: the match
    /// was not started from the menus.</summary>
    [JsonIgnore] public MatchOptions? Choices { get; init; }
    /// <summary>Row of the table `MatchDefine`, which sets duration and players per team, among others.</summary>
    public int Define { get; init; } = 1;
    /// <summary>Added to the rules of the row, such as extra time in a cup final.</summary>
    public MatchRuleFlags Rules { get; init; }
    /// <summary>The user's team, 0 or 1. -1: the computer plays both.</summary>
    public int UserSide { get; init; }
    public uint Seed { get; init; } = (uint)Environment.TickCount;
    public int AILevel { get; init; } = 100;
    /// <summary>Shows tutorial pages and tips, even if the row has none.</summary>
    public bool IsTutorial { get; init; }
    /// <summary>Gives both teams all team moves.</summary>
    public bool KnowsMoves { get; init; }
    /// <summary>Gives every player this skill or technique (by the key of its name) or this effect.</summary>
    public string Tries { get; init; } = "";
    /// <summary>Offers a choice of drills, as in the academy.</summary>
    public bool IsTraining { get; init; }
    /// <summary>Minute at which the match begins.</summary>
    public int Minute { get; init; }
    /// <summary>Fast-forwards to this match time without drawing, in ms.</summary>
    public ulong StartAt { get; init; }
    /// <summary>Connection to the server of an online match. `null`: local match.</summary>
    [JsonIgnore] public LuaFramework.ServerConnection? Connection { get; init; }
    /// <summary>Whether the user reconnects to a match in progress.</summary>
    [JsonIgnore] public bool IsReconnect { get; init; }
    /// <summary>Whether the computer plays for a team while its user presses nothing. Both users choose this before the
    /// match.</summary>
    [JsonIgnore] public IReadOnlyList<bool> HelpsIdle { get; init; } = [true, true];
    /// <summary>Recording to play back.</summary>
    [JsonIgnore] public RecordedMatch? Recording { get; init; }

    /// <summary>`input`: plays the match up to `StartAt`, if it is a recording.</summary>
    public MatchSimulation CreateMatch(IMatchInput? input = null)
    {
        TeamData[] teams = MakeTeams();
        MatchSimulation match = new(MakeOptions(), teams[0], teams[1]);
        if (StartAt > 0)
        {
            MatchRunner fastForward = new(match, Recording == null ? null : input);
            fastForward.RunUntil(StartAt);
            while (!fastForward.NeedsInput && !match.IsGameOver()) fastForward.Tick();
        }
        return match;
    }

    MatchOptions MakeOptions()
    {
        GameContent content = GameContent.Instance;
        // Two machines that play the same match don't know each other's menus.
        MatchOptions options = Choices != null && Connection == null
            ? content.AddTo(Choices) : content.Options(Seed).WithMatchDefine(Define);
        return options with
        {
            Seed = Seed,
            UserSide = UserSide,
            TickRate = Launch.TargetFrameRate,
            AILevel = AILevel,
            TutorialEnable = options.TutorialEnable || IsTutorial,
            IsTraining = options.IsTraining || IsTraining,
            IsOnline = Connection != null,
            AutoMode = HelpsIdle,
            MatchRule = options.MatchRule | Rules,
            MatchBG = Minute > 0 ? new() { StartMinute = Minute, StartRestartType = 6 } : options.MatchBG,
        };
    }

    TeamData[] MakeTeams()
    {
        GameContent content = GameContent.Instance;
        TeamData[] teams = Teams ?? [content.LineUp(Home), content.LineUp(Away)];
        foreach (TeamData team in teams)
        {
            if (KnowsMoves) (team.perks[0], team.perks[1], team.perks[2]) = (1001, 1002, 1003);
            if (Tries != "") GiveToAll(team, Tries);
        }
        PlayerKit.ChooseKits(teams[0], teams[1], content.Tables, Teams != null);
        return teams;
    }

    /// <summary>Gives every player this skill instead of his own, this technique, or this effect.</summary>
    static void GiveToAll(TeamData team, string name)
    {
        Config.Table tables = GameContent.Instance.Tables;
        Config.PlayerSkillListDefine? skill = tables.PlayerSkillList.Find(row => row.Name == name);
        Config.PlayerTechListDefine? technique = tables.PlayerTechList.Find(row => row.Name == name);
        for (int i = 0; i < TeamData.SlotCount; i++)
        {
            FormationEntry entry = team.GetFormationEntry(i);
            entry.skillID = skill?.ID ?? 0;
            if (technique != null)
            {
                entry.InitTechID();
                entry.addTechIDs!.Add(technique.ID);
            }
            else if (skill == null)
            {
                entry.InitFxName();
                entry.addFxName!.Add(name);
            }
        }
    }
}
