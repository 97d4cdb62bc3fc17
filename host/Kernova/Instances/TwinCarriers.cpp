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
// is repeated with them.
template <class IsInside>
static std::pair<ElementId, ElementId> findFaceOutside(const ADocument& doc, const Element* element,
                                                       const IsInside& isInside) {
    ElementId id;
    const SketchHelper* helper = element ? element->getSketchHelper() : nullptr;
    const auto* plane =
        helper && !helper->getSketch() && helper->hasWorkPlaneParam(&id) ? doc.getElementAs<SketchPlane>(id) : nullptr;
    const Element* host = plane ? plane->getRefElem_() : nullptr;
    const bool isOutside = host && !asKindOf<const Level>(host) && !isInside(id);
    return isOutside ? std::pair(id, host->getId()) : std::pair(ElementId(), ElementId());
}

TwinIds findOwnHosts(const ADocument& doc, const TwinIds& twins, const kvo::Map<ElementId, const Element*>& former) {
    kvo::Set<ElementId> copies;
    for (const auto& [original, twin] : twins)
        copies.insert(twin);
    TwinIds hosts;
    for (const auto& [original, twin] : twins) {
        const Element* const* before = kvo::find(former, original);
        const ElementId own = findHost(doc, doc.getElement(twin)), host = findHost(doc, doc.getElement(original));
        if (own.isValid() && own != host && !copies.count(own) &&
            (!before || !*before || findHost(doc, *before) == host))
            hosts[twin] = own;
    }
    return hosts;
}

TwinIds findOwnFaces(const ADocument& doc, const TwinIds& twins, const kvo::Map<ElementId, const Element*>& former) {
    kvo::Set<ElementId> copies;
    for (const auto& [original, twin] : twins)
        copies.insert(twin);
    const auto isOriginal = [&](ElementId id) { return twins.count(id) != 0; };
    const auto isCopy = [&](ElementId id) { return copies.count(id) != 0; };
    TwinIds faces;
    for (const auto& [original, twin] : twins) {
        const Element* const* before = kvo::find(former, original);
        const auto [own, ownHost] = findFaceOutside(doc, doc.getElement(twin), isCopy);
        const auto [now, host] = findFaceOutside(doc, doc.getElement(original), isOriginal);
        const ElementId formerHost = before ? findFaceOutside(doc, *before, isOriginal).second : host;
        if (own.isValid() && now.isValid() && (formerHost == host || !formerHost.isValid()))
            faces[twin] = own;
    }
    return faces;
}

void filterFacesAfterMove(const ADocument& doc, const TwinIds& twins, const Trf& way, TwinIds* faces) {
    for (const auto& [original, twin] : twins) {
        const auto* instance = doc.getElementAs<Instance>(original);
        const ElementId face = findFaceOutside(doc, instance, [&](ElementId id) { return twins.count(id) != 0; }).first;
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
        auto [face, host] = findFaceOutside(*doc, model, [&](ElementId id) { return twins.count(id) != 0; });
        // What the original was placed on may have been deleted. Each twin needs its own free plane, too. Members of a
        // group that is moved are their own twins, and keep theirs.
        if (ElementId free; twin != original && !face.isValid() && liesInFreePlane(*model) &&
                            WorkPlaneInterface::hasWorkPlaneParam(model, &free) && !twins.count(free))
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

bool liesInFreePlane(const Element& element) {
    ElementId id;
    const auto* plane = asKindOf<const Instance>(&element) && WorkPlaneInterface::hasWorkPlaneParam(&element, &id)
                            ? element.getDocument()->getElementAs<SketchPlane>(id)
                            : nullptr;
    return plane && !plane->getRefElemId_().isValid();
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

Err findCarrierOfTwin(Element* twin, const TwinIds& originals, const TwinIds& ownHosts, const Trf& way,
                      bool isRegenerated, bool* waits, TwinIds* hostless) {
    ADocument* doc = twin->getDocument();
    FindNewHostArgs::IdMap hosts;
    if (const ElementId* own = kvo::find(ownHosts, twin->getId()))
        hosts[findHost(*doc, doc->getElement(originals.at(twin->getId())))] = *own;
    FindNewHostArgs args(doc, twin, &hosts, nullptr, nullptr);
    args.setOriginals(&originals);
    args.setModifyElementsIfNoHostFound(!hostless);
    const Err err = findCarrierAlongPath(twin, &args, way, isRegenerated, waits);
    if (hostless && !isRegenerated && args.failedToFindNewHost())
        (*hostless)[twin->getId()] = originals.at(twin->getId());
    return err;
}
