namespace Engine;

// Figures that stand in the sun's way are laid flat on the ground and take its light from there.
static unsafe partial class Renderer
{
    /// <summary>What covers a place twice darkens it once: the stencil remembers, with a bit for each of so many.</summary>
    const int mostShadows = 8;
    /// <summary>What one of several lamps gives to a place, at most.</summary>
    const float lampPart = 0.3f;

    /// <summary>Whose shadows are drawn; W 0: the sun's.</summary>
    static Vector4 lamp;
    /// <summary>How much of the light they take.</summary>
    static Vector4 taken;

    static int Lamps => Math.Min(4, sun?.Lamps.Length ?? 0);

    /// <summary>Whether a shadow that a ball of this size throws may be in sight.</summary>
    static bool SeesShadow(in Matrix4x4 sight, Vector3 middle, float radius)
    {
        float ground = sun?.GroundHeight ?? 0, high = MathF.Max(middle.Y - ground, 0);
        for (int i = 0; i < Math.Max(1, Lamps); i++)
        {
            Vector3 way = Lamps > 0 ? Vector3.Normalize(sun!.Lamps[i] - middle) : toSun;
            float slant = MathF.Max(way.Y, 0.05f);
            if (Inside(sight, (middle - way * (high / slant)) with { Y = ground }, radius / slant)) return true;
        }
        return false;
    }

    /// <summary>Whatever stands before the ground is in the depth already and stays as it is. Soft shadows are drawn several
    /// times, most of a pixel beside each other, and each time takes its part of the light. Large ones cost most and need it
    /// least.</summary>
    static void Shade(in View seen, int width, int height, int count)
    {
        int lamps = Lamps, lights = Math.Max(1, lamps);
        int times = Quality.Shadows == Shadows.Soft ? mostShadows / (isNear ? 2 : 1) / lights : 1;
        Light from = sun!;
        // Grass catches a little more sun than a flat floor does.
        Vector4 all = Vector4.Max(from.Sky + from.Color * (toSun.Y * 1.36f), new(0.001f));
        Vector4 left = lamps > 0 ? new(1 - lampPart) : from.Sky / all;
        taken = new(Part(left.X), Part(left.Y), Part(left.Z), 0);
        float Part(float left) => 1 - MathF.Pow(Math.Clamp(left, 0, 1), 1f / times);

        Gl.Enable(Gl.StencilTest);
        Gl.StencilOp(Gl.Keep, Gl.Keep, Gl.Invert);
        Gl.Enable(Gl.Blend);
        Gl.BlendFunc(Gl.Zero, Gl.OneMinusSourceColor);
        Gl.DepthMask(0);
        for (int one = 0; one < lights * times; one++)
        {
            Gl.StencilFunc(Gl.Equal, 0, 1 << one);
            Gl.StencilMask(1 << one);
            if (lamps > 0) lamp = new(from.Lamps[one % lamps], 1);
            var (y, x) = times > 1 ? MathF.SinCos(MathF.Tau * (one / lights + 0.1f) / times) : default;
            View beside = seen with { Sight = seen.Sight * Matrix4x4.CreateTranslation(x * 1.2f / width, y * 1.2f / height, 0) };
            view++;
            for (int i = 0; i < count; i++) Draw(batches[i], beside);
        }
        lamp = default;
        Gl.StencilMask(0xff);
        Gl.DepthMask(1);
        Gl.Disable(Gl.Blend);
        Gl.Disable(Gl.StencilTest);
        view++;
    }
}
