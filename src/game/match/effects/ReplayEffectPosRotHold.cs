namespace Game;

/// <summary>Keeps the effects of a replay at ground level, like `EffectPosHold`, and turns them with the player's body.</summary>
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
