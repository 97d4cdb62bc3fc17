// Title blocks show what their sheet says of itself, and it can be written through them.
#include "FamilyProject.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Views/DBView.h"

namespace {

struct SheetTest : FamilyProject {
    static Err write(Element* element, ElementId id, const char* text) {
        const StringParameterValue value(text);
        return element->setParameterValue(id, &value);
    }
    static AString read(const Element* element, ElementId id) { return element->getParameterValue(id)->asString(); }
};

TEST_F(SheetTest, TheTextsOfATitleBlockAreThoseOfItsSheet) {
    const FamilySymbol* type =
        addFamily("A1", OST_TitleBlocks, [&](Family*) { addBlock({0, 0, 0}, {841, 594, 1}); });
    DBView* sheet = nullptr;
    FamilyInstance* block = nullptr;
    change([&] {
        sheet = draw(new DBViewDrafting(ElementId(), &doc, true));
        EXPECT_EQ(write(sheet, SHEET_NUMBER, "A-101"), Err_Success);
        XYZ origin;
        auto* made = FamilyInstance::create(&doc, origin.data(), type->getId());
        made->setOwnerDBView(sheet);
        block = draw(made);
    });
    EXPECT_EQ(read(block, SHEET_NUMBER), "A-101");
    EXPECT_NEAR(block->getParameterValue(SHEET_WIDTH)->asDouble(), 841, 1e-9);
    EXPECT_NEAR(block->getParameterValue(SHEET_HEIGHT)->asDouble(), 594, 1e-9);

    change([&] { EXPECT_EQ(write(block, SHEET_NAME, "Ground floor"), Err_Success); });
    EXPECT_EQ(sheet->getName(), "Ground floor");
    EXPECT_EQ(read(block, SHEET_NAME), "Ground floor");
}

}  // namespace
