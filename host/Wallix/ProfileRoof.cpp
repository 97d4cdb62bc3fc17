// Builds a roof body from an open sketch in a vertical plane and answers questions about its
// slopes. makeProfile turns the sketch into mitred lower and upper curves at the roof's height.
// createLayers closes them into one loop and extrudes it between the two m_ends, while the queries
// for inserts and heights search the same curves with vertical lines. A move is split: the part in
// the profile plane goes to the sketch, the part along its normal into m_ends. Tags taken from the
// sketch curves name the side faces, so that the face of a slope can be looked up.
#define A_SOURCE "Wallix\\ProfileRoof"
#include "Wallix/ProfileRoof.h"

#include "Formex/CurveLoop.h"
#include "Formex/CurveTools.h"
#include "Formex/Geometry.h"
#include "Formex/Solids.h"
#include "Kernova/Datums/LevelTie.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/Storeys.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "Kernova/Sketches/SketchUser.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Outline.h"
#include "Ostrel/Validation.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Transactions/FailureDefinition.h"
#include "TovelDB/Transactions/FailureMessage.h"

A_CLASS_DEF(ProfileRoof, RoofBase, A_CREATE)
A_FIELDS(ProfileRoof, 1, A_F(m_ends))

namespace {

// Roofs made by create get the same cell there, so both places must add it.
const Upgrade kLevels("tiePitchedRoofsToLevels", ReleaseVersion::Release11, "51050512-259f-4b41-a8da-f6ea7f74045a",
                      [](ProfileRoof& roof) {
                          roof.addCell(new LevelTie);
                          roof.markAtomTouched(AtomType::Finish);
                      });

// The user may close the outline after the roof was created. Some of these roofs can be built, with layers all round,
// and exist in older documents.
constexpr FailureDefinitionId kClosedOutline{"5C2E1B7A-90D4-4F1B-8B63-2D1C7E5A4F93"};
constexpr FailureDefinitionId kLayersAllRound{"E08B4D26-7C1F-4A95-B3D8-61F5A92C0E74"};
// Both messages show the same text and differ in severity: createGeometry posts the error if no
// body could be built and the warning if one was.
const RegisterFailureDefinition kDefinitions[] = {
    defineFailure(kClosedOutline, FailureSeverity::Error, {"String_Wallix_ClosedProfile", 60508}),
    defineFailure(kLayersAllRound, FailureSeverity::Warning, {"String_Wallix_ClosedProfile", 60508})};

// Compares only the outer ends of the loop, the start of the first curve and the end of the last.
// A single curve never counts as closed.
bool isClosed(const CurveLoop& loop) {
    return loop.getNumCurves() > 1 &&
           vecAlmostEqual(loop.getCurve(0)->getEnd(0), loop.getCurve(loop.getNumCurves() - 1)->getEnd(1));
}

// Faces are named after the curves of the outline: two for each sketch curve, then the ends of the profile.
int lowerTag(int tag) { return 4 * tag; }
// The factor 4 leaves room for the ends of the profile: tag 0 gives 0 and 1, tag 1 gives 4 and 5,
// so 2 and 3 stay free. makeProfile and getFaceIdForInsertImpl must use the same numbers, or the
// faces aren't found.
int upperTag(int tag) { return 4 * tag + 1; }
constexpr int kStartTag = 2, kEndTag = 3;

// The drawn curves in order, and the corresponding curves on top of the layers. A single layer may start above the
// drawn ones.
struct Profile {
    // Both lists have one entry for each curve of the loop, at the same index. createLayers and
    // getFaceIdForInsertImpl rely on this.
    OwnerArr<GCurve> lower;
    OwnerArr<GCurve> upper;
};

// Extends or trims adjacent curves of the upper side to their intersection, which is beyond the drawn corner at a ridge
// and before it at a valley.
bool mitre(GCurve* before, GCurve* after) {
    double paramBefore = 0.0, paramAfter = 0.0;
    XYZ crossing;
    // Curves that meet already, for example after a smooth transition, stay as they are.
    if (vecAlmostEqual(before->getEnd(1), after->getEnd(0)))
        return true;
    if (!intersectCurvesNearPnt(*before, *after, before->getEnd(1), false, false, &crossing, &paramBefore, &paramAfter))
        return false;
    // Only the ends at this corner change. The far ends keep their parameters, so the corner with
    // the curve before stays intact.
    return before->boundCurve(before->getEndParam(0), paramBefore) == Err_Success &&
           after->boundCurve(paramAfter, after->getEndParam(1)) == Err_Success;
}

// Mitres the corner with the last curve before the new one is taken over. A null curve or a corner
// without an intersection fails, and makeProfile then gives up the whole profile.
bool appendMitred(OwnerArr<GCurve>* curves, Owner<GCurve> curve) {
    if (!curve || (!curves->empty() && !mitre((*curves)[curves->size() - 1], curve.get())))
        return false;
    curves->append(std::move(curve));
    return true;
}

// The drawn curves are the underside, and `thickness` and `bottom` are both distances above them.
// For a roof 0.3 thick, createLayers(0.0, 0.1) passes 0.3 and 0.2 and gets the top 0.1. There must
// be exactly one loop. After a failure the profile may be partly filled, so callers don't use it.
Err makeProfile(const Sketch* sketch, double height, double thickness, Profile* profile, double bottom = 0.0) {
    if (!sketch || sketch->getCurveLoops().size() != 1 || thickness <= bottom)
        return Err_Failure;
    const CurveLoop& drawn = *sketch->getCurveLoops()[0];
    // In this direction about the normal, the right side of the curves is up.
    const XYZ way = drawn.getCurve(drawn.getNumCurves() - 1)->getEnd(1) - drawn.getCurve(0)->getEnd(0);
    XYZ normal = sketch->getNorm();
    // For a chord along +x and the normal +y, the cross product is +z and the normal stays; with
    // -y it is -z and the normal is reversed. The layers are thus on top whichever way the outline
    // was drawn.
    if (vecCross(way, normal).z < 0.0)
        normal = -normal;
    for (const GCurve* curve : drawn) {
        Owner<GCurve> lower = curve->copy();
        lower->move({0.0, 0.0, height});
        // This must come before `lower` is raised by `bottom`. In the other order the upper side
        // would be too high by `bottom`.
        Owner<GCurve> upper = lower->offset(thickness, normal);
        if (bottom > kVecTolerance)
            lower = lower->offset(bottom, normal);
        if (!upper || !lower)
            return Err_Failure;
        lower->setTag(lowerTag(curve->getTag()));
        upper->setTag(upperTag(curve->getTag()));
        if (!appendMitred(&profile->lower, std::move(lower)) || !appendMitred(&profile->upper, std::move(upper)))
            return Err_Failure;
    }
    return Err_Success;
}

// The highest intersection of a vertical line through a point with a curve of the profile.
bool findCrossing(const GCurve& curve, const XYZ& along, const XYZ& at, double* param, XYZ* crossing) {
    // Takes away the distance along the extrusion, so that any place along the roof is tested in
    // the plane of the profile. The line extends 1.0 beyond the curve's box at both ends, so it
    // has a length even for a level curve.
    const XYZ foot = at - vecDot(at - curve.getEnd(0), along) * along;
    Outline box;
    curve.addToBBox(&box);
    const GLine upright({foot.x, foot.y, box.getMin().z - 1.0}, {foot.x, foot.y, box.getMax().z + 1.0});
    Arr<double> params;
    Arr<XYZ> points;
    intersectCurves(curve, upright, true, &params, nullptr, &points);
    int highest = -1;
    for (int i = 0; i < points.size(); ++i)
        if (highest < 0 || points[i].z > points[highest].z)
            highest = i;
    if (highest < 0)
        return false;
    *param = params[highest];
    *crossing = points[highest];
    return true;
}

// The highest curve at the position; -1 if there is none or it isn't at all test points.
int findCurveBelow(const OwnerArr<GCurve>& curves, const XYZ& along, const XYZ& at, const Arr<XYZ>* testPoints,
                   double* param, XYZ* crossing) {
    // Only a higher crossing replaces the one found before, so the first of two slopes with
    // exactly the same height is kept.
    int best = -1;
    double other = 0.0;
    XYZ point;
    for (int i = 0; i < curves.size(); ++i)
        if (findCrossing(*curves[i], along, at, &other, &point) && (best < 0 || point.z > crossing->z)) {
            best = i;
            *param = other;
            *crossing = point;
        }
    // Every test point must cross the chosen curve, not just any curve. `param` and `crossing` are
    // already set here, so a caller with test points must look at the result first.
    for (int i = 0; best >= 0 && testPoints && i < testPoints->size(); ++i)
        if (!findCrossing(*curves[best], along, (*testPoints)[i], &other, &point))
            return -1;
    return best;
}

// The ridge, or the middle of a lean-to roof. Elements on a slope keep their distance from it when the slope becomes
// steeper.
XYZ findMiddle(const Sketch& profile) {
    OwnerArr<GCurve> curves;
    Outline box;
    for (int i = 0; i < profile.getNumCurveElems(); ++i) {
        curves.append(profile.getCurveElem(i)->getCurve()->copy());
        curves[i]->addToBBox(&box);
    }
    XYZ middle = box.getCenter();
    double param = 0.0;
    // For a symmetrical gable from x = 0 to x = 10, the vertical line at x = 5 meets the ridge. If
    // no curve is crossed, `middle` stays the centre of the box.
    findCurveBelow(curves, profile.getNorm(), box.getCenter(), nullptr, &param, &middle);
    return middle;
}

}  // namespace

ProfileRoof::ProfileRoof(ADocument* doc, ElementId typeId, Sketch* sketch) : RoofBase(doc, typeId, OST_Roofs, sketch) {}

ProfileRoof* ProfileRoof::create(ADocument* doc, ElementId typeId, Sketch* profile, double start, double end) {
    // The normal of a vertical plane is level, so its z must be about zero. The ends follow the
    // same rules as in setEndParams, because they are stored below without a further check.
    if (!profile || std::fabs(profile->getNorm().z) > kVecTolerance || !DoubleValidation::isLength_(start) ||
        !DoubleValidation::isLength_(end) || start >= end)
        return nullptr;
    OwnerArr<CurveLoop> outline;
    // The loops go into a local list, so that a closed outline is refused before the host is
    // created.
    if (profile->computeCurveLoops(&outline); !outline.empty() && isClosed(*outline[0]))
        return A_WARNED(nullptr, "The outline of a pitched roof is its underside: leave out the line that closes it");
    auto* roof = createHost<ProfileRoof>(doc, typeId, profile);
    if (!roof)
        return nullptr;
    // The sketch is changed only when the roof exists, so a refused sketch doesn't get these
    // settings.
    profile->setMayBeOpen(true);
    profile->countPlacesFrom(findMiddle(*profile));
    roof->m_ends[0] = start;
    roof->m_ends[1] = end;
    roof->addCell(new LevelTie);
    return roof;
}

// All checks come before preTouch, so invalid or equal values leave the roof untouched. Moving,
// mirroring and copying store their ends through this method too.
Err ProfileRoof::setEndParams(double start, double end) {
    if (!DoubleValidation::isLength_(start) || !DoubleValidation::isLength_(end) || start >= end)
        return Err_InvalidInput;
    if (start == m_ends[0] && end == m_ends[1])
        return Err_Success;
    preTouch();
    m_ends[0] = start;
    m_ends[1] = end;
    markAtomTouched(AtomType::TypeInUse);
    return Err_Success;
}

namespace {

// A mirrored roof extends from its profile in the opposite direction, and the profile is rotated.
class ProfileRoofMoveHelper : public SketchUserMoveHelper {
public:
    using SketchUserMoveHelper::SketchUserMoveHelper;

protected:
    Err genericTrfImpl(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms) override {
        return transform(withoutRiseOfLevel(*getElement(), moved, trf), atoms);
    }
    Err transformSketches(const Trf& trf, Arr<Atom>* atoms) override {
        auto* roof = static_cast<ProfileRoof*>(getElement());
        const Sketch* sketch = roof->getSketch();
        // A positive determinant means that nothing is mirrored, so the sketch takes the
        // transformation as it is.
        if (!sketch || !sketch->getSketchPlane() || trf.det() > 0)
            return SketchUserMoveHelper::transformSketches(trf, atoms);
        // Mirroring at the profile plane first makes the whole a transformation without reflection
        // and doesn't move the sketch's points, which lie in that plane. But the normal is
        // reversed, so distances along it change their sign: ends at 2 and 5 become -5 and -2,
        // swapped so that the start stays below the end.
        Trf back;
        back.setMirrorTrf(sketch->getSketchPlane()->getFrame().getOrigin(), sketch->getNorm());
        const Err err = SketchUserMoveHelper::transformSketches(trf * back, atoms);
        // With `atoms`, the call only collects atoms and the ends must not change.
        return err || atoms ? err : roof->setEndParams(-roof->getEndParam(1), -roof->getEndParam(0));
    }
};

}  // namespace

MoveHelper* ProfileRoof::getMoveHelper() { return makeOnce<ProfileRoofMoveHelper>(m_oMoveHelper, this); }

// Splits the vector at the normal of the sketch. With the normal (0, 1, 0) and the vector (1, 2,
// 0), the sketch moves by (1, 0, 0) and both ends increase by 2, so the roof keeps its length.
// With `atoms`, the ends stay and the roof's own atom is added to the list instead.
Err ProfileRoof::move(const double* vector, Arr<Atom>* atoms) {
    Sketch* sketch = getSketch();
    if (isPlaceholder() && (!sketch || sketch->getUserId() != getId()))  // its original's sketch doesn't move
        return Err_Success;
    if (!sketch)
        return Err_Failure;
    const XYZ normal = sketch->getNorm(), way(vector);
    const double along = vecDot(way, normal);
    if (const Err err = sketch->transformSketch(Trf::translation(way - along * normal), atoms))
        return err;
    if (atoms) {
        atoms->push_back(Atom(AtomType::TypeInUse, getId()));
        return Err_Success;
    }
    // The sketch doesn't move, but elements on the roof must.
    sketch->countPlacesFrom(sketch->getPlaceFrame().getOrigin() + along * normal);
    return setEndParams(m_ends[0] + along, m_ends[1] + along);
}

// The cast relies on the call before it, because SketchedHost::makeOtherLikeMe refuses a host of
// another class.
bool ProfileRoof::makeOtherLikeMe(HostObj* other) const {
    return RoofBase::makeOtherLikeMe(other) &&
           static_cast<ProfileRoof*>(other)->setEndParams(m_ends[0], m_ends[1]) == Err_Success;
}

// ---- Shape --------------------------------------------------------------------------------------------------------

Err ProfileRoof::createGeometry(GeomGenerator* generator, Owner<Geometry>* solid, Owner<Geometry>*) const {
    // The body is tried first, because its result decides between error and warning. For an open
    // outline, or while the document is loading, that result is returned without a message.
    const Err err = createLayers(0.0, getThickness(), solid, generator);
    const Sketch* sketch = getSketch();
    if (!sketch || getDocument()->isLoading() || sketch->getCurveLoops().empty() ||
        !isClosed(*sketch->getCurveLoops()[0]))
        return err;
    Owner<FailureMessage> message(new FailureMessage(err ? kClosedOutline : kLayersAllRound));
    message->setRefsToShow(getId());
    getDocument()->postError(std::move(message));
    // The caller gets an empty solid with the success below, as the posted error already tells the
    // user.
    if (err)
        solid->reset(new Geometry);
    return Err_Success;  // no further message is needed
}

// Depths count down from the upper side, but makeProfile counts up from the underside, so both are
// subtracted from the thickness. `from` must be less than `to`, otherwise makeProfile fails.
// `solid` is set only on success.
Err ProfileRoof::createLayers(double from, double to, Owner<Geometry>* solid, GeomGenerator* generator) const {
    double height = 0.0;
    getHeightAboveLevel(&height);
    Profile profile;
    if (const Err err = makeProfile(getSketch(), height, getThickness() - from, &profile, getThickness() - to))
        return err;
    const auto addLine = [](CurveLoop* loop, const XYZ& start, const XYZ& end, int tag) {
        Owner<GCurve> line(new GLine(start, end));
        line->setTag(tag);
        loop->append(std::move(line));
    };
    OwnerArr<CurveLoop> outline;
    outline.append(new CurveLoop);
    const int last = profile.lower.size() - 1;
    for (const GCurve* curve : profile.lower)
        outline[0]->append(curve->copy());
    addLine(outline[0], profile.lower[last]->getEnd(1), profile.upper[last]->getEnd(1), kEndTag);
    // The loop runs along the underside, up at the end, back along the top and down at the start.
    // The upper curves are therefore taken in reverse order and flipped, so that each begins where
    // the one before ended.
    for (int i = last; i >= 0; --i) {
        Owner<GCurve> back = profile.upper[i]->copy();
        back->flip();
        outline[0]->append(std::move(back));
    }
    addLine(outline[0], profile.upper[0]->getEnd(0), profile.lower[0]->getEnd(0), kStartTag);

    Owner<Geometry> body(new Geometry);
    body->setGenerator(generator);
    // The ends are measured along the sketch's own normal, not along the one that makeProfile may
    // have reversed.
    if (const Err err = extrudeLoops(body.get(), outline, getSketch()->getNorm(), m_ends[0], m_ends[1]))
        return err;
    *solid = std::move(body);
    return Err_Success;
}

// Side 0 is the upper side and side 1 the underside. The slope is searched on the upper curves for
// both, and its index also finds the drawn curve whose tag names the face.
int ProfileRoof::getFaceIdForInsertImpl(int side, const XYZ* point, const Arr<XYZ>* testPoints) const {
    const GeomStep* step = getGeomSteps().findGStep(getGeomSteps().firstBRepGStep());
    const Sketch* sketch = getSketch();
    if (!step || !sketch || sketch->getCurveLoops().empty() || side < 0 || side > 1)
        return -1;
    int curve = 0;
    if (point) {
        double height = 0.0, param = 0.0;
        XYZ crossing;
        getHeightAboveLevel(&height);
        Profile profile;
        if (makeProfile(sketch, height, getThickness(), &profile))
            return -1;
        curve = findCurveBelow(profile.upper, sketch->getNorm(), *point, testPoints, &param, &crossing);
        if (curve < 0)
            return -1;
    }
    const int tag = sketch->getCurveLoops()[0]->getCurve(curve)->getTag();
    return step->getFaceId(FaceHist(FaceHistoryKind::SweepSide, side == 0 ? upperTag(tag) : lowerTag(tag)));
}

// Projects vertically to the underside of the highest slope. All test points must be on the same slope.
Err ProfileRoof::projectInsertPosition(const XYZ& position, XYZOut point, XYZOut normal,
                                       const Arr<XYZ>* testPoints) const {
    double height = 0.0;
    getHeightAboveLevel(&height);
    Profile profile;
    if (const Err err = makeProfile(getSketch(), height, getThickness(), &profile))
        return err;
    const XYZ along = getSketch()->getNorm();
    // Measured from the profile plane along its normal, as m_ends are, so the values can be
    // compared directly.
    const double distance = vecDot(position - profile.lower[0]->getEnd(0), along);
    if (distance < m_ends[0] - kVecTolerance || distance > m_ends[1] + kVecTolerance)
        return Err_Failure;
    double param = 0.0;
    XYZ crossing;
    const int below = findCurveBelow(profile.lower, along, position, testPoints, &param, &crossing);
    if (below < 0)
        return Err_Failure;
    if (point)
        point = XYZ(position.x, position.y, crossing.z);
    if (normal) {
        // This is perpendicular to the slope, but its sign depends on the direction of drawing, so
        // it is turned upwards.
        const XYZ outwards = vecCross(profile.lower[below]->getTangent(param, false), along);
        normal = outwards.z < 0.0 ? -outwards : outwards;
    }
    return Err_Success;
}

bool ProfileRoof::getTopAt(const XYZ& place, double* height) const {
    double aboveProfile = 0.0, param = 0.0;
    getHeightAboveLevel(&aboveProfile);
    Profile profile;
    XYZ crossing;
    // makeProfile must come first: it fails without a sketch, so the search after it can use
    // getSketch().
    if (makeProfile(getSketch(), aboveProfile, getThickness(), &profile) ||
        findCurveBelow(profile.upper, getSketch()->getNorm(), place, nullptr, &param, &crossing) < 0)
        return false;
    *height = crossing.z;
    return true;
}
