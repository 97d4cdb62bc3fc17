// Finds the elements of a document that use a parameter. It is notified of all changes to elements and processes them
// on the next update, so undo, copying and reloading need no special handling.
#pragma once

#include "Ostrel/Kvo.h"
#include "TovelDB/Document/ChangedElements.h"

#include <unordered_map>

class ADocument;
class Element;

class ParamUsers {
public:
    using FindParams = kvo::Set<ElementId> (*)(const Element*);  // the element is null if it was deleted

    explicit ParamUsers(FindParams findParams) : m_findParams(findParams) {}
    void onElementChanged(ElementId id) { m_changed.add(id); }
    const ParamUsers& update(const ADocument* doc);
    const kvo::Set<ElementId>& find(ElementId paramId) const;

private:
    void updateEntry(ElementId id, const Element* element);

    FindParams m_findParams;
    bool m_isComplete = false;  // false if its owner was read from a file
    ChangedElements m_changed;
    std::unordered_map<ElementId, kvo::Set<ElementId>> m_paramsByElement;
    kvo::Map<ElementId, kvo::Set<ElementId>> m_elementsByParam;
};
