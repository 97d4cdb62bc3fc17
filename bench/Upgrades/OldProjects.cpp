// Opening a project from an older release takes the same time per component and family, however many there are.
#include "Family/Family.h"
#include "Family/FamilyMgr.h"
#include "Instances/FamilyInstance.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "bench/Change.h"
#include "bench/Ratio.h"
#include "tests/support/OldDocument.h"

#include <memory>

namespace {

// A project from a release before elements had GUIDs. All upgrades run, and all types and components are regenerated.
struct OldProject {
    std::unique_ptr<OldDocument> file;

    OldProject(int numFamilies, int numInstances) {
        ADocument doc;
        initStyleSettings(&doc, UnitSystem::Metric);
        change(&doc, [&] {
            ElementId typeId;
            for (int i = 0; i < numFamilies; ++i) {
                auto* family = new Family(&doc);
                doc.addElement(family);
                family->setFamilyCategoryId(OST_Furniture);
                family->setName("Desk");
                getOrCreateFamilyMgr(&doc)->addLoadedFamily(family->getId());
                typeId = doc.addElement(family->createSymbol());
            }
            for (int i = 0; i < numInstances; ++i) {
                XYZ origin(i % 100, i / 100, 0);
                doc.addElement(FamilyInstance::create(&doc, origin.data(), typeId));
            }
        });
        file = std::make_unique<OldDocument>(doc, 59);
    }
    void open() const {
        if (!DocumentFile::open(file->file.path).document)
            std::abort();
    }
};

void openOldProjects(benchmark::State& state, double limit, const OldProject& large, const OldProject& small) {
    reportRatio(
        state, limit, [&] { large.open(); }, [&] { small.open(); }, 1);
}

void tenTimesTheOldInstances(benchmark::State& state) {
    openOldProjects(state, 12, OldProject(1, 3000), OldProject(1, 300));
}
BENCHMARK(tenTimesTheOldInstances)->Iterations(1);

// Each family must get a unique name.
void fourTimesTheFamiliesOfOneName(benchmark::State& state) {
    openOldProjects(state, 6, OldProject(200, 1), OldProject(50, 0));
}
BENCHMARK(fourTimesTheFamiliesOfOneName)->Iterations(1);

}  // namespace
