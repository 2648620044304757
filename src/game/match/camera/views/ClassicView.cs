using Simulation;

namespace Game;

/// <summary>Moves along the touchline with the ball, high above the stand.</summary>
sealed class ClassicView(CameraFollow camera) : CameraView(camera)
{
    internal static readonly Quaternion classicBaseRotation = Euler(17.5f, 0);

    Quaternion broadcastRotation = classicBaseRotation;
    Vector3 classicBasePosition = GetPosition(false);
    float classicBaseFov = 17, currentFov = 17, possessionTimer;
    MatchPlayer? lastControlledPlayer;

    /// <summary>Whether the view may zoom.</summary>
    public bool dynamicState { get; set; } = true;

    internal static Vector3 GetPosition(bool isSmallPitch) => isSmallPitch ? new(0, 18, -55) : new(0, 18, -60.5f);

    /// <summary>Sets the position, direction and zoom with which the view begins. Needed in each match, whatever its view:
    /// replays may use the classic one.</summary>
    public void Reset(bool isSmallPitch, Quaternion rotation)
    {
        classicBasePosition = GetPosition(isSmallPitch);
        broadcastRotation = rotation;
        currentFov = classicBaseFov = isSmallPitch ? 16 : 17;
    }

    public override bool Begin(MatchSimulation match)
    {
        Node.Rotation = broadcastRotation = classicBaseRotation;
        Fov = currentFov = 17;
        return true;
    }

    public override void Follow(MatchSimulation match, float delta)
    {
        const float beyondEnd = 1, smallPitchEnd = 19.5f;
        Vector3 at = Camera.GetAimPoint(match, delta);
        float x = Math.Clamp(at.X, Camera.PosXFollow.X - beyondEnd, Camera.PosXFollow.Y + beyondEnd);
        if (match.Options.IsSmallPitch)
        {
            x = Math.Clamp(at.X, -smallPitchEnd, smallPitchEnd);
            (Camera.RotZPositiveChangePercent, Camera.RotZNagetiveChangePercent) = (0.03f, 0.1f);
        }
        Node.Position = classicBasePosition + new Vector3(x, 0, Math.Clamp(at.Z, Camera.PosZFollow.X, Camera.PosZFollow.Y));
        if (match.IsPlayback())
        {
            FrameReplay(at.Z);
            return;
        }

        var (turn, fovZ) = GetLens(at.Z);
        broadcastRotation.X = Maths.Lerp(broadcastRotation.X, turn, Camera.RotZChangeSpeed * delta);
        Node.Rotation = broadcastRotation;

        float fovX = fovZ, width = (float)match.Defines.pitchHalfW, end = Camera.FOVChangePos.Y;
        if (at.X < Camera.FOVChangePos.X || at.X > end)
            fovX *= 1 - Math.Min((Math.Abs(at.X) - end) / (width - end), 1) * Camera.FOVChangePercent_Pos;
        float fov = Math.Min(fovX, ZoomOnPlayer(match, fovX, fovZ, delta));
        Fov = currentFov = !dynamicState ? classicBaseFov
            : Maths.Lerp(currentFov, Camera.FOVOffset + fov, Camera.FOVChangeSpeed * delta);
    }

    /// <summary>Frames a replay without grass in the foreground: the shot and the goal fill the image.</summary>
    void FrameReplay(float z)
    {
        const float visibleHeight = 14.5f, aimHeight = 1;
        Vector3 direction = new(0, aimHeight - Node.Position.Y, z - Node.Position.Z);
        Node.Rotation = Maths.Look(direction);
        Fov = 2 * Degrees(MathF.Atan(visibleHeight / 2 / direction.Length()));
    }

    /// <summary>Returns tilt and field of view: tilted down for play close to the camera, tilted up and zoomed in for the far
    /// side.</summary>
    (float Turn, float Fov) GetLens(float z)
    {
        // Metres from the pitch's long axis at which each of the two adjustments begins, and metres from the touchline at which
        // it is complete.
        const float nearFrom = 1, nearEnds = 5, farFrom = 5, farEnds = 5;
        float half = (float)GameDefines.pitchHalfH_Eleven;
        float near = Math.Clamp((-z - nearFrom) / (half - nearFrom - nearEnds), 0, 1),
            far = Math.Clamp((z - farFrom) / (half - farFrom - farEnds), 0, 1);
        float turn = near * (Camera.RotZNagetiveChangePercent + 0.01f) - far * (Camera.RotZPositiveChangePercent + 0.04f),
            widens = near * (2 * Camera.RotZNagetiveChangePercent - 0.2f) - far * (Camera.RotZPositiveChangePercent + 0.1f);
        return (classicBaseRotation.X * (1 + turn), classicBaseFov * (1 + widens));
    }

    float ZoomOnPlayer(MatchSimulation match, float fovX, float fovZ, float delta)
    {
        MatchPlayer? player = match.GetLocalTeam().GetActiveSlotPlayer();
        bool same = player != null && player == lastControlledPlayer;
        lastControlledPlayer = player;
        possessionTimer = same ? possessionTimer + delta : 0;
        return same && possessionTimer >= Camera.PossessionTimeMax ? fovZ * (1 - Camera.FOVChangePercent_Player) : fovX;
    }
}
