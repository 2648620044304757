using System.Collections;
using System.Reflection;
using static LuaFramework.Lua;

namespace LuaFramework;

/// <summary>The game's classes as scripts see them: their members are found by reflection when a script first uses
/// them.</summary>
sealed class ScriptMembers(ScriptEngine engine)
{
    const BindingFlags publicMembers = BindingFlags.Public | BindingFlags.Instance | BindingFlags.Static
        | BindingFlags.FlattenHierarchy;
    const int isMethod = 1, isProperty = 2, isConstant = 3;

    /// <summary>A class of the game as scripts see it. `Meta`: metatable of its objects. `Table`: what scripts get by the name of
    /// the class.</summary>
    internal sealed record Class(Type Type, int Meta, int Table);

    /// <summary>Lua table with the index of each class.</summary>
    readonly int classTables = engine.CreateWeakTable("k");
    readonly List<Class> classes = [];
    readonly Dictionary<Type, Class> classOf = [];
    readonly Dictionary<Type, ScriptMethod> delegates = [];

    /// <summary>Lua function that creates both tables of a class.</summary>
    internal int ClassMaker { private get; set; }

    /// <summary>Returns the class itself or its nearest base class that scripts can use. Without one, scripts can only store an
    /// object and pass it on.</summary>
    internal Class GetClass(Type type)
    {
        if (classOf.TryGetValue(type, out Class? known)) return known;
        Type? listed = type;
        while (listed != null && !ScriptClasses.Has(listed)) listed = listed.BaseType;
        listed ??= typeof(object);
        if (listed != type) return classOf[type] = GetClass(listed);
        nint state = engine.State;
        CheckStack(state, 10);
        RawGet(state, Registry, ClassMaker);
        Push(state, (double)classes.Count);
        Push(state, ScriptClasses.NameOf(type));
        PushBoolean(state, type.IsValueType && !type.IsEnum ? 1 : 0);
        classes.Add(known = new(type, 0, 0));
        engine.Call(state, 3, 2);
        int table = AddReference(state, -1), meta = AddReference(state, -2);
        RawGet(state, Registry, classTables);
        PushValue(state, -2);
        Push(state, (double)(classes.IndexOf(known) + 1));
        RawSet(state, -3);
        Pop(state, 3);
        return classOf[type] = classes[classes.IndexOf(known)] = new(type, meta, table);
    }

    internal void PushClass(nint state, Type type)
    {
        if (ScriptClasses.Has(type)) RawGet(state, Registry, GetClass(type).Table);
        else PushNil(state);
    }

    /// <summary>Returns the class that a script has passed, such as `Text` in Find(Text, "title"). `null`: the value is not a
    /// class.</summary>
    internal Type? FindClass(nint state, int index)
    {
        int number = FindNumber(classTables, state, index);
        return number == 0 ? null : classes[number - 1].Type;
    }

    /// <summary>Function for Lua with the arguments class, name, and whether a static member is meant. Returns the kind of member
    /// and one or two functions, or an error message.</summary>
    internal int FindMember(nint state, int count)
    {
        Type type = classes[(int)ToNumber(state, 1)].Type;
        string name = Type(state, 2) == Kind.String ? GetText(state, 2) : $"[{engine.Converter.Read(state, 2)}]",
            memberName = $"{ScriptClasses.NameOf(type)}.{name}";
        bool isStatic = ToBoolean(state, 3) != 0;
        if (type == typeof(object)) return Fault("This object can only be stored and passed on.");

        MemberInfo[] members = [.. type.GetMember(name, publicMembers).OrderByDescending(member => Depth(member.DeclaringType!))
            .ThenBy(member => member.MetadataToken)];
        List<MethodBase> methods = [.. ScriptClasses.GetScriptMethods(type).Where(method => method.Name == name),
            .. members.OfType<MethodInfo>().Where(IsAllowed)];
        if (name == "New" && methods.Count == 0) methods.AddRange(type.GetConstructors());
        if (methods.Count == 0 && GetEventAccessor(type, name) is { } listen) methods.Add(listen);
        if (methods.Count > 0)
        {
            Push(state, (double)isMethod);
            engine.PushFunction(state, new ScriptMethod(engine, memberName, methods).Call);
            return 2;
        }
        // Structs can be created without a constructor, too.
        if (name == "New" && type.IsValueType && !type.IsEnum)
        {
            Push(state, (double)isMethod);
            engine.PushFunction(state, (from, _) => PushResult(from, Activator.CreateInstance(type)));
            return 2;
        }
        foreach (MemberInfo member in members)
        {
            if (member is FieldInfo { IsLiteral: true } constant)
            {
                if (!isStatic) continue;
                Push(state, (double)isConstant);
                PushResult(state, type.IsEnum ? constant.Name : constant.GetRawConstantValue());
                return 2;
            }
            // Objects also have the static members of their class.
            if (GetAccess(member, type) is { } access && (access.Static || !isStatic))
                return PushProperty(state, type, memberName, access);
        }
        MemberInfo? similar = type.GetMembers(publicMembers)
            .FirstOrDefault(member => member.Name.Equals(name, StringComparison.OrdinalIgnoreCase));
        string other = similar != null && similar.Name != name ? $", but \"{similar.Name}\"" : "";
        return Fault($"{ScriptClasses.NameOf(type)} has no \"{name}\"{other}.");

        int Fault(string text)
        {
            Push(state, text);
            return 1;
        }
    }

    /// <summary>Reads and writes a field or property. `Get` or `Set` is null if that is not possible.</summary>
    sealed record Access(Type Kind, bool Static, Func<object?, object?>? Get, Action<object?, object?>? Set);

    static Access? GetAccess(MemberInfo member, Type type)
    {
        return member switch
        {
            FieldInfo field => new(field.FieldType, field.IsStatic, field.GetValue,
                field.IsInitOnly || type.IsValueType ? null : field.SetValue),
            PropertyInfo property when property.GetIndexParameters().Length == 0 => new(property.PropertyType,
                (property.GetMethod ?? property.SetMethod)!.IsStatic,
                property.GetMethod is { IsPublic: true } get ? MethodInvoker.Create(get).Invoke : null,
                property.SetMethod is { IsPublic: true } set && !type.IsValueType && !IsInitOnly(set)
                    ? Setter(MethodInvoker.Create(set)) : null),
            _ => null,
        };

        static bool IsInitOnly(MethodInfo set) => set.ReturnParameter.GetRequiredCustomModifiers().Length > 0;
        static Action<object?, object?> Setter(MethodInvoker set) => (self, value) => set.Invoke(self, value);
    }

    /// <summary>Pushes the kind of member, its getter and its setter.</summary>
    int PushProperty(nint state, Type type, string memberName, Access access)
    {
        Push(state, (double)isProperty);
        if (access.Get == null) PushNil(state);
        else engine.PushFunction(state, (from, _) =>
            PushResult(from, access.Get(access.Static ? null : GetSelf(from, type, memberName))));
        Action<object?, object?>? write = access.Set
            ?? (access.Get != null && !access.Kind.IsArray && access.Kind.IsAssignableTo(typeof(IList)) ? Fill : null);
        if (write == null) PushNil(state);
        else engine.PushFunction(state, (from, given) =>
        {
            string why = "";
            object? self = access.Static ? null : GetSelf(from, type, memberName);
            if (!engine.Converter.TryRead(from, given, access.Kind, false, out object? value, ref why))
                throw new ScriptException($"{memberName}: {why}.");
            write(self, value);
            return 0;
        });
        return 3;

        // Assigning a table to a read-only list replaces the items of the list.
        void Fill(object? self, object? value)
        {
            var list = (IList)access.Get!(self)!;
            list.Clear();
            foreach (object? item in (IEnumerable?)value ?? Array.Empty<object>()) list.Add(item);
        }
    }

    static int Depth(Type type)
    {
        int depth = 0;
        for (Type? at = type; at != null; at = at.BaseType) depth++;
        return depth;
    }

    /// <summary>Whether scripts can call a method. Of the methods of `object`, they can only call `ToString`: the others would
    /// give access to .NET.</summary>
    static bool IsAllowed(MethodInfo method) => (!method.IsSpecialName || method.Name.StartsWith("op_"))
        && (method.GetBaseDefinition().DeclaringType != typeof(object) || method.Name == "ToString");

    /// <summary>Finds the method that adds or removes an event handler: `AddUpdate` and `RemoveUpdate` for the event
    /// `Update`.</summary>
    static MethodInfo? GetEventAccessor(Type type, string name) =>
        name.StartsWith("Add") ? type.GetEvent(name[3..], publicMembers)?.AddMethod
        : name.StartsWith("Remove") ? type.GetEvent(name[6..], publicMembers)?.RemoveMethod : null;

    object GetSelf(nint state, Type type, string memberName)
    {
        object? self = Type(state, 1) == Kind.Userdata ? engine.Objects.GetLive(state, 1) : null;
        return type.IsInstanceOfType(self)
            ? self! : throw new ScriptException($"{memberName} was called on {engine.Converter.Describe(state, 1)}.");
    }

    /// <summary>Function for Lua that calls a delegate of the game.</summary>
    internal int CallDelegate(nint state, int count)
    {
        if (engine.Objects.GetLive(state, 1) is not Delegate function)
            throw new ScriptException($"{engine.Converter.Describe(state, 1)} is not a function.");
        if (!delegates.TryGetValue(function.GetType(), out ScriptMethod? method))
            delegates[function.GetType()] = method = new(engine, "The function", [function.GetType().GetMethod("Invoke")!]);
        return method.Call(state, count);
    }

    int PushResult(nint state, object? value)
    {
        engine.Converter.Push(state, value);
        return 1;
    }
}
