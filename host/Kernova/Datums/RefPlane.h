// Reference planes: the skeleton of a family, to which its content is drawn and dimensioned.
#pragma once
#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Datums/FamilyPredefRef.h"

class RefPlaneBase : public DatumPlane {
    A_CLASS(RefPlaneBase)
public:
    // How instances of the family expose the plane: as left, centre, strong reference, ...
    FamilyPredefRef::RefName getReferenceName() const { return m_refName; }
    void setReferenceName(FamilyPredefRef::RefName name);
    bool isReference() const { return m_refName != FamilyPredefRef::NotAReference; }

protected:
    using DatumPlane::DatumPlane;
    Owner<FamilyHelper> createFamilyHelper() override;

private:
    FamilyPredefRef::RefName m_refName = FamilyPredefRef::NotAReference;
};

class RefPlane : public RefPlaneBase {
    A_CLASS(RefPlane)
public:
    RefPlane() = default;

    // A plane through the line from `from` to `to`, parallel to the cut vector. If an angle drives the plane, it
    // rotates about `from`. This hinge moves with other planes that pass through it, so draw it where there are none.
    RefPlane(ADocument* doc, ElementId view, ElementId sketchPlane, const XYZ& cutVec, const XYZ& from, const XYZ& to);
    RefPlane(ADocument* doc, ElementId view, const Plane& plane);

    using DatumPlane::getName;
    const AString& getName() const { return getDatumName(); }

    // The insertion point of instances is where the planes that define the origin intersect.
    bool definesOrigin() const { return m_definesOrigin; }
    void setDefinesOrigin(bool value);

    // Marks the plane at which the host wall's layers end when they wrap round an instance's opening.
    bool isWallClosure() const { return m_isWallClosure; }
    void setWallClosure(bool isClosure);

    void setUseConstVForDatumLine3dRep(bool value);

    // Updates the stored graphics immediately, outside a regeneration.
    Err regenRefPlane();

private:
    ElementId m_sketchPlaneId;
    bool m_definesOrigin = false;
    bool m_isWallClosure = false;
    bool m_constVIn3d = true;
};
