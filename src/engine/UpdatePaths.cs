namespace Engine;

/// <summary>Paths of an update on a web server. The content tool writes there, and the game looks there for updates. Installed
/// games rely on these names, so they must never change.</summary>
public static class UpdatePaths
{
    /// <summary>Folder with all updates of a major version, whose number follows. Contains `Version` and a folder for each
    /// version.</summary>
    public const string FolderPrefix = "VORNUpdate/AndroidQD/Update";

    /// <summary>The list of a version's files, one "name|size|md5" per line, and its signature.</summary>
    public const string FileList = "files.txt", Signature = FileList + ".sig";

    public const string Version = "Version.txt";

    /// <summary>The folder for shirts and texts that an update adds.</summary>
    public const string ExtrasFolder = "TeamShirtAndLogoHotFix";

    /// <summary>File name of the packed program; {0} is its version. It is published where players of the previous major version
    /// look for updates.</summary>
    public const string ProgramFormat = "Dovoru{0}.apk";
}
