#include "Ostrel/ErrText.h"

const char* getErrText(Err err) {
    switch (err) {
        case Err_Success:
            return "Done, or nothing to do.";
        case Err_Failure:
            return "Failed.";
        case Err_InvalidInput:
            return "An argument is missing or unsuitable.";
        case Err_Dependent:
            return "A row follows from those already there.";
        case Err_NotApplicable:
            return "Does not apply here; the caller goes on without it.";
        case Err_NotFound:
            return "No value, or not known here; the next source is asked.";
        case Err_AlreadyPresent:
            return "The id or name is already there.";
        case Err_TakeoffMoved:
            return "The takeoff has no proper place; a point near it may be given.";
        case Err_TakeoffInPlace:
            return "The takeoff counts as placed.";
        case Err_HelperFailed:
            return "A helper could not work, or a solid was damaged.";
        case Err_TakeoffNotPlaced:
            return "No place for the takeoff; the connectors are simply joined.";
        case Err_ModelingFailed:
            return "The solid operation failed; the solid is unchanged.";
        case Err_BadOperand:
            return "A solid is not fit for the operation; it is unchanged.";
        case Err_NoValue:
            return "The parameter has no value or does not apply.";
        case Err_Cancelled:
            return "The user cancelled, or a pasted level has no counterpart.";
        case Err_WorkPlaneAllowed:
            return "The work plane may be changed all the same.";
        case Err_HostChangeFailed:
            return "Only partly done: instance left on a free plane, or family left parametric.";
        case Err_RegenerationAborted:
            return "The regeneration was stopped.";
        case Err_NotInstanceParameter:
            return "Not an instance parameter.";
        case Err_NotExpressible:
            return "The value has no older equivalent, or the category is not handled.";
        case Err_NoEnds:
            return "The instance has no length: neither structural nor a column.";
        case Err_CannotParse:
            return "The text is not a value.";
        case Err_BeyondBeam:
            return "The column end lies beyond the beam that drives it.";
        case Err_LoadCancelled:
            return "The family load was cancelled before it began.";
        case Err_NotImplemented:
            return "The base class does not offer the operation.";
        case Err_Skipped:
            return "The element is left out, or follows after the transaction.";
        case Err_NotAvailableNow:
            return "No value in the present state.";
        case Err_Forbidden:
            return "Not allowed here.";
        case Err_NothingToChange:
            return "The new value equals the old one.";
        case Err_LookupTableFailed:
            return "A formula needs a size table that is missing.";
    }
    return "Failed for a reason without a name.";
}
