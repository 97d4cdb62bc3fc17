/*
 * Holds a line as a host id, a direction and one distance, and draws it as a straight curve across
 * the host's face. New and changed distances both pass hasRoomAt, which compares them with the
 * face and the parallel lines that the host's CGDriver lists. A drag is reduced to a distance and
 * ends in setDistance, which touches the line's Curve atom. The drawing step names that atom and
 * the host's grid as its parents, and takes the frame and the spans from the driver's current
 * CurtainGrid.
 */
#include "Mullara/CurtainGridLine.h"

#include "Gathra/ElementGroup.h"
#include "Mullara/CGDriver.h"
#include "Mullara/CurtainIds.h"
#include "Mullara/GridMemberPasteHelper.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ElementDrawer.h"
#include "TovelDB/Views/ViewGraphics.h"
#include "Wallix/HostObj.h"

#include <algorithm>

namespace {

// Both limits are inclusive: between neighbours at 2 and 5, distances from 2.01 to 4.99 are
// accepted.
constexpr double kLeastRoom = 0.01;  // between lines, and to the border
// Shared by regen, which registers the curve under it, and getFullGCurveTag, which looks it up. A
// different value in one of them would break the lookup.
constexpr int kLineHistory = 311;    // history of the line's curve

// Draws the line from edge to edge.
class GridLineGStep : public GeomStep {
    A_CLASS(GridLineGStep)
public:
    explicit GridLineGStep(CurtainGridLine* line) : GeomStep(line) {}

    int getGStepType() const override { return GStepType::NonSolid; }
    // The Curve atom covers changes of the line's own distance, the CurtainGrid atom those of the
    // host's frame and spans.
    void getParents(Arr<Atom>* parents) const override {
        parents->push_back(Atom(AtomType::Curve, getElement()->getId()));
        parents->push_back(Atom(AtomType::CurtainGrid, getLine().getHostId(), 0));
    }
    Err regen(Element* element) override {
        const CGDriver* driver = CGDriver::find(element->getDocument(), getLine().getHostId());
        if (!driver)
            return Err_Success;
        const CurtainGrid& grid = driver->getCurtainGrid();
        const auto [low, high] = grid.getAxis(0).getSpan();
        const auto [bottom, top] = grid.getAxis(1).getSpan();
        const double at = getLine().getDistance();
        const bool isUpright = getLine().getDirection() == GridDirection::Upright;
        // A line on or beyond the border gets no curve, but the element remains. With a face from
        // 0 to 5, a line at 5 isn't drawn, and one at 4.9 is.
        if (isUpright ? at <= low || at >= high : at <= bottom || at >= top)
            return Err_Success;
        const XYZ start = isUpright ? XYZ(at, 0, bottom) : XYZ(low, 0, at);
        const XYZ end = isUpright ? XYZ(at, 0, top) : XYZ(high, 0, at);
        Owner<GCurve> curve(new GLine(grid.getFrame().mapPoint(start), grid.getFrame().mapPoint(end)));
        // The curve must be registered before release() hands it to the node, as the owner is
        // empty afterwards.
        updateForCurve(curve.get(), CurveHist(kLineHistory, 0));
        element->getOrCreateAndAddBaseGRep()->attachSubNode(Owner<GNode>(curve.release()));
        return Err_Success;
    }

private:
    GridLineGStep() = default;
    const CurtainGridLine& getLine() const { return *static_cast<const CurtainGridLine*>(getElement()); }
};

class GridLineMoveHelper : public MoveHelper {
public:
    using MoveHelper::MoveHelper;

protected:
    // The distance is relative to the host's frame, so a moved host already carries the line
    // along. Applying the transform to the line too would shift it twice.
    bool shouldSuppressGenTrfImpl(const Pick*, const MovePickPredicate& moved, SuppressGenTrfArgs*) const override {
        return moved.isMoved(static_cast<const CurtainGridLine*>(getElement())->getHostId());
    }
};

}  // namespace

A_CLASS_DEF(CurtainGridLine, Element, A_CREATE)
A_FIELDS(CurtainGridLine, 1, A_F(m_hostId), A_F(m_direction), A_F(m_distance))
A_CLASS_DEF(GridLineGStep, GeomStep, A_CREATE)
A_FIELDS(GridLineGStep, 1)

static const ElementDrawer kLines(CurtainGridLine::s_GetARunTimeClass(), drawLinesInReach);

CurtainGridLine::CurtainGridLine(const HostObj* host, GridDirection::Enum direction, double distance)
    : Element(host->getDocument()), m_hostId(host->getId()), m_direction(direction), m_distance(distance) {
    setCategoryId(OST_CurtainGridLines);
    getGeomStepsForWrite().addGStep(new GridLineGStep(this));
}

// The line is built first because hasRoomAt is its member, and it enters the document after all
// checks have passed. On refusal, the owner deletes it and neither the document nor the driver has
// changed.
CurtainGridLine* CurtainGridLine::create(HostObj* host, GridDirection::Enum direction, double distance) {
    CGDriver* driver = CGDriver::find(host->getDocument(), host->getId());
    Owner<CurtainGridLine> line(new CurtainGridLine(host, direction, distance));
    if (!driver || !line->hasRoomAt(distance) || refuseOwnOutline(*host))
        return nullptr;
    host->getDocument()->addElement(line.get());
    driver->addGridLine(line->getId());
    return line.release();
}

// Must be within the face, and not too close to another line. A new line can be placed between any others.
bool CurtainGridLine::hasRoomAt(double distance) const {
    Trf frame;
    double spans[2][2] = {};
    const CGDriver* driver = CGDriver::find(getDocument(), m_hostId);
    if (!driver || !driver->getFace(&frame, spans))
        return false;
    // The direction doubles as the index of the span: X for upright lines, Z for level ones.
    double low = spans[m_direction][0], high = spans[m_direction][1];
    for (const ElementId id : driver->getGridLineIds()) {
        const auto* other = id == getId() ? nullptr : getDocument()->getElementAs<CurtainGridLine>(id);
        if (!other || other->m_direction != m_direction)
            continue;
        // An existing line looks for neighbours around its current position, so it can't jump over
        // one: with lines at 2, 5 and 8, moving 5 to 9 fails at the limit 7.99. A new line has no
        // id yet and looks around the requested distance, so 9 is accepted if the face ends at 10.
        const double reference = getId().isValid() ? m_distance : distance;
        // Equality counts on both sides, so a new line exactly on another gets low == high and is
        // refused.
        if (other->m_distance <= reference)
            low = std::max(low, other->m_distance);
        if (other->m_distance >= reference)
            high = std::min(high, other->m_distance);
    }
    return distance >= low + kLeastRoom && distance <= high - kLeastRoom;  // also false for NaN
}

// Room is checked even for an unchanged distance, so a line that is now outside the face returns
// Err_InvalidInput. The outline is checked last, so that setting the same value isn't forbidden.
Err CurtainGridLine::setDistance(double distance) {
    if (!hasRoomAt(distance))
        return Err_InvalidInput;
    if (distance == m_distance)
        return Err_Success;
    if (refuseOwnOutline(*getDocument()->getElement(m_hostId)))
        return Err_Forbidden;
    preTouch();
    m_distance = distance;
    markAtomTouched(AtomType::Curve);
    return Err_Success;
}

int CurtainGridLine::getFullGCurveTag() const {
    const auto& steps = getGeomSteps().getGList(GStepType::NonSolid);
    return steps.empty() ? -1 : steps[0]->getCurveId(CurveHist(kLineHistory, 0));
}

// ---- Element ------------------------------------------------------------------------------------------------------

Err CurtainGridLine::movePick(const double* vector, const Pick&, Arr<Atom>* atoms) {
    // With atoms given, this reports what a move would change and moves nothing.
    if (atoms) {
        atoms->push_back(Atom(AtomType::Curve, getId()));
        return Err_Success;
    }
    Trf frame;
    double spans[2][2];
    const CGDriver* driver = CGDriver::find(getDocument(), m_hostId);
    if (!driver || !driver->getFace(&frame, spans))
        return Err_NotApplicable;
    // The part of the vector along the line or out of the face is dropped. In an unrotated frame,
    // (0.5, 0, 2) takes an upright line from 3 to 3.5.
    const XYZ across = m_direction == GridDirection::Upright ? frame.getX() : frame.getZ();
    return setDistance(m_distance + vecDot(XYZ(vector), across));
}

bool CurtainGridLine::isVisible(const DBView* view) const {
    return !view || !getDocument() || view->isElementVisible(getDocument()->getElement(m_hostId));
}

// A damaged file may contain an invalid direction.
void CurtainGridLine::fieldsReplaced_() {
    // The direction is used as an index into arrays of two, so it must be valid before other code
    // reads it.
    if (m_direction != GridDirection::Upright)
        m_direction = GridDirection::Level;
    Element::fieldsReplaced_();
}

MoveHelper* CurtainGridLine::getMoveHelper() { return makeOnce<GridLineMoveHelper>(m_oMoveHelper, this); }
const MoveHelper* CurtainGridLine::getMoveHelper() const { return const_cast<CurtainGridLine*>(this)->getMoveHelper(); }

PasteHelper* CurtainGridLine::getPasteHelper() { return makeOnce<GridMemberPasteHelper>(m_oPasteHelper, this); }
const PasteHelper* CurtainGridLine::getPasteHelper() const {
    return const_cast<CurtainGridLine*>(this)->getPasteHelper();
}

void CurtainGridLine::getAllAtoms(Arr<Atom>* atoms) const {
    atoms->push_back(Atom(AtomType::Curve, getId()));
    Element::getAllAtoms(atoms);
}

void CurtainGridLine::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                         DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    // The line has no meaning without its host, so it depends on the host for deletion.
    parents->insert(m_hostId);
    Element::addDeletionParents(args, parents, dependencies, referenced);
}
