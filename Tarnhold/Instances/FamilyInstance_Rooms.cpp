// The room that contains an instance, or the two rooms that it connects. This file decides which point of the instance
// counts; the room module finds the room at that point.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstRoom"
#include "Family/Family.h"
#include "Formex/Face.h"
#include "Formex/Surface.h"
#include "Instances/CategoryTraits.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Curves/ElementPlaces.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/FamilyContent/SpatialElementCalculationPointRegenData.h"
#include "Module/DLLAccess_TarnholdImpl.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/Trf.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/IndexAppInfo.h"
#include "TovelDB/Project/DesignOptionRules.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Views/CategoryTableInterface.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"
#include "Wallix/SketchedHost.h"
#include "Zonara/DLLAccess_Zonara.h"

#include <algorithm>
#include <cmath>

namespace {

// Compared with designOptionId in getRoomId: on a match, the options to search come from the
// instance and its view instead of from one given id.
constexpr ElementId kAllPotentialOptions(-2);

// Both getRoomId and the RoomPoints index ask this, so an instance without the trait gets no
// containing room and no place in the index.
bool canStandInRoom(const FamilyInstance& instance) {
    const ElementId category = instance.getCategoryId();
    return getCategoryInfo(instance.getDocument(), category) && hasTrait(category, CategoryTrait::StandsInRooms);
}

// The family's calculation point, as stored in the computed type. It is mirrored if the type is.
template <class Data>
const Data* getPointData(const FamilyInstance& instance) {
    // Null is returned if the type, its family, the family's setting or the data is missing. The
    // setting is the same for both kinds of point; the class of the data tells which kind the
    // family has.
    const FamilySymbol* type = instance.getComputedSymbol();
    const Family* family = type ? type->getSymbolFamily() : nullptr;
    if (!family || !family->hasRoomCalculationPoint())
        return nullptr;
    Arr<const FamSymRegenData*> data;
    type->getFamSymRegenDataImpl(Data::s_GetARunTimeClass(), &data);
    return data.empty() ? nullptr : static_cast<const Data*>(data[0]);
}

// The distance from the face to the centre of the instance; negative inside the host.
double getDistanceOff(const Face& face, const FamilyInstance& instance) {
    XYZ center, onFace;
    instance.getAproxCenter(&center);
    // The approximate centre is in the instance's own coordinates and must be mapped before it can
    // be compared with a face of the host. If the projection fails, the distance counts as 0.
    center = instance.getTrf().mapPoint(center);
    return face.projectPntToSurf(center, nullptr, nullptr, &onFace) ? 0.0
                                                                    : vecDot(center - onFace, face.getNormal(onFace));
}

// A point one unit in front of the face that the instance is placed on, so that anything against a wall or in a niche
// belongs to the room on that side. On floors and ceilings, a flipped instance keeps its side.
bool getPointBeforeHost(const FamilyInstance& instance, XYZOut point) {
    Element* host = const_cast<Element*>(instance.getHostElem());
    Arr<const Face*> faces;
    // A nonzero Err means failure. On false the caller's point is still unchanged, and
    // getRoomPoint falls back to other rules.
    if (!host || instance.getInsertionFacesForHost(host, nullptr, &faces, nullptr) || faces.empty())
        return false;
    // Doors and windows in hosts that aren't sketched take the first face. Other instances there
    // take the face they stand out from further: in a wall 0.2 thick, a centre 0.5 in front of the
    // second face is at 0.5 from it and at -0.7 from the first, so the second wins. The tolerance
    // leaves ties, such as -0.1 and -0.1, with the first face.
    const bool isAtOther = asKindOf<SketchedHost>(host)
                               ? instance.flippedY()
                               : !isDoorOrWindow(&instance) && getDistanceOff(*faces[1], instance) >
                                                                   getDistanceOff(*faces[0], instance) + kVecTolerance;
    const Face* face = faces[isAtOther ? 1 : 0];
    XYZ onFace;
    // The origin is projected here, not the centre that was used to choose the face, so the point
    // lies in front of the place of insertion.
    if (face->projectPntToSurf(instance.getComputedInstOrigin(), nullptr, nullptr, &onFace))
        return false;
    point = onFace + face->getNormal(onFace);
    return true;
}

}  // namespace

// The family's setting alone isn't enough: the computed type must also hold data of this class.
bool FamilyInstance::hasRoomCalculationPoint() const {
    return getPointData<SpatialElementCalculationPointRegenData>(*this) != nullptr;
}

bool FamilyInstance::hasRoomFromToCalculationPoints() const {
    return getPointData<SpatialElementFromToCalculationPointsRegenData>(*this) != nullptr;
}

// The stored position is relative to the family, so the instance's transform brings it into the
// model. Without data, `point` keeps its old value.
Err FamilyInstance::getRoomCalculationPoint(XYZOut point) const {
    const auto* data = getPointData<SpatialElementCalculationPointRegenData>(*this);
    if (!data)
        return Err_NotApplicable;
    point = getTrf().mapPoint(data->getPosition());
    return Err_Success;
}

// Both points come from one data object, so either both are set or neither is. They already follow
// the instance's transform, which is why getRoomId uses them without looking at flips.
Err FamilyInstance::getRoomFromToCalculationPoints(XYZOut from, XYZOut to) const {
    const auto* data = getPointData<SpatialElementFromToCalculationPointsRegenData>(*this);
    if (!data)
        return Err_NotApplicable;
    from = getTrf().mapPoint(data->getFromPosition());
    to = getTrf().mapPoint(data->getToPosition());
    return Err_Success;
}

// The point that determines the instance's room.
static XYZ getRoomPoint(const FamilyInstance& instance) {
    constexpr double furthestDrop = 0.5;
    XYZ point;
    // The order matters: the family's own calculation point wins, and the host's face is only
    // tried without one. The first call returns an Err, where zero is success, the second a bool.
    if (!instance.getRoomCalculationPoint(&point) || getPointBeforeHost(instance, &point))
        return point;
    if (instance.isWorkPlaneBasedInst())
        return instance.getComputedInstOrigin() + instance.getTrf().getZ();
    instance.getAproxCenter(&point);
    point = instance.getTrf().mapPoint(point);
    if (const Level* level = instance.getAssocLevel()) {
        // The centre moves towards the level by at most 0.5 and never past it. With the level at
        // 0, a centre at 4 goes to 3.5, one at 0.2 goes to 0, and one at -3 goes to -2.5, because
        // copysign keeps the direction.
        const double drop = point.z - level->getElevation();
        point.z -= std::copysign(std::min(furthestDrop, std::abs(drop)), drop);
    }
    return point;
}

// For relations other than Containing, `point` is left as it was, so callers can't rely on it
// then.
void FamilyInstance::getTestPointForRoomRelationChecks(RoomRelationType::Enum relation, XYZOut point) const {
    if (relation != RoomRelationType::Containing) {
        A_WARN("Room relation type not supported");
        return;
    }
    point = getRoomPoint(*this);
}

ElementId FamilyInstance::getRoomId(RoomRelationType::Enum relation, ElementId /*option*/, ElementId phaseId,
                                    ElementId viewId, ElementId designOptionId, const kvo::Set<ElementId>* /*rooms*/,
                                    ElementId* /*other*/) const {
    const ADocument* doc = getDocument();
    const DLLAccess_Zonara& rooms = DLLAccess_Zonara::getInstance();
    // The view only matters for the list of potential options. With a particular option, the list
    // has just that one entry.
    const Arr<ElementId> options = designOptionId == kAllPotentialOptions
                                       ? getOrderedListOfPotentialOptions(this, doc->getElementAs<DBView>(viewId))
                                       : Arr<ElementId>{designOptionId};
    if (relation == RoomRelationType::Side1 || relation == RoomRelationType::Side2) {
        if (!isDoorOrWindow(this))
            return ElementId();
        // Points defined by the family replace the search beside the opening, and with it the
        // correction for flips below.
        if (XYZ from, to; !getRoomFromToCalculationPoints(&from, &to))
            return rooms.findRoomAt(doc, relation == RoomRelationType::Side1 ? from : to, phaseId, options);
        ElementId beside[2];
        rooms.findRoomsBeside(this, phaseId, beside, options);
        // Based on the transform, because a mirrored type has its sides swapped.
        const bool isExchanged = flippedFromToRoom() != isMirrored();
        // Unexchanged, Side1 reads entry 1 and Side2 entry 0; exchanged, it is the other way
        // round. An opening that is both flipped and mirrored counts as unexchanged, since the two
        // cancel out.
        return beside[(relation == RoomRelationType::Side1) != isExchanged ? 1 : 0];
    }
    if (relation != RoomRelationType::Containing)
        return A_WARNED(ElementId(), "Unknown RoomRelationType");
    // This only warns. The search goes on with the given option, and the view is ignored.
    if (designOptionId != kAllPotentialOptions && viewId.isValid())
        A_WARN("Not both viewId and optionToConsider parameters must be valid");
    if (!canStandInRoom(*this))
        return ElementId();
    XYZ point;
    getTestPointForRoomRelationChecks(relation, &point);
    return rooms.findRoomAt(doc, point, phaseId, options);
}

bool FamilyInstance::isInRoom(ElementId roomId, bool byOptionOfRoom) const {
    const ADocument* doc = getDocument();
    const DLLAccess_Zonara& rooms = DLLAccess_Zonara::getInstance();
    const Element* room = doc->getElement(roomId);
    // Phases are compared through the element that the room module names for the room, not through
    // the room itself. If either is missing, the answer is false.
    const Element* inPhases = room ? doc->getElement(rooms.getPhaseElementId(doc, roomId)) : nullptr;
    if (!inPhases || !elemsCoexist(this, inPhases))
        return false;
    const ElemRecAccess own(this), ofRoom(room);
    // The rule works in one direction only, so the flag decides who refers to whom: the instance
    // to the room if it is set, otherwise the room to the instance.
    return (byOptionOfRoom ? canReferenceOneWayGivenDesignOptionRules(doc, own, ofRoom)
                           : canReferenceOneWayGivenDesignOptionRules(doc, ofRoom, own)) &&
           isInRoomInternal(roomId);
}

// Tests the point against this one room without looking at phases or design options; isInRoom
// checks those first.
bool FamilyInstance::isInRoomInternal(ElementId roomId) const {
    XYZ point;
    getTestPointForRoomRelationChecks(RoomRelationType::Containing, &point);
    return DLLAccess_Zonara::getInstance().isPointInRoom(getDocument(), roomId, point);
}

// ---- Instances in a room -------------------------------------------------------------------------------------------

namespace {

// Indexes instances by the point that determines their room.
class RoomPoints : public IndexAppInfo<RoomPoints, 1013, ElementPlaces> {
    A_CLASS(RoomPoints)
public:
    using IndexAppInfo::IndexAppInfo;
    // An instance that can't stand in a room, or another kind of element, gets an empty outline.
    // The others are entered by the point from getRoomPoint, the same one that isInRoomInternal
    // tests, so a change to that rule affects index and test alike.
    static Outline getEntry(const Element& element) {
        constexpr double reach = 1.0;  // if the host gets thicker, the point moves although the instance doesn't
        const auto* instance = asKindOf<FamilyInstance>(&element);
        Outline place;
        if (!instance || !canStandInRoom(*instance))
            return place;
        place.addPoint(getRoomPoint(*instance));
        // The outline reaches 1 unit from the point in each direction, so the entry still covers
        // the point if the host's face moves by less than that.
        place.addMargin_(reach);
        return place;
    }
};
A_CLASS_DEF(RoomPoints, AppInfo, A_CREATE)
A_FIELDS(RoomPoints, 1)

}  // namespace

// The ids are found by place alone, with the margin of the index included. Nothing here compares
// phases, design options or the room's actual boundary.
void DLLAccess_TarnholdImpl::findInstancesInRoomAt(const ADocument* doc, const Outline& place,
                                                   kvo::Set<ElementId>* ids) {
    RoomPoints::get(doc).findNear(doc, place, ids);
}
