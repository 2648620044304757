namespace Game;

/// <summary>Keeps a player's ground effects at ground level while he jumps or falls.</summary>
public sealed class EffectPosHold : Component
{
    Vector3 holdOffset;

    public override int Order => 40;

    public void Init(Vector3 offset) => holdOffset = offset;

    protected override void OnLateUpdate()
    {
        if (Node.Parent is not { } parent)
        {
            Node.Position = default;
            return;
        }
        Vector3 heldPosition = parent.WorldPosition with { Y = holdOffset.Y };
        Node.WorldPosition = heldPosition;
    }
}
