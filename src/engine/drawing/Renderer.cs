using Use = Engine.ShaderFile.Use;

namespace Engine;

/// Draws what the cameras see. Equal models go to the card at once, with their places, colours and bones in one table.
static unsafe class Renderer
{
    /// One model's part in one material.
    struct Item
    {
        internal Mesh Mesh;
        internal Material Material;
        internal ShaderFile File;
        internal Model? Model;
        internal Matrix4x4 Place;
        internal int Part, MeshId;
        internal long Group;
        internal float Distance;
    }

    struct Batch
    {
        internal Item First;
        internal int Count, Row;
        internal Use Use;
    }

    static readonly List<(Mesh Mesh, Matrix4x4 At, Material With, int Layer)> once = [];
    static readonly List<Item> solid = [], clear = [], casting = [];
    static readonly List<Batch> batches = [];
    static readonly Mesh skyBox = SkyBox(), wholePicture = new()
    {
        Points = [new(-1, -1, 0), new(1, -1, 0), new(1, 1, 0), new(-1, 1, 0)], Uvs = [new(0, 0), new(1, 0), new(1, 1), new(0, 1)],
        Triangles = [0, 1, 2, 0, 2, 3],
    };
    static Vector4[] table = new Vector4[4096];
    static int used;
    static uint tableBuffer, tableTexture;
    static long view;
    static GpuTexture? scene;
    static ShaderProgram? current;
    static Light? sun;
    static Vector3 toSun = Vector3.UnitY, further;
    /// Whose shadows are drawn; W 0: the sun's.
    static Vector4 lamp;
    static int meshes;

    internal static void Begin()
    {
        tableBuffer = Gl.New(Gl.GenBuffers);
        tableTexture = Gl.New(Gl.GenTextures);
        Gl.BindBuffer(Gl.TextureBuffer, tableBuffer);
        Gl.BufferData(Gl.TextureBuffer, 16, null, Gl.StreamDraw);
        Gl.ActiveTexture(Gl.Texture0 + 1);
        Gl.BindTexture(Gl.TextureBuffer, tableTexture);
        Gl.TexBuffer(Gl.TextureBuffer, Gl.Rgba32F, tableBuffer);
        Gl.ActiveTexture(Gl.Texture0);
        Painter.Begin();
    }

    internal static void End()
    {
        scene = null;
        GroundShadow.End();
        current = null;
        ShaderFile.Forget();
    }

    internal static void Once(Mesh mesh, Matrix4x4 at, Material with, int layer) => once.Add((mesh, at, with, layer));

    /// What was drawn for one tick only is forgotten in the next.
    internal static void Forget() => once.Clear();

    internal static void Draw()
    {
        Gl.Bury();
        Gl.BindFramebuffer(Gl.Framebuffer, 0);
        Gl.Viewport(0, 0, App.Width, App.Height);
        Gl.Disable(Gl.ScissorTest);
        Gl.ClearColor(0, 0, 0, 1);
        // One whose picture fills the window clears it by itself.
        if (Camera.Main is not { } main || main.View != new System.Drawing.RectangleF(0, 0, 1, 1))
            Gl.Clear(Gl.ColorBit | Gl.DepthBit);
        foreach (Camera camera in Camera.All.OrderBy(one => one.Target == null).ThenBy(one => one.Sorting).ThenBy(one => one.Age)
            .ToArray())
            Draw(camera);
        Gl.BindFramebuffer(Gl.Framebuffer, 0);
        Gl.Viewport(0, 0, App.Width, App.Height);
        Painter.Canvases();
    }

    static void Draw(Camera camera)
    {
        Vector2 pixels = camera.Pixels;
        int width = Math.Max(1, (int)pixels.X), height = Math.Max(1, (int)pixels.Y);
        Matrix4x4 sight = camera.Sight * camera.Projection;
        GpuTexture? target = Canvas(camera, ref width, ref height);
        // Loaded pictures begin at the top, the card's own at the bottom.
        if (camera.Target != null) sight *= Matrix4x4.CreateScale(1, -1, 1);
        Illuminate(camera);
        Gather(camera, sight, width, height);
        batches.Clear();
        used = 0;
        bool shadows = sun is { Shadows: true } && Quality.Shadows != Shadows.None && casting.Count > 0;
        if (shadows) Collect(casting, Use.Shadow);
        int shadowBatches = batches.Count;
        Collect(solid, 0);
        int solidBatches = batches.Count;
        Collect(clear, 0);
        Upload();

        Gl.ActiveTexture(Gl.Texture0);
        Gl.Disable(Gl.ScissorTest);
        Gl.FrontFace(camera.Target == null ? Gl.Clockwise : Gl.CounterClockwise);
        if (shadows) Shade(sight, camera, width, height, shadowBatches);
        Open(camera, target, width, height);
        view++;
        View seen = new(sight, camera.Node.WorldPosition);
        DrawSolid(shadowBatches, solidBatches, seen);
        if (shadows)
        {
            GroundShadow.Darken(sight, sun!, toSun);
            current = null;
        }
        if (camera.Sky is { } sky && SeesSky(camera)) DrawSky(sky, camera, seen);
        Gl.Enable(Gl.Blend);
        Gl.BlendFunc(Gl.One, Gl.OneMinusSourceAlpha);
        Gl.DepthMask(0);
        for (int i = solidBatches; i < batches.Count; i++) Draw(batches[i], seen);
        Gl.BindVertexArray(0);
        Painter.World(camera, sight);
        Gl.DepthMask(1);
        Gl.Disable(Gl.Blend);
        Gl.Disable(Gl.ScissorTest);
        current = null;

        // What is made in several ticks is looked at when it is whole.
        if (camera.Band.To == 1) target?.Resolve();
        if (camera.Target != null && target != null) Change(camera, target);
        if (target != scene || target == null) return;
        Gl.BindFramebuffer(Gl.Framebuffer, 0);
        Gl.Viewport(0, 0, App.Width, App.Height);
        Gl.Disable(Gl.DepthTest);
        Gl.Disable(Gl.CullFace);
        Painter.Show(target, camera.View);
    }

    /// What a camera draws into, and its size; null: the window itself.
    static GpuTexture? Canvas(Camera camera, ref int width, ref int height)
    {
        if (camera.Target is { } texture) return texture.Canvas();
        float scale = Math.Clamp(Quality.Scale, 0.5f, 2);
        int smoothing = Math.Clamp(Quality.Smoothing, 0, Gl.MostSamples);
        if (scale == 1 && smoothing == 0) return null;
        (width, height) = ((int)(width * scale), (int)(height * scale));
        if (scene == null || scene.Width != width || scene.Height != height || scene.Samples != smoothing)
            scene = GpuTexture.Target(width, height, samples: smoothing);
        return scene;
    }

    static void Illuminate(Camera camera)
    {
        // A man who is filmed by himself has his own light. It is none for the rest of the world.
        Node stage = camera.Only ?? App.Scene;
        sun = Light.All.Find(one => (one.Layers & camera.Layers) != 0 && Below(one.Node, stage));
        sun ??= Light.All.Find(one => (one.Layers & camera.Layers) != 0);
        // Any further light makes everything a little lighter.
        further = default;
        if (camera.Only == null)
            foreach (Light one in Light.All)
                if (one != sun && (one.Layers & camera.Layers) != 0 && Below(one.Node, stage)) further += Rgb(one.Color) * 0.4f;
        toSun = sun == null ? Vector3.Normalize(new(0.3f, 0.8f, -0.4f)) : -sun.Node.Forward;
    }

    /// What is drawn next is the camera's picture, and empty.
    static void Open(Camera camera, GpuTexture? target, int width, int height)
    {
        Gl.BindFramebuffer(Gl.Framebuffer, target?.Frame ?? 0);
        int left = target == null ? (int)(camera.View.X * App.Width) : 0;
        int bottom = target == null ? App.Height - (int)(camera.View.Y * App.Height) - height : 0;
        Gl.Viewport(left, bottom, width, height);
        int from = (int)(camera.Band.From * height), to = (int)(camera.Band.To * height);
        Gl.Enable(Gl.ScissorTest);
        Gl.Scissor(left, bottom + from, width, to - from);
        Gl.Enable(Gl.DepthTest);
        Gl.DepthFunc(Gl.LessOrEqual);
        Gl.DepthMask(1);
        Gl.Disable(Gl.Blend);
        Color back = camera.Background;
        Gl.ClearColor(back.X * back.W, back.Y * back.W, back.Z * back.W, back.W);
        Gl.Clear(Gl.ColorBit | Gl.DepthBit);
    }

    /// Without a graphics card one thread sets triangles up and others paint them. They get the first ones while the next are
    /// set up: so what covers much with few triangles, such as the pitch, comes first.
    static void DrawSolid(int from, int to, in View seen)
    {
        const int enough = 10000;
        int ready = 0;
        for (int i = from; i < to; i++)
        {
            Draw(batches[i], seen);
            ready += batches[i].First.Mesh.Triangles.Length / 3 * batches[i].Count;
            if (ready < enough) continue;
            Gl.Flush();
            ready = 0;
        }
    }

    /// Behind everything, however near its box is.
    static void DrawSky(Material sky, Camera camera, in View seen)
    {
        Gl.DepthRange(1, 1);
        Draw(new Batch
        {
            First = new()
            {
                Mesh = skyBox, Material = sky, File = ShaderFile.Find(sky.Shader), MeshId = -1, Part = -1,
                Place = Matrix4x4.CreateScale(camera.Far * 0.5f) * Matrix4x4.CreateTranslation(camera.Node.WorldPosition),
            },
            Count = 1, Row = -1,
        }, seen);
        Gl.DepthRange(0, 1);
    }

    static void Change(Camera camera, GpuTexture picture)
    {
        if (camera.Effects.Length == 0) return;
        camera.Before ??= new(picture.Width, picture.Height) { Repeats = false, Mips = false };
        camera.Before.Resize(picture.Width, picture.Height);
        GpuTexture before = camera.Before.Canvas();
        Gl.Disable(Gl.DepthTest);
        view++;
        foreach (Material effect in camera.Effects)
        {
            Gl.BindFramebuffer(Gl.ReadFramebuffer, picture.Open);
            Gl.BindFramebuffer(Gl.DrawFramebuffer, before.Frame);
            Gl.Blit(0, 0, picture.Width, picture.Height, 0, 0, picture.Width, picture.Height, Gl.ColorBit, Gl.Nearest);
            Gl.BindFramebuffer(Gl.Framebuffer, picture.Open);
            effect.Texture = camera.Before;
            Draw(new Batch
            {
                First = new()
                {
                    Mesh = wholePicture, Material = effect, File = ShaderFile.Find(effect.Shader), Part = -1,
                    Place = Matrix4x4.Identity,
                },
                Count = 1, Row = -1,
            }, new(Matrix4x4.Identity, default));
        }
        Gl.BindVertexArray(0);
        current = null;
    }

    static void Gather(Camera camera, in Matrix4x4 sight, int width, int height)
    {
        solid.Clear();
        clear.Clear();
        casting.Clear();
        GroundShadow.Begin(width, height);
        Vector3 eye = camera.Node.WorldPosition;
        float focal = camera.Focal, smallest = Quality.Level switch { 0 => 100000, 1 => 300, _ => 90 };
        foreach (Model model in Model.All)
        {
            if ((camera.Layers >> model.Node.Layer & 1) == 0 || camera.Only != null && !Below(model.Node, camera.Only)) continue;
            model.Shape(camera);
            if (model.Mesh is not { } mesh || mesh.Triangles.Length == 0) continue;
            bool skinned = model.Bones.Length > 0;
            Matrix4x4 place = skinned ? Matrix4x4.Identity : model.Place;
            var (min, max) = mesh.Bounds;
            var (middle, radius) = Ball(model, place, min, max);
            float distance = Vector3.Distance(middle, eye);
            // Long things, such as a block of spectators, are in their box, not in their ball; a shader may move them a little.
            bool seen = Inside(sight, middle, radius) && (skinned
                || Inside(place * sight, (min + max) / 2, (max - min) / 2 + new Vector3(0.5f)));
            float pixels = camera.Height > 0 ? float.MaxValue : radius * 2 * focal / MathF.Max(distance, 0.01f);
            bool small = pixels < (Quality.Level == 1 && model.FarBelow > 0 ? model.FarBelow : smallest);
            if (pixels < model.Least) continue;
            if (model.Casts && distance < Quality.ShadowReach && !(small && model.FarBelow > 0))
            {
                float reach = radius + MathF.Max(0, middle.Y - (sun?.GroundHeight ?? 0)) / (GroundShadow.Lamps(sun) > 0
                    ? 0.4f : MathF.Max(toSun.Y, 0.05f));
                if (Quality.Shadows != Shadows.None && (seen || Inside(sight, middle, reach))
                    && GroundShadow.Mark(sight, model.Bones, middle, radius, sun, toSun))
                    Add(casting, mesh.Shadow ?? (small ? mesh.Far : null) ?? mesh, model, place, distance, camera, true);
            }
            if (seen) Add(solid, small ? mesh.Far ?? mesh : mesh, model, place, distance, camera, false);
        }
        foreach (var (mesh, at, with, layer) in once)
            if ((camera.Layers >> layer & 1) != 0 && mesh.Triangles.Length > 0)
                Add(with, mesh, 0, null, at, Vector3.Distance(at.Translation, eye), camera);
        solid.Sort(BySort);
        casting.Sort(BySort);
        clear.Sort(FromBehind);
    }

    /// Around all of a model, wherever its bones are.
    static (Vector3 Middle, float Radius) Ball(Model model, in Matrix4x4 place, Vector3 min, Vector3 max)
    {
        float radius = (max - min).Length() / 2;
        Vector3 middle = default;
        for (int i = 0; i < model.Bones.Length; i++) middle += model.Pose(i).Translation;
        if (model.Bones.Length > 0) return (middle / model.Bones.Length, radius);
        float scale = MathF.Max(new Vector3(place.M11, place.M12, place.M13).Length(), MathF.Max(
            new Vector3(place.M21, place.M22, place.M23).Length(), new Vector3(place.M31, place.M32, place.M33).Length()));
        return (Vector3.Transform((min + max) / 2, place), radius * scale);
    }

    static readonly Comparison<Item> BySort = static (a, b) =>
    {
        int order = a.Material.Queue.CompareTo(b.Material.Queue);
        if (order == 0) order = a.Group.CompareTo(b.Group);
        if (order == 0) order = a.MeshId.CompareTo(b.MeshId);
        return order != 0 ? order : a.Distance.CompareTo(b.Distance);
    };

    /// Decals come first and in any order: what they lie on hides them from each other.
    static readonly Comparison<Item> FromBehind = static (a, b) =>
    {
        int order = a.Material.Queue.CompareTo(b.Material.Queue);
        if (order == 0) order = Lies(b).CompareTo(Lies(a));
        return order != 0 ? order : Lies(a) ? BySort(a, b) : b.Distance.CompareTo(a.Distance);
    };

    static bool Lies(in Item item) => item.Material.Blend is Blend.Decal or Blend.Light;

    static void Add(List<Item> to, Mesh mesh, Model model, in Matrix4x4 place, float distance, Camera camera, bool shadow)
    {
        if (shadow)
        {
            Material with = model.Material;
            ShaderFile file = ShaderFile.Find(camera.Shader ?? with.Shader);
            to.Add(new()
            {
                Mesh = mesh, Material = with, File = file, Model = model, Place = place, Part = -1, MeshId = Id(mesh),
                Group = file.Id,
            });
            return;
        }
        int parts = Math.Max(1, mesh.Parts.Length);
        for (int part = 0; part < parts; part++)
            Add(model.Materials[Math.Min(part, model.Materials.Length - 1)], mesh, parts == 1 ? -1 : part, model, place, distance,
                camera);
    }

    static void Add(Material with, Mesh mesh, int part, Model? model, in Matrix4x4 place, float distance, Camera camera)
    {
        ShaderFile file = ShaderFile.Find(camera.Shader ?? with.Shader);
        (with.Blend is Blend.Alpha or Blend.Decal or Blend.Add or Blend.Light ? clear : solid).Add(new()
        {
            Mesh = mesh, Material = with, File = file, Model = model, Place = place, Part = mesh.Parts.Length > 1 ? part : -1,
            MeshId = Id(mesh) * 64 + part + 1, Group = with.Group(file), Distance = distance,
        });
    }

    static int Id(Mesh mesh) => mesh.Id != 0 ? mesh.Id : mesh.Id = ++meshes;

    static bool Below(Node node, Node top)
    {
        for (Node? at = node; at != null; at = at.Parent)
            if (at == top) return true;
        return false;
    }

    /// Whether a ball, or a box of this half size, is in sight, from the six sides of the view.
    internal static bool Inside(in Matrix4x4 sight, Vector3 middle, float radius) => Inside(sight, middle, default, radius);

    static bool Inside(in Matrix4x4 m, Vector3 middle, Vector3 half, float radius = 0)
    {
        Vector4 x = new(m.M11, m.M21, m.M31, m.M41), y = new(m.M12, m.M22, m.M32, m.M42), z = new(m.M13, m.M23, m.M33, m.M43),
            w = new(m.M14, m.M24, m.M34, m.M44), at = new(middle, 1);
        return Side(w + x) && Side(w - x) && Side(w + y) && Side(w - y) && Side(w + z) && Side(w - z);

        bool Side(Vector4 side)
        {
            Vector3 way = new(side.X, side.Y, side.Z);
            return Vector4.Dot(side, at) >= -radius * way.Length() - Vector3.Dot(Vector3.Abs(way), half);
        }
    }

    /// Joins equal neighbours and writes their rows into the table.
    static void Collect(List<Item> items, Use use)
    {
        for (int i = 0; i < items.Count;)
        {
            Item first = items[i];
            int end = i + 1;
            while (end < items.Count && items[end].Group == first.Group && items[end].MeshId == first.MeshId
                && items[end].Material.Queue == first.Material.Queue && Skinned(items[end]) == Skinned(first)) end++;
            bool skinned = Skinned(first), many = skinned || end - i > 1 || first.File.IsForMany;
            Batch batch = new() { First = first, Count = end - i, Row = -1, Use = use };
            if (first.Material.Blend == Blend.Cutout && use == 0) batch.Use |= Use.Cutout;
            if (many)
            {
                batch.Use |= skinned ? Use.Many | Use.Skinned : Use.Many;
                int rows = first.File.Rows;
                // Bones first, then the rows of all in one piece.
                if (skinned)
                    for (int k = i; k < end; k++) Bones(items[k]);
                batch.Row = used;
                used += rows * batch.Count;
                Grow();
                for (int k = i, row = batch.Row; k < end; k++, row += rows) Write(items[k], row, skinned);
            }
            batches.Add(batch);
            i = end;
        }

        static bool Skinned(in Item item) => item.Model is { Bones.Length: > 0 };
    }

    static void Grow()
    {
        if (used > table.Length) Array.Resize(ref table, Math.Max(used, table.Length * 2));
    }

    static void Bones(in Item item)
    {
        Model model = item.Model!;
        if (model.TableView == view && model.TableBinds == item.Mesh.BindPoses) return;
        (model.TableView, model.TableBinds, model.TableRow) = (view, item.Mesh.BindPoses, used);
        Node[] bones = model.Bones;
        Matrix4x4[] binds = item.Mesh.BindPoses;
        used += bones.Length * 3;
        Grow();
        for (int i = 0, row = model.TableRow; i < bones.Length; i++, row += 3)
            Put(row, i < binds.Length ? binds[i] * model.Pose(i) : model.Pose(i));
    }

    static void Put(int row, in Matrix4x4 m)
    {
        table[row] = new(m.M11, m.M21, m.M31, m.M41);
        table[row + 1] = new(m.M12, m.M22, m.M32, m.M42);
        table[row + 2] = new(m.M13, m.M23, m.M33, m.M43);
    }

    static void Write(in Item item, int row, bool skinned)
    {
        if (skinned) table[row] = new(item.Model!.TableRow, 0, 0, 0);
        else Put(row, item.Place);
        Material with = item.Material;
        table[row + 3] = with.Color;
        table[row + 4] = new(with.Tiling, with.Offset.X, with.Offset.Y);
        row += 5;
        foreach (ref readonly ShaderFile.Value value in item.File.Values.AsSpan())
            if (value.Each) table[row++] = Find(with, value);
    }

    static Vector4 Find(Material with, in ShaderFile.Value value) =>
        with.Values.TryGetValue(value.Name, out Vector4 own) || Material.Global.Values.TryGetValue(value.Name, out own)
            ? own : value.Usual;

    static void Upload()
    {
        if (used == 0) return;
        // Without a graphics card a table of about a power of two has programs of its own. Making them halted play for 0.3 s.
        used = used / 512 * 512 + 768;
        Grow();
        Gl.BindBuffer(Gl.TextureBuffer, tableBuffer);
        fixed (Vector4* start = table) Gl.BufferData(Gl.TextureBuffer, used * 16, start, Gl.StreamDraw);
    }

    readonly record struct View(Matrix4x4 Sight, Vector3 Eye);

    /// Models are flattened onto the ground and drawn white into a small picture of the same view.
    static void Shade(in Matrix4x4 sight, Camera camera, int width, int height, int count)
    {
        int lamps = GroundShadow.Lamps(sun);
        GroundShadow.Open(width, height, lamps);
        View seen = new(sight, camera.Node.WorldPosition);
        for (int one = 0; one < Math.Max(1, lamps); one++)
        {
            view++;
            if (lamps > 0)
            {
                // Each has its own part of the colour, so that shadows of one lamp do not add up.
                lamp = new(sun!.Lamps[one], 1);
                Gl.ColorMask(Own(0), Own(1), Own(2), Own(3));
                byte Own(int part) => (byte)(one == part ? 1 : 0);
            }
            for (int i = 0; i < count; i++) Draw(batches[i], seen);
        }
        if (lamps > 0) Gl.ColorMask(1, 1, 1, 1);
        lamp = default;
    }

    static void Draw(in Batch batch, in View seen)
    {
        Item item = batch.First;
        if (item.File.Program(batch.Use) is not { } program) return;
        Material with = item.Material;
        if (current != program) Gl.UseProgram(program.Id);
        current = program;
        if (program.View != view) Common(program, seen);
        if (batch.Row >= 0) Gl.Uniform1I(program.First, batch.Row);
        else
        {
            Gl.UniformMatrix(program.Place, 1, 0, &item.Place.M11);
            Vector4 color = with.Color, tiles = new(with.Tiling, with.Offset.X, with.Offset.Y);
            Gl.Uniform4(program.Color, 1, &color.X);
            Gl.Uniform4(program.Tiles, 1, &tiles.X);
        }
        foreach (ref readonly var own in program.Own.AsSpan()) Set(with, own.Value, own.At, own.Slot);
        if (!batch.Use.HasFlag(Use.Shadow)) Gl.BindTexture(Gl.Texture2D, (with.Texture ?? Texture.White).Ready().Id);
        Gl.Set(Gl.CullFace, !with.TwoSided);
        if (with.Blend == Blend.Add) Gl.BlendFuncSeparate(Gl.One, Gl.One, Gl.Zero, Gl.One);
        else if (with.Blend == Blend.Light) Gl.BlendFunc(Gl.DestinationColor, Gl.One);

        Mesh mesh = item.Mesh;
        if (mesh.Gpu?.Window != Gl.Window) mesh.Gpu = new();
        if (mesh.Gpu.Version != mesh.Version) mesh.Gpu.Fill(mesh);
        mesh.Gpu.Bind();
        int from = item.Part < 0 ? 0 : mesh.Parts[item.Part];
        int to = item.Part < 0 || item.Part + 1 >= mesh.Parts.Length ? mesh.Gpu.Count : mesh.Parts[item.Part + 1];
        if (batch.Row >= 0) Gl.DrawElementsInstanced(Gl.Triangles, to - from, Gl.UnsignedInt, from * 4, batch.Count);
        else Gl.DrawElements(Gl.Triangles, to - from, Gl.UnsignedInt, from * 4);
        if (with.Blend is Blend.Add or Blend.Light) Gl.BlendFunc(Gl.One, Gl.OneMinusSourceAlpha);
    }

    static Vector3 Rgb(Color c) => new(c.X, c.Y, c.Z);

    static void Common(ShaderProgram program, in View seen)
    {
        program.View = view;
        Matrix4x4 sight = seen.Sight;
        Gl.UniformMatrix(program.Sight, 1, 0, &sight.M11);
        Put3(program.Eye, seen.Eye);
        float time = (float)(App.Now % 3600), ground = sun?.GroundHeight ?? 0;
        Gl.Uniform1(program.Time, 1, &time);
        Gl.Uniform1(program.Ground, 1, &ground);
        Put3(program.Sun, toSun);
        Put3(program.Shade, sun?.Shade ?? new(0, 0, -1));
        Vector4 from = lamp;
        Gl.Uniform4(program.Lamp, 1, &from.X);
        Put3(program.SunColor, Rgb(sun?.Color ?? new(0.72f, 0.7f, 0.64f, 1)));
        Put3(program.SkyColor, Rgb(sun?.Sky ?? new(0.46f, 0.5f, 0.56f, 1)) + further);
        Put3(program.GroundColor, Rgb(sun?.Ground ?? new(0.3f, 0.34f, 0.27f, 1)));

        static void Put3(int at, Vector3 value) => Gl.Uniform3(at, 1, &value.X);
    }

    static void Set(Material with, in ShaderFile.Value value, int at, int slot)
    {
        if (slot >= 0)
        {
            Texture? texture = with.Textures.GetValueOrDefault(value.Name)
                ?? Material.Global.Textures.GetValueOrDefault(value.Name);
            Gl.ActiveTexture(Gl.Texture0 + slot);
            Gl.BindTexture(Gl.Texture2D, (texture ?? Texture.White).Ready().Id);
            Gl.ActiveTexture(Gl.Texture0);
            return;
        }
        if (value.Count > 0)
        {
            if (!with.Lists.TryGetValue(value.Name, out Vector4[]? list)
                && !Material.Global.Lists.TryGetValue(value.Name, out list)) return;
            fixed (Vector4* start = list) Gl.Uniform4(at, Math.Min(value.Count, list.Length), (float*)start);
            return;
        }
        Vector4 one = Find(with, value);
        switch (value.Type)
        {
            case "float": Gl.Uniform1(at, 1, &one.X); break;
            case "vec2": Gl.Uniform2(at, 1, &one.X); break;
            case "vec3": Gl.Uniform3(at, 1, &one.X); break;
            case "vec4": Gl.Uniform4(at, 1, &one.X); break;
            default: Gl.Uniform1I(at, (int)one.X); break;
        }
    }

    /// Not when it looks down on the ground: the sky costs as much as all players together, seen or not.
    static bool SeesSky(Camera camera)
    {
        if (camera.Height > 0) return true;
        Vector3 eye = camera.Node.WorldPosition;
        (float tall, float wide) = (1 / camera.Projection.M22, 1 / camera.Projection.M11);
        for (int corner = 0; corner < 4; corner++)
        {
            Vector3 way = Vector3.Transform(new((corner & 1) == 0 ? -wide : wide, corner < 2 ? -tall : tall, 1),
                camera.Node.WorldRotation);
            // What lies further away is not drawn: there it shows through.
            if (eye.Y + way.Y * camera.Far > 0) return true;
        }
        return false;
    }

    static Mesh SkyBox()
    {
        Vector3[] points =
            [.. Enumerable.Range(0, 8).Select(i => new Vector3((i & 1) * 2 - 1, (i >> 1 & 1) * 2 - 1, (i >> 2) * 2 - 1))];
        int[] triangles = [0, 1, 3, 0, 3, 2, 4, 6, 7, 4, 7, 5, 0, 2, 6, 0, 6, 4, 1, 5, 7, 1, 7, 3, 0, 4, 5, 0, 5, 1, 2, 3, 7,
            2, 7, 6];
        // Seen from within.
        for (int i = 0; i < triangles.Length; i += 3)
        {
            Vector3 a = points[triangles[i]], b = points[triangles[i + 1]], c = points[triangles[i + 2]];
            if (Vector3.Dot(Vector3.Cross(b - a, c - a), a + b + c) > 0)
                (triangles[i + 1], triangles[i + 2]) = (triangles[i + 2], triangles[i + 1]);
        }
        return new() { Points = points, Triangles = triangles };
    }

    /// The window as it was just drawn, before it is shown.
    internal static void Save(string file)
    {
        int width = App.Width, height = App.Height;
        Texture picture = new(width, height);
        byte[] rows = new byte[width * height * 4];
        Gl.BindFramebuffer(Gl.Framebuffer, 0);
        Gl.PixelStore(Gl.PackAlignment, 1);
        fixed (byte* start = rows) Gl.ReadPixels(0, 0, width, height, Gl.Rgba, Gl.UnsignedByte, start);
        for (int y = 0; y < height; y++)
            rows.AsSpan((height - 1 - y) * width * 4, width * 4).CopyTo(picture.Pixels.AsSpan(y * width * 4));
        for (int i = 3; i < rows.Length; i += 4) picture.Pixels[i] = 255;
        picture.Save(file);
    }
}
