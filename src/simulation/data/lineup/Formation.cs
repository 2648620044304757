using System.Globalization;

namespace Simulation;

/// A formation as content/formations has it: eleven lines of a role and its place.
public static class Formation
{
    public static FormationEntry[] Parse(Config.Table tables, string text) =>
        [.. WordLines.Read(text).Skip(1).Select(line => Slot(tables, line.Words))];

    static FormationEntry Slot(Config.Table tables, string[] words)
    {
        var role = Enum.Parse<PlayerRole>(words[0]);
        return new FormationEntry
        {
            role = role,
            roleId = (int)role,
            roleDefine = (PlayerRoleDefine)tables.GetPlayerRoleByID((int)role)!.RoleDefine,
            position = new SVector3(SFix.Parse(words[1]), SFix.Parse(words[2]), SFix.kZero),
        };
    }
}
