namespace Server;

/// <summary>A player's input as one number: buttons, direction of the stick, and a swipe.</summary>
public static class InputBits
{
    /// <summary>`Steers`: the stick is pushed. `Direction`: the first of four bits with one of 16 directions.</summary>
    public const int Steers = 1 << 23, Direction = 24;
    public const int Buttons = Steers - 1;
    /// <summary>Swipes are sent without a direction.</summary>
    public const int SwipeUp = 1 << 29, SwipeDown = 1 << 30, Swipe = SwipeUp | SwipeDown;
    public const int All = Buttons | Steers | 15 << Direction | Swipe;
}
