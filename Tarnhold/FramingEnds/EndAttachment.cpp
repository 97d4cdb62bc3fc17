// What the ends of structural members are attached to.
#define A_SOURCE "Elem\\StructCurveDriverBase"
#include "CurveDrivers/StructCurveDriverBase.h"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/Joins.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "Wallix/VWall.h"

bool StructCurveDriverBase::isStructJoinedAtEnd(const FamilyInstance*, int end, bool structRefsOnly) const {
    return !structRefsOnly && isJoinedAtEnd(end);
}

Err StructCurveDriverBase::getReferencedElements(int end, Arr<ElementId>& ids) const {
    Arr<EndInfo> joined;
    getElemsAtControlJoin(end, &joined);
    for (const EndInfo& other : joined)
        ids.append(other.getElementId());
    return Err_Success;
}

namespace {

template <class Test>
bool findReferenced(const StructCurveDriverBase& driver, const FamilyInstance* inst, int end, ElementId* found, Test test) {
    Arr<ElementId> ids;
    driver.getReferencedElements(end, ids);
    const ADocument* doc = inst->Element::getADocument();
    for (const ElementId id : ids) {
        const Element* element = doc && id != inst->getId() ? doc->getElement(id) : nullptr;
        if (!element || !test(*element))
            continue;
        if (found)
            *found = id;
        return true;
    }
    return false;
}

}  // namespace

bool StructCurveDriverBase::isAttachedTo(const FamilyInstance* inst, int end, StructuralType::Enum type,
                                         ElementId* found) const {
    return findReferenced(*this, inst, end, found, [&](const Element& element) {
        const auto* other = asKindOf<const FamilyInstance>(&element);
        return other && other->getStructType() == type;
    });
}

bool StructCurveDriverBase::isAttachedToColumn(const FamilyInstance* inst, int end, ElementId* found) const {
    return isAttachedTo(inst, end, StructuralType::Column, found);
}
bool StructCurveDriverBase::isAttachedToBeam(const FamilyInstance* inst, int end, ElementId* found) const {
    return isAttachedTo(inst, end, StructuralType::Beam, found);
}
bool StructCurveDriverBase::isAttachedToBrace(const FamilyInstance* inst, int end, ElementId* found) const {
    return isAttachedTo(inst, end, StructuralType::Brace, found);
}
bool StructCurveDriverBase::isAttachedToWall(const FamilyInstance* inst, int end, ElementId* found) const {
    return findReferenced(*this, inst, end, found,
                          [](const Element& element) { return asKindOf<const VWall>(&element) != nullptr; });
}

Err StructCurveDriverBase::detachFromJoinedElems(FamilyInstance* inst, int end, bool thisEndOnly, bool regenerate) {
    if (!inst || end < -1 || end > 1)
        return Err_InvalidInput;
    ADocument* doc = inst->Element::getADocument();
    if (end >= 0) {
        clearAttachmentData(inst, end);
        if (isStructJoinedAtEnd(inst, end, false)) {
            if (FamInstCurveDriver* framing = inst->getFamInstCurveDriverForWrite())
                for (const int slot : {end, end + 2})
                    if (framing->getStructRef(slot).isValid())
                        framing->setStructRef(inst, ElementId(), slot);
            inst->preTouch();
            if (detachEntEnd(doc, inst, end, true) == Err_Failure)
                return Err_Failure;
        }
    }
    if (!thisEndOnly) {
        inst->preTouch();
        if (detachAll(doc, inst, false, nullptr) == Err_Failure)
            return Err_Failure;
    }
    if (regenerate)
        doc->regenerate(RegenerateOptions("StructCurveDriverBase::detachFromJoinedElems"));
    return Err_Success;
}
