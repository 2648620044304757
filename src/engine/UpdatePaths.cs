namespace Engine;

/// <summary>Paths of an update on a web server. The content tool writes them, the game looks for them. Installed games rely on
/// these names, so they must never change.</summary>
public static class UpdatePaths
{
    /// <summary>Followed by the major version. Contains `Version` and a folder for each version.</summary>
    public const string Folder = "VORNUpdate/AndroidQD/Update";

    /// <summary>The list of a version's files, one "name|size|md5" per line, and its signature.</summary>
    public const string FileList = "files.txt", Signature = FileList + ".sig";

    public const string Version = "Version.txt";

    /// <summary>The folder for shirts and texts that an update adds.</summary>
    public const string New = "TeamShirtAndLogoHotFix";

    /// <summary>The complete program of a version, packed. It is published where players of the previous major version look for
    /// updates.</summary>
    public const string Program = "Dovoru{0}.apk";
}
