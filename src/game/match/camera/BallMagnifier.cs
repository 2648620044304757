using Simulation;

namespace Game;

/// <summary>Enlarges the ball, which would be too small to see from the stand. The closer the camera, the less it is enlarged. An
/// enlarged ball still lies on the grass.</summary>
sealed class BallMagnifier(Node ball, Camera camera)
{
    /// <summary>Pixels per metre at 720p: from `nearPixels` on, the ball has its normal size; up to `farPixels`, it is
    /// largest.</summary>
    const float nearPixels = 90, farPixels = 45;
    /// <summary>Radius in metres.</summary>
    const float radius = 0.107f;

    /// <summary>Metres by which the ball was lowered in this frame, so that it lies on the grass.</summary>
    float offset;

    /// <summary>Enlarges the ball if it would be too small in the image, or hides it.</summary>
    public void Magnify(bool isHidden)
    {
        Vector3 at = ball.WorldPosition;
        float pixels = 360 / MathF.Tan(camera.Fov * MathF.PI / 360) / Math.Max(1, Vector3.Distance(at, camera.Node.Position));
        float near = Math.Clamp((pixels - farPixels) / (nearPixels - farPixels), 0, 1);
        ball.Scale = Vector3.Lerp(GameDefines.kBallNormalScale, GameDefines.kBallCloseScale, near);
        if (isHidden) ball.Scale *= 0.001f;
        offset = (GameDefines.kBallNormalScale.Y - ball.Scale.Y) * radius * Math.Clamp(1.2f - at.Y, 0, 1);
        ball.WorldPosition = at with { Y = at.Y - offset };
    }

    /// <summary>Puts the ball back to its position in the match.</summary>
    public void Restore()
    {
        if (offset != 0) ball.WorldPosition += new Vector3(0, offset, 0);
        offset = 0;
    }
}
