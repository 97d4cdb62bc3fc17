// Ties a family instance to the point elements that drive its shape, by a map of geometry
// references and the id of a point that gives the instance's axes. The map supplies the
// dependencies for regeneration and deletion, and the data for the type's reference is computed
// from the instance's reference and the family. Flipping and mirroring share one path, which moves
// the points hosted on the axes within the frame of the axes point. The free functions at the end
// create, update and read this reference, which they expect at index 0 of the instance.
#define A_SOURCE "Elem\\Adaptive\\FlexGeomFamRef"
#include "Adaptive/FlexGeomFamRef.h"

#include "Adaptive/OldPointArrays.h"
#include "Family/Family.h"
#include "Family/SubInstFamRefData.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/GroupMembership.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "Types/FamilySymbol.h"

namespace {

struct OldFields {
    Arr<GeomRef> m_geomRefs;
};

}  // namespace

A_CLASS_DEF(FlexGeomInstFamRef, FlexGeomInstFamRefBase, A_CREATE)
A_FIELDS(FlexGeomInstFamRef, 6, A_F(m_geomRefMap), A_F(m_csysId),
         A_RETIRED(OldFields, m_geomRefs, [](auto&, const auto& array, const auto& context) {
             // The array isn't converted into m_geomRefMap here. It is handed to OldPointArrays,
             // and the object being read, the first argument, is left alone.
             OldPointArrays::keep(&OldPointArrays::drivingRefs, array, context);
         }))
A_CLASS_DEF(FlexGeomSymbFamRef, FlexGeomSymbFamRefBase, A_CREATE)
A_FIELDS(FlexGeomSymbFamRef, 2)
A_CLASS_DEF(FlexGeomSubInstFamRef, FlexGeomSymbFamRefBase, A_CREATE)
A_FIELDS(FlexGeomSubInstFamRef, 0)

// ---- Instances -----------------------------------------------------------------------------------------------------

FamilyRef* FlexGeomInstFamRef::getCookedRef(const Family* family, ElementId ownerId) const {
    if (!family)
        return A_WARNED(nullptr, "Where is the family pointer?");
    AdaptiveGeomDataMap data;
    // Only the data is needed, so null is passed for the transform. The caller gets either a new
    // reference or null, in which case the error has already been posted.
    if (getAdaptiveGeomDataMapAndComputeTrf(family, &data, nullptr) == Err_Success)
        return new FlexGeomSymbFamRef(std::move(data));
    postCouldNotGenerateRefsError(family, ownerId);
    return nullptr;
}

// The family isn't used, so callers may pass null for it, as hasFlexGeomPointElems does. The
// caller gets a copy of the map and can't change the reference through it.
Err FlexGeomInstFamRef::getDrivingGeomRefMap(const Family*, GeomRefMap* map) const {
    if (!map)
        return Err_Failure;
    *map = m_geomRefMap;
    return Err_Success;
}

void FlexGeomInstFamRef::addFamInstParentAtoms(const Family* family, Arr<Atom>* atoms) const {
    // Each driving reference adds its atoms, so that a change to one of the points reaches the
    // instance. `family` must not be null, because its document is used.
    for (const auto& [id, ref] : m_geomRefMap)
        Ref::addRefAtoms(ref, atoms, family->getDocument());
}

void FlexGeomInstFamRef::addDeletionParents(DeletionParentsArgs*, const ControlledDocAccess&,
                                            kvo::Set<ElementId>* parents, DependencySets*, kvo::Set<ElementId>*) const {
    if (!parents)
        return;
    if (m_csysId.isValid())
        parents->insert(m_csysId);
    // `parents` is a set, so several references to the same element add it once.
    for (const auto& [id, ref] : m_geomRefMap)
        parents->insert(ref.getElementId());
}

void FlexGeomInstFamRef::resetDrivingGeomRefs(FamilyInstance* instance, const GeomRefMap& map) {
    if (!instance) {
        A_WARN("NULL Inputs to function resetDrivingGeomRefs()");
        return;
    }
    // Must come before the assignment, so that the instance is announced as changing while it
    // still has the old map.
    instance->preTouch();
    m_geomRefMap = map;
}

namespace {

// One or two points don't determine the rotation of the instance about them: their frames do, and they are mirrored
// with the instance.
bool turnsOverWithInstance(const PointElement* point) {
    const auto* membership = PointAdaptiveInstanceMembershipBase::findInElement(point);
    if (!membership)
        return A_WARNED(false, point ? "Where is the Membership?" : "Where is the PointElement?");
    // The point that gives the axes is left out, since it isn't one of the points that place the
    // instance.
    if (membership->isCSysElem())
        return false;
    const auto* data = asKindOf<const AdaptivePointElementData>(membership->getAdaptiveElementData());
    if (!data)
        A_WARN("Where is the Data for non CSys Point?");
    // A negative number marks a point that doesn't place the instance; numbers from 0 up do.
    // Missing data counts as not placing.
    return data && data->getPlacementNumber() >= 0;
}

}  // namespace

// Flipping turns the instance's axes over. Points hosted on them move to the opposite side, so they stay where they
// are.
void FlexGeomInstFamRef::onFlipped(ADocument* doc) {
    // X stays while Y and Z change sign, which is a half turn about the X axis and not a
    // reflection. A point at (2, 3, 1) within the axes goes to (2, -3, -1).
    moveHeldPoints(doc, Trf({1, 0, 0}, {0, -1, 0}, {0, 0, -1}, XYZ()));
}

void FlexGeomInstFamRef::moveHeldPoints(ADocument* doc, const Trf& withinAxes) const {
    const auto* csys = doc->getElementAs<PointElement>(m_csysId);
    if (!csys)
        return;
    csys->markAtomTouched(csys->getPointAtom().getType());  // the points may not move, so nothing else touches it
    const Trf& frame = csys->getCoordinateSystem();
    // Read from right to left: into the frame, across within it, and back out. With a frame at
    // (10, 0, 0) parallel to the model's axes and the Z reflection that mirror passes, a point at
    // (12, 3, 1) is (2, 3, 1) in the frame, becomes (2, 3, -1), and ends at (12, 3, -1).
    const Trf otherSide = frame * withinAxes * frame.invert();
    for (const auto& [id, ref] : m_geomRefMap) {
        auto* point = doc->getElementAs<PointElement>(ref.getElementId());
        const auto* membership = PointAdaptiveInstanceMembershipBase::findInElement(point);
        // Only points hosted on the axes are moved. The others have positions of their own, which
        // don't follow the axes.
        if (membership && membership->pointHasCSysHost())
            point->setPosition(otherSide.mapPoint(point->getPosition()));
    }
}

Err FlexGeomInstFamRef::mirror(FamilyInstance* instance, Arr<Atom>* atoms) {
    if (FlexGeomInstFamRefBase::mirror(instance, atoms) != Err_Success)
        return A_WARNED(Err_Failure, "Could not mirror the FamilyInstance");
    // With a list, the base class has only collected atoms, so nothing may be moved or flipped
    // yet.
    if (atoms)
        return Err_Success;
    const FamilySymbol* type = instance->getMasterFamilySymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family)
        return A_WARNED(Err_Failure, "Where is the FamilySymbol?");
    // The instance's axes are mirrored by now, too.
    moveHeldPoints(instance->getDocument(), Trf({1, 0, 0}, {0, 1, 0}, {0, 0, -1}, XYZ()));
    // Starts below zero so that a count that was never set is refused along with a failed call.
    int count = -1;
    if (getNumberOfPlacementPoints(family, &count) != Err_Success || count < 0)
        return A_WARNED(Err_Failure, "No placement points?");
    // Three or more points fix the orientation by their positions alone, so their frames needn't
    // be flipped. With 0, 1 or 2 points, the work goes on below.
    if (count > 2)
        return Err_Success;
    Arr<ElementId> ids;
    if (!hasFlexGeomPointElems(instance, &ids, nullptr) || ids.empty())
        return A_WARNED(Err_Failure, "Could not get point elements");
    for (ElementId id : ids) {
        auto* point = instance->getDocument()->getElementAs<PointElement>(id);
        // The flag is toggled and not set, so mirroring twice brings back the original state.
        if (turnsOverWithInstance(point))
            point->setZFlipped(!point->getZFlipped());
    }
    return Err_Success;
}

void FlexGeomInstFamRef::dump(ADumpContext& out) const {
    FlexGeomInstFamRefBase::dump(out);
    const auto indent = out.addIndent(3);
    out.printf("Has %d AUID GeomRef pairs\n", static_cast<int>(m_geomRefMap.size()));
    {
        // Lives only within this block, so the line for m_csysId after it returns to the outer
        // indentation.
        const auto pairIndent = out.addIndent(3);
        int index = 0;
        for (const auto& [id, ref] : m_geomRefMap) {
            out.printf("AUID GeomRef pair (%d):\n", index++);
            id.dump(out);
            out.printf("GeomRef to %d, geometry %d\n", ref.getElementId().getInt(), ref.getGeomTag());
        }
    }
    out.printf("m_csysId=%d\n", m_csysId.getInt());
}

// ---- Types and nested parts ----------------------------------------------------------------------------------------

FamilyRef* FlexGeomSymbFamRef::createFamSubInstRef(const CreateFamSubInstRefData&) const {
    // The part's reference is built from this one, so it starts with the same data as the type's.
    return new FlexGeomSubInstFamRef(*this);
}

bool FlexGeomSymbFamRef::willCreateFamSubInstRefIdenticalTo(const FamilyRef& other,
                                                            const CompareFamSubInstRefData& data) const {
    return isAppropriate(&other, data.m_family, false);
}

// ---- The reference of an instance ----------------------------------------------------------------------------------

void addOrUpdateFlexGeomInstRefInFamInst(ADocument* doc, ElementId instanceId, const GeomRefMap& map,
                                         ElementId csysId) {
    auto* instance = doc->getElementAs<FamilyInstance>(instanceId);
    FamilyRef* first = instance ? instance->getFamilyRef(0) : nullptr;
    auto* ref = asKindOf<FlexGeomInstFamRef>(first);
    // A reference of another class at index 0 is left untouched with a warning. An empty slot is
    // fine: a new reference is then added below.
    if (!instance || (first && !ref)) {
        A_WARN("Not expected");
        return;
    }
    if (ref) {
        // This call announces the change to the instance, so it comes before the id of the axes
        // point is set.
        ref->resetDrivingGeomRefs(instance, map);
        ref->setCSysId(csysId);
    } else {
        instance->addRef(new FlexGeomInstFamRef(map, csysId));
    }
    // Needed in both cases, since a new reference and a changed map each alter what the instance
    // depends on.
    addDetermStepsToRegen(instance, doc, nullptr);
}

bool hasFlexGeomPointElems(const FamilyInstance* instance, Arr<ElementId>* pointIds, ElementId* csysId) {
    if (!instance || !pointIds)
        return A_WARNED(false, "NULL pointer input to getPointElemsIdsFromFlexGeomRef()");
    const auto* ref = asKindOf<const FlexGeomInstFamRef>(instance->getFamilyRef(0));
    // An instance with another kind of reference, or none, isn't an error. The caller's list is
    // then left as it was, because it is cleared only after this test.
    if (!ref)
        return false;
    GeomRefMap map;
    ref->getDrivingGeomRefMap(nullptr, &map);
    pointIds->clear();
    // The ids follow the order of the map and may repeat if two references lead to the same
    // element.
    for (const auto& [id, geomRef] : map)
        pointIds->push_back(geomRef.getElementId());
    if (csysId)
        *csysId = ref->getCSysId();
    return true;
}

Arr<PointElement*> getPointsThatPlace(const FamilyInstance* instance) {
    Arr<PointElement*> points;
    Arr<ElementId> ids;
    if (!instance || !hasFlexGeomPointElems(instance, &ids, nullptr))
        return points;
    for (ElementId id : ids) {
        auto* point = instance->getDocument()->getElementAs<PointElement>(id);
        const auto* membership = PointAdaptiveInstanceMembershipBase::findInElement(point);
        // Points hosted on the instance's axes follow the instance and so don't place it. Ids that
        // no longer lead to a point are dropped. A point without a membership counts as placing.
        if (point && !(membership && membership->pointHasCSysHost()))
            points.push_back(point);
    }
    return points;
}

void addPointStepsToRegen(const FamilyInstance* instance) {
    Arr<ElementId> ids;
    ElementId csysId;
    if (!instance || !hasFlexGeomPointElems(instance, &ids, &csysId))
        return;
    // The axes point isn't part of the driving map, so it is added by hand. If its id leads to no
    // point, the loop skips it.
    ids.push_back(csysId);
    ADocument* doc = instance->getDocument();
    for (ElementId id : ids)
        if (const auto* point = doc->getElementAs<PointElement>(id))
            addDetermStepsToRegen(point, doc, nullptr);
}
