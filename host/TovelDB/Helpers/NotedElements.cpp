#include "TovelDB/Helpers/NotedElements.h"

#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Document/ElementTable.h"

#include <algorithm>
#include <utility>

static thread_local bool s_areNotesLeft = false;

LeaveNotes::LeaveNotes() : m_before(std::exchange(s_areNotesLeft, true)) {}
LeaveNotes::~LeaveNotes() { s_areNotesLeft = m_before; }

static bool goesAlong(const ADocument* doc, ElementId id, const kvo::Set<ElementId>& moved, int depth = 0) {
    constexpr int kDeepest = 20;  // of groups in groups, and of what stands on each other
    const Element* element = doc->getElement(id);
    if (!element || depth > kDeepest)
        return false;
    if (moved.count(id) || goesAlong(doc, element->getGroupId(), moved, depth + 1))
        return true;
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    return module && goesAlong(doc, module->getHostId2Cut(element), moved, depth + 1);
}

kvo::Set<ElementId> findNotesThatGoAlong(const ADocument* doc, const kvo::Set<ElementId>& moved) {
    kvo::Set<ElementId> notes;
    if (s_areNotesLeft || moved.empty() || doc->getOwnerFamilyBase())  // in families dimensions hold what they measure
        return notes;
    for (const RegisterNotedElements* kind : RegisterNotedElements::getAll())
        for (const ElementId id : doc->getElementTable().getIds(kind->kind)) {
            const Element& note = *doc->getElement(id);
            if (!note.getOwnerDBViewId().isValid() || moved.count(id))
                continue;
            Arr<HostOrLinkElementId> noted;
            kind->find(note, &noted);
            if (!noted.empty() && std::all_of(noted.begin(), noted.end(), [&](const HostOrLinkElementId& each) {
                    return goesAlong(doc, each.hostId(), moved);
                }))
                notes.insert(id);
        }
    return notes;
}
