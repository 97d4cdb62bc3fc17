// A spatial index of elements by their position in plan, so that queries only look at nearby elements. The owner passes
// on every change; the index updates itself on the next query.
#pragma once

#include "Kernova/Curves/PlanIndex.h"
#include "Ostrel/Arr.h"
#include "TovelDB/Document/ChangedElements.h"

#include <unordered_map>
#include <unordered_set>

class ADocument;
class Element;
class Plane;

class ElementPlaces {
public:
    // Returns an empty box for elements that don't belong in the index.
    using GetPlace = Outline (*)(const Element& element);
    explicit ElementPlaces(GetPlace getPlace) : m_getPlace(getPlace) {}

    void onElementChanged(ElementId id) { m_changed.add(id); }

    void findAll(const ADocument* doc, kvo::Set<ElementId>* ids);
    // Searches in plan. May also return elements that are only near the place; check them with `getPlaceOf`.
    void findNear(const ADocument* doc, const Outline& place, kvo::Set<ElementId>* ids);
    // The same in ascending order, for an index that holds elements of one class only.
    template <class T>
    Arr<const T*> findNear(const ADocument* doc, const Outline& place) {
        Arr<const T*> found;
        for (const Element* element : findElementsNear(doc, place))
            found.push_back(static_cast<const T*>(element));
        return found;
    }
    // The same for elements that a vertical plane intersects.
    void findAcross(const ADocument* doc, const Plane& plane, kvo::Set<ElementId>* ids);
    const Outline& getPlaceOf(ElementId found) const { return m_entries.at(found).place; }

private:
    // An element's size depends on its type, so changes of the type matter, too.
    struct Entry {
        Outline place;
        ElementId typeId;
    };

    Arr<const Element*> findElementsNear(const ADocument* doc, const Outline& place);
    void update(const ADocument* doc);
    void enterChanged(const ADocument& doc);
    void check(const ADocument& doc) const;
    void enter(const Element& element);
    void leave(ElementId id);

    const GetPlace m_getPlace;
    bool m_isComplete = false;
    ChangedElements m_changed;
    kvo::Map<ElementId, Entry> m_entries;
    std::unordered_map<int, std::unordered_set<int>> m_idsByType;
    PlanIndex<ElementId> m_index;
};
