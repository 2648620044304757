using System.Xml;

namespace Game;

/// <summary>A list of two choices, each with details beside it.</summary>
sealed class ChoicePage
{
    const int choiceCount = 2;

    readonly Widget panel, closeButton;
    readonly Text question;
    readonly Choice[] choices = new Choice[choiceCount];

    sealed record Choice(Widget Button, Text Title, Widget DoneMark, Widget Details);

    public ChoicePage(Widget panel)
    {
        this.panel = panel;
        question = panel.Node.Require<Text>("title");
        Node list = panel.Node.Require<Node>("list");
        closeButton = list.Require<Widget>("Btn_Close");
        for (int i = 0; i < choices.Length; i++)
        {
            Widget button = list.Require<Widget>($"Btn_{i + 1}");
            choices[i] = new(button, button.Node.Require<Text>("title"), button.Node.Require<Widget>("done"),
                list.Require<Widget>($"InfoGroup{i + 1}"));
        }
    }

    /// <summary>Sets the question and the choices. The details of a choice are up to four names, each with a technique or
    /// skill.</summary>
    public void Fill(string question, IEnumerable<(string Title, IEnumerable<XmlElement> Details)> content, Config.Table tables)
    {
        const int maxDetails = 4;
        this.question.Value = question;
        foreach (var (choice, (title, details)) in choices.Zip(content))
        {
            choice.Title.Value = title;
            foreach (Node old in choice.Details.Node.Children.ToArray()) old.Destroy();
            foreach (var (index, detail) in details.Take(maxDetails).Index())
                AddDetail(choice.Details.Node, index, detail, tables);
        }
    }

    static void AddDetail(Node parent, int index, XmlElement detail, Config.Table tables)
    {
        const float columnWidth = 150, iconSize = 28, left = iconSize + 8;
        bool isTechnique = detail.HasAttribute("TechID");
        _ = int.TryParse(detail.GetAttribute(isTechnique ? "TechID" : "SkillID"), out int id);
        string name = detail.GetAttribute("Name"), skill = id == 0 ? "" : LTLocalization.GetText(
            (isTechnique ? tables.GetPlayerTechListByID(id)?.Name : tables.GetPlayerSkillListByID(id)?.Name) ?? "");
        Node column = new($"00{index + 1}", parent);
        column.Add<Widget>().At = new(index * columnWidth, 0);
        if (id > 0)
            new Node("S_Scon", column).Add<Image>(image => (image.Source, image.At, image.Size) =
                (MatchPanelView.GetSkillIcon(tables, id, isTechnique), new(0, 16), new(iconSize)));
        Write("P_Name", name, skill == "" ? 20 : 9);
        Write("S_Name", skill, name == "" ? 20 : 30);

        void Write(string nodeName, string text, float y) =>
            new Node(nodeName, column).Add<Text>(label => (label.At, label.Size, label.FontSize, label.Align, label.Value) =
                (new(id > 0 ? left : 0, y), new(columnWidth - left - 6, 20), 16, Align.Left, text));
    }

    /// <summary>Shows the list. Bits 0 and 1 of `choiceMask` mark the choices already done; once both are, the list can be
    /// closed. `lastFinishIndex`: the choice that has just been done, or -1.</summary>
    public void Show(int choiceMask, int lastFinishIndex, Action<int> onChoice, Action? onClose = null)
    {
        panel.Visible = true;
        // The focus is on what is left to do.
        Widget? focused = null;
        for (int i = 0; i < choices.Length; i++)
        {
            int index = i;
            bool isDone = (choiceMask >> i & 1) != 0;
            choices[i].Button.Clicked = () => onChoice(index);
            SetTrainingComplete(choices[i], isDone);
            if (i == lastFinishIndex) choices[i].DoneMark.Node.Play("in");
            if (!isDone) focused ??= choices[i].Button;
        }
        (closeButton.Visible, closeButton.Clicked) = (focused == null, onClose);
        (focused ?? closeButton).Focused = true;
    }

    /// <summary>Marks a choice as done or as still to do.</summary>
    static void SetTrainingComplete(Choice choice, bool isDone)
    {
        choice.DoneMark.Visible = isDone;
        ModifyColor(choice.Details, isDone);
    }

    /// <summary>Makes the details of a choice paler once it is done.</summary>
    static void ModifyColor(Widget details, bool isDone) => details.Alpha = isDone ? 0.55f : 1;

    public void Hide() => panel.Visible = false;
}
