// Size, load and flow of connectors, which depend on the family, the component, its type and the connected elements.
#include "Connectors/MEPConnectorUtilsFamily.h"
#include "Connectors/MEPFamilyConnectorCalculation.h"
#include "Connectors/MEPFamilyConnectorData.h"
#include "Ductory/HylSystem.h"
#include "tests/Connectors/PipedProject.h"

namespace {

// Most tests place one component whose connectors are described by a list of ends, then read or
// write it through two modifiers of a connector: the data modifier for parameters, and the
// calculation for flow, direction and system. Positions count the connectors in the order of the
// ends. Writes have to be made inside change, and the results are checked inside it or after it,
// depending on when they are stored.
struct ConnectorValuesTest : PipedProject {
    // The piece gets no behavior bits and no part type, so its connectors are told apart by their
    // own values alone. The lengths are family parameters that can drive these values.
    FamilyInstance* placeWith(ElementId category, ConnectorDomainType::Enum domain, const std::vector<End>& ends,
                              const std::vector<Length>& lengths = {}) {
        return place(addFitting("Piece", category, domain, ends, 0, PartType::None, lengths), {0, 0, 0});
    }
    static MEPFamilyConnectorDataModifier* getData(const FamilyInstance* piece, int position = 0) {
        return findConnectorModifier<MEPFamilyConnectorDataModifier>(getConnector(piece, position));
    }
    static MEPFamilyConnectorCalculation* getCalculation(const FamilyInstance* piece, int position = 0) {
        return findConnectorModifier<MEPFamilyConnectorCalculation>(getConnector(piece, position));
    }
    // This draws an element, so it must be called inside change. Only the first connector of the
    // member is added.
    ElementId addSystem(ConnectorDomainType::Enum domain, const FamilyInstance* member) {
        auto* system = draw(new HylSystem(&doc, domain, SystemClassification::Undefined, "System"));
        // An ASSERT can't be used here, as it returns without a value.
        EXPECT_EQ(system->addMember(getConnector(member, 0)), Err_Success);
        return system->getId();
    }
    static double read(const FamilyInstance* piece, ElementId param, int position = 0) {
        // A failed read leaves the -1, which no test expects, so the result code needn't be
        // checked.
        double value = -1;
        getData(piece, position)->getParam(param, value);
        return value;
    }
};

TEST_F(ConnectorValuesTest, LoadsAreDividedAmongThePhases) {
    // A balanced load is the total divided by the number of poles, so 9000 on two poles gives 4500
    // for each of the first two phases. Otherwise the total is ignored and becomes the sum of the
    // phases in use, such as 100 + 200 = 300 for two poles, and the unused phase reads as 0.
    const struct {
        int numPoles;
        bool isBalanced;
        double total, phases[3];  // input
        double expectedTotal, expected[3];
    } rows[] = {
        {1, true, 9000, {1, 1, 1}, 9000, {9000, 0, 0}},       {2, true, 9000, {1, 1, 1}, 9000, {4500, 4500, 0}},
        {3, true, 9000, {1, 1, 1}, 9000, {3000, 3000, 3000}}, {1, false, 7, {100, 200, 300}, 100, {100, 0, 0}},
        {2, false, 7, {100, 200, 300}, 300, {100, 200, 0}},   {3, false, 7, {100, 200, 300}, 600, {100, 200, 300}},
        {4, false, 7, {100, 200, 300}, 7, {100, 200, 300}},  // number of poles without a rule
    };
    // The order matches that of the phases in the rows, as both are used with the same index.
    constexpr ElementId phases[] = {HYL_ELEC_APPARENT_LOAD_PHASE1, HYL_ELEC_APPARENT_LOAD_PHASE2,
                                    HYL_ELEC_APPARENT_LOAD_PHASE3};
    for (const auto& row : rows) {
        SCOPED_TRACE(std::to_string(row.numPoles) + (row.isBalanced ? " balanced" : ""));
        const FamilyInstance* lamp = placeWith(OST_LightingFixtures, ConnectorDomainType::Electrical,
                                               {{{0, 0, 0},
                                                 {0, 0, 1},
                                                 {{HYL_ELEC_NUMBER_OF_POLES, ParamStorage(row.numPoles)},
                                                  {HYL_ELEC_BALANCED_LOAD, ParamStorage(int(row.isBalanced))},
                                                  {HYL_ELEC_APPARENT_LOAD, ParamStorage(row.total)},
                                                  {HYL_ELEC_POWER_FACTOR, ParamStorage(0.5)},
                                                  {phases[0], ParamStorage(row.phases[0])},
                                                  {phases[1], ParamStorage(row.phases[1])},
                                                  {phases[2], ParamStorage(row.phases[2])}}}});
        EXPECT_NEAR(read(lamp, HYL_ELEC_APPARENT_LOAD), row.expectedTotal, 1e-9);
        double sum = 0;
        for (int phase = 0; phase < 3; ++phase) {
            EXPECT_NEAR(read(lamp, phases[phase]), row.expected[phase], 1e-9);
            sum += row.expected[phase];
        }
        // The true load comes from the phases and not from the total. With four poles the total
        // stays 7, but the true load is 0.5 * (100 + 200 + 300) = 300.
        EXPECT_NEAR(read(lamp, HYL_ELEC_TRUE_LOAD), 0.5 * sum, 1e-9);
    }
}

// A family drives one of them, and both can be written.
TEST_F(ConnectorValuesTest, RadiusAndDiameterStayConsistent) {
    for (const bool isByRadius : {true, false}) {
        SCOPED_TRACE(isByRadius);
        const ElementId driven = isByRadius ? CONNECTOR_RADIUS : CONNECTOR_DIAMETER;
        // Both rounds describe the same size, a radius of 0.25 or a diameter of 0.5, so the same
        // values are expected from both parameters.
        FamilyInstance* piece = placeWith(OST_PipeFitting, ConnectorDomainType::Piping,
                                          {{{0, 0, 0}, {1, 0, 0}, {}, {{driven, FURNITURE_WIDTH}}}},
                                          {{FURNITURE_WIDTH, isByRadius ? 0.25 : 0.5}});
        EXPECT_NEAR(read(piece, CONNECTOR_RADIUS), 0.25, 1e-9);
        EXPECT_NEAR(read(piece, CONNECTOR_DIAMETER), 0.5, 1e-9);
        change([&] { EXPECT_EQ(getData(piece)->setParam(CONNECTOR_RADIUS, 0.3), Err_Success); });
        // The written radius reaches the parameter that drives the connector, converted if that
        // one is a diameter: 0.3 becomes 0.6.
        EXPECT_NEAR(piece->getParameterValue(FURNITURE_WIDTH)->asDouble(), isByRadius ? 0.3 : 0.6, 1e-9);
        change([&] { EXPECT_EQ(getData(piece)->setParam(CONNECTOR_DIAMETER, 0.8), Err_Success); });
        EXPECT_NEAR(read(piece, CONNECTOR_RADIUS), 0.4, 1e-9);
        // The two writes were separate changes, so this takes back the diameter of 0.8 and leaves
        // the radius of 0.3.
        undo();
        EXPECT_NEAR(read(piece, CONNECTOR_RADIUS), 0.3, 1e-9);
    }
}

// The size is a type parameter, so the fitting switches to the type that matches its pipe, if there is one.
TEST_F(ConnectorValuesTest, FittingsFindTheTypeForTheirPipe) {
    // Both ends depend on one parameter, so a change of type resizes the whole coupling.
    const std::vector<std::pair<ElementId, ElementId>> byType = {{CONNECTOR_RADIUS, FURNITURE_WIDTH}};
    FamilySymbol* narrow = addFitting("Coupling", OST_PipeFitting, ConnectorDomainType::Piping,
                                      {{{-1, 0, 0}, {-1, 0, 0}, {}, byType}, {{1, 0, 0}, {1, 0, 0}, {}, byType}}, 0,
                                      PartType::None, {{FURNITURE_WIDTH, 0.5, false}});
    FamilySymbol* wide = nullptr;
    change([&] {
        // The second type belongs to the same family and differs from the first one by its width.
        wide = draw(narrow->getSymbolFamily()->createSymbol());
        wide->setName("Wide");
        const DoubleParameterValue radius(0.75);
        EXPECT_EQ(wide->setParameterValue(FURNITURE_WIDTH, &radius), Err_Success);
        wide->setActive(true, &doc);
    });
    FamilyInstance* coupling = place(narrow, {10, 0, 0});
    MEPCurve* pipe = addPipe({0, 0, 0}, {9, 0, 0});
    // The coupling's first connector is at 10 - 1 = 9, which is where the pipe ends.
    join(pipe->getEndConnector(1), getConnector(coupling, 0));
    // Each size is set in a change of its own, so that a single undo takes back exactly one step.
    // The joint has to survive the switch to another type.
    const auto expectType = [&](double size, const FamilySymbol* type) {
        change([&] { pipe->setSize(size, size); });
        EXPECT_EQ(coupling->getTypeId(), type->getId()) << size;
        EXPECT_TRUE(areJoined(getConnector(coupling, 0), pipe->getEndConnector(1)));
    };
    expectType(0.75, wide);
    // The coupling keeps the type it has, although the narrow one would be nearer: 0.6 is 0.1 from
    // 0.5 but 0.15 from 0.75.
    expectType(0.6, wide);  // no type has this width
    expectType(0.5, narrow);
    // The size of the pipe and the type it led to are taken back together.
    undo();
    EXPECT_EQ(coupling->getTypeId(), wide->getId());
}

TEST_F(ConnectorValuesTest, FlowsPassThroughLinkedConnectors) {
    // The first end has a preset flow of 3 into the piece. The second has no flow of its own, but
    // refers to the first by its index, which counts from 1. It can therefore only get a flow
    // through this link.
    const auto makeEnds = [](int ownSystem, int otherSystem) {
        return std::vector<End>{{{-1, 0, 0},
                                 {-1, 0, 0},
                                 {{HYL_DUCT_FLOW_DIRECTION_PARAM, ParamStorage(int(FlowDirectionType::In))},
                                  {HYL_DUCT_FLOW_CONFIGURATION_PARAM, ParamStorage(int(LoadConfiguration::Preset))},
                                  {HYL_DUCT_FLOW_PARAM, ParamStorage(3.0)},
                                  {HYL_DUCT_CONNECTOR_SYSTEM_CLASSIFICATION_PARAM, ParamStorage(ownSystem)}}},
                                {{1, 0, 0},
                                 {1, 0, 0},
                                 {{CONNECTOR_REFERENCE_INDEX, ParamStorage(1)},
                                  {HYL_DUCT_CONNECTOR_SYSTEM_CLASSIFICATION_PARAM, ParamStorage(otherSystem)}}}};
    };
    // The link holds if both systems are the same or one is undefined. Between supply and return
    // air it is ignored, which leaves a flow of 0.
    const struct {
        int ownSystem, otherSystem;
        double flow;
    } rows[] = {
        {SystemClassification::SupplyAir, SystemClassification::SupplyAir, 3},
        {SystemClassification::SupplyAir, SystemClassification::Undefined, 3},
        {SystemClassification::SupplyAir, SystemClassification::ReturnAir, 0},  // adjacent, but not linked
    };
    for (const auto& row : rows) {
        SCOPED_TRACE(row.otherSystem);
        const FamilyInstance* piece =
            placeWith(OST_DuctFitting, ConnectorDomainType::Hvac, makeEnds(row.ownSystem, row.otherSystem));
        FlowDirectionType::Enum direction{};
        bool isDetermined = false;
        EXPECT_EQ(getCalculation(piece, 1)->getDirectionCalculated(direction, &isDetermined), Err_Success);
        // The direction is the opposite of the other end's, and is expected even in the row where
        // the ends aren't linked.
        EXPECT_EQ(direction, FlowDirectionType::Out);
        EXPECT_TRUE(isDetermined);
        // The -1 shows that a flow of 0 was really returned and not just left over.
        double flow = -1;
        EXPECT_EQ(getCalculation(piece, 1)->getLoadCalculated(flow), Err_Success);
        EXPECT_NEAR(flow, row.flow, 1e-9);
    }
}

TEST_F(ConnectorValuesTest, TheFlowDirectionDeterminesTheDownstreamConnector) {
    constexpr int in = FlowDirectionType::In, out = FlowDirectionType::Out, both = FlowDirectionType::Bidirectional;
    // In supply air a single connector with inward flow is downstream, otherwise a single one with
    // outward flow. With two inward connectors and one outward, only the outward one is
    // unambiguous, hence 2. Nothing is unique with two of each, or if all are bidirectional.
    const struct {
        std::vector<int> directions;
        int system, downstream;  // -1: unknown
    } rows[] = {
        {{in, out}, SystemClassification::SupplyAir, 0},     {{in, out}, SystemClassification::ReturnAir, 1},
        {{in, out}, SystemClassification::Undefined, 1},     {{in, both}, SystemClassification::SupplyAir, 0},
        {{in, in, out}, SystemClassification::SupplyAir, 2}, {{in, in, out, out}, SystemClassification::SupplyAir, -1},
        {{both, both}, SystemClassification::SupplyAir, -1},
    };
    for (const auto& row : rows) {
        std::vector<End> ends;
        std::string trace = std::to_string(row.system);
        for (const int direction : row.directions) {
            // The size is taken before the end is added, so the connectors are at x = 0, 1, 2 and
            // so on and don't coincide.
            ends.push_back({{double(ends.size()), 0, 0},
                            {0, 0, 1},
                            {{HYL_DUCT_FLOW_DIRECTION_PARAM, ParamStorage(direction)},
                             {HYL_DUCT_CONNECTOR_SYSTEM_CLASSIFICATION_PARAM, ParamStorage(row.system)}}});
            trace.append(" ").append(std::to_string(direction));
        }
        SCOPED_TRACE(trace);
        const FamilyInstance* piece = placeWith(OST_DuctFitting, ConnectorDomainType::Hvac, ends);
        const auto* connectors = static_cast<const FamilyInstanceConnectorManager*>(piece->getConnectorManager());
        // If no connector can be determined, the null has to remain along with the error.
        const Connector* down = nullptr;
        EXPECT_EQ(connectors->getDownstreamConnector(ConnectorDomainType::Hvac, &down),
                  row.downstream < 0 ? Err_NotApplicable : Err_Success);
        EXPECT_EQ(down, row.downstream < 0 ? nullptr : connectors->getAt(row.downstream));
    }
}

// The run consists of the primary connector and the one linked to it, even if a branch is larger.
TEST_F(ConnectorValuesTest, RunAndBranchConnectorsAreDistinguished) {
    const auto size = [](double diameter) { return std::pair(CONNECTOR_DIAMETER, ParamStorage(diameter)); };
    // The second end is primary and refers to index 3, which counts from 1 and so means the end at
    // position 2. These two have a diameter of 1, between the branches of 2 and 0.5, so neither
    // the largest nor the smallest size could identify the run.
    const std::vector<End> ends = {
        {{0, 1, 0}, {0, 1, 0}, {size(2)}},
        {{-1, 0, 0},
         {-1, 0, 0},
         {size(1), {HYL_CONNECTOR_ISPRIMARY, ParamStorage(1)}, {CONNECTOR_REFERENCE_INDEX, ParamStorage(3)}}},
        {{1, 0, 0}, {1, 0, 0}, {size(1)}},
        {{0, 0, 1}, {0, 0, 1}, {size(0.5)}},
    };
    const FamilyInstance* piece = placeWith(OST_PipeFitting, ConnectorDomainType::Piping, ends);
    const auto* connectors = static_cast<const FamilyInstanceConnectorManager*>(piece->getConnectorManager());
    Arr<const Connector*> main, branches;
    EXPECT_EQ(connectors->getMain(ConnectorDomainType::Piping, &main), Err_Success);
    EXPECT_EQ(connectors->getBranchesOfFamilyConnector(ConnectorDomainType::Piping, &branches), Err_Success);
    EXPECT_EQ(main, (Arr<const Connector*>{connectors->getAt(1), connectors->getAt(2)}));
    EXPECT_EQ(branches, (Arr<const Connector*>{connectors->getAt(0), connectors->getAt(3)}));
    // The component and its symbol have to agree, as the order can be asked from either.
    const Element* owners[] = {piece, piece->getComputedSymbol()};
    for (const Element* owner : owners) {
        Arr<int> order;
        MEPConnectorUtils::getConnectorOrderBySize(owner, ConnectorDomainType::Piping, order);
        // The order isn't by size alone. The branches come first, with 2 before 0.5, followed by
        // the two connectors of the run.
        EXPECT_EQ(order, (Arr<int>{0, 3, 1, 2}));
    }
}

// An analysis may replace its results until the transaction is committed.
TEST_F(ConnectorValuesTest, CalculatedValuesAreStoredOnCommit) {
    FamilyInstance* piece = placeWith(OST_PipeFitting, ConnectorDomainType::Piping, {{{0, 0, 0}, {1, 0, 0}}});
    const auto getFlow = [&] {
        double flow = -1;
        getCalculation(piece)->getLoadCalculated(flow);
        return flow;
    };
    change([&] {
        // The result can be read at once, before the change is committed.
        EXPECT_EQ(getCalculation(piece)->setLoadCalculated(4), Err_Success);
        EXPECT_EQ(getFlow(), 4);
        // The stored flow is still 0 here, so there is nothing to change compared with it. The
        // pending 4 must nevertheless be dropped, or it would be stored on commit.
        EXPECT_EQ(getCalculation(piece)->setLoadCalculated(0), Err_NothingToChange);
        EXPECT_EQ(getFlow(), 0);
        EXPECT_EQ(getCalculation(piece)->setLoadCalculated(5), Err_Success);
    });
    EXPECT_EQ(getFlow(), 5);
    // Setting the stored value again must not leave a step of its own, because the following undo
    // is expected to take back the change from 0 to 5.
    change([&] { EXPECT_EQ(getCalculation(piece)->setLoadCalculated(5), Err_NothingToChange); });
    undo();
    EXPECT_EQ(getFlow(), 0);
    redo();
    EXPECT_EQ(getFlow(), 5);
    double actual = 0;
    EXPECT_EQ(getCalculation(piece)->getActualFlow(actual), Err_Success);
    EXPECT_EQ(actual, 5);
}

// The flow also drives a parameter of the component, which is written after the regeneration.
TEST_F(ConnectorValuesTest, OnlyTheLastCalculatedResultIsStored) {
    // The flow is driven by the width, which starts at 1, so a stored flow can be read from the
    // component.
    FamilyInstance* piece =
        placeWith(OST_DuctFitting, ConnectorDomainType::Hvac,
                  {{{0, 0, 0}, {1, 0, 0}, {}, {{HYL_DUCT_FLOW_PARAM, FURNITURE_WIDTH}}}}, {{FURNITURE_WIDTH, 1}});
    change([&] { addSystem(ConnectorDomainType::Hvac, piece); });
    // Each row starts with the value left by the one before. The first and the last end with the
    // value already stored, 1 and 4, so the differing results before it must be forgotten and not
    // written.
    const std::pair<std::vector<double>, double> rows[] = {{{3, 1}, 1}, {{3, 4}, 4}, {{5, 6, 4}, 4}};
    for (const auto& [results, expected] : rows) {
        change([&] {
            for (const double flow : results) {
                getCalculation(piece)->setLoadCalculated(flow);
                // The parameters are updated after every result, so that an early one would be
                // written if it weren't replaced.
                getCalculation(piece)->updateCalculatedParams();
            }
        });
        EXPECT_EQ(piece->getParameterValue(FURNITURE_WIDTH)->asDouble(), expected) << results[0];
    }
}

TEST_F(ConnectorValuesTest, AFlowWithAFormulaIsNotReplacedByThatOfItsSystem) {
    FamilySymbol* type = addFitting("Piece", OST_DuctFitting, ConnectorDomainType::Hvac,
                                    {{{0, 0, 0}, {1, 0, 0}, {}, {{HYL_DUCT_FLOW_PARAM, FURNITURE_WIDTH}}}}, 0,
                                    PartType::None, {{FURNITURE_WIDTH, 1}});
    // The formula gives a constant 1, as lengths are in feet internally.
    change([&] { EXPECT_EQ(type->getSymbolFamily()->setFormula(FURNITURE_WIDTH, "1 ft"), Err_Success); });
    FamilyInstance* piece = place(type, {0, 0, 0});
    change([&] { addSystem(ConnectorDomainType::Hvac, piece); });
    // The calculated 3 can't be written against the formula, and this must not make the whole
    // change fail.
    EXPECT_EQ(change([&] {
                  getCalculation(piece)->setLoadCalculated(3);
                  getCalculation(piece)->updateCalculatedParams();
              }),
              Err_Success);
    EXPECT_EQ(piece->getParameterValue(FURNITURE_WIDTH)->asDouble(), 1);
    bool isFixed = false;
    EXPECT_EQ(getData(piece)->isParamFixed(HYL_DUCT_FLOW_PARAM, isFixed), Err_Success);
    // The formula makes the connector's flow fixed, although it is driven by a parameter that
    // could otherwise be written.
    EXPECT_TRUE(isFixed);
}

TEST_F(ConnectorValuesTest, DeletedSystemsAreForgotten) {
    FamilyInstance* piece = placeWith(OST_PipeFitting, ConnectorDomainType::Piping, {{{0, 0, 0}, {1, 0, 0}}});
    join(addPipe({0, 0, 0}, {9, 0, 0})->getEndConnector(0), getConnector(piece, 0));
    // An invalid id stands for no system, both before the first one and after a deletion.
    const auto getSystem = [&] {
        ElementId id;
        getCalculation(piece)->getSystemCalculated(id, true);
        return id;
    };
    // The system is added and deleted within one change, so it must not be stored on commit.
    change([&] { doc.deleteElementAndChildren(addSystem(ConnectorDomainType::Piping, piece)); });
    EXPECT_EQ(getSystem(), ElementId());
    ElementId system;
    change([&] { system = addSystem(ConnectorDomainType::Piping, piece); });
    EXPECT_EQ(getSystem(), system);
    // Here the system was already stored by an earlier change and has to be cleared from the
    // connector.
    change([&] { doc.deleteElementAndChildren(system); });
    EXPECT_EQ(getSystem(), ElementId());
}

TEST_F(ConnectorValuesTest, PanelsStoreTheDirectionOfTheirCircuit) {
    FamilyInstance* panel =
        placeWith(OST_ElectricalEquipment, ConnectorDomainType::Electrical, {{{0, 0, 0}, {0, 0, 1}}});
    ElementId circuit;
    change([&] { circuit = addSystem(ConnectorDomainType::Electrical, panel); });
    const auto getDirection = [&] {
        ElementId id;
        EXPECT_EQ(getData(panel)->getParam(HYL_CIRCUIT_DIRECTION, id), Err_Success);
        return id;
    };
    // Membership in a circuit doesn't set the direction by itself.
    EXPECT_EQ(getDirection(), ElementId());
    change([&] { EXPECT_EQ(getData(panel)->setParam(HYL_CIRCUIT_DIRECTION, circuit), Err_Success); });
    EXPECT_EQ(getDirection(), circuit);
    // The circuit still exists after this, but the panel has left it, so the stored direction has
    // to go as well.
    change([&] { getConnector(panel, 0)->removeAllRefs(); });
    EXPECT_EQ(getDirection(), ElementId());
}

}  // namespace
