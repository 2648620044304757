using Variant = Engine.ShaderFile.Variant;

namespace Engine;

// Instanced drawing: equal models become one draw call, with the data of each in the instance table.
static unsafe partial class Renderer
{
    struct Batch
    {
        internal Item First;
        internal int Count, Row;
        internal Variant Variant;
    }

    static readonly List<Batch> batches = [];
    static Vector4[] instanceTable = new Vector4[4096];
    static int usedRows;
    static uint tableBuffer, tableTexture;
    static ShaderProgram? currentProgram;

    /// <summary>Joins equal neighbours into batches, and writes their data to the instance table.</summary>
    static void BuildBatches(List<Item> items, Variant variant)
    {
        for (int i = 0; i < items.Count;)
        {
            Item first = items[i];
            int end = i + 1;
            while (end < items.Count && items[end].BatchKey == first.BatchKey && items[end].MeshId == first.MeshId
                && items[end].Material.Queue == first.Material.Queue && IsSkinned(items[end]) == IsSkinned(first)) end++;
            bool isSkinned = IsSkinned(first), isInstanced = isSkinned || end - i > 1 || first.File.IsAlwaysInstanced;
            Batch batch = new() { First = first, Count = end - i, Row = -1, Variant = variant };
            if (first.Material.Blend == Blend.Cutout && variant == Variant.None) batch.Variant |= Variant.Cutout;
            if (isInstanced)
            {
                batch.Variant |= isSkinned ? Variant.Instanced | Variant.Skinned : Variant.Instanced;
                int rows = first.File.Rows;
                // The bones come first, then the rows of all models in one block.
                if (isSkinned)
                    for (int k = i; k < end; k++) WriteBones(items[k]);
                batch.Row = usedRows;
                usedRows += rows * batch.Count;
                EnsureTableSize();
                for (int k = i, row = batch.Row; k < end; k++, row += rows) WriteInstance(items[k], row, isSkinned);
            }
            batches.Add(batch);
            i = end;
        }

        static bool IsSkinned(in Item item) => item.Model is { Bones.Length: > 0 };
    }

    static void EnsureTableSize()
    {
        if (usedRows > instanceTable.Length) Array.Resize(ref instanceTable, Math.Max(usedRows, instanceTable.Length * 2));
    }

    static void WriteBones(in Item item)
    {
        Model model = item.Model!;
        if (model.BonesView == viewId && model.BonesBindPoses == item.Mesh.BindPoses) return;
        (model.BonesView, model.BonesBindPoses, model.BonesRow) = (viewId, item.Mesh.BindPoses, usedRows);
        Node[] bones = model.Bones;
        Matrix4x4[] binds = item.Mesh.BindPoses;
        usedRows += bones.Length * 3;
        EnsureTableSize();
        for (int i = 0, row = model.BonesRow; i < bones.Length; i++, row += 3)
            WriteMatrix(row, i < binds.Length ? binds[i] * model.GetBoneTransform(i) : model.GetBoneTransform(i));
    }

    static void WriteMatrix(int row, in Matrix4x4 m)
    {
        instanceTable[row] = new(m.M11, m.M21, m.M31, m.M41);
        instanceTable[row + 1] = new(m.M12, m.M22, m.M32, m.M42);
        instanceTable[row + 2] = new(m.M13, m.M23, m.M33, m.M43);
    }

    static void WriteInstance(in Item item, int row, bool isSkinned)
    {
        if (isSkinned) instanceTable[row] = new(item.Model!.BonesRow, 0, 0, 0);
        else WriteMatrix(row, item.Transform);
        Material material = item.Material;
        instanceTable[row + 3] = material.Color;
        instanceTable[row + 4] = new(material.Tiling, material.Offset.X, material.Offset.Y);
        row += 5;
        foreach (ref readonly ShaderFile.Value value in item.File.Values.AsSpan())
            if (value.IsPerInstance) instanceTable[row++] = GetValue(material, value);
    }

    static Vector4 GetValue(Material material, in ShaderFile.Value value) =>
        material.Values.TryGetValue(value.Name, out Vector4 own) || Material.Global.Values.TryGetValue(value.Name, out own)
            ? own : value.Default;

    static void UploadTable()
    {
        if (usedRows == 0) return;
        // A software renderer compiles special programs for tables with a size near a power of two, which froze the game for a
        // third of a second. These sizes avoid that.
        usedRows = usedRows / 512 * 512 + 768;
        EnsureTableSize();
        Gl.BindBuffer(Gl.TextureBuffer, tableBuffer);
        fixed (Vector4* start = instanceTable) Gl.BufferData(Gl.TextureBuffer, usedRows * 16, start, Gl.StreamDraw);
    }

    static void Draw(in Batch batch, in View cameraView)
    {
        Item item = batch.First;
        if (item.File.GetProgram(batch.Variant) is not { } program) return;
        Material material = item.Material;
        if (currentProgram != program) Gl.UseProgram(program.Id);
        currentProgram = program;
        if (program.View != viewId) SetViewUniforms(program, cameraView);
        if (batch.Row >= 0) Gl.Uniform1i(program.FirstRow, batch.Row);
        else
        {
            Gl.UniformMatrix4fv(program.Transform, 1, 0, &item.Transform.M11);
            Vector4 color = material.Color, tiling = new(material.Tiling, material.Offset.X, material.Offset.Y);
            Gl.Uniform4fv(program.Color, 1, &color.X);
            Gl.Uniform4fv(program.Tiling, 1, &tiling.X);
        }
        foreach (ref readonly var own in program.Uniforms.AsSpan()) SetUniform(material, own.Value, own.Location, own.Slot);
        if (!batch.Variant.HasFlag(Variant.Shadow))
            Gl.BindTexture(Gl.Texture2D, (material.Texture ?? Texture.White).GetGpuTexture().Id);
        Gl.Set(Gl.CullFace, !material.TwoSided);
        if (material.Blend == Blend.Add) Gl.BlendFuncSeparate(Gl.One, Gl.One, Gl.Zero, Gl.One);
        else if (material.Blend == Blend.Light) Gl.BlendFunc(Gl.DestinationColor, Gl.One);

        Mesh mesh = item.Mesh;
        if (mesh.Gpu?.ContextId != Gl.ContextId) mesh.Gpu = new();
        if (mesh.Gpu.Version != mesh.Version) mesh.Gpu.Fill(mesh);
        mesh.Gpu.Bind();
        int from = item.Part < 0 ? 0 : mesh.PartStarts[item.Part];
        int to = item.Part < 0 || item.Part + 1 >= mesh.PartStarts.Length ? mesh.Gpu.Count : mesh.PartStarts[item.Part + 1];
        if (batch.Row >= 0) Gl.DrawElementsInstanced(Gl.Triangles, to - from, Gl.UnsignedInt, from * 4, batch.Count);
        else Gl.DrawElements(Gl.Triangles, to - from, Gl.UnsignedInt, from * 4);
        if (material.Blend is Blend.Add or Blend.Light) Gl.BlendFunc(Gl.One, Gl.OneMinusSourceAlpha);
    }

    static Vector3 Rgb(Color c) => new(c.X, c.Y, c.Z);

    static void SetViewUniforms(ShaderProgram program, in View cameraView)
    {
        program.View = viewId;
        Matrix4x4 viewProjection = cameraView.ViewProjection;
        Gl.UniformMatrix4fv(program.ViewProjection, 1, 0, &viewProjection.M11);
        Put3(program.Eye, cameraView.Eye);
        Light light = sun ?? defaultLight;
        float time = (float)(App.Now % 3600), ground = light.GroundHeight;
        Gl.Uniform1fv(program.Time, 1, &time);
        Gl.Uniform1fv(program.Ground, 1, &ground);
        Put3(program.Sun, toSun);
        Put3(program.Shade, light.Shade);
        Vector4 lampPosition = lamp;
        Gl.Uniform4fv(program.Lamp, 1, &lampPosition.X);
        Vector4 fading = light.Fading;
        Gl.Uniform4fv(program.Fading, 1, &fading.X);
        Vector4 removed = lightTaken;
        Gl.Uniform4fv(program.RemovedLight, 1, &removed.X);
        Put3(program.SunColor, Rgb(light.Color));
        Put3(program.SkyColor, Rgb(light.Sky) + extraLight);
        Put3(program.GroundColor, Rgb(light.Ground));

        static void Put3(int at, Vector3 value) => Gl.Uniform3fv(at, 1, &value.X);
    }

    static void SetUniform(Material material, in ShaderFile.Value value, int at, int slot)
    {
        if (slot >= 0)
        {
            Texture? texture = material.Textures.GetValueOrDefault(value.Name)
                ?? Material.Global.Textures.GetValueOrDefault(value.Name);
            Gl.ActiveTexture(Gl.Texture0 + slot);
            Gl.BindTexture(Gl.Texture2D, (texture ?? Texture.White).GetGpuTexture().Id);
            Gl.ActiveTexture(Gl.Texture0);
            return;
        }
        Vector4 vector = GetValue(material, value);
        switch (value.Type)
        {
            case "float": Gl.Uniform1fv(at, 1, &vector.X); break;
            case "vec2": Gl.Uniform2fv(at, 1, &vector.X); break;
            case "vec3": Gl.Uniform3fv(at, 1, &vector.X); break;
            case "vec4": Gl.Uniform4fv(at, 1, &vector.X); break;
            default: Gl.Uniform1i(at, (int)vector.X); break;
        }
    }
}
