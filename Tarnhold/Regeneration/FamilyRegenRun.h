// Regenerates a family document with a set of parameter values. The values are first written into the content: labelled
// dimensions, arrays and bound properties. The document is then regenerated in as many passes as its groups, arrays and
// reporting parameters need.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Families/ElementIdIndexPairSet.h"

class ADocument;
class ARuntimeClass;
class BoolCallback;
class CurveSegInPlaneRef;
class Dimension;
class ElemRecIterTest;
class Element;
class ElementEvaluator;
class Family;
class FamilyInstance;
class FamilyParams;
class Sketch;
struct XYZ;

struct FamilyRegenOptions {
    bool isNested = false;
    bool touchChangedOnly = false;             // skips elements that already have their value
    const ElemRecIterTest* test = nullptr;     // limits the regeneration
    kvo::Set<GeomRef>* flippedRefs = nullptr;  // returns handles whose direction was reversed
    BoolCallback* timeout = nullptr;
    const OwnerArr<const CurveSegInPlaneRef>* fixedCurves = nullptr;
};

// If the parameter only labels the distance between two outer planes of a panel, returns that dimension. Its value
// comes from the cell of the curtain grid.
Dimension* findSizeOfCell(const Family& family, ElementId paramId);

class FamilyRegenRun {
public:
    FamilyRegenRun(ADocument* doc, Family* family, const FamilyParams* params, const FamilyRegenOptions& options);
    ~FamilyRegenRun();
    Err run();

private:
    // The passes, in order (FamilyRegenRun.cpp)
    void findDraggedElements();
    Err applyValues();
    Err runFirstPass();
    Err runGroupPasses();
    Err runGroupPass(int index);
    Err regenerateGroup(const AString& label, Element* group);
    Err runFinalPass();
    Err passOnMoves();
    Err placeLooseElements();
    Err runArrayPass();
    Err runTilePass();
    Err runHandlePass();
    Err regenerate(const AString& label, bool checkForced = false);
    Err regenerateForParams(const kvo::Set<ElementId>& exempt, bool checkForced);
    void touchFixedCurveAtoms();
    void touchElementIdParamAtoms();
    void collectGroups();

    // Writing values into the content (FamilyRegenRun_Prepare.cpp)
    Err prepareElements(const Arr<ElementId>& ids);
    Err prepareMember(Element* element, const kvo::Set<ElementId>& driven, bool* affected);
    Err prepareDimension(Dimension* dimension, bool* isLabeled);
    Err updateDimensionFromParams(ElementEvaluator& evaluator, Dimension* dimension);
    void updateDrivenDimensions(ElementEvaluator& evaluator);
    void prepareSketch(Sketch* sketch);
    Err regenerateActivatedTypes();
    void activateTypeOf(const FamilyInstance& instance);
    void detachFromForeignWorkPlane(FamilyInstance* instance);
    bool updateArrays(ElementId groupId);  // returns whether a count was changed
    bool updateCopiesInArrays();
    bool updatePanelsOnTiles();

    // Handles: faces that a type can offset (FamilyRegenRun_Prepare.cpp)
    bool resolveMember(GeomRef* ref);
    Arr<XYZ> getHandleNormals();
    bool moveHandles();
    void noteFlippedHandles(const Arr<XYZ>& before);

    ADocument* m_doc;
    Family& m_family;
    const FamilyParams* m_params;
    FamilyRegenOptions m_options;
    Owner<ElemRecIterTest> m_ownTest;
    Owner<FamilyParams> m_ownParams;
    Arr<ElementId> m_groups;  // outer groups before those inside them
    kvo::Set<ElementId> m_seenGroupTypes;
    kvo::Set<ElementId> m_arrays;
    kvo::Set<ElementId> m_affectedMembers;
    kvo::Set<ElementId> m_drivenDimensions;  // without a label
    kvo::Set<ElementId> m_draggedElements;
    kvo::Set<ElementId> m_activatedTypes;
    Arr<const ARuntimeClass*> m_plainClasses;
    Owner<ElementIdIndexPairSet::IdByIndex> m_memberCache;
    bool m_hasReporting = false;
};
