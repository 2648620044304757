namespace Simulation;

/// <summary>One side's input for 30 ms of match time.</summary>
public sealed class FrameInput
{
    /// <summary>The match's count of steps when the input was sampled; 0 where it came over the network.</summary>
    public int frameIndex;
    /// <summary>Seconds since the start of the program; only for measuring the connection.</summary>
    public float sendTime;
    /// <summary>Bit i: button i is down.</summary>
    public int buttons;
    /// <summary>10000 = fully deflected.</summary>
    public int joystickX;
    public int joystickY;
    public SwipeDirection swipe;
    /// <summary>-1 no request, 0 let the computer play, 1 play yourself.</summary>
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

    /// <summary>The same orders; when they were given does not count.</summary>
    public bool SameAs(FrameInput other) =>
        buttons == other.buttons && joystickX == other.joystickX && joystickY == other.joystickY
        && swipe == other.swipe && modeSwitch == other.modeSwitch;
}
