// The curve driver of beams and braces.
#pragma once

#include "CurveDrivers/FamInstStructuralAttachment.h"
#include "CurveDrivers/StructCurveDriverBase.h"
#include "Pictal/Pick.h"

#include <array>

class Face;
class Family;
class GGroup;
class Geometry;
class Outline;
class SetbackInfo;
class Surface;
struct EndSetback;

class FamInstCurveDriver : public StructCurveDriverBase {
    A_CLASS(FamInstCurveDriver)
public:
    FamInstCurveDriver() = default;
    bool isCurvedBeam(const FamilyInstance* inst) const;  // includes braces
    bool isVerticalCurvedBeam(const FamilyInstance* inst) const;

    // ---- Frame (FramingFrame.cpp). Braces, and beams without a sketch plane, have a plane computed from their line.
    bool hasComputedSketchPlane(const FamilyInstance* inst) const override;
    Err getComputedSketchPlaneParams(const FamilyInstance* inst, XYZOut origin, XYZOut normal) const override;
    Err dissociateFromSketchPlane(FamilyInstance* inst);
    Err computeTrfFromLine(const FamilyInstance* inst, Trf* trf, Arr<Atom>* parents) const override;
    Err getUserRotationOffset(const FamilyInstance* inst, double* offset) const override;
    // Updates the stored offsets caused by the old justifications: upwards, and to the side.
    void computeInsertion(FamilyInstance* inst);
    double getInsertionZ() const { return m_insertionZ; }
    double computeInsertionZ(const FamilyInstance* inst, BeamVJustification::Enum justification) const;
    double computeInsertionS(const FamilyInstance* inst, BeamHJustification::Enum justification) const;
    // The box of the member's section (see SectionBox.h), and the origin of its type; each may be null.
    static Err getFamDefinitionBBoxAndOrigin(const FamilyInstance* inst, Outline* box, XYZOut origin);

    // ---- The driving curve (FamInstCurveDriver_Curve.cpp)
    // An end that is moved away from its support or its sketch plane is detached from it (MemberDetachment.cpp).
    Err setLineEnds(Element* element, const XYZ& start, const XYZ& end, bool touch = true) override;
    // Moves one end. If it leaves the sketch plane, the member is detached from the plane, with an optional warning.
    Err setCurveEnd(FamilyInstance* inst, int end, const XYZ& point, bool warnOnDetach);
    Err leaveSketchPlaneUnlessIn(FamilyInstance* inst, const XYZ& point, bool warn);
    // Rotates and scales the curve about its other end. Without a normal, that of the member's own plane is used. On
    // failure the curve stays unchanged.
    Err transformCurveForNewEnd(const FamilyInstance* inst, GCurve* curve, int end, const XYZ& newEnd,
                                const XYZ* normal) const;
    Err regenForSketchPlane(Element* element) override;
    // If the level is null, uses the default one if requested, otherwise none. Without a sketch plane, that is the
    // level closest to the lower end.
    void setRefLevelId(FamilyInstance* inst, ElementId levelId, bool useDefault);
    void updateRefLevelElev(FamilyInstance* inst);
    double getRefLevelElev() const { return m_refLevelElev; }  // as last read; 1e30 if never

    // ---- Shape (FramingGeometry.cpp)
    double getWidth(const Element* element) const override;
    void getCenterLineEnds(const Element* element, XYZ* start, XYZ* end) const override;
    Err getCutLength(const FamilyInstance* inst, double* length) const;      // of the solid, along the member
    Err getRoundedLength(const FamilyInstance* inst, double* length) const;  // as shown in schedules
    // Rounds the length as specified by the family, with the same result from both ends. `setback` is adjusted at
    // `end`.
    void roundLength(const FamilyInstance* inst, const Family& family, int end, double* length, double* setback) const;
    static double getJoinCutback(const FamilyInstance* inst, int end);  // the gap where it is cut at a join
    // The curve of a curved member in its own frame, and the direction perpendicular to its bend. Both fail for
    // straight members.
    Err getBendCurve(const FamilyInstance* inst, Owner<GCurve>& curve) const;
    Err getBendDirection(const FamilyInstance* inst, XYZOut direction) const;
    // For a vertical arch: 1 if its section is upside down.
    Err getVerticalCurvedBeamTopSide(const FamilyInstance* inst, int* side) const;
    // The member's bounding box. Edges: top left, top right, bottom left and bottom right, seen from the start. Faces:
    // top, right, bottom, left, start and end. With `boundByRealGeometry`, the edges end with the solid.
    Err getBoundingCurves(const FamilyInstance* inst, OwnerArr<GCurve>* curves, bool boundByRealGeometry) const;
    Err getBoundingSurfaces(const FamilyInstance* inst, OwnerArr<Surface>* surfaces) const;
    Err getBoundingFaces(const FamilyInstance* inst, Geometry* geometry, Arr<const Face*>* faces) const;
    Err boundCurveByRealGeomEnd(const FamilyInstance* inst, int end, GCurve* curve) const;
    FailureDefinitionId getInaccurateCurveIDS(const Element* element) const override;

    // ---- Elements that support the ends: up to two per end. The second slot of an end is its first slot plus two.
    static std::array<int, 2> getCarrierSlots(int end) { return {end, end + 2}; }
    ElementId getStructRef(int slot) const { return slot >= 0 && slot < 4 ? m_structRefs[slot] : ElementId(); }
    std::array<ElementId, 2> getCarriers(int end) const;
    bool hasCarrier(int end) const;
    bool isCarriedBy(ElementId id, int end) const;
    // Ignores nested parts of the instance and the instance that contains it. -1 clears the slot.
    void setStructRef(FamilyInstance* instance, ElementId id, int slot);
    Err structRefContains(ElementId id, int* end) const;  // checks the first slot of each end
    Err structDetachEnd(int slotOrEnd, bool* changed) override;
    Err getReferencedElements(int end, Arr<ElementId>& ids) const override;
    bool isStructJoinedAtEnd(const FamilyInstance* inst, int end, bool structRefsOnly) const override;
    void clearAttachmentData(FamilyInstance* inst, int end) override;
    FamInstStructuralAttachment& attachmentData() { return m_attachmentData; }
    const FamInstStructuralAttachment& attachmentData() const { return m_attachmentData; }
    const FamInstStructuralAttachment* attachmentDataPtr() const override { return &m_attachmentData; }
    FamInstStructuralAttachment* attachmentDataPtrFW() override { return &m_attachmentData; }

    // ---- Joins (FramingEnds/FramingJoins.cpp). Ends are 0 and 1.
    // The curve-driven columns at an end of a beam, and their joined ends; `ends` may be null.
    void getCurveJoinedColumns(const FamilyInstance* inst, int end, Arr<ElementId>* ids, Arr<int>* ends) const;
    bool hasCurveJoinedColumns(const FamilyInstance* inst, int end) const;
    bool hasStructEndJoin(const FamilyInstance* inst, int end) const;
    bool isPrimaryBeamInColumnJoin(const FamilyInstance* inst, int end) const;  // whether the columns there follow it
    bool isAttachedToVerticalColumn(const FamilyInstance* inst, int end) const override;
    // The line between two mitred members at the joint, and whether this member is one of them.
    static Err checkMiterAtJoin(const FamilyInstance* inst, int end, bool* isMiter, XYZ points[2], bool* involved);
    // Framing ends that refer to the member.
    static void getStructJoinChildren(const ADocument* doc, const FamilyInstance* inst, Arr<EndInfo>& children);
    static bool isStructJoinViable(const Element* first, const Element* second, bool checkAutojoin, bool checkVertical);
    Err setNoJoinAtEnd(FamilyInstance* inst, int end, bool noJoin);
    bool noJoinAtEnd(int end) const override;
    int getAutoJoinPriority(const Element* element, const Element* other) const override;
    void updateAfterJoinChange(Element* element, int end) override;

    // Elements that meet an end without a curve join (JoinCleanup/FramingGeomJoins.cpp), as recorded by the clean-up of
    // its solid.
    bool getGeomJoinedToAtEnd(const Element* element, int end, Arr<EndInfo>* joined) const override;
    bool hasGeomJoinedRef(const Element* element, kvo::Map<int, Arr<ElementId>>* ignored = nullptr) const override;

    // ---- Ends that follow their supports (FramingEnds/FramingEndMoves.cpp)
    // How far an end must move. Err_Failure if it can't move there, or if the join can't be kept. A valid `joinedId` is
    // used instead of the first element that the end refers to. With `checkOnly`, no failure is posted.
    Err getEndMoveBasedOnJoin(const FamilyInstance* inst, int end, bool useAttachment, XYZ* move, ElementId joinedId,
                              bool checkOnly) const;
    Err regenForAttachedStructElem(Element* element, int end, bool useAttachment, bool* nothingDone,
                                   const Arr<ElementId>* candidates) override;
    Err checkForAttachedStructElems(const Element* element, bool checkOnly, bool* attached) const override;

    // ---- Set-backs (FramingEnds/EndSetback.cpp)
    void resetSetback(FamilyInstance* inst, int end);
    // The largest set-back from all elements at the end, and the element that causes it. Each output may be null.
    ElementId getOtherElementAtJoinForSetback(const FamilyInstance* inst, int end, double* setback, double* stick,
                                              bool* fromEndRef) const;
    // The set-back from a single element, based on the outlines of both. Err_NotFound: both are straight, so the other
    // overload applies.
    Err computeSetback(const FamilyInstance* inst, int end, ElementId other, double* setback, double* stick) const;
    static Err computeSetbackData(SetbackInfo& member, SetbackInfo& joined, int end, double* setback, double* stick);
    EndSetback computeSetback(const FamilyInstance* inst, int end, ElementId other) const;

    // ---- The face that cuts off an end (FramingEnds/EndReferences.cpp); a null pick means none. Null if `end` is
    // invalid.
    static bool canSetEndRef(const FamilyInstance* inst, int end);
    static bool isEndReferencePickValid(const FamilyInstance* inst, const Pick& pick, int end);
    // Whether the other element refers to the instance, directly or indirectly.
    static bool isEndReferenceOf(const FamilyInstance* inst, ElementId other, bool directOnly);
    bool isEndPick(const Element* element, const Pick& pick, int* end) const override;
    void postStructInvalidPlaneError(const FamilyInstance* inst) const;
    const Pick* getEndRef(int end) const;
    ElementId getEndRefTypeId(int end) const { return end == 0 || end == 1 ? m_endRefTypeId[end] : ElementId(); }
    void setEndRef(FamilyInstance* instance, int end, const Pick& pick);
    void setEndRefTypeId(int end, ElementId typeId);
    void removeEndRef(int end);

    // ---- Distance between the geometry and the ends of the curve
    double getSetBack(int end) const { return m_setbacks[checkEnd(end)]; }
    double getStickSetback(int end) const { return m_stickSetbacks[checkEnd(end)]; }  // of the line symbol; -1: none
    bool getAddCutback(int end) const { return m_bAddCutback[checkEnd(end)]; }
    void initAddCutback(int end, bool addsCutback);  // doesn't touch atoms

    // ---- Position of the member relative to the curve. Setting an equal value does nothing.
    const BeamHJustification::Enum& getBeamHJustification() const { return m_hJustification; }
    const BeamVJustification::Enum& getBeamVJustification() const { return m_vJustification; }
    const BeamOrientation::Enum& getBeamOrientation() const { return m_orientation; }
    Err setBeamHJustification(FamilyInstance* instance, BeamHJustification::Enum justification);
    Err setBeamVJustification(FamilyInstance* instance, BeamVJustification::Enum justification);
    // Err_NotApplicable for curved beams, which keep their orientation.
    Err setBeamOrientation(FamilyInstance* instance, BeamOrientation::Enum orientation);

    // ---- For analysis
    int getSupport(int end) const { return m_support[checkEnd(end)]; }
    Err setSupport(FamilyInstance* instance, int end, int support);

    ElementId getRefLevelId() const { return m_refLevelId; }

    // ---- The version whose behaviour the member keeps
    static constexpr int kConcreteJoinVersion = 4;  // from this version on, ConcreteJoinGSteps clean up its ends
    int getVersion() const { return m_version; }
    void setVersion(FamilyInstance* instance, int version);

    // ---- Regeneration and deletion (FramingDriver_Steps.cpp)
    void getAllAtoms(const Element* element, Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(const Element* element, Arr<RegenStep*>* steps) const override;
    bool propagateStep(const Element* element, const Atom& atom, RegenStepRepository* repository, bool secondPass,
                       int mode) const override;  // FramingEnds/FramingPropagation.cpp
    void appendEndParamByIntStepParents(const ControlledConstDocAccess& doc, ElementId element, int end,
                                        const Arr<ElementId>& neighbors, Arr<Atom>* parents) const override;
    void addDeletionParents(const Element* element, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletion(Element* element, UpdateForDeletionArgs* args,
                           const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) override;
    void visitEmbeddedCells(CellInterfaceVisitor& visitor) const override;
    void createControls(const Element* element, ADocument* doc, Arr<ElementId>* created, ElementId viewId,
                        const GView* shown,
                        RestrictTempElemCreation restriction) const override;  // FramingControls.cpp
    // The curve and its control points; null if it has none.
    Owner<GGroup> generateGraphicsForControlData(const Element* inst) const;

protected:
    void onCurveReplaced(Element* element, const GCurve& former) override;
    bool addGeomJoinedImpl(Element* element, int end, ElementId other, int otherEnd, bool joinGeometry, bool skip,
                           kvo::Map<EndInfo, kvo::Set<EndInfo>>* removed) const override;
    bool getGeomJoinsAtEndImpl(const Element* element, int end, Arr<EndInfo>* joined) const override;
    bool removeGeomJoinedImpl(Element* element, int end, const EndInfo* joined, kvo::Map<int, Arr<ElementId>>* kept,
                              bool onlyUnattached, kvo::Map<EndInfo, kvo::Set<EndInfo>>* named) const override;
    bool shouldPreferMidJoinImpl(const Element* element) const override;
    bool shouldPreferSilentUnjoinImpl(const Element* element, int end) const override;
    bool shouldUnjoinEndInAutojoinImpl(const Element* element, int end, const Element* other,
                                       kvo::Set<ElementId>* processed, Arr<Element*>* toUnjoin,
                                       Arr<int>* theirEnds) const override;
    bool forceEndJoinInWorksetsImpl(const ControlledConstDocAccess& doc, const Arr<ElementId>& ids) const override;
    Err getAllowedMovePlaneForJoinDragControl(const Element* element, int end, const DBView* view, double* point,
                                              double* normal, bool* staysInPlane) const override;
    Err getCenterCurveImpl(const Element* element, Owner<GCurve>& out, VCurveShiftDir::Enum vertical,
                           HCurveShiftDir::Enum horizontal) const override;
    Err setCurveDriverTrfVecs(const FamilyInstance* inst, const XYZ* x, const XYZ* y, const XYZ* z,
                              Trf& trf) const override;

private:
    void leaveUnreached(FamilyInstance* inst, const XYZ& formerStart, const XYZ& formerEnd);
    // The normal of the vertical plane that the member was in before.
    Err reconstructVerticalPlaneNormal(const FamilyInstance* inst, XYZ* normal) const;
    bool addEndStep(const FamilyInstance* inst, int end, Arr<RegenStep*>* steps) const;
    static int checkEnd(int end);  // warns and returns 0 if `end` is invalid

    FamInstStructuralAttachment m_attachmentData;
    double m_setbacks[2] = {0.0, 0.0};
    double m_stickSetbacks[2] = {-1.0, -1.0};
    double m_insertionZ = 0.0;  // offsets of the justifications: upwards, and to the side
    double m_insertionS = 0.0;
    double m_insertElevAdjZ = 0.0;
    double m_refLevelElev = 1e30;  // elevation of the reference level when last read
    int m_support[2] = {0, 0};
    ElementId m_structRefs[4];
    ElementId m_refLevelId;
    ElementId m_endRefTypeId[2];
    int m_version = 9;  // version of the driver's behaviour; older documents keep theirs
    BeamVJustification::Enum m_vJustification = BeamVJustification::Top;
    BeamHJustification::Enum m_hJustification = BeamHJustification::Origin;
    BeamOrientation::Enum m_orientation = BeamOrientation::Flush;
    bool m_bAddCutback[2] = {false, false};
    bool m_noJoinAtEnd[2] = {false, false};
    Pick m_endRefPicks[2];
};
