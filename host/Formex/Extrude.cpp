// Creates prisms directly from their profile, edge by edge, without the solid kernel.
#include "Formex/BadInput.h"
#include "Formex/Cylinder.h"
#include "Formex/EdgeNames.h"
#include "Formex/GeomEdit.h"
#include "Formex/KernelShapes.h"
#include "Formex/Plane.h"
#include "Formex/Profile.h"
#include "Formex/Solids.h"
#include "Pictal/GArc.h"

namespace {
// What the steps of one extrusion share. extrudeLoops() creates it with start < end and fills in
// the caps; addLoop() then adds one loop per profile loop to each entry of capLoops. Index 0 is
// the bottom and 1 the top.
struct Prism {
    GeomEdit edit;
    XYZ up;             // unit vector from the start to the end
    double start, end;  // along it
    Face* caps[2] = {};
    Arr<EdgeLoop> capLoops[2];

    // Profile points are shifted along `up`: with start 2, end 5 and `up` along z, (1, 0, 0)
    // becomes (1, 0, 2) at the bottom and (1, 0, 5) at the top.
    XYZ bottom(const XYZ& p) const { return p + start * up; }
    XYZ top(const XYZ& p) const { return p + end * up; }
};

// Null stands for a straight side and stays null. Other curves are copied, because the profile
// still uses the original at its own height.
SharedConst<GCurve> moved(const SharedConst<GCurve>& curve, const XYZ& shift) {
    if (!curve)
        return nullptr;
    Owner<GCurve> result = curve->copy();
    result->move(shift);
    return SharedConst<GCurve>(result.release());
}

// The normal points out of the solid; u runs along the profile and v upwards.
SharedConst<Surface> sideSurface(const Prism& prism, const Profile::Side& side, bool* isReversed) {
    *isReversed = false;
    if (!side.curve) {
        // Along x with `up` along z, the normal is x × z = -y. That is the outer side if the
        // material lies to the left of the profile's direction.
        XYZ along = (side.end - side.start).unit();
        return SharedConst<Surface>(new Plane(along, prism.up, vecCross(along, prism.up), prism.bottom(side.start)));
    }
    if (const auto* arc = asKindOf<GArc>(side.curve.get())) {
        *isReversed = vecDot(arc->getNorm(), prism.up) < 0;  // the material is outside the circle
        // The second axis comes from `up` and not from the arc, so the axes are right-handed even
        // for an arc that runs clockwise. Only isReversed tells the two cases apart.
        return SharedConst<Surface>(new Cylinder(prism.bottom(arc->getCenter()), arc->getX(),
                                                 vecCross(prism.up, arc->getX()), prism.up, arc->getRadius()));
    }
    return makeExtrudedSurface(*side.curve, prism.up, prism.start);
}

SharedConst<Surface> capSurface(const Prism& prism, int end, const XYZ& point) {
    // The bottom plane negates both y and the normal, which keeps its axes right-handed while the
    // normal points down and out of the solid.
    XYZ x = getOrientedOrthoVecFrom(prism.up), y = vecCross(prism.up, x);
    return SharedConst<Surface>(end ? new Plane(x, y, prism.up, prism.top(point))
                                    : new Plane(x, -y, -prism.up, prism.bottom(point)));
}

// `faces` holds the side faces of this loop in the order of its sides. The edges added here are
// shared: each one is used once forward and once backward, by two neighbouring faces.
void addLoop(Prism& prism, const Profile::Loop& loop, Arr<Face*>* faces) {
    GeomEdit& edit = prism.edit;
    const int count = int(loop.sides.size());
    Arr<Edge*> uprights;
    // uprights[i] rises from the start of side i. A single closed curve has no corners and
    // therefore none.
    if (count > 1)
        for (const Profile::Side& side : loop.sides)
            uprights.push_back(edit.addEdge(prism.bottom(side.start), prism.top(side.start)));
    Arr<EdgeUse> capUses[2];
    // Sized in advance, because the bottom loop is filled from its end.
    capUses[0].resize(count);
    for (int i = 0; i < count; ++i) {
        const Profile::Side& side = loop.sides[i];
        Edge* low =
            edit.addEdge(prism.bottom(side.start), prism.bottom(side.end), moved(side.curve, prism.start * prism.up));
        Edge* high = edit.addEdge(prism.top(side.start), prism.top(side.end), moved(side.curve, prism.end * prism.up));
        Arr<EdgeLoop> boundary;
        if (count > 1) {
            // Along the bottom, up at the end of the side, back along the top and down at its
            // start. For the last of 4 sides, the upright at its end is number (3 + 1) % 4 = 0.
            boundary.push_back(EdgeLoop({{low, 0}, {uprights[(i + 1) % count], 0}, {high, 1}, {uprights[i], 1}}));
        } else {  // a closed curve: the side face is bounded by two circles
            boundary.push_back(EdgeLoop({{low, 0}}));
            boundary.push_back(EdgeLoop({{high, 1}}));
        }
        GeomEdit::setLoops((*faces)[i], std::move(boundary));
        GeomEdit::updateEnvelope((*faces)[i]);
        // The bottom is seen from below, so its loop visits the sides in reverse order and runs
        // against each edge: of 3 sides, side 0 goes to place 2.
        capUses[0][count - 1 - i] = {low, 1};
        capUses[1].push_back({high, 0});
    }
    for (int end = 0; end < 2; ++end)
        prism.capLoops[end].push_back(EdgeLoop(std::move(capUses[end]), loop.isOuter));
}
}  // namespace

Err extrudeLoops(Geometry* target, const OwnerArr<CurveLoop>& loops, const XYZ& normal, double start, double end) {
    if (!target || !isFinite(normal) || !isFinite(start) || !isFinite(end))
        return badInput("extrudeLoops");
    XYZ up = normal;
    if (vecUnit(&up) || !(std::fabs(end - start) > target->getEpsCntrl().getVertexEps()))
        return Err_InvalidInput;
    // Turning the direction round describes the same prism with start < end: 5 to 2 along `up`
    // becomes -5 to -2 along -up. This happens before the profile is built, as build() takes `up`
    // too.
    if (end < start) {
        up = -up;
        start = -start;
        end = -end;
    }
    Profile profile;
    if (Err err = profile.build(loops, up, target->getEpsCntrl()))
        return err;

    Prism prism{GeomEdit(*target), up, start, end, {}, {}};
    struct SideSurface {
        SharedConst<Surface> surface;
        bool isReversed;
    };
    // All side surfaces are made before the first face is added, so a curve without a usable
    // surface ends the operation with no faces added.
    std::vector<SideSurface> surfaces;
    for (const Profile::Loop& loop : profile.loops)
        for (const Profile::Side& side : loop.sides) {
            bool isReversed = false;
            SharedConst<Surface> surface = sideSurface(prism, side, &isReversed);
            if (!surface)
                return Err_ModelingFailed;
            surfaces.push_back({surface, isReversed});
        }
    // Any point of the profile would do, since it only fixes the height of the cap planes.
    const XYZ& corner = profile.loops[0].sides[0].start;
    for (int i = 0; i < 2; ++i) {  // caps first, because other code expects their ids
        FaceHist history(FaceHistoryKind::SweepCap, i);
        prism.caps[i] = prism.edit.addFace(capSurface(prism, i, corner), false, &history);
    }
    Arr<Arr<Face*>> sides;
    int number = 0;
    for (const Profile::Loop& loop : profile.loops) {
        sides.push_back({});
        for (const Profile::Side& side : loop.sides) {
            // Counts from 1 through all loops, so untagged curves get -2, -3 and so on, apart from
            // the -1 that means no tag.
            ++number;
            // Curves without a tag are identified by their position in the profile.
            FaceHist history(FaceHistoryKind::SweepSide, side.tag != -1 ? side.tag : -1 - number);
            // Relies on both loops visiting the sides in the same order.
            const SideSurface& made = surfaces[number - 1];
            sides.back().push_back(prism.edit.addFace(made.surface, made.isReversed, &history));
        }
    }
    for (int i = 0; i < sides.size(); ++i)
        addLoop(prism, profile.loops[i], &sides[i]);
    // A cap has one loop per profile loop, so its boundary is complete only now.
    for (int i = 0; i < 2; ++i) {
        GeomEdit::setLoops(prism.caps[i], std::move(prism.capLoops[i]));
        GeomEdit::updateEnvelope(prism.caps[i]);
    }
    // Comes last, because edges are named after the faces on both sides.
    finishAndNameEdges(*target);
    return Err_Success;
}
