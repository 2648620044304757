namespace Game;

/// <summary>Three dots on the logo, shown if loading takes longer than the logo animation.</summary>
public sealed class Loading : Component
{
    /// <summary>Seconds until both logos are visible.</summary>
    const float logos = 4.5f;

    Widget canvas = null!, roller = null!;
    bool waits;

    protected override void OnStart()
    {
        canvas = Node.Need<Widget>();
        roller = Node.Need<Widget>("roller");
        After(logos, ShowWait);
    }

    public void ShowWait()
    {
        waits = true;
        roller.Node.Play("wait", -1);
    }

    /// <summary>Hidden while a message is open, since the game is then waiting for the user.</summary>
    protected override void OnUpdate()
    {
        roller.Visible = waits && LoadTipsView.Instance is not { IsShown: true };
        if (waits && MainManager.Instance is { LoadEnd: true }) canvas.Visible = waits = false;
    }
}
