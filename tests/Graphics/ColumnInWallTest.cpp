// Faces of columns display either the wall that they are in, or the column's own materials.
#include "Formex/Geometry.h"
#include "Graphics/FamilyPattern.h"
#include "Inkwell/ViewPicture.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Datums/Grid.h"
#include "Kernova/Forms/Opening.h"
#include "Kernova/Instances/CopyGeomToInstGStep.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/MaterialElem.h"
#include "TovelDB/Views/PatternElem.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/CleanPairGStep.h"
#include "Wallix/HostSolids.h"
#include "Wallix/VWall.h"
#include "Wallix/WallOpening.h"
#include "tests/Graphics/FamilyProject.h"
#include "tests/support/Phases.h"

#include <algorithm>
#include <map>

namespace {

// A 1 x 1 pilaster as high as its wall. The wall is 1 thick: concrete between brick and plaster.
struct ColumnInWallTest : FamilyProject {
    // Ids that the tests compare with what the faces show. The pattern is the cut pattern of the
    // four materials, and one test also hatches a type with it.
    ElementId stone, brick, concrete, plaster, pattern;
    VWall* wall = nullptr;
    FamilySymbol* type = nullptr;
    FamilyInstance* pilaster = nullptr;

    // The wall runs along X from 0 to 10 and fills y from -0.5 to 0.5. The pilaster at x = 5 fills
    // the same depth, so its two long sides are flush with the wall.
    ColumnInWallTest() {
        change([&] {
            stone = draw(new MaterialElem(&doc, "Stone"))->getId();
            brick = draw(new MaterialElem(&doc, "Brick"))->getId();
            concrete = draw(new MaterialElem(&doc, "Concrete"))->getId();
            plaster = draw(new MaterialElem(&doc, "Plaster"))->getId();
            pattern = draw(new FillPatternElement(&doc, "Solid", false, true))->getId();
            // findLayers expects a filling in each region that it meets, so a material without a
            // cut pattern would fail there.
            for (const ElementId material : {stone, brick, concrete, plaster})
                doc.getElementAs<MaterialElem>(material)->setCutPatternId(pattern);
            auto* wallType = draw(new BasicWallType(&doc, 1, WallFunction::Exterior));
            CompoundStructure layers;
            // The layers go from the outside to the inside, and the outside faces +Y until the
            // wall is flipped. Their widths 0.2 + 0.7 + 0.1 add up to the 1 given to the wall
            // type.
            for (const auto& [material, width] : {std::pair(brick, 0.2), {concrete, 0.7}, {plaster, 0.1}}) {
                CompoundLayer layer;
                layer.m_materialId = material;
                layer.m_width = width;
                layer.m_isCore = material == concrete;
                layers.getLayersForWrite().append(layer);
            }
            EXPECT_EQ(wallType->setCompoundStructure(layers), Err_Success);
            wall =
                makeNewWall(WallClass::Basic, &doc, GLine({0, 0, 0}, {10, 0, 0}), wallType->getId(), floor->getId(), 3);
        });
        type = addFamily("Pilaster", OST_Columns, [&](Family* family) {
            family->setCuttable(true);
            addBlock({-0.5, -0.5, 0}, {0.5, 0.5, 3});
        });
        pilaster = place(type, {5, 0, 0});
    }
    // The material of the face with this normal.
    static ElementId getMaterial(const FamilyInstance* column, const XYZ& direction) {
        // A column without a solid of its own shares the solid of its computed symbol. The pattern
        // helper still belongs to the instance, so columns that share a solid can show different
        // materials. The direction is compared in the coordinates of the solid, which match the
        // model for a column that is not rotated.
        const Geometry* solid =
            instanceHasOwnGeometry(column) ? column->getGeometry() : column->getComputedSymbol()->getGeometry();
        for (int i = 0; i < solid->getNumFaces(); ++i) {
            XYZ centre, normal;
            EXPECT_EQ(solid->getFace(i)->evaluateAtCenterOfEnvelope(&centre, &normal), Err_Success);
            // The result 1 means the same direction. Any other non-zero result would also accept
            // the face on the opposite side, which has another material here.
            if (vecsAreParallel(normal, direction) == 1)
                return column->getPatternHelper()->getSubstitutedFaceMaterial(*solid->getFace(i));
        }
        // The invalid id returned below is also what a face outside a wall gives, so without this
        // failure a missing face could pass for one with the column's own material.
        ADD_FAILURE() << "no such face";
        return ElementId();
    }
    // An invalid id stands for the column's own material. The face towards +X lies across the
    // wall, not flush with a side of it, so it keeps that material in both cases.
    void expectInWall(const FamilyInstance* column, bool isInWall) {
        EXPECT_EQ(getMaterial(column, {0, 1, 0}), isInWall ? brick : ElementId());
        EXPECT_EQ(getMaterial(column, {0, -1, 0}), isInWall ? plaster : ElementId());
        EXPECT_EQ(getMaterial(column, {1, 0, 0}), ElementId());
    }
};

TEST_F(ColumnInWallTest, ColumnIsShownAloneAfterItsWallIsDemolished) {
    DBViewPlan* plan = nullptr;
    change([&] {
        addPhase(&doc, "Before");
        plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
        plan->setCutPlaneOffset(1);
    });
    // Each call builds a new picture, so it sees the phases as they are at that moment. The
    // picture has a name because begin and end must come from the same list of shapes.
    const auto countWhatIsOfTheWall = [&] {
        const ViewPicture picture(plan);
        return std::count_if(picture.getShapes().begin(), picture.getShapes().end(), [&](const auto& shape) {
            return shape.elementId == pilaster->getId() && (shape.isLayer || shape.isSeeThrough);
        });
    };
    // Brick, concrete and plaster give three layers, and the see-through outline around them is
    // the fourth shape.
    EXPECT_EQ(countWhatIsOfTheWall(), 4) << "its layers, and the outline of all";
    // The wall is demolished in the same phase that the plan then shows, so the plan has the
    // column without the wall.
    change([&] {
        const ElementId later = addPhase(&doc, "Later");
        wall->setPhaseDemolished_(later);
        plan->setViewPhaseId(later);
    });
    EXPECT_EQ(countWhatIsOfTheWall(), 0);
    // The area is that of the whole picture: 1 x 1 for the column. A wall that was still cut would
    // add to it.
    EXPECT_NEAR(ViewPicture(plan).getCutArea(), 1, 1e-6);
}

TEST_F(ColumnInWallTest, ColumnFacesFlushWithTheWallUseItsMaterial) {
    expectInWall(pilaster, true);
    // Each move is a change of its own, so one undo takes back exactly one move.
    const auto move = [&](Element* element, double distance) {
        change([&] {
            const XYZ vector(0, distance, 0);
            EXPECT_EQ(element->move(vector.data(), nullptr), Err_Success);
        });
    };
    // The column now fills y from 1.5 to 2.5, clear of the wall, which ends at 0.5. Moving the
    // wall by the same 2 brings them together again without touching the column.
    move(pilaster, 2);
    expectInWall(pilaster, false);
    move(wall, 2);
    expectInWall(pilaster, true);
    // The first undo returns the wall alone, which leaves the column outside it. The second
    // returns the column too.
    ASSERT_TRUE(doc.getTransactions().undo());
    expectInWall(pilaster, false);
    ASSERT_TRUE(doc.getTransactions().undo());
    expectInWall(pilaster, true);

    // Flipping swaps the sides of the layers, so plaster comes to +Y where brick was, though
    // neither element has moved.
    change([&] { wall->setFlipped(true); });
    EXPECT_EQ(getMaterial(pilaster, {0, 1, 0}), plaster);
    // The owner keeps the reopened document alive while its own copy of the pilaster is examined.
    const Owner<ADocument> opened = reopen();
    EXPECT_EQ(getMaterial(opened->getElementAs<FamilyInstance>(pilaster->getId()), {0, 1, 0}), plaster);

    // From here the pilaster has its own solid, so getMaterial takes the other branch. The
    // material must not depend on where the solid is kept.
    change([&] { addCopyStepWithAllDetailLevelsOrPromoteExistingCopyStep(pilaster, true); });
    EXPECT_EQ(getMaterial(pilaster, {0, 1, 0}), plaster) << "also with a solid of its own";
    // The column outlives its wall and must drop the wall's materials, even with its own solid.
    change([&] { doc.deleteElementAndChildren(wall->getId()); });
    expectInWall(pilaster, false);
}

// Areas by material. Patterns must run along the wall, or vertically in a cross-section.
std::map<ElementId, double> findLayers(const DBView* view, const Element* column, const XYZ& along) {
    std::map<ElementId, double> areas;
    Arr<const Geometry*> solids;
    Arr<Trf> trfs;
    // There may be no graphics at all, and then the map stays empty. The owner stays in scope to
    // the end because the solids are only pointed to.
    const Owner<GRep> shown = view->getGRep(column);
    if (shown)
        parseForGeometry(shown.get(), view->initGFilterTestData(column), &solids, &trfs);
    // Areas come from the regions of faces, not from the faces themselves. A column that shows no
    // layers has no regions to add and gives an empty map.
    for (int n = 0; n < solids.size(); ++n)
        for (int i = 0; i < solids[n]->getNumFaces(); ++i)
            for (int k = 0; k < solids[n]->getFace(i)->getNumRegions(); ++k) {
                const auto* region = asKindOf<Face>(solids[n]->getFace(i)->getRegion(k));
                // Regions of the same material add up, such as the concrete on both sides of a
                // wall.
                areas[region->getRenderStyleId()] += region->getArea();
                const GFilling* pattern = region->getFilling();
                // The direction is stored in the coordinates of the solid, so it is mapped first;
                // otherwise a rotated column would be judged wrongly. Opposite directions count as
                // parallel too.
                EXPECT_TRUE(pattern && vecsAreParallel(trfs[n].mapVector(*pattern->getDirection()), along));
            }
    return areas;
}

TEST_F(ColumnInWallTest, PlansShowWallLayersInsideCutColumns) {
    DBViewPlan* plan = nullptr;
    change([&] {
        plan = draw(new DBViewPlan(&doc, ElementId(), floor->getId()));
        plan->setCutPlaneOffset(1.5);
    });
    using Layers = std::map<ElementId, double>;
    // The plan and the pilaster are captured by reference, so the checks follow when either is
    // replaced further down. Comparing the sizes catches a material too many, and a missing one
    // counts as area 0.
    const auto expectLayers = [&](const Layers& expected) {
        const Layers found = findLayers(plan, pilaster, {1, 0, 0});
        EXPECT_EQ(found.size(), expected.size());
        for (const auto& [material, area] : expected)
            EXPECT_NEAR(found.count(material) ? found.at(material) : 0.0, area, 1e-9) << material.getInt();
    };
    // The column is 1 long along the wall, so the area of each layer equals its width.
    const Layers ofWall{{brick, 0.2}, {concrete, 0.7}, {plaster, 0.1}};
    expectLayers(ofWall);
    DBViewSection* section = nullptr;
    change([&] {
        section = draw(new DBViewSection(ElementId(), &doc, ElementId(), DBViewSection::SectionOrElevation::Section));
        // The frame stands at x = 5, through the middle of the pilaster, with Y to the right and Z
        // up, so it cuts straight across the layers.
        const XYZ origin(5, 0, 0), right(0, 1, 0), up(0, 0, 1);
        section->setViewFrameInfo(0.01, &origin, &right, &up, nullptr);
    });
    // Brick must give 3 x 0.2 = 0.6, concrete 2.1 and plaster 0.3. The patterns are expected to
    // run upwards here.
    const Layers across = findLayers(section, pilaster, {0, 0, 1});
    EXPECT_EQ(across.size(), ofWall.size());
    for (const auto& [material, area] : across)
        EXPECT_NEAR(area, 3 * ofWall.at(material), 1e-9) << "the wall is 3 high";
    change([&] {
        const XYZ away(0, 2, 0);
        EXPECT_EQ(pilaster->move(away.data(), nullptr), Err_Success);
    });
    expectLayers({});
    ASSERT_TRUE(doc.getTransactions().undo());
    expectLayers(ofWall);
    // The layers change their order but not their widths, so the areas stay the same.
    change([&] { wall->setFlipped(true); });
    expectLayers(ofWall);
    // The column is turned by a quarter while the wall is not. Its areas are equal because it is
    // square, but its patterns must still run along the wall.
    pilaster = place(type, {2, 0, 0}, {0, 1, 0});
    expectLayers(ofWall);

    // Where the column projects from the wall, it is joined to it, and the layers wrap around it.
    change([&] { wall->setFlipped(false); });
    // Here inside is how far the column projects towards -Y, the plaster side, and outside how far
    // it projects towards +Y, the brick side. The x values keep the columns apart.
    const auto standOut = [&](const char* name, double inside, double outside, double x) {
        type = addFamily(name, OST_Columns, [&](Family* family) {
            family->setCuttable(true);
            addBlock({-0.5, -0.5 - inside, 0}, {0.5, 0.5 + outside, 3});
        });
        pilaster = place(type, {x, 0, 0});
    };
    standOut("Buttress", 0, 0.6, 8);
    // The projecting part is 1 x 0.6. Brick 0.2 thick covers its front, 1 x 0.2, and both sides, 2
    // x 0.4 x 0.2, which makes 0.36. Concrete fills the remaining 0.6 x 0.4 = 0.24.
    expectLayers({{brick, 0.36}, {concrete, 0.24}});
    standOut("Pillar", 0.6, 0.6, 3.5);
    // The other side projects by 0.6 as well, under plaster 0.1 thick: 1 x 0.1 + 2 x 0.5 x 0.1 =
    // 0.2. That leaves 0.8 x 0.5 = 0.4 of concrete there.
    const Layers aroundIt{{brick, 0.36}, {concrete, 0.24 + 0.4}, {plaster, 0.2}};
    expectLayers(aroundIt);

    const Owner<ADocument> opened = reopen();
    // Both pointers must move to the reopened document, or expectLayers would go on examining the
    // first one.
    plan = opened->getElementAs<DBViewPlan>(plan->getId());
    pilaster = opened->getElementAs<FamilyInstance>(pilaster->getId());
    expectLayers(aroundIt);
}

// A buttress that projects from a wall by half is joined to it, whichever of the two was moved.
TEST_F(ColumnInWallTest, AColumnAndAWallAreJoinedWhereTheyMeet) {
    // The block is 1.6 deep. On the axis of a wall 1 thick it projects by 0.6 on one side. It
    // starts at y = 20, far from the wall at y = 0.
    type = addFamily("Buttress", OST_Columns, [&](Family*) { addBlock({-0.5, -0.5, 0}, {0.5, 1.1, 3}); });
    FamilyInstance* column = place(type, {2, 20, 0});
    // The column is captured by reference, so after the last placement this asks about the new
    // column.
    const auto isJoined = [&](const VWall* to) { return CleanPairGStep::cleaningWith(column, to); };
    const auto move = [&](const Element* element, double distance) {
        change([&] { transformElements(&doc, {element->getId()}, Trf::translation({0, distance, 0})); });
    };
    move(column, -20);
    EXPECT_TRUE(isJoined(wall));
    move(column, 20);
    EXPECT_FALSE(isJoined(wall));
    move(wall, 20);
    EXPECT_TRUE(isJoined(wall)) << "the wall comes to the column";
    VWall* second = nullptr;
    change([&] {
        // This wall crosses the first one and fills x from 2 to 3, while the column fills 1.5 to
        // 2.5, so they overlap without either being moved.
        second = makeNewWall(WallClass::Basic, &doc, GLine({2.5, 15, 0}, {2.5, 25, 0}), wall->getTypeId(),
                             floor->getId(), 3);
    });
    EXPECT_TRUE(isJoined(second)) << "a wall that is drawn there";

    change([&] { EXPECT_TRUE(CleanPairGStep::removeCleanPair(column, wall)); });
    // After a move of 0.1 the column still overlaps the wall. The move gives a reason to look for
    // joins again, and the removed one must not come back.
    move(column, 0.1);
    EXPECT_FALSE(isJoined(wall)) << "the user has taken them apart";

    // The wall now ends with the later phase. The column placed next overlaps it in space but not
    // in time.
    change([&] {
        const ElementId first = addPhase(&doc);
        wall->setPhaseCreated_(first);
        wall->setPhaseDemolished_(addPhase(&doc, "Later"));
    });
    column = place(type, {6, 20, 0});
    EXPECT_FALSE(isJoined(wall)) << "it is gone by then";
}

TEST_F(ColumnInWallTest, WallCutsTheColumnWhicheverIsDrawnFirst) {
    type = addFamily("Buttress", OST_Columns, [&](Family*) { addBlock({-0.5, -0.5, 0}, {0.5, 1.1, 3}); });
    const FamilyInstance* before = place(type, {2, 20, 0});
    change([&] {
        // The member now points to the new wall, so the volumes below concern that one and not the
        // wall of the fixture.
        wall =
            makeNewWall(WallClass::Basic, &doc, GLine({0, 20, 0}, {10, 20, 0}), wall->getTypeId(), floor->getId(), 3);
    });
    // One column was there before the wall and the other comes after it. Of a depth of 1.6 the
    // wall takes 1, so 0.6 x 3 remains of either, and the wall keeps its full 10 x 1 x 3 = 30.
    for (const FamilyInstance* column : {before, static_cast<const FamilyInstance*>(place(type, {8, 20, 0}))})
        EXPECT_NEAR(volumeOfAll(column), 3 * 0.6, 1e-9);
    EXPECT_NEAR(volumeOfAll(wall), 30, 1e-9);
}

// The wall becomes thicker, gets longer with its corner, and the column comes to it with its grid line.
TEST_F(ColumnInWallTest, ColumnsAreJoinedHoweverTheyMeetTheirWall) {
    VWall* end = nullptr;
    Grid* grid = nullptr;
    change([&] {
        end = makeNewWall(WallClass::Basic, &doc, GLine({10, 0, 0}, {10, 9, 0}), wall->getTypeId(), floor->getId(), 3);
        autoJoin(&doc, true, {});
        grid = draw(new Grid(&doc, {-5, 6, 0}, {8, 6, 0}, "A"));
    });
    // None of these columns touches a wall yet. The first begins at y = 0.75 beside a wall that
    // ends at 0.5, the second stands beyond the corner, and the third on the grid line.
    const FamilyInstance *beside = place(type, {2, 1.25, 0}), *ahead = place(type, {14, 0.75, 0}),
                         *onGrid = place(type, {8, 6, 0});
    const auto expectVolume = [&](const FamilyInstance* column, double depth, const char* when) {
        EXPECT_NEAR(volumeOfAll(column), 3 * depth, 1e-6) << when;
    };
    change([&] {
        auto* layers = doc.getElementAs<BasicWallType>(wall->getTypeId());
        CompoundStructure thicker = layers->getCompoundStructure();
        // Layer 1 is the concrete core. The wall becomes 2 thick and reaches y = 1, so it takes
        // 0.25 from the column that begins at 0.75.
        thicker.getLayersForWrite()[1].m_width += 1;
        EXPECT_EQ(layers->setCompoundStructure(thicker), Err_Success);
    });
    expectVolume(beside, 0.75, "thicker");
    ASSERT_TRUE(doc.getTransactions().undo());
    expectVolume(beside, 1, "as before");
    // The long wall follows its corner from x = 10 to 18 and so reaches the column at x = 14. That
    // column begins at y = 0.25 and loses 0.25 of its depth.
    change([&] { transformElements(&doc, {end->getId()}, Trf::translation({8, 0, 0})); });
    expectVolume(ahead, 0.75, "longer");
    // The grid line goes from y = 6 to 0.75 and takes its column along, which then overlaps the
    // wall by 0.25.
    change([&] { transformElements(&doc, {grid->getId()}, Trf::translation({0, -5.25, 0})); });
    expectVolume(onGrid, 0.75, "moved by its grid line");
}

// A column between a wall and its lining is cut by neither of them.
TEST_F(ColumnInWallTest, ColumnIsCutByItsWallOnceTheLiningIsGone) {
    VWall* lining = nullptr;
    change([&] {
        // The lining fills y from 0.5 to 1.5, directly against the wall. The column fills 0 to 1,
        // half in each, so together they would leave nothing of it.
        lining =
            makeNewWall(WallClass::Basic, &doc, GLine({0, 1, 0}, {10, 1, 0}), wall->getTypeId(), floor->getId(), 3);
    });
    const FamilyInstance* column = place(type, {2, 0.5, 0});
    EXPECT_NEAR(volumeOfAll(column), 3, 1e-6);
    // With the lining away, the wall takes its half, and 0.5 x 3 = 1.5 remains. Undoing this and
    // deleting the lining must lead to the same volume.
    change([&] { transformElements(&doc, {lining->getId()}, Trf::translation({0, 5, 0})); });
    EXPECT_NEAR(volumeOfAll(column), 1.5, 1e-6);
    ASSERT_TRUE(doc.getTransactions().undo());
    change([&] { doc.deleteElementAndChildren(lining->getId()); });
    EXPECT_NEAR(volumeOfAll(column), 1.5, 1e-6);
}

// The wall that covers it completely is subtracted first, so the other one removes nothing more.
TEST_F(ColumnInWallTest, ColumnIsWholeOnceAWallCoversIt) {
    change([&] {
        // This wall begins at y = 20.25 and the column ends at 20.5, so it takes 0.25 of the
        // depth.
        makeNewWall(WallClass::Basic, &doc, GLine({0, 20.75, 0}, {10, 20.75, 0}), wall->getTypeId(), floor->getId(), 3);
    });
    const FamilyInstance* column = place(type, {2, 20, 0});
    EXPECT_NEAR(volumeOfAll(column), 3 * 0.75, 1e-6);
    // The first wall now fills 19.5 to 20.5, exactly like the column. Since it would leave
    // nothing, the column is whole again and also gets back what the other wall took.
    change([&] { transformElements(&doc, {wall->getId()}, Trf::translation({0, 20, 0})); });
    EXPECT_NEAR(volumeOfAll(column), 3, 1e-6);
}

// The corner belongs to both walls. Where they leave nothing of a column, it stays whole, without a warning.
TEST_F(ColumnInWallTest, ColumnsInCornersAreCutByBothWalls) {
    change([&] {
        makeNewWall(WallClass::Basic, &doc, GLine({10, 0, 0}, {10, 9, 0}), wall->getTypeId(), floor->getId(), 3);
        autoJoin(&doc, true, {});
    });
    const struct {
        XYZ at;
        // What remains in plan. The first column lies wholly in the corner and stays whole. The
        // second is covered over 0.75 x 0.75, which leaves 1 - 0.5625 = 0.4375. Of the third, a
        // piece of 0.25 x 0.25 lies inside the corner, beyond both walls.
        double area;
    } rows[] = {{{10, 0, 0}, 1}, {{10.25, -0.25, 0}, 0.4375}, {{9.75, 0.25, 0}, 0.0625}};
    for (const auto& row : rows) {
        const FamilyInstance* column = place(type, row.at);
        EXPECT_NEAR(volumeOfAll(column), 3 * row.area, 1e-6) << row.at.x;
        // Takes the column away again, so that the next one meets nothing but the two walls.
        ASSERT_TRUE(doc.getTransactions().undo());
    }
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
}

TEST_F(ColumnInWallTest, ColumnsAreWholeWithinOpeningsOfTheirWall) {
    // The column fills x from 1.5 to 2.5 and y from -0.25 to 0.75. The wall takes 0.75 of its
    // depth, and an opening gives back that depth over the width and height it shares with the
    // column.
    const FamilyInstance* column = place(type, {2, 0.25, 0});
    EXPECT_NEAR(volumeOfAll(column), 3 * 0.25, 1e-6);
    const struct {
        const char* name;
        std::vector<std::pair<XYZ, XYZ>> openings;
        // Half a window spares 0.5 x 0.75 x 2 more of the column. Beside a door 2 high, the wall
        // above it still takes 0.5 x 0.75 x 1. Gaps that free the column only together must count
        // together.
        double volume;
    } rows[] = {{"half a window", {{{1, 0, 0}, {2, 0, 2}}}, 3 * 0.25 + 2 * 0.5 * 0.75},
                {"the end of the wall", {{{0, 0, 0}, {3, 0, 3}}}, 3},
                {"two gaps side by side", {{{1, 0, 0}, {2, 0, 3}}, {{2, 0, 0}, {3, 0, 3}}}, 3},
                {"three gaps", {{{0.5, 0, 0}, {1.4, 0, 3}}, {{1.4, 0, 0}, {2.6, 0, 3}}, {{2.6, 0, 0}, {4, 0, 3}}}, 3},
                {"a gap beside a door", {{{1, 0, 0}, {2, 0, 3}}, {{2, 0, 0}, {3, 0, 2}}}, 3 - 0.5 * 0.75},
                {"gaps elsewhere", {{{3, 0, 0}, {4, 0, 3}}, {{4, 0, 0}, {5, 0, 3}}}, 3 * 0.25}};
    for (const auto& [name, openings, volume] : rows) {
        Arr<ElementId> ids;
        for (const auto& [corner, opposite] : openings)
            change([&] { ids.push_back(createWallOpening(wall, corner, opposite)->getId()); });
        EXPECT_NEAR(volumeOfAll(column), volume, 1e-6) << name;
        // The wall is closed before the next row, and the column must be cut again as it was
        // without openings.
        change([&] { doc.deleteElementsAndChildren(ids); });
        EXPECT_NEAR(volumeOfAll(column), 3 * 0.25, 1e-6) << name;
    }
}

// With all openings of a long wall, each of its columns would take a long time to cut.
TEST_F(ColumnInWallTest, ColumnsAreCutWithoutTheOpeningsBesideThem) {
    change([&] {
        // The wall is 10 long in the direction (0.8, 0.6). Measured along it, the openings go from
        // 5.5 to 7.5 and from 1 to 3.
        wall = makeNewWall(WallClass::Basic, &doc, GLine({0, 20, 0}, {8, 26, 0}), wall->getTypeId(), floor->getId(), 3);
        createWallOpening(wall, {4.4, 23.3, 1}, {6, 24.5, 2});
        createWallOpening(wall, {0.8, 20.6, 1}, {2.4, 21.8, 2});
    });
    const struct {
        XYZ at;
        double volume;
        // Shows whether openings were included: a plain box has 6 faces. The first column fills
        // 4.5 to 5.5 along the wall and ends where an opening begins. The second fills 6 to 7,
        // within that opening, which spares 1 x 0.5 x 1 of it.
        int numFaces;
    } rows[] = {{{3.7, 23.4, 0}, 1.5, 6}, {{4.9, 24.3, 0}, 2, 8}};
    for (const auto& row : rows) {
        // The direction is that of the wall, so the columns stand parallel to it, with half their
        // depth inside.
        const FamilyInstance* column = place(type, row.at, {0.8, 0.6, 0});
        EXPECT_NEAR(volumeOfAll(column), row.volume, 1e-6);
        EXPECT_EQ(makeHostSolidsAt(*wall, findSolids(*column->getGRep()))[0]->getNumFaces(), row.numFaces);
    }
}

// For columns between levels, the type contains special graphics for plans.
TEST_F(ColumnInWallTest, CoarsePlansHatchCutColumns) {
    type = addFamily("Post", OST_Columns, [&](Family* family) {
        family->addDummyRefTypeId(FamHost::Level);
        addBaseLevelAndPlanView(&doc, nullptr, true);
        addBlock({0, 0, 0}, {1, 1, 10});
    });
    // The pattern is set on the type, so the test examines the graphics of the type itself and
    // places no column.
    change([&] {
        const ElementIdParameterValue value(pattern);
        EXPECT_EQ(type->setParameterValue(COARSE_SCALE_FILL_PATTERN_ID_PARAM, &value), Err_Success);
    });
    const XYZ up(0, 0, 1), eye(0, 0, 4);
    for (const int level : {1, 2, 3}) {
        Arr<const Geometry*> solids;
        parseForGeometry(type->getGRep(), GFilterTestData(ViewType::FloorPlan, &up, &eye, false, level), &solids);
        // Counts the faces filled with exactly this pattern, so other fillings do not matter.
        int numHatched = 0;
        for (const Geometry* solid : solids)
            for (int i = 0; i < solid->getNumFaces(); ++i)
                if (const GFilling* filling = solid->getFace(i)->getFilling())
                    numHatched += filling->getPatternId() == pattern;
        // One hatched face is expected at level 1 and none at levels 2 and 3.
        EXPECT_EQ(numHatched, level == 1) << level;
    }
}

}  // namespace
