// Stores where an insert sits on a host's face as distances along and across a reference edge, so
// that the position follows the edge when the shape changes. computeInsertLocationFromRays finds
// the face, the edge and two offsets, which recomputeOtherFaceId then needs to find the opposite
// face. Reading runs the other way: an offset becomes face parameters, these are evaluated in the
// coordinates of the face's owner, and getInstanceOriginAndNormal maps the result into the model.
// If the host is an instance, its faces come from its type, so model points are first mapped back
// with the inverse transform.
#define A_SOURCE "Elem\\InplaceInsertionHelper"
#include "Hosting/InplaceInsertionHelper.h"

#include "Formex/EdgeLoop.h"
#include "Formex/FaceTools.h"
#include "Formex/GeomGenerator.h"
#include "Hosting/InsertHostFaces.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Search/ElemDepFunctions.h"
#include "Types/FamilySymbol.h"
#include "Wallix/HostObj.h"

#include <algorithm>
#include <cmath>
#include <limits>

A_RECORD_DEF(InplaceInsertionHelper)
A_FIELDS(InplaceInsertionHelper, 2, A_F(m_offset), A_F(m_placementOffset), A_F(m_faceId), A_F(m_edgeId), A_F(m_face2Id),
         A_F(m_bMirrored),
         // Older versions stored a single position for both.
         A_UPGRADER(2, [](InplaceInsertionHelper& helper, const ClassUpgradeContext&) {
             helper.m_placementOffset = helper.m_offset;
         }))

namespace {

// ---- Faces and edges of a host ---------------------------------------------------------------------------------

// The element that owns the faces of a host. For an instance this is its type.
const Element* getFaceOwner(const Element* host) {
    const auto* instance = asKindOf<FamilyInstance>(host);
    return instance ? instance->getComputedSymbol() : host;
}

// A null owner, the tag -1 and geometry of another class all give null, so callers need just one
// check.
template <class T>
const T* findGeometry(const Element* owner, int tag) {
    return owner && tag != -1 ? asKindOf<T>(owner->getGeometryFromId(tag)) : nullptr;
}

// The face that this one was split off from, or that it replaced; -1 if there is none.
int getParentFaceId(const Element& owner, int faceId) {
    const GeomStep* step = owner.getGeomSteps().findGStep(owner.getGeomGeneratorIdFromId(faceId));
    FaceHist history;
    return step && step->getFaceHistForId(faceId, &history) ? history.getKey(1) : -1;
}

bool descendsFromFace(const Element& owner, const Face* face, int ancestorId) {
    constexpr int kMostGenerations = 100;
    int id = face ? face->getTag() : -1;
    // Starts with the face itself, so a face counts as its own descendant. The limit ends the walk
    // if the history runs in a circle; the answer is then false.
    for (int i = 0; i < kMostGenerations && id != -1; ++i) {
        if (id == ancestorId)
            return true;
        id = getParentFaceId(owner, id);
    }
    if (id != -1)
        A_WARN("Too many iterations when finding the parent face");
    return false;
}

// The face that provides the edge's parameters. After the type was regenerated, another face may have replaced the
// stored one.
const Face* findFaceAtEdge(const Element& owner, const Edge& edge, int faceId) {
    const auto* face = findGeometry<Face>(&owner, faceId);
    if (!face || edge.getSide(face) != -1)
        return face;
    // The edge survives longer than the face's id: of its two neighbours, the one whose history
    // leads back to the stored face takes over.
    for (int side : {0, 1})
        if (descendsFromFace(owner, edge.getFace(side), faceId))
            return edge.getFace(side);
    return nullptr;
}

// ---- Converting between face parameters and distances from the edge -----------------------------------------------

struct EdgeFrame {
    // `along` and `across` are perpendicular unit vectors, with `across` turned to the left of
    // `along`. With start (1, 1), along (0, 1) and across (-1, 0), the parameters (0, 4) measure
    // as 3 along and 1 across.
    UV start, along, across;

    UV measure(const UV& uv) const {
        const double u = uv.u - start.u, v = uv.v - start.v;
        return {u * along.u + v * along.v, u * across.u + v * across.v};
    }
};

// Edge loops of mirrored solids run clockwise.
bool runsClockwise(const EdgeLoop* loop, const Face* face) {
    // Sums the cross products of the edges' ends, which gives twice the signed area; only the sign
    // is used. The corners (0, 0), (0, 1), (1, 1), (1, 0) give -2, so they run clockwise. Curved
    // edges count as their chords, and a missing loop counts as not clockwise.
    double area = 0.0;
    for (int i = 0; loop && i < loop->getNumEdges(); ++i) {
        const UV from = loop->getEdge(i)->getEndUV(0, face), to = loop->getEdge(i)->getEndUV(1, face);
        area += from.u * to.v - to.u * from.v;
    }
    return area < 0.0;
}

Err getEdgeFrame(const Edge& edge, const Face* face, EdgeFrame* frame) {
    // Swaps the ends in a clockwise loop. The face then lies to the left of the edge either way,
    // which is the side that `across` points to, so offsets into the face are positive for
    // mirrored solids too.
    const int first = runsClockwise(face->getFirstLoop(), face) ? 1 : 0;
    const UV start = edge.getEndUV(first, face), end = edge.getEndUV(1 - first, face);
    const double length = std::hypot(end.u - start.u, end.v - start.v);
    // An edge that ends where it starts, such as a full circle, has no direction to measure along.
    // The negation also rejects NaN.
    if (!(length > kVecTolerance))
        return Err_Failure;
    const UV along{(end.u - start.u) / length, (end.v - start.v) / length};
    *frame = {start, along, UV{-along.v, along.u}};
    return Err_Success;
}

Err faceUVFromEdgeOffset(const Element* owner, int faceId, int edgeId, const UV& offset, UV* uv) {
    const auto* edge = findGeometry<Edge>(owner, edgeId);
    const Face* face = edge ? findFaceAtEdge(*owner, *edge, faceId) : nullptr;
    EdgeFrame frame;
    if (!face || getEdgeFrame(*edge, face, &frame))
        return Err_Failure;
    // The inverse of EdgeFrame::measure. This holds because the two directions are perpendicular
    // and have length 1.
    uv->u = frame.start.u + offset.u * frame.along.u + offset.v * frame.across.u;
    uv->v = frame.start.v + offset.u * frame.along.v + offset.v * frame.across.v;
    return Err_Success;
}

int getStepType(const Element& owner, const Edge& edge) {
    return owner.getGeomSteps().findGStepType(owner.getGeomGeneratorIdFromId(edge.getTag()));
}

// Inserts may have shortened the edge. Its uncut length extends to the next original side of the face.
double getUncutLength(const Element& owner, const Edge& edge, const Face& face, const EdgeFrame& frame) {
    const EdgeLoop* loop = face.getFirstLoop();
    // A step of count - 1, taken modulo count, walks the loop backwards: from edge 0 of 4 it
    // visits 3, 2 and 1. The walk thus leaves the edge at the end that `along` points to, also in
    // clockwise loops.
    const int count = loop ? loop->getNumEdges() : 0, step = runsClockwise(loop, &face) ? count - 1 : 1;
    int at = 0;
    while (at < count && loop->getEdge(at) != &edge)
        ++at;
    for (int i = 1; i < count; ++i) {
        const Edge* next = loop->getEdge((at + i * step) % count);
        const UV from = frame.measure(next->getEndUV(0, &face)), to = frame.measure(next->getEndUV(1, &face));
        // Skips the sides of cut-outs, which come from other steps, and sides parallel to the
        // edge, which never meet it. The side is extended as a straight line to v = 0: from (9, 1)
        // to (7, 3) it gives 9 - 1 * (-2 / 2) = 10.
        if (getStepType(owner, *next) == GStepType::Element && std::abs(to.v - from.v) > kVecTolerance)
            return from.u - from.v * (to.u - from.u) / (to.v - from.v);
    }
    // Without such a side, the edge's present far end has to do.
    return std::max(frame.measure(edge.getEndUV(0, &face)).u, frame.measure(edge.getEndUV(1, &face)).u);
}

// Prefers edges of the host's own solid, because their ids are the most stable.
const Edge* chooseReferenceEdge(const Element& owner, const Face& face) {
    const EdgeLoop* loop = face.getFirstLoop();
    const Edge* best = loop ? loop->getFirstEdge() : nullptr;
    // Starts one above the highest type that is accepted, so any edge from Element to FaceSplit
    // beats the default. Lower types win, ties keep the earlier edge, and the search stops at
    // Element because nothing can beat it. If no edge qualifies, the loop's first edge remains.
    int bestType = GStepType::FaceSplit + 1;
    for (int i = 0; loop && i < loop->getNumEdges() && bestType != GStepType::Element; ++i) {
        const Edge* edge = loop->getEdge(i);
        const int type = getStepType(owner, *edge);
        if (type >= GStepType::Element && type < bestType) {
            bestType = type;
            best = edge;
        }
    }
    return best;
}

Err edgeOffsetFromFaceUV(const Element* owner, int faceId, const UV& uv, int* edgeId, UV* offset) {
    const auto* face = findGeometry<Face>(owner, faceId);
    const Edge* edge = face ? chooseReferenceEdge(*owner, *face) : nullptr;
    EdgeFrame frame;
    if (!edge || getEdgeFrame(*edge, face, &frame))
        return Err_Failure;
    *offset = frame.measure(uv);
    *edgeId = edge->getTag();
    return Err_Success;
}

// If the ray hits the face several times, use the point nearest to the previous one.
Err intersectRayWithFace(const Element* host, int faceId, const XYZ& point, const XYZ& direction, UV* uv) {
    const auto* face = findGeometry<Face>(getFaceOwner(host), faceId);
    if (!face)
        return Err_Failure;
    // For an instance, `uv` is input as well as output: it must hold the previous position on the
    // face, which is evaluated to get `near`. For other hosts `near` is the given point and the
    // old `uv` isn't read.
    XYZ from = point, along = direction, near = point;
    if (asKindOf<FamilyInstance>(host)) {
        const Trf toType = getTrfOfShape(host).invert();
        from = toType.mapPoint(point);
        along = toType.mapVector(direction);
        face->evaluate(*uv, &near);
    }
    Arr<UV> hits;
    // A direction without length fails here. The line has no ends, so hits behind the point count
    // as well.
    if (vecUnit(&along) || !intersectFaceWithLine(*face, GLine::unbounded(from, along), &hits))
        return Err_Failure;
    double least = std::numeric_limits<double>::infinity();
    for (const UV& hit : hits) {
        XYZ at;
        face->evaluate(hit, &at);
        // Compares distances along the ray without their sign. If `near` is at 3, hits at 1 and 4
        // are 2 and 1 away, so the one at 4 is used.
        if (const double distance = std::abs(vecDot(at - near, along)); distance < least) {
            least = distance;
            *uv = hit;
        }
    }
    return Err_Success;
}

}  // namespace

// ---- The position on the host ------------------------------------------------------------------------------------

// Callers use the helper of an instance without checking that it has one.
#define A_CHECK_THIS(answer)                                    \
    if (!this) {                                                \
        A_WARN("InplaceInsertionHelper called with NULL this"); \
        return answer;                                          \
    }

// Null arguments leave the stored values as they are. The offsets don't change until
// computeInsertLocationFromRays is called.
void InplaceInsertionHelper::setTargetRays(const XYZ* target, const XYZ* direction, const XYZ* insertPoint) {
    A_CHECK_THIS()
    if (target)
        m_targetPoint = *target;
    if (direction)
        m_direction = *direction;
    if (insertPoint)
        m_insertPoint = *insertPoint;
}

// Moves both points but keeps the direction.
void InplaceInsertionHelper::addToTargetRays(const XYZ& vector) {
    A_CHECK_THIS()
    m_targetPoint = m_targetPoint + vector;
    m_insertPoint = m_insertPoint + vector;
}

// Two rays share one direction. The one through m_insertPoint selects the face, and the one
// through m_targetPoint then has to hit that same face to give m_offset.
Err InplaceInsertionHelper::computeInsertLocationFromRays(const Element* host, bool fullIntersection) {
    A_CHECK_THIS(Err_Failure)
    const Element* owner = getFaceOwner(host);
    UV uv;
    int edgeId = -1;
    m_faceId = -1;
    if (asKindOf<FamilyInstance>(host))
        m_faceId = getFaceIdForInsert(host, m_insertPoint, &m_direction, &uv, -1, fullIntersection);
    else if (const auto* wall = asKindOf<HostObj>(host))
        m_faceId = wall->getFaceIdForInsert(0, &m_insertPoint, &m_direction);
    // The edge id goes into a local variable and is dropped. The second conversion below picks its
    // edge from the same face in the same way, so both offsets are measured from m_edgeId.
    bool isFound =
        m_faceId != -1 && edgeOffsetFromFaceUV(owner, m_faceId, uv, &edgeId, &m_placementOffset) == Err_Success;
    if (isFound) {
        makeDirHorizontalForWallInsert(host, &m_direction);
        isFound = intersectRayWithFace(host, m_faceId, m_targetPoint, m_direction, &uv) == Err_Success &&
                  edgeOffsetFromFaceUV(owner, m_faceId, uv, &m_edgeId, &m_offset) == Err_Success &&
                  recomputeOtherFaceId(host, fullIntersection) == Err_Success;
    }
    if (isFound)
        return Err_Success;
    // Clears the three ids together. Later reads then find no geometry and return an error, even
    // though the offsets may already have new values.
    m_faceId = m_edgeId = m_face2Id = -1;
    return Err_Failure;
}

// Needs a valid face, edge and both offsets, so it comes last when a location is computed. The
// search starts at the placement point but uses the normal at the origin.
Err InplaceInsertionHelper::recomputeOtherFaceId(const Element* host, bool fullIntersection) {
    A_CHECK_THIS(Err_Failure)
    XYZ origin, normal, placement;
    if (const Err err = getInstanceOriginAndNormal(host, &origin, &normal, &placement))
        return err;
    makeDirHorizontalForWallInsert(host, &normal);
    if (asKindOf<FamilyInstance>(host))
        m_face2Id = getFaceIdForInsert(host, placement, &normal, nullptr, m_faceId, fullIntersection);
    else if (const auto* wall = asKindOf<HostObj>(host))
        m_face2Id = wall->getFaceIdForInsert(1, &placement, &normal);
    return m_face2Id == -1 ? Err_Failure : Err_Success;
}

Err InplaceInsertionHelper::getOriginUV(const Element* host, UV* uv) const {
    A_CHECK_THIS(Err_Failure)
    return faceUVFromEdgeOffset(getFaceOwner(host), m_faceId, m_edgeId, m_offset, uv);
}
Err InplaceInsertionHelper::getPlacementOriginUV(const Element* host, UV* uv) const {
    A_CHECK_THIS(Err_Failure)
    return faceUVFromEdgeOffset(getFaceOwner(host), m_faceId, m_edgeId, m_placementOffset, uv);
}
// m_edgeId serves both offsets, although each setter writes just one of them. The edge is chosen
// from the face's geometry alone, so both setters agree on it while that geometry stays the same.
Err InplaceInsertionHelper::setOriginUV(const Element* host, const UV& uv) {
    A_CHECK_THIS(Err_Failure)
    return edgeOffsetFromFaceUV(getFaceOwner(host), m_faceId, uv, &m_edgeId, &m_offset);
}
Err InplaceInsertionHelper::setPlacementOriginUV(const Element* host, const UV& uv) {
    A_CHECK_THIS(Err_Failure)
    return edgeOffsetFromFaceUV(getFaceOwner(host), m_faceId, uv, &m_edgeId, &m_placementOffset);
}

bool InplaceInsertionHelper::projectPointToFace(const Element* host, const XYZ& point, UV* uv) const {
    A_CHECK_THIS(false)
    const auto* face = findGeometry<Face>(getFaceOwner(host), m_faceId);
    // The point is given in the model, but the face is in its owner's coordinates.
    return face && face->projectPntToSurf(getTrfOfShape(host).invert().mapPoint(point), uv) == Err_Success;
}

void InplaceInsertionHelper::slide(const Element* host, const XYZ& step) {
    // Reads both points before writing either, because setOriginUV may change the edge that the
    // placement offset is measured from. The points are projected separately: if one misses the
    // face, its offset stays and the other can still move.
    XYZ origin, normal, placement;
    if (getInstanceOriginAndNormal(host, &origin, &normal, &placement))
        return;
    UV uv;
    if (projectPointToFace(host, origin + step, &uv))
        setOriginUV(host, uv);
    if (projectPointToFace(host, placement + step, &uv))
        setPlacementOriginUV(host, uv);
}

void InplaceInsertionHelper::measureFromOtherEnd(const Element* host) {
    const Element* owner = getFaceOwner(host);
    const auto* edge = findGeometry<Edge>(owner, m_edgeId);
    const Face* face = edge ? findFaceAtEdge(*owner, *edge, m_faceId) : nullptr;
    EdgeFrame frame;
    if (!face || getEdgeFrame(*edge, face, &frame))
        return;
    // The full length is used so that openings which shorten the edge don't shift the result. With
    // a length of 10, offsets of 3 and 4 become 7 and 6. The distance across the edge stays the
    // same.
    const double length = getUncutLength(*owner, *edge, *face, frame);
    m_offset.u = length - m_offset.u;
    m_placementOffset.u = length - m_placementOffset.u;
}

void InplaceInsertionHelper::measureFromOtherEnds(const FamilyInstance& host) {
    ADocument* doc = host.getDocument();
    for (const ElementId id : ElemDepFunctions::getChildren(doc, host.getId())) {
        auto* insert = doc->getElementAs<FamilyInstance>(id);
        // A dependent element needn't be an insert of this host, so its host id is compared too.
        // Inserts without a stored place have nothing to convert.
        if (!insert || insert->getHostId() != host.getId() || !insert->getInplaceInsertionHelper())
            continue;
        insert->preTouch();
        insert->getInplaceInsertionHelperForWrite()->measureFromOtherEnd(&host);
    }
}

Err InplaceInsertionHelper::getSymbolOriginAndNormal(const Element* host, XYZOut origin, XYZOut normal,
                                                     XYZOut placementOrigin) const {
    A_CHECK_THIS(Err_Failure)
    const Element* owner = getFaceOwner(host);
    const auto* edge = findGeometry<Edge>(owner, m_edgeId);
    // The parameters below are computed on the face found through the edge. They must be evaluated
    // on that same face, not on the one stored in m_faceId, which may have been replaced.
    const Face* face = edge ? findFaceAtEdge(*owner, *edge, m_faceId) : nullptr;
    UV uv, placementUV;
    if (!face || getOriginUV(host, &uv) || (placementOrigin && getPlacementOriginUV(host, &placementUV)))
        return Err_Failure;
    face->evaluate(uv, origin, normal);
    if (placementOrigin)
        face->evaluate(placementUV, placementOrigin);
    return Err_Success;
}

Err InplaceInsertionHelper::getInstanceOriginAndNormal(const Element* host, XYZOut origin, XYZOut normal,
                                                       XYZOut placementOrigin) const {
    A_CHECK_THIS(Err_Failure)
    XYZ point, direction, placement;
    // The placement is requested only if the caller wants it, so a failure there can't spoil the
    // other two results. Outputs are written after everything has succeeded.
    if (const Err err =
            getSymbolOriginAndNormal(host, &point, &direction, placementOrigin ? XYZOut(&placement) : nullptr))
        return err;
    const Trf trf = getTrfOfShape(host);
    if (origin)
        origin = trf.mapPoint(point);
    // A direction is mapped without the translation, unlike the two points.
    if (normal)
        normal = trf.mapVector(direction);
    if (placementOrigin)
        placementOrigin = trf.mapPoint(placement);
    return Err_Success;
}
