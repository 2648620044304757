using System.Runtime.InteropServices;

namespace Simulation;

/// <summary>What players perceive: everybody on the pitch and the ball's way as they were in one step. Players look back some
/// steps, by their reaction; what they saw is carried forward by its age and kept near the truth.</summary>
public sealed class MatchThreadedEvaluator(MatchSimulation match)
{
    /// <summary>Points of the ball's way, 10 ms apart.</summary>
    const int kPoints = 300;
    /// <summary>What is carried forward never errs by more than 2.5 m and 5 m/s.</summary>
    const long positionTolerance = 25000;
    const long velocityTolerance = 50000;

    [Scratch] readonly MatchSimulation match = match;
    // Copies of a state that was compared when it was young: `CaptureTime` says which.
    [Scratch] readonly List<PlayerImage> playerImages = new(22);
    [Scratch] readonly FixVector3[] ballPrediction = new FixVector3[kPoints];
    [Scratch] readonly List<MatchPlayer> capturedPlayers = new(22);

    /// <summary>Set whenever the match hands this out.</summary>
    [Scratch] uint ageMs;

    /// <summary>Time of the step that was captured.</summary>
    public ulong CaptureTime { get; private set; }

    public void SetAge(uint ms) => ageMs = ms;
    public uint GetAge() => ageMs;

    /// <summary>Takes in the match as it is now.</summary>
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

    PlayerImage Carry(in PlayerImage image) => image with
    {
        Position = (image.Position + image.Velocity * ageMs / 1000)
            .EnforceMaximumDeviation(image.Player.GetPosition(), positionTolerance),
        Velocity = image.Velocity.EnforceMaximumDeviation(image.Player.GetVelocity(), velocityTolerance),
    };

    /// <summary>Whoever was not on the pitch then is seen as he is.</summary>
    public PlayerImage GetPlayerImage(MatchPlayer player)
    {
        foreach (ref readonly var image in CollectionsMarshal.AsSpan(playerImages))
            if (image.Player == player) return Carry(image);
        return CreatePlayerImage(player);
    }

    /// <summary>Appends the players of a side who are still on the pitch.</summary>
    public void FillPlayerImages(int side, List<PlayerImage> images)
    {
        foreach (ref readonly var image in CollectionsMarshal.AsSpan(playerImages))
            if (image.Side == side && image.Player.IsOnPitch()) images.Add(Carry(image));
    }

    /// <summary>So many players were seen; `Sees` and `GetImage` have them one by one.</summary>
    public int PlayerCount => playerImages.Count;

    /// <summary>False: he plays for the other side, or no longer.</summary>
    public bool Sees(int index, int side, bool keeperToo = true)
    {
        ref readonly var image = ref CollectionsMarshal.AsSpan(playerImages)[index];
        return image.Side == side && image.Player.IsOnPitch() && (keeperToo || image.Role != PlayerRole.GK);
    }

    public PlayerImage GetImage(int index) => Carry(CollectionsMarshal.AsSpan(playerImages)[index]);

    /// <summary>Whether in a fifth of a second he is seen further than `distance` from a point. As nobody is seen far from
    /// where he is, this is often clear without his image; where it is close, the answer is no.</summary>
    public bool IsSurelyBeyond(int index, FixVector3 point, long distance)
    {
        const long rounding = 1000;
        var player = playerImages[index].Player;
        long least = distance + positionTolerance + velocityTolerance / 5 + rounding;
        return (point - player.GetPosition() - player.GetVelocity() / 5).SqrMagnitude() > least * least;
    }

    /// <summary>Where the ball will be in `ms` ms, as this player sees it. A keeper trusts his eyes.</summary>
    public FixVector3 GetPredictedPosition(uint ms, MatchPlayerBase? player)
    {
        uint point = Math.Min((ms + ageMs) / 10, kPoints - 1);
        var seen = ballPrediction[point];
        if (player is MatchPlayer keeper && keeper.IsGoalkeeper()) return seen;
        var result = seen.EnforceMaximumDeviation(match.GetBall().PredictL((int)ms), positionTolerance);
        return player == null ? result : result + player.GetMoveTarget();
    }
}
