#include "Placement/Placing.h"

#include "Adaptive/FlexGeomFamRef.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Types/FamilySymbol.h"
#include "Wallix/HostObj.h"

static bool isPlacedByPoints(const FamilyInstance& instance) {
    return asKindOf<FlexGeomInstFamRefBase>(instance.getFamilyRef(0));
}

// What an instance depends on comes before what its family allows: a part of a door may come from a family for walls,
// and a panel from one for doors. A panel whose family has points can also be placed by these, outside any grid. Only
// an instance that nothing else places is asked about its host and plane.
Placing getPlacing(const FamilyInstance& instance) {
    if (instance.getSuperInstanceId().isValid())
        return Placing::InWhole;
    if (instance.getCurveDriver())
        return Placing::AlongLine;
    if (isInFreeFormHost(&instance))
        return Placing::OnShape;
    if (isPlacedByPoints(instance))
        return Placing::ByPoints;
    const DLLAccess_Mullara& grids = DLLAccess_Mullara::getInstance();
    if (isGridMember(instance) || grids.placesInGridCell(&instance) || grids.computesTrf(&instance))
        return Placing::InGrid;
    const FamilySymbol* type = instance.getComputedSymbol();
    if (!type || !type->isStandAlone())
        return Placing::InWall;
    if (instance.getHost())
        return Placing::OnHost;
    return instance.isWorkPlaneBasedInst() ? Placing::OnPlane : Placing::Freely;
}

bool isGridMember(const FamilyInstance& instance) {
    return isMullion(&instance) || (isCurtainPanel(&instance) && !isPlacedByPoints(instance));
}

bool isInBeamSystemOrTruss(const FamilyInstance& instance) {
    return instance.isJoistSystemBeam() || instance.isTrussMember();
}
bool isHeldInBeamSystemOrTruss(const FamilyInstance& instance) {
    return DLLAccess_Trussel::getInstance().placesItself(&instance) || instance.isTrussMember();
}
