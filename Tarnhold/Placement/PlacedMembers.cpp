// Instances that are created and placed by other elements: joists, truss members and railing supports.
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Instances/FamilyInstance.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "Types/FamilySymbol.h"

// Rejects a missing type and one outside the structural framing category before anything is
// created, so a null result from those checks leaves no element behind. The member's curve driver
// is touched only after the member has been added to the document.
Instance* DLLAccess_TarnholdImpl::createFraming(ADocument* doc, const XYZ& start, const XYZ& end, ElementId typeId,
                                                bool isBrace) {
    const EarlierCalls::Whole call(doc);
    const auto* type = doc->getElementAs<FamilySymbol>(typeId);
    if (!type || type->getCategoryId() != OST_StructuralFraming)
        return nullptr;
    FamilyInstance* member = FamilyInstance::create(doc, new GLine(start, end), typeId,
                                                    isBrace ? StructuralType::Brace : StructuralType::Beam);
    if (!member)
        return nullptr;
    doc->addElement(member);
    if (isBrace)  // the driver's default section is turned on its side
        member->getFamInstCurveDriverForWrite()->setUserRotationValue(member, 0.0, false);
    return member;
}

// True means that the instance was changed. False covers three cases that the caller can't tell
// apart: not a family instance, a direction that can't be normalized, and an instance that is
// already in place.
bool DLLAccess_TarnholdImpl::setInstancePlacement(Element* element, const XYZ& origin, const XYZ& direction) {
    auto* instance = asKindOf<FamilyInstance>(element);
    XYZ oldOrigin, oldDirection, way = direction;
    if (!instance || vecUnit(&way))
        return false;
    instance->getInstanceOrigin(&oldOrigin);
    instance->getNonModifiedRefDir(&oldDirection);
    // The direction was normalized first, so its length doesn't count as a difference. Returning
    // here avoids writing to an instance that wouldn't move.
    if (vecAlmostEqual(oldOrigin, origin) && vecAlmostEqual(oldDirection, way))
        return false;
    instance->setInstanceOrigin(origin);
    instance->setRefDir(way);
    return true;
}

void DLLAccess_TarnholdImpl::setOwnerOfInstance(Element* element, ElementId ownerId, bool isHidden) {
    // Other kinds of elements, and null, are passed over silently.
    if (auto* instance = asKindOf<FamilyInstance>(element)) {
        instance->setOwnerElemId(ownerId);
        instance->setInvisible(isHidden);
    }
}
