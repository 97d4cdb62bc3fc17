// Notes in views, such as tags and dimensions, and the elements that they are about.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/HostOrLinkElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Registered.h"

class ADocument;
class ARuntimeClass;
class Element;

// Names what notes of a kind are about, also in links.
class RegisterNotedElements : public Registered<RegisterNotedElements> {
public:
    using Find = void (*)(const Element& note, Arr<HostOrLinkElementId>* noted);
    RegisterNotedElements(const ARuntimeClass* kind, Find find) : kind(kind), find(find) {}
    const ARuntimeClass* const kind;
    const Find find;
};

// The notes in the views of a project that go along when these elements are moved: all that they are about does, as one
// of these, in a group or on a host.
kvo::Set<ElementId> findNotesThatGoAlong(const ADocument* doc, const kvo::Set<ElementId>& moved);

// While it lives, none do: who pastes elements takes their notes along himself.
class LeaveNotes {
public:
    LeaveNotes();
    ~LeaveNotes();
    LeaveNotes(const LeaveNotes&) = delete;

private:
    const bool m_before;
};
