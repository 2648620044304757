using System.Text;

namespace Simulation.Tests;

public class TextTests
{
    [Theory]
    [InlineData("", 0)]
    [InlineData("123456789", 0xCBF43926)]
    [InlineData("abc", 0x352441C2)]
    [InlineData("é", 0x0E048D3E)]
    public void ComputesChecksumsOfTexts(string text, uint expected)
    {
        Assert.Equal(expected, ChecksumCrc32.Compute(text));
        Assert.Equal(expected, ChecksumCrc32.ComputeBytes(Encoding.UTF8.GetBytes(text)));
    }

    [Theory]
    [InlineData("1.5,2,3", "1.5000 2.0000 3.0000")]
    [InlineData("0, -0.25", "0.0000 -0.2500 0.0000")]
    [InlineData(",5", "0.0000 5.0000 0.0000")]
    [InlineData("1,2,3,4", "1.0000 2.0000 3.0000")]
    [InlineData("a,b,c", "0.0000 0.0000 0.0000")]
    [InlineData("", "0.0000 0.0000 0.0000")]
    public void ParsesVectors(string text, string expected) =>
        Assert.Equal(expected, StringParseUtil.VectorFromString(text).ToString());

    [Fact]
    public void ErrorLinesBeginWithTheTime()
    {
        var now = new DateTime(2024, 12, 25, 9, 5, 3, 42);
        Assert.Equal(" [ 12-25 09:05:03.042 ]Error teamBuff 包含重复id 7",
            MatchDebugLog.ErrorLine(now, "Error teamBuff 包含重复id {0}", [7]));
    }
}
