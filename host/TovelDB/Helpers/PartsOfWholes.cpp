// Tells parts by their super component, climbs through the components around a part, and posts one
// warning for a whole set of parts.
#define A_SOURCE "TovelDB\\PartsOfWholes"
#include "TovelDB/Helpers/PartsOfWholes.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Transactions/FailureMessage.h"

namespace {

constexpr FailureDefinitionId kGoesWithWhole{"3C8E41D7-52FA-4B0E-9A66-0E7D91B4C2A8"};
const RegisterFailureDefinition kDefinition = FailureDefinition::createFailureDefinition(
    kGoesWithWhole, FailureSeverity::Warning, kPartsGoWithWhole, A_SOURCE, __LINE__);

}  // namespace

bool isPart(const Element& element) { return element.getSuperComponentId().isValid(); }

// The climb starts at the super component, not at the part. It ends when no element is found or an
// id comes up again: if A is in B and B is in A, asking about A tests B, then A, and then gives
// false.
bool isAnyWhole(const Element& part, const kvo::Closure1<const Element&, bool>& isMeant) {
    kvo::Set<ElementId> seen;  // a damaged file may hold components that contain each other
    const ADocument* doc = part.getDocument();
    for (const Element* whole = doc->getElement(part.getSuperComponentId());
         whole && seen.insert(whole->getId()).second; whole = doc->getElement(whole->getSuperComponentId()))
        if (isMeant(*whole))
            return true;
    return false;
}

// An empty set posts nothing, so callers need not test for it.
void refusePartsAlone(ADocument* doc, const kvo::Set<ElementId>& parts) {
    if (!parts.empty())
        doc->postFailure(Owner<FailureMessage>(new FailureMessage(kGoesWithWhole, parts)));
}
