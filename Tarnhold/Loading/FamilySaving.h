// Loaded families on their way into documents of their own: a family is collected with all that it needs, copied under
// new ids, and made the owner of the document.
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
// Fills a new document with a family whose contents are in the source. Err_Failure when a record cannot be copied,
// the family itself names elements that it must not, or the user declines.
Err saveFamilyToNewDoc(const ADocument* source, ADocument* target, ElementId familyId, ElementId previewViewId,
                       ElementId dumpTypeId, kvo::Map<ElementId, ElementId>* idMap, bool fullDocument);

// ---- After the elements were copied (FamilySaving_Copy.cpp) -----------------------------------------------------
// Types, defaults, size tables and the like of a family that has a document of its own.
Err copyFamilyIntoDocument(ADocument* source, Family* family, ADocument* target,
                           const kvo::Map<ElementId, ElementId>* idMap);
void refreshFamilyTypeTable(ADocument* source, Family* family, ADocument* target,
                            kvo::Map<ElementId, ElementId>* idMap);
void copyExtensibleStorage(const Element* from, Element* to);

// ---- The type table of a loaded family (FamilySaving_Types.cpp) -------------------------------------------------
// Makes the rows what the types are. A slave type given as dump type goes into its master's row.
void rebuildTypeTableFromSymbols(const ADocument* doc, Family* family, ElementId dumpTypeId);

// As long as it lives, the type table may be changed for a copy of the family. The family gets its own back; without a
// transaction nobody could undo it, and so nothing is noted.
class TypeTableForCopying {
public:
    explicit TypeTableForCopying(Family* family);

private:
    std::unique_ptr<ADocument::LoadingScope> m_quiet;
    FamParamSwapper m_ownTypes;
};

// ---- Putting a family document right (FamilySaving_Finish.cpp) --------------------------------------------------
void prepareElementForNewDocument(ADocument* doc, Element* element, bool detach);
void choosePreviewView(ADocument* target, ElementId previewViewId, const kvo::Map<ElementId, ElementId>& idMap,
                       bool isTwoDimensional);
void finishLoadedFamilyDocument(ADocument* doc, const FamilyBase* sourceFamily);
// What instances need of an adaptive family has no place in its own document.
void removeAdaptiveLoadedFamBaseCellFromFam(FamilyBase* family);
void shareFamiliesThatMustBeShared(ADocument* doc);
bool mustBeShared(const FamilyBase* family, const ADocument* doc);
