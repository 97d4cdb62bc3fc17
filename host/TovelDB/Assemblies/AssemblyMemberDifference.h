// Why two assembly members differ.
#pragma once

#include "Ostrel/ElementId.h"

// Base of the reasons that a comparison hands back through an owner of this type, hence the
// virtual destructor. Category and type differences carry a pair of ids; those for parameters and
// geometry say no more than their class.
class AssemblyMemberDifference {
public:
    virtual ~AssemblyMemberDifference() = default;
};

class AssemblyMemberDifferentCategory : public AssemblyMemberDifference {
public:
    AssemblyMemberDifferentCategory(ElementId first, ElementId second) : m_first(first), m_second(second) {}
    ElementId m_first, m_second;
};

class AssemblyMemberDifferentType : public AssemblyMemberDifference {
public:
    AssemblyMemberDifferentType(ElementId first, ElementId second) : m_first(first), m_second(second) {}
    ElementId m_first, m_second;
};

class AssemblyMemberDifferentParameters : public AssemblyMemberDifference {};
class AssemblyMemberDifferentGeometry : public AssemblyMemberDifference {};
