// Compares the points that drive an adaptive instance with those drawn in its family, and keeps,
// creates or deletes points until they agree. A regeneration step does the comparison and, if
// something differs, posts a callback. The callback checks again and calls manageFlexGeomFamRef(),
// which leaves the work to FlexGeomRefRepair. The repair stores a new map of points in the
// instance before it deletes the dropped ones, then has updateAdaptiveComponentInstance() fit the
// new points to the kept ones. Step and callback hold only the instance's id and look the element
// up each time.
#define A_SOURCE "Elem\\Adaptive\\ManageFlexGeomFamRef"
#include "Adaptive/ManageFlexGeomFamRef.h"

#include "Adaptive/FlexGeomFamRef.h"
#include "Adaptive/PointAdaptiveInstanceMembership.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Families/FamilyKinds.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

// Owner families and loaded ones have separate tests. The null arguments are for outputs that
// aren't needed here.
static bool isOfAdaptiveFamily(const FamilyInstance& instance) {
    const FamilySymbol* type = instance.getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    return isOwnerFamilyBase(family) ? isOwnerFamilyAdaptiveComponent(family, nullptr, nullptr)
                                     : isLoadedFamilyAdaptiveComponent(family, nullptr, nullptr);
}

bool isValidFamInstForFlexGeomFamRef(const FamilyInstance* instance) {
    if (!instance)
        return A_WARNED(false, "Invalid arguments to isValidFamInstForFlexGeomFamRef()");
    New2010ElemDebugModesChecker checker;
    checker.setCheckForAdaptiveInProjectDebug(true);
    if (!isNew2010FamilyElementCreationContextValid(instance->getDocument(), checker.getNew2010FamilyContext()))
        return false;
    const FamilyRef* first = instance->getFamilyRef(0);
    // An instance without any reference to points passes, since the repair adds one. A reference
    // of the base kind that isn't a FlexGeomInstFamRef is refused, and so is an instance inside
    // another one.
    if ((asKindOf<FlexGeomInstFamRefBase>(first) && !asKindOf<FlexGeomInstFamRef>(first)) ||
        instance->getSuperInstanceId().isValid())
        return false;
    return isOfAdaptiveFamily(*instance);
}

namespace {

// The points drawn in the family; only these can be driven.
Arr<AUID> getAUIDsWithData(const Family* family) {
    // Stays empty if the family has no adaptive data, and then no ids are returned.
    AdaptiveGeomDataMap drawn;
    if (const AdaptiveLoadedFamBaseCell* cell = getAdaptiveLoadedFamBaseCell(family))
        cell->getAUIDToAdaptiveGeomDataMap(&drawn);
    Arr<AUID> ids;
    for (const AUID& id : AUID::getFamAUIDs(family))
        if (drawn.count(id))
            ids.push_back(id);
    return ids;
}

}  // namespace

// False means either that points differ or that they couldn't be checked, so a caller can't tell
// an error from an outdated instance by the result.
bool isFlexGeomFamRefUpToDate(const FamilyInstance* instance) {
    if (!instance)
        return A_WARNED(false, "Where is the FamilyInstance?");
    const auto* ref = asKindOf<const FlexGeomInstFamRef>(instance->getFamilyRef(0));
    // Without a point for the axes the instance is outdated even if all its other points are
    // right.
    if (!ref || !ref->getCSysId().isValid())
        return false;
    const FamilySymbol* type = instance->getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family)
        return A_WARNED(false, type ? "Where is the Family?" : "Where is the FamilySymbol?");
    GeomRefMap map;
    if (ref->getDrivingGeomRefMap(family, &map) != Err_Success)
        return A_WARNED(false, "Error in getting the GeomRefs map");
    const Arr<AUID> ids = getAUIDsWithData(family);
    // Both tests are needed. Map {a, b} and ids {a, c} have equal sizes, but c is missing; map {a,
    // b, c} contains all of {a, b}, but has a point too many.
    return static_cast<int>(map.size()) == ids.size() &&
           std::all_of(ids.begin(), ids.end(), [&](const AUID& id) { return map.count(id) > 0; });
}

// ---- The step ------------------------------------------------------------------------------------------------------

namespace {

class ManageFlexGeomFamRefCallback : public AfterExecutionCallback {
public:
    explicit ManageFlexGeomFamRefCallback(ElementId instanceId) : m_instanceId(instanceId) {}
    // The instance may have been deleted or replaced since.
    Err operator()(ADocument* doc) const override {
        const auto* instance = doc->getElementAs<FamilyInstance>(m_instanceId);
        // Repeats the checks of the step because the document may have changed in between. If two
        // callbacks are posted for one instance, the second has nothing to do once the first has
        // succeeded.
        if (instance && isValidFamInstForFlexGeomFamRef(instance) && !isFlexGeomFamRefUpToDate(instance))
            return manageFlexGeomFamRef(doc, m_instanceId);
        return Err_Success;
    }

private:
    ElementId m_instanceId;
};

}  // namespace

ManageFlexGeomFamRefStep::ManageFlexGeomFamRefStep(ElementId instanceId)
    : RegenStep(AtomType::AdaptiveRefs, instanceId) {}

// Has two uses: with a parents array it only lists what the step depends on, and without one it
// does the check.
Err ManageFlexGeomFamRefStep::executeOrGetParents(const ControlledDocAccess& doc, Arr<Atom>* parents) {
    const auto* instance = doc->getElementAs<FamilyInstance>(getElementId());
    if (!instance)
        return A_WARNED(Err_Failure, "Could not find FamilyInstance element");
    // Must come before the validity test, which would report a type that is no longer adaptive as
    // a failure.
    if (instance->getComputedSymbol() && !isOfAdaptiveFamily(*instance))
        return Err_Success;  // while the step waited, the instance got the type of the array member that it copies
    if (!isValidFamInstForFlexGeomFamRef(instance))
        return A_WARNED(Err_Failure, "FamilyInstance is not valid for this Step");
    if (!instance->getComputedSymbol())
        return A_WARNED(Err_Failure, "Could not find FamilySymbol");
    if (!instance->getComputedSymbol()->getSymbolFamily())
        return A_WARNED(Err_Failure, "Could not find Family");
    // The check reads the computed type, so the atoms for the type have to be dealt with first.
    // The transform is needed as well, because new points are placed with it.
    if (parents) {
        for (const int type : {AtomType::TypeChoice, AtomType::InstanceTransform, AtomType::TypeInUse})
            parents->append(Atom(type, getElementId()));
        return Err_Success;
    }
    if (!isFlexGeomFamRefUpToDate(instance))
        doc->postAfterExecutionCallback(new ManageFlexGeomFamRefCallback(getElementId()), nullptr);
    return Err_Success;
}

// ---- The repair ----------------------------------------------------------------------------------------------------

ElementId createAdaptiveDrivingPoint(ADocument* doc, ElementId instanceId, const Trf& placement) {
    const auto* instance = doc ? doc->getElementAs<FamilyInstance>(instanceId) : nullptr;
    if (!instance)
        return A_WARNED(ElementId(), doc ? "Where is my FamilyInstance?" : "Where is the Document?");
    // Records the id of the instance with the point, so that the point can be traced to its
    // component.
    Owner<CellInterface> membership(new PointAdaptiveInstanceMembership(instanceId));
    // The point is transient if its instance is, so a temporary instance doesn't leave permanent
    // points.
    const ReferencePoint* point =
        ReferencePoint::create(doc, placement, instance->isTransient(), &membership, nullptr, ElementId());
    if (!point || !point->getId().isValid())
        return A_WARNED(ElementId(), "Could not create PointElement");
    return point->getId();
}

// Made like a driving point, but at the instance's own transform and with axes. If creation fails,
// the invalid id is returned for the caller to check.
ElementId createAdaptiveCSysPoint(const FamilyInstance& instance) {
    ADocument* doc = instance.getDocument();
    const ElementId id = createAdaptiveDrivingPoint(doc, instance.getId(), instance.getTrf());
    if (auto* point = doc->getElementAs<PointElement>(id))
        point->setCreateAxes(true);
    return id;
}

namespace {

// Decides which points are kept, created and deleted.
class FlexGeomRefRepair {
public:
    FlexGeomRefRepair(ADocument* doc, FamilyInstance* instance, const Family* family)
        : m_doc(doc), m_instance(instance), m_family(family) {}

    // The order matters: the new map is stored before cleanUp() deletes points, so the instance no
    // longer refers to them, and before the final update, which reads the driving points from the
    // instance.
    Err run() {
        // The result isn't tested for null; manageFlexGeomFamRef() makes sure beforehand that the
        // family has this cell.
        getAdaptiveLoadedFamBaseCell(m_family)->getAUIDToAdaptiveGeomDataMap(&m_drawn);
        // An instance without a reference leaves m_oldMap empty and m_csysId invalid, so all of
        // its points are created.
        if (const auto* ref = asKindOf<const FlexGeomInstFamRef>(m_instance->getFamilyRef(0))) {
            m_csysId = ref->getCSysId();
            if (ref->getDrivingGeomRefMap(m_family, &m_oldMap) != Err_Success)
                return A_WARNED(Err_Failure, "Error in getting the GeomRefs map");
        }
        if (makeMap() != Err_Success || makeCSysPoint() != Err_Success)
            return Err_Failure;
        addOrUpdateFlexGeomInstRefInFamInst(m_doc, m_instance->getId(), m_newMap, m_csysId);
        if (const Err err = cleanUp())
            return err;
        // If no old point is left, there is nothing to fit to, and the new points stay where
        // makeMap() put them.
        if (m_kept.empty())
            return Err_Success;
        Arr<ElementId> keptPoints;
        for (const AUID& id : m_kept)
            keptPoints.push_back(m_newMap.at(id).getElementId());
        // The kept points are given as replacements for themselves. They serve as the targets of
        // the fit, and the newly created points are moved to suit them.
        if (updateAdaptiveComponentInstance(m_doc, m_instance->getId(), m_drawn, keptPoints, m_kept) != Err_Success)
            return A_WARNED(Err_Failure, "Error in updating instance");
        return Err_Success;
    }

private:
    // If a file has lost a point, its last position is still known from the instance's computed type.
    Err makeMap() {
        AdaptiveGeomDataMap lastPlaces;
        if (const auto* places =
                asKindOf<const FlexGeomSymbFamRefBase>(m_instance->getComputedSymbol()->getFamilyRef(0)))
            places->getAdaptiveGeomDataMap(&lastPlaces);
        // For old ids {a, b} and family ids {b, c}, b keeps its point, c gets a new one, and a is
        // missing from m_newMap, so cleanUp() deletes its point.
        for (const AUID& id : AUID::getFamAUIDs(m_family)) {
            const Owner<AdaptiveGeomData>* data = kvo::find(m_drawn, id);
            if (!data || !*data) {
                A_WARN("Where is the GeomData?");
                continue;
            }
            if (const GeomRef* ref = kvo::find(m_oldMap, id)) {
                m_newMap[id] = *ref;
                continue;
            }
            const Owner<AdaptiveGeomData>* known = kvo::find(lastPlaces, id);
            // The last known place has priority over the one drawn in the family, which is used if
            // the type has no entry for this id.
            const Trf place = (known && *known ? *known : *data)->getLocation();
            // Places are relative to the family. With an instance shifted by (10, 0, 0), a place
            // at (1, 2, 0) gives a point at (11, 2, 0).
            const ElementId pointId =
                createAdaptiveDrivingPoint(m_doc, m_instance->getId(), m_instance->getTrf() * place);
            if (!pointId.isValid())
                return A_WARNED(Err_Failure, "Could not create PointElement");
            m_newMap[id] = GeomRef(pointId);
        }
        // Only ids in both maps count as kept. Points created just now are left out, as their
        // positions are still provisional.
        for (const auto& [id, ref] : m_oldMap)
            if (m_newMap.count(id))
                m_kept.push_back(id);
        return Err_Success;
    }

    Err makeCSysPoint() {
        // An existing point for the axes is reused, so repeated repairs don't add more of them.
        if (!m_csysId.isValid())
            m_csysId = createAdaptiveCSysPoint(*m_instance);
        return m_csysId.isValid() ? Err_Success : A_WARNED(Err_Failure, "Could not create PointElement");
    }

    Err cleanUp() {
        // Uses the old map, because the dropped points are no longer in the new one. A kept
        // reference whose element is gone ends the repair with an error, although the new map is
        // already stored by then.
        for (const auto& [id, ref] : m_oldMap) {
            if (!m_newMap.count(id)) {
                m_doc->deleteElementAndChildren(ref.getElementId());
                continue;
            }
            const auto* point = m_doc->getElementAs<PointElement>(ref.getElementId());
            if (!point)
                return A_WARNED(Err_Failure, "Could not find PointElement");
            addDetermStepsToRegen(point, m_doc, nullptr);
        }
        // The id can come from the old reference and still be valid when its element is gone, so
        // the element itself is looked up.
        const auto* csys = m_doc->getElementAs<PointElement>(m_csysId);
        if (!csys)
            return A_WARNED(Err_Failure, "Could not find PointElement");
        addDetermStepsToRegen(csys, m_doc, nullptr);
        return Err_Success;
    }

    ADocument* m_doc;
    FamilyInstance* m_instance;
    const Family* m_family;
    AdaptiveGeomDataMap m_drawn;
    // m_oldMap isn't changed once run() has read it: makeMap() and cleanUp() compare it with
    // m_newMap to tell kept points from dropped ones.
    GeomRefMap m_oldMap, m_newMap;
    Arr<AUID> m_kept;
    ElementId m_csysId;
};

}  // namespace

// Doesn't ask whether the instance is up to date. If it is, all points are kept and no driving
// point is created or deleted.
Err manageFlexGeomFamRef(ADocument* const& doc, ElementId instanceId) {
    if (!doc)
        return A_WARNED(Err_Failure, "Where is the document pointer?");
    auto* instance = doc->getElementAs<FamilyInstance>(instanceId);
    if (!instance)
        return A_WARNED(Err_Failure, "Could not find FamilyInstance element");
    const FamilySymbol* type = instance->getComputedSymbol();
    if (!type)
        return A_WARNED(Err_Failure, "Could not find FamilySymbol");
    const Family* family = type->getSymbolFamily();
    if (!family)
        return A_WARNED(Err_Failure, "Could not find Family");
    // Keep this test: the repair uses the family's adaptive data without checking that it exists.
    if (!hasAdaptiveLoadedFamBaseCell(family))
        return A_WARNED(Err_Failure, "Does not have flexible geometry");
    return FlexGeomRefRepair(doc, instance, family).run();
}
