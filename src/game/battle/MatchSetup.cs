using System.Text.Json.Serialization;
using Simulation;

namespace Game;

/// <summary>Who plays whom in the next match, as the menus or the command line want it.</summary>
sealed record MatchSetup
{
    public static MatchSetup Next { get; set; } = new();

    public string Home { get; init; } = "redmoor";
    public string Away { get; init; } = "bluehaven";
    /// <summary>Home and away as the menus have put them together, in place of the squads above.</summary>
    [JsonIgnore] public TeamData[]? Teams { get; init; }
    /// <summary>The row of "MatchDefine": how long, how many a side.</summary>
    public int Define { get; init; } = 1;
    /// <summary>On top of those of the row: a cup's final goes into extra time.</summary>
    public MatchRuleFlags Rules { get; init; }
    /// <summary>The side of the person in front of the screen; -1: the computer plays both.</summary>
    public int UserSide { get; init; }
    public uint Seed { get; init; } = (uint)Environment.TickCount;
    public int AILevel { get; init; } = 100;
    /// <summary>Pages and tips for who has played only a few matches, also where the row has none.</summary>
    public bool IsTutorial { get; init; }
    /// <summary>Both sides have practised every move.</summary>
    public bool KnowsMoves { get; init; }
    /// <summary>Everybody has this skill or technique, by the key of its name, or wears this effect.</summary>
    public string Tries { get; init; } = "";
    /// <summary>Drills to choose from, as in the academy.</summary>
    public bool IsTraining { get; init; }
    /// <summary>The minute with which it begins.</summary>
    public int Minute { get; init; }
    /// <summary>Runs ahead without a picture up to this match time, in ms.</summary>
    public ulong StartAt { get; init; }
    /// <summary>To the server through which the other side plays. Null: all play here.</summary>
    [JsonIgnore] public LuaFramework.ServerLine? Line { get; init; }
    /// <summary>That match runs already.</summary>
    [JsonIgnore] public bool ComesBack { get; init; }
    /// <summary>Whether the computer plays for a side whose person does nothing: each has said so before the match.</summary>
    [JsonIgnore] public IReadOnlyList<bool> HelpsIdle { get; init; } = [true, true];
    /// <summary>A match that was played before is played again.</summary>
    [JsonIgnore] public RecordedMatch? Again { get; init; }
}
