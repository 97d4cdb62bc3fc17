// Slanted columns along a line.
#include "CurveDrivers/StructColumnCurveDriver.h"
#include "Formex/Geometry.h"
#include "Formex/Plane.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/Outline.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Regeneration/ElemGeometry.h"
#include "tests/support/ColumnFamily.h"
#include "tests/support/DrawnFamily.h"
#include "tests/support/FailureRecorder.h"

namespace {

// Each call of change or set is one transaction and thus one step for undo. The tests count on
// this when they take back a single change and go on with the state before it.
struct LeaningColumnTest : testing::Test {
    ADocument project;
    // The drawing refers to the project, so it has to be declared after it.
    Drawing building{&project};
    FamilySymbol* type = nullptr;
    Level *ground = nullptr, *roof = nullptr;
    FamilyInstance* column = nullptr;

    // A 1 x 1 column from 0 to 12.
    LeaningColumnTest() {
        // The levels are committed first, because the column is placed between them.
        change([&] {
            initStyleSettings(&project, UnitSystem::Metric);
            ground = building.addLevel(0);
            roof = building.addLevel(12);
        });
        type = ColumnFamily().load(&project);
        change([&] { column = ColumnFamily::place(&building, type, {2, 3, 0}, ground, roof); });
    }
    template <class Work>
    void change(Work work) {
        EXPECT_EQ(World::changeIn(&project, work), Err_Success);
    }
    // The type of the argument selects the overload. Enumerators and whole numbers come here, so a
    // length has to be written as 6.0 and not as 6.
    void set(ElementId param, int value) {
        const IntegerParameterValue number(value);
        change([&] { EXPECT_EQ(column->setParameterValue(param, &number), Err_Success); });
    }
    void set(ElementId param, double value) {
        const DoubleParameterValue length(value);
        change([&] { EXPECT_EQ(column->setParameterValue(param, &length), Err_Success); });
    }
    // A bracket on the right makes the shape asymmetrical.
    void loadBracket() {
        // The bracket reaches from x = 0.5, the face of the post, to x = 2 and is between 2 and 3
        // high.
        type = loadDrawnFamily(&project, "Bracket", OST_StructuralColumns, [](ADocument* drawn) {
            drawPost(drawn, 1);
            Drawing author(drawn);
            ExtrusionElem::create(drawn,
                                  author.addSketch(author.addSketchPlane(author.addPlane(2, 0)),
                                                   {{0.5, 0, 0}, {2, 0, 0}, {2, 0.4, 0}, {0.5, 0.4, 0}}),
                                  2, 3);
        });
    }
    // Moves the top by 5 to the side at a height of 12, which makes the column 13 long. The type
    // has to be set first, since a vertical column has no curve driver. These are two steps for
    // undo.
    void lean() {
        set(SLANTED_COLUMN_TYPE_PARAM, SlantedOrVericalColumnType::CT_EndPointDriven);
        change([&] { column->getCurveDriverForWrite()->setLineEnd(column, 1, {7, 3, 12}); });
    }
    // The bounding box of the solids, in model coordinates.
    static Outline findBox(const FamilyInstance* shown) {
        // Only solids count here, unlike in getBBox of the element, whose box includes the
        // handles.
        Outline box;
        OwnerArr<ElemGeometry> solids;
        ElemGeometry::makeElemGeometries(shown, &solids);
        for (const ElemGeometry* solid : solids)
            solid->makeModelGeometry()->addToBBox(&box);
        return box;
    }
    // Compares three results that have to agree: the box of the solids, the box of the whole
    // element, and the volume in its parameter. The volume equals the length of the shaft, as long
    // as the section is 1 x 1.
    static void expectSize(const FamilyInstance* shown, double volume, const XYZ& low, const XYZ& high,
                           const char* what) {
        const Outline box = findBox(shown);
        EXPECT_TRUE(vecAlmostEqual(box.getMin(), low, 1e-6) && vecAlmostEqual(box.getMax(), high, 1e-6))
            << what << ": " << box.getMin().x << ' ' << box.getMin().y << ' ' << box.getMin().z << " to "
            << box.getMax().x << ' ' << box.getMax().y << ' ' << box.getMax().z;
        Outline whole;
        constexpr double kHandles = 0.0011;  // these extend slightly beyond the ends
        EXPECT_TRUE(shown->getBBox(&whole) && vecAlmostEqual(whole.getMin(), low, kHandles) &&
                    vecAlmostEqual(whole.getMax(), high, kHandles))
            << what << ": " << whole.getMin().z << " to " << whole.getMax().z;
        const Owner<ParameterValue> own = shown->getParameterValue(HOST_VOLUME_COMPUTED);
        // A missing value or one of another kind becomes -1, which matches no volume.
        EXPECT_NEAR(own && own->isDouble() ? own->asDouble() : -1.0, volume, 1e-6) << what;
    }
    // The shaft is 13 long. A horizontal cut is 13/12 wide in the direction of the slant.
    static constexpr double half = 13.0 / 24;
};

TEST_F(LeaningColumnTest, SlantedColumnsHaveHorizontalOrPerpendicularEnds) {
    expectSize(column, 12, {1.5, 2.5, 0}, {2.5, 3.5, 12}, "upright");
    set(SLANTED_COLUMN_TYPE_PARAM, SlantedOrVericalColumnType::CT_EndPointDriven);
    expectSize(column, 12, {1.5, 2.5, 0}, {2.5, 3.5, 12}, "on a line");
    change([&] { column->getCurveDriverForWrite()->setLineEnd(column, 1, {7, 3, 12}); });
    // The horizontal cut has an area of 13/12 * 1, and over a height of 12 this gives a volume of
    // 13.
    expectSize(column, 13, {2 - half, 2.5, 0}, {7 + half, 3.5, 12}, "leaning");
    set(SLANTED_COLUMN_TOP_CUT_STYLE, 1);
    // With the end perpendicular to the shaft, the outer corner rises by half the width times the
    // slant, 0.5 * 5/13 = 2.5/13.
    EXPECT_NEAR(findBox(column).getMax().z, 12 + 2.5 / 13, 1e-6);
    ASSERT_TRUE(project.getTransactions().undo());
    expectSize(column, 13, {2 - half, 2.5, 0}, {7 + half, 3.5, 12}, "undone");
    set(SLANTED_COLUMN_BASE_EXTENSION, 6.0);
    // The extension is measured vertically. Going down by 6 moves the foot by 6 * 5/12 = 2.5, from
    // x = 2 to -0.5. The height of 18 makes the shaft 18 * 13/12 = 19.5 long.
    expectSize(column, 19.5, {-0.5 - half, 2.5, -6}, {7 + half, 3.5, 12}, "longer below");
    ASSERT_TRUE(project.getTransactions().undo());

    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&project, file.path), Err_Success);
    const Owner<ADocument> opened = DocumentFile::open(file.path).document;
    ASSERT_TRUE(opened);
    // This is the column of the opened document, so the change below has to run on that document
    // and not on the project.
    auto* read = opened->getElementAs<FamilyInstance>(column->getId());
    expectSize(read, 13, {2 - half, 2.5, 0}, {7 + half, 3.5, 12}, "opened");
    EXPECT_EQ(World::changeIn(opened.get(),
                              [&] {
                                  // With the top above the foot again the column is upright,
                                  // although its type is still the one with driven ends.
                                  read->getCurveDriverForWrite()->setLineEnd(read, 1, {2, 3, 12});
                              }),
              Err_Success);
    expectSize(read, 12, {1.5, 2.5, 0}, {2.5, 3.5, 12}, "upright again");
}

TEST_F(LeaningColumnTest, ColumnsCanBePlacedAndSlantedInOneTransaction) {
    const FamilySymbol* thin = ColumnFamily{0.5}.load(&project);
    change([&] {
        column = ColumnFamily::place(&building, thin, {2, 3, 0}, ground, roof);
        // The type is set before the new column has been committed, so its line has to get the
        // right height within the same transaction.
        const IntegerParameterValue leaning(SlantedOrVericalColumnType::CT_EndPointDriven);
        EXPECT_EQ(column->setParameterValue(SLANTED_COLUMN_TYPE_PARAM, &leaning), Err_Success);
    });
    // The section is 0.5 x 0.5, so the volume is 0.25 * 12 = 3.
    expectSize(column, 3, {1.75, 2.75, 0}, {2.25, 3.25, 12}, "as high as its levels");
}

TEST_F(LeaningColumnTest, TheEndsOfASlantedColumnFollowTheirLevels) {
    lean();
    change([&] { roof->setElevation_(24); });
    // The top stays at x = 7 and only rises, so the column gets steeper. The horizontal cut is
    // length/24 wide, half of which is length/48.
    const double length = std::hypot(5, 24), wide = length / 48;
    expectSize(column, length, {2 - wide, 2.5, 0}, {7 + wide, 3.5, 24}, "roof raised");
    ASSERT_TRUE(project.getTransactions().undo());
    set(SLANTED_COLUMN_TYPE_PARAM, SlantedOrVericalColumnType::CT_AngleDriven);
    change([&] { roof->setElevation_(24); });
    // With a fixed angle twice the height means twice the offset: the top goes from x = 7 to 12,
    // and the length from 13 to 26.
    expectSize(column, 26, {2 - half, 2.5, 0}, {12 + half, 3.5, 24}, "keeps its angle");
    ASSERT_TRUE(project.getTransactions().undo());
    // The levels move together by 12, 24 and -36, each time from where the previous pass left
    // them. Their distance stays 12, so the column must move without changing its length.
    for (const double height : {12, 36, 0}) {  // the height of the column itself, and larger values
        change([&] {
            ground->setElevation_(height);
            roof->setElevation_(height + 12);
        });
        expectSize(column, 13, {2 - half, 2.5, height}, {7 + half, 3.5, height + 12}, "both levels");
    }
    change([&] {
        ground->setElevation_(1);
        roof->setElevation_(25);
    });
    // Both levels have moved, but by different amounts. The distance of 24 gives the length of 26,
    // and the foot stays at x = 2.
    expectSize(column, 26, {2 - half, 2.5, 1}, {12 + half, 3.5, 25}, "roof raised further");
}

TEST_F(LeaningColumnTest, TheSectionKeepsItsOrientationWhenTheColumnLeansElsewhere) {
    loadBracket();
    change([&] { column = ColumnFamily::place(&building, type, {2, 3, 0}, ground, roof); });
    set(SLANTED_COLUMN_TYPE_PARAM, SlantedOrVericalColumnType::CT_EndPointDriven);
    // The column leans to the right first and then to the left, so its direction along x is
    // reversed.
    for (const double x : {7, -3})
        change([&] { column->getCurveDriverForWrite()->setLineEnd(column, 1, {x, 3, 12}); });
    // Without a bracket on this side, the foot would reach furthest, to 2 + 13/24, which is about
    // 2.54.
    EXPECT_GT(findBox(column).getMax().x, 2.7) << "the bracket is still on the right";
}

TEST_F(LeaningColumnTest, MirroringASlantedColumnMirrorsItsShape) {
    loadBracket();
    // The two ways of mirroring have to give the same shape. Each pass places a new column.
    for (const bool isByItself : {true, false}) {
        change([&] { column = ColumnFamily::place(&building, type, {2, 3, 0}, ground, roof); });
        set(SLANTED_COLUMN_TYPE_PARAM, SlantedOrVericalColumnType::CT_EndPointDriven);
        // The column leans along y, so the slant doesn't change its extent along x, which the
        // mirror reverses.
        change([&] { column->getCurveDriverForWrite()->setLineEnd(column, 1, {2, 8, 12}); });
        const Outline before = findBox(column);
        EXPECT_NEAR(before.getMax().x, 4, 1e-6);
        const Plane mirror({1, 0, 0}, {0, 0, 0});
        change([&] {
            Trf way;
            way.setMirrorTrf(mirror.getOrigin(), mirror.getNorm());
            EXPECT_EQ(isByItself ? mirrorElements(&project, {column->getId()}, mirror)
                                 : transformElements(&project, {column->getId()}, way),
                      Err_Success);
        });
        const Outline after = findBox(column);
        // The bracket reached to x = 4 and must now reach to -4. If only the position were
        // mirrored, the bracket would still point to the right, and the post would end at -2.5.
        EXPECT_NEAR(after.getMin().x, -4, 1e-6);
        EXPECT_NEAR(after.getMax().x, -before.getMin().x, 1e-6);
        EXPECT_NEAR(after.getMin().y, before.getMin().y, 1e-6);
    }
}

TEST_F(LeaningColumnTest, ATiltedColumnKeepsItsAngle) {
    set(SLANTED_COLUMN_TYPE_PARAM, SlantedOrVericalColumnType::CT_AngleDriven);
    expectSize(column, 12, {1.5, 2.5, 0}, {2.5, 3.5, 12}, "upright");
    change([&] { column->getCurveDriverForWrite()->setLineEnd(column, 1, {7, 3, 12}); });
    expectSize(column, 13, {2 - half, 2.5, 0}, {7 + half, 3.5, 12}, "tilted");
    set(FAMILY_TOP_LEVEL_OFFSET_PARAM, 12.0);
    // The offset raises the top from 12 to 24, and at the same angle it moves on to x = 12.
    expectSize(column, 26, {2 - half, 2.5, 0}, {12 + half, 3.5, 24}, "higher");
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&project, file.path), Err_Success);
    const Owner<ADocument> opened = DocumentFile::open(file.path).document;
    ASSERT_TRUE(opened);
    expectSize(opened->getElementAs<FamilyInstance>(column->getId()), 26, {2 - half, 2.5, 0}, {12 + half, 3.5, 24},
               "opened");
    // Only the offset is taken back, since saving the file is not a step for undo.
    ASSERT_TRUE(project.getTransactions().undo());
    expectSize(column, 13, {2 - half, 2.5, 0}, {7 + half, 3.5, 12}, "undone");
}

TEST_F(LeaningColumnTest, ASlantedColumnCanBecomeVerticalAgain) {
    set(SLANTED_COLUMN_TYPE_PARAM, SlantedOrVericalColumnType::CT_EndPointDriven);
    set(FAMILY_TOP_LEVEL_OFFSET_PARAM, 1.5);
    expectSize(column, 13.5, {1.5, 2.5, 0}, {2.5, 3.5, 13.5}, "longer");
    set(SLANTED_COLUMN_TYPE_PARAM, SlantedOrVericalColumnType::CT_Vertical);
    // A vertical column does without a curve driver. Its height comes from the levels and offsets
    // again.
    EXPECT_FALSE(column->getCurveDriver());
    expectSize(column, 13.5, {1.5, 2.5, 0}, {2.5, 3.5, 13.5}, "upright");
    change([&] { roof->setElevation_(10); });
    // The offset of 1.5 has outlasted both changes of type: 10 + 1.5 = 11.5.
    expectSize(column, 11.5, {1.5, 2.5, 0}, {2.5, 3.5, 11.5}, "lower roof");
}

TEST_F(LeaningColumnTest, RefusingToStraightenAColumnShowsAReason) {
    lean();
    const IntegerParameterValue upright(SlantedOrVericalColumnType::CT_Vertical);
    std::vector<FailureDefinitionId> told;
    // The helper set would expect success, but here both the parameter and the commit have to
    // fail. The list is declared before the transaction that reports to it, so it outlives it.
    Transaction transaction({"LeaningColumnTest", 0}, &project, "Stand");
    recordFailures(&transaction, &told);
    EXPECT_EQ(column->setParameterValue(SLANTED_COLUMN_TYPE_PARAM, &upright), Err_Failure);
    EXPECT_NE(transaction.commit(), Err_Success);
    EXPECT_EQ(told.size(), 1u);
}

TEST_F(LeaningColumnTest, ASlantedColumnSurvivesDeletionOfItsTopLevel) {
    lean();
    change([&] { project.deleteElementAndChildren(roof->getId()); });
    ASSERT_TRUE(project.getElement(column->getId()));
    expectSize(column, 13, {2 - half, 2.5, 0}, {7 + half, 3.5, 12}, "roof deleted");
    // Without a top level the upper end has nothing to hold it, so the whole column rises by 1 and
    // keeps its length.
    change([&] { ground->setElevation_(1); });
    expectSize(column, 13, {2 - half, 2.5, 1}, {7 + half, 3.5, 13}, "ground raised");
    // The first undo lowers the ground, the second one brings back the roof.
    ASSERT_TRUE(project.getTransactions().undo());
    ASSERT_TRUE(project.getTransactions().undo());
    expectSize(column, 13, {2 - half, 2.5, 0}, {7 + half, 3.5, 12}, "undone");
}

TEST_F(LeaningColumnTest, ASlantedColumnSplitsIntoTwoAlignedParts) {
    lean();
    ElementId restId;
    change([&] { EXPECT_EQ(column->split(&project, 0.25, &restId), Err_Success); });
    const auto* rest = project.getElementAs<FamilyInstance>(restId);
    ASSERT_TRUE(rest);
    // The cut is at a quarter of the line: 13 * 0.25 = 3.25 long, at x = 2 + 5 * 0.25 = 3.25 and z
    // = 3. The column itself keeps the lower part, and the new element is the upper one. As the
    // cut is horizontal, both parts are 13/24 wide on either side of it.
    expectSize(column, 3.25, {2 - half, 2.5, 0}, {3.25 + half, 3.5, 3}, "lower part");
    expectSize(rest, 9.75, {3.25 - half, 2.5, 3}, {7 + half, 3.5, 12}, "upper part");
}

}  // namespace
