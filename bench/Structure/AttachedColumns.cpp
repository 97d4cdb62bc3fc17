// Speed target for attached columns: the time per column is the same under a roof with a thousand of them.
#include "Structure/ColumnAttachment.h"
#include "Wallix/BasicWallType.h"
#include "Wallix/SketchedHost.h"
#include "bench/Change.h"
#include "bench/Ratio.h"
#include "tests/support/ColumnFamily.h"

namespace {

// Times columns attached to a flat roof, in one hall of 1,000 and in ten halls of 100. The
// constructor places the columns in lines of ten below a roof at height 10, attach ties each of
// them to the roof, and raise lifts the roof and checks that a column followed. One benchmark
// attaches beforehand and measures only the lifting; the other measures the attaching itself. Both
// undo their change in every round, so the rounds start alike.
struct Hall {
    ADocument doc;
    Drawing building{&doc};
    std::vector<FamilyInstance*> columns;
    Roof* roof = nullptr;

    explicit Hall(int numColumns) {
        change(&doc, [&] { initStyleSettings(&doc, UnitSystem::Metric); });
        const FamilySymbol* type = ColumnFamily().load(&doc);
        change(&doc, [&] {
            const Level *floor = building.addLevel(0), *ceiling = building.addLevel(10);
            // The roof must reach beyond the last line of columns. With 1,000 columns it ends at
            // 300 and the last line stands at 297; with 100 the numbers are 30 and 27. This holds
            // for multiples of ten.
            const double length = 3.0 * (numColumns / 10);
            const ElementId sheet = building.draw(new BasicWallType(&doc, 0.5, WallFunction::Exterior))->getId();
            roof = Roof::create(&doc, sheet,
                                building.addSketch(building.addSketchPlane(ceiling),
                                                   {{-2, -2, 10}, {length, -2, 10}, {length, 30, 10}, {-2, 30, 10}}));
            for (int i = 0; i < numColumns; ++i)
                columns.push_back(
                    ColumnFamily::place(&building, type, {3.0 * (i / 10), 3.0 * (i % 10), 0}, floor, ceiling));
        });
    }
    void attach() {
        change(&doc, [&] {
            for (FamilyInstance* column : columns)
                ColumnAttachment::addColumnAttachment(&doc, column, roof, FamInstBaseOrTop::Top,
                                                      ColumnAttachmentCutStyle::CutColumn,
                                                      ColumnAttachmentJustification::Maximum, 0);
        });
    }
    // The roof goes from 10 to 11, and so must the top of an attached column. The undo takes back
    // the lifting but leaves the attachments made by attach, which has to be called first.
    void raise() {
        change(&doc, [&] { roof->setHeightAboveLevel(1); });
        checkHeight(11);
        undo();
    }
    void attachAndUndo() {
        attach();
        undo();
    }
    void undo() {
        if (!doc.getTransactions().undo())
            std::abort();
    }
    // Compares a volume with a height, which works only for columns whose cross-section has an
    // area of 1. The last column stands for all.
    void checkHeight(double height) const {
        if (std::fabs(Drawing::volumeOfAll(columns.back()) - height) > 1e-6)
            std::abort();
    }
};

void RaiseARoofAboveColumns(benchmark::State& state) {
    Hall many(1000);
    const Ten<Hall> few(100);
    // Attaching happens before the measurement, so its cost doesn't hide that of raising the roof.
    many.attach();
    few.each(&Hall::attach);
    reportRatio(
        state, kLimitAgainstTen, [&] { many.raise(); }, [&] { few.each(&Hall::raise); }, 1);
}
BENCHMARK(RaiseARoofAboveColumns)->Iterations(1);

void AttachColumns(benchmark::State& state) {
    Hall many(1000);
    const Ten<Hall> few(100);
    reportRatio(
        state, kLimitAgainstTen, [&] { many.attachAndUndo(); }, [&] { few.each(&Hall::attachAndUndo); }, 1);
}
BENCHMARK(AttachColumns)->Iterations(1);

}  // namespace
