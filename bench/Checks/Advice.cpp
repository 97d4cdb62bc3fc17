// Speed target for project advice: the time per component doesn't depend on how many there are.
#include "Family/Family.h"
#include "Instances/FamilyInstance.h"
#include "TovelDB/Document/ADocument.h"
#include "TovelDB/Document/BuiltInIds.h"
#include "TovelDB/Project/PerformanceAdviser.h"
#include "TovelDB/Views/StyleSettings.h"
#include "Types/FamilySymbol.h"
#include "bench/Change.h"
#include "bench/Ratio.h"

#include <cstdlib>

namespace {

// Times the rules of the performance adviser on a project with many instances of one furniture
// type. The constructor makes the family, its type and the instances in a single change, and
// advise then runs the rules and aborts if they report anything. One project of 10000 is compared
// with ten of 1000, so both sides cover the same number of components.
struct Chairs {
    ADocument doc;

    explicit Chairs(int count) {
        change(&doc, [&] {
            initStyleSettings(&doc, UnitSystem::Metric);
            auto* family = new Family(&doc);
            doc.addElement(family);
            family->setFamilyCategoryId(OST_Furniture);
            FamilySymbol* type = family->createSymbol();
            doc.addElement(type);
            for (int i = 0; i < count; ++i) {
                // The integer division starts a new row after 100 instances, so no two share a
                // place: number 250 stands at (50, 2, 0).
                XYZ at(i % 100, i / 100, 0);
                doc.addElement(FamilyInstance::create(&doc, at.data(), type->getId()));
            }
        });
    }
    void advise() {
        if (!PerformanceAdviser::getPerformanceAdviser()->executeRules(&doc).empty())
            std::abort();
    }
};

void AdviseOnManyComponents(benchmark::State& state) {
    Chairs many(10000);
    const Ten<Chairs> few(1000);
    reportRatio(
        state, kLimitAgainstTen, [&] { many.advise(); }, [&] { few.each(&Chairs::advise); }, 1);
}
BENCHMARK(AdviseOnManyComponents)->Iterations(1);

}  // namespace
