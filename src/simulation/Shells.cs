// Names of classes that are on their way, so that everybody else can already build on them.
// Whoever lands one of them takes its line out.
namespace Simulation;

public partial class InputController;
public partial class MatchObjectPools;
public partial class MatchOfficial : MatchPlayerBase;
public partial class MatchPlayer : MatchPlayerBase;
public partial class MatchPlayerBase;
public partial class MatchTeam;
public partial class PlayerPairEvent;
public partial class PlayerPairMotion;
public partial class StoryMatchConfig;
public partial class StoryMatchDirector;
