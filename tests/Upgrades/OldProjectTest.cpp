// Projects from older versions can be opened and edited, look the same, and report what was changed.
#include "Annora/TextNoteData.h"
#include "Instances/InstanceKinds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Files/DocumentUpgradeRun.h"
#include "TovelDB/Files/Upgrade.h"
#include "TovelDB/Parameters/FamilyFormulaUpgrade.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/DBView.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/Regeneration/LoadedBoard.h"
#include "tests/support/ColumnFamily.h"
#include "tests/support/OldDocument.h"

#include <fstream>
#include <iterator>

namespace {

// ---- Families whose contents are in the project --------------------------------------------------------------------

struct OldShelves : LoadedBoard {
    // Places an instance of each type, because unused types would not be updated.
    OldShelves() {
        change([&] {
            for (const FamilySymbol* type : {small, large}) {
                XYZ at;
                draw(FamilyInstance::create(&doc, at.data(), type->getId()));
            }
        });
    }
    // The size is in millimeters, from the box around the type's geometry, so it shows whether the
    // shape was really rebuilt and not only the parameters.
    static XYZ getSize(const ADocument* in, const FamilySymbol* type) {
        XYZ low, high;
        EXPECT_TRUE(in->getElementAs<FamilySymbol>(type->getId())->getBBox(&low, &high));
        return (high - low) / kMm;
    }
    // The width of the small type changes to 900, and back to 600 on undo.
    void expectSmallFollows(ADocument* opened) {
        // The depth follows the width by its formula: 600 / 3 = 200 and 900 / 3 = 300. The large
        // type has to stay at 1200 and 1200 / 3 = 400 throughout, since only the small one is
        // edited.
        const auto expectSizes = [&](const XYZ& expected) {
            EXPECT_TRUE(vecAlmostEqual(getSize(opened, small), expected, 1e-6))
                << getSize(opened, small).x << " x " << getSize(opened, small).y << " x " << getSize(opened, small).z;
            EXPECT_TRUE(vecAlmostEqual(getSize(opened, large), {1200, 400, 20}, 1e-6));
        };
        expectSizes({600, 200, 20});
        // Finds the type in the opened document, because small itself belongs to doc and changing
        // it would have no effect here.
        const auto widen = [&] { setWidth(opened->getElementAs<FamilySymbol>(small->getId()), 900 * kMm); };
        EXPECT_EQ(World::changeIn(opened, widen), Err_Success);
        expectSizes({900, 300, 20});
        EXPECT_TRUE(opened->getTransactions().undo());
        expectSizes({600, 200, 20});
    }
};

TEST_F(OldShelves, OldShelvesKeepSizesAndFollowFormulas) {
    OldDocument old(doc, 600);
    ADocument* opened = old.open();
    EXPECT_TRUE(old.opened.leftOut.empty());
    EXPECT_FALSE(old.opened.changes.empty());
    EXPECT_TRUE(opened->getElementAs<FamilyBase>(table->getId())->getFamilyDocument());
    // The upgrade can't be undone by the user, so the document starts without undo steps.
    EXPECT_EQ(opened->getTransactions().getNumUndoSteps(), 0);
    old.expectDone();
    expectSmallFollows(opened);
}

// One formula is stored as tokens, and another refers to a missing parameter.
TEST_F(OldShelves, FormulasStoredAsTokensAreKept) {
    {
        const ADocument::LoadingScope unnoticed(&doc);
        const auto makeOld = [&](FamilyParams* params) {
            // These tokens spell Width / 3, with the parameter given by id instead of by name.
            Owner<Formula> words(new Formula);
            words->append(new FormulaTokenParam(FURNITURE_WIDTH));
            words->append(new FormulaToken("/"));
            words->append(new FormulaToken("3"));
            // The second expression names a parameter that doesn't exist, so it can't be read. The
            // third is empty and stands for a parameter without a formula.
            const FormulaUpgradeHackExpression depthFormula(std::move(words)), lost("Shelves * 2"), none;
            EXPECT_EQ(params->setExpression(depth, &depthFormula), Err_Success);
            EXPECT_EQ(params->setExpression(FURNITURE_HEIGHT, &lost), Err_Success);
            EXPECT_EQ(params->setExpression(FURNITURE_WIDTH, &none), Err_Success);
            // Gives the height a value that must survive when its formula is dropped. The shape
            // doesn't use it: expectSmallFollows still wants a height of 20 at the end.
            EXPECT_EQ(params->setParam(FURNITURE_HEIGHT, ParamStorage(7.0)), Err_Success);
        };
        // The family's defaults and each type have their own copy of the formulas, so all of them
        // need the old form.
        makeOld(table->getDefaultParamsForWrite());
        for (FamilySymbol* type : {small, large})
            makeOld(type->getParamsForWrite());
    }
    OldDocument old(doc, 1000);
    ADocument* opened = old.open();
    EXPECT_TRUE(old.tells("Shelves * 2"));
    // The same formula is lost in the family and in both types, but the user should read about it
    // once.
    EXPECT_EQ(std::count_if(old.opened.changes.begin(), old.opened.changes.end(),
                            [](const AString& line) { return line.contains("can't be read any more"); }),
              1);
    while (claimReport("Error parsing formula in upgrade: Shelves * 2")) {  // from the family and from each type
    }
    const FamilyParams& params = opened->getElementAs<FamilySymbol>(small->getId())->getParams();
    EXPECT_FALSE(params.getExpression(FURNITURE_HEIGHT));
    ParamStorage height;
    EXPECT_EQ(params.getParam_(FURNITURE_HEIGHT, &height), Err_Success);
    EXPECT_EQ(height, ParamStorage(7.0));
    old.expectDone();
    expectSmallFollows(opened);
}

// The texts were stored separately from the family's parameters.
TEST_F(OldShelves, FormulasStoredAsTextAreKept) {
    {
        const ADocument::LoadingScope unnoticed(&doc);
        // The text is stored as a parameter of the family. With the expressions removed from the
        // defaults and the types, it is the only place left from which the formula can be
        // restored.
        table->addParamAString(depth, "=Width / 3");
        EXPECT_EQ(table->getDefaultParamsForWrite()->setExpression(depth, nullptr), Err_Success);
        for (FamilySymbol* type : {small, large})
            EXPECT_EQ(type->getParamsForWrite()->setExpression(depth, nullptr), Err_Success);
    }
    OldDocument old(doc, 490);
    ADocument* opened = old.open();
    old.expectDone();
    expectSmallFollows(opened);
}

// ---- Components ----------------------------------------------------------------------------------------------------

struct OldColumn : ColumnProject {
    OldColumn() : ColumnProject(ColumnFamily(), 3, 7) {}
};

TEST_F(OldColumn, ColumnWithoutATopLevelKeepsItsHeight) {
    FamilyInstance* column = nullptr;
    change([&] { column = ColumnFamily::place(&building, type, {0, 0, 3}, base, top); });
    expectHeights(column, 3, 7);
    OldDocument old(project, 599);
    // Only the reference to the top level is lost, as the replaced text contains its id. The
    // reference to the base level stays.
    old.rewrite(column->getId(), "\"m_elemId\":" + std::to_string(top->getId().getInt()), "\"m_elemId\":-1");
    ADocument* opened = old.open();
    const auto* found = opened->getElementAs<FamilyInstance>(column->getId());
    expectHeights(found, 3, 7);
    // The column is now bound to its base level at both ends. Its top at 7 is kept as an offset
    // from the base at 3, which is 7 - 3 = 4.
    EXPECT_EQ(found->getParameterValue(FAMILY_TOP_LEVEL_PARAM)->asElementId(), base->getId());
    EXPECT_NEAR(found->getParameterValue(FAMILY_TOP_LEVEL_OFFSET_PARAM)->asDouble(), 4, 1e-9);
    old.expectDone();
    // Both ends hang on the base level now, so raising it from 3 to 4 moves the top from 7 to 8
    // and leaves the length alone.
    const auto raise = [&] { opened->getElementAs<Level>(base->getId())->setElevation_(4); };
    EXPECT_EQ(World::changeIn(opened, raise), Err_Success);
    expectHeights(found, 4, 8);
    EXPECT_TRUE(opened->getTransactions().undo());
    expectHeights(opened->getElementAs<FamilyInstance>(column->getId()), 3, 7);
}

struct OldRooms : FurnishedProject {
    void TearDown() override {}
    // Takes the document separately from the instance, so one pointer serves to ask for the height
    // before and after the upgrade.
    static double heightOf(const ADocument* in, const FamilyInstance* instance) {
        return in->getElementAs<FamilyInstance>(instance->getId())->getTrf().mapPoint({0, 0, 0}).z;
    }
};

TEST_F(OldRooms, SocketStaysWhenItsFamilyBecomesWorkPlaneBased) {
    FamilySymbol* type = addFamily("Socket", OST_ElectricalFixtures, [&](Family*) {
        addBlock({0, 0, 0}, {0.1, 0.1, 0.1});
    });
    FamilyInstance* socket = nullptr;
    change([&] {
        const Level* level = addLevel(3);
        XYZ at(1, 1, 3.5);
        // The point is relative to the level: 3.5 above a level at 3 gives 6.5.
        socket = draw(FamilyInstance::create(&doc, at.data(), type->getId(), nullptr, ElementId(), level->getId()));
    });
    EXPECT_NEAR(heightOf(&doc, socket), 6.5, 1e-9);
    // Both turns start from the same doc. The changes below set fixed values, so making them twice
    // gives the same state.
    for (const int number : {1078, OldDocument::kLastNumber}) {
        {
            const ADocument::LoadingScope unnoticed(&doc);
            type->getSymbolFamily()->setWorkPlaneBased(true);
            // This level differs from the one the socket was placed on. It must be kept as it is,
            // but must not be used to work out the height, or the socket would move down.
            socket->setScheduleOnlyLevelId(floor->getId(), false);
        }
        OldDocument old(doc, number);
        EXPECT_NEAR(heightOf(old.open(), socket), 6.5, 1e-9) << number;
        EXPECT_EQ(old.opened.document->getElementAs<FamilyInstance>(socket->getId())->getScheduleOnlyLevelId(),
                  floor->getId());
        old.expectDone();
    }
}

TEST_F(OldRooms, OldDesksFollowFloorsAndTitleBlocksNeedSheets) {
    FamilySymbol* type = addFamily("Desk", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {2, 1, 1}); });
    FamilySymbol* blockType = addFamily("A1", OST_TitleBlocks, [&](Family*) { addBlock({0, 0, 0}, {841, 594, 1}); });
    Floor* slab = nullptr;
    FamilyInstance* blocks[2] = {};
    change([&] {
        // The slab lies under the desk at (4, 5), and its top is at the desk's height. The upgrade
        // can therefore find it as the floor to follow without moving the desk.
        slab = addSlab({0, 0, 0}, {9, 9, 0}, addLayers(0.3), floor);
        // The views decide what happens to the title blocks: the one in the first view is kept,
        // and the one in the floor plan is deleted and reported.
        const DBView* views[] = {draw(new DBViewDrafting(ElementId(), &doc, true)),
                                 draw(new DBViewPlan(&doc, ElementId(), floor->getId()))};
        for (int i = 0; i < 2; ++i) {
            XYZ origin;
            blocks[i] = FamilyInstance::create(&doc, origin.data(), blockType->getId());
            // The view is set before the block is added to the document by draw.
            blocks[i]->setOwnerDBView(views[i]);
            draw(blocks[i]);
        }
    });
    FamilyInstance* desk = place(type, {4, 5, 0});
    // If the desk already had a host, the test would pass without the upgrade doing anything.
    ASSERT_FALSE(desk->getFreeFamilyHostId().isValid());
    OldDocument old(doc, 59);
    ADocument* opened = old.open();
    EXPECT_NEAR(heightOf(opened, desk), 0, 1e-9);
    EXPECT_TRUE(opened->getElement(blocks[0]->getId()));
    EXPECT_FALSE(opened->getElement(blocks[1]->getId()));
    EXPECT_TRUE(old.tells("Deleted: A1"));
    old.expectDone();
    // Raising the slab shows that the desk got a host. Its height after opening would be the same
    // without one.
    const auto raise = [&] { opened->getElementAs<Floor>(slab->getId())->setHeightAboveLevel(0.25); };
    EXPECT_EQ(World::changeIn(opened, raise), Err_Success);
    EXPECT_NEAR(heightOf(opened, desk), 0.25, 1e-9);
}

// ---- Failures ------------------------------------------------------------------------------------------------------

std::string readFile(const std::string& path) {
    // Binary mode keeps the bytes as they are, so two results can be compared for any change to
    // the file. A file that can't be opened gives an empty text.
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// The document can only be saved to a new file.
void expectSavedElsewhereOnly(OldDocument& old, const std::string& before) {
    // Saving over the old file has to fail, because it still contains what was left out of the
    // opened document. The comparison at the end covers both the opening and the failed save.
    EXPECT_NE(DocumentFile::save(old.opened.document.get()), Err_Success);
    old.expectDone();
    EXPECT_EQ(readFile(old.file.path), before);
}

TEST_F(OldRooms, FailedUpgradeLeavesTheElementAndFileUnchanged) {
    const FamilySymbol* type = addFamily("Desk", OST_Furniture, [&](Family*) { addBlock({0, 0, 0}, {2, 1, 1}); });
    FamilyInstance* desks[] = {place(type, {0, 1, 0}), place(type, {5, 1, 0}), place(type, {10, 1, 0})};
    const ElementId bad = desks[1]->getId();
    // Nothing takes this object as an argument; it has to exist while the document is opened. Its
    // number is one above that of the document, so the upgrade is due.
    const Upgrade upgrade("MoveDesks", 2600, [bad](FamilyInstance& desk) {
        const XYZ way(0, 2, 0);
        // The move comes before the exception, so the failing desk has already changed when the
        // upgrade stops. Its position shows whether that is taken back.
        desk.move(way.data(), nullptr);
        if (desk.getId() == bad)
            throw std::runtime_error("No.");
    });
    OldDocument old(doc, 2599);
    // Read after OldDocument has written the file and before it is opened.
    const std::string before = readFile(old.file.path);
    const ADocument* opened = old.open();
    // Two desks move from 1 to 3, and the middle one is back at 1. The failure of one element
    // doesn't stop the upgrade for the others.
    const double expected[] = {3, 1, 3};
    for (int i = 0; i < 3; ++i)
        EXPECT_NEAR(opened->getElementAs<FamilyInstance>(desks[i]->getId())->getTrf().mapPoint({0, 0, 0}).y,
                    expected[i], 1e-9)
            << i;
    ASSERT_EQ(old.opened.leftOut.size(), 1u);
    EXPECT_TRUE(old.leavesOut(("element " + std::to_string(bad.getInt())).c_str())) << old.opened.leftOut[0];
    // The count includes the desk whose change was taken back.
    EXPECT_TRUE(old.tells("Furniture: 3 changed"));
    expectSavedElsewhereOnly(old, before);
}

TEST_F(OldShelves, TypesLostInUpgradesRemainInTheOldFile) {
    // The constructor places the small shelf first, so the first instance is taken as the one of
    // the small type.
    const ElementId shelfId = doc.getElementTable().getIds(FamilyInstance::s_GetARunTimeClass())[0];
    const Upgrade upgrade("Spoil", 2600, [id = small->getId()](FamilySymbol& type) {
        if (type.getId() == id)
            setWidth(&type, -1);
    });
    OldDocument old(doc, 2599);
    const std::string before = readFile(old.file.path);
    const ADocument* opened = old.open();
    EXPECT_FALSE(opened->getElement(small->getId()) || opened->getElement(shelfId));
    EXPECT_TRUE(opened->getElement(large->getId()));
    EXPECT_EQ(old.opened.leftOut.size(), 2u);
    EXPECT_TRUE(old.leavesOut("Small"));
    expectSavedElsewhereOnly(old, before);
}

// ---- Files of the current version ----------------------------------------------------------------------------------

// Some files don't list an upgrade of older documents, because it was declared after they were written.
TEST_F(OldRooms, CurrentFileOpensWithoutUpgrades) {
    constexpr ElementId thickness{-1001557};
    const FamilySymbol* type = addFamily("Tag", OST_FloorTags, [&](Family*) {
        ParamFormatting label;
        label.m_paramId = thickness;
        draw(new TagNote(&doc))->setParamFormattingArr({label});
    });
    // The check at the end reads the first note without asking whether there is one.
    ASSERT_EQ(type->getTagNotes().size(), 1);
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    // Such files contain no list of completed upgrades.
    DocumentUpgradeState unsaid;
    // Collects the upgrades that belong to the current number. Their rows are deleted from the
    // file, which then has the current number but doesn't say that they were done.
    unsaid.addUpgradesOfLastNumber();
    SqlDatabase db(file.path, SqlDatabase::OpenExisting);
    for (const GUIDvalue& guid : unsaid.done)
        SqlStatement(db, "DELETE FROM upgrades WHERE guid = ?").run(guid.toString().str());
    const DocumentFile::OpenResult opened = DocumentFile::open(file.path);
    ASSERT_TRUE(opened.document);
    // An upgrade that ran by mistake would show up here, as a modified document or as a line in
    // changes.
    EXPECT_FALSE(opened.document->isModified());
    EXPECT_TRUE(opened.changes.empty() && opened.leftOut.empty());
    EXPECT_EQ(opened.document->getElementAs<FamilySymbol>(type->getId())
                  ->getTagNotes()[0]
                  ->getParamFormattingArr()[0]
                  .m_paramId,
              thickness);
}

// Its work is no longer needed.
TEST_F(OldRooms, FileWithAFormerUpgradeOpens) {
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    // The connection is a temporary and ends with this statement, before the document is opened.
    // The row names an upgrade that is no longer declared, and an unknown entry must not keep the
    // file from opening.
    SqlDatabase(file.path, SqlDatabase::OpenExisting)
        .exec("INSERT OR IGNORE INTO upgrades VALUES ('3E3EA7C1-18D1-4325-BA06-2F972AACD230')");
    const DocumentFile::OpenResult opened = DocumentFile::open(file.path);
    EXPECT_TRUE(opened.document) << opened.message;
}

}  // namespace
