// Members of a system are placed by it until they are let go. Locking one gives it back.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstMoveHelper"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/Joins.h"
#include "Loadwise/AnalyticalModel.h"
#include "Mullara/CGDriver.h"
#include "Mullara/CurtainGrid.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Ostrel/DbgWarn.h"
#include "Placement/FamInstMoveHelper.h"
#include "Stepwell/DLLAccess_Stepwell.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Trussel/DLLAccess_Trussel.h"
#include "Wallix/VWall.h"

bool FamilyInstanceMoveHelper::usesElementLock() const {
    const DLLAccess_Mullara& grids = DLLAccess_Mullara::getInstance();
    return !m_instance || !((grids.isGridHeldPanel(m_instance)) || isMullion(m_instance));
}

bool FamilyInstanceMoveHelper::queryCurtainGridLock(bool* flag) const {
    const DLLAccess_Mullara& grids = DLLAccess_Mullara::getInstance();
    return grids.isControlledByCurtainGrid(m_instance, flag);
}

bool FamilyInstanceMoveHelper::isSystemControlled() const {
    return m_instance->isJoistSystemBeam() || m_instance->isTrussMember() || FamilyUtil::isRailingSupport(m_instance);
}

bool FamilyInstanceMoveHelper::isSystemOrGridControlled() const {
    return isSystemControlled() || queryCurtainGridLock(nullptr);
}

namespace {

// A locked member lets go of its neighbours and finds them again by the rules of its system.
void rejoin(ADocument* doc, FamilyInstance* member, int atomType) {
    detachEntEnd(doc, member, 0, true);
    detachEntEnd(doc, member, 1, true);
    autoJoin(doc, false, {member->getId()}, false);
    member->markAtomTouched(atomType);
}

// What the type of the host chooses for its panels.
void giveTypeOfGrid(FamilyInstance* panel) {
    const Element* host = panel->getHostElem();
    const Element* hostType = host ? host->getDocument()->getElement(host->getTypeId()) : nullptr;
    const ElementId param = asKindOf<const VWall>(host) ? AUTO_PANEL_WALL : AUTO_PANEL;
    const Owner<ParameterValue> type = hostType ? hostType->getParameterValue(param) : Owner<ParameterValue>();
    if (!type || !type->isElementId())
        A_WARN("Strange. Panel's host is not aware about any panel type driving parameter.");
    else if (type->asElementId().isValid())
        panel->changeTypeIdInternal(type->asElementId(), nullptr, true);
}

}  // namespace

// The grid holds the lock of its panels and mullions.
bool FamilyInstanceMoveHelper::setLocked(bool lock) {
    DLLAccess_Mullara& grids = DLLAccess_Mullara::getInstance();
    HostObj* host = m_instance->getHost();
    const bool isMullionInstance = isMullion(m_instance);
    if (!host || (!isMullionInstance && !grids.isGridHeldPanel(m_instance)))
        return false;
    const FamilyRef* ref = isMullionInstance ? grids.getMullionFamRef(m_instance) : m_instance->getFamilyRef(0);
    if (!ref) {
        if (isMullionInstance)
            A_WARN("Mullion has an invakid MullionFamRef");
        return false;
    }
    const int line = isMullionInstance ? grids.getMullionGridLine(ref) : -1;
    CGDriver* driver = host->getCGDriverForWriteByTag_(isMullionInstance ? grids.getGridTagOfMullionRef(ref)
                                                                         : grids.getGridTagOfPanelRef(ref));
    CurtainGrid* grid = driver ? driver->getCurtainGridForWrite() : nullptr;
    if (!grid || !(isMullionInstance ? driver->isTypeDrivenMullionsEnabled(line) : driver->isTypeDrivenPanelsEnabled()))
        return false;
    const bool isUnlocked =
        isMullionInstance ? grid->isMullionUnlocked(line) : grid->isPanelUnlocked(m_instance->getId());
    if (isUnlocked != lock)
        return true;
    host->preTouch();
    if (isMullionInstance)
        grid->lockMullion(lock, line);
    else
        grid->lockPanel(lock, m_instance->getId());
    return true;
}

void FamilyInstanceMoveHelper::notifyOnLock(ADocument* doc, Element* element, bool lock, bool* out) {
    if (AnalyticalModel* model = m_instance->getAnalyticalModelForWrite(); model && model->isLockedByElement() != lock)
        model->setLocked_(lock);
    DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    Element* system = m_instance->getHostId().isValid() ? doc->getElement(m_instance->getHostId()) : nullptr;
    if (m_instance->isJoistSystemBeam()) {
        if (lock)
            rejoin(doc, m_instance, AtomType::BeamSystemMember);
        if (system)
            system->markAtomTouched(AtomType::BeamSystemLock);
        structure.setBeamSystemMemberLocked(system, m_instance->getId(), lock);
    } else if (m_instance->isTrussMember()) {
        if (lock)
            rejoin(doc, m_instance, AtomType::TrussMember);
        structure.setTrussMemberLocked(system, m_instance->getId(), lock);
    } else if (FamilyUtil::isRailingSupport(m_instance)) {
        DLLAccess_Stepwell::getInstance().setRailingSupportLocked(doc, m_instance->getId(), lock);
    } else if (!usesElementLock()) {
        bool isFree = false;
        if (lock && queryCurtainGridLock(&isFree) && !isFree && !isMullion(m_instance))
            giveTypeOfGrid(m_instance);
    } else {
        InstanceMoveHelper::notifyOnLock(doc, element, lock, out);
    }
}
