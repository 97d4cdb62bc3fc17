// Gives the members of a family's arrays permanent indices, although an array recreates its members whenever their
// number changes. They identify graphics from one regeneration of a type to the next.
#pragma once
#include "Ostrel/AObject.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/Kvo.h"

#include <algorithm>
#include <array>

class ADumpContext;

class ArrMembHistTable : public AObject {
    A_CLASS(ArrMembHistTable)
public:
    bool isEmpty() const { return m_leadingIdx < 0; }  // not used by any regeneration yet
    void startUsing() { m_leadingIdx = std::max(m_leadingIdx, kFirstIdx - 1); }
    void setAwaitingUpgrade(bool awaiting) { m_awaitingUpgrade = awaiting; }

    // The permanent index for one part of an array member. It is assigned on the first call.
    int getEffectiveIdx(int arrayIdx, int member, int part);
    // The index for the part that has the given one in another type. Those of other members are the same in all types.
    int takeIdx(const ArrMembHistTable& other, int idx);
    kvo::Map<int, std::array<int, 3>> getPlaces() const;  // array, member and part by index

    void assign(const ArrMembHistTable& other) { *this = other; }
    void swap(ArrMembHistTable& other) { std::swap(*this, other); }
    void dump(ADumpContext& out) const override;

private:
    static constexpr int kFirstIdx = 1 << 20;  // above the indices of members that aren't in an array
    int m_leadingIdx = -1;
    bool m_awaitingUpgrade = false;
    kvo::Map<std::pair<int, std::pair<int, int>>, int> m_indices;  // by array, member and part
};
