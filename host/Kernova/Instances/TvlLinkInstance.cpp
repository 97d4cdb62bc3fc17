#include "Kernova/Instances/TvlLinkInstance.h"

#include "Ostrel/ARuntimeClass.h"

A_CLASS_DEF(TvlLinkInstance, Instance, A_KIND_ONLY)

Element* getElementFromCorrectDocument(const ControlledConstDocAccess& doc, const HostOrLinkElementId& id,
                                       const DBView*) {
    return doc && !id.isLinked() ? doc->getElement(id.hostId()) : nullptr;
}

ElementId getCategoryIdInHostDocument(const ControlledConstDocAccess& doc, const HostOrLinkElementId& id) {
    const Element* element = getElementFromCorrectDocument(doc, id);
    return element ? element->getCategoryId() : ElementId();
}
