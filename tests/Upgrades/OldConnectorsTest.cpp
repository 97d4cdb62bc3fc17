// In upgraded documents, pipes and ducts are still connected to their fittings, with the same flows.
#include "Connectors/FamilyConnectorPosition.h"
#include "Connectors/MEPFamilyConnectorCalculation.h"
#include "Connectors/MEPFamilyConnectorData.h"
#include "tests/Connectors/PipedProject.h"
#include "tests/support/OldDocument.h"

namespace {

// Rewrites the stored record of a connector into older or damaged forms and checks what opening
// the file makes of it. Each test calls connect for a joined piece and curve, builds an
// OldDocument from the project, changes the piece's text in its file and then opens it. The
// project in memory keeps its current form, so its ids serve to find the same elements in the
// opened document. Damage has to be written between building the OldDocument and opening it.
struct OldConnectorsTest : PipedProject {
    // Creates a component with one connector of this domain, and a curve connected to it.
    void connect(ElementId category, ConnectorDomainType::Enum domain) {
        // The number of elements keeps the family names apart when a test connects several pieces
        // in one document.
        piece = place(addFitting(("Piece " + std::to_string(doc.getAllElementIds().size())).c_str(), category, domain,
                                 {{{-1, 0, 0}, {-1, 0, 0}}}),
                      {10, 0, 0});
        // The connector is at -1 from a piece placed at x = 10, so the curve ends at x = 9,
        // exactly where the connector is.
        pipe = addCurve(domain, {0, 0, 0}, {9, 0, 0});
        join(pipe->getEndConnector(1), getConnector(piece, 0));
    }
    // Wraps the remaining data of a current connector in the stored form of an old one.
    static void makeOld(const OldDocument& old, ElementId id, const std::string& domain, const std::string& rest = "") {
        FileDamage::rewrite(old.file.path, id, [&](std::string text) {
            const std::string today = "{\"@class\":\"Connector\"";
            // The 14 is the length of the quoted key with its colon, so the position is that of
            // the list itself.
            const size_t begin = text.find(today), modifiers = text.find("\"m_modifiers\":", begin) + 14;
            EXPECT_NE(begin, text.npos);
            // Empties the list, so that modifiers found after opening must come from the old
            // record. This precedes the search for the record's end because it shortens the text.
            text.replace(modifiers, FileDamage::findEnd(text, modifiers) - modifiers, "[]");
            const size_t end = FileDamage::findEnd(text, begin);
            // The current record becomes the base of the old one: class, then rest, then the
            // domain, then the base. As rest goes in unchanged, it must be empty or end with a
            // comma.
            return text.replace(begin, end - begin,
                                "{\"@class\":\"FamilyConnector\"," + rest + "\"m_pDomain\":" + domain +
                                    ",\"@base\":" + text.substr(begin, end - begin) + "}");
        });
    }
    // Both pointers refer to the latest call of connect; a further call replaces them.
    FamilyInstance* piece = nullptr;
    MEPCurve* pipe = nullptr;
};

// Completes a domain record that was left open: the first closing brace ends the base, the second
// one the record itself.
constexpr const char* kBase = ",\"@base\":{\"@class\":\"ConnectorDomain\",\"@v\":1}}";

TEST_F(OldConnectorsTest, OldConnectorsAreConverted) {
    struct Case {
        ElementId category;
        ConnectorDomainType::Enum domain;
        // The record lacks its closing brace unless it is null, since kBase supplies it.
        std::string record, rest;
        double flow, coefficient;
    };
    // The first two rows keep flow and coefficient in the domain. The last has no domain, so its
    // coefficient of 0.7 comes from the connector itself and its flow is expected to be 0.
    const Case rows[] = {
        {OST_DuctFitting, ConnectorDomainType::Hvac,
         "{\"@class\":\"ConnectorDomainHvac\",\"@v\":6,\"m_dFlow\":0.3,\"m_dLossCoefficient\":1.5", "\"@v\":5,", 0.3,
         1.5},
        {OST_PipeFitting, ConnectorDomainType::Piping,
         "{\"@class\":\"ConnectorDomainPiping\",\"@v\":12,\"m_dFlow\":0.4,\"m_dCoefficient\":2", "\"@v\":5,", 0.4, 2},
        {OST_DuctFitting, ConnectorDomainType::Hvac, "null", "\"@v\":2,\"m_dLossCoefficient\":0.7,", 0, 0.7},
    };
    for (const Case& row : rows) {
        SCOPED_TRACE(row.record + row.rest);
        connect(row.category, row.domain);
        OldDocument old(doc, 2639);
        // A null domain is complete as it is; adding kBase would make the text invalid.
        makeOld(old, piece->getId(), row.record == "null" ? row.record : row.record + kBase, row.rest);
        ADocument* opened = old.open();
        ASSERT_TRUE(opened);
        const auto* oldPiece = opened->getElementAs<FamilyInstance>(piece->getId());
        ASSERT_EQ(oldPiece->getConnectorManager()->numConnectors(), 1);
        const Connector* connector = getConnector(oldPiece, 0);
        EXPECT_EQ(connector->getDomainType(), row.domain);
        const auto* calculation = findConnectorModifier<MEPFamilyConnectorCalculation>(connector);
        ASSERT_TRUE(calculation);
        // Starting at -1 shows whether the values were really written, because 0 is the expected
        // flow of the last row.
        double flow = -1, coefficient = -1;
        EXPECT_EQ(calculation->getLoadCalculated(flow), Err_Success);
        EXPECT_EQ(calculation->getCoefficient(coefficient), Err_Success);
        EXPECT_NEAR(flow, row.flow, 1e-9);
        EXPECT_NEAR(coefficient, row.coefficient, 1e-9);

        auto* oldPipe = opened->getElementAs<MEPCurve>(pipe->getId());
        EXPECT_TRUE(areJoined(connector, oldPipe->getEndConnector(1)));
        // Tests that the connection still works and isn't merely recorded: moving the pipe by 2 in
        // y must take the piece from (10, 0, 0) to (10, 2, 0).
        EXPECT_EQ(World::changeIn(opened, [&] { World::move(oldPipe, {0, 2, 0}); }), Err_Success);
        EXPECT_POINT(getPlace(oldPiece), {10, 2, 0});
        old.expectDone();
    }
}

// Connectors on a surface used to be slaves of another connector, with an offset from it.
TEST_F(OldConnectorsTest, OldSurfaceConnectorsKeepTheirPosition) {
    connect(OST_PipeFitting, ConnectorDomainType::Piping);
    OldDocument old(doc, 2639);
    makeOld(old, piece->getId(), "{\"@class\":\"ConnectorDomainPiping\",\"@v\":12" + std::string(kBase), "\"@v\":5,");
    // Relies on makeOld having written the FamilyConnector record, which now becomes the base of
    // the surface connector. The result is three records deep, with the current Connector
    // innermost.
    FileDamage::rewrite(old.file.path, piece->getId(), [](std::string text) {
        const size_t begin = text.find("{\"@class\":\"FamilyConnector\""), end = FileDamage::findEnd(text, begin);
        return text.replace(
            begin, end - begin,
            "{\"@class\":\"FamilySurfaceConnector\",\"@v\":1,\"m_dXOffset\":0.5,\"m_dYOffset\":-0.25,\"@base\":" +
                text.substr(begin, end - begin) + "}");
    });
    ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    const Connector* connector = getConnector(opened->getElementAs<FamilyInstance>(piece->getId()), 0);
    const auto* position = findConnectorModifier<MEPFamilySurfaceConnectorPosition>(connector);
    ASSERT_TRUE(position);
    // Both offsets are exact in binary, so they can be compared without a tolerance.
    EXPECT_EQ(position->getXOffset(), 0.5);
    EXPECT_EQ(position->getYOffset(), -0.25);
    EXPECT_TRUE(areJoined(connector, opened->getElementAs<MEPCurve>(pipe->getId())->getEndConnector(1)));
    old.expectDone();
}

// The domain is missing, but the family has it.
TEST_F(OldConnectorsTest, DamagedConnectorRecordKeepsItsPipe) {
    connect(OST_PipeFitting, ConnectorDomainType::Piping);
    OldDocument old(doc, 2639);
    // The record is well formed apart from the direction 99, which leads to the report claimed
    // below.
    makeOld(old, piece->getId(),
            "{\"@class\":\"ConnectorDomainPiping\",\"@v\":12,\"m_eDirection\":99" + std::string(kBase), "\"@v\":5,");
    ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    EXPECT_TRUE(claimReport("Please refer to FlowDirectionType."));
    const auto* oldPiece = opened->getElementAs<FamilyInstance>(piece->getId());
    EXPECT_EQ(getConnector(oldPiece, 0)->getDomainType(), ConnectorDomainType::Piping);
    EXPECT_TRUE(
        areJoined(getConnector(oldPiece, 0), opened->getElementAs<MEPCurve>(pipe->getId())->getEndConnector(1)));
}

TEST_F(OldConnectorsTest, ConnectorsRecoverTheirMissingDomain) {
    connect(OST_PipeFitting, ConnectorDomainType::Piping);
    // An empty string leaves just the base of the piping data; the other one puts that base into a
    // record of a different class.
    for (const std::string wrong : {"", "{\"@class\":\"MEPFamilySurfaceConnectorDataModifier\",\"@v\":2,\"@base\":"}) {
        // Each pass starts from a new file of the intact project, so the two kinds of damage don't
        // add up.
        OldDocument old(doc, OldDocument::kLastNumber);
        FileDamage::rewrite(old.file.path, piece->getId(), [&](std::string text) {
            const size_t begin = text.find("{\"@class\":\"MEPFamilyConnectorDataPiping\""),
                         end = FileDamage::findEnd(text, begin), base = text.find("\"@base\":", begin) + 8;
            // Takes the value of the base without the last brace, which belongs to the piping
            // record around it. This works because the base is the record's last member. A wrapped
            // base then needs a brace of its own.
            return text.replace(begin, end - begin,
                                wrong + text.substr(base, end - 1 - base) + (wrong.empty() ? "" : "}"));
        });
        ADocument* opened = old.open();
        ASSERT_TRUE(opened);
        const Connector* connector = getConnector(opened->getElementAs<FamilyInstance>(piece->getId()), 0);
        EXPECT_TRUE(findConnectorModifier<MEPFamilyConnectorDataPiping>(connector)) << wrong;
        // Finding the piping data alone wouldn't reveal a leftover modifier beside it, so the
        // number is checked as well.
        EXPECT_EQ(connector->getModifiers().size(), 3);
        old.expectDone();
    }
}

}  // namespace
