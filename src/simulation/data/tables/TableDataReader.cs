using System.Security.Cryptography;
using System.Text;

namespace Config;

public enum TableHeader
{
    Accepted,
    NotATableFile,
    OtherVersion,
    OtherBuild,
    Damaged,
}

/// <summary>Reads tagged values up to the end of a structure. Nested readers share the position in the file.</summary>
public sealed class TableDataReader
{
    public const string Magic = "TT";
    public const int Version = 4;

    /// <summary>Returned instead of a tag at the end of the structure.</summary>
    public const int End = -1;

    readonly Stream file;
    readonly BinaryReader source;
    readonly long bound;

    public TableDataReader(Stream file)
    {
        this.file = file;
        source = new BinaryReader(file, Encoding.UTF8, leaveOpen: true);
        bound = file.Length;
    }

    TableDataReader(TableDataReader parent, long bound)
    {
        file = parent.file;
        source = parent.source;
        this.bound = bound;
    }

    /// <summary>Checksum of everything after the header. Empty until the header has been read.</summary>
    public string Checksum { get; private set; } = "";

    /// <summary>Reads and checks the header, which ends at the first row. If `build` is null, any build is accepted.</summary>
    public TableHeader ReadHeader(string? build)
    {
        try
        {
            if (ReadString() != Magic) return TableHeader.NotATableFile;
            if (ReadInt32() != Version) return TableHeader.OtherVersion;
            if (ReadString() != build && build != null) return TableHeader.OtherBuild;
            Checksum = ReadString();
            long body = file.Position;
            string actual = Convert.ToHexStringLower(MD5.HashData(file));
            file.Position = body;
            return actual == Checksum ? TableHeader.Accepted : TableHeader.Damaged;
        }
        catch (InvalidDataException)
        {
            return TableHeader.NotATableFile;
        }
    }

    public bool CanRead(int bytes) => file.Position + bytes <= bound;

    public int ReadTag() => CanRead(4) ? ReadInt32() : End;

    public int ReadInt32()
    {
        RequireBytes(4);
        return source.ReadInt32();
    }

    public float ReadFloat()
    {
        RequireBytes(4);
        return source.ReadSingle();
    }

    public bool ReadBool()
    {
        RequireBytes(1);
        return source.ReadByte() != 0;
    }

    public string ReadString() => Encoding.UTF8.GetString(source.ReadBytes(ReadLength()));

    public object ReadValue(int type) => type switch
    {
        TableTag.Integer => ReadInt32(),
        TableTag.Float => ReadFloat(),
        TableTag.Text => ReadString(),
        TableTag.Boolean => ReadBool(),
        _ => throw new InvalidDataException($"Unknown value type {type} in a table file."),
    };

    /// <summary>Reads a row. Skips unknown columns, which a newer file may have.</summary>
    public object ReadStruct(TableSchema schema)
    {
        int length = ReadLength();
        var fields = new TableDataReader(this, file.Position + length);
        object row = schema.NewRow();
        for (int tag; (tag = fields.ReadTag()) != End;)
        {
            if (schema.Find(tag) is { } column) column.Store(row, fields.ReadValue(TableTag.TypeOf(tag)));
            else fields.Skip(tag);
        }
        file.Position = fields.bound;
        return row;
    }

    /// <summary>Skips the value of an unknown tag.</summary>
    public void Skip(int tag)
    {
        if (TableTag.TypeOf(tag) == TableTag.Structure) source.ReadBytes(ReadLength());
        else ReadValue(TableTag.TypeOf(tag));
    }

    int ReadLength()
    {
        int length = ReadInt32();
        RequireBytes(length);
        return length;
    }

    void RequireBytes(int bytes)
    {
        if (bytes < 0 || !CanRead(bytes)) throw new InvalidDataException("Out of struct bound");
    }
}
