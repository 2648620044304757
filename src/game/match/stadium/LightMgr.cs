using Simulation;

namespace Game;

/// <summary>The stadium's lighting, with an extra light for replays.</summary>
public sealed class LightMgr : MatchComponent
{
    public static LightMgr? Instance { get; private set; }

    /// <summary>The extra light for replays and close-ups.</summary>
    public Node? playBackLight { get; set; }
    /// <summary>How dark the stands are above the reach of the floodlights, from 0 by day to 1.</summary>
    public float dusk { get; set; }

    /// <summary>Strength of the extra light for a player in the shade of the roof.</summary>
    const float shadeStrength = 2.2f;

    Light? sun;
    Color defaultColor;

    protected override void OnCreate()
    {
        if (Instance.Alive() == null) Instance = this;
        sun = Node.Find<Light>("Directional light");
        Material.Global.Set("dusk", dusk);
    }

    protected override void Listen(MatchSignalHub signals) => signals.On(MatchSignalKind.PlaybackLight, this, signal =>
    {
        if (signal.A == 1) SetPlayBackScene();
        else SetPlayScene();
    });

    public void SetPlayBackScene() => Switch(true);

    /// <summary>Lights a player for a close-up if his face would be dark, against the sun or under the roof.</summary>
    public void LightUp(Vector3 player, bool againstSun)
    {
        bool shady = sun is { Shade: var roof } && player.X * roof.X + player.Z * roof.Y < roof.Z;
        if (shady || againstSun) Switch(true, shady ? shadeStrength : 1);
    }

    public void SetPlayScene() => Switch(false);

    void Switch(bool on, float strength = 1)
    {
        if (playBackLight == null || playBackLight.Find<Light>() is not { } lamp) return;
        if (defaultColor == default) defaultColor = lamp.Color;
        (playBackLight.Active, lamp.Color) = (on, defaultColor * strength);
    }

    protected override void OnDestroy()
    {
        if (Instance == this) Instance = null;
    }
}
