namespace Simulation;

/// <summary>State of a lesson's recorder during a match.</summary>
public enum MatchRecorderState { None, Playing, Paused, Prepare, Recording, Guide }

/// <summary>How a lesson changes a match. All are off by default.</summary>
public readonly record struct LessonSettings(
    MatchRecorderState RecorderState,
    /// <summary>Whether AI players must not pass.</summary>
    bool NoPass,
    /// <summary>Whether teams must not start the moves that their coaches have taught them.</summary>
    bool NoPerk,
    /// <summary>Whether all shots go between the posts, and goalkeepers stay on their lines and dive past them.</summary>
    bool ShotsAlwaysScore);
