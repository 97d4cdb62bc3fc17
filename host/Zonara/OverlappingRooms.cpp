// If rooms overlap, both areas include the shared part. Posts a warning when a room is drawn or moved like that.
#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Formex/Solids.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Zonara/RoomElem.h"
#include "Zonara/RoomIndex.h"
#include "Zonara/RoomsWithin.h"

#include <cmath>
#include <utility>

namespace {

constexpr FailureDefinitionId kOverlap{"5D0B7E36-98C1-4A52-B6F7-2E41C8D3A90F"};
const RegisterFailureDefinition kDefinition =
    defineFailure(kOverlap, FailureSeverity::Warning, {"String_Zonara_RoomsOverlap", 60617});

Owner<Geometry> raise(const RoomElem& room) {
    Owner<Geometry> prism(new Geometry);
    OwnerArr<CurveLoop> loops;
    loops.append(room.getOutline().copy());
    return extrudeLoops(prism.get(), loops, {0.0, 0.0, 1.0}, 0.0, 1.0) ? nullptr : std::move(prism);
}

double getSharedArea(const RoomElem& a, const RoomElem& b) {
    const Owner<Geometry> shared = raise(a);
    Owner<Geometry> other = raise(b);
    return !shared || !other ||
                   booleanSolidsAbsorbSecondOperand(shared.get(), std::move(other), BooleanOperation::Intersection)
               ? 0.0
               : shared->computeVolume();
}

// Ignores a room inside the other, whose area is excluded anyway, and rooms of later phases, which replace older ones.
bool overlap(const RoomElem& a, const RoomElem& b) {
    constexpr double kLeast = 1.0;  // tolerates slightly slanted walls, and outlines drawn along faces or centre lines
    return &a != &b && std::abs(a.getBase() - b.getBase()) < kVecTolerance &&
           a.getCreatedPhaseId() == b.getCreatedPhaseId() && elemsCoexist(&a, &b) && !standsWithin(a, b) &&
           !standsWithin(b, a) && getSharedArea(a, b) > kLeast;
}

void checkOverlaps(ADocument* doc) {
    kvo::Set<std::pair<ElementId, ElementId>> told;
    for (const auto& [id, element] : CommitRounds::getFormerElements(*doc)) {
        const auto *room = doc->getElementAs<RoomElem>(id), *before = asKindOf<RoomElem>(element);
        if (!room || (before && room->hasOutlineOf(*before)) || !(room->getOutlineArea() > 0.0))
            continue;
        for (const RoomElem* other : findRoomsNear(doc, room->getFloorBox()))
            if (told.emplace(std::minmax(id, other->getId())).second && overlap(*room, *other))
                doc->postFailure(Owner<FailureMessage>(new FailureMessage(kOverlap, {id, other->getId()})));
    }
}
const RegisterSettledCheck kWarnWhenSettled(checkOverlaps, RegisterSettledCheck::Changes::Nothing,
                                            RegisterSettledCheck::Turn::Last);

}  // namespace
