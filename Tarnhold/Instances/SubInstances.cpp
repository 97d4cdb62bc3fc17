// Converts between a nested instance and the descriptor its outer type stores for it, and matches
// the parts of a placed component to that type's descriptors. The two are linked by the
// super-instance's table, which maps a part's id to an index into the type's descriptor map. In a
// regeneration, CreateSubInstsStep settles the table first, then parts that lost their entry
// delete themselves, and the rest run a SyncToSuperInstStep for each aspect they take over.
#define A_SOURCE "Elem\\FamSubInstStuff"
#include "Instances/SubInstances.h"

#include "Adaptive/CutBorderTileGStep.h"
#include "Adaptive/TilePatternTileFamRef.h"
#include "Connectors/FamilyInstanceConnectorManager.h"
#include "Family/Family.h"
#include "Family/FamilyVersionKey.h"
#include "Family/SubInstFamRefData.h"
#include "Instances/CreateFamInstUserData.h"
#include "Instances/FamilyInstance.h"
#include "Instances/SyncToSuperInstStep.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GCurve.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamValues.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamSubInstDescriptor.h"
#include "Types/FamilySymbol.h"

// ---- Describing a part in the outer type ------------------------------------------------------------------------

namespace {

bool hasSubInstCurves(const FamilyBase* family) {
    return family && family->hasBeenLoadedAfter(FamilyVersionKey::SubInstanceCurves);
}

// Adds values driven by parameters of the outer family for which the nested instance stores no value.
void addParametrizedValues(const FamilyInstance& nested, FamilyParams* params) {
    const ADocument* doc = nested.getDocument();
    const FamilySymbol* type = nested.getComputedSymbol();
    if (!type)
        return;
    for (ElementId id : PEP::listParametrizedPropIds(&nested)) {
        ParamStorage value;
        bool isInstance = false;
        // Values already in params stay as they are, and ids without a value in the type are
        // skipped. What is left gets the type's value, if it is an instance parameter there.
        if (params->lookup(id) || type->getParams().getParam(doc, id, &value, &isInstance) != Err_Success)
            continue;
        if (!isInstance)
            A_WARN("This is not an instance param");
        else if (params->addParam(doc, id, value) != Err_Success)
            A_WARN("Failed to add instance param");
    }
}

void addRefs(const FamilyInstance& nested, const Family& family, OwnerArr<FamilyRef>* refs) {
    if (nested.getNumRefs() == 0)
        return;
    // A nested instance that is itself a part copies the references of its own descriptor in the
    // next outer type. Without one, nothing is added.
    if (nested.getSuperInstanceId().isValid()) {
        if (const FamSubInstDescriptor* own = findSubInstDescriptor(&nested).descriptor)
            for (const FamilyRef* ref : own->m_refs)
                refs->append(ref->copy());
        return;
    }
    const kvo::Closure1<int, bool> hasBeenLoadedAfter = [&](int key) { return family.hasBeenLoadedAfter(key); };
    Arr<const FamilyRef*> ofNested, ofFamily;
    for (int i = 0; i < nested.getNumRefs(); ++i)
        ofNested.push_back(nested.getFamilyRef(i));
    for (int i = 0; i < family.getNumDummyRefs(); ++i)
        ofFamily.push_back(family.getDummyRef(i));
    // The arrays and the closure are passed by pointer and die with this function, so the data is
    // valid just for the call below. Reference 0 exists because of the check at the top.
    SubInstFamRefData data;
    data.m_doc = nested.getDocument();
    data.m_refs = &ofNested;
    data.m_dummyRefs = &ofFamily;
    data.m_hasBeenLoadedAfter = &hasBeenLoadedAfter;
    data.m_family = nested.getFamInstFamily();
    nested.getFamilyRef(0)->cookupSubInstRefs(data, refs);
}

// A part of a nested component is visible only where both are.
FamElemVisibility getVisibilityWithWhole(const FamilyInstance& nested) {
    using Bit = FamElemVisibility::Bit;
    FamElemVisibility visibility = nested.getVisibility();
    for (const FamilyInstance* whole = nested.getSuperInstance(); whole; whole = whole->getSuperInstance()) {
        const FamElemVisibility around = whole->getVisibility();
        if (around.isUndefined())
            continue;
        const unsigned own = visibility.isUndefined() ? FamElemVisibility(true).getBits() : visibility.getBits();
        // Limits only the plan and detail level bits. With Plan taken as 1 and DetailLevels as 6,
        // own bits 15 and outer bits 2 give 15 & (2 | ~7) = 10: 1 and 4 are lost, 2 is in both,
        // and 8 isn't limited.
        visibility = FamElemVisibility(own & (around.getBits() | ~unsigned(Bit::Plan | Bit::DetailLevels)));
    }
    return visibility;
}

}  // namespace

FamSubInstDescriptor makeSubInstDescriptor(const FamilyInstance* nested) {
    FamSubInstDescriptor descriptor;
    descriptor.m_instParams = nested->getInstanceParams();
    descriptor.m_relTrf = nested->getTrf();
    descriptor.m_masterSymId = nested->getTypeId();
    descriptor.m_visibility = getVisibilityWithWhole(*nested);
    descriptor.m_eStructType = nested->getStructType();
    descriptor.m_bFlippedX = nested->flippedX();
    descriptor.m_bFlippedY = nested->flippedY();
    const auto* family = nested->getDocument()->getElementAs<Family>(nested->getFamilyId());
    const CurveDriver* driver = nested->getCurveDriver();
    if (driver && driver->getCurve() && hasSubInstCurves(family))
        descriptor.m_oGCurve = driver->getCurve()->copy();
    // Has to follow the assignment of m_instParams, since it skips what is already there and a
    // later assignment would discard its additions.
    addParametrizedValues(*nested, &descriptor.m_instParams);
    if (family)
        addRefs(*nested, *family, &descriptor.m_refs);
    if (isTilePatternFamRef(nested->getFamilyRef(0), nullptr)) {
        // The area travels among the instance parameters; createSubInstFromDescriptor moves it to
        // a parameter of the part, and syncArea keeps it current.
        const Owner<ParameterValue> area = nested->getParameterValue(HOST_AREA_COMPUTED);
        if (area && area->isDouble())
            descriptor.m_instParams.addParam(nested->getDocument(), HOST_AREA_COMPUTED, ParamStorage(area->asDouble()));
        else
            A_WARN("Failed to get HOST_AREA_COMPUTED.");
    }
    descriptor.m_oGStepAdder = getCutBorderTileGeometry(const_cast<FamilyInstance*>(nested));
    return descriptor;
}

// A type that was chosen in the middle of a regeneration has no parts until its own step has run.
bool isWaitingForParts(const FamilySymbol& type) {
    // Covers a running regeneration and one still to come, seen by the pending step of the type.
    // findSubInstDescriptor then doesn't warn about a missing descriptor.
    const RegenStepRepository* steps = type.getDocument()->getRegenStepRepository();
    return steps->isRegenerating() || steps->hasStep(type.getFirstGStepAtom());
}

// Fills the result from the outside in and stops at the first gap. An instance that isn't a part
// gives an empty result without a warning. `quiet` matters for a missing descriptor only; a null
// part or a missing super-instance or symbol is reported regardless.
SubInstPlace findSubInstDescriptor(const FamilyInstance* part, bool quiet) {
    SubInstPlace place;
    if (!part)
        A_WARN("NULL FamInst passed as input.");
    if (!part || !part->getSuperInstanceId().isValid())
        return place;
    place.superInstance = part->getSuperInstance();
    place.superType = place.superInstance ? place.superInstance->getComputedSymbol() : nullptr;
    if (!place.superType) {
        A_WARN(place.superInstance ? "Super-instance's symbol gone" : "Super-instance gone");
        return place;
    }
    // Two lookups: if the table maps part 501 to 3, the result is descriptor 3 of the type. Either
    // can fail, and the warning tells which one did.
    const int* index = kvo::find(place.superInstance->getSubInstTable(), part->getId());
    if (index)
        place.descriptor = kvo::find(place.superType->getSubInstData(), *index);
    if (!place.descriptor && !quiet && !isWaitingForParts(*place.superType))
        A_WARN(index ? "Sub-inst idx not in Sym table" : "Sub-inst not in super-inst table");
    return place;
}

bool subInstHasGStepAdder(const FamilyInstance* part) {
    const FamSubInstDescriptor* descriptor = findSubInstDescriptor(part).descriptor;
    return descriptor && descriptor->m_oGStepAdder;
}

bool isHiddenPart(const FamilyInstance& part) {
    // Starts with the part itself and goes outwards. An instance whose parameter can't be read
    // counts as shown.
    for (const FamilyInstance* whole = &part; whole; whole = whole->getSuperInstance())
        if (ParamStorage shown; !getParamValue(whole, IS_VISIBLE_PARAM, &shown) && shown == ParamStorage(0))
            return true;
    return false;
}

// ---- Making a part ---------------------------------------------------------------------------------------------

namespace {

FamilyInstance* createWithPlace(const FamSubInstDescriptor& descriptor, ADocument* doc, const FamilyInstance& super) {
    if (descriptor.m_oGCurve && hasSubInstCurves(super.getFamInstFamilyBase())) {
        // The descriptor keeps its curve in family coordinates for all instances of the type, so a
        // copy is moved to this one's place.
        Owner<GCurve> curve = descriptor.m_oGCurve->copy();
        curve->transform(super.getTrf());
        return FamilyInstance::create(doc, curve.release(), descriptor.m_masterSymId, descriptor.m_eStructType,
                                      ElementId(), super.getAssocLevelId(), super.getId(), super.getRawHostId());
    }
    const Trf& trf = super.getTrf();
    XYZ origin, direction;
    super.getInstanceOrigin(&origin, true);
    super.getNonModifiedRefDir(&direction);
    // Read from right to left: back into family coordinates, the relative transform, and out
    // again. With a super-instance turned by 90 degrees about z and its origin at (10, 0, 0), a
    // relative shift of (2, 0, 0) leads through (0, 0, 0) and (2, 0, 0) to (10, 2, 0), so the
    // offset turns with the component.
    origin = (trf * descriptor.m_relTrf * trf.invert()).mapPoint(origin);
    return FamilyInstance::create(doc, origin.data(), descriptor.m_masterSymId, direction.data(), super.getRawHostId(),
                                  super.getAssocLevelId(), super.getId());
}

}  // namespace

FamilyInstance* createSubInstFromDescriptor(const FamSubInstDescriptor& descriptor, ADocument* doc,
                                            const FamilyInstance* superInstance) {
    if (!superInstance->getFamInstFamilyBase())
        A_WARN("Failed to get SuperInst family");
    Owner<FamilyInstance> part(createWithPlace(descriptor, doc, *superInstance));
    if (!part)
        return A_WARNED(nullptr, "Invalid Family Symbol id");
    part->setExtraHostIds(superInstance->getExtraHostIds());
    part->setFlippedX(descriptor.m_bFlippedX);
    part->setFlippedY(descriptor.m_bFlippedY);
    part->getInstanceParamsForWrite()->assign(descriptor.m_instParams);
    // The area came along with the assignment above, but the part holds it through addParamDouble.
    // It is read from the descriptor, so deleting the copied entry doesn't lose it.
    if (ParamStorage area; descriptor.m_instParams.getParam(doc, HOST_AREA_COMPUTED, &area) == Err_Success) {
        part->getInstanceParamsForWrite()->deleteParamRaw(HOST_AREA_COMPUTED);
        part->addParamDouble(HOST_AREA_COMPUTED, area.getDbl());
    }
    CreateFamSubInstRefData data;
    data.m_family = part->getFamInstFamily();
    // The order is kept because isSameRef later compares references by index.
    for (const FamilyRef* ref : descriptor.m_refs)
        part->addRef(ref->createFamSubInstRef(data));
    if (descriptor.m_oGStepAdder)
        descriptor.m_oGStepAdder->addGSteps(part.get());
    addMissingCutBorderTileReplicaGSteps(part.get());
    part->setOwnerDBView(superInstance->getOwnerDBView());
    // Has to happen here, as CreateSubInstsStep adds the part to the document once this function
    // has returned.
    if (superInstance->isTransient() && !part->isTransient())
        part->setTransientBeforeAddingToDocument();
    return part.release();
}

// ---- Copies ----------------------------------------------------------------------------------------------------

void forgetPartsOfOthers(FamilyInstance* copy) {
    const ADocument* doc = copy->getDocument();
    // Collected first, because erasing would disturb the loop over the table. An entry is foreign
    // if its element is gone, isn't an instance or belongs to another super-instance.
    Arr<ElementId> foreign;
    for (const auto& [id, index] : copy->getSubInstTable())
        if (const auto* part = doc->getElementAs<FamilyInstance>(id);
            !part || part->getSuperInstanceId() != copy->getId())
            foreign.push_back(id);
    if (foreign.empty())
        return;
    for (ElementId id : foreign)
        copy->getSubInstTableFW().erase(id);
    // CreateSubInstsStep depends on this atom, so it runs and creates parts for the indices that
    // are now free.
    copy->markAtomTouched(AtomType::SubInstanceTable);
}

static void forgetPartsOfOriginals(ADocument* doc, const kvo::Set<ElementId>& copies) {
    for (ElementId id : copies)
        if (auto* copy = doc->getElementAs<FamilyInstance>(id))
            forgetPartsOfOthers(copy);
}
// When a copy is updated from its original, it keeps the parts that were made for it earlier.
static void keepOwnParts(const Element& former, Element* copy, const kvo::Set<ElementId>&) {
    const auto* before = asKindOf<const FamilyInstance>(&former);
    if (auto* instance = before ? asKindOf<FamilyInstance>(copy) : nullptr)
        instance->getSubInstTableFW() = before->getSubInstTable();
}
static const RegisterCopyRepair kForgetPartsOfOriginals(forgetPartsOfOriginals, nullptr, keepOwnParts);

// ---- The steps that create and remove parts -----------------------------------------------------------------------

namespace {

// Deletes a part that its super-instance no longer lists, or whose super-instance is being
// deleted. If the super-instance can't be found at all, it only warns.
class SubInstSelfDestroyStep : public RegenStep {
public:
    explicit SubInstSelfDestroyStep(ElementId part) : RegenStep(AtomType::SubInstanceSelfDestroy, part) {}

    Err executeOrGetParents(const ControlledDocAccess& access, Arr<Atom>* parents) override {
        auto* part = access->getElementAs<FamilyInstance>(getElementId());
        if (!A_ASSERT(part) || !part->getSuperInstanceId().isValid())
            return Err_Success;
        // With `parents` given, the step only names what it depends on and changes nothing.
        // SubInstances has to come first, since it settles the table that is tested below.
        if (parents) {
            for (const int parent : {AtomType::SettledType, AtomType::InstanceTransform, AtomType::SubInstances})
                parents->append(Atom(parent, part->getSuperInstanceId()));
            return Err_Success;
        }
        const FamilyInstance* super = part->getSuperInstance();
        if (!super) {
            A_WARN("Super-instance gone");
        } else if (!super->isMoribund() && super->getSubInstTable().count(part->getId())) {
            setStepDidNothing();
        } else {
            // The flag acts at once: the part's SyncToSuperInstSteps run after this step and skip
            // a moribund part, while the element itself is deleted later.
            part->setMoribund(true);
            access->deleteElementDeferred(part->getId());
        }
        return Err_Success;
    }
};

class CreateSubInstsStep : public RegenStep {
public:
    explicit CreateSubInstsStep(ElementId superInstance) : RegenStep(AtomType::SubInstances, superInstance) {}

    Err executeOrGetParents(const ControlledDocAccess& access, Arr<Atom>* parents) override {
        auto* super = access->getElementAs<FamilyInstance>(getElementId());
        if (!A_ASSERT(super) || super->isMoribund())
            return Err_Success;
        const FamilySymbol* type = super->getComputedSymbol();
        if (!A_ASSERT(type))
            return Err_Success;
        if (parents) {
            for (const int parent : {AtomType::SettledType, AtomType::InstanceTransform, AtomType::SubInstanceTable})
                parents->append(Atom(parent, getElementId()));
            return Err_Success;
        }
        // Taken before forgetParts shrinks the table. Each kept entry adds one index to `known`,
        // so the sizes differ exactly if something was forgotten. Table indices 0, 1, 1 with
        // descriptors 0, 1, 2 give {0, 1}: 2 isn't 3, and only index 2 is created.
        const int numParts = super->getSubInstTable().size();
        kvo::Set<int> known = forgetParts(super, type->getSubInstData());
        const bool hasForgotten = int(known.size()) != numParts;
        bool hasCreated = false;
        // create comes before the ||, so it is called for each missing index even if an earlier
        // one has succeeded.
        for (const auto& [index, descriptor] : type->getSubInstData())
            if (!known.count(index) &&
                access->getElementAs<FamilySymbol>(descriptor.m_masterSymId))  // the type may have been deleted
                hasCreated = create(access.getDocument(), super, index, descriptor) || hasCreated;
        if (hasCreated)
            access->getRegenStepRepository()->onElementParentsChanged(super->getId(), access);
        else if (!hasForgotten)
            setStepDidNothing();
        return Err_Success;
    }

private:
    // Removes parts from the table that the type no longer has, and duplicates. They then delete themselves.
    static kvo::Set<int> forgetParts(FamilyInstance* super, const kvo::Map<int, FamSubInstDescriptor>& descriptors) {
        kvo::Set<int> known;
        Arr<ElementId> forgotten;
        for (const auto& [id, index] : super->getSubInstTable()) {
            // Of several entries with the same index, the first in table order stays. The && keeps
            // an index unknown to the type out of `known`.
            const bool isNew = descriptors.count(index) && known.insert(index).second;
            if (!isNew && descriptors.count(index))
                A_WARN("Duplicate subinstance found - will remove it");
            if (!isNew)
                forgotten.push_back(id);
        }
        // The entry has to be erased before the new step runs, because that step spares a part
        // that is still listed. A part missing from the document is erased too, just without the
        // warning about connections.
        for (ElementId id : forgotten) {
            const auto* part = super->getDocument()->getElementAs<FamilyInstance>(id);
            if (const auto* connectors =
                    part ? asKindOf<FamilyInstanceConnectorManager>(part->getConnectorManager()) : nullptr)
                connectors->warnAboutLostConnections();
            super->getSubInstTableFW().erase(id);
            super->getDocument()->addStepIfConsistent(new SubInstSelfDestroyStep(id));
        }
        return known;
    }

    static bool create(ADocument* doc, FamilyInstance* super, int index, const FamSubInstDescriptor& descriptor) {
        Owner<FamilyInstance> created(createSubInstFromDescriptor(descriptor, doc, super));
        if (!created)
            return A_WARNED(false, "Failed to create subinstance");
        // Reserved ahead so that the table lists the part before it enters the document.
        // getSubInstRegenSteps gives no steps to an unlisted part.
        const ElementId id = doc->reserveSequentialIds(1);
        super->getSubInstTableFW()[id] = index;
        FamilyInstance* part = created.release();
        {
            const FamIdSetter familyOfPart(doc, super->getFamilyId());
            doc->addElement_impl(part, id);
        }
        takePhasesOf(part, *super);
        if (part->getStructType() == StructuralType::Footing)
            createFamInstUserData(part, part->getCategoryId());
        return true;
    }
};

}  // namespace

RegenStep* makeCreateSubInstsStep(const FamilyInstance* superInstance) {
    return new CreateSubInstsStep(superInstance->getId());
}

// ---- A part's own atoms and steps --------------------------------------------------------------------------------

void getSubInstAtoms(const FamilyInstance* part, Arr<Atom>* atoms) {
    if (!part->getSuperInstanceId().isValid())
        return;
    const ElementId id = part->getId();
    for (const int type : {AtomType::SubInstanceSelfDestroy, AtomType::InstanceParamSet, AtomType::InstanceRefs,
                           AtomType::SubInstanceRecheck})
        atoms->append(Atom(type, id));
    const FamSubInstDescriptor* descriptor = findSubInstDescriptor(part, true).descriptor;
    if (!descriptor)
        return;
    Arr<int> steps;
    if (descriptor->m_oGStepAdder)
        descriptor->m_oGStepAdder->getGStepIds(&steps, part);
    for (int step : steps)
        atoms->append(Atom(AtomType::SubInstanceGeomStep, id, step));
    atoms->append(Atom(AtomType::SubInstanceGeomSteps, id));
}

void getSubInstRegenSteps(const FamilyInstance* part, Arr<RegenStep*>* steps) {
    if (!part->getSuperInstanceId().isValid())
        return;
    const ElementId id = part->getId();
    const FamilyInstance* super = part->getSuperInstance();
    if (!super) {
        A_WARN("Super-instance gone");
        return;
    }
    // An unlisted part gets no steps here; forgetParts schedules its deletion when it erases the
    // entry.
    if (!super->getSubInstTable().count(id))
        return;
    steps->append(new SubInstSelfDestroyStep(id));
    // The index tells apart atoms of one type, such as parameters or geometry steps. It is -1 for
    // aspects that exist once.
    const auto follow = [&](int type, int index = -1) {
        steps->append(new SyncToSuperInstStep(Atom(type, id, index)));
    };
    for (const int type :
         {AtomType::TypeInUse, AtomType::InstanceFlips, AtomType::InstanceParamSet, AtomType::InstanceRefs})
        follow(type);
    if (part->getCurveDriver())
        follow(AtomType::Curve);
    follow(AtomType::SubInstanceRecheck);

    const FamSubInstDescriptor* descriptor = findSubInstDescriptor(part, true).descriptor;
    const FamilySymbol* type = part->getComputedSymbol();
    if (!A_ASSERT(type) || !descriptor)
        return;
    const FamilyParams& values = descriptor->m_instParams;
    // The area is handled by syncArea through the Param atom, other instance parameters by
    // syncParam. The length and parameters that the type doesn't have per instance get no step.
    for (int i = values.getNumNamedParams() - 1; i >= 0; --i) {
        const ElementId param = values.getNamedParam(i);
        if (param == HOST_AREA_COMPUTED)
            follow(AtomType::Param, param.getInt());
        else if (param != INSTANCE_LENGTH_PARAM && type->getParams().isInstanceParam(param))
            follow(AtomType::InstanceParamInput, param.getInt());
    }
    Arr<int> ofAdder;
    // While the adder still has steps to add, its present ones aren't followed. The step added
    // last completes the set and schedules the new ones itself.
    if (descriptor->m_oGStepAdder && !descriptor->m_oGStepAdder->needsGSteps(part))
        descriptor->m_oGStepAdder->getGStepIds(&ofAdder, part);
    for (int step : ofAdder)
        follow(AtomType::SubInstanceGeomStep, step);
    follow(AtomType::SubInstanceGeomSteps);
}
