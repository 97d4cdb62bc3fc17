/*
 * Answers questions about panels, mullions and their types, and passes changes on to the grid that
 * holds them. Most instance methods start with findPlace, which gets the element's place in a
 * grid, and findDriver, which gets the CGDriver of that place's host. Positions and sizes then
 * come from the driver's current CurtainGrid, locks and type rules from the driver itself.
 * Elements outside a grid mostly get a neutral answer, such as false or an invalid id.
 */
#include "Mullara/DLLAccess_Mullara.h"

#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Mullara/CGDriver.h"
#include "Mullara/CurtainGridLine.h"
#include "Mullara/CurtainHostAttr.h"
#include "Mullara/CurtainIds.h"
#include "Ostrel/Outline.h"
#include "Pictal/GLine.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Families/FamilyBase.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/CallLater.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/HostPanelInfo.h"
#include "Wallix/VWall.h"
#include "Wallix/WallSymbolPredicate.h"

#include <algorithm>
#include <limits>

const DLLAccess_Mullara& DLLAccess_Mullara::getInstance() {
    static const DLLAccess_Mullara instance;
    return instance;
}

namespace {

const GridPlace* findPlace(const Element* instance) {
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    return module && instance ? module->getGridPlace(instance) : nullptr;
}

// A driver is found only through a place, so callers that have one may dereference findPlace for
// the same instance without another check.
CGDriver* findDriver(const Element* instance) {
    const GridPlace* place = findPlace(instance);
    return place ? CGDriver::find(instance->getDocument(), place->hostId) : nullptr;
}

// Parameters come from the master type, not from the given one. Null if the type, its document,
// the master or the parameter is absent.
Owner<ParameterValue> read(const Element* type, ElementId param) {
    const ADocument* doc = type ? type->getDocument() : nullptr;
    const Element* master = doc ? doc->getElement(CGDriver::getMasterTypeId(type)) : nullptr;
    return master ? master->getParameterValue(param) : nullptr;
}
// A missing value and one that isn't a double both read as 0, which callers can't tell from a
// stored 0.
double readDouble(const Element* type, ElementId param) {
    const Owner<ParameterValue> value = read(type, param);
    return value && value->isDouble() ? value->asDouble() : 0.0;
}

}  // namespace

// ---- Types --------------------------------------------------------------------------------------------------------

bool DLLAccess_Mullara::isCurtainPanelType(const Element* element) const {
    const auto* type = asKindOf<const ElementType>(element);
    const FamilyBase* family = type ? type->getSymbolFamilyBase() : nullptr;
    return family && family->isCurtainPanel();
}

// The cast relies on the first test, which has established that this is an ElementType; the order
// matters.
bool DLLAccess_Mullara::canFillCells(const Element* type) const {
    return isCurtainPanelType(type) && !isAdaptiveComponentSymbol(static_cast<const ElementType*>(type));
}

bool DLLAccess_Mullara::isMullionType(const Element* element) const {
    const auto* type = asKindOf<const ElementType>(element);
    return type && type->getCategoryId() == OST_CurtainWallMullions;
}

bool DLLAccess_Mullara::isCornerMullionType(const Element* type) const {
    const Owner<ParameterValue> value = read(type, MULLION_IS_CORNER);
    return value && value->isInteger() && value->asInteger() != 0;
}

ElementId DLLAccess_Mullara::getProfileTypeId(const Element* mullionType) const {
    const Owner<ParameterValue> value = read(mullionType, MULLION_PROFILE);
    return value && value->isElementId() ? value->asElementId() : ElementId();
}

void DLLAccess_Mullara::getProfileOffset(const Element* mullionType, double* across, double* along) const {
    *across = readDouble(mullionType, MULLION_PROFILE_ACROSS);
    *along = readDouble(mullionType, MULLION_PROFILE_ALONG);
}

double DLLAccess_Mullara::getProfileAngle(const Element* mullionType) const {
    return readDouble(mullionType, MULLION_PROFILE_ANGLE);
}

Owner<GCurve> DLLAccess_Mullara::getProfileCurve(const Element* mullionType) const {
    Outline box;
    if (!mullionType->getBBox(&box) || box.getMax().x <= box.getMin().x)
        return nullptr;
    // The positive side is preferred: a box from -0.1 to 0.1 gives 0.1. One from -0.2 to 0 gives
    // -0.2, since a line to 0 would have no length.
    const double side = box.getMax().x > kVecTolerance ? box.getMax().x : box.getMin().x;
    return Owner<GCurve>(new GLine({0, 0, 0}, {side, 0, 0}));
}

// ---- Changing the type --------------------------------------------------------------------------------------------

// A locked member can only have the type given by its grid.
Element* DLLAccess_Mullara::getTypeForChange(const Element* instance, Element* target, ElementId* wallTypeId) const {
    const CGDriver* driver = findDriver(instance);
    const ADocument* doc = instance->getDocument();
    // Outside a grid, a wall type can't replace the instance, and other types pass unchanged.
    if (!driver)
        return asKindOf<HostObjAttr>(target) ? nullptr : target;
    // This must precede the lock test, which would otherwise refuse types that the member sets
    // during its own regeneration.
    if (doc->getRegenStepRepository()->getRunningElementId() == instance->getId())
        return target;  // the computed type for this size, not chosen by the user
    if (const auto* wallType = asKindOf<HostObjAttr>(target)) {
        // A wall needs a cell of a wall host, so mullions and members of other hosts are refused,
        // as are locked panels.
        if ((!asKindOf<BasicWallType>(target) && !isCurtainWallType(*wallType)) || !placesInGridCell(instance) ||
            isControlledByCurtainGrid(instance))
            return nullptr;
        *wallTypeId = target->getId();
        return doc->getElement(instance->getTypeId());  // the panel is kept, but hidden
    }
    if (const Element* wall = doc->getElement(driver->getWallInCell(instance->getId())))
        *wallTypeId = wall->getId();
    if (!(findPlace(instance)->isCell() ? canFillCells(target) : isMullionType(target)))
        return nullptr;
    if (!isControlledByCurtainGrid(instance))
        return target;
    // The masters are compared, so a type derived from the grid's type is accepted as well.
    return CGDriver::getMasterTypeId(target) == getDrivingTypeId(instance) ? target : nullptr;
}

void DLLAccess_Mullara::onTypeChanged(Element* instance, ElementId wallTypeId, ElementId* wallId) const {
    const GridPlace* place = findPlace(instance);
    CGDriver* driver = findDriver(instance);
    if (!driver)
        return;
    driver->fillCellWithWall(*place, instance->getDocument()->getElementAs<HostObjAttr>(wallTypeId));
    // Read after the cell has been filled, so the caller gets the wall that is there now, or an
    // invalid id if there is none.
    if (wallId)
        *wallId = driver->getWallInCell(instance->getId());
}

// ---- Positions of panels and mullions -----------------------------------------------------------------------------

bool DLLAccess_Mullara::placesInGridCell(const Element* instance) const {
    const GridPlace* place = findPlace(instance);
    return place && place->isCell() && instance->getDocument()->getElementAs<VWall>(place->hostId);
}

// With parents given, only the dependency is reported and the outputs stay untouched. The instance
// must then be a grid member, since its place is dereferenced unchecked.
Err DLLAccess_Mullara::getGridCellAxis(const Element* instance, XYZOut origin, XYZOut x, Arr<Atom>* parents) const {
    if (parents) {
        parents->push_back(Atom(AtomType::CurtainGridCells, findPlace(instance)->hostId, 0));
        return Err_Success;
    }
    Trf placement;
    if (const Err err = computeTrf(instance, &placement))
        return err;
    if (origin)
        origin = placement.getOrigin();
    if (x)
        x = placement.getX();
    return Err_Success;
}

bool DLLAccess_Mullara::computesTrf(const Element* instance) const {
    return findPlace(instance) && !placesInGridCell(instance);
}

// Fails for an element without a driver and for a place that the grid can't position, so callers
// must not use trf without checking the result.
Err DLLAccess_Mullara::computeTrf(const Element* instance, Trf* trf) const {
    const CGDriver* driver = findDriver(instance);
    return driver && driver->getCurtainGrid().getPlacement(*findPlace(instance), trf) ? Err_Success : Err_Failure;
}

bool DLLAccess_Mullara::isFlipped(const Element* instance) const {
    const CGDriver* driver = findDriver(instance);
    return driver && driver->getCurtainGrid().isFlipped();
}

bool DLLAccess_Mullara::getPanelSize(const Element* instance, double* width, double* height) const {
    const CGDriver* driver = findDriver(instance);
    return driver && driver->getCurtainGrid().getSize(*findPlace(instance), width, height);
}

// The grid line is moved in place of the mullion. The atoms are passed on too, so the line also
// answers when the caller only asks what would change.
Err DLLAccess_Mullara::moveMullion(const Element* mullion, const double* vector, Arr<Atom>* atoms) const {
    const GridPlace* place = findPlace(mullion);
    const CGDriver* driver = findDriver(mullion);
    Element* line = driver ? mullion->getDocument()->getElement(driver->getGridLineId(place->getLineTag())) : nullptr;
    return line ? line->move(vector, atoms) : Err_Success;  // border mullions can't be moved
}

bool DLLAccess_Mullara::shouldSuppressMullionTrf(const Element* mullion, const MovePickPredicate& moved) const {
    const GridPlace* place = findPlace(mullion);
    const CGDriver* driver = findDriver(mullion);
    const ElementId lineId = driver ? driver->getGridLineId(place->getLineTag()) : ElementId();
    // Without a line, as on the border, the mullion can only follow its host.
    if (!lineId.isValid())
        return place && moved.isMoved(place->hostId);
    // Only the first moved mullion on a line moves the line.
    const Arr<ElementId> onLine = driver->getMullionsOnLine(*place);
    // Each moved mullion would pass the vector to the same line, so one must be chosen: the one
    // with the lowest id. If 14 and 17 of the mullions 11, 14 and 17 are moved, 14 moves the line
    // and 17 is suppressed. If the host or the line itself is moved, all are suppressed.
    return moved.isMoved(place->hostId) || moved.isMoved(lineId) ||
           std::any_of(onLine.begin(), onLine.end(),
                       [&](ElementId id) { return id < mullion->getId() && moved.isMoved(id); });
}

// ---- Members of a grid --------------------------------------------------------------------------------------------

namespace {

void deleteSpare(Element* member) { member->getDocument()->deleteElementAndChildren(member->getId()); }

}  // namespace

// Offers the member to the driver, and schedules its deletion if the driver is missing or doesn't
// take it. The deletion is deferred because the instance is still in use here. Elements without a
// place are left alone.
Err DLLAccess_Mullara::makeConsistent(ADocument*, const Element* instance) const {
    const GridPlace* place = findPlace(instance);
    CGDriver* driver = findDriver(instance);
    if (place && !(driver && driver->takeMember(*place, instance->getId())))
        callLater<deleteSpare>(*instance);
    return Err_Success;
}

bool DLLAccess_Mullara::isGridMember(const Element* instance) const { return findPlace(instance); }

bool DLLAccess_Mullara::isGridHeldPanel(const Element* instance) const {
    const GridPlace* place = findPlace(instance);
    return place && place->isCell();
}

// A member counts as locked only if the grid specifies a type for its place. Where it specifies
// none, the member is free even if it was never unlocked.
bool DLLAccess_Mullara::isControlledByCurtainGrid(const Element* instance) const {
    const CGDriver* driver = findDriver(instance);
    return driver && !driver->isUnlocked(instance->getId()) && getDrivingTypeId(instance).isValid();
}

// If the type of the host has changed in the same transaction, the member gets its new type before it is unlocked.
bool DLLAccess_Mullara::setLocked(const Element* instance, bool lock) const {
    // A valid type implies that a driver exists, which the call of setUnlocked below relies on.
    const ElementId typeId = getDrivingTypeId(instance);
    if (!typeId.isValid())
        return false;
    ADocument* doc = instance->getDocument();
    // This has to run before setUnlocked, as isControlledByCurtainGrid would return false
    // afterwards and the pending type would be lost.
    if (!lock && isControlledByCurtainGrid(instance) &&
        CGDriver::getMasterTypeId(doc->getElement(instance->getTypeId())) != typeId)
        doc->getElement(instance->getId())->changeTypeIdInternal(typeId, nullptr, true);
    findDriver(instance)->setUnlocked(instance->getId(), !lock);
    return true;
}

ElementId DLLAccess_Mullara::getDrivingTypeId(const Element* instance) const {
    const CGDriver* driver = findDriver(instance);
    return driver ? driver->getDrivingTypeId(*findPlace(instance)) : ElementId();
}

bool DLLAccess_Mullara::isPanelTypeRecursive(const Element* panel) const {
    const CGDriver* driver = findDriver(panel);
    // The host's type can be null, and mullions are excluded because the recursion runs through
    // panel types.
    return driver && driver->getType() && findPlace(panel)->isCell() && driver->getType()->isPanelTypeRecursive();
}

// Measures the distance from the point to the rectangle of each panel and keeps the smallest. A
// host without a grid is returned itself.
const Element* DLLAccess_Mullara::getPanelNear(const Element* host, const XYZ& point) const {
    const ADocument* doc = host->getDocument();
    const CGDriver* driver = CGDriver::find(doc, host->getId());
    if (!driver)
        return host;
    ElementId found;
    double nearest = std::numeric_limits<double>::max();
    const CurtainGrid& grid = driver->getCurtainGrid();
    for (const GridPlace& place : grid.getPlaces(host->getId(), false)) {
        double width = 0.0, height = 0.0;
        Trf frame;
        // Mullions and cells without a member are skipped, so an empty cell never wins, even if
        // the point lies in it.
        const ElementId panelId = place.isCell() ? driver->getMemberId(place) : ElementId();
        if (!panelId.isValid() || !grid.getSize(place, &width, &height) || !grid.getPlacement(place, &frame))
            continue;
        const XYZ inCell = frame.invert().mapPoint(point);
        // The panel's origin is the middle of its bottom edge, hence half the width to both sides
        // but the full height upwards. For a panel 2 wide and 3 high, the point (1.3, 0.4, 1) is
        // clamped to (1, 0, 1), at a distance of 0.5.
        const XYZ onPanel(std::clamp(inCell.x, -0.5 * width, 0.5 * width), 0.0, std::clamp(inCell.z, 0.0, height));
        // With equal distances, as on a shared edge, the panel that comes first in getPlaces is
        // kept.
        if (const double distance = vecDist(inCell, onPanel); distance < nearest) {
            nearest = distance;
            found = panelId;
        }
    }
    // A wall in the cell takes precedence over its panel, which is hidden behind it.
    const ElementId wallId = driver->getWallInCell(found);
    return doc->getElement(wallId.isValid() ? wallId : found);
}

ElementId DLLAccess_Mullara::getPanelCarrierId(const HostObj* hostPanel) const {
    const HostPanelInfo* info = hostPanel->getHostPanelInfo_();
    return info ? info->getCarrierId() : ElementId();
}

ElementId DLLAccess_Mullara::getLineId(const GridPlace& place, const ADocument* doc, int direction) const {
    const CGDriver* driver = CGDriver::find(doc, place.hostId);
    // Direction 0 selects the first line of the place, any other value the second.
    return !driver ? ElementId() : driver->getGridLineId(direction ? place.lines.second : place.lines.first);
}

// A member is hidden if a wall fills its cell or the grid has no room for it. The size itself is
// discarded. Without a place or a driver, nothing is hidden.
bool DLLAccess_Mullara::isHidden(const ADocument* doc, const GridPlace* place) const {
    const CGDriver* driver = place ? CGDriver::find(doc, place->hostId) : nullptr;
    double width = 0.0, height = 0.0;
    return driver && (driver->getWallInCell(driver->getMemberId(*place)).isValid() ||
                      !driver->getCurtainGrid().getSize(*place, &width, &height));
}
