#define A_SOURCE "Elem\\FamInst"
#include "Placement/InsertableInstTrfRegenStep.h"

#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"

Err InsertableInstTrfRegenStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* instance = doc->getElementAs<FamilyInstance>(getElementId());
    if (!instance) {
        A_WARN("Null pInst.");
        return Err_Success;
    }
    if (parents) {
        instance->getTrfParents(parents);
        return Err_Success;
    }
    bool changed = false;
    instance->regenTrf(&changed);
    if (!changed)
        setStepDidNothing();
    return Err_Success;
}
