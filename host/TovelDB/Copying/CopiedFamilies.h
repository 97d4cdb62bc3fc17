// Gives copied families their own names, members and content documents; at first, a copy refers to those of its
// original.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/GUIDvalue.h"
#include "Ostrel/Kvo.h"

#include <vector>

class ADocument;
class ContentTable;
class Element;
class FamilyBase;

// Adds the copy to the family under the same index as its original has in its own family, if that is free.
void enterLikeOriginal(const Element& original, ElementId copyId, FamilyBase* family);
// Removes members that belong to the original from a copied family. An in-place family is registered with the document
// under a unique name. In the original's document, the copy also gets its own content documents.
void settleCopiedFamily(ADocument* doc, FamilyBase* copy, const ADocument* source);
// Members of copied families that are not copied themselves. The copies must forget them, because they belong to the
// original only.
kvo::Set<ElementId> findUncopiedMembers(const ADocument& doc, const kvo::Set<ElementId>& copied);
// Call this while the copy isn't in a document yet and still refers to the originals.
void removeUncopiedMembers(ADocument* doc, Element* copy, const kvo::Set<ElementId>& members);
// Removes members whose records name another family, because they were not copied or had a counterpart.
void dropForeignMembers(FamilyBase* family);

// In ascending order of id.
std::vector<FamilyBase*> findFamiliesWithContentDoc(const ADocument& doc);

// The content documents of the families among the elements, including nested ones. Shared families nested in others are
// skipped, because the documents of those refer to them.
std::vector<GUIDvalue> findOwnContentDocs(const ADocument& doc, const kvo::Set<ElementId>& ids);
// Removes documents that no family refers to any more from the content table.
void dropUnnamedContentDocs(ADocument* doc, const std::vector<GUIDvalue>& guids);

using ContentDocNames = kvo::Map<GUIDvalue, GUIDvalue>;  // old to new
// Copies the family's content document and those of its nested families, each under a new GUID. They are looked up in
// the given table first, then in the family's own table, which receives the copies. Shared nested families keep their
// GUID, because it is the same everywhere.
ContentDocNames copyContentDocOfFamily(FamilyBase* family, ContentTable& from);
// Updates references to renamed documents in families and in the family manager.
void followRenamedContentDocs(const ADocument& doc, const ContentDocNames& renamed);
