using System.Collections;
using System.Globalization;
using System.Text;
using static LuaFramework.Lua;

namespace LuaFramework;

/// <summary>Converts values between Lua and C#.</summary>
sealed class ScriptConverter(ScriptEngine engine)
{
    /// <summary>Lua represents integers exactly up to this value. Larger ones are passed as decimal text.</summary>
    const long largestExact = 1L << 53;

    static readonly UTF8Encoding strictUtf8 = new(false, true);

    internal void Push(nint state, object? value)
    {
        switch (value)
        {
            case null: PushNil(state); return;
            case bool yes: PushBoolean(state, yes ? 1 : 0); return;
            case double number: Lua.Push(state, number); return;
            case float number: Lua.Push(state, number); return;
            case int number: Lua.Push(state, (double)number); return;
            case string text: Lua.Push(state, text); return;
            case SFix number: Lua.Push(state, number.rawValue / (double)SFix.kOneRaw); return;
            case long number
                when number is > largestExact or < -largestExact:
                Lua.Push(state, number.ToString(CultureInfo.InvariantCulture)); return;
            case ulong number when number > largestExact: Lua.Push(state, number.ToString(CultureInfo.InvariantCulture)); return;
            case Enum member: Lua.Push(state, member.ToString()); return;
            case byte or sbyte or short or ushort or uint or long or ulong or decimal:
                Lua.Push(state, Convert.ToDouble(value, CultureInfo.InvariantCulture));
                return;
            case char letter: Lua.Push(state, letter.ToString()); return;
            case byte[] bytes: Lua.Push(state, bytes); return;
            case ScriptValue own when own.Engine == engine: RawGet(state, Registry, own.Reference); return;
            case Delegate { Target: ScriptFunction function } when function.Engine == engine:
                RawGet(state, Registry, function.Reference);
                return;
            case Type type: engine.Members.PushClass(state, type); return;
        }
        Type valueType = value.GetType();
        if (valueType.IsValueType && engine.Objects.PushStruct(state, value, valueType)) return;
        if (value is IEnumerable collection && !ScriptClasses.Has(valueType)) PushCollection(state, collection);
        else engine.Objects.Push(state, value);
    }

    void PushCollection(nint state, IEnumerable collection)
    {
        CheckStack(state, 20);
        if (collection is IDictionary pairs)
        {
            NewTable(state, 0, pairs.Count);
            foreach (DictionaryEntry pair in pairs)
            {
                Push(state, pair.Key);
                Push(state, pair.Value);
                RawSet(state, -3);
            }
            return;
        }
        NewTable(state, collection is ICollection counted ? counted.Count : 0, 0);
        int row = 0;
        foreach (object? item in collection)
        {
            Push(state, item);
            RawSet(state, -2, ++row);
        }
    }

    /// <summary>Converts a value to the C# type that corresponds to its Lua type.</summary>
    internal object? Read(nint state, int index)
    {
        switch (Type(state, index))
        {
            case Kind.Boolean: return ToBoolean(state, index) != 0;
            case Kind.Number: return ToNumber(state, index);
            case Kind.String:
                byte[] bytes = GetBytes(state, index);
                try { return strictUtf8.GetString(bytes); }
                catch (DecoderFallbackException) { return bytes; }
            case Kind.Table: return engine.Members.FindClass(state, index) ?? (object)engine.References.GetTable(state, index);
            case Kind.Function: return engine.References.GetFunction(state, index);
            case Kind.Userdata: return engine.Objects.GetLive(state, index);
            default: return null;
        }
    }

    /// <summary>Converts a value to `type`. If that is not possible, returns false and the reason. `isStrict`: text and numbers
    /// are not converted into each other.</summary>
    internal bool TryRead(nint state, int index, Type type, bool isStrict, out object? value, ref string why)
    {
        value = null;
        Kind kind = Type(state, index);
        if (kind is Kind.Nil or Kind.None or Kind.LightUserdata)
        {
            if (!type.IsValueType || Nullable.GetUnderlyingType(type) != null) return true;
            return SetMismatch(ref why, "nil", type);
        }
        if (Nullable.GetUnderlyingType(type) is { } bare) type = bare;
        if (type == typeof(object))
        {
            value = Read(state, index);
            return true;
        }
        if (type == typeof(bool))
        {
            if (kind != Kind.Boolean) return SetMismatch(ref why, Describe(state, index), type);
            value = ToBoolean(state, index) != 0;
            return true;
        }
        if (type == typeof(string))
        {
            if (kind == Kind.Number && !isStrict) value = ToNumber(state, index).ToString("G14", CultureInfo.InvariantCulture);
            else if (kind == Kind.String) value = GetText(state, index);
            else return SetMismatch(ref why, Describe(state, index), type);
            return true;
        }
        if (type.IsEnum) return ReadEnum(state, index, kind, type, out value, ref why);
        if (type == typeof(SFix) || type.IsPrimitive || type == typeof(decimal))
            return ReadNumber(state, index, kind, type, isStrict, out value, ref why);
        if (type == typeof(byte[]) && kind == Kind.String)
        {
            value = GetBytes(state, index);
            return true;
        }
        if (type == typeof(Type))
            return (value = kind == Kind.Table ? engine.Members.FindClass(state, index) : null) != null
                || SetMismatch(ref why, Describe(state, index), type);
        if (kind == Kind.Userdata)
        {
            value = engine.Objects.GetLive(state, index);
            return value == null || type.IsInstanceOfType(value) || SetMismatch(ref why, Describe(state, index), type);
        }
        if (kind == Kind.Function) return ReadFunction(state, index, type, out value, ref why);
        if (kind == Kind.String && Layout.TryParseValue(type, GetText(state, index), out value)) return true;
        if (kind != Kind.Table) return SetMismatch(ref why, Describe(state, index), type);
        if (type == typeof(ScriptTable))
        {
            value = engine.References.GetTable(state, index);
            return true;
        }
        return ReadCollection(state, index, type, isStrict, out value, ref why);
    }

    bool ReadFunction(nint state, int index, Type type, out object? value, ref string why)
    {
        value = type == typeof(IEnumerator<Wait>) ? new ScriptRoutine(engine, engine.References.GetFunction(state, index))
            : type.IsSubclassOf(typeof(Delegate)) ? engine.References.GetFunction(state, index).ToDelegate(type)
            : type == typeof(ScriptFunction) ? engine.References.GetFunction(state, index) : null;
        return value != null || SetMismatch(ref why, "function", type);
    }

    static bool ReadEnum(nint state, int index, Kind kind, Type type, out object? value, ref string why)
    {
        value = null;
        if (kind == Kind.Number)
        {
            value = Enum.ToObject(type, (long)ToNumber(state, index));
            return true;
        }
        if (kind != Kind.String) return SetMismatch(ref why, kind.ToString().ToLowerInvariant(), type);
        string name = GetText(state, index);
        // Numbers in quotes are not names.
        if (name != "" && !char.IsAsciiDigit(name[0]) && name[0] != '-' && Enum.TryParse(type, name, out value)) return true;
        why = $"there is no {type.Name} \"{name}\"";
        return false;
    }

    static bool ReadNumber(nint state, int index, Kind kind, Type type, bool isStrict, out object? value, ref string why)
    {
        value = null;
        if (kind == Kind.String && type == typeof(char) && GetText(state, index) is { Length: 1 } letter)
        {
            value = letter[0];
            return true;
        }
        if (kind == Kind.String && !isStrict && (type == typeof(long) || type == typeof(ulong)))
        {
            string text = GetText(state, index);
            if (type == typeof(long) && long.TryParse(text, CultureInfo.InvariantCulture, out long signed)) value = signed;
            else if (type == typeof(ulong) && ulong.TryParse(text, CultureInfo.InvariantCulture, out ulong big)) value = big;
            return value != null || SetMismatch(ref why, $"\"{text}\"", type);
        }
        if (kind != Kind.Number) return SetMismatch(ref why, kind.ToString().ToLowerInvariant(), type);
        double number = ToNumber(state, index);
        if (type == typeof(double)) value = number;
        else if (type == typeof(float)) value = (float)number;
        else if (type == typeof(SFix))
        {
            if (!(Math.Abs(number) < 1L << 46)) return SetMismatch(ref why, $"{number}", type);
            value = SFix.FromRaw((long)Math.Round(number * SFix.kOneRaw));
        }
        else
            try
            {
                number = Math.Truncate(number);
                value = type == typeof(int) ? checked((int)number) : type == typeof(long) ? checked((long)number)
                    : type == typeof(ulong) ? checked((ulong)number)
                    : type == typeof(nint) || type == typeof(nuint)
                        ? null : Convert.ChangeType(number, type, CultureInfo.InvariantCulture);
            }
            catch (Exception fault) when (fault is OverflowException or InvalidCastException) { }
        return value != null || SetMismatch(ref why, number.ToString(CultureInfo.InvariantCulture), type);
    }

    /// <summary>Converts a table to an array, a list or a dictionary.</summary>
    bool ReadCollection(nint state, int index, Type type, bool isStrict, out object? value, ref string why)
    {
        value = null;
        CheckStack(state, 20);
        if (index < 0) index = Top(state) + index + 1;
        Type[] kinds = type.IsArray ? [type.GetElementType()!] : type.GetGenericArguments();
        if (kinds.Length == 1 && type.IsAssignableFrom(kinds[0].MakeArrayType())
            && !type.IsAssignableFrom(typeof(List<>).MakeGenericType(kinds))
            || type.IsArray)
        {
            if (!ReadRows(state, index, kinds[0], isStrict, out IList? rows, ref why)) return false;
            Array array = Array.CreateInstance(kinds[0], rows!.Count);
            rows.CopyTo(array, 0);
            value = array;
            return true;
        }
        if (kinds.Length == 1 && type.IsAssignableFrom(typeof(List<>).MakeGenericType(kinds)))
        {
            if (!ReadRows(state, index, kinds[0], isStrict, out IList? rows, ref why)) return false;
            value = rows;
            return true;
        }
        if (kinds.Length != 2 || !type.IsAssignableFrom(typeof(Dictionary<,>).MakeGenericType(kinds)))
            return SetMismatch(ref why, "table", type);
        var pairs = (IDictionary)Activator.CreateInstance(typeof(Dictionary<,>).MakeGenericType(kinds))!;
        PushNil(state);
        while (Next(state, index) != 0)
        {
            // Converting a key to text would break the iteration, so read a copy of it.
            PushValue(state, -2);
            if (!TryRead(state, -1, kinds[0], isStrict, out object? key, ref why)
                || !TryRead(state, -2, kinds[1], isStrict, out object? item, ref why))
            {
                Pop(state, 3);
                return false;
            }
            pairs[key!] = item;
            Pop(state, 2);
        }
        value = pairs;
        return true;
    }

    bool ReadRows(nint state, int index, Type kind, bool isStrict, out IList? rows, ref string why)
    {
        rows = (IList)Activator.CreateInstance(typeof(List<>).MakeGenericType(kind))!;
        int count = (int)Length(state, index);
        for (int i = 1; i <= count; i++)
        {
            RawGet(state, index, i);
            bool fits = TryRead(state, -1, kind, isStrict, out object? item, ref why);
            Pop(state);
            if (!fits)
            {
                why = $"row {i}: {why}";
                return false;
            }
            rows.Add(item);
        }
        return true;
    }

    /// <summary>Describes a value in messages for script authors.</summary>
    internal string Describe(nint state, int index) => Type(state, index) switch
    {
        Kind.Userdata => engine.Objects.GetLive(state, index) is { } value ? value.GetType().Name : "userdata",
        Kind.String => $"\"{(GetText(state, index) is { Length: > 40 } text ? text[..40] + ".." : GetText(state, index))}\"",
        Kind.Table when engine.Members.FindClass(state, index) is { } type => $"the class {type.Name}",
        var kind => kind.ToString().ToLowerInvariant(),
    };

    static bool SetMismatch(ref string why, string what, Type type)
    {
        why = $"{GetTypeName(type)} expected, got {what}";
        return false;
    }

    /// <summary>Returns the name of a type for messages to script authors.</summary>
    internal static string GetTypeName(Type type)
    {
        if (Nullable.GetUnderlyingType(type) is { } bare) return GetTypeName(bare);
        if (type == typeof(string)) return "text";
        if (type == typeof(bool)) return "boolean";
        if (type == typeof(object)) return "value";
        if (type == typeof(SFix) || type.IsPrimitive)
            return type == typeof(float) || type == typeof(double) || type == typeof(SFix) ? "number" : $"number ({type.Name})";
        if (type.IsSubclassOf(typeof(Delegate)) || type == typeof(IEnumerator<Wait>)) return "function";
        if (type == typeof(Type)) return "class";
        if (type != typeof(string) && !ScriptClasses.Has(type) && type.IsAssignableTo(typeof(IEnumerable))
            || type == typeof(ScriptTable)) return "table";
        return type.Name;
    }
}
