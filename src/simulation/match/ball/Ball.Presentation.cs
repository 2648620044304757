namespace Simulation;

// Position and orientation for rendering, interpolated between two steps.
public sealed partial class Ball
{
    [Scratch] readonly BallPositionHistory positionBuffer = new();
    [Scratch] readonly BallRotationHistory rotationBuffer = new();

    [Scratch] public FixVector3 ViewPosition { get; private set; }
    [Scratch] public FixQuaternion ViewOrientation { get; private set; } = FixQuaternion.identity;

    public void PreparePutBuffers(ulong time)
    {
        positionBuffer.Add(predictedPoints[0], time);
        rotationBuffer.Add(orientation, time);
    }

    public void FetchPutBuffers(ulong time)
    {
        ViewPosition = positionBuffer.GetValue(time, 0);
        ViewOrientation = rotationBuffer.GetValue(time, 0);
    }

    void ClearViewState()
    {
        positionBuffer.Clear();
        rotationBuffer.Clear();
    }
}
