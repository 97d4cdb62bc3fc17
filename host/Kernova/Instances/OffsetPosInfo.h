// Keeps an instance at its distance from a nearby element: stores the two references and the distance.
#pragma once
#include "Kernova/Datums/Ref.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "Ostrel/Trf.h"

class ADocument;
class DeletionParentsArgs;

class OffsetPosInfo : public AObject {
    A_CLASS(OffsetPosInfo)
public:
    OffsetPosInfo() = default;
    OffsetPosInfo(SegInPlaneRef* child, SegInPlaneRef* parent, const double* offsetDir, double distance);
    ~OffsetPosInfo() override;

    const SegInPlaneRef* getChildRef() const { return m_oChild.get(); }
    const SegInPlaneRef* getParentRef() const { return m_oParent.get(); }
    const XYZ& getOffsetDir() const { return m_offsetDir; }
    double getDistance() const { return m_distance; }

    // The plane in which the distance is measured.
    void setPlane(const Plane& plane);
    void getPlane(Plane* plane) const;

    void addDeletionParents(DeletionParentsArgs* args, const ADocument* doc, kvo::Set<ElementId>* parents) const;

private:
    Owner<SegInPlaneRef> m_oChild;
    Owner<SegInPlaneRef> m_oParent;
    XYZ m_offsetDir;
    double m_distance = 0.0;
    Trf m_planeFrame;
};
