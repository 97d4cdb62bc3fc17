// Places a component that needs no search for a host: at a point, on a level, between two levels, on a work plane, in a
// view, or along a line.
//
//     FreeInstCreator creator(doc, nullptr, type->getId(), true);
//     creator.initialize();
//     creator.setInsertionPoint({2, 3, 0});
//     WeakPointer<FamilyInstance> chair;
//     if (creator.createFamilyInstance(&chair, FreeInstCreator::Permanent) == Err_Success)
//         FreeInstCreator::finishFamilyInstance(doc, chair, FreeInstCreator::Permanent, false);
//
// How the family is placed (FamilyPlacementType) says what must be given. A creator that validates refuses the rest.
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
    // How the new instance enters the document.
    enum ElementStatus : int {
        Permanent = 0,  // to stay
        Transient = 1,  // until it is finished as a permanent one
        Dummy = 2,      // transient, standing in for what is about to be placed
    };

    // The view may be null. The creator must not outlive the document.
    FreeInstCreator(ADocument* doc, const DBView* view, ElementId symbolId, bool validate);
    ~FreeInstCreator();
    FreeInstCreator(const FreeInstCreator&) = delete;
    FreeInstCreator& operator=(const FreeInstCreator&) = delete;

    // The lowest level or a plane through the origin, and the values that new instances of the type start with.
    Err initialize();

    // ---- What is to be placed, and where ---------------------------------------------------------------------------
    void setInsertionPoint(const XYZ& point) { m_insertionPoint = point; }
    void setRefDir(const XYZ& direction) { m_refDir = direction; }
    Err setFlipX(bool flip);
    Err setFlipY(bool flip);
    Err setLevelId(ElementId levelId);
    // Without a top level, or with the same one twice, the column has the height; 0: that of its family. With the flag
    // the first level is that of its top.
    Err setColumnLevelData(ElementId baseLevelId, ElementId topLevelId, bool levelIsColumnTop, double height);
    Err setSketchPlaneId(ElementId sketchPlaneId);
    Err setFreeFamilyHostId(ElementId hostId);  // what the instance stands on, such as a floor
    Err setStructType(StructuralType::Enum type);
    Err setCurve(GCurve* curve);  // taken over in every case
    // A point on a face that is not flat.
    Err setCurvedFacePick(const Pick* pick, const XYZ& point);
    // A transient plane on the picked face; null when it is not flat. The caller deletes it.
    SketchPlane* createTempSketchPlane(const Pick* pick);
    // The values of another instance, or with null those that new instances of the type start with.
    void requestCopyParams(FamilyInstance* source);
    void allowSlantedColumnCreation();  // columns are placed along a curve from now on

    FamilyPlacementType::Enum getFamilyPlacementType() const { return m_familyPlacementType; }
    ElementId getSketchPlaneId() const { return m_sketchPlaneId; }
    const XYZ& getUpdatedInsertionPoint() const { return m_insertionPoint; }
    bool canMoveInPlane() const { return m_canMoveInPlane; }

    // ---- Making the instance ---------------------------------------------------------------------------------------
    // In the document, but not regenerated. It may be there also after a failure; null when nothing was left.
    Err createFamilyInstance(FamilyInstance** out, ElementStatus status);
    Err createFamilyInstance(WeakPointer<FamilyInstance>* out, ElementStatus status);
    // Gives it its permanent work plane and regenerates the document, unless that is suppressed.
    static Err finishFamilyInstance(ADocument* doc, WeakPointer<FamilyInstance> instance, ElementStatus status,
                                    bool suppressRegen);

    // ---- In one call (FreeInstCreator_OnFaces.cpp) -----------------------------------------------------------------
    // All or nothing: after a failure the document is as before, and the output null.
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

    // ---- Placement types: Invalid without a family -----------------------------------------------------------------
    static FamilyPlacementType::Enum getFamilyPlacementType(const Family* family);
    static FamilyPlacementType::Enum getFamilyPlacementType(const FamilySymbol* type);
    static FamilyPlacementType::Enum getFamilyPlacementType(const FamilyInstance* instance);
    static bool isCurveBased(FamilyPlacementType::Enum type);
    static bool isOneLevelBased(FamilyPlacementType::Enum type);

    // ---- Values of new instances (FreeInstCreator_Values.cpp) ------------------------------------------------------
    // Whether a new instance starts with the values of one of another type.
    static bool canShareInstParamsBetweenTypes(const FamilySymbol* type);
    static bool canShareInstParamsBetweenTypes(const FamilyInstance* instance);
    // As setColumnLevelData.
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

    // Two passes: what depends on the view is kept while the values of another instance are copied, and laid back then.
    Err updateNewElemParams(ADocument* doc, const DBView* view, FamilyInstance* instance, bool secondPass,
                            const ParamSet* source, ParamSet* snapshot) const;
    Err updateDataPerFreeInstType(ADocument* doc, const DBView* view, FamilyInstance* instance, bool secondPass) const;
    void updateWorkPlaneData(ADocument* doc, FamilyInstance* instance, bool secondPass) const;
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
    ElementId m_initialPlaneId;  // made by initialize; goes with the creator unless something stands on it
    ElementId m_freeFamilyHostId;
    ElementId m_levelId;
    ElementId m_topLevelId;
    double m_columnHeight = -1.0;
    FamilyInstance* m_pCopyParamsSource = nullptr;
    Owner<PointOnFaceDriver> m_oPointOnFaceDriver;
    Owner<GCurve> m_oCurve;
};

// Whether the instance is a note of one view. Flat components within a solid family are not.
bool needsOwnerView(const ADocument* doc, const FamilyInstance* instance);
