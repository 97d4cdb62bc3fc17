// Result codes. Operations answer 0 for success; numbers without a name here pass through as they are.
#pragma once

enum Err : int {
    Err_Success = 0,              // Done, or nothing to do
    Err_Failure = 1,              // Failed
    Err_InvalidInput = 5,         // An argument is missing or unsuitable
    Err_Dependent = 6,            // A row follows from those already there
    Err_NotApplicable = 7,        // Does not apply here; the caller goes on without it
    Err_NotFound = 11,            // No value, or not known here; the next source is asked
    Err_AlreadyPresent = 13,      // The id or name is already there
    Err_TakeoffMoved = 14,        // The takeoff has no proper place; a point near it may be given
    Err_TakeoffInPlace = 19,      // The takeoff counts as placed
    Err_HelperFailed = 25,        // A helper could not work, or a solid was damaged
    Err_TakeoffNotPlaced = 27,    // No place for the takeoff; the connectors are simply joined
    Err_ModelingFailed = 28,      // The solid operation failed; the solid is unchanged
    Err_BadOperand = 29,          // A solid is not fit for the operation; it is unchanged
    Err_NoValue = 39,             // The parameter has no value or does not apply
    Err_Cancelled = 42,           // The user cancelled, or a pasted level has no counterpart
    Err_WorkPlaneAllowed = 47,    // The work plane may be changed all the same
    Err_HostChangeFailed = 49,    // Only partly done: instance left on a free plane, or family left parametric
    Err_RegenerationAborted = 50, // The regeneration was stopped
    Err_NotInstanceParameter = 59,// Not an instance parameter
    Err_NotExpressible = 61,      // The value has no older equivalent, or the category is not handled
    Err_NoEnds = 79,              // The instance has no length: neither structural nor a column
    Err_CannotParse = 80,         // The text is not a value
    Err_BeyondBeam = 83,          // The column end lies beyond the beam that drives it
    Err_LoadCancelled = 84,       // The family load was cancelled before it began
    Err_NotImplemented = 87,      // The base class does not offer the operation
    Err_Skipped = 88,             // The element is left out, or follows after the transaction
    Err_NotAvailableNow = 94,     // No value in the present state
    Err_Forbidden = 95,           // Not allowed here
    Err_NothingToChange = 107,    // The new value equals the old one
    Err_LookupTableFailed = 138,  // A formula needs a size table that is missing
};
