// A system, such as a curtain grid, places its members unless they are unlocked. Locking a member hands it back to its
// system.
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/Joins.h"
#include "Loadwise/AnalyticalModel.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Placement/FamInstMoveHelper.h"
#include "Placement/Placing.h"
#include "Stepwell/DLLAccess_Stepwell.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Trussel/DLLAccess_Trussel.h"

// Tells whether a curtain grid, beam system, truss or railing controls an instance, and passes a
// change of its lock on to the one concerned. Grid-held panels and mullions don't use the
// element's own lock, so setLocked goes to the grid's module. notifyOnLock first updates the
// analytical model, then handles the first kind of system that matches and leaves ordinary
// elements to the base class. Locking does more than unlocking: it rejoins beams and truss members
// and can reset the type of a panel or mullion.
bool FamilyInstanceMoveHelper::usesElementLock() const {
    return !m_instance || !(DLLAccess_Mullara::getInstance().isGridHeldPanel(m_instance) || isMullion(m_instance));
}

// The answer is the return value. The out parameter only ever receives false and may be null.
bool FamilyInstanceMoveHelper::queryCurtainGridLock(bool* unused) const {
    if (unused)
        *unused = false;
    return DLLAccess_Mullara::getInstance().isControlledByCurtainGrid(m_instance);
}

// Leaves out curtain grids. Use isSystemOrGridControlled where they count as well.
bool FamilyInstanceMoveHelper::isSystemControlled() const {
    return isInBeamSystemOrTruss(*m_instance) || FamilyUtil::isRailingSupport(m_instance);
}

bool FamilyInstanceMoveHelper::isSystemOrGridControlled() const {
    return isSystemControlled() || queryCurtainGridLock(nullptr);
}

namespace {

// Detaches a locked member from its neighbours and joins it again by the rules of its system.
void rejoin(ADocument* doc, FamilyInstance* member, int atomType) {
    // Both ends are detached before autoJoin runs, so that joins made while the member was
    // unlocked don't remain beside the new ones.
    detachEntEnd(doc, member, 0, true);
    detachEntEnd(doc, member, 1, true);
    autoJoin(doc, false, {member->getId()}, false);
    member->markAtomTouched(atomType);
}

}  // namespace

// The lock state of panels and mullions is stored in the grid.
bool FamilyInstanceMoveHelper::setLocked(bool lock) {
    return DLLAccess_Mullara::getInstance().setLocked(m_instance, lock);
}

void FamilyInstanceMoveHelper::notifyOnLock(ADocument* doc, Element* element, bool lock, bool* out) {
    const EarlierCalls::Whole call(doc);
    // The model is written only if its state differs, so repeating a lock doesn't change it.
    if (AnalyticalModel* model = m_instance->getAnalyticalModelForWrite(); model && model->isLockedByElement() != lock)
        model->setLocked_(lock);
    DLLAccess_Trussel& structure = DLLAccess_Trussel::getInstance();
    // The system is the member's host, and null if there is no valid host id.
    Element* system = m_instance->getHostId().isValid() ? doc->getElement(m_instance->getHostId()) : nullptr;
    if (m_instance->isJoistSystemBeam()) {
        // Rejoining comes before the system is told about the lock. Unlocking leaves the existing
        // joins alone.
        if (lock)
            rejoin(doc, m_instance, AtomType::BeamSystemMember);
        // Touched when unlocking, too, since the system has to take note of both changes.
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
        // Restores the type set by the host's type.
        const DLLAccess_Mullara& grids = DLLAccess_Mullara::getInstance();
        const ElementId typeId = grids.getDrivingTypeId(m_instance);
        // A panel type that would contain itself isn't restored. The panel keeps its current type
        // and a failure naming the host's type and the panel is posted instead.
        if (lock && grids.isPanelTypeRecursive(m_instance)) {
            Owner<FailureMessage> failure(new FailureMessage(WallFailures::RecursionParameterIgnored));
            failure->setFailingElements({system->getTypeId(), m_instance->getId()});
            doc->postFailure(std::move(failure));
        } else if (lock && typeId.isValid())
            m_instance->changeTypeIdInternal(typeId, nullptr, true);
    } else {
        InstanceMoveHelper::notifyOnLock(doc, element, lock, out);
    }
}
