// When a component is flipped, components attached to it move with it and would end up upside down on its sides. They
// are flipped as well, like mirror images.
#include "Instances/FamilyInstance.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/CarriedElements.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"

namespace {

// Skips components that were already flipped in the same transaction, for instance by a mirror command.
void flipAttachedComponents(ADocument* doc) {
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
    for (Element* element : findAttachedElements(doc, carriers))
        if (auto* instance = asKindOf<FamilyInstance>(element))
            instance->flipY();
}

const RegisterSettledCheck kTurnOver(flipAttachedComponents, RegisterSettledCheck::Changes::AlsoMembers);

}  // namespace
