namespace Engine;

/// Everything that is loaded by name, from the folders of the game. What nobody holds any more is freed.
/// "shaders/Pitch" is found as Pitch.glsl, "Audio/kick" as kick.wav, a layout as .txt; endings are never written.
public static class Assets
{
    /// Later folders win.
    public static List<string> Folders { get; } = [];

    /// Texture, Mesh, Sound, Material, string or byte[]. What is missing is logged once and is null.
    public static T? Load<T>(string address) where T : class => null;

    /// Makes the tree that a layout describes, below the parent or the scene.
    public static Node? Make(string address, Node? parent = null) => null;

    /// The names in a folder, in an order that is the same everywhere.
    public static IEnumerable<string> List(string folder) => [];
}
