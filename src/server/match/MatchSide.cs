using System.Net;

namespace Server;

/// <summary>One of the two in a match: how he is reached, and what he has ordered since the last piece.</summary>
sealed class MatchSide(Player player, string lineUp, bool auto)
{
    /// <summary>What a game that is played can want to say; more is not heard.</summary>
    public const int OrdersASecond = 70;

    public Player Player { get; } = player;
    public string LineUp { get; } = lineUp;
    public bool Auto { get; } = auto;

    /// <summary>He has told how it ended and gone on, perhaps to another match: he hears of this one when it is
    /// decided.</summary>
    public bool HasLeft { get; set; }
    /// <summary>Null: he is not there.</summary>
    public Connection? Line => HasLeft ? null : Player.Connection;

    /// <summary>When his line ended; 0: nobody has missed it yet.</summary>
    public long GoneSince { get; set; }

    // The way to him. It is chosen once, or messages would overtake each other.
    public uint Conversation, Token;
    public KcpSession? Kcp;
    /// <summary>Null: he is on this computer, where nobody listens.</summary>
    public DatagramSeal? Seal;
    public SocketAddress? Address;
    /// <summary>So many bytes may still go where nobody has shown that he reads them: three times what has come from
    /// there.</summary>
    public int Unread;
    /// <summary>Where he has reached this computer.</summary>
    public OwnAddress? Called;
    public bool WayIsChosen;
    public long WayAskedAt;

    // Loading
    public int Mark;
    public string Sum = "";
    /// <summary>He gets each piece as it is made. Before, what was so far.</summary>
    public bool Streams, ComesBack;
    public bool Ordered;

    // What he orders
    int newest, pressed, swiped;
    short modeSwitch = -1;
    public int Step { get; private set; }
    public long HeardAt { get; private set; }
    long backAt;
    public bool IsAway { get; private set; }
    bool steers = true;
    double budget = OrdersASecond;
    long countedAt;

    // What both have to say before the match goes on
    public bool ReplayOver, PauseOver;
    /// <summary>When he has said that his game shows a goal again, or has stopped for a time-out. 0: it has not.</summary>
    public long ReplaySince, PauseSince;
    public int TimeOuts, HelpChanges;

    // Results
    public int[]? Goals;
    /// <summary>So often he has said that the match has ended, while it had not.</summary>
    public int FalseEnds;

    /// <summary>Check bytes in their order. Who has come back in the middle sends none that count.</summary>
    public readonly List<byte> Checks = [];
    public readonly Dictionary<int, uint[]> Reports = [];

    /// <summary>Also what comes late gives its buttons; only the newest says where the stick points.</summary>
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
        // What piled up while the line was gone is not pressed all at once.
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

    /// <summary>Time gives him more, also while play stands.</summary>
    bool MayOrder(long now)
    {
        budget = Math.Min(OrdersASecond, budget + (now - countedAt) * OrdersASecond / 1000.0);
        countedAt = now;
        if (budget < 1) return false;
        budget--;
        return true;
    }

    /// <summary>What he pressed when play stopped does nothing when it goes on.</summary>
    public void ForgetPresses() => pressed = swiped = 0;

    /// <summary>Lets go of everything: the computer plays for him.</summary>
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
