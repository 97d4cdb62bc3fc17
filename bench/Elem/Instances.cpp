// Speed and memory targets of placed components: making, storing and reading them costs the same each, however many.
#include "bench/Ratio.h"

#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "Ostrel/ObjectText.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Parameters/FamilyParams.h"
#include "TovelDB/Transactions/Transaction.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"

#include <malloc.h>

#include <string>
#include <vector>

namespace {

// Measures the time and the memory that placed instances of a furniture type cost. The constructor
// prepares a document with one type, place adds instances in one transaction and remembers them,
// and storeAndRead writes each remembered instance and reads it back as a new object. The first
// benchmark runs both steps with 1000 and 10000 instances and reports the ratio, and the second
// divides the growth of the heap by the number of instances.
struct Project {
    ADocument doc;
    ElementId typeId;
    std::vector<FamilyInstance*> instances;

    Project() {
        initStyleSettings(&doc, UnitSystem::Metric);
        Transaction transaction({}, &doc, AString("Type"));
        auto* family = new Family(&doc);
        doc.addElement(family);
        family->setFamilyCategoryId(OST_Furniture);
        FamilySymbol* type = family->createSymbol();
        doc.addElement(type);
        // Both values are made instance parameters, so that they belong to the placed components
        // and not just to their type.
        for (ElementId id : {FURNITURE_WIDTH, FURNITURE_HEIGHT}) {
            type->getParamsForWrite()->addParam(&doc, id, 2.0);
            type->getParamsForWrite()->setInstanceParam(id, true);
        }
        typeId = type->getId();
        transaction.commit();
    }

    void place(int number) {
        Transaction transaction({}, &doc, AString("Place"));
        for (int i = 0; i < number; ++i) {
            XYZ origin(i % 100, i / 100, 0);
            instances.push_back(FamilyInstance::create(&doc, origin.data(), typeId));
            doc.addElement(instances.back());
        }
        transaction.commit();
    }
    void storeAndRead() const {
        // One writer serves the whole loop. Its result is copied into a string of its own before
        // it is read, and DoNotOptimize keeps the compiler from dropping the unused object.
        ObjectWriter writer;
        for (const FamilyInstance* instance : instances)
            benchmark::DoNotOptimize(ObjectReader::readSingle<FamilyInstance>(std::string(writer.write(*instance))));
    }
};

double secondsFor(int number) {
    // The least of five runs counts, because disturbances by other work can only add time. Each
    // run gets a new project, made before the clock starts, so that its setup isn't included and
    // earlier instances don't slow it down.
    double least = std::numeric_limits<double>::max();
    for (int run = 0; run < 5; ++run) {
        Project project;
        const double start = getNanosecondsOfThread();
        project.place(number);
        project.storeAndRead();
        least = std::min(least, 1e-9 * (getNanosecondsOfThread() - start));
    }
    return least;
}

void tenTimesTheInstances(benchmark::State& state) {
    double few = 0, many = 0;
    for (auto _ : state) {
        few = secondsFor(1000);
        many = secondsFor(10000);
    }
    state.counters["ratio"] = many / few;
    // Ten times the instances may take eleven times as long, so the cost of one may grow by 10%.
    state.counters["limit"] = 11;
    // Seconds become microseconds for one instance: 0.5 s for 10000 would be 50.
    state.counters["us_each"] = many * 1e6 / 10000;
}
BENCHMARK(tenTimesTheInstances)->Iterations(1)->Unit(benchmark::kMillisecond);

void bytesOfAnInstance(benchmark::State& state) {
    constexpr int kNumber = 10000;
    for (auto _ : state) {
        Project project;
        // Without this, the growth of the vector would be counted as memory of the instances.
        project.instances.reserve(kNumber);
        const size_t before = mallinfo2().uordblks;
        project.place(kNumber);
        // This is the number of bytes per instance, not a ratio of two times. It includes what the
        // document itself allocates for keeping them.
        state.counters["ratio"] = double(mallinfo2().uordblks - before) / kNumber;
    }
    state.counters["limit"] = 4096;
}
BENCHMARK(bytesOfAnInstance)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
