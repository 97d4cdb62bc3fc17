/*
 * Turns the graphics of a view into a flat list of shapes. The constructor hands each element to a
 * Painter; paintNodes searches the element's node tree for solids, curves and texts and calls
 * itself for nested filters that suit the view. The Painter's shapes become the picture. For a
 * sheet, a separate picture is then made of each placed view, scaled, moved into position and
 * appended together with its title, so these shapes follow the sheet's own. The remaining methods
 * measure the finished shapes.
 */
#include "Inkwell/ViewPicture.h"

#include "Formex/Geometry.h"
#include "Inkwell/Painter.h"
#include "Pictal/GCurve.h"
#include "Pictal/GFilter.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GText.h"
#include "Selvo/CutFaceTags.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/ElementDrawer.h"
#include "TovelDB/Views/ViewGraphics.h"
#include "TovelDB/Views/Viewport.h"

#include <algorithm>
#include <cmath>

namespace {

// One direction condition among the filter's conditions is enough.
bool isForPlans(const GNode* node) {
    if (node->getNodeType() != GNodeType::GFilter)
        return false;
    const auto* filter = static_cast<const GFilter*>(node);
    for (int i = 0; i < filter->getNumConditions(); ++i)
        if (asKindOf<GConditionDir>(filter->getCondition(i)))
            return true;
    return false;
}

bool isCutByView(const GShownNode& shown) {
    const auto* solid = asKindOf<Geometry>(shown.m_node);
    // For other nodes `solid` is null, which ends the loop at once.
    for (int i = 0; solid && i < solid->getNumFaces(); ++i)
        if (CutFaceTags::contains(solid->getFace(i)->getTag()))
            return true;
    return false;
}

// Types can have special graphics for plans. They are left out if the view has already cut the element itself.
enum class Pieces { Wanted, Drawn, LeftOut };

void paintNodes(const GNode* root, const GFilterTestData& view, const Trf& base, Pieces pieces, ElementId outerStyle,
                Painter* painter) {
    // The outermost call passes Wanted and decides for the whole element; nested calls receive
    // Drawn or LeftOut and don't decide again.
    Arr<GShownNode> found;
    parseForShownNodes(
        root, view,
        [&](const GNode* node) -> int {
            if (node->getDisplayCode() != DisplayCode::Normal)
                return GNodeSearchAnswer::Skip;
            // In a nested call, the root is itself such a filter. Without the comparison, it would
            // find itself and recurse without end.
            const bool isFound = asKindOf<Geometry>(node) || asKindOf<GCurve>(node) || asKindOf<GTextNode>(node) ||
                                 (node != root && isForPlans(node));
            return isFound ? GNodeSearchAnswer::Take : GNodeSearchAnswer::Pass;
        },
        &found, base);
    // Decided before anything is painted, because the cut solid may come after the filter in the
    // list.
    if (pieces == Pieces::Wanted)
        pieces = std::any_of(found.begin(), found.end(), isCutByView) ? Pieces::LeftOut : Pieces::Drawn;
    const bool isPiece = isForPlans(root);
    const Trf toRoot = base.invert();
    for (const GShownNode& shown : found) {
        const ElementId style = shown.m_gStyleId.isValid() ? shown.m_gStyleId : outerStyle;
        if (!painter->setStyle(style))
            continue;
        if (const auto* solid = asKindOf<Geometry>(shown.m_node)) {
            // Affects solids alone: curves and texts inside a filter for plans are painted even if
            // its solids are left out.
            if (!isPiece || pieces == Pieces::Drawn)
                painter->paint(*solid, shown.m_trf, isPiece);
        } else if (const auto* curve = asKindOf<GCurve>(shown.m_node)) {
            painter->paint(*curve, shown.m_trf);
        } else if (const auto* text = asKindOf<GTextNode>(shown.m_node)) {
            painter->paint(*text, shown.m_trf);
        } else {  // filters work in their own coordinates
            // `view` is in the coordinates of the root, while `m_trf` also includes `base`. If
            // `base` moves by 10 and `m_trf` by 13, the filter is 3 away from the root, so the
            // view moves by -3.
            const GFilterTestData inside = view.transformed((toRoot * shown.m_trf).invert());
            if (static_cast<const GFilter*>(shown.m_node)->isGoodView(inside))
                paintNodes(shown.m_node, inside, shown.m_trf, pieces, style, painter);
        }
    }
}

}  // namespace

static void paintElement(const Element& element, const GRep* graphics, const DBView& view, Painter* painter) {
    painter->begin(element);
    paintNodes(graphics, view.initGFilterTestData(&element), Trf(), Pieces::Wanted, ElementId(), painter);
}

ViewPicture::ViewPicture(const DBView* view) : m_scale(view->getViewScale_()) {
    Painter painter(*view);
    for (const ViewGraphics& drawn : collectViewGraphics(view))
        paintElement(*view->getDocument()->getElement(drawn.m_elementId), drawn.m_grep.get(), *view, &painter);
    m_shapes = painter.takeShapes();
    addViewsOfSheet(*view);
}

// ---- Sheets --------------------------------------------------------------------------------------------------------

// Places the shapes with their origin at the given point of the sheet.
void ViewPicture::addOnPaper(std::vector<Shape> shapes, double scale, const UV& origin) {
    // Applies to positions. Pens keep their weight and patterns with a fixed distance on paper
    // stay as they are, since neither depends on the scale of the view.
    const auto map = [&](const UV& point) { return origin + scale * point; };
    for (Shape& shape : shapes) {
        for (auto* lines : {&shape.outlines, &shape.edges})
            for (std::vector<UV>& line : *lines)
                std::ranges::transform(line, line.begin(), map);
        shape.letterSize *= scale;
        if (shape.fill.growsWithModel) {
            shape.fill.origin = map(shape.fill.origin);
            shape.fill.cell = scale * shape.fill.cell;
            shape.fill.lines.apart *= scale;
        }
        m_shapes.push_back(std::move(shape));
    }
}

void ViewPicture::addViewsOfSheet(const DBView& sheet) {
    for (const Viewport* viewport : Viewport::getAllOnSheet(sheet)) {
        const auto* view = sheet.getDocument()->getElementAs<DBView>(viewport->getDBViewId());
        if (!view)
            continue;
        // Its constructor comes back to this method for the inner view. The box must be read
        // before the shapes are moved out.
        ViewPicture picture(view);
        UV min, max;
        picture.getBox(&min, &max);
        const UV middle(viewport->getMiddle().x, viewport->getMiddle().y);
        // A view at 0.01 on a sheet at 1 is reduced to a hundredth. If its box goes from 0 to 20
        // and the viewport's middle is 1.5, the origin is 1.5 - 0.01 * 10 = 1.4, and the view
        // covers 1.4 to 1.6.
        const double scale = picture.m_scale / m_scale;
        addOnPaper(std::move(picture.m_shapes), scale, middle - 0.5 * scale * (min + max));
        if (const SharedConst<GRep> title = ElementDrawer::find(*viewport)->draw(*viewport, sheet)) {
            Painter painter(sheet);
            paintElement(*viewport, title.get(), sheet, &painter);
            // The title is already in the sheet's size. Its origin is the lower left corner of the
            // placed view's box.
            addOnPaper(painter.takeShapes(), 1.0, middle - 0.5 * scale * (max - min));
        }
    }
}

// ---- The whole picture ---------------------------------------------------------------------------------------------

void ViewPicture::getBox(UV* min, UV* max) const {
    *min = *max = UV();
    // The first point replaces the zeros; otherwise, the box of a picture far from the origin
    // would reach back to it.
    bool isFirst = true;
    for (const Shape& shape : m_shapes)
        for (const std::vector<UV>& outline : shape.outlines)
            for (const UV& point : outline) {
                *min = isFirst ? point : UV(std::min(min->u, point.u), std::min(min->v, point.v));
                *max = isFirst ? point : UV(std::max(max->u, point.u), std::max(max->v, point.v));
                isFirst = false;
            }
}

double ViewPicture::getCutArea() const {
    double sum = 0.0;
    // Layers lie inside a cut that is already counted, so adding them would count their area
    // twice.
    for (const Shape& shape : m_shapes)
        if (shape.kind == Kind::Cut && !shape.isLayer)
            sum += getArea(shape.outlines);
    return sum;
}
