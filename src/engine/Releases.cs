namespace Engine;

/// <summary>How an update lies on a web server: the content tool puts it there, the game looks for it. Games that are installed
/// know these names, too.</summary>
public static class Releases
{
    /// <summary>Followed by the first number of the version. In it lie Version and a folder for each version.</summary>
    public const string Folder = "VORNUpdate/AndroidQD/Update";

    /// <summary>Every file of a version, "name|size|md5" one a line, and who vouches for the list.</summary>
    public const string List = "files.txt", Signature = List + ".sig";

    public const string Version = "Version.txt";

    /// <summary>The folder with shirts and words that came with an update.</summary>
    public const string New = "TeamShirtAndLogoHotFix";

    /// <summary>The whole program of a version, packed. It lies where players of the one before look for news.</summary>
    public const string Program = "Dovoru{0}.apk";
}
