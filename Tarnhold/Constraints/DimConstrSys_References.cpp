// Determines which references share an unknown, such as joined ends, or the ends of a line perpendicular to the
// measuring direction.
#include "Constraints/DimConstrSys.h"
#include "Constraints/DimSegData.h"
#include "Constraints/GrefAndDirRegistry.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GCurve.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"

#include "Family/Family.h"

#include <utility>

#define A_SOURCE "Elem\\FamDimConstrImpl"

namespace {

// Holds for straight lines alone: a GLine at right angles to the direction has the same position
// along it at each of its points. A line from (0, 3) to (8, 3) measured along y is at 3
// everywhere, so its ends and the whole line can share one unknown. For an arc or another curve
// type, asKindOf yields null and the result is false.
bool isLineAcross(const CurveDriver& driver, const XYZ& direction) {
    const auto* line = asKindOf<GLine>(driver.getCurve());
    return line && vecsAreOrthogonal(line->getDirection(), direction);
}

}  // namespace

// Fills two parallel arrays, appending to what they already contain. References that share an
// unknown give repeated entries here; their coefficients aren't summed. On a null reference it
// stops with Err_Failure, but entries appended and unknowns created before that remain.
Err DimConstrSys::addGeomRefExprDofs(const GrefAndDirExpr& references, Arr<DOF*>* dofs, Arr<double>* coefficients) {
    for (const auto& [reference, coefficient] : references) {
        DOF* dof = findOrAddDOF(reference);
        if (!dof)
            return A_WARNED(Err_Failure, "Null DOF in addGeomRefExprDofs");
        if (dofs)
            dofs->append(dof);
        if (coefficients)
            coefficients->append(coefficient);
    }
    return Err_Success;
}

DOF* DimConstrSys::findDOF(const GrefAndDir* reference) const {
    auto found = reference ? m_refDOFMap.find(reference) : m_refDOFMap.end();
    return found == m_refDOFMap.end() ? nullptr : found->second;
}

bool DimConstrSys::hasKnownGref(const GrefAndDirExpr& references) const {
    for (const auto& [reference, coefficient] : references) {
        if (findDOF(reference))
            return true;
    }
    return false;
}

// With a null use, this returns the existing unknown of the reference or creates one with its own
// basis column. With use set, it registers the reference under that unknown, which is how sharing
// spreads. A reference that already has a different unknown keeps its entry, and the caller gets
// use back.
DOF* DimConstrSys::findOrAddDOF(const GrefAndDir* reference, DOF* use) {
    if (!reference)
        return nullptr;
    // The lookup inserts a null entry for a new reference. It is filled in below, before any
    // sharing can search or extend the map.
    DOF*& entry = m_refDOFMap[reference];
    if (entry) {
        if (!use || use == entry)
            return entry;
        A_WARN("Adding a gref twice with different dofs");
        if (DebugModes::FamDimConstrDebug) {
            const GeomRef& gref = reference->m_gref;
            const XYZ& dir = reference->m_dimDir;
            dbgOut().printf("Adding a gref twice with different dofs in family %d\n", m_family->getId().getInt());
            dbgOut().printf("GRef(%d, %d, %d), dirVec[%g, %g, %g] -> dof[%d], adding dof[%d]\n",
                            gref.getElementId().getInt(), gref.getGeomTag(), gref.getSubTag(), dir.x, dir.y, dir.z,
                            getDOFColumn(entry->getRootId()), getDOFColumn(use->getRootId()));
        }
        return use;
    }
    if (!use) {
        // New unknowns go into the last column. Ids come from a separate counter, so code must go
        // through m_dofColumns rather than take an id for a column index.
        int column = m_basis.numCols();
        m_basis.insertColumn(column);
        m_dofColumns[m_nextDofId] = column;
        m_dofs.push_back(std::make_unique<DOF>(reference, m_nextDofId++));
        use = m_dofs.back().get();
    }
    entry = use;  // must come first, as closed chains of curves lead back here
    m_toShare.emplace_back(reference, use);
    // Only the outermost call runs the loop; calls nested through shareWith just queue their
    // reference and return. If A is joined to B and B to C, handling A queues B, and handling B
    // then queues C, with no deeper recursion.
    if (!std::exchange(m_isSharing, true)) {  // iterative, as chains of joined curves can be long
        while (!m_toShare.empty()) {
            // A copy is needed, because pop_back ends the life of the element and shareAlongCurve
            // may append to the same vector.
            const auto [next, dof] = m_toShare.back();
            m_toShare.pop_back();
            shareAlongCurve(*next, dof);
        }
        m_isSharing = false;
    }
    return use;
}

// Looks up the canonical reference for the same direction and group as the given one, since
// positions along different directions can't share an unknown. References that already have this
// unknown are skipped, which ends the search on closed chains.
void DimConstrSys::shareWith(const GeomRef& gref, const GrefAndDir& like, DOF* dof) {
    const GrefAndDir* other = getCanonicalGrefAndDir(gref, like.m_dimDir, like.m_groupId, m_doc);
    if (other && findDOF(other) != dof)
        findOrAddDOF(other, dof);
}

// Finds the direct neighbours of one reference that must have the same position; the queue in
// findOrAddDOF carries the search further. An end shares with the curves joined there and, on a
// line across the direction, with the whole line. A whole line across shares with its ends and
// side joins. A whole curve of another kind has no single position, so nothing is shared.
void DimConstrSys::shareAlongCurve(const GrefAndDir& reference, DOF* dof) {
    const auto* curve = m_doc->getElementAs<CurveElem>(reference.m_gref.getElementId());
    const CurveDriver* driver = curve ? curve->getCurveDriver() : nullptr;
    if (!driver)
        return;
    // The flag belongs to the shared unknown, so one curve with a sketch solver marks it for all
    // references that share it.
    if (curve->getSketchSolver())
        dof->setInSketch(true);
    const bool isAcross = isLineAcross(*driver, reference.m_dimDir);

    auto shareWithEnd = [&](const Element& element, const CurveDriver& itsDriver, int end) {
        // The created reference is owned by this call, and gref points into it, so it must not be
        // kept afterwards. Only its first geometry reference is used.
        Owner<SegInPlaneRef> created(itsDriver.createRefForEnd(&element, end));
        const GeomRef* gref = created && created->getNumGeomRefs() > 0 ? created->getGeomRef(0) : nullptr;
        // A whole curve only has a single position along the direction if it is a line perpendicular to it.
        if (gref && (gref->getSubTag() >= 0 || isLineAcross(itsDriver, reference.m_dimDir)))
            shareWith(*gref, reference, dof);
    };
    auto shareWithJoined = [&](const CDJoinInfo& join) {
        for (const EndInfo& member : join.getMembers()) {
            const Element* element = m_doc->getElement(member.getElementId());
            const CurveDriver* itsDriver = element && element != curve ? element->getCurveDriver() : nullptr;
            if (itsDriver)
                shareWithEnd(*element, *itsDriver, member.getEnd());
        }
    };

    // Subtags 0 and 1 are the two ends; -1 stands for the whole curve.
    const int end = reference.m_gref.getSubTag();
    if (end == 0 || end == 1) {
        if (isAcross) {
            GeomRef whole(reference.m_gref);
            whole.setSubTag(-1);
            shareWith(whole, reference, dof);
        }
        const CDJoinInfo* join = nullptr;
        // A zero result means success, but join may still be null, when there is nothing to share
        // with.
        if (!driver->getConstControlJoinInfo(end, &join) && join)
            shareWithJoined(*join);
    } else if (isAcross) {
        // Curves joined at the ends aren't searched here: each newly registered end is queued and
        // then looks up its own join.
        shareWithEnd(*curve, *driver, 0);
        shareWithEnd(*curve, *driver, 1);
        for (int i = 0; i < driver->getNumSideJoins(); ++i)
            shareWithJoined(driver->getSideJoinInfo(i));
    }
}

void DimConstrSys::syncDimSegData(kvo::Map<ElementIdIntPair, DimSegData>* segments) const {
    for (auto segment = segments->begin(); segment != segments->end();) {
        DimSegData& data = segment->second;
        bool isKnown = true;
        for (int i = 0; i < data.getNumGrefs(); ++i) {
            const GeomRef* gref = data.getGref(i);
            if (!gref) {
                A_WARN("DimSegData out of sync");
                continue;
            }
            // Replaces the reference by the first one of its unknown, so that segments measuring
            // joined ends end up with the same reference. Earlier references may already be
            // rewritten when an unknown one turns up, which doesn't matter as the segment is then
            // erased as a whole.
            const DOF* dof = findDOF(getCanonicalGrefAndDir(*gref, data.getDimDir(), data.getGroupId(), m_doc));
            if (dof)
                data.setGrefAndDir(i, *dof->getFirstRef());
            else
                isKnown = false;
        }
        // Erasing invalidates the current iterator, so the loop continues from the one that erase
        // returns.
        segment = isKnown ? std::next(segment) : segments->erase(segment);
    }
}
