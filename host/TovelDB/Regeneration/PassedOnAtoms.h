// Which atoms the elements of a class pass on in Element::propagateStep, so that a regeneration need not ask each of
// thousands about each atom. A class without such a list is always asked.
//
//     constexpr int kFirst[] = {AtomType::ShapeHandle}, s_again[] = {AtomType::HostPhases};
//     const PassedOnAtoms kPassedOn(Door::s_GetARunTimeClass(), kFirst, s_again);
#pragma once

#include "Ostrel/DetachedVirtualSlot.h"

#include <span>

class Element;

class PassedOnAtoms : public DetachedVirtualSlot {
public:
    PassedOnAtoms(const ARuntimeClass* elementClass, std::span<const int> first, std::span<const int> again);
    // Of the type, or of one that shares its place; the second pass has a list of its own.
    bool mayPassOn(int atomType, bool secondPass) const { return (secondPass ? m_again : m_first) & getBit(atomType); }
    // Whether the list holds for this one.
    virtual bool holdsFor(const Element&) const { return true; }

private:
    static unsigned long getBit(int atomType) { return 1ul << static_cast<unsigned>(atomType) % 64; }
    unsigned long m_first = 0, m_again = 0;
};
