// Shared by the source files of ElementGroup.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

#include <utility>

class ADocument;
class Element;
class Trf;

// Allows the group to change its members within a scope.
class Opened {
public:
    explicit Opened(bool* flag) : m_flag(flag), m_before(std::exchange(*flag, true)) {}
    ~Opened() { *m_flag = m_before; }
    Opened(const Opened&) = delete;
    Opened& operator=(const Opened&) = delete;

private:
    bool *m_flag, m_before;
};

// The parameter for the height above the level. Invalid if the element has none.
ElementId findHeightParam(const Element& element, double* height);

// The transform of a component, even if it hasn't been regenerated since it was moved.
Trf findPlace(const Element& component);
