// Parts of a component, such as the planks of a rack: elements that schedules list one by one, and that stand where the
// component says. Users change them with their whole, never alone.
#pragma once

#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"
#include "Ostrel/ResourceId.h"

class ADocument;
class Element;

bool isPart(const Element& element);
// Asks about the component around the part, and about those around that, until the answer is true.
bool isAnyWhole(const Element& part, const kvo::Closure1<const Element&, bool>& isMeant);

inline constexpr ResourceId kPartsGoWithWhole{"String_TovelDB_GoesWithWhole", 60643};

// Tells the user why nothing is done with them.
void refusePartsAlone(ADocument* doc, const kvo::Set<ElementId>& parts);
// For what is done to one element: true when it is a part, and then a message says so. A part that follows its whole,
// while the document is regenerated or opened, is changed by the same operations.
bool isRefusedAsPart(const Element& element);
// The same for what the whole gives its part, such as its type.
bool isRefusedAsGiven(const Element& part);
