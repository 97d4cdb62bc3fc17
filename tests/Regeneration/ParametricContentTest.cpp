// A family's solids follow its parameters: a labelled dimension moves a plane, the plane a line, and the line a solid.
// A label can also control the height of a solid.
#include "Family/FamilyMgr.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Forms/Text3dElem.h"
#include "Ostrel/StdMessage.h"
#include "Pictal/Pick.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "Types/FamilySymbol.h"
#include "tests/Family/BoardFamily.h"

namespace {

using ParametricContentTest = BoardFamily;

// The board starts 3 wide, 2 deep and 1 high, hence the volume of 6. With the width at 5, the
// right plane moves to x = 5, the outline's edge follows it and the solid becomes 5 * 2 * 1 = 10.
// A single undo must bring back 6, so the value, the plane, the sketch and the solid all have to
// belong to one transaction.
TEST_F(ParametricContentTest, SolidFollowsPlanesDrivenByAParameter) {
    label(refTo(left), refTo(right), {1, 0, 0}, {0, 0, 1}, FURNITURE_WIDTH);
    EXPECT_NEAR(volumeOf(board), 6, 1e-9);
    EXPECT_EQ(set(FURNITURE_WIDTH, 5), Err_Success);
    EXPECT_NEAR(right->getOrigin().x, 5, 1e-9);
    EXPECT_NEAR(volumeOf(board), 10, 1e-9);
    doc.getTransactions().undo();
    EXPECT_NEAR(volumeOf(board), 6, 1e-9);
}

// The value is accepted, because it may only be temporary.
TEST_F(ParametricContentTest, ZeroWidthIsAcceptedWithAWarning) {
    label(refTo(left), refTo(right), {1, 0, 0}, {0, 0, 1}, FURNITURE_WIDTH);
    StdMessage reason;
    // The order matters: 2 is set while the outline is collapsed to nothing, so the second pass
    // also shows that the board recovers from zero width. It ends as 2 * 2 * 1 = 4.
    for (const double width : {0.0, 2.0}) {
        // Each pass begins with an empty message, so that the text left by width 0 can't be
        // mistaken for a complaint about width 2.
        reason = StdMessage();
        // Two results are checked: the inner one is that of setting the value, the outer one that
        // of the whole change around it. Zero has to pass both, and only the message tells it
        // apart from an ordinary width.
        EXPECT_EQ(change([&] { EXPECT_EQ(table->setValue(FURNITURE_WIDTH, width, &reason), Err_Success); }),
                  Err_Success);
        EXPECT_EQ(reason.isEmpty(), width > 0) << reason.getText();
    }
    EXPECT_NEAR(volumeOf(board), 4, 1e-9);
}

TEST_F(ParametricContentTest, LabelBetweenSolidEndsDrivesItsHeight) {
    label(refTo(floor), GeomRef(board->getId(), board->getEndFaceId(1)), {0, 0, 1}, {0, 1, 0}, FURNITURE_HEIGHT);
    EXPECT_EQ(set(FURNITURE_HEIGHT, 2.5), Err_Success);
    EXPECT_NEAR(board->getEndParam(1), 2.5, 1e-9);
    EXPECT_NEAR(volumeOf(board), 15, 1e-9);
    EXPECT_EQ(set(FURNITURE_HEIGHT, 0.5), Err_Success);
    EXPECT_NEAR(volumeOf(board), 3, 1e-9);
}

TEST_F(ParametricContentTest, BoardFollowsThePlaneItsTopIsLockedTo) {
    RefPlane *ceiling = nullptr, *roof = nullptr;
    // The lock holds whatever distance there is when it is set. For the ceiling, that is 0, as
    // both it and the top are at 1. The roof at 5 is locked when the top has risen to 3, which
    // fixes a gap of 2.
    const auto lockTopTo = [&](const RefPlane* plane) {
        const GeomRef top(board->getId(), board->getEndFaceId(1));
        LinearConstraint::create(&doc, {refTo(plane), top}, {0, 0, 1}, {0, 1, 0}, ElementId())
            ->setSegLocked(evaluator, 0, true);
    };
    change([&] { ceiling = addPlane(2, 1), roof = addPlane(2, 5); });
    change([&] { lockTopTo(ceiling); });
    // The heights are the expected results, not the distances moved. Each pass lifts the ceiling
    // by 1, from 1 to 2 and then to 3, and gives volumes of 12 and 18.
    for (const double height : {2.0, 3.0}) {
        change([&] { move(ceiling, {0, 0, 1}); });
        EXPECT_NEAR(volumeOf(board), 6 * height, 1e-9);
    }
    change([&] { lockTopTo(roof); });
    // With the top held by both planes, neither can move alone: lifting one by 1 would require the
    // top to rise with it and also to stay where the other one holds it. The change must be
    // refused whichever plane is moved.
    for (RefPlane* plane : {ceiling, roof})
        EXPECT_NE(change([&] { move(plane, {0, 0, 1}); }), Err_Success) << "the top would leave the other one";
}

TEST_F(ParametricContentTest, LabelBetweenSketchLinesDrivesTheSketch) {
    change([&] {
        LinearConstraint* depth =
            addDimension(sketch->getCurveElem(0), sketch->getCurveElem(2), {0, 1, 0}, sketch, false);
        depth->setSegParamId(evaluator, 0, FURNITURE_HEIGHT);
    });
    EXPECT_EQ(set(FURNITURE_HEIGHT, 4), Err_Success);
    EXPECT_NEAR(volumeOf(board), 12, 1e-9);
}

// Whichever side the dimension was drawn from, and whether it was labelled early or late.
TEST_F(ParametricContentTest, DimensionDirectionDoesNotAffectTheBoard) {
    // In both passes the left plane must stay at 0 and the right one go to 5. If the order of the
    // references decided which side moves, the volume would still be 10, so the origins are
    // checked as well.
    for (const bool isReversed : {false, true}) {
        LinearConstraint* width = nullptr;
        change([&] {
            width = isReversed ? addDimension(right, left, {1, 0, 0}) : addDimension(left, right, {1, 0, 0});
        });
        // The label is added in a change of its own, when the dimension has already been committed
        // without one.
        change([&] { width->setSegParamId(evaluator, 0, FURNITURE_WIDTH); });
        EXPECT_EQ(set(FURNITURE_WIDTH, 5), Err_Success);
        EXPECT_NEAR(left->getOrigin().x, 0, 1e-9) << isReversed;
        EXPECT_NEAR(right->getOrigin().x, 5, 1e-9) << isReversed;
        EXPECT_NEAR(volumeOf(board), 10, 1e-9) << isReversed;
        // Three changes were made in this pass: the dimension, its label and the new width.
        // Undoing all of them gives the second pass the same unlabelled planes at 0 and 3. The
        // assertion stops the test if that fails, since the second pass would then start from a
        // wrong state.
        for (int i = 0; i < 3; ++i)
            ASSERT_TRUE(doc.getTransactions().undo());
    }
}

TEST_F(ParametricContentTest, RotatedSketchStillFollowsItsLabel) {
    RefPlane* back = nullptr;
    ExtrusionElem* panel = nullptr;
    change([&] {
        back = addPlane(1, 20);
        VarSketch* outline = addSketch(addSketchPlane(back), {{0, 20, 0}, {3, 20, 0}, {3, 20, 2}, {0, 20, 2}});
        LinearConstraint::create(&doc, {refTo(outline->getCurveElem(3)), refTo(outline->getCurveElem(1))}, {1, 0, 0},
                                 {0, 1, 0}, outline->getId())
            ->setSegParamId(evaluator, 0, FURNITURE_WIDTH);
        panel = ExtrusionElem::create(&doc, outline, 0, 1);
    });
    EXPECT_NEAR(volumeOf(panel), 6, 1e-9);
    ASSERT_EQ(change([&] {
                  // This turns the plane about the z axis, so that its former x direction becomes
                  // (0.8, 0.6, 0). The turn is rigid and the volume stays 6. The dimension has to
                  // turn with the sketch: if it still measured along the global x axis, a width of
                  // 5 would stretch the outline to 5 / 0.8 = 6.25 and the volume to 12.5 instead
                  // of 10.
                  back->getMoveHelper()->transform(Trf({0.8, 0.6, 0}, {-0.6, 0.8, 0}, {0, 0, 1}, {0, 0, 0}), nullptr);
              }),
              Err_Success);
    EXPECT_NEAR(volumeOf(panel), 6, 1e-9);
    EXPECT_EQ(set(FURNITURE_WIDTH, 5), Err_Success);
    EXPECT_NEAR(volumeOf(panel), 10, 1e-9);
}

// A parameter can hold a family type, and an instance bound to it takes that type. The instance
// then follows the parameter, and its category follows the family of the type in use.
TEST_F(ParametricContentTest, ParameterSelectsTheNestedInstanceType) {
    ElementId handle;
    FamilyInstance* instance = nullptr;
    FamilySymbol* types[2] = {};
    change([&] {
        for (int i = 0; i < 2; ++i) {
            auto* nested = draw(new Family(&doc));
            nested->setFamilyCategoryId(OST_Furniture);
            nested->setName(i ? "Knob" : "Bar");
            getOrCreateFamilyMgr(&doc)->addLoadedFamily(nested->getId());
            types[i] = draw(nested->createSymbol());
        }
        auto* param = draw(new ParamElemFamily(&doc, table->getId(), false));
        // The id is stored in `handle` within the argument itself. The later steps, which give the
        // parameter its first value and bind the instance, rely on it.
        auto* definition = new ParamDefFamType(handle = param->getId(), OST_Furniture);
        definition->setName_("Handle");
        param->acquireParamDef(definition);
        table->addUserParam(handle, types[0]->getId());
        XYZ at(1, 1, 0);
        instance = draw(FamilyInstance::create(&doc, at.data(), types[0]->getId()));
        PEP::bindSymbol(instance, handle);
    });
    EXPECT_EQ(instance->getCategoryId(), OST_Furniture);
    // The instance is placed with type 0, so starting with 1 makes the first pass a real switch.
    // Going back to 0 and again to 1 covers both directions and leaves type 1 for the checks
    // below.
    for (int i : {1, 0, 1}) {
        EXPECT_EQ(change([&] { EXPECT_EQ(table->setValue(handle, types[i]->getId()), Err_Success); }), Err_Success);
        EXPECT_EQ(instance->getComputedSymbol(), types[i]);
        EXPECT_EQ(instance->getMasterFamilySymbol(), types[i]);
    }
    // While the parameter decides the type, changing it on the instance directly is refused, and
    // the instance must still have type 1 afterwards.
    change([&] { EXPECT_EQ(Drawing::changeType(instance, types[0]->getId()), Err_Forbidden); });
    EXPECT_EQ(instance->getMasterFamilySymbol(), types[1]);
    EXPECT_EQ(change([&] { types[1]->getSymbolFamily()->setFamilyCategoryId(OST_GenericModel); }), Err_Success);
    EXPECT_EQ(instance->getCategoryId(), OST_GenericModel);
}

TEST_F(ParametricContentTest, NestedComponentStaysWhereItIsConstrained) {
    label(refTo(left), refTo(right), {1, 0, 0}, {0, 0, 1}, FURNITURE_WIDTH);
    FamilySymbol* type = nullptr;
    change([&] {
        auto* nested = draw(new Family(&doc));
        nested->setFamilyCategoryId(OST_Furniture);
        {
            // The inner block limits the lifetime of this object to the creation of the one plane,
            // before the type is created and the instance placed.
            const FamIdSetter content(&doc, nested->getId());
            addPlane(0, 0)->setReferenceName(FamilyPredefRef::CenterLeftRight);
        }
        // This comes after the plane has got its reference name, as the instance is later asked
        // for its CenterLeftRight reference to attach dimensions to.
        nested->computeAndSetFamilyReferenceIdxMgr(nested);
        type = draw(nested->createSymbol());
    });
    FamilyInstance* knob = nullptr;
    change([&] {
        XYZ at(2, 1, 0);
        knob = draw(FamilyInstance::create(&doc, at.data(), type->getId()));
    });
    // Dimensions the knob's middle to the given planes and locks each segment at its present
    // length. One reference more than there are planes makes exactly as many segments as planes,
    // which is why the loop below counts planes.
    const auto hold = [&](const std::vector<const Element*>& planes) {
        EXPECT_EQ(
            change([&] {
                GeomRef middle;
                EXPECT_TRUE(knob->convertPickToGeomRef(
                    *knob->getReferences(FamilyInstanceReferenceType::CenterLeftRight)[0], &middle));
                Arr<GeomRef> refs{middle};
                for (const Element* plane : planes)
                    refs.push_back(refTo(plane));
                LinearConstraint* dimension = LinearConstraint::create(&doc, refs, {1, 0, 0}, {0, 0, 1}, ElementId());
                for (size_t i = 0; i < planes.size(); ++i)
                    dimension->setSegLocked(evaluator, int(i), true);
            }),
            Err_Success);
    };
    // The knob at x = 2 is held 1 away from the right plane at 3. When that plane goes to 5, the
    // knob goes to 4.
    hold({right});
    EXPECT_EQ(set(FURNITURE_WIDTH, 5), Err_Success);
    EXPECT_NEAR(knob->getTrf().getOrigin().x, 4, 1e-9);
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_NEAR(knob->getTrf().getOrigin().x, 2, 1e-9);
    // A refused width must leave nothing half done: both the plane and the knob have to be where
    // they were.
    const auto expectStuck = [&] {
        EXPECT_NE(set(FURNITURE_WIDTH, 5), Err_Success);
        EXPECT_NEAR(right->getOrigin().x, 3, 1e-9);
        EXPECT_NEAR(knob->getTrf().getOrigin().x, 2, 1e-9);
    };
    // The lock to the right plane is still there, as only the width was undone. Distances of 2 to
    // the left and 1 to the right together fix the width at 3.
    hold({left});
    expectStuck();
    // The refused change left nothing to undo, so these two steps remove the two locked
    // dimensions. The same situation is then built again with a single dimension that has both
    // planes.
    ASSERT_TRUE(doc.getTransactions().undo() && doc.getTransactions().undo());
    hold({left, right});
    expectStuck();
}

// The lines aren't part of a sketch. One is locked as a whole, the other at one end each.
TEST_F(ParametricContentTest, LinesStayOnPlanesTheyAreLockedTo) {
    label(refTo(left), refTo(right), {1, 0, 0}, {0, 0, 1}, FURNITURE_WIDTH);
    for (const CurveElem::Type::Enum type :
         {CurveElem::Type::Symbolic, CurveElem::Type::Model, CurveElem::Type::Reference}) {
        const CurveElem *leaf = nullptr, *sill = nullptr;
        EXPECT_EQ(change([&] {
                      const ElementId plane = addSketchPlane(floor)->getId();
                      leaf = CurveElem::create(&doc, Owner<GCurve>(new GLine({3, 0, 0}, {3, 5, 0})), plane, type);
                      // The sill runs from the left plane to the right one, so it has to stretch:
                      // end 0 is locked to the left plane and end 1 to the right one. The leaf
                      // lies on the right plane and only shifts.
                      sill = CurveElem::create(&doc, Owner<GCurve>(new GLine({0, 1, 0}, {3, 1, 0})), plane, type);
                      addDimension(right, leaf, {1, 0, 0}, nullptr, true);
                      for (int end : {0, 1})
                          LinearConstraint::create(&doc, {refTo(end ? right : left), GeomRef(sill->getId(), -1, end)},
                                                   {1, 0, 0}, {0, 0, 1})
                              ->setSegLocked(evaluator, 0, true);
                  }),
                  Err_Success);
        // The last width is the one the planes started with. The lines for the next type are drawn
        // at x = 3 and must find the right plane there again.
        for (const double width : {5.0, 2.0, 3.0}) {
            EXPECT_EQ(set(FURNITURE_WIDTH, width), Err_Success);
            for (int end : {0, 1}) {
                EXPECT_TRUE(vecAlmostEqual(leaf->getCurve()->getEnd(end), {width, end ? 5.0 : 0.0, 0}))
                    << type << width;
                EXPECT_TRUE(vecAlmostEqual(sill->getCurve()->getEnd(end), {end ? width : 0.0, 1, 0})) << type << width;
            }
        }
    }
}

TEST_F(ParametricContentTest, DeletingAParameterRemovesItsLabel) {
    LinearConstraint* width = nullptr;
    ParamElemFamily* param = nullptr;
    change([&] {
        param = draw(new ParamElemFamily(&doc, table->getId(), false));
        param->acquireParamDef(new ParamDefValue);
        // The definition carries the parameter's id, so it can only be completed once the
        // parameter is in the document.
        param->getParamDefForWrite()->setId_(param->getId());
        table->addUserParam(param->getId(), 3.0);
        width = addDimension(left, right, {1, 0, 0}, nullptr, false);
        width->setSegParamId(evaluator, 0, param->getId());
    });
    EXPECT_TRUE(width->isLabeled(evaluator));
    // Only the parameter is deleted. The dimension survives without its label, so `width` can
    // still be used, and undo has to restore the link as well as the parameter.
    change([&] { doc.deleteElementAndChildren(param->getId()); });
    EXPECT_FALSE(width->isLabeled(evaluator));
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_TRUE(width->isLabeled(evaluator));
}

TEST_F(ParametricContentTest, ModelTextDepthFollowsItsParameter) {
    Text3dElem* text = nullptr;
    change([&] {
        text = Text3dElem::create(&doc, sketch->getSketchPlane(), {0, 5, 0}, "I", 10, 2);
        EXPECT_EQ(PEP::bindProp(text, FORM_END_OFFSET, FURNITURE_HEIGHT), Err_Success);
    });
    // It is measured after the binding, so it is the volume at depth 1. The letter's outline
    // doesn't change, which makes the volume at depth 4 four times as large.
    const double volume = volumeOf(text);  // the depth is the family's height, 1
    EXPECT_EQ(set(FURNITURE_HEIGHT, 4), Err_Success);
    EXPECT_NEAR(volumeOf(text), 4 * volume, 1e-9);
}

// They follow although they aren't locked.
TEST_F(ParametricContentTest, OutlinesOnPlanesFollowThemWithoutLocks) {
    ExtrusionElem* blocks[2] = {};
    const auto drawBlock = [&](double y) {
        ExtrusionElem* block = nullptr;
        change([&] {
            VarSketch* outline = addSketch(addSketchPlane(floor), {{0, y, 0}, {3, y, 0}, {3, y + 2, 0}, {0, y + 2, 0}});
            block = ExtrusionElem::create(&doc, outline, 0, 1);
        });
        return block;
    };
    // One block is drawn before the planes get their label and one after it, since both orders
    // must work. Each spans x = 0 to 3 and grows from 3 * 2 * 1 to 5 * 2 * 1 = 10.
    blocks[0] = drawBlock(5);
    label(refTo(left), refTo(right), {1, 0, 0}, {0, 0, 1}, FURNITURE_WIDTH);
    blocks[1] = drawBlock(10);
    EXPECT_EQ(set(FURNITURE_WIDTH, 5), Err_Success);
    for (const ExtrusionElem* block : blocks)
        EXPECT_NEAR(volumeOf(block), 10, 1e-9);
}

// Lines without dimensions keep their distance from the nearest planes.
TEST_F(ParametricContentTest, UnconstrainedLinesKeepTheirDistanceToTheNearestPlane) {
    VarSketch* outline = nullptr;
    ExtrusionElem* block = nullptr;
    change([&] {
        addPlane(1, 0);
        outline = addSketch(addSketchPlane(floor), {{0.5, 0, 0}, {2.5, 0, 0}, {2.5, 2, 0}, {0.5, 2, 0}});
        block = ExtrusionElem::create(&doc, outline, 0, 1);
        EXPECT_EQ(outline->updateAutodim(&doc, false, false, true), Err_Success);
        // One dimension for each of the four lines.
        EXPECT_EQ(outline->getDimIds().size(), 4u);
    });
    label(refTo(left), refTo(right), {1, 0, 0}, {0, 0, 1}, FURNITURE_WIDTH);
    EXPECT_EQ(set(FURNITURE_WIDTH, 5), Err_Success);
    EXPECT_NEAR(outline->getCurveElem(1)->getCurve()->getEnd(0).x, 4.5, 1e-9);
    EXPECT_NEAR(volumeOf(block), 8, 1e-9);
    // A second update must not add dimensions to those already there.
    change([&] { EXPECT_EQ(outline->updateAutodim(&doc, false, false, true), Err_Success); });
    EXPECT_EQ(outline->getDimIds().size(), 4u);
}

TEST_F(ParametricContentTest, MovedFormFollowsItsNewNearestPlane) {
    label(refTo(left), refTo(right), {1, 0, 0}, {0, 0, 1}, FURNITURE_WIDTH);
    VarSketch* outline = nullptr;
    ExtrusionElem* block = nullptr;
    change([&] {
        outline = addSketch(addSketchPlane(floor), {{0, 5, 0}, {1, 5, 0}, {1, 6, 0}, {0, 6, 0}});
        block = ExtrusionElem::create(&doc, outline, 0, 1);
    });
    change([&] { transformElements(&doc, {block->getId()}, Trf::translation({3, 0, 0})); });
    EXPECT_EQ(set(FURNITURE_WIDTH, 5), Err_Success);
    EXPECT_NEAR(outline->getCurveElem(3)->getCurve()->getEnd(0).x, 5, 1e-9);
    EXPECT_NEAR(volumeOf(block), 1, 1e-9);
}

}  // namespace
