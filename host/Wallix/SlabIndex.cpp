/*
 * Finds the floors, ceilings and roofs whose box covers a point in plan. The index holds a
 * slightly enlarged bounding box for each suitable host. findSlabsAt takes candidates from it and
 * then compares their boxes with the point exactly.
 */
#include "Wallix/SlabIndex.h"

#include "Kernova/Curves/ElementPlaces.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/IndexAppInfo.h"
#include "Wallix/SketchedHost.h"

namespace {

class SlabIndex : public IndexAppInfo<SlabIndex, 1012, ElementPlaces> {
    A_CLASS(SlabIndex)
public:
    using IndexAppInfo::IndexAppInfo;
    static Outline getEntry(const Element& element) {
        const auto* slab = asKindOf<SketchedHost>(&element);
        Outline place;
        if (slab && !slab->isInUserInaccessibleFamily() && slab->getBBox(&place) && !place.isEmpty())
            place.addMargin_(kVecTolerance);
        return place;
    }
};
A_CLASS_DEF(SlabIndex, AppInfo, A_CREATE)
A_FIELDS(SlabIndex, 1)

}  // namespace

Arr<const SketchedHost*> findSlabsAt(const ADocument* doc, const XYZ& point) {
    ElementPlaces& places = SlabIndex::get(doc);
    Arr<const SketchedHost*> slabs;
    for (const SketchedHost* slab : places.findNear<SketchedHost>(doc, Outline(point, point))) {
        const Outline& box = places.getPlaceOf(slab->getId());
        // Height is left out of this test. A point on the edge of the box counts as inside.
        if (point.x >= box.getMin().x && point.x <= box.getMax().x && point.y >= box.getMin().y &&
            point.y <= box.getMax().y)
            slabs.push_back(slab);
    }
    return slabs;
}
