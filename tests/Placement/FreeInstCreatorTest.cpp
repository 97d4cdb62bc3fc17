// Components placed with a single call: on levels, floors, work planes and faces, and in views.
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Instances/PointOnFaceDriver.h"
#include "Ostrel/ReportSinks.h"
#include "Pictal/GArc.h"
#include "Pictal/Pick.h"
#include "Placement/FreeInstCreator.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Views/DBView.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/SketchedHost.h"
#include "Wallix/VWall.h"
#include "tests/Instances/SamePlaces.h"
#include "tests/Kernova/World.h"

#include <algorithm>

namespace {

// Places components through FreeInstCreator and checks where they land, what they hang on and what
// is left when a placement is refused. A creator is first initialized and given its settings; then
// place creates the instance and finishes it, which has to happen inside a change. The static
// calls of the creator do the same in one go for faces and views. Tests then move or delete the
// host and step back with undo. After each test TearDown compares the places with those in the
// file, so the state a test ends with must survive saving.
struct FreeInstCreatorTest : World {
    // At height 3, not 0, so a result that ignores the level shows up in the heights.
    Level* level = nullptr;
    ElementId layers;  // 1 thick

    FreeInstCreatorTest() {
        change([&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            doc.setOwnerFamilyId(ElementId());
            level = addLevel(3);
            layers = draw(new BasicWallType(&doc, 1, WallFunction::Exterior))->getId();
        });
    }
    // The callback runs after the category is set and before the symbol is created, so the symbol
    // is made from the finished settings of the family.
    ElementId makeType(ElementId category, const std::function<void(Family*)>& define = {}) {
        ElementId id;
        change([&] {
            auto* kind = draw(new Family(&doc));
            kind->setFamilyCategoryId(category);
            // It may be left out, and calling an empty std::function would throw.
            if (define)
                define(kind);
            id = draw(kind->createSymbol())->getId();
        });
        return id;
    }
    // Counts the lasting elements of one class. Transient ones are in the element table as well
    // and have to be filtered out.
    template <class Kind>
    int count() const {
        const auto& ids = doc.getElementTable().getIds(Kind::s_GetARunTimeClass());
        return std::count_if(ids.begin(), ids.end(), [&](ElementId id) { return !doc.getElement(id)->isTransient(); });
    }
    // The status applies to the creation alone. Finishing always uses Permanent, so an instance
    // created as Transient is a lasting one when this returns.
    FamilyInstance* place(FreeInstCreator& creator,
                          FreeInstCreator::ElementStatus status = FreeInstCreator::Permanent) {
        FamilyInstance* instance = nullptr;
        EXPECT_EQ(creator.createFamilyInstance(&instance, status), Err_Success);
        EXPECT_EQ(FreeInstCreator::finishFamilyInstance(&doc, instance, FreeInstCreator::Permanent, false),
                  Err_Success);
        return instance;
    }
    static void expectAt(const FamilyInstance* instance, const XYZ& origin) {
        const XYZ at = instance->getTrf().getOrigin();
        EXPECT_TRUE(vecAlmostEqual(at, origin)) << at.x << " " << at.y << " " << at.z;
    }
    // Covers the last state of each test. States in between are checked by extra calls in the
    // tests themselves.
    void TearDown() override { expectSamePlacesInFile(doc); }
};

TEST_F(FreeInstCreatorTest, DeletingAFloorDropsItsDeskToTheLevel) {
    const ElementId type = makeType(OST_Furniture);
    Floor* floor = nullptr;
    change([&] {
        floor =
            Floor::create(&doc, layers, addSketch(addSketchPlane(level), {{0, 0, 3}, {9, 0, 3}, {9, 9, 3}, {0, 9, 3}}));
        // The level comes first, since the height set next is measured from it: 3 + 0.5 puts the
        // top of the floor at 3.5.
        floor->setAssocLevelId_Internal(level->getId());
        EXPECT_EQ(floor->setHeightAboveLevel(0.5), Err_Success);
    });
    FamilyInstance* desk = nullptr;
    change([&] {
        FreeInstCreator creator(&doc, nullptr, type, true);
        EXPECT_EQ(creator.initialize(), Err_Success);
        // The point is inside the floor's 9 by 9 outline. Its height of 1 has no effect: the desk
        // ends up on the floor at 3.5.
        creator.setInsertionPoint({4, 5, 1});
        EXPECT_EQ(creator.setFreeFamilyHostId(floor->getId()), Err_Success);
        desk = place(creator);
    });
    // No level was given to the creator, so the desk has it from its floor.
    EXPECT_EQ(desk->getAssocLevelId(), level->getId());
    expectAt(desk, {4, 5, 3.5});
    change([&] { doc.deleteElementAndChildren(floor->getId()); });
    // Without the floor the desk stays in the project and sinks by 0.5 to the level they shared.
    expectAt(desk, {4, 5, 3});
    // Checked here as well, because the undo below brings the floor back before TearDown looks.
    expectSamePlacesInFile(doc);
    ASSERT_TRUE(doc.getTransactions().undo());
    expectAt(desk, {4, 5, 3.5});
}

TEST_F(FreeInstCreatorTest, SignsFollowARoundWallAndSurviveItsDeletion) {
    const ElementId type = makeType(OST_SpecialityEquipment, [](Family* kind) { kind->setWorkPlaneBased(true); });
    VWall* wall = nullptr;
    change([&] {
        wall = makeNewWall(WallClass::Basic, &doc, GArc({0, 0, 0}, {1, 0, 0}, {0, 1, 0}, 10, -1, 1), layers,
                           addLevel(0)->getId(), 3);
    });
    // Finds the side face that passes through the point at this distance from the centre, and
    // returns a pick of it. The sides are tried in turn, so the test doesn't depend on which
    // number is the outer one.
    const auto getSide = [&](double radius) {
        Pick pick;
        for (int side : {0, 1}) {
            const int face = wall->getSideFaceId(side, true);
            wall->convertGeomRefToPick(wall->getGeomRefForGeomTag(face), &pick);
            double distance = 0;
            // A zero return means that the projection worked. The distance can have a sign, so its
            // absolute value is compared.
            if (!wall->getSideFace_(side)->projectPntToSurf({radius, 0, 1}, nullptr, &distance) &&
                std::abs(distance) < 1e-9)
                return pick;
        }
        // Fails the test but still returns, with the pick of the side tried last.
        ADD_FAILURE() << "no side at " << radius;
        return pick;
    };
    // The wall's line has a radius of 10 and the wall is 1 thick, so the outer face is at 10 +
    // 0.5.
    const Pick outside = getSide(10.5);
    FamilyInstance* sign = nullptr;
    change([&] {
        // At this point the face looks along x, so the direction (1, 0, 0) sticks straight out of
        // it and can't serve as a direction within the face. The tangent (0, 1, 0) in the second
        // call can.
        EXPECT_EQ(FreeInstCreator::createPointBasedInstanceOnFace(&doc, nullptr, type, outside, {10.5, 0, 1}, {1, 0, 0},
                                                                  level->getId(), &sign, false),
                  Err_InvalidInput);
        EXPECT_TRUE(claimReport("called with refDir incomparible with face"));
        EXPECT_EQ(FreeInstCreator::createPointBasedInstanceOnFace(&doc, nullptr, type, outside, {10.5, 0, 1}, {0, 1, 0},
                                                                  level->getId(), &sign, false),
                  Err_Success);
    });
    ASSERT_TRUE(sign);
    EXPECT_TRUE(sign->getPointOnFaceDriver());
    // The sign's z axis is the outward normal of the face at its point.
    EXPECT_TRUE(vecAlmostEqual(sign->getTrf().getZ(), XYZ(1, 0, 0)));
    expectAt(sign, {10.5, 0, 1});
    const XYZ way(2, 0, 0);
    change([&] { wall->move(way.data(), nullptr); });
    expectAt(sign, {12.5, 0, 1});
    // The sign loses its face but must neither vanish nor return to where it was before the wall
    // moved.
    change([&] { doc.deleteElementAndChildren(wall->getId()); });
    expectAt(sign, {12.5, 0, 1});
    expectSamePlacesInFile(doc);
    // The first undo brings the wall back and the second takes back its move, so the sign is at
    // 10.5 again.
    ASSERT_TRUE(doc.getTransactions().undo() && doc.getTransactions().undo());
    expectAt(sign, {10.5, 0, 1});
}

TEST_F(FreeInstCreatorTest, WorkPlanesAreCreatedOnlyForPlacedSockets) {
    const ElementId type = makeType(OST_ElectricalFixtures, [](Family* kind) { kind->setWorkPlaneBased(true); });
    // Counted beforehand, as the document may already contain planes, for instance those of its
    // levels.
    const int planes = count<SketchPlane>();
    FamilyInstance* sockets[2] = {};
    change([&] {
        // Constructed and never used. It must not leave a work plane behind when it goes out of
        // scope.
        const FreeInstCreator unused(&doc, nullptr, type, true);
        FreeInstCreator creator(&doc, nullptr, type, true);
        creator.initialize();
        creator.setInsertionPoint({1, 2, 0});
        // Created as Transient and made permanent by place. The work plane it uses has to become
        // permanent with it.
        sockets[0] = place(creator, FreeInstCreator::Transient);
        creator.setInsertionPoint({2, 2, 0});
        sockets[1] = place(creator);
        // Two placements from one creator share a plane instead of getting one each.
        EXPECT_EQ(sockets[0]->getSketchPlaneIdAny(), sockets[1]->getSketchPlaneIdAny());
        EXPECT_FALSE(doc.getElement(sockets[0]->getSketchPlaneIdAny())->isTransient());
    });
    // Runs after both creators are gone, so a provisional plane left by either would be found
    // here.
    for (ElementId id : doc.getElementTable().getIds(SketchPlane::s_GetARunTimeClass()))
        EXPECT_FALSE(doc.getElement(id)->isTransient());
    // One more than before, although there were two creators and two sockets.
    EXPECT_EQ(count<SketchPlane>(), planes + 1);
    expectAt(sockets[0], {1, 2, 0});
    expectAt(sockets[1], {2, 2, 0});

    change([&] {
        FreeInstCreator creator(&doc, nullptr, type, true);
        creator.initialize();
        // A reference direction pointing straight up is refused for these sockets, and the output
        // pointer stays null.
        creator.setRefDir({0, 0, 1});
        FamilyInstance* upright = nullptr;
        EXPECT_EQ(creator.createFamilyInstance(&upright, FreeInstCreator::Permanent), Err_InvalidInput);
        EXPECT_FALSE(upright);
    });
    EXPECT_EQ(count<FamilyInstance>(), 2);
    // One undo is enough to remove both sockets and their plane, so the refused attempt after them
    // didn't leave a step of its own.
    ASSERT_TRUE(doc.getTransactions().undo());
    EXPECT_EQ(count<FamilyInstance>(), 0);
    EXPECT_EQ(count<SketchPlane>(), planes);
}

TEST_F(FreeInstCreatorTest, FailedPlacementsLeaveNothingBehind) {
    const ElementId chair = makeType(OST_Furniture);
    const ElementId socket = makeType(OST_ElectricalFixtures, [](Family* kind) { kind->setWorkPlaneBased(true); });
    FamilyInstance* out = nullptr;
    // Taken after the two types are made, as they add elements too.
    const int before = doc.getAllElementIds().size();
    change([&] {
        // Chairs aren't based on a work plane, so the family is turned down before the face
        // matters. The socket in the next call has the right kind of family but an empty pick, and
        // gets a different error.
        EXPECT_EQ(FreeInstCreator::createPointBasedInstanceOnFace(&doc, nullptr, chair, Pick(), {}, {1, 0, 0},
                                                                  ElementId(), &out, false),
                  Err_InvalidInput);
        EXPECT_TRUE(claimReport("called with family of incorrect PlacementType"));
        EXPECT_EQ(FreeInstCreator::createPointBasedInstanceOnFace(&doc, nullptr, socket, Pick(), {}, {1, 0, 0},
                                                                  ElementId(), &out, false),
                  Err_Failure);
        // Neither the view nor the output pointer is given here, and the family isn't a 2D one.
        EXPECT_EQ(FreeInstCreator::create2dInstanceAtPoint(&doc, nullptr, socket, {}, nullptr), Err_InvalidInput);
        EXPECT_TRUE(claimReport("Assertion failed"));
        // Finishing a null instance returns an error and doesn't crash.
        EXPECT_EQ(FreeInstCreator::finishFamilyInstance(&doc, nullptr, FreeInstCreator::Permanent, false), Err_Failure);
    });
    EXPECT_EQ(int(doc.getAllElementIds().size()), before);
}

TEST_F(FreeInstCreatorTest, DetailsBelongToTheViewTheyArePlacedIn) {
    const ElementId type = makeType(OST_DetailComponents, [this](Family* kind) {
        kind->setIs2d(true);
        kind->setIsModel(true);
        // Puts the view drawn next into the family, apart from the plan in which the detail is
        // placed later.
        const FamIdSetter content(&doc, kind->getId());
        draw(new DBViewPlan(&doc, ElementId(), level->getId()));  // the view in which the family was drawn
    });
    FamilyInstance* detail = nullptr;
    DBViewPlan* plan = nullptr;
    change([&] {
        plan = draw(new DBViewPlan(&doc, ElementId(), level->getId()));
        // A detail needs a view to belong to, so a null view is refused. The same call with the
        // plan succeeds.
        EXPECT_EQ(FreeInstCreator::create2dInstanceAtPoint(&doc, nullptr, type, {1, 2, 3}, &detail), Err_InvalidInput);
        EXPECT_EQ(FreeInstCreator::create2dInstanceAtPoint(&doc, plan, type, {1, 2, 3}, &detail), Err_Success);
    });
    ASSERT_TRUE(detail);
    EXPECT_EQ(detail->getOwnerDBView(), plan);
    // Just the second call left an instance.
    EXPECT_EQ(count<FamilyInstance>(), 1);
    const auto isAllowed = [&](ElementId category) {
        return FreeInstCreator::areViewAndSymbolCompatibleFor2dInstanceAtPoint(plan, category);
    };
    EXPECT_TRUE(isAllowed(OST_DetailComponents) && isAllowed(OST_GenericAnnotation));
    EXPECT_FALSE(isAllowed(OST_TitleBlocks));
}

TEST_F(FreeInstCreatorTest, ColumnsHaveATopLevelOrAFixedHeight) {
    const ElementId type = makeType(OST_Columns, [](Family* kind) { kind->addDummyRefTypeId(FamHost::Level); });
    Level* top = nullptr;
    change([&] { top = addLevel(10); });
    // With a top level the column reaches from 3 to 10. With a height alone it goes up from its
    // level, 3 + 3.5 = 6.5. If the level is the top, it goes down from it, 3 - 2 = 1.
    struct {
        ElementId top;
        bool levelIsTop;
        double height;
        double from, to;
    } const cases[] = {
        {top->getId(), false, 0, 3, 10}, {ElementId(), false, 3.5, 3, 6.5}, {ElementId(), true, 2, 1, 3}};
    for (const auto& row : cases) {
        FamilyInstance* column = nullptr;
        change([&] {
            FreeInstCreator creator(&doc, nullptr, type, true);
            creator.initialize();
            creator.setInsertionPoint({1, 1, 0});
            EXPECT_EQ(creator.setColumnLevelData(level->getId(), row.top, row.levelIsTop, row.height), Err_Success);
            column = place(creator);
        });
        // An end is stored as a level and an offset from it. Adding them up gives the true height,
        // whichever level the end refers to.
        const auto getHeight = [&](int end) {
            return doc.getElementAs<Level>(column->getRefId(end))->getElevation() + column->getRefLevelOffset(end);
        };
        EXPECT_DOUBLE_EQ(getHeight(0), row.from);
        EXPECT_DOUBLE_EQ(getHeight(1), row.to);
    }
}

TEST_F(FreeInstCreatorTest, UnsupportedPlacementSettingsAreRefused) {
    const ElementId type = makeType(OST_Furniture);
    // The last argument decides whether settings are checked against the type. The same call with
    // the same wrong id is refused by one creator and accepted by the other.
    FreeInstCreator strict(&doc, nullptr, type, true), free(&doc, nullptr, type, false);
    EXPECT_EQ(strict.setSketchPlaneId(layers), Err_InvalidInput);
    // A refused value isn't stored.
    EXPECT_FALSE(strict.getSketchPlaneId().isValid());
    EXPECT_EQ(free.setSketchPlaneId(layers), Err_Success);
    EXPECT_EQ(free.getSketchPlaneId(), layers);
    EXPECT_EQ(strict.setStructType(StructuralType::NonStructural), Err_Success);
    // Furniture isn't structural, so the one type it accepts is NonStructural. A curve is refused
    // too, because the type is placed at a point.
    EXPECT_EQ(strict.setStructType(StructuralType::Beam), Err_InvalidInput);
    EXPECT_EQ(strict.setCurve(new GLine({0, 0, 0}, {1, 0, 0})), Err_InvalidInput);
    // Has no effect on a type that isn't a column: it is still placed on one level.
    strict.allowSlantedColumnCreation();
    EXPECT_EQ(strict.getFamilyPlacementType(), FamilyPlacementType::OneLevelBased);
    // The id is that of a wall type, not of a family's symbol. Initializing still returns success,
    // and the problem shows just in the report.
    FreeInstCreator nothing(&doc, nullptr, layers, true);
    EXPECT_EQ(nothing.initialize(), Err_Success);
    EXPECT_TRUE(claimReport("unknown freeInstType"));
}

}  // namespace
