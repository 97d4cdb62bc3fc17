// The references of a type, which its instances are dimensioned to, aligned with and stretched by.
#define A_SOURCE "Elem\\FamSymRegen"
#include "Family/Family.h"
#include "Formex/CurveTools.h"
#include "Formex/GeometryBender.h"
#include "Kernova/Datums/FamilyPredefRef.h"
#include "Ostrel/DbgWarn.h"
#include "Pictal/GLine.h"
#include "Pictal/GRep.h"
#include "Pictal/TypeGraphics.h"
#include "Regeneration/FamSymFinish.h"
#include "Regeneration/FamSymFinishGeometry.h"
#include "Regeneration/FamSymParExecDataImpl.h"
#include "Regeneration/FamSymParExecResultImpl.h"
#include "Regeneration/FamSymRegenArgsHiData.h"
#include "Regeneration/FamSymRegenServices.h"
#include "Types/FamilySymbol.h"

// ---- Reference faces -----------------------------------------------------------------------------------------------

namespace {
// Pairs of corners of a box that differ in only one coordinate.
constexpr int kBoxEdges[][2] = {{0, 1}, {2, 3}, {4, 5}, {6, 7}, {0, 2}, {1, 3},
                                {4, 6}, {5, 7}, {0, 4}, {1, 5}, {2, 6}, {3, 7}};

// Sizes the plane to the box. Only with `beyond` may the plane be outside the box, offset along its normal.
void sizeEnvelope(const Outline& box, bool beyond, Plane* plane) {
    constexpr double eps = kVecTolerance;
    // If no edge meets the plane and `beyond` is off, the envelope stays unset.
    plane->unsetEnvelope();
    for (const int(&edge)[2] : kBoxEdges) {
        const XYZ from = box.getCorner(edge[0]), to = box.getCorner(edge[1]);
        const double start = plane->signedDistance(from), end = plane->signedDistance(to);
        const bool crosses = std::min(start, end) <= eps && std::max(start, end) >= -eps;
        // Both ends are equally far from the plane, so the division below would fail. If the edge
        // lies in the plane, its midpoint is enough, as neighbouring edges contribute the corners.
        // An edge of zero length in a flat box gives its corner this way.
        if (std::abs(start - end) <= eps) {
            if (crosses)  // the edge is in the plane
                plane->updateEnvelopeForPnt(plane->toUV(0.5 * (from + to)));
        } else if (crosses || (beyond && vecsAreParallel(to - from, plane->getNorm()))) {
            // Interpolates to where the distance is zero. Distances of -2 and 6 give -2 / -8 =
            // 0.25, a quarter of the way along the edge. For a plane beyond the box, 3 and 5 give
            // 3 / -2 = -1.5, a point before the start. That is done just for edges parallel to the
            // normal, because oblique ones would meet the plane far off to the side.
            plane->updateEnvelopeForPnt(plane->toUV(from + start / (start - end) * (to - from)));
        }
    }
}

// Only planes perpendicular to the line, which rotate with their section, and planes parallel to the plane of the bend
// remain planar.
Owner<Plane> bendRefPlane(const GeometryBender& bender, const Plane& plane, const Outline& bentBox) {
    // Returns null if the plane can't be bent or doesn't stay planar. The caller then keeps the
    // straight plane but no longer offers it as a reference.
    Owner<Surface> surface;
    const bool isBent = bender.bendSurface(plane, &surface) == Err_Success;
    if (!isBent || !asKindOf<Plane>(surface.get()))
        return A_WARNED(nullptr, isBent ? "Bending wrong ref plane" : "Cannot bend ref plane");
    Owner<Plane> bent(static_cast<Plane*>(surface.release()));
    // A plane that isn't perpendicular to the line can be sized by the bent box directly.
    if (!vecsAreParallel(plane.getNorm(), bender.getLine().getDirection())) {
        sizeEnvelope(bentBox, false, bent.get());
        return bent;
    }
    // A perpendicular plane turns with its section, so the corners of its straight envelope are
    // mapped through the bend. The plane passed in must therefore have been sized already. An
    // empty envelope stays empty.
    bent->unsetEnvelope();
    const Envelope& envelope = plane.getEnvelope();
    for (int corner = 0; !envelope.isEmpty() && corner < 4; ++corner) {
        XYZ point = plane.toPoint(envelope.getCorner(corner));
        if (bender.mapPoint(point, &point) != Err_Success)
            A_WARN("Can't project envelope corner on bent plane");
        bent->updateEnvelopeForPnt(bent->toUV(point));
    }
    return bent;
}
}  // namespace

void FamSymFinish::addReferenceFaces() {
    m_type.m_idxOfFirstCoreLayerRefFace = -1;
    // Creates the faces derived from the box first, so that addReferenceFace() can replace those
    // with a predefined name.
    m_type.createRefFaces(&m_generator);
    // Collects the origins of reference planes perpendicular to the x axis, for
    // addVertexRefPlanes() to work with.
    kvo::Set<XYZ, PointLess> points;
    int i = 0;
    for (; i < m_args.m_refPlanes.size(); ++i) {
        addReferenceFace(i, -1);
        const Plane* plane = m_args.m_refPlanes[i];
        if (plane && m_args.m_refIsRef[i] && vecsAreParallel(plane->getNorm(), vecGetBasis(0)))
            points.insert(plane->getOrigin());
    }
    // Appends further planes to m_args and returns an array that is indexed like m_refPlanes. The
    // second loop therefore goes on with the same `i` and reads the size anew.
    const Arr<int> outlines = addVertexRefPlanes(&m_args, &points);
    for (; i < m_args.m_refPlanes.size(); ++i)
        addReferenceFace(i, outlines[i]);
    // Handles are redirected after both loops, because addReferenceFace() finds them by their old
    // references. Changing one earlier could disturb the search for a later plane.
    for (const auto& [handle, ref] : m_handleRefs)
        m_args.m_handleMgr.setHandleRef(handle, ref);
    m_type.m_closurePlanes.swap(m_args.m_closurePlanes);
}

// A plane with one of the nine predefined names replaces the face that was derived from the box.
void FamSymFinish::addReferenceFace(int index, int outline) {
    if (!m_args.m_refPlanes[index]) {
        A_WARN("No pPlane");
        return;
    }
    const int name = m_args.m_refFaceIdx[index];
    const bool isNamed = name >= 0 && name < FamilySymbol::kNumRefFaces, isOfLayers = outline >= 0;
    const GeometryBender* bender = m_args.m_bender.get();
    bool isReference = m_args.m_refIsRef[index];
    Owner<Plane> plane = m_args.m_refPlanes[index]->copy();
    // With a bender, the plane is sized to the straight extents, since it is still unbent here;
    // bendRefPlane() then adapts the envelope. Planes of layers may lie outside the box.
    sizeEnvelope(bender ? m_args.m_extents : m_type.m_outline, isOfLayers, plane.get());
    if (bender) {
        if (Owner<Plane> bent = bendRefPlane(*bender, *plane, m_type.m_outline))
            plane = std::move(bent);
        else
            isReference = false;
    }

    const GeomRef& source = m_args.m_refGrefs[index];
    // The general case, in which the face counts as a copy of its source. A negative source tag is
    // raised to 0. Named planes and planes of layers replace this history below, and the name
    // takes precedence.
    FaceHist history(FaceHistoryKind::CopiedFace, std::max(0, source.getGeomTag()), m_args.m_refCode[index]);
    if (isNamed)
        history = FaceHist(FaceHistoryKind::ReferenceFace, name);
    else if (isOfLayers)
        history = FaceHist(FaceHistoryKind::LayerPlane, outline, m_args.m_refCode[index]);
    constexpr int shownAsReference = 5;
    Owner<Face> face(new Face(std::move(plane)));
    // The generator derives the tag from the history, so the history must be final here. Handles
    // and strong references below use this tag.
    const int tag = m_generator.updateForFace(face.get(), history);
    face->setFlag(NodeFlag::ReferenceFace);
    face->setFlag(NodeFlag::Reference, isReference);
    face->setDisplayCode(isReference ? shownAsReference : DisplayCode::Hidden);

    const GeomRef ref(m_type.getId(), tag);
    // Planes of layers have no handle to look up. For others the new reference is just noted, and
    // addReferenceFaces() applies it at the end.
    if (const int handle = isOfLayers ? -1 : m_args.m_handleMgr.findHandle(source); handle >= 0) {
        face->setFlag(NodeFlag::Handle, isReference);
        m_args.m_handleMgr.setIsReference(handle, isReference);
        m_handleRefs.push_back({handle, ref});
    }
    if (isReference && name != FamilyPredefRef::NotAReference && name != FamilyPredefRef::WeakReference)
        m_args.m_strongRefs.insert(ref);

    OwnerArr<Face>& faces = m_type.m_refFaces;
    // A predefined name is also the position in m_refFaces. Other faces are appended behind these,
    // so their position depends on the order of the planes.
    if (isNamed) {
        faces.set(name, std::move(face));
        return;
    }
    // Faces from this position on are treated as layers by addReferenceEnvelopes(). That works
    // because layer planes are handled in the second loop of addReferenceFaces(), after the
    // ordinary ones.
    if (isOfLayers && m_type.m_idxOfFirstCoreLayerRefFace == -1)
        m_type.m_idxOfFirstCoreLayerRefFace = faces.size();
    faces.append(std::move(face));
}

// The planes of a host's layers are only shown in fine views.
void FamSymFinish::addReferenceEnvelopes() {
    Owner<GFilter> all = m_envelopeVisibility.createDetailLevelOnlyGFilter();
    FamElemVisibility notCoarse;
    notCoarse.setCoarse(false);
    Owner<GFilter> ofLayers = notCoarse.createDetailLevelOnlyGFilter();
    const int firstOfLayers = m_type.m_idxOfFirstCoreLayerRefFace;
    for (int i = 0; i < m_type.m_refFaces.size(); ++i) {
        const Face* face = m_type.m_refFaces[i];
        // Faces that aren't references get no envelope, including planes that couldn't be bent.
        if (face && face->hasFlag(NodeFlag::Reference))
            attachGFaceEnvelope(*face, DisplayCode::Hidden,
                                firstOfLayers == -1 || i < firstOfLayers ? all.get() : ofLayers.get());
    }
    // The filter of the layers is nested in the general one, so their envelopes depend on both. It
    // is moved after the loop because the loop still uses its pointer.
    if (firstOfLayers != -1)
        all->attachSubNode(std::move(ofLayers));
    m_grep->attachSubNode(std::move(all));
}

// ---- Handles -------------------------------------------------------------------------------------------------------

void FamSymFinish::takeHandles() {
    // Has to follow takeCurves() and addReferenceFaces(), which change the handles and strong
    // references in m_args. Once swapped, m_args holds the type's previous ones, and changes made
    // there would no longer reach the type.
    m_args.m_handleMgr.removeInvalidSymIds(m_type.getId());
    m_args.m_handleMgr.resetMap();
    std::swap(m_type.m_handleMgr, m_args.m_handleMgr);
    // Runs after the swap, so the type already has its new handles when the reset is posted.
    if (m_request.m_bResetGeomRefHandles && m_args.m_params)
        postResetGeomRefHandles(&m_type, *m_args.m_params);
    std::swap(m_type.m_strongRefs, m_args.m_strongRefs);
}
