// Flip arrows are placed by the author of a family, and clicked by its users.
#include "Authoring/NewFamily.h"
#include "Formex/Plane.h"
#include "Graphics/ControlIconElem.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/FamilyContent/SpatialElementCalculationPoint.h"
#include "Ostrel/ObjectText.h"
#include "Pictal/GLine.h"
#include "Pictal/Pick.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Regeneration/GeomStepList.h"
#include "TovelDB/Views/DBView.h"
#include "Types/ControlIcon.h"
#include "tests/Regeneration/LoadedFamily.h"
#include "tests/support/OldDocument.h"

namespace {

// Sets up a furniture family with a 4 by 3 block, a plane at x = 0 and a flip arrow at (1, 2, 0),
// then checks how the arrow is moved, dimensioned, pasted, loaded and deleted with its view. The
// constructor fills plan, side and icon, and the tests change them through change(), so that steps
// can be undone one by one. Positions expected later are counted from (1, 2, 0). The OldFlipArrow
// tests do without this setup and start from a stored record or a document of their own.
struct FlipArrowTest : LoadedFamily {
    DBView* plan = nullptr;
    ControlIconElem* icon = nullptr;
    RefPlane* side = nullptr;

    FlipArrowTest() {
        family = createFamilyOfCategory(&familyDoc, OST_Furniture, false);
        change(&familyDoc, [&] {
            // If there are several floor plans, the last one is kept. The arrow is created in this
            // view, so the search comes before place().
            for (DBView* view : familyDoc.getAllDBViews())
                if (view->getViewType() == ViewType::FloorPlan)
                    plan = view;
            side = author.addPlane(0, 0);
            const SketchPlane* floor = author.addSketchPlane(author.addPlane(2, 0));
            ExtrusionElem::create(&familyDoc, author.addSketch(floor, {{0, 0, 0}, {4, 0, 0}, {4, 3, 0}, {0, 3, 0}}), 0,
                                  2);
            icon = place(ControlIconType::FlipDoubleFirst, {1, 2, 0});
        });
    }
    ControlIconElem* place(ControlIconType::Enum type, const XYZ& at) {
        ElementId id;
        EXPECT_EQ(ControlIconElemUtil::createNewControl(&familyDoc, plan, type, at.data(), &id), Err_Success);
        return familyDoc.getElementAs<ControlIconElem>(id);
    }
    void expectLines(const XYZ& middle) const {
        const GCurve *across = icon->getRefCurve(0), *along = icon->getRefCurve(1);
        EXPECT_TRUE(vecAlmostEqual(across->getEnd(0), middle + XYZ(0, 0.5, 0)));
        EXPECT_TRUE(vecAlmostEqual(across->getEnd(1), middle - XYZ(0, 0.5, 0)));
        EXPECT_TRUE(vecAlmostEqual(along->getEnd(0), middle - XYZ(0.5, 0, 0)));
        EXPECT_TRUE(vecAlmostEqual(along->getEnd(1), middle + XYZ(0.5, 0, 0)));
        // The id has to lead to the very same curve object, because dimensions refer to the line
        // by this id.
        EXPECT_EQ(icon->getGeometryFromId(icon->getRefCurveId(1)), along);
    }
    void moveLine(int line) {
        const XYZ step(3, 4, 0);
        Pick pick;
        icon->convertGeomRefToPick(GeomRef(icon->getId(), icon->getRefCurveId(line)), &pick);
        change(&familyDoc, [&] { icon->movePick(step.data(), pick, nullptr); });
    }
};

TEST_F(FlipArrowTest, FlatFamiliesCannotHaveFlipArrows) {
    for (const ElementId category : {OST_GenericAnnotation, OST_ProfileFamilies, OST_TitleBlocks}) {
        ADocument flat;
        initStyleSettings(&flat, UnitSystem::Metric);
        ASSERT_TRUE(createFamilyOfCategory(&flat, category, false));
        change(&flat, [&] {
            // Position and result id are null, since a refused call has nothing to place or to
            // return.
            EXPECT_EQ(ControlIconElemUtil::createNewControl(&flat, flat.getAllDBViews()[0],
                                                            ControlIconType::FlipDoubleFirst, nullptr, nullptr),
                      Err_Forbidden);
        });
    }
}

TEST_F(FlipArrowTest, EachFlipArrowLineMovesItAlongOneAxis) {
    expectLines({1, 2, 0});
    moveLine(0);
    expectLines({4, 2, 0});
    moveLine(1);
    expectLines({4, 6, 0});
    // Moving the whole element is not bound to an axis: (4, 6) becomes (3, 5).
    change(&familyDoc, [&] { Drawing::move(icon, {-1, -1, 0}); });
    expectLines({3, 5, 0});
    ASSERT_TRUE(familyDoc.getTransactions().undo());
    ASSERT_TRUE(familyDoc.getTransactions().undo());
    expectLines({4, 2, 0});
}

TEST_F(FlipArrowTest, FlipArrowAndRoomPointAreMirroredAndRotated) {
    SpatialElementCalculationPoint* point = nullptr;
    change(&familyDoc, [&] { point = author.draw(new SpatialElementCalculationPoint(&familyDoc, {1, 4, 0})); });
    const kvo::Set<ElementId> both{icon->getId(), point->getId()};
    // The mirror plane is x = 4, so x becomes 8 - x: both elements go from 1 to 7 and keep their
    // y.
    change(&familyDoc, [&] { mirrorElements(&familyDoc, both, Plane({1, 0, 0}, {4, 0, 0})); });
    EXPECT_TRUE(vecAlmostEqual(icon->getControlIcon()->getOrigin(), {7, 2, 0}));
    EXPECT_TRUE(vecAlmostEqual(point->getFromPosition(), {7, 4, 0}));
    // Half a turn about the vertical line through (7, 0) leaves x at 7 and reverses the sign of y.
    change(&familyDoc, [&] { rotateElements(&familyDoc, both, GLine({7, 0, 0}, {7, 0, 1}), M_PI); });
    EXPECT_TRUE(vecAlmostEqual(icon->getControlIcon()->getOrigin(), {7, -2, 0}));
    EXPECT_TRUE(vecAlmostEqual(point->getFromPosition(), {7, -4, 0}));
}

TEST_F(FlipArrowTest, FlipArrowCanBeDimensionedAndLocked) {
    Dimension* dimension = nullptr;
    change(&familyDoc, [&] {
        const GeomRef across(icon->getId(), icon->getRefCurveId(0));
        dimension = LinearConstraint::create(&familyDoc, {Drawing::refTo(side), across}, {1, 0, 0}, {0, 0, 1});
    });
    ASSERT_TRUE(dimension);
    EXPECT_DOUBLE_EQ(author.valueOf(dimension), 1);
    moveLine(0);
    EXPECT_DOUBLE_EQ(author.valueOf(dimension), 4);

    // The lock holds the present value of 4. When the plane then goes to x = -2, the arrow has to
    // follow to x = 2.
    change(&familyDoc, [&] { dimension->setSegLocked(author.evaluator, 0, true); });
    change(&familyDoc, [&] { Drawing::move(side, {-2, 0, 0}); });
    EXPECT_DOUBLE_EQ(author.valueOf(dimension), 4);
    expectLines({2, 2, 0});
}

TEST_F(FlipArrowTest, PastedFlipArrowAppearsInLoadedTypes) {
    ASSERT_EQ(copyToClipboard(&familyDoc, plan, {icon->getId()}), Err_Success);
    Arr<ElementId> pasted;
    PasteOptions options;
    // The copy lands 2 further along x than its source, at (3, 2, 0).
    options.trf = Trf::translation({2, 0, 0});
    // The inner check is for the paste itself, the outer one for the result of the whole change.
    EXPECT_EQ(
        change(&familyDoc, [&] { EXPECT_EQ(pasteFromClipboard(&familyDoc, plan, options, &pasted), Err_Success); }),
        Err_Success);
    clearClipboards();
    const auto& icons = load().begin()->second->getControlIcons();
    ASSERT_EQ(icons.size(), 2);
    EXPECT_TRUE(vecAlmostEqual(icons[1]->getOrigin(), {3, 2, 0}));
}

TEST_F(FlipArrowTest, FlipArrowsAreLoadedWithTypesAndFlipInstances) {
    change(&familyDoc, [&] { place(ControlIconType::FlipDoubleSecond, {2, 2, 0}); });
    FamilySymbol* type = load().begin()->second;
    ASSERT_EQ(type->getControlIcons().size(), 2);
    EXPECT_TRUE(type->getControlIcons()[0]->isControlIconType(ControlIconType::FlipDoubleFirst));
    EXPECT_TRUE(vecAlmostEqual(type->getControlIcons()[0]->getOrigin(), {1, 2, 0}));
    FamilyInstance* cupboard = nullptr;
    change(&project, [&] {
        XYZ at;
        cupboard = FamilyInstance::create(&project, at.data(), type->getId());
        project.addElement(cupboard);
    });
    Arr<CoreId::Enum> commands;
    // An arrow of each double type is loaded, and the instance offers both commands, hand first.
    EXPECT_EQ(cupboard->getFlipCapabilityAndCommands(&commands), FlipCapability::Flip);
    EXPECT_EQ(commands, (Arr<CoreId::Enum>{CoreId::FlipHand, CoreId::FlipFacing}));

    // The id is taken first, because icon must not be used once the element is gone.
    const ElementId id = icon->getId();
    change(&familyDoc, [&] { familyDoc.deleteElementAndChildren(plan->getId()); });
    EXPECT_FALSE(familyDoc.getElement(id)) << "it goes with its view";
}

TEST(OldFlipArrow, OldFlipArrowGetsReferenceLinesAndItsView) {
    const Owner<ControlIconElem> icon = ObjectReader::readSingle<ControlIconElem>(
        R"({"@class":"ControlIconElem","@v":1,"m_DBViewId":7,"m_pControlIcon":{"@class":"ControlIcon","@v":1,"m_base":[1,0,0]}})");
    ASSERT_TRUE(icon);
    EXPECT_EQ(icon->getOwnerDBViewId(), ElementId(7));
    ASSERT_TRUE(icon->getRefCurve(1));
    // End 1 lies half a unit from the middle, so the middle is at zero. The stored m_base of (1,
    // 0, 0) is therefore not a position, which would give 1.5.
    EXPECT_TRUE(vecAlmostEqual(icon->getRefCurve(1)->getEnd(1), {0.5, 0, 0}));
    EXPECT_EQ(icon->getGeomSteps().getIdCounter(), 1);
}

TEST(OldFlipArrow, OldFlipArrowIsRemovedFromAnnotationFamilies) {
    for (const bool isModel : {true, false}) {
        ADocument doc;
        ElementId id;
        World::changeIn(&doc, [&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            createFamilyOfCategory(&doc, isModel ? OST_Furniture : OST_GenericAnnotation, false);
            const DBView* view = doc.getAllDBViews()[0];
            // The arrow is added directly, because createNewControl() refuses annotation families
            // and the second pass needs one there.
            id = doc.addElement(new ControlIconElem(&doc, view, ControlIconType::FlipSingleFirst, XYZ()));
        });
        OldDocument old(doc, 431);
        // The furniture family keeps its arrow when opened, and the annotation family loses it.
        EXPECT_EQ(old.open()->getElement(id) != nullptr, isModel);
    }
}

}  // namespace
