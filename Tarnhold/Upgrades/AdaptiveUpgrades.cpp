// Upgrades adaptive components: their points get names and become members of the component again.
#define A_SOURCE "Elem\\Adaptive\\FlexGeomUpgrades"
#include "Adaptive/FlexGeomFamRef.h"
#include "Adaptive/ManageFlexGeomFamRef.h"
#include "Adaptive/OldPointArrays.h"
#include "Adaptive/PointAdaptiveInstanceMembership.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DD.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/AllOfClass.h"

// Used to connect points with their component. Only read, never created.
class FlexGeomRefMembership : public GroupMembership {
    A_CLASS(FlexGeomRefMembership)
public:
    FlexGeomRefMembership() = default;
    int getRank() const override { return 1; }
    // The point remains when its group is deleted.
    void addDeletionParents(const Element*, DeletionParentsArgs*, kvo::Set<ElementId>*, DependencySets*,
                            kvo::Set<ElementId>* referenced) const override {
        // The group is only reported as referenced, and callers that don't want this set pass
        // null.
        if (referenced && getMemberOfId().isValid())
            referenced->insert(getMemberOfId());
    }
};
A_CLASS_DEF(FlexGeomRefMembership, GroupMembership, A_CREATE)
A_FIELDS(FlexGeomRefMembership, 3)

namespace {

// ---- Points --------------------------------------------------------------------------------------------------------

// Whether the point is adaptive in the document's owner family.
bool isAdaptive(const PointElement& point) {
    // The cell lists the adaptive points of the owner family. No cell, or a negative index, means
    // that the point is an ordinary one.
    const AdaptiveOwnerFamBaseCell* cell = getAdaptiveOwnerFamBaseCell(point.getDocument()->getOwnerFamilyBase());
    return cell && cell->getElementIndexInDataArr(point.getId()) >= 0;
}

const Upgrade kShowPlanes("AdaptivePointsShowPlanesUpgrade", 2507, [](PointElement& point) {
    if (!isAdaptive(point))
        return;
    point.setShowPlanes(2);
    point.setShowNormalReferencePlaneOnly(false);
});

// Covers points that are adaptive in this family as well as points that belong to a component
// placed in the document.
const Upgrade kFinishPoints("AdaptivePointsFinishStepUpgrade", 2524, [](PointElement& point) {
    if (isAdaptive(point) || point.isFlexGeomRefMember())
        point.markAtomTouched(AtomType::Finish);
});

// ---- Types ---------------------------------------------------------------------------------------------------------

template <class T>
const Arr<T>* findOld(const Element& element, kvo::Map<ElementId, Arr<T>> OldPointArrays::*arrays) {
    // The old arrays are kept in the document's upgrade notes, by element id; the member pointer
    // selects the map. The result is null if nothing was noted for the element.
    return kvo::find(getUpgradeNotes<OldPointArrays>(element.getDocument()).*arrays, element.getId());
}

// Any difference in number counts: with 4 names in the family, 3 or 5 old points both give true.
// Without an old array or a family, the answer is false.
bool hasLostPoints(const FamilyInstance& instance, const FamilySymbol& type) {
    const Arr<GeomRef>* points = findOld(instance, &OldPointArrays::drivingRefs);
    return points && type.getSymbolFamily() && AUID::getFamAUIDs(type.getSymbolFamily()).size() != points->size();
}

// The component creates a new slave. If it has lost a point, the old type is kept, because only that still has the
// shape.
void dropHiddenType(FamilyInstance& instance) {
    // Marked even if the old type is kept below, so the component chooses its type again in any
    // case.
    instance.markAtomTouched(AtomType::TypeChoice);
    const FamilySymbol *type = instance.getComputedSymbol(), *master = instance.getMasterFamilySymbol();
    // A component can use the master type directly. That one is the visible type and must survive,
    // so only a type that differs from it is deleted.
    if (type && master && type != master && !hasLostPoints(instance, *master))
        instance.getDocument()->deleteElementDeferred(type->getId());
}

const Upgrade kDropTypes("FlexGeomInstFamRefUpgradeDelSlaveSymbols", 2557, [](FamilyInstance& instance) {
    if (asKindOf<FlexGeomInstFamRef>(instance.getFamilyRef(0)))
        dropHiddenType(instance);
});

// Does the work of kDropTypes again, but also marks the transform, so that the component is placed
// anew.
void reselectType(FamilyInstance& instance) {
    if (!asKindOf<FlexGeomInstFamRefBase>(instance.getFamilyRef(0)))
        return;
    instance.markAtomTouched(AtomType::InstanceTransform);
    dropHiddenType(instance);
}
// Components on sloping, joined concrete beams may shift when they are placed again.
const Upgrade kChooseTypes("FlexGeomInstFamRefUpgradeGoodSymbol", ReleaseVersion::Release4,
                           "CB376F65-CC45-458B-9121-30C9D7D1A493", reselectType);

// ---- Point names ---------------------------------------------------------------------------------------------------

// False for a component that doesn't match its family.
bool getDrivingPoints(const FamilyInstance& instance, const Family& family, GeomRefMap* map) {
    const Arr<GeomRef>* old = findOld(instance, &OldPointArrays::drivingRefs);
    // Without an old array, the component already stores its points by name and can supply the map
    // itself. The cast is not checked here: the caller must have made sure that the first family
    // reference is a FlexGeomInstFamRef.
    if (!old)
        return asKindOf<FlexGeomInstFamRef>(instance.getFamilyRef(0))->getDrivingGeomRefMap(&family, map) ==
               Err_Success;
    const Arr<AUID> names = AUID::getFamAUIDs(&family);
    // Names and points are paired by position only, so arrays of different sizes can't be matched.
    if (names.size() != old->size())
        return A_WARNED(false, "Invalid size of array");
    // Names {A, B} and old references {r0, r1} give A -> r0 and B -> r1. This relies on
    // getFamAUIDs() listing the names in the order of the old array.
    for (int i = 0; i < names.size(); ++i)
        (*map)[names[i]] = (*old)[i];
    return true;
}

// Returns whether the point exists, not whether a membership was added. A point that already
// belongs to this component gets no second one, so repeated calls do no harm; a point without a
// component, or with another one, gets a new membership.
bool makeMember(const FamilyInstance& instance, ElementId pointId) {
    auto* point = instance.getDocument()->getElementAs<PointElement>(pointId);
    ElementId owner;
    if (!point)
        A_WARN("Where is the PointElement?");
    else if (!point->isFlexGeomRefMember(&owner) || owner != instance.getId())
        point->addCell(new PointAdaptiveInstanceMembership(instance.getId()));
    return point;
}

// Collects the points by name, makes them and the csys point members of the component, and then
// stores both in its family reference. All checks of the type and the family come before the first
// change, so a component that fails them keeps its data.
void nameDrivingPoints(FamilyInstance& instance) {
    ADocument* doc = instance.getDocument();
    const auto* ref = asKindOf<FlexGeomInstFamRef>(instance.getFamilyRef(0));
    if (!ref)
        return;
    const FamilySymbol* type = instance.getMasterFamilySymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family) {
        A_WARN(type ? "Where is the Family pointer?" : "Where is the FamilySymbol?");
        return;
    }
    GeomRefMap map;
    if (!getDrivingPoints(instance, *family, &map))
        return;
    // A missing point only causes a warning and stays in the map, whereas a missing csys point
    // ends the upgrade below.
    for (const auto& [name, point] : map)
        makeMember(instance, point.getElementId());
    ElementId csysId = ref->getCSysId();
    // Components without a csys point get one now. As it is new, its steps have to be added to the
    // regeneration. If none could be created, makeMember() fails below and the references aren't
    // updated.
    if (!csysId.isValid()) {
        csysId = createAdaptiveCSysPoint(instance);
        if (const auto* csys = doc->getElementAs<PointElement>(csysId))
            addDetermStepsToRegen(csys, doc, nullptr);
    }
    if (!makeMember(instance, csysId))
        return;
    addOrUpdateFlexGeomInstRefInFamInst(doc, instance.getId(), map, csysId);
    instance.markAtomTouched(AtomType::TypeChoice);
}
const Upgrade kNameDrivingPoints("FlexGeomDetachGeomRefsArrUpgrader", ReleaseVersion::Release5,
                                 "A7BAFB5B-88D2-4205-A7A5-B6CECC012E89", nameDrivingPoints);

// Locations that don't match the family stay unchanged.
template <class T>
void nameLocations(T& element, const FamilyBase* family) {
    // Used for instances and types alike, as both can have old locations under their own id.
    const Arr<Trf>* old = findOld(element, &OldPointArrays::locations);
    auto* ref = asKindOf<FlexGeomSymbFamRefBase>(element.getFamilyRef(0));
    if (!old || !ref)
        return;
    // Tested only after the old locations were found, so elements with nothing to convert cause no
    // warning.
    if (!family) {
        A_WARN("Where is the Family pointer?");
        return;
    }
    const Arr<AUID> names = AUID::getFamAUIDs(family);
    if (names.size() != old->size())
        return;
    AdaptiveGeomDataMap places;
    // Paired by position, as in getDrivingPoints().
    for (int i = 0; i < names.size(); ++i)
        places.emplace(names[i], new AdaptivePointGeomData((*old)[i]));
    // Has to come before the change. Elements that were left out above are not touched.
    element.preTouch();
    ref->upgrade_geomMapData(places);
}

// Works on the whole document to handle instances and types in one upgrade. It deletes nothing, so
// the lists from getAll() stay valid.
void nameAllLocations(ADocument& doc) {
    for (FamilyInstance* instance : getAll<FamilyInstance>(doc)) {
        // An instance has no family of its own to ask, so it is found through the master type. If
        // there is no type, null is passed on and nameLocations() decides whether that matters.
        const FamilySymbol* type = instance->getMasterFamilySymbol();
        nameLocations(*instance, type ? type->getSymbolFamilyBase() : nullptr);
    }
    for (FamilySymbol* type : getAll<FamilySymbol>(doc))
        nameLocations(*type, type->getSymbolFamilyBase());
}
const Upgrade kNameLocations("FlexGeomDetachLocationsArrUpgrader", ReleaseVersion::Release5,
                             "947491AB-6128-4D0C-BDE5-F0F8846992D0", nameAllLocations);

// Files may still list this id. Registering it as obsolete keeps it known, although no code runs
// for it.
const DDInit kWithdrawn([](DD& dd) { dd.addObsoleteUpgrade("AB1BA3DD-E159-4b77-BDC7-4B77A8E00F6E"); });

}  // namespace
