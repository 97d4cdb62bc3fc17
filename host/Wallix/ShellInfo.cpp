/*
 * Finds the wall side that each face of a column continues. getShellInfo collects the column's
 * planar faces in project coordinates, compares them with the walls nearby and records wall and
 * side by face tag. A face belongs to a wall if it lies in one of the wall's faces, or if the two
 * are joined and it protrudes from a side. getShellSideAt then refines the side for single points.
 */
#include "Wallix/ShellInfo.h"

#include "Formex/Edge.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Kernova/Instances/Instance.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementType.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "TovelDB/Search/ElemIter.h"
#include "Wallix/CleanPairGStep.h"
#include "Wallix/VWall.h"

#include <algorithm>
#include <vector>

namespace {

struct PlacedFace {
    int m_tag;
    XYZ m_centre, m_normal;  // in project coordinates, like the corners
    std::vector<XYZ> m_corners;
};

// The instance's own graphics are created after the steps that call this.
std::vector<PlacedFace> findFaces(const Instance& column) {
    // Graphics of the type must be placed with the instance's transformation. The instance's own
    // get the identity, because they are already in project coordinates.
    const bool isOwn = instanceHasOwnGeometry(&column);
    const Element* shown = isOwn ? static_cast<const Element*>(&column) : column.getSymbol();
    Arr<const Geometry*> solids;
    Arr<Trf> trfs;
    if (shown)
        parseForGeometryIn3d(shown->getGRep(), &solids, &trfs, isOwn ? Trf() : column.getTrf());
    std::vector<PlacedFace> faces;
    for (int i = 0; i < solids.size(); ++i)
        for (int j = 0; j < solids[i]->getNumFaces(); ++j) {
            const Face* face = solids[i]->getFace(j);
            XYZ centre, normal;
            if (!face->isPlanar() || face->evaluateAtCenterOfEnvelope(&centre, &normal) != Err_Success)
                continue;
            faces.push_back({face->getTag(), trfs[i].mapPoint(centre), trfs[i].mapVector(normal).unit(), {}});
            Arr<Edge*> edges;
            face->getEdges(&edges);
            for (const Edge* edge : edges)
                for (int end : {0, 1})
                    faces.back().m_corners.push_back(trfs[i].mapPoint(edge->getVertex(end)));
        }
    return faces;
}

// Only the centre of the column's face is tested, not its whole area. The normals must point the
// same way, so a face that lies against the wall from outside doesn't count.
bool liesIn(const PlacedFace& face, const Face* ofWall) {
    const TessEpsCntrl eps;
    UV foot;
    double distance = 0.0;
    return ofWall && ofWall->projectPntToSurf(face.m_centre, &foot, &distance) == Err_Success &&
           std::abs(distance) <= eps.getVertexEps() &&
           vecsAreParallel(face.m_normal, ofWall->getNormal(face.m_centre)) == 1 &&
           ofWall->isPntWithinFace(face.m_centre, eps.getVertexEps());
}

// Measures along the wall face's normal. A point in the plane, within the tolerance, isn't before
// it.
bool isBefore(const XYZ& point, const Face* ofWall) {
    XYZ foot;
    return ofWall && ofWall->projectPntToSurf(point, nullptr, nullptr, &foot) == Err_Success &&
           vecDot(point - foot, ofWall->getNormal(foot)) > TessEpsCntrl().getVertexEps();
}

// Whether the face is vertical and protrudes from the wall on that side.
bool projectsFromWall(const PlacedFace& face, const Face* ofWall) {
    return std::abs(face.m_normal.z) <= kVecTolerance &&
           std::any_of(face.m_corners.begin(), face.m_corners.end(),
                       [&](const XYZ& corner) { return isBefore(corner, ofWall); });
}

}  // namespace

Err getShellInfo(const Element* element, kvo::Map<int, ShellInfo>* shells) {
    shells->clear();
    const auto* column = asKindOf<Instance>(element);
    if (!column || column->getCategoryId() != OST_Columns)
        return Err_InvalidInput;
    const std::vector<PlacedFace> faces = findFaces(*column);
    Outline place;
    for (const PlacedFace& face : faces)
        place.addPoint(face.m_centre);
    // The margin also gives the box some depth if all centres lie in one plane.
    place.addMargin_(TessEpsCntrl().getVertexEps());
    for (ElemIter it(*column->getDocument(), VWall::s_GetARunTimeClass()); !it.isDone(); it.increment()) {
        const auto* wall = static_cast<const VWall*>(it.getElement());
        Outline box;
        if (!wall->getBBox(&box) || !box.intersects(place))
            continue;
        const bool isJoined = CleanPairGStep::cleaningWith(column, wall->getId());
        for (const PlacedFace& face : faces) {
            const auto isAtSide = [&](int side) {
                return liesIn(face, wall->getSideFace_(side)) ||
                       (isJoined && projectsFromWall(face, wall->getSideFace_(side)));
            };
            // Side 0 comes first, so a face that protrudes on both sides is recorded with 0.
            if (isAtSide(0) || liesIn(face, wall->getTopOrBottomEndFace_(true)) ||
                liesIn(face, wall->getTopOrBottomEndFace_(false)))
                shells->insert({face.m_tag, {wall->getId(), 0}});
            else if (isAtSide(1))
                shells->insert({face.m_tag, {wall->getId(), 1}});
        }
    }
    return Err_Success;
}

// A point before neither side, for example on a flush face, gets the recorded side.
int getShellSideAt(const ShellInfo& shell, const VWall& wall, const XYZ& point) {
    for (int side : {0, 1})
        if (isBefore(point, wall.getSideFace_(side)))
            return side;
    return shell.m_side;
}
