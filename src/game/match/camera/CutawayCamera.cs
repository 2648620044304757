namespace Game;

/// <summary>Position and lens of a camera. `Fov` in degrees.</summary>
readonly record struct CameraPose(Vector3 Position, Quaternion Rotation, float Fov, float Near, float Far);

/// <summary>The match camera while it shows something else than the view selected by the user. That view keeps following play in
/// the background, and returns with the next tick.</summary>
sealed class CutawayCamera
{
    /// <summary>Blur of the advertising boards, in mipmap levels.</summary>
    const float boardBlur = 4.4f;

    readonly Camera camera;
    readonly MatchScene scene;
    readonly LongLens lens;
    readonly Texture[] boards;
    CameraPose? selectedView;

    public CutawayCamera(Camera camera, MatchScene scene)
    {
        (this.camera, this.scene) = (camera, scene);
        lens = new(camera);
        boards = [.. App.Scene.All<Model>().Where(model => model.Material.Shader is "Board" or "Banner")
            .Select(model => model.Material.Texture).OfType<Texture>().Distinct()];
    }

    public bool IsActive => selectedView != null;

    public CameraPose Pose
    {
        get => new(camera.Node.Position, camera.Node.Rotation, camera.Fov, camera.Near, camera.Far);
        set => (camera.Node.Position, camera.Node.Rotation, camera.Fov, camera.Near, camera.Far) = value;
    }

    /// <summary>Shows the next frame with this position and lens.</summary>
    public void Show(CameraPose pose)
    {
        selectedView = Pose;
        Pose = pose;
    }

    /// <summary>Returns to the selected view, and shows all hidden players again. Returns false if that view is already
    /// shown.</summary>
    public bool Restore()
    {
        if (selectedView is not { } view) return false;
        Pose = view;
        selectedView = null;
        foreach (MatchPlayerView player in scene.Players) player.RestoreModel();
        foreach (MatchOfficialView official in scene.Officials) official.RestoreModel();
        BlurBackground(false);
        return true;
    }

    /// <summary>Blurs the boards and people in the background.</summary>
    public void BlurBackground(bool on)
    {
        foreach (Texture texture in boards) texture.MinMipmap = on ? boardBlur : 0;
        lens.SetEnabled(on);
    }

    /// <summary>Whether a point is between the left and the right edge of the image.</summary>
    public bool IsInImage(Vector3 point) => camera.ToScreen(point).X is var across && across >= 0 && across <= App.Width;
}
