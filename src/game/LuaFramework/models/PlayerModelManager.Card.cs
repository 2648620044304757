using Simulation;

namespace LuaFramework;

/// The show in which somebody new is met.
public sealed partial class PlayerModelManager
{
    void DestoryOpenCardShowInfo() { }
}
