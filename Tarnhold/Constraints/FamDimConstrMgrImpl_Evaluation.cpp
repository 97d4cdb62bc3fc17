// Evaluates segments, expressions, and references along a direction, and lists the atoms that they depend on.
#include "Constraints/FamDimConstrMgrImpl.h"

#include "Family/Family.h"
#include "Formex/Plane.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/PointCarriers.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "Kernova/Sketches/VarSketch.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/FamilyHelper.h"

#include <algorithm>

// Turns keys of the constraint maps into numbers, and collects the atoms that those numbers depend
// on. An expression is the sum of its terms; a term is looked up by its key and leads to a fixed
// reference, a dimension segment or a parameter expression. References are measured as positions
// along a direction, and several functions share one path for both jobs: with a parents array they
// gather atoms, without it they deliver a value. During a regeneration the stored value of a
// sketch dimension can be out of date, so it is measured again if its references are among the
// moving atoms.
#define A_SOURCE "Elem\\FamDimConstrImpl"

namespace {

// Returns null if there is no witness reference at the index or if it has no geometry; just the
// first geometry reference counts.
const GeomRef* getWitnessGref(ElementEvaluator& evaluator, const Dimension& dimension, int index) {
    const Ref* ref = dimension.getWitnessRef(evaluator, index);
    return ref && ref->getNumGeomRefs() > 0 ? ref->getGeomRef(0) : nullptr;
}

void insertMoveAtoms(const Element& element, const XYZ& direction, const Pick& pick, kvo::Set<Atom>* atoms) {
    // The array has to be passed even if the caller doesn't need its order: it is what keeps
    // movePick from really moving the element, and so what makes the const_cast below acceptable.
    Arr<Atom> reported;
    // With an output array, movePick only reports what it would touch.
    const_cast<Element&>(element).movePick(direction.data(), pick, &reported);
    atoms->insert(reported.begin(), reported.end());
}

// Adds the atoms that would be touched by moving a reference of a sketch dimension. Only curves of the same sketch
// count.
void addWitnessRefMoveAtoms(ElementEvaluator& evaluator, const LinearConstraint& dimension, int index,
                            const ADocument* doc, kvo::Set<Atom>* atoms) {
    const GeomRef* gref = getWitnessGref(evaluator, dimension, index);
    const auto* curve = gref ? doc->getElementAs<CurveElem>(gref->getElementId()) : nullptr;
    // Adds nothing if the curve belongs to no sketch solver or to another one than the dimension,
    // so evalSegment then keeps the stored value for that side.
    if (!curve || !curve->getSketchSolver() || curve->getSketchSolver() != dimension.getSketchSolver())
        return;
    const XYZ direction = dimension.getDimDir();
    // Works on a copy because the sub tag may be changed, while the reference belongs to the
    // dimension.
    GeomRef moved(*gref);
    const auto* line = asKindOf<GLine>(curve->getCurve());
    if (line && moved.getSubTag() >= 0 && vecsAreOrthogonal(line->getDirection(), direction))
        moved.setSubTag(-1);  // a line perpendicular to the direction moves as a whole
    Pick pick;
    if (!curve->convertGeomRefToPick(moved, &pick)) {
        A_WARN("Bad curve reference");
        return;
    }
    insertMoveAtoms(*curve, direction, pick, atoms);
}

// Walks both sets in step, always advancing the one with the smaller atom, which works because
// both are sorted by the same order. For {1, 4} and {2, 4} it skips 1, then 2, and finds 4. An
// empty set never intersects.
bool intersect(const kvo::Set<Atom>& a, const kvo::Set<Atom>& b) {
    for (auto i = a.begin(), j = b.begin(); i != a.end() && j != b.end();) {
        if (*i < *j)
            ++i;
        else if (*j < *i)
            ++j;
        else
            return true;
    }
    return false;
}

// Returns the stored value of a segment, unless its references are moving in this regeneration with the dimension's
// sketch.
double evalSegment(const LinearConstraint& dimension, int segment, const ADocument* doc,
                   const kvo::Set<Atom>* regenerating, bool* failed) {
    ElementEvaluatorNoAccess evaluator(&dimension);
    // A negative number stands for an equality of two segments, whose difference is 0. This has to
    // come before the range check, as it isn't a failure.
    if (segment < 0)
        return 0.0;
    // The dimension may have lost segments since the key was stored. The caller gets 0 and, if it
    // asked for it, the failed flag.
    if (segment >= dimension.getNumSegs(evaluator)) {
        if (failed)
            *failed = true;
        return 0.0;
    }
    const bool isLocked = dimension.isSegLocked(evaluator, segment);
    const double stored =
        isLocked ? dimension.getSegLockedValue(evaluator, segment) : dimension.getSegValue(evaluator, segment);
    // Measuring is considered just for an unlocked, unlabeled sketch dimension during a
    // regeneration. A locked value is a given, so it must not be replaced by what the geometry
    // shows at the moment.
    if (!regenerating || isLocked || !dimension.getSketchSolver() || dimension.isLabeled(evaluator))
        return stored;
    kvo::Set<Atom> moved;
    // Segment i lies between witness references i and i + 1, so segment 2 uses references 2 and 3.
    for (int i = 0; i < 2; ++i)
        addWitnessRefMoveAtoms(evaluator, dimension, segment + i, doc, &moved);
    // If neither reference is about to move, the stored value still holds.
    if (!intersect(moved, *regenerating))
        return stored;
    double positions[2];
    for (int i = 0; i < 2; ++i) {
        const GeomRef* gref = getWitnessGref(evaluator, dimension, segment + i);
        if (!gref) {
            A_WARN("Unimplemented reference");
            return stored;
        }
        // NotPlanar makes both positions projections on the dimension's direction, so their
        // difference doesn't depend on which way the normals of the references point.
        if (evalGeomRefAlongDir(doc, *gref, dimension.getDimDir(), GrefAndDir::NotPlanar, &positions[i], nullptr)) {
            A_WARN("Cannot evaluate gref");
            return stored;
        }
    }
    // The sign is kept: positions 2 and 5 give 3, and 5 and 2 give -3.
    return positions[1] - positions[0];
}

}  // namespace

// ---- References ---------------------------------------------------------------------------------------------------

int evalGeomRefAlongDir(const ADocument* doc, const GeomRef& gref, const XYZ& direction, int refFlip, double* value,
                        Arr<Atom>* parents) {
    // Ends a successful evaluation. If parents are collected, the atoms are already in the array
    // and the value is left untouched.
    auto answer = [&](double position) {
        if (!parents && value)
            *value = position;
        return 0;
    };
    // The element can be null; the steps below that need it check for that.
    const Element* element = doc->getElement(gref.getElementId());
    if (const FamilyHelper* helper = element ? element->getFamilyHelper() : nullptr) {
        const double dir[3] = {direction.x, direction.y, direction.z};
        XYZ point;
        // The helper returns 0 on success. Otherwise the general ways below are tried in turn,
        // from a plane of the reference to a plane underlying it and then to a segment or point.
        if (!helper->evalRefAlongDir(gref, dir, &point, parents))
            return answer(vecDot(point, direction));
    }
    XYZ normal, origin;
    if (!getGeomRefPlane(doc, gref, &normal, &origin, parents)) {
        if (parents)
            return 0;
        if (refFlip == GrefAndDir::NotPlanar && !vecsAreParallel(direction, normal))
            A_WARN("Bad dir in evalGeomRefAlongDir");
        // With a known flip, the plane's own normal is used, with its sign turned if it points
        // against the direction. For origin (0, 0, 5), normal (0, 0, -1) and AgainstDir, the
        // position is -(-5) = 5, as it would be along (0, 0, 1).
        return answer(refFlip == GrefAndDir::AgainstDir ? -vecDot(origin, normal)
                      : refFlip == GrefAndDir::AlongDir ? vecDot(origin, normal)
                                                        : vecDot(origin, direction));
    }
    // Without a plane of its own, use its position within a plane that contains the direction.
    const XYZ across = getOrientedOrthoVecFrom(direction);
    // Both planes pass through the document origin and contain the direction. If the direction is
    // x and the vector across is y, this one has normal z, and the other one below is spanned by x
    // and z with normal -y.
    const Plane cut(direction, across, vecCross(direction, across), XYZ());
    Plane found;
    if (element && !element->getUnderlyingRefPlane(GeomSegInPlaneRef(gref), direction.data(), &cut, &found, parents))
        return parents ? 0 : answer(vecDot(found.getOrigin(), direction));
    // It may be a mere point, such as the end of a line. A line perpendicular to that plane lies in the other one.
    const Plane other(direction, cut.getNorm(), -across, XYZ());
    GLine line;
    const GeomSegInPlaneRef segment(gref);
    // These calls return 0 on success, so the chain stops at the first one that fills the line,
    // and 1 is returned only if all three fail. In that case the value isn't written.
    if (segment.getSeg(cut, doc, &line, ElementId()) &&
        segment.getSegGivenDimDir(cut, direction, doc, &line, ElementId()) &&
        segment.getSegGivenDimDir(other, direction, doc, &line, ElementId()))
        return 1;
    // One point of the line is enough, as the line is taken to be perpendicular to the direction
    // or a mere point.
    if (!parents)
        return answer(vecDot(line.getOrigin(), direction));
    Ref::addRefAtoms(gref, parents, doc);
    return 0;
}

double evalGrefAndDir(const GrefAndDir& reference, const ADocument* doc, Arr<Atom>* parents) {
    double value = 0.0;
    // When parents are given, the function returns this status instead of a position, so the
    // result must not be used as a length. When measuring fails, the result is 0.0 with a warning.
    int failed = evalGeomRefAlongDir(doc, reference.m_gref, reference.m_dimDir, reference.m_refFlip, &value, parents);
    if (parents)
        return failed;
    if (failed)
        dbgWarn(__LINE__, A_SOURCE, "Cannot evaluate GrefAndDir", "", "", 5);
    return value;
}

void addGrefAndDirMoveAtoms(const GrefAndDir& reference, const ADocument* doc, kvo::Set<Atom>* atoms) {
    const Element* element = doc->getElement(reference.m_gref.getElementId());
    Pick pick;
    // The pick is what tells movePick which part of the element moves, so without one there is
    // nothing to report.
    if (!element || !element->convertGeomRefToPick(reference.m_gref, &pick)) {
        A_WARN("Bad gref");
        return;
    }
    insertMoveAtoms(*element, reference.m_dimDir, pick, atoms);
}

ElementId getSketchSolverId(const ADocument* doc, const GeomRef& gref) {
    const Element* element = doc->getElement(gref.getElementId());
    const VarSketch* solver = nullptr;
    // Curves and reference points are the two kinds handled here; for other elements, or a missing
    // one, the solver stays null and the id is invalid.
    if (const auto* curve = asKindOf<CurveElem>(element))
        solver = curve->getSketchSolver();
    else if (const auto* point = asKindOf<ReferencePoint>(element))
        solver = point->getSketchSolver();
    return solver ? solver->getId() : ElementId();
}

ElementId getHostCurveSketchId(const ADocument* doc, const GeomRef& gref) {
    const auto* point = doc->getElementAs<ReferencePoint>(gref.getElementId());
    // Each step yields null if the reference isn't a point, the point isn't hosted on a curve, or
    // the host isn't a curve element, and the result is then an invalid id.
    const auto* host = point ? asKindOf<PointOnCurveElementData>(point->getPointElementReference()) : nullptr;
    const auto* curve = host ? doc->getElementAs<CurveElem>(host->getGeomRef().getElementId()) : nullptr;
    return curve ? curve->getSketchAnyId() : ElementId();
}

// ---- Values by key ------------------------------------------------------------------------------------------------

double FamDimConstrMgrImpl::evalDimSegValue(const Key& key, const kvo::Set<Atom>* regenerating, bool* failed,
                                            Arr<Atom>* parents) const {
    // The flag is reset for each call, so a caller that adds up several terms needs a separate
    // flag per term.
    if (failed)
        *failed = false;
    const ADocument* doc = getDoc();
    // Fixed references come first, since their keys pair an element with a geometry tag and would
    // otherwise be taken for a dimension or parameter key.
    if (const GrefAndDir* fixed = findFixedRef(key)) {
        double value = evalGrefAndDir(*fixed, doc, parents);
        return parents ? 0.0 : value;
    }
    // Keys with the family's own id denote references fixed by the current regeneration. Their
    // maps are filled just for that time, so a miss means that such a key is used outside of it.
    if (key.getElementId() == m_pFam->getId()) {
        if (DebugModes::FamDimConstrFixedByRegenUseValue) {
            auto found = m_fixedByRegenValues.find(key);
            if (found != m_fixedByRegenValues.end())
                return found->second;
        } else {
            auto found = m_fixedByRegenRefs.find(key);
            if (found != m_fixedByRegenRefs.end())
                return evalGrefAndDir(found->second, doc, parents);
        }
        A_WARN("Invalid dim segment fixed by regen");
        return 0.0;
    }
    // An invalid element id has no value of its own, so the term contributes 0.
    if (key.getElementId().getInt() < 0)
        return 0.0;
    // A dimension adds no atoms here. getDimDriverUpdateParents collects those of sketch
    // dimensions itself.
    if (const auto* dimension = doc->getElementAs<LinearConstraint>(key.getElementId()))
        return parents ? 0.0 : evalSegment(*dimension, key.getInt(), doc, regenerating, failed);
    const ParamExpr* expression = findParamExpr(key);
    return expression ? expression->evaluate(doc) : 0.0;
}

Err FamDimConstrMgrImpl::evalDimValueExpr(const DimValueExpr& expression, double* value,
                                          const kvo::Set<Atom>* regenerating, bool* failed) const {
    *value = expression.m_offset;
    // Starts from the offset and adds the terms: an offset of 2 with terms 1 * 3 and 0.5 * 4 gives
    // 7. The value is written even if a term fails; that term counts with what evalDimSegValue
    // returned, such as 0 for a missing segment.
    for (const DimValueExprEntry& entry : expression.m_entries) {
        // A local flag is needed because evalDimSegValue resets the one it gets, so a good term
        // would erase an earlier failure. The caller's flag is only ever set here, and
        // evalDrivenDimSeg clears it beforehand.
        bool isTermBad = false;
        *value += entry.m_coeff * evalDimSegValue(entry.getKey(), regenerating, &isTermBad);
        if (isTermBad && failed)
            *failed = true;
    }
    return Err_Success;
}

Err FamDimConstrMgrImpl::evalDrivenDimSeg(ElementId dimensionId, int segment, double* value,
                                          const kvo::Set<Atom>* regenerating, bool* failed) const {
    if (failed)
        *failed = false;
    const Key key(dimensionId, segment);
    if (const DimValueExpr* driver = findDriver(key))
        return evalDimValueExpr(*driver, value, regenerating, failed);
    // Outside a driver update, a segment without driver is reported as not found and the value is
    // left as it was.
    if (!regenerating || !regenerating->count(m_pFam->getUpdateDimDriverAtom()))
        return Err_NotFound;
    // During a driver update, each segment drives itself.
    DimValueExpr itself;
    // An expression with the single term 1.0 * key and no other terms sends the segment through
    // the same evaluation, including the measuring of moving references.
    appendDimValueExprEntry(&itself.m_entries, key, 1.0, true);
    return evalDimValueExpr(itself, value, regenerating, failed);
}

// ---- Parents ------------------------------------------------------------------------------------------------------

void FamDimConstrMgrImpl::addDimValueExprEvalParents(const DimValueExpr& expression, Arr<Atom>* parents) const {
    const ADocument* doc = getDoc();
    for (const DimValueExprEntry& entry : expression.m_entries) {
        if (DebugModes::FamDimConstrFixedByRegenUseValue) {
            // The returned number is of no interest; the call is made for the atoms that it adds
            // to parents.
            evalDimSegValue(entry.getKey(), nullptr, nullptr, parents);
            continue;
        }
        const GrefAndDir* fixed = findFixedRef(entry.getKey());
        // Terms without a fixed reference add nothing here.
        if (!fixed)
            continue;
        if (const auto* point = doc->getElementAs<ReferencePoint>(fixed->m_gref.getElementId())) {
            Plane plane;
            // A point has no plane of its own, so it gets one through its position, based on the
            // direction in which it is measured.
            plane.setArbitraryPlane(fixed->m_dimDir, point->getPosition());
            point->getUnderlyingRefPlane(GeomSegInPlaneRef(fixed->m_gref), fixed->m_dimDir.data(), &plane, nullptr,
                                         parents);
        } else {
            Ref::addRefAtoms(fixed->m_gref, parents, doc);
        }
    }
}

void FamDimConstrMgrImpl::getDimDriverRedoParents(const Family* family, Arr<Atom>* parents) const {
    const ADocument* doc = getDoc();
    for (const auto& [key, reference] : m_fixedRefs) {
        // For a sketch plane, a change of the plane itself calls for a rebuild. Other references
        // matter just for an in-place family, and there only if they lie outside its contents.
        if (const auto* plane = doc->getElementAs<SketchPlane>(key.getElementId()))
            parents->append(Sketch::getPlaneModifiedAtom(plane->getSketchId_()));
        else if (family->isInPlace() && !family->getContents().contains(reference.m_gref.getElementId()))
            Ref::addRefAtoms(reference.m_gref, parents, doc);
    }
}

void FamDimConstrMgrImpl::getDimDriverUpdateParents(ElementEvaluator& evaluator, Arr<Atom>* parents) const {
    const ADocument* doc = getDoc();
    // Covers the driven segments and also the terms that may be driven, as the update can move
    // either. The set keeps a key that occurs in several expressions from being handled twice.
    kvo::Set<Key> keys;
    getDrivenDimSegSet(&keys);
    for (const auto& [key, owner] : m_drivenDimSegs) {
        // An empty owner has no terms to add.
        if (!owner.get())
            continue;
        for (const DimValueExprEntry& entry : owner.get()->m_entries) {
            if (entry.m_mayBeDriven)
                keys.insert(entry.getKey());
        }
    }
    kvo::Set<Atom> atoms;
    for (const Key& key : keys) {
        Arr<Atom> found;
        if (const DimValueExpr* driver = findDriver(key))
            addDimValueExprEvalParents(*driver, &found);
        const Element* element = doc->getElement(key.getElementId());
        if (const auto* dimension = asKindOf<LinearConstraint>(element)) {
            // Equalities have negative numbers and no witness references of their own, so they are
            // skipped.
            if (dimension->getSketchSolver() && key.getInt() >= 0) {
                for (int i = 0; i < 2; ++i)
                    addWitnessRefMoveAtoms(evaluator, *dimension, key.getInt() + i, doc, &atoms);
            }
        } else if (const FamilyHelper* helper = element ? element->getFamilyHelper() : nullptr) {
            const ParamExpr* expression = findParamExpr(key);
            // The loop doesn't run if the key has no parameter expression.
            for (int i = 0; expression && i < expression->getNumEntries(); ++i)
                helper->getParamAtoms(expression->getParamId(i), &found);
        }
        atoms.insert(found.begin(), found.end());
    }
    // Passing through a set first means that an atom shared by several keys is appended once.
    parents->append(atoms.begin(), atoms.end());
}

void FamDimConstrMgrImpl::getDriverEvalParents(Arr<Atom>* parents) const {
    const ADocument* doc = getDoc();
    // Segments often share references, so they are gathered in a set and each one is evaluated
    // once.
    kvo::Set<GeomRef> grefs;
    for (const auto& [key, data] : m_dimSegDataMap) {
        for (int i = 0; i < data.getNumGrefs(); ++i)
            grefs.insert(*data.getGref(i));
    }
    // No position is wanted, so the direction is zero and the point null; the helper is called
    // just to fill parents, and its status is ignored.
    const double noDirection[3] = {0.0, 0.0, 0.0};
    for (const GeomRef& gref : grefs) {
        const Element* element = doc->getElement(gref.getElementId());
        if (const FamilyHelper* helper = element ? element->getFamilyHelper() : nullptr)
            helper->evalRefAlongDir(gref, noDirection, nullptr, parents);
    }
}
