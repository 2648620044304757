namespace Engine;

sealed class GpuMesh;
sealed class GpuTexture;

sealed class ShaderFile
{
    internal static ShaderFile Find(string name) => new();
    internal bool Asks(string name) => true;
}

static class Renderer
{
    internal static void Once(Mesh mesh, Matrix4x4 at, Material with, int layer) { }
    internal static void Prepare() { }
    internal static void Draw() { }
    internal static void Save(string file) { }
}
