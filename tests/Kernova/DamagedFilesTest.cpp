// A damaged file is refused with a reason, or opens and can be used, saved and opened again. It never ends the program.
#include "Ostrel/ReportSinks.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/SqlDatabase.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "World.h"
#include "tests/support/TempFile.h"

#include <random>
#include <string>
#include <vector>

namespace {

struct DamagedFilesTest : World {
    std::mt19937 random{7};
    int any(size_t count) { return static_cast<int>(random() % count); }

    // Where a value of the text ends: at the comma or bracket that follows it.
    static size_t findEnd(const std::string& text, size_t at) {
        bool isInString = false;
        for (int depth = 0; at < text.size(); ++at) {
            const char c = text[at];
            if (c == '"' && text[at - 1] != '\\')
                isInString = !isInString;
            else if (!isInString && (c == '{' || c == '['))
                ++depth;
            else if (!isInString && (c == ',' || c == '}' || c == ']') && (c == ',' ? depth == 0 : depth-- == 0))
                break;
        }
        return at;
    }
    // Puts something else in the place of one value, however deep it stands.
    std::string damage(std::string text) {
        std::vector<size_t> values;
        for (size_t i = 1; i < text.size(); ++i)
            if (text[i - 1] == ':' || text[i - 1] == '[')
                values.push_back(i);
        static constexpr const char* others[] = {"null",  "-1", "0",  "3",     "2147483647", "1e308",
                                                 "\"x\"", "[]", "{}", "false", "99999",      "-0.5"};
        const size_t at = values[any(values.size())];
        return text.replace(at, findEnd(text, at) - at, others[any(std::size(others))]);
    }
};

TEST_F(DamagedFilesTest, AreRefusedOrCanBeUsed) {
    change([&] {
        const SketchPlane* ground = addSketchPlane(addLevel(0));
        VarSketch* outline = addSketch(ground, {{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}});
        addDimension(outline->getCurveElem(3), outline->getCurveElem(1), {1, 0, 0}, outline, true);
        const ExtrusionElem* board = ExtrusionElem::create(&doc, outline, 0, 1);
        BaseArray::create(&doc, {board->getId()}, Trf::translation({5, 0, 0}), 3);
    });
    const std::vector<ElementId> ids = doc.getAllElementIds();
    int numOpened = 0;
    for (int file = 0; file < 150; ++file) {
        const TempFile damaged, again;
        ASSERT_EQ(DocumentFile::saveAs(&doc, damaged.path), Err_Success);
        const int id = ids[any(ids.size())].getInt();
        {
            SqlDatabase db(damaged.path, SqlDatabase::OpenExisting);
            SqlStatement read(db, "SELECT fields FROM elements WHERE id = ?");
            ASSERT_TRUE(read.start(id).next());
            const std::string text = damage(std::string(read.getText(0)));
            SqlStatement(db, "UPDATE elements SET fields = ? WHERE id = ?").run(text, id);
        }
        const DocumentFile::OpenResult opened = DocumentFile::open(damaged.path);
        EXPECT_NE(bool(opened.document), !opened.message.isEmpty());
        if (!opened.document)
            continue;
        ++numOpened;
        {
            Transaction transaction({}, opened.document.get(), AString("Regenerate all"));
            markAllAtomsTouched(opened.document.get());
            transaction.commit();
        }
        EXPECT_EQ(DocumentFile::saveAs(opened.document.get(), again.path), Err_Success);
        EXPECT_TRUE(DocumentFile::open(again.path).document) << "element " << id << " of file " << file;
    }
    EXPECT_GT(numOpened, 10);
    ReportSinks::clear();  // they say what was put right
}

}  // namespace
