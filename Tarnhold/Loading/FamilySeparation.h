// Separation: a loaded family whose contents are in the project gets a document of its own for them. The project
// keeps the family, its types and parameters, and what others in the project use.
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
// Err_Cancelled: the user cancelled, and nothing has changed.
Err separateAllLoadedFamilies(ADocument* doc, bool rebarShapesOnly);
// Works within the caller's transaction. Err_InvalidInput without ids.
Err separateAllLoadedFamiliesForIFCImport(ADocument* doc, const kvo::Set<ElementId>& familyIds);

// ---- One family (FamilySeparation_Attach.cpp) ----------------------------------------------------------------------
// Binds the document that the saver filled to the family and removes from the project what lives there now. When that
// fails, the family is not separated and keeps its contents.
void attachFamilyDocument(Family* family, LoadedFamilySaver& saver, Owner<ADocument>& smallDoc);

// ---- Content documents of nested families (FamilySeparation_Nested.cpp) --------------------------------------------
// Gives a nested family a copy of its content document for itself alone; the GUIDs of all copies are appended, nested
// first. It leaves out a family that is in its own content document, which is one of `outerDocs` then.
void replaceFamContentDocWithACopy(ADocument* project, ADocument* holderDoc, FamilyBase* nested,
                                   FamilyBase* topLevelFamily, Arr<GUIDvalue>* guids,
                                   kvo::Map<ElementId, ElementId>* idMap, Arr<GUIDvalue> outerDocs = {});
// Completes the lists that the family manager keeps of the content documents of each family. True when one was changed.
bool updateFamilyMgrAfterSeparation(ADocument* doc);

// ---- Order (FamilySeparation_Order.cpp) ----------------------------------------------------------------------------
// Nested families before their holders. Breaks cycles of families that nest each other.
Err fixFamilyDependencyCycles(ADocument* doc, Arr<ElementId>* sorted);

// ---- For developers (FamilySeparation_Growth.cpp) ------------------------------------------------------------------
bool isGrowthBySeparationDumped();  // a debug switch asks for it
void debugDumpCompareElemCountData(const DebugElemCountData& before, const DebugElemCountData& after,
                                   ADumpContext& out);
