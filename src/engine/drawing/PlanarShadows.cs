namespace Engine;

/// <summary>Shadows on the ground: models that block the light are flattened onto it, and darken it.</summary>
static unsafe class PlanarShadows
{
    /// <summary>Maximum number of shadow passes. Each has a bit of the stencil buffer, so that overlapping shadows of the same
    /// pass darken a pixel only once.</summary>
    const int maxPasses = 8;
    /// <summary>Distance in pixels by which the passes of a soft shadow are offset.</summary>
    const float softness = 0.6f;
    /// <summary>Maximum fraction of the light that one of several floodlights contributes.</summary>
    const float lampShare = 0.3f;
    /// <summary>Sunlight on grass, relative to that on a flat floor: the blades catch a little more.</summary>
    const float grassGain = 1.36f;

    /// <summary>The floodlight whose shadows are being drawn; W is 0 for the sun.</summary>
    static Vector4 lamp;
    /// <summary>Fraction of the light that each shadow pass removes, per colour channel.</summary>
    static Vector4 removedLight;

    static int LampCount => Math.Min(4, Lighting.Sun?.Lamps.Length ?? 0);

    /// <summary>Whether the shadow of a sphere of this size may be visible.</summary>
    internal static bool IsVisible(in Matrix4x4 viewProjection, Vector3 middle, float radius)
    {
        float ground = Lighting.Sun?.GroundHeight ?? 0, height = MathF.Max(middle.Y - ground, 0);
        for (int i = 0; i < Math.Max(1, LampCount); i++)
        {
            Vector3 toLight = LampCount > 0 ? Vector3.Normalize(Lighting.Sun!.Lamps[i] - middle) : Lighting.ToSun;
            float slant = MathF.Max(toLight.Y, 0.05f);
            Vector3 shadow = (middle - toLight * (height / slant)) with { Y = ground };
            if (RenderQueue.IsInFrustum(viewProjection, shadow, radius / slant)) return true;
        }
        return false;
    }

    /// <summary>Draws the shadows. The depth buffer protects everything in front of the ground. Soft shadows are drawn in several
    /// passes, each with a small offset and taking away a part of the light. Large ones cost most and need softness least, so
    /// they get half as many passes.</summary>
    internal static void Draw(Range batches, in CameraView view, int width, int height)
    {
        int lampCount = LampCount, lightCount = Math.Max(1, lampCount);
        int passesPerLight =
            Quality.Shadows == Shadows.Soft ? maxPasses / (RenderQueue.HasLargeCaster ? 2 : 1) / lightCount : 1;
        Light light = Lighting.Sun!;
        Vector4 fullLight = Vector4.Max(light.Sky + light.Color * (Lighting.ToSun.Y * grassGain), new(0.001f));
        Vector4 remaining = lampCount > 0 ? new(1 - lampShare) : light.Sky / fullLight;
        removedLight = new(GetPassShare(remaining.X), GetPassShare(remaining.Y), GetPassShare(remaining.Z), 0);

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
            float angle = MathF.Tau * (pass / lightCount + 0.1f) / passesPerLight;
            var (y, x) = passesPerLight > 1 ? MathF.SinCos(angle) : default;
            Matrix4x4 shift = Matrix4x4.CreateTranslation(x * softness * 2 / width, y * softness * 2 / height, 0);
            Batches.SetView(view with { ViewProjection = view.ViewProjection * shift });
            Batches.Draw(batches);
        }
        lamp = default;
        Gl.StencilMask(0xff);
        Gl.DepthMask(1);
        Gl.Disable(Gl.Blend);
        Gl.Disable(Gl.StencilTest);

        float GetPassShare(float left) => 1 - MathF.Pow(Math.Clamp(left, 0, 1), 1f / passesPerLight);
    }

    internal static void SetUniforms(ShaderProgram program)
    {
        ShaderProgram.Set(program.Lamp, lamp);
        ShaderProgram.Set(program.RemovedLight, removedLight);
    }
}
