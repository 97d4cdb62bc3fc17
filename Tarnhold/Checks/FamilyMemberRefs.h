// Members of a family that need something outside it: such a family can be neither saved out nor separated.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class FamilyBase;

// Repairs what can be repaired and posts one failure for each family that is left. Bits: 1 when there is such a family,
// 2 when views in families still stood in a phase of the project. With a flag all members regenerate, or only those
// with geometry.
int fixIllegalMemberRefsInAllFams(ADocument* doc, bool touchAllAtoms, bool touchGeometryAtoms);
void collectIllegalMemberRefs(const ADocument* doc, ElementId familyId, kvo::Set<ElementId>* memberIds);
// Offers to delete the members. When none are known it shows the family.
void postMembersReferToOutside(const FamilyBase& family, const kvo::Set<ElementId>& memberIds);
