// A dimension constrains planes if it is locked, labelled or equal, and all its other references have a known position.
#include "Constraints/RefPlaneConstraints.h"

#include "CurveDrivers/FamilyCurveRef.h"
#include "Family/Family.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/Dimensions/PlaneTies.h"
#include "Kernova/Sketches/Sketch.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Helpers/SketchHelper.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "Wallix/HostObj.h"

#include <algorithm>

Arr<const Element*> getPlanesAndTies(const Family& family) {
    Arr<const Element*> elements;
    // Ids without an element and elements that the family doesn't contain are dropped, so callers
    // get no null pointers.
    for (const ElementId id : findPlanesAndTies(family.getDocument(), family.getId()))
        if (const Element* element = family.getDocument()->getElement(id); element && family.containsElementId(id))
            elements.append(element);
    return elements;
}

bool isSolvedPlane(const Element* element, bool isNew2010) {
    return asKindOf<RefPlane>(element) || (isNew2010 && asKindOf<Level>(element));
}

namespace {

// Whether the referenced element stays in place while the planes are solved. New elements are fully touched, but
// haven't been moved.
bool isRefFixedForConstraint(const Dimension& dimension, const SegInPlaneRef& ref, const ADocument* doc,
                             const RegenStepRepository* repository, const kvo::Set<ElementId>* drawnNow) {
    Element* element = doc->getElement(ref.getElementId());
    if (!element)
        return false;
    if (element->getFamilyId() != dimension.getFamilyId())
        return true;
    // What a dummy reference of the family stands for counts as fixed, unless the reference is a
    // curve reference.
    if (const auto* family = doc->getElementAs<Family>(dimension.getFamilyId())) {
        for (int i = 0; i < family->getNumDummyRefs(); ++i) {
            if (family->getDummyRefId(i) == element->getId() && !asKindOf<FamilyCurveRef>(family->getDummyRef(i)))
                return true;
        }
    }
    // Elements in sketches and paths don't count as fixed, even if they are locked. This test must
    // therefore come before the one for locked elements.
    if (SketchMembership::getSketchIdOf(element).isValid() || Path3dMembership::getPathIdOf(element).isValid())
        return false;
    if (element->isLockedForConstraintRegen() || asKindOf<Level>(element))
        return true;
    // Without a repository, nothing is known about what has moved, so the remaining elements count
    // as open.
    if (!repository || element->isElementGroupMember(true) || (drawnNow && drawnNow->count(element->getId())))
        return false;
    const GeomRef* gref = ref.getDefiningGeomRef();
    Pick pick;
    if (!gref || !element->convertGeomRefToPick(*gref, &pick))
        return false;
    // The zero vector leaves the position as it is. The call is made for the list of atoms that
    // moving the referenced geometry would affect; if one of them was touched in this
    // regeneration, the reference counts as fixed.
    const double nowhere[3] = {0.0, 0.0, 0.0};
    Arr<Atom> moved;
    element->movePick(nowhere, pick, &moved);
    return std::any_of(moved.begin(), moved.end(),
                       [&](const Atom& atom) { return repository->isAtomTouched(atom, doc); });
}

// Except sample walls and floors, which never follow a plane.
kvo::Set<ElementId> findDrawnNow(const ADocument& doc) {
    kvo::Set<ElementId> ids;
    // An element without a former state was created in this change.
    for (const auto& [id, before] : CommitRounds::getFormerElements(doc))
        if (!before && !doc.getElementAs<HostObj>(id))
            ids.insert(id);
    return ids;
}

}  // namespace

bool isConstrainingDimension(ElementId id, const ADocument* doc, bool isNew2010, const RegenStepRepository* repository,
                             kvo::Set<std::pair<ElementId, int>>* knownRefs, const kvo::Set<ElementId>* drawnNow) {
    const auto* dimension = doc->getElementAs<DimWithSegRefs>(id);
    if (!dimension || dimension->isRefDim())
        return false;
    ElementEvaluatorNested evaluator(ElementEvaluatorKind::Nested, dimension);
    const int numSegs = dimension->getDimInfo(evaluator).size();
    // Segment s lies between the references s and s + 1, so there must be exactly one more
    // reference than segments. The loops below rely on this when they access r up to numSegs.
    if (dimension->getNumWitnessRefs(evaluator) != numSegs + 1)
        return false;

    Arr<const SegInPlaneRef*> refs;
    Arr<bool> arePlanes;
    for (int r = 0; r <= numSegs; ++r) {
        refs.append(WitnessRefOp::getWitnessRef<DimWithSegRefs>(evaluator, *dimension, r));
        arePlanes.append(isSolvedPlane(doc->getElement(refs[r]->getElementId()), isNew2010));
    }
    auto isFixed = [&](int r) { return isRefFixedForConstraint(*dimension, *refs[r], doc, repository, drawnNow); };

    bool result = false;
    if (numSegs > 0 && dimension->isSegAmongEquals(evaluator, 0)) {
        // With equal segments, one fixed reference leaves their length open, but two determine it.
        kvo::Set<std::pair<ElementId, int>> fixed;
        // References are only collected here and reach the caller if the dimension really
        // constrains. With a plane between two fixed references, 0 and 2 are both reported; if
        // only 0 is fixed, this block reports nothing.
        for (int r = 0; r <= numSegs; ++r) {
            if (!arePlanes[r] && isFixed(r))
                fixed.insert({id, r});
        }
        if (arePlanes.contains(true) && fixed.size() != 1) {
            result = true;
            if (knownRefs)
                knownRefs->merge(fixed);
        }
    }
    for (int s = 0; s < numSegs; ++s) {
        // Two neighbouring planes suffice, whether or not the segment is locked or labelled. No
        // known reference is needed, as both positions are unknowns of the solver.
        if (arePlanes[s] && arePlanes[s + 1]) {
            result = true;
            continue;
        }
        // Here at most one side is a plane. The segment ties it to the other element only if its
        // length is held and that element is fixed.
        const bool holds = dimension->isSegLocked(evaluator, s) || dimension->getSegParamId(evaluator, s).isValid();
        if (!holds || (!arePlanes[s] && !arePlanes[s + 1]))
            continue;
        for (int r = s; r <= s + 1; ++r) {
            if (arePlanes[r] || !isFixed(r))
                continue;
            result = true;
            if (knownRefs)
                knownRefs->insert({id, r});
        }
    }
    return result;
}

RefPlaneClasses classifyFamRefPlanes(const Family* family, const RegenStepRepository* repository) {
    const ADocument* doc = family->getDocument();
    // Collects what the sketches of dummy references contain, so that planes among it can be
    // recognized below.
    Arr<ElementId> dummyIds, inSketches;
    family->getDummyRefIds(&dummyIds);
    for (ElementId id : dummyIds) {
        const Element* element = doc->getElement(id);
        const SketchHelper* helper = element ? element->getSketchHelper() : nullptr;
        if (const Sketch* sketch = helper ? helper->getSketch() : nullptr)
            sketch->appendElemIds(&inSketches, true);
    }
    // Without a repository nothing counts as touched, so no dimension is reported as changed, and
    // only planes that are locked or in dummy sketches are fixed.
    auto isTouched = [&](int type, ElementId id) {
        return repository && repository->isAtomTouched(Atom(type, id), doc);
    };

    // Computed once for all dimensions, and only with a repository, because nothing reads it
    // otherwise.
    const kvo::Set<ElementId> drawnNow = repository ? findDrawnNow(*doc) : kvo::Set<ElementId>();

    RefPlaneClasses result;
    RefPlaneSolveInput& input = result.solveInput;
    for (const Element* element : getPlanesAndTies(*family)) {
        const ElementId id = element->getId();
        if (!isSolvedPlane(element, family->isNew2010())) {
            // The order of these conditions matters: isConstrainingDimension() also fills the
            // known references, which the solver needs from unchanged dimensions, too. Asking for
            // the touched value first would lose them.
            if (isConstrainingDimension(id, doc, family->isNew2010(), repository, &input.parentRefs, &drawnNow) &&
                isTouched(AtomType::DimensionValue, id))
                input.constrDimIds.insert(id);
        } else if (isTouched(AtomType::DatumPlane, id) || element->isLockedForRegen()) {
            // A plane that was moved or locked is not listed among the dummy sketch planes, even
            // if it is in such a sketch.
            input.fixedRefPlanes.insert(id);
        } else if (inSketches.contains(id)) {
            input.fixedRefPlanes.insert(id);
            result.dummySketchPlanes.insert(id);
        } else {
            result.freePlanes.insert(id);
        }
    }
    return result;
}
