// Columns between two levels.
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Gathra/DLLAccess_Gathra.h"
#include "Gathra/ElementGroup.h"
#include "Kernova/Datums/Grid.h"
#include "Ostrel/Millimetres.h"
#include "Pictal/Pick.h"
#include "Placement/FreeInstCreator.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Helpers/UserMoves.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "Types/FamilySymbolPredicate.h"
#include "Wallix/CompoundStructure.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/ColumnFamily.h"

namespace {

// Stands columns between a level at 10 and one at 13 and checks their ends as levels, grids,
// groups, rows and types change. The place functions put a column at a fixed point from code,
// whereas click goes through the creator that the tool uses. Heights are compared with
// expectHeights and positions in plan with expectAt. Edits are separate transactions, because what
// follows a level or a grid is looked at after the change has ended. Several tests repeat their
// checks in a document that was saved and opened again.
struct ColumnTest : ColumnProject {
    ColumnTest() : ColumnProject({.category = OST_Columns}, 10, 13) {}
    // Reaches from 10 to 13.5, as the offset of 0.5 is added to the top level at 13.
    FamilyInstance* place() { return place(base, top, 0.5); }
    FamilyInstance* place(const Level* from, const Level* to, double offset) {
        FamilyInstance* column = nullptr;
        change([&] { column = ColumnFamily::place(&building, type, {3, 4, 0}, from, to, offset); });
        return column;
    }
    // Draws a new wall type at each call, so making one wall thicker leaves the others as they
    // are.
    VWall* addWall(double y) {
        VWall* wall = nullptr;
        change([&] {
            const auto* layers = building.draw(new BasicWallType(&project, 0.5, WallFunction::Exterior));
            wall = makeNewWall(WallClass::Basic, &project, GLine({0, y, 10}, {20, y, 10}), layers->getId(),
                               base->getId(), 3);
        });
        return wall;
    }
    // Places a column as the tool does.
    FamilyInstance* click(const FamilySymbol* kind, const XYZ& at) {
        WeakPointer<FamilyInstance> column;
        change([&] {
            // The creator needs its levels and its point before it creates the column, and the
            // column is finished in the same transaction.
            FreeInstCreator creator(&project, nullptr, kind->getId(), true);
            creator.initialize();
            EXPECT_EQ(creator.setColumnLevelData(base->getId(), top->getId(), false, 0), Err_Success);
            creator.setInsertionPoint(at);
            ASSERT_EQ(creator.createFamilyInstance(&column, FreeInstCreator::Permanent), Err_Success);
            FreeInstCreator::finishFamilyInstance(&project, column, FreeInstCreator::Permanent, false);
        });
        return column.get();
    }
    // The height is copied from the column itself, so only x and y are compared.
    static void expectAt(const FamilyInstance* column, double x, double y, const std::string& what) {
        const XYZ at = column->getTrf().getOrigin();
        EXPECT_TRUE(vecAlmostEqual(at, {x, y, at.z}, 1e-6)) << what << ": " << at.x << ' ' << at.y;
    }
};

TEST_F(ColumnTest, AColumnFollowsBothItsLevels) {
    FamilyInstance* column = place();
    expectHeights(column, 10, 13.5);
    // Only the foot moves. The top hangs on the other level and stays at 13.5, so the column gets
    // longer.
    change([&] { base->setElevation_(9); });
    expectHeights(column, 9, 13.5);
    ASSERT_TRUE(project.getTransactions().undo());
    expectHeights(column, 10, 13.5);
    change([&] {
        // The new offset replaces the old 0.5, which gives 13 + 1.25 = 14.25.
        const DoubleParameterValue offset(1.25);
        EXPECT_EQ(column->setParameterValue(FAMILY_TOP_LEVEL_OFFSET_PARAM, &offset), Err_Success);
    });
    EXPECT_EQ(column->getRefLevelOffset(1), 1.25);
    expectHeights(column, 10, 14.25);

    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&project, file.path), Err_Success);
    const Owner<ADocument> opened = DocumentFile::open(file.path).document;
    ASSERT_TRUE(opened);
    // Had the file kept just the height, the top would stay at 14.25. With level and offset kept,
    // it follows to 14 + 1.25 = 15.25.
    World::changeIn(opened.get(), [&] { opened->getElementAs<Level>(top->getId())->setElevation_(14); });
    expectHeights(opened->getElementAs<FamilyInstance>(column->getId()), 10, 15.25);
}

// If the values were copied one by one, the new levels would temporarily be combined with the old offsets.
TEST_F(ColumnTest, AColumnCopiesTheLevelsAndOffsetsOfAnother) {
    FamilyInstance *like = place(base, top, 11), *column = nullptr;
    change([&] {
        // The top is at 13 + 11 = 24 by now, so the foot can go up to 10 + 12 = 22. In the other
        // order it would have passed the top.
        const DoubleParameterValue offset(12);
        EXPECT_EQ(like->setParameterValue(FAMILY_BASE_LEVEL_OFFSET_PARAM, &offset), Err_Success);
    });
    change([&] {
        FreeInstCreator creator(&project, nullptr, type->getId(), true);
        creator.initialize();
        // The new column starts with both ends on the top level. An offset of 12 copied while the
        // foot is still on that level would put it at 25, above the top of 24 that is wanted.
        EXPECT_EQ(creator.setColumnLevelData(top->getId(), top->getId(), false, 20), Err_Success);
        creator.requestCopyParams(like);
        ASSERT_EQ(creator.createFamilyInstance(&column, FreeInstCreator::Permanent), Err_Success);
    });
    // A failed assertion inside the change leaves only that function, so the test has to stop here
    // before it uses a column that wasn't made.
    ASSERT_FALSE(HasFailure());
    expectHeights(column, 22, 24);
}

// The section is 1 x 3. The column is slanted and then made vertical again.
TEST_F(FurnishedProject, AnOblongColumnKeepsItsOrientationWhenSlanted) {
    Level* upper = nullptr;
    change([&] { upper = addLevel(4); });
    const FamilySymbol* type = addFamily("Slab", OST_StructuralColumns, [&](Family* family) {
        family->addDummyRefTypeId(FamHost::Level);
        addBaseLevelAndPlanView(&doc, nullptr, true);
        addBlock({-0.5, -1.5, 0}, {0.5, 1.5, 10});
    });
    FamilyInstance* column = nullptr;
    change([&] { column = ColumnFamily::place(this, type, {0, 0, 0}, floor, upper); });
    change([&] { ASSERT_EQ(StructColumnCurveDriver::convertVerticalColumnToSlanted(column), Err_Success); });
    // The top leans by 0.01 along x, then along y, with a return to the vertical in between. A
    // vertical line has no direction of lean, so the orientation must be remembered instead of
    // being derived from the line.
    for (const XYZ& top : {XYZ(0.01, 0, 4), XYZ(0, 0, 4), XYZ(0, 0.01, 4), XYZ(0, 0, 4), XYZ(-0.01, 0, 4)}) {
        change([&] { column->getCurveDriverForWrite()->setLineEnd(column, 1, top); });
        Outline box;
        ASSERT_TRUE(column->getBBox(&box));
        // The box is about 1 wide along x as long as the section keeps its orientation, and 3 if
        // it has turned by 90 degrees.
        EXPECT_LT(box.getSize().x, 2) << top.x << ' ' << top.y;
    }
}

TEST_F(FurnishedProject, ColumnsKeepTheirStoreyWithATypeWithoutLevels) {
    Level *lower = nullptr, *upper = nullptr;
    change([&] {
        lower = addLevel(4);
        upper = addLevel(8);
    });
    const FamilySymbol* onLevels = addFamily("Column", OST_StructuralColumns, [&](Family* family) {
        family->addDummyRefTypeId(FamHost::Level);
        addBaseLevelAndPlanView(&doc, nullptr, true);
        addBlock({0, 0, 0}, {1, 1, 3});
    });
    const FamilySymbol* byItself = addFamily("Post", OST_StructuralColumns, [&](Family*) {
        addBlock({0, 0, 0}, {1, 1, 3});
    });
    FamilyInstance* column = nullptr;
    change([&] { column = ColumnFamily::place(this, onLevels, {0, 0, 4}, lower, upper); });
    // The column first gets the type without levels and then its old one back, which shows whether
    // its storey got lost on the way.
    for (const FamilySymbol* type : {byItself, onLevels}) {
        change([&] { EXPECT_EQ(Drawing::changeType(column, type->getId()), Err_Success); });
        // The solid is 3 high and isn't stretched to the upper level at 8, so it ends at 4 + 3 = 7
        // with both types.
        ColumnProject::expectHeights(column, 4, 7);
    }
}

TEST_F(ColumnTest, AColumnExtendsToItsNewLevels) {
    FamilyInstance* column = place();
    Level* roof = nullptr;
    change([&] { roof = building.addLevel(20); });
    change([&] { column->setRefIds({top->getId(), roof->getId()}); });
    // The top is at 20 and not at 20.5: the offset from the old level isn't carried over to the
    // new one.
    expectHeights(column, 13, 20);
}

TEST_F(ColumnTest, ColumnsOfEqualHeightShareAHiddenType) {
    Level *ground = nullptr, *roof = nullptr;
    change([&] {
        ground = building.addLevel(0);
        roof = building.addLevel(18);
    });
    // The first two columns are 10 high and the third is 8, which makes two hidden types for three
    // columns.
    const ElementId columns[] = {place(ground, base, 0)->getId(), place(ground, base, 0)->getId(),
                                 place(base, roof, 0)->getId()};
    Arr<ElementId> hidden;
    type->getSlaveIds(&hidden);
    EXPECT_EQ(hidden.size(), 2);
    // Elements are looked up by id in the document that is passed in, so the same checks serve for
    // the opened file.
    const auto expectShared = [&](const ADocument& document, double middle) {
        const FamilyInstance* now[3];
        for (int i = 0; i < 3; ++i)
            now[i] = document.getElementAs<FamilyInstance>(columns[i]);
        expectHeights(now[0], 0, middle);
        expectHeights(now[1], 0, middle);
        expectHeights(now[2], middle, 18);
        EXPECT_EQ(now[0]->getComputedSymbol(), now[1]->getComputedSymbol());
        Arr<ElementId> hiddenNow;
        document.getElementAs<FamilySymbol>(type->getId())->getSlaveIds(&hiddenNow);
        EXPECT_EQ(hiddenNow, hidden) << "they change with their columns";
        // Hidden types mustn't be offered to the user, so the visible one has to be the whole
        // list.
        kvo::Set<ElementId> offered;
        FamilySymbolPredicate(OST_Columns, false, true).getAllSymbols(document, &offered);
        EXPECT_EQ(offered, kvo::Set<ElementId>{type->getId()});
    };
    expectShared(project, 10);
    // Both heights change, from 10 to 12 and from 8 to 6. The hidden types must be adapted in
    // place, or their ids would differ from those noted at the start.
    change([&] { base->setElevation_(12); });
    expectShared(project, 12);
    ASSERT_TRUE(project.getTransactions().undo());
    expectShared(project, 10);

    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&project, file.path), Err_Success);
    const Owner<ADocument> opened = DocumentFile::open(file.path).document;
    ASSERT_TRUE(opened);
    expectShared(*opened, 10);
    World::changeIn(opened.get(), [&] { opened->getElementAs<Level>(base->getId())->setElevation_(12); });
    expectShared(*opened, 12);
}

TEST_F(ColumnTest, DeletingTheTopLevelKeepsTheColumnHeight) {
    FamilyInstance* column = place();
    change([&] { project.deleteElementAndChildren(top->getId()); });
    // The top now hangs on the level of the foot. To stay at 13.5, its offset from there has to be
    // 3.5.
    EXPECT_EQ(column->getRefId(1), base->getId());
    expectHeights(column, 10, 13.5);
    // No other level of the column is left to take over this time, so it is deleted with its last
    // one.
    change([&] { project.deleteElementAndChildren(base->getId()); });
    EXPECT_TRUE(project.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()).empty());
}

// A wall beside the column must not affect its copy, whatever the distance.
TEST_F(ColumnTest, ANearbyWallDoesNotShiftACopiedColumn) {
    for (const double distance : {2.0, 775 * kMm, 3.0, 4.1}) {
        const ElementId ids[] = {addWall(-distance)->getId(), click(type, {10, 0, 10})->getId()};
        kvo::Map<ElementId, ElementId> copies;
        // Copying and moving happen in one transaction, so the copied column is beside the old
        // wall and the copied one before anything settles.
        change([&] {
            EXPECT_EQ(copyElementsInPlace(&project, nullptr, {ids[0], ids[1]}, &copies), Err_Success);
            EXPECT_EQ(transformElements(&project, {copies[ids[0]], copies[ids[1]]}, Trf::translation({0, 65.6168, 0})),
                      Err_Success);
        });
        expectAt(project.getElementAs<FamilyInstance>(copies[ids[1]]), 10, 65.6168, std::to_string(distance));
        // Removes the originals and the copies, or the walls of one distance would stand beside
        // the column of the next.
        change([&] {
            for (const ElementId id : {ids[0], ids[1], copies[ids[0]], copies[ids[1]]})
                project.deleteElementAndChildren(id);
        });
    }
}

// Columns are placed on the grid lines of the building. They follow these, but aren't pushed by walls that move or get
// thicker.
TEST_F(ColumnTest, ColumnsFollowGridLinesButNotWalls) {
    const FamilySymbol* steel = ColumnFamily{.width = 0.75}.load(&project);
    const VWall* wall = addWall(-40);
    const FamilyInstance* alone = click(steel, {7, 5, 10});
    change([&] {
        auto* layers = project.getElementAs<BasicWallType>(wall->getTypeId());
        CompoundStructure thicker = layers->getCompoundStructure();
        // The wall was 0.5 thick and grows to three times that, with the column standing by itself
        // at y = 5.
        thicker.getLayersForWrite()[0].m_width = 1.5;
        EXPECT_EQ(layers->setCompoundStructure(thicker), Err_Success);
    });
    // Shifts the column by 1, so that x = 8 below is its own move and not an effect of the wall.
    change([&] { transformElements(&project, {alone->getId()}, Trf::translation({1, 0, 0})); });
    change([&] { transformElements(&project, {wall->getId()}, Trf::translation({0, 1, 0})); });
    expectAt(alone, 8, 5, "beside a thicker wall, which moves");
    Grid* grid = nullptr;
    change([&] { grid = building.draw(new Grid(&project, {0, 8, 0}, {20, 8, 0}, "A")); });
    // These stand on the grid line at y = 8, one of each kind. The third is placed without the
    // tool and has to follow just the same.
    const FamilyInstance *carrying = click(steel, {4, 8, 10}), *cladding = click(type, {14, 8, 10}), *placed = nullptr;
    change([&] { placed = asKindOf<FamilyInstance>(building.place(steel, {9, 8, 10})); });
    // Nothing has set this parameter so far. The tool's column has it switched on from the start.
    EXPECT_EQ(carrying->getParameterValue(INSTANCE_MOVES_WITH_GRID_PARAM)->asInteger(), 1);
    change([&] { transformElements(&project, {grid->getId()}, Trf::translation({0, 1.25, 0})); });
    expectAt(carrying, 4, 9.25, "steel");
    expectAt(cladding, 14, 9.25, "an architect's column");
    expectAt(placed, 9, 9.25, "placed by a program");
    expectAt(alone, 8, 5, "on no grid");
}

TEST_F(ColumnTest, ColumnLinesRunUpwardsForAnyLevelOrder) {
    const FamilySymbol* steel = ColumnFamily{.width = 0.75}.load(&project);
    const FamilyInstance* column = nullptr;
    // The levels are passed in reverse, with the foot on 13 and the top on 10. The line still has
    // to start at the lower end.
    change([&] { column = ColumnFamily::place(&building, steel, {3, 4, 0}, top, base); });
    Owner<GCurve> line;
    ASSERT_TRUE(column->getCurve(line));
    EXPECT_NEAR(line->getEnd(0).z, 10, 1e-9);
    EXPECT_NEAR(line->getEnd(1).z, 13, 1e-9);
}

// Also tests the first column of its type, which has no solid before.
TEST_F(ColumnTest, ColumnsFollowTheirGridUnlessSwitchedOff) {
    Grid* grid = nullptr;
    change([&] { grid = building.draw(new Grid(&project, {0, 8, 0}, {20, 8, 0}, "A")); });
    const auto moveGrid = [&] {
        change([&] { transformElements(&project, {grid->getId()}, Trf::translation({0, 1, 0})); });
    };
    // Follows the grid line through the test, so that the second kind is again placed right on it.
    double y = 8;
    for (const FamilySymbol* kind : {type, ColumnFamily{.width = 0.75}.load(&project)}) {
        FamilyInstance* column = nullptr;
        change([&] { column = ColumnFamily::place(&building, kind, {4, y, 0}, base, top); });
        moveGrid();
        expectAt(column, 4, ++y, "placed");
        // Switched off first and then on again. The column has followed once by now, so the
        // setting must also work on one that is already tied to the grid.
        for (const int moves : {0, 1}) {
            change([&] {
                const IntegerParameterValue value(moves);
                EXPECT_EQ(column->setParameterValue(INSTANCE_MOVES_WITH_GRID_PARAM, &value), Err_Success);
            });
            moveGrid();
            expectAt(column, 4, y + moves, moves ? "told to" : "told not to");
            if (!moves) {
                // Brings the grid back under the column that stayed behind. Otherwise the column
                // would be off the line when it is told to follow again.
                ASSERT_TRUE(project.getTransactions().undo());
            }
        }
        // The grid has moved once more with the column, and the variable catches up with it.
        ++y;
    }
}

TEST_F(ColumnTest, ADraggedColumnNoLongerFollowsItsOldGrid) {
    Grid* grid = nullptr;
    FamilyInstance* column = nullptr;
    change([&] { grid = building.draw(new Grid(&project, {0, 8, 0}, {20, 8, 0}, "A")); });
    change([&] { column = ColumnFamily::place(&building, type, {4, 8, 0}, base, top); });
    // Dragging takes the column from y = 8 to 11, off the line. Were it still tied to the grid,
    // the next move would take it to 12.
    change([&] { EXPECT_EQ(dragPick(&project, column->getWholeElementPick(), {0, 3, 0}), Err_Success); });
    change([&] { transformElements(&project, {grid->getId()}, Trf::translation({0, 1, 0})); });
    expectAt(column, 4, 11, "dragged");
}

TEST_F(ColumnTest, AGroupedColumnIgnoresGridsOutsideTheGroup) {
    Grid* grid = nullptr;
    FamilyInstance* column = nullptr;
    ElementGroup* group = nullptr;
    change([&] { grid = building.draw(new Grid(&project, {0, 8, 0}, {20, 8, 0}, "A")); });
    change([&] { column = ColumnFamily::place(&building, type, {4, 8, 0}, base, top); });
    change([&] { group = ElementGroup::create(&project, {column->getId()}, "Bay"); });
    const auto moveGrid = [&] {
        change([&] { transformElements(&project, {grid->getId()}, Trf::translation({0, 1, 0})); });
    };
    moveGrid();
    expectAt(column, 4, 8, "in a group");
    // Takes back the move of the grid alone, so the column is on the line again when its group is
    // dissolved.
    ASSERT_TRUE(project.getTransactions().undo());
    change([&] { DLLAccess_Gathra::getInstance().dissolve(&project, group->getId()); });
    moveGrid();
    expectAt(column, 4, 9, "free again");
}

TEST_F(ColumnTest, ACopiedGridGetsTheNextFreeName) {
    // Names are counted on past those already taken: A can't become B, so both give C, and Z goes
    // on to AA. Words get a number of their own, even in capitals.
    const struct {
        const char *name, *copy;
    } rows[] = {{"A", "C"},   {"B", "C"},           {"Z", "AA"},       {"9", "10"},
                {"N1", "N2"}, {"North", "North 1"}, {"EAST", "EAST 1"}};
    for (const auto& row : rows)
        change([&] { building.draw(new Grid(&project, {0, 8, 0}, {20, 8, 0}, row.name)); });
    for (const ElementId id : project.getElementTable().getIds(Grid::s_GetARunTimeClass())) {
        const AString name = project.getElementAs<Grid>(id)->getDatumName();
        kvo::Map<ElementId, ElementId> copies;
        change([&] { EXPECT_EQ(copyElementsInPlace(&project, nullptr, {id}, &copies), Err_Success); });
        const auto* row = std::ranges::find_if(rows, [&](const auto& each) { return name == each.name; });
        EXPECT_EQ(project.getElementAs<Grid>(copies.at(id))->getDatumName(), row->copy);
        // Frees the name again. If the copy of A kept C, the copy of B would have to be called D.
        ASSERT_TRUE(project.getTransactions().undo());
    }
}

// The grid line is either drawn there or moved there.
TEST_F(ColumnTest, AColumnFollowsAGridAddedLater) {
    const FamilySymbol* steel = ColumnFamily{.width = 0.75}.load(&project);
    const FamilyInstance *upright = nullptr, *besides = nullptr;
    FamilyInstance* leaning = nullptr;
    change([&] {
        upright = ColumnFamily::place(&building, steel, {4, 8, 0}, base, top);
        // Stands 0.25 off the line at y = 8, too far away to be taken along.
        besides = ColumnFamily::place(&building, steel, {6, 8.25, 0}, base, top);
        leaning = ColumnFamily::place(&building, steel, {9, 8, 0}, base, top);
    });
    // The column has to be slanted before its upper end can be moved by itself.
    change([&] { ASSERT_EQ(StructColumnCurveDriver::convertVerticalColumnToSlanted(leaning), Err_Success); });
    change([&] { leaning->getCurveDriverForWrite()->setLineEnd(leaning, 1, {9, 16, 13}); });
    Grid *along = nullptr, *across = nullptr;
    change([&] {
        along = building.draw(new Grid(&project, {0, 8, 0}, {20, 8, 0}, "A"));
        across = building.draw(new Grid(&project, {0, 0, 0}, {0, 20, 0}, "1"));
    });
    // The second line comes from x = 0 to x = 4, where the upright column stands. Arriving there
    // must not push the column, only tie it to the line.
    change([&] { transformElements(&project, {across->getId()}, Trf::translation({4, 0, 0})); });
    expectAt(upright, 4, 8, "met by the second grid");
    // Both lines move in one transaction. The column at their crossing takes the y of one and the
    // x of the other: (4, 8) becomes (4.5, 9).
    change([&] {
        transformElements(&project, {along->getId()}, Trf::translation({0, 1, 0}));
        transformElements(&project, {across->getId()}, Trf::translation({0.5, 0, 0}));
    });
    expectAt(upright, 4.5, 9, "gone with both");
    expectAt(besides, 6, 8.25, "beside them");
    XYZ ends[2];
    leaning->getEnds(&ends[0], &ends[1]);
    // Only the foot at y = 8 was on the line. The top at y = 16 has no grid and stays, so the
    // column leans less.
    EXPECT_TRUE(vecAlmostEqual(ends[0], {9, 9, 10}, 1e-6) && vecAlmostEqual(ends[1], {9, 16, 13}, 1e-6));
}

TEST_F(ColumnTest, RepeatedColumnsFollowOnlyTheFirstColumnsGrid) {
    FamilyInstance* column = place();
    BaseArray* row = nullptr;
    change([&] { row = BaseArray::create(&project, {column->getId()}, Trf::translation({5, 0, 0}), 3); });
    ASSERT_TRUE(row);
    Grid* grids[2] = {};
    const auto expectRow = [&](double first, double second, double third, const char* when) {
        const double at[] = {first, second, third};
        for (int i = 0; i < 3; ++i)
            expectAt(project.getElementAs<FamilyInstance>(row->getMember(i)[0]), at[i], 4, when);
    };
    change([&] {
        // The row stands at x = 3, 8 and 13, and the grid lines go through its first two columns.
        for (const int i : {0, 1})
            grids[i] = building.draw(new Grid(&project, {3.0 + 5 * i, 0, 0}, {3.0 + 5 * i, 20, 0}, i ? "2" : "1"));
    });
    // The line moves away and comes back, so the second column is on it again for the next step.
    // Its place is given by the row and must not change.
    for (const double way : {2.0, -2.0}) {
        change([&] { transformElements(&project, {grids[1]->getId()}, Trf::translation({way, 0, 0})); });
        expectRow(3, 8, 13, "the grid of a copy");
    }
    // The first column takes the whole row with it, and the spacing stays at 5.
    change([&] { transformElements(&project, {grids[0]->getId()}, Trf::translation({1, 0, 0})); });
    expectRow(4, 9, 14, "after the first one");
    // The row has moved on to x = 9 while this line was at 8, so there is nothing on it any more.
    change([&] { transformElements(&project, {grids[1]->getId()}, Trf::translation({2, 0, 0})); });
    expectRow(4, 9, 14, "the second one has left its grid");
}

// The column runs from (4, 8) to (7, 16), with a grid line at each end.
TEST_F(ColumnTest, TheEndsOfASlantedColumnFollowTheirGrids) {
    Grid* grids[2] = {};
    FamilyInstance* column = nullptr;
    const FamilySymbol* steel = ColumnFamily{.width = 0.75}.load(&project);
    change([&] {
        for (const int i : {0, 1})
            grids[i] = building.draw(new Grid(&project, {0, 8.0 + 8 * i, 0}, {20, 8.0 + 8 * i, 0}, i ? "B" : "A"));
        column = ColumnFamily::place(&building, steel, {4, 8, 0}, base, top);
    });
    change([&] { ASSERT_EQ(StructColumnCurveDriver::convertVerticalColumnToSlanted(column), Err_Success); });
    change([&] { column->getCurveDriverForWrite()->setLineEnd(column, 1, {7, 16, 13}); });
    // The lines move by different amounts, 1 and 2, so an end that follows the wrong one shows up
    // in the numbers.
    const auto moveGrids = [&](ADocument* in) {
        EXPECT_EQ(World::changeIn(in,
                                  [&] {
                                      transformElements(in, {grids[0]->getId()}, Trf::translation({0, 1, 0}));
                                      transformElements(in, {grids[1]->getId()}, Trf::translation({0, 2, 0}));
                                  }),
                  Err_Success);
    };
    // The column is looked up by id, which works for the project and for the opened file alike.
    const auto expectEnds = [&](const ADocument& in, double from, double to, const char* when) {
        XYZ ends[2];
        in.getElementAs<FamilyInstance>(column->getId())->getEnds(&ends[0], &ends[1]);
        EXPECT_TRUE(vecAlmostEqual(ends[0], {4, from, 10}, 1e-6) && vecAlmostEqual(ends[1], {7, to, 13}, 1e-6))
            << when << ": " << ends[0].x << ' ' << ends[0].y << ' ' << ends[0].z << " to " << ends[1].x << ' '
            << ends[1].y << ' ' << ends[1].z;
    };
    moveGrids(&project);
    expectEnds(project, 9, 18, "both");
    ASSERT_TRUE(project.getTransactions().undo());
    expectEnds(project, 8, 16, "undone");
    change([&] {
        // Switches off the foot alone. The top has a setting of its own and goes on following.
        const IntegerParameterValue stays(0);
        EXPECT_EQ(column->setParameterValue(INSTANCE_MOVE_BASE_WITH_GRIDS, &stays), Err_Success);
    });
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&project, file.path), Err_Success);
    const Owner<ADocument> opened = DocumentFile::open(file.path).document;
    ASSERT_TRUE(opened);
    // Only the opened document is changed. Its foot stays at 8 while the top goes from 16 to 18,
    // so both settings have survived the file.
    moveGrids(opened.get());
    expectEnds(*opened, 8, 18, "the top alone");

    Arr<ElementId> listed;
    column->listParams(&listed);
    // A set drops duplicates, so the sizes agree only if no parameter is listed twice.
    EXPECT_EQ(kvo::Set<ElementId>(listed.begin(), listed.end()).size(), static_cast<size_t>(listed.size()))
        << "once each";
    change([&] { ASSERT_EQ(StructColumnCurveDriver::convertSlantedColumnToVertical(column), Err_Success); });
    EXPECT_TRUE(column->useOffsetPos()) << "as its top did";
}

}  // namespace
