/*
 * Works out which hosts and faces twins have of their own, and moves twins between the planes of
 * their originals, free planes and those faces. findOwnCarriers() has to see the twins before they
 * are replaced. The faces it notes, by twin, are what returnToFaces() later uses to turn each
 * moved twin onto its face and correct its height. In between, detachFromFaces() puts other twins
 * on planes without a carrier, so that they can be moved.
 */
#include "Kernova/Instances/TwinCarriers.h"

#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/WorkPlaneInterface.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Ostrel/Outline.h"
#include "Ostrel/VecOps.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Pasting/FindNewHostArgs.h"

#include <utility>

ElementId findHost(const ADocument& doc, const Element* element) {
    const auto* insert = asKindOf<const InsertableInst>(element);
    ElementId plane;  // the plane of a former state may have been deleted
    // If the element names a work plane that is no longer in the document, it counts as having no
    // host, and its stored host isn't read.
    const bool isLost = WorkPlaneInterface::hasWorkPlaneParam(insert, &plane) && !doc.getElement(plane);
    return insert && !isLost ? insert->getHostId2Cut() : ElementId();
}

// The element's work plane and the element whose face it is. Both are invalid for elements on levels or in a plane that
// is repeated with them, which is one of `repeated`.
template <class Ids>
static std::pair<ElementId, ElementId> findFaceOutside(const ADocument& doc, const Element* element,
                                                       const Ids& repeated) {
    ElementId id;
    const bool isInstance = asKindOf<const Instance>(element) && WorkPlaneInterface::hasWorkPlaneParam(element, &id);
    const auto* plane = isInstance ? doc.getElementAs<SketchPlane>(id) : nullptr;
    const Element* host = plane ? plane->getRefElem_() : nullptr;
    // `repeated` is a set of copies when a twin is examined, and the map by original when an
    // original is. Only the keys matter.
    const bool isOutside = host && !asKindOf<const Level>(host) && !repeated.count(id);
    return isOutside ? std::pair(id, host->getId()) : std::pair(ElementId(), ElementId());
}

// As after the deletion of its wall.
static bool hangsInAir(const ADocument& doc, const Element* element) {
    ElementId id;
    WorkPlaneInterface::hasWorkPlaneParam(asKindOf<const Instance>(element), &id);
    const auto* plane = doc.getElementAs<SketchPlane>(id);
    // A plane that is missing altogether gives false; it must exist but refer to no element.
    return plane && !plane->getRefElemId_().isValid();
}

// Whether the element still lies in the same plane as before.
static bool staysInPlane(const Element* before, const Element* now) {
    const auto *was = asKindOf<const Instance>(before), *is = asKindOf<const Instance>(now);
    const XYZ normal = was ? was->getTrf().getZ() : XYZ();
    // With the normal (0, 0, 1), a shift by (3, 2, 0) stays in the plane and one by (0, 0, 0.5)
    // leaves it. A turned normal counts as leaving too.
    return was && is && vecAlmostEqual(is->getTrf().getZ(), normal) &&
           almostEqual(vecDot(is->getTrf().getOrigin() - was->getTrf().getOrigin(), normal), 0.0);
}

// Compares the twin, its original now and the original as it was when they matched. If the
// original is in wall 1 and its twin in wall 5, wall 5 is noted for the twin. If the original has
// meanwhile gone from wall 1 to wall 2, nothing is noted and the twin follows it. A host that is
// itself a copy is repeated with the twin and so isn't its own.
void findOwnCarriers(const ADocument& doc, const TwinIds& twins, const kvo::Map<ElementId, const Element*>& former,
                     TwinIds* hosts, TwinIds* faces) {
    kvo::Set<ElementId> copies;
    for (const auto& [original, twin] : twins)
        copies.insert(twin);
    for (const auto& [id, twinId] : twins) {
        const Element *original = doc.getElement(id), *twin = doc.getElement(twinId);
        const Element* const* changed = kvo::find(former, id);
        // An original without a former state is taken as unchanged and compared with itself.
        const Element* before = changed && *changed ? *changed : original;
        const ElementId host = findHost(doc, twin), theirs = findHost(doc, original);
        if (host.isValid() && host != theirs && !copies.count(host) && findHost(doc, before) == theirs)
            (*hosts)[twinId] = host;
        const ElementId face = findFaceOutside(doc, twin, copies).first;
        const auto [faceNow, carrier] = findFaceOutside(doc, original, twins);
        const ElementId carrierBefore = findFaceOutside(doc, before, twins).second;
        // The original must still be on a face, or hang in its old plane after losing its carrier.
        // It must not have changed carriers, but a former state for which no carrier can be found
        // is no objection.
        if (face.isValid() && (faceNow.isValid() || (hangsInAir(doc, original) && staysInPlane(before, original))) &&
            (carrierBefore == carrier || !carrierBefore.isValid()))
            (*faces)[twinId] = face;
    }
}

void filterFacesAfterMove(const ADocument& doc, const TwinIds& twins, const Trf& way, TwinIds* faces) {
    for (const auto& [original, twin] : twins) {
        const auto* instance = doc.getElementAs<Instance>(original);
        const ElementId face = findFaceOutside(doc, instance, twins).first;
        const ElementId* own = kvo::find(*faces, twin);
        if (!face.isValid() && !own)
            continue;
        const auto* plane = doc.getElementAs<SketchPlane>(own ? *own : face);
        // Calculated from the original, so this is where the twin belongs after the move, wherever
        // it is now.
        const XYZ place = way.mapPoint(instance->getTrf().getOrigin());
        const double height = vecDot(place - plane->getOrigin(), plane->getZVector());
        Outline box;
        // The original's face is adopted only if the movement keeps its plane in place; a face of
        // the twin's own needs no such test. The place is projected onto the plane first: for a
        // plane at z = 3 and a place at (2, 1, 3.5), the height is 0.5 and (2, 1, 3) must be in
        // the carrier's box.
        if ((own || plane->isKeptInPlaceBy(way)) && plane->getRefElem_() && plane->getRefElem_()->getBBox(&box) &&
            box.contains(place - height * plane->getZVector(), kVecTolerance))
            (*faces)[twin] = plane->getId();
        else
            faces->erase(twin);
    }
}

kvo::Set<ElementId> detachFromFaces(ADocument* doc, const TwinIds& twins, const kvo::Set<ElementId>& staying) {
    kvo::Set<ElementId> planes;
    for (const auto& [original, twin] : twins) {
        const auto [face, host] = findFaceOutside(*doc, doc->getElement(original), twins);
        // Twins also keep their plane if their original isn't on an outside face, or if that face
        // belongs to a datum plane.
        if (staying.count(twin) || !face.isValid() || asKindOf<const DatumPlane>(doc->getElement(host)))
            continue;
        // The free plane gets the frame of the face, so the twin changes its carrier but not its
        // position.
        const Trf frame = doc->getElementAs<SketchPlane>(face)->getFrame();
        const ElementId plane =
            doc->addElement(new SketchPlane(doc, Owner<PlaneRef>(new DummyPlaneRef(frame)), ElementId(), &frame));
        WorkPlaneInterface::setWorkPlaneParam(doc->getElement(twin), doc, plane);
        planes.insert(plane);
    }
    return planes;
}

Err returnToFaces(ADocument* doc, const TwinIds& twins, const Trf& way, const TwinIds& ownFaces) {
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    for (const auto& [id, twinId] : twins) {
        const ElementId* own = kvo::find(ownFaces, twinId);
        const Element* original = doc->getElement(id);
        Element* twin = doc->getElement(twinId);
        ElementId face;
        WorkPlaneInterface::hasWorkPlaneParam(original, &face);
        const auto *theirPlane = doc->getElementAs<SketchPlane>(face),
                   *plane = doc->getElementAs<SketchPlane>(own ? *own : face);
        // Without a face of its own, `plane` is the original's plane and the twin is skipped here.
        // Therefore `own` can't be null below.
        if (!module || !plane || !theirPlane || plane == theirPlane)
            continue;
        Trf place, turn, there;
        module->findPlace(original, &place);
        const XYZ normal = plane->getZVector(), theirNormal = theirPlane->getZVector();
        const XYZ at = way.mapPoint(place.getOrigin());
        // Faces that were parallel may have been turned against each other since.
        const XYZ up = way.mapVector(place.getY());
        // Turns the twin about its place, from the moved normal of the original's face to the
        // normal of its own.
        Trf::findRigidBodyTrf(at, way.mapVector(theirNormal), up, at, normal, up, &turn);
        if (const Err err = turn.isIdentity() ? Err_Success : transformTwins(doc, {twinId}, turn))
            return err;
        if (const Err err = WorkPlaneInterface::setWorkPlaneParam(twin, doc, *own))
            return err;
        // Some components have now kept their position, others their height above the plane.
        module->findPlace(twin, &there);
        const double height = theirPlane->getRefElemId_().isValid()  // otherwise the original may have left it
                                  ? vecDot(place.getOrigin() - theirPlane->getOrigin(), theirNormal)
                                  : 0.0;
        // If the original is 0.2 above its face and the mapped place is 1.0 above the twin's, the
        // rise is -0.8. What is left to move is measured from where the twin really is after the
        // change of plane, so a component that already has the right height isn't moved twice.
        const double rise = height - vecDot(at - plane->getOrigin(), normal);
        const XYZ left = at + rise * normal - there.getOrigin();
        if (const Err err = vecIsNull(left) ? Err_Success : transformTwins(doc, {twinId}, Trf::translation(left)))
            return err;
    }
    return Err_Success;
}

// `waits` is set but never cleared here, so one flag can collect the answers for many elements.
// The caller has to initialise it.
Err findCarrierAlongPath(Element* element, FindNewHostArgs* args, const Trf& way, bool isRegenerated, bool* waits) {
    args->setCopyTransform(&way, isRegenerated);
    if (isRegenerated)
        args->setModifyElementsIfNoHostFound(false);  // only posts a warning
    const Err err = element->getPasteHelper()->replaceDummyParentsPublic(element->getDocument(), {}, args);
    *waits |= args->waitsForRegeneration();
    return err;
}
