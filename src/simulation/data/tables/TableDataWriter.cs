/*
 * Turns a filled Table into the bytes that TableDataReader reads back: a header, then the rows,
 * table by table in schema order. Write builds the body in memory first, because the header in
 * front of it carries the body's checksum.
 */
using System.Security.Cryptography;
using System.Text;

namespace Config;

/// <summary>Writes table files for `TableDataReader`.</summary>
public static class TableDataWriter
{
    public static void Write(Table table, Stream file)
    {
        byte[] body = WriteToArray(writer =>
        {
            foreach (TableSchema schema in TableSchema.Tables)
                foreach (object row in schema.RowsOf(table))
                {
                    // Built apart because the byte count goes in front of the fields; ReadStruct
                    // uses it to find the end of the row.
                    byte[] fields = WriteToArray(writer => WriteRow(writer, schema, row));
                    writer.Write(schema.Tag);
                    writer.Write(fields.Length);
                    writer.Write(fields);
                }
        });
        file.Write(WriteToArray(writer =>
        {
            WriteText(writer, TableDataReader.Magic);
            writer.Write(TableDataReader.Version);
            WriteText(writer, Table.GetBuildID());
            WriteText(writer, Convert.ToHexStringLower(MD5.HashData(body)));
            writer.Write(body);
        }));
    }

    static void WriteRow(BinaryWriter writer, TableSchema schema, object row)
    {
        // A list gives one tagged value per element: three ints take 3 × (4 + 4) = 24 bytes, an
        // empty list takes none.
        foreach (TableColumn column in schema.Columns)
            foreach (object value in column.ValuesOf(row))
            {
                writer.Write(column.Tag);
                switch (value)
                {
                    case int number: writer.Write(number); break;
                    case float number: writer.Write(number); break;
                    case bool flag: writer.Write(flag); break;
                    case string text: WriteText(writer, text); break;
                }
            }
    }

    static void WriteText(BinaryWriter writer, string text)
    {
        // The length counts UTF-8 bytes, not characters: "é" is stored as length 2.
        byte[] bytes = Encoding.UTF8.GetBytes(text);
        writer.Write(bytes.Length);
        writer.Write(bytes);
    }

    static byte[] WriteToArray(Action<BinaryWriter> write)
    {
        using var bytes = new MemoryStream();
        using var writer = new BinaryWriter(bytes);
        write(writer);
        writer.Flush();
        return bytes.ToArray();
    }
}
