/*
 * Trims the end of a member at a plane derived from another element. The cuts are stored as steps
 * in the member's list of join steps, and the static functions add, find and remove them there.
 * During regeneration, findPlane derives the plane anew from the current position of both
 * elements, with its normal pointing out of the member, and regen trims each solid with it. A
 * solid that can't be trimmed, or of which nothing would remain, is restored and reported.
 */
#include "Wallix/CutStructureWithPlaneGStep.h"

#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/DatumPlane.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Wallix/HostSolids.h"

#include <algorithm>
#include <cmath>
#include <limits>

A_CLASS_DEF(CutStructureWithPlaneGStep, PairBaseGStep, A_CREATE)
A_FIELDS(CutStructureWithPlaneGStep, 1, A_F(m_end))

// ---- The steps of an element ----------------------------------------------------------------------------------------

Arr<const CutStructureWithPlaneGStep*> CutStructureWithPlaneGStep::getAllCutStructureWithPlaneGSteps(
    const Element* structure) {
    Arr<const CutStructureWithPlaneGStep*> found;
    if (structure && structure->hasGeomSteps())
        for (const GeomStep* step : structure->getGeomSteps().getGList(GStepType::Join))
            if (const auto* cut = asKindOf<CutStructureWithPlaneGStep>(step))
                found.push_back(cut);
    return found;
}

Err CutStructureWithPlaneGStep::addCutStructureWithPlaneGStep(Element* structure, ElementId cutterId, bool, int end,
                                                              bool, const AObject*) {
    if (!structure || end < 0 || end > 1 || cutterId == structure->getId() ||
        !structure->getDocument()->getElement(cutterId))
        return Err_InvalidInput;
    // Adding the same cutter at the same end again succeeds without touching the element. The same
    // cutter at the other end gets a step of its own.
    for (const auto* cut : getAllCutStructureWithPlaneGSteps(structure))
        if (cut->getWithId() == cutterId && cut->m_end == end)
            return Err_Success;
    structure->preTouch();
    structure->getGeomStepsForWrite().addGStep(new CutStructureWithPlaneGStep(structure, cutterId, end));
    return Err_Success;
}

bool CutStructureWithPlaneGStep::removeCutStructureWithPlaneGStep(Element* structure, ElementId cutterId, bool) {
    bool wasThere = false;
    // The loop runs over a separate array, so steps can be removed from the element meanwhile. It
    // doesn't stop at the first match, as the cutter may have a step at both ends.
    for (const auto* cut : getAllCutStructureWithPlaneGSteps(structure))
        if (cut->getWithId() == cutterId)
            wasThere |= removePairStep(structure, cut);
    return wasThere;
}

void CutStructureWithPlaneGStep::split(Element* first, Element* second) {
    // The first member must be the part with the original start: its end 1 and the start of the
    // second are where the split happened.
    for (const auto& [member, innerEnd] : {std::pair(first, 1), std::pair(second, 0)})
        for (const auto* cut : getAllCutStructureWithPlaneGSteps(member))
            if (cut->m_end == innerEnd)
                removePairStep(member, cut);
}

// ---- The cut --------------------------------------------------------------------------------------------------------

void CutStructureWithPlaneGStep::getParents(Arr<Atom>* parents) const {
    if (const auto* datum = asKindOf<DatumPlane>(getOtherElement(getWithId())))
        parents->push_back(datum->atom());
    else
        PairBaseGStep::getParents(parents);
}

bool CutStructureWithPlaneGStep::findPlane(const Element& structure, Plane* plane) const {
    const CurveDriver* driver = structure.getCurveDriver();
    // Without a usable curve, the member counts as vertical, with end 0 at the bottom.
    XYZ outwards(0.0, 0.0, m_end == 0 ? -1.0 : 1.0), at;
    // The tangent follows the direction of the curve. At the start of a beam along (1, 0, 0) it
    // points into the beam, so it is reversed to (-1, 0, 0).
    if (driver && driver->getPntAndTangAtControl(m_end, &at, &outwards, true) == Err_Success && m_end == 0)
        outwards = -outwards;
    const Element* other = getOtherElement(getWithId());
    if (const auto* datum = asKindOf<DatumPlane>(other)) {
        if (datum->getDatumPlane(plane, nullptr, nullptr) != Err_Success)
            return false;
        // The datum plane may face either way, so its normal is turned outwards. A plane parallel
        // to the member has a product near 0 and can't cut off its end.
        const double turn = vecDot(plane->getNorm(), outwards);
        if (turn < 0.0)
            *plane = Plane(-plane->getNorm(), plane->getOrigin());
        return std::fabs(turn) > kVecTolerance;
    }

    const CurveDriver* otherDriver = other ? other->getCurveDriver() : nullptr;
    XYZ along;
    if (!otherDriver || otherDriver->getTangAtPntProj(at, &along, true, nullptr) != Err_Success)
        return false;
    // Removing the part along the other member makes the plane run parallel to it. For outwards
    // (0.8, 0.6, 0) and along (0, 1, 0), the normal becomes (1, 0, 0). Nothing is left if both run
    // in the same direction.
    XYZ normal = outwards - vecDot(outwards, along) * along;
    if (vecUnit(&normal) != Err_Success)
        return false;
    // The near side is the smallest distance along the normal. A beam whose solid reaches from x =
    // 4.85 to 5.15 gives 4.85 for a normal of (1, 0, 0). The middle of each edge is included for
    // curved edges.
    double nearest = std::numeric_limits<double>::max();
    for (const Geometry* solid : makeSolidsOfOther())
        for (int i = 0; i < solid->getNumEdges(); ++i)
            for (double param : {0.0, 0.5, 1.0}) {
                XYZ point;
                if (solid->getEdge(i)->evalxyz(param, &point) == Err_Success)
                    nearest = std::min(nearest, vecDot(point, normal));
            }
    if (nearest == std::numeric_limits<double>::max())
        return false;
    *plane = Plane(normal, nearest * normal);
    return true;
}

// A member that is completely beyond the plane isn't cut.
Err CutStructureWithPlaneGStep::regen(Element* element) {
    Plane plane;
    if (!element->getGRep() || !findPlane(*element, &plane))
        return Err_Success;
    const Arr<Geometry*> solids = findSolids(element);
    for (int i = 0; i < solids.size(); ++i) {
        // Trimming changes the solid in place, so this copy is needed to restore it.
        Owner<Geometry> uncut(new Geometry(*solids[i]));
        solids[i]->setGenerator(this);
        const FaceHist history(FaceHistoryKind::CopiedFace, m_end, i);
        const Err err = trimByPlane(solids[i], plane, &history);
        if (!err && solids[i]->hasFaces())
            continue;
        solids[i]->acquireGeometry(std::move(uncut));
        reportNotCut();
    }
    return Err_Success;
}
