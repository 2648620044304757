namespace LuaFramework;

/// <summary>Starts and stops the particles and the animation of a visual effect.</summary>
public sealed class ParticalMgr : Component
{
    public void Play()
    {
        foreach (Particles particles in Node.All<Particles>())
        {
            particles.Stop();
            particles.Play();
        }
        FindMotionNode()?.Play();
    }

    public void Stop()
    {
        foreach (Particles particles in Node.All<Particles>()) particles.Stop();
        FindMotionNode()?.Stop();
    }

    Node? FindMotionNode() => Node.All<Node>().FirstOrDefault(node => node.Motions != null);
}
