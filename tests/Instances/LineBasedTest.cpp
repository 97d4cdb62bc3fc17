// Line-based components are as long as their line.
#include "CurveDrivers/CDFamEndControlBase.h"
#include "CurveDrivers/GenFamInstCurveDriver.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Dimensions/TempDimData.h"
#include "Pictal/GArc.h"
#include "Pictal/Pick.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/SplitHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "tests/Instances/SamePlaces.h"
#include "tests/Regeneration/LoadedBoard.h"

namespace {

// Checks components that take their length from a drawn line, using a kerb whose volume is its
// length times 0.15 times 0.3. The fixture loads the kerb family, then makes one type, a level at
// 0 and a sketch plane on that level. Tests draw kerbs on the plane and change them through their
// line, plane, level, parameters, grips or sides. Edits are grouped by change(), and one undo
// takes back one such group. TearDown follows each test body, so the state a test ends in is also
// compared with its file.
struct LineBasedTest : ProjectWithFamily {
    FamilySymbol* type = nullptr;
    Level* ground = nullptr;
    ElementId planeId;

    // The family is drawn in a change of its own, before the second one loads it. The stretch line
    // is set before the type is created from the family.
    LineBasedTest() {
        change([&] { drawKerbFamily(table); });
        change([&] {
            load("Kerb");
            table->computeAndSetDefaultStretchLine(table);
            type = draw(table->createSymbol());
            type->setName("Kerb");
            ground = addLevel(0);
            planeId = addSketchPlane(ground)->getId();
        });
    }
    // Opens no change itself, so callers wrap it in one. It reads planeId at the time of the call,
    // so a test can put later kerbs on another plane by replacing that id first.
    FamilyInstance* drawKerb(const XYZ& from, const XYZ& to) {
        return draw(FamilyInstance::create(&doc, new GLine(from, to), type->getId(), StructuralType::NonStructural,
                                           planeId, ground->getId()));
    }
    // Reads the length parameter and not the curve, so the tests also cover the link between the
    // two.
    static double getLength(const Element* kerb) {
        return kerb->getParameterValue(FAMILY_LINE_LENGTH_PARAM)->asDouble();
    }
    // Measures the computed symbol, which has the shape at this kerb's own length; two kerbs of
    // one type can differ in volume.
    static double getVolume(const FamilyInstance* kerb) { return volumeOf(kerb->getComputedSymbol()); }
    void TearDown() override { expectSamePlacesInFile(doc); }
};

// A dimension from a plane to the end of a kerb follows it, also after saving.
TEST_F(LineBasedTest, ADimensionFollowsTheEndOfAKerb) {
    FamilyInstance* kerb = nullptr;
    LinearConstraint* distance = nullptr;
    change([&] { kerb = drawKerb({1, 1, 0}, {4, 5, 0}); });
    change([&] {
        // The dimension needs a reference to the end itself: the curve driver gives a pick for end
        // 1, and the kerb turns that pick into a GeomRef.
        Owner<Pick> end;
        ASSERT_EQ(kerb->getCurveDriver()->getAppropriatePick(kerb, 1, &end), Err_Success);
        // Starts at -1 so that the 1 expected below must have been written by isDriverPick.
        int which = -1;
        EXPECT_TRUE(kerb->getGenFamInstCurveDriver()->isDriverPick(kerb, *end, &which));
        EXPECT_EQ(which, 1);
        GeomRef ref;
        ASSERT_TRUE(kerb->convertPickToGeomRef(*end, &ref));
        // Measured along x only, from the plane at x = 0. The end at (4, 5) therefore gives 4, and
        // (6, 5) later gives 6; the y of 5 plays no part.
        distance = LinearConstraint::create(&doc, {refTo(addPlane(0, 0)), ref}, {1, 0, 0}, {0, 0, 1});
        ASSERT_TRUE(distance);
    });
    EXPECT_NEAR(valueOf(distance), 4, 1e-9);
    change([&] { kerb->getCurveDriverForWrite()->setLineEnd(kerb, 1, {6, 5, 0}); });
    EXPECT_NEAR(valueOf(distance), 6, 1e-9);
}

TEST_F(LineBasedTest, AKerbMovesAsFarAsItsPlaneAfterAnotherMoveWasRolledBack) {
    auto* plane = doc.getElementAs<SketchPlane>(planeId);
    FamilyInstance* kerb = nullptr;
    change([&] { kerb = drawKerb({0, 0, 0}, {7, 0, 0}); });
    change([&] { move(plane, {1, 0, 0}); });
    // Moves the plane by 5 inside an inner transaction and takes it back. Neither the plane nor
    // the kerb may remember that step.
    const auto refuseMove = [&] {
        const int depth = doc.getTransactions().begin("Refused");
        move(plane, {5, 0, 0});
        doc.getTransactions().rollBack(depth, nullptr);
    };
    refuseMove();
    // Here the refused move comes after a real one in the same change, so the rollback must take
    // back 5 and leave the 10. The start of the kerb ends at 1 + 10 = 11; a leftover from either
    // refusal would show as a larger x.
    change([&] {
        move(plane, {10, 0, 0});
        refuseMove();
    });
    EXPECT_NEAR(kerb->getCurveDriver()->getCurve()->getEnd(0).x, 11, 1e-9);
}

TEST_F(LineBasedTest, JoinedKerbsStayTogether) {
    FamilyInstance *first = nullptr, *second = nullptr;
    change([&] {
        first = drawKerb({0, 0, 0}, {7, 0, 0});
        second = drawKerb({7, 0, 0}, {7, 4, 0});
        // The kerbs meet at (7, 0, 0), which is what the join holds on to.
        autoJoin(&doc, false, {first->getId(), second->getId()});
    });
    EXPECT_NEAR(getLength(first), 7, 1e-9);
    EXPECT_NEAR(getVolume(first), 7 * 0.15 * 0.3, 1e-9);
    // The x axis of a kerb runs along its line, here (0, 1, 0), and its origin is the start of the
    // line.
    EXPECT_TRUE(second->getTrf().isEqual(Trf({0, 1, 0}, {-1, 0, 0}, {0, 0, 1}, {7, 0, 0})));
    // The second kerb moves across its own direction and keeps its length of 4, while the joined
    // end of the first goes with it: 7 + 1.5 = 8.5, and 8.5 * 0.15 * 0.3 = 0.3825.
    change([&] { move(second, {1.5, 0, 0}); });
    EXPECT_NEAR(getLength(first), 8.5, 1e-9);
    EXPECT_NEAR(getVolume(first), 0.3825, 1e-9);
    EXPECT_NEAR(getLength(second), 4, 1e-9);
    // Reopened before the undo, so the file holds the stretched kerb. The volume there shows that
    // the shape belonging to the new length survives saving.
    const Owner<ADocument> opened = reopen();
    EXPECT_NEAR(getVolume(opened->getElementAs<FamilyInstance>(first->getId())), 0.3825, 1e-9);
    // One step must bring back both the moved kerb and the one that was stretched by the join.
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_NEAR(getLength(first), 7, 1e-9);
    EXPECT_NEAR(getVolume(first), 7 * 0.15 * 0.3, 1e-9);
}

TEST_F(LineBasedTest, SplittingAKerbShowsTheDistancesToItsEnds) {
    FamilyInstance* kerb = nullptr;
    change([&] { kerb = drawKerb({1, 1, 0}, {4, 5, 0}); });
    OwnerArr<TempDimData> dims;
    XYZ direction;
    SplitHelper::createHelper(kerb)->getTempDims(&dims, &direction);
    // The line covers (3, 4) over a length of 5, so its unit direction is (0.6, 0.8).
    EXPECT_NEAR(vecLength(direction - XYZ(0.6, 0.8, 0)), 0, 1e-9);
    ASSERT_EQ(dims.size(), 2);
    for (const int end : {0, 1}) {
        Plane plane;
        // Each temporary dimension refers to a plane at one end of the kerb. Resolving the
        // reference and comparing origins also fixes the order: dims[0] belongs to the start and
        // dims[1] to the other end.
        ASSERT_EQ(kerb->getUnderlyingRefPlane(*dims[end]->m_ref, direction.data(), nullptr, &plane, nullptr),
                  Err_Success);
        EXPECT_NEAR(vecLength(plane.getOrigin() - (end ? XYZ(4, 5, 0) : XYZ(1, 1, 0))), 0, 1e-9);
    }
}

TEST_F(LineBasedTest, AKerbFollowsItsLineAndPlane) {
    FamilyInstance* kerb = nullptr;
    change([&] { kerb = drawKerb({1, 1, 0}, {4, 5, 0}); });
    // The axes expected for the line from (1, 1) to (4, 5): along is (3, 4) / 5, and across is
    // along turned a quarter to the left.
    const XYZ along(0.6, 0.8, 0), across(-0.8, 0.6, 0), up(0, 0, 1);
    EXPECT_TRUE(kerb->getTrf().isEqual(Trf(along, across, up, {1, 1, 0})));
    // Flipping puts the origin at the other end of the line and reverses x, so the kerb still
    // covers the same stretch.
    change([&] { kerb->flipX(); });
    EXPECT_TRUE(vecAlmostEqual(kerb->getTrf().getOrigin(), {4, 5, 0}));
    EXPECT_TRUE(vecAlmostEqual(kerb->getTrf().getX(), -along));
    // Flipped back first, so that the transform checked after the level change differs from the
    // first one in z alone.
    change([&] { kerb->flipX(); });
    // Only the level is touched. The height reaches the kerb through the sketch plane that stands
    // on the level, and the kerb must still name that plane afterwards.
    change([&] { ground->setElevation_(2); });
    EXPECT_TRUE(kerb->getTrf().isEqual(Trf(along, across, up, {1, 1, 2})));
    EXPECT_EQ(kerb->getAssocSketchPlaneId(), planeId);
}

TEST_F(LineBasedTest, TheLengthOfAKerbCanBeSet) {
    FamilyInstance* kerb = nullptr;
    change([&] { kerb = drawKerb({1, 1, 0}, {4, 5, 0}); });
    const DoubleParameterValue ten(10), none(0);
    // The line grows from its start in its own direction: (1, 1) + 10 * (0.6, 0.8) = (7, 9).
    change([&] { EXPECT_EQ(kerb->setParameterValue(FAMILY_LINE_LENGTH_PARAM, &ten), Err_Success); });
    EXPECT_TRUE(vecAlmostEqual(kerb->getCurveDriver()->getCurve()->getEnd(1), {7, 9, 0}));
    EXPECT_NEAR(getVolume(kerb), 10 * 0.15 * 0.3, 1e-9);
    // A length of zero is refused and the 10 set before stays.
    change([&] { EXPECT_NE(kerb->setParameterValue(FAMILY_LINE_LENGTH_PARAM, &none), Err_Success); });
    EXPECT_NEAR(getLength(kerb), 10, 1e-9);
}

TEST_F(LineBasedTest, AKerbCannotBeCurved) {
    FamilyInstance* kerb = nullptr;
    change([&] { kerb = drawKerb({0, 0, 0}, {7, 0, 0}); });
    change([&] {
        // With radius 5 and angles from 0 to 1 this arc would be 5 long, so a length of 7
        // afterwards shows that the straight line was kept.
        Owner<GCurve> arc(new GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 5, 0, 1));
        EXPECT_NE(kerb->getCurveDriverForWrite()->setCurve(kerb, std::move(arc), true, true), Err_Success);
    });
    EXPECT_NEAR(getLength(kerb), 7, 1e-9);
}

TEST_F(LineBasedTest, DraggingTheSideOfAKerbWidensIt) {
    FamilyInstance* kerb = nullptr;
    change([&] { kerb = drawKerb({0, 0, 0}, {7, 0, 0}); });
    const auto getBox = [&] {
        Outline box;
        EXPECT_TRUE(kerb->getBBox(&box));
        return box;
    };
    // Taken before the drag, because it serves both to find the side and to compare the result.
    const Outline before = getBox();
    Pick side(kerb->getId());
    const FamilySymbol* shown = kerb->getComputedSymbol();
    // Looks for the handle whose plane passes through the kerb's edge at the largest y, since the
    // order of the handles isn't known here. The pick gets the tag of that face and is marked as a
    // surface within an instance.
    for (int i = 0; i < shown->getNumHandles(); ++i) {
        GeomRef ref;
        Plane plane;
        if (kerb->getHandle(i, &ref, &plane, nullptr, nullptr) == Err_Success &&
            std::fabs(plane.signedDistance({3, before.getMax().y, 0})) < 1e-9) {
            side.pushTag(ref.getGeomTag());
            side.setInstance();
            side.setSurface();
            break;
        }
    }
    // Without a matching handle no tag is pushed and the pick would still mean the whole kerb,
    // which would be moved and not widened.
    ASSERT_FALSE(side.isElement());
    const XYZ step(0, 0.2, 0);
    // The inner check is for the drag itself, the outer one for the change that regenerates the
    // kerb.
    EXPECT_EQ(change([&] { EXPECT_EQ(kerb->movePick(step.data(), side, nullptr), Err_Success); }), Err_Success);
    // Only the dragged side goes 0.2 outwards; the opposite side stays, which tells widening from
    // moving.
    EXPECT_NEAR(getBox().getMax().y, before.getMax().y + 0.2, 1e-9);
    EXPECT_NEAR(getBox().getMin().y, before.getMin().y, 1e-9);
}

// Includes a kerb below its plane, whose height is measured downwards.
TEST_F(LineBasedTest, AKerbCanBeRaisedAboveItsPlane) {
    FamilyInstance* kerbs[2];
    change([&] {
        for (int i : {0, 1})
            kerbs[i] = drawKerb({1, 1.0 + i, 0}, {4, 1.0 + i, 0});
        kerbs[1]->setWorkPlaneFlipped(true);
    });
    for (FamilyInstance* kerb : kerbs) {
        // Both kerbs must end at z = 0.5, although for the flipped one that is a negative distance
        // from its plane.
        change([&] { move(kerb, {0, 1, 0.5}); });
        EXPECT_NEAR(kerb->getTrf().getOrigin().z, 0.5, 1e-9);
        ASSERT_TRUE(doc.getTransactions().undo());
        EXPECT_NEAR(kerb->getTrf().getOrigin().z, 0, 1e-9);
        // Redone so that the kerb is raised again when TearDown compares places with the file.
        ASSERT_TRUE(doc.getTransactions().redo());
    }
}

TEST_F(LineBasedTest, APastedKerbIsPlacedAtTheGivenOffset) {
    FamilyInstance* kerb = nullptr;
    change([&] { kerb = drawKerb({1, 1, 0}, {4, 1, 0}); });
    separate();
    ASSERT_EQ(copyToClipboard(&doc, nullptr, {kerb->getId()}), Err_Success);
    PasteOptions options;
    options.trf = Trf::translation({2, 0, 0});
    Arr<ElementId> pasted;
    change([&] { EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success); });
    // The clipboards are not part of the document, so they are emptied here and not left for other
    // tests.
    clearClipboards();
    int numKerbs = 0;
    for (const ElementId id : pasted)  // the plane is pasted with the kerb
        if (const auto* copy = doc.getElementAs<FamilyInstance>(id)) {
            ++numKerbs;
            EXPECT_TRUE(vecAlmostEqual(copy->getTrf().getOrigin(), {3, 1, 0}));
        }
    // Guards the loop above, which would check nothing if no kerb had been pasted.
    EXPECT_EQ(numKerbs, 1);
}

TEST_F(LineBasedTest, AKerbIsMirroredOnceWithItsPlane) {
    FamilyInstance* kerb = nullptr;
    RefPlane* carrier = nullptr;
    change([&] {
        carrier = addPlane(2, 0);
        // Replaces the fixture's plane, so drawKerb puts the kerb on the carrier that is mirrored
        // with it.
        planeId = addSketchPlane(carrier)->getId();
        kerb = drawKerb({1, 1, 0}, {4, 5, 0});
    });
    // x and u are the x of the start and of the other end; both y values stay at 1 and 5.
    const auto expectLine = [&](double x, double u) {
        const GCurve* line = kerb->getCurveDriver()->getCurve();
        EXPECT_LT(vecDist(line->getEnd(0), {x, 1, 0}), 1e-9) << line->getEnd(0).x << ' ' << line->getEnd(0).y;
        EXPECT_LT(vecDist(line->getEnd(1), {u, 5, 0}), 1e-9) << line->getEnd(1).x << ' ' << line->getEnd(1).y;
    };
    change([&] {
        // Both kerb and carrier are in the set, so the kerb could be reached twice. Mirroring at x
        // = 6 takes x to 12 - x, so 1 and 4 become 11 and 8; a second pass would bring them back
        // to 1 and 4.
        EXPECT_EQ(mirrorElements(&doc, {kerb->getId(), carrier->getId()}, Plane({1, 0, 0}, {6, 0, 0})), Err_Success);
    });
    expectLine(11, 8);
    change([&] { move(carrier, {0, 0, 2}); });
    EXPECT_NEAR(kerb->getCurveDriver()->getCurve()->getEnd(0).z, 2, 1e-9) << "from now on it follows again";
    // Two steps: the move of the carrier and the mirroring.
    ASSERT_TRUE(doc.getTransactions().undo() && doc.getTransactions().undo());
    expectLine(1, 4);
    change([&] {
        mirrorElements(&doc, {kerb->getId(), carrier->getId()}, Plane({1, 0, 0}, {6, 0, 0}));
        // The refused move lies in the same change as the mirroring. Its rollback must leave the
        // kerb mirrored exactly once.
        const int depth = doc.getTransactions().begin("Refused");
        move(kerb, {1, 0, 0});
        doc.getTransactions().rollBack(depth, nullptr);
    });
    expectLine(11, 8);
}

TEST_F(LineBasedTest, GripsFollowTheEndsOfAKerb) {
    FamilyInstance* kerb = nullptr;
    change([&] { kerb = drawKerb({0, 0, 0}, {10, 0, 0}); });
    // Creates the grips and deletes them again in one change, so that each count starts without
    // grips. The list of ids keeps its size after the deletion.
    const auto countGrips = [&](unsigned restriction) {
        Arr<ElementId> ids;
        change([&] {
            kerb->getCurveDriver()->createControls(kerb, &doc, &ids, ElementId(), nullptr, {restriction});
            doc.deleteElementsAndChildren(ids);
        });
        return ids.size();
    };
    EXPECT_EQ(countGrips(0), 2);
    EXPECT_EQ(countGrips(2), 1);
    EXPECT_EQ(countGrips(14), 0);
    Arr<ElementId> ids;
    change([&] { kerb->getCurveDriver()->createControls(kerb, &doc, &ids, ElementId(), nullptr, {}); });
    // The grips come in the order of the ends, so ids[1] sits at end 1.
    const auto* grip = doc.getElementAs<GenericCDFamilyEndControl>(ids[1]);
    EXPECT_TRUE(vecAlmostEqual(grip->getOrigin(), {10, 0, 0}));
    // The grip isn't touched here; it must follow the line by regeneration.
    change([&] { kerb->getCurveDriverForWrite()->setLineEnd(kerb, 1, {12, 0, 0}); });
    EXPECT_TRUE(vecAlmostEqual(grip->getOrigin(), {12, 0, 0}));
    EXPECT_NEAR(getLength(kerb), 12, 1e-9);
    // The grips depend on the kerb and go with it.
    change([&] { doc.deleteElementAndChildren(kerb->getId()); });
    EXPECT_FALSE(doc.getElement(ids[0]));
}

TEST_F(LineBasedTest, AKerbIsSplitAtTheGivenPoint) {
    FamilyInstance* kerb = nullptr;
    change([&] { kerb = drawKerb({0, 0, 0}, {10, 0, 0}); });
    ElementId restId;
    // 0.25 is a share of the line: the kerb keeps the first 2.5 of 10, and restId names a new kerb
    // with the other 7.5.
    change([&] { EXPECT_EQ(kerb->split(&doc, 0.25, &restId), Err_Success); });
    ASSERT_TRUE(doc.getElement(restId));
    EXPECT_NEAR(getLength(kerb), 2.5, 1e-9);
    EXPECT_NEAR(getLength(doc.getElement(restId)), 7.5, 1e-9);
}

}  // namespace
