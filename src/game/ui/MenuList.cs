namespace Game;

/// Buttons in a row or column, for keys, pad and mouse. One is always chosen.
public sealed class MenuList : Component
{
    static readonly Color chosenBack = new(0.957f, 0.965f, 0.976f, 1), chosenText = new(0.043f, 0.067f, 0.11f, 1),
        back = new(0.957f, 0.965f, 0.976f, 0), text = new(0.87f, 0.9f, 0.93f, 1);
    const float speed = 14;

    readonly List<(Image Back, Text Label, Action Call)> buttons = [];
    int place;

    public void Add(string name, Action call)
    {
        Image button = Node.Need<Image>(name);
        int own = buttons.Count;
        button.Clicked = call;
        button.Node.Touched += pointer =>
        {
            if (pointer.Step is PointerStep.Enter or PointerStep.Down) place = own;
        };
        buttons.Add((button, button.Node.Need<Text>("title"), call));
        Colour(1);
    }

    protected override void OnEnable()
    {
        place = 0;
        Colour(1);
    }

    protected override void OnUpdate()
    {
        int step = Step("key:Down", "key:Right", "pad:Down", "pad:Right") - Step("key:Up", "key:Left", "pad:Up", "pad:Left");
        place = (place + step + buttons.Count) % buttons.Count;
        Colour(speed * App.Delta);
        if (Step("key:Enter", "key:KpEnter", "key:Space", "pad:A") > 0) buttons[place].Call();
    }

    static int Step(params ReadOnlySpan<string> names)
    {
        bool pressed = false;
        // All are asked: only what is asked for is known in the next tick.
        foreach (string name in names) pressed |= Input.Pressed(name);
        return pressed ? 1 : 0;
    }

    void Colour(float part)
    {
        for (int i = 0; i < buttons.Count; i++)
        {
            buttons[i].Back.Color = Maths.Lerp(buttons[i].Back.Color, i == place ? chosenBack : back, part);
            buttons[i].Label.Color = Maths.Lerp(buttons[i].Label.Color, i == place ? chosenText : text, part);
        }
    }
}
