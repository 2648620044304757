namespace Simulation;

// Position and orientation for rendering, interpolated between two steps.
public sealed partial class Ball
{
    [Scratch] readonly BallPositionHistory positionBuffer = new();
    [Scratch] readonly BallRotationHistory rotationBuffer = new();

    [Scratch] public FixVector3 PutPosition { get; private set; }
    [Scratch] public FixQuaternion PutOrientation { get; private set; } = FixQuaternion.identity;

    public void PreparePutBuffers(ulong time)
    {
        positionBuffer.Add(predictedPoints[0], time);
        rotationBuffer.Add(orientation, time);
    }

    public void FetchPutBuffers(ulong time)
    {
        PutPosition = positionBuffer.GetValue(time, 0);
        PutOrientation = rotationBuffer.GetValue(time, 0);
    }

    void ClearPutBuffers()
    {
        positionBuffer.Clear();
        rotationBuffer.Clear();
    }
}
