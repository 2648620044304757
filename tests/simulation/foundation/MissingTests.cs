/*
 * Checks that Missing.Value yields the default of its type and records the calling class and
 * method under Missing.Calls.
 */
namespace Simulation.Tests;

public class MissingTests
{
    [Fact]
    public void AMissingBodyIsCountedByItsName()
    {
        Assert.Equal(0, Missing.Value<int>());
        Assert.Contains("MissingTests.AMissingBodyIsCountedByItsName", Missing.Calls.Keys);
    }
}
