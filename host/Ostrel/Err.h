// Result codes. 0 means success. Values without a name here are passed on unchanged.
#pragma once

enum Err : int {
    Err_Success = 0,                // done, or nothing to do
    Err_Failure = 1,                // failed
    Err_InvalidInput = 5,           // an argument is missing or invalid
    Err_Dependent = 6,              // a row depends on existing ones
    Err_NotApplicable = 7,          // doesn't apply here; the caller continues without it
    Err_NotFound = 11,              // no value, or unknown here; the next source is tried
    Err_AlreadyPresent = 13,        // the id or name already exists
    Err_TakeoffMoved = 14,          // no proper place for the takeoff; a nearby point may be returned
    Err_TakeoffInPlace = 19,        // the takeoff counts as placed
    Err_HelperFailed = 25,          // a helper failed, or a solid was damaged
    Err_TakeoffNotPlaced = 27,      // no place for the takeoff; the connectors are joined directly
    Err_ModelingFailed = 28,        // the solid operation failed; the solid is unchanged
    Err_BadOperand = 29,            // a solid is unsuitable for the operation and unchanged
    Err_NoValue = 39,               // the parameter has no value or does not apply
    Err_Cancelled = 42,             // the user cancelled, or a pasted level has no counterpart
    Err_WorkPlaneAllowed = 47,      // the work plane may be changed after all
    Err_HostChangeFailed = 49,      // only partly done: instance left on a free plane, or family left parametric
    Err_RegenerationAborted = 50,   // the regeneration was stopped
    Err_NotInstanceParameter = 59,  // not an instance parameter
    Err_NotExpressible = 61,        // the value has no older equivalent, or the category is not handled
    Err_NoEnds = 79,                // the instance has no length: neither structural nor a column
    Err_CannotParse = 80,           // the text is not a value
    Err_BeyondBeam = 83,            // the column end is beyond the beam that drives it
    Err_LoadCancelled = 84,         // the family load was cancelled before it started
    Err_NotImplemented = 87,        // the base class doesn't support the operation
    Err_Skipped = 88,               // the element is skipped, or processed after the transaction
    Err_NotAvailableNow = 94,       // no value in the current state
    Err_Forbidden = 95,             // not allowed here
    Err_NothingToChange = 107,      // the new value equals the old one
    Err_LookupTableFailed = 138,    // a formula needs a missing lookup table
};
