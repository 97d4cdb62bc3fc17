// Content that is moved together stays together: elements that follow others aren't moved twice.
#include "Formex/Plane.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "tests/Family/BoardFamily.h"

#include <cmath>

namespace {

// Moves the content of a family, as a whole or element by element, and checks that each piece ends
// where the motion puts it. The vase stands on a face of the board and the line lies on the plane
// of the board's sketch, so they would go too far if a move counted both for them and for what
// they follow. transformContents() moves everything together, while transformElements() takes
// chosen ids and keeps sketch content in its plane.
struct ContentMovesTest : BoardFamily {
    ExtrusionElem* vase = nullptr;  // on the board
    CurveElem* line = nullptr;
    RefPlane* last = nullptr;

    ContentMovesTest() {
        change([&] {
            auto* top = draw(
                new SketchPlane(&doc, newGeomOnPlaneRef(GeomRef(board->getId(), board->getEndFaceId(1))), ElementId()));
            vase = ExtrusionElem::create(&doc, addSketch(top, {{1, 1, 1}, {2, 1, 1}, {2, 2, 1}, {1, 2, 1}}), 0, 4);
            line = CurveElem::create(&doc, Owner<GCurve>(new GLine({0, 0, 0}, {3, 0, 0})), sketch->getSketchPlaneId(),
                                     CurveElem::Type::Model);
            last = addPlane(1, 7);
        });
    }
    static Outline boxOf(const Element* element) {
        Outline box;
        EXPECT_TRUE(element->getBBox(&box));
        return box;
    }
};

TEST_F(ContentMovesTest, MovedContentKeepsItsShape) {
    Trf turned, tilted, mirrored;
    turned.setToRotationAtPoint({1, 0, 0}, {0, 0, 1}, std::acos(0.0));
    tilted.setToRotation({1, 0, 0}, std::acos(0.0));
    mirrored.setMirrorTrf({1, 0, 0}, {1, 0, 0});
    for (const Trf& motion : {Trf::translation({0, 0, 5}), Trf::translation({7, -2, 1}), turned, tilted, mirrored}) {
        Outline boxes[2];
        for (int i = 0; i < 2; ++i) {
            const Outline before = boxOf(i ? vase : board);
            // The three bits of corner pick the low or high x, y and z: 5 takes low x, high y and
            // low z. The motions are shifts, quarter turns and a mirror, so the box around the
            // mapped corners is exactly the one expected.
            for (int corner = 0; corner < 8; ++corner)
                boxes[i].addPoint(motion.mapPoint({corner & 1 ? before.getMin().x : before.getMax().x,
                                                   corner & 2 ? before.getMin().y : before.getMax().y,
                                                   corner & 4 ? before.getMin().z : before.getMax().z}));
        }
        const XYZ start = line->getCurve()->getEnd(0), origin = last->getOrigin();
        ASSERT_EQ(change([&] { table->transformContents(motion); }), Err_Success);
        for (int i = 0; i < 2; ++i) {
            const Outline now = boxOf(i ? vase : board);
            EXPECT_LT(vecDist(now.getMin(), boxes[i].getMin()) + vecDist(now.getMax(), boxes[i].getMax()), 1e-9);
        }
        EXPECT_TRUE(vecAlmostEqual(line->getCurve()->getEnd(0), motion.mapPoint(start)));
        EXPECT_TRUE(vecAlmostEqual(last->getOrigin(), motion.mapPoint(origin)));
        // Undoing brings back the first state, so the next motion starts from the same shapes.
        ASSERT_TRUE(doc.getTransactions().undo());
    }
}

TEST_F(ContentMovesTest, SketchContentStaysInItsPlane) {
    const auto transform = [&](const kvo::Set<ElementId>& ids, const XYZ& way) {
        // The result of transformElements() is handed out by itself, apart from that of the change
        // around it. The start value shows up if the work never runs.
        Err result = Err_Failure;
        change([&] { result = transformElements(&doc, ids, Trf::translation(way)); });
        return result;
    };
    // A sketch plane can only slide on its level, and a line of a sketch only in its plane.
    EXPECT_EQ(transform({sketch->getSketchPlaneId()}, {0, 0, 5}), Err_Success);
    EXPECT_EQ(sketch->getSketchPlane()->getOrigin().z, 0);
    EXPECT_EQ(transform({sketch->getCurveElemId(0)}, {0, -1, 5}), Err_Success);
    EXPECT_TRUE(vecAlmostEqual(sketch->getCurveElem(0)->getCurve()->getEnd(0), {0, -1, 0}));
    // The sketch line went from y = 0 to -1, so the board grew from 3 x 2 x 1 = 6 to 3 x 3 x 1 =
    // 9.
    EXPECT_NEAR(volumeOf(board), 9, 1e-9);
    // A line outside sketches can leave its plane.
    EXPECT_EQ(transform({line->getId()}, {0, 0, 5}), Err_Success);
    EXPECT_TRUE(vecAlmostEqual(line->getCurve()->getEnd(0), {0, 0, 5}));
    EXPECT_EQ(line->getSketchPlane()->getOrigin().z, 5);
    EXPECT_EQ(transform({floor->getId()}, {0, 0, 1}), Err_Success);
    // Having left the floor's plane, the line isn't carried along when the floor rises by 1.
    EXPECT_TRUE(vecAlmostEqual(line->getCurve()->getEnd(0), {0, 0, 5}));

    EXPECT_EQ(transform({board->getId()}, {0, 0, std::nan("")}), Err_InvalidInput);
    // The family itself can't be moved as an element; its content is moved through
    // transformContents().
    EXPECT_EQ(transform({table->getId()}, {0, 0, 1}), Err_NotApplicable);
}

}  // namespace
