namespace Game;

/// <summary>Drag and drop of a card: the widget that it is dropped on receives the card's data.</summary>
public sealed class CardDragDropManager
{
    static CardDragDropManager? instance;

    Widget? draggedCard;
    object? draggedData;
    bool wasTouchable;

    public static CardDragDropManager inst => instance ??= new();

    /// <summary>The card being dragged, or null.</summary>
    public Widget? dragAgent => draggedCard.Alive();
    public bool dragging => dragAgent != null;

    /// <summary>Starts to drag a card: the widget itself, not a copy. The code that handles the drop has to move it back or hide
    /// it.</summary>
    public void StartDrag(Widget? source, object? sourceData, int touchPointID = 0)
    {
        if (source == null)
        {
            Log.Error("脱拽复制的对象为空"); // the dragged object is null
            return;
        }
        if (dragging || Input.Pointers.FirstOrDefault(candidate => candidate.Id == touchPointID) is not { Held: true } pointer)
            return;
        (draggedCard, draggedData, wasTouchable) = (source, sourceData, source.Touchable);
        // Widgets under the card must receive the pointer events.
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
            object? data = draggedData;
            Cancel();
            for (Node? at = pointer.Hovered; at != null; at = at.Parent)
                if (at.Find<Widget>() is { Dropped: { } dropped } target)
                {
                    target.Focused = true;
                    dropped(data);
                    return;
                }
        }
        else if (card.Node.Parent?.Find<Widget>() is { } parent) card.At = parent.ToLocal(pointer.Screen);
    }

    /// <summary>Ends the drag and leaves the card where it is.</summary>
    public void Cancel()
    {
        if (dragAgent is { } card)
        {
            card.Node.Touched -= Follow;
            card.Touchable = wasTouchable;
        }
        (draggedCard, draggedData) = (null, null);
    }
}
