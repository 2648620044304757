/*
 * Holds the game's configuration rows in memory, one Rows collection per table, and fills them
 * from a binary stream. Read checks the header before it creates a Table, so a rejected file never
 * yields a half-filled one. Deserialize then takes one tagged row after another, finds its schema
 * by the tag and adds the row to the matching collection. Index runs last, over the filled
 * collections, to build the lookups by ID and by name. A key that occurs twice ends the load with
 * an InvalidDataException.
 */
using System.Security.Cryptography;

namespace Config;

/// <summary>All tables of the game. Read-only once loaded, so matches and scripts can use them on any thread. The order of these
/// fields is the order of the tables in the file.</summary>
public sealed partial class Table
{
    /// <summary>Path in the folder of the game's files.</summary>
    public const string FileName = "config/configdata.bin";

    /// <summary>
    /// The field is readonly but starts empty: loading adds rows to this same object, which
    /// TableSchema.RowsOf returns for the table.
    /// </summary>
    public readonly Rows<AIConfigDefine> AIConfig = new();
    public readonly Rows<CDefine> C = new();
    public readonly Rows<CertificateDefine> Certificate = new();
    public readonly Rows<ClubDefine> Club = new();
    public readonly Rows<ClubHonourDefine> ClubHonour = new();
    public readonly Rows<CoachTacticRoutineDefine> CoachTacticRoutine = new();
    public readonly Rows<FirstMatchGuideDefine> FirstMatchGuide = new();
    public readonly Rows<FirstMatchPlayerDefine> FirstMatchPlayer = new();
    public readonly Rows<FirstMatchProcessDefine> FirstMatchProcess = new();
    public readonly Rows<FirstMatchStatisticsDefine> FirstMatchStatistics = new();
    public readonly Rows<MatchDefineDefine> MatchDefine = new();
    public readonly Rows<MatchStatisticsDefine> MatchStatistics = new();
    public readonly Rows<PlayerBehaviourDefine> PlayerBehaviour = new();
    public readonly Rows<PlayerBuffDefine> PlayerBuff = new();
    public readonly Rows<PlayerRoleDefine> PlayerRole = new();
    public readonly Rows<PlayerSkillListDefine> PlayerSkillList = new();
    public readonly Rows<PlayerTalentListDefine> PlayerTalentList = new();
    public readonly Rows<PlayerTechListDefine> PlayerTechList = new();
    public readonly Rows<PlayerTrainingPhaseDefine> PlayerTrainingPhase = new();
    public readonly Rows<PlayerTrainingTeamPhaseDefine> PlayerTrainingTeamPhase = new();
    public readonly Rows<PlayfieldAreaDefine> PlayfieldArea = new();
    /// <summary>
    /// A row class is named after its table plus "Define", so PlayfieldAreaDefine is both this
    /// table and the row class of PlayfieldArea above.
    /// </summary>
    public readonly Rows<PlayfieldAreaDefineDefine> PlayfieldAreaDefine = new();
    public readonly Rows<PropertyListDefine> PropertyList = new();
    public readonly Rows<QualifyMatchStageDefine> QualifyMatchStage = new();
    public readonly Rows<RPMatchTaskDefine> RPMatchTask = new();
    public readonly Rows<TeamBuffDefine> TeamBuff = new();
    public readonly Rows<TeamShirtDefine> TeamShirt = new();
    public readonly Rows<TeamStrategyDefine> TeamStrategy = new();
    public readonly Rows<TeamStrategyBuffDefine> TeamStrategyBuff = new();
    public readonly Rows<TeamStrategySkillDefine> TeamStrategySkill = new();
    public readonly Rows<TeamTacticDefine> TeamTactic = new();
    public readonly Rows<TeamTacticRoutineDefine> TeamTacticRoutine = new();
    public readonly Rows<TeamTacticRoutineBuffDefine> TeamTacticRoutineBuff = new();
    public readonly Rows<TeamTacticRoutineGroupDefine> TeamTacticRoutineGroup = new();
    public readonly Rows<TeamTacticValueDefine> TeamTacticValue = new();
    public readonly Rows<TutorialGuideDefine> TutorialGuide = new();
    public readonly Rows<UserPicDefine> UserPic = new();

    public readonly TableLogger TableLogger = new();

    /// <summary>Checksum of the file the tables were read from: if it is equal on two machines, so are the rows.</summary>
    public string Checksum { get; private init; } = "";

    /// <summary>
    /// Rows of C by their Variable. Empty until Index runs; the default comparer makes the keys
    /// case-sensitive.
    /// </summary>
    readonly Dictionary<string, CDefine> constants = [];
    readonly Dictionary<string, TeamTacticValueDefine> tacticValues = [];

    /// <summary>Returns the build ID that a table file must have.</summary>
    public static string GetBuildID() => Convert.ToHexStringLower(MD5.HashData([]));

    /// <summary>Reads a table file. Throws if it is damaged or comes from another version or build.</summary>
    public static Table Read(Stream file)
    {
        // The stream must be seekable: the reader takes its Length as the bound, and ReadHeader
        // sets Position back after hashing the rows. It is left open for the caller.
        var reader = new TableDataReader(file);
        // The checks run in the order magic, version, build, checksum, and the first mismatch
        // decides: a file with another version and another build is reported for its version.
        string? fault = reader.ReadHeader(GetBuildID()) switch
        {
            TableHeader.Accepted => null,
            TableHeader.NotATableFile => "it is not a table file",
            TableHeader.OtherVersion => $"its version is not {TableDataReader.Version}",
            TableHeader.OtherBuild => "it comes from another build",
            _ => "its content does not match its checksum",
        };
        if (fault != null) throw new InvalidDataException($"The game's tables cannot be used: {fault}. Build the content again.");
        var table = new Table { Checksum = reader.Checksum };
        Deserialize(table, reader);
        return table;
    }

    /// <summary>
    /// Expects a reader that stands at the first row, as ReadHeader leaves it, and a table without
    /// rows. It calls Index itself, so callers must not call it again: the names would already be
    /// in the dictionaries and count as duplicates.
    /// </summary>
    public static void Deserialize(Table table, TableDataReader reader)
    {
        for (int tag; (tag = reader.ReadTag()) != TableDataReader.End;)
        {
            TableSchema? schema = TableSchema.Tables.FirstOrDefault(schema => schema.Tag == tag);
            // A tag without a schema is stepped over by its type and length, so an unknown table
            // does not stop the load.
            if (schema == null) reader.Skip(tag);
            else schema.RowsOf(table).Add(reader.ReadStruct(schema));
        }
        table.Index();
    }

    /// <summary>Builds the lookup indexes. Call it once, after adding all rows.</summary>
    public void Index()
    {
        foreach (TableSchema schema in TableSchema.Tables)
        {
            IRows rows = schema.RowsOf(this);
            // Rows.Index is called while the same rows are being enumerated, so it must not add or
            // remove rows.
            foreach (object row in rows)
            {
                // Relies on the first column of each table being an int ID. ValuesOf returns a
                // sequence because a column may be a list; here First takes the single value.
                int ID = schema.Columns[0].ValuesOf(row).Cast<int>().First();
                if (!rows.Index(ID, row)) throw DuplicateKey(schema.Name, nameof(ID), ID);
            }
        }
        // These names are a second key besides ID: rows 1 and 2 that share a Variable pass the
        // loop above and fail here.
        foreach (CDefine row in C)
            if (!constants.TryAdd(row.Variable, row)) throw DuplicateKey(nameof(C), nameof(row.Variable), row.Variable);
        foreach (TeamTacticValueDefine row in TeamTacticValue)
            if (!tacticValues.TryAdd(row.ValueName, row))
                throw DuplicateKey(nameof(TeamTacticValue), nameof(row.ValueName), row.ValueName);

        static InvalidDataException DuplicateKey(string table, string column, object key) =>
            new($"Table {table} has two rows with {column} {key}.");
    }
}
