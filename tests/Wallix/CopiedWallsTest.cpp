// Walls that were copied look as what they name there wants it, and leave other walls alone.
#include "Kernova/Forms/Opening.h"
#include "TovelDB/Copying/CopyElementsInPlace.h"
#include "TovelDB/Copying/XDocCopyFamElems.h"
#include "TovelDB/Regeneration/RegenStepRepository.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "tests/Kernova/World.h"

namespace {

using IdMap = kvo::Map<ElementId, ElementId>;

// Two walls, 20 long, 10 high and 0.5 thick, each with an opening of 3 by 7.
struct CopiedWalls : World {
    Level* floor = nullptr;
    VWall* walls[2] = {};
    Opening* openings[2] = {};

    CopiedWalls() {
        change([&] {
            floor = addLevel(0);
            auto* type = draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior));
            for (int i : {0, 1}) {
                const double y = 30 * i;
                walls[i] = makeNewWall(WallClass::Basic, &doc, GLine({0, y, 0}, {20, y, 0}), type->getId(),
                                       floor->getId(), 10);
                const double x = 2 + 8 * i;
                openings[i] = Opening::create(
                    &doc, walls[i]->getId(),
                    addSketch(addSketchPlane(addPlane(1, y)), {{x, y, 0}, {x + 3, y, 0}, {x + 3, y, 7}, {x, y, 7}}));
            }
        });
    }
};

}  // namespace

TEST_F(CopiedWalls, HaveTheOpeningsThatCameAndTheWidthOfTheirTypeThere) {
    const struct {
        bool withOpening;
        double width;  // of the type there; 0: it comes along
        double volume;
    } rows[] = {{true, 0, 89.5}, {false, 0, 100}, {false, 1, 200}, {true, 1, 179}};
    for (const auto& row : rows) {
        ADocument target;
        initStyleSettings(&target, UnitSystem::Metric);
        IdMap map;
        if (row.width > 0)
            changeIn(&target, [&] {
                map[walls[0]->getTypeId()] =
                    target.addElement(new BasicWallType(&target, row.width, WallFunction::Exterior));
            });
        kvo::Set<ElementId> ids{walls[0]->getId()}, leftBehind;
        (row.withOpening ? ids : leftBehind).insert(openings[0]->getId());
        changeIn(&target, [&] { XDocCopyFamElems::go(&doc, ids, ElementId(), &map, &target, true, &leftBehind); });
        EXPECT_NEAR(row.volume, volumeOf(target.getElement(map[walls[0]->getId()])), 1e-9) << "row " << &row - rows;
    }
}

TEST_F(CopiedWalls, KeepTheirOpeningsWhenACopiedOneIsAddedToThem) {
    IdMap map;
    const IdMap otherWall{{walls[0]->getId(), walls[1]->getId()}};
    change([&] { copyElementsInPlace(&doc, nullptr, {openings[0]->getId()}, &map, {}, nullptr, {}, &otherWall); });
    change([&] { addDetermStepsToRegen(walls[1], &doc, nullptr); });
    EXPECT_NEAR(79, volumeOf(walls[1]), 1e-9);
}
