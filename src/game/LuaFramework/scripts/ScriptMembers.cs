/*
 * Lets Lua scripts use the fields, properties, methods, constructors and events of the game's
 * classes. ClassFor has Lua build a class table and metatable for a type, and FindMember answers a
 * script's lookup of a name with functions that hold the members found. A method call then reaches
 * Invoke, which tries the overloads in order: MatchArguments reads the object, type argument and
 * values from the Lua stack, advancing one shared position, and the first overload that fits runs.
 * If none fits, a ScriptException gives the closest reason. The Lua functions return the number of
 * results they pushed, so the two must agree.
 */
using System.Collections;
using System.Reflection;
using static LuaFramework.Lua;

namespace LuaFramework;

/// <summary>Members of the game's classes, found by reflection when a script first uses them.</summary>
public sealed partial class ScriptEngine
{
    /// <summary>
    /// FlattenHierarchy adds the static members of base classes, which reflection otherwise leaves
    /// out. Without NonPublic, private and protected members are not found.
    /// </summary>
    const BindingFlags publicMembers = BindingFlags.Public | BindingFlags.Instance | BindingFlags.Static
        | BindingFlags.FlattenHierarchy;
    /// <summary>
    /// The first result of FindMember. The Lua code that receives it must use the same numbers.
    /// </summary>
    const int isMethod = 1, isProperty = 2, isConstant = 3;

    /// <summary>
    /// Meta and ClassTable are references in the Lua registry; both are 0 while the class is still
    /// being made. PushObject and PushStruct set Meta as the metatable of their blocks.
    /// </summary>
    sealed record Class(Type Type, int Meta, int ClassTable);

    /// <summary>
    /// Registry reference of a Lua table that maps a class table to its position in `classes` plus
    /// one.
    /// </summary>
    readonly int classTables;
    /// <summary>
    /// The position of a class is the number by which Lua names it in FindMember, so entries must
    /// keep their place.
    /// </summary>
    readonly List<Class> classes = [];
    /// <summary>
    /// Also holds types that scripts cannot use, mapped to the class of their nearest listed base.
    /// </summary>
    readonly Dictionary<Type, Class> classOf = [];

    /// <summary>The class itself or its nearest base class that scripts can use. Without one, scripts can only store an object
    /// and pass it on.</summary>
    Class ClassFor(Type type)
    {
        if (classOf.TryGetValue(type, out Class? known)) return known;
        Type? listed = type;
        while (listed != null && !ScriptClasses.Has(listed)) listed = listed.BaseType;
        // Interfaces and types without a listed base end up at `object`, for which FindMember
        // refuses every name.
        listed ??= typeof(object);
        // The recursion is one level deep, as `listed` is then either in the list or `object`. The
        // result is cached for the derived type too.
        if (listed != type) return classOf[type] = ClassFor(listed);
        nint state = currentState;
        CheckStack(state, 10);
        RawGet(state, Registry, classMaker);
        Lua.Push(state, (double)classes.Count);
        Lua.Push(state, ScriptClasses.NameOf(type));
        PushBoolean(state, type.IsValueType && !type.IsEnum ? 1 : 0);
        // Takes the number that was just pushed for the class maker before Lua runs, so that
        // FindMember can already resolve it and a class added during the call gets another one.
        // The references are filled in at the end.
        classes.Add(known = new(type, 0, 0));
        CallProtected(state, 3, 2);
        // The maker returns the metatable first and the class table second, so the class table is
        // on top. AddReference leaves the stack as it was, which keeps both indices valid.
        int classTable = AddReference(state, -1), meta = AddReference(state, -2);
        RawGet(state, Registry, classTables);
        PushValue(state, -2);
        // Stored plus one, because FindNumber returns 0 for a value that is not in the table: the
        // first class gets 1, and ClassOf subtracts it again.
        Lua.Push(state, (double)(classes.IndexOf(known) + 1));
        RawSet(state, -3);
        Pop(state, 3);
        return classOf[type] = classes[classes.IndexOf(known)] = new(type, meta, classTable);
    }

    void PushClass(nint state, Type type)
    {
        // Checked before ClassFor, which would silently give the class of a base type instead.
        if (ScriptClasses.Has(type)) RawGet(state, Registry, ClassFor(type).ClassTable);
        else PushNil(state);
    }

    Type? ClassOf(nint state, int index)
    {
        // A table that is no class gives 0 and so null. ReadTypeArgument and IsParamsTable use
        // this to tell classes from ordinary tables.
        int number = FindNumber(classTables, state, index);
        return number == 0 ? null : classes[number - 1].Type;
    }

    /// <summary>Lua function with the arguments class, name and whether a static member is meant. Returns the kind of member and
    /// one or two functions, or an error message.</summary>
    int FindMember(nint state, int count)
    {
        Type type = classes[(int)ToNumber(state, 1)].Type;
        // A key that is not a string, such as 5, becomes "[5]". It matches no member but is
        // readable in the error message.
        string name = Type(state, 2) == Kind.String ? Text(state, 2) : $"[{Read(state, 2)}]",
            memberName = $"{ScriptClasses.NameOf(type)}.{name}";
        bool isStatic = ToBoolean(state, 3) != 0;
        if (type == typeof(object)) return Fault("This object can only be stored and passed on.");

        // Members of the most derived class come first, so one that hides a base member of the
        // same name wins. The metadata token makes the order of the rest predictable.
        MemberInfo[] members = [.. type.GetMember(name, publicMembers).OrderByDescending(member => Depth(member.DeclaringType!))
            .ThenBy(member => member.MetadataToken)];
        // Invoke takes the first overload that fits, so methods from GetScriptMethods go before
        // the class's own. `isStatic` is not checked for methods: an instance method finds out in
        // ReadObject whether it was given its object.
        List<MethodBase> methods = [.. ScriptClasses.GetScriptMethods(type).Where(method => method.Name == name),
            .. members.OfType<MethodInfo>().Where(IsAllowed)];
        // Constructors are offered as New unless the class has a method of that name.
        if (name == "New" && methods.Count == 0) methods.AddRange(type.GetConstructors());
        if (methods.Count == 0 && GetEventAccessor(type, name) is { } listen) methods.Add(listen);
        if (methods.Count > 0)
        {
            Overload[] overloads = [.. methods.Select(method => new Overload(method))];
            Lua.Push(state, (double)isMethod);
            // The overloads are built once and kept by the Lua function, so calling it needs no
            // further reflection lookup.
            PushCall(state, (from, given) => Invoke(from, given, overloads, memberName));
            return 2;
        }
        // Structs can be created without a constructor, too.
        if (name == "New" && type.IsValueType && !type.IsEnum)
        {
            Lua.Push(state, (double)isMethod);
            // Reached if the struct has no public constructor. The arguments are ignored and the
            // struct has its default value.
            PushCall(state, (from, _) => { Push(from, Activator.CreateInstance(type)); return 1; });
            return 2;
        }
        foreach (MemberInfo member in members)
        {
            if (member is FieldInfo { IsLiteral: true } constant)
            {
                // Constants are found on the class but not on its objects, unlike static fields
                // and properties.
                if (!isStatic) continue;
                Lua.Push(state, (double)isConstant);
                // Enum values reach scripts as their names, other constants as their values.
                Push(state, type.IsEnum ? constant.Name : constant.GetRawConstantValue());
                return 2;
            }
            // Objects also have the static members of their class.
            if (AccessTo(member, type) is { } access && (access.Static || !isStatic))
                return PushProperty(state, type, memberName, access);
        }
        MemberInfo? similar = type.GetMembers(publicMembers)
            .FirstOrDefault(member => member.Name.Equals(name, StringComparison.OrdinalIgnoreCase));
        // A wrong capital gives a hint: asking for "title" may yield `has no "title", but
        // "Title"`. There is none if the name is the same, as when an instance property is looked
        // up on the class.
        string other = similar != null && similar.Name != name ? $", but \"{similar.Name}\"" : "";
        return Fault($"{ScriptClasses.NameOf(type)} has no \"{name}\"{other}.");

        // Returns the message as the single result instead of throwing. Successful lookups return
        // two or three results, beginning with a number.
        int Fault(string text)
        {
            Lua.Push(state, text);
            return 1;
        }
    }

    /// <summary>How to read and write a field or property. Null: not possible.</summary>
    sealed record Access(Type Kind, bool Static, Func<object?, object?>? Get, Action<object?, object?>? Set);

    /// <summary>
    /// Indexers, and members other than fields and properties, give null. Reflection also returns
    /// accessors that are not public, hence the IsPublic checks. Members of structs get no setter:
    /// scripts hold a copy of a struct, and reading it from its block makes another, so a write
    /// would be lost.
    /// </summary>
    static Access? AccessTo(MemberInfo member, Type type)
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

        // The compiler marks an `init` setter with a required modifier on its return parameter; an
        // ordinary setter has none.
        static bool IsInitOnly(MethodInfo set) => set.ReturnParameter.GetRequiredCustomModifiers().Length > 0;
        static Action<object?, object?> Setter(MethodInvoker set) => (self, value) => set.Invoke(self, value);
    }

    /// <summary>Pushes the kind of member, its getter and its setter.</summary>
    int PushProperty(nint state, Type type, string memberName, Access access)
    {
        Lua.Push(state, (double)isProperty);
        if (access.Get == null) PushNil(state);
        else PushCall(state, (from, _) =>
        {
            Push(from, access.Get(access.Static ? null : GetSelf(from, type, memberName)));
            return 1;
        });
        // Without a setter, a list can still be assigned by replacing its items. Arrays also
        // implement IList but have a fixed size, so they are excluded.
        Action<object?, object?>? write = access.Set
            ?? (access.Get != null && !access.Kind.IsArray && access.Kind.IsAssignableTo(typeof(IList)) ? Fill : null);
        if (write == null) PushNil(state);
        else PushCall(state, (from, given) =>
        {
            string why = "";
            object? self = access.Static ? null : GetSelf(from, type, memberName);
            // The new value is the last argument, whether or not an object comes before it.
            if (!TryRead(from, given, access.Kind, false, out object? value, ref why))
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
            // The list object itself stays the same, so other holders of it see the new items. A
            // null value leaves it empty.
            foreach (object? item in (IEnumerable?)value ?? Array.Empty<object>()) list.Add(item);
        }
    }

    /// <summary>
    /// Counts the type itself and its base classes: `object` has depth 1, a class derived directly
    /// from it 2.
    /// </summary>
    static int Depth(Type type)
    {
        int depth = 0;
        for (Type? at = type; at != null; at = at.BaseType) depth++;
        return depth;
    }

    /// <summary>Of the methods of `object`, scripts only get `ToString`: the others would give access to .NET.</summary>
    static bool IsAllowed(MethodInfo method) => (!method.IsSpecialName || method.Name.StartsWith("op_"))
        && (method.GetBaseDefinition().DeclaringType != typeof(object) || method.Name == "ToString");

    /// <summary>AddUpdate and RemoveUpdate subscribe to the event Update.</summary>
    static MethodInfo? GetEventAccessor(Type type, string name) =>
        name.StartsWith("Add") ? type.GetEvent(name[3..], publicMembers)?.AddMethod
        : name.StartsWith("Remove") ? type.GetEvent(name[6..], publicMembers)?.RemoveMethod : null;

    /// <summary>
    /// Anything but a block, or a block of another class, ends in the exception. A destroyed object
    /// already throws in GetLiveObject.
    /// </summary>
    object GetSelf(nint state, Type type, string memberName)
    {
        object? self = Type(state, 1) == Kind.Userdata ? GetLiveObject(state, 1) : null;
        return type.IsInstanceOfType(self)
            ? self! : throw new ScriptException($"{memberName} was called on {DescribeValue(state, 1, Type(state, 1))}.");
    }

    /// <summary>One overload of a method or constructor.</summary>
    sealed class Overload
    {
        internal readonly MethodBase Method;
        internal readonly ParameterInfo[] Parameters;
        /// <summary>
        /// 0 for ordinary methods and for generic ones whose type argument has been filled in by
        /// WithTypeArgument.
        /// </summary>
        internal readonly int TypeArgumentCount;
        internal readonly bool IsInstanceMethod, HasParams;
        readonly MethodInvoker? invoker;
        readonly ConstructorInvoker? constructorInvoker;
        Dictionary<Type, Overload>? genericMethods;

        internal Overload(MethodBase source)
        {
            Method = source;
            Parameters = source.GetParameters();
            TypeArgumentCount = source.IsGenericMethodDefinition ? source.GetGenericArguments().Length : 0;
            // A constructor is not static either, but takes no object from the stack.
            IsInstanceMethod = !source.IsStatic && !source.IsConstructor;
            HasParams = Parameters is [.., { ParameterType.IsArray: true } last] && last.IsDefined(typeof(ParamArrayAttribute));
            // A generic definition cannot be invoked. It gets no invoker, and Run must be called
            // on the overload from WithTypeArgument.
            if (TypeArgumentCount > 0) return;
            if (source is ConstructorInfo constructor) constructorInvoker = ConstructorInvoker.Create(constructor);
            else invoker = MethodInvoker.Create(source);
        }

        /// <summary>
        /// The invoker writes out parameters back into `values`, where Invoke picks them up after
        /// the call.
        /// </summary>
        internal object? Run(object? self, object?[] values) =>
            constructorInvoker != null ? constructorInvoker.Invoke(values.AsSpan()) : invoker!.Invoke(self, values.AsSpan());

        /// <summary>The generic method with this type argument, as in Find(Text, "title"). Null if the type is not
        /// allowed.</summary>
        internal Overload? WithTypeArgument(Type type)
        {
            genericMethods ??= [];
            if (genericMethods.TryGetValue(type, out Overload? known)) return known;
            // MakeGenericMethod throws if the type breaks a constraint of the method. This failure
            // is not cached.
            try { return genericMethods[type] = new(((MethodInfo)Method).MakeGenericMethod(type)); }
            catch (ArgumentException) { return null; }
        }

        public override string ToString()
        {
            // Text for the error in Invoke. Out parameters are left out because scripts do not
            // pass them; optional ones are put in square brackets.
            IEnumerable<string> parameters = Parameters.Where(parameter => !parameter.IsOut).Select(Describe);
            return $"({string.Join(", ", Enumerable.Repeat("class", TypeArgumentCount).Concat(parameters))})";

            static string Describe(ParameterInfo parameter)
            {
                string text = $"{GetTypeName(GetValueType(parameter))} {parameter.Name}";
                return parameter.IsOptional ? $"[{text}]" : text;
            }
        }
    }

    /// <summary>Lua function that calls a delegate of the game.</summary>
    int CallDelegate(nint state, int count)
    {
        if (GetLiveObject(state, 1) is not Delegate function)
            throw new ScriptException($"{DescribeValue(state, 1, Kind.Userdata)} is not a function.");
        // The delegate is both the first argument and the object on which its Invoke method is
        // called, so ReadObject consumes it and the script's own arguments start at position 2.
        if (!delegates.TryGetValue(function.GetType(), out Overload[]? overloads))
            delegates[function.GetType()] = overloads = [new(function.GetType().GetMethod("Invoke")!)];
        return Invoke(state, count, overloads, "The function");
    }

    readonly Dictionary<Type, Overload[]> delegates = [];

    /// <summary>
    /// The type of a ref or out parameter is a reference to the actual type, which is what has to
    /// be read or described.
    /// </summary>
    static Type GetValueType(ParameterInfo parameter) =>
        parameter.ParameterType.IsByRef ? parameter.ParameterType.GetElementType()! : parameter.ParameterType;

    /// <summary>
    /// Runs the first overload whose arguments fit and returns the number of results pushed. If two
    /// overloads fail at positions 2 and 3, the reason of the second is reported; on a tie, the
    /// earlier one stays.
    /// </summary>
    int Invoke(nint state, int count, Overload[] overloads, string functionName)
    {
        (string why, int bestMatch) = ("", 0);
        foreach (Overload overload in overloads)
        {
            string reason = "";
            int position = 1;
            if (!MatchArguments(state, count, overload, overloads.Length > 1, out Overload? chosen, out object? self,
                out object?[] values, ref position, ref reason))
            {
                // Of several overloads, the script probably meant the one with the most matching arguments.
                if (position > bestMatch) (why, bestMatch) = (reason, position);
                continue;
            }
            object? result = chosen!.Run(self, values);
            CheckStack(state, 20);
            int results = 0;
            // Constructors return the new object and void methods nothing. Out parameters follow
            // as further results: a method that returns bool and has one out parameter gives two.
            if (chosen.Method is not MethodInfo method || method.ReturnType != typeof(void))
            {
                Push(state, result);
                results++;
            }
            for (int i = 0; i < values.Length; i++)
                if (chosen.Parameters[i].IsOut)
                {
                    Push(state, values[i]);
                    results++;
                }
            return results;
        }
        // Different overloads can have the same description, which is then shown once.
        string expected = string.Join(" or ", overloads.Select(overload => overload.ToString()).Distinct());
        throw new ScriptException($"{functionName}: {why}. It takes {expected}.");
    }

    /// <summary>Reads the arguments of a call from the Lua stack. `chosen`: the overload, with its type argument if it is
    /// generic. `position`: the stack position of the next argument. If the arguments do not fit, returns false and the
    /// reason.</summary>
    bool MatchArguments(nint state, int count, Overload overload, bool isStrict, out Overload? chosen, out object? self,
        out object?[] values, ref int position, ref string why)
    {
        (chosen, self, values) = (overload, null, []);
        // Object, type argument and values are read in this order, each step moving `position`
        // past what it used. Where it stops tells Invoke how well the overload fitted.
        if (overload.IsInstanceMethod && !ReadObject(state, overload, out self, ref position, ref why)) return false;
        if (overload.TypeArgumentCount > 0 && !ReadTypeArgument(state, overload, out chosen, ref position, ref why)) return false;
        if (!ReadValues(state, count, chosen!, isStrict, out values, ref position, ref why)) return false;
        // Surplus nils are accepted. With an object and two numbers for a method with one
        // parameter, `position` is 3 and `count` is 3, so the second number is too many.
        for (; position <= count; position++)
            if (Type(state, position) != Kind.Nil)
            {
                why = "there are too many arguments";
                return false;
            }
        return true;
    }

    bool ReadObject(nint state, Overload overload, out object? self, ref int position, ref string why)
    {
        // A destroyed object throws here, which ends the whole call instead of trying the next
        // overload.
        self = Type(state, position) == Kind.Userdata ? GetLiveObject(state, position) : null;
        if (overload.Method.DeclaringType!.IsInstanceOfType(self))
        {
            position++;
            return true;
        }
        why = $"the {overload.Method.DeclaringType.Name} is missing; write a colon before the name";
        return false;
    }

    /// <summary>Reads the type argument of a generic method, as in Find(Text, "title").</summary>
    bool ReadTypeArgument(nint state, Overload overload, out Overload? chosen, ref int position, ref string why)
    {
        Type? type = Type(state, position) == Kind.Table ? ClassOf(state, position) : null;
        // Scripts can pass one type argument, so methods with more of them never match.
        chosen = type == null || overload.TypeArgumentCount > 1 ? null : overload.WithTypeArgument(type);
        if (chosen == null)
        {
            why = type == null ? "a class is missing" : $"{type.Name} is not allowed";
            return false;
        }
        position++;
        return true;
    }

    bool ReadValues(nint state, int count, Overload overload, bool isStrict, out object?[] values, ref int position,
        ref string why)
    {
        ParameterInfo[] parameters = overload.Parameters;
        values = new object?[parameters.Length];
        for (int i = 0; i < parameters.Length; i++)
        {
            // An out parameter uses no argument. Its slot stays null until the call fills it.
            if (parameters[i].IsOut) continue;
            // For `params int[]`, the arguments 1, 2, 3 are collected into an array, while a
            // single table {1, 2, 3} is read as the array itself. For `params object[]`, a table
            // is one item.
            bool isParams = overload.HasParams && i == parameters.Length - 1
                && !IsParamsTable(state, count, position, parameters[i].ParameterType);
            bool fits = isParams
                ? ReadParams(state, count, parameters[i], isStrict, out values[i], ref position, ref why)
                : ReadValue(state, count, parameters[i], isStrict, out values[i], ref position, ref why);
            if (!fits) return false;
        }
        return true;
    }

    /// <summary>Whether the last argument is a table that stands for the whole params array.</summary>
    bool IsParamsTable(nint state, int count, int position, Type type) => position == count && Type(state, position) == Kind.Table
        && ClassOf(state, position) == null && type != typeof(object[]);

    bool ReadParams(nint state, int count, ParameterInfo parameter, bool isStrict, out object? value, ref int position,
        ref string why)
    {
        Type kind = parameter.ParameterType.GetElementType()!;
        // With 4 arguments and position 3, two are left. Omitted optional parameters can move the
        // position beyond the count: with 1 argument and position 3 the length would be -1, hence
        // the lower limit.
        Array rest = Array.CreateInstance(kind, Math.Max(0, count - position + 1));
        value = rest;
        for (int i = 0; i < rest.Length; i++, position++)
        {
            if (!TryRead(state, position, kind, isStrict, out object? item, ref why)) return AddParameterName(parameter, ref why);
            rest.SetValue(item, i);
        }
        return true;
    }

    bool ReadValue(nint state, int count, ParameterInfo parameter, bool isStrict, out object? value, ref int position,
        ref string why)
    {
        Type type = GetValueType(parameter);
        value = null;
        // Nil counts as omitted for an optional parameter, so scripts can skip one and still pass
        // the next.
        if (parameter.IsOptional && (position > count || Type(state, position) == Kind.Nil))
            value = parameter.DefaultValue is { } defaultValue && defaultValue != DBNull.Value
                ? ConvertDefault(type, defaultValue) : GetEmptyValue(type);
        else if (position > count)
        {
            why = $"{parameter.Name} is missing";
            return false;
        }
        else if (!TryRead(state, position, type, isStrict, out value, ref why)) return AddParameterName(parameter, ref why);
        // Also advances for an omitted argument, so `position` can exceed `count`.
        position++;
        return true;

        // Reflection gives null as the default of a struct parameter declared with `default`, so
        // an empty struct is created.
        static object? GetEmptyValue(Type type) =>
            type.IsValueType && Nullable.GetUnderlyingType(type) == null ? Activator.CreateInstance(type) : null;
        // The default of an enum parameter may be given as a plain number, which is turned into a
        // value of the enum.
        static object ConvertDefault(Type type, object value) =>
            (Nullable.GetUnderlyingType(type) ?? type) is { IsEnum: true } kind ? Enum.ToObject(kind, value) : value;
    }

    /// <summary>
    /// Returns false so that callers can fail and complete the message in one statement.
    /// </summary>
    static bool AddParameterName(ParameterInfo parameter, ref string why)
    {
        why = $"{parameter.Name}: {why}";
        return false;
    }
}
