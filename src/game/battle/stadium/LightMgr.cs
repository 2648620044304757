using Simulation;

namespace Game;

/// <summary>The stadium's light: one lamp more while a goal is shown again.</summary>
public sealed class LightMgr : Component
{
    public static LightMgr? Instance { get; private set; }

    public Node? playBackLight { get; set; }
    /// <summary>How dark the stands are above the floodlights' reach, from 0 by day to 1.</summary>
    public float dusk { get; set; }

    /// <summary>How much more light a man needs whom the roof keeps in the shade.</summary>
    const float underRoof = 2.2f;

    Light? sun;
    Color usual;

    protected override void OnCreate()
    {
        if (Instance.Alive() == null) Instance = this;
        sun = Node.Find<Light>("Directional light");
        Material.Global.Set("dusk", dusk);
    }

    protected override void OnStart() =>
        Launch.Instance?.Signals.On(MatchSignalKind.PlaybackLight, this, signal =>
        {
            if (signal.A == 1) SetPlayBackScene();
            else SetPlayScene();
        });

    public void SetPlayBackScene() => Switch(true);

    /// <summary>For a picture of one man. Against the sun and under the roof his face would be dark.</summary>
    public void LightUp(Vector3 man, bool againstSun)
    {
        bool shady = sun is { Shade: var roof } && man.X * roof.X + man.Z * roof.Y < roof.Z;
        if (shady || againstSun) Switch(true, shady ? underRoof : 1);
    }

    public void SetPlayScene() => Switch(false);

    void Switch(bool on, float strength = 1)
    {
        if (playBackLight == null || playBackLight.Find<Light>() is not { } lamp) return;
        if (usual == default) usual = lamp.Color;
        (playBackLight.Active, lamp.Color) = (on, usual * strength);
    }

    protected override void OnDestroy()
    {
        if (Instance == this) Instance = null;
    }
}
