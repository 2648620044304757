namespace Game;

/// <summary>Leaves a trail of fading copies behind a moving model. The copies are children of this component's node, and are
/// reused.</summary>
public class MotionTrialEx : Component
{
    Node? target;
    MotionTrailRenderer? shellCopy;

    /// <summary>Kind of trail that the component leaves when it is used as a player's effect.</summary>
    public TrailMode Mode { get; set; }

    /// <summary>Seconds between two copies.</summary>
    public float exportSpeedDelay { get; set; } = 0.1f;
    public bool useLifeTime { get; set; }
    /// <summary>With `useLifeTime`: seconds after which the trail ends by itself.</summary>
    public float effectLifeTime { get; set; } = 3;
    /// <summary>Name of the shader parameter that makes a copy fade.</summary>
    public string valueName { get; set; } = "fade";
    /// <summary>Name of the shader parameter that enlarges a copy.</summary>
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
