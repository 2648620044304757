namespace Simulation;

/// <summary>Parses the files in content/formations: a header, then eleven lines with a role and its position.</summary>
public static class Formation
{
    public static FormationEntry[] Parse(Config.Table tables, string text) =>
        [.. WordLines.Read(text).Skip(1).Select(line => Slot(tables, line.Number, line.Words))];

    public static PlayerRole Role(string name) =>
        Enum.TryParse(name, out PlayerRole role) && role is > PlayerRole.None and < PlayerRole.Count
            ? role
            : throw new FormatException(
                $"Unknown role {name}. Roles are {string.Join(", ", Enum.GetNames<PlayerRole>()[1..^1])}.");

    static FormationEntry Slot(Config.Table tables, int line, string[] words)
    {
        if (words.Length != 3 || !SFix.TryParse(words[1], out SFix x) || !SFix.TryParse(words[2], out SFix y))
            throw new FormatException($"Line {line} must have a role and its position, x and y.");
        PlayerRole role = Role(words[0]);
        return new FormationEntry
        {
            role = role,
            roleId = (int)role,
            roleDefine = (PlayerRoleDefine)tables.GetPlayerRoleByID((int)role)!.RoleDefine,
            position = new SVector3(x, y, SFix.kZero),
        };
    }
}
