// Joins architectural columns to the walls from which they protrude, so that the layers of the wall wrap round them.
// This is checked whenever one of them has changed, for instance because a wall became thicker or got longer with its
// corner. Columns that the user has separated from their wall are ignored.
#include "Formex/Geometry.h"
#include "Formex/Solids.h"
#include "Kernova/Curves/DocumentJoinHandler.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Kernova/Instances/Instance.h"
#include "Ostrel/Outline.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Wallix/ChangedWalls.h"
#include "Wallix/CleanPairGStep.h"
#include "Wallix/HostSolids.h"
#include "Wallix/VWall.h"

namespace {

constexpr double kLeastVolume = 1e-6;

bool isColumn(const Element* element) { return asKindOf<Instance>(element) && element->getCategoryId() == OST_Columns; }

// Removes what is within the wall. Each part of a corner belongs to one of its walls.
void subtractWall(const VWall& wall, OwnerArr<Geometry>* solids) {
    const OwnerArr<Geometry> solidsOfWall = makeHostSolidsAt(wall, {solids->begin(), solids->end()});
    for (const Geometry* other : solidsOfWall)
        for (Geometry* solid : *solids)
            if (solid->hasFaces())
                booleanSolidsCopySecondOperand(solid, *other, BooleanOperation::Difference);
}

double findVolume(const OwnerArr<Geometry>& solids) {
    double volume = 0.0;
    for (const Geometry* solid : solids)
        volume += solid->hasFaces() ? solid->computeVolume() : 0.0;
    return volume;
}

void join(Element* column, VWall* wall) {
    if (CleanPairGStep::cleaningWith(column, wall) || CleanPairGStep::doNotAutojoinIsSet(column) ||
        CleanPairGStep::doNotAutojoinIsSet(wall))
        return;
    addCopyStepWithAllDetailLevelsOrPromoteExistingCopyStep(column, true);
    CleanPairGStep::addCleanPair(column, wall);
}
void unjoin(Element* column, VWall* wall) {
    CleanPairGStep::removeCleanPairStep(column, wall->getId());
    CleanPairGStep::removeCleanPairStep(wall, column->getId());
}

double findVolume(const Element& column, GStepType::Enum state) {
    OwnerArr<ElemGeometry> solids;
    ElemGeometry::makeElemGeometries(&column, &solids, state);
    double volume = 0.0;
    for (const ElemGeometry* solid : solids)
        volume += solid->getGeometry()->hasFaces() ? solid->getGeometry()->computeVolume() : 0.0;
    return volume;
}

// Whether the column has lost volume to its only wall. It takes long to subtract a wall with openings, so this is read
// from the solid that the column has already.
bool isStillCutBy(const Element* column, const VWall* wall) {
    return CleanPairGStep::cleaningWith(column, wall) && column->getGeomSteps().getGList(GStepType::Join).size() == 1 &&
           findVolume(*column, GStepType::Join) < findVolume(*column, GStepType::Element) - kLeastVolume;
}

// A column completely within walls isn't joined: the walls look the same, and the column keeps its volume.
void updateJoins(Element* column) {
    ADocument* doc = column->getDocument();
    Outline place, ofWall;
    if (DLLAccess_Tarnhold::getInstance()->isAutojoinDisabled(column) || !column->getBBox(&place))
        return;
    kvo::Set<ElementId> near;
    DocumentJoinHandler::get(doc)->findNear(place, &near);
    CleanPairGStep::getAllCleaningWithIds(column, &near);
    Arr<VWall*> walls;
    for (const ElementId id : near) {
        auto* wall = doc->getElementAs<VWall>(id);
        if (wall && elemsCoexist(column, wall) && wall->getBBox(&ofWall) && ofWall.intersects(place, kVecTolerance))
            walls.push_back(wall);
        else if (wall)
            unjoin(column, wall);
    }
    if (walls.size() == 1 && isStillCutBy(column, walls[0]))
        return;
    OwnerArr<ElemGeometry> solids;
    ElemGeometry::makeElemGeometries(column, &solids, GStepType::Element);
    OwnerArr<Geometry> rest;
    for (const ElemGeometry* solid : solids)
        rest.append(solid->makeModelGeometry());
    double volume = findVolume(rest);
    Arr<VWall*> around;
    for (VWall* wall : walls) {
        subtractWall(*wall, &rest);
        if (const double left = findVolume(rest); left < volume - kLeastVolume) {
            around.push_back(wall);
            volume = left;
        }
    }
    const bool isCovered = volume <= kLeastVolume;
    for (VWall* wall : isCovered ? walls : around)
        isCovered ? unjoin(column, wall) : join(column, wall);
}

void joinChangedColumns(ADocument* doc) {
    kvo::Set<ElementId> columns;
    for (const VWall* wall : findChangedWalls(*doc)) {
        Outline place;
        if (wall->getBBox(&place))
            DocumentJoinHandler::get(doc)->findNear(place, &columns);
        CleanPairGStep::getAllCleaningWithIds(wall, &columns);
    }
    for (const auto& [id, before] : CommitRounds::getFormerElements(*doc)) {
        const Element* now = doc->getElement(id);
        // A column that was completely within several walls wasn't joined to them.
        if (Outline place; asKindOf<VWall>(before) && before->getBBox(&place))
            DocumentJoinHandler::get(doc)->findNear(place, &columns);
        if (isColumn(now))
            columns.insert(id);
        else if (asKindOf<ElementType>(now) && now->getCategoryId() == OST_Columns)
            columns.merge(ElemDepFunctions::getUsers(doc, id));
    }
    for (const ElementId id : columns)
        if (Element* column = doc->getElement(id); isColumn(column))
            updateJoins(column);
}
const RegisterSettledCheck kJoin(joinChangedColumns, RegisterSettledCheck::Changes::AlsoMembers);

}  // namespace
