// Copied walls adapt to the elements to which they refer in the target document, and don't affect other walls.
#include "Gathra/ElementGroup.h"
#include "Kernova/Curves/AutoJoin.h"
#include "Kernova/Forms/Opening.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Copying/XDocCopyFamElems.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Pasting/PasteClipboard.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/Kernova/World.h"

#include <functional>

namespace {

using IdMap = kvo::Map<ElementId, ElementId>;

// Two walls, 20 long, 10 high and 0.5 thick, each with an opening of 3 x 7.
struct CopiedWalls : World {
    // The constructor sets these pointers within a change, so the tests can rely on finished
    // geometry.
    Level* floor = nullptr;
    VWall* walls[2] = {};
    Opening* openings[2] = {};

    CopiedWalls() {
        change([&] {
            floor = addLevel(0);
            auto* type = draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior));
            for (int i : {0, 1}) {
                // The walls are 30 apart, so they don't meet. Each has a volume of 20 * 10 * 0.5 =
                // 100, less 3 * 7 * 0.5 = 10.5 for its opening.
                const double y = 30 * i;
                walls[i] = makeNewWall(WallClass::Basic, &doc, GLine({0, y, 0}, {20, y, 0}), type->getId(),
                                       floor->getId(), 10);
                // The openings are at 2 to 5 and at 10 to 13. An opening copied from one wall to
                // the other therefore doesn't overlap the one that is there.
                const double x = 2 + 8 * i;
                openings[i] = Opening::create(
                    &doc, walls[i]->getId(),
                    addSketch(addSketchPlane(addPlane(1, y)), {{x, y, 0}, {x + 3, y, 0}, {x + 3, y, 7}, {x, y, 7}}));
            }
        });
    }
};

}  // namespace

TEST_F(CopiedWalls, CopiedWallsKeepOpeningsAndUseTheTargetType) {
    // A type 1 thick doubles both the wall and the hole: 200 without the opening and 200 - 21 =
    // 179 with it.
    const struct {
        bool withOpening;
        double width;  // of the type in the target document; 0: the type is copied
        double volume;
    } rows[] = {{true, 0, 89.5}, {false, 0, 100}, {false, 1, 200}, {true, 1, 179}};
    for (const auto& row : rows) {
        ADocument target;
        initStyleSettings(&target, UnitSystem::Metric);
        IdMap map;
        if (row.width > 0)
            changeIn(&target, [&] {
                // An entry that is in the map before copying tells it to use this type of the
                // target instead of bringing the wall's own.
                map[walls[0]->getTypeId()] =
                    target.addElement(new BasicWallType(&target, row.width, WallFunction::Exterior));
            });
        // The opening is either copied or named as left behind; in the latter case the wall must
        // come out whole.
        kvo::Set<ElementId> ids{walls[0]->getId()}, leftBehind;
        (row.withOpening ? ids : leftBehind).insert(openings[0]->getId());
        changeIn(&target, [&] { XDocCopyFamElems::go(&doc, ids, ElementId(), &map, &target, true, &leftBehind); });
        EXPECT_NEAR(row.volume, volumeOf(target.getElement(map[walls[0]->getId()])), 1e-9) << "row " << &row - rows;
    }
}

TEST_F(CopiedWalls, AddingACopiedOpeningKeepsExistingOnes) {
    IdMap map;
    // Maps the first wall to the second, so the copied opening finds its host there.
    const IdMap otherWall{{walls[0]->getId(), walls[1]->getId()}};
    change([&] { copyElementsInPlace(&doc, nullptr, {openings[0]->getId()}, &map, {}, nullptr, {}, &otherWall); });
    // Regenerates the wall once more in a change of its own: both openings must still be cut,
    // which leaves 100 - 2 * 10.5 = 79.
    change([&] { addDetermStepsToRegen(walls[1], &doc, nullptr); });
    EXPECT_NEAR(79, volumeOf(walls[1]), 1e-9);
}

TEST_F(CopiedWalls, AWallThatIsCutAndPastedBackMeetsItsCornerAgain) {
    // The right end of the first wall's box, which shows whether the wall is joined to the side
    // wall: 20 alone, and 20.25 at the corner, where it reaches the outer face of a wall 0.5
    // thick.
    const auto getEnd = [this] {
        Outline box;
        EXPECT_TRUE(walls[0]->getBBox(&box));
        return box.getMax().x;
    };
    ElementId side;
    change([&] {
        side = makeNewWall(WallClass::Basic, &doc, GLine({20, 0, 0}, {20, 10, 0}), walls[0]->getTypeId(),
                           floor->getId(), 10)
                   ->getId();
        autoJoin(&doc, true, {});
    });
    EXPECT_NEAR(getEnd(), 20.25, 1e-9);
    // Must come before the deletion, as the wall is copied from the document.
    EXPECT_EQ(copyToClipboard(&doc, nullptr, {side}), Err_Success);
    change([&] { doc.deleteElementAndChildren(side); });
    EXPECT_NEAR(getEnd(), 20, 1e-9);
    // There is no call of autoJoin here: pasting has to restore the corner by itself.
    change([&] { EXPECT_EQ(pasteFromClipboard(&doc, nullptr, {}), Err_Success); });
    EXPECT_NEAR(getEnd(), 20.25, 1e-9);
    clearClipboards();
}

// A partition between two outer walls. However it was copied, the copy must follow them.
TEST_F(CopiedWalls, CopiedWallsJoinTheWallsTheyMeet) {
    const auto add = [&](const XYZ& from, const XYZ& to) {
        return makeNewWall(WallClass::Basic, &doc, GLine(from, to), walls[0]->getTypeId(), floor->getId(), 10);
    };
    const Trf way = Trf::translation({10, 0, 0});
    IdMap map;
    // Set anew for each kind below; the lambdas refer to this variable and so use the current
    // partition.
    VWall* partition = nullptr;
    const auto copy = [&] {
        // shift takes the first entry as the copy, so entries of an earlier round must be gone.
        map.clear();
        EXPECT_EQ(copyElementsInPlace(&doc, nullptr, {partition->getId()}, &map), Err_Success);
    };
    const auto shift = [&] { transformElements(&doc, {map.begin()->second}, way); };
    // The first two differ in when the document regenerates: once after copying and moving, or
    // also in between, while the copy still lies on the original. Every kind leaves the original
    // at x = 10 and brings a copy to x = 20.
    const std::pair<const char*, std::function<void()>> kinds[] = {
        {"moved at once", [&] { change([&] { copy(), shift(); }); }},
        {"moved later", [&] { change(copy), change(shift); }},
        {"pasted",
         [&] {
             PasteOptions options;
             options.trf = way;
             change([&] {
                 copyToClipboard(&doc, nullptr, {partition->getId()});
                 EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options), Err_Success);
             });
         }},
        {"in a group", [&] { change([&] { ElementGroup::create(&doc, {partition->getId()}, "Group")->place(way); }); }},
    };
    for (const auto& [name, bring] : kinds) {
        VWall* outer = nullptr;
        change([&] {
            add({0, 60, 0}, {40, 60, 0});
            outer = add({0, 72, 0}, {40, 72, 0}), partition = add({10, 60, 0}, {10, 72, 0});
            autoJoin(&doc, true, {});
        });
        bring();
        // Takes the outer wall from y = 72 to 75, and the ends of both partitions must go with it.
        change([&] { move(outer, {0, 3, 0}); });
        EXPECT_TRUE(vecAlmostEqual(partition->getCurve()->getEnd(1), {10, 75, 0})) << name;
        kvo::Set<ElementId> drawn;
        for (const ElementId id : doc.getAllElementIds())
            if (const auto* wall = doc.getElementAs<VWall>(id); wall && wall != walls[0] && wall != walls[1]) {
                drawn.insert(id);
                if (wall->getCurve()->getEnd(0).x > 0) {
                    EXPECT_NEAR(volumeOf(wall), 0.5 * 14.5 * 10, 1e-9) << name;
                }
            }
        // Two outer walls, the partition and its copy: no kind may leave additional walls behind.
        EXPECT_EQ(drawn.size(), 4) << name;
        // Clears the place, as the next kind draws its walls at the same coordinates.
        change([&] { doc.deleteElementsAndChildren(drawn); });
    }
}

// The front is 4 higher than the wall next to it and extends into the next storey.
TEST_F(CopiedWalls, PastedWallsFormCornersAcrossStoreys) {
    Arr<ElementId> both;
    Level* upper = nullptr;
    change([&] {
        upper = addLevel(10);
        // Both walls start at the corner, 60, 60. The first, 20 long, is the front that is made
        // higher below.
        for (const XYZ& end : {XYZ(40, 60, 0), XYZ(60, 75, 0)})
            both.push_back(
                makeNewWall(WallClass::Basic, &doc, GLine({60, 60, 0}, end), walls[0]->getTypeId(), floor->getId(), 10)
                    ->getId());
        doc.getElementAs<VWall>(both[0])->setHeightAboveLevel(4);
        autoJoin(&doc, true, {});
    });
    PasteOptions options;
    // The shift equals the elevation of the upper level, to which the pasted walls are assigned.
    options.trf = Trf::translation({0, 0, 10});
    options.levelId = upper->getId();
    Arr<ElementId> pasted;
    change([&] {
        copyToClipboard(&doc, nullptr, both);
        EXPECT_EQ(pasteFromClipboard(&doc, nullptr, options, &pasted), Err_Success);
    });
    double volume = 0;
    // The originals are measured along with the pasted walls, since the front reaches into the
    // storey above and the two storeys meet there.
    both.append(pasted);
    for (const ElementId id : both)
        volume += volumeOf(doc.getElement(id));
    EXPECT_NEAR(volume, 351, 1e-9);
}
