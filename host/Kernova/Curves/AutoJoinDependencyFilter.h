// Tells after which changes of an element its automatic joins of a kind have to be looked at again. A module derives
// from it, registers what it knows in the constructor, and keeps one object of each class.
//
// The document's join handler looks at everything that changed, which is more; this answers who wants to know less.
#pragma once

#include "Kernova/Curves/CurveEnumerations.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ARuntimeClass;
class Atom;
class Element;

class AutoJoinDependencyFilter {
public:
    AutoJoinDependencyFilter(const AutoJoinDependencyFilter&) = delete;
    virtual ~AutoJoinDependencyFilter();

    // Is asked only for elements of its class.
    virtual bool passesFilter(const Element* element) const = 0;
    virtual const ARuntimeClass* getFilterClass() const = 0;

    // All kinds of joins of the element that may change when the atom is touched.
    static kvo::Set<AutoJoinId::Enum> getAutoJoins(const Element* element, const Atom& atom);

protected:
    AutoJoinDependencyFilter();
    void addAutoJoinDependency(int atomType, AutoJoinId::Enum join, int index = -1);
    void addAutoJoinDependency(int atomType, AutoJoinId::Enum join, ElementId paramId);

private:
    struct Dependency {
        int atomType;
        int index;  // -1: any
        AutoJoinId::Enum join;
    };
    Arr<Dependency> m_dependencies;
};
