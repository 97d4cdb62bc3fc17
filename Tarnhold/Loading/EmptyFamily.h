// Creates families without content, for callers that add it themselves, such as file imports.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class ADocument;
class AString;
class ProjectRef;

// Creates a family document of the category with the units of the host. The output may be null.
Err createEmptyFamilyOfCategoryInDocument(ADocument* host, ElementId categoryId, ProjectRef* familyDoc, bool import);
// Also loads it into the host, with the given name or a numbered variant if the name is taken.
Err old_createEmptyFamilyOfCategoryInDocument(ADocument* host, ElementId categoryId, const AString& name,
                                              ElementId* newFamilyId, bool import);

// Set while a family is created for an import. Only other modules read it.
extern thread_local bool sImportIFCFlagToBeUsedForSpecificBugFixes;
