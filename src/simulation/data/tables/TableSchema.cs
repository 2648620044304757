using System.Collections;
using System.Reflection;

namespace Config;

/// <summary>The columns of one table, taken from the public fields of its row class.</summary>
public sealed class TableSchema
{
    public static readonly IReadOnlyList<TableSchema> Tables =
        [.. FieldsOf(typeof(Table)).Where(field => typeof(IRows).IsAssignableFrom(field.FieldType))
            .Select((field, number) => new TableSchema(field, number))];

    readonly FieldInfo rows;

    TableSchema(FieldInfo rows, int number)
    {
        this.rows = rows;
        RowType = rows.FieldType.GenericTypeArguments[0];
        Tag = TableTag.Of(TableTag.Structure, number);
        Columns = [.. FieldsOf(RowType).Select((field, index) => new TableColumn(field, index))];
    }

    public string Name => rows.Name;
    public int Tag { get; }
    public Type RowType { get; }
    public IReadOnlyList<TableColumn> Columns { get; }

    public IRows RowsOf(Table table) => (IRows)rows.GetValue(table)!;

    public object NewRow() => Activator.CreateInstance(RowType)!;

    public TableColumn? Find(int tag)
    {
        int index = tag & 0xffff;
        return index < Columns.Count && Columns[index].Tag == tag ? Columns[index] : null;
    }

    public TableColumn? Find(string name) => Columns.FirstOrDefault(column => column.Name == name);

    static IEnumerable<FieldInfo> FieldsOf(Type type) =>
        type.GetFields(BindingFlags.Public | BindingFlags.Instance).OrderBy(field => field.MetadataToken);
}

public sealed class TableColumn
{
    readonly FieldInfo member;

    internal TableColumn(FieldInfo member, int index)
    {
        this.member = member;
        IsList = member.FieldType.IsGenericType;
        ValueType = IsList ? member.FieldType.GenericTypeArguments[0] : member.FieldType;
        int type = ValueType == typeof(int) ? TableTag.Integer
            : ValueType == typeof(float) ? TableTag.Float
            : ValueType == typeof(string) ? TableTag.Text
            : ValueType == typeof(bool) ? TableTag.Boolean
            : throw new NotSupportedException($"{member.DeclaringType}.{Name}: table columns cannot have the type {ValueType}.");
        Tag = TableTag.Of(type, index);
    }

    public string Name => member.Name;
    public int Tag { get; }
    public bool IsList { get; }

    /// <summary>The type of the value or, in list columns, of an element.</summary>
    public Type ValueType { get; }

    /// <summary>Sets the value or, in list columns, appends it.</summary>
    public void Store(object row, object value)
    {
        if (IsList) ((IList)member.GetValue(row)!).Add(value);
        else member.SetValue(row, value);
    }

    /// <summary>Returns the elements of a list column, or the single value of any other.</summary>
    public IEnumerable ValuesOf(object row) => IsList ? (IEnumerable)member.GetValue(row)! : new[] { member.GetValue(row)! };
}

/// <summary>Every value in the file follows a tag: its type in the upper 16 bits, the index of its column or table in the
/// lower.</summary>
public static class TableTag
{
    public const int Integer = 1;
    public const int Float = 5;
    public const int Text = 6;
    public const int Boolean = 7;
    public const int Structure = 10;

    public static int Of(int type, int number) => (type << 16) + number;
    public static int TypeOf(int tag) => tag >> 16;
}

public interface IRows : IList
{
    /// <summary>Adds a row to the lookup by ID. Returns false if another row already has this ID.</summary>
    bool Index(int ID, object row);
}

/// <summary>The rows of one table in the order of the file.</summary>
public sealed class Rows<TRow> : List<TRow>, IRows where TRow : class
{
    internal readonly Dictionary<int, TRow> byID = [];

    bool IRows.Index(int ID, object row) => byID.TryAdd(ID, (TRow)row);
}

/// <summary>Reports failed lookups to its subscribers.</summary>
public sealed class TableLogger
{
    public event Action<string>? Logged;

    public void Error(string message) => Logged?.Invoke(message);
}
