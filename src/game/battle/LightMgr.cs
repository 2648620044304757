using Simulation;

namespace Game;

/// The stadium's light: one lamp more while a goal is shown again.
public sealed class LightMgr : Component
{
    public static LightMgr? Instance { get; private set; }

    public Node? playBackLight { get; set; }
    /// How dark the stands are above the floodlights' reach, from 0 by day to 1.
    public float dusk { get; set; }

    protected override void OnCreate()
    {
        if (Instance.Alive() == null) Instance = this;
        Material.Global.Set("dusk", dusk);
    }

    protected override void OnStart() =>
        Launch.Instance?.Signals.On(MatchSignalKind.PlaybackLight, this, signal =>
        {
            if (signal.A == 1) SetPlayBackScene();
            else SetPlayScene();
        });

    public void SetPlayBackScene() => Switch(true);
    public void SetPlayScene() => Switch(false);

    void Switch(bool on)
    {
        if (playBackLight != null) playBackLight.Active = on;
    }

    protected override void OnDestroy()
    {
        if (Instance == this) Instance = null;
    }
}
