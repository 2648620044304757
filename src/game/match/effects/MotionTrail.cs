namespace Game;

public enum TrailMode
{
    /// <summary>Copies that stay where they were made.</summary>
    Trail,
    /// <summary>One copy that moves with the player.</summary>
    Shell,
}

/// <summary>A copy of a running player's earlier pose, which fades out.</summary>
public sealed class MotionTrailRenderer : Component
{
    const double fadeEnd = 1.1;
    const float maxSize = 1.3f, growth = 0.06f;

    Model model = null!;
    bool stopRequested;
    Wait stepWait = Wait.NextTick;

    /// <summary>Copies set to `Trail` fade in intervals of `valueTimeDelay`, whatever the tick rate.</summary>
    public TrailMode Mode
    {
        get => field;
        set
        {
            field = value;
            stepWait = value == TrailMode.Trail ? valueTimeDelay : Wait.NextTick;
        }
    }

    /// <summary>The model whose pose is copied.</summary>
    public Model? skinMesh { get; set; }
    /// <summary>Names of the shader values for the fade and for the size of a shell.</summary>
    public string valueName { get; set; } = "";
    public string size { get; set; } = "";
    public float valueDetail { get; set; }
    /// <summary>Seconds between two steps of the fade. Set it before `Mode`.</summary>
    public float valueTimeDelay { get; set; }

    protected override void OnCreate() => model = Node.Find<Model>() ?? Node.Add<Model>();

    public void TrailStartRenderer()
    {
        StopAll();
        Run(RunTrailFade());
    }

    public void SingleStartRenderer()
    {
        StopAll();
        stopRequested = false;
        Run(RunShell());
    }

    public void StopTrail() => stopRequested = true;

    /// <summary>Uses the simplest version of the mesh.</summary>
    bool CopyMesh()
    {
        if (skinMesh is not { Mesh: { } body })
        {
            Node.Active = false;
            return false;
        }
        (model.Mesh, model.Bones) = (body.Shadow ?? body.Far ?? body, skinMesh.Bones);
        return true;
    }

    IEnumerator<Wait> RunTrailFade()
    {
        if (!CopyMesh()) yield break;
        model.FreezePose();
        for (float t = 0; t < fadeEnd; t += valueDetail)
        {
            model.Material.Set(valueName, t);
            yield return stepWait;
        }
        Node.Active = false;
    }

    IEnumerator<Wait> RunShell()
    {
        if (!CopyMesh()) yield break;
        model.UnfreezePose();
        model.Material.Set(valueName, 0);
        float larger = 1;
        for (; !stopRequested; larger = MathF.Min(maxSize, larger + growth))
        {
            model.Material.Set(size, larger);
            yield return Wait.NextTick;
        }
        for (float t = 0; t < fadeEnd; t += valueDetail * 0.5f)
        {
            model.Material.Set(valueName, t);
            yield return stepWait;
        }
        Node.Active = false;
    }
}

/// <summary>Leaves copies of a model behind it, taken in turn from the children of its node.</summary>
public class MotionTrialEx : Component
{
    Node? target;
    MotionTrailRenderer? shellCopy;

    /// <summary>Kind of trail that it leaves when used as a player's effect.</summary>
    public TrailMode Mode { get; set; }

    /// <summary>Seconds between two copies.</summary>
    public float exportSpeedDelay { get; set; } = 0.1f;
    public bool useLifeTime { get; set; }
    public float effectLifeTime { get; set; } = 3;
    public string valueName { get; set; } = "fade";
    public string size { get; set; } = "size";
    /// <summary>How much a copy fades per sixtieth of a second.</summary>
    public float valueDetail { get; set; } = 0.1f;
    /// <summary>If greater than 0: seconds between two steps of the fade.</summary>
    public float valueTimeDelay { get; set; }

    public void SetTarget(Node? model) => target = model;

    public void StartTrail(TrailMode mode)
    {
        StopAll();
        if (target.Alive() == null) Log.Info("<color=red>TargetSkinMesh is null</color>");
        if (valueName == "") Log.Info("<color=red>ValueName is null</color>");
        Run(mode == TrailMode.Trail ? EmitTrailCopies() : EmitShellCopy());
        if (useLifeTime) After(effectLifeTime, StopAll);
    }

    public virtual void StopTrail(TrailMode mode)
    {
        if (mode == TrailMode.Shell)
        {
            shellCopy.Alive()?.StopTrail();
            return;
        }
        target = null;
        StopAll();
        foreach (Node copy in Node.Children)
            if (copy.Find<MotionTrailRenderer>() != null) copy.Active = false;
    }

    protected override void OnDestroy() => target = null;

    IEnumerator<Wait> EmitTrailCopies()
    {
        while (true)
        {
            StartCopy()?.TrailStartRenderer();
            yield return exportSpeedDelay;
        }
    }

    IEnumerator<Wait> EmitShellCopy()
    {
        if (StartCopy() is { } copy) (shellCopy = copy).SingleStartRenderer();
        yield return Wait.NextTick;
    }

    MotionTrailRenderer? StartCopy()
    {
        if (target.Alive() is not { } body
            || body.All<Model>().FirstOrDefault(part => part is { Casts: true, Bones.Length: > 0 }) is not { } skin)
            return null;
        foreach (Node child in Node.Children)
        {
            if (child.Active || child.Find<MotionTrailRenderer>() is not { } copy) continue;
            (copy.skinMesh, copy.valueName, copy.size) = (skin, valueName, size);
            // Same duration at 30 ticks per second.
            copy.valueDetail = valueTimeDelay > 0 ? valueDetail : valueDetail * 60 / App.Rate;
            copy.valueTimeDelay = valueTimeDelay;
            if (valueTimeDelay > 0) copy.Mode = TrailMode.Trail;
            child.Active = true;
            return copy;
        }
        return null;
    }
}

/// <summary>A trail that belongs to a scene. When it stops, visible copies finish fading.</summary>
public sealed class MotionTrail : MotionTrialEx
{
    public static MotionTrail? Instance { get; private set; }

    protected override void OnStart() => Instance = this;

    protected override void OnDestroy()
    {
        base.OnDestroy();
        Instance = null;
    }

    public override void StopTrail(TrailMode mode)
    {
        if (mode == TrailMode.Shell)
        {
            base.StopTrail(mode);
            return;
        }
        SetTarget(null);
        StopAll();
    }
}
