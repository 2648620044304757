namespace Simulation;

/// <summary>Properties of a clip: those from its file, and those that the library calculates when it loads the clip.</summary>
public sealed class AnimClipInfo
{
    internal bool baseAnim;
    /// <summary>Number of footfalls after the first frame.</summary>
    internal int steps = 1;
    internal bool lastDitch;
    /// <summary>"strong" or "weak": which of the player's feet the clip requires.</summary>
    internal string forcedFoot = "";
    internal string touchFoot = "";
    public int specialVar1 = -1;
    internal int specialVar2 = -1;
    /// <summary>The bone that holds the ball at the end of the clip; empty: none.</summary>
    internal string outgoingRetainState = "";
    public string outgoingSpecialState = "";
    internal bool EndsFaceDown =>
        outgoingSpecialState.Length > 0 && outgoingSpecialState.Contains("lay_front", StringComparison.Ordinal);
    public string incomingRetainState = "";
    public string incomingSpecialState = "";
    internal int tripType = -1;
    internal int priority;
    public int idleLevel;
    /// <summary>The skill that a player needs to use the clip; 0: none.</summary>
    internal int skill;
    /// <summary>For saves. 0: the goalkeeper never misses the ball with this clip. 1: he can miss it. 2: he can also use the clip
    /// if the ball is at the wrong height.</summary>
    public int failedSave = 1;
    /// <summary>The first frame at which players normally enter the clip. Before it lies the back-swing, which takes too
    /// long.</summary>
    internal int firstEntry;
    // Unit vectors in the clip's coordinates, or zero.
    internal FixVector3 bumpDirection;
    internal FixVector3 ballDirection;
    internal FixVector3 incomingBallDirection;
    /// <summary>Maximum kick power; 0 if the file does not specify it.</summary>
    internal SFix touchMaxPowerFactor;
    internal SFix MaxKickPower => touchMaxPowerFactor == SFix.kZero ? SFix.kOne : touchMaxPowerFactor;
    internal SFix touchDifficultyFactor;
    // In units of π; 0: the library's default.
    internal SFix outgoingBallDirectionMaxDeviation;
    internal SFix incomingBallDirectionMaxDeviation;

    // Calculated by the library.
    /// <summary>The bone closest to the ball at the first touch.</summary>
    public string contactNode = "";
    /// <summary>The first frame that touches the ball; -1: none.</summary>
    public int contactFrame;
    internal int endVelocityClass;
    /// <summary>From 0 to 1: how much the clip turns and changes speed.</summary>
    internal SFix difficulty;

    internal AnimClipInfo Copy() => (AnimClipInfo)MemberwiseClone();
}
