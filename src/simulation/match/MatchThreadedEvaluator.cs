namespace Simulation;

/// What players perceive: everybody on the pitch and the ball's way as they were one step. Players look back some steps,
/// by their reaction; what they saw is carried forward by its age and kept near the truth.
public sealed class MatchThreadedEvaluator
{
    public void SetAge(uint ms) => Missing.Body();
    public uint GetAge() => Missing.Value<uint>();
    /// Overwritten by the next call.
    public PlayerImage GetPlayerImage(int playerIndex) => Missing.Value<PlayerImage>();
    /// Appends the players of a side but one (-1: all of them). The next fill overwrites what it gives.
    public void FillPlayerImages(int teamIndex, int excludedIndex, List<PlayerImageSummary> images) => Missing.Body();
    public void FillPlayerImages(int teamIndex, int excludedIndex, List<PlayerImage> images) => Missing.Body();
    /// Where the ball will be in `ms` ms, as this player sees it.
    public FixVector3 GetPredictedPosition(uint ms, MatchPlayerBase? player) => Missing.Value<FixVector3>();
}
