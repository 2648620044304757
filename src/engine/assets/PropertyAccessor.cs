using System.Globalization;
using System.Reflection;

namespace Engine;

/// <summary>Accesses a property of an object by its path, as layouts and motions do: "at", "material.color",
/// "position.y".</summary>
sealed class PropertyAccessor
{
    const BindingFlags memberFlags = BindingFlags.Instance | BindingFlags.Public | BindingFlags.IgnoreCase;

    static readonly Dictionary<(Type, string), (Type? Found, int AssemblyCount)> typesByName = [];
    static readonly Dictionary<(Type, string), MemberInfo?> memberCache = [];

    object owner;
    readonly MemberInfo? info;
    readonly PropertyAccessor? container;
    readonly Material? material;
    internal readonly string Name;
    internal readonly Type Type;

    PropertyAccessor(object owner, MemberInfo info, PropertyAccessor? container)
    {
        this.owner = owner;
        this.info = info;
        this.container = container;
        Name = info.Name;
        Type = info is PropertyInfo property ? property.PropertyType : ((FieldInfo)info).FieldType;
    }

    /// <summary>Accesses a value of the material's shader.</summary>
    PropertyAccessor(Material material, string name)
    {
        owner = material;
        this.material = material;
        Name = name;
        Type = typeof(Color);
    }

    /// <summary>Finds a subclass of `T` by its name, in the engine or the game.</summary>
    internal static Type? FindType<T>(string name)
    {
        if (typesByName.TryGetValue((typeof(T), name), out var known) && known.Found != null) return known.Found;
        Assembly[] all = AppDomain.CurrentDomain.GetAssemblies();
        // Searches for a missing type again only if further assemblies have been loaded since.
        if (known.AssemblyCount == all.Length) return null;
        string engine = typeof(PropertyAccessor).Assembly.GetName().Name!;
        Type? found = all
            .Where(assembly => assembly.GetName().Name == engine
                || assembly.GetReferencedAssemblies().Any(other => other.Name == engine))
            .SelectMany(assembly => assembly.GetTypes())
            .FirstOrDefault(type => type.Name == name && !type.IsAbstract && type.IsSubclassOf(typeof(T)));
        typesByName[(typeof(T), name)] = (found, all.Length);
        return found;
    }

    /// <summary>Finds a property by its path. A node's own properties come first, then those of its components.</summary>
    internal static PropertyAccessor? Find(object target, string path)
    {
        string[] names = path.Split('.');
        object at = target;
        PropertyAccessor? member = null;
        for (int i = 0; i < names.Length; i++)
        {
            if (member != null)
            {
                if (member.Read() is not { } value) return null;
                at = value;
            }
            PropertyAccessor? next = FindMember(at, names[i], member);
            if (next == null && at is Node node)
                foreach (Component component in node.Components)
                    if ((next = FindMember(component, names[i], null)) != null) break;
            if (next == null) return null;
            member = next;
        }
        return member;
    }

    static PropertyAccessor? FindMember(object at, string name, PropertyAccessor? container)
    {
        Type type = at.GetType();
        if (!memberCache.TryGetValue((type, name), out MemberInfo? info))
        {
            info = type.GetProperties(memberFlags)
                .FirstOrDefault(property => property.Name.Equals(name, StringComparison.OrdinalIgnoreCase) && property.CanRead);
            info ??= type.GetFields(memberFlags)
                .FirstOrDefault(field => field.Name.Equals(name, StringComparison.OrdinalIgnoreCase));
            memberCache[(type, name)] = info;
        }
        if (info != null) return new(at, info, type.IsValueType ? container : null);
        return at is Material material ? new(material, name) : null;
    }

    /// <summary>Whether both access the same property of the same object.</summary>
    internal bool Same(PropertyAccessor other) => info == other.info && Name == other.Name
        && (container == null ? ReferenceEquals(owner, other.owner) : other.container != null && container.Same(other.container));

    internal bool IsReference => IsReferenceType(Type);

    internal static bool IsReferenceType(Type type) => type == typeof(Node) || type.IsSubclassOf(typeof(Component))
        || type.IsSubclassOf(typeof(Delegate)) || type.IsArray && IsReferenceType(type.GetElementType()!);

    internal object? Read()
    {
        if (container != null) owner = container.Read()!;
        return material != null ? material.Get(Name)
            : info is PropertyInfo property ? property.GetValue(owner) : ((FieldInfo)info!).GetValue(owner);
    }

    internal void Set(object? value)
    {
        if (material != null) { material.Set(Name, (Color)value!); return; }
        if (container != null) owner = container.Read()!;
        if (info is PropertyInfo { CanWrite: false }) throw new ArgumentException($"{Name} is read-only.");
        if (info is PropertyInfo property) property.SetValue(owner, value);
        else ((FieldInfo)info!).SetValue(owner, value);
        // If a part of a vector was changed, writes the whole vector back to its property.
        container?.Set(owner);
    }

    internal object? Parse(string text, Node at) => Parse(Type, text, at);

    internal static object? Parse(Type type, string text, Node at)
    {
        if (Nullable.GetUnderlyingType(type) is { } bare) type = bare;
        if (type == typeof(string))
            return text.Length > 1 && text[0] == '@' ? Text.Translate?.Invoke(text[1..]) ?? text[1..] : text;
        if (type == typeof(float)) return ParseNumber(text);
        if (type == typeof(int)) return int.Parse(text, CultureInfo.InvariantCulture);
        if (type == typeof(double)) return double.Parse(text, CultureInfo.InvariantCulture);
        if (type == typeof(bool)) return bool.Parse(text);
        if (type.IsEnum) return Enum.Parse(type, text, true);
        if (type == typeof(Color) && Colors.TryParse(text, out Color color)) return color;
        if (type == typeof(Quaternion)) return Maths.FromAngles((Vector3)Parse(typeof(Vector3), text, at)!);
        if (type == typeof(Vector2) || type == typeof(Vector3) || type == typeof(Vector4))
        {
            float[] numbers = [.. text.Split(',').Select(ParseNumber)];
            // A single number sets all parts: scale=2. Missing ones are 0.
            if (numbers.Length == 1 && type != typeof(Vector4)) numbers = [numbers[0], numbers[0], numbers[0]];
            Array.Resize(ref numbers, 4);
            if (type == typeof(Vector2)) return new Vector2(numbers);
            if (type == typeof(Vector3)) return new Vector3(numbers);
            return new Vector4(numbers);
        }
        if (type == typeof(System.Drawing.RectangleF))
            return text.Split(',').Select(ParseNumber).ToArray() is [var x, var y, var width, var height]
                ? new System.Drawing.RectangleF(x, y, width, height) : throw new FormatException();
        if (type == typeof(Texture) || type == typeof(Mesh) || type == typeof(Sound)) return Assets.Load(type, text);
        if (type == typeof(Font)) return Font.Of(text);
        if (type == typeof(Material)) return new Material { Shader = text };
        if (type == typeof(Node)) return at.Find<Node>(text) ?? LogMissing(at, text);
        if (type.IsSubclassOf(typeof(Component)))
            return at.Find<Node>(text)?.Components.FirstOrDefault(type.IsInstanceOfType) ?? LogMissing(at, text);
        if (type == typeof(Action)) return FindMethod(text, at);
        if (type.IsArray)
        {
            Type element = type.GetElementType()!;
            string[] parts = text.Split(element.IsValueType && element != typeof(int) && element != typeof(float) ? ';' : ',');
            Array all = Array.CreateInstance(element, parts.Length);
            for (int i = 0; i < parts.Length; i++) all.SetValue(Parse(element, parts[i], at), i);
            return all;
        }
        throw new FormatException();
    }

    static float ParseNumber(string text) => float.Parse(text, CultureInfo.InvariantCulture);

    static object? LogMissing(Node at, string text)
    {
        Log.WarnOnce($"{at.Path} refers to \"{text}\", which does not exist.");
        return null;
    }

    /// <summary>Finds the method for a text like "ClickToSkip.OnClickToSkip", in the nearest component of this class, here or
    /// above.</summary>
    static Action? FindMethod(string text, Node at)
    {
        if (text.Split('.') is [var type, var name])
            for (Node? node = at; node != null; node = node.Parent)
                foreach (Component component in node.Components)
                    if (component.GetType().Name == type)
                    {
                        MethodInfo? found = component.GetType().GetMethod(name, memberFlags | BindingFlags.NonPublic, []);
                        if (found != null) return found.CreateDelegate<Action>(component);
                    }
        LogMissing(at, text);
        return null;
    }
}
