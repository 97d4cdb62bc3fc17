// How inserts interact with walls next to their own, and with infills of former holes.
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Datums/Grid.h"
#include "Pictal/GArc.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Search/ElemIter.h"
#include "TovelDB/Transactions/ADocWarnings.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/HostInfill.h"
#include "Wallix/InsertHosts.h"
#include "Wallix/VWall.h"
#include "Wallix/WallCutoutGStep.h"
#include "tests/Kernova/World.h"
#include "tests/Wallix/Inserts.h"
#include "tests/support/Phases.h"

#include <cmath>

namespace {

// Each test starts from one wall, 0.5 thick and 10 high, that runs along the x axis from 0 to 10
// on a level at elevation 0. The numbers in the tests below follow from these sizes.
struct InsertHostsTest : World {
    ElementId wallType, level;
    VWall* wall = nullptr;

    InsertHostsTest() {
        change([&] {
            wallType = draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior))->getId();
            level = addLevel(0)->getId();
            wall = addWall({0, 0, 0}, {10, 0, 0});
        });
    }
    VWall* addWall(const XYZ& start, const XYZ& end, double height = 10) {
        return makeNewWall(WallClass::Basic, &doc, GLine(start, end), wallType, level, height);
    }
    // Each call draws a type of its own, so the size of one door never affects another. The door's
    // origin is the middle of its sill: at x = 5 with the default width of 3, it takes up 3.5 to
    // 6.5. The host is cut by a step in its own list, which refers to the door by id, so the door
    // must be drawn first.
    Insert* addDoor(VWall* host, const XYZ& at, double width = 3, double height = 7) {
        const ElementId type = draw(new InsertType(&doc, InsertType::Door, width, height))->getId();
        auto* door = draw(new Insert(&doc, type, host->getId()));
        door->setTrf(Trf::translation(at));
        addCut(host, door);
        return door;
    }
    // Takes any element as host, because an infill is cut by the same kind of step as a wall.
    static void addCut(Element* host, const Insert* door) {
        host->getGeomStepsForWrite().addGStep(new WallCutoutGStep(host, door->getId(), false));
    }
};

TEST_F(InsertHostsTest, InsertOverlapWithWallsIsClassified) {
    enum { Apart, Overlaps, Within };
    VWall *next = nullptr, *round = nullptr;
    change([&] {
        next = addWall({20, 0, 0}, {10, 0, 0}, 6);  // it has the opposite direction
        round = makeNewWall(WallClass::Basic, &doc, GArc({0, 40, 0}, {1, 0, 0}, {0, 1, 0}, 10, 0, M_PI), wallType,
                            level, 10);
    });
    // The door is 3 wide and 7 high. At x = 8.5 it spans 7 to 10 and ends flush with the wall,
    // which still counts as within and does not reach the next wall. At x = 9 it spans 7.5 to 10.5
    // and overlaps both. At x = 15 it lies along the next wall but is higher than its 6, so it is
    // not within. Raised to 7 there, it starts above that wall, and raised to 5 in the first wall
    // it ends at 12, above the top at 10. The last row is the crown of the arc, 10 above its
    // centre at y = 40.
    const struct {
        XYZ at;
        int inWall, inNext, inRound;
    } cases[] = {
        {{5, 0, 0}, Within, Apart, Apart},      {{8.5, 0, 0}, Within, Apart, Apart},
        {{9, 0, 0}, Overlaps, Overlaps, Apart}, {{15, 0, 0}, Apart, Overlaps, Apart},
        {{15, 0, 7}, Apart, Apart, Apart},      {{5, 9, 0}, Apart, Apart, Apart},
        {{5, 0, 5}, Overlaps, Apart, Apart},    {{0, 50, 1}, Apart, Apart, Within},
    };
    Insert* door = nullptr;
    change([&] { door = addDoor(wall, {5, 0, 0}); });
    for (const auto& row : cases) {
        SCOPED_TRACE(testing::Message() << row.at.x << " " << row.at.y << " " << row.at.z);
        change([&] { door->setTrf(Trf::translation(row.at)); });
        // The first pair spells out its type because the element type of the list is deduced from
        // it; the bare braces after it could not supply one.
        for (const auto& [host, expected] : {std::pair(wall, row.inWall), {next, row.inNext}, {round, row.inRound}}) {
            // An insert within a wall overlaps it too, so Within expects true from both functions.
            EXPECT_EQ(instanceOverlapsWall(door, host), expected != Apart);
            EXPECT_EQ(instanceWithinWall(door, host), expected == Within);
        }
    }
}

TEST_F(InsertHostsTest, InsertKeepsItsPositionOnASimilarWall) {
    VWall *back = nullptr, *lower = nullptr, *across = nullptr;
    change([&] {
        back = addWall({20, 0, 0}, {10, 0, 0});
        lower = addWall({10, 0, 0}, {20, 0, 0}, 6);
        across = addWall({0, 0, 0}, {0, 10, 0});
    });
    // The opposite direction does not prevent similarity, but a height of 6 instead of 10 does,
    // and so does a different line.
    EXPECT_TRUE(hostsAreSimilar(wall, back));
    EXPECT_FALSE(hostsAreSimilar(wall, lower));
    EXPECT_FALSE(hostsAreSimilar(wall, across));
    for (const VWall* other : {back, lower}) {
        // Starts as the opposite of the value expected below, so the check fails if the call
        // leaves the flag alone.
        bool reversed = other == lower;
        // The point at 0.9 of the wall is (9, 0, 0), which lies one unit outside both other walls:
        // 11 from the start of the reversed one, whose length is 10, and one before the start of
        // the lower one. The parameter must therefore not be clamped to the curve's ends.
        const double param = findEquivInsertParam(wall, wall->getCurve()->rawParam(0.9), other, &reversed);
        EXPECT_TRUE(vecAlmostEqual(other->getCurve()->getPoint(param, false), {9, 0, 0}));
        EXPECT_EQ(reversed, other == back);
    }
}

TEST_F(InsertHostsTest, NewDoorCutsTheInfillOfAnOldOne) {
    ElementId phases[2];
    Insert *old = nullptr, *added = nullptr;
    HostInfill* infill = nullptr;
    change([&] {
        for (ElementId& phase : phases)
            phase = addPhase(&doc);
        // The old door exists from the first phase and is demolished in the second, which leaves a
        // hole to fill. Both phases must be set before the infill is checked for, and the infill
        // must exist before it can be looked up.
        old = addDoor(wall, {3, 0, 0});
        old->setPhaseCreated_(phases[0]);
        old->setPhaseDemolished_(phases[1]);
        checkAddRemoveInfillDoIfNeeded(wall, old, &doc);
        infill = HostInfill::find(&doc, wall->getId(), old->getId());
        added = addDoor(wall, {5, 0, 0});
    });
    // Starts with an empty set each time, so the result depends only on where the new door is now.
    const auto findInfills = [&] {
        kvo::Set<ElementId> hosts;
        addInfillToInsertHostsIfNeeded(wall, added, &hosts);
        return hosts;
    };
    EXPECT_EQ(findInfills(), kvo::Set<ElementId>{infill->getId()});
    // The infill is entered on both sides: as an extra host of the door and through a cutting step
    // of its own.
    change([&] {
        added->setExtraHosts({infill->getId()});
        addCut(infill, added);
    });
    // The infill is 3 x 7 x 0.5 = 10.5. It spans x from 1.5 to 4.5 and the new door 3.5 to 6.5, so
    // the door removes a strip 1 wide: 1 x 7 x 0.5 = 3.5.
    EXPECT_NEAR(volumeOf(infill), 10.5 - 3.5, 1e-6);
    EXPECT_FALSE(cutoutEliminatesInfill(infill, added->getId()));

    // Now the door covers the whole infill. Even with no volume left, the change has to succeed.
    EXPECT_EQ(change([&] { added->setTrf(Trf::translation({3, 0, 0})); }), Err_Success);
    EXPECT_NEAR(volumeOf(infill), 0, 1e-6);
    EXPECT_TRUE(cutoutEliminatesInfill(infill, added->getId()));
    change([&] { added->setTrf(Trf::translation({8, 0, 0})); });
    EXPECT_NEAR(volumeOf(infill), 10.5, 1e-6);
    // At 6.5 to 9.5 the door no longer meets the infill. It still lists it as an extra host, but
    // the search must not go by that list.
    EXPECT_TRUE(findInfills().empty());
}

TEST_F(InsertHostsTest, InsertThatCutsNothingWarnsOnce) {
    Insert* door = nullptr;
    // The wall ends at x = 10, so a door at 50 has nothing to cut.
    change([&] { door = addDoor(wall, {50, 0, 0}); });
    // Reports the same state twice within one change, so the second call has to cope with what the
    // first one just did. Returns the number of warnings in the whole document.
    const auto update = [&](bool cutsNothing) {
        change([&] {
            updateInsertHostWarning(&doc, wall->getId(), door->getId(), cutsNothing);
            updateInsertHostWarning(&doc, wall->getId(), door->getId(), cutsNothing);
        });
        return doc.getDocWarnings()->getWarnings().size();
    };
    EXPECT_EQ(update(true), 1u);
    EXPECT_EQ(reopen()->getDocWarnings()->getWarnings().size(), 1u);
    EXPECT_EQ(update(false), 0u);
    // Brings the warning back, so that deleting the door has one to remove.
    EXPECT_EQ(update(true), 1u);
    change([&] { doc.deleteElementAndChildren(door->getId()); });
    EXPECT_EQ(doc.getDocWarnings()->getWarnings().size(), 0u);
}

TEST_F(InsertHostsTest, NearbyWallsAndGridsCanBeReferenced) {
    VWall* upstairs = nullptr;
    change([&] {
        upstairs =
            makeNewWall(WallClass::Basic, &doc, GLine({0, 0, 10}, {10, 0, 10}), wallType, addLevel(10)->getId(), 8);
        draw(new Grid(&doc, {0, 0, 0}, {0, 10, 0}, "A"));
        addDoor(wall, {5, 0, 0});
    });
    Arr<GeomRef> refs, single;
    // With a level and no wall id, only the walls of that level are returned: neither the one
    // upstairs nor the door. With a wall id and no level, only that wall is.
    getRefsToWalls(&doc, ElementId(), level, &refs);
    EXPECT_EQ(refs, Arr<GeomRef>{wall->getWholeElementGeomRef()});
    getRefsToWalls(&doc, upstairs->getId(), ElementId(), &single);
    EXPECT_EQ(single, Arr<GeomRef>{upstairs->getWholeElementGeomRef()});
    Arr<const Grid*> grids;
    getAllGrids(&doc, ElemIterOption::Grids, &grids);
    EXPECT_EQ(grids.size(), 1);
}

TEST_F(InsertHostsTest, WallReportsFacesWhereOthersJoin) {
    Arr<const Face*> faces;
    change([&] {
        // Meets the wall at (10, 0, 0), its end 1. Nothing stands at end 0, so a single face is
        // expected from both ends.
        addWall({10, 0, 0}, {10, 8, 0});
        autoJoin(&doc, true, {});
    });
    for (int end = 0; end < 2; ++end)
        wall->getJoinedEndFaces_(end, &faces);
    ASSERT_EQ(faces.size(), 1);
    EXPECT_EQ(faces[0], wall->getEndFace_(1));
}

TEST_F(InsertHostsTest, LayersKeepTheirTagsAndLoseIdsWhenCopied) {
    auto* type = doc.getElementAs<HostObjAttr>(wallType);
    CompoundStructure layers = type->getCompoundStructure();
    const int core = layers.getLayers()[0].m_tag;
    EXPECT_EQ(layers.getNumberOfShellLayers(ShellLayerType::Exterior), 0);
    // Both layers go in at index 0, so the order becomes 0.2, 0.1, core. The core moves from index
    // 0 to 2, where its tag must still find it. The level's id serves as material and fill
    // pattern, since the checks below only ask whether an id is valid.
    layers.getLayersForWrite().insertAt(0, {.m_width = 0.1, .m_materialId = level, .m_isCore = false});
    layers.getLayersForWrite().insertAt(0, {.m_width = 0.2, .m_isCore = false});
    layers.setOpeningWrapping(LayerWrapping::Exterior);
    layers.setCoarseScaleFill(level, 255);
    change([&] { EXPECT_EQ(type->setCompoundStructure(layers), Err_Success); });
    const CompoundStructure& stored = type->getCompoundStructure();
    EXPECT_EQ(stored.getLayerIdxFromTag_(core), 2);
    EXPECT_NE(stored.getLayers()[0].m_tag, stored.getLayers()[1].m_tag);
    EXPECT_EQ(stored.getLayerIdxFromTag_(-1), -1);
    // Both new layers lie before the core, on the exterior side, and none lies after it.
    EXPECT_EQ(stored.getNumberOfShellLayers(ShellLayerType::Exterior), 2);
    EXPECT_EQ(stored.getNumberOfShellLayers(ShellLayerType::Interior), 0);

    HostObjAttr* other = nullptr;
    change([&] {
        other = draw(new BasicWallType(&doc, 1, WallFunction::Exterior));
        EXPECT_EQ(other->copyHostObjAttr(type->getHostObjAttrCore(false).get()), Err_Success);
    });
    // The wrapping survives the copy, but the ids of the material and the fill pattern do not.
    // Layer 1 is the one that had a material.
    const CompoundStructure& copied = other->getCompoundStructure();
    EXPECT_EQ(copied.getOpeningWrapping(), LayerWrapping::Exterior);
    EXPECT_FALSE(copied.getLayers()[1].m_materialId.isValid());
    EXPECT_FALSE(copied.getCoarseScaleFillPatternId_().isValid());
    EXPECT_TRUE(reopen()->getElementAs<HostObjAttr>(wallType)->getCompoundStructure() == stored);
}

}  // namespace
