// Finds, moves and creates the points that place an adaptive instance. Most queries follow one
// path: from the instance to its family, from there to the family's list of AUIDs, and through the
// map of driving references to PointElements in the instance's document. The in-house lists keep
// the base point, and the public lists are built on them and drop it when the family has no
// placement points. Creation makes the instance first, attaches its flexible reference next, and
// removes the instance again if a step fails.
#define A_SOURCE "Elem\\Adaptive\\AdaptiveComponentInstanceUtils"
#include "Adaptive/AdaptiveComponentInstanceUtils.h"

#include "Adaptive/AdaptiveInstParamUtils.h"
#include "Adaptive/FlexGeomFamRef.h"
#include "Adaptive/ManageFlexGeomFamRef.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "Placement/FreeInstCreator.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Helpers/GroupHelper.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Regeneration/RegenerateOptions.h"
#include "Types/FamilySymbol.h"

#include <algorithm>

using Utils = AdaptiveComponentInstanceUtils;

namespace {

// This reference is what makes an instance adaptive. The result is null for a null instance or if
// the first family reference is of another kind. Functions that use it without a test rely on
// isAdaptiveComponentInstance having been true.
FlexGeomInstFamRef* getRef(const FamilyInstance* instance) {
    return instance ? asKindOf<FlexGeomInstFamRef>(instance->getFamilyRef(0)) : nullptr;
}

// Null if the instance has no computed symbol. The instance itself must not be null.
const Family* getFamily(const FamilyInstance* instance) {
    const FamilySymbol* type = instance->getComputedSymbol();
    return type ? type->getSymbolFamily() : nullptr;
}

// In the order of the ids; invalid ids are skipped.
void findPoints(const FamilyInstance* instance, const Arr<AUID>& ids, const GeomRefMap& map, Arr<ElementId>* pointIds) {
    for (const AUID& id : ids) {
        if (!id.isValid())
            continue;
        // A missing reference or point is reported and left out, and the loop goes on. The list
        // can thus be shorter than the ids, and the caller has to decide whether that is an error.
        // The ids A, invalid, B with references to points 10 and 11 give 10, 11.
        const GeomRef* ref = kvo::find(map, id);
        if (!ref)
            A_WARN("Did not find AUID in geomRefMap");
        else if (!instance->getDocument()->getElementAs<PointElement>(ref->getElementId()))
            A_WARN("Where is the PointElement?");
        else
            pointIds->push_back(ref->getElementId());
    }
}

// The references that drive the instance. Fails if they don't match the family, for instance after a reload.
Err getFittingMap(const FamilyInstance* instance, const Family* family, const Arr<AUID>& ids, GeomRefMap* map) {
    const FlexGeomInstFamRef* ref = getRef(instance);
    if (!ref || ref->getDrivingGeomRefMap(family, map) != Err_Success)
        return A_WARNED(Err_Failure, "Error in getting the GeomRef");
    // Only the sizes are compared. A map of the right size with other keys gets through here and
    // shows up in findPoints as missing entries.
    if (static_cast<int>(map->size()) == ids.size())
        return Err_Success;
    // While the document is loading, a mismatch is still a failure but is returned without a
    // warning.
    return instance->getDocument()->isLoading() ? Err_Failure : A_WARNED(Err_Failure, "Invalid size");
}

}  // namespace

// ---- Queries -------------------------------------------------------------------------------------------------------

bool Utils::isAdaptiveComponentInstance_(const FamilyInstance* famInst) { return getRef(famInst); }

bool Utils::isAdaptiveFamilySymbol_(const FamilySymbol* famSymb) {
    // A slave type is ruled out before its family is looked at.
    return !famSymb->isASlave() && isLoadedFamilyAdaptiveComponent(famSymb->getSymbolFamily(), nullptr, nullptr);
}

bool Utils::hasAdaptiveFamilySymbol_(const FamilyInstance* famInst) {
    // Asks the master symbol, whereas getFamily goes by the computed one.
    const FamilySymbol* type = famInst->getMasterFamilySymbol();
    return type && isAdaptiveFamilySymbol(type);
}

bool Utils::canInstanceBeFlipped_(const FamilyInstance* famInst) {
    // The order matters: the first test ensures that there is a flexible reference before
    // allowFlip is called on it.
    return isAdaptiveComponentInstance(famInst) && hasAdaptiveFamilySymbol(famInst) && getRef(famInst)->allowFlip();
}

bool Utils::isInstanceFlipped_(const FamilyInstance* famInst) { return getRef(famInst)->isFlipped(); }

Err Utils::setInstanceFlipped_(FamilyInstance* famInst, bool flipped) {
    // A named object, so it lives until the function returns and spans the change. An unnamed
    // temporary would be gone before the next line.
    const EarlierCalls::Whole call(famInst->getDocument());
    return getRef(famInst)->setFlipped(famInst, flipped);
}

// ---- Points --------------------------------------------------------------------------------------------------------

Err Utils::getNumberOfPlacementPoints_(const FamilyInstance* famInst, int* number) {
    *number = -1;
    // The :: selects the free function that takes a family, not the static member that takes an
    // instance.
    return ::getNumberOfPlacementPoints(getFamily(famInst), number);
}

Err Utils::getNumberOfShapeHandlePoints_(const FamilyInstance* famInst, int* number) {
    *number = -1;
    return ::getNumberOfShapeHandlePoints(getFamily(famInst), number);
}

Err Utils::getInstanceCSysPointElementRefId_(const FamilyInstance* famInst, ElementId* refId) {
    const ElementId csysId = getRef(famInst)->getCSysId();
    // The caller's id is left as it was if the instance has no valid one.
    if (!csysId.isValid())
        return A_WARNED(Err_Failure, "Not a valid csys id");
    *refId = csysId;
    return Err_Success;
}

Err Utils::getInstancePointElementRefIdsInHouse_(const FamilyInstance* famInst, Arr<ElementId>* refIds) {
    const Family* family = getFamily(famInst);
    const Arr<AUID> ids = AUID::getFamAUIDs(family);
    GeomRefMap map;
    if (const Err err = getFittingMap(famInst, family, ids, &map))
        return err;
    Arr<ElementId> found;
    findPoints(famInst, ids, map, &found);
    // The map has as many entries as there are ids, so a shorter list means that at least one
    // point could not be resolved. With 4 references and 3 points found, nothing is returned
    // rather than an incomplete list.
    if (found.size() < static_cast<int>(map.size()))
        return A_WARNED(Err_Failure, "Invalid size");
    *refIds = found;
    return Err_Success;
}

// Returns the points by placement number instead of in the family's order. Shape handles drop out
// because their entries in the order are invalid.
Err Utils::getInstancePlacementPointElementRefIdsInHouse_(const FamilyInstance* famInst, Arr<ElementId>* refIds) {
    const Family* family = getFamily(famInst);
    const Arr<AUID> ids = AUID::getFamAUIDs(family);
    const AdaptiveLoadedFamBaseCell* cell = getAdaptiveLoadedFamBaseCell(family);
    if (!cell)
        return A_WARNED(Err_Failure, "Where is the Cell?");
    Arr<AUID> order;
    int count = -1;
    if (cell->getElementPlacementOrder(&order, &count) != Err_Success)
        return A_WARNED(Err_Failure, "Could not find placement order");
    // The order must have exactly one entry more than the family has ids, since one is removed
    // below. This also guarantees that order[0] exists.
    if (count < 0 || order.size() != ids.size() + 1)
        return Err_Failure;
    // If the first entry is in use, the last one goes; otherwise the first one goes. For 3 ids,
    // the order invalid, A, B, invalid becomes A, B, invalid and yields two points, while A,
    // invalid, invalid, invalid keeps A. Either way, 3 entries remain.
    order.removeAt(order[0].isValid() ? order.size() - 1 : 0);  // one entry is for an unused number
    GeomRefMap map;
    if (const Err err = getFittingMap(famInst, family, ids, &map))
        return err;
    Arr<ElementId> found;
    // The length is not compared with the map here, because a family with shape handles rightly
    // gives fewer points than references.
    findPoints(famInst, order, map, &found);
    *refIds = found;
    return Err_Success;
}

namespace {

using ListPoints = Err (*)(const FamilyInstance*, Arr<ElementId>*);

// Without placement points there is only the base point, which is internal to this module.
Err listWithoutBasePoint(const FamilyInstance* famInst, ListPoints list, const char* failure, bool isSilent,
                         Arr<ElementId>* refIds) {
    // Silence affects only the warning; the error code is returned in both modes.
    const auto refuse = [isSilent](const char* text, Err err = Err_Failure) {
        return isSilent ? err : A_WARNED(err, text);
    };
    Arr<ElementId> found;
    if (const Err err = list(famInst, &found))
        return refuse(failure, err);
    // An empty list is an error even without placement points, since the base point should then be
    // in it.
    if (found.empty())
        return refuse(failure);
    int count = -1;
    if (const Err err = Utils::getNumberOfPlacementPoints(famInst, &count))
        return refuse("Could not find placement points", err);
    if (count < 0)
        return refuse("Could not find placement points");
    // Here the one point found is the base point. It is removed, and the caller gets an empty list
    // together with success.
    if (count == 0) {
        if (found.size() != 1)
            return refuse("There should be only one point");
        found.clear();
    }
    *refIds = found;
    return Err_Success;
}

}  // namespace

Err Utils::getInstancePointElementRefIds_(const FamilyInstance* famInst, Arr<ElementId>* refIds) {
    // Stays quiet while the document is loading, in line with getFittingMap.
    return listWithoutBasePoint(famInst, &getInstancePointElementRefIdsInHouse, "Could not find instance ref ids",
                                famInst->getDocument()->isLoading(), refIds);
}

Err Utils::getInstancePlacementPointElementRefIds_(const FamilyInstance* famInst, Arr<ElementId>* refIds) {
    return listWithoutBasePoint(famInst, &getInstancePlacementPointElementRefIdsInHouse,
                                "Could not find placement point ref ids", false, refIds);
}

// Takes all points and removes those used for placement, keeping the family's order. All points
// 10, 11, 12 and placement points 11, 10 leave 12. Without placement points both lists are empty,
// and so is the result.
Err Utils::getInstanceShapeHandlePointElementRefIds_(const FamilyInstance* famInst, Arr<ElementId>* refIds) {
    Arr<ElementId> all, placement, handles;
    if (const Err err = getInstancePointElementRefIds(famInst, &all))
        return A_WARNED(err, "Could not find instance point refs");
    if (const Err err = getInstancePlacementPointElementRefIds(famInst, &placement))
        return A_WARNED(err, "Could not find instance placement point refs");
    if (placement.size() > all.size())
        return A_WARNED(Err_Failure, "More placement points than needed");
    for (ElementId id : all) {
        if (placement.contains(id))
            continue;
        if (!famInst->getDocument()->getElementAs<PointElement>(id))
            return A_WARNED(Err_Failure, "Where is the PointElement?");
        handles.push_back(id);
    }
    *refIds = handles;
    return Err_Success;
}

// Uses the in-house list, so the base point of a family without placement points counts as the one
// point. Failure and any other number of points both give null.
PointElement* Utils::getAdaptivePlacementPointIfOnlyOne_(const FamilyInstance* famInst) {
    Arr<ElementId> ids;
    if (getInstancePlacementPointElementRefIdsInHouse(famInst, &ids) != Err_Success || ids.size() != 1)
        return nullptr;
    return famInst->getDocument()->getElementAs<PointElement>(ids[0]);
}

Element* DLLAccess_TarnholdImpl::getAdaptivePlacementPointIfOnlyOne(Element* element) {
    const auto* instance = asKindOf<FamilyInstance>(element);
    // The kind of instance is checked first, so other elements give null without the warnings that
    // the point lookup would raise.
    return instance && Utils::isAdaptiveComponentInstance(instance)
               ? Utils::getAdaptivePlacementPointIfOnlyOne(instance)
               : nullptr;
}

// All points are looked up before any is moved.
Err Utils::moveAdaptiveComponentInstance_(FamilyInstance* famInst, const Trf& trf, bool unhost) {
    // Refused before anything is looked up, and without a warning.
    if (isHeldInPlace(*famInst))
        return Err_NotApplicable;
    Arr<ElementId> ids;
    // The in-house list is needed here: the public one is empty for a family without placement
    // points, and its base point would not move.
    if (const Err err = getInstancePlacementPointElementRefIdsInHouse(famInst, &ids))
        return A_WARNED(err, "Could not find instance points");
    if (ids.empty())
        return A_WARNED(Err_Failure, "Could not find instance points");
    Arr<PointElement*> points;
    for (ElementId id : ids) {
        points.push_back(famInst->getDocument()->getElementAs<PointElement>(id));
        // Leaving at this stage changes nothing, as the points have only been collected so far.
        if (!points.back())
            return A_WARNED(Err_Failure, "Could not find PointElement");
    }
    Arr<ElementId> all;
    if (const Err err = getInstancePointElementRefIdsInHouse(famInst, &all))
        return A_WARNED(err, "Could not find instance points");
    for (const ElementId id : all)  // an unhosted shape handle would otherwise stay behind
        if (auto* handle = famInst->getDocument()->getElementAs<PointElement>(id);
            handle && !ids.contains(id) && !handle->getPointElementReference())
            points.push_back(handle);
    for (PointElement* point : points) {
        // Runs after the list is complete. Unhosting earlier would not alter which shape handles
        // were free to begin with, but mixing the two steps would leave a half-changed instance if
        // a lookup failed.
        if (unhost)
            point->setPointElementReference(nullptr, nullptr, false);
        point->setCoordinateSystem(trf * point->getCoordinateSystem());
    }
    return Err_Success;
}

// ---- Creation ------------------------------------------------------------------------------------------------------

namespace {

// Deletes everything it has created if the instance can't be completed.
class Creation {
public:
    Creation(ADocument* doc, const FamilySymbol* type) : m_doc(doc), m_type(type) {}

    // Meant to be called once per object. The caller's pointer is set only on success.
    Err run(bool regenerates, FamilyInstance** famInst) {
        const Err err = make(regenerates);
        if (err == Err_Success) {
            *famInst = m_instance;
            return Err_Success;
        }
        // There may be no instance yet, or one without a valid id; then there is nothing to
        // delete.
        if (m_instance && m_instance->getId().isValid())
            m_doc->deleteElementAndChildren(m_instance->getId());
        return err;
    }

private:
    // Carries out the steps in order and stops at the first failure, leaving the cleanup to run.
    Err make(bool regenerates) {
        FreeInstCreator creator(m_doc, nullptr, m_type->getId(), true);
        if (const Err err = creator.initialize())
            return A_WARNED(err, "Could not initialize Instance creator");
        WeakPointer<FamilyInstance> made;
        const Err created = creator.createFamilyInstance(&made, FreeInstCreator::Permanent);
        // Stored before the result is checked, so that run can delete an instance left by a call
        // that reported an error.
        m_instance = made.get();
        if (created || !m_instance)
            return A_WARNED(created ? created : Err_Failure, "Could not create FamilyInstance");
        if (const Err err = creator.finishFamilyInstance(m_doc, m_instance, FreeInstCreator::Permanent, false))
            return A_WARNED(err, "Could not finish FamilyInstance.");
        // The level id is copied to the schedule level before it is cleared. In the reverse order,
        // the level would be lost.
        if (adaptiveInstBehavesLikeWPB(m_instance)) {
            m_instance->setScheduleOnlyLevelId(m_instance->getAssocLevelId(), false);
            m_instance->setAssocLevelId(ElementId());
        }
        const Element* plane = m_doc->getElement(creator.getSketchPlaneId());
        // Having no sketch plane is fine. A transient or dummy one is refused, as the instance is
        // created as permanent.
        if (plane && (plane->isTransient() || plane->isDummy()))
            return A_WARNED(Err_Failure, "Need to handle dummy/transient elements.");
        addDetermStepsToRegen(m_instance, m_doc, nullptr);
        // Comes before the optional regeneration, so the reference is dealt with in both modes.
        manageFlexGeomFamRef(m_doc, m_instance->getId());
        if (regenerates)
            if (const Err err = m_doc->regenerate(RegenerateOptions("createAdaptiveComponentInstance_impl")))
                return A_WARNED(err, "Regen Error.");
        // The final check applies with and without regeneration: an instance lacking the flexible
        // reference is deleted again, even if every step above succeeded.
        return Utils::isAdaptiveComponentInstance(m_instance)
                   ? Err_Success
                   : A_WARNED(Err_Failure, "Could not create an Adaptive Instance");
    }

    ADocument* m_doc;
    const FamilySymbol* m_type;
    // Null until createFamilyInstance has returned; run relies on this to tell whether there is
    // something to clean up.
    FamilyInstance* m_instance = nullptr;
};

}  // namespace

Err Utils::createAdaptiveComponentInstance_(ADocument* doc, const FamilySymbol* famSymb, FamilyInstance** famInst) {
    // Spans the whole creation, including the deletion after a failure.
    const EarlierCalls::Whole call(doc);
    return Creation(doc, famSymb).run(true, famInst);
}

Err Utils::createAdaptiveComponentInstance_noRegen_(ADocument* doc, const FamilySymbol* famSymb,
                                                    FamilyInstance** famInst) {
    const EarlierCalls::Whole call(doc);
    // The same steps without the regeneration, which is left to the caller.
    return Creation(doc, famSymb).run(false, famInst);
}
