// Components on floors, ramps and site surfaces stay on them when copied, repeated or moved.
#include "Formex/CurveTools.h"
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "Replico/BaseArray.h"
#include "Terrane/SiteSurface.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Transactions/CommitRounds.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "tests/Instances/FurnishedProject.h"

namespace {

// A second project to paste into. GoogleTest leaves TestBody pure virtual, so this empty one is
// what lets the fixture be created as a local variable inside a test.
struct OtherProject : FurnishedProject {
    void TestBody() override {}
};

// The ramp and the floors are made by static helpers that take the project, so a test can build
// the same ground in an OtherProject. The ramp and the site both pass through z = 0 at x = 0,
// which lets expectOnSlope check heights with a single factor.
struct GroundTest : FurnishedProject {
    // The block is centred on the origin in plan and starts at z = 0, so the height of a bench's
    // origin is the height of its underside.
    const FamilySymbol* bench = addFamily("Bench", OST_Furniture, [&](Family*) {
        addBlock({-0.5, -0.5, 0}, {0.5, 0.5, 1});
    });
    // What was copied isn't tied to one project. It is dropped here, before the base class takes
    // `doc` away, and this also happens when an ASSERT ends a test early.
    ~GroundTest() override { clearClipboards(); }

    // The bench gets a transaction of its own, so an undo() of a later change leaves it in place.
    FamilyInstance* placeBench(const XYZ& at, const Element* ground) {
        FamilyInstance* placed = nullptr;
        change([&] { placed = asKindOf<FamilyInstance>(Drawing::place(bench, at, ground)); });
        return placed;
    }
    // Rises by 1 in 10. The ramp has no level.
    static Floor* addRamp(FurnishedProject* in) {
        Floor* ramp = nullptr;
        in->change([&] {
            // The normal {-0.1, 0, 1} describes the plane z = 0.1 * x. The corners of the sketch
            // have to lie in it: x = -10 gives -1, and x = 100 gives 10.
            RefPlane* plane = in->draw(new RefPlane(&in->doc, ElementId(), Plane(XYZ(-0.1, 0, 1).unit(), {0, 0, 0})));
            ramp = Floor::create(&in->doc, in->addLayers(0.5),
                                 in->addSketch(in->addSketchPlane(plane),
                                               {{-10, -20, -1}, {100, -20, 10}, {100, 20, 10}, {-10, 20, -1}}));
        });
        return ramp;
    }
    // Covers x from 0 to 20 and y from `y` to y + 10. The height counts from the level in->floor,
    // so addFloor(this, 10, 1) makes a terrace from y = 10 to 20 that lies 1 above that level.
    static Floor* addFloor(FurnishedProject* in, double y, double height) {
        Floor* slab = nullptr;
        in->change([&] {
            slab = in->addSlab({0, y, 0}, {20, y + 10, 0}, in->addLayers(0.2), in->floor);
            EXPECT_EQ(slab->setHeightAboveLevel(height), Err_Success);
        });
        return slab;
    }
    SiteSurface* addSite() {  // rises by 1 in 2
        SiteSurface* site = nullptr;
        change([&] {
            site = draw(SiteSurface::create(&doc, makePolygon({{0, -20, 0}, {20, -20, 10}, {20, 20, 10}, {0, 20, 0}})));
        });
        return site;
    }
    // Looks at all family instances of the project, so it suits tests in which they all stand on
    // one slope. The count keeps a test from passing because the loop found nothing. With a slope
    // of 0.1, a bench at x = 30 has to stand at z = 3.
    static void expectOnSlope(const ADocument& in, double slope, int count) {
        int numFound = 0;
        for (const ElementId id : in.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass())) {
            const XYZ at = in.getElementAs<FamilyInstance>(id)->getTrf().getOrigin();
            EXPECT_NEAR(at.z, slope * at.x, 1e-6) << at.x;
            ++numFound;
        }
        EXPECT_EQ(numFound, count);
    }
};

TEST_F(GroundTest, ARowOfBenchesFollowsItsRamp) {
    const FamilyInstance* first = placeBench({0, 0, 0}, addRamp(this));
    // The step is horizontal, so the rise of 1 in 10 can't come from the array and has to come
    // from the ramp.
    change([&] { BaseArray::create(&doc, {first->getId()}, Trf::translation({10, 0, 0}), 8); });
    expectOnSlope(doc, 0.1, 8);
}

TEST_F(GroundTest, RaisingTheFirstBenchRaisesOthersAboveTheirTerrace) {
    const FamilyInstance* first = placeBench({5, 5, 0}, addFloor(this, 0, 0));
    addFloor(this, 10, 1);
    const BaseArray* row = nullptr;
    change([&] { row = BaseArray::create(&doc, {first->getId()}, Trf::translation({0, 10, 0}), 2); });
    // The second bench stands on the terrace at height 1. Raising the first by 0.5 has to raise
    // the second from there, to 1.5, and not bring it to the 0.5 of the first.
    change([&] { transformElements(&doc, {first->getId()}, Trf::translation({0, 0, 0.5})); });
    EXPECT_NEAR(doc.getElementAs<FamilyInstance>(row->getMember(1)[0])->getTrf().getOrigin().z, 1.5, 1e-6);
}

TEST_F(GroundTest, PastedBenchesStandOnTheRampInAnyProject) {
    const FamilyInstance* placed = placeBench({10, 0, 1}, addRamp(this));
    ASSERT_EQ(copyToClipboard(&doc, nullptr, {placed->getId()}), Err_Success);
    // The bench was copied at x = 10, z = 1. The first way ends at x = 15, where the bench has to
    // be lifted to 1.5. The second ends at x = 70, z = 7, which is on the ramp already, so no
    // further rise may be added.
    for (const XYZ& way : {XYZ(5, 0, 0), XYZ(60, 0, 6)}) {  // horizontally, and along the ramp
        PasteOptions further;
        further.trf = Trf::translation(way);
        change([&] { EXPECT_EQ(pasteFromClipboard(&doc, nullptr, further), Err_Success); });
        expectOnSlope(doc, 0.1, 2);
        // Without this, the second pass would find the copy of the first as well, and the count
        // would be 3.
        ASSERT_TRUE(doc.getTransactions().undo());
    }
    OtherProject other;
    // This ramp belongs to another document, so the pasted bench has to find its ground by
    // position and not by the element it stood on.
    addRamp(&other);
    other.change([&] { EXPECT_EQ(pasteFromClipboard(&other.doc, nullptr), Err_Success); });
    expectOnSlope(other.doc, 0.1, 1);
}

TEST_F(GroundTest, BenchesReturnToTheirRampWithTheirLevel) {
    FamilyInstance* placed = placeBench({5, 0, 0.5}, addRamp(this));
    // A copy, since the transform of the bench itself changes in the loop.
    const Trf place = placed->getTrf();
    ElementId upper;
    change([&] { upper = addLevel(10)->getId(); });
    // The order matters: the bench first leaves for the upper level and then gets its old level
    // back. The check expects the old place for each level but the upper one.
    for (const ElementId id : {upper, floor->getId()}) {
        const ElementIdParameterValue level(id);
        change([&] { EXPECT_EQ(placed->setParameterValue(FAMILY_LEVEL_PARAM, &level), Err_Success); });
        EXPECT_EQ(placed->getTrf().isEqual(place, 1e-6), id != upper);
    }
}

// A floor that is drawn later doesn't change what stands there, even in the same transaction.
TEST_F(GroundTest, BenchesOnAnotherLevelAreOnlyPlacedOnFloorsThatExist) {
    FamilyInstance* placed = placeBench({5, 5, 0}, addFloor(this, 0, 0));
    const Level* upper = nullptr;
    ElementId layers;
    // Committed before the loop. If they were made inside it, the undo at the end of the first
    // pass would remove them.
    change([&] {
        upper = addLevel(10);
        layers = addLayers(0.2);
    });
    const ElementIdParameterValue level(upper->getId());
    for (const bool isFloorFirst : {true, false}) {
        const Floor* slab = nullptr;
        change([&] {
            if (isFloorFirst)
                slab = addSlab({0, 0, 10}, {20, 10, 10}, layers, upper);
            EXPECT_EQ(placed->setParameterValue(FAMILY_LEVEL_PARAM, &level), Err_Success);
            if (!isFloorFirst)
                slab = addSlab({0, 0, 10}, {20, 10, 10}, layers, upper);
        });
        expectAt(placed, {5, 5, 10});
        // Both orders end at z = 10, the height of the level as well as of the slab, so the
        // position can't tell them apart. The host can: it is the slab if that came first, and
        // otherwise invalid.
        EXPECT_EQ(placed->getFreeFamilyHostId(), isFloorFirst ? slab->getId() : ElementId());
        ASSERT_TRUE(doc.getTransactions().undo());
    }
}

// The bench is beside the floor, before and after.
TEST_F(GroundTest, RotatingAFloorWithABenchBesideItShowsNoWarning) {
    const FamilySymbol* benches = addFamily("Cornered", OST_Furniture, [&](Family*) {
        addBlock({-1, 0, 0}, {0, 1, 1});
    });
    const Floor* terrace = addFloor(this, 0, 0);
    const Element* placed = nullptr;
    change([&] { placed = Drawing::place(benches, {-0.2, 5, 0}); });
    doc.getFailures()->clearShown();
    // Half a turn about x = 3 takes the bench, which covers x = -1.2 to -0.2, to 6.2 to 7.2, and
    // the floor from 0 to 20 to -14 to 6. The gap of 0.2 remains, but the bench now lies where the
    // floor used to be. Comparing new places with old ones would give a wrong result.
    change([&] { rotateElements(&doc, {placed->getId(), terrace->getId()}, GLine({3, 5, 0}, {3, 5, 1}), M_PI); });
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
}

// Its new place is above the floor's former place.
TEST_F(GroundTest, MovingABenchOffAFloorThatWasMovedWithItShowsNoWarning) {
    const Floor* terrace = addFloor(this, 0, 0);
    Element* placed = nullptr;
    change([&] { placed = Drawing::place(bench, {5, 5, 0}); });
    doc.getFailures()->clearShown();
    change([&] {
        // The floor now covers y = -3 to 7 and the bench is at 2. The further 6 bring it to 8,
        // which is off the floor but within the 0 to 10 that the floor covered before.
        transformElements(&doc, {placed->getId(), terrace->getId()}, Trf::translation({0, -3, 0}));
        move(placed, {0, 6, 0});
    });
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
}

// The rest happens in the same transaction.
TEST_F(GroundTest, ABenchInAMovedHouseIsOnlyLeftByItsFloorIfItStaysOrTheFloorIsRaised) {
    Floor* terrace = addFloor(this, 0, 0);
    Element *placed = nullptr, *wall = nullptr;
    change([&] {
        placed = Drawing::place(bench, {5, 5, 0});
        wall = addWall({0, 10, 0}, {20, 10, 0}, addLayers(0.3));
    });
    enum Case { BenchIsMovedOff, FloorIsRaised, BenchStays };
    for (const Case what : {BenchIsMovedOff, FloorIsRaised, BenchStays}) {
        doc.getFailures()->clearShown();
        change([&] {
            kvo::Set<ElementId> house{terrace->getId(), wall->getId()};
            if (what != BenchStays)
                house.insert(placed->getId());
            // The floor ends up at y = -30 to -20. The bench goes along to -25 or, if it isn't in
            // the set, stays at 5 without a floor. In the first case the further 28 bring it to 3,
            // above the former place.
            transformElements(&doc, house, Trf::translation({0, -30, 0}));
            if (what == FloorIsRaised)
                EXPECT_EQ(terrace->setHeightAboveLevel(0.5), Err_Success);
            if (what == BenchIsMovedOff)
                move(placed, {0, 28, 0});  // above the floor's former place
        });
        EXPECT_EQ(doc.getFailures()->getShown().size(), what == BenchIsMovedOff ? 0u : 1u) << what;
        // Puts the house back for the next case. The shown failures are cleared separately at the
        // start of each pass.
        ASSERT_TRUE(doc.getTransactions().undo());
    }
}

// The rotated counter touches the ramp at no corner of its bounding box.
TEST_F(GroundTest, MovingARampAwayWarnsAboutItsCounter) {
    const FamilySymbol* counters = addFamily("Counter", OST_Furniture, [&](Family*) {
        addBlock({0, 0, 0}, {3.2, 1, 1.6});
    });
    Floor* ramp = addRamp(this);
    const Element* placed = nullptr;
    change([&] { placed = Drawing::place(counters, {5, 5, 0.5}, ramp); });
    // Both turn about the same distant axis, so the counter still stands on the ramp but is no
    // longer parallel to the axes. 0.65 radians are about 37 degrees.
    change([&] { rotateElements(&doc, {placed->getId(), ramp->getId()}, GLine({-40, 5, 0}, {-40, 5, 1}), 0.65); });
    doc.getFailures()->clearShown();
    // The ramp's diagonal is about 117 in plan, so after a move by 300 it can't overlap its former
    // place, and the counter has surely lost its ground.
    change([&] { transformElements(&doc, {ramp->getId()}, Trf::translation({0, 300, 0})); });
    EXPECT_EQ(doc.getFailures()->getShown().size(), 1u);
}

TEST_F(GroundTest, BenchesPastedIntoAnotherProjectStandOnItsFloor) {
    const FamilyInstance* placed = placeBench({5, 5, 0}, addFloor(this, 0, 0));
    ASSERT_EQ(copyToClipboard(&doc, nullptr, {placed->getId()}), Err_Success);
    OtherProject other;
    // This floor is 0.5 higher than the one the bench was copied from, so a bench that kept its z
    // = 0 would fail the check.
    addFloor(&other, 0, 0.5);
    other.change([&] { EXPECT_EQ(pasteFromClipboard(&other.doc, nullptr), Err_Success); });
    expectOnSlope(other.doc, 0.1, 1);  // 0.5 at 5
}

TEST_F(GroundTest, CopyingAndMovingBenchesAtOnceFindsTheFloor) {
    const FamilyInstance* placed = placeBench({5, 5, 0}, addFloor(this, 0, 0));
    addFloor(this, 20, 0.5);
    kvo::Map<ElementId, ElementId> copies;
    // Copying and moving share a transaction, so the copy is never committed at y = 5. The move is
    // horizontal, and the copy still has to take the height 0.5 of the floor that starts at y =
    // 20.
    change([&] {
        EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {placed->getId()}, &copies), Err_Success);
        transformElements(&doc, {copies[placed->getId()]}, Trf::translation({0, 20, 0}));
    });
    expectAt(doc.getElementAs<FamilyInstance>(copies[placed->getId()]), {5, 25, 0.5});
}

// It keeps its height above the new floor.
TEST_F(GroundTest, RaisedBenchesKeepTheirHeightAboveANewFloor) {
    FamilyInstance* placed = placeBench({5, 5, 0}, addFloor(this, 0, 0));
    const Floor* terrace = addFloor(this, 20, -0.5);
    change([&] { placed->setHeightAboveLevel(1); });
    // The bench was 1 above a floor at 0 and is now 1 above a floor at -0.5, which makes 0.5.
    change([&] { move(placed, {0, 20, 0}); });
    expectAt(placed, {5, 25, 0.5});
    EXPECT_EQ(placed->getFreeFamilyHostId(), terrace->getId());
}

// Code that compares states at the end of the transaction must find the type, family and level of the former state.
TEST_F(GroundTest, FormerElementsKeepTheirTypeFamilyAndLevel) {
    FamilyInstance* placed = placeBench({5, 5, 0}, addFloor(this, 0, 0));
    change([&] {
        // The move has to come first, as it gives the bench a former state to find. At that point
        // `placed` is at x = 6 while the former element must still be at 5.
        move(placed, {1, 0, 0});
        const FormerElements former = CommitRounds::getFormerElements(doc);
        const auto* before = asKindOf<const FamilyInstance>(former.find(placed->getId())->second);
        expectAt(before, {5, 5, 0});
        EXPECT_EQ(before->getFamInstFamily(), bench->getSymbolFamily());
        EXPECT_EQ(before->getAssocLevel(), placed->getAssocLevel());
    });
}

TEST_F(GroundTest, TreesStandOnTheSlopeOfTheSite) {
    // Placed at z = 0 although the site is at 0.5 * 4 = 2 there, so the first check already shows
    // that the bench was lifted.
    const FamilyInstance* first = placeIn(bench, {4, 0, 0}, addSite());
    expectOnSlope(doc, 0.5, 1);
    change([&] { BaseArray::create(&doc, {first->getId()}, Trf::translation({4, 0, 0}), 4); });
    expectOnSlope(doc, 0.5, 4);
}

TEST_F(GroundTest, ATreeIsHostedByTheGivenSiteSurface) {
    const SiteSurface* site = addSite();
    // Here the given height fits the slope already, so it is the host that is tested.
    const FamilyInstance* placed = placeBench({4, 0, 2}, site);
    ASSERT_TRUE(placed);
    EXPECT_EQ(placed->getFreeFamilyHostId(), site->getId());
}

}  // namespace
