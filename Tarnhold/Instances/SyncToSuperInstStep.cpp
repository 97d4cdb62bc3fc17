// Brings one aspect of a part in line with the descriptor in its super-instance's type each time a
// step runs. The atom of the step selects a function in kAspects, and if that changes nothing, the
// step reports that it did nothing. Values can still be changed while the part regenerates, so the
// recheck aspect compares them again and posts a callback, which touches the atoms that differ for
// a further round. Two more functions tell without writing whether there is anything to bring in
// line.
#define A_SOURCE "Elem\\FamSubInstStuff"
#include "Instances/SyncToSuperInstStep.h"

#include "Adaptive/CutBorderTileGStep.h"
#include "Family/Family.h"
#include "Family/SubInstFamRefData.h"
#include "Instances/FamilyInstance.h"
#include "Instances/SubInstances.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "Types/FamSubInstDescriptor.h"

namespace {

// ---- One function per aspect; returns true if anything changed ---------------------------------------------------

bool syncType(FamilyInstance& part, const FamSubInstDescriptor& descriptor, const Atom&) {
    if (part.getTypeId() == descriptor.m_masterSymId)
        return false;
    // If the change fails, the part keeps its former type and the step counts as idle.
    if (part.changeTypeIdInternal(descriptor.m_masterSymId, nullptr, false) == Err_Success)
        return true;
    A_WARN("Failed to change symbol id");
    return false;
}

bool syncFlips(FamilyInstance& part, const FamSubInstDescriptor& descriptor, const Atom&) {
    bool changed = false;
    if (part.flippedX() != descriptor.m_bFlippedX) {
        // flipX toggles, so it is called only where the two sides differ; calling it twice would
        // undo it.
        part.flipX();
        changed = true;
    }
    if (part.flippedY() != descriptor.m_bFlippedY) {
        part.flipY();
        changed = true;
    }
    return changed;
}

bool syncParam(FamilyInstance& part, const FamSubInstDescriptor& descriptor, const Atom& atom) {
    const ADocument* doc = part.getDocument();
    const ElementId param(atom.getOtherData());
    ParamStorage wanted, present;
    // The descriptor no longer has the parameter, so there is nothing to copy; syncParamSet
    // removes it from the part.
    if (descriptor.m_instParams.getParam(doc, param, &wanted) != Err_Success)
        return false;
    if (part.getInstanceParams().getParam(doc, param, &present) == Err_NotFound)
        return A_WARNED(false, AString::format("ParamId %d gone", param.getInt()));
    if (present == wanted)
        return false;
    if (part.getInstanceParamsForWrite()->setParam(param, wanted) != Err_Success)
        return A_WARNED(false, "Failed to set Param Value");
    // The step stands for the InstanceParamInput atom, so the Param atom of the value has to be
    // touched separately.
    part.markAtomTouched(AtomType::Param, param);
    return true;
}

// The area of the tile isn't a parameter of the type.
bool syncArea(FamilyInstance& part, const FamSubInstDescriptor& descriptor, const Atom&) {
    ParamStorage wanted, present;
    if (descriptor.m_instParams.getParam(part.getDocument(), HOST_AREA_COMPUTED, &wanted) != Err_Success ||
        (part.getParameterStorage(HOST_AREA_COMPUTED, &present) && present == wanted))
        return false;
    part.addParamDouble(HOST_AREA_COMPUTED, wanted.getDbl());
    return true;
}

bool syncParamSet(FamilyInstance& part, const FamSubInstDescriptor& descriptor, const Atom&) {
    const FamilyParams& present = part.getInstanceParams();
    // Only removes. With A, B and C in the part and A, C and D in the descriptor, B goes and D
    // isn't added. The ids are collected first, since deleting would shift the indices of the
    // loop.
    Arr<ElementId> foreign;
    for (int i = present.getNumNamedParams() - 1; i >= 0; --i)
        if (!descriptor.m_instParams.lookup(present.getNamedParam(i)))
            foreign.push_back(present.getNamedParam(i));
    for (ElementId id : foreign)
        part.getInstanceParamsForWrite()->deleteParamRaw(id);
    return !foreign.empty();
}

// Compares without creating anything, so isAboutToDoNothing can use it too. The index must exist
// in the descriptor; callers check first that both lists have the same length.
bool isSameRef(const FamilyInstance& part, const FamSubInstDescriptor& descriptor, int index) {
    CompareFamSubInstRefData data;
    data.m_family = part.getFamInstFamily();
    const FamilyRef* present = part.getFamilyRef(index);
    return present && descriptor.m_refs[index]->willCreateFamSubInstRefIdenticalTo(*present, data);
}

bool syncRefs(FamilyInstance& part, const FamSubInstDescriptor& descriptor, const Atom&) {
    CreateFamSubInstRefData data;
    data.m_family = part.getFamInstFamily();
    const int numRefs = descriptor.m_refs.size();
    // With different counts the indices no longer correspond, so the whole list is replaced.
    // Otherwise only references that differ are.
    if (numRefs != part.getNumRefs()) {
        part.clearFamilyRefs();
        for (const FamilyRef* ref : descriptor.m_refs)
            part.addRef(ref->createFamSubInstRef(data));
        return true;
    }
    bool changed = false;
    for (int i = numRefs - 1; i >= 0; --i) {
        if (isSameRef(part, descriptor, i))
            continue;
        part.setFamilyRef(i, descriptor.m_refs[i]->createFamSubInstRef(data));
        changed = true;
    }
    return changed;
}

bool syncCurve(FamilyInstance& part, const FamSubInstDescriptor& descriptor, const Atom&) {
    const FamilyInstance* super = part.getSuperInstance();
    if (!descriptor.m_oGCurve || !super)
        return false;
    CurveDriver* driver = part.getCurveDriverForWrite();
    if (!driver)
        return A_WARNED(false, "No curve driver");
    // The descriptor is shared by the instances of the type, so the super-instance's transform
    // goes on a copy.
    Owner<GCurve> curve = descriptor.m_oGCurve->copy();
    if (curve->transform(super->getTrf()) != Err_Success)
        return A_WARNED(false, "Failed to transform driving GCurve for sub-instance");
    part.preTouch();
    kvo::Set<Atom> changed;
    driver->setCurve(&part, std::move(curve), false, true, nullptr, &changed);
    return !changed.empty();
}

bool syncGeomStep(FamilyInstance& part, const FamSubInstDescriptor& descriptor, const Atom& atom) {
    return descriptor.m_oGStepAdder && descriptor.m_oGStepAdder->syncGStep(&part, atom.getOtherData());
}

// Steps that are added to the part here also run in this regeneration.
bool syncGeomStepSet(FamilyInstance& part, const FamSubInstDescriptor& descriptor, const Atom&) {
    // New steps get ids from this counter on, which tells them apart below. If it was 7 and two
    // steps were added, 7 and 8 are scheduled and a step with id 5 is not.
    const int counter = part.getGeomSteps().getIdCounter();
    if (descriptor.m_oGStepAdder)
        descriptor.m_oGStepAdder->addGSteps(&part);
    addMissingCutBorderTileReplicaGSteps(&part);
    if (part.getGeomSteps().getIdCounter() == counter)
        return false;
    Arr<RegenStep*> steps;
    part.getGeomSteps().getDetermRegenSteps(&steps);
    for (RegenStep* given : steps) {
        // The list hands over its steps, so the owner frees those that are skipped; the others go
        // to the document.
        Owner<RegenStep> step(given);
        if (step->getAtom().getOtherData() < counter)
            continue;
        step->setUserChanged(false);
        step->setStepAlwaysNonConstant();
        part.getDocument()->addStepIfConsistent(step.release());
    }
    return true;
}

// ---- Values that changed while the part was being regenerated ----------------------------------------------------

// Returns an atom for each difference, or nothing if everything matches.
Arr<Atom> findDifferences(const FamilyInstance& part, const FamSubInstDescriptor& descriptor) {
    // Covers the named parameters and the geometry steps only; type, flips, references and curve
    // aren't compared. A parameter that the part lacks is no difference. The atom is chosen as in
    // getSubInstRegenSteps, so that touching it runs syncArea, syncParam or syncGeomStep.
    const ADocument* doc = part.getDocument();
    Arr<Atom> atoms;
    for (int i = descriptor.m_instParams.getNumNamedParams() - 1; i >= 0; --i) {
        ParamStorage wanted, present;
        const ElementId id = descriptor.m_instParams.getNamedParam(doc, i, &wanted);
        if (id == HOST_AREA_COMPUTED) {
            if (part.getParameterStorage(id, &present) && !(present == wanted))
                atoms.push_back(Atom(AtomType::Param, part.getId(), id.getInt()));
            continue;
        }
        if (part.getInstanceParams().getParam(doc, id, &present) == Err_Success && !(present == wanted))
            atoms.push_back(Atom(AtomType::InstanceParamInput, part.getId(), id.getInt()));
    }
    Arr<int> steps;
    if (descriptor.m_oGStepAdder)
        descriptor.m_oGStepAdder->getGStepIds(&steps, &part);
    for (int step : steps)
        if (!descriptor.m_oGStepAdder->isGStepInSync(&part, step))
            atoms.push_back(Atom(AtomType::SubInstanceGeomStep, part.getId(), step));
    return atoms;
}

// Keeps the id, not a pointer, because the part can be deleted before the callback runs. The
// differences are computed again then, so only atoms that still differ are touched.
class RedoSyncToSuperCB : public AfterExecutionCallback {
public:
    explicit RedoSyncToSuperCB(ElementId part) : m_partId(part) {}
    Err operator()(ADocument* doc) const override {
        const auto* part = doc->getElementAs<FamilyInstance>(m_partId);
        const FamSubInstDescriptor* descriptor = part ? findSubInstDescriptor(part).descriptor : nullptr;
        if (part && !descriptor)
            A_WARN("Sub-instance should have been deleted by now.");
        if (descriptor)
            for (const Atom& atom : findDifferences(*part, *descriptor))
                part->markAtomTouched(atom.getType(), atom.getOtherData());
        return Err_Success;
    }

private:
    ElementId m_partId;
};

// Returns false even if it finds differences: they are touched after this regeneration.
bool recheck(FamilyInstance& part, const FamSubInstDescriptor& descriptor, const Atom&) {
    // No callback is posted once everything matches, which ends the rounds.
    if (!findDifferences(part, descriptor).empty())
        part.getDocument()->postAfterExecutionCallback(new RedoSyncToSuperCB(part.getId()), nullptr);
    return false;
}

// ---- The aspect of each atom -------------------------------------------------------------------------------------

struct Aspect {
    int atomType;
    bool (*sync)(FamilyInstance& part, const FamSubInstDescriptor& descriptor, const Atom& atom);
};
// Needs an entry for each atom type that getSubInstRegenSteps follows; another type ends at the
// warning in sync.
constexpr Aspect kAspects[] = {
    {AtomType::TypeInUse, &syncType},
    {AtomType::InstanceFlips, &syncFlips},
    {AtomType::InstanceParamInput, &syncParam},
    {AtomType::Param, &syncArea},
    {AtomType::InstanceParamSet, &syncParamSet},
    {AtomType::InstanceRefs, &syncRefs},
    {AtomType::Curve, &syncCurve},
    {AtomType::SubInstanceGeomStep, &syncGeomStep},
    {AtomType::SubInstanceGeomSteps, &syncGeomStepSet},
    {AtomType::SubInstanceRecheck, &recheck},
};

bool sync(FamilyInstance& part, const FamSubInstDescriptor& descriptor, const Atom& atom) {
    for (const Aspect& aspect : kAspects)
        if (aspect.atomType == atom.getType())
            return aspect.sync(part, descriptor, atom);
    A_WARN("Bad atom");
    return false;
}

}  // namespace

Err SyncToSuperInstStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    auto* part = doc->getElementAs<FamilyInstance>(getElementId());
    // Quiet when only the parents are wanted or the part is being deleted, as a descriptor may be
    // missing then.
    const SubInstPlace place = part ? findSubInstDescriptor(part, parents || part->isMoribund()) : SubInstPlace();
    if (!place.superType)
        return Err_Success;
    if (!parents) {
        if (part->isMoribund() || !place.descriptor || !sync(*part, *place.descriptor, getAtom()))
            setStepDidNothing();
        return Err_Success;
    }
    const ElementId super = place.superInstance->getId();
    // These apply to each aspect: the part must have had its chance to delete itself, the table
    // must be settled, and so must the type, which holds the descriptors.
    parents->append(Atom(AtomType::SubInstanceSelfDestroy, getElementId()));
    parents->append(Atom(AtomType::SubInstances, super));
    parents->append(Atom(AtomType::SettledType, super));
    switch (getAtom().getType()) {
        case AtomType::SubInstanceGeomSteps:
            // getSubInstAtoms gives this atom to a super-instance that is itself a part, so sets
            // of steps are completed from the outside in.
            parents->append(Atom(AtomType::SubInstanceGeomSteps, super));
            break;
        case AtomType::InstanceFlips:
            parents->append(Atom(AtomType::SubInstanceFlips, super));
            break;
        case AtomType::Curve:
            // syncCurve applies the super-instance's transform, so that has to be final.
            parents->append(Atom(AtomType::InstanceTransform, super));
            parents->append(Atom(AtomType::SubInstanceCurve, super));
            break;
        default:
            break;
    }
    return Err_Success;
}

bool SyncToSuperInstStep::isAboutToDoNothing(const ControlledConstDocAccess& doc, const kvo::Set<Atom>*,
                                             Owner<IsAboutToDoNothingData>*) const {
    const auto* part = doc->getElementAs<FamilyInstance>(getElementId());
    const FamSubInstDescriptor* descriptor = part ? findSubInstDescriptor(part, true).descriptor : nullptr;
    // False leaves the decision to the execution, so it is the answer wherever this can't be told
    // in advance.
    if (!descriptor)
        return false;
    if (part->isMoribund())
        return true;
    switch (getAtom().getType()) {
        case AtomType::InstanceRefs:
            if (descriptor->m_refs.size() != part->getNumRefs())
                return false;
            for (int i = descriptor->m_refs.size() - 1; i >= 0; --i)
                if (!isSameRef(*part, *descriptor, i))
                    return false;
            return true;
        case AtomType::SubInstanceGeomStep:
            return descriptor->m_oGStepAdder &&
                   descriptor->m_oGStepAdder->isGStepInSync(part, getAtom().getOtherData());
        case AtomType::SubInstanceGeomSteps:
            // Both sources used by syncGeomStepSet have to have nothing to add.
            return !(descriptor->m_oGStepAdder && descriptor->m_oGStepAdder->needsGSteps(part)) &&
                   !hasMissingCutBorderTileReplicaGSteps(part);
        default:
            return false;
    }
}

bool isInStepWithSuperInst(const FamilyInstance& part) {
    const SubInstPlace place = findSubInstDescriptor(&part, true);
    if (!place.descriptor || place.superInstance->isMoribund())
        return false;
    const FamSubInstDescriptor& descriptor = *place.descriptor;
    // A descriptor with references, a curve, a step adder or an area gives false without a
    // comparison, so false doesn't prove a difference.
    if (part.getTypeId() != descriptor.m_masterSymId || part.flippedX() != descriptor.m_bFlippedX ||
        part.flippedY() != descriptor.m_bFlippedY || !descriptor.m_refs.empty() || descriptor.m_oGCurve ||
        descriptor.m_oGStepAdder || descriptor.m_instParams.lookup(HOST_AREA_COMPUTED))
        return false;
    // findDifferences goes through the descriptor's parameters and misses extra ones of the part,
    // so these are looked for here.
    const FamilyParams& present = part.getInstanceParams();
    for (int i = present.getNumNamedParams() - 1; i >= 0; --i)
        if (!descriptor.m_instParams.lookup(present.getNamedParam(i)))
            return false;
    // The transform has no entry in kAspects, so it is compared here: a super-instance moved by
    // (10, 0, 0) and a relative shift of (2, 0, 0) require a part at (12, 0, 0).
    return part.getTrf().isEqual(place.superInstance->getTrf() * descriptor.m_relTrf) &&
           findDifferences(part, descriptor).empty();
}
