/*
 * Answers point, line, area and triangle queries on a face through the kernel's own version of it.
 * Each KernelTwin query takes the lock and then calls follow, which returns the cached Data or
 * rebuilds it if the surface, the orientation or a side differs. The intersectors, the last
 * measure and the triangles are added to that Data when first needed, so a rebuild discards them
 * together. getTriangles is the entry for callers that have just a face: it finds the twin through
 * the surface and absorbs kernel exceptions, which the other queries pass on.
 */
#include "Formex/KernelTwin.h"

#include "Formex/KernelModel.h"
#include "Formex/KernelShapes.h"
#include "Formex/KernelSurface.h"
#include "Pictal/GCurve.h"
#include "Pictal/GLine.h"

#include <BRepClass_FaceClassifier.hxx>
#include <BRepGProp.hxx>
#include <BRepGProp_Domain.hxx>
#include <BRepGProp_Face.hxx>
#include <BRepGProp_Vinert.hxx>
#include <BRepMesh_IncrementalMesh.hxx>
#include <BRepTools.hxx>
#include <BRep_Tool.hxx>
#include <GProp_GProps.hxx>
#include <GeomAPI_ProjectPointOnSurf.hxx>
#include <Geom_Surface.hxx>
#include <IntCurvesFace_Intersector.hxx>
#include <Poly_Triangulation.hxx>
#include <TopoDS.hxx>
#include <gp_Lin.hxx>

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

namespace {
constexpr double kOffSurface = 1e-3;  // points on a face may be this far from it

// A part of a loop. Shared curves are immutable, so the same curve means the same shape.
struct Side {
    // loop is the index i for an outer loop and -1 - i for an inner one, so an outer loop followed
    // by two holes gives 0, -2, -3. A loop that changes its role therefore counts as a change of
    // the face.
    int loop, side;
    XYZ start, end;
    SharedConst<GCurve> curve;
    friend bool operator==(const Side&, const Side&) = default;
};

std::vector<Side> sidesOf(const Face& face) {
    std::vector<Side> sides;
    for (int i = 0; i < face.getNumLoops(); ++i)
        for (const EdgeUse& use : face.getLoop(i)->getUses())
            sides.push_back({face.getLoop(i)->isOuter() ? i : -1 - i, use.side, use.start(), use.end(),
                             use.edge->getSharedCurve()});
    return sides;
}
}  // namespace

struct KernelTwin::Data {
    opencascade::handle<Geom_Surface> surface;
    bool isReversed;
    std::vector<Side> sides;
    std::vector<TopoDS_Face> pieces;
    std::vector<std::unique_ptr<IntCurvesFace_Intersector>> intersectors;  // created on first use
    std::optional<std::pair<XYZ, FaceMeasure>> measure;                    // for the last requested origin
    std::vector<Triangle> triangles;                                       // created on first use
};

KernelTwin::KernelTwin() = default;
KernelTwin::~KernelTwin() = default;

KernelTwin::Data& KernelTwin::follow(const Face& face) {
    // Handles compare by identity, so the cache is hit only while toKernel returns the same object
    // for the surface.
    const opencascade::handle<Geom_Surface> surface = toKernel(*face.getSurface());
    std::vector<Side> sides = sidesOf(face);
    if (m_data && m_data->surface == surface && m_data->isReversed == face.isReversed() && m_data->sides == sides)
        return *m_data;
    // Dropped before the conversion, which can throw. m_data is then null, and the next query
    // starts afresh.
    m_data.reset();
    const KernelModel model(face);
    // The four empty values are pieces, intersectors, measure and triangles, in field order.
    // Pieces are filled just below, the others by the queries that use them.
    m_data.reset(new Data{surface, face.isReversed(), std::move(sides), {}, {}, {}, {}});
    for (const TopoDS_Shape& piece : model.getShapesOfFace(0))
        m_data->pieces.push_back(TopoDS::Face(piece));
    return *m_data;
}

// The pieces are asked in turn, and the first one that has the point inside or on its boundary
// decides.
PointInFace::Enum KernelTwin::classify(const Face& face, const XYZ& point, double eps) {
    const std::lock_guard guard(m_lock);
    for (const TopoDS_Face& piece : follow(face).pieces) {
        // The kernel finds the nearest point of the piece's surface, which can be on the other side of a ball.
        double low[2], high[2], u = 0, v = 0;
        BRepTools::UVBounds(piece, low[0], high[0], low[1], high[1]);
        GeomAPI_ProjectPointOnSurf foot(gp_Pnt(point.x, point.y, point.z), m_data->surface, low[0], high[0], low[1],
                                        high[1], eps);
        // Without a foot there is no distance to ask for, so the count is tested first. A point
        // too far from the surface can still belong to another piece.
        if (!foot.NbPoints() || foot.LowerDistance() > kOffSurface)
            continue;
        foot.LowerDistanceParameters(u, v);
        // The classifier works in the parameter plane of the piece, hence the foot's u and v
        // instead of the point itself.
        const BRepClass_FaceClassifier classifier(piece, gp_Pnt2d(u, v), eps);
        if (classifier.State() == TopAbs_IN || classifier.State() == TopAbs_ON)
            return classifier.State() == TopAbs_IN ? PointInFace::Inside : PointInFace::OnBoundary;
    }
    return PointInFace::Outside;
}

FaceMeasure KernelTwin::measure(const Face& face, const XYZ& origin) {
    const std::lock_guard guard(m_lock);
    Data& data = follow(face);
    // Only one origin is remembered, so callers that alternate between two origins compute
    // everything anew each time.
    if (data.measure && data.measure->first == origin)
        return data.measure->second;
    FaceMeasure measure;
    // For a whole shape, the kernel chooses its own origin, so each piece is measured separately.
    for (const TopoDS_Face& piece : data.pieces) {
        GProp_GProps area;
        BRepGProp::SurfaceProperties(piece, area, 1e-9);
        measure.area += std::fabs(area.Mass());
        BRepGProp_Face surface(piece);
        BRepGProp_Domain bounds(piece);
        // This is the signed volume between the piece and the origin. The values of a solid's
        // faces add up to its volume only if all are measured from the same origin.
        measure.volume += BRepGProp_Vinert(surface, bounds, gp_Pnt(origin.x, origin.y, origin.z), 1e-9).Mass();
    }
    data.measure = {origin, measure};
    return measure;
}

std::vector<Triangle> KernelTwin::triangulate(const Face& face) {
    const std::lock_guard guard(m_lock);
    Data& data = follow(face);
    // An empty list means not yet created, so a face that yields no triangles is meshed again on
    // each call.
    if (!data.triangles.empty())
        return data.triangles;
    IMeshTools_Parameters fineness;
    // This is 10 degrees. Deflection applies to the edges of the face and DeflectionInterior to
    // the area between them.
    fineness.Angle = std::numbers::pi / 18;
    fineness.Deflection = 0.005;
    fineness.DeflectionInterior = 0.02;
    const std::vector<double> poles = face.getSurface()->getPoles();
    std::vector<Triangle> triangles;
    for (const TopoDS_Face& piece : data.pieces) {
        // The mesh is stored in the piece itself, from where it is read back below.
        BRepMesh_IncrementalMesh(piece, fineness);
        TopLoc_Location place;
        const opencascade::handle<Poly_Triangulation> mesh = BRep_Tool::Triangulation(piece, place);
        if (mesh.IsNull())
            throw Standard_Failure("A face without triangles");
        for (int i = 1; i <= mesh->NbTriangles(); ++i) {
            int nodes[3];
            mesh->Triangle(i).Get(nodes[0], nodes[1], nodes[2]);
            // The mesh follows the surface and ignores the orientation of the piece. Swapping two
            // corners, (1, 2, 3) to (1, 3, 2), turns the triangle over.
            if (piece.Orientation() == TopAbs_REVERSED)
                std::swap(nodes[1], nodes[2]);
            Triangle& triangle = triangles.emplace_back();
            for (const int corner : {0, 1, 2}) {
                const gp_Pnt point = mesh->Node(nodes[corner]);
                triangle[corner].point = {point.X(), point.Y(), point.Z()};
            }
            const XYZ& start = triangle[0].point;
            XYZ across = vecCross(triangle[1].point - start, triangle[2].point - start);
            vecUnit(&across);
            for (const int corner : {0, 1, 2}) {
                const gp_Pnt2d uv = mesh->UVNode(nodes[corner]);
                XYZ& normal = triangle[corner].normal;
                face.evaluate({uv.X(), uv.Y()}, nullptr, &normal);
                // Poles are values of v, at which a whole row of the surface shrinks to a point.
                const auto isHere = [&](double pole) { return std::fabs(uv.Y() - pole) < 1e-6; };
                // 0.9 is the cosine of about 26 degrees. At a smooth pole the surface normal
                // nearly agrees with the flat triangle and is kept. At a tip it doesn't, and the
                // normal is cleared.
                if (vecDot(normal, across) < 0.9 && std::ranges::any_of(poles, isHere))
                    normal = {};  // the tip of a cone, not the pole of a ball
            }
        }
    }
    return data.triangles = std::move(triangles);
}

// An empty result can mean another kind of surface or a kernel failure; the caller can't
// distinguish them.
std::vector<Triangle> getTriangles(const Face& face) {
    try {
        if (const auto* surface = asKindOf<KernelSurface>(face.getSurface()))
            return surface->getTwin().triangulate(face);
    } catch (const Standard_Failure&) {
    }
    return {};
}

std::vector<double> KernelTwin::cross(const Face& face, const GLine& line) {
    const std::lock_guard guard(m_lock);
    Data& data = follow(face);
    if (data.intersectors.empty())
        for (const TopoDS_Face& piece : data.pieces)
            data.intersectors.push_back(std::make_unique<IntCurvesFace_Intersector>(piece, 1e-7));
    const XYZ &start = line.getOrigin(), &along = line.getDirection();
    std::vector<double> params;
    for (const auto& intersector : data.intersectors) {
        // gp_Dir normalises the direction, so the parameters are lengths from the line's origin,
        // negative behind it. They are appended piece by piece, neither sorted overall nor freed
        // of duplicates.
        intersector->Perform(gp_Lin(gp_Pnt(start.x, start.y, start.z), gp_Dir(along.x, along.y, along.z)), -RealLast(),
                             RealLast());
        for (int i = 1; intersector->IsDone() && i <= intersector->NbPnt(); ++i)
            params.push_back(intersector->WParameter(i));
    }
    return params;
}
