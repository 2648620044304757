namespace Simulation;

// How a match is steered where nobody has said otherwise.
public sealed partial class GameDefines
{
    /// <summary>The key of each `ButtonFunction`: letters, digits and space by their code, 273 to 276 the arrows, 0 none. The
    /// last two belong to no button.</summary>
    public static ReadOnlySpan<int> kDefaultKeyIDs =>
    [
        273, 275, 274, 276, 'w', 0, 'a', 's', 'd', 'w', 'a', 's', 'r', 'q', ' ', 'e', 'c', '1', '2', '3', '4', '5', '6', 'v', 13,
    ];

    /// <summary>1: he steers all the time, 2: the computer plays while he touches nothing.</summary>
    public const int DefaultControls = 2;
}
