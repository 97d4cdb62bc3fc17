// View annotations, such as tags and dimensions, and the elements they refer to.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/HostOrLinkElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/Registered.h"

class ADocument;
class ARuntimeClass;
class Element;
class Trf;

// Registers a function that finds the elements, including linked ones, that a class of annotations refers to.
class RegisterNotedElements : public Registered<RegisterNotedElements> {
public:
    using Find = void (*)(const Element& note, Arr<HostOrLinkElementId>* noted);
    RegisterNotedElements(const ARuntimeClass* kind, Find find) : kind(kind), find(find) {}
    const ARuntimeClass* const kind;
    const Find find;
};

// The annotations in a project's views that should move with these elements. All elements that they refer to must be
// moved, directly or with a group or host. In families, these are dimensions that have to be rotated or mirrored.
kvo::Set<ElementId> findFollowingAnnotations(const ADocument* doc, const kvo::Set<ElementId>& moved, const Trf& trf);

// Disables this in its scope, because pasting moves annotations itself.
class SuppressNoteMoves {
public:
    SuppressNoteMoves();
    ~SuppressNoteMoves();
    SuppressNoteMoves(const SuppressNoteMoves&) = delete;

private:
    const bool m_before;
};
