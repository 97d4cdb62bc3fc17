// A damaged file is either refused with a reason, or can be opened, edited, saved and reopened. It never crashes the
// program.
#include "Gathra/ElementGroup.h"
#include "Kernova/Datums/Ref.h"
#include "Kernova/Dimensions/AngularDim.h"
#include "Kernova/Forms/SweepElem.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "World.h"
#include "tests/support/FileDamage.h"

namespace {

// World brings the document and the drawing helpers that the other tests use too, and FileDamage
// what is needed to alter a saved file.
struct DamagedFilesTest : World, FileDamage {};

TEST_F(DamagedFilesTest, DamagedFilesAreRefusedOrRemainUsable) {
    change([&] {
        const SketchPlane* ground = addSketchPlane(addLevel(0));
        VarSketch* outline = addSketch(ground, {{0, 0, 0}, {3, 0, 0}, {3, 2, 0}, {0, 2, 0}});
        addDimension(outline->getCurveElem(3), outline->getCurveElem(1), {1, 0, 0}, outline, true);
        const ExtrusionElem* board = ExtrusionElem::create(&doc, outline, 0, 1);
        BaseArray::create(&doc, {board->getId()}, Trf::translation({5, 0, 0}), 3);
    });
    expectSound(&doc, 150, [](ADocument*) {});
}

// Code that uses a part must check that it exists.
TEST_F(DamagedFilesTest, DamagedFilesMayLackRequiredElements) {
    // The ids are kept outside the change because the table below picks the element to damage by
    // its id, and the same ids find the elements again in the reopened document.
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
        // The planes x = 3 and y = 0 meet in the upright line through (3, 0, 0), so the angle is
        // measured about a line that both references share.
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
    // A row damages one field of one element and leaves the rest of the file whole, so a failure
    // points to a single cause.
    for (const Case& row : {Case{sketch, "m_sketchPlaneId", "9999"},
                            {angle, "m_oArc", "null"},
                            {group, "m_drawn", "[0,7]"},
                            {family->getId(), "m_index", "7"}}) {
        const TempFile damaged;
        ASSERT_EQ(DocumentFile::saveAs(&doc, damaged.path), Err_Success);
        rewrite(damaged.path, row.id, [&](std::string text) {
            const std::string key = "\"" + std::string(row.field) + "\":";
            // If the key is absent, find() returns npos and the sum wraps round: the key of
            // m_index has 10 characters, so the result is 9. That is less than key.size(), which
            // is how the next line notices it.
            const size_t at = text.find(key) + key.size();
            EXPECT_GE(at, key.size()) << text;
            return text.replace(at, findEnd(text, at) - at, row.value);
        });
        const DocumentFile::OpenResult opened = DocumentFile::open(damaged.path);
        // Refusing the file is not enough here: with any of these four kinds of damage it must
        // still open.
        ASSERT_TRUE(opened.document) << opened.message.c_str();
        // Touching all atoms makes the damaged element take part in the regeneration, not just
        // those that an edit happens to reach. The final true lets a change succeed although it
        // raises errors.
        changeIn(
            opened.document.get(), [&] { markAllAtomsTouched(opened.document.get()); }, true);
        changeIn(
            opened.document.get(),
            [&] {
                // The lookup may find nothing in a damaged document, so the edit is made only if
                // the element is there.
                if (Element* rail = opened.document->getElement(group))
                    rail->getMoveHelper()->transform(Trf::translation({1, 0, 0}), nullptr);
                if (auto* types = opened.document->getElementAs<FamilyBase>(family->getId()))
                    types->setValue(ElementId(), ParamStorage(1.0));
            },
            true);
        EXPECT_EQ(DocumentFile::saveAs(opened.document.get(), damaged.path), Err_Success);
    }
    ReportSinks::clear();
}

}  // namespace
