namespace Simulation;

/// One side's input for 30 ms of match time.
public sealed class FrameInput
{
    /// The match's count of steps when the input was sampled; 0 where it came over the network.
    public int frameIndex;
    /// Seconds since the start of the program; only for measuring the connection.
    public float sendTime;
    /// Bit i: button i is down.
    public int buttons;
    /// 10000 = fully deflected.
    public int joystickX;
    public int joystickY;
    public SwipeDirection swipe;
    /// -1 no request, 0 let the computer play, 1 play yourself.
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

    /// The same orders; when they were given does not count.
    public bool SameAs(FrameInput other) =>
        buttons == other.buttons && joystickX == other.joystickX && joystickY == other.joystickY
        && swipe == other.swipe && modeSwitch == other.modeSwitch;
}
