// Edits a family at random. Dimensions must hold, and a reopened family must regenerate to the same solids. To add a
// kind of edit, add a row to `edits`; more seeds cover more combinations.
#include "Replico/BaseArray.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "tests/Family/FurnitureFamily.h"
#include "tests/support/RandomEdits.h"
#include "tests/support/TempFile.h"

namespace {

// Runs random edits on one family and checks it after each round of applied values. The test body
// sets up two parameters and a level, then hands `edits` to `run` with a callback that applies the
// values and, if that worked, calls checkContent. The edits share nothing but the document and the
// family table, so each one picks what it works on when it runs and must cope with what earlier
// edits left. At the end the document is saved, reopened, compared as text, regenerated in full
// and compared by volume.
struct RandomEditsTest : FurnitureFamily, testing::WithParamInterface<int>, RandomEdits {
    RandomEditsTest() : RandomEdits(&doc, GetParam()) {}

    // ---- Edits
    void addBoard() {
        // The far corner is at least 1 beyond the near one, so the outline never collapses: with x
        // = 2 and a roll of 3, u is 6.
        const double x = roll(5), y = roll(5), u = x + 1 + roll(4), v = y + 1 + roll(4);
        if (const auto* level = any<Level>())
            ExtrusionElem::create(&doc, addSketch(addSketchPlane(level), {{x, y, 0}, {u, y, 0}, {u, v, 0}, {x, v, 0}}),
                                  0, 1 + roll(3));
    }
    // Adds a dimension from a plane to another plane or to a line of a sketch.
    void hold(const Sketch* sketch) {
        // Both picks can come up empty, and without a sketch they can be the same plane. Such a
        // draw adds nothing.
        const auto* plane = any<RefPlane>();
        const Element* to = sketch ? sketch->getCurveElem(roll(4)) : static_cast<Element*>(any<RefPlane>());
        if (!plane || !to || plane == to)
            return;
        // Measured along the plane's normal. About half of the dimensions are locked at their
        // present length, the others take their length from FURNITURE_WIDTH.
        LinearConstraint* dimension = addDimension(plane, to, plane->getNrmVec(), sketch, false);
        if (dimension && roll(2))
            dimension->setSegLocked(evaluator, 0, true);
        else if (dimension)
            dimension->setSegParamId(evaluator, 0, FURNITURE_WIDTH);
    }
    void repeat(const Element* board) {
        if (board)
            BaseArray::create(&doc, {board->getId()}, Trf::translation({4, 1, 0}), 2 + roll(2));
    }
    void remove(const Element* element) {
        // The document also holds elements outside the family, and those must stay.
        if (element->getFamilyId() == table->getId())
            doc.deleteElementAndChildren(element->getId());
    }
    ElementId anyParam() {
        const Arr<ElementId> ids = table->getDefaultParams()->listFamParams(true, true);
        return ids[roll(ids.size())];
    }
    void addParam() {
        Owner<ParamDef> definition(new ParamDefValue);
        // With only five names, shared with the "rename" edit, clashes with existing parameters
        // come up often.
        definition->setName_(AString::format("Gap %d", roll(5)));
        table->createParam(std::move(definition), 1.0 + roll(3));
    }
    void removeParam(ElementId id) {
        // Parameters with ids from 0 up are elements and go the way of elements. Of the negative
        // ids only FURNITURE_HEIGHT is removed, so the width stays for `hold` and for the formula.
        if (id.getInt() >= 0)
            doc.deleteElementAndChildren(id);
        else if (id == FURNITURE_HEIGHT)
            table->removeUserParam(id);
    }
    // An empty table gives -1, so the edits that choose or remove a type also run with an index
    // that names no type.
    int anyType() { return table->getFamilyTypeTable()->isEmpty() ? -1 : roll(table->getFamilyTypeTable()->size()); }
    const std::vector<Kind> edits = {
        {"plane", [&] { addPlane(roll(2), roll(20) - 10); }},
        {"board", [&] { addBoard(); }},
        {"dimension", [&] { hold(nullptr); }},
        {"lock", [&] { hold(any<VarSketch>()); }},
        {"array", [&] { repeat(any<ExtrusionElem>()); }},
        {"value", [&] { table->setValue(FURNITURE_WIDTH, 1.0 + roll(8)); }},
        {"height", [&] { table->setValue(FURNITURE_HEIGHT, 1.0 + roll(8)); }},
        {"bind", [&] { PEP::bindProp(any<ExtrusionElem>(), ExtrusionElem::getEndParamId(1), anyParam()); }},
        {"formula", [&] { table->setFormula(anyParam(), roll(3) ? "Width / 2 + 1 ft" : ""); }},
        {"parameter", [&] { addParam(); }},
        {"rename", [&] { table->renameParam(anyParam(), AString::format("Gap %d", roll(5))); }},
        {"remove", [&] { removeParam(anyParam()); }},
        {"type", [&] { table->addType(AString::format("Type %d", roll(5))); }},
        {"choose", [&] { table->setCurrentType(anyType()); }},
        {"untype", [&] { table->removeType(anyType()); }},
        {"delete", [&] { remove(any<Element>()); }},
        {"drag",
         [&] {
             // Shifts by -3 to 3 along X and Y, never along Z.
             move(any<RefPlane>(), {roll(7) - 3.0, roll(7) - 3.0, 0});
         }},
    };
    void applyValues() { Family::applyParams(&doc, table->getId(), *table->getDefaultParams(), nullptr, nullptr); }

    // ---- Checks
    static std::vector<double> volumesOf(const ADocument& from) {
        std::vector<double> volumes;
        // Rounded to millionths, so tiny numeric differences don't count. The volumes are compared
        // by position, so both documents must list their elements in the same order.
        for (ElementId id : from.getAllElementIds())
            volumes.push_back(std::round(volumeOf(from.getElement(id)) * 1e6));
        return volumes;
    }
    void checkContent() {
        const FamilyTypeTable& types = *table->getFamilyTypeTable();
        for (int i = 0; i < types.size(); ++i) {
            const FamilyParams& row = types[i].m_params;
            // The current type's row must equal the family's present values. Other rows hold
            // values of their own and need only be similar.
            EXPECT_TRUE(i == types.getIndex() ? row.areParamsEqual(&doc, *table->getDefaultParams(), false)
                                              : row.areParamsSimilar(*table->getDefaultParams()))
                << i;
        }
        for (const auto& [id, index] : table->getContents()) {
            EXPECT_TRUE(doc.getElement(id) && doc.getElement(id)->getFamilyId() == table->getId()) << id.getInt();
            const auto* dimension = doc.getElementAs<Dimension>(id);
            double length = 0;
            // Only dimensions that act as constraints and can be measured are compared with the
            // value they should hold.
            if (dimension && dimension->isConstraint() && dimension->measureSeg(0, &length) == Err_Success) {
                EXPECT_NEAR(length, valueOf(dimension), 1e-6) << id.getInt();
            }
        }
    }
};

TEST_P(RandomEditsTest, RandomEditsKeepTheFamilyValid) {
    change([&] {
        table->addUserParam(FURNITURE_WIDTH, 3.0);
        table->addUserParam(FURNITURE_HEIGHT, 1.0);
        table->setShouldStayParametric(true);
        table->setIsParametric(true);
        // addBoard draws nothing until there is a level.
        addLevel(0);
    });
    run(60, edits, [&] {
        if (edit([&] { applyValues(); }))
            checkContent();
    });
    SCOPED_TRACE(steps);
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    const DocumentFile::OpenResult opened = DocumentFile::open(file.path);
    ASSERT_TRUE(opened.document) << opened.message.c_str();
    // Compared before anything is touched, so this tests what reading gave back and not what
    // regeneration made of it.
    EXPECT_TRUE(textOf(*opened.document) == textOf(doc));
    Transaction transaction({}, opened.document.get(), AString("Everything"));
    // With everything touched, the commit has to regenerate the whole document and can't rely on
    // the stored solids.
    markAllAtomsTouched(opened.document.get());
    AString why;
    EXPECT_EQ(transaction.commit(&why), Err_Success) << why.c_str();
    EXPECT_EQ(volumesOf(*opened.document), volumesOf(doc));
}
// The end of the range is excluded, so the seeds are 1 to 6.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomEditsTest, testing::Range(1, 7));

}  // namespace
