// New family documents, asked for through the module's interface.
#include "Elem/Family.h"
#include "Elem/FamilyIO.h"
#include "Kernova/Level.h"
#include "Kernova/RefPlane.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/ADocument.h"
#include "TovelDB/BuiltInIds.h"
#include "TovelDB/DBView.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/DocTransactions.h"
#include "TovelDB/DocumentFile.h"
#include "TovelDB/FilteredElementCollector.h"
#include "TovelDB/StyleSettings.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace {

// Creates family documents through DLLAccess_Tarnhold and checks their starting content: the owner
// family, its elevations, reference planes and host data. The fixture holds a document with
// nothing but its style settings, and create() turns it into a family document of the given
// category. Furniture is checked in detail, including a round trip through a file; other
// categories run through one parameterized test fed by a table of CategoryCase. The last test
// makes sure that a refused request leaves the document as it was.
struct NewFamilyTest : testing::Test {
    NewFamilyTest() { initStyleSettings(&doc, UnitSystem::Metric); }

    bool create(ElementId categoryId) {
        return DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&doc, AString(), categoryId);
    }

    ADocument doc;
};

// Names stay in the order in which the collector returns the views. The tests compare whole
// vectors, so a different order fails just as a missing view does.
std::vector<AString> viewNames(const ADocument& doc) {
    std::vector<AString> names;
    for (const DBViewSection* view : FilteredElementCollector::findAllElementsOfType<DBViewSection>(&doc))
        names.push_back(view->getName());
    return names;
}

// A plane's reference name is an integer, comparable with the FamilyPredefRef values. Duplicates
// are kept: a generic annotation is expected to give {14, 14}.
std::vector<int> planeNames(const ADocument& doc) {
    std::vector<int> names;
    for (const RefPlane* plane : FilteredElementCollector::findAllElementsOfType<RefPlane>(&doc))
        names.push_back(plane->getReferenceName());
    return names;
}

TEST_F(NewFamilyTest, FurnitureStartsWithALevelViewsAndPlanesAndComesBackFromTheFile) {
    ASSERT_TRUE(create(OST_Furniture));
    const Family* family = getOwnerFamily(&doc);
    ASSERT_TRUE(family);
    EXPECT_TRUE(doc.isFamilyOwned());
    EXPECT_EQ(family->getFamilyCategoryId(), OST_Furniture);
    EXPECT_TRUE(family->isModel());
    EXPECT_FALSE(family->is2d());
    EXPECT_FALSE(family->isParametric());
    EXPECT_EQ(FilteredElementCollector::findAllElementsOfType<Level>(&doc).size(), 1u);
    EXPECT_EQ(viewNames(doc), (std::vector<AString>{"Front", "Back", "Left", "Right"}));
    EXPECT_EQ(planeNames(doc), (std::vector<int>{FamilyPredefRef::CenterFrontBack, FamilyPredefRef::NotAReference,
                                                 FamilyPredefRef::CenterLeftRight}));
    vetteFamilyContents(&doc);
    // Making the family must not leave a step with which the user could undo it.
    EXPECT_EQ(doc.getTransactions().getNumUndoSteps(), 0);

    const std::string path = (std::filesystem::temp_directory_path() / "NewFamilyTest.doc").string();
    ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    const DocumentFile::OpenResult opened = DocumentFile::open(path);
    // The file goes before the first check of the opened document, so a failure below leaves
    // nothing in the temporary directory. The checks that follow work on a document whose file no
    // longer exists.
    std::filesystem::remove(path);
    ASSERT_TRUE(opened.document) << opened.message.c_str();
    ASSERT_TRUE(getOwnerFamily(opened.document.get()));
    // Equal vectors mean that the planes also kept their order in the file.
    EXPECT_EQ(planeNames(*opened.document), planeNames(doc));
    vetteFamilyContents(opened.document.get());
}

// What families of other categories start with, as far as it differs.
struct CategoryCase {
    const char* name;
    ElementId categoryId;
    std::vector<AString> elevations;
    std::vector<int> planes;
    // The length must match getNumDummyRefTypeIds(), but only the first entry is compared by
    // value. A second host type in a case would need a further check in the test.
    std::vector<int> hostTypes;
    int numDummyRefs;
    bool is2d;
};

class NewFamilyOfCategoryTest : public NewFamilyTest, public testing::WithParamInterface<CategoryCase> {};

// Runs once for each CategoryCase, with a new document every time. An empty list in a case is an
// expectation too: a curtain panel must have no section views and no reference planes at all.
TEST_P(NewFamilyOfCategoryTest, StartsWithWhatItsInstancesAttachTo) {
    const CategoryCase& expected = GetParam();
    ASSERT_TRUE(create(expected.categoryId));
    const Family* family = getOwnerFamily(&doc);
    EXPECT_EQ(viewNames(doc), expected.elevations);
    EXPECT_EQ(planeNames(doc), expected.planes);
    EXPECT_EQ(family->getNumDummyRefs(), expected.numDummyRefs);
    EXPECT_EQ(family->getNumDummyRefTypeIds(), int(expected.hostTypes.size()));
    // Without an expected host type there is no entry 0 to ask for.
    if (!expected.hostTypes.empty())
        EXPECT_EQ(family->getHostType(0), expected.hostTypes[0]);
    EXPECT_EQ(family->is2d(), expected.is2d);
    vetteFamilyContents(&doc);
}

const std::vector<AString> kModelViews{"Front", "Back", "Left", "Right"};
const std::vector<AString> kInsertViews{"Interior", "Exterior", "Left", "Right"};
// The order counts here as well, and {4, 1} in the cases below means that the middle plane is
// absent.
const std::vector<int> kModelPlanes{4, 12, 1};
INSTANTIATE_TEST_SUITE_P(
    All, NewFamilyOfCategoryTest,
    testing::Values(
        CategoryCase{"Door", OST_Doors, kInsertViews, kModelPlanes, {FamHost::Wall}, 1, false},
        CategoryCase{"Window", OST_Windows, kInsertViews, kModelPlanes, {FamHost::Wall}, 1, false},
        CategoryCase{"Column", OST_Columns, kModelViews, kModelPlanes, {FamHost::Level}, 2, false},
        CategoryCase{"Mass", OST_Mass, {"North", "South", "West", "East"}, {4, 1}, {}, 0, false},
        CategoryCase{"CurtainPanel", OST_CurtainWallPanels, {}, {}, {}, 0, false},
        CategoryCase{"Profile", OST_ProfileFamilies, {}, {4, 1}, {}, 0, true},
        CategoryCase{"RebarShape", OST_RebarShape, {}, {4, 1}, {}, 0, true},
        CategoryCase{"GenericAnnotation", OST_GenericAnnotation, {}, {14, 14}, {}, 0, true},
        CategoryCase{"SectionHead", OST_SectionHeads, {}, {4, 2, 0}, {}, 0, true}),
    [](const auto& info) { return std::string(info.param.name); });

// Nothing of a family that cannot be made stays behind.
TEST_F(NewFamilyTest, AnUnknownCategoryOrAMissingTemplateFamilyIsRefusedWithoutAChange) {
    // Elements left over from a half-made family would raise this count, even if the document had
    // no owner family.
    const size_t before = doc.getAllElementIds().size();
    EXPECT_FALSE(create(ElementId(-77)));
    EXPECT_FALSE(create(ElementId()));
    EXPECT_FALSE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&doc, "Chair", ElementId()));
    EXPECT_EQ(doc.getAllElementIds().size(), before);
    EXPECT_FALSE(getOwnerFamily(&doc));
    // The missing category has to be reported by name. How many assertions come along is left
    // open, so the loop claims them until none is left; it ends because a claimed report is not
    // found again.
    EXPECT_TRUE(claimReport("Family Category Id not supplied"));
    while (claimReport("Assertion failed"))
        continue;
}

}  // namespace
