// Keeps families from being placed on any face if their shape depends on a sample host or on two levels, as they would
// have no shape there.
#include "Family/Family.h"
#include "Ostrel/IsOneOf.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/RegisterCommitCheck.h"

namespace {

constexpr FailureDefinitionId kHasHost{"9C2E64B1-07D5-4F3A-B8E6-41A97D5C30F2"};
const RegisterFailureDefinition kDefinition =
    defineFailure(kHasHost, FailureSeverity::Error, {"String_Family_HasHost", 60655});

void checkFamily(ADocument* doc) {
    const auto* family = asKindOf<const Family>(doc->getOwnerFamilyBase());
    if (!family || !family->isWorkPlaneBased() || isOneOf(family->getHostType(0), {FamHost::None, FamHost::WorkPlane}))
        return;
    const auto* former = findFormer<Family>(CommitRounds::getFormerElements(*doc), *doc, family->getId());
    if (former && !former->isWorkPlaneBased())
        doc->postError(Owner<FailureMessage>(new FailureMessage(kHasHost)));
}
const RegisterCommitCheck kCheckFamily(checkFamily);

}  // namespace
