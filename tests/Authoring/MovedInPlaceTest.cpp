// In-place components are moved, turned, mirrored and copied. They must be at the new position, also when their content
// is reopened, and move only once when moved together with their wall.
#include "Formex/Plane.h"
#include "Gathra/ElementGroup.h"
#include "Kernova/Datums/FamilyPredefRef.h"
#include "Kernova/Datums/LevelTie.h"
#include "Kernova/Dimensions/LinearConstraint.h"
#include "Kernova/Forms/ComplexOpening.h"
#include "Kernova/Forms/Opening.h"
#include "Pictal/Pick.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Parameters/ParamDef.h"
#include "TovelDB/Parameters/ParameterValue.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Project/DesignOptionMgr.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Transactions/DocFailures.h"
#include "Wallix/SketchedHost.h"
#include "tests/Authoring/Building.h"
#include "tests/Loading/Shop.h"
#include "tests/support/DrawnFamily.h"
#include "tests/support/FileDamage.h"

namespace {

// Draws in-place components, transforms them or the elements they depend on, and compares their
// bounding boxes with coordinates worked out by hand. Drawing helpers put a component at known
// coordinates, a test then works through change, which makes one step that can be undone, and
// expectBox reads the result from the document. The expected numbers differ for no move, one move
// and two moves, so a component that follows its host and is also transformed itself is noticed.
// Elements are mostly kept by id and looked up again, because content is reopened, undone and
// deleted in between. After the test, the families in the document are checked against their
// contents.
struct MovedInPlaceTest : Building {
    ElementId board;  // the first box of the counter

    // Its box measures 3 by 1 by 1. The lambda also sets board, so a second call replaces the id
    // of the first counter's box, and a test that needs both has to save it in between.
    FamilyInstance* drawCounter() {
        return drawInPlace(OST_Furniture, "Counter", [&] { board = addBox({2, 2, 0}, {5, 3, 1})->getId(); });
    }
    // The plane refers to a face of the slab and not to fixed coordinates, which is what makes a
    // component drawn on it depend on the slab. The slab must have its geometry already, since the
    // first top face is taken.
    const SketchPlane* addPlaneOn(const Floor& slab) {
        Arr<int> top;
        slab.getTopOrBottomFaces(true, &top);
        return draw(new SketchPlane(&doc, newGeomOnPlaneRef(GeomRef(slab.getId(), top[0])), ElementId()));
    }
    ElementId drawBench(const Floor& slab) {
        return drawInPlace(
                   OST_Furniture, "Bench",
                   [&] {
                       VarSketch* outline = addSketch(addPlaneOn(slab), {{2, 2, 0}, {5, 2, 0}, {5, 3, 0}, {2, 3, 0}});
                       // The end is multiplied by the z of the sketch normal, so the bench rises
                       // from the slab whichever way the normal points: with z = 1 it runs from 0
                       // to 1, with z = -1 from 0 to -1 along a normal that points down, which is
                       // up again.
                       ExtrusionElem::create(&doc, outline, 0, outline->getNorm().z);
                   })
            ->getId();
    }
    // In an upright plane of its own.
    ElementId drawPartition() {
        return drawInPlace(OST_Walls, "Partition",
                           [&] {
                               // The plane is y = 3 and the body extends from there to y = 2, so
                               // its box is {2, 2, 0} to {5, 3, 1}, the same as that of the
                               // counter. Tests can therefore use one table of expected boxes for
                               // both.
                               const SketchPlane* plane = addSketchPlane(addPlane(1, 3));
                               ExtrusionElem::create(
                                   &doc, addSketch(plane, {{2, 3, 0}, {5, 3, 0}, {5, 3, 1}, {2, 3, 1}}), 0, 1);
                           })
            ->getId();
    }
    // A post, 8 high, and a roof on a plane of its own, 1 thick.
    ElementId drawCanopy(double foundation = 0, const Floor* slab = nullptr) {
        // Without arguments the box is {2, 2, 0} to {5, 3, 9}: the post ends at 8, where the roof
        // starts. Post and roof have different planes, so they come apart if only one of the
        // planes follows a move. With a slab, the post is drawn on the slab's top face and the
        // roof still has its own plane.
        return drawInPlace(
                   OST_GenericModel, "Canopy",
                   [&] {
                       VarSketch* post = addSketch(slab ? addPlaneOn(*slab) : addSketchPlane(floor),
                                                   {{2, 2, 0}, {3, 2, 0}, {3, 3, 0}, {2, 3, 0}});
                       // Both ends take the sign of the normal, so that the foundation goes down
                       // and the post up for either direction. With foundation = 1 the post runs
                       // from z = -1 to z = 8.
                       ExtrusionElem::create(&doc, post, -foundation * post->getNorm().z, 8 * post->getNorm().z);
                       const SketchPlane* top = addSketchPlane(addPlane(2, 8));
                       ExtrusionElem::create(&doc, addSketch(top, {{2, 2, 8}, {5, 2, 8}, {5, 3, 8}, {2, 3, 8}}), 0, 1);
                   })
            ->getId();
    }
    // The box is parallel to the axes, so after a quarter turn its x and y extents are swapped.
    // Both corners have to match, because a component of which one part moved and another didn't
    // can still have one corner in the right place.
    void expectBox(ElementId id, const XYZ& low, const XYZ& high, const char* what) {
        const Outline box = boxOf(doc.getElement(id));
        EXPECT_TRUE(vecAlmostEqual(box.getMin(), low, 1e-6) && vecAlmostEqual(box.getMax(), high, 1e-6))
            << what << ": " << box.getMin().x << ' ' << box.getMin().y << ' ' << box.getMin().z << " to "
            << box.getMax().x << ' ' << box.getMax().y << ' ' << box.getMax().z;
    }
    // A member that was deleted but is still listed gives an invalid family id, which differs from
    // the family's and fails as well. The check comes before Building::TearDown, so it sees the
    // document as the test left it.
    void TearDown() override {
        for (const ElementId id : doc.getElementTable().getIds(Family::s_GetARunTimeClass()))
            for (const ElementId member : doc.getElementAs<Family>(id)->getContents().getIds())
                EXPECT_EQ(doc.getElement(member) ? doc.getElement(member)->getFamilyId() : ElementId(), id)
                    << "a family names " << member.getInt() << ", which is none of its own";
        Building::TearDown();
    }
};

TEST_F(MovedInPlaceTest, AMirroredCounterIsEditedWhereItIsShown) {
    // Mirroring at x = 6 takes x from 2..5 to 12 - 5 = 7 and 12 - 2 = 10. The flips happen about
    // the component's own origin, which is at zero here, so flipY takes y from 2..3 to -3..-2, and
    // flipX takes x to -5..-2.
    const struct {
        const char* name;
        std::function<void(FamilyInstance*)> work;
        XYZ low, high;
    } changes[] = {
        {"mirrored",
         [&](FamilyInstance* counter) { mirrorElements(&doc, {counter->getId()}, Plane(XYZ(1, 0, 0), XYZ(6, 0, 0))); },
         {7, 2, 0},
         {10, 3, 1}},
        {"flipped", [](FamilyInstance* counter) { counter->flipY(); }, {2, -3, 0}, {5, -2, 1}},
        {"flipped twice",
         [](FamilyInstance* counter) { counter->flipX(), counter->flipY(); },
         {-5, -3, 0},
         {-2, -2, 1}},
    };
    for (const auto& [name, work, low, high] : changes) {
        // A new counter is drawn for each row, and board then names the box of that one. The
        // counters of earlier rows stay in the document.
        const ElementId id = drawCounter()->getId();
        change([&] { work(doc.getElementAs<FamilyInstance>(id)); });
        expectBox(id, low, high, name);
        open(doc, id);
        // While the component is open, its content has to be at the place where the instance was
        // shown, not where it was first drawn. Otherwise the box added next would be in the wrong
        // place.
        expectBox(board, low, high, "its content");
        // The new box is given in the coordinates that the user sees and touches the old one at
        // high.y. For the mirrored counter it is {7, 3, 0} to {10, 4, 1}, so the finished box is
        // {7, 2, 0} to {10, 4, 1}. If finishing applied the mirroring again, the box wouldn't fit.
        change([&] { addBox({low.x, high.y, 0}, {high.x, high.y + 1, 1}); });
        finish(doc);
        expectBox(id, low, {high.x, high.y + 1, 1}, "finished");
    }
}

TEST_F(MovedInPlaceTest, AShelfMovesOnlyOnceWithItsWall) {
    // The shelf starts at {2, 0.25, 4} to {5, 1.25, 4.5}, against the wall face at y = 0.25. A new
    // wall and shelf are drawn per call, so the cases don't build on each other's results.
    const auto test = [&](auto work, const XYZ& low, const XYZ& high, const char* what) {
        const VWall* wall = nullptr;
        change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}); });
        const ElementId id = drawShelf(wall, &board)->getId();
        // Both ids are passed, so the shelf could be moved twice, once by itself and once by
        // following its wall. For the translation by {1, 2, 0} its y must become 2.25, while two
        // moves would give 4.25.
        change([&] { EXPECT_EQ(work(kvo::Set<ElementId>{wall->getId(), id}), Err_Success); });
        expectBox(id, low, high, what);
    };
    test(
        [&](const auto& ids) {
            return transformElements(&doc, ids, Trf::translation({1, 2, 0}));
        },
        {3, 2.25, 4}, {6, 3.25, 4.5}, "moved");
    // A quarter turn about the z axis takes (x, y) to (-y, x), so y = 0.25..1.25 becomes x =
    // -1.25..-0.25 and x = 2..5 becomes y = 2..5. The mirroring below is at x = 10 and takes x =
    // 2..5 to 15..18.
    test([&](const auto& ids) { return rotateElements(&doc, ids, GLine(XYZ(0, 0, 0), XYZ(0, 0, 1)), M_PI / 2); },
         {-1.25, 2, 4}, {-0.25, 5, 4.5}, "turned");
    test(
        [&](const auto& ids) {
            return mirrorElements(&doc, ids, Plane({1, 0, 0}, {10, 0, 0}));
        },
        {15, 0.25, 4}, {18, 1.25, 4.5}, "mirrored");
}

// Whether it is drawn on the level or on a plane of its own, and in a group or not.
TEST_F(MovedInPlaceTest, ComponentsMoveOnlyOnceWithTheirLevel) {
    // The turn takes the box {2, 2} to {5, 3} to {-3, 2} to {-2, 5}, and the mirroring at x = 0
    // takes x = 2..5 to -5..-2. The rise by 2 in the second row is the case where following the
    // level and being moved add up: it must end at z = 2, not 4.
    Trf turn, mirror;
    turn.setToRotationAtPoint({0, 0, 0}, {0, 0, 1}, M_PI / 2);
    mirror.setMirrorTrf({0, 0, 0}, {1, 0, 0});
    const struct {
        const char* name;
        Trf trf;
        XYZ low, high;
    } moves[] = {
        {"aside", Trf::translation({0, 5, 0}), {2, 7, 0}, {5, 8, 1}},
        {"aside and up", Trf::translation({0, 5, 2}), {2, 7, 2}, {5, 8, 3}},
        {"turned", turn, {-3, 2, 0}, {-2, 5, 1}},
        {"mirrored", mirror, {-5, 2, 0}, {-2, 3, 1}},
    };
    for (const auto& [name, trf, low, high] : moves)
        for (const bool isOnLevel : {true, false})
            for (const bool isGrouped : {false, true}) {
                // The counter is drawn on the level's plane, the partition on an upright plane of
                // its own. Both start with the same box, so low and high hold for either.
                const ElementId id = isOnLevel ? drawCounter()->getId() : drawPartition();
                ElementId moved = id;
                if (isGrouped)
                    change([&] { moved = ElementGroup::create(&doc, {id}, "Kitchen")->getId(); });
                // Either the component or its group is passed along with the level. If it is
                // grouped, only the group's id is given, so the component is reached through the
                // group and through its level.
                change([&] { EXPECT_EQ(transformElements(&doc, {moved, floor->getId()}, trf), Err_Success); });
                expectBox(id, low, high, name);
                // Takes back the transform, so that the level is at elevation 0 again for the next
                // round. The component and its group were made in earlier changes and stay.
                ASSERT_TRUE(doc.getTransactions().undo());
            }
}

// The roof has a plane of its own.
TEST_F(MovedInPlaceTest, ACanopyStaysOnItsPostsWhenItsLevelIsRaisedOrItIsRepeatedUpstairs) {
    const ElementId id = drawCanopy();
    // The whole canopy goes from z = 0..9 to 2..11. If the roof kept its plane at 8, the post
    // would end at 10 and the box with it.
    change([&] { doc.getElementAs<Level>(floor->getId())->setElevation_(2); });
    expectBox(id, {2, 2, 2}, {5, 3, 11}, "raised");
    ASSERT_TRUE(doc.getTransactions().undo());
    ElementGroup* above = nullptr;
    change([&] {
        // There has to be a level at the height of the copy, which the copy can belong to. The
        // canopy repeated 10 higher is then at z = 10..19.
        addLevel(10);
        above = ElementGroup::create(&doc, {id}, "Entrance")->place(Trf::translation({0, 0, 10}));
    });
    for (const auto& [index, member] : above->getMembers())
        if (doc.getElementAs<FamilyInstance>(member))
            expectBox(member, {2, 2, 10}, {5, 3, 19}, "upstairs");
}

TEST_F(MovedInPlaceTest, ASlopingRoofStaysOnItsPostWhenItsLevelIsRaised) {
    const ElementId id = drawInPlace(OST_GenericModel, "Bus stop", [&] {
                             addBox({2, 2, 0}, {3, 3, 6});
                             // The x axis of the plane rises by 0.6 for 0.8 sideways and its z
                             // axis is at a right angle to that. The sketch runs from {2, 2, 6} to
                             // {6, 2, 9}, which is 5 along this x axis, as 5 * 0.8 = 4 and 5 * 0.6
                             // = 3.
                             const Trf slope({0.8, 0, 0.6}, {0, 1, 0}, {-0.6, 0, 0.8}, {2, 2, 6});
                             const auto* plane =
                                 draw(new SketchPlane(&doc, Owner<PlaneRef>(new DummyPlaneRef(slope)), ElementId()));
                             VarSketch* roof = addSketch(plane, {{2, 2, 6}, {6, 2, 9}, {6, 3, 9}, {2, 3, 6}});
                             // The dot product is 1 or -1, so the roof extends to the upper side
                             // for either direction of the sketch normal. Its thickness of 5
                             // shifts points by {-3, 0, 4}, which gives x = 2 - 3 = -1 as the
                             // lowest and z = 9 + 4 = 13 as the highest value in the box.
                             ExtrusionElem::create(&doc, roof, 0, 5 * vecDot(roof->getNorm(), slope.getZ()));
                         })->getId();
    expectBox(id, {-1, 2, 0}, {6, 3, 13}, "drawn");
    change([&] { doc.getElementAs<Level>(floor->getId())->setElevation_(2); });
    expectBox(id, {-1, 2, 2}, {6, 3, 15}, "raised");
}

// The foundation reaches down to z = -1, below the floor's level at 0 and above the cellar at -10.
// A level chosen by the lowest point of the component would be the cellar, so the cellar is raised
// first and must leave the canopy at -1..9. Raising the floor by 2 then gives 1..11.
TEST_F(MovedInPlaceTest, ACanopyWithAFoundationOnlyFollowsTheLevelThatItWasDrawnOn) {
    const Level* cellar = nullptr;
    change([&] { cellar = addLevel(-10); });
    const ElementId id = drawCanopy(1);
    change([&] { doc.getElementAs<Level>(cellar->getId())->setElevation_(-8); });
    expectBox(id, {2, 2, -1}, {5, 3, 9}, "cellar raised");
    change([&] { doc.getElementAs<Level>(floor->getId())->setElevation_(2); });
    expectBox(id, {2, 2, 1}, {5, 3, 11}, "raised");
}

TEST_F(MovedInPlaceTest, ACanopyStaysWhenItsLevelIsDeleted) {
    const ElementId id = drawCanopy();
    // Another level is added in the same change, so the document still has one after the deletion.
    // The canopy must neither be deleted with its level nor shift towards the remaining one.
    change([&] {
        addLevel(-10);
        doc.deleteElementAndChildren(floor->getId());
    });
    expectBox(id, {2, 2, 0}, {5, 3, 9}, "without its level");
}

// Former files don't list the upgrade that ties it to the level.
TEST_F(MovedInPlaceTest, ACanopyInAFormerFileStaysOnItsPostsWhenItsLevelIsRaised) {
    const ElementId id = drawCanopy();
    {
        // The tie is removed outside of change and within a loading scope, so that the document
        // isn't regenerated and the tie isn't made again before saving.
        const ADocument::LoadingScope unnoticed(&doc);
        auto* canopy = doc.getElementAs<FamilyInstance>(id);
        canopy->removeCell(LevelTie::find(canopy));
    }
    const TempFile file;
    ASSERT_EQ(DocumentFile::saveAs(&doc, file.path), Err_Success);
    // Removing the row makes the file look as if the upgrade had not been done. The database
    // object is a temporary that is destroyed at the end of the statement, before the file is
    // opened as a document below.
    SqlDatabase(file.path, SqlDatabase::OpenExisting)
        .exec("DELETE FROM upgrades WHERE guid = 'B536F7B6-9D4F-429B-B468-D0642C292415'");
    const DocumentFile::OpenResult opened = DocumentFile::open(file.path);
    ASSERT_TRUE(opened.document) << opened.message;
    changeIn(opened.document.get(), [&] { opened.document->getElementAs<Level>(floor->getId())->setElevation_(2); });
    // The roof has to go from 9 to 11. The top is the value that tells whether the tie was made on
    // loading, because a roof left on its own plane would let the box end at 10, with the raised
    // post.
    EXPECT_NEAR(boxOf(opened.document->getElement(id)).getMax().z, 11, 1e-6);
}

TEST_F(MovedInPlaceTest, ACanopyOnASlabIsRepeatedUpstairsAsAWhole) {
    const Floor* slab = nullptr;
    change([&] {
        addLevel(10);
        // The slab is 0.5 thick and lies below its level, so its top face is at z = 0 and the
        // canopy on it starts there.
        slab = Floor::create(&doc, wallType,
                             addSketch(addSketchPlane(floor), {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}));
    });
    const ElementId id = drawCanopy(0, slab);
    ElementGroup* above = nullptr;
    change([&] {
        // The slab is repeated too, so the post gets its height from the copied slab and the roof
        // from its own plane. Both must rise by 10 exactly once to give z = 10..19.
        above = ElementGroup::create(&doc, {slab->getId(), id}, "Entrance")->place(Trf::translation({0, 0, 10}));
    });
    for (const auto& [index, member] : above->getMembers())
        if (doc.getElementAs<FamilyInstance>(member))
            expectBox(member, {2, 2, 10}, {5, 3, 19}, "upstairs");
}

// The second canopy is placed at z = 10..19, at the level added in the same change. When that
// level goes from 10 to 11, the copy must follow to 11..20, although the level of the first canopy
// didn't move and the row was made with a distance of 10.
TEST_F(MovedInPlaceTest, ACanopyInARowThatRunsUpwardsFollowsItsOwnLevel) {
    const ElementId id = drawCanopy();
    Level* upper = nullptr;
    const BaseArray* row = nullptr;
    change([&] {
        upper = addLevel(10);
        row = BaseArray::create(&doc, {id}, Trf::translation({0, 0, 10}), 2);
    });
    change([&] { upper->setElevation_(11); });
    for (const ElementId member : row->getMember(1))
        if (doc.getElementAs<FamilyInstance>(member))
            expectBox(member, {2, 2, 11}, {5, 3, 20}, "raised");
}

// The part was placed on the level, and the board drawn on a plane of its own.
TEST_F(MovedInPlaceTest, PartsOfAComponentMoveOnceWithItsLevel) {
    // The basin is a cube of 1 in a family of its own. Its instance at {2, 2, 0} becomes a part of
    // the component, so it has a place on the level as well as being content of something that
    // follows the level.
    const FamilySymbol* basins = loadDrawnFamily(&doc, "Basin", OST_Furniture, [](ADocument* drawn) {
        Drawing drawing(drawn);
        const SketchPlane* ground = drawing.addSketchPlane(drawing.addPlane(2, 0));
        ExtrusionElem::create(drawn, drawing.addSketch(ground, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 0, 1);
    });
    const ElementId id =
        drawInPlace(OST_Furniture, "Vanity", [&] {
            EXPECT_TRUE(place(basins, {2, 2, 0})) << reason;
            const SketchPlane* top = addSketchPlane(addPlane(2, 3));
            ExtrusionElem::create(&doc, addSketch(top, {{2, 2, 3}, {5, 2, 3}, {5, 4, 3}, {2, 4, 3}}), 0, 1);
        })->getId();
    change([&] { doc.getElementAs<Level>(floor->getId())->setElevation_(2); });
    // The basin is at z = 0..1 and the board at 3..4, so raising the level by 2 gives 2..6. A
    // basin moved twice would start at 4 and leave the low corner wrong, a board moved twice would
    // end at 8.
    expectBox(id, {2, 2, 2}, {5, 4, 6}, "raised");
    ASSERT_TRUE(doc.getTransactions().undo());
    const BaseArray* row = nullptr;
    change([&] {
        // The undo above put the level back to 0, so the copy in the row is expected at 10..14,
        // with the new level below it.
        addLevel(10);
        row = BaseArray::create(&doc, {id}, Trf::translation({0, 0, 10}), 2);
    });
    for (const ElementId member : row->getMember(1))
        if (doc.getElementAs<FamilyInstance>(member))
            expectBox(member, {2, 2, 10}, {5, 4, 14}, "upstairs");
}

TEST_F(MovedInPlaceTest, ABoardBelowTheNextLevelIsPastedUpstairs) {
    const Level* upper = nullptr;
    change([&] { upper = addLevel(10); });
    const ElementId id =
        drawInPlace(OST_Furniture, "Raft", [&] {
            // The raft is drawn at z = 7, closer to the upper level at 10 than to the floor at 0,
            // but it belongs to the floor.
            const SketchPlane* plane = addSketchPlane(addPlane(2, 7));
            ExtrusionElem::create(&doc, addSketch(plane, {{2, 2, 7}, {5, 2, 7}, {5, 3, 7}, {2, 3, 7}}), 0, 1);
        })->getId();
    Arr<ElementId> pasted;
    change([&] {
        copyToClipboard(&doc, nullptr, {id});
        PasteOptions options;
        // Choosing a level shifts the copy by the difference between the levels, 10 - 0, and keeps
        // its height above the level: 7..8 becomes 17..18. It isn't laid onto the level itself.
        options.levelId = upper->getId();
        EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success);
        clearClipboards();
    });
    for (const ElementId copy : pasted)
        if (doc.getElementAs<FamilyInstance>(copy))
            expectBox(copy, {2, 2, 17}, {5, 3, 18}, "upstairs");
}

// The four components have different hosts: a wall face, a slab face, a slab face together with a
// plane, and a plane alone. The hosts aren't copied, so a pasted component has to keep its shape
// and place by itself and get its height from the other project's level.
TEST_F(MovedInPlaceTest, ComponentsArePastedIntoAnotherProjectWithoutTheirWallOrFloor) {
    const VWall* wall = nullptr;
    const Floor* slab = nullptr;
    change([&] {
        addLevel(-10);
        wall = addWall({0, 0, 0}, {10, 0, 0});
        slab = Floor::create(&doc, wallType,
                             addSketch(addSketchPlane(floor), {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}));
    });
    const ElementId shelf = drawShelf(wall, &board)->getId(), bench = drawBench(*slab), canopy = drawCanopy(0, slab),
                    partition = drawPartition();
    // The levels get different elevations, 1 here and 2 in the other project, so a height above
    // the level can be told from an absolute one. The shelf drawn at z = 4 is at 5 here and
    // expected at 6 there, and the y of 0.25 becomes 3.25 through the paste options.
    change([&] { doc.getElementAs<Level>(floor->getId())->setElevation_(1); });
    const struct {
        ElementId id;
        XYZ low, high;
    } rows[] = {{shelf, {22, 3.25, 6}, {25, 4.25, 6.5}},
                {bench, {22, 5, 2}, {25, 6, 3}},
                {canopy, {22, 5, 2}, {25, 6, 11}},
                {partition, {22, 5, 2}, {25, 6, 3}}};
    for (const auto& [id, low, high] : rows) {
        // A fresh document per row, so that pasted components don't add up. It is this project
        // opened again, which is why the floor's id is also valid in it.
        const Owner<ADocument> other = reopen();
        changeIn(other.get(), [&] { other->getElementAs<Level>(floor->getId())->setElevation_(2); });
        PasteOptions options;
        options.trf = Trf::translation({20, 3, 0});
        Arr<ElementId> pasted;
        change([&] { copyToClipboard(&doc, nullptr, {id}); });
        changeIn(other.get(),
                 [&] { EXPECT_EQ(pasteFromClipboard(other.get(), nullptr, options, &pasted), Err_Success); });
        clearClipboards();
        const auto copy =
            std::ranges::find_if(pasted, [&](ElementId each) { return other->getElementAs<FamilyInstance>(each); });
        ASSERT_NE(copy, pasted.end());
        // The first round leaves the level at 2 and checks the pasted place. The second raises it
        // to 3, and the copy has to rise by 1 with it, which shows that it is tied to the level
        // and wasn't just put at the right height.
        for (const double rise : {0, 1}) {
            changeIn(other.get(), [&] { other->getElementAs<Level>(floor->getId())->setElevation_(2 + rise); });
            const Outline box = boxOf(other->getElement(*copy));
            EXPECT_NEAR(box.getMin().z, low.z + rise, 1e-6) << id.getInt();
            EXPECT_NEAR(box.getMax().z, high.z + rise, 1e-6) << id.getInt();
            EXPECT_TRUE(vecAlmostEqual(XYZ(box.getMin().x, box.getMin().y, 0), {low.x, low.y, 0}, 1e-6));
        }
    }
}

TEST_F(MovedInPlaceTest, AShelfIsNotTurnedAwayFromItsWall) {
    const VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}); });
    const ElementId id = drawShelf(wall, &board)->getId();
    // The half turn takes the shelf's back from y = 0.25 to 8 - 0.25 = 7.75. It is parallel to the
    // wall again then, but away from its face, so it has to be refused like the quarter turn.
    for (const double angle : {M_PI / 2, M_PI}) {
        const GLine axis(XYZ(3, 4, 0), XYZ(3, 4, 1));
        // The outcome is read from change, because the result of rotateElements isn't used. The
        // whole change has to be taken back, which the box confirms.
        EXPECT_NE(change([&] { rotateElements(&doc, {id}, axis, angle); }), Err_Success);
        EXPECT_TRUE(doc.getFailures()->getRefusal().contains("keeps its distance"));
        expectBox(id, {2, 0.25, 4}, {5, 1.25, 4.5}, "refused");
    }
}

// The shelf also has a post on the floor, which could be turned.
TEST_F(MovedInPlaceTest, AGroupIsOnlyTurnedWithTheWallThatItsShelfWasDrawnOn) {
    const VWall* wall = nullptr;
    const Floor* slab = nullptr;
    change([&] {
        wall = addWall({0, 0, 0}, {10, 0, 0});
        slab = Floor::create(&doc, wallType,
                             addSketch(addSketchPlane(floor), {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}));
    });
    const ElementId counter = drawCounter()->getId(), shelf = drawShelf(wall, &board)->getId();
    open(doc, shelf);
    change([&] {
        // The post stands on the slab's top face and ends at z = 4, where the shelf starts. The
        // shelf's box therefore reaches from z = 0 to 4.5 from here on.
        VarSketch* post = addSketch(addPlaneOn(*slab), {{2, 1, 0}, {3, 1, 0}, {3, 1.25, 0}, {2, 1.25, 0}});
        ExtrusionElem::create(&doc, post, 0, 4 * post->getNorm().z);
    });
    finish(doc);
    ElementId group;
    change([&] { group = ElementGroup::create(&doc, {shelf, counter}, "Kitchen")->getId(); });
    const GLine axis(XYZ(0, 0, 0), XYZ(0, 0, 1));
    // Only the group is passed, without the wall. The counter in it could be turned alone, so its
    // box is checked too: a refusal must not leave one member turned and the other not.
    const std::function<void()> turns[] = {[&] { rotateElements(&doc, {group}, axis, M_PI / 2); },
                                           [&] {
                                               mirrorElements(&doc, {group}, Plane({0, 1, 0}, {0, 7, 0}));
                                           }};
    for (const auto& turn : turns) {
        EXPECT_NE(change(turn), Err_Success);
        EXPECT_TRUE(doc.getFailures()->getRefusal().contains("outside the group"));
        expectBox(shelf, {2, 0.25, 0}, {5, 1.25, 4.5}, "refused");
        expectBox(counter, {2, 2, 0}, {5, 3, 1}, "refused");
    }
    // The refusals of the loop would otherwise still be listed, and the check that nothing was
    // shown for the last turn would fail.
    doc.getFailures()->clearShown();
    // Now the wall and the slab turn with the group, so the shelf keeps its place relative to
    // both. Its box {2, 0.25} to {5, 1.25} becomes {-1.25, 2} to {-0.25, 5}.
    change([&] { rotateElements(&doc, {group, wall->getId(), slab->getId()}, axis, M_PI / 2); });
    EXPECT_TRUE(doc.getFailures()->getShown().empty());
    expectBox(shelf, {-1.25, 2, 0}, {-0.25, 5, 4.5}, "with the wall");
}

TEST_F(MovedInPlaceTest, MovedNichesCutTheirWallAtTheRightPlace) {
    VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}); });
    const ElementId niche =
        drawInPlace(OST_GenericModel, "Niche", [&] {
            const GeomRef side(wall->getId(), wall->getSideFaceId(0, false));
            const auto* plane = draw(new SketchPlane(&doc, newGeomOnPlaneRef(side), ElementId()));
            VarSketch* outline = addSketch(plane, {{2, 0.25, 1}, {5, 0.25, 1}, {5, 0.25, 3}, {2, 0.25, 3}});
            // The negative sign and the dot product make the body go into the wall, towards -y,
            // for either direction of the sketch normal.
            const double depth = -0.2 * vecDot(outline->getNorm(), {0, 1, 0});
            ComplexOpening::create(&doc, wall->getId(), ExtrusionElem::create(&doc, outline, 0, depth, true)->getId());
            Opening::create(&doc, wall->getId(),
                            addSketch(plane, {{2, 0.25, 5}, {3, 0.25, 5}, {3, 0.25, 6}, {2, 0.25, 6}}));
        })->getId();
    // The wall is 10 long, 10 high and 0.5 thick, so its volume is 50. The niche takes 3 * 2 * 0.2
    // = 1.2, and the opening goes through the whole thickness and takes 1 * 1 * 0.5 = 0.5.
    EXPECT_NEAR(volumeOfAll(wall), 50 - 1.2 - 0.5, 1e-6);
    change([&] { move(wall, {0, 3, 0}); });
    EXPECT_NEAR(volumeOfAll(wall), 50 - 1.2 - 0.5, 1e-6) << "both go along with the wall";
    // The cuts name the wall as their host, so a copy of the niche without the wall would have
    // nothing to cut. Both ways must return null and leave a refusal, and copying to the clipboard
    // is refused below as well.
    const std::function<void()> copyAlone[] = {
        [&] {
            EXPECT_FALSE(BaseArray::create(&doc, {niche}, Trf::translation({4, 0, 0}), 2));
        },
        [&] { EXPECT_FALSE(ElementGroup::create(&doc, {niche}, "Niche")); }};
    for (const auto& work : copyAlone) {
        change(work);
        EXPECT_TRUE(doc.getFailures()->getRefusal().contains("without the elements that host it"));
    }
    CuttingEnvOptionsOut messages;
    EXPECT_EQ(copyToClipboard(&doc, nullptr, {niche}, &messages), Err_InvalidInput);
    // The niche goes from x = 2..5 to 8.5..11.5 and the wall ends at 10, so 1.5 of its 3 remain
    // inside and it takes 0.6. The opening is at 8.5..9.5 and still takes its full 0.5.
    change([&] { transformElements(&doc, {niche}, Trf::translation({6.5, 0, 0})); });
    EXPECT_NEAR(volumeOfAll(wall), 50 - 0.6 - 0.5, 1e-6) << "half of the niche is beyond the end of the wall";
    open(doc, niche);
    // Opening and finishing without an edit must not change the cuts, although the content was
    // moved since it was drawn.
    finish(doc);
    EXPECT_NEAR(volumeOfAll(wall), 50 - 0.6 - 0.5, 1e-6);
    change([&] { doc.deleteElementAndChildren(niche); });
    EXPECT_NEAR(volumeOfAll(wall), 50, 1e-6);
}

TEST_F(MovedInPlaceTest, CopiesOfACounterAreInTheRightPlace) {
    const ElementId id = drawCounter()->getId();
    ASSERT_EQ(copyToClipboard(&doc, nullptr, {id}), Err_Success);
    Arr<ElementId> pasted;
    PasteOptions options;
    options.trf = Trf::translation({0, 4, 0});
    change([&] { EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success); });
    clearClipboards();
    for (const ElementId copy : pasted)
        if (doc.getElementAs<FamilyInstance>(copy))
            expectBox(copy, {2, 6, 0}, {5, 7, 1}, "pasted");
    BaseArray* array = nullptr;
    change([&] { array = BaseArray::create(&doc, {id}, Trf::translation({0, 8, 0}), 2); });
    // The row puts the copy 8 further, so y = 2..3 becomes 10..11. When the first counter is moved
    // by 1 in x below, the copy has to follow to x = 3..6 and keep the distance of 8.
    expectBox(array->getMember(1)[0], {2, 10, 0}, {5, 11, 1}, "in an array");
    change([&] { move(doc.getElement(id), {1, 0, 0}); });
    expectBox(array->getMember(1)[0], {3, 10, 0}, {6, 11, 1}, "moved with the first");
    // The copies in a row have families of their own, with different names, so one can be edited
    // apart from the other.
    EXPECT_NE(doc.getElementAs<FamilyInstance>(array->getMember(1)[0])->getFamInstFamily()->getName(),
              doc.getElementAs<FamilyInstance>(id)->getFamInstFamily()->getName());
    expectBox(id, {3, 2, 0}, {6, 3, 1}, "the original");
    // The flip is about the component's origin at y = 0, so the original goes to y = -3..-2. The
    // copy is the same shape 8 further, at 5..6.
    change([&] { doc.getElementAs<FamilyInstance>(id)->flipY(); });
    ASSERT_EQ(array->getCount(), 2) << "it has another slave now, and its copy stays";
    expectBox(id, {3, -3, 0}, {6, -2, 1}, "the flipped original");
    expectBox(array->getMember(1)[0], {3, 5, 0}, {6, 6, 1}, "flipped with the first");
}

TEST_F(MovedInPlaceTest, BenchesOnPlanesArePastedOntoTheChosenLevel) {
    const ElementId id =
        drawInPlace(OST_Furniture, "Bench", [&] {
            // The plane is at z = 0 but isn't the level's own plane. The level chosen for pasting
            // has to take the bench to z = 10..11 all the same.
            ExtrusionElem::create(
                &doc, addSketch(addSketchPlane(addPlane(2, 0)), {{2, 2, 0}, {5, 2, 0}, {5, 3, 0}, {2, 3, 0}}), 0, 1);
        })->getId();
    PasteOptions upstairs;
    change([&] { upstairs.levelId = addLevel(10)->getId(); });
    Arr<ElementId> pasted;
    EXPECT_EQ(copyToClipboard(&doc, nullptr, {id}), Err_Success);
    change([&] { EXPECT_EQ(pasteFromClipboard(&doc, nullptr, upstairs, &pasted), Err_Success); });
    clearClipboards();
    for (const ElementId copy : pasted)
        if (doc.getElementAs<FamilyInstance>(copy))
            expectBox(copy, {2, 2, 10}, {5, 3, 11}, "upstairs");
}

TEST_F(MovedInPlaceTest, APastedCounterSurvivesNameClashesInAnotherProject) {
    // Both components have the same name and a parameter "Top", but with a text in one and a whole
    // number in the other. Pasting both into one project must keep the two definitions apart.
    const auto drawWithTop = [&](Owner<ParamDef> definition, const ParamStorage& value) {
        return drawInPlace(OST_Furniture, "Counter",
                           [&] {
                               addBox({2, 2, 0}, {5, 3, 1});
                               addParameter("Top", std::move(definition), value);
                           })
            ->getId();
    };
    const ElementId first = drawWithTop(Owner<ParamDef>(new ParamDefString), ParamStorage(AString("Oak")));
    const ElementId second = drawWithTop(Owner<ParamDef>(new ParamDefInt), ParamStorage(3));
    ADocument other;
    Drawing there(&other);
    FamilySymbol* loaded = nullptr;
    ElementId stool;
    changeIn(&other, [&] { initStyleSettings(&other, UnitSystem::Metric), there.addLevel(0); });
    // The other project already has a loaded family of this name, and its type is renamed to it
    // too. The pasted in-place families have to be added beside it.
    loaded = loadDrawnFamily(&other, "Counter", OST_Furniture, [](ADocument* family) {
        Drawing drawing(family);
        const SketchPlane* plane = drawing.addSketchPlane(drawing.addPlane(2, 0));
        ExtrusionElem::create(family, drawing.addSketch(plane, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 0, 1);
    });
    changeIn(&other, [&] {
        loaded->setName("Counter");
        stool = there.place(loaded, {0, 0, 0})->getId();
    });

    // Returns the instance among the pasted elements, or null if there was none. The clipboard is
    // cleared before returning, so that nothing of one paste is left for the next. The distances
    // differ between the calls to keep the components apart.
    const auto paste = [](ADocument* from, ElementId id, ADocument* to, double distance) {
        EXPECT_EQ(copyToClipboard(from, nullptr, {id}), Err_Success);
        Arr<ElementId> pasted;
        PasteOptions options;
        options.trf = Trf::translation({0, distance, 0});
        changeIn(to, [&] { EXPECT_EQ(pasteFromClipboard(to, nullptr, options, &pasted), Err_Success); });
        clearClipboards();
        const FamilyInstance* component = nullptr;
        for (const ElementId copy : pasted)
            if (const auto* instance = to->getElementAs<FamilyInstance>(copy))
                component = instance;
        return component;
    };
    const auto expectLow = [](const FamilyInstance* component, const XYZ& low) {
        const XYZ at = boxOf(component).getMin();
        EXPECT_TRUE(vecAlmostEqual(at, low, 1e-6)) << at.x << ' ' << at.y;
    };
    // The definition found in the other project has to have the same kind of storage as the value
    // in the type. If the value had been attached to the definition of the other "Top", these
    // would differ.
    const auto topOf = [&](const FamilyInstance* component) {
        const FamilySymbol* type = component->getMasterFamilySymbol();
        const ElementId id = there.findParameter(type, "Top");
        EXPECT_EQ(getParamDef(&other, id)->getStorageType(), type->getParameterValue(id)->asStorage().getStorageType());
        return type->getParameterValue(id);
    };
    expectLow(paste(&doc, first, &other, 0), {2, 2, 0});
    // Pasting the same component a second time meets its own family from the first time. The copy
    // must be at its own distance, y = 2 + 10, and keep its value.
    const FamilyInstance* again = paste(&doc, first, &other, 10);
    expectLow(again, {2, 12, 0});
    EXPECT_EQ(topOf(again)->asString(), "Oak");
    EXPECT_EQ(topOf(paste(&doc, second, &other, 20))->asInteger(), 3);
    // The way back is checked too: the stool's family has the name of the two in-place families
    // that are in this project.
    expectLow(paste(&other, stool, &doc, 30), {0, 30, 0});
}

TEST_F(MovedInPlaceTest, ShelvesKeepTheirMovedPlaceWithoutTheirWall) {
    VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}); });
    const ElementId shelf = drawShelf(wall, &board)->getId();
    change([&] { move(wall, {0, 7, 0}); });
    EXPECT_EQ(copyToClipboard(&doc, nullptr, {shelf}), Err_Success);
    Arr<ElementId> pasted;
    PasteOptions options;
    options.trf = Trf::translation({0, 20, 0});
    change([&] { EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success); });
    clearClipboards();
    // The moved wall took the shelf to y = 7.25, and the paste adds 20. A copy that started from
    // the place where the shelf was drawn would be at 20.25.
    for (const ElementId id : pasted)
        if (doc.getElementAs<FamilyInstance>(id))
            expectBox(id, {2, 27.25, 4}, {5, 28.25, 4.5}, "pasted");
    // Deleting the wall leaves the shelf, and it has to stay where the wall had taken it, not
    // return to y = 0.25.
    change([&] { doc.deleteElementAndChildren(wall->getId()); });
    expectBox(shelf, {2, 7.25, 4}, {5, 8.25, 4.5}, "left behind");
}

TEST_F(MovedInPlaceTest, ShelvesPastedWithoutTheirWallDoNotFollowIt) {
    VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}); });
    const ElementId shelf = drawShelf(wall, &board)->getId();
    change([&] { move(wall, {1, 7, 0}); });
    ASSERT_EQ(copyToClipboard(&doc, nullptr, {shelf}), Err_Success);
    Arr<ElementId> pasted;
    PasteOptions options;
    options.trf = Trf::translation({3, 20, 0});
    change([&] { EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success); });
    clearClipboards();
    const auto copy = std::ranges::find_if(pasted, [&](ElementId id) { return doc.getElementAs<FamilyInstance>(id); });
    ASSERT_TRUE(copy != pasted.end());
    // The wall moved by {1, 7} and the paste adds {3, 20}, so the low corner {2, 0.25} becomes {6,
    // 27.25}.
    expectBox(*copy, {6, 27.25, 4}, {9, 28.25, 4.5}, "pasted");
    change([&] { move(wall, {2, 1, 0}); });
    expectBox(*copy, {6, 27.25, 4}, {9, 28.25, 4.5}, "without the wall");
    // The wall and the copy are moved together here, though the copy has no connection to it. It
    // must move by {4, 5} once, to {10, 32.25}.
    change([&] { transformElements(&doc, {wall->getId(), *copy}, Trf::translation({4, 5, 0})); });
    expectBox(*copy, {10, 32.25, 4}, {13, 33.25, 4.5}, "moved together");
    // Touching everything makes the components compute again from what is stored. A place that was
    // only right in the computed geometry, or that was still derived from the wall, would change
    // here.
    change([&] { markAllAtomsTouched(&doc); });
    expectBox(*copy, {10, 32.25, 4}, {13, 33.25, 4.5}, "computed anew");
}

TEST_F(MovedInPlaceTest, APastedShelfRotatesAsAWhole) {
    const VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}); });
    ASSERT_EQ(copyToClipboard(&doc, nullptr, {drawShelf(wall, &board)->getId()}), Err_Success);
    Arr<ElementId> pasted;
    PasteOptions options;
    options.trf = Trf::translation({0, 5, 0});
    change([&] { EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success); });
    clearClipboards();
    for (const ElementId id : pasted)
        if (doc.getElementAs<FamilyInstance>(id)) {
            // A shelf on its wall refuses to be turned, but this copy has no wall. Moving first
            // takes its low corner to {2 + 3, 0.25 + 5 + 4}, so the turn has to include both the
            // pasted place and the move. It takes y = 9.25..10.25 to x = -10.25..-9.25.
            change([&] { transformElements(&doc, {id}, Trf::translation({3, 4, 0})); });
            expectBox(id, {5, 9.25, 4}, {8, 10.25, 4.5}, "moved");
            change([&] { rotateElements(&doc, {id}, GLine(XYZ(0, 0, 0), XYZ(0, 0, 1)), M_PI / 2); });
            expectBox(id, {-10.25, 5, 4}, {-9.25, 8, 4.5}, "turned");
            change([&] { markAllAtomsTouched(&doc); });
            expectBox(id, {-10.25, 5, 4}, {-9.25, 8, 4.5}, "computed anew");
        }
}

TEST_F(MovedInPlaceTest, EditingAGroupedCounterUpdatesAllCopies) {
    const ElementId id = drawCounter()->getId();
    ElementGroup *kitchen = nullptr, *upstairs = nullptr;
    change([&] { kitchen = ElementGroup::create(&doc, {id}, "Kitchen"); });
    change([&] { upstairs = kitchen->place(Trf::translation({0, 8, 0})); });
    // Grouped copies share their content, so a counter can't be opened unless its group is being
    // modified. The refusal must also leave no family open, which the check of the owner family
    // confirms.
    EXPECT_NE(change([&] { beginEditingFamilyInPlace(&doc, doc.getElementAs<FamilyInstance>(id)); }), Err_Success);
    EXPECT_TRUE(doc.getFailures()->getRefusal().contains("have the same members"));
    EXPECT_FALSE(doc.getOwnerFamilyId().isValid());

    // The order matters: the group is opened first and closed last, with the counter opened and
    // finished inside. Finishing the group then brings the new box to the other one, 8 further,
    // where y = 2..4 becomes 10..12.
    change([&] { kitchen->beginModification(); });
    open(doc, id);
    change([&] { addBox({2, 3, 0}, {5, 4, 1}); });
    finish(doc);
    change([&] { EXPECT_EQ(kitchen->finishModification(), Err_Success); });
    for (const auto& [index, member] : upstairs->getMembers())
        if (doc.getElementAs<FamilyInstance>(member))
            expectBox(member, {2, 10, 0}, {5, 12, 1}, "the other one");
}

TEST_F(MovedInPlaceTest, ACounterRepeatedUpstairsBelongsToThatStorey) {
    Level* upper = nullptr;
    change([&] { upper = addLevel(10); });
    const ElementId id = drawCounter()->getId();
    const Trf up = Trf::translation({0, 0, 10});
    ElementId copy;
    change([&] { copy = BaseArray::create(&doc, {id}, up, 2)->getMember(1)[0]; });
    expectBox(copy, {2, 2, 10}, {5, 3, 11}, "in a row");
    ASSERT_TRUE(doc.getTransactions().undo());
    change([&] {
        // Picks the member that is a component, as the group may have other members. The id from
        // the row is no longer valid after the undo and is replaced here.
        for (const auto& [index, member] : ElementGroup::create(&doc, {id}, "Kitchen")->place(up)->getMembers())
            copy = doc.getElementAs<FamilyInstance>(member) ? member : copy;
    });
    expectBox(copy, {2, 2, 10}, {5, 3, 11}, "in a group");
    // The copy has to follow the upper level from 10 to 12, so it was assigned to that storey and
    // doesn't depend on the level of the original.
    change([&] { upper->setElevation_(12); });
    expectBox(copy, {2, 2, 12}, {5, 3, 13}, "raised");
}

TEST_F(MovedInPlaceTest, ACounterMovesUpstairsWithItsGroup) {
    const ElementId id = drawCounter()->getId();
    const Level* upper = nullptr;
    change([&] { upper = addLevel(10); });
    ElementGroup* kitchen = nullptr;
    change([&] { kitchen = ElementGroup::create(&doc, {id}, "Kitchen"); });
    // A counter moved up alone is refused because it keeps its distance from its level. With its
    // group it may go up, as there is a level at the height it arrives at.
    change([&] { transformElements(&doc, {kitchen->getId()}, Trf::translation({0, 0, 10})); });
    expectBox(id, {2, 2, 10}, {5, 3, 11}, "upstairs");
}

// Such as half a storey up.
TEST_F(MovedInPlaceTest, ACounterRisesWithItsGroupWhereThereIsNoLevel) {
    const ElementId id = drawCounter()->getId();
    ElementGroup *kitchen = nullptr, *above = nullptr;
    change([&] { kitchen = ElementGroup::create(&doc, {id}, "Kitchen"); });
    change([&] { above = kitchen->place(Trf::translation({0, 8, 3})); });
    // The same index names corresponding members in both groups, so this is the copy of the
    // counter.
    const ElementId copy = above->getMemberIdFromIndex(kitchen->getMemberIndex(id));
    const auto expectAt = [&](double height, double heightOfCopy, const char* what) {
        expectBox(id, {2, 2, height}, {5, 3, height + 1}, what);
        expectBox(copy, {2, 10, heightOfCopy}, {5, 11, heightOfCopy + 1}, what);
    };
    expectAt(0, 3, "placed");
    change([&] { transformElements(&doc, {kitchen->getId()}, Trf::translation({0, 0, 4})); });
    expectAt(4, 3, "moved");
    // There is just the one level, so both groups belong to it. Both keep their offsets, 4 and 3,
    // and rise by 2 to 6 and 5.
    change([&] { doc.getElementAs<Level>(floor->getId())->setElevation_(2); });
    expectAt(6, 5, "its level raised");
    // Each group is modified once, the first time by moving its counter by 1 in x and the second
    // time by moving it back. Both changes reach the other group, so x is 2..5 again at the end.
    // The different heights of the groups must not be carried over along with them.
    for (ElementGroup* group : {above, kitchen})
        change([&] {
            group->beginModification();
            const double way = group == above ? 1 : -1;
            transformElements(&doc, {group == above ? copy : id}, Trf::translation({way, 0, 0}));
            EXPECT_EQ(group->finishModification(), Err_Success);
        });
    expectAt(6, 5, "modified");
}

TEST_F(MovedInPlaceTest, AShelfIsRepeatedWithItsWall) {
    const VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}); });
    const ElementId shelf = drawShelf(wall, &board)->getId();
    const BaseArray* row = nullptr;
    change([&] { row = BaseArray::create(&doc, {wall->getId(), shelf}, Trf::translation({0, 6, 0}), 3); });
    ASSERT_TRUE(row);
    // The wall and the shelf are both repeated, and a copy of the shelf must not add its wall's
    // distance to its own. For i = 2 its y is 0.25 + 12, and twice the distance would give 24.25.
    for (const int i : {1, 2})
        for (const ElementId id : row->getMember(i))
            if (doc.getElementAs<FamilyInstance>(id))
                expectBox(id, {2, 0.25 + 6 * i, 4}, {5, 1.25 + 6 * i, 4.5}, "repeated");
}

TEST_F(MovedInPlaceTest, RepeatedShelvesFollowTheWallOfTheFirst) {
    VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}); });
    const ElementId shelf = drawShelf(wall, &board)->getId();
    BaseArray* row = nullptr;
    change([&] { row = BaseArray::create(&doc, {shelf}, Trf::translation({3, 0, 0}), 2); });
    const ElementId copy = row->getMember(1)[0];
    // Only the wall is moved. The first shelf follows it and the copy follows the first one, so
    // the copy goes from {5, 0.25} to {7, 1.25} and keeps its distance of 3.
    change([&] { move(wall, {2, 1, 0}); });
    expectBox(copy, {7, 1.25, 4}, {10, 2.25, 4.5}, "moved with the wall");
    // The wall and the row are transformed together, so the copy could be reached through the
    // wall, the first shelf and the row. The turn takes {7, 1.25} to {10, 2.25} to {-2.25, 7} to
    // {-1.25, 10}, and the mirroring at x = 0 only changes the sign of x.
    const kvo::Set<ElementId> both{wall->getId(), row->getId()};
    change([&] { rotateElements(&doc, both, GLine(XYZ(0, 0, 0), XYZ(0, 0, 1)), M_PI / 2); });
    expectBox(copy, {-2.25, 7, 4}, {-1.25, 10, 4.5}, "turned");
    change([&] { mirrorElements(&doc, both, Plane({1, 0, 0}, {0, 0, 0})); });
    expectBox(copy, {1.25, 7, 4}, {2.25, 10, 4.5}, "mirrored");
    change([&] { doc.deleteElementAndChildren(wall->getId()); });
    expectBox(copy, {1.25, 7, 4}, {2.25, 10, 4.5}, "left behind");
}

TEST_F(MovedInPlaceTest, GroupedOrRepeatedBenchesMoveOnceWithTheirFloor) {
    Floor* slab = nullptr;
    change([&] {
        slab = Floor::create(&doc, wallType,
                             addSketch(addSketchPlane(floor), {{0, 0, 0}, {10, 0, 0}, {10, 10, 0}, {0, 10, 0}}));
    });
    const ElementId bench = drawBench(*slab);
    const Arr<ElementId> both{slab->getId(), bench};
    const BaseArray* row = nullptr;
    // The slab and the bench on it are repeated together by 20, so the copy of the bench is at y =
    // 22..23. Its z must stay 0..1, on the copied slab's top.
    change([&] { row = BaseArray::create(&doc, both, Trf::translation({0, 20, 0}), 2); });
    for (const ElementId copy : row->getMember(1))
        if (doc.getElementAs<FamilyInstance>(copy))
            expectBox(copy, {2, 22, 0}, {5, 23, 1}, "in a row");
    ASSERT_TRUE(doc.getTransactions().undo());
    ElementId group;
    change([&] { group = ElementGroup::create(&doc, both, "Room")->getId(); });
    change([&] { transformElements(&doc, {group}, Trf::translation({4, 0, 0})); });
    // Moving the group moves the slab and the bench by 4. A bench that also followed its slab
    // would be at x = 10. The slab is checked as well, to show that both moved by the same
    // distance.
    expectBox(bench, {6, 2, 0}, {9, 3, 1}, "in a group");
    expectBox(slab->getId(), {4, 0, -0.5}, {14, 10, 0}, "its floor");
}

TEST_F(MovedInPlaceTest, ACounterIsRotatedAndMirroredWithItsGroup) {
    const ElementId id = drawCounter()->getId();
    ElementId kitchen;
    change([&] { kitchen = ElementGroup::create(&doc, {id}, "Kitchen")->getId(); });
    // Unlike a shelf, the counter just stands on its level, so its group can be turned without
    // other elements. The second transform works on the result of the first: y = 2..5 is mirrored
    // at y = 0 to -5..-2.
    change([&] { rotateElements(&doc, {kitchen}, GLine(XYZ(0, 0, 0), XYZ(0, 0, 1)), M_PI / 2); });
    expectBox(id, {-3, 2, 0}, {-2, 5, 1}, "turned");
    change([&] { mirrorElements(&doc, {kitchen}, Plane(XYZ(0, 1, 0), XYZ(0, 0, 0))); });
    expectBox(id, {-3, -5, 0}, {-2, -2, 1}, "mirrored");
}

TEST_F(MovedInPlaceTest, RepeatedCountersMayDifferButGroupedOnesMayNot) {
    const ElementId id = drawInPlace(OST_Furniture, "Counter", [&] {
                             addBox({2, 2, 0}, {5, 3, 1});
                             addParameter("Drawers", Owner<ParamDef>(new ParamDefInt), ParamStorage(2));
                         })->getId();
    const auto typeOf = [&](ElementId counter) {
        return doc.getElementAs<FamilyInstance>(counter)->getMasterFamilySymbol();
    };
    // Sets the value in the type of the given component, which works only if that type may differ
    // from those of its copies. The result of the change is returned, so that callers can expect
    // either outcome.
    const auto setDrawers = [&](ElementId counter) {
        const IntegerParameterValue three(3);
        return change([&] { typeOf(counter)->setParameterValue(findParameter(typeOf(counter), "Drawers"), &three); });
    };
    BaseArray* row = nullptr;
    change([&] { row = BaseArray::create(&doc, {id}, Trf::translation({0, 4, 0}), 2); });
    const ElementId copy = row->getMember(1)[0];
    EXPECT_EQ(setDrawers(copy), Err_Success);
    // Moving the first counter updates the copies in the row. The value 3 that was set in the copy
    // must survive that and not be replaced by the 2 of the first.
    change([&] { move(doc.getElement(id), {1, 0, 0}); });
    EXPECT_EQ(typeOf(copy)->getParameterValue(findParameter(typeOf(copy), "Drawers"))->asInteger(), 3);

    // The row is deleted first, and the counter stays and can be put into a group. In the group
    // the same change of the value is refused, since the members would no longer be equal.
    change([&] { doc.deleteElementAndChildren(row->getId()); });
    change([&] { ElementGroup::create(&doc, {id}, "Kitchen")->place(Trf::translation({0, 8, 0})); });
    EXPECT_NE(setDrawers(id), Err_Success);
}

TEST_F(MovedInPlaceTest, RaisingOrTiltingCountersIsRefusedWithAReason) {
    const ElementId id = drawCounter()->getId();
    // With 20 the move also goes sideways, which would be allowed alone. The refusal concerns the
    // whole move, so y must stay 2..3 too.
    for (const double aside : {0.0, 20.0}) {
        EXPECT_NE(change([&] { transformElements(&doc, {id}, Trf::translation({0, aside, 2})); }), Err_Success);
        EXPECT_TRUE(doc.getFailures()->getRefusal().contains("keeps its distance"));
        expectBox(id, {2, 2, 0}, {5, 3, 1}, "refused");
    }
    Trf tilt;
    tilt.setToRotationAtPoint({2, 2, 0}, {1, 0, 0}, M_PI / 2);
    EXPECT_NE(change([&] { transformElements(&doc, {id}, tilt); }), Err_Success);
    expectBox(id, {2, 2, 0}, {5, 3, 1}, "not tilted");
    // After the refusals the counter is still tied to its level and rises with it.
    change([&] { doc.getElementAs<Level>(floor->getId())->setElevation_(2); });
    expectBox(id, {2, 2, 2}, {5, 3, 3}, "with its level");
}

TEST_F(MovedInPlaceTest, ACounterAndItsFamilyLeaveAnOptionTogether) {
    DesignOption* option = nullptr;
    change([&] {
        option = draw(new DesignOptionSet(&doc, "Kitchens"))->addOption("Large");
        // While the option is active, new elements belong to it, so both counters and their
        // families are drawn into it. One of them is then taken out to the main model.
        EXPECT_EQ(DesignOptionMgr::getOrCreate(&doc)->setActiveOption(option->getId()), Err_Success);
    });
    const ElementId kept = drawCounter()->getId(), given = drawCounter()->getId();
    const ElementId familyId = doc.getElementAs<FamilyInstance>(given)->getFamInstFamily()->getId();
    change([&] { doc.getElement(kept)->setDesignOptionId(ElementId()); });
    const TempFile old;
    EXPECT_EQ(DocumentFile::saveAs(&doc, old.path), Err_Success);
    // Puts the family of the kept counter back into the option in the saved file, so that the
    // instance is in the main model and its family isn't. Opening has to repair and report that,
    // or else deleting the option would take the family away from under the counter.
    FileDamage::putIntoOption(old.path, doc.getElementAs<FamilyInstance>(kept)->getFamInstFamily()->getId(),
                              option->getId());
    const Owner<ADocument> opened = DocumentFile::open(old.path).document;
    EXPECT_TRUE(claimReport("removed from design options"));
    changeIn(opened.get(), [&] { opened->deleteElementAndChildren(option->getId()); });
    EXPECT_TRUE(opened->getElement(kept));
    change([&] { doc.deleteElementAndChildren(option->getId()); });
    expectBox(kept, {2, 2, 0}, {5, 3, 1}, "in the main model");
    // The other counter stayed in the option, so it and its family must be gone. The family's id
    // was read beforehand, because it can't be reached from a deleted instance.
    for (const ElementId gone : {given, familyId})
        EXPECT_FALSE(doc.getElement(gone));
}

// The hole is its only connection to the wall.
TEST_F(MovedInPlaceTest, ADuctMovesWithTheWallItCuts) {
    VWall* wall = nullptr;
    change([&] { wall = addWall({0, 0, 0}, {10, 0, 0}); });
    const ElementId duct =
        drawInPlace(OST_GenericModel, "Duct", [&] {
            addBox({2, -1, 0}, {3, 1, 2});
            // The cutting body has the same outline and height as the box, 2 long across the wall
            // and 1 wide. Inside the wall's thickness it takes 1 * 0.5 * 2 = 1 from the volume of
            // 50.
            VarSketch* outline = addSketch(addSketchPlane(floor), {{2, -1, 0}, {3, -1, 0}, {3, 1, 0}, {2, 1, 0}});
            ComplexOpening::create(&doc, wall->getId(), ExtrusionElem::create(&doc, outline, 0, 2, true)->getId());
        })->getId();
    EXPECT_NEAR(volumeOfAll(wall), 50 - 1, 1e-6);
    const kvo::Set<ElementId> ids{wall->getId(), duct};
    change([&] { transformElements(&doc, ids, Trf::translation({1, 5, 0})); });
    expectBox(duct, {3, 4, 0}, {4, 6, 2}, "moved");
    change([&] { rotateElements(&doc, ids, GLine(XYZ(0, 0, 0), XYZ(0, 0, 1)), M_PI / 2); });
    expectBox(duct, {-6, 3, 0}, {-4, 4, 2}, "turned");
    change([&] { mirrorElements(&doc, ids, Plane(XYZ(1, 0, 0), XYZ(0, 0, 0))); });
    expectBox(duct, {4, 3, 0}, {6, 4, 2}, "mirrored");
    // After all three transforms the hole still has to be where the duct is, or the wall's volume
    // would no longer be 49.
    EXPECT_NEAR(volumeOfAll(wall), 50 - 1, 1e-6);
}

// A counter whose sides are locked to two walls, 9.5 apart.
struct CounterBetweenWallsTest : MovedInPlaceTest {
    VWall *left = nullptr, *right = nullptr;
    ElementId counter;

    CounterBetweenWallsTest() {
        change([&] {
            left = addWall({0, 0, 0}, {0, 8, 0});
            right = addWall({10, 8, 0}, {10, 0, 0});
        });
    }
    static GeomRef getSide(const VWall* wall) { return GeomRef(wall->getId(), wall->getSideFaceId(1, false)); }
    void drawCounter(bool isLockedInSketch) {
        counter = drawInPlace(OST_Casework, "Counter", [&] {
                      VarSketch* outline =
                          addSketch(addSketchPlane(floor), {{0.25, 2, 0}, {9.75, 2, 0}, {9.75, 3, 0}, {0.25, 3, 0}});
                      for (const auto& [wall, line] : {std::pair(right, 1), {left, 3}})
                          LinearConstraint::create(&doc, {getSide(wall), refTo(outline->getCurveElem(line))}, {1, 0, 0},
                                                   {0, 0, 1}, isLockedInSketch ? outline->getId() : ElementId())
                              ->setSegLocked(evaluator, 0, true);
                      ExtrusionElem::create(&doc, outline, 0, 3);
                  })->getId();
    }
    // One wall is moved at a time, so that each lock shows its own effect: the right end goes from
    // 9.75 to 11.75, then the left end from 0.25 to -0.75, while the opposite end stays.
    void expectToFollowBothWalls() {
        change([&] { move(right, {2, 0, 0}); });
        expectBox(counter, {0.25, 2, 0}, {11.75, 3, 3}, "the right wall");
        change([&] { move(left, {-1, 0, 0}); });
        expectBox(counter, {-0.75, 2, 0}, {11.75, 3, 3}, "the left wall");
    }
};

TEST_F(CounterBetweenWallsTest, ACounterBetweenWallsFollowsBoth) {
    drawCounter(true);
    expectToFollowBothWalls();
}

TEST_F(CounterBetweenWallsTest, ACounterFollowsLocksOutsideItsSketch) {
    drawCounter(false);
    expectToFollowBothWalls();
}

TEST_F(CounterBetweenWallsTest, ACounterIsRepeatedUpstairsBetweenItsWalls) {
    drawCounter(true);
    ElementGroup* above = nullptr;
    change([&] {
        addLevel(10);
        // The walls are copied with the counter, so the copy has to be locked to the copied walls.
        // Its ends are at 20 + 0.25 and 20 + 9.75.
        above = ElementGroup::create(&doc, {left->getId(), right->getId(), counter}, "Flat")
                    ->place(Trf::translation({20, 0, 10}));
    });
    for (const auto& [index, id] : above->getMembers())
        if (doc.getElementAs<FamilyInstance>(id))
            expectBox(id, {20.25, 2, 10}, {29.75, 3, 13}, "upstairs");
}

// Whether the family is open or not.
TEST_F(CounterBetweenWallsTest, ANestedPartFollowsTheWallThatItIsLockedTo) {
    FamilyDraft knob;
    knob.change([&] {
        knob.author.addPlane(0, 0)->setReferenceName(FamilyPredefRef::Left);
        ExtrusionElem::create(&knob.doc,
                              knob.author.addSketch(knob.floor, {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}), 0, 1);
    });
    knob.addType("K");
    const TempFile files;
    const AString path = (files.folder + "/Knob.family").c_str();
    ASSERT_EQ(DocumentFile::saveAs(&knob.doc, path), Err_Success);
    ASSERT_EQ(load(path), Err_Success) << reason;
    ElementId part;
    change([&] {
        // The family is begun by hand and stays open after this change, so that the lock can be
        // tried inside the open family first and again after finish.
        EXPECT_EQ(module()->beginNewInPlaceFamily(&doc, OST_Casework, "Counter"), Err_Success);
        auto* placed = asKindOf<FamilyInstance>(place(findType("Knob", "K"), {2, 0, 0}));
        ASSERT_TRUE(placed) << reason;
        part = placed->getId();
        GeomRef side;
        placed->convertPickToGeomRef(*placed->getReferences(FamilyInstanceReferenceType::Left)[0], &side);
        // The lock holds the distance between the wall face at 0.25 and the left side of the part
        // at 2, which is 1.75. When the wall moves by -1, the part has to go to x = 1.
        LinearConstraint::create(&doc, {getSide(left), side}, {1, 0, 0}, {0, 0, 1})->setSegLocked(evaluator, 0, true);
    });
    change([&] { move(left, {-1, 0, 0}); });
    expectBox(part, {1, 0, 0}, {2, 1, 1}, "the wall");
    // The lock takes precedence over dragging: the part returns to 1.75 from the wall face at
    // -0.75, which is x = 1.
    change([&] { move(doc.getElement(part), {3, 0, 0}); });
    expectBox(part, {1, 0, 0}, {2, 1, 1}, "dragged");
    const ElementId counter = finish(doc)->getId();
    change([&] { move(left, {-1, 0, 0}); });
    expectBox(counter, {0, 0, 0}, {1, 1, 1}, "finished");
}

TEST_F(CounterBetweenWallsTest, ACounterMovesOnceWithItsWallsAndGroup) {
    drawCounter(true);
    const Arr<ElementId> all{left->getId(), right->getId(), counter};
    const kvo::Set<ElementId> ids(all.begin(), all.end());
    change([&] { mirrorElements(&doc, ids, Plane(XYZ(0, 1, 0), XYZ(0, 10, 0))); });
    expectBox(counter, {0.25, 17, 0}, {9.75, 18, 3}, "mirrored along them");
    change([&] { rotateElements(&doc, ids, GLine(XYZ(0, 0, 0), XYZ(0, 0, 1)), M_PI / 2); });
    expectBox(counter, {-18, 0.25, 0}, {-17, 9.75, 3}, "turned");
    // After the turn the left wall lies along the x axis, so it is moved in y now. The lock has
    // turned with it, and the counter's end goes from 0.25 to -0.75.
    change([&] { move(left, {0, -1, 0}); });
    expectBox(counter, {-18, -0.75, 0}, {-17, 9.75, 3}, "the left wall, turned");
    // Takes back the mirroring, the turn and the move of the left wall, so that the numbers below
    // start from the counter as drawn.
    for (int i = 0; i < 3; ++i)
        ASSERT_TRUE(doc.getTransactions().undo());
    change([&] { transformElements(&doc, {all[0], all[1], all[2]}, Trf::translation({1, 3, 0})); });
    expectBox(counter, {1.25, 5, 0}, {10.75, 6, 3}, "moved");
    ElementGroup* second = nullptr;
    change([&] { second = ElementGroup::create(&doc, all, "Flat")->place(Trf::translation({0, 40, 0})); });
    for (const auto& [index, id] : second->getMembers())
        if (doc.getElementAs<FamilyInstance>(id))
            expectBox(id, {1.25, 45, 0}, {10.75, 46, 3}, "in the second place");
}

}  // namespace
