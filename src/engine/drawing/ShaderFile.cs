using System.Globalization;
using System.Text;
using System.Text.RegularExpressions;

namespace Engine;

/// <summary>A shader from the folder "shaders":
///
///     uniform float stripes = 18;      // a value that a material can set
///     each vec4 skin = vec4(1);        // the same, but models with different values are still drawn in one call
///     #vertex
///     void Place() { .. }              // can change world, normal, uv and tint; reads point (in the mesh), color, time, eye
///     #fragment
///     vec4 Paint() { .. }              // reads world, normal, uv, tint, color, picture, time, eye; can call the functions below
///
/// Both parts are optional. Lit(albedo, normal) returns the lit colour, which shadows darken later; Sunny(world) the fraction of
/// sunlight that reaches a point past a roof; Sample() the material's texture times its color and tint. All colours are
/// premultiplied by their alpha.</summary>
sealed partial class ShaderFile
{
    [Flags]
    internal enum Variant { None = 0, Instanced = 1, Skinned = 2, Shadow = 4, Cutout = 8 }

    internal readonly record struct Parameter(string Name, string Type, Vector4 Default, bool IsPerInstance);

    static readonly Dictionary<string, ShaderFile> files = [];
    static int count;

    readonly string name, common, vertex, fragment;
    readonly Dictionary<Variant, ShaderProgram?> programs = [];
    internal readonly Parameter[] Parameters;
    internal readonly int Id = ++count;
    /// <summary>Rows that each model takes in the instance table: transform, colour, tiling, then its own values.</summary>
    internal readonly int Rows;
    /// <summary>Whether single models are drawn as instances, too, which saves compiling a second program.</summary>
    internal bool IsAlwaysInstanced => Rows > 5;

    ShaderFile(string name, string text)
    {
        this.name = name;
        List<Parameter> values = [];
        text = Declaration().Replace(text, match =>
        {
            bool isPerInstance = match.Groups[1].Value == "each";
            Vector4 defaultValue = default;
            if (match.Groups[4].Success)
            {
                // "vec4(1)" and "1" set all components.
                string numberList = match.Groups[4].Value;
                float[] numbers =
                    [.. Number().Matches(numberList.Contains('(') ? numberList[numberList.IndexOf('(')..] : numberList)
                        .Select(number => float.Parse(number.Value, CultureInfo.InvariantCulture))];
                if (numbers.Length == 1) defaultValue = new(numbers[0]);
                else
                    for (int i = 0; i < Math.Min(4, numbers.Length); i++) defaultValue[i] = numbers[i];
            }
            values.Add(new(match.Groups[3].Value, match.Groups[2].Value, defaultValue, isPerInstance));
            return isPerInstance ? "" : $"uniform {match.Groups[2].Value} {match.Groups[3].Value};";
        });
        Parameters = [.. values];
        Rows = 5 + Parameters.Count(value => value.IsPerInstance);
        // Splitting also returns the names of the parts, each before its text.
        string[] parts = PartName().Split(text);
        common = parts[0];
        vertex = GetPart("vertex");
        fragment = GetPart("fragment");

        string GetPart(string part) => Array.IndexOf(parts, part) is > 0 and var index ? parts[index + 1] : "";
    }

    [GeneratedRegex(@"^[ \t]*(uniform|each)\s+(\w+)\s+(\w+)\s*(?:=\s*([^;]+))?;", RegexOptions.Multiline)]
    private static partial Regex Declaration();
    [GeneratedRegex("#(vertex|fragment)")]
    private static partial Regex PartName();
    [GeneratedRegex(@"(?<![\w.])-?\d*\.?\d+(?:e-?\d+)?")]
    private static partial Regex Number();

    internal static ShaderFile Find(string name)
    {
        if (files.TryGetValue(name, out ShaderFile? known)) return known;
        string? text = Assets.Load<string>("shaders/" + name);
        return files[name] = text == null && name != "Plain" ? Find("Plain") : new(name, text ?? "");
    }

    /// <summary>Forgets all shader files, so that changed ones are read again.</summary>
    internal static void Reload() => files.Clear();

    /// <summary>Drops the compiled programs, which are lost with the window.</summary>
    internal static void DropPrograms()
    {
        foreach (ShaderFile file in files.Values) file.programs.Clear();
    }

    internal ShaderProgram? GetProgram(Variant variant)
    {
        if (programs.TryGetValue(variant, out ShaderProgram? known)) return known;
        try { known = new(Gl.Compile(name, BuildVertexShader(variant), BuildFragmentShader(variant)), this, variant); }
        catch (InvalidDataException fault) { Log.Error(fault.Message); }
        return programs[variant] = known;
    }

    const string shared = """
        uniform vec3 eye;
        uniform float time;
        uniform vec3 sun;
        uniform vec3 sun_color;
        uniform vec3 sky_color;
        uniform vec3 ground_color;
        uniform vec3 shade;

        // Fraction of the sunlight that reaches a point past a roof, on the ground or above it.
        float Sunny(vec3 at)
        {
            return clamp((dot(at.xz - sun.xz * (at.y / max(sun.y, 0.05)), shade.xy) - shade.z) * 1.5 + 0.5, 0.54, 1.0);
        }

        """;

    string BuildVertexShader(Variant variant)
    {
        bool isInstanced = variant.HasFlag(Variant.Instanced);
        StringBuilder text = new("#version 330 core\n");
        text.Append(shared).Append("""
            layout(location = 0) in vec3 point;
            layout(location = 1) in vec3 in_normal;
            layout(location = 2) in vec2 in_uv;
            layout(location = 3) in vec4 in_tint;
            layout(location = 4) in vec4 in_bones;
            layout(location = 5) in vec4 in_weights;
            uniform mat4 view_projection;
            uniform float ground;
            uniform vec4 lamp;
            uniform samplerBuffer instances;
            uniform int first_row;
            out vec3 world;
            out vec3 normal;
            out vec2 uv;
            out vec4 tint;

            """);
        if (variant.HasFlag(Variant.Shadow)) text.Append("uniform vec4 fading;\nout float darkness;\n");
        text.Append(isInstanced ? "flat out vec4 color;\n"
            : "uniform mat4 transform;\nuniform vec4 color;\nuniform vec4 tiling;\n");
        foreach (Parameter value in Parameters)
            if (value.IsPerInstance) text.Append($"{(isInstanced ? "flat out" : "uniform")} {value.Type} {value.Name};\n");
        text.Append("#line 1\n").Append(common).Append(vertex).Append("\nvoid main()\n{\n");
        if (isInstanced) ReadInstance(text, variant.HasFlag(Variant.Skinned));
        else text.Append("    world = (transform * vec4(point, 1)).xyz;\n    normal = normalize(mat3(transform) * in_normal);\n");
        text.Append("    uv = in_uv * tiling.xy + tiling.zw;\n    tint = in_tint;\n");
        if (PlaceHook().IsMatch(vertex)) text.Append("    Place();\n");
        // Shadows fade with height. With floodlights, players cast fainter shadows than the ball, which must be easy to find.
        if (variant.HasFlag(Variant.Shadow))
            text.Append("    float height = max(world.y - ground - fading.x, 0.0);\n"
                + "    darkness = 1.0 - fading.w * pow(height / (height + fading.y), fading.z);\n"
                + (variant.HasFlag(Variant.Skinned) ? "    if (lamp.w > 0.0) darkness *= 0.77;\n" : "")
                + "    vec3 from = lamp.w > 0.0 ? normalize(lamp.xyz - world) : sun;\n"
                + "    world -= from * ((max(world.y, ground) - ground) / max(from.y, 0.05));\n"
                + "    world.y = ground + 0.01;\n");
        return text.Append("    gl_Position = view_projection * vec4(world, 1);\n}\n").ToString();
    }

    /// <summary>Adds the code that reads the transform, colours and bones of an instance from the table.</summary>
    void ReadInstance(StringBuilder text, bool isSkinned)
    {
        text.Append(
            $"    int row = first_row + gl_InstanceID * {Rows};\n    color = texelFetch(instances, row + 3);\n"
            + "    vec4 tiling = texelFetch(instances, row + 4);\n");
        int at = 5;
        foreach (Parameter value in Parameters)
            if (value.IsPerInstance)
                text.Append($"    {value.Name} = texelFetch(instances, row + {at++}).{GetSwizzle(value.Type)};\n");
        text.Append("    vec4 x = texelFetch(instances, row);\n");
        if (isSkinned)
            text.Append("""
                    int bones = int(x.x);
                    int bone = bones + 3 * int(in_bones.x);
                    x = texelFetch(instances, bone) * in_weights.x;
                    vec4 y = texelFetch(instances, bone + 1) * in_weights.x, z = texelFetch(instances, bone + 2) * in_weights.x;
                    for (int i = 1; i < 4; i++)
                    {
                        float weight = in_weights[i];
                        if (weight <= 0.0) break;
                        bone = bones + 3 * int(in_bones[i]);
                        x += texelFetch(instances, bone) * weight;
                        y += texelFetch(instances, bone + 1) * weight;
                        z += texelFetch(instances, bone + 2) * weight;
                    }

                """);
        else text.Append("    vec4 y = texelFetch(instances, row + 1), z = texelFetch(instances, row + 2);\n");
        text.Append("""
                vec4 at = vec4(point, 1);
                world = vec3(dot(x, at), dot(y, at), dot(z, at));
                normal = normalize(vec3(dot(x.xyz, in_normal), dot(y.xyz, in_normal), dot(z.xyz, in_normal)));

            """);
    }

    string BuildFragmentShader(Variant variant)
    {
        if (variant.HasFlag(Variant.Shadow))
            return "#version 330 core\nin vec3 world;\nin float darkness;\nuniform vec3 shade;\nuniform vec4 removed_light;\n"
                + "out vec4 result;\n"
                + "void main() { result = removed_light * (darkness * step(shade.z, dot(world.xz, shade.xy))); }\n";
        bool isInstanced = variant.HasFlag(Variant.Instanced);
        StringBuilder text = new("#version 330 core\n");
        text.Append(shared).Append("""
            in vec3 world;
            in vec3 normal;
            in vec2 uv;
            in vec4 tint;
            uniform sampler2D picture;
            out vec4 result;

            vec3 Lit(vec3 albedo, vec3 normal)
            {
                return albedo * (mix(ground_color, sky_color, normal.y * 0.5 + 0.5) + sun_color * max(dot(normal, sun), 0.0));
            }

            """);
        text.Append(isInstanced ? "flat in vec4 color;\n" : "uniform vec4 color;\n");
        foreach (Parameter value in Parameters)
            if (value.IsPerInstance) text.Append($"{(isInstanced ? "flat in" : "uniform")} {value.Type} {value.Name};\n");
        text.Append("vec4 Sample() { return texture(picture, uv) * tint * vec4(color.rgb * color.a, color.a); }\n");
        text.Append("#line 1\n").Append(common).Append(fragment);
        text.Append($"\nvoid main()\n{{\n    result = {(PaintHook().IsMatch(fragment) ? "Paint" : "Sample")}();\n");
        if (variant.HasFlag(Variant.Cutout)) text.Append("    if (result.a < 0.5) discard;\n    result.a = 1;\n");
        return text.Append("}\n").ToString();
    }

    [GeneratedRegex(@"void\s+Place\s*\(")]
    private static partial Regex PlaceHook();
    [GeneratedRegex(@"vec4\s+Paint\s*\(")]
    private static partial Regex PaintHook();

    static string GetSwizzle(string type) => type switch { "float" => "x", "vec2" => "xy", "vec3" => "xyz", _ => "xyzw" };
}
