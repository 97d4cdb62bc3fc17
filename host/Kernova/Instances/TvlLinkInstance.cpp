#include "Kernova/Instances/TvlLinkInstance.h"

#include "Kernova/Instances/TvlLinkSymbol.h"
#include "Ostrel/ADDTable.h"
#include "Pictal/Pick.h"

A_CLASS_DEF(TvlLinkInstance, Instance, A_CREATE)
A_FIELDS(TvlLinkInstance, 1)

TvlLinkInstance::TvlLinkInstance(ADocument* doc, const TvlLinkSymbol& type, const Trf& trf)
    : Instance(doc, type.getId()) {
    setTrf(trf);
}

const TvlLinkSymbol* TvlLinkInstance::getTvlLinkSymbol() const { return asKindOf<TvlLinkSymbol>(getSymbol()); }

const ADocument* TvlLinkInstance::getOtherADoc() const {
    const TvlLinkSymbol* type = getTvlLinkSymbol();
    return type ? type->getOtherADoc() : nullptr;
}

Element* getElementFromCorrectDocument(const ControlledConstDocAccess& doc, const HostOrLinkElementId& id,
                                       const DBView*) {
    if (!doc || !id.isLinked())
        return doc ? doc->getElement(id.hostId()) : nullptr;
    const auto* link = doc->getElementAs<TvlLinkInstance>(id.hostId());
    const ADocument* other = link ? link->getOtherADoc() : nullptr;
    return other ? other->getElement(id.linkedElement().id()) : nullptr;
}

ElementId getCategoryIdInHostDocument(const ControlledConstDocAccess& doc, const HostOrLinkElementId& id) {
    const Element* element = getElementFromCorrectDocument(doc, id);
    return element ? element->getCategoryId() : ElementId();
}

// ---- What is watched ---------------------------------------------------------------------------------------------

Pick makeLinkedPick(ElementId linkInstanceId, ForeignElemRef element) {
    Pick pick(linkInstanceId);
    pick.setForeignPart(Pick(element.id()));
    return pick;
}

ForeignElemRef getLinkedElement(const Pick& pick) {
    return pick.isForeign() ? ForeignElemRef(pick.getForeignPart()->getElemId()) : ForeignElemRef();
}

Err getElementAndTrfForCopyWatch(const ADocument* doc, const Pick& pick, const Element** element, Trf* trf,
                                 const ADocument** other) {
    const ADocument* there = doc;
    ElementId id = pick.getElemId();
    *trf = Trf();
    if (pick.isForeign()) {
        const auto* link = doc->getElementAs<TvlLinkInstance>(id);
        there = link ? link->getOtherADoc() : nullptr;
        id = getLinkedElement(pick).id();
        if (link)
            *trf = link->getTrf();
    }
    *element = there ? there->getElement(id) : nullptr;
    if (other)
        *other = there;
    return *element ? Err_Success : Err_NotFound;
}
