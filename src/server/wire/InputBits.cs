namespace Server;

/// <summary>A player's input as one number: buttons, direction of the stick, and a swipe.</summary>
public static class InputBits
{
    /// <summary>`Steers`: the stick is pushed. `Direction`: number of the first of four bits that hold one of 16
    /// directions.</summary>
    public const int Steers = 1 << 23, Direction = 24;
    public const int Buttons = Steers - 1;
    /// <summary>A swipe up or down. It is sent without a direction of the stick.</summary>
    public const int SwipeUp = 1 << 29, SwipeDown = 1 << 30, Swipe = SwipeUp | SwipeDown;
    public const int All = Buttons | Steers | 15 << Direction | Swipe;
}
