namespace Server;

/// <summary>What a player orders, as one number: his buttons, where his stick points, and a stroke.</summary>
public static class OrderWord
{
    /// <summary>The stick points somewhere: to which of 16 directions stands in the four bits from `Direction` on.</summary>
    public const int Steers = 1 << 23, Direction = 24;
    public const int Buttons = Steers - 1;
    /// <summary>A stroke travels without a direction.</summary>
    public const int SwipeUp = 1 << 29, SwipeDown = 1 << 30, Swipe = SwipeUp | SwipeDown;
    public const int All = Buttons | Steers | 15 << Direction | Swipe;
}
