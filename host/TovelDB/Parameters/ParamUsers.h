// Which elements of a document use a parameter in some way. It is notified of every element that changes, comes or
// goes, and looks at those when it is brought up to date, so that undo, copies and reloading need nothing of their own.
#pragma once

#include "Ostrel/Kvo.h"
#include "TovelDB/Document/ChangedElements.h"

#include <unordered_map>

class ADocument;
class Element;

class ParamUsers {
public:
    using FindParams = kvo::Set<ElementId> (*)(const Element*);  // the element may be null: it is gone

    explicit ParamUsers(FindParams findParams) : m_findParams(findParams) {}
    void onElementChanged(ElementId id) { m_changed.add(id); }
    const ParamUsers& update(const ADocument* doc);
    const kvo::Set<ElementId>& find(ElementId paramId) const;

private:
    void lookAt(ElementId id, const Element* element);

    FindParams m_findParams;
    bool m_isComplete = false;  // not when its owner was read from a file
    ChangedElements m_changed;
    std::unordered_map<ElementId, kvo::Set<ElementId>> m_paramsByElement;
    kvo::Map<ElementId, kvo::Set<ElementId>> m_elementsByParam;
};
