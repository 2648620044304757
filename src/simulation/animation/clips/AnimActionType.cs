namespace Simulation;

/// <summary>What a clip does. A clip file names it in its "type" property; "catch" stands for `catchs`.</summary>
public enum AnimActionType
{
    empty, outgoingSpecialState, incomingSpecialState, specialVar1, specialVar2, type,
    trap, deflect, interfere, trip, shortpass, longpass, shot, sliding, movement, special, ballcontrol, highpass, catchs,
    outgoingRetainState, incomingRetainState, dash, charge, fakeshot, size,
}

/// <summary>The foot that a window of a clip pins to the ground, or that is led to the ball.</summary>
public enum AnimIkFoot { None, Left, Right }

/// <summary>The parts of a clip file, in their order.</summary>
public enum ClipSection { Animation, Extension, IKClip, XML }
