using System.Collections;
using System.Reflection;
using static LuaFramework.Lua;

namespace LuaFramework;

/// <summary>Members of the game's classes, found by reflection when a script first uses them.</summary>
public sealed partial class ScriptEngine
{
    const BindingFlags anything = BindingFlags.Public | BindingFlags.Instance | BindingFlags.Static
        | BindingFlags.FlattenHierarchy;
    const int isOperation = 1, isProperty = 2, isConstant = 3;

    sealed record Class(Type Type, int Meta, int Face);

    readonly int faces;
    readonly List<Class> classes = [];
    readonly Dictionary<Type, Class> classOf = [];

    /// <summary>The class itself or its nearest base class that scripts can use. Without one, scripts can only store an object
    /// and pass it on.</summary>
    Class ClassFor(Type type)
    {
        if (classOf.TryGetValue(type, out Class? known)) return known;
        Type? listed = type;
        while (listed != null && !ScriptClasses.Has(listed)) listed = listed.BaseType;
        listed ??= typeof(object);
        if (listed != type) return classOf[type] = ClassFor(listed);
        nint state = now;
        CheckStack(state, 10);
        RawGet(state, Registry, classMaker);
        Lua.Push(state, (double)classes.Count);
        Lua.Push(state, ScriptClasses.NameOf(type));
        PushBoolean(state, type.IsValueType && !type.IsEnum ? 1 : 0);
        classes.Add(known = new(type, 0, 0));
        Protected(state, 3, 2);
        int face = Hold(state, -1), meta = Hold(state, -2);
        RawGet(state, Registry, faces);
        PushValue(state, -2);
        Lua.Push(state, (double)(classes.IndexOf(known) + 1));
        RawSet(state, -3);
        Pop(state, 3);
        return classOf[type] = classes[classes.IndexOf(known)] = new(type, meta, face);
    }

    void PushClass(nint state, Type type)
    {
        if (ScriptClasses.Has(type)) RawGet(state, Registry, ClassFor(type).Face);
        else PushNil(state);
    }

    Type? ClassOf(nint state, int index)
    {
        int number = NumberIn(faces, state, index);
        return number == 0 ? null : classes[number - 1].Type;
    }

    /// <summary>Lua function with the arguments class, name and whether a static member is meant. Returns the kind of member and
    /// one or two functions, or an error message.</summary>
    int FindMember(nint state, int count)
    {
        Type type = classes[(int)ToNumber(state, 1)].Type;
        string name = Type(state, 2) == Kind.String ? Text(state, 2) : $"[{Read(state, 2)}]",
            called = $"{ScriptClasses.NameOf(type)}.{name}";
        bool ofClass = ToBoolean(state, 3) != 0;
        if (type == typeof(object)) return Fault("This object can only be stored and passed on.");

        MemberInfo[] members = [.. type.GetMember(name, anything).OrderByDescending(one => Depth(one.DeclaringType!))
            .ThenBy(one => one.MetadataToken)];
        List<MethodBase> methods = [.. ScriptClasses.More(type).Where(one => one.Name == name),
            .. members.OfType<MethodInfo>().Where(Open)];
        if (name == "New" && methods.Count == 0) methods.AddRange(type.GetConstructors());
        if (methods.Count == 0 && Event(type, name) is { } listen) methods.Add(listen);
        if (methods.Count > 0)
        {
            Form[] forms = [.. methods.Select(one => new Form(one))];
            Lua.Push(state, (double)isOperation);
            PushCall(state, (from, given) => Invoke(from, given, forms, called));
            return 2;
        }
        // Structs can be created without a constructor, too.
        if (name == "New" && type.IsValueType && !type.IsEnum)
        {
            Lua.Push(state, (double)isOperation);
            PushCall(state, (from, _) => { Push(from, Activator.CreateInstance(type)); return 1; });
            return 2;
        }
        foreach (MemberInfo member in members)
        {
            if (member is FieldInfo { IsLiteral: true } constant)
            {
                if (!ofClass) continue;
                Lua.Push(state, (double)isConstant);
                Push(state, type.IsEnum ? constant.Name : constant.GetRawConstantValue());
                return 2;
            }
            // Objects also have the static members of their class.
            if (AccessTo(member, type) is { } access && (access.Static || !ofClass))
                return PushProperty(state, type, called, access);
        }
        MemberInfo? near = type.GetMembers(anything)
            .FirstOrDefault(one => one.Name.Equals(name, StringComparison.OrdinalIgnoreCase));
        string other = near != null && near.Name != name ? $", but \"{near.Name}\"" : "";
        return Fault($"{ScriptClasses.NameOf(type)} has no \"{name}\"{other}.");

        int Fault(string text)
        {
            Lua.Push(state, text);
            return 1;
        }
    }

    /// <summary>How to read and write a field or property. Null: not possible.</summary>
    sealed record Access(Type Kind, bool Static, Func<object?, object?>? Get, Action<object?, object?>? Set);

    static Access? AccessTo(MemberInfo member, Type type)
    {
        return member switch
        {
            FieldInfo field => new(field.FieldType, field.IsStatic, field.GetValue,
                field.IsInitOnly || type.IsValueType ? null : field.SetValue),
            PropertyInfo property when property.GetIndexParameters().Length == 0 => new(property.PropertyType,
                (property.GetMethod ?? property.SetMethod)!.IsStatic,
                property.GetMethod is { IsPublic: true } get ? MethodInvoker.Create(get).Invoke : null,
                property.SetMethod is { IsPublic: true } set && !type.IsValueType && !Once(set)
                    ? Setter(MethodInvoker.Create(set)) : null),
            _ => null,
        };

        static bool Once(MethodInfo set) => set.ReturnParameter.GetRequiredCustomModifiers().Length > 0;
        static Action<object?, object?> Setter(MethodInvoker set) => (self, value) => set.Invoke(self, value);
    }

    /// <summary>Pushes the kind of member, its getter and its setter.</summary>
    int PushProperty(nint state, Type type, string called, Access it)
    {
        Lua.Push(state, (double)isProperty);
        if (it.Get == null) PushNil(state);
        else PushCall(state, (from, _) =>
        {
            Push(from, it.Get(it.Static ? null : Self(from, type, called)));
            return 1;
        });
        Action<object?, object?>? write = it.Set
            ?? (it.Get != null && !it.Kind.IsArray && it.Kind.IsAssignableTo(typeof(IList)) ? Fill : null);
        if (write == null) PushNil(state);
        else PushCall(state, (from, given) =>
        {
            string why = "";
            object? self = it.Static ? null : Self(from, type, called);
            if (!TryRead(from, given, it.Kind, false, out object? value, ref why))
                throw new ScriptException($"{called}: {why}.");
            write(self, value);
            return 0;
        });
        return 3;

        // Assigning a table to a read-only list replaces the items of the list.
        void Fill(object? self, object? value)
        {
            var list = (IList)it.Get!(self)!;
            list.Clear();
            foreach (object? one in (IEnumerable?)value ?? Array.Empty<object>()) list.Add(one);
        }
    }

    static int Depth(Type type)
    {
        int depth = 0;
        for (Type? at = type; at != null; at = at.BaseType) depth++;
        return depth;
    }

    /// <summary>Of the methods of `object`, scripts only get `ToString`: the others would give access to .NET.</summary>
    static bool Open(MethodInfo method) => (!method.IsSpecialName || method.Name.StartsWith("op_"))
        && (method.GetBaseDefinition().DeclaringType != typeof(object) || method.Name == "ToString");

    /// <summary>AddUpdate and RemoveUpdate subscribe to the event Update.</summary>
    static MethodInfo? Event(Type type, string name) =>
        name.StartsWith("Add") ? type.GetEvent(name[3..], anything)?.AddMethod
        : name.StartsWith("Remove") ? type.GetEvent(name[6..], anything)?.RemoveMethod : null;

    object Self(nint state, Type type, string called)
    {
        object? self = Type(state, 1) == Kind.Userdata ? Held(state, 1) : null;
        return type.IsInstanceOfType(self)
            ? self! : throw new ScriptException($"{called} was called on {Name(state, 1, Type(state, 1))}.");
    }

    /// <summary>One overload of a method or constructor.</summary>
    sealed class Form
    {
        internal readonly MethodBase Method;
        internal readonly ParameterInfo[] Takes;
        internal readonly int Classes;
        internal readonly bool OnObject, Many;
        readonly MethodInvoker? method;
        readonly ConstructorInvoker? maker;
        Dictionary<Type, Form>? closed;

        internal Form(MethodBase from)
        {
            Method = from;
            Takes = from.GetParameters();
            Classes = from.IsGenericMethodDefinition ? from.GetGenericArguments().Length : 0;
            OnObject = !from.IsStatic && !from.IsConstructor;
            Many = Takes.Length > 0 && Takes[^1].IsDefined(typeof(ParamArrayAttribute)) && Takes[^1].ParameterType.IsArray;
            if (Classes > 0) return;
            if (from is ConstructorInfo constructor) maker = ConstructorInvoker.Create(constructor);
            else method = MethodInvoker.Create(from);
        }

        internal object? Run(object? self, object?[] values) =>
            maker != null ? maker.Invoke(values.AsSpan()) : method!.Invoke(self, values.AsSpan());

        /// <summary>The generic method with this type argument, as in Find(Text, "title"). Null if the type is not
        /// allowed.</summary>
        internal Form? For(Type type)
        {
            closed ??= [];
            if (closed.TryGetValue(type, out Form? known)) return known;
            try { return closed[type] = new(((MethodInfo)Method).MakeGenericMethod(type)); }
            catch (ArgumentException) { return null; }
        }

        public override string ToString()
        {
            IEnumerable<string> words = Enumerable.Repeat("class", Classes).Concat(Takes.Where(one => !one.IsOut)
                .Select(one => one.IsOptional ? $"[{Plain(Bare(one))} {one.Name}]" : $"{Plain(Bare(one))} {one.Name}"));
            return $"({string.Join(", ", words)})";
        }
    }

    /// <summary>Lua function that calls a delegate of the game.</summary>
    int CallDelegate(nint state, int count)
    {
        if (Held(state, 1) is not Delegate call) throw new ScriptException($"{Name(state, 1, Kind.Userdata)} is not a function.");
        if (!delegates.TryGetValue(call.GetType(), out Form[]? forms))
            delegates[call.GetType()] = forms = [new(call.GetType().GetMethod("Invoke")!)];
        return Invoke(state, count, forms, "The function");
    }

    readonly Dictionary<Type, Form[]> delegates = [];

    static Type Bare(ParameterInfo one) => one.ParameterType.IsByRef ? one.ParameterType.GetElementType()! : one.ParameterType;

    int Invoke(nint state, int count, Form[] forms, string called)
    {
        (string why, int furthest) = ("", 0);
        foreach (Form form in forms)
        {
            string reason = "";
            int at = 1;
            if (!Fits(state, count, form, forms.Length > 1, out Form? exact, out object? self, out object?[] values, ref at,
                ref reason))
            {
                // Of several overloads, the script probably meant the one with the most matching arguments.
                if (at > furthest) (why, furthest) = (reason, at);
                continue;
            }
            object? result = exact!.Run(self, values);
            CheckStack(state, 20);
            int results = 0;
            if (exact.Method is not MethodInfo method || method.ReturnType != typeof(void))
            {
                Push(state, result);
                results++;
            }
            for (int i = 0; i < values.Length; i++)
                if (exact.Takes[i].IsOut)
                {
                    Push(state, values[i]);
                    results++;
                }
            return results;
        }
        throw new ScriptException(
            $"{called}: {why}. It takes {string.Join(" or ", forms.Select(one => one.ToString()).Distinct())}.");
    }

    bool Fits(nint state, int count, Form form, bool exactly, out Form? exact, out object? self, out object?[] values, ref int at,
        ref string why)
    {
        (exact, self, values) = (form, null, []);
        if (form.OnObject && !TakeObject(state, form, out self, ref at, ref why)) return false;
        if (form.Classes > 0 && !TakeClass(state, form, out exact, ref at, ref why)) return false;
        if (!TakeValues(state, count, exact!, exactly, out values, ref at, ref why)) return false;
        for (; at <= count; at++)
            if (Type(state, at) != Kind.Nil)
            {
                why = "there are too many arguments";
                return false;
            }
        return true;
    }

    bool TakeObject(nint state, Form form, out object? self, ref int at, ref string why)
    {
        self = Type(state, at) == Kind.Userdata ? Held(state, at) : null;
        if (form.Method.DeclaringType!.IsInstanceOfType(self))
        {
            at++;
            return true;
        }
        why = $"the {form.Method.DeclaringType.Name} is missing; write a colon before the name";
        return false;
    }

    /// <summary>Reads the type argument of a generic method, as in Find(Text, "title").</summary>
    bool TakeClass(nint state, Form form, out Form? exact, ref int at, ref string why)
    {
        Type? type = Type(state, at) == Kind.Table ? ClassOf(state, at) : null;
        exact = type == null || form.Classes > 1 ? null : form.For(type);
        if (exact == null)
        {
            why = type == null ? "a class is missing" : $"{type.Name} is not allowed";
            return false;
        }
        at++;
        return true;
    }

    bool TakeValues(nint state, int count, Form form, bool exactly, out object?[] values, ref int at, ref string why)
    {
        ParameterInfo[] takes = form.Takes;
        values = new object?[takes.Length];
        for (int i = 0; i < takes.Length; i++)
        {
            if (takes[i].IsOut) continue;
            bool fits = form.Many && i == takes.Length - 1 && !IsWholeList(state, count, at, takes[i].ParameterType)
                ? TakeRest(state, count, takes[i], exactly, out values[i], ref at, ref why)
                : TakeValue(state, count, takes[i], exactly, out values[i], ref at, ref why);
            if (!fits) return false;
        }
        return true;
    }

    /// <summary>Whether the last argument is a table that stands for the whole params array.</summary>
    bool IsWholeList(nint state, int count, int at, Type type) => at == count && Type(state, at) == Kind.Table
        && ClassOf(state, at) == null && type != typeof(object[]);

    bool TakeRest(nint state, int count, ParameterInfo one, bool exactly, out object? value, ref int at, ref string why)
    {
        Type kind = one.ParameterType.GetElementType()!;
        Array rest = Array.CreateInstance(kind, Math.Max(0, count - at + 1));
        value = rest;
        for (int i = 0; i < rest.Length; i++, at++)
        {
            if (!TryRead(state, at, kind, exactly, out object? item, ref why)) return Blame(one, ref why);
            rest.SetValue(item, i);
        }
        return true;
    }

    bool TakeValue(nint state, int count, ParameterInfo one, bool exactly, out object? value, ref int at, ref string why)
    {
        Type type = Bare(one);
        value = null;
        if (one.IsOptional && (at > count || Type(state, at) == Kind.Nil))
            value = one.DefaultValue is { } usual && usual != DBNull.Value ? Usual(type, usual) : Nothing(type);
        else if (at > count)
        {
            why = $"{one.Name} is missing";
            return false;
        }
        else if (!TryRead(state, at, type, exactly, out value, ref why)) return Blame(one, ref why);
        at++;
        return true;

        static object? Nothing(Type type) =>
            type.IsValueType && Nullable.GetUnderlyingType(type) == null ? Activator.CreateInstance(type) : null;
        static object Usual(Type type, object value) =>
            (Nullable.GetUnderlyingType(type) ?? type) is { IsEnum: true } kind ? Enum.ToObject(kind, value) : value;
    }

    static bool Blame(ParameterInfo one, ref string why)
    {
        why = $"{one.Name}: {why}";
        return false;
    }
}
