namespace Simulation;

/// <summary>Properties of a clip: those from its file, and those that the library calculates when it loads the clip.</summary>
public sealed class AnimClipInfo
{
    public bool baseAnim;
    /// <summary>Number of footfalls after the first frame.</summary>
    public int steps = 1;
    public bool lastDitch;
    /// <summary>"strong" or "weak": which of the player's feet the clip requires.</summary>
    public string forcedFoot = "";
    public string touchFoot = "";
    public int specialVar1 = -1;
    public int specialVar2 = -1;
    /// <summary>The bone that holds the ball at the end of the clip; empty: none.</summary>
    public string outgoingRetainState = "";
    public string outgoingSpecialState = "";
    public bool EndsFaceDown =>
        outgoingSpecialState.Length > 0 && outgoingSpecialState.Contains("lay_front", StringComparison.Ordinal);
    public string incomingRetainState = "";
    public string incomingSpecialState = "";
    public int tripType = -1;
    public int priority;
    public int idleLevel;
    /// <summary>The skill that a player needs to use the clip; 0: none.</summary>
    public int skill;
    /// <summary>For saves. 0: the goalkeeper never misses the ball with this clip. 1: he can miss it. 2: he can also use the clip if
    /// the ball is at the wrong height.</summary>
    public int failedSave = 1;
    /// <summary>The first frame at which players normally enter the clip. Before it lies the back-swing, which takes too
    /// long.</summary>
    public int firstEntry;
    // Unit vectors in the clip's coordinates, or zero.
    public FixVector3 bumpDirection;
    public FixVector3 ballDirection;
    public FixVector3 incomingBallDirection;
    /// <summary>Maximum kick power; 0 if the file does not specify it.</summary>
    public SFix touchMaxPowerFactor;
    public SFix MaxKickPower => touchMaxPowerFactor == SFix.kZero ? SFix.kOne : touchMaxPowerFactor;
    public SFix touchDifficultyFactor;
    // In units of π; 0: the library's default.
    public SFix outgoingBallDirectionMaxDeviation;
    public SFix incomingBallDirectionMaxDeviation;

    // Calculated by the library.
    /// <summary>The bone closest to the ball at the first touch.</summary>
    public string contactNode = "";
    /// <summary>The first frame that touches the ball; -1: none.</summary>
    public int contactFrame;
    public int endVelocityClass;
    /// <summary>From 0 to 1: how much the clip turns and changes speed.</summary>
    public SFix difficulty;

    public AnimClipInfo Copy() => (AnimClipInfo)MemberwiseClone();
}
