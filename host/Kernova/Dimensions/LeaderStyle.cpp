/*
 * Stores the shape of an arrowhead and draws it into a view's graphics. Size and angle can be
 * changed through setters or as parameters, and both ways call preTouch before the fields are
 * written. Only the parameter path checks the values, so draw has to cope with any size or angle
 * it finds.
 */
#include "Kernova/Dimensions/LeaderStyle.h"

#include "Formex/CurveTools.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Pictal/GGroup.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/FillPatterns.h"
#include "TovelDB/Views/StyleSettings.h"

#include <algorithm>
#include <cmath>
#include <numbers>

A_CLASS_DEF(LeaderStyle, ElementType, A_CREATE)
A_FIELDS(LeaderStyle, 1, A_F(m_tickType), A_F(m_isFilled), A_F(m_size), A_F(m_angle))

LeaderStyle::LeaderStyle(ADocument* doc, const AString& name) : ElementType(doc) { setName(name); }

void LeaderStyle::setTickType(int type) {
    preTouch();
    m_tickType = type;
}

void LeaderStyle::setArrowFilled(bool isFilled) {
    preTouch();
    m_isFilled = isFilled;
}

void LeaderStyle::setArrowSizeAndAngle(double size, double angle) {
    preTouch();
    m_size = size;
    m_angle = angle;
}

// Kind and filling have to match exactly, while size and angle are compared with a tolerance
// because they are floating-point numbers.
bool LeaderStyle::looksLike(int tickType, bool isFilled, double size, double angle) const {
    return tickType == m_tickType && isFilled == m_isFilled && almostEqual(size, m_size) && almostEqual(angle, m_angle);
}

// ---- Parameters ----------------------------------------------------------------------------------------------------

Err LeaderStyle::listParams(Arr<ElementId>* ids) const {
    ids->append(ARROW_SIZE);
    ids->append(LEADER_ARROW_WIDTH);
    return ElementType::listParams(ids);
}

Owner<ParameterValue> LeaderStyle::getParameterValueImpl(ElementId paramId) const {
    if (paramId == ARROW_SIZE || paramId == LEADER_ARROW_WIDTH)
        return Owner<ParameterValue>(new DoubleParameterValue(paramId == ARROW_SIZE ? m_size : m_angle));
    return ElementType::getParameterValueImpl(paramId);
}

Err LeaderStyle::setParameterValueImpl(ElementId paramId, const ParameterValue* value) {
    if (paramId != ARROW_SIZE && paramId != LEADER_ARROW_WIDTH)
        return ElementType::setParameterValueImpl(paramId, value);
    // Checked before preTouch, so that a rejected value leaves the style untouched. There is no
    // upper limit for the angle here; draw clamps it.
    if (!value->isDouble() || !std::isfinite(value->asDouble()) || value->asDouble() < 0.0)
        return Err_InvalidInput;
    preTouch();
    (paramId == ARROW_SIZE ? m_size : m_angle) = value->asDouble();
    // The plain setters don't mark this atom; only a change made through the parameter does.
    markAtomTouched(AtomType::Param, paramId);
    return Err_Success;
}

// ---- Drawing -------------------------------------------------------------------------------------------------------

namespace {

Owner<GNode> fillWithBlack(const CurveLoop& outline, const XYZ& point, const XYZ& eye, const ADocument* doc) {
    Owner<Geometry> area(new Geometry);
    // If no face can be made from the outline, the geometry is returned empty rather than null,
    // and callers attach it without a check.
    if (Face* face = area->addFace(Plane(eye, point), outline))
        applyFillPattern(face, doc, doc->getStyleSettings()->getFillPatternTable()->getSolidFillId(), 0,
                         OST_FillPatterns);
    return area;
}

}  // namespace

void LeaderStyle::draw(const XYZ& from, const XYZ& end, const DBView& view, GGroup* group) const {
    XYZ along = end - from, eye;
    view.getViewDirections(nullptr, nullptr, &eye);
    // Converts feet on paper to feet in the model: a size of 0.01 at a scale of 0.02 is drawn 0.5
    // long.
    const double size = m_size / view.getViewScale_();
    // A line without length has no direction for the arrowhead to point in.
    if (size <= kVecTolerance || vecUnit(&along) != Err_Success)
        return;
    const XYZ across = vecCross(eye, along);
    // Coordinates relative to the tip, in units of the size: back runs against the line, beside
    // across it.
    const auto at = [&](double back, double beside) { return end - back * size * along + beside * size * across; };
    const auto addLine = [&](const XYZ& a, const XYZ& b) { group->attachSubNode(Owner<GNode>(new GLine(a, b))); };
    // Half the width of an arrow of length 1. A right angle gives tan(45°) = 1, so the corners lie
    // as far beside the line as behind the tip. The clamp keeps the tangent finite as the angle
    // approaches a half turn.
    const double half = std::tan(std::clamp(m_angle, 0.0, 0.9 * std::numbers::pi) / 2);

    if (m_tickType == Tick::Dot) {
        CurveLoop circle;
        // The circle is closed by two half arcs, and the size is its diameter. Dots are filled
        // regardless of m_isFilled.
        for (const double start : {0.0, std::numbers::pi})
            circle.append(Owner<GCurve>(new GArc(end, along, across, size / 2, start, start + std::numbers::pi)));
        group->attachSubNode(fillWithBlack(circle, end, eye, getDocument()));
    } else if (m_tickType == Tick::Arrow && m_isFilled) {
        group->attachSubNode(fillWithBlack(*makePolygon({end, at(1, half), at(1, -half)}), end, eye, getDocument()));
    } else if (m_tickType == Tick::Arrow) {
        addLine(at(1, half), end);
        addLine(end, at(1, -half));
    } else {
        // A stroke at 45 degrees to the line, centred on its end.
        addLine(at(0.5, 0.5), at(-0.5, -0.5));
    }
}
