// Joined connectors refer to each other. If only one side does, after copying or in a damaged file, its reference is
// dropped.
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

bool isReciprocal(const Connector& connector, const ConnectorId& ref) {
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
                    [](const Connector& connector, const ConnectorId& ref) { return !isReciprocal(connector, ref); });
}

void settleCopies(ADocument* doc, const kvo::Set<ElementId>& copies) {
    for (const ElementId id : copies)
        if (Element* copy = doc->getElement(id); copy && copy->getConnectorManager()) {
            dropOneWayRefs(copy);
            copy->markAtomTouched(AtomType::ConnectorReferences);  // some may have been dropped earlier
        }
}

// Elements that are not copied stay connected to the originals, not to the copies.
void leaveOthers(Element* copy, const kvo::Set<ElementId>& originals) {
    dropRefs(copy, [&](const Connector&, const ConnectorId& ref) { return !originals.contains(ref.m_elementId); });
}

// When a copy is replaced, its connections to elements outside the copied set are kept.
void keepOwnRefs(const Element& former, Element* copy, const kvo::Set<ElementId>& twins) {
    if (former.getConnectorManager() && copy->getConnectorManagerForWrite())
        copy->getConnectorManagerForWrite()->takeConnectionsOf(*former.getConnectorManager(), twins);
}

bool repairLoaded(ADocument* doc) {
    bool isDamaged = false;
    for (const ElementId id : doc->getAllElementIds())
        isDamaged = dropOneWayRefs(doc->getElement(id)) || isDamaged;
    if (isDamaged)
        A_WARN("Connectors referred to others that weren't connected to them");
    return isDamaged;
}

const RegisterCopyRepair kSettleCopies(settleCopies, leaveOthers, keepOwnRefs);
const RegisterLoadRepair kRepairLoaded(repairLoaded);

}  // namespace
