// Components that keep their distance from the wall next to them, and footings.
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Grid.h"
#include "Kernova/Instances/OffsetPosInfo.h"
#include "Loadwise/AnalyticalModel.h"
#include "Placement/FreeInstCreator.h"
#include "Placement/OffsetPosCache.h"
#include "Structure/AnalyticalStep.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/Instances/FurnishedProject.h"
#include "tests/Kernova/World.h"

namespace {

// Places components next to walls or on a grid, moves what they stand by and reads their y
// coordinate to see whether they followed. A component made with place can be told to keep its
// distance, which is measured from the reference planes that addType puts into its family.
// Elements are mostly passed by id, because the same check is run on the document and on its
// reopened copy. Changes are separate steps, and the undo and redo calls count on that. The last
// tests look at how footings are analysed, alone and as parts of other components.
struct FootingTest : World {
    Level* level = nullptr;
    // The wall type, 0.5 thick, so a wall at y 0 has its faces at -0.25 and 0.25.
    ElementId layers;

    FootingTest() {
        change([&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            doc.setOwnerFamilyId(ElementId());
            level = addLevel(0);
            layers = draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior))->getId();
        });
    }
    // Makes a family whose planes put its back 0.5 behind the centre and its front 0.5 before it.
    // The symbol is created last, when the family's content is complete.
    ElementId addType(ElementId category) {
        ElementId type;
        change([&] {
            auto* family = draw(new Family(&doc));
            family->setFamilyCategoryId(category);
            {
                // While this object lives, new elements go into the family. The braces end it
                // before the symbol is drawn, which belongs to the document itself.
                const FamIdSetter content(&doc, family->getId());
                addPlane(1, 0)->setReferenceName(FamilyPredefRef::CenterFrontBack);
                addPlane(1, 0.5)->setReferenceName(FamilyPredefRef::Back);
                addPlane(1, -0.5)->setReferenceName(FamilyPredefRef::Front);
            }
            type = draw(family->createSymbol())->getId();
        });
        return type;
    }
    // The wall is 10 long and parallel to x, so its position is given by y alone and moving it
    // along y changes just its distance to the components.
    VWall* addWall(double y) {
        VWall* wall = nullptr;
        change([&] {
            wall = makeNewWall(WallClass::Basic, &doc, GLine({0, y, 0}, {10, y, 0}), layers, level->getId(), 3);
        });
        return wall;
    }
    // Switches the setting on in the same change that creates the instance, so a single undo takes
    // back both.
    FamilyInstance* place(ElementId type, XYZ at, bool keepsItsDistance = false) {
        FamilyInstance* instance = nullptr;
        change([&] {
            instance = draw(FamilyInstance::create(&doc, at.data(), type, nullptr, ElementId(), level->getId()));
            if (keepsItsDistance)
                instance->setUseOffsetPos(true);
        });
        return instance;
    }
    // Moves the wall 0.5 towards larger y, in whichever document is given. The id is looked up
    // there, as a pointer would be tied to one document.
    void moveWall(ADocument* in, ElementId wall) {
        const XYZ way(0, 0.5, 0);
        EXPECT_EQ(changeIn(in, [&] { in->getElement(wall)->move(way.data(), nullptr); }), Err_Success);
    }
    static double getY(const ADocument& in, ElementId footing) {
        return in.getElementAs<FamilyInstance>(footing)->getTrf().getOrigin().y;
    }
};

TEST_F(FootingTest, ACupboardFollowsTheWallItWasPlacedBeside) {
    const ElementId wall = addWall(0)->getId();
    const ElementId cupboard = place(addType(OST_Casework), {5, -2, 0}, true)->getId();
    moveWall(&doc, wall);
    // The wall went from 0 to 0.5 and the cupboard from -2 to -1.5, so the gap between them is
    // unchanged.
    EXPECT_NEAR(getY(doc, cupboard), -1.5, 1e-9);
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_NEAR(getY(doc, cupboard), -2, 1e-9);
    ASSERT_TRUE(doc.getTransactions().redo());
    // This wall is closer: its face at -2.25 is 0.25 from the cupboard's front at -2, while the
    // first wall is 1.25 from its back. The cupboard must stay with the wall it already follows
    // and not switch to the nearest.
    const VWall* nearer = addWall(-2.5);
    EXPECT_TRUE(nearer);
    moveWall(&doc, wall);
    EXPECT_NEAR(getY(doc, cupboard), -1, 1e-9);
    const Owner<ADocument> opened = reopen();
    moveWall(opened.get(), wall);
    // The link to the wall is saved too. In the reopened document the wall's third move takes the
    // cupboard from -1 to -0.5.
    EXPECT_NEAR(getY(*opened, cupboard), -0.5, 1e-9);
}

TEST_F(FootingTest, ACupboardFollowsAWallDrawnBehindItLater) {
    const ElementId former = addWall(0)->getId();
    // The wall is gone before the cupboard is placed, so the cupboard starts with nothing to
    // measure from.
    change([&] { doc.deleteElementAndChildren(former); });
    const ElementId cupboard = place(addType(OST_Casework), {5, -2, 0}, true)->getId();
    // The placement is taken back and repeated. A cupboard restored this way must still take up a
    // wall that is drawn afterwards.
    ASSERT_TRUE(doc.getTransactions().undo() && doc.getTransactions().redo());
    const ElementId wall = addWall(0)->getId();
    moveWall(&doc, wall);
    EXPECT_NEAR(getY(doc, cupboard), -1.5, 1e-9);
}

TEST_F(FootingTest, CupboardsPlacedTogetherFollowTheSameWall) {
    const VWall* wall = addWall(0);
    const ElementId type = addType(OST_Casework);
    FamilyInstance *first = place(type, {3, -2, 0}, true), *second = place(type, {6, -8, 0}, true);
    const VWall* nearer = addWall(-7);  // closer to the second cupboard
    change([&] {
        // Shared by the cupboards of one run. The wall found for the first is reused for the
        // second, so a row of cupboards stays together.
        OffsetPosCache known;
        // The order counts: the first cupboard is nearest to the wall at 0, and that is the wall
        // the second has to take over.
        for (FamilyInstance* cupboard : {first, second}) {
            // Both got their distances when they were placed. These are dropped so that the search
            // starts afresh.
            cupboard->clearOffsetPos();
            EXPECT_TRUE(cupboard->updateOffsetPos(&doc, false, &known));
            ASSERT_EQ(cupboard->getNumOffsetPos(), 1);
            EXPECT_EQ(cupboard->getOffsetPos(0)->getParentRef()->getElementId(), wall->getId());
        }
        // Both are measured from the same wall, and they stand at -2 and -8, so the distances
        // differ by 6.
        EXPECT_NEAR(second->getOffsetPos(0)->getDistance() - first->getOffsetPos(0)->getDistance(), 6, 1e-9);
        second->clearOffsetPos();
        // Without the shared record the second cupboard searches for itself and finds the wall at
        // -7, right behind it.
        EXPECT_TRUE(second->updateOffsetPos(&doc, false, nullptr));
        EXPECT_EQ(second->getOffsetPos(0)->getParentRef()->getElementId(), nearer->getId());
    });
}

TEST_F(FootingTest, AFootingFollowsItsGrid) {
    Grid* grid = nullptr;
    change([&] { grid = draw(new Grid(&doc, {0, -2, 0}, {10, -2, 0}, "A")); });
    // The footing stands exactly on the grid line at y -2. It is placed without the distance
    // setting, so what it follows here is the grid.
    const ElementId footing = place(addType(OST_StructuralFoundation), {5, -2, 0})->getId();
    // Just the grid is moved. The footing has to come along by the same 0.5, to -1.5.
    change([&] { transformElements(&doc, {grid->getId()}, Trf::translation({0, 0.5, 0})); });
    EXPECT_NEAR(getY(doc, footing), -1.5, 1e-9);
}

TEST_F(FootingTest, ChairsAndFootingsStayWhenTheWallBesideThemMoves) {
    const VWall* wall = addWall(0);
    const ElementId types[] = {addType(OST_Furniture), addType(OST_StructuralFoundation)};
    FamilyInstance* placed[2] = {};
    change([&] {
        // Goes through the creator from setting up to finishing, and the distance setting isn't
        // touched. The result shows what these two categories do by themselves.
        for (const int i : {0, 1}) {
            FreeInstCreator creator(&doc, nullptr, types[i], true);
            creator.initialize();
            creator.setInsertionPoint({5, -2, 0});
            EXPECT_EQ(creator.setLevelId(level->getId()), Err_Success);
            EXPECT_EQ(creator.createFamilyInstance(&placed[i], FreeInstCreator::Permanent), Err_Success);
            EXPECT_EQ(FreeInstCreator::finishFamilyInstance(&doc, placed[i], FreeInstCreator::Permanent, false),
                      Err_Success);
        }
    });
    moveWall(&doc, wall->getId());
    // Had they followed the wall, they would now be at -1.5.
    for (const FamilyInstance* each : placed)
        EXPECT_NEAR(getY(doc, each->getId()), -2, 1e-9);
}

TEST_F(FurnishedProject, ANestedFootingIsAnalysedToo) {
    const FamilySymbol* pad = addFamily("Pad", OST_StructuralFoundation, [&](Family* family) {
        // Being shared is what lets the nested pad appear as an instance of its own in the
        // project, where it can be found below.
        family->setShared(true);
        addBlock({0, 0, 0}, {1, 1, 0.3});
    });
    const FamilySymbol* plinth = addFamily("Plinth", OST_GenericModel, [&](Family*) {
        // The plinth's block starts at 0.3, on top of the pad, which is 0.3 high.
        addBlock({0, 0, 0.3}, {1, 1, 1});
        XYZ at(0, 0, 0);
        draw(FamilyInstance::create(&doc, at.data(), pad->getId()));
    });
    const FamilyInstance* placed = FamilyProject::place(plinth, {5, 0, 0});
    // Stops the test if there is no part, since the next line reads the first entry of the table.
    ASSERT_EQ(placed->getSubInstTable().size(), 1);
    const auto* part = doc.getElementAs<FamilyInstance>(placed->getSubInstTable().begin()->first);
    // The plinth is a generic model, so the part's structural type can't come from the component
    // around it.
    EXPECT_EQ(part->getStructType(), StructuralType::Footing);
    EXPECT_TRUE(part->getFamInstUserData());
}

// The point is at the footing's position. A footing that is part of another component is analysed with it.
TEST_F(FootingTest, AFootingIsAnalysedAsAPoint) {
    const ElementId type = addType(OST_StructuralFoundation);
    FamilyInstance* footing = place(type, {5, -2, 0});
    XYZ at(7, 0, 0);
    FamilyInstance* part = nullptr;
    change([&] {
        // The last argument makes the footing the owner of this part. It has the same type and
        // differs from the footing just in that and in its place.
        part =
            draw(FamilyInstance::create(&doc, at.data(), type, nullptr, ElementId(), level->getId(), footing->getId()));
    });
    // Gives null if the instance has no such step. The model is searched on each call, so the
    // check after the move doesn't use a mark from before it.
    const auto markOf = [](const FamilyInstance* instance) {
        const auto* step = AnalyticalIsolatedFoundationGStep::find(instance->getAnalyticalModel());
        return step ? step->getAnalyticalCurve() : nullptr;
    };
    ASSERT_TRUE(markOf(footing));
    // The point is stored as a curve, so it is read at a parameter, here the middle one.
    EXPECT_TRUE(vecAlmostEqual(markOf(footing)->getPoint(0.5), {5, -2, 0}));
    EXPECT_FALSE(markOf(part));
    change([&] { move(footing, {1, 1, 0}); });
    EXPECT_TRUE(vecAlmostEqual(markOf(footing)->getPoint(0.5), {6, -1, 0}));
}

}  // namespace
