namespace Game;

/// <summary>A card that the player drags with the mouse, and what he drags with it: whoever it is let go over gets
/// that.</summary>
public sealed class CardDragDropManager
{
    static CardDragDropManager? _inst;

    Widget? _agent;
    object? _sourceData;
    bool wasTouchable;

    public static CardDragDropManager inst => _inst ??= new();

    /// <summary>The card; null when none is dragged.</summary>
    public Widget? dragAgent => _agent.Alive();
    public bool dragging => dragAgent != null;

    /// <summary>Takes the card itself, not a copy: bringing it back or hiding it is the matter of whoever it is dropped
    /// on.</summary>
    public void StartDrag(Widget? source, object? sourceData, int touchPointID = 0)
    {
        if (source == null)
        {
            Log.Error("脱拽复制的对象为空"); // nothing to drag a copy of
            return;
        }
        if (dragging || Input.Pointers.FirstOrDefault(one => one.Id == touchPointID) is not { Held: true } pointer) return;
        (_agent, _sourceData, wasTouchable) = (source, sourceData, source.Touchable);
        // What lies under the card has to feel the pointer.
        (source.Visible, source.Touchable, source.Pivot) = (true, false, new(0.5f));
        source.Node.Index = int.MaxValue;
        source.Node.Touched += Follow;
        pointer.Target = source.Node;
        Follow(pointer);
    }

    void Follow(Pointer pointer)
    {
        if (dragAgent is not { } card) return;
        if (pointer.Step == PointerStep.Up)
        {
            object? data = _sourceData;
            Cancel();
            for (Node? at = pointer.Under; at != null; at = at.Parent)
                if (at.Find<Widget>() is { Dropped: { } dropped } target)
                {
                    target.Focused = true;
                    dropped(data);
                    return;
                }
        }
        else if (card.Node.Parent?.Find<Widget>() is { } parent) card.At = parent.ToLocal(pointer.Screen);
    }

    /// <summary>The card stays where it is.</summary>
    public void Cancel()
    {
        if (dragAgent is { } card)
        {
            card.Node.Touched -= Follow;
            card.Touchable = wasTouchable;
        }
        (_agent, _sourceData) = (null, null);
    }
}
