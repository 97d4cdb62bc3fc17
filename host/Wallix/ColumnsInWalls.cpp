#include "Wallix/ColumnsInWalls.h"

#include "Formex/Geometry.h"
#include "Formex/Solids.h"
#include "Kernova/Curves/DocumentJoinHandler.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Kernova/Instances/Instance.h"
#include "Ostrel/Outline.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Transactions/CallLater.h"
#include "Wallix/CleanPairGStep.h"
#include "Wallix/VWall.h"

namespace {

enum class Place { Apart, Beside, StandsOut, Within };

Place findPlace(const Element& column, const VWall& wall) {
    Outline box, ofWall;
    if (!column.getBBox(&box) || !wall.getBBox(&ofWall) || !ofWall.intersects(box, kVecTolerance))
        return Place::Apart;
    OwnerArr<ElemGeometry> own, solidsOfWall;
    ElemGeometry::makeElemGeometries(&column, &own, GStepType::Element);
    ElemGeometry::makeElemGeometries(&wall, &solidsOfWall, GStepType::Element);
    double volume = 0.0, within = 0.0;
    for (const ElemGeometry* solid : own) {
        const Owner<Geometry> whole = solid->makeModelGeometry();
        volume += whole->computeVolume();
        for (const ElemGeometry* other : solidsOfWall) {
            const Owner<Geometry> common(new Geometry(*whole));
            if (booleanSolidsAbsorbSecondOperand(common.get(), other->makeModelGeometry(),
                                                 BooleanOperation::Intersection) == Err_Success)
                within += common->computeVolume();
        }
    }
    constexpr double kTolerance = 1e-6;
    return within <= kTolerance ? Place::Beside : within < volume - kTolerance ? Place::StandsOut : Place::Within;
}

bool isColumn(const Element* element) { return asKindOf<Instance>(element) && element->getCategoryId() == OST_Columns; }

// A column completely within the wall isn't joined: the wall looks the same, and the column keeps its volume.
void updateJoin(Element* column, VWall* wall) {
    const Place place = elemsCoexist(column, wall) ? findPlace(*column, *wall) : Place::Apart;
    if (place == Place::Apart || place == Place::Within) {
        CleanPairGStep::removeCleanPairStep(column, wall->getId());
        CleanPairGStep::removeCleanPairStep(wall, column->getId());
    } else if (place == Place::StandsOut && !CleanPairGStep::cleaningWith(column, wall) &&
               !CleanPairGStep::doNotAutojoinIsSet(column) && !CleanPairGStep::doNotAutojoinIsSet(wall)) {
        addCopyStepWithAllDetailLevelsOrPromoteExistingCopyStep(column, true);
        CleanPairGStep::addCleanPair(column, wall);
    }
}

void updateNearbyJoins(Element* changed) {
    ADocument* doc = changed->getDocument();
    Outline place;
    if (!changed->getBBox(&place))
        return;
    kvo::Set<ElementId> others;
    DocumentJoinHandler::get(doc)->findNear(place, &others);
    CleanPairGStep::getAllCleaningWithIds(changed, &others);
    for (const ElementId id : others) {
        Element* other = doc->getElement(id);
        auto* wall = asKindOf<VWall>(changed) ? static_cast<VWall*>(changed) : asKindOf<VWall>(other);
        Element* column = wall == changed ? other : changed;
        if (wall && isColumn(column) && !DLLAccess_Tarnhold::getInstance()->isAutojoinDisabled(column))
            updateJoin(column, wall);
    }
}

}  // namespace

void joinColumnsAndWallsLater(const Element* changed) {
    ADocument* doc = changed->getDocument();
    if (doc && changed->getId().isValid() && !doc->isLoading() && (isColumn(changed) || asKindOf<VWall>(changed)))
        callLater<updateNearbyJoins>(*changed);
}

// A copy recreated from its original refers to the original's walls.
static void joinCopiesLater(ADocument* doc, const kvo::Set<ElementId>& copies) {
    for (const ElementId id : copies)
        if (const Element* copy = doc->getElement(id))
            joinColumnsAndWallsLater(copy);
}
static const RegisterCopyRepair kJoinCopies(joinCopiesLater);
