using static Simulation.ButtonFunction;

namespace Simulation;

/// <summary>Kind of a user's pending command.</summary>
public enum UserCommandMode
{
    None,
    /// <summary>A tackle or pressing.</summary>
    Defence,
    /// <summary>A pass or a shot. The longer the button is held, the harder the kick.</summary>
    Ball,
}

/// <summary>Interprets a user's buttons for a player, whether the user steers him or lets the AI play.</summary>
readonly struct UserButtons(InputController input, MatchPlayer me)
{
    /// <summary>Returns whether the buttons currently mean passes and shots. Otherwise they mean tackles. This depends on who has
    /// the ball or is closest to it, and on the buttons that are held. `preferKicks`: kicks count if buttons of both kinds are
    /// held.</summary>
    public bool AreForKicking(SFix reachAdvantage, bool preferKicks)
    {
        const long highBall = 15000;
        var match = me.GetMatch();
        if (match.GetPossessionPlayer() == me && me.GetTeam().GetSmoothedControlRatio() > SFix.kOne
            || me.Reach.IsBallHighAtReach())
            return true;
        bool kicks = IsDown(e_ButtonFunction_ShortPass) || IsDown(e_ButtonFunction_LongPass) || IsDown(e_ButtonFunction_Shot);
        bool tackles = IsDown(e_ButtonFunction_Pressure) || IsDown(e_ButtonFunction_Sliding)
            || IsDown(e_ButtonFunction_TeamPressure);
        if (kicks || tackles) return kicks && (preferKicks || !tackles);
        if (match.GetBall().CurrentPos().z > highBall) reachAdvantage += SFix.kDotTwo;
        return reachAdvantage >= SFix.kOne;
    }

    bool IsDown(ButtonFunction button) => input.GetButton(button);

    /// <summary>Whether a button, or the technique button that stands for it, has just been pressed.</summary>
    public bool IsRequested(ButtonFunction button) => input.IsNewlyPressed(button) || input.IsNewlyPressed(button switch
    {
        e_ButtonFunction_ShortPass => e_ButtonFunction_Tech0,
        e_ButtonFunction_Shot => e_ButtonFunction_Tech1,
        e_ButtonFunction_LongPass => e_ButtonFunction_Tech2,
        e_ButtonFunction_Sliding => e_ButtonFunction_Tech3,
        _ => button,
    });

    static readonly ButtonFunction[] kickButtons =
    [
        e_ButtonFunction_ShortPass, e_ButtonFunction_LongPass, e_ButtonFunction_HighPass, e_ButtonFunction_ChipPass,
        e_ButtonFunction_Shot,
    ];

    public bool IsKickPressed(ButtonFunction? except = null)
    {
        foreach (var kick in kickButtons)
            if (kick != except && input.IsNewlyPressed(kick)) return true;
        return false;
    }

    /// <summary>Returns the kind of command that a button gives. Used for skills that stand in for a button.</summary>
    public static UserCommandMode GetCommandMode(ButtonFunction button) => button switch
    {
        e_ButtonFunction_LongPass or e_ButtonFunction_HighPass or e_ButtonFunction_ShortPass or e_ButtonFunction_Shot =>
            UserCommandMode.Ball,
        e_ButtonFunction_KeeperRush or e_ButtonFunction_Sliding or e_ButtonFunction_Pressure or e_ButtonFunction_TeamPressure =>
            UserCommandMode.Defence,
        _ => UserCommandMode.None,
    };

    /// <summary>Sends a teammate on a forward run if the user has just pressed the button for it.</summary>
    public void SendTeammateForward()
    {
        if (!input.IsNewlyPressed(e_ButtonFunction_Switch)) return;
        me.GetTeam().GetPositioning().SetSpecialRolePlayer(null);
        // One press sends one player forward. Unless the press is marked as seen, the next steps would each send another one.
        input.SetPreviousButton(e_ButtonFunction_Switch, true);
    }

    /// <summary>Returns whether a command has begun, was cancelled or has expired. `releasedMs`: how long ago its button was
    /// released.</summary>
    public bool IsCommandOver(UserCommandMode mode, ButtonFunction button, int releasedMs, ulong commandTime = 0,
        bool isCancelled = false)
    {
        const int defenceTimeoutMs = 1000, ballTimeoutMs = 2000;
        const uint ballLostMs = 700;
        var action = me.GetCurrentActionType();
        // An action that began before the command was given cannot be its result.
        bool startedAfterCommand = me.GetPlayback().startClock >= commandTime;
        bool hasBegun = startedAfterCommand && !me.IsPlannedTouchAhead();
        if (mode == UserCommandMode.Defence)
            return hasBegun && action is PlayerActionType.Sliding or PlayerActionType.Interfere || releasedMs > defenceTimeoutMs;
        if (mode != UserCommandMode.Ball) return false;
        if (hasBegun && action is PlayerActionType.ShortPass or PlayerActionType.ThroughPass or PlayerActionType.HighPass
                or PlayerActionType.CrossPass or PlayerActionType.Shot or PlayerActionType.Dash)
            return true;
        if (me.GetMatch().IsPlayStopped()) return false;
        if (button is e_ButtonFunction_Shot or e_ButtonFunction_HighPass && IsDown(e_ButtonFunction_ShortPass)) return true;
        return me.Skills.GetTimedMoveCommand() != SpecialMoveCommand.PowerShot
            && (releasedMs > ballTimeoutMs || me.Reach.GetPreviousReachTime() + ballLostMs < me.Reach.GetReachTime()
                || startedAfterCommand && action == PlayerActionType.Interfere || isCancelled);
    }
}
