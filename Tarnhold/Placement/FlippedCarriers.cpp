// What hangs on a component goes along when that is flipped, and would hang upside down on its sides. It comes to hang
// as in a mirror.
#include "Instances/FamilyInstance.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/CarriedElements.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/RegisterCommitCheck.h"

namespace {

// Commands that mirror turn over themselves what stands on others.
void turnOverWhatIsCarried(ADocument* doc) {
    const kvo::Map<ElementId, const Element*> former = CommitRounds::getFormerElements(*doc);
    const auto isTurnedOver = [&](ElementId id) {
        const auto changed = former.find(id);
        const auto* before = changed == former.end() ? nullptr : asKindOf<FamilyInstance>(changed->second);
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

const RegisterCommitCheck kTurnOver(turnOverWhatIsCarried);

}  // namespace
