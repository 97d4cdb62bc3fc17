// Reassigns the points of an instance when it gets a type of another family, or when new points take the place of its
// existing ones.
#define A_SOURCE "Elem\\Adaptive\\FlexGeomFamRef"
#include "Adaptive/FlexGeomFamRef.h"
#include "Family/Family.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/PointCarriers.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Kernova/FamilyContent/RigidBodyFit.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

// ---- Another family ------------------------------------------------------------------------------------------------

namespace {

// A null type and a type without a family both give a warning and null, so callers need to test
// only the result.
const Family* findFamily(const FamilySymbol* type) {
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    return family ? family : A_WARNED(family, "An adaptive component must have a type with a family");
}

// Returns null, after a warning, when the id yields no data of this kind. Both callers then skip
// the point, so it is neither matched nor listed as unmatched.
const AdaptivePointElementData* findPointData(const AUID& id, const Family* family) {
    const auto* data = asKindOf<const AdaptivePointElementData>(id.getAdaptiveElementData(family));
    if (!data)
        A_WARN("A point of the family has no placement number");
    return data;
}

// The first point of the family with this placement number that isn't driven yet.
const AUID* findPointToDrive(const Arr<AUID>& ids, const Family* family, int placementNumber,
                             const GeomRefMap& driven) {
    // Goes through the ids in the order of the family, so the outcome is the same each time if
    // placement numbers are repeated.
    for (const AUID& id : ids) {
        const AdaptivePointElementData* data = findPointData(id, family);
        if (!data || data->getPlacementNumber() != placementNumber)
            continue;
        // If ids A and B both have number 2, the first old point numbered 2 gets A. The next one
        // finds A taken, warns and gets B, so no entry of the map is overwritten.
        if (!driven.count(id))
            return &id;
        A_WARN("Two points of the family have the same placement number");
    }
    return nullptr;
}

// Maps the points of an instance to those of the new family with the same placement numbers. Points whose ids still
// exist keep them. Returns the unmatched points.
Arr<ElementId> matchPointsByNumber(const Family* oldFamily, const Family* newFamily, const kvo::Set<AUID>& keptIds,
                                   GeomRefMap* map) {
    // Built apart from *map, because the loop below still looks up old ids there. Old and new ids
    // must not mix in one map.
    GeomRefMap newMap;
    Arr<AUID> newIds;
    // Kept ids are no candidates: they are mapped to themselves below. Otherwise an old point with
    // the same number could take one first, and its entry would then be overwritten.
    for (const AUID& id : AUID::getFamAUIDs(newFamily))
        if (!keptIds.count(id))
            newIds.push_back(id);
    Arr<ElementId> unmatched;
    // With old numbers 1, 2, 3 and new numbers 1, 2, 4, the points for 1 and 2 move to the new ids
    // and the point for 3 is returned as unmatched. Number 4 gets no entry, so the map can be
    // smaller than the new family.
    for (const AUID& id : AUID::getFamAUIDs(oldFamily)) {
        const GeomRef* ref = kvo::find(*map, id);
        if (!ref) {
            A_WARN("A point of the family has no counterpart in the component");
            continue;
        }
        // Tested before the placement number, so a point whose id survives stays where it is even
        // if its number has changed, and handles can be kept too.
        if (keptIds.count(id)) {
            newMap[id] = *ref;
            continue;
        }
        const AdaptivePointElementData* data = findPointData(id, oldFamily);
        if (!data)
            continue;
        // Negative numbers are never compared with those of the new family, so two handles that
        // share one are not taken for counterparts.
        if (data->getPlacementNumber() < 0)  // handles belong to their family
            unmatched.push_back(ref->getElementId());
        else if (const AUID* match = findPointToDrive(newIds, newFamily, data->getPlacementNumber(), newMap))
            newMap[*match] = *ref;
        else
            unmatched.push_back(ref->getElementId());
    }
    *map = newMap;
    return unmatched;
}

}  // namespace

// Must be called while the instance still has its old type, as the old family is read from it. It
// only lists the unmatched points; deleting them is left to the caller.
void FlexGeomInstFamRef::changeSymbolId(FamilyInstance* instance, ElementId newSymbolId,
                                        Arr<ElementId>* unmatchedPointIds) {
    if (!instance || !unmatchedPointIds) {
        A_WARN("A component and a list to fill must be given");
        return;
    }
    const Family* oldFamily = findFamily(instance->getMasterFamilySymbol());
    // The new type is looked up only if the old family was found, so a broken instance gives one
    // warning and not two.
    const Family* newFamily =
        oldFamily ? findFamily(instance->getDocument()->getElementAs<FamilySymbol>(newSymbolId)) : nullptr;
    // Within one family the ids of the points stay valid, so the references need no change and the
    // list is left as it was.
    if (!newFamily || newFamily->getId() == oldFamily->getId())
        return;
    // The map is read with the old family, whose ids are its keys. No ids are passed as kept, so
    // every match is made by placement number.
    GeomRefMap map;
    if (getDrivingGeomRefMap(oldFamily, &map) != Err_Success) {
        A_WARN("The points of the component can't be found");
        return;
    }
    *unmatchedPointIds = matchPointsByNumber(oldFamily, newFamily, {}, &map);
    resetDrivingGeomRefs(instance, map);
}

// Adds the points that lost their counterpart, from all instances of the old family, to the list.
// Nothing is deleted here, and all three pointers must be valid.
void updateFlexGeomForNewVersion(const Family* oldFamily, const Family* newFamily, Arr<ElementId>* unmatchedPointIds) {
    const Arr<AUID> oldIds = AUID::getFamAUIDs(oldFamily), newIds = AUID::getFamAUIDs(newFamily);
    kvo::Set<AUID> keptIds;
    for (const AUID& id : oldIds)
        if (newIds.contains(id))
            keptIds.insert(id);
    // Nothing has to be reassigned if every old id still exists, even if points were added: old
    // {a, b} and new {a, b, c} give 2 == 2. With new {a, c} only one of two is kept, and the
    // instances are processed.
    if (newIds.empty() || keptIds.size() == static_cast<size_t>(oldIds.size()))
        return;
    ADocument* doc = oldFamily->getDocument();
    for (const ElementId id : doc->getElementTable().getIds(FamilyInstance::s_GetARunTimeClass())) {
        auto* instance = doc->getElementAs<FamilyInstance>(id);
        const FamilySymbol* type = instance->getMasterFamilySymbol();
        auto* ref = asKindOf<FlexGeomInstFamRef>(instance->getFamilyRef(0));
        GeomRefMap map;
        // Passes over instances of other families, those without a reference to points, and those
        // whose points can't be read. The others are still updated.
        if (!ref || !type || type->getSymbolFamilyId() != oldFamily->getId() ||
            ref->getDrivingGeomRefMap(oldFamily, &map) != Err_Success)
            continue;
        // Appended, not assigned, since the list gathers the points of many instances.
        unmatchedPointIds->append(matchPointsByNumber(oldFamily, newFamily, keptIds, &map));
        ref->resetDrivingGeomRefs(instance, map);
    }
}

// Prepares the points for a new type but doesn't set that type. Call it before the type changes,
// because the present one is read from the instance and compared with the new one.
void updateFlexGeomForChangeSymbolId(FamilyInstance* instance, ElementId newSymbolId) {
    ADocument* doc = instance ? instance->getDocument() : nullptr;
    const FamilySymbol* oldType = doc ? instance->getMasterFamilySymbol() : nullptr;
    const auto* newType = doc ? doc->getElementAs<FamilySymbol>(newSymbolId) : nullptr;
    if (!oldType || !newType) {
        A_WARN("A component, its present type and the new one must exist");
        return;
    }
    // An instance inside another one is left alone; isValidFamInstForFlexGeomFamRef() rejects such
    // instances as well.
    if (instance->getSuperInstanceId().isValid())
        return;
    const bool wasAdaptive = isAdaptiveComponentSymbol(oldType), isAdaptive = isAdaptiveComponentSymbol(newType);
    Arr<ElementId> toDelete;
    if (wasAdaptive && isAdaptive) {
        // Between two adaptive types the matched points live on under their new ids, and only the
        // unmatched ones end up in the list.
        if (auto* ref = asKindOf<FlexGeomInstFamRef>(instance->getFamilyRef(0)))
            ref->changeSymbolId(instance, newSymbolId, &toDelete);
    } else if (!wasAdaptive && !isAdaptive) {
        A_WARN("Neither the present nor the new type is adaptive");
        return;
    } else {
        // An ordinary component can't be placed by a reference to points, even if some points are missing.
        ElementId csysId;
        // The lookup runs only when an adaptive type is given up. In the other direction the list
        // stays empty and csysId invalid, so nothing is deleted and only the old references are
        // cleared.
        if (wasAdaptive &&
            (!hasFlexGeomPointElems(instance, &toDelete, &csysId) || toDelete.empty() || !csysId.isValid()))
            A_WARN("An adaptive component must have points and axes");
        if (csysId.isValid())
            toDelete.push_back(csysId);
        // The references are cleared before the points are deleted below, so that the instance
        // doesn't refer to elements that are gone.
        instance->preTouch();
        instance->clearFamilyRefs();
    }
    if (!toDelete.empty())
        doc->deleteElementsAndChildren(toDelete);
}

// ---- New points in place of old ones -------------------------------------------------------------------------------

namespace {

// Moves an instance to new points in two phases: find() collects and checks everything, then
// place() changes the document. Call each once and in this order, since find() appends to the
// lists. The arguments are held by reference and must outlive the object.
class Replacement {
public:
    Replacement(ADocument* doc, const Family& family, const FlexGeomInstFamRef& ref, const AdaptiveGeomDataMap& data)
        : m_doc(doc), m_family(family), m_ref(ref), m_data(data) {
        // A point that is missing from this map makes find() fail later.
        ref.getDrivingGeomRefMap(&family, &m_driving);
    }

    // All points are looked up before any is moved.
    Err find(const Arr<ElementId>& pointIds, const Arr<AUID>& auids) {
        for (int i = 0; i < auids.size(); ++i) {
            // Two new points for the same old one would overwrite each other, and the fit would
            // get two targets for one location.
            if (std::count(auids.begin(), auids.end(), auids[i]) > 1)
                return A_WARNED(Err_Failure, "A point can only be replaced once");
            const Owner<AdaptiveGeomData>* data = kvo::find(m_data, auids[i]);
            const auto* given = m_doc->getElementAs<PointElement>(pointIds[i]);
            PointElement* driving = findDriving(auids[i]);
            if (!given || !driving || !data || !*data)
                return A_WARNED(Err_Failure, "The new point and the one that it replaces must exist");
            Plane plane;
            if (getPrimaryPlaneFromPointElement_RestrictedUse(given, &plane) != Err_Success)
                return A_WARNED(Err_Failure, "The new point has no plane");
            // The three lists grow together, so entry i of m_from is the frame in the family whose
            // target is entry i of m_to.
            m_adopted.push_back({given, driving});
            m_from.push_back((*data)->getLocation());
            m_to.push_back(Trf(plane.getX(), plane.getY(), plane.getNorm(), given->getPosition()));
        }
        for (const auto& [id, data] : m_data) {
            if (std::find(auids.begin(), auids.end(), id) != auids.end())
                continue;
            // Only a point that isn't being replaced may lack a location. It is left out of the
            // fit and keeps its position, whereas a replaced one without a location is an error
            // above.
            if (!data) {
                A_WARN("A point of the family has no location");
                continue;
            }
            PointElement* driving = findDriving(id);
            if (!driving)
                return A_WARNED(Err_Failure, "A point of the family has no counterpart in the component");
            m_others.push_back({driving, data->getLocation()});
        }
        return Err_Success;
    }

    Err place() {
        Trf fit;
        // Finds the motion that takes the family's frames to those of the new points. It is
        // computed before any point is touched, so a failure here changes nothing.
        if (computeFlexGeomRigidBodyTrf(m_from, m_to, true, &fit) != Err_Success)
            return Err_Failure;
        // The flip is on the right, so it acts before the fit: a family point at (1, 2, 3) is
        // first taken to (1, 2, -3) and then moved.
        if (m_ref.usesMirroredSymbol(m_doc))  // mirrored content is on the other side
            fit = fit * Trf({1, 0, 0}, {0, 1, 0}, {0, 0, -1}, XYZ());
        for (const auto& [given, driving] : m_adopted) {
            PointElementReferenceUtil::copyTrfAndHostingInfo(given, driving);
            addDetermStepsToRegen(driving, m_doc, nullptr);
        }
        // The remaining points follow the replaced ones. If the fit is a shift by 5 along X, a
        // point at (0, 2, 0) in the family goes to (5, 2, 0). Its old reference is dropped first,
        // as its position now comes from the fit.
        for (const auto& [point, location] : m_others) {
            point->setPointElementReference(nullptr, nullptr, false);
            addDetermStepsToRegen(point, m_doc, nullptr);
            point->setPosition(fit.mapPoint(location.getOrigin()));
        }
        Trf instance;
        if (m_others.empty())
            return Err_Success;
        // Asked for only after all points have been moved, so that a frame which depends on them
        // takes in the new positions. This is why there are two loops over m_others.
        if (m_ref.getInstRefTrf(&m_family, &instance) != Err_Success)
            return Err_Failure;
        for (const auto& [point, location] : m_others) {
            // These points share the axes of the instance and differ only in their origins.
            Trf frame = instance;
            frame.setOrigin(point->getPosition());
            point->setCoordinateSystem(frame);
        }
        return Err_Success;
    }

private:
    // Null means either that the id isn't mapped or that its element no longer exists.
    PointElement* findDriving(const AUID& id) const {
        const GeomRef* ref = kvo::find(m_driving, id);
        return ref ? m_doc->getElementAs<PointElement>(ref->getElementId()) : nullptr;
    }

    ADocument* m_doc;
    const Family& m_family;
    const FlexGeomInstFamRef& m_ref;
    const AdaptiveGeomDataMap& m_data;
    GeomRefMap m_driving;
    std::vector<std::pair<const PointElement*, PointElement*>> m_adopted;  // given point, and its replacement
    std::vector<std::pair<PointElement*, Trf>> m_others;                   // with their frames in the family
    // Matching frames by index: in the family, and in the document.
    Arr<Trf> m_from, m_to;
};

}  // namespace

// The point pointIds[i] takes the place of the one that drives auids[i]. The given points are only
// read; their placement and hosting are copied to the driving points.
Err updateAdaptiveComponentInstance(ADocument* doc, ElementId instanceId, const AdaptiveGeomDataMap& familyData,
                                    const Arr<ElementId>& pointIds, const Arr<AUID>& auids) {
    const auto* instance = doc ? doc->getElementAs<FamilyInstance>(instanceId) : nullptr;
    const auto* ref = instance ? asKindOf<FlexGeomInstFamRef>(instance->getFamilyRef(0)) : nullptr;
    const Family* family = ref ? findFamily(instance->getMasterFamilySymbol()) : nullptr;
    if (!family)
        return A_WARNED(Err_Failure, "Only the points of adaptive components can be replaced");
    // To replace one point of a family with three, pass one point id, one AUID and three
    // locations. The other two locations are needed to move the rest along.
    if (pointIds.empty() || pointIds.size() != auids.size() ||
        static_cast<int>(familyData.size()) != ref->numPointReferences(family))
        return A_WARNED(Err_Failure, "Each new point needs one to replace, and each point of the family a location");
    Replacement replacement(doc, *family, *ref, familyData);
    const Err err = replacement.find(pointIds, auids);
    // Any error in find() ends the call before a point has moved.
    return err ? err : replacement.place();
}
