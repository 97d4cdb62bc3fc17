// What an instance depends on when it is deleted or copied.
#define A_SOURCE "Elem\\FamInst"
#include "Adaptive/FlexGeomFamRef.h"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/FamRef.h"
#include "Family/Family.h"
#include "Family/GridFamRef.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Instances/RelToGridPosInfo.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/FamilyContent/FamMoveRestrictions.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Instances/FamInstUserData.h"
#include "Kernova/Instances/OffsetPosInfo.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Kernova/Sketches/Sketch.h"
#include "Module/FamilySwitches.h"
#include "Mullara/DLLAccess_Mullara.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/StdMessage.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/DeletionParentsArgs.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Types/FamilySymbol.h"

namespace {

// Collects the elements that an instance is deleted with, and those it merely refers to.
class InstanceParents {
public:
    // args may be null, which counts as a plain deletion. m_isForCopy is set once here and decides
    // in many of the methods below whether an id is required or merely referred to.
    InstanceParents(const FamilyInstance& instance, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                    DependencySets* dependencies, kvo::Set<ElementId>* referenced)
        : m_instance(instance),
          m_doc(instance.getDocument()),
          m_args(args),
          m_parents(parents),
          m_dependencies(dependencies),
          m_referenced(referenced),
          m_isForCopy(args && args->includesRequiredElements()) {}

    void addHosts() {
        const ElementId hostId = m_instance.getHostId(), storedId = m_instance.getRawHostId();
        // The host is a parent, with one exception: when a joist of a beam system is copied, its
        // host goes to the referenced set, so the copy doesn't demand it.
        if (hostId.isValid())
            add(hostId, !(m_isForCopy && m_instance.isJoistSystemBeam()));
        // The raw id can differ from what getHostId returns, so it is added separately. The same
        // id may end up in both sets, for example when the two ids are equal and the instance
        // isn't work plane based.
        if (isFreeFamilySymbolElement(m_instance.getSymbol()))
            add(storedId, m_instance.isWorkPlaneBasedInst());
        if (const PointOnFaceDriver* driver = m_instance.getPointOnFaceDriver())
            driver->addDeletionParents(&m_instance, m_args, m_doc, m_parents, m_referenced);
        // The debug mode picks the set: switched on, extra hosts are parents; switched off, they
        // are just references, and updateForDeletion takes the deleted ones out of the list.
        for (ElementId id : m_instance.getExtraHostIds())
            add(id, DebugModes::ExtraHostsAreTDPs);
        for (ElementId id : m_instance.getExplicitHostIds())
            add(id, false);
        // Inserts are shaped to fit their in-place host.
        if (const auto* host = asKindOf<FamilyInstance>(m_instance.getHostElem()); host && hostId.isValid())
            addTypesOf(*host);
    }

    void addLevels() {
        // If the level isn't a parent it is still reported as a reference, because
        // replaceDeletedLevels must then find the instance another level.
        add(m_instance.getAssocLevelId(), isDeletedWithLevel());
        add(m_instance.getScheduleOnlyLevelId(), m_isForCopy);  // a copy also belongs to a storey
        if (m_instance.getCategoryId() != OST_StructuralFraming)
            return;
        // The parameter may be absent or hold something other than an element id, so both are
        // checked before it is read.
        const Owner<ParameterValue> level = m_instance.getParameterValue(INSTANCE_REFERENCE_LEVEL_PARAM);
        if (level && level->isElementId())
            add(level->asElementId(), false);
    }

    void addReferences() {
        const Family* family = m_instance.getFamInstFamily();
        const bool isInPlace = family && family->isInPlaceForAPI_();
        // All references of an in-place instance go to the referenced set, so without that set
        // there is nothing to collect here.
        if (isInPlace && !m_referenced)
            return;
        for (int i = 0; i < m_instance.getNumRefs(); ++i) {
            const FamilyRef* ref = m_instance.getFamilyRef(i);
            // A level at index 1 doesn't take the instance with it, since replaceDeletedTopLevel
            // can tie the top to something else. A level at index 0 is a parent unless the family
            // is in-place.
            const bool isTopLevel = i == 1 && asKindOf<FamilyLevelRef>(ref);
            if (kvo::Set<ElementId>* ids = isInPlace || isTopLevel ? m_referenced : m_parents; ref && ids)
                ref->addDeletionParents(m_args, m_doc, ids, m_dependencies, m_referenced);
        }
        // The level at end 1 of a column is likewise just a reference. Its deletion leads to a new
        // level for that end, not to the deletion of the column.
        if (const StructColumnCurveDriver* column = m_instance.getStructColumnCurveDriver();
            column && hasLevelRefs(&m_instance, true))
            add(column->getRefLevelId(1), false);
    }

    void addTypes() {
        // With a single type for both roles there is no computed type to take out of the parents.
        if (m_instance.getTypeId() == m_instance.getComputedSymbolId())
            return;
        // This removes what earlier calls have put into the set, so it has to run after the base
        // class has added its parents. addTypesOf then enters the computed type as a reference.
        m_parents->erase(m_instance.getComputedSymbolId());
        addTypesOf(m_instance);
    }

    void addValues() {
        // addReferences has entered the level at index 1 as a reference. For a copy it is
        // required, so that the top of the copy has a level to refer to.
        if (m_isForCopy && hasLevelRefs(&m_instance, true))
            add(m_instance.getRefId(1), true);
        kvo::Set<ElementId>* ids = m_isForCopy ? m_parents : m_referenced;  // a copy needs its materials, too
        if (!ids)
            return;
        m_instance.getInstanceParams().addDeletionParentsOrCheck(ids);
        m_instance.getInputInstanceParams().addDeletionParentsOrCheck(ids);
    }

    void addOthers() {
        // Offset positions are never parents. Without a referenced set the loop doesn't start;
        // otherwise each position adds its own elements, and removeDeletedOffsetPositions later
        // drops those that have lost one.
        for (int i = 0; m_referenced && i < m_instance.getNumOffsetPos(); ++i)
            m_instance.getOffsetPos(i)->addDeletionParents(m_args, m_doc, m_referenced);
        add(m_instance.getOwnerElemId(), true);
        if (const CurveDriver* driver = m_instance.getCurveDriver()) {
            add(m_instance.getAssocSketchPlaneId(), true);
            driver->addDeletionParents(&m_instance, m_args, m_parents, m_dependencies, m_referenced);
        }
        if (const RelToGridPosInfo* place = m_instance.getPosRelToGrid())
            add(place->m_patternId, false);
        if (const FamInstUserData* data = m_instance.getFamInstUserData())
            data->addDeletionParents(m_args, &m_instance, m_parents, m_referenced);
        add(m_instance.getSuperInstanceId(), true);
        // Parts are required for a copy. On deletion they are references, so that losing a part
        // leaves the instance in place and removeDeletedSubInstances can clear its entry.
        for (const auto& [id, index] : m_instance.getSubInstTable())
            add(id, m_isForCopy);
        add(m_instance.getTopAnalyticalPlane(), false);
        add(m_instance.getBottomAnalyticalPlane(), false);
    }

private:
    // The computed type isn't a parent: it can be created again.
    void addTypesOf(const FamilyInstance& instance) {
        add(instance.getTypeId(), true);
        if (instance.getComputedSymbolId() != instance.getTypeId())
            add(instance.getComputedSymbolId(), false);
    }
    // Invalid ids and a null set are ignored here, so callers can pass ids without checking them.
    void add(ElementId id, bool isParent) {
        if (kvo::Set<ElementId>* ids = isParent ? m_parents : m_referenced; ids && id.isValid())
            ids->insert(id);
    }
    bool isDeletedWithLevel() const {
        // getHost can give null although the host id is valid, as with an in-place host. Such an
        // instance needs its level when it is copied, even if the last test below would let it go
        // without.
        if (m_isForCopy && !m_instance.getHost())
            return true;
        const FamilySymbol* type = m_instance.getComputedSymbol();
        if (!type)
            type = m_instance.getMasterFamilySymbol();
        // What remains false is an instance with a valid host and a type that doesn't force its
        // default elevation: it can take over the level of its host. With no type to ask, the
        // level counts as a parent.
        return !type || type->isDefaultElevationForced() || !m_instance.getHostId().isValid();
    }

    const FamilyInstance& m_instance;
    ADocument* m_doc;
    DeletionParentsArgs* m_args;
    kvo::Set<ElementId>* m_parents;
    DependencySets* m_dependencies;
    kvo::Set<ElementId>* m_referenced;  // may be null
    bool m_isForCopy;
};

}  // namespace

void FamilyInstance::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                        DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    // The base class comes first because addTypes erases an id from the same set. Swapping the two
    // could leave the computed type among the parents.
    InsertableInst::addDeletionParents(args, parents, dependencies, referenced);
    InstanceParents all(*this, args, parents, dependencies, referenced);
    all.addHosts();
    all.addLevels();
    all.addReferences();
    all.addTypes();
    all.addValues();
    all.addOthers();
}

void FamilyInstance::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                                     const kvo::Set<ElementId>& copied) const {
    InsertableInst::addCopyChildren(args, children, copied);
    if (getSuperInstance())
        children->insert(m_superInstanceId);  // a part can't exist without its component
    // An in-place family belongs to its instance, so its types and the family itself are copied
    // along. The set absorbs the duplicate if the computed symbol is the master.
    if (const Family* family = getFamInstFamily(); family && family->isInPlace()) {
        children->insert(getComputedSymbolId());
        if (const FamilySymbol* master =
                getMasterFamilySymbol())  // flipped instances use a slave, so the master is added separately
            children->insert(master->getId());
        children->insert(family->getId());
    }
    // Example: if the plane refers to wall 40, the plane is added when 40 is among the copied
    // elements and is left out when it isn't.
    for (const ElementId id : {getFreeFamilyHostId(), m_assocSketchPlaneId})
        if (const auto* plane = getDocument()->getElementAs<SketchPlane>(id);
            plane && copied.count(plane->getRefElemId_()))
            children->insert(id);  // otherwise the copy would be placed on the original's wall
    // Beams and braces are recognized by the master symbol, columns by the instance's own
    // structural type.
    const StructuralType::Enum use = getStructTypeFromSymbol_(getMasterFamilySymbol(), this);
    const bool mayBeOpened =
        use == StructuralType::Beam || use == StructuralType::Brace || getStructType() == StructuralType::Column;
    if (mayBeOpened && hasGeomSteps())
        for (const GeomStep* step : getGeomSteps().getGList(GStepType::Cut)) {
            // An opening is reached through its cut: the step leads to a sketch and the sketch to
            // its user. Cuts of other kinds, or sketches used by something other than an opening,
            // are skipped.
            const auto* cutout = asKindOf<CutoutSketchGStep>(step);
            const auto* sketch = cutout ? getDocument()->getElementAs<Sketch>(cutout->getSketchId()) : nullptr;
            if (sketch && asKindOf<Opening>(sketch->getUser()))
                children->insert(sketch->getUserId());
        }
    if (const ElementId modelId = getAnalyticalModelId(); modelId.isValid())
        children->insert(modelId);
    Arr<ElementId> points;
    ElementId csysId;
    // Both outputs are used only if the call succeeds; otherwise csysId would still be the default
    // id.
    if (hasFlexGeomPointElems(this, &points, &csysId)) {
        children->insert(points.begin(), points.end());
        children->insert(csysId);
    }
}

// ---- What users can delete ----------------------------------------------------------------------------------------

namespace {

// Panels and mullions can be deleted with their host or with the grid lines that define their position.
bool isDeletedWithGrid(const FamilyInstance& instance, const GridPlace& place, const PickPredicate& isDeleted) {
    const DLLAccess_Mullara& grids = DLLAccess_Mullara::getInstance();
    // One deleted line in either direction is enough. A direction without a line is skipped, so
    // the predicate isn't asked about an invalid id.
    for (const int direction : {GridDirection::Upright, GridDirection::Level})
        if (const ElementId lineId = grids.getLineId(place, instance.getDocument(), direction);
            lineId.isValid() && isDeleted(Pick(lineId)))
            return true;
    return isDeleted(Pick(place.hostId));
}

}  // namespace

bool FamilyInstance::canDeletePick(const Pick& pick, const PickPredicate& isDeleted, const PickPredicate& isAsked,
                                   AString* reason, ADocument* doc, bool* unused) const {
    if (!InsertableInst::canDeletePick(pick, isDeleted, isAsked, reason, doc, unused))
        return false;
    // A part may go when its component is deleted in the same operation, but not alone.
    if (m_superInstanceId.isValid() && !isDeleted(m_superInstanceId)) {
        if (reason)
            *reason = StdMessage(ResourceId("String_Family_PartOfComponent")).getText();
        return false;
    }
    A_ASSERT(pick.getElemId() == getId());
    // The remaining rules concern the element as a whole, so a pick of something else within it
    // passes here.
    if (!pick.isElement())
        return true;
    // The grid would recreate its panels and mullions. Unlocked mullions can be deleted.
    const GridPlace* place = getGridPlace(getFamilyRef(0));
    // Panels in a cell and mullions under the grid's control are decided here for good. A mullion
    // that the grid doesn't control goes on to the checks below.
    if (place && (place->isCell() || DLLAccess_Mullara::getInstance().isControlledByCurtainGrid(this))) {
        const bool goes = isDeletedWithGrid(*this, *place, isDeleted);
        if (!goes && reason)
            *reason = StdMessage(place->isCell() ? ResourceId("String_Family_PanelInCell")
                                                 : ResourceId("String_Family_MullionOfGrid"))
                          .getText();
        return goes;
    }
    // A support goes with its owner, or by itself once it is unlocked.
    if (FamilyUtil::isRailingSupport(this))
        return isDeleted(m_ownerElemId) || !isLocked();
    return true;
}
