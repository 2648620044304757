using System.Globalization;

namespace Simulation;

// Values that depend on the options of a match.
public sealed partial class GameDefines
{
    // Length of the match, in real seconds
    public int kMatchTotalTimeSec { get; private set; }
    public int kMatchTimeSec { get; private set; }
    public int kExtraTimeSec { get; private set; }
    /// <summary>Displayed seconds per second of play, so that normal time shows as 90 minutes.</summary>
    public int kMatchTimeSpeed { get; private set; }
    const int kShownSeconds = 90 * 60;

    // End of each period, in ms of the match clock
    public ulong kFirstHalfTime { get; private set; }
    public ulong kSecondHalfTime { get; private set; }
    public ulong kFirstExtraTime { get; private set; }
    public ulong kSecondExtraTime { get; private set; }
    /// <summary>Match clock in ms at which a story match ends early; 0: never.</summary>
    public ulong kForceEndTime { get; private set; }

    // The pitch: W runs from goal to goal, H across
    public SFix pitchHalfW { get; private set; }
    public SFix pitchHalfH { get; private set; }
    public long pitchHalfWL { get; private set; }
    public long pitchHalfHL { get; private set; }
    public long CriticalWidthL { get; private set; }
    /// <summary>Depth of the penalty area, not halved.</summary>
    public SFix boxWidth { get; private set; }
    public SFix boxHalfH { get; private set; }
    public long boxWidthL { get; private set; }
    public long boxHalfHL { get; private set; }
    public long penaltyMark { get; private set; }
    /// <summary>Penalty mark and centre of the goal line, both at the goal with positive x.</summary>
    public FixVector3 penaltyMarkPos { get; private set; }
    public FixVector3 goalLineCenterPos { get; private set; }
    public SFix goalDepth { get; private set; }
    public SFix goalHeight { get; private set; }
    public SFix goalHalfWidth { get; private set; }
    public long goalDepthL { get; private set; }
    public long goalHeightL { get; private set; }
    public long goalHalfWidthL { get; private set; }

    // Stamina
    /// <summary>Stamina cost of actions: a fixed part, and a part per unit of the player's full stamina.</summary>
    internal FatigueFixedCost FatigueFV { get; private set; }
    internal FatigueScaledCost FatigueFP { get; private set; }
    internal FatigueBandSet FatigueBias { get; private set; } = null!;
    /// <summary>Thresholds of the first two levels of fatigue: `statusThresholdFactor` is a fraction of full stamina,
    /// `statusQuadraticFactor` a fraction of the first threshold.</summary>
    public SFix statusThresholdFactor { get; private set; }
    public SFix statusQuadraticFactor { get; private set; }
    /// <summary>Divides all stamina costs: in a longer match, a second of play is less tiring.</summary>
    public SFix FatigueTimeBias { get; private set; }
    public SFix FatigueRecovery { get; private set; }
    public SFix FatigueSkillDamBias { get; private set; }
    public SFix FatigueSkillRecBias { get; private set; }
    public SFix FatigueSprintBias { get; private set; }
    public SFix FatigueHasPossessionBias { get; private set; }

    public GameDefines(MatchOptions options)
    {
        CalculateMatchTime(options);
        SetPitchSize(options);
        InitFatigueFactor(options.Tables);
        InitSkills(options.Tables);
    }

    void CalculateMatchTime(MatchOptions options)
    {
        kMatchTotalTimeSec = options.MatchTime;
        kMatchTimeSec = options.MatchTimeNormal;
        kExtraTimeSec = kMatchTotalTimeSec - kMatchTimeSec;

        var total = SFix.FromInt(kMatchTotalTimeSec) * SFix.kDot01;
        FatigueTimeBias = SFix.Pow(total * SFix.kOneFourth, SFix.kDotSix) * 4;

        kFirstHalfTime = (ulong)(kMatchTimeSec * 500L);
        kSecondHalfTime = kFirstHalfTime * 2;
        kFirstExtraTime = kSecondHalfTime + (ulong)(kExtraTimeSec * 500L);
        kSecondExtraTime = kSecondHalfTime + (ulong)(kExtraTimeSec * 1000L);
        kMatchTimeSpeed = (int)SFixMath.Div(kShownSeconds, kMatchTimeSec);
        int endMinute = options.MatchBG?.EndTime ?? 0;
        kForceEndTime = endMinute >= 1 ? GetMatchTimeByShowTime(endMinute) : 0;
    }

    void SetPitchSize(MatchOptions options)
    {
        pitchHalfW = options.PitchWidth.ToMetres() / 2;
        pitchHalfH = options.PitchHeight.ToMetres() / 2;
        pitchHalfWL = options.PitchWidth / 2;
        pitchHalfHL = options.PitchHeight / 2;
        boxWidth = options.PenaltyAreaWidth.ToMetres();
        boxHalfH = options.PenaltyAreaHeight.ToMetres() / 2;
        boxWidthL = options.PenaltyAreaWidth;
        boxHalfHL = options.PenaltyAreaHeight / 2;
        penaltyMark = options.PenaltyPoint;
        penaltyMarkPos = new FixVector3(pitchHalfWL - penaltyMark, 0, 0);
        goalLineCenterPos = new FixVector3(pitchHalfWL, 0, 0);
        goalDepth = options.GoalDepth.ToMetres();
        goalHeight = options.GoalHeight.ToMetres();
        goalHalfWidth = options.GoalWidth.ToMetres() / 2;
        goalDepthL = options.GoalDepth;
        goalHeightL = options.GoalHeight;
        goalHalfWidthL = options.GoalWidth / 2;
        CriticalWidthL = options.CriticalWidth;
    }

    /// <summary>Whether the position is inside the lines of the penalty area at one end of the pitch (sign of x).</summary>
    public bool IsInBox(FixVector3 position, int end) => Math.Abs(position.y) < boxHalfHL - kLineHalfWL
        && position.x * end > pitchHalfWL - boxWidthL + kLineHalfWL;

    /// <summary>Whether the whole ball has crossed a line.</summary>
    public bool IsOut(FixVector3 ball) => IsOverGoalLine(ball) || IsOverTouchLine(ball);
    public bool IsOverGoalLine(FixVector3 ball) => Math.Abs(ball.x) > pitchHalfWL + GoalLineGeometry.OverLineDistance;
    public bool IsOverTouchLine(FixVector3 ball) => Math.Abs(ball.y) > pitchHalfHL + kLineHalfWL;

    void InitFatigueFactor(Config.Table tables)
    {
        statusThresholdFactor = new SFix(GetConstant(tables, "StausThresholdFactor"), 100);
        statusQuadraticFactor = new SFix(GetConstant(tables, "StausQuadraticFactor"), 100);
        FatigueBias = new FatigueBandSet(
            light: new FatigueBand(statusThresholdFactor, new SFix(85, 100), new SFix(85, 100)),
            medium: new FatigueBand(statusThresholdFactor * statusQuadraticFactor, new SFix(50, 100), new SFix(50, 100)),
            severe: new FatigueBand(new SFix(5, 100), new SFix(20, 100), new SFix(20, 100)));
        FatigueFV = new FatigueFixedCost(
            movement: new SFix(6, 10000), passing: new SFix(2, 100), shooting: new SFix(4, 100),
            keeping: new SFix(5, 100), sliding: new SFix(8, 100));
        FatigueFP = new FatigueScaledCost(
            movement: new SFix(40, 10000), passing: new SFix(15, 100), shooting: new SFix(40, 100),
            keeping: new SFix(25, 100), sliding: new SFix(40, 100));

        FatigueRecovery = new SFix(GetConstant(tables, "FatigueRecovery"), 10);
        FatigueSkillDamBias = new SFix(GetConstant(tables, "FatigueSkillDamBias"), 100);
        FatigueSkillRecBias = new SFix(GetConstant(tables, "FatigueSkillRecBias"), 100);
        FatigueSprintBias = new SFix(GetConstant(tables, "FatigueSprintBias"), 100);
        FatigueHasPossessionBias = new SFix(GetConstant(tables, "FatigueHasPossessionBias"), 100);
    }

    /// <summary>Returns an integer from the table of constants. Throws an exception if it is missing, because no match can start
    /// without it.</summary>
    public static int GetConstant(Config.Table tables, string name)
    {
        string? text = tables.GetCByVariable(name)?.Value;
        return int.TryParse(text, NumberStyles.Integer, CultureInfo.InvariantCulture, out int value)
            ? value
            : throw new FormatException($"The constant \"{name}\" in the table C must be an integer, but it is \"{text}\".");
    }

    /// <summary>Converts seconds of the displayed ninety minutes to match time in ms.</summary>
    public ulong GetTimeOfShownSeconds(int seconds) => (ulong)seconds * kSecondHalfTime / kShownSeconds;

    /// <summary>Returns the match clock in ms at which a minute is displayed. Rounded down to a whole step, because events are
    /// scheduled for exact times.</summary>
    public ulong GetMatchTimeByShowTime(int minute) =>
        (ulong)SFixMath.Div(minute * 60000L, kMatchTimeSpeed) / kLogicFrameTime * kLogicFrameTime;

    /// <summary>Returns the minute of an event as television counts it: the first minute begins at once, and stoppage time
    /// belongs to the last minute of its half.</summary>
    public int GetEventMinute(ulong matchClock, MatchPeriod period)
    {
        int last = period switch
        {
            MatchPeriod.FirstHalf => 45,
            MatchPeriod.SecondHalf => 90,
            MatchPeriod.FirstExtraTime => 105,
            _ => 120,
        };
        return Math.Min(GetShowTimemin(matchClock) + 1, last);
    }

    public int GetShowTimemin(ulong matchClock) => (int)(matchClock * (ulong)kMatchTimeSpeed / 60000);
}

/// <summary>Part of the stamina costs that is the same for all players.</summary>
readonly record struct FatigueFixedCost(SFix movement, SFix passing, SFix shooting, SFix keeping, SFix sliding);

/// <summary>Part of the stamina costs that is multiplied by the player's full stamina.</summary>
readonly record struct FatigueScaledCost(SFix movement, SFix passing, SFix shooting, SFix keeping, SFix sliding);

/// <summary>Factors for the abilities of a player whose stamina has fallen to `threshold`, a fraction of its maximum.</summary>
sealed record FatigueBand(SFix threshold, SFix skillFactor, SFix physicalFactor);

sealed record FatigueBandSet(FatigueBand light, FatigueBand medium, FatigueBand severe);
