using System.Net;

namespace Server;

/// <summary>One of the two clients in a match: how to reach it, and its input since the last batch.</summary>
sealed class MatchClient(Player player, string lineUp, bool auto)
{
    /// <summary>Maximum rate at which a game needs to send input. Anything beyond that is ignored.</summary>
    public const int MaxInputsPerSecond = 70;

    public Player Player { get; } = player;
    public string LineUp { get; } = lineUp;
    public bool Auto { get; } = auto;

    /// <summary>Whether the player has reported the result and left, perhaps for another match. The official result follows
    /// later.</summary>
    public bool HasLeft { get; set; }
    /// <summary>`null`: not connected.</summary>
    public Connection? Connection => HasLeft ? null : Player.Connection;

    /// <summary>Time at which the connection was lost; 0: it was not, or nobody has noticed yet.</summary>
    public long DisconnectedAt { get; set; }

    // How to reach the client. UDP or TCP is chosen only once, or messages would overtake each other.
    public uint Conversation, Token;
    public KcpSession? Kcp;
    /// <summary>`null`: the client is on this computer, where nobody can intercept datagrams.</summary>
    public DatagramSeal? Seal;
    public SocketAddress? Address;
    /// <summary>Bytes that may still be sent to an address before its owner has proved to read them: three times what has arrived
    /// from there. This prevents amplification attacks.</summary>
    public int UnverifiedBudget;
    /// <summary>The address of this computer that the client has connected to.</summary>
    public SourceAddress? LocalAddress;
    public bool IsTransportChosen;
    public long UdpOfferedAt;

    // Loading
    /// <summary>Loading progress in percent. 100: ready for the kick-off.</summary>
    public int Mark;
    public string Checksum = "";
    /// <summary>`IsStreaming`: the client gets each input batch as it is made. `IsReconnecting`: before that, it gets the whole
    /// record.</summary>
    public bool IsStreaming, IsReconnecting;
    public bool HasSentInput;

    // Input
    int latestInput, pressedButtons, swipes;
    short modeSwitch = -1;
    public int Step { get; private set; }
    public long LastInputAt { get; private set; }
    long returnedAt;
    public bool IsAway { get; private set; }
    bool isInControl = true;
    double inputBudget = MaxInputsPerSecond;
    long budgetTime;

    // Both clients have to report these before the match continues
    public bool HasReplayEnded, HasPauseEnded;
    /// <summary>Time at which the client reported that it shows a goal replay, or has stopped for a time-out. 0: it has
    /// not.</summary>
    public long ReplaySince, PauseSince;
    public int TimeOuts, HelpChanges;

    // Results
    public int[]? Goals;
    /// <summary>How often it has reported the end of a match that was not over.</summary>
    public int FalseResults;

    /// <summary>Check bytes in their order. After reconnecting during a match, a client sends none that count.</summary>
    public readonly List<byte> Checks = [];
    public readonly Dictionary<int, uint[]> Reports = [];

    /// <summary>Adds the client's input. Buttons count even if the message is late; the direction is taken from the newest one
    /// only.</summary>
    public void Order(int step, int input, short mode, long now)
    {
        if (!IsWithinLimit(now)) return;
        if (IsAway)
        {
            IsAway = false;
            returnedAt = now;
            if (isInControl) modeSwitch = 1;
        }
        LastInputAt = now;
        HasSentInput = true;
        // Buttons that accumulated while the connection was interrupted must not be pressed all at once.
        if (now - returnedAt > 100)
        {
            pressedButtons |= input & InputBits.Buttons;
            swipes |= input & InputBits.Swipe;
        }
        if (step >= Step) (Step, latestInput) = (step, input);
        if (mode is not (0 or 1)) return;
        modeSwitch = mode;
        isInControl = mode == 1;
    }

    /// <summary>The budget also grows while play is stopped.</summary>
    bool IsWithinLimit(long now)
    {
        inputBudget = Math.Min(MaxInputsPerSecond, inputBudget + (now - budgetTime) * MaxInputsPerSecond / 1000.0);
        budgetTime = now;
        if (inputBudget < 1) return false;
        inputBudget--;
        return true;
    }

    /// <summary>Buttons pressed when play stopped must have no effect when it continues.</summary>
    public void ClearButtons() => pressedButtons = swipes = 0;

    /// <summary>Releases all buttons: the computer plays instead.</summary>
    public void SetAway()
    {
        IsAway = true;
        latestInput = pressedButtons = swipes = 0;
        modeSwitch = 0;
    }

    public (int Input, short Mode) TakeInput()
    {
        int input = latestInput & ~InputBits.Swipe | pressedButtons | swipes;
        if (swipes != 0) input &= InputBits.Buttons | InputBits.Swipe;
        short mode = modeSwitch;
        (pressedButtons, swipes, modeSwitch) = (0, 0, -1);
        return (input, mode);
    }
}
