// A set of element ids that can be stored as the value of a map.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/ElementId.h"
#include "Ostrel/Kvo.h"

class ElementIdSetWrapperClass : public AObject {
    A_CLASS(ElementIdSetWrapperClass)
public:
    ElementIdSetWrapperClass() = default;
    explicit ElementIdSetWrapperClass(kvo::Set<ElementId> set) : m_set(std::move(set)) {}

    kvo::Set<ElementId> m_set;
};
