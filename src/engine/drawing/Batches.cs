using System.Runtime.InteropServices;
using Variant = Engine.ShaderFile.Variant;

namespace Engine;

/// <summary>The point of view of a camera.</summary>
readonly record struct CameraView(Matrix4x4 ViewProjection, Vector3 Eye);

/// <summary>Instanced drawing: equal models become one draw call, a batch. Shaders find the transform, colour and bones of each
/// model in the instance table, a texture.</summary>
static unsafe class Batches
{
    struct Batch
    {
        internal RenderItem First;
        internal int Count;
        /// <summary>First row of the batch in the instance table; -1: the model is drawn without the table.</summary>
        internal int Row;
        internal Variant Variant;
    }

    static readonly List<Batch> all = [];
    static Vector4[] instanceTable = new Vector4[4096];
    static int usedRows;
    static long tableVersion;
    static uint tableBuffer, tableTexture;
    static CameraView view;
    static long viewId;
    static ShaderProgram? currentProgram;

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
    }

    // Building batches

    internal static void Clear()
    {
        all.Clear();
        usedRows = 0;
        tableVersion++;
    }

    /// <summary>Joins equal models that follow each other in the list into batches, and writes their data to the instance
    /// table.</summary>
    internal static Range Add(List<RenderItem> items, Variant variant = Variant.None)
    {
        int start = all.Count;
        for (int i = 0; i < items.Count;)
        {
            RenderItem first = items[i];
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
            all.Add(batch);
            i = end;
        }
        return start..all.Count;

        static bool IsSkinned(in RenderItem item) => item.Model is { Bones.Length: > 0 };
    }

    static void EnsureTableSize()
    {
        if (usedRows > instanceTable.Length) Array.Resize(ref instanceTable, Math.Max(usedRows, instanceTable.Length * 2));
    }

    static void WriteBones(in RenderItem item)
    {
        Model model = item.Model!;
        Matrix4x4[] bindPoses = item.Mesh.BindPoses;
        if (model.BonesVersion == tableVersion && model.BonesBindPoses == bindPoses) return;
        model.BonesVersion = tableVersion;
        model.BonesBindPoses = bindPoses;
        model.BonesRow = usedRows;
        int boneCount = model.Bones.Length;
        usedRows += boneCount * 3;
        EnsureTableSize();
        for (int i = 0, row = model.BonesRow; i < boneCount; i++, row += 3)
            WriteMatrix(row, i < bindPoses.Length ? bindPoses[i] * model.GetBoneTransform(i) : model.GetBoneTransform(i));
    }

    static void WriteMatrix(int row, in Matrix4x4 matrix)
    {
        instanceTable[row] = new(matrix.M11, matrix.M21, matrix.M31, matrix.M41);
        instanceTable[row + 1] = new(matrix.M12, matrix.M22, matrix.M32, matrix.M42);
        instanceTable[row + 2] = new(matrix.M13, matrix.M23, matrix.M33, matrix.M43);
    }

    static void WriteInstance(in RenderItem item, int row, bool isSkinned)
    {
        if (isSkinned) instanceTable[row] = new(item.Model!.BonesRow, 0, 0, 0);
        else WriteMatrix(row, item.Transform);
        Material material = item.Material;
        instanceTable[row + 3] = material.Color;
        instanceTable[row + 4] = GetTiling(material);
        row += 5;
        foreach (ref readonly ShaderFile.Parameter value in item.File.Parameters.AsSpan())
            if (value.IsPerInstance) instanceTable[row++] = GetValue(material, value);
    }

    static Vector4 GetTiling(Material material) => new(material.Tiling, material.Offset.X, material.Offset.Y);

    static Vector4 GetValue(Material material, in ShaderFile.Parameter value) =>
        material.Values.TryGetValue(value.Name, out Vector4 own) || Material.Global.Values.TryGetValue(value.Name, out own)
            ? own : value.Default;

    /// <summary>Uploads the instance table. Call this after all batches were added.</summary>
    internal static void Upload()
    {
        if (usedRows == 0) return;
        // A software renderer compiles special programs for tables with a size near a power of two, which froze the game for a
        // third of a second. These sizes avoid that.
        usedRows = usedRows / 512 * 512 + 768;
        EnsureTableSize();
        Gl.BindBuffer(Gl.TextureBuffer, tableBuffer);
        fixed (Vector4* start = instanceTable) Gl.BufferData(Gl.TextureBuffer, usedRows * 16, start, Gl.StreamDraw);
    }

    // Drawing batches

    /// <summary>Sets the point of view. Call this also after anything else has used OpenGL.</summary>
    internal static void SetView(in CameraView newView)
    {
        view = newView;
        viewId++;
        currentProgram = null;
    }

    internal static void Draw(Range batches)
    {
        foreach (ref readonly Batch batch in CollectionsMarshal.AsSpan(all)[batches]) Draw(batch);
    }

    /// <summary>Draws opaque models, and flushes OpenGL from time to time. A software renderer sets up triangles on one thread
    /// and fills them on others: each flush hands over some triangles, which keep the other threads busy while the next ones are
    /// set up. The first flush hands over the pitch, which covers a large area with few triangles.</summary>
    internal static void DrawOpaque(Range batches)
    {
        const int trianglesPerFlush = 12000;
        int unflushed = trianglesPerFlush;
        foreach (ref readonly Batch batch in CollectionsMarshal.AsSpan(all)[batches])
        {
            Draw(batch);
            unflushed += batch.First.Mesh.Triangles.Length / 3 * batch.Count;
            if (unflushed < trianglesPerFlush) continue;
            Gl.Flush();
            unflushed = 0;
        }
    }

    /// <summary>Draws a whole mesh that is in no batch.</summary>
    internal static void Draw(Mesh mesh, Material material, in Matrix4x4 transform) => Draw(new Batch
    {
        First = new()
        {
            Mesh = mesh, Material = material, File = ShaderFile.Find(material.Shader), Transform = transform, Part = -1,
        },
        Count = 1, Row = -1,
    });

    static void Draw(in Batch batch)
    {
        RenderItem item = batch.First;
        if (item.File.GetProgram(batch.Variant) is not { } program) return;
        Material material = item.Material;
        if (currentProgram != program) Gl.UseProgram(program.Id);
        currentProgram = program;
        if (program.LastViewId != viewId) SetViewUniforms(program);
        if (batch.Row >= 0) Gl.Uniform1i(program.FirstRow, batch.Row);
        else
        {
            ShaderProgram.Set(program.Transform, item.Transform);
            ShaderProgram.Set(program.Color, material.Color);
            ShaderProgram.Set(program.Tiling, GetTiling(material));
        }
        foreach (ref readonly var own in program.Uniforms.AsSpan()) SetUniform(material, own.Value, own.Location, own.Slot);
        if (!batch.Variant.HasFlag(Variant.Shadow))
            Gl.BindTexture(Gl.Texture2D, (material.Texture ?? Texture.White).GetGpuTexture().Id);
        Gl.Set(Gl.CullFace, !material.TwoSided);
        if (material.Blend == Blend.Add) Gl.BlendFuncSeparate(Gl.One, Gl.One, Gl.Zero, Gl.One);
        else if (material.Blend == Blend.Light) Gl.BlendFunc(Gl.DestinationColor, Gl.One);

        Mesh mesh = item.Mesh;
        if (mesh.Gpu?.ContextId != Gl.ContextId) mesh.Gpu = new();
        if (mesh.Gpu.Version != mesh.Version) mesh.Gpu.Upload(mesh);
        mesh.Gpu.Bind();
        int from = item.Part < 0 ? 0 : mesh.PartStarts[item.Part];
        int to = item.Part < 0 || item.Part + 1 >= mesh.PartStarts.Length ? mesh.Gpu.Count : mesh.PartStarts[item.Part + 1];
        if (batch.Row >= 0) Gl.DrawElementsInstanced(Gl.Triangles, to - from, Gl.UnsignedInt, from * 4, batch.Count);
        else Gl.DrawElements(Gl.Triangles, to - from, Gl.UnsignedInt, from * 4);
        if (material.Blend is Blend.Add or Blend.Light) Gl.BlendFunc(Gl.One, Gl.OneMinusSourceAlpha);
    }

    static void SetViewUniforms(ShaderProgram program)
    {
        program.LastViewId = viewId;
        ShaderProgram.Set(program.ViewProjection, view.ViewProjection);
        ShaderProgram.Set(program.Eye, view.Eye);
        ShaderProgram.Set(program.Time, (float)(App.Now % 3600));
        Lighting.SetUniforms(program);
        PlanarShadows.SetUniforms(program);
    }

    static void SetUniform(Material material, in ShaderFile.Parameter value, int location, int slot)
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
            case "float": ShaderProgram.Set(location, vector.X); break;
            case "vec2": Gl.Uniform2fv(location, 1, &vector.X); break;
            case "vec3": ShaderProgram.Set(location, new Vector3(vector.X, vector.Y, vector.Z)); break;
            case "vec4": ShaderProgram.Set(location, vector); break;
            default: Gl.Uniform1i(location, (int)vector.X); break;
        }
    }
}
