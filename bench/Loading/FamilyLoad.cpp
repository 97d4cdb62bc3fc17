// Speed targets for loading families: the other content of the project doesn't count, and loading a version that is
// already there takes almost no time.
#include "Loading/FamilyLoad.h"
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Kernova/Drawing.h"
#include "Kernova/Forms/ExtrusionElem.h"
#include "Ostrel/GUIDvalue.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Document/ElementTable.h"
#include "TovelDB/Families/LoadFamAuxData.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "bench/Change.h"
#include "bench/Ratio.h"
#include "tests/support/BareFamily.h"

#include <cstdlib>

namespace {

// Draws a family in one document and times how it is loaded into projects that differ in size, in
// placed instances or in whether they have it already. Both sides of a comparison load from the
// same ChairFile. load() opens no transaction itself: loadAnother commits each load under a new
// name, so the project grows, while tryToLoad rolls back, so each round finds the project
// unchanged.
struct ChairFile {
    ADocument doc;

    ChairFile() {
        change(&doc, [&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            startBareFamily(&doc);
        });
        change(&doc, [&] {
            Drawing drawing(&doc);
            const ElementId width = drawing.addParameter("Width", 2);
            const RefPlane *left = drawing.addPlane(0, 0), *right = drawing.addPlane(0, 2);
            // Ties the distance between the two planes to the parameter. Both are 2 at the start.
            drawing.addDimension(left, right, {1, 0, 0})->setSegParamId(drawing.evaluator, 0, width);
            const SketchPlane* plane = drawing.addSketchPlane(drawing.addLevel(0));
            for (double y = 0; y < 20; ++y)  // as many parts as real furniture
                ExtrusionElem::create(
                    &doc, drawing.addSketch(plane, {{0, y, 0}, {2, y, 0}, {2, y + 0.5, 0}, {0, y + 0.5, 0}}), 0, 1);
        });
    }
};

struct Project {
    ADocument doc;
    int m_numLoaded = 0;

    Project() {
        change(&doc, [&] { initStyleSettings(&doc, UnitSystem::Metric); });
    }
    void fill(ChairFile& file, int numFamilies, int numElements) {
        for (int i = 0; i < numFamilies; ++i)
            change(&doc, [&] { load(file, AString::format("Family %d", i)); });
        change(&doc, [&] {
            Drawing drawing(&doc);
            for (int i = 0; i < numElements; ++i)
                drawing.addPlane(0, i);
        });
    }
    // `isNewVersion`: the family counts as changed.
    ElementId load(ChairFile& file, const AString& name, bool isNewVersion = false) {
        LoadFamAuxData options;
        // A fresh GUID differs from that of every earlier load, so repeated loads can't count as
        // the same version.
        if (isNewVersion)
            options.version = GUIDvalue::createNew();
        ElementId id;
        // A failed load could end early and look fast, so the program stops instead of reporting a
        // time.
        if (loadFamilyIntoDocument(&doc, &file.doc, &name, nullptr, &id, &options, false) != Err_Success)
            std::abort();
        return id;
    }
    void loadAnother(ChairFile& file) {
        change(&doc, [&] { load(file, AString::format("Chair %d", ++m_numLoaded)); });
    }
    void tryToLoad(ChairFile& file, bool isNewVersion = false) {
        Transaction transaction({}, &doc, AString("Load"));
        load(file, "Chair", isNewVersion);
        transaction.rollBack();
    }
    void placeChairs(ChairFile& file, int count) {
        change(&doc, [&] { load(file, "Chair"); });
        change(&doc, [&] {
            // Needs a project without other families, since it takes the first type found. The
            // load has been committed before.
            const ElementId typeId = doc.getElementTable().getIds(FamilySymbol::s_GetARunTimeClass())[0];
            const ElementId levelId = Drawing(&doc).addLevel(0)->getId();
            for (int i = 0; i < count; ++i) {
                // The chairs are 2 wide, so a distance of 3 keeps them apart.
                double origin[] = {3.0 * i, 0, 0};
                doc.addElement(FamilyInstance::create(&doc, origin, typeId, nullptr, ElementId(), levelId));
            }
        });
    }
};

void LoadIntoLargeProject(benchmark::State& state) {
    ChairFile file;
    Project large;
    const Ten<Project> small;
    large.fill(file, 1000, 100000);
    small.each([&](Project& project) { project.fill(file, 100, 10000); });
    reportRatio(
        state, 1.2,
        [&] {
            // Ten loads match the one load in each of the ten small projects. With the warm-up, a
            // run adds 20 families to the large project and 2 to each small one, so their sizes
            // keep the proportion of ten to one.
            for (int i = 0; i < 10; ++i)
                large.loadAnother(file);
        },
        [&] { small.each([&](Project& project) { project.loadAnother(file); }); }, 1);
}
BENCHMARK(LoadIntoLargeProject)->Iterations(1);

void ReloadWithInstances(benchmark::State& state) {
    ChairFile file;
    Project many;
    const Ten<Project> few;
    many.placeChairs(file, 10000);
    few.each([&](Project& project) { project.placeChairs(file, 1000); });
    reportRatio(
        state, kLimitAgainstTen, [&] { many.tryToLoad(file, true); },
        [&] { few.each([&](Project& project) { project.tryToLoad(file, true); }); }, 1);
}
BENCHMARK(ReloadWithInstances)->Iterations(1);

void LoadSameVersionAgain(benchmark::State& state) {
    ChairFile file;
    Project with, without;
    // Committed, so that each later load finds the same version. The other project never keeps the
    // family, because tryToLoad rolls back, and so it needs a full load each time.
    change(&with.doc, [&] { with.load(file, "Chair"); });
    reportRatio(
        state, 0.01, [&] { with.tryToLoad(file); }, [&] { without.tryToLoad(file); }, 5);
}
BENCHMARK(LoadSameVersionAgain)->Iterations(1);

}  // namespace
