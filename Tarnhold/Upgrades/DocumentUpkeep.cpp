// Maintenance of whole documents, called by the host when it opens or upgrades one.
#include "Checks/GhostSlaves.h"
#include "Family/Family.h"
#include "Family/FamilyMgr.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Dimensions/Dimension.h"
#include "Kernova/Sketches/Sketch.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Module/FamilySwitches.h"
#include "Ostrel/DebugMode.h"
#include "Regeneration/FamilySymbolTracking.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Files/RegisterLoadRepair.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Search/ElemIter.h"
#include "Types/FamilySlaveTrackerGlobal.h"
#include "Types/FamilySymbol.h"
#include "Upgrades/AllOfClass.h"

namespace {
// One switch for both ways to start the repair: on loading, just below, and through
// checkAndRepairGhostSlaves() when the host calls it.
DebugModes::DebugMode s_repairGhostSlaves("GhostSlavesRepairOnFileOpen", 5, "Fix ghost slaves on file open.");
const RegisterLoadRepair kRepairGhostSlaves([](ADocument* doc) {
    // The switch is tested first, so while it is off, nothing is checked and the result is false.
    return s_repairGhostSlaves && !::checkAndRepairGhostSlaves(doc);
});
}  // namespace

// The family manager and the symbol tracking are always ensured; the slave tracker depends on a
// debug mode.
void DLLAccess_TarnholdImpl::getOrCreateFamilySlaveTrackerGlobal(ADocument* doc) {
    getOrCreateFamilyMgr(doc);
    FamilySymbolTracking::getOrCreate(doc);
    if (DebugModes::FamilySlaveTrackersOn)
        FamilySlaveTrackerGlobal::createFamilySlaveTrackerGlobal(doc);
}

void DLLAccess_TarnholdImpl::updateInvalidFamilyContents(ADocument* doc) {
    // Does not create a manager: a document without one has nothing to update here.
    if (FamilyMgr* manager = getFamilyMgrForWrite(doc))
        manager->updateInvalidFamilyContents(doc);
}

void DLLAccess_TarnholdImpl::checkAndRepairGhostSlaves(ADocument* doc, bool onOpen) {
    // The leading :: selects the free function. Without it, the name would find this member
    // function. Calls with onOpen false do nothing.
    if (onOpen && s_repairGhostSlaves)
        ::checkAndRepairGhostSlaves(doc);
}

// ---- References to geometry of types ---------------------------------------------------------------------------

namespace {

// Whether the reference is to geometry of the instance's type without being marked as such.
bool needsInSymbolMark(const ADocument* doc, const GeomRef* ref) {
    // References that are already marked, or that lead on to another reference, are left as they
    // are.
    if (!ref || ref->isInSymbol() || ref->getNextRef())
        return false;
    const FamilyInstance* instance = asKindOf<FamilyInstance>(doc->getElement(ref->getElementId()));
    // Geometry of the instance itself takes precedence. A tag found in the instance, or in neither
    // the instance nor its type, gives false; only a tag found in the type alone gives true.
    if (!instance || instance->getGeometryFromId(ref->getGeomTag()))
        return false;
    const FamilySymbol* type = instance->getComputedSymbol();
    return type && type->getGeometryFromId(ref->getGeomTag());
}

void markRefsOfDimension(ADocument* doc, Dimension& dimension) {
    ElementEvaluator evaluator(&dimension);
    for (int i = 0; i < dimension.getNumWitnessRefs(evaluator); ++i) {
        // Reads through const access and asks for write access only when a reference has to
        // change, so other dimensions are neither modified nor marked.
        const Ref* witness = dimension.getWitnessRef(evaluator, i);
        for (int j = 0; witness && j < witness->getNumGeomRefs(); ++j) {
            if (!needsInSymbolMark(doc, witness->getGeomRef(j)))
                continue;
            dimension.getWitnessRefForWrite(evaluator, i)->getGeomRefForWrite(j)->setInSymbol(true);
            dimension.markAtomTouched(AtomType::DimensionRefs);
        }
    }
}

void markRefOfSketchPlane(ADocument* doc, SketchPlane& plane) {
    const PlaneRef* planeRef = plane.getRestrictedPlaneRefAccess().getPlaneRef();
    const GeomRef* current = planeRef ? planeRef->getDefiningGeomRef() : nullptr;
    if (!needsInSymbolMark(doc, current))
        return;
    // Works on a copy, because current belongs to the plane reference that is replaced below. The
    // replacement keeps the transform, so the sketch plane doesn't move.
    GeomRef ref = *current;
    ref.setInSymbol(true);
    plane.replacePlaneRefPreservingTrf(newGeomOnPlaneRef(ref));
    plane.markAtomTouched(AtomType::SketchPlane);
}

}  // namespace

// Dimensions and sketch planes are handled independently. The casts rely on the iterators
// returning only elements of the requested class.
void DLLAccess_TarnholdImpl::upgradeSketchPlaneRefs(ADocument* doc) {
    for (ElemIter iter(*doc, Dimension::s_GetARunTimeClass(), ElemIterOption::WholeDocument); !iter.isDone();
         iter.increment())
        markRefsOfDimension(doc, *static_cast<Dimension*>(iter.getElement()));
    for (ElemIter iter(*doc, SketchPlane::s_GetARunTimeClass(), ElemIterOption::WholeDocument); !iter.isDone();
         iter.increment())
        markRefOfSketchPlane(doc, *static_cast<SketchPlane*>(iter.getElement()));
}

// ---- In-place families -----------------------------------------------------------------------------------------

// Deletes sketch dimensions that belong to another family, or to none.
static const Upgrade kStrayDimensions("upgradeFamilyDimensions", 63, [](ADocument& doc) {
    // Collected first and deleted at the end, since neither the list from getAll() nor the
    // contents of a family may lose elements during the loops. A dimension listed by two families
    // is entered once.
    kvo::Set<ElementId> stray;
    for (const Family* family : getAll<Family>(doc)) {
        if (!family->isInPlace())
            continue;
        for (const auto& [id, index] : family->getContents()) {
            const auto* dimension = doc.getElementAs<Dimension>(id);
            const Sketch* sketch = dimension ? dimension->getSketchAny() : nullptr;
            // The dimension, its sketch and the family that lists it must all agree. If family 10
            // lists a dimension whose own family and sketch family are both 12, it is stray.
            // Dimensions without a sketch are kept.
            if (sketch &&
                (dimension->getFamilyId() != sketch->getFamilyId() || dimension->getFamilyId() != family->getId()))
                stray.insert(id);
        }
    }
    doc.deleteElementsAndChildren(stray);
});

// ---- Shared parameters of loaded families ----------------------------------------------------------------------

void DLLAccess_TarnholdImpl::collectLoadedFamilyExternalParamIds(const ControlledConstDocAccess& doc,
                                                                 const kvo::Set<ElementId>& categoryIds,
                                                                 kvo::Set<ElementId>* paramIds) {
    const FamilyMgr* manager = getFamilyMgr(doc);
    // Without a family manager, the loop doesn't run and the set stays as it was.
    for (int i = 0; manager && i < manager->getNumLoadedFamilies(); ++i) {
        const FamilyBase* family = asKindOf<FamilyBase>(doc->getElement(manager->getLoadedFamilyId(i)));
        // An empty set of categories therefore collects nothing.
        if (!family || !categoryIds.contains(family->getFamilyCategoryId()))
            continue;
        for (ElementId id : family->getDefaultParams()->listFamParams(true, true))
            if (asKindOf<ParamElemExternal>(doc->getElement(id)))
                paramIds->insert(id);
    }
}
