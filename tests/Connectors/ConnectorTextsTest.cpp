// A selected component shows sizes and flows beside its connectors.
#include "Ductory/HylSystem.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "Pictal/GText.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Parameters/UnitsElem.h"
#include "tests/Connectors/PipedProject.h"

namespace {

// Every test here selects a component and compares all texts of its controls as one string, so a
// missing, extra, reordered or no longer editable text makes the comparison fail.
struct ConnectorTextsTest : PipedProject {
    // Editable texts are in brackets.
    std::string select(const FamilyInstance* piece) {
        std::string texts;
        for (const ElementId id : createControls(piece)) {
            bool isVisible = true;
            // The found nodes point into these graphics, so their texts are copied before the
            // owner frees the graphics at the end of the round.
            const Owner<GRep> graphics(doc.getElement(id)->generateGRep(plan, &isVisible));
            Arr<const GNode*> found;
            parseForGNodes(
                graphics.get(),
                [](const GNode* node) {
                    // Only texts may be taken, because the loop below uses each found node as a
                    // GText without checking.
                    return asKindOf<GText>(node) ? GNodeSearchAnswer::Take : GNodeSearchAnswer::Pass;
                },
                &found);
            for (const GNode* node : found) {
                const std::string text = asKindOf<GText>(node)->getText().c_str();
                // A control command on the node is what makes a text editable. The bar ends each
                // text, so even an empty one leaves a trace.
                texts.append(node->getGInfo().getControlCommand() ? "[" + text + "]" : text).append("|");
            }
        }
        return texts;
    }
};

TEST_F(ConnectorTextsTest, LampsShowTheirLoad) {
    // Lengths are in feet internally and a watt contains square metres, so one watt is 1 /
    // 0.3048², or about 10.764 internal units.
    constexpr double watt = 1 / (0.3048 * 0.3048);
    // Poles, balance and voltage are fixed values of the connector, while the load is driven by a
    // parameter of the family. That is why the load alone is expected in brackets.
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
    // In a circuit, its name comes first and the load loses its brackets.
    EXPECT_EQ(select(lamp), " Kitchen|  #2| 230 V| 60 VA|");
}

// The second family has the voltage as an instance parameter.
TEST_F(ConnectorTextsTest, LampsTakeTheVoltageOfTheirCircuit) {
    // A volt contains square metres like a watt, so it has the same factor.
    constexpr double volt = 1 / (0.3048 * 0.3048);
    const auto addLamp = [&](const char* name, bool isOpen) {
        return place(addFamily(name, OST_LightingFixtures,
                               [&](Family* family) {
                                   End end{{0, 0, 0},
                                           {0, 0, 1},
                                           {{HYL_ELEC_NUMBER_OF_POLES, ParamStorage(2)},
                                            {HYL_ELEC_VOLTAGE, ParamStorage(230 * volt)}}};
                                   if (isOpen) {
                                       // The parameter starts at 12 V and takes precedence over
                                       // the 230 V that the connector still has as a fixed value.
                                       const ElementId voltage =
                                           draw(new ParamElemFamily(&doc, family->getId(), false))->getId();
                                       family->addUserParam(voltage, ParamStorage(12 * volt));
                                       // As an instance parameter it can differ between lamps of
                                       // the same type.
                                       family->getDefaultParamsForWrite()->setInstanceParam(voltage, true);
                                       end.driven = {{HYL_ELEC_VOLTAGE, voltage}};
                                   }
                                   addBlock({0, 0, 0}, {1, 1, 1});
                                   addEnd(end, ConnectorDomainType::Electrical);
                                   // This has to follow addEnd, as the connector must exist before
                                   // the family's data is computed from it.
                                   ConnectorElem::computeAndSetFamilyData(family, family);
                               }),
                     {0, 0, 0});
    };
    FamilyInstance *fixed = addLamp("Fixed", false), *open = addLamp("Open", true);
    const auto getVoltage = [&](const FamilyInstance* lamp) {
        return getConnector(lamp, 0)->getParameterValue(HYL_ELEC_VOLTAGE)->asDouble() / volt;
    };
    EXPECT_NEAR(getVoltage(open), 12, 1e-9);
    HylSystem* circuit = nullptr;
    change([&] {
        // The lamps join the switch system before the circuit, so the voltage must not simply be
        // looked up in the first system of a connector.
        auto* lever = draw(new HylSystem(&doc, ConnectorDomainType::Electrical, SystemClassification::Switch, "Door"));
        circuit = draw(new HylSystem(&doc, ConnectorDomainType::Electrical, SystemClassification::Power, "Kitchen"));
        // The fixed lamp comes first and gives the circuit its 230 V, which the open lamp then
        // takes over from its own 12 V.
        for (FamilyInstance* lamp : {fixed, open})
            for (HylSystem* system : {lever, circuit})
                EXPECT_EQ(system->addMember(getConnector(lamp, 0)), Err_Success);
    });
    EXPECT_NEAR(getVoltage(open), 230, 1e-9) << "as the first member has it";
    EXPECT_EQ(circuit->getParameterValue(HYL_ELEC_NUMBER_OF_POLES)->asInteger(), 2);
    change([&] {
        const DoubleParameterValue voltage(110 * volt);
        const IntegerParameterValue tooMany(4);
        EXPECT_EQ(circuit->setParameterValue(HYL_ELEC_VOLTAGE, &voltage), Err_Success);
        // The refused number of poles must not spoil the change, since the new voltage is expected
        // to be kept.
        EXPECT_NE(circuit->setParameterValue(HYL_ELEC_NUMBER_OF_POLES, &tooMany), Err_Success);
    });
    EXPECT_NEAR(getVoltage(open), 110, 1e-9);
    // The fixed lamp has no parameter that could take the 110 V.
    EXPECT_NEAR(getVoltage(fixed), 230, 1e-9);
    change([&] { doc.deleteElementAndChildren(circuit->getId()); });
    // The lamp's own 12 V return with the end of the circuit, so they must not get lost while it
    // is a member.
    EXPECT_NEAR(getVoltage(open), 12, 1e-9);
}

TEST_F(ConnectorTextsTest, FittingsShowTheirSize) {
    const std::vector<std::pair<ElementId, ElementId>> round = {{CONNECTOR_RADIUS, FURNITURE_WIDTH}},
                                                       box = {{CONNECTOR_WIDTH, FURNITURE_WIDTH},
                                                              {CONNECTOR_HEIGHT, FURNITURE_HEIGHT}};
    // The radius of 0.5 ft is shown as a diameter of 1 ft, or 304.8 mm.
    FamilySymbol* elbow = addFitting("Elbow", OST_PipeFitting, ConnectorDomainType::Piping,
                                     {{{-1, 0, 0}, {-1, 0, 0}, {}, round}, {{0, 1, 0}, {0, 1, 0}, {}, round}},
                                     MEPBehaviorBits::Elbow, PartType::Elbow, {{FURNITURE_WIDTH, 0.5}});
    EXPECT_EQ(select(place(elbow, {0, 0, 0})), "[304.8 mm]|[304.8 mm]|");
    // The height is a type parameter, given by the false, so it is shown without brackets. The
    // width of 2 ft is 609.6 mm and can be edited.
    FamilySymbol* cap = addFitting("Cap", OST_DuctFitting, ConnectorDomainType::Hvac,
                                   {{{-1, 0, 0}, {-1, 0, 0}, {}, box, ConnectorProfileType::Rectangular}}, 0,
                                   PartType::None, {{FURNITURE_WIDTH, 2}, {FURNITURE_HEIGHT, 1, false}});
    EXPECT_EQ(select(place(cap, {0, 0, 0})), "[609.6 mm ]|x 304.8 mm|");
}

TEST_F(ConnectorTextsTest, AirFlowHasItsOwnUnit) {
    change([&] { UnitsElem::find(&doc)->setUnits(AUnits(UnitSystem::Imperial)); });
    AString text;
    // Flow is in cubic feet per second internally, so 3 becomes 3 * 60 = 180 per minute.
    EXPECT_TRUE(getParamDef(&doc, HYL_DUCT_FLOW_PARAM)->formatString(&doc, ParamStorage(3.0), &text));
    EXPECT_EQ(text, "180 CFM");
}

}  // namespace
