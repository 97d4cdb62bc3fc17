/*
 * Judges by a family's flags whether it can have a separate document and whether an element
 * relates to a shared family, and keeps the switch that turns separation off for a scope.
 * canFamilyBeSeparated ignores that switch.
 */
#include "TovelDB/FamilySeparation.h"

#include "TovelDB/ADocument.h"
#include "TovelDB/ElementType.h"
#include "TovelDB/FamilyBase.h"

namespace {

// Counts open scopes, so nested ones work. The count isn't per thread: a scope opened anywhere
// turns separation off for the whole program.
int s_numDisabled = 0;

}  // namespace

bool familySeparationON() { return s_numDisabled == 0; }

TempDisableFamilySeparation::TempDisableFamilySeparation() { ++s_numDisabled; }
TempDisableFamilySeparation::~TempDisableFamilySeparation() { --s_numDisabled; }

bool canFamilyBeSeparated(const FamilyBase* family, bool, bool*) {
    return family && !family->isInPlace() && !family->isAdHoc();
}

bool isSharedFamRelated(const ADocument* doc, const Element* element) {
    const auto* family = asKindOf<FamilyBase>(element);
    if (const auto* type = asKindOf<ElementType>(element))
        family = type->getSymbolFamilyBase();
    // The document's own family is excluded even if it is shared.
    return family && family->isShared() && family->getId() != doc->getOwnerFamilyId();
}

AString getFamDbgStr(const ADocument* doc, ElementId familyId, bool withName) {
    AString text = AString::format("%d", familyId.getInt());
    const auto* family = doc ? doc->getElementAs<FamilyBase>(familyId) : nullptr;
    AString name;
    return family && withName ? text + AString(" [") + family->getName(&name) + AString("]") : text;
}
