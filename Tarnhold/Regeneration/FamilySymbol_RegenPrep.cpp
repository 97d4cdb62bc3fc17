// Prepares the regeneration of a type by copying everything its family needs into a single request. The document isn't
// changed, except that a slave takes its master's values.
#define A_SOURCE "Elem\\FamSymRegen"
#include "Family/Family.h"
#include "Family/FamilyVersionKey.h"
#include "Formex/GeometryBender.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/FamilyContent/FamMoveRestrictions.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/DbgWarn.h"
#include "Parameters/FamDocXCopy.h"
#include "Parameters/FamilyPlantUtil.h"
#include "Regeneration/FamSymParExecDataImpl.h"
#include "Regeneration/FamSymParExecResultImpl.h"
#include "Regeneration/FamSymProxy.h"
#include "Regeneration/FamSymRegenArgsHiData.h"
#include "Regeneration/FamSymRegenFailures.h"
#include "Regeneration/FamSymRegenServices.h"
#include "Regeneration/ReplayItemsHolder.h"
#include "TovelDB/Copying/CoreHelper.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Transactions/UndoItemList.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

namespace {

// ---- Data about the type and its family ---------------------------------------------------------------------------

Owner<FamSymRegenArgsHiData> makeArgs(const FamilySymbol& type, const Family& family, unsigned version) {
    // The result's parameter sets and move restrictions are created empty here. The caller must
    // have a loaded version number at hand, which is stored as a signed int.
    Owner<FamSymRegenArgsHiData> args(new FamSymRegenArgsHiData);
    args->m_version = static_cast<int>(version);
    args->m_categoryId = type.getCategoryId();
    args->m_mirrored = type.isMirrored();
    args->m_titleBlock = type.isTitleblock();
    args->m_standAlone3d = type.isStandAlone() && !family.is2d();
    args->m_loadedAfter2060 = family.hasBeenLoadedAfter(FamilyVersionKey::RegenFlag2060);
    args->m_loadedAfter1324 = family.hasBeenLoadedAfter(FamilyVersionKey::RegenFlag1324);
    args->m_preview = type.isPreview();
    args->m_moveRestrictions.reset(new FamMoveRestrictions);
    args->m_params.reset(new FamilyParams);
    args->m_defaultParams.reset(new FamilyParams);
    family.dbgWarnIfNotLoadedFamily();
    args->m_hostBased = family.isHostBased();
    args->m_nestedFamily = family.getFamilyId().isValid();
    // The mirror transform is only filled for mirrored types, so code that uses m_mirrorTrf must
    // check for mirroring first, as setUpBending does.
    if (type.isMirrored())
        FamilySymbol::getMirrorTrf(&args->m_mirrorTrf);
    // The debug switch overrides the family: with FamSymStretchingOff set, both this flag and the
    // first origin flag are false even if the family itself could be stretched.
    args->m_mayBeStretchable = family.famMayBeStretchable() && !DebugModes::FamSymStretchingOff;
    args->m_originFlags[0] = args->m_mayBeStretchable;
    return args;
}

// Whether the type follows a curve and can be bent. Its axis must be parallel to X, as in all such families.
bool canBend(const FamilySymbol& type, const Family& family, GLine* axis, const GCurve** curve, Trf* trf) {
    // A nonzero result means that the type has no bending data. That is the ordinary case, so it
    // gives no warning, unlike the checks below, which reject data that exists but can't be used.
    if (type.getBendingData(axis, curve, trf))
        return false;
    if (!*curve)
        return A_WARNED(false, "Null bending curve");
    if (!family.isModel() || family.is2d() || family.isProfile())
        return A_WARNED(false, "Attempting to bend a non-bendable kind of family");
    // Takes the X axis back through the inverse transform and compares it with X. For example, if
    // the transform turns by 90 degrees about Z, the inverse maps (1,0,0) to (0,-1,0), which isn't
    // parallel, and the type stays unbent.
    if (!vecsAreParallel(trf->invert().mapVector({1, 0, 0}), {1, 0, 0}))
        return A_WARNED(false, "Bend line not along X; refusing to bend");
    return true;
}

// Returns false only if a bender was built and turned out invalid, which makes describeType fail.
// A type that doesn't bend returns true and leaves m_bender unset, so readers must expect a null
// bender.
bool setUpBending(const FamilySymbol& type, const Family& family, FamSymRegenArgs* args) {
    GLine axis;
    const GCurve* curve = nullptr;
    const bool bends = canBend(type, family, &axis, &curve, &args->m_bendTrf);
    if (!bends)
        return true;
    // The curve is copied because canBend only hands out a const pointer to it, and mirroring
    // would otherwise have to change the original.
    Owner<GCurve> path(curve->copy());
    // Needs the mirror transform that makeArgs has stored, so the arguments must be made before
    // the bending is set up.
    if (type.isMirrored())
        path->transform(args->m_mirrorTrf);
    // The bender gets the inverse of the bend transform, while m_bendTrf itself stays as
    // getBendingData returned it.
    args->m_bender.reset(new GeometryBender(axis, *path, args->m_bendTrf.invert()));
    if (args->m_bender->isValid())
        return true;
    A_WARN_SEVERITY(5, "Cannot construct a GeometryBender.");
    return false;
}

// Collects what the regeneration needs to know about the type itself, so that it can be read from
// the request instead of from the type.
Owner<FamSymProxy> makeProxy(const FamilySymbol& type, const Family& family) {
    ADocument* doc = family.getDocument();
    Owner<FamSymProxy> proxy(new FamSymProxy);
    proxy->m_bIsHostLayersFlippedY = type.isHostLayersFlippedY();
    const ElementId ownerId = type.getUnplacedOwnerId_();
    if (!family.getFamilyDocument() || !ownerId.isValid())
        proxy->m_unplacedOwnerFullId = FullElementId(ownerId, true);
    for (const FamilyRef* ref : type.getFamilyRefs()) {
        // Null references and references that can't be copied are skipped with a warning. The
        // proxy's list can therefore be shorter than the type's, and an index into one isn't valid
        // for the other.
        Owner<FamilyRef> copy = ref ? ref->copy4UpdateRef(doc) : nullptr;
        if (!copy) {
            A_WARN("FamilyRef missing from FamSym");
            continue;
        }
        // A family that isn't in-place has its content elsewhere, so its references shouldn't
        // depend on elements of this document. A valid parent id is only reported; the reference
        // is still added below.
        if (!family.isInPlace()) {
            kvo::Set<ElementId> parents, secondary;
            copy->addDeletionParents(nullptr, doc, &parents, nullptr, &secondary);
            if (std::any_of(parents.begin(), parents.end(), [](ElementId id) { return id.isValid(); }))
                A_WARN("FamilyRef carries ElementIds across ADocs!");
        }
        proxy->m_famRefs.append(std::move(copy));
    }
    // A nonzero result means that the type defines no side closures of its own, and the host then
    // decides. The two closure members should only be relied on when m_closureByHost is false.
    proxy->m_closureByHost = !type.getSideClosures(&proxy->m_interiorClosure, &proxy->m_exteriorClosure);
    const ElementId category = type.getCategoryId();
    // Regeneration errors are left unprocessed while rubberbanding, and for trusses, curtain wall
    // mullions and curtain wall panels. All four conditions must hold for the flag to be set.
    proxy->m_bShouldProcessRegenErrors = !doc->isRubberbanding() && category != OST_Truss &&
                                         category != OST_CurtainWallMullions && !isSymbolCurtainWallPanel(&type);
    return proxy;
}

// ---- Values, and the elements they refer to ------------------------------------------------------------------------

// Removes values of parameters that don't exist in the family's document.
void pruneParams(const Family& family, FamilyParams* params) {
    // Requires a family with its own document, since the map of known ids is taken from there
    // without a null check.
    const ADocument* doc = family.getDocument();
    const kvo::Map<ElementId, ForeignElemRef>& known = family.getFamilyDocument()->getBig2SmallMap();
    // Runs from the last parameter to the first, because deleting one shifts those after it. Going
    // forwards, deleting index 2 would move the old index 3 to 2 and the loop would skip it.
    for (int i = params->getNumNamedParams() - 1; i >= 0; --i) {
        const ElementId id = params->getNamedParam(i);
        // The height of a renderable plant is kept before the other tests are made, as they could
        // remove it.
        if (id == RENDER_PLANT_HEIGHT && isRenderablePlantFamily(&family))
            continue;
        // Trivial ids are deleted without further checks. Others survive if they are negative, if
        // the family's document has a counterpart, or if they are core ids. What remains is
        // deleted too, with a warning unless the family is a generic annotation.
        if (!family.isParamIdTrivial(id)) {
            if (id.getInt() < 0 || known.contains(id) || CoreHelper::isCoreId_(doc, id))
                continue;
            if (family.getFamilyCategoryId() != OST_GenericAnnotation)
                A_WARN("Excess Fam Param in Loaded Fam of non-GenericAnnotation");
        }
        params->deleteParam(id);
    }
}

// Only reports the family's presence in the set; the request is built in either case.
void warnOfOwnFamily(const kvo::Set<ElementId>& copied, const Family& family) {
    if (copied.contains(family.getId()))
        A_WARN("Why are we copying symbol family?");
}

Owner<FamSymParExecDataImpl> makeRequestInProject(const FamilySymbol& type, const Family& family,
                                                  BoolCallback* callback) {
    // The family has no document of its own here, so nothing has to be copied across. The elements
    // named by the values are collected just for the check of the family, which is why no list for
    // copies is passed.
    ADocument* doc = family.getDocument();
    kvo::Set<ElementId> named;
    collectParamValueElemXCopyCores(doc, type.getParams(), &named, nullptr);
    warnOfOwnFamily(named, family);
    Owner<FamSymParExecDataImpl> request(new FamSymParExecDataSingleDoc(doc, family.getId(), &type.getParams()));
    // Only this kind of request receives the callback; makeRequestForContentDoc isn't given one.
    request->m_pCallback = callback;
    return request;
}

Owner<FamSymParExecDataImpl> makeRequestForContentDoc(const FamilySymbol& type, const Family& family,
                                                      const kvo::Map<ElementId, ElementId>* alreadyThere) {
    const FamilyDocument* content = family.getFamilyDocument();
    Owner<FamSymParExecDataMultiDoc> request;
    // The request for other processes is assigned the content document itself, while the one for
    // this process refers to it by pointer. In the latter case the document has to stay alive and
    // unchanged until the request has been executed.
    if (DebugModes::FamSymRegenMultiProcess) {
        auto* data = new FamSymParExecDataMP;
        request.reset(data);
        data->m_famDoc = *content;
    } else {
        auto* data = new FamSymParExecDataSP;
        request.reset(data);
        data->m_pFamDoc = content;
    }
    request->m_pBigADoc = family.getDocument();
    request->m_famParams.assign(type.getParams());
    // Pruning works on the request's parameters, not on the type's. It has to come before the
    // elements are collected, or elements used only by removed parameters would be collected as
    // well.
    pruneParams(family, &request->m_famParams);
    // Starts with the project ids that already have a counterpart in the content document. A slave
    // that starts from its master adds the ids from the master's recording, since replaying it
    // brings those elements in.
    kvo::Set<ElementId> known;
    for (const auto& [id, small] : content->getBig2SmallMap())
        known.insert(id);
    if (alreadyThere)
        for (const auto& [id, small] : *alreadyThere)
            known.insert(id);
    collectParamValueElemXCopyCores(request->m_pBigADoc, request->m_famParams, &known, &request->m_elemXCopyCores);
    warnOfOwnFamily(known, family);
    return request;
}

// ---- Recorded changes: a slave starts from its master's ------------------------------------------------------------

bool isIncremental(const Family& family, const FamilySymbol& master, const ArrMembHistTable& history) {
    // The history is that of the type being prepared, not the master's, so a slave without one is
    // regenerated in full even if its master has a recording.
    const ADocument* doc = family.getDocument();
    // Requires a family with its own document: in a project, storing the result of each type would invalidate the
    // recording. Recordings aren't sent to other processes, and inactive masters have none.
    return master.isActive() && family.getFamilyDocument() && family.useIncrementalRegen() &&
           !master.isInUserInaccessibleFamily() && doc->getMainDocument() == doc && !history.isEmpty() &&
           !DebugModes::FamSymRegenIncrementalOff && !DebugModes::FamSymRegenMultiProcess;
}

// A holder without items counts as no recording, so the master is run again in that case.
bool hasRecording(const FamilySymbol& master) { return master.getReplayItems() && !master.getReplayItems()->isEmpty(); }

// Runs the master only to record its changes to the content document for its slaves.
Err recordChanges(FamilySymbol* master, unsigned* version, FailureDefinitionId* failure, BoolCallback* callback,
                  const kvo::Set<Atom>* changed) {
    // The null step makes regenPrep skip stretching and ask for the recording only. The flags for
    // posted errors and aborting aren't needed here, and regenPrep accepts null for them.
    Owner<FamSymParExecData> data;
    if (const Err result = master->regenPrep(nullptr, version, nullptr, nullptr, failure, callback, changed, &data))
        return result;
    // regenPrep also succeeds without data when the master computes no shape, for instance because
    // one of its family references is inactive. isIncremental doesn't check those references, so
    // the case is caught here.
    if (!data)
        return A_WARNED(Err_Failure, "Expected a FamSymParExecData from master!");
    // The master is executed at once, not handed back to the caller, because the slave's request
    // reads the master's recording when it is made.
    const Owner<ParallelizableExecutionResult> result = data->execute();
    const auto* recorded = asKindOf<FamSymParExecResultImpl>(result.get());
    // Only a run without a symbol error leaves a recording on the master. Otherwise nothing is
    // stored, and the slave's preparation still goes on.
    if (recorded && !recorded->m_errStatus.m_symErr && recorded->m_oReplayItemsHolder)
        recorded->m_oReplayItemsHolder->storeOnSymbol(master);
    return Err_Success;
}

// ---- The steps ------------------------------------------------------------------------------------------------------

// Inactive types keep their last shape. Types of the family that owns the document use its content directly.
bool computesShape(const FamilySymbol& type) {
    // The family is tested for null before its document is used. Null references are ignored, but
    // a single inactive one is enough to keep the last shape.
    const Family* family = type.getSymbolFamily();
    return type.isActive() && family && family->getId() != family->getDocument()->getOwnerFamilyId() &&
           std::none_of(type.getFamilyRefs().begin(), type.getFamilyRefs().end(),
                        [](const FamilyRef* ref) { return ref && !ref->isActive(); });
}

// Holds what the steps of one preparation pass to each other. They must run in the order of their
// declaration, once each: the first sets m_master, on which isSlave depends, and makeRequest moves
// the collected arguments and history out. The constructor needs a type with a family, which
// computesShape ensures.
class RegenPreparation {
public:
    // If `step` is null, only the changes to the family's document are recorded.
    RegenPreparation(FamilySymbol* type, GeomGenerator* step, unsigned* version, const kvo::Set<Atom>* changed,
                     BoolCallback* callback, FailureDefinitionId* failure)
        : m_type(*type),
          m_family(*type->getSymbolFamily()),
          m_step(step),
          m_version(version),
          m_changed(changed),
          m_callback(callback),
          m_failure(failure) {}

    void takeValuesOfMaster();
    Err stretch();  // Err_NotApplicable: the family must be regenerated
    Err describeType();
    void takeArrayHistory();
    Err recordChangesOfMaster();
    Owner<FamSymParExecData> makeRequest();

private:
    // Only meaningful after takeValuesOfMaster; while m_master is still null this would call every
    // type a slave.
    bool isSlave() const { return m_master != &m_type; }

    FamilySymbol& m_type;
    Family& m_family;
    GeomGenerator* m_step;
    unsigned* m_version;
    const kvo::Set<Atom>* m_changed;
    BoolCallback* m_callback;
    FailureDefinitionId* m_failure;

    FamilySymbol* m_master = nullptr;  // the type itself if it has no master
    GLine m_stretchLine;
    // Both are set by stretch and stay false when only changes are recorded. This
    // m_mayBeStretchable is separate from the flag of the same name that makeArgs computes.
    bool m_mayBeStretchable = false, m_hasStretchingFailed = false;
    const FamilySymbol* m_prototype = nullptr;
    Owner<FamSymRegenArgsHiData> m_args;
    bool m_resetsHandles = false;
    ArrMembHistTable m_history;
    bool m_isIncremental = false;
};

// A slave without a master is treated as its own master.
void RegenPreparation::takeValuesOfMaster() {
    m_master = m_type.getMasterSymbol() ? m_type.getMasterSymbol() : &m_type;
    if (!isSlave())
        return;
    if (!m_step)
        A_WARN("Unexpectedly modifying a slave");
    // Done before all other steps, so that stretching, pruning and the request see the master's
    // values.
    m_type.assignParams(m_master->getParams(), false);
}

// Without a step there is no shape to make, so a recording run goes straight on to the full
// preparation. Otherwise the call also fills the line, the prototype and the flags that
// makeRequest passes on.
Err RegenPreparation::stretch() {
    return m_step ? m_type.regenerateByStretchingIfPossible(&m_stretchLine, m_changed, &m_mayBeStretchable,
                                                            &m_prototype, &m_hasStretchingFailed)
                  : Err_NotApplicable;
}

Err RegenPreparation::describeType() {
    m_args = makeArgs(m_type, m_family, *m_version);
    if (!setUpBending(m_type, m_family, m_args.get())) {
        if (m_failure)
            *m_failure = FamSymRegenFailures::CantBendGeometry;
        return Err_Failure;
    }
    m_resetsHandles = m_type.shouldResetGeomRefHandles();
    // In a real regeneration, a loaded family's handles aren't reset: the type's mark is cleared
    // and the request says no. In-place families and recording runs keep the flag.
    if (m_resetsHandles && m_step && !m_family.isInPlace()) {
        A_WARN("Attempting to reset FamGeomRefHandles of a loaded family");
        m_type.doneResetGeomRefHandles();
        m_resetsHandles = false;
    }
    return Err_Success;
}

void RegenPreparation::takeArrayHistory() {
    // Works on a copy, so clearing the upgrade mark doesn't touch the type's own table. A type
    // without a table leaves the history empty, which rules out incremental regeneration.
    if (const ArrMembHistTable* own = m_type.getArrMembHistTable())
        m_history.assign(*own);
    m_history.setAwaitingUpgrade(false);
}

Err RegenPreparation::recordChangesOfMaster() {
    // Needs the history from takeArrayHistory. The result is kept for types without a master too,
    // because makeRequest passes it on.
    m_isIncremental = isIncremental(m_family, *m_master, m_history);
    if (!isSlave() || !m_isIncremental)
        return Err_Success;
    // A recording that names elements which no longer exist can't be replayed. Clearing it first
    // makes hasRecording false below, so the master is recorded anew.
    if (hasInvalidElement(m_family.getDocument(), m_master->getReplayIds()))
        m_master->clearReplayItems();
    return hasRecording(*m_master) ? Err_Success : recordChanges(m_master, m_version, m_failure, m_callback, m_changed);
}

Owner<FamSymParExecData> RegenPreparation::makeRequest() {
    const bool startsFromMaster = isSlave() && m_isIncremental;
    Owner<FamSymParExecDataImpl> request =
        m_family.getFamilyDocument()
            ? makeRequestForContentDoc(m_type, m_family, startsFromMaster ? &m_master->getReplayIdMap() : nullptr)
            : makeRequestInProject(m_type, m_family, m_callback);
    request->m_geomStepVersion = *m_version;
    request->m_bUseArrMembHist = m_family.hasBeenLoadedAfter(FamilyVersionKey::ArrayMemberHistory);
    // Must be computed before the swap below takes the history away. A family loaded after
    // ArrayMemberHistory with an empty history gets use and upgrade both true; with entries it
    // gets use only; an older one gets neither.
    request->m_bUpgradeArrMembHist = request->m_bUseArrMembHist && m_history.isEmpty();
    request->m_arrMembHistTable.swap(m_history);
    request->m_oHiData = std::move(m_args);
    request->m_oReplayItemsHolder.reset(new ReplayItemsHolder(m_master, m_isIncremental));
    request->m_oFamSymProxy = makeProxy(m_type, m_family);
    request->m_stretchLine = m_stretchLine;
    request->m_pPrototype = m_prototype;
    request->m_bBuildingReplayListOnly = !m_step;
    request->m_bMayBeStretchable = m_mayBeStretchable;
    request->m_bStretchingFailed = m_hasStretchingFailed;
    request->m_bFamIsCuttableInSymbol = m_family.isCuttable() && !m_family.isCuttableInInst();
    request->m_bResetGeomRefHandles = m_resetsHandles;
    request->m_bTagGeoms = isFamilyGeometryTagged(&m_family);
    request->m_bIncrementalRegen = m_isIncremental;
    request->m_bIsASlave = isSlave();
    request->m_dbgString =
        AString::format("[%s];Fam/Master/Sym=%d/%d/%d", m_type.getFullName().c_str(), m_family.getId().getInt(),
                        m_master->getId().getInt(), m_type.getId().getInt());
    // The request is built through its implementation type and handed over as the base type that
    // callers execute.
    return Owner<FamSymParExecData>(request.release());
}

}  // namespace

// Success with null data means that there is nothing left to execute: either the type computes no
// shape or it has been stretched already. Success with data leaves the shape to whoever executes
// the request. The version and data pointers must not be null, while the two flags and the failure
// may be.
Err FamilySymbol::regenPrep(GeomGenerator* step, unsigned* version, bool* didPostError, bool* shouldAbort,
                            FailureDefinitionId* failure, BoolCallback* callback, const kvo::Set<Atom>* changed,
                            Owner<FamSymParExecData>* data) {
    for (bool* flag : {didPostError, shouldAbort})
        if (flag)
            *flag = false;
    data->reset();
    if (!computesShape(*this))
        return Err_Success;
    RegenPreparation run(this, step, version, changed, callback, failure);
    run.takeValuesOfMaster();
    // Any result but Err_NotApplicable is final, whether the stretching succeeded or failed.
    if (const Err stretched = run.stretch(); stretched != Err_NotApplicable)
        return stretched;
    if (const Err err = run.describeType())
        return err;
    run.takeArrayHistory();
    if (const Err err = run.recordChangesOfMaster())
        return err;
    *data = run.makeRequest();
    return Err_Success;
}
