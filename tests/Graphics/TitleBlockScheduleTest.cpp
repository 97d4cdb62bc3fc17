// Schedules contained in a title block family are displayed on every sheet with that title block.
#include "Annora/ScheduleInstance.h"
#include "Annora/TextNoteAttributes.h"
#include "Authoring/NewFamily.h"
#include "FamilyProject.h"
#include "Pictal/GRep.h"
#include "Pictal/GText.h"
#include "TovelDB/Search/ElemIter.h"
#include "tests/support/LoadFamily.h"

namespace {

// Checks that the schedules of a title block family appear on a sheet together with the block and
// disappear with it. loadBlock draws a family in a document of its own, with one schedule shown
// twice, and loads it through a file. addSheet and addTo then place it in the project, and read
// turns the schedules found on one sheet into strings that can be compared as a whole. The tests
// depend on the order of their changes, because undo takes back the latest one.
struct TitleBlockScheduleTest : FamilyProject {
    // Loads the type from a family file.
    const FamilySymbol* loadBlock(const char* name, const ScheduleSchema& schema) {
        ADocument drawn;
        initStyleSettings(&drawn, UnitSystem::Metric);
        EXPECT_TRUE(createFamilyOfCategory(&drawn, OST_TitleBlocks, false));
        World::changeIn(&drawn, [&] {
            const ElementId large = drawn.addSymbol(new TextNoteAttributes(&drawn, "Large", 0.02), ElementId());
            const ScheduleData rows({}, 0.0, {{"1", "May"}, {"2", "June"}});
            // The rows have two cells each, whatever the schema says. A schema with one heading
            // therefore still shows both columns, the second without a heading.
            auto* made = new DBViewSchedule(ElementId(), &drawn, schema, rows);
            made->setName_("Changes");
            made->setTextTypeIds(large, ElementId(), large);
            const ElementId schedule = drawn.addElement(made);
            // The instance at 70 is added before the one at 10. The expected lists use this order,
            // so it must survive loading and placing.
            drawn.addElement(new ScheduleInstance(&drawn, schedule, {70, 50, 0}));
            drawn.addElement(new ScheduleInstance(&drawn, schedule, {10, 50, 0}));
        });
        // The temporary file has to exist until loadFamily has read it, so it lives to the end of
        // the method.
        const TempFile file;
        const AString path = (file.folder + "/" + name).c_str();
        EXPECT_EQ(DocumentFile::saveAs(&drawn, path), Err_Success);
        return loadFamily(&doc, path);
    }
    DBView* addSheet() {
        DBView* sheet = nullptr;
        change([&] {
            sheet = draw(new DBViewDrafting(ElementId(), &doc, true));
            sheet->setViewFrameInfo(1.0, nullptr, nullptr, nullptr, nullptr);
        });
        return sheet;
    }
    FamilyInstance* addTo(DBView* sheet, const FamilySymbol* type, XYZ origin = XYZ()) {
        FamilyInstance* block = nullptr;
        change([&] {
            auto* made = FamilyInstance::create(&doc, origin.data(), type->getId());
            made->setOwnerDBView(sheet);
            block = draw(made);
        });
        return block;
    }
    // The schedules on a sheet: name, position and texts.
    static std::vector<std::string> read(const ADocument& in, ElementId sheet) {
        std::vector<std::string> found;
        for (ElemIter it(in, ScheduleInstance::s_GetARunTimeClass()); !it.isDone(); it.increment()) {
            const auto* instance = static_cast<const ScheduleInstance*>(it.getElement());
            // Schedules of other sheets are in the same document and are skipped here. The result
            // for a sheet without any is an empty list.
            if (instance->getOwnerDBViewId() != sheet)
                continue;
            std::string text = instance->getSchedule_()->getName().c_str();
            // The position is rounded to a whole number, so the strings don't depend on small
            // numerical differences.
            text += " at " + std::to_string(std::lround(instance->getPoint().x)) + ":";
            const Owner<GRep> graphics = instance->getOwnerDBView()->getGRep(instance);
            // Graphics can be null, in which case only the name and position are listed. Only
            // direct subnodes are searched for texts.
            for (int i = 0; graphics && i < graphics->numSubNodes(); ++i)
                if (const auto* node = asKindOf<GText>(graphics->getSubNode(i)))
                    text += std::string(" ") + node->getText().c_str();
            found.push_back(text);
        }
        return found;
    }
};

using Texts = std::vector<std::string>;

TEST_F(TitleBlockScheduleTest, SchedulesAreAddedAndRemovedWithTheTitleBlock) {
    const FamilySymbol* type = loadBlock("A1", ScheduleSchema("Revisions", {"No.", "Date"}));
    const FamilySymbol* otherType = loadBlock("A2", ScheduleSchema("", {"No."}));
    ASSERT_TRUE(type && otherType);
    // Ids are kept instead of pointers, since the same sheets are also looked up in a reopened
    // document.
    const ElementId first = addSheet()->getId(), second = addSheet()->getId();
    const Texts none,
        one{"Revision Schedule at 70: Revisions No. 1 2 Date May June",
            "Revision Schedule at 10: Revisions No. 1 2 Date May June"},
        other{"Revision Schedule 2 at 75: Revisions No. 1 2 Date May June",
              "Revision Schedule 2 at 15: Revisions No. 1 2 Date May June"};
    const ElementId block = addTo(doc.getElementAs<DBView>(first), type)->getId();
    EXPECT_EQ(read(doc, first), one);
    // The block is placed at x = 5, so its schedules are expected at 70 + 5 = 75 and 10 + 5 = 15.
    // The second sheet gets a schedule with a name of its own.
    addTo(doc.getElementAs<DBView>(second), type, {5, 0, 0});
    EXPECT_EQ(read(doc, second), other);
    EXPECT_EQ(read(*reopen(), second), other);
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_EQ(read(doc, second), none);
    EXPECT_EQ(read(doc, first), one);

    // The new type brings its own schedules, which replace the former ones instead of being added
    // to them. Its schema has no title and one heading, so the title is the name "Changes" and
    // "Date" is absent.
    change([&] { Drawing::changeType(doc.getElement(block), otherType->getId()); });
    EXPECT_EQ(read(doc, first), (Texts{"Revision Schedule at 70: Changes No. 1 2 May June",
                                       "Revision Schedule at 10: Changes No. 1 2 May June"}));
    // Moving the block by 3 must shift both schedules by the same distance, to 73 and 13.
    change([&] { EXPECT_EQ(doc.getElement(block)->move(XYZ(3, 0, 0).data(), nullptr), Err_Success); });
    EXPECT_EQ(read(doc, first), (Texts{"Revision Schedule at 73: Changes No. 1 2 May June",
                                       "Revision Schedule at 13: Changes No. 1 2 May June"}));
    change([&] { doc.deleteElementAndChildren(block); });
    EXPECT_EQ(read(doc, first), none);
    // The views that hold the rows must be gone too, and not just their instances on the sheet.
    for (const DBView* view : doc.getAllDBViews())
        EXPECT_FALSE(asKindOf<DBViewSchedule>(view));
}

TEST_F(TitleBlockScheduleTest, ScheduleTextsKeepTheSizeFromTheFamily) {
    const FamilySymbol* type = loadBlock("A1", ScheduleSchema("Revisions", {"Date"}));
    ASSERT_TRUE(type);
    addTo(addSheet(), type);
    std::vector<double> sizes;
    ElemIter it(doc, ScheduleInstance::s_GetARunTimeClass());
    ASSERT_FALSE(it.isDone());
    const GRep* graphics = it.getElement()->getGRep();
    for (int i = 0; i < graphics->numSubNodes(); ++i)
        if (const auto* text = asKindOf<GText>(graphics->getSubNode(i)))
            sizes.push_back(text->getSize());
    // The six texts are the title, the heading and four cells. The family gave no text type for
    // headings, so the second text has the default size, while the others keep 0.02.
    EXPECT_EQ(sizes, (std::vector{0.02, TextNoteAttributes::kDefaultTextSize, 0.02, 0.02, 0.02, 0.02}));
}

}  // namespace
