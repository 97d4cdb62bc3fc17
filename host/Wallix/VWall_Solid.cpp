// The solid of a wall, and its faces. Hidden faces run along its sides and centre line from end to end.
#define A_SOURCE "Wallix\\VWall"
#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Kernova/Datums/Level.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GArc.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/EarlierCalls.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Wallix/CompoundStructure.h"
#include "Wallix/HostBodyGStep.h"
#include "Wallix/VWall.h"
#include "Wallix/WallEndGStep.h"

#include <cmath>

namespace {

// Builds the solid and the hidden faces of a wall and finds them again later. createGeometry
// offsets the driving curve to both sides, extrudes the closed outline unless a grid divides the
// wall, and adds hidden faces for the sides, the middle and, if it lies elsewhere, the middle of
// the core. Faces are identified by a history made of a kind and an index, and the lookups ask the
// first BRep step for the id with that history. The tags used for building and for lookup must
// therefore stay the same. Offsets are negative to the left of the curve and positive to the
// right.
constexpr int kEndTag = 2;                   // and 3: the ends in the outline of a wall; 0 and 1 are its sides
// These continue after sides 0 and 1 of kUncutSide. They don't clash with kEndTag, which is used
// with SweepSide.
constexpr int Middle = 2, MiddleOfCore = 3;  // indexes of hidden faces along the wall

}  // namespace

// With insert holes, this finds the side of the solid; without, the hidden side that no opening
// interrupts. The result is -1 if there is no step or `side` isn't 0 or 1, and the latter also
// warns.
static int findSideFaceId(const VWall& wall, int side, bool withInsertHoles) {
    const GeomStep* step = wall.getGeomSteps().findGStep(wall.getGeomSteps().firstBRepGStep());
    if (side < 0 || side > 1)
        A_WARN("A wall has no side of that index");
    if (!step || side < 0 || side > 1)
        return -1;
    return step->getFaceId(withInsertHoles ? FaceHist(FaceHistoryKind::SweepSide, side)
                                           : FaceHist(HostBodyGStep::kUncutSide, side));
}

// Without a face, a dimension would measure from the centre of the wall.
int VWall::getSideFaceId(int side, bool withInsertHoles) const {
    if (!getGeometry())
        EarlierCalls::settle(getDocument());
    return findSideFaceId(*this, side, withInsertHoles);
}

// Uses the uncut side, so the face spans the whole wall even where doors and windows interrupt the
// solid.
const Face* VWall::getSideFace_(int side) const {
    return asKindOf<Face>(getGeometryFromId(findSideFaceId(*this, side, false)));
}

int VWall::getTopOrBottomEndFaceId(bool top, bool, bool) const {
    const GeomStep* step = getGeomSteps().findGStep(getGeomSteps().firstBRepGStep());
    // The bottom cap has index 0 and the top cap 1. addHiddenEnds uses the same names for walls
    // without a solid.
    return step ? step->getFaceId(FaceHist(FaceHistoryKind::SweepCap, top ? 1 : 0)) : -1;
}
const Face* VWall::getTopOrBottomEndFace_(bool top) const {
    return asKindOf<Face>(getGeometryFromId(getTopOrBottomEndFaceId(top)));
}

// A joined end is closed by the face created by the join.
const Face* VWall::getEndFace_(int end) const {
    if (end < 0 || end > 1)
        return nullptr;
    const GeomStep* body = getGeomSteps().findGStep(getGeomSteps().firstBRepGStep());
    // End 0 has tag 2 in the outline and end 1 has tag 3.
    const int square = body ? body->getFaceId(FaceHist(FaceHistoryKind::SweepSide, kEndTag + end)) : -1;
    if (const Face* face = asKindOf<Face>(getGeometryFromId(square)))
        return face;
    // The square end face may have an id but no longer be in the geometry. The join step at that
    // end then finds its own face by the id of the square one.
    for (const GeomStep* step : getGeomSteps().getGList(GStepType::Join))
        if (const auto* join = asKindOf<WallEndGStep>(step); join && join->getEnd() == end)
            return asKindOf<Face>(getGeometryFromId(join->getFaceId(FaceHist(FaceHistoryKind::SewnFace, 0, square))));
    return nullptr;
}

const Face* VWall::getBodyFace(const FaceHist& history) const {
    const GeomStep* step = getGeomSteps().findGStep(getGeomSteps().firstBRepGStep());
    return step ? asKindOf<Face>(getGeometryFromId(step->getFaceId(history))) : nullptr;
}

int VWall::getCenterFaceId_() const {
    const Face* face = getCenterFace_();
    return face ? face->getTag() : -1;
}
const Face* VWall::getCenterFace_() const { return getBodyFace(FaceHist(HostBodyGStep::kUncutSide, Middle)); }

int VWall::getCoreCenterFaceId_() const {
    const Face* face = getBodyFace(FaceHist(HostBodyGStep::kUncutSide, MiddleOfCore));
    // createGeometry adds no face for a core that is centred in the wall, so the centre face
    // stands in for it.
    return face ? face->getTag() : getCenterFaceId_();
}

// Returns how far the middle of the core lies to the right of the wall's middle. For layers of
// 0.1, 0.2 (core) and 0.3 from the exterior, the core runs from 0.1 to 0.3 and its middle is at
// 0.2. The wall's middle is at 0.3, so the result is -0.1, or 0.1 if the wall is flipped.
double VWall::getCoreOffset() const {
    const CompoundStructure* structure = getCompoundStructure_();
    double start = 0.0, end = 0.0, at = 0.0;  // from the exterior side inwards
    for (int i = 0; structure && i < structure->getLayers().size(); ++i) {
        const CompoundLayer& layer = structure->getLayers()[i];
        // Sets the start only until the core has some thickness. Later core layers just move the
        // end, so a layer between two core layers counts as part of the core.
        if (layer.m_isCore && end <= start)
            start = at;
        at += layer.m_width;
        if (layer.m_isCore)
            end = at;
    }
    // Zero if there is no structure or no core layer with a thickness.
    const double toRight = end > start ? 0.5 * (start + end) - 0.5 * at : 0.0;
    return m_isFlipped ? -toRight : toRight;
}

namespace {

const XYZ kUp(0.0, 0.0, 1.0);
constexpr int kFirstHiddenTag = 100;  // for curved hidden sides; the outline uses 0 to 3

void appendCurve(CurveLoop* loop, Owner<GCurve> curve, int tag) {
    curve->setTag(tag);
    loop->append(std::move(curve));
}
void appendLine(CurveLoop* loop, const XYZ& start, const XYZ& end, int tag) {
    appendCurve(loop, Owner<GCurve>(new GLine(start, end)), tag);
}

Face* addRectangle(Geometry* geometry, const XYZ& origin, const XYZ& x, const XYZ& y, const FaceHist& history) {
    CurveLoop loop;
    appendLine(&loop, origin, origin + x, 0);
    appendLine(&loop, origin + x, origin + x + y, 1);
    appendLine(&loop, origin + x + y, origin + y, 2);
    appendLine(&loop, origin + y, origin, 3);
    // The normal is x × y, so swapping the two vectors turns the face round. Neither may have zero
    // length.
    return geometry->addFace(Plane(x.unit(), y.unit(), vecCross(x, y).unit(), origin), loop, &history);
}

// The four ends of a wall divided by a grid. Their depth is fixed, because the wall has no layers.
void addHiddenEnds(Geometry* geometry, const GCurve& curve, double height) {
    constexpr double kDepth = 0.5;
    // `across` points to the left of the wall, and `right` is the bottom corner at its start, 0.25
    // to the right of the curve. For an arc, the ends follow the chord.
    const XYZ start = curve.getEnd(0), along = curve.getEnd(1) - start, up = height * kUp;
    const XYZ across = kDepth * vecCross(kUp, along).unit(), right = start - 0.5 * across;
    // The vectors are ordered so that every face looks outwards. For a wall along +x, `across` is
    // along +y: the start gets -y × z = -x, the end y × z = +x, the bottom y × x = -z and the top
    // x × y = +z.
    for (Face* face : {addRectangle(geometry, right + across, -across, up, {FaceHistoryKind::SweepSide, kEndTag}),
                       addRectangle(geometry, right + along, across, up, {FaceHistoryKind::SweepSide, kEndTag + 1}),
                       addRectangle(geometry, right, across, along, {FaceHistoryKind::SweepCap, 0}),
                       addRectangle(geometry, right + up, along, across, {FaceHistoryKind::SweepCap, 1})})
        if (face)
            face->setDisplayCode(DisplayCode::Hidden);
}

// Covers the full length and height of the wall, regardless of cuts.
bool addHiddenSide(Geometry* geometry, int side, const GCurve& curve, double height) {
    const FaceHist history(HostBodyGStep::kUncutSide, side);
    Face* face = nullptr;
    if (asKindOf<GLine>(&curve)) {
        face = addRectangle(geometry, curve.getEnd(0), curve.getEnd(1) - curve.getEnd(0), height * kUp, history);
    } else {
        CurveLoop loop;
        appendCurve(&loop, curve.copy(), kFirstHiddenTag + side);
        // The extrusion doesn't hand back its face, so it is found by the count: with 2 faces
        // before, the new one has index 2. Any number of new faces other than one counts as
        // failure.
        const int numFaces = geometry->getNumFaces();
        if (extrudeShellFromCurveLoop(geometry, loop, kUp, height) == Err_Success &&
            geometry->getNumFaces() == numFaces + 1) {
            face = geometry->getFace(numFaces);
            // Needs the generator, so createGeometry sets it before adding sides.
            geometry->getGenerator()->updateForFace(face, history);
        }
    }
    if (face)
        face->setDisplayCode(DisplayCode::Hidden);
    return face != nullptr;
}

}  // namespace

Owner<GCurve> VWall::makeSideCurve(int side) const {
    Owner<GCurve> curve = makeCurveBeside(side == 0 ? -0.5 * getWidth() : 0.5 * getWidth());
    // The left side runs backwards so that the outline closes in one direction. It also makes the
    // hidden left side look outwards, like the right one.
    if (curve && side == 0)
        curve->flip();
    return curve;
}

// Null if the driving curve isn't a horizontal line or arc, or is too tightly curved.
Owner<GCurve> VWall::makeCurveBeside(double distance) const {
    const GCurve* curve = getCurve();
    const auto* arc = asKindOf<GArc>(curve);
    // An arc may have its normal up or down, but must lie in a horizontal plane.
    if (!curve || !curve->isValid() || (arc ? !vecsAreParallel(arc->getNorm(), kUp) : !asKindOf<GLine>(curve)))
        return nullptr;
    Owner<GCurve> result = curve->offset(distance, kUp);
    // Shifts the curve to the base of the wall, whatever the height of the driving curve. With the
    // base at 3 and the curve at 0, it rises by 3.
    if (result)
        result->move({0.0, 0.0, getBaseElevation_() - result->getEnd(0).z});
    return result;
}

// On failure, `solid` and `hidden` are left as they were, since both are assigned only at the end.
// On success, `solid` is null for a wall divided by a grid.
Err VWall::createGeometry(GeomGenerator* generator, Owner<Geometry>* solid, Owner<Geometry>* hidden) const {
    const Owner<GCurve> left = makeSideCurve(0), right = makeSideCurve(1);
    const bool isDivided = shouldHaveCGDriver();
    // A width of zero is accepted only for a divided wall, which gets no solid.
    if (!left || !right || (getWidth() <= 0.0 && !isDivided) || !getDocument()->getElementAs<Level>(getBaseLevelId()))
        return Err_Failure;

    // Sides and ends are named after the tags of the outline: 0 and 1 for the sides, 2 and 3 for the ends.
    OwnerArr<CurveLoop> outline;
    // The loop must be appended in this order to be closed. For a wall from x = 0 to 10 with width
    // 2, it runs from (0, -1) to (10, -1), (10, 1), (0, 1) and back.
    outline.append(new CurveLoop);
    appendCurve(outline[0], right->copy(), 1);
    appendLine(outline[0], right->getEnd(1), left->getEnd(0), 3);
    appendCurve(outline[0], left->copy(), 0);
    appendLine(outline[0], left->getEnd(1), right->getEnd(0), 2);

    Owner<Geometry> body(isDivided ? nullptr : new Geometry), sides(new Geometry);
    sides->setGenerator(generator);
    if (body) {
        body->setGenerator(generator);
        // The heights count from the side curves, which are already at the base elevation.
        if (const Err err = extrudeLoops(body.get(), outline, kUp, 0.0, getHeight()))
            return err;
    }
    if (!addHiddenSide(sides.get(), 0, *left, getHeight()) || !addHiddenSide(sides.get(), 1, *right, getHeight()))
        return Err_Failure;
    const Owner<GCurve> middle = makeCurveBeside(0.0);
    if (!middle || !addHiddenSide(sides.get(), Middle, *middle, getHeight()))
        return Err_Failure;
    if (isDivided)
        addHiddenEnds(sides.get(), *middle, getHeight());
    // Unlike the sides and the middle, this face is optional: if its curve or face can't be made,
    // the wall is still created.
    if (const double offset = getCoreOffset(); std::fabs(offset) > kVecTolerance)
        if (const Owner<GCurve> core = makeCurveBeside(offset))
            addHiddenSide(sides.get(), MiddleOfCore, *core, getHeight());
    *solid = std::move(body);
    *hidden = std::move(sides);
    return Err_Success;
}

// Projects horizontally onto the curve and keeps the height. The normal points to the exterior.
Err VWall::projectInsertPosition(const XYZ& position, XYZOut point, XYZOut normal, const Arr<XYZ>*) const {
    const GCurve* curve = getCurve();
    XYZ onCurve;
    double param = 0.0;
    // Takes the height of the curve for the search, so that only the horizontal distance decides
    // which point is closest.
    if (!curve || curve->closestPoint({position.x, position.y, curve->getEnd(0).z}, &onCurve, &param))
        return Err_Failure;
    if (point)
        point = XYZ(onCurve.x, onCurve.y, position.z);
    if (normal) {
        // For a curve along +x, up × tangent is +y, its left. That is the exterior unless the wall
        // is flipped.
        const XYZ toLeft = vecCross(kUp, curve->getTangent(param, false));
        normal = m_isFlipped ? -toLeft : toLeft;
    }
    return Err_Success;
}
