using System.Collections.Concurrent;
using System.Runtime.InteropServices;
using System.Text;

namespace Engine;

/// <summary>The functions of OpenGL, as loaded by Raylib. The constants have their names from the OpenGL manual.</summary>
static unsafe class Gl
{
    internal const int Triangles = 4, UnsignedByte = 0x1401, UnsignedInt = 0x1405, Float = 0x1406;
    internal const int DepthTest = 0x0B71, CullFace = 0x0B44, Blend = 0x0BE2, ScissorTest = 0x0C11,
        StencilTest = 0x0B90;
    internal const int Texture2D = 0x0DE1, TextureBuffer = 0x8C2A, ArrayBuffer = 0x8892, ElementBuffer = 0x8893;
    internal const int Framebuffer = 0x8D40, ReadFramebuffer = 0x8CA8, DrawFramebuffer = 0x8CA9, Renderbuffer = 0x8D41;
    internal const int ColorBit = 0x4000;
    /// <summary>Includes the stencil, which shares its bytes with the depth: clearing only the depth would have to read every
    /// pixel first.</summary>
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
    internal static delegate* unmanaged<int, int, void> BlendFunc, PixelStore;
    internal static delegate* unmanaged<int, int, int, int, void> BlendFuncSeparate;
    internal static delegate* unmanaged<byte, void> DepthMask;
    internal static delegate* unmanaged<double, double, void> DepthRange;
    internal static delegate* unmanaged<int, uint*, void> GenTextures, DeleteTextures, GenBuffers, DeleteBuffers, GenVertexArrays,
        DeleteVertexArrays, GenFramebuffers, DeleteFramebuffers, GenRenderbuffers, DeleteRenderbuffers;
    internal static delegate* unmanaged<int, uint, void> BindTexture, BindBuffer, BindFramebuffer, BindRenderbuffer;
    internal static delegate* unmanaged<uint, void> BindVertexArray, UseProgram, EnableAttribute, DisableAttribute, CompileShader,
        LinkProgram, DeleteShader, DeleteProgram;
    internal static delegate* unmanaged<int, int, int, int, int, int, int, int, void*, void> TexImage;
    internal static delegate* unmanaged<int, int, int, int, int, int, int, int, void*, void> TexSubImage;
    internal static delegate* unmanaged<int, int, int, void> TexParameter;
    internal static delegate* unmanaged<int, int, float, void> TexParameterF;
    internal static delegate* unmanaged<int, int, uint, void> TexBuffer;
    internal static delegate* unmanaged<int, nint, void*, int, void> BufferData;
    internal static delegate* unmanaged<uint, int, int, byte, int, nint, void> AttributePointer;
    internal static delegate* unmanaged<uint, float, float, float, float, void> Attribute;
    internal static delegate* unmanaged<int, int, int, nint, void> DrawElements;
    internal static delegate* unmanaged<int, int, int, nint, int, void> DrawElementsInstanced;
    internal static delegate* unmanaged<int, int, int, void> DrawArrays;
    internal static delegate* unmanaged<void> Flush;
    internal static delegate* unmanaged<int, uint> CreateShader;
    internal static delegate* unmanaged<uint> CreateProgram;
    internal static delegate* unmanaged<uint, int, byte**, int*, void> ShaderSource;
    internal static delegate* unmanaged<uint, int, int*, void> GetShader, GetProgram;
    internal static delegate* unmanaged<uint, int, int*, byte*, void> GetShaderLog, GetProgramLog;
    internal static delegate* unmanaged<uint, uint, void> AttachShader;
    internal static delegate* unmanaged<uint, byte*, int> GetUniform;
    internal static delegate* unmanaged<int, int, void> Uniform1I;
    internal static delegate* unmanaged<int, int, float*, void> Uniform1, Uniform2, Uniform3, Uniform4;
    internal static delegate* unmanaged<int, int, byte, float*, void> UniformMatrix;
    internal static delegate* unmanaged<int, int, int, uint, int, void> FramebufferTexture;
    internal static delegate* unmanaged<int, int, int, uint, void> FramebufferRenderbuffer;
    internal static delegate* unmanaged<int, int, int, int, int, void> RenderbufferSamples;
    internal static delegate* unmanaged<int, int> CheckFramebuffer;
    internal static delegate* unmanaged<int, int, int, int, int, int, int, int, int, int, void> Blit;
    internal static delegate* unmanaged<int, int, int, int, int, int, void*, void> ReadPixels;

    static readonly ConcurrentQueue<(GlObjectKind Kind, uint Id, int ContextId)> released = new();
    static nint library;

    /// <summary>Incremented for each new window: OpenGL objects of an earlier one no longer exist.</summary>
    internal static int ContextId { get; private set; }
    internal static int SupportedSamples { get; private set; }

    internal static void Load()
    {
        ContextId++;
        library = NativeLibrary.Load("raylib", typeof(Raylib_cs.Raylib).Assembly, null);
        LoadState();
        LoadTextures();
        LoadMeshes();
        LoadPrograms();
        LoadTargets();
        int samples;
        ((delegate* unmanaged<int, int*, void>)GetFunction("GetIntegerv"))(MaxSamples, &samples);
        SupportedSamples = samples;
    }

    static void* GetFunction(string name) => *(void**)NativeLibrary.GetExport(library, "glad_gl" + name);

    static void LoadState()
    {
        Clear = (delegate* unmanaged<int, void>)GetFunction("Clear");
        Enable = (delegate* unmanaged<int, void>)GetFunction("Enable");
        Disable = (delegate* unmanaged<int, void>)GetFunction("Disable");
        DepthFunc = (delegate* unmanaged<int, void>)GetFunction("DepthFunc");
        FrontFace = (delegate* unmanaged<int, void>)GetFunction("FrontFace");
        ClearColor = (delegate* unmanaged<float, float, float, float, void>)GetFunction("ClearColor");
        Viewport = (delegate* unmanaged<int, int, int, int, void>)GetFunction("Viewport");
        Scissor = (delegate* unmanaged<int, int, int, int, void>)GetFunction("Scissor");
        BlendFunc = (delegate* unmanaged<int, int, void>)GetFunction("BlendFunc");
        BlendFuncSeparate = (delegate* unmanaged<int, int, int, int, void>)GetFunction("BlendFuncSeparate");
        DepthRange = (delegate* unmanaged<double, double, void>)GetFunction("DepthRange");
        DepthMask = (delegate* unmanaged<byte, void>)GetFunction("DepthMask");
        StencilFunc = (delegate* unmanaged<int, int, int, void>)GetFunction("StencilFunc");
        StencilOp = (delegate* unmanaged<int, int, int, void>)GetFunction("StencilOp");
        StencilMask = (delegate* unmanaged<int, void>)GetFunction("StencilMask");
        Flush = (delegate* unmanaged<void>)GetFunction("Flush");
    }

    static void LoadTextures()
    {
        ActiveTexture = (delegate* unmanaged<int, void>)GetFunction("ActiveTexture");
        PixelStore = (delegate* unmanaged<int, int, void>)GetFunction("PixelStorei");
        GenTextures = (delegate* unmanaged<int, uint*, void>)GetFunction("GenTextures");
        DeleteTextures = (delegate* unmanaged<int, uint*, void>)GetFunction("DeleteTextures");
        BindTexture = (delegate* unmanaged<int, uint, void>)GetFunction("BindTexture");
        TexImage = (delegate* unmanaged<int, int, int, int, int, int, int, int, void*, void>)GetFunction("TexImage2D");
        TexSubImage = (delegate* unmanaged<int, int, int, int, int, int, int, int, void*, void>)GetFunction("TexSubImage2D");
        TexParameter = (delegate* unmanaged<int, int, int, void>)GetFunction("TexParameteri");
        TexParameterF = (delegate* unmanaged<int, int, float, void>)GetFunction("TexParameterf");
        TexBuffer = (delegate* unmanaged<int, int, uint, void>)GetFunction("TexBuffer");
    }

    static void LoadMeshes()
    {
        GenBuffers = (delegate* unmanaged<int, uint*, void>)GetFunction("GenBuffers");
        DeleteBuffers = (delegate* unmanaged<int, uint*, void>)GetFunction("DeleteBuffers");
        GenVertexArrays = (delegate* unmanaged<int, uint*, void>)GetFunction("GenVertexArrays");
        DeleteVertexArrays = (delegate* unmanaged<int, uint*, void>)GetFunction("DeleteVertexArrays");
        BindBuffer = (delegate* unmanaged<int, uint, void>)GetFunction("BindBuffer");
        BindVertexArray = (delegate* unmanaged<uint, void>)GetFunction("BindVertexArray");
        EnableAttribute = (delegate* unmanaged<uint, void>)GetFunction("EnableVertexAttribArray");
        DisableAttribute = (delegate* unmanaged<uint, void>)GetFunction("DisableVertexAttribArray");
        BufferData = (delegate* unmanaged<int, nint, void*, int, void>)GetFunction("BufferData");
        AttributePointer = (delegate* unmanaged<uint, int, int, byte, int, nint, void>)GetFunction("VertexAttribPointer");
        Attribute = (delegate* unmanaged<uint, float, float, float, float, void>)GetFunction("VertexAttrib4f");
        DrawElements = (delegate* unmanaged<int, int, int, nint, void>)GetFunction("DrawElements");
        DrawElementsInstanced = (delegate* unmanaged<int, int, int, nint, int, void>)GetFunction("DrawElementsInstanced");
        DrawArrays = (delegate* unmanaged<int, int, int, void>)GetFunction("DrawArrays");
    }

    static void LoadPrograms()
    {
        UseProgram = (delegate* unmanaged<uint, void>)GetFunction("UseProgram");
        CompileShader = (delegate* unmanaged<uint, void>)GetFunction("CompileShader");
        LinkProgram = (delegate* unmanaged<uint, void>)GetFunction("LinkProgram");
        DeleteShader = (delegate* unmanaged<uint, void>)GetFunction("DeleteShader");
        DeleteProgram = (delegate* unmanaged<uint, void>)GetFunction("DeleteProgram");
        CreateShader = (delegate* unmanaged<int, uint>)GetFunction("CreateShader");
        CreateProgram = (delegate* unmanaged<uint>)GetFunction("CreateProgram");
        ShaderSource = (delegate* unmanaged<uint, int, byte**, int*, void>)GetFunction("ShaderSource");
        GetShader = (delegate* unmanaged<uint, int, int*, void>)GetFunction("GetShaderiv");
        GetProgram = (delegate* unmanaged<uint, int, int*, void>)GetFunction("GetProgramiv");
        GetShaderLog = (delegate* unmanaged<uint, int, int*, byte*, void>)GetFunction("GetShaderInfoLog");
        GetProgramLog = (delegate* unmanaged<uint, int, int*, byte*, void>)GetFunction("GetProgramInfoLog");
        AttachShader = (delegate* unmanaged<uint, uint, void>)GetFunction("AttachShader");
        GetUniform = (delegate* unmanaged<uint, byte*, int>)GetFunction("GetUniformLocation");
        Uniform1I = (delegate* unmanaged<int, int, void>)GetFunction("Uniform1i");
        Uniform1 = (delegate* unmanaged<int, int, float*, void>)GetFunction("Uniform1fv");
        Uniform2 = (delegate* unmanaged<int, int, float*, void>)GetFunction("Uniform2fv");
        Uniform3 = (delegate* unmanaged<int, int, float*, void>)GetFunction("Uniform3fv");
        Uniform4 = (delegate* unmanaged<int, int, float*, void>)GetFunction("Uniform4fv");
        UniformMatrix = (delegate* unmanaged<int, int, byte, float*, void>)GetFunction("UniformMatrix4fv");
    }

    static void LoadTargets()
    {
        GenFramebuffers = (delegate* unmanaged<int, uint*, void>)GetFunction("GenFramebuffers");
        DeleteFramebuffers = (delegate* unmanaged<int, uint*, void>)GetFunction("DeleteFramebuffers");
        GenRenderbuffers = (delegate* unmanaged<int, uint*, void>)GetFunction("GenRenderbuffers");
        DeleteRenderbuffers = (delegate* unmanaged<int, uint*, void>)GetFunction("DeleteRenderbuffers");
        BindFramebuffer = (delegate* unmanaged<int, uint, void>)GetFunction("BindFramebuffer");
        BindRenderbuffer = (delegate* unmanaged<int, uint, void>)GetFunction("BindRenderbuffer");
        FramebufferTexture = (delegate* unmanaged<int, int, int, uint, int, void>)GetFunction("FramebufferTexture2D");
        FramebufferRenderbuffer = (delegate* unmanaged<int, int, int, uint, void>)GetFunction("FramebufferRenderbuffer");
        RenderbufferSamples = (delegate* unmanaged<int, int, int, int, int, void>)GetFunction("RenderbufferStorageMultisample");
        CheckFramebuffer = (delegate* unmanaged<int, int>)GetFunction("CheckFramebufferStatus");
        Blit = (delegate* unmanaged<int, int, int, int, int, int, int, int, int, int, void>)GetFunction("BlitFramebuffer");
        ReadPixels = (delegate* unmanaged<int, int, int, int, int, int, void*, void>)GetFunction("ReadPixels");
    }

    internal static uint New(delegate* unmanaged<int, uint*, void> generate)
    {
        uint id;
        generate(1, &id);
        return id;
    }

    internal static void Set(int capability, bool isEnabled) { if (isEnabled) Enable(capability); else Disable(capability); }

    /// <summary>Marks an object for deletion. Can be called from any thread, as by finalisers.</summary>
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
            GetShader(shader, CompileStatus, &isCompiled);
            if (isCompiled == 0)
                throw new InvalidDataException($"The shader \"{name}\" is invalid:\n{Text(GetShaderLog, shader)}");
            AttachShader(program, shader);
            DeleteShader(shader);
        }
        LinkProgram(program);
        int linked;
        GetProgram(program, LinkStatus, &linked);
        if (linked == 0)
            throw new InvalidDataException($"The shader \"{name}\" does not link:\n{Text(GetProgramLog, program)}");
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
        fixed (byte* text = Encoding.UTF8.GetBytes(name + "\0")) return GetUniform(program, text);
    }
}

/// <summary>Kinds of OpenGL objects.</summary>
enum GlObjectKind { Texture, Buffer, VertexArray, Framebuffer, Renderbuffer, Program }
