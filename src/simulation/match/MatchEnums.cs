namespace Simulation;

public enum MatchPeriod { PreMatch, FirstHalf, SecondHalf, FirstExtraTime, SecondExtraTime, Penalties }

/// How play restarts.
public enum SetPieceType { None, KickOff, GoalKick, FreeKick, Corner, ThrowIn, Penalty, Tutorial, Recording }

/// Why a match ended. `MatchForceEnd` and `MatchLoseEnd` name the user's side as the loser, the other two his opponent.
public enum MatchEndType { None = -1, Pause, MatchEnd, MatchForceEnd, MatchOppoForceEnd, MatchLoseEnd, MatchOppoLoseEnd }

/// How a player meant to touch the ball.
public enum BallTouchKind { IntentionalKicked, IntentionalNonkicked, Accidental, None, Size }

public enum OfficialsVisibility
{
    Normal,
    /// A replay runs: nobody is shown.
    Paused,
    /// The linesmen would stand in the way of the corner.
    Corner,
}

/// Groups of pitch areas that code asks for. The data adds more.
public enum PitchAreaGroup { AttackedHalf = 1, OwnHalf = 2, Forbidden = 3, CrossPass = 9 }
