/*
 * Looks up the adder for an element's runtime class and lets it fill `atoms`, which stays
 * untouched without a document, element or adder.
 */
#include "TovelDB/Regeneration/ReplicaElemDepAdder.h"

#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/Element.h"

void ReplicaElemDepAdder::addAtoms(const ControlledConstDocAccess& doc, ElementId id, Arr<Atom>* atoms) {
    const Element* element = doc ? doc->getElement(id) : nullptr;
    if (!element)
        return;
    if (const auto* adder = DetachedVirtualSlot::find<ReplicaElemDepAdder>(element->getRuntimeClass()))
        adder->addAtomsImpl(doc, id, atoms);
}
