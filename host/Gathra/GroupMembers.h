// What the sources of ElementGroup share.
#pragma once

#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

#include <utility>

class ADocument;
class Element;

// The group changes its members itself.
class Opened {
public:
    explicit Opened(bool* flag) : m_flag(flag), m_before(std::exchange(*flag, true)) {}
    ~Opened() { *m_flag = m_before; }
    Opened(const Opened&) = delete;
    Opened& operator=(const Opened&) = delete;

private:
    bool *m_flag, m_before;
};

// Above its level. None for what has no such height.
ElementId findHeightParam(const Element& element, double* height);
