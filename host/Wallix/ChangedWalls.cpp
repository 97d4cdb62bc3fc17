/*
 * Turns the elements changed in a transaction into the walls to check. Changed walls are taken
 * directly, while a changed type or level contributes its users, provided that the change can move
 * them.
 */
#include "Wallix/ChangedWalls.h"

#include "Kernova/Datums/Level.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "Wallix/HostObjAttr.h"
#include "Wallix/VWall.h"

#include <algorithm>

namespace {

// Whether the change of a type or level can affect the position of walls.
bool mayMoveWalls(const Element& before, const Element& now) {
    // The classes are compared first, because the cast in the second operand needs `now` to be a
    // HostObjAttr as well.
    if (const auto* type = asKindOf<HostObjAttr>(&before))
        return type->getRuntimeClass() != now.getRuntimeClass() ||
               !(type->getCompoundStructure() == static_cast<const HostObjAttr&>(now).getCompoundStructure());
    const auto *level = asKindOf<Level>(&before), *levelNow = asKindOf<Level>(&now);
    return level && (!levelNow || level->getElevation() != levelNow->getElevation());
}

}  // namespace

Arr<const VWall*> findChangedWalls(const ADocument& doc) {
    const FormerElements former = CommitRounds::getFormerElements(doc);
    Arr<const VWall*> walls;
    // A set, so that a wall whose type and level have both changed is added once.
    kvo::Set<ElementId> others;
    for (const auto& [id, before] : former) {
        const Element* now = doc.getElement(id);
        if (const auto* wall = asKindOf<const VWall>(now))
            walls.push_back(wall);
        else if (now && before && mayMoveWalls(*before, *now))
            others.merge(ElemDepFunctions::getUsers(&doc, id, VWall::s_GetARunTimeClass()));
    }
    // Walls that changed themselves are in the list already and would otherwise appear twice.
    std::erase_if(others, [&](ElementId id) { return former.count(id) > 0; });
    if (others.empty())
        return walls;
    for (const ElementId id : others)
        walls.push_back(doc.getElementAs<VWall>(id));
    // Users were appended behind the changed walls, so the ids are out of order here.
    std::sort(walls.begin(), walls.end(), [](const VWall* a, const VWall* b) { return a->getId() < b->getId(); });
    return walls;
}
