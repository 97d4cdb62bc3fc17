// Parameters for the type and phases of a component, the elements it follows, its visibility, and its role for rooms.
#define A_SOURCE "Elem\\FamInstHelpers\\FamInstParams"
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Kernova/Instances/InstanceParams.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "Parameters/FamInstParams.h"
#include "Parameters/InstanceParam.h"
#include "Placement/AfterMoves.h"
#include "Placement/Placing.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamValueSet.h"
#include "TovelDB/Project/AllProjectPhases.h"
#include "TovelDB/Views/DBView.h"
#include "Types/FamilySymbol.h"
#include "Zonara/DLLAccess_Zonara.h"

namespace {

using Param = InstanceParam;
using Value = InstanceParam::Value;

// ---- Its type ----------------------------------------------------------------------------------------------------

bool isPartOfFamily(const FamilyInstance& instance) { return instance.isInAFamily(); }
// Reading and writing go through the same utility, so both sides agree on how a type is expressed
// as a parameter value.
Value readType(const FamilyInstance& instance) { return ElemTypeLabelUtil::getParameterValue(&instance); }
Err writeType(FamilyInstance* instance, const ParameterValue& value) {
    return ElemTypeLabelUtil::setParameterValue(instance, &value);
}

// ---- Phases ------------------------------------------------------------------------------------------------------

// Parts of a system have the phases of the whole.
bool hasOwnPhases(const FamilyInstance& instance) {
    // Used as the condition for changing both phase rows, so the creation and demolition phases
    // are locked together.
    return !isGridMember(instance) && !isHeldInBeamSystemOrTruss(instance);
}

// ---- Following nearby elements -----------------------------------------------------------------------------------

Value readFollows(const FamilyInstance& instance) { return Param::give(instance.useOffsetPos()); }
// Two rows of kRows share this pair of functions: the one for keeping the offset and the one for
// moving with grids as a whole. Both therefore show and change the same flag. Any nonzero integer
// turns it on.
Err writeFollows(FamilyInstance* instance, const ParameterValue& value) {
    instance->setUseOffsetPos(value.asInteger() != 0);
    return Err_Success;
}

using End = FamInstBaseOrTop;
// Indexed by the value of the end, so the order of the entries must agree with FamInstBaseOrTop.
constexpr ElementId kFollowsOf[] = {INSTANCE_MOVE_BASE_WITH_GRIDS, INSTANCE_MOVE_TOP_WITH_GRIDS};

// Both ends of a slanted column use the column's setting until one of them gets its own.
template <End::Enum E>
Value readEndFollows(const FamilyInstance& column) {
    // An upright column has no value per end. Callers that dereference the result must check for a
    // slanted column first, as writeEndFollows does.
    if (!column.isSlantedColumn())
        return Value();
    // The pointer is null as long as this end has no setting of its own. A stored 0 is different:
    // it is the end's own "no" and overrides the column's setting.
    const int* follows = column.getIntParams().getParam(kFollowsOf[E]);
    return Param::give(follows ? *follows != 0 : column.useOffsetPos());
}
// The column's setting stays on as long as one of its ends follows grid lines.
template <End::Enum E>
Err writeEndFollows(FamilyInstance* column, const ParameterValue& value) {
    constexpr End::Enum other = E == End::Base ? End::Top : End::Base;
    if (!column->isSlantedColumn())
        return Err_NotFound;
    // The other end is read before anything is stored, because it may still take its value from
    // the column's setting, which changes below.
    const bool follows = value.asInteger() != 0, otherFollows = readEndFollows<other>(*column)->asInteger() != 0;
    column->getIntParamsForWrite().addParam(kFollowsOf[E], follows);
    // Storing the other end as well freezes what it showed until now. Example: the column's
    // setting is off, neither end has its own, and the top is switched on. The top gets 1, the
    // base gets 0, and the column's setting turns on. Without the stored 0, the base would now
    // read the column's setting and follow too.
    column->getIntParamsForWrite().addParam(kFollowsOf[other], otherFollows);
    column->setUseOffsetPos(follows || otherFollows);
    // Comes after the settings of both ends and of the column are stored, so that it works with
    // the new state.
    measureAfterMoves(column);
    return Err_Success;
}

bool keepsDistance(const FamilyInstance& instance) {
    const FamilySymbol* type = instance.getComputedSymbol();
    const Family* family = instance.getFamInstFamily();
    // The type must either stand alone or belong to a curtain panel, and each of the other
    // conditions must hold too. Structural foundations and columns are excluded by category even
    // if they pass all the rest.
    return isPlacedIndividually(instance) && (type->isStandAlone() || isCurtainPanel(&instance)) && family->isModel() &&
           !family->is2d() && !instance.getConnectorManager() && !instance.isWorkPlaneBasedInst() &&
           !isOneOf(instance.getCategoryId(), {OST_StructuralFoundation, OST_StructuralColumns});
}
bool followsByEnds(const FamilyInstance& instance) {
    return instance.hasMoveWithGridParam() && instance.isSlantedColumn() && !instance.isDummy();
}
// The complement of followsByEnds among instances that have the grid parameter, so such an
// instance gets either the two rows for its ends or the single row, never both. A slanted column
// that is a dummy gets the single row.
bool followsAsWhole(const FamilyInstance& instance) {
    return instance.hasMoveWithGridParam() && !followsByEnds(instance);
}

// ---- Visibility --------------------------------------------------------------------------------------------------

Value readVisibility(const FamilyInstance& instance) {
    // The parameter holds the whole set of visibility bits as one integer, which writeVisibility
    // turns back into a FamElemVisibility.
    return Param::give(static_cast<int>(instance.getVisibility().getBits()));
}
template <FamElemVisType::Enum Type>
Err writeVisibility(FamilyInstance* instance, const ParameterValue& value) {
    FamElemVisibility visibility(value.asInteger());
    // An undefined value counts as success but leaves the instance's visibility as it was.
    if (visibility.isUndefined())
        return Err_Success;
    constexpr bool isModel = Type == FamElemVisType::Model;
    // The Model bit must agree with the kind of row that is written. If the row for curves
    // receives a value with this bit set, the bit is cleared, a warning is issued, and the
    // remaining bits are stored as given.
    if (visibility.has(FamElemVisibility::Bit::Model) != isModel) {
        A_WARN("Wrong type of visibility - fixing!");
        visibility.set(FamElemVisibility::Bit::Model, isModel);
    }
    instance->setVisibility(visibility);
    return Err_Success;
}
// An instance has one visibility type, so at most one of the two visibility rows is listed for it.
template <FamElemVisType::Enum Type>
bool isSeen(const FamilyInstance& instance) {
    return getVisTypeOfFamInst(&instance) == Type;
}

// ---- Rooms -------------------------------------------------------------------------------------------------------

bool mayBoundRooms(const FamilyInstance& instance) { return DLLAccess_Zonara::getInstance().mayBoundRooms(&instance); }
Value readBoundsRooms(const FamilyInstance& instance) { return Param::give(instance.isRoomBounding()); }
Err writeBoundsRooms(FamilyInstance* instance, const ParameterValue& value) {
    // Checked here as well as in the row's mayChange, so a direct call cannot set the flag on an
    // instance that may not bound rooms.
    if (!mayBoundRooms(*instance))
        return Err_NotFound;
    instance->setRoomBounding(value.asInteger() != 0);
    return Err_Success;
}

Value readRoom(const FamilyInstance& instance) {
    constexpr ElementId allPotentialOptions(-2);
    const DBView* view = instance.getOwnerDBView();
    // An instance owned by a view is looked up in the phase of that view. For others the last
    // phase of the instance decides, so the room can differ from the one in an earlier phase.
    const ElementId phase = view ? view->getViewPhaseId() : AllProjectPhases::getLastPhaseOf(instance);
    return Param::give(instance.getRoomId(RoomRelationType::Containing, ElementId(), phase, instance.getOwnerDBViewId(),
                                          allPotentialOptions, nullptr, nullptr));
}
Value readOfRoom(const FamilyInstance& instance, ElementId param) {
    const Element* room = instance.getDocument()->getElement(readRoom(instance)->asElementId());
    // Without a room, the name and number are empty texts rather than missing values.
    if (!room)
        return Param::give(AString());
    const Value text = room->getParameterValue(param);
    // The text is dereferenced only if there is one. Otherwise the empty string merely fills the
    // argument, and the error code tells giveUnless what happened.
    return Param::giveUnless(getErrFromParameterValue(text), text ? text->asString() : AString());
}
Value readRoomName(const FamilyInstance& instance) { return readOfRoom(instance, ROOM_NAME); }
Value readRoomNumber(const FamilyInstance& instance) { return readOfRoom(instance, ROOM_NUMBER); }

constexpr auto kModel = FamElemVisType::Model, kFlat = FamElemVisType::Planar;
constexpr Param kTypes[] = {
    {.id = ELEM_TYPE_LABEL, .isListed = isPartOfFamily, .read = readType, .write = writeType},
};
// Ties each parameter to its conditions and functions. The template arguments pick the end or
// visibility type at compile time, so plain function pointers suffice and the table can be
// constexpr.
constexpr Param kRows[] = {
    {.id = PHASE_CREATED, .mayChange = hasOwnPhases},
    {.id = PHASE_DEMOLISHED, .mayChange = hasOwnPhases},
    {.id = INSTANCE_OFFSET_POS_PARAM, .isListed = keepsDistance, .read = readFollows, .write = writeFollows},
    {.id = INSTANCE_MOVE_TOP_WITH_GRIDS,
     .isListed = followsByEnds,
     .read = readEndFollows<End::Top>,
     .write = writeEndFollows<End::Top>},
    {.id = INSTANCE_MOVE_BASE_WITH_GRIDS,
     .isListed = followsByEnds,
     .read = readEndFollows<End::Base>,
     .write = writeEndFollows<End::Base>},
    {.id = INSTANCE_MOVES_WITH_GRID_PARAM, .isListed = followsAsWhole, .read = readFollows, .write = writeFollows},
    {.id = GEOM_VISIBILITY_PARAM,
     .isListed = isSeen<kModel>,
     .read = readVisibility,
     .write = writeVisibility<kModel>,
     .mayChange = isSeen<kModel>},
    {.id = CURVE_VISIBILITY_PARAM,
     .isListed = isSeen<kFlat>,
     .read = readVisibility,
     .write = writeVisibility<kFlat>,
     .mayChange = isSeen<kFlat>},
    {.id = WALL_ATTR_ROOM_BOUNDING,
     .isListed = mayBoundRooms,
     .read = readBoundsRooms,
     .write = writeBoundsRooms,
     .mayChange = mayBoundRooms},
    {.id = ELEM_ROOM_ID, .read = readRoom},
    {.id = INSTANCE_ROOM_NAME, .read = readRoomName},
    {.id = INSTANCE_ROOM_NUMBER, .read = readRoomNumber},
};

}  // namespace

// constinit makes the compiler reject an initialiser that would have to run at startup. The tables
// are thus ready before any static object is constructed dynamically, in whatever order the source
// files are initialised.
constinit const InstanceParam::Table InstanceParam::s_ofTypes = kTypes, InstanceParam::s_ofBehaviour = kRows;
