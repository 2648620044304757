namespace Game;

/// <summary>People beside the pitch. Photographers and ball boys turn towards the ball.</summary>
public sealed class Onlookers : Component
{
    /// <summary>Maximum turn in degrees from the resting direction, and how quickly they turn.</summary>
    const float maxTurn = 60, pace = 3;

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
            Vector3 toBall = at.WorldPosition - man.WorldPosition;
            float targetAngle = Math.Clamp(GetAngle(MathF.Atan2(toBall.X, toBall.Z) * 180 / MathF.PI, ahead), -maxTurn, maxTurn);
            float now = GetAngle(man.Angles.Y, ahead);
            man.Angles = new(0, ahead + now + (targetAngle - now) * part, 0);
        }

        // Difference between two directions in degrees, at most half a turn.
        static float GetAngle(float to, float from) => MathF.IEEERemainder(to - from, 360);
    }
}
