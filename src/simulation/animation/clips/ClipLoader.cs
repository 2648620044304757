namespace Simulation;

/// <summary>Makes the clips of the library: reads and mirrors clip files, generates more clips from templates, and calculates all
/// derived data, so that matches only have to read it. Adds faulty files to `problems`.</summary>
sealed class ClipLoader(Rig rig, List<ClipProblem> problems)
{
    const string templateMark = "templates";
    /// <summary>Part of the name of the only idle clip that is symmetric and needs no mirror image.</summary>
    const string unmirroredMark = "000_idlelevel1";

    /// <summary>Returns generated clips first, each after its mirror image, then the clips from files, each before its mirror
    /// image.</summary>
    public List<AnimClip> Load(IEnumerable<(string Name, string Text)> files)
    {
        (string Name, string Text)[] sources = files.ToArray();
        var read = new AnimClip?[sources.Length];
        var mirrored = new AnimClip?[sources.Length];
        var notes = new List<ClipProblem>?[sources.Length];
        Parallel.For(0, sources.Length, i => read[i] = Read(sources[i], out notes[i]));

        var names = new HashSet<string>();
        for (int i = 0; i < sources.Length; i++)
        {
            if (notes[i] != null) problems.AddRange(notes[i]!);
            if (read[i] == null || names.Add(sources[i].Name)) continue;
            problems.Add(new(sources[i].Name, "Another clip has the same name.", true));
            read[i] = null;
        }

        List<AnimClip> templates = SelectTemplates(read);
        List<AnimClip> result = AddGeneratedClips(TemplateClips.GenerateTemplateClips(templates));
        Parallel.For(0, read.Length, i =>
        {
            if (read[i] is not { } clip || IsTemplate(clip)) return;
            if (!clip.GetName().Contains(unmirroredMark)) Prepare(mirrored[i] = MirrorOf(clip));
            Prepare(clip);
        });

        for (int i = 0; i < read.Length; i++)
        {
            if (read[i] is not { } clip || IsTemplate(clip)) continue;
            result.Add(clip);
            if (mirrored[i] != null) result.Add(mirrored[i]!);
        }
        return result;
    }

    /// <summary>Mirrors and prepares the generated clips. Returns each after its mirror image.</summary>
    List<AnimClip> AddGeneratedClips(AnimClip[] generated)
    {
        var result = new AnimClip[2 * generated.Length];
        Parallel.For(0, generated.Length, i =>
        {
            AnimClip clip = generated[i], mirror = MirrorOf(clip);
            AddBallExtension(mirror);
            AddBallExtension(clip);
            Prepare(result[2 * i] = mirror);
            Prepare(result[2 * i + 1] = clip);
        });
        return [.. result];
    }

    static bool IsTemplate(AnimClip clip) => clip.GetName().Contains(templateMark);

    AnimClip? Read((string Name, string Text) source, out List<ClipProblem>? notes)
    {
        notes = null;
        var warnings = new List<string>();
        var clip = new AnimClip();
        if (!source.Name.Contains(templateMark)) AddBallExtension(clip);
        string? fault = null;
        try
        {
            clip.ParseFromTextAsset(source.Name, source.Text, warnings);
            fault = FindFault(clip);
        }
        catch (FormatException error)
        {
            fault = error.Message;
        }
        if (fault == null && warnings.Count == 0) return clip;
        notes = warnings.ConvertAll(remark => new ClipProblem(source.Name, remark, false));
        if (fault == null) return clip;
        notes.Add(new(source.Name, fault, true));
        return null;
    }

    /// <summary>Returns an error that would make a match fail, or null if the clip has none.</summary>
    string? FindFault(AnimClip clip)
    {
        foreach (AnimClipTrack track in clip.GetTracks())
            if (!rig.HasNode(track.name)) return $"The rig has no bone \"{track.name}\".";
        if (clip.GetTracks()[1].name != "body") return "The second track must be \"body\".";
        foreach (string hand in (string[])[clip.Info.incomingRetainState, clip.Info.outgoingRetainState])
            if (hand != "" && !rig.HasNode(hand)) return $"The rig has no bone \"{hand}\" to hold the ball with.";
        if (IsTemplate(clip)) return null;
        for (int i = 0; clip.BallPoints.TryGetEntryAt(i, out _, out int frame); i++)
            if (frame < 0 || frame >= clip.GetFrameCount())
                return $"The clip touches the ball in frame {frame}, but has only {clip.GetFrameCount()} frames.";
        return null;
    }

    static AnimClip MirrorOf(AnimClip clip)
    {
        var mirror = new AnimClip(clip);
        mirror.Mirror();
        mirror.BuildKeyFrameLists();
        return mirror;
    }

    /// <summary>Returns the templates that can be joined: those that animate the same bones. Reports the others.</summary>
    List<AnimClip> SelectTemplates(AnimClip?[] read)
    {
        var templates = new List<AnimClip>();
        foreach (AnimClip? clip in read)
            if (clip != null && IsTemplate(clip)) templates.Add(clip);

        string[] moved = [.. templates.SelectMany(template => template.GetTracks()).Select(track => track.name).Distinct()];
        templates.RemoveAll(template =>
        {
            string? missing = Array.Find(moved, track => template.FindTrack(track) == null);
            if (missing != null)
                problems.Add(new(template.GetName(), $"Track \"{missing}\" is missing: the template cannot be used.", true));
            return missing != null;
        });
        return templates;
    }

    static void AddBallExtension(AnimClip clip) =>
        clip.AddExtension(AnimationLibrary.BallPointsExtension, new AnimationExtensionTable(clip));

    /// <summary>Calculates all derived data of a clip, so that matches only have to read it.</summary>
    void Prepare(AnimClip clip)
    {
        clip.Info.difficulty = ComputeClipDifficulty(clip);
        clip.Info.contactFrame = ComputeContact(clip);
        clip.SelectNearestEndDirection();
        clip.Info.endVelocityClass = ClassifyEndVelocity(clip.GetEndVelocity());
        clip.BuildClipPoints(rig);
    }

    /// <summary>Returns the difficulty of a clip, from 0 to 1. It mostly depends on the change of velocity; speeding up counts
    /// twice as much as slowing down.</summary>
    static SFix ComputeClipDifficulty(AnimClip clip)
    {
        SFix start = clip.GetStartSpeed(), end = clip.GetEndSpeed(), top = GameDefines.kSprintVelocity;
        SFix turn = Part(clip.GetStartFacingVector().AngleTo(clip.GetEndFacingOffsetVector()) / SFix.kPi);
        SFix direction = Part(FixVector3.NegUnitY.AngleTo(clip.GetEndMoveDirectionVector()) / SFix.kPi);
        SFix speed = Part((start - end) / top) / 2 + SFix.Clamp((end - start) / top, 0, 1) / 2;
        SFix pace = SFix.Clamp((start + end) / (top * 2), 0, 1);
        SFix change = SFix.FromInt((clip.GetStartVelocity() - clip.GetEndVelocity()).Magnitude()) / 80000;
        change = SFix.Clamp(change, 0, 1) * pace * pace;
        return SFix.Clamp((turn * SFix.kHalf + direction + speed + change * 4) / new SFix(13, 2), 0, 1);

        static SFix Part(SFix value) => SFix.Clamp(SFix.Abs(value), 0, 1);
    }

    /// <summary>Returns the first frame that touches the ball (-1: none) and stores the bone that does so. For saves, adds
    /// positions for the frames before it, in which the ball moves along with the hands.</summary>
    int ComputeContact(AnimClip clip)
    {
        AnimationExtensionTable ballPoints = clip.BallPoints;
        if (!ballPoints.TryGetFirstEntry(out FixVector3 ball, out int contactFrame)) return -1;

        var nodeMatrix = new SFixMatrix[rig.Nodes.Count];
        BallBodyContact.FillNodeMatrixCache(
            nodeMatrix, rig, clip, contactFrame, default, default, FixVector3.One, false);
        long nearest = long.MaxValue;
        for (int i = 0; i < nodeMatrix.Length; i++)
        {
            long distance = FixVector3.Distance(ball, BallBodyContact.PositionOf(nodeMatrix[i]));
            if (distance >= nearest) continue;
            nearest = distance;
            clip.Info.contactNode = rig.Nodes[i].name;
        }

        if (clip.GetActionType() != AnimActionType.deflect) return contactFrame;
        FixVector3 touch = TouchPointAt(contactFrame);
        for (int before = 6; before > 0; before -= 2)
        {
            int frame = contactFrame - before;
            ballPoints.SetKey(frame, FixQuaternion.identity, ball + (TouchPointAt(frame) - touch), default);
        }
        return contactFrame;

        FixVector3 TouchPointAt(int frame) => FixVector3.FromSVector3(
            AnimationLibrary.TouchPoint * BallBodyContact.GetBoneMatrixAtFrame(rig, clip.Info.contactNode, clip, frame));
    }

    static int ClassifyEndVelocity(FixVector3 endVelocity)
    {
        FixVector3 velocity = endVelocity.NormalizedOr(default).WithLength(AnimationLibrary.SnapSpeed(endVelocity.Magnitude()));
        int best = 0;
        long nearest = long.MaxValue;
        foreach (AnimVelocityClass entry in AnimationLibrary.VelocityClasses)
        {
            long distance = FixVector3.Distance(entry.velocity, velocity);
            if (distance >= nearest) continue;
            nearest = distance;
            best = entry.id;
        }
        return best;
    }
}
