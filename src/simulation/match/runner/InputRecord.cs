namespace Simulation;

/// <summary>Recording for lessons: a situation of a match, and the user's inputs from there on. The file has no signature,
/// version or player count, so a reader must know how many players are on the pitch. Numbers are little-endian; 10000 is one
/// metre.</summary>
public sealed class InputRecord
{
    const int kFrameBytes = 13, kShortHeader = 44, kLongHeader = 48, kPositionBytes = 24;
    const int kButtons = (1 << (int)ButtonFunction.e_ButtonFunction_Size) - 1;

    public uint RandomState { get; init; } = 1;
    public SFix AiLevel { get; init; } = SFix.kOne;
    public FixVector3 Ball { get; init; }
    /// <summary>Team that the user plays.</summary>
    public int Side { get; init; }
    /// <summary>Player with the ball: 1 to 11 in team 0, 12 to 22 in team 1; 0: none.</summary>
    public int Holder { get; init; }
    /// <summary>Match clock at the start, in ms. 0: the record starts with the kick-off, and no players are placed.</summary>
    public ulong Clock { get; init; }
    public SetPieceType SetPiece { get; init; }
    /// <summary>Positions of all players on the pitch, team 0 first.</summary>
    public FixVector3[] Positions { get; init; } = [];
    /// <summary>One input for every 30 ms of match time.</summary>
    public List<FrameInput> Inputs { get; init; } = [];

    /// <summary>Reads a record. Throws an exception if it was made for another number of players, because they would get each
    /// other's positions.</summary>
    public static InputRecord Read(byte[] data, int players)
    {
        using BinaryReader reader = new(new MemoryStream(data));
        try
        {
            uint random = reader.ReadUInt32();
            SFix level = SFix.FromRaw(reader.ReadInt64());
            FixVector3 ball = new(reader.ReadInt64(), reader.ReadInt64(), 0);
            int side = reader.ReadInt32(), holder = reader.ReadInt32();
            ulong clock = reader.ReadUInt64();
            int header = clock == 0 ? kShortHeader : kLongHeader + players * kPositionBytes;
            if (data.Length < header || (data.Length - header) % kFrameBytes != 0)
                throw new InvalidDataException($"the record was not made for {players} players");
            if (side is not (0 or 1) || holder is < 0 or > 2 * GameDefines.kPlayerNum)
                throw new InvalidDataException("the record names a team or player that does not exist");
            var setPiece = clock == 0 ? SetPieceType.None : (SetPieceType)reader.ReadInt32();
            FixVector3[] positions = new FixVector3[clock == 0 ? 0 : players];
            for (int i = 0; i < positions.Length; i++)
                positions[i] = new(reader.ReadInt64(), reader.ReadInt64(), reader.ReadInt64());
            List<FrameInput> frames = new((data.Length - header) / kFrameBytes);
            while (reader.BaseStream.Position < data.Length) frames.Add(ReadFrame(reader));
            return new()
            {
                RandomState = random, AiLevel = level, Ball = ball, Side = side, Holder = holder, Clock = clock,
                SetPiece = setPiece, Positions = positions, Inputs = frames,
            };
        }
        catch (EndOfStreamException) { throw new InvalidDataException("the record ends too early"); }
    }

    /// <summary>Reads one input. In this format, a high pass or a swipe down also stands for a swipe up.</summary>
    static FrameInput ReadFrame(BinaryReader reader)
    {
        FrameInput frame = new()
        {
            buttons = reader.ReadInt32() & kButtons, joystickX = reader.ReadInt32(), joystickY = reader.ReadInt32(),
        };
        int swipe = reader.ReadByte();
        frame.swipe = swipe <= (int)SwipeDirection.All ? (SwipeDirection)swipe : SwipeDirection.None;
        if (frame.IsDown(ButtonFunction.e_ButtonFunction_HighPass) || frame.swipe == SwipeDirection.Down)
            frame.swipe = SwipeDirection.Up;
        return frame;
    }

    public void Write(Stream to)
    {
        using BinaryWriter writer = new(to, System.Text.Encoding.UTF8, true);
        writer.Write(RandomState);
        writer.Write(AiLevel.GetRaw());
        writer.Write(Ball.x);
        writer.Write(Ball.y);
        writer.Write(Side);
        writer.Write(Holder);
        writer.Write(Clock);
        if (Clock != 0)
        {
            writer.Write((int)SetPiece);
            foreach (FixVector3 position in Positions)
            {
                writer.Write(position.x);
                writer.Write(position.y);
                writer.Write(position.z);
            }
        }
        foreach (FrameInput frame in Inputs)
        {
            writer.Write(frame.buttons);
            writer.Write(frame.joystickX);
            writer.Write(frame.joystickY);
            writer.Write((byte)frame.swipe);
        }
    }
}
