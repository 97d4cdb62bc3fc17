// Finds the joints of framing. A curve driver only knows its direct joins. A joint also includes members joined through
// neighbours, and members that end at the same point but are joined along another member.
#define A_SOURCE "Elem\\FamInstUtil"
#include "FramingEnds/LogicalEndJoins.h"

#include "CurveDrivers/StructCurveDriverBase.h"
#include "Hosting/FamInstUtil.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/CDJoinInfo.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Outline.h"
#include "Ostrel/PerThread.h"
#include "Ostrel/Trf.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementDependencies.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "Types/FamilySymbol.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <limits>
#include <vector>

// ---- Joints --------------------------------------------------------------------------------------------------------

namespace {

// A joint is stored once, and the map sends each of its members to the same position in the list.
// While caching is off the map stays empty, so a lookup finds nothing and the joint is walked
// again.
struct JointCache {
    bool isOn = false;
    std::vector<Arr<EndInfo>> joints;
    kvo::Map<EndInfo, int> indexByMember;
};
PerThread<JointCache> s_cache;

void addNew(const EndInfo& member, Arr<EndInfo>* queue, const Arr<EndInfo>& joint) {
    if (!queue->contains(member) && !joint.contains(member))
        queue->append(member);
}

// Visits neighbours of neighbours until no new ones are found.
Arr<EndInfo> walkJoint(const ADocument& doc, Arr<EndInfo> queue, const XYZ& point, bool needsSideJoin) {
    Arr<EndInfo> joint;
    for (int next = 0; next < queue.size(); ++next) {
        // Copied, because the queue grows inside this loop and a reference into it might not
        // survive that.
        const EndInfo entry = queue[next];
        // The same entry can be queued twice, because a side entry that resolves to an end is
        // appended below without a check.
        if (joint.contains(entry))
            continue;
        const auto* member = doc.getElementAs<FamilyInstance>(entry.getElementId());
        // Ends above 1 mean that the member is joined along its side. If one of its own ends lies
        // at the point, it is queued again as that end. Otherwise it takes no part in this walk,
        // and the caller adds the side entries.
        if (entry.getEnd() > 1) {
            if (EndInfo atEnd; FamInstUtil::isSideJoinReallyEndJoin(member, point, &atEnd))
                queue.append(atEnd);
            continue;
        }
        // Added even if it is no FamilyInstance or has no curve driver. Its list of joined
        // elements then stays empty and the walk doesn't go on from it.
        joint.append(entry);
        Arr<EndInfo> joined, possible;
        if (member && member->getCurveDriver())
            member->getCurveDriver()->getElemsAtControlJoin(entry.getEnd(), &joined);
        // Collects whatever is directly joined here with an end, so that the search below doesn't
        // return it again. Elements joined with a side are not excluded, because one of their ends
        // may be at the point as well.
        kvo::Set<ElementId> excluded;
        for (const EndInfo& other : joined) {
            if (other.getEnd() > 1)
                continue;
            excluded.insert(other.getElementId());
            if (other.getElementId() != entry.getElementId())
                addNew(other, &queue, joint);
        }
        // Zero means success, so a failed search adds nothing. An end without direct joins isn't
        // searched for further members either.
        if (!joined.empty() &&
            !FamInstUtil::getPossibleEndJoiners(member, entry.getEnd(), excluded, point, &possible, needsSideJoin))
            for (const EndInfo& other : possible)
                addNew(other, &queue, joint);
    }
    return joint;
}

}  // namespace

// Both the constructor and the destructor reset the cache of the current thread. An inner scope
// would therefore empty the cache of the outer one and leave caching switched off when it ends.
BuildBeamJoinsCache::BuildBeamJoinsCache() {
    s_cache.get() = JointCache();
    s_cache.get().isOn = true;
}
BuildBeamJoinsCache::~BuildBeamJoinsCache() { s_cache.get() = JointCache(); }

// The joint is emptied before the input is checked, so a failed call never leaves an earlier
// result in it. The result holds the members found by the walk, followed by those that are joined
// here with their side only.
Err FamInstUtil::getLogicalEndJoins(const FamilyInstance* instance, int end, Arr<EndInfo>* joint, bool needsSideJoin) {
    const StructCurveDriverBase* driver = instance ? instance->getStructCurveDriverBase() : nullptr;
    if (joint)
        joint->clear();
    if (!driver || !joint || end < 0 || end > 1)
        return Err_InvalidInput;
    Arr<EndInfo> joined;
    driver->getElemsAtControlJoin(end, &joined);
    if (joined.empty())
        return Err_Success;
    // An end on a column or wall gets just its direct joins, side entries included. This result
    // isn't cached.
    if (driver->isAttachedToColumn(instance, end, nullptr) || driver->isAttachedToWall(instance, end, nullptr)) {
        *joint = joined;
        return Err_Success;
    }
    XYZ ends[2];
    driver->getEnds(&ends[0], &ends[1]);
    JointCache& cache = s_cache.get();
    const auto known = cache.indexByMember.find(EndInfo(instance->getId(), end));
    if (known != cache.indexByMember.end()) {
        *joint = cache.joints[known->second];
    } else {
        *joint = walkJoint(*instance->getDocument(), joined, ends[end], needsSideJoin);
        if (cache.isOn) {
            // Every member gets the index that the joint is about to have. With 3 joints stored,
            // the members are mapped to 3, and the joint then becomes joints[3]. A later query for
            // any of these ends finds it without another walk.
            for (const EndInfo& member : *joint)
                cache.indexByMember[member] = int(cache.joints.size());
            cache.joints.push_back(*joint);
        }
    }
    // The search runs on a copy, because the joint grows in the loop. Side entries are added after
    // the cache was filled, since they come from the direct joins of this one instance and may
    // differ for the other members of the joint.
    const Arr<EndInfo> atEnds = *joint;
    for (const EndInfo& side : joined)
        if (side.getEnd() > 1 && std::none_of(atEnds.begin(), atEnds.end(), [&](const EndInfo& member) {
                return member.getElementId() == side.getElementId();
            }))
            joint->append(side);
    return Err_Success;
}

// Candidates are the members joined along the sides of this one and the elements that depend on
// it. Framing with an end at the point is returned as that end. Zero means success, even if
// nothing was found.
Err FamInstUtil::getPossibleEndJoiners(const FamilyInstance* member, int end, const kvo::Set<ElementId>& excluded,
                                       const XYZ& point, Arr<EndInfo>* joiners, bool needsSideJoin) {
    const CurveDriver* driver = member ? member->getCurveDriver() : nullptr;
    if (!driver || !joiners || end < 0 || end > 1)
        return Err_InvalidInput;
    joiners->clear();
    const ADocument* doc = member->getDocument();
    const std::vector<ElementId> referring =
        ElemDepFunctions::updateAndGetElementDependencies(doc).getPartialChildren(member->getId());
    if (referring.empty())
        return Err_NotApplicable;
    // An element can be both a side join and a dependent, so it may be returned twice. The walk
    // drops such duplicates when it queues them.
    Arr<ElementId> candidates;
    for (int i = 0; i < driver->getNumSideJoins(); ++i)
        for (const EndInfo& other : driver->getSideJoinInfo(i).getMembers())
            candidates.append(other.getElementId());
    candidates.append(referring.begin(), referring.end());
    // True if either end of the other member lists this one with end 2 or 3, which means that it
    // is joined to the side of this one.
    const auto isJoinedAlongMember = [&](const CurveDriver& other) {
        for (int otherEnd = 0; otherEnd < 2; ++otherEnd) {
            const CDJoinInfo* join = nullptr;
            if (other.getConstControlJoinInfo(otherEnd, &join) == Err_Success &&
                (join->getMembers().contains(EndInfo(member->getId(), 2)) ||
                 join->getMembers().contains(EndInfo(member->getId(), 3))))
                return true;
        }
        return false;
    };
    for (const ElementId id : candidates) {
        const auto* other = excluded.contains(id) ? nullptr : doc->getElementAs<FamilyInstance>(id);
        EndInfo atEnd;
        if (other && other->getCategoryId() == OST_StructuralFraming && other->getCurveDriver() &&
            (!needsSideJoin || isJoinedAlongMember(*other->getCurveDriver())) &&
            isSideJoinReallyEndJoin(other, point, &atEnd))
            joiners->append(atEnd);
    }
    return Err_Success;
}

// The output is written only if the result is true. If both ends are at the point, end 0 is
// returned.
bool FamInstUtil::isSideJoinReallyEndJoin(const FamilyInstance* member, const XYZ& point, EndInfo* joined) {
    XYZ ends[2];
    if (!member || !member->getCurveDriver() || member->getCurveDriver()->getEnds(&ends[0], &ends[1]))
        return false;
    for (int end = 0; end < 2; ++end)
        if (vecAlmostEqual(ends[end], point)) {
            *joined = EndInfo(member->getId(), end);
            return true;
        }
    return false;
}

// ---- Whether an end reaches another element ------------------------------------------------------------------------

namespace {

// A range of heights. A value extends it only if it is outside by more than the tolerance.
struct Span {
    // The limits start reversed, so the first value sets both. With a tolerance of 0.1, after 5.0
    // a value of 5.05 changes nothing, while 5.2 raises the upper limit to 5.2.
    double low = std::numeric_limits<double>::max(), high = -std::numeric_limits<double>::max();

    bool isEmpty() const { return low == std::numeric_limits<double>::max(); }
    void add(double value, double tolerance) {
        if (value - tolerance > high)
            high = value;
        if (low > value + tolerance)
            low = value;
    }
};

// The box is in the coordinates of the symbol, which can be rotated against the world, so all
// eight corners are mapped. Without a box the span stays empty, and an empty span intersects
// nothing.
Span getWorldSpan(const FamilyInstance& instance, double tolerance) {
    Span span;
    Outline box;
    if (!FamInstUtil::getSymbolBBox(&instance, &box, true))
        for (int corner = 0; corner < 8; ++corner)
            span.add(instance.getTrf().mapPoint(box.getCorner(corner)).z, tolerance);
    return span;
}

bool isBent(const FamilyInstance& instance) {
    const CurveDriver* driver = instance.getCurveDriver();
    return driver && driver->getGeomCurve() && !asKindOf<const GLine>(driver->getGeomCurve());
}

// The two corners may be given in any order on each axis. Mapping points into rotated coordinates
// can swap them.
bool isBetween(const XYZ& point, const XYZ& low, const XYZ& high, double tolerance) {
    for (int axis = 0; axis < 3; ++axis)
        if (std::min(low[axis], high[axis]) - tolerance > point[axis] ||
            point[axis] > std::max(low[axis], high[axis]) + tolerance)
            return false;
    return true;
}

}  // namespace

// The box is in the coordinates of the symbol and needs the transform of the instance to be placed
// in the world. On failure the output keeps its former value.
Err FamInstUtil::getSymbolBBox(const FamilyInstance* instance, Outline* box, bool computed) {
    if (!box)
        return Err_InvalidInput;
    if (!instance)
        return Err_NotApplicable;
    const FamilySymbol* type = computed ? instance->getComputedSymbol() : instance->getMasterFamilySymbol();
    XYZ low, high;
    if (!type || !type->getBBox(&low, &high))
        return Err_Failure;
    *box = Outline(low, high);
    return Err_Success;
}

bool FamInstUtil::isPointInBBox(const Outline& box, const XYZ& point, double tolerance) {
    return isBetween(point, box.getMin(), box.getMax(), tolerance);
}

// Both elements are measured along one direction in the coordinates of the other one. For a wall
// these are world coordinates.
bool FamInstUtil::doesEndZSpanIntersectBBox(const FamilyInstance* framing, int end, const Element* other,
                                            double tolerance, bool* isInside) {
    if (isInside)
        *isInside = false;
    const auto* instance = asKindOf<const FamilyInstance>(other);
    const auto* wall = asKindOf<const VWall>(other);
    Outline endBox, otherBox;
    double wallSpan[2] = {0.0, 0.0};
    if (!A_ASSERT(framing && (end == 0 || end == 1) && (instance || wall)) || getSymbolBBox(framing, &endBox, true) ||
        (instance ? getSymbolBBox(instance, &otherBox, true) : wall->getZSpan(wallSpan)))
        return false;
    // Only heights are compared, so the box of a wall is reduced to a vertical segment.
    if (wall)
        otherBox = Outline({0, 0, wallSpan[0]}, {0, 0, wallSpan[1]});
    const Trf toOther = instance ? instance->getTrf().invert() : Trf();
    // Something that follows a line can be tilted, so world up is mapped into its coordinates. For
    // other instances their own z axis is used, which leans with them.
    const bool followsLine = instance && instance->getCurveDriver();
    const XYZ up = followsLine ? toOther.mapVector({0, 0, 1}) : XYZ(0, 0, 1);

    Span ofEnd;
    // The box of a bent member covers its whole curve and says little about the height at one end.
    // Its four edges are therefore used there. If none can be computed, the span stays empty and
    // the end face of the box is used after all.
    if (isBent(*framing))
        for (const VCurveShiftDir::Enum vertical : {VCurveShiftDir::Top, VCurveShiftDir::Bottom})
            for (const HCurveShiftDir::Enum horizontal : {HCurveShiftDir::Side1, HCurveShiftDir::Side2})
                if (Owner<GCurve> edge; !framing->getCurveDriver()->getCenterCurve(framing, edge, vertical, horizontal))
                    ofEnd.add(vecDot(toOther.mapPoint(edge->getEnd(end)), up), tolerance);
    if (ofEnd.isEmpty()) {
        const Trf frame = toOther * framing->getTrf();
        const double x = end == 0 ? endBox.getMin().x : endBox.getMax().x;
        for (const double y : {endBox.getMin().y, endBox.getMax().y})
            for (const double z : {endBox.getMin().z, endBox.getMax().z})
                ofEnd.add(vecDot(frame.mapPoint({x, y, z}), up), tolerance);
    }
    Span ofOther;
    for (int corner = 0; corner < 8; ++corner)
        ofOther.add(vecDot(otherBox.getCorner(corner), up), 0.0);
    // Touching within the tolerance counts. If the other one spans 0 to 10 with a tolerance of
    // 0.1, an end starting at 10.05 still intersects it, but one starting at 10.2 doesn't.
    if (ofOther.low - tolerance > ofEnd.high || ofEnd.low > ofOther.high + tolerance)
        return false;
    // Inside needs a gap larger than the tolerance both below and above. Between 0 and 10 with a
    // tolerance of 0.1, an end from 0.2 to 9.8 is inside, but one from 0.05 to 9.8 isn't.
    if (isInside)
        *isInside = ofEnd.low > ofOther.low + tolerance && ofOther.high - tolerance > ofEnd.high;
    return true;
}

bool FamInstUtil::doBBoxZSpansIntersect(const FamilyInstance* a, const FamilyInstance* b, double tolerance) {
    const Span ofA = getWorldSpan(*a, tolerance), ofB = getWorldSpan(*b, tolerance);
    return !(ofB.low - tolerance > ofA.high) && !(ofA.low - tolerance > ofB.high);
}

bool FamInstUtil::isEndPointInBBox(const FamilyInstance* framing, int end, const FamilyInstance* other,
                                   double tolerance) {
    XYZ ends[2];
    if (!A_ASSERT(framing && other && (end == 0 || end == 1)) || framing->getEnds(&ends[0], &ends[1]))
        return false;
    const Trf toOther = other->getTrf().invert();
    const XYZ point = toOther.mapPoint(ends[end]);
    if (!isBent(*other)) {
        Outline box;
        return !getSymbolBBox(other, &box, true) && isPointInBBox(box, point, tolerance);
    }
    // For a bent member, two diagonally opposite edges are followed to their points nearest to the
    // end. These two points form a local box there, which replaces the box around the whole curve.
    Owner<GCurve> low, high;
    XYZ lowest, highest;
    return !other->getCurveDriver()->getCenterCurve(other, low, VCurveShiftDir::Bottom, HCurveShiftDir::Side1) &&
           !other->getCurveDriver()->getCenterCurve(other, high, VCurveShiftDir::Top, HCurveShiftDir::Side2) &&
           !low->closestPoint(ends[end], &lowest) && !high->closestPoint(ends[end], &highest) &&
           isBetween(point, toOther.mapPoint(lowest), toOther.mapPoint(highest), tolerance);
}
