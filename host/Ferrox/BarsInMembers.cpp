// Moves bars with the beam, column, wall or floor that contains them, including into another phase or design option.
// There is no stored relation: a bar that was inside a member before a change gets the same relative position
// afterwards, at the same distance from the closer faces.
#include "Ferrox/DLLAccess_Ferrox.h"
#include "Ferrox/Rebar.h"
#include "Ferrox/RebarShape.h"
#include "Formex/Geometry.h"
#include "Kernova/Curves/DocumentJoinHandler.h"
#include "Kernova/Curves/ElementPlaces.h"
#include "Kernova/Curves/StructuralJoins.h"
#include "Kernova/Instances/Instance.h"
#include "Kernova/Sketches/Sketch.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Reach.h"
#include "Pictal/GRep.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Document/IndexAppInfo.h"
#include "TovelDB/Helpers/DependentGroups.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/SlabIndex.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

namespace {

// Distances up to this count as equal when extents are compared, when points are tested against
// faces, and when a bar is equally close to two faces.
constexpr double kNear = 1e-4;
constexpr double kFits = 0.05;  // smaller changes in length need no different bars
// Posted for bars that moved with a resized member but span more than half of it along the changed
// axis. Their own length stays as it was.
constexpr FailureDefinitionId kKeepSize{"0D8B51C6-92E7-4A3F-B6D4-5C1E7F20A983"};
const RegisterFailureDefinition kKeepSizeDefinition =
    defineFailure(kKeepSize, FailureSeverity::Warning, {"String_Ferrox_BarsKeepSize", 60403});
// Posted for bars whose member was deleted. They stay where they are.
constexpr FailureDefinitionId kLeftAlone{"5B0E92D7-C4A1-4F68-93B7-E1D60A82F54C"};
const RegisterFailureDefinition kLeftAloneDefinition =
    defineFailure(kLeftAlone, FailureSeverity::Warning, {"String_Ferrox_BarsLeftAlone", 60404});

// A solid with its extent along the axes of its element.
struct Body {
    // The axes must be perpendicular unit vectors, because getPoint() reverses the dot products
    // behind the reaches.
    Trf frame;
    // Measured from the origin of the building, not of the frame. A beam along X that starts at x
    // = 10 and is 4 long has the reach 10 to 14, wherever its frame has its origin.
    Reach reaches[3];

    XYZ getAxis(int axis) const { return axis == 0 ? frame.getX() : axis == 1 ? frame.getY() : frame.getZ(); }
    XYZ getPoint(const XYZ& places) const {
        return places.x * frame.getX() + places.y * frame.getY() + places.z * frame.getZ();
    }
    // Encloses all eight corners, so for a turned member the box is larger than the body. It
    // serves to narrow the search; contains() decides.
    Outline getBox() const {
        Outline box;
        for (const double x : {reaches[0].low, reaches[0].high})
            for (const double y : {reaches[1].low, reaches[1].high})
                for (const double z : {reaches[2].low, reaches[2].high})
                    box.addPoint(getPoint({x, y, z}));
        return box;
    }
    // Tests the extents and not the solid itself, so a point in an opening or recess of the member
    // still counts as inside.
    bool contains(const XYZ& point) const {
        for (int axis = 0; axis < 3; ++axis)
            if (const double place = vecDot(point, getAxis(axis));
                place < reaches[axis].low - kNear || place > reaches[axis].high + kNear)
                return false;
        return true;
    }
};

// Every host object qualifies, but an instance only if it is a structural member.
bool mayHoldBars(const Element& element) {
    return asKindOf<const HostObj>(&element) || (asKindOf<const Instance>(&element) && isStructuralMember(element));
}

// `sketch` is the sketch of a floor or roof at that time.
bool findFrame(const Element& element, const Sketch* sketch, Trf* frame) {
    // An instance supplies its own transformation, a sketched host the frame of its sketch. Only
    // if neither exists is the host asked for its body frame.
    const auto* instance = asKindOf<const Instance>(&element);
    const auto* host = asKindOf<const HostObj>(&element);
    if (instance || sketch)
        *frame = instance ? instance->getTrf() : sketch->getPlaceFrame();
    // Without this module, the transformation set above remains the frame of the instance.
    if (DLLAccess_Tarnhold* module = instance ? DLLAccess_Tarnhold::getInstance() : nullptr)
        module->getFrameOfFamily(&element, frame);
    return instance || sketch || (host && host->getBodyFrame(frame));
}

// Uses the former graphics of the type if it has changed since. The element's own graphics take precedence.
bool findBody(const Element& element, const ElementType* formerType, const Sketch* sketch, Body* body) {
    if (!element.getGRep() || !findFrame(element, sketch, &body->frame))
        return false;
    // The type's graphics are in the coordinates of the type, so the instance's transformation is
    // passed on below. The cast to Instance relies on callers passing a former type only for
    // instances, as findFormerType() does.
    const bool isOfType = formerType && formerType->getGRep() && !instanceHasOwnGeometry(&element);
    Arr<const Geometry*> solids;
    Arr<Trf> places;
    parseForGeometryIn3d(isOfType ? formerType->getGRep() : element.getGRep(), &solids, &places,
                         isOfType ? static_cast<const Instance&>(element).getTrf() : Trf());
    for (int i = 0; i < solids.size(); ++i)
        for (int axis = 0; axis < 3; ++axis) {
            // The axis is turned into the coordinates of the solid, measured there, and then
            // shifted by the origin of the solid. A solid from 0 to 4 along X, placed at x = 10,
            // adds 10 to 14.
            const XYZ along = body->getAxis(axis), own(vecDot(along, places[i].getX()), vecDot(along, places[i].getY()),
                                                       vecDot(along, places[i].getZ()));
            const Reach reach = solids[i]->getReach(own);
            const double origin = vecDot(along, places[i].getOrigin());
            if (!reach.isEmpty())
                body->reaches[axis].add({reach.low + origin, reach.high + origin});
        }
    // Without any solid the reaches stay empty, and the element has no body that could contain
    // bars.
    return !body->reaches[0].isEmpty();
}

ElementId getSketchId(const Element& element) {
    const auto* host = asKindOf<const SketchedHost>(&element);
    return host ? host->getSketchId() : ElementId();
}

// Takes the start, middle and end of each curve, in building coordinates. A straight bar gives 3
// points and a U of three curves gives 9, where shared corners count twice. A bar without a shape
// gives none.
std::vector<XYZ> getPoints(const Rebar& bar) {
    std::vector<XYZ> points;
    if (const RebarShape* shape = bar.getShape())
        for (const GCurve* curve : shape->getLine())
            for (const double place : {0.0, 0.5, 1.0})
                points.push_back(bar.getTrf().mapPoint(curve->getPoint(place)));
    return points;
}

// A bar belongs to each member that contains more than half of it.
template <class IsInside>
bool areMost(const std::vector<XYZ>& points, const IsInside& isInside) {
    // Exactly half is not enough: of 4 points, 2 give 4 > 4, which fails, and 3 give 6 > 4.
    // Without points, 0 > 0 fails too, so a bar without a shape belongs to no member.
    return 2 * std::ranges::count_if(points, isInside) > std::ssize(points);
}
bool isIn(const std::vector<XYZ>& bar, const Body& body) {
    return areMost(bar, [&](const XYZ& point) { return body.contains(point); });
}

// Finds bars by the outline of the same points that isIn() tests later. Other elements get an
// empty outline.
class BarPlaces : public IndexAppInfo<BarPlaces, 1016, ElementPlaces> {
    A_CLASS(BarPlaces)
public:
    using IndexAppInfo::IndexAppInfo;
    static Outline getEntry(const Element& element) {
        Outline place;
        if (const auto* bar = asKindOf<const Rebar>(&element))
            for (const XYZ& point : getPoints(*bar))
                place.addPoint(point);
        return place;
    }
};
A_CLASS_DEF(BarPlaces, AppInfo, A_CREATE)
A_FIELDS(BarPlaces, 1)

class FollowingBars {
public:
    explicit FollowingBars(ADocument* doc) : m_doc(doc), m_former(CommitRounds::getFormerElements(*doc)) {}

    // Compares each changed member with its former state, finds the bars that were inside the
    // former body and lets them follow. Grouped bars and warnings wait until all members have been
    // handled.
    void follow() {
        kvo::Set<ElementId> changed;
        for (const auto& [id, before] : m_former) {
            changed.insert(id);
            // A changed type can reshape its instances although they have not changed themselves,
            // so its users are examined too.
            if (asKindOf<const ElementType>(before))
                changed.merge(ElemDepFunctions::getUsers(m_doc, id));
        }
        for (const ElementId id : changed) {
            const Element *now = m_doc->getElement(id), *before = findFormer(m_former, *m_doc, id);
            Body body, bodyNow;
            // An element without a former state is new, so no bar can have been inside it before.
            if (!before || !mayHoldBars(now ? *now : *before))
                continue;
            const ElementId sketchId = getSketchId(*before);
            if (!findBody(*before, findFormerType(*before), findFormer<Sketch>(m_former, *m_doc, sketchId), &body))
                continue;
            // A deleted member has no new position to follow, so its bars are only collected for
            // the warning.
            if (!now) {
                for (const Rebar* bar : findBarsIn(body, *before))
                    m_leftAlone.insert(bar->getId());
                continue;
            }
            // Phases come before the move, because mayFollow() rejects a bar whose placement
            // differs from its former one, and would no longer find the bars once they have moved.
            // If both pointers are the same, for example when only the type changed, the phases
            // can't differ.
            if (before != now)
                updateBarPhases(body, *before, *now);
            // The null type selects the current graphics. An unchanged body leaves its bars
            // untouched.
            if (findBody(*now, nullptr, m_doc->getElementAs<Sketch>(sketchId), &bodyNow) && !isSame(body, bodyNow))
                moveBarsWithMember(body, bodyNow, *now);
        }
        // Waits until the loop has offered every affected bar to the groups through take().
        m_groups.move(m_doc);
        for (const auto& [message, bars] : {std::pair(kKeepSize, &m_misfits), {kLeftAlone, &m_leftAlone}})
            if (!bars->empty())
                m_doc->postFailure(Owner<FailureMessage>(new FailureMessage(message, *bars)));
    }

private:
    const ElementType* findFormerType(const Element& element) const {
        const auto* instance = asKindOf<const Instance>(&element);
        const ElementId type = instance ? instance->getInstanceInfo().getSymbolId() : ElementId();
        return findFormer<ElementType>(m_former, *m_doc, type);
    }

    static bool isSame(const Body& a, const Body& b) {
        const auto areEqual = [&](int axis) {
            return std::abs(a.reaches[axis].low - b.reaches[axis].low) < kNear &&
                   std::abs(a.reaches[axis].high - b.reaches[axis].high) < kNear;
        };
        return a.frame.isEqual(b.frame) && areEqual(0) && areEqual(1) && areEqual(2);
    }

    // New bars, and bars moved by the user, are already in position.
    bool mayFollow(const Rebar& bar, const Element& member) const {
        // The comparison of placements also drops a bar that was already moved for another member
        // during this run.
        const auto* former = findFormer<Rebar>(m_former, *m_doc, bar.getId());
        return former && former->getTrf().isEqual(bar.getTrf()) && !bar.isLockedByElement() &&
               DLLAccess_Replico::getInstance().mayFollow(&bar, &member);
    }

    // Where two members overlap, a bar in both of them follows either one.
    std::vector<Rebar*> findBarsIn(const Body& body, const Element& member) const {
        kvo::Set<ElementId> near;
        // The index narrows the choice by box; isIn() then tests the points against the extents of
        // the member.
        BarPlaces::get(m_doc).findNear(m_doc, body.getBox(), &near);
        std::vector<Rebar*> bars;
        for (const ElementId id : near) {
            auto* bar = m_doc->getElementAs<Rebar>(id);
            if (mayFollow(*bar, member) && isIn(getPoints(*bar), body))
                bars.push_back(bar);
        }
        return bars;
    }

    void moveBarsWithMember(const Body& before, const Body& now, const Element& member) {
        for (Rebar* bar : findBarsIn(before, member))
            if (m_taken.insert(bar->getId()).second)
                moveBarsWithMember(bar, getPoints(*bar), before, now, member);
    }

    // Only bars that had the same phases and option as the member.
    void updateBarPhases(const Body& body, const Element& before, const Element& now) {
        const ElementId created = now.getCreatedPhaseId(), demolished = now.getDemolishedPhaseId(),
                        option = now.getDesignOptionId();
        const bool isNewlyCreated = created != before.getCreatedPhaseId(),
                   isNewlyDemolished = demolished != before.getDemolishedPhaseId(),
                   isNewlyChosen = option != before.getDesignOptionId();
        // Leaves before the search for bars, which is needless if none of the three values
        // changed.
        if (!isNewlyCreated && !isNewlyDemolished && !isNewlyChosen)
            return;
        for (Rebar* bar : findBarsIn(body, now)) {
            if (DependentGroups::findGroup(*bar, now).isValid())
                continue;
            // Each value is compared on its own: a bar with the member's former creation phase but
            // another demolition phase takes over only the new creation phase.
            if (isNewlyCreated && bar->getCreatedPhaseId() == before.getCreatedPhaseId())
                bar->setPhaseCreated_(created);
            if (isNewlyDemolished && bar->getDemolishedPhaseId() == before.getDemolishedPhaseId())
                bar->setPhaseDemolished_(demolished);
            if (isNewlyChosen && bar->getDesignOptionId() == before.getDesignOptionId())
                bar->setDesignOptionId(option);
        }
    }

    // Along each axis, the bar keeps its distance from the closer face, or its relative position if both are equally
    // close.
    void moveBarsWithMember(Rebar* bar, const std::vector<XYZ>& points, const Body& before, const Body& now,
                            const Element& member) {
        // Collected in the coordinates of the member's frame, and turned into a movement in the
        // building at the end.
        XYZ shift;
        for (int axis = 0; axis < 3; ++axis) {
            Reach reach;
            for (const XYZ& point : points)
                reach.add(vecDot(point, before.getAxis(axis)));
            // Subtracting the frame's origin leaves only the movement of the faces relative to the
            // frame. The movement of the frame itself is added through `way`.
            const double fromBefore = vecDot(before.frame.getOrigin(), before.getAxis(axis)),
                         fromNow = vecDot(now.frame.getOrigin(), now.getAxis(axis));
            // If a beam from 0 to 10 with its origin at 0 grows to 14, low is 0 and high is 4.
            const double low = now.reaches[axis].low - fromNow - (before.reaches[axis].low - fromBefore),
                         high = now.reaches[axis].high - fromNow - (before.reaches[axis].high - fromBefore);
            const double coverLow = std::abs(reach.low - before.reaches[axis].low),
                         coverHigh = std::abs(before.reaches[axis].high - reach.high);
            // In that beam, a bar from 1 to 4 has covers of 1 and 6 and stays; one from 7 to 9 has
            // 7 and 1 and shifts by 4, to 11 to 13. A bar from 1 to 9 has 1 on both sides and
            // shifts by 2.
            const double way = std::abs(coverLow - coverHigh) <= kNear ? (low + high) / 2
                               : coverLow < coverHigh                  ? low
                                                                       : high;
            (axis == 0 ? shift.x : axis == 1 ? shift.y : shift.z) = way;
            const double size = before.reaches[axis].high - before.reaches[axis].low;
            // high - low is the change in the member's length. For the beam above it is 4, so the
            // bar from 1 to 9 is reported because 8 > 5, and the bar from 1 to 4 is not.
            if (std::abs(high - low) > kFits && reach.high - reach.low > size / 2)
                m_misfits.insert(bar->getId());
        }
        // Read from right to left: into the former frame, shifted there, and out through the
        // current frame. If the member only moved or turned, the shift is zero and the bar moves
        // rigidly with it.
        const Trf way = now.frame * Trf::translation(shift) * before.frame.invert();
        if (way.isIdentity() || m_groups.take(*bar, member, way))
            return;
        // The null list makes the bar move; with a list, transformBar() would only name the atoms
        // affected.
        bar->getMoveHelper()->transform(way, nullptr);
        DLLAccess_Replico::getInstance().turnArraysOf(bar, &member, way);
    }

    ADocument* m_doc;
    const FormerElements m_former;
    // m_taken holds the bars already handled in this run; the other two sets fill the warnings
    // that follow() posts at the end.
    kvo::Set<ElementId> m_taken, m_misfits, m_leftAlone;
    DependentGroups m_groups;
};

void followMembers(ADocument* doc) {
    // Without bars there is nothing to follow, so the former elements are not even collected.
    if (!doc->getElementTable().hasAny([](const Element* element) { return asKindOf<Rebar>(element) != nullptr; }))
        return;
    FollowingBars(doc).follow();
}
const RegisterSettledCheck kFollow(followMembers, RegisterSettledCheck::Changes::AlsoMembers,
                                   RegisterSettledCheck::Turn::Last);

}  // namespace

ElementId DLLAccess_Ferrox::findMemberAround(const Element& bar, const kvo::Set<ElementId>& ids) const {
    ADocument* doc = bar.getDocument();
    const auto* rebar = asKindOf<const Rebar>(&bar);
    if (!rebar)
        return ElementId();  // a shape, which is a type
    const std::vector<XYZ> points = getPoints(*rebar);
    Outline place;
    kvo::Set<ElementId> near;
    for (const XYZ& point : points) {
        place.addPoint(point);
        // Slabs are looked up at each point of the bar, other members by the outline of the whole
        // bar below.
        for (const SketchedHost* slab : findSlabsAt(doc, point))
            near.insert(slab->getId());
    }
    place.addMargin_(6.0);  // beams are found by their line, which can be outside them
    DocumentJoinHandler::get(doc)->findNear(place, &near);
    for (const ElementId id : near) {
        const Element* element = ids.count(id) ? doc->getElement(id) : nullptr;
        Outline box;
        Body body;
        // The cheap test of the bounding box comes first, so that the body is computed only for
        // likely members. If several contain the bar, the first in the order of the set is
        // returned.
        if (element && mayHoldBars(*element) && element->getBBox(&box) &&
            areMost(points, [&](const XYZ& point) { return box.contains(point, kNear); }) &&
            findBody(*element, nullptr, doc->getElementAs<Sketch>(getSketchId(*element)), &body) && isIn(points, body))
            return id;
    }
    return ElementId();
}
