// Draws a component's connectors, and aligns the annotation symbols of fittings with those of their neighbours.
#include "Connectors/FamilyInstanceConnectorManager.h"

#include "Connectors/FamilyConnectorEnumerations.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Ductory/MEPConnectorDataModifier.h"
#include "Graphics/FittingGraphics.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/Journal.h"
#include "Pictal/GCurve.h"
#include "Pictal/GGroup.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GPoint.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/DesignPropertyManager.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"

#include <algorithm>
#include <cmath>

// ---- Points ------------------------------------------------------------------------------------------------------

namespace {

// With this switch on, generateGGroupConnectorPoints adds a coloured dot for each connector it
// handles; the plain points don't depend on it.
DebugModes::DebugMode s_showConnectors("ShowConnectors", 2,
                                       "Display connectors as dark green or nice red dots if connected or not");

Owner<GPoint> makePoint(const XYZ& at, int tag, unsigned flags) {
    Owner<GPoint> point(new GPoint(at));
    point->setTag(tag);
    point->setFlags(flags);
    return point;
}

}  // namespace

// Connectors with wires accept more; those with ducts or pipes don't.
Owner<GGroup> FamilyInstanceConnectorManager::generateGGroupConnectorPoints() const {
    // The connector's index is added to both bases, so a tag leads back to its connector: index 2
    // gives point 3003 and dot 3103. The two ranges stay apart up to index 99.
    constexpr int kFirstPointId = 3001, kFirstDotId = 3101, kDarkGreen = 32512, kRed = 16598;
    Owner<GGroup> points(new GGroup);
    for (int i = 0; i < numConnectors(); ++i) {
        const Connector* connector = getAt(i);
        const ConnectorDomainType::Enum domain = connector->getDomainType();
        XYZ origin;
        // A skipped connector still uses up its index, so the tags of those after it don't shift.
        if (domain == ConnectorDomainType::Undefined || connector->getOrigin(&origin) != Err_Success)
            continue;
        // One NaN coordinate makes the whole sum NaN, so a single test covers all three. The loop
        // ends here, and the points made so far are kept.
        if (std::isnan(origin.x + origin.y + origin.z))
            break;
        const bool isConnected = isOccupied(connector->connectorId(), ConnectorType::MaskPhysical);
        if (domain == ConnectorDomainType::Electrical || !isConnected)
            points->attachSubNode(makePoint(origin, kFirstPointId + i, 0x2A0));
        if (!s_showConnectors)
            continue;
        Owner<GPoint> dot = makePoint(origin, kFirstDotId + i, 0xC0);
        dot->getGInfoForWrite().setFlags2(0x80000000u);
        dot->setColor(isConnected ? kDarkGreen : kRed);
        points->attachSubNode(std::move(dot));
    }
    // Callers get null instead of an empty group.
    return points->numSubNodes() > 0 ? std::move(points) : nullptr;
}

// ---- Centre lines --------------------------------------------------------------------------------------------------

// In families, centre lines have their own subcategory. It has the same name as the one for centre lines of ducts or
// pipes.
static bool getCenterLineCurves(const FamilyInstance* fitting, OwnerArr<GCurve>& curves, bool keepCurveFlags) {
    // Each lookup gives null if the one it needs did, so testing `line` below also proves that the
    // fitting, type and properties exist.
    const FamilySymbol* type = fitting ? fitting->getComputedSymbol() : nullptr;
    const DesignPropertyManager* properties = fitting ? fitting->getDesignPropertyManager() : nullptr;
    const ADocument* doc = fitting ? fitting->getDocument() : nullptr;
    const Element* line = type && properties ? doc->getElement(properties->centerLineId()) : nullptr;
    if (!line || !type->getGRep())
        return false;
    const ElementId category = fitting->getCategoryId(), lineCategory = line->getCategoryId();
    const CategoryTableInterface& categories = *doc->getStyleSettings()->getCategoryTable();
    const AString name = categories.getCategoryName(lineCategory);
    Arr<const GNode*> found;
    Arr<Trf> trfs;
    // Takes a curve if its style belongs to a subcategory directly under the fitting's own
    // category and named like the centre line's category, whatever the case of the letters.
    const auto isCenterLine = [&](const GNode* node) {
        const CategoryInfo* own = asKindOf<GCurve>(node)
                                      ? categories.getCategoryInfo(categories.getCategoryOfGStyle(node->getGStyleId()))
                                      : nullptr;
        return own && own->m_parentId == category && !own->m_name.compareNoCase(name) ? GNodeSearchAnswer::Take
                                                                                      : GNodeSearchAnswer::Pass;
    };
    // Both arrays are filled in step: trfs[i] places found[i] within the symbol's graphics.
    parseForGNodes(type->getGRep(), isCenterLine, &found, &trfs);
    const ElementId style = categories.getGStyleId(keepCurveFlags ? category : lineCategory, GStyleType::Projection);
    for (int i = 0; i < found.size(); ++i) {
        // The found curve belongs to the symbol, so a copy is placed in the model. One that can't
        // be transformed is dropped, and the rest go on.
        Owner<GCurve> copy = asKindOf<GCurve>(found[i])->copy();
        if (copy->transform(fitting->getTrf() * trfs[i]) != Err_Success)
            continue;
        copy->setGStyleId(style);
        // Clears bits 5 to 8 and keeps the others: 0x2A0 becomes 0x200.
        if (!keepCurveFlags)
            copy->setFlags(copy->getFlags() & ~0x1E0u);
        curves.append(std::move(copy));
    }
    return !curves.empty();
}

void FamilyInstanceConnectorManager::generateGRep(const DBView* view, GRep* graphics) const {
    const auto* fitting = asKindOf<FamilyInstance>(getElement_());
    if (!fitting)
        return;
    OwnerArr<GCurve> curves;
    // The search through the symbol's graphics comes last, so it is spared when an earlier test
    // fails. With `true` the copies keep their flags and take the style of the fitting's category.
    if (!FYI::filePlayingIsOlderThan("2.127") && !shouldDrawFittingCenterLine(view, fitting) &&
        getCenterLineCurves(fitting, curves, true)) {
        Owner<GGroup> lines(new GGroup);
        // While the annotation is displayed the body doesn't run, so the group stays empty and
        // isn't attached.
        for (int i = 0; i < curves.size() && !isAnnotationDisplayed(*fitting); ++i)
            lines->attachSubNode(curves.release(i));
        if (lines->numSubNodes() > 0)
            graphics->attachSubNode(std::move(lines));
    }
    const ElementId category = fitting->getCategoryId();
    if (asKindOf<DBViewPlan>(view) && (category == OST_DuctFitting || category == OST_PipeFitting) &&
        view->getViewDetailLevel(category) != ViewDetailLevel::Detailed)
        DLLAccess_Ductory::getInstance().addFittingGraphics(fitting, view, graphics);
}

// Takes the connector's origin back into the fitting's own coordinates, then out again through the
// scaled symbol's transform. With the fitting at (10,0,0) and the connector at (11,0,0), the local
// point is (1,0,0); a symbol at the same place, scaled by 2, gives (12,0,0). On false, `place` may
// already have been written.
bool FamilyInstanceConnectorManager::getDrawnPlace(const DBView& view, const Connector& connector, XYZ* place) const {
    const FamilyInstance* fitting = asKindOf<DBViewPlan>(&view) ? getInstance() : nullptr;
    Trf symbol;
    if (!fitting || getAnnotationScaledSymbolTrf(&view, fitting, &symbol) != Err_Success ||
        connector.getOrigin(place) != Err_Success)
        return false;
    *place = symbol.mapPoint(fitting->getTrf().invert().mapPoint(*place));
    return true;
}

// ---- Lengths ---------------------------------------------------------------------------------------------------

namespace {

ConnectorDomainType::Enum getDomainOfFitting(ElementId category) {
    if (category == OST_PipeFitting || category == OST_PipeAccessory)
        return ConnectorDomainType::Piping;
    return category == OST_CableTrayFitting || category == OST_ConduitFitting ? ConnectorDomainType::CableTrayConduit
                                                                              : ConnectorDomainType::Hvac;
}

// Looks at the first two connectors only. Opposite axes count as parallel, so a straight piece has
// no bend; nor has one whose coordinate systems can't be read.
bool hasBend(const Arr<const Connector*>& connectors) {
    Trf first, second;
    return connectors.size() >= 2 && !connectors[0]->getCoordinateSystem(&first) &&
           !connectors[1]->getCoordinateSystem(&second) && !vecsAreParallel(first.getZ(), second.getZ());
}

}  // namespace

// Gives the distance from a connector to the instance origin, and the connector's Z axis in
// `direction`. A negative position asks for the main connector. Without a fitting or connector the
// result is 0.0 and `direction` is left as it was.
double FamilyInstanceConnectorManager::getConnectorLengthToOrigin(int position, XYZ* direction) const {
    const auto* fitting = asKindOf<FamilyInstance>(getElement_());
    if (!fitting)
        return 0.0;
    constexpr int kMeasuredToSecond = 0x61F0, kTwiceAsLongAsWide = 0x800;
    int behavior = fitting->behaviorType();
    Arr<const Connector*> main;
    // If no main connector is found in the fitting's domain, the first two by index stand in.
    if (getMain(getDomainOfFitting(fitting->getCategoryId()), &main) != Err_Success)
        for (int i = 0; i < std::min(numConnectors(), 2); ++i)
            main.append(getAt(i));
    bool isInline = fitting->getCategoryId() == OST_PipeAccessory && (behavior & MEPBehaviorBits::Union);
    // An angled union accessory is measured like a component in a run. The assignment replaces all
    // behaviour bits, so the tests below no longer see the original ones.
    if (isInline && hasBend(main)) {
        behavior = MEPBehaviorBits::InRun;
        isInline = false;
    }
    const Connector* first = main.empty() ? nullptr : main[0];
    const Connector* measured = position < 0 ? first : getAt(position);
    // For these behaviours the second main connector replaces the first, even if the first was
    // asked for by its position. With mains A and B, asking for A or -1 measures B, while a branch
    // C stays C.
    if (measured == first && (behavior & kMeasuredToSecond) && !isInline && main.size() > 1)
        measured = main[1];
    if (!measured)
        return 0.0;
    Trf frame;
    *direction = XYZ();
    if (measured->getCoordinateSystem(&frame) != Err_Success)
        return 0.0;
    *direction = frame.getZ();
    const auto* data = findConnectorModifier<MEPConnectorDataModifier>(measured);
    // Reached for the first main connector only if it wasn't replaced above. The length then comes
    // from the width alone: 0.5 gives 1.0.
    if (measured == first && (behavior & kTwiceAsLongAsWide) && data)
        return 2 * data->width();
    XYZ origin;
    fitting->getInstanceOrigin(&origin);
    return vecLength(frame.getOrigin() - origin);
}

double FamilyInstanceConnectorManager::getConnectorLengthToOrigin(ElementId connected, XYZ* direction) const {
    return getConnectorLengthToOrigin(
        connectorIdToIndex(findConnectorIdWhereConnected(connected, ConnectorType::MaskAll)), direction);
}

double FamilyInstanceConnectorManager::getConnectorLengthForAnnotationScale() const {
    XYZ direction;
    return getConnectorLengthToOrigin(-1, &direction);
}

// ---- Symbols along a run -----------------------------------------------------------------------------------------

namespace {

// The bit of kTurnsWithRun is contained in kMovesWithRun, so a fitting that turns also passes the
// test for moving.
constexpr int kMovesWithRun = 0x6030, kTurnsWithRun = 0x2000;

// The fitting at which a run of symbols begins, seen through one connector.
struct RunStart {
    enum Kind { None, Junction, Other } kind = None;
    double longer = 0.0;  // excess length of the symbols on the way
    double shift = 0.0;   // of the last symbol, along `direction`
    XYZ direction;
};

// The first physical reference whose element exists decides; if that element has no connector
// manager, later references aren't tried.
const Connector* getNeighbour(const Connector& connector) {
    for (const ConnectorId& id : connector.getAllRefs())
        if (id.m_type & ConnectorType::MaskPhysical)
            if (const Element* element = connector.ownerPtr()->getDocument()->getElement(id.m_elementId))
                return element->getConnectorManager() ? element->getConnectorManager()->getConnectorFromConnectorId(id)
                                                      : nullptr;
    return nullptr;
}

// Null unless there are exactly two connectors.
const Connector* getOtherEnd(const ConnectorManager& manager, const Connector* connector) {
    Arr<Connector*> ends;
    manager.getConnectors(&ends, ConnectorType::MaskPhysical);
    return ends.size() == 2 ? ends[ends[0] == connector ? 1 : 0] : nullptr;
}

// False for a null connector too, so the result of getOtherEnd can be passed unchecked.
bool isAwayFromOrigin(const FamilyInstance& fitting, const Connector* connector) {
    XYZ origin, point;
    fitting.getInstanceOrigin(&origin);
    return connector && connector->getOrigin(&point) == Err_Success && vecDist(point, origin) > 0.0001;
}

// Walks from fitting to fitting, in by one connector and out by the other, and sums by how much
// `length` exceeds the distances measured. The walk must reach a fitting that stays put or a
// junction; otherwise the sum is dropped and the kind is None.
RunStart findRunStart(const FamilyInstance& fitting, const FamilyInstanceConnectorManager& connectors,
                      const Connector* from, double length) {
    const bool canTurn = fitting.behaviorType() & kTurnsWithRun;
    const int position = connectors.connectorIdToIndex(from->connectorId());
    RunStart start;
    // The fitting's own share, e.g. length 3 less distance 1 gives 2. It is left out for the
    // connector at index 0, unless both ends lie away from the origin.
    if (position != 0 || (isAwayFromOrigin(fitting, from) && isAwayFromOrigin(fitting, getOtherEnd(connectors, from))))
        start.longer = length - connectors.getConnectorLengthToOrigin(position, &start.direction);
    bool hasTurned = false;
    kvo::Set<ElementId> passed{fitting.getId()};  // a run may form a loop
    while (const Connector* near = from ? getNeighbour(*from) : nullptr) {
        const auto* next = asKindOf<FamilyInstance>(near->ownerPtr());
        const auto* manager = next ? asKindOf<FamilyInstanceConnectorManager>(next->getConnectorManager()) : nullptr;
        // Whatever isn't a family instance with this kind of manager ends the run, as does a
        // fitting met before.
        if (!manager || !passed.insert(next->getId()).second)
            break;
        const ElementId category = next->getCategoryId();
        const int behavior = next->behaviorType(), nearPosition = manager->connectorIdToIndex(near->connectorId());
        // `direction` is overwritten at every step, so in the end it belongs to the last fitting
        // reached. `room` is negative if the connector is farther out than `length`.
        const double room = length - manager->getConnectorLengthToOrigin(nearPosition, &start.direction);
        constexpr int kStays = 0x9C1,
                      kJunction = MEPBehaviorBits::Elbow | MEPBehaviorBits::Tee | MEPBehaviorBits::Cross;
        if ((behavior & kStays) || (hasTurned && (behavior & kTurnsWithRun))) {
            const ElementId scaled[] = {OST_PipeAccessory, OST_DuctAccessory,    OST_PipeFitting,
                                        OST_DuctFitting,   OST_CableTrayFitting, OST_ConduitFitting};
            start.kind = RunStart::Other;
            // Beyond a turn the sum counts the other way: -0.5 becomes 0.5, while 2 becomes -2 and
            // fails the caller's test for a positive excess.
            start.longer = hasTurned ? -start.longer : start.longer;
            // Without a turn, a fitting of these categories adds its own room: an excess of 2 and
            // a room of 1.5 give a shift of 3.5.
            start.shift = start.longer + (!hasTurned && isOneOf(category, scaled) ? room : 0.0);
            return start;
        }
        if ((behavior & kJunction) || (category == OST_PipeAccessory && (behavior & MEPBehaviorBits::Union))) {
            start.kind = RunStart::Junction;
            start.shift = start.longer + room;
            return start;
        }
        // Null if the fitting doesn't have exactly two physical connectors. The checks below
        // accept that, and the loop then ends with None.
        from = getOtherEnd(*manager, near);
        hasTurned = hasTurned || (nearPosition != 0 && canTurn && (behavior & MEPBehaviorBits::InRun));
        // With both ends away from the origin, the excess occurs on both sides. Otherwise it
        // counts once, or, entered at index 0 by a fitting that can't turn, as length plus
        // distance: with length 3 and distance 1, room is 2 and 6 - 2 = 4 is added.
        if (isAwayFromOrigin(*next, near) && isAwayFromOrigin(*next, from))
            start.longer += 2 * room;
        else
            start.longer += canTurn || nearPosition != 0 ? room : 2 * length - room;
    }
    return {};
}

}  // namespace

// Shifts `origin`, which must hold the unshifted origin on entry. Success doesn't mean that it
// moved; on an error it is unchanged.
Err FamilyInstanceConnectorManager::getConnectorLengthToOriginAndAnnotationScaledOrigin(double length,
                                                                                        XYZ* origin) const {
    const auto* fitting = asKindOf<FamilyInstance>(getElement_());
    if (!fitting)
        return Err_Failure;
    if (fitting->getCategoryId() == OST_DuctFitting || fitting->getCategoryId() == OST_DuctAccessory)
        return Err_NotExpressible;
    Arr<Connector*> connectors;
    getConnectors(&connectors, ConnectorType::MaskPhysical);
    if (!(fitting->behaviorType() & kMovesWithRun) || connectors.empty())
        return Err_Failure;
    RunStart found;
    // A junction ends the search and wins over what was found before. Among other starts, the one
    // found last counts.
    for (const Connector* connector : connectors) {
        const RunStart start = findRunStart(*fitting, *this, connector, length);
        if (start.kind != RunStart::None)
            found = start;
        if (start.kind == RunStart::Junction)
            break;
    }
    // A junction applies its shift whatever the sign; other starts need a real excess. With None
    // both values are zero, so nothing moves. A shift of 3.5 along X takes (10,0,0) to (13.5,0,0).
    if (found.kind == RunStart::Junction || found.longer > 0.0001)
        *origin = *origin + found.shift * found.direction;
    return Err_Success;
}
