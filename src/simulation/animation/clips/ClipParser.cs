using System.Globalization;
using System.Xml;

namespace Simulation;

public sealed partial class AnimClip
{
    const string propertyRootName = "prop";
    /// <summary>Longest possible clip in frames (100 seconds): a typo in a frame number must not fill up the memory.</summary>
    const int maxFrame = 9999;
    /// <summary>Limit for positions (in metres) and rotation components, to catch numbers that lack a decimal point.</summary>
    const int maxValue = 100;

    /// <summary>Fills an empty clip from its file: tracks, extensions, foot IK ranges and properties, in this order. Throws a
    /// `FormatException` for anything that would fail later in a match. Minor problems are added to `warnings`.</summary>
    public void ParseFromTextAsset(string clipName, string text, List<string>? warnings = null)
    {
        if (string.IsNullOrEmpty(clipName)) throw new FormatException("Empty Animation Name");
        Rename(clipName);
        string[] lines = text.Split('\n');
        int next = 0;
        foreach (string line in CollectSectionLines(ClipSection.Animation, lines, ref next)) ParseKeyframeLine(line);
        BuildKeyFrameLists();
        if (tracks.Count < 2) throw new FormatException("The clip needs a track for the root and one for the body.");
        if (!tracks[0].IsRoot || tracks[0].keyFrames.Length < 2)
            throw new FormatException("The first track must be \"player\" and have at least two keys.");

        foreach (string line in CollectSectionLines(ClipSection.Extension, lines, ref next)) ParseExtensionLine(line, warnings);
        foreach (string line in CollectSectionLines(ClipSection.IKClip, lines, ref next)) ParseIkClipLine(line);
        ParseProperties(string.Concat(CollectSectionLines(ClipSection.XML, lines, ref next)), warnings);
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

    /// <summary>A track name, then for each key the frame and its values: x, y, z for the track "player", the four components of
    /// the rotation for all others.</summary>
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
            if (valueCount == 3)
                AddKey(track, frame, FixQuaternion.identity, FixVector3.FromSFix(values[0], values[1], values[2]));
            else AddKey(track, frame, FixQuaternion.FromSFix(values[0], values[1], values[2], values[3]).Normalized(), default);
        }
    }

    static ReadOnlySpan<char> NextField(ref ReadOnlySpan<char> fields)
    {
        int comma = fields.IndexOf(',');
        ReadOnlySpan<char> field = comma < 0 ? fields : fields[..comma];
        fields = comma < 0 ? default : fields[(comma + 1)..];
        return field;
    }

    void ParseExtensionLine(string line, List<string>? warnings)
    {
        string[] fields = line.Split(',');
        if (fields.Length < 2 || !extensions.TryGetValue(fields[1], out AnimClipExtension? extension)) return;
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
            ikClips.Add(new AnimIkClipEntry(fields[group] == "left" ? AnimIkFoot.Left : AnimIkFoot.Right,
                ParseInt("ikclip", fields[group + 1]), ParseInt("ikclip", fields[group + 2])));
    }

    void ParseProperties(string xmlText, List<string>? warnings)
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
        NormalizeStartFacing();
    }

    bool SetProperty(string property, string value)
    {
        switch (property)
        {
            case "type": SetActionTypeFromText(value); break;
            // The element counts, whatever its value.
            case "leftfoot": Foot = FootSide.Left; break;
            case "baseanim": Info.baseAnim = ParseBool(property, value); break;
            case "steps": Info.steps = ParseInt(property, value); break;
            case "lastditch": Info.lastDitch = ParseBool(property, value); break;
            case "forcedfoot": Info.forcedFoot = value; break;
            case "touchfoot": Info.touchFoot = value; break;
            case "specialvar1": Info.specialVar1 = ParseInt(property, value); break;
            case "specialvar2": Info.specialVar2 = ParseInt(property, value); break;
            case "outgoing_retain_state": Info.outgoingRetainState = value; break;
            case "outgoing_special_state": Info.outgoingSpecialState = value; break;
            case "incoming_retain_state": Info.incomingRetainState = value; break;
            case "incoming_special_state": Info.incomingSpecialState = value; break;
            case "bumpdirection": Info.bumpDirection = ParseDirection(value); break;
            case "balldirection": Info.ballDirection = ParseDirection(value); break;
            case "incomingballdirection": Info.incomingBallDirection = ParseDirection(value); break;
            case "triptype": Info.tripType = ParseInt(property, value); break;
            case "priority": Info.priority = ParseInt(property, value); break;
            case "idlelevel": Info.idleLevel = ParseInt(property, value); break;
            case "touch_maxpowerfactor": Info.touchMaxPowerFactor = SFix.Parse(value); break;
            case "touch_difficultyfactor": Info.touchDifficultyFactor = SFix.Parse(value); break;
            case "incomingballdirection_maxdeviation": Info.incomingBallDirectionMaxDeviation = SFix.Parse(value); break;
            case "outgoingballdirection_maxdeviation": Info.outgoingBallDirectionMaxDeviation = SFix.Parse(value); break;
            case "skill": Info.skill = ParseInt(property, value); break;
            case "failedsave": Info.failedSave = ParseInt(property, value); break;
            case "first_entry": Info.firstEntry = ParseInt(property, value); break;
            default: return false;
        }
        return true;
    }

    /// <summary>Ignores unknown types.</summary>
    void SetActionTypeFromText(string text)
    {
        if (text == "catch") actionType = AnimActionType.catchs;
        else if (text is not ("empty" or "catchs") && Array.IndexOf(Enum.GetNames<AnimActionType>(), text) is > 0 and int type)
            actionType = (AnimActionType)type;
    }

    /// <summary>Rotates clips that start from a standstill so that they start facing straight ahead, whichever way they were
    /// authored.</summary>
    void NormalizeStartFacing()
    {
        if (GetStartSpeedRaw() > 0) return;
        SFix turn = -GetStartFacing();

        tracks[0].ChangePositions(position => position.RotateXY(turn));
        FixQuaternion bodyTurn = FixQuaternion.SetAngleAxis(turn, SVector3.SV001) * FixQuaternion.identity;
        tracks[1].ChangeRotations(rotation => bodyTurn * rotation);
        foreach (AnimClipExtension extension in extensions.Values) extension.Rotate(turn);
        Info.ballDirection = Info.ballDirection.RotateXY(turn);
        Info.incomingBallDirection = Info.incomingBallDirection.RotateXY(turn);
        Info.bumpDirection = Info.bumpDirection.RotateXY(turn);
        InvalidateCachedValues();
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
