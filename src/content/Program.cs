using Engine;
using Simulation;

namespace Content;

/// <summary>Builds content/ into build/content, the files that the game loads. Other commands:
///   sheets [part of a clip name ...] [+front] [+boxes]     contact sheets of clips, in build/sheets
///   check                                                  measures all clips and tries them in a match
///   turns                                                  measures how long dribblers take to turn with the ball
///   hitboxes                                               measures a footballer's hitboxes, for content/rig.txt
///   pose CLIP FRAME                                        prints a clip frame as a key pose, to start a new one from
///   spectra [part of a sound name, or WAV files ...]       spectrograms of sounds, in build/spectra.png
///   release VERSION --key FILE [--program FOLDER]          makes an update for players, optionally with the packed game for
///                                                          those on an older program; release new-key FILE creates the key
///   news FILE --key KEY                                    signs news, which shows that it comes from the developers</summary>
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
                case ["check"]: ClipReport.Print(content, build); return 0;
                case ["turns"]: ClipReport.PrintTurns(content, build); return 0;
                case ["hitboxes"]: HitBoxes.Print(content, build); return 0;
                case ["pose", var clip, var number] when int.TryParse(number, out int frame):
                    Console.WriteLine(ClipBuild.FormatKeyPose(content, clip, frame));
                    return 0;
                case ["spectra", .. var names]:
                    Spectrograms.Draw(Path.Combine(build, "Audio"), Path.Combine(root, "build", "spectra.png"), names);
                    return 0;
                case ["release", .. var release]: return ReleaseCommand.Run(root, release);
                case ["news", .. var news]: return NewsCommand.Run(root, news);
            }
        }
        catch (ContentException fault)
        {
            Console.Error.WriteLine(fault.Message);
            return 1;
        }
        Console.Error.WriteLine($"Unknown command \"{string.Join(' ', arguments)}\". Use sheets [NAME ..], check, turns, "
            + "hitboxes, pose CLIP FRAME, spectra [NAME ..], release or news. Without a command, the content is built.");
        return 2;
    }

    /// <summary>Runs all build steps whose sources have changed. The source code that determines the output of a step is one of
    /// its sources: that of this tool is found automatically, `others` are the classes of the engine and the match.</summary>
    static void Build(string content, string build)
    {
        SourceCode code = new(Path.Combine(content, "..", "src"));
        Run("tables", TableBuild.Sources(content), TableBuild.Run);
        Run("lessons", LessonBuild.Sources(content, build), LessonBuild.Run);
        Run("scripts", ScriptBuild.Sources(content, build), ScriptBuild.Run);
        Run("people", PeopleBuild.Sources(content), PeopleBuild.Run, typeof(Rig), typeof(Mesh));
        Run("map", [], MapImage.Run);
        // The menus show portraits from the step "people".
        Run("ui", UiBuild.Sources(content), UiBuild.Run);
        Run("clothes", KitBuild.Sources(content), KitBuild.Run);
        Run("stadium", StadiumBuild.Sources(content), StadiumBuild.Run, typeof(Rig), typeof(Mesh));
        Run("effects", [], EffectTextures.Run, typeof(Mesh));
        Run("layouts", LayoutBuild.Sources(content), LayoutBuild.Run);
        Run("sounds", SoundBuild.Sources(content), SoundBuild.Run, typeof(Sound));
        Run("clips", [.. ClipBuild.Sources(content), .. code.FolderOf(typeof(AnimClip))], ClipBuild.Run);
        Run("web", WebBuild.Sources(content), WebBuild.Run);
        Run("new", ExtrasBuild.Sources(content), ExtrasBuild.Run);
        PackageManifest.Write(build, ReleaseCommand.OwnVersion);

        void Run(string name, IEnumerable<string> sources, Action<string, string> work, params Type[] others) =>
            BuildStep.Run(build, name,
                [.. sources, .. code.UsedBy(work.Method.DeclaringType!), .. others.SelectMany(code.FilesOf)],
                () => work(content, build));
    }

    /// <summary>The root folder of the repository, wherever the tool was started.</summary>
    internal static string Root()
    {
        foreach (string start in new[] { AppContext.BaseDirectory, Environment.CurrentDirectory })
            for (DirectoryInfo? folder = new(start); folder != null; folder = folder.Parent)
                if (File.Exists(Path.Combine(folder.FullName, "Vela.slnx"))) return folder.FullName;
        throw new DirectoryNotFoundException("Run the content tool inside the game's repository.");
    }
}
