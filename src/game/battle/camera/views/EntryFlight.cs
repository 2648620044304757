namespace Game;

/// <summary>The camera's flight to its position for the kick-off.</summary>
sealed class EntryFlight(Camera camera)
{
    const int enterStepCount = 40;
    const float enterStartFov = 25, enterEndFov = 17;
    static readonly Quaternion enterStartRotation = CameraView.Euler(20, 0);

    int enterStep;
    Vector3 start, end;

    public Quaternion EndRotation { get; private set; }

    public void Begin(Vector3 start, Vector3 end, Quaternion rotation) =>
        (this.start, this.end, EndRotation, enterStep) = (start, end, rotation, 0);

    /// <summary>Jumps to the end in the next tick.</summary>
    public void Skip() => enterStep = enterStepCount - 1;

    /// <summary>Shows the next frame. Returns false after the last one.</summary>
    public bool Continue()
    {
        float t = enterStep / (enterStepCount - 1f);
        // Ease in, by the cube of the time.
        camera.Node.Position = Vector3.Lerp(start, end, t * t * t);
        camera.Node.Rotation = Maths.Slerp(enterStartRotation, EndRotation, t);
        camera.Fov = Maths.Lerp(enterStartFov, enterEndFov, t);
        return ++enterStep < enterStepCount;
    }
}
