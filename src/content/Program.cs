namespace Content;

/// <summary>Turns content/ into build/content, the files that the game loads. Other things it can do:
///   sheets [part of a clip's name ...] [+front] [+boxes]   pictures of clips in build/sheets
///   check                                                  measures all clips and tries them in a match
///   turns                                                  how long dribblers take to turn with the ball
///   pose CLIP FRAME                                        that moment as a key pose, to start a new one from
///   release VERSION --key FILE [--program FOLDER]          an update for players, with the packed game for those who have an older
///                                                          one; release new-key FILE makes the key</summary>
static class Program
{
    static int Main(string[] arguments)
    {
        string root = Root();
        string content = Path.Combine(root, "content"), build = Path.Combine(root, "build", "content");
        try
        {
            switch (arguments)
            {
                case []: Build(content, build); return 0;
                case ["sheets", .. var names]:
                    ContactSheets.Draw(content, Path.Combine(root, "build", "sheets"), names);
                    return 0;
                case ["check"]: ClipBuild.Report(content, build); return 0;
                case ["turns"]: ClipBuild.Turns(content, build); return 0;
                case ["pose", var clip, var number] when int.TryParse(number, out int frame):
                    Console.WriteLine(ClipBuild.Row(content, clip, frame));
                    return 0;
                case ["release", .. var release]: return ReleaseCommand.Run(root, release);
            }
        }
        catch (ContentException fault)
        {
            Console.Error.WriteLine(fault.Message);
            return 1;
        }
        Console.Error.WriteLine($"\"{string.Join(' ', arguments)}\" is not understood: nothing, sheets [NAME ..], check, turns, "
            + "pose CLIP FRAME or release.");
        return 2;
    }

    static void Build(string content, string build)
    {
        Step.Run(build, "tables", TableBuild.Sources(content), () => TableBuild.Run(content, build));
        Step.Run(build, "lessons", LessonBuild.Sources(content, build), () => LessonBuild.Run(content, build));
        Step.Run(build, "scripts", ScriptBuild.Sources(content, build), () => ScriptBuild.Run(content, build));
        Step.Run(build, "ui", UiBuild.Sources(content), () => UiBuild.Run(content, build));
        Step.Run(build, "scene", SceneBuild.Sources(content), () => SceneBuild.Run(content, build));
        Step.Run(build, "clips", ClipBuild.Sources(content), () => ClipBuild.Run(content, build));
        Step.Run(build, "web", WebBuild.Sources(content), () => WebBuild.Run(content, build));
        PackageList.Write(build, ReleaseCommand.OwnVersion);
    }

    /// <summary>The folder of the whole game, from wherever the tool was started.</summary>
    internal static string Root()
    {
        foreach (string start in new[] { AppContext.BaseDirectory, Environment.CurrentDirectory })
            for (DirectoryInfo? folder = new(start); folder != null; folder = folder.Parent)
                if (File.Exists(Path.Combine(folder.FullName, "Football.slnx"))) return folder.FullName;
        throw new DirectoryNotFoundException("Start the content tool inside the game's folder.");
    }
}
