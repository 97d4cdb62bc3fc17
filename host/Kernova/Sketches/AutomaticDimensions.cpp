#include "Kernova/Sketches/AutomaticDimensions.h"

#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Dimensions/AngularDim.h"
#include "Kernova/Dimensions/DimensionSteps.h"
#include "Kernova/Dimensions/LabelIndex.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/Dimensions/PlaneTies.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/SketchEquations.h"
#include "Kernova/Sketches/SketchHinge.h"
#include "Kernova/Sketches/VarSketch.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"

#include <algorithm>
#include <cmath>
#include <optional>

namespace {

// A plane or wall face from which a position along a direction can be measured.
struct Target {
    GeomRef ref;
    double position;
    bool isDriven = false;
};

void addPlanesOf(const Dimension& dimension, kvo::Set<ElementId>* planes) {
    ElementEvaluator evaluator(&dimension);
    for (int i = 0; i < dimension.getNumWitnessRefs(evaluator); ++i)
        if (const GeomRef* ref = dimension.getWitnessRef(evaluator, i)->getDefiningGeomRef();
            ref && dimension.getDocument()->getElementAs<RefPlane>(ref->getElementId()))
            planes->insert(ref->getElementId());
}

// Whether the dimension was drawn or labelled in this change.
bool isNewTie(const Dimension& dimension) {
    const ADocument* doc = dimension.getDocument();
    const RegenStepRepository* repository = doc->getRegenStepRepository();
    return repository->hasStep(Atom(AtomType::Finish, dimension.getId())) ||
           repository->isAtomTouched(Atom(AtomType::DimensionLabel, dimension.getId()), doc);
}

enum class Ties { All, Earlier };

// The planes between which lengths or angles are labelled.
template <class DimensionClass>
kvo::Set<ElementId> findLabeledPlanes(ADocument* doc, const FamilyBase* family, Ties ties = Ties::All) {
    kvo::Set<ElementId> planes;
    for (const ElementId paramId : family->getDefaultParams()->listFamParams(true, true))
        for (const ElementId id : findLabeledBy(doc, paramId))
            if (const auto* dimension = doc->getElementAs<DimensionClass>(id);
                dimension && (ties == Ties::All || !isNewTie(*dimension)))
                addPlanesOf(*dimension, &planes);
    return planes;
}

// Whether the planes of the dimension move together, because a distance between them is locked or equal to another.
bool tiesPlanes(const LinearConstraint& dimension) {
    ElementEvaluator evaluator(&dimension);
    for (int seg = 0; seg < dimension.getNumSegs(evaluator); ++seg)
        if (dimension.isSegAmongEquals(evaluator, seg) || dimension.isSegLocked(evaluator, seg))
            return true;
    return false;
}

// The planes that are moved by parameters or by the cell of a curtain grid, directly or through other planes.
kvo::Set<ElementId> findDrivenPlanes(ADocument* doc, const FamilyBase* family, Ties ties) {
    kvo::Set<ElementId> planes = findLabeledPlanes<LinearConstraint>(doc, family, ties);
    for (const ElementId id : doc->getElementTable().getIds(RefPlane::s_GetARunTimeClass()))
        if (family->isDummyRefId(id))
            planes.insert(id);
    std::vector<kvo::Set<ElementId>> tied;  // planes that move together
    for (const ElementId id : findPlanesAndTies(doc, family->getId()))
        if (const auto* dimension = doc->getElementAs<LinearConstraint>(id);
            dimension && tiesPlanes(*dimension) && (ties == Ties::All || !isNewTie(*dimension)))
            addPlanesOf(*dimension, &tied.emplace_back());
    const auto addIfDriven = [&](const kvo::Set<ElementId>& together) {
        const bool isDriven = std::ranges::any_of(together, [&](ElementId id) { return planes.count(id) != 0; });
        if (isDriven)
            planes.insert(together.begin(), together.end());
        return isDriven;
    };
    while (std::erase_if(tied, addIfDriven) > 0)
        continue;
    return planes;
}

std::vector<Target> findTargets(ADocument* doc, const FamilyBase* family, const kvo::Set<ElementId>& driven,
                                const XYZ& dir, const XYZ& normal) {
    // Two tilting planes, such as those of a pair of legs, are at right angles to each other only by chance. So are
    // planes at a fixed distance from them.
    std::vector<XYZ> tilting;
    if (vecGetBaseIndex(normal) < 0)
        for (const ElementId id : findLabeledPlanes<AngularDim>(doc, family))
            if (const XYZ across = doc->getElementAs<RefPlane>(id)->getNrmVec(); vecGetBaseIndex(across) < 0)
                tilting.push_back(across);
    const auto isTilting = [&](const RefPlane* plane) {
        return std::ranges::any_of(tilting,
                                   [&](const XYZ& across) { return vecsAreParallel(across, plane->getNrmVec()) != 0; });
    };
    Arr<GeomRef> refs;
    for (ElementId id : doc->getElementTable().getIds(RefPlane::s_GetARunTimeClass()))
        if (const auto* plane = doc->getElementAs<RefPlane>(id);
            plane->getFamilyId() == family->getId() && !isTilting(plane))
            refs.push_back(plane->getGeomRef());
    family->getRefsForAutodim(*doc, &refs);
    std::vector<Target> targets;
    for (const GeomRef& ref : refs) {
        double position = 0.0;
        if (!leansTowards(doc, ref, normal) &&
            getPositionAlongDir(doc, GeomSegInPlaneRef(ref), dir, normal, &position) == Err_Success)
            targets.push_back({ref, position, driven.count(ref.getElementId()) != 0});
    }
    return targets;
}

// Of two targets at the same position, prefers the one that is driven.
const Target& findNearest(const std::vector<Target>& targets, double position) {
    const auto distance = [&](const Target& target) { return std::abs(target.position - position); };
    return *std::min_element(targets.begin(), targets.end(), [&](const Target& a, const Target& b) {
        return almostEqual(distance(a), distance(b)) ? a.isDriven && !b.isDriven : distance(a) < distance(b);
    });
}

const Target* findTarget(const std::vector<Target>& targets, const GeomRef* ref) {
    const auto found = std::find_if(targets.begin(), targets.end(), [&](const Target& target) {
        return ref && target.ref.getElementId() == ref->getElementId();
    });
    return found == targets.end() ? nullptr : &*found;
}

// The position of a curve's end along a direction. For a full circle, this is its centre, because its start is
// arbitrary.
double findPlaceOfEnd(const GCurve& curve, int end, const XYZ& dir) {
    const auto* arc = asKindOf<GArc>(&curve);
    const bool isCircle = arc && vecDist(arc->getEnd(0), arc->getEnd(1)) < kJoinDistance;
    return vecDot(isCircle ? arc->getCenter() : curve.getEnd(end), dir);
}

// If another plane at the same position has become driven in this change, measures from that plane instead. One that
// was driven before may be there by chance, with the present values. The dimension itself is kept, because the family
// stores whether it holds its side or follows it.
template <class Condition>
void aimAtDriven(LinearConstraint* weak, const std::vector<Target>& targets, const Condition& wasDriven) {
    ElementEvaluator evaluator(weak);
    for (int i = 0; i < weak->getNumWitnessRefs(evaluator); ++i) {
        const Target* own = findTarget(targets, weak->getWitnessRef(evaluator, i)->getDefiningGeomRef());
        if (!own || own->isDriven)
            continue;
        const auto other = std::find_if(targets.begin(), targets.end(), [&](const Target& target) {
            return target.isDriven && almostEqual(target.position, own->position) && !wasDriven(target);
        });
        if (other != targets.end())
            *weak->getWitnessRefForWrite(evaluator, i)->getGeomRefForWrite(0) = other->ref;
    }
}

// After a side was moved, another plane may be closer to it than the one from which it is measured.
bool isBesideAnother(const LinearConstraint& weak, const std::vector<Target>& targets, const XYZ& normal) {
    ElementEvaluator evaluator(&weak);
    const Target* own = nullptr;
    std::optional<double> side;
    for (int i = 0; i < weak.getNumWitnessRefs(evaluator); ++i) {
        const GeomRef* ref = weak.getWitnessRef(evaluator, i)->getDefiningGeomRef();
        const auto* curve = ref ? weak.getDocument()->getElementAs<CurveElem>(ref->getElementId()) : nullptr;
        double position = 0;
        if (const Target* target = findTarget(targets, ref))
            own = target;
        else if (curve && asKindOf<GArc>(curve->getCurve()))
            side = findPlaceOfEnd(*curve->getCurve(), ref->getSubTag() == 1, weak.getDimDir());
        else if (ref &&
                 !getPositionAlongDir(weak.getDocument(), GeomSegInPlaneRef(*ref), weak.getDimDir(), normal, &position))
            side = position;
    }
    return own && side &&
           std::abs(findNearest(targets, *side).position - *side) < std::abs(own->position - *side) - kJoinDistance;
}

// Adds dimensions along an axis of the sketch for everything that isn't constrained yet, to the nearest targets.
Err measureFreeEnds(const VarSketch& sketch, SketchEquations* equations, int axis, const std::vector<Target>& targets) {
    if (targets.empty())
        return Err_Success;
    const XYZ dir = equations->getAxis(axis);
    std::vector<SketchEquations::Curve> curves = equations->getCurves();
    const auto isOnTarget = [&](double position) {
        return almostEqual(findNearest(targets, position).position, position);
    };
    const std::optional<SketchHinge> hinge = findHinge(sketch, dir);
    const auto isAtHinge = [&](double position) { return hinge && almostEqual(position, hinge->position); };
    // Otherwise, an edge at the hinge moves with the sketch's plane. Other planes may be there by chance.
    const auto isOnHingePlane = [&](double position) {
        return isOnTarget(position) && hinge->planes.contains(findNearest(targets, position).ref.getElementId());
    };
    // Lines perpendicular to the direction come first, because outside constraints hold them as a whole, not just an
    // end of an adjoining line. Those on a plane come before the others, which may be labelled from them, and those at
    // a hinge before all.
    const auto others = std::stable_partition(curves.begin(), curves.end(), [&](const SketchEquations::Curve& curve) {
        return equations->isAcross(curve.element, dir);
    });
    std::stable_sort(curves.begin(), others, [&](const SketchEquations::Curve& a, const SketchEquations::Curve& b) {
        const auto getRank = [&](const SketchEquations::Curve& curve) {
            const double position = vecDot(curve.element->getCurve()->getEnd(0), dir);
            return isAtHinge(position) ? 0 : isOnTarget(position) ? 1 : 2;
        };
        return getRank(a) < getRank(b);
    });
    for (const SketchEquations::Curve& curve : curves)
        for (int end = 0; end < 2; ++end) {
            const SketchEquations::Row row = equations->along(equations->jointOf(curve.tag, end), dir);
            const double position = vecDot(curve.element->getCurve()->getEnd(end), dir);
            if (equations->system().add(row, position) != LinearSystem::Outcome::Added ||
                (isAtHinge(position) && !isOnHingePlane(position)))
                continue;
            GeomRef ref = curve.element->getWholeElementGeomRef();
            if (!equations->isAcross(curve.element, dir))
                ref.setSubTag(end);
            const Target& target = findNearest(targets, findPlaceOfEnd(*curve.element->getCurve(), end, dir));
            LinearConstraint* weak = LinearConstraint::create(sketch.getDocument(), {target.ref, ref}, dir,
                                                              sketch.getNorm(), sketch.getId());
            if (!weak)
                return Err_Failure;
            weak->setWeak(true);
        }
    return Err_Success;
}

}  // namespace

Err updateAutomaticDimensions(const VarSketch& sketch, const FamilyBase& family, bool areMoved,
                              SketchEquations* equations) {
    ADocument* doc = sketch.getDocument();
    equations->keepDirections();
    for (const auto firmness : {SketchEquations::Held, SketchEquations::Free})
        for (const LinearConstraint* dimension : equations->getDimensions())
            if (!dimension->isWeak())
                equations->addDimension(dimension, firmness);

    const kvo::Set<ElementId> driven = findDrivenPlanes(doc, &family, Ties::All);
    std::optional<kvo::Set<ElementId>> drivenBefore;  // rarely needed
    const auto wasDriven = [&](const Target& target) {
        if (!drivenBefore)
            drivenBefore = findDrivenPlanes(doc, &family, Ties::Earlier);
        return drivenBefore->count(target.ref.getElementId()) != 0;
    };
    std::vector<Target> targetsOf[2];
    for (int axis = 0; axis < 2; ++axis)
        targetsOf[axis] = findTargets(doc, &family, driven, equations->getAxis(axis), sketch.getNorm());

    // Keep weak dimensions as long as they measure something that others don't.
    Arr<ElementId> redundant;
    for (const LinearConstraint* dimension : equations->getDimensions()) {
        if (!dimension->isWeak())
            continue;
        const std::vector<Target>& targets =
            targetsOf[vecsAreParallel(dimension->getDimDir(), equations->getAxis(1)) != 0];
        aimAtDriven(doc->getElementAs<LinearConstraint>(dimension->getId()), targets, wasDriven);
        if ((areMoved && isBesideAnother(*dimension, targets, sketch.getNorm())) ||
            !equations->addIfIndependent(dimension))
            redundant.push_back(dimension->getId());
    }

    for (int axis = 0; axis < 2; ++axis)
        if (const Err err = measureFreeEnds(sketch, equations, axis, targetsOf[axis]))
            return err;
    if (!redundant.empty())
        doc->deleteElementsAndChildren(redundant);
    return Err_Success;
}
