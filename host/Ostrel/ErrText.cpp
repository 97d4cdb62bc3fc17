/*
 * Maps a result code to a fixed English sentence through a single switch. The results are string
 * literals, so they stay valid for the whole run, must not be freed and are never null. Codes
 * without a case get a general text.
 */
#include "Ostrel/ErrText.h"

const char* getErrText(Err err) {
    // There is no default label, so a compiler that checks switches over enumerations can report a
    // new code that has no text yet. Each case returns directly, so nothing falls through to the
    // next one.
    switch (err) {
        case Err_Success:
            return "Done, or nothing to do.";
        case Err_Failure:
            return "Failed.";
        case Err_InvalidInput:
            return "An argument is missing or invalid.";
        case Err_Dependent:
            return "A row depends on existing ones.";
        case Err_NotApplicable:
            return "Doesn't apply here; the caller continues without it.";
        case Err_NotFound:
            return "No value, or unknown here; the next source is tried.";
        case Err_AlreadyPresent:
            return "The id or name already exists.";
        case Err_TakeoffMoved:
            return "No proper place for the takeoff; a nearby point may be returned.";
        case Err_TakeoffInPlace:
            return "The takeoff counts as placed.";
        case Err_HelperFailed:
            return "A helper failed, or a solid was damaged.";
        case Err_TakeoffNotPlaced:
            return "No place for the takeoff; the connectors are joined directly.";
        case Err_ModelingFailed:
            return "The solid operation failed; the solid is unchanged.";
        case Err_BadOperand:
            return "A solid is unsuitable for the operation and unchanged.";
        case Err_NoValue:
            return "The parameter has no value or doesn't apply.";
        // This code stands for two different situations. The function sees nothing but the number,
        // so the text has to name both; the same goes for other texts with an "or".
        case Err_Cancelled:
            return "The user cancelled, or a pasted level has no counterpart.";
        case Err_WorkPlaneAllowed:
            return "The work plane may be changed after all.";
        case Err_HostChangeFailed:
            return "Only partly done: instance left on a free plane, or family left parametric.";
        case Err_RegenerationAborted:
            return "The regeneration was stopped.";
        case Err_NotInstanceParameter:
            return "Not an instance parameter.";
        case Err_NotExpressible:
            return "The value has no older equivalent, or the category isn't supported.";
        case Err_NoEnds:
            return "The instance has no length: neither structural nor a column.";
        case Err_CannotParse:
            return "The text isn't a value.";
        case Err_BeyondBeam:
            return "The column end is beyond the beam that drives it.";
        case Err_LoadCancelled:
            return "The family load was cancelled before it started.";
        case Err_NotImplemented:
            return "The base class doesn't support the operation.";
        case Err_Skipped:
            return "The element is skipped, or processed after the transaction.";
        case Err_NotAvailableNow:
            return "No value in the current state.";
        case Err_Forbidden:
            return "Not allowed here.";
        case Err_NothingToChange:
            return "The new value equals the old one.";
        case Err_LookupTableFailed:
            return "A formula needs a missing lookup table.";
    }
    // Reached for numbers that have no enumerator, such as 2. Err has int as its fixed underlying
    // type, so a variable can legally hold such a value when a code is passed on.
    return "Unknown error.";
}
