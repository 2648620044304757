namespace Simulation;

/// What a clip does. A clip file names it in its "type" property; "catch" stands for `catchs`.
public enum AnimActionType
{
    empty, outgoingSpecialState, incomingSpecialState, specialVar1, specialVar2, type,
    trap, deflect, interfere, trip, shortpass, longpass, shot, sliding, movement, special, ballcontrol, highpass, catchs,
    outgoingRetainState, incomingRetainState, dash, charge, fakeshot, size,
}

/// The foot that a window of a clip pins to the ground, or that is led to the ball.
public enum AnimIkFoot { None, Left, Right }

/// The parts of a clip file, in their order.
public enum ClipSection { Animation, Extension, IKClip, XML }
