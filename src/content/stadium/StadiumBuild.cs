/*
 * Loads the font and the rig once, then runs the writers of people, trophy, crowd, stadium and
 * adverts in parallel into the build's `Scene` folder and reports their content errors together.
 */
namespace Content;

/// <summary>Builds the ground: the pitch with everything on and around it, the stands, and the people who do not play.</summary>
static class StadiumBuild
{
    public static IEnumerable<string> Sources(string content) =>
    [
        Path.Combine(content, "rig.txt"), StrokeFont.SourceFile(content), .. new[] { "stadium.txt", "adverts.txt" }
            .Select(file => Path.Combine(content, "scene", file)),
    ];

    public static void Run(string content, string build)
    {
        StrokeFont letters = new(content);
        Skeleton rig = new(ContentFiles.ReadRig(content));
        string scene = Directory.CreateDirectory(Path.Combine(build, "Scene")).FullName;
        // The actions can run at the same time and share `rig` and `letters`, so none may rely on
        // another's output.
        Faults.RunAll(
        [
            () => PitchsidePeople.Write(rig, scene), () => Trophy.Write(scene),
            () => CrowdAtlas.Write(Path.Combine(scene, "crowd"), rig),
            ContentFiles.WithLocation("scene/stadium.txt", () => Stadium.Write(content, scene, letters)),
            ContentFiles.WithLocation("scene/adverts.txt", () => PitchObjects.Write(scene, letters, content)),
        ]);
    }
}
