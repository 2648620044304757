/*
 * Works out a node's world position, rotation and scale from its local values and those of at most
 * one parent. The setters store a value and call hooks that are empty here, but leave the cached
 * world values alone. `MarkDirty` sets one flag per cached value, and each world getter recomputes
 * its value on the next read and clears only its own flag. So call `MarkDirty` after a change of
 * parent or space too, before reading world values.
 */
namespace Vela;

public enum TransformSpace
{
    /// <summary>Relative to the parent.</summary>
    Relative = 0,
    /// <summary>Independent of the parent.</summary>
    Absolute = 1,
}

public enum SpatialDataType
{
    e_SpatialDataType_Position = 0,
    e_SpatialDataType_Rotation = 1,
    e_SpatialDataType_Both = 2,
}

public enum ChangeSource
{
    None = 0,
    Graphics = 1,
    Physics = 2,
    Audio = 3,
    UserStart = 4,
}

/// <summary>A node with position, rotation and scale relative to its parent. World values are cached: call `MarkDirty` after
/// changing local ones.</summary>
public class FixTransformNode
{
    bool positionDirty;
    bool rotationDirty;
    bool scaleDirty;
    SVector3 worldPosition;
    /// <summary>
    /// Starts as identity because a default quaternion is all zeros, which is no rotation.
    /// </summary>
    SFixQuaternion worldRotation = SFixQuaternion.identity;
    SVector3 worldScale;
    TransformSpace space;
    FixTransformNode? parent;
    SVector3 localPosition;
    SFixQuaternion localRotation = SFixQuaternion.identity;
    SVector3 localScale;

    public string? Name { get; set; }

    /// <summary>
    /// Leaves the scale at its default and the flags clear, so the world getters return the initial
    /// field values until `MarkDirty` is called.
    /// </summary>
    public FixTransformNode() { }

    public FixTransformNode(string name)
    {
        Name = name;
        localScale = SVector3.SVOne;
        SetAllDirty();
    }

    /// <summary>Copies the node's own values, but not its parent.</summary>
    public FixTransformNode(FixTransformNode node)
    {
        Name = node.Name;
        localPosition = node.localPosition;
        localRotation = node.localRotation;
        localScale = node.localScale;
        space = node.space;
        SetAllDirty();
    }

    public virtual void OnHierarchyChanged() { }
    public virtual void OnLocalChanged(SpatialDataType type, ChangeSource source) { }
    public virtual void OnLocalChangedAll(SpatialDataType type, ChangeSource source) { }

    public virtual SVector3 GetLocalPosition() => localPosition;
    public virtual SFixQuaternion GetLocalRotation() => localRotation;
    public virtual SVector3 GetLocalScale() => localScale;

    public void SetLocalPosition(SVector3 value, bool notify)
    {
        // Stored before the hook runs, so that an override already reads the new value.
        localPosition = value;
        if (notify)
            OnLocalChanged(SpatialDataType.e_SpatialDataType_Position, ChangeSource.None);
    }

    public virtual void SetLocalRotation(SFixQuaternion value, bool notify)
    {
        localRotation = value;
        if (notify)
            OnLocalChangedAll(SpatialDataType.e_SpatialDataType_Both, ChangeSource.None);
    }

    /// <summary>
    /// Has no `notify` switch: every call reaches the hook, with the same arguments as a rotation
    /// change.
    /// </summary>
    public virtual void SetLocalScale(SVector3 value)
    {
        localScale = value;
        OnLocalChangedAll(SpatialDataType.e_SpatialDataType_Both, ChangeSource.None);
    }

    public virtual void NotifyParent() => parent?.OnHierarchyChanged();

    public virtual void MarkDirty() => SetAllDirty();

    void SetAllDirty() => positionDirty = rotationDirty = scaleDirty = true;

    public bool IsAbsolute() => space == TransformSpace.Absolute;

    public void SetSpace(TransformSpace value)
    {
        space = value;
        NotifyParent();
    }

    /// <summary>Keeps a copy: later changes to the given node have no effect on this one.</summary>
    public void SetParent(FixTransformNode? value)
    {
        // The copy has no parent itself, so a grandparent adds nothing to the world values. Null
        // detaches the node.
        parent = value == null ? null : new FixTransformNode(value);
        OnHierarchyChanged();
    }

    public FixTransformNode CopyOfParent() =>
        new(parent ?? throw new InvalidOperationException($"The node {Name} has no parent to copy."));

    /// <summary>
    /// Null makes the world getters return the local values. An absolute node keeps its parent,
    /// which counts again once the space is relative.
    /// </summary>
    FixTransformNode? Origin => IsAbsolute() ? null : parent;

    public virtual SVector3 GetWorldScale()
    {
        if (scaleDirty)
        {
            worldScale = Origin is { } origin ? origin.GetWorldScale() * localScale : localScale;
            scaleDirty = false;
        }
        return worldScale;
    }

    public virtual SFixQuaternion GetWorldRotation()
    {
        if (rotationDirty)
        {
            // The parent's rotation stands on the left, so the local one applies first.
            // Normalizing removes the rounding error of the fixed-point product.
            worldRotation = Origin is { } origin ? (origin.GetWorldRotation() * localRotation).Normalized() : localRotation;
            rotationDirty = false;
        }
        return worldRotation;
    }

    public virtual SVector3 GetWorldPosition()
    {
        if (positionDirty)
        {
            // With an unrotated parent at (10, 0, 0) and scale 2, local (1, 0, 0) becomes (2, 0,
            // 0), then (12, 0, 0).
            worldPosition = Origin is { } origin
                ? origin.GetWorldRotation() * (origin.GetWorldScale() * localPosition) + origin.GetWorldPosition()
                : localPosition;
            positionDirty = false;
        }
        return worldPosition;
    }
}
