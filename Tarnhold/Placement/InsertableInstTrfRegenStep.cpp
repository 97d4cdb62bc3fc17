#define A_SOURCE "Elem\\FamInst"
#include "Placement/InsertableInstTrfRegenStep.h"

#include "Instances/FamilyInstance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Positioning/GeomPosUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

#include <cmath>

namespace {

bool isWallMounted(const FamilyInstance& instance, const FamilySymbol& type) {
    return asKindOf<VWall>(instance.getHost()) && !instance.getSuperInstanceId().isValid() && !type.isStandAlone() &&
           type.getCategoryId() != OST_Windows && type.getCategoryId() != OST_Doors;
}

// Components with an opening keep the height of their lower edge or, so that ducts stay in place at a fire damper, of
// their first connector.
double getRise(const FamilySymbol& before, const FamilySymbol& type) {
    const double rise = type.getDefaultElevation() - before.getDefaultElevation();
    if (type.getNumCuts() + type.getNumComplexCuts() == 0)
        return rise;
    for (const ConnectorData& old : before.getConnectorData())
        for (const ConnectorData& connector : type.getConnectorData())
            if (connector.getConnectorIdx() == old.getConnectorIdx())
                return rise + old.getConnectorTrf().getOrigin().z - connector.getConnectorTrf().getOrigin().z;
    return 0.0;
}

// Cupboards and sockets on walls are mounted at the height drawn in their family, plus their own elevation. When the
// drawn height changes, because of another type or a new value, they move up or down with it. Doors and windows aren't
// affected.
void followDrawnHeight(FamilyInstance* instance) {
    ADocument& doc = *instance->getDocument();
    const FamilySymbol* type = instance->getComputedSymbol();
    if (!type || !isWallMounted(*instance, *type))
        return;
    const DocTransactions::LatestChanges scope(&doc.getTransactions());  // earlier ones have already been handled
    const FormerElements former = CommitRounds::getFormerElements(doc);
    const auto* before = findFormer<FamilyInstance>(former, doc, instance->getId());
    const auto* typeBefore = before ? findFormer<FamilySymbol>(former, doc, before->getComputedSymbolId()) : nullptr;
    if (!typeBefore || before->getElevation() != instance->getElevation())
        return;
    const double rise = getRise(*typeBefore, *type);
    if (std::fabs(rise) > kVecTolerance)
        instance->setElevation(instance->getElevation() + rise);
}

}  // namespace

// Members with an offset position are placed on their insertion curve.
void InsertableInstTrfRegenStep::getOrderOnlyParents(const ControlledConstDocAccess& doc, Arr<Atom>* parents) const {
    const Element* element = doc->getElement(getElementId());
    if (element && GeomPosUtil::isGeomJustificationEnabledForElement(element))
        parents->append(Atom(AtomType::InsertionCurve, getElementId()));
}

Err InsertableInstTrfRegenStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* instance = doc->getElementAs<FamilyInstance>(getElementId());
    if (!instance)
        return A_WARNED(Err_Success, "Null pInst.");
    if (parents) {
        instance->getTrfParents(parents);
        return Err_Success;
    }
    followDrawnHeight(instance);
    bool changed = false;
    instance->regenTrf(&changed);
    if (!changed)
        setStepDidNothing();
    return Err_Success;
}
