namespace Simulation;

// Classes that others already name. Whoever brings the class itself takes its line away.
public partial class AnimationLibrary;
public partial class AnimClip;
public partial class Ball;
public partial class FormationEntry;
public partial class InputController;
public partial class MatchHumanoid;
public partial class MatchObjectPools;
public partial class MatchOfficial;
public partial class MatchPlayer;
public partial class MatchPlayerBase;
public partial class MatchReferee;
public partial class MatchStatistics;
public partial class MatchTeam;
public partial class MatchTriggerEventHub;
public partial class PlayerData;
public partial class PlayerImage;
public partial class PlayerImageSummary;
public partial class PlayerPairEvent;
public partial class StoryMatchConfig;
public partial class StoryMatchDirector;
public partial class TeamData;
public partial class CircularBuffer<T>;
