// The family member from which a piece of type geometry originates.
#pragma once
#include "Ostrel/ARuntimeClass.h"

class FamSymMemberIdx {
    A_RECORD(FamSymMemberIdx)

public:
    FamSymMemberIdx() = default;
    FamSymMemberIdx(int memberIdx, bool assignTags) : m_memberIdx(memberIdx), m_assignTags(assignTags) {}

    int getMemberIdx() const { return m_memberIdx; }
    bool shouldAssignTags() const { return m_assignTags; }

private:
    int m_memberIdx = -1;
    bool m_assignTags = false;
};
