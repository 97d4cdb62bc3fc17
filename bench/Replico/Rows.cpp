// Speed target for arrays: updating the copies takes the same time per row, however many rows change together.
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Drawing.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Replico/BaseArray.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Helpers/MoveHelper.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "bench/Change.h"
#include "bench/Ratio.h"

namespace {

// Builds a metric document with rows of desks, each row an array created from one placed desk, and
// times moving all those first desks in a single change. The constructor draws a furniture family
// from an extrusion, takes a type from it and places the desks; moveFirst then works on the ids
// gathered in first. The benchmark compares one document of 500 rows with ten documents of 50, so
// both sides move the same number of desks.
struct RowsOfDesks {
    ADocument doc;
    kvo::Set<ElementId> first;
    double way = 1;

    explicit RowsOfDesks(int numRows) {
        Drawing drawing(&doc);
        change(&doc, [&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            auto* family = drawing.draw(new Family(&doc));
            family->setFamilyCategoryId(OST_Furniture);
            {
                const FamIdSetter content(&doc, family->getId());
                ExtrusionElem::create(&doc,
                                      drawing.addSketch(drawing.addSketchPlane(drawing.addLevel(0)),
                                                        {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}),
                                      0, 1);
            }
            const FamilySymbol* type = drawing.draw(family->createSymbol());
            const ElementId level = drawing.addLevel(0)->getId();
            for (int i = 0; i < numRows; ++i) {
                // Twenty rows stand side by side, 20 apart, and the next twenty start 4 further
                // on: desk 23 is placed at (60, 4, 0).
                XYZ at(20.0 * (i % 20), 4.0 * (i / 20), 0);
                const ElementId desk =
                    drawing.draw(FamilyInstance::create(&doc, at.data(), type->getId(), nullptr, ElementId(), level))
                        ->getId();
                first.insert(desk);
                if (!BaseArray::create(&doc, {desk}, Trf::translation({2, 0, 0}), 4))
                    std::abort();
            }
        });
    }
    void moveFirst() {
        change(&doc, [&] { transformElements(&doc, first, Trf::translation({0, way, 0}), nullptr); });
        // Flipping the sign makes the desks go 1 forward and 1 back in turn, so they don't drift
        // however often this is called.
        way = -way;
    }
};

void MoveTheFirstDeskOfEachRow(benchmark::State& state) {
    RowsOfDesks many(500);
    const Ten<RowsOfDesks> few(50);
    reportRatio(
        state, kLimitAgainstTen, [&] { many.moveFirst(); }, [&] { few.each(&RowsOfDesks::moveFirst); }, 1);
}
BENCHMARK(MoveTheFirstDeskOfEachRow)->Iterations(1);

}  // namespace
