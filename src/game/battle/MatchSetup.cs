using System.Text.Json.Serialization;
using Simulation;

namespace Game;

/// Who plays whom in the next match, as the menus or the command line want it.
sealed record MatchSetup
{
    public static MatchSetup Next { get; set; } = new();

    public string Home { get; init; } = "redmoor";
    public string Away { get; init; } = "bluehaven";
    /// Home and away as the menus have put them together, in place of the squads above.
    [JsonIgnore] public TeamData[]? Teams { get; init; }
    /// The row of "MatchDefine": how long, how many a side.
    public int Define { get; init; } = 1;
    /// The side of the person in front of the screen; -1: the computer plays both.
    public int UserSide { get; init; }
    public uint Seed { get; init; } = (uint)Environment.TickCount;
    public int AILevel { get; init; } = 100;
    /// Pages and tips for who has played only a few matches, also where the row has none.
    public bool IsTutorial { get; init; }
    /// Drills to choose from, as in the academy.
    public bool IsTraining { get; init; }
    /// Runs ahead without a picture up to this match time, in ms.
    public ulong StartAt { get; init; }
    /// To the server through which the other side plays. Null: all play here.
    [JsonIgnore] public LuaFramework.ServerLine? Line { get; init; }
    /// That match runs already.
    [JsonIgnore] public bool ComesBack { get; init; }
    /// Whether the computer plays for a side whose person does nothing: each has said so before the match.
    [JsonIgnore] public IReadOnlyList<bool> HelpsIdle { get; init; } = [true, true];
    /// A match that was played before is played again.
    [JsonIgnore] public RecordedMatch? Again { get; init; }
}
