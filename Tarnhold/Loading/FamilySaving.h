// Saves loaded families as separate documents: a family is copied with everything that it needs, gets new ids, and
// becomes the owner of the new document.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"
#include "TovelDB/DLLAccess_FamilySaveUtil.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Families/FamParamSwapper.h"

#include <memory>

class Element;
class Family;
class FamilyBase;

class DLLAccess_FamilySaveUtilImpl : public DLLAccess_FamilySaveUtil {
public:
    Err loadFamilyIntoDocument(ADocument* host, ADocument* familyDoc, const AString* name, const AString* path,
                               ElementId* newFamilyId, LoadFamAuxData* data, bool import) override;
    Err saveFamilyToNewDoc(const ADocument* source, ADocument* target, ElementId familyId, ElementId previewViewId,
                           ElementId dumpTypeId, kvo::Map<ElementId, ElementId>* idMap, bool fullDocument) override;
    Err copyFamilyIntoDocument(ADocument* source, FamilyBase* family, ADocument* target,
                               const kvo::Map<ElementId, ElementId>& idMap) override;
};

// ---- Saving (FamilySaving_Collect.cpp) --------------------------------------------------------------------------
// Fills a new document with a family whose contents are in the source document. Err_Failure if an element can't be
// copied, if the family itself refers to invalid elements, or if the user declines.
Err saveFamilyToNewDoc(const ADocument* source, ADocument* target, ElementId familyId, ElementId previewViewId,
                       ElementId dumpTypeId, kvo::Map<ElementId, ElementId>* idMap, bool fullDocument);

// ---- After the elements have been copied (FamilySaving_Copy.cpp) ------------------------------------------------
// Copies types, defaults, size tables and similar data of a family with a separate document.
Err copyFamilyIntoDocument(ADocument* source, Family* family, ADocument* target,
                           const kvo::Map<ElementId, ElementId>* idMap);
void refreshFamilyTypeTable(ADocument* source, Family* family, ADocument* target,
                            kvo::Map<ElementId, ElementId>* idMap);
void copyExtensibleStorage(const Element* from, Element* to);

// ---- The type table of a loaded family (FamilySaving_Types.cpp) -------------------------------------------------
// Updates the rows from the types. If `dumpTypeId` is a slave type, its values are written to its master's row.
void rebuildTypeTableFromSymbols(const ADocument* doc, Family* family, ElementId dumpTypeId);

// While this exists, the type table may be changed for a copy of the family. Afterwards the family gets its own table
// back. The changes can't be undone, so they aren't recorded.
class TypeTableForCopying {
public:
    explicit TypeTableForCopying(Family* family);

private:
    std::unique_ptr<ADocument::LoadingScope> m_quiet;
    FamParamSwapper m_ownTypes;
};

// ---- Completing a family document (FamilySaving_Finish.cpp) -----------------------------------------------------
void prepareElementForNewDocument(ADocument* doc, Element* element, bool detach);
void choosePreviewView(ADocument* target, ElementId previewViewId, const kvo::Map<ElementId, ElementId>& idMap,
                       bool isTwoDimensional);
void finishLoadedFamilyDocument(ADocument* doc, const FamilyBase* sourceFamily);
// This data is only for instances of an adaptive family, and isn't valid in the family's own document.
void removeAdaptiveLoadedFamBaseCellFromFam(FamilyBase* family);
void shareFamiliesThatMustBeShared(ADocument* doc);
bool mustBeShared(const FamilyBase* family, const ADocument* doc);
