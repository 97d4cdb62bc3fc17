// What a family says of one of its connectors. The family keeps one such cell for each, in the order of its types'
// connector data.
#pragma once

#include "Ostrel/Kvo.h"
#include "Ostrel/Owner.h"
#include "TovelDB/Connectors/ConnectorEnumerations.h"
#include "TovelDB/Document/CellInterface.h"
#include "TovelDB/Document/DocumentEnumerations.h"

class FamilyParams;

class ConnectorDataCell : public Cell {
    A_CLASS(ConnectorDataCell)
public:
    ConnectorDataCell();
    ConnectorDataCell(ConnectorDomainType::Enum domain, int connectorIdx);
    ~ConnectorDataCell() override;

    int m_connectorType = ConnectorType::End;
    int m_domain = ConnectorDomainType::Undefined;
    int m_connectorIdx = -1;
    int m_profile = ConnectorProfileType::Round;

    // The values that the connector has of its own. A parameter of the family may drive one of them; -1 when none does.
    const FamilyParams* getRelevantParams() const { return m_params.get(); }
    FamilyParams* getRelevantParams() { return m_params.get(); }
    ElementId getDrivingFamParam(ElementId connectorParam) const;
    void setDrivingFamParam(ElementId connectorParam, ElementId familyParam);
    // Of the given cells those with a size that the family parameter drives: how many there are, and their indices.
    static int countCorrelated(const Arr<const ConnectorDataCell*>& cells, ElementId familyParam,
                               Arr<int>* connectorIndices = nullptr);

    void addDeletionParents(const Element* element, DeletionParentsArgs* args, kvo::Set<ElementId>* parents,
                            DependencySets* dependencies, kvo::Set<ElementId>* referenced) const override;
    bool updateForDeletion(Element* element, UpdateForDeletionArgs* args,
                           const kvo::Closure1<ElementId, bool>& isDeleted, ADocument* doc) override;

protected:
    int getCellSortKeyVirtual() const override { return CellSortKey::ConnectorData; }

private:
    Owner<FamilyParams> m_params;  // never null
    kvo::Map<ElementId, ElementId> m_drivingParams;
};
