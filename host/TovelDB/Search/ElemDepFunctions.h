// Questions about who depends on an element.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class ARuntimeClass;
class ElemRecIterTest;
class ElementDependencies;

struct ElemDepFunctions {
    // The elements that cannot live without this one, ascending; with a test, those whose record passes it.
    static Arr<ElementId> getChildren(const ADocument* doc, ElementId id, const ElemRecIterTest* test = nullptr);
    // All that refer to this one, also those that can live without it: an instance does to its type, hidden or not. A
    // level has many of them, of which most callers look for one class.
    static kvo::Set<ElementId> getUsers(const ADocument* doc, ElementId id, const ARuntimeClass* ofClass = nullptr);
    // As they stood after the last change that was taken in.
    static const ElementDependencies& getElementDependenciesNoUpdate(const ADocument* doc);
    static const ElementDependencies& updateAndGetElementDependencies(const ADocument* doc);
    static void invalidateElementDependencies(const ADocument* doc);
};
