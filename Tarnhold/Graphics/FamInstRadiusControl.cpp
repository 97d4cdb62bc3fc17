// Draws the radius of a cable tray or conduit bend as a line from the centre to the bend, with the
// value as text on it. A factory function tests a fitting and makes one control element, which
// refers to the fitting by id and reads its state afresh at each drawing. Drawing runs in stages:
// read the radius parameter and connector width, derive the arc of the centre line from the
// instance origin and two connectors, then turn that arc into lines, arcs and text. If a stage has
// no usable input, the control has no graphics. The text position is a by-product of drawing, so
// it is up to date only after a successful one.
#define A_SOURCE "Elem\\FamInstRadiusControl"
#include "Graphics/FamInstRadiusControl.h"

#include "Connectors/FamilyConnectorEnumerations.h"
#include "Ductory/MEPConnectorDataModifier.h"
#include "Formex/LoopTools.h"
#include "Graphics/FittingGraphics.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Views/Controls.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/IsOneOf.h"
#include "Pictal/GArc.h"
#include "Pictal/GElement.h"
#include "Pictal/GLine.h"
#include "Pictal/GText.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Parameters/ValueTexts.h"
#include "TovelDB/Project/RestrictTempElemCreation.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/StyleSettings.h"

#include <cmath>

A_CLASS_DEF(FamInstRadiusControl, Element, A_CREATE)
A_FIELDS(FamInstRadiusControl, 1, A_F(m_famInstId))

namespace {
// Any category other than conduit fittings gets the cable tray parameter, so the category has to
// be checked beforehand, as hasRadiusControl does.
ElementId getRadiusParam(const FamilyInstance& fitting) {
    return fitting.getCategoryId() == OST_ConduitFitting ? HYL_CONDUIT_BENDRADIUS : HYL_CABLETRAY_BENDRADIUS;
}

bool hasRadiusControl(const FamilyInstance& instance) {
    const ElementId category = instance.getCategoryId();
    // For trays, the elbow behaviour bit isn't enough: the part type must also be one of these
    // four. Conduits are tested by part type alone.
    const PartType::Enum bends[] = {PartType::RadiusFitting35, PartType::RadiusFitting36, PartType::RadiusFitting43,
                                    PartType::RadiusFitting44};
    const bool isBend = category == OST_CableTrayFitting
                            ? (instance.behaviorType() & MEPBehaviorBits::Elbow) && isOneOf(instance.partType(), bends)
                            : category == OST_ConduitFitting && instance.partType() == PartType::Elbow;
    // The order matters: getRadiusParam is reached only for the two categories it can tell apart.
    // A radius that can't be modified gets no control.
    return isBend && instance.isParameterModifiable(getRadiusParam(instance));
}
}  // namespace

void FamInstKDXUtil::createMEPInstanceControls(ADocument* doc, const FamilyInstance* instance, Arr<ElementId>* created,
                                               ElementId viewId, const GView*, RestrictTempElemCreation) {
    if (doc && instance && created && hasRadiusControl(*instance))
        finishCreatingControl(new FamInstRadiusControl(doc, instance->getId()), doc, created, viewId);
}

FamInstRadiusControl::FamInstRadiusControl(const ControlledDocAccess& doc, ElementId fittingId)
    : Element(doc), m_famInstId(fittingId) {}

void FamInstRadiusControl::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                              DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    Element::addDeletionParents(args, parents, dependencies, referenced);
    // The control has no meaning without its fitting, so the fitting is added to the parents that
    // the base class reports.
    parents->insert(m_famInstId);
}

void FamInstRadiusControl::getParentsAtomic(Arr<Atom>* parents) const {
    parents->append(Atom(AtomType::InstanceTransform, m_famInstId));
}

bool FamInstRadiusControl::getFamInstRadius(double& radius) const {
    const auto* fitting = getDocument()->getElementAs<FamilyInstance>(m_famInstId);
    // A missing fitting gives a null value here, so the next test covers a missing fitting, a
    // missing parameter and one that isn't a double.
    const Owner<ParameterValue> value = fitting ? fitting->getParameterValue(getRadiusParam(*fitting)) : nullptr;
    if (!value || !value->isDouble())
        return false;
    radius = value->asDouble();
    return true;
}

// ---- Graphics --------------------------------------------------------------------------------------------------

namespace {

// On failure this warns and still returns the vector as vecUnit left it. Code that must react to a
// null vector calls vecUnit itself, as computeBend does for the bisector.
XYZ makeUnit(XYZ vector) {
    if (vecUnit(&vector) != Err_Success)
        A_WARN("VecUnit Failed");
    return vector;
}

// At coarser detail levels, a fitting may be displayed as a symbol without a radius.
bool isHiddenBySymbol(const FamilyInstance& fitting, ViewDetailLevel::Enum level) {
    if (!isAnnotationDisplayed(fitting))
        return false;
    // Conduits count as symbols at all levels but Detailed, trays at Coarse alone.
    return fitting.getCategoryId() == OST_ConduitFitting ? level != ViewDetailLevel::Detailed
                                                         : level == ViewDetailLevel::Coarse;
}

// The centre line of a bend: an arc tangent to the directions of both connectors.
struct Bend {
    // Here ends[i] is the tangent point on the leg towards connector i.
    XYZ center, middle, ends[2];
    XYZ inward;  // unit vector from the middle to the centre
};

// Treats the instance origin as the corner where both legs meet. Example: with legs along x and y
// and radius 1, inward is (0.707, 0.707), the half angle is 45 degrees and distance is 1 / 0.707 =
// 1.414. The centre is then (1, 1), the middle (0.293, 0.293) and the ends (1, 0) and (0, 1). On
// failure, the bend may be partly filled and must not be used.
bool computeBend(const FamilyInstance& fitting, const ConnectorManager& connectors, double radius, Bend* bend) {
    XYZ origin, points[2];
    fitting.getInstanceOrigin(&origin);
    for (int i : {0, 1})
        if (connectors.getAt(i)->getOrigin(&points[i]) != Err_Success)
            return false;
    const XYZ directions[] = {makeUnit(points[0] - origin), makeUnit(points[1] - origin)};
    // The sum of two vectors bisects their angle only if they are equally long, hence the unit
    // vectors. Opposite legs add up to zero.
    bend->inward = directions[0] + directions[1];
    if (vecUnit(&bend->inward) != Err_Success)
        return false;  // the run is straight
    const double halfAngle = vecAngle(directions[0], bend->inward);
    // Legs in the same direction have a half angle of zero, which would make the division below
    // fail.
    if (almostEqual(std::sin(halfAngle), 0.0))
        return A_WARNED(false, "Bad angle value ");
    const double distance = radius / std::sin(halfAngle);
    bend->center = origin + bend->inward * distance;
    bend->middle = bend->center - bend->inward * radius;
    for (int i : {0, 1})
        bend->ends[i] = origin + directions[i] * (distance * std::cos(halfAngle));
    return true;
}

class RadiusDrawing {
public:
    RadiusDrawing(const FamilyInstance& fitting, const DBView* view, double radius)
        : m_radius(radius),
          m_isConduit(fitting.getCategoryId() == OST_ConduitFitting),
          m_isCoarse(view->getViewDetailLevel(fitting.getCategoryId()) == ViewDetailLevel::Coarse),
          m_doc(*fitting.getDocument()),
          m_styleId(
              m_doc.getStyleSettings()->getCategoryTable()->getGStyleId(OST_IOSThinPixel, GStyleType::Projection)),
          m_graphics(new GElement) {
        view->getViewDirections(nullptr, &m_up, &m_eye);
    }

    // Can be called once per object, since it gives m_graphics away. The order is fixed: the
    // target and m_inward come first, then addMarks, which sets the m_across that orients the
    // text.
    Owner<GRep> draw(const Bend& bend, XYZ* textOrigin) {
        m_center = bend.center;
        if (m_isConduit || !m_isCoarse) {
            pointToQuarter(bend);
        } else {
            // On coarse trays, the line ends on the centre line of the bend, not at its inner
            // side.
            m_target = bend.middle;
            m_inward = bend.inward;
        }
        addLine(m_center, m_target);
        constexpr double kLeastWithMarks = 0.0834;
        if (m_radius > kLeastWithMarks)
            addMarks();
        *textOrigin = 0.5 * (m_center + m_target);
        addText(*textOrigin);
        return std::move(m_graphics);
    }

private:
    void add(Owner<GNode> node) {
        node->setGStyleId(m_styleId);
        m_graphics->attachSubNode(std::move(node));
    }
    void addLine(const XYZ& from, const XYZ& to) { add(Owner<GNode>(new GLine(from, to))); }

    // The radius line ends at the quarter point that is higher in the view.
    void pointToQuarter(const Bend& bend) {
        // The arc runs from ends[1] to ends[0], so the point at 0.25 is near ends[1] and the one
        // at 0.75 near ends[0]. The choice of end below relies on this.
        const Owner<GArc> arc = create3PntArc(bend.ends[1], bend.ends[0], bend.middle);
        const XYZ first = arc->getPoint(0.25), last = arc->getPoint(0.75);
        // The smaller angle to the view's up direction means higher. A tie goes to the point near
        // ends[0].
        const bool isLast = vecAngle(m_up, last - m_center) <= vecAngle(m_up, first - m_center);
        const XYZ quarter = isLast ? last : first;
        m_inward = makeUnit(m_center - quarter);
        if (!m_isConduit) {
            // The arc of a tray lies half a width outside m_radius. With radius 2 and width 1, the
            // arc is 2.5 from the centre and the line stops at 2.
            m_target = m_center - m_inward * m_radius;  // the inner side of the tray
            return;
        }
        m_target = quarter;
        // Half of the centre line, from the middle to the end on the chosen side, so that the
        // radius line meets a visible curve.
        add(create3PntArc(bend.middle, bend.ends[isLast ? 0 : 1], quarter));
    }

    // Adds a cross at the centre, and an arrowhead at the bend.
    void addMarks() {
        // Marks shrink with small tray radii: 0.2 gives 0.048. At the limit, 0.24 * 0.34 is
        // 0.0816, so the size hardly jumps to the fixed 0.08.
        const double size = !m_isConduit && m_radius < 0.34 ? 0.24 * m_radius : 0.08;
        m_across = makeUnit(vecCross(m_inward, m_eye));
        const XYZ slants[] = {makeUnit(m_inward + m_across), makeUnit(m_inward - m_across)};
        for (const XYZ& slant : slants)
            addLine(m_center + slant * size, m_center - slant * size);
        // The slants are 45 degrees from the radius line. Adding m_inward halves that, so the
        // barbs open at 22.5 degrees on either side.
        for (const XYZ& slant : slants)
            addLine(m_target, m_target + makeUnit(slant + m_inward) * size);
    }

    void addText(const XYZ& at) {
        const UnitType::Enum unit = m_isConduit ? UnitType::ConduitRadius : UnitType::CableTrayRadius;
        const AUnits& units = *getAUnits(&m_doc);
        const AString figure = formatValue(unit, units, m_radius, true, true, &units.getFormatOptions(unit));
        Owner<GText> text(new GText(figure, 0.01, 1.0));
        text->setCoord(at);
        // The text runs along the radius line. Its second axis is flipped where it would point
        // down in the view, so the text isn't upside down.
        text->setOrientation(m_inward, vecDot(m_across, m_up) < 0.0 ? -m_across : m_across);
        text->setTextFixedScreenSize(1);
        text->getGInfoForWrite().setControlCommand(CoreId::EditRadius);
        text->setTag(CoreId::EditRadius);
        // Attached directly, not through add(), so the text doesn't get the thin line style.
        m_graphics->attachSubNode(std::move(text));
    }

    const double m_radius;
    const bool m_isConduit, m_isCoarse;
    // Must be declared before m_styleId, whose initialiser reads it.
    const ADocument& m_doc;
    const ElementId m_styleId;
    Owner<GRep> m_graphics;
    XYZ m_up, m_eye;
    XYZ m_center, m_target;  // the ends of the radius line
    XYZ m_inward;            // unit vector from target to centre
    XYZ m_across{0, 0, 1};   // perpendicular to m_inward, in the view plane
};

}  // namespace

GRep* FamInstRadiusControl::generateGRep(const DBView* view, bool* visible) {
    *visible = true;
    return generateControlsGRep(view);
}

GRep* FamInstRadiusControl::generateControlsGRep(const DBView* view) {
    const auto* fitting = getDocument()->getElementAs<FamilyInstance>(m_famInstId);
    if (!view || !fitting || isHiddenBySymbol(*fitting, view->getViewDetailLevel(fitting->getCategoryId())))
        return nullptr;
    const ConnectorManager* connectors = fitting->getConnectorManager();
    // computeBend reads the connectors 0 and 1 without a check of its own.
    if (!connectors || connectors->numConnectors() < 2)
        return nullptr;
    const auto* data = findConnectorModifier<MEPConnectorDataModifier>(connectors->getAt(0));
    // Without modifier data the width is 0, which ends the drawing below, for conduits too.
    const double width = data ? data->width() : 0.0;
    double radius = 0.0;
    if (!getFamInstRadius(radius) || radius < kVecTolerance || width < kVecTolerance)
        return nullptr;
    // For trays, the radius is measured at the inner side.
    const double middleRadius = fitting->getCategoryId() == OST_CableTrayFitting ? radius + width / 2 : radius;
    Bend bend;
    if (!computeBend(*fitting, *connectors, middleRadius, &bend))
        return nullptr;
    // The bend was computed with the middle radius, but the drawing gets the parameter's own
    // value, which is what the text must show. The caller takes ownership of the result.
    return RadiusDrawing(*fitting, view, radius).draw(bend, &m_origin).release();
}
