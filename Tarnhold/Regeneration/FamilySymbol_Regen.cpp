// The dependencies of a type. It is regenerated exactly when one of them changes.
#define A_SOURCE "Elem\\FamilySymbol"
#include "Family/Family.h"
#include "Family/FamilyElemIPFRef.h"
#include "Family/FamilySubstitutionMarkerCell.h"
#include "Graphics/FamilyPattern.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Forms/ComplexOpening.h"
#include "Kernova/Forms/Opening.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/ARuntimeClass.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Journal.h"
#include "Regeneration/BaseFamilySymbolGStep.h"
#include "Regeneration/FamilySymbolSteps.h"
#include "Regeneration/RefToFamSymFSDO.h"
#include "Regeneration/ReinforcementCouplerFamilyUtils.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ScopesWithoutEffect.h"
#include "TovelDB/Families/FamSymRegenData.h"
#include "TovelDB/Families/SeparatedFamilies.h"
#include "TovelDB/Helpers/PatternHelper.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "Types/FamilySlaveTrackerElem.h"
#include "Types/FamilySymbol.h"
#include "Wallix/HostObj.h"

namespace {

// A null family counts as not placed with its contents.
bool isPlacedWithItsContents(const FamilyBase* family) { return family && (family->isInPlace() || family->isAdHoc()); }

}  // namespace

// ---- Dependencies of the geometry --------------------------------------------------------------------------------

namespace {

// The content of an in-place type is built on dummies of project elements. Dependencies on a dummy are replaced by
// dependencies on the element it represents, as given by the type's references.
void addInPlaceParents(const FamilySymbol& type, const Family& family, Arr<Atom>* parents) {
    const ADocument* doc = family.getDocument();
    // Hosts matter only if the family cuts something. Otherwise the set stays empty and no Finish
    // atom is dropped below.
    const bool cutsHosts = family.hasAnyCuts() || family.hasAnyComplexCuts();
    kvo::Map<ElementId, ElementId> standIns;
    kvo::Set<ElementId> hosts;
    // Dummy i of the family and reference i of the type belong together, so both are read with the
    // same index.
    for (int i = 0; i < type.getNumRefs(); ++i) {
        const auto* dummy = asKindOf<const FamilyElemIPFRef>(family.getDummyRef(i));
        if (!dummy)
            continue;
        // The host is recorded even if the type's own reference turns out to be missing or unset.
        if (cutsHosts)
            hosts.insert(dummy->getRefId());
        const auto* ref = asKindOf<const FamilyElemIPFRef>(type.getFamilyRef(i));
        // Both ids must be valid. A dummy without a counterpart gets no entry, so atoms on it are
        // treated below like those on any other element.
        if (ref && dummy->getElemRefId().isValid() && ref->getElemRefId().isValid())
            standIns[dummy->getElemRefId()] = ref->getElemRefId();
    }

    Arr<Atom> atoms;
    family.getSymbolParentAtoms(&atoms);
    // The class is looked up by name and may be null. In that case every host gets the snapshot
    // with index 2.
    const ARuntimeClass* sweepHost = ARuntimeClass::findClassByPersistentName("SweepHost");
    for (const Atom& atom : atoms) {
        ElementId id = atom.getElementId();
        const auto standIn = standIns.find(id);
        if (standIn == standIns.end()) {
            if (id.isValid() && !family.containsElementId(id))
                parents->append(atom);
            continue;
        }
        if (atom.getType() == AtomType::Finish && hosts.count(id))
            continue;  // the host is only finished after the type has cut it
        // If dummy 10 stands for element 50, an atom (Finish, 10) becomes (Finish, 50). The type
        // and the other data of the atom are kept.
        id = standIn->second;
        // Use the host's solids from before it was cut, because the type takes part in the cutting.
        const HostObj* host = atom.getType() == AtomType::GeomStep ? doc->getElementAs<HostObj>(id) : nullptr;
        // The snapshot is used only where a dummy was really replaced by a different host. If both
        // ids are equal, the atom is passed on as it was.
        if (host && id != atom.getElementId())
            parents->append(GeomStepList::snapshotAtom(id, sweepHost && host->isKindOf(sweepHost) ? 3 : 2));
        else
            parents->append(Atom(atom.getType(), id, atom.getOtherData()));
    }
}

// An element used as such a value is drawn with the type.
void addNamedElement(const FamilySymbol& type, ElementId paramId, Arr<Atom>* parents) {
    // A missing value, a value of another kind and an invalid id all add nothing.
    const Owner<ParameterValue> value = type.getParameterValue(paramId);
    if (value && value->isElementId() && value->asElementId().isValid())
        parents->append(Atom(AtomType::Finish, value->asElementId()));
}

}  // namespace

// Atoms are only appended, so the caller's list may already hold others. For an inactive type or
// one without a family the list stays as it was.
void FamilySymbol::addParentAtoms(Arr<Atom>* parents) const {
    const AllowExpansionForReason expansion(0, 3);
    if (!isActive())
        return;  // inactive types keep their last geometry
    const Family* family = getSymbolFamily();
    if (!family) {
        A_WARN("Where is the Family?");
        return;
    }
    // The access lasts as long as this object, so it must stay a named local variable that covers
    // all the calls below.
    const AllowUnplacedElemAccess access(family->getDocument());
    const bool isTimed = DebugModes::FamSymAddParentAtomsTiming;
    // The full name is fetched and formatted only if timing is on, because this method is called
    // for ordinary regeneration too.
    const BlockTimerToJournal timer(
        isTimed ? AString::format("FamSym::addParentAtoms of [%s]: id = %d", getFullName().c_str(), getId().getInt())
                : AString(),
        isTimed);

    for (const FamilyRef* ref : m_refs)
        if (ref)
            ref->addFamSymParentAtoms(family, parents);
    if (family->isInPlace())
        addInPlaceParents(*this, *family, parents);

    // A slave waits for the first geometry step of its master. If the master has no geometry
    // steps, the atom has the index -1 and is added all the same. A missing master is reported,
    // and the remaining parents are still collected.
    if (isASlave()) {
        if (const FamilySymbol* master = getMasterSymbol())
            parents->append(master->getFirstGStepAtom());
        else
            A_WARN("Master FamSym not found");
    }
    // This atom belongs to the master's id, while the next two belong to the type itself.
    parents->append(Atom(AtomType::TypeParamAdded, getMasterSymbolId()));
    parents->append(Atom(AtomType::TypeParamsAdjusted, getId()));
    parents->append(Atom(AtomType::InPlaceTypeMove, getId()));
    parents->append(Atom(AtomType::FamilyContents, m_familyId));

    // Only columns depend directly on these two values. The pattern is additionally handled as an
    // element below, for all categories.
    if (getCategoryId() == OST_Columns) {
        parents->append(Atom(AtomType::Param, getId(), COARSE_SCALE_FILL_PATTERN_ID_PARAM));
        parents->append(Atom(AtomType::Param, getId(), COARSE_SCALE_FILL_PATTERN_COLOR));
    }
    addNamedElement(*this, LEADER_ARROWHEAD, parents);
    // For a column, the Param atom above reacts when another pattern is chosen, while this one
    // reacts when the chosen pattern itself changes.
    addNamedElement(*this, COARSE_SCALE_FILL_PATTERN_ID_PARAM, parents);

    const ADocument* doc = getDocument();
    // The last two arguments are the lists for parents and for order. addOrderAtoms() calls the
    // same function with the lists exchanged, so each call gets only its own kind of atom.
    addParentAtomsOfContents(*family, doc, *m_pParams, parents, nullptr);
    if (const PatternHelper* patterns = getPatternHelper())
        patterns->addParentAtoms(parents);
    getFamilyParametersAtoms(false, parents);
}

// Inactive types and types without a family add nothing, as in addParentAtoms(). Here too, atoms
// are only appended to what the list already holds.
void FamilySymbol::addOrderAtoms(Arr<Atom>* atoms, bool skipOwnerInstance) const {
    if (!isActive())
        return;
    const Family* family = getSymbolFamily();
    if (!family) {
        A_WARN("No family");
        return;
    }
    const ADocument* doc = getDocument();
    for (const FamilyRef* ref : m_refs)
        if (ref)
            ref->addFamSymOrderAtoms(family, atoms);

    // Ids without an element in the document are skipped, and so are slave trackers. All other
    // members have to be finished first.
    for (const auto& [id, index] : family->getContents()) {
        const Element* member = doc->getElement(id);
        if (member && !asKindOf<const FamilySlaveTrackerElem>(member))
            atoms->append(Atom(AtomType::Finish, id));
    }
    atoms->append(Atom(AtomType::Finish, m_familyId));
    // The caller can leave out the owner instance. For a family that isn't in-place the flag has
    // no effect.
    if (!skipOwnerInstance && family->isInPlace())
        atoms->append(Atom(AtomType::TypeChoice, m_ownerInstanceId));

    // The prototype counts only if this type is a slave, both it and its master may be
    // stretchable, and a prototype id is set. If any of these fails, no atom is added and nothing
    // is reported; only an id that leads to no type gives a warning.
    const FamilySymbol* master = m_bMayBeStretchable && isASlave() ? getMasterSymbol() : nullptr;
    if (master && master->m_bMayBeStretchable && m_stretchPrototypeId.isValid()) {
        if (const auto* prototype = doc->getElementAs<FamilySymbol>(m_stretchPrototypeId))
            atoms->append(prototype->getFirstGStepAtom());
        else
            A_WARN("Invalid stretch prototype id");
    }
    atoms->append(Atom(AtomType::FamilyReplica, m_familyId));

    // This return must stay behind the atoms above, which are needed whether or not the family has
    // its own document.
    if (familySeparationON() && family->getFamilyDocument())
        return;  // the nested content is in that document
    addParentAtomsOfContents(*family, doc, *m_pParams, nullptr, atoms);
}

// One atom per parameter of the type. Parameters that nothing in the family uses don't affect geometry.
void FamilySymbol::getFamilyParametersAtoms(bool includeTrivial, Arr<Atom>* atoms) const {
    const FamilyBase* family = getSymbolFamilyBase();
    if (!atoms || !family) {
        A_WARN(!atoms ? "Null atoms" : "Null family");
        return;
    }
    // getAllAtoms() asks for the trivial parameters too, since it has to list every atom of the
    // type. The parents and the steps leave them out, so changing an unused parameter doesn't
    // regenerate geometry.
    for (ElementId id : m_pParams->getFamilyParamIter(true, true, -1, 0))
        if (includeTrivial || !family->isParamIdTrivial(id))
            atoms->append(Atom(AtomType::Param, getId(), id));
}

// ---- The finish --------------------------------------------------------------------------------------------------

Err FamilySymbol::finishOrGetParents(Arr<Atom>* parents) {
    // The method has two modes. With a list it only reports what the finish depends on; with null
    // it does the finish itself. The parents reported must therefore cover whatever the second
    // half reads.
    const ADocument* doc = getDocument();
    if (parents) {
        const Family* family = getSymbolFamily();
        if (!family)
            return A_WARNED(Err_Failure, "Where is the Family pointer?");
        const AllowExpansionSpecificFamilysElements expansion(m_familyId);
        addFinishParentAtomsOfContents(*family, doc, *m_pParams, parents);
        parents->append(Atom(AtomType::FamilyTypesFinish, m_familyId));
        return InsertableObj::finishOrGetParents(parents);
    }

    // The model graphics are normally drawn on every finish. In the debug mode they are drawn only
    // if the first geometry step was touched, and not at all without a document.
    bool drawsModel = true;
    if (DebugModes::FamilyWithoutNecessaryParent) {
        if (!doc)
            A_WARN("No document");
        drawsModel = doc && doc->getRegenStepRepository()->isAtomTouched(getFirstGStepAtom(), doc);
    }
    if (drawsModel)
        generateFamilySymbolModelGRep();  // completes the existing graphics
    // A marker left on the type is removed with a warning, and the finish goes on.
    if (const Cell* marker = getFamilySubstitutionMarkerCell(this)) {
        A_WARN("FamilySubstitutionMarkerCell found in regenerating FamSym. Will remove it.");
        removeCell(marker);
    }
    return InsertableObj::finishOrGetParents(nullptr);
}

// ---- Atoms and steps of the type itself --------------------------------------------------------------------------

void FamilySymbol::getAllAtoms(Arr<Atom>* atoms) const {
    // The rows are listed whether or not the type has a matching step at the moment. SlaveType,
    // for example, appears here for every type, although getDetermRegenSteps() creates its step
    // only for certain slaves. TypeFaceTypes occurs twice, with the indices -1 and 0.
    static constexpr struct {
        int type, index;
    } kOwn[] = {{AtomType::TypeParamAdded, -1}, {AtomType::TypeParamsAdjusted, -1}, {AtomType::TypeFaceTypes, -1},
                {AtomType::TypeFaceTypes, 0},   {AtomType::SubstituteFaceMap, -1},  {AtomType::TypeParams, -1},
                {AtomType::TypeOrigin, -1},     {AtomType::SlaveType, -1},          {AtomType::InPlaceTypeMove, -1}};
    for (const auto& own : kOwn)
        atoms->append(Atom(own.type, getId(), own.index));
    for (ElementId id : {HYL_ELECTRICAL_DATA, SYMBOL_FAMILY_NAME_PARAM, QRZ_LIGHT_PHOTOMETRIC_FILE_CACHE})
        atoms->append(Atom(AtomType::Param, getId(), id));
    // Passing true includes parameters that nothing in the family uses, because they have atoms
    // too.
    getFamilyParametersAtoms(true, atoms);
    for (const FamilyRef* ref : m_refs)
        if (ref)
            ref->getAllAtoms(this, atoms);
    atoms->append(Atom(AtomType::CouplerParamsCheck, getId()));
    InsertableObj::getAllAtoms(atoms);
}

// The steps are allocated here and handed over through the list; the type keeps no pointer to
// them. Which steps exist depends on the category, the references, the master and the parameters,
// so a change in one of these can change the set.
void FamilySymbol::getDetermRegenSteps(Arr<RegenStep*>* steps) const {
    steps->append(new RegenStepAddFamilyParam(getId()));
    steps->append(new AdjustFamilyParamsStep(getId()));
    if (getCategoryId() == OST_Columns)
        steps->append(new SetSubstituteFaceMapStep(getId()));
    if (getCategoryId() == OST_Walls)
        steps->append(new RegenStepFaceTypes(getId()));
    for (const FamilyRef* ref : m_refs)
        if (ref)
            ref->getDetermRegenSteps(this, steps);

    const FamilySymbol* master = isASlave() ? getMasterSymbol() : nullptr;
    // The step does nothing itself and only provides the SlaveType atom. A master that is itself a
    // slave, or whose family is placed with its contents, gets none for its slaves. Types added
    // during regeneration get the same step from FamSymFinish::registerAddedTypes().
    if (master && DebugModes::FamilySlaveTrackersOn && !master->isASlave() &&
        !isPlacedWithItsContents(master->getSymbolFamilyBase()))
        steps->append(new DoNothingStep(AtomType::SlaveType, getId()));

    Arr<Atom> params;
    // The family is checked first because getFamilyParametersAtoms() would warn about a missing
    // one.
    if (getSymbolFamily())
        getFamilyParametersAtoms(false, &params);
    if (!params.empty()) {
        // This step bundles the parameters into one atom. With three used parameters it has three
        // parents, and whoever depends on TypeParams reacts to a change in any of them. Without
        // used parameters there is no step.
        auto* anyParam = new DoNothingStep(AtomType::TypeParams, getId());
        anyParam->setParents(params);
        steps->append(anyParam);
    }
    if (getCategoryId() == OST_Coupler)
        steps->append(new RegenStepFamilySymbolRebarCouplerParamsValidation(getId()));
    InsertableObj::getDetermRegenSteps(steps);
}

// Touches the bundled parameter atom, the first geometry step and the finish, and then schedules
// the slaves, which depend on this type's geometry.
void FamilySymbol::markTouchedAfterParamChange() {
    markAtomTouched(AtomType::TypeParams);
    const Atom geometry = getFirstGStepAtom();
    // A negative index means that the type has no geometry step, so there is nothing to touch.
    if (geometry.getOtherData() >= 0)
        markAtomTouched(geometry.getType(), geometry.getOtherData());
    markAtomTouched(AtomType::Finish);
    scheduleSlaveUpdate();
}

// ---- The geometry step -------------------------------------------------------------------------------------------

Atom FamilySymbol::getFirstGStepAtom() const {
    // The index is -1 if the type has no geometry steps. Callers must test for it before they
    // treat the atom as a real step.
    return Atom(AtomType::GeomStep, getId(), hasGeomSteps() ? getGeomSteps().firstBRepGStep() : -1);
}
Atom FamilySymbol::getLastGStepAtom() const {
    return Atom(AtomType::GeomStep, getId(), hasGeomSteps() ? getGeomSteps().lastBRepGStep() : -1);
}

// Returns the first matching step among those of the element itself, or null if there is none.
GeomStep* FamilySymbol::getFamSymBaseGStep() const {
    if (hasGeomSteps())
        for (GeomStep* step : getGeomSteps().getGList(GStepType::Element))
            if (asKindOf<BaseFamilySymbolGStep>(step))
                return step;
    return nullptr;
}

// ---- Additional data from regeneration ---------------------------------------------------------------------------

void FamilySymbol::getFamSymRegenDataImpl(const ARuntimeClass* dataClass, Arr<const FamSymRegenData*>* data) const {
    // Goes from the last entry to the first. If entries 0 and 2 match, the result is entry 2 and
    // then entry 0. Null entries are skipped.
    for (int i = m_arrFamSymRegenData.size() - 1; i >= 0; --i)
        if (m_arrFamSymRegenData[i] && m_arrFamSymRegenData[i]->isKindOf(dataClass))
            data->append(m_arrFamSymRegenData[i]);
}

// Because the list is filled backwards, data[0] is the match that was stored last. Further matches
// are ignored, and without a match the result is null.
const FamSymRegenData* FamilySymbol::getUniqueFamSymRegenDataImpl(const ARuntimeClass* dataClass) const {
    Arr<const FamSymRegenData*> data;
    getFamSymRegenDataImpl(dataClass, &data);
    return data.empty() ? nullptr : data[0];
}

// ---- In-place families: elements that their content depends on -----------------------------------------------------

namespace {

// The host of an opening, or the first element cut by an instance; -1 if the member depends on none.
ElementId findTotalParent(const Element* member) {
    // An opening without a valid host isn't settled yet and goes on to the checks below.
    if (const auto* opening = asKindOf<const Opening>(member); opening && opening->getHostId().isValid())
        return opening->getHostId();
    // This id is returned even if it is invalid; the caller tests it.
    if (const auto* opening = asKindOf<const ComplexOpening>(member))
        return opening->getHostId();
    const auto* instance = asKindOf<const FamilyInstance>(member);
    const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
    // Each cut is resolved through its reference index to an element of the instance, with the
    // instance's host as a substitute. A valid host therefore ends the loop at the first cut. An
    // instance whose type has no cuts yields no parent, even if it has a host.
    for (int i = 0; type && i < type->getNumCuts(); ++i) {
        int refIndex = -1;
        type->getCut(i, nullptr, nullptr, &refIndex);
        const ElementId id = instance->getRefId(refIndex);
        if (id.isValid() || instance->getHostId().isValid())
            return id.isValid() ? id : instance->getHostId();
    }
    return ElementId();
}

}  // namespace

// Only in-place families that aren't 2D contribute. The ids are added to the set, which isn't
// cleared first.
void FamilySymbol::extractSetOfInPlaceTotalParentIds(const FamilyBase* familyBase, kvo::Set<ElementId>* ids) {
    const auto* family = asKindOf<const Family>(familyBase);
    if (!family || !family->isInPlace() || family->is2d())
        return;
    ADocument* doc = family->getDocument();
    const AllowUnplacedElemAccess access(doc);
    for (const auto& [id, index] : family->getContents()) {
        const Element* member = doc->getElement(id);
        const ElementId parent = member ? findTotalParent(member) : ElementId();
        // Members without a parent are left here, so the references below are examined only for
        // members that have one.
        if (!parent.isValid())
            continue;
        // A member can also serve as a dummy. In that case the elements on which its reference
        // depends for deletion are added as well as its parent.
        if (const int dummy = family->getDummyRefIdx(id); dummy >= 0) {
            FYI::fyiComment("extractSetOfInPlaceTotalParentIds() found Opening or CO among its refs.");
            family->getDummyRef(dummy)->addDeletionParents(nullptr, doc, ids, nullptr, nullptr);
        }
        ids->insert(parent);
    }
}

void FamilySymbol::initSetOfInPlaceTotalParentIds(const kvo::Set<ElementId>& ids) {
    // Comes before the change to the stored set, in the same way as FamSymFinish::run() calls it
    // before storing results.
    preTouch();
    // Replaces the whole set, whereas addSetOfInPlaceTotalParentIds() merges this set into the
    // caller's.
    m_setOfInPlaceTotalParentIds = ids;
}

void FamilySymbol::addSetOfInPlaceTotalParentIds(kvo::Set<ElementId>* ids) const {
    ids->insert(m_setOfInPlaceTotalParentIds.begin(), m_setOfInPlaceTotalParentIds.end());
}
