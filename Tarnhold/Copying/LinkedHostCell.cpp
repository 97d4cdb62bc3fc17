/*
 * Keeps a monitoring cell on a family instance in step with whether its host lies in a linked
 * document. The update function asks the helper for the host and compares the answer with the
 * presence of a cell. When a cell is added, it takes over that same helper.
 */
#include "Copying/LinkedHostCell.h"

#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/LinkedCopies.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Kernova/Instances/TvlLinkInstance.h"
#include "Ostrel/ADDTable.h"
#include "TovelDB/Document/CellList.h"

A_CLASS_DEF(FaceHostedFamilyCellHelper, MonitorRelationshipCellHelper, A_CREATE)
A_FIELDS(FaceHostedFamilyCellHelper, 0)

HostOrLinkElementId FaceHostedFamilyCellHelper::getIdOfMonitoredElement(const Element* element) const {
    const auto* instance = asKindOf<FamilyInstance>(element);
    if (!instance)
        return HostOrLinkElementId();
    // A point-on-face driver takes precedence; the host plane is read only for instances without
    // one.
    if (const PointOnFaceDriver* driver = instance->getPointOnFaceDriver())
        return getReferencedElement(driver->getGeomRef());
    const auto* plane = instance->getDocument()->getElementAs<SketchPlane>(instance->getFreeFamilyHostId());
    return plane ? plane->getRefHostOrLinkElemId_() : HostOrLinkElementId();
}

void FaceHostedFamilyCellHelper::addRulesToCell(MonitorRelationshipCell* cell) const {
    cell->addRule(Owner<WatchRule>(new HostInLinkStillExistsRule));
}

bool updateFamInstMonitorRelationshipCell(FamilyInstance* instance) {
    const ADocument* doc = instance->getDocument();
    const Family* family = instance->getFamInstFamily();
    // An instance that fails this test keeps the cell it has, because the function returns before
    // comparing anything.
    if (!doc || doc->getOwnerFamilyId().isValid() || !family ||
        (family->getHostType(0) != FamHost::WorkPlane && !instance->isWorkPlaneBasedInst()))
        return false;
    Owner<MonitorRelationshipCellHelper> helper(new FaceHostedFamilyCellHelper);
    const auto* cell = instance->getCells().getUniqueCell<MonitorRelationshipCell>();
    const bool isLinked = helper->getIdOfMonitoredElement(instance).isLinked();
    // Linked with a cell, or not linked without one, is already the wanted state.
    if (isLinked == (cell != nullptr))
        return false;
    if (isLinked)
        instance->addCell(new MonitorRelationshipCell(std::move(helper)));
    else
        instance->removeCell(cell);
    return true;
}
