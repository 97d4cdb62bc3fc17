// Arrays from which some members are deleted, for instance shelves that have to make way for a column.
#include "Kernova/Drawing.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/support/Phases.h"

namespace {

// Three rows of three shelves. The first shelf of each row is at x = 0, and the first row at y = 0.
struct RowsTest : FurnishedProject {
    ElementId rows;
    // Recorded once, right after the array is made. The tests can thus still ask for a shelf by
    // its original row and place when it has been deleted or when the array's members have
    // changed.
    ElementId ids[3][3];

    RowsTest() {
        const FamilySymbol* shelf = addFamily("Shelf", OST_Furniture, [&](Family*) {
            addBlock({0, 0, 0}, {1, 0.5, 2});
        });
        Arr<ElementId> first;
        for (const double x : {0, 1, 2})
            first.push_back(place(shelf, {x, 0, 0})->getId());
        // With a step of 2, the rows are at y = 0, 2 and 4.
        change([&] { rows = BaseArray::create(&doc, first, Trf::translation({0, 2, 0}), 3)->getId(); });
        for (int row = 0; row < 3; ++row)
            for (int i = 0; i < 3; ++i)
                ids[row][i] = doc.getElementAs<BaseArray>(rows)->getMember(row)[i];
    }
    // Each call is a transaction of its own and therefore needs one undo.
    Err remove(const Arr<ElementId>& deleted) {
        return change([&] { doc.deleteElementsAndChildren(deleted); });
    }
    // Shows which shelves exist, row by row.
    std::string getPlan() const {
        // A deleted shelf is looked up as null and shown as a dot. Rows are separated by spaces,
        // so a missing middle shelf in the first row gives "x.x xxx xxx".
        std::string plan;
        for (int row = 0; row < 3; ++row)
            for (int i = 0; i < 3; ++i)
                plan += std::string(i ? "" : row ? " " : "") + (doc.getElement(ids[row][i]) ? 'x' : '.');
        return plan;
    }
    // Counts the family instances of the whole document, so desks, screens and lamps that a test
    // adds are included on top of the 9 shelves.
    int countShelves() const { return doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()).size(); }
    void expectShelf(int row, int i, const XYZ& place) const {
        expectAt(doc.getElementAs<FamilyInstance>(ids[row][i]), place);
    }
    // Changes the distance between rows in its own transaction. It also serves to make the array
    // update its copies, which is when deleted or changed shelves could wrongly come back.
    void setDistance(double distance) {
        change([&] {
            const DoubleParameterValue value(distance);
            EXPECT_EQ(doc.getElement(rows)->setParameterValue(ARRAY_DISTANCE, &value), Err_Success);
        });
    }
};

TEST_F(RowsTest, RaisedShelvesKeepTheirHeightWhenTheRowMoves) {
    auto* raised = doc.getElementAs<FamilyInstance>(ids[1][1]);
    change([&] {
        const DoubleParameterValue height(0.5);
        EXPECT_EQ(raised->setParameterValue(INSTANCE_FREE_HOST_OFFSET_PARAM, &height), Err_Success);
    });
    // Read after the shelf was raised, so the expected place below contains the height of 0.5 that
    // the first row doesn't have.
    const XYZ before = raised->getTrf().getOrigin();
    change([&] { transformElements(&doc, {ids[0][0], ids[0][1], ids[0][2]}, Trf::translation({4, 0, 0})); });
    expectShelf(1, 1, before + XYZ(4, 0, 0));
}

TEST_F(RowsTest, AShelfDeletedFromOneRowIsNotRecreated) {
    remove({ids[1][2]});
    changeAndBack(
        [&] {
            // The whole first row moves, so both copies have to be updated, including the one with
            // a gap.
            transformElements(&doc, {ids[0][0], ids[0][1], ids[0][2]}, Trf::translation({4, 0, 0}));
        },
        [&](const ADocument& in, bool) {
            // The flag has no name because 8 is right both with the move and without it.
            EXPECT_EQ(in.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass()).size(), 8);
        });
    // The move is in effect again after changeAndBack: 1 + 4 = 5 in the second row and 2 + 4 = 6
    // in the third.
    expectShelf(1, 1, {5, 2, 0});
    expectShelf(2, 2, {6, 4, 0});
}

TEST_F(RowsTest, ADemolishedRowStaysDemolishedWhenTheArrayChanges) {
    ElementId later;
    // All shelves are created in the earlier phase, so that demolishing them in the later one
    // comes after their creation.
    change([&] {
        const ElementId first = addPhase(&doc);
        later = addPhase(&doc);
        for (const auto& row : ids)
            for (const ElementId id : row)
                doc.getElement(id)->setPhaseCreated_(first);
    });
    change([&] {
        for (const ElementId id : ids[1])
            doc.getElement(id)->setPhaseDemolished_(later);
    });
    // The update copies from a first row that isn't demolished. The second row has to keep its own
    // phase all the same, and the third must not get one.
    setDistance(3);
    for (int row = 0; row < 3; ++row)
        EXPECT_EQ(doc.getElement(ids[row][2])->getDemolishedPhaseId(), row == 1 ? later : ElementId()) << row;
    // Now the first row itself is demolished. The third row has no phase of its own, so it takes
    // this one over.
    change([&] {
        for (const ElementId id : ids[0])
            doc.getElement(id)->setPhaseDemolished_(later);
    });
    EXPECT_EQ(doc.getElement(ids[2][2])->getDemolishedPhaseId(), later) << "it follows the first";
}

TEST_F(RowsTest, DeletingFromTheFirstRowDeletesFromAllRows) {
    remove({ids[0][1]});
    EXPECT_EQ(getPlan(), "x.x x.x x.x");
    // Another update must not bring the middle shelves back. The third row goes to y = 2 * 3 = 6.
    setDistance(3);
    expectShelf(2, 2, {2, 6, 0});
    // Two steps are undone, first the distance and then the deletion.
    EXPECT_TRUE(doc.getTransactions().undo() && doc.getTransactions().undo());
    EXPECT_EQ(getPlan(), "xxx xxx xxx");
}

TEST_F(RowsTest, TheNextRowReplacesADeletedFirstRow) {
    // This gap in the last row is made beforehand, to show that it survives when another row
    // becomes the first.
    remove({ids[2][0]});
    // The first row is deleted completely. If a part of it were left, the same shelves would go
    // from the other rows too, as in the test above.
    remove({ids[0][0], ids[0][1], ids[0][2]});
    EXPECT_EQ(getPlan(), "... xxx .xx");
    // The distance now counts from the second row, which stays at y = 2, so the third goes to 2 +
    // 3 = 5.
    setDistance(3);
    expectShelf(1, 0, {0, 2, 0});
    expectShelf(2, 1, {1, 5, 0});
    EXPECT_EQ(countShelves(), 5);
    // These are the five shelves that are left. The array must not outlive its last member.
    remove({ids[1][0], ids[1][1], ids[1][2], ids[2][1], ids[2][2]});
    EXPECT_FALSE(doc.getElement(rows)) << "there is nothing to repeat";
}

TEST_F(RowsTest, DeletingADeskInARowDeletesItsScreen) {
    const FamilySymbol *desk = addFamily("Desk", OST_Furniture,
                                         [&](Family*) {
                                             addBlock({0, 0, 0}, {2, 1, 1});
                                         }),
                       *screen = addSocketFamily();
    ElementId row, chair;
    change([&] {
        Drawing drawing(&doc);
        const Instance* first = drawing.place(desk, {20, 0, 0});
        chair = drawing.place(desk, {20, 3, 0})->getId();
        // Each place has a desk, a screen that stands on this desk and a separate chair, which is
        // a second desk. Four places give 12 instances.
        row = BaseArray::create(&doc, {first->getId(), drawing.place(screen, {21, 0.5, 1}, first)->getId(), chair},
                                Trf::translation({5, 0, 0}), 4)
                  ->getId();
    });
    const auto countAt = [&](int member) { return doc.getElementAs<BaseArray>(row)->getMember(member).size(); };
    // In a copy, the deletion concerns this place alone. The screen goes with its desk, so two
    // instances are gone and the chair remains.
    remove({doc.getElementAs<BaseArray>(row)->getMember(2)[0]});
    EXPECT_EQ(countShelves(), 9 + 4 * 3 - 2);
    EXPECT_EQ(countAt(2), 1);
    // In the first place, the deletion applies to all places: the desks go with their screens, and
    // four chairs are left.
    remove({doc.getElementAs<BaseArray>(row)->getMember(0)[0]});
    EXPECT_EQ(countShelves(), 9 + 4) << "the chairs";
    EXPECT_TRUE(doc.getTransactions().undo() && doc.getTransactions().undo());
    EXPECT_EQ(countShelves(), 9 + 4 * 3);
    // With the desk and its screen, the chair is the last thing in the first place. Nothing is
    // left there to repeat, so the other three places stay complete instead of losing the same
    // elements.
    remove({doc.getElementAs<BaseArray>(row)->getMember(0)[0], chair});
    EXPECT_EQ(countShelves(), 9 + 3 * 3) << "the next place is the first one now";
}

TEST_F(RowsTest, DeletingAFloorAndOneLampKeepsTheOthers) {
    Floor* slab = nullptr;
    change([&] { slab = addSlab({0, 10, 0}, {30, 20, 0}, addLayers(0.5), floor); });
    Arr<int> top;
    // The lamps are placed on a face of the slab, so they depend on it without being in a host's
    // opening.
    ASSERT_EQ(slab->getTopOrBottomFaces(true, &top), Err_Success);
    const FamilySymbol* lamps = addSocketFamily();
    const ElementId first = placeOn(lamps, slab, top[0], {3, 15, 0}, {1, 0, 0})->getId(),
                    second = placeOn(lamps, slab, top[0], {3, 17, 0}, {1, 0, 0})->getId();
    change([&] { BaseArray::create(&doc, {first, second}, Trf::translation({3, 0, 0}), 4); });
    // Losing the slab must not count as deleting the lamps on it. The second lamp is named
    // explicitly and goes from all four places, so 4 of the 8 lamps are left.
    remove({slab->getId(), second});
    EXPECT_EQ(countShelves(), 9 + 4);
}

TEST_F(RowsTest, RowsOfANestedArrayGrowTogether) {
    ElementId line, raster;
    const FamilyInstance* shelf =
        place(doc.getElementAs<FamilyInstance>(ids[0][0])->getMasterFamilySymbol(), {0, 9, 0});
    change([&] {
        auto* first = BaseArray::create(&doc, {shelf->getId()}, Trf::translation({0, 0, 5}), 2);
        line = first->getId();
        // The outer array repeats both shelves of the inner one, at x = 0, 20 and 40.
        raster =
            BaseArray::create(&doc, {first->getMember(0)[0], first->getMember(1)[0]}, Trf::translation({20, 0, 0}), 3)
                ->getId();
    });
    const int before = countShelves();
    // The inner array gets two more shelves, and the outer one has to repeat them at its three
    // places, which makes 3 * 2 new ones.
    change([&] { EXPECT_EQ(doc.getElementAs<BaseArray>(line)->setCount(4), Err_Success); });
    EXPECT_EQ(countShelves(), before + 3 * 2);
    const Arr<ElementId>& last = doc.getElementAs<BaseArray>(raster)->getMember(2);
    ASSERT_EQ(last.size(), 4);
    // The last shelf is two steps of 20 along x and three steps of 5 up.
    expectAt(doc.getElementAs<FamilyInstance>(last[3]), {40, 9, 15});
    change([&] { EXPECT_EQ(doc.getElementAs<BaseArray>(line)->setCount(2), Err_Success); });
    EXPECT_EQ(countShelves(), before);
}

// The array repeats the first row. Its copies are only updated after the first shelf has moved.
TEST_F(RowsTest, NestedArraysFollowTheirFirstShelfToAnotherLevel) {
    const Level* upper = nullptr;
    FamilyInstance* shelf = nullptr;
    const BaseArray* raster = nullptr;
    const ElementType* type = doc.getElementAs<FamilyInstance>(ids[0][0])->getMasterFamilySymbol();
    change([&] {
        upper = addLevel(10);
        shelf = asKindOf<FamilyInstance>(Drawing::place(type, {0, 9, 0}));
        const Instance* neighbour = Drawing::place(type, {0, 10, 0});
        const BaseArray* row =
            BaseArray::create(&doc, {shelf->getId(), neighbour->getId()}, Trf::translation({2, 0, 0}), 2);
        // The order matters for the check below: shelf, neighbour, copy of the shelf, copy of the
        // neighbour. Even positions thus come from the shelf that changes its level, and odd ones
        // from the neighbour.
        Arr<ElementId> all = row->getMember(0);
        for (const ElementId id : row->getMember(1))
            all.push_back(id);
        raster = BaseArray::create(&doc, all, Trf::translation({0, 9, 0}), 2);
    });
    // Up and then down again, so the copies also have to follow back to z = 0.
    for (const Level* level : {upper, static_cast<const Level*>(floor)}) {
        const ElementIdParameterValue value(level->getId());
        // The value is set on a single shelf. It reaches its copy in the inner array first and
        // from there the outer array, so the outer one must not be updated with an old height.
        change([&] { EXPECT_EQ(shelf->setParameterValue(FAMILY_LEVEL_PARAM, &value), Err_Success); });
        for (const int row : {0, 1})
            for (const int i : {0, 1, 2, 3})
                EXPECT_DOUBLE_EQ(doc.getElementAs<FamilyInstance>(raster->getMember(row)[i])->getTrf().getOrigin().z,
                                 i % 2 == 0 ? level->getElevation() : 0)
                    << row << ", " << i;
    }
}

}  // namespace
