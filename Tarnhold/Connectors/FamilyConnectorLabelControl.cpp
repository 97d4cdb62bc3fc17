// The label beside a connector of a selected component: an icon of its system, its size, and flow or electrical values.
#include "Connectors/ConnectorTexts.h"
#include "Connectors/FamilyConnectorSizeControl.h"
#include "Connectors/FamilyInstanceConnectorManager.h"
#include "Connectors/MEPFamilyConnectorDataModifier.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/IsOneOf.h"
#include "Ostrel/Outline.h"
#include "Pictal/GElement.h"
#include "Pictal/GLine.h"
#include "Pictal/GOutliner.h"
#include "Pictal/GScreenPlacer.h"
#include "Pictal/GText.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ValueTexts.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/StyleSettings.h"

#include <cmath>
#include <limits>
#include <numbers>

A_CLASS_DEF(FamilyConnectorLabelControl, FamilyConnectorControl, A_CREATE)
A_FIELDS(FamilyConnectorLabelControl, 0)

namespace {

struct SystemIcon {
    SystemClassification::Enum system;
    BitmapType::Enum icon;
};
// The table also decides which connectors get a label: a system without a row has no icon, and
// isValidForConnector then refuses its connector. A new classification therefore needs a row here.
constexpr SystemIcon kIcons[] = {
    {SystemClassification::SupplyAir, BitmapType::SupplyAir},
    {SystemClassification::ReturnAir, BitmapType::ReturnAir},
    {SystemClassification::ExhaustAir, BitmapType::ExhaustAir},
    {SystemClassification::OtherAir, BitmapType::Connector},
    {SystemClassification::Power, BitmapType::PowerCircuit},
    {SystemClassification::SupplyHydronic, BitmapType::SupplyHydronic},
    {SystemClassification::ReturnHydronic, BitmapType::ReturnHydronic},
    {SystemClassification::Sanitary, BitmapType::Sanitary},
    {SystemClassification::Vent, BitmapType::Vent},
    {SystemClassification::DomesticWaterDhw, BitmapType::DomesticWaterDhw},
    {SystemClassification::DomesticWaterChw, BitmapType::DomesticWaterChw},
    {SystemClassification::OtherPipe, BitmapType::OtherPipe},
    {SystemClassification::FireProtectionWet, BitmapType::FireProtectionWet},
    {SystemClassification::FireProtectionDry, BitmapType::FireProtectionDry},
    {SystemClassification::FireProtectionPreaction, BitmapType::FireProtectionPreaction},
    {SystemClassification::FireProtectionOther, BitmapType::FireProtectionOther},
    {SystemClassification::Global, BitmapType::Connector},
};

BitmapType::Enum getIcon(SystemClassification::Enum system) {
    for (const SystemIcon& row : kIcons)
        if (row.system == system)
            return row.icon;
    return BitmapType::None;
}

}  // namespace

// Each domain keeps its classification in a different parameter. For ducts and pipes the value of
// the driving family parameter is read; for electrical connectors, the connector's own circuit
// type. Any other domain leaves the value empty.
SystemClassification::Enum FamilyConnectorLabelControl::getSystemType(const Connector* connector) {
    const auto* data = findConnectorModifier<MEPFamilyConnectorDataModifier>(connector);
    Owner<ParameterValue> value;
    if (data && data->getDomainType() == ConnectorDomainType::Hvac)
        value = data->getDrivingFamilyParamValue(HYL_DUCT_CONNECTOR_SYSTEM_CLASSIFICATION_PARAM, true);
    else if (data && data->getDomainType() == ConnectorDomainType::Piping)
        value = data->getDrivingFamilyParamValue(HYL_PIPE_CONNECTOR_SYSTEM_CLASSIFICATION_PARAM, true);
    else if (data && data->getDomainType() == ConnectorDomainType::Electrical)
        value = data->getParameterValue(HYL_ELEC_CIRCUIT_TYPE);
    // Relies on the parameter storing the enumeration's own numbers. A missing or non-integer
    // value becomes 0, which generateGRep takes as nothing to draw.
    return static_cast<SystemClassification::Enum>(value && value->isInteger() ? value->asInteger() : 0);
}

// Meant to be asked before a label is created. Null is allowed and gives false, and surface
// connectors are refused whatever their system.
bool FamilyConnectorLabelControl::isValidForConnector(const Connector* connector) {
    return connector && connector->connectorType() != ConnectorType::Surface &&
           getIcon(getSystemType(connector)) != BitmapType::None;
}

// Tells which sizes the user may edit in the label. On an error both arguments keep their values,
// so the caller must set them beforehand.
Err FamilyConnectorLabelControl::getSizeInfo(bool& firstEditable, bool& secondEditable) const {
    const auto* data = findConnectorModifier<MEPFamilyConnectorDataModifier>(getConnector());
    if (!data)
        return Err_Failure;
    const FamilyInstance* instance = getInstance();
    const auto* manager = asKindOf<FamilyInstanceConnectorManager>(instance->getConnectorManager());
    if (!instance->getComputedSymbol() || !manager)
        return Err_InvalidInput;
    // The general limits for this connector come first; below, a size must also be driven by an
    // instance parameter, as a type parameter would change other components too.
    const SizeEditability sizes = getSizeEditability(*data, *manager);
    if (data->profileType() == ConnectorProfileType::Round) {
        // A round connector is driven by its radius or its diameter. The radius is preferred if it
        // has a driving parameter, otherwise the diameter is tested.
        const ElementId param =
            data->getDrivingFamilyParam(CONNECTOR_RADIUS).isValid() ? CONNECTOR_RADIUS : CONNECTOR_DIAMETER;
        firstEditable = sizes.first && isDrivenByInstanceParam(*data, param, true);
        // A round label shows one size only, so addSize doesn't use this value for it.
        secondEditable = sizes.second;
    } else {
        firstEditable = sizes.first && isDrivenByInstanceParam(*data, CONNECTOR_WIDTH, true);
        secondEditable = sizes.second && isDrivenByInstanceParam(*data, CONNECTOR_HEIGHT, true);
    }
    return Err_Success;
}

// ---- Position of the label -----------------------------------------------------------------------------------------

namespace {

// The parameters at which an infinite line enters and leaves a box. False if the line misses it.
bool crossBox(const Outline& box, const XYZ& from, const XYZ& direction, double (&params)[2]) {
    // Starts with the whole line and cuts it down by the box's range on each axis; what is left
    // after three axes lies within the box.
    params[0] = -std::numeric_limits<double>::infinity();
    params[1] = std::numeric_limits<double>::infinity();
    for (int axis = 0; axis < 3; ++axis) {
        const double start = from.data()[axis], slope = direction.data()[axis];
        const double low = box.getMin().data()[axis], high = box.getMax().data()[axis];
        // Parallel to the faces of this axis, where a division would fail. The line is either
        // outside for good or not limited by this axis at all.
        if (std::abs(slope) <= kVecTolerance) {
            if (start < low || start > high)
                return false;
            continue;
        }
        // The inner min and max put the two crossings in order when the slope is negative. For a
        // box from 0 to 10 and a start at 4, slope 1 gives -4 and 6, slope -1 gives -6 and 4.
        params[0] = std::max(params[0], std::min((low - start) / slope, (high - start) / slope));
        params[1] = std::min(params[1], std::max((low - start) / slope, (high - start) / slope));
    }
    // If the line enters on one axis only after it has left on another, it passes the box by.
    return params[0] <= params[1];
}

// Just outside the component: in front of the connector, or beside it if the connector faces the viewer.
XYZ findAnchor(const Outline& box, const Trf& connector, const XYZ& towardsViewer) {
    const XYZ origin = connector.getOrigin();
    // Twice the diagonal of the box. It keeps a connector that lies far outside the component from
    // getting an equally distant label.
    const double reach = 2 * vecLength(box.getSize());
    // Stays at the connector if no crossing qualifies; generateGRep then draws no leader.
    XYZ anchor = origin;
    double best = 1e30;
    // Tries both crossings of one direction and keeps the nearest so far. Forward searches accept
    // only points in front of the connector and within reach; the others look both ways.
    const auto search = [&](const XYZ& direction, bool isForward) {
        double params[2];
        if (!crossBox(box, origin, direction, params))
            return;
        for (const double param : params) {
            const XYZ way = param * direction;
            const double length = vecLength(way);
            // A way along the line of sight would put the label on top of the connector. Nearly
            // equal lengths don't replace an earlier find, so rounding can't make the label jump
            // between sides. With crossings at -7 and 3, a search both ways settles on 3.
            if ((isForward && (param < 0.0 || param > reach)) || vecsAreParallel(way, towardsViewer) ||
                length >= best || almostEqual(length, best))
                continue;
            best = length;
            anchor = origin + way;
        }
    };
    if (!vecsAreParallel(connector.getZ(), towardsViewer)) {
        search(connector.getZ(), true);
    } else {
        // The order settles ties, because an equally long way found later is ignored: axis 0 wins
        // over axis 1.
        for (const int axis : {2, 0, 1})
            search(connector.getVec(axis), false);
    }
    return anchor;
}

// The icon is on the far side from the component. Lines of text continue upwards if they are above it, otherwise
// downwards.
struct Layout {
    // The icon's offset is counted from the anchor, the line's from the preceding line.
    XYZ icon, line;

    // The angle, in radians, runs from the view's right to the direction in which the label leaves
    // the component. Each side gets a quarter turn. At 90 degrees the icon is above and the lines
    // go up; at 200 degrees the icon is on the left and the lines go down.
    explicit Layout(double angle) {
        constexpr double pi = std::numbers::pi, iconStep = 0.014, lineStep = 0.0195;
        // At exactly 0 or 180 degrees the lines go down.
        line = {0, angle > 0 && angle < pi ? lineStep : -lineStep, 0};
        if (angle > pi / 4 && angle < 3 * pi / 4)
            icon = {0, iconStep, 0};
        else if (angle >= 3 * pi / 4 && angle <= 5 * pi / 4)
            icon = {-iconStep, 0, 0};
        else if (angle > 5 * pi / 4 && angle < 7 * pi / 4)
            icon = {0, -iconStep, 0};
        else
            icon = {iconStep, 0, 0};
    }
};

// ---- Text ----------------------------------------------------------------------------------------------------------

class LabelWriter {
public:
    // Writing starts at the icon's position, so the icon must be added before any line. The
    // graphics aren't owned and must outlive the writer.
    LabelWriter(const XYZ& anchor, const Layout& layout, GRep* graphics)
        : m_anchor(anchor), m_layout(layout), m_at(layout.icon), m_graphics(graphics) {}

    // Moves on before it writes, so the order of the calls is the order of the lines, counted from
    // the icon. A command of 0 makes plain text.
    void addLine(const AString& text, int command = 0, int alignment = ConnectorTexts::Centered) {
        nextLine();
        addText(text, command, alignment);
    }
    // Two adjacent texts that form one line.
    void addPair(const AString& first, int firstCommand, const AString& second, int secondCommand) {
        // Both texts get the same point and differ in alignment; since addText doesn't move on,
        // the second stays on the line of the first.
        addLine(first, firstCommand, TextAlign::Width);
        addText(second, secondCommand, TextAlign::Height);
    }
    // Draws at the current position without moving on. An icon further down needs a call of
    // nextLine first, or it would cover the last line.
    void addIcon(BitmapType::Enum icon, int command = 0) {
        Owner<GBitmap> node(new GBitmap(icon));
        node->setCoord(m_at);
        finish(std::move(node), command);
    }
    void nextLine() { m_at = m_at + m_layout.line; }

private:
    void addText(const AString& text, int command, int alignment) {
        constexpr double size = 12;
        Owner<GText> node(new GText(text, size, 1));
        node->setCoord(m_at);
        node->setAlignment(alignment);
        node->setTextFixedScreenSize(1);
        finish(std::move(node), command);
    }
    void finish(Owner<GNode> node, int command) {
        // The tag is set even for 0, but a control command only for a real one; this is what
        // separates parts that can be clicked from mere display.
        node->setTag(command);
        if (command)
            node->getGInfoForWrite().setControlCommand(command);
        // Each part gets its own placer at the common anchor, which is why the coordinates above
        // are offsets from the anchor and not positions in the model.
        Owner<GNode> placer(new GScreenPlacer(m_anchor));
        static_cast<GScreenPlacer*>(placer.get())->attachSubNode(std::move(node));
        m_graphics->attachSubNode(std::move(placer));
    }

    XYZ m_anchor;
    Layout m_layout;
    XYZ m_at;  // relative to the anchor
    GRep* m_graphics;
};

// The outcome of getParam isn't reported. The value starts at 0, which callers treat as nothing to
// show.
double getDouble(const MEPFamilyConnectorDataModifier& data, ElementId param) {
    double value = 0.0;
    data.getParam(param, value);
    return value;
}
int getInteger(const MEPFamilyConnectorDataModifier& data, ElementId param) {
    int value = 0;
    data.getParam(param, value);
    return value;
}

// Joins the connector to its label in the line style of the flip controls. Tag 0 marks it as a
// part without a command.
void addLeader(const ADocument* doc, const XYZ& from, const XYZ& to, GRep* graphics) {
    Owner<GNode> leader(new GLine(from, to));
    leader->setGStyleId(
        doc->getStyleSettings()->getCategoryTable()->getGStyleId(OST_IOSFlipControl, GStyleType::Projection));
    leader->setTag(0);
    graphics->attachSubNode(std::move(leader));
}

void addSystemIcon(SystemClassification::Enum system, ConnectorDomainType::Enum domain, bool isJoined, GRep* graphics,
                   LabelWriter& label) {
    constexpr unsigned kCanGoOn = 0x800;
    const BitmapType::Enum icon = getIcon(system);
    if (icon == BitmapType::None)
        return;
    // Only an open duct or pipe connector has an icon that starts a command; electrical icons are
    // for display.
    const int command = isJoined                                ? 0
                        : domain == ConnectorDomainType::Hvac   ? int(CoreId::ConnectHvac)
                        : domain == ConnectorDomainType::Piping ? int(CoreId::ConnectPiping)
                                                                : 0;
    label.addIcon(icon, command);
    // Follows the connection alone, so it is set for an open electrical connector as well. Without
    // an icon the flag isn't touched.
    graphics->setFlag(kCanGoOn, !isJoined);
}

void addSize(const ADocument* doc, UnitType::Enum unit, const MEPFamilyConnectorDataModifier& data,
             const bool (&isEditable)[2], LabelWriter& label) {
    const auto format = [&](double size) { return formatValue(unit, *getAUnits(doc), size); };
    // The connector stores a radius but the label shows a diameter: a radius of 0.25 is written as
    // 0.5. Rectangular and oval sizes appear only if width and height both have driving
    // parameters, as two texts such as "12 " and "x 8" that can be clicked separately.
    if (data.profileType() == ConnectorProfileType::Round)
        label.addLine(format(2 * data.radius()), isEditable[0] ? int(CoreId::EditDiameter) : 0);
    else if (isOneOf(data.profileType(), {ConnectorProfileType::Rectangular, ConnectorProfileType::Oval}) &&
             data.getDrivingFamilyParam(CONNECTOR_WIDTH).isValid() &&
             data.getDrivingFamilyParam(CONNECTOR_HEIGHT).isValid())
        label.addPair(format(data.width()) + " ", isEditable[0] ? int(CoreId::EditWidth) : 0,
                      AString("x ") + format(data.height()), isEditable[1] ? int(CoreId::EditHeight) : 0);
}

// Adds up to three lines for ducts and pipes and none for other domains. Values that are missing
// or zero take up no line, so the following ones move up.
void addFlowLines(const ADocument* doc, const MEPFamilyConnectorDataModifier& data, LabelWriter& label) {
    const bool isDuct = data.getDomainType() == ConnectorDomainType::Hvac;
    if (!isDuct && data.getDomainType() != ConnectorDomainType::Piping)
        return;
    const int direction = getInteger(data, isDuct ? HYL_DUCT_FLOW_DIRECTION_PARAM : HYL_PIPE_FLOW_DIRECTION_PARAM);
    AString text;
    const auto* directions = asKindOf<ParamDefCombo>(getParamDef(doc, HYL_DUCT_FLOW_DIRECTION_PARAM));
    // A direction of 0, or one without a text among the choices, is left out.
    if (direction && directions && directions->getChoiceText(doc, direction, &text))
        label.addLine(text);
    const double flow = getDouble(data, isDuct ? HYL_DUCT_FLOW_PARAM : HYL_PIPE_FLOW_PARAM);
    if (std::abs(flow) > kVecTolerance)
        label.addLine(formatValue(UnitType::AirFlow, *getAUnits(doc), flow));
    // Ducts have no fixture units; the 0.0 makes the test below fail for them. For pipes the line
    // also needs the demand configuration. A value of 3.5 is written as " 3.50 FU", padded to five
    // characters.
    const double units = isDuct ? 0.0 : getDouble(data, HYL_PIPE_FIXTURE_UNITS_PARAM);
    if (std::abs(units) > kVecTolerance &&
        getInteger(data, HYL_PIPE_FLOW_CONFIGURATION_PARAM) == LoadConfiguration::Demand)
        label.addLine(AString::format("%5.2f FU", units));
}

// Adds poles, voltage, load, load classification and a motor icon, in this order. Values can be
// edited only while the connector is open, since a connected one is already part of a circuit.
void addPowerLines(const FamilyInstance& instance, const MEPFamilyConnectorDataModifier& data, bool isConnected,
                   LabelWriter& label) {
    // One parameter supplies the value and another determines how it is written, so the load of a
    // single phase can look like the total load.
    const auto addValue = [&](ElementId param, ElementId writtenAs, int command) {
        const AString text = ConnectorTexts::getValueText(data, param, writtenAs);
        const bool isEditable =
            !isConnected && instance.paramNeedsRegenToUpdateOtherParams(data.getDrivingFamilyParam(param));
        if (!text.isEmpty())
            label.addLine(text, isEditable ? command : 0);
    };
    addValue(HYL_ELEC_NUMBER_OF_POLES, HYL_ELEC_NUMBER_OF_POLES, CoreId::EditPoles);
    addValue(HYL_ELEC_VOLTAGE, HYL_ELEC_VOLTAGE, CoreId::EditVoltage);
    // Starts at 1, so a connector whose number of poles can't be read is treated as having a
    // single pole.
    int numPoles = 1;
    data.getParam(HYL_ELEC_NUMBER_OF_POLES, numPoles);
    // One pole shows the load of phase 1, and several poles with a balanced load show the total.
    // With 3 poles and an unbalanced load no single figure would be right, so the line is left
    // out.
    if (numPoles == 1)
        addValue(HYL_ELEC_APPARENT_LOAD_PHASE1, HYL_ELEC_APPARENT_LOAD, CoreId::EditApparentLoadPhase);
    else if (getInteger(data, HYL_ELEC_BALANCED_LOAD) == 1)
        addValue(HYL_ELEC_APPARENT_LOAD, HYL_ELEC_APPARENT_LOAD, CoreId::EditApparentLoad);
    // An id that leads to no element adds no line.
    ElementId classification;
    data.getParam(HYL_ELEC_LOAD_CLASSIFICATION, classification);
    AString name;
    if (const Element* element = instance.getDocument()->getElement(classification))
        label.addLine(element->getName(&name));
    if (getInteger(data, HYL_LOAD_SUB_CLASSIFICATION_MOTOR)) {
        // Needed because addIcon doesn't move on by itself.
        label.nextLine();
        label.addIcon(BitmapType::Motor);
    }
}

}  // namespace

// Finds the component's extent in this view, puts the anchor outside it, and lets the helpers add
// the icon and lines from there outwards. Every reason not to draw returns null before the
// visibility is set. The caller takes over the returned graphics.
GRep* FamilyConnectorLabelControl::generateGRep(const DBView* view, bool* visible) {
    const Connector* connector = getConnector();
    // Asked before the connector is tested. A system other than 0 can come only from existing
    // connector data, so the test of it below also covers the later uses of the connector, its
    // data and its component.
    const SystemClassification::Enum system = getSystemType(connector);
    Trf frame;
    if (!view || !system || connector->getCoordinateSystem(&frame) != Err_Success)
        return nullptr;
    const ADocument* doc = getDocument();
    const FamilyInstance& instance = *getInstance();
    Outline box;
    // The extent is taken from the component as this view draws it; if the view shows nothing of
    // it, there is no label either.
    const Owner<GRep> shown = view->getGRep(&instance);
    if (!shown || GOutliner::computeOutline(shown.get(), &box) != Err_Success || box.isEmpty())
        return nullptr;
    // Must precede findAnchor, so that the anchor keeps a gap to the component. Dividing by the
    // scale keeps this gap the same in the drawing: at a scale of 0.01 it is 1.2 in the model.
    box.addMargin_(0.012 / view->getViewScale_());

    XYZ right(1, 0, 0), up(0, 1, 0), normal(0, 0, 1);
    view->getProjectionPlane(nullptr, &right, &up, &normal);
    const XYZ anchor = findAnchor(box, frame, normal);
    const XYZ way = anchor - frame.getOrigin();
    // Takes out the part along the line of sight, as only the visible direction counts for the
    // layout. A way of (3, 0, 4) seen along (0, 0, 1) becomes (3, 0, 0).
    const XYZ seen = way - vecDot(way, normal) * normal;
    // Without a visible direction the angle is 0, which puts the icon on the right and the lines
    // below it.
    const Layout layout(vecIsNull(seen) ? 0.0 : vecAngle(right, seen, normal));

    *visible = true;
    Owner<GRep> graphics(new GElement);
    if (!vecIsNull(way))
        addLeader(doc, frame.getOrigin(), anchor, graphics.get());
    LabelWriter label(anchor, layout, graphics.get());
    // Looked up now rather than taken from the creation of the control; it decides whether the
    // icon has a command and whether electrical values can be edited.
    const bool isJoined = isConnected(getIndex());
    addSystemIcon(system, getDomain(), isJoined, graphics.get(), label);
    const auto& data = *findConnectorModifier<MEPFamilyConnectorDataModifier>(connector);
    // These starting values matter, because the result of getSizeInfo is ignored: after an error
    // the sizes are shown but can't be edited.
    bool isEditable[2] = {false, false};
    getSizeInfo(isEditable[0], isEditable[1]);
    // Any domain other than piping is written in duct sizes.
    const UnitType::Enum unit = getDomain() == ConnectorDomainType::Piping ? UnitType::PipeSize : UnitType::DuctSize;
    addSize(doc, unit, data, isEditable, label);
    addFlowLines(doc, data, label);
    if (system == SystemClassification::Power)
        addPowerLines(instance, data, isJoined, label);
    return graphics.release();
}
