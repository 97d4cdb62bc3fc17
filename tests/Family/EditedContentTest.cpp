// After parts of a family are copied, repeated or deleted, no reference points to missing elements, and constraints
// still hold.
#include "BoardFamily.h"
#include "Gathra/ElementGroup.h"
#include "Kernova/Forms/GeomCombination.h"
#include "Kernova/Forms/SweepElem.h"
#include "Kernova/KernovaFailures.h"
#include "Ostrel/Outline.h"
#include "Ostrel/VecOps.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Transactions/DocFailures.h"

namespace {

// Adds a sweep to the board's family; the tests below start from the plain board with a volume of
// 6.
struct EditedContentTest : BoardFamily {
    // A 0.25 x 0.5 bar along a line of length 4.
    SweepElem* addBar() {
        // The path runs along x at y = 5, beyond the board, which ends at y = 2. The volume is 4 *
        // 0.25 * 0.5 = 0.5.
        auto* path = draw(new VarSketch(&doc, addSketchPlane(floor)->getId()));
        // A single line forms no closed loop, so the sketch must be told that this is allowed.
        path->setMayBeOpen(true);
        path->addCurve(Owner<GCurve>(new GLine({0, 5, 0}, {4, 5, 0})));
        // The profile lies in the left plane, x = 0, where the path starts and which it crosses at
        // a right angle.
        return SweepElem::create(
            &doc, path, addSketch(addSketchPlane(left), {{0, 5, 0}, {0, 5.25, 0}, {0, 5.25, 0.5}, {0, 5, 0.5}}));
    }
};

TEST_F(EditedContentTest, ACopiedDimensionDrivesItsSketchToo) {
    LinearConstraint* depth = nullptr;
    kvo::Map<ElementId, ElementId> copies;
    // Measures the depth between the front and back lines of the sketch, which are 2 apart. The
    // original dimension gets no label, so any effect comes from the copy.
    change([&] { depth = addDimension(sketch->getCurveElem(0), sketch->getCurveElem(2), {0, 1, 0}, sketch, false); });
    change([&] { EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {depth->getId()}, &copies), Err_Success); });
    // The map leads from the id of an original to the id of its copy.
    auto* copy = doc.getElementAs<Dimension>(copies[depth->getId()]);
    ASSERT_TRUE(copy);
    change([&] { copy->setSegParamId(evaluator, 0, FURNITURE_HEIGHT); });
    EXPECT_EQ(set(FURNITURE_HEIGHT, 4), Err_Success);
    // Height drives the depth here, not the extrusion, which stays 1 high: 3 * 4 * 1 = 12.
    EXPECT_NEAR(volumeOf(board), 12, 1e-9);
}

// A line without length has no direction, so it couldn't be extended again.
TEST_F(EditedContentTest, ASketchIsUnchangedIfALineWouldVanish) {
    // Height is 1, so the label pulls the depth from 2 to 1 and the volume down to 3.
    change([&] {
        addDimension(sketch->getCurveElem(0), sketch->getCurveElem(2), {0, 1, 0}, sketch, false)
            ->setSegParamId(evaluator, 0, FURNITURE_HEIGHT);
    });
    // The parameter accepts 0 and the change is committed; the problem appears as a message, and
    // the sketch keeps its last shape.
    EXPECT_EQ(set(FURNITURE_HEIGHT, 0), Err_Success);
    ASSERT_EQ(doc.getFailures()->getShown().size(), 1u);
    EXPECT_EQ(doc.getFailures()->getShown()[0].id, KernovaFailures::SketchLineVanishes);
    EXPECT_NEAR(volumeOf(board), 3, 1e-9);
    // The kept lines still have a direction, so the next valid value can stretch them again.
    EXPECT_EQ(set(FURNITURE_HEIGHT, 4), Err_Success);
    EXPECT_NEAR(volumeOf(board), 12, 1e-9);
}

TEST_F(EditedContentTest, AReportingDimensionReportsItsLabelledSegment) {
    LinearConstraint* widths = nullptr;
    change([&] {
        const RefPlane* far = addPlane(0, 10);
        // The planes at 0, 3 and 10 give two segments, 3 and 7 long. The label goes on the second,
        // index 1.
        widths = LinearConstraint::create(&doc, {refTo(left), refTo(right), refTo(far)}, {1, 0, 0}, {0, 0, 1});
        widths->setSegParamId(evaluator, 1, FURNITURE_WIDTH);
        table->getDefaultParamsForWrite()->setReportingParam(FURNITURE_WIDTH, true);
    });
    // A reporting parameter takes its value from the geometry, so setting it is refused.
    EXPECT_NE(set(FURNITURE_WIDTH, 1), Err_Success);
    ParamStorage value;
    table->getDefaultParams()->getParam_(FURNITURE_WIDTH, &value);
    // 10 - 3 = 7. A result of 3 would be the wrong segment, and 1 the refused value.
    EXPECT_EQ(value, ParamStorage(7.0));
}

TEST_F(EditedContentTest, AFamilyIsParametricOnlyWhileItHasConstraints) {
    ElementId length;
    LinearConstraint* width = nullptr;
    change([&] {
        // The element has to own a definition before getParamDefForWrite() can name it, and it
        // gets its id when it is added to the document.
        auto* element = new ParamElemFamily(&doc, table->getId(), false);
        element->acquireParamDef(Owner<ParamDef>(new ParamDefValue));
        element->getParamDefForWrite()->setName_("Length");
        length = doc.addElement(element);
        table->addUserParam(length, 3.0);
        width = addDimension(left, right, {1, 0, 0}, nullptr, false);
        width->setSegParamId(evaluator, 0, length);
    });
    // Deleting the parameter takes the label off but leaves the dimension, which is still read
    // below.
    change([&] { doc.deleteElementAndChildren(length); });
    EXPECT_FALSE(width->isLabeled(evaluator));
    EXPECT_FALSE(table->isParametric());
    // Brings back the parameter together with its label, so the next step starts from a parametric
    // family.
    doc.getTransactions().undo();
    EXPECT_EQ(width->getSegParamId(evaluator, 0), length);

    // This time the parameter stays and the dimension goes; a parameter without a constraint
    // doesn't make a family parametric. The width pointer must not be used after this.
    change([&] { doc.deleteElementAndChildren(width->getId()); });
    EXPECT_FALSE(table->isParametric());

    LinearConstraint* thirds = nullptr;
    change([&] {
        // Planes at 0, 3 and 6 have equal distances already, so the constraint can be switched on
        // without moving them.
        thirds =
            LinearConstraint::create(&doc, {refTo(left), refTo(right), refTo(addPlane(0, 6))}, {1, 0, 0}, {0, 0, 1});
        thirds->setSegsEqual(true);
    });
    EXPECT_TRUE(table->isParametric());
    change([&] { thirds->setSegsEqual(false); });
    EXPECT_FALSE(table->isParametric());
}

TEST_F(EditedContentTest, RepeatedBoardsFollowTheFirstNotNearbyPlanes) {
    BaseArray* boards = nullptr;
    change([&] {
        // The second board spans x from 5 to 8. The labelled plane, at 9 and then at 20, must not
        // drag it along.
        boards = BaseArray::create(&doc, {board->getId()}, Trf::translation({5, 0, 0}), 2);
        const RefPlane* far = addPlane(0, 9);
        addDimension(left, far, {1, 0, 0}, nullptr, false)->setSegParamId(evaluator, 0, FURNITURE_WIDTH);
    });
    // The first board keeps its width of 3, as its right plane has no label here; the copy should
    // therefore stay the same at both values.
    for (double width : {9.0, 20.0}) {
        EXPECT_EQ(set(FURNITURE_WIDTH, width), Err_Success);
        Outline box;
        // Fatal, since the box is read next and holds nothing useful if the call fails.
        ASSERT_TRUE(doc.getElement(boards->getMember(1)[0])->getBBox(&box));
        EXPECT_TRUE(vecAlmostEqual(box.getMin(), XYZ(5, 0, 0))) << box.getMin().x;
        EXPECT_TRUE(vecAlmostEqual(box.getMax(), XYZ(8, 2, 1))) << box.getMax().x;
    }
}

// Whatever the previous number was, including adjacent ones.
TEST_F(EditedContentTest, AParameterControlsTheNumberOfBoards) {
    BaseArray* boards = nullptr;
    ElementId number;
    change([&] {
        Owner<ParamDef> definition(new ParamDefInt);
        definition->setName_("Number");
        // Starts at 2, the number of boards in the array, so connecting the two changes nothing
        // yet.
        number = table->createParam(std::move(definition), ParamStorage(2));
        boards = BaseArray::create(&doc, {board->getId()}, Trf::translation({0, 0, 2}), 2);
        boards->setCountParam(number);
    });
    // Tries all 25 pairs of 2 to 6, including equal ones. The two values are set in separate
    // changes, so the array is updated in between.
    for (int before = 2; before < 7; ++before)
        for (int now = 2; now < 7; ++now) {
            change([&] { table->setValue(number, ParamStorage(before)); });
            change([&] { table->setValue(number, ParamStorage(now)); });
            EXPECT_EQ(boards->getCount(), now) << "after " << before;
        }
}

TEST_F(EditedContentTest, ARefusedArrayLeavesNothingBehind) {
    const int before = table->getContents().size();
    BaseArray* boards = nullptr;
    ElementGroup* group = nullptr;
    change([&] {
        boards = BaseArray::create(&doc, {board->getId()}, Trf::translation({5, 0, 0}), 2);
        // The group contains the array, so the loop below tries to repeat an array directly and
        // also hidden in a group.
        group = ElementGroup::create(&doc, {boards->getId()}, "Boards");
    });
    // The casts give both pointers the same type, which the braced list needs.
    for (const Element* repeated : {static_cast<Element*>(boards), static_cast<Element*>(group)})
        EXPECT_NE(change([&] {
                      EXPECT_FALSE(BaseArray::create(&doc, {repeated->getId()}, Trf::translation({0, 5, 0}), 2));
                  }),
                  Err_Success)
            << "a message says why";
    // Removes the second repetition, after which the family's contents may not list an id whose
    // element is gone.
    change([&] { doc.deleteElementsAndChildren(boards->getMember(1)); });
    for (const auto& [id, index] : table->getContents())
        EXPECT_TRUE(doc.getElement(id)) << id.getInt();
    EXPECT_GE(table->getContents().size(), before);
}

TEST_F(EditedContentTest, ACombinationIsDeletedWhenOneFormRemains) {
    ExtrusionElem* block = nullptr;
    GeomCombination* both = nullptr;
    change([&] {
        // Overlaps the board from x = 2 to 3, a volume of 2, so the union is 6 + 6 - 2 = 10.
        VarSketch* outline = addSketch(addSketchPlane(floor), {{2, 0, 0}, {5, 0, 0}, {5, 2, 0}, {2, 2, 0}});
        block = ExtrusionElem::create(&doc, outline, 0, 1);
        both = GeomCombinationUtils::onTwoPrimitives(board, block);
    });
    // Kept because the combination is gone after the removal and its pointer can't be asked any
    // more.
    const ElementId id = both->getId();
    EXPECT_NEAR(volumeOf(both), 10, 1e-9);
    change([&] { EXPECT_EQ(both->removeMember(board->getId()), Err_Success); });
    EXPECT_FALSE(doc.getElement(id));
    // The remaining form survives on its own and must forget the combination.
    EXPECT_FALSE(block->getCombinationId().isValid());
    doc.getTransactions().undo();
    // Looked up by id again, as the old pointer isn't to be relied on after deletion and undo.
    EXPECT_NEAR(volumeOf(doc.getElement(id)), 10, 1e-9);
}

// This includes moves out of the planes of its path and profile.
TEST_F(EditedContentTest, ASweepMovesAsAWhole) {
    SweepElem* bar = nullptr;
    change([&] { bar = addBar(); });
    ASSERT_NEAR(volumeOf(bar), 0.5, 1e-9);
    // The moves add up to zero: x is 0 + 2 + 1 - 3, y is 1 + 0 + 1 - 2 and z is 0 + 0 + 3 - 3. The
    // bar ends where it began, which the array check below relies on.
    for (const XYZ& way : {XYZ(0, 1, 0), XYZ(2, 0, 0), XYZ(1, 1, 3), XYZ(-3, -2, -3)}) {
        Outline before, after;
        ASSERT_TRUE(bar->getBBox(&before));
        EXPECT_EQ(change([&] { move(bar, way); }), Err_Success);
        ASSERT_TRUE(bar->getBBox(&after));
        EXPECT_TRUE(vecAlmostEqual(after.getMin() - before.getMin(), way));
        EXPECT_NEAR(volumeOf(bar), 0.5, 1e-9);
    }
    BaseArray* bars = nullptr;
    change([&] { bars = BaseArray::create(&doc, {bar->getId()}, Trf::translation({5, 0, 1}), 3); });
    for (int i = 0; i < 3; ++i) {
        Outline box;
        ASSERT_TRUE(doc.getElement(bars->getMember(i)[0])->getBBox(&box));
        // The bar starts at (0, 5, 0) and the step is (5, 0, 1), so the last member, i = 2, begins
        // at (10, 5, 2).
        EXPECT_TRUE(vecAlmostEqual(box.getMin(), XYZ(5.0 * i, 5, i)));
    }
}

}  // namespace
