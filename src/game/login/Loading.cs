namespace Game;

/// <summary>Three dots on the logo, shown if loading takes longer than the logo animation.</summary>
public sealed class Loading : Component
{
    /// <summary>Duration of the logo animation in seconds.</summary>
    const float logoTime = 4.5f;

    Widget canvas = null!, roller = null!;
    bool isWaiting;

    protected override void OnStart()
    {
        canvas = Node.Require<Widget>();
        roller = Node.Require<Widget>("roller");
        After(logoTime, ShowWait);
    }

    public void ShowWait()
    {
        isWaiting = true;
        roller.Node.Play("wait", -1);
    }

    /// <summary>Hides the dots while a message is open, since the game is then waiting for the user.</summary>
    protected override void OnUpdate()
    {
        roller.Visible = isWaiting && LoadTipsView.Instance is not { IsShown: true };
        if (isWaiting && MainManager.Instance is { LoadEnd: true }) canvas.Visible = isWaiting = false;
    }
}
