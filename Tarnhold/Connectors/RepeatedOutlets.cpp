// Connects a copied pipe to the copied basin of a washstand, as in the original. Nested parts are only created after
// the copies, so they are searched for at the end of the pipe.
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/ElementPlaces.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Copying/RegisterCopyRepair.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/IndexAppInfo.h"
#include "TovelDB/Project/ElemsCoexist.h"
#include "TovelDB/Transactions/AfterExecutionCallback.h"

#include <algorithm>

namespace {

// Both the margin of the indexed boxes and the tolerance of findOutlet. With a smaller margin, the
// index could miss parts that findOutlet would accept.
constexpr double kReach = 0.001;

// A part is an instance nested in another one, which its valid super instance id shows.
bool isPartWithConnectors(const Element* element) {
    const auto* instance = asKindOf<FamilyInstance>(element);
    return instance && instance->getSuperInstanceId().isValid() && instance->getConnectorManager() &&
           instance->getConnectorManager()->numConnectors() > 0;
}

// Finds the connectors of parts by position.
class OutletPlaces : public IndexAppInfo<OutletPlaces, 1014, ElementPlaces> {
    A_CLASS(OutletPlaces)
public:
    using IndexAppInfo::IndexAppInfo;
    // The box spans all end connectors of a part, so a hit doesn't mean that there is a connector
    // at the point. That is why findOutlet compares the origins afterwards.
    static Outline getEntry(const Element& element) {
        Outline place;
        if (isPartWithConnectors(&element))
            for (const Connector* connector : element.getConnectorManager()->getConnectors(ConnectorType::End))
                if (XYZ at; connector->getOrigin(&at) == Err_Success)
                    place.addPoint(at);
        // An outline without points stays empty, so elements that aren't parts have no place in
        // the index.
        if (!place.isEmpty())
            place.addMargin_(kReach);
        return place;
    }
};
A_CLASS_DEF(OutletPlaces, AppInfo, A_CREATE)
A_FIELDS(OutletPlaces, 0)

class ConnectToPart : public AfterExecutionCallback {
public:
    ConnectToPart(const ConnectorId& copy, ElementId partType, int outlet)
        : m_copy(copy), m_partType(partType), m_outlet(outlet) {}
    Err operator()(ADocument* doc) const override {
        // The callback holds ids rather than pointers, since the copy may have been deleted by the
        // time it runs. Having nothing to connect counts as success.
        Element* element = doc->getElement(m_copy.m_elementId);
        ConnectorManager* connectors = element ? element->getConnectorManagerForWrite() : nullptr;
        Connector* copy = connectors ? connectors->getConnectorFromConnectorId(m_copy) : nullptr;
        XYZ end;
        // getOrigin returns an error code, so a nonzero result ends the search. A connector that
        // is already occupied keeps its connection.
        if (!copy || copy->getOrigin(&end) || connectors->isOccupied(m_copy, ConnectorType::MaskPhysical))
            return Err_Success;
        kvo::Set<ElementId> parts;
        OutletPlaces::get(doc).findNear(doc, Outline(end, end), &parts);
        for (const ElementId id : parts)
            if (Connector* outlet = findOutlet(doc->getElement(id), end);
                outlet && elemsCoexist(element, outlet->ownerPtr())) {
                // The first free outlet is taken, and the search stops so that the copy isn't
                // connected to several parts at the same point.
                copy->addRef(outlet);
                break;
            }
        return Err_Success;
    }
    // A pipe connected at both ends posts two callbacks, and both have to run.
    bool replaces(const AfterExecutionCallback&) const override { return false; }

private:
    // Null unless the part has the expected type and its connector with the stored index is free
    // and within reach of the end. If the original was connected to connector 2, another connector
    // of the part at the same point isn't accepted.
    Connector* findOutlet(Element* part, const XYZ& end) const {
        ConnectorManager* connectors =
            part && part->getTypeId() == m_partType ? part->getConnectorManagerForWrite() : nullptr;
        // A null part gets an invalid id here, which is never looked up because `connectors` is
        // null too.
        const ConnectorId id(part ? part->getId() : ElementId(), m_outlet, ConnectorType::End);
        Connector* outlet = connectors ? connectors->getConnectorFromConnectorId(id) : nullptr;
        XYZ at;
        const bool isFree = outlet && outlet->getOrigin(&at) == Err_Success && vecAlmostEqual(at, end, kReach) &&
                            !connectors->isOccupied(id, ConnectorType::MaskPhysical);
        return isFree ? outlet : nullptr;
    }

    ConnectorId m_copy;
    // The copied part has a new id, so it is recognized by the type it shares with the original's
    // part.
    ElementId m_partType;
    int m_outlet;  // index of the part's connector
};

// Copies from another document are skipped, as the recorded type id only has a meaning within one
// document. Copied parts are skipped as well, because the connection is made from the side of the
// pipe.
void connectToPartsLikeOriginal(const Element*, const Element& original, Element* copy) {
    ADocument* doc = copy->getDocument();
    if (original.getDocument() != doc || !original.getConnectorManager() || !copy->getConnectorManager() ||
        isPartWithConnectors(&original))
        return;
    for (const Connector* connector : original.getConnectorManager()->getConnectors(ConnectorType::End))
        for (const ConnectorId& ref : connector->getAllRefs())
            if (const Element* part = doc->getElement(ref.m_elementId);
                ref.m_type == ConnectorType::End && isPartWithConnectors(part)) {
                // The copy's connector is addressed by the index and type of the original's,
                // combined with the id of the copy.
                const ConnectorId own = connector->connectorId();
                doc->postAfterExecutionCallback(
                    new ConnectToPart({copy->getId(), own.m_index, own.m_type}, part->getTypeId(), ref.m_index),
                    nullptr);
            }
}

// Constructing this object when the program starts registers the function; nothing else here
// refers to it.
const RegisterCopyRepair kConnect(nullptr, nullptr, nullptr, nullptr, connectToPartsLikeOriginal);

}  // namespace
