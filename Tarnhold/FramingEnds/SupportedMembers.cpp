// Beams, trusses and beam systems follow the walls and beams that they rest on. Nothing links them permanently: a
// member that rested on a wall before a change must rest on it afterwards, unless the user moved it elsewhere.
#include "FramingEnds/SupportedMembers.h"

#include "CurveDrivers/FamInstCurveDriver.h"
#include "CurveDrivers/FramingWarnings.h"
#include "FramingEnds/SupportedLine.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/DetachedEnds.h"
#include "Kernova/Curves/DocumentJoinHandler.h"
#include "Kernova/Curves/Joins.h"
#include "Kernova/Datums/Level.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "Trussel/BeamSystem.h"
#include "Trussel/Truss.h"
#include "Types/FamilySymbol.h"
#include "Wallix/ChangedWalls.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>

namespace {

constexpr int kMostVisits = 20;  // beams may rest on each other in a ring
constexpr double kTouch = 0.02, kSame = 1e-6;

const GLine* getLine(const Element* element) {
    const CurveDriver* driver = element ? element->getCurveDriver() : nullptr;
    return driver ? asKindOf<const GLine>(driver->getCurve()) : nullptr;
}
// A result also has a curve driver, which isHung() and findCarrier() use without asking again.
const FamilyInstance* asBeam(const Element* element) {
    const auto* beam = asKindOf<const FamilyInstance>(element);
    return beam && beam->getStructType() == StructuralType::Beam && beam->getFamInstCurveDriver() ? beam : nullptr;
}
// One beam stands for the whole truss or beam system: its faces give the heights used for the
// owner.
const FamilyInstance* findStraightBeam(const MemberOwner& owner) {
    for (const auto& [number, id] : owner.getMembers())
        if (const FamilyInstance* beam = asBeam(owner.getDocument()->getElement(id)); beam && getLine(beam))
            return beam;
    return nullptr;
}
bool areSame(const GLine& a, const GLine& b) {
    return vecAlmostEqual(a.getEnd(0), b.getEnd(0), kSame) && vecAlmostEqual(a.getEnd(1), b.getEnd(1), kSame);
}

bool areSame(const TopLine& a, const TopLine& b) {
    // Heights must match exactly, while points may differ by kSame. The middle is compared too,
    // since an arc can change its bend and keep both ends.
    return std::ranges::equal(a.heights, b.heights) &&
           std::ranges::all_of(std::array{0.0, 0.5, 1.0}, [&](double place) {
               return vecAlmostEqual(a.plan->getPoint(place), b.plan->getPoint(place), kSame);
           });
}

// The distance from the line of a straight beam up to one of its faces.
double getHeightOf(VCurveShiftDir::Enum face, const FamilyInstance& beam) {
    const GLine& line = *getLine(&beam);
    Owner<GCurve> shifted;
    if (beam.getCurveDriver()->getCenterCurve(&beam, shifted, face, HCurveShiftDir::None) || !shifted)
        return 0.0;
    // On a slope, the start of a curve shifted at right angles isn't straight above the start of
    // the line, so the line's rise over that horizontal step is taken off. At 45 degrees a face 1
    // away gives (-0.71, 0, 0.71), and 0.71 + 0.71 = 1.41 straight up. A vertical line gives 0.
    const XYZ away = shifted->getEnd(0) - line.getEnd(0), along = line.getDirection();
    const double run = vecLength2d(along);
    return run > kVecTolerance ? away.z - (away.x * along.x + away.y * along.y) / (run * run) * along.z : 0.0;
}

TopLine makeTopLine(const GCurve& curve, double low, double high) {
    TopLine top{curve.copy(), {low, high}};
    const XYZ start = curve.getEnd(0), end = curve.getEnd(1);
    // A line loses its slope here because the two heights carry it. Another curve is lowered as a
    // whole by the height of its start, which puts it at z = 0 if it is horizontal.
    if (auto* line = asKindOf<GLine>(top.plan.get()))
        line->setEnds({start.x, start.y, 0.0}, {end.x, end.y, 0.0});
    else
        top.plan->move({0.0, 0.0, -start.z});
    return top;
}

// Nothing rests on curtain walls or their panels.
bool canCarry(const VWall& wall) { return wall.getCurve() && !wall.hasCurtainWallType_() && !wall.isHostPanel_(); }

TopLine getTop(const GLine& line, double over) {
    return makeTopLine(line, line.getEnd(0).z + over, line.getEnd(1).z + over);
}
TopLine getTop(const VWall& wall) {
    double span[2];
    wall.getZSpan(span);
    return makeTopLine(*wall.getCurve(), span[1], span[1]);
}
Carrier makeCarrier(const VWall& wall, TopLine before) {
    return {std::move(before), getTop(wall), wall.getWidth(), wall.getHeight(), true};
}
// For a straight beam that hasn't changed.
Carrier makeCarrier(const FamilyInstance& beam) {
    // Both positions are equal, so this carrier never makes a line rise or shift; follow() then
    // only tells whether it carries the line.
    const GLine& line = *getLine(&beam);
    const double under = getHeightOf(VCurveShiftDir::Bottom, beam), over = getHeightOf(VCurveShiftDir::Top, beam);
    return {getTop(line, over), getTop(line, over), beam.getCurveDriver()->getWidth(&beam), over - under, false};
}

// Whether the end of a member is on a column or at its side.
bool isOnColumn(const Element& member, const XYZ& end, double under, double over) {
    ADocument* doc = member.getDocument();
    kvo::Set<ElementId> near;
    DocumentJoinHandler::get(doc)->findNear(Outline(end + XYZ(0.0, 0.0, under), end + XYZ(0.0, 0.0, over)), &near);
    return std::ranges::any_of(near, [&](ElementId id) {
        const Element* column = doc->getElement(id);
        const ElementId category = column->getCategoryId();
        // The heights are compared on their own: the column has to reach to within kTouch of the
        // member's bottom and start no higher than its top. contains() gets the box's own lowest
        // z, so that it judges the plan alone.
        Outline box;
        return (category == OST_StructuralColumns || category == OST_Columns) && mayRelyOn(&member, column) &&
               column->getBBox(&box) && box.getMax().z >= end.z + under - kTouch && box.getMin().z <= end.z + over &&
               box.contains({end.x, end.y, box.getMin().z}, kTouch);
    });
}

// The area around a line, large enough to contain the lines of everything that may rest on it or support it.
Outline getPlaceAround(const XYZ& start, const XYZ& end) {
    const XYZ widest(2.0, 2.0, 6.0);
    // Built from one point and then extended, so the ends may come in any order; noteChange() can
    // pass an end that is lower than its start.
    Outline place(start, start);
    place.addPoint(end);
    return {place.getMin() - widest, place.getMax() + widest};
}

// Carries one change through the members that rest on what was changed. follow() notes the changes
// against the former state and then works off a queue: a visited member gets a new laid line and,
// if that differs, queues what is near it. Trusses and beam systems are written during this,
// straight beams only at the end in moveBeams(). An object serves one run, as its maps hold the
// results of that run.
class SupportedMembers {
public:
    explicit SupportedMembers(ADocument* doc) : m_doc(doc), m_former(CommitRounds::getFormerElements(*doc)) {}

    void follow() {
        // Walls are compared by their tops too, as a wall can get higher while its line stays.
        // Both loops must be done before the queue starts, because hasMoved() needs the rises of
        // the levels.
        for (const VWall* wall : findChangedWalls(*m_doc))
            if (const auto carrier = makeWallCarrier(*wall); carrier && !areSame(carrier->before, carrier->now))
                noteChange(wall->getId());
        for (const auto& [id, before] : m_former)
            if (const Element* now = before ? m_doc->getElement(id) : nullptr)
                noteChange(*before, *now);
        while (!m_queue.empty()) {
            const ElementId id = m_queue.front();
            m_queue.pop_front();
            // Taken out of the waiting set before it is aligned, so that a change to one of its
            // carriers can queue it again. After 20 visits it keeps the position it has by then,
            // which ends a ring.
            m_waiting.erase(id);
            if (Element* element = m_doc->getElement(id); element && ++m_visits[id] <= kMostVisits)
                alignWithCarriers(element);
        }
        moveBeams();
    }

private:
    // A straight beam or a truss.
    struct Member {
        GLine before, now, laid;         // before the change, after it, and the position it is moved to
        double under = 0.0, over = 0.0;  // from the line to the bottom and the top
        double growth = 0.0;             // how much the top has risen relative to the line
        bool isCarried = false;
    };
    // Recorded at the first visit and kept, because the beam system itself is altered during the
    // run. `along` and `across` are edge vectors with their full length, not directions.
    struct Floor {
        XYZ start, along, across;  // in plan
        double before, now;        // height
        bool isUntouched;
    };

    // ---- Changes
    double getFormerElevation(ElementId levelId) const {
        const auto* level = m_doc->getElementAs<Level>(levelId);
        const auto* former = findFormer<Level>(m_former, *m_doc, levelId);
        // A level without a former state counts as not moved, and no level at all as height 0.
        return former && level ? former->getElevation() : level ? level->getElevation() : 0.0;
    }

    // What is queued depends on what the change can do to others: a level raises beam systems, a
    // framing type can change the top of its beams, and an element with a new line is a moved
    // carrier. Elements that aren't straight both before and after are passed over here; walls
    // have their own loop in follow().
    void noteChange(const Element& before, const Element& now) {
        if (const auto* level = asKindOf<const Level>(&before)) {
            m_rises.push_back(static_cast<const Level&>(now).getElevation() - level->getElevation());
            for (const ElementId id : ElemDepFunctions::getUsers(m_doc, now.getId(), BeamSystem::s_GetARunTimeClass()))
                wait(id);
        } else if (const auto* type = asKindOf<const FamilySymbol>(&now)) {
            if (type->getCategoryId() != OST_StructuralFraming)
                return;
            for (const ElementId id : ElemDepFunctions::getUsers(m_doc, now.getId()))
                noteGrowth(id);
        } else if (const GLine* line = getLine(&before), *lineNow = getLine(&now); !line || !lineNow) {
            return;
        } else if (areSame(*line, *lineNow)) {
            noteGrowth(now.getId());
        } else {
            noteChange(now.getId());
            wait(now.getId());  // it may only have followed its level
        }
    }
    // Covers beams whose line stayed the same but whose section may not have. A new type with an
    // equally high top queues nothing.
    void noteGrowth(ElementId id) {
        const Element* element = m_doc->getElement(id);
        const Member* member = asBeam(element) ? findMember(*element) : nullptr;
        if (member && std::abs(member->growth) > kSame)
            noteChange(id);
    }
    // Queues everything near it, and records its old position so that members looking for their carriers can find it.
    void noteChange(ElementId id) {
        const Element* element = m_doc->getElement(id);
        const std::optional<Carrier> carrier = element ? makeCarrier(*element) : std::nullopt;
        if (!carrier)
            return;
        // The surroundings are searched at the old position, since whatever rested on the element
        // was there.
        Outline plan;
        carrier->before.plan->addToBBox(&plan);
        XYZ start = plan.getMin(), end = plan.getMax();
        start.z = carrier->before.heights[0];
        end.z = carrier->before.heights[1];
        const Outline place = getPlaceAround(start, end);
        m_formerPlaces.enter(id, place);
        kvo::Set<ElementId> near;
        DocumentJoinHandler::get(m_doc)->findNear(place, &near);
        for (const ElementId each : near) {
            bool isHeld = false;
            // A beam held by a truss or beam system is placed by its owner, so the owner is queued
            // instead.
            const MemberOwner* owner = MemberOwner::getOwnerOf(m_doc->getElement(each), &isHeld);
            wait(isHeld ? owner->getId() : each);
        }
    }
    void wait(ElementId id) {
        if (m_waiting.insert(id).second)
            m_queue.push_back(id);
    }

    // ---- Carriers
    std::optional<Carrier> makeCarrier(const Element& element) {
        if (const auto* wall = asKindOf<const VWall>(&element))
            return makeWallCarrier(*wall);
        const FamilyInstance* beam = asBeam(&element);
        const Member* member = beam ? findMember(element) : nullptr;
        if (!member)
            return std::nullopt;
        // The old top is without the growth: if the top is now 0.5 above the line and the growth
        // is 0.2, it was at 0.3. The new position is the planned one, which for a beam isn't
        // written to the element until moveBeams().
        return Carrier{getTop(member->before, member->over - member->growth),
                       getTop(getPlaceInOwner(*beam).value_or(member->laid), member->over),
                       beam->getCurveDriver()->getWidth(beam), member->over - member->under, false};
    }
    std::optional<Carrier> makeWallCarrier(const VWall& wall) const {
        const auto* before = findFormer<VWall>(m_former, *m_doc, wall.getId());
        // Nothing can have rested on a wall that had no former state or no curve.
        if (!before || !before->getCurve() || !canCarry(wall))
            return std::nullopt;
        double foot = 0.0;
        before->getHeightAboveLevel(&foot);
        // With the level's former elevation, a wall that rose with its level counts as risen: a
        // level at 10, a foot at 0.5 and a height of 9 give 19.5, whatever the level's elevation
        // is now.
        const double top = getFormerElevation(before->getBaseLevelId()) + foot + before->getHeight();
        return ::makeCarrier(wall, makeTopLine(*before->getCurve(), top, top));
    }
    // If a truss or beam system was moved here, its members are moved only when it regenerates. This returns their
    // future position.
    std::optional<GLine> getPlaceInOwner(const FamilyInstance& beam) const {
        bool isHeld = false;
        const MemberOwner* owner = MemberOwner::getOwnerOf(&beam, &isHeld);
        if (!isHeld || !m_movedOwners.count(owner->getId()))
            return std::nullopt;
        MemberPlace place;
        const auto member =
            std::ranges::find_if(owner->getMembers(), [&](const auto& each) { return each.second == beam.getId(); });
        return owner->getPlace(member->first, &place) ? std::optional(GLine(place.start, place.end)) : std::nullopt;
    }

    std::optional<SupportedLine::Place> findPlace(const Element& element, const SupportedLine& line) {
        const Outline around = getPlaceAround(line.before.getEnd(0), line.before.getEnd(1));
        kvo::Set<ElementId> near;
        DocumentJoinHandler::get(m_doc)->findNear(around, &near);
        m_formerPlaces.findNear(around, &near);
        const ElementId group = isHeldByGroup(element) ? element.getGroupId() : ElementId();
        std::vector<Carrier> carriers;
        // Leaves out the element itself and the members it owns, as a truss or beam system can't
        // rest on its own parts.
        for (const ElementId id : near)
            if (const Element* other = m_doc->getElement(id);
                other != &element && MemberOwner::getOwnerOf(other) != &element && mayRelyOn(&element, other) &&
                (!group.isValid() || other->getGroupId() == group))  // others don't affect members of a group
                if (std::optional<Carrier> carrier = makeCarrier(*other))
                    carriers.push_back(std::move(*carrier));
        return line.follow(carriers);
    }

    // ---- Members that rest on them
    void alignWithCarriers(Element* element) {
        // These elements keep their place, but others can still rest on them, as makeCarrier()
        // doesn't ask about this.
        if (element->isLockedByElement() || DLLAccess_Replico::getInstance().isCopyInArray(element))
            return;
        if (auto* floor = asKindOf<BeamSystem>(element))
            alignBeamSystem(floor);
        else if (Member* member = findMember(*element))
            alignMember(element, member);
    }

    // Null if the element has no straight line, or had none before.
    Member* findMember(const Element& element) {
        // The entry is made once per run and keeps the line as it was then, even after a truss has
        // been written. alignMember() holds the returned pointer while findPlace() looks up more
        // members, so entries must keep their address when the map grows.
        const auto known = m_members.find(element.getId());
        if (known != m_members.end())
            return &known->second;
        const auto* truss = asKindOf<const Truss>(&element);
        const FamilyInstance* beam = truss ? findStraightBeam(*truss) : asBeam(&element);
        const GLine *now = getLine(&element), *before = getLine(findFormer(m_former, *m_doc, element.getId()));
        if (!now || !before || !beam)
            return nullptr;
        Member member{*before, *now, *now, getHeightOf(VCurveShiftDir::Bottom, *beam),
                      getHeightOf(VCurveShiftDir::Top, *beam)};
        // The growth is measured with bounding boxes, whose tops depend on the slope as well, so
        // only level beams get one.
        const auto isLevel = [](const GLine& line) { return almostEqual(line.getEnd(0).z, line.getEnd(1).z); };
        if (!truss && isLevel(*before) && isLevel(*now))
            member.growth = findGrowth(*beam, *before, *now);
        if (truss) {  // the line of a truss is inside its chord
            // Faces at -0.3 and 0.3 become -0.6 and 0.6: one full section depth on either side,
            // wherever in the chord the line is.
            member.over -= member.under;
            member.under = -member.over;
        }
        return &m_members.emplace(element.getId(), member).first->second;
    }

    // For a horizontal beam whose type, or its values, have changed.
    double findGrowth(const FamilyInstance& beam, const GLine& before, const GLine& now) const {
        const auto* former = findFormer<FamilyInstance>(m_former, *m_doc, beam.getId());
        const ElementId typeId = former->getInstanceInfo().getSymbolId();
        const Element* type = findFormer(m_former, *m_doc, typeId);
        Outline box, boxNow;
        if ((former == &beam && type == beam.getSymbol()) || !type || !type->getBBox(&box) || !beam.getBBox(&boxNow))
            return 0.0;
        // Puts the old type's box where the old beam was. With the top then 0.2 and now 0.5 above
        // the line, the growth is 0.3.
        box.transform(former->getTrf());
        return boxNow.getMax().z - now.getEnd(0).z - (box.getMax().z - before.getEnd(0).z);
    }

    // Whether the end was moved by the user or by a neighbour. If only its level was moved, the member still rests on
    // its walls.
    bool hasMoved(const XYZ& before, const XYZ& now) const {
        // An end that rose as much as some level counts as not moved, even if that isn't its own
        // level. With one level raised by 2, (0, 0, 2) is no move, but (0, 0, 1) or a step
        // sideways is.
        const XYZ way = now - before;
        const auto isWay = [&](double rise) { return vecAlmostEqual(way, {0.0, 0.0, rise}); };
        return !vecIsNull(way) && std::ranges::none_of(m_rises, isWay);
    }
    // Uses the old state, because members moved into the beam may have been joined to it since.
    bool isHung(const FamilyInstance& beam, int end) const {
        const auto* former = findFormer<FamilyInstance>(m_former, *m_doc, beam.getId())->getFamInstCurveDriver();
        ElementId other;
        // An end joined to the side of a wall may still rest on that wall, so only a side join to
        // something else holds it. The call fills `other` before it is read.
        return !former || former->hasCarrier(end) || beam.getFamInstCurveDriver()->hasCurveJoinedColumns(&beam, end) ||
               (former->isEndAtSideJoin(end, &other) && !m_doc->getElementAs<VWall>(other));
    }

    // Bent beams, and members on a post or on glass, stay where they are when only their support changes its height.
    void alignMember(Element* element, Member* member) {
        const auto* truss = asKindOf<const Truss>(element);
        SupportedLine line{member->before, member->now, member->under, member->over};
        // Lets the carrier reach up to the truss's upper limit: with -0.6 and 0.6 the notch is
        // 1.2, so a wall top anywhere in that range supports a level truss.
        if (truss)
            line.notch = member->over - member->under;
        for (const int end : {0, 1})
            line.isHeld[end] = (truss ? truss->getColumnId(end).isValid() : isHung(*asBeam(element), end)) ||
                               hasMoved(member->before.getEnd(end), member->now.getEnd(end)) ||
                               isOnColumn(*element, member->before.getEnd(end), member->under, member->over);
        if (line.isHeld[0] && line.isHeld[1])
            return;
        const std::optional<SupportedLine::Place> place = findPlace(*element, line);
        if (!place)
            return;
        // Set even if the position stays the same, because moveBeams() must know that the member
        // has a support of its own.
        member->isCarried = true;
        const GLine laid(place->ends[0], place->ends[1]);
        // Without this stop, two beams that touch would queue each other until the limit of
        // visits.
        if (areSame(laid, member->laid))
            return;
        member->laid = laid;
        // A beam is only planned here and written in moveBeams(). A truss is written at once, and
        // its members then count as moved carriers.
        if (!truss)
            return noteChange(element->getId());
        element->getCurveDriverForWrite()->setLineEnds(element, place->ends[0], place->ends[1]);
        noteMovedOwner(*truss);
    }
    void noteMovedOwner(const MemberOwner& owner) {
        m_movedOwners.insert(owner.getId());
        for (const auto& [number, id] : owner.getMembers())
            noteChange(id);
    }

    // Members stay joined at a corner if all of them move alike or rest on nothing.
    void moveBeams() {
        Arr<ElementId> moved;
        for (const auto& [id, member] : m_members)
            if (auto* beam = const_cast<FamilyInstance*>(asBeam(m_doc->getElement(id)));
                beam && !areSame(member.now, member.laid)) {
                for (const int end : {0, 1}) {
                    // Joins gained since the change are cut here; for those that existed before,
                    // see detachRemainingEnds() below.
                    if (!findFormer(m_former, *m_doc, beam->getId())->getCurveDriver()->isJoinedAtEnd(end))
                        unjoinEnd(m_doc, EndInfo(id, end));
                    WarnIfTilted::postIfNeeded(*beam, end, member.laid.getEnd(end));
                    beam->getFamInstCurveDriverForWrite()->setCurveEnd(beam, end, member.laid.getEnd(end), false);
                }
                moved.push_back(id);
            }
        const kvo::Closure1<ElementId, bool> isMovedToo = [&](ElementId id) {
            // Says yes for elements without an entry and for members that rest on nothing. A
            // carried member says no, as it has its own support to stay on.
            const auto member = m_members.find(id);
            return member == m_members.end() || !member->second.isCarried;
        };
        // A second pass, so that corners are looked at only when the moved beams have their final
        // ends.
        for (const ElementId id : moved) {
            const Member& member = m_members.at(id);
            const XYZ before[2] = {member.now.getEnd(0), member.now.getEnd(1)},
                      now[2] = {member.laid.getEnd(0), member.laid.getEnd(1)};
            detachRemainingEnds(m_doc, id, before, now, isMovedToo);
        }
        if (!moved.empty())
            autoJoinLater(m_doc, moved);
    }

    // The beam system stays horizontal and rectangular. Its height and length follow the line through its middle, and
    // its sides follow the walls along them.
    void alignBeamSystem(BeamSystem* floor) {
        const auto* former = findFormer<BeamSystem>(m_former, *m_doc, floor->getId());
        const FamilyInstance* joist = findStraightBeam(*floor);
        if (!former || !joist)
            return;
        // The height of the present level, needed to turn a height back into an offset: base 12
        // and offset 2 give 10, and a new height of 12.5 then gives an offset of 2.5.
        const double ground = floor->getBase() - floor->getOffset();
        const XYZ start = former->getEdge(0, 0);
        // emplace() leaves an existing entry alone, so a later visit still starts from the former
        // edges and not from corners set by an earlier one.
        const Floor& known =
            m_floors
                .emplace(floor->getId(), Floor{start, former->getEdge(1, 0) - start, former->getEdge(0, 1) - start,
                                               getFormerElevation(former->getAssocLevelId()) + former->getOffset(),
                                               floor->getBase(), isSamePlace(*former, *floor)})
                .first->second;
        if (!known.isUntouched)
            return;
        const double under = getHeightOf(VCurveShiftDir::Bottom, *joist),
                     over = getHeightOf(VCurveShiftDir::Top, *joist);
        const auto lay = [&](double across) {
            // 0 and 1 are the sides and 0.5 is the middle. The old and new line have the same plan
            // and differ only in height, so any other shift in the result comes from the carriers.
            const XYZ from = known.start + across * known.across, up(0.0, 0.0, 1.0);
            const auto getLineAt = [&](double height) {
                return GLine(from + height * up, from + known.along + height * up);
            };
            return findPlace(*floor, SupportedLine{getLineAt(known.before), getLineAt(known.now), under, over});
        };
        const XYZ way = known.along.unit();
        XYZ corners[2] = {known.start, known.start + known.along + known.across};
        double height = known.now;
        if (const auto middle = lay(0.5)) {
            height = findHeight(*middle, over);
            // Only the lengthwise part of the shift counts. If the middle line of a system 10 long
            // now ends at 10.5, the second corner moves by 0.5 along it, and the width is left
            // alone.
            for (const int end : {0, 1})
                corners[end] += vecDot(middle->ends[end] - known.start - end * known.along, way) * way;
        }
        for (const int side : {0, 1})
            if (const auto place = lay(side)) {
                // One end is enough, as the side moves as a whole to stay parallel. Height and
                // lengthwise shift are taken off, because the middle line decides both.
                const XYZ shift = place->ends[0] - known.start - side * known.across;
                corners[side] += XYZ(shift.x, shift.y, 0.0) - vecDot(shift, way) * way;
            }
        // Compared with the present state, not the former one: if a later visit gives the same
        // result, nothing is written and no neighbour is queued again.
        const bool isMoved = !vecAlmostEqual(corners[0], floor->getEdge(0, 0), kSame) ||
                             !vecAlmostEqual(corners[1], floor->getEdge(1, 1), kSame);
        const bool isRaised = std::abs(height - floor->getBase()) > kSame;
        if (isMoved)
            floor->setCorners(corners[0], corners[1], true);
        if (isRaised)
            floor->setOffset(height - ground);
        if (isMoved || isRaised)
            noteMovedOwner(*floor);
    }
    // The lower of the two ends, unless a wall would then penetrate the floor.
    static double findHeight(const SupportedLine::Place& place, double over) {
        const double heights[2] = {place.ends[0].z, place.ends[1].z};
        // The flag of the second end serves as the index: true picks heights[1], false heights[0].
        // follow() gives a place only if at least one end is carried.
        if (!place.isCarried[0] || !place.isCarried[1])
            return heights[place.isCarried[1]];
        // Take ends at 10 and 10.3 with `over` at 0. Wall tops at 9.5 and 9.8 are below 10.02, so
        // the floor lies at 10. Tops at 10 and 10.3 are not, so it goes up to 10.3.
        const double lower = std::min(heights[0], heights[1]);
        return std::max(place.tops[0], place.tops[1]) <= lower + over + kTouch ? lower
                                                                               : std::max(heights[0], heights[1]);
    }
    // The offset is compared instead of the elevation, so a system that only rose with its level
    // still counts as untouched.
    static bool isSamePlace(const BeamSystem& a, const BeamSystem& b) {
        return a.getEdge(0, 0) == b.getEdge(0, 0) && a.getEdge(1, 1) == b.getEdge(1, 1) &&
               a.getOffset() == b.getOffset();
    }

    ADocument* m_doc;
    const FormerElements m_former;
    std::vector<double> m_rises;          // by how much levels were raised
    PlanIndex<ElementId> m_formerPlaces;  // of elements that have moved
    // In an entry, `before` and `now` stay as first read; alignMember() changes only `laid` and
    // isCarried.
    kvo::Map<ElementId, Member> m_members;
    kvo::Map<ElementId, Floor> m_floors;
    // Trusses and beam systems moved in this run; getPlaceInOwner() asks only these for the future
    // place of a member.
    kvo::Set<ElementId> m_movedOwners;
    std::deque<ElementId> m_queue;
    kvo::Set<ElementId> m_waiting;  // ids in the queue
    kvo::Map<ElementId, int> m_visits;
};

// Each call starts with empty maps, so positions and visit counts don't pass from one change to
// the next.
void followCarriers(ADocument* doc) { SupportedMembers(doc).follow(); }
const RegisterSettledCheck kFollow(followCarriers, RegisterSettledCheck::Changes::AlsoMembers);

}  // namespace

ElementId findCarrier(const FamilyInstance& member, const kvo::Set<ElementId>& ids) {
    const MemberOwner* owner = MemberOwner::getOwnerOf(&member);
    const GLine* line = asBeam(&member) ? getLine(&member) : nullptr;
    if (!line || member.getAssocSketchPlaneId().isValid())  // in a plane, it rises with that
        return ElementId();
    const FamInstCurveDriver& driver = *member.getFamInstCurveDriver();
    const double under = getHeightOf(VCurveShiftDir::Bottom, member), over = getHeightOf(VCurveShiftDir::Top, member);
    // Old and new line are the same, since nothing is to be moved and only the contact is tested.
    SupportedLine lying{*line, *line, under, over, member.isTrussMember() ? over - under : 0.0};
    for (const int end : {0, 1})
        lying.isHeld[end] = driver.hasCarrier(end) || isOnColumn(member, line->getEnd(end), under, over);
    kvo::Set<ElementId> near;
    DocumentJoinHandler::get(member.getDocument())->findNear(getPlaceAround(line->getEnd(0), line->getEnd(1)), &near);
    for (const ElementId id : near) {
        // Each candidate is tried alone, so a result names the one that carries the member, and
        // something at the member's side can't hide it. If several would do, the first in the
        // order of the set is returned.
        std::vector<Carrier> carriers;
        const Element* element = ids.count(id) ? member.getDocument()->getElement(id) : nullptr;
        if (const auto* wall = asKindOf<const VWall>(element); wall && canCarry(*wall))
            carriers.push_back(makeCarrier(*wall, getTop(*wall)));
        else if (const FamilyInstance* beam = asBeam(element);
                 beam && beam != &member && getLine(beam) && (!owner || MemberOwner::getOwnerOf(beam) != owner))
            carriers.push_back(makeCarrier(*beam));
        if (const auto place = lying.follow(carriers); place && (place->isCarried[0] || place->isCarried[1]))
            return id;
    }
    return ElementId();
}
