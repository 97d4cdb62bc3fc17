// Answers yes-or-no questions about elements that are to be arrayed, copied or pasted, without
// changing the document. Most answers follow from the element's class, while some also depend on
// the family that contains it. The test for arrays and the one for uncopyable types look up that
// family directly; the last function climbs through nested families instead.
#define A_SOURCE "Elem\\FamilyUtil"
#include "Instances/ElementKinds.h"

#include "Annora/FilledRegion.h"
#include "Annora/TextNote.h"
#include "Family/Family.h"
#include "Gathra/DLLAccess_Gathra.h"
#include "Graphics/ControlIconElem.h"
#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Instances/ImageSymbol.h"
#include "Kernova/Instances/ImportSymbol.h"
#include "Kernova/KernovaKinds.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Replico/DLLAccess_Replico.h"
#include "Stepwell/DLLAccess_Stepwell.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Project/PreviewTempElementsTracking.h"
#include "Types/FamilySymbol.h"

namespace DebugModes {
DebugMode RadialArrayParam("RadialArrayParam", 5, "Arrays in families can be repeated by arrays.");
}

namespace {

// Null if the element has no document or isn't in a family. Such an element can't be arrayed.
const FamilyBase* getOwner(const Element& element) {
    const ADocument* doc = element.getDocument();
    return doc ? doc->getElementAs<FamilyBase>(element.getFamilyId()) : nullptr;
}

bool isArrayableType(const ElementType& type) {
    if (const auto* symbol = asKindOf<FamilySymbol>(&type)) {
        // A symbol qualifies through its own family, not through the family that contains it.
        const Family* family = symbol->getSymbolFamily();
        return family && !family->isAdHoc();
    }
    return asKindOf<FilledRegionAttributes>(&type) || asKindOf<ImageSymbol>(&type) || asKindOf<ImportSymbol>(&type) ||
           asKindOf<Text3dAttrSymbol>(&type);
}

}  // namespace

bool isArrayableElement(const Element* element) {
    const FamilyBase* owner = element ? getOwner(*element) : nullptr;
    if (!owner)
        return false;
    if (const auto* type = asKindOf<ElementType>(element))
        return isArrayableType(*type);
    const DLLAccess_Replico& arrays = DLLAccess_Replico::getInstance();
    // Arrays are decided before the general test below, by the debug mode alone.
    if (arrays.isArray(element))
        return DebugModes::RadialArrayParam;
    const FamilyHelper* helper = element->getFamilyHelper();
    // Datum planes, dimensions and control icons are ruled out first. Anything else must have a
    // helper that says it was made by the user, and text notes are refused in model families only.
    return !asKindOf<DatumPlane>(element) && !asKindOf<Dimension>(element) && !asKindOf<ControlIconElem>(element) &&
           helper && helper->isUserCreated() && !(asKindOf<TextNote>(element) && owner->isModel());
}

bool isTypeOrSketchElement(const Element* element) {
    return asKindOf<ElementType>(element) || asKindOf<SketchBase>(element) || asKindOf<ProfileRefPlane>(element) ||
           asKindOf<SketchPlane>(element);
}

bool isUncopyableElementType(const Element* element) {
    const auto* type = asKindOf<ElementType>(element);
    const DLLAccess_Stepwell& stairs = DLLAccess_Stepwell::getInstance();
    // Types are uncopyable by default, and the exceptions are picked out one by one: types owned
    // by the stairs module, symbols that belong to an instance, and group types in an in-place
    // family.
    if (!type || stairs.ownsType(type))
        return false;
    const auto* symbol = asKindOf<FamilySymbol>(type);
    if (symbol && symbol->getOwnerInstanceId().isValid())
        return false;
    const DLLAccess_Gathra& groups = DLLAccess_Gathra::getInstance();
    // The owner is looked up for group types only. It stays null for other types, which therefore
    // count as uncopyable.
    const FamilyBase* owner = groups.isGroupType(type) ? getOwner(*type) : nullptr;
    return !(owner && owner->isInPlace());
}

bool isTrackingPreviewElements(const ADocument* doc) {
    return doc ? PreviewTempElementsTracking::isOn(*doc) : A_WARNED(false, "bad argument");
}

bool elementBelongsToOldFamily(const ADocument* from, const ADocument* to, const Element* element,
                               const kvo::Closure1<ElementId, bool>& isFamilyCopied, ElementId oldFamilyId,
                               ElementId newFamilyId) {
    if (from->getOwnerFamilyId() == oldFamilyId && from->isContentDocument())
        return true;  // the whole document is the family
    // Accepts a null document, so `to` may be null, whereas `from` is used without a check.
    const auto isInPlace = [](const ADocument* doc, ElementId id) {
        const auto* family = doc ? doc->getElementAs<FamilyBase>(id) : nullptr;
        return family && family->isInPlace();
    };
    ElementId topmost = element->getFamilyId();
    kvo::Set<ElementId> seen;  // in damaged documents, families may contain each other
    // Climbs until a family has no containing family. If the element is in A, A in B and B in F,
    // `topmost` goes from A to B to F and stops there. Meeting an id twice means a cycle and ends
    // the climb.
    for (const Element* owner = from->getElement(topmost); owner && owner->getFamilyId().isValid();
         owner = from->getElement(topmost)) {
        if (!seen.insert(topmost).second)
            break;
        topmost = owner->getFamilyId();
    }
    // The closure is asked about the family that directly contains the element, not about the
    // topmost one.
    return topmost == oldFamilyId && isFamilyCopied(element->getFamilyId()) &&
           (isInPlace(from, oldFamilyId) || isInPlace(to, newFamilyId));
}
