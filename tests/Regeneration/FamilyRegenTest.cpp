// Applies a series of values to a family document. If the content can't follow them, nothing changes. Deleting an
// element also deletes everything that depends on it.
#include "Authoring/NewFamily.h"
#include "Family/FamilyEnumerations.h"
#include "Ostrel/StdMessage.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Families/FamilyBaseEnumerations.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Parameters/Expression.h"
#include "TovelDB/Parameters/FamGeomRefHandles.h"
#include "TovelDB/Parameters/FamilyTypeTable.h"
#include "TovelDB/Parameters/FormulaHelper.h"
#include "TovelDB/Parameters/PEP.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParamElem.h"
#include "TovelDB/Regeneration/BoolCallback.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/Family/BoardFamily.h"
#include "tests/support/TempFile.h"

namespace {

// A shelf whose boards are stacked; a parameter controls their number.
struct FamilyRegenTest : BoardFamily {
    BaseArray* boards = nullptr;
    ElementId countId;

    FamilyRegenTest() {
        // The distance between left and right, 3 at first, is driven by FURNITURE_WIDTH. The
        // inherited board spans it, so its volume is expected to be twice the width, 6 at the
        // start.
        label(refTo(left), refTo(right), {1, 0, 0}, {0, 0, 1}, FURNITURE_WIDTH);
        change([&] {
            auto* definition = new ParamDefInt;
            auto* parameter = new ParamElemFamily(&doc, table->getId(), false);
            countId = doc.addElement(parameter);
            definition->setId_(countId);
            definition->setName_("Boards");
            parameter->acquireParamDef(definition);
            table->addUserParam(countId, 2);
            VarSketch* outline = addSketch(addSketchPlane(floor), {{0, 3, 0}, {1, 3, 0}, {1, 4, 0}, {0, 4, 0}});
            // The outline is a 1 by 1 square, so with an end of 0.5 each stacked board has a
            // volume of 0.5.
            const ExtrusionElem* first = ExtrusionElem::create(&doc, outline, 0, 0.5);
            boards = BaseArray::create(&doc, {first->getId()}, Trf::translation({0, 0, 2}), 2);
            boards->setCountParam(countId);
        });
    }
    // Puts the given values over a copy of the family's current parameters and applies the whole
    // set in one transaction. An error from applyParams takes precedence; if there is none, the
    // result of the commit is returned, so a refusal at either stage reaches the caller.
    static Err apply(ADocument& doc, ElementId familyId,
                     const std::vector<std::pair<ElementId, ParamStorage>>& values) {
        FamilyParams params(*doc.getElementAs<Family>(familyId)->getDefaultParams());
        for (const auto& [id, value] : values)
            params.setParam(id, value);
        Transaction transaction({}, &doc, AString("Change values"));
        const Err result = Family::applyParams(&doc, familyId, params, nullptr, nullptr);
        // The commit also runs after applyParams has failed, so a failed call must leave nothing
        // behind in the document.
        const Err commit = transaction.commit();
        return result == Err_Success ? commit : result;
    }
    Err apply(double width, int count) {
        return apply(doc, table->getId(), {{FURNITURE_WIDTH, width}, {countId, count}});
    }
    ParamStorage valueOfParam(ElementId id) const {
        ParamStorage value;
        table->getDefaultParams()->getParam_(id, &value);
        return value;
    }
};

// Runs the sets in order on one family, with width and count holding the last accepted values.
// After {5, 3}, the set {-1, 4} is refused for its width and {4, 1} for its count. Both times the
// family must still show 5 and 3, even for the value that would have been fine alone.
TEST_F(FamilyRegenTest, ValidValuesApplyAndInvalidOnesChangeNothing) {
    const struct {
        double width;
        int count;
        bool isGood;
    } sets[] = {{5, 3, true}, {-1, 4, false}, {4, 1, false}, {4, 5, true}, {0.5, 2, true}};
    double width = 3;
    int count = 2, numGood = 0;
    for (const auto& set : sets) {
        EXPECT_EQ(apply(set.width, set.count) == Err_Success, set.isGood) << set.width << ", " << set.count;
        if (set.isGood) {
            width = set.width;
            count = set.count;
            ++numGood;
        }
        EXPECT_NEAR(right->getOrigin().x - left->getOrigin().x, width, 1e-9);
        EXPECT_NEAR(volumeOf(board), 2 * width, 1e-9);
        EXPECT_EQ(boards->getCount(), count);
        EXPECT_NEAR(valueOfParam(FURNITURE_WIDTH).getDbl(), width, 1e-9);
        EXPECT_EQ(valueOfParam(countId).getInt(), count);
    }
    // Only accepted sets leave an undo step. Three undos therefore lead back to width 3 and count
    // 2, and one redo gives the first set again: volume 2 * 5 = 10 and 3 boards.
    for (; numGood > 0; --numGood)
        ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_NEAR(volumeOf(board), 6, 1e-9);
    EXPECT_EQ(boards->getCount(), 2);
    ASSERT_TRUE(doc.getTransactions().redo());
    EXPECT_NEAR(volumeOf(board), 10, 1e-9);
    EXPECT_EQ(boards->getCount(), 3);
}

// Works on a second document opened from the saved file, where the elements are found by the ids
// they had in the original. The pointers boards and board still belong to doc and only supply
// those ids.
TEST_F(FamilyRegenTest, ArrayStillFollowsParametersAfterReopening) {
    ASSERT_EQ(apply(5, 3), Err_Success);
    const TempFile file;
    const AString path(file.path.c_str());
    ASSERT_EQ(DocumentFile::saveAs(&doc, path), Err_Success);
    {
        const DocumentFile::OpenResult opened = DocumentFile::open(path);
        ASSERT_TRUE(opened.document);
        ADocument& copy = *opened.document;
        const auto* array = copy.getElementAs<BaseArray>(boards->getId());
        ASSERT_TRUE(array);
        EXPECT_EQ(array->getCount(), 3);
        EXPECT_NE(apply(copy, table->getId(), {{countId, 0}}), Err_Success);
        EXPECT_EQ(apply(copy, table->getId(), {{countId, 4}, {FURNITURE_WIDTH, 2.0}}), Err_Success);
        EXPECT_EQ(array->getCount(), 4);
        // Index 3 is the fourth member, which exists only since the count went from 3 to 4.
        EXPECT_NEAR(volumeOf(copy.getElement(array->getMember(3)[0])), 0.5, 1e-9);
        EXPECT_NEAR(volumeOf(copy.getElement(board->getId())), 4, 1e-9);
    }
}

// Each change here is one undo step: delete left, apply 7 and 3, delete the sketch and the first
// shelf board, apply 8 and 4. Four undos therefore bring back the starting state, after which the
// width has to control the board again.
TEST_F(FamilyRegenTest, DeletedContentAndItsDependantsReturnOnUndo) {
    const ElementId boardId = board->getId(), boardsId = boards->getId();
    change([&] { doc.deleteElementAndChildren(left->getId()); });
    EXPECT_FALSE(table->computeHasLabeledDimensions());
    EXPECT_EQ(apply(7, 3), Err_Success);  // nothing depends on the width any more
    EXPECT_NEAR(volumeOf(board), 6, 1e-9);
    EXPECT_EQ(boards->getCount(), 3);
    change([&] { doc.deleteElementsAndChildren(Arr<ElementId>{sketch->getId(), boards->getMember(0)[0]}); });
    EXPECT_FALSE(doc.getElement(boardId));
    EXPECT_FALSE(table->containsElementId(boardId));
    ASSERT_TRUE(doc.getElement(boardsId));  // the next board takes the place of the first
    EXPECT_EQ(boards->getCount(), 2);
    EXPECT_EQ(apply(8, 4), Err_Success);
    EXPECT_EQ(boards->getCount(), 4);
    for (int i = 0; i < 4; ++i)
        ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_EQ(apply(5, 4), Err_Success);
    EXPECT_NEAR(volumeOf(doc.getElement(boardId)), 10, 1e-9);
    EXPECT_EQ(doc.getElementAs<BaseArray>(boardsId)->getCount(), 4);
}

TEST_F(FamilyRegenTest, ColumnFamilyKeepsItsHostTypeWithoutLevels) {
    Level* top = nullptr;
    change([&] {
        top = addLevel(3);
        table->addDummyRefTypeId(FamHost::Level);
        table->addDummyRefId(floor->getId(), ElementId());
        table->addDummyRefId(top->getId(), ElementId());
    });
    // Each level is deleted in a change of its own, floor last, so the single undo below brings
    // back floor but not top.
    for (const ElementId id : {top->getId(), floor->getId()})
        change([&] { doc.deleteElementAndChildren(id); });
    EXPECT_EQ(table->getNumDummyRefs(), 0);
    EXPECT_EQ(table->getHostType(0), FamHost::Level);
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_EQ(table->getDummyRefId(0), floor->getId());
}

// Touching only the changed values must have the same result.
TEST_F(FamilyRegenTest, PlaneBetweenEqualSegmentsStaysCentred) {
    RefPlane* middle = nullptr;
    change([&] {
        // The plane starts off centre at x = 1 between 0 and 3, and the equal segments have to
        // move it to the middle.
        middle = addPlane(0, 1);
        LinearConstraint* halves = LinearConstraint::create(&doc, {refTo(left), refTo(middle), refTo(right)}, {1, 0, 0},
                                                            {0, 0, 1}, ElementId());
        halves->setSegsEqual(true);
    });
    // Both modes have to grow and shrink the family, with middle at 2 for width 4 and at 1 for
    // width 2. The second mode starts from width 2, so its first step is again a real change.
    for (bool touchChangedOnly : {false, true})
        for (double width : {4.0, 2.0}) {
            FamilyParams params(*table->getDefaultParams());
            params.setParam(FURNITURE_WIDTH, width);
            change([&] {
                EXPECT_EQ(Family::regen(&doc, table->getId(), params, {}, nullptr, nullptr, nullptr, touchChangedOnly),
                          Err_Success);
            });
            EXPECT_NEAR(right->getOrigin().x - left->getOrigin().x, width, 1e-9);
            EXPECT_NEAR(middle->getOrigin().x - left->getOrigin().x, width / 2, 1e-9);
            EXPECT_NEAR(volumeOf(board), 2 * width, 1e-9);
        }
}

TEST_F(FamilyRegenTest, HostFaceMustBePerpendicularToYOrZ) {
    const struct {
        int axis;
        bool isGood;
    } cases[] = {{0, false}, {1, true}};
    for (const auto& row : cases) {
        RefPlane* host = nullptr;
        // The verdict is the result of the whole change, as the call that sets the host face isn't
        // checked itself. A plane at x = 8 is refused, one at y = 8 accepted.
        const Err result = change([&] {
            host = addPlane(row.axis, 8);
            table->setHostFaceGeomRef(refTo(host));
        });
        EXPECT_EQ(result == Err_Success, row.isGood) << row.axis;
    }
}

// A length within the family can be reported as long as nothing depends on it.
TEST_F(FamilyRegenTest, ParameterWithDependantsReportsOnlyFromTheHost) {
    LinearConstraint* gap = nullptr;
    StdMessage message;
    InvalidReportingStateChange::Enum reason{};
    const auto mayReport = [&] {
        return table->canLabelDimWithReprotingParameter(gap->getId(), FURNITURE_THICKNESS, &message, &reason);
    };
    change([&] {
        table->addUserParam(FURNITURE_THICKNESS, 7.0);
        gap = addDimension(right, addPlane(0, 10), {1, 0, 0}, nullptr, false);
        EXPECT_TRUE(mayReport());
        PEP::bindProp(board, ExtrusionElem::getEndParamId(1), FURNITURE_THICKNESS);
        EXPECT_FALSE(mayReport());
        EXPECT_EQ(reason, InvalidReportingStateChange::AssociatedWithProperty);
        Owner<Expression> formula;
        const FamilyFormulaParseHelper names(&doc, *table->getDefaultParams());
        ASSERT_TRUE(parseExpression(names, getAUnits(&doc), "Thickness * 2", FormulaUnits::length(), &formula));
        EXPECT_EQ(table->setExpression(FURNITURE_HEIGHT, formula.get()), Err_Success);
        EXPECT_FALSE(mayReport());
        // The board's end is still bound to the parameter, so the formula takes precedence when
        // both reasons apply.
        EXPECT_EQ(reason, InvalidReportingStateChange::UsedInFormula);
    });
}

// Whichever of these steps comes last is refused.
TEST_F(FamilyRegenTest, NothingCanDependOnAnInternallyReportedLength) {
    LinearConstraint* gap = nullptr;
    change([&] {
        table->addUserParam(FURNITURE_THICKNESS, 7.0);
        gap = addDimension(right, addPlane(0, 10), {1, 0, 0});
    });
    // The loops below pick these by index: 0 labels the gap, 1 makes the parameter a reporting
    // one, 2 uses it in a formula and 3 binds the board's end to it. Steps 2 and 3 expect success
    // from their own calls, so a refusal has to come from the change as a whole.
    const std::function<void()> steps[] = {
        [&] { gap->setSegParamId(evaluator, 0, FURNITURE_THICKNESS); },
        [&] { table->getDefaultParamsForWrite()->setReportingParam(FURNITURE_THICKNESS, true); },
        [&] { EXPECT_EQ(table->setFormula(FURNITURE_HEIGHT, "Thickness * 2"), Err_Success); },
        [&] { EXPECT_EQ(PEP::bindProp(board, ExtrusionElem::getEndParamId(1), FURNITURE_THICKNESS), Err_Success); }};
    for (const int follower : {2, 3})
        for (const int last : {0, 1, follower}) {
            SCOPED_TRACE(testing::Message() << follower << last);
            ASSERT_EQ(change([&] {
                          for (const int step : {0, 1, follower})
                              if (step != last)
                                  steps[step]();
                      }),
                      Err_Success);
            EXPECT_NE(change(steps[last]), Err_Success);
            // The refused change left no undo step, so one undo removes the two steps that were
            // accepted.
            ASSERT_TRUE(doc.getTransactions().undo());
        }

    // A family that was saved in this state by an earlier version can still be edited, except in this way.
    for (const int follower : {2, 3}) {
        {
            // Lets the three steps in together, as if they had been read from a file. The scope
            // has to end before the checks below, which need the normal rules.
            const ADocument::LoadingScope loading(&doc);
            change([&] {
                for (const int step : {0, 1, follower})
                    steps[step]();
            });
        }
        EXPECT_EQ(change([&] { addPlane(1, 12); }), Err_Success);
        EXPECT_EQ(set(FURNITURE_WIDTH, 4 + follower), Err_Success);
        EXPECT_EQ(change([&] { gap->setSegParamId(evaluator, 0, ElementId()); }), Err_Success);
        // Taking the label off was allowed, but the parameter is still a reporting one with a
        // follower, so putting the label back is refused.
        EXPECT_NE(change(steps[0]), Err_Success);
        // Removes the formula of the first round, so that the second round depends on the bound
        // board end alone.
        EXPECT_EQ(change([&] { table->setFormula(FURNITURE_HEIGHT, ""); }), Err_Success);
    }
}

// Labelled dimensions take precedence over reported ones, whichever was drawn first.
TEST_F(FamilyRegenTest, ReportedLengthYieldsToLabelledDimensions) {
    LinearConstraint* gap = nullptr;
    change([&] {
        table->addUserParam(FURNITURE_THICKNESS, 7.0);
        table->getDefaultParamsForWrite()->setReportingParam(FURNITURE_THICKNESS, true);
        table->getDefaultParamsForWrite()->setParam(FURNITURE_HEIGHT, 10.0);
        RefPlane* last = addPlane(0, 10);
        gap = addDimension(right, last, {1, 0, 0}, nullptr, false);
        gap->setSegParamId(evaluator, 0, FURNITURE_THICKNESS);
        addDimension(left, last, {1, 0, 0}, nullptr, false)->setSegParamId(evaluator, 0, FURNITURE_HEIGHT);
    });
    // left and last are held 10 apart and right follows the width, so the reported gap gets the
    // rest: 5 for width 5 and 8 for width 2.
    for (double width : {5.0, 2.0}) {
        ASSERT_EQ(apply(width, 2), Err_Success);
        EXPECT_NEAR(volumeOf(board), 2 * width, 1e-9);
        EXPECT_NEAR(valueOf(gap), 10 - width, 1e-9);
        EXPECT_NEAR(valueOfParam(FURNITURE_THICKNESS).getDbl(), 10 - width, 1e-9);
    }
}

TEST_F(FamilyRegenTest, AbortedRegenerationReportsItAndCanBeRolledBack) {
    struct StopLater : BoolCallback {
        // Counts down and asks to stop once left is used up: with 0 the first call returns true,
        // with 3 three calls return false and the fourth returns true.
        bool operator()() override { return --left < 0; }
        int left = 0;
    };
    FamilyParams params(*table->getDefaultParams());
    params.setParam(FURNITURE_WIDTH, 5.0);
    params.setParam(countId, 4);
    const auto regenerate = [&](BoolCallback* timeout) {
        return Family::regen(&doc, table->getId(), params, {}, nullptr, nullptr, timeout, false);
    };
    // Covers a stop at the first query and a later one. With 3, the regeneration has to ask at
    // least four times for the abort to happen.
    for (int numSteps : {0, 3}) {
        Transaction transaction({}, &doc, AString("Change values"));
        StopLater timeout;
        timeout.left = numSteps;
        EXPECT_EQ(regenerate(&timeout), Err_RegenerationAborted);
        transaction.rollBack();
        EXPECT_NEAR(right->getOrigin().x, 3, 1e-9);
        EXPECT_NEAR(volumeOf(board), 6, 1e-9);
        EXPECT_EQ(boards->getCount(), 2);
    }
    // The same values go through without a callback, so the aborts above came from the callback
    // and not from the values.
    change([&] { EXPECT_EQ(regenerate(nullptr), Err_Success); });
    EXPECT_NEAR(volumeOf(board), 10, 1e-9);
    EXPECT_EQ(boards->getCount(), 4);
}

// A type can offset the sides of its content, which it refers to by index. If a side is pushed through the opposite
// one, the adjacent sides are reversed.
TEST_F(FamilyRegenTest, HandlesOffsetFacesAndReportReversedOnes) {
    const auto* form = doc.getElementAs<ExtrusionElem>(boards->getMember(0)[0]);
    int index = -1;
    ASSERT_TRUE(table->getContents().lookupIndex(form->getId(), &index));
    // Builds the reference that a handle uses. The curve gives a tag and the tag gives the side
    // face. The member is named by its index in the family's contents, stored as the bitwise
    // complement, so index 0 becomes -1.
    const auto sideOf = [&](int member, int curve) {
        const int tag = form->getSketch()->getTagOfCurveElement(form->getSketch()->getCurveElem(curve)->getId());
        return GeomRef(ElementId(~member), form->getSideFaceId(tag));
    };
    // The board is 1 by 1 by 0.5, and the handle moves one side. Offset 1 makes it 2 long, so 2 *
    // 1 * 0.5 = 1. Offset -1.5 carries the side 0.5 past the opposite one, which leaves 0.5 * 1 *
    // 0.5 = 0.25. Index 12345 matches no member, so the board keeps its 0.5.
    const struct {
        int member;
        double offset;
        double volume;
        bool turns;
    } cases[] = {
        {index, 1.0, 1.0, false}, {index, 0.0, 0.5, false}, {index, -1.5, 0.25, true}, {12345, 1.0, 0.5, false}};
    for (const auto& row : cases) {
        FamilyParams params(*table->getDefaultParams());
        params.getGeomRefHandlesForWrite().setHandle(sideOf(row.member, 1), row.offset);
        // This adjacent side gets a handle with offset 0: it isn't moved itself, but flipped is
        // expected to list it when it's reversed. The adjacent side across from it has no handle
        // and isn't in the expected set.
        params.getGeomRefHandlesForWrite().setHandle(sideOf(row.member, 0), 0);
        kvo::Set<GeomRef> flipped;
        change([&] {
            EXPECT_EQ(Family::regen(&doc, table->getId(), params, {}, nullptr, &flipped, nullptr, false), Err_Success);
        });
        EXPECT_NEAR(volumeOf(form), row.volume, 1e-9) << row.offset;
        EXPECT_EQ(flipped, row.turns ? kvo::Set<GeomRef>{sideOf(index, 0)} : kvo::Set<GeomRef>()) << row.offset;
        doc.getTransactions().undo();
    }
}

// If there are several types, an edited dimension only sets the value of types that have none yet.
TEST_F(FamilyRegenTest, EditedDimensionOnlyFillsMissingTypeValues) {
    LinearConstraint* depth = nullptr;
    change([&] {
        table->addUserParam(FURNITURE_THICKNESS, 0.0);
        // 0 counts as no value here, so Thin takes the 4 of the dimension, while Thick keeps its
        // 9.
        for (const auto& [name, value] : {std::pair("Thin", 0.0), std::pair("Thick", 9.0)}) {
            FamilyParams params(*table->getDefaultParams());
            params.setParam(FURNITURE_THICKNESS, value);
            table->getFamilyTypeTableForWrite()->appendOne({name, params}, FamilyTypeTable::KeepCurrent);
        }
        depth = addDimension(addPlane(1, 0), addPlane(1, 4), {0, 1, 0}, nullptr, false);
        depth->setSegParamId(evaluator, 0, FURNITURE_THICKNESS);
        depth->setSegValue(evaluator, 0, 4);
        table->updateFamilyFromDim(depth, 0, true, true);
    });
    const auto valueIn = [&](const FamilyParams& params) {
        ParamStorage value;
        params.getParam_(FURNITURE_THICKNESS, &value);
        return value.getDbl();
    };
    EXPECT_DOUBLE_EQ(valueIn((*table->getFamilyTypeTable())[0].m_params), 4);
    EXPECT_DOUBLE_EQ(valueIn((*table->getFamilyTypeTable())[1].m_params), 9);
    EXPECT_DOUBLE_EQ(valueIn(*table->getDefaultParams()), 4);

    // If two dimensions have the same label, neither can change the parameter on its own.
    change([&] {
        addDimension(addPlane(1, 20), addPlane(1, 24), {0, 1, 0}, nullptr, false)
            ->setSegParamId(evaluator, 0, FURNITURE_THICKNESS);
        depth->setSegValue(evaluator, 0, 5);
        // With true as the third argument, the call gives way to the other dimension and the
        // parameter stays at 4; with false it's set to 5 regardless. Both values are read before
        // the change ends, so they show the effect of the call itself.
        table->updateFamilyFromDim(depth, 0, true, false);
        EXPECT_DOUBLE_EQ(valueIn(*table->getDefaultParams()), 4);
        table->updateFamilyFromDim(depth, 0, false, false);
        EXPECT_DOUBLE_EQ(valueIn(*table->getDefaultParams()), 5);
    });
}

// A door reports the thickness of its type's host wall, and a formula computes the width from it.
TEST(ReportingParameterTest, HostThicknessIsUsedInTypeFormulas) {
    ADocument doc, project;
    initStyleSettings(&doc, UnitSystem::Metric);
    Family* family = createFamilyOfCategory(&doc, OST_Doors, false);
    ASSERT_TRUE(family);
    const ElementId thicknessId = FURNITURE_THICKNESS, widthId = FURNITURE_WIDTH;
    const auto* wall = doc.getElementAs<SWall>(family->getDummyRefId(0));
    // A failed ASSERT inside work only leaves work, so the commit still follows.
    const auto change = [&](const std::function<void()>& work) {
        Transaction transaction({}, &doc, AString("Change"));
        work();
        return transaction.commit();
    };
    ElementEvaluator evaluator;
    LinearConstraint* thickness = nullptr;
    change([&] {
        family->addUserParam(thicknessId, 0.5);
        family->addUserParam(widthId, 1.0);
        Arr<GeomRef> sides;
        for (int side = 0; side < 2; ++side)
            sides.push_back(GeomRef(wall->getId(), wall->getSideFaceId(side, true)));
        thickness = LinearConstraint::create(&doc, sides, {0, 1, 0}, {0, 0, 1}, ElementId());
        ASSERT_TRUE(thickness);
        // The dimension measures the two sides of the host wall, so the parameter may be reported
        // and still be used in a formula, unlike a length within the family.
        EXPECT_TRUE(family->canLabelDimWithReprotingParameter(thickness->getId(), thicknessId, nullptr, nullptr));
        family->getDefaultParamsForWrite()->setReportingParam(thicknessId, true);
        thickness->setSegParamId(evaluator, 0, thicknessId);
        Owner<Expression> formula;
        const FamilyFormulaParseHelper names(&doc, *family->getDefaultParams());
        ASSERT_TRUE(parseExpression(names, getAUnits(&doc), "Thickness * 2", FormulaUnits::length(), &formula));
        EXPECT_EQ(family->setExpression(widthId, formula.get()), Err_Success);
    });

    auto* thick = new BasicWallType(&project, 0.8, WallFunction::Exterior);
    project.addElement(thick);
    OwnerArr<FamilyRef> refs;
    refs.append(FamilyElemRef(thick->getId()).copy4UpdateRef(&project));
    const auto valueOf = [&](ElementId id) {
        ParamStorage value;
        family->getDefaultParams()->getParam_(id, &value);
        return value.getDbl();
    };
    EXPECT_EQ(change([&] {
                  // The parameters passed in are the family's own, unchanged, so the new values
                  // can only come from refs: 0.8 is measured at the host, reported, and doubled to
                  // 1.6 by the formula.
                  EXPECT_EQ(Family::regen(&doc, family->getId(), FamilyParams(*family->getDefaultParams()), refs,
                                          nullptr, nullptr, nullptr, false),
                            Err_Success);
              }),
              Err_Success);
    EXPECT_NEAR(thickness->getSegValue(evaluator, 0), 0.8, 1e-9);
    EXPECT_NEAR(valueOf(thicknessId), 0.8, 1e-9);
    EXPECT_NEAR(valueOf(widthId), 1.6, 1e-9);
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_NEAR(valueOf(widthId), 1.0, 1e-9);
}

}  // namespace
