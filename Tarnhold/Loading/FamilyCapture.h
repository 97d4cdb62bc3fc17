// A loaded family with a document of its own: a copy of the family document in the host's content table. The host gets
// the family, its parameters, and what others in the host see or share with it; each of these has its counterpart in
// the copy.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Element;
class Family;
class FamilyBase;
struct FamilyMoveIn;

// Null when the changes of the copy can't be committed.
Family* captureFamilyADoc(FamilyMoveIn* move);
// What other programs keep with the family and with shared ones is kept where the family is loaded.
void removeExtensibleStorageFromContentDoc(ADocument* content);

// ---- What a family owns and its host sees all the same ------------------------------------------------------------
// With it the set takes what belongs to the element; it may be null.
bool isFamilyOwnedButExposed(const Element* element, kvo::Set<ElementId>* exposedIds);
// An annotation family in a model family keeps what it brings to itself, unless it is a generic one.
bool canMergeNestedFamilyContent(const FamilyBase* owner, const FamilyBase* nested);
