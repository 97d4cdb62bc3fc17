// Loads a family with a separate document: a copy of the family document is added to the host's content table. The host
// itself gets the family, its parameters, and the elements that are visible to or shared with others; each of these has
// a counterpart in the copy.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class Element;
class Family;
class FamilyBase;
struct FamilyMoveIn;

// Null if the changes in the copy can't be committed.
Family* captureFamilyADoc(FamilyMoveIn* move);
// Removes other programs' data on the family and on shared families, because it is stored where the family is loaded.
void removeExtensibleStorageFromContentDoc(ADocument* content);

// ---- Elements owned by a family, but visible in the host ----------------------------------------------------------
// `exposedIds`, which may be null, also receives everything that belongs to the element.
bool isFamilyOwnedButExposed(const Element* element, kvo::Set<ElementId>* exposedIds);
// False for an annotation family nested in a model family, unless it is a generic one. Its content isn't shared with
// the host.
bool canMergeNestedFamilyContent(const FamilyBase* owner, const FamilyBase* nested);
