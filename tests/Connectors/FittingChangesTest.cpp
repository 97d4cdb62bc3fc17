// A selected fitting can be rotated, or gain or lose a branch. The connected elements stay in place.
#include "Connectors/FamilyConnectorControl.h"
#include "Ductory/DLLAccess_Ductory.h"
#include "Gathra/ElementGroup.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Transactions/ADocWarnings.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "tests/Connectors/PipedProject.h"

namespace {

// Places fittings between pipes or ducts, edits them and checks where the connected ends lie and
// which connectors are joined afterwards. The edits come from the commands of a selected fitting's
// controls, from turning or mirroring elements, from new pipe sizes, or from direct calls to
// DLLAccess_Ductory. Edits run inside `change`, so a later `undo` can take them back and the
// former connections can be checked too. Connectors are addressed by their position in the type's
// list of ends, so that order decides what the expected indices mean.
struct FittingChangesTest : PipedProject {
    // The controls of a selected fitting that start the given command.
    std::vector<FamilyConnectorControl*> select(const FamilyInstance* fitting, CoreId::Enum command) {
        // The controls keep the order in which createControls gives their ids. The result is empty
        // if none of them starts the command, so an index into it relies on a known size.
        std::vector<FamilyConnectorControl*> found;
        // The controls are created anew at each call, so the result reflects the connections of
        // that moment. Ids that are not those of a FamilyConnectorControl give null and are passed
        // over.
        for (const ElementId id : createControls(fitting))
            if (auto* control = doc.getElementAs<FamilyConnectorControl>(id);
                control && control->getCommandId() == command)
                found.push_back(control);
        return found;
    }
};

TEST_F(FittingChangesTest, ValvesCanBeFlippedWithinTheirRun) {
    // The arms differ on purpose: 1 to the left, 2 to the right. A valve with equal arms could be
    // flipped without its origin moving, and the test could not tell whether the space between the
    // pipes was kept.
    FamilySymbol* type = addFitting("Valve", OST_PipeAccessory, ConnectorDomainType::Piping,
                                    {{{-1, 0, 0}, {-1, 0, 0}}, {{2, 0, 0}, {1, 0, 0}}}, MEPBehaviorBits::InRun);
    for (const double height : {0.0, 12.0}) {
        Level* level = nullptr;
        // The level gets a change of its own, so that it exists and has an id before the valve is
        // created on it.
        change([&] { level = addLevel(height); });
        FamilyInstance* valve = nullptr;
        change([&] {
            // The point has z 0 although the level may be at 12. The checks below expect the valve
            // at the level's height.
            double at[] = {10, 0, 0}, direction[] = {1, 0, 0};
            valve = draw(FamilyInstance::create(&doc, at, type->getId(), direction, ElementId(), level->getId()));
        });
        // The valve at 10 reaches from 10 - 1 = 9 to 10 + 2 = 12, so the pipes end exactly at its
        // connectors.
        MEPCurve *before = addPipe({0, 0, height}, {9, 0, height}), *after = addPipe({12, 0, height}, {20, 0, height});
        join(before->getEndConnector(1), getConnector(valve, 0));
        join(after->getEndConnector(0), getConnector(valve, 1));
        const auto arrows = select(valve, CoreId::FlipFitting);
        ASSERT_EQ(arrows.size(), 1u);
        // Starts as a failure, so the check below can't pass if the change doesn't get as far as
        // the flip.
        Err err = Err_Failure;
        change([&] { err = arrows[0]->flipFitting(&doc); });
        EXPECT_EQ(err, Err_Success);
        XYZ origin;
        valve->getInstanceOrigin(&origin);
        // The long arm now points to the left. With the origin at 11, connector 1 is at 11 - 2 = 9
        // and connector 0 at 11 + 1 = 12, so neither pipe has to change its length.
        EXPECT_POINT(origin, {11, 0, height});
        EXPECT_POINT(before->getEnd(1), {9, 0, height});
        EXPECT_POINT(after->getEnd(0), {12, 0, height});
        // The pipes stay where they are, so each one now meets the valve's other connector.
        EXPECT_TRUE(areJoined(before->getEndConnector(1), getConnector(valve, 1)));
        EXPECT_TRUE(areJoined(after->getEndConnector(0), getConnector(valve, 0)));
        // Moving the valve shows that the exchanged connections really work: the end of the pipe
        // has to follow to y = 1.
        moveBy(valve, {0, 1, 0});
        EXPECT_POINT(before->getEnd(1), {9, 1, height});
        // The first undo takes back the move and the second one the flip, which brings back the
        // original pairs of connectors.
        undo();
        undo();
        EXPECT_TRUE(areJoined(before->getEndConnector(1), getConnector(valve, 0)));
    }
    expectSamePlacesInFile(doc);
}

// However it is turned round, and wherever the middle of the turn is.
TEST_F(FittingChangesTest, AValveThatIsTurnedRoundExchangesItsPipes) {
    FamilySymbol* type = addFitting("Valve", OST_PipeAccessory, ConnectorDomainType::Piping,
                                    {{{-1, 0, 0}, {-1, 0, 0}}, {{2, 0, 0}, {1, 0, 0}}}, MEPBehaviorBits::InRun);
    // The connectors start at 9 and 12. A half turn about x = 10 brings them to 11 and 8, and so
    // does the mirror plane there. About 10.5, the middle between them, they exchange their places
    // exactly, and the pipes keep their lengths.
    const std::function<void(FamilyInstance*)> turns[] = {
        [&](FamilyInstance* valve) {
            rotateElements(&doc, {valve->getId()}, GLine({10, 0, 0}, {10, 0, 1}), std::numbers::pi);
        },
        [&](FamilyInstance* valve) {
            rotateElements(&doc, {valve->getId()}, GLine({10.5, 0, 0}, {10.5, 0, 1}), std::numbers::pi);
        },
        [&](FamilyInstance* valve) {
            mirrorElements(&doc, {valve->getId()}, Plane({1, 0, 0}, {10, 0, 0}));
        },
        [](FamilyInstance* valve) { valve->flipX(); },
    };
    FamilyInstance* valve = place(type, {10, 0, 0});
    MEPCurve *before = addPipe({0, 0, 0}, {9, 0, 0}), *after = addPipe({12, 0, 0}, {20, 0, 0});
    join(before->getEndConnector(1), getConnector(valve, 0));
    join(after->getEndConnector(0), getConnector(valve, 1));
    // By reference, because the trace below takes the index of the turn from its address within
    // the array. A copy would have an unrelated address.
    for (const auto& turn : turns) {
        SCOPED_TRACE(&turn - turns);
        change([&] { turn(valve); });
        // Exchanging the pipes has to work without a message to the user, even where their ends
        // have to move.
        EXPECT_TRUE(doc.getFailures()->getShown().empty());
        EXPECT_TRUE(areJoined(before->getEndConnector(1), getConnector(valve, 1)));
        EXPECT_TRUE(areJoined(after->getEndConnector(0), getConnector(valve, 0)));
        XYZ ends[2];
        for (const int end : {0, 1})
            getConnector(valve, end)->getOrigin(&ends[end]);
        // The sign shows that the valve has been turned round: before, connector 0 was on the left
        // and this difference was 9 - 12 = -3.
        EXPECT_NEAR(ends[0].x - ends[1].x, 3, 1e-6);
        // Compared with the connectors instead of fixed points, because the turns leave the valve
        // in different places. After a half turn about x = 10 the first pipe ends at 8 and the
        // second one starts at 11.
        EXPECT_POINT(before->getEnd(1), (ends[1]));
        EXPECT_POINT(after->getEnd(0), (ends[0]));
        // Just the ends at the valve may move; the far ends keep the pipes on their line.
        EXPECT_POINT(before->getEnd(0), {0, 0, 0});
        EXPECT_POINT(after->getEnd(1), {20, 0, 0});
        // Each turn has to start from the same valve, with connector 0 at 9. The turn was one
        // change, so one undo is enough.
        undo();
        EXPECT_TRUE(areJoined(before->getEndConnector(1), getConnector(valve, 0)));
        EXPECT_POINT(before->getEnd(1), {9, 0, 0});
    }
}

TEST_F(FittingChangesTest, ValvesThatAreTurnedRoundTogetherStayConnected) {
    FamilySymbol* type = addFitting("Valve", OST_PipeAccessory, ConnectorDomainType::Piping,
                                    {{{-1, 0, 0}, {-1, 0, 0}}, {{1, 0, 0}, {1, 0, 0}}}, MEPBehaviorBits::InRun);
    // The valves touch: the first one reaches from 9 to 11 and the second one from 11 to 13.
    FamilyInstance *first = place(type, {10, 0, 0}), *second = place(type, {12, 0, 0});
    MEPCurve *before = addPipe({0, 0, 0}, {9, 0, 0}), *after = addPipe({13, 0, 0}, {20, 0, 0});
    join(before->getEndConnector(1), getConnector(first, 0));
    join(getConnector(first, 1), getConnector(second, 0));
    join(after->getEndConnector(0), getConnector(second, 1));
    change([&] {
        // The axis goes through the joint between the valves. Their origins exchange places, 10
        // with 12, while the joint stays at 11.
        rotateElements(&doc, {first->getId(), second->getId()}, GLine({11, 0, 0}, {11, 0, 1}), std::numbers::pi);
    });
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
    // The outer connectors have changed sides: connector 1 of the second valve went from 13 to 9,
    // and connector 0 of the first one from 9 to 13. The pipes therefore exchange valves, but the
    // connection between the valves is kept.
    EXPECT_TRUE(areJoined(before->getEndConnector(1), getConnector(second, 1)));
    EXPECT_TRUE(areJoined(getConnector(first, 1), getConnector(second, 0)));
    EXPECT_TRUE(areJoined(after->getEndConnector(0), getConnector(first, 0)));
    EXPECT_POINT(before->getEnd(1), {9, 0, 0});
    EXPECT_POINT(after->getEnd(0), {13, 0, 0});
}

TEST_F(FittingChangesTest, ATeeCanBecomeAnElbowAndBack) {
    constexpr auto air = ConnectorDomainType::Hvac;
    // `side` is both the place of the connector and the direction it faces, so each arm is 1 long.
    // The width is the same throughout, and the height decides which elbow fits the tee.
    const auto openTo = [](const XYZ& side, double height) {
        return End{side,
                   side,
                   {{CONNECTOR_WIDTH, ParamStorage(0.5)}, {CONNECTOR_HEIGHT, ParamStorage(height)}},
                   {},
                   ConnectorProfileType::Rectangular};
    };
    // The bends open to the left and to the back, like connectors 0 and 2 of the tee. These are
    // the ones that get a duct below.
    const auto addBend = [&](const char* name, double height) {
        return addFitting(name, OST_DuctFitting, air, {openTo({-1, 0, 0}, height), openTo({0, 1, 0}, height)},
                          MEPBehaviorBits::Elbow, PartType::Elbow);
    };
    FamilySymbol* teeType = addFitting("Tee", OST_DuctFitting, air,
                                       {openTo({-1, 0, 0}, 0.5), openTo({1, 0, 0}, 0.5), openTo({0, 1, 0}, 0.5)},
                                       MEPBehaviorBits::Tee, PartType::Tee);
    // At first this is the one elbow there is, and its height of 0.25 differs from the tee's 0.5.
    addBend("Flat", 0.25);
    FamilyInstance* fitting = place(teeType, {10, 0, 0});
    // Connector 1 of the tee, at x = 11, stays free. It is the branch that can be taken away.
    MEPCurve *p = addCurve(air, {0, 0, 0}, {9, 0, 0}), *q = addCurve(air, {10, 1, 0}, {10, 7, 0});
    join(p->getEndConnector(1), getConnector(fitting, 0));
    join(q->getEndConnector(0), getConnector(fitting, 2));
    // Run after each attempt, whether it succeeds or not. Exactly one reference at each end shows
    // that the connection was neither lost nor made twice.
    const auto expectPipes = [&] {
        EXPECT_POINT(p->getEnd(1), {9, 0, 0});
        EXPECT_POINT(q->getEnd(0), {10, 1, 0});
        EXPECT_EQ(p->getEndConnector(1)->getAllRefs().size(), 1);
        EXPECT_EQ(q->getEndConnector(0)->getAllRefs().size(), 1);
    };

    auto minus = select(fitting, CoreId::TeeToElbow);
    ASSERT_EQ(minus.size(), 1u);
    const auto countFailures = [&] { return doc.getFailures()->getNumPosted(); };
    // The number is compared with an earlier one, because failures may have been posted before
    // this attempt.
    const int failuresBefore = countFailures();
    change([&] { EXPECT_EQ(minus[0]->downgradeTeeToElbow(&doc, fitting), Err_Failure); });  // no elbow has this height
    EXPECT_GT(countFailures(), failuresBefore);
    // The failed attempt must leave the fitting a tee; the same goes for the ducts, which are
    // checked next.
    EXPECT_EQ(fitting->getComputedSymbol()->getSymbolFamilyId(), teeType->getSymbolFamilyId());
    expectPipes();

    // From here on an elbow of the right size is available, so the next failure can't be due to
    // the size.
    FamilySymbol* elbowType = addBend("Elbow", 0.5);
    MEPCurve* second = addCurve(air, {0, 5, 0}, {9, 0, 0});  // with two pipes at one connector it stays a tee
    join(second->getEndConnector(1), getConnector(fitting, 0));
    change([&] { EXPECT_EQ(minus[0]->downgradeTeeToElbow(&doc, fitting), Err_Failure); });
    // Leaves connector 0 with just the first duct again, which is what the downgrade needs.
    change([&] { second->getEndConnector(1)->removeAllRefs(); });
    minus = select(fitting, CoreId::TeeToElbow);
    change([&] { EXPECT_EQ(minus[0]->downgradeTeeToElbow(&doc, fitting), Err_Success); });
    // With two elbow families to choose from, the one with the height 0.5 has to be taken, not the
    // flat one.
    EXPECT_EQ(fitting->getComputedSymbol()->getSymbolFamilyId(), elbowType->getSymbolFamilyId());
    EXPECT_EQ(fitting->getConnectorManager()->numConnectors(), 2);
    expectPipes();

    // An elbow can be extended beyond either of its connectors, so there are two controls.
    const auto plus = select(fitting, CoreId::ToTee);
    ASSERT_EQ(plus.size(), 2u);
    // The side matters here, and the order of the controls isn't relied on: the control is found
    // by the duct that is connected to its connector.
    FamilyConnectorControl* atP = areJoined(plus[0]->getConnector(), p->getEndConnector(1)) ? plus[0] : plus[1];
    change([&] { EXPECT_EQ(atP->upgradeElbowToTee(&doc, fitting), Err_Success); });
    EXPECT_EQ(fitting->getComputedSymbol()->getSymbolFamilyId(), teeType->getSymbolFamilyId());
    expectPipes();
    // The new branch is found by being free, as its index may differ from before. It has to lie
    // opposite the duct at 9, so at 11. Had the other control been used, it would be opposite the
    // second duct, at y = -1.
    for (int i = 0; i < 3; ++i)
        if (XYZ at; getConnector(fitting, i)->getAllRefs().empty() && !getConnector(fitting, i)->getOrigin(&at))
            EXPECT_POINT(at, {11, 0, 0});
    undo();
    EXPECT_EQ(fitting->getConnectorManager()->numConnectors(), 2);
    expectSamePlacesInFile(doc);
}

TEST_F(FittingChangesTest, APipeBehindAResizedElbowIsReported) {
    FamilySymbol* type =
        addRoundFitting("Elbow", PartType::Elbow, {{{-1, 0, 0}, {-1, 0, 0}}, {{0, 1, 0}, {0, 1, 0}}}, 0.25);
    const FamilyInstance* elbow = place(type, {10, 0, 0});
    MEPCurve *first = addPipe({0, 0, 0}, {9, 0, 0}), *second = addPipe({10, 1, 0}, {10, 7, 0});
    // Resizes all the given pipes in one change and returns how many failures were shown for it.
    // Earlier ones are cleared first, so that they aren't counted.
    const auto resize = [&](std::initializer_list<MEPCurve*> pipes, double radius) {
        doc.getFailures()->clearShown();
        change([&] {
            for (MEPCurve* pipe : pipes)
                pipe->setProfile(ConnectorProfileType::Round, radius, radius);
        });
        return doc.getFailures()->getShown().size();
    };
    // Both pipes get the size of the elbow before they are joined, so that the next call starts
    // from matching sizes.
    resize({first, second}, 0.25);
    join(first->getEndConnector(1), getConnector(elbow, 0));
    join(second->getEndConnector(0), getConnector(elbow, 1));
    // The second pipe still has 0.25 behind the elbow, which gives one message. Once it gets 0.4
    // as well, the sizes agree and nothing is shown.
    EXPECT_EQ(resize({first}, 0.4), 1);
    EXPECT_EQ(resize({second}, 0.4), 0);
    // Both pipes change together, so they agree when the change ends, although they differ for a
    // moment in between.
    EXPECT_EQ(resize({first, second}, 0.5), 0);

    // Pipes elsewhere that are only moved in the same transaction keep their different sizes.
    MEPCurve *thin = addPipe({0, 20, 0}, {5, 20, 0}), *thick = addPipe({5, 20, 0}, {9, 20, 0});
    // These two get different sizes while they are still apart. Joining them may itself show
    // something, so the list is cleared again before the change that counts.
    resize({thin}, 0.1);
    resize({thick}, 0.2);
    join(thin->getEndConnector(1), thick->getEndConnector(0));
    doc.getFailures()->clearShown();
    // One change resizes the pipes at the elbow and moves the other two. The move must not bring
    // up the difference of 0.1 and 0.2 that was there before.
    change([&] {
        for (MEPCurve* pipe : {first, second})
            pipe->setProfile(ConnectorProfileType::Round, 0.6, 0.6);
        transformElements(&doc, {thin->getId(), thick->getId()}, Trf::translation({0, 1, 0}));
    });
    EXPECT_EQ(doc.getFailures()->getShown().size(), 0);
}

// The tee family is loaded, but not used yet.
TEST_F(FittingChangesTest, AReplacementFittingKeepsTheOldSize) {
    // The elbow has `left` and `back`, and the tee has `right` between them, so the back connector
    // is number 1 of the elbow but number 2 of the tee.
    const End left{{-1, 0, 0}, {-1, 0, 0}}, right{{1, 0, 0}, {1, 0, 0}}, back{{0, 1, 0}, {0, 1, 0}};
    FamilySymbol *elbowType = addRoundFitting("Elbow", PartType::Elbow, {left, back}, 0.5),
                 *teeType = addRoundFitting("Tee", PartType::Tee, {left, right, back}, 0.25);
    change([&] { teeType->setActive(false, &doc); });
    FamilyInstance* fitting = place(elbowType, {10, 0, 0});
    MEPCurve *p = addPipe({0, 0, 0}, {9, 0, 0}), *q = addPipe({10, 1, 0}, {10, 7, 0});
    join(p->getEndConnector(1), getConnector(fitting, 0));
    join(q->getEndConnector(0), getConnector(fitting, 1));
    // 0.4 is neither the elbow's own 0.5 nor the tee's 0.25. If the tee has it later, it was taken
    // over from the fitting that was replaced.
    change([&] { p->setProfile(ConnectorProfileType::Round, 0.4, 0.4); });

    const auto plus = select(fitting, CoreId::ToTee);
    ASSERT_EQ(plus.size(), 2u);
    change([&] { EXPECT_EQ(plus[0]->upgradeElbowToTee(&doc, fitting), Err_Success); });
    ASSERT_EQ(fitting->getConnectorManager()->numConnectors(), 3);
    // The new branch has to get the size too, not just the two connectors with a pipe.
    for (int i = 0; i < 3; ++i)
        EXPECT_NEAR(findConnectorModifier<MEPConnectorDataModifier>(getConnector(fitting, i))->radius(), 0.4, 1e-9);
    EXPECT_POINT(p->getEnd(1), {9, 0, 0});
    // The undo also has to take back the activation of the tee type, because it belongs to the
    // same change as the upgrade.
    undo();
    EXPECT_FALSE(teeType->isActive());

    // This elbow has no pipes that could hold it in place, and it is turned by a quarter, so a
    // replacement that fell back to the default direction would be noticed.
    FamilyInstance* free = place(elbowType, {10, 20, 0}, {0, 1, 0});
    DLLAccess_Ductory& systems = DLLAccess_Ductory::getInstance();
    const auto expectStays = [&](Err err, int numConnectors) {
        EXPECT_EQ(err, Err_Success);
        EXPECT_EQ(free->getConnectorManager()->numConnectors(), numConnectors);
        EXPECT_POINT(getPlace(free), {10, 20, 0});
        EXPECT_POINT(free->getTrf().getX(), {0, 1, 0});
    };
    // The upgrade runs while the arguments are evaluated, so the body of expectStays already sees
    // the new connectors.
    change([&] { expectStays(systems.upgradeFitting(&doc, free->getId(), 1), 3); });
    change([&] { expectStays(systems.downgradeFitting(&doc, free), 2); });
    expectSamePlacesInFile(doc);
}

// Like manufacturers' fittings, these differ: the arms of the elbow are 1 long, those of the tee 2 along its run and 3
// to the side.
TEST_F(FittingChangesTest, PipesFitThemselvesToArmsOfAnotherLength) {
    FamilySymbol* elbowType =
        addRoundFitting("Elbow", PartType::Elbow, {{{-1, 0, 0}, {-1, 0, 0}}, {{0, 1, 0}, {0, 1, 0}}}, 0.25);
    addRoundFitting("Tee", PartType::Tee, {{{-2, 0, 0}, {-1, 0, 0}}, {{2, 0, 0}, {1, 0, 0}}, {{0, 3, 0}, {0, 1, 0}}},
                    0.25);
    FamilyInstance* fitting = place(elbowType, {10, 0, 0});
    MEPCurve *p = addPipe({0, 0, 0}, {9, 0, 0}), *q = addPipe({10, 1, 0}, {10, 7, 0});
    join(p->getEndConnector(1), getConnector(fitting, 0));
    join(q->getEndConnector(0), getConnector(fitting, 1));
    DLLAccess_Ductory& systems = DLLAccess_Ductory::getInstance();
    // The argument 0 makes the line of the first pipe the run of the tee. Its arm grows from 1 to
    // 2, so that pipe ends at 10 - 2 = 8, and the arm to the side grows to 3, so the other one
    // starts at y = 3.
    change([&] { EXPECT_EQ(systems.upgradeFitting(&doc, fitting->getId(), 0), Err_Success); });
    EXPECT_POINT(p->getEnd(0), {0, 0, 0});
    EXPECT_POINT(p->getEnd(1), {8, 0, 0});
    EXPECT_POINT(q->getEnd(0), {10, 3, 0});
    // The way back has to lengthen the pipes again by the same amounts, and leave them connected.
    change([&] { EXPECT_EQ(systems.downgradeFitting(&doc, fitting), Err_Success); });
    EXPECT_POINT(p->getEnd(1), {9, 0, 0});
    EXPECT_POINT(q->getEnd(0), {10, 1, 0});
    for (const Connector* end : {p->getEndConnector(1), q->getEndConnector(0)})
        EXPECT_EQ(end->getAllRefs().size(), 1);
    expectSamePlacesInFile(doc);

    // Also in a closed group.
    change([&] { ElementGroup::create(&doc, {p->getId(), q->getId()}, "Pipes")->place(Trf::translation({0, 20, 0})); });
    // The pipes are members of the group now, but the fitting is not. The result of the whole
    // change is checked as well, because it could still fail after the upgrade itself.
    EXPECT_EQ(change([&] { systems.upgradeFitting(&doc, fitting->getId(), 0); }), Err_Success);
    EXPECT_POINT(p->getEnd(1), {8, 0, 0});
    EXPECT_POINT(q->getEnd(0), {10, 3, 0});
    undo();
    // In a single change the two replacements cancel out, so the pipe has to end at 9 as before.
    change([&] {
        EXPECT_EQ(systems.upgradeFitting(&doc, fitting->getId(), 0), Err_Success);
        EXPECT_EQ(systems.downgradeFitting(&doc, fitting), Err_Success);
    });
    EXPECT_POINT(p->getEnd(1), {9, 0, 0});
}

// In plan they share one control, whose commands depend on the connectors that are still free.
TEST_F(FittingChangesTest, StackedConnectorsShareAControl) {
    // The connectors are at the bottom and the top of a block, facing down and up. They differ
    // just in z, so in plan they coincide.
    FamilySymbol* type = addFamily("Coil", OST_MechanicalEquipment, [&](Family* family) {
        addBlock({-0.5, -0.5, 0}, {0.5, 0.5, 1});
        addEnd({{0, 0, 0}, {0, 0, -1}}, ConnectorDomainType::Piping);
        addEnd({{0, 0, 1}, {0, 0, 1}}, ConnectorDomainType::Hvac);
        ConnectorElem::computeAndSetFamilyData(family, family);
    });
    FamilyInstance* coil = place(type, {0, 0, 0});
    // Expects the control to stand for the connector `position`, and to offer the connectors
    // `pipe` and `duct` for their domains, where -1 means none. The controls are fetched again at
    // each call, since a new connection changes them.
    const auto expectShared = [&](int position, int pipe, int duct) {
        const auto controls = select(coil, CoreId::ConnectorControl);
        ASSERT_FALSE(controls.empty());
        const FamilyConnectorControl& control = *controls[0];
        EXPECT_EQ(control.getIndex(), position);
        EXPECT_EQ(control.getSameOriginIndex(FamilyConnectorControl::Piping), pipe);
        EXPECT_EQ(control.getSameOriginIndex(FamilyConnectorControl::Hvac), duct);
        EXPECT_EQ(control.getSameOriginIndex(FamilyConnectorControl::Electrical), -1);
        EXPECT_FALSE(control.isConnectedToNetwork(FamilyConnectorControl::Hvac));
    };
    // With both connectors free, the control belongs to the first one and offers 0 for piping and
    // 1 for ducts. Once the pipe is joined, the control changes to connector 1 and has nothing
    // left to offer for piping.
    expectShared(0, 0, 1);
    join(addPipe({0, 0, 0}, {0, 0, -5})->getEndConnector(0), getConnector(coil, 0));
    expectShared(1, -1, 1);  // free connectors take precedence
}

}  // namespace
