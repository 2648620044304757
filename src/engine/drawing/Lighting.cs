namespace Engine;

/// <summary>The light in the image that is being rendered.</summary>
static class Lighting
{
    /// <summary>Light for scenes that have none.</summary>
    static readonly Light defaultLight = new();
    static Vector3 extraLight;

    internal static Light? Sun { get; private set; }
    internal static Vector3 ToSun { get; private set; } = Vector3.UnitY;

    /// <summary>Chooses the lights that a camera sees.</summary>
    internal static void Choose(Camera camera)
    {
        // The portrait of a player has its own light, which must not light the rest of the world.
        Node root = camera.Only ?? App.Scene;
        Sun = Light.All.Find(light => (light.Layers & camera.Layers) != 0 && light.Node.IsSameOrBelow(root));
        Sun ??= Light.All.Find(light => (light.Layers & camera.Layers) != 0);
        ToSun = Sun == null ? Vector3.Normalize(new(0.3f, 0.8f, -0.4f)) : -Sun.Node.Forward;
        // Each further light makes everything slightly brighter.
        extraLight = default;
        if (camera.Only != null) return;
        foreach (Light light in Light.All)
            if (light != Sun && (light.Layers & camera.Layers) != 0 && light.Node.IsSameOrBelow(root))
                extraLight += Rgb(light.Color) * 0.4f;
    }

    internal static void SetUniforms(ShaderProgram program)
    {
        Light light = Sun ?? defaultLight;
        ShaderProgram.Set(program.Sun, ToSun);
        ShaderProgram.Set(program.SunColor, Rgb(light.Color));
        ShaderProgram.Set(program.SkyColor, Rgb(light.Sky) + extraLight);
        ShaderProgram.Set(program.GroundColor, Rgb(light.Ground));
        ShaderProgram.Set(program.Shade, light.Shade);
        ShaderProgram.Set(program.Ground, light.GroundHeight);
        ShaderProgram.Set(program.Fading, light.Fading);
    }

    static Vector3 Rgb(Color color) => new(color.X, color.Y, color.Z);
}
