// Draws a dimension in its view: the dimension line with a tick at each reference, extension lines and values.
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/ArcLengthDim.h"
#include "Kernova/Dimensions/LinearDimString.h"
#include "Kernova/Instances/Instance.h"
#include "Ostrel/Millimetres.h"
#include "Ostrel/Outline.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Pictal/GRep.h"
#include "Pictal/GText.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ElementDrawer.h"
#include "TovelDB/Views/Presence.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

// In millimetres on paper.
constexpr double kGap = 1.0, kOverrun = 2.0, kStroke = 1.5;

// Serves one dimension in one view and is used once, because draw() hands its graphics over at the
// end. Points and directions are in model coordinates. Sizes that depend on the sheet are kept as
// paper sizes and are converted with onPaper or by dividing by the view scale.
class DimensionDrawer {
public:
    DimensionDrawer(const Dimension& dimension, const DBView& view)
        : m_dimension(dimension),
          m_doc(dimension.getDocument()),
          m_view(view),
          m_normal(dimension.getDimPlaneNormal()),
          m_textSize(annotationSetting(m_doc, AnnotationSetting::LevelAndTextSetting)) {}

    // Null if a reference can't be found.
    Owner<GRep> draw() {
        const auto* angle = asKindOf<AngularDim>(&m_dimension);
        const bool isDrawn = angle ? drawAngles(*angle) : drawLengths();
        // Strokes and lines added before a failure are dropped here, so the caller gets null
        // instead of a half-drawn dimension.
        return isDrawn ? std::move(m_graphics) : nullptr;
    }

private:
    bool drawLengths();
    void drawLeadTo(const Ref& ref, const XYZ& place);
    double findDistanceToReference(const GeomRef& ref, const XYZ& place, const XYZ& across) const;
    bool drawAngles(const AngularDim& dimension);

    // The view scale is a fraction, so dividing by it enlarges: at 0.01, the 2 mm of kOverrun
    // become 200 mm in the model.
    double onPaper(double millimetres) const { return millimetres * kMm / m_view.getViewScale_(); }
    void addLine(const XYZ& from, const XYZ& to) {
        if (vecDist(from, to) > kVecTolerance)
            m_graphics->attachSubNode(Owner<GNode>(new GLine(from, to)));
    }
    // The line direction and its cross product with the normal are perpendicular unit vectors, so
    // their sum has the length sqrt(2) and the division brings it back to 1. The tick stands at 45
    // degrees and reaches kStroke to each side, 3 mm in all on paper.
    void addStroke(const XYZ& point, const XYZ& along) {
        const XYZ slanted = onPaper(kStroke) / std::sqrt(2.0) * (along + vecCross(m_normal, along));
        addLine(point - slanted, point + slanted);
    }
    // Centres the text on the line, raised by the given number of rows so that it doesn't overlap others.
    void addText(const AString& text, const XYZ& middle, const XYZ& along, int row = 0);
    // In model units, so that it can be compared with the distance between two places.
    double getWidth(const AString& text) const {
        double width = 0.0, height = 0.0;
        GText::measure(text, m_textSize / m_view.getViewScale_(), &width, &height);
        return width;
    }
    AString getText(int seg, int unitType) const;
    bool areSegsEqual() const;

    const Dimension& m_dimension;
    const ADocument* m_doc;
    const DBView& m_view;
    const XYZ m_normal;
    const double m_textSize;  // on paper
    mutable ElementEvaluator m_evaluator;
    Owner<GRep> m_graphics{new GRep};
};

// Draws nothing and returns false while the measured elements aren't parallel.
bool DimensionDrawer::drawLengths() {
    Plane plane;
    m_dimension.getDimPlane(&plane);
    const XYZ along = m_dimension.getDimDir();
    std::vector<XYZ> places;
    for (int i = 0; i < m_dimension.getNumWitnessRefs(m_evaluator); ++i) {
        const auto* ref = asKindOf<SegInPlaneRef>(m_dimension.getWitnessRef(m_evaluator, i));
        double position = 0.0;
        if (!ref || getPositionAlongDir(m_doc, *ref, along, m_normal, &position, m_view.getId()) != Err_Success)
            return false;
        // The origin is shifted along the line until its coordinate matches that of the reference.
        // With the origin at 3 and the reference at 10, it moves by 7. This needs a direction of
        // unit length.
        places.push_back(plane.getOrigin() + (position - vecDot(plane.getOrigin(), along)) * along);
        addStroke(places.back(), along);
        drawLeadTo(*ref, places.back());
    }
    if (places.size() < 2)
        return false;
    addLine(places.front() - onPaper(kOverrun) * along, places.back() + onPaper(kOverrun) * along);
    // Narrow segments in a run get the rows 1, 2, 1, 2. A wide one sets the row back to 0, so the
    // next narrow one starts at 1 again.
    int row = 0;
    for (size_t seg = 0; seg + 1 < places.size(); ++seg) {
        const AString text = getText(int(seg), UnitType::Length);
        const bool isNarrow = getWidth(text) > std::fabs(vecDot(places[seg + 1] - places[seg], along));
        row = isNarrow ? 1 + row % 2 : 0;  // neighbouring narrow segments have their texts in separate rows
        addText(text, 0.5 * (places[seg] + places[seg + 1]), along, row);
    }
    return true;
}

void DimensionDrawer::drawLeadTo(const Ref& ref, const XYZ& place) {
    const XYZ across = vecCross(m_normal, m_dimension.getDimDir());
    // The sign of way tells on which side the geometry lies. In paper millimetres, a way of -10
    // gives a line from 2 on the positive side to 9 on the negative side, 1 short of the geometry.
    // With a way of 0, it reaches 2 to each side.
    const double way = findDistanceToReference(*ref.getDefiningGeomRef(), place, across),
                 sense = way < 0.0 ? -1.0 : 1.0;
    addLine(place - sense * onPaper(kOverrun) * across,
            place + sense * std::max(onPaper(kOverrun), std::fabs(way) - onPaper(kGap)) * across);
}

// From the dimension line to the measured geometry: 0 if that extends to both sides of the line or has no end.
double DimensionDrawer::findDistanceToReference(const GeomRef& ref, const XYZ& place, const XYZ& across) const {
    const Element* element = m_doc->getElement(ref.getElementId());
    const auto* component = asKindOf<Instance>(element);
    Outline box;
    Reach reach;
    // All eight corners are mapped, because after a rotation a different one may be the outermost.
    // The box is captured by reference and must have been filled by a branch condition before this
    // is called.
    const auto addBox = [&](const Trf& frame) {
        for (int i = 0; i < 8; ++i)
            reach.add(vecDot(frame.mapPoint(box.getCorner(i)), across));
    };
    if (const Owner<GCurve> curve = getCurveOfGeomRef(m_doc, ref)) {
        for (const int end : {0, 1})
            reach.add(vecDot(curve->getEnd(end), across));
    } else if (component && component->getGRepFromSymbol() && component->getGRepFromSymbol()->getBBox(&box)) {
        addBox(component->getTrf());  // its own box would be too large if it is rotated
    } else if (asKindOf<DatumPlane>(element) || !element->getBBox(&box)) {
        // drawLeadTo turns this into a short line that crosses the dimension line by kOverrun on
        // both sides.
        return 0.0;
    } else if (const Geometry* solid = element->getGeometry(); solid && solid->hasFaces()) {
        reach = solid->getReach(across);
    } else {
        addBox(Trf());
    }
    // For geometry from 5 to 8 in this direction, a place at 2 gives 3, one at 10 gives -2 and one
    // at 6 gives 0, because std::min cuts off the positive distance to the far side.
    const double at = vecDot(place, across);
    return reach.low > at ? reach.low - at : std::min(reach.high - at, 0.0);
}

bool DimensionDrawer::drawAngles(const AngularDim& dimension) {
    const XYZ center = dimension.getDimArc()->getCenter();
    const double radius = dimension.getDimArc()->getRadius();
    for (int seg = 0; seg < dimension.getNumSegs(m_evaluator); ++seg) {
        XYZ from, to;
        // The modulo closes a full round: with three references and three segments, segment 2 runs
        // from reference 2 back to reference 0.
        const int last = (seg + 1) % dimension.getNumWitnessRefs(m_evaluator);
        if (dimension.getOrientedRefDir(m_evaluator, seg, &from) != Err_Success ||
            dimension.getOrientedRefDir(m_evaluator, last, &to) != Err_Success)
            return false;
        const double angle = vecAngle(from, to, m_normal);
        // Rotates from about the normal, so turn(0) is from itself and a quarter turn is the cross
        // product. The arc below uses the same two axes, which keeps the text at its middle.
        const auto turn = [&](double by) { return std::cos(by) * from + std::sin(by) * vecCross(m_normal, from); };
        for (const XYZ& out : {from, to}) {
            addLine(center, center + (radius + onPaper(kOverrun)) * out);
            addStroke(center + radius * out, vecCross(m_normal, out));
        }
        m_graphics->attachSubNode(Owner<GNode>(new GArc(center, from, vecCross(m_normal, from), radius, 0.0, angle)));
        addText(getText(seg, asKindOf<ArcLengthDim>(&dimension) ? UnitType::Length : UnitType::Angle),
                center + radius * turn(angle / 2), vecCross(m_normal, turn(angle / 2)));
    }
    return true;
}

void DimensionDrawer::addText(const AString& text, const XYZ& middle, const XYZ& givenAlong, int row) {
    XYZ right, up;
    m_view.getViewDirections(&right, &up, nullptr);
    // Text must read from left to right, or upwards if the line is vertical in the view. A
    // direction that points left or straight down is reversed. The tolerance keeps rounding from
    // flipping a nearly vertical line.
    const double rightward = vecDot(givenAlong, right);
    const bool isBackward = rightward < -kVecTolerance || (rightward <= kVecTolerance && vecDot(givenAlong, up) < 0.0);
    const XYZ along = isBackward ? -givenAlong : givenAlong, above = vecCross(vecCross(right, up), along);
    Owner<GText> node(new GText(text, m_textSize, m_view.getViewScale_()));
    // Moves back by half the width, then up by 1.4 text heights per row: row 0 lies 1.4 heights
    // above the line, row 2 lies 4.2 above it.
    node->setCoord(middle - getWidth(text) / 2 * along + 1.4 * (1 + row) * m_textSize / m_view.getViewScale_() * above);
    node->setOrientation(along, above);
    node->setCentred(true);
    m_graphics->attachSubNode(std::move(node));
}

// In buildings, the segments can become unequal, because nothing constrains them.
bool DimensionDrawer::areSegsEqual() const {
    // Each segment is compared with the first instead of its neighbour, so small differences can't
    // add up along the chain. A single segment counts as equal.
    for (int seg = 1; seg < m_dimension.getNumSegs(m_evaluator); ++seg)
        if (!almostEqual(m_dimension.getSegValue(m_evaluator, seg), m_dimension.getSegValue(m_evaluator, 0)))
            return false;
    return true;
}

// Equal segments show EQ, and segments in families show the name of their parameter. Only feet are written with their
// unit; otherwise the drawing states it once.
AString DimensionDrawer::getText(int seg, int unitType) const {
    const auto* withTexts = asKindOf<LinearDimString>(&m_dimension);
    if (withTexts && !withTexts->getSegText(seg).isEmpty())
        return withTexts->getSegText(seg);
    // areSegsEqual looks at the whole dimension, so one unequal segment makes the others show
    // their values too.
    if (m_dimension.displayEq() && m_dimension.isSegAmongEquals(m_evaluator, seg) && areSegsEqual())
        return "EQ";
    const AUnits& units = *getAUnits(m_doc);
    const bool showsUnit = unitType == UnitType::Angle || units.getDisplayUnitSystem_() != UnitSystem::Metric;
    // With a negative setting, angles and non-metric lengths get 2 decimals and metric lengths get
    // none.
    const int decimals = units.getFormatOptions(unitType).getDecimals();
    const AString value = units.format(unitType, m_dimension.getSegValue(m_evaluator, seg),
                                       FormatOptions(decimals < 0 ? 2 * showsUnit : decimals, showsUnit));
    const AString label = m_dimension.getSegLabel(m_evaluator, seg);
    return label.isEmpty() ? value : label + " = " + value;
}

// Hides the dimension if something that it measures was demolished or is in a different option.
bool areReferencesVisible(const Dimension& dimension, const DBView& view) {
    ElementEvaluator evaluator;
    for (int i = 0; i < dimension.getNumWitnessRefs(evaluator); ++i) {
        const Ref* ref = dimension.getWitnessRef(evaluator, i);
        const GeomRef* place = ref ? ref->getDefiningGeomRef() : nullptr;
        // A reference whose element isn't found doesn't hide the dimension here. What becomes of
        // it is decided while drawing.
        const Element* measured = place ? view.getDocument()->getElement(place->getElementId()) : nullptr;
        if (measured && (getPresence(view, *measured) != Presence::There || !measured->isVisible(&view)))
            return false;
    }
    return true;
}

// Dimensions without a view are drawn in their family. Invisible constraints are not drawn.
Owner<GRep> drawDimension(const Element& element, const DBView& view) {
    // The cast is unchecked, so kDrawers may list only classes derived from Dimension.
    const auto& dimension = static_cast<const Dimension&>(element);
    XYZ eye;
    view.getViewDirections(nullptr, nullptr, &eye);
    const bool isShown = (element.isElementViewSpecific() || element.getFamilyId().isValid()) &&
                         !dimension.isConstraintElem() && !dimension.getSketchAnyId().isValid() &&
                         !dimension.getControlledElemId().isValid() &&
                         vecsAreParallel(eye, dimension.getDimPlaneNormal()) && areReferencesVisible(dimension, view);
    return isShown ? DimensionDrawer(dimension, view).draw() : nullptr;
}

const ElementDrawer kDrawers[] = {{LinearConstraint::s_GetARunTimeClass(), drawDimension},
                                  {LinearDimString::s_GetARunTimeClass(), drawDimension},
                                  {AngularDim::s_GetARunTimeClass(), drawDimension},
                                  {ArcLengthDim::s_GetARunTimeClass(), drawDimension}};

}  // namespace
