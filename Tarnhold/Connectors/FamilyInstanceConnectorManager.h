// The connectors of a placed component, created from those of its family. When the type changes, they stay connected as
// far as the new type has matching connectors.
//
// A connector has the same index as in the family. The slaves of surface connector m have the indices m * 1000 + 1 and
// up; logical connectors start at 50000.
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
    // Call this before the type is changed. On failure nothing has changed.
    Err changeSymbolId(ElementId newTypeId);
    ConnectorId addConnector(Connector* connector, int index) override;
    // Takes ownership of the slave unless the returned id is invalid. Its position is given along the axes of the
    // master, or as a point.
    ConnectorId addSlaveSurfaceConnector(Connector* slave, const Connector* master, double x, double y);
    ConnectorId addSlaveSurfaceConnector(Connector* slave, const Connector* master, const XYZ& point);
    Connector* getSeatFor(const Connector& joining, Connector* connector) override;
    ConnectorId getMasterConnector(int masterIndex) const;
    Arr<Connector*> getSlaveConnectors(int masterIndex) const;
    int getNextSlaveConnectorIndex(int masterIndex) const;
    int getNextSystemConnectorIndex() const;
    void removeMasterConnector(const ConnectorId& id);  // including its slaves
    void warnAboutLostConnections() const;              // call this before the component disappears
    bool isNewFamily(ElementId newTypeId) const;
    // False while a family is being edited in the document, and for categories without ducts, pipes or wires.
    bool isValidFamily() const;

    // ---- Regeneration (FamilyInstanceConnectorManager_Steps.cpp) ----------------------------------------------------
    void getAllAtoms(const Element* owner, Arr<Atom>* atoms) const override;
    void getDetermRegenSteps(const Element* owner, Arr<RegenStep*>* steps) const override;
    void addAppearanceParents(const Element* owner, Arr<Atom>* parents) const override;
    void addFinishParents(const Element* owner, Arr<Atom>* parents) const override;
    Err onFinishStep(Element* owner) override;  // removes surface connectors that are no longer in use

    // ---- Relations between the connectors (FamilyInstanceConnectorManager_Queries.cpp) ------------------------------
    // `main` receives the run of a domain: its primary connector, then the one at the other end. Err_NotFound without
    // connectors. All functions append.
    Err getMain(ConnectorDomainType::Enum domain, Arr<const Connector*>* main) const;
    Err getBranches(ConnectorDomainType::Enum domain, Arr<const Connector*>* branches) const;  // determined by the flow
    Err getBranchesOfFamilyConnector(ConnectorDomainType::Enum domain, Arr<const Connector*>* branches) const;
    // Err_NotApplicable if the flow direction is unknown.
    Err getDownstreamConnector(ConnectorDomainType::Enum domain, const Connector** connector) const;
    Err getUpstreamConnector(ConnectorDomainType::Enum domain, const Connector** connector) const;
    // `mains` are two connectors on one line facing away from each other, `others` the rest. False if there is no such
    // pair.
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
    // Parameters that types must match in, because they drive connector sizes.
    void getAdditionalParamsToMatch(Arr<ElementId>* params) const;
    Err getPreferredMoveNormVector(const Pick* pick, double* normal, bool* found) const;
    Err getWorkPlane(XYZ* normal, XYZ* origin) const;
    void offset(const XYZ& way, bool moveOrigin);

    // ---- Graphics (FamilyInstanceConnectorManager_Graphics.cpp) -----------------------------------------------------
    // The distance from the instance's origin to a connector, and its direction; 0 if there is none. If the first main
    // connector of a fitting is at the origin, the distance is measured to the second one.
    double getConnectorLengthToOrigin(int position, XYZ* direction) const;
    double getConnectorLengthToOrigin(ElementId connected, XYZ* direction) const;
    // Determines the scale of annotation symbols, which have the same size on paper in every view.
    double getConnectorLengthForAnnotationScale() const;
    // Moves the origin of such a symbol, of half the given length, so that it meets its neighbours. Duct symbols are
    // not moved.
    Err getConnectorLengthToOriginAndAnnotationScaledOrigin(double length, XYZ* origin) const;
    bool getDrawnPlace(const DBView& view, const Connector& connector, XYZ* place) const override;
    // Draws a point at each connector that can be connected. Null if there are none.
    Owner<GGroup> generateGGroupConnectorPoints() const;
    // Adds the symbol that building systems draw for a fitting in plans with coarse detail.
    void generateGRep(const DBView* view, GRep* graphics) const;

    // ---- Controls beside a selected component (FamilyInstanceConnectorManager_Controls.cpp) -------------------------
    // Adds temporary controls to the document, and their ids to `created`.
    void createControls(ADocument* doc, Arr<ElementId>* created, ElementId viewId, const GView* window,
                        RestrictTempElemCreation restriction) const;
    bool showRotationControl(int position) const;  // whether the component can be rotated about this connector

private:
    FamilyInstanceConnectorManager() = default;
    const FamilyInstance* getInstance() const;  // null for other elements
    void removeObsolete(const kvo::Set<int>& familyIndices);
    void refreshConnectorDomain(Connector* connector, ConnectorDomainType::Enum domain);
    bool canTakeSlave(const Connector* slave, const Connector* master) const;
};

// Shows the user the elements that were connected to a missing connector, as they may have to be deleted, too.
void warnAboutLostConnection(ADocument* doc, const Arr<ElementId>& connected);
void warnAboutLostSystem(ADocument* doc, ElementId component, ElementId system);
