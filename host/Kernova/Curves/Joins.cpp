// Stores which ends and sides of curve-driven elements are joined, and works out where and at what
// angle they meet. Each member of a join is to hold its own copy of the same list, in the same
// order; replaceJoin keeps the copies equal by writing to all members through CDJoins::setList.
// The copy repairs and JoinRepair restore this agreement where copying or a damaged file has
// broken it. The functions that measure corners don't change the document.
#define A_SOURCE "Kernova\\Joins"
#include "Kernova/Curves/Joins.h"

#include "Formex/TessEpsCntrl.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Ostrel/AngleTolerance.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Files/RegisterLoadRepair.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"

#include <algorithm>
#include <cmath>

namespace {

// A side join needs at least one member that ends on it.
bool hasEndJoin(const Arr<EndInfo>& members) {
    return members.size() > 1 &&
           std::any_of(members.begin(), members.end(), [](const EndInfo& info) { return !info.isSide(); });
}

}  // namespace

// ---- Writing the records of the members ---------------------------------------------------------------------------

class CDJoins {
public:
    // All lists that name one of the members.
    static Arr<EndInfo> findAllJoinMembers(const ADocument* doc, const Arr<EndInfo>& members) {
        // Follows the lists until no new member turns up; the array grows while the loop runs. If
        // A is to be joined with B and A's list still names C, C is found too, so that replaceJoin
        // can free it.
        Arr<EndInfo> all = members;
        for (int i = 0; i < all.size(); ++i)
            for (const EndInfo& info : findList(doc, all[i], all))
                if (all.find(info) < 0)
                    all.push_back(info);
        return all;
    }

    // An end has one list, stored under its number. A side can have several, so the right one is
    // chosen by the ends in `among`; if that holds only sides, nothing is found. The result is a
    // copy and stays valid when the records change.
    static Arr<EndInfo> findList(const ADocument* doc, const EndInfo& member, const Arr<EndInfo>& among) {
        const Element* element = doc->getElement(member.getElementId());
        const CurveDriver* driver = element ? element->getCurveDriver() : nullptr;
        if (!driver)
            return {};
        if (!member.isSide()) {
            const auto found = driver->m_controlJoins.find(member.getEnd());
            return found == driver->m_controlJoins.end() ? Arr<EndInfo>() : found->second.getMembers();
        }
        const int index = findSideJoin(*driver, among);
        return index < 0 ? Arr<EndInfo>() : driver->m_sideJoins[index].getMembers();
    }

    // An empty list removes the member from its join with the others.
    static void setList(ADocument* doc, const EndInfo& member, const Arr<EndInfo>& others, const Arr<EndInfo>& list) {
        Element* element = doc->getElement(member.getElementId());
        CurveDriver* driver = element ? element->getCurveDriverForWrite() : nullptr;
        if (!driver)
            return;
        element->preTouch();
        if (member.isSide()) {
            // The position of the old side join is kept, so that replacing a list doesn't reorder
            // the others.
            int index = findSideJoin(*driver, others);
            if (index < 0)
                index = driver->m_sideJoins.size();
            else
                driver->m_sideJoins.removeAt(index);
            // Separate joins along the curve may have merged.
            for (int other = findSideJoin(*driver, others); other >= 0; other = findSideJoin(*driver, others))
                driver->m_sideJoins.removeAt(other);
            if (!list.empty()) {
                CDJoinInfo join;
                join.setMembers(list);
                // Merged joins that were removed may have stood before `index`. Of two joins,
                // removing 1 and then 0 leaves index 1 but size 0, and the list goes in at 0.
                driver->m_sideJoins.insertAt(std::min(index, driver->m_sideJoins.size()), join);
            }
        } else if (list.empty()) {
            driver->m_controlJoins.erase(member.getEnd());
        } else {
            driver->m_controlJoins[member.getEnd()].setMembers(list);
        }
        driver->updateAfterJoinChange(element, member.getEnd());
    }

    // ---- The records as stored
    struct List {
        EndInfo owner;
        Arr<EndInfo> members;
    };
    static void addLists(ElementId id, const CurveDriver& driver, Arr<List>* lists) {
        for (const auto& [control, join] : driver.m_controlJoins)
            lists->push_back({EndInfo(id, control), join.getMembers()});
        for (const CDJoinInfo& join : driver.m_sideJoins) {
            const Arr<EndInfo>& members = join.getMembers();
            const auto self = std::find_if(members.begin(), members.end(), [&](const EndInfo& member) {
                return member.getElementId() == id && member.isSide();
            });
            lists->push_back({self == members.end() ? EndInfo(id, 2) : *self, members});
        }
    }
    static void forgetAll(CurveDriver* driver) {
        driver->m_controlJoins.clear();
        driver->m_sideJoins.clear();
    }
    // Members outside `elements` lose their id but keep their place and end number, so the lists
    // keep their length and order. Unlike setList, this calls no update of the element.
    static void nameOnly(CurveDriver* driver, const kvo::Set<ElementId>& elements) {
        const auto rename = [&](CDJoinInfo& join) {
            Arr<EndInfo> members;
            for (const EndInfo& member : join.getMembers())
                members.push_back(elements.count(member.getElementId()) ? member
                                                                        : EndInfo(ElementId(), member.getEnd()));
            join.setMembers(members);
        };
        for (auto at = driver->m_controlJoins.begin(); at != driver->m_controlJoins.end(); ++at)
            rename(at->second);
        for (CDJoinInfo& join : driver->m_sideJoins)
            rename(join);
    }
    // Returns the joins that can't be transferred because the copy has others in their place.
    static Arr<Arr<EndInfo>> takeJoinsWithOthers(const CurveDriver& former, CurveDriver* copy,
                                                 const kvo::Set<ElementId>& twins) {
        Arr<Arr<EndInfo>> left;
        // The part of a join that lies among the twins, sorted so that two lists can be compared
        // regardless of their order.
        const auto among = [&](const Arr<EndInfo>& members) {
            Arr<EndInfo> found;
            for (const EndInfo& member : members)
                if (twins.count(member.getElementId()))
                    found.push_back(member);
            std::sort(found.begin(), found.end());
            return found;
        };
        for (const auto& [control, join] : former.m_controlJoins) {
            const Arr<EndInfo> own = among(join.getMembers());
            const auto now = copy->m_controlJoins.find(control);
            const Arr<EndInfo> inCopy =
                now == copy->m_controlJoins.end() ? Arr<EndInfo>() : among(now->second.getMembers());
            // All members are twins, so the join is internal and the copy's version of it stands.
            if (own.size() == join.numElemsAtJoin())
                continue;
            // A former join of the copy, its twin B and an outsider X returns if the copy is still
            // joined with just B, because the internal part is the same. If the copy alone was
            // joined with X, the join returns as long as no twin is at this control now.
            if (inCopy == own || (inCopy.empty() && own.size() == 1))
                copy->m_controlJoins[control] = join;
            else
                left.push_back(join.getMembers());
        }
        kvo::Set<int> taken;  // a side can have several joins with others
        for (const CDJoinInfo& join : former.m_sideJoins) {
            const Arr<EndInfo> own = among(join.getMembers());
            if (own.size() == join.numElemsAtJoin())
                continue;
            int index = 0;
            // A side join has no number to look it up by, so the first one with the same internal
            // part is used that hasn't served an earlier join.
            while (index < copy->m_sideJoins.size() &&
                   (taken.count(index) || among(copy->m_sideJoins[index].getMembers()) != own))
                ++index;
            if (index < copy->m_sideJoins.size())
                copy->m_sideJoins[index] = join;
            else if (own.size() == 1)
                copy->m_sideJoins.push_back(join);
            else
                left.push_back(join.getMembers());
            taken.insert(index);
        }
        return left;
    }
    // Returns false if the list no longer exists.
    static bool forget(ADocument* doc, const List& list) {
        Element* element = doc->getElement(list.owner.getElementId());
        CurveDriver* driver = element->getCurveDriverForWrite();
        // Only the very list that was recorded is deleted. If a repair has replaced it in the
        // meantime, the comparison fails and the new one stays.
        const auto isList = [&](const CDJoinInfo& join) { return join.getMembers() == list.members; };
        if (list.owner.isSide()) {
            const auto side = std::find_if(driver->m_sideJoins.begin(), driver->m_sideJoins.end(), isList);
            if (side == driver->m_sideJoins.end())
                return false;
            driver->m_sideJoins.erase(side);
        } else {
            const auto control = driver->m_controlJoins.find(list.owner.getEnd());
            if (control == driver->m_controlJoins.end() || !isList(control->second))
                return false;
            driver->m_controlJoins.erase(control);
        }
        driver->updateAfterJoinChange(element, list.owner.getEnd());
        return true;
    }

private:
    // A curve has one side join for each point where others end on it, identified by their ends.
    static int findSideJoin(const CurveDriver& driver, const Arr<EndInfo>& others) {
        for (const EndInfo& info : others)
            if (!info.isSide()) {
                const int index = driver.findSideJoinIndexForGroup(info.getElementId(), info.getEnd());
                if (index >= 0)
                    return index;
            }
        return -1;
    }
};

// Elements that were involved but are no longer members become unjoined.
static void replaceJoin(ADocument* doc, const Arr<EndInfo>& involved, const Arr<EndInfo>& members) {
    // A single member can't form a join, so its list is emptied as well.
    const Arr<EndInfo> list = members.size() > 1 ? members : Arr<EndInfo>();
    // Passing all of `involved`, not just the new members, lets setList find a side join by the
    // ends that it used to have.
    for (const EndInfo& member : involved)
        if (!members.contains(member))
            CDJoins::setList(doc, member, involved, {});
    for (const EndInfo& member : members)
        CDJoins::setList(doc, member, involved, list);
}

Err setJoin(ADocument* doc, const Arr<EndInfo>& members) {
    // All members are checked before the first write, so that an invalid one leaves the document
    // as it was.
    for (const EndInfo& member : members) {
        const Element* element = doc->getElement(member.getElementId());
        if (!element || !element->getCurveDriver())
            return Err_InvalidInput;
    }
    replaceJoin(doc, CDJoins::findAllJoinMembers(doc, members), members);
    return Err_Success;
}

Err setJoinOrder(ADocument* doc, const Arr<EndInfo>& members) {
    if (members.empty())
        return Err_InvalidInput;
    // Compared in sorted form: the members must be the ones already joined, and only their order
    // may differ. setJoin then writes the given order to all of them.
    Arr<EndInfo> wanted = members, there = CDJoins::findList(doc, members[0], members);
    std::sort(wanted.begin(), wanted.end());
    std::sort(there.begin(), there.end());
    return wanted == there ? setJoin(doc, members) : Err_InvalidInput;
}

Err unjoinEnd(ADocument* doc, const EndInfo& member) {
    // A side isn't found this way, since {member} then names no end. The result is Err_NotFound,
    // and detachAll removes side joins by itself.
    const Arr<EndInfo> before = CDJoins::findList(doc, member, {member});
    Arr<EndInfo> left = before;
    if (!left.remove(member))
        return Err_NotFound;
    // With ends A and B on the side of C, B and C stay joined when A leaves. When B leaves next,
    // only the side of C remains, and the join is dissolved.
    replaceJoin(doc, before, hasEndJoin(left) ? left : Arr<EndInfo>());
    return Err_Success;
}

Err detachEntEnd(ADocument* doc, Element* element, int end, bool) {
    if (!element || !element->getCurveDriver())
        return Err_Failure;
    if (element->getCurveDriver()->isJoinedAtControl(end))
        unjoinEnd(doc, EndInfo(element->getId(), end));
    return Err_Success;
}

Err detachAll(ADocument* doc, Element* element, bool, kvo::Set<ElementId>*) {
    const CurveDriver* driver = element ? element->getCurveDriver() : nullptr;
    if (!driver)
        return Err_Failure;
    // Collected first, because unjoinEnd changes the records that are being listed.
    Arr<int> controls;
    driver->getControlJoinIds(&controls);
    for (int control : controls)
        unjoinEnd(doc, EndInfo(element->getId(), control));
    // The whole list is rewritten without the element, whose own record goes with it; this brings
    // the count down until the loop ends. Two ends B and C that met on its side stay joined with
    // each other, a single one becomes free.
    while (driver->getNumSideJoins() > 0) {
        const Arr<EndInfo> before = driver->getSideJoinInfo(0).getMembers();
        Arr<EndInfo> left;
        for (const EndInfo& member : before)
            if (member.getElementId() != element->getId())
                left.push_back(member);
        replaceJoin(doc, before, left);
    }
    return Err_Success;
}

// True if the first list is empty. removeOneWayJoins relies on this: a copy that has no record yet
// counts as agreeing and gets the list later.
static bool isPartOf(const Arr<EndInfo>& some, const Arr<EndInfo>& all) {
    return std::ranges::all_of(some, [&](const EndInfo& member) { return all.contains(member); });
}

// Copies in inner groups aren't updated themselves. They may still list a corner that others have left or joined.
static void removeOneWayJoins(ADocument* doc, const kvo::Set<ElementId>& copies) {
    for (ElementId id : copies) {
        const Element* element = doc->getElement(id);
        Arr<CDJoins::List> lists;
        if (element && element->getCurveDriver())
            CDJoins::addLists(id, *element->getCurveDriver(), &lists);
        for (const CDJoins::List& list : lists) {
            Arr<EndInfo> staying, leaving;
            bool hasOthers = false;
            for (const EndInfo& member : list.members) {
                const bool isOther = !copies.count(member.getElementId());
                const Arr<EndInfo> theirs = CDJoins::findList(doc, member, list.members);
                // Elements outside the copies must hold exactly the same list. Another copy need
                // only name this one or hold a shorter version of the list, which is completed
                // below.
                const bool stays =
                    isOther ? theirs == list.members : theirs.contains(list.owner) || isPartOf(theirs, list.members);
                hasOthers = hasOthers || (isOther && stays);
                (stays ? staying : leaving).push_back(member);
            }
            if (leaving.empty()) {
                if (hasOthers)  // the element may have lost the step that ends it there
                    CDJoins::setList(doc, list.owner, list.members, list.members);
                for (const EndInfo& member : list.members)  // for copies made before this one
                    if (const Arr<EndInfo> theirs = CDJoins::findList(doc, member, list.members);
                        theirs.size() < list.members.size() && isPartOf(theirs, list.members))
                        CDJoins::setList(doc, member, list.members, list.members);
                continue;
            }
            // The copy lists members that don't list the copy.
            for (const EndInfo& other : leaving) {
                // If copies A and B stay together and A also lists X, while X lists X, B and Y,
                // then B is taken out and X keeps Y. A list that names none of the staying members
                // isn't written at all.
                Arr<EndInfo> theirs = CDJoins::findList(doc, other, list.members);
                const int before = theirs.size();
                for (const EndInfo& member : staying)
                    theirs.remove(member);
                if (theirs.size() < before)
                    CDJoins::setList(doc, other, list.members, hasEndJoin(theirs) ? theirs : Arr<EndInfo>());
            }
            CDJoins::setList(doc, list.owner, list.members, hasEndJoin(staying) ? staying : Arr<EndInfo>());
        }
    }
}

// Clears only the element's own records. Lists of its neighbours may still name it, and
// updateAfterJoinChange isn't called.
void forgetJoins(Element* element) {
    if (CurveDriver* driver = element->getCurveDriverForWrite())
        CDJoins::forgetAll(driver);
}

static void keepRefsToOriginals(Element* copy, const kvo::Set<ElementId>& originals) {
    if (CurveDriver* driver = copy->getCurveDriverForWrite())
        CDJoins::nameOnly(driver, originals);
}
// Elements that still name a copy whose corner has moved with its original. They are joined to it again at the new
// corner.
class RejoinCopies : public AfterExecutionCallback {
public:
    explicit RejoinCopies(const Arr<CDJoins::List>& joins) : m_joins(joins) {}
    Err operator()(ADocument* doc) const override {
        Arr<ElementId> parted;
        // Owners whose list agrees with those of all its members are left alone, as are owners
        // that are free by now. The others are all freed first and then joined again in one call.
        for (const auto& [owner, former] : m_joins) {
            const Arr<EndInfo> members = CDJoins::findList(doc, owner, former);
            if (std::ranges::all_of(
                    members, [&](const EndInfo& member) { return CDJoins::findList(doc, member, members) == members; }))
                continue;
            CDJoins::setList(doc, owner, members, {});
            parted.push_back(owner.getElementId());
        }
        return parted.empty() ? Err_Success : autoJoin(doc, false, parted);
    }
    bool replaces(const AfterExecutionCallback&) const override { return false; }

private:
    Arr<CDJoins::List> m_joins;
};

// A copy that is recreated from its original keeps its own corners with other elements.
static void keepOwnJoins(const Element& former, Element* copy, const kvo::Set<ElementId>& twins) {
    if (!former.getCurveDriver() || !copy->getCurveDriver())
        return;
    // One entry for each outsider in a join that couldn't be transferred. The former list goes
    // along so that RejoinCopies can find the outsider's record even if it is joined at its side.
    Arr<CDJoins::List> others;
    for (const Arr<EndInfo>& join :
         CDJoins::takeJoinsWithOthers(*former.getCurveDriver(), copy->getCurveDriverForWrite(), twins))
        for (const EndInfo& member : join)
            if (!twins.count(member.getElementId()))
                others.push_back({member, join});
    if (!others.empty())
        former.getDocument()->postAfterExecutionCallback(new RejoinCopies(others), nullptr);
}
// If the original was moved away from its neighbour, the copy leaves its own neighbour, too: a partition has the same
// length everywhere.
static void detachLikeOriginal(const Element* before, const Element& original, Element* copy) {
    const CurveDriver *former = before ? before->getCurveDriver() : nullptr, *now = original.getCurveDriver();
    if (!former || !now || !former->getCurve() || !now->getCurve())
        return;
    // An end that was unjoined without being moved, or moved while staying joined, doesn't affect
    // the copy. If the original's end went from x = 5 to x = 4 and lost its join, the same end of
    // the copy is detached.
    for (const int end : {0, 1})
        if (former->isJoinedAtEnd(end) && !now->isJoinedAtEnd(end) &&
            !vecAlmostEqual(former->getCurve()->getEnd(end), now->getCurve()->getEnd(end)))
            detachEntEnd(copy->getDocument(), copy, end);
}
static const RegisterCopyRepair kRemoveForeignJoins(removeOneWayJoins, keepRefsToOriginals, keepOwnJoins, nullptr,
                                                    detachLikeOriginal);

// ---- Damaged files --------------------------------------------------------------------------------------------------

namespace {

// Mutual lists are marked first and win over contradicting ones; the rest are rebuilt one by one
// from the members that are still available. m_lists is a snapshot that doesn't change after the
// constructor, so exec may keep pointers into it.
class JoinRepair {
public:
    explicit JoinRepair(ADocument* doc) : m_doc(doc) {
        for (ElemIter it(*doc); !it.isDone(); it.increment())
            if (const CurveDriver* driver = it.getElement()->getCurveDriver())
                CDJoins::addLists(it.elementId(), *driver, &m_lists);
    }

    bool exec() {
        Arr<const CDJoins::List*> wrong;
        for (const CDJoins::List& list : m_lists)
            if (!isMutual(list))
                wrong.push_back(&list);
            else
                m_taken.insert(list.owner);
        for (const CDJoins::List* list : wrong)
            rebuild(*list);
        if (!wrong.empty())
            A_WARN(AString::format("%d lists of joins contradicted those of other elements and were repaired",
                                   wrong.size()));
        return !wrong.empty();
    }

private:
    // Whether all members, and no other element, store the same list.
    bool isMutual(const CDJoins::List& list) const {
        // The order counts, too: lists with the same members in another order are not mutual. A
        // list also needs at least two members, its owner among them.
        return list.members.size() > 1 && list.members.contains(list.owner) &&
               std::all_of(list.members.begin(), list.members.end(), [&](const EndInfo& member) {
                   return CDJoins::findList(m_doc, member, list.members) == list.members;
               });
    }
    bool holds(const EndInfo& member) const {
        // Ends in m_taken belong to a final join, and an end can only be in one. Sides may be in
        // several, so they stay available.
        const Element* element = m_doc->getElement(member.getElementId());
        return element && element->getCurveDriver() && member.getEnd() >= 0 &&
               (member.isSide() || m_taken.count(member) == 0);
    }
    void rebuild(const CDJoins::List& list) {
        if (isMutual(list) || !CDJoins::forget(m_doc, list))
            return;  // repaired together with another member's list
        // If A lists B, but B lists nothing, both are available and get the list of A and B. If B
        // belongs to a mutual join with C, only A is left, which is no join, and A becomes free.
        Arr<EndInfo> members;
        for (const EndInfo& member : list.members)
            if (holds(member) && !members.contains(member))
                members.push_back(member);
        // A list may lack its own owner, which belongs to the join all the same.
        if (holds(list.owner) && !members.contains(list.owner))
            members.push_back(list.owner);
        const bool hasEnd =
            std::any_of(members.begin(), members.end(), [](const EndInfo& member) { return !member.isSide(); });
        if (members.size() > 1 && hasEnd)
            m_taken.insert(members.begin(), members.end());
        else
            members.clear();
        for (const EndInfo& member : members)
            CDJoins::setList(m_doc, member, members, members);
    }

    ADocument* m_doc;
    Arr<CDJoins::List> m_lists;
    kvo::Set<EndInfo> m_taken;  // ends whose join is final
};

const RegisterLoadRepair kRepairJoins(repairJoins);

}  // namespace

bool repairJoins(ADocument* doc) { return JoinRepair(doc).exec(); }

// ---- Where members meet -------------------------------------------------------------------------------------------

XYZ lowerToCurve(const XYZ& point, const Element* member, const Element* other) {
    // A beam end at height 2.5 that meets an element with its curve at 0 and heights from 0 to 3
    // is moved to height 0, so that the height difference no longer adds to the distance. Outside
    // that range, or if `other` has no heights, the point stays as it is. `other` must have a
    // driver with a curve.
    const CurveDriver* driver = other->getCurveDriver();
    const double eps = TessEpsCntrl().getVertexEps();
    double heights[2];
    const bool isWithin =
        driver->getJoinHeights(other, member, heights) && point.z >= heights[0] - eps && point.z <= heights[1] + eps;
    return isWithin ? XYZ(point.x, point.y, driver->getCurve()->getEnd(0).z) : point;
}

// The copy is moved as a whole by the difference of the start heights, for instance up by 2 from 1
// to 3, and keeps its slope. Unless both members have join heights, it stays where it is.
Owner<GCurve> copyCurveAtHeightOf(const Element& member, const Element& other) {
    const CurveDriver &driver = *member.getCurveDriver(), &otherDriver = *other.getCurveDriver();
    Owner<GCurve> curve = otherDriver.getCurve()->copy();
    double heights[2];
    if (driver.getJoinHeights(&member, &other, heights) && otherDriver.getJoinHeights(&other, &member, heights))
        curve->move({0.0, 0.0, driver.getCurve()->getEnd(0).z - curve->getEnd(0).z});
    return curve;
}

// In space the tangents must differ, but in plan they must be parallel to a tenth of a degree. On
// a beam along x, a member along (0.6, 0, 0.8) becomes (1, 0, 0) in plan and counts; one along
// (0.6, 0.1, 0.8) is about 9 degrees off and doesn't. A vertical member has no direction in plan
// and is no strut.
bool isStrutOn(const Element* member, int end, const Element* other) {
    const CurveDriver *driver = member->getCurveDriver(), *otherDriver = other->getCurveDriver();
    XYZ own, theirs;
    if (!driver || !otherDriver || !isOneOf(member->getCategoryId(), {OST_StructuralFraming, OST_StructuralColumns}) ||
        other->getCategoryId() != OST_StructuralFraming || driver->getTangAtControl(end, &own, true, false) ||
        otherDriver->getTangAtPntProj(driver->getCurve()->getEnd(end), &theirs, true, nullptr))
        return false;
    // Has to be determined before the heights are set to zero, as the slope is lost then.
    const bool isSteeper = !vecsAreParallel(own, theirs);
    own.z = theirs.z = 0.0;
    return isSteeper && !vecUnit(&own) && !vecUnit(&theirs) &&
           std::fabs(vecCross(own, theirs).z) <= std::sin(kTenthOfDegree);
}

// Returns 0 for the left side of the other curve, 1 for the right and -1 if the end doesn't lie on
// it. On a curve along +x, a member running off towards +y gives a positive turn and 0, one
// towards -y gives 1. `point` and `param` are only written on success.
int whichSideIsJoinOn(const Element* member, int end, const Element* other, XYZ* point, double* param) {
    const CurveDriver* driver = member ? member->getCurveDriver() : nullptr;
    const CurveDriver* otherDriver = other ? other->getCurveDriver() : nullptr;
    const GCurve* curve = otherDriver ? otherDriver->getCurve() : nullptr;
    XYZ at, intoMember, nearest;
    double nearestParam = 0.0, distance = 0.0;
    if (!driver || !driver->getCurve() || !curve || driver->getPntAndTangAtControl(end, &at, nullptr, false) ||
        driver->getTangAtControl(end, &intoMember, true, false) ||
        curve->closestPoint(lowerToCurve(at, member, other), &nearest, &nearestParam, false, &distance))
        return -1;
    // The member's own width isn't counted: on an element 0.3 wide, its end may lie 0.15 from the
    // curve, plus the tolerance.
    const double reach = 0.5 * otherDriver->getJoinWidth(other) + TessEpsCntrl().getVertexEps();
    XYZ along = curve->getTangent(nearestParam, false);
    along.z = intoMember.z = 0.0;
    const bool isColumn = other->getCategoryId() == OST_StructuralColumns, isUpright = vecUnit(&along);
    const bool standsItself = vecUnit(&intoMember);
    // Two vertical members have no side to meet at, unless the other one is a column.
    if (distance > reach || (isUpright && standsItself && !isColumn))
        return -1;
    // Left and right are undefined for a vertical member; it counts as being on the first side. The same applies to
    // members that end on a vertical one or on a column that leans towards them.
    double turn = standsItself ? 1.0 : vecCross(along, intoMember).z;
    if (std::fabs(turn) <= std::sin(kTenthOfDegree)) {
        if (!isColumn && !isUpright && !isStrutOn(member, end, other))
            return -1;
        turn = 1.0;
    }
    if (point)
        *point = nearest;
    if (param)
        *param = nearestParam;
    return turn > 0.0 ? 0 : 1;
}

int whichSideIsJoinOn(const ADocument* doc, ElementId member, int end, ElementId other, XYZ* point, double* param) {
    return whichSideIsJoinOn(doc->getElement(member), end, doc->getElement(other), point, param);
}

Err getJoinAngle(const Element*, const CurveDriver* driver, int end, const Element*, const CurveDriver* otherDriver,
                 int otherEnd, double* angle, bool* isSquare, bool* second, bool* third, bool* fourth,
                 double sharpLimit, double) {
    // Set before the checks, so that the flags are defined even if an error is returned; `angle`
    // is left alone in that case.
    for (bool* flag : {isSquare, second, third, fourth})
        if (flag)
            *flag = false;
    XYZ at, outwards, intoOther;
    if (!driver || !otherDriver || driver->getPntAndTangAtControl(end, &at, nullptr, false) ||
        driver->getTangAtControl(end, &outwards, true, false))
        return Err_Failure;
    // The angle tells how far the path turns at the corner: 0 is straight on, 180 degrees is back
    // along the member. If this member arrives along +x, another one leaving towards +y gives +90
    // degrees and one towards -y gives -90.
    outwards = -outwards;
    // A member joined at its side runs in both directions; the one closer to straight on counts.
    const Err err = isSide(otherEnd) ? otherDriver->getTangAtPntProj(at, &intoOther, true, nullptr)
                                     : otherDriver->getTangAtControl(otherEnd, &intoOther, true, false);
    if (err)
        return err;
    if (isSide(otherEnd) && vecDot(outwards, intoOther) < 0.0)
        intoOther = -intoOther;
    const XYZ turn = vecCross(outwards, intoOther);
    // Unlike the arc cosine of the dot product, atan2 stays accurate near 0 and 180 degrees.
    double size = std::atan2(vecLength(turn), vecDot(outwards, intoOther));
    // Left is undefined for a vertical member; its angle is always positive.
    if (turn.z < 0.0 && size < M_PI)
        size = -size;
    if (angle)
        *angle = size;
    // The angle between the two members. With a limit of 20 degrees, a turn of 170 leaves a corner
    // of 10 and sets the flag, as do members in line or folded onto each other; a turn of 90
    // doesn't.
    const double corner = M_PI - std::fabs(size);
    if (isSquare)
        *isSquare = corner < sharpLimit * M_PI / 180.0 || std::fabs(size) <= kTenthOfDegree || corner <= kTenthOfDegree;
    return Err_Success;
}

bool isInsideIntersectingWidth(const XYZ& pointA, const XYZ& directionA, double halfWidthA, const XYZ& pointB,
                               const XYZ& directionB, double halfWidthB, bool) {
    // vecUnit returns true if the vector has no direction; then the plain distance from the origin
    // counts.
    const auto distanceFromLine = [](const XYZ& point, const XYZ& origin, XYZ direction) {
        return vecUnit(&direction) ? vecDist(point, origin) : vecLength(vecCross(direction, point - origin));
    };
    // Half widths of 0.1 and 0.15 give a reach of 0.25. If A runs along x and B along y, B's point
    // may be off by (0.2, 0.2) from A's, but not by (0.2, 0.3). Only distances across the lines
    // count, not those along them.
    const double reach = halfWidthA + halfWidthB;
    return distanceFromLine(pointA, pointB, directionB) <= reach &&
           distanceFromLine(pointB, pointA, directionA) <= reach;
}

// The roles are swapped: `other` becomes the element with the join, and the tested end is the one
// that is lowered to its curve.
bool endIntersectsJoin(const Element* member, int end, const Element* other, int otherEnd) {
    return joinIntersectsElem(other, otherEnd, member, end, TessEpsCntrl().getVertexEps());
}

bool joinIntersectsElem(const Element* element, int end, const Element* member, int memberEnd, double tolerance,
                        Arr<XYZ>* points, double width) {
    const CurveDriver* drivers[] = {element ? element->getCurveDriver() : nullptr,
                                    member ? member->getCurveDriver() : nullptr};
    XYZ at[2], along[2];
    if (!drivers[0] || !drivers[1] || drivers[1]->getPntAndTangAtControl(memberEnd, &at[1], &along[1], true))
        return false;
    at[1] = lowerToCurve(at[1], member, element);
    // A side has no point of its own, so the one closest to the lowered end stands in for it.
    if (isSide(end)) {
        double param = 0.0;
        if (drivers[0]->getCurve()->closestPoint(at[1], &at[0], &param))
            return false;
        along[0] = drivers[0]->getCurve()->getTangent(param, false);
    } else if (drivers[0]->getPntAndTangAtControl(end, &at[0], &along[0], true)) {
        return false;
    }
    // A negative `width` stands for the member's own join width. The tolerance goes into both
    // halves: widths of 0.2 and 0.3 with 0.01 reach 0.1 + 0.15 + 0.02 = 0.27.
    const double memberWidth = width < 0.0 ? drivers[1]->getJoinWidth(member) : width;
    if (!isInsideIntersectingWidth(at[0], along[0], 0.5 * drivers[0]->getJoinWidth(element) + tolerance, at[1],
                                   along[1], 0.5 * memberWidth + tolerance))
        return false;
    // Appended to what the caller already has, the element's point first, and only on success.
    if (points)
        points->append({at[0], at[1]});
    return true;
}

// ---- Reversed curves ----------------------------------------------------------------------------------------------

// Swaps left and right. If `moved` is given, only joins with one of its elements change.
void CurveDriver::flipSideJoinSides(Element* element, const kvo::Set<ElementId>* moved) {
    // A copy, because setList removes and inserts entries of m_sideJoins during the loop.
    const Arr<CDJoinInfo> joins = m_sideJoins;
    for (const CDJoinInfo& join : joins) {
        Arr<EndInfo> members = join.getMembers();
        if (moved && std::none_of(members.begin(), members.end(),
                                  [&](const EndInfo& info) { return moved->count(info.getElementId()) > 0; }))
            continue;
        // 5 minus the end swaps the sides 2 and 3. Only this element's own entries change; the
        // ends of the others stay the same, and by them setList finds the join to replace.
        for (EndInfo& info : members)
            if (info.getElementId() == element->getId() && info.isSide())
                info.setEnd(5 - info.getEnd());
        // The new list goes to every member, or their copies would no longer agree.
        for (const EndInfo& info : members)
            CDJoins::setList(element->getDocument(), info, members, members);
    }
}
