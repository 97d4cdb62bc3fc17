// New family documents, created through the module's interface.
#include "Authoring/NewFamily.h"
#include "Family/Family.h"
#include "Kernova/Datums/Level.h"
#include "Kernova/Datums/RefPlane.h"
#include "Module/UserInterfaceHooks.h"
#include "Ostrel/DebugMode.h"
#include "Ostrel/ReportSinks.h"
#include "Parameters/LinesOfNodes.h"
#include "Pictal/GGroup.h"
#include "Pictal/GLine.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyCategories.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/ManageDocTemplates.h"
#include "TovelDB/Project/DocTemplateScope.h"
#include "TovelDB/Search/FilteredElementCollector.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/StyleSettings.h"
#include "app/house/InsertFamily.h"
#include "tests/support/LoadFamily.h"
#include "tests/support/TempFile.h"

#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>
#include <map>

namespace {

// Exercises the creation of family documents and checks the elements, flags, failures and saved
// files that come out of it. The fixture starts each test with a metric document that holds no
// family; create() turns it into a family of one category, and the tests then read back its views,
// reference planes and hosts. Other tests build families on documents of their own, through
// document templates, or with InsertFamily inside an open transaction. In those transaction tests
// the outcome depends on the commit, so results are read only after it.
struct NewFamilyTest : testing::Test {
    NewFamilyTest() { initStyleSettings(&doc, UnitSystem::Metric); }

    // The empty AString leaves the category as the only input that varies. A refusal comes back as
    // false, and getOwnerFamily(&doc) is then null, so callers assert on the result before they
    // use the family.
    bool create(ElementId categoryId) {
        return DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&doc, AString(), categoryId);
    }

    // GoogleTest constructs a new fixture for each test and each parameter, so changes made here
    // never reach another test.
    ADocument doc;
};

// Names come in the order in which the collector finds the views, so comparing with a list checks
// order and count as well as text. Only section views are gathered: an empty result does not mean
// that the document has no views.
std::vector<AString> viewNames(const ADocument& doc) {
    std::vector<AString> names;
    for (const DBViewSection* view : FilteredElementCollector::findAllElementsOfType<DBViewSection>(&doc))
        names.push_back(view->getName());
    return names;
}

// Returns the integer reference names, in collector order. Duplicates are kept, which matters for
// generic annotations, where two planes share the value 14.
std::vector<int> planeNames(const ADocument& doc) {
    std::vector<int> names;
    for (const RefPlane* plane : FilteredElementCollector::findAllElementsOfType<RefPlane>(&doc))
        names.push_back(plane->getReferenceName());
    return names;
}

TEST_F(NewFamilyTest, NewFurnitureFamiliesHaveALevelViewsAndPlanes) {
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
    // Creating the family must not count as an undoable step, so a new document starts with an
    // empty undo history.
    EXPECT_EQ(doc.getTransactions().getNumUndoSteps(), 0);

    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    const DocumentFile::OpenResult opened = DocumentFile::open(file.path);
    ASSERT_TRUE(opened.document) << opened.message.c_str();
    ASSERT_TRUE(getOwnerFamily(opened.document.get()));
    // Compares with the document still in memory, so the planes must survive the save in number,
    // value and order.
    EXPECT_EQ(planeNames(*opened.document), planeNames(doc));
    vetteFamilyContents(opened.document.get());
}

// Initial content that differs between categories.
struct CategoryCase {
    // Becomes the last part of the test's name, so it must be unique among the rows and hold only
    // letters, digits or underscores.
    const char* name;
    ElementId categoryId;
    std::vector<AString> elevations;
    std::vector<int> planes;
    // The number of entries is checked against the family, but only the first entry is compared by
    // value.
    std::vector<int> hostTypes;
    // Independent of the size of hostTypes: a column has one host type but 2 dummy references, a
    // curtain panel has none but 4.
    int numDummyRefs;
    bool is2d;
};

class NewFamilyOfCategoryTest : public NewFamilyTest, public testing::WithParamInterface<CategoryCase> {};

TEST_P(NewFamilyOfCategoryTest, ANewFamilyHasTheHostsOfItsCategory) {
    const CategoryCase& expected = GetParam();
    ASSERT_TRUE(create(expected.categoryId));
    const Family* family = getOwnerFamily(&doc);
    EXPECT_EQ(viewNames(doc), expected.elevations);
    EXPECT_EQ(planeNames(doc), expected.planes);
    EXPECT_EQ(family->getNumDummyRefs(), expected.numDummyRefs);
    EXPECT_EQ(family->getNumDummyRefTypeIds(), int(expected.hostTypes.size()));
    // Host type 0 is asked for only where the row expects one; a mass or a profile, for example,
    // has none.
    if (!expected.hostTypes.empty()) {
        EXPECT_EQ(family->getHostType(0), expected.hostTypes[0]);
    }
    EXPECT_EQ(family->is2d(), expected.is2d);
    vetteFamilyContents(&doc);
}

const std::vector<AString> kModelViews{"Front", "Back", "Left", "Right"};
// Doors and windows name their first two views by the sides of a wall instead of Front and Back;
// Left and Right stay the same.
const std::vector<AString> kInsertViews{"Interior", "Exterior", "Left", "Right"};
const std::vector<int> kModelPlanes{4, 12, 1};
// Each row becomes a separate test named after its first field, such as the one ending in "/Door",
// so one failing category does not hide the others.
INSTANTIATE_TEST_SUITE_P(
    All, NewFamilyOfCategoryTest,
    testing::Values(CategoryCase{"Door", OST_Doors, kInsertViews, kModelPlanes, {FamHost::Wall}, 1, false},
                    CategoryCase{"Window", OST_Windows, kInsertViews, kModelPlanes, {FamHost::Wall}, 1, false},
                    CategoryCase{"Column", OST_Columns, kModelViews, kModelPlanes, {FamHost::Level}, 2, false},
                    CategoryCase{"Mass", OST_Mass, {"North", "South", "West", "East"}, {4, 1}, {}, 0, false},
                    CategoryCase{"CurtainPanel", OST_CurtainWallPanels, {}, {}, {}, 4, false},
                    CategoryCase{"Profile", OST_ProfileFamilies, {}, {4, 1}, {}, 0, true},
                    CategoryCase{"RebarShape", OST_RebarShape, {}, {4, 1}, {}, 0, true},
                    CategoryCase{"GenericAnnotation", OST_GenericAnnotation, {}, {14, 14}, {}, 0, true},
                    CategoryCase{"SectionHead", OST_SectionHeads, {}, {4, 2, 0}, {}, 0, true}),
    [](const auto& info) { return std::string(info.param.name); });

// A failed attempt leaves nothing behind.
TEST_F(NewFamilyTest, InvalidCategoriesAndTemplatesAreRefused) {
    const size_t before = doc.getAllElementIds().size();
    EXPECT_FALSE(create(ElementId(-77)));
    EXPECT_FALSE(create(ElementId()));
    // Text in the second argument does not make up for a missing category.
    EXPECT_FALSE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&doc, "Chair", ElementId()));
    EXPECT_EQ(doc.getAllElementIds().size(), before);
    EXPECT_FALSE(getOwnerFamily(&doc));
    EXPECT_TRUE(claimReport("Family Category Id not supplied"));
    // Claims whatever assertion reports the refused calls left, until claimReport() returns false.
    // Any number is accepted, including none.
    while (claimReport("Assertion failed"))
        continue;
}

// Only offered when templates are made, and only if the user confirms.
TEST_F(NewFamilyTest, AGenericModelCanBePlacedByPoints) {
    // Both modes stay on until the end of the test, because they last as long as these two
    // objects.
    const DebugModes::ScopedDebugMode templates("TemplateCreation"), offer("AllowCreateFlexGenericModelTemplateOption");
    // Answers the confirmation with yes, so no user is needed.
    setUIIFunInst_confirmCreateFlexibleFamily([] { return true; });
    const bool created = create(OST_GenericModel);
    // The hook outlives this test, so it is cleared before the assertion below: a failing ASSERT
    // returns at once and would leave the hook set for later tests.
    setUIIFunInst_confirmCreateFlexibleFamily(nullptr);
    ASSERT_TRUE(created);
    EXPECT_TRUE(getOwnerFamily(&doc)->isNew2010());
    EXPECT_TRUE(getOwnerFamily(&doc)->isAdaptiveComponent(nullptr));
    EXPECT_EQ(planeNames(doc), (std::vector<int>{FamilyPredefRef::CenterFrontBack, FamilyPredefRef::CenterLeftRight}));
    for (const RefPlane* plane : FilteredElementCollector::findAllElementsOfType<RefPlane>(&doc)) {
        EXPECT_TRUE(plane->hasOwnSurface());
        // A normal without a z component means that the plane is vertical. A normal of (0, 1, 0)
        // passes, while (0, 0, 1) gives 1 and fails.
        EXPECT_NEAR(std::abs(plane->getNrmVec().z), 0.0, 1e-9);
    }
    const auto views = FilteredElementCollector::findAllElementsOfType<DBView3d>(&doc);
    ASSERT_EQ(views.size(), 1u);
    EXPECT_EQ(views[0]->getViewDisplayMgr().getGroundColor(), 0xC0C0C0);
}

// Older versions named elevations of families after compass directions.
TEST_F(NewFamilyTest, OldElevationNamesAreConvertedToSides) {
    ASSERT_TRUE(create(OST_Furniture));
    const auto views = FilteredElementCollector::findAllElementsOfType<DBViewSection>(&doc);
    // Assigned by position to the views that start as Front, Back, Left and Right. "Detail" is no
    // compass direction and must come through unchanged.
    const char* oldNames[] = {"South", "North", "West", "Detail"};
    // Puts all four old names back before each upgrade, so the second call does not start from
    // names that the first has converted. Renaming, the in-place flag and the upgrade share one
    // transaction, and the names are read after its commit.
    const auto rename = [&](bool inPlace) {
        Transaction transaction({}, &doc, AString("test"));
        for (int i = 0; i < 4; ++i)
            views[i]->setName_(oldNames[i]);
        getOwnerFamily(&doc)->setInPlace(inPlace);
        DLLAccess_Tarnhold::getInstance()->upgradeElevationViewNames(&doc);
        transaction.commit();
        return viewNames(doc);
    };
    EXPECT_EQ(rename(false), (std::vector<AString>{"Front", "Back", "Left", "Detail"}));
    // Families made in place keep their compass names; the same input was converted above when the
    // flag was false.
    EXPECT_EQ(rename(true), (std::vector<AString>{"South", "North", "West", "Detail"}));
}

TEST(CollectGLines, LinesAreCollectedInDrawingOrder) {
    GGroup root;
    auto* group = new GGroup;
    const GLine* lines[3] = {new GLine({0, 0, 0}, {1, 0, 0}), new GLine({0, 0, 0}, {2, 0, 0}),
                             new GLine({0, 0, 0}, {3, 0, 0})};
    root.attachSubNode(const_cast<GLine*>(lines[0]));
    root.attachSubNode(group);
    // An empty group ahead of the second line must add nothing and must not end the walk.
    group->attachSubNode(new GGroup);
    group->attachSubNode(const_cast<GLine*>(lines[1]));
    root.attachSubNode(const_cast<GLine*>(lines[2]));
    Arr<const GLine*> found;
    collectGLinesFromGNode(&root, &found, true);
    // The walk goes into a group at the point where it is attached: lines[0], then lines[1] inside
    // the group, then lines[2].
    EXPECT_EQ(found, (Arr<const GLine*>{lines[0], lines[1], lines[2]}));
    collectGLinesFromGNode(lines[0], &found, true);  // the node itself is never included
    // The list still has the three earlier lines, so the call neither added to it nor cleared it.
    EXPECT_EQ(found.size(), 3);
}

TEST(FamilyTemplateTest, NewFamilyDocumentsHaveTheRequestedCategory) {
    // The category travels through the shared template scope, not through an argument. It has to
    // be set before the document is opened and reset afterwards, or later openings would inherit
    // it.
    const auto open = [](ElementId categoryId) {
        docTemplateScope()->setFamCatToUse(categoryId);
        ProjectRef opened = ManageDocTemplates::s_pManageDocTemplates()->specialOpenDocumentFile(
            DocTemplateSpec(DocTemplateSpec::FamilyDocument), AString(), AString(), false, true, UnitSystem::Metric);
        docTemplateScope()->setFamCatToUse(ElementId());
        return opened;
    };
    for (const ElementId categoryId : {OST_Furniture, OST_Doors, OST_GenericAnnotation, OST_ProfileFamilies}) {
        const ProjectRef opened = open(categoryId);
        ASSERT_TRUE(opened.isValidProject());
        const FamilyBase* family = opened.getDocument()->getOwnerFamilyBase();
        ASSERT_TRUE(family);
        EXPECT_EQ(family->getCategoryId(), categoryId);

        ADocument project;
        initStyleSettings(&project, UnitSystem::Metric);
        // The reason is optional: null is passed where only the answer matters.
        EXPECT_TRUE(isFamilyCompatibleWithDoc(&project, family, nullptr));
        const ProjectRef profile = open(OST_ProfileFamilies);
        ResourceId reason;
        // A profile document takes every family except three-dimensional model families.
        // Furniture, with isModel() true and is2d() false, gives false here, and a reason must
        // then be set; for accepted families the reason stays invalid.
        EXPECT_EQ(isFamilyCompatibleWithDoc(profile.getDocument(), family, &reason),
                  !family->isModel() || family->is2d());
        EXPECT_EQ(reason.isValid(), family->isModel() && !family->is2d());
    }
}

TEST(FamilyTemplateTest, FamiliesOfAllCategoriesLoadWhereTheyFit) {
    ADocument project;
    initStyleSettings(&project, UnitSystem::Metric);
    Arr<ElementId> categories;
    getAcceptableFamilyCategories(&project, true, true, false, &categories);
    // Keeps the loop from passing on a nearly empty list; at least 21 categories are required.
    ASSERT_GT(categories.size(), 20);
    const TempFile folder;
    // Maps the id of each loaded type to the category it must still have once the project is
    // reopened.
    std::map<ElementId, ElementId> loaded;  // categories of the types
    AString chair;
    for (const ElementId categoryId : categories) {
        if (categoryId == OST_ProfileFamilies)
            continue;  // need a profile
        SCOPED_TRACE(categoryId.getInt());
        ADocument author;
        initStyleSettings(&author, UnitSystem::Metric);
        if (!DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&author, AString(), categoryId)) {
            // Records the failure and goes on, so the remaining categories are still tried; an
            // ASSERT would end the whole test.
            ADD_FAILURE() << "no template";
            continue;
        }
        // The sign is flipped for the file name: an id of -5 gives "Family 5.zpk". Different
        // categories therefore never share a file.
        const AString path = AString::format("%s/Family %d.zpk", folder.folder.c_str(), -categoryId.getInt());
        ASSERT_EQ(DocumentFile::saveAs(&author, path), Err_Success);
        const FamilySymbol* type = loadFamily(&project, path);
        ASSERT_TRUE(type);
        EXPECT_EQ(type->getCategoryId(), categoryId);
        loaded[type->getId()] = categoryId;
        if (categoryId == OST_Furniture)
            chair = path;
    }
    const TempFile saved;
    ASSERT_EQ(DocumentFile::saveAs(&project, saved.path), Err_Success);
    const Owner<ADocument> opened = DocumentFile::open(saved.path).document;
    ASSERT_TRUE(opened);
    // Looks types up by the ids they had before saving, so both the ids and the categories must
    // survive the file.
    for (const auto& [typeId, categoryId] : loaded)
        EXPECT_EQ(opened->getElement(typeId)->getCategoryId(), categoryId);

    ADocument tag;
    initStyleSettings(&tag, UnitSystem::Metric);
    ASSERT_TRUE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&tag, AString(), OST_GenericAnnotation));
    // Keeps the ids themselves, not just their count, so an element swapped for another would also
    // be noticed.
    const auto before = tag.getAllElementIds();
    EXPECT_NE(ManageDocTemplates::s_pManageDocTemplates()->loadFamilyDocument(&tag, chair, nullptr, nullptr),
              Err_Success);
    EXPECT_EQ(tag.getAllElementIds(), before);
    // Exactly one message is expected, and the assertion also protects the access to element 0
    // below.
    ASSERT_EQ(tag.getFailures()->getShown().size(), 1u);
    EXPECT_TRUE(tag.getFailures()->getShown()[0].text.contains("two-dimensional"))
        << tag.getFailures()->getShown()[0].text;
}

TEST_F(NewFamilyTest, DoorsAndColumnsCannotBecomeWorkPlaneBased) {
    for (const ElementId category : {OST_Doors, OST_Columns}) {
        ADocument drawn;
        initStyleSettings(&drawn, UnitSystem::Metric);
        ASSERT_TRUE(DLLAccess_Tarnhold::getInstance()->initNewFamilyDocument(&drawn, AString(), category));
        Transaction transaction({"Face", 0}, &drawn, "Face");
        getOwnerFamily(&drawn)->setWorkPlaneBased(true);
        // Setting the flag is not what fails; the refusal comes from the commit. EXPECT lets the
        // second category run even if the first one fails.
        EXPECT_NE(transaction.commit(), Err_Success) << category.getInt();
    }
}

// The sample wall is 3.05 m long and 3.66 m high.
TEST_F(NewFamilyTest, AGateMayBeLargerThanTheSampleWall) {
    Transaction transaction({"Gate", 0}, &doc, "Gate");
    // Read as feet, 12 by 13 is about 3.66 m by 3.96 m, more than the wall offers in either
    // direction.
    InsertFamily(&doc, OST_Doors, 12, 13, 0, 0.3).addType("Gate");
    ASSERT_EQ(transaction.commit(), Err_Success);
    // A commit can succeed and still show messages, so each one shown counts as a failure.
    for (const auto& shown : doc.getFailures()->getShown())
        ADD_FAILURE() << shown.text;
}

// The arc is locked to both edges of the opening.
TEST_F(NewFamilyTest, DoorWidthsCanChangeWhileTheSwingIsDrawn) {
    Transaction transaction({"Door", 0}, &doc, "Door");
    InsertFamily door(&doc, OST_Doors, 3, 7, 0, 0.2);
    // The swing is drawn before the type changes the width, so the arc has to follow the edges as
    // they move.
    door.addSwing();
    EXPECT_EQ(door.addType("Narrow", {{door.width, ParamStorage(2.5)}}), Err_Success) << door.reason;
    ASSERT_EQ(transaction.commit(), Err_Success);
    for (const RefPlane* plane : FilteredElementCollector::findAllElementsOfType<RefPlane>(&doc))
        if (plane->getReferenceName() == FamilyPredefRef::Left || plane->getReferenceName() == FamilyPredefRef::Right) {
            // The edges lie on either side of x = 0, half the width away: 2.5 / 2 = 1.25. Planes
            // left at the initial width of 3 would be at 1.5.
            EXPECT_NEAR(std::fabs(plane->getOrigin().x), 1.25, 1e-9);
        }
}

}  // namespace
