// A damaged file is refused with a reason, or opens and can be used, saved and opened again. It never ends the program.
#include "Gathra/ElementGroup.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/AngularDim.h"
#include "Kernova/Forms/SweepElem.h"
#include "Ostrel/ReportSinks.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Files/SqlDatabase.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "World.h"
#include "tests/support/TempFile.h"

#include <functional>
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
        static constexpr const char* others[] = {"null",  "-1", "0",  "3",     "2147483647", "1e308",    "\"x\"",
                                                 "[]",    "{}", "false", "99999", "-0.5",       "200000000"};
        const size_t at = values[any(values.size())];
        return text.replace(at, findEnd(text, at) - at, others[any(std::size(others))]);
    }
    // Puts a large id into one of the tables of geometry ids, which have a place for each.
    std::string damageGeometryId(std::string text) {
        const std::string rows = "\"m_rows\":[";
        std::vector<size_t> tables;
        for (size_t at = text.find(rows); at != text.npos; at = text.find(rows, at + 1))
            if (text[at + rows.size()] != ']')
                tables.push_back(at + rows.size());
        if (tables.empty())
            return damage(text);
        const size_t at = tables[any(tables.size())];
        return text.replace(at, findEnd(text, at) - at, "200000000");
    }
    static void rewrite(const std::string& path, ElementId id, const std::function<std::string(std::string)>& change) {
        SqlDatabase db(path, SqlDatabase::OpenExisting);
        SqlStatement read(db, "SELECT fields FROM elements WHERE id = ?");
        ASSERT_TRUE(read.start(id.getInt()).next());
        const std::string text = change(std::string(read.getText(0)));
        SqlStatement(db, "UPDATE elements SET fields = ? WHERE id = ?").run(text, id.getInt());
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
        const ElementId id = ids[any(ids.size())];
        rewrite(damaged.path, id, [&](std::string text) { return file % 5 ? damage(text) : damageGeometryId(text); });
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
        EXPECT_TRUE(DocumentFile::open(again.path).document) << "element " << id.getInt() << " of file " << file;
    }
    EXPECT_GT(numOpened, 10);
    ReportSinks::clear();  // they say what was put right
}

// Whoever relies on a part asks whether it is there.
TEST_F(DamagedFilesTest, MayLackWhatAnElementNeeds) {
    ElementId sketch, angle, group;
    change([&] {
        VarSketch* path = draw(new VarSketch(&doc, addSketchPlane(addLevel(0))->getId()));
        path->addCurve(Owner<GCurve>(new GLine({0, 0, 0}, {6, 0, 0})));
        const RefPlane *across = addPlane(0, 3), *along = addPlane(1, 0);
        VarSketch* profile = addSketch(addSketchPlane(across), {{3, 0, 0}, {3, 1, 0}, {3, 1, 2}, {3, 0, 2}});
        const SweepElem* rail = SweepElem::create(&doc, path, profile);
        OwnerArr<SegInPlaneRef> refs;
        refs.append(new GeomSegInPlaneRef(refTo(across)));
        refs.append(new GeomSegInPlaneRef(refTo(along)));
        angle = draw(new AngularDim(&doc, std::move(refs), {3, 0, 0}, 1, {0, 0, 1}, {1, 0, 0}))->getId();
        group = ElementGroup::create(&doc, {rail->getId()}, "Rail")->getId();
        sketch = profile->getId();
        EXPECT_EQ(addType("Long", {}), Err_Success);
    });
    struct Case {
        ElementId id;
        const char* field;
        const char* value;
    };
    for (const Case& row : {Case{sketch, "m_sketchPlaneId", "9999"}, {angle, "m_oArc", "null"}, {group, "m_drawn", "[0,7]"},
                            {family->getId(), "m_index", "7"}}) {
        const TempFile damaged;
        ASSERT_EQ(DocumentFile::saveAs(&doc, damaged.path), Err_Success);
        rewrite(damaged.path, row.id, [&](std::string text) {
            const std::string key = "\"" + std::string(row.field) + "\":";
            const size_t at = text.find(key) + key.size();
            EXPECT_GE(at, key.size()) << text;
            return text.replace(at, findEnd(text, at) - at, row.value);
        });
        const DocumentFile::OpenResult opened = DocumentFile::open(damaged.path);
        ASSERT_TRUE(opened.document) << opened.message.c_str();
        changeIn(opened.document.get(), [&] { markAllAtomsTouched(opened.document.get()); }, true);
        changeIn(opened.document.get(), [&] {
            if (Element* rail = opened.document->getElement(group))
                rail->getMoveHelper()->transform(Trf::translation({1, 0, 0}), nullptr);
            if (auto* types = opened.document->getElementAs<FamilyBase>(family->getId()))
                types->setValue(ElementId(), ParamStorage(1.0));
        }, true);
        EXPECT_EQ(DocumentFile::saveAs(opened.document.get(), damaged.path), Err_Success);
    }
    ReportSinks::clear();
}

}  // namespace
