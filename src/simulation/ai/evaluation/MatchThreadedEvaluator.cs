using System.Runtime.InteropServices;

namespace Simulation;

/// <summary>A player's position and velocity, as other players perceive them.</summary>
public readonly record struct PlayerImage(MatchPlayer Player, int Side, PlayerRole Role, FixVector3 Position,
    FixVector3 Velocity);

/// <summary>A snapshot of all players and of the ball's predicted path, taken in one step. Despite the name, no threads are
/// involved. Players perceive the match through a snapshot as old as their reaction time. Positions are extrapolated by its age,
/// and kept close to the real ones.</summary>
public sealed class MatchThreadedEvaluator(MatchSimulation match)
{
    /// <summary>Number of points in the predicted path. They are 10 ms apart.</summary>
    const int kPredictionPoints = 300;
    /// <summary>Extrapolated players are at most 2.5 m and 5 m/s off.</summary>
    const long positionTolerance = 25000;
    const long velocityTolerance = 50000;

    [Scratch] readonly MatchSimulation match = match;
    // Not part of checksums: copies of the state at `CaptureTime`, which the checksum of that step covers.
    [Scratch] readonly List<PlayerImage> playerImages = new(22);
    [Scratch] readonly FixVector3[] ballPrediction = new FixVector3[kPredictionPoints];
    [Scratch] readonly List<MatchPlayer> capturedPlayers = new(22);

    /// <summary>Age of the snapshot. Set whenever the match hands it out.</summary>
    [Scratch] uint ageMs;

    /// <summary>Match time of the captured step, in ms.</summary>
    public ulong CaptureTime { get; private set; }

    public void SetAge(uint ms) => ageMs = ms;
    public uint GetAge() => ageMs;

    public void Capture()
    {
        CaptureTime = match.GetMatchTimeMs();
        ageMs = 0;
        match.CollectPlayers(capturedPlayers);
        playerImages.Clear();
        foreach (var player in capturedPlayers) playerImages.Add(CreatePlayerImage(player));
        CaptureBallPrediction();
    }

    void CaptureBallPrediction() => match.GetBall().GetPredictionArray(ballPrediction);

    static PlayerImage CreatePlayerImage(MatchPlayer player) =>
        new(player, player.GetTeamIndex(), player.GetAssignedFormationEntry().role, player.GetPosition(), player.GetVelocity());

    PlayerImage Extrapolate(in PlayerImage image) => image with
    {
        Position = (image.Position + image.Velocity * ageMs / 1000)
            .EnforceMaximumDeviation(image.Player.GetPosition(), positionTolerance),
        Velocity = image.Velocity.EnforceMaximumDeviation(image.Player.GetVelocity(), velocityTolerance),
    };

    /// <summary>Returns a player as others perceive him. Players who were not on the pitch when the snapshot was taken are
    /// returned as they are now.</summary>
    public PlayerImage GetPlayerImage(MatchPlayer player)
    {
        foreach (ref readonly var image in CollectionsMarshal.AsSpan(playerImages))
            if (image.Player == player) return Extrapolate(image);
        return CreatePlayerImage(player);
    }

    /// <summary>Adds the players of a team who are still on the pitch.</summary>
    public void FillPlayerImages(int side, List<PlayerImage> images)
    {
        foreach (ref readonly var image in CollectionsMarshal.AsSpan(playerImages))
            if (image.Side == side && image.Player.IsOnPitch()) images.Add(Extrapolate(image));
    }

    /// <summary>The number of players in the snapshot. `IsPlayingFor` and `GetImage` access each of them.</summary>
    public int PlayerCount => playerImages.Count;

    /// <summary>Whether the player plays for this team and is still on the pitch.</summary>
    public bool IsPlayingFor(int index, int side, bool includeKeeper = true)
    {
        ref readonly var image = ref CollectionsMarshal.AsSpan(playerImages)[index];
        return image.Side == side && image.Player.IsOnPitch() && (includeKeeper || image.Role != PlayerRole.GK);
    }

    public PlayerImage GetImage(int index) => Extrapolate(CollectionsMarshal.AsSpan(playerImages)[index]);

    /// <summary>Returns true if a player will certainly be perceived further than `distance` from `point` in 0.2 s, false in
    /// cases of doubt. Cheaper than `GetImage`, as it relies on players never being perceived far from where they are.</summary>
    public bool IsCertainlyBeyond(int index, FixVector3 point, long distance)
    {
        const long rounding = 1000;
        var player = playerImages[index].Player;
        long minDistance = distance + positionTolerance + velocityTolerance / 5 + rounding;
        return (point - player.GetPosition() - player.GetVelocity() / 5).SqrMagnitude() > minDistance * minDistance;
    }

    /// <summary>Returns where the ball will be in `ms` ms, as this player perceives it. Goalkeepers see the captured prediction;
    /// for others, it is kept within 2.5 m of the current one.</summary>
    public FixVector3 GetPredictedPosition(uint ms, MatchPlayerBase? player)
    {
        uint point = Math.Min((ms + ageMs) / 10, kPredictionPoints - 1);
        var seen = ballPrediction[point];
        if (player is MatchPlayer keeper && keeper.IsGoalkeeper()) return seen;
        var result = seen.EnforceMaximumDeviation(match.GetBall().PredictL((int)ms), positionTolerance);
        return player == null ? result : result + player.GetMoveTarget();
    }
}
