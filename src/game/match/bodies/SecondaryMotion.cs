using static Game.SHumanoidInfo;

namespace Game;

/// <summary>Moves what clips don't contain: the hem of the shirt, which rests on the thighs, the cloth between chest and arms,
/// and the fingers. `bones`: see `SHumanoidInfo.Bones`.</summary>
sealed class SecondaryMotion(Node[] bones)
{
    /// <summary>Bones that clips don't move. Models name them with their side, as in "left_thumb".</summary>
    enum SecondaryBone { hem_front, hem_back, fingers, fingertips, thumb, armpit }

    /// <summary>Thigh angle in radians up to which the shirt hangs freely.</summary>
    const float freeAngle = 0.2f;
    /// <summary>Metres that the cloth slides along a thigh per radian that it is raised.</summary>
    const float slidePerRadian = 0.11f;
    /// <summary>Maximum angle in radians for which the cloth slides.</summary>
    const float maxSlideAngle = 0.9f;
    /// <summary>Metres that the cloth stands off the shorts per radian that the thigh is raised.</summary>
    const float gapPerRadian = 0.03f;
    /// <summary>How quickly hands close, per second.</summary>
    const float gripSpeed = 9;

    /// <summary>Fraction by which the cloth between chest and arm narrows when the arm points up.</summary>
    const float tightening = 0.35f;

    readonly Node?[,] secondaryBones = new Node?[2, 6];
    /// <summary>Rotation of each arm in the model's original pose.</summary>
    readonly Quaternion[] originalArmRotations = new Quaternion[2];
    float currentGrip;

    /// <summary>Shoulder width relative to the rig.</summary>
    public float ShoulderWidth
    {
        get => field;
        set
        {
            foreach (Node? bone in (ReadOnlySpan<Node?>)[bones[LeftShoulder], bones[RightShoulder],
                secondaryBones[0, (int)SecondaryBone.armpit], secondaryBones[1, (int)SecondaryBone.armpit]])
                if (bone != null) bone.Position = bone.Position with { X = bone.Position.X * value / field };
            field = value;
        }
    } = 1;

    /// <summary>How far the hands are closed: 0 relaxed, 1 fists, -1 spread.</summary>
    public float Grip { get; set; }

    /// <summary>Returns the node for a bone of a mesh, and creates it from the mesh's bind pose if necessary. `null`: not a
    /// secondary bone.</summary>
    public Node? FindBone(Mesh mesh, int bone)
    {
        string name = mesh.BoneNames[bone], part = name[(name.IndexOf('_') + 1)..];
        if (!Enum.TryParse(part, out SecondaryBone kind)) return null;
        int side = name.StartsWith("right") ? 1 : 0;
        if (secondaryBones[side, (int)kind] is { } made) return made;
        Node parent = kind switch
        {
            SecondaryBone.hem_front or SecondaryBone.hem_back => bones[Body],
            SecondaryBone.armpit => bones[Middle],
            SecondaryBone.fingertips => secondaryBones[side, (int)SecondaryBone.fingers]!,
            _ => bones[side == 0 ? LeftElbow : RightElbow],
        };
        Matrix4x4.Invert(mesh.BindPoses[bone], out Matrix4x4 transform);
        transform *= mesh.BindPoses[Array.IndexOf(mesh.BoneNames, parent.Name)];
        if (kind == SecondaryBone.armpit) originalArmRotations[side] = Quaternion.CreateFromRotationMatrix(transform);
        return secondaryBones[side, (int)kind] = new(name, parent) { Position = transform.Translation };
    }

    public void Update()
    {
        currentGrip += (Grip - currentGrip) * (1 - MathF.Exp(-gripSpeed * App.Delta));
        for (int side = 0; side < 2; side++)
        {
            UpdateHem(side);
            LiftShoulder(side);
            CloseHand(side);
        }
    }

    /// <summary>Rotates the armpit half as far as the arm, so that a raised shoulder is not pinched.</summary>
    void LiftShoulder(int side)
    {
        Node arm = bones[side == 0 ? LeftShoulder : RightShoulder];
        if (secondaryBones[side, (int)SecondaryBone.armpit] is not { } armpit) return;
        armpit.Rotation = Quaternion.Slerp(originalArmRotations[side], arm.Rotation, 0.5f);
        // A raised arm pulls the cloth below it tight.
        float raised = Math.Clamp(Vector3.Transform(-Vector3.UnitY, arm.Rotation).Y + 0.1f, 0, 1);
        armpit.Scale = new(1 - tightening * raised);
    }

    /// <summary>Lets the hem follow the thigh. A raised thigh pushes the front of the shirt forwards, not up, because the cloth
    /// slides along it. The back keeps hanging.</summary>
    void UpdateHem(int side)
    {
        Node thigh = bones[side == 0 ? LeftThigh : RightThigh];
        Vector3 direction = Vector3.Transform(-Vector3.UnitY, thigh.Rotation);
        float ahead = MathF.Atan2(-direction.Z, -direction.Y), outward = side == 0 ? 1 : -1;
        // Crossed legs do not pull the cloth together.
        float aside = MathF.Asin(Math.Clamp(direction.X * outward, 0.05f, 1)) * outward;
        Hang(SecondaryBone.hem_front, MathF.Max(ahead, freeAngle));
        Hang(SecondaryBone.hem_back, MathF.Min(ahead, freeAngle));

        void Hang(SecondaryBone hem, float angle)
        {
            if (secondaryBones[side, (int)hem] is not { } bone) return;
            bone.Rotation = Turn(Vector3.UnitX, angle) * Turn(Vector3.UnitZ, aside);
            float raised = angle - freeAngle;
            float slide = slidePerRadian * MathF.Min(Math.Abs(raised), maxSlideAngle);
            bone.Position = thigh.Position + Vector3.Transform(new(0, -slide, -gapPerRadian * raised), bone.Rotation);
        }
    }

    void CloseHand(int side)
    {
        const float knuckles = 1.35f, joints = 1.85f, straight = 0.35f, thumb = 1.05f;
        float inward = side == 0 ? -1 : 1, fist = MathF.Max(currentGrip, 0), open = MathF.Min(currentGrip, 0) * straight;
        Bend(SecondaryBone.fingers, Vector3.UnitZ, inward * (fist * knuckles + open));
        Bend(SecondaryBone.fingertips, Vector3.UnitZ, inward * (fist * joints + open));
        Bend(SecondaryBone.thumb, Vector3.UnitY, -inward * fist * thumb);

        void Bend(SecondaryBone part, Vector3 axis, float angle)
        {
            if (secondaryBones[side, (int)part] is { } bone) bone.Rotation = Turn(axis, angle);
        }
    }
}
