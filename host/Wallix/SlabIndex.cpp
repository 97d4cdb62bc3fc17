#include "Wallix/SlabIndex.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "Wallix/SketchedHost.h"

A_CLASS_DEF(SlabIndex, AppInfo, A_CREATE)
A_FIELDS(SlabIndex, 1)

Arr<const SketchedHost*> SlabIndex::findAt(const ADocument* doc, const XYZ& point) {
    // What can be made from the elements is no change of the document.
    auto* index = AppInfo::getOrCreate<SlabIndex>(const_cast<ADocument*>(doc), kInfoType);
    Outline place;
    place.addPoint(point);
    kvo::Set<ElementId> ids;
    index->m_places.findNear(doc, place, &ids);
    Arr<const SketchedHost*> slabs;
    for (const ElementId id : ids) {
        const Outline& box = index->m_places.getPlaceOf(id);
        if (point.x >= box.getMin().x && point.x <= box.getMax().x && point.y >= box.getMin().y &&
            point.y <= box.getMax().y)
            slabs.push_back(doc->getElementAs<SketchedHost>(id));
    }
    return slabs;
}

Outline SlabIndex::getPlace(const Element& element) {
    const auto* slab = asKindOf<SketchedHost>(&element);
    Outline place;
    if (slab && !slab->isInUserInaccessibleFamily() && slab->getBBox(&place) && !place.isEmpty())
        place.addMargin_(kVecTolerance);
    return place;
}
