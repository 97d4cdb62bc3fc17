// Places components that don't need a host to be found: at a point, on a level, between two levels, on a work plane, in
// a view, or along a line.
//
//     FreeInstCreator creator(doc, nullptr, type->getId(), true);
//     creator.initialize();
//     creator.setInsertionPoint({2, 3, 0});
//     WeakPointer<FamilyInstance> chair;
//     if (creator.createFamilyInstance(&chair, FreeInstCreator::Permanent) == Err_Success)
//         FreeInstCreator::finishFamilyInstance(doc, chair, FreeInstCreator::Permanent, false);
//
// The family's FamilyPlacementType determines which inputs are needed. With `validate`, all others are rejected.
#pragma once

#include "Family/FamilyEnumerations.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"
#include "Ostrel/WeakPointer.h"
#include "Ostrel/XYZ.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamilyBaseEnumerations.h"

class DBView;
class Family;
class FamilyInstance;
class FamilySymbol;
class GCurve;
class GLine;
class ParamSet;
class Pick;
class PointOnFaceDriver;
class SketchPlane;

class FreeInstCreator {
public:
    // The status of the new instance in the document.
    enum ElementStatus : int {
        Permanent = 0,
        Transient = 1,  // until it is finished as Permanent
        Dummy = 2,      // transient placeholder for an instance about to be placed
    };

    // `view` may be null. The creator must not outlive the document.
    FreeInstCreator(ADocument* doc, const DBView* view, ElementId symbolId, bool validate);
    ~FreeInstCreator();
    FreeInstCreator(const FreeInstCreator&) = delete;
    FreeInstCreator& operator=(const FreeInstCreator&) = delete;

    // Sets defaults: the lowest level or a plane through the origin, and the default values for new instances of the
    // type.
    Err initialize();

    // ---- Input -----------------------------------------------------------------------------------------------------
    void setInsertionPoint(const XYZ& point) { m_insertionPoint = point; }
    void setRefDir(const XYZ& direction) { m_refDir = direction; }
    Err setFlipX(bool flip);
    Err setFlipY(bool flip);
    Err setLevelId(ElementId levelId);
    // If there is no top level, or it equals the base level, the column gets `height` (0: the height in its family).
    // With `levelIsColumnTop`, the base level is used for the top.
    Err setColumnLevelData(ElementId baseLevelId, ElementId topLevelId, bool levelIsColumnTop, double height);
    Err setSketchPlaneId(ElementId sketchPlaneId);
    Err setFreeFamilyHostId(ElementId hostId);  // what the instance is placed on, such as a floor
    Err setStructType(StructuralType::Enum type);
    Err setCurve(GCurve* curve);  // always takes ownership
    // For a point on a curved face.
    Err setCurvedFacePick(const Pick* pick, const XYZ& point);
    // Creates a transient plane on the picked face, which the caller must delete. Null if the face isn't planar.
    SketchPlane* createTempSketchPlane(const Pick* pick);
    // Copies the values of another instance. With null, uses the default values for new instances of the type.
    void requestCopyParams(FamilyInstance* source);
    void allowSlantedColumnCreation();  // from then on, columns are placed along a curve

    FamilyPlacementType::Enum getFamilyPlacementType() const { return m_familyPlacementType; }
    ElementId getSketchPlaneId() const { return m_sketchPlaneId; }
    const XYZ& getUpdatedInsertionPoint() const { return m_insertionPoint; }
    bool canMoveInPlane() const { return m_canMoveInPlane; }

    // ---- Creating the instance -------------------------------------------------------------------------------------
    // Adds the instance to the document without regenerating. Even after an error, `out` may be an instance that is in
    // the document; it is null if nothing is left.
    Err createFamilyInstance(FamilyInstance** out, ElementStatus status);
    Err createFamilyInstance(WeakPointer<FamilyInstance>* out, ElementStatus status);
    // Gives the instance its permanent work plane and regenerates the document unless `suppressRegen` is set.
    static Err finishFamilyInstance(ADocument* doc, WeakPointer<FamilyInstance> instance, ElementStatus status,
                                    bool suppressRegen);

    // ---- In one call (FreeInstCreator_OnFaces.cpp) -----------------------------------------------------------------
    // After an error, the document is unchanged and `out` is null.
    static Err create2dInstanceAtPoint(ADocument* doc, const DBView* view, ElementId symbolId, const XYZ& point,
                                       FamilyInstance** out);
    static Err createPointBasedInstanceOnFace(ADocument* doc, const DBView* view, ElementId symbolId, const Pick& pick,
                                              const XYZ& point, const XYZ& direction, ElementId levelId,
                                              FamilyInstance** out, bool suppressRegen);
    static Err createLineBasedInstanceOnFace(ADocument* doc, const DBView* view, ElementId symbolId, const Pick& pick,
                                             const GLine* line, ElementId levelId, FamilyInstance** out,
                                             bool suppressRegen);
    static bool isValidFor2dInstanceAtPoint(const ADocument* doc, ElementId symbolId);
    static bool isValidForPointBasedInstanceOnFace(const ADocument* doc, ElementId symbolId);
    static bool isValidForLineBasedInstanceOnFace(const ADocument* doc, ElementId symbolId);
    static bool isRefDirValidForPointBasedInstanceOnFace(const ADocument* doc, const Pick& pick, const XYZ& point,
                                                         const XYZ& direction);
    static bool isLineValidForLineBasedInstanceOnFace(const ADocument* doc, const Pick& pick, const GLine* line);
    static bool areViewAndSymbolCompatibleFor2dInstanceAtPoint(const DBView* view, ElementId categoryId);

    // ---- Placement types; Invalid if there is no family ------------------------------------------------------------
    static FamilyPlacementType::Enum getFamilyPlacementType(const Family* family);
    static FamilyPlacementType::Enum getFamilyPlacementType(const FamilySymbol* type);
    static FamilyPlacementType::Enum getFamilyPlacementType(const FamilyInstance* instance);
    static bool isCurveBased(FamilyPlacementType::Enum type);
    static bool isOneLevelBased(FamilyPlacementType::Enum type);

    // ---- Values of new instances (FreeInstCreator_Values.cpp) ------------------------------------------------------
    // Whether new instances can start with the values of an instance of another type.
    static bool canShareInstParamsBetweenTypes(const FamilySymbol* type);
    static bool canShareInstParamsBetweenTypes(const FamilyInstance* instance);
    // See setColumnLevelData.
    static Err setLevelDataInColumn(ADocument* doc, FamilyInstance* column, ElementId baseLevelId, ElementId topLevelId,
                                    bool levelIsColumnTop, double height);

private:
    bool validate() const { return m_validate; }
    bool accepts(std::initializer_list<FamilyPlacementType::Enum> types, const char* warning) const;
    bool isPlacedAlongCurve() const;

    Err createFamilyInstance_(FamilyInstance** out, ElementStatus status);
    Err makeAtPoint(Owner<FamilyInstance>* made);
    Err makeAlongCurve(ElementStatus status, Owner<FamilyInstance>* made);
    Err checkCurve() const;
    Err fillAtPoint(FamilyInstance* instance);
    void fillAlongCurve(FamilyInstance* instance);
    void copyStartValues(FamilyInstance* instance, const FamilyInstance* source) const;
    static Err finishFamilyInstance_(ADocument* doc, const WeakPointer<FamilyInstance>& instance, ElementStatus status,
                                     bool suppressRegen);

    // Called twice. The first pass saves view-dependent values before those of another instance are copied; the second
    // pass restores them.
    Err updateNewElemParams(ADocument* doc, const DBView* view, FamilyInstance* instance, bool secondPass,
                            const ParamSet* source, ParamSet* snapshot) const;
    Err updateDataPerFreeInstType(ADocument* doc, const DBView* view, FamilyInstance* instance, bool secondPass) const;
    void updateWorkPlaneData(FamilyInstance* instance, bool secondPass) const;
    bool keepViewDependentData() const;

    ADocument* m_pDoc;
    const DBView* m_pView;
    ElementId m_symbolId;
    FamilyPlacementType::Enum m_familyPlacementType = FamilyPlacementType::Invalid;
    StructuralType::Enum m_structType = StructuralType::NonStructural;
    bool m_validate;
    bool m_canMoveInPlane = true;
    bool m_copyParams = false;
    bool m_levelIsColumnTop = false;
    bool m_flipX = false;
    bool m_flipY = false;
    XYZ m_insertionPoint;
    XYZ m_refDir;
    ElementId m_sketchPlaneId;
    ElementId m_initialPlaneId;  // created by initialize; deleted with the creator unless it is in use
    ElementId m_freeFamilyHostId;
    ElementId m_levelId;
    ElementId m_topLevelId;
    double m_columnHeight = -1.0;
    FamilyInstance* m_pCopyParamsSource = nullptr;
    Owner<PointOnFaceDriver> m_oPointOnFaceDriver;
    Owner<GCurve> m_oCurve;
};

// Whether the instance is annotation that belongs to one view. Flat components in a solid family don't.
bool needsOwnerView(const ADocument* doc, const FamilyInstance* instance);
