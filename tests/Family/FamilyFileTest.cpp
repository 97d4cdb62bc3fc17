// Families are the same after saving and reopening, and undo reverts changes made by a transaction.
#include "CurveDrivers/FamilyCurveRef.h"
#include "Family/FamilyMgr.h"
#include "Family/FamilyReferenceIdxMgr.h"
#include "FamilyWorld.h"
#include "Ostrel/ObjectText.h"
#include "Pictal/GLine.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "Types/FamilySymbol.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace {

// Two objects count as the same when their written text is the same, so one comparison covers what
// the writer puts out instead of a check per getter.
std::string textOf(const AObject& object) { return std::string(ObjectWriter().write(object)); }

// The file at path is removed after each test; for a test that wrote no file, remove just returns
// false.
struct FamilyFileTest : testing::Test, FamilyWorld {
    const std::string path = (std::filesystem::temp_directory_path() / "FamilyFileTest.doc").string();
    ~FamilyFileTest() override { std::filesystem::remove(path); }
};

TEST_F(FamilyFileTest, ASavedFamilyIsTheSameAfterReopening) {
    makeFamilyDocument();
    FamilySymbol* type = nullptr;
    ASSERT_EQ(change([&] {
                  family->setFamilyCategoryId(OST_Furniture);
                  family->addUserParam(FURNITURE_WIDTH, 2.0);
                  family->addDummyRefId(ElementId(5), ElementId(12));
                  // The first pair names a counterpart and this one has a default ElementId, so
                  // both forms go through the file.
                  family->addDummyRefId(ElementId(6), ElementId());
                  family->addDummyRefTypeId(FamHost::WorkPlane);
                  family->setElevationFixed(true);
                  family->setFixedElevation(3.5);
                  type = add(family->createSymbol());
                  type->setName("Small");
                  GLine line;
                  // In doubles 0.1 + 0.2 is 0.30000000000000004, which takes 17 significant digits
                  // to write without loss.
                  line.setEnds(XYZ(0, 0, 0), XYZ(0.1 + 0.2, 0, 0));
                  type->getRefsForWrite()->append(FamilySymCurveRef::create(&line, 0.25, 0.0));
                  getOrCreateFamilyMgr(&doc);
              }),
              0);
    // The texts are taken after the commit and before saving, so they hold the state that goes
    // into the file.
    const std::string familyText = textOf(*family), typeText = textOf(*type);
    ASSERT_EQ(DocumentFile::saveAs(&doc, path), 0);

    const DocumentFile::OpenResult opened = DocumentFile::open(path);
    ASSERT_TRUE(opened.document) << opened.message.c_str();
    const Family* read = getOwnerFamily(opened.document.get());
    ASSERT_TRUE(read);
    EXPECT_EQ(textOf(*read), familyText);
    // Index 0 is the type added by addDummyRefTypeId above.
    EXPECT_EQ(read->getHostType(0), FamHost::WorkPlane);
    EXPECT_EQ(textOf(*opened.document->getElement(type->getId())), typeText);
    EXPECT_TRUE(getFamilyMgr(opened.document.get()));
}

TEST_F(FamilyFileTest, UndoAndRedoRestoreWholeFamilies) {
    const std::string before = textOf(*family);
    // Three changes share one transaction, so a single undo has to revert them together.
    change([&] {
        family->updateDummyRefIds({ElementId(7), ElementId(9)});
        family->setIsUserCreated(false);
        family->addUserParam(FURNITURE_WIDTH, 2.0);
    });
    const std::string after = textOf(*family);
    // Without a visible difference here, the undo and redo checks below would prove nothing.
    EXPECT_NE(before, after);
    ASSERT_TRUE(undo());
    EXPECT_EQ(textOf(*family), before);
    ASSERT_TRUE(redo());
    EXPECT_EQ(textOf(*family), after);
}

// Older documents list families by id only, with duplicates.
TEST_F(FamilyFileTest, DuplicatesInOldFamilyListsAreDropped) {
    // Of the ids 7, 9 and 7, the second 7 is dropped on reading, which leaves two families.
    const Owner<FamilyMgr> manager =
        ObjectReader::readSingle<FamilyMgr>(R"({"@class":"FamilyMgr","@v":3,"m_loadedFamilyIds":[7,9,7]})");
    ASSERT_TRUE(manager);
    ASSERT_EQ(manager->getNumLoadedFamilies(), 2);
}

}  // namespace
