namespace Simulation;

// Positions in the formation.
public sealed partial class MatchTeam
{
    /// <summary>`MatchOptions.GroundType` of five-a-side matches.</summary>
    const int kFiveASide = 4;

    [Scratch] readonly FormationEntry scratchFormationEntry = new();
    /// <summary>Outfield player in goal after the goalkeeper has left.</summary>
    MatchPlayer? keeperStandIn;
    /// <summary>Line-up slot that `keeperStandIn` has taken over.</summary>
    int keeperSlot;

    /// <summary>Returns the line-up slot for a match-wide player index.</summary>
    int GetSlot(int index) => index - teamIndex * GameDefines.kPlayerNum;

    int GetSlot(MatchPlayer player) => player == keeperStandIn ? keeperSlot : GetSlot(player.GetPlayerIndex());

    /// <summary>Returns the player's position according to the line-up alone.</summary>
    internal FormationEntry GetLineUpEntry(MatchPlayer player) => teamData.GetFormationEntry(GetSlot(player));

    /// <summary>Returns the position of the player with this index; `null`: he is not in this team.</summary>
    internal FormationEntry? GetFormationEntryFor(int index) =>
        GetPlayerByIndex(index) is { } player ? GetFormationEntryFor(player) : null;

    /// <summary>Returns the player's position after changes for small pitches and by his skills. Read it at once: the next call
    /// may reuse the object.</summary>
    internal FormationEntry GetFormationEntryFor(MatchPlayer player)
    {
        var entry = GetLineUpEntry(player);
        if (match.Options.IsSmallPitch) return PlaceOnSmallPitch(entry, GetSlot(player));
        var offset = player.Skills.GetSkillHubPoint();
        if (offset == default) return entry;
        if (entry.position.y < default(SFix)) offset = new SVector3(offset.x, -offset.y, offset.z);
        scratchFormationEntry.Clone(entry);
        scratchFormationEntry.position += offset;
        return scratchFormationEntry;
    }

    /// <summary>Returns the position of a line-up slot on a small pitch, where some slots have positions of their own.</summary>
    FormationEntry PlaceOnSmallPitch(FormationEntry entry, int slot)
    {
        SFix deep = new SFix(-15, 100), wide = new SFix(65, 100);
        (PlayerRole role, SVector3 position)? assignment = slot switch
        {
            2 => (PlayerRole.CB, new SVector3(new SFix(-98, 100), 0, 0)),
            5 => (PlayerRole.DM, new SVector3(deep, match.Options.GroundType == kFiveASide ? wide : 0, 0)),
            7 => (PlayerRole.AM, new SVector3(deep, -wide, 0)),
            8 => (PlayerRole.CF, new SVector3(SFix.kDotSix, 0, 0)),
            _ => null,
        };
        scratchFormationEntry.Clone(entry);
        if (assignment is var (role, position))
        {
            scratchFormationEntry.role = role;
            scratchFormationEntry.position = position;
        }
        return scratchFormationEntry;
    }
}
