// Ducts, pipes and wires stay connected to components: if one side moves, the other follows.
#include "Adaptive/AdaptiveComponentInstanceUtils.h"
#include "Authoring/NewFamily.h"
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "Instances/InstanceCategories.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/FamilyContent/AdaptiveComponents.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GPoint.h"
#include "Pictal/GRep.h"
#include "Pictal/Pick.h"
#include "Placement/FreeInstCreator.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/Connectors/PipedProject.h"
#include "tests/support/TempFile.h"

namespace {

// Pipe P runs from the left to the elbow, pipe Q continues from there.
struct ElbowBetweenPipes : PipedProject {
    // Members are initialised in the order of their declaration, so the two types must come before
    // the elbow placed from one of them, and all of these before the constructor joins anything.
    FamilySymbol *small = addElbow("Small", 1), *large = addElbow("Large", 2);
    FamilyInstance* elbow = place(small, {10, 0, 0});
    // With size 1 the elbow's connectors lie 1 away from its place at {10, 0, 0}: connector 0 at
    // {9, 0, 0}, where P ends, and connector 1 at {10, 1, 0}, where Q starts. Joining them
    // therefore moves nothing, and every test starts from these coordinates.
    MEPCurve *p = addPipe({0, 0, 0}, {9, 0, 0}), *q = addPipe({10, 1, 0}, {10, 7, 0});

    ElbowBetweenPipes() {
        join(p->getEndConnector(1), getConnector(elbow, 0));
        join(q->getEndConnector(0), getConnector(elbow, 1));
    }
    // Counts the GPoint nodes in the graphics of the piece. An elbow has one of them for each
    // connector that isn't joined, so the result is between 0 and 2 here.
    static int countShownEnds(const FamilyInstance* piece) {
        Arr<const GNode*> found;
        parseForGNodes(
            piece->getGRep(),
            [](const GNode* node) {
                return asKindOf<GPoint>(node) ? GNodeSearchAnswer::Take : GNodeSearchAnswer::Pass;
            },
            &found);
        return found.size();
    }
};

TEST_F(ElbowBetweenPipes, AnElbowAndItsPipesFollowEachOther) {
    ASSERT_EQ(elbow->getConnectorManager()->numConnectors(), 2);
    XYZ at;
    ASSERT_EQ(getConnector(elbow, 0)->getOrigin(&at), Err_Success);
    EXPECT_POINT(at, {9, 0, 0});

    // A pipe keeps its direction. P runs along x, so it takes up the 2 by getting longer and the
    // 0.5 by shifting as a whole. Q runs along y, so it shifts by 2 and its start goes from 1 to
    // 1.5, while its far end stays at y = 7.
    moveBy(elbow, {2, 0.5, 0});
    EXPECT_POINT(p->getEnd(0), {0, 0.5, 0});
    EXPECT_POINT(p->getEnd(1), {11, 0.5, 0});
    EXPECT_POINT(q->getEnd(0), {12, 1.5, 0});
    EXPECT_POINT(q->getEnd(1), {12, 7, 0});
    undo();
    EXPECT_POINT(p->getEnd(1), {9, 0, 0});

    // The other way round: Q moves across its own direction and takes the elbow along from 10 to
    // 7. P then ends at 6 instead of 9, and its start stays where it was.
    moveBy(q, {-3, 0, 0});
    EXPECT_POINT(getPlace(elbow), {7, 0, 0});
    EXPECT_NEAR(p->getLength(), 6, 1e-9);
    undo();
    EXPECT_POINT(getPlace(elbow), {10, 0, 0});

    // The larger type reaches 2 from its centre instead of 1. The elbow stays in place and both
    // pipes give way: P ends at x = 8, and Q starts at y = 2, which leaves 7 - 2 = 5.
    change([&] { Drawing::changeType(elbow, large->getId()); });
    EXPECT_NEAR(p->getLength(), 8, 1e-9);
    EXPECT_NEAR(q->getLength(), 5, 1e-9);
    EXPECT_TRUE(areJoined(getConnector(elbow, 0), p->getEndConnector(1)));
    EXPECT_TRUE(areJoined(getConnector(elbow, 1), q->getEndConnector(0)));
    expectSamePlacesInFile(doc);
}

TEST_F(ElbowBetweenPipes, AnElbowFollowsItsPipeAfterAnotherMoveWasRolledBack) {
    moveBy(q, {-3, 0, 0});
    // The move by 1 is rolled back and leaves nothing to undo, so the undo() below takes back the
    // first move by -3. The same move is then made again and must still reach the elbow, which
    // would stay at 10 if the rollback had left it marked as up to date.
    doc.getTransactions().begin("Refused");
    move(q, {1, 0, 0});
    doc.getTransactions().rollBack(0, nullptr);
    undo();
    moveBy(q, {-3, 0, 0});
    EXPECT_POINT(getPlace(elbow), {7, 0, 0});
    EXPECT_POINT(q->getEnd(0), {7, 1, 0});
}

// The refused call has first brought the elbow up to date, which was rolled back with it.
TEST_F(ElbowBetweenPipes, AnElbowFollowsItsPipeAfterACallInTheSameTransactionWasRolledBack) {
    change([&] {
        move(q, {-3, 0, 0});
        // The inner transaction is rolled back to the depth it was begun at, so the pending move
        // of Q in the outer one survives. Rolling back further would lose that move, too.
        const int depth = doc.getTransactions().begin("Refused");
        move(p, {0, 1, 0});
        doc.getTransactions().rollBack(depth, nullptr);
    });
    EXPECT_POINT(getPlace(elbow), {7, 0, 0});
    EXPECT_POINT(q->getEnd(0), {7, 1, 0});
}

TEST_F(ElbowBetweenPipes, CopiedPiecesAreConnectedOnlyToEachOther) {
    kvo::Map<ElementId, ElementId> copyOf;
    change([&] {
        // Q is left out on purpose: the copied elbow then has one end with a partner among the
        // copies and one without.
        copyElementsInPlace(&doc, nullptr, {p->getId(), elbow->getId()}, &copyOf);
        // The map can hold more than the two elements asked for, so only instances and curves are
        // moved.
        for (const auto& [id, copy] : copyOf)
            if (doc.getElementAs<FamilyInstance>(copy) || doc.getElementAs<MEPCurve>(copy))
                move(doc.getElement(copy), {20, 0, 0});
    });
    const auto* elbowCopy = doc.getElementAs<FamilyInstance>(copyOf[elbow->getId()]);
    const auto* pipeCopy = doc.getElementAs<MEPCurve>(copyOf[p->getId()]);
    ASSERT_TRUE(elbowCopy && pipeCopy);
    EXPECT_TRUE(areJoined(getConnector(elbowCopy, 0), pipeCopy->getEndConnector(1)));
    // The copy must not be connected to the original Q, and Q must not get a second partner. The
    // original elbow therefore still has exactly one reference at this end.
    EXPECT_TRUE(getConnector(elbowCopy, 1)->getAllRefs().empty());
    EXPECT_EQ(getConnector(elbow, 1)->getAllRefs().size(), 1);
    // Moving the original shows that no hidden link is left: the copies stay at 10 + 20 = 30 and 9
    // + 20 = 29.
    moveBy(elbow, {0, -1, 0});
    EXPECT_POINT(getPlace(elbowCopy), {30, 0, 0});
    EXPECT_POINT(pipeCopy->getEnd(1), {29, 0, 0});

    // Deleting a pipe has to clear the reference at the elbow's side as well, and undoing it has
    // to bring back both sides of the joint.
    change([&] { doc.deleteElementAndChildren(p->getId()); });
    EXPECT_TRUE(getConnector(elbow, 0)->getAllRefs().empty());
    undo();
    EXPECT_TRUE(areJoined(getConnector(elbow, 0), doc.getElementAs<MEPCurve>(p->getId())->getEndConnector(1)));
}

// The other members are recreated whenever the first changes.
TEST_F(ElbowBetweenPipes, ArrayMembersKeepTheirOwnPipes) {
    BaseArray* array = nullptr;
    change([&] { array = BaseArray::create(&doc, {elbow->getId(), p->getId()}, Trf::translation({20, 0, 0}), 2); });
    // Finds the counterpart of an original in the second member by its class, which is enough
    // because the member has one elbow and one pipe. It has to be called anew for each check, as a
    // pointer kept from before a change could refer to a replaced element. If there is no
    // counterpart, the original is returned, and the check against the separate pipe fails because
    // that pipe isn't joined to it.
    const auto getCopy = [&](const auto* of) {
        for (const ElementId id : array->getMember(1))
            if (const auto* copy = asKindOf<std::remove_cvref_t<decltype(*of)>>(doc.getElement(id)))
                return copy;
        return of;
    };
    // This pipe isn't part of the array. It starts at connector 1 of the copied elbow, which is at
    // 10 + 20 = 30 in x and 1 in y.
    MEPCurve* own = addPipe({30, 1, 0}, {30, 7, 0});
    join(own->getEndConnector(0), getConnector(getCopy(elbow), 1));
    // The joint to the separate pipe must survive each time the member is recreated, whereas the
    // joint inside the member must be the same as in the original.
    const auto expectJoined = [&](bool isFirstJoined) {
        EXPECT_TRUE(areJoined(getConnector(getCopy(elbow), 1), own->getEndConnector(0)));
        EXPECT_EQ(areJoined(getConnector(getCopy(elbow), 0), getCopy(p)->getEndConnector(1)), isFirstJoined);
    };
    // The copied elbow goes from 30 to 31 with the original, and the separate pipe has to follow
    // although its partner has been replaced.
    moveBy(elbow, {1, 0, 0});
    expectJoined(true);
    EXPECT_POINT(own->getEnd(0), {31, 1, 0});
    // Only the joint inside the first member is removed. The copy has to lose its own as well, but
    // not the one to the separate pipe.
    change([&] { p->getEndConnector(1)->removeAllRefs(); });
    expectJoined(false);
    expectSamePlacesInFile(doc);
}

// Copies end at the centre line of the run, the original at its elbow.
TEST_F(ElbowBetweenPipes, BranchesRepeatedFromAnElbowCanGetLonger) {
    BaseArray* row = nullptr;
    // The second member is at 10 - 4 = 6, where P passes with its centre line at y = 0. It
    // therefore starts at y = 0, while the original starts at y = 1, and is 7 long instead of 6.
    change([&] { row = BaseArray::create(&doc, {q->getId()}, Trf::translation({-4, 0, 0}), 2); });
    // Besides the ends this checks that the copy is connected, since it could also have the right
    // coordinates without a joint. The member is looked up on each call because the array may have
    // recreated it.
    const auto expectCopy = [&](const XYZ& from, const XYZ& to) {
        const auto* copy = doc.getElementAs<MEPCurve>(row->getMember(1)[0]);
        EXPECT_POINT(copy->getEnd(0), {from});
        EXPECT_POINT(copy->getEnd(1), {to});
        EXPECT_FALSE(copy->getEndConnector(0)->getAllRefs().empty());
    };
    expectCopy({6, 0, 0}, {6, 7, 0});
    // Only the far end changes, so the elbow has no reason to move. The copy has to take over the
    // new end at y = 9 and still keep its own start on the centre line.
    change([&] { q->setEnds({10, 1, 0}, {10, 9, 0}); });
    EXPECT_POINT(getPlace(elbow), {10, 0, 0});
    expectCopy({6, 0, 0}, {6, 9, 0});
}

// The run would have to push the elbow away to reach the copy, and the original would move with the elbow.
TEST_F(ElbowBetweenPipes, ARowMirroredToTheOtherSideOfItsElbowIsDisconnected) {
    BaseArray* row = nullptr;
    change([&] { row = BaseArray::create(&doc, {q->getId()}, Trf::translation({-4, 0, 0}), 2); });
    // Mirroring at x = 10 leaves the original where it is and takes the copy from 6 to 14, beyond
    // the elbow at the end of P.
    change([&] { mirrorElements(&doc, {row->getId()}, Plane({1, 0, 0}, {10, 0, 0})); });
    EXPECT_POINT(getPlace(elbow), {10, 0, 0});
    EXPECT_TRUE(doc.getElementAs<MEPCurve>(row->getMember(1)[0])->getEndConnector(0)->getAllRefs().empty());
}

// This also works on the next piece of the pipe. Copies beyond its end, or in place, are not connected.
TEST_F(PipedProject, BranchesRepeatedAlongAPipeConnectToIt) {
    // The two pipes meet at x = 10 without a fitting between them. Copies of the branch at x = 2
    // can land on either.
    MEPCurve *pipe = addPipe({0, 0, 0}, {10, 0, 0}), *next = addPipe({10, 0, 0}, {20, 0, 0});
    MEPCurve* branch = addPipe({2, -5, 0}, {2, 0, 0});
    join(next->getEndConnector(0), pipe->getEndConnector(1));
    // A free seat connects the branch to the pipe somewhere along its length, not at one of its
    // ends.
    change([&] { EXPECT_EQ(branch->getEndConnector(1)->addRef(pipe->getFreeSeat()), Err_Success); });
    // An end without references is compared as a default ElementId, so this is also what to pass
    // for a branch that must not be connected.
    const auto expectOn = [&](ElementId id, ElementId expected) {
        const Connector* end = doc.getElementAs<MEPCurve>(id)->getEndConnector(1);
        EXPECT_EQ(end->getAllRefs().empty() ? ElementId() : end->getAllRefs()[0].m_elementId, expected);
    };
    BaseArray* row = nullptr;
    // With a step of 6 the members are at 2, 8 and 14. The second is still on the first pipe, the
    // third is on the next one.
    change([&] { row = BaseArray::create(&doc, {branch->getId()}, Trf::translation({6, 0, 0}), 3); });
    expectOn(row->getMember(1)[0], pipe->getId());
    expectOn(row->getMember(2)[0], next->getId());
    // The copies get to x = 5 on the pipe, stay at 2 on top of the original, and get to 32 beyond
    // the end of both pipes. The type of the list is deduced from its first entry, so that one has
    // to be written as a pair.
    for (const auto& [way, expected] : {std::pair(3.0, pipe->getId()), {0.0, ElementId()}, {30.0, ElementId()}}) {
        kvo::Map<ElementId, ElementId> copies;
        change([&] {
            EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {branch->getId()}, &copies), Err_Success);
            transformElements(&doc, {copies.at(branch->getId())}, Trf::translation({way, 0, 0}));
        });
        expectOn(copies.at(branch->getId()), expected);
    }
    // The copy at 32 must not have made the pipe longer. Only rows do that.
    EXPECT_POINT(pipe->getEnd(1), {10, 0, 0});
}

TEST_F(PipedProject, APipeGetsLongerAndShorterWithItsRowOfBranches) {
    MEPCurve *pipe = addPipe({0, 0, 0}, {10, 0, 0}), *branch = addPipe({2, -5, 0}, {2, 0, 0});
    change([&] { EXPECT_EQ(branch->getEndConnector(1)->addRef(pipe->getFreeSeat()), Err_Success); });
    BaseArray* row = nullptr;
    change([&] { row = BaseArray::create(&doc, {branch->getId()}, Trf::translation({3, 0, 0}), 3); });
    // The last branch is at 2 + 3 * (count - 1), so 6 branches need a pipe up to 17 and 5 need one
    // up to 14. Three would need only 8, but the pipe doesn't get shorter than the 10 it had at
    // first. The last round goes up again from a pipe that was already adapted.
    for (const auto& [count, end] : {std::pair(6, 17.0), {3, 10.0}, {5, 14.0}, {6, 17.0}}) {
        change([&] { EXPECT_EQ(row->setCount(count), Err_Success); });
        EXPECT_POINT(pipe->getEnd(1), {end, 0, 0});
        // Changing the count must neither drop the connection of a branch nor add a second one,
        // and the spacing must stay 3 even while the pipe changes.
        for (int i = 0; i < count; ++i) {
            const auto* copy = doc.getElementAs<MEPCurve>(row->getMember(i)[0]);
            EXPECT_EQ(copy->getEndConnector(1)->getAllRefs().size(), 1) << i;
            EXPECT_POINT(copy->getEnd(1), {2.0 + 3 * i, 0, 0});
        }
    }
    // This goes back to 5 branches and a pipe that ends at 14, which is where the riser is placed.
    undo();
    MEPCurve* riser = addPipe({14, 0, 0}, {14, 5, 0});  // now the pipe can't get longer
    join(riser->getEndConnector(0), pipe->getEndConnector(1));
    // Messages from the earlier steps would spoil the count below, so they are cleared first.
    doc.getFailures()->clearShown();
    // The sixth branch would need the pipe to reach 17, but its end is now held at 14. The count
    // is accepted all the same, and the one branch that finds no pipe is reported.
    change([&] { EXPECT_EQ(row->setCount(6), Err_Success); });
    ASSERT_EQ(doc.getFailures()->getShown().size(), 1u);
    EXPECT_TRUE(doc.getFailures()->getShown()[0].text.contains("beyond the end"));
}

// Several of them are then beyond the end of the pipe.
TEST_F(PipedProject, APipeGetsLongerWhenItsRowOfBranchesIsMoved) {
    MEPCurve *pipe = addPipe({0, 0, 0}, {10, 0, 0}), *branch = addPipe({2, -5, 0}, {2, 0, 0});
    change([&] { EXPECT_EQ(branch->getEndConnector(1)->addRef(pipe->getFreeSeat()), Err_Success); });
    const BaseArray* row = nullptr;
    change([&] { row = BaseArray::create(&doc, {branch->getId()}, Trf::translation({3, 0, 0}), 3); });
    // Only the first branch is moved, and the row goes with it from 2, 5, 8 to 9, 12, 15. The pipe
    // ended at 10 and has to reach the last of them, not just the one that was moved.
    change([&] { transformElements(&doc, {branch->getId()}, Trf::translation({7, 0, 0})); });
    EXPECT_POINT(pipe->getEnd(1), {15, 0, 0});
    for (const int i : {0, 1, 2})
        EXPECT_POINT(doc.getElementAs<MEPCurve>(row->getMember(i)[0])->getEnd(1), {9.0 + 3 * i, 0, 0});
}

TEST_F(PipedProject, BranchesStayInTheirRowWhenTheirPipeGetsTooShort) {
    MEPCurve *pipe = addPipe({0, 0, 0}, {10, 0, 0}), *branch = addPipe({2, -5, 0}, {2, 0, 0});
    change([&] { EXPECT_EQ(branch->getEndConnector(1)->addRef(pipe->getFreeSeat()), Err_Success); });
    const BaseArray* row = nullptr;
    change([&] { row = BaseArray::create(&doc, {branch->getId()}, Trf::translation({3, 0, 0}), 3); });
    // The messages are not cleared between the calls, so the number is the total since the start
    // of the test.
    const auto expectRow = [&](double start, int numMessages) {
        for (const int i : {0, 1, 2})
            EXPECT_POINT(doc.getElementAs<MEPCurve>(row->getMember(i)[0])->getEnd(1), {start + 3 * i, 0, 0});
        EXPECT_EQ(doc.getFailures()->getShown().size(), numMessages);
    };
    // The pipe now runs from 6 to 16, and the first branch at 2 would be before its start. It is
    // brought to 6, and the others keep their distance at 9 and 12, which are both on the pipe.
    change([&] { transformElements(&doc, {pipe->getId()}, Trf::translation({6, 0, 0})); });
    expectRow(6, 0);  // they follow the first one
    // A pipe up to 7 still holds the branch at 6, but not those at 9 and 12. These two are
    // reported and stay in their row rather than being pulled to the end.
    change([&] { pipe->setEnds({0, 0, 0}, {7, 0, 0}); });
    expectRow(6, 2);
}

// One branch ends on the pipe itself, one at a tee in it, and one at the elbow behind it.
TEST_F(PipedProject, BranchesCopiedInAnyWayConnectToTheirPipe) {
    // Each end is given by its position and its direction. The order fixes the connector numbers
    // used below: 0 towards the first pipe, 1 towards the next one and 2 towards the branch at
    // negative y.
    const FamilySymbol* tees = addFitting(
        "Tee", OST_PipeFitting, ConnectorDomainType::Piping,
        {{{-0.5, 0, 0}, {-1, 0, 0}}, {{0.5, 0, 0}, {1, 0, 0}}, {{0, -0.5, 0}, {0, -1, 0}}}, 0, PartType::Tee);
    // Both fittings reach 0.5 from their centre, so the pipes stop at 9.5, start again at 10.5 and
    // stop at 19.5. The branches at the fittings end 0.5 away from the centre line.
    FamilyInstance *tee = place(tees, {10, 0, 0}), *elbow = place(addElbow("Elbow", 0.5), {20, 0, 0});
    MEPCurve *pipe = addPipe({0, 0, 0}, {9.5, 0, 0}), *next = addPipe({10.5, 0, 0}, {19.5, 0, 0});
    MEPCurve *atTee = addPipe({10, -5, 0}, {10, -0.5, 0}), *onPipe = addPipe({2, -5, 0}, {2, 0, 0}),
             *atElbow = addPipe({20, 5, 0}, {20, 0.5, 0});
    join(next->getEndConnector(1), getConnector(elbow, 0));
    join(atElbow->getEndConnector(1), getConnector(elbow, 1));
    join(pipe->getEndConnector(1), getConnector(tee, 0));
    join(next->getEndConnector(0), getConnector(tee, 1));
    join(atTee->getEndConnector(1), getConnector(tee, 2));
    change([&] { EXPECT_EQ(onPipe->getEndConnector(1)->addRef(pipe->getFreeSeat()), Err_Success); });
    // Changes the document without a transaction of its own, so it has to be called within
    // change().
    const auto copyInPlace = [&](const MEPCurve* branch) {
        kvo::Map<ElementId, ElementId> copies;
        EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {branch->getId()}, &copies), Err_Success);
        return copies.at(branch->getId());
    };
    // Each branch is copied in each way. Nothing is undone in between, so the copies of earlier
    // rounds are still there in later ones.
    for (const MEPCurve* branch : {onPipe, atTee, atElbow})
        for (const std::string how : {"copied and moved", "pasted", "copied in place"}) {
            SCOPED_TRACE(how + (branch == atTee ? ", at a tee" : branch == atElbow ? ", at an elbow" : ", on a pipe"));
            doc.getFailures()->clearShown();
            // The branch at the elbow is at x = 20, where the run ends, so its copy has to go back
            // to 15. The others go forward, from 2 to 7 and from 10 to 15. No copy that is moved
            // lands on a fitting.
            const double along = branch == atElbow ? -5 : 5;
            const Trf way = Trf::translation({along, 0, 0});
            ElementId copy;
            change([&] {
                if (how != "pasted") {
                    copy = copyInPlace(branch);
                    if (how == "copied and moved")
                        transformElements(&doc, {copy}, way);
                    return;
                }
                // Here the offset is part of the paste itself, so the new branch is never at the
                // place of the original, unlike a copy that is moved afterwards.
                PasteOptions options;
                options.trf = way;
                Arr<ElementId> pasted;
                EXPECT_EQ(copyToClipboard(&doc, nullptr, {branch->getId()}), Err_Success);
                EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success);
                copy = pasted[0];
            });
            const bool isInPlace = how == "copied in place";
            // A copy left on top of its original gets a message and no connection. The other two
            // ways must connect without any message.
            EXPECT_EQ(!doc.getFailures()->getShown().empty(), isInPlace);
            const auto* twin = doc.getElementAs<MEPCurve>(copy);
            EXPECT_EQ(twin->getEndConnector(1)->getAllRefs().size(), isInPlace ? 0 : 1);
            // The copy has to reach the centre line at y = 0, even if its original ends 0.5 before
            // it at the tee or the elbow. Copies of those two are therefore 0.5 longer.
            if (!isInPlace)
                EXPECT_POINT(twin->getEnd(1), {branch->getEnd(0).x + along, 0, 0});
        }
}

TEST_F(PipedProject, CopiedBranchesFollowASimultaneouslyMovedPipe) {
    MEPCurve *pipe = addPipe({0, 0, 0}, {20, 0, 0}), *branch = addPipe({2, 0, 0}, {2, 5, 0});
    change([&] { EXPECT_EQ(branch->getEndConnector(0)->addRef(pipe->getFreeSeat()), Err_Success); });
    // The result must not depend on which comes first in the transaction, the copy or the move of
    // the pipe.
    for (const bool isCopiedFirst : {true, false}) {
        kvo::Map<ElementId, ElementId> copies;
        change([&] {
            if (!isCopiedFirst)
                move(pipe, {0, -1, 0});
            EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {branch->getId()}, &copies), Err_Success);
            // The copy is at 2 + 7 = 9. Its connected end follows the pipe to y = -1 while its
            // free end stays at 5, so it gets longer by 1.
            transformElements(&doc, {copies.at(branch->getId())}, Trf::translation({7, 0, 0}));
            if (isCopiedFirst)
                move(pipe, {0, -1, 0});
        });
        const auto* copy = doc.getElementAs<MEPCurve>(copies.at(branch->getId()));
        EXPECT_POINT(copy->getEnd(0), {9, -1, 0});
        EXPECT_POINT(copy->getEnd(1), {9, 5, 0});
        EXPECT_EQ(copy->getEndConnector(0)->getAllRefs().size(), 1);
        undo();
    }
}

// Its point determines where it is, whether the boiler or the pipe is moved.
TEST_F(PipedProject, PipesStayConnectedToABoilerPlacedByAPoint) {
    ADocument drawn;
    initStyleSettings(&drawn, UnitSystem::Metric);
    Family* family = createFamilyOfCategory(&drawn, OST_MechanicalEquipment, false);
    {
        // The block ends the transaction before the document is saved below, so that the file
        // holds the finished family.
        Transaction transaction({"Boiler", 0}, &drawn, "Draw");
        addAdaptiveOwnerFamCell(&drawn);
        ReferencePoint* point = ReferencePoint::create(&drawn, Trf(), 0, nullptr, nullptr, ElementId());
        addNewElementToFamily(&drawn, family, point->getId());
        point->setFlexiblePoint(true, true);
        // The connector is 1 to the side of the point and 1 above it. A boiler whose point is at
        // the origin therefore meets a pipe that starts at {1, 0, 1}.
        ConnectorElem::create(&drawn, {1, 0, 1}, {1, 0, 0}, ConnectorDomainType::Piping);
        ConnectorElem::computeAndSetFamilyData(family, family);
        ASSERT_EQ(transaction.commit(nullptr), Err_Success);
    }
    const TempFile files;
    const AString path = (files.folder + "/Boiler.family").c_str();
    ASSERT_EQ(DocumentFile::saveAs(&drawn, path), Err_Success);
    FamilyInstance* boiler = nullptr;
    change([&] {
        ASSERT_EQ(load(path), Err_Success);
        AdaptiveComponentInstanceUtils::createAdaptiveComponentInstance(
            &doc, asKindOf<FamilySymbol>(findType("Boiler", "Boiler")), &boiler);
    });
    ASSERT_TRUE(boiler);
    MEPCurve* pipe = addPipe({1, 0, 1}, {9, 0, 1});
    join(pipe->getEndConnector(0), getConnector(boiler, 0));
    // Compares the connector and the end of the pipe with the same point, so that neither side can
    // stay behind unnoticed.
    const auto expectJoint = [&](const XYZ& at) {
        Trf frame;
        EXPECT_EQ(getConnector(boiler, 0)->getCoordinateSystem(&frame), Err_Success);
        EXPECT_POINT(frame.getOrigin(), {at});
        EXPECT_POINT(pipe->getEnd(0), {at});
    };
    change([&] { transformElements(&doc, {boiler->getId()}, Trf::translation({-3, 0, 0})); });
    expectJoint({-2, 0, 1});
    // The move is across the pipe, so getting longer can't take it up and the boiler has to come
    // along.
    moveBy(pipe, {0, 2, 0});
    expectJoint({-2, 2, 1});
}

TEST_F(PipedProject, WiresFollowTheirLamp) {
    // The connector is at the origin of the component, so a wire ends exactly at the place of its
    // lamp or panel.
    const std::vector<End> atOrigin = {{{0, 0, 0}, {0, 0, 1}}};
    FamilySymbol* lampType = addFitting("Lamp", OST_LightingFixtures, ConnectorDomainType::Electrical, atOrigin);
    FamilySymbol* panelType = addFitting("Panel", OST_ElectricalEquipment, ConnectorDomainType::Electrical, atOrigin);
    FamilyInstance *lamp = place(lampType, {3, 4, 0}), *panel = place(panelType, {12, 4, 0});
    MEPCurve* wire = addCurve(ConnectorDomainType::Electrical, {3, 4, 0}, {12, 4, 0});
    join(wire->getEndConnector(0), getConnector(lamp, 0));
    join(wire->getEndConnector(1), getConnector(panel, 0));
    // A wire may change its direction, unlike a pipe. Its other end and the panel therefore stay
    // at {12, 4, 0} even though the lamp also moves sideways.
    moveBy(lamp, {2, 1, 0});
    EXPECT_POINT(wire->getEnd(0), {5, 5, 0});
    EXPECT_POINT(wire->getEnd(1), {12, 4, 0});
    EXPECT_POINT(getPlace(panel), {12, 4, 0});
    // The wire has to outlive its lamp with a free end, and undo has to connect it again.
    change([&] { doc.deleteElementAndChildren(lamp->getId()); });
    ASSERT_TRUE(doc.getElement(wire->getId()));
    EXPECT_TRUE(wire->getEndConnector(0)->getAllRefs().empty());
    undo();
    EXPECT_EQ(wire->getEndConnector(0)->getAllRefs().size(), 1);
    expectSamePlacesInFile(doc);
}

TEST_F(PipedProject, WiresFollowLampsThatArePartsOfADesk) {
    const std::vector<End> atOrigin = {{{0, 0, 0}, {0, 0, 1}}};
    FamilySymbol* lampType = addFitting("Lamp", OST_LightingFixtures, ConnectorDomainType::Electrical, atOrigin);
    // The lamp has to be shared so that it becomes an instance of its own within the desk, which
    // the wire can then be connected to.
    change([&] { lampType->getSymbolFamily()->setShared(true); });
    const FamilySymbol* deskType = addFamily("Desk", OST_Furniture, [&](Family*) {
        addBlock({0, 0, 0}, {2, 1, 0.7});
        double corner[] = {1, 1, 0};
        draw(FamilyInstance::create(&doc, corner, lampType->getId()));
    });
    FamilyInstance* desk = place(deskType, {2, 3, 0});
    FamilyInstance* lamp = nullptr;
    // Placing the desk also creates its lamp, but only the desk is returned. The lamp is found by
    // asking each instance which one it belongs to.
    for (const ElementId id : doc.getAllElementIds())
        if (auto* part = doc.getElementAs<FamilyInstance>(id); part && part->getSuperInstance() == desk)
            lamp = part;
    ASSERT_TRUE(lamp && lamp->getConnectorManager());
    // The lamp is at {1, 1, 0} within the desk, and the desk at {2, 3, 0}, which makes {3, 4, 0}.
    MEPCurve* wire = addCurve(ConnectorDomainType::Electrical, {3, 4, 0}, {12, 4, 0});
    join(wire->getEndConnector(0), getConnector(lamp, 0));
    EXPECT_POINT(wire->getEnd(0), {3, 4, 0});
    moveBy(desk, {2, 1, 0});
    EXPECT_POINT(wire->getEnd(0), {5, 5, 0});
    EXPECT_POINT(wire->getEnd(1), {12, 4, 0});
    undo();
    EXPECT_POINT(wire->getEnd(0), {3, 4, 0});

    // If they are moved together, the wire must not look for the lamp before the desk has moved it.
    change([&] {
        // The group has the lamp but not its desk. Both the lamp and the end of the wire must move
        // by {4, 3, 0} exactly once, from {3, 4, 0} to {7, 7, 0}.
        const auto* group = ElementGroup::create(&doc, {lamp->getId(), wire->getId()}, "Light");
        transformElements(&doc, {group->getId()}, Trf::translation({4, 3, 0}));
    });
    EXPECT_POINT(getPlace(lamp), {7, 7, 0});
    EXPECT_POINT(wire->getEnd(0), {7, 7, 0});
    expectSamePlacesInFile(doc);
}

TEST_F(PipedProject, LosingTheLampOfADeskShowsItsWire) {
    FamilySymbol* lampType =
        addFitting("Lamp", OST_LightingFixtures, ConnectorDomainType::Electrical, {{{0, 0, 0}, {0, 0, 1}}});
    change([&] { lampType->getSymbolFamily()->setShared(true); });
    const auto addDesk = [&](const char* name, bool hasLamp) {
        return addFamily(name, OST_Furniture, [&](Family*) {
            addBlock({0, 0, 0}, {2, 1, 0.7});
            double corner[] = {1, 1, 0};
            if (hasLamp)
                draw(FamilyInstance::create(&doc, corner, lampType->getId()));
        });
    };
    FamilyInstance* desk = place(addDesk("Desk", true), {2, 3, 0});
    const FamilySymbol* plain = addDesk("Plain desk", false);
    // The joint below takes the first entry of this table, so there must be one. Its key is the id
    // of the lamp.
    ASSERT_EQ(desk->getSubInstTable().size(), 1u);
    MEPCurve* wire = addCurve(ConnectorDomainType::Electrical, {3, 4, 0}, {12, 4, 0});
    join(wire->getEndConnector(0),
         getConnector(doc.getElementAs<FamilyInstance>(desk->getSubInstTable().begin()->first), 0));
    doc.getFailures()->clearShown();
    // The new type has no lamp, so the wire loses its partner. The user gets one message, which
    // has to name the wire so that it can be found.
    change([&] { Drawing::changeType(desk, plain->getId()); });
    ASSERT_EQ(doc.getFailures()->getShown().size(), 1u);
    EXPECT_TRUE(doc.getFailures()->getShown()[0].elements.contains(wire->getId()));
}

// The wall changes, too, so the lamp reaches its position late.
TEST_F(PipedProject, LampsOnWallsFollowTheirWire) {
    FamilySymbol* type =
        addFitting("Lamp", OST_LightingFixtures, ConnectorDomainType::Electrical, {{{0, 0, 0}, {0, 0, 1}}});
    VWall* wall = nullptr;
    change([&] {
        // This has to be set before the lamp is placed on a face below.
        type->getSymbolFamily()->setWorkPlaneBased(true);
        const auto* layers = draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior));
        wall = makeNewWall(WallClass::Basic, &doc, GLine({0, 0, 0}, {20, 0, 0}), layers->getId(), floor->getId(), 10);
    });
    Pick side;
    // The instance is created on a picked face, so the side of the wall is first turned into a
    // pick.
    wall->convertGeomRefToPick(wall->getGeomRefForGeomTag(wall->getSideFaceId(0, true)), &side);
    FamilyInstance* lamp = nullptr;
    change([&] {
        FreeInstCreator::createPointBasedInstanceOnFace(&doc, nullptr, type->getId(), side, {3, 0, 2}, {1, 0, 0},
                                                        floor->getId(), &lamp, false);
    });
    MEPCurve* wire = addCurve(ConnectorDomainType::Electrical, {3, 0, 2}, {3, 9, 2});
    join(wire->getEndConnector(0), getConnector(lamp, 0));
    change([&] {
        wall->setHeight(12);
        move(wire, {2, 1, -0.5});
    });
    EXPECT_POINT(getPlace(lamp), {5, 1, 2});
    EXPECT_POINT(wire->getEnd(0), {5, 1, 2});
    expectSamePlacesInFile(doc);
}

TEST_F(PipedProject, AirTerminalsStayOnTheirDuct) {
    FamilySymbol* type = addFitting("Grille", OST_DuctTerminal, ConnectorDomainType::Hvac, {{{0, 0, 0}, {0, 0, 1}}});
    FamilyInstance *grille = place(type, {5, 0, 9}), *second = place(type, {3, 0, 9});
    MEPCurve* duct = addCurve(ConnectorDomainType::Hvac, {0, 0, 9}, {20, 0, 9});
    // The grilles are connected in the reverse order of their creation and not in the order along
    // the duct. Neither of them may be moved by that.
    for (FamilyInstance* each : {second, grille})
        change([&] { getConnector(each, 0)->addRef(duct->getFreeSeat()); });
    EXPECT_POINT(getPlace(grille), {5, 0, 9});
    moveBy(duct, {0, 3, 0});
    EXPECT_POINT(getPlace(grille), {5, 3, 9});
    EXPECT_POINT(getPlace(second), {3, 3, 9});
    // Moving the duct along itself leaves the grille at x = 5, which is still on it between 2 and
    // 22. Only moves across the duct take the grille along.
    moveBy(duct, {2, 0, 0});
    EXPECT_POINT(getPlace(grille), {5, 3, 9});  // it stays in place in the room
    undo();
    // The duct now ends at 4, before the grille at 5, so the grille is pulled back to the end.
    change([&] { duct->setEnds({0, 3, 9}, {4, 3, 9}); });
    EXPECT_POINT(getPlace(grille), {4, 3, 9});
    // The grille now takes the duct along: the 1 across shifts all of it from y = 3 to 4, and the
    // 1 along makes it end at 5 instead of 4.
    moveBy(grille, {1, 1, 0});
    EXPECT_POINT(duct->getEnd(0), {0, 4, 9});
    EXPECT_POINT(duct->getEnd(1), {5, 4, 9});

    // If the grille alone is rotated, it keeps its angle to the duct whenever the duct turns.
    const GLine axis({0, 4, 0}, {0, 4, 1});
    // Turns the elements by a quarter about the start of the duct and returns the cosine of the
    // angle between the grille and the duct: 0 if they are at right angles, 1 or -1 if they are
    // parallel.
    const auto turn = [&](const kvo::Set<ElementId>& ids) {
        change([&] { rotateElements(&doc, ids, axis, M_PI / 2); });
        return vecDot(grille->getTrf().getX(), duct->getDirection());
    };
    EXPECT_NEAR(turn({grille->getId()}), 0, 1e-6);
    EXPECT_NEAR(turn({duct->getId()}), 0, 1e-6);
    // If both are turned, the grille must not be turned a second time for following the duct. That
    // would make them parallel.
    EXPECT_NEAR(turn({grille->getId(), duct->getId()}), 0, 1e-6);
    // A second quarter for the grille alone makes it parallel to the duct again. It may point the
    // opposite way, so the sign is ignored.
    EXPECT_NEAR(std::abs(turn({grille->getId()})), 1, 1e-6);
    // The grille is now turned about its own place, so only its angle changes and not its
    // position. This angle has to be kept as well when the duct turns.
    Trf quarter;
    quarter.setToRotationAtPoint(getPlace(grille), {0, 0, 1}, M_PI / 2);
    change([&] { transformElements(&doc, {grille->getId()}, quarter); });
    EXPECT_NEAR(turn({duct->getId()}), 0, 1e-6);
    expectSamePlacesInFile(doc);
}

// The takeoff adapts its length to reach the branch.
TEST_F(PipedProject, TakeoffsAdjustTheirLengthToTheBranch) {
    FamilySymbol* type = addFamily("Takeoff", OST_DuctFitting, [&](Family* family) {
        family->setBehaviorType(MEPBehaviorBits::Takeoff);
        family->addUserParam(HYL_TAKEOFF_LENGTH, 1.0);
        // The length has to belong to the instance, as otherwise one takeoff couldn't adapt
        // without changing all others of its type.
        family->getDefaultParamsForWrite()->setInstanceParam(HYL_TAKEOFF_LENGTH, true);
        addBlock({-0.5, 0, 0}, {0.5, 0.5, 1});
        const RefPlane* planes[] = {addPlane(1, 0), addPlane(1, 1)};
        // The dimension ties the distance of the two planes to the length, so a new length moves
        // the second plane and the connector on it.
        addDimension(planes[0], planes[1], {0, 1, 0})->setSegParamId(evaluator, 0, HYL_TAKEOFF_LENGTH);
        for (const int end : {0, 1}) {
            const SketchPlane* plane = addSketchPlane(planes[end]);
            // The last argument is true if the normal of the plane points to the wrong side for
            // this end: towards positive y at end 0, towards negative y at end 1. The connectors
            // thus face away from each other, whichever way the planes were created.
            ConnectorElem::create(&doc, plane->getId(), {0, double(end), 0}, ConnectorDomainType::Hvac,
                                  (plane->getZVector().y < 0) == (end == 1));
        }
        ConnectorElem::computeAndSetFamilyData(family, family);
    });
    FamilyInstance* takeoff = place(type, {5, 0, 0});
    MEPCurve *duct = addCurve(ConnectorDomainType::Hvac, {0, 0, 0}, {20, 0, 0}),
             *branch = addCurve(ConnectorDomainType::Hvac, {5, 1, 0}, {5, 10, 0});
    change([&] {
        getConnector(takeoff, 0)->addRef(duct->getFreeSeat());
        branch->getEndConnector(0)->addRef(getConnector(takeoff, 1));
    });
    // The place of the takeoff is on the duct, and its other end is at the given reach from there.
    // The far end of the branch must stay at y = 10 in every case.
    const auto expectReach = [&](double x, double y, double reach) {
        XYZ end;
        EXPECT_EQ(getConnector(takeoff, 1)->getOrigin(&end), Err_Success);
        EXPECT_POINT(getPlace(takeoff), {x, y, 0});
        EXPECT_POINT(end, {x, y + reach, 0});
        EXPECT_POINT(branch->getEnd(0), {x, y + reach, 0});
        EXPECT_POINT(branch->getEnd(1), {x, 10, 0});
        EXPECT_POINT(duct->getEnd(0), {0, y, 0});
    };
    expectReach(5, 0, 1);
    // The takeoff slides along the duct from 5 to 7 and gets 2.5 long to meet the new start of the
    // branch. The duct doesn't move.
    change([&] { branch->setEnds({7, 2.5, 0}, {7, 10, 0}); });
    expectReach(7, 0, 2.5);
    // If the duct moves, the takeoff keeps its length of 2.5 and ends at 3 + 2.5 = 5.5. It is the
    // branch that gets shorter.
    moveBy(duct, {0, 3, 0});
    expectReach(7, 3, 2.5);
    undo();
    undo();
    expectReach(5, 0, 1);
    expectSamePlacesInFile(doc);
}

TEST_F(ElbowBetweenPipes, SurfaceConnectorsExistOnlyWithTheirMaster) {
    auto* connectors = static_cast<FamilyInstanceConnectorManager*>(elbow->getConnectorManagerForWrite());
    const int master = connectors->getAt(1)->connectorId().m_index;
    change([&] {
        // The index of a surface connector contains that of its master, multiplied by 1000. The
        // first one belongs to a connector of the elbow, while 900001 would need a master 900,
        // which the elbow doesn't have.
        for (const int index : {1000 * master + 1, 900001})
            connectors->addConnector(new Connector(elbow, ConnectorType::SurfaceSlave), index);
        EXPECT_TRUE(connectors->createDefaultConnectors());
    });
    const Arr<Connector*> left = connectors->getSlaveConnectors(master);
    EXPECT_EQ(left.size(), 1);
    // The two connectors of the elbow and the one surface connector that has a master. The other
    // one was removed when the default connectors were created.
    EXPECT_EQ(connectors->numConnectors(), 3);
}

TEST_F(ElbowBetweenPipes, OnlyFreeEndsAreShown) {
    EXPECT_EQ(countShownEnds(elbow), 0);
    kvo::Map<ElementId, ElementId> copyOf;
    // Copied without its pipes, the elbow has both ends free.
    change([&] { copyElementsInPlace(&doc, nullptr, {elbow->getId()}, &copyOf); });
    EXPECT_EQ(countShownEnds(doc.getElementAs<FamilyInstance>(copyOf[elbow->getId()])), 2);
    change([&] { p->getEndConnector(1)->removeAllRefs(); });
    EXPECT_EQ(countShownEnds(elbow), 1);
    change([&] { doc.deleteElementAndChildren(q->getId()); });
    EXPECT_EQ(countShownEnds(elbow), 2);
    // Only the deletion of Q is undone. P was disconnected in a step before and stays so, which
    // leaves one free end.
    undo();
    EXPECT_EQ(countShownEnds(elbow), 1);
}

TEST_F(ElbowBetweenPipes, OnlyMatchingEndsCanBeJoined) {
    const MEPCurve* wire = addCurve(ConnectorDomainType::Electrical, {0, 9, 0}, {5, 9, 0});
    change([&] {
        // The reasons differ: the first pair belongs to the same pipe, the second mixes electrical
        // with piping, and the third was already joined by the fixture.
        EXPECT_EQ(p->getEndConnector(0)->addRef(p->getEndConnector(1)), Err_InvalidInput);
        EXPECT_EQ(wire->getEndConnector(0)->addRef(getConnector(elbow, 0)), Err_InvalidInput);
        EXPECT_EQ(p->getEndConnector(1)->addRef(getConnector(elbow, 0)), Err_AlreadyPresent);
    });
}

TEST_F(ElbowBetweenPipes, ConnectedFittingsCannotBeFlipped) {
    Arr<CoreId::Enum> commands;
    EXPECT_EQ(elbow->getFlipCapabilityAndCommands(&commands), FlipCapability::None);
    // An elbow of the same type without pipes can be flipped, so it is the connection that
    // prevents it and not the family.
    EXPECT_NE(place(small, {20, 9, 0})->getFlipCapabilityAndCommands(&commands), FlipCapability::None);
}

TEST_F(PipedProject, OnlyElectricalComponentsTrackTheirSpace) {
    const std::vector<End> ends = {{{0, 0, 0}, {0, 0, 1}}};
    const FamilyInstance* fan =
        place(addFitting("Fan", OST_GenericModel, ConnectorDomainType::Electrical, ends), {0, 0, 0});
    EXPECT_TRUE(needsSpaceOrRoomTracking(fan, HylEnums::Space));
    EXPECT_FALSE(needsSpaceOrRoomTracking(fan, HylEnums::Room));
    // The tank has the same category as the fan and differs only in the domain of its connector,
    // so that is what decides.
    EXPECT_FALSE(
        needsSpaceTracking(place(addFitting("Tank", OST_GenericModel, ConnectorDomainType::Piping, ends), {5, 0, 0})));
}

}  // namespace
