// What hangs on a component goes along when that is flipped, and would hang upside down on its sides. It comes to hang
// as in a mirror.
#include "Instances/FamilyInstance.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/CarriedElements.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"

namespace {

// What has been turned over in the same change, as commands that mirror do, is left as it is.
void turnOverWhatIsCarried(ADocument* doc) {
    const FormerElements former = CommitRounds::getFormerElements(*doc);
    const auto isTurnedOver = [&](ElementId id) {
        const auto* before = findFormer<FamilyInstance>(former, *doc, id);
        const auto* now = before ? doc->getElementAs<FamilyInstance>(id) : nullptr;
        return now && (before->flippedX() != before->getRawFlippedY()) != (now->flippedX() != now->getRawFlippedY());
    };
    kvo::Set<ElementId> carriers;
    for (const auto& [id, before] : former)
        if (isTurnedOver(id))
            carriers.insert(id);
    if (carriers.empty())
        return;
    for (Element* element : findWhatStandsOn(doc, carriers))
        if (auto* instance = asKindOf<FamilyInstance>(element))
            instance->flipY();
}

const RegisterSettledCheck kTurnOver(turnOverWhatIsCarried, RegisterSettledCheck::Changes::AlsoMembers);

}  // namespace
