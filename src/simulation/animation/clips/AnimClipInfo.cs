namespace Simulation;

/// <summary>What a clip file says about its clip, and what the library works out when it takes the clip in.</summary>
public sealed class AnimClipInfo
{
    public bool baseAnim;
    /// <summary>Landings after the first frame.</summary>
    public int steps = 1;
    public bool lastDitch;
    /// <summary>"strong" or "weak": the foot of the player that the clip asks for.</summary>
    public string forcedFoot = "";
    public string touchFoot = "";
    public int specialVar1 = -1;
    public int specialVar2 = -1;
    /// <summary>The part of the body that holds the ball when the clip ends; empty when none does.</summary>
    public string outgoingRetainState = "";
    public string outgoingSpecialState = "";
    public bool EndsFaceDown =>
        outgoingSpecialState.Length > 0 && outgoingSpecialState.Contains("lay_front", StringComparison.Ordinal);
    public string incomingRetainState = "";
    public string incomingSpecialState = "";
    public int tripType = -1;
    public int priority;
    public int idleLevel;
    /// <summary>Only who has this skill moves so; 0: everybody.</summary>
    public int skill;
    public int failedSave = 1;
    /// <summary>No body enters the clip before this frame, however well its feet would fit: the back-swing would cost
    /// time.</summary>
    public int firstEntry;
    // Unit directions in the clip's own frame, or zero.
    public FixVector3 bumpDirection;
    public FixVector3 ballDirection;
    public FixVector3 incomingBallDirection;
    /// <summary>Of the hardest kick; 0 in a file that says nothing.</summary>
    public SFix touchMaxPowerFactor;
    public SFix MostKickPower => touchMaxPowerFactor == SFix.kZero ? SFix.kOne : touchMaxPowerFactor;
    public SFix touchDifficultyFactor;
    // Parts of a half turn; 0 leaves it to the library.
    public SFix outgoingBallDirectionMaxDeviation;
    public SFix incomingBallDirectionMaxDeviation;

    // Worked out by the library.
    /// <summary>The bone nearest to the ball at the contact.</summary>
    public string contactNode = "";
    /// <summary>The first frame that touches the ball, -1 when none does.</summary>
    public int contactFrame;
    public int endVelocityClass;
    /// <summary>From 0 to 1: how much the clip turns and changes speed.</summary>
    public SFix difficulty;

    public AnimClipInfo Copy() => (AnimClipInfo)MemberwiseClone();
}
