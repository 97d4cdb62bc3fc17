// Parts of a component, such as the planks of a rack. They are separate elements in schedules, but are positioned by
// the component. Users can only change them through it.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/ResourceId.h"

class ADocument;
class Element;

bool isPart(const Element& element);
// Checks the component that contains the part, then the one containing that, and so on, until the predicate returns
// true.
bool isAnySuperComponent(const Element& part, const kvo::Closure1<const Element&, bool>& isMeant);

inline constexpr ResourceId kPartsGoWithWhole{"String_TovelDB_GoesWithWhole", 60643};

// Tells the user that parts can't be changed individually.
void refusePartsAlone(ADocument* doc, const kvo::Set<ElementId>& parts);
// For operations on a single element: if it is a part, posts a message and returns true. False during regeneration and
// loading, because parts are then updated by the same operations.
bool refuseIfPart(const Element& element);
// The same for properties that are set by the component, such as the type.
bool refuseIfInherited(const Element& part);
