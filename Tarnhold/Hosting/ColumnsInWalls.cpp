/*
 * Joins a column to the walls that it is partly inside of. joinWallsAfterwards leaves the work to
 * updateAfterMoves, which is given joinWalls; that goes through the document's walls and measures
 * with standsOutOf how much of the column is within each.
 */
#include "Hosting/ColumnsInWalls.h"

#include "Family/Family.h"
#include "Formex/Geometry.h"
#include "Formex/Solids.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Ostrel/Outline.h"
#include "Placement/AfterMoves.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "Wallix/CleanPairGStep.h"
#include "Wallix/VWall.h"

namespace {

// One that has its place within the wall shows the wall as it is, and keeps its volume.
bool standsOutOf(const FamilyInstance& column, const VWall& wall) {
    OwnerArr<ElemGeometry> own, ofWall;
    ElemGeometry::makeElemGeometries(&column, &own);
    ElemGeometry::makeElemGeometries(&wall, &ofWall, GStepType::Element);
    double volume = 0.0, within = 0.0;
    for (const ElemGeometry* solid : own) {
        const Owner<Geometry> whole = solid->makeModelGeometry();
        volume += whole->computeVolume();
        for (const ElemGeometry* other : ofWall) {
            // The operation replaces its first operand by the result, so it gets a copy; `whole`
            // is needed again for the next solid of the wall.
            const Owner<Geometry> common(new Geometry(*whole));
            if (booleanSolidsAbsorbSecondOperand(common.get(), other->makeModelGeometry(),
                                                 BooleanOperation::Intersection) == Err_Success)
                within += common->computeVolume();
        }
    }
    constexpr double kTolerance = 1e-6;
    // A column with a volume of 10 is joined if 5 of it is in the wall, but not at 0, where it
    // only touches, or at 10, where it is completely inside.
    return within > kTolerance && within < volume - kTolerance;
}

void joinWalls(FamilyInstance* column) {
    const Family* family = column->getFamInstFamily();
    Outline place, ofWall;
    if (!isArchColumn(column) || !family || !family->isCouldAutojoinOn() ||
        CleanPairGStep::doNotAutojoinIsSet(column) || !column->getBBox(&place))
        return;
    ADocument* doc = column->getDocument();
    for (const ElementId id : doc->getElementTable().getIds(VWall::s_GetARunTimeClass())) {
        // The cheap tests come before the solids are intersected. Pairs that are already joined
        // are skipped, so running this again adds no second pair.
        auto* wall = doc->getElementAs<VWall>(id);
        if (!wall->getBBox(&ofWall) || !ofWall.intersects(place) || CleanPairGStep::doNotAutojoinIsSet(wall) ||
            CleanPairGStep::cleaningWith(column, wall, nullptr) || !standsOutOf(*column, *wall))
            continue;
        addCopyStepWithAllDetailLevelsOrPromoteExistingCopyStep(column, true);
        CleanPairGStep::addCleanPair(column, wall);
    }
}

}  // namespace

void joinWallsAfterwards(FamilyInstance* column) { updateAfterMoves(column, joinWalls); }
