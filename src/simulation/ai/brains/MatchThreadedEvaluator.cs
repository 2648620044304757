namespace Simulation;

/// What players perceive: everybody on the pitch and the ball's way as they were in one step. Players look back some steps,
/// by their reaction; what they saw is carried forward by its age and kept near the truth.
public sealed class MatchThreadedEvaluator(MatchSimulation match)
{
    /// Points of the ball's way, 10 ms apart.
    const int kPoints = 300;
    /// What is carried forward never errs by more than 2.5 m and 5 m/s.
    const long positionTolerance = 25000;
    const long velocityTolerance = 50000;

    [Scratch] readonly MatchSimulation match = match;
    // Copies of a state that was compared when it was young: `CaptureTime` says which.
    [Scratch] readonly List<PlayerImage> playerImages = new(22);
    [Scratch] readonly FixVector3[] ballPrediction = new FixVector3[kPoints];
    [Scratch] readonly List<MatchPlayer> capturedPlayers = new(22);

    // Handed out, and overwritten by the next question of the same kind.
    [Scratch] readonly List<PlayerImage> outputImages = new(22);
    [Scratch] readonly List<PlayerImageSummary> outputRefs = new(22);
    [Scratch] readonly PlayerImage scratchImage = new();
    /// Images of players who have left, for those who come.
    [Scratch] readonly Stack<PlayerImage> spareImages = new();

    /// Set whenever the match hands this out.
    [Scratch] uint ageMs;

    /// Time of the step that was captured.
    public ulong CaptureTime { get; private set; }

    public void SetAge(uint ms) => ageMs = ms;
    public uint GetAge() => ageMs;

    /// Takes in the match as it is now.
    public void Capture()
    {
        CaptureTime = match.GetMatchTimeMs();
        ageMs = 0;
        capturedPlayers.Clear();
        match.CollectTeamPlayers(0, capturedPlayers);
        match.CollectTeamPlayers(1, capturedPlayers);
        while (playerImages.Count > capturedPlayers.Count)
        {
            spareImages.Push(playerImages[^1]);
            playerImages.RemoveAt(playerImages.Count - 1);
        }
        for (int i = 0; i < capturedPlayers.Count; i++)
        {
            if (i == playerImages.Count) playerImages.Add(spareImages.TryPop(out var spare) ? spare : new PlayerImage());
            Fill(playerImages[i], capturedPlayers[i]);
        }
        match.GetBall().GetPredictionArray(ballPrediction);
    }

    static void Fill(PlayerImage image, MatchPlayer player)
    {
        image.teamIndex = player.GetTeamIndex();
        image.defendedSide = player.GetTeam().GetDefendedSide();
        image.playerIndex = player.GetPlayerIndex();
        image.player = player;
        image.position = player.GetPosition();
        image.facing = player.GetRunDirection();
        image.motionVector = player.GetLookDirection();
        image.speed = player.GetMoveStateVelocity();
        image.velocity = player.GetVelocity();
        image.formationEntry.Clone(player.GetFormationEntry());
        image.assignedFormationEntry.Clone(player.GetAssignedFormationEntry());
    }

    FixVector3 CarryPosition(PlayerImage image) => (image.position + image.velocity * ageMs / 1000)
        .EnforceMaximumDeviation(image.player!.GetPosition(), positionTolerance);

    static FixVector3 CarryVelocity(PlayerImage image) =>
        image.velocity.EnforceMaximumDeviation(image.player!.GetVelocity(), velocityTolerance);

    /// Overwritten by the next call.
    public PlayerImage GetPlayerImage(int playerIndex)
    {
        foreach (var image in playerImages)
        {
            if (image.playerIndex != playerIndex) continue;
            scratchImage.CopyFrom(image);
            scratchImage.position = CarryPosition(image);
            scratchImage.velocity = CarryVelocity(image);
            return scratchImage;
        }
        MatchDebugLog.LogError("<color=red>get player image failed: return players[0]</color>");
        return playerImages[0];
    }

    bool IsWanted(PlayerImage image, int teamIndex, int excludedIndex) =>
        image.teamIndex == teamIndex && image.playerIndex != excludedIndex && image.player!.IsOnPitch();

    /// Appends the players of a side but one (-1: all of them). The next fill overwrites what it gives.
    public void FillPlayerImages(int teamIndex, int excludedIndex, List<PlayerImageSummary> images)
    {
        for (int i = 0; i < playerImages.Count; i++)
        {
            if (outputRefs.Count == i) outputRefs.Add(new PlayerImageSummary());
            var image = playerImages[i];
            if (!IsWanted(image, teamIndex, excludedIndex)) continue;
            var output = outputRefs[i];
            output.SetFrom(image);
            output.position = CarryPosition(image);
            output.velocity = CarryVelocity(image);
            images.Add(output);
        }
    }

    public void FillPlayerImages(int teamIndex, int excludedIndex, List<PlayerImage> images)
    {
        for (int i = 0; i < playerImages.Count; i++)
        {
            if (outputImages.Count == i) outputImages.Add(new PlayerImage());
            var image = playerImages[i];
            if (!IsWanted(image, teamIndex, excludedIndex)) continue;
            var output = outputImages[i];
            output.CopyFrom(image);
            output.position = CarryPosition(image);
            output.velocity = CarryVelocity(image);
            images.Add(output);
        }
    }

    /// So many players were seen; `Sees` has them one by one, without copies.
    public int PlayerCount => playerImages.Count;

    public bool Sees(int index, int teamIndex, out PlayerRole role, out FixVector3 position, out FixVector3 velocity)
    {
        var image = playerImages[index];
        (role, position, velocity) = (image.assignedFormationEntry.role, default, default);
        if (!IsWanted(image, teamIndex, -1)) return false;
        (position, velocity) = (CarryPosition(image), CarryVelocity(image));
        return true;
    }

    /// Where the ball will be in `ms` ms, as this player sees it. A keeper trusts his eyes.
    public FixVector3 GetPredictedPosition(uint ms, MatchPlayerBase? player)
    {
        uint point = Math.Min((ms + ageMs) / 10, kPoints - 1);
        var seen = ballPrediction[point];
        if (player is MatchPlayer { } keeper && keeper.GetFormationEntry().role == PlayerRole.GK) return seen;
        var result = seen.EnforceMaximumDeviation(match.GetBall().PredictL((int)ms), positionTolerance);
        return player == null ? result : result + player.GetSightError();
    }
}
