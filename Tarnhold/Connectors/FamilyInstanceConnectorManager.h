// The connectors of a placed component, made from those of its family. They and what is connected to them outlive a
// change of type as far as the new type has the same connectors.
//
// A connector has the index of the family's. What sits on a surface connector m has the indices m * 1000 + 1 and up;
// logical connectors begin at 50000.
#pragma once

#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/Project/RestrictTempElemCreation.h"

class DBView;
class FamilyInstance;
class GGroup;
class GRep;
class GView;
class Pick;

class FamilyInstanceConnectorManager : public ConnectorManager {
    A_CLASS(FamilyInstanceConnectorManager)
public:
    explicit FamilyInstanceConnectorManager(Element* owner) : ConnectorManager(owner) {}
    ~FamilyInstanceConnectorManager() override;

    // ---- Connectors (FamilyInstanceConnectorManager.cpp) ------------------------------------------------------------
    bool createDefaultConnectors() override;
    // Before the component takes another type. Non-zero when it cannot; then nothing has changed.
    Err changeSymbolId(ElementId newTypeId);
    ConnectorId addConnector(Connector* connector, int index) override;
    // The slave is taken over unless the invalid id comes back. Its place is along the axes of the master, or a point.
    ConnectorId addSlaveSurfaceConnector(Connector* slave, const Connector* master, double x, double y);
    ConnectorId addSlaveSurfaceConnector(Connector* slave, const Connector* master, const XYZ& point);
    Connector* getSeatFor(const Connector& joining, Connector* connector) override;
    ConnectorId getMasterConnector(int masterIndex) const;
    Arr<Connector*> getSlaveConnectors(int masterIndex) const;
    int getNextSlaveConnectorIndex(int masterIndex) const;
    int getNextSystemConnectorIndex() const;
    void removeMasterConnector(const ConnectorId& id);  // with its slaves
    bool isNewFamily(ElementId newTypeId) const;
    // False while a family is edited in the document, and for categories without ducts, pipes or wires.
    bool isValidFamily() const;

    // ---- Regeneration (FamilyInstanceConnectorManager_Steps.cpp) ----------------------------------------------------
    void getAllAtoms(const Element* owner, Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(const Element* owner, Arr<RegenStep*>* steps) const override;
    void addAppearanceParents(const Element* owner, Arr<Atom>* parents) const override;
    void addFinishParents(const Element* owner, Arr<Atom>* parents) const override;
    Err onFinishStep(Element* owner) override;  // places on surfaces go with what stood there

    // ---- What the connectors are to each other (FamilyInstanceConnectorManager_Queries.cpp) -------------------------
    // The run of a domain: its primary connector, then the one where it leaves. Err_NotFound without connectors. All
    // append.
    Err getMain(ConnectorDomainType::Enum domain, Arr<const Connector*>* main) const;
    Err getBranches(ConnectorDomainType::Enum domain, Arr<const Connector*>* branches) const;  // as the flow goes
    Err getBranchesOfFamilyConnector(ConnectorDomainType::Enum domain, Arr<const Connector*>* branches) const;
    // Err_NotApplicable when the flow does not tell.
    Err getDownstreamConnector(ConnectorDomainType::Enum domain, const Connector** connector) const;
    Err getUpstreamConnector(ConnectorDomainType::Enum domain, const Connector** connector) const;
    // Two connectors that face away from each other on one line, and all others. False when there are none.
    bool getConnectorsOf(ConnectorDomainType::Enum domain, Arr<const Connector*>& mains,
                         Arr<const Connector*>& others) const;
    void getConnectorsOf(ConnectorDomainType::Enum domain, SystemClassification::Enum classification,
                         Arr<const Connector*>& connectors) const;
    int numConnectorsOf(ConnectorDomainType::Enum domain) const;
    int numConnectorsOf(ConnectorDomainType::Enum domain, SystemClassification::Enum classification) const;
    int numConnectorsOf(ConnectorDomainType::Enum domain, SystemClassification::Enum classification,
                        FlowDirectionType::Enum direction) const;
    int numDependentSystemsOf(ConnectorDomainType::Enum domain, SystemClassification::Enum classification) const;
    int numParentSystemsOf(ConnectorDomainType::Enum domain, SystemClassification::Enum classification) const;
    bool hasConnectorsOf(ConnectorDomainType::Enum domain) const;
    Err getLoadForClass(int loadClass, double& load) const;  // a ConnectorLoadClass
    Err getLoadForSystemType(SystemClassification::Enum classification, double& load) const;
    // Parameters that tell types apart, because connectors have their sizes from them.
    void getAdditionalParamsToMatch(Arr<ElementId>* params) const;
    Err getPreferredMoveNormVector(const Pick* pick, double* normal, bool* found) const;
    Err getWorkPlane(XYZ* normal, XYZ* origin) const;
    void offset(const XYZ& way, bool moveOrigin);

    // ---- Graphics (FamilyInstanceConnectorManager_Graphics.cpp) -----------------------------------------------------
    // From the instance's origin to the connector at a position, and the way that it faces; 0 for none. Fittings whose
    // first main connector stands at their origin are measured to the second one.
    double getConnectorLengthToOrigin(int position, XYZ* direction) const;
    double getConnectorLengthToOrigin(ElementId connected, XYZ* direction) const;
    // From which symbols that are as large on paper in every view take their scale.
    double getConnectorLengthForAnnotationScale() const;
    // Moves the origin of such a symbol, half as long as given, so that it meets those of its neighbours. Ducts stay.
    Err getConnectorLengthToOriginAndAnnotationScaledOrigin(double length, XYZ* origin) const;
    bool getDrawnPlace(const DBView& view, const Connector& connector, XYZ* place) const override;
    // A point for each connector to which something can be connected. Null when there is none.
    Owner<GGroup> generateGGroupConnectorPoints() const;
    // Adds what building systems draw of a fitting in plans that show little detail.
    void generateGRep(const DBView* view, GRep* graphics) const;

    // ---- Controls beside a selected component (FamilyInstanceConnectorManager_Controls.cpp) -------------------------
    // Adds them to the document for as long as they are shown, and their ids to the list.
    void createControls(ADocument* doc, Arr<ElementId>* created, ElementId viewId, const GView* window,
                        RestrictTempElemCreation restriction) const;
    bool showRotationControl(int position) const;  // whether the component can turn about this connector

private:
    FamilyInstanceConnectorManager() = default;
    const FamilyInstance* getInstance() const;  // null for other elements
    void removeObsolete(const kvo::Set<int>& familyIndices);
    void refreshConnectorDomain(Connector* connector, ConnectorDomainType::Enum domain);
    bool canTakeSlave(const Connector* slave, const Connector* master) const;
};
