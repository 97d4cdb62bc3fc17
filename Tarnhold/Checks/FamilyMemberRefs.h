// Finds family members that depend on something outside their family. Such a family can be neither saved nor separated.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class FamilyBase;

// Repairs what it can, and posts one failure for each remaining family. Returns a bit mask: 1 if there is such a
// family, 2 if views in families still had a phase of the project. The flags touch all atoms of all members, or only
// their geometry.
int fixIllegalMemberRefsInAllFams(ADocument* doc, bool touchAllAtoms, bool touchGeometryAtoms);
void collectIllegalMemberRefs(const ADocument* doc, ElementId familyId, kvo::Set<ElementId>* memberIds);
// Offers to delete the members. If there are none, the message refers to the family.
void postMembersReferToOutside(const FamilyBase& family, const kvo::Set<ElementId>& memberIds);
