// Moves adaptive components with their level, or to another level. Points with other hosts follow those instead.
#include "Adaptive/FlexGeomFamRef.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/PointElement.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"

namespace {

// The rise is measured from the level the instance had before to the one it has now, so it covers
// a moved level as well as a change of level. From a level at 10 to one at 14, free points go up
// by 4. Without a former state the rise is 0 and nothing moves.
void followLevel(const FamilyInstance& instance, const FormerElements& former) {
    const ADocument* doc = instance.getDocument();
    const auto* before = findFormer<FamilyInstance>(former, *doc, instance.getId());
    const auto* level = doc->getElementAs<Level>(instance.getAssocLevelId());
    const auto* levelBefore = before ? findFormer<Level>(former, *doc, before->getAssocLevelId()) : nullptr;
    const double rise = level && levelBefore ? level->getElevation() - levelBefore->getElevation() : 0.0;
    if (almostEqual(rise, 0.0))
        return;
    for (PointElement* point : getPointsThatPlace(&instance)) {
        const auto* was = findFormer<PointElement>(former, *doc, point->getId());
        // An equal height shows that the point hasn't been moved vertically already, by an edit or
        // by an earlier pass. Otherwise the rise would be added on top of that move.
        if (was && !point->getPointElementReference() && almostEqual(was->getPosition().z, point->getPosition().z))
            point->setPosition(point->getPosition() + XYZ(0, 0, rise));
    }
}

void followLevels(ADocument* doc) {
    const FormerElements former = CommitRounds::getFormerElements(*doc);
    // A set, since an instance can be listed for its own change and again as a user of its level.
    kvo::Set<ElementId> ids;
    for (const auto& [id, before] : former) {
        ids.insert(id);
        if (before && doc->getElementAs<Level>(id))
            for (const ElementId user : ElemDepFunctions::getUsers(doc, id, FamilyInstance::s_GetARunTimeClass()))
                ids.insert(user);
    }
    for (const ElementId id : ids)
        if (const auto* instance = doc->getElementAs<FamilyInstance>(id))
            followLevel(*instance, former);
}
const RegisterSettledCheck kFollowLevels(followLevels, RegisterSettledCheck::Changes::AlsoMembers);

}  // namespace
