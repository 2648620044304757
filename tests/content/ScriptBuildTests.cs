using System.IO.Compression;

namespace Content.Tests;

public sealed class ScriptBuildTests : IDisposable
{
    readonly string folder = Directory.CreateTempSubdirectory("scripts").FullName;

    public void Dispose() => Directory.Delete(folder, true);

    void Write(string name, string text)
    {
        string file = Path.Combine(folder, name);
        Directory.CreateDirectory(Path.GetDirectoryName(file)!);
        File.WriteAllText(file, text);
    }

    [Fact]
    public void PackagesContainAllScriptsAndChangeOnlyWithThem()
    {
        Write("content/scripts/Main.lua", "return 'first'");
        Write("content/scripts/screens/Home.lua", "return 'home'");
        Write("content/scripts/odd/deep/Thing.lua", "return 1");
        Write("build/scripts/Roles.lua", "return {}");
        string content = Path.Combine(folder, "content"), build = Path.Combine(folder, "build"),
            packed = Path.Combine(build, "lua", "lua64");
        ScriptBuild.Run(content, build);
        Dictionary<string, byte[]> first = Directory.GetFiles(packed).ToDictionary(file => Path.GetFileName(file),
            File.ReadAllBytes);
        Assert.Equal(["lua.zip", "lua_config.zip", "lua_misc.zip", "lua_view.zip"], first.Keys.Order());
        using (ZipArchive zip = ZipFile.OpenRead(Path.Combine(packed, "lua_view.zip")))
        using (StreamReader text = new(zip.GetEntry("screens/Home.lua")!.Open()))
            Assert.Equal("return 'home'", text.ReadToEnd());

        File.SetLastWriteTime(Path.Combine(folder, "content/scripts/Main.lua"), DateTime.Now.AddDays(-1));
        Write("content/scripts/screens/Home.lua", "return 'new home'");
        ScriptBuild.Run(content, build);
        Assert.Equal(["lua_view.zip"],
            first.Keys.Where(name => !first[name].AsSpan().SequenceEqual(File.ReadAllBytes(Path.Combine(packed, name)))));

        Write("content/scripts/core/home.lua", "return 'another'");
        Assert.Contains("core/home.lua and screens/Home.lua",
            Assert.Throws<ContentException>(() => ScriptBuild.Run(content, build)).Message);
    }
}
