// A set of integers that can be owned and stored.
#pragma once

#include "Ostrel/AObject.h"
#include "Ostrel/Kvo.h"

class IntSetWrapper : public AObject {
    A_CLASS(IntSetWrapper)
public:
    IntSetWrapper() = default;
    explicit IntSetWrapper(kvo::Set<int> set) : m_set(std::move(set)) {}

    kvo::Set<int> m_set;
};
