// Defines which changes of an element require its automatic joins to be checked again. Modules derive from this class,
// register the dependencies in the constructor and keep one object of each derived class.
//
// The document's join handler checks every changed element. This filter is for callers that need a narrower answer.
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

    // Called only for elements of the filter's class.
    virtual bool passesFilter(const Element* element) const = 0;
    virtual const ARuntimeClass* getFilterClass() const = 0;

    // All kinds of joins that may change when the atom is touched.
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
