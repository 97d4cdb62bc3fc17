/*
 * Relates inserts to walls by mapping their boxes into a frame that follows the wall's curve,
 * where overlapping, fitting and jutting out become comparisons of plain boxes. The class for an
 * opening and its graphics feeds those comparisons, which need a wall with a curve. Infills are
 * examined with solids instead: the volumes of an insert's cut are tested against or subtracted
 * from the uncut infill. The rest posts warnings for inserts that cut nothing, collects references
 * to grids and walls, and extends lists of elements by the inserts that belong to them.
 */
#include "Wallix/InsertHosts.h"

#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Formex/Solids.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/Grid.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/Outline.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Pictal/GRep.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/ComponentParts.h"
#include "TovelDB/Helpers/MovedTogether.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/PostedWarning.h"
#include "TovelDB/Views/Presence.h"
#include "Wallix/HostInfill.h"
#include "Wallix/InsertCutters.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"
#include "Wallix/WallCutoutGStep.h"
#include "Wallix/WallNeighbors.h"

#include <algorithm>
#include <cmath>

// ---- Inserts and single walls -------------------------------------------------------------------------------------

namespace {

// Used in both directions: overlapsWall shrinks the wall by it so that contact doesn't count,
// while instanceWithinWall enlarges the limits by it so that a flush insert still fits.
constexpr double Tolerance = 1e-6;

// A box in wall coordinates: along the driving curve from its start, to the left of it, and height.
Outline getBoxInWallFrame(const VWall& wall, const Outline& box, const Trf& trf) {
    // The wall must have a curve; the callers check that first.
    const GCurve& curve = *wall.getCurve();
    const auto* line = asKindOf<GLine>(&curve);
    const auto* arc = asKindOf<GArc>(&curve);
    const XYZ up(0.0, 0.0, 1.0), start = curve.getEnd(0);
    Outline seen;
    // All eight corners are mapped because the box may be rotated relative to the wall. The result
    // encloses them and can therefore be larger than the insert itself. An empty box stays empty.
    for (int i = 0; i < (box.isEmpty() ? 0 : 8); ++i) {
        const XYZ corner = trf.mapPoint(box.getCorner(i));
        if (line) {
            // Distances aren't limited to the wall, so a corner before its start gets a negative
            // length. For a wall that starts at (2, 3) and runs along x, the corner (5, 4, 1)
            // becomes (3, 1, 1): up x along is (0, 1, 0), which points to the left.
            const XYZ along = line->getDirection();
            seen.addPoint({vecDot(corner - start, along), vecDot(corner - start, vecCross(up, along)), corner.z});
            continue;
        }
        XYZ foot;
        double param = 0.0;
        // The corner is projected at the height of the curve, so that its own height doesn't
        // influence the foot. On an arc the parameter is an angle, and only the radius makes it a
        // length comparable to getOwnPlace: 0.5 at radius 10 is 5.
        curve.projectPoint({corner.x, corner.y, start.z}, &foot, &param);
        const double length = (param - curve.getEndParam(0)) * (arc ? arc->getRadius() : 1.0);
        seen.addPoint({length, vecDot(corner - foot, vecCross(up, curve.getTangent(param, false))), corner.z});
    }
    return seen;
}

// The opening and the graphics of an insert, in wall coordinates.
struct InsertInWall {
    Outline opening, graphics;

    InsertInWall(const Instance& insert, const VWall& wall) {
        // Both boxes are collected in the coordinates of the symbol and mapped only once they are
        // complete. Several loops and voids share one box, so the space between them counts as
        // opening, too.
        Outline cut, shown;
        for (int i = 0; i < insert.getNumCutsFromSymbol(); ++i) {
            const CurveLoop* loop = nullptr;
            if (insert.getCutFromSymbol(i, &loop, nullptr, nullptr) && loop)
                loop->getBBox(&cut);
        }
        for (int i = 0; i < insert.getNumComplexCutsFromSymbol(); ++i) {
            const Geometry* solid = nullptr;
            insert.getComplexCutInfoFromSymbol(i, nullptr, &solid);
            if (solid)
                solid->addToBBox(&cut);
        }
        if (const GRep* type = insert.getGRepFromSymbol())
            type->getBBox(&shown);
        const Trf trf = insert.getTotalTrf();
        opening = getBoxInWallFrame(wall, cut, trf);
        graphics = getBoxInWallFrame(wall, shown, trf);
    }

    // Frames and sills extend beyond the opening, so graphics only determine the depth of the insert.
    Outline getPlace() const {
        if (opening.isEmpty())
            return graphics;
        // Length and height come from the opening, depth from both boxes, since a loop in the
        // plane of the wall has no depth of its own. An opening from 1 to 2 with graphics from 0.9
        // to 2.1 along the wall and from -0.3 to 0.1 across it gives 1 to 2 and at least -0.3 to
        // 0.1.
        Outline both = opening;
        both.addOutline(graphics);
        const XYZ min = opening.getMin(), max = opening.getMax();
        return Outline({min.x, both.getMin().y, min.z}, {max.x, both.getMax().y, max.z});
    }
    // A void may be larger than the visible component, for safety.
    Outline getVisibleOutline() const {
        const Outline place = getPlace();
        if (graphics.isEmpty())
            return place;
        // Takes what opening and graphics have in common along the wall and in height, but leaves
        // the depth alone. A void from 0 to 3 around graphics from 0.5 to 2.5 is reduced to 0.5 to
        // 2.5.
        const XYZ min = place.getMin(), max = place.getMax();
        return Outline({std::max(min.x, graphics.getMin().x), min.y, std::max(min.z, graphics.getMin().z)},
                       {std::min(max.x, graphics.getMax().x), max.y, std::min(max.z, graphics.getMax().z)});
    }
};

// The wall in its own frame, with the curve in the middle of its thickness: a width of 0.3 gives
// -0.15 to 0.15. Heights are absolute elevations, as in getBoxInWallFrame, and aren't measured
// from the base.
Outline getOwnPlace(const VWall& wall) {
    const double side = 0.5 * wall.getWidth(), bottom = wall.getBaseElevation_();
    return Outline({0.0, -side, bottom}, {wall.getCurve()->approxLength(), side, bottom + wall.getHeight()});
}

}  // namespace

static bool overlapsWall(const Outline& place, const VWall& wall) {
    Outline own = getOwnPlace(wall);
    own.addMargin_(-Tolerance);  // touching isn't enough
    return own.intersects(place);
}

bool instanceOverlapsWall(const Instance* insert, const VWall* wall) {
    return insert && wall && wall->getCurve() && overlapsWall(InsertInWall(*insert, *wall).getPlace(), *wall);
}

bool instanceWithinWall(const Instance* insert, const VWall* wall) {
    if (!insert || !wall || !wall->getCurve())
        return false;
    // The overlap must be tested as well, because the comparison below ignores depth. Otherwise an
    // insert beside the wall, but between its ends and at its height, would pass.
    const Outline own = getOwnPlace(*wall), place = InsertInWall(*insert, *wall).getPlace();
    if (!overlapsWall(place, *wall))
        return false;
    return place.getMin().x >= own.getMin().x - Tolerance && place.getMax().x <= own.getMax().x + Tolerance &&
           place.getMin().z >= own.getMin().z - Tolerance && place.getMax().z <= own.getMax().z + Tolerance;
}

// The position of another wall, in coordinates of the first one.
static Outline getOtherWallInFrame(const VWall& wall, const VWall& other) {
    const GCurve& curve = *other.getCurve();
    Outline own = getOwnPlace(other);
    // A curved wall has no single transform from its frame to the model. The box of its curve,
    // widened by half the thickness, replaces it and is already in model coordinates, hence the
    // identity transform. Only the heights come from getOwnPlace. This box also covers the area
    // inside the bend.
    if (asKindOf<GArc>(&curve)) {
        Outline box;
        curve.addToBBox(&box);
        box.addMargin_(0.5 * other.getWidth());
        return getBoxInWallFrame(
            wall,
            Outline({box.getMin().x, box.getMin().y, own.getMin().z}, {box.getMax().x, box.getMax().y, own.getMax().z}),
            Trf());
    }
    // The origin has height 0 because the box already contains absolute elevations. With the
    // height of the curve's start, a base at 3 could end up at 6.
    const XYZ up(0.0, 0.0, 1.0), along = curve.getTangent(0), start = curve.getEnd(0);
    return getBoxInWallFrame(wall, own, Trf(along, vecCross(up, along), up, {start.x, start.y, 0.0}));
}

bool insertJutsOut(const InsertableInst& insert, const VWall& wall) {
    if (insert.getNumCutsFromSymbol() + insert.getNumComplexCutsFromSymbol() == 0 || wall.hasCurtainWallType_() ||
        !wall.getCurve())
        return false;
    // The overlap is tested with the whole opening, but the excess below with the visible outline,
    // so that a void that reaches past its component doesn't count as jutting out.
    const InsertInWall seen(insert, wall);
    if (!overlapsWall(seen.getPlace(), wall))
        return false;
    // The room grows to one box around this wall and the others that the insert cuts. If this wall
    // covers 0 to 5 and another continues it to 8, a window from 4 to 6 fits. Gaps between the
    // walls count as covered.
    Outline room = getOwnPlace(wall);
    for (const ElementId id : insert.getCutElements(-1))
        if (const auto* other = wall.getDocument()->getElementAs<VWall>(id);
            other && other != &wall && other->getCurve())
            room.addOutline(getOtherWallInFrame(wall, *other));
    // Much coarser than Tolerance, so that a tiny excess isn't reported. Depth isn't compared at
    // all.
    constexpr double kNear = 0.01;
    room.addMargin_(kNear);
    const Outline place = seen.getVisibleOutline();
    return place.getMin().x < room.getMin().x || place.getMax().x > room.getMax().x ||
           place.getMin().z < room.getMin().z || place.getMax().z > room.getMax().z;
}

bool endsInOpening(const VWall& other, int end, const InsertableInst& insert, const VWall& wall) {
    double heights[2];
    if (insert.getNumCutsFromSymbol() + insert.getNumComplexCutsFromSymbol() == 0 || !wall.getCurve() ||
        other.getZSpan(heights))
        return false;
    const Outline opening = InsertInWall(insert, wall).getPlace();
    if (!overlapsWall(opening, wall))
        return false;
    // The end of the other wall is first reduced to a vertical line from its bottom to its top,
    // which becomes a box without width in this wall's frame.
    const XYZ point = other.getCurve()->getEnd(end), half(0.0, 0.0, 0.5 * (heights[1] - heights[0]));
    const XYZ middle(point.x, point.y, 0.5 * (heights[0] + heights[1]));
    Outline place = getBoxInWallFrame(wall, Outline(middle - half, middle + half), Trf());
    constexpr double kNear = 0.01;
    // Widens the line to the other wall's thickness, slightly reduced so that a wall that just
    // touches the edge of the opening doesn't count: a width of 0.2 reaches 0.09 to each side. The
    // full width of this wall is used across it, so the end may be at its face or at its curve.
    // The negative height shortens the box at the bottom and top.
    const XYZ reach(0.5 * other.getWidth() - kNear, wall.getWidth(), -kNear);
    place = Outline(place.getMin() - reach, place.getMax() + reach);
    return place.intersects(opening);
}

bool hostsAreSimilar(const HostObj* first, const HostObj* second, bool) {
    if (!first || !second || first->getTypeId() != second->getTypeId())
        return false;
    const auto *wall = asKindOf<VWall>(first), *other = asKindOf<VWall>(second);
    if (wall && other)
        return wall->getCurve() && other->getCurve() && areParallel(*wall->getCurve(), *other->getCurve()) &&
               std::fabs(wall->getBaseElevation_() - other->getBaseElevation_()) <= Tolerance &&
               std::fabs(wall->getHeight() - other->getHeight()) <= Tolerance;
    // Hosts other than walls have no curve to compare, so the same level and the same height above
    // it decide.
    double height = 0.0, otherHeight = 0.0;
    first->getHeightAboveLevel(&height);
    second->getHeightAboveLevel(&otherHeight);
    return !wall && !other && first->getAssocLevelId() == second->getAssocLevelId() &&
           std::fabs(height - otherHeight) <= Tolerance;
}

// Takes the point at the old parameter, moves it to the height of the new curve and projects it
// there. If parameters measure length and the walls run from 0 to 10 and from 10 to 0, then 3
// becomes 7 and `reversed` is true. Without two curves the parameter is returned unchanged and
// `reversed` is false.
double findEquivInsertParam(const VWall* oldHost, double param, const VWall* newHost, bool* reversed) {
    const GCurve *from = oldHost ? oldHost->getCurve() : nullptr, *to = newHost ? newHost->getCurve() : nullptr;
    double onNew = param;
    if (from && to) {
        XYZ place = from->getPoint(param, false);
        place.z = to->getEnd(0).z;
        to->projectPoint(place, nullptr, &onNew);
    }
    if (reversed)
        *reversed = from && to && vecDot(from->getTangent(param, false), to->getTangent(onNew, false)) < 0.0;
    return onNew;
}

bool isThinCeiling(const HostObj* host) { return asKindOf<Ceiling>(host) && host->getThickness() <= Tolerance; }

// Appends to the list without clearing it, and adds nothing if the end is free or has no face.
void VWall::getJoinedEndFaces_(int end, Arr<const Face*>* faces) const {
    const Face* face = getCurveDriver()->isJoinedAtEnd(end) ? getEndFace_(end) : nullptr;
    if (face)
        faces->push_back(face);
}

// Openings can be larger than the graphics, but not by that much.
bool areFarApart(const Element* a, const Element* b) {
    // The boxes must be further apart than the sum of their diagonals: with 2 and 3, a gap of 5.
    // If a box is unavailable the answer is false, so that the caller still examines the pair.
    Outline boxes[2];
    if (!a || !b || !a->getBBox(&boxes[0]) || !b->getBBox(&boxes[1]))
        return false;
    const double reach = vecLength(boxes[0].getSize()) + vecLength(boxes[1].getSize());
    return !boxes[0].intersects(boxes[1], reach);
}

// ---- Infills ------------------------------------------------------------------------------------------------------

void addInfillToInsertHostsIfNeeded(const HostObj* host, const Instance* insert, kvo::Set<ElementId>* hosts) {
    const WallCutoutGStepBase* cut = host && insert ? WallCutoutGStepBase::find(host, insert->getId()) : nullptr;
    if (!cut)
        return;
    const ADocument& doc = *host->getDocument();
    OwnerArr<Geometry> cutters;
    // Searches all infills of the document, and skips those of other hosts, the one that belongs
    // to this insert, and those created in a phase in which the insert is already demolished.
    for (ElemIter it(doc, HostInfill::s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        const auto* infill = static_cast<const HostInfill*>(it.getElement());
        if (infill->getHostId() != host->getId() || infill->getInsertId() == insert->getId() ||
            getPresence(*insert, infill->getCreatedPhaseId()) == Presence::Demolished)
            continue;
        // The cutters are only built once an infill passes the conditions above, and are then
        // reused for the following ones.
        if (cutters.empty())
            cut->makeCutters(&cutters);
        // Compares with the solids before cuts. In its final state, an infill that this insert has
        // already cut wouldn't intersect the cutter any more and would be lost as a host.
        for (const Geometry* cutter : cutters)
            if (cutsAnyOf(*cutter, findUncutSolids(*infill)))
                hosts->insert(infill->getId());
    }
}

bool cutoutEliminatesInfill(const HostObj* infill, ElementId insertId) {
    const WallCutoutGStepBase* cut =
        asKindOf<HostInfill>(infill) ? WallCutoutGStepBase::find(infill, insertId) : nullptr;
    if (!cut)
        return false;
    OwnerArr<Geometry> cutters;
    cut->makeCutters(&cutters);
    const Arr<const Geometry*> uncut = findUncutSolids(*infill);
    // Each solid must vanish completely. An infill without solids isn't considered eliminated,
    // although all_of would be true for an empty list.
    return !uncut.empty() && std::all_of(uncut.begin(), uncut.end(), [&](const Geometry* solid) {
        // Works on a copy, because the subtraction changes its first operand. The cutters stay
        // intact and serve for the next solid, and the remaining ones are skipped as soon as
        // nothing is left.
        Geometry left(*solid);
        left.setGenerator(nullptr);
        for (const Geometry* cutter : cutters)
            if (left.hasFaces())
                booleanSolidsCopySecondOperand(&left, *cutter, BooleanOperation::Difference);
        return !left.hasFaces();
    });
}

// ---- Warnings -----------------------------------------------------------------------------------------------------

namespace {

// An insert that is placed in a host but doesn't cut it.
class InsertHostWarning : public PostedWarning {
    A_CLASS(InsertHostWarning)
public:
    InsertHostWarning() = default;
    InsertHostWarning(ElementId hostId, ElementId insertId) : m_hostId(hostId), m_insertId(insertId) {}

    int getWarningType() const override { return PostedWarningType::InsertCutsNothing; }
    void addDeletionParents(DeletionParentsArgs*, kvo::Set<ElementId>* parents) const override {
        parents->insert(m_hostId);
        parents->insert(m_insertId);
    }
    // Orders by host, then by insert, and is 0 only if both agree. Host 5 with insert 9 comes
    // after host 5 with insert 7, but host 4 precedes both. The other warning must be of this
    // class.
    int internalCompare(const PostedWarning* other) const override {
        const auto* warning = static_cast<const InsertHostWarning*>(other);
        const ElementId own = m_hostId == warning->m_hostId ? m_insertId : m_hostId;
        const ElementId others = m_hostId == warning->m_hostId ? warning->m_insertId : warning->m_hostId;
        return own == others ? 0 : own < others ? -1 : 1;
    }
    FailureMessage* createBasicFailureMessage(const ControlledConstDocAccess&, bool) const override {
        Owner<FailureMessage> message(new FailureMessage(CutFailures::InstanceNotCuttingAnything));
        message->setFailingElement(m_insertId);
        message->setAdditionalElements({m_hostId});
        return message.release();
    }
    PostedWarning* internalCopy() const override { return new InsertHostWarning(m_hostId, m_insertId); }
    // Only checks that the insert exists and still lists the host among its cut elements. Whether
    // it really cuts nothing is decided by the caller of updateInsertHostWarning.
    bool isWarningStillValid(const ADocument* doc) const override {
        const auto* insert = doc->getElementAs<InsertableInst>(m_insertId);
        return insert && insert->getCutElements(-1).contains(m_hostId);  // it may have moved to another host
    }

private:
    ElementId m_hostId;
    ElementId m_insertId;
};
A_CLASS_DEF(InsertHostWarning, PostedWarning, A_CREATE)
A_FIELDS(InsertHostWarning, 1, A_F(m_hostId), A_F(m_insertId))

}  // namespace

void updateInsertHostWarning(ADocument* doc, ElementId hostId, ElementId insertId, bool cutsNothing) {
    InsertHostWarning(hostId, insertId).updateWarning(doc, cutsNothing);
}

// ---- References ---------------------------------------------------------------------------------------------------

void getAllGrids(const ADocument* doc, int options, Arr<const Grid*>* grids) {
    for (ElemIter it(*doc, Grid::s_GetARunTimeClass(), options); !it.isDone(); it.increment())
        grids->push_back(static_cast<const Grid*>(it.getElement()));
}

// A valid wall id takes precedence, and the level is then ignored. Otherwise the base level
// decides, so a wall that merely passes through the level isn't included.
void getRefsToWalls(const ADocument* doc, ElementId wallId, ElementId levelId, Arr<GeomRef>* refs) {
    for (ElemIter it(*doc, VWall::s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        const auto* wall = static_cast<const VWall*>(it.getElement());
        if (wallId.isValid() ? wall->getId() != wallId : wall->getBaseLevelId() != levelId)
            continue;
        refs->push_back(wall->getWholeElementGeomRef());
    }
}

// Cut instances have their own solids, but references use those of the type, which don't change.
GeomRef getGeomRefForGeomTagMaybeShared(const Element* element, int tag) {
    return GeomRef(element->getId(), tag, asKindOf<Instance>(element) != nullptr);
}

// Others move with their own group.
static bool isAlone(const Element& insert, const Element& host) {
    // True for an insert without a group, even if its host is in one, and for both in the same
    // group. An insert in a group whose host is in none is left out.
    return !insert.getGroupId().isValid() || insert.getGroupId() == host.getGroupId();
}

// Keeps the given ids in front and in their order, and appends each opening once. The loop runs
// over `ids`, since `all` grows meanwhile.
Arr<ElementId> withOpenings(const ADocument& doc, const Arr<ElementId>& ids) {
    Arr<ElementId> all = ids;
    for (const ElementId id : ids)
        if (const auto* host = doc.getElementAs<HostObj>(id))
            for (const ElementId insert : host->findInserts())
                if (const auto* opening = doc.getElementAs<Opening>(insert);
                    opening && isAlone(*opening, *host) && !all.contains(insert))
                    all.push_back(insert);
    return all;
}

// In-place walls can hold inserts, too.
static bool holdsInserts(const ADocument& doc, ElementId id) {
    // An id without an element yields false, so withInserts looks for no children there.
    const Element* element = doc.getElement(id);
    return asKindOf<HostObj>(element) || (element && getInPlaceFamilyId(*element).isValid());
}

Arr<ElementId> withInserts(const ADocument& doc, const Arr<ElementId>& ids) {
    Arr<ElementId> all = withOpenings(doc, ids);
    // What is already copied along with these elements isn't added separately.
    const kvo::Set<ElementId> belongings = withCopyChildren(doc, all);
    kvo::Set<ElementId> found;
    for (const ElementId id : ids)
        for (const ElementId child : holdsInserts(doc, id) ? ElemDepFunctions::getChildren(&doc, id) : Arr<ElementId>())
            if (const auto* insert = doc.getElementAs<InsertableInst>(child);
                insert && !belongings.count(child) && !isPart(*insert) && isAlone(*insert, *doc.getElement(id)))
                found.insert(child);
    // The set must be complete, including the given ids, before arrays are looked up, because an
    // array is added depending on which members are present. Afterwards only new ids are appended,
    // so the original order is preserved.
    found.insert(all.begin(), all.end());
    DLLAccess_Replico::getInstance().addArraysOf(&doc, &found);
    for (const ElementId id : found)
        if (!all.contains(id))
            all.push_back(id);
    return all;
}
