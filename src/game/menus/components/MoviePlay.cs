namespace Game;

/// <summary>Marks a node in a layout as a film. The `Film` component beside it does the playback.</summary>
public sealed class MoviePlay : Component;
