namespace Content.Tests;

public sealed class TableBuildTests : IDisposable
{
    readonly string folder = Directory.CreateTempSubdirectory("tables").FullName;

    string Content => Path.Combine(folder, "content");
    string Build => Path.Combine(folder, "build");

    public TableBuildTests()
    {
        string root = Program.Root();
        foreach (string source in TableBuild.Sources(Path.Combine(root, "content")))
        {
            if (Path.GetExtension(source) == ".dll") continue;
            string copy = Path.Combine(folder, Path.GetRelativePath(root, source));
            Directory.CreateDirectory(Path.GetDirectoryName(copy)!);
            File.Copy(source, copy);
        }
    }

    public void Dispose() => Directory.Delete(folder, true);

    string[] Faults() =>
        Assert.Throws<ContentException>(() => TableBuild.Run(Content, Build)).Message.Split(Environment.NewLine);

    /// <summary>Machines that play each other online compare the checksums of the table file.</summary>
    [Fact]
    public void TablesAreBuiltDeterministically()
    {
        TableBuild.Run(Content, Build);
        byte[] first = File.ReadAllBytes(Path.Combine(Build, Config.Table.FileName));
        TableBuild.Run(Content, Build);
        Assert.Equal(first, File.ReadAllBytes(Path.Combine(Build, Config.Table.FileName)));
    }

    [Theory]
    [InlineData("tables/C.txt", "SkipMatch  ", "SkipMatsch ", "the constant SkipMatch is missing")]
    [InlineData("tables/C.txt", "3|0", "3|O", "ConcedeFailure is \"3|O\", not a number")]
    [InlineData("tables/MatchDefine.txt", "MatchTimeNormal=60", "MatchTimeNormal=70", "row 90 does not divide 5400")]
    [InlineData("tables/PlayerBuff.txt", "22,21", "22,99", "row 101 refers to BuffPropID 99")]
    [InlineData("tables/PlayerBuff.txt", "8,10", "8", "row 101 has 2 BuffPropID, but 1 BuffPropVal")]
    [InlineData("tables/PlayerRole.txt", "0,0,0,0,0,0,0,0,0,0,0,0,0,0,1000,0", "0,0", "row 9 needs 16 numbers in TacticValue")]
    [InlineData("tables/TeamTacticValue.txt", "DefenseWidthFactor", "DefenceWidth", "the value DefenseWidthFactor is missing")]
    [InlineData("tables/PlayfieldArea.txt", "0       0       13", "0       0       12", "no tile covers 12, 0")]
    [InlineData("tables/TeamShirt.txt", "30,70,180", "30,70,blue", "line 7: blue is not a valid BaseColor")]
    [InlineData("tables/TeamShirt.txt", "every SelectType", "every Selected", "no column Selected")]
    [InlineData("tables/UserPic.txt", "\n2 ", "\n1 ", "two rows with ID 1")]
    [InlineData("skills/SkillEvent_1001.xml", "101", "1", "there is no buff 1")]
    [InlineData("skills/SkillEvent_1001.xml", "OutEvent=\"2\"", "OutEvent=\"7\"", "event 7 leads back to itself")]
    [InlineData("skills/SkillEvent_1001.xml", "Name=\"press\"", "", "Event  needs Name")]
    [InlineData("skills/SkillEvent_1001.xml", "ID=\"3\"", "ID=\"4\"", "ShowSkillName has the ID of ShowSpecialUI")]
    [InlineData("formations/4-4-2.txt", "GK", "CB", "the first slot, and no other, must be the goalkeeper")]
    [InlineData("formations/4-4-2.txt", "CF ", "FC ", "Unknown role FC. Roles are GK, CB")]
    [InlineData("formations/4-4-2.txt", "0.75 ", "O.75 ", "Line 13 must have a role and its position")]
    [InlineData("formations/4-4-2.txt", "0.75 ", "7.5 ", "CF stands outside the pitch")]
    [InlineData("squads/redmoor.txt", "2,3,4", "2,3,9", "there is no shirt 9")]
    [InlineData("squads/redmoor.txt", "1004", "1009", "Fentos: there is no skill 1009")]
    [InlineData("squads/redmoor.txt", "2,3,4", "2, 3, 4", "must have a name and its value")]
    [InlineData("squads/redmoor.txt", "1004", "1OO4", "Fentos: Skill is \"1OO4\", not a whole number")]
    [InlineData("squads/redmoor.txt", "100100", "100200", "already has a player 100201")]
    [InlineData("squads/redmoor.txt", "Club      1", "Club      2", "already belongs to club 2")]
    public void ErrorsNameTheFileAndTheProblem(string file, string text, string replacement, string fault)
    {
        string path = Path.Combine(Content, file), original = File.ReadAllText(path);
        File.WriteAllText(path, original.Replace(text, replacement));
        string found = Assert.Single(Faults(), line => line.Contains(fault));
        Assert.Contains(Path.GetFileNameWithoutExtension(file), found);
    }

    /// <summary>Regression: a list kept the earlier numbers and appended the new ones.</summary>
    [Fact]
    public void LaterValuesReplaceEarlierOnes()
    {
        const string text = "every TargetVal=1,2 BuffPropTime=9\nevery TargetVal=3\nID BuffPropTime\n7 5,6";
        var texts = new Dictionary<string, string> { ["PlayerBuff.txt"] = text };
        Config.PlayerBuffDefine row = Assert.Single(TableBuild.ReadTables(texts, new Faults()).PlayerBuff);
        Assert.Equal([3, 5, 6], row.TargetVal.Concat(row.BuffPropTime));
    }

    [Fact]
    public void MissingSkillFilesAreReportedByName()
    {
        File.Delete(Path.Combine(Content, "skills", "TechEvent_998.xml"));
        Assert.Equal(["skills/TechEvent_998.xml is missing"], Faults());
    }
}
