// Upgrades instances that lack their host, type or height.
#include "Family/Family.h"
#include "Formex/FaceTools.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Forms/ExtrusionHelper.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Regeneration/RegenStep.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/KeptPlace.h"
#include "Wallix/SketchedHost.h"

namespace {

template <class T, class Work>
void forAll(ADocument* doc, const Work& work) {
    // Ids whose element can't be had as a T are skipped, so `work` gets existing elements only.
    for (ElementId id : doc->getElementTable().getIds(T::s_GetARunTimeClass()))
        if (auto* element = doc->getElementAs<T>(id))
            work(*element);
}

}  // namespace

// ---- Types ---------------------------------------------------------------------------------------------------------

void DLLAccess_TarnholdImpl::makeMasterSymbolIdsConsistent(ADocument* doc) {
    forAll<FamilyInstance>(doc, [](FamilyInstance& instance) { instance.makeMasterSymbolIdConsistent(); });
}

void DLLAccess_TarnholdImpl::makeSymbolsConsistent(ADocument* doc) {
    forAll<FamilyInstance>(doc, [doc](FamilyInstance& instance) { instance.makeSymbolConsistent(doc); });
}

// ---- Floors --------------------------------------------------------------------------------------------------------

namespace {

// The first floor above or below this point; -1 if there is none.
ElementId findFloorAt(const XYZ& place, const Arr<ElementId>& floors, const ADocument& doc) {
    // The line reaches this far both ways: for a place at z = 10 it runs from -99990 to 100010.
    constexpr double kFar = 1e5;
    const GLine vertical(place - XYZ(0, 0, kFar), place + XYZ(0, 0, kFar));
    // The order of the list decides, not the distance: if two floors lie over each other, the one
    // listed first is returned. The ids must belong to existing floors, as the result of
    // getElementAs() is used without a test.
    for (ElementId id : floors) {
        const ExtrusionHelper* extrusion = doc.getElementAs<Floor>(id)->getExtrusionHelper();
        const Face* face = extrusion ? extrusion->getEndFace(0) : nullptr;
        Arr<UV> hits;
        // A successful call may still give no hits, so both are checked.
        if (face && intersectFaceWithLine(*face, vertical, &hits) && !hits.empty())
            return id;
    }
    return ElementId();
}

}  // namespace

void DLLAccess_TarnholdImpl::upgradeFreeFamilyHostIds(ADocument* doc) {
    // Sorting the floors by level first means that each instance is tested only against the floors
    // of its own level.
    kvo::Map<ElementId, Arr<ElementId>> floorsOfLevel;
    forAll<Floor>(doc, [&](const Floor& floor) { floorsOfLevel[floor.getAssocLevelId()].append(floor.getId()); });
    forAll<FamilyInstance>(doc, [&](FamilyInstance& instance) {
        const Arr<ElementId>* floors = kvo::find(floorsOfLevel, instance.getAssocLevelId());
        // The level is tested as well as the list, because floors without a level are collected
        // under the invalid id and would otherwise match instances without a level.
        if (!floors || !instance.getAssocLevelId().isValid() ||
            !isFreeFamilySymbol(doc, instance.getComputedSymbolId()))
            return;
        XYZ origin;
        instance.getInstanceOrigin(&origin, true);
        const ElementId floorId = findFloorAt(origin, *floors, *doc);
        if (!floorId.isValid())
            return;
        // Has to be read before the host changes. keepPlace() compares it with the transform under
        // the new host and moves the origin by the difference.
        const Trf before = instance.getTrf();
        instance.setFreeFamilyHostId(floorId);
        keepPlace(instance, before);
    });
}

// ---- Positions -----------------------------------------------------------------------------------------------------

// Annotations don't keep their distance from other elements.
void DLLAccess_TarnholdImpl::upgradeUseOffsetPos(ADocument* doc) {
    // Documents that belong to a family are left as they are.
    if (doc->getOwnerFamilyId().isValid())
        return;
    forAll<FamilyInstance>(doc, [](FamilyInstance& instance) {
        const FamilySymbol* type = instance.getComputedSymbol();
        const Family* family = type ? type->getSymbolFamily() : nullptr;
        // Instances that don't use the offset are not written to.
        if (family && family->is2d() && instance.useOffsetPos())
            instance.setUseOffsetPos(false);
    });
    // Curves are not tested for being 2D: each one that uses the offset loses it.
    forAll<CurveElem>(doc, [](CurveElem& curve) {
        if (curve.usesOffsetPos())
            curve.setUseOffsetPos(false);
    });
}

namespace {

// The elevation of an instance used to be measured from the bottom of its type. Keeps the instance in place when its
// type is regenerated with a different origin.
class UpgradeElevationRegenStep : public RegenStep {
public:
    // `typeOriginZ` is the height of the type's origin when the step is created, before the
    // regeneration that may move it.
    UpgradeElevationRegenStep(ElementId instanceId, double typeOriginZ)
        : RegenStep(AtomType::Elevation, instanceId), m_typeOriginZ(typeOriginZ) {}

    Err executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) override {
        // With `parents` the call only names what the step depends on and changes nothing. The
        // work below is done in a call without it, and it reads the type that this dependency
        // stands for.
        if (parents) {
            parents->append(Atom(AtomType::SettledType, getElementId()));
            return Err_Success;
        }
        auto* instance = doc->getElementAs<FamilyInstance>(getElementId());
        const FamilySymbol* type = instance ? instance->getComputedSymbol() : nullptr;
        XYZ origin, low, high;
        // If the instance, its type or the box is gone there is nothing to correct, which is not
        // an error.
        if (!type || !type->getBBox(&low, &high))
            return Err_Success;
        type->getOrigin(&origin);
        const double shift = origin.z - m_typeOriginZ;
        // Corrects only if the origin moved while the bottom stayed at the old origin height. With
        // an old origin at 0, a bottom still at 0 and a new origin at 2, the shift is 2 and an
        // elevation of 5 becomes 7. If the bottom is now at 1, the elevation is left alone.
        if (std::abs(shift) > kVecTolerance && almostEqual(low.z, m_typeOriginZ))
            instance->setElevation(instance->getElevation() + shift);
        return Err_Success;
    }

private:
    double m_typeOriginZ;
};

}  // namespace

void DLLAccess_TarnholdImpl::upgradeInstanceElevationSteps(ADocument* doc) {
    forAll<FamilyInstance>(doc, [doc](const FamilyInstance& instance) {
        const FamilySymbol* type = instance.getComputedSymbol();
        const Family* family = type ? type->getSymbolFamily() : nullptr;
        XYZ origin, low, high;
        if (!family || type->isStandAlone() || family->isElevationFixed() || !type->getBBox(&low, &high))
            return;
        type->getOrigin(&origin);
        // Only types with their origin at the bottom get a step, since the step later compares the
        // bottom with this stored height. The elevation itself is not changed here.
        if (almostEqual(low.z, origin.z))
            doc->getRegenStepRepository()->addStep(new UpgradeElevationRegenStep(instance.getId(), origin.z), doc);
    });
}
