// Recomputes an instance's transform in regeneration, or names what that transform depends on,
// according to whether `parents` is given.
#define A_SOURCE "Elem\\FamInst"
#include "Placement/InsertableInstTrfRegenStep.h"

#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Placement/DrawnHeight.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Document/ADocument.h"

// Members with an offset position are placed on their insertion curve.
void InsertableInstTrfRegenStep::getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const {
    const Element* element = doc->getElement(getElementId());
    if (element && GeomPosUtil::isGeomJustificationEnabledForElement(element))
        parents->append(Atom(AtomType::InsertionCurve, getElementId()));
}

Err InsertableInstTrfRegenStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* instance = doc->getElementAs<FamilyInstance>(getElementId());
    // A missing instance is reported but counts as success, so regeneration goes on.
    if (!instance)
        return A_WARNED(Err_Success, "Null pInst.");
    if (parents) {
        instance->getTrfParents(parents);
        return Err_Success;
    }
    // Must precede `regenTrf`, so that the transform is computed from the adjusted height.
    followDrawnHeight(instance);
    bool changed = false;
    instance->regenTrf(&changed);
    // An unchanged transform is reported as no work done.
    if (!changed)
        setStepDidNothing();
    return Err_Success;
}
