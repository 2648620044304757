namespace Engine;

/// <summary>A switch between named pages. Settings that a layout makes for a page apply while that page is active.</summary>
public sealed class Pages
{
    sealed record Rule(string[] Names, PropertyAccessor Member, object? Value);

    readonly string[] names;
    readonly List<Rule> rules = [];
    readonly List<(PropertyAccessor Member, object? Value)> defaults = [];
    int index;

    internal Pages(string title, string[] names) => (Title, this.names) = (title, names);

    public string Title { get; }
    public IReadOnlyList<string> Names => names;
    public Action? Changed { get; set; }

    /// <summary>Index of the active page. Its settings apply at once, even if the page changes several times within a
    /// tick.</summary>
    public int Index
    {
        get => index;
        set
        {
            if (index == value) return;
            index = value;
            Apply();
            Changed?.Invoke();
        }
    }

    public string Name
    {
        get => (uint)index < (uint)names.Length ? names[index] : "";
        set
        {
            int found = Array.IndexOf(names, value);
            if (found >= 0) Index = found;
            else Log.WarnOnce($"The pages {Title} have no \"{value}\".");
        }
    }

    internal void AddRule(string[] pages, PropertyAccessor member, string text, Node at)
    {
        try { rules.Add(new(pages, member, member.Parse(text, at))); }
        catch (Exception fault) when (fault is FormatException or OverflowException or ArgumentException)
        {
            Log.WarnOnce($"{at.Path}: \"{text}\" is not a valid value for \"{member.Name}\".");
            return;
        }
        if (!defaults.Exists(setting => setting.Member.Same(member))) defaults.Add((member, member.Read()));
        Apply();
    }

    void Apply()
    {
        foreach (var (member, value) in defaults)
        {
            object? current = value;
            foreach (Rule rule in rules)
                if (rule.Member.Same(member) && Array.IndexOf(rule.Names, Name) >= 0) current = rule.Value;
            member.Set(current);
        }
    }
}
