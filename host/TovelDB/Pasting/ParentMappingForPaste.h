// What stands in the target for the elements on which copies depend and which do not come along. Of each parent it says
// one of three things: nobody has looked for a counterpart yet, there is none, or which one it is.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Err.h"
#include "Ostrel/Kvo.h"

class ADocument;

class ParentMappingForPaste {
public:
    enum class State { NotLookedAt, NoCounterpart, Mapped };

    ParentMappingForPaste(const ADocument* source, const ADocument* destination,
                          const kvo::Map<ElementId, ElementId>* initial = nullptr);

    // -1 for a parent without counterpart. Err_InvalidInput and unchanged when the target has no such element.
    Err addMapping(ElementId parent, ElementId destination, int requestType = 0, Err* error = nullptr);
    void addParents(const kvo::Set<ElementId>& parents);  // to be looked at

    State getState(ElementId parent) const;
    // False for an id that the source does not have. The destination stays as it is unless there is one.
    bool getDestinationId(ElementId parent, ElementId* destination) const;
    Arr<ElementId> getUnmappedParents() const;  // ascending
    kvo::Map<ElementId, ElementId> getMappedParents() const;

private:
    struct Entry {
        State state = State::NotLookedAt;
        ElementId destination;
    };
    const ADocument* m_source;
    const ADocument* m_destination;
    kvo::Map<ElementId, Entry> m_entries;
};
