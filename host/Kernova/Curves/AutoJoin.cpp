/*
 * Joins the ends of curves to the ends and sides of curves near them, and puts the work off for
 * members that aren't made yet. A request adds the members of groups, posts a callback for
 * structural members without a GRep and passes the others to the document's join handler. The
 * joining itself is done by an AutoJoiner: it collects the curves near the asking ones, takes
 * unsuitable ends out of their joins, and then builds a new list for each end. Pairs that weren't
 * attached before are reported to the caller just before the list is set.
 */
#include "Kernova/Curves/AutoJoin.h"

#include "Formex/TessEpsCntrl.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Curves/DocumentJoinHandler.h"
#include "Kernova/Curves/Joins.h"
#include "Kernova/Curves/StructuralJoins.h"
#include "Ostrel/Outline.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "Pictal/GLine.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/MovedTogether.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Transactions/CallbackBeforeNextCall.h"

#include <algorithm>
#include <vector>

namespace {

struct Member {
    const Element* element;
    const CurveDriver* driver;
    Outline box;  // the curve's box, including its width
    // A pair of members is only joined anew if at least one of them asks.
    bool isAsking;
};

class AutoJoiner {
public:
    // The index holds positions in m_members, so that list must stay as it is from here on. New
    // pairs are appended to the caller's array, which must outlive the joiner.
    AutoJoiner(ADocument* doc, const kvo::Set<ElementId>& asking, Arr<CDAutoJoin>* made)
        : m_doc(doc), m_members(collect(doc, asking)), m_made(made) {
        for (int i = 0; i < int(m_members.size()); ++i)
            m_index.enter(i, m_members[i].box);
    }

    // All unsuitable ends leave before the first join is built, because joinEnd starts from the
    // join that it finds and keeps its members. An error ends the run, but joins that were set
    // before it stay.
    Err joinAll() {
        for (const Member& member : m_members)
            if (member.isAsking)
                unjoinUnsuitableEnds(member);
        for (const Member& member : m_members)
            for (int end = 0; end < 2; ++end) {
                if (member.driver->noJoinAtEnd(end))
                    continue;
                if (const Err err = joinEnd(member, end))
                    return err;
            }
        return Err_Success;
    }

private:
    // The driver either names the members that must leave the join, or none if its own end must leave.
    void unjoinUnsuitableEnds(const Member& member) {
        for (int end = 0; end < 2; ++end) {
            Arr<EndInfo> join;
            member.driver->getElemsAtControlJoin(end, &join);
            const EndInfo self(member.element->getId(), end);
            // An end that is in no join, or alone in it, has nothing to leave. After the removal
            // the first entry is another member, which the driver is asked about.
            if (!join.remove(self) || join.empty())
                continue;
            kvo::Set<ElementId> processed;
            Arr<Element*> toUnjoin;
            Arr<int> theirEnds;
            if (!member.driver->shouldUnjoinEndInAutojoin(
                    member.element, end, m_doc->getElement(join[0].getElementId()), &processed, &toUnjoin, &theirEnds))
                continue;
            if (toUnjoin.empty())
                unjoinEnd(m_doc, self);
            for (int i = 0; i < toUnjoin.size(); ++i) {
                const EndInfo other(toUnjoin[i]->getId(), theirEnds[i]);
                // A side can't leave by itself, so the member's own end leaves instead.
                unjoinEnd(m_doc, other.isSide() ? self : other);
            }
        }
    }

    // Collects only members near an asking element.
    static std::vector<Member> collect(ADocument* doc, const kvo::Set<ElementId>& asking) {
        DocumentJoinHandler* curves = DocumentJoinHandler::get(doc);
        // A set, because one element may be near several asking ones and must become a member only
        // once.
        kvo::Set<ElementId> ids;
        for (ElementId id : asking)
            if (const Element* element = doc->getElement(id);
                element && hasCurve(*element) && !element->isInUserInaccessibleFamily())
                curves->findNear(DocumentJoinHandler::getPlace(*element), &ids);
        std::vector<Member> members;
        for (ElementId id : ids)
            if (const Element* element = doc->getElement(id); hasCurve(*element) && !isLeftAlone(element))
                members.push_back({element, element->getCurveDriver(), DocumentJoinHandler::getPlace(*element),
                                   asking.count(id) > 0});
        return members;
    }
    // Such an element is dropped altogether: it neither asks nor can others be joined to it in
    // this run.
    static bool isLeftAlone(const Element* element) {
        DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
        return module && module->isAutojoinDisabled(element);
    }
    static bool hasCurve(const Element& element) {
        return element.getCurveDriver() && element.getCurveDriver()->getCurve();
    }

    // Symmetric, so both members see the same value. The more willing driver wins: -1 and 3 give
    // 3, and only two negative answers prevent the join.
    static int getPriority(const Member& a, const Member& b) {
        return std::max(a.driver->getAutoJoinPriority(a.element, b.element),
                        b.driver->getAutoJoinPriority(b.element, a.element));
    }
    // Asks the driver of the first member only, so joinEnd also calls it the other way round
    // before it adds the other's end.
    static bool canJoin(const Member& member, int end, const Member& other) {
        return member.element != other.element && getPriority(member, other) >= 0 &&
               !member.driver->shouldUnjoinEndInAutojoin(member.element, end, other.element) &&
               elemsCoexist(member.element, other.element);
    }
    // The lower id comes first, so the result doesn't depend on which element asks.
    static bool moduleAllows(const Member& member, int position, const Member& other, int otherPosition) {
        // The positions are exchanged along with the members. After one exchange the ids are in
        // order, so this calls itself at most once.
        if (other.element->getId() < member.element->getId())
            return moduleAllows(other, otherPosition, member, position);
        DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
        return !module || (module->canAttachElements(member.element, other.element, false) &&
                           module->canAttachElementsAtEnds(member.element, position, other.element, otherPosition));
    }

    // Builds the list in stages: the present join, then the ends that meet here, then what these
    // are already joined to, and last the carriers, on whose sides the end lies. Each stage needs
    // the result of the one before it.
    Err joinEnd(const Member& member, int end) {
        const XYZ point = member.driver->getCurve()->getEnd(end);
        const double tolerance = TessEpsCntrl().getVertexEps();
        const EndInfo self(member.element->getId(), end);
        Arr<EndInfo> join;
        member.driver->getElemsAtControlJoin(end, &join);
        const int numBefore = join.size();
        Arr<EndInfo> meeting{self};
        std::vector<const Member*> carriers;
        kvo::Set<int> near;
        m_index.findNear(Outline(point, point), &near);
        for (int i : near) {
            const Member& other = m_members[i];
            // Comes before canJoin, which would turn down a replaced element because it doesn't
            // coexist with the member.
            if (member.isAsking)
                addReplaced(member, end, other, &meeting);
            if ((!member.isAsking && !other.isAsking) || !canJoin(member, end, other))
                continue;
            bool meets = false;
            for (int otherEnd = 0; otherEnd < 2; ++otherEnd)
                if (!meets &&
                    vecDist(other.driver->getCurve()->getEnd(otherEnd),
                            lowerToCurve(point, member.element, other.element)) <= tolerance &&
                    moduleAllows(member, end, other, otherEnd)) {
                    // Set even if the other end isn't added below, so that a member met at its end
                    // isn't taken as a carrier as well.
                    meets = true;
                    // Heights are compared with the present join and with the ends found so far;
                    // otherwise two newly found ends at different heights could both get in. If
                    // only the other member asks, it adds this end in its own turn.
                    if (member.isAsking && !other.driver->noJoinAtEnd(otherEnd) && canJoin(other, otherEnd, member) &&
                        isAtHeightOf(other, otherEnd, join) && isAtHeightOf(other, otherEnd, meeting))
                        meeting.push_back(EndInfo(other.element->getId(), otherEnd));
                }
            if (!meets && endsOnSide(member, end, other) && !isReservedForOtherEnd(member, end, other))
                carriers.push_back(&other);
        }
        addExistingJoinMembers(member, &meeting);
        // Sides come before ends. Entries that the join already has keep their places, and only
        // the missing ones are appended in this order.
        std::sort(meeting.begin(), meeting.end(),
                  [](const EndInfo& a, const EndInfo& b) { return a.isSide() != b.isSide() ? a.isSide() : a < b; });
        for (const EndInfo& info : meeting)
            if (join.find(info) < 0)
                join.push_back(info);
        // Waits until the corner is complete, because both tests look at all the ends in it.
        std::erase_if(carriers, [&](const Member* carrier) {
            return endsBesideCorner(*carrier, member, end, join) || runsAlong(*carrier, join);
        });
        // The best carrier goes first, since endOn may refuse later ones once the end has a side.
        std::sort(carriers.begin(), carriers.end(),
                  [&](const Member* a, const Member* b) { return isPreferred(member, *a, *b); });
        bool hasLostSide = false;
        // The call stands to the left of the operator, so each carrier gets its turn even after a
        // side was lost.
        for (const Member* carrier : carriers)
            hasLostSide = endOn(member, end, *carrier, near, &join) || hasLostSide;
        // The size alone doesn't show an exchange: a join of three that loses one side and gains
        // another still has three entries.
        if (join.size() <= std::max(numBefore, 1) && !hasLostSide)
            return Err_Success;
        // Must precede setJoin, because it compares the list with what the ends are attached to
        // now.
        noteNewPairs(join);
        return setJoin(m_doc, join);
    }

    // Joins the end to the carrier's side, unless it already has another carrier in the same phase. Returns whether it
    // left a former one.
    bool endOn(const Member& member, int end, const Member& carrier, const kvo::Set<int>& near,
               Arr<EndInfo>* join) const {
        // Collects the sides that compete with the new carrier. For drivers that don't join per
        // phase that is each side in the list; for others only those that coexist with the
        // carrier.
        Arr<EndInfo> former;
        for (const EndInfo& info : *join)
            if (info.isSide() && (!member.driver->isJoinedPerPhase() ||
                                  elemsCoexist(carrier.element, m_doc->getElement(info.getElementId()))))
                former.push_back(info);
        // One competing side that still holds the end is enough to refuse the carrier, and the
        // list stays unchanged.
        for (const EndInfo& info : former)
            if (!hasLeftSide(member, end, info.getElementId(), near))
                return false;
        for (const EndInfo& info : former)
            join->remove(info);
        const auto numSides =
            std::count_if(join->begin(), join->end(), [](const EndInfo& info) { return info.isSide(); });
        // The new side stands behind the remaining sides but before all ends. With one side left
        // it goes to position 1.
        join->insertAt(int(numSides), EndInfo(carrier.element->getId(),
                                              LeftSide + whichSideIsJoinOn(member.element, end, carrier.element)));
        return !former.empty();
    }

    // An element that replaces another meets whatever the other one met, even if that was built earlier and ends at a
    // distance.
    void addReplaced(const Member& member, int end, const Member& other, Arr<EndInfo>* meeting) const {
        if (!member.driver->isJoinedPerPhase() || elemsCoexist(member.element, other.element) ||
            getPriority(member, other) < 0)
            return;
        for (const int otherEnd : {0, 1}) {
            Arr<EndInfo> joined;
            other.driver->getElemsAtControlJoin(otherEnd, &joined);
            // An end whose join holds nothing that coexists with the member has nothing to hand
            // over. Otherwise it enters the list, and addExistingJoinMembers then looks at its
            // join.
            const bool hasOthers = std::any_of(joined.begin(), joined.end(), [&](const EndInfo& info) {
                return elemsCoexist(member.element, m_doc->getElement(info.getElementId()));
            });
            if (hasOthers && vecDist(other.driver->getCurve()->getEnd(otherEnd),
                                     member.driver->getCurve()->getEnd(end)) <= TessEpsCntrl().getVertexEps())
                meeting->push_back(EndInfo(other.element->getId(), otherEnd));
        }
    }
    static bool canStaySeparate(const Member& member, const Element& met, const Element& joined) {
        return member.driver->isJoinedPerPhase() && met.getCreatedPhaseId() != joined.getCreatedPhaseId();
    }

    // Elements that meet the member also stay joined to walls that exist in other phases or options, were built in
    // another phase, or are above or below the member.
    void addExistingJoinMembers(const Member& member, Arr<EndInfo>* meeting) const {
        // The count is taken before the loop, so entries added here aren't followed in turn, and
        // only direct joins are included. The entry is copied because the array grows while it is
        // in use.
        for (int i = 0, count = meeting->size(); i < count; ++i) {
            const EndInfo met = (*meeting)[i];
            Arr<EndInfo> joined;
            m_doc->getElement(met.getElementId())->getCurveDriver()->getElemsAtControlJoin(met.getEnd(), &joined);
            for (const EndInfo& info : joined)
                if (const Element* element = m_doc->getElement(info.getElementId());
                    element && meeting->find(info) < 0 &&
                    (!elemsCoexist(member.element, element) || areAboveEachOther(*member.element, *element) ||
                     canStaySeparate(member, *m_doc->getElement(met.getElementId()), *element)))
                    meeting->push_back(info);
        }
    }
    // True if the spans at most touch: 0 to 3 and 3 to 6 give 3 <= 3, while 0 to 3 and 2 to 5
    // overlap, as 3 > 2. An element without join heights is never above another.
    static bool areAboveEachOther(const Element& a, const Element& b) {
        double span[2], other[2];
        return a.getCurveDriver()->getJoinHeights(&a, nullptr, span) && b.getCurveDriver() &&
               b.getCurveDriver()->getJoinHeights(&b, nullptr, other) &&
               std::min(span[1], other[1]) <= std::max(span[0], other[0]) + kVecTolerance;
    }

    // An end keeps the side of a wall that became too low until there is another wall to join.
    bool hasLeftSide(const Member& member, int end, ElementId sideId, const kvo::Set<int>& near) const {
        // A side that isn't among the near members gives false, so the end isn't taken from it.
        return std::any_of(near.begin(), near.end(), [&](int i) {
            return m_members[i].element->getId() == sideId && !endsOnSide(member, end, m_members[i]);
        });
    }

    // Members that meet a wall at its top don't meet members at its base.
    bool isAtHeightOf(const Member& other, int otherEnd, const Arr<EndInfo>& join) const {
        Arr<EndInfo> all;
        other.driver->getElemsAtControlJoin(otherEnd, &all);
        all.push_back(EndInfo(other.element->getId(), otherEnd));
        all.append(join);
        // With these start values a list without any measured end passes, because high - low is
        // then far below zero. Sides and elements with join heights of their own aren't measured.
        // Ends at 0 and 3 differ by 3 and fail.
        double low = 1e30, high = -1e30, span[2];
        for (const EndInfo& info : all) {
            const Element* element = m_doc->getElement(info.getElementId());
            const CurveDriver* driver = element ? element->getCurveDriver() : nullptr;
            if (info.isSide() || !driver || !driver->getCurve() || driver->getJoinHeights(element, nullptr, span))
                continue;
            const double height = driver->getCurve()->getEnd(info.getEnd()).z;
            low = std::min(low, height);
            high = std::max(high, height);
        }
        return high - low <= TessEpsCntrl().getVertexEps();
    }

    // Looks at each pair once: three entries give the pairs 0-1, 0-2 and 1-2. Pairs that are
    // attached already are left out, so adding one end to an old join only reports the pairs with
    // that end.
    void noteNewPairs(const Arr<EndInfo>& join) {
        for (int i = 0; i < join.size(); ++i)
            for (int k = i + 1; k < join.size(); ++k) {
                const bool firstIsSide = join[i].isSide();  // ends know what they are joined to, sides don't
                const EndInfo &member = join[firstIsSide ? k : i], &other = join[firstIsSide ? i : k];
                const Element* element = m_doc->getElement(member.getElementId());
                if (!element->getCurveDriver()->isAttachedAtEndTo(member.getEnd(), other.getElementId()))
                    m_made->push_back(CDAutoJoin(member.getElementId(), other.getElementId(), member.getEnd(),
                                                 other.getEnd(), other.isSide(), AutoJoinId::CurveDriven0, -1.0));
            }
    }

    // Curves without a width are only joined at their ends.
    static bool endsOnSide(const Member& member, int end, const Member& other) {
        if (other.driver->getJoinWidth(other.element) <= 0.0)
            return false;
        XYZ point;
        const int side = whichSideIsJoinOn(member.element, end, other.element, &point);
        const GCurve& curve = *other.driver->getCurve();
        const auto endsBeside = [&](int otherEnd) {  // beams end beside the end of a wall, not on it
            return vecDist(point, curve.getEnd(otherEnd)) > TessEpsCntrl().getVertexEps() ||
                   !moduleAllows(member, end, other, otherEnd);
        };
        // The side is tested first, since without one neither the point nor the position 2 + side
        // means anything. A point at an end of the curve counts as beside it only if the module
        // forbids a join to that end.
        return side >= 0 && endsBeside(0) && endsBeside(1) && moduleAllows(member, end, other, 2 + side);
    }
    // Both ends of a short line may lie within the width of another line. Only the nearer end is joined, because they
    // can't both end on it.
    static bool isReservedForOtherEnd(const Member& member, int end, const Member& other) {
        // With distances of 0.1 at end 0 and 0.2 at end 1, end 1 gives way. If they are equal, end
        // 1 gives way too, so one end always remains. Curves other than lines, or a failed
        // projection, reserve nothing.
        const GCurve &own = *member.driver->getCurve(), &theirs = *other.driver->getCurve();
        double distances[2];
        return asKindOf<const GLine>(&own) && asKindOf<const GLine>(&theirs) &&
               whichSideIsJoinOn(member.element, 1 - end, other.element) >= 0 &&
               !theirs.closestPoint(own.getEnd(end), nullptr, nullptr, false, &distances[0]) &&
               !theirs.closestPoint(own.getEnd(1 - end), nullptr, nullptr, false, &distances[1]) &&
               (distances[0] > distances[1] || (distances[0] == distances[1] && end == 1));
    }
    // Whether the carrier itself ends on the side of an element that forms a corner with the member. Then it can't hold
    // that corner.
    bool endsBesideCorner(const Member& carrier, const Member& member, int end, const Arr<EndInfo>& corner) const {
        // Both conditions must hold, though different elements may fulfil them: one crosses the
        // member's direction, and the carrier ends on the side of one. The member's own entry is
        // parallel to itself and so makes no crossing.
        XYZ along, theirs;
        bool isCrossed = false, isReached = false;
        member.driver->getTangAtControl(end, &along, true, true);
        for (const EndInfo& info : corner) {
            const Element* element = info.isSide() ? nullptr : m_doc->getElement(info.getElementId());
            if (!element || element == carrier.element ||
                element->getCurveDriver()->getTangAtControl(info.getEnd(), &theirs, true, true))
                continue;
            // The box may stay empty, because endsOnSide only uses the element and its driver.
            const Member other{element, element->getCurveDriver(), {}, false};
            isCrossed = isCrossed || !vecsAreParallelApprox(along, theirs);
            isReached = isReached || endsOnSide(carrier, 0, other) || endsOnSide(carrier, 1, other);
        }
        return isCrossed && isReached;
    }
    // Whether an element of the corner runs almost side by side with the carrier. They would only meet far away.
    bool runsAlong(const Member& carrier, const Arr<EndInfo>& corner) const {
        const GCurve& curve = *carrier.driver->getCurve();
        return std::any_of(corner.begin(), corner.end(), [&](const EndInfo& info) {
            const Element* element = info.isSide() ? nullptr : m_doc->getElement(info.getElementId());
            XYZ end, along, nearest;
            double param = 0.0, distance = 0.0;
            if (!element || element->getCurveDriver()->getPntAndTangAtControl(info.getEnd(), &end, &along, true) ||
                curve.closestPoint(lowerToCurve(end, element, carrier.element), &nearest, &param, false, &distance))
                return false;
            XYZ theirs = curve.getTangent(param, false);
            // For unit vectors the length of the cross product is the sine of the angle. A carrier
            // 0.2 wide at 30 degrees allows 3 * 0.2 * 0.5 = 0.3 plus the tolerance; near parallel,
            // little more than the tolerance is left. A direction without length can't be judged
            // and counts as not running along.
            return !vecUnit(&along) && !vecUnit(&theirs) &&
                   distance > TessEpsCntrl().getVertexEps() + 3.0 * carrier.driver->getJoinWidth(carrier.element) *
                                                                  vecLength(vecCross(along, theirs));
        });
    }
    // The id settles equal priorities, so the order of the carriers doesn't depend on the order in
    // which they were found.
    static bool isPreferred(const Member& member, const Member& a, const Member& b) {
        const int priorityA = getPriority(member, a), priorityB = getPriority(member, b);
        return priorityA != priorityB ? priorityA > priorityB : a.element->getId() < b.element->getId();
    }

    ADocument* m_doc;
    std::vector<Member> m_members;
    Arr<CDAutoJoin>* m_made;
    PlanIndex<int> m_index;
};

// Beams and columns have no position until they have been regenerated once.
template <class Kind>
class JoinNewMembers : public Kind {
public:
    explicit JoinNewMembers(const Arr<ElementId>& ids) : m_ids(ids) {}
    Err operator()(ADocument* doc) const override {
        Arr<ElementId> left;
        // Groups are resolved when the callback runs, not when it is posted, and elements deleted
        // in between are dropped.
        for (const ElementId id : withMembersOfGroups(doc, {m_ids.begin(), m_ids.end()}))
            if (doc->getElement(id))
                left.push_back(id);
        return left.empty() ? Err_Success : DocumentJoinHandler::get(doc)->forceAutojoin(&left);
    }
    // Each callback holds ids of its own, so it can't stand in for another one.
    bool replaces(const AfterExecutionCallback&) const override { return false; }

private:
    Arr<ElementId> m_ids;
};

// Only an existing structural member without a GRep has to wait. All other ids, even those without
// an element, go to the handler at once, and only its result is returned; the postponed part can't
// report an error here.
Err joinNowOrWhenMade(ADocument* doc, const Arr<ElementId>& ids) {
    Arr<ElementId> made, unmade;
    for (const ElementId id : ids) {
        const Element* element = doc->getElement(id);
        (element && !element->getGRep() && isStructuralMember(*element) ? unmade : made).push_back(id);
    }
    if (!unmade.empty())
        autoJoinLater(doc, unmade);
    return DocumentJoinHandler::get(doc)->forceAutojoin(&made);
}

}  // namespace

// Works at once and on just these ids, without adding members of groups or waiting for unmade
// ones. Repeated ids count once.
Err joinCurves(ADocument* doc, const Arr<ElementId>& ids, Arr<CDAutoJoin>* made) {
    return AutoJoiner(doc, kvo::Set<ElementId>(ids.begin(), ids.end()), made).joinAll();
}

void autoJoinLater(ADocument* doc, const Arr<ElementId>& ids) {
    doc->postAfterExecutionCallback(new JoinNewMembers<CallbackBeforeNextCall>(ids), nullptr);
}
// Differs from autoJoinLater only in the kind of callback, which decides when the work is done.
void autoJoinAtEnd(ADocument* doc, const Arr<ElementId>& ids) {
    doc->postAfterExecutionCallback(new JoinNewMembers<AfterExecutionCallback>(ids), nullptr);
}

Err autoJoin(ADocument* doc, bool all, const Arr<ElementId>& ids, bool) {
    const EarlierCalls::Whole call(doc);
    if (!all) {
        const kvo::Set<ElementId> asking = withMembersOfGroups(doc, {ids.begin(), ids.end()});
        return joinNowOrWhenMade(doc, {asking.begin(), asking.end()});
    }
    // The given ids don't matter here, and groups needn't be resolved because the handler lists
    // all its elements.
    kvo::Set<ElementId> everything;
    DocumentJoinHandler::get(doc)->findAll(&everything);
    return joinNowOrWhenMade(doc, Arr<ElementId>(everything.begin(), everything.end()));
}
