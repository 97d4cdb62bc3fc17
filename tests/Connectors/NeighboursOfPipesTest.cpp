// How changes to one element of a run affect its neighbours.
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "Pictal/GLine.h"
#include "Replico/BaseArray.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/SketchedHost.h"
#include "tests/Connectors/PipedProject.h"
#include "tests/support/Phases.h"

#include <gmock/gmock.h>

#include <functional>
#include <numbers>

namespace {

using NeighboursOfPipesTest = PipedProject;

// Length and radius are type parameters of the coupling.
TEST_F(NeighboursOfPipesTest, TheNextPipeFollowsACouplingThatGetsLonger) {
    // The coupling is one unit long, and its width parameter holds that length while its height
    // parameter holds the radius. Both belong to the type, so a different size can be had only by
    // switching to another type of the family.
    const FamilySymbol* narrow = addFamily("Coupling", OST_PipeFitting, [&](Family* family) {
        family->addUserParam(FURNITURE_WIDTH, 1.0);
        family->addUserParam(FURNITURE_HEIGHT, 0.1);
        addBlock({0, -0.3, -0.3}, {0.5, 0.3, 0.3});
        const RefPlane* planes[] = {addPlane(0, 0), addPlane(0, 1)};
        // This label ties the plane at x = 1 to the width parameter. With a width of 2 the plane
        // moves to x = 2, and the second connector, which sits on it, goes along.
        addDimension(planes[0], planes[1], {1, 0, 0})->setSegParamId(evaluator, 0, FURNITURE_WIDTH);
        for (const int end : {0, 1}) {
            const SketchPlane* plane = addSketchPlane(planes[end]);
            // A sketch plane's normal may point either way along x. The comparison flips the
            // connector when needed, so that end 0 faces -x and end 1 faces +x. With a normal of
            // +x, for example, end 0 is reversed and end 1 isn't.
            const bool isReversed = (plane->getZVector().x < 0) == (end == 1);
            ConnectorElem* connector = ConnectorElem::create(&doc, plane->getId(), {double(end), 0, 0},
                                                             ConnectorDomainType::Piping, isReversed);
            EXPECT_EQ(PEP::bindProp(connector, CONNECTOR_RADIUS, FURNITURE_HEIGHT), Err_Success);
        }
        ConnectorElem::computeAndSetFamilyData(family, family);
    });
    // Set inside the transaction and kept outside it, because the test later checks by id that the
    // coupling has switched to this type.
    const FamilySymbol* wide = nullptr;
    change([&] {
        FamilySymbol* type = draw(narrow->getSymbolFamily()->createSymbol());
        type->setName("Wide");
        for (const auto& [param, value] : {std::pair{FURNITURE_WIDTH, 2.0}, std::pair{FURNITURE_HEIGHT, 0.2}})
            EXPECT_EQ(type->setParameterValue(param, ParameterValue::create(ParamStorage(value)).get()), Err_Success);
        wide = type;
    });
    const FamilyInstance* coupling = place(narrow, {10, 5, 0});
    // The second pipe starts at x = 11, which is the coupling's place at 10 plus its length of 1.
    MEPCurve *before = addPipe({0, 5, 0}, {10, 5, 0}), *behind = addPipe({11, 5, 0}, {20, 5, 0});
    // Both pipes get the 0.1 of the narrow type before they are joined, so the later resize is the
    // first change that calls for another type.
    change([&] {
        for (MEPCurve* pipe : {before, behind})
            pipe->setProfile(ConnectorProfileType::Round, 0.1, 0.1);
    });
    join(before->getEndConnector(1), getConnector(coupling, 0));
    join(behind->getEndConnector(0), getConnector(coupling, 1));
    // Only the first pipe is resized. The coupling can match 0.2 only as the wide type, which is 2
    // long, so its second connector goes from 11 to 12. The second pipe starts there and gets
    // shorter, since its far end stays at 20.
    change([&] { before->setSize(0.2, 0.2); });
    EXPECT_EQ(coupling->getTypeId(), wide->getId());
    EXPECT_POINT(behind->getEnd(0), {12, 5, 0});
    EXPECT_POINT(behind->getEnd(1), {20, 5, 0});
}

TEST_F(PipedProject, ResizingABranchDoesNotResizeTheMainPipe) {
    MEPCurve *main = addPipe({0, 0, 0}, {5, 0, 0}), *branch = addPipe({2, 0, 0}, {2, 1, 0}),
             *next = addPipe({2, 1, 0}, {2, 3, 0});
    change([&] {
        // The branch hangs on a free seat, which connects it to the side of the main pipe. The
        // next pipe is joined end to end with the branch. A new size passes through the second
        // kind of joint but not through the first.
        main->setProfile(ConnectorProfileType::Round, 0.1, 0.1);
        branch->getEndConnector(0)->addRef(main->getFreeSeat());
        branch->getEndConnector(1)->addRef(next->getEndConnector(0));
    });
    change([&] { branch->setSize(0.05, 0.05); });
    EXPECT_EQ(main->getSize(0), 0.1);
    EXPECT_EQ(next->getSize(0), 0.05);  // a single pipe, drawn in two pieces
}

TEST_F(NeighboursOfPipesTest, RoundFittingsKeepTheirSizeOnRectangularDucts) {
    // The connector's radius is bound to the width parameter, which starts at 0.5. A size passed
    // on by the duct would therefore show up in that parameter.
    const FamilySymbol* type = addFitting("Round", OST_DuctFitting, ConnectorDomainType::Hvac,
                                          {{{-1, 0, 0}, {-1, 0, 0}, {}, {{CONNECTOR_RADIUS, FURNITURE_WIDTH}}}}, 0,
                                          PartType::None, {{FURNITURE_WIDTH, 0.5}});
    // The connector is one unit to the left of the fitting's origin, so it lies at x = 10, where
    // the duct ends.
    const FamilyInstance* piece = place(type, {11, 0, 0});
    MEPCurve* duct = addCurve(ConnectorDomainType::Hvac, {0, 0, 0}, {10, 0, 0});
    join(duct->getEndConnector(1), getConnector(piece, 0));
    // A rectangular profile of 3 by 1 has no radius to pass on, so the fitting must keep its 0.5.
    change([&] { duct->setProfile(ConnectorProfileType::Rectangular, 3, 1); });
    EXPECT_NEAR(piece->getParameterValue(FURNITURE_WIDTH)->asDouble(), 0.5, 1e-9);
}

// A lamp doesn't rise with its wire.
TEST_F(NeighboursOfPipesTest, AWireDraggedUpwardsReturnsToItsLamp) {
    const FamilySymbol* type =
        addFitting("Lamp", OST_LightingFixtures, ConnectorDomainType::Electrical, {{{0, 0, 0}, {0, 0, 1}}});
    const FamilyInstance* lamp = place(type, {3, 4, 0});
    MEPCurve* wire = addCurve(ConnectorDomainType::Electrical, {3, 4, 0}, {9, 4, 0});
    join(wire->getEndConnector(0), getConnector(lamp, 0));
    for (const double y : {4, 5}) {  // straight up, and also to the side
        // The second pass goes on from the first. At y = 4 the wire's end is straight above the
        // lamp and just drops back to z = 0. At y = 5 the lamp takes over the sideways part and
        // stays at z = 0, and the wire's end comes down to it.
        change([&] { wire->setEnds({3, y, 2}, {9, 4, 0}); });
        EXPECT_POINT(getPlace(lamp), {3, y, 0});
        EXPECT_POINT(wire->getEnd(0), {3, y, 0});
    }
}

TEST_F(NeighboursOfPipesTest, ACopiedPanelHasNoLoads) {
    const FamilySymbol* type = addFitting("Panel", OST_ElectricalEquipment, ConnectorDomainType::Electrical,
                                          {{{0, 0, 0}, {0, 0, 1}}}, 0, PartType::Panel14);
    FamilyInstance* panel = place(type, {3, 4, 0});
    // The load is written straight to the element, since no circuit exists here that could add one
    // up. The value 60 tells the original from its copy.
    change([&] { panel->addParamDouble(HYL_ELEC_PANEL_TOTALLOAD_PARAM, 60.0); });
    const auto getLoad = [](const Element* element) {
        ParamStorage load;
        element->getParameterStorage(HYL_ELEC_PANEL_TOTALLOAD_PARAM, &load);
        return load.getDbl();
    };
    PasteOptions options;
    options.trf = Trf::translation({5, 0, 0});
    Arr<ElementId> pasted;
    EXPECT_EQ(copyToClipboard(&doc, nullptr, {panel->getId()}), Err_Success);
    change([&] { EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success); });
    // Done before the assertion below, which would leave the test early and skip any cleanup that
    // comes after it.
    clearClipboards();
    ASSERT_EQ(pasted.size(), 1);
    EXPECT_EQ(getLoad(doc.getElement(pasted[0])), 0);
    // The load is dropped from the copy, not from the panel that was copied.
    EXPECT_EQ(getLoad(panel), 60);
}

// A run with one corner, shared by many tests below. The elbow at (10, 0, 0) has arms of length 1,
// so its connectors are at (9, 0, 0) and (10, 1, 0). There p ends and q starts. The far ends of
// both pipes are open, so nothing holds them in place, and tests that need a fixed end connect a
// boiler to p. The expected numbers below follow from this layout.
struct ElbowInARun : PipedProject {
    FamilyInstance* elbow = place(addElbow("Elbow", 1), {10, 0, 0});
    MEPCurve *p = addPipe({0, 0, 0}, {9, 0, 0}), *q = addPipe({10, 1, 0}, {10, 7, 0});
    ElbowInARun() {
        join(p->getEndConnector(1), getConnector(elbow, 0));
        join(q->getEndConnector(0), getConnector(elbow, 1));
    }
};

TEST_F(ElbowInARun, ADemolishedElbowStaysConnectedUntilItIsReplaced) {
    // The three elements are built in the first phase and the elbow is demolished in the second.
    // They still exist together in the first one, which is why the connection has to outlast the
    // demolition.
    ElementId today, later;
    change([&] {
        today = addPhase(&doc);
        later = addPhase(&doc);
        for (Element* built : std::initializer_list<Element*>{elbow, p, q})
            built->setPhaseCreated_(today);
    });
    const ElementIdParameterValue gone(later);
    change([&] { EXPECT_EQ(elbow->setParameterValue(PHASE_DEMOLISHED, &gone), Err_Success); });
    EXPECT_TRUE(areJoined(p->getEndConnector(1), getConnector(elbow, 0)));
    // The connection isn't merely recorded: the elbow goes to x = 11, its inlet to 10, and the
    // pipe's end still follows.
    moveBy(elbow, {1, 0, 0});
    EXPECT_POINT(p->getEnd(1), {10, 0, 0});
    // With arms of length 2, the inlet of the new elbow is at 12 - 2 = 10, exactly where the pipe
    // ends now. Joining them moves nothing.
    FamilyInstance* next = place(addElbow("Wide elbow", 2), {12, 0, 0});
    // The new elbow comes into being in the phase in which the old one is demolished, so it can
    // take over the pipe's end.
    change([&] { next->setPhaseCreated_(later); });
    join(p->getEndConnector(1), getConnector(next, 0));
    EXPECT_FALSE(areJoined(p->getEndConnector(1), getConnector(elbow, 0)));
    // The new elbow was joined to p alone, so q keeps its connection to the demolished one.
    EXPECT_TRUE(areJoined(q->getEndConnector(0), getConnector(elbow, 1)));
}

// The boiler isn't selected, so it must not move.
TEST_F(ElbowInARun, ElbowsMovedPastABoilerDoNotPushIt) {
    const FamilyInstance* boiler =
        place(addFitting("Boiler", OST_MechanicalEquipment, ConnectorDomainType::Piping, {{{0, 0, 0}, {1, 0, 0}}}),
              {0, 0, 0});
    // From here on the start of p is held at x = 0, so moving the elbow changes the pipe's length
    // or direction instead of pushing the whole pipe along.
    join(p->getEndConnector(0), getConnector(boiler, 0));
    // Moves the elbow along p and checks what is reported. A null text means that no warning is
    // expected. The list is cleared first, so that messages from an earlier step aren't counted.
    const auto moveCorner = [&](double way, const char* said) {
        doc.getFailures()->clearShown();
        moveBy(elbow, {way, 0, 0});
        const auto& shown = doc.getFailures()->getShown();
        ASSERT_EQ(shown.size(), said ? 1u : 0u);
        // Without an expected text the first operand is already true, so the empty list isn't
        // indexed.
        EXPECT_TRUE(!said || shown[0].text.contains(said)) << shown[0].text.c_str();
    };
    // The elbow goes from 10 to 4 and its inlet to 3, so p just gets shorter.
    moveCorner(-6, nullptr);
    // Now the elbow is at -2 and its inlet at -3. The pipe runs from 0 to -3, away from the
    // boiler's outlet on the wrong side, and this is reported instead of moving the boiler.
    moveCorner(-6, "runs the other way");
    EXPECT_POINT(getPlace(boiler), {0, 0, 0});
    EXPECT_POINT(p->getEnd(0), {0, 0, 0});
    EXPECT_POINT(p->getEnd(1), {-3, 0, 0});
    // This would put the elbow at 1 and its inlet at 0, right on the boiler's outlet. Nothing
    // would be left of the pipe, so the connection to the elbow is given up.
    moveCorner(3, "has been disconnected");
    EXPECT_POINT(getPlace(boiler), {0, 0, 0});
    EXPECT_FALSE(areJoined(p->getEndConnector(1), getConnector(elbow, 0)));
}

TEST_F(ElbowInARun, PushingAPipeWithItsElbowShowsAWarning) {
    // The moves add up, as nothing is undone between them. After +3 and -3 the elbow is back at y
    // = 0. With +9 its outlet is at y = 10, beyond the far end of q at 7. The pipe is then pushed
    // along with its length of 6 and ends at 16.
    for (const auto& [way, isTold] : {std::pair{3.0, false}, {-3.0, false}, {9.0, true}}) {
        doc.getFailures()->clearShown();
        moveBy(elbow, {0, way, 0});
        EXPECT_EQ(doc.getFailures()->getShown().size(), isTold ? 1u : 0u) << way;
        EXPECT_POINT(q->getEnd(1), {10, isTold ? 16.0 : 7.0, 0});
    }
}

// The message about the first call doesn't explain what the second one has done.
TEST_F(ElbowInARun, RotatingAPipeThatWasJustPushedShowsBothWarnings) {
    doc.getFailures()->clearShown();
    // Both calls share one transaction. The first pushes q past its old far end, so that it starts
    // at y = 9 + 1 = 10. The axis of the rotation goes through that point, so the 30 degrees turn
    // the pipe out of line without pulling it off the elbow.
    change([&] {
        move(elbow, {0, 9, 0});
        rotateElements(&doc, {q->getId()}, GLine({10, 10, 0}, {10, 10, 1}), std::numbers::pi / 6);
    });
    // The texts are searched as one string, so the test doesn't depend on the order or the number
    // of the messages.
    std::string shown;
    for (const ShownFailure& failure : doc.getFailures()->getShown())
        shown += failure.text.c_str();
    EXPECT_THAT(shown, testing::HasSubstr("has passed the other"));
    EXPECT_THAT(shown, testing::HasSubstr("do not meet in a straight line"));
}

TEST_F(ElbowInARun, MovesOfAnElbowAndItsPipeAddUp) {
    // The elbow's move along p only stretches p, while the move of p sideways and upwards carries
    // the elbow and q with it. The elbow thus gets (2, 0.5, 1), but the start of p gets only its
    // own (0, 0.5, 1).
    change([&] {
        move(elbow, {2, 0, 0});
        move(p, {0, 0.5, 1});
    });
    EXPECT_POINT(getPlace(elbow), {12, 0.5, 1});
    EXPECT_POINT(p->getEnd(0), {0, 0.5, 1});
    EXPECT_POINT(p->getEnd(1), {11, 0.5, 1});
    EXPECT_POINT(q->getEnd(0), {12, 1.5, 1});
    // The far end of q follows in x and z but not in y, because that is the pipe's own direction.
    // There q gets shorter, from 1.5 to 7.
    EXPECT_POINT(q->getEnd(1), {12, 7, 1});
}

// Two moves in one transaction add up, like two transactions. Several elements moved one after another by the same
// vector count as moved together.
TEST_F(ElbowInARun, SeveralMovesInOneTransactionAddUp) {
    // Takes the expected x of the elbow. The end of p is one arm's length before it, and q follows
    // sideways with its far end still at y = 7.
    const auto expectCorner = [&](double x, const char* when) {
        SCOPED_TRACE(when);
        EXPECT_POINT(getPlace(elbow), {x, 0, 0});
        EXPECT_POINT(p->getEnd(1), {x - 1, 0, 0});
        EXPECT_POINT(q->getEnd(1), {x, 7, 0});
    };
    change([&] {
        // Three different vectors are added: 10 + 2 + 1 + 3 = 16. The move of p counts for the
        // elbow too, because the two are connected.
        move(elbow, {2, 0, 0});
        move(p, {1, 0, 0});
        transformElements(&doc, {elbow->getId()}, Trf::translation({3, 0, 0}));
    });
    expectCorner(16, "each by its own way");
    // Here each element is moved by the same vector, so it counts once for the run: 16 + 1 = 17.
    // Adding up what the neighbours pass on would give 19.
    change([&] {
        for (Element* each : std::initializer_list<Element*>{elbow, p, q})
            move(each, {1, 0, 0});
    });
    expectCorner(17, "all by the same way");
    change([&] {
        // An inner transaction that is rolled back comes after each move. It must take back its
        // own move of the elbow and nothing else. The outer moves must also still be recognised as
        // one common move, so the result is 17 + 1 = 18 with y still 0.
        for (Element* each : std::initializer_list<Element*>{elbow, p, q}) {
            move(each, {1, 0, 0});
            const int depth = doc.getTransactions().begin("Refused");
            move(elbow, {0, 2, 0});
            doc.getTransactions().rollBack(depth, nullptr);
        }
    });
    expectCorner(18, "with other calls that are rolled back");
    change([&] { p->setEnds(p->getEnd(1), p->getEnd(0)); });  // reversed
    // The start of p has moved by 1 in each of the three transactions above, to x = 3, and its end
    // is at 18 - 1 = 17. Swapping the ends must keep the length of 14 and not stretch the pipe or
    // push the elbow.
    EXPECT_NEAR(p->getLength(), 14, 1e-6);
}

TEST_F(ElbowInARun, ElbowsFollowMovesMadeBeforeTheirPipeIsDeleted) {
    FamilyInstance* boiler =
        place(addFitting("Boiler", OST_MechanicalEquipment, ConnectorDomainType::Piping, {{{0, 0, 0}, {1, 0, 0}}}),
              {0, 0, 0});
    join(p->getEndConnector(0), getConnector(boiler, 0));
    // The boiler's move reaches the elbow only through p, and p is deleted in the same
    // transaction. It must be passed on before that link is lost. The elbow then gets y = 3, and q
    // starts one arm further at 4.
    change([&] {
        move(boiler, {0, 3, 0});
        doc.deleteElementAndChildren(p->getId());
    });
    EXPECT_POINT(getPlace(elbow), {10, 3, 0});
    EXPECT_POINT(q->getEnd(0), {10, 4, 0});
}

// The second sink reaches the main pipe first. The first sink has a valve in its branch.
TEST_F(PipedProject, SinksMovedTogetherMoveTheirTees) {
    // The tee's connectors 0 and 1 lie along the main pipe, and connector 2 leads to the branch.
    const FamilySymbol* tees = addFitting("Tee", OST_PipeFitting, ConnectorDomainType::Piping,
                                          {{{-1, 0, 0}, {-1, 0, 0}}, {{1, 0, 0}, {1, 0, 0}}, {{0, 1, 0}, {0, 1, 0}}});
    const FamilySymbol* sinks =
        addFitting("Sink", OST_PlumbingFixtures, ConnectorDomainType::Piping, {{{0, 0, 0}, {0, -1, 0}}});
    const FamilyInstance* valve = place(addFitting("Valve", OST_PipeAccessory, ConnectorDomainType::Piping,
                                                   {{{0, -1, 0}, {0, -1, 0}}, {{0, 1, 0}, {0, 1, 0}}}),
                                        {6, 6, 0});
    const FamilyInstance *tee = place(tees, {6, 0, 0}), *other = place(tees, {16, 0, 0}),
                         *sink = place(sinks, {6, 12, 0}), *next = place(sinks, {16, 12, 0});
    // Draws a pipe from one connector to another. The positions are read from the connectors, so
    // both fittings have to be placed first. A result other than zero from either call would be an
    // error.
    const auto addBetween = [&](Connector* from, Connector* to) {
        XYZ start, end;
        EXPECT_FALSE(from->getOrigin(&start) || to->getOrigin(&end));
        MEPCurve* pipe = addPipe(start, end);
        join(pipe->getEndConnector(0), from);
        join(pipe->getEndConnector(1), to);
    };
    addBetween(getConnector(tee, 1), getConnector(other, 0));
    addBetween(getConnector(tee, 2), getConnector(valve, 0));
    addBetween(getConnector(valve, 1), getConnector(sink, 0));
    addBetween(getConnector(other, 2), getConnector(next, 0));
    doc.getFailures()->clearShown();
    // The first sink's move passes through two pipes and the valve before it gets to its tee, the
    // second one's through a single pipe. Both tees must move by 1 whichever path is followed
    // first. They must not push each other along the pipe between them, so they end up at 7 and 17
    // without a message.
    change([&] { transformElements(&doc, {sink->getId(), next->getId()}, Trf::translation({1, 0, 0})); });
    EXPECT_POINT(getPlace(valve), {7, 6, 0});
    EXPECT_POINT(getPlace(tee), {7, 0, 0});
    EXPECT_POINT(getPlace(other), {17, 0, 0});
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
}

// It is moved along the pipe past its connection, or away from the pipe.
TEST_F(PipedProject, EquipmentMovedOffItsPipeIsDisconnected) {
    // Each piece gets a type of its own, with one connector at its origin. The connector's place
    // is therefore the place of the piece.
    const auto add = [&](const char* name, const XYZ& at, const XYZ& facing) {
        return place(addFitting(name, OST_MechanicalEquipment, ConnectorDomainType::Piping, {{{0, 0, 0}, facing}}), at);
    };
    FamilyInstance *boiler = add("Boiler", {0, 0, 0}, {1, 0, 0}), *radiator = add("Radiator", {2, 8, 0}, {0, -1, 0}),
                   *tap = add("Tap", {9, 0, 0}, {0, -1, 0});
    MEPCurve *pipe = addPipe({0, 0, 0}, {30, 0, 0}), *branch = addPipe({2, 0, 0}, {2, 8, 0});
    join(pipe->getEndConnector(0), getConnector(boiler, 0));
    join(branch->getEndConnector(1), getConnector(radiator, 0));
    // The branch and the tap are connected to the side of the pipe at x = 2 and x = 9. The seat is
    // asked for again each time, as each connection takes one.
    change([&] {
        branch->getEndConnector(0)->addRef(pipe->getFreeSeat());
        getConnector(tap, 0)->addRef(pipe->getFreeSeat());
    });
    // The radiator would take its branch to x = -3, before the pipe's start, which the boiler
    // holds at 0. The boiler would make the pipe start at 5, past the branch at 2. The tap leaves
    // the pipe sideways. In each case the moved piece stays where it was put and the others don't
    // follow.
    for (const auto& [moved, way] :
         {std::pair{radiator, XYZ(-5, 0, 0)}, std::pair{boiler, XYZ(5, 0, 0)}, std::pair{tap, XYZ(0, 3, 0)}}) {
        SCOPED_TRACE(moved->getTypeId().getInt());
        doc.getFailures()->clearShown();
        moveBy(moved, way);
        EXPECT_POINT(getPlace(boiler), (moved == boiler ? way : XYZ()));
        EXPECT_POINT(getPlace(radiator), (XYZ(2, 8, 0) + (moved == radiator ? way : XYZ())));
        const auto& shown = doc.getFailures()->getShown();
        EXPECT_TRUE(shown.size() == 1 && shown[0].text.contains("no longer reaches")) << shown.size();
        // Each case has to start from the connected layout, so the move and the lost connection
        // are taken back.
        undo();
    }
}

// A main pipe with open ends and two branches on its side, at x = 15 and x = 25, each leading to a
// radiator at y = 8. Messages from building it are cleared at the end of the constructor, so the
// tests can count their own.
struct MainWithRadiators : PipedProject {
    const FamilySymbol* radiators =
        addFitting("Radiator", OST_MechanicalEquipment, ConnectorDomainType::Piping, {{{0, 0, 0}, {0, -1, 0}}});
    MEPCurve *main = addPipe({0, 0, 0}, {30, 0, 0}), *branches[2];
    const FamilyInstance* ends[2];
    MainWithRadiators() {
        for (const int i : {0, 1}) {
            const double x = 15.0 + 10 * i;
            ends[i] = place(radiators, {x, 8, 0});
            branches[i] = addPipe({x, 0, 0}, {x, 8, 0});
            join(branches[i]->getEndConnector(1), getConnector(ends[i], 0));
            change([&] { branches[i]->getEndConnector(0)->addRef(main->getFreeSeat()); });
        }
        doc.getFailures()->clearShown();
    }
};

TEST_F(MainWithRadiators, ShorteningAPipeDisconnectsBranchesBeyondItsEnd) {
    // The pipe now ends at 10, short of both branches. The new length is what the caller asked
    // for, so the pipe isn't stretched back to them. Each branch loses its connection, stays where
    // it is and gets its own message.
    change([&] { main->setEnds({0, 0, 0}, {10, 0, 0}); });
    EXPECT_EQ(doc.getFailures()->getShown().size(), 2u);
    for (const int i : {0, 1}) {
        EXPECT_TRUE(branches[i]->getEndConnector(0)->getAllRefs().empty());
        EXPECT_POINT(branches[i]->getEnd(0), {15.0 + 10 * i, 0, 0});
    }
}

// The outlet was moved aside before, so its pipe is sloping.
TEST_F(MainWithRadiators, MovingAPipeSidewaysDoesNotLiftItsOutlets) {
    const FamilyInstance* outlet = place(
        addFitting("Sprinkler", OST_Sprinklers, ConnectorDomainType::Piping, {{{0, 0, 0}, {0, 0, 1}}}), {5, -3, -1});
    // The drop runs from the outlet at (5, -3, -1) up to the main pipe at (5, 0, 0), so it isn't
    // parallel to any axis.
    const MEPCurve* drop = addPipe(getPlace(outlet), {5, 0, 0});
    join(drop->getEndConnector(0), getConnector(outlet, 0));
    change([&] { drop->getEndConnector(1)->addRef(main->getFreeSeat()); });
    const XYZ before = getPlace(outlet);
    // Only the upper end of the drop goes along with the main pipe, to y = -2. The drop changes
    // its slope and length, which lets the outlet keep both its place and its height.
    moveBy(main, {0, -2, 0});
    EXPECT_POINT(getPlace(outlet), (before));
    EXPECT_POINT(drop->getEnd(1), {5, -2, 0});
}

TEST_F(MainWithRadiators, ComponentsMovedByABranchAreReported) {
    // The radiator is pulled along although it wasn't selected, which is what the message is for.
    // A single message also shows that the other radiator wasn't touched.
    moveBy(branches[0], {2, 0, 0});
    EXPECT_POINT(getPlace(ends[0]), {17, 8, 0});
    ASSERT_EQ(doc.getFailures()->getShown().size(), 1u);
    EXPECT_TRUE(doc.getFailures()->getShown()[0].text.contains("has moved"));
}

// Two tanks are on one pipe with a valve in it.
TEST_F(PipedProject, MovingATankDoesNotMoveAnother) {
    const FamilySymbol* type =
        addFitting("Tank", OST_MechanicalEquipment, ConnectorDomainType::Piping, {{{0, 0, 1}, {1, 0, 0}}});
    FamilyInstance *tank = place(type, {0, 0, 0}),
                   *valve = place(addFitting("Valve", OST_PipeAccessory, ConnectorDomainType::Piping,
                                             {{{-1, 0, 0}, {-1, 0, 0}}, {{1, 0, 0}, {1, 0, 0}}}),
                                  {5, 0, 1}),
                   *other = place(type, {10, 0, 0});
    MEPCurve *first = addPipe({0, 0, 1}, {4, 0, 1}), *second = addPipe({6, 0, 1}, {10, 0, 1});
    join(first->getEndConnector(0), getConnector(tank, 0));
    join(first->getEndConnector(1), getConnector(valve, 0));
    join(second->getEndConnector(0), getConnector(valve, 1));
    join(second->getEndConnector(1), getConnector(other, 0));
    // Moves one element up or down, checks the heights of the valve and the second tank, and takes
    // the move back, so each call starts from the same layout. The pipe's end is compared at 1 +
    // the tank's height because the outlet is 1 above the tank's origin.
    const auto expect = [&](Element* moved, double way, double ofValve, double ofOther, const char* said) {
        doc.getFailures()->clearShown();
        moveBy(moved, {0, 0, way});
        const auto& shown = doc.getFailures()->getShown();
        EXPECT_TRUE(!shown.empty() && shown[0].text.contains(said)) << said;
        EXPECT_POINT(getPlace(valve), {5, 0, ofValve});
        EXPECT_POINT(getPlace(other), {10, 0, ofOther});
        EXPECT_POINT(second->getEnd(1), {10, 0, 1 + ofOther});
        undo();
    };
    // The valve stays at height 1 and the tank's outlet goes to 0.5. The first pipe takes up the
    // difference by sloping, and nothing beyond it moves.
    expect(tank, -0.5, 1, 0, "runs at an angle");
    // Here the pipe itself is moved. It can't leave its two ends behind, so the valve goes from 1
    // to 3 and the tank from 0 to 2, and this is reported.
    expect(second, 2, 3, 2, "moved up or down");

    // A tank moved sideways, or moved and exchanged for a type with a longer outlet, stays where it was put.
    moveBy(tank, {0, 1, 0});
    EXPECT_POINT(getPlace(other), {10, 0, 0});
    EXPECT_POINT(first->getEnd(0), {0, 1, 1});
    undo();
    const FamilySymbol* longer =
        addFitting("Long", OST_MechanicalEquipment, ConnectorDomainType::Piping, {{{0.5, 0, 1}, {1, 0, 0}}});
    // The new outlet is 0.5 further along x. If the pipe were taken as fixed, the tank would be
    // shifted by -0.5 to meet it. Instead the tank stays at x = 0 and the pipe starts at 0.5,
    // although both were moved in the same transaction.
    change([&] {
        Drawing::changeType(tank, longer->getId());
        transformElements(&doc, {tank->getId(), first->getId(), valve->getId(), second->getId(), other->getId()},
                          Trf::translation({0, 3, 0}));
    });
    EXPECT_POINT(getPlace(tank), {0, 3, 0});
    EXPECT_POINT(first->getEnd(0), {0.5, 3, 1});
    EXPECT_POINT(getPlace(other), {10, 3, 0});
}

TEST_F(PipedProject, ATrayFollowsCabinetsThatAreMovedTogether) {
    constexpr auto kDomain = ConnectorDomainType::CableTrayConduit;
    const FamilySymbol* type = addFitting("Cabinet", OST_ElectricalEquipment, kDomain, {{{0, 0, 1}, {0, 0, 1}}});
    FamilyInstance* const cabinets[] = {place(type, {0, 0, 0}), place(type, {10, 0, 0})};
    // The tray extends 3 beyond the cabinets on both sides. Its ends are open and the cabinets are
    // connected along its length.
    MEPCurve* tray = addCurve(kDomain, {-3, 0, 1}, {13, 0, 1});
    for (const FamilyInstance* cabinet : cabinets)
        change([&] { getConnector(cabinet, 0)->addRef(tray->getFreeSeat()); });
    // One move is sideways and the other upwards. Both cabinets move by the same vector, so the
    // tray can follow as a whole, with its open ends, and neither slopes nor loses a connection.
    for (const XYZ& way : {XYZ(0, 2, 0), XYZ(0, 0, 1)}) {
        doc.getFailures()->clearShown();
        change([&] { transformElements(&doc, {cabinets[0]->getId(), cabinets[1]->getId()}, Trf::translation(way)); });
        EXPECT_TRUE(doc.getFailures()->getShown().empty());
        EXPECT_POINT(tray->getEnd(0), {way + XYZ(-3, 0, 1)});
        for (const FamilyInstance* cabinet : cabinets)
            EXPECT_EQ(getConnector(cabinet, 0)->getAllRefs().size(), 1);
        undo();
    }
}

TEST_F(PipedProject, APipeAtAnAngleIsReportedIfALaterCallChangesItsSize) {
    const FamilySymbol* type =
        addFitting("Tank", OST_MechanicalEquipment, ConnectorDomainType::Piping, {{{0, 0, 1}, {1, 0, 0}}});
    FamilyInstance* const tanks[] = {place(type, {0, 0, 0}), place(type, {10, 0, 0})};
    MEPCurve* pipe = addPipe({0, 0, 1}, {10, 0, 1});
    for (const int end : {0, 1})
        join(pipe->getEndConnector(end), getConnector(tanks[end], 0));
    doc.getFailures()->clearShown();
    // The raised tank leaves the pipe running from height 2 down to 1. The second call works on
    // the same pipe before the transaction ends, and it must neither drop the message nor add a
    // second one.
    change([&] {
        move(tanks[0], {0, 0, 1});
        pipe->setSize(0.2, 0.2);
    });
    ASSERT_EQ(doc.getFailures()->getShown().size(), 1);
    EXPECT_TRUE(doc.getFailures()->getShown()[0].text.contains("runs at an angle"));
}

TEST_F(PipedProject, APipeIsStraightAgainOnceBothTanksAreExchanged) {
    const auto addTank = [&](const char* name, double height) {
        return addFitting(name, OST_MechanicalEquipment, ConnectorDomainType::Piping, {{{0, 0, height}, {1, 0, 0}}});
    };
    const FamilySymbol *low = addTank("Low", 1), *high = addTank("High", 2);
    FamilyInstance* const tanks[] = {place(low, {0, 0, 0}), place(low, {10, 0, 0})};
    const MEPCurve* pipe = addPipe({0, 0, 1}, {10, 0, 1});
    for (const int end : {0, 1})
        join(pipe->getEndConnector(end), getConnector(tanks[end], 0));
    doc.getFailures()->clearShown();
    // After the first exchange the pipe runs from height 2 to 1, and after the second it is level
    // at 2. Whether it is at an angle may therefore be judged only when the transaction ends, not
    // after each call.
    change([&] {
        for (FamilyInstance* tank : tanks)
            Drawing::changeType(tank, high->getId());
    });
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
    EXPECT_POINT(pipe->getEnd(0), {0, 0, 2});
    EXPECT_POINT(pipe->getEnd(1), {10, 0, 2});
}

// The second bathroom only moves after the first one.
TEST_F(PipedProject, AStackIsStraightAgainOnceAllBathroomsHaveMoved) {
    // Connector 0 is on top of the piece at height 2, and connector 1 is at its foot. The stack
    // connects the top of one bathroom to the foot of the next one, 10 higher.
    FamilyInstance* lower = place(addFitting("Bathroom", OST_MechanicalEquipment, ConnectorDomainType::Piping,
                                             {{{0, 0, 2}, {0, 0, 1}}, {{0, 0, 0}, {0, 0, -1}}}),
                                  {0, 0, 0});
    ElementGroup *group = nullptr, *above = nullptr;
    change([&] { group = ElementGroup::create(&doc, {lower->getId()}, "Bathroom"); });
    change([&] { above = group->place(Trf::translation({0, 0, 10})); });
    const MEPCurve* stack = addPipe({0, 0, 2}, {0, 0, 10});
    join(stack->getEndConnector(0), getConnector(lower, 0));
    // The members are a map from an index to an element id. The group has a single member, so the
    // first entry is the copy of the piece.
    join(stack->getEndConnector(1),
         getConnector(doc.getElementAs<FamilyInstance>(above->getMembers().begin()->second), 1));
    doc.getFailures()->clearShown();
    // Only the lower piece is moved by the caller. Its copy follows when the modification is
    // finished, and until then the stack is out of plumb. This state in between must not be
    // reported.
    change([&] {
        group->beginModification();
        transformElements(&doc, {lower->getId()}, Trf::translation({0, 1, 0}));
        EXPECT_EQ(group->finishModification(), Err_Success);
    });
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
    EXPECT_POINT(stack->getEnd(0), {0, 1, 2});
    EXPECT_POINT(stack->getEnd(1), {0, 1, 10});
}

// A main that runs through repeated bays is lowered in one of them. If it gets shorter, its parts can't meet any more.
TEST_F(PipedProject, PipesOfRepeatedGroupsStayConnectedWhenTheyMoveTogether) {
    MEPCurve* pipes[3] = {addPipe({0, 0, 10}, {20, 0, 10})};
    ElementGroup* bay = nullptr;
    change([&] {
        bay = ElementGroup::create(&doc, {pipes[0]->getId()}, "Bay");
        // The copies are shifted by 20 and 40. As a pipe is 20 long, each one ends exactly where
        // the next begins, and they can be joined.
        for (const int i : {1, 2}) {
            const ElementGroup* next = bay->place(Trf::translation({20.0 * i, 0, 0}));
            pipes[i] = doc.getElementAs<MEPCurve>(next->getMembers().begin()->second);
        }
    });
    for (const int i : {0, 1})
        join(pipes[i]->getEndConnector(1), pipes[i + 1]->getEndConnector(0));
    // Changes the pipe of the first bay. The other two pipes get the change when the modification
    // is finished, so until then the ends don't meet.
    const auto modify = [&](const XYZ& start, const XYZ& end) {
        change([&] {
            bay->beginModification();
            pipes[0]->setEnds(start, end);
            EXPECT_EQ(bay->finishModification(), Err_Success);
        });
    };
    // With a length of 20, the lowered pipes still meet at x = 20 and 40. With 18 they end at 18
    // and 38, which leaves gaps of 2. The bays must remain alike, so no pipe may be stretched to
    // close a gap, and the connections are lost.
    for (const double length : {20.0, 18.0}) {
        modify({0, 0, 9}, {length, 0, 9});
        for (const int i : {0, 1}) {
            EXPECT_POINT(pipes[i]->getEnd(1), {20 * i + length, 0, 9});
            EXPECT_EQ(areJoined(pipes[i]->getEndConnector(1), pipes[i + 1]->getEndConnector(0)), length == 20) << i;
        }
    }
}

TEST_F(PipedProject, ACopyWithItsOwnSizeDoesNotResizeItsNeighboursWhenTheFirstPipeChanges) {
    const FamilySymbol* tanks = addRoundFitting("Tank", PartType::None, {{{0, 0, 0}, {1, 0, 0}}}, 0.05);
    MEPCurve *first = addPipe({0, 0, 0}, {5, 0, 0}), *thin = addPipe({5, 9, 0}, {8, 9, 0});
    const FamilyInstance* tank = place(tanks, {0, 9, 0});
    MEPCurve* copy = nullptr;
    // The array's second member is a copy of the first pipe at y = 9. It is given 0.3 afterwards,
    // so its size differs from the 0.1 of the pipe it was copied from.
    change([&] {
        for (MEPCurve* pipe : {first, thin})
            pipe->setProfile(ConnectorProfileType::Round, 0.1, 0.1);
        const BaseArray* row = BaseArray::create(&doc, {first->getId()}, Trf::translation({0, 9, 0}), 2);
        copy = doc.getElementAs<MEPCurve>(row->getMember(1)[0]);
        copy->setProfile(ConnectorProfileType::Round, 0.3, 0.3);
    });
    join(thin->getEndConnector(0), copy->getEndConnector(1));
    join(getConnector(tank, 0), copy->getEndConnector(0));
    // Read after the join, when the tank already has a radius of more than 0.1 instead of its
    // initial 0.05. What matters below is that it doesn't change again.
    const double radius = tank->getParameterValue(FURNITURE_WIDTH)->asDouble();
    // The array passes the new length on to the copy, which now ends at x = 6. It must not pass on
    // the size too: a copy set to 0.1, even for a moment, would also resize the tank.
    change([&] { first->setEnds({0, 0, 0}, {6, 0, 0}); });
    EXPECT_POINT(copy->getEnd(1), {6, 9, 0});
    EXPECT_EQ(copy->getSize(0), 0.3);
    EXPECT_EQ(thin->getSize(0), 0.1);
    EXPECT_NEAR(tank->getParameterValue(FURNITURE_WIDTH)->asDouble(), radius, 1e-9);
    EXPECT_GT(radius, 0.1);
}

TEST_F(PipedProject, MainsThroughARowOfGroupsStayConnectedWhenItMoves) {
    const MEPCurve* pipe = addPipe({0, 0, 10}, {20, 0, 10});
    ElementGroup* bay = nullptr;
    BaseArray* row = nullptr;
    change([&] {
        bay = ElementGroup::create(&doc, {pipe->getId()}, "Bay");
        row = BaseArray::create(&doc, {bay->getId()}, Trf::translation({20, 0, 0}), 3);
    });
    // Finds the pipe through the row again on each call, so the checks don't rely on pointers from
    // before a change.
    const auto getPipe = [&](int index) {
        const auto* group = doc.getElementAs<ElementGroup>(row->getMember(index)[0]);
        return doc.getElementAs<MEPCurve>(group->getMembers().begin()->second);
    };
    const auto expectJoined = [&](bool areJoinedNow) {
        for (const int i : {0, 1})
            EXPECT_EQ(areJoined(getPipe(i)->getEndConnector(1), getPipe(i + 1)->getEndConnector(0)), areJoinedNow) << i;
    };
    for (const int i : {0, 1})
        join(getPipe(i)->getEndConnector(1), getPipe(i + 1)->getEndConnector(0));
    // Only the first bay is moved, and the row follows as a whole. The third pipe started at (40,
    // 0, 10), so it now starts at (41, 2, 13), and the pipes still meet.
    moveBy(bay, {1, 2, 3});
    expectJoined(true);
    EXPECT_POINT(getPipe(2)->getEnd(0), {41, 2, 13});
    // The pipes are 20 long, so a distance of 21 leaves gaps of 1 between them.
    const DoubleParameterValue distance(21);
    change([&] { row->setParameterValue(ARRAY_DISTANCE, &distance); });
    expectJoined(false);
}

// A duct with or without a fan, and two branches that lead down to outlets or appliances.
TEST_F(PipedProject, MovingAnOutletOrFanMovesNoOthers) {
    constexpr auto kAir = ConnectorDomainType::Hvac;
    const FamilySymbol* fans = addFitting("Fan", OST_MechanicalEquipment, kAir, {{{0, 0, 0}, {-1, 0, 0}}});
    // The fan decides whether the start of the duct is held or open. The category matters because
    // equipment and air terminals could be treated differently.
    for (const auto& [name, category, hasFan] : {std::tuple("Outlet", OST_DuctTerminal, true),
                                                 {"Outlet without a fan", OST_DuctTerminal, false},
                                                 {"Humidifier", OST_MechanicalEquipment, true}}) {
        SCOPED_TRACE(name);
        const FamilySymbol* type = addFitting(name, category, kAir, {{{0, 0, 0}, {0, 0, 1}}});
        // The pieces are 3 below the duct, at x = 10 and 20. The fan stands at the start of the
        // duct in each case but is only connected if the case asks for it.
        FamilyInstance* const pieces[] = {place(type, {10, 0, 8}), place(type, {20, 0, 8}), place(fans, {30, 0, 11})};
        MEPCurve* duct = addCurve(kAir, {30, 0, 11}, {0, 0, 11});
        if (hasFan)
            join(duct->getEndConnector(0), getConnector(pieces[2], 0));
        for (const int i : {0, 1}) {
            const XYZ low = getPlace(pieces[i]);
            MEPCurve* branch = addCurve(kAir, {low.x, 0, 11}, low);
            change([&] { branch->getEndConnector(0)->addRef(duct->getFreeSeat()); });
            join(branch->getEndConnector(1), getConnector(pieces[i], 0));
        }
        // Each piece is moved in turn, the fan included. Its own duct or branch has to take up the
        // difference. In the case without a fan connection, moving the fan must not affect
        // anything else.
        for (const FamilyInstance* moved : pieces) {
            const XYZ way(0, -1, 0), before[] = {getPlace(pieces[0]), getPlace(pieces[1]), getPlace(pieces[2])};
            change([&] { transformElements(&doc, {moved->getId()}, Trf::translation(way)); });
            for (const int i : {0, 1, 2})
                EXPECT_POINT(getPlace(pieces[i]), (before[i] + (moved == pieces[i] ? way : XYZ())));
            // Only the move is undone. What was drawn for this case stays in the project while the
            // next one runs.
            undo();
        }
    }
}

// Afterwards the pipe is sloping, and so is its branch.
TEST_F(PipedProject, RaisingABoilersOutletDoesNotLiftABasin) {
    const auto add = [&](const char* name, ElementId category, const XYZ& outlet, const XYZ& facing) {
        return addFitting(name, category, ConnectorDomainType::Piping, {{outlet, facing}});
    };
    // The two boiler types differ only in the height of the outlet, 1 or 2, so the exchange raises
    // the start of the main pipe by 1. Its other end is held by the tank.
    FamilyInstance* boiler = place(add("Low", OST_MechanicalEquipment, {1, 0, 1}, {1, 0, 0}), {0, 0, 0});
    const FamilySymbol *high = add("High", OST_MechanicalEquipment, {1, 0, 2}, {1, 0, 0}),
                       *basins = add("Basin", OST_PlumbingFixtures, {0, 0, 1}, {0, -1, 0});
    const FamilyInstance *basin = place(basins, {6, 5, 0}),
                         *last = place(add("Tank", OST_PlumbingFixtures, {0, 0, 1}, {-1, 0, 0}), {21, 0, 0});
    MEPCurve *main = addPipe({1, 0, 1}, {21, 0, 1}), *branch = addPipe({6, 0, 1}, {6, 5, 1});
    join(main->getEndConnector(0), getConnector(boiler, 0));
    join(main->getEndConnector(1), getConnector(last, 0));
    join(branch->getEndConnector(1), getConnector(basin, 0));
    change([&] { branch->getEndConnector(0)->addRef(main->getFreeSeat()); });
    change([&] { Drawing::changeType(boiler, high->getId()); });
    EXPECT_POINT(main->getEnd(0), {1, 0, 2});
    // The main pipe now falls from height 2 at x = 1 to 1 at x = 21. The branch leaves it at x =
    // 6, a quarter of the way along, where the height is 1.75.
    EXPECT_GT(branch->getEnd(0).z, 1.7);
    // The lower end of the branch stays at the basin's outlet, so the branch takes up the 0.75 by
    // sloping.
    EXPECT_POINT(branch->getEnd(1), {6, 5, 1});
    EXPECT_POINT(getPlace(basin), {6, 5, 0});
}

// This includes diagonal moves: the pipe below the basin moves sideways, and the next one gets longer.
TEST_F(PipedProject, PipesBelowAMovedBasinStayVertical) {
    FamilyInstance* basin = place(
        addFitting("Basin", OST_PlumbingFixtures, ConnectorDomainType::Piping, {{{0, 0, 3}, {0, 0, -1}}}), {6, 5, 0});
    const FamilyInstance* boiler =
        place(addFitting("Boiler", OST_MechanicalEquipment, ConnectorDomainType::Piping, {{{0, 0, 1}, {1, 0, 0}}}),
              {0, 0, 0});
    // From the basin, the riser leads down to height 1, the branch leads from there to the main
    // pipe, and the main pipe starts at the boiler.
    MEPCurve *main = addPipe({0, 0, 1}, {20, 0, 1}), *branch = addPipe({6, 0, 1}, {6, 5, 1}),
             *riser = addPipe({6, 5, 1}, {6, 5, 3});
    join(main->getEndConnector(0), getConnector(boiler, 0));
    change([&] { branch->getEndConnector(0)->addRef(main->getFreeSeat()); });
    join(riser->getEndConnector(0), branch->getEndConnector(1));
    join(riser->getEndConnector(1), getConnector(basin, 0));
    doc.getFailures()->clearShown();
    // The riser takes the whole move and stays vertical at (7, 7). The branch splits it: it slides
    // along the main pipe by 1 in x and gets 2 longer in y. The main pipe needn't move, so the
    // boiler stays and there is nothing to report.
    moveBy(basin, {1, 2, 0});
    EXPECT_POINT(riser->getEnd(0), {7, 7, 1});
    EXPECT_POINT(branch->getEnd(0), {7, 0, 1});
    EXPECT_POINT(main->getEnd(0), {0, 0, 1});
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
}

// There is no pipe between the tanks.
TEST_F(PipedProject, ATankMovedByAnotherIsReported) {
    // Both tanks are at the origin with their outlets at the same point, facing each other, so
    // they can be joined directly.
    const auto addTank = [&](const char* name, double facing) {
        return place(
            addFitting(name, OST_MechanicalEquipment, ConnectorDomainType::Piping, {{{0, 0, 1}, {facing, 0, 0}}}),
            {0, 0, 0});
    };
    FamilyInstance *tank = addTank("Left", 1), *other = addTank("Right", -1);
    join(getConnector(tank, 0), getConnector(other, 0));
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
    // No pipe can take up the difference, so the second tank has to follow the whole way. It
    // wasn't selected, hence the message.
    moveBy(tank, {3, 2, 0});
    EXPECT_POINT(getPlace(other), {3, 2, 0});
    // This has to be a reference to the live list, because it is read again below after the list
    // was cleared.
    const auto& shown = doc.getFailures()->getShown();
    ASSERT_EQ(shown.size(), 1u);
    EXPECT_TRUE(shown[0].text.contains("has moved")) << shown[0].text;
    doc.getFailures()->clearShown();
    // Both tanks are selected now, so neither is moved by the other and there is nothing to
    // report.
    change([&] { transformElements(&doc, {tank->getId(), other->getId()}, Trf::translation({1, 0, 0})); });
    EXPECT_TRUE(shown.empty());
}

// One of two tanks below a pipe was moved sideways by more than the height of its riser.
TEST_F(PipedProject, ASlopingRiserDoesNotLiftItsTank) {
    const FamilySymbol* type =
        addFitting("Tank", OST_MechanicalEquipment, ConnectorDomainType::Piping, {{{0, 0, 0}, {0, 0, 1}}});
    MEPCurve* main = addPipe({0, 0, 3}, {20, 0, 3});
    FamilyInstance* tanks[2];
    for (const int i : {0, 1}) {
        tanks[i] = place(type, {5.0 + 10 * i, 0, 0});
        MEPCurve* riser = addPipe(getPlace(tanks[i]), getPlace(tanks[i]) + XYZ(0, 0, 3));
        join(riser->getEndConnector(0), getConnector(tanks[i], 0));
        change([&] { riser->getEndConnector(1)->addRef(main->getFreeSeat()); });
    }
    // The riser of the first tank now runs from (5, -5, 0) to (5, 0, 3): further sideways than up.
    // That must not make it count as a horizontal pipe, which would carry its tank up and down
    // with the main pipe.
    moveBy(tanks[0], {0, -5, 0});
    // The main pipe goes from 3 up to 4 and then down to 2. The upright riser changes its length
    // and the sloping one its angle, and both tanks stay on the ground.
    for (const double way : {1.0, -2.0}) {
        moveBy(main, {0, 0, way});
        EXPECT_POINT(getPlace(tanks[0]), {5, -5, 0});
        EXPECT_POINT(getPlace(tanks[1]), {15, 0, 0});
    }
    EXPECT_POINT(main->getEnd(0), {0, 0, 2});
}

// The elbow doesn't rotate with its pipes.
TEST_F(ElbowInARun, AnElbowNotAlignedWithItsPipeIsReported) {
    // Runs some work in a transaction of its own. It gives true only if there is exactly one
    // warning, about the angle, and it names the elbow and q and nothing else.
    const auto isToldAfter = [&](auto work) {
        doc.getFailures()->clearShown();
        EXPECT_EQ(change(work), Err_Success);
        const auto& shown = doc.getFailures()->getShown();
        return shown.size() == 1 && shown[0].text.contains("straight line") &&
               shown[0].elements == kvo::Set<ElementId>{elbow->getId(), q->getId()};
    };
    // Makes a step that turns q about its own start, so the pipe stays on the elbow's outlet and
    // only its direction changes. The angle is captured by value because the step runs after this
    // call has returned.
    const auto turn = [&](double degrees) {
        return [&, degrees] {
            rotateElements(&doc, {q->getId()}, GLine({10, 1, 0}, {10, 1, 1}), degrees * std::numbers::pi / 180);
        };
    };
    EXPECT_TRUE(isToldAfter(turn(30)));
    EXPECT_FALSE(isToldAfter([&] {
        transformElements(&doc, {q->getId()}, Trf::translation({0, 0, 2}));
    })) << "it did already";
    // This turns the pipe back into line, and putting things right is no reason for a warning.
    EXPECT_FALSE(isToldAfter(turn(-30)));
    // The start is given at height 2, since the previous steps have raised the run. Only the far
    // end is new, 2 to the side, so the pipe leaves the elbow at an angle again.
    EXPECT_TRUE(isToldAfter([&] { q->setEnds({10, 1, 2}, {12, 7, 2}); }));
    // The pipe stays out of line while it is disconnected. Connecting it again must give a warning
    // although nothing is moved or rotated.
    change([&] { q->getEndConnector(0)->removeAllRefs(ConnectorType::MaskPhysical); });
    EXPECT_TRUE(isToldAfter([&] { q->getEndConnector(0)->addRef(getConnector(elbow, 1)); })) << "drawn out of line";
}

// Tanks stay in place whichever element connects to the other, and whatever else is connected to the pipe.
TEST_F(PipedProject, PipesMoveToTheTankTheyConnectTo) {
    const FamilySymbol* type =
        addFitting("Tank", OST_MechanicalEquipment, ConnectorDomainType::Piping, {{{0, 0, 1}, {1, 0, 0}}});
    const FamilyInstance *tank = place(type, {0, 0, 0}), *other = place(type, {10, 0.5, 0}),
                         *elbow = place(addElbow("Elbow", 1), {6, 0.25, 1});
    MEPCurve* pipe = addPipe({0.2, 0.3, 1}, {5, 0.3, 1});
    // The pipe starts 0.2 and 0.3 off the outlet. It moves sideways as a whole, so it stays
    // straight, but along its length only the start moves and the far end stays at x = 5.
    join(getConnector(tank, 0), pipe->getEndConnector(0));
    EXPECT_POINT(getPlace(tank), {0, 0, 0});
    EXPECT_POINT(pipe->getEnd(0), {0, 0, 1});
    EXPECT_POINT(pipe->getEnd(1), {5, 0, 1});
    // The elbow's inlet is at (5, 0.25, 1). The tank holds the start of the pipe now, so only the
    // other end moves there and the pipe slopes a little.
    join(pipe->getEndConnector(1), getConnector(elbow, 0));
    EXPECT_POINT(getPlace(tank), {0, 0, 0});
    EXPECT_POINT(pipe->getEnd(0), {0, 0, 1});
    EXPECT_POINT(pipe->getEnd(1), {5, 0.25, 1});
    // Takes back the join with the elbow, so that the end of the pipe is free for the second tank.
    // The first tank remains connected.
    undo();
    // The outlet of the second tank is at (10, 0.5, 1). The pipe is stretched from 5 to 10 to
    // reach it, while both tanks stay.
    join(getConnector(other, 0), pipe->getEndConnector(1));
    EXPECT_POINT(getPlace(tank), {0, 0, 0});
    EXPECT_POINT(getPlace(other), {10, 0.5, 0});
    EXPECT_POINT(pipe->getEnd(1), {10, 0.5, 1});
}

// The diffuser is hosted on the ceiling, not on the duct.
TEST_F(PipedProject, DuctsMoveToTheDiffuserTheyConnectTo) {
    FamilySymbol* type =
        addFitting("Diffuser", OST_DuctTerminal, ConnectorDomainType::Hvac, {{{0, 0, 0.3}, {0, 0, 1}}});
    const FamilyInstance* diffuser = nullptr;
    const Ceiling* ceiling = nullptr;
    change([&] {
        // This has to be set before the diffuser is placed, as the placement below puts it on the
        // ceiling.
        type->getSymbolFamily()->setWorkPlaneBased(true);
        ceiling = Ceiling::create(
            &doc, draw(new BasicWallType(&doc, 0.1, WallFunction::Exterior))->getId(),
            addSketch(addSketchPlane(addPlane(2, 8)), {{-9, -9, 8}, {9, -9, 8}, {9, 9, 8}, {-9, 9, 8}}));
    });
    XYZ meanwhile;
    change([&] {
        diffuser = asKindOf<FamilyInstance>(Drawing::place(type, {2, 0, 8}, ceiling));
        ASSERT_TRUE(diffuser) << reason;
        // The connector's position is read while the transaction is still open and compared with
        // the final one afterwards.
        EXPECT_EQ(getConnector(diffuser, 0)->getOrigin(&meanwhile), Err_Success);
    });
    const XYZ place = getPlace(diffuser);
    // The direction of the outlet depends on how the ceiling turns the diffuser. It is therefore
    // read from the connector and not assumed to be the z axis of the type.
    Trf outlet;
    EXPECT_EQ(getConnector(diffuser, 0)->getCoordinateSystem(&outlet), Err_Success);
    EXPECT_POINT(meanwhile, (outlet.getOrigin()));  // pipes can start there without a regeneration
    // The duct starts 0.2 beside the outlet, so one of the two has to move when they are joined.
    // It must be the duct, since the diffuser belongs to its host.
    const XYZ beside = outlet.getOrigin() + XYZ(0.2, 0, 0);
    MEPCurve* duct = addCurve(ConnectorDomainType::Hvac, beside, beside + 3 * outlet.getZ());
    join(getConnector(diffuser, 0), duct->getEndConnector(0));
    EXPECT_POINT(getPlace(diffuser), (place));
    EXPECT_POINT(duct->getEnd(0), (outlet.getOrigin()));

    doc.getFailures()->clearShown();
    moveBy(duct, {0, 0, 0.5});
    const auto& shown = doc.getFailures()->getShown();
    EXPECT_TRUE(!shown.empty() && shown[0].text.contains("moved up or down"));
}

// A tank and a pipe that starts exactly at its outlet, not yet connected. Each test connects them
// in its own way and gives the pipe a reason not to move.
struct HeldPipe : PipedProject {
    FamilyInstance* tank = place(
        addFitting("Tank", OST_MechanicalEquipment, ConnectorDomainType::Piping, {{{0, 0, 1}, {1, 0, 0}}}), {0, 0, 0});
    MEPCurve* pipe = addPipe({0, 0, 1}, {5, 0, 1});
    void expectSaid(const char* said) {
        const auto& shown = doc.getFailures()->getShown();
        // The text is read only if there is a message, both in the check and in the output of a
        // failure.
        EXPECT_TRUE(shown.size() == 1 && shown[0].text.contains(said)) << (shown.empty() ? "" : shown[0].text.c_str());
    }
};

// The other instances of the group would not follow.
TEST_F(HeldPipe, AGroupedPipeDisconnectsWhenItsTankMoves) {
    join(pipe->getEndConnector(0), getConnector(tank, 0));
    ElementGroup* group = nullptr;
    change([&] {
        group = ElementGroup::create(&doc, {pipe->getId()}, "Pipes");
        group->place(Trf::translation({0, 20, 0}));
    });
    // Moving the whole instance changes nothing inside the group, so the connection holds and the
    // tank goes along.
    moveBy(group, {0, 1, 0});
    EXPECT_POINT(getPlace(tank), {0, 1, 0});
    undo();
    doc.getFailures()->clearShown();
    // Following the tank would change the pipe within its group. The pipe therefore stays, the
    // tank goes where it was put, and the connection is given up with a message.
    moveBy(tank, {0, 2, 0});
    expectSaid("no longer connected");
    EXPECT_POINT(getPlace(tank), {0, 2, 0});
    EXPECT_POINT(pipe->getEnd(0), {0, 0, 1});
    EXPECT_FALSE(areJoined(pipe->getEndConnector(0), getConnector(tank, 0)));
    // The lost connection is part of the same transaction as the move, so undoing the move brings
    // it back.
    undo();
    EXPECT_TRUE(areJoined(pipe->getEndConnector(0), getConnector(tank, 0)));
}

TEST_F(HeldPipe, ATankAddedToAGroupIsConnectedInItsCopies) {
    ElementGroup *group = nullptr, *second = nullptr;
    change([&] {
        group = ElementGroup::create(&doc, {pipe->getId()}, "Pipes");
        second = group->place(Trf::translation({0, 20, 0}));
    });
    // The pipe is connected to the tank first, and then the tank becomes a member too. The
    // connection is then inside the group and has to be repeated when the modification is
    // finished.
    change([&] {
        group->beginModification();
        pipe->getEndConnector(0)->addRef(getConnector(tank, 0));
        EXPECT_TRUE(group->addMember(tank->getId()));
        EXPECT_EQ(group->finishModification(), Err_Success);
    });
    EXPECT_TRUE(areJoined(pipe->getEndConnector(0), getConnector(tank, 0)));
    // The second instance now has a copy of the pipe and one of the tank. The cast picks out the
    // pipe, whose start must have exactly one connection.
    for (const auto& [index, id] : second->getMembers())
        if (const auto* copy = doc.getElementAs<MEPCurve>(id)) {
            EXPECT_EQ(copy->getEndConnector(0)->getAllRefs().size(), 1);
        }
}

TEST_F(HeldPipe, APinnedPipeCannotConnectToADistantTank) {
    // The pipe is put 1 away from the tank's outlet, so a connection would need a move. The pin
    // stops neighbours from moving the pipe, but it doesn't stop this direct call.
    change([&] {
        pipe->setLocked_(true);
        pipe->setEnds({1, 0, 1}, {5, 0, 1});
    });
    // The connection is tried from either side, since the result must not depend on which element
    // asks for it.
    for (const bool fromPipe : {true, false}) {
        Connector *one = pipe->getEndConnector(0), *other = getConnector(tank, 0);
        doc.getFailures()->clearShown();
        // The transaction itself succeeds. The refused connection shows up only as a message and
        // as a missing link.
        EXPECT_EQ(change([&] { fromPipe ? one->addRef(other) : other->addRef(one); }), Err_Success);
        expectSaid("neither can move");
        EXPECT_FALSE(areJoined(one, other));
        EXPECT_POINT(getPlace(tank), {0, 0, 0});
        EXPECT_POINT(pipe->getEnd(0), {1, 0, 1});
    }
}

TEST_F(PipedProject, APipeRegainsItsLengthWhenItsBranchReturns) {
    MEPCurve *pipe = addPipe({0, 0, 0}, {10, 0, 0}), *branch = addPipe({7, 0, 0}, {7, 5, 0}),
             *other = addPipe({3, 0, 0}, {3, 5, 0});
    change([&] {
        for (MEPCurve* each : {branch, other})
            each->getEndConnector(0)->addRef(pipe->getFreeSeat());
    });
    // Moves an element along the pipe and checks where the pipe starts and ends. Nothing is
    // undone, so each call goes on from the one before.
    const auto expectEnds = [&](MEPCurve* moved, double way, double start, double end) {
        SCOPED_TRACE(way);
        moveBy(moved, {way, 0, 0});
        EXPECT_POINT(pipe->getEnd(0), {start, 0, 0});
        EXPECT_POINT(pipe->getEnd(1), {end, 0, 0});
    };
    // The branch goes from 7 to 15 and the pipe is extended to it. The other one then goes from 3
    // to 12, which is within reach by now, so nothing changes.
    expectEnds(branch, 8, 0, 15);
    expectEnds(other, 9, 0, 15);
    expectEnds(branch, -8, 0, 12);  // the other one is still there
    // The other branch is back at 3 and the first one at 7. Neither needs the extension any more,
    // so the pipe returns to the end at 10 that it was drawn with.
    expectEnds(other, -9, 0, 10);
    // The same works at the start: the branch goes from 7 to -2 and the pipe is extended in that
    // direction.
    expectEnds(branch, -9, -2, 10);
    // Moving the pipe also moves the ends it goes back to, from 0 and 10 to 1 and 11. The next
    // call shows it: the branch goes from -1 to 8 and the pipe starts at 1.
    expectEnds(pipe, 1, -1, 11);
    expectEnds(branch, 9, 1, 11);
    expectEnds(branch, 7, 1, 15);
    // Setting the ends explicitly replaces the remembered ones. When the branch then goes back
    // from 15 to 8, the pipe keeps its end at 20 instead of returning to 11.
    change([&] { pipe->setEnds({1, 0, 0}, {20, 0, 0}); });
    expectEnds(branch, -7, 1, 20);  // the length it was drawn with
}

TEST_F(PipedProject, ABranchCanBeReplacedAtTheEndOfAPipeThatWasExtended) {
    MEPCurve *pipe = addPipe({0, 0, 0}, {10, 0, 0}), *branch = addPipe({9, 0, 0}, {9, 5, 0});
    change([&] { branch->getEndConnector(0)->addRef(pipe->getFreeSeat()); });
    // The pipe was drawn to x = 10 and now reaches to 12 only because of this branch.
    moveBy(branch, {3, 0, 0});
    // The old branch is deleted and the new one connected in one transaction. The pipe must not
    // shrink back to 10 in between, or the new branch at 12 would have nothing to connect to.
    change([&] {
        doc.deleteElementAndChildren(branch->getId());
        branch = draw(new MEPCurve(&doc, ConnectorDomainType::Piping, {12, 0, 0}, {12, 5, 0}));
        branch->getEndConnector(0)->addRef(pipe->getFreeSeat());
    });
    EXPECT_POINT(pipe->getEnd(1), {12, 0, 0});
    EXPECT_POINT(branch->getEnd(0), {12, 0, 0});
}

TEST_F(PipedProject, APipeReachesAllBranchesMovedBeyondItsEnd) {
    MEPCurve* pipe = addPipe({0, 0, 0}, {10, 0, 0});
    const MEPCurve* branches[] = {addPipe({5, 0, 0}, {5, 5, 0}), addPipe({9, 0, 0}, {9, 5, 0})};
    change([&] {
        for (const MEPCurve* branch : branches)
            branch->getEndConnector(0)->addRef(pipe->getFreeSeat());
    });
    // The branches go from 5 and 9 to 13 and 17, both beyond the end at 10, so the pipe has to
    // reach the further one. It also rises by 1 with them. The opposite move must bring back the
    // original length and height.
    for (const XYZ& way : {XYZ(8, 0, 1), XYZ(-8, 0, -1)}) {
        change([&] { transformElements(&doc, {branches[0]->getId(), branches[1]->getId()}, Trf::translation(way)); });
        const bool isBeyond = way.x > 0;
        EXPECT_POINT(pipe->getEnd(1), (isBeyond ? XYZ(17, 0, 1) : XYZ(10, 0, 0)));
        EXPECT_POINT(branches[0]->getEnd(0), (isBeyond ? XYZ(13, 0, 1) : XYZ(5, 0, 0)));
        EXPECT_POINT(branches[1]->getEnd(0), (isBeyond ? XYZ(17, 0, 1) : XYZ(9, 0, 0)));
    }
}

// A valve can't be both at the end of a pipe and on its side.
TEST_F(PipedProject, AValveCannotConnectToTheSamePipeTwice) {
    const FamilyInstance* valve = place(addFitting("Valve", OST_PipeAccessory, ConnectorDomainType::Piping,
                                                   {{{-1, 0, 0}, {-1, 0, 0}}, {{1, 0, 0}, {1, 0, 0}}}),
                                        {10, 0, 0});
    MEPCurve* pipe = addPipe({0, 0, 0}, {9, 0, 0});
    join(pipe->getEndConnector(1), getConnector(valve, 0));
    doc.getFailures()->clearShown();
    // Connector 1 is at x = 11, beyond the pipe's end, and the pipe is already joined to connector
    // 0. The request is refused with a message, but the transaction goes through, and neither the
    // valve nor the pipe moves.
    EXPECT_EQ(change([&] { getConnector(valve, 1)->addRef(pipe->getFreeSeat()); }), Err_Success);
    EXPECT_EQ(doc.getFailures()->getShown().size(), 1u);
    EXPECT_TRUE(getConnector(valve, 1)->getAllRefs().empty());
    EXPECT_POINT(getPlace(valve), {10, 0, 0});
    EXPECT_POINT(pipe->getEnd(1), {9, 0, 0});
}

// The tank is connected to the side of the first pipe and closes the loop, which has no right angles.
TEST_F(PipedProject, APipeLoopThatCannotFollowIsDisconnected) {
    // Both fittings are straight pieces with two ends. The tank is turned to face -x, so its ends
    // are at x = -2 and -4. The coupling is turned to face +y, so its ends are at y = -9 and -7.
    const std::vector<End> ends{{{-1, 0, 0}, {-1, 0, 0}}, {{1, 0, 0}, {1, 0, 0}}};
    const FamilyInstance *tank = place(addFitting("Tank", OST_MechanicalEquipment, ConnectorDomainType::Piping, ends),
                                       {-3, 1, 1}, {-1, 0, 0}),
                         *coupling = place(addFitting("Coupling", OST_PipeFitting, ConnectorDomainType::Piping, ends),
                                           {14, -8, 1}, {0, 1, 0});
    // The corners of four pipes in a row, from the tank's first connector to the coupling's first
    // one. The pipe drawn after the loop leads from the coupling back to the tank.
    const XYZ corners[] = {{-2, 1, 1}, {6, -2, 2}, {18, 15, 2}, {15, 20, 1}, {14, -9, 1}};
    MEPCurve* pipes[4];
    for (int i = 0; i < 4; ++i) {
        pipes[i] = addPipe(corners[i], corners[i + 1]);
        if (i > 0)
            join(pipes[i]->getEndConnector(0), pipes[i - 1]->getEndConnector(1));
    }
    const MEPCurve* back = addPipe({14, -7, 1}, {-4, 1, 1});
    join(pipes[3]->getEndConnector(1), getConnector(coupling, 0));
    join(back->getEndConnector(0), getConnector(coupling, 1));
    join(back->getEndConnector(1), getConnector(tank, 1));
    // This uses a seat on the side of the first pipe, not its end, although the tank is right at
    // the start of the pipe. The tank can thus slide along the pipe but also come off it.
    change([&] { getConnector(tank, 0)->addRef(pipes[0]->getFreeSeat()); });
    doc.getFailures()->clearShown();
    // The move spreads both ways around the loop and arrives at the tank from two sides, with
    // results that don't fit together. The loop has to open somewhere. Several messages may come
    // up, so the test looks for one among them.
    moveBy(pipes[3], {5, 0, 0});
    const auto& shown = doc.getFailures()->getShown();
    EXPECT_TRUE(std::ranges::any_of(shown, [](const auto& each) { return each.text.contains("no longer reaches"); }));
}

// This includes elements joined to a riser without an elbow.
TEST_F(PipedProject, RaisingAStoreyLengthensItsRiser) {
    Level* upper = nullptr;
    change([&] { upper = addLevel(10); });
    // The riser starts 3 above the ground and ends 3 above the upper level, so its two ends belong
    // to different storeys.
    MEPCurve *riser = addPipe({0, 0, 3}, {0, 0, 13}), *above = addPipe({0, 0, 13}, {9, 0, 13});
    join(above->getEndConnector(0), riser->getEndConnector(1));
    // The level goes up by 2. The upper end of the riser and the pipe joined to it rise from 13 to
    // 15, while the foot stays at 3.
    change([&] { upper->setElevation_(12); });
    EXPECT_POINT(riser->getEnd(0), {0, 0, 3});
    EXPECT_POINT(riser->getEnd(1), {0, 0, 15});
    EXPECT_POINT(above->getEnd(0), {0, 0, 15});
    EXPECT_POINT(above->getEnd(1), {9, 0, 15});
}

// The stack has a piece on each storey. Its foot is open, and it ends at an elbow.
TEST_F(PipedProject, StacksKeepTheirHeightsOnAllStoreysWhenTheseRise) {
    // Both connectors are at the elbow's origin, so the end of the stack and the elbow have the
    // same height.
    const FamilySymbol* type = addFitting("Elbow", OST_PipeFitting, ConnectorDomainType::Piping,
                                          {{{0, 0, 0}, {0, 0, -1}}, {{0, 0, 0}, {1, 0, 0}}}, MEPBehaviorBits::Elbow);
    Level *upper = nullptr, *top = nullptr;
    FamilyInstance* elbow = nullptr;
    change([&] {
        upper = addLevel(10), top = addLevel(21);
        XYZ at(0, 0, 2);
        elbow = draw(FamilyInstance::create(&doc, at.data(), type->getId(), nullptr, ElementId(), top->getId()));
    });
    // The elbow's height above its level is measured after it was placed, so the expected values
    // don't depend on how the creation treats the z it was given.
    const double above = getPlace(elbow).z - 21;
    const MEPCurve *lower = addPipe({0, 0, 3}, {0, 0, 13}), *next = addPipe({0, 0, 13}, {0, 0, 21 + above});
    join(lower->getEndConnector(1), next->getEndConnector(0));
    join(next->getEndConnector(1), getConnector(elbow, 0));
    // Takes the elevations of the three levels. Each end of a pipe must keep its height above its
    // own level: 3 on the ground floor, 3 on the second and the elbow's height on the third.
    const auto expectOn = [&](double ground, double second, double third) {
        EXPECT_POINT(lower->getEnd(0), {0, 0, ground + 3});
        EXPECT_POINT(lower->getEnd(1), {0, 0, second + 3});
        EXPECT_POINT(next->getEnd(0), {0, 0, second + 3});
        EXPECT_POINT(next->getEnd(1), {0, 0, third + above});
    };
    expectOn(0, 10, 21);
    for (const double rise : {50.0, -50.0}) {
        doc.getFailures()->clearShown();
        // The levels move by different amounts, so the pipes also have to get longer. On the way
        // down, the top level goes to -27.5 while the one below it is still at 61. This order is
        // wrong for a moment and must not disconnect or report anything.
        change([&] {
            top->setElevation_(rise + 22.5);
            upper->setElevation_(rise + 11);
            floor->setElevation_(rise);
        });
        expectOn(rise, rise + 11, rise + 22.5);
        EXPECT_TRUE(doc.getFailures()->getShown().empty());
    }
}

// A riser gets longer, and the storey above stays in place.
TEST_F(PipedProject, ARiserFollowsTheLevelsItConnects) {
    const FamilySymbol* type = addFitting("Elbow", OST_PipeFitting, ConnectorDomainType::Piping,
                                          {{{0, 0, 0}, {0, 0, 1}}, {{0, 0, 0}, {1, 0, 0}}}, MEPBehaviorBits::Elbow);
    Level* upper = nullptr;
    // The foot stands on the lower floor, and the head is created on the upper level. Each elbow
    // therefore follows its own level.
    FamilyInstance *foot = place(type, {0, 0, 3}), *head = nullptr;
    change([&] {
        upper = addLevel(10);
        XYZ at(0, 0, 13);
        head = draw(FamilyInstance::create(&doc, at.data(), type->getId(), nullptr, ElementId(), upper->getId()));
    });
    // The real height of the head is read back, and the pipes are drawn to it, so they meet its
    // connectors.
    const double height = getPlace(head).z;
    MEPCurve *riser = addPipe({0, 0, 3}, {0, 0, height}), *above = addPipe({0, 0, height}, {9, 0, height});
    join(riser->getEndConnector(0), getConnector(foot, 0));
    join(riser->getEndConnector(1), getConnector(head, 0));
    join(above->getEndConnector(0), getConnector(head, 1));
    const auto expectHeights = [&](double ofFoot, double ofHead, const char* when) {
        SCOPED_TRACE(when);
        EXPECT_POINT(getPlace(foot), {0, 0, ofFoot});
        EXPECT_POINT(riser->getEnd(0), {0, 0, ofFoot});
        EXPECT_POINT(riser->getEnd(1), {0, 0, ofHead});
        EXPECT_POINT(getPlace(head), {0, 0, ofHead});
        EXPECT_POINT(above->getEnd(1), {9, 0, ofHead});
    };
    // Only the head is on this level. It rises by 2 with the pipe beside it, and the riser is
    // stretched while the foot stays at 3.
    change([&] { upper->setElevation_(12); });
    expectHeights(3, height + 2, "the upper floor goes up");
    // Now the foot rises from 3 to 4. The riser has to get shorter and must not push the head and
    // the storey above upwards.
    change([&] { floor->setElevation_(1); });
    expectHeights(4, height + 2, "the lower one, too");
}

TEST_F(ElbowInARun, ElbowsCanBecomeTeesDuringInPlaceEditing) {
    // The tee's first two connectors are where the elbow has its own, so the two pipes still fit.
    // The third one is new.
    const FamilySymbol* tee =
        addFitting("Tee", OST_PipeFitting, ConnectorDomainType::Piping,
                   {{{-1, 0, 0}, {-1, 0, 0}}, {{0, 1, 0}, {0, 1, 0}}, {{1, 0, 0}, {1, 0, 0}}}, 0, PartType::Tee);
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    change([&] {
        EXPECT_FALSE(module->beginNewInPlaceFamily(&doc, OST_Furniture, "Counter"));
        addBlock({50, 50, 0}, {52, 51, 1});
    });
    // The elbow is exchanged while the in-place family is still open, although it isn't part of
    // that family. Finishing the family must keep the change, so the elbow has three connectors
    // afterwards.
    change([&] { Drawing::changeType(elbow, tee->getId()); });
    ElementId counter;
    EXPECT_FALSE(module->finishInPlaceFamily(&doc, &counter));
    EXPECT_EQ(elbow->getConnectorManager()->numConnectors(), 3);
}

// The outlet is a shared nested part, and the pipe is connected to it.
struct RailWithPipe : PipedProject {
    const FamilySymbol* outlet = addFamily("Outlet", OST_MechanicalEquipment, [&](Family* family) {
        // As a shared part, the outlet is an element of its own in the project, with an id and a
        // connector that a pipe can be joined to.
        family->setShared(true);
        addEnd({{0, 0, 1}, {0, 0, 1}}, ConnectorDomainType::Piping);
        ConnectorElem::computeAndSetFamilyData(family, family);
    });
    // The outlet is at y = 10 within the rail, and the rail is placed at x = 3. The outlet's
    // connector is thus at (3, 10, 1), where the pipe starts.
    const FamilyInstance* rail = place(addFamily("Rail", OST_MechanicalEquipment,
                                                 [&](Family*) {
                                                     XYZ at(0, 10, 0);
                                                     draw(FamilyInstance::create(&doc, at.data(), outlet->getId()));
                                                 }),
                                       {3, 0, 0});
    const MEPCurve* pipe = addPipe({3, 10, 1}, {3, 10, 6});
    RailWithPipe() {
        // The table's keys are the ids of the nested instances. The rail has one, so the first key
        // is the outlet.
        const auto* part = doc.getElementAs<FamilyInstance>(rail->getSubInstTable().begin()->first);
        join(pipe->getEndConnector(0), getConnector(part, 0));
    }
};

TEST_F(RailWithPipe, ARailAndItsPipeAreMirroredTogether) {
    EXPECT_EQ(change([&] {
                  // The connection runs through the nested outlet, which isn't in the list. It has
                  // to be mirrored with its rail. The plane is at x = 20, so x = 3 becomes 37.
                  mirrorElements(&doc, {rail->getId(), pipe->getId()}, Plane(XYZ(1, 0, 0), XYZ(20, 0, 0)));
              }),
              Err_Success);
    EXPECT_POINT(getPlace(rail), {37, 0, 0});
    EXPECT_POINT(pipe->getEnd(0), {37, 10, 1});
}

TEST_F(RailWithPipe, RepeatedRailsAndPipesStayConnected) {
    const Arr<ElementId> both{rail->getId(), pipe->getId()};
    const Trf way = Trf::translation({5, 0, 0});
    // An array of three gives two copies, and a group placed once more gives one. Both must
    // connect the copies in the same way.
    const std::function<void()> repeats[] = {[&] { BaseArray::create(&doc, both, way, 3); },
                                             [&] { ElementGroup::create(&doc, both, "Rail")->place(way); }};
    for (const auto& repeat : repeats) {
        EXPECT_EQ(change(repeat), Err_Success);
        int numPipes = 0;
        for (const ElementId id : doc.getAllElementIds())
            if (const auto* each = doc.getElementAs<MEPCurve>(id)) {
                ++numPipes;
                // The copy of a pipe must be connected to the outlet in the copy of its own rail.
                // A connection to the original's outlet would also count as one, so the place is
                // compared too: the outlet's origin is 1 below the start of the pipe.
                const Arr<ConnectorId>& refs = each->getEndConnector(0)->getAllRefs();
                ASSERT_EQ(refs.size(), 1);
                const auto* part = doc.getElementAs<FamilyInstance>(refs[0].m_elementId);
                EXPECT_POINT(getPlace(part), (each->getEnd(0) - XYZ(0, 0, 1)));
            }
        // The loop variable is a reference, so its address tells whether this is the first entry,
        // the array with three pipes.
        EXPECT_EQ(numPipes, &repeat == repeats ? 3 : 2);
        undo();
    }
}

}  // namespace
