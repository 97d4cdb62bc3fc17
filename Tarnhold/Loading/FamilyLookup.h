// Finds loaded families and their types by name or file path, and creates or loads them if necessary.
#pragma once

#include "Ostrel/AString.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Owner.h"

class ADocument;
class Family;
class FamilySymbol;
class IFamilyLoadOptions;
class ProjectRef;

// Null if no such family is loaded. For a path, the file name is used.
Family* getFamilyByName(ADocument* doc, const AString& name);
Family* getFamilyByFullPathName(ADocument* doc, const AString& path);

// The first type of the family with this name or path; -1 if there is none. maybeLoadAFamily also searches for a family
// file with that name and loads it.
ElementId findFamilySymbolId(const ADocument* doc, const AString& pathOrName);
ElementId maybeLoadAFamily(ADocument* doc, const AString& pathOrName);

// The family's type with this name. With `create`, it is created from the family's type table if necessary. Null if
// there is none, or if the new type can't be regenerated; in that case it remains in the document.
FamilySymbol* getFamSymByName(ADocument* doc, ElementId familyId, const AString& name, bool create);

namespace FamilyUtil {
// The name for an open family document, which may never have been saved.
AString getFamilyName(const ProjectRef& familyDoc);
AString getFamilyNameFromPath(const AString& path);

// Loads a copy in a single undo step; the family document remains open and unchanged. The id and the options may be
// null.
Err loadFamIntoProject(ADocument* project, const ProjectRef& familyDoc, ElementId* familyId,
                       Owner<IFamilyLoadOptions> options);
}  // namespace FamilyUtil
