// Records of joins: what each curve driver stores for a join, and what auto-joining reports.
#pragma once
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/Arr.h"
#include "Ostrel/ElementId.h"

// The positions at which a member can be joined: its ends 0 and 1, its sides, and from 4 on the controls in between.
enum JoinedSide : int { LeftSide = 2, RightSide = 3 };
constexpr bool isEnd(int control) { return control == 0 || control == 1; }
constexpr bool isSide(int control) { return control == LeftSide || control == RightSide; }
constexpr bool isBetweenEnds(int control) { return control > RightSide; }
constexpr int getOtherSide(int side) { return side == LeftSide ? RightSide : LeftSide; }

// One member of a join and the position at which it is joined.
class EndInfo {
    A_RECORD(EndInfo)

public:
    EndInfo() = default;
    EndInfo(ElementId element, int end, bool flag = false) : m_elemId(element), m_end(end), m_flag(flag) {}

    ElementId getElementId() const { return m_elemId; }
    int getEnd() const { return m_end; }
    bool isSide() const { return ::isSide(m_end); }
    bool getFlag() const { return m_flag; }
    void setEnd(int end) { m_end = end; }

    // Compares element and end only; the flag is ignored.
    bool operator==(const EndInfo& other) const { return m_elemId == other.m_elemId && m_end == other.m_end; }
    bool operator<(const EndInfo& other) const {
        return m_elemId == other.m_elemId ? m_end < other.m_end : m_elemId < other.m_elemId;
    }

private:
    ElementId m_elemId;
    int m_end = -1;
    bool m_flag = false;
};

// A join as stored by each of its members. All members, including the owner, store the same ordered list; later members
// are cut by earlier ones.
class CDJoinInfo {
    A_RECORD(CDJoinInfo)

public:
    int numElemsAtJoin() const { return m_members.size(); }
    const EndInfo& getElemAtJoin(int index) const;  // invalid, with a warning, if the index is out of range
    const Arr<EndInfo>& getMembers() const { return m_members; }
    int find(const EndInfo& member) const;
    bool isMidJoin() const;  // whether a member is joined along its side

    void setMembers(const Arr<EndInfo>& members) { m_members = members; }
    void setElemsAtJoin(const Arr<EndInfo>& members) { setMembers(members); }
    void assign(const CDJoinInfo& other) { *this = other; }

private:
    Arr<EndInfo> m_members;
};

// Decides which elements auto-joining may join. `question` identifies the caller.
class AutoJoinFilter {
public:
    virtual ~AutoJoinFilter() = default;
    virtual bool accepts(ElementId element, int question) const = 0;
};

// A join of two elements that auto-joining has made or is going to make. An end of -1 means the whole element.
class CDAutoJoin {
public:
    CDAutoJoin() = default;
    CDAutoJoin(ElementId first, ElementId second, int firstEnd, int secondEnd, bool atSide, int type, double value)
        : m_first(first, firstEnd), m_second(second, secondEnd), m_atSide(atSide), m_type(type), m_value(value) {}

    const EndInfo& getFirst() const { return m_first; }
    const EndInfo& getSecond() const { return m_second; }
    bool isAtSide() const { return m_atSide; }
    int getType() const { return m_type; }
    double getValue() const { return m_value; }

private:
    EndInfo m_first;
    EndInfo m_second;
    bool m_atSide = false;
    int m_type = 0;
    double m_value = 0.0;
};
