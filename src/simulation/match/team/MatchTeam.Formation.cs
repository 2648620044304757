namespace Simulation;

// Who plays where.
public sealed partial class MatchTeam
{
    /// <summary>Ground of the matches with five on each side.</summary>
    const int kFiveASide = 4;

    [Scratch] readonly FormationEntry scratchFormationEntry = new();
    /// <summary>Keeps goal because the keeper has left.</summary>
    MatchPlayer? keeperStandIn;
    /// <summary>The place in the formation that he fills.</summary>
    int keeperSlot;

    /// <summary>The place in the line-up that belongs to a match-wide index.</summary>
    int GetSlot(int index) => index - teamIndex * GameDefines.kPlayerNum;

    int GetSlot(MatchPlayer player) => player == keeperStandIn ? keeperSlot : GetSlot(player.GetPlayerIndex());

    /// <summary>What the line-up says about his place.</summary>
    public FormationEntry GetLineUpEntry(MatchPlayer player) => teamData.GetFormationEntry(GetSlot(player));

    /// <summary>None for an index that no player of this side has.</summary>
    public FormationEntry? GetFormationEntryFor(int index) =>
        GetPlayerByIndex(index) is { } player ? GetFormationEntryFor(player) : null;

    /// <summary>His place as the pitch and his skills have it. Read it at once: the next call may use the same object.</summary>
    public FormationEntry GetFormationEntryFor(MatchPlayer player)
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

    /// <summary>The few players have places of their own here.</summary>
    FormationEntry PlaceOnSmallPitch(FormationEntry entry, int slot)
    {
        SFix deep = new SFix(-15, 100), wide = new SFix(65, 100);
        (PlayerRole role, SVector3 position)? place = slot switch
        {
            2 => (PlayerRole.CB, new SVector3(new SFix(-98, 100), 0, 0)),
            5 => (PlayerRole.DM, new SVector3(deep, match.Options.GroundType == kFiveASide ? wide : 0, 0)),
            7 => (PlayerRole.AM, new SVector3(deep, -wide, 0)),
            8 => (PlayerRole.CF, new SVector3(SFix.kDotSix, 0, 0)),
            _ => null,
        };
        scratchFormationEntry.Clone(entry);
        if (place is var (role, position))
        {
            scratchFormationEntry.role = role;
            scratchFormationEntry.position = position;
        }
        return scratchFormationEntry;
    }
}
