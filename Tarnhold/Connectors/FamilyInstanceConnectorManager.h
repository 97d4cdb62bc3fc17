// The connectors of a placed instance, made from the connectors of its type.
#pragma once

#include "TovelDB/Helpers/ConnectorManager.h"

class DBView;
class GGroup;
class GRep;

class FamilyInstanceConnectorManager : public ConnectorManager {
    A_CLASS(FamilyInstanceConnectorManager)
public:
    explicit FamilyInstanceConnectorManager(Element* owner) : ConnectorManager(owner) {}
    ~FamilyInstanceConnectorManager() override;
    // Takes the connectors over to another type. Non-zero when what is connected cannot follow; then nothing has changed.
    virtual Err changeSymbolId(ElementId /*newTypeId*/) { return Err_Success; }
    // Values of the connectors that tell types apart.
    virtual void getAdditionalParamsToMatch(Arr<ElementId>*) const {}

    // Connectors have no graphics yet. Null when there is nothing to draw.
    Owner<GGroup> generateGGroupConnectorPoints() const;
    void generateGRep(const DBView*, bool* /*visible*/, GRep*) const {}

private:
    FamilyInstanceConnectorManager() = default;
};
