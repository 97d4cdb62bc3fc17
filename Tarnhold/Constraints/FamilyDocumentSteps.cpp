/*
 * Runs parts of a family's regeneration as steps and checks new constraints at commit. A step's
 * executeOrGetParents has two roles: with a parents list it names the atoms that must be up to
 * date first, and with null it does the work. Those atoms put the steps in order: driven
 * dimensions are redone before the driver is updated, and the reference planes are solved together
 * before single planes are moved by their stored offsets. The commit check tries out parameter
 * values on the planes, and the filter at the end limits which dependants a change to the family
 * reaches.
 */
#include "Constraints/FamilyDocumentSteps.h"

#include "Constraints/RefPlaneConstraints.h"
#include "Family/Family.h"
#include "Formex/Plane.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/Dimensions/UnlockConstraints.h"
#include "Kernova/Forms/GenSweep.h"
#include "Ostrel/DD.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/StdMessage.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Regeneration/ElementPropagationFilter.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "TovelDB/Transactions/RegisterCommitCheck.h"
#include "Wallix/HostObj.h"

#include <algorithm>

#define A_SOURCE "Elem\\FamRegen"

namespace {

// Turns off kFilter through isUsed, so that the rules below no longer restrict propagation.
DebugModes::DebugMode s_filterOff("FamilyPropagationFilterOff", 5, "Disable FamilyPropagationFilter");

// Shared by the step that solves the planes and the check at commit, so both report the same
// failure with the same resolution.
constexpr FailureDefinitionId kRefPlanesOverconstrained{"9CB66369-279D-468E-8F12-75C15665B956"};

const RegisterFailureDefinition kPlanesOverconstrained =
    defineFailure(kRefPlanesOverconstrained, FailureSeverity::Error, {"String_Family_ClinesOverconstrained", 6170})
        .addResolutionType(FailureResolutionType::UnlockConstraints, {"IDS_REGEN_CONSTR_UNSAT_CPTN", 8359},
                           &UnlockConstraints::s_GetARunTimeClass);

const RegisterFailureDefinition kLocksGiveWay =
    defineFailure(FamilyLocksGiveWay, FailureSeverity::Warning, {"String_Family_LocksGiveWay", 0});

// Asserts that the element exists but still returns null if it doesn't, so callers have to test
// the result.
template <class T>
T* getElementOf(const ControlledConstDocAccess& doc, ElementId id) {
    T* element = doc->getElementAs<T>(id);
    A_ASSERT(element);
    return element;
}

}  // namespace

// ---- The constraint system ----------------------------------------------------------------------------------------

Err RedoFamDrivenDimsStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* family = getElementOf<Family>(doc, getElementId());
    if (!family)
        return Err_Success;
    // An in-place family may act even if it is inaccessible to the user; other families have to be
    // accessible. The same condition governs the parents and the execution, so a step that won't
    // act asks for nothing.
    const bool mayAct = family->areDrivenDimsEnabled() &&
                        (family->isInPlace() || !isFamilyUserInaccessible(family->getId(), doc.getDocument()));
    if (parents) {
        if (mayAct)
            family->getDimDriverRedoParents(parents);
        return Err_Success;
    }
    // Reporting that nothing was done keeps dependants from being regenerated for a step that had
    // no effect.
    if (!mayAct) {
        setStepDidNothing();
        return Err_Success;
    }
    bool changed = false;
    if (Err result = family->redoFamDrivenDims(&changed))
        return result;
    if (!changed)
        return Err_Success;
    Owner<FailureMessage> failure(new FailureMessage(FamilyFailures::FamilyOverconstraint));
    failure->setRefsToShow(family->getId());
    // The new values are set after the execution by ChangedDrivenDimsCB, which holds the family's
    // id and looks the family up again.
    doc->postAfterExecutionCallback(Owner<AfterExecutionCallback>(new ChangedDrivenDimsCB(family->getId())),
                                    std::move(failure));
    // Stays set until the callback has updated the dimensions.
    family->setDrivenDimsUpdatePending(true);
    setStepDidNothing();  // dependants wait for the values, which the callback sets
    return Err_Success;
}

// Finishes what RedoFamDrivenDimsStep began. If the family has been deleted in the meantime, there
// is nothing to update and no pending state to clear, so this counts as success after a warning.
Err ChangedDrivenDimsCB::operator()(ADocument* doc) const {
    auto* family = doc->getElementAs<Family>(m_familyId);
    if (!family) {
        dbgWarn(__LINE__, A_SOURCE, "Invalid ChangedDrivenDimsCB", "", "5/19/2003");
        return Err_Success;
    }
    // The dimensions take their values first. Touching the atom then brings in the dependants that
    // the step held back, and the pending state is cleared last.
    family->updateDimsFromFamily();
    family->markAtomTouched(AtomType::DimsFromFamily);
    family->setDrivenDimsUpdatePending(false);
    return Err_Success;
}

Err UpdateFamDimDriverStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* family = getElementOf<Family>(doc, getElementId());
    if (!family)
        return Err_Success;
    // The condition may have changed since the step was added. The step then names no parents and
    // does nothing, and only an execution may report that it did nothing.
    if (!family->canUpdateFamDimDriver()) {
        dbgWarn(__LINE__, A_SOURCE, "Illegal UpdateFamDimDriverStep", "", "12/12/2003");
        if (!parents)
            setStepDidNothing();
        return Err_Success;
    }
    if (!parents) {
        family->updateFamDimDriver(getRegeneratingAtoms());
        return Err_Success;
    }
    // The driver reads the driven dimensions, so their redo has to come first.
    parents->append(Atom(AtomType::DrivenDimsRedo, family->getId()));
    ElementEvaluator evaluator;
    family->getDimDriverUpdateParents(evaluator, parents);
    return Err_Success;
}

// Has no work of its own when executed. It gathers the separate stages of the driven dimensions,
// so that whatever depends on this step waits for all of them.
Err UpdateFamDrivenDimsStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    const auto* family = getElementOf<Family>(doc, getElementId());
    if (!family || !parents)
        return Err_Success;
    for (int type :
         {AtomType::DrivenDimsRedo, AtomType::DimDriverUpdate, AtomType::DimsFromFamily, AtomType::DrivenDimsEval})
        parents->append(Atom(type, family->getId()));
    family->getDriverEvalParents(parents);
    return Err_Success;
}

// Adds the gathering step as soon as one of its own stages changes. The types have to match those
// that UpdateFamDrivenDimsStep lists as parents, or a change in one of them wouldn't bring the
// step in. Atoms of other elements and families without driven dimensions are ignored.
bool Family::propagateToUpdateFamDrivenDimsStep(const Atom& atom, RegenStepRepository* repository) {
    static constexpr int types[] = {AtomType::DrivenDimsRedo, AtomType::DimDriverUpdate, AtomType::DimsFromFamily,
                                    AtomType::DrivenDimsEval};
    if (!areDrivenDimsEnabled() || atom.getElementId() != getId() || !isOneOf(atom.getType(), types))
        return false;
    return !repository->addStep(Owner<RegenStep>(new UpdateFamDrivenDimsStep(getId())), getDocument());
}

// ---- Labels -------------------------------------------------------------------------------------------------------

// The answer, stored so that the contents are only searched once.
class HasLabeledDimensionsData : public IsAboutToDoNothingData {
    A_CLASS(HasLabeledDimensionsData)
public:
    explicit HasLabeledDimensionsData(bool hasLabels) : m_hasLabels(hasLabels) {}
    const bool m_hasLabels;
};
A_CLASS_DEF(HasLabeledDimensionsData, IsAboutToDoNothingData, A_KIND_ONLY)

bool HasLabeledDimensionsRegenStep::isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>*,
                                                       Owner<IsAboutToDoNothingData>* data) const {
    const auto* family = getElementOf<Family>(doc, getElementId());
    if (!family)
        return true;
    // Computing the answer means searching the contents, so it is handed on through data, if the
    // caller wants it, for the execution to use.
    const bool hasLabels = family->computeHasLabeledDimensions();
    if (data)
        *data = Owner<IsAboutToDoNothingData>(new HasLabeledDimensionsData(hasLabels));
    // If the stored flag is already right, the step can be skipped.
    return hasLabels == family->hasLabeledDimensions();
}

Err HasLabeledDimensionsRegenStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* family = getElementOf<Family>(doc, getElementId());
    if (!family)
        return Err_Success;
    if (parents) {
        // Whether there are labels depends on each dimension in the contents, so both the label
        // parameter and the label atom of each one are parents.
        for (const auto& [id, index] : family->getContents()) {
            if (!doc->getElementAs<Dimension>(id))
                continue;
            parents->append(Atom(AtomType::Param, id, DIM_LABEL));
            parents->append(Atom(AtomType::DimensionLabel, id));
        }
        return Err_Success;
    }
    const RegenStepExecutionData* execution = getRegenStepExecutionData();
    const auto* data = execution ? asKindOf<HasLabeledDimensionsData>(execution->getIsAboutToDoNothingData()) : nullptr;
    // Without data from isAboutToDoNothing, the contents are searched now.
    const bool hasLabels = data ? data->m_hasLabels : family->computeHasLabeledDimensions();
    // The flag is written only if it differs, which avoids a needless change to the family.
    if (hasLabels != family->hasLabeledDimensions())
        family->setHasLabeledDimensions(hasLabels);
    return Err_Success;
}

// ---- Reference planes ---------------------------------------------------------------------------------------------

void FamilyRefPlanesStep::getSolveParents(const ControlledDocAccess& doc, Arr<Atom>* parents) const {
    parents->append(Atom(AtomType::FamilyOrder, getElementId()));
    // Only the fixed planes are parents. The planes that the solve moves depend on its result
    // through UpdateRefPlaneFromFamilyStep, so listing them here would make a circle.
    for (ElementId plane : m_input.fixedRefPlanes)
        parents->append(Atom(AtomType::DatumPlane, plane));
    for (const auto& [dimensionId, index] : m_input.parentRefs) {
        const auto* dimension = doc->getElementAs<Dimension>(dimensionId);
        if (!dimension)
            continue;
        ElementEvaluator evaluator(dimension);
        // For dimensions with segment references, the atoms come from the element behind the
        // reference, in the plane of the dimension. Other dimensions let the reference name its
        // own atoms.
        if (const auto* withSegs = asKindOf<DimWithSegRefs>(dimension)) {
            const SegInPlaneRef* ref = WitnessRefOp::getWitnessRef<DimWithSegRefs>(evaluator, *withSegs, index);
            const GeomRef* gref = ref->getDefiningGeomRef();
            const Element* element = gref ? doc->getElement(gref->getElementId()) : nullptr;
            Plane plane;
            dimension->getDimPlane(&plane);
            if (element)
                element->getUnderlyingRefPlane(*ref, nullptr, &plane, nullptr, parents);
            // asKindOf gives null for an element that isn't a host, and the body atom is then left
            // out.
            if (const auto* host = asKindOf<HostObj>(element))  // the type's layers may have changed
                parents->append(host->getBodyAtom());
        } else if (const Ref* ref = dimension->getWitnessRef(evaluator, index)) {
            ref->addRefAtoms(parents, doc);
        }
    }
}

Err FamilyRefPlanesStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    if (parents) {
        getSolveParents(doc, parents);
        return Err_Success;
    }
    auto* family = getElementOf<Family>(doc, getElementId());
    kvo::Set<ElementId> dimsToUnlock, elemsToShow;
    if (!family)
        return Err_Success;
    // A true result means that the planes can't satisfy the constraints. A false one means that
    // they were positioned, though dimsToUnlock may still name locks that had to give way. Those
    // are worth a warning only during a family regeneration.
    if (!updateDatumPlanePositions(family, m_input, &dimsToUnlock, &elemsToShow, ElementId())) {
        if (family->inFamilyRegen() && !dimsToUnlock.empty())  // the type's values take precedence
            doc->postFailure(new FailureMessage(FamilyLocksGiveWay));
        return Err_Success;
    }
    Owner<FailureMessage> failure(new FailureMessage(kRefPlanesOverconstrained));
    failure->setRefsToShow(elemsToShow);
    // The user is offered to unlock the dimensions that the solver named, while the failure itself
    // shows the elements in elemsToShow.
    failure->addResolution(FailureResolutionType::UnlockConstraints, new UnlockConstraints(doc, dimsToUnlock));
    doc->postError(std::move(failure));
    return Err_Success;
}

bool UpdateRefPlaneFromFamilyStep::isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>*,
                                                      Owner<IsAboutToDoNothingData>*) const {
    auto* family = doc->getElementAs<Family>(m_familyId);
    if (!family) {
        dbgWarn(__LINE__, A_SOURCE, "No family", "", "7/28/2004");
        return true;
    }
    // This is a mere query, with null outputs and false as the last argument. The offset has to
    // remain stored, because the execution fetches it afterwards with true.
    return family->getAndClearDatumPlaneOffset(getElementId(), nullptr, nullptr, false) != Err_Success;
}

Err UpdateRefPlaneFromFamilyStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    if (parents) {
        // The offset is a result of the solve, so the family's RefPlaneSolve atom has to come
        // first.
        parents->append(Atom(AtomType::RefPlaneSolve, m_familyId));
        return Err_Success;
    }
    auto* plane = getElementOf<DatumPlane>(doc, getElementId());
    auto* family = getElementOf<Family>(doc, m_familyId);
    double offset = 0.0;
    Trf trf;
    // The first two tests have to come before the call, which needs the family. A nonzero result
    // means that no offset is waiting for this plane, and the plane stays where it is.
    if (!plane || !family || family->getAndClearDatumPlaneOffset(getElementId(), &offset, &trf, true))
        return Err_Success;
    // The plane is shifted along its normal first, and the remaining transformation is applied to
    // the shifted plane.
    moveDatumPlaneAlongNormal(plane, offset);
    // A transformation within the tolerance of the identity is left out, so the plane isn't
    // changed for nothing.
    if (!trf.isIdentity(kVecTolerance))
        plane->getMoveHelper()->transform(trf, nullptr);
    return Err_Success;
}

// ---- Constraints that leave a parameter no freedom -----------------------------------------------------------------

namespace {

// The constraints on a segment: a label (which also locks it), a lock, or an equality with its neighbours.
struct Hold {
    ElementId label;
    bool isLocked = false, isEqual = false;

    // A null dimension or a segment beyond its end gives a Hold without constraints. This lets a
    // new dimension, or one that gained segments, be compared with its former state.
    Hold(const Dimension* dimension, int seg) {
        ElementEvaluator evaluator(dimension);
        if (!dimension || seg >= dimension->getNumSegs(evaluator))
            return;
        // A label that doesn't lock its segment constrains nothing and isn't recorded.
        if (dimension->quilletProtoLockedWhenLabeled())
            label = dimension->getSegParamId(evaluator, seg);
        // A labelled segment isn't counted as locked as well, so that each segment has either a
        // label or a lock here.
        isLocked = !label.isValid() && dimension->isSegLocked(evaluator, seg);
        isEqual = dimension->isSegAmongEquals(evaluator, seg);
    }
    // Looks for constraints gained, not lost. Changing the label from one parameter to another
    // counts, and so does a new lock or equality; removing a label doesn't.
    bool isMoreThan(const Hold& before) const {
        return (label.isValid() && label != before.label) || (isLocked && !before.isLocked) ||
               (isEqual && !before.isEqual);
    }
};

// Segments are compared by index, and before is null if the dimension had no former state. All of
// its constraints then count as new.
bool holdsMoreThan(const Dimension* before, const Dimension& dimension) {
    ElementEvaluator evaluator(&dimension);
    for (int seg = 0; seg < dimension.getNumSegs(evaluator); ++seg)
        if (Hold(&dimension, seg).isMoreThan(Hold(before, seg)))
            return true;
    return false;
}

// Finds the new constraints that prevent the parameter from having any other value. Formulas follow the parameter; a
// formula that would contradict it fixes it anyway.
kvo::Set<ElementId> findFixingConstraints(Family* family, const RefPlaneSolveInput& input, ElementId paramId,
                                          const kvo::Set<ElementId>& added) {
    constexpr double kTrialStep = 1e-3;
    const ADocument* doc = family->getDocument();
    // The trial works on a copy, so the family's own parameters stay as they are.
    FamilyParams params(*family->getDefaultParams());
    ParamStorage value;
    StdMessage unused;
    // Only numbers can be moved by a small step, and a reporting parameter isn't set from outside,
    // so neither gives a result.
    if (params.isReportingParam(paramId) || params.getParam_(paramId, &value) != Err_Success ||
        value.getStorageType() != StorageTypeEnum::STU_DOUBLE)
        return {};
    // A value of 2.0 is tried as 2.001. If the planes can't follow even this small change, the
    // parameter isn't free.
    const ParamStorage tried(value.getDbl() + kTrialStep);
    // The value is read back after the formulas have run. If a formula resets 2.001 to 2.0, the
    // two differ: the formula fixes the parameter, not the new constraints, and nothing is
    // returned.
    if (params.setParam(paramId, tried) != Err_Success ||
        params.updateParamsForFormulas(doc, paramId, family->getId(), &unused) != Err_Success ||
        params.getParam_(paramId, &value) != Err_Success || value != tried)
        return {};
    const kvo::Set<ElementId> found = tryPlanesWithValues(family, input, params, added).contradicting;
    // If an older constraint is among the contradicting ones, the new ones aren't blamed. With 7
    // as the only new constraint, {7} is returned as it is, while {7, 9} gives an empty set.
    const bool wasHeld = std::any_of(found.begin(), found.end(), [&](ElementId id) { return !added.count(id); });
    return wasHeld ? kvo::Set<ElementId>() : found;
}

// Drawing such a constraint contradicts nothing; only the parameter's next value would.
void checkNewConstraints(ADocument* doc) {
    Family* family = getOwnerFamily(doc);
    if (!family || doc->isLoading() || !family->isParametric())
        return;
    // Has to be in place before the planes are classified, because the classification and the
    // trials below must treat labels as constraints.
    const FamilyBase::LabeledDimsAreAlwaysConstraintsSetter setter(family, true);  // as for the next value
    kvo::Set<ElementId> added;
    for (const auto& [id, before] : CommitRounds::getFormerElements(*doc)) {
        const auto* dimension = doc->getElementAs<LinearConstraint>(id);
        // Dimensions in a sketch and reference dimensions are left out, and so are those that
        // gained no constraint over their former state.
        if (dimension && !dimension->getSketchAnyId().isValid() && !dimension->isRefDim() &&
            holdsMoreThan(asKindOf<const Dimension>(before), *dimension))
            added.insert(id);
    }
    if (added.empty())
        return;
    const RefPlaneSolveInput input = classifyFamRefPlanes(family, nullptr).solveInput;
    // A first trial with the current values shows whether the constraints agree now, and which
    // labels lie behind them.
    const PlaneTrial now = tryPlanesWithValues(family, input, *family->getDefaultParams(), added);
    if (!now.contradicting.empty())
        return;  // current contradictions are reported by the solver
    kvo::Set<ElementId> tooMany, concerned;
    // Only parameters related to those labels are tried, since each trial solves the planes again.
    FamilyParamsUtil::getRelatedParameters(family, now.labelsBehind, &concerned);
    // A constraint may fix several parameters; the set names it once.
    for (const ElementId paramId : concerned)
        tooMany.merge(findFixingConstraints(family, input, paramId, added));
    if (tooMany.empty())
        return;
    Owner<FailureMessage> failure(new FailureMessage(kRefPlanesOverconstrained));
    failure->setRefsToShow(tooMany);
    failure->addResolution(FailureResolutionType::UnlockConstraints, new UnlockConstraints(doc, tooMany));
    doc->postError(std::move(failure));
}
// Constructing this object registers the check, so it must remain although nothing refers to it.
const RegisterCommitCheck kNewConstraints(checkNewConstraints);

}  // namespace

// ---- Dependants of changes to the family itself -------------------------------------------------------------------

namespace {

// An empty list stands for all classes.
struct PropagationRule {
    // An atom type without a rule reaches no dependants except the classes that are always let
    // through.
    int atomType;
    std::initializer_list<const char*> classes;
};

// A new kind of dependant has to be added to the row of the atom it waits for, or it won't be
// regenerated. For example, RefPlaneSolve reaches DatumPlane and the classes derived from it, but
// not Dimension.
const PropagationRule kRules[] = {
    {AtomType::Finish, {"DisplacementElement", "ImportInstance", "Family"}},
    {AtomType::Appearance, {"DisplacementElement", "ImportInstance", "ElementGroup"}},
    {AtomType::Param, {}},
    {AtomType::PatternSource, {}},
    {AtomType::FamilyCategory, {}},
    {AtomType::FamilyParamsChanged, {}},
    {AtomType::FamilyOrder, {"Dimension", "VarSketch"}},
    {AtomType::RefPlaneSolve, {"DatumPlane"}},
    {AtomType::ElemName, {"Family", "FamilySymbol", "FamilyInstance", "FamilySurrogate"}},
    {AtomType::FamilyParamAdded, {"Family", "FamilySymbol"}},
    {AtomType::FamilyArrayCount, {"FamilySymbol", "Dimension", "BaseArray"}},
    {AtomType::DrivenDims, {"FamilySymbol", "Dimension", "GenSweep"}},
    {AtomType::DimsFromFamily, {"FamilySymbol", "VarSketch"}},
    {AtomType::Reserved237, {"ReferencePoint", "CurveElem"}},
    {AtomType::FamilyContents, {"ReferencePoint", "FamilySymbol"}},
    {AtomType::Reserved623, {"Dimension"}},
    {AtomType::FamilyTypesFinish, {}},
    {AtomType::FamilyReplica, {}},
    {AtomType::FamilyCopiedElements, {}},
    {AtomType::FamilyDocument, {}},
    {AtomType::Reserved1279, {}},
};

// Narrows propagation from a family in two stages: allowsPropagation judges by the class of the
// dependant, and concerns looks at the single element.
class FamilyPropagationFilter : public ElementPropagationFilter {
public:
    using ElementPropagationFilter::ElementPropagationFilter;
    bool isUsed() const override { return !s_filterOff; }

    bool allowsPropagation(const Atom& changed, const ARuntimeClass* dependantClass) const override {
        // These static tables are filled on the first call. kFilter itself is constructed during
        // static initialization, whose order across source files isn't fixed, so looking up
        // classes that early could miss some.
        static const Classes always = findClasses({"RebarShape"});
        static const kvo::Map<int, Classes> rules = findRules();
        // Tested before the rules, so these classes get changes of types that have no rule as
        // well.
        if (isDerivedFromAny(dependantClass, always))
            return true;
        const auto rule = rules.find(changed.getType());
        return rule != rules.end() && (rule->second.empty() || isDerivedFromAny(dependantClass, rule->second));
    }

    // Only driven dimensions and forms wait for the driven values.
    bool concerns(const Atom& changed, const Element& dependant) const override {
        // For other atom types, or if the family is gone, family is null and the dependant counts
        // as concerned.
        const auto* family = changed.getType() == AtomType::DrivenDims
                                 ? dependant.getDocument()->getElementAs<Family>(changed.getElementId())
                                 : nullptr;
        if (!family)
            return true;
        ElementEvaluator evaluator;
        // A dimension or sweep that isn't driven has nothing to wait for. Other classes that the
        // DrivenDims rule lets through, such as FamilySymbol, are concerned in any case.
        return asKindOf<Dimension>(&dependant) ? family->isDimDriven(evaluator, dependant.getId(), nullptr)
               : asKindOf<GenSweep>(&dependant)
                   ? family->areElemParamsDriven(dependant.getId(), nullptr, nullptr, nullptr)
                   : true;
    }

private:
    using Classes = Arr<const ARuntimeClass*>;

    // This is called for every dependant of a family, so class names are looked up only once.
    static kvo::Map<int, Classes> findRules() {
        kvo::Map<int, Classes> result;
        for (const PropagationRule& rule : kRules)
            result.emplace(rule.atomType, findClasses(rule.classes));
        return result;
    }
    static Classes findClasses(const std::initializer_list<const char*>& names) {
        Classes result;
        for (const char* name : names) {
            // A name that isn't found stays in the list as null. If it were dropped, a list with
            // one name would become empty and stand for all classes.
            result.append(ARuntimeClass::findClassByPersistentName(name));
            A_ASSERT(result.back());
        }
        return result;
    }
    // Derived classes match too, so a rule can name a base class. The null test passes over names
    // that weren't found.
    static bool isDerivedFromAny(const ARuntimeClass* itsClass, const Classes& bases) {
        return std::any_of(bases.begin(), bases.end(),
                           [&](const ARuntimeClass* base) { return base && itsClass->isDerivedFrom(base); });
    }
};

const FamilyPropagationFilter kFilter(Family::s_GetARunTimeClass());

// This upgrade was withdrawn, but documents that list it can still be opened.
const DDInit kObsoleteUpgrades([](DD& dd) { dd.addObsoleteUpgrade("203C8C3D-C9D0-4D94-BC1E-89AB9B208F9B"); });

}  // namespace
