// Cupboards and sockets on walls are mounted at the height drawn in their family, plus their own elevation. When the
// drawn height changes, because of another type or a new value, they move up or down with it. Doors and windows aren't
// affected.
#include "Instances/FamilyInstance.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

#include <cmath>

namespace {

bool isWallMounted(const FamilyInstance& instance, const FamilySymbol& type) {
    const bool isOpening = type.getCategoryId() == OST_Windows || type.getCategoryId() == OST_Doors ||
                           type.getNumCuts() + type.getNumComplexCuts() > 0;
    return asKindOf<VWall>(instance.getHost()) && !instance.getSuperInstanceId().isValid() && !type.isStandAlone() &&
           !isOpening;
}

void followDrawnHeights(ADocument* doc) {
    const FormerElements former = CommitRounds::getFormerElements(*doc);
    kvo::Set<ElementId> changed;
    for (const auto& [id, before] : former)
        if (doc->getElementAs<FamilyInstance>(id))
            changed.insert(id);
        else if (before && doc->getElementAs<FamilySymbol>(id))
            changed.merge(ElemDepFunctions::getUsers(doc, id));
    for (const ElementId id : changed) {
        auto* instance = doc->getElementAs<FamilyInstance>(id);
        const auto* before = findFormer<FamilyInstance>(former, *doc, id);
        const FamilySymbol* type = instance && before ? instance->getComputedSymbol() : nullptr;
        const auto* typeBefore = type ? findFormer<FamilySymbol>(former, *doc, before->getComputedSymbolId()) : nullptr;
        if (!typeBefore || !isWallMounted(*instance, *type) || before->getElevation() != instance->getElevation())
            continue;
        const double rise = type->getDefaultElevation() - typeBefore->getDefaultElevation();
        if (std::fabs(rise) <= kVecTolerance)
            continue;
        instance->setElevation(instance->getElevation() + rise);
        instance->markAtomTouched(AtomType::InstanceTransform);
    }
}
const RegisterSettledCheck kFollow(followDrawnHeights, RegisterSettledCheck::Changes::AlsoMembers);

}  // namespace
