// Furniture that was given its floor goes up and down with it. What stands on the level, and doors and lockers in and
// at walls, stay: whoever raises the floor is told what sinks in now.
#define A_SOURCE "Placement\\LeftByFloor"
#include "Hosting/HostRay.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Ostrel/Outline.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"

#include <cmath>

namespace {

constexpr double kNear = 0.01;  // what was drawn to stand on the floor
constexpr FailureDefinitionId kLeftByFloor{"5E0B7A94-D21C-4F68-B3A7-916C08D4E2F5"};
const RegisterFailureDefinition kDefinition = FailureDefinition::createFailureDefinition(
    kLeftByFloor, FailureSeverity::Warning, {"String_Family_LeftByFloor", 60646}, A_SOURCE, __LINE__);

struct RaisedFloor {
    const Floor* floor;
    Outline box;
    double rise;
};

std::vector<RaisedFloor> findRaisedFloors(const ADocument& doc, const FormerElements& former) {
    std::vector<RaisedFloor> floors;
    for (const auto& [id, before] : former) {
        const auto* floor = doc.getElementAs<Floor>(id);
        Outline was, now;
        if (!floor || !before || floor->isInAFamily() || !before->getBBox(&was) || !floor->getBBox(&now))
            continue;
        if (const double rise = now.getMax().z - was.getMax().z; std::fabs(rise) > kNear)
            floors.push_back({floor, now, rise});
    }
    return floors;
}

// In plan; a door reaches through its wall, and floors may end at the face of that.
bool standsOver(const Floor& floor, const FamilyInstance& instance, const Outline& box) {
    const auto* wall = asKindOf<VWall>(instance.getHost());
    const double margin = wall ? wall->getWidth() : -kNear;
    const XYZ low = box.getMin() - XYZ(margin, margin, 0), high = box.getMax() + XYZ(margin, margin, 0);
    for (const XYZ& place : {0.5 * (low + high), low, XYZ(high.x, low.y, low.z), XYZ(low.x, high.y, low.z), high}) {
        XYZ top, normal;
        if (intersectHostWithRay(&floor, GLine::unbounded(place, {0, 0, 1}), &top, &normal, nullptr, nullptr, true))
            return true;
    }
    return false;
}

void tellWhatFloorsLeave(ADocument* doc) {
    const FormerElements former = CommitRounds::getFormerElements(*doc);
    const std::vector<RaisedFloor> floors = findRaisedFloors(*doc, former);
    if (floors.empty())
        return;
    kvo::Set<ElementId> left;
    for (const ElementId id : doc->getElementTable().getIds(FamilyInstance::s_GetARunTimeClass())) {
        const auto* instance = doc->getElementAs<FamilyInstance>(id);
        const bool hasMoved = former.count(id) && [&] {
            const auto* before = asKindOf<const FamilyInstance>(former.find(id)->second);
            return !before || std::fabs(before->getTrf().getOrigin().z - instance->getTrf().getOrigin().z) > kNear;
        }();
        Outline box;
        if (hasMoved || instance->isInAFamily() || instance->isElementViewSpecific() || instance->getCurveDriver() ||
            instance->getSuperInstanceId().isValid() || isColumn(instance) || !instance->getBBox(&box))
            continue;
        for (const auto& [floor, place, rise] : floors)
            if (std::fabs(box.getMin().z + rise - place.getMax().z) < kNear && standsOver(*floor, *instance, box))
                left.insert(id);
    }
    if (!left.empty())
        doc->postFailure(Owner<FailureMessage>(new FailureMessage(kLeftByFloor, left)));
}
const RegisterSettledCheck kTell(tellWhatFloorsLeave, RegisterSettledCheck::Changes::Nothing,
                                 RegisterSettledCheck::Turn::Last);

}  // namespace
