// Speed target for older projects: the time to open one is proportional to the number of beams to upgrade.
#include "Instances/FamilyInstance.h"
#include "Positioning/GeomPositioningCell.h"
#include "bench/Change.h"
#include "bench/Ratio.h"
#include "tests/support/BeamFamily.h"
#include "tests/support/OldDocument.h"

namespace {

struct OldFraming {
    ADocument doc;
    std::unique_ptr<OldDocument> file;

    explicit OldFraming(int numBeams) {
        change(&doc, [&] { initStyleSettings(&doc, UnitSystem::Metric); });
        const FamilySymbol* type = BeamFamily().load(&doc);
        std::vector<FamilyInstance*> beams;
        change(&doc, [&] {
            for (int i = 0; i < numBeams; ++i) {
                // Beams are 8 long and start 10 apart in rows of 100, so they don't touch: beam
                // 250 starts at (500, 4).
                const XYZ at(10.0 * (i % 100), 2.0 * (i / 100), 0);
                beams.push_back(FamilyInstance::create(&doc, new GLine(at, at + XYZ(8, 0, 0)), type->getId(),
                                                       StructuralType::Beam));
                doc.addElement(beams.back());
            }
        });
        // Declared before the cells are removed and kept until the file is written, so the beams
        // are saved just as the loop leaves them.
        const ADocument::LoadingScope nothingRegenerates(&doc);
        // Without this cell, the beams in the file are ones that opening has to upgrade; with it,
        // there would be no such work to measure.
        for (FamilyInstance* beam : beams)
            beam->removeCell(beam->getCells().getUniqueCell<GeomPositioningCell>());
        file = std::make_unique<OldDocument>(doc, OldDocument::kLastNumber);
    }
    Owner<ADocument> open() const {
        Owner<ADocument> opened = DocumentFile::open(file->file.path).document;
        if (!opened)
            std::abort();
        return opened;
    }
};

void OpenOldFraming(benchmark::State& state) {
    const OldFraming many(10000), few(1000);
    const auto openTen = [&] {
        // The ten documents stay open together and close at the end of the lambda, so both sides
        // load and release ten thousand beams in all.
        Owner<ADocument> opened[10];
        for (Owner<ADocument>& document : opened)
            document = few.open();
    };
    reportRatio(
        state, 1.2, [&] { many.open(); }, openTen, 1);
}
BENCHMARK(OpenOldFraming)->Iterations(1);

}  // namespace
