// Title blocks display parameters of their sheet, which can also be edited through them.
#include "FamilyProject.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/DBView.h"
#include "tests/support/OldDocument.h"

namespace {

// Checks that sheet texts are shared between a title block and the sheet that owns it. addBlock
// draws a block of 841 x 594 on a sheet, while write and read use the same parameter calls for
// sheets and blocks, so that one value can be compared from both sides. The second test puts the
// texts into the stored block, as versions 1 and 2 had them, and expects them on the sheet after
// loading.
struct SheetTest : FamilyProject {
    static Err write(Element* element, ElementId id, const char* text) {
        const StringParameterValue value(text);
        return element->setParameterValue(id, &value);
    }
    static AString read(const Element* element, ElementId id) { return element->getParameterValue(id)->asString(); }
    FamilyInstance* addBlock(DBView* sheet) {
        const FamilySymbol* type = addFamily("A1", OST_TitleBlocks, [&](Family*) {
            // The call is qualified because the addBlock of this struct hides the one of the base
            // class.
            FamilyProject::addBlock({0, 0, 0}, {841, 594, 1});
        });
        FamilyInstance* block = nullptr;
        change([&] {
            XYZ origin;
            auto* made = FamilyInstance::create(&doc, origin.data(), type->getId());
            made->setOwnerDBView(sheet);
            block = draw(made);
        });
        return block;
    }
};

TEST_F(SheetTest, TitleBlockTextsBelongToTheirSheet) {
    DBView* sheet = nullptr;
    change([&] {
        sheet = draw(new DBViewDrafting(ElementId(), &doc, true));
        EXPECT_EQ(write(sheet, SHEET_NUMBER, "A-101"), Err_Success);
    });
    FamilyInstance* block = addBlock(sheet);
    EXPECT_EQ(read(block, SHEET_NUMBER), "A-101");
    EXPECT_NEAR(block->getParameterValue(SHEET_WIDTH)->asDouble(), 841, 1e-9);
    EXPECT_NEAR(block->getParameterValue(SHEET_HEIGHT)->asDouble(), 594, 1e-9);

    const AString before = sheet->getName();
    change([&] { EXPECT_EQ(write(block, SHEET_NAME, "Ground floor"), Err_Success); });
    const auto expectName = [&](const ADocument& in, const char* name) {
        EXPECT_EQ(in.getElementAs<DBView>(sheet->getId())->getName(), name);
        EXPECT_EQ(read(in.getElement(block->getId()), SHEET_NAME), name);
        EXPECT_EQ(read(in.getElement(block->getId()), SHEET_NUMBER), "A-101");
    };
    expectName(doc, "Ground floor");
    expectName(*reopen(), "Ground floor");
    // This takes back the new name only. The number was written in an earlier change, so
    // expectName still looks for A-101 afterwards.
    ASSERT_TRUE(doc.getTransactions().undo());
    expectName(doc, before.c_str());
}

TEST_F(SheetTest, OldTitleBlockTextsMoveToTheirSheets) {
    DBView* sheet = nullptr;
    change([&] { sheet = draw(new DBViewDrafting(ElementId(), &doc, true)); });
    const FamilyInstance* block = addBlock(sheet);
    for (const int version : {1, 2}) {
        OldDocument old(doc, 60);
        old.rewrite(
            block->getId(), "\"FamInstTitleBlock\",\"@v\":3",
            "\"FamInstTitleBlock\",\"@v\":" + std::to_string(version) +
                ",\"m_sheetNumber\":\"A-7\",\"m_date\":\"1 May\",\"m_issueDate\":\"2 May\",\"m_drawnBy\":\"Ann\"");
        const Element* read = old.open()->getElement(sheet->getId());
        // The local variable hides the static method of the same name, hence the qualified call.
        EXPECT_EQ(SheetTest::read(read, SHEET_NUMBER), "A-7");
        EXPECT_EQ(SheetTest::read(read, SHEET_DATE), "1 May");
        // Both dates are stored in either version, but for version 1 the issue date must come from
        // m_date, so "2 May" is ignored there.
        EXPECT_EQ(SheetTest::read(read, SHEET_ISSUE_DATE), version == 1 ? "1 May" : "2 May");
        EXPECT_EQ(SheetTest::read(read, SHEET_DRAWN_BY), "Ann");
    }
}

}  // namespace
