// The geometry of a loaded family's type depends on its values, and is only regenerated when they change.
#include "LoadedBoard.h"
#include "Pictal/GFilterTestData.h"
#include "Pictal/GNodeSearch.h"
#include "Pictal/GRep.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Regeneration/RegenLog.h"
#include "tests/support/TempFile.h"

namespace {

// Follows the volume of two types through widening, saving, reopening, undo and redo, once with
// the family in the project and once separated. Volumes are width x a third of it x 20 mm: 600 mm
// gives 0.0024, 900 mm gives 0.0054 and 1200 mm gives 0.0096.
struct TypeGeometryTest : LoadedBoard {
    static double volumeOfType(const FamilySymbol* type) {  // in cubic metres
        return volumeOfAll(type) / std::pow(1000 * kMm, 3);
    }
};

TEST_F(TypeGeometryTest, WideningATypeRegeneratesOnlyThatType) {
    for (bool isSeparated : {false, true}) {
        if (isSeparated)
            separate();
        EXPECT_NEAR(volumeOfType(small), 0.0024, 1e-9);
        EXPECT_NEAR(volumeOfType(large), 0.0096, 1e-9);
        {
            // Limited to this block, so that it covers the widening and nothing that follows.
            const RegenLog log(&doc);
            ASSERT_EQ(change([&] { setWidth(small, 900 * kMm); }), Err_Success);
            for (const Atom& atom : log.getExecuted())
                EXPECT_NE(atom.getElementId(), large->getId()) << atom.asString().c_str();
        }
        EXPECT_NEAR(volumeOfType(small), 0.0054, 1e-9);

        const TempFile file;
        ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
        const DocumentFile::OpenResult opened = DocumentFile::open(file.path);
        ASSERT_TRUE(opened.document) << opened.message.c_str();
        auto* reopened = opened.document->getElementAs<FamilySymbol>(small->getId());
        EXPECT_NEAR(volumeOfType(reopened), 0.0054, 1e-9);
        // A reopened type must still be able to regenerate, not just show what was saved.
        ASSERT_EQ(changeIn(opened.document.get(), [&] { setWidth(reopened, 1200 * kMm); }), Err_Success);
        EXPECT_NEAR(volumeOfType(reopened), 0.0096, 1e-9);

        ASSERT_TRUE(doc.getTransactions().undo());
        EXPECT_NEAR(volumeOfType(small), 0.0024, 1e-9);
        ASSERT_TRUE(doc.getTransactions().redo());
        EXPECT_NEAR(volumeOfType(small), 0.0054, 1e-9);
        // Returns to 600 mm, which the next turn expects at its start.
        ASSERT_TRUE(doc.getTransactions().undo());
    }
}

}  // namespace
