/*
 * Decides from a family's own flags whether its contents may live in a separate document, and from
 * its family document whether they do. A counter for the current thread switches separation off
 * while TempDisableFamilySeparation objects exist. The predicates here don't consult that switch,
 * so a caller that must respect it asks familySeparationON() as well.
 */
#include "TovelDB/Families/SeparatedFamilies.h"

#include "Ostrel/ARuntimeClass.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"

namespace {

// A count instead of a flag lets scopes nest: two open scopes make 2, and the end of the inner one
// leaves 1, so separation stays off until the outer one ends.
thread_local int s_numDisabled = 0;

}  // namespace

bool familySeparationON() { return s_numDisabled == 0; }

// The count belongs to the thread, so an object has to be destroyed on the thread that created it,
// or both counts end up wrong.
TempDisableFamilySeparation::TempDisableFamilySeparation() { ++s_numDisabled; }
TempDisableFamilySeparation::~TempDisableFamilySeparation() { --s_numDisabled; }

// The two unnamed parameters are ignored and nothing is written through the pointer. Null gives
// false.
bool canFamilyBeSeparated(const FamilyBase* family, bool, bool*) {
    return family && !family->isInPlace() && !family->isAdHoc();
}

bool isFamilySeparated(const FamilyBase* family) { return family && family->getFamilyDocument(); }

bool hasSeparableNonSparatedFamilies(const ADocument* doc) {
    for (ElementId id : doc->getElementTable().getIds(FamilyBase::s_GetARunTimeClass())) {
        const auto* family = doc->getElementAs<FamilyBase>(id);
        // Families for which isOwnerFamilyBase holds don't count. The first hit ends the search.
        if (!isOwnerFamilyBase(family) && canFamilyBeSeparated(family) && !isFamilySeparated(family))
            return true;
    }
    return false;
}

void recaptureStrayFamilyMembers(ADocument* doc, FamilyBase* family) {
    for (ElementId id : doc->getAllElementIds()) {
        const Element* element = doc->getElement(id);
        // The cheap comparison of ids comes first. The last test leaves members that the family
        // already lists alone.
        if (element->getFamilyId() == family->getId() && belongsInContents(element, family) &&
            !family->containsElementId(id))
            addNewElementToFamily(doc, family, id);
    }
}

bool isSharedFamRelated(const ADocument* doc, const Element* element) {
    const auto isNestedAndShared = [doc](const FamilyBase* family) {
        return family && family->isShared() && family->getId() != doc->getOwnerFamilyId();
    };
    const auto* family = asKindOf<FamilyBase>(element);
    // A type isn't a family itself, so it is judged by the family that it belongs to. The second
    // call below covers members, through their family id. The element must not be null.
    if (const auto* type = asKindOf<ElementType>(element))
        family = type->getSymbolFamilyBase();
    return isNestedAndShared(family) || isNestedAndShared(doc->getElementAs<FamilyBase>(element->getFamilyId()));
}

AString getFamDbgStr(const ADocument* doc, ElementId familyId, bool withName) {
    // Gives "812 [Door]" for a family that is found, and just "812" without a document, without a
    // family or when no name is wanted.
    AString text = AString::format("%d", familyId.getInt());
    const auto* family = doc ? doc->getElementAs<FamilyBase>(familyId) : nullptr;
    AString name;
    return family && withName ? text + AString(" [") + family->getName(&name) + AString("]") : text;
}

AString dbgFamilyInfoStrForVQTS(const FamilyBase* family) {
    return family ? "Family " + getFamDbgStr(family->getDocument(), family->getId(), true) : AString("no family");
}
