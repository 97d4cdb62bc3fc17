#include "Wallix/ChangedWalls.h"

#include "Kernova/Datums/Level.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "Wallix/HostObjAttr.h"
#include "Wallix/VWall.h"

namespace {

// Whether walls of the type, or on the level, may stand otherwise than before.
bool mayMoveWalls(const Element& before, const Element& now) {
    if (const auto* type = asKindOf<HostObjAttr>(&before))
        return type->getRuntimeClass() != now.getRuntimeClass() ||
               !(type->getCompoundStructure() == static_cast<const HostObjAttr&>(now).getCompoundStructure());
    const auto *level = asKindOf<Level>(&before), *levelNow = asKindOf<Level>(&now);
    return level && (!levelNow || level->getElevation() != levelNow->getElevation());
}

}  // namespace

Arr<const VWall*> findChangedWalls(const ADocument& doc) {
    const FormerElements former = CommitRounds::getFormerElements(doc);
    kvo::Set<ElementId> ids;
    for (const auto& [id, before] : former) {
        const Element* now = doc.getElement(id);
        if (asKindOf<const VWall>(now))
            ids.insert(id);
        else if (now && before && mayMoveWalls(*before, *now))
            ids.merge(ElemDepFunctions::getUsers(&doc, id, VWall::s_GetARunTimeClass()));
    }
    Arr<const VWall*> walls;
    for (const ElementId id : ids)
        walls.push_back(doc.getElementAs<VWall>(id));
    return walls;
}
