// Which changes of an element can make a join appear or go. The join handler hears of every change, so what is
// registered has no effect.
#pragma once

#include "Kernova/Curves/CurveEnumerations.h"
#include "Ostrel/ElementId.h"

class ARuntimeClass;
class Element;

class AutoJoinDependencyFilter {
public:
    virtual ~AutoJoinDependencyFilter() = default;
    virtual bool qualifies(const Element* element) const = 0;
    virtual const ARuntimeClass* getFilteredClass() const = 0;

protected:
    void addAutoJoinDependency(int /*atomType*/, AutoJoinId::Enum, int /*index*/) {}
    void addAutoJoinDependency(int /*atomType*/, AutoJoinId::Enum, ElementId /*paramId*/) {}
};
