namespace LuaFramework;

/// <summary>A dialog with a title, a message and a button that closes it. To show it, open it with `UIManager.Creat` and send
/// "MessageBox" with two texts.</summary>
public sealed class MessageBox : View
{
    Text titleText = null!, contentText = null!;
    Widget box = null!, closeButton = null!;
    /// <summary>Height of the content for which the layout has room.</summary>
    float usualHeight;

    public static bool IsOpen => UIManager.Instance?.IsShown(PanelId.MessageBox) == true;

    /// <summary>Closes the dialog, for the Back key. Returns false if it is not open.</summary>
    internal static bool TryClose()
    {
        if (!IsOpen) return false;
        UIManager.Instance!.Hide(PanelId.MessageBox);
        return true;
    }

    public override void Init(PanelGroup group)
    {
        MessageList = [NotiConst.Message_Box];
        base.Init(group);
        PanelManager.SetSorting(UIPanel!, 10);
        box = Node.Require<Widget>("n2");
        (titleText, contentText) = (box.Node.Require<Text>("n9"), box.Node.Require<Text>("n6"));
        usualHeight = contentText.Size.Y;
        closeButton = box.Node.Require<Widget>("n3");
        closeButton.Clicked = () => TryClose();
        UIManager!.Hide(PanelId.MessageBox);
    }

    public override void OnMessage(IMessage message)
    {
        (string? title, string? content) = message.Body switch
        {
            string[] { Length: > 1 } texts => (texts[0], texts[1]),
            ScriptTable texts => (texts.Get<string>(1), texts.Get<string>(2)),
            _ => (null, null),
        };
        if (message.Name != NotiConst.Message_Box || title == null || content == null) return;
        titleText.Value = title;
        contentText.Value = content;
        FitContent();
        UIManager!.Show(PanelId.MessageBox);
        closeButton.Focused = true;
    }

    /// <summary>Makes the box taller for a long text, such as release notes, and keeps it in the middle of the screen.</summary>
    void FitContent()
    {
        float before = Math.Max(contentText.Size.Y, usualHeight);
        contentText.FitHeight();
        float growth = Math.Max(contentText.Size.Y, usualHeight) - before;
        box.Size += new Vector2(0, growth);
        box.At -= new Vector2(0, growth / 2);
    }
}
