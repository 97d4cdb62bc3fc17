// Other programs open the house that the demo program has saved.
#include "EntryPoints/FamilyFilters.h"
#include "HostProgram.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/Millimetres.h"
#include "Ostrel/ObjectText.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/SqlDatabase.h"
#include "TovelDB/Project/PerformanceAdviser.h"
#include "TovelDB/Search/FilteredElementCollector.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "Types/FamilySymbol.h"
#include "app/house/RectangleSection.h"
#include "tests/Kernova/World.h"
#include "tests/support/TempFile.h"

#include <gtest/gtest.h>

#include <map>

namespace {

// Checks that the saved house survives being opened, changed, damaged and saved again. Each test
// gets its own copy of House.project, which the demo program wrote when HostProgram first ran it.
// The tests open the copy through DocumentFile, change the document in memory and save it to the
// same path. Some also edit the database rows directly, between saving and opening, to imitate a
// missing module or a corrupt file.
struct HouseFileTest : testing::Test {
    TempFile file;
    // The first call of get() runs the demo program, so the project exists before it is copied.
    // copy_file fails with an exception if the target is already there.
    HouseFileTest() { std::filesystem::copy_file(HostProgram::get().folder + "/House.project", file.path); }

    // ASSERT_TRUE can't be used in a function that returns a value, so a failure is only recorded
    // here and callers must test the result themselves.
    Owner<ADocument> open() const {
        DocumentFile::OpenResult opened = DocumentFile::open(file.path);
        EXPECT_TRUE(opened.document) << opened.message.c_str();
        return std::move(opened.document);
    }
    // Passes over slave types even if their name matches. Returns nullptr if no type has the name.
    static FamilySymbol* findType(const ADocument& doc, const char* name) {
        AString its;
        for (ElementId id : doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass()))
            if (auto* type = doc.getElementAs<FamilySymbol>(id); !type->isASlave() && type->getName(&its) == name)
                return type;
        return nullptr;
    }
    static int count(const ADocument& doc, const ElementFilter& filter) {
        return static_cast<int>(FilteredElementCollector(&doc).wherePasses(filter).getIds().size());
    }
    // As if the class for beam sections came from another module.
    void renameSections(const char* from, const char* to) const {
        // The fields are unpacked first because replace works on plain text. There is no WHERE
        // clause, so the name changes in all rows of the table.
        SqlDatabase(file.path, SqlDatabase::OpenExisting)
            .exec(("UPDATE elements SET fields = replace(unpack(fields), '" + std::string(from) + "', '" + to + "')")
                      .c_str());
    }
};

}  // namespace

TEST_F(HouseFileTest, ProgramWithoutTheSectionModuleKeepsBeamSections) {
    renameSections("RectangleSection", "SectionOfAnotherModule");
    {
        const Owner<ADocument> doc = open();
        ASSERT_TRUE(doc);
        FamilySymbol* beam = findType(*doc, "Beam");
        EXPECT_FALSE(beam->getStructuralSection());
        // The new name gives the save a change to write in the very type whose section could not
        // be read. That section must still come through.
        World::changeIn(doc.get(), [&] { beam->setName("Joist"); });
        ASSERT_EQ(DocumentFile::save(doc.get()), Err_Success);
    }
    // The document from the block above no longer exists here, so the file is edited while the
    // test has no document open.
    renameSections("SectionOfAnotherModule", "RectangleSection");
    const Owner<ADocument> doc = open();
    ASSERT_TRUE(doc && findType(*doc, "Joist"));
    // The area is a product of two lengths, so kMm is applied twice.
    EXPECT_NEAR(findType(*doc, "Joist")->getStructuralSection()->getSectionArea(), 120 * 240 * kMm * kMm, 1e-9);
}

TEST_F(HouseFileTest, BeamsAcceptAnExternalSection) {
    Owner<ADocument> doc = open();
    ASSERT_TRUE(doc);
    const RectangleSection section(0.5, 1);
    World::changeIn(doc.get(), [&] { findType(*doc, "Beam")->setStructuralSection(&section); });
    const auto areaOf = [](const ADocument& in) {
        return findType(in, "Beam")->getStructuralSection()->getSectionArea();
    };
    EXPECT_DOUBLE_EQ(areaOf(*doc), 0.5);
    // One undo must bring back the section from the file, 120 x 240 mm, and one redo the external
    // one, which is then saved.
    ASSERT_TRUE(doc->getTransactions().undo());
    EXPECT_NEAR(areaOf(*doc), 120 * 240 * kMm * kMm, 1e-9);
    ASSERT_TRUE(doc->getTransactions().redo());
    ASSERT_EQ(DocumentFile::save(doc.get()), Err_Success);
    // From here on the values come from the file and no longer from the document that was changed
    // in memory.
    doc = open();
    const Owner<StructuralSection> kept = findType(*doc, "Beam")->getStructuralSection();
    EXPECT_DOUBLE_EQ(kept->getSectionArea(), 0.5);
    // For a section 0.5 wide and 1 high, the strong axis gives 0.5 * 1^3 / 12 = 0.04167 and the
    // weak axis 1 * 0.5^3 / 12 = 0.01042.
    EXPECT_NEAR(kept->getMomentOfInertiaStrongAxis(), 0.04167, 1e-5);
    EXPECT_NEAR(kept->getMomentOfInertiaWeakAxis(), 0.01042, 1e-5);

    EXPECT_EQ(count(*doc, ElementStructuralTypeFilter(StructuralType::Beam)), 2);
    EXPECT_EQ(count(*doc, StructuralMaterialTypeFilter(StructuralMaterialType::Wood)), 2 + 4) << "beams and posts";
    EXPECT_EQ(count(*doc, FamilyInstanceFilter(doc.get(), findType(*doc, "1500 x 1200")->getId())), 3);
}

TEST_F(HouseFileTest, AdviserReportsTheUnusedTypeOfADeletedDoor) {
    const Owner<ADocument> doc = open();
    ASSERT_TRUE(doc);
    const auto advise = [&] { return PerformanceAdviser::getPerformanceAdviser()->executeRules(doc.get()); };
    EXPECT_TRUE(advise().empty());
    const FamilySymbol* wide = findType(*doc, "1200 x 2100");
    const auto doors =
        FilteredElementCollector(doc.get()).wherePasses(FamilyInstanceFilter(doc.get(), wide->getId())).getIds();
    // The type must have exactly one door, or deleting doors[0] would not leave it unused.
    ASSERT_EQ(doors.size(), 1u);
    World::changeIn(doc.get(), [&] { doc->deleteElementAndChildren(doors[0]); });
    ASSERT_EQ(advise().size(), 1u);
    EXPECT_EQ(advise()[0].elements, kvo::Set<ElementId>{wide->getId()});
    ASSERT_TRUE(doc->getTransactions().undo());
    EXPECT_TRUE(advise().empty());
}

// The wall's door with its knob, its window and a tag are deleted, and three neighbouring walls change.
TEST_F(HouseFileTest, MissingWallRemovesOnlyItsInserts) {
    const Owner<ADocument> whole = open();
    ASSERT_TRUE(whole);
    World::changeIn(whole.get(), [&] {  // otherwise they are measured again
        for (const ElementId id :
             FilteredElementCollector(whole.get()).ofClass(LinearConstraint::s_GetARunTimeClass()).getIds())
            if (whole->getElement(id)->isElementViewSpecific())
                whole->deleteElementAndChildren(id);
    });
    // Brings the file level with the document in memory, so that the deleted constraints don't
    // count as differences below.
    ASSERT_EQ(DocumentFile::save(whole.get()), Err_Success);
    const auto doors = FilteredElementCollector(whole.get())
                           .wherePasses(FamilyInstanceFilter(whole.get(), findType(*whole, "900 x 2100")->getId()))
                           .getIds();
    ASSERT_EQ(doors.size(), 2u);  // in the front wall and in the partition
    const ElementId wall = whole->getElementAs<FamilyInstance>(doors[0])->getRawHostId();
    // The row disappears without the document's own deletion code, so the elements that refer to
    // the wall stay in the file as they were.
    SqlDatabase(file.path, SqlDatabase::OpenExisting)
        .exec(("DELETE FROM elements WHERE document = 0 AND id = " + std::to_string(wall.getInt())).c_str());
    // Must be in force before the damaged file is opened, and lasts until the end of the test.
    const DebugModes::ScopedDebugMode deleteThem("LoadCorruptFiles");
    const Owner<ADocument> mended = open();
    ASSERT_TRUE(mended);
    std::map<std::string, int> gone;
    ObjectWriter writer;
    for (ElementId id : whole->getAllElementIds()) {
        const Element* now = mended->getElement(id);
        // Copied into a string because the same writer is used again for the mended element before
        // the two texts are compared.
        const std::string before(writer.write(*whole->getElement(id)));
        if (!now)
            ++gone[whole->getElement(id)->getClassName()];
        else if (before != writer.write(*now))
            ++gone[std::string("changed ") + now->getClassName()];
    }
    // The three instances are the door, its knob and the window, and the one SWall is the deleted
    // row itself. The door in the partition must not appear among them.
    EXPECT_EQ(gone, (std::map<std::string, int>{
                        {"FamilyInstance", 3}, {"IndependentTag", 1}, {"SWall", 1}, {"changed SWall", 3}}));
    EXPECT_TRUE(claimReport("3 lists of joins"));
}
