// Upgrades instances: removes invalid locks, corrects faulty transforms and graphics, and deletes misplaced instances.
#define A_SOURCE "Elem\\FamInst"
#include "Copying/LinkedHostCell.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Instances/Instance.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GInstance.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/DocumentUpgradeRun.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/FamilyParamsOrderCell.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Views/CategoryElem.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/AllOfClass.h"

// ---- Positions -----------------------------------------------------------------------------------------------------

// Panels and mullions are held by the grid, and don't have their own locks.
static const Upgrade kGridLocks("removeLocksFromCurtainPanelsAndMullions", 1272, [](FamilyInstance& instance) {
    // The helper is fetched only for an instance that is locked by an element, so the others drop
    // out with a null pointer. The lock is cleared only when a helper exists and says that it
    // doesn't use element locks. An instance without a helper keeps its lock.
    const MoveHelper* helper = instance.isLockedByElement() ? instance.getMoveHelper() : nullptr;
    if (helper && !helper->usesElementLock())
        instance.setLocked_(false);
});

static const Upgrade kThinCeilings("storeThinOrNot", 1273,
                                   [](FamilyInstance& instance) { instance.setIfThinHostForPosRelToGrid(); });

static const Upgrade kLinkedHosts("AddMonitorRelationshipCellToFamInstUpgrade", 2403,
                                  [](FamilyInstance& instance) { updateFamInstMonitorRelationshipCell(&instance); });

// Nothing is computed here. For an instance hosted by a ceiling family instance, the transform's
// atom is marked as touched, which leaves the new transform to regeneration. Instances on other
// hosts keep their stored transform.
static const Upgrade kCeilingsInPlace("FixInstTrfOnInplaceCeilings", 2511, [](FamilyInstance& instance) {
    if (isCeilingFamilyInstance(instance.getHostElem()))
        instance.markAtomTouched(AtomType::InstanceTransform);
});

// ---- Graphics ------------------------------------------------------------------------------------------------------

namespace {

// Searches the node's descendants depth first and stops at the first reference to a component that
// is no longer valid. A GComponentRef is judged by its id and not entered, while another kind of
// node is searched in turn. The node passed in isn't tested itself, and one without subnodes gives
// false.
bool namesGoneComponent(const GNode& node, const ADocument& doc) {
    for (int i = 0; i < node.numSubNodes(); ++i) {
        const auto* component = asKindOf<const GComponentRef>(node.getSubNode(i));
        if (component ? !doc.isElementValid(component->getComponentId()) : namesGoneComponent(*node.getSubNode(i), doc))
            return true;
    }
    return false;
}

}  // namespace

static const Upgrade kScheduleBlocks("UpdateTitleBlockSchedule", 2319, [](FamilyInstance& instance) {
    if (instance.getCategoryId() == OST_TitleBlocks)
        instance.markAtomTouched(AtomType::TitleBlockSchedules);
});

// The graphics are tested for null first because the search takes them by reference. A stale
// reference isn't cut out of the graphics. Touching the subinstance table is enough to mark the
// instance for renewal.
static const Upgrade kGoneParts("NukeStaleGComponentRefsInFamInstModelGReps", 2543, [](FamilyInstance& instance) {
    if (instance.getGRep() && namesGoneComponent(*instance.getGRep(), *instance.getDocument()))
        instance.markAtomTouched(AtomType::SubInstanceTable);
});

// One step in the join, cut or finish list is enough. The atom is touched once and the search
// ends, so an instance with both joins and cuts isn't marked twice. With all three lists empty,
// the instance is left alone.
static void remakeFaces(FamilyInstance& instance) {
    for (int list : {GStepType::Join, GStepType::Cut, GStepType::Finish})
        if (!instance.getGeomSteps().getGList(list).empty()) {
            instance.markAtomTouched(AtomType::Finish);
            return;
        }
}
static const Upgrade kFaceMaterials("AssignGeometryMaterialAsDefaultForEmptyFacesUpgrader", ReleaseVersion::Release8,
                                    "7F5F1436-F81F-4599-9931-A62423D9064C", remakeFaces);

// The element touched is the family that contains this instance, not the instance or the family it
// is a type of. Its contents have to be regenerated because a nested instance with its own
// geometry is part of them.
static void touchFamilyAround(FamilyInstance& instance) {
    if (instance.isInUserInaccessibleFamily() && instanceHasOwnGeometry(&instance))
        instance.getDocument()->markAtomTouched(AtomType::FamilyContents, instance.getFamilyId());
}
static const Upgrade kOwnGeometry("TouchFamSymsWithNestedInstanceWithOwnGeometry", ReleaseVersion::Release6,
                                  "b9a8f450-448f-48a7-b1af-a2bc5475a1d4", touchFamilyAround);

// ---- Values --------------------------------------------------------------------------------------------------------

static const Upgrade kReferenceLevels(
    "FixInvalidRefLevelIdForFramings", ReleaseVersion::Release8, "05830B85-9403-4C5B-B97F-1BC5E02ADD10",
    [](FamilyInstance& instance) {
        // Categories other than structural framing yield a null value, which makes `named` null as
        // well and ends in the return below. One test thus covers the wrong category, an absent
        // value, a value that isn't an element id and an id without an element.
        const Owner<ParameterValue> value = instance.getCategoryId() == OST_StructuralFraming
                                                ? instance.getParameterValue(INSTANCE_REFERENCE_LEVEL_PARAM)
                                                : nullptr;
        const Element* named =
            value && value->isElementId() ? instance.getDocument()->getElement(value->asElementId()) : nullptr;
        // A category or a project phase can't serve as a reference level, so only these two kinds
        // of element cause a reset. Other elements are kept, even if they aren't levels.
        if (!asKindOf<const CategoryElem>(named) && !asKindOf<const ProjectPhase>(named))
            return;
        // A default ElementId stands for no element, so the parameter remains but refers to
        // nothing.
        const ElementIdParameterValue none{ElementId()};
        instance.setParameterValue(INSTANCE_REFERENCE_LEVEL_PARAM, &none);
    });

// Works in two passes: the first collects the families that have instances, the second reorders
// their parameters. The set makes sure that a family with 200 instances is handled once. Families
// without an instance aren't reached.
static void orderParams(ADocument& doc) {
    kvo::Set<ElementId> placed;
    for (const FamilyInstance* instance : getAll<FamilyInstance>(doc)) {
        if (const FamilySymbol* type = instance->getComputedSymbol())
            placed.insert(type->getSymbolFamilyId());
        else
            A_WARN("Where is the FamilySymbol?");
    }
    // An id that doesn't lead to a family is skipped, as is a family without an order cell, since
    // there is no stored order to change.
    for (ElementId id : placed)
        if (auto* family = doc.getElementAs<FamilyBase>(id); family && FamilyParamsOrderCell::hasCell(family))
            family->applyStructuralSectionParamsOrder();
}
static const Upgrade kParamOrder("ReorderFamilyInstanceParamsOrderCellUpgrader", ReleaseVersion::Release8,
                                 "F5C43B56-AEE1-468A-A31A-6AB9B839D296", orderParams);

// ---- Misplaced instances -------------------------------------------------------------------------------------------

// Heads of levels and sections belong to their datum; without one, they are only allowed in legends.
static void deleteLoneHeads(ADocument& doc) {
    // Ids are collected first and deleted after the loop, so that the walk over the instances
    // isn't disturbed by elements that disappear.
    Arr<ElementId> heads;
    for (const FamilyInstance* instance : getAll<FamilyInstance>(doc)) {
        const ElementId category = instance->getCategoryId();
        // Any one of three conditions keeps an instance: it is nested in another instance, it is
        // neither a level head nor a section head, or its owner view is a legend. A level head
        // that stands alone in a plan view meets none of them and is deleted.
        if (instance->getSuperInstanceId().isValid() || (category != OST_LevelHeads && category != OST_SectionHeads) ||
            doc.getElementAs<DBViewLegend>(instance->getOwnerDBViewId()))
            continue;
        A_WARN_SEVERITY(5, "Delete FamilyInstance of LevelHeads or SectionHeads " + getNameForUser(*instance));
        heads.append(instance->getId());
        // If the head lies inside a family, that family loses part of its contents and has to be
        // regenerated. This must happen before the deletion, while the instance can still be asked
        // for its family.
        if (const auto* family = doc.getElementAs<FamilyBase>(instance->getFamilyId()))
            family->markAtomTouched(AtomType::FamilyContents);
    }
    doc.deleteElementsAndChildren(heads);
}
static const Upgrade kLoneHeads("DeleteIllegalAnnotationFamInstsUpgrader", ReleaseVersion::Release7,
                                "F2EBBA4B-71E7-46D6-99AE-0BD8B9F5672E", deleteLoneHeads);

static const Upgrade kLoneTitleBlocks("RemoveTitleblocksFromBadViewTypes", 788, [](ADocument& doc) {
    Arr<ElementId> blocks;
    for (const FamilyInstance* instance : getAll<FamilyInstance>(doc)) {
        const auto* view = doc.getElementAs<DBView>(instance->getOwnerDBViewId());
        // A title block whose owner view can't be found is kept. Only one that is known to lie in
        // a view other than a sheet is collected, for deletion after the loop.
        if (view && view->getViewType() != ViewType::Sheet && instance->getCategoryId() == OST_TitleBlocks)
            blocks.append(instance->getId());
    }
    doc.deleteElementsAndChildren(blocks);
});
