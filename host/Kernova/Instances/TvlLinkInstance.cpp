/*
 * Translates references, picks and geometry between the host document and the one that a link
 * instance places in it. A linked reference names the link instance and carries a second
 * reference, whose foreign id names the element in the other document. The methods unwrap it, ask
 * that element and apply the link's transform to resulting geometry; without a second reference or
 * a foreign pick, Instance does the work. The free functions at the end resolve ids and picks in
 * the same two stages.
 */
#include "Kernova/Instances/TvlLinkInstance.h"

#include "Formex/Plane.h"
#include "Kernova/Instances/TvlLinkSymbol.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/GeomRef.h"

A_CLASS_DEF(TvlLinkInstance, Instance, A_CREATE)
A_FIELDS(TvlLinkInstance, 1)

TvlLinkInstance::TvlLinkInstance(ADocument* doc, const TvlLinkSymbol& type, const Trf& trf)
    : Instance(doc, type.getId()) {
    setTrf(trf);
}

const TvlLinkSymbol* TvlLinkInstance::getTvlLinkSymbol() const { return asKindOf<TvlLinkSymbol>(getSymbol()); }

// Null if the type isn't a link type or has no document, so callers must check.
const ADocument* TvlLinkInstance::getOtherADoc() const {
    const TvlLinkSymbol* type = getTvlLinkSymbol();
    return type ? type->getOtherADoc() : nullptr;
}

// Covers both causes of change: the link is moved, or the content of its document changes.
void TvlLinkInstance::addAtomsOfContent(Arr<Atom>* atoms) const {
    atoms->append(Atom(AtomType::InstanceTransform, getId()));
    atoms->append(Atom(AtomType::LinkedDocument, getTypeId()));
}

// ---- References --------------------------------------------------------------------------------------------------

GeomRef makeLinkedGeomRef(ElementId linkInstanceId, const GeomRef& there) {
    // For element 7 seen through link 10, the outer reference has the id 10, and the inner one has
    // the foreign id 7 and no id of its own. getLinkedDocGeomRef reverses this.
    GeomRef next = there;
    next.setForeignElementId(there.getElementId());
    next.setElementId(ElementId());
    GeomRef linked(linkInstanceId, there.isWholeElement() ? -1 : 0);
    linked.setNextGRef(&next);
    return linked;
}

GeomRef getLinkedDocGeomRef(const GeomRef& linked) {
    // A reference without a next one gives an empty result, so it should be tested beforehand.
    GeomRef there = linked.getNextRef() ? *linked.getNextRef() : GeomRef();
    there.setElementId(there.getForeignElementId());
    there.setForeignElementId(ElementId());
    return there;
}

// Without a next reference, the linked part is invalid and the result denotes an element of the
// host.
HostOrLinkElementId getReferencedElement(const GeomRef& ref) {
    const GeomRef* next = ref.getNextRef();
    return HostOrLinkElementId(ref.getElementId(), ForeignElemRef(next ? next->getForeignElementId() : ElementId()));
}

// Joins two failures, no document and no such element, into one null.
static const Element* getLinkedDocElement(const TvlLinkInstance& link, ElementId id) {
    const ADocument* other = link.getOtherADoc();
    return other ? other->getElement(id) : nullptr;
}

bool TvlLinkInstance::convertPickToGeomRef(const Pick& pick, GeomRef* ref) const {
    if (!pick.isForeign())
        return Instance::convertPickToGeomRef(pick, ref);
    // The foreign part is a pick in the linked document, so its element converts it there before
    // the result is wrapped with this link's id.
    const Element* element = getLinkedDocElement(*this, pick.getForeignPart()->getElemId());
    GeomRef there;
    if (!element || !element->convertPickToGeomRef(*pick.getForeignPart(), &there))
        return false;
    *ref = makeLinkedGeomRef(getId(), there);
    return true;
}

bool TvlLinkInstance::convertGeomRefToPick(const GeomRef& ref, Pick* pick) const {
    if (!ref.getNextRef())
        return Instance::convertGeomRefToPick(ref, pick);
    const GeomRef there = getLinkedDocGeomRef(ref);
    const Element* element = getLinkedDocElement(*this, there.getElementId());
    Pick part;
    if (!element || !element->convertGeomRefToPick(there, &part))
        return false;
    *pick = Pick(getId());
    // The outer pick names the link and the foreign part names the element, as
    // convertPickToGeomRef expects.
    pick->setForeignPart(part);
    return true;
}

// If the linked file can't be read, the atoms make sure that references are updated once it can.
Err TvlLinkInstance::getPlaneFromGeomRef(const GeomRef& ref, Plane* plane, Arr<Atom>* parents) const {
    if (!ref.getNextRef())
        return Instance::getPlaneFromGeomRef(ref, plane, parents);
    // With `parents`, the plane isn't computed and `plane` stays unchanged.
    if (parents) {
        addAtomsOfContent(parents);
        return Err_Success;
    }
    const GeomRef there = getLinkedDocGeomRef(ref);
    const Element* element = getLinkedDocElement(*this, there.getElementId());
    Plane found;
    if (!element || element->getPlaneFromGeomRef(there, &found, nullptr))
        return Err_Failure;
    // The plane was found in the linked document's coordinates: with a link moved by (10, 0, 0),
    // the origin (1, 2, 0) becomes (11, 2, 0).
    if (plane)
        *plane = Plane(getTrf() * found.getFrame());
    return Err_Success;
}

// `ref` must be a linked reference. The node keeps its own coordinates; `trf` maps them to the
// host, first by the placement within the linked document, then by the link's transform.
const GNode* TvlLinkInstance::getLinkedDocGNode(const GeomRef& ref, Trf* trf) const {
    const GeomRef there = getLinkedDocGeomRef(ref);
    Trf placement;
    const GNode* node = getGNodeFromGeomRef(getLinkedDocElement(*this, there.getElementId()), there, &placement);
    *trf = getTrf() * placement;
    return node;
}

Element* getElementFromCorrectDocument(const ControlledConstDocAccess& doc, const HostOrLinkElementId& id,
                                       const DBView*) {
    // An id that isn't linked is looked up in the host; a null document gives null.
    if (!doc || !id.isLinked())
        return doc ? doc->getElement(id.hostId()) : nullptr;
    // The host id of a linked element must be that of a link instance; otherwise the result is
    // null.
    const auto* link = doc->getElementAs<TvlLinkInstance>(id.hostId());
    const ADocument* other = link ? link->getOtherADoc() : nullptr;
    return other ? other->getElement(id.linkedElement().id()) : nullptr;
}

// Returns an invalid id if the element can't be found.
ElementId getCategoryIdInHostDocument(const ControlledConstDocAccess& doc, const HostOrLinkElementId& id) {
    const Element* element = getElementFromCorrectDocument(doc, id);
    return element ? element->getCategoryId() : ElementId();
}

// ---- Watched elements --------------------------------------------------------------------------------------------

Pick makeLinkedPick(ElementId linkInstanceId, ForeignElemRef element) {
    Pick pick(linkInstanceId);
    pick.setForeignPart(Pick(element.id()));
    return pick;
}

ForeignElemRef getLinkedElement(const Pick& pick) {
    return pick.isForeign() ? ForeignElemRef(pick.getForeignPart()->getElemId()) : ForeignElemRef();
}

// For a pick in the host, the transform is the identity and `other` is `doc` itself. If nothing is
// found, `*element` is null and the other outputs are still set.
Err getElementAndTrfForCopyWatch(const ADocument* doc, const Pick& pick, const Element** element, Trf* trf,
                                 const ADocument** other) {
    const ADocument* there = doc;
    ElementId id = pick.getElemId();
    *trf = Trf();
    if (pick.isForeign()) {
        const auto* link = doc->getElementAs<TvlLinkInstance>(id);
        there = link ? link->getOtherADoc() : nullptr;
        // Must follow the lookup of the link, because until here `id` is the link's own id.
        id = getLinkedElement(pick).id();
        if (link)
            *trf = link->getTrf();
    }
    *element = there ? there->getElement(id) : nullptr;
    if (other)
        *other = there;
    return *element ? Err_Success : Err_NotFound;
}
