using Simulation;

namespace Game;

/// Arrows and letters. One key may mean two things: one with the ball, one without it.
public sealed class KeyboardInputController : LocalController
{
    /// By button.
    readonly string[] keyTable = new string[InputController.kButtons];

    public KeyboardInputController()
    {
        for (int i = 0; i < keyTable.Length; i++) keyTable[i] = NameOf(GameDefines.kDefaultKeyIDs[i]);
    }

    static string NameOf(int key) => key switch
    {
        273 => "key:Up", 274 => "key:Down", 275 => "key:Right", 276 => "key:Left",
        ' ' => "key:Space",
        0 => "",
        _ => "key:" + char.ToUpperInvariant((char)key),
    };

    /// What a player reads on his keyboard.
    public string KeyFor(ButtonFunction button) => keyTable[(int)button][(keyTable[(int)button].IndexOf(':') + 1)..];

    public override void Sample(FrameInput record, ControlMode mode)
    {
        int before = record.buttons;
        record.buttons = 0;
        for (var button = ButtonFunction.e_ButtonFunction_Up; button < ButtonFunction.e_ButtonFunction_Size; button++)
        {
            string key = keyTable[(int)button];
            Press(record, button, Counts(button, mode) && key != "" && Input.Held(key));
        }
        SetStick(record,
            Way(record, ButtonFunction.e_ButtonFunction_Right) - Way(record, ButtonFunction.e_ButtonFunction_Left),
            Way(record, ButtonFunction.e_ButtonFunction_Up) - Way(record, ButtonFunction.e_ButtonFunction_Down));
        record.buttons |= before;
    }

    static float Way(FrameInput record, ButtonFunction button) => record.IsDown(button) ? 1 : 0;
}
