namespace Simulation;

/// <summary>The numbered areas of this match's pitch, and the groups of areas that skills and tactics refer to. The tables define
/// them for one pitch size, and they are scaled to the actual one. The first half of the numbers lies at x &gt;= 0, and area n
/// lies opposite area `areaCount + 1 - n`.</summary>
public sealed class PitchAreaManager
{
    /// <summary>The row of `MatchDefine` with the pitch size that the areas are defined for.</summary>
    const int kPitchSizeRow = 1;

    readonly GameDefines defines;
    /// <summary>Area n has the index n - 1. Sizes are those in the tables, bounds those on this match's pitch.</summary>
    readonly PitchArea[] areas;
    readonly Dictionary<int, PitchZoneFlags> areaGroupMasks = new();
    /// <summary>The pitch size that the areas are defined for, in metres.</summary>
    readonly int baseFieldWidth, baseFieldHeight;

    public int areaCount => areas.Length;

    public PitchAreaManager(MatchOptions options, GameDefines defines)
    {
        this.defines = defines;
        var tables = options.Tables;
        var pitch = tables.GetMatchDefineByID(kPitchSizeRow)
            ?? throw new InvalidDataException($"Table MatchDefine needs row {kPitchSizeRow} with the pitch size of all areas.");
        (baseFieldWidth, baseFieldHeight) = (pitch.FieldWidth, pitch.FieldHeight);
        areas = new PitchArea[tables.PlayfieldArea.Count];
        for (int i = 0; i < areas.Length; i++)
        {
            var row = tables.PlayfieldArea[i];
            var area = new PitchArea
            {
                id = i + 1, startX = row.StartX, startY = row.StartY, width = row.Width, height = row.Height,
            };
            area.bounds = new long[4];
            GetBounds(area, baseFieldWidth * 10000L / 2, baseFieldHeight * 10000L / 2, area.bounds);
            areas[i] = area;
        }
        RebuildForMatch((int)(options.PitchWidth / 10000), (int)(options.PitchHeight / 10000));
        foreach (var group in tables.PlayfieldAreaDefine)
            areaGroupMasks.Add(group.ID, (PitchZoneFlags)MatchXmlDefinitions.BuildZoneMask(group.Area));
    }

    void RebuildForMatch(int fieldWidth, int fieldHeight)
    {
        if (fieldWidth == baseFieldWidth && fieldHeight == baseFieldHeight) return;
        SFix scaleX = new(fieldWidth, baseFieldWidth), scaleY = new(fieldHeight, baseFieldHeight);
        foreach (var area in areas)
        {
            long[] bounds = area.bounds!;
            for (int i = 0; i < bounds.Length; i++)
                bounds[i] = (bounds[i] * SFix.kOneRaw * (i % 2 == 0 ? scaleX : scaleY).rawValue >> 16) / SFix.kOneRaw;
        }
    }

    /// <summary>Converts the bounds of an area. In the tables, coordinates start at a corner and x goes across the pitch. In the
    /// match, they start at the centre and x goes along the pitch.</summary>
    static void GetBounds(PitchArea area, long halfWidth, long halfHeight, Span<long> bounds)
    {
        bounds[0] = halfWidth - area.startY * 10000L - area.height * 10000L;
        bounds[1] = halfHeight - (area.startX + area.width) * 10000L;
        bounds[2] = halfWidth - area.startY * 10000L;
        bounds[3] = halfHeight - area.startX * 10000L;
        if (bounds[0] > bounds[2]) (bounds[0], bounds[2]) = (bounds[2], bounds[0]);
        if (bounds[1] > bounds[3]) (bounds[1], bounds[3]) = (bounds[3], bounds[1]);
    }

    /// <summary>Returns the number of the area that contains a point, or 0. Points off the pitch count as on its edge. `last`:
    /// the previous area, which usually still contains the point.</summary>
    public int GetAreaIdAt(FixVector3 point, int last = 0)
    {
        FixVector2 clampedPoint = new(ClampInside(point.x, defines.pitchHalfWL), ClampInside(point.y, defines.pitchHalfHL));
        if (last > 0 && Contains(areas[last - 1], clampedPoint)) return last;
        int half = areas.Length / 2;
        int first = point.x < 0 ? half : 0, end = point.x < 0 ? areas.Length : half;
        for (int i = first; i < end; i++)
            if (Contains(areas[i], clampedPoint)) return i + 1;
        MatchDebugLog.Log("{0} 找不到区域ID", point); // no such area
        return 0;
    }

    static bool Contains(PitchArea area, FixVector2 point)
    {
        long[] bounds = area.bounds!;
        return bounds[0] <= point.x && point.x < bounds[2] && bounds[1] <= point.y && point.y < bounds[3];
    }

    /// <summary>Returns an area for debug views. They must not modify it.</summary>
    public PitchArea GetArea(int areaId) => areas[areaId - 1];

    static long ClampInside(long value, long half) => value <= -half ? 10 - half : value >= half ? half - 10 : value;

    /// <summary>Whether an area belongs to a group, as seen from one of the goals. `side`: the sign of this goal's x.</summary>
    public bool IsAreaInGroup(int areaId, int side, int group)
    {
        if (side == 1) areaId = areas.Length - areaId + 1;
        if (group == (int)PitchAreaGroup.AttackedHalf) return areaId <= areas.Length / 2;
        if (group == (int)PitchAreaGroup.OwnHalf) return areaId > areas.Length / 2;
        if (areaGroupMasks.TryGetValue(group, out var mask)) return MatchXmlDefinitions.IsZoneInMask((long)mask, areaId);
        MatchDebugLog.Log("AreaDefine 不包含区域ID {0}", group); // no such area
        return false;
    }

    /// <summary>Whether a player is in a group of areas, as seen from his own goal.</summary>
    public bool GetPlayerAreaValue(MatchPlayer? player, int group) =>
        player != null && IsAreaInGroup(player.PitchAreaId, player.GetTeam().GetDefendedSide(), group);

    /// <summary>Calculates the rectangle that adjacent areas cover together: minimum x and y, then maximum x and y.</summary>
    public void GetMergedAreaBounds(ReadOnlySpan<int> areaIds, Span<long> destination)
    {
        Span<int> sorted = stackalloc int[areaIds.Length];
        areaIds.CopyTo(sorted);
        sorted.Sort();

        var merged = new PitchArea();
        bool crossesMiddle = false;
        foreach (int id in sorted)
        {
            var area = areas[id - 1];
            bool startsLeft = SFix.FromInt(area.startX) < defines.pitchHalfH;
            crossesMiddle |= startsLeft && SFix.FromInt(area.startX + area.width) > defines.pitchHalfH;
            if (!crossesMiddle && !startsLeft) continue;

            if (merged.width == 0 && merged.height == 0) merged.CopyFrom(area);
            else if (area.startX == merged.startX) merged.height += area.height;
            else if (area.startY == merged.startY) merged.width += area.width;
            else if (area.startX + area.width > merged.startX + merged.width
                || area.startY + area.height > merged.startY + merged.height)
                MatchDebugLog.Log("PitchAreaMgr PatchArea Error!!!");
        }
        GetBounds(merged, defines.pitchHalfWL, defines.pitchHalfHL, destination);
    }
}
