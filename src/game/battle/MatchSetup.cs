using System.Text.Json.Serialization;
using Simulation;

namespace Game;

/// <summary>Teams and options of the next match, from the menus or the command line.</summary>
sealed record MatchSetup
{
    public static MatchSetup Next { get; set; } = new();

    public string Home { get; init; } = "redmoor";
    public string Away { get; init; } = "bluehaven";
    /// <summary>Both teams as set up in the menus. Replaces `Home` and `Away`.</summary>
    [JsonIgnore] public TeamData[]? Teams { get; init; }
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
}
