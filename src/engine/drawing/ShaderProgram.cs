namespace Engine;

/// <summary>A compiled variant of a shader.</summary>
sealed unsafe class ShaderProgram
{
    internal readonly uint Id;
    internal readonly int ViewProjection, Transform, Color, Tiling, FirstRow, Eye, Time, Sun, SunColor, SkyColor, GroundColor,
        Ground, Shade, Lamp, Fading, RemovedLight;
    internal readonly (ShaderFile.Parameter Value, int Location, int Slot)[] Uniforms;
    /// <summary>The last view for which the values shared by all models were set.</summary>
    internal long LastViewId;
    readonly int contextId = Gl.ContextId;

    internal ShaderProgram(uint id, ShaderFile file, ShaderFile.Variant variant)
    {
        Id = id;
        int GetLocation(string name) => Gl.Uniform(id, name);
        ViewProjection = GetLocation("view_projection");
        Transform = GetLocation("transform");
        Color = GetLocation("color");
        Tiling = GetLocation("tiling");
        FirstRow = GetLocation("first_row");
        Eye = GetLocation("eye");
        Time = GetLocation("time");
        Sun = GetLocation("sun");
        SunColor = GetLocation("sun_color");
        SkyColor = GetLocation("sky_color");
        GroundColor = GetLocation("ground_color");
        Ground = GetLocation("ground");
        Shade = GetLocation("shade");
        Lamp = GetLocation("lamp");
        Fading = GetLocation("fading");
        RemovedLight = GetLocation("removed_light");
        Gl.UseProgram(id);
        Gl.Uniform1i(GetLocation("picture"), 0);
        Gl.Uniform1i(GetLocation("instances"), 1);
        int slot = 2;
        bool isInstanced = variant.HasFlag(ShaderFile.Variant.Instanced);
        List<(ShaderFile.Parameter, int, int)> uniforms = [];
        foreach (ShaderFile.Parameter value in file.Parameters)
        {
            int location = GetLocation(value.Name);
            if (location < 0 || isInstanced && value.IsPerInstance) continue;
            bool isTexture = value.Type.StartsWith("sampler", StringComparison.Ordinal);
            if (isTexture) Gl.Uniform1i(location, slot);
            uniforms.Add((value, location, isTexture ? slot++ : -1));
        }
        Uniforms = [.. uniforms];
    }

    // Sets a uniform of the program that is in use.
    internal static void Set(int location, float value) => Gl.Uniform1fv(location, 1, &value);
    internal static void Set(int location, Vector3 value) => Gl.Uniform3fv(location, 1, &value.X);
    internal static void Set(int location, Vector4 value) => Gl.Uniform4fv(location, 1, &value.X);
    internal static void Set(int location, Matrix4x4 value) => Gl.UniformMatrix4fv(location, 1, 0, &value.M11);

    /// <summary>Releases the program on the GPU. When shaders change, they are compiled to new programs.</summary>
    ~ShaderProgram() => Gl.Release(GlObjectKind.Program, Id, contextId);
}
