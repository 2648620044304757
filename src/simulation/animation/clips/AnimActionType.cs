namespace Simulation;

/// <summary>The action that a clip performs: the "type" property of its file, where "catch" stands for `catchs`.</summary>
public enum AnimActionType
{
    empty, outgoingSpecialState, incomingSpecialState, specialVar1, specialVar2, type,
    trap, deflect, interfere, trip, shortpass, longpass, shot, sliding, movement, special, ballcontrol, highpass, catchs,
    outgoingRetainState, incomingRetainState, dash, charge, fakeshot, size,
}

/// <summary>The foot that inverse kinematics pins to the ground or moves to the ball.</summary>
public enum AnimIkFoot { None, Left, Right }

/// <summary>The sections of a clip file, in order.</summary>
enum ClipSection { Animation, Extension, IKClip, XML }
