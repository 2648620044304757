namespace Game;

/// <summary>Like `EffectPosHold`, for the effects of a replay. During replays it also follows the yaw of his body, but not its
/// other rotations.</summary>
public sealed class ReplayEffectPosRotHold : Component
{
    const float quarterTurn = 90;

    Vector3 holdOffset;
    bool isActive = true;
    Node? bodyTransform;

    public override int Order => 40;

    public void Init(Vector3 offset) => holdOffset = offset;

    public void Show(bool on)
    {
        isActive = on;
        if (on) bodyTransform ??= Node.Parent?.Find("body");
    }

    protected override void OnLateUpdate()
    {
        if (!isActive) return;
        if (Node.Parent is { } parent) Node.WorldPosition = parent.WorldPosition with { Y = holdOffset.Y };
        else Node.Position = default;
        if (bodyTransform.Alive() is { } body) Node.Angles = new(0, body.WorldAngles.Y + quarterTurn, 0);
    }
}
