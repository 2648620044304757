namespace Game;

/// <summary>Those beside the pitch. Photographers and ball boys turn after the ball, wherever it is shown.</summary>
public sealed class Onlookers : Component
{
    /// <summary>Degrees to each side of where he looks at rest, and how quickly he follows.</summary>
    const float widest = 60, pace = 3;

    (Node Man, float Ahead)[] watching = [];
    Node? ball;

    protected override void OnStart()
    {
        watching = [.. Node.Children.Where(one => one.Tag == "watches").Select(one => (one, one.Angles.Y))];
        ball = App.Find("Ball");
    }

    protected override void OnLateUpdate()
    {
        if (ball.Alive() is not { } at) return;
        float part = Math.Min(1, pace * App.Delta);
        foreach (var (man, ahead) in watching)
        {
            Vector3 way = at.WorldPosition - man.WorldPosition;
            float wanted = Math.Clamp(Apart(MathF.Atan2(way.X, way.Z) * 180 / MathF.PI, ahead), -widest, widest);
            float now = Apart(man.Angles.Y, ahead);
            man.Angles = new(0, ahead + now + (wanted - now) * part, 0);
        }

        // Degrees from one way to another, half a turn at most.
        static float Apart(float to, float from) => MathF.IEEERemainder(to - from, 360);
    }
}
