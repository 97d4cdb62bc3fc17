// Marks sections in plans: on each side of the building a stroke on the cutting line, with the head defined by the
// section's type or an arrow in the viewing direction, and the section's name. Elevations and other views from outside
// have no mark.
#include "Kernova/Datums/Level.h"
#include "Kernova/Views/MarkTypes.h"
#include "Ostrel/Millimetres.h"
#include "Ostrel/Outline.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "Pictal/GRep.h"
#include "Pictal/GText.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Views/BuildingOutline.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ElementDrawer.h"

#include <cmath>

namespace {

// Builds the mark of one section in one plan. The helpers append to m_graphics, which draw gives
// away at the end, so each object serves for a single successful call.
class SectionMark {
public:
    SectionMark(const DBViewSection& section, const DBViewPlan& plan)
        : m_section(section), m_plan(plan), m_scale(plan.getViewScale_()), m_graphics(new GRep) {
        m_textSize = annotationSetting(plan.getDocument(), AnnotationSetting::LevelAndTextSetting);
        plan.getViewDirections(&m_right, &m_up, nullptr);
        XYZ eye;
        section.getViewDirections(&m_along, nullptr, &eye);
        // The view direction points towards the viewer; the arrows need the opposite.
        m_looks = -eye;
    }

    // Null if the cut misses the building.
    Owner<GRep> draw(const XYZ& onCut, const Outline& building, double height) {
        const XYZ middle = building.getCenter(), half = 0.5 * building.getSize();
        // Half the extent of the building's box along a horizontal direction. A box of 20 by 10
        // reaches 0.6 * 10 + 0.8 * 5 = 10 along (0.6, 0.8).
        const auto getReach = [&](const XYZ& way) { return std::fabs(half.x * way.x) + std::fabs(half.y * way.y); };
        const double beside = vecDot(middle - onCut, m_looks), reach = getReach(m_along) + onPaper(kGap);
        // If the box reaches 5 in the viewing direction but its centre is 7 from the cut, the cut
        // passes outside.
        if (std::fabs(beside) > getReach(m_looks))
            return nullptr;
        // Slides the centre onto the cutting line, so that both ends lie on it at equal distances
        // from the building's middle, wherever the section's own origin is.
        XYZ centre = middle - beside * m_looks;
        centre.z = height;
        const auto* type = m_section.getDocument()->getElementAs<SectionAttributes>(m_section.getTypeId());
        const ElementId headId = type ? type->getSectionHeadFamilyTagId() : ElementId();
        drawEnd(centre + reach * m_along, m_along, headId);
        XYZ left = centre - reach * m_along;
        // The tail is tried first and gets no stroke. Without a type or a tail, `left` is
        // unchanged and this end gets a head like the other one.
        if (!type ||
            !addMark(type->getSectionTailFamilyTagId(), m_section, m_plan, getAngle(-m_along), m_graphics.get(), &left))
            drawEnd(left, -m_along, headId);
        return std::move(m_graphics);
    }

private:
    // In feet on paper.
    static constexpr double kGap = 3 * kMm, kStroke = 8 * kMm, kArrow = 6 * kMm, kTip = 1.5 * kMm;

    // The scale is paper to model: at 0.01, a stroke of 8 mm on paper is 800 mm long in the model.
    double onPaper(double length) const { return length / m_scale; }

    double getAngle(const XYZ& way) const { return vecAngle(m_right, way, vecCross(m_right, m_up)); }

    void drawEnd(const XYZ& from, const XYZ& outwards, ElementId headId) {
        XYZ end = from + onPaper(kStroke) * outwards;
        // The head is turned by the section's direction at both ends, not by `outwards`, which
        // only serves to shorten the stroke. As addMark may move `end`, the line is added last.
        if (!addMark(headId, m_section, m_plan, getAngle(m_along), m_graphics.get(), &end, outwards))
            drawPlainHead(end, outwards);
        addLine(from, end);
    }
    void drawPlainHead(const XYZ& end, const XYZ& outwards) {
        const XYZ tip = end + onPaper(kArrow) * m_looks;
        addLine(end, tip);
        // Each barb runs from the tip 1.5 mm to the side and 3 mm back, as measured on paper.
        for (const double side : {-1.0, 1.0})
            addLine(tip, tip + onPaper(kTip) * (side * outwards - 2.0 * m_looks));
        if (!m_section.getName().isEmpty())
            addName(end + onPaper(kGap) * outwards, outwards);
    }
    void addLine(const XYZ& from, const XYZ& to) { m_graphics->attachSubNode(Owner<GNode>(new GLine(from, to))); }

    // Places the text so that its nearest side or corner is at the point.
    void addName(const XYZ& at, const XYZ& outwards) {
        double width = 0.0, height = 0.0;
        GText::measure(m_section.getName(), onPaper(m_textSize), &width, &height);
        // Half the extent of the text along `outwards`: a name 10 wide that lies to the right has
        // its centre 5 from the point, and its left edge at it.
        const double reach =
            0.5 * (std::fabs(vecDot(outwards, m_right)) * width + std::fabs(vecDot(outwards, m_up)) * height);
        // The text takes its size on paper along with the scale, whereas measure above needs the
        // size in the model.
        Owner<GText> text(new GText(m_section.getName(), m_textSize, m_scale));
        // From the centre of the text to its upper left corner, which is where its coordinate
        // belongs.
        text->setCoord(at + reach * outwards - 0.5 * width * m_right + 0.5 * height * m_up);
        text->setOrientation(m_right, m_up);
        m_graphics->attachSubNode(std::move(text));
    }

    const DBViewSection& m_section;
    const DBViewPlan& m_plan;
    const double m_scale;
    double m_textSize = 0.0;  // on paper
    XYZ m_right, m_up;        // of the plan
    XYZ m_along, m_looks;     // of the section
    Owner<GRep> m_graphics;
};

Owner<GRep> drawMark(const Element& element, const DBView& view) {
    const auto& section = static_cast<const DBViewSection&>(element);
    const auto* plan = asKindOf<const DBViewPlan>(&view);
    XYZ eye;
    section.getViewDirections(nullptr, nullptr, &eye);
    // A tilted section has no single cutting line in the plan, so only those that look
    // horizontally are marked. The test for a plan comes first because the later ones use it.
    if (!plan || section.getSectionViewType_() != DBViewSection::SectionOrElevation::Section ||
        plan->isCategoryHidden(OST_SectionHeads) || std::fabs(eye.z) > kVecTolerance)
        return nullptr;
    const Outline building = BuildingOutline::get(*plan);
    return building.isEmpty() ? nullptr
                              : SectionMark(section, *plan)
                                    .draw(section.getDeprecatedViewOrigin(), building, plan->getCutPlaneElev_());
}

// Pairs drawMark with the class of sections, on which its unchecked cast relies.
const ElementDrawer kMarks(DBViewSection::s_GetARunTimeClass(), drawMark);

}  // namespace
