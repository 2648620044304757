namespace Simulation;

public sealed partial class AnimationLibrary
{
    const string templateMark = "templates";
    /// <summary>The only idle clip that is symmetric and needs no mirror image.</summary>
    const string unmirroredMark = "000_idlelevel1";

    /// <summary>Loads clip files, given as names and texts. Their order determines the clips' indexes, so it must be the same on
    /// every device. Clips generated from templates come first, each after its mirror image, then the clips from files, each
    /// before its mirror image. Faulty files are left out and listed in `Problems`. Throws if no clip lets a player stand
    /// still.</summary>
    public void LoadClips(IEnumerable<(string Name, string Text)> files, Rig referenceRig)
    {
        if (clips.Count > 0) throw new InvalidOperationException("The animation library is loaded already.");
        (string Name, string Text)[] sources = files.ToArray();
        var read = new AnimClip?[sources.Length];
        var mirrored = new AnimClip?[sources.Length];
        var notes = new List<ClipProblem>?[sources.Length];
        Parallel.For(0, sources.Length, i => read[i] = Read(sources[i], referenceRig, out notes[i]));

        var names = new HashSet<string>();
        for (int i = 0; i < sources.Length; i++)
        {
            if (notes[i] != null) problems.AddRange(notes[i]!);
            if (read[i] == null || names.Add(sources[i].Name)) continue;
            problems.Add(new(sources[i].Name, "Another clip has the same name.", true));
            read[i] = null;
        }

        List<AnimClip> templates = SelectTemplates(read);
        AddGeneratedClips(GenerateTemplateClips(templates), referenceRig);
        Parallel.For(0, read.Length, i =>
        {
            if (read[i] is not { } clip || IsTemplate(clip)) return;
            if (!clip.GetName().Contains(unmirroredMark)) Prepare(mirrored[i] = MirrorOf(clip), referenceRig);
            Prepare(clip, referenceRig);
        });

        for (int i = 0; i < read.Length; i++)
        {
            if (read[i] is not { } clip || IsTemplate(clip)) continue;
            AddClip(clip);
            if (mirrored[i] != null) AddClip(mirrored[i]!);
        }
        RequireIdleClip();
    }

    /// <summary>Adds each clip after its mirror image.</summary>
    void AddGeneratedClips(List<AnimClip> generated, Rig referenceRig)
    {
        var mirrors = new AnimClip[generated.Count];
        Parallel.For(0, generated.Count, i =>
        {
            mirrors[i] = MirrorOf(generated[i]);
            AddBallExtension(mirrors[i]);
            AddBallExtension(generated[i]);
            Prepare(mirrors[i], referenceRig);
            Prepare(generated[i], referenceRig);
        });
        for (int i = 0; i < generated.Count; i++)
        {
            AddClip(mirrors[i]);
            AddClip(generated[i]);
        }
    }

    static bool IsTemplate(AnimClip clip) => clip.GetName().Contains(templateMark);

    static AnimClip? Read((string Name, string Text) source, Rig rig, out List<ClipProblem>? notes)
    {
        notes = null;
        var warnings = new List<string>();
        var clip = new AnimClip();
        if (!source.Name.Contains(templateMark)) AddBallExtension(clip);
        string? fault = null;
        try
        {
            clip.ParseFromTextAsset(source.Name, source.Text, warnings);
            fault = FindFault(clip, rig);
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

    /// <summary>Finds errors that would make a match fail.</summary>
    static string? FindFault(AnimClip clip, Rig rig)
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

    /// <summary>Clips can only be joined if they animate the same bones: leaves out templates that lack one of them.</summary>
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

    void RequireIdleClip()
    {
        var found = new List<int>();
        QueryClips(found, new PlayerDecisionFlags
        {
            useActionType = true, actionType = PlayerActionType.Movement,
            useGait = true, gait = Gait.Idle, useEndGait = true, endGait = Gait.Idle,
        });
        if (found.Count > 0) return;
        ClipProblem? first = problems.Find(problem => problem.Rejected);
        throw new InvalidOperationException($"None of the {clips.Count} animation clips lets a player stand still."
            + (first == null ? "" : $" First clip left out: {first.Clip}: {first.Text}"));
    }
}
