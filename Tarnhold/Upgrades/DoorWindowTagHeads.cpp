// Finds the point where the tag of a door or window goes in a given view. A plan and a section
// origin, both in instance coordinates, come either from the upgrade notes of the document or from
// the family type, and the view type picks one of them. The chosen point is flipped for a mirrored
// instance, then mapped by the instance's transform, and for doors in curtain walls moved onto the
// host's curve last.
#define A_SOURCE "Elem\\FamInstGRepUtil"
#include "Upgrades/DoorWindowTagHeads.h"

#include "Family/Family.h"
#include "Instances/FamInstTagOrigins.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Outline.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Project/SymbolIdMgr.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"
#include "Wallix/HostObj.h"

namespace {

XYZ getTypeTagAnchor(const FamilySymbol& type) {
    const Family* family = type.getSymbolFamily();
    XYZ low, high, origin;
    // getBBox comes last in the test, so low and high are read only when it has succeeded. A box
    // from (0, 0, 0) to (4, 2, 8) gives (2, 1, 4); without a box, an in-place family falls back to
    // the origin like the others.
    if (family && family->isInPlace() && type.getBBox(&low, &high))
        return 0.5 * (low + high);
    type.getOrigin(&origin);
    return origin;
}

// In the coordinates of the instance, like those stored by older versions.
bool computeDefaultDoorWindowTagOrigins(const FamilyInstance& instance, const FamilySymbol& type,
                                        FamInstTagOrigins* origins) {
    const ElementId category = instance.getCategoryId();
    if (category != OST_Doors && category != OST_Windows)
        return A_WARNED(false, "wrong category");
    XYZ low, high;
    type.getOrigin(&origins->m_plan);
    origins->m_section = type.getBBox(&low, &high) ? 0.5 * (low + high) : origins->m_plan;
    // False for windows, so that the caller replaces their plan position by getUnsetPlanHead,
    // which depends on the view.
    origins->m_planInited = category == OST_Doors;
    if (category == OST_Windows)
        origins->m_plan = getTypeTagAnchor(type);
    return true;
}

// At the anchor for doors, in front of it for windows.
XYZ getUnsetPlanHead(const FamilyInstance& instance, const FamilySymbol& type, const DBView& view) {
    const XYZ anchor = getTypeTagAnchor(type);
    const ADocument* doc = instance.getDocument();
    const SymbolIdMgr* defaults = getSymbolIdMgr(doc);
    const auto* tagType =
        defaults ? doc->getElementAs<FamilySymbol>(defaults->getDefFamilySymId(OST_WindowTags)) : nullptr;
    XYZ low, high, tagLow, tagHigh;
    if (instance.getCategoryId() == OST_Doors || !tagType || !type.getBBox(&low, &high) ||
        !tagType->getBBox(&tagLow, &tagHigh))
        return anchor;
    // With high.y = 0.5, a tag box 2 high and a view scale of 4, y becomes 0.5 + 2 * 0.75 / 4 =
    // 0.875.
    return {anchor.x, high.y + (tagHigh.y - tagLow.y) * 0.75 / view.getViewScale_(), high.z};
}

// The tag of a door in a curtain wall is on the wall's location line.
void projectOntoHostCurve(const FamilyInstance& instance, XYZ* head) {
    const HostObj* host = instance.getHost();
    const CurveDriver* driver = host ? host->getCurveDriver() : nullptr;
    const GCurve* curve = driver ? driver->getCurve() : nullptr;
    XYZ foot;
    if (!curve)
        return;
    if (curve->projectPoint(*head, &foot) == Err_Success)
        *head = foot;
    else
        A_WARN("is projectErr handled properly?");
}

}  // namespace

Err getDefHeadPosForDoorWindowInst(const FamilyInstance* instance, const DBView* view, XYZOut head, bool useStored) {
    if (!instance || !view)
        return A_WARNED(Err_InvalidInput, "Null required arguments.");
    const FamilySymbol* type = instance->getComputedSymbol();
    const FamInstTagOrigins* stored =
        kvo::find(getUpgradeNotes<TagOriginsByInstance>(instance->getDocument()), instance->getId());
    FamInstTagOrigins origins;
    // The type is tested first because the computation dereferences it. Stored origins are
    // required, not replaced by computed ones, when useStored is set.
    if (!type || (useStored ? !stored : !computeDefaultDoorWindowTagOrigins(*instance, *type, &origins)))
        return Err_Failure;
    if (useStored)
        origins = *stored;
    XYZ place = origins.m_plan;
    Err err = Err_Success;
    switch (view->getViewType()) {
        case ViewType::FloorPlan:
        case ViewType::CeilingPlan:
        case ViewType::ThreeD:
            if (!origins.m_planInited)
                place = getUnsetPlanHead(*instance, *type, *view);
            break;
        case ViewType::Section:
            place = origins.m_section;
            break;
        default:
            A_WARN("invalid view type");
            err = Err_Failure;
    }
    // Must precede mapPoint: y is still measured along the instance's own axis here.
    if (instance->isMirrored())
        place.y = -place.y;
    place = instance->getTrf().mapPoint(place);
    if (view->getViewType() == ViewType::FloorPlan && instance->getCategoryId() == OST_Doors &&
        isCurtainPanel(instance))
        projectOntoHostCurve(*instance, &place);
    // The early returns leave head untouched, but an unsupported view type still writes the mapped
    // plan origin along with Err_Failure.
    head = place;
    return err;
}
