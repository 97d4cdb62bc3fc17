// Chooses the host for elements that are placed or pasted at a point.
#define A_SOURCE "Elem\\FamInstUtil"
#include "Hosting/FamInstUtil.h"
#include "Hosting/HostRay.h"
#include "Hosting/InplaceHosting.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Outline.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Pasting/ElementCutting.h"
#include "TovelDB/Search/FilteredElementCollector.h"
#include "TovelDB/Views/DBView.h"
#include "Wallix/FaceWall.h"
#include "Wallix/HostInfill.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/StackedWallType.h"
#include "Wallix/VWall.h"

// Curtain walls are refused in every case, curved walls only if the caller doesn't allow them.
bool CanHostAcceptInserts::operator()(const VWall& wall) const {
    return !wall.hasCurtainWallType_() && (m_allowCurvedWalls || !asKindOf<ArcWall>(&wall));
}

// ---- A single element --------------------------------------------------------------------------------------------

namespace {

FamHost::FamilyHosts getFamilyHostsOfElement(const Element* element) {
    if (asKindOf<FaceWall>(element))
        return FamHost::Wall;
    // An infill counts as whatever its outermost host is, so an infill in a wall is treated as a
    // wall. Without such a host the infill itself is tested below, by its own class.
    if (const auto* infill = asKindOf<HostInfill>(element))
        if (const HostObj* outermost = infill->getUltimostHost())
            element = outermost;
    return asKindOf<VWall>(element)         ? FamHost::Wall  // includes curved walls
           : asKindOf<RoofBase>(element)    ? FamHost::Roof
           : asKindOf<Level>(element)       ? FamHost::Level
           : asKindOf<Floor>(element)       ? FamHost::Floor
           : asKindOf<Ceiling>(element)     ? FamHost::Ceiling
           : asKindOf<SketchPlane>(element) ? FamHost::WorkPlane
                                            : FamHost::None;
}

bool getGraphicsBox(const Element& element, Outline* box) {
    const GRep* graphics = element.getGRep();
    return graphics && graphics->getBBox(box);
}

double getWallBottomElevation(const VWall& wall) {
    Outline box;
    // The box of the graphics gives the real lower edge of the wall. The base elevation is only a
    // fallback for walls that have no graphics or no box.
    if (getGraphicsBox(wall, &box))
        return box.getMin().z;
    A_WARN("Wall has no GRep or BBox");
    return wall.getBaseElevation_();
}

// The topmost visible part of a stacked wall; null if that isn't a wall. Other walls are returned as they are.
const VWall* getWallInView(const ADocument& doc, const DBView* view, const VWall* wall) {
    Arr<SubWallPiece> pieces;
    // Without a view visibility can't be judged, so the wall is returned whole even if it is
    // stacked.
    if (!view || !StackedWallType::hasSubWalls(wall, &pieces))
        return wall;
    // The pieces are searched from the last to the first, and the first visible one decides. If no
    // piece is visible the result is null, and the caller then refuses the wall.
    for (int i = pieces.size() - 1; i >= 0; --i)
        if (const Element* part = doc.getElement(pieces[i].subWallId()); part && view->isElementVisible(part))
            return asKindOf<VWall>(part);
    return nullptr;
}

// The results that are known for a host; all others are left unchanged.
struct HostPlace {
    // Each pointer may be null if the caller doesn't need that result; the setters test this, so
    // the code that finds a host needn't.
    Element** host;
    double* elevation;
    InsertHeightCondition::Enum* condition;
    int* surface;

    void setHost(const Element* element) const {
        if (host)
            *host = const_cast<Element*>(element);
    }
    void setElevation(double value) const {
        if (elevation)
            *elevation = value;
    }
    void setKind(InsertHeightCondition::Enum heightCondition, int surfaceCode) const {
        if (condition)
            *condition = heightCondition;
        if (surface)
            *surface = surfaceCode;
    }
};

void describeInplaceHost(const Element& host, FamHost::FamilyHosts kind, const HostPlace& place) {
    // Other kinds leave condition and surface as the caller set them.
    if (kind == FamHost::Wall)
        place.setKind(InsertHeightCondition::Kind0, 1);
    else if (kind == FamHost::Roof || kind == FamHost::Floor || kind == FamHost::Ceiling)
        place.setKind(InsertHeightCondition::Kind1, 1);
    if (Outline box; getGraphicsBox(host, &box))
        place.setElevation(box.getMin().z);
}

}  // namespace

// Tests whether the element can serve as a host of the wanted kind and, if so, reports where the
// insert would sit. The refusals come before the first write, so the outputs are unchanged when it
// returns false.
bool FamInstUtil::canPlaceInHostElem(const ADocument* doc, const DBView* view, FamHost::FamilyHosts kind,
                                     bool allowCurvedWalls, bool unused, ElementId hostId, Element** host,
                                     double* elevation, InsertHeightCondition::Enum* condition, int* surface) {
    const Element* element = doc->getElement(hostId);
    if (!element)
        return false;
    const FamHost::FamilyHosts familyKind = getHostTypeForFamilyInstance(element);
    const bool isFaceWall = asKindOf<FaceWall>(element);
    // Three ways to match: by the class of the element, by the kind of an in-place family, or as a
    // face wall, which is accepted for roofs as well as for walls.
    if (getFamilyHostsOfElement(element) != kind && familyKind != kind && !(isFaceWall && kind == FamHost::Roof))
        return false;
    // From here on the element may be a different one from the one asked about, so the host that
    // is returned needn't have the id passed in.
    element = getWallAround(element);
    const HostPlace place{host, elevation, condition, surface};
    if (const auto* wall = asKindOf<VWall>(element)) {
        // In a view, a stacked wall is replaced by its visible part. That part is then checked,
        // measured and returned as the host.
        wall = getWallInView(*doc, view, wall);
        if (!wall || !CanHostAcceptInserts(allowCurvedWalls, unused)(*wall))
            return false;
        // Walls report their lower edge, whereas the hosts further down that aren't in-place
        // families report the elevation of their level.
        place.setElevation(getWallBottomElevation(*wall));
        place.setKind(InsertHeightCondition::Kind0, asKindOf<ArcWall>(wall) ? 2 : 0);
        place.setHost(wall);
        return true;
    }
    if (familyKind == kind) {
        describeInplaceHost(*element, kind, place);
    } else {
        const auto* level = doc->getElementAs<Level>(element->getAssocLevelId());
        // A host without a level is taken to be at elevation 0.
        place.setElevation(level ? level->getElevation() : 0.0);
        place.setKind(InsertHeightCondition::Kind1, isFaceWall ? 2 : 1);
    }
    place.setHost(element);
    return true;
}

// ---- The best of all candidates ----------------------------------------------------------------------------------

namespace {

// The large defaults mean "not measured": the first wall with a real distance beats the initial
// 1e30.
struct Candidate {
    ElementId id;
    double elevation = 1e30;
    bool isWall = false;  // measured from the line of the wall
    double distance = 1e30, width = 0.0;
};

class PasteHostSearch {
public:
    PasteHostSearch(const ADocument& doc, const DBView* view, bool allowCurvedWalls, const XYZ& point,
                    FamHost::FamilyHosts kind, const Outline* pastedBox)
        : m_doc(doc),
          m_view(view),
          m_allowCurvedWalls(allowCurvedWalls),
          m_point(point),
          m_kind(kind),
          m_pastedBox(pastedBox) {}

    // Fills in the candidate as it goes, so its contents count only if the result is true. The
    // element must be accepted as a host, have a graphics box, and contain the point within a
    // small margin.
    bool isCandidate(const Element& element, Candidate* candidate) const {
        candidate->id = element.getId();
        Outline box;
        if (!FamInstUtil::canPlaceInHostElem(&m_doc, m_view, m_kind, m_allowCurvedWalls, false, element.getId(),
                                             nullptr, &candidate->elevation, nullptr, nullptr) ||
            !getGraphicsBox(element, &box) || !box.contains_(m_point, FamInstUtil::getSmallOverlap()))
            return false;
        if (m_kind != FamHost::Wall && m_kind != FamHost::ArcWall)
            return true;
        // Walls are often stacked above each other in plan, so the heights are compared too; the
        // other kinds need no such test.
        if (!isBesidePastedBox(box))
            return false;
        // A face wall or an in-place wall has no wall line to measure from. It stays unmarked and
        // later competes by elevation.
        measureWall(asKindOf<VWall>(&element), candidate);
        return true;
    }
    // No other candidate can be better than one directly at the point.
    bool isAtPoint(const Element& element, const Candidate& candidate) const {
        if (m_kind == FamHost::Floor || m_kind == FamHost::Ceiling) {
            XYZ hit, normal;
            // The line is unbounded, so a floor or ceiling qualifies whether it lies above or
            // below the point, but not if the point falls in one of its openings.
            if (intersectHostWithRay(&element, GLine::unbounded(m_point, {0, 0, 1}), &hit, &normal))
                return true;
        }
        // The whole width is allowed on either side of the wall's line. With a width of 0.5, a
        // point 0.4 away is at the wall and one 0.6 away isn't.
        return candidate.isWall && candidate.width + kVecTolerance > candidate.distance;
    }

private:
    bool isBesidePastedBox(const Outline& box) const {
        const double overlap = FamInstUtil::getSmallOverlap();
        // A missing or flat box says nothing about height, so it excludes no wall.
        if (!m_pastedBox || m_pastedBox->getMax().z - m_pastedBox->getMin().z <= overlap)
            return true;
        // The height ranges must really overlap, not just touch. A pasted box from 0 to 3 doesn't
        // match a wall from 3 to 6, because 3 plus the overlap is more than 3.
        return m_pastedBox->getMin().z <= box.getMax().z - overlap &&
               box.getMin().z + overlap <= m_pastedBox->getMax().z;
    }
    void measureWall(const VWall* wall, Candidate* candidate) const {
        const GCurve* curve = wall ? wall->getCurve_() : nullptr;
        XYZ foot;
        if (!curve || curve->projectPoint(m_point, &foot) != Err_Success)
            return;
        // Levelling the foot point makes the distance horizontal; otherwise a point 10 above the
        // wall's line would seem at least 10 away.
        foot.z = m_point.z;
        candidate->isWall = true;
        candidate->distance = vecDist(m_point, foot);
        candidate->width = wall->getHostWidth();
    }

    const ADocument& m_doc;
    const DBView* m_view;
    bool m_allowCurvedWalls;
    XYZ m_point;
    FamHost::FamilyHosts m_kind;
    const Outline* m_pastedBox;
};

}  // namespace

// Returns at once with the first candidate at the point, and otherwise falls back to the best of
// the rest. If nothing qualifies, neither output is written, so callers should set them
// beforehand.
void FamInstUtil::findHostForPaste(const ADocument& doc, const DBView* view, bool allowCurvedWalls, bool,
                                   const ElementSlowFilter* filter, const double* point, FamHost::FamilyHosts kind,
                                   const Outline* pastedBox, ElementId preferredId, ElementId* hostId,
                                   double* elevation) {
    const PasteHostSearch search(doc, view, allowCurvedWalls, XYZ(point[0], point[1], point[2]), kind, pastedBox);
    const auto answer = [&](const Candidate& found) {
        if (hostId)
            *hostId = found.id;
        if (elevation)
            *elevation = found.elevation;
    };
    if (preferredId.isValid() && !ElementCutting::isDummyParent(&doc, preferredId)) {
        const Element* preferred = doc.getElement(preferredId);
        Candidate found;
        // The preferred element must lie at the point itself. Being a mere candidate isn't enough,
        // and it then competes with all others in the search below.
        if (preferred && search.isCandidate(*preferred, &found) && search.isAtPoint(*preferred, found))
            return answer(found);
    }
    FilteredElementCollector all(&doc);
    all.allowUnplacedGroupMembers_();
    if (filter)
        all.wherePasses(*filter);
    Candidate highest, nearestWall;
    for (const Element* element : all.getElements()) {
        Candidate found;
        if (!search.isCandidate(*element, &found))
            continue;
        if (search.isAtPoint(*element, found))
            return answer(found);
        if (found.isWall) {
            // The tolerance keeps the earlier candidate when two are practically equal, so tiny
            // differences don't decide. The same holds for the elevations: of candidates at 0, 3
            // and 3, the first at 3 is kept.
            if (found.distance < nearestWall.distance - kVecTolerance)
                nearestWall = found;
        } else if (!highest.id.isValid() || found.elevation > highest.elevation + kVecTolerance) {
            highest = found;
        }
    }
    // Candidates without a measured line come before walls that are only near the point.
    if (highest.id.isValid())
        answer(highest);
    else if (nearestWall.id.isValid())
        answer(nearestWall);
}
