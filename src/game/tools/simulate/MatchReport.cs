using System.Text.Json;
using System.Text.Json.Serialization;

namespace Game;

/// <summary>Statistics of a simulated match. Arrays have a value for each team.</summary>
sealed record MatchReport
{
    public uint Seed { get; set; }
    public int[] Score { get; set; } = [0, 0];
    public int[] Shots { get; set; } = [0, 0];
    public int[] ShotsOnTarget { get; set; } = [0, 0];
    public int[] Passes { get; set; } = [0, 0];
    public int[] PassesCompleted { get; set; } = [0, 0];
    public int[] Possession { get; set; } = [0, 0];
    public int[] Tackles { get; set; } = [0, 0];
    public int[] Headers { get; set; } = [0, 0];
    public int[] Fouls { get; set; } = [0, 0];
    public int[] YellowCards { get; set; } = [0, 0];
    public int[] RedCards { get; set; } = [0, 0];
    public int[] Corners { get; set; } = [0, 0];
    public int[] ThrowIns { get; set; } = [0, 0];
    public int[] GoalKicks { get; set; } = [0, 0];
    public int[] FreeKicks { get; set; } = [0, 0];
    public int[] Offsides { get; set; } = [0, 0];
    public int[] Saves { get; set; } = [0, 0];
    public int[] Penalties { get; set; } = [0, 0];
    public int[] PenaltyGoals { get; set; } = [0, 0];
    public int[] HeadedGoals { get; set; } = [0, 0];
    /// <summary>Goals from outside the box.</summary>
    public int[] LongGoals { get; set; } = [0, 0];
    /// <summary>Goals scored directly from a free kick.</summary>
    public int[] FreeKickGoals { get; set; } = [0, 0];
    public int[] Slides { get; set; } = [0, 0];
    /// <summary>Average of the outfield players who are still on the pitch, in percent.</summary>
    public int[] StaminaAtEnd { get; set; } = [0, 0];
    public long Steps { get; set; }
    /// <summary>Fraction of the steps in which the clock was running.</summary>
    public double BallInPlay { get; set; }
    /// <summary>Longest time without a touch while the ball was in play, in seconds.</summary>
    public double LongestUntouched { get; set; }
    // Seconds, added up over all players: without any movement, moving without moving the legs, and outside of the pitch.
    public double Frozen { get; set; }
    public double Skating { get; set; }
    public double Outside { get; set; }
    public int StuckRestarts { get; set; }
    public int Errors { get; set; }
    /// <summary>Match seconds per second on one core.</summary>
    public double RealTimeFactor { get; set; }
    /// <summary>Average memory allocation per step, without the first 30 s.</summary>
    public double BytesPerStep { get; set; }
    public string Checksum { get; set; } = "";

    internal static readonly JsonSerializerOptions Json = new()
    {
        PropertyNamingPolicy = JsonNamingPolicy.CamelCase,
        DefaultIgnoreCondition = JsonIgnoreCondition.Never,
    };

    public string ToJson() => JsonSerializer.Serialize(this, Json);
}
