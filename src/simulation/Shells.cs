// Names of classes that are on their way, so that everybody else can already build on them.
// Whoever lands one of them takes its line out.
namespace Simulation;

public partial class AnimClip;
public partial class AnimationLibrary;
public partial class Ball;
public partial class MatchPlayer : MatchPlayerBase;
public partial class MatchPlayerBase;
public partial class MatchSimulation;
public partial class MatchTeam;
public partial class MatchThreadedEvaluator;
public partial class PlayerDecisionFlags;
public partial class PlayerPairMotion;
public partial class TechniqueActivationRecord;
