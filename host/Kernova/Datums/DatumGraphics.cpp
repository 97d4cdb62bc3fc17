// Draws levels and grids in views that see them edge-on: a line, with the head defined by their type at its end.
// Without a head, a grid shows its name in a circle, and a level shows its name and height above the line.
#include "Formex/Plane.h"
#include "Kernova/Datums/Grid.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Views/MarkTypes.h"
#include "Ostrel/Millimetres.h"
#include "Ostrel/Outline.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "Pictal/GRep.h"
#include "Pictal/GText.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Parameters/AUnits.h"
#include "TovelDB/Views/BuildingOutline.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ElementDrawer.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <vector>

namespace {

// In feet on paper.
constexpr double kGap = 3 * kMm, kLength = 15 * kMm;

// Draws one datum in one view. An object is good for a single call of draw, which gives away
// m_graphics. findEnds sets the direction and both ends, and the head and labels are placed from
// these.
class DatumDrawer {
public:
    DatumDrawer(const DatumPlane& datum, const DBView& view)
        : m_datum(datum), m_doc(datum.getDocument()), m_view(view), m_graphics(new GRep) {
        view.getViewDirections(&m_right, &m_up, &m_eye);
        m_textSize = annotationSetting(m_doc, AnnotationSetting::LevelAndTextSetting);
    }

    Owner<GRep> draw(ElementId headTypeId) {
        // The cross product lies in the datum plane and across the line of sight, which is the
        // direction of the line on screen. A plane that isn't seen edge-on is rejected, as is a
        // direction without length. The vector must have unit length before findEnds measures with
        // it.
        m_along = vecCross(m_eye, m_datum.getNrmVec());
        if (std::fabs(vecDot(m_eye, m_datum.getNrmVec())) > 1e-6 || vecUnit(&m_along) != Err_Success || !findEnds())
            return nullptr;
        if (!addMark(headTypeId, m_datum, m_view, 0.0, m_graphics.get(), &m_head, m_along))
            drawPlainHead();
        // The line comes last because addMark receives the address of m_head, and the line has to
        // end where the mark begins.
        m_graphics->attachSubNode(Owner<GNode>(new GLine(m_tail, m_head)), 0);
        return std::move(m_graphics);
    }

private:
    // In plans, a grid keeps the length at which it was drawn. All other lines are drawn next to the building, to the
    // right or above it.
    bool findEnds() {
        // Lines point right, and the small weight of the up direction only decides for vertical
        // ones. Straight down gives 0 - 0.001, so it is turned up; a steep line with 0.1 to the
        // right and 0.99 down gives about 0.099 and stays.
        if (vecDot(m_along, m_right) + 1e-3 * vecDot(m_along, m_up) < 0.0)
            m_along = -m_along;
        m_datum.getDatumPlane(nullptr, &m_head, &m_tail);
        // In an elevation the drawn line of a grid is seen end-on and has no length along m_along,
        // so the grid is placed by the building instead. Otherwise the direction is taken from the
        // drawn line and points to its head, even if that is to the left.
        if (asKindOf<Grid>(&m_datum) && std::fabs(vecDot(m_head - m_tail, m_along)) > kVecTolerance) {
            m_along = (m_head - m_tail).unit();
            return true;
        }
        const Outline building = BuildingOutline::get(m_view);
        if (building.isEmpty())
            return false;
        const XYZ middle = building.getCenter(), half = 0.5 * building.getSize(), normal = m_datum.getNrmVec();
        // This is half the box's extent along the line. With half sizes of 20, 10 and 5 and a line
        // along X, it is 20, plus the gap. Dividing by the view scale turns paper lengths into
        // model lengths: at a scale of 0.01, 3 mm become 300 mm.
        const double reach = std::fabs(half.x * m_along.x) + std::fabs(half.y * m_along.y) +
                             std::fabs(half.z * m_along.z) + kGap / m_view.getViewScale_();
        // Projects the middle of the building onto the datum plane before going outwards. For a
        // level at 10 and a middle at 5, the point moves up by 5.
        m_tail = middle - vecDot(middle - m_datum.getOrigin(), normal) * normal + reach * m_along;
        double length = kLength / m_view.getViewScale_();
        if (asKindOf<Level>(&m_datum)) {
            m_tail = m_tail + findPlaceBesideOthers() * m_along;
            // The line of a level is at least as long as the label that stands on it.
            length = std::max(length, getLabelWidth(m_datum));
        }
        m_head = m_tail + length * m_along;
        return true;
    }

    // If levels are close to each other, their labels are placed side by side.
    double findPlaceBesideOthers() const {
        // Each level is drawn on its own, so the whole layout is repeated for each, and the order
        // must be the same every time. The stable sort ensures this for levels at equal heights.
        std::vector<const Level*> levels;
        for (const ElementId id : m_doc->getElementTable().getIds(Level::s_GetARunTimeClass()))
            if (const auto* level = m_doc->getElementAs<Level>(id); level->getFamilyId() == m_datum.getFamilyId())
                levels.push_back(level);
        std::stable_sort(levels.begin(), levels.end(),
                         [](const Level* a, const Level* b) { return a->getElevation() < b->getElevation(); });
        struct Column {
            double highest, width;
        };
        std::vector<Column> columns;
        const double apart = 1.6 * m_textSize / m_view.getViewScale_();
        // From the lowest up, a level takes the first column whose topmost label is far enough
        // below it. With levels at 0, 1 and 2 and a distance of 1.5, the level at 1 moves to a
        // second column, while the one at 2 fits into the first again.
        for (const Level* level : levels) {
            double before = 0.0;
            size_t at = 0;
            for (; at < columns.size() && level->getElevation() - columns[at].highest < apart; ++at)
                before += columns[at].width + kGap / m_view.getViewScale_();
            if (level == &m_datum)
                return before;
            // A new column starts with width 0, so its first label sets the width.
            if (at == columns.size())
                columns.push_back({});
            columns[at] = {level->getElevation(), std::max(columns[at].width, getLabelWidth(*level))};
        }
        return 0.0;
    }

    void drawPlainHead() {
        const double size = m_textSize / m_view.getViewScale_();
        if (asKindOf<Grid>(&m_datum)) {
            const double radius = 1.6 * size;
            // The centre lies one radius beyond the head, so the line ends on the circle and
            // doesn't cross the name.
            const XYZ centre = m_head + radius * m_along;
            m_graphics->attachSubNode(Owner<GNode>(new GArc(centre, m_right, m_up, radius, 0.0, 2 * std::numbers::pi)));
            addText(m_datum.getDatumName(), centre + 0.5 * size * m_up, 0.5);
            return;
        }
        // The name starts at the tail and the height text ends at the label width. With widths 4
        // and 3 and a text size of 2, the label is 10 wide and the height starts at 7, which
        // leaves a space of 3, or 1.5 text sizes.
        const XYZ above = m_tail + 1.4 * size * m_up;
        addText(m_datum.getDatumName(), above, 0.0);
        addText(getHeightText(m_datum), above + getLabelWidth(m_datum) * m_right, 1.0);
    }

    AString getHeightText(const DatumPlane& level) const {
        const double height = level.getOrigin().z;
        // Zero, within the tolerance, gets no sign.
        return (height > kVecTolerance ? "+" : "") + getAUnits(m_doc)->format(UnitType::Length, height);
    }
    // Line length, column widths and the place of the height text all depend on this width, so
    // they must keep using the same sum.
    double getLabelWidth(const DatumPlane& level) const {
        return getWidth(level.getDatumName()) + getWidth(getHeightText(level)) +
               1.5 * m_textSize / m_view.getViewScale_();
    }

    double getWidth(const AString& text) const {
        double width = 0.0, height = 0.0;
        GText::measure(text, m_textSize / m_view.getViewScale_(), &width, &height);
        return width;
    }
    // `share` is the fraction of the text to the left of the point.
    void addText(const AString& text, const XYZ& point, double share) {
        Owner<GText> node(new GText(text, m_textSize, m_view.getViewScale_()));
        // The text starts to the left of the point by its share: a text 6 wide with share 0.5
        // starts 3 before it.
        node->setCoord(point - share * getWidth(text) * m_right);
        node->setOrientation(m_right, m_up);
        m_graphics->attachSubNode(std::move(node));
    }

    const DatumPlane& m_datum;
    const ADocument* m_doc;
    const DBView& m_view;
    Owner<GRep> m_graphics;
    XYZ m_right, m_up, m_eye;
    XYZ m_along, m_head, m_tail;  // towards the head
    double m_textSize = 0.0;      // on paper
};

template <class Type>
Owner<GRep> drawDatum(const Element& datum, const DBView& view) {
    if (view.getViewType() == ViewType::ThreeD)
        return nullptr;
    // Without a type, the head id is invalid and the plain head is used. The cast to DatumPlane
    // relies on the registrations below, which use this function for levels and grids.
    const auto* type = datum.getDocument()->getElementAs<Type>(datum.getTypeId());
    return DatumDrawer(static_cast<const DatumPlane&>(datum), view).draw(type ? type->getFamilyTagId() : ElementId());
}

const ElementDrawer kLevels(Level::s_GetARunTimeClass(), drawDatum<LevelAttributes>);
const ElementDrawer kGrids(Grid::s_GetARunTimeClass(), drawDatum<GridAttributes>);

}  // namespace
