/*
 * Keeps one entry per parent: a state and, for mapped parents, the counterpart in the destination.
 * addParents registers parents that still need a lookup, addMapping records the outcome, and the
 * getters select entries by state. A parent without an entry reads as not looked at.
 */
#include "TovelDB/Pasting/ParentMappingForPaste.h"

#include "TovelDB/Document/ADocument.h"

ParentMappingForPaste::ParentMappingForPaste(const ADocument* source, const ADocument* destination,
                                             const kvo::Map<ElementId, ElementId>* initial)
    : m_source(source), m_destination(destination) {
    if (initial)
        for (const auto& [parent, counterpart] : *initial)
            addMapping(parent, counterpart);
}

Err ParentMappingForPaste::addMapping(ElementId parent, ElementId destination, int, Err* error) {
    // An invalid ID passes the check and is stored as NoCounterpart. A later call for the same
    // parent overwrites the earlier outcome.
    const Err err = !destination.isValid() || m_destination->getElement(destination) ? Err_Success : Err_InvalidInput;
    if (!err)
        m_entries[parent] = {destination.isValid() ? State::Mapped : State::NoCounterpart, destination};
    if (error)
        *error = err;
    return err;
}

void ParentMappingForPaste::addParents(const kvo::Set<ElementId>& parents) {
    // emplace leaves existing entries alone, so a parent that is already mapped keeps its
    // counterpart.
    for (const ElementId parent : parents)
        m_entries.emplace(parent, Entry());
}

ParentMappingForPaste::State ParentMappingForPaste::getState(ElementId parent) const {
    const Entry* entry = kvo::find(m_entries, parent);
    return entry ? entry->state : State::NotLookedAt;
}

bool ParentMappingForPaste::getDestinationId(ElementId parent, ElementId* destination) const {
    const Entry* entry = kvo::find(m_entries, parent);
    if (entry && entry->state == State::Mapped)
        *destination = entry->destination;
    // Also true for a parent that isn't mapped or is only found in the source; `destination` is
    // then untouched, so callers should initialise it.
    return entry || (m_source && m_source->getElement(parent));
}

Arr<ElementId> ParentMappingForPaste::getUnmappedParents() const {
    Arr<ElementId> parents;
    for (const auto& [parent, entry] : m_entries)
        if (entry.state != State::Mapped)
            parents.push_back(parent);
    return parents;
}

kvo::Map<ElementId, ElementId> ParentMappingForPaste::getMappedParents() const {
    kvo::Map<ElementId, ElementId> mapped;
    for (const auto& [parent, entry] : m_entries)
        if (entry.state == State::Mapped)
            mapped.emplace(parent, entry.destination);
    return mapped;
}
