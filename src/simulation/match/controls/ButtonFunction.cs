namespace Simulation;

/// <summary>The logical buttons of a team's controller. In a packed input, button i is bit i.</summary>
public enum ButtonFunction
{
    e_ButtonFunction_Up,
    e_ButtonFunction_Right,
    e_ButtonFunction_Down,
    e_ButtonFunction_Left,
    /// <summary>The through ball. High passes and crosses have `e_ButtonFunction_HighPass`.</summary>
    e_ButtonFunction_LongPass,
    e_ButtonFunction_ChipPass,
    e_ButtonFunction_HighPass,
    e_ButtonFunction_ShortPass,
    e_ButtonFunction_Shot,
    e_ButtonFunction_KeeperRush,
    e_ButtonFunction_Sliding,
    e_ButtonFunction_Pressure,
    e_ButtonFunction_TeamPressure,
    e_ButtonFunction_Switch,
    e_ButtonFunction_Skill,
    e_ButtonFunction_Sprint,
    e_ButtonFunction_Dribble,
    e_ButtonFunction_Tech0,
    e_ButtonFunction_Tech1,
    e_ButtonFunction_Tech2,
    e_ButtonFunction_Tech3,
    e_ButtonFunction_Tech4,
    e_ButtonFunction_Tech5,
    /// <summary>Number of buttons; also means "no button".</summary>
    e_ButtonFunction_Size,
}

/// <summary>Inputs that skills can lock, hold down or react to.</summary>
public enum InputButton
{
    SkillBtn, DribbleSprint, Pass, Shot, Through, Clear, Sprint, Pressure, Switch, Sliding, Direction,
}

public enum SwipeDirection { None, Left, Right, Up, Down, UpLeft, UpRight, DownLeft, DownRight, Other, All }

/// <summary>Kind of a controller. Two names mislead: `Gamepad` is the touch screen, and `Joystick` is a gamepad. `Remote` stands
/// for input from a server or a recording.</summary>
public enum ControllerKind { Keyboard, Gamepad, Remote, Joystick }

/// <summary>View of the camera. It decides which direction on the pitch "up" on the stick means.</summary>
public enum ECameraMove
{
    none, classic, TV, dynamic, follow, entergame, backview, followview, closeview, goalview, Cornerview, FreeKickview,
    Penaltyview, max,
}
