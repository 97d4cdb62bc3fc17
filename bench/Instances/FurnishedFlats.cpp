// A small edit takes the same time in a building of a thousand flats, whatever its schedules list.
#include "bench/Change.h"
#include "bench/Ratio.h"

#include "Annora/DBViewSchedule.h"
#include "Annora/ScheduleSchema.h"
#include "Family/Family.h"
#include "Formex/CurveLoop.h"
#include "Formex/CurveTools.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Datums/Grid.h"
#include "Kernova/Drawing.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Pictal/GLine.h"
#include "Placement/FreeInstCreator.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Transactions/DocTransactions.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/VWall.h"
#include "Zonara/RoomElem.h"

#include <string>

namespace {

// Each flat has walls, a room with chairs, and a column. Ten of them have a machine, which isn't in any schedule.
struct Flats {
    ADocument doc;
    FamilySymbol *machine = nullptr, *chair = nullptr, *column = nullptr;
    ElementId wallId;
    // The sign flips after moveWall and renameType, so repeated runs go back and forth: the wall
    // moves by 0.5, then by -0.5. The rename uses just the sign.
    double way = 0.5;

    explicit Flats(int number) {
        initStyleSettings(&doc, UnitSystem::Metric);
        change(&doc, [&] {
            Drawing drawing(&doc);
            const ElementId level = drawing.addLevel(0)->getId(), above = drawing.addLevel(10)->getId();
            const ElementId wallType = drawing.draw(new BasicWallType(&doc, 0.5, WallFunction::Interior))->getId();
            machine = addType(&drawing, OST_MechanicalEquipment, "Machine");
            chair = addType(&drawing, OST_Furniture, "Chair");
            column = addType(&drawing, OST_StructuralColumns, "Column");
            for (int i = 0; i < number; ++i) {
                // Flats stand in columns of 20, at a spacing of 20: flat 45 starts at x = 40, y =
                // 100. Sides of 18 leave a gap of 2, so neighbours share no walls.
                const double x = 20.0 * (i / 20), y = 20.0 * (i % 20);
                const XYZ corners[] = {{x, y, 0}, {x + 18, y, 0}, {x + 18, y + 18, 0}, {x, y + 18, 0}};
                // The modulo closes the square, as side 3 runs from corner 3 back to corner 0.
                // After the loops, wallId holds the fourth wall of the last flat, which is the one
                // moveWall shifts.
                for (int side = 0; side < 4; ++side)
                    wallId = makeNewWall(WallClass::Basic, &doc, GLine(corners[side], corners[(side + 1) % 4]),
                                         wallType, level, 9)
                                 ->getId();
                RoomElem::create(&doc, makePolygon({corners[0], corners[1], corners[2], corners[3]}), 9);
                for (const XYZ& place : {XYZ(x + 5, y + 5, 0), XYZ(x + 9, y + 5, 0)})
                    drawing.place(chair, place);
                // With at least ten flats the number of machines is ten, so a rename affects as
                // many instances in the large building as in the small one.
                if (i < 10)
                    drawing.place(machine, {x + 5, y + 9, 0});
                FamilyInstance* post = nullptr;
                FreeInstCreator creator(&doc, nullptr, column->getId(), true);
                creator.setColumnLevelData(level, above, false, 0);
                creator.createFamilyInstance(&post, FreeInstCreator::Permanent);
                // The creator got levels but no position, so the column is set into the flat's
                // corner afterwards.
                post->setInstanceOrigin({x + 1, y + 1, 0});
            }
            // The number of schedules is the same in both buildings, but not what they list: two
            // chairs per flat give 2000 for 1000 flats and 40 for 20.
            for (int i = 0; i < 20; ++i) {
                ScheduleSchema schema("Furniture " + std::to_string(i));
                schema.setCategoryId(OST_Furniture);
                for (const ElementId id :
                     {SYMBOL_FAMILY_AND_TYPE_NAMES_PARAM, INSTANCE_ROOM_NAME, SCHEDULE_LEVEL_PARAM})
                    schema.addField(&doc, id);
                drawing.addSchedule(schema);
            }
        });
    }
    // Must run inside a change, as it draws into the document. The type is a box of 1 by 1, 3
    // high.
    FamilySymbol* addType(Drawing* drawing, ElementId category, const char* name) {
        auto* family = drawing->draw(new Family(&doc));
        family->setName(name);
        family->setFamilyCategoryId(category);
        if (category == OST_StructuralColumns)
            family->addDummyRefTypeId(FamHost::Level);
        {
            // The setter works through its lifetime: the extrusion and its sketch are made while
            // it exists, and the block ends it before the symbol is created.
            const FamIdSetter content(&doc, family->getId());
            ExtrusionElem::create(&doc,
                                  drawing->addSketch(drawing->addSketchPlane(drawing->addPlane(2, 0)),
                                                     {{-0.5, -0.5, 0}, {0.5, -0.5, 0}, {0.5, 0.5, 0}, {-0.5, 0.5, 0}}),
                                  0, 3);
        }
        return drawing->draw(family->createSymbol());
    }

    void moveWall() {
        change(&doc, [&] { transformElements(&doc, {wallId}, Trf::translation({way, 0, 0})); });
        way = -way;
    }
    void renameType() {
        change(&doc, [&] { machine->setName(way > 0 ? "Round" : "Square"); });
        way = -way;
    }
    // The undo is part of the measured time and leaves the next run the same building, without a
    // grid "A". The line at x = 3.1 passes through flats 0 to 4, which both buildings have.
    void addGrid() {
        change(&doc, [&] { Drawing(&doc).draw(new Grid(&doc, {3.1, 0, 0}, {3.1, 100, 0}, "A")); });
        doc.getTransactions().undo();
    }
};

template <void (Flats::*edit)()>
void editAmongMany(benchmark::State& state) {
    // If an edit visited every flat, the ratio would be near 1000 / 20 = 50, far above the limit
    // of 1.4. Both buildings are set up before reportRatio is called.
    Flats many(1000), few(20);
    reportRatio(
        state, 1.4, [&] { (many.*edit)(); }, [&] { (few.*edit)(); }, 5);
}
BENCHMARK(editAmongMany<&Flats::moveWall>)->Name("movingAWallOfAFlat")->Iterations(1);
BENCHMARK(editAmongMany<&Flats::renameType>)->Name("renamingAType")->Iterations(1);
BENCHMARK(editAmongMany<&Flats::addGrid>)->Name("addingAGridLine")->Iterations(1);

}  // namespace
