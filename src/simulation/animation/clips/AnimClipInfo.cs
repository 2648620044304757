namespace Simulation;

/// What a clip file says about its clip, and what the library works out when it takes the clip in.
public sealed class AnimClipInfo
{
    public bool baseAnim;
    /// Landings after the first frame.
    public int steps = 1;
    public bool lastDitch;
    /// "strong" or "weak": the foot of the player that the clip asks for.
    public string forcedFoot = "";
    public string touchFoot = "";
    public int specialVar1 = -1;
    public int specialVar2 = -1;
    /// The part of the body that holds the ball when the clip ends; empty when none does.
    public string outgoingRetainState = "";
    public string outgoingSpecialState = "";
    public bool EndsFaceDown =>
        outgoingSpecialState.Length > 0 && outgoingSpecialState.Contains("lay_front", StringComparison.Ordinal);
    public string incomingRetainState = "";
    public string incomingSpecialState = "";
    public int tripType = -1;
    public int priority;
    public int idleLevel;
    public int skill;
    public int failedSave = 1;
    /// No body enters the clip before this frame, however well its feet would fit: the back-swing would cost time.
    public int firstEntry;
    // Unit directions in the clip's own frame, or zero.
    public FixVector3 bumpDirection;
    public FixVector3 ballDirection;
    public FixVector3 incomingBallDirection;
    /// Of the hardest kick; 0 in a file that says nothing.
    public SFix touchMaxPowerFactor;
    public SFix MostKickPower => touchMaxPowerFactor == SFix.kZero ? SFix.kOne : touchMaxPowerFactor;
    public SFix touchDifficultyFactor;
    // Parts of a half turn; 0 leaves it to the library.
    public SFix outgoingBallDirectionMaxDeviation;
    public SFix incomingBallDirectionMaxDeviation;

    // Worked out by the library.
    /// The bone nearest to the ball at the contact.
    public string contactNode = "";
    /// The first frame that touches the ball, -1 when none does.
    public int contactFrame;
    public int endVelocityClass;
    /// From 0 to 1: how much the clip turns and changes speed.
    public SFix difficulty;

    public AnimClipInfo Copy() => (AnimClipInfo)MemberwiseClone();
}
