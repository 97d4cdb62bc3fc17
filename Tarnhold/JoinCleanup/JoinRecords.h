// The records that a cleaned-up end keeps of the elements it met, and the height ranges of elements.
#pragma once

#include "Kernova/Curves/CDJoinInfo.h"
#include "Ostrel/Err.h"
#include "Ostrel/XYZ.h"

#include <limits>

class Element;

// An element joined to an end by an AdjustEndGStep. End -1 is a column or foundation that supports the end. Other
// members on it are recorded with its id as their parent.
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
    // How far from the centre of the neighbour the end stops.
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
// End -1 means that the whole element is joined.
inline bool isJoinedAsWhole(const EndInfo& info) { return info.getEnd() == -1; }

// A control that moves the face that cuts off an end inside a neighbour.
struct ShapeHandleForEndAdjust {
    A_RECORD(ShapeHandleForEndAdjust)
public:
    ShapeHandleForEndAdjust() = default;
    ShapeHandleForEndAdjust(const XYZ& point, const XYZ& direction, ElementId refId)
        : m_vPoint(point), m_dirVec(direction), m_refId(refId) {}

    XYZ m_vPoint, m_dirVec;
    ElementId m_refId;  // the neighbour; -1 if the control can be reused for another one
    int m_tag = -1;     // of its node in the graphics
};

// The records of either kind of step.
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

// The first record of the element. Err_Failure, and index -1, if there is none.
Err getElemIndexInEndInfoList(ElementId id, EndInfoListRef records, int* index);

// The lowest and highest point of a wall, or of the type's bounding box for members, columns and foundations. Fails for
// other elements.
Err getElemZSpan(const Element* element, double (&span)[2]);
// Whether two elements are at the same height. The first also accepts gaps of less than kJoinReach; the second requires
// an overlap of more than that.
bool doVerticalRangesOverlap(const Element* a, const Element* b);
bool elemsOverlapInHeight(const Element* a, const Element* b);
