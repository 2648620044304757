namespace Simulation;

public sealed partial class AnimationLibrary
{
    const string templateMark = "templates";
    /// <summary>The one idle clip that looks the same from both sides.</summary>
    const string unmirroredMark = "000_idlelevel1";

    /// <summary>Takes in clip files, name and text, in an order that must be the same on every device: it numbers the clips.
    /// First come the clips made from the templates, each behind its mirror image, then the files, each before its own.
    /// A faulty file is left out and noted in `Problems`; a set in which nobody could stand still is refused.</summary>
    public void LoadClips(IEnumerable<(string Name, string Text)> files, Rig referenceRig)
    {
        if (clips.Count > 0) throw new InvalidOperationException("The animation library is loaded already.");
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
            problems.Add(new(sources[i].Name, "There is another clip of this name.", true));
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
        RefuseWithoutIdleClip();
    }

    /// <summary>Each with its mirror before it.</summary>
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

    static AnimClip? Read((string Name, string Text) source, out List<ClipProblem>? notes)
    {
        notes = null;
        var remarks = new List<string>();
        var clip = new AnimClip();
        if (!source.Name.Contains(templateMark)) AddBallExtension(clip);
        string? fault = null;
        try
        {
            clip.ParseFromTextAsset(source.Name, source.Text, remarks);
        }
        catch (FormatException error)
        {
            fault = error.Message;
        }
        if (fault == null && remarks.Count == 0) return clip;
        notes = remarks.ConvertAll(remark => new ClipProblem(source.Name, remark, false));
        if (fault == null) return clip;
        notes.Add(new(source.Name, fault, true));
        return null;
    }

    static AnimClip MirrorOf(AnimClip clip)
    {
        var mirror = new AnimClip(clip);
        mirror.Mirror();
        mirror.BuildKeyFrameLists();
        return mirror;
    }

    /// <summary>Each template must move every bone that the second one moves: what is joined has its tracks.</summary>
    List<AnimClip> SelectTemplates(AnimClip?[] read)
    {
        var templates = new List<AnimClip>();
        foreach (AnimClip? clip in read)
            if (clip != null && IsTemplate(clip)) templates.Add(clip);
        if (templates.Count < 2) return templates;

        List<AnimClipTrack> pattern = templates[1].GetTracks();
        templates.RemoveAll(template =>
        {
            AnimClipTrack? missing = pattern.Find(track => template.FindTrack(track.name) == null);
            if (missing != null)
                problems.Add(new(template.GetName(), $"Track \"{missing.name}\" is missing: nothing can be joined.", true));
            return missing != null;
        });
        return templates;
    }

    void RefuseWithoutIdleClip()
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
