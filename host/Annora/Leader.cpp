/*
 * Holds and draws the line from an annotation to its target through a head, an optional elbow and
 * an end. pointTo stores the end relative to the target's transform; regen turns it back into a
 * position once the target has moved, then asks the owner's helper for a matching head. Both
 * public drawing methods only choose where the line starts and leave segments and arrowhead to
 * addLinesFrom.
 */
#include "Annora/Leader.h"

#include "Kernova/Dimensions/LeaderStyle.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Trf.h"
#include "Pictal/GGroup.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/LeaderHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/DBView.h"

#include <cmath>

A_CLASS_DEF(Leader, AObject, A_CREATE)
A_FIELDS(Leader, 1, A_F(m_head), A_F(m_elbow), A_F(m_end), A_F(m_hasElbow), A_F(m_targetId), A_F(m_endOnTarget))

Leader::~Leader() = default;

void Leader::setElbow(const XYZ& elbow) {
    m_elbow = elbow;
    m_hasElbow = true;
}

void Leader::pointTo(const Element* element) {
    Trf trf;
    m_targetId = element ? element->getId() : ElementId();
    if (element)
        element->getInstanceTrf(&trf);
    // With the target's origin at (10, 0, 0), an end at (12, 0, 0) is stored as (2, 0, 0). After
    // the target moves to (15, 0, 0), regen puts the end at (17, 0, 0).
    m_endOnTarget = trf.invert().mapPoint(m_end);
}

void Leader::transform(const Trf& trf, bool) {
    for (XYZ* point : {&m_head, &m_elbow, &m_end})
        *point = trf.mapPoint(*point);
}

void Leader::move(const XYZ& vector) { transform(Trf::translation(vector)); }

Err Leader::movePick(const XYZ& vector, int part) {
    // Indexed by Part, so the order must match the values of the enum.
    XYZ* const points[] = {&m_head, &m_elbow, &m_end};
    if (part < Part::Head || part > Part::End || (part == Part::Elbow && !m_hasElbow))
        return Err_InvalidInput;
    *points[part] = *points[part] + vector;
    if (part == Part::End)
        m_targetId = ElementId();  // an end placed by the user stays in place
    return Err_Success;
}

Err Leader::regen(const DBView* view, const Element* element, const Element* owner) {
    const ADocument* doc = element ? element->getDocument() : nullptr;
    const Element* target = doc ? doc->getElement(m_targetId) : nullptr;
    Trf trf;
    // The end has to be updated first, because without an elbow the head is chosen by where the
    // end lies.
    if (target && target->getInstanceTrf(&trf))
        m_end = trf.mapPoint(m_endOnTarget);
    const LeaderHelper* helper = owner ? owner->getLeaderHelper() : nullptr;
    const XYZ next = m_hasElbow ? m_elbow : m_end;
    XYZ head;
    if (helper && view && helper->getLeaderAttachPoint(&next, &head, view->getId()) == Err_Success)
        m_head = head;
    return Err_Success;
}

bool Leader::adjustLeader(const DBView* view) {
    XYZ up(0, 1, 0);
    if (view)
        view->getViewDirections(nullptr, &up, nullptr);
    const double rise = vecDot(m_head - m_elbow, up);
    if (!m_hasElbow || std::abs(rise) <= kVecTolerance)
        return false;
    // Only the component along `up` changes: with the head at (0, 5, 0), an elbow at (3, 4, 0)
    // goes to (3, 5, 0).
    m_elbow = m_elbow + rise * up;
    return true;
}

void Leader::addToCommonGRep(GGroup* group, const DBView* view, const Element* owner, bool) const {
    addLinesFrom(m_head, view, owner, group);
}

void Leader::addToCommonGRepOutside(GGroup* group, const DBView* view, const Element* owner,
                                    const Outline& annotation) const {
    const XYZ way = (m_hasElbow ? m_elbow : m_end) - m_head, low = annotation.getMin(), high = annotation.getMax();
    XYZ eye(0, 0, 1);
    if (view)
        view->getViewDirections(nullptr, nullptr, &eye);
    double within = 1.0;
    bool isFlat = true;
    for (int axis = 0; axis < 3; ++axis) {
        // An axis without extent can't limit the way and would spoil the check of the head below.
        if (high[axis] - low[axis] <= kVecTolerance) {
            if (std::fabs(eye[axis]) < 0.5 && std::fabs(way[axis]) > kVecTolerance)
                within = 0.0;  // it leaves a single line immediately
            continue;
        }
        if (m_head[axis] < low[axis] || m_head[axis] > high[axis])
            return addLinesFrom(m_head, view, owner, group);
        isFlat = false;
        // Keeps the smallest fraction of the way at which a side is reached. In a box from (0, 0)
        // to (4, 2), with the head at (1, 1) and a way of (6, 1), x gives 0.5 and y gives 1, so
        // the line starts at (4, 1.5). If the next point is inside, the fraction stays 1 and that
        // segment vanishes.
        if (std::fabs(way[axis]) > kVecTolerance)
            within = std::min(within, ((way[axis] > 0.0 ? high : low)[axis] - m_head[axis]) / way[axis]);
    }
    addLinesFrom(isFlat ? m_head : m_head + within * way, view, owner, group);
}

namespace {

const LeaderStyle* findArrowhead(const Element& owner) {
    // A helper decides alone: if its arrowhead isn't a LeaderStyle, the type isn't asked.
    if (const LeaderHelper* helper = owner.getLeaderHelper())
        return asKindOf<LeaderStyle>(helper->getArrowhead());
    const Element* type = owner.getDocument()->getElement(owner.getTypeId());
    const Owner<ParameterValue> value = type ? type->getParameterValue(LEADER_ARROWHEAD) : nullptr;
    return value && value->isElementId() ? owner.getDocument()->getElementAs<LeaderStyle>(value->asElementId())
                                         : nullptr;
}

}  // namespace

void Leader::addLinesFrom(const XYZ& start, const DBView* view, const Element* owner, GGroup* group) const {
    const auto addLine = [&](const XYZ& from, const XYZ& to, int tag) {
        if (vecDist(from, to) <= kVecTolerance)
            return;
        Owner<GNode> line(new GLine(from, to));
        // The tags are the part numbers that movePick accepts.
        line->setTag(tag);
        group->attachSubNode(std::move(line));
    };
    if (m_hasElbow)
        addLine(start, m_elbow, Part::Elbow);
    const XYZ& last = m_hasElbow ? m_elbow : start;
    addLine(last, m_end, Part::End);
    if (const LeaderStyle* arrowhead = view && owner ? findArrowhead(*owner) : nullptr)
        arrowhead->draw(last, m_end, *view, group);
}

XYZ getLeaderAttachPnt(const XYZ& point, const XYZ& first, const XYZ& second) {
    // At equal distance, the first point wins.
    return vecDist(point, second) < vecDist(point, first) ? second : first;
}
