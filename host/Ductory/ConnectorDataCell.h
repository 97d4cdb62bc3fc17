// The data that a family defines for one of its connectors. The family has one such cell per connector, in the same
// order as the connector data of its types.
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

    // The connector's own values. Each can be driven by a parameter of the family; -1 if there is none.
    const FamilyParams* getRelevantParams() const { return m_params.get(); }
    FamilyParams* getRelevantParams() { return m_params.get(); }
    ElementId getDrivingFamParam(ElementId connectorParam) const;
    void setDrivingFamParam(ElementId connectorParam, ElementId familyParam);
    // Counts the cells that have a size driven by this family parameter, and returns their indices.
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
