// Joined connectors name each other. Where only one of two does, after copying or in a damaged file, its name for the
// other is dropped.
#define A_SOURCE "TovelDB\\ConnectorRepair"
#include "Ostrel/DbgWarn.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/AtomType.h"
#include "TovelDB/Document/Element.h"
#include "TovelDB/Files/RegisterLoadRepair.h"

#include <algorithm>

namespace {

bool isNamedBack(const Connector& connector, const ConnectorId& ref) {
    const Element* element = connector.getDocument()->getElement(ref.m_elementId);
    const ConnectorManager* manager = element ? element->getConnectorManager() : nullptr;
    const Connector* other = manager ? manager->getConnectorFromConnectorId(ref) : nullptr;
    return other && std::any_of(other->getAllRefs().begin(), other->getAllRefs().end(),
                                [&](const ConnectorId& back) { return back.names(connector.connectorId()); });
}

template <class ShouldGo>
bool dropRefs(Element* element, const ShouldGo& shouldGo) {
    bool hasDropped = false;
    const ConnectorManager* manager = element->getConnectorManager();
    for (int i = 0; manager && i < manager->numConnectors(); ++i) {
        Connector* connector = manager->getAt(i);
        const Arr<ConnectorId> refs = connector->getAllRefs();
        for (const ConnectorId& ref : refs)
            if (shouldGo(*connector, ref)) {
                connector->forgetRef(ref);
                hasDropped = true;
            }
    }
    return hasDropped;
}

bool dropOneWayRefs(Element* element) {
    return dropRefs(element,
                    [](const Connector& connector, const ConnectorId& ref) { return !isNamedBack(connector, ref); });
}

void settleCopies(ADocument* doc, const kvo::Set<ElementId>& copies) {
    for (const ElementId id : copies)
        if (Element* copy = doc->getElement(id); copy && copy->getConnectorManager()) {
            dropOneWayRefs(copy);
            copy->markAtomTouched(
                AtomType::ConnectorReferences);  // it may have lost some before it was in the document
        }
}

// What is not copied has its own neighbours, which must not be taken for those of the copy.
void leaveOthers(Element* copy, const kvo::Set<ElementId>& originals) {
    dropRefs(copy, [&](const Connector&, const ConnectorId& ref) { return !originals.contains(ref.m_elementId); });
}

// What a copy was connected to by itself stays with the one that takes its place.
void keepOwnRefs(const Element& former, Element* copy, const kvo::Set<ElementId>& twins) {
    if (former.getConnectorManager() && copy->getConnectorManagerForWrite())
        copy->getConnectorManagerForWrite()->takeConnectionsOf(*former.getConnectorManager(), twins);
}

bool repairLoaded(ADocument* doc) {
    bool isDamaged = false;
    for (const ElementId id : doc->getAllElementIds())
        isDamaged = dropOneWayRefs(doc->getElement(id)) || isDamaged;
    if (isDamaged)
        A_WARN("Connectors named others that were not joined to them");
    return isDamaged;
}

const RegisterCopyRepair kSettleCopies(settleCopies, leaveOthers, keepOwnRefs);
const RegisterLoadRepair kRepairLoaded(repairLoaded);

}  // namespace
