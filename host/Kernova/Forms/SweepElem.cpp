/*
 * Sweeps the loops of a profile sketch along a path sketch and keeps the two together when the
 * form is moved, copied or deleted. The solid starts where the profile's plane crosses the path at
 * a right angle; findCrossing looks for this place once when the form is created and again at each
 * build of the solid. The planes of the ends aren't stored, but derived from the path and
 * m_endAxes. Moves arrive through SweepMoveHelper or move() and must reach both sketches, or the
 * profile no longer fits the path.
 */
#include "Kernova/Forms/SweepElem.h"

#include "Formex/CurveLoop.h"
#include "Formex/CurveTools.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Formex/Solids.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "Kernova/Sketches/SketchUser.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Outline.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"

A_CLASS_DEF(SweepElem, GenSweep, A_CREATE)
A_FIELDS(SweepElem, 1, A_F(m_pathSketchId), A_F(m_endAxes))

namespace {
const Upgrade kEndAxes("keepAxesOfSweepEnds", ReleaseVersion::Release11, "c4a7d1f6-83b2-4e59-9d0c-6f21b7e85a3d",
                       [](SweepElem& sweep) { sweep.keepFormerEndAxes(); });

// Finds where the plane of the profile crosses the path at a right angle. On a closed path there are two such places,
// and the nearer one counts. If a parameter tilts the path, it must also tilt the plane of the profile.
bool findCrossing(const Arr<const GCurve*>& path, const Sketch& profile, int* curve, double* param) {
    Plane plane;
    profile.getSketchPlane()->getPlane(&plane);
    Outline outline;
    for (int i = 0; i < profile.getNumCurveElems(); ++i)
        profile.getCurveElem(i)->getCurve()->addToBBox(&outline);
    // The centre of the bounding box stands for the profile when distances are compared, so the
    // profile needn't be on the path itself.
    const XYZ middle = 0.5 * (outline.getMin() + outline.getMax());
    // Negative means that no crossing was found yet. In that case curve and param keep the
    // caller's values.
    double nearest = -1;
    for (int i = 0; i < path.size(); ++i) {
        Arr<double> params;
        intersectSurfWithCurve(plane, *path[i], true, true, &params);
        for (double at : params) {
            const double distance = vecDist(path[i]->getPoint(at, false), middle);
            // A later crossing must be nearer by at least 1e-6 to win. If two curves meet in the
            // plane, both report the same point: with 5.0 stored, a second 5.0 is more than
            // 4.999999 and is skipped, so the first curve is kept despite rounding.
            if ((nearest >= 0 && distance > nearest - 1e-6) ||
                !vecsAreParallel(path[i]->getTangent(at, false), plane.getNorm()))
                continue;
            nearest = distance;
            *curve = i;
            *param = at;
        }
    }
    return nearest >= 0;
}
}  // namespace

SweepElem* SweepElem::create(ADocument* doc, Sketch* path, Sketch* profile, bool isVoid) {
    // A sketch can serve one form at a time. The profile's plane is checked here because
    // findCrossing uses it without a check.
    if (!path || !profile || path == profile || path->isUsed() || profile->isUsed() || !profile->getSketchPlane())
        return nullptr;
    Arr<const GCurve*> curves;
    for (int i = 0; i < path->getNumCurveElems(); ++i)
        curves.push_back(path->getCurveElem(i)->getCurve());
    int curve = 0;
    double param = 0.0;
    if (!findCrossing(curves, *profile, &curve, &param))
        return nullptr;
    // Nothing has been changed up to here, so a null result leaves the document and both sketches
    // as they were. The sketches store the id of the form, so it is added to the document first.
    auto* form = new SweepElem(doc, path->getId(), profile->getId(), isVoid);
    doc->addElement(form);
    path->setMayBeOpen(true);
    path->setUser(form->getId());
    profile->setUser(form->getId());
    return form;
}

// Null outside a document or if the id doesn't lead to a sketch, so callers must check the result.
Sketch* SweepElem::getPathSketch() const {
    return getDocument() ? getDocument()->getElementAs<Sketch>(m_pathSketchId) : nullptr;
}

Err SweepElem::createGeometry(GeomGenerator* generator, Owner<Geometry>* out) const {
    const Sketch* path = getPathSketch();
    const Sketch* profile = getSketch();
    // The path must be exactly one loop, open or closed, while the profile may have several, for
    // instance for holes.
    if (!path || !profile || path->getCurveLoops().size() != 1 || profile->getCurveLoops().empty() ||
        !profile->getSketchPlane())
        return Err_Failure;
    const CurveLoop& way = *path->getCurveLoops()[0];
    Arr<const GCurve*> curves;
    for (int i = 0; i < way.getNumCurves(); ++i)
        curves.push_back(way.getCurve(i));
    int curve = 0;
    double param = 0.0;
    // The crossing is searched again instead of being stored, since either sketch may have
    // changed. Here the index refers to the curves of the loop, as createSweptSolid needs it;
    // create() counts the sketch's curve elements.
    if (!findCrossing(curves, *profile, &curve, &param))
        return Err_Failure;
    Owner<Geometry> solid(new Geometry);
    solid->setGenerator(generator);
    const Err err = createSweptSolid(solid.get(), way, curve, param, profile->getCurveLoops());
    // The caller's solid is replaced only if the sweep succeeded.
    if (err == Err_Success)
        *out = std::move(solid);
    return err;
}

// ---- Faces ----------------------------------------------------------------------------------------------------------

int SweepElem::getSideFaceId(int profileTag) const {
    // Side faces are found by their history: the tag of the profile curve together with that of
    // the path curve. The result is -1 while there is no step or no solved path.
    const GeomStep* step = getGeomSteps().findGStep(getGeomSteps().firstBRepGStep());
    const Sketch* path = getPathSketch();
    return step && path && !path->getCurveLoops().empty()
               ? step->getFaceId(FaceHist(kSideFaceKind, profileTag, path->getCurveLoops()[0]->getCurve(0)->getTag()))
               : -1;
}

// The ends are perpendicular to the ends of the path. Their axes move, flip and tilt with the path.
void SweepElem::getEndPlane(int end, Plane* plane) const {
    const Sketch* path = getPathSketch();
    if (!path || path->getCurveLoops().empty())
        return;  // not regenerated yet
    const CurveLoop& way = *path->getCurveLoops()[0];
    const GCurve* curve = way.getCurve(end == 0 ? 0 : way.getNumCurves() - 1);
    // Tangents run along the path, so the one at the start is reversed to point out of the solid.
    const XYZ outwards = end == 0 ? -curve->getTangent(end) : curve->getTangent(end);
    // The axes are chosen in coordinates that move with the path and are then mapped back, so they
    // turn with it instead of being picked anew for each direction. If motion is a shift by (10,
    // 0, 0), an end at (12, 0, 0) is treated as (2, 0, 0) and returns to (12, 0, 0).
    const Trf motion = path->getPlaceFrame() * m_endAxes, back = motion.invert();
    plane->setArbitraryPlane(back.mapVector(outwards), back.mapPoint(curve->getEnd(end)));
    *plane = Plane(motion * plane->getFrame());
}

// In older files, end axes didn't tilt. This keeps elements in place that are on the ends of a tilted sweep.
void SweepElem::keepFormerEndAxes() {
    const Sketch* path = getPathSketch();
    if (!path || !path->getSketchPlane())
        return;
    preTouch();
    // With this value the place frame cancels out in getEndPlane, which leaves just the motion in
    // the plane. Later changes of the frame do take effect.
    m_endAxes = path->getPlaceFrame().invert() * path->getMotionInPlane();
}

// Both ends depend on the same path, so the number of the end doesn't matter.
void SweepElem::addEndAtoms(int, Arr<Atom>* atoms) const { atoms->push_back(Sketch::getResultAtom(m_pathSketchId)); }
void SweepElem::addSolidParents(Arr<Atom>* atoms) const { addEndAtoms(0, atoms); }

Err SweepElem::transformForm(const Trf& trf, Arr<Atom>* atoms) {
    Sketch* path = getPathSketch();
    // The path goes first; if it can't be transformed, the base class isn't called.
    const Err err = path ? path->transformSketch(trf, atoms) : Err_Failure;
    return err ? err : GenSweep::transformForm(trf, atoms);
}

// The path stays in its plane, so vertical movement applies to the profile only.
Err SweepElem::move(const double* vector, Arr<Atom>* atoms) {
    Sketch* path = getPathSketch();
    if (!path)
        return Err_Failure;
    const XYZ way(vector), normal = path->getNorm();
    // For the vector (3, 0, 2) and the normal (0, 0, 1), the path moves by (3, 0, 0) and the
    // profile by (3, 0, 2).
    const Err err = path->transformSketch(Trf::translation(way - vecDot(way, normal) * normal), atoms);
    return err ? err : GenSweep::transformForm(Trf::translation(way), atoms);
}

namespace {

// If a sketch's plane is moved as well, the sketch moves with its plane; the other sketch is moved separately.
class SweepMoveHelper : public SketchUserMoveHelper {
public:
    using SketchUserMoveHelper::SketchUserMoveHelper;

protected:
    Err genericTrfImpl(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms) override {
        const auto* form = static_cast<const SweepElem*>(getElement());
        Sketch *path = form->getPathSketch(), *profile = form->getSketch();
        XYZ way = trf.getOrigin();
        // The arguments hold pointers to trf and to the data of way, so both must outlive the
        // calls of isWithPlane.
        SuppressGenTrfArgs args;
        args.trf = &trf;
        args.moveVector = trf.isTranslation() ? way.data() : nullptr;
        // A profile that is carried along by its plane must not be transformed a second time, so
        // only the path is handled here. The last line does the reverse for a path that moves with
        // its plane.
        if (path && isWithPlane(profile, moved, args)) {
            const XYZ normal = path->getNorm();  // the path stays in its plane; only the profile rises
            return path->transformSketch(
                trf.isTranslation() ? Trf::translation(way - vecDot(way, normal) * normal) : trf, atoms);
        }
        return profile && isWithPlane(path, moved, args) ? profile->transformSketch(trf, atoms) : transform(trf, atoms);
    }
    Err transformSketches(const Trf& trf, Arr<Atom>* atoms) override {
        return static_cast<SweepElem*>(getElement())->transformForm(trf, atoms);
    }
    // The path may be null in this list.
    std::vector<const Sketch*> listSketches() const override {
        return {static_cast<const SweepElem*>(getElement())->getPathSketch(), getSketch()};
    }
};

}  // namespace

MoveHelper* SweepElem::getMoveHelper() { return makeOnce<SweepMoveHelper>(m_oMoveHelper, this); }
const MoveHelper* SweepElem::getMoveHelper() const { return const_cast<SweepElem*>(this)->getMoveHelper(); }

// The ends can't be moved, because they depend on the path.
Err SweepElem::moveEnd(int, double, Arr<Atom>*) { return Err_Failure; }

// ---- Element --------------------------------------------------------------------------------------------------------

void SweepElem::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                   DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    // The sweep can't exist without its path, so the path counts as a parent like the profile.
    parents->insert(m_pathSketchId);
    GenSweep::addDeletionParents(args, parents, dependencies, referenced);
}

void SweepElem::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                                const kvo::Set<ElementId>& copied) const {
    children->insert(m_pathSketchId);
    GenSweep::addCopyChildren(args, children, copied);
}
