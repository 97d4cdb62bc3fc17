// Loading: the family of a family document becomes a loaded family of a host document, which is a project or another
// family document.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class ADocument;
class AString;
class Family;
class FamilySymbol;
class FamilyTypePair;
class FamilyTypeTable;
class FileOpenFamilyData;
class LoadFamAuxData;
class ProjectRef;

// With the events around it, which any observer can use to cancel the load (84). Name and path may be null: the family
// then keeps its own name, or takes the title of its document, and the recorded path stays.
Err loadFamilyIntoDocument(ADocument* host, ADocument* familyDoc, const AString* name, const AString* path,
                           ElementId* newFamilyId, LoadFamAuxData* options, bool import);
// For a family document that is open for this only.
Err addFamilyFromFamilyDocumentToHostDocument(ADocument* host, ADocument* familyDoc, const ProjectRef& storage,
                                              const AString& name, bool import, ElementId* newFamilyId);

// The load itself. The outputs and the options may be null. What was copied before a refusal is taken back with the
// caller's transaction.
struct AddFamilyToDocument {
    static Err execute(ADocument* host, ADocument* familyDoc, const AString* name, const AString* path,
                       ElementId* earlierFamilyId, ElementId* newFamilyId, LoadFamAuxData* options, bool import);
};

// A new type of the family, not yet in any document.
FamilySymbol* createNamedFamilySymbol(const Family* family, const FamilyTypePair& row);

// ---- Types out of a catalog (FamilyLoad_Catalog.cpp)
// ------------------------------------------------------------------- A row for each line. What can't be read is
// reported, and stays as the family has it.
void makeTypeTableFromCatalog(ADocument* host, const FileOpenFamilyData& catalog, bool silent, Family* family,
                              FamilyTypeTable* types);

// ---- After the content has arrived (FamilyLoad_Repairs.cpp)
// ---------------------------------------------------------- False when the family's own document is damaged or its
// labels can't be updated.
bool updateDimRelatedStuff(Family* family);
void collectFamilyInstanceIds(const ADocument* doc, ElementId familyId, Arr<ElementId>* ids);
// Brings the instances in line with a family that may be of another category or behaviour now, and regenerates.
Err repairFamilyInstances(ADocument* host, ElementId familyId, ElementId oldCategoryId, ElementId newCategoryId,
                          int oldBehavior, int newBehavior);
