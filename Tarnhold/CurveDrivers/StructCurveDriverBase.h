// What framing and columns have in common. Three curves lie behind one another: the driving curve that the user drew,
// the location curve (with the offsets of its ends), and the insertion curve, along which the family's geometry stands
// (justified). The cross-section turns about the member.
#pragma once

#include "CurveDrivers/GenFamInstCurveDriver.h"
#include "TovelDB/Families/FamilyBaseEnumerations.h"

class FamInstStructuralAttachment;

class StructCurveDriverBase : public GenFamInstCurveDriver {
    A_CLASS(StructCurveDriverBase)
public:
    ~StructCurveDriverBase() override = 0;

    // ---- The derived curves: the driving curve while the member has none of its own
    const GCurve* getInsertionCurve() const;
    const GCurve* getLocationCurve() const;
    const GCurve* getStoredInsertionCurve() const { return m_oInsertionCurve.get(); }  // null: none
    void setInsertionCurve(Owner<GCurve> curve);
    void setLocationCurve(Owner<GCurve> curve);

    // ---- The frame of a member: x along the line, z across its plane, turned by the rotation
    Err computeTrfFromLine(const FamilyInstance* inst, Trf* trf, Arr<Atom>* parents) const override;
    // Without a normal, that of the member's plane counts.
    Err computeTrfFromLineForSketchPlane(const FamilyInstance* inst, Trf* trf, const XYZ* normal) const;
    virtual Err getDirCurveBegDir(const FamilyInstance* inst, XYZOut direction) const;

    // ---- The rotation of the cross-section, in radians
    double getRotation() const { return m_rotation; }
    // An upright beam or brace has no plane that its line tells, so it is turned itself if `turnVertical`.
    Err setRotation(FamilyInstance* inst, double angle, bool turnVertical);
    // What users see: without what the driver adds for members that stand otherwise.
    double getUserRotationValue(const FamilyInstance* inst) const;
    Err setUserRotationValue(FamilyInstance* inst, double value, bool turnVertical);
    virtual Err getUserRotationOffset(const FamilyInstance* inst, double* offset) const;
    Err rotTrfAfterFlipIfRequired(FamilyInstance* inst);

    // ---- What the ends are attached to, and where along it (FramingEnds/EndAttachment.cpp)
    virtual const FamInstStructuralAttachment* attachmentDataPtr() const = 0;
    virtual FamInstStructuralAttachment* attachmentDataPtrFW() = 0;
    virtual void clearAttachmentData(FamilyInstance* inst, int end) = 0;
    // Takes an end out of its join (-1: none in particular) and, unless only this end is to go, the member out of all.
    virtual Err detachFromJoinedElems(FamilyInstance* inst, int end, bool thisEndOnly, bool regenerate);
    virtual bool isStructJoinedAtEnd(const FamilyInstance* inst, int end, bool structRefsOnly) const;
    virtual Err getReferencedElements(int end, Arr<ElementId>& ids) const;
    // The first other element at the end that is one; `found` may be null.
    virtual bool isAttachedToColumn(const FamilyInstance* inst, int end, ElementId* found) const;
    virtual bool isAttachedToVerticalColumn(const FamilyInstance*, int /*end*/) const { return false; }
    bool isAttachedToBeam(const FamilyInstance* inst, int end, ElementId* found) const;
    bool isAttachedToBrace(const FamilyInstance* inst, int end, ElementId* found) const;
    bool isAttachedToWall(const FamilyInstance* inst, int end, ElementId* found) const;
    // The curve of the first element at the end that has one; the owner holds it. Null: the end is free.
    GCurve* getReferencedElementsCurve(const FamilyInstance* inst, int end, Owner<GCurve>& curve,
                                       ElementId* found) const;
    // Where an end sits along another element, from whose end `refEnd` it is measured; along columns that lean and
    // along walls it is a height above their level. The null id: what the end is attached to. With `clampToCurve` ends
    // beyond the other element count as at its end.
    static Err calcAttachmentDistance(const FamilyInstance* inst, int end, ElementId refId, double& distance,
                                      double& ratio, int& refEnd, bool clampToCurve, bool useStoredRefEnd);
    Err updateDistanceRatioInformation(FamilyInstance* inst, int end);  // in the member's record

    // What framing does when that has moved: moves the end there, or checks both ends.
    virtual Err regenForAttachedStructElem(Element*, int /*end*/, bool, bool* /*nothingDone*/, const Arr<ElementId>*) {
        return Err_Success;
    }
    virtual Err checkForAttachedStructElems(const Element*, bool, bool*) const { return Err_Success; }

    // CurveDriver
    void getElemJoinsAtEndForJoinDragControl(ADocument* doc, const Element* element, int end, Arr<EndInfo>* ends,
                                             bool withoutBraces) const override;
    Err getAppropriatePick(const Element* element, int index, Owner<Pick>* pick) const override;
    Err getAllowedMovePlaneForCommonControl(const Element* element, int end, const DBView* view, double* point,
                                            double* normal, bool* flag) const {
        return getAllowedMovePlaneForJoinDragControl(element, end, view, point, normal, flag);
    }
    int getAutoJoinPriority(const Element* element, const Element* other) const override;
    void getAllAtoms(const Element* element, Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const override;
    void addDeletionParents(const Element* element, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletion(Element* element, UpdateForDeletionArgs* args,
                           const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) override;
    void dumpCurveDriver(ADumpContext& out) const override;

protected:
    StructCurveDriverBase();
    bool isAttachedTo(const FamilyInstance* inst, int end, StructuralType::Enum type, ElementId* found) const;
    // Where along another member the end sits: changes with the parameters that say so.
    static Owner<RegenStep> makeAttachmentStep(const FamilyInstance& inst, int end);
    // The driver says where the origin lies, and which of the axes (null: as it is) is which.
    virtual Err setCurveDriverTrfVecs(const FamilyInstance* inst, const XYZ* x, const XYZ* y, const XYZ* z,
                                      Trf& trf) const = 0;

private:
    static GCurve* getCurveFromReferencedElement(const FamilyInstance* inst, ElementId id, Owner<GCurve>& curve);
    static void getStructJoinsAndChildrenForFraming(const ADocument* doc, const EndInfo& end, kvo::Set<EndInfo>& found);
    bool turnAboutUprightLine(FamilyInstance* inst, double angle, Err* err) const;

    double m_rotation = 0.0;
    Owner<GCurve> m_oInsertionCurve;
    Owner<GCurve> m_oLocationCurve;
};
