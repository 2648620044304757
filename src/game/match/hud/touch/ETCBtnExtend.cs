namespace Game;

/// <summary>Enlarges the touch area of a button or joystick: a touch here counts as one on the button.</summary>
public sealed class ETCBtnExtend : Component
{
    protected override void OnCreate()
    {
        // Only nodes with a listener receive touches, which then bubble up to the button.
        for (Node? at = Node; at != null; at = at.Parent)
            if (at.Find<TouchButton>() != null || at.Find<ETCJoystick>() != null)
            {
                Node.Touched += _ => { };
                return;
            }
    }
}
