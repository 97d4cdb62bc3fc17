// The curve driver of slanted columns. A line is their axis, from the base (end 0) to the top (end 1); at each end a
// plane cuts off their geometry. An end keeps its height above its level, unless it is held by a beam or another
// column.
//
// In joins, 0 and 1 are ends; 2 and 3 are the sides of a member that the column meets along its line.
#pragma once

#include "CurveDrivers/FamInstStructuralAttachment.h"
#include "CurveDrivers/StructCurveDriverBase.h"
#include "Formex/Plane.h"

class FamilyLevelRef;

// Defines a new column along a short vertical line at a point, or along the axis of an existing column.
struct StructColumnCurveDriverCreationOptions {
    SlantedOrVericalColumnType::Enum columnType = SlantedOrVericalColumnType::CT_EndPointDriven;
    XYZ refDir = {0, 0, 1};  // a unit vector; its angle from the basis rotates the column
    XYZ basisForRefDir = {0, 1, 0};
    XYZ origin;
    ElementId refLevelIds[2];  // these two are determined automatically for an existing column
    double refOffsets[2] = {0.0, 0.0};
    bool createFromLive = false;
};

class StructColumnCurveDriver : public StructCurveDriverBase {
    A_CLASS(StructColumnCurveDriver)
public:
    explicit StructColumnCurveDriver(
        SlantedOrVericalColumnType::Enum type = SlantedOrVericalColumnType::CT_EndPointDriven)
        : m_type(type) {}
    // Creates a driver for the column. Returns null, with the column unchanged, if that isn't possible.
    static StructColumnCurveDriver* create(FamilyInstance* column, StructColumnCurveDriverCreationOptions& options);

    SlantedOrVericalColumnType::Enum getColumnType() const { return m_type; }
    void setColumnType(FamilyInstance* column, SlantedOrVericalColumnType::Enum type);
    bool isSlantedColumn() const {
        return m_type == SlantedOrVericalColumnType::CT_AngleDriven ||
               m_type == SlantedOrVericalColumnType::CT_EndPointDriven;
    }
    bool isVerticalColumn() const { return !isSlantedColumn(); }
    double getOrientationAngle() const;  // between the axis and the vertical
    void setVersion(int version) { m_version = version; }

    // ---- Conversion between slanted columns and columns between two levels (ColumnConversion.cpp)
    // A debug mode in which vertical columns have a driver, too.
    static bool areCurveDrivenVerticalColumnsEnabled();
    static Err convertVerticalColumnToSlanted(FamilyInstance* column);
    static Err convertSlantedColumnToVertical(FamilyInstance* column);
    static void updateCurveForVerticalColumns(FamilyInstance* target, const FamilyInstance* source);  // after copying

    // ---- Levels (ColumnConversion.cpp). The stored offset is the one that the end must keep.
    ElementId getRefLevelId(int end) const { return end == 0 || end == 1 ? m_refLevels[end] : ElementId(); }
    void setRefLevelId(FamilyInstance* column, int end, ElementId level);  // the end stays in place
    void setRefLevelId(FamilyInstance* column, int end, const FamilyLevelRef& level);
    double getRefLevelOffset(const FamilyInstance* column, int end) const;  // the current offset of the end
    double getStoredRefLevelOffset(int end) const { return end == 0 || end == 1 ? m_refLevelOffsets[end] : 0.0; }
    void setStoredRefLevelOffset(FamilyInstance* column, int end, double offset);
    // Moves the end. Outside a regeneration, this also detaches it from its join and stores the new offset.
    Err setRefLevelOffset(FamilyInstance* column, int end, double offset, bool isRegenerating);

    // ---- The planes that cut off the geometry; their origins are its ends
    Err setEndPlane(FamilyInstance* column, int end, const XYZ& origin, const XYZ& normal);
    Err getEndPlaneNorm(int end, XYZ* normal) const;
    Err getEndPlaneOrigin(int end, XYZ* origin) const;
    Err getGeometryEnds(XYZ (&ends)[2]) const;

    // ---- The lines for dragging the ends; -1 until their tags are reserved
    int getDragCtrlTag(int end) const { return end == 0 ? m_tagBottomDragCtrl : m_tagTopDragCtrl; }
    void reserveTagsIfNecessary(FamilyInstance* column);
    int findDraggedEnd(int tag) const;  // -1 if the tag belongs to neither end
    Err getUnderlyingRefPlane(const FamilyInstance* column, const SegInPlaneRef& ref, const double* normal,
                              const Plane* sketchPlane, Plane* plane, Arr<Atom>* parents) const override;
    void createControls(const Element* column, ADocument* doc, Arr<ElementId>* created, ElementId viewId,
                        const GView* view, RestrictTempElemCreation restriction) const override;
    Err getAppropriatePick(const Element* column, int index, Owner<Pick>* pick) const override;

    // ---- Joins (ColumnJoins.cpp)
    // Whether the end is determined by a beam, and which end of that beam is joined. Both outputs may be null.
    bool isDrivenByBeam(const FamilyInstance* column, int end, ElementId* beam = nullptr, int* beamEnd = nullptr) const;
    bool isStructJoinedAtEnd(const FamilyInstance* column, int end, bool structRefsOnly) const override;
    Err detachCutSteps(FamilyInstance* column, int end, ElementId keep) const;  // -1: both ends
    Err detachFromJoinedElems(FamilyInstance* column, int end, bool thisEndOnly, bool regenerate) override;
    bool noJoinAtEnd(int) const override { return isVerticalColumn(); }
    double getWidth(const Element* column) const override;  // beams end within it
    void updateAfterJoinChange(Element* column, int end) override;
    Err checkForAttachedStructElems(const Element* column, bool checkOnly, bool* attached) const override;

    const ColumnStructuralAttachment* attachmentDataPtr() const override { return &m_attachmentData; }
    ColumnStructuralAttachment* attachmentDataPtrFW() override { return &m_attachmentData; }
    void clearAttachmentData(FamilyInstance* column, int end) override;
    void visitEmbeddedCells(CellInterfaceVisitor& visitor) const override;

    // ---- The frame: z runs along the column
    Err computeTrfFromLine(const FamilyInstance* column, Trf* trf, Arr<Atom>* parents) const override;
    Err getDirCurveBegDir(const FamilyInstance* column, XYZOut direction) const override;
    bool hasComputedSketchPlane(const FamilyInstance*) const override { return true; }
    Err getComputedSketchPlaneParams(const FamilyInstance* column, XYZOut origin, XYZOut normal) const override;
    int getEndPredefRef(int end) const override { return end == 0 ? 6 : 8; }  // bottom and top

    // ---- Changes of the line. When an end moves, the columns that follow it are updated.
    Err setLineEnds(Element* column, const XYZ& start, const XYZ& end, bool touch = true) override;
    Err setLineEnd(Element* column, int end, const XYZ& point, bool touch = true) override;
    Err setCurveEndParam(Element* column, int end, double param, bool touch = true) override;
    Err setCurveEndParams(Element* column, double start, double end, bool touch = true) override;
    Err changeLineVec(Element* column, const XYZ& vector, bool touch = true) override;
    Err transformCurve(Element* column, const Trf& trf, bool touch = true) override;
    void touchWholeCurveAtoms(Element* column) const override;

    // ---- Regeneration and deletion (ColumnJoins.cpp)
    void getAllAtoms(const Element* column, Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(const Element* column, Arr<RegenStep*>* steps) const override;
    bool propagateStep(const Element* column, const Atom& atom, RegenStepRepository* repository, bool secondPass,
                       int mode) const override;
    void addDeletionParents(const Element* column, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletion(Element* column, UpdateForDeletionArgs* args,
                           const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) override;

protected:
    Err setCurveDriverTrfVecs(const FamilyInstance* column, const XYZ* x, const XYZ* y, const XYZ* z,
                              Trf& trf) const override;
    bool isEndDetermByNbrsImpl(const Element* column, int end, const EndInfo& neighbor) const override;
    bool removeGeomJoinedImpl(Element* column, int end, const EndInfo* joined, kvo::Map<int, Arr<ElementId>>* kept,
                              bool onlyUnattached, kvo::Map<EndInfo, kvo::Set<EndInfo>>* named) const override;
    bool forceEndJoinInWorksetsImpl(const ControlledConstDocAccess&, const Arr<ElementId>&) const override {
        return true;
    }
    Err getAllowedMovePlaneForJoinDragControl(const Element* column, int end, const DBView* view, double* point,
                                              double* normal, bool* staysInPlane) const override;

private:
    // The plane in which the section is drawn: fixed for vertical columns, otherwise dependent on the slant.
    struct SectionFrame {
        bool isUpright;
        double angle;  // about the vertical
    };
    SectionFrame getSectionFrame() const;
    // `turnsSection`: the whole column is moved, and its section turns with it.
    template <class Edit>
    Err editLine(Element* column, bool touch, bool turnsSection, Edit edit);
    void moveEndToStoredOffset(FamilyInstance* column, int end);
    Arr<Atom> getFollowedAtoms(const FamilyInstance* column, int end) const;
    ElementId findMovedColumn(const FamilyInstance* column, int end, const RegenStepRepository& repository) const;
    Owner<RegenStep> makeFollowingStep(const FamilyInstance* column, int end,
                                       const RegenStepRepository& repository) const;
    bool addStepsAfterMove(const FamilyInstance* column, int end, const Atom& atom,
                           RegenStepRepository* repository) const;

    Plane m_endPlanes[2];
    ColumnStructuralAttachment m_attachmentData;
    double m_refLevelOffsets[2] = {0.0, 0.0};
    double m_orientationAngle = 1.570796326794895;
    ElementId m_refLevels[2];
    SlantedOrVericalColumnType::Enum m_type;
    int m_tagBottomDragCtrl = -1;
    int m_tagTopDragCtrl = -1;
    int m_version = 1;  // version of the driver's behaviour; older documents keep theirs
};
