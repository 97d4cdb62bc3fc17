// New families without content, for whoever fills them himself, such as the import of files.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"

class ADocument;
class AString;
class ProjectRef;

// A new family document of the category, with the units of the host. The output may be null.
Err createEmptyFamilyOfCategoryInDocument(ADocument* host, ElementId categoryId, ProjectRef* familyDoc, bool import);
// The same, loaded into the host under the name, or the name with the first number that makes it free.
Err old_createEmptyFamilyOfCategoryInDocument(ADocument* host, ElementId categoryId, const AString& name,
                                              ElementId* newFamilyId, bool import);

// While a family is made on behalf of an import.
extern thread_local bool sImportIFCFlagToBeUsedForSpecificBugFixes;
