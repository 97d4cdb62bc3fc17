// Answers position queries from cached boxes, which update brings up to date before each search.
// enterChanged either builds everything anew or enters just the changed elements and the users of
// changed types again. m_entries, m_idsByType and m_index are written together by enter and leave
// and must keep describing the same elements. getPlaceOf doesn't update and throws for an unknown
// id, so it needs one that a search has just returned.
#define A_SOURCE "Kernova\\ElementPlaces"
#include "Kernova/Curves/ElementPlaces.h"

#include "Formex/Plane.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/KeptDataCheck.h"

#include <utility>

void ElementPlaces::findAll(const ADocument* doc, kvo::Set<ElementId>* ids) {
    update(doc);
    for (const auto& [id, entry] : m_entries)
        ids->insert(id);
}

void ElementPlaces::findNear(const ADocument* doc, const Outline& place, kvo::Set<ElementId>* ids) {
    update(doc);
    if (!place.isEmpty())
        m_index.findNear(place, ids);
}

Arr<const Element*> ElementPlaces::findElementsNear(const ADocument* doc, const Outline& place) {
    kvo::Set<ElementId> ids;
    findNear(doc, place, &ids);
    Arr<const Element*> elements;
    for (const ElementId id : ids)
        elements.push_back(doc->getElement(id));
    return elements;
}

void ElementPlaces::findAcross(const ADocument* doc, const Plane& plane, kvo::Set<ElementId>* ids) {
    update(doc);
    m_index.findAcross(plane.getOrigin(), plane.getNorm(), ids);
}

void ElementPlaces::update(const ADocument* doc) {
    if (m_isComplete && m_changed.isEmpty())
        return;
    try {
        enterChanged(*doc);
    } catch (...) {  // if memory has run out, the remaining changes are lost
        // Clearing the flag makes the next query build the index anew, which needs no list of
        // changes.
        m_isComplete = false;
        throw;
    }
    if (isKeptDataChecked(doc) && doc->getRegenStepRepository()->isSettled())  // others may still have to follow
        check(*doc);
}

void ElementPlaces::enterChanged(const ADocument& doc) {
    // The flag is set before the work is done; if an exception interrupts it, update takes it
    // back. Earlier changes are dropped because the full pass reads every element as it is now.
    if (!std::exchange(m_isComplete, true)) {
        m_changed.clear();
        m_entries.clear();
        m_idsByType.clear();
        m_index = {};
        for (const ElementId id : doc.getAllElementIds())
            enter(*doc.getElement(id));
    }
    // If 7 is a type used by 12 and 15, a change of 7 marks those two as well, and their boxes are
    // computed again.
    for (const int number : m_changed.get())
        if (const auto users = m_idsByType.find(number); users != m_idsByType.end())
            for (const int user : users->second)
                m_changed.add(ElementId(user));
    for (const int number : m_changed.take()) {
        leave(ElementId(number));
        if (const Element* element = doc.getElement(ElementId(number)))
            enter(*element);
    }
}

void ElementPlaces::check(const ADocument& doc) const {
    constexpr double kTolerance = 1e-6;
    for (const ElementId id : doc.getAllElementIds()) {
        const Outline place = m_getPlace(*doc.getElement(id));
        const auto found = m_entries.find(id);
        const Outline known = found == m_entries.end() ? Outline() : found->second.place;
        // Two boxes count as equal if each contains the other within the tolerance.
        if (place.isEmpty() != known.isEmpty() ||
            (!place.isEmpty() && !(place.contains(known, kTolerance) && known.contains(place, kTolerance))))
            A_WARN(AString::format("%s %d has moved, but was not reported as changed",
                                   doc.getElement(id)->debugGetClassName(), id.getInt()));
    }
}

void ElementPlaces::enter(const Element& element) {
    const Outline place = m_getPlace(element);
    if (place.isEmpty())
        return;
    const ElementId shown = element.getGeomRefSymbolId();  // may be a slave
    const ElementId typeId = shown.isValid() ? shown : element.getTypeId();
    m_entries[element.getId()] = {place, typeId};
    m_idsByType[typeId.getInt()].insert(element.getId().getInt());
    m_index.enter(element.getId(), place);
}

// Uses the stored box and type rather than the element, which may have moved, changed its type or
// been deleted by now. Ids that were not entered are skipped.
void ElementPlaces::leave(ElementId id) {
    const auto known = m_entries.find(id);
    if (known == m_entries.end())
        return;
    m_index.remove(id, known->second.place);
    const auto users = m_idsByType.find(known->second.typeId.getInt());
    users->second.erase(id.getInt());
    if (users->second.empty())
        m_idsByType.erase(users);
    m_entries.erase(known);
}
