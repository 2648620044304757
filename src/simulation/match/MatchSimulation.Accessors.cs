namespace Simulation;

public sealed partial class MatchSimulation
{
    public Ball GetBall() => ball;
    public MatchReferee GetReferee() => referee;
    public MatchStatistics GetStatistics() => statistics;
    public StoryMatchDirector? GetStoryDirector() => storyDirector;
    public AnimationLibrary GetAnimationLibrary() => Options.Animations;

    /// Time since the start; counts every step.
    public ulong GetMatchTimeMs() => stepClock;
    /// Time in which the clock ran.
    public ulong GetMatchClock() => runningTime;
    int ILineUpMatch.MatchTimeSpeed => Defines.kMatchTimeSpeed;
    /// The shown match time: starts at its period's start and runs on.
    public ulong GetPeriodStartTime() => matchClock;
    public ulong GetHistoryBaseTime() => historyBaseTime;

    public MatchPeriod GetPeriod() => period;
    public SetPieceType GetSetPieceType() => setPieceType;
    public bool IsPlayStopped() => playStopped;
    public bool IsClockRunning() => ballInPlay && !playStopped;
    /// The ball is in play.
    public bool IsHoldFlagSet() => ballInPlay;
    public void SetHoldFlag() => ballInPlay = true;
    public void ClearHoldFlag() => ballInPlay = false;
    public bool IsInputEnabled() => inputEnabled;
    public void EnableInput() => inputEnabled = true;
    public void DisableInput() => inputEnabled = false;
    /// A goal was scored and play has not begun again.
    public bool GetRestartFlag() => goalScored;
    public bool IsBallInGoal() => ballInGoal;
    public bool GetSecondaryFlag() => Options.IsOnline;
    public bool IsPlayback() => isPlayback;
    public bool IsGameOver() => gameOver;
    public MatchPlayer? Scorer => scorer;

    public int GetPossessionTeamIndex() => possessionSide;
    public int GetControlSide() => controlSide;
    public int GetEventSide() => scoringSide;
    public int GetPreviousOwnerId() => previousOwnerId;
    /// The dribbler; kept while the ball is loose.
    public MatchPlayer? GetPossessionPlayer() => ballOwner;
    public MatchPlayer? GetBallHolder() => ballOwner;
    /// Has the ball in his hands.
    public MatchPlayer? GetHolder() => ballHolder;
    public void SetBallHolder(MatchPlayer? player) => ballHolder = player;
    public void SetLastPasser(MatchPlayer? player) => lastPasser = player;
    public int GetLastTouchSide(BallTouchKind kind) => lastTouchSide[(int)kind];
    /// 0: this machine's own; 1 and 2: what drives each side from outside.
    public InputController? GetInputController(int index) => index < controllers.Count ? controllers[index] : null;
    public PlayerPairEvent? GetPairEvent() => pairEvent;

    public MatchTeam? GetTeam(int side) => side is 0 or 1 ? teams[side] : null;
    /// Side 0 while nobody has the ball.
    public MatchTeam GetPossessionTeam() => teams[possessionSide < 0 ? 0 : possessionSide];

    /// The side of the person in front of the screen; -1 when nobody plays here.
    public int GetUserSide() => Options.UserSide;
    /// For notices, camera and panels, which need a side even when nobody plays.
    public MatchTeam GetLocalTeam() => teams[Options.UserSide == 1 ? 1 : 0];
    public MatchTeam GetOpponentTeam() => teams[Options.UserSide == 1 ? 0 : 1];

    public SFix GetPracticeAILevel() => aiLevel;
    public bool IsPredicting() => predicting;
    public void SetPredicting(bool value) => predicting = value;
    public bool IsPredictionAllowed() => predictionAllowed;
    public void SetPredictionAllowed(bool value) => predictionAllowed = value;
    public bool IsInputRecheckActive() => inputRecheckActive;
    /// Both sides are driven from outside.
    public bool HasExtraLocalController() => netplayMode;
    public void SetOnlineMode(bool value) => netplayMode = value;
}
