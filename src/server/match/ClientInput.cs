using System.Buffers.Binary;

namespace Server;

/// <summary>The input that one client has sent since the last input batch of the match. A client that has sent none for a while
/// is away: the computer plays instead.</summary>
sealed class ClientInput
{
    /// <summary>Maximum number of input messages per second. A game never needs more, so further ones are ignored.</summary>
    public const int MaxPerSecond = 70;

    readonly TokenBucket limit = new(MaxPerSecond, MaxPerSecond);
    int latest, pressedButtons, swipes;
    /// <summary>Who plays from the next batch on. 0: the computer, 1: the player, -1: as before.</summary>
    short modeSwitch = -1;
    bool isInControl = true;
    long returnedAt;

    /// <summary>The latest step of the match for which the client has sent input.</summary>
    public int Step { get; private set; }
    public long LastReceivedAt { get; private set; }
    /// <summary>Whether the client has sent input since it was last told to load the match.</summary>
    public bool HasBegun { get; set; }
    public bool IsAway { get; private set; }

    /// <summary>Handles a `MessageId.Input`. Other messages are ignored.</summary>
    public void Receive(ReadOnlySpan<byte> message)
    {
        if (message.Length is not (12 or 13) || ServerMessage.IdOf(message) != MessageId.Input) return;
        Add(BinaryPrimitives.ReadInt32LittleEndian(message[2..]), BinaryPrimitives.ReadInt32LittleEndian(message[6..]),
            BinaryPrimitives.ReadInt16LittleEndian(message[10..]), MatchRelay.Now);
    }

    /// <summary>Adds the input of one message. The buttons of a late message still count, its direction does not. `mode`: 0 the
    /// computer plays, 1 the player, -1 as before.</summary>
    internal void Add(int step, int input, short mode, long now)
    {
        if (!limit.TryTake(now)) return;
        if (IsAway)
        {
            IsAway = false;
            returnedAt = now;
            if (isInControl) modeSwitch = 1;
        }
        LastReceivedAt = now;
        HasBegun = true;
        // Buttons that accumulated while the connection was interrupted must not be pressed all at once.
        if (now - returnedAt > 100)
        {
            pressedButtons |= input & InputBits.Buttons;
            swipes |= input & InputBits.Swipe;
        }
        if (step >= Step)
        {
            Step = step;
            latest = input;
        }
        if (mode is not (0 or 1)) return;
        modeSwitch = mode;
        isInControl = mode == 1;
    }

    /// <summary>Returns the input for the next batch.</summary>
    public (int Input, short Mode) Take()
    {
        int input = latest & ~InputBits.Swipe | pressedButtons | swipes;
        if (swipes != 0) input &= InputBits.Buttons | InputBits.Swipe;
        short mode = modeSwitch;
        modeSwitch = -1;
        ClearButtons();
        return (input, mode);
    }

    /// <summary>Discards the buttons pressed since the last batch, so that they have no effect after an interruption.</summary>
    public void ClearButtons() => pressedButtons = swipes = 0;

    /// <summary>Releases all buttons, and lets the computer play.</summary>
    public void SetAway()
    {
        IsAway = true;
        latest = 0;
        modeSwitch = 0;
        ClearButtons();
    }
}
