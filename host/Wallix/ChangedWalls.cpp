#include "Wallix/ChangedWalls.h"

#include "Kernova/Datums/Level.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "Wallix/HostObjAttr.h"
#include "Wallix/VWall.h"

#include <algorithm>

Arr<const VWall*> findChangedWalls(const ADocument& doc) {
    const kvo::Map<ElementId, const Element*> former = CommitRounds::getFormerElements(doc);
    Arr<const VWall*> walls;
    for (const auto& [id, before] : former)
        if (const auto* wall = doc.getElementAs<VWall>(id))
            walls.push_back(wall);
    const bool isAnyCarrierChanged = std::any_of(former.begin(), former.end(), [](const auto& changed) {
        return asKindOf<HostObjAttr>(changed.second) || asKindOf<Level>(changed.second);
    });
    if (!isAnyCarrierChanged)
        return walls;
    for (ElemIter it(doc, VWall::s_GetARunTimeClass()); !it.isDone(); it.increment())
        if (const auto* wall = static_cast<const VWall*>(it.getElement());
            !former.count(wall->getId()) && (former.count(wall->getTypeId()) || former.count(wall->getBaseLevelId())))
            walls.push_back(wall);
    return walls;
}
