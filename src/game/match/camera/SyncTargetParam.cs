namespace Game;

/// <summary>Copies field of view and drawn area from another camera.</summary>
public sealed class SyncTargetParam : Component
{
    Camera? ownCamera;

    public Camera? srcCamera { get; set; }

    protected override void OnStart() => ownCamera = Find<Camera>();

    /// <summary>Runs after everything that changes the source camera.</summary>
    public override int Order => 1000;

    protected override void OnLateUpdate()
    {
        if (ownCamera.Alive() is { } own && srcCamera.Alive() is { } source)
            (own.Fov, own.RenderedArea) = (source.Fov, source.RenderedArea);
    }
}
