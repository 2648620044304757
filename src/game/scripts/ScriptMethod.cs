/*
 * Lets scripts call game methods, constructors and delegates that may have several overloads.
 * `Call` tries the overloads in their given order: `MatchArguments` reads the Lua stack into an
 * array of values, and the first overload that fits is run and its results are pushed. The readers
 * share `position`, the next stack slot to read, and `why`, the reason for a mismatch. A reader
 * that fails leaves `position` at the argument that did not fit, which `Call` uses to choose the
 * error message.
 */
using System.Reflection;
using static LuaFramework.Lua;

namespace LuaFramework;

/// <summary>A method of the game with all its overloads, as scripts call it.</summary>
sealed class ScriptMethod(ScriptEngine engine, string name, IEnumerable<MethodBase> methods)
{
    /// <summary>
    /// The order matters because the first fitting overload wins: `ScriptMembers.FindMember` puts
    /// script methods first, then the methods of the most derived class.
    /// </summary>
    readonly Overload[] overloads = [.. methods.Select(method => new Overload(method))];

    /// <summary>One overload of a method or constructor.</summary>
    sealed class Overload
    {
        internal readonly MethodBase Method;
        internal readonly ParameterInfo[] Parameters;
        internal readonly int TypeArgumentCount;
        internal readonly bool IsInstanceMethod, HasParams;
        /// <summary>
        /// An overload has one of the two invokers, or neither while its type argument is still
        /// open. `Run` needs one, so an open generic method must go through `WithTypeArgument`
        /// first.
        /// </summary>
        readonly MethodInvoker? invoker;
        readonly ConstructorInvoker? constructorInvoker;
        Dictionary<Type, Overload>? genericMethods;

        internal Overload(MethodBase source)
        {
            Method = source;
            Parameters = source.GetParameters();
            TypeArgumentCount = source.IsGenericMethodDefinition ? source.GetGenericArguments().Length : 0;
            // Reflection does not count an instance constructor as static, but a script has no
            // object to pass to it yet, hence the second condition.
            IsInstanceMethod = !source.IsStatic && !source.IsConstructor;
            HasParams = Parameters is [.., { ParameterType.IsArray: true } last] && last.IsDefined(typeof(ParamArrayAttribute));
            if (TypeArgumentCount > 0) return;
            if (source is ConstructorInfo constructor) constructorInvoker = ConstructorInvoker.Create(constructor);
            else invoker = MethodInvoker.Create(source);
        }

        /// <summary>
        /// `values` needs one entry per parameter. The invokers write `out` results back into this
        /// span, and `Call` reads them from the same array afterwards.
        /// </summary>
        internal object? Run(object? self, object?[] values) =>
            constructorInvoker != null ? constructorInvoker.Invoke(values.AsSpan()) : invoker!.Invoke(self, values.AsSpan());

        /// <summary>Returns the generic method with this type argument, as in Find(Text, "title"). `null` if the type is not
        /// allowed.</summary>
        internal Overload? WithTypeArgument(Type type)
        {
            genericMethods ??= [];
            if (genericMethods.TryGetValue(type, out Overload? known)) return known;
            // The closed method is no longer a generic definition, so its `TypeArgumentCount` is 0
            // and it gets an invoker. `MakeGenericMethod` throws an ArgumentException if the type
            // breaks a constraint; that failure is not cached.
            try { return genericMethods[type] = new(((MethodInfo)Method).MakeGenericMethod(type)); }
            catch (ArgumentException) { return null; }
        }

        public override string ToString()
        {
            // `out` parameters are left out because scripts receive them as results instead of
            // passing them.
            IEnumerable<string> parameters = Parameters.Where(parameter => !parameter.IsOut).Select(Describe);
            return $"({string.Join(", ", Enumerable.Repeat("class", TypeArgumentCount).Concat(parameters))})";

            static string Describe(ParameterInfo parameter)
            {
                string text = $"{ScriptConverter.GetTypeName(GetValueType(parameter))} {parameter.Name}";
                return parameter.IsOptional ? $"[{text}]" : text;
            }
        }
    }

    static Type GetValueType(ParameterInfo parameter) =>
        parameter.ParameterType.IsByRef ? parameter.ParameterType.GetElementType()! : parameter.ParameterType;

    /// <summary>Function for Lua: calls the first overload that fits the arguments.</summary>
    internal int Call(nint state, int count)
    {
        (string why, int bestMatch) = ("", 0);
        foreach (Overload overload in overloads)
        {
            string reason = "";
            int position = 1;
            // Strict conversion is requested only if there are several overloads to choose
            // between.
            if (!MatchArguments(state, count, overload, overloads.Length > 1, out Overload? chosen, out object? self,
                out object?[] values, ref position, ref reason))
            {
                // Of several overloads, the script probably meant the one with the most matching arguments.
                if (position > bestMatch) (why, bestMatch) = (reason, position);
                continue;
            }
            // From here on the choice is final: an exception from the method leaves `Call`, and no
            // further overload is tried. `chosen` differs from `overload` if the method is
            // generic.
            object? result = chosen!.Run(self, values);
            CheckStack(state, 20);
            int results = 0;
            // A void method pushes nothing here, so its first `out` value becomes the first
            // result. A method `bool TryGet(string key, out int value)` gives two results: the
            // bool, then the value.
            if (chosen.Method is not MethodInfo method || method.ReturnType != typeof(void))
            {
                engine.Converter.Push(state, result);
                results++;
            }
            for (int i = 0; i < values.Length; i++)
                if (chosen.Parameters[i].IsOut)
                {
                    engine.Converter.Push(state, values[i]);
                    results++;
                }
            return results;
        }
        string expected = string.Join(" or ", overloads.Select(overload => overload.ToString()).Distinct());
        throw new ScriptException($"{name}: {why}. It takes {expected}.");
    }

    /// <summary>Reads the arguments of a call from the Lua stack. `chosen`: the overload, with its type argument if it is
    /// generic. `position`: the stack position of the next argument. If the arguments do not fit, returns false and the
    /// reason.</summary>
    bool MatchArguments(nint state, int count, Overload overload, bool isStrict, out Overload? chosen, out object? self,
        out object?[] values, ref int position, ref string why)
    {
        (chosen, self, values) = (overload, null, []);
        // The order follows the stack: object, class, values. In `object:Find(Text, "title")`
        // these are the positions 1, 2 and 3. The values are read for `chosen`, whose parameter
        // types have the type argument filled in.
        if (overload.IsInstanceMethod && !ReadObject(state, overload, out self, ref position, ref why)) return false;
        if (overload.TypeArgumentCount > 0 && !ReadTypeArgument(state, overload, out chosen, ref position, ref why)) return false;
        if (!ReadValues(state, count, chosen!, isStrict, out values, ref position, ref why)) return false;
        // Surplus nils are accepted, so a script can pass on an unset variable at the end.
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
        self = Type(state, position) == Kind.Userdata ? engine.Objects.GetLive(state, position) : null;
        // `IsInstanceOfType` is false for null, so a value that is no game object ends in the same
        // message as an object of the wrong class.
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
        Type? type = Type(state, position) == Kind.Table ? engine.Members.FindClass(state, position) : null;
        // Scripts can pass one type argument only; a method with more of them never matches.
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
            // An `out` parameter uses up no argument: `position` stays and its value remains null
            // until the call.
            if (parameters[i].IsOut) continue;
            // For `params int[]`, the arguments `1, 2` are collected by `ReadParams`, while a
            // single table `{1, 2}` is read as the whole array by `ReadValue`.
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
        && engine.Members.FindClass(state, position) == null && type != typeof(object[]);

    bool ReadParams(nint state, int count, ParameterInfo parameter, bool isStrict, out object? value, ref int position,
        ref string why)
    {
        Type kind = parameter.ParameterType.GetElementType()!;
        // With 4 arguments and `position` 3, two items remain. Omitted optional parameters can
        // move `position` beyond `count + 1`: 1 argument and `position` 3 would give -1, hence the
        // lower limit of 0.
        Array rest = Array.CreateInstance(kind, Math.Max(0, count - position + 1));
        value = rest;
        for (int i = 0; i < rest.Length; i++, position++)
        {
            if (!engine.Converter.TryRead(state, position, kind, isStrict, out object? item, ref why))
                return AddParameterName(parameter, ref why);
            rest.SetValue(item, i);
        }
        return true;
    }

    bool ReadValue(nint state, int count, ParameterInfo parameter, bool isStrict, out object? value, ref int position,
        ref string why)
    {
        Type type = GetValueType(parameter);
        value = null;
        // Nil counts as omitted, so an optional parameter then gets its default, even if that is
        // not null. A default of null becomes an empty instance for a plain value type.
        if (parameter.IsOptional && (position > count || Type(state, position) == Kind.Nil))
            value = parameter.DefaultValue is { } defaultValue && defaultValue != DBNull.Value
                ? ConvertDefault(type, defaultValue) : GetEmptyValue(type);
        else if (position > count)
        {
            why = $"{parameter.Name} is missing";
            return false;
        }
        else if (!engine.Converter.TryRead(state, position, type, isStrict, out value, ref why))
            return AddParameterName(parameter, ref why);
        // This also advances for an omitted argument, so that later parameters are seen as omitted
        // too.
        position++;
        return true;

        static object? GetEmptyValue(Type type) =>
            type.IsValueType && Nullable.GetUnderlyingType(type) == null ? Activator.CreateInstance(type) : null;
        // A default that arrives as a plain number is turned into the enum type, also if the
        // parameter is a nullable enum.
        static object ConvertDefault(Type type, object value) =>
            (Nullable.GetUnderlyingType(type) ?? type) is { IsEnum: true } kind ? Enum.ToObject(kind, value) : value;
    }

    static bool AddParameterName(ParameterInfo parameter, ref string why)
    {
        why = $"{parameter.Name}: {why}";
        return false;
    }
}
