// The curve driver of beams and braces.
#pragma once

#include "CurveDrivers/FamInstStructuralAttachment.h"
#include "CurveDrivers/StructCurveDriverBase.h"
#include "Pictal/Pick.h"

class FamInstCurveDriver : public StructCurveDriverBase {
    A_CLASS(FamInstCurveDriver)
public:
    FamInstCurveDriver() = default;
    bool isCurvedBeam(const FamilyInstance* inst) const;  // braces too
    bool isVerticalCurvedBeam(const FamilyInstance* inst) const;

    // ---- Where the member lies. Braces, and beams without a sketch plane, lie in a plane that follows from their line.
    bool hasComputedSketchPlane(const FamilyInstance* inst) const override;
    Err getComputedSketchPlaneParams(const FamilyInstance* inst, XYZOut origin, XYZOut normal) const override;
    Err getNormal(const Element* element, XYZ* normal) const override;
    Err computeTrfFromLine(const FamilyInstance* inst, Trf* trf, Arr<Atom>* parents) const override;
    Err getUserRotationOffset(const FamilyInstance* inst, double* offset) const override;

    // ---- What the ends refer to: slots `end` and `end + 2` belong to an end
    ElementId getStructRef(int slot) const { return slot >= 0 && slot < 4 ? m_structRefs[slot] : ElementId(); }
    // Does nothing for parts of the instance and for what it is a part of. -1 clears the slot.
    void setStructRef(FamilyInstance* instance, ElementId id, int slot);
    Err structRefContains(ElementId id, int* end) const;  // in the first slot of an end
    FamInstStructuralAttachment& attachmentData() { return m_attachmentData; }
    const FamInstStructuralAttachment& attachmentData() const { return m_attachmentData; }
    const FamInstStructuralAttachment* attachmentDataPtr() const override { return &m_attachmentData; }
    FamInstStructuralAttachment* attachmentDataPtrFW() override { return &m_attachmentData; }

    // ---- The face at which an end is cut off; a null pick: none. Null for what is no end.
    const Pick* getEndRef(int end) const;
    ElementId getEndRefTypeId(int end) const { return end == 0 || end == 1 ? m_endRefTypeId[end] : ElementId(); }
    void setEndRef(FamilyInstance* instance, int end, const Pick& pick);
    void setEndRefTypeId(int end, ElementId typeId);
    void removeEndRef(int end);

    // ---- How far the geometry stays back from the ends of the curve
    double getSetBack(int end) const { return m_setbacks[checkEnd(end)]; }
    double getStickSetback(int end) const { return m_stickSetbacks[checkEnd(end)]; }  // of the single line; -1: none
    bool getAddCutback(int end) const { return m_bAddCutback[checkEnd(end)]; }
    bool noJoinAtEnd(int end) const override { return (end == 0 || end == 1) && m_noJoinAtEnd[end]; }

    // ---- How the member lies beside the curve. Setters with an equal value change and touch nothing.
    const BeamHJustification::Enum& getBeamHJustification() const { return m_hJustification; }
    const BeamVJustification::Enum& getBeamVJustification() const { return m_vJustification; }
    const BeamOrientation::Enum& getBeamOrientation() const { return m_orientation; }
    Err setBeamHJustification(FamilyInstance* instance, BeamHJustification::Enum justification);
    Err setBeamVJustification(FamilyInstance* instance, BeamVJustification::Enum justification);
    Err setBeamOrientation(FamilyInstance* instance, BeamOrientation::Enum orientation);  // 7: curved beams keep theirs

    // ---- For analysis
    int getSupport(int end) const { return m_support[checkEnd(end)]; }
    Err setSupport(FamilyInstance* instance, int end, int support);

    ElementId getRefLevelId() const { return m_refLevelId; }

protected:
    void initAddCutback(int end, bool addsCutback);

private:
    // The normal of the upright plane in which the member stood so far.
    XYZ reconstructVerticalPlaneNormal(const FamilyInstance* inst) const;
    static int checkEnd(int end);  // reports what is no end, and answers 0 for it

    FamInstStructuralAttachment m_attachmentData;
    double m_setbacks[2] = {0.0, 0.0};
    double m_stickSetbacks[2] = {-1.0, -1.0};
    double m_insertionZ = 0.0;  // what the justifications shift the member by: upwards, and to the side
    double m_insertionS = 0.0;
    double m_insertElevAdjZ = 0.0;
    double m_refLevelElev = 1e30;  // of the reference level when it was last seen
    int m_support[2] = {0, 0};
    ElementId m_structRefs[4];
    ElementId m_refLevelId;
    ElementId m_endRefTypeId[2];
    int m_version = 9;  // of the driver's behaviour: older documents keep theirs
    BeamVJustification::Enum m_vJustification = BeamVJustification::Top;
    BeamHJustification::Enum m_hJustification = BeamHJustification::Origin;
    BeamOrientation::Enum m_orientation = BeamOrientation::Flush;
    bool m_bAddCutback[2] = {false, false};
    bool m_noJoinAtEnd[2] = {false, false};
    Pick m_endRefPicks[2];
};
