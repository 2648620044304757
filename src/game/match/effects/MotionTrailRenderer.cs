namespace Game;

/// <summary>A copy of a running player's earlier pose, which fades out.</summary>
public sealed class MotionTrailRenderer : Component
{
    const double fadeEnd = 1.1;
    const float maxSize = 1.3f, growth = 0.06f;

    Model model = null!;
    bool stopRequested;
    /// <summary>Time between two steps of the fade.</summary>
    Wait stepWait = Wait.NextTick;

    /// <summary>Kind of trail. For `Trail`, copies fade by one step per `valueTimeDelay`, independently of the tick
    /// rate.</summary>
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

    /// <summary>Leaves a copy where the model is now, which fades out.</summary>
    public void TrailStartRenderer()
    {
        StopAll();
        Run(RunTrailFade());
    }

    /// <summary>Shows one copy that moves with the model, until `StopTrail`.</summary>
    public void SingleStartRenderer()
    {
        StopAll();
        stopRequested = false;
        Run(RunShell());
    }

    public void StopTrail() => stopRequested = true;

    /// <summary>Copies the simplest version of the model's mesh. Returns false if there is none.</summary>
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
