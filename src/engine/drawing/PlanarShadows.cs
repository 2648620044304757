namespace Engine;

// Planar shadows: models that block the light are flattened onto the ground, which they darken.
static unsafe partial class Renderer
{
    /// <summary>Maximum number of shadow passes. Each has a bit of the stencil buffer, so that overlapping shadows in it darken a
    /// pixel only once.</summary>
    const int maxPasses = 8;
    /// <summary>Maximum fraction of the light that one of several floodlights contributes.</summary>
    const float lampShare = 0.3f;

    /// <summary>The floodlight whose shadows are being drawn; W is 0 for the sun.</summary>
    static Vector4 lamp;
    /// <summary>Fraction of the light that one pass takes away, for each colour.</summary>
    static Vector4 lightTaken;

    static int LampCount => Math.Min(4, sun?.Lamps.Length ?? 0);

    /// <summary>Whether the shadow of a sphere of this size may be visible.</summary>
    static bool IsShadowVisible(in Matrix4x4 viewProjection, Vector3 middle, float radius)
    {
        float ground = sun?.GroundHeight ?? 0, height = MathF.Max(middle.Y - ground, 0);
        for (int i = 0; i < Math.Max(1, LampCount); i++)
        {
            Vector3 toLight = LampCount > 0 ? Vector3.Normalize(sun!.Lamps[i] - middle) : toSun;
            float slant = MathF.Max(toLight.Y, 0.05f);
            if (IsInFrustum(viewProjection, (middle - toLight * (height / slant)) with { Y = ground }, radius / slant))
                return true;
        }
        return false;
    }

    /// <summary>Draws the shadows. The depth buffer protects everything in front of the ground. Soft shadows are drawn in several
    /// passes, each offset by about a pixel and taking away a part of the light. Large ones cost most and need softness least, so
    /// they get half as many passes.</summary>
    static void DrawShadows(in View cameraView, int width, int height, int batchCount)
    {
        int lampCount = LampCount, lightCount = Math.Max(1, lampCount);
        int passesPerLight = Quality.Shadows == Shadows.Soft ? maxPasses / (hasLargeCaster ? 2 : 1) / lightCount : 1;
        Light light = sun!;
        // Grass catches a little more sunlight than a flat floor.
        Vector4 fullLight = Vector4.Max(light.Sky + light.Color * (toSun.Y * 1.36f), new(0.001f));
        Vector4 remaining = lampCount > 0 ? new(1 - lampShare) : light.Sky / fullLight;
        lightTaken = new(GetPassShare(remaining.X), GetPassShare(remaining.Y), GetPassShare(remaining.Z), 0);
        float GetPassShare(float left) => 1 - MathF.Pow(Math.Clamp(left, 0, 1), 1f / passesPerLight);

        Gl.Enable(Gl.StencilTest);
        Gl.StencilOp(Gl.Keep, Gl.Keep, Gl.Invert);
        Gl.Enable(Gl.Blend);
        Gl.BlendFunc(Gl.Zero, Gl.OneMinusSourceColor);
        Gl.DepthMask(0);
        for (int pass = 0; pass < lightCount * passesPerLight; pass++)
        {
            Gl.StencilFunc(Gl.Equal, 0, 1 << pass);
            Gl.StencilMask(1 << pass);
            if (lampCount > 0) lamp = new(light.Lamps[pass % lampCount], 1);
            var (y, x) = passesPerLight > 1 ? MathF.SinCos(MathF.Tau * (pass / lightCount + 0.1f) / passesPerLight) : default;
            Matrix4x4 offset = Matrix4x4.CreateTranslation(x * 1.2f / width, y * 1.2f / height, 0);
            View offsetView = cameraView with { ViewProjection = cameraView.ViewProjection * offset };
            viewId++;
            for (int i = 0; i < batchCount; i++) Draw(batches[i], offsetView);
        }
        lamp = default;
        Gl.StencilMask(0xff);
        Gl.DepthMask(1);
        Gl.Disable(Gl.Blend);
        Gl.Disable(Gl.StencilTest);
        viewId++;
    }
}
