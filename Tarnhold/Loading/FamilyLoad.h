// Loading: the owner family of a family document becomes a loaded family of a host document, which is a project or
// another family document.
#pragma once

#include "Connectors/KeptConnections.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

#include <functional>

class ADocument;
class AString;
class Family;
class FamilySymbol;
class FamilyTypePair;
class FamilyTypeTable;
class FileOpenFamilyData;
class LoadFamAuxData;
class ProjectRef;

// Sends events, which observers can use to cancel the load (Err_LoadCancelled). Name and path may be null. Without a
// name, the family keeps its own name, or takes the title of its document; without a path, the recorded path is kept.
Err loadFamilyIntoDocument(ADocument* host, ADocument* familyDoc, const AString* name, const AString* path,
                           ElementId* newFamilyId, LoadFamAuxData* options, bool import);
// For a family document that was only opened to be loaded.
Err addFamilyFromFamilyDocumentToHostDocument(ADocument* host, ADocument* familyDoc, const ProjectRef& storage,
                                              const AString& name, bool import, ElementId* newFamilyId);

// The load itself. Outputs and options may be null. If the load is refused, rolling back the caller's transaction
// removes anything already copied.
struct AddFamilyToDocument {
    static Err execute(ADocument* host, ADocument* familyDoc, const AString* name, const AString* path,
                       ElementId* earlierFamilyId, ElementId* newFamilyId, LoadFamAuxData* options, bool import);
};

// Creates a type of the family that isn't added to a document yet.
FamilySymbol* createNamedFamilySymbol(const Family* family, const FamilyTypePair& row);
// Types of loaded families are normally regenerated when they are first placed. This regenerates one temporarily, and
// passes it to `look`. False if it can't be made.
bool tryFamilySymbol(ADocument* host, const Family* family, const FamilyTypePair& row,
                     const std::function<void(const FamilySymbol&)>& look = nullptr);

// ---- Types from a catalogue (FamilyLoad_Catalog.cpp) ----------------------------------------------------------------
// Creates one row per line. Unreadable values are reported, and those of the family are used instead.
void makeTypeTableFromCatalog(ADocument* host, const FileOpenFamilyData& catalog, bool silent, Family* family,
                              FamilyTypeTable* types);

// ---- After the content has been loaded (FamilyLoad_Repairs.cpp) -----------------------------------------------------
// False if the family's separate document is damaged, or its labels can't be updated.
bool updateDimRelatedStuff(Family* family);
void collectFamilyInstanceIds(const ADocument* doc, ElementId familyId, Arr<ElementId>* ids);
// Keeps pipes, ducts and wires where they are if the new versions of these families have their connectors in another
// order. Call `exec` when the instances are up to date.
class FamilyConnectionRepair {
public:
    FamilyConnectionRepair(ADocument* host, const Arr<ElementId>& familyIds);
    void exec();

private:
    void add(const Arr<ElementId>& instances);  // whose types have the same connectors

    ADocument* m_host;
    Arr<ElementId> m_instances;
    KeptConnections m_connections;
};
// Updates the instances for a family whose category or behaviour may have changed, and regenerates them.
Err repairFamilyInstances(ADocument* host, ElementId familyId, ElementId oldCategoryId, ElementId newCategoryId,
                          int oldBehavior, int newBehavior);
