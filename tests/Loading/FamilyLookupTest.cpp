// Loaded families and their types are found by name, and created or loaded if they are missing.
#include "Loading/FamilyLookup.h"

#include "Authoring/LoadedTypes.h"
#include "TovelDB/DLLAccess_Tarnhold.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ProjectRef.h"
#include "TovelDB/Families/IFamilyLoadOptions.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "Types/TypeLists.h"
#include "tests/Regeneration/LoadedFamily.h"
#include "tests/support/StretchedBlock.h"

namespace {

// A board with the types Short and Long, which a project loads from the open family document.
struct FamilyLookupTest : LoadedFamily {
    // Id of the Span parameter in the family document. The project is asked for Span by name
    // instead, since an element id belongs to its own document.
    ElementId length;
    ProjectRef open;

    FamilyLookupTest() {
        change(&familyDoc, [&] {
            family = ::startBareFamily(&familyDoc);
            length = author.addParameter("Span", 2);
            // The block's x extent follows Span, so a type's value can later be read from the
            // width of its outline.
            drawStretched(&author, length, {2, 1, 1});
        });
        change(&familyDoc, [&] {
            author.addType("Short", {{length, 2.0}});
            author.addType("Long", {{length, 4.0}});
        });
        // The document has not been saved at this point, so its title supplies the family name:
        // "Board.zpk" is loaded as "Board".
        familyDoc.setTitle("Board.zpk");
        open.referTo(&familyDoc);
    }
    Family* loadBoard(Owner<IFamilyLoadOptions> options = nullptr) {
        ElementId id;
        EXPECT_EQ(FamilyUtil::loadFamIntoProject(&project, open, &id, std::move(options)), Err_Success);
        claimReport("Uugh - could not find a preview-worthy view");
        return getFamilyByName(&project, "Board");
    }
    // Board must be loaded before this is called, because the family found by name is dereferenced
    // at once. With create set, a missing type may be made, which changes the project.
    FamilySymbol* find(const char* name, bool create = false) {
        return getFamSymByName(&project, getFamilyByName(&project, "Board")->getId(), name, create);
    }
};

TEST_F(FamilyLookupTest, LoadedOpenFamilyIsFoundByNameAndPath) {
    EXPECT_EQ(getFamilyByName(&project, "Board"), nullptr);
    EXPECT_EQ(findFamilySymbolId(&project, "Board"), ElementId());
    const Family* board = loadBoard();
    ASSERT_TRUE(board);
    // Only the file name counts, without regard to case: Board was never loaded from this folder.
    EXPECT_EQ(getFamilyByFullPathName(&project, "C:\\My.Families\\board.zpk"), board);
    // The result is the id of one of the family's types, not of the family itself.
    const ElementId first = findFamilySymbolId(&project, "C:\\Families\\BOARD.zpk");
    ASSERT_TRUE(project.getElementAs<FamilySymbol>(first));
    EXPECT_EQ(maybeLoadAFamily(&project, "Board"), first);
    EXPECT_EQ(maybeLoadAFamily(&project, "Chair"), ElementId());
    const TempFile file;  // named "document"
    ASSERT_EQ(DocumentFile::saveAs(&familyDoc, file.path), Err_Success);
    // No family is called "document" yet, so the file is read from disk and becomes a second
    // family beside Board.
    EXPECT_TRUE(project.getElementAs<FamilySymbol>(maybeLoadAFamily(&project, file.path)));
    EXPECT_TRUE(getFamilyByName(&project, "document"));
    claimReport("Uugh - could not find a preview-worthy view");
    // This takes back the load of "document" only. Board stays, and the lookups below depend on
    // it.
    ASSERT_TRUE(project.getTransactions().undo());
    // Existing types match without regard to case. Two null results would also be equal, hence the
    // separate check that Long exists.
    EXPECT_EQ(find("long"), find("Long"));
    EXPECT_TRUE(find("Long"));
    // Creation needs a row in the family's type table, and Huge has none.
    EXPECT_EQ(find("Huge", true), nullptr);

    ASSERT_TRUE(project.getTransactions().undo());
    EXPECT_EQ(getFamilyByName(&project, "Board"), nullptr);
    // Starts as a non-default id to show that a failed load resets it.
    ElementId none(7);
    EXPECT_EQ(FamilyUtil::loadFamIntoProject(nullptr, open, &none, nullptr), Err_Failure);
    EXPECT_EQ(none, ElementId());
}

// The question asked if the family already exists.
struct Refusal : IFamilyLoadOptions {
    // The load call takes ownership of this object, so the count is kept in a variable of the
    // caller that outlives it.
    explicit Refusal(int* asked) : m_asked(asked) {}
    bool onFamilyFound(const AString& name, bool isInUse, bool*) override {
        EXPECT_EQ(name, "Board");
        EXPECT_FALSE(isInUse);
        ++*m_asked;
        return false;
    }
    bool onSharedFamilyFound(const AString&, bool, bool*, bool*) override { return true; }
    int* m_asked;
};

TEST_F(FamilyLookupTest, LoadingANewVersionAsksFirst) {
    loadBoard();
    // The open document now differs from the loaded family, whose Long still has a Span of 4.
    change(&familyDoc, [&] { family->setValue(length, 5.0); });
    int asked = 0;
    ElementId id;
    FamilyUtil::loadFamIntoProject(&project, open, &id, Owner<IFamilyLoadOptions>(new Refusal(&asked)));
    EXPECT_EQ(asked, 1);
    ParamStorage span;
    find("Long")->getParams().getParam_(find("Long")->getParams().lookup_(&project, "Span"), &span);
    // Refusing the load leaves the project's value at 4, not 5.
    EXPECT_EQ(span.getDbl(), 4.0);
}

TEST_F(FamilyLookupTest, MissingTypesAreCreatedFromTheTypeTable) {
    const ElementId boardId = loadBoard()->getId();
    ASSERT_EQ(change(&project, [&] { project.deleteElementAndChildren(find("Long")->getId()); }), Err_Success);
    EXPECT_EQ(find("Long"), nullptr);
    Owner<FamilyTypeTable> types;
    Arr<ElementId> ids;
    getUpdatedFamilyTypeTable(&project, boardId, &types, &ids);
    EXPECT_EQ(types->size(), 2) << "a type that was deleted keeps its row";
    // The ids run parallel to the table rows: Short has its symbol, while the row of the deleted
    // Long gets an invalid id.
    EXPECT_EQ(ids, (Arr<ElementId>{find("Short")->getId(), ElementId()}));

    const FamilySymbol* made = nullptr;
    ASSERT_EQ(change(&project,
                     [&] {
                         // This must come before Long is created, since an existing Long would be
                         // found under "long" too.
                         EXPECT_EQ(find("long", true), nullptr) << "rows are found by their exact name";
                         made = find("Long", true);
                     }),
              Err_Success);
    ASSERT_TRUE(made);
    Outline box = made->getOutline();
    // The width is Long's Span of 4, not Short's 2, so the new type took the values of its own
    // row.
    EXPECT_NEAR(box.getMax().x - box.getMin().x, 4, 1e-9);
    EXPECT_EQ(find("Long"), made);

    change(&project, [&] {
        auto* own = new FamilySymbol(project.getElementAs<Family>(boardId), ElementId(), false, false);
        project.addElement(own);
        own->setName("Extra");
    });
    // Both outputs are reused without clearing. The table is replaced and has 3 rows, but the ids
    // are appended: 2 from the first call plus 3 make 5.
    getUpdatedFamilyTypeTable(&project, boardId, &types, &ids);
    ASSERT_EQ(types->size(), 3);
    // A type that exists only in the project gets a row after those of the family.
    EXPECT_EQ((*types)[2].m_name, "Extra");
    EXPECT_EQ(ids.size(), 5) << "what the array held stays in front";
}

TEST_F(FamilyLookupTest, TypesAreListedByCategoryAndInTheDump) {
    loadBoard();
    DLLAccess_Tarnhold* module = DLLAccess_Tarnhold::getInstance();
    const struct {
        ElementId category;
        int count;
        const char* name;
    } rows[] = {{OST_Furniture, 2, "Furniture"},
                {OST_Doors, 0, "Doors"},
                {OST_MatchAll, 2, "Match All"},
                {OST_MatchModel, 2, "Component"},
                {OST_MatchProfile, 0, "Profile Families"},
                {OST_ScheduleViewParamGroup, 0, "Schedules"}};
    for (const auto& row : rows) {
        // A new array for each row keeps the counts of the categories apart.
        Arr<ElementId> ids;
        module->getAllFamSymsOfType(&project, &ids, row.category, false);
        EXPECT_EQ(ids.size(), row.count) << row.name;
        EXPECT_EQ(module->getCategoryName(&project, row.category), row.name);
    }
    FamilyUtil::dumpLoadedFamilies(&project);
    const AString dump = ReportSinks::getDumpText();
    EXPECT_TRUE(dump.contains(": Furniture : Board"));
    EXPECT_TRUE(dump.contains(": Long"));
    // The total counts families, so Board's two types still give 1.
    EXPECT_TRUE(dump.contains("end of loaded families and types: 1 families"));
}

TEST(FamilyNamesTest, FamilyIsNamedAfterItsFile) {
    // Only the last extension is dropped, so "Chair.old.zpk" gives "Chair.old". A bare name
    // without a dot is kept whole, but a path whose only dot is in a folder gives an empty name.
    const struct {
        const char* path;
        const char* name;
    } rows[] = {{"", ""},
                {"Chair", "Chair"},
                {"C:\\Families\\Chair.zpk", "Chair"},
                {"/home/ann/My.Families/Chair.old.zpk", "Chair.old"},
                {"C:\\My.Families\\Chair", ""}};
    for (const auto& row : rows)
        EXPECT_EQ(FamilyUtil::getFamilyNameFromPath(row.path), row.name);
    EXPECT_TRUE(claimReport("Unexpected family name."));
}

}  // namespace
