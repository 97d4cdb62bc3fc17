// Finds the face of a custom-shaped host that an insert sits on, and measures how thick the host
// is there. The faces of an in-place host are read from its type, so points and rays are first
// mapped into the type's coordinates with the inverse of getTrfOfShape, while other hosts are
// searched in model coordinates. Both searches end in chooseFaceForInsert, which scores the hits
// and drops faces that fail a FaceTest. The measurement starts from the face ids kept with the
// insert, samples the outlines of its cuts, casts a line through each sample along the host normal
// and gathers the heights in a HostBand.
#define A_SOURCE "Elem\\FamilyUtil"
#include "Hosting/InsertHostFaces.h"

#include "Formex/CurveLoop.h"
#include "Formex/CurveTools.h"
#include "Formex/FaceTools.h"
#include "Formex/Geometry.h"
#include "Hosting/InplaceHosting.h"
#include "Hosting/InplaceInsertionHelper.h"
#include "Instances/FamilyInstance.h"
#include "Instances/InstanceKinds.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/VecOps.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GLine.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Types/FamilySymbol.h"
#include "Wallix/FaceWall.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();

// An element without graphics gives an empty array, so callers can loop over the result without a
// check.
Arr<const Geometry*> getSolids(const Element& element, ViewDetailLevel::Enum level) {
    Arr<const Geometry*> solids;
    const GFilterTestData in3d(ViewType::ThreeD, nullptr, nullptr, false, level);
    if (const GRep* graphics = element.getGRep())
        parseForGeometry(graphics, in3d, &solids);
    return solids;
}

// ---- The face of an insert -----------------------------------------------------------------------------------------

// Rejects faces that can't have inserts, by their direction relative to the host.
struct FaceTest {
    enum { Any, NotAlong, NotTowards } kind = Any;
    XYZ direction;

    // Both vectors must have unit length, because the dot product is compared with a cosine.
    // NotAlong ignores the sign: a normal 4 degrees off the direction or its opposite (0.9976) is
    // rejected, one 6 degrees off (0.9945) is kept.
    bool rejects(const XYZ& normal) const {
        constexpr double kCosOfFiveDegrees = 0.99619469809174555;
        const double along = vecDot(normal, direction);
        return kind == NotAlong ? std::abs(along) > kCosOfFiveDegrees : kind == NotTowards && along > kVecTolerance;
    }
};

// The line is unbounded, so faces behind the point are hit too. Without a direction the point is
// projected instead, which gives at most one hit, and `fullIntersection` plays no part.
bool meetsFace(const Face& face, const XYZ& point, const XYZ* direction, bool fullIntersection, Arr<UV>* hits) {
    if (direction) {
        const GLine ray = GLine::unbounded(point, *direction);
        return fullIntersection ? intersectFaceWithLine(face, ray, hits) : doesLineIntFaceInOuterBd(face, ray, hits);
    }
    UV uv;
    if (face.projectPntToSurf(point, &uv))
        return false;
    hits->append(uv);
    return true;
}

// The highest score wins: the position along the ray, or the negated distance if there is no ray.
// With direction (0, 0, -1) and hits at z = 10 and z = 0 the scores are -10 and 0, so the face at
// z = 0 is chosen. On a tie the earlier face stays. `uv` is written only when a hit becomes the
// best one, so it is untouched if the result is -1.
int chooseFaceForInsert(const std::vector<const Face*>& faces, const XYZ& point, const XYZ* direction,
                        bool fullIntersection, const FaceTest& test, UV* uv) {
    int best = -1;
    double bestScore = -kInfinity;
    for (const Face* face : faces) {
        Arr<UV> hits;
        if (!meetsFace(*face, point, direction, fullIntersection, &hits))
            continue;
        for (const UV& hit : hits) {
            XYZ at, normal;
            face->evaluate(hit, &at, &normal);
            const double score = direction ? vecDot(at, *direction) : -vecLength(at - point);
            // A rejected hit must not raise `bestScore`, or it would hide an acceptable face with
            // a lower score.
            if (score <= bestScore || test.rejects(normal))
                continue;
            bestScore = score;
            best = face->getTag();
            if (uv)
                *uv = hit;
        }
    }
    return best;
}

// Faces created by the family itself, in the coordinates of the type.
std::vector<const Face*> getFacesOfType(const Element& type, int excluded) {
    std::vector<const Face*> faces;
    for (const Geometry* solid : getSolids(type, ViewDetailLevel::Detailed))
        for (int i = 0; i < solid->getNumFaces(); ++i) {
            const int id = solid->getFace(i)->getTag();
            // A face without a tag is useless here, because the search returns nothing but the
            // tag.
            if (id != -1 && id != excluded &&
                type.getGeomSteps().findGStepType(type.getGeomGeneratorIdFromId(id)) == GStepType::Element)
                faces.push_back(solid->getFace(i));
        }
    return faces;
}

// Floors and ceilings are tested only for the first face, since the second one lies on the
// opposite side and would be rejected. For a floor the direction is reversed: with a placement
// normal of (0, 0, 1) it becomes (0, 0, -1), so a top face scores -1 and is kept, while the
// underside scores 1 and is rejected.
FaceTest getFaceTest(const FamilyInstance& host, const Trf& toType, bool isFirstFace) {
    FaceTest test;
    const ElementId category = host.getCategoryId();
    if (category == OST_Walls)
        test.kind = FaceTest::NotAlong;
    else if (isFirstFace && (category == OST_Ceilings || category == OST_Floors))
        test.kind = FaceTest::NotTowards;
    else
        return test;
    host.getPlacementNormal(&test.direction);
    // Brought back to unit length after mapping, as the limits in FaceTest require.
    test.direction = toType.mapVector(category == OST_Floors ? -test.direction : test.direction).unit();
    return test;
}

}  // namespace

Trf getTrfOfShape(const Element* host) {
    Trf trf;
    if (const auto* instance = asKindOf<FamilyInstance>(host))
        instance->computeTrf(&trf, nullptr, false);
    return trf;
}

int getFaceIdForInsert(const Element* host, const XYZ& point, const XYZ* direction, UV* uv, int excluded,
                       bool fullIntersection) {
    if (const auto* instance = asKindOf<FamilyInstance>(host)) {
        const FamilySymbol* type = instance->getComputedSymbol();
        if (!type)
            return -1;
        const Trf toType = getTrfOfShape(host).invert();
        XYZ ray = direction ? toType.mapVector(*direction) : XYZ();
        // A direction without length can't select a face.
        if (direction && vecUnit(&ray))
            return -1;
        // An `excluded` of -1 means that the first face is wanted; a search for the other side
        // passes the id of the first.
        return chooseFaceForInsert(getFacesOfType(*type, excluded), toType.mapPoint(point), direction ? &ray : nullptr,
                                   fullIntersection, getFaceTest(*instance, toType, excluded == -1), uv);
    }
    const auto* object = asKindOf<HostObj>(host);
    if (!object)
        return -1;
    std::vector<const Face*> faces;
    // The host proposes one face per side. An id that is excluded or doesn't lead to a face is
    // dropped, and the rest compete by score.
    for (int side : {0, 1}) {
        const int id = object->getFaceIdForInsert(side, &point, direction);
        const auto* face = id != -1 && id != excluded ? asKindOf<Face>(object->getGeometryFromId(id)) : nullptr;
        if (face)
            faces.push_back(face);
    }
    // Keeps inserts off the nearly horizontal faces of a face wall, such as a level top or bottom.
    const FaceTest test = asKindOf<FaceWall>(host) ? FaceTest{FaceTest::NotAlong, {0, 0, 1}} : FaceTest();
    return chooseFaceForInsert(faces, point, direction, fullIntersection, test, uv);
}

const Geometry* getGeometryWithGivenFaceId(const Element* element, int faceId) {
    for (const Geometry* solid : element ? getSolids(*element, ViewDetailLevel::Coarse) : Arr<const Geometry*>())
        if (solid->getFaceWithTag(faceId))
            return solid;
    return nullptr;
}

void makeDirHorizontalForWallInsert(const Element* host, XYZ* direction) {
    if (!isFreeFormWall(host))
        return;
    // For example, (0.6, 0, 0.8) becomes (0.6, 0, 0) and then (1, 0, 0). A vertical direction
    // leaves nothing to normalize, so vecUnit fails and the caller's value stays.
    XYZ level(direction->x, direction->y, 0.0);
    if (vecUnit(&level) == Err_Success)
        *direction = level;
}

// ---- The thickness of the host -------------------------------------------------------------------------------------

namespace {

// The point nearest to `point` where a line through it hits the face.
bool findOnFace(const Face& face, const XYZ& point, const XYZ& direction, XYZ* hit) {
    // The line runs both ways from the point, so the nearest hit may lie against `direction`.
    Arr<UV> hits;
    if (!intersectFaceWithLine(face, GLine::unbounded(point, direction), &hits))
        return false;
    double least = kInfinity;
    for (const UV& uv : hits) {
        XYZ at;
        face.evaluate(uv, &at);
        if (const double distance = vecLength(at - point); distance < least) {
            least = distance;
            *hit = at;
        }
    }
    return least < kInfinity;
}

// A point on the outline of a cut. At the start of each curve (`isCorner`) the host must exist.
struct OutlinePoint {
    XYZ at;
    bool isCorner;
};
// A straight edge may tessellate to its two ends only, which would miss a host face that bulges
// between them. Curves with fewer than five points are therefore sampled at 0, 0.25, 0.5, 0.75 and
// 1. A rectangle of four lines then gives 16 points, 4 of them corners. The curves must follow
// each other in a closed loop, because the end point of each is left out.
Err sampleCurveLoop(const CurveLoop& loop, std::vector<OutlinePoint>* points) {
    constexpr int kLeastPoints = 5;
    for (int i = 0; i < loop.getNumCurves(); ++i) {
        const GCurve& curve = *loop.getCurve(i);
        Arr<XYZ> ofCurve;
        if (const Err err = tessellateCurve(curve, TessellationTols(), &ofCurve))
            return err;
        if (ofCurve.size() < kLeastPoints) {
            ofCurve.clear();
            for (int k = 0; k < kLeastPoints; ++k) {
                XYZ point;
                curve.evaluate(double(k) / (kLeastPoints - 1), true, &point);
                ofCurve.append(point);
            }
        }
        for (int k = 0; k + 1 < ofCurve.size(); ++k)  // the last point is the first of the next curve
            points->push_back({ofCurve[k], k == 0});
    }
    return Err_Success;
}

// Collects the heights along the normal where the outlines of all cuts enter and leave the host.
class HostBand {
public:
    // Keeps references to the faces, so they must outlive the band.
    HostBand(const Face& first, const Face& second, const XYZ& normal)
        : m_first(first), m_second(second), m_normal(normal) {}

    Err add(const std::vector<OutlinePoint>& outline, bool facesAgainstNormal) {
        bool isFirst = true;
        for (const OutlinePoint& point : outline) {
            XYZ inFirst, inSecond;
            if (!findOnFace(m_first, point.at, m_normal, &inFirst) ||
                !findOnFace(m_second, point.at, m_normal, &inSecond)) {
                if (point.isCorner)
                    return Err_Failure;
                continue;
            }
            const double a = vecDot(inFirst, m_normal), b = vecDot(inSecond, m_normal);
            // The two faces may be swapped from one outline to the next, but not within an outline.
            const bool isReversed = a > b;
            if (isReversed != m_isReversed && !(isReversed && isFirst))
                return Err_Failure;
            m_isReversed = isReversed;
            isFirst = false;
            // `a` is the height of the first face and `b` that of the second. With a = 0, b = 0.5
            // and an outline at 0.1, the depth is 0.1, or 0.4 if the cut faces against the normal.
            m_depth = std::max(m_depth, std::abs(vecDot(point.at, m_normal) - (facesAgainstNormal ? b : a)));
            // The inner pair narrows to the part that lies inside the host at every sample, while
            // the outer pair widens to its full extent. If two samples enter at 0 and 0.1 and
            // leave at 1.0 and 0.8, the narrow width is 0.8 - 0.1 = 0.7 and the wide one 1.0. A
            // type origin at height 0.5 then has the offset 0.5 - 0.45 = 0.05.
            m_lowest = std::min(m_lowest, std::min(a, b));
            m_low = std::max(m_low, std::min(a, b));
            m_high = std::min(m_high, std::max(a, b));
            m_highest = std::max(m_highest, std::max(a, b));
        }
        return Err_Success;
    }
    bool isEmpty() const { return m_lowest == kInfinity; }
    InsertHostWidths getWidths(double originHeight) const {
        return {m_high - m_low, m_highest - m_lowest, originHeight - 0.5 * (m_high + m_low), m_depth};
    }

private:
    const Face& m_first;
    const Face& m_second;
    const XYZ m_normal;
    bool m_isReversed = false;
    double m_lowest = kInfinity, m_low = -kInfinity, m_high = kInfinity, m_highest = -kInfinity, m_depth = 0.0;
};

}  // namespace

Err getInsertHostWidths(const Element* host, ElementId insertId, InsertHostWidths* widths, const Trf* trf,
                        bool flipped) {
    const auto* hostInstance = asKindOf<FamilyInstance>(host);
    if (!hostInstance && !asKindOf<FaceWall>(host))
        return Err_InvalidInput;
    const auto* insert = host->getDocument()->getElementAs<FamilyInstance>(insertId);
    const FamilySymbol* type = insert ? insert->getComputedSymbol() : nullptr;
    // The element that owns the faces: the type for an in-place host, otherwise the host itself.
    const Element* owner = hostInstance ? hostInstance->getComputedSymbol() : host;
    const InplaceInsertionHelper* kept = insert ? getPlaceInShape(*insert) : nullptr;
    if (!type || !kept || !owner)
        return Err_Failure;
    // Works on a copy, so that finding a missing other face doesn't change what the insert has
    // stored.
    InplaceInsertionHelper place = *kept;
    XYZ origin, normal, placement;
    if (place.getSymbolOriginAndNormal(host, &origin, &normal, &placement) ||
        (place.getOtherFaceId() == -1 && place.recomputeOtherFaceId(host, false)))
        return Err_Failure;
    const auto* first = asKindOf<Face>(owner->getGeometryFromId(place.getFaceId()));
    const auto* second = asKindOf<Face>(owner->getGeometryFromId(place.getOtherFaceId()));
    if (!first || !second)
        return Err_Failure;
    // Levels the normal for walls. The two cross products turn (0.6, 0, 0.8) into (-1, 0, 0), or
    // (1, 0, 0) if exactly one of `flipped` and the mirrored state is set. The sign matters
    // because it decides the sign of the offset. A vertical normal is kept as it is.
    if (isWallFamilyInstance(host) || (!hostInstance && type->getFamilyHostType(0) == FamHost::Wall)) {
        XYZ along = vecCross({0, 0, 1}, normal);
        if (vecUnit(&along) == Err_Success)
            normal = flipped != place.isMirrored() ? -vecCross({0, 0, 1}, along) : vecCross({0, 0, 1}, along);
    }
    const Trf inModel = trf ? *trf : insert->getTrf();
    // Leads from the insert's type through the model to the coordinates of the host's faces.
    const Trf toHost = getTrfOfShape(host).invert() * inModel;
    XYZ typeOrigin;
    type->getOrigin(&typeOrigin);
    const double originHeight = vecDot(toHost.mapPoint(typeOrigin), normal);

    // Without cuts the width is the distance to the second face, tried from the origin and then
    // from the placement point. From height 2.0 to a hit at 1.2 the width is 0.8 and the middle
    // 1.6. If both tries miss, the widths and the offset are 0 and the call still succeeds.
    if (type->getNumCuts() == 0) {
        XYZ hit;
        double width = 0.0, middle = originHeight;
        for (const XYZ& from : {origin, placement}) {
            if (width != 0.0 || !findOnFace(*second, from, normal, &hit))
                continue;
            width = vecLength(hit - from);
            middle = 0.5 * (vecDot(hit, normal) + vecDot(from, normal));
        }
        if (width == 0.0)
            A_WARN("Couldn't determine a width because the ray cast failed");
        *widths = {width, width, originHeight - middle, 0.0};
        return Err_Success;
    }
    HostBand band(*first, *second, normal);
    for (int i = 0; i < type->getNumCuts(); ++i) {
        const CurveLoop* loop = nullptr;
        XYZ direction;
        type->getCut(i, &loop, direction.data(), nullptr);
        // The transform changes the loop in place, so it is applied to a copy and not to the loop
        // of the type.
        const Owner<CurveLoop> outline = loop ? loop->copy() : Owner<CurveLoop>();
        std::vector<OutlinePoint> points;
        if (!outline || outline->transform(toHost) || sampleCurveLoop(*outline, &points) ||
            band.add(points, vecDot(toHost.mapVector(direction), normal) < 0.0))
            return Err_Failure;
    }
    // Reached only if no outline has a curve, since a corner that misses a face has already
    // failed. The widths would be infinite.
    if (band.isEmpty())
        return Err_Failure;
    *widths = band.getWidths(originHeight);
    return Err_Success;
}
