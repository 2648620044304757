namespace Game;

/// <summary>The state of the stage that photos depend on: the club's colour, whether the stands are filled, the shirt of the
/// players on the pitch (0: no players), and how often graphics settings have changed.</summary>
readonly record struct Scenery(Color Club, bool HasCrowd, int Shirt, int SettingsChanges);

/// <summary>Replaces the image of the stage's camera with a photo while the camera rests, because rendering the stadium again
/// would take most of a tick. Photos of views tagged "soft" are blurred; those tagged "still" do not drift.</summary>
sealed class StagePhotos
{
    /// <summary>Speed and largest angle with which the photo drifts from side to side, as if somebody looked around.</summary>
    const float degreesPerSecond = 0.2f, maxDriftAngle = 3;
    /// <summary>Size of the photo relative to the window. The surplus lets it drift.</summary>
    const float photoScale = 1.14f;
    /// <summary>Blurred images need little resolution.</summary>
    internal const int SoftWidth = 192, SoftHeight = 108;
    /// <summary>Number of horizontal bands in which the photo of a new view is rendered, one per frame, because rendering all of
    /// it at once would take several frames. Until it is complete, the camera's own image is shown.</summary>
    const int bandCount = 8;

    readonly Camera camera, photoCamera;
    readonly Canvas background;
    readonly Image photoImage;
    readonly Blur blur = new(rounds: 1);
    /// <summary>The photo of each view, and the state that it shows.</summary>
    readonly Dictionary<Node, (Texture Image, Scenery? Scenery)> photos = [];
    /// <summary>The state when the photo in progress was started.</summary>
    Scenery photoScenery;
    /// <summary>`App.FrameCount` when the current photo or band was requested. Once it changes, the band is finished.</summary>
    long requestedAtFrame;
    int currentBand;

    public StagePhotos(Node stage, Camera camera)
    {
        this.camera = camera;
        photoCamera = new Node("photographer", stage).Add<Camera>(added =>
            (added.Enabled, added.Only, added.Sky, added.Background, added.Far, added.Layers) =
                (false, camera.Only, camera.Sky, camera.Background, camera.Far, camera.Layers));
        background = new Node("behind", stage).Add<Canvas>(canvas => canvas.Sorting = -100);
        photoImage = new Node("photo", background.Node).Add<Image>(image => (image.Touchable, image.Opaque) = (false, true));
    }

    /// <summary>Discards the view's photo, which was taken from another position.</summary>
    public void Discard(Node view)
    {
        if (photos.Remove(view, out var old)) old.Image.Release();
    }

    /// <summary>Shows the view's photo while the camera rests, and renders it when it is out of date. `restTime`: seconds since
    /// the view was chosen.</summary>
    public void Update(Node view, bool isResting, Scenery scenery, float restTime)
    {
        FinishBand(view, scenery);
        bool isSoft = view.Tag == "soft", isNew = !isSoft && photos.GetValueOrDefault(view).Scenery == null;
        (camera.Enabled, background.Visible) = (!isResting || isNew, isResting && !isNew);
        if (!isResting || background.Size.X <= 0)
        {
            photoCamera.Enabled = false;
            return;
        }
        float scale = view.Tag == "still" ? 1 : photoScale;
        (Texture photo, Scenery? shown) = GetPhoto(view, isSoft, scale);
        if (shown != scenery) Render(photo, scenery, scale, isSoft, isNew);
        photoCamera.Enabled = shown != scenery;
        Place(photo, scale, view.Tag == "still" ? 0 : maxDriftAngle * MathF.Sin(restTime * degreesPerSecond / maxDriftAngle));
    }

    void FinishBand(Node view, Scenery scenery)
    {
        if (!photoCamera.Enabled || App.FrameCount == requestedAtFrame
            || photos.GetValueOrDefault(view).Image is not { } photo || photo != photoCamera.Target) return;
        (currentBand, requestedAtFrame) = (currentBand + 1, App.FrameCount);
        if (photoCamera.RenderedArea.Bottom != 1) return;
        photos[view] = (photo, photoScenery);
        photoCamera.Enabled = false;
        if (photoScenery == scenery) photo.RecycleBuffers();
    }

    (Texture Image, Scenery? Scenery) GetPhoto(Node view, bool isSoft, float scale)
    {
        (int width, int height) = isSoft ? (SoftWidth, SoftHeight)
            : ((int)(App.Width * camera.View.Width * scale), (int)(App.Height * camera.View.Height * scale));
        var photo = photos.GetValueOrDefault(view);
        if (photo.Image?.Width == width && photo.Image.Height == height) return photo;
        photo.Image?.Release();
        return photos[view] = (new(width, height) { Samples = 4, Repeats = false }, null);
    }

    void Render(Texture photo, Scenery scenery, float scale, bool isSoft, bool inBands)
    {
        if (photoScenery != scenery || !photoCamera.Enabled || photoCamera.Target != photo)
            (photoScenery, requestedAtFrame, currentBand) = (scenery, App.FrameCount, 0);
        (photoCamera.Target, photoCamera.Near, photoCamera.Effects) = (photo, camera.Near, isSoft ? blur.Effects : []);
        if (isSoft) blur.SetSize(photo, 1);
        (photoCamera.Node.Position, photoCamera.Node.Angles) = (camera.Node.Position, camera.Node.Angles);
        photoCamera.RenderedArea = inBands ? new(0, (float)currentBand / bandCount, 1, 1f / bandCount) : new(0, 0, 1, 1);
        photoCamera.Fov = MathF.Atan(MathF.Tan(camera.Fov * MathF.PI / 360) * scale) * 360 / MathF.PI;
    }

    /// <summary>Positions the photo behind the panels. `drift`: the angle in degrees by which it is turned to the side.</summary>
    void Place(Texture photo, float scale, float drift)
    {
        Vector2 size = background.Size * scale,
            corner = background.Size * new Vector2(camera.View.X, camera.View.Y) - (size - background.Size) / 2;
        size *= new Vector2(camera.View.Width, camera.View.Height);
        corner.X -= MathF.Tan(drift * MathF.PI / 180) * background.Size.Y / 2 / MathF.Tan(camera.Fov * MathF.PI / 360);
        (photoImage.Texture, photoImage.At, photoImage.Size) = (photo, corner, size);
    }
}
