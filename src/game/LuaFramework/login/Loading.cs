namespace Game;

/// <summary>On the logo: three dots say that the game is still at work when it takes longer than anybody wants to look at a
/// name.</summary>
public sealed class Loading : Component
{
    /// <summary>Both logos stand by then; in seconds.</summary>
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

    /// <summary>While he reads something, the game waits for him.</summary>
    protected override void OnUpdate()
    {
        roller.Visible = waits && LoadTipsView.Instance is not { IsShown: true };
        if (waits && MainManager.Instance is { LoadEnd: true }) canvas.Visible = waits = false;
    }
}
