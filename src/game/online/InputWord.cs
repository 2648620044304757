using Server;
using Simulation;

namespace LuaFramework;

/// <summary>Converts the input of a team from and to the number that is sent, see `InputBits`.</summary>
static class InputWord
{
    public static int Pack(FrameInput input)
    {
        int word = input.buttons & InputBits.Buttons;
        if (input.swipe == SwipeDirection.Up) return word | InputBits.SwipeUp;
        if (input.swipe == SwipeDirection.Down) return word | InputBits.SwipeDown;
        if (input.joystickX == 0 && input.joystickY == 0) return word;
        int sector = GameplayTuning.DirectionToSectorIndex(new FixVector3(input.joystickX, input.joystickY, 0));
        return word | InputBits.Steers | sector << InputBits.Direction;
    }

    /// <summary>Writes the buttons, direction and swipe to `input`, which must be blank.</summary>
    public static void Unpack(int word, FrameInput input)
    {
        input.buttons = word & InputBits.Buttons;
        if ((word & InputBits.Steers) != 0)
        {
            FixVector3 direction = GameplayTuning.SectorIndexToDirection(word >> InputBits.Direction & 15);
            (input.joystickX, input.joystickY) = ((int)direction.x, (int)direction.y);
        }
        input.swipe = (word & InputBits.SwipeUp) != 0
            ? SwipeDirection.Up : (word & InputBits.SwipeDown) != 0 ? SwipeDirection.Down : SwipeDirection.None;
    }
}
