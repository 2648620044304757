namespace Game;

/// <summary>The camera's flight to its position for the kick-off.</summary>
sealed class EntryFlight(Camera camera)
{
    const int enterStepCount = 40;
    const float enterStartFov = 25, enterEndFov = 17;
    static readonly Quaternion enterStartRotation = CameraView.Euler(20, 0);

    readonly List<Vector3> enterPath = [];
    int enterStep;

    public Quaternion enterEndRotation { get; private set; }

    public void Begin(Vector3 start, Vector3 end, Quaternion rotation)
    {
        (enterEndRotation, enterStep) = (rotation, 0);
        enterPath.Clear();
        // Ease in, by the cube of the time.
        for (float t = 0; enterPath.Count < enterStepCount; t = enterPath.Count / (enterStepCount - 1f))
            enterPath.Add(Vector3.Lerp(start, end, t * t * t));
    }

    /// <summary>Jumps to the end of the flight in the next tick.</summary>
    public void Skip() => enterStep = enterStepCount - 1;

    /// <summary>Shows the next frame. Returns false after the last one.</summary>
    public bool Continue()
    {
        float t = enterStep / (enterStepCount - 1f);
        camera.Node.Position = enterPath[enterStep];
        camera.Node.Rotation = Maths.Slerp(enterStartRotation, enterEndRotation, t);
        camera.Fov = Maths.Lerp(enterStartFov, enterEndFov, t);
        return ++enterStep < enterStepCount;
    }
}
