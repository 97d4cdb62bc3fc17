// The curve driver of columns that lean. A line is their axis, from the base (end 0) to the top (end 1); at each end a
// plane cuts their geometry off. An end keeps its height above its level, unless a beam or another column holds it.
//
// Ends of joins are 0 and 1, or 2 and 3 for the sides of a member that the column meets along its line.
#pragma once

#include "CurveDrivers/FamInstStructuralAttachment.h"
#include "CurveDrivers/StructCurveDriverBase.h"
#include "Formex/Plane.h"

class FamilyLevelRef;

// How a column begins: along a short upright line at a point, or along the axis of a column that already stands.
struct StructColumnCurveDriverCreationOptions {
    SlantedOrVericalColumnType::Enum columnType = SlantedOrVericalColumnType::CT_EndPointDriven;
    XYZ refDir = {0, 0, 1};  // a unit vector; the angle from it to the basis turns the column
    XYZ basisForRefDir = {0, 1, 0};
    XYZ origin;
    ElementId refLevelIds[2];  // these two are found for a column that stands
    double refOffsets[2] = {0.0, 0.0};
    bool createFromLive = false;
};

class StructColumnCurveDriver : public StructCurveDriverBase {
    A_CLASS(StructColumnCurveDriver)
public:
    explicit StructColumnCurveDriver(
        SlantedOrVericalColumnType::Enum type = SlantedOrVericalColumnType::CT_EndPointDriven)
        : m_type(type) {}
    // Gives a column its driver; null, with the column as it was, when it cannot.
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

    // ---- Between columns that lean and columns that stand between two levels (ColumnConversion.cpp)
    // A developers' switch: vertical columns have a driver too.
    static bool areCurveDrivenVerticalColumnsEnabled();
    static Err convertVerticalColumnToSlanted(FamilyInstance* column);
    static Err convertSlantedColumnToVertical(FamilyInstance* column);
    static void updateCurveForVerticalColumns(FamilyInstance* target, const FamilyInstance* source);  // after copying

    // ---- Levels (ColumnConversion.cpp). The stored offset is the one that the end is to keep.
    ElementId getRefLevelId(int end) const { return end == 0 || end == 1 ? m_refLevels[end] : ElementId(); }
    void setRefLevelId(FamilyInstance* column, int end, ElementId level);  // the end stays where it is
    void setRefLevelId(FamilyInstance* column, int end, const FamilyLevelRef& level);
    double getRefLevelOffset(const FamilyInstance* column, int end) const;  // of the end as it stands
    double getStoredRefLevelOffset(int end) const { return end == 0 || end == 1 ? m_refLevelOffsets[end] : 0.0; }
    void setStoredRefLevelOffset(FamilyInstance* column, int end, double offset);
    // Moves the end. Asked by the user, it also leaves its join and keeps the new offset.
    Err setRefLevelOffset(FamilyInstance* column, int end, double offset, bool isRegenerating);

    // ---- The planes that end the geometry; their origins are its ends
    Err setEndPlane(FamilyInstance* column, int end, const XYZ& origin, const XYZ& normal);
    Err getEndPlaneNorm(int end, XYZ* normal) const;
    Err getEndPlaneOrigin(int end, XYZ* origin) const;
    Err getGeometryEnds(XYZ (&ends)[2]) const;

    // ---- The lines by which the ends are dragged; -1 until their tags are reserved
    int getDragCtrlTag(int end) const { return end == 0 ? m_tagBottomDragCtrl : m_tagTopDragCtrl; }
    void reserveTagsIfNecessary(FamilyInstance* column);
    int findDraggedEnd(int tag) const;  // -1: no end has it
    Err getUnderlyingRefPlane(const FamilyInstance* column, const SegInPlaneRef& ref, const double* normal,
                              const Plane* sketchPlane, Plane* plane, Arr<Atom>* parents) const override;
    void createControls(const Element* column, ADocument* doc, Arr<ElementId>* created, ElementId viewId,
                        const GView* view, RestrictTempElemCreation restriction) const override;
    Err getAppropriatePick(const Element* column, int index, Owner<Pick>* pick) const override;

    // ---- Joins (ColumnJoins.cpp)
    // Whether a beam says where the column ends: which one, and at which of its ends. Both outputs may be null.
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

    // ---- Changes of the line. An end that has moved says so to the columns that follow it.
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
                              bool flag, kvo::Map<EndInfo, kvo::Set<EndInfo>>* named) const override;
    bool forceEndJoinInWorksetsImpl(const ControlledConstDocAccess&, const Arr<ElementId>&) const override {
        return true;
    }
    Err getAllowedMovePlaneForJoinDragControl(const Element* column, int end, const DBView* view, double* point,
                                              double* normal, bool* flag) const override;

private:
    // The plane in which the section is drawn: fixed for an upright column, else as the column leans.
    struct SectionFrame {
        bool isUpright;
        double angle;  // about the vertical
    };
    SectionFrame getSectionFrame() const;
    template <class Edit>
    Err editLine(Element* column, bool touch, Edit edit);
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
    int m_version = 1;  // of the driver's behaviour: older documents keep theirs
};
