namespace Engine;

/// How an update lies on a web server: the content tool puts it there, the game looks for it. Games that are installed know these
/// names, too.
public static class Releases
{
    /// Followed by the first number of the version. In it lie Version and a folder for each version.
    public const string Folder = "VORNUpdate/AndroidQD/Update";

    /// Every file of a version, "name|size|md5" one a line, and who vouches for the list.
    public const string List = "files.txt", Signature = List + ".sig";

    public const string Version = "Version.txt";
}
