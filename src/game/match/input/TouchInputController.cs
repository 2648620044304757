using Simulation;

namespace Game;

/// <summary>Reads the on-screen stick and buttons, which set named inputs while they are touched.</summary>
public sealed class TouchInputController : LocalController
{
    public override ControllerKind Kind => ControllerKind.Gamepad;

    public override void Sample(FrameInput record, ControlMode mode)
    {
        float x = Input.Axis("Horizontal"), y = Input.Axis("Vertical");
        Press(record, ButtonFunction.e_ButtonFunction_Right, x > 0);
        Press(record, ButtonFunction.e_ButtonFunction_Left, x < 0);
        Press(record, ButtonFunction.e_ButtonFunction_Up, y > 0);
        Press(record, ButtonFunction.e_ButtonFunction_Down, y < 0);
        SetStick(record, x, y);
        if (Attacks(mode))
        {
            Press(record, ButtonFunction.e_ButtonFunction_LongPass, Input.Held("Through2"));
            Press(record, ButtonFunction.e_ButtonFunction_ShortPass, Input.Held("Pass2"));
            Press(record, ButtonFunction.e_ButtonFunction_HighPass, Input.Held("High2"));
            Press(record, ButtonFunction.e_ButtonFunction_Shot, Input.Held("Shot2"));
        }
        else
        {
            Press(record, ButtonFunction.e_ButtonFunction_Sliding, Input.Held("Sliding"));
            Press(record, ButtonFunction.e_ButtonFunction_Pressure, Input.Held("Pressure"));
            Press(record, ButtonFunction.e_ButtonFunction_Switch, Input.Held("Switch3"));
        }
        Press(record, ButtonFunction.e_ButtonFunction_Sprint, Input.Held("Sprint"));
        Press(record, ButtonFunction.e_ButtonFunction_Skill, Input.Held("Skill"));
    }
}
