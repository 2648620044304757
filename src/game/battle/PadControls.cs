namespace Game;

/// What the parts of a gamepad do unless "controls.txt" says otherwise.
static class PadControls
{
    static readonly (string Name, string Sources)[] usual =
    [
        ("Horizontal", "pad:LeftX -pad:Left pad:Right"), ("Vertical", "pad:LeftY -pad:Down pad:Up"),
        ("Pass", "pad:A"), ("Pressure", "pad:A"), ("Shoot", "pad:B"), ("Sliding", "pad:B"), ("LongPass", "pad:X"),
        ("Through", "pad:Y"), ("Keeper", "pad:Y"), ("Sprint", "pad:RB pad:RT"), ("Switch", "pad:LB"), ("Skill", "pad:LT"),
        ("Pause", "key:Escape pad:Start"), ("AutoPlay", "key:Tab pad:Back"),
    ];

    public static void Bind()
    {
        foreach ((string name, string sources) in usual)
            if (!Input.Names.Contains(name)) Input.Bind(name, sources);
    }
}
