/*
 * Packs a mesh into one interleaved vertex buffer plus an index buffer, with the layout recorded
 * in a vertex array. `Upload` must run before `Bind` gives anything to draw, and again when the
 * mesh changes. It decides which attributes the mesh has; the missing ones go as constants to a
 * list that `Bind` replays. `Version` and `Count` keep the mesh's version and number of indices as
 * of the last upload.
 */
using System.Buffers;

namespace Engine;

/// <summary>A mesh on the GPU.</summary>
sealed unsafe class GpuMesh
{
    internal readonly uint VertexArray = Gl.New(Gl.GenVertexArrays);
    internal int Version, Count;
    internal readonly int ContextId = Gl.ContextId;
    readonly List<(uint Slot, Vector4 Value)> constantAttributes = [];
    readonly uint vertexBuffer = Gl.New(Gl.GenBuffers), indexBuffer = Gl.New(Gl.GenBuffers);

    internal void Upload(Mesh mesh)
    {
        Version = mesh.Version;
        Count = mesh.Triangles.Length;
        int count = mesh.Vertices.Length;
        if (mesh.Normals.Length < count && mesh.Normals.Length > 0) Log.WarnOnce("A mesh has fewer normals than vertices.");
        // An attribute counts as present only if its array covers all vertices. A shorter one is
        // left out entirely and replaced by a constant.
        bool normals = mesh.Normals.Length >= count, uvs = mesh.Uvs.Length >= count, tints = mesh.Tints.Length >= count,
            bones = mesh.Bones.Length >= count && mesh.Weights.Length >= count;
        // Bytes per vertex, also the stride: with normals and uvs only, 12 + 12 + 8 = 32.
        int size = 12 + (normals ? 12 : 0) + (uvs ? 8 : 0) + (tints ? 4 : 0) + (bones ? 8 : 0);
        // Pooled, because a net that a ball pulls is uploaded in every frame.
        byte[] data = ArrayPool<byte>.Shared.Rent(size * count);
        Gl.BindVertexArray(VertexArray);
        Gl.BindBuffer(Gl.ArrayBuffer, vertexBuffer);
        fixed (byte* start = data)
        {
            byte* at = start;
            for (int i = 0; i < count; i++)
            {
                *(Vector3*)at = mesh.Vertices[i];
                at += 12;
                if (normals) { *(Vector3*)at = mesh.Normals[i]; at += 12; }
                if (uvs) { *(Vector2*)at = mesh.Uvs[i]; at += 8; }
                if (tints) { *(uint*)at = Colors.Pack(mesh.Tints[i]); at += 4; }
                // Bones come last in a vertex, so nothing else is skipped here.
                if (!bones) continue;
                var (a, b, c, d) = mesh.Bones[i];
                (at[0], at[1], at[2], at[3]) = (a, b, c, d);
                *(uint*)(at + 4) = PackWeights(mesh.Weights[i]);
                at += 8;
            }
            Gl.BufferData(Gl.ArrayBuffer, size * count, start, Gl.StaticDraw);
        }
        ArrayPool<byte>.Shared.Return(data);
        // A repeated upload may find other attributes than the last one did.
        constantAttributes.Clear();
        // Grows with each present attribute, so the calls must follow the order in which the loop
        // wrote them. Without normals, uvs start at 12.
        nint offset = 0;
        SetAttribute(0, 3, Gl.Float, 12, true, default);
        SetAttribute(1, 3, Gl.Float, 12, normals, new(0, 1, 0, 0));
        SetAttribute(2, 2, Gl.Float, 8, uvs, default);
        SetAttribute(3, 4, Gl.UnsignedByte, 4, tints, Vector4.One);
        // Not scaled: index 3 reaches the shader as 3.0, whereas tints and weights are divided by
        // 255.
        SetAttribute(4, 4, Gl.UnsignedByte, 4, bones, default, false);
        // Without weights, a vertex hangs fully on the first bone.
        SetAttribute(5, 4, Gl.UnsignedByte, 4, bones, new(1, 0, 0, 0));
        // The vertex array remembers this binding, so it must still be bound here.
        Gl.BindBuffer(Gl.ElementBuffer, indexBuffer);
        fixed (int* start = mesh.Triangles) Gl.BufferData(Gl.ElementBuffer, mesh.Triangles.Length * 4, start, Gl.StaticDraw);
        Gl.BindVertexArray(0);

        void SetAttribute(uint slot, int parts, int kind, int bytes, bool isPresent, Vector4 constant, bool scaled = true)
        {
            if (isPresent)
            {
                Gl.EnableVertexAttribArray(slot);
                Gl.VertexAttribPointer(slot, parts, kind, (byte)(kind == Gl.UnsignedByte && scaled ? 1 : 0), size, offset);
                offset += bytes;
            }
            else
            {
                // An earlier upload may have enabled the slot.
                Gl.DisableVertexAttribArray(slot);
                constantAttributes.Add((slot, constant));
            }
        }
    }

    /// <summary>Binds the mesh for drawing. Attributes that it lacks are constant for all vertices. OpenGL stores constants
    /// outside of the vertex array, so they are set again for each draw call.</summary>
    internal void Bind()
    {
        Gl.BindVertexArray(VertexArray);
        foreach (var (slot, value) in constantAttributes) Gl.VertexAttrib4f(slot, value.X, value.Y, value.Z, value.W);
    }

    /// <summary>Packs bone weights into four bytes with a sum of exactly 255. Otherwise bodies far from the origin would be
    /// displaced.</summary>
    static uint PackWeights(Vector4 weights)
    {
        float sum = weights.X + weights.Y + weights.Z + weights.W;
        // Without weights, the lowest byte gets 255: all on the first bone.
        if (sum <= 0) return 255;
        weights *= 255 / sum;
        int b = (int)(weights.Y + 0.5f), c = (int)(weights.Z + 0.5f), d = (int)(weights.W + 0.5f);
        // The first weight takes the rounding error: 0.5, 0.25, 0.25, 0 become 64, 64, 0 for the
        // last three, which leaves 127.
        int a = Math.Max(0, 255 - b - c - d);
        return (uint)(a | b << 8 | c << 16 | d << 24);
    }

    ~GpuMesh()
    {
        Gl.Release(GlObjectKind.VertexArray, VertexArray, ContextId);
        Gl.Release(GlObjectKind.Buffer, vertexBuffer, ContextId);
        Gl.Release(GlObjectKind.Buffer, indexBuffer, ContextId);
    }
}
