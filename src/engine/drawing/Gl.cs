using System.Collections.Concurrent;
using System.Reflection;
using System.Runtime.InteropServices;
using System.Text;

namespace Engine;

/// <summary>The functions of OpenGL, as loaded by Raylib. Functions and constants have the names of the OpenGL manual, without
/// their prefix.</summary>
static unsafe class Gl
{
    internal const int Triangles = 4, UnsignedByte = 0x1401, UnsignedInt = 0x1405, Float = 0x1406;
    internal const int DepthTest = 0x0B71, CullFace = 0x0B44, Blend = 0x0BE2, ScissorTest = 0x0C11,
        StencilTest = 0x0B90;
    internal const int Texture2D = 0x0DE1, TextureBuffer = 0x8C2A, ArrayBuffer = 0x8892, ElementBuffer = 0x8893;
    internal const int Framebuffer = 0x8D40, ReadFramebuffer = 0x8CA8, DrawFramebuffer = 0x8CA9, Renderbuffer = 0x8D41;
    internal const int ColorBit = 0x4000;
    /// <summary>Clears depth and stencil, which share their bytes: clearing only the depth would have to read every pixel
    /// first.</summary>
    internal const int DepthBit = 0x100 | 0x400;
    internal const int Rgba = 0x1908, Rgba8 = 0x8058, Rgba32F = 0x8814, Depth24Stencil8 = 0x88F0;
    internal const int Texture0 = 0x84C0, MagFilter = 0x2800, MinFilter = 0x2801, WrapS = 0x2802, WrapT = 0x2803;
    internal const int Nearest = 0x2600, Linear = 0x2601, LinearMipmapLinear = 0x2703, Repeat = 0x2901, ClampToEdge = 0x812F;
    internal const int LodBias = 0x8501, MinLod = 0x813A;
    internal const int UnpackAlignment = 0x0CF5, UnpackRowLength = 0x0CF2, PackAlignment = 0x0D05;
    internal const int Zero = 0, One = 1, OneMinusSourceColor = 0x0301, OneMinusSourceAlpha = 0x0303, DestinationColor = 0x0306;
    internal const int Equal = 0x0202, Keep = 0x1E00, Invert = 0x150A;
    internal const int LessOrEqual = 0x0203, Clockwise = 0x0900, CounterClockwise = 0x0901;
    /// <summary>Hints for buffers that are rewritten in every frame, or written once.</summary>
    internal const int StreamDraw = 0x88E0, StaticDraw = 0x88E4;
    internal const int ColorAttachment = 0x8CE0, DepthStencilAttachment = 0x821A, FramebufferComplete = 0x8CD5;
    const int VertexShader = 0x8B31, FragmentShader = 0x8B30, CompileStatus = 0x8B81, LinkStatus = 0x8B82, MaxSamples = 0x8D57;

    internal static delegate* unmanaged<int, void> Clear, Enable, Disable, DepthFunc, FrontFace, ActiveTexture;
    internal static delegate* unmanaged<int, int, int, void> StencilFunc, StencilOp;
    internal static delegate* unmanaged<int, void> StencilMask;
    internal static delegate* unmanaged<float, float, float, float, void> ClearColor;
    internal static delegate* unmanaged<int, int, int, int, void> Viewport, Scissor;
    internal static delegate* unmanaged<int, int, void> BlendFunc, PixelStorei;
    internal static delegate* unmanaged<int, int, int, int, void> BlendFuncSeparate;
    internal static delegate* unmanaged<byte, void> DepthMask;
    internal static delegate* unmanaged<double, double, void> DepthRange;
    internal static delegate* unmanaged<int, uint*, void> GenTextures, DeleteTextures, GenBuffers, DeleteBuffers, GenVertexArrays,
        DeleteVertexArrays, GenFramebuffers, DeleteFramebuffers, GenRenderbuffers, DeleteRenderbuffers;
    internal static delegate* unmanaged<int, uint, void> BindTexture, BindBuffer, BindFramebuffer, BindRenderbuffer;
    internal static delegate* unmanaged<uint, void> BindVertexArray, UseProgram, EnableVertexAttribArray,
        DisableVertexAttribArray, CompileShader, LinkProgram, DeleteShader, DeleteProgram;
    internal static delegate* unmanaged<int, int, int, int, int, int, int, int, void*, void> TexImage2D;
    internal static delegate* unmanaged<int, int, int, int, int, int, int, int, void*, void> TexSubImage2D;
    internal static delegate* unmanaged<int, int, int, void> TexParameteri;
    internal static delegate* unmanaged<int, int, float, void> TexParameterf;
    internal static delegate* unmanaged<int, int, uint, void> TexBuffer;
    internal static delegate* unmanaged<int, nint, void*, int, void> BufferData;
    internal static delegate* unmanaged<uint, int, int, byte, int, nint, void> VertexAttribPointer;
    internal static delegate* unmanaged<uint, float, float, float, float, void> VertexAttrib4f;
    internal static delegate* unmanaged<int, int, int, nint, void> DrawElements;
    internal static delegate* unmanaged<int, int, int, nint, int, void> DrawElementsInstanced;
    internal static delegate* unmanaged<void> Flush;
    internal static delegate* unmanaged<int, int*, void> GetIntegerv;
    internal static delegate* unmanaged<int, uint> CreateShader;
    internal static delegate* unmanaged<uint> CreateProgram;
    internal static delegate* unmanaged<uint, int, byte**, int*, void> ShaderSource;
    internal static delegate* unmanaged<uint, int, int*, void> GetShaderiv, GetProgramiv;
    internal static delegate* unmanaged<uint, int, int*, byte*, void> GetShaderInfoLog, GetProgramInfoLog;
    internal static delegate* unmanaged<uint, uint, void> AttachShader;
    internal static delegate* unmanaged<uint, byte*, int> GetUniformLocation;
    internal static delegate* unmanaged<int, int, void> Uniform1i;
    internal static delegate* unmanaged<int, int, float*, void> Uniform1fv, Uniform2fv, Uniform3fv, Uniform4fv;
    internal static delegate* unmanaged<int, int, byte, float*, void> UniformMatrix4fv;
    internal static delegate* unmanaged<int, int, int, uint, int, void> FramebufferTexture2D;
    internal static delegate* unmanaged<int, int, int, uint, void> FramebufferRenderbuffer;
    internal static delegate* unmanaged<int, int, int, int, int, void> RenderbufferStorageMultisample;
    internal static delegate* unmanaged<int, int> CheckFramebufferStatus;
    internal static delegate* unmanaged<int, int, int, int, int, int, int, int, int, int, void> BlitFramebuffer;
    internal static delegate* unmanaged<int, int, int, int, int, int, void*, void> ReadPixels;

    static readonly ConcurrentQueue<(GlObjectKind Kind, uint Id, int ContextId)> released = new();

    /// <summary>Incremented for each new window: OpenGL objects of an earlier one no longer exist.</summary>
    internal static int ContextId { get; private set; }
    internal static int SupportedSamples { get; private set; }

    internal static void Load()
    {
        ContextId++;
        nint library = NativeLibrary.Load("raylib", typeof(Raylib_cs.Raylib).Assembly, null);
        // Raylib exports a variable for each function, which contains its address.
        foreach (FieldInfo field in typeof(Gl).GetFields(BindingFlags.Static | BindingFlags.NonPublic))
            if (field.FieldType.IsFunctionPointer)
                field.SetValue(null, *(nint*)NativeLibrary.GetExport(library, "glad_gl" + field.Name));
        int samples;
        GetIntegerv(MaxSamples, &samples);
        SupportedSamples = samples;
    }

    internal static uint New(delegate* unmanaged<int, uint*, void> generate)
    {
        uint id;
        generate(1, &id);
        return id;
    }

    internal static void Set(int capability, bool isEnabled) { if (isEnabled) Enable(capability); else Disable(capability); }

    /// <summary>Marks an object for deletion. Can be called from any thread, such as that of finalisers.</summary>
    internal static void Release(GlObjectKind kind, uint id, int contextId)
    {
        if (id != 0) released.Enqueue((kind, id, contextId));
    }

    internal static void DeleteReleased()
    {
        while (released.TryDequeue(out var item))
        {
            if (item.ContextId != ContextId) continue;
            uint id = item.Id;
            switch (item.Kind)
            {
                case GlObjectKind.Texture: DeleteTextures(1, &id); break;
                case GlObjectKind.Buffer: DeleteBuffers(1, &id); break;
                case GlObjectKind.VertexArray: DeleteVertexArrays(1, &id); break;
                case GlObjectKind.Framebuffer: DeleteFramebuffers(1, &id); break;
                case GlObjectKind.Renderbuffer: DeleteRenderbuffers(1, &id); break;
                case GlObjectKind.Program: DeleteProgram(id); break;
            }
        }
    }

    internal static uint Compile(string name, string vertex, string fragment)
    {
        uint program = CreateProgram();
        foreach (var (kind, text) in new[] { (VertexShader, vertex), (FragmentShader, fragment) })
        {
            uint shader = CreateShader(kind);
            byte[] bytes = Encoding.UTF8.GetBytes(text);
            fixed (byte* start = bytes)
            {
                byte* at = start;
                int length = bytes.Length;
                ShaderSource(shader, 1, &at, &length);
            }
            CompileShader(shader);
            int isCompiled;
            GetShaderiv(shader, CompileStatus, &isCompiled);
            if (isCompiled == 0)
                throw new InvalidDataException($"The shader \"{name}\" is invalid:\n{Text(GetShaderInfoLog, shader)}");
            AttachShader(program, shader);
            DeleteShader(shader);
        }
        LinkProgram(program);
        int linked;
        GetProgramiv(program, LinkStatus, &linked);
        if (linked == 0)
            throw new InvalidDataException($"The shader \"{name}\" does not link:\n{Text(GetProgramInfoLog, program)}");
        return program;
    }

    static string Text(delegate* unmanaged<uint, int, int*, byte*, void> getLog, uint id)
    {
        byte* text = stackalloc byte[4096];
        int length;
        getLog(id, 4096, &length, text);
        return Encoding.UTF8.GetString(text, length);
    }

    internal static int Uniform(uint program, string name)
    {
        fixed (byte* text = Encoding.UTF8.GetBytes(name + "\0")) return GetUniformLocation(program, text);
    }
}

/// <summary>Kinds of OpenGL objects.</summary>
enum GlObjectKind { Texture, Buffer, VertexArray, Framebuffer, Renderbuffer, Program }
