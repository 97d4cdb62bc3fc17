/*
 * Stores two references together with the direction and distance between them, and reports the
 * elements they refer to as deletion parents. The plane is kept as a bare frame, from which
 * getPlane builds it again.
 */
#include "Kernova/Instances/OffsetPosInfo.h"

#include "Formex/Plane.h"
#include "Ostrel/ADDTable.h"

A_CLASS_DEF(OffsetPosInfo, AObject, A_CREATE)
A_FIELDS(OffsetPosInfo, 1, A_F(m_oChild), A_F(m_oParent), A_F(m_offsetDir), A_F(m_distance), A_F(m_planeFrame))

OffsetPosInfo::OffsetPosInfo(SegInPlaneRef* child, SegInPlaneRef* parent, const double* offsetDir, double distance)
    : m_oChild(child), m_oParent(parent), m_offsetDir(offsetDir), m_distance(distance) {}

OffsetPosInfo::~OffsetPosInfo() = default;

void OffsetPosInfo::setPlane(const Plane& plane) { m_planeFrame = plane.getFrame(); }

void OffsetPosInfo::getPlane(Plane* plane) const { *plane = Plane(m_planeFrame); }

void OffsetPosInfo::addDeletionParents(DeletionParentsArgs*, const ADocument*, kvo::Set<ElementId>* parents) const {
    // A reference that is null or has no valid element id adds nothing.
    for (const SegInPlaneRef* ref : {m_oChild.get(), m_oParent.get()})
        if (ref && ref->getElementId().isValid())
            parents->insert(ref->getElementId());
}
