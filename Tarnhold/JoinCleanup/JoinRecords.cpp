// Looks up an element among the records of a joint and compares elements by height. `getElemZSpan`
// measures one element, and both overlap tests call it for each of their two elements. They differ
// only in the sign of the tolerance, and an element without a span overlaps nothing.
#define A_SOURCE "Elem\\StructJoinCleanup"
#include "JoinCleanup/JoinRecords.h"

#include "FramingEnds/LogicalEndJoins.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Outline.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

A_RECORD_DEF(OffsetEndInfo)
A_FIELDS(OffsetEndInfo, 2, A_F(m_endinfo), A_F(m_offset), A_F(m_parentId))
A_RECORD_DEF(ShapeHandleForEndAdjust)
A_FIELDS(ShapeHandleForEndAdjust, 1, A_F(m_vPoint), A_F(m_dirVec), A_F(m_refId), A_F(m_tag))

Err getElemIndexInEndInfoList(ElementId id, EndInfoListRef records, int* index) {
    if (index)
        *index = -1;
    if (!id.isValid() || !index)
        return A_WARNED(Err_InvalidInput, "Bad input to getElemIndexInEndInfoList.");
    for (int i = 0; i < records.size(); ++i)
        if (records[i].getElementId() == id) {
            *index = i;
            return Err_Success;
        }
    return Err_Failure;
}

Err getElemZSpan(const Element* element, double (&span)[2]) {
    if (const auto* wall = asKindOf<VWall>(element))
        return wall->getZSpan(span, 0.0);
    const auto* inst = asKindOf<FamilyInstance>(element);
    // Anything but a FamilyInstance gets a default id, which fails the category check below, so
    // `inst` isn't null after it.
    const ElementId category = inst ? inst->getCategoryId() : ElementId();
    const bool isFraming = category == OST_StructuralFraming;
    if (!isFraming && category != OST_StructuralColumns && category != OST_StructuralFoundation)
        return Err_Failure;
    const FamilySymbol* type = inst->getComputedSymbol();
    XYZ low, high;
    if (!type || !type->getBBox(&low, &high))
        return Err_Failure;
    if (!isFraming) {
        span[0] = inst->getTrf().mapPoint(low).z;
        span[1] = inst->getTrf().mapPoint(high).z;
        return Err_Success;
    }
    // Reduce the height by the join tolerance at each corner, so that slight slopes and rotations make no difference.
    span[0] = std::numeric_limits<double>::max();
    // Starts inside out, so that the first corner sets both bounds.
    span[1] = -span[0];
    const Outline box(low, high);
    // The bits of `corner` pick the coordinates: 5 is high x, low y and high z.
    for (int corner = 0; corner < 8; ++corner) {
        const XYZ at(corner & 4 ? high.x : low.x, corner & 2 ? high.y : low.y, corner & 1 ? high.z : low.z);
        const double z = inst->getTrf().mapPoint(at).z;
        // A later corner moves a bound only if it is more than kJoinReach outside it. With the top
        // at 10, a corner half of kJoinReach higher leaves it at 10.
        if (z - kJoinReach > span[1])
            span[1] = z;
        if (z + kJoinReach < span[0])
            span[0] = z;
    }
    return Err_Success;
}

bool doVerticalRangesOverlap(const Element* a, const Element* b) {
    double spanOfA[2], spanOfB[2];
    // Spans of 0 to 10 and 10 to 20 pass here, because 10 + kJoinReach > 10.
    return !getElemZSpan(a, spanOfA) && !getElemZSpan(b, spanOfB) && spanOfB[1] + kJoinReach > spanOfA[0] &&
           spanOfA[1] + kJoinReach > spanOfB[0];
}

bool elemsOverlapInHeight(const Element* a, const Element* b) {
    double spanOfA[2], spanOfB[2];
    // The same two spans fail here, because 10 - kJoinReach is less than 10.
    return !getElemZSpan(a, spanOfA) && !getElemZSpan(b, spanOfB) && spanOfB[1] - kJoinReach > spanOfA[0] &&
           spanOfA[1] - kJoinReach > spanOfB[0];
}
