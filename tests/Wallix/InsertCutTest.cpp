// Inserts are cut out of walls, floors and other instances, and the cuts follow them.
#include "Formex/CurveLoop.h"
#include "Formex/Geometry.h"
#include "Kernova/Curves/CurveDriver.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Ostrel/ReportSinks.h"
#include "Pictal/GArc.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Helpers/HostHelper.h"
#include "TovelDB/Regeneration/GStepType.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/HostInfill.h"
#include "Wallix/ProfileRoof.h"
#include "Wallix/VWall.h"
#include "Wallix/WallCutoutGStep.h"
#include "tests/Kernova/World.h"
#include "tests/Wallix/Inserts.h"
#include "tests/support/Phases.h"
#include "tests/support/TempFile.h"

#include <cmath>

namespace {

// Each test starts with a wall 20 long, 10 high and 0.5 thick, a volume of 100. A door is 3 wide
// and 7 high and takes away 3 * 7 * 0.5 = 10.5, which is where the 89.5 in many checks comes from.
// A cut takes two parts: the insert with its hosts, and a step in the host that names the insert.
struct InsertCutTest : World {
    ElementId wallType;
    VWall* wall = nullptr;
    // Null until a test adds one.
    Insert* insert = nullptr;

    InsertCutTest() {
        change([&] {
            wallType = draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior))->getId();
            wall = addWall(0);
        });
    }
    VWall* addWall(double y) {
        return makeNewWall(WallClass::Basic, &doc, GLine({0, y, 0}, {20, y, 0}), wallType, addLevel(0)->getId(), 10);
    }
    // Gives every insert a type of its own, so changing one type leaves the others alone. The
    // insert is placed before addCut() asks the host whether it accepts it.
    Insert* addInsert(InsertType::Kind kind, Element* host, const Trf& place) {
        auto* added = draw(new Insert(&doc, draw(new InsertType(&doc, kind))->getId(), host->getId()));
        added->setTrf(place);
        addCut(host, added);
        return added;
    }
    Insert* addInsert(InsertType::Kind kind, Element* host, const XYZ& at) {
        return addInsert(kind, host, Trf::translation(at));
    }
    // The helper has to agree and to name the host itself as the target; if it does not agree, the
    // step is not added. preTouch() announces the change before the list of steps is altered.
    static void addCut(Element* host, const Insert* cutter) {
        ElementId target;
        ASSERT_TRUE(HostHelper::createHelper(host)->canBeCutBy(false, false, false, cutter, &target));
        EXPECT_EQ(target, host->getId());
        host->preTouch();
        host->getGeomStepsForWrite().addGStep(new WallCutoutGStep(host, cutter->getId(), false));
    }
    // Looks the step up by the id of the cutter. That is why a wall from a reopened file can be
    // searched with an insert of the first document. The result is null if the host has no such
    // step.
    static const WallCutoutGStepBase* findCut(const Element* host, const Insert* cutter) {
        return WallCutoutGStepBase::findWallCutoutGStepBase(host, cutter->getId(), nullptr, true);
    }
};

TEST_F(InsertCutTest, DoorOpeningMovesWithItsDoor) {
    // Taken before there is a hole. References to the side hang on this id, so it must stay the
    // same through the cut, the move and the saving.
    const int side = wall->getSideFaceId(0, true);
    change([&] { insert = addInsert(InsertType::Door, wall, {5, 0, 0}); });
    const int step = findCut(wall, insert)->getId();
    EXPECT_NEAR(volumeOf(wall), 89.5, 1e-9);
    change([&] { move(insert, {5, 0, 0}); });
    EXPECT_NEAR(volumeOf(wall), 89.5, 1e-9);
    EXPECT_EQ(findCut(wall, insert)->getId(), step);
    EXPECT_TRUE(findCut(wall, insert)->didCutSomething());
    EXPECT_EQ(wall->getSideFaceId(0, true), side);
    // The full 20 by 10, with nothing taken off for the door, because this side is the uncut one.
    // The point at x = 10 is in the middle of the opening and still counts as on the face.
    EXPECT_NEAR(wall->getSideFace_(0)->getArea(), 200, 1e-9);
    EXPECT_TRUE(wall->getSideFace_(0)->isPntWithinFace({10, 0.25, 3}, 1e-9)) << "a ray through the hole finds the wall";
    {
        const TempFile file;
        ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
        const Owner<ADocument> read = DocumentFile::open(file.path).document;
        const auto* readWall = read->getElementAs<VWall>(wall->getId());
        // The move has to recompute the cut from what was read, so it shows that the step still
        // knows its insert after loading. The ids must not be given out anew.
        Transaction transaction({}, read.get(), AString("Move"));
        move(read->getElement(insert->getId()), {-5, 0, 0});
        EXPECT_EQ(transaction.commit(), Err_Success);
        EXPECT_NEAR(volumeOf(readWall), 89.5, 1e-9);
        EXPECT_EQ(findCut(readWall, insert)->getId(), step);
        EXPECT_EQ(readWall->getSideFaceId(0, true), side);
        EXPECT_EQ(readWall->getSideFaceId(1, false), wall->getSideFaceId(1, false));
    }
    // The door is now centred at 19.5 and spans 18 to 21, while the wall ends at 20. What it
    // removes is 2 * 7 * 0.5 = 7.
    change([&] { move(insert, {9.5, 0, 0}); });
    EXPECT_NEAR(volumeOf(wall), 93, 1e-9) << "a third of the door is beyond the wall";
    change([&] { move(insert, {50, 0, 0}); });
    EXPECT_NEAR(volumeOf(wall), 100, 1e-9);
    // A step that misses the wall stays in place and reports that it cut nothing. It goes away
    // when the insert is deleted.
    EXPECT_FALSE(findCut(wall, insert)->didCutSomething());
    change([&] { doc.deleteElementAndChildren(insert->getId()); });
    EXPECT_FALSE(WallCutoutGStep::hasWallCutoutGStep(wall));
    EXPECT_NEAR(volumeOf(wall), 100, 1e-9);
    // Three undos take back the deletion, the move by 50 and the move by 9.5. The door is then
    // back at x = 10, wholly inside the wall.
    ASSERT_TRUE(doc.getTransactions().undo());
    ASSERT_TRUE(doc.getTransactions().undo());
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_NEAR(volumeOf(wall), 89.5, 1e-9);
}

TEST_F(InsertCutTest, VoidCutsEveryHostOfItsInstance) {
    VWall* second = nullptr;
    change([&] {
        insert = addInsert(InsertType::Block, wall, {5, 0, 1});
        second = addWall(1);
        // Having the step is not enough: the second wall stays whole until the insert lists it as
        // a host.
        addCut(second, insert);
    });
    EXPECT_NEAR(volumeOf(wall), 89.5, 1e-9);
    EXPECT_NEAR(volumeOf(second), 100, 1e-9) << "it stands in the first wall only";
    change([&] { insert->setExtraHosts({second->getId()}); });
    EXPECT_NEAR(volumeOf(second), 89.5, 1e-9);

    int numNamed = 0;
    const auto helper = HostHelper::createHelper(wall);
    for (int i = 0; i < wall->getGeometry()->getNumFaces(); ++i) {
        const GeomRef face(wall->getId(), wall->getGeometry()->getFace(i)->getTag(), -1);
        Owner<GeomRef> onCutter;
        // A nonzero result means that this face does not come from the cutter. For the others the
        // reference names the insert, but its tag is looked up in the geometry of the type.
        if (helper->getCorrespondingCutterRefFromCutter(findCut(wall, insert), face, &onCutter))
            continue;
        ++numNamed;
        EXPECT_EQ(onCutter->getElementId(), insert->getId());
        EXPECT_TRUE(insert->getSymbol()->getGeometry()->getFaceWithTag(onCutter->getGeomTag()));
    }
    // The block stands from 1 to 8 in a wall 10 high, so the hole is closed all round and has a
    // bottom, a top and two sides.
    EXPECT_EQ(numNamed, 4);
}

TEST_F(InsertCutTest, FloorsAndInstancesWithSolidsAreCutToo) {
    Floor* floor = nullptr;
    Insert* block = nullptr;
    change([&] {
        floor = Floor::create(&doc, wallType,
                              addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}));
        insert = addInsert(InsertType::Block, floor, {5, 5, -3});
        block = draw(new Insert(&doc, draw(new InsertType(&doc, InsertType::Block))->getId(), ElementId()));
        // Gives the block a solid of its own to cut. It is added ahead of the cut step, which
        // works on that solid.
        CopyGeomToInstGStep::addCopyGeomToInstGStep(block);
        block->setTrf(Trf::translation({5, 5, 0}));
        insert->setExtraHosts({block->getId()});
        block->getGeomStepsForWrite().addGStep(new WallCutoutGStep(block, insert->getId(), false));
    });
    // The insert is 3 by 4 in plan and 7 high, so it reaches from -3 to 4. It goes right through
    // the floor and removes the lowest 4 of the block, which leaves 3 of its 7.
    EXPECT_NEAR(volumeOf(floor), 50 - 3 * 4 * 0.5, 1e-9);
    EXPECT_NEAR(volumeOf(block), 3 * 4 * 3, 1e-9) << "the insert ends four above the level";
}

TEST_F(InsertCutTest, HostThatWouldVanishStaysWhole) {
    change([&] {
        // The wall is 1 long and 5 high, smaller than the door in both directions, so a full cut
        // would leave nothing. Its volume stays 2.5.
        wall = makeNewWall(WallClass::Basic, &doc, GLine({0, 9, 0}, {1, 9, 0}), wallType, addLevel(0)->getId(), 5);
        insert = addInsert(InsertType::Door, wall, {0.5, 9, 0});
    });
    EXPECT_NEAR(volumeOf(wall), 2.5, 1e-9);
    // At 6 the wall is still lower than the door, so the cut fails again. This time the failure is
    // resolved and the step goes; what remains is 1 * 6 * 0.5 = 3.
    change([&] { wall->setHeight(6); }, true);  // the user accepts its deletion
    EXPECT_FALSE(WallCutoutGStep::hasWallCutoutGStep(wall));
    EXPECT_NEAR(volumeOf(wall), 3, 1e-9);
}

TEST_F(InsertCutTest, HostFindsItsOverlappingInserts) {
    Insert* next = nullptr;
    change([&] {
        // The doors span 3.5 to 6.5 and 6.5 to 9.5. A shared edge is no overlap, but after the
        // move by -0.5 the second one starts at 6.
        insert = addInsert(InsertType::Door, wall, {5, 0, 0});
        next = addInsert(InsertType::Door, wall, {8, 0, 0});
    });
    EXPECT_EQ(wall->findInserts(), (Arr<ElementId>{insert->getId(), next->getId()}));
    int index = -1;
    EXPECT_TRUE(wall->containsInstanceCut_(next->getId(), &index));
    EXPECT_EQ(index, 1);
    EXPECT_FALSE(wall->elementOverlapsInserts(insert->getId())) << "they touch";
    change([&] { move(next, {-0.5, 0, 0}); });
    EXPECT_TRUE(wall->elementOverlapsInserts(insert->getId()));
    Arr<int> top;
    EXPECT_EQ(wall->getTopOrBottomFaces(true, &top), Err_Success);
    EXPECT_EQ(top.size(), 1);
    change([&] { wall->removeAllWallCutoutGSteps_(); });
    EXPECT_NEAR(volumeOf(wall), 100, 1e-9);
}

TEST_F(InsertCutTest, AnInfillClosesTheHoleOfADemolishedInsert) {
    ElementId phases[2];
    change([&] {
        for (ElementId& phase : phases)
            phase = addPhase(&doc);
        wall->setPhaseCreated_(phases[0]);
        insert = addInsert(InsertType::Door, wall, {5, 0, 0});
        insert->setPhaseCreated_(phases[0]);
    });
    EXPECT_FALSE(HostInfill::find(&doc, wall->getId(), insert->getId()));
    // Wall and door both date from the first phase. Once the door is demolished in the second, the
    // wall needs something in the hole from then on, and the infill appears by itself with that
    // phase as its own.
    change([&] { insert->setPhaseDemolished_(phases[1]); });
    const HostInfill* infill = HostInfill::find(&doc, wall->getId(), insert->getId());
    ASSERT_TRUE(infill);
    EXPECT_NEAR(volumeOf(infill), 10.5, 1e-9);
    EXPECT_EQ(infill->getCreatedPhaseId(), phases[1]);
    EXPECT_EQ(infill->getUltimostHost(), wall);
    const auto* side = asKindOf<Face>(infill->getGeometryFromId(infill->getFaceIdForInsert(0)));
    ASSERT_TRUE(side);
    EXPECT_NEAR(side->getArea(), 21, 1e-9);
    // The infill spans 3.5 to 6.5. The first pair of corners fits on it; the second reaches 7 and
    // so would lie partly on the wall. The foot lands at y = 0, the middle of the wall.
    const Arr<XYZ> inside{{4, 0, 1}, {6, 0, 6}}, across{{4, 0, 1}, {7, 0, 1}};
    XYZ point;
    EXPECT_EQ(infill->projectInsertPosition({5, 2, 1}, &point, nullptr, &inside), Err_Success);
    EXPECT_TRUE(vecAlmostEqual(point, {5, 0, 1}));
    EXPECT_NE(infill->projectInsertPosition({5, 2, 1}, &point, nullptr, &across), Err_Success);

    // The door is now centred at 19.5, so 2 of its 3 are inside the wall and the infill shrinks to
    // 2 * 7 * 0.5 = 7.
    change([&] { move(insert, {14.5, 0, 0}); });
    EXPECT_NEAR(volumeOf(infill), 7, 1e-9) << "it follows the insert, as far as the wall goes";
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    const Owner<ADocument> read = DocumentFile::open(file.path).document;
    EXPECT_NEAR(volumeOf(HostInfill::find(read.get(), wall->getId(), insert->getId())), 7, 1e-9);
    // An empty phase takes the demolition back, and the infill has to disappear with it. The undo
    // brings it back in its last size.
    change([&] { insert->setPhaseDemolished_(ElementId()); });
    EXPECT_FALSE(HostInfill::find(&doc, wall->getId(), insert->getId()));
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_NEAR(volumeOf(HostInfill::find(&doc, wall->getId(), insert->getId())), 7, 1e-9);
}

TEST_F(InsertCutTest, InvalidPositionsLengthsAndIndicesAreRefused) {
    const double nan = std::nan(""), far = 1e9;
    change([&] { insert = addInsert(InsertType::Door, wall, {5, 0, 0}); });
    change([&] {
        // A value that is not a number fails ordinary comparisons, so it needs its own round
        // besides the one that is too large. All the calls are made in one change, and the volume
        // at the end shows that the refused values left no trace.
        for (double bad : {nan, far}) {
            for (Element* element : std::initializer_list<Element*>{wall, insert})
                EXPECT_EQ(element->move(XYZ(bad, 0, 0).data(), nullptr), Err_InvalidInput);
            EXPECT_EQ(wall->setHeight(bad), Err_InvalidInput);
            EXPECT_EQ(wall->getCurveDriverForWrite()->setLineEnd(wall, 1, {bad, 0, 0}), Err_InvalidInput);
            // The structure is a copy. Changing its width does nothing to the type until it is
            // set, which is where it is refused.
            CompoundStructure layers = wall->getHostObjAttr()->getCompoundStructure();
            layers.getLayersForWrite()[0].m_width = bad;
            EXPECT_EQ(doc.getElementAs<HostObjAttr>(wallType)->setCompoundStructure(layers), Err_InvalidInput);
        }
        // The sides are 0 and 1. A wrong index gives -1 and a report, and the report has to be
        // claimed.
        EXPECT_EQ(wall->getSideFaceId(2, true), -1);
        EXPECT_TRUE(claimReport("no side of that index"));
        // The wall has no side joins, so 0 is already out of range. The answer is an empty join
        // together with a report.
        EXPECT_EQ(wall->getCurveDriver()->getSideJoinInfo(0).numElemsAtJoin(), 0);
        EXPECT_TRUE(claimReport("no side join of that index"));
    });
    EXPECT_NEAR(volumeOf(wall), 89.5, 1e-9);
}

TEST_F(InsertCutTest, HostsAndTheirCutsSurviveSaving) {
    Floor* floor = nullptr;
    ProfileRoof* roof = nullptr;
    change([&] {
        insert = addInsert(InsertType::Door, wall, {5, 0, 0});
        floor = Floor::create(&doc, wallType,
                              addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}));
        floor->setHeightAboveLevel(1);
        auto* profile = draw(new Sketch(&doc, addSketchPlane(addPlane(1, 0))->getId()));
        profile->addCurve(Owner<GCurve>(new GLine({0, 0, 9}, {20, 0, 9})));
        // The roof starts at -1 and ends at 2, so it is 3 long, and its volume is 20 * 3 * 0.5 =
        // 30.
        roof = ProfileRoof::create(&doc, wallType, profile, -1, 2);
    });
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    // The result owns the document, so it has to outlive the reference and the elements read from
    // it below.
    const DocumentFile::OpenResult opened = DocumentFile::open(file.path);
    ASSERT_TRUE(opened.document);
    const ADocument& read = *opened.document;
    const auto* readWall = read.getElementAs<VWall>(wall->getId());
    ASSERT_TRUE(findCut(readWall, insert));
    EXPECT_EQ(findCut(readWall, insert)->getId(), findCut(wall, insert)->getId());
    EXPECT_NEAR(volumeOf(readWall), 89.5, 1e-9);
    double height = 0;
    EXPECT_TRUE(read.getElementAs<Floor>(floor->getId())->getHeightAboveLevel(&height));
    EXPECT_EQ(height, 1);
    EXPECT_NEAR(volumeOf(read.getElement(floor->getId())), 50, 1e-9);
    EXPECT_NEAR(volumeOf(read.getElement(roof->getId())), 20 * 3 * 0.5, 1e-9);
}

// The area of a ring between two parallel lines at the given distances from its centre.
double areaOfRing(double inner, double outer, double from, double to) {
    // The area under a circle of this radius between its centre and x, where x must not exceed the
    // radius. The ring is the outer part minus the inner one. From -1.5 to 1.5 with radii 9.75 and
    // 10.25 this gives about 1.506, slightly more than the 1.5 of a straight wall.
    const auto half = [](double radius, double x) {
        return 0.5 * (x * std::sqrt(radius * radius - x * x) + radius * radius * std::asin(x / radius));
    };
    return half(outer, to) - half(outer, from) - half(inner, to) + half(inner, from);
}

TEST_F(InsertCutTest, RoundWallDoorCutsOnlyTheNearSide) {
    // Puts the door on the centre line at radius 10, with its y axis pointing outwards and its x
    // axis along the wall.
    const auto placeAt = [](double degrees) {
        const XYZ out(std::cos(degrees * M_PI / 180), std::sin(degrees * M_PI / 180), 0);
        return Trf(vecCross(out, {0, 0, 1}), out, {0, 0, 1}, 10 * out);
    };
    // The door stands at 12 degrees, so the spot straight across is at 192. The arcs of 200 and
    // 330 degrees have wall there, and it must stay whole; the one of 90 degrees does not reach
    // that far.
    for (double degrees : {90.0, 200.0, 330.0}) {
        SCOPED_TRACE(degrees);
        Insert* other = nullptr;
        change([&] {
            wall =
                makeNewWall(WallClass::Basic, &doc, GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 10, 0, degrees * M_PI / 180),
                            wallType, addLevel(0)->getId(), 10);
            insert = addInsert(InsertType::Door, wall, placeAt(12));
        });
        const double hole = 7 * areaOfRing(9.75, 10.25, -1.5, 1.5);
        EXPECT_NEAR(volumeOf(wall), degrees * M_PI / 180 * 10 * 0.5 * 10 - hole, 1e-4);
        const HostInfill* infill = nullptr;
        change([&] {
            infill = HostInfill::create(&doc, wall, insert->getId());
            // The second door stands 12 degrees before the end. For 200 degrees that is at 188,
            // nearly across from the first, and it must not count as overlapping. At 20 degrees
            // the two are about 1.4 apart along the wall, less than their width of 3.
            other = addInsert(InsertType::Door, wall, placeAt(degrees - 12));
        });
        EXPECT_NEAR(volumeOf(infill), hole, 1e-4);
        EXPECT_FALSE(wall->elementOverlapsInserts(insert->getId()));
        change([&] { other->setTrf(placeAt(20)); });
        EXPECT_TRUE(wall->elementOverlapsInserts(insert->getId()));
    }
}

TEST_F(InsertCutTest, DoorCutsAllAdjacentLeavesOfAWall) {
    VWall* leaves[3];
    change([&] {
        insert = addInsert(InsertType::Door, wall, {5, 0, 0});
        for (int i = 0; i < 3; ++i) {
            // The leaves are centred at 0.5, 1 and 1.5 and are 0.5 thick, so they touch one
            // another and the first wall.
            leaves[i] = addWall(0.5 * (i + 1));
            addCut(leaves[i], insert);
        }
    });
    const auto countCut = [&] {
        int count = 0;
        for (const VWall* leaf : leaves)
            count += std::fabs(volumeOf(leaf) - 89.5) < 1e-6;
        return count;
    };
    EXPECT_EQ(countCut(), 0) << "they hold the step, but are no hosts yet";
    change([&] { insert->setExtraHosts({leaves[0]->getId(), leaves[1]->getId(), leaves[2]->getId()}); });
    EXPECT_EQ(countCut(), 3);
    // The first leaf goes to 7.5, out of reach. The other two are still cut across the gap it
    // leaves, until the main wall moves away to -3 with its door.
    change([&] { move(leaves[0], {0, 7, 0}); });
    EXPECT_EQ(countCut(), 2) << "the others are still near: there is air in between";
    change([&] { move(wall, {0, -3, 0}); });
    EXPECT_EQ(countCut(), 0);
    // This leaf is far from the door. It is cut because it is listed as an explicit host and its
    // new step has the last flag set.
    change([&] { insert->setExplicitHosts({leaves[0]->getId()}); });
    change([&] { leaves[0]->getGeomStepsForWrite().addGStep(new WallCutoutGStep(leaves[0], insert->getId(), true)); });
    EXPECT_EQ(countCut(), 1) << "the user chose it, wherever it is";
}

TEST_F(InsertCutTest, ChangingATypesOpeningUpdatesTheWall) {
    change([&] { insert = addInsert(InsertType::Door, wall, {5, 0, 0}); });
    auto* type = static_cast<InsertType*>(insert->getSymbol());
    // Replaces the cut in the type, leaving the insert and the wall untouched, and works the width
    // back from the missing volume. The opening is 7 high in a wall 0.5 thick, so a width of 4
    // removes 14, and 14 / 3.5 is 4 again.
    const auto setWidth = [&](double width) {
        change([&] {
            type->clearCuts();
            type->addCut(InsertType::makeLoop(InsertType::Door, width, 7), {0, 1, 0}, -1);
        });
        return (100 - volumeOf(wall)) / 3.5;
    };
    EXPECT_NEAR(setWidth(4), 4, 1e-9);
    // Takes the solid out of the type, so that the opening has to come from the cuts alone.
    change([&] { type->getGeomStepsForWrite().removeGStep(type->getGeomSteps().firstBRepGStep()); });
    EXPECT_NEAR(setWidth(2), 2, 1e-9) << "a type without a solid, as a plain opening has";
}

TEST_F(InsertCutTest, InsertFindsItsHostFaceInsideItsOwnHole) {
    Floor* floor = nullptr;
    Roof* roof = nullptr;
    change([&] {
        const auto drawSquare = [&] {
            return addSketch(addSketchPlane(addLevel(0)), {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}});
        };
        floor = Floor::create(&doc, wallType, drawSquare());
        roof = Roof::create(&doc, wallType, drawSquare());
    });
    const Arr<XYZ> around{{4, 4, 3}, {6, 6, 3}}, overTheEdge{{4, 4, 3}, {11, 6, 3}};
    const XYZ at(5, 5, 0);
    for (HostObj* host : std::initializer_list<HostObj*>{floor, roof}) {
        // The floor lies below its sketch and has its top at 0. The roof is built upwards from the
        // sketch, so its top is at 0.5.
        const double top = host == floor ? 0 : 0.5;
        change([&] {
            insert = addInsert(InsertType::Shaft, host, at);
            EXPECT_EQ(insert->followFace(host, host->getFaceIdForInsert(0), {5, 5, top}), Err_Success);
        });
        // Makes sure that there really is a hole. The positions tried next, from 5 to 6, lie in or
        // near it, and the face has to be found there as if it were uncut.
        ASSERT_LT(volumeOf(host), 49);
        for (double x : {5.0, 5.5, 6.0}) {
            change([&] {
                EXPECT_EQ(insert->followFace(host, host->getFaceIdForInsert(0), {x, 5, top}), Err_Success) << x;
            });
            EXPECT_TRUE(vecAlmostEqual(insert->getTrf().getOrigin(), {x, 5, top}));
        }
        // The square ends at 10, so the face does not reach 11 and the insert cannot follow it
        // there.
        EXPECT_NE(insert->followFace(host, host->getFaceIdForInsert(0), {11, 5, top}), Err_Success);
        for (int side : {0, 1}) {
            // The corners are given at height 3, above both hosts, so what counts is their place
            // in plan. The square from 4 to 6 is accepted for both sides although it lies around
            // the hole, while a corner at 11 gives -1.
            EXPECT_NE(host->getFaceIdForInsert(side, &at, nullptr, &around), -1);
            EXPECT_EQ(host->getFaceIdForInsert(side, &at, nullptr, &overTheEdge), -1);
        }
        XYZ point;
        EXPECT_EQ(host->projectInsertPosition(at, &point, nullptr, &around), Err_Success);
        EXPECT_NE(host->projectInsertPosition(at, &point, nullptr, &overTheEdge), Err_Success);
    }
}

}  // namespace
