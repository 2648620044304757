namespace Content;

/// <summary>Builds the bodies, heads and portraits of footballers and of the people at the club.</summary>
static class PeopleBuild
{
    public static IEnumerable<string> Sources(string content) => [Path.Combine(content, "rig.txt"), HeadsFile(content)];

    static string HeadsFile(string content) => Path.Combine(content, "scene", "heads.txt");

    public static void Run(string content, string build)
    {
        Skeleton rig = new(ContentFiles.ReadRig(content));
        string models = Path.Combine(build, "PlayerModel");
        // Bodies take longest, so they start first.
        Faults.RunAll([.. Bodies(rig, models), .. Heads(rig, HeadsFile(content), models, Path.Combine(build, "ui"))]);
    }

    static IEnumerable<Action> Bodies(Skeleton rig, string models)
    {
        string bodies = Path.Combine(models, "Body");
        Directory.CreateDirectory(Path.Combine(bodies, "High"));
        foreach (var (outfit, name) in new[]
        {
            (Outfit.Shirt, "Outfield"), (Outfit.Gloves, "Keeper"), (Outfit.Coat, "Coat"), (Outfit.WomansCoat, "HerCoat"),
            (Outfit.BoysShirt, "Boy"),
        })
            yield return () => new Footballer(rig, outfit).Write(bodies, name);
    }

    static IEnumerable<Action> Heads(Skeleton rig, string file, string models, string ui)
    {
        string heads = Path.Combine(models, "Head"), meshes = Directory.CreateDirectory(Path.Combine(heads, "Mesh")).FullName,
            portraits = Directory.CreateDirectory(Path.Combine(ui, "PlayerPortrait")).FullName;
        foreach (var (kind, line) in ContentFiles.ReadWords(file).Index())
        {
            yield return At(() =>
            {
                Head head = new(rig, line);
                head.Write(meshes);
                head.WriteLayouts(heads);
            });
            foreach (var (folder, size) in new[] { ("Face", 256), ("FaceHigh", 768) })
                yield return At(() => new FaceTexture(line, kind).Write(Path.Combine(heads, folder, line[0]), size));
            yield return At(() => HeadPortrait.Write(portraits, new(rig, line), new(line, kind)));

            Action At(Action work) => ContentFiles.WithLocation($"scene/heads.txt, {line[0]}", work);
        }
    }
}
