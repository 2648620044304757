using System.IO.Compression;

namespace Content;

/// <summary>Packs the whole game into one file: the program, its content and launch scripts.</summary>
static class ProgramPackage
{
    /// <summary>Folders in the package. The game expects its content beside its own folder.</summary>
    const string gameFolder = "build/game/", contentFolder = "build/content/";

    const string unixStart = "#!/bin/sh\nexec dotnet \"$(dirname \"$0\")/build/game/Game.dll\" \"$@\"\n",
        windowsStart = "@dotnet \"%~dp0build\\game\\Game.dll\" %*\r\n";

    public static void Write(string file, string program, string content)
    {
        if (!File.Exists(Path.Combine(program, "Game.dll")))
            throw new ContentException($"{program} contains no game. To build it: dotnet publish src/game -c Release -o FOLDER");
        using ZipArchive package = ZipFile.Open(file, ZipArchiveMode.Create);
        Add(program, gameFolder);
        Add(content, contentFolder);
        AddLauncher("Vela.sh", unixStart);
        AddLauncher("Vela.cmd", windowsStart);

        void Add(string folder, string prefix)
        {
            string[] all = Directory.GetFiles(folder, "*", SearchOption.AllDirectories);
            foreach (string file in all.Order(StringComparer.Ordinal))
                if (Path.GetFileName(file) != Engine.UpdatePaths.Signature)
                    package.CreateEntryFromFile(file, prefix + Path.GetRelativePath(folder, file).Replace('\\', '/'),
                        CompressionLevel.Optimal);
        }

        void AddLauncher(string name, string text)
        {
            const int executable = 0b111_101_101;
            ZipArchiveEntry entry = package.CreateEntry(name);
            entry.ExternalAttributes = executable << 16;
            using StreamWriter writer = new(entry.Open());
            writer.Write(text);
        }
    }
}
