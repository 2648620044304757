using System.Text.Json.Serialization;
using Simulation;

namespace Game;

/// <summary>Everything that defines a match: teams, rules, seed and input. Comes from the menus or from the command line, and
/// does not change while the match is played.</summary>
sealed record MatchSetup
{
    public string Home { get; init; } = "redmoor";
    public string Away { get; init; } = "bluehaven";
    /// <summary>Both teams, as created by the menus. `null`: the squads `Home` and `Away` play.</summary>
    [JsonIgnore] public TeamData[]? Teams { get; init; }
    /// <summary>Rules, kind of match, tasks and buffs, as chosen in the menus. Not used in online matches, where the server
    /// chooses. `null`: the match was not started from the menus, so the row `Define` applies.</summary>
    [JsonIgnore] public MatchOptions? Choices { get; init; }
    /// <summary>Row of the table `MatchDefine`, with the size of the pitch, the duration and the rules.</summary>
    public int Define { get; init; } = 1;
    /// <summary>Rules in addition to those of the row `Define`, such as extra time.</summary>
    public MatchRuleFlags Rules { get; init; }
    /// <summary>The user's team: 0 for the home team, 1 for the away team. -1: the computer plays both.</summary>
    public int UserSide { get; init; }
    public uint Seed { get; init; } = (uint)Environment.TickCount;
    public int AILevel { get; init; } = 100;
    /// <summary>Whether to show tutorial pages and tips, even if the row `Define` has none.</summary>
    public bool IsTutorial { get; init; }
    /// <summary>Whether both teams know all tactic routines.</summary>
    public bool KnowsMoves { get; init; }
    /// <summary>A skill or technique (by the key of its name), or a visual effect, to give to every player. Empty:
    /// none.</summary>
    public string Tries { get; init; } = "";
    /// <summary>Whether the user can choose between drills, as in the academy.</summary>
    public bool IsTraining { get; init; }
    /// <summary>Whether this is one of the moments on the cup screen, whose lessons have variants.</summary>
    public bool IsMoment { get; init; }
    /// <summary>Minute at which the match begins. 0: with the kick-off.</summary>
    public int Minute { get; init; }
    /// <summary>Match time in ms up to which the match is played in advance, without drawing it.</summary>
    public ulong StartAt { get; init; }
    /// <summary>Connection to the server of an online match. `null`: local match.</summary>
    [JsonIgnore] public ServerConnection? Connection { get; init; }
    /// <summary>Whether the user reconnects to a match in progress.</summary>
    [JsonIgnore] public bool IsReconnect { get; init; }
    /// <summary>For each team, whether the computer plays for it while its user presses nothing. Only used in online
    /// matches.</summary>
    [JsonIgnore] public IReadOnlyList<bool> AutoMode { get; init; } = [true, true];
    /// <summary>Recording to play back. `null`: none.</summary>
    [JsonIgnore] public RecordedMatch? Recording { get; init; }

    /// <summary>Creates the match and plays it up to `StartAt`. Until then, `input` controls the match if there is a `Recording`;
    /// otherwise, the computer plays, and the user's own player does nothing.</summary>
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
        if (Connection != null)
            return OnlineMatch.GetOptions(Seed, Define, UserSide, AutoMode) with { TickRate = Launch.TargetFrameRate };
        GameContent content = GameContent.Instance;
        MatchOptions options = Choices != null ? content.AddTo(Choices) : content.Options(Seed).WithMatchDefine(Define);
        return options with
        {
            Seed = Seed,
            UserSide = UserSide,
            TickRate = Launch.TargetFrameRate,
            AILevel = AILevel,
            TutorialEnable = options.TutorialEnable || IsTutorial,
            IsTraining = options.IsTraining || IsTraining,
            IsQualify = options.IsQualify || IsMoment,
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

    /// <summary>Gives every player a skill (instead of his own), a technique or an effect, by its name.</summary>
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
