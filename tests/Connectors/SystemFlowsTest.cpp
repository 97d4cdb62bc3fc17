// Flows in a duct system, from its fan through a tee to its outlets.
#include "Ductory/HylSystem.h"
#include "Ductory/MEPConnectorCalculation.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Parameters/ParamValues.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "tests/Connectors/PipedProject.h"
#include "tests/support/Phases.h"

namespace {

// Builds a supply air system in which a fan feeds a trunk and a tee splits it into two ducts, each
// with an outlet at its end. Flows are preset at the outlets and add up towards the fan: 2 on the
// right and 0.5 at the back give 2.5 in the trunk. The tests alter outlets, options, phases or
// connections within `change` and then read the calculated flows, mostly through expectFlows,
// which compares the system, its connectors and its ducts together.
struct SystemFlowsTest : PipedProject {
    static constexpr auto kAir = ConnectorDomainType::Hvac;
    // The flow of the connector is tied to the family's FURNITURE_WIDTH, so setFlow can give each
    // outlet of this one type its own flow.
    FamilySymbol* outlets = addFitting("Outlet", OST_DuctTerminal, kAir,
                                       {{{0, 0, 0},
                                         {-1, 0, 0},
                                         {{HYL_DUCT_FLOW_CONFIGURATION_PARAM, ParamStorage(LoadConfiguration::Preset)}},
                                         {{HYL_DUCT_FLOW_PARAM, FURNITURE_WIDTH}}}},
                                       0, PartType::None, {{FURNITURE_WIDTH, 2}});
    // The order of the connectors gives the indices used below: 0 towards the trunk, 1 to the
    // right, 2 to the back. With the tee at x = 6 they lie at x = 5, x = 7 and y = 1, where the
    // ducts end.
    FamilySymbol* tees =
        addFitting("Tee", OST_DuctFitting, kAir,
                   {{{-1, 0, 0}, {-1, 0, 0}}, {{1, 0, 0}, {1, 0, 0}}, {{0, 1, 0}, {0, 1, 0}}}, 0, PartType::Tee);
    FamilyInstance* fan = nullptr;
    FamilyInstance* tee = nullptr;
    MEPCurve *trunk = nullptr, *right = nullptr, *back = nullptr;
    HylSystem* system = nullptr;

    SystemFlowsTest() {
        fan = place(
            addFitting(
                "Fan", OST_MechanicalEquipment, kAir,
                {{{0, 0, 0}, {1, 0, 0}, {{HYL_DUCT_FLOW_DIRECTION_PARAM, ParamStorage(FlowDirectionType::Out)}}}}),
            {0, 0, 0});
        tee = place(tees, {6, 0, 0});
        // The fan and the tee have to be there first, since the ducts connect to them as they are
        // drawn.
        trunk = addDuct({0, 0, 0}, {5, 0, 0}, getConnector(fan, 0), getConnector(tee, 0));
        right = addDuct({7, 0, 0}, {9, 0, 0}, getConnector(tee, 1), addOutlet({9, 0, 0}, 2));
        back = addDuct({6, 1, 0}, {6, 4, 0}, getConnector(tee, 2), addOutlet({6, 4, 0}, 0.5, {0, 1, 0}));
        change([&] {
            system = draw(new HylSystem(&doc, kAir, SystemClassification::SupplyAir, "Office"));
            system->setSourceId(fan->getId());
            // Only the fan's connector is added by hand; the tests expect flows in everything that
            // is connected to it.
            EXPECT_EQ(system->addMember(getConnector(fan, 0)), Err_Success);
        });
    }
    MEPCurve* addDuct(const XYZ& from, const XYZ& to, Connector* first, Connector* second) {
        MEPCurve* duct = addCurve(kAir, from, to);
        change([&] {
            EXPECT_EQ(duct->getEndConnector(0)->addRef(first), Err_Success);
            EXPECT_EQ(duct->getEndConnector(1)->addRef(second), Err_Success);
        });
        return duct;
    }
    // Returns the outlet's connector while it is still unconnected. The caller joins it to the end
    // of a duct or to a seat along it.
    Connector* addOutlet(const XYZ& at, double flow, const XYZ& direction = {1, 0, 0}) {
        FamilyInstance* outlet = place(outlets, at);
        // The connector points against the outlet's own X direction. For the duct at the back, {0,
        // 1, 0} turns it to {0, -1, 0}, towards the duct.
        change([&] { outlet->setInstRefDir(direction); });
        setFlow(outlet, flow);
        return getConnector(outlet, 0);
    }
    void setFlow(FamilyInstance* outlet, double flow) {
        change([&] { EXPECT_EQ(setParamValue(outlet, FURNITURE_WIDTH, flow), Err_Success); });
    }
    // Gets a connector between the ends of a duct, for a branch that joins it there.
    Connector* addSeat(MEPCurve* duct) {
        Connector* seat = nullptr;
        change([&] { seat = duct->getFreeSeat(); });
        return seat;
    }
    static double getFlow(const Connector* connector) {
        // No test expects a negative flow, so a call that sets nothing can't pass for a flow of
        // zero.
        double flow = -1;
        EXPECT_EQ(findConnectorModifier<MEPConnectorCalculation>(connector)->getLoadCalculated(flow), Err_Success);
        return flow;
    }
    // Ducts and the system give their flow as a parameter, connectors through their calculation.
    // The type of the argument selects the overload.
    static double getFlow(const Element* element) {
        return element->getParameterValue(HYL_DUCT_FLOW_PARAM)->asDouble();
    }
    void expectFlows(double ofTrunk, double ofRight, double ofBack, const char* when) {
        SCOPED_TRACE(when);
        EXPECT_DOUBLE_EQ(getFlow(system), ofTrunk);
        EXPECT_DOUBLE_EQ(getFlow(getConnector(fan, 0)), ofTrunk);
        EXPECT_DOUBLE_EQ(getFlow(getConnector(tee, 0)), ofTrunk);
        EXPECT_DOUBLE_EQ(getFlow(getConnector(tee, 1)), ofRight);
        EXPECT_DOUBLE_EQ(getFlow(getConnector(tee, 2)), ofBack);
        EXPECT_DOUBLE_EQ(getFlow(trunk), ofTrunk);
        EXPECT_DOUBLE_EQ(getFlow(right), ofRight);
        // One test deletes this duct. The tee's connector is compared even then, with an expected
        // flow of 0.
        if (doc.getElement(back->getId())) {
            EXPECT_DOUBLE_EQ(getFlow(back), ofBack);
        }
    }
    // Relies on addDuct having connected the outlet to end 1. That end must still have a
    // reference, as the first one is taken.
    FamilyInstance* getOutlet(const MEPCurve* duct) {
        return doc.getElementAs<FamilyInstance>(duct->getEndConnector(1)->getAllRefs()[0].m_elementId);
    }
};

TEST_F(SystemFlowsTest, DownstreamFlowsAddUpAfterEveryChange) {
    expectFlows(2.5, 2, 0.5, "drawn");
    setFlow(getOutlet(right), 3);
    expectFlows(3.5, 3, 0.5, "another preset flow");
    Connector* further = addOutlet({8, 0, 0}, 2);
    // The new outlet is halfway along the right duct, which runs from x = 7 to 9. Its 2 is added
    // to the 3 from the end: 5 in the duct, 5.5 in the trunk.
    change([&] { EXPECT_EQ(further->addRef(right->getFreeSeat()), Err_Success); });
    expectFlows(5.5, 5, 0.5, "an outlet along a duct");
    // Has to be read before the deletion, because getOutlet finds the outlet through the duct.
    const ElementId cutOff = getOutlet(back)->getId();
    change([&] { doc.deleteElementAndChildren(back->getId()); });
    expectFlows(5, 5, 0, "a duct less");
    EXPECT_DOUBLE_EQ(doc.getElement(cutOff)->getParameterValue(FURNITURE_WIDTH)->asDouble(), 0.5) << "keeps its own";
    undo();
    expectFlows(5.5, 5, 0.5, "undone");
    const Owner<ADocument> opened = reopen();
    // The opened document has its own elements, so they are looked up by id. Raising this outlet
    // from 0.5 to 1.5 takes the trunk from 5.5 to 6.5.
    auto* outlet = opened->getElementAs<FamilyInstance>(cutOff);
    World::changeIn(opened.get(), [&] { setParamValue(outlet, FURNITURE_WIDTH, 1.5); });
    EXPECT_DOUBLE_EQ(getFlow(opened->getElement(trunk->getId())), 6.5) << "in a file that was opened again";
}

TEST_F(SystemFlowsTest, FlowsOfAlternativeOptionsDoNotAddUp) {
    DesignOptionSet* set = nullptr;
    DesignOption* options[2] = {};
    FamilyInstance* outlets[2] = {};
    change([&] {
        set = draw(new DesignOptionSet(&doc, "Room"));
        for (DesignOption*& option : options)
            option = set->addOption("An option");
    });
    for (const int i : {0, 1}) {
        // The two outlets have flows of 1 and 2. The duct already carries 2 to its end, so it
        // should show 3 or 4, depending on the option, but not 5.
        Connector* outlet = addOutlet({7.5 + 0.5 * i, 0, 0}, 1 + i);
        outlets[i] = static_cast<FamilyInstance*>(outlet->ownerPtr());
        change([&] { EXPECT_EQ(outlet->addRef(right->getFreeSeat()), Err_Success); });
        change([&] { outlets[i]->setDesignOptionId(options[i]->getId()); });
    }
    expectFlows(3.5, 3, 0.5, "with the first option");
    // An outlet whose option isn't counted in the system still reports its own flow.
    EXPECT_DOUBLE_EQ(getFlow(getConnector(outlets[1], 0)), 2) << "as long as another is shown";
    change([&] { EXPECT_EQ(set->setPrimaryOption(options[1]), Err_Success); });
    expectFlows(4.5, 4, 0.5, "with the second option");
    // The primary option is deleted here, so the other one has to take its place and the duct goes
    // back to 2 + 1.
    change([&] { doc.deleteElementAndChildren(options[1]->getId()); });
    expectFlows(3.5, 3, 0.5, "with the only option");
    EXPECT_EQ(doc.getFailures()->getShown().size(), 0u);
}

// The system reports the flows after completion of all phases.
TEST_F(SystemFlowsTest, DemolishedElementsAreExcludedFromTheFlow) {
    ElementId phases[2];
    change([&] {
        for (ElementId& phase : phases)
            phase = addPhase(&doc);
        // Everything is created in the first of the new phases, so that demolition in the second
        // comes after it.
        for (const ElementId id : system->getElementIds())
            doc.getElement(id)->setPhaseCreated_(phases[0]);
    });
    const auto demolish = [&](std::initializer_list<Element*> elements, ElementId phase) {
        change([&] {
            for (Element* each : elements)
                each->setPhaseDemolished_(phase);
        });
    };
    FamilyInstance* outlet = getOutlet(right);
    demolish({outlet}, phases[1]);
    expectFlows(0.5, 0, 0.5, "without an outlet");
    EXPECT_DOUBLE_EQ(getFlow(getConnector(outlet, 0)), 2);
    // An invalid id as the phase means that the element is not demolished.
    demolish({outlet}, ElementId());
    expectFlows(2.5, 2, 0.5, "taken back");
    // The duct and its outlet go in the same phase. Until then the duct carries the outlet's 2,
    // while the system, which counts what is left at the end, is down to 0.5. Above, the outlet
    // went alone and the duct that stayed had 0.
    demolish({outlet, right}, phases[1]);
    EXPECT_DOUBLE_EQ(getFlow(system), 0.5);
    EXPECT_DOUBLE_EQ(getFlow(right), 2) << "as long as it is there";
    demolish({outlet, right}, ElementId());
    expectFlows(2.5, 2, 0.5, "both taken back");
    demolish({tee}, phases[1]);
    EXPECT_DOUBLE_EQ(getFlow(right), 0) << "nothing reaches it";
    demolish({tee}, ElementId());
    expectFlows(2.5, 2, 0.5, "connected again");
    EXPECT_EQ(doc.getFailures()->getShown().size(), 0u);
    // A second member besides the fan. Without one, the system could count as empty once the fan
    // has gone, which is not an error, as the last test shows.
    change([&] { EXPECT_EQ(system->addMember(getConnector(getOutlet(back), 0)), Err_Success); });
    // Taken while the fan still stands, so that the loop below reaches all parts of the system.
    const Arr<ElementId> all = system->getElementIds();
    demolish({fan}, phases[1]);
    EXPECT_EQ(system->getFlowState(), HylSystem::FlowState::NoSource);
    EXPECT_EQ(doc.getFailures()->getShown().size(), 1u);
    change([&] {
        for (const ElementId id : all)
            doc.getElement(id)->setPhaseDemolished_(phases[1]);
    });
    EXPECT_EQ(system->getFlowState(), HylSystem::FlowState::Known) << "all of it has gone";
}

TEST_F(SystemFlowsTest, DisconnectedCopiesHaveNoFlow) {
    kvo::Map<ElementId, ElementId> copies;
    // The trunk is not copied, so neither copy has a way to the fan. The originals must keep their
    // flows.
    change([&] { copyElementsInPlace(&doc, nullptr, {right->getId(), tee->getId()}, &copies); });
    EXPECT_DOUBLE_EQ(getFlow(doc.getElement(copies[right->getId()])), 0);
    EXPECT_DOUBLE_EQ(getFlow(getConnector(doc.getElementAs<FamilyInstance>(copies[tee->getId()]), 0)), 0);
    expectFlows(2.5, 2, 0.5, "copied");
    const BaseArray* row = nullptr;
    change([&] { row = BaseArray::create(&doc, {trunk->getId()}, Trf::translation({0, 9, 0}), 2); });
    // Member 1 is the copy, moved by 9 along Y and so away from the fan and the tee.
    EXPECT_DOUBLE_EQ(getFlow(doc.getElement(row->getMember(1)[0])), 0) << "in a row";
}

TEST_F(SystemFlowsTest, LoopsAndSystemsWithoutASourceReportUnknownFlow) {
    const auto expectState = [&](HylSystem::FlowState state, const char* said) {
        EXPECT_EQ(system->getFlowState(), state);
        const auto& shown = doc.getFailures()->getShown();
        // Leaves just this lambda on failure, before shown[0] is read from a list that may be
        // empty.
        ASSERT_EQ(shown.size(), said ? 1u : 0u);
        EXPECT_TRUE(!said || shown[0].text.contains(said)) << shown[0].text.c_str();
        // Otherwise the next call would count this failure again.
        doc.getFailures()->clearShown();
    };
    // Adds a second path from the trunk to the duct on the right.
    FamilyInstance *first = place(tees, {2, -3, 0}), *second = place(tees, {8, -3, 0});
    // A branch without outlets adds no flow and closes no ring yet.
    addDuct({2, -2, 0}, {2, 0, 0}, getConnector(first, 2), addSeat(trunk));
    expectState(HylSystem::FlowState::Known, nullptr);
    addDuct({3, -3, 0}, {7, -3, 0}, getConnector(first, 1), getConnector(second, 0));
    // This duct closes the ring: from the trunk through both new tees to the right duct, and back
    // through the first tee.
    addDuct({8, -2, 0}, {8, 0, 0}, getConnector(second, 2), addSeat(right));
    expectState(HylSystem::FlowState::Ring, "form a ring");
    EXPECT_DOUBLE_EQ(getFlow(getConnector(fan, 0)), 2.5) << "what leads to the ring is known";
    EXPECT_DOUBLE_EQ(getFlow(back), 0.5) << "and what branches off from it";
    EXPECT_DOUBLE_EQ(getFlow(getConnector(tee, 1)), 0);
    // Takes back the last change, in which the closing duct was connected. That is enough to open
    // the ring.
    undo();
    expectFlows(2.5, 2, 0.5, "undone");
    change([&] { doc.deleteElementAndChildren(fan->getId()); });
    EXPECT_DOUBLE_EQ(getFlow(trunk), 0);
    expectState(HylSystem::FlowState::Known, nullptr);  // the system has no members left
    change([&] { EXPECT_EQ(system->addMember(getConnector(getOutlet(back), 0)), Err_Success); });
    expectState(HylSystem::FlowState::NoSource, "no source");
}

}  // namespace
