using System.Reflection;
using System.Security.Cryptography;
using System.Text;

namespace Simulation.Tests;

public class TableTests
{
    const int headerLength = 82;

    /// <summary>Returns two rows of every table, with a value in every column.</summary>
    static Config.Table CreateFullTable()
    {
        var table = new Config.Table();
        int value = 0;
        foreach (Config.TableSchema schema in Config.TableSchema.Tables)
            for (int count = 0; count < 2; count++)
            {
                object row = schema.NewRow();
                foreach (Config.TableColumn column in schema.Columns)
                    for (int i = 0; i < (column.IsList ? count * 2 : 1); i++)
                        column.Store(row, column.ValueType == typeof(int) ? ++value
                            : column.ValueType == typeof(float) ? ++value / 8f
                            : column.ValueType == typeof(bool) ? count == 0
                            : $"球 {++value}");
                schema.RowsOf(table).Add(row);
            }
        return table;
    }

    static byte[] Write(Config.Table table)
    {
        var file = new MemoryStream();
        Config.TableDataWriter.Write(table, file);
        return file.ToArray();
    }

    /// <summary>Returns a file with this body and a correct checksum, so that the reader itself has to detect errors in
    /// it.</summary>
    static byte[] WithBody(byte[] body)
    {
        byte[] header = Write(new Config.Table())[..(headerLength - 32)];
        return [.. header, .. Encoding.ASCII.GetBytes(Convert.ToHexStringLower(MD5.HashData(body))), .. body];
    }

    static byte[] Bytes(params object[] values)
    {
        var bytes = new MemoryStream();
        var writer = new BinaryWriter(bytes);
        foreach (object value in values)
        {
            if (value is int number) writer.Write(number);
            else if (value is byte small) writer.Write(small);
            else if (value is byte[] more) writer.Write(more);
            else writer.Write(Encoding.UTF8.GetBytes((string)value));
        }
        return bytes.ToArray();
    }

    static Config.Table Read(byte[] file) => Config.Table.Read(new MemoryStream(file));

    [Fact]
    public void TablesSurviveWritingAndReading()
    {
        byte[] file = Write(CreateFullTable());
        Config.Table table = Read(file);
        Assert.Equal(file, Write(table));
        Assert.Equal(37, Config.TableSchema.Tables.Count);
    }

    /// <summary>Scripts and servers have files in this format. Its tags must not change when a field or a table moves in the
    /// code.</summary>
    [Theory]
    [InlineData("AIConfig", 0x000A0000, "CrossHeight", 0x0001000B)]
    [InlineData("MatchDefine", 0x000A000A, "PenaltyAreaHeight", 0x0001000D)]
    [InlineData("MatchDefine", 0x000A000A, "GoalWidth", 0x00050009)]
    [InlineData("PlayerBuff", 0x000A000D, "MatchTime", 0x00010013)]
    [InlineData("PlayerSkillList", 0x000A000F, "Effect", 0x0006000F)]
    [InlineData("TeamTacticRoutine", 0x000A001F, "Reuse", 0x0007000C)]
    [InlineData("UserPic", 0x000A0024, "Pic", 0x00060002)]
    public void TagsNeverChange(string table, int tag, string column, int columnTag)
    {
        Config.TableSchema schema = Config.TableSchema.Tables.Single(schema => schema.Name == table);
        Assert.Equal(tag, schema.Tag);
        Assert.Equal(columnTag, schema.Find(column)!.Tag);
    }

    [Theory]
    [InlineData(4, (byte)'t', "not a table file")]
    [InlineData(6, 3, "its version is not")]
    [InlineData(20, (byte)'x', "another build")]
    [InlineData(60, (byte)'x', "checksum")]
    [InlineData(headerLength + 20, 99, "checksum")]
    [InlineData(0, 99, "not a table file")]
    public void DamagedFilesAreRejected(int offset, byte value, string message)
    {
        byte[] file = Write(CreateFullTable());
        file[offset] = value;
        Assert.Contains(message, Assert.Throws<InvalidDataException>(() => Read(file)).Message);
    }

    /// <summary>Newer files may contain columns and tables that an older game does not know. Everything after them must still be
    /// read.</summary>
    [Fact]
    public void UnknownColumnsAndTablesAreSkipped()
    {
        byte[] row = Bytes(0x00010000, 7, 0x000600FF, 5, "Later", 0x000700FF, (byte)1, 0x00010001, 3,
            0x000A0000, 4, 0x00010000, 0x00010005, 9);
        Config.Table table = Read(WithBody(Bytes(0x000A00FF, row.Length, row, 0x000A000D, row.Length, row)));
        Assert.Equal((7, 3, 9), (table.PlayerBuff[0].ID, table.PlayerBuff[0].BuffStack, table.PlayerBuff[0].BuffGroupStack));
    }

    [Fact]
    public void ValuesCanComeInAnyOrder()
    {
        byte[] row = Bytes(0x00010009, 1, 0x00010000, 5, 0x00010009, 2, 0x00010000, 6, 0x00010009, 3);
        Config.Table table = Read(WithBody(Bytes(0x000A000D, row.Length, row)));
        Assert.Equal(6, table.PlayerBuff[0].ID);
        Assert.Equal([1, 2, 3], table.PlayerBuff[0].TargetVal);
        Assert.Equal(-1, Read(WithBody(Bytes(0x000A0017, 0))).QualifyMatchStage[0].EndTime);
    }

    [Theory]
    [InlineData(-4, 4)]
    [InlineData(400, 4)]
    [InlineData(12, -1)]
    [InlineData(12, 400)]
    [InlineData(8, 5)]
    public void LengthsBeyondTheEndOfTheRowAreRejected(int rowLength, int textLength)
    {
        byte[] body = Bytes(0x000A000D, rowLength, 0x00060003, textLength, "abcd");
        Assert.Equal("Out of struct bound", Assert.Throws<InvalidDataException>(() => Read(WithBody(body))).Message);
    }

    [Fact]
    public void DuplicateIDsAreRejected()
    {
        var table = new Config.Table { PlayerBuff = { new() { ID = 7 }, new() { ID = 7 } }, TeamBuff = { new() { ID = 7 } } };
        Assert.Contains("PlayerBuff", Assert.Throws<InvalidDataException>(() => Read(Write(table))).Message);
        table.PlayerBuff.RemoveAt(0);
        Read(Write(table));
    }

    [Fact]
    public void FailedLookUpsAreLoggedUnlessThereIsADefault()
    {
        List<string> log = [];
        Config.Table table = Read(Write(new Config.Table { C = { new() { ID = 1, Variable = "SkipMatch" } } }));
        table.TableLogger.Logged += log.Add;
        var fallback = new Config.PlayerBuffDefine();
        Assert.Same(fallback, table.GetPlayerBuffByID(9, fallback));
        Assert.Equal(1, table.GetCByVariable("SkipMatch")!.ID);
        Assert.Null(table.GetPlayerBuffByID(9));
        Assert.Null(table.GetCByVariable("skipmatch"));
        Assert.Null(table.GetTeamTacticValueByValueName(""));
        Assert.Equal(["GetPlayerBuffByID failed, ID: 9", "GetCByVariable failed, Variable: skipmatch",
            "GetTeamTacticValueByValueName failed, ValueName: "], log);
    }

    /// <summary>If two tables have the same row class, a look-up that searches the wrong one compiles, and only fails during a
    /// match.</summary>
    [Fact]
    public void LookUpsSearchTheirOwnTable()
    {
        Config.Table table = Read(Write(CreateFullTable()));
        foreach (Config.TableSchema schema in Config.TableSchema.Tables)
        {
            object row = schema.RowsOf(table)[1]!;
            MethodInfo lookUp = typeof(Config.Table).GetMethod($"Get{schema.Name}ByID")!;
            Assert.Same(row, lookUp.Invoke(table, [schema.Columns[0].ValuesOf(row).Cast<int>().Single(), null]));
        }
    }
}
