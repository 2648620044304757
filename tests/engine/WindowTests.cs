using System.Numerics;
using System.Runtime.InteropServices;

namespace Engine.Tests;

/// <summary>These tests need a display; `./test` provides a virtual one.</summary>
public class WindowTests
{
    public WindowTests() => Assert.SkipWhen(
        OperatingSystem.IsLinux() && string.IsNullOrEmpty(Environment.GetEnvironmentVariable("DISPLAY")), "There is no display.");

    /// <summary>Renders ground with a shadow, two figures that share a skinned mesh but wear different shirts, and text. The
    /// second run uses a new window.</summary>
    [Theory]
    [InlineData(1, 0)]
    [InlineData(1.5, 4)]
    public void TheWindowShowsWhatStandsInTheScene(float scale, int smoothing)
    {
        string folder = Path.Combine(Path.GetTempPath(), $"window-{Guid.NewGuid():N}"),
            file = Path.Combine(folder, "picture.png");
        Directory.CreateDirectory(Path.Combine(folder, "shaders"));
        File.WriteAllText(Path.Combine(folder, "shaders", "TestGround.glsl"), """
            uniform vec3 grass = vec3(0, 1, 0);
            #fragment
            vec4 Paint() { return vec4(grass, 1); }
            """);
        File.WriteAllText(Path.Combine(folder, "shaders", "TestShirt.glsl"), """
            each vec4 shirt = vec4(1);
            #fragment
            vec4 Paint() { return shirt; }
            """);
        using Stage stage = new();
        Assets.AddFolder(folder);
        try
        {
            Assert.True(App.Start(true), "the window did not open");
            Camera camera = new Node("camera") { Position = new(0, 3, -8), Angles = new(12, 0, 0) }.Add<Camera>(x =>
                x.Background = new(0, 0, 1, 1));
            new Node("sun") { Angles = new(45, 90, 0) }.Add<Light>();
            new Node("ground").Add<Model>(x =>
            {
                x.Mesh = new()
                {
                    Points = [new(-20, 0, -20), new(-20, 0, 20), new(20, 0, 20), new(20, 0, -20)],
                    Triangles = [0, 1, 2, 0, 2, 3],
                };
                x.Material.Shader = "TestGround";
            });
            Mesh figure = Figure();
            Vector4 red = new(1, 0, 0, 1), white = Vector4.One;
            foreach (var (x, shirt) in new[] { (-2f, red), (2f, white) })
            {
                Node player = new("player") { Position = new(x, 0, 0) };
                Node chest = new("chest", player) { Position = new(0, 1, 0) };
                Model model = player.Add<Model>(m =>
                    (m.Mesh, m.Bones, m.Casts, m.Material.Shader) = (figure, [chest], true, "TestShirt"));
                model.Material.Set("shirt", shirt);
                // In the planar shadow, the flattened mesh covers each point from both sides, and must darken it only once.
                model.Material.TwoSided = true;
            }
            Layout.Parse("hud Canvas\n  score Text at=40,20 size=400,60 value=\"RED 2:1 红队\" fontsize=40 bold=true color=#ff0")
                .Make();

            (Quality.Scale, Quality.Smoothing) = (scale, smoothing);
            App.SavePicture(file);
            stage.Tick(2);
            Texture picture = Texture.Read(File.ReadAllBytes(file))!;
            Assert.Equal((App.Width, App.Height), (picture.Width, picture.Height));
            byte[] pixels = picture.Pixels;
            Assert.Equal(red, At(new(-2, 1, 0)));
            Assert.Equal(white, At(new(2, 1, 0)));
            Assert.Equal(new(0, 1, 0, 1), At(new(0, 0, -2)));
            Assert.Equal(new(0, 0, 0, 1), At(new(-1, 0, 0)));
            Vector3 shadow = camera.ToScreen(new(-1, 0, 0));
            Assert.InRange(pixels[((int)shadow.Y * picture.Width + (int)shadow.X) * 4 + 1], 90, 125);
            Assert.Equal(new(0, 0, 1, 1), At(new(0, 12, 60)));
            int letters = 0;
            for (int y = 20; y < 80; y++)
                for (int x = 40; x < 440; x++)
                    if (pixels[(y * picture.Width + x) * 4] > 200 && pixels[(y * picture.Width + x) * 4 + 2] < 60) letters++;
            Assert.InRange(letters, 1000, 12000);

            // A part of the view that is rendered alone looks the same as in the full image, also at its edges.
            camera.Drawn = new(0.6f, 0.3f, 0.4f, 0.5f);
            App.SavePicture(file);
            stage.Tick(2);
            byte[] part = Texture.Read(File.ReadAllBytes(file))!.Pixels;
            for (int y = picture.Height * 3 / 10 + 1; y < picture.Height * 8 / 10; y++)
            {
                var row = (picture.Width * (y * 8 + 5) / 8 * 4)..(picture.Width * (y + 1) * 4);
                Assert.True(pixels.AsSpan(row).SequenceEqual(part.AsSpan(row)), $"row {y} differs");
            }

            Vector4 At(Vector3 world)
            {
                Vector3 seen = camera.ToScreen(world);
                int at = ((int)seen.Y * picture.Width + (int)seen.X) * 4;
                return Vector4.Round(new Vector4(pixels[at], pixels[at + 1], pixels[at + 2], pixels[at + 3]) / 255);
            }
            Assert.Empty(stage.Logged);
        }
        finally
        {
            (Quality.Scale, Quality.Smoothing) = (1, 0);
            Directory.Delete(folder, true);
        }
    }

    /// <summary>For example, the blurred background of a footballer, and everything behind a panel.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void WhatAnotherCameraSeesBeyondStandsUpright(bool behindAPanel)
    {
        string file = Path.Combine(Path.GetTempPath(), $"beyond-{Guid.NewGuid():N}.png");
        using Stage stage = new();
        try
        {
            Assert.True(App.Start(true), "the window did not open");
            new Node("roof") { Layer = 1, Position = new(0, 0.5f, 5) }.Add<Model>(x =>
                (x.Mesh, x.Material) = (Figure(), new() { Shader = "Plain", Color = new(1, 0, 0, 1), TwoSided = true }));
            Texture far = new(64, 64), near = new(64, 64);
            Add(2, far, null);
            if (behindAPanel) Add(4, near, far);
            Add(4, null, behindAPanel ? near : far);
            App.SavePicture(file);
            stage.Tick(2);
            Texture picture = Texture.Read(File.ReadAllBytes(file))!;
            int Red(float height) => picture.Pixels[((int)(picture.Height * height) * picture.Width + picture.Width / 2) * 4];
            Assert.Equal((255, 0), (Red(0.25f), Red(0.75f)));
            Assert.Empty(stage.Logged);
        }
        finally
        {
            File.Delete(file);
        }

        static void Add(int layers, Texture? target, Texture? beyond) => new Node("camera").Add<Camera>(x =>
            (x.Layers, x.Target, x.Beyond, x.Background) = (layers, target, beyond, new(0, 0, 1, 1)));
    }

    /// <summary>A box two metres high that is attached to a single bone.</summary>
    static Mesh Figure()
    {
        Vector3[] points =
            [.. Enumerable.Range(0, 8).Select(i => new Vector3((i & 1) * 0.8f - 0.4f, (i >> 1 & 1) * 2, (i >> 2) * 0.4f - 0.2f))];
        int[] triangles = [0, 2, 3, 0, 3, 1, 4, 5, 7, 4, 7, 6, 0, 4, 6, 0, 6, 2, 1, 3, 7, 1, 7, 5, 2, 6, 7, 2, 7, 3, 0, 1, 5,
            0, 5, 4];
        return new()
        {
            Points = points, Triangles = triangles, Bones = new (byte, byte, byte, byte)[8],
            Weights = [.. points.Select(_ => new Vector4(1, 0, 0, 0))],
            BindPoses = [Matrix4x4.CreateTranslation(0, -1, 0)], BoneNames = ["chest"],
        };
    }

    /// <summary>Regression: while minimised, the window library blocked everything, and the game could not quit.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public async Task WhoMinimisesTheWindowCanStillEndTheGame(bool rests)
    {
        if (!OperatingSystem.IsLinux()) return;
        const int patience = 20000;
        using Stage stage = new();
        App.Title = $"window {Guid.NewGuid():N}";
        Assert.True(App.Start(true), "the window did not open");
        stage.Tick(3);
        App.RestsMinimised = rests;
        long ticks = 0, pictures = 0;
        using ManualResetEventSlim ended = new();
        Task<bool> outside = Task.Run(async () =>
        {
            Minimise(App.Title, true);
            await Task.Delay(1000);
            (ticks, pictures) = (App.Ticked, App.Pictures);
            await Task.Delay(1000);
            (ticks, pictures) = (App.Ticked - ticks, App.Pictures - pictures);
            App.Quit();
            if (ended.Wait(patience)) return true;
            Minimise(App.Title, false);
            return false;
        });
        App.Run();
        ended.Set();
        App.RestsMinimised = false;
        Assert.True(await outside, "The game only quits once the window has been restored.");
        Assert.Equal((rests, 0), (ticks == 0, pictures));
    }

    /// <summary>The request may arrive at any point within a tick.</summary>
    [Theory]
    [InlineData(300)]
    [InlineData(305)]
    [InlineData(310)]
    public async Task WhoClosesTheWindowEndsTheGame(int after)
    {
        if (!OperatingSystem.IsLinux()) return;
        const int patience = 5000;
        using Stage stage = new();
        App.Title = $"window {Guid.NewGuid():N}";
        Assert.True(App.Start(true), "the window did not open");
        using ManualResetEventSlim ended = new();
        Task<bool> outside = Task.Run(async () =>
        {
            await Task.Delay(after);
            Find(App.Title, Close);
            if (ended.Wait(patience)) return true;
            App.Quit();
            return false;
        });
        App.Run();
        ended.Set();
        Assert.True(await outside, "The request to close the window was ignored.");

        static void Close(nint screen, nint window)
        {
            const int message = 33;
            nint[] told = new nint[24];
            (told[0], told[4], told[5], told[6], told[7]) = (message, window, XInternAtom(screen, "WM_PROTOCOLS", false), 32,
                XInternAtom(screen, "WM_DELETE_WINDOW", false));
            XSendEvent(screen, window, false, 0, told);
        }
    }

    [DllImport("libX11.so.6")] static extern nint XOpenDisplay(nint name);
    [DllImport("libX11.so.6")] static extern int XCloseDisplay(nint screen);
    [DllImport("libX11.so.6")] static extern nint XDefaultRootWindow(nint screen);
    [DllImport("libX11.so.6")] static extern int XFetchName(nint screen, nint window, out nint name);
    [DllImport("libX11.so.6")] static extern nint XInternAtom(nint screen, string name, bool onlyIfKnown);
    [DllImport("libX11.so.6")]
    static extern int XQueryTree(nint screen, nint window, out nint root, out nint parent, out nint children, out int count);
    [DllImport("libX11.so.6")]
    static extern int XChangeProperty(nint screen, nint window, nint name, nint kind, int bits, int how, nint[] value, int count);

    [DllImport("libX11.so.6")] static extern int XSendEvent(nint screen, nint window, bool further, nint mask, nint[] what);

    /// <summary>Sets the window's state as a window manager would; virtual displays have none.</summary>
    static void Minimise(string title, bool away) => Find(title, (screen, window) =>
    {
        nint state = XInternAtom(screen, "WM_STATE", false);
        XChangeProperty(screen, window, state, state, 32, 0, [away ? 3 : 1, 0], 2);
    });

    static void Find(string title, Action<nint, nint> found)
    {
        nint screen = XOpenDisplay(0);
        XQueryTree(screen, XDefaultRootWindow(screen), out _, out _, out nint children, out int count);
        for (int i = 0; i < count; i++)
        {
            nint window = Marshal.ReadIntPtr(children, i * nint.Size);
            if (XFetchName(screen, window, out nint name) != 0 && Marshal.PtrToStringUTF8(name) == title) found(screen, window);
        }
        XCloseDisplay(screen);
    }
}
