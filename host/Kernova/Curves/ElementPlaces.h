// Knows where elements of a document lie on the ground, so that a question about a place asks only those around it. Its
// owner passes on every change of an element, and it looks at those when it is asked.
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
    // Empty for elements that nobody looks for here.
    using GetPlace = Outline (*)(const Element& element);
    explicit ElementPlaces(GetPlace getPlace) : m_getPlace(getPlace) {}

    void onElementChanged(ElementId id) { m_changed.add(id); }

    void findAll(const ADocument* doc, kvo::Set<ElementId>* ids);
    // Seen from above. Some of them may only lie near the place: `getPlaceOf` tells.
    void findNear(const ADocument* doc, const Outline& place, kvo::Set<ElementId>* ids);
    // The same in ascending order, for an index that only knows elements of one class.
    template <class T>
    Arr<const T*> findNear(const ADocument* doc, const Outline& place) {
        Arr<const T*> found;
        for (const Element* element : findElementsNear(doc, place))
            found.push_back(static_cast<const T*>(element));
        return found;
    }
    // The same for those that an upright plane goes through.
    void findAcross(const ADocument* doc, const Plane& plane, kvo::Set<ElementId>* ids);
    const Outline& getPlaceOf(ElementId found) const { return m_entries.at(found).place; }

private:
    // An element is as large as its type says.
    struct Entry {
        Outline place;
        ElementId typeId;
    };

    Arr<const Element*> findElementsNear(const ADocument* doc, const Outline& place);
    void update(const ADocument* doc);
    void enter(const Element& element);
    void leave(ElementId id);

    const GetPlace m_getPlace;
    bool m_isComplete = false;
    ChangedElements m_changed;
    kvo::Map<ElementId, Entry> m_entries;
    std::unordered_map<int, std::unordered_set<int>> m_idsByType;
    PlanIndex<ElementId> m_index;
};
