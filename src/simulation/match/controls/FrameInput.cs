namespace Simulation;

/// <summary>One team's input for 30 ms of match time, which is three steps.</summary>
public sealed class FrameInput
{
    /// <summary>Step count of the match when the input was sampled; 0 if it came over the network.</summary>
    public int frameIndex;
    /// <summary>Seconds since the program started; only for measuring latency.</summary>
    public float sendTime;
    /// <summary>Bit i: button i is down.</summary>
    public int buttons;
    /// <summary>10000 = full deflection.</summary>
    public int joystickX;
    public int joystickY;
    public SwipeDirection swipe;
    /// <summary>-1: no request, 0: let the AI play, 1: take control.</summary>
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

    /// <summary>Compares the input itself, not when it was given.</summary>
    public bool SameAs(FrameInput other) =>
        buttons == other.buttons && joystickX == other.joystickX && joystickY == other.joystickY
        && swipe == other.swipe && modeSwitch == other.modeSwitch;
}
