// Keeps dimensions in step with the elements that they measure while a document is regenerated.
// RefreshDimensionStep names the atoms that a dimension depends on and later runs
// DimensionRefresh, which moves held elements in buildings and records new measurements where
// nothing fixes the value. In families, a drag leads to posted callbacks, which change parameters
// or planes in transactions of their own. Last of all, a settled check posts an error for
// constrained family dimensions that still miss their value.
#define A_SOURCE "Kernova\\DimensionSteps"
#include "Kernova/Dimensions/DimensionSteps.h"

#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/AngularDim.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Dimensions/HeldSegments.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/Dimensions/UnlockConstraints.h"
#include "Kernova/Forms/GenSweep.h"
#include "Kernova/Instances/Instance.h"
#include "Kernova/KernovaFailures.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/OutsideRefs.h"
#include "Kernova/Sketches/VarSketch.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamStorage.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/CallbackBeforeNextCall.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/RegisterSettledCheck.h"
#include "TovelDB/Transactions/Transaction.h"
#include "Wallix/HostObj.h"

#include <algorithm>
#include <array>

// Null for an element that has no document or belongs to no family, which DimensionRefresh takes
// to mean a building. The element itself must not be null.
FamilyBase* getFamilyOf(const Element* element) {
    ADocument* doc = element->getDocument();
    return doc ? doc->getElementAs<FamilyBase>(element->getFamilyId()) : nullptr;
}

bool isLooseElement(const Element* element) {
    if (const auto* line = asKindOf<CurveElem>(element))
        return !line->getSketchAnyId().isValid();
    return asKindOf<Instance>(element) ||
           (element && element->overloadedGetCreateSimilarCommand() == CoreId::CreateControlIcon);
}

// Takes the index of a reference, not of a segment. The helpers below that take a segment look at
// the references seg and seg + 1. Null if the reference has no geometry.
static const Element* getElement(const Dimension& dimension, int index) {
    ElementEvaluator evaluator(&dimension);
    const GeomRef* ref = dimension.getWitnessRef(evaluator, index)->getDefiningGeomRef();
    return ref ? dimension.getDocument()->getElement(ref->getElementId()) : nullptr;
}

bool hasLooseElement(const Dimension& dimension) {
    ElementEvaluator evaluator(&dimension);
    for (int i = 0; i < dimension.getNumWitnessRefs(evaluator); ++i)
        if (isLooseElement(getElement(dimension, i)))
            return true;
    return false;
}

bool hasPart(const Dimension& dimension) {
    ElementEvaluator evaluator(&dimension);
    for (int i = 0; i < dimension.getNumWitnessRefs(evaluator); ++i)
        if (asKindOf<Instance>(getElement(dimension, i)))
            return true;
    return false;
}

bool isWaitingForRoom(const Dimension& dimension) {
    const auto* sketch = dimension.getDocument()->getElementAs<VarSketch>(dimension.getSketchAnyId());
    return sketch && sketch->lacksRoom();
}

Err makeFamilyParametric(const Element* element) {
    FamilyBase* family = getFamilyOf(element);
    if (!family || family->isParametric())
        return Err_Success;
    family->setIsParametric(true);
    return family->updateFamilyContentsForChangedParametricity();
}

// An invalid paramId means that the segment has no label any more. With a valid one, an angle is
// first adapted to the value that the parameter already has, then the family takes over the
// dimension, and it becomes parametric last if it wasn't before.
Err updateFamilyForLabel(Element* element, int seg, ElementId paramId) {
    FamilyBase* family = getFamilyOf(element);
    if (!family)
        return Err_Success;
    if (!paramId.isValid()) {
        family->markAtomTouched(AtomType::FamilyParametricity);  // it may not need parameters any more
        return Err_Success;
    }
    ParamStorage value;
    if (auto* angle = asKindOf<AngularDim>(element);
        angle && family->getDefaultParams()->getParam_(paramId, &value) == Err_Success)
        angle->adaptToLabel(seg, value.getDbl());
    if (family->getDefaultParams()->lookup(paramId))
        family->updateFamilyFromDim(element, seg, true, true);  // a parameter without a value adopts the current one
    family->setContentOutdated(true);
    return makeFamilyParametric(element);
}

DrivenDimensionStep::DrivenDimensionStep(ElementId dimension) : RegenStep(AtomType::DimensionValue, dimension) {}

// Works in two ways: with parents, it only lists the atoms that must be up to date first; without,
// it does the update. A missing dimension or one outside a family needs neither.
Err DrivenDimensionStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    const auto* dimension = doc->getElementAs<Dimension>(getElementId());
    const FamilyBase* family = dimension ? getFamilyOf(dimension) : nullptr;
    if (!family)
        return Err_Success;
    if (parents) {
        parents->push_back(Atom(AtomType::DrivenDims, family->getId()));
        family->dimCanBeDriven(getElementId(), parents);
        return Err_Success;
    }
    ElementEvaluator evaluator(dimension);
    bool failed = false;
    setStepDidNothing(!family->updateDrivenDimension(evaluator, getElementId(), &getRegeneratingAtoms(), &failed));
    return Err_Success;
}

void postContradiction(ADocument* doc, const kvo::Set<ElementId>& dimensions) {
    Owner<FailureMessage> message(new FailureMessage(KernovaFailures::SketchConstraintsContradict));
    message->setRefsToShow(dimensions);
    message->addResolution(FailureResolutionType::UnlockConstraints, new UnlockConstraints(doc, dimensions));
    doc->postError(std::move(message));
}

namespace {

// Whether the measured value differs from the required one. Equal segments must match the previous segment.
bool isSegmentViolated(const Dimension& dimension, int seg) {
    ElementEvaluator evaluator(&dimension);
    double measured = 0.0, before = 0.0;
    // A nonzero Err means that the segment can't be measured, and this doesn't count as a
    // violation. After a true result, callers may therefore take it that measureSeg works for the
    // segment.
    if (dimension.measureSeg(seg, &measured))
        return false;
    if (isSegHeld(dimension, seg))
        return !almostEqual(measured, dimension.getSegValue(evaluator, seg));
    // With equal segments that aren't held and measure 1000, 1000 and 1200, just segment 2 is
    // violated. Segment 0 has no predecessor and can't be violated in this way.
    return seg > 0 && dimension.isSegAmongEquals(evaluator, seg) && !dimension.measureSeg(seg - 1, &before) &&
           !almostEqual(measured, before);
}

bool isBetweenPlanes(const Dimension& dimension, int seg) {
    return std::ranges::all_of(std::array{seg, seg + 1}, [&](int index) {
        const Element* element = getElement(dimension, index);
        return asKindOf<DatumPlane>(element) || asKindOf<HostObj>(element);  // the sample host
    });
}

bool isAtLooseElement(const Dimension& dimension, int seg) {
    return isLooseElement(getElement(dimension, seg)) || isLooseElement(getElement(dimension, seg + 1));
}

// The parameter that adopts the measured value. There is none if a loose element follows instead.
ElementId findAdoptingLabel(const Dimension& dimension, int seg) {
    ElementEvaluator evaluator(&dimension);
    return isAtLooseElement(dimension, seg) ? ElementId() : dimension.getSegParamId(evaluator, seg);
}

// The user has dragged something that a dimension in a family constrains. The labelled parameter adopts the new value,
// and other planes follow. A parameter with a formula keeps its value, and the dragged element moves back.
class FollowDraggedCallback : public CallbackBeforeNextCall {
public:
    // Keeps an id and copies of atoms, since the callback runs later, when the dimension may be
    // gone and the set of changes may no longer exist.
    FollowDraggedCallback(const Dimension& dimension, int seg, const kvo::Set<Atom>& changed)
        : m_dimensionId(dimension.getId()), m_seg(seg) {
        const auto isOfSketch = [&](const Atom& atom) {
            return findSketchOf(dimension.getDocument()->getElement(atom.getElementId())).isValid();
        };
        // Of the changed atoms, only planes, instance transforms and curves of a sketch are kept.
        // Both takeValues and follow mark them again in their own transaction, so that the solver
        // leaves them where the user put them.
        for (const Atom& atom : changed)
            if (isOneOf(atom.getType(), {AtomType::DatumPlane, AtomType::InstanceTransform}) ||
                (atom.getType() == AtomType::Curve && isOfSketch(atom)))
                m_moved.push_back(atom);
    }
    Err operator()(ADocument* doc) const override {
        const auto* dimension = doc->getElementAs<Dimension>(m_dimensionId);
        FamilyBase* family = dimension ? getFamilyOf(dimension) : nullptr;
        ElementEvaluator evaluator(dimension);
        // Everything is checked again, because by now the dimension may be deleted, have fewer
        // segments or already measure its value.
        if (!family || m_seg >= dimension->getNumSegs(evaluator) || !isSegmentViolated(*dimension, m_seg))
            return Err_Success;
        // First, all violated labels adopt their measurements together. A successful commit is not
        // enough: the segment is measured again, because it may still be off.
        if (takeValues(family, measureLabels(*family)) && !isSegmentViolated(*dimension, m_seg))
            return Err_Success;
        // A labelled segment is now tried alone. For one without a label, the labelled segments of
        // the family go first, and only if it still doesn't fit are the planes solved with the
        // parameters as they are.
        if (findAdoptingLabel(*dimension, m_seg).isValid())
            return follow(family, *dimension, m_seg);
        const Err err = followLabels(family);
        return err || !isSegmentViolated(*dimension, m_seg) ? err : follow(family, *dimension, m_seg);
    }
    bool replaces(const AfterExecutionCallback& earlier) const override {
        // The cast requires earlier to be of this class too. Callbacks for different segments of
        // one dimension don't replace each other, as each segment may need its own label to adopt
        // a value.
        const auto& other = static_cast<const FollowDraggedCallback&>(earlier);
        return other.m_dimensionId == m_dimensionId && other.m_seg == m_seg;
    }

private:
    // The current measurements of all labels next to the dragged planes. If several belong to one parameter, the
    // segment that triggered the callback wins.
    kvo::Map<ElementId, ParamStorage> measureLabels(const FamilyBase& family) const {
        const ADocument* doc = family.getDocument();
        kvo::Map<ElementId, ParamStorage> values;
        const auto add = [&](const Dimension& dimension, int seg) {
            const ElementId label = findAdoptingLabel(dimension, seg);
            double measured = 0.0;
            if (label.isValid() && isSegmentViolated(dimension, seg) &&
                dimension.measureSeg(seg, &measured) == Err_Success)
                values.emplace(label, ParamStorage(measured));
        };
        // emplace keeps the first entry, so this segment must be added before the loop. If it
        // measures 900 and another segment with the same parameter measures 950, the parameter
        // gets 900. The loop meets this segment again, without effect.
        add(*doc->getElementAs<Dimension>(m_dimensionId), m_seg);
        for (ElementId id : doc->getElementTable().getIds(Dimension::s_GetARunTimeClass())) {
            const auto* dimension = doc->getElementAs<Dimension>(id);
            ElementEvaluator evaluator(dimension);
            if (dimension->getFamilyId() == family.getId() && !dimension->getSketchAnyId().isValid())
                for (int seg = 0; seg < dimension->getNumSegs(evaluator); ++seg)
                    add(*dimension, seg);
        }
        return values;
    }
    // All values are set at once, because a parameter that still had its old value would hold a plane in place. Returns
    // false if one is refused, for instance because of a formula.
    bool takeValues(FamilyBase* family, const kvo::Map<ElementId, ParamStorage>& values) const {
        ADocument* doc = family->getDocument();
        Transaction change({A_SOURCE, __LINE__}, doc, AString());
        for (const Atom& moved : m_moved)
            doc->markAtomTouched(moved);  // keeps the family's solver from moving it back
        return !values.empty() && family->setValues(values) == Err_Success && change.commit() == Err_Success;
    }

    // Sets those values one by one that can be set.
    Err followLabels(FamilyBase* family) const {
        const ADocument* doc = family->getDocument();
        for (ElementId id : doc->getElementTable().getIds(Dimension::s_GetARunTimeClass())) {
            const auto* dimension = doc->getElementAs<Dimension>(id);
            if (dimension->getFamilyId() != family->getId() || dimension->getSketchAnyId().isValid())
                continue;
            ElementEvaluator evaluator(dimension);
            // Each segment is tested just before its turn, since an earlier follow may have
            // settled it, for instance through a shared parameter. The first error ends the loop.
            for (int seg = 0; seg < dimension->getNumSegs(evaluator); ++seg)
                if (findAdoptingLabel(*dimension, seg).isValid() && isSegmentViolated(*dimension, seg))
                    if (const Err err = follow(family, *dimension, seg))
                        return err;
        }
        return Err_Success;
    }
    Err follow(FamilyBase* family, const Dimension& dimension, int seg) const {
        ADocument* doc = family->getDocument();
        Transaction change({A_SOURCE, __LINE__}, doc, AString());
        for (const Atom& moved : m_moved)
            doc->markAtomTouched(moved);  // keeps the family's solver from moving it back
        const ElementId label = findAdoptingLabel(dimension, seg);
        double measured = 0.0;
        // The result isn't tested, so follow needs a segment that can be measured. Otherwise
        // measured would stay 0.0 and the label would be given that.
        dimension.measureSeg(seg, &measured);
        if ((label.isValid() ? family->setValue(label, measured) : family->applyDefaultParams()) == Err_Success)
            return change.commit();
        // The value was refused, for instance because of a formula. The rollback comes first, so
        // that applyDefaultParams starts from the state before this attempt and moves the dragged
        // element back.
        change.rollBack();
        return family->applyDefaultParams();
    }

    ElementId m_dimensionId;
    int m_seg;
    Arr<Atom> m_moved;  // planes, parts and outlines
};

// The user has dragged planes that define the hinge of an angle. The plane that rotates about it follows.
class FollowHingeCallback : public CallbackBeforeNextCall {
public:
    FollowHingeCallback(ElementId family, const Arr<ElementId>& hingePlanes)
        : m_familyId(family), m_hingePlanes(hingePlanes) {}
    Err operator()(ADocument* doc) const override {
        auto* family = doc->getElementAs<FamilyBase>(m_familyId);
        Transaction change({A_SOURCE, __LINE__}, doc, AString());
        for (const ElementId plane : m_hingePlanes)
            doc->markAtomTouched(Atom(AtomType::DatumPlane, plane));  // the family's solver starts from these
        const Err err = family ? family->applyDefaultParams() : Err_Success;
        return err ? err : change.commit();
    }

private:
    ElementId m_familyId;
    Arr<ElementId> m_hingePlanes;
};

// Whether planes that define the hinge of an angle have moved, but not the plane that rotates about it.
bool isHingeDragged(const Dimension& dimension, const kvo::Set<Atom>& moved) {
    // If the rotating plane has moved as well, it doesn't have to follow any more, so the result
    // is false. Dimensions other than angles have no hinge and give false too.
    const auto* angle = asKindOf<AngularDim>(&dimension);
    const auto isMoved = [&](ElementId plane) { return moved.count(Atom(AtomType::DatumPlane, plane)) != 0; };
    return angle && std::ranges::any_of(angle->getHingePlanes(), isMoved) && !isMoved(angle->getRotatingPlane(0));
}

// Whether the open transaction has changed the dimension or an element that it refers to.
bool isConcerned(const Dimension& dimension, const FormerElements& former) {
    ElementEvaluator evaluator(&dimension);
    const auto isChanged = [&](int index) {
        const GeomRef* ref = dimension.getWitnessRef(evaluator, index)->getDefiningGeomRef();
        return ref && former.count(ref->getElementId());
    };
    bool isAny = former.count(dimension.getId()) != 0;
    for (int i = 0; !isAny && i < dimension.getNumWitnessRefs(evaluator); ++i)
        isAny = isChanged(i);
    return isAny;
}

// Once everything else has been updated, constrained segments in a family must measure their nominal value. If one
// doesn't, something else holds the same element, such as a second dimension at the top of a board.
void refuseContradictions(ADocument* doc) {
    const FamilyBase* family = doc->getOwnerFamilyBase();
    if (!family || doc->isLoading())
        return;
    const FormerElements former = CommitRounds::getFormerElements(*doc);
    for (ElementId id : doc->getElementTable().getIds(LinearConstraint::s_GetARunTimeClass())) {
        const auto* dimension = doc->getElementAs<LinearConstraint>(id);
        // Dimensions in sketches are skipped, and so are those that the transaction doesn't touch:
        // an old contradiction elsewhere doesn't stop an unrelated change.
        if (dimension->getFamilyId() != family->getId() || dimension->getSketchAnyId().isValid() ||
            !dimension->isConstraint() || !isConcerned(*dimension, former))
            continue;
        ElementEvaluator evaluator(dimension);
        for (int seg = 0; seg < dimension->getNumSegs(evaluator); ++seg)
            if (isSegmentViolated(*dimension, seg)) {
                postContradiction(doc, {id});
                break;
            }
    }
}
// Registers the check during static initialisation. It takes the last turn because a value that is
// still about to be corrected would look like a contradiction, and it declares no changes because
// it just posts errors.
const RegisterSettledCheck kRefuseContradictions(refuseContradictions, RegisterSettledCheck::Changes::Nothing,
                                                 RegisterSettledCheck::Turn::Last);

// Updates a dimension after the elements that it refers to have changed.
class DimensionRefresh {
public:
    DimensionRefresh(Dimension* dimension, const kvo::Set<Atom>& regenerating)
        : m_dimension(*dimension),
          m_doc(dimension->getDocument()),
          m_evaluator(dimension),
          m_regenerating(regenerating),
          m_family(getFamilyOf(dimension)),
          m_isInSketch(dimension->getSketchAnyId().isValid()),
          m_isOfOwner(m_family && m_family->getId() == m_doc->getOwnerFamilyId() && !m_isInSketch),
          m_takesValues(m_family && regenerating.count(Atom(AtomType::FamilyOrder, m_family->getId())) != 0) {}

    // The order matters: held lines are turned first, then the dimension follows its references,
    // and only then are segments settled or measured, so that the values belong to the updated
    // dimension.
    void run() {
        for (int seg = 0; m_family && seg < m_dimension.getNumSegs(m_evaluator); ++seg)
            turnHeldLine(m_dimension, seg);
        m_isSolved = m_isOfOwner && m_doc->getRegenStepRepository()->isAtomTouched(
                                        Atom(AtomType::FamilyOrder, m_family->getId()), m_doc);
        // Nothing is followed or measured now, so an angle taken with the hinge moved and the
        // rotating plane still in its old place isn't recorded. The callback moves that plane
        // later.
        if (m_isOfOwner && !m_isSolved && isHingeDragged(m_dimension, m_regenerating)) {
            post(new FollowHingeCallback(m_family->getId(), asKindOf<AngularDim>(&m_dimension)->getHingePlanes()));
            return;
        }
        m_dimension.followReferences();
        // A sketch without room keeps its curves while the planes move. The distances that it had before bring it back
        // into shape later.
        if (isWaitingForRoom(m_dimension))
            return;
        // Each segment ends in one of three ways: settled ones keep their value, driven ones leave
        // it to the family, and the rest record what they measure. settleSegment must be called
        // for each, because it may also move elements or post a callback.
        for (int seg = 0; seg < m_dimension.getNumSegs(m_evaluator); ++seg)
            if (!settleSegment(seg) && !isDriven(seg))
                measure(seg);
    }

private:
    // Returns false if the segment only measures. In buildings, moves what a constrained segment holds.
    bool settleSegment(int seg) {
        const bool isHeld = isSegHeld(m_dimension, seg);
        // In a sketch, only a held segment of a family that isn't taking new values goes on from
        // here. The others need no move and no callback.
        if (m_isInSketch && (m_takesValues || !m_family || !isHeld))
            return isHeld;
        // If moveToSegValue returns false, run() measures the segment, so its value shows the
        // distance that is really there.
        if (!m_family)
            return isHeld && moveToSegValue(m_dimension, seg, m_regenerating);
        if (mayFollowDragged(seg) && isSegmentViolated(m_dimension, seg))
            post(new FollowDraggedCallback(m_dimension, seg, m_regenerating));
        // This is true even if the segment is violated: measuring it now would overwrite the value
        // that the posted callback compares with.
        return isHeld;
    }
    bool mayFollowDragged(int seg) {
        // While the family takes new values, a difference at a loose element comes from those and
        // not from a drag, so nothing is posted.
        if (isAtLooseElement(m_dimension, seg))
            return !m_takesValues && (m_family->getId() == m_doc->getOwnerFamilyId() || m_family->isInPlace());
        // A labelled segment must be held, and the dimension's value must not be regenerating
        // itself, or the old measurement could replace a value that was just set. An unlabelled
        // one needs planes or hosts at both ends and a solver that hasn't placed the planes yet.
        return m_isOfOwner &&
               (m_dimension.getSegParamId(m_evaluator, seg).isValid()
                    ? isSegHeld(m_dimension, seg) && !m_regenerating.count(Dimension::valueAtom(m_dimension.getId()))
                    : !m_isSolved && isBetweenPlanes(m_dimension, seg));
    }
    // Just asks whether the family can evaluate the segment. The value is dropped, because
    // DrivenDimensionStep takes care of updating it.
    bool isDriven(int seg) const {
        double driven = 0.0;
        return m_family &&
               m_family->evalDrivenDimSeg(m_dimension.getId(), seg, &driven, nullptr, nullptr) == Err_Success;
    }
    void measure(int seg) {
        double measured = 0.0;
        // Writes only if the difference exceeds the tolerance of almostEqual, so rounding alone
        // doesn't change the dimension.
        if (m_dimension.measureSeg(seg, &measured) == Err_Success &&
            !almostEqual(measured, m_dimension.getSegValue(m_evaluator, seg)))
            m_dimension.writeMeasuredValue(seg, measured);
    }
    void post(AfterExecutionCallback* callback) const {
        m_doc->postAfterExecutionCallback(Owner<AfterExecutionCallback>(callback), nullptr);
    }

    Dimension& m_dimension;
    ADocument* m_doc;
    ElementEvaluator m_evaluator;
    const kvo::Set<Atom>& m_regenerating;
    const FamilyBase* m_family;
    // m_isOfOwner is initialised from m_doc, m_family and m_isInSketch, so it must stay declared
    // after them.
    const bool m_isInSketch, m_isOfOwner;
    const bool m_takesValues;  // the family is being regenerated with new values
    bool m_isSolved = false;   // the solver has already placed the planes as well as it can
};

// Whatever the refresh reads must be named here, or the step could run before that is up to date.
void addParentsOf(const Dimension& dimension, const ControlledDocAccess& doc, Arr<Atom>* parents) {
    parents->push_back(Dimension::valueAtom(dimension.getId()));
    if (dimension.getOwnerDBViewId().isValid())
        parents->push_back(Atom(AtomType::Param, dimension.getOwnerDBViewId()));
    ElementEvaluator evaluator(&dimension);
    for (int i = 0; i < dimension.getNumWitnessRefs(evaluator); ++i) {
        const Ref* ref = dimension.getWitnessRef(evaluator, i);
        ref->addPositionAtoms(parents, doc);
        // Free dimensions to walls, slabs and beams are measured on the finished solid.
        const Element* element = doc->getElement(ref->getDefiningGeomRef()->getElementId());
        if (element && (element->getCurveDriver() || asKindOf<HostObj>(element)) &&
            !dimension.getSketchAnyId().isValid())
            parents->push_back(Atom(AtomType::Finish, element->getId()));
    }
    // The hinge planes come from the angle itself and not from its witness references.
    // isHingeDragged looks for these same atoms among the regenerating ones.
    if (const auto* angle = asKindOf<AngularDim>(&dimension))
        for (const ElementId plane : angle->getHingePlanes())
            parents->push_back(Atom(AtomType::DatumPlane, plane));
}

}  // namespace

RefreshDimensionStep::RefreshDimensionStep(ElementId dimension) : RegenStep(AtomType::DimensionRefs, dimension) {}

// With parents it declares, without them it refreshes, as in DrivenDimensionStep. A dimension that
// no longer exists is not an error.
Err RefreshDimensionStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* dimension = doc->getElementAs<Dimension>(getElementId());
    if (dimension && parents)
        addParentsOf(*dimension, doc, parents);
    else if (dimension)
        DimensionRefresh(dimension, getRegeneratingAtoms()).run();
    return Err_Success;
}
