/*
 * Decides whether two elements may cut each other and which one gives way, and adds or reverses
 * the cut between them. Walls and framing are first tested for a common solid; findCutElement then
 * puts the pair in order, and addCut and turnCut expect that order.
 */
#include "JoinCleanup/JoinCuts.h"

#include "Instances/FamilyInstance.h"
#include "JoinCleanup/StructJoinCleanup.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "Wallix/CutPairGStep.h"
#include "Wallix/DLLAccess_Wallix.h"
#include "Wallix/VWall.h"

#include <utility>

bool mayShareSolid(const Element* a, const Element* b) {
    for (const Element* one : {a, b})
        if (const auto* inst = asKindOf<FamilyInstance>(one);
            inst ? inst->getCategoryId() != OST_StructuralFraming || !isConcreteOrWoodForJoinCleanup(inst)
                 : !asKindOf<VWall>(one))
            return false;
    // The materials are compared only between two members; a wall goes with any of them.
    const auto *first = asKindOf<FamilyInstance>(a), *second = asKindOf<FamilyInstance>(b);
    return elemsCoexist(a, b) && (!first || !second || first->structMaterial() == second->structMaterial());
}

bool findCutElement(const ADocument* doc, EndInfo* cut, EndInfo* cutter) {
    const Element *first = doc->getElement(cut->getElementId()), *second = doc->getElement(cutter->getElementId());
    if (!first || !second || first == second || !mayShareSolid(first, second))
        return false;
    // The swap shows in the caller's arguments even if the result is false. Of two walls, one is
    // still first afterwards and fails the test for a member.
    if (asKindOf<VWall>(first) || cut->isSide()) {
        std::swap(*cut, *cutter);
        std::swap(first, second);
    }
    const auto* wall = asKindOf<VWall>(second);
    return !(wall && wall->hasCurtainWallType_()) && asKindOf<FamilyInstance>(first) && first->getCurveDriver() &&
           mayRelyOn(first, second);
}

bool areCut(const Element* a, const Element* b) {
    return CutPairGStep::cuttingWith(a, b) || CutPairGStep::cuttingWith(b, a);
}

bool addCut(Element* cut, Element* cutter) {
    bool isAdded = false;
    DLLAccess_Wallix::getInstance().addCutBetween(cut, cutter, &isAdded);
    return isAdded;
}

bool turnCut(Element* cut, Element* cutter) {
    if (!CutPairGStep::cuttingWith(cutter, cut))
        return false;
    // The old cut goes first, so that the two don't cut each other at the same time.
    DLLAccess_Wallix::getInstance().removeCutBetween(cutter, cut);
    addCut(cut, cutter);
    return true;
}
