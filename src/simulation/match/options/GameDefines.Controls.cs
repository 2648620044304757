namespace Simulation;

// Default controls.
public sealed partial class GameDefines
{
    /// <summary>Default key of each `ButtonFunction`: character codes, 273 to 276 for the arrows, and 0 for none. The last two
    /// belong to no button.</summary>
    public static ReadOnlySpan<int> kDefaultKeyIDs =>
    [
        273, 275, 274, 276, // move
        'w', 0, 'a', 's', 'd', // through ball, chip, lob, pass, shot
        'w', 'a', 's', 'r', 'q', // goalkeeper, slide, press, double up, switch player
        ' ', 'e', 'c', // skill, sprint, close control
        '1', '2', '3', '4', '5', '6', 'v', 13,
    ];

    /// <summary>Default for who plays: 1 always the user, 2 the AI while the user is idle.</summary>
    public const int DefaultControls = 2;
}
