// Common to framing and columns. They have three curves, each derived from the previous one: the driving curve drawn by
// the user, the location curve (with the offsets of its ends), and the insertion curve, along which the family's
// geometry is placed (with its justification). The cross-section can be rotated about the member.
#pragma once

#include "CurveDrivers/GenFamInstCurveDriver.h"
#include "TovelDB/Families/FamilyBaseEnumerations.h"

class FamInstStructuralAttachment;

class StructCurveDriverBase : public GenFamInstCurveDriver {
    A_CLASS(StructCurveDriverBase)
public:
    ~StructCurveDriverBase() override = 0;

    // ---- The derived curves; without its own, the member uses the driving curve
    const GCurve* getInsertionCurve() const;
    const GCurve* getLocationCurve() const;
    const GCurve* getStoredInsertionCurve() const { return m_oInsertionCurve.get(); }  // null if there is none
    void setInsertionCurve(Owner<GCurve> curve);
    void setLocationCurve(Owner<GCurve> curve);

    // ---- The frame of a member: x along the line, z normal to its plane, rotated by the cross-section rotation
    Err computeTrfFromLine(const FamilyInstance* inst, Trf* trf, Arr<Atom>* parents) const override;
    // If `normal` is null, the normal of the member's plane is used.
    Err computeTrfFromLineForSketchPlane(const FamilyInstance* inst, Trf* trf, const XYZ* normal) const;
    virtual Err getDirCurveBegDir(const FamilyInstance* inst, XYZOut direction) const;

    // ---- The rotation of the cross-section, in radians
    double getRotation() const { return m_rotation; }
    // The line of a vertical beam or brace doesn't determine a plane, so the member itself is rotated if `turnVertical`
    // is set.
    Err setRotation(FamilyInstance* inst, double angle, bool turnVertical);
    // The rotation as shown to users, without the offset that the driver adds for some orientations.
    double getUserRotationValue(const FamilyInstance* inst) const;
    Err setUserRotationValue(FamilyInstance* inst, double value, bool turnVertical);
    virtual Err getUserRotationOffset(const FamilyInstance* inst, double* offset) const;
    Err rotTrfAfterFlipIfRequired(FamilyInstance* inst);

    // ---- Attachments of the ends (FramingEnds/EndAttachment.cpp)
    virtual const FamInstStructuralAttachment* attachmentDataPtr() const = 0;
    virtual FamInstStructuralAttachment* attachmentDataPtrFW() = 0;
    virtual void clearAttachmentData(FamilyInstance* inst, int end) = 0;
    // Removes an end from its join (-1: no specific end) and, unless `thisEndOnly` is set, the member from all its
    // joins.
    virtual Err detachFromJoinedElems(FamilyInstance* inst, int end, bool thisEndOnly, bool regenerate);
    virtual bool isStructJoinedAtEnd(const FamilyInstance* inst, int end, bool structRefsOnly) const;
    virtual Err getReferencedElements(int end, Arr<ElementId>& ids) const;
    // Searches the elements at the end for a column; `found` may be null.
    virtual bool isAttachedToColumn(const FamilyInstance* inst, int end, ElementId* found) const;
    virtual bool isAttachedToVerticalColumn(const FamilyInstance*, int /*end*/) const { return false; }
    bool isAttachedToBeam(const FamilyInstance* inst, int end, ElementId* found) const;
    bool isAttachedToBrace(const FamilyInstance* inst, int end, ElementId* found) const;
    bool isAttachedToWall(const FamilyInstance* inst, int end, ElementId* found) const;
    // The curve of the first element at the end that has one; `curve` owns it. Null if the end is free.
    GCurve* getReferencedElementsCurve(const FamilyInstance* inst, int end, Owner<GCurve>& curve,
                                       ElementId* found) const;
    // The position of an end along another element, measured from that element's end `refEnd`. For slanted columns and
    // walls it is a height above their level. If `refId` is null, the element that the end is attached to is used. With
    // `clampToCurve`, positions beyond the other element are moved to its end.
    static Err calcAttachmentDistance(const FamilyInstance* inst, int end, ElementId refId, double& distance,
                                      double& ratio, int& refEnd, bool clampToCurve, bool useStoredRefEnd);
    Err updateDistanceRatioInformation(FamilyInstance* inst, int end);  // in the member's record

    // Called for framing when the supporting element has moved: moves the end there, or checks both ends.
    virtual Err regenForAttachedStructElem(Element*, int /*end*/, bool /*useAttachment*/, bool* /*nothingDone*/,
                                           const Arr<ElementId>* /*candidates*/) {
        return Err_Success;
    }
    virtual Err checkForAttachedStructElems(const Element*, bool /*checkOnly*/, bool* /*attached*/) const {
        return Err_Success;
    }

    // CurveDriver
    void getElemJoinsAtEndForJoinDragControl(ADocument* doc, const Element* element, int end, Arr<EndInfo>* ends,
                                             bool withoutBraces) const override;
    Err getAppropriatePick(const Element* element, int index, Owner<Pick>* pick) const override;
    Err getAllowedMovePlaneForCommonControl(const Element* element, int end, const DBView* view, double* point,
                                            double* normal, bool* staysInPlane) const {
        return getAllowedMovePlaneForJoinDragControl(element, end, view, point, normal, staysInPlane);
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
    // A step that depends on the parameters for the position along the other member.
    static Owner<RegenStep> makeAttachmentStep(const FamilyInstance& inst, int end);
    // Derived drivers provide the origin and the order of the axes (null: unchanged).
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
