namespace LuaFramework;

/// <summary>A card with several choices. The script is told which one was made.</summary>
public sealed class ChoiceCardHelper : Component
{
    public Widget? title;
    public DialogueHelper? dialogueHelper;
    /// <summary>For each choice: the line at which the conversation continues, and the character shown.</summary>
    public int[] storyID = [], playerID = [];
    /// <summary>Line from which the conversation can be repeated; 0: it cannot.</summary>
    public int again;

    /// <summary>Seconds during which input is ignored, so that the key press that opened the card chooses nothing.</summary>
    const double inputDelay = 0.3;

    Widget[] choices = [];
    Widget? highlighted;
    double openedAt;

    protected override void OnCreate()
    {
        openedAt = App.Now;
        choices = [.. (Node.Find("choices")?.Children ?? []).Select(child => child.Find<Widget>()).OfType<Widget>()];
        for (int i = 0; i < choices.Length && i < playerID.Length; i++)
        {
            int choice = i;
            choices[i].Clicked = () => Select(choice);
            if (PlayerInfoHelper.FindRow(playerID[i], "RPNPC") is not { } person) continue;
            choices[i].Title = LTLocalization.Say(Name(i));
            if (choices[i].Node.Find<Text>("about") is { } about)
                about.Value = LTLocalization.Say(person["NPCDesc1"]?.ToString() ?? "");
        }
        if (choices is [var first, ..]) first.Focused = true;
        if (title != null && again > 0) title.Clicked = Repeat;
    }

    /// <summary>Repeats the conversation, which then leads to this choice again.</summary>
    void Repeat()
    {
        if (App.Now - openedAt < inputDelay || dialogueHelper.Alive() is not { } stage) return;
        LightAll();
        Node.Destroy();
        stage.SayAgain(again);
    }

    void LightAll()
    {
        for (int i = 0; i < choices.Length && i < playerID.Length; i++) dialogueHelper.Alive()?.SwitchLight(Name(i), true);
    }

    string Name(int choice) => PlayerInfoHelper.FindRow(playerID[choice], "RPNPC")?["ShowName"]?.ToString() ?? "";

    protected override void OnUpdate()
    {
        if (Focus.Now == highlighted || !choices.Contains(Focus.Now)) return;
        highlighted = Focus.Now;
        for (int i = 0; i < choices.Length && i < playerID.Length; i++)
            dialogueHelper.Alive()?.SwitchLight(Name(i), choices[i] == highlighted);
    }

    public void Select(int choice)
    {
        if (choice < 0 || choice >= storyID.Length || choice >= playerID.Length || App.Now - openedAt < inputDelay) return;
        LightAll();
        dialogueHelper.Alive()?.CallFunction("UpdateStoryByID", storyID[choice], playerID[choice]);
        Node.Destroy();
    }

    public void Return() => title.Alive()?.Click();
}
