// The interface to a family's constraint system: the manager's base class, and the family's own operations, which first
// check whether driven dimensions are enabled.
#include "Constraints/FamDimConstrMgrImpl.h"
#include "Constraints/FamilyDocumentSteps.h"
#include "Family/FamDimConstrMgr.h"
#include "Family/Family.h"
#include "Kernova/DLLAccess_Kernova.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/Sketches/VarSketch.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ScopesWithoutEffect.h"
#include "TovelDB/Document/WriteAccess.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"

// Connects a family to the manager in m_oFamDimConstrMgr, and adds the work that reaches into the
// document: copying driven values to dimensions and renewing the automatic dimensions of sketches.
// areDrivenDimsEnabled guards most entry points; while it is false, queries answer false or
// Err_NotFound and collectors leave their output as it was. A few operations skip this guard and
// reach the manager's data even when the driver is off. redoFamDrivenDims rebuilds the
// constraints, and updateDrivenDimension later reads the resulting values segment by segment and
// writes them to a dimension. The manager's base class answers questions about whole dimensions by
// asking about each segment.
#define A_SOURCE "Elem\\FamDimConstr"

namespace {

// While this mode is on, areDrivenDimsEnabled is false for every family, whatever the family's own
// settings are.
DebugModes::DebugMode s_disable("FamDimConstrDisable", 5, "Driven dimensions don't follow their parameters.");

// Whether this is the owner family of the document being edited.
bool isEditorFamily(const Family& family) {
    // A family that has a family document of its own gives false, and so does one that isn't in a
    // document; doc is tested before it is used to compare the ids.
    const ADocument* doc = family.getDocument();
    return !family.getFamilyDocument() && doc && doc->getOwnerFamilyId() == family.getId();
}

}  // namespace

// ---- The manager's base -------------------------------------------------------------------------------------------

A_CLASS_DEF(FamDimConstrMgr, AObject, A_ABSTRACT)
A_FIELDS(FamDimConstrMgr, 1, A_F(m_pFam))

FamDimConstrMgr::~FamDimConstrMgr() = default;

// Callers get the base class and needn't know FamDimConstrMgrImpl. The new object isn't stored
// here, so the caller has to take it over.
FamDimConstrMgr* FamDimConstrMgr::newFamDimConstrMgr(Family* family) { return new FamDimConstrMgrImpl(family); }

// The queries below read dimensions through this access, so they need m_pFam to be set.
ControlledConstDocAccess FamDimConstrMgr::getDocAccess() const { return m_pFam->getDocument(); }

// True if at least one segment is driven. *allDriven is written only in that case, so it may be
// read only after a true result. An id that gives no LinearConstraint counts as zero segments and
// returns false.
bool FamDimConstrMgr::isDimDriven(ElementEvaluator& evaluator, ElementId dimensionId, bool* allDriven) const {
    const auto* dimension = getDocAccess()->getElementAs<LinearConstraint>(dimensionId);
    const int numSegs = dimension ? dimension->getNumSegs(evaluator) : 0;
    int numDriven = 0;
    for (int i = 0; i < numSegs; ++i) {
        if (!isDimSegDriven(dimensionId, i, nullptr))
            continue;
        // Without allDriven the first driven segment settles the answer; with it, the loop must go
        // on to count the rest.
        if (!allDriven)
            return true;
        ++numDriven;
    }
    // With three segments of which two are driven, numDriven is 2 and numSegs is 3, so *allDriven
    // becomes false while the function returns true.
    if (numDriven > 0)
        *allDriven = numDriven == numSegs;
    return numDriven > 0;
}

bool FamDimConstrMgr::areAllDimSegsDriven(ElementEvaluator& evaluator, ElementId dimensionId) const {
    const auto* dimension = getDocAccess()->getElementAs<LinearConstraint>(dimensionId);
    const int numSegs = dimension ? dimension->getNumSegs(evaluator) : 0;
    for (int i = 0; i < numSegs; ++i) {
        if (!isDimSegDriven(dimensionId, i, nullptr))
            return false;
    }
    // A missing dimension, or one without segments, passes the loop without a counterexample; this
    // test keeps it from counting as fully driven.
    return numSegs > 0;
}

bool FamDimConstrMgr::isDimUsableAsConstraint(ElementId dimensionId) const {
    const auto* dimension = getDocAccess()->getElementAs<LinearConstraint>(dimensionId);
    // Reference dimensions are excluded, and so are those controlled by another element, which is
    // the case when the controlling id is 0 or more.
    if (!dimension || dimension->isRefDim() || dimension->getControlledElemId().getInt() >= 0)
        return false;
    // One of the three properties is enough. Only a dimension that is not weak, is of kind Free
    // and has no fixed direction is refused here.
    return dimension->isWeak() || dimension->getKind() != LinearConstraint::Kind::Free ||
           dimension->getDirectionType() == LinearConstraint::DirectionType::Fixed;
}

// ---- Enabling the driver ------------------------------------------------------------------------------------------

bool Family::areDrivenDimsEnabled() const { return !s_disable && !isDimDriverOff() && isParametric(); }

// A rebuild is open to the editor family and to in-place families; compare canUpdateFamDimDriver,
// where allowDimDriverUpdate takes the place of isInPlace.
bool Family::canRedoFamDimDriver() const { return areDrivenDimsEnabled() && (isEditorFamily(*this) || isInPlace()); }

// updateFamDimDriver does nothing but warn unless this holds, so callers should ask first.
bool Family::canUpdateFamDimDriver() const {
    return areDrivenDimsEnabled() && (isEditorFamily(*this) || allowDimDriverUpdate());
}

// Has to match the type and id that UpdateFamDimDriverStep passes to RegenStep, because steps that
// name this atom as a parent are ordered by it.
Atom Family::getUpdateDimDriverAtom() const { return Atom(AtomType::DimDriverUpdate, getId()); }

// preTouch comes first, so that the family is already touched when the caller begins to change the
// manager. The family keeps ownership of the returned pointer.
FamDimConstrMgr* Family::getFamDimConstrMgrForWrite() {
    preTouch();
    return m_oFamDimConstrMgr.get();
}

// ---- Forwarded to the manager -------------------------------------------------------------------------------------

bool Family::areElemParamsDriven(ElementId id, kvo::Set<ElementId>* paramIds, kvo::Set<ElementIdIntPair>* dimParams,
                                 Arr<Atom>* parents) const {
    return areDrivenDimsEnabled() && m_oFamDimConstrMgr->areElemParamsDriven(id, paramIds, dimParams, parents);
}

// The manager is told whether this is the editor family, since it can't be derived from the
// dimension id.
bool Family::dimCanBeDriven(ElementId dimensionId, Arr<Atom>* parents) const {
    return areDrivenDimsEnabled() && m_oFamDimConstrMgr->dimCanBeDriven(dimensionId, isEditorFamily(*this), parents);
}

// With the driver off, Err_NotFound is returned and neither value nor failed is written, so the
// result must be checked before value is used.
Err Family::evalDrivenDimSeg(ElementId dimensionId, int segment, double* value, const kvo::Set<Atom>* regenerating,
                             bool* failed) const {
    return areDrivenDimsEnabled()
               ? m_oFamDimConstrMgr->evalDrivenDimSeg(dimensionId, segment, value, regenerating, failed)
               : Err_NotFound;
}

bool Family::isDimDriven(ElementEvaluator& evaluator, ElementId dimensionId, bool* allDriven) const {
    return areDrivenDimsEnabled() && m_oFamDimConstrMgr->isDimDriven(evaluator, dimensionId, allDriven);
}

bool Family::isDimSegDriven(ElementId dimensionId, int segment) const {
    return areDrivenDimsEnabled() && m_oFamDimConstrMgr->isDimSegDriven(dimensionId, segment, nullptr);
}

bool Family::isDimSegPropagatedByDriving(ElementId dimensionId, int segment) const {
    return areDrivenDimsEnabled() && m_oFamDimConstrMgr->isDimSegPropagatedByDriving(dimensionId, segment);
}

bool Family::isInDimDriver(ElementId id) const {
    return areDrivenDimsEnabled() && m_oFamDimConstrMgr->isInDimDriver(id);
}

// Like the collectors that follow, adds nothing when the driver is off; the caller then simply
// gets no parents from it.
void Family::getDimDriverRedoParents(Arr<Atom>* parents) const {
    if (areDrivenDimsEnabled())
        m_oFamDimConstrMgr->getDimDriverRedoParents(this, parents);
}

void Family::getDimDriverUpdateParents(ElementEvaluator& evaluator, Arr<Atom>* parents) const {
    if (areDrivenDimsEnabled())
        m_oFamDimConstrMgr->getDimDriverUpdateParents(evaluator, parents);
}

void Family::getDrivenDimSet(kvo::Set<ElementId>* ids) const {
    if (areDrivenDimsEnabled())
        m_oFamDimConstrMgr->getDrivenDimSet(ids);
}

void Family::getDrivenElemSet(kvo::Set<ElementId>* ids) const {
    if (areDrivenDimsEnabled())
        m_oFamDimConstrMgr->getDrivenElemSet(ids);
}

void Family::getDriverEvalParents(Arr<Atom>* parents) const {
    if (areDrivenDimsEnabled())
        m_oFamDimConstrMgr->getDriverEvalParents(parents);
}

void Family::preRegenUpdateDrivenDims() {
    if (areDrivenDimsEnabled())
        m_oFamDimConstrMgr->preRegenUpdateDrivenDims({this, m_oFamDimConstrMgr});
}

void Family::postRegenUpdateDrivenDims() {
    if (areDrivenDimsEnabled())
        m_oFamDimConstrMgr->postRegenUpdateDrivenDims({this, m_oFamDimConstrMgr});
}

// Not guarded by areDrivenDimsEnabled: the ids the manager holds are reported even while the
// driver is off.
void Family::getAllDimDriverIds(kvo::Set<ElementId>* ids, bool withSketches) const {
    m_oFamDimConstrMgr->getAllDimDriverIds(ids, withSketches);
}

// Also runs with the driver off, so purging doesn't depend on the family's current settings.
void Family::purgeDrivenDimDataInLoadedFamily() {
    m_oFamDimConstrMgr->purgeDrivenDimDataInLoadedFamily({this, m_oFamDimConstrMgr});
}

// Unguarded as well, so that ids are also removed from a driver that is switched off at the
// moment. The set is passed on as a membership test.
void Family::removeIdsFromDimDriver(const kvo::Set<ElementId>& ids) {
    m_oFamDimConstrMgr->removeIdsFromDimDriver(kvo::IsMemberOf<ElementId>(ids));
}

void Family::dumpFamDimDriver(ADumpContext& out) const { m_oFamDimConstrMgr->dump(out); }

// ---- Rebuild and update -------------------------------------------------------------------------------------------

Err Family::redoFamDrivenDims(bool* changed) {
    // Set first, because the early returns below report success without touching it again.
    if (changed)
        *changed = false;
    // Needed by both branches that follow, as clearing and rebuilding each change the manager.
    const WriteAccess<FamDimConstrMgr> access(this, m_oFamDimConstrMgr);
    // A family with its own family document keeps no constraints here. This is tested before
    // areDrivenDimsEnabled, so constraints are cleared even when the driver is off; *changed stays
    // false.
    if (getFamilyDocument()) {
        m_oFamDimConstrMgr->clearAllConstraints(access);
        return Err_Success;
    }
    if (!areDrivenDimsEnabled())
        return Err_Success;
    // A family without a document counts as not loading.
    const bool loading = getDocument() && getDocument()->isLoading();
    return m_oFamDimConstrMgr->redoAllConstraints(access, loading, changed);
}

Err Family::updateFamDimDriver(const kvo::Set<Atom>& regenerated) {
    if (canUpdateFamDimDriver())
        return m_oFamDimConstrMgr->updateFamDimDriver(regenerated, {this, m_oFamDimConstrMgr});
    // The call is only reported; Err_Success keeps it from looking like a failed update to the
    // caller.
    A_WARN("Illegal call to updateFamDimDriver");
    return Err_Success;
}

// Copies driven values to the dimension. If a driver refers to a deleted segment, the whole dimension stays unchanged.
bool Family::updateDrivenDimension(ElementEvaluator& evaluator, ElementId dimensionId,
                                   const kvo::Set<Atom>* regenerating, bool* failed) const {
    if (failed)
        *failed = false;
    // The document is used only if the driver is on. With the driver off, or an id that is no
    // LinearConstraint, the result is false and *failed stays false.
    auto* dimension = areDrivenDimsEnabled() ? getDocument()->getElementAs<LinearConstraint>(dimensionId) : nullptr;
    if (!dimension)
        return false;
    // Values are collected before the first one is written. If segment 2 turns out bad, segments 0
    // and 1 haven't been changed yet.
    Arr<std::pair<int, double>> driven;  // by segment
    for (int i = 0; i < dimension->getNumSegs(evaluator); ++i) {
        double value = 0.0;
        bool isBad = false;
        const Err result = m_oFamDimConstrMgr->evalDrivenDimSeg(dimensionId, i, &value, regenerating, &isBad);
        if (isBad) {
            if (failed)
                *failed = true;
            return false;
        }
        // An error without isBad only means that there is no value for this segment, so it is left
        // out and the others still count.
        if (!result)
            driven.append({i, value});
    }
    bool isChanged = false;
    for (const auto& [i, value] : driven) {
        // Both values must agree for a segment to be skipped. If the driven value is 10, the
        // segment value 10 and the locked value 8, both are written and the dimension counts as
        // changed.
        if (almostEqual(dimension->getSegValue(evaluator, i), value) &&
            almostEqual(dimension->getSegLockedValue(evaluator, i), value))
            continue;
        dimension->setSegValue(evaluator, i, value);
        dimension->setSegLockedValue(evaluator, i, value);
        isChanged = true;
    }
    return isChanged;
}

// ---- Automatic dimensions of sketches -----------------------------------------------------------------------------

static bool isAnyPlaneNew(const Family& family) {
    const ADocument* doc = family.getDocument();
    const std::vector<ElementId> ids = doc->getElementTable().getIds(RefPlane::s_GetARunTimeClass());
    // A plane counts as new as long as the repository holds a Finish step for it. Planes of other
    // families in the same document are ignored.
    return std::any_of(ids.begin(), ids.end(), [&](ElementId id) {
        return doc->getElement(id)->getFamilyId() == family.getId() &&
               doc->getRegenStepRepository()->hasStep(Atom(AtomType::Finish, id));
    });
}

// A new label means that the parameter moves other planes.
static bool isAnyLabelNew(const Family& family) {
    ADocument* doc = family.getDocument();
    // Declared outside the loop, so that the labelled elements of all listed parameters are
    // gathered before they are tested.
    Arr<ElementId> labeled;
    for (ElementId paramId : family.getDefaultParams()->listFamParams(true, true))
        DLLAccess_Kernova::getInstance().getLabeledElems(doc, paramId, family.getId(), &labeled);
    return std::any_of(labeled.begin(), labeled.end(), [&](ElementId id) {
        return doc->getRegenStepRepository()->isAtomTouched(Atom(AtomType::DimensionLabel, id), doc);
    });
}

// Handles the family's sketches that need it or are listed in sketchIds, or all of them if `all`
// is set or a plane or label is new. With acceptOnly, acceptAutodim is called in place of
// updateAutodim. Both sketchIds and failedSketchId may be null.
Err Family::autodimFamSketches(bool all, kvo::Set<ElementId>* sketchIds, bool keepExisting, bool preferJoinedCurveEnds,
                               bool acceptOnly, ElementId* failedSketchId) {
    if (!areDrivenDimsEnabled())
        return Err_Success;
    ADocument* doc = getDocument();
    const AllowExpansionForReason expansion(6, 1);
    bool isAnyTooLarge = false;
    // A new plane or label can matter to sketches that aren't marked themselves, so the choice
    // widens to all. The scans are skipped when `all` is already set.
    all = all || isAnyPlaneNew(*this) || isAnyLabelNew(*this);  // it may be the first one across its direction
    // Has to come before the loop, while no sketch has been updated yet.
    if (all && !acceptOnly)
        findHingesOfPlanes(this);
    for (ElementId id : doc->getElementTable().getIds(VarSketch::s_GetARunTimeClass())) {
        auto* sketch = doc->getElementAs<VarSketch>(id);
        if (sketch->getFamilyId() != getId() ||
            !(all || sketch->needsAutodim(doc) || (sketchIds && sketchIds->count(id))))
            continue;
        isAnyTooLarge |= sketch->isTooLargeForAutodim(nullptr);
        // Touching a group member here must not count as the user editing the group.
        const bool isGroupMember = sketch->isElementGroupMember(true);
        RegenStepRepository* repository = doc->getRegenStepRepository();
        if (isGroupMember)
            repository->startCollectingTouchedAtoms();
        Err result = Err_Success;
        if (acceptOnly)
            sketch->acceptAutodim();
        else
            result = sketch->updateAutodim(doc, preferJoinedCurveEnds, keepExisting, true);
        // Collecting is stopped before the result is examined, so that it also ends when the
        // update of this sketch failed.
        if (isGroupMember) {
            const Owner<CollectedAtoms> collected(repository->stopCollectingTouchedAtoms());
            SuspendAtomVerification::untilNextRegeneration(doc, collected->markedAtoms());
        }
        if (result) {
            if (failedSketchId)
                *failedSketchId = id;
            break;
        }
    }
    // Asked once after the loop, so several large sketches lead to a single check.
    if (isAnyTooLarge)
        checkForLargeSketchesAndWarn();
    return Err_Success;
}

// A dimension is loose if one of its segments is labelled but not locked. The sketches of such
// dimensions are updated first, then the constraint system is rebuilt.
Err Family::updateForLooseLabeledDimensions(bool preferJoinedCurveEnds, bool acceptOnly) {
    if (!allowDirectManipulationOfFamilyParamsForFamily(this)) {
        dbgWarn(__LINE__, A_SOURCE, "updateForLooseLabeledDimensions called on non-New2010 family", "", "", 5);
        return Err_Success;
    }
    // Lives until the function returns, so it covers both the sketch update and the rebuild at the
    // end.
    const LabeledDimsAreAlwaysConstraintsSetter setter(this, preferJoinedCurveEnds);
    bool isAnyLoose = false;
    kvo::Set<ElementId> sketchIds;
    for (const auto& [id, index] : getContents()) {
        const auto* dimension = getDocument()->getElementAs<Dimension>(id);
        if (!dimension)
            continue;
        ElementEvaluator evaluator(dimension);
        bool isLoose = false;
        // The loop ends at the first loose segment, as one is enough.
        for (int i = 0; i < dimension->getNumSegs(evaluator) && !isLoose; ++i)
            isLoose = dimension->isSegLabeled(evaluator, i) && !dimension->isSegLocked(evaluator, i);
        if (!isLoose)
            continue;
        isAnyLoose = true;
        // A negative id means that the dimension belongs to no sketch. It has still set
        // isAnyLoose, so the rebuild takes place even if sketchIds stays empty.
        if (dimension->getSketchAnyId().getInt() >= 0)
            sketchIds.insert(dimension->getSketchAnyId());
    }
    if (!isAnyLoose)
        return Err_Success;
    if (!sketchIds.empty())
        autodimFamSketches(false, &sketchIds, false,
                           preferJoinedCurveEnds && !DebugModes::DontPreferJoinedCurveEndsInAutodim, acceptOnly,
                           nullptr);
    // Comes last, so that the rebuild sees the dimensions the sketches have by now.
    return redoFamDrivenDims(nullptr);
}

// Marks all sketches of the moved forms; a form may have several.
void Family::markMovedSketchesForAutodim(ADocument* doc, const Arr<ElementId>& movedIds) {
    // A set, because each sketch in the document is looked up in it. The match is on the sketch's
    // user id, not on the id of the sketch itself.
    const kvo::Set<ElementId> moved(movedIds.begin(), movedIds.end());
    for (ElementId id : getDocument()->getElementTable().getIds(VarSketch::s_GetARunTimeClass()))
        if (auto* sketch = getDocument()->getElementAs<VarSketch>(id); moved.count(sketch->getUserId()))
            sketch->markForAutodim(doc, false);
}
