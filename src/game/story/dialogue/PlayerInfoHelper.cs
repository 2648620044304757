namespace LuaFramework;

/// <summary>The card of a story character. It can be closed after two seconds.</summary>
public sealed class PlayerInfoHelper : Component
{
    const float minTime = 2, maxCounted = 5;
    const int firstOfClubs = 5000;

    Action? closeCallback;
    float shownTime;

    protected override void OnUpdate()
    {
        if (shownTime < maxCounted) shownTime += App.Delta;
        // A click anywhere counts, also on the button that stands for Enter.
        bool isPressed = Input.Pressed("key:Enter") | Input.Pressed("pad:A") | Input.Pressed("mouse:Left");
        if (isPressed && LuaHelper.GetPanelManager() is not { IsCovered: true }) Close();
    }

    /// <summary>Fills the card. Returns true if there is no picture of the character.</summary>
    public bool Init(int id, string storyFolder)
    {
        ScriptTable? row = FindRow(id, "RPNPC");
        string Word(ScriptTable? from, string key) => from?[key]?.ToString() ?? "";
        void Put(string name, string text)
        {
            if (Node.All<Text>().FirstOrDefault(label => label.Node.Name == name) is { } place)
                place.Value = LTLocalization.Say(text);
        }
        string imagePath = $"story/{storyFolder}/Img_{Word(row, "ShowName")}";
        bool has = Assets.Has<Texture>(imagePath);
        if (Node.Find<Image>("Role") is { } role) (role.Source, role.Visible) = (has ? imagePath : "", has);
        Put("Name", Word(row, "ShowName"));
        Put("Skill", Word(row, "SkillName"));
        Put("Des", Word(row, "NPCDesc1"));
        Put("Profession", Word(row, "Position"));
        int player = row?.Get<int?>("PlayerID") ?? 0;
        if (player != 0 && FindRow(player, player < firstOfClubs ? "PlayerDiy" : "PlayerBasic") is { } playerRow)
        {
            Put("Power", Word(playerRow, "BaseStat"));
            if (playerRow.Get<int[]>("Role") is [var first, ..]
                && GameContent.Instance.Tables.GetPlayerRoleByID(first) is { } place)
                Put("Position", LTLocalization.GetText(place.Role) + "  ");
        }
        Put("Country",
            Util.CallMethod("ConfigMgr", "GetValueForCS", row?.Get<int?>("NationalID") ?? 0, "NationName", "Nation")
                is [{ } nation, ..] ? nation.ToString()! : "");
        if (Node.All<Widget>().FirstOrDefault(widget => widget.Node.Name == "CanGet") is { } mark)
            mark.Visible = row?.Get<int?>("Get") == 1;
        if (Node.Motions != null) Node.Play();
        return !has;
    }

    internal static ScriptTable? FindRow(int id, string table) =>
        Util.CallMethod("ConfigMgr", "GetLineForCS", id, table) is [ScriptTable row, ..] ? row : null;

    public void SetCallback(Action? call) => closeCallback = call;

    public void Close()
    {
        if (shownTime > minTime) closeCallback?.Invoke();
    }
}
