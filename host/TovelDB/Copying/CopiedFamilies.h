// What a copied family must have for itself: a copy starts with the belongings of its original.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/GUIDvalue.h"
#include "Ostrel/Kvo.h"

#include <vector>

class ADocument;
class ContentTable;
class Element;
class FamilyBase;

// Enters the copy in the family as its original stands in its own: under the same index, where that is free.
void enterLikeOriginal(const Element& original, ElementId copyId, FamilyBase* family);
// A copied family keeps only members of its own. One that was drawn in place is from then on known to the document, by
// a name of its own; in the document of its original, it gets content documents of its own.
void settleCopiedFamily(ADocument* doc, FamilyBase* copy, const ADocument* source);
// Members of copied families that are not copied themselves. Copies forget them: they belong to the original alone.
kvo::Set<ElementId> findMembersLeftBehind(const ADocument& doc, const kvo::Set<ElementId>& copied);
// While the copy is in no document yet, and still names the originals.
void forgetMembersLeftBehind(ADocument* doc, Element* copy, const kvo::Set<ElementId>& members);
// Takes out of the contents whatever names another family in its record: it was not copied, or had a counterpart.
void dropForeignMembers(FamilyBase* family);

// Ascending by id.
std::vector<FamilyBase*> findFamiliesWithContentDoc(const ADocument& doc);

// The content documents of the families among the elements, with those of the families nested in them. Shared families
// that others nest are left out: the documents of these name theirs.
std::vector<GUIDvalue> findOwnContentDocs(const ADocument& doc, const kvo::Set<ElementId>& ids);
// Takes out of the content table what no family of the document names any more.
void dropUnnamedContentDocs(ADocument* doc, const std::vector<GUIDvalue>& guids);

using ContentDocNames = kvo::Map<GUIDvalue, GUIDvalue>;  // old and new
// Copies the family's content document under a new GUID, and those of the families nested in it. They are looked for in
// the given table, then in the own one, which receives the copies. Shared families are nested under one GUID
// everywhere, and stay so.
ContentDocNames giveOwnContentDoc(FamilyBase* family, ContentTable& from);
// Families that name a renamed document follow, and so does what the family manager knows of them.
void followRenamedContentDocs(const ADocument& doc, const ContentDocNames& renamed);
