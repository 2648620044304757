namespace Game;

/// <summary>People beside the pitch. Photographers and ball boys turn towards the ball.</summary>
public sealed class Onlookers : Component
{
    /// <summary>Maximum turn in degrees from the resting direction, and fraction of the remaining turn per second.</summary>
    const float maxTurn = 60, pace = 3;

    (Node Person, float Ahead)[] watching = [];
    Node? ball;

    protected override void OnStart()
    {
        watching = [.. Node.Children.Where(person => person.Tag == "watches").Select(person => (person, person.Angles.Y))];
        ball = App.Find("Ball");
    }

    protected override void OnLateUpdate()
    {
        if (ball.Alive() is not { } at) return;
        float part = Math.Min(1, pace * App.Delta);
        foreach (var (person, ahead) in watching)
        {
            Vector3 toBall = at.WorldPosition - person.WorldPosition;
            float targetAngle = Math.Clamp(GetAngle(MathF.Atan2(toBall.X, toBall.Z) * 180 / MathF.PI, ahead), -maxTurn, maxTurn);
            float now = GetAngle(person.Angles.Y, ahead);
            person.Angles = new(0, ahead + now + (targetAngle - now) * part, 0);
        }

        // Difference between two directions in degrees, at most half a turn.
        static float GetAngle(float to, float from) => MathF.IEEERemainder(to - from, 360);
    }
}
