// What an end that was cleaned up remembers of those it met, and how high they reach.
#pragma once

#include "Kernova/Curves/CDJoinInfo.h"
#include "Ostrel/Err.h"
#include "Ostrel/XYZ.h"

#include <limits>

class Element;

// One element that an AdjustEndGStep joined to its end. End -1: a column or foundation that carries the end. What else
// rests on that one is recorded with its id as the parent.
class OffsetEndInfo {
    A_RECORD(OffsetEndInfo)
public:
    static constexpr double Unset = std::numeric_limits<double>::min();

    OffsetEndInfo() : m_endinfo(ElementId(), 0) {}
    OffsetEndInfo(const EndInfo& info, double offset = Unset, ElementId parentId = ElementId())
        : m_endinfo(info), m_offset(offset), m_parentId(parentId) {}

    const EndInfo& getEndInfo() const { return m_endinfo; }
    ElementId getElementId() const { return m_endinfo.getElementId(); }
    int getEnd() const { return m_endinfo.getEnd(); }
    void setEndInfo(const EndInfo& info) { m_endinfo = info; }
    // How far within a neighbour, from its middle, the end stops.
    double getOffset() const { return m_offset; }
    void setOffset(double offset) { m_offset = offset; }
    ElementId getParentId() const { return m_parentId; }

private:
    EndInfo m_endinfo;
    double m_offset = Unset;
    ElementId m_parentId;
};

inline const EndInfo& endInfoOf(const EndInfo& record) { return record; }
inline const EndInfo& endInfoOf(const OffsetEndInfo& record) { return record.getEndInfo(); }
// An element at end -1 is joined as a whole.
inline bool isJoinedAsWhole(const EndInfo& info) { return info.getEnd() == -1; }

// A control by which the user moves the face at which an end stops within a neighbour.
struct ShapeHandleForEndAdjust {
    A_RECORD(ShapeHandleForEndAdjust)
public:
    ShapeHandleForEndAdjust() = default;
    ShapeHandleForEndAdjust(const XYZ& point, const XYZ& direction, ElementId refId)
        : m_vPoint(point), m_dirVec(direction), m_refId(refId) {}

    XYZ m_vPoint, m_dirVec;
    ElementId m_refId;  // the neighbour; -1: the handle is free for another one
    int m_tag = -1;     // of its node among the graphics
};

// The records of either step.
class EndInfoListRef {
public:
    EndInfoListRef(const Arr<EndInfo>& records) : m_plain(&records) {}
    EndInfoListRef(const Arr<OffsetEndInfo>& records) : m_withOffsets(&records) {}

    int size() const { return m_plain ? m_plain->size() : m_withOffsets->size(); }
    const EndInfo& operator[](int index) const {
        return m_plain ? (*m_plain)[index] : (*m_withOffsets)[index].getEndInfo();
    }
    Arr<EndInfo> copy() const {
        Arr<EndInfo> infos;
        for (int i = 0; i < size(); ++i)
            infos.push_back((*this)[i]);
        return infos;
    }

private:
    const Arr<EndInfo>* m_plain = nullptr;
    const Arr<OffsetEndInfo>* m_withOffsets = nullptr;
};

// The first record of the element. Err_Failure: there is none, and the index is -1.
Err getElemIndexInEndInfoList(ElementId id, EndInfoListRef records, int* index);

// The lowest and highest point of a wall, or of what stands for a member, column or foundation: the box of its type.
// Fails for all others.
Err getElemZSpan(const Element* element, double (&span)[2]);
// Whether two are at one height: the first also when they miss each other by less than kJoinReach, the second only when
// they have more than that in common.
bool doVerticalRangesOverlap(const Element* a, const Element* b);
bool elemsOverlapInHeight(const Element* a, const Element* b);
