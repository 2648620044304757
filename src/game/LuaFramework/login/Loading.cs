namespace Game;

/// <summary>On the logo: three dots say that the game is still at work when it takes longer than anybody wants to look at a
/// name.</summary>
public sealed class Loading : Component
{
    /// <summary>Both logos stand by then; in seconds.</summary>
    const float logos = 4.5f;

    Widget canvas = null!, roller = null!;

    protected override void OnStart()
    {
        canvas = Node.Need<Widget>();
        roller = Node.Need<Widget>("roller");
        After(logos, ShowWait);
    }

    public void ShowWait()
    {
        if (MainManager.Instance is { LoadEnd: true }) return;
        roller.Visible = true;
        roller.Node.Play("wait", -1);
    }

    protected override void OnUpdate()
    {
        if (roller.Visible && MainManager.Instance is { LoadEnd: true }) canvas.Visible = roller.Visible = false;
    }
}
