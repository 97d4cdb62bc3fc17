// Finds the elements that depend on another one (ElementDependencies.cpp).
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ADocument;
class ARuntimeClass;
class ElemRecIterTest;
class ElementDependencies;

struct ElemDepFunctions {
    // The elements that are deleted with this one, in ascending order. `test` selects them by their records.
    static Arr<ElementId> getChildren(const ADocument* doc, ElementId id, const ElemRecIterTest* test = nullptr);
    // All elements that refer to this one, including those that would survive its deletion, such as the instances of a
    // type. Levels have many users, so pass the class you are looking for.
    static kvo::Set<ElementId> getUsers(const ADocument* doc, ElementId id, const ARuntimeClass* ofClass = nullptr);
    // The dependencies as of their last update.
    static const ElementDependencies& getElementDependenciesNoUpdate(const ADocument* doc);
    static const ElementDependencies& updateAndGetElementDependencies(const ADocument* doc);
    static void invalidateElementDependencies(const ADocument* doc);
};
