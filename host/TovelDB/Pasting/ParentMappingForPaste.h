// Maps parents that aren't copied to elements of the target. Each parent either has a counterpart, has none, or hasn't
// been looked up yet.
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

    // -1 for a parent without counterpart. Returns Err_InvalidInput and changes nothing if the target has no such
    // element.
    Err addMapping(ElementId parent, ElementId destination, int requestType = 0, Err* error = nullptr);
    void addParents(const kvo::Set<ElementId>& parents);  // adds them as not looked up yet

    State getState(ElementId parent) const;
    // False if the parent is unknown. `destination` is only set if there is a counterpart.
    bool getDestinationId(ElementId parent, ElementId* destination) const;
    Arr<ElementId> getUnmappedParents() const;  // in ascending order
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
