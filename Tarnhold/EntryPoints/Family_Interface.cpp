// Queries on families for the host, through the module's interface object. Where noted, a negative family id refers to
// the document's owner family.
#define A_SOURCE "Elem\\Family"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Trf.h"
#include "Ostrel/Validation.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElemRecAccess.h"
#include "Types/FamilySymbol.h"

namespace {

// Null stands for both a missing element and one that isn't a family, so callers can't tell the
// two apart. The document is dereferenced without a test and must not be null.
Family* findFamily(const ADocument* doc, ElementId familyId) { return asKindOf<Family>(doc->getElement(familyId)); }

// An id of -1, for example, is replaced by the document's owner family id, while 0 and above are
// looked up as given. The result can still be null, so callers have to test it.
Family* findFamilyOrOwner(const ADocument* doc, ElementId familyId) {
    return findFamily(doc, familyId.getInt() < 0 ? doc->getOwnerFamilyId() : familyId);
}

}  // namespace

bool DLLAccess_TarnholdImpl::isFamily(const Element* element) { return asKindOf<Family>(element) != nullptr; }

// Casts to ElementType rather than FamilySymbol, so the question goes to whatever kind of type the
// record holds. Records of other elements give a default ElementId. The document argument is
// unused.
ElementId DLLAccess_TarnholdImpl::getFamilyIdOfType(const ADocument*, const ElemRecAccess& record) {
    const ElementType* type = asKindOf<ElementType>(record.getElement());
    return type ? type->getSymbolFamilyId() : ElementId();
}

ElementId DLLAccess_TarnholdImpl::getFamilySurrogateId(const ADocument*, const ElemRecAccess& record) {
    const Family* family = asKindOf<Family>(record.getElement());
    return family ? family->getSurrogateId() : ElementId();
}

// Null means that the element isn't a family. The const element is no promise that nothing
// happens: the call asks the family to create a symbol.
FamilySymbol* DLLAccess_TarnholdImpl::createSymbol(const Element* element) {
    const Family* family = asKindOf<Family>(element);
    return family ? family->createSymbol() : nullptr;
}

bool DLLAccess_TarnholdImpl::inFamilyRegen(const Element* element) {
    const Family* family = asKindOf<Family>(element);
    return family && family->inFamilyRegen();
}

// ---- In-place families -----------------------------------------------------------------------------------------

namespace {

// The reason why the content can't be moved with the instance; null if there is none.
const char* getTransformObstacle(const FamilyInstance& instance) {
    // The tests run in this order and only the first obstacle is reported. The results are string
    // literals, so the pointer stays valid after the return.
    if (!TrfValidation::isRigidBodyTransformation_(instance.getTrf()))
        return "Can't handle non conformal, mirror or scaled Trf";
    // Flips are asked of the instance as well, since they are reported separately from its
    // transform.
    if (instance.flippedX() || instance.flippedY())
        return "Can't handle mirrored instances";
    XYZ zAxis;
    instance.getZAxis(&zAxis);
    // The axis must point up, within the tolerance of the comparison: (0, 0, 1) passes, while (0,
    // 1, 0) and the downward (0, 0, -1) are refused.
    return vecAlmostEqual(zAxis, XYZ(0, 0, 1)) ? nullptr : "Can't handle slanted Z Axis";
}

}  // namespace

// Moves the instance back to the origin, and its family's content to the instance's previous position.
void DLLAccess_TarnholdImpl::transformFamilyContents(const ControlledDocAccess& doc, ElementId instanceId) {
    FamilyInstance* instance = asKindOf<FamilyInstance>(doc->getElement(instanceId));
    const FamilySymbol* type = instance ? instance->getMasterFamilySymbol() : nullptr;
    Family* family = type ? findFamily(doc, type->getSymbolFamilyId()) : nullptr;
    // The order of this chain matters: isInPlace is called only once the instance, type and family
    // are all known to exist, and the message names the first link that is missing.
    const char* trouble = !instance              ? "Where is the FamilyInstance?"
                          : !type                ? "Where is the FamilySymbol?"
                          : !family              ? "Where is the Family?"
                          : !family->isInPlace() ? "Not an in place family?"
                                                 : nullptr;
    // An instance that is already at the origin, within the tolerance, has nothing to move, so it
    // leaves without a warning. The test of trouble comes first because the instance may be null.
    if (!trouble && instance->getTrf().isIdentity(kVecTolerance))
        return;
    if (!trouble)
        trouble = getTransformObstacle(*instance);
    // Every refusal ends here, before anything has been changed, so the instance and the family
    // can't be left half moved.
    if (trouble) {
        A_WARN(trouble);
        return;
    }
    // Takes a copy before the setters below alter the instance's position; transformContents needs
    // the old placement. If the instance sat at (10, 0, 0), content at (1, 0, 0) in the family
    // belongs at (11, 0, 0) once the instance is back at the origin.
    const Trf trf = instance->getTrf();
    instance->setInstanceOrigin(XYZ(0, 0, 0), true);
    instance->setRefDir(XYZ(1, 0, 0), false);
    family->transformContents(trf);
    // Replaces the whole transform at the end, so that the old placement isn't applied a second
    // time to content that has already been moved.
    instance->setTrf(Trf());
}

// ---- Dummy references ------------------------------------------------------------------------------------------

void DLLAccess_TarnholdImpl::getFamilyHostCategory(const ADocument* doc, ElementId familyId, ElementId* categoryId) {
    *categoryId = ElementId();
    // The output has already been reset, so each early return from here on leaves a default id
    // rather than the caller's old value.
    if (!A_ASSERT(doc))
        return;
    const Family* family = findFamily(doc, familyId);
    if (!family) {
        A_WARN("getFamilyHostCategory: family not found");
        return;
    }
    // An answer is given only when the reference is unambiguous. None at all, or two or more, is
    // an ordinary case and causes no warning.
    if (family->getNumDummyRefs() != 1)
        return;
    const FamilyRef* ref = family->getDummyRef(0);
    if (!ref) {
        A_WARN("getFamilyHostCategory: missing family ref");
        return;
    }
    // A reference that holds no valid id is passed over silently, unlike a valid id whose element
    // can't be found, which is warned about below.
    if (!ref->getRefId().isValid())
        return;
    if (const Element* host = doc->getElement(ref->getRefId()))
        *categoryId = host->getCategoryId();
    else
        A_WARN("getFamilyHostCategory: missing family ref element");
}

// In these four functions, a negative family id refers to the owner family.
bool DLLAccess_TarnholdImpl::isDummyRefId(const ControlledConstDocAccess& doc, ElementId id, ElementId familyId) {
    const Family* family = findFamilyOrOwner(doc, familyId);
    return family && family->isDummyRefId(id);
}

void DLLAccess_TarnholdImpl::addDummyRefId(const ControlledDocAccess& doc, ElementId id, ElementId familyId) {
    // Without a family the request is dropped silently, and the caller gets no sign of it. The
    // same holds for removeDummyRefId.
    if (Family* family = findFamilyOrOwner(doc, familyId))
        family->addDummyRefId(id, ElementId());
}

void DLLAccess_TarnholdImpl::removeDummyRefId(const ControlledDocAccess& doc, ElementId id, ElementId familyId) {
    if (Family* family = findFamilyOrOwner(doc, familyId))
        family->QuilletProto_removeDummyRefId(id);
}

void DLLAccess_TarnholdImpl::getDummyRefIds(const ControlledConstDocAccess& doc, ElementId familyId,
                                            kvo::Set<ElementId>* ids) {
    const Family* family = findFamilyOrOwner(doc, familyId);
    // The caller's set is left as it was in this case. Otherwise its contents are replaced, not
    // added to.
    if (!family || !ids)
        return;
    // The family fills an array, and the conversion to a set drops repeats: ids 5, 7, 5 come back
    // as 5 and 7. Callers that need positions should use getDummyRefId.
    Arr<ElementId> refIds;
    family->getDummyRefIds(&refIds);
    *ids = kvo::Set<ElementId>(refIds.begin(), refIds.end());
}

ElementId DLLAccess_TarnholdImpl::getDummyRefId(const ControlledConstDocAccess& doc, ElementId familyId, int index) {
    // Uses the plain lookup, so a negative family id isn't redirected to the owner family here.
    // With two references, indexes 0 and 1 are looked up, while -1 and 2 give a default id, as
    // does a missing family.
    const Family* family = findFamily(doc, familyId);
    return family && index >= 0 && index < family->getNumDummyRefs() ? family->getDummyRefId(index) : ElementId();
}
