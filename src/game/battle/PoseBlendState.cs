namespace Game;

/// How one bone goes on from clip to clip: where it was last, and the curve it is on.
struct PoseBlendState
{
    public bool restart;
    /// What the running clip blends in from, and what was shown last; the older one first.
    public Quaternion start0, start1, last0, last1;
    /// Place of the key it moves to, for which the tangents hold; 0: none.
    public int segment;
    public bool blendingIn;
    public Quaternion tangentA, tangentB;

    /// Another clip began.
    public void Restart()
    {
        restart = true;
        (start0, start1) = (last0, last1);
        segment = 0;
        blendingIn = false;
        tangentA = tangentB = Quaternion.Identity;
    }

    public void Clear()
    {
        this = default;
        start0 = start1 = last0 = last1 = tangentA = tangentB = Quaternion.Identity;
    }
}
