// Reference planes: the skeleton that the content of a family is dimensioned to and drawn on.
#pragma once
#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Datums/FamilyPredefRef.h"

class RefPlaneBase : public DatumPlane {
    A_CLASS(RefPlaneBase)
public:
    // What the plane is to the instances of the family: left, centre, strong reference, ...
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

    // A plane through the line from `from` to `to` and along the cut vector.
    RefPlane(ADocument* doc, ElementId view, ElementId sketchPlane, const XYZ& cutVec, const XYZ& from, const XYZ& to);
    RefPlane(ADocument* doc, ElementId view, const Plane& plane);

    using DatumPlane::getName;
    const AString& getName() const { return getDatumName(); }

    // Where planes that define the origin cross, instances have their insertion point.
    bool definesOrigin() const { return m_definesOrigin; }
    void setDefinesOrigin(bool value);

    // Where the layers of the host wall end that go round the opening of an instance.
    bool isWallClosure() const { return m_isWallClosure; }
    void setWallClosure(bool isClosure);

    void setUseConstVForDatumLine3dRep(bool value);

    // Brings the stored graphics up to date at once, outside a regeneration.
    Err regenRefPlane();

private:
    ElementId m_sketchPlaneId;
    bool m_definesOrigin = false;
    bool m_isWallClosure = false;
    bool m_constVIn3d = true;
};
