// Keeps the plane behind levels, grids and reference planes as a frame, together with the line
// ends and cut vector it was drawn with and possibly a surface of its own. Moves by vector, by
// pick or through the move helper meet in transformDatum, which keeps these fields in step. A
// plane surface derived from the frame is cached and dropped when the frame changes. In families,
// reference planes are passed on to the types by a family helper, which is created on first use.
#define A_SOURCE "Kernova\\DatumPlane"
#include "Kernova/Datums/DatumPlane.h"

#include "Formex/Plane.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/FamilyContent/FamSymContributions.h"
#include "Kernova/FamilyContent/FamSymRegenArgs.h"
#include "Kernova/FamilyContent/SilentFamilyHelper.h"
#include "Ostrel/ADDTable.h"
#include "Ostrel/ADumpContext.h"
#include "Ostrel/DbgWarn.h"
#include "Ostrel/MakeOnce.h"
#include "Ostrel/Validation.h"
#include "Ostrel/VecOps.h"
#include "Pictal/Pick.h"
#include "TovelDB/Copying/ElemXCopyCore.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Helpers/FamilyHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"

// The derived surface isn't listed, as it can be rebuilt from the frame.
A_CLASS_DEF(DatumPlane, Element, A_ABSTRACT)
A_FIELDS(DatumPlane, 1, A_F(m_frame), A_F(m_cutVec), A_F(m_bubbleEnd), A_F(m_freeEnd), A_F(m_name), A_F(m_viewId),
         A_F(m_oSurface))
A_CLASS_DEF(RefPlaneBase, DatumPlane, A_ABSTRACT)
A_FIELDS(RefPlaneBase, 1, A_F(m_refName))
A_CLASS_DEF(RefPlane, RefPlaneBase, A_CREATE)
A_FIELDS(RefPlane, 1, A_F(m_sketchPlaneId), A_F(m_definesOrigin), A_F(m_isWallClosure), A_F(m_constVIn3d))

namespace {
// The frame of the plane through a line and a cut vector. The normal is the cross product of the line's direction and
// the cut vector: a level drawn along X with cut vector Y faces up.
Trf frameThrough(const XYZ& from, const XYZ& to, const XYZ& cutVec) {
    // The cut vector needn't be perpendicular to the line, because the second axis is computed
    // again from the normal. A line along X with cut vector (1, 1, 0) gives the normal Z and the
    // second axis Y. If the ends coincide or the cut vector is parallel to the line, there is no
    // normal and the default frame is returned.
    XYZ along = to - from;
    XYZ normal = vecCross(along, cutVec);
    if (vecUnit(&along) != Err_Success || vecUnit(&normal) != Err_Success)
        return Trf();
    return Trf(along, vecCross(normal, along), normal, from);
}

class DatumMoveHelper : public MoveHelper {
public:
    using MoveHelper::MoveHelper;

    // The cast holds because this helper is created by DatumPlane for itself.
    Err transform(const Trf& trf, Arr<Atom>* atoms) override {
        return static_cast<DatumPlane*>(getElement())->transformDatum(trf, atoms);
    }
};

class RefPlaneFamilyHelper : public FamilyHelper {
public:
    explicit RefPlaneFamilyHelper(const RefPlaneBase* plane) : m_plane(plane) {}
    bool isUserCreated() const override { return true; }
    Err generateModelGNodes4FamSym(FamSymRegenArgs* args) override;
    BendBehavior::Enum shouldBendInFamSym(const GeometryBender*, FailureDefinitionId*) const override {
        return BendBehavior::Bendable;
    }

private:
    // Not owned: the plane owns this helper.
    const RefPlaneBase* m_plane;
};

// A plane has no extent, so it doesn't change the type's outline.
Err RefPlaneFamilyHelper::generateModelGNodes4FamSym(FamSymRegenArgs* args) {
    args->m_visProcessed = true;
    addRefPlaneToFamSym(args, Plane(m_plane->getFrame()), m_plane->getReferenceName(), m_plane->isReference());
    const auto* plane = asKindOf<RefPlane>(m_plane);
    // The arguments get their own copy of the plane, independent of the element.
    if (plane && plane->isWallClosure())
        args->m_closurePlanes.append(Owner<Plane>(new Plane(plane->getFrame())));
    // A plane fixes the origin only along the axis it is perpendicular to. One with normal X
    // through x = 3 sets the first flag and the coordinate 3, and an inclined plane sets nothing.
    for (int axis = 0; plane && plane->definesOrigin() && axis < 3; ++axis)
        if (vecsAreParallel(plane->getNrmVec(), vecGetBasis(axis))) {
            args->m_originFlags[axis] = true;
            args->m_origin.data()[axis] = plane->getOrigin().data()[axis];
        }
    return Err_Success;
}

// Parameters refer to levels and named reference planes. The target document may have planes with the same names.
const NamedElemXCopyCoreAdder kCopiedByName(DatumPlane::s_GetARunTimeClass());
}  // namespace

DatumPlane::DatumPlane() = default;

DatumPlane::DatumPlane(ADocument* doc, ElementId view, const XYZ& cutVec, const XYZ& from, const XYZ& to,
                       const AString& name)
    : Element(doc),
      m_frame(frameThrough(from, to, cutVec)),
      m_cutVec(cutVec),
      m_bubbleEnd(from),
      m_freeEnd(to),
      m_name(name),
      m_viewId(view) {}

DatumPlane::~DatumPlane() = default;

XYZ DatumPlane::getNrmVec() const { return m_frame.getZ(); }
XYZ DatumPlane::getOrigin() const { return m_frame.getOrigin(); }
Atom DatumPlane::atom() const { return Atom(AtomType::DatumPlane, getId()); }
GeomRef DatumPlane::getGeomRef() const { return GeomRef(getId(), getRefFaceId()); }

// Each result is optional; pass null for those that aren't needed.
Err DatumPlane::getDatumPlane(Plane* plane, XYZ* bubbleEnd, XYZ* freeEnd) const {
    if (plane)
        *plane = Plane(m_frame);
    if (bubbleEnd)
        *bubbleEnd = m_bubbleEnd;
    if (freeEnd)
        *freeEnd = m_freeEnd;
    return Err_Success;
}

// A surface that was set explicitly takes precedence. Otherwise a plane is built from the frame on
// the first call and kept, so the pointer is valid only until the frame changes.
const Surface* DatumPlane::getSurface() const {
    if (m_oSurface)
        return m_oSurface.get();
    if (!m_oDerivedSurface) {
        auto* plane = new Plane;
        m_oDerivedSurface = Owner<Surface>(plane);
        getDatumPlane(plane, nullptr, nullptr);
    }
    return m_oDerivedSurface.get();
}

// Takes over the surface and copies its frame, so that both describe the same plane. Other kinds
// of surface and invalid origins are refused before anything changes. The line ends and cut vector
// keep their values. If `touch` is false, no atom is marked here.
void DatumPlane::acquireSurface(Owner<Surface> surface, bool touch) {
    const auto* plane = asKindOf<Plane>(surface.get());
    if (!plane) {
        A_WARN("The surface of a datum plane must be a plane");
        return;
    }
    if (!DoubleValidation::isPoint_(plane->getOrigin()))
        return;
    preTouch();
    m_frame = plane->getFrame();
    m_oDerivedSurface.reset();
    m_oSurface = std::move(surface);
    if (touch)
        markAtomTouched(AtomType::DatumPlane);
}

void DatumPlane::setDatumName(const AString& name) {
    if (name == m_name)
        return;
    preTouch();
    m_name = name;
    markAtomTouched(AtomType::ElemName);
}

const AString& DatumPlane::getName(AString* name) const {
    *name = m_name;
    return *name;
}

// Changes the frame alone. The line ends, the cut vector, a surface of its own and the touched
// atom are left to the caller, as in transformDatum.
void DatumPlane::setFrame(const Trf& frame) {
    preTouch();
    m_frame = frame;
    m_oDerivedSurface.reset();
}

// The new fields may include another frame, and the cached surface would still show the old one.
void DatumPlane::fieldsReplaced_() {
    Element::fieldsReplaced_();
    m_oDerivedSurface.reset();
}

// ---- Moving ------------------------------------------------------------------------------------------------------

Err DatumPlane::transformDatum(const Trf& trf, Arr<Atom>* atoms) {
    // With a list, the call only reports which atom the move would change and leaves the plane
    // alone.
    if (atoms) {
        atoms->push_back(atom());
        return Err_Success;
    }
    Trf frame;
    frame = trf * m_frame;
    // The origin is checked before any field is written, so an error leaves the plane as it was.
    if (!DoubleValidation::isPoint_(frame.getOrigin()))
        return Err_InvalidInput;
    // setFrame comes first because it calls preTouch, which must precede the changes to the other
    // fields.
    setFrame(frame);
    // The cut vector is a direction and the ends are points: moving up by 3 raises the ends but
    // leaves the cut vector alone.
    m_cutVec = trf.mapVector(m_cutVec);
    m_bubbleEnd = trf.mapPoint(m_bubbleEnd);
    m_freeEnd = trf.mapPoint(m_freeEnd);
    // getSurface prefers this surface to the frame, so it has to move along.
    if (m_oSurface)
        m_oSurface->transform(trf);
    markAtomTouched(AtomType::DatumPlane);
    return Err_Success;
}

Err DatumPlane::move(const double* vector, Arr<Atom>* atoms) { return transformDatum(Trf::translation(vector), atoms); }

// The picked spot doesn't matter, as the plane moves as a whole.
Err DatumPlane::movePick(const double* vector, const Pick&, Arr<Atom>* atoms) { return move(vector, atoms); }

MoveHelper* DatumPlane::getMoveHelper() { return makeOnce<DatumMoveHelper>(m_oMoveHelper, this); }

const MoveHelper* DatumPlane::getMoveHelper() const { return const_cast<DatumPlane*>(this)->getMoveHelper(); }

// The helper can't be made in the constructor: createFamilyHelper is virtual, and a call from
// there wouldn't reach the version in RefPlaneBase.
FamilyHelper* DatumPlane::getFamilyHelper() {
    if (!m_oFamilyHelper)
        m_oFamilyHelper = createFamilyHelper();
    return m_oFamilyHelper.get();
}
const FamilyHelper* DatumPlane::getFamilyHelper() const { return const_cast<DatumPlane*>(this)->getFamilyHelper(); }
// Levels and grids are not visible in a family's types.
Owner<FamilyHelper> DatumPlane::createFamilyHelper() { return Owner<FamilyHelper>(new SilentFamilyHelper); }

// ---- References: the whole plane is the only one -----------------------------------------------------------------

Err DatumPlane::getPlaneFromGeomRef(const GeomRef&, Plane* plane, Arr<Atom>* parents) const {
    // With a list of parents, only the dependency on this plane is reported and `plane` isn't
    // filled in.
    if (parents)
        parents->push_back(atom());
    else if (plane)
        getDatumPlane(plane, nullptr, nullptr);
    return Err_Success;
}

Err DatumPlane::getUnderlyingRefPlane(const SegInPlaneRef& ref, const double*, const Plane*, Plane* plane,
                                      Arr<Atom>* parents) const {
    // The reference must have a defining geometry reference, as it is dereferenced here.
    return getPlaneFromGeomRef(*ref.getDefiningGeomRef(), plane, parents);
}

void DatumPlane::getAllAtoms(Arr<Atom>* atoms) const {
    atoms->push_back(atom());
    Element::getAllAtoms(atoms);
}

void DatumPlane::dumpElem(ADumpContext& out, bool full) const {
    Element::dumpElem(out, full);
    const XYZ origin = getOrigin(), normal = getNrmVec();
    out.printf("plane \"%s\": through (%g, %g, %g), normal (%g, %g, %g)\n", m_name.c_str(), origin.x, origin.y,
               origin.z, normal.x, normal.y, normal.z);
}

// ---- Reference planes and grids -------------------------------------------------------------------------------------

Owner<FamilyHelper> RefPlaneBase::createFamilyHelper() { return Owner<FamilyHelper>(new RefPlaneFamilyHelper(this)); }

// Setting the same name again doesn't touch the element. A new name marks Finish and not
// DatumPlane, since the plane itself stays where it is.
void RefPlaneBase::setReferenceName(FamilyPredefRef::RefName name) {
    if (name == m_refName)
        return;
    preTouch();
    m_refName = name;
    markAtomTouched(AtomType::Finish);
}

RefPlane::RefPlane(ADocument* doc, ElementId view, ElementId sketchPlane, const XYZ& cutVec, const XYZ& from,
                   const XYZ& to)
    : RefPlaneBase(doc, view, cutVec, from, to, AString()), m_sketchPlaneId(sketchPlane) {}

// Both ends are the plane's origin, so no frame can be computed from them, and setFrame supplies
// the real one. The cut vector remains Z, whatever the plane's direction.
RefPlane::RefPlane(ADocument* doc, ElementId view, const Plane& plane)
    : RefPlane(doc, view, ElementId(), XYZ(0.0, 0.0, 1.0), plane.getOrigin(), plane.getOrigin()) {
    setFrame(plane.getFrame());
}

void RefPlane::setDefinesOrigin(bool value) {
    if (value == m_definesOrigin)
        return;
    preTouch();
    m_definesOrigin = value;
    markAtomTouched(AtomType::Finish);
}

void RefPlane::setWallClosure(bool isClosure) {
    if (isClosure == m_isWallClosure)
        return;
    preTouch();
    m_isWallClosure = isClosure;
    markAtomTouched(AtomType::Finish);
}

// Unlike the two setters above, this one marks no atom.
void RefPlane::setUseConstVForDatumLine3dRep(bool value) {
    if (value == m_constVIn3d)
        return;
    preTouch();
    m_constVIn3d = value;
}

Err RefPlane::regenRefPlane() { return finishOrGetParents(nullptr); }
