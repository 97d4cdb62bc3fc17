// Separation: moves the contents of a loaded family from the project to a separate document. The project keeps the
// family, its types and parameters, and everything that other elements use.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/GUIDvalue.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/DLLAccess_SeparateAllLoadedFamilies.h"

class ADumpContext;
class Family;
class FamilyBase;
class LoadedFamilySaver;
struct DebugElemCountData;

class DLLAccess_SeparateAllLoadedFamiliesImpl : public DLLAccess_SeparateAllLoadedFamilies {
public:
    void fixMemberRefs(ADocument* doc) override;
    Err sortFamiliesByDependency(ADocument* doc) override;
    Err separateAllLoadedFamilies(ADocument* doc, bool rebarShapesOnly) override;
    void dumpFamilyStructure(ADocument* doc) override;
    bool updateFamilyMgrAfterSeparation(ADocument* doc) override;
    bool postCorruptFamilyFailure(ADocument* doc, const kvo::Set<ElementId>& familyIds, const AString& text) override;
};

// ---- All families of a document (FamilySeparation.cpp) -------------------------------------------------------------
// Err_Cancelled if the user cancelled; then nothing has changed.
Err separateAllLoadedFamilies(ADocument* doc, bool rebarShapesOnly);
// Runs in the caller's transaction. Err_InvalidInput without ids.
Err separateAllLoadedFamiliesForIFCImport(ADocument* doc, const kvo::Set<ElementId>& familyIds);

// ---- A single family (FamilySeparation_Attach.cpp) -----------------------------------------------------------------
// Connects the document filled by the saver with the family, and removes the elements that are now there from the
// project. On failure, the family isn't separated and keeps its contents.
void attachFamilyDocument(Family* family, LoadedFamilySaver& saver, Owner<ADocument>& smallDoc);

// ---- Content documents of nested families (FamilySeparation_Nested.cpp) --------------------------------------------
// Creates a separate copy of a nested family's content document. The GUIDs of all copies are appended, those of nested
// families first. A family that is in its own content document (one of `outerDocs`) is skipped.
void replaceFamContentDocWithACopy(ADocument* project, ADocument* holderDoc, FamilyBase* nested,
                                   FamilyBase* topLevelFamily, Arr<GUIDvalue>* guids,
                                   kvo::Map<ElementId, ElementId>* idMap, Arr<GUIDvalue> outerDocs = {});
// Completes the family manager's lists of each family's content documents. True if a list has changed.
bool updateFamilyMgrAfterSeparation(ADocument* doc);

// ---- Order (FamilySeparation_Order.cpp) ----------------------------------------------------------------------------
// Sorts nested families before the families that contain them. Breaks cycles of families that contain each other.
Err fixFamilyDependencyCycles(ADocument* doc, Arr<ElementId>* sorted);

// ---- Debug output (FamilySeparation_Growth.cpp) --------------------------------------------------------------------
bool isGrowthBySeparationDumped();  // depends on a debug mode
void debugDumpCompareElemCountData(const DebugElemCountData& before, const DebugElemCountData& after,
                                   ADumpContext& out);
