/*
 * Packs each list of atom types into a bit mask, where types that differ by 64 share a bit.
 */
#include "TovelDB/Regeneration/PropagatedAtoms.h"

PropagatedAtoms::PropagatedAtoms(const ARuntimeClass* elementClass, std::span<const int> first,
                                 std::span<const int> again)
    : DetachedVirtualSlot(elementClass) {
    for (int type : first)
        m_first |= getBit(type);
    for (int type : again)
        m_again |= getBit(type);
}
