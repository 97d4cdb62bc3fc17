#include "Kernova/Instances/TwinCarriers.h"

#include "Kernova/Datums/DatumPlane.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Datums/SketchPlane.h"
#include "Kernova/Datums/WorkPlaneInterface.h"
#include "Kernova/Instances/InsertableInst.h"
#include "Ostrel/Outline.h"
#include "TovelDB/Copying/ElementTwins.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Helpers/PasteHelper.h"
#include "TovelDB/Helpers/SketchHelper.h"
#include "TovelDB/Pasting/FindNewHostArgs.h"

#include <cmath>
#include <numbers>
#include <utility>

ElementId findHost(const ADocument& doc, const Element* element) {
    const auto* insert = asKindOf<const InsertableInst>(element);
    ElementId plane;  // the plane of a former state may have been deleted
    const bool isLost = WorkPlaneInterface::hasWorkPlaneParam(insert, &plane) && !doc.getElement(plane);
    return insert && !isLost ? insert->getHostId2Cut() : ElementId();
}

// The element's work plane and the element whose face it is. Both are invalid for elements on levels or in a plane that
// is repeated with them, which is one of `repeated`.
template <class Ids>
static std::pair<ElementId, ElementId> findFaceOutside(const ADocument& doc, const Element* element,
                                                       const Ids& repeated) {
    ElementId id;
    const SketchHelper* helper = element ? element->getSketchHelper() : nullptr;
    const auto* plane =
        helper && !helper->getSketch() && helper->hasWorkPlaneParam(&id) ? doc.getElementAs<SketchPlane>(id) : nullptr;
    const Element* host = plane ? plane->getRefElem_() : nullptr;
    const bool isOutside = host && !asKindOf<const Level>(host) && !repeated.count(id);
    return isOutside ? std::pair(id, host->getId()) : std::pair(ElementId(), ElementId());
}

void findOwnCarriers(const ADocument& doc, const TwinIds& twins, const kvo::Map<ElementId, const Element*>& former,
                     TwinIds* hosts, TwinIds* faces) {
    kvo::Set<ElementId> copies;
    for (const auto& [original, twin] : twins)
        copies.insert(twin);
    for (const auto& [id, twinId] : twins) {
        const Element *original = doc.getElement(id), *twin = doc.getElement(twinId);
        const Element* const* changed = kvo::find(former, id);
        const Element* before = changed && *changed ? *changed : original;
        const ElementId host = findHost(doc, twin), theirs = findHost(doc, original);
        if (host.isValid() && host != theirs && !copies.count(host) && findHost(doc, before) == theirs)
            (*hosts)[twinId] = host;
        const ElementId face = findFaceOutside(doc, twin, copies).first;
        const auto [faceNow, carrier] = findFaceOutside(doc, original, twins);
        const ElementId carrierBefore = findFaceOutside(doc, before, twins).second;
        if (face.isValid() && faceNow.isValid() && (carrierBefore == carrier || !carrierBefore.isValid()))
            (*faces)[twinId] = face;
    }
}

void filterFacesAfterMove(const ADocument& doc, const TwinIds& twins, const Trf& way, TwinIds* faces) {
    for (const auto& [original, twin] : twins) {
        const auto* instance = doc.getElementAs<Instance>(original);
        const ElementId face = findFaceOutside(doc, instance, twins).first;
        if (!face.isValid())
            continue;
        const ElementId* own = kvo::find(*faces, twin);
        const auto* plane = doc.getElementAs<SketchPlane>(own ? *own : face);
        const XYZ place = way.mapPoint(instance->getTrf().getOrigin());
        const double height = vecDot(place - plane->getOrigin(), plane->getZVector());
        Outline box;
        if ((own || plane->isKeptInPlaceBy(way)) && plane->getRefElem_() && plane->getRefElem_()->getBBox(&box) &&
            box.contains(place - height * plane->getZVector(), kVecTolerance))
            (*faces)[twin] = plane->getId();
        else
            faces->erase(twin);
    }
}

kvo::Set<ElementId> detachFromFaces(ADocument* doc, const TwinIds& twins, const kvo::Set<ElementId>& staying) {
    TwinIds planes;
    kvo::Set<ElementId> added;
    for (const auto& [original, twin] : twins) {
        Element* element = doc->getElement(twin);
        if (staying.count(twin) || !asKindOf<const Instance>(element))
            continue;
        const Element* model = doc->getElement(original);
        auto [face, host] = findFaceOutside(*doc, model, twins);
        // What the original was placed on may have been deleted. Each twin needs its own free plane, too. Members of a
        // group that is moved are their own twins, and keep theirs.
        if (const ElementId free = findFreePlane(*model); twin != original && !face.isValid() && !twins.count(free))
            face = free;
        if (!face.isValid() || asKindOf<const DatumPlane>(doc->getElement(host)))
            continue;
        ElementId& plane = planes[face];
        if (!plane.isValid()) {
            const Trf frame = doc->getElementAs<SketchPlane>(face)->getFrame();
            plane =
                doc->addElement(new SketchPlane(doc, Owner<PlaneRef>(new DummyPlaneRef(frame)), ElementId(), &frame));
            added.insert(plane);
        }
        WorkPlaneInterface::setWorkPlaneParam(element, doc, plane);
    }
    return added;
}

ElementId findFreePlane(const Element& element) {
    ElementId id;
    const bool isInstance = asKindOf<const Instance>(&element) && WorkPlaneInterface::hasWorkPlaneParam(&element, &id);
    const auto* plane = isInstance ? element.getDocument()->getElementAs<SketchPlane>(id) : nullptr;
    return plane && !plane->getRefElemId_().isValid() ? id : ElementId();
}

// Faces that were parallel may have been turned against each other since. `place` is the position before the component
// returns to its face, which faces `normal`.
static Err turnTo(ADocument* doc, ElementId id, const Trf& place, const XYZ& faced, const XYZ& normal) {
    const bool isOpposite = vecAlmostEqual(faced, -normal);
    const XYZ axis = isOpposite ? place.getY() : vecCross(faced, normal);
    if (vecIsNull(axis))
        return Err_Success;
    Trf turn;
    turn.setToRotationAtPoint(place.getOrigin(), axis.unit(),
                              isOpposite ? std::numbers::pi : std::atan2(vecLength(axis), vecDot(faced, normal)));
    return transformTwins(doc, {id}, turn);
}

Err returnToFaces(ADocument* doc, const TwinIds& twins, const Trf& way, const TwinIds& ownFaces) {
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    for (const auto& [original, twin] : twins) {
        const ElementId* own = kvo::find(ownFaces, twin);
        ElementId theirs;
        if (!own || !WorkPlaneInterface::hasWorkPlaneParam(doc->getElement(original), &theirs) || theirs == *own)
            continue;
        const auto *plane = doc->getElementAs<SketchPlane>(*own),
                   *originalPlane = doc->getElementAs<SketchPlane>(theirs);
        if (!plane || !originalPlane)
            continue;
        const XYZ normal = plane->getZVector();
        const XYZ onOriginal = originalPlane->getOrigin(), originalNormal = originalPlane->getZVector();
        Element* element = doc->getElement(twin);
        // To the same height above its own face.
        const auto getWayToFace = [&](const XYZ& place) {
            const double height = vecDot(place - onOriginal, originalNormal);
            return (height - vecDot(way.mapPoint(place) - plane->getOrigin(), normal)) * normal;
        };
        const auto moveBy = [&](const XYZ& step) {
            return vecIsNull(step) ? Err_Success : transformTwins(doc, {twin}, Trf::translation(step));
        };
        const bool isComponent = module && asKindOf<Instance>(element);
        if (const Err err = isComponent ? Err_Success : moveBy(getWayToFace(onOriginal)))
            return err;
        Trf place, there;
        if (isComponent) {
            module->findPlace(doc->getElement(original), &place);
            if (const Err err = turnTo(doc, twin, way * place, way.mapVector(originalNormal), normal))
                return err;
        }
        if (const Err err = WorkPlaneInterface::setWorkPlaneParam(element, doc, *own))
            return err;
        if (!isComponent)
            continue;
        // Some components have now kept their position, others their height above the plane.
        module->findPlace(element, &there);
        if (const Err err =
                moveBy(way.mapPoint(place.getOrigin()) + getWayToFace(place.getOrigin()) - there.getOrigin()))
            return err;
    }
    return Err_Success;
}

Err findCarrierAlongPath(Element* element, FindNewHostArgs* args, const Trf& way, bool isRegenerated, bool* waits) {
    args->setCopyTransform(&way, isRegenerated);
    if (isRegenerated)
        args->setModifyElementsIfNoHostFound(false);  // only posts a warning
    const Err err = element->getPasteHelper()->replaceDummyParentsPublic(element->getDocument(), {}, args);
    *waits |= args->waitsForRegeneration();
    return err;
}
