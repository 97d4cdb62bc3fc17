// Refuses to create an adaptive component if all of its points coincide.
#include "Adaptive/FlexGeomFamRef.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/PointElement.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/RegisterCommitCheck.h"

#include <algorithm>

namespace {

constexpr FailureDefinitionId kOnOneSpot{"0E9B61D2-77C4-4B0A-9A0E-3D5C41F8B6A7"};
const RegisterFailureDefinition kDefinition =
    defineFailure(kOnOneSpot, FailureSeverity::Error, {"String_Family_PointsOnOneSpot", 60612});

// The size test is needed because all_of is true for an empty list, and a single point coincides
// with itself. Each point is compared with points[0] only, within the tolerance of vecAlmostEqual.
bool areCoincident(const Arr<PointElement*>& points) {
    return points.size() > 1 && std::all_of(points.begin(), points.end(), [&](const PointElement* point) {
               return vecAlmostEqual(point->getPosition(), points[0]->getPosition());
           });
}

void checkPoints(ADocument* doc) {
    // Several points of one component can appear in the list. The set reduces them to one owner,
    // so a component with four listed points gets one error and not four.
    kvo::Set<ElementId> owners;
    for (const auto& [id, before] : CommitRounds::getFormerElements(*doc)) {
        const auto* point = doc->getElementAs<PointElement>(id);
        if (ElementId owner; point && point->isFlexGeomRefMember(&owner))
            owners.insert(owner);
    }
    // An owner that doesn't resolve to a FamilyInstance is passed over.
    for (const ElementId id : owners)
        if (const auto* instance = doc->getElementAs<FamilyInstance>(id);
            instance && areCoincident(getPointsThatPlace(instance)))
            doc->postError(Owner<FailureMessage>(new FailureMessage(kOnOneSpot, {id})));
}
const RegisterCommitCheck kCheck(checkPoints);

}  // namespace
