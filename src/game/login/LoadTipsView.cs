namespace Game;

/// <summary>A message with one button, for use before panels are available.</summary>
public sealed class LoadTipsView : Component
{
    const float pause = 0.5f;

    Node window = null!;
    Text text = null!;
    Widget button = null!;
    Action? followUp;

    public static LoadTipsView? Instance { get; private set; }

    public bool IsShown => window.Active;

    protected override void OnCreate()
    {
        Instance = this;
        window = Node.Require<Node>("Tips");
        text = window.Require<Text>("Win/Text");
        button = window.Require<Widget>("Win/BtnGroup/Btn_1");
        EventTriggerListener.Get(button.Node).onClick = _ => Confirm();
        window.Active = false;
    }

    protected override void OnDestroy() => Instance = null;

    /// <summary>Shows a text above a button. `followUp` runs half a second after the button was pressed.</summary>
    public void ShowTips(string words, Action? followUp = null)
    {
        this.followUp = followUp;
        text.Value = words;
        window.Active = true;
        window.Play("in");
        button.Focused = true;
    }

    /// <summary>Shows and logs the text with this key. `parts`: values for its placeholders. Without a window, the text is only
    /// logged.</summary>
    public static void Tell(string key, Action? followUp, params ReadOnlySpan<object?> parts)
    {
        string words = string.Format(LTLocalization.GetText(key), parts);
        Log.Info(words);
        Instance?.ShowTips(words, followUp);
    }

    /// <summary>Shows a message like `Tell`. The task ends half a second after the user has pressed the button.</summary>
    public static Task TellAndWait(string key, params ReadOnlySpan<object?> parts)
    {
        TaskCompletionSource confirmed = new();
        Tell(key, confirmed.SetResult, parts);
        return confirmed.Task;
    }

    void Confirm()
    {
        window.Active = false;
        Action? next = followUp;
        followUp = null;
        if (next != null) After(pause, next);
    }
}
