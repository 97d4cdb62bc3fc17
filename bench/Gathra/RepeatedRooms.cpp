// Speed target for groups: a change to a room takes the same time per copy, however many of them are on a storey.
#include "Family/Family.h"
#include "Gathra/ElementGroup.h"
#include "Kernova/Drawing.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Kernova/Instances/Instance.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "bench/Change.h"
#include "bench/Ratio.h"

namespace {

// Each room has a lamp on a desk, and the storey is a group of rooms.
struct StoreyOfRooms {
    ADocument doc;
    ElementId desk, room;
    double way = 1;

    // The desk gets a change of its own, because the lamp is placed on it in the next one, at the
    // middle of its top.
    explicit StoreyOfRooms(int numRooms) {
        Drawing drawing(&doc);
        change(&doc, [&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            drawing.addLevel(0);
            desk = drawing.place(addType(&drawing, "Desk", false), {0, 0, 0})->getId();
        });
        change(&doc, [&] {
            const Instance* lamp = drawing.place(addType(&drawing, "Lamp", true), {0.5, 0.5, 1}, doc.getElement(desk));
            auto* first = ElementGroup::create(&doc, {desk, lamp->getId()}, "Room");
            room = first->getId();
            Arr<ElementId> rooms{room};
            // The first room counts as one of them, so the copies start at 1. Rows have 20 rooms,
            // 3 apart: room 20 is at (0, 3).
            for (int i = 1; i < numRooms; ++i)
                rooms.push_back(first->place(Trf::translation({3.0 * (i % 20), 3.0 * (i / 20), 0}))->getId());
            ElementGroup::create(&doc, rooms, "Storey");
        });
    }
    FamilySymbol* addType(Drawing* drawing, const char* name, bool isForFaces) {
        auto* family = drawing->draw(new Family(&doc));
        family->setName(name);
        family->setFamilyCategoryId(OST_Furniture);
        family->setWorkPlaneBased(isForFaces);
        {
            // Lives until the end of the block, so the extrusion is created while it exists and
            // the symbol once it is gone.
            const FamIdSetter content(&doc, family->getId());
            ExtrusionElem::create(&doc,
                                  drawing->addSketch(drawing->addSketchPlane(drawing->addPlane(2, 0)),
                                                     {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}),
                                  0, 1);
        }
        return drawing->draw(family->createSymbol());
    }
    // Moves the desk of the first room between the beginning and the end of a modification of its
    // group, all in one change.
    void moveDesk() {
        change(&doc, [&] {
            auto* group = doc.getElementAs<ElementGroup>(room);
            group->beginModification();
            transformElements(&doc, {desk}, Trf::translation({way, 0, 0}));
            group->finishModification();
        });
        // The next call moves the desk back, so it switches between two places however often the
        // step runs.
        way = -way;
    }
};

// 300 rooms in one storey against ten storeys of 30, so that both sides have the same number of
// rooms.
void MoveTheDeskInEachRoom(benchmark::State& state) {
    StoreyOfRooms many(300);
    const Ten<StoreyOfRooms> few(30);
    reportRatio(
        state, kLimitAgainstTen, [&] { many.moveDesk(); }, [&] { few.each(&StoreyOfRooms::moveDesk); }, 1);
}
BENCHMARK(MoveTheDeskInEachRoom)->Iterations(1);

}  // namespace
