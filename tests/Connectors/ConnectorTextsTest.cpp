// A selected component tells beside its connectors how large they are and what goes through them.
#include "Ductory/HylSystem.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "Pictal/GText.h"
#include "tests/Connectors/PipedProject.h"

namespace {

struct ConnectorTextsTest : PipedProject {
    // Those that can be changed stand in brackets.
    std::string select(const FamilyInstance* piece) {
        std::string texts;
        for (const ElementId id : createControls(piece)) {
            bool isVisible = true;
            const Owner<GRep> graphics(doc.getElement(id)->generateGRep(plan, &isVisible));
            Arr<const GNode*> found;
            parseForGNodes(
                graphics.get(),
                [](const GNode* node) {
                    return asKindOf<GText>(node) ? GNodeSearchAnswer::Take : GNodeSearchAnswer::Pass;
                },
                &found);
            for (const GNode* node : found) {
                const std::string text = asKindOf<GText>(node)->getText().c_str();
                texts.append(node->getGInfo().getControlCommand() ? "[" + text + "]" : text).append("|");
            }
        }
        return texts;
    }
};

TEST_F(ConnectorTextsTest, LampsTellTheirLoad) {
    constexpr double watt = 1 / (0.3048 * 0.3048);
    FamilySymbol* type = addFitting("Lamp", OST_LightingFixtures, ConnectorDomainType::Electrical,
                                    {{{0, 0, 0},
                                      {0, 0, 1},
                                      {{HYL_ELEC_NUMBER_OF_POLES, ParamStorage(2)},
                                       {HYL_ELEC_BALANCED_LOAD, ParamStorage(1)},
                                       {HYL_ELEC_VOLTAGE, ParamStorage(230 * watt)}},
                                      {{HYL_ELEC_APPARENT_LOAD, FURNITURE_WIDTH}}}},
                                    0, PartType::None, {{FURNITURE_WIDTH, 60 * watt}});
    FamilyInstance* lamp = place(type, {0, 0, 0});
    EXPECT_EQ(select(lamp), "  #2| 230 V|[ 60 VA]|");
    change([&] {
        auto* circuit =
            draw(new HylSystem(&doc, ConnectorDomainType::Electrical, SystemClassification::Power, "Kitchen"));
        EXPECT_EQ(circuit->addMember(getConnector(lamp, 0)), Err_Success);
    });
    EXPECT_EQ(select(lamp), " Kitchen|  #2| 230 V| 60 VA|");
}

TEST_F(ConnectorTextsTest, FittingsTellTheirSize) {
    const std::vector<std::pair<ElementId, ElementId>> round = {{CONNECTOR_RADIUS, FURNITURE_WIDTH}},
                                                       box = {{CONNECTOR_WIDTH, FURNITURE_WIDTH},
                                                              {CONNECTOR_HEIGHT, FURNITURE_HEIGHT}};
    FamilySymbol* elbow = addFitting("Elbow", OST_PipeFitting, ConnectorDomainType::Piping,
                                     {{{-1, 0, 0}, {-1, 0, 0}, {}, round}, {{0, 1, 0}, {0, 1, 0}, {}, round}},
                                     MEPBehaviorBits::Elbow, PartType::Elbow, {{FURNITURE_WIDTH, 0.5}});
    EXPECT_EQ(select(place(elbow, {0, 0, 0})), "[304.8 mm]|[304.8 mm]|");
    FamilySymbol* cap = addFitting("Cap", OST_DuctFitting, ConnectorDomainType::Hvac,
                                   {{{-1, 0, 0}, {-1, 0, 0}, {}, box, ConnectorProfileType::Rectangular}}, 0,
                                   PartType::None, {{FURNITURE_WIDTH, 2}, {FURNITURE_HEIGHT, 1, false}});
    EXPECT_EQ(select(place(cap, {0, 0, 0})), "[609.6 mm ]|x 304.8 mm|");
}

}  // namespace
