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
    public void TheSceneIsRenderedInTheWindow(float scale, int smoothing)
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
                    Vertices = [new(-20, 0, -20), new(-20, 0, 20), new(20, 0, 20), new(20, 0, -20)],
                    Triangles = [0, 1, 2, 0, 2, 3],
                };
                x.Material.Shader = "TestGround";
            });
            Mesh figure = CreateFigure();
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

            (Quality.Scale, Quality.Multisampling) = (scale, smoothing);
            App.SaveScreenshot(file);
            stage.Tick(2);
            Texture image = Texture.Read(File.ReadAllBytes(file))!;
            Assert.Equal((App.Width, App.Height), (image.Width, image.Height));
            byte[] pixels = image.Pixels;
            Assert.Equal(red, GetPixel(new(-2, 1, 0)));
            Assert.Equal(white, GetPixel(new(2, 1, 0)));
            Assert.Equal(new(0, 1, 0, 1), GetPixel(new(0, 0, -2)));
            Assert.Equal(new(0, 0, 0, 1), GetPixel(new(-1, 0, 0)));
            Vector3 shadow = camera.ToScreen(new(-1, 0, 0));
            Assert.InRange(pixels[((int)shadow.Y * image.Width + (int)shadow.X) * 4 + 1], 90, 125);
            Assert.Equal(new(0, 0, 1, 1), GetPixel(new(0, 12, 60)));
            int letters = 0;
            for (int y = 20; y < 80; y++)
                for (int x = 40; x < 440; x++)
                    if (pixels[(y * image.Width + x) * 4] > 200 && pixels[(y * image.Width + x) * 4 + 2] < 60) letters++;
            Assert.InRange(letters, 1000, 12000);

            // A part of the view that is rendered alone looks the same as in the full image, also at its edges.
            camera.RenderedArea = new(0.6f, 0.3f, 0.4f, 0.5f);
            App.SaveScreenshot(file);
            stage.Tick(2);
            byte[] part = Texture.Read(File.ReadAllBytes(file))!.Pixels;
            for (int y = image.Height * 3 / 10 + 1; y < image.Height * 8 / 10; y++)
            {
                var row = (image.Width * (y * 8 + 5) / 8 * 4)..(image.Width * (y + 1) * 4);
                Assert.True(pixels.AsSpan(row).SequenceEqual(part.AsSpan(row)), $"row {y} differs");
            }

            Vector4 GetPixel(Vector3 world)
            {
                Vector3 seen = camera.ToScreen(world);
                int at = ((int)seen.Y * image.Width + (int)seen.X) * 4;
                return Vector4.Round(new Vector4(pixels[at], pixels[at + 1], pixels[at + 2], pixels[at + 3]) / 255);
            }
            Assert.Empty(stage.Logged);
        }
        finally
        {
            (Quality.Scale, Quality.Multisampling) = (1, 0);
            Directory.Delete(folder, true);
        }
    }

    /// <summary>Some backgrounds are images of another camera, such as the blurred one behind a footballer, and everything behind
    /// a panel.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void BackgroundsFromOtherCamerasAreUpright(bool behindAPanel)
    {
        string file = Path.Combine(Path.GetTempPath(), $"beyond-{Guid.NewGuid():N}.png");
        using Stage stage = new();
        try
        {
            Assert.True(App.Start(true), "the window did not open");
            new Node("roof") { Layer = 1, Position = new(0, 0.5f, 5) }.Add<Model>(x =>
                (x.Mesh, x.Material) = (CreateFigure(), new() { Shader = "Plain", Color = new(1, 0, 0, 1), TwoSided = true }));
            Texture far = new(64, 64), near = new(64, 64);
            Add(2, far, null);
            if (behindAPanel) Add(4, near, far);
            Add(4, null, behindAPanel ? near : far);
            App.SaveScreenshot(file);
            stage.Tick(2);
            Texture image = Texture.Read(File.ReadAllBytes(file))!;
            int Red(float height) => image.Pixels[((int)(image.Height * height) * image.Width + image.Width / 2) * 4];
            Assert.Equal((255, 0), (Red(0.25f), Red(0.75f)));
            Assert.Empty(stage.Logged);
        }
        finally
        {
            File.Delete(file);
        }

        static void Add(int layers, Texture? target, Texture? beyond) => new Node("camera").Add<Camera>(x =>
            (x.Layers, x.Target, x.Backdrop, x.Background) = (layers, target, beyond, new(0, 0, 1, 1)));
    }

    /// <summary>A box two metres high that is attached to a single bone.</summary>
    static Mesh CreateFigure()
    {
        Vector3[] points =
            [.. Enumerable.Range(0, 8).Select(i => new Vector3((i & 1) * 0.8f - 0.4f, (i >> 1 & 1) * 2, (i >> 2) * 0.4f - 0.2f))];
        int[] triangles = [0, 2, 3, 0, 3, 1, 4, 5, 7, 4, 7, 6, 0, 4, 6, 0, 6, 2, 1, 3, 7, 1, 7, 5, 2, 6, 7, 2, 7, 3, 0, 1, 5,
            0, 5, 4];
        return new()
        {
            Vertices = points, Triangles = triangles, Bones = new (byte, byte, byte, byte)[8],
            Weights = [.. points.Select(_ => new Vector4(1, 0, 0, 0))],
            BindPoses = [Matrix4x4.CreateTranslation(0, -1, 0)], BoneNames = ["chest"],
        };
    }

    /// <summary>Regression: while minimised, the window library blocked everything, and the game could not quit. A paused match
    /// could still be heard.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public async Task AMinimisedGameCanStillQuitAndIsSilentWhilePaused(bool pausesWhenMinimised)
    {
        if (!OperatingSystem.IsLinux()) return;
        const int timeout = 20000;
        using Stage stage = new();
        App.Title = $"window {Guid.NewGuid():N}";
        Assert.True(App.Start(true), "the window did not open");
        stage.Tick(3);
        App.PausesWhenMinimised = pausesWhenMinimised;
        new Node("crowd").Add<Speaker>(x =>
            (x.Sound, x.Loop) = (Sound.FromSamples([.. Enumerable.Repeat(0.5f, 44100)]), true)).Play();
        float[] samples = new float[2000];
        long ticks = 0, frames = 0;
        using ManualResetEventSlim ended = new();
        Task<bool> endedInTime = Task.Run(async () =>
        {
            SetMinimised(App.Title, true);
            await Task.Delay(1000);
            (ticks, frames) = (App.TickCount, App.FrameCount);
            await Task.Delay(1000);
            (ticks, frames) = (App.TickCount - ticks, App.FrameCount - frames);
            // The first block fades out.
            Mixer.Mix(new float[2000]);
            Mixer.Mix(samples);
            App.Quit();
            if (ended.Wait(timeout)) return true;
            SetMinimised(App.Title, false);
            return false;
        });
        App.Run();
        ended.Set();
        App.PausesWhenMinimised = false;
        Assert.True(await endedInTime, "The game only quits once the window has been restored.");
        Assert.Equal((pausesWhenMinimised, 0), (ticks == 0, frames));
        Assert.Equal(pausesWhenMinimised, samples.All(sample => sample == 0));
    }

    /// <summary>The request to close may arrive at any point within a tick, so it is sent after different delays, in
    /// ms.</summary>
    [Theory]
    [InlineData(300)]
    [InlineData(305)]
    [InlineData(310)]
    public async Task ClosingTheWindowQuitsTheGame(int delay)
    {
        if (!OperatingSystem.IsLinux()) return;
        const int timeout = 5000;
        using Stage stage = new();
        App.Title = $"window {Guid.NewGuid():N}";
        Assert.True(App.Start(true), "the window did not open");
        using ManualResetEventSlim ended = new();
        Task<bool> endedInTime = Task.Run(async () =>
        {
            await Task.Delay(delay);
            FindWindow(App.Title, Close);
            if (ended.Wait(timeout)) return true;
            App.Quit();
            return false;
        });
        App.Run();
        ended.Set();
        Assert.True(await endedInTime, "The request to close the window was ignored.");

        static void Close(nint screen, nint window)
        {
            const int message = 33;
            nint[] data = new nint[24];
            (data[0], data[4], data[5], data[6], data[7]) = (message, window, XInternAtom(screen, "WM_PROTOCOLS", false), 32,
                XInternAtom(screen, "WM_DELETE_WINDOW", false));
            XSendEvent(screen, window, false, 0, data);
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

    [DllImport("libX11.so.6")] static extern int XSendEvent(nint screen, nint window, bool further, nint mask, nint[] data);

    /// <summary>Sets the window's state as a window manager would; virtual displays have none.</summary>
    static void SetMinimised(string title, bool isMinimised) => FindWindow(title, (screen, window) =>
    {
        nint state = XInternAtom(screen, "WM_STATE", false);
        XChangeProperty(screen, window, state, state, 32, 0, [isMinimised ? 3 : 1, 0], 2);
    });

    static void FindWindow(string title, Action<nint, nint> onFound)
    {
        nint screen = XOpenDisplay(0);
        XQueryTree(screen, XDefaultRootWindow(screen), out _, out _, out nint children, out int count);
        for (int i = 0; i < count; i++)
        {
            nint window = Marshal.ReadIntPtr(children, i * nint.Size);
            if (XFetchName(screen, window, out nint name) != 0 && Marshal.PtrToStringUTF8(name) == title) onFound(screen, window);
        }
        XCloseDisplay(screen);
    }
}
