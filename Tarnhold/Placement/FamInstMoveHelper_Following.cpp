// Decides which selected instances aren't moved separately because they follow something else that is being moved.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstMoveHelper"
#include "Adaptive/FlexGeomFamRef.h"
#include "CurveDrivers/FamInstCurveDriver.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/LevelTie.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Instances/MemberOwner.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/Pick.h"
#include "Placement/FamInstMoveHelper.h"
#include "Placement/Placing.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "Wallix/HostObj.h"

#include <algorithm>

bool FamilyInstanceMoveHelper::movesWithLevel() const { return !m_instance || !m_instance->isCurveDrivenColumn(); }

ElementId FamilyInstanceMoveHelper::getLevelOfBeam() const {
    const FamInstCurveDriver* driver = m_instance->getFamInstCurveDriver();
    const bool isBeamByItself =
        driver && m_instance->getStructType() == StructuralType::Beam && m_instance->hasComputedSketchPlane();
    return isBeamByItself ? driver->getRefLevelId() : ElementId();
}

namespace {

// Checks one instance against one selection.
class Followed {
public:
    Followed(const FamilyInstance& instance, const Family& family, const MovePickPredicate& moved,
             SuppressGenTrfArgs* args)
        : m_instance(instance), m_family(family), m_doc(*instance.getDocument()), m_moved(moved), m_args(args) {}

    bool isMirror() const { return m_args && m_args->isMirror; }
    bool hasVector() const { return m_args && m_args->moveVector; }

    // A level only moves it vertically, so the horizontal part remains to be done. Needs a move vector to split.
    void keepInPlan() const { m_args->moveVector[2] = 0.0; }
    // Leaves only the movement within the plane. The line follows its plane once that has been placed.
    void keepInPlane(const SketchPlane& plane) const {
        if (!hasVector())
            return;
        const XYZ way(m_args->moveVector), normal = plane.getZVector();
        std::copy_n((way - vecDot(way, normal) * normal).data(), 3, m_args->moveVector);
    }
    bool isLifted(ElementId levelId) const { return hasVector() && isMoved(levelId); }

    bool isPlacedBySystem() const {
        return isMullion(&m_instance) &&
               DLLAccess_Mullara::getInstance().shouldSuppressMullionTrf(&m_instance, m_moved);
    }
    bool isPartOfMoved() const { return isMoved(m_instance.getSuperInstanceId()); }

    // The host determines the position.
    bool isHostMoved() const {
        const ElementId hostId = isCarriedByHost() ? m_instance.getHostId() : ElementId();
        const Element* host = m_doc.getElement(hostId);
        ElementId group;
        return isMoved(hostId) || (host && host->isElementGroupMember(false, &group) && isMoved(group)) ||
               isMoved(getCarrierOfPanel(host));
    }
    // Placeholders don't count: they are replaced by real elements when the copy is placed.
    bool isFaceMoved() const {
        const Element* carrier = m_doc.getElement(m_instance.getPointOnFaceDriver()->getGeomRef().getElementId());
        return m_instance.isWorkPlaneBasedAttached() && carrier && !carrier->isPlaceholder() &&
               isMoved(carrier->getId());
    }

    // Returns true if the plane moves the instance completely. A plane on a level only moves it vertically.
    bool isPlaneMoved() const {
        const GenFamInstCurveDriver* driver = m_instance.getGenFamInstCurveDriver();
        const bool hasLineInPlane = driver && !m_instance.hasComputedSketchPlane();
        if (!hasLineInPlane && !(m_instance.isWorkPlaneBasedInst() && m_args))
            return false;
        if (!hasLineInPlane && !m_instance.isWorkPlaneBasedAttached())
            return false;  // it was moved on its own and isn't back on its plane yet
        const auto* plane = m_doc.getElementAs<SketchPlane>(hasLineInPlane ? m_instance.getAssocSketchPlaneId()
                                                                           : m_instance.getFreeFamilyHostId());
        if (!plane)
            return false;
        if (plane->isPlaceholder() && hasLineInPlane) {
            keepInPlane(*plane);
            return false;
        }
        const bool isOnLevel = !plane->isPlaceholder() && asKindOf<const Level>(plane->getRefElem_());
        const SketchPlane::Motion motion =
            m_args ? plane->getMotion(m_moved, *m_args) : SketchPlane::Motion::WithReference;
        if (m_args && (!isOnLevel || (!hasLineInPlane && motion == SketchPlane::Motion::OfItsOwn)))
            return motion != SketchPlane::Motion::Stays;
        if (!isMoved(plane->getId()) && !isMoved(plane->getRefElemId_()))
            return false;
        if (!isOnLevel || !hasVector())
            return true;
        if (hasLineInPlane)
            keepInPlan();
        return false;
    }

private:
    bool isMoved(ElementId id) const { return id.isValid() && m_moved.isMoved(id); }

    bool isCarriedByHost() const {
        const Element* host = m_instance.getHostElem();
        bool isHeldInSystem = false;  // unlocked joists are moved themselves
        MemberOwner::getOwnerOf(&m_instance, &isHeldInSystem);
        return !m_family.isStandAlone() || isInFreeFormHost(&m_instance) || isHeldInSystem ||
               (host && !host->isPlaceholder() && m_instance.shouldUsePosRelToGrid(nullptr, nullptr, nullptr, nullptr));
    }
    static ElementId getCarrierOfPanel(const Element* element) {
        const auto* host = asKindOf<const HostObj>(element);
        return host && host->isHostPanel_() ? DLLAccess_Mullara::getInstance().getPanelCarrierId(host) : ElementId();
    }

    const FamilyInstance& m_instance;
    const Family& m_family;
    const ADocument& m_doc;
    const MovePickPredicate& m_moved;
    SuppressGenTrfArgs* m_args;
};

}  // namespace

namespace {

// Instances placed by points must be mirrored themselves, even if their points are moved.
bool isTurnedOver(const SuppressGenTrfArgs* args) {
    bool isMirrored = false;
    return args && (args->isMirror || (args->trf && args->trf->isConformal(nullptr, &isMirrored) && isMirrored));
}

bool isTurned(const SuppressGenTrfArgs* args) { return args && args->trf && !args->trf->isTranslation(); }

// Otherwise the caller only asks what would follow.
bool isMoving(const SuppressGenTrfArgs* args) { return args && (args->isMirror || args->trf || args->moveVector); }

}  // namespace

// On a face of an in-place host, an instance follows the position of the face but not its rotation.
bool FamilyInstanceMoveHelper::keepsDirectionOnHost() const {
    return isInFreeFormHost(m_instance) && !m_instance->isWorkPlaneBasedInst();
}

// The first moved carrier decides. When mirroring, this doesn't apply: the instance must be flipped itself even if its
// carrier is mirrored, too.
bool FamilyInstanceMoveHelper::shouldSuppressGenTrfImpl(const Pick* pick, const MovePickPredicate& moved,
                                                        SuppressGenTrfArgs* args) const {
    const Family* family = m_instance->getFamInstFamily();
    if (!family)
        return A_WARNED(true, "No family");
    if (!isTurnedOver(args))
        for (const PointElement* point : getPointsThatPlace(m_instance))
            if (moved.isMoved(point->getId()))
                return true;
    const Followed followed(*m_instance, *family, moved, args);
    const bool isMirror = followed.isMirror();
    const bool turnsIndependently = isTurnedOver(args) || (isTurned(args) && keepsDirectionOnHost());
    if (followed.isPlacedBySystem() || followed.isPartOfMoved() || (!turnsIndependently && followed.isHostMoved()) ||
        (!isMoving(args) && isDrawnInPlanesOf(moved)))
        return true;
    if (followed.isLifted(LevelTie::getLevelId(m_instance)))
        followed.keepInPlan();
    if (m_instance->getPointOnFaceDriver())
        return !isMirror && followed.isFaceMoved();
    ElementId below = m_instance->isWorkPlaneBasedInst() ? ElementId() : m_instance->getFreeFamilyHostId();
    if (!below.isValid() && movesWithLevel())
        below = m_instance->getAssocLevelId();
    if (followed.isLifted(below) || followed.isLifted(getLevelOfBeam()))
        followed.keepInPlan();
    if (!isMirror && !(m_instance->isWorkPlaneBasedInst() && isTurnedOver(args)) && followed.isPlaneMoved())
        return true;
    if (FamilyUtil::isRailingSupport(m_instance) && moved.isMoved(m_instance->getOwnerElemId()))
        return true;
    return InstanceMoveHelper::shouldSuppressGenTrfImpl(pick, moved, args);
}
