using System.Globalization;
using System.Xml;

namespace Simulation;

/// <summary>Fills an empty clip from its file: tracks, extensions, foot IK ranges and properties, in this order.</summary>
sealed class ClipParser(AnimClip clip, List<string>? warnings)
{
    const string propertyRootName = "prop";
    /// <summary>Longest possible clip in frames (100 seconds): a typo in a frame number must not fill up the memory.</summary>
    const int maxFrame = 9999;
    /// <summary>Limit for positions (in metres) and rotation components, to catch numbers that lack a decimal point.</summary>
    const int maxValue = 100;

    public void Parse(string clipName, string text)
    {
        if (string.IsNullOrEmpty(clipName)) throw new FormatException("Empty Animation Name");
        clip.Rename(clipName);
        string[] lines = text.Split('\n');
        int next = 0;
        foreach (string line in CollectSectionLines(ClipSection.Animation, lines, ref next)) ParseKeyframeLine(line);
        clip.BuildKeyFrameLists();
        List<AnimClipTrack> tracks = clip.GetTracks();
        if (tracks.Count < 2) throw new FormatException("The clip needs a track for the root and one for the body.");
        if (!tracks[0].IsRoot || tracks[0].keyFrames.Length < 2)
            throw new FormatException("The first track must be \"player\" and have at least two keys.");

        foreach (string line in CollectSectionLines(ClipSection.Extension, lines, ref next)) ParseExtensionLine(line);
        foreach (string line in CollectSectionLines(ClipSection.IKClip, lines, ref next)) ParseIkClipLine(line);
        ParseProperties(string.Concat(CollectSectionLines(ClipSection.XML, lines, ref next)));
    }

    static List<string> CollectSectionLines(ClipSection section, string[] lines, ref int next)
    {
        var collected = new List<string>();
        for (; next < lines.Length && Belongs(section, lines[next]); next++) collected.Add(lines[next].TrimEnd('\r', '\n'));
        return collected;

        static bool Belongs(ClipSection section, string line) => section switch
        {
            ClipSection.Animation => !(line.Length >= 10 && IsExtension(line) || line.StartsWith('<') || IsIkClip(line)),
            ClipSection.Extension => IsExtension(line),
            ClipSection.IKClip => IsIkClip(line),
            _ => true,
        };
        static bool IsExtension(string line) => line.StartsWith("extension", StringComparison.Ordinal);
        static bool IsIkClip(string line) => line.StartsWith("ikclip", StringComparison.Ordinal);
    }

    /// <summary>Parses a line with a track name, followed by the frame and the values of each key: x, y, z for the track
    /// "player", the four components of the rotation for all others.</summary>
    void ParseKeyframeLine(string line)
    {
        ReadOnlySpan<char> fields = line;
        string track = NextField(ref fields).ToString();
        int valueCount = track == AnimClipTrack.rootName ? 3 : 4;
        Span<SFix> values = stackalloc SFix[valueCount];
        while (!fields.IsEmpty)
        {
            ReadOnlySpan<char> text = NextField(ref fields);
            if (!TryParseInt(text, out int frame)) throw new FormatException($"wrong key frame number: {text}");
            if (frame is < 0 or > maxFrame) throw new FormatException($"Track \"{track}\": invalid key at frame {frame}.");
            for (int i = 0; i < valueCount; i++)
            {
                text = NextField(ref fields);
                if (!SFix.TryParse(text, out values[i]))
                    throw new FormatException($"Track \"{track}\", frame {frame}: \"{text}\" is not a number.");
                if (SFix.Abs(values[i]) > maxValue)
                    throw new FormatException($"Track \"{track}\", frame {frame}: {text} is too large.");
            }
            FixVector3 position = valueCount == 3 ? FixVector3.FromMetres(values[0], values[1], values[2]) : default;
            FixQuaternion rotation = valueCount == 4
                ? FixQuaternion.FromSFix(values[0], values[1], values[2], values[3]).Normalized()
                : FixQuaternion.identity;
            clip.AddKey(track, frame, rotation, position);
        }
    }

    static ReadOnlySpan<char> NextField(ref ReadOnlySpan<char> fields)
    {
        int comma = fields.IndexOf(',');
        ReadOnlySpan<char> field = comma < 0 ? fields : fields[..comma];
        fields = comma < 0 ? default : fields[(comma + 1)..];
        return field;
    }

    void ParseExtensionLine(string line)
    {
        string[] fields = line.Split(',');
        if (fields.Length < 2 || clip.FindExtension(fields[1]) is not { } extension) return;
        for (int i = 2; i < fields.Length; i++)
        {
            if (i % 4 == 2 && !TryParseInt(fields[i], out _)) warnings?.Add("wrong animation extension key: " + fields[i]);
            if (i % 4 != 2 && !SFix.TryParse(fields[i], out _)) warnings?.Add("wrong animation extension position: " + fields[i]);
        }
        extension.ParseLine(fields);
    }

    void ParseIkClipLine(string line)
    {
        string[] fields = line.Split(',');
        for (int group = 1; group + 2 < fields.Length; group += 3)
            clip.AddIkClip(new AnimIkClipEntry(fields[group] == "left" ? AnimIkFoot.Left : AnimIkFoot.Right,
                ParseInt("ikclip", fields[group + 1]), ParseInt("ikclip", fields[group + 2])));
    }

    void ParseProperties(string xmlText)
    {
        var document = new XmlDocument { XmlResolver = null };
        try
        {
            var settings = new XmlReaderSettings { DtdProcessing = DtdProcessing.Prohibit, XmlResolver = null };
            using var reader = XmlReader.Create(new StringReader(xmlText), settings);
            document.Load(reader);
        }
        catch (XmlException error)
        {
            throw new FormatException("The properties are not valid XML: " + error.Message, error);
        }
        if (document.DocumentElement?.Name != propertyRootName)
            throw new FormatException($"The properties must be inside an element \"{propertyRootName}\".");

        foreach (XmlNode node in document.DocumentElement.ChildNodes)
            if (!SetProperty(node.Name, node.InnerText.Trim())) warnings?.Add("unknown variable:" + node.Name);
        clip.NormalizeStartFacing();
    }

    bool SetProperty(string property, string value)
    {
        AnimClipInfo info = clip.Info;
        switch (property)
        {
            case "type": SetActionTypeFromText(value); break;
            // The clip starts on the left foot if this property exists, whatever its value.
            case "leftfoot": clip.Foot = FootSide.Left; break;
            case "baseanim": info.baseAnim = ParseBool(property, value); break;
            case "steps": info.steps = ParseInt(property, value); break;
            case "lastditch": info.lastDitch = ParseBool(property, value); break;
            case "forcedfoot": info.forcedFoot = value; break;
            case "touchfoot": info.touchFoot = value; break;
            case "specialvar1": info.specialVar1 = ParseInt(property, value); break;
            case "specialvar2": info.specialVar2 = ParseInt(property, value); break;
            case "outgoing_retain_state": info.outgoingRetainState = value; break;
            case "outgoing_special_state": info.outgoingSpecialState = value; break;
            case "incoming_retain_state": info.incomingRetainState = value; break;
            case "incoming_special_state": info.incomingSpecialState = value; break;
            case "bumpdirection": info.bumpDirection = ParseDirection(value); break;
            case "balldirection": info.ballDirection = ParseDirection(value); break;
            case "incomingballdirection": info.incomingBallDirection = ParseDirection(value); break;
            case "triptype": info.tripType = ParseInt(property, value); break;
            case "priority": info.priority = ParseInt(property, value); break;
            case "idlelevel": info.idleLevel = ParseInt(property, value); break;
            case "touch_maxpowerfactor": info.touchMaxPowerFactor = SFix.Parse(value); break;
            case "touch_difficultyfactor": info.touchDifficultyFactor = SFix.Parse(value); break;
            case "incomingballdirection_maxdeviation": info.incomingBallDirectionMaxDeviation = SFix.Parse(value); break;
            case "outgoingballdirection_maxdeviation": info.outgoingBallDirectionMaxDeviation = SFix.Parse(value); break;
            case "skill": info.skill = ParseInt(property, value); break;
            case "failedsave": info.failedSave = ParseInt(property, value); break;
            case "first_entry": info.firstEntry = ParseInt(property, value); break;
            default: return false;
        }
        return true;
    }

    /// <summary>Sets the action type by its name. Ignores unknown names.</summary>
    void SetActionTypeFromText(string text)
    {
        if (text == "catch") clip.SetActionType(AnimActionType.catchs);
        else if (text is not ("empty" or "catchs") && Array.IndexOf(Enum.GetNames<AnimActionType>(), text) is > 0 and int type)
            clip.SetActionType((AnimActionType)type);
    }

    static bool TryParseInt(ReadOnlySpan<char> text, out int value) =>
        int.TryParse(text, NumberStyles.AllowLeadingSign, CultureInfo.InvariantCulture, out value);

    static int ParseInt(string property, string text) =>
        TryParseInt(text, out int value) ? value : throw new FormatException($"{property}: \"{text}\" is not a whole number.");

    static bool ParseBool(string property, string text) =>
        bool.TryParse(text, out bool value)
            ? value
            : throw new FormatException($"{property}: \"{text}\" is neither true nor false.");

    static FixVector3 ParseDirection(string text) =>
        FixVector3.FromSVector3(StringParseUtil.VectorFromString(text).GetNormalized(default));
}
