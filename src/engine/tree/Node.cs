using System.Buffers;

namespace Engine;

/// <summary>A node of the scene tree: the ball, a camera, a button, a name over a player's head. Without a parent it is added to
/// the scene.</summary>
public sealed class Node
{
    static readonly List<Node> noChildren = [];

    readonly List<Component> components = [];
    List<Node> children = noChildren;
    Node? parent;
    Vector3 position, scale = Vector3.One;
    Quaternion rotation = Quaternion.Identity;
    Matrix4x4 world;
    bool isWorldValid, active = true;
    float childScale = 1;

    public Node(string name = "", Node? parent = null)
    {
        Name = name;
        parent ??= App.Scene;
        if (!parent.IsAlive) Log.Error($"{name} was added to {parent.Path}, which has been destroyed.");
        this.parent = parent;
        parent.AddChild(this);
        ActiveInTree = parent.ActiveInTree;
    }

    Node() { }

    /// <summary>Creates a node without a parent.</summary>
    internal static Node CreateRoot(string name, bool active = true) => new() { Name = name, Active = active };

    public string Name { get; set; } = "";
    public string Tag { get; set; } = "";
    public int Layer { get; set; }
    public Motions? Motions { get; set; }
    public Action<Pointer>? Touched { get; set; }
    internal Dictionary<string, Tween>? PlayingMotions;

    public bool IsAlive { get; private set; } = true;
    public Node? Parent => parent;
    public IReadOnlyList<Node> Children => children;
    public IReadOnlyList<Component> Components => components;
    public string Path => parent == null || parent == App.Root ? Name : parent.Path + "/" + Name;

    /// <summary>Index among its siblings; later ones are drawn over earlier ones.</summary>
    public int Index
    {
        get => parent?.children.IndexOf(this) ?? 0;
        set
        {
            if (parent == null) return;
            parent.children.Remove(this);
            parent.children.Insert(Math.Clamp(value, 0, parent.children.Count), this);
        }
    }

    /// <summary>Whether the node and everything below it is drawn and updated.</summary>
    public bool Active
    {
        get => active;
        set
        {
            if (active == value) return;
            active = value;
            UpdateActive();
        }
    }

    public bool ActiveInTree { get; private set; } = true;

    public Vector3 Position
    {
        get => position;
        set { position = value; InvalidateWorld(); }
    }

    public Quaternion Rotation
    {
        get => rotation;
        set { rotation = Quaternion.Normalize(value); InvalidateWorld(); }
    }

    public Vector3 Scale
    {
        get => scale;
        set { scale = value; InvalidateWorld(); }
    }

    /// <summary>Rotation as pitch, yaw and roll, in degrees.</summary>
    public Vector3 Angles
    {
        get => Maths.ToAngles(rotation);
        set => Rotation = Maths.FromAngles(value);
    }

    public Matrix4x4 World
    {
        get
        {
            if (isWorldValid) return world;
            world = Matrix4x4.CreateScale(scale) * Matrix4x4.CreateFromQuaternion(rotation);
            world.Translation = position;
            if (parent != null && !IgnoresParentTransform) world *= parent.ChildTransform;
            isWorldValid = true;
            return world;
        }
    }

    public Vector3 WorldPosition
    {
        get => World.Translation;
        set => Position = parent == null ? value : Vector3.Transform(value, Maths.Invert(parent.ChildTransform));
    }

    public Quaternion WorldRotation
    {
        get => parent == null || IgnoresParentTransform ? rotation : parent.WorldRotation * rotation;
        set => Rotation = parent == null ? value : Quaternion.Inverse(parent.WorldRotation) * value;
    }

    public Vector3 WorldAngles
    {
        get => Maths.ToAngles(WorldRotation);
        set => WorldRotation = Maths.FromAngles(value);
    }

    public Vector3 Forward => Vector3.Transform(Vector3.UnitZ, WorldRotation);

    /// <summary>The transform that children are relative to. Outside of a canvas, widgets use 100 pixels per metre.</summary>
    internal Matrix4x4 ChildTransform => childScale == 1 ? World : Matrix4x4.CreateScale(childScale) * World;

    internal float ChildScale { set { childScale = value; InvalidateWorld(); } }

    /// <summary>Whether the transforms of its parents are ignored: a canvas covers the screen, wherever its node is in the
    /// tree.</summary>
    internal bool IgnoresParentTransform { get; set; }

    /// <summary>Moves the node to another parent. `keepWorldTransform`: keeps its position in the world.</summary>
    public void Move(Node? to, bool keepWorldTransform = false)
    {
        to ??= App.Scene;
        if (to == parent) return;
        if (to.IsSameOrBelow(this)) { Log.Error($"{Path} cannot be moved below itself."); return; }
        Matrix4x4 at = World;
        Quaternion worldRotation = WorldRotation;
        parent?.children.Remove(this);
        parent = to;
        to.AddChild(this);
        if (keepWorldTransform)
        {
            Matrix4x4 local = at * Maths.Invert(to.ChildTransform);
            position = local.Translation;
            rotation = Quaternion.Normalize(Quaternion.Inverse(to.WorldRotation) * worldRotation);
            scale = new(GetRowLength(local, 0), GetRowLength(local, 1), GetRowLength(local, 2));
        }
        InvalidateWorld();
        foreach (Component component in All<Component>()) component.OnParentChanged();
        UpdateActive();
        static float GetRowLength(in Matrix4x4 m, int i) => new Vector3(m[i, 0], m[i, 1], m[i, 2]).Length();
    }

    /// <summary>Adds a component. `set` runs before its `OnCreate`.</summary>
    public T Add<T>(Action<T>? set = null) where T : Component, new()
    {
        T component = new();
        Attach(component);
        set?.Invoke(component);
        component.Create();
        return component;
    }

    internal void Attach(Component component)
    {
        component.Node = this;
        components.Add(component);
    }

    internal void Detach(Component component) => components.Remove(component);

    /// <summary>Returns all nodes or components of this type, here and below, including inactive ones.</summary>
    public IEnumerable<T> All<T>() where T : class
    {
        if (this is T self) yield return self;
        foreach (Component component in components.ToArray())
            if (component is T found) yield return found;
        foreach (Node child in children.ToArray())
            foreach (T found in child.All<T>())
                yield return found;
    }

    /// <summary>Finds a node or component by its path: "Body/Head", "../Ball", or "" for this node.</summary>
    public T? Find<T>(string path = "") where T : class
    {
        Node? at = this;
        ReadOnlySpan<char> rest = path;
        while (rest.Length > 0 && at != null)
        {
            int end = rest.IndexOf('/');
            ReadOnlySpan<char> name = end < 0 ? rest : rest[..end];
            rest = end < 0 ? default : rest[(end + 1)..];
            at = name is ".." ? at.parent : at.FindChild(name);
        }
        if (at == null) return null;
        if (at is T node) return node;
        foreach (Component component in at.components)
            if (component is T found) return found;
        return null;
    }

    public Node? Find(string path) => Find<Node>(path);

    /// <summary>Returns the nearest component of this type, here or above, that passes the test.</summary>
    internal T? FindUpwards<T>(Predicate<T>? test = null) where T : Component
    {
        for (Node? node = this; node != null; node = node.parent)
            if (node.Find<T>() is { } found && test?.Invoke(found) != false) return found;
        return null;
    }

    /// <summary>Like `Find`, but never null: if nothing is found, logs it once and returns a stand-in that does
    /// nothing.</summary>
    public T Require<T>(string path = "") where T : class
    {
        if (Find<T>(path) is { } found) return found;
        Log.WarnOnce($"{Path} has no {typeof(T).Name}{(path == "" ? "" : $" \"{path}\"")}.");
        Node standIn = new("missing", App.Detached);
        if (standIn is T node) return node;
        var component = (Component)Activator.CreateInstance(typeof(T), true)!;
        standIn.Attach(component);
        component.Create();
        return (T)(object)component;
    }

    /// <summary>Whether this is `top` or a node below it.</summary>
    internal bool IsSameOrBelow(Node top)
    {
        for (Node? at = this; at != null; at = at.parent)
            if (at == top) return true;
        return false;
    }

    Node? FindChild(ReadOnlySpan<char> name)
    {
        foreach (Node child in children)
            if (name.SequenceEqual(child.Name)) return child;
        return null;
    }

    /// <summary>Plays a motion of this node, by default its first one.</summary>
    public Tween Play(string motion = "", int times = 1, float delay = 0) => Engine.Motions.Play(this, motion, times, delay);

    public void Stop(string motion = "") => Engine.Motions.Stop(this, motion);

    /// <summary>Destroys the node at once, with everything below it.</summary>
    public void Destroy()
    {
        if (!IsAlive || this == App.Root) return;
        foreach (Node child in children.ToArray()) child.Destroy();
        foreach (Component component in components.ToArray()) component.Destroy();
        IsAlive = false;
        ActiveInTree = false;
        parent?.children.Remove(this);
        parent = null;
        Tween.StopAll(this);
    }

    public override string ToString() => Path;

    void AddChild(Node child)
    {
        if (children == noChildren) children = [];
        children.Add(child);
    }

    void InvalidateWorld()
    {
        if (!isWorldValid) return;
        isWorldValid = false;
        foreach (Node child in children) child.InvalidateWorld();
    }

    void UpdateActive()
    {
        bool isActive = IsAlive && active && (parent?.ActiveInTree ?? true);
        if (isActive == ActiveInTree) return;
        ActiveInTree = isActive;
        ForEachCopied(components, static component => component.UpdateRunning());
        ForEachCopied(children, static child => child.UpdateActive());
    }

    /// <summary>Iterates over a copy, as the callbacks may change the list. The copy is pooled: in a match players and effects
    /// appear or vanish in nearly every tick, and new copies for all their bones would soon trigger the garbage
    /// collector.</summary>
    static void ForEachCopied<T>(List<T> all, Action<T> call)
    {
        int count = all.Count;
        if (count == 0) return;
        T[] copy = ArrayPool<T>.Shared.Rent(count);
        all.CopyTo(copy);
        for (int i = 0; i < count; i++) call(copy[i]);
        ArrayPool<T>.Shared.Return(copy, true);
    }
}

public static class AliveExtensions
{
    /// <summary>The component, or null once it is destroyed.</summary>
    public static T? Alive<T>(this T? x) where T : Component => x is { IsAlive: true } ? x : null;

    public static Node? Alive(this Node? x) => x is { IsAlive: true } ? x : null;
}
