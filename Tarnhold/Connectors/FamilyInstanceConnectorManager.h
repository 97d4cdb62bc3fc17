// The connectors of a placed instance, made from the connectors of its type.
#pragma once

#include "TovelDB/Connectors/ConnectorManager.h"

class DBView;
class GGroup;
class GRep;

class FamilyInstanceConnectorManager : public ConnectorManager {
    A_CLASS(FamilyInstanceConnectorManager)
public:
    explicit FamilyInstanceConnectorManager(Element* owner) : ConnectorManager(owner) {}
    ~FamilyInstanceConnectorManager() override;
    // Takes the connectors over to another type. Non-zero when what is connected cannot follow; then nothing has
    // changed.
    virtual Err changeSymbolId(ElementId /*newTypeId*/) { return Err_Success; }
    // Values of the connectors that tell types apart.
    virtual void getAdditionalParamsToMatch(Arr<ElementId>*) const {}

    // The run of a domain: its primary connector, then the one where it leaves. False without connectors.
    bool getMain(ConnectorDomainType::Enum domain, Arr<const Connector*>* main) const;
    // From the instance's origin to a connector, and the way that it faces; 0 for none. Fittings whose first main
    // connector stands at their origin are measured to the second one.
    double getConnectorLengthToOrigin(int position, XYZ* direction) const;
    // From which symbols that are as large on paper in every view take their scale.
    double getConnectorLengthForAnnotationScale() const;
    // Moves the origin of such a symbol, half as long as given, so that it meets those of its neighbours. Ducts stay.
    Err getConnectorLengthToOriginAndAnnotationScaledOrigin(double length, XYZ* origin) const;

    // A point for each connector to which something can be connected. Null when there is none.
    Owner<GGroup> generateGGroupConnectorPoints() const;
    // Adds what building systems draw of a fitting in plans that show little detail.
    void generateGRep(const DBView* view, GRep* graphics) const;

private:
    FamilyInstanceConnectorManager() = default;
};
