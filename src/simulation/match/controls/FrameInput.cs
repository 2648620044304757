namespace Simulation;

/// <summary>One team's input for 30 ms of match time, which is three steps.</summary>
public sealed class FrameInput
{
    /// <summary>Step count of the match when the input was sampled; 0 if it came over the network.</summary>
    public int frameIndex;
    /// <summary>Seconds since the program started; only for measuring latency.</summary>
    internal float sendTime;
    /// <summary>Buttons that are down: bit i stands for button i.</summary>
    public int buttons;
    /// <summary>Position of the stick; 10000 = full deflection.</summary>
    public int joystickX;
    public int joystickY;
    public SwipeDirection swipe;
    /// <summary>What the user requests: -1 nothing, 0 to let the AI play, 1 to take control.</summary>
    public int modeSwitch = -1;

    public void Reset()
    {
        frameIndex = 0;
        sendTime = 0;
        buttons = joystickX = joystickY = 0;
        swipe = SwipeDirection.None;
        modeSwitch = -1;
    }

    public bool IsDown(ButtonFunction button) => (buttons & 1 << (int)button) != 0;

    public void Press(ButtonFunction button) => buttons |= 1 << (int)button;

    /// <summary>Whether the input is the same, no matter when it was given.</summary>
    internal bool SameAs(FrameInput other) =>
        buttons == other.buttons && joystickX == other.joystickX && joystickY == other.joystickY
        && swipe == other.swipe && modeSwitch == other.modeSwitch;
}
