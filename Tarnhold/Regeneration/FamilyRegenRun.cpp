/*
 * Rebuilds the content of a family for given parameter values by regenerating the document several
 * times in a fixed order. The entries prepare the family and its options, and then a
 * FamilyRegenRun does the work: values are applied, groups are updated one by one, the whole
 * family follows, and arrays, tiles and handles are adjusted to the result. The passes share the
 * parameters, the element test and the list of groups, which an early pass may replace for the
 * later ones. A nested run, which tries out a type, reports refused values as errors, while a run
 * on the family itself goes on with a warning.
 */
#include "Regeneration/FamilyRegenRun.h"
#include "Adaptive/CutBorderTileGStep.h"
#include "Constraints/LooseElements.h"
#include "Family/Family.h"
#include "Family/FamilyMembers.h"
#include "Family/GridFamRef.h"
#include "Gathra/DLLAccess_Gathra.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/DLLAccess_Kernova.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Dimensions/DimensionSteps.h"
#include "Kernova/FamilyContent/FamMoveRestrictions.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/OutsideRefs.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/TopoSort.h"
#include "Ostrel/XYZ.h"
#include "Regeneration/FamTestFn.h"
#include "Regeneration/MoveRestrictionCollector.h"
#include "Regeneration/RegenTimer.h"
#include "Replico/DLLAccess_Replico.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ScopesWithoutEffect.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/FailureIds.h"
#include "TovelDB/Transactions/FailureMessage.h"
#include "Volumo/DividedSurface.h"

#include <algorithm>

#define A_SOURCE "Elem\\Family"

namespace {

// The passes overwrite the family's default parameters, so if `params` are these, they are copied first.
class FamilyParamsGuard {
public:
    // Compares addresses and not values. A caller that passes the family's own defaults gets a
    // copy, any other set is used directly, and null stays null.
    FamilyParamsGuard(const Family& family, const FamilyParams* params) : m_params(params) {
        if (params && params == family.getDefaultParams()) {
            m_copy = Owner<FamilyParams>(new FamilyParams(*params));
            m_params = m_copy.get();
        }
    }
    const FamilyParams* get() const { return m_params; }

private:
    // Points either to the caller's set or to m_copy. The guard must therefore live as long as the
    // pointer from get() is used.
    const FamilyParams* m_params;
    Owner<FamilyParams> m_copy;
};

// Curves and points of sketches have been placed in the first pass. If they were touched again, they would keep their
// position instead of following their planes.
bool isPlacedInSketch(ADocument* doc, const Atom& atom) {
    // For a point, only its position atom counts, and only if a sketch solver places it. Other
    // atoms of the same point may be touched again.
    if (const auto* point = doc->getElementAs<PointElement>(atom.getElementId()))
        return atom == point->getPointAtom() && point->getSketchSolver();
    // Other atoms of a sketch curve don't fix its position, so they are touched again as usual.
    if (!isOneOf(atom.getType(), {AtomType::Curve, AtomType::CurveElemEnds, AtomType::CurveEnd}))
        return false;
    const auto* curve = doc->getElementAs<CurveElem>(atom.getElementId());
    return curve && curve->getSketchSolver();
}

// Tells whether a dimension measures the distance between two of the family's outer reference
// planes, which is the size of the cell.
bool isBetweenOuterPlanes(const Family& family, const Dimension& dimension) {
    ElementEvaluator evaluator(&dimension);
    // A chain of several segments has no single distance that could be taken as the width or
    // height.
    if (dimension.getNumSegs(evaluator) != 1)
        return false;
    int numOuter = 0;
    for (const int end : {0, 1}) {
        const GeomRef* ref = dimension.getWitnessRef(evaluator, end)->getDefiningGeomRef();
        // Each end adds 1 if its reference is one of the outer planes. With planes 11 and 12, a
        // dimension from 11 to 12 gives 2 and is accepted, while one from 11 to an inner line
        // gives 1 and isn't. An end without a defining reference adds nothing.
        for (int i = 0; ref && i < family.getNumDummyRefs(); ++i)
            numOuter += family.getDummyRefId(i) == ref->getElementId();
    }
    return numOuter == 2;
}

// The cell of a curtain grid determines the width and height of its panel. Parameters that label these distances are
// therefore measured, so that formulas follow. This only applies to the trial run of a type.
FamilyParams measureOuterPlanes(Family* family, const FamilyParams& given) {
    // The caller's values stay as they are; the changes go into this copy, which is returned.
    FamilyParams params(given);
    for (const ElementId id : params.listFamParams(true, true)) {
        if (Dimension* dimension = findSizeOfCell(*family, id)) {
            params.setReportingParam(id, true);
            // The family's own set gets the mark as well, because it's consulted independently of
            // the copy. From then on, findSizeOfCell no longer returns a dimension for this
            // parameter.
            family->getDefaultParamsForWrite()->setReportingParam(id, true);
            ElementEvaluator evaluator(dimension);
            dimension->setSegLocked(evaluator, 0, false);  // otherwise it would keep the value of the label
        }
    }
    return params;
}

// The step goes into the repository that is current at the time of the call. Family::regen
// therefore calls this only after it has changed to its own repository.
void addOrderingStep(ADocument* doc, ElementId familyId) {
    doc->getRegenStepRepository()->addStep(new DoNothingStep(AtomType::FamilyOrder, familyId), doc);
}

}  // namespace

// Returns the dimension whose label is this parameter, if it spans the cell, and otherwise null.
Dimension* findSizeOfCell(const Family& family, ElementId paramId) {
    const FamilyParams& params = *family.getDefaultParams();
    // A value that comes from a formula can't be measured as well, and a reporting parameter is
    // measured already.
    if (params.getExpression(paramId) || params.isReportingParam(paramId))
        return nullptr;
    Arr<ElementId> labeled;
    DLLAccess_Kernova::getInstance().getLabeledElems(family.getDocument(), paramId, family.getId(), &labeled);
    // With no labeled element there is nothing to measure, and with two or more it wouldn't be
    // clear which one determines the value.
    auto* dimension = labeled.size() == 1 ? family.getDocument()->getElementAs<Dimension>(labeled[0]) : nullptr;
    return dimension && isBetweenOuterPlanes(family, *dimension) ? dimension : nullptr;
}

// ---- Entries ------------------------------------------------------------------------------------------------------

Err Family::applyParams(ADocument* doc, ElementId familyId, const FamilyParams& params, const ElemRecIterTest* test,
                        const OwnerArr<const CurveSegInPlaneRef>* fixedCurves) {
    auto* family = doc->getElementAs<Family>(familyId);
    if (!A_ASSERT(family))
        return Err_Failure;
    // The caller may pass the family's own defaults, which the assignment below writes to.
    const FamilyParamsGuard guarded(*family, &params);
    // Failures caused by the previous values no longer apply.
    const DocFailures::StepScope messages(*doc->getFailures(), Atom(AtomType::FamilyParamsChanged, familyId));
    RegenStepRepository* repository = doc->getRegenStepRepository();
    const bool isOwner = doc->getOwnerFamilyId() == familyId;
    // If the document belongs to this family, the id already set in the repository is set again,
    // so nothing changes. Otherwise this family is entered until the function returns.
    const auto regenerating =
        repository->regeneratingFamilyIdSetter(isOwner ? repository->getRegeneratingFamilyId() : familyId);
    family->getDefaultParamsForWrite()->assign(*guarded.get());
    // On an error, the content keeps its outdated mark and the views aren't updated.
    if (const Err result = doFamilyRegen(doc, familyId, guarded.get(), test, fixedCurves))
        return result;
    // With a test, perhaps only part of the elements has been regenerated, so the mark is left as
    // it is.
    if (!test)
        family->setContentOutdated(false);
    doc->updateAllViews(nullptr, 0);
    return Err_Success;
}

Err Family::doFamilyRegen(ADocument* doc, ElementId familyId, const FamilyParams* params, const ElemRecIterTest* test,
                          const OwnerArr<const CurveSegInPlaneRef>* fixedCurves) {
    auto* family = doc->getElementAs<Family>(familyId);
    if (!A_ASSERT(family))
        return Err_Failure;
    // This function can also be called directly with the family's defaults, without the guard in
    // applyParams. Null is allowed and means that no values are given.
    const FamilyParamsGuard guarded(*family, params);
    addOrderingStep(doc, familyId);
    // References that are frozen during the regeneration don't move by themselves. Touching their
    // elements makes what depends on them follow. Curve-driven families are left out, as are
    // references whose element no longer exists.
    for (int i = 0; i < family->getNumDummyRefs() && !family->isCrvDriven(); ++i) {
        const FamilyRef* ref = family->getDummyRef(i);
        const Element* element = ref ? doc->getElement(ref->getRefId()) : nullptr;
        if (element && ref->isFrozenInFamRegen())
            markAllAtomsTouched(element, doc, nullptr);
    }
    FamilyRegenOptions options;
    options.test = test;
    options.fixedCurves = fixedCurves;
    options.touchChangedOnly = true;
    return FamilyRegenRun(doc, family, guarded.get(), options).run();
}

// Tries out the family for one type, with the references of that type. It works with a repository
// of its own, and can also report which moves are restricted and which references have been
// flipped.
Err Family::regen(ADocument* doc, ElementId familyId, const FamilyParams& params, const OwnerArr<FamilyRef>& refs,
                  FamMoveRestrictions* restrictions, kvo::Set<GeomRef>* flippedRefs, BoolCallback* timeout,
                  bool touchChangedOnly) {
    const EarlierCalls::Whole scope;
    const AllowUnplacedElemAccess access(doc);
    RegenTimer timer("FSRT:Family::regen");
    auto* family = doc->getElementAs<Family>(familyId);
    if (!A_ASSERT(family))
        return Err_Failure;
    // The steps of this run are kept apart from those waiting in the document, whose repository is
    // current again at the end of the scope.
    const RegenStepRepositorySwapper swapper(doc);
    // Must follow the swap, because the id is set in the repository that is current now.
    const auto regenerating = doc->getRegenStepRepository()->regeneratingFamilyIdSetter(familyId);
    addOrderingStep(doc, familyId);
    family->updateRefs(refs);
    FamilyRegenOptions options;
    options.isNested = true;
    options.touchChangedOnly = touchChangedOnly;
    options.flippedRefs = flippedRefs;
    options.timeout = timeout;
    // One reference to a curtain grid is enough to have the size of the cell measured instead of
    // prescribed.
    const bool isInGrid =
        std::ranges::any_of(refs, [](const FamilyRef* ref) { return asKindOf<const GridSymbFamRef>(ref) != nullptr; });
    // Kept in a variable because the run holds only a pointer to it.
    const FamilyParams measured = isInGrid ? measureOuterPlanes(family, params) : FamilyParams();
    if (Err result = FamilyRegenRun(doc, family, isInGrid ? &measured : &params, options).run())
        return result == Err_RegenerationAborted ? result : Err_Failure;
    // The restrictions describe the finished content, so they are collected after the run and only
    // if the caller wants them.
    if (restrictions && collectMoveRestrictions(*family, refs, restrictions))
        return Err_Failure;
    timer.report();
    return Err_Success;
}

bool Family::useIncrementalRegen() const {
    return m_bHasAnyDummyRefs || !getDefaultParams()->listFamParams(false, true).empty();
}

// ---- The passes ---------------------------------------------------------------------------------------------------

FamilyRegenRun::FamilyRegenRun(ADocument* doc, Family* family, const FamilyParams* params,
                               const FamilyRegenOptions& options)
    : m_doc(doc), m_family(*family), m_params(params), m_options(options) {}

FamilyRegenRun::~FamilyRegenRun() = default;

// The order matters: each stage reads what the one before has left in the document, and the first
// error ends the run.
Err FamilyRegenRun::run() {
    const EarlierCalls::Whole scope;
    RegenTimer timer("FSRT:applyParamsAndRegen");
    const AllowUnplacedElemAccess access(m_doc);
    const FamilyBase::LabeledDimsAreAlwaysConstraintsSetter setter(&m_family, true);
    // Comes first because it reads the touched atoms from the repository, and the regenerations
    // below use these up.
    findDraggedElements();
    m_hasReporting = m_params && m_params->existReportingParam();
    const bool isManipulable = allowDirectManipulationOfFamilyParamsForFamily(&m_family);
    if (isManipulable) {
        // Called with true before the values are applied and with false after the last pass, so
        // that the two calls enclose the regenerations.
        if (Err result = m_family.updateForLooseLabeledDimensions(true, false))
            return result;
    }
    if (Err result = applyValues())
        return result;
    // A nested run without a test from the caller gets one of its own. It's made after the values
    // have been applied, and the pointer in the options refers to the object held by m_ownTest.
    if (!m_options.test && m_options.isNested) {
        m_ownTest = Owner<ElemRecIterTest>(new FamTestFn(&m_family));
        m_options.test = m_ownTest.get();
    }
    collectGroups();

    kvo::Set<Atom> touched;
    if (m_hasReporting || (!m_groups.empty() && !DebugModes::OldFamilyGroupPropagation)) {
        // The first pass uses up the touches that started this run. They are noted here and
        // repeated before the final pass, which would otherwise miss the original changes once the
        // values have been applied. Without a first pass the set stays empty, since the touches
        // are still waiting.
        m_doc->getRegenStepRepository()->visitAtoms([&](const Atom& atom) { touched.insert(atom); });
        if (Err result = runFirstPass())
            return result;
    }
    addOrderingStep(m_doc, m_family.getId());
    if (Err result = runGroupPasses())
        return result;
    // The group passes have prepared only members of groups; this covers the whole content.
    if (Err result = prepareElements(m_family.getContents().getIds()))
        return result;
    touchElementIdParamAtoms();
    for (const Atom& atom : touched)
        if (!isPlacedInSketch(m_doc, atom))
            m_doc->markAtomTouched(atom);
    if (Err result = runFinalPass())
        return result;
    // Each of these returns zero on success, so the first error stops the others. Whatever the
    // error was, the caller gets Err_Failure.
    if (runArrayPass() || runTilePass() || runHandlePass())
        return Err_Failure;
    if (isManipulable) {
        if (Err result = m_family.updateForLooseLabeledDimensions(false, false))
            return result;
        // The update above may have changed dimensions, so the content is brought in line with
        // them once more.
        if (Err result = regenerateForParams({}, false))
            return result;
    }
    // The reported values are read last, when nothing moves the geometry any more. Null stands
    // here where the first pass gives its own set of parameters.
    if (m_hasReporting)
        m_family.updateReportingParamFromDim(nullptr);
    timer.report();
    return Err_Success;
}

void FamilyRegenRun::findDraggedElements() {
    // In a nested run nobody is dragging anything, so the set stays empty.
    if (m_options.isNested)
        return;
    m_doc->getRegenStepRepository()->visitAtoms([&](const Atom& atom) {
        if (!isOneOf(atom.getType(), {AtomType::InstanceTransform, AtomType::Curve}))
            return;
        const Element* element = m_doc->getElement(atom.getElementId());
        // A loose element is noted itself, anything else through its sketch, because the curves of
        // a sketch are placed together.
        m_draggedElements.insert(isLooseElement(element) ? atom.getElementId() : findSketchOf(element));
    });
}

// A type can't be made with values that its content refuses. The family itself keeps its shape, with a warning.
Err FamilyRegenRun::applyValues() {
    ElementId refused;
    // Returns the first error and, in refused, the parameter it concerns.
    const Err result = PEP::applyToFamElems(m_doc, &m_family, &refused);
    if (!result)
        return Err_Success;
    // If the parameter has no definition, there is no name to show and no message is posted, but
    // the result is the same.
    if (const ParamDef* definition = getParamDef(m_doc, refused)) {
        Owner<FailureMessage> failure(new FailureMessage(FamilyFailures::InvalidParameterValue));
        failure->setMessageString(definition->getName());
        // The text is taken from the original failure before that is replaced, so the warning
        // gives the same reason without stopping the user.
        if (!m_options.isNested) {
            const AString reason = failure->getDescriptionText();
            failure.reset(new FailureMessage(GeneralFailures::GenericWarning));
            failure->setMessageString(reason);
        }
        m_doc->postFailure(std::move(failure));
    }
    // Only a nested run ends here. The family itself continues with the values that could be
    // applied.
    return m_options.isNested ? result : Err_Success;
}

// Updates the content before values are applied, because reporting parameters are read from it and groups must be
// consistent.
Err FamilyRegenRun::runFirstPass() {
    // Switched off for this pass only, and set back when the function returns.
    const DebugModes::ScopedDebugMode noNestedCheck("RegenCheckNestedFamConstraints", false);
    if (Err result = regenerate(AString::format("applyParamsAndRegen-%d-1", m_family.getId().getInt())))
        return result;
    // If groups were the only reason for this pass, the values are still right and needn't be
    // applied again.
    if (!m_hasReporting)
        return Err_Success;
    // The caller's set is constant, so the measured values go into a copy that belongs to the run
    // and replaces it for the passes that follow.
    m_ownParams = Owner<FamilyParams>(new FamilyParams(*m_params));
    m_family.updateReportingParamFromDim(&m_ownParams);
    // Set after the update, because that is given the owner itself and not just the object in it.
    m_params = m_ownParams.get();
    if (Err result = applyValues())
        return result;
    // The test was made with the values from before the measurement. Assigning a new one destroys
    // it, so the pointer in the options must be renewed in the same step. A test from the caller
    // is left alone.
    if (m_ownTest) {
        m_ownTest = Owner<ElemRecIterTest>(new FamTestFn(&m_family));
        m_options.test = m_ownTest.get();
    }
    return Err_Success;
}

Err FamilyRegenRun::runGroupPasses() {
    // The list is sorted by the nesting of the groups and is worked through from its end, against
    // the sorted order.
    for (int i = m_groups.size() - 1; i >= 0; --i) {
        if (Err result = runGroupPass(i))
            return result;
        // These belong to the group just handled. If they stayed, the next pass would treat them
        // as its own.
        m_arrays.clear();
        m_affectedMembers.clear();
    }
    return Err_Success;
}

// One pass for each group type that may be changed through one of its groups. The other groups of that type are updated
// from it.
Err FamilyRegenRun::runGroupPass(int index) {
    DLLAccess_Gathra& groups = DLLAccess_Gathra::getInstance();
    Element* group = m_doc->getElement(m_groups[index]);
    // An earlier pass may have removed or replaced the group, so its id is checked again here. A
    // group that can't be handled is skipped and isn't an error.
    if (!group || !groups.isGroupElement(group) || (m_family.inFamilyRegen() && group->isUnplaced_()))
        return Err_Success;
    const Element* type = m_doc->getElement(group->getTypeId());
    // A type is changed only if it belongs to this family and isn't protected. Otherwise the group
    // is regenerated without touching its type.
    const bool modify = !DebugModes::OldFamilyGroupPropagation && type && type->getFamilyId() == m_family.getId() &&
                        !groups.isProtectedType(type);
    // With groups 5 and 8 of type 3 in this order, 8 is handled first and enters type 3; 5 then
    // finds the type in the set and is skipped, because it's updated from 8. Groups whose type
    // isn't changed don't get here and have a pass each.
    if (modify && !m_seenGroupTypes.insert(type->getId()).second)
        return Err_Success;

    const FamilyBase::RegeneratingGroupIdSetter setter(&m_family, group->getId());
    // Steps added during this pass go into a separate repository, which is given up when the
    // function returns.
    const RegenStepRepositorySwapper swapper(m_doc);
    bool started = false;
    if (modify) {
        const RegenStepRepository::ElemTestStacker stacker(m_doc->getRegenStepRepository(), m_options.test);
        if (Err result = groups.beginModification(m_doc, group, &started)) {
            A_WARN("Error starting group modification in family regen");
            return result;
        }
    }
    const AString label = AString::format("applyParamsAndRegen-%d-2[%d]", m_family.getId().getInt(), index);
    const Err passResult = regenerateGroup(label, group);
    // Finishes the modification even if the pass has failed, so that the group isn't left open. A
    // modification that hasn't been started isn't finished either.
    if (started) {
        const RegenStepRepository::ElemTestStacker stacker(m_doc->getRegenStepRepository(), m_options.test);
        // New members created by finishing the group are assigned to this family.
        const FamIdSetter familyOfNewElements(m_doc, m_family.getId());
        const auto accessible = m_doc->setContentTemporarilyAccessible();
        if (Err result = groups.finishModification(m_doc, true, m_options.isNested)) {
            A_WARN("Error finishing group modification in family regen");
            return result;
        }
    }
    // Finishing may have added steps, which need another regeneration after a successful pass. If
    // the pass failed, its error is returned.
    return started && !passResult ? regenerate(label) : passResult;  // steps of other groups end with this scope
}

Err FamilyRegenRun::regenerateGroup(const AString& label, Element* group) {
    kvo::Set<ElementId> members;
    // A group without a helper has no known members. It's still regenerated, with whatever steps
    // are waiting.
    if (const GroupHelper* helper = group->getGroupHelper())
        helper->insertMemberIds(&members);
    if (Err result = prepareElements(Arr<ElementId>(members.begin(), members.end())))
        return result;
    for (ElementId id : members) {
        if (const Element* member = m_doc->getElement(id))
            addDetermStepsToRegen(member, m_doc, nullptr);
    }
    if (Err result = regenerate(label))
        return result;
    // If arrays of this group have changed their number of copies or similar, the new state needs
    // a second regeneration; otherwise the first one is enough.
    return updateArrays(group->getId()) ? regenerate(label) : Err_Success;
}

Err FamilyRegenRun::runFinalPass() {
    Err result = m_params ? regenerateForParams(m_affectedMembers, false)
                          : regenerate(AString::format("applyParamsAndRegen-%d-3", m_family.getId().getInt()));
    // Loose elements are placed around content that has been regenerated successfully, and moves
    // are passed on only after that, so that they include the final positions.
    if (result == Err_Success)
        result = placeLooseElements();
    return result == Err_Success && !m_groups.empty() ? passOnMoves() : result;
}

// This is repeated if something else has moved with them than was expected, such as an outline with unlocked sides.
Err FamilyRegenRun::placeLooseElements() {
    constexpr int maxPasses = 10;
    // The leading colons call the free function and not this method of the same name. The loop
    // ends as soon as it reports that nothing was placed, and reaching ten passes isn't treated as
    // an error.
    for (int pass = 0; pass < maxPasses && ::placeLooseElements(m_family, &m_draggedElements); ++pass)
        if (Err result = regenerateForParams({}, false))
            return result;
    return Err_Success;
}

// If reference planes have moved group members, the matching members of other groups are moved, too.
Err FamilyRegenRun::passOnMoves() {
    bool hasMoved = false;
    // Both stay in force during the call below, which may create elements that must belong to this
    // family.
    const FamIdSetter familyOfNewElements(m_doc, m_family.getId());
    const auto accessible = m_doc->setContentTemporarilyAccessible();
    if (Err result = DLLAccess_Gathra::getInstance().passOnMoves(m_doc, m_groups, &hasMoved))
        return result;
    return hasMoved ? regenerateForParams({}, false) : Err_Success;
}

Err FamilyRegenRun::runArrayPass() {
    // The invalid id stands for no particular group, in contrast to the call from a group pass.
    if (updateArrays(ElementId()))
        if (Err result = regenerateForParams({}, false))
            return result;
    constexpr int maxDepth = 5;  // of nested arrays
    // If copies change in two passes and not in the third, there are two regenerations and the
    // loop ends at pass 2. A run that isn't nested skips the loop altogether.
    for (int pass = 0; m_options.isNested && pass < maxDepth && updateCopiesInArrays(); ++pass)
        if (Err result = regenerateForParams({}, false))
            return result;
    return Err_Success;
}

bool FamilyRegenRun::updateCopiesInArrays() {
    DLLAccess_Replico& arrays = DLLAccess_Replico::getInstance();
    Arr<ElementId> ids;
    // The ids are collected first, because updating an array can add or remove members of the
    // family, which mustn't happen while they are being visited.
    forEachMemberOfKind(
        m_family, [&](const Element* element) { return arrays.isArray(element); },
        [&](const Element* element) { ids.push_back(element->getId()); });
    const FamIdSetter familyOfNewElements(m_doc, m_family.getId());
    const auto accessible = m_doc->setContentTemporarilyAccessible();
    bool hasChanged = false;
    for (ElementId id : ids)
        hasChanged = arrays.updateCopies(m_doc->getElement(id)) || hasChanged;
    return hasChanged;
}

// When the size of a face changes, so do its tiles. Panels are added and cut once the new size is known.
Err FamilyRegenRun::runTilePass() {
    constexpr int maxDepth = 3;  // new panels, then their steps, then those of faces on them
    // Each pass regenerates what the previous one has added, and the next one looks for faces that
    // have become ready through it.
    for (int pass = 0; m_options.isNested && pass < maxDepth && updatePanelsOnTiles(); ++pass)
        if (Err result = regenerateForParams({}, false))
            return result;
    return Err_Success;
}

bool FamilyRegenRun::updatePanelsOnTiles() {
    Arr<ElementId> ids;
    forEachMemberOfKind(
        m_family, [](const Element* element) { return asKindOf<const DividedSurface>(element) != nullptr; },
        [&](const Element* element) { ids.push_back(element->getId()); });
    const FamIdSetter familyOfNewElements(m_doc, m_family.getId());
    const auto accessible = m_doc->setContentTemporarilyAccessible();
    bool hasChanged = false;
    for (ElementId id : ids) {
        auto* surface = m_doc->getElementAs<DividedSurface>(id);
        // A surface is either filled or has its existing panels completed, not both in one pass.
        // New panels therefore get their missing cut steps in the next pass, after they have been
        // regenerated.
        if (surface->needsPanels())
            hasChanged = surface->fillWithPanels() == Err_Success || hasChanged;
        else
            for (const auto& [tile, panelId] : surface->getPanels())
                if (auto* panel = m_doc->getElementAs<FamilyInstance>(panelId))
                    hasChanged = addMissingCutBorderTileGStep(panel) || hasChanged;
    }
    return hasChanged;
}

Err FamilyRegenRun::runHandlePass() {
    // Without parameters there are no values that the handles could follow.
    if (!m_params)
        return Err_Success;
    // The normals must be read before the handles move, since they are compared with the new ones
    // at the end. They are needed only if the caller asks for flipped references.
    const Arr<XYZ> normals = m_options.flippedRefs ? getHandleNormals() : Arr<XYZ>();
    if (!moveHandles())
        return Err_Success;
    // The one place where the check after regeneration is forced.
    if (Err result = regenerateForParams({}, true))
        return result;
    if (m_options.flippedRefs)
        noteFlippedHandles(normals);
    return Err_Success;
}

Err FamilyRegenRun::regenerate(const AString& label, bool checkForced) {
    // Repeated for each regeneration, because the previous one has used up the touches and the
    // curves would no longer be held.
    touchFixedCurveAtoms();
    RegenerateOptions options(label);
    options.setFamilyRegen(true);
    options.setNestedRegen(m_options.isNested);
    options.setPostRegenCheckForced(checkForced);
    options.setTimeoutCallback(m_options.timeout);
    return m_doc->regenerate(options, m_options.test);
}

// The way in which the later passes regenerate: atoms aren't verified until the next regeneration
// has run, except for the elements in exempt. The suspension therefore has to come directly before
// the call.
Err FamilyRegenRun::regenerateForParams(const kvo::Set<ElementId>& exempt, bool checkForced) {
    RegenTimer timer("FSRT:regenerateForParams");
    SuspendAtomVerification::untilNextRegeneration(m_doc, exempt);
    if (Err result = regenerate(AString::format("regenerateForParams-%d", m_family.getId().getInt()), checkForced))
        return result;
    timer.report();
    return Err_Success;
}

// Curves held fixed by the caller are touched as if they had been moved from outside.
void FamilyRegenRun::touchFixedCurveAtoms() {
    if (!m_options.fixedCurves)
        return;
    Arr<Atom> atoms;
    for (const CurveSegInPlaneRef* ref : *m_options.fixedCurves)
        ref->addAtomsToKeepFixed(&atoms, m_doc);
    bool hasSolver = false;
    for (const Atom& atom : atoms) {
        m_doc->markAtomTouched(atom);
        // Curve ends count as curves here unless the debug switch excludes them. The atom itself
        // is touched in both cases.
        const bool isCurve = atom.getType() == AtomType::Curve || (atom.getType() == AtomType::CurveElemEnds &&
                                                                   !DebugModes::DontFixCurveEndsInDirectManipulation);
        // Once a curve with a solver has been found, no more elements are looked up, but the loop
        // goes on to touch the remaining atoms.
        const auto* curve = isCurve && !hasSolver ? m_doc->getElementAs<CurveElem>(atom.getElementId()) : nullptr;
        hasSolver = hasSolver || (curve && curve->getSketchSolver());
    }
    // One atom of the family stands for all fixed sketch curves, however many there are.
    if (hasSolver)
        m_doc->markAtomTouched(AtomType::FixedSketchCurves, m_family.getId());
}

// Parameters whose value is an element, such as a type, are touched whether or not they have
// changed, so that whatever uses them is updated in the final pass.
void FamilyRegenRun::touchElementIdParamAtoms() {
    const FamilyParams& params = *m_family.getDefaultParams();
    for (int i = 0; i < params.getNumNamedParams(); ++i) {
        if (params[i].m_value.getStorageType() == StorageTypeEnum::STU_ELEMENTID)
            m_family.markAtomTouched(AtomType::FamilyElementParam, params[i].m_id);
    }
}

// ---- Groups -------------------------------------------------------------------------------------------------------

void FamilyRegenRun::collectGroups() {
    kvo::Set<ElementId> groups, types, unplaced;
    const auto isGroup = [](const Element* element) { return DLLAccess_Gathra::getInstance().isGroupElement(element); };
    forEachMemberOfKind(m_family, isGroup, [&](const Element* element) {
        const ElementId id = element->getId();
        // Placed groups are taken without further conditions, even several of the same type, since
        // runGroupPass sorts out repeated types.
        if (!element->isUnplaced_())
            groups.insert(id);
        // Types with a placed group are noted, so that they need no unplaced one. During a
        // regeneration of the family both sets stay empty, and only placed groups are handled.
        if (!m_family.inFamilyRegen())
            (element->isUnplaced_() ? unplaced : types).insert(element->isUnplaced_() ? id : element->getTypeId());
    });
    // Types without a placed group are represented by one unplaced group, preferably their own.
    for (bool ownOnly : {true, false}) {
        for (ElementId id : unplaced) {
            const Element* group = m_doc->getElement(id);
            // If type 4 has the unplaced groups 10 and 11 and only 11 is owned by the type, the
            // first round takes 11 and enters type 4. In the second round 10 is refused, because
            // the type is already there. Without an own group, the second round takes the first
            // one it meets.
            if ((!ownOnly || group->getUnplacedOwnerId_() == group->getTypeId()) &&
                types.insert(group->getTypeId()).second)
                groups.insert(id);
        }
    }
    // If no order can be found because of a cycle, the groups are still handled, just without
    // regard to their nesting.
    if (topoSortElementIds(groups, GroupParentFn(m_doc), &m_groups, nullptr)) {
        A_WARN("Nested groups form a cycle!");
        m_groups = Arr<ElementId>(groups.begin(), groups.end());
    }
    // Groups that aren't part of this family are removed after sorting, so the passes change
    // nothing outside it.
    const auto isOutside = [this](ElementId id) { return !m_family.containsElementId(id); };
    m_groups.erase(std::remove_if(m_groups.begin(), m_groups.end(), isOutside), m_groups.end());
}

// ---- Called by the host -------------------------------------------------------------------------------------------

Err DLLAccess_TarnholdImpl::doFamilyRegen(ADocument* doc, ElementId familyId, const FamilyParams* params,
                                          const ElemRecIterTest* test) {
    // The host program has no curves to hold fixed, so null is passed, and touchFixedCurveAtoms
    // then does nothing.
    return Family::doFamilyRegen(doc, familyId, params, test, nullptr);
}

Err DLLAccess_TarnholdImpl::applyParams(ADocument* doc, ElementId familyId, const FamilyParams& params,
                                        const ElemRecIterTest* test) {
    return Family::applyParams(doc, familyId, params, test, nullptr);
}
