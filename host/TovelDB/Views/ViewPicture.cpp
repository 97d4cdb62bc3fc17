/*
 * Turns the graphics of a view into flat shapes sorted from back to front, then measures them or
 * writes them as SVG. The constructor reads the frame of the view and, for plans, the distance of
 * the cut plane, then hands the solids and curves of each element to a Painter. For each face or
 * curve the Painter fills one current shape between begin and end, together with a record of its
 * depth. After the last element takeShapes sorts and moves out the shapes, so it can be called
 * only once.
 */
#include "TovelDB/Views/ViewPicture.h"

#include "Formex/CurveTools.h"
#include "Formex/Geometry.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GFilter.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Selvo/CutFaceTags.h"
#include "Selvo/GenericCutterBase.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/PaintOrder.h"
#include "TovelDB/Views/ViewGraphics.h"

#include <algorithm>
#include <cmath>
#include <fstream>

namespace {

// Distances run from the origin along towardsEye, so the larger one is nearer to the eye. The
// vectors have to be of unit length and at right angles for projected lengths and areas to be
// true.
struct Frame {
    XYZ origin, right, up, towardsEye;
    // The default lies beyond any model, so views without a cut plane lose no faces to it.
    double cut = 1e30;  // distance of the cut plane: nothing is seen before it
    UV project(const XYZ& point) const { return UV(vecDot(point - origin, right), vecDot(point - origin, up)); }
};

// Sums the cross products of neighbouring points, which gives twice the area, positive for an
// outline that runs counterclockwise. For the square (0,0), (1,0), (1,1), (0,1) the terms are 0,
// 1, 1 and 0, so the area is 1. An outline that repeats its first point at the end gives the same
// result.
double areaOf(const std::vector<UV>& outline) {
    double twice = 0.0;
    for (size_t i = 0; i < outline.size(); ++i) {
        const UV &a = outline[i], &b = outline[(i + 1) % outline.size()];
        twice += a.u * b.v - a.v * b.u;
    }
    return twice / 2;
}

double areaOf(const ViewPicture::Shape& shape) {  // outlines of holes run the other way round
    double sum = 0.0;
    for (const std::vector<UV>& outline : shape.outlines)
        sum += areaOf(outline);
    // The sign is dropped only after adding up, so that holes are subtracted: an outline of 12
    // with a hole of -2 gives 10, and so does the same face seen mirrored.
    return std::fabs(sum);
}

// Lines lie on the faces that they belong to.
constexpr double kLineLead = 1e-3;

// Entry i of m_shapes and entry i of m_places describe the same shape. m_shape, m_place, m_points
// and the two distances belong to the shape in progress and are meaningless outside begin and end.
// The frame is held by reference and must outlive the painter.
class Painter {
public:
    explicit Painter(const Frame& frame) : m_frame(frame) {}

    // The farthest first; what is cut lies in front of all else.
    std::vector<ViewPicture::Shape> takeShapes() {
        // The pointers are set only now that m_shapes has stopped growing; set earlier, they would
        // dangle as soon as the vector moved its contents.
        for (size_t i = 0; i < m_shapes.size(); ++i)
            m_places[i].outlines = &m_shapes[i].outlines;
        std::vector<int> order = getPaintOrder(m_places);
        // Being stable, the partition keeps the paint order within both groups: if 2 is a cut, the
        // order 2, 0, 1 becomes 0, 1, 2.
        std::stable_partition(order.begin(), order.end(),
                              [&](int i) { return m_shapes[i].kind != ViewPicture::Kind::Cut; });
        std::vector<ViewPicture::Shape> sorted;
        for (const int i : order)
            sorted.push_back(std::move(m_shapes[i]));
        return sorted;
    }

    // A type may have pieces of its own for plans, which end at the cut plane or, where nothing may hide them, above
    // it.
    void paint(ElementId element, const Geometry& solid, const Trf& trf, bool isPiece) {
        for (int i = 0; i < solid.getNumFaces(); ++i) {
            const Face* face = solid.getFace(i);
            const bool isCut = CutFaceTags::contains(face->getTag());
            // Only flat faces can be left out by a single normal; a curved face may look both ways
            // and is kept. Cut faces are kept whichever way they look. A face seen exactly from
            // its edge is dropped too.
            if (!isCut && face->isPlanar() && face->getNumLoops()) {
                XYZ normal = trf.mapVector(face->getNormal(face->getLoop(0)->getUses()[0].start()));
                if (vecDot(normal, m_frame.towardsEye) < 1e-6)
                    continue;  // it looks away
            }
            begin(element, isCut ? ViewPicture::Kind::Cut : ViewPicture::Kind::Face);
            if (face->isPlanar() && face->getNumLoops()) {
                const XYZ point = face->getLoop(0)->getUses()[0].start();
                setPlane(trf.mapPoint(point), trf.mapVector(face->getNormal(point)));
            }
            for (int loop = 0; loop < face->getNumLoops(); ++loop) {
                // Each loop becomes an outline of its own, so holes don't join the outer edge.
                m_points.clear();
                for (const EdgeUse& use : face->getLoop(loop)->getUses())
                    addCurve(*use.edge->convertToCrv(face));
                endOutline(trf);
            }
            // m_farthest is the lowest point of the face, so this holds only for a face of a piece
            // that lies wholly at or above the cut plane. With the cut at 4, a face from 3 to 4
            // remains an ordinary face, while one at 4 becomes a cut.
            if (isPiece && m_farthest > m_frame.cut - 1e-6)
                m_shape.kind = ViewPicture::Kind::Cut;
            // Other faces are left out only if they lie wholly above the cut plane: with the cut
            // at 4, a face from 3 to 6 stays and one from 5 to 6 goes. The area test drops faces
            // that shrink to a line in the projection or have no outline.
            if ((isPiece || m_farthest < m_frame.cut + 1e-6) && areaOf(m_shape) > kVecTolerance)
                end();
        }
    }
    // Curves are not compared with the cut plane. One that yields fewer than two points gets no
    // outline, and end then drops it.
    void paint(ElementId element, const GCurve& curve, const Trf& trf) {
        begin(element, ViewPicture::Kind::Line);
        m_points.clear();
        addCurve(curve);
        endOutline(trf);
        end();
    }

private:
    void begin(ElementId element, ViewPicture::Kind kind) {
        m_shape = ViewPicture::Shape();
        m_shape.elementId = element;
        m_shape.kind = kind;
        m_place = PaintedShape();
        m_place.isLine = kind == ViewPicture::Kind::Line;
        m_isPlane = false;
        // The limits start the wrong way round, so that the first point sets both.
        m_nearest = -1e30;
        m_farthest = 1e30;
    }
    // Solves the plane for its distance towards the eye as at[0] + at[1] * u + at[2] * v. A plane
    // through the origin whose normal has 0.6 to the right and 0.8 towards the eye gives at[1] =
    // -0.75, so at u = 4 it lies 3 behind the origin.
    void setPlane(const XYZ& point, const XYZ& normal) {
        const double towardsEye = vecDot(normal, m_frame.towardsEye);
        // A plane seen from its edge has no single distance at a point, and the divisions below
        // would blow up. The shape then gets its middle distance in end.
        m_isPlane = std::fabs(towardsEye) > 1e-6;
        if (!m_isPlane)
            return;
        m_place.at[0] = vecDot(normal, point - m_frame.origin) / towardsEye;
        m_place.at[1] = -vecDot(normal, m_frame.right) / towardsEye;
        m_place.at[2] = -vecDot(normal, m_frame.up) / towardsEye;
    }
    void addCurve(const GCurve& curve) {
        Arr<XYZ> points;
        // Curves without ends, or that can't be tessellated, add no points.
        if (!curve.isBounded() || tessellateCurve(curve, TessellationTols(), &points))
            return;
        // Neighbouring edges share an end point, which is kept only once.
        for (const XYZ& point : points)
            if (m_points.empty() || vecDist(m_points.back(), point) > kVecTolerance)
                m_points.push_back(point);
    }
    void endOutline(const Trf& trf) {
        std::vector<UV> outline;
        for (const XYZ& point : m_points) {
            const XYZ moved = trf.mapPoint(point);
            // The lead brings a line slightly in front of the face it bounds, which would
            // otherwise be at the same distance and could cover it.
            const double distance =
                vecDot(moved - m_frame.origin, m_frame.towardsEye) + (m_place.isLine ? kLineLead : 0.0);
            m_nearest = std::max(m_nearest, distance);
            m_farthest = std::min(m_farthest, distance);
            outline.push_back(m_frame.project(moved));
            if (m_place.isLine)
                m_place.alongLine.push_back(distance);
        }
        if (outline.size() > 1)
            m_shape.outlines.push_back(std::move(outline));
    }
    void end() {
        if (m_shape.outlines.empty())
            return;
        // Takes the lead of lines off again, so the shape reports its true middle, while the
        // limits in m_place keep the lead for sorting.
        m_shape.distance = (m_nearest + m_farthest) / 2 - (m_place.isLine ? kLineLead : 0.0);
        if (!m_isPlane)
            m_place.at[0] = m_shape.distance;  // round faces count as if they were flat
        m_place.farthest = m_farthest;
        m_place.nearest = m_nearest;
        // Both lists must grow together, because takeShapes uses one index for both.
        m_shapes.push_back(std::move(m_shape));
        m_places.push_back(std::move(m_place));
    }

    const Frame& m_frame;
    std::vector<ViewPicture::Shape> m_shapes;
    std::vector<PaintedShape> m_places;
    ViewPicture::Shape m_shape;
    PaintedShape m_place;
    bool m_isPlane = false;  // a plane that is seen
    std::vector<XYZ> m_points;
    double m_nearest = 0.0, m_farthest = 0.0;
};

// Recognises a filter by a condition on the view direction; one such condition is enough.
bool isForPlans(const GNode* node) {
    if (node->getNodeType() != GNodeType::GFilter)
        return false;
    const auto* filter = static_cast<const GFilter*>(node);
    for (int i = 0; i < filter->getNumConditions(); ++i)
        if (asKindOf<GConditionDir>(filter->getCondition(i)))
            return true;
    return false;
}

void paintNodes(const GNode* root, const GFilterTestData& view, const Trf& base, ElementId element, bool isPiece,
                Painter* painter) {
    Arr<const GNode*> nodes;
    Arr<Trf> trfs;
    parseForGNodes(
        root,
        [&](const GNode* node) -> int {
            // Leaves out nodes with another display code, and filters that don't let this view
            // through.
            if (node->getDisplayCode() != DisplayCode::Normal ||
                (node->getNodeType() == GNodeType::GFilter && !static_cast<const GFilter*>(node)->isGoodView(view)))
                return GNodeSearchAnswer::Skip;
            // A filter on direction is taken whole and painted by a call of its own, which marks
            // its contents as pieces. In that call the filter is the root and must not be taken
            // again, or the recursion would never end.
            const bool isFound =
                asKindOf<Geometry>(node) || asKindOf<GCurve>(node) || (node != root && isForPlans(node));
            return isFound ? GNodeSearchAnswer::Take : GNodeSearchAnswer::Pass;
        },
        &nodes, &trfs);
    for (int i = 0; i < nodes.size(); ++i) {
        // The node's transform applies first, then that of the caller, so nested filters stay in
        // place.
        const Trf trf = base * trfs[i];
        if (const auto* solid = asKindOf<Geometry>(nodes[i]))
            painter->paint(element, *solid, trf, isPiece);
        else if (const auto* curve = asKindOf<GCurve>(nodes[i]))
            painter->paint(element, *curve, trf);
        else
            paintNodes(nodes[i], view, trf, element, true, painter);
    }
}

}  // namespace

ViewPicture::ViewPicture(const DBView* view) {
    Frame frame;
    view->getProjectionPlane(&frame.origin, &frame.right, &frame.up, &frame.towardsEye);
    // Only plans get a cut distance, measured from the frame's origin to the first plane of the
    // cutter.
    if (const Owner<GenericCutterBase> cutter = asKindOf<DBViewPlan>(view) ? view->getConstCutter() : nullptr)
        frame.cut = vecDot(cutter->getPlanes()[0].getOrigin() - frame.origin, frame.towardsEye);
    Painter painter(frame);
    for (const ViewGraphics& drawn : collectViewGraphics(view)) {
        const GFilterTestData shown = view->initGFilterTestData(view->getDocument()->getElement(drawn.m_elementId));
        paintNodes(drawn.m_grep.get(), shown, Trf(), drawn.m_elementId, false, &painter);
    }
    m_shapes = painter.takeShapes();
}

void ViewPicture::getBox(UV* min, UV* max) const {
    *min = *max = UV();
    // The first point replaces both corners, so that a drawing far from (0, 0) isn't stretched to
    // include it.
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
    // Counts faces of pieces that paint has turned into cuts as well as those tagged as cut.
    for (const Shape& shape : m_shapes)
        if (shape.kind == Kind::Cut)
            sum += areaOf(shape);
    return sum;
}

Err ViewPicture::writeSvg(const AString& path) const {
    UV min, max;
    getBox(&min, &max);
    const double pixels = 40.0;  // for a foot
    // The margin is in feet on each side: a drawing of 10 by 8 feet becomes 12 by 10, or 480 by
    // 400 pixels.
    const double margin = 1.0, width = max.u - min.u + 2 * margin, height = max.v - min.v + 2 * margin;
    std::ofstream file(path.c_str());
    file.precision(7);
    file << "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"" << width * pixels << "\" height=\"" << height * pixels
         << "\" viewBox=\"0 0 " << width * pixels << ' ' << height * pixels << "\">\n"
         << "<style>path{stroke:#333;stroke-linejoin:round;fill-rule:evenodd}.face{fill:#fff;stroke-width:1}"
            ".cut{fill:#8a8f98;stroke-width:2.5}.line{fill:none;stroke-width:1}</style>\n"
            "<rect width=\"100%\" height=\"100%\" fill=\"#fff\"/>\n";
    // SVG paints later elements over earlier ones, so the order of m_shapes must be kept.
    for (const Shape& shape : m_shapes) {
        const bool isLine = shape.kind == Kind::Line;
        file << "<path class=\"" << (isLine ? "line" : shape.kind == Kind::Cut ? "cut" : "face") << "\" d=\"";
        for (const std::vector<UV>& outline : shape.outlines) {
            char command = 'M';
            for (const UV& point : outline) {
                // In SVG y grows downwards, so heights are measured from the top of the box.
                file << command << (point.u - min.u + margin) * pixels << ' ' << (max.v - point.v + margin) * pixels;
                command = 'L';
            }
            if (!isLine)
                file << 'Z';
        }
        file << "\"/>\n";
    }
    file << "</svg>\n";
    // The stream remembers earlier errors, so this also reports a file that couldn't be opened.
    return file.flush() ? Err_Success : Err_Failure;
}
