// Speed targets for linked documents: copying from them, and listing what has changed there, takes the same time per
// copy.
#include "Copying/FixtureCopyWatch.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Drawing.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Kernova/Instances/TvlLinkInstance.h"
#include "Kernova/Instances/TvlLinkSymbol.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Families/FamilyMgrBase.h"
#include "TovelDB/Files/DocumentFile.h"
#include "TovelDB/Links/CopyWatchProperties.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "bench/Change.h"
#include "bench/Ratio.h"
#include "tests/support/TempFile.h"

#include <cstdlib>

namespace {

// A building with lamps, and an empty project that links it.
struct LinkedLamps {
    // Holds the saved building that the project links. It is declared before the project, so it is
    // destroyed after it.
    TempFile file;
    // The ids belong to the building, not to the project. They remain usable after saveOther has
    // destroyed its document, because copyFromLink takes them as ids in the linked file.
    Arr<ElementId> lamps;
    ADocument doc;
    CopyWatchProperties* properties = nullptr;

    explicit LinkedLamps(int count) {
        // Comes first, because the link type below is made from the path of the saved file.
        saveOther(count);
        Drawing drawing(&doc);
        change(&doc, [&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            drawing.addLevel(0);
            const auto* type = drawing.draw(new TvlLinkSymbol(&doc, file.path.c_str()));
            const auto* link = drawing.draw(new TvlLinkInstance(&doc, *type, Trf()));
            properties = CopyWatchProperties::getOrCreate(&doc, link->getId());
        });
    }
    // Builds the other document, which exists only during this call: what remains are the file and
    // the ids of the lamps.
    void saveOther(int count) {
        ADocument other;
        Drawing drawing(&other);
        const FamilySymbol* type = nullptr;
        const Level* level = nullptr;
        change(&other, [&] {
            initStyleSettings(&other, UnitSystem::Metric);
            auto* family = drawing.draw(new Family(&other));
            family->setFamilyCategoryId(OST_LightingFixtures);
            {
                // The level drawn in this scope serves the sketch of the family. The lamps stand
                // on another one, which is added after the scope has ended.
                const FamIdSetter content(&other, family->getId());
                ExtrusionElem::create(&other,
                                      drawing.addSketch(drawing.addSketchPlane(drawing.addLevel(0)),
                                                        {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}),
                                      0, 1);
            }
            type = drawing.draw(family->createSymbol());
            level = drawing.addLevel(0);
        });
        change(&other, [&] {
            for (int i = 0; i < count; ++i) {
                // The lamps are 1 wide and 2 apart, in rows of 100, so they don't touch. Number
                // 250 stands at (100, 4, 0).
                XYZ at(2.0 * (i % 100), 2.0 * (i / 100), 0);
                lamps.append(drawing
                                 .draw(FamilyInstance::create(&other, at.data(), type->getId(), nullptr, ElementId(),
                                                              level->getId()))
                                 ->getId());
            }
        });
        if (DocumentFile::saveAs(&other, file.path.c_str()) != Err_Success)
            std::abort();
    }
    void copyAll() {
        change(&doc, [&] {
            const LinkedCopies copies =
                copyFromLink(&doc, properties, FixtureCopyWatchFunctionRegRec(OST_LightingFixtures), lamps);
            // A lamp that was left out would make the copying look faster than it is.
            if (copies.copies.size() != lamps.size())
                std::abort();
        });
    }
    void list() {
        // Nothing in the linked file has changed since the copying, so the list must be empty. The
        // time is that of comparing the copies, which is why copyAll has to run before.
        change(&doc, [&] {
            if (!findWatchedDifferences(&doc).empty())
                std::abort();
        });
    }
};

// Only once per project, because the first copy also brings the family.
void copyFromLinkForEach(benchmark::State& state) {
    LinkedLamps many(1000), few(100);
    // The projects are built before the clock starts, so this covers copyAll alone, in the time of
    // this thread.
    const auto measure = [](LinkedLamps& lamps) {
        const double start = getNanosecondsOfThread();
        lamps.copyAll();
        return getNanosecondsOfThread() - start;
    };
    // Meant for a single iteration, since another would copy the same lamps into the same projects
    // again. Ten times the lamps may take eleven times as long, which is 10% more per copy.
    for (auto _ : state)
        reportMeasured(state, 11, measure(many) / measure(few));
}
BENCHMARK(copyFromLinkForEach)->Iterations(1);

void listForEach(benchmark::State& state) {
    LinkedLamps many(1000);
    // Ten projects with 100 copies have as many to compare as the one with 1000.
    const Ten<LinkedLamps> few(100);
    many.copyAll();
    few.each(&LinkedLamps::copyAll);
    reportRatio(
        state, kLimitAgainstTen, [&] { many.list(); }, [&] { few.each(&LinkedLamps::list); }, 1);
}
BENCHMARK(listForEach)->Iterations(3);

}  // namespace
