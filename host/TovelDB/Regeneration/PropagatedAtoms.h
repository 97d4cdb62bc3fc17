// The atoms that elements of a class react to in Element::propagateStep. This avoids calling it for every atom of
// thousands of elements. Classes without such a list are always called:
//
//     constexpr int kFirst[] = {AtomType::ShapeHandle}, s_again[] = {AtomType::HostPhases};
//     const PropagatedAtoms kPassedOn(Door::s_GetARunTimeClass(), kFirst, s_again);
#pragma once

#include "Ostrel/DetachedVirtualSlot.h"

#include <span>

class Element;

class PropagatedAtoms : public DetachedVirtualSlot {
public:
    PropagatedAtoms(const ARuntimeClass* elementClass, std::span<const int> first, std::span<const int> again);
    // Whether atoms of this type may be in the list; false positives are possible. The second pass has its own list.
    bool mayPropagate(int atomType, bool secondPass) const {
        return (secondPass ? m_again : m_first) & getBit(atomType);
    }
    // Whether the list applies to this element.
    virtual bool holdsFor(const Element&) const { return true; }

private:
    static unsigned long getBit(int atomType) { return 1ul << static_cast<unsigned>(atomType) % 64; }
    unsigned long m_first = 0, m_again = 0;
};
