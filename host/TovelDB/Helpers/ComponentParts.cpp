/*
 * Recognizes parts by their valid super component id and refuses changes made to them alone. The
 * two checks for single elements share isRefused() and differ in the warning they post; a caller
 * that gets true should leave the element as it is. The function for sets posts one message for
 * all ids and leaves the choice of parts to its caller.
 */
#include "TovelDB/Helpers/ComponentParts.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/FailureMessage.h"

namespace {

constexpr FailureDefinitionId kGoesWithWhole{"3C8E41D7-52FA-4B0E-9A66-0E7D91B4C2A8"};
constexpr FailureDefinitionId kSetBySuperComponent{"9D0B7A46-6E1F-4C35-8B72-A1F3D85C60E4"};
const RegisterFailureDefinition kDefinitions[] = {
    defineFailure(kGoesWithWhole, FailureSeverity::Warning, kPartsGoWithWhole),
    defineFailure(kSetBySuperComponent, FailureSeverity::Warning, {"String_TovelDB_GivenByWhole", 60644}),
};

bool isRefused(const Element& element, const FailureDefinitionId& reason) {
    ADocument* doc = element.getDocument();
    // An object that isn't the document's own element with this id, such as a detached copy, is
    // not refused either.
    if (!isPart(element) || !doc || doc->getElement(element.getId()) != &element || doc->isLoading() ||
        doc->getRegenStepRepository()->isRegenerating())
        return false;
    doc->postFailure(Owner<FailureMessage>(new FailureMessage(reason, {element.getId()})));
    return true;
}

}  // namespace

bool isPart(const Element& element) { return element.getSuperComponentId().isValid(); }

bool isAnySuperComponent(const Element& part, const kvo::Closure1<const Element&, bool>& isMeant) {
    kvo::Set<ElementId> seen;  // in a damaged file, components may contain each other
    const ADocument* doc = part.getDocument();
    // The part itself isn't tested first. If A and B contain each other, a search from A tests B,
    // then A, and ends when B comes up again.
    for (const Element* whole = doc->getElement(part.getSuperComponentId());
         whole && seen.insert(whole->getId()).second; whole = doc->getElement(whole->getSuperComponentId()))
        if (isMeant(*whole))
            return true;
    return false;
}

void refusePartsAlone(ADocument* doc, const kvo::Set<ElementId>& parts) {
    // An empty set posts nothing, so callers needn't check.
    if (!parts.empty())
        doc->postFailure(Owner<FailureMessage>(new FailureMessage(kGoesWithWhole, parts)));
}

bool refuseIfPart(const Element& element) { return isRefused(element, kGoesWithWhole); }
bool refuseIfInherited(const Element& part) { return isRefused(part, kSetBySuperComponent); }
