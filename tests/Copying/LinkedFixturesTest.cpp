// Lamps and sockets are copied from a linked building. Copies whose original has changed are listed, and can be updated
// with one click.
#include "Annora/IndependentTag.h"
#include "Annora/NoteGraphics.h"
#include "Annora/TagNote.h"
#include "Annora/TextNoteData.h"
#include "Authoring/FaceHostConverter.h"
#include "Ductory/ConnectorElem.h"
#include "Gathra/ElementGroup.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/EqualReferenceZone.h"
#include "Kernova/Dimensions/LinearDimString.h"
#include "Ostrel/Millimetres.h"
#include "Replico/BaseArray.h"
#include "Sectil/DPart.h"
#include "TovelDB/Connectors/ConnectorManager.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Helpers/DPartHelper.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Links/CopyWatchProperties.h"
#include "TovelDB/Links/WatchElem.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Project/DesignOptionRules.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/GStyleElem.h"
#include "tests/Copying/LinkedProject.h"
#include "tests/support/ColumnFamily.h"
#include "tests/support/OldDocument.h"
#include "tests/support/Phases.h"

namespace {

// Fixtures are copied from a linked building, watched in it or hosted on its faces, and must match
// it in place, rotation, type and phase. The tests furnish other, place it with addLink and work
// on it from doc with copy, watchElement or placeOnLinked. Later edits in other reach doc through
// reload, and getDifferences then lists what no longer fits, with an action to accept the state
// and often a second one to update the copy. Parts, tags and dimensions that refer to linked
// elements are tested in the same way.
struct LinkedFixturesTest : LinkedProject {};

TEST_F(LinkedFixturesTest, FixturesAreCopiedToTheSamePlace) {
    const FamilySymbol* type = other.addWallFixture("Lamp", OST_LightingFixtures, {-0.1, 0.15, 0}, {0.3, 0.35, 0.5});
    const FamilyInstance *first = other.placeIn(type, {4, 0, 3}, wall), *second = other.placeIn(type, {7, 0, 3}, wall);
    expectBox(first, {3.9, 0.15, 3}, {4.3, 0.35, 3.5});
    addLink(kQuarterTurn);
    const std::size_t numFamilies = count<Family>(), numStyles = count<GStyleElem>();
    // The quarter turn takes (x, y, z) to (100 - y, 50 + x, z + 2). So x from 3.9 to 4.3 becomes y
    // from 53.9 to 54.3, and y from 0.15 to 0.35 becomes x from 99.85 down to 99.65.
    expectBox(copy(first), {99.65, 53.9, 5}, {99.85, 54.3, 5.5});
    EXPECT_EQ(count<Family>(), numFamilies + 1);
    EXPECT_EQ(count<GStyleElem>(), numStyles);
    const FamilyInstance* copied = copy(second);
    expectBox(copied, {99.65, 56.9, 5}, {99.85, 57.3, 5.5});
    change([&] {  // copies without a host can't be repeated
        EXPECT_FALSE(BaseArray::create(&doc, {copied->getId()}, Trf::translation({0, 1, 0}), 2));
        EXPECT_FALSE(ElementGroup::create(&doc, {copied->getId()}, "Lamps"));
    });
    // The second lamp has the same type and reuses the family that came with the first.
    EXPECT_EQ(count<Family>(), numFamilies + 1);
}

TEST_F(LinkedFixturesTest, CopiedFixturesBelongToTheActiveOption) {
    const FamilySymbol* type = other.addWallFixture("Lamp", OST_LightingFixtures, {-0.1, 0.15, 0}, {0.3, 0.35, 0.5});
    const FamilyInstance *first = other.placeIn(type, {4, 0, 3}, wall), *second = other.placeIn(type, {7, 0, 3}, wall);
    addLink(kQuarterTurn);
    const DesignOption* option = nullptr;
    change([&] { option = draw(new DesignOptionSet(&doc, "Lights"))->addOption("Bright"); });
    // Sets the active option in a change of its own before copying. A failed copy gives
    // ElementId(1), since the default id is the expected answer for the main model and would hide
    // the failure.
    const auto copyInto = [&](ElementId active, const FamilyInstance* original) {
        change([&] { EXPECT_EQ(DesignOptionMgr::getOrCreate(&doc)->setActiveOption(active), Err_Success); });
        const FamilyInstance* copied = copy(original);
        EXPECT_TRUE(copied);
        return copied ? copied->getDesignOptionId() : ElementId(1);
    };
    EXPECT_EQ(copyInto(option->getId(), first), option->getId());
    // Uses the second lamp, because an original that already has a copy isn't copied again.
    EXPECT_EQ(copyInto(DesignOptionMgr::kMainModel, second), ElementId());
}

// On every kind of host, with all rotations and flips, copies must look like their originals.
TEST_F(LinkedFixturesTest, CopiedFixturesMatchTheirOriginals) {
    // Floor, ceiling and roof lie in the same place, at height 3, and each gets a sketch of its
    // own.
    SketchedHost* hosts[3] = {};
    other.change([&] {
        const ElementId layers = other.addLayers(0.2);
        const Level* upper = other.addLevel(3);
        const auto draw = [&](double z) {
            return other.addSketch(other.addSketchPlane(upper), {{0, 0, z}, {9, 0, z}, {9, 9, z}, {0, 9, z}});
        };
        hosts[0] = Floor::create(&other.doc, layers, draw(3));
        hosts[1] = Ceiling::create(&other.doc, layers, draw(3));
        hosts[2] = Roof::create(&other.doc, layers, draw(3));
        for (SketchedHost* host : hosts)
            host->setAssocLevelId_Internal(upper->getId());
    });
    const struct {
        const char* name;
        FamHost::FamilyHosts kind;
        const Element* host;
    } rows[] = {{"Free", FamHost::None, nullptr},
                {"Wall", FamHost::Wall, wall},
                {"Floor", FamHost::Floor, hosts[0]},
                {"Ceiling", FamHost::Ceiling, hosts[1]},
                {"Roof", FamHost::Roof, hosts[2]}};
    std::vector<FamilyInstance*> originals;
    for (const auto& row : rows) {
        const FamilySymbol* type = other.addFixture(row.name, row.kind);
        // The two bits of flips give all four combinations: 0 none, 1 flipX, 2 flipY, 3 both. The
        // x of 1, 3, 5 and 7 keeps the four apart.
        for (int flips = 0; flips < 4; ++flips) {
            XYZ at(1.0 + 2 * flips, row.host == wall ? 0 : 4, row.host == wall ? 1 : 3);
            FamilyInstance* original = row.host ? other.placeIn(type, at, row.host) : other.place(type, at);
            other.change([&] {
                if (flips & 1)
                    original->flipX();
                if (flips & 2)
                    original->flipY();
            });
            originals.push_back(original);
        }
    }
    addLink(Trf());
    const auto compare = [&](const char* link, const auto& getBox) {
        for (std::size_t i = 0; i < originals.size(); ++i) {
            // There are four originals per row, so i / 4 is the row and i % 4 the flips; i = 6 is
            // the wall fixture with flipY.
            SCOPED_TRACE(std::string(link) + rows[i / 4].name + " " + std::to_string(i % 4));
            const Outline box = getBox(boxOf(originals[i]));
            expectBox(copy(originals[i]), box.getMin(), box.getMax());
        }
    };
    compare("", [](const Outline& box) { return box; });
    // The same originals are copied a second time, through another placement that mirrors x: a
    // point at x = 3 lands at 17, and 2 higher. The ends of each box therefore change places in x.
    addLink(Trf({-1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {20, 0, 2}));
    compare("mirrored, ", [](const Outline& box) {
        const XYZ low = box.getMin(), high = box.getMax();
        return Outline({20 - high.x, low.y, low.z + 2}, {20 - low.x, high.y, high.z + 2});
    });
}

// Also tests families without a host that use a work plane, and families that were converted to face-based ones.
TEST_F(LinkedFixturesTest, FixturesCopiedFromFacesMatchTheirOriginals) {
    Floor* slab = nullptr;
    other.change([&] { slab = other.addSlab({0, 0, 0}, {9, 9, 0}, other.addLayers(0.2), other.floor); });
    Arr<int> top, bottom;
    // An error in either call ends the test here, before top[0] and bottom[0] are read.
    ASSERT_FALSE(slab->getTopOrBottomFaces(true, &top) || slab->getTopOrBottomFaces(false, &bottom));
    // The slab reaches down from z = 0 by its 0.2, so its bottom face is at -0.2. The direction on
    // the wall is diagonal, which a copy that can only stand upright would not match.
    const struct {
        const char* name;
        const HostObj* host;
        int face;
        XYZ at, direction;
    } rows[] = {{"wall", wall, wall->getSideFaceId(0, true), {4, 0.15, 1}, {1, 0, 1}},
                {"top", slab, top[0], {4, 4, 0}, {0, 1, 0}},
                {"bottom", slab, bottom[0], {4, 4, -0.2}, {0, 1, 0}}};
    std::vector<const FamilySymbol*> types{other.addSocketFamily()};
    // These families are made for a host and converted before anything is placed, so their
    // instances are set on a face like the socket's.
    for (const FamHost::FamilyHosts kind : {FamHost::Wall, FamHost::Floor, FamHost::Ceiling}) {
        types.push_back(other.addFixture(("Was " + std::to_string(kind)).c_str(), kind));
        other.change(
            [&] { FamilyUtils::convertFamilyToFaceHostBased(&other.doc, types.back()->getSymbolFamily()->getId()); });
    }
    std::vector<FamilyInstance*> originals;
    // The order of the loops decides the names used below: six originals per type and two per row.
    // For i = 15, that is type 2 and row 7 % 3 = 1, the top face, flipped.
    for (const FamilySymbol* type : types)
        for (const auto& row : rows)
            for (const bool isFlipped : {false, true}) {
                originals.push_back(other.placeOn(type, row.host, row.face, row.at, row.direction));
                ASSERT_TRUE(originals.back());
                if (isFlipped)
                    other.change([&] { originals.back()->flipX(); });
            }
    addLink(Trf());
    for (std::size_t i = 0; i < originals.size(); ++i) {
        SCOPED_TRACE(std::string(types[i / 6]->getFamilyName().c_str()) + " " + rows[i / 2 % 3].name);
        const Outline box = boxOf(originals[i]);
        expectBox(copy(originals[i]), box.getMin(), box.getMax());
    }
}

TEST_F(LinkedFixturesTest, CopyingKeepsExistingFamiliesOfTheSameName) {
    const FamilyInstance* original = other.placeIn(other.addSocket(), {4, 0, 1}, wall);
    VWall* own = nullptr;
    change([&] { own = addWall({0, 5, 0}, {9, 5, 0}, addLayers(0.3)); });
    // The local family has the name of the linked one but a narrower box, 0.2 wide and not 0.4, so
    // the box of the copy tells which family was used.
    const FamilySymbol* type = addInsertFamily("Socket", OST_ElectricalFixtures, {-0.1, 0, 0}, {0.1, 0, 0.1});
    const FamilyInstance* socket = placeIn(type, {3, 5, 1}, own);
    addLink(Trf());
    const FamilyInstance* copied = copy(original);
    expectBox(copied, {3.8, 0.15, 1}, {4.2, 0.35, 1.4});
    // The local socket must keep its type, and its family the host kind and the name; the family
    // that comes in takes another name.
    EXPECT_EQ(socket->getTypeId(), type->getId());
    EXPECT_EQ(type->getSymbolFamily()->getHostType(0), FamHost::Wall);
    EXPECT_EQ(type->getSymbolFamily()->getName(), AString("Socket"));
    EXPECT_FALSE(copied->getFamInstFamily()->getName() == AString("Socket"));
}

// The copy has no host, so types that need a wall are not available.
TEST_F(LinkedFixturesTest, CopiedFixturesOnlyUseTypesWithoutAHost) {
    const FamilyInstance* original = other.placeIn(other.addSocket(), {4, 0, 1}, wall);
    addLink(Trf());
    // One type needs a host, one has the wrong category and only the last fits. It has to be last,
    // because an original that has its copy isn't copied again.
    const FamilySymbol* const types[] = {
        addInsertFamily("Needs a wall", OST_ElectricalFixtures, {-0.1, 0, 0}, {0.1, 0, 0.1}),
        addFamily("Lamp", OST_LightingFixtures,
                  [&](Family*) {
                      addBlock({0, 0, 0}, {1, 1, 1});
                  }),
        addFamily("Box", OST_ElectricalFixtures, [&](Family*) {
            addBlock({0, 0, 0}, {1, 1, 1});
        })};
    const FixtureCopyWatchFunctionRegRec settings(OST_ElectricalFixtures);
    for (const FamilySymbol* type : types) {
        SCOPED_TRACE(type->getFamilyName().c_str());
        const std::size_t numBefore = count<FamilyInstance>();
        const bool isTaken = type == types[2];
        LinkedCopies copies;
        change([&] {
            EXPECT_EQ(chooseCopyType(&doc, properties, settings, original->getTypeId(), type->getId()),
                      isTaken ? Err_Success : Err_InvalidInput);
            // Enters the type directly, even after chooseCopyType has refused it, so copyFromLink
            // must check the stored type again. Otherwise the copy would be made with an
            // unsuitable type.
            properties->setCopyType(ForeignElemRef(original->getTypeId()), type->getId());  // its family was replaced
            copies = copyFromLink(&doc, properties, settings, {original->getId()});
        });
        EXPECT_EQ(copies.copies.size(), isTaken ? 1 : 0);
        EXPECT_EQ(copies.notCopied.size(), isTaken ? 0 : 1);
        EXPECT_EQ(count<FamilyInstance>(), numBefore + isTaken);
    }
}

TEST_F(LinkedFixturesTest, AnInitialDifferenceInRotationIsNotReported) {
    const auto addLamp = [](FixtureProject& building, const XYZ& at) {
        return building.place(building.addFixture("Lamp", FamHost::None), at);
    };
    const FamilyInstance* watched = addLamp(other, {4, 1, 0});
    FamilyInstance* lamp = addLamp(*this, {4, 1, 0});
    // The local lamp is a quarter turn away from the linked one before the watch begins. Watching
    // takes this as the agreed state, so only the 45 degrees added later are a difference.
    change([&] { rotateElements(&doc, {lamp->getId()}, GLine(XYZ(4, 1, 0), XYZ(4, 1, 1)), M_PI / 2); });
    addLink(Trf());
    const Pick pick = makeLinkedPick(placed->getId(), ForeignElemRef(watched->getId()));
    change([&] { EXPECT_EQ(watchElement(&doc, lamp->getId(), pick), Err_Success); });
    EXPECT_TRUE(getDifferences().empty());
    change([&] { rotateElements(&doc, {lamp->getId()}, GLine(XYZ(4, 1, 0), XYZ(4, 1, 1)), M_PI / 4); });
    EXPECT_EQ(getDifferences().size(), 1u);
}

TEST_F(LinkedFixturesTest, CopiedConnectorsMatchTheirOriginals) {
    // The family is drawn with the tools of other: the wall stands in for the later host, and the
    // three planes through the origin set the insertion point.
    const FamilySymbol* type = other.addFamily("Lamp", OST_LightingFixtures, [&](Family* family) {
        const VWall* place = other.addWall({-2, 0, 0}, {2, 0, 0}, other.addLayers(0.3));
        family->updateDummyRefIds({place->getId()});
        family->addDummyRefTypeId(FamHost::Wall);
        for (const int axis : {0, 1, 2})
            other.addPlane(axis, 0)->setDefinesOrigin(true);
        other.addBlock({-0.1, 0.15, 0.1}, {0.3, 0.25, 0.6});
        // The connector sits in the middle of the block's end face: x = 0.3, y halfway from 0.15
        // to 0.25, z halfway from 0.1 to 0.6.
        ConnectorElem::create(&other.doc, {0.3, 0.2, 0.35}, {1, 0, 0}, ConnectorDomainType::Electrical);
        // Has to come after the connector is created, or the family data would be computed without
        // it.
        ConnectorElem::computeAndSetFamilyData(family, family);
    });
    const FamilyInstance* lamp = other.placeIn(type, {4, 0, 1}, wall);
    addLink(Trf());
    XYZ due, is;
    lamp->getConnectorManager()->getAt(0)->getOrigin(&due);
    copy(lamp)->getConnectorManager()->getAt(0)->getOrigin(&is);
    EXPECT_TRUE(vecAlmostEqual(is, due)) << is.y << " and not " << due.y;
}

// Sockets in a wall of the linked building, copied with a type of the local project.
struct OwnSocketsTest : LinkedProject {
    FamilyInstance* original = other.placeIn(other.addSocket(), {4, 0, 1}, wall);

    // Chooses the local type first and copies afterwards, so that the copy is made with it and not
    // with the linked socket's family. The link is added here, which lets a test flip the original
    // beforehand.
    const FamilyInstance* copyAs(const FamilySymbol* own) {
        addLink(Trf());
        const FixtureCopyWatchFunctionRegRec settings(OST_ElectricalFixtures);
        change([&] {
            EXPECT_EQ(chooseCopyType(&doc, properties, settings, original->getTypeId(), own->getId()), Err_Success);
        });
        return copy(original);
    }
    // Expects exactly one difference, lets the copy follow with the second action and checks that
    // this one update settles everything. The ASSERT only leaves this helper, so the calling test
    // goes on after a failure.
    void letItFollow() {
        reload();
        const auto differences = getDifferences();
        ASSERT_EQ(differences.size(), 1u);
        change([&] { differences[0].actions[1]->execute(&doc, *differences[0].cell, differences[0].rule); });
        EXPECT_TRUE(getDifferences().empty());
    }
};

TEST_F(OwnSocketsTest, SocketsOnTheInnerSideStandUpright) {
    other.change([&] { original->flipX(), original->flipY(); });
    // The inner face is at y = -0.15. The socket reaches from there to -0.25 and still stands 0.4
    // high above z = 1, neither hanging nor lying.
    expectBox(copyAs(addSocketFamily()), {4, -0.25, 1}, {4.2, -0.15, 1.4});
}

TEST_F(OwnSocketsTest, MovingTheOriginalDoesNotFlipItsCopy) {
    // The block is off centre in x and y, so a flip shows in its box. Placed at (4, 0.15, 1) and
    // turned half round, x from 0 to 0.2 becomes 4 to 3.8, and y from -0.1 to 0 becomes 0.25 to
    // 0.15.
    const FamilyInstance* copied = copyAs(addFamily("Free", OST_ElectricalFixtures, [&](Family*) {
        addBlock({0, -0.1, 0}, {0.2, 0, 0.4});
    }));
    expectBox(copied, {3.8, 0.15, 1}, {4, 0.25, 1.4});
    other.change([&] { move(original, {1, 0, 0}); });
    letItFollow();
    // A copy that was flipped by the update would reach from 5 to 5.2.
    expectBox(copied, {4.8, 0.15, 1}, {5, 0.25, 1.4});
}

TEST_F(OwnSocketsTest, SocketsUpdatedToAnotherWallAreNotReportedAgain) {
    const VWall* across = other.addOuterWall({10, 0, 0}, {10, 10, 0});
    copyAs(addSocketFamily());
    // The new wall runs along y, so the copy has to turn as well as move; letItFollow fails if
    // either is still reported after the update.
    other.change([&] { original->changeHost(across->getId(), 5); });
    letItFollow();
}

TEST_F(OwnSocketsTest, SocketsFollowTheFaceOfAThinnerWall) {
    addLink(Trf());
    const FamilyInstance* copied = copy(original);
    // The copy has no host to follow, so it needs the update. The face goes from 0.15 to 0.05,
    // half of the new thickness, and the box with it.
    other.change([&] { Drawing::changeType(wall, other.addLayers(0.1)); });
    letItFollow();
    expectBox(copied, {3.8, 0.05, 1}, {4.2, 0.25, 1.4});
}

TEST_F(LinkedFixturesTest, CopiedFixturesTakeThePhasesOfTheirOriginals) {
    // Phase ids belong to one document and the phases are matched by name, so both buildings need
    // the same names.
    for (FurnishedProject* building : std::initializer_list<FurnishedProject*>{this, &other})
        building->change([&] {
            for (const char* name : {"Old", "New"})
                addPhase(&building->doc, name);
        });
    FamilyInstance* lamp = other.placeIn(other.addSocket(), {4, 0, 1}, wall);
    other.change([&] { lamp->setPhaseCreated_(AllProjectPhases::get(&other.doc)->getPhaseIds()[0]); });
    other.change([&] { lamp->setPhaseDemolished_(AllProjectPhases::getLastPhaseId(&other.doc)); });
    addLink(Trf());
    const FamilyInstance* copied = copy(lamp);
    EXPECT_EQ(copied->getCreatedPhaseId(), AllProjectPhases::get(&doc)->getPhaseIds()[0]);
    EXPECT_EQ(copied->getDemolishedPhaseId(), AllProjectPhases::getLastPhaseId(&doc));
}

TEST_F(LinkedFixturesTest, CopiedFixturesFollowTheirOriginalToAnotherWall) {
    FamilyInstance* original = other.placeIn(other.addSocket(), {4, 0, 1}, wall);
    const VWall* across = other.addOuterWall({10, 0, 0}, {10, 10, 0});
    addLink(Trf());
    FamilyInstance* copied = copy(original);
    const int numSteps = doc.getTransactions().getNumUndoSteps();
    EXPECT_TRUE(getDifferences().empty());
    EXPECT_EQ(doc.getTransactions().getNumUndoSteps(), numSteps);  // querying the differences changes nothing
    other.change([&] { original->changeHost(across->getId(), 5); });
    // The link is placed without a shift, so this box is also where the copy has to go.
    const Outline there = boxOf(original);
    reload();
    auto differences = getDifferences();
    ASSERT_EQ(differences.size(), 1u);
    EXPECT_EQ(differences[0].copyId, copied->getId());
    EXPECT_EQ(differences[0].message, AString("The original or its copy has moved."));

    // Nothing is reported for a link that can't be read.
    whileAway([&] { EXPECT_TRUE(getDifferences().empty()); });
    // The absence of the link must not count as acceptance: the same difference is back once the
    // file is.
    differences = getDifferences();
    ASSERT_EQ(differences.size(), 1u);

    ASSERT_EQ(differences[0].actions.size(), 2);
    change([&] {
        EXPECT_EQ(differences[0].actions[1]->execute(&doc, *differences[0].cell, differences[0].rule), Err_Success);
    });
    expectBox(copied, there.getMin(), there.getMax());
    EXPECT_TRUE(getDifferences().empty());
    ASSERT_TRUE(doc.getTransactions().undo());
    ASSERT_TRUE(doc.getTransactions().undo());
    // Neither of the two undone steps is the copying itself: the copy is still there, back in its
    // first place, and differs again.
    expectBox(copied, {3.8, 0.15, 1}, {4.2, 0.35, 1.4});
    EXPECT_EQ(getDifferences().size(), 1u);
    change([&] { doc.deleteElementAndChildren(placed->getId()); });
    EXPECT_EQ(count<WatchElem>(), 0u);
}

TEST_F(LinkedFixturesTest, RetypedOrDeletedOriginalsAreReported) {
    const FamilySymbol* type = other.addSocket();
    FamilySymbol* larger = nullptr;
    other.change([&] {
        larger = other.draw(type->getSymbolFamily()->createSymbol());
        larger->setName("Larger");
        larger->setActive(true, &other.doc);
    });
    FamilyInstance* original = other.placeIn(type, {4, 0, 1}, wall);
    addLink(Trf());
    FamilyInstance* copied = copy(original);
    other.change([&] { Drawing::changeType(original, larger->getId()); });
    reload();
    auto differences = getDifferences();
    ASSERT_EQ(differences.size(), 1u);
    EXPECT_EQ(differences[0].message, AString("The type has changed."));
    // getCopyType gives the local counterpart of the larger type, although nothing has been copied
    // with it yet. Changing the type by hand settles the difference just as an action would.
    change([&] { Drawing::changeType(copied, properties->getCopyType(ForeignElemRef(larger->getId()))); });
    EXPECT_TRUE(getDifferences().empty());

    // The original is demolished in a phase that has the same name here.
    for (FurnishedProject* building : std::initializer_list<FurnishedProject*>{this, &other})
        building->change([&] {
            for (const char* name : {"Old", "New"})
                addPhase(&building->doc, name);
        });
    other.change([&] { original->setPhaseDemolished_(AllProjectPhases::getLastPhaseId(&other.doc)); });
    reload();
    differences = getDifferences();
    ASSERT_EQ(differences.size(), 1u);
    EXPECT_EQ(differences[0].message, AString("The phase in which the original is demolished has changed."));
    change([&] { copied->setPhaseDemolished_(AllProjectPhases::getLastPhaseId(&doc)); });
    EXPECT_TRUE(getDifferences().empty());
    change([&] { copied->setPhaseDemolished_(ElementId()); });
    differences = getDifferences();
    ASSERT_EQ(differences.size(), 1u);
    change([&] {
        EXPECT_EQ(differences[0].actions[0]->execute(&doc, *differences[0].cell, differences[0].rule), Err_Success);
    });
    EXPECT_TRUE(getDifferences().empty());

    other.change([&] { other.doc.deleteElementAndChildren(original->getId()); });
    reload();
    differences = getDifferences();
    ASSERT_EQ(differences.size(), 1u);
    EXPECT_EQ(differences[0].message, AString("The original is no longer in the linked document."));
    change([&] { doc.deleteElementAndChildren(copied->getId()); });
    EXPECT_TRUE(getDifferences().empty());
}

// Older rules stored a pick of the original and the family origins, but not the last seen state.
TEST_F(LinkedFixturesTest, CopiesFromOldFilesAreNotReportedAsChanged) {
    const FamilyInstance* original = other.placeIn(other.addSocket(), {4, 0, 1}, wall);
    addLink(Trf());
    const FamilyInstance* copied = copy(original);
    const ElementId watch = doc.getElementTable().getIds(WatchElem::s_GetARunTimeClass())[0];
    OldDocument old(doc, OldDocument::kLastNumber);
    FileDamage::rewrite(old.file.path, watch, [&](std::string text) {
        // Replaces the value of the first field called name that follows the quoted word after.
        // The 3 added to the length of name covers its two quotes and the colon. Both words must
        // occur in the text.
        const auto replace = [&](const std::string& after, const std::string& name, const std::string& value) {
            const size_t at = text.find("\"" + name + "\":", text.find("\"" + after + "\"")) + name.size() + 3;
            // An array contains commas itself, so the search for the end starts at its closing
            // bracket. In [1,2,3], it is the comma after the bracket that ends the value, not the
            // one after the 1.
            text.replace(at, text.find_first_of(",}", text[at] == '[' ? text.find(']', at) : at) - at, value);
        };
        for (const char* rule : {"MaintainFixturePositionRule", "MaintainFixturePhaseRule", "MaintainFixtureTypeRule"})
            replace(rule, "@v", "3");
        replace("MaintainFixtureTypeRule", "m_storedChildTypeId", "-1");
        // Writes the present place of the instance into both fields, the stored and the accepted
        // one, so that the old rule holds no difference of its own.
        const auto setPlace = [&](const FamilyInstance* instance, const char* stored, const char* accepted) {
            XYZ at;
            instance->getInstanceOrigin(&at, true);
            char place[100];
            // With 17 digits, reading the text gives back exactly the same double. Three such
            // numbers with brackets and commas fit into 100 characters.
            std::snprintf(place, sizeof place, "[%.17g,%.17g,%.17g]", at.x, at.y, at.z);
            replace("MaintainFixturePositionRule", stored, place);
            replace("MaintainFixturePositionRule", accepted, place);
        };
        setPlace(original, "m_storedBasePos", "m_origBasePos");
        setPlace(copied, "m_storedChildPos", "m_origChildPos");
        // Fills in the ids of the link and the original, in this order, for the present and the
        // older form of the same pick.
        const auto say = [&](const char* format) {
            const int link = properties->getLinkInstanceId().getInt(), there = original->getId().getInt();
            return std::string(AString::format(format, link, there).c_str());
        };
        const std::string now = say("\"m_watchedId\":[%d,%d]");
        // If the present form were not found, replace would throw, so the test can't pass with the
        // pick left as it was.
        text.replace(text.find(now), now.size(),
                     say("\"m_watched\":{\"@v\":1,\"m_elementIds\":[%d],"
                         "\"m_foreign\":[{\"@v\":1,\"m_elementIds\":[%d]}]}"));
        return text;
    });
    ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    EXPECT_EQ(opened->getElementAs<WatchElem>(watch)->getWatchedPick(),
              makeLinkedPick(properties->getLinkInstanceId(), ForeignElemRef(original->getId())));
    World::changeIn(opened, [&] { EXPECT_TRUE(findWatchedDifferences(opened).empty()); });
}

TEST_F(LinkedFixturesTest, ColumnsCanFollowLinkedColumns) {
    const auto addColumn = [](FurnishedProject& building, const XYZ& at) {
        const FamilySymbol* type = ColumnFamily().load(&building.doc);
        FamilyInstance* column = nullptr;
        building.change(
            [&] { column = ColumnFamily::place(&building, type, at, building.floor, building.addLevel(3)); });
        return column;
    };
    // The quarter turn takes (4, 1, 0) to (99, 54, 2), so the column is 0.5 beside and 2 below the
    // watched one. This offset is accepted when the watch begins.
    FamilyInstance *watched = addColumn(other, {4, 1, 0}), *column = addColumn(*this, {99.5, 54, 0});
    addLink(kQuarterTurn);
    const Pick pick = makeLinkedPick(properties->getLinkInstanceId(), ForeignElemRef(watched->getId()));
    change([&] { EXPECT_EQ(watchElement(&doc, column->getId(), pick), Err_Success); });
    EXPECT_TRUE(getDifferences().empty());
    const XYZ before = column->getTrf().getOrigin();
    other.change([&] { move(watched, {2, -1, 0}); });
    reload();
    const auto differences = getDifferences();
    ASSERT_EQ(differences.size(), 1u);
    ASSERT_EQ(differences[0].actions.size(), 2);
    change([&] { differences[0].actions[1]->execute(&doc, *differences[0].cell, differences[0].rule); });
    // A shift of (2, -1) in the linked building is (1, 2) here. The column moves by this shift and
    // keeps its offset of 0.5; it does not jump onto the watched one.
    EXPECT_TRUE(vecAlmostEqual(column->getTrf().getOrigin() - before, {1, 2, 0}, 1e-6));
    EXPECT_TRUE(getDifferences().empty());
}

TEST_F(LinkedFixturesTest, LampsCanBeHostedOnLinkedCeilings) {
    Ceiling* ceiling = nullptr;
    other.change([&] {
        ceiling = Ceiling::create(
            &other.doc, other.addLayers(0.2),
            other.addSketch(other.addSketchPlane(other.addLevel(3)), {{0, 0, 3}, {9, 0, 3}, {9, 9, 3}, {0, 9, 3}}));
    });
    Arr<int> faces;
    ASSERT_EQ(ceiling->getTopOrBottomFaces(false, &faces), Err_Success);
    Plane below;
    // The height of the lower face is read from its plane, so the numbers below don't depend on
    // how the layers lie around z = 3.
    ASSERT_EQ(ceiling->getPlaneFromGeomRef(ceiling->getGeomRefForGeomTag(faces[0]), &below, nullptr), Err_Success);
    const FamilySymbol* type = addFixture("Lamp", FamHost::Ceiling);
    change([&] { FamilyUtils::convertFamilyToFaceHostBased(&doc, type->getSymbolFamily()->getId()); });
    addLink(kQuarterTurn);
    // (4, 5) in the linked building is (100 - 5, 50 + 4) here, 2 higher. The direction (0, -1, 0)
    // becomes (1, 0, 0), so the lamp's box is not turned in doc.
    const XYZ at(95, 54, below.getOrigin().z + 2);
    FamilyInstance* lamp = placeOnLinked(type, ceiling, faces[0], {4, 5, below.getOrigin().z}, {0, -1, 0});
    ASSERT_TRUE(lamp);
    expectAt(lamp, at);
    claimReport("no DBView that can own RefPlane");
    expectBox(lamp, at + XYZ(-0.1, 0.15, 0.1), at + XYZ(0.3, 0.25, 0.6));
    EXPECT_TRUE(getDifferences().empty());
    // A hosted lamp must follow the link by itself, without an update. The link is still raised
    // afterwards, hence the 0.5 in the heights below.
    changeAndBack(
        [&] {
            move(placed, {0, 0, 0.5});
        },
        [&](const ADocument& document, bool isChanged) {
            expectAt(in(document, lamp), at + XYZ(0, 0, isChanged ? 0.5 : 0));
        });
    Arr<ElementId> pasted;
    ASSERT_EQ(copyToClipboard(&doc, nullptr, {lamp->getId()}), Err_Success);
    PasteOptions beside;
    beside.trf = Trf::translation({1, 0, 0});
    ASSERT_EQ(change([&] { return pasteFromClipboard(&doc, nullptr, beside, &pasted); }), Err_Success);
    clearClipboards();
    const FamilyInstance* second = nullptr;
    for (const ElementId id : pasted)
        if (const auto* found = doc.getElementAs<FamilyInstance>(id))
            second = found;
    ASSERT_TRUE(second);
    expectAt(second, at + XYZ(1, 0, 0.5));
    change([&] { move(placed, {0, 0, 0.5}); });
    expectAt(second, at + XYZ(1, 0, 1));
    change([&] { move(placed, {0, 0, -0.5}); });
    // While the linked file is missing, the components stay in place and keep their references.
    whileAway([&] {
        // Marks everything as touched, so that the lamps are computed again while their host can't
        // be found.
        change([&] { markAllAtomsTouched(&doc); });
        expectAt(second, at + XYZ(1, 0, 0.5));
    });
    other.change([&] { other.doc.deleteElementAndChildren(ceiling->getId()); });
    reload();
    // Without its ceiling the lamp stays where it was last and is listed, along with the pasted
    // one.
    expectAt(lamp, at + XYZ(0, 0, 0.5));
    const auto differences = getDifferences();
    ASSERT_EQ(differences.size(), 2u);
    EXPECT_EQ(differences[0].copyId, lamp->getId());
    EXPECT_EQ(differences[1].copyId, second->getId());
    // Older projects lack the cell that monitors the host.
    change([&] { lamp->removeCell(lamp->getCells().getUniqueCell<MonitorRelationshipCell>()); });
    OldDocument old(doc, 2402);
    ADocument* opened = old.open();
    ASSERT_TRUE(opened);
    World::changeIn(opened, [&] { EXPECT_EQ(findWatchedDifferences(opened).size(), 2u); });
}

// Kerbs are placed along a line on the face, with directions in its plane.
TEST_F(LinkedFixturesTest, LinkedFacesAcceptLinesAndDirectionsInTheirPlane) {
    addLink(kQuarterTurn);
    const Pick face = pickThere(wall, wall->getSideFaceId(0, true));
    // This is (4, 0.15, 1) in the linked building, a point on the wall's face. The normal of the
    // face is along x here, so y and z are accepted and x is refused.
    const XYZ at(99.85, 54, 3);
    for (const auto& [direction, isTaken] :
         {std::pair(XYZ(0, 1, 0), true), {XYZ(0, 0, 1), true}, {XYZ(1, 0, 0), false}}) {
        const GLine line(at, at + direction);
        EXPECT_EQ(FreeInstCreator::isLineValidForLineBasedInstanceOnFace(&doc, face, &line), isTaken);
        EXPECT_EQ(FreeInstCreator::isRefDirValidForPointBasedInstanceOnFace(&doc, face, at, direction), isTaken);
    }
}

// As on a local curved wall, the sockets follow both the wall and the link.
TEST_F(LinkedFixturesTest, SocketsFollowLinkedRoundWalls) {
    VWall* round = nullptr;
    other.change([&] {
        round = makeNewWall(WallClass::Basic, &other.doc, GArc({20, 0, 0}, {1, 0, 0}, {0, 1, 0}, 5, 0, 2),
                            other.addLayers(0.3), other.floor->getId(), 4);
    });
    const int face = round->getSideFaceId(0, true);
    // The arc has radius 5 and runs from angle 0 to 2. The outer face is half of 0.3 farther out,
    // so 5.15 at angle 1 is a point in the middle of its length.
    const XYZ at(20 + 5.15 * std::cos(1.0), 5.15 * std::sin(1.0), 2), up(0, 0, 1);
    // A socket on the same face inside the linked building serves as the measure: the one in doc
    // must be this one, moved by the link.
    FamilyInstance* like = other.placeOn(other.addSocketFamily(), round, face, at, up);
    ASSERT_TRUE(like);
    addLink(kQuarterTurn);
    FamilyInstance* socket = placeOnLinked(addSocketFamily(), round, face, at, up);
    ASSERT_TRUE(socket);
    const auto expectAlike = [&](const ADocument& document, const Trf& link) {
        EXPECT_TRUE(in(document, socket)->getTrf().isEqual(link * like->getTrf(), 1e-6));
    };
    expectAlike(doc, placed->getTrf());
    EXPECT_TRUE(getDifferences().empty());
    const Trf before = placed->getTrf();
    changeAndBack(
        [&] {
            move(placed, {0, 1, 0.5});
        },
        [&](const ADocument& document, bool isChanged) {
            // The translation is multiplied from the left, since the link was moved in the
            // coordinates of doc and not in its own.
            expectAlike(document, isChanged ? Trf::translation({0, 1, 0.5}) * before : before);
        });
    other.change([&] { move(round, {1, 2, 0}); });
    reload();
    expectAlike(doc, placed->getTrf());

    whileAway([&] {
        expectAlike(doc, placed->getTrf());
        // Without the file the face can't be resolved, so the change fails, leaves its report and
        // must not shift the socket.
        EXPECT_NE(change([&] { move(socket, {0, 0, 0.5}); }), Err_Success);
        EXPECT_TRUE(claimReport("Can't convert GeomRef to Pick"));
        expectAlike(doc, placed->getTrf());
    });
    const Trf last = socket->getTrf();
    other.change([&] { other.doc.deleteElementAndChildren(round->getId()); });
    reload();
    EXPECT_TRUE(socket->getTrf().isEqual(last, 1e-9));
    EXPECT_EQ(getDifferences().size(), 1u);
    change([&] { socket->setWorkPlaneId(&doc, addSketchPlane(floor)->getId()); });  // no longer hosted on the wall
    EXPECT_TRUE(getDifferences().empty());
}

TEST_F(LinkedFixturesTest, PartsCanBeCreatedFromLinkedElements) {
    FamilyInstance* bench = other.place(other.addBench(OST_GenericModel), {4, 1, 0});
    addLink(kQuarterTurn);
    // The pair of link and foreign id names the bench for the local document; the bench pointer
    // itself belongs to other.
    const HostOrLinkElementId source(properties->getLinkInstanceId(), ForeignElemRef(bench->getId()));
    ASSERT_TRUE(DPartHelper::canCreateParts(&doc, source));
    change([&] { DPartHelper::createHelper(bench)->createPartMaker_(&doc, source); });
    // The bench is 2 long in x, 1 deep and 0.5 high. Turned, it reaches from 98 to 99 in x and
    // from 54 to 56 in y, so low is {98, 54, 2}.
    const auto check = [](const ADocument& document, const XYZ& low) {
        const std::vector<ElementId> parts = document.getElementTable().getIds(DPart::s_GetARunTimeClass());
        ASSERT_EQ(parts.size(), 1u);
        expectBox(document.getElement(parts[0]), low, low + XYZ(1, 2, 0.5));
    };
    check(doc, {98, 54, 2});
    check(*reopen(), {98, 54, 2});
    change([&] { move(placed, {0, 0, 1}); });
    check(doc, {98, 54, 3});
    other.change([&] { move(bench, {1, 0, 0}); });
    reload();
    check(doc, {98, 55, 3});
}

TEST_F(LinkedFixturesTest, TagsCanPointToLinkedElements) {
    FamilyInstance* bench = other.place(other.addBench(OST_Furniture), {4, 1, 0});
    // The value is stored on the bench in the linked document but read for a tag whose format
    // comes from a family of doc.
    other.change([&] { bench->addParamDouble(FURNITURE_WIDTH, 1200 * kMm); });
    const FamilySymbol* tagType = addFamily("Tag", OST_WindowTags, [&](Family*) {
        ParamFormatting width;
        width.m_paramId = FURNITURE_WIDTH;
        draw(new TagNote(&doc))->setParamFormattingArr({width});
    });
    addLink(kQuarterTurn);
    const HostOrLinkElementId tagged(placed->getId(), ForeignElemRef(bench->getId()));
    IndependentTag* tag = nullptr;
    change([&] {
        const auto* plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
        tag = draw(new IndependentTag(&doc, plan->getId(), tagged, {90, 50, 0}, true, 0, tagType->getId()));
    });
    AString text;
    TagFormatting::formatTagText(&doc, tagged, tagType->getTagNotes()[0]->getParamFormattingArr(), &text);
    EXPECT_EQ(text, "1200 mm");
    const auto expectEnd = [&](double x, double y) {
        const XYZ end = tag->getLeader()->getEnd();
        EXPECT_TRUE(vecAlmostEqual({end.x, end.y, 0}, {x, y, 0})) << end.x << ' ' << end.y;
    };
    // The names are those of the linked document.
    ParamFormatting level;
    level.m_paramId = FAMILY_LEVEL_PARAM;
    Level* there = other.doc.getElementAs<Level>(bench->getAssocLevelId());
    other.change([&] { there->setDatumName("Their floor"); });
    reload();
    TagFormatting::formatTagText(&doc, tagged, {level}, &text);
    EXPECT_EQ(text, "Their floor");
    // The leader ends in the middle of the bench, which covers 98 to 99 in x and 54 to 56 in y.
    expectEnd(98.5, 55);
    change([&] { move(placed, {1, 0, 0}); });
    expectEnd(99.5, 55);
    other.change([&] { move(bench, {1, 0, 0}); });
    reload();
    expectEnd(99.5, 56);
}

// This also works if the project was not yet saved when the file was linked.
TEST_F(LinkedFixturesTest, LinkedFilesAreFoundNextToTheirProject) {
    addLink(Trf());
    const TempFile elsewhere;
    const AString path = (elsewhere.folder + "/project").c_str();
    ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    // The linked file leaves the path under which it was linked, so it can only be found in the
    // folder of the saved project.
    std::filesystem::rename(other.file.path, elsewhere.path);
    const Owner<ADocument> opened = DocumentFile::open(path).document;
    EXPECT_TRUE(opened->getElementAs<TvlLinkSymbol>(link->getId())->getOtherADoc());
}

// Each component counts separately, although all belong to the same link.
TEST_F(LinkedFixturesTest, EqualSpacingWorksForLinkedComponents) {
    const FamilySymbol* type = other.addBench(OST_Furniture);
    const FamilyInstance* benches[] = {other.place(type, {4, 1, 0}), other.place(type, {8, 1, 0})};
    const FamilySymbol* tagType = addFamily("Tag", OST_WindowTags, [&](Family*) { draw(new TagNote(&doc)); });
    addLink(Trf());
    Arr<HostOrLinkElementId> ids;
    OwnerArr<SegInPlaneRef> refs;
    for (const FamilyInstance* bench : benches) {
        ids.append(HostOrLinkElementId(properties->getLinkInstanceId(), ForeignElemRef(bench->getId())));
        // Both references share the id of the link and differ only in the bench behind it.
        refs.append(Owner<SegInPlaneRef>(
            new GeomSegInPlaneRef(makeLinkedGeomRef(ids.back().hostId(), GeomRef(bench->getId())))));
    }
    Arr<EqualReferenceZone> zones;
    change([&] {
        // The dimension is needed only for the question and is deleted within the same change.
        const auto* row = draw(new LinearDimString(&doc, std::move(refs), {1, 0, 0}, {0, 0, 1}, {}));
        EXPECT_EQ(DLLAccess_Tarnhold::getInstance()->getEqualReferenceZones(
                      evaluator, &doc, nullptr, tagType->getId(), ids, HostOrLinkElementId(row->getId()), &zones),
                  Err_Success);
        doc.deleteElementAndChildren(row->getId());
    });
    ASSERT_EQ(zones.size(), 1);
    EXPECT_EQ(zones[0].numVisibleEnds, 2);
}

}  // namespace
