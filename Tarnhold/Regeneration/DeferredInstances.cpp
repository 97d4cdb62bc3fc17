// Thousands of components can depend on one type, and parts on their component. Most don't change when the type gets a
// new shape, because they just refer to its graphics. They only take part in a regeneration if there is something to
// update.
#include "Connectors/FamilyInstanceConnectorManager.h"
#include "Instances/FamilyInstance.h"
#include "Instances/SyncToSuperInstStep.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Ostrel/IsOneOf.h"
#include "Pictal/GInstance.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Regeneration/DeferredFollowers.h"
#include "TovelDB/Regeneration/RegenDependencyIndex.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

namespace {

// Steps that have nothing to do if isUpToDate or isInStepWithSuperInst returns true.
constexpr int kFollowType[] = {AtomType::SettledType,       AtomType::SettledTypeAndTransform,
                               AtomType::InstanceTransform, AtomType::RoomBoundsChange,
                               AtomType::Appearance,        AtomType::Finish};
// Used instead of kFollowType if the follower is part of another component. InstanceTransform is
// in both lists.
constexpr int kFollowComponent[] = {AtomType::SubInstanceSelfDestroy,
                                    AtomType::TypeInUse,
                                    AtomType::InstanceFlips,
                                    AtomType::InstanceParamSet,
                                    AtomType::InstanceRefs,
                                    AtomType::SubInstanceRecheck,
                                    AtomType::Param,
                                    AtomType::InstanceParamInput,
                                    AtomType::SubInstanceGeomSteps,
                                    AtomType::InstanceTransform};

// Such an instance is determined by its position and parameter values alone. standsAlone builds on
// this, and isLate uses it directly for parts.
bool hasPlaceAndValuesOnly(const FamilyInstance& instance) {
    return instance.getNumRefs() == 0 && !instance.getCurveDriver() && !instance.getFamInstUserData() &&
           !instance.hasGeomSteps();
}

// Whether the instance has no host, no parts and nothing that depends on it.
bool standsAlone(const FamilyInstance& instance) {
    const ADocument* doc = instance.getDocument();
    const RegenDependencyIndex& index = doc->getRegenDependencyIndex();
    // One hit is enough to rule the instance out. The lookup in the dependency index comes last,
    // after the checks on the instance itself.
    if (!hasPlaceAndValuesOnly(instance) || !instance.getSubInstTable().empty() || instance.getRawHostId().isValid() ||
        !instance.getExtraHostIds().empty() || !instance.getExplicitHostIds().empty() || instance.getFamInstSpec() ||
        instance.getPointOnFaceDriver() || instance.getConnectorManager() || instance.getDesignPropertyManager() ||
        instance.getStructType() != StructuralType::NonStructural || instance.isElementViewSpecific() ||
        instance.isInAFamily() || instance.isElementGroupMember() || instance.getAssemblyInstanceId().isValid() ||
        instance.isDummy() || instance.hasLeaders() || instance.getInputInstanceParams().getNumNamedParams() > 0 ||
        index.findNamings(instance.getId()))
        return false;
    std::vector<Atom> followed;
    // Collects what depends on the steps that would be put off. A single follower makes the result
    // false, since it relies on one of them.
    for (const int type : kFollowType)
        if (type != AtomType::InstanceTransform)  // its position doesn't change
            index.collectClasses(Atom(type, instance.getId()), &followed);
    return followed.empty();
}

// Whether the instance matches the current state of its type.
bool isUpToDate(const FamilyInstance& instance, bool mayHaveMoved) {
    const FamilySymbol* type = instance.getComputedSymbol();
    const GRep* graphics = instance.getGRep();
    // The graphics may consist only of one reference to the type's own graphics; then a new shape
    // shows without touching the instance. Types with parts, connectors or cuts are excluded,
    // because a reference alone doesn't bring these up to date.
    if (!type || !type->getSubInstData().empty() || !type->getConnectorData().empty() ||
        instance.getNumCutsFromSymbol() > 0 || instance.getNumComplexCutsFromSymbol() > 0 ||
        instance.instHasUnattachedCuttingVoids() || !graphics || graphics->numSubNodes() != 1 ||
        graphics->getSubNode(0)->getNodeType() != GNodeType::GInstance ||
        static_cast<const GInstance*>(graphics->getSubNode(0))->getSymbolId() != type->getId())
        return false;
    Trf place;
    // The position is computed afresh and compared with the stored one only if it may have
    // changed; otherwise place stays unused.
    if (mayHaveMoved)
        instance.computeTrf(&place, nullptr, false);
    return !mayHaveMoved || place.isEqual(instance.getTrf());
}

// Answers for two kinds of followers: instances that follow their type, and parts that follow
// their component. A valid super instance id tells them apart in mayWait, isLate and concerns,
// while mayExist looks at the changed element instead.
class DeferredInstances : public DeferredFollowers {
public:
    using DeferredFollowers::DeferredFollowers;
    bool mayExist(const Atom& changed, const Element& element) const override {
        // A component matters only if it has parts. All other elements are treated as types, for
        // which different atoms count.
        if (const auto* whole = asKindOf<const FamilyInstance>(&element))
            return !whole->getSubInstTable().empty() &&
                   isOneOf(changed.getType(),
                           {AtomType::SettledType, AtomType::SubInstances, AtomType::InstanceTransform});
        return isOneOf(changed.getType(), {AtomType::GeomStep, AtomType::Appearance, AtomType::Finish});
    }
    bool mayWait(const Atom& step, const Element& follower) const override {
        const auto* instance = asKindOf<const FamilyInstance>(&follower);
        return instance && (instance->getSuperInstanceId().isValid() ? isOneOf(step.getType(), kFollowComponent)
                                                                     : isOneOf(step.getType(), kFollowType));
    }
    bool isLate(const Atom& changed, const Element& follower) const override {
        // The cast is unchecked, so the follower must be a FamilyInstance, which mayWait tests.
        const auto& instance = static_cast<const FamilyInstance&>(follower);
        if (!instance.getSuperInstanceId().isValid())
            return instance.getComputedSymbolId() == changed.getElementId() && standsAlone(instance);
        // The super instance can be null in spite of a valid id, and then the part isn't late.
        // Otherwise the change must come from the component or from its type.
        const FamilyInstance* whole = instance.getSuperInstance();
        return whole && isOneOf(changed.getElementId(), {whole->getId(), whole->getComputedSymbolId()}) &&
               hasPlaceAndValuesOnly(instance);
    }
    bool concerns(const Atom& changed, const Element& follower) const override {
        const auto& instance = static_cast<const FamilyInstance&>(follower);
        // True means that the instance has to take part. The transform is compared only for a
        // GeomStep change; for Appearance and Finish the check of the graphics is enough.
        return !(instance.getSuperInstanceId().isValid()
                     ? isInStepWithSuperInst(instance)
                     : isUpToDate(instance, changed.getType() == AtomType::GeomStep));
    }
};
// Both objects are constructed during static initialisation, one with the class of components, one
// with that of types.
const DeferredInstances kLateOfComponent(FamilyInstance::s_GetARunTimeClass());
const DeferredInstances kLateOfType(FamilySymbol::s_GetARunTimeClass());

}  // namespace
