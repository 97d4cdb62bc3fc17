#include "Wallix/SlabIndex.h"

#include "Ostrel/ADDTable.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "Wallix/SketchedHost.h"

A_CLASS_DEF(SlabIndex, AppInfo, A_CREATE)
A_FIELDS(SlabIndex, 1)

Arr<const SketchedHost*> SlabIndex::findAt(const ADocument* doc, const XYZ& point) {
    // What can be made from the elements is no change of the document.
    auto* index = AppInfo::getOrCreate<SlabIndex>(const_cast<ADocument*>(doc), kInfoType);
    index->update();
    Outline place;
    place.addPoint(point);
    kvo::Set<ElementId> ids;
    index->m_index.findNear(place, &ids);
    Arr<const SketchedHost*> slabs;
    for (const ElementId id : ids) {
        const Outline& box = index->m_places.at(id);
        const auto* slab = doc->getElementAs<SketchedHost>(id);
        if (point.x >= box.getMin().x && point.x <= box.getMax().x && point.y >= box.getMin().y &&
            point.y <= box.getMax().y && !slab->isInUserInaccessibleFamily())
            slabs.push_back(slab);
    }
    return slabs;
}

void SlabIndex::update() {
    if (!m_isComplete)
        for (const ElementId id : getADocument()->getElementTable().getIds(SketchedHost::s_GetARunTimeClass()))
            m_changed.add(id);
    m_isComplete = true;
    if (m_changed.isEmpty())
        return;
    for (const int number : m_changed.take()) {
        const ElementId id(number);
        if (const auto known = m_places.find(id); known != m_places.end()) {
            m_index.remove(id, known->second);
            m_places.erase(known);
        }
        const auto* slab = getADocument()->getElementAs<SketchedHost>(id);
        Outline place;
        if (!slab || !slab->getBBox(&place) || place.isEmpty())
            continue;
        place.addMargin_(kVecTolerance);
        m_places[id] = place;
        m_index.enter(id, place);
    }
}
