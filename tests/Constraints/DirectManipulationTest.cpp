// When the user edits the drawing, the parameter behind it gets the new value, and the rest of the family follows.
#include "Constraints/FamilyDirectManipulation.h"
#include "Kernova/Datums/ElementEvaluator.h"
#include "Kernova/Datums/PointCarriers.h"
#include "Kernova/Datums/PointElement.h"
#include "Kernova/Datums/RefPlane.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Ostrel/ReportSinks.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/FormParamIds.h"
#include "TovelDB/Document/GeomRef.h"
#include "TovelDB/Parameters/Expression.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/FormulaHelper.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/FailuresAccessor.h"
#include "TovelDB/Transactions/IFailuresPreprocessor.h"
#include "tests/Family/BoardFamily.h"
#include "tests/Family/FamilyWorld.h"
#include "tests/Loading/Shop.h"

#include <gtest/gtest.h>

namespace {

// Three planes perpendicular to X, whose distances from the first are labelled Width and Height.
struct DirectManipulationTest : testing::Test, FamilyWorld {
    // Both parameters are added before a dimension refers to them, and they start at the drawn
    // distances: plane 1 lies 2 from plane 0, and plane 2 lies 6 from it. Labels and geometry
    // therefore agree before a test edits anything.
    DirectManipulationTest() {
        makeFamilyDocument();
        change([&] {
            family->setNew2010(true);
            family->addUserParam(FURNITURE_WIDTH, 2.0);
            family->addUserParam(FURNITURE_HEIGHT, 6.0);
            for (int i = 0; i < 3; ++i)
                planes[i] = add(new RefPlane(&doc, ElementId(), ElementId(), {0, 0, 1}, {positions[i], -5, 0},
                                             {positions[i], 5, 0}));
            width = addDimension(1, FURNITURE_WIDTH);
            height = addDimension(2, FURNITURE_HEIGHT);
        });
    }

    // Both dimensions start at plane 0, so the two lengths are independent: plane 1 can move
    // without changing Height. Segment 0 is the single segment between the two planes, and it
    // carries the label.
    LinearConstraint* addDimension(int plane, ElementId label) {
        LinearConstraint* dimension = LinearConstraint::create(
            &doc, {planes[0]->getWholeElementGeomRef(), planes[plane]->getWholeElementGeomRef()}, {1, 0, 0}, {0, 0, 1},
            ElementId());
        dimension->setSegParamId(evaluator, 0, label);
        return dimension;
    }

    // Reads the family's default parameters, not a dimension, so a test can tell whether an edit
    // of the drawing has reached the parameter.
    double valueOf(ElementId paramId) const {
        ParamStorage value;
        family->getDefaultParams()->getParam_(paramId, &value);
        return value.getDbl();
    }

    const double positions[3] = {0.0, 2.0, 6.0};
    RefPlane* planes[3] = {};
    LinearConstraint* width = nullptr;
    LinearConstraint* height = nullptr;
    ElementEvaluator evaluator;
};

TEST_F(DirectManipulationTest, EditingADimensionUpdatesItsParameterAndPlanes) {
    // Two results are checked here: the one of the edit itself, and the one of the change that
    // contains it. Parameter and planes are read after the change has ended.
    ASSERT_EQ(change([&] { EXPECT_EQ(width->editSegValue(0, 3.0), Err_Success); }), Err_Success);
    EXPECT_DOUBLE_EQ(valueOf(FURNITURE_WIDTH), 3.0);
    EXPECT_DOUBLE_EQ(valueOf(FURNITURE_HEIGHT), 6.0);
    EXPECT_NEAR(planes[1]->getOrigin().x - planes[0]->getOrigin().x, 3.0, 1e-9);
    // One undo takes back both the parameter and the position of the plane, because they were
    // changed in the same step.
    ASSERT_TRUE(undo());
    EXPECT_DOUBLE_EQ(valueOf(FURNITURE_WIDTH), 2.0);
    EXPECT_NEAR(planes[1]->getOrigin().x - planes[0]->getOrigin().x, 2.0, 1e-9);
}

TEST_F(DirectManipulationTest, EditingADimensionChangesOnlyTheCurrentType) {
    // Reads a row of the type table directly. The default parameters would show one set of values
    // and could not tell the two types apart.
    const auto widthOf = [&](int row) {
        ParamStorage value;
        (*family->getFamilyTypeTable())[row].m_params.getParam_(FURNITURE_WIDTH, &value);
        return value.getDbl();
    };
    // Both types start with a Width of 2. The one added last is current, so the edit below reaches
    // row 1, and row 0 keeps its 2.
    change([&] {
        EXPECT_EQ(family->addType("First"), Err_Success);
        EXPECT_EQ(family->addType("Second"), Err_Success);
    });
    ASSERT_EQ(change([&] { EXPECT_EQ(width->editSegValue(0, 3.0), Err_Success); }), Err_Success);
    EXPECT_DOUBLE_EQ(widthOf(0), 2.0);
    EXPECT_DOUBLE_EQ(widthOf(1), 3.0);
}

TEST_F(DirectManipulationTest, TheLargestNewValueWinsUnlessAnotherIsDragged) {
    // Now two dimensions of different lengths, 2 and 6, carry the same label. They can never agree
    // on one value, and this is the conflict the test needs.
    change([&] { height->setSegParamId(evaluator, 0, FURNITURE_WIDTH); });
    // Sets the values directly on the dimensions and then calls the update by hand with both ids,
    // so that two new values compete in a single update. The result is the value that Width ends
    // up with.
    const auto editBoth = [&](double first, double second, bool holdsTheFirst) {
        change([&] {
            width->setSegValue(evaluator, 0, first);
            height->setSegValue(evaluator, 0, second);
            // Registering the first dimension as manipulated gives its value priority, even though
            // it is the smaller one. The mark has to be in place before the update reads it, and
            // it is cleared afterwards so that it can't influence a later call.
            if (holdsTheFirst)
                doc.getRegenStepRepository()->addManipulatedId(width->getId());
            EXPECT_EQ(family->updateFamilyForDirectManipulation(&doc, {width->getId(), height->getId()}), Err_Success);
            doc.getRegenStepRepository()->clearManipulation();
        });
        // The conflict is settled but not silently: a report is expected both when the largest
        // value wins and when the dragged one does.
        EXPECT_TRUE(claimReport("Conflict parameters:"));
        return valueOf(FURNITURE_WIDTH);
    };
    // Of 4 and 5, the larger is taken. In the next call 6 beats 7, because the dimension showing 6
    // is the one being held.
    EXPECT_DOUBLE_EQ(editBoth(4.0, 5.0, false), 5.0);
    EXPECT_DOUBLE_EQ(editBoth(6.0, 7.0, true), 6.0);
}

TEST_F(DirectManipulationTest, ALockedDimensionDoesNotChangeItsParameter) {
    // The dimension shows 4, but its segment is locked, so the update returns success and leaves
    // Width at 2. The value is read inside the change, directly after the update, before the end
    // of the change can affect it.
    change([&] {
        width->setSegLocked(evaluator, 0, true);
        width->setSegValue(evaluator, 0, 4.0);
        EXPECT_EQ(family->updateFamilyForDirectManipulation(&doc, {width->getId(), family->getId()}), Err_Success);
        EXPECT_DOUBLE_EQ(valueOf(FURNITURE_WIDTH), 2.0);
    });
}

// The user is asked whether to delete the formula; here the answer is yes.
TEST_F(DirectManipulationTest, ABlockingFormulaIsReportedAndCanBeRemoved) {
    Owner<Expression> formula;
    // Resolves the parameter names used in the formula against this family, so "Width" is found
    // when the text is parsed.
    const FamilyFormulaParseHelper names(&doc, *family->getDefaultParams());
    ASSERT_TRUE(parseExpression(names, getAUnits(&doc), "Width * 3", FormulaUnits::length(), &formula));
    // Width * 3 is 2 * 3 = 6, which is already the value of Height. Adding the formula therefore
    // moves no plane, and what follows is caused by the edit alone.
    change([&] { EXPECT_EQ(family->setExpression(FURNITURE_HEIGHT, formula.get()), Err_Success); });

    struct Agree : IFailuresPreprocessor {
        explicit Agree(AString* text) : m_text(text) {}
        // Keeps the text of the first message for the test, then accepts the resolution of all of
        // them. The check for an empty list has to come first, because messages[0] is read right
        // after it.
        FailureProcessingResult::Enum preprocessFailures_(FailuresAccessor* accessor) override {
            const Arr<FailureMessageAccessor> messages = accessor->getFailureMessages();
            if (messages.empty())
                return FailureProcessingResult::Continue;
            *m_text = messages[0].getDescriptionText();
            accessor->resolveFailures(messages);
            return FailureProcessingResult::Resolved;
        }
        AString* m_text;
    };
    // Declared before the transaction, because the preprocessor writes to this string through a
    // pointer while the transaction is being committed.
    AString text;
    // The transaction is opened by hand because it needs its own preprocessor, which has to be set
    // in the options before the commit.
    Transaction transaction({}, &doc, AString("test"));
    EndUndoTransactionOptions options;
    options.setFailuresPreprocessor(Owner<IFailuresPreprocessor>(new Agree(&text)));
    transaction.setEndOptions(options);
    // The formula yields 6, so a height of 9 can't be kept together with it. The message must
    // quote the formula. Once that is resolved the formula is gone, Height is 9, and Width stays 2
    // instead of being adapted to 3.
    height->editSegValue(0, 9.0);
    EXPECT_EQ(transaction.commit(), Err_Success);
    EXPECT_NE(text.find("Width * 3"), AString::npos) << text.c_str();
    EXPECT_FALSE(family->getDefaultParams()->getExpression(FURNITURE_HEIGHT));
    EXPECT_DOUBLE_EQ(valueOf(FURNITURE_HEIGHT), 9.0);
    EXPECT_DOUBLE_EQ(valueOf(FURNITURE_WIDTH), 2.0);
}

// In a mass this is always enabled: planes, forms and points are edited like everything else.
struct ManipulatedMassTest : BoardFamily {
    // Reads the value from the family's default parameters. The tests compare it with the
    // geometry, which is measured separately.
    double get(ElementId paramId) const {
        ParamStorage value;
        table->getDefaultParams()->getParam_(paramId, &value);
        return value.getDbl();
    }
};

TEST_F(ManipulatedMassTest, EditingAMassUpdatesItsParameters) {
    ReferencePoint* point = nullptr;
    change([&] {
        table->setNew2010(true);
        // The parameter starts at 2, the height at which the point is created below. Binding the
        // offset to it thus doesn't move the point.
        table->addUserParam(FURNITURE_THICKNESS, 2.0);
        point = ReferencePoint::create(&doc, Trf::translation({1, 1, 2}), 0, nullptr, nullptr, ElementId());
        Owner<PointElementReference> carrier(
            new PointOnSketchData(&doc, sketch->getSketchPlaneId(), point->getCoordinateSystem()));
        point->setPointElementReference(std::move(carrier), nullptr, true);
        EXPECT_EQ(PEP::bindProp(point, POINT_OFFSET, FURNITURE_THICKNESS), Err_Success);
        EXPECT_EQ(PEP::bindProp(board, FORM_END_OFFSET, FURNITURE_HEIGHT), Err_Success);
    });
    // The planes are labelled after the point and the board have been bound, so all three kinds of
    // element have a parameter before the first one is moved.
    label(refTo(left), refTo(right), {1, 0, 0}, {0, 0, 1}, FURNITURE_WIDTH);
    // Each of the following edits touches one element and must arrive in one parameter: the
    // distance of the planes grows from 3 to 4, the offset of the point from 2 to 3, and the end
    // of the board is set to 1.5.
    EXPECT_EQ(change([&] { move(right, {1, 0, 0}); }), Err_Success);
    EXPECT_NEAR(get(FURNITURE_WIDTH), 4, 1e-9);
    EXPECT_EQ(change([&] { move(point, {0, 0, 1}); }), Err_Success);
    EXPECT_NEAR(get(FURNITURE_THICKNESS), 3, 1e-9);
    EXPECT_EQ(change([&] { board->setEndParam(1, 1.5); }), Err_Success);
    EXPECT_NEAR(get(FURNITURE_HEIGHT), 1.5, 1e-9);

    change([&] { table->setParamLockedForDirectManipulation(FURNITURE_HEIGHT, true); });
    // Two ways to change the height while its parameter is locked. Setting the end is accepted and
    // put back to 1.5, while moving the whole board is refused at once. In both cases the
    // surrounding change succeeds.
    for (const auto& work : {std::function<void()>([&] { board->setEndParam(1, 2); }), std::function<void()>([&] {
                                 EXPECT_EQ(move(board, {0, 0, 1}), Err_NotApplicable);
                             })}) {
        EXPECT_EQ(change(work), Err_Success);
        EXPECT_NEAR(get(FURNITURE_HEIGHT), 1.5, 1e-9);
        EXPECT_NEAR(board->getEndParam(1), 1.5, 1e-9);
    }
    // A lock on Height doesn't stop Width from being set. The point keeps its offset of 3, and the
    // board measures 5 * 2 * 1.5 = 15.
    EXPECT_EQ(set(FURNITURE_WIDTH, 5), Err_Success);
    EXPECT_NEAR(point->getPosition().z, 3, 1e-9);
    EXPECT_NEAR(volumeOf(board), 15, 1e-9);
}

// A nested part whose height is bound to a parameter of 5 is changed to a height of 7.
struct ManipulatedPartTest : Shop {
    // Resizes the nested part and compares the outcome with the expected error and the final
    // height, which the parameter and the part must share. The category of the outer family
    // decides which outcome applies.
    void setHeight(ElementId category, Err expected, double height) {
        FamilyDraft outer(category);
        ElementId width, param;
        outer.change([&] {
            width = outer.addLength("Width", 2);
            param = outer.addLength("Height", 5);
        });
        Desk desk;
        desk.addSize("A", 2);
        ASSERT_EQ(load(&outer.doc, desk.doc, "Desk"), Err_Success);
        FamilyInstance* part = outer.nest(findType(outer.doc, "Desk:A"), "Height", param);
        outer.addType("First");
        // Whether the parameter is reported as modifiable has to match what setting it returns on
        // the next line.
        EXPECT_EQ(part->isParameterModifiable(paramOf(part, "Height")), expected == Err_Success);
        EXPECT_EQ(set(part, "Height", 7.0), expected);
        // Changing an unrelated parameter updates the outer family once more. A height stored in
        // the part alone would now be overwritten by the parameter, so 7 survives in a mass
        // because the parameter has become 7 too.
        outer.change([&] { EXPECT_EQ(outer.family->setValue(width, 3.0), Err_Success); });
        ParamStorage value;
        outer.family->getDefaultParams()->getParam_(param, &value);
        EXPECT_NEAR(value.getDbl(), height, 1e-9);
        EXPECT_NEAR(sizeOf(part).z, height, 1e-9);
    }
};

TEST_F(ManipulatedPartTest, ResizingAPartInAMassUpdatesItsParameter) { setHeight(OST_Mass, Err_Success, 7); }
TEST_F(ManipulatedPartTest, ADrivenPartInFurnitureCannotBeResized) { setHeight(OST_Furniture, Err_Forbidden, 5); }

// The label is outside the sketch. In a mass the parameter follows, in furniture the other side does.
TEST_F(ManipulatedPartTest, EitherSideOfALabelledOutlineCanBeDragged) {
    for (const ElementId category : {OST_Mass, OST_Furniture}) {
        FamilyDraft draft(category);
        ElementId width;
        VarSketch* outline = nullptr;
        draft.change([&] {
            width = draft.addLength("Width", 2);
            outline = draft.author.addSketch(draft.floor, {{0, 0, 0}, {2, 0, 0}, {2, 1, 0}, {0, 1, 0}});
        });
        // Curve i starts at corner i of the outline, so curve 3 is the left side at x = 0 and
        // curve 1 the right side at x = 2.
        const CurveElem *left = outline->getCurveElem(3), *right = outline->getCurveElem(1);
        draft.change([&] {
            LinearConstraint::create(&draft.doc, {Drawing::refTo(left), Drawing::refTo(right)}, {1, 0, 0}, {0, 0, 1})
                ->setSegParamId(draft.author.evaluator, 0, width);
        });
        // The right side is dragged outward by 0.5, then the left one by the same amount. In a
        // mass Width grows from 2 to 2.5 and then to 3. In furniture the opposite side comes along
        // each time and Width stays 2.
        draft.change([&] { draft.author.move(outline->getCurveElem(1), {0.5, 0, 0}); });
        draft.change([&] { draft.author.move(outline->getCurveElem(3), {-0.5, 0, 0}); });
        ParamStorage value;
        draft.family->getDefaultParams()->getParam_(width, &value);
        EXPECT_NEAR(value.getDbl(), category == OST_Mass ? 3 : 2, 1e-9);
        // The distance between the sides must equal the parameter in both categories, whichever of
        // them gave way.
        EXPECT_NEAR(right->getCurve()->getEnd(0).x - left->getCurve()->getEnd(0).x, value.getDbl(), 1e-9);
    }
}

}  // namespace
