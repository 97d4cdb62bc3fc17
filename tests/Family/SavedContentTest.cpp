// After a family is saved and reopened, its solids still follow its parameters, and faces keep their ids.
#include "BoardFamily.h"
#include "Kernova/Forms/GeomCombination.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/SqlDatabase.h"
#include "tests/support/TempFile.h"

namespace {

// Saves a family document, opens the file and checks that solids still follow parameters and
// planes in the reopened copy. Elements are found in the copy by the ids that they have in the
// original, so the two documents can be compared directly. The first test covers a board with a
// hole, including the tags of its faces; the second covers a failed save and files whose
// dependency table has been damaged.
struct SavedContentTest : BoardFamily {
    // Collects the tags in a set, so the order of the faces does not matter and faces that share a
    // tag count once.
    static std::set<int> facesOf(const Element* form) {
        std::set<int> tags;
        for (int i = 0; i < form->getGeometry()->getNumFaces(); ++i)
            tags.insert(form->getGeometry()->getFace(i)->getTag());
        return tags;
    }
    const TempFile file;
};

TEST_F(SavedContentTest, SolidsFollowParametersAfterReload) {
    GeomCombination* whole = nullptr;
    label(refTo(left), refTo(right), {1, 0, 0}, {0, 0, 1}, FURNITURE_WIDTH);
    change([&] {
        // The hole is 1 by 1 and runs from -1 to 2, past both sides of the board, which is 1 high.
        // That leaves 6 - 1 = 5.
        VarSketch* outline = addSketch(addSketchPlane(floor), {{1, 0, 0}, {2, 0, 0}, {2, 1, 0}, {1, 1, 0}});
        whole = GeomCombinationUtils::onTwoPrimitives(board, ExtrusionElem::create(&doc, outline, -1, 2, true));
    });
    ASSERT_TRUE(whole);
    EXPECT_NEAR(volumeOf(whole), 5, 1e-9);
    const AString path(file.path.c_str());
    ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);

    const DocumentFile::OpenResult opened = DocumentFile::open(path);
    ASSERT_TRUE(opened.document);
    ADocument& copy = *opened.document;
    const Element* wholeAgain = copy.getElement(whole->getId());
    ASSERT_TRUE(wholeAgain);
    EXPECT_NEAR(volumeOf(wholeAgain), 5, 1e-9);
    EXPECT_EQ(facesOf(wholeAgain), facesOf(whole));
    auto* family = copy.getElementAs<Family>(table->getId());
    FamilyParams params(*family->getDefaultParams());
    params.setParam(FURNITURE_WIDTH, 5.0);
    Transaction transaction({}, &copy, AString("Widen"));
    EXPECT_EQ(Family::applyParams(&copy, family->getId(), params, nullptr, nullptr), Err_Success);
    EXPECT_EQ(transaction.commit(), Err_Success);
    // The board becomes 5 * 2 * 1 = 10, and the hole now reaches from x = 1 to x = 4, which takes
    // away 3.
    EXPECT_NEAR(volumeOf(wholeAgain), 7, 1e-9);  // the hole keeps its distance from both planes
    EXPECT_EQ(facesOf(wholeAgain), facesOf(whole));
}

// Undo may turn a saved family back into a project, and damaged files may have lost their dependency data.
TEST_F(SavedContentTest, SolidsFollowPlanesWithoutStoredDependencies) {
    const AString path(file.path.c_str());
    ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    change([&] { doc.setOwnerFamilyId(ElementId()); });
    {
        SqlDatabase other(path.str(), SqlDatabase::OpenExisting);
        SqlStatement reading(other, "SELECT id FROM elements");
        // The query has begun but not finished, so the file stays in use until the end of this
        // block, where the statement and then the connection are closed.
        reading.start();
        ASSERT_TRUE(reading.next());
        EXPECT_NE(DocumentFile::save(&doc), Err_Success) << "while another program is reading the file";
    }
    ASSERT_EQ(DocumentFile::save(&doc), Err_Success) << "after a failed save";
    // The damage adds up in one file, since the copies are changed but not saved.
    for (const char* damage : {"", "UPDATE dependencies SET parents = 'x'", "DELETE FROM dependencies"}) {
        SqlDatabase(path.str(), SqlDatabase::OpenExisting).exec(damage);
        const Owner<ADocument> copy = DocumentFile::open(path).document;
        ASSERT_TRUE(copy);
        EXPECT_EQ(changeIn(copy.get(), [&] { move(copy->getElement(right->getId()), {2, 0, 0}); }), Err_Success);
        // Moving the right plane by 2 widens the board from 3 to 5, and 5 * 2 * 1 = 10. No label
        // is involved here.
        EXPECT_NEAR(volumeOf(copy->getElement(board->getId())), 10, 1e-9) << damage;
    }
}

}  // namespace
