namespace Game;

/// <summary>Tweens for scripts, on numbers and positions. They end with the scripts.</summary>
public static class TweenUtils
{
    static Node? owner;

    /// <summary>Owns the tweens, so that destroying it ends them before the scripts close.</summary>
    static Node Owner => owner = owner.Alive() ?? new Node("script tweens", App.Root);

    public static void Clear() => owner.Alive()?.Destroy();

    public static Tween TweenFloat(float from, float to, float duration, Action<float> step) =>
        Tween.Run(Owner, duration, t => step(from + (to - from) * t), Ease.Linear);

    public static Tween TweenVector2(Vector2 from, Vector2 to, float duration, Action<Vector2> step) =>
        Tween.Run(Owner, duration, t => step(from + (to - from) * t));

    public static Tween TweenVector3(Vector3 from, Vector3 to, float duration, Action<Vector3> step) =>
        Tween.Run(Owner, duration, t => step(from + (to - from) * t));

    public static void SetEase(Tween tween, Ease ease) => tween.Ease = ease;

    /// <summary>Sets the function to call when the tween has ended. Scripts need not release their step function: the tween
    /// does.</summary>
    public static void OnComplete(Tween tween, Action call) => tween.Ended = call;
    public static void OnComplete(Tween tween, Action<object?> call, object? argument) => tween.Ended = () => call(argument);

    public static void SetDelay(Tween tween, float seconds) => tween.Delay(seconds);
    public static void SetLoops(Tween tween, float count) => SetLoops(tween, count, false);
    /// <summary>Repeats the tween. `yoyo`: every second loop runs backwards.</summary>
    public static void SetLoops(Tween tween, float count, bool yoyo) => tween.Loop((int)count, yoyo);

    /// <summary>Ends the tween together with this node or component.</summary>
    public static void SetTarget(Tween tween, object? target)
    {
        if (target is Node or Component) tween.Owner = target;
    }
}
