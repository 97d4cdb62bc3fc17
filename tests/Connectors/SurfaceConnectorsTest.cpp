// Conduits on the face of a cabinet. Each has its own connector there, which exists as long as the conduit is
// connected.
#include "Connectors/MEPFamilyConnectorDataModifier.h"
#include "tests/Connectors/PipedProject.h"

namespace {

// Puts a cabinet with one surface connector on its top face into a project and joins two conduits
// to that face. The tests then move, resize, disconnect and delete parts, and look at what happens
// to the connector that each conduit has on the cabinet. Every test starts with three connectors
// there: the face and one for each conduit. getPlaceOf finds the latter by the id of its conduit.
struct CabinetWithConduits : PipedProject {
    static constexpr auto kDomain = ConnectorDomainType::CableTrayConduit;
    FamilyInstance* cabinet = nullptr;
    MEPCurve *first = nullptr, *second = nullptr;

    CabinetWithConduits() {
        cabinet = place(addFamily("Cabinet", OST_ElectricalEquipment,
                                  [&](Family* family) {
                                      addBlock({-0.5, -0.5, 0}, {0.5, 0.5, 1});
                                      addEnd({{0, 0, 1}, {0, 0, 1}, {{CONNECTOR_RADIUS, 0.3}}}, kDomain)
                                          ->setConnectorType(ConnectorType::Surface);
                                      ConnectorElem::computeAndSetFamilyData(family, family);
                                  }),
                        {0, 0, 0});
        first = addConduit({0.2, 0, 1}, 0.05);
        // Starts 0.5 above the face, so its end gets there only through the connection.
        second = addConduit({-0.2, 0.1, 1.5}, 0.02);
    }
    MEPCurve* addConduit(const XYZ& from, double radius) {
        MEPCurve* conduit = addCurve(kDomain, from, {from.x, from.y, 5});
        change([&] {
            conduit->setProfile(ConnectorProfileType::Round, radius, radius);
            // End 0 is the lower one, at `from`; the conduit runs straight up from it to z = 5.
            EXPECT_EQ(conduit->getEndConnector(0)->addRef(getConnector(cabinet, 0)), Err_Success);
        });
        return conduit;
    }
    const Connector* getPlaceOf(const MEPCurve* conduit) const {
        return cabinet->getConnectorManager()->findConnectorWhereConnected(conduit->getId(), ConnectorType::MaskAll);
    }
};

TEST_F(CabinetWithConduits, ConduitsAndTheirCabinetMoveTogether) {
    EXPECT_POINT(first->getEnd(0), {0.2, 0, 1});
    EXPECT_POINT(second->getEnd(0), {-0.2, 0.1, 1});  // moved down to the face
    moveBy(cabinet, {3, 0, 0});
    EXPECT_POINT(first->getEnd(0), {3.2, 0, 1});
    EXPECT_POINT(second->getEnd(0), {2.8, 0.1, 1});
    // The pull works in both directions: a moved conduit takes the cabinet along, which takes the
    // other conduit from y = 0.1 to 1.1.
    moveBy(first, {0, 1, 0});
    EXPECT_POINT(getPlace(cabinet), {3, 1, 0});
    EXPECT_POINT(second->getEnd(0), {2.8, 1.1, 1});
    expectSamePlacesInFile(doc);
}

TEST_F(CabinetWithConduits, ASurfaceConnectorTakesTheSizeOfItsConduit) {
    const auto getRadius = [&](const Connector* connector) {
        double size[2] = {0.0, 0.0};
        EXPECT_EQ(findConnectorModifier<MEPFamilyConnectorDataModifier>(connector)->getSize(size[0], size[1]),
                  Err_Success);
        // Both sizes of these round profiles are equal, so the first is enough.
        return size[0];
    };
    change([&] { second->setSize(0.04, 0.04); });
    EXPECT_DOUBLE_EQ(getRadius(getPlaceOf(first)), 0.05);
    EXPECT_DOUBLE_EQ(getRadius(getPlaceOf(second)), 0.04);
    EXPECT_DOUBLE_EQ(getRadius(getConnector(cabinet, 0)), 0.3) << "the whole face";
}

TEST_F(CabinetWithConduits, ASurfaceConnectorIsRemovedWithItsConduit) {
    const ConnectorManager* connectors = cabinet->getConnectorManager();
    const int face = getConnector(cabinet, 0)->connectorId().m_index;
    // The index is made from that of the face and a number in order of connection: a face with
    // index 2 would give 2001 and 2002.
    EXPECT_EQ(getPlaceOf(first)->connectorId().m_index, 1000 * face + 1);
    EXPECT_EQ(getPlaceOf(second)->connectorId().m_index, 1000 * face + 2);
    change([&] {
        // Connecting to the same face again is refused and adds no connector, so the count below
        // falls from 3 to 2 through the second conduit alone.
        EXPECT_EQ(first->getEndConnector(0)->addRef(getConnector(cabinet, 0)), Err_AlreadyPresent);
        second->getEndConnector(0)->removeAllRefs();
    });
    EXPECT_EQ(connectors->numConnectors(), 2);
    change([&] { doc.deleteElementAndChildren(first->getId()); });
    EXPECT_EQ(cabinet->getConnectorManager()->numConnectors(), 1);
    // One step for each change: the first brings back the deleted conduit, the second the removed
    // connection.
    undo();
    undo();
    EXPECT_EQ(cabinet->getConnectorManager()->numConnectors(), 3);
    EXPECT_TRUE(getPlaceOf(first) && getPlaceOf(second));
}

}  // namespace
