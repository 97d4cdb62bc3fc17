// Ducts, pipes and wires stay connected to the components that they meet: either side follows when the other moves.
#include "tests/Connectors/PipedProject.h"

namespace {

// Pipe P runs to the elbow from the left, pipe Q goes on from it.
struct ElbowBetweenPipes : PipedProject {
    FamilySymbol *small = addElbow("Small", 1), *large = addElbow("Large", 2);
    FamilyInstance* elbow = place(small, {10, 0, 0});
    MEPCurve *p = addPipe({0, 0, 0}, {9, 0, 0}), *q = addPipe({10, 1, 0}, {10, 7, 0});

    ElbowBetweenPipes() {
        join(p->getEndConnector(1), getConnector(elbow, 0));
        join(q->getEndConnector(0), getConnector(elbow, 1));
    }
};

TEST_F(ElbowBetweenPipes, EitherSideFollowsTheOther) {
    ASSERT_EQ(elbow->getConnectorManager()->numConnectors(), 2);
    XYZ at;
    ASSERT_EQ(getConnector(elbow, 0)->getOrigin(&at), Err_Success);
    EXPECT_POINT(at, {9, 0, 0});

    moveBy(elbow, {2, 0.5, 0});
    EXPECT_POINT(p->getEnd(0), {0, 0.5, 0});
    EXPECT_POINT(p->getEnd(1), {11, 0.5, 0});
    EXPECT_POINT(q->getEnd(0), {12, 1.5, 0});
    EXPECT_POINT(q->getEnd(1), {12, 7, 0});
    undo();
    EXPECT_POINT(p->getEnd(1), {9, 0, 0});

    moveBy(q, {-3, 0, 0});
    EXPECT_POINT(getPlace(elbow), {7, 0, 0});
    EXPECT_NEAR(p->getLength(), 6, 1e-9);
    undo();
    EXPECT_POINT(getPlace(elbow), {10, 0, 0});

    change([&] { elbow->changeTypeIdInternal(large->getId(), nullptr, false); });
    EXPECT_NEAR(p->getLength(), 8, 1e-9);
    EXPECT_NEAR(q->getLength(), 5, 1e-9);
    EXPECT_TRUE(areJoined(getConnector(elbow, 0), p->getEndConnector(1)));
    EXPECT_TRUE(areJoined(getConnector(elbow, 1), q->getEndConnector(0)));
    expectSamePlacesInFile(doc);
}

}  // namespace
