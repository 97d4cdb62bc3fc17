// Loaded families and their types, found by name or by the path of a file, and made or loaded when they are missing.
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

// Null when no such family is loaded. A path stands for the name of its file.
Family* getFamilyByName(ADocument* doc, const AString& name);
Family* getFamilyByFullPathName(ADocument* doc, const AString& path);

// The first type of the family that a name or path means; -1 when there is none. The second one also looks for a family
// file of that name and loads it.
ElementId findFamilySymbolId(const ADocument* doc, const AString& pathOrName);
ElementId maybeLoadAFamily(ADocument* doc, const AString& pathOrName);

// The family's type of that name; with the flag it is made from the family's type table, if that has it. Null when
// there is none, and when the new type could not be regenerated: then it stays in the document.
FamilySymbol* getFamSymByName(ADocument* doc, ElementId familyId, const AString& name, bool create);

namespace FamilyUtil {
// Of an open family document, which may never have been saved.
AString getFamilyName(const ProjectRef& familyDoc);
AString getFamilyNameFromPath(const AString& path);

// Loads a copy, as one step of undo; the family document stays open and as it is. The id and the options may be null.
Err loadFamIntoProject(ADocument* project, const ProjectRef& familyDoc, ElementId* familyId,
                       Owner<IFamilyLoadOptions> options);
}  // namespace FamilyUtil
