/*
 * Sorts the segments of a linear constraint dimension into lists for a family rebuild and gathers
 * the references that have to stay where they are. collectDimSegments first builds a DimRefData
 * for each witness reference, then treats neighbouring pairs as segments and picks a list from
 * their locks, labels and equalities and from what positions the two ends. The preliminary system
 * has to hold its unknowns before the call, because the search for drivers looks references up in
 * it. The other two functions fill the same kind of reference set from an expression or from plain
 * geometry references, and leave out with a warning what they can't convert.
 */
#include "Constraints/FamDimConstrSegments.h"

#include "Constraints/DimConstrSys.h"
#include "Constraints/FamDimConstrMgrImpl.h"
#include "Constraints/GrefAndDirRegistry.h"
#include "Family/Family.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/GeomRefExpr.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/Sketches/Sketch.h"
#include "Kernova/Sketches/VarSketch.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"

#define A_SOURCE "Elem\\FamDimConstrImpl"

namespace {

// Data about one reference of a dimension.
struct DimRefData {
    DimRefData(ElementEvaluator& evaluator, const LinearConstraint& dimension, int index, ElementId groupId,
               const Family& family, const DimConstrSys& preliminary);

    ElementId sketchId;      // the sketch that places the referenced element
    ElementId hostSketchId;  // for a fixed point on a curve: the sketch of that curve
    bool isFixed = false;
    // The preliminary system has an unknown for this reference in the dimension's direction.
    bool isKnown = false;
    bool isInOtherGroup = false;
    bool isUnimplemented = false;
};

// The index must be below the number of witness references, and the first geometry reference
// stands for the whole reference. Without one, the other members keep their defaults, so
// isUnimplemented has to be tested before they are used.
DimRefData::DimRefData(ElementEvaluator& evaluator, const LinearConstraint& dimension, int index, ElementId groupId,
                       const Family& family, const DimConstrSys& preliminary) {
    A_ASSERT(index < dimension.getNumWitnessRefs(evaluator));
    const Ref* ref = dimension.getWitnessRef(evaluator, index);
    const GeomRef* gref = ref && ref->getNumGeomRefs() > 0 ? ref->getGeomRef(0) : nullptr;
    if (!gref) {
        dbgWarn(__LINE__, A_SOURCE, "Unimplemented reference in FamDimConstr; skipping", "", "", 5);
        isUnimplemented = true;
        return;
    }
    const ADocument* doc = family.getDocument();
    const Element* element = doc->getElement(gref->getElementId());
    const ElementId refGroupId = element ? element->getGroupId() : ElementId();
    isFixed = family.isGeomRefFixedForDimDriver(*gref);
    isKnown = preliminary.findDOF(getCanonicalGrefAndDir(*gref, dimension.getDimDir(), refGroupId, doc)) != nullptr;
    isInOtherGroup = refGroupId != groupId;
    // In another group the sketch stays unset, which does no harm because segments with such an
    // end are skipped.
    if (!isInOtherGroup)
        sketchId = getSketchSolverId(doc, *gref);
    if (isFixed)
        hostSketchId = getHostCurveSketchId(doc, *gref);
}

bool isSamePlace(ElementId sketchId, ElementId hostSketchId) {
    // Two unset ids are equal as well, so the sign test keeps them from counting as the same
    // sketch.
    return sketchId.getInt() >= 0 && sketchId == hostSketchId;
}

// Whether a reference is positioned outside the dimension's sketch, which makes the segment a driver.
bool isDrivenFromElsewhere(const DimRefData& ref, bool isDimensionInSketch, const XYZ& direction,
                           const ADocument* doc) {
    // The sketch of a fixed reference is disregarded, so such a reference makes a driver only by
    // being known.
    const ElementId sketchId = ref.isFixed ? ElementId() : ref.sketchId;
    if (isDimensionInSketch || (sketchId.getInt() < 0 && !ref.isKnown))
        return false;
    if (sketchId.getInt() < 0)
        return true;
    const auto* sketch = doc->getElementAs<Sketch>(sketchId);
    if (!sketch)
        return A_WARNED(false, "No sketch");
    // A sketch positions its elements within its plane, so it matters only if the dimension
    // measures along that plane. With the normal (0,0,1), the direction (1,0,0) makes a driver and
    // (0,0,1) doesn't.
    return vecsAreOrthogonal(sketch->getNorm(), direction);
}

}  // namespace

void collectDimSegments(const LinearConstraint& dimension, const Family& family, kvo::Set<ElementIdIntPair>* segSet,
                        const DimConstrSys& preliminary, DimSegLists* lists, GrefAndDirSet* fixedRefs) {
    const ADocument* doc = family.getDocument();
    ElementEvaluator evaluator(&dimension);
    const XYZ direction = dimension.getDimDir();
    const ElementId groupId = dimension.getGroupId();
    const bool isInSketch = dimension.getSketchSolver() != nullptr;

    Arr<DimRefData> refs;
    const int numRefs = dimension.getNumWitnessRefs(evaluator);
    refs.reserve(numRefs);
    for (int i = 0; i < numRefs; ++i) {
        // Unusable references are stored too, so that refs[s] and refs[s + 1] remain the two ends
        // of segment s.
        refs.push_back(DimRefData(evaluator, dimension, i, groupId, family, preliminary));
        if (!refs.back().isFixed)
            continue;
        const Ref* ref = dimension.getWitnessRef(evaluator, i);
        if (!ref || ref->getNumGeomRefs() == 0) {
            A_WARN("Bad DimRefData");
            continue;
        }
        if (const GrefAndDir* fixed = getCanonicalGrefAndDir(*ref->getGeomRef(0), direction, groupId, doc))
            fixedRefs->insert(fixed);
    }

    const bool isLockedWhenLabeled = dimension.quilletProtoLockedWhenLabeled();
    // Locked, unlabelled segments among equals in a sketch wait here and are appended after the
    // other constraints of this dimension.
    Arr<DimSegEntry> deferred;
    // The second test protects refs[s + 1]: with four references, s goes no further than 2.
    for (int s = 0; s < dimension.getNumSegs(evaluator) && s + 1 < refs.size(); ++s) {
        const DimRefData& a = refs[s];
        const DimRefData& b = refs[s + 1];
        // Two fixed ends leave nothing to adjust. The same goes for an end in a sketch whose other
        // end is a fixed point on a curve of that sketch.
        if (a.isUnimplemented || b.isUnimplemented || a.isInOtherGroup || b.isInOtherGroup ||
            (a.isFixed && b.isFixed) || isSamePlace(a.sketchId, b.hostSketchId) ||
            isSamePlace(b.sketchId, a.hostSketchId))
            continue;
        const bool isLocked = dimension.isSegLocked(evaluator, s);
        const bool isLabeled = dimension.isSegLabeled(evaluator, s) && isLockedWhenLabeled;
        const bool isAmongEquals = dimension.isSegAmongEquals(evaluator, s);
        const double value = isLocked ? dimension.getSegLockedValue(evaluator, s) : dimension.getSegValue(evaluator, s);
        const bool isDriver = isDrivenFromElsewhere(a, isInSketch, direction, doc) ||
                              isDrivenFromElsewhere(b, isInSketch, direction, doc);
        auto listFor = [&](int segment) -> Arr<DimSegEntry>& {
            // A requested key comes before the choice between driver and constraint. Equalities
            // are looked up by their negative index.
            if (segSet->count(ElementIdIntPair(dimension.getId(), segment)))
                return lists->listed;
            return isDriver ? lists->drivers : lists->constraints;
        };
        if (isLabeled || isLocked) {
            Arr<DimSegEntry>& list = listFor(s);
            const bool waits = &list == &lists->constraints && isAmongEquals && !isLabeled && isInSketch;
            (waits ? deferred : list).append({&dimension, s, value, dimension.getSegParamId(evaluator, s)});
        }
        // With segments 0 to 2 equal, s = 1 enters -1 and s = 2 enters -2. Segment 0 has no left
        // neighbour, and its negative index would be the key of the segment itself.
        if (isAmongEquals && s > 0)
            listFor(-s).append({&dimension, -s, 0.0, ElementId()});
        if (!isLabeled && !isLocked && !isAmongEquals && isInSketch)
            (dimension.isWeak() ? lists->weakSketchSegs : lists->sketchSegs)
                .append({&dimension, s, value, ElementId()});
    }
    lists->constraints.append(deferred);
    segSet->clear();
}

void collectFixedExprRefs(const ADocument* doc, const Family& family, const GeomRefExpr& expression,
                          GrefAndDirSet* fixedRefs) {
    for (int i = 0; i < expression.getNumEntries(); ++i) {
        const GeomRefExprEntry& entry = expression.getEntry(i);
        if (!family.isGeomRefFixedForDimDriver(entry.getGref()))
            continue;
        const GrefAndDir* reference = nullptr;
        // The call returns an error code, so a true result means failure; a null reference is
        // treated the same way.
        if (getCanonicalGrefAndDirOfGeomRef(doc, entry.getGref(), entry.getDir().data(), &reference) || !reference)
            A_WARN("Cannot get GrefAndDir from GeomRef");
        else
            fixedRefs->insert(reference);
    }
}

void collectRefsOfGeomRefs(const ADocument* doc, const kvo::Set<GeomRef>& grefs, GrefAndDirSet* references) {
    for (const GeomRef& gref : grefs) {
        const GrefAndDir* reference = nullptr;
        if (getCanonicalGrefAndDirOfGeomRef(doc, gref, nullptr, &reference) || !reference)
            A_WARN("Cannot get GrefAndDir from GeomRef");
        else
            references->insert(reference);
    }
}
