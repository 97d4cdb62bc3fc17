/*
 * Builds a solid by lofting between two sketches. The start outline is the sketch of the base
 * class, the end outline is kept here by id, and both heights are measured from the start sketch's
 * plane. create claims the two sketches, createGeometry moves their loops to those heights and
 * lofts them, and the face methods translate between curve tags and faces of the result. Whatever
 * moves, copies or deletes the form has to handle the end sketch here and leave the start sketch
 * to GenSweep.
 */
#include "Kernova/Forms/BlendElem.h"

#include "Formex/CurveLoop.h"
#include "Formex/Face.h"
#include "Formex/Geometry.h"
#include "Formex/Loft.h"
#include "Formex/Plane.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Sketches/CurveElem.h"
#include "Kernova/Sketches/Sketch.h"
#include "Kernova/Sketches/SketchUser.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Regeneration/GeomStep.h"
#include "TovelDB/Regeneration/GeomStepList.h"

A_CLASS_DEF(BlendElem, GenSweep, A_CREATE)
A_FIELDS(BlendElem, 1, A_F(m_endSketchId), A_F(m_endParams))

namespace {
// The outline of a sketch, moved along the normal to a height above a plane.
Owner<CurveLoop> getOutlineAt(const Sketch& sketch, const Plane& plane, double height) {
    // Callers must make sure that there is a loop; createGeometry checks for exactly one.
    const CurveLoop& loop = *sketch.getCurveLoops()[0];
    // One point is enough to measure the present height, because the outline is parallel to the
    // plane. An outline at 3 that belongs at 10 is moved by 7.
    const double own = vecDot(loop.getCurve(0)->getEnd(0) - plane.getOrigin(), plane.getNorm());
    return loop.transformLoop(Trf::translation((height - own) * plane.getNorm()));
}

// If the plane of an outline is moved as well, the outline moves with its plane; the other outline is moved separately.
class BlendMoveHelper : public SketchUserMoveHelper {
public:
    using SketchUserMoveHelper::SketchUserMoveHelper;

protected:
    Err genericTrfImpl(const Trf& trf, const MovePickPredicate& moved, Arr<Atom>* atoms) override {
        // The cast holds because only BlendElem::getMoveHelper makes this helper, and it passes
        // itself.
        auto* form = static_cast<BlendElem*>(getElement());
        Sketch *start = form->getSketch(), *end = form->getEndSketch();
        XYZ way = trf.getOrigin();
        SuppressGenTrfArgs args;
        args.trf = &trf;
        args.moveVector = trf.isTranslation() ? way.data() : nullptr;
        const bool isStartWithPlane = isWithPlane(start, moved, args);
        // Unless an outline goes with its plane, or if a sketch is missing, the ordinary
        // transformation does the whole job.
        if (!start || !end || (!isStartWithPlane && !isWithPlane(end, moved, args)))
            return transform(trf, atoms);
        Sketch* other = isStartWithPlane ? end : start;
        if (!trf.isTranslation())
            return other->transformSketch(trf, atoms);
        // Splits the move into a part along the normal and a part within the plane. With the
        // normal (0, 0, 1), a move by (3, 0, 5) gives up = (0, 0, 5) and leaves (3, 0, 0) for the
        // other outline. Its own height doesn't matter, since getOutlineAt sets it from the end
        // parameters.
        const XYZ normal = start->getNorm(), up = vecDot(way, normal) * normal;
        const Err err =
            isStartWithPlane ? Err_Success : form->move(up.data(), atoms);  // its ends are measured from there
        return err ? err : other->transformSketch(Trf::translation(way - up), atoms);
    }
    Err transformSketches(const Trf& trf, Arr<Atom>* atoms) override {
        // Goes through the form, because its transformForm also moves the end outline.
        return static_cast<BlendElem*>(getElement())->transformForm(trf, atoms);
    }
    std::vector<const Sketch*> listSketches() const override {
        return {getSketch(), static_cast<const BlendElem*>(getElement())->getEndSketch()};
    }
};
}  // namespace

BlendElem* BlendElem::create(ADocument* doc, Sketch* startOutline, Sketch* endOutline, double start, double end,
                             bool isVoid) {
    // All checks come before the form exists, so a refused call leaves both sketches unclaimed.
    if (!startOutline || !endOutline || startOutline == endOutline || startOutline->isUsed() || endOutline->isUsed() ||
        !areEnds(start, end) || !vecsAreParallel(startOutline->getNorm(), endOutline->getNorm()))
        return nullptr;
    auto* form = new BlendElem(doc, startOutline->getId(), endOutline->getId(), start, end, isVoid);
    doc->addElement(form);
    // From here on isUsed keeps other forms from taking these sketches.
    startOutline->setUser(form->getId());
    endOutline->setUser(form->getId());
    return form;
}

Sketch* BlendElem::getEndSketch() const {
    return getDocument() ? getDocument()->getElementAs<Sketch>(m_endSketchId) : nullptr;
}

Err BlendElem::createGeometry(GeomGenerator* generator, Owner<Geometry>* out) const {
    const Sketch *from = getSketch(), *to = getEndSketch();
    // The sketches can be edited after create, so the number of loops is checked again at each
    // regeneration.
    if (!from || !to || !from->getSketchPlane() || from->getCurveLoops().size() != 1 ||
        to->getCurveLoops().size() != 1 || !areEnds(m_endParams[0], m_endParams[1]))
        return Err_Failure;
    Plane plane;
    from->getSketchPlane()->getPlane(&plane);
    const Owner<CurveLoop> low = getOutlineAt(*from, plane, m_endParams[0]),
                           high = getOutlineAt(*to, plane, m_endParams[1]);
    Owner<Geometry> solid(new Geometry);
    solid->setGenerator(generator);
    // The loft runs from the start outline to the end outline, whichever is higher. With ends 5
    // and 2, low lies at 5, high at 2, and the direction is against the normal.
    const XYZ way = m_endParams[1] > m_endParams[0] ? plane.getNorm() : -plane.getNorm();
    const Err err = low && high ? loftLoops(solid.get(), *low, *high, way) : Err_Failure;
    // The caller's pointer is only set on success; a failed solid is dropped here.
    if (err == Err_Success)
        *out = std::move(solid);
    return err;
}

void BlendElem::addSolidParents(Arr<Atom>* atoms) const { atoms->push_back(Sketch::getResultAtom(m_endSketchId)); }

Err BlendElem::setWorkPlaneId(ElementId sketchPlane) {
    const Err err = GenSweep::setWorkPlaneId(sketchPlane);
    // The end outline follows only if the base class accepted the plane, so that the two sketches
    // don't part.
    if (Sketch* other = getEndSketch(); other && !err)
        other->setSketchPlaneId(sketchPlane);
    return err;
}

Err BlendElem::transformForm(const Trf& trf, Arr<Atom>* atoms) {
    Sketch* other = getEndSketch();
    // The end outline goes first: if it is missing or can't be transformed, the start outline
    // stays where it was.
    const Err err = other ? other->transformSketch(trf, atoms) : Err_Failure;
    return err ? err : GenSweep::transformForm(trf, atoms);
}

// ---- Faces ----------------------------------------------------------------------------------------------------------

int BlendElem::getSideFaceId(int curveTag) const {
    // Side faces are recorded under a curve of each outline, but only the start curve is known
    // here. So each end curve is tried, with both keys it can have, until the step knows a face;
    // -1 means none.
    const GeomStep* step = getGeomSteps().findGStep(getGeomSteps().firstBRepGStep());
    const Sketch* other = getEndSketch();
    for (int i = 0; step && other && i < other->getNumCurveElems(); ++i)
        for (const bool isSecondHalf : {false, true}) {
            const int key = getLoftKey(other->getTagOfCurveElement(other->getCurveElemId(i)), isSecondHalf);
            if (const int face = step->getFaceId(FaceHist(kSideFaceKind, curveTag, key)); face >= 0)
                return face;
        }
    return -1;
}

int BlendElem::getCurveTagOfSideFace(int faceId) const {
    const int tag = GenSweep::getCurveTagOfSideFace(faceId);
    // -1 and higher values pass unchanged, so getPlaneFromGeomRef can still recognise faces that
    // aren't side faces.
    return tag < -1 ? getLoftKey(tag, true) : tag;
}

// Side faces are inclined, so their planes can only be read from the solid.
Err BlendElem::getPlaneFromGeomRef(const GeomRef& ref, Plane* plane, Arr<Atom>* parents) const {
    if (getCurveTagOfSideFace(ref.getGeomTag()) < 0)
        return GenSweep::getPlaneFromGeomRef(ref, plane, parents);
    // With parents given, the call only names the step on which the plane depends; plane is not
    // written.
    if (parents) {
        parents->push_back(Atom(AtomType::GeomStep, getId(), getGeomSteps().firstBRepGStep()));
        return Err_Success;
    }
    const auto* face = asKindOf<Face>(getGeometryFromId(ref.getGeomTag()));
    // A loft can also give side faces that aren't flat; these have no plane to return.
    const auto* surface = face ? asKindOf<Plane>(face->getSurface()) : nullptr;
    if (!surface)
        return Err_Failure;
    // Without a plane to fill, the call just tells whether the face is flat.
    if (plane)
        *plane = *surface;
    return Err_Success;
}

// ---- Element --------------------------------------------------------------------------------------------------------

MoveHelper* BlendElem::getMoveHelper() { return makeOnce<BlendMoveHelper>(m_oMoveHelper, this); }
// Both versions share one helper, which is made at the first call.
const MoveHelper* BlendElem::getMoveHelper() const { return const_cast<BlendElem*>(this)->getMoveHelper(); }

void BlendElem::addDeletionParents(DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                                   DependencySets* dependencies, kvo::Set<ElementId>* referenced) const {
    parents->insert(m_endSketchId);
    GenSweep::addDeletionParents(args, parents, dependencies, referenced);
}

void BlendElem::addCopyChildren(DeletionParentsArgs* args, kvo::Set<ElementId>* children,
                                const kvo::Set<ElementId>& copied) const {
    // A copy needs its own end outline, as a sketch serves one form only.
    children->insert(m_endSketchId);
    GenSweep::addCopyChildren(args, children, copied);
}
