using System.Net;

namespace Server;

/// <summary>One of the two clients in a match: how to reach it, and its input since the last batch.</summary>
sealed class MatchSide(Player player, string lineUp, bool auto)
{
    /// <summary>Maximum rate at which a game needs to send input. Anything beyond that is ignored.</summary>
    public const int OrdersASecond = 70;

    public Player Player { get; } = player;
    public string LineUp { get; } = lineUp;
    public bool Auto { get; } = auto;

    /// <summary>Whether the player has reported the result and left, perhaps for another match. The official result follows
    /// later.</summary>
    public bool HasLeft { get; set; }
    /// <summary>`null`: not connected.</summary>
    public Connection? Line => HasLeft ? null : Player.Connection;

    /// <summary>Time at which the connection was lost; 0: it was not, or nobody has noticed yet.</summary>
    public long GoneSince { get; set; }

    // How to reach the client. UDP or TCP is chosen only once, or messages would overtake each other.
    public uint Conversation, Token;
    public KcpSession? Kcp;
    /// <summary>`null`: the client is on this computer, where nobody can intercept datagrams.</summary>
    public DatagramSeal? Seal;
    public SocketAddress? Address;
    /// <summary>Bytes that may still be sent to an address before its owner has proved to read them: three times what has arrived
    /// from there. This prevents amplification attacks.</summary>
    public int Unread;
    /// <summary>The address of this computer that the client has connected to.</summary>
    public OwnAddress? Called;
    public bool WayIsChosen;
    public long WayAskedAt;

    // Loading
    public int Mark;
    public string Sum = "";
    /// <summary>`Streams`: the client gets each input batch as it is made. `ComesBack`: before that, it gets the whole
    /// record.</summary>
    public bool Streams, ComesBack;
    public bool Ordered;

    // Input
    int newest, pressed, swiped;
    short modeSwitch = -1;
    public int Step { get; private set; }
    public long HeardAt { get; private set; }
    long backAt;
    public bool IsAway { get; private set; }
    bool steers = true;
    double budget = OrdersASecond;
    long countedAt;

    // Both clients have to report these before the match continues
    public bool ReplayOver, PauseOver;
    /// <summary>Time at which the client reported that it shows a goal replay, or has stopped for a time-out. 0: it has
    /// not.</summary>
    public long ReplaySince, PauseSince;
    public int TimeOuts, HelpChanges;

    // Results
    public int[]? Goals;
    /// <summary>How often it has reported the end of a match that was not over.</summary>
    public int FalseEnds;

    /// <summary>Check bytes in their order. After reconnecting during a match, a client sends none that count.</summary>
    public readonly List<byte> Checks = [];
    public readonly Dictionary<int, uint[]> Reports = [];

    /// <summary>Buttons count even if the message is late; the direction is taken from the newest one only.</summary>
    public void Order(int step, int word, short mode, long now)
    {
        if (!MayOrder(now)) return;
        if (IsAway)
        {
            IsAway = false;
            backAt = now;
            if (steers) modeSwitch = 1;
        }
        HeardAt = now;
        Ordered = true;
        // Buttons that accumulated while the connection was interrupted must not be pressed all at once.
        if (now - backAt > 100)
        {
            pressed |= word & OrderWord.Buttons;
            swiped |= word & OrderWord.Swipe;
        }
        if (step >= Step) (Step, newest) = (step, word);
        if (mode is not (0 or 1)) return;
        modeSwitch = mode;
        steers = mode == 1;
    }

    /// <summary>The budget also grows while play is stopped.</summary>
    bool MayOrder(long now)
    {
        budget = Math.Min(OrdersASecond, budget + (now - countedAt) * OrdersASecond / 1000.0);
        countedAt = now;
        if (budget < 1) return false;
        budget--;
        return true;
    }

    /// <summary>Buttons pressed when play stopped must have no effect when it continues.</summary>
    public void ForgetPresses() => pressed = swiped = 0;

    /// <summary>Releases all buttons: the computer plays instead.</summary>
    public void Away()
    {
        IsAway = true;
        newest = pressed = swiped = 0;
        modeSwitch = 0;
    }

    public (int Word, short Mode) TakeOrders()
    {
        int word = newest & ~OrderWord.Swipe | pressed | swiped;
        if (swiped != 0) word &= OrderWord.Buttons | OrderWord.Swipe;
        short mode = modeSwitch;
        (pressed, swiped, modeSwitch) = (0, 0, -1);
        return (word, mode);
    }
}
